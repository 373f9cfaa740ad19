// What the level surfaces of hierarchical and of flat meshes share: the values at the vertices, and
// the polygons in which the level meets an element. Values are counted from the level; a vertex on
// it is negative.
#pragma once

#include "mesh3d/faces.hh"
#include "mesh3d/levels/cell_cut.hh"

namespace zl::display
{

// Values by vertex index. Where there are more vertices than slots, a newer one takes the place of
// an older one.
class VertexCache
{
public:
    // Forgets all values.
    void start(int max_vindex, int most_slots)
    {
        size = max_vindex > 0 ? std::min(max_vindex, most_slots - 1) + 1 : 0;
        slots.assign(size, {});
    }

    // evaluate(vertex) is asked for what is not known.
    template <class Evaluate>
    double value(const HELEMENT3D *element, int vertex, Evaluate &&evaluate)
    {
        if (!element->vindex || !size) return evaluate(vertex);
        const unsigned index = element->vindex[vertex];
        Slot &slot = slots[index < size ? index : index % size];
        if (slot.index != index) slot = {index, evaluate(vertex)};
        return slot.value;
    }

private:
    struct Slot {
        long index = -1;
        double value = 0;
    };
    std::vector<Slot> slots;
    unsigned size = 0;
};

struct Signs {
    SignPattern positive = 0, all;

    Signs(const double *values, int count) : all((1u << count) - 1)
    {
        for (int i = 0; i < count; i++) positive |= SignPattern(values[i] > 0) << i;
    }
    bool are_mixed() const { return positive && positive != all; }
};

inline bool are_finite(const double *values, int count)
{
    return std::all_of(values, values + count, [](double value) { return std::isfinite(value); });
}

// The point of an edge at which the value is 0. Values keep `margin` away from 0, so that a level
// through a vertex gives small polygons that still have a normal; less for a function that is
// small.
inline Vec3 crossing(const HELEMENT3D *element, const double *values, CrossedEdge edge,
                     double margin)
{
    margin = std::min(margin, (values[edge.positive] - values[edge.negative]) / 100);
    const double above = std::max(values[edge.positive], margin);
    const double below = std::min(values[edge.negative], -margin);
    const Vec3 from = element->vertex[edge.positive];
    return from + (element->vertex[edge.negative] - from) * (above / (above - below));
}

struct LevelPolygon {
    int count;
    VEC3 points[most_edges];
    CrossedEdge edges[most_edges];

    Corners corners() const { return first(points, count); }
    // Of length 1; along the x-axis for a polygon without area.
    Vec3 normal() const
    {
        Vec3 area;
        for (int i = 2; i < count; i++)
            area += cross(Vec3(points[i - 1]) - points[0], Vec3(points[i]) - points[0]);
        return dot(area, area) > 0 ? unit(area) : Vec3(1, 0, 0);
    }
};

class LevelCutter
{
public:
    // The polygons face the negative side, or else the positive one.
    explicit LevelCutter(double margin, bool face_negative = true)
        : margin(margin), face_negative(face_negative)
    {
    }

    // action(LevelPolygon &) for an element with mixed signs and finite values.
    template <class Action>
    void cut(const HELEMENT3D *element, const double *values, Signs signs, Action &&action)
    {
        const bool turns = is_inside_out(element->descr, element->vertex) == face_negative;
        cuts.of(element->descr).for_each_loop(signs.positive, [&](Loop loop) {
            LevelPolygon polygon;
            polygon.count = int(loop.size());
            for (int i = 0; i < polygon.count; i++) {
                polygon.edges[i] = loop[turns && i ? polygon.count - i : i];
                crossing(element, values, polygon.edges[i], margin).copy_to(polygon.points[i]);
            }
            if (polygon.count >= 3) action(polygon);
        });
    }

private:
    CellCuts cuts;
    const double margin;
    const bool face_negative;
};

} // namespace zl::display
