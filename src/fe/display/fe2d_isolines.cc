// A finite-element function on triangles by its isolines and its colours.
#include "fe/display/fe2d_view.hh"
#include "meshdisp/frame/value_painter.hh"

using namespace zl;
using namespace zl::display;

extern "C" void *fe2d_isoline_disp();

namespace
{

double high = 0; // a function in the plane is lifted by this factor
int ref_degree = 0;

const FE2D &shown(const Frame &frame)
{
    return *reinterpret_cast<const FE2D *>(frame.object);
}

class Isolines
{
public:
    Isolines(FrameOf<FE2D> &frame, bool select, FE2D_FUNCTION function, double line_distance)
        : fe(frame.mesh), view(fe, function), painter(frame, true),
          depth(affordable_depth(ref_degree, fe->number_of_elements)),
          style(style_of(painter.bar, line_distance))
    {
        if (select) style.selected = regular_lines(painter.bar, painter.is_wire);
        if (select && !painter.is_wire) style.lift = 0.001 * frame.hover_scale();
        get(frame.dev, G_LINE_COLOR, boundary_color);
        if (painter.is_textured) normals = send(fe, "get-vertex-normals");
    }

    void draw()
    {
        const bool shows_values = style.selected || painter.bar->max > painter.bar->min;
        const bool only_even_lines =
            painter.is_wire && !style.selected && depth <= 0 && fe->polynomial_order != 0;
        for (int e = 0; e < fe->number_of_elements; e++) {
            if (painter.is_wire) view.draw_boundary(painter.dev, e, boundary_color);
            if (!shows_values) continue;
            const double u[] = {view.scalar_at_corner(e, 0), view.scalar_at_corner(e, 1),
                                view.scalar_at_corner(e, 2)};
            if (only_even_lines && has_no_isoline(u, 3, style.even)) continue;
            auto node = [&](int k) { return Node{corner_weights[k], view.corner(e, k), u[k]}; };
            subdivide(
                node(0), node(1), node(2), depth,
                [&](Node &middle) { middle.value = view.scalar_at(e, middle.weight); },
                [&](Triangle &triangle) { draw(e, triangle); });
        }
    }

private:
    // A sheet is seen from both sides.
    static IsolineStyle style_of(const COLORBAR *bar, double line_distance)
    {
        const double step = line_distance > 0.0001 ? line_distance * (bar->max - bar->min) : 0;
        return {.even = EvenLevels(step, bar->min + bar->line_start * step, 100).with_lowest(),
                .on_both_sides = true};
    }

    void draw(int e, Triangle &triangle) const
    {
        if (!fe->z) triangle.lift(high);
        if (!painter.is_wire) fill(e, triangle);
        if (painter.is_wire && !style.selected && fe->polynomial_order == 0)
            painter.inner_outline(triangle.point, triangle.value[0]);
        else
            painter.isolines(triangle.point, triangle.value, style);
    }

    void fill(int e, const Triangle &triangle) const
    {
        if (!normals) return painter.fill(triangle.point, triangle.value);
        const int *vertex = fe->vertex[e];
        const double *const at_corner[3] = {normals[vertex[0]], normals[vertex[1]],
                                            normals[vertex[2]]};
        VEC3 mixed[3];
        for (int k = 0; k < 3; k++) mix_coords(triangle.weight[k], at_corner, 3, mixed[k]);
        painter.fill_with_texture(triangle.point, triangle.value, mixed);
    }

    FE2D *const fe;
    Fe2dView view;
    const ValuePainter painter;
    const int depth;
    IsolineStyle style;
    Vec3 boundary_color;
    const VEC3 *normals = nullptr; // of the points, for a lit texture
};

// Both displays have the same panel and the same colour bar.
void *display_isolines(bool select)
{
    static ControlPanel panel(
        "fe2d-isoline",
        {bar_button(),
         ruler("refinement-degree", ref_degree, {.min = 0, .max = 15, .scale = 5})
             .when([](const Frame &frame) { return shown(frame).polynomial_order >= 2; }),
         timed_ruler("height (z-value)", high).when([](const Frame &frame) {
             return !shown(frame).z;
         })});
    FrameOf<FE2D> frame(fe2d_isoline_disp, "");
    if (!frame) return frame.done();
    COLORBAR *bar = frame.use_colorbar("fe2d-isoline");
    if (!bar) return frame.fail();
    panel.relabel(select ? "fe2d-isoline-select" : "fe2d-isoline");
    frame.show(panel);
    send(frame.mesh, "isoline", int(select), nullptr, bar->line_distance, bar);
    return frame.done();
}

} // namespace

/// Shows the function, or the length of a vector: in wire-frame mode by isolines that divide the
/// range of the colour bar evenly, and otherwise by colours.
extern "C" void *fe2d_isoline_disp()
{
    return display_isolines(false);
}
ZL_METHOD(Fe2d, "isoline-disp", fe2d_isoline_disp, METHOD_UPDATES);

/// Draws the isolines of the colour bar in every mode, over the colours. Its line distance, as a
/// fraction of its range, says how many.
extern "C" void *fe2d_isoline_select_disp()
{
    return display_isolines(true);
}
ZL_METHOD(Fe2d, "isoline-select-disp", fe2d_isoline_select_disp, METHOD_UPDATES);

/// Draws what "isoline-disp" does, or with `select` "isoline-select-disp", for any colour bar and
/// any function; NULL is the receiver's own. The line distance is a fraction of the bar's range.
extern "C" void *fe2d_isoline(int select, FE2D_FUNCTION function, double line_distance,
                              COLORBAR *bar)
{
    FrameOf<FE2D> frame(fe2d_isoline_disp, "");
    if (!frame) return frame.done();
    FE2D *fe = frame.mesh;
    if (!function && !fe->f) return frame.fail("isoline : no isoline function");
    if (!has_sound_points(fe)) return frame.fail();
    if (fe->dimension_of_value < 1) return frame.fail("fe2d_isoline: wrong dimension of value.");
    if (select && fe->polynomial_order < 1)
        return frame.fail("You can't use the method isoline-select if polynomial order < 1");
    if (!bar) return frame.fail("fe2d_isoline: no colorbar");
    frame.colorbar = bar;
    Isolines(frame, select, function, line_distance).draw();
    return frame.done();
}
ZL_METHOD(Fe2d, "isoline", fe2d_isoline, METHOD_UPDATES);
