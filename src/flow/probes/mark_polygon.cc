// Polygons that the user clicks onto a triangulation, as curves to probe along or to set adrift.
#include "flow/probes/sampling.hh"
#include "scene/tracks/polyline.hh"

using namespace zl;
using namespace zl::probes;

namespace
{

constexpr int most_points = 250;

std::optional<Vec3> point_under_pointer(const SCENE *scene, const triang::PickLoop &picks)
{
    const SceneSettings settings(scene);
    VEC3 transformed;
    VEC4 coords;
    int element = -1;
    send(scene->object, "find-pick-intersec", &transformed[0], picks.x, picks.y, &element,
         &coords[0]);
    if (element < 0) return std::nullopt;
    return point_in(scene->object, element, coords);
}

// Nothing when the user exits.
std::optional<std::vector<Vec3>> mark_points(SCENE *scene)
{
    triang::PickLoop picks(scene, "left   : mark the points of polygon", "middle : save and exit",
                           "right  : exit");
    std::vector<Vec3> points;
    picks.redraw();
    while (picks.next()) {
        const bool is_last = picks.key == G_PICK_MIDDLE;
        if (!is_last && picks.key != G_PICK_LEFT) continue;
        const std::optional<Vec3> point = point_under_pointer(scene, picks);
        if (point) points.push_back(*point);
        if (is_last) return points;
        if (point) picks.redraw([&] { mark_polygon(scene, points, red); });
        if (points.size() == most_points) points.pop_back(); // that place is the middle button's
    }
    return std::nullopt;
}

bool add_polygon(SCENE *scene, const std::vector<Vec3> &points)
{
    const flow::Made<TRIANG1D> polygon = flow::new_path(Triang1d, "mark-polygon", most_points - 1);
    SCENE *added = polygon ? add_scene_behind(scene, "mark-polygon") : nullptr;
    if (!added) return error("scene_mark_polygon : can't manage classes");
    for (const Vec3 &point : points)
        tracks::set_point(polygon.get(), polygon->number_of_points++, point);
    send(added, "set-object", polygon.get());
    return true;
}

} // namespace

/// Lets the user click up to 250 points onto the scene's Triang2d, or onto the clip plane of its
/// Triang3d. The middle mouse button marks the last one, and puts the polygon into a new scene
/// behind this one. The right one discards it.
extern "C" void *scene_mark_polygon_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("mark-polygon-send : can't manage instance");
    if (!g_has_superclass(self->object, Triang2d) && !g_has_superclass(self->object, Triang3d))
        return self.fail("scene_mark_polygon_send: the scene object must be Triang2d or Triang3d");
    const Held held(self);
    const std::optional<std::vector<Vec3>> points = mark_points(self);
    if (points && points->size() < 2)
        return self.fail("scene_mark_polygon : number of polygon points < 1");
    if (points && !add_polygon(self, *points)) return self.done(nullptr);
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Scene, "mark-polygon-send", scene_mark_polygon_send, changes);
