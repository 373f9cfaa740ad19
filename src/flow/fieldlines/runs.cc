// Where field lines come from: points that the user picks, or those of another object.
#include "flow/common/runs.hh"

#include <cstdio>

#include "devices/common/device_state.hh"
#include "flow/fieldlines/fieldline.hh"
#include "mesh/core/descent.hh"
#include "projects/project.hh"
#include "triang/storage/triang_point.hh"

using namespace zl;
using namespace zl::flow;

namespace
{

MAGNET_LINE_INFO &info = g_magnet_line_info;

// Divides the length of a line into its steps.
bool has_sound_step_size()
{
    info.span = info.max_time / std::max(info.number_of_steps, 1);
    return require_step_size(info.step_size, info.span);
}

bool has_enough_steps(const char *expression)
{
    return require(info.number_of_steps >= 2, "too little number of steps\n", expression);
}

enum Direction { forward, backward };

bool compute(GENMESH2D *mesh, const Vec3 &seed, Direction direction, FIELDLINE *line)
{
    auto turn = [=] {
        if (direction == forward) return;
        for (double *value : {&info.span, &info.step_size, &info.max_time}) *value = -*value;
    };
    seed.copy_to(info.position);
    turn();
    const bool is_inside = compute_fieldline_mesh2d(mesh, line);
    turn();
    return is_inside;
}

// ---- picked seeds

// The two halves of the line through a seed.
struct Halves {
    Made<FIELDLINE> lines[2];

    bool compute_from(GENMESH2D *mesh, const Vec3 &seed)
    {
        for (Direction way : {forward, backward}) {
            if (!lines[way])
                lines[way] = new_path(Fieldline, way == forward ? "forward" : "backward",
                                      info.number_of_steps);
            if (!lines[way] || !compute(mesh, seed, way, lines[way])) return false;
        }
        return true;
    }

    void show(const triang::PickLoop &picks, SCENE *scene) const
    {
        picks.show([&] {
            send(scene, "display");
            const SceneSettings settings(scene);
            for (FIELDLINE *line : lines) send(line, "display");
        });
    }

    bool place_behind(SCENE *scene) const
    {
        for (FIELDLINE *line : lines) {
            SCENE *added = add_scene_behind(scene, line->name);
            if (!require(added, "magnet_line: can't manage classes", "new_scene")) return false;
            send(added, "set-object", line);
            send(added, "set-method", "display");
            refer(added->suprop, scene->suprop);
        }
        return true;
    }
};

// ---- the seeds of an object

std::optional<std::vector<Vec3>> seeds_in(const INSTANCE *object)
{
    if (g_has_superclass(object, Cloud)) {
        auto *cloud = reinterpret_cast<const CLOUD *>(object);
        return std::vector<Vec3>(cloud->position, cloud->position + cloud->number_of_points);
    }
    if (!require(g_has_superclass(object, Triang1d),
                 "object of next_scene must have class Triang1d or Cloud!", "0"))
        return std::nullopt;
    auto *polygon = reinterpret_cast<const TRIANG1D *>(object);
    std::vector<Vec3> seeds;
    for (int i = 0; i < polygon->number_of_points; i++) seeds.push_back(point_at(polygon, i));
    return seeds;
}

// False when the user interrupts.
bool draw_pass(GENMESH2D *mesh, const std::vector<Vec3> &seeds, Direction direction,
               FIELDLINE *line, GRAPHICDEVICE *device)
{
    fprintf(stderr, "drawing %zu fieldlines %s in time:\n", seeds.size(),
            direction == forward ? "forward" : "backwards");
    size_t drawn = 0;
    for (; drawn < seeds.size() && !user_breaks(device); drawn++) {
        fprintf(stderr, "%zu ", drawn + 1);
        if (compute(mesh, seeds[drawn], direction, line)) visualize_fieldline(line, device);
    }
    fprintf(stderr, "\n");
    return drawn == seeds.size();
}

// ---- scenes

// Sends a message about the scene to the mesh that it shows. The source of a time scene is at the
// scene's time meanwhile.
void send_to_mesh(SCENE *scene, Name message)
{
    if (!g_has_superclass(scene, TimeScene)) {
        if (scene->object) send(scene->object, message, scene);
        return;
    }
    auto *timed = reinterpret_cast<TIMESCENE *>(scene);
    if (!timed->dynamic) return;
    present_object(scene);
    const Held source(timed->dynamic);
    std::optional<SavedTime<GENMESH2D>> saved;
    if (g_has_superclass(timed->dynamic, GenMesh2d))
        saved.emplace(reinterpret_cast<GENMESH2D *>(timed->dynamic)).change(timed->time);
    send(timed->dynamic, message, scene);
}

} // namespace

/// Lets the user pick seeds in the mesh, which the scene shows. The left button draws the field
/// line through a point, the middle one puts its two halves into scenes behind the scene, and the
/// right one ends. Returns the mesh, or NULL after an error box.
extern "C" void *mesh2d_magnet_line(SCENE *scene)
{
    Self<GENMESH2D> self(on_instance);
    if (!require_mesh_to_pick<GENMESH2D>(self) || !has_sound_step_size()) return self.done(nullptr);
    if (!g_has_superclass(scene, Scene)) return self.fail("magnet-line: no scene");
    if (!has_enough_steps("0")) return self.done();
    SavedTime<GENMESH2D>{self}; // a mesh may load its data only when it is set to a time

    const Held held(scene);
    const triang::PickLoop picks(self, "left   : mark the points ",
                                 "middle : put the field line in the scene ",
                                 "right  : end of method ");
    Halves halves;
    for (int key = 0; key != G_PICK_RIGHT;) {
        Located<HELEMENT2D> at;
        key = pick_in_mesh(scene, self, &at.element, at.coord, info.position);
        if (key == G_PICK_LEFT && at.element) {
            if (!halves.compute_from(self, Vec3(info.position))) return self.done(nullptr);
            halves.show(picks, scene);
        } else if (key == G_PICK_MIDDLE && halves.lines[forward]) {
            if (!halves.place_behind(scene)) return self.done(nullptr);
            halves = {};
        }
    }
    return self.done();
}
ZL_PROJECT_METHOD("magnet", Mesh2d, "magnet-line", mesh2d_magnet_line, METHOD_UPDATES);

/// Draws the field lines through the points of the Triang1d or Cloud in the scene behind `scene`.
/// Returns the mesh, or NULL after an error box and when the user interrupts.
extern "C" void *mesh2d_magnet_draw(SCENE *scene)
{
    Self<GENMESH2D> self(on_instance);
    if (!require(self, "no mesh found", "self") ||
        !require(scene && scene->next_scene, "magnet: no next scene", "sc->next_scene") ||
        !require(present_object(scene->next_scene), "magnet: next scene has no object",
                 "next_sc->object") ||
        !has_sound_step_size() || !has_enough_steps("NULL") || !require_velocity<GENMESH2D>(self))
        return self.done(nullptr);
    const auto seeds = seeds_in(scene->next_scene->object);
    GRAPHICDEVICE *device = graphic_device();
    if (!seeds || !device) return self.done(nullptr);
    const Made<FIELDLINE> line = new_path(Fieldline, "", info.number_of_steps);
    const SceneSettings settings(scene);
    return self.done_if(line && draw_pass(self, *seeds, forward, line, device) &&
                        draw_pass(self, *seeds, backward, line, device));
}
ZL_PROJECT_METHOD("magnet", Mesh2d, "magnet-draw", mesh2d_magnet_draw, METHOD_UPDATES);

/// Sends "magnet-line" to the scene's mesh.
extern "C" void *scene_magnet_line_send()
{
    ZL_RECEIVER(SCENE);
    send_to_mesh(self, "magnet-line");
    return self.done();
}
ZL_PROJECT_METHOD("magnet", Scene, "magnet-line-send", scene_magnet_line_send, changes);

/// Displays the scene, and the field lines of its mesh through the points of the next scene.
extern "C" void *scene_magnet_disp()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("magnet: can't manage classes");
    send(self, "display");
    send_to_mesh(self, "magnet-draw");
    return self.done();
}
ZL_PROJECT_METHOD("magnet", Scene, "magnet-disp", scene_magnet_disp, METHOD_UPDATES);
