// A polygon of a section with the function at its corners, for the displays that walk the mesh
// themselves. It can be trimmed by one more quantity, which is interpolated like the others.
#pragma once

#include "devices/common/polygon.hh"
#include "mesh3d/sections.hh"
#include "meshdisp/frame/value_painter.hh"

namespace zl::display
{

class ColoredSection
{
public:
    struct Corner {
        Vec3 point;
        double value, extra;

        friend Corner between(const Corner &a, const Corner &b, double t)
        {
            return {between(a.point, b.point, t), a.value + (b.value - a.value) * t,
                    a.extra + (b.extra - a.extra) * t};
        }
    };

    // `extra` has one for each vertex of the element, or is NULL.
    void take(Section section, const MESH_COLORED_VALUES &shown, const double *extra)
    {
        count = 0;
        for (const Crossing &at : section)
            corners[count++] = {at.point(shown.point), at.of(shown.value),
                                extra ? at.of(extra) : 0};
    }

    // Keeps the part where distance(extra) is not negative. False when that is all of it.
    template <class Distance> bool trim(Distance distance)
    {
        const auto at = [&](const Corner &corner) { return distance(corner.extra); };
        if (std::ranges::all_of(*this, [&](const Corner &corner) { return at(corner) >= 0; }))
            return false;
        count = cut_polygon(corners, count, at, spare);
        std::swap(corners, spare);
        return true;
    }

    const Corner *begin() const { return corners; }
    const Corner *end() const { return corners + count; }

    // draw(Corners, values), unless there is no polygon left.
    template <class Draw> void unpack(Draw &&draw) const
    {
        VEC3 points[room];
        double values[room];
        for (int i = 0; i < count; i++) {
            corners[i].point.copy_to(points[i]);
            values[i] = corners[i].value;
        }
        if (count >= 3) draw(first(points, count), &values[0]);
    }

private:
    static constexpr int room = 3 * most_edges; // for two trims
    std::vector<Corner> storage = std::vector<Corner>(2 * room);
    Corner *corners = storage.data(), *spare = corners + room;
    int count = 0;
};

// The walk of these displays. test(element, depth) looks at the element's own vertices, and says
// whether to go on as test_if_proceed does, by these criteria; the function is evaluated only in
// elements that pass. False when the user has broken it off.
template <class Test, class Action>
bool walk_sections(MeshFrame<GENMESH3D> &frame, int criteria, Test &&test, Action &&action)
{
    ColoredValues<HELEMENT3D> values(frame.context);
    values.has_colors = false; // a colour between those of two vertices need not be in the bar
    const int max_depth = depth_of_interest(frame.mesh);
    std::vector<MESH_COLORED_VALUES> buffers(max_depth + 1);
    int answer = MESH_SKIP;
    auto enter = [&](HELEMENT3D *element, int depth) {
        answer = fits_buffers(element) ? test(element, depth) : MESH_SKIP;
        MESH_COLORED_VALUES *own = &buffers[depth];
        if (answer > MESH_SKIP) project(values, criteria, element, own, depth ? own - 1 : nullptr);
        return answer;
    };
    return traverse(frame.mesh, max_depth, FILL_ALL, enter, [&](HELEMENT3D *element, int depth) {
        if (answer != MESH_INTERRUPTED) action(element, depth, buffers[depth]);
        return answer != MESH_INTERRUPTED;
    });
}

} // namespace zl::display
