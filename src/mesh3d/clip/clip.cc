// The method "clip": the section of a 3d call-back mesh with the surface where a value function is
// 0. A hierarchy is entered only where it is cut; a flat mesh also shows its boundary.
#include <limits>

#include "devices/common/polygon.hh"
#include "mesh/core/extent.hh"
#include "mesh/core/genmesh.hh"
#include "mesh3d/clip/clip_frame.hh"
#include "mesh3d/clip/section_refinement.hh"
#include "mesh3d/sections.hh"

using namespace zl;
using namespace zl::display;

namespace
{

// An outline, or a patch with the normals of the surface.
void draw_clipm_normal(CLIPM_SECTION *section)
{
    GRAPHICDEVICE *dev = standard_graphic_device;
    const Corners corners = first(section->points, section->count);
    if (dev->grid_patch == G_GRID) return draw_outline(dev, corners);
    if (section->value_function == plane)
        return draw_patch(dev, corners, unit(static_cast<double *>(section->value_data)));
    const auto value = [&](Vec3 point) {
        return section->value_function(point, section->value_data);
    };
    dev->begin_patch();
    for (const VEC3 &corner : corners) {
        Vec3 gradient;
        for (int i = 0; i < 3; i++) {
            Vec3 step;
            step[i] = 1e-4;
            gradient[i] = value(step + corner) - value(corner - step);
        }
        dev->patch_normal(unit(gradient));
        dev->patch_vertex(corner);
    }
    dev->end_patch();
}

struct FaceCorner {
    Vec3 point;
    double distance;
};

FaceCorner between(const FaceCorner &a, const FaceCorner &b, double t)
{
    return {between(a.point, b.point, t), 0};
}

// What flat and hierarchical meshes share: the element at hand, its sides, and what is drawn of it.
class Knife
{
public:
    Knife(const GENMESH3D *mesh, CLIPM_VALUE_FUNCTION value, void *value_data,
          CLIPM_CALLBACK callback, void *callback_data)
        : section{nullptr,    0,
                  points,     coords,
                  nullptr,    value,
                  value_data, callback_data,
                  !!callback, mesh->f_data ? std::max(mesh->f_data->dimension_of_value, 0) : 0},
          callback(callback ? callback : draw_clipm_normal)
    {
        // Our own surfaces cost less than a look into the table.
        constexpr int largest_table = 1 << 26;
        if (value != plane && value != ball && unsigned(mesh->max_vindex) < largest_table)
            known.resize(mesh->max_vindex + 1, std::numeric_limits<double>::quiet_NaN());
    }

    // Finds the sides on which an element with these vertices lies; false if it is too large for
    // the buffers. Most elements get no further than this.
    [[gnu::always_inline]] bool take(HELEMENT3D *element, double *const *places)
    {
        section.element = element;
        vertex = places;
        if (!fits_buffers(element)) return false;
        const int n = vertex_count(element);
        const int removed =
            section.value_function == plane ? count_beyond_plane(element) : measure(element);
        has_kept = removed < n;
        has_removed = removed > 0;
        if (!is_cut()) return true;
        return unsigned(element->descr->dimension_of_coord) <= MESH3D_MAX_VERTEX;
    }

    bool is_cut() const { return has_kept && has_removed; }

    // Whether the surface passes so near to an element that it may cut what bulges out of it.
    [[gnu::noinline]] bool is_close(HELEMENT3D *element)
    {
        measure(element);
        double nearest = HUGE_VAL;
        for (int i = 0; i < vertex_count(element); i++)
            nearest = std::min(nearest, std::abs(distance[i]));
        const double reach = bulge_of(element);
        Vec3 change; // of the value, so far away
        for (int axis = 0; axis < 3; axis++) {
            Vec3 beside = vertex[0];
            beside[axis] += reach;
            change[axis] = section.value_function(beside, section.value_data) - distance[0];
        }
        return nearest < length(change);
    }

    // action(Section) when the record has the points and local coordinates of a polygon.
    template <class Action> void for_each_polygon(Action &&action)
    {
        HELEMENT3D *element = section.element;
        const ELEMENT3D_DESCRIPTION *type = element->descr;
        sections.for_each(type, vertex, distance, [&](Section polygon) {
            section.count = 0;
            double *coord = coords;
            for (const Crossing &corner : polygon) {
                corner.point(vertex).copy_to(points[section.count++]);
                for (int i = 0; type->coord && i < type->dimension_of_coord; i++)
                    *coord++ = corner.mix(type->coord[corner.negative][i],
                                          type->coord[corner.positive][i]);
            }
            action(polygon);
        });
    }

    // Where the surface meets the boundary of the mesh.
    void draw_rim(GRAPHICDEVICE *dev) const
    {
        for_each_boundary_face(section.element, [&](Face face, int) {
            const auto corner = [&](size_t i) { return face[i % face.size()]; };
            for (size_t before = 0; before < face.size(); before++) {
                size_t last = before;
                if (distance[corner(before)] > 0) continue;
                while (distance[corner(last + 1)] > 0) last++;
                const Crossing from(corner(before), corner(before + 1), distance);
                const Crossing to(corner(last + 1), corner(last), distance);
                if (last == before || std::isnan(from.t + to.t)) continue;
                dev->move(from.point(vertex));
                dev->draw(to.point(vertex));
            }
        });
    }

    // What is kept of the boundary, as patches or as outlines.
    [[gnu::noinline]] void draw_bound(GRAPHICDEVICE *dev) const
    {
        for_each_outward_face(section.element, [&](Face face, int) {
            VEC3 whole[MESH3D_MAX_VERTEX], piece[2 * MESH3D_MAX_VERTEX];
            const Corners corners = gather(face, vertex, whole);
            const Corners kept = has_removed ? kept_part(face, corners, piece) : corners;
            if (kept.size() < 3) return;
            if (dev->grid_patch == G_PATCH)
                draw_patch(dev, kept, normal_of(corners));
            else
                draw_outline(dev, kept);
        });
    }

    CLIPM_SECTION section;
    const CLIPM_CALLBACK callback;
    bool has_kept = false, has_removed = false;

private:
    // Most elements lie clearly on one side of a plane, which costs less to see than what measure
    // does.
    int count_beyond_plane(HELEMENT3D *element)
    {
        const double *parm = static_cast<const double *>(section.value_data);
        const int n = vertex_count(element);
        double low = HUGE_VAL, high = -HUGE_VAL;
        const auto add = [&](int i) {
            const double height = dot(parm, vertex[i]) - parm[3];
            low = std::min(low, height);
            high = std::max(high, height);
        };
        if (n == 4) // unrolled for tetrahedra
            for (int i = 0; i < 4; i++) add(i);
        else
            for (int i = 0; i < n; i++) add(i);
        return high <= 0 ? 0 : low > 1e-6 * high ? n : measure(element);
    }

    // Sets the distances, and answers how many are positive.
    [[gnu::noinline]] int measure(HELEMENT3D *element)
    {
        int removed = 0;
        for (int i = 0; i < vertex_count(element); i++) {
            distance[i] = value_at(element, i);
            removed += distance[i] > 0;
        }
        return removed;
    }

    double value_at(HELEMENT3D *element, int i)
    {
        const bool has_index = element->vindex && vertex == element->vertex;
        const size_t index = has_index ? element->vindex[i] : -1;
        if (index < known.size() && !std::isnan(known[index])) return known[index];
        const double value = section.value_function(vertex[i], section.value_data);
        return index < known.size() ? known[index] = value : value;
    }

    Corners kept_part(Face face, Corners corners, VEC3 *out) const
    {
        FaceCorner whole[MESH3D_MAX_VERTEX], piece[2 * MESH3D_MAX_VERTEX];
        for (size_t i = 0; i < face.size(); i++) whole[i] = {corners[i], distance[face[i]]};
        const int count = cut_polygon(
            whole, int(face.size()), [](const FaceCorner &at) { return -at.distance; }, piece);
        for (int i = 0; i < count; i++) piece[i].point.copy_to(out[i]);
        return first(out, count);
    }

    Sections sections;
    double *const *vertex = nullptr; // where those of the element stand in the picture
    std::vector<double> known;       // the value at each vindex, or no number
    double distance[MESH3D_MAX_VERTEX] = {};
    VEC3 points[most_edges];
    double coords[most_edges * MESH3D_MAX_VERTEX] = {};
};

// ---- hierarchies

// A ball can reach into an element, or lie within it, without holding one of its vertices.
bool may_meet_ball(const HELEMENT3D *element, const double *parm)
{
    double gap = 0; // the square of the distance to the element's box
    bool has_vertex_outside = false;
    for (int axis = 0; axis < 3; axis++) {
        double low = HUGE_VAL, high = -HUGE_VAL;
        for (const double *vertex : std::span(element->vertex, vertex_count(element))) {
            low = std::min(low, vertex[axis]);
            high = std::max(high, vertex[axis]);
            has_vertex_outside |= dot(Vec3(vertex) - parm, Vec3(vertex) - parm) > std::abs(parm[3]);
        }
        gap += std::pow(std::max({low - parm[axis], parm[axis] - high, 0.0}), 2);
    }
    return has_vertex_outside && gap < std::abs(parm[3]);
}

// Without estimates of its faces no vertex of a mesh stands anywhere else than the client says.
bool keeps_places(const HELEMENT3D *element)
{
    return element->mesh->get_geometry_vertex_estimate == def_get_geometry_vertex_estimate &&
           !element->descr->get_polygon_vertex_estimate;
}

class HierarchyCut
{
public:
    HierarchyCut(GENMESH3D *mesh, int max_depth, Knife &knife, GRAPHICDEVICE *dev)
        : mesh(mesh), max_depth(max_depth), knife(knife), section(knife.section), dev(dev),
          function(mesh->f_data), f(function), dimension(section.dimension_of_value),
          refinement(reinterpret_cast<const F_HDATA3D *>(function), section, knife.callback),
          levels(max_depth + 1), values(most_edges * size_t(dimension))
    {
        context.f_data = mesh->f_data;
        for (Level &level : levels) level.values.resize(MESH3D_MAX_VERTEX * size_t(dimension));
        section.values = values.data();
    }

    // False when the user has broken it off.
    bool run()
    {
        bool is_broken = false;
        auto test = [&](HELEMENT3D *element, int depth) -> int {
            is_broken = user_breaks(dev);
            return is_broken                ? MESH_INTERRUPTED
                   : is_met(element, depth) ? enter(element, depth)
                                            : MESH_SKIP;
        };
        return traverse(mesh, max_depth, FILL_ALL, test, [&](HELEMENT3D *, int depth) {
            if (!is_broken && knife.is_cut()) draw(levels[depth]);
            return !is_broken;
        });
    }

private:
    // What is known at the vertices of the element that was entered last at one depth.
    struct Level {
        std::vector<double> values;
        bool is_settled[MESH3D_MAX_VERTEX] = {}; // interpolation is good enough there
        double *const *vertex = nullptr;         // the element's own, or these:
        double *places[MESH3D_MAX_VERTEX];
        VEC3 points[MESH3D_MAX_VERTEX];
    };
    using Refined = RefinedVertices<HELEMENT3D>;

    [[gnu::always_inline]] bool is_met(HELEMENT3D *element, int depth)
    {
        Level &own = levels[depth];
        own.vertex = element->vertex;
        if (depth > 0 && !keeps_places(element)) place(element, levels[depth - 1], own);
        return knife.take(element, own.vertex) &&
               (knife.is_cut() || (depth < max_depth && may_meet_descendants(element)));
    }

    bool may_meet_descendants(HELEMENT3D *element)
    {
        if (section.value_function == ball &&
            may_meet_ball(element, static_cast<double *>(section.value_data)))
            return true;
        return element->has_children && knife.is_close(element) && bends.seen(element);
    }

    [[gnu::noinline]] void place(HELEMENT3D *element, const Level &above, Level &own)
    {
        if (!fits_buffers(element)) return;
        const Refined refined(criteria, element, context, &above);
        for (int i = 0; i < vertex_count(element); i++) {
            own.places[i] = element->vertex[i];
            if (!refined[i].place) continue;
            from_parent(above.vertex, element->vinh[i]).copy_to(own.points[i]);
            own.places[i] = own.points[i];
        }
        own.vertex = own.places;
    }

    [[gnu::noinline]] int enter(HELEMENT3D *element, int depth)
    {
        Level &own = levels[depth];
        const Level *above = depth > 0 ? &levels[depth - 1] : nullptr;
        const Refined refined(criteria, element, context, above);
        for (int i = 0; i < vertex_count(element); i++)
            if (refined[i].value)
                derive(element->vinh[i], i, *above, own);
            else
                evaluate(element, i, own);
        if (!knife.is_cut() || !stands_for_descendants(function, element)) return MESH_DESCEND;
        std::ranges::fill(own.is_settled, true);
        return MESH_ACT;
    }

    void evaluate(HELEMENT3D *element, int vertex, Level &own)
    {
        std::copy_n(f.at_vertex(element, vertex), dimension, &own.values[vertex * dimension]);
        own.is_settled[vertex] = false;
    }

    void derive(const VINH &from, int vertex, const Level &above, Level &own)
    {
        const bool is_copy = from.np == 1;
        own.is_settled[vertex] = !is_copy || above.is_settled[from.pindex[0]];
        for (int c = 0; c < dimension; c++) {
            double sum = 0;
            for (int k = 0; k < from.np; k++)
                sum +=
                    above.values[from.pindex[k] * dimension + c] * (is_copy ? 1 : from.pweight[k]);
            own.values[vertex * dimension + c] = sum;
        }
    }

    [[gnu::noinline]] void draw(const Level &own)
    {
        if (section.custom && dev->grid_patch == G_GRID) knife.draw_rim(dev);
        knife.for_each_polygon([&](Section polygon) {
            double *value = values.data();
            bool is_settled[most_edges];
            for (int i = 0; const Crossing &corner : polygon) {
                for (int c = 0; c < dimension; c++)
                    *value++ = corner.mix(own.values[corner.negative * dimension + c],
                                          own.values[corner.positive * dimension + c]);
                is_settled[i++] =
                    own.is_settled[corner.negative] || own.is_settled[corner.positive];
            }
            if (refinement.is_needed(section.element))
                refinement.refine(is_settled);
            else
                knife.callback(&section);
        });
    }

    static constexpr int criteria = by_function | by_geometry;

    GENMESH3D *const mesh;
    const int max_depth;
    Knife &knife;
    CLIPM_SECTION &section;
    GRAPHICDEVICE *const dev;
    const GENMESH_FDATA *const function;
    GENMESH_GENERAL context = {};
    Bends bends;
    Evaluator f;
    const int dimension;
    SectionRefinement refinement;
    std::vector<Level> levels;
    std::vector<double> values; // of the section
};

// Displays go down to the level of interest, also those of clients.
int depth_of_sections(const GENMESH3D *mesh)
{
    const bool is_displayed =
        ClipFrame::is_clipping || (standard_manager && standard_manager->drawing);
    return is_displayed ? depth_of_interest(mesh)
                        : std::clamp(mesh->max_level, 0, HMESH3D_MAX_LEVEL - 1);
}

} // namespace

/// Cuts the mesh with the surface where value(point, value_data) is 0, and calls back with each
/// polygon (zolpa/mesh3d/clip.h); without a call-back the polygons are drawn. The walk enters only
/// elements that are cut and not yet fine enough for the function f_data, which the mesh must have.
/// It goes down to the leaves; while a display is drawn, to the level of interest. For a degree
/// above 1 the polygons are split into triangles, as the function's hp_threshold and hp_max_level
/// say. A wire-frame device also gets the rim of the section. Returns NULL when the user has broken
/// the frame off.
extern "C" void *genmesh3d_clip(CLIPM_VALUE_FUNCTION value, void *value_data,
                                CLIPM_CALLBACK callback, void *callback_data)
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("clip : can't manage classes");
    if (!value) return self.fail("clip : no value function");
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.done(nullptr);
    if (!self->f_data || !self->f_data->f) {
        fprintf(stderr, "genmesh3d_clip: no f_data, skipping to prevent crash\n");
        return self.done();
    }
    Knife knife(self, value, value_data, callback, callback_data);
    return self.done_if(HierarchyCut(self, depth_of_sections(self), knife, dev).run());
}
ZL_METHOD(GenMesh3d, "clip", genmesh3d_clip, METHOD_UPDATES);

/// As for GenMesh3d, but no function is needed, and the polygons come whole and without values.
/// What is kept of the boundary is drawn, too: as patches in the mode G_PATCH; in the other modes
/// as outlines, or, with a call-back, by the rim of the section alone.
extern "C" void *mesh3d_clip(CLIPM_VALUE_FUNCTION value, void *value_data, CLIPM_CALLBACK callback,
                             void *callback_data)
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return self.fail("clip : can't manage classes");
    if (!value) return self.fail("clip : no value function");
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.done(nullptr);
    GENMESH3D *mesh = self;
    Knife knife(mesh, value, value_data, callback, callback_data);
    const bool shows_faces = !callback || dev->grid_patch == G_PATCH;
    const auto draw = [&](bool boundary, bool section) {
        for_each_macro(mesh, FILL_COORD | FILL_VINDEX, [&](HELEMENT3D *element) {
            if (!knife.take(element, element->vertex) || !knife.has_kept) return;
            if (boundary && touches_boundary(element)) knife.draw_bound(dev);
            if (!section || !knife.has_removed) return;
            if (!shows_faces) knife.draw_rim(dev);
            knife.for_each_polygon([&](Section) { knife.callback(&knife.section); });
        });
    };
    // A call-back may change the device until the end, so that the boundary comes before it.
    const bool is_apart = callback && shows_faces;
    if (is_apart) draw(true, false);
    draw(shows_faces && !is_apart, true);
    return self.done();
}
ZL_METHOD(Mesh3d, "clip", mesh3d_clip, METHOD_UPDATES);
