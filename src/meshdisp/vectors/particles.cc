// A function of many components, such as the concentrations of several species, as a cloud of small
// discs. Each takes the colour of one component, by chance and in proportion to its share there.
#include <cstdlib>
#include <numeric>

#include "kernel/system/text.hh"
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/frame/polygons.hh"
#include "meshdisp/frame/shown_place.hh"
#include "meshdisp/vectors/particle_colors.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;
using namespace zl::display::particles;

namespace
{

constexpr int fewest_edges = 3, most_edges = 50;

struct {
    int discretization = 5; // edges of a disc
    double density = 1, size = 0.3;
    int relative = 0; // the density is multiplied by the length of the value
    int shows_legend = 1;
    double legend[2] = {0.7, 0.9};
} settings;
ShownPlace place;

// The same in every frame and in every run.
struct Chance {
    static constexpr unsigned count = 500;
    Chance()
    {
        unsigned short state[3] = {};
        for (unsigned k = 0; k < count; k++) {
            number[k] = erand48(state);
            const double a = erand48(state), b = erand48(state);
            point[k] = a + b > 1 ? Vec3(a + b - 1, 1 - a, 1 - b) : Vec3(1 - a - b, a, b);
        }
    }
    double number[count];
    Vec3 point[count]; // barycentric
};

class Particles
{
public:
    Particles(GRAPHICDEVICE *dev, const GENMESH_FDATA *f_data)
        : dev(dev), function(f_data), components(std::max(function.dimension(), 0))
    {
        int &edges = settings.discretization;
        if (edges > most_edges) printf("max. discretization = %d\n\n", edges = most_edges);
        if (edges < fewest_edges) printf("min. discretization = %d\n\n", edges = fewest_edges);
        for (int k = 0; k < edges; k++)
            rim[k] =
                0.1 * settings.size * Vec3(cos(2 * M_PI * k / edges), sin(2 * M_PI * k / edges), 0);
    }

    void draw(HELEMENT2D *element, const VEC3 *points)
    {
        static const Chance chance;
        const unsigned n = vertex_count(element);
        const unsigned seed = element->vindex ? element->vindex[0] : element->eindex;
        for (unsigned c = 1; c + 1 < n; c++) {
            const unsigned vertex[3] = {0, c, c + 1};
            Vec3 corner[3];
            for (int i = 0; i < 3; i++) {
                corner[i] = points[vertex[i]];
                std::copy_n(function.at_vertex(element, vertex[i]), components, values[i]);
            }
            for (unsigned d = 0, count = count_for(corner); d < count; d++) {
                const Vec3 &weight = chance.point[((n - 2) * seed + c + 37 * d) % Chance::count];
                const int chosen = choose(weight, chance.number[(27 * d + seed) % Chance::count]);
                if (chosen >= 0)
                    draw_disc(weight[0] * corner[0] + weight[1] * corner[1] + weight[2] * corner[2],
                              color_of(chosen));
            }
        }
    }

private:
    // What is left of a particle goes on to the next triangle.
    unsigned count_for(const Vec3 corner[3])
    {
        double count = length(cross(corner[1] - corner[0], corner[2] - corner[0])) / 2;
        if (settings.relative)
            count *= std::min({euclidean_norm(values[0], components),
                               euclidean_norm(values[1], components),
                               euclidean_norm(values[2], components)});
        count = count * settings.density + carry;
        if (!(count >= 0)) return 0;
        carry = count < Chance::count + 1 ? count - std::floor(count) : 0;
        return unsigned(std::min<double>(count, Chance::count));
    }

    // -1 where all components vanish.
    int choose(const Vec3 &weight, double number) const
    {
        double up_to[most_components], sum = 0;
        for (int j = 0; j < components; j++)
            up_to[j] = sum += std::abs(dot(weight, {values[0][j], values[1][j], values[2][j]}));
        if (!(sum > 0)) return -1;
        return int(std::upper_bound(up_to, up_to + components - 1, number * sum) - up_to);
    }

    // Black is the colour of a component that is not wanted.
    void draw_disc(const Vec3 &centre, const Vec3 &color) const
    {
        VEC3 corners[most_edges];
        for (int k = 0; k < settings.discretization; k++) (centre + rim[k]).copy_to(corners[k]);
        if (dev->grid_patch == G_GRID || color != Vec3())
            draw_in_color(dev, first(corners, settings.discretization), color);
    }

    GRAPHICDEVICE *const dev;
    Evaluator function;
    const int components;
    Vec3 rim[most_edges];
    double values[3][most_components]; // at the corners of the triangle at hand
    double carry = 0;
};

void draw_legend(GRAPHICDEVICE *dev, int components)
{
    const SavedAttribute<Vec3> text_color(dev, G_TEXT_COLOR);
    const SavedMatrix model(dev, G_MATRIX_MODEL), view(dev, G_MATRIX_VIEW),
        projection(dev, G_MATRIX_PROJECTION);
    for (int i = 0; i < components; i++) {
        const double x = settings.legend[0], y = settings.legend[1] - 0.045 * i, z = 0.1;
        const VEC3 square[] = {
            {x, y, z}, {x + 0.025, y, z}, {x + 0.025, y + 0.025, z}, {x, y + 0.025, z}};
        draw_in_color(dev, square, color_of(i));
        set(dev, G_TEXT_COLOR, Vec3(color_of(i)));
        dev->text(Vec3(x + 0.05, y + 0.005, z), format("%d.", i).c_str());
        dev->text(Vec3(x + 0.12, y + 0.005, z), name_of(i));
    }
}

ITEM *make_legend_layer()
{
    ITEM *layer =
        new_item(Layer, I_Name, "Position of legend", I_Size, 12.0, 4.3, I_ColorIndex, 1, I_End);
    for (int i = 0; const char *label : {"x position of legend", "y position of legend"})
        send(layer, "add-inter",
             new_item(Ruler, I_Name, label, I_Var, &settings.legend[i++], dfDouble, I_MinMax, -1.0,
                      1.0, I_Scale, 2.0, I_StepSize, 0.1, I_Size, 11.5, 1.0, I_FillMode,
                      mfNorthWest, I_End));
    send(layer, "add-inter", dismiss_button(layer, 11.5));
    return layer;
}

std::vector<Control> controls()
{
    std::vector<Control> rows = {
        ruler("discretization", settings.discretization,
              {.min = fewest_edges, .max = most_edges, .scale = 50, .step = 1})
            .with_help("Number of edges of each particle\n(approximating a circle)!"),
        ruler("particle density", settings.density, {.min = 0, .scale = 500, .step = 10})
            .with_help("The higher the number\nthe more particles will be drawn!"),
        ruler("particle size", settings.size, {.min = 0, .step = 0.1})
            .with_help("Enter the size of the particles!")};
    std::ranges::move(component_controls(), std::back_inserter(rows));
    for (Control control :
         {checkbox("show relative values (no scaling)", settings.relative)
              .with_help("OFF: shows absolute values.\nON: shows relative values. "),
          button("exact local evaluation.", "multidim-probe")
              .with_help("Press to get the exact values at a chosen point."),
          checkbox("legend on/off", settings.shows_legend, 0.5).with_help("Show / Hide legend."),
          layer_button("Position of legend", make_legend_layer, 0.5), color_scale_button()})
        rows.push_back(std::move(control).colored(4));
    return rows;
}

} // namespace

/// Shows a function of up to 50 components as a cloud of particles in their colours, with a legend.
/// Returns NULL when the user has interrupted it.
extern "C" void *genmesh2d_multidim_disp()
{
    static ControlPanel panel("genmesh2d-multidim", controls());
    MeshFrame<GENMESH2D> frame(genmesh2d_multidim_disp,
                               {"genmesh2d-meindisplay: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    const GENMESH_FDATA *function = frame.use_function("vector", "default");
    if (!function) return frame.fail({"genmesh2d-multidim-disp: No function!", "f_hdata2d"});
    if (function->dimension_of_value > most_components)
        return frame.fail({"genmesh2d-multidim-disp: Dimension > 50!", "f_hdata2d"});
    if (settings.density < 0) error("hm2_multidim: Negative number of patches to draw!");
    use_components(function->dimension_of_value);
    frame.show(panel);
    place.note(frame);
    frame.unlit();
    frame.keep_line_color();

    Particles particles(frame.dev, function);
    bool is_interrupted = false;
    auto test = [&](HELEMENT2D *element) {
        const int answer = test_if_proceed(element, frame.context);
        is_interrupted |= answer == MESH_INTERRUPTED;
        return answer;
    };
    auto draw = [&](HELEMENT2D *element, MESH_POINTS &shown) {
        if (!is_interrupted) particles.draw(element, shown.point);
        return !is_interrupted;
    };
    Positions<HELEMENT2D> places(frame.context);
    if (!frame.walk(places, standard_criteria(frame.mesh), test, draw, FILL_ALL))
        return frame.fail();
    if (settings.shows_legend) draw_legend(frame.dev, function->dimension_of_value);
    return frame.done();
}
ZL_METHOD(GenMesh2d, "multidim-disp", genmesh2d_multidim_disp, METHOD_UPDATES);

// The panel's button for exact values. Adding a project draws the picture again, so the display
// itself cannot do that.
extern "C" void *genmesh2d_multidim_probe()
{
    ZL_RECEIVER(GENMESH2D);
    if (!send(self, "find-method", "point-probe-send")) g_project_add("probe");
    if (send(self, "find-method", "point-probe-send")) {
        const InShownPlace in(place, self);
        return self.done(send(self, "point-probe-send"));
    }
    g_infobox("exact local evaluation", "This kind of mesh has no point probe.");
    return self.done(nullptr);
}
ZL_METHOD(GenMesh2d, "multidim-probe", genmesh2d_multidim_probe, 0);
