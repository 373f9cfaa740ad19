// A vector function on the boundary of a 3d call-back mesh, by arrows that stand at random points.
#include <array>

#include "devices/shapes/tube_arrow.hh"
#include "mesh3d/boundary/boundary_walk.hh"
#include "zolpa/devices/solids.h"

using namespace zl;
using namespace zl::display;

namespace
{

enum Mode {
    normal_vectors = 1, // along the normal of the face, as long as the vector
    space_vectors,
    second_order // curved like the path of a particle
};

// For normal vectors the first component of the value is the length of the function's.
struct Sample {
    Vec3 point, value;

    Sample operator+(const Sample &other) const
    {
        return {point + other.point, value + other.value};
    }
    Sample operator*(double factor) const { return {point * factor, value * factor}; }
};
using Samples = std::array<Sample, MESH3D_MAX_VERTEX>;
using Triangle = std::array<Sample, 3>;

Vec3 value_at(HELEMENT3D *element, int vertex, Evaluator &function, Mode mode)
{
    const double *value = function.at_vertex(element, vertex);
    return mode == normal_vectors ? Vec3(std::abs(function.scalar(value)), 0, 0) : Vec3(value);
}

// ---- where the arrows stand

constexpr int most_per_triangle = 500;

// Barycentric coordinates, the same in every frame and every run.
const std::vector<Vec3> &random_points()
{
    static std::vector<Vec3> points;
    unsigned short state[3] = {};
    while (points.size() < most_per_triangle) {
        const double b = erand48(state), c = erand48(state);
        points.push_back(b + c > 1 ? Vec3(b + c - 1, 1 - b, 1 - c) : Vec3(1 - b - c, b, c));
    }
    return points;
}

// Spreads arrows over the boundary, so many for each unit of area.
class Scatter
{
public:
    Scatter(double density, const char *negative_text) : density(density)
    {
        if (density < 0) error(negative_text);
    }

    // action(Sample, the normal of the face, the Triangle of it in which the arrow stands). The
    // number `id` of the element chooses among the random points.
    template <class Action>
    void over(HELEMENT3D *element, const Samples &samples, unsigned id, Action &&action)
    {
        const auto is_lower = [&](int a, int b) {
            return samples[a].value[0] < samples[b].value[0];
        };
        for_each_outward_face(element, [&](Face face, unsigned number) {
            const unsigned n = face.size();
            const unsigned lowest = std::ranges::min_element(face, is_lower) - face.begin();
            const unsigned base = (n - 2) * (element->descr->number_of_polygons * id + number);
            for (unsigned j = 1; j + 1 < n; j++) {
                int middle = face[(lowest + j) % n], highest = face[(lowest + j + 1) % n];
                if (!is_lower(middle, highest)) std::swap(middle, highest);
                const Triangle triangle = {samples[face[lowest]], samples[middle],
                                           samples[highest]};
                const int count = count_for(triangle);
                if (!count) continue;
                Vec3 normal;
                g_vec3_get_normal_to_plane_quietly(normal, samples[face[0]].point,
                                                   samples[face[1]].point, samples[face[2]].point);
                for (int k = 0; k < count; k++) {
                    const Vec3 &at = points[(base + j + 37ul * k) % most_per_triangle];
                    action(triangle[0] * at[0] + triangle[1] * at[1] + triangle[2] * at[2], normal,
                           triangle);
                }
            }
        });
    }

private:
    int count_for(const Triangle &triangle)
    {
        const Vec3 &a = triangle[0].point, &b = triangle[1].point, &c = triangle[2].point;
        const double wanted = length(cross(b - a, c - a)) / 2 * density + std::exchange(carry, 0);
        if (!(wanted > 0)) return 0;
        if (wanted >= most_per_triangle + 1) return most_per_triangle;
        carry = wanted - std::floor(wanted);
        return int(wanted);
    }

    const std::vector<Vec3> &points = random_points();
    const double density;
    double carry = 0; // the fraction of an arrow that the triangles so far have left over
};

// ---- what they look like

Vec3 shaft_of(const Sample &sample, const Vec3 &normal, Mode mode, double scaling)
{
    return scaling * (mode == normal_vectors ? sample.value[0] * normal : sample.value);
}

void draw_straight(GRAPHICDEVICE *dev, const Vec3 &from, const Vec3 &shaft, double width, int sides)
{
    Vec3 to = from + shaft;
    if (std::isnormal(length(shaft))) g_draw_arrow(from, to, width, sides, 1, 0, nullptr, dev);
}

// The derivative in a direction of the linear field through a triangle and a point off it. None
// when the four lie in a plane.
std::optional<Vec3> derivative(const Triangle &triangle, const Sample &centre,
                               const Vec3 &direction)
{
    const Vec3 edge[3] = {triangle[0].point - centre.point, triangle[1].point - centre.point,
                          triangle[2].point - centre.point};
    const double volume = dot(edge[0], cross(edge[1], edge[2]));
    if (!(std::abs(volume) > 1e-14 * length(edge[0]) * length(edge[1]) * length(edge[2])))
        return std::nullopt;
    Vec3 sum;
    for (int i = 0; i < 3; i++)
        sum += (triangle[i].value - centre.value) *
               (dot(direction, cross(edge[(i + 1) % 3], edge[(i + 2) % 3])) / volume);
    return sum;
}

// ---- hierarchical meshes

namespace hierarchy
{

int use_normal_vectors = 0, second_order_active = 0;
double vector_density = 15, vector_width = 0.01, vector_scaling = 0.05, arrow_max_time = 0.1;
int arrow_steps = 10, arrow_discr = 8;
int modulate_mode = 0; // only its box shows it

Mode mode()
{
    return use_normal_vectors ? normal_vectors : second_order_active ? second_order : space_vectors;
}

std::vector<Control> controls()
{
    const auto unless = [](Mode other) { return [=](const Frame &) { return mode() != other; }; };
    const auto is_curved = [](const Frame &) { return mode() == second_order; };
    const auto for_experts = [](ITEM *item) { send(item, "set-user-level", 1); };
    return {
        checkbox("Texture with Lightmodell", modulate_mode).when(in_texture_mode),
        checkbox("Use Normal Vectors", use_normal_vectors, 0.5)
            .labelled(use_normal_vectors, "Use Normal Vectors", "Use Space Vectors"),
        checkbox("Use Second Order", second_order_active, 0.5)
            .labelled(second_order_active, "Use Second Order", "Use First Order")
            .when(unless(normal_vectors)),
        ruler("vector density", vector_density, {.min = 0, .scale = 500, .step = 10}),
        ruler("vector length", vector_scaling, {.step = 0.01}).when(unless(second_order)),
        ruler("max time", arrow_max_time, {.min = 0, .step = 0.01}).when(is_curved), lens_box(),
        // Experts' rulers come last, since other users see an empty place instead.
        ruler("path steps", arrow_steps, {1, 10000, 100, 1, 1}).then(for_experts).when(is_curved),
        ruler("vector discr", arrow_discr, {1, 100, 100, 1, 1}).then(for_experts),
        ruler("vector width", vector_width, {.step = 0.01}).then(for_experts)};
}

void suit_mode_to(const GENMESH_FDATA *function)
{
    static bool warned = false;
    if (function->dimension_of_value > 3 && !std::exchange(warned, true))
        fprintf(stderr, "genmesh3d_bnd_vect: warning: dimension_of_value > 3\n"
                        "                  --> using the first 3 components\n");
    if (function->dimension_of_value < 3 && !std::exchange(use_normal_vectors, 1))
        fprintf(stderr, "genmesh3d_bnd_vect: warning: dimension_of_value < 3\n"
                        "                  --> switching to normal vectors\n");
    if (use_normal_vectors) second_order_active = 0;
}

struct VertexSamples : Projection<HELEMENT3D, Samples> {
    using Projection::Projection;
    void fill(int i, Inherited from)
    {
        const bool takes_value = mode() == normal_vectors ? from.look : from.value;
        const Sample inherited =
            from.place || takes_value ? from_parent(above->data(), element->vinh[i]) : Sample();
        (*own)[i] = {from.place ? inherited.point : Vec3(element->vertex[i]),
                     takes_value ? inherited.value : value_at(element, i, function, mode())};
    }
    Evaluator function{context.f_data};
};

class CurvedArrows
{
public:
    void draw(GRAPHICDEVICE *dev, const Sample &start, const Triangle &triangle,
              std::span<const Sample> element)
    {
        if (arrow_max_time == 0 || !std::isfinite(length(start.value))) return;
        Sample centre;
        for (const Sample &vertex : element) centre = centre + vertex * (1.0 / element.size());
        const std::optional<Vec3> acceleration = derivative(triangle, centre, start.value);
        if (!acceleration && !std::exchange(has_complained, true)) {
            error("hm3_draw_vect: element degenerated!\n");
            fprintf(stderr, "--> setting Jacobian to zero\n");
        }
        for (size_t i = 0; i < path.size(); i++) {
            const double t = arrow_max_time * i / (path.size() - 1);
            path[i] = start.point + t * start.value + t * t / 2 * acceleration.value_or(Vec3());
        }
        render_arrow(path, arrow_discr, vector_width, dev);
    }

private:
    std::vector<Vec3> path = std::vector<Vec3>(std::clamp(arrow_steps, 1, 10000) + 1);
    bool has_complained = false; // once in a frame is enough: a report waits for the user
};

bool draw_arrows(MeshFrame<GENMESH3D> &frame)
{
    Scatter scatter(vector_density, "hm3_draw_vect: negative number of vectors!\n");
    CurvedArrows curved;
    const auto draw_element = [&](HELEMENT3D *element, const Samples &samples) {
        const int id = element->eindex || !element->vindex ? element->eindex : element->vindex[0];
        auto draw = [&](const Sample &at, const Vec3 &normal, const Triangle &triangle) {
            if (mode() == second_order)
                curved.draw(frame.dev, at, triangle,
                            {samples.data(), size_t(vertex_count(element))});
            else
                draw_straight(frame.dev, at.point, shaft_of(at, normal, mode(), vector_scaling),
                              vector_width, arrow_discr);
        };
        scatter.over(element, samples, id, draw);
    };
    return walk_boundary(frame, VertexSamples(frame.context), draw_element);
}

} // namespace hierarchy

// ---- flat meshes

namespace flat
{

double vector_scaling = 0.05, vector_density = 15;
int modulate_mode = 0; // only its box shows it

std::vector<Control> controls()
{
    return {checkbox("Texture with Lightmodell", modulate_mode).when(in_texture_mode),
            ruler("vector length", vector_scaling, {.scale = 0.25}),
            ruler("vector density", vector_density, {.min = 0, .scale = 100})};
}

void warn_once(int components)
{
    static bool warned = false;
    if (components == 3 || std::exchange(warned, true)) return;
    fprintf(stderr, "mesh3d_bnd_vect: warning: dimension_of_value %c 3\n                 --> %s\n",
            components > 3 ? '>' : '<',
            components > 3 ? "using the first 3 components"
                           : "switching to mesh3d_bnd_normal_vect");
}

void *draw_arrows(FrameOf<MESH3D> &frame, ControlPanel &panel, Mode mode)
{
    if (!frame) return frame.done();
    const GENMESH_FDATA *shown = selected_or_newest(frame.mesh, "vector");
    if (!shown) return frame.fail({"bnd-vect: No function!", "f_data3d"});
    Evaluator function(shown);
    if (mode == space_vectors) warn_once(function.dimension());
    if (function.dimension() < 3) mode = normal_vectors;
    frame.show(panel);

    Scatter scatter(vector_density, "m3_draw_vect: negative number of vectors!\n");
    auto draw = [&](const Sample &at, const Vec3 &normal, const Triangle &) {
        const Vec3 shaft = shaft_of(at, normal, mode, vector_scaling);
        draw_straight(frame.dev, at.point, shaft, 0.05 * length(shaft), frame.is_wire() ? 1 : 8);
    };
    Samples samples;
    const bool has_elements = walk_flat_boundary(frame, [&](HELEMENT3D *element) {
        for (int i = 0; i < vertex_count(element); i++)
            samples[i] = {element->vertex[i], value_at(element, i, function, mode)};
        scatter.over(element, samples, element->eindex, draw);
    });
    if (!has_elements) error("vector: no first element!\n");
    return frame.done();
}

} // namespace flat

} // namespace

/// Shows a vector function by arrows on the boundary: along the vectors, along the normals with the
/// length of the vectors, or curved like the paths of particles. A function of fewer than three
/// components switches to normals. Returns NULL when the user breaks the drawing off.
extern "C" void *genmesh3d_bnd_vect_disp()
{
    static ControlPanel panel("genmesh3d-bnd-vect", hierarchy::controls());
    MeshFrame<GENMESH3D> frame(genmesh3d_bnd_vect_disp, {"bnd-vect: No hmesh!", "self"});
    if (!frame) return frame.done();
    const GENMESH_FDATA *function = frame.use_function("vector", "default");
    if (!function) return frame.fail({"bnd-vect: No function!", "f_hdata3d"});
    hierarchy::suit_mode_to(function);
    show_boundary_panel(frame, panel);
    return hierarchy::draw_arrows(frame) ? frame.done() : frame.fail();
}
ZL_METHOD(GenMesh3d, "bnd-vect-disp", genmesh3d_bnd_vect_disp, METHOD_UPDATES);

/// Shows the selected function by straight arrows on the boundary; one of fewer than three
/// components as "bnd-normal-vect-disp" does. Until one is selected it is the one that was added
/// last.
extern "C" void *mesh3d_bnd_vect_disp()
{
    static ControlPanel panel("bnd-vect", flat::controls(), "mesh3d-bnd-vect");
    FrameOf<MESH3D> frame(mesh3d_bnd_vect_disp, {"bnd-vect: No mesh!", "mesh"});
    return flat::draw_arrows(frame, panel, space_vectors);
}
ZL_METHOD(Mesh3d, "bnd-vect-disp", mesh3d_bnd_vect_disp, METHOD_UPDATES);

/// Shows the absolute value of the selected function by arrows along the normals of the boundary.
/// Until one is selected it is the one that was added last.
extern "C" void *mesh3d_bnd_normal_vect_disp()
{
    static ControlPanel panel("bnd-normal-vect", flat::controls(), "mesh3d-bnd-normal-vect");
    FrameOf<MESH3D> frame(mesh3d_bnd_normal_vect_disp, {"bnd-vect: No mesh!", "mesh"});
    return flat::draw_arrows(frame, panel, normal_vectors);
}
ZL_METHOD(Mesh3d, "bnd-normal-vect-disp", mesh3d_bnd_normal_vect_disp, METHOD_UPDATES);
