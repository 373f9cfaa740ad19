// Where a new object goes in a chain of scenes: into the first empty one, or into a scene of its
// own.
#include "kernel/objects/class.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math.h"

using namespace zl;

namespace
{

// A scene can join the chain itself, unless both have a next one already.
bool join(SCENE *scene, SCENE *added)
{
    if (!scene->next_scene)
        refer(scene->next_scene, added);
    else if (!added->next_scene)
        link_behind(scene, added);
    else
        return false;
    return true;
}

} // namespace

SCENE *zl::add_scene_behind(SCENE *scene, const char *name, CLASS *isa)
{
    SCENE *added = send(isa, "new-instance", name);
    if (!added) return nullptr;
    g_matrix44_assign(scene->matrix, added->matrix);
    added->matrix_flag = scene->matrix_flag;
    link_behind(scene, added);
    send(added, "delete"); // the reference of its maker
    return added;
}

/// Puts an object into the chain of scenes: into this scene if it has none, and otherwise into a
/// scene behind it, with `append` at the end of the chain. The scene takes a reference. Returns the
/// scene that has the object, or NULL.
extern "C" void *scene_insert_object(INSTANCE *object, int append)
{
    ZL_RECEIVER(SCENE);
    Visit visit(self);
    if (!visit || !object) return self.done(nullptr);
    if (!self->object) {
        refer(self->object, object);
        return self.done();
    }
    if (self->next_scene && (append || !self->next_scene->object))
        return self.done(pass_along(self->next_scene, "insert-object", object, append));
    if (g_has_superclass(object, Scene) && join(self, reinterpret_cast<SCENE *>(object)))
        return self.done(object);
    SCENE *added = add_scene_behind(self, object->name);
    if (added) refer(added->object, object);
    return self.done(added);
}
ZL_METHOD(Scene, "insert-object", scene_insert_object, changes);
