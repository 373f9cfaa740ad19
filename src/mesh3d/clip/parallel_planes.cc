// A function on a family of parallel planes, where the mask "DAT set" is not negative.
#include "mesh/core/extent.hh"
#include "mesh3d/clip/colored_section.hh"
#include "zolpa/mesh3d/clip.h"

using namespace zl;
using namespace zl::display;

namespace
{

Vec3 normal = {1, 0, 0};
double dist = 0, inc = 1;
int num = 1;

std::vector<Control> controls()
{
    const auto row = [](const char *name, const char *label, double &variable, double limit) {
        return timed_ruler(label, variable)
            .named(name)
            .ranged({.min = -limit, .max = limit, .step = 0.02});
    };
    return {row("normal_x", "normal x", normal[0], 1),
            row("normal_y", "normal y", normal[1], 1),
            row("normal_z", "normal z", normal[2], 1),
            row("clip_dist", "clip distance", dist, 1000),
            row("clip_inc", "clip increment", inc, 1000),
            timed_ruler("number of clip planes", num, 1)
                .named("clip_num")
                .ranged({.min = 1, .max = 100, .scale = 10, .step = 1}),
            bar_button()};
}

class ParallelPlanes
{
public:
    explicit ParallelPlanes(MeshFrame<GENMESH3D> &frame)
        : frame(frame), painter(frame, in_texture_mode(frame)),
          style{.even = EvenLevels(isoline_distance(painter.bar), 0, 100).with_lowest()}
    {
        if (frame.context.dat_set) mask.emplace(frame.context.dat_set);
    }

    // False when the user has broken it off.
    bool draw()
    {
        if (direction == Vec3() || inc == 0) return true;
        GENMESH_GENERAL unmasked = frame.context; // the mask cuts the polygons of a leaf
        unmasked.dat_set = nullptr;
        auto test = [&](HELEMENT3D *element, int) -> int {
            const int answer = test_if_proceed(element, unmasked);
            if (answer == MESH_INTERRUPTED) return answer;
            const bool may_bulge = answer == MESH_DESCEND;
            if (!is_met(element) &&
                !(may_bulge && is_met(element, bulge_of(element)) && bends.seen(element)))
                return MESH_SKIP;
            return answer == MESH_ACT ? answer : within_set(frame.context.dat_set, element, answer);
        };
        return walk_sections(
            frame, standard_criteria(frame.mesh), test,
            [&](HELEMENT3D *element, int, auto &shown) { draw_element(element, shown); });
    }

private:
    // The numbers of the first and the last plane that cut an element; it also sets `height`.
    template <class Points>
    std::pair<int, int> planes_between(HELEMENT3D *element, const Points &at, double margin = 0)
    {
        double low = HUGE_VAL, high = -HUGE_VAL;
        for (int i = 0; i < vertex_count(element); i++) {
            height[i] = height_of(&at[i][0]);
            low = std::min(low, height[i]);
            high = std::max(high, height[i]);
        }
        low -= margin / std::abs(inc);
        high += margin / std::abs(inc);
        if (!(low < num && high >= 0)) return {0, -1};
        return {low < 0 ? 0 : int(low) + 1, high < num ? int(high) : num - 1};
    }

    double height_of(const double *point) const
    {
        const double nearest = std::round((dot(point, direction) - dist) / inc);
        return nearest + height_above_plane(point, direction, dist + nearest * inc) / inc;
    }

    bool is_met(HELEMENT3D *element, double margin = 0)
    {
        const auto [first, last] = planes_between(element, element->vertex, margin);
        return first <= last;
    }

    void draw_element(HELEMENT3D *element, const MESH_COLORED_VALUES &shown)
    {
        const int n = vertex_count(element);
        double inside[MESH3D_MAX_VERTEX], distance[MESH3D_MAX_VERTEX];
        for (int i = 0; mask && i < n; i++) inside[i] = *mask->at_vertex(element, i);
        const auto [first, last] = planes_between(element, shown.point);
        for (int plane = first; plane <= last; plane++) {
            for (int i = 0; i < n; i++) distance[i] = height[i] - plane;
            sections.for_each(element->descr, shown.point, distance, [&](Section section) {
                polygon.take(section, shown, mask ? inside : nullptr);
                style.only_in_range = polygon.trim([](double inside) { return inside; });
                polygon.unpack([&](Corners corners, const double *values) {
                    painter.paint(corners, values, style);
                });
            });
        }
    }

    MeshFrame<GENMESH3D> &frame;
    const ValuePainter painter;
    IsolineStyle style;
    const Vec3 direction = unit(normal);
    std::optional<Evaluator> mask;
    Bends bends;
    Sections sections{Side::above};
    ColoredSection polygon;
    double height[MESH3D_MAX_VERTEX]; // of the vertices: plane k has the height k
};

// A datum is `size` doubles.
int clip_polygon(VEC3 *points, double *mask, const double *data, int size, int count, VEC3 a,
                 VEC3 b, double *datum_a, double *datum_b, int *index_a, int *index_b)
{
    const std::span signs(mask, std::max(count, 0));
    double largest = 0;
    for (double value : signs) largest = std::max(largest, std::abs(value));
    const double least = 1e-9 * largest;
    for (double &value : signs)
        value = value < 0 ? std::min(value, -least) : std::max(value, least);
    const auto is_in = [&](int i) { return mask[i % count] >= 0; };
    const auto kept = std::ranges::count_if(signs, [](double value) { return value >= 0; });
    if (kept == 0) return -1;
    if (kept == count) return 1;

    // Of the first edge from i on that enters or leaves the piece. Answers its end.
    const auto cut = [&](int i, bool enters, VEC3 point, double *datum) {
        while (is_in(i) == enters || is_in(i + 1) != enters) i = (i + 1) % count;
        const Crossing edge(i, (i + 1) % count, mask);
        edge.point(points).copy_to(point);
        for (int k = 0; k < size; k++)
            datum[k] = edge.mix(data[i * size + k], data[(i + 1) % count * size + k]);
        return (i + 1) % count;
    };
    *index_a = cut(0, true, a, datum_a);
    *index_b = cut(*index_a, false, b, datum_b);
    return 0;
}

} // namespace

int g_clip_polygon_else(VEC3 *points, double *mask, double *values, int count, VEC3 a, VEC3 b,
                        double *value_a, double *value_b, int *index_a, int *index_b)
{
    return clip_polygon(points, mask, values, 1, count, a, b, value_a, value_b, index_a, index_b);
}

int g_clip_polygon_patch_e(VEC3 *points, double *mask, VEC3 *colors, int count, VEC3 a, VEC3 b,
                           VEC3 color_a, VEC3 color_b, int *index_a, int *index_b)
{
    return clip_polygon(points, mask, colors[0], 3, count, a, b, color_a, color_b, index_a,
                        index_b);
}

/// Shows a scalar function, or the length of a vector, on equidistant parallel planes: in
/// wire-frame mode by isolines, and otherwise by colours. Returns NULL when the user breaks it off.
extern "C" void *genmesh3d_clip_isoline_multi_disp()
{
    static ControlPanel panel("clip-isoline-multi", controls());
    MeshFrame<GENMESH3D> frame(genmesh3d_clip_isoline_multi_disp, "");
    if (!frame) return frame.done();
    if (!frame.use_colorbar("genmesh3d-clip-isoline-multi-disp", false)) return frame.fail();
    frame.show(panel);
    if (!frame.use_function("scalar", "vector", "default"))
        return frame.fail("clip-isoline-multi-disp: no function");
    if (!ParallelPlanes(frame).draw()) return frame.fail();
    frame.restore();
    send(frame.colorbar, "display");
    if (frame.context.lens) send(frame.context.lens, "display");
    return frame.done();
}
ZL_METHOD(GenMesh3d, "clip-isoline-multi-disp", genmesh3d_clip_isoline_multi_disp, METHOD_UPDATES);
