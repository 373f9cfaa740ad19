// What the level surfaces of hierarchical and of flat meshes share: the values at the vertices, and
// the polygons in which the level meets an element. Values are counted from the level.
#pragma once

#include "mesh3d/sections.hh"

namespace zl::display
{

// Values by vertex index. Where there are more vertices than slots, a newer one takes the place of
// an older one.
class VertexCache
{
public:
    // Forgets all values. Those of a function that jumps belong to one element each, and are not
    // kept.
    void start(const GENMESH_FDATA *function, int max_vindex, int most_slots)
    {
        const bool is_useful = function->continuous_data && max_vindex > 0;
        size = is_useful ? std::min(max_vindex, most_slots - 1) + 1 : 0;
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

inline bool are_finite(const double *values, int count)
{
    return std::all_of(values, values + count, [](double value) { return std::isfinite(value); });
}

struct LevelPolygon {
    template <class Points>
    LevelPolygon(Section section, const Points &at) : edges(section), count(int(section.size()))
    {
        for (int i = 0; i < count; i++) edges[i].point(at).copy_to(points[i]);
    }

    Corners corners() const { return first(points, count); }
    // Of length 1; along the x-axis for a polygon without area.
    Vec3 normal() const
    {
        Vec3 area;
        for (int i = 2; i < count; i++)
            area += cross(Vec3(points[i - 1]) - points[0], Vec3(points[i]) - points[0]);
        return dot(area, area) > 0 ? unit(area) : Vec3(1, 0, 0);
    }

    const Section edges;
    const int count;
    VEC3 points[most_edges];
};

} // namespace zl::display
