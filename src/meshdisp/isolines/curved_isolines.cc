// A function on a flat 2d mesh by its isolines and its colours, on elements that are refined as far
// as their curvature and the function's degree ask.
#include <optional>

#include "kernel/objects/exported.hh"
#include "mesh/functions/evaluator.hh"
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/value_painter.hh"
#include "zolpa/meshdisp.h"

using namespace zl;
using namespace zl::display;

namespace
{

double high = 0;
int modulate_mode = 0;
HpTextures hp;

class Isolines
{
public:
    Isolines(Frame &frame, const GENMESH_FDATA *f_data, bool select, double height)
        : function(f_data), painter(frame, modulate_mode, &hp), height(height),
          boundary_color(frame.keep_line_color()),
          style{.even = EvenLevels(isoline_distance(painter.bar), 0, 100).with_lowest(),
                .only_in_range = true,
                .on_both_sides = true}
    {
        if (!select) return;
        style.selected = selected_values(painter.bar, [&](int i, double) {
            return painter.is_wire ? selected_color(painter.bar, i) : Vec3(1, 1, 1);
        });
        if (!painter.is_wire) style.lift = 0.001 * frame.hover_scale();
    }

    void draw(HELEMENT2D *element)
    {
        const CurvedElement shape(element);
        const int n = vertex_count(element), degree = function.degree(element);
        if (painter.is_wire) draw_boundary(element, shape, 1 << shape.depth(degree));
        if (n < 3) {
            printf("isolinm2: element with less than 3 vertices\n");
            return;
        }
        if (degree < 1) return draw_constant(shape, function.scalar_at_vertex(element, 0));

        double values[MESH3D_MAX_VERTEX];
        function.scalars_at_vertices(element, n, values);
        auto value_at = [&](const double *coord) { return function.scalar_at(element, coord); };
        auto leaf = [&](Triangle &triangle, const double *const *coord) {
            if (shape.is_plane) triangle.lift(height);
            if (painter.is_hp) {
                LocalCoord local[3];
                for (int k = 0; k < 3; k++)
                    mix_coords(triangle.weight[k], coord, shape.dimension, local[k]);
                hp.draw_polygon(triangle.point, local, shape.dimension, value_at);
            } else if (!painter.is_wire) {
                painter.fill(triangle.point, triangle.value);
            }
            painter.isolines(triangle.point, triangle.value, style);
        };
        shape.refine(shape.depth(degree), values, degree < 2, value_at, leaf);
    }

private:
    void draw_boundary(HELEMENT2D *element, const CurvedElement &shape, int pieces) const
    {
        for (int k = 0; shape.descr.boundary && k < vertex_count(element); k++) {
            if (!shape.descr.boundary(element, k)) continue;
            set(painter.dev, G_LINE_COLOR, boundary_color);
            painter.dev->move(shape.corners[k]);
            shape.draw_edge(painter.dev, k, pieces);
        }
    }

    void draw_constant(const CurvedElement &shape, double value) const
    {
        VEC3 points[MESH3D_MAX_VERTEX];
        double values[MESH3D_MAX_VERTEX];
        const Corners corners = first(points, int(shape.corners.size()));
        for (size_t k = 0; k < corners.size(); k++) {
            std::copy_n(shape.corners[k], 3, points[k]);
            if (shape.is_plane) points[k][2] = value * height;
            values[k] = value;
        }
        if (painter.is_wire && shape.is_curved)
            printf("parametric_degree > 1: not yet implemented\n");
        if (painter.is_wire) return painter.inner_outline(corners, value);
        std::optional<SavedAttribute<int>> unlit;
        if (painter.is_lit) unlit.emplace(painter.dev, G_LIGHT_MODEL, 0);
        painter.fill(corners, values);
    }

    Evaluator function;
    const ValuePainter painter;
    const double height;
    const Vec3 boundary_color;
    IsolineStyle style;
};

std::vector<Control> controls()
{
    auto is_plane = [](const Frame &frame) {
        return reinterpret_cast<const MESH2D *>(frame.object)->dimension_of_world < 3;
    };
    return {bar_button(),
            timed_ruler("height (z-value)", high).when(is_plane),
            checkbox("Texture with Lightmodell", modulate_mode, 0.75).when(in_texture_mode),
            hp.box(),
            hp.degree_ruler(),
            hp.texel_ruler()};
}

void *display_isolines(void *(*display)(), ControlPanel &panel, int select)
{
    FrameOf<MESH2D> frame(display, "can't manage classes");
    if (!frame) return frame.done();
    if (!frame.use_colorbar(panel.name)) return frame.fail();
    frame.show(panel);
    send(frame.mesh, "isoline", select, high, frame.colorbar);
    return frame.done();
}

} // namespace

void *mesh2d_isoline_disp()
try {
    static ControlPanel panel("mesh2d-isoline", controls());
    return display_isolines(mesh2d_isoline_disp, panel, 0);
} catch (...) {
    return without_memory(__func__);
}

void *mesh2d_isoline_select_disp()
try {
    static ControlPanel panel("mesh2d-isoline-select", controls());
    return display_isolines(mesh2d_isoline_select_disp, panel, 1);
} catch (...) {
    return without_memory(__func__);
}

void *mesh2d_isoline(int select, double height, COLORBAR *bar)
try {
    FrameOf<MESH2D> frame(mesh2d_isoline_disp, "isoline : can't manage classes");
    if (!frame) return frame.done();
    const GENMESH_FDATA *function = slot_function(frame.mesh, "scalar", "default");
    if (!function) return frame.fail("isoline: no (selected) f_data");
    if (!function->f) return frame.fail("isoline: no isoline function");
    if (!bar) return frame.fail("isoline: no colorbar");
    frame.colorbar = bar;
    Isolines isolines(frame, function, select, height);
    for_each_element(frame.mesh, FILL_ALL, [&](HELEMENT2D *element) { isolines.draw(element); });
    return frame.done();
} catch (...) {
    return without_memory(__func__);
}

/// Prints the range of the function of the slot "default".
extern "C" void *mesh2d_value_min_max_send()
{
    Self<MESH2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    const GENMESH_FDATA *function = slot_function(self, "default");
    if (!function) {
        printf("Mesh2d <%s>: f=NULL \n", self->name);
        return self.done();
    }
    double min = GENMESH_UNBOUNDED, max = -GENMESH_UNBOUNDED;
    send(self, "get-min-max", &min, &max);
    printf("Mesh2d \"%s\": f=\"%s\" min=%lf max=%lf \n", self->name, function->name, min, max);
    return self.done();
}
ZL_METHOD(Mesh2d, "value-min-max-send", mesh2d_value_min_max_send, changes);
