// The axes of symmetry of a surface between planar curves: the edges of the cell that their planes
// enclose. The reflections in those planes generate the rotations about them.
#include <list>

#include "geom2d/surface/surface.hh"
#include "kernel/objects/sending.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::surface;

namespace
{

constexpr double same_direction = 0.00015; // of the cosine to 1
constexpr double grazing = 0.0175;         // a plane does not cut a line that meets it flatter
constexpr double shortest = 0.01, longest = 100;

// The surface lies where normal . x < offset.
struct Plane {
    Vec3 normal;
    double offset;
};

struct Segment {
    Vec3 start, end;
};

Plane plane_of(const BND_CURVE *curve, const GEOM2D *grid)
{
    const Vec3 base = point_at(curve, 1);
    Vec3 normal = plane_normal(curve, mesh_of(grid));
    const int e = curve->neighbour ? curve->neighbour[1] : -1;
    double height = 0; // of the triangle along the curve
    for (int k = 0; k < 3 && e >= 0 && e < grid->number_of_elements; k++)
        height += dot(normal, point_at(grid, grid->vertex[e][k]) - base);
    if (height > 0) normal = -normal;
    return {normal, dot(normal, base)};
}

// Of those that face the same way, the outermost.
std::vector<Plane> boundary_planes(const GEOM2D *grid)
{
    std::vector<Plane> planes;
    for (const BND_CURVE *curve : active_curves_of(grid)) {
        if (curve->geom != mesh_of(grid) || curve->number_of_points < 3 ||
            !g_triang1d_planar(triang::points_of(curve)))
            continue;
        const Plane plane = plane_of(curve, grid);
        const auto like = std::ranges::find_if(planes, [&](const Plane &other) {
            return 1 - dot(other.normal, plane.normal) < same_direction;
        });
        if (like != planes.end())
            like->offset = std::max(like->offset, plane.offset);
        else if (plane.normal != Vec3())
            planes.push_back(plane);
    }
    return planes;
}

void add_edge(std::list<Segment> &edges, const Plane &a, const Plane &b,
              const std::vector<Plane> &planes)
{
    if (1 - std::abs(dot(a.normal, b.normal)) < same_direction) return;
    const Vec3 along = cross(a.normal, b.normal), direction = unit(along);
    const Vec3 point = cross(a.offset * b.normal - b.offset * a.normal, along) / dot(along, along);
    double from = -1e37, to = 1e37;
    for (const Plane &plane : planes) {
        const double slope = dot(plane.normal, direction);
        if (std::abs(slope) < grazing) continue;
        const double t = (plane.offset - dot(plane.normal, point)) / slope;
        slope > 0 ? to = std::min(to, t) : from = std::max(from, t);
    }
    if (to - from > shortest && to - from < longest)
        edges.push_back({point + from * direction, point + to * direction});
}

void drop_loose_ends(std::list<Segment> &edges)
{
    auto is_loose = [&](const Segment &edge, const Vec3 &end) {
        return std::ranges::none_of(edges, [&](const Segment &other) {
            return &other != &edge &&
                   std::min(length(other.start - end), length(other.end - end)) <= shortest;
        });
    };
    while (edges.remove_if([&](const Segment &edge) {
        return is_loose(edge, edge.start) || is_loose(edge, edge.end);
    }))
        ;
}

LIST_OF_INST *as_polygons(const std::list<Segment> &edges)
{
    LIST_OF_INST *list = send(List_Of_Inst, "new-instance", "symm");
    bool made = list && send(list, "list-alloc", int(edges.size()), Triang1d, "symm");
    int i = 0;
    for (auto edge = edges.begin(); made && edge != edges.end(); ++edge) {
        auto *line = reinterpret_cast<TRIANG1D *>(list->entries[i++]);
        if (!(made = bool(send(line, "list-alloc", 2)))) break;
        line->number_of_points = 2;
        put_point(line, 0, edge->start);
        put_point(line, 1, edge->end);
    }
    if (made) return list;
    refer(list, nullptr);
    error("geom2d_compute_symmetries: can't alloc segment list");
    return nullptr;
}

} // namespace

/// Returns a new list with a Triang1d for each edge of the cell between the planes of the boundary
/// curves, or NULL when there is none. The caller owns it.
extern "C" void *geom2d_compute_symmetries()
{
    ZL_RECEIVER(GEOM2D);
    if (!curve_count(self)) return self.fail("geom2d_compute_symmetries: no boundary curves found");
    if (!is_sound(self)) return self.done(nullptr);
    const std::vector<Plane> planes = boundary_planes(self);
    std::list<Segment> edges;
    for (size_t a = 0; a < planes.size(); a++)
        for (size_t b = a + 1; b < planes.size(); b++)
            add_edge(edges, planes[a], planes[b], planes);
    drop_loose_ends(edges);
    if (!edges.empty()) return self.done(as_polygons(edges));
    fprintf(stderr, "geom2d_compute_symmetries: no segments found\n");
    return self.done(nullptr);
}
ZL_METHOD(Geom2d, "compute-symmetries", geom2d_compute_symmetries, METHOD_UPDATES);

// ---- over time

namespace
{

bool coincide(const INSTANCE *first, const INSTANCE *second)
{
    auto *a = reinterpret_cast<const TRIANG1D *>(first);
    auto *b = reinterpret_cast<const TRIANG1D *>(second);
    const double near_enough = 1e-4 * std::min(1.0, length(point_at(a, 1) - point_at(a, 0)));
    auto meet = [=](int i, int j) {
        return length(point_at(a, i) - point_at(b, j)) <= near_enough;
    };
    return (meet(0, 0) && meet(1, 1)) || (meet(0, 1) && meet(1, 0));
}

// Reflected copies share edges.
void hide_doubles(LIST_OF_INST *list)
{
    for (int i = 0; i < list->number; i++)
        for (int j = i + 1; j < list->number && list->flags[i] & LIST_ENTRY_ACTIVE; j++)
            if (coincide(list->entries[i], list->entries[j])) list->flags[j] &= ~LIST_ENTRY_ACTIVE;
}

// Of the earlier or of the later grids of these steps.
INSTANCE *joint_axes(const std::vector<TIMESTEP *> &steps, INSTANCE *TIMESTEP::*side)
{
    const INSTANCE *first = steps.front()->*side;
    LIST_OF_INST *all = send(List_Of_Inst, "new-instance", first ? first->name : "symm");
    for (const TIMESTEP *step : steps) {
        GEOM2D *grid = all ? as_geom2d(step->*side) : nullptr;
        INSTANCE *axes = grid ? send(grid, "compute-symmetries") : nullptr;
        if (!axes || !send(all, "merge", axes)) refer(all, nullptr);
        refer(axes, nullptr);
    }
    if (all) hide_doubles(all);
    return reinterpret_cast<INSTANCE *>(all);
}

bool fill_step(TIMESTEP *step, const SURFACE *surface, int frame)
{
    std::vector<TIMESTEP *> pieces;
    for (const CHAIN *link : links_of(surface->model))
        if (const auto steps = steps_in(link); frame < std::ssize(steps))
            pieces.push_back(steps[frame]);
    if (pieces.empty()) return false;
    const TIMESTEP *first = pieces.front();
    step->time = first->time;
    step->pre_object = joint_axes(pieces, &TIMESTEP::pre_object);
    if (first->post_object == first->pre_object)
        refer(step->post_object, step->pre_object);
    else
        step->post_object = joint_axes(pieces, &TIMESTEP::post_object);
    return step->pre_object && step->post_object;
}

TIME_OBJECT *axes_over_time(const SURFACE *surface)
{
    TIME_OBJECT *axes = send(Time_Object, "new-instance", "symm");
    if (!axes) return nullptr;
    axes->num_of_frames = surface->num_of_frames;
    axes->geometry = send(Chain, "new-instance", "geom");
    if (axes->geometry)
        axes->geometry->object = send(TimeStep, "alloc", axes->num_of_frames, 0.0, 1.0, "symm");
    bool filled = series_in(axes->geometry);
    int frame = 0;
    for (TIMESTEP *step : steps_in(axes->geometry))
        filled = filled && fill_step(step, surface, frame++);
    if (!filled) refer(axes, nullptr);
    return axes;
}

} // namespace

/// Puts a scene behind this one that shows the axes of symmetry of its Geom2d or Surface as tubes.
extern "C" void *scene_compute_symmetries_send()
{
    ZL_RECEIVER(SCENE);
    if (!self->object) return self.fail("scene_compute_symmetries_send: no object");
    const auto *surface = reinterpret_cast<SURFACE *>(self->object);
    const bool is_surface = g_has_superclass(surface, Surface);
    if (!is_surface && !as_geom2d(self->object))
        return self.fail("scene_compute_symmetries_send: need a Geom2d or Surface instance");
    if (is_surface && surface->num_of_frames < 1) return self.done();
    INSTANCE *axes =
        is_surface ? Reply(axes_over_time(surface)) : send(self->object, "compute-symmetries");
    if (!axes) return self.fail("scene_compute_symmetries_send: compute failed");
    SCENE *scene = send(Scene, "new-instance", "symm");
    if (!scene) {
        send(axes, "delete");
        return self.fail("scene_compute_symmetries_send: can't create new scene");
    }
    scene->object = axes;
    store_method(scene->method, "tube-disp");
    scene->next_scene = std::exchange(self->next_scene, scene);
    if (!g_batch_mode && standard_manager) send(standard_manager, "recalc-cross");
    return self.done();
}
ZL_METHOD(Scene, "compute-symmetries-send", scene_compute_symmetries_send, changes);
