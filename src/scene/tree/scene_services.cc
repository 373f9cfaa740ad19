// What the menus ask of a scene besides its picture: another level in the tree, its matrix applied
// to the data, and one material or drawing mode for a whole chain.
#include <set>
#include <utility>

#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/upcast.hh"
#include "scene/time/edits.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math.h"

using namespace zl;

namespace
{

void *set_drawing_mode(int mode, const char *method)
{
    ZL_RECEIVER(SCENE);
    Visit visit(self, method);
    if (!visit) return self.done(nullptr);
    if (self->suprop) self->suprop->grid_patch = mode;
    if (self->next_scene) pass_along(self->next_scene, method);
    if (g_has_superclass(self->object, Scene)) send(self->object, method);
    return self.done();
}

bool is_identity(const MATRIX44 matrix)
{
    MATRIX44 identity;
    g_matrix44_set_identity(identity);
    return std::equal(matrix[0], matrix[4], identity[0]);
}

} // namespace

/// Moves all that the scene has, the rest of its chain too, into a new scene, which becomes its
/// object. The picture stays the same, but the scene's matrix now moves all of that.
extern "C" void *scene_expand()
{
    ZL_RECEIVER(SCENE);
    SCENE *outer = self;
    SCENE *inner = send(outer->isa, "new-instance", outer->name);
    if (!inner) return self.done(nullptr);
    inner->object = std::exchange(outer->object, as_instance(inner));
    inner->matrix_flag = std::exchange(outer->matrix_flag, G_MATRIX_MODEL);
    std::swap(inner->matrix, outer->matrix);
    std::swap(inner->method, outer->method);
    std::swap(inner->suprop, outer->suprop);
    std::swap(inner->next_scene, outer->next_scene);
    return self.done();
}
ZL_METHOD(Scene, "expand", scene_expand, changes);

namespace
{

bool any_other_scene(const SCENE *scene, auto test)
{
    for (const CLASS *isa : class_and_subclasses(Scene))
        for (INSTANCE *each = isa->first_instance; each; each = each->next)
            if (auto *other = reinterpret_cast<SCENE *>(each); other != scene && test(other))
                return true;
    return false;
}

// A scene may show the state that another one fetches from its series, and follow that.
bool shares_states(SCENE *scene)
{
    const auto is_film = [](SCENE *each) { return &time::origin_of(each) != &each->object; };
    return any_other_scene(scene, [=](SCENE *other) {
        return other->object == scene->object && (is_film(scene) || is_film(other));
    });
}

// Whether another scene shows some of these objects, or a series that they belong to.
bool are_shown_elsewhere(const time::SharedObjects &objects, const SCENE *scene)
{
    return any_other_scene(scene,
                           [&](SCENE *other) { return objects.are_at(time::origin_of(other)); });
}

// Moves what the scene alone shows: the points of its object, or those of its whole time series.
bool move_points(SCENE *scene, const MATRIX44 matrix)
{
    if (scene->object && shares_states(scene))
        return error("matrix-mult-send : another scene shows the same states of a time series");
    INSTANCE *&origin = time::origin_of(scene);
    const auto objects = [&] {
        return g_has_superclass(origin, TimeStep) ? time::objects_at(origin) : std::vector{origin};
    };
    // Scenes pass messages on without their arguments.
    for (const INSTANCE *object : objects())
        if (!send(object, "find-method", "matrix-mult"))
            return error("matrix-mult-send : the object has no points of its own to move");
    if (are_shown_elsewhere(time::SharedObjects(origin), scene)) {
        INSTANCE *copy = send(time::whole_series(origin), "hardcopy");
        if (!copy) return false;
        refer(origin, copy);
        send(copy, "delete");
    }
    for (INSTANCE *object : objects())
        if (!send(object, "matrix-mult", matrix)) return false;
    time::renew_states(origin);
    return true;
}

} // namespace

/// Applies the scene's model matrix to the points of its object, or of all steps of its time
/// series, and switches the matrix off. What other scenes show as well stays as it is: this one
/// gets a copy. Components of a function are numbers, and do not turn with the points. Returns
/// NULL, and keeps the matrix, when the object cannot take it.
extern "C" void *scene_matrix_mult_send()
{
    ZL_RECEIVER(SCENE);
    if (self->matrix_flag != G_MATRIX_MODEL) return self.done();
    if (time::origin_of(self) && !is_identity(self->matrix) && !move_points(self, self->matrix))
        return self.done(nullptr);
    g_matrix44_set_identity(self->matrix);
    self->matrix_flag = 0;
    return self.done();
}
ZL_METHOD(Scene, "matrix-mult-send", scene_matrix_mult_send, changes);

/// Shares the scene's surface properties with the following scenes that have none. Returns the last
/// scene of the chain.
extern "C" void *scene_spread_suprop_send()
{
    ZL_RECEIVER(SCENE);
    SCENE *last = self;
    std::set<SCENE *> seen = {last}; // a chain may be a ring
    while (last->next_scene && seen.insert(last->next_scene).second) {
        last = last->next_scene;
        if (!last->suprop) refer(last->suprop, self->suprop);
    }
    return self.done(last);
}
ZL_METHOD(Scene, "spread-suprop-send", scene_spread_suprop_send, changes);

/// Makes all surface properties of this scene, and of those below and behind it, draw patches.
extern "C" void *scene_all2patch_send()
{
    return set_drawing_mode(G_PATCH, "all2patch-send");
}
ZL_METHOD(Scene, "all2patch-send", scene_all2patch_send, changes);

/// Makes all surface properties of this scene, and of those below and behind it, draw wire frames.
extern "C" void *scene_all2grid_send()
{
    return set_drawing_mode(G_GRID, "all2grid-send");
}
ZL_METHOD(Scene, "all2grid-send", scene_all2grid_send, changes);

/// Passes the message on to the object, which must be a finite-element function.
extern "C" void *scene_set_dim_of_value(int dimension)
{
    ZL_RECEIVER(SCENE);
    if (!self->object) return self.fail("scene_set_dim_of_value : no object in scene");
    if (!g_has_superclass(self->object, class_named("Fe2d")) &&
        !g_has_superclass(self->object, class_named("Fe3d")))
        return self.fail("scene_set_dim_of_value : class of object must be Fe3d or Fe2D");
    return self.done_if(send(self->object, "set-dim-of-value", dimension));
}
ZL_METHOD(Scene, "set-dim-of-value", scene_set_dim_of_value, changes);

/// Passes the message on to the object alone. Returns NULL.
extern "C" void *scene_print_value_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("print-value-send: ...");
    Visit visit(self);
    if (visit && self->object) send(self->object, "print-value-send");
    return self.done(nullptr);
}
ZL_METHOD(Scene, "print-value-send", scene_print_value_send, METHOD_UPDATES);
