// What scenes and their subclasses share.
#pragma once

#include <vector>

#include "kernel/objects/entered.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/upcast.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/scene/scene.h"

namespace zl
{

ZL_UPCAST(as_scene, SCENE, suprop);

// A scene on a walk through the display tree, which keeps it alive, and does not enter it a second
// time:
//
//     Visit visit(self);
//     if (!visit) return self.done(nullptr);
class Visit
{
public:
    explicit Visit(SCENE *scene, const char *message = nullptr,
                   const char *function = __builtin_FUNCTION());
    ~Visit();
    Visit(const Visit &) = delete;
    Visit &operator=(const Visit &) = delete;

    explicit operator bool() const { return bool(entered); }

private:
    SCENE *scene;
    Entered entered;
};

// While one of these lives, the scene's matrix and surface properties hold on the standard graphic
// device.
class SceneSettings
{
public:
    explicit SceneSettings(const SCENE *scene);
    ~SceneSettings();
    SceneSettings(const SceneSettings &) = delete;
    SceneSettings &operator=(const SceneSettings &) = delete;

private:
    GRAPHICDEVICE *device; // whose matrix is changed, or NULL
    int matrix_flag;
    MATRIX44 previous_matrix;
    SUPROP *previous_suprop;
};

// Sends a message on to the next scene. Each scene of a chain is called by the one before it, and
// chains are long.
template <class... Arguments>
Reply pass_along(const SCENE *next, Name message, const Arguments &...arguments)
{
    return with_enough_stack([&] { return send(next, message, arguments...); });
}

// The same for a message as it is stored, which the scene's own object has answered. Not all that
// is on show needs to know it. Answers true when there is no next scene.
bool forward_to_next(const SCENE *scene, const char *message);

// A scene and those that follow it, each once.
std::vector<SCENE *> chain_of(SCENE *first);

// Has the panels that follow the display tree look at it again.
void tell_tree_changed();

// A new scene with the same matrix, between this one and the next. The chain alone holds it.
SCENE *add_scene_behind(SCENE *scene, const char *name, CLASS *isa = Scene);

// Puts something that was made of the scene's object into such a scene, and tells the manager. That
// scene owns the part; for NULL there is none.
SCENE *show_part_behind(SCENE *scene, void *part, const char *name = "");

// Whether the method says that the object is not drawn.
bool hides_object(const char *method);

// A file chooses what an object is sent for every picture. Clients name their display methods as
// they like, so that only those are refused which are known to be none, and names with a code,
// which could stand for any method. Reading drops such a name from where it is stored; writing
// fails, too, since the file could not be read.
bool may_display(const char *in_file, const char *function);
bool check_display_method(const XDR *xdrs, const char *in_file, char *&stored,
                          const char *function = __builtin_FUNCTION());

// Whether the scene multiplies a matrix of the device by its own.
inline bool has_matrix(const SCENE *scene)
{
    return scene->matrix_flag >= G_MATRIX_PROJECTION && scene->matrix_flag <= G_MATRIX_MODEL;
}

// The new scene comes between this one and the next, and keeps the next one alive.
inline void link_behind(SCENE *scene, SCENE *added)
{
    refer(added->next_scene, scene->next_scene);
    refer(scene->next_scene, added);
}

// Copies a part into the one that the target has, if that is of the right kind. Otherwise the
// target gets a part of its own.
template <class Record> bool softcopy_part(const Record *part, Record *&target)
{
    if (!part) return true;
    Record *old = g_has_superclass(target, part->isa) ? target : nullptr;
    Record *copy = with_enough_stack([&] { return send(part, "softcopy", old); });
    if (!copy) return false;
    if (copy == target) return true;
    if (target) send(target, "delete");
    target = copy;
    return true;
}

// Gives a new copy a part of its own.
template <class Record> bool hardcopy_part(const Record *part, Record *&copy)
{
    if (part) copy = with_enough_stack([&] { return send(part, "hardcopy"); });
    return !part || copy;
}

} // namespace zl
