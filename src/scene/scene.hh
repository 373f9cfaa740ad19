// What scenes and their subclasses share.
#pragma once

#include <set>
#include <string>
#include <tuple>

#include "kernel/refer.hh"
#include "zolpa/scene.h"

namespace zl
{

// A scene on a walk through the display tree, which keeps it alive. Clients and damaged files can
// make a scene a part of itself. A walk does not enter a scene again while it is under way there,
// so that it ends:
//
//     Visit visit(self);
//     if (!visit) return self.done(nullptr);
class Visit
{
public:
    // Walks differ by the function that they go through, and by the message that it passes on: the
    // object that gets one may draw the whole tree before it answers.
    explicit Visit(SCENE *scene, const char *message = nullptr,
                   const char *function = __builtin_FUNCTION());
    ~Visit();
    Visit(const Visit &) = delete;
    Visit &operator=(const Visit &) = delete;

    explicit operator bool() const { return entered; }

private:
    using Step = std::tuple<SCENE *, const char *, std::string>;
    static inline std::set<Step> under_way;

    std::set<Step>::iterator step;
    bool entered;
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

// Whether the method says that the object is not drawn.
bool hides_object(const char *method);

// Whether the scene multiplies a matrix of the device by its own.
inline bool has_matrix(const SCENE *scene)
{
    return scene->matrix_flag >= G_MATRIX_PROJECTION && scene->matrix_flag <= G_MATRIX_MODEL;
}

// Copies a part into the one that the target has, if that is of the right kind. Otherwise the
// target gets a part of its own.
template <class Record> bool softcopy_part(const Record *part, Record *&target)
{
    if (!part) return true;
    Record *old = g_has_superclass(target, part->isa) ? target : nullptr;
    Record *copy = send(part, "softcopy", old);
    if (!copy) return false;
    if (copy == target) return true;
    if (target) send(target, "delete");
    target = copy;
    return true;
}

// Gives a new copy a part of its own.
template <class Record> bool hardcopy_part(const Record *part, Record *&copy)
{
    if (part) copy = send(part, "hardcopy");
    return !part || copy;
}

} // namespace zl
