// Tools that work on the scenes in the graphic window: picking, measuring, reflecting and
// extruding.
#include <optional>

#include "devices/common/device_state.hh"
#include "kernel/objects/held.hh"
#include "manager/standard.hh"
#include "math/linear/mirror.hh"
#include "projects/project.hh"
#include "scene/tree/scene.hh"
#include "triang/picking/pick_loop.hh"
#include "zolpa/devices.h"
#include "zolpa/scene/tools.h"

using namespace zl;
using triang::PickLoop;

int g_number_of_shift_layers = 1;
double g_shift_layer_height = 0.1;

namespace
{

constexpr Vec3 red(1, 0, 0), green(0, 1, 0);

// The scene in green, with what `draw_marks` adds in red.
void show_marked(const PickLoop &picks, const SCENE *scene, const std::function<void()> &draw_marks)
{
    picks.show([&] {
        SavedAttribute color(picks.device, G_LINE_COLOR, red);
        draw_marks();
        set(picks.device, G_LINE_COLOR, green);
        send(scene, "display");
    });
}

// The scene of the chain that has a point near the pointer, and that point.
SCENE *pick_point(const SCENE *scene, const PickLoop &picks, std::optional<Vec3> &point)
{
    SCENE *found = nullptr;
    Vec3 nearest;
    double distance = 0.1;
    send(scene, "find-pick", nearest.v, picks.x, picks.y, &found, &distance);
    if (found) point = nearest;
    return found;
}

} // namespace

/// Looks for the point that appears nearest to (x, y) in this and the next scenes. When one is
/// nearer than *min_dist, that is lowered, `point` is written, and *found is the scene of the
/// chain.
extern "C" void *scene_find_pick(VEC3 point, double x, double y, SCENE **found, double *min_dist)
{
    ZL_RECEIVER(SCENE);
    if (!graphic_device())
        return g_errorbox("Can't get GraphicDevice (Ups)", __FILE__, __LINE__, "dev"),
               self.done(nullptr);
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    for (SCENE *scene : chain_of(self)) {
        if (!scene->object || !send(scene->object, "find-method", "find-pick")) continue;
        const double before = *min_dist;
        SceneSettings settings(scene);
        send(scene->object, "find-pick", point, x, y, found, min_dist);
        if (*min_dist < before) *found = scene;
    }
    return self.done();
}
ZL_METHOD(Scene, "find-pick", scene_find_pick, METHOD_UPDATES);

/// Lets the user pick two points, and prints them and their distance.
extern "C" void *scene_get_dist_inter()
{
    ZL_RECEIVER(SCENE);
    if (!self->object) return self.fail("");
    PickLoop picks(self, "left   : pick first point", "middle : exit",
                   "right  : pick second point");
    std::optional<Vec3> points[2];
    auto draw_points = [&] {
        for (const auto &point : points)
            if (point) g_draw_circle(*point, 0.1, nullptr, 20, picks.device);
    };
    show_marked(picks, self, draw_points);
    while (picks.wait() && picks.key != G_PICK_MIDDLE) {
        if (picks.key != G_PICK_LEFT && picks.key != G_PICK_RIGHT) continue;
        const int i = picks.key == G_PICK_RIGHT;
        if (pick_point(self, picks, points[i]))
            printf("(model_matrix*) Point[%d] = [%f, %f, %f]\n", i, (*points[i])[0],
                   (*points[i])[1], (*points[i])[2]);
        show_marked(picks, self, draw_points);
        if (points[0] && points[1])
            printf("Distance of two points = %f\n", length(*points[0] - *points[1]));
    }
    picks.redraw();
    return self.done();
}
ZL_PROJECT_METHOD("surface", Scene, "get-dist-inter", scene_get_dist_inter, METHOD_UPDATES);

// ---- reflections

namespace
{

// Up to three points that the user has accepted.
std::vector<Vec3> mark_points(SCENE *scene)
{
    PickLoop picks(scene, "left   : mark points", "middle : reflect or exit",
                   "right  : accept points");
    std::vector<Vec3> points;
    std::optional<Vec3> marked;
    auto draw_marks = [&] {
        picks.device->move(*marked);
        for (const Vec3 &point : points) picks.device->draw(point);
        picks.device->draw(*marked);
        for (const Vec3 &point : points) g_draw_circle(point, 0.5, nullptr, 20, picks.device);
        g_draw_circle(*marked, 0.5, nullptr, 20, picks.device);
    };
    while (points.size() < 3 && picks.wait()) {
        printf("u = %lf, v = %lf, pickkey = %d\n", picks.x, picks.y, picks.key);
        if (picks.key == G_PICK_MIDDLE) break;
        if (picks.key == G_PICK_LEFT && pick_point(scene, picks, marked))
            show_marked(picks, scene, draw_marks);
        if (picks.key == G_PICK_RIGHT && marked &&
            (points.empty() || length(*marked - points.back()) > 1e-10))
            points.push_back(*marked);
    }
    return points;
}

void append_reflected(SCENE *chain, const SCENE *picked, const MATRIX44 reflection)
{
    SCENE *copy = send(Scene, "new-instance", "");
    MATRIX44 identity;
    g_matrix44_set_identity(identity);
    g_matrix44_mult(copy->matrix, reflection,
                    picked->matrix_flag == G_MATRIX_MODEL ? picked->matrix : identity);
    copy->matrix_flag = G_MATRIX_MODEL;
    refer(copy->object, picked->object);
    send(chain_of(chain).back(), "set-next", copy);
    send(copy, "delete");
}

} // namespace

/// Lets the user mark a line or a plane by two or three points, and then pick objects: each gets a
/// reflected scene at the end of the chain. The scene's matrix must be a model matrix.
extern "C" void *scene_reflect_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("reflect-scene-send : can't handle class Scene");
    if (!self->object) return self.fail("reflect-scene-send : empty Scene instance found");
    if (self->matrix_flag != G_MATRIX_MODEL) {
        printf("scene_reflect_send: matrix_mode is not MODEL\n                    change and start "
               "again  \n");
        return self.done();
    }
    Held held(self);
    const std::vector<Vec3> marked = mark_points(self);
    VEC3 points[3];
    for (size_t i = 0; i < marked.size(); i++) marked[i].copy_to(points[i]);
    MATRIX44 reflection;
    if (marked.size() < 2 ||
        !(marked.size() == 2 ? reflect_at_line : reflect_at_plane)(points, reflection)) {
        printf(" not enough points specified, pick again\n");
        return self.done();
    }
    PickLoop picks(self, "left   : mark object", "middle : exit", "right  : reflect");
    const SCENE *picked = nullptr;
    for (std::optional<Vec3> unused; picks.wait() && picks.key != G_PICK_MIDDLE;) {
        if (picks.key == G_PICK_LEFT) picked = pick_point(self, picks, unused);
        if (picks.key != G_PICK_RIGHT) continue;
        picked ? append_reflected(self, picked, reflection) : void(error("no object picked"));
        picks.redraw();
    }
    picks.redraw();
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Scene, "reflect-send", scene_reflect_send, changes);

/// Deletes the last scene of the chain behind this one, and returns the one that is last now.
extern "C" void *scene_reflect_delete_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("reflect-delete-send : can't handle class Scene");
    if (!self->object) return self.fail("reflect-delete-send : empty Scene instance found");
    const std::vector<SCENE *> chain = chain_of(self);
    if (chain.size() < 2) return self.done();
    SCENE *last = chain[chain.size() - 2];
    refer(last->next_scene, nullptr);
    tell_tree_changed();
    return self.done(last);
}
ZL_METHOD(Scene, "reflect-delete-send", scene_reflect_delete_send, changes);

// ---- extrusion

/// Inserts a scene "shifted" behind this one, with the solid that the triangulation sweeps out in
/// g_number_of_shift_layers layers of g_shift_layer_height.
extern "C" void *scene_shift_send()
{
    ZL_RECEIVER(SCENE);
    if (!self->object)
        return g_errorbox("no object in current scene", __FILE__, __LINE__, "scene->object"),
               self.done(nullptr);
    INSTANCE *solid =
        send(self->object, "shift", "tr2d_shift", g_number_of_shift_layers, g_shift_layer_height);
    if (!g_has_superclass(solid, Triang3d)) return self.done(nullptr);
    return self.done_if(show_part_behind(self, solid, "shifted"));
}
ZL_PROJECT_METHOD("tr2d-edit", Scene, "shift-send", scene_shift_send, changes);

/// Returns NULL, with a message: only a scene has a place for the solid.
extern "C" void *triang2d_shift_send()
{
    Self<TRIANG2D> self(on_instance);
    g_errorbox("Current instance must be a scene\nto get a new triang3d instance !!!\nUse expand "
               "in manag first.",
               __FILE__, __LINE__, "0");
    return self.done(nullptr);
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "shift-send", triang2d_shift_send, 0);
