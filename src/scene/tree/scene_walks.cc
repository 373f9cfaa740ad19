// Questions to the whole display tree, and what is told to all of it. A scene asks its object first
// and then the next scene.
#include <algorithm>

#include "kernel/objects/class.hh"
#include "kernel/objects/upcast.hh"
#include "manager/standard.hh"
#include "math/linear/box.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math.h"

using namespace zl;

namespace
{

// Sends a message to the object and to the next scene of the receiver.
template <class... Arguments>
void *pass_on(Self<SCENE> &self, Name message, const Arguments &...arguments)
{
    if (!self) return self.refuse();
    Visit visit(self, message.text);
    if (!visit) return self.done(nullptr);
    if (self->object) send(self->object, message, arguments...);
    if (self->next_scene) pass_along(self->next_scene, message, arguments...);
    return self.done();
}

// The first answer that the object or the next scene gives.
template <class Argument> void *first_answer(const SCENE *scene, Name message, Argument argument)
{
    void *answer = nullptr;
    if (scene->object) answer = send(scene->object, message, argument);
    if (!answer && scene->next_scene) answer = pass_along(scene->next_scene, message, argument);
    return answer;
}

} // namespace

// 'd' marks the way to the object, 'n' the one to the next scene.
extern "C" void *scene_follow(INSTANCE **links, char *marks)
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("Scene");
    constexpr int right = 5, down = 7;
    send(self, "^follow", links, marks);
    if (self->object) {
        links[right] = self->object;
        marks[right] = 'd';
    }
    if (self->next_scene) {
        links[down] = as_instance(self->next_scene);
        marks[down] = 'n';
    }
    return self.done();
}
ZL_METHOD(Scene, "follow", scene_follow, 0);

/// Returns the first object in the tree from here that belongs to the class or uses the add-on, or
/// NULL. No reference is taken.
extern "C" void *scene_find_object(const void *class_or_addon)
{
    ZL_RECEIVER(SCENE);
    if (send(self, "^find-object", class_or_addon)) return self.done();
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    return self.done(first_answer(self, "find-object", class_or_addon));
}
ZL_METHOD(Scene, "find-object", scene_find_object, 0);

/// Sends `method`, which takes no arguments, through the tree from here until an object answers it
/// with a result. Returns that result, or NULL.
extern "C" void *scene_first_match_in_tree(const char *method)
{
    ZL_RECEIVER(SCENE);
    Visit visit(self, method);
    if (!visit) return self.done(nullptr);
    if (void *answer = send(self, "^first-match-in-tree", method)) return self.done(answer);
    return self.done(first_answer(self, "first-match-in-tree", method));
}
ZL_METHOD(Scene, "first-match-in-tree", scene_first_match_in_tree, 0);

/// Asks the object and the next scene for the range of their function values.
extern "C" void *scene_get_min_max(double *min, double *max)
{
    Self<SCENE> self(on_instance);
    return pass_on(self, "get-min-max", min, max);
}
ZL_METHOD(Scene, "get-min-max", scene_get_min_max, 0);

/// Passes the time on to the object and to the next scene.
extern "C" void *scene_set_time(double time)
{
    Self<SCENE> self(on_instance);
    return pass_on(self, "set-time", time);
}
ZL_METHOD(Scene, "set-time", scene_set_time, 0);

/// Passes the main time on to the object and to the next scene; time scenes that follow it take it
/// over.
extern "C" void *scene_syncronize(double time)
{
    Self<SCENE> self(on_instance);
    return pass_on(self, "syncronize", time);
}
ZL_METHOD(Scene, "syncronize", scene_syncronize, 0);

/// Widens the range from `*first` to `*last` so that it holds all times at which the objects of the
/// tree are defined.
extern "C" void *scene_get_times(double *first, double *last)
{
    // Some objects widen the range that they are given and others set it, so that they get a copy.
    ZL_RECEIVER(SCENE);
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    double object_first = *first, object_last = *last;
    auto widen = [&](const void *object) {
        if (!object) return;
        with_enough_stack([&] { return send(object, "get-times", &object_first, &object_last); });
        *first = std::min(*first, object_first);
        *last = std::max(*last, object_last);
    };
    widen(self->object);
    widen(self->next_scene);
    return self.done();
}
ZL_METHOD(Scene, "get-times", scene_get_times, 0);

// ---- the box around everything

/// Widens the given box so that it holds the objects of the tree, as their scenes' matrices place
/// them.
extern "C" void *scene_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                   double *z_min, double *z_max)
{
    ZL_RECEIVER(SCENE);
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    Box box;
    if (self->object) box.widen(self->object);
    double *const min[] = {x_min, y_min, z_min}, *const max[] = {x_max, y_max, z_max};
    const bool moved = has_matrix(self) && self->matrix_flag != G_MATRIX_PROJECTION;
    for (int i = 0; i < 8 && !box.is_empty(); i++) {
        Vec3 corner = box.corner(i);
        if (moved) g_matrix44_mult_vec3(self->matrix, corner);
        for (int k = 0; k < 3; k++) {
            *min[k] = std::min(*min[k], corner[k]);
            *max[k] = std::max(*max[k], corner[k]);
        }
    }
    if (self->next_scene)
        pass_along(self->next_scene, "get-bnd-box", x_min, x_max, y_min, y_max, z_min, z_max);
    return self.done();
}
ZL_METHOD(Scene, "get-bnd-box", scene_get_bnd_box, 0);

std::vector<SCENE *> zl::chain_of(SCENE *first)
{
    std::vector<SCENE *> chain;
    std::unordered_set<const SCENE *> seen;
    for (SCENE *scene = first; scene && seen.insert(scene).second; scene = scene->next_scene)
        chain.push_back(scene);
    return chain;
}

void zl::tell_tree_changed()
{
    if (standard_manager) send(standard_manager, "recalc-cross");
}
