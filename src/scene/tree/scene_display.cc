// How scenes draw, and how they pass on the messages that they do not answer.
//
// Matrix and surface properties of a scene hold for all that its object draws, scenes among it, and
// are taken back before the next scene is drawn.
#include <cstring>

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/kept_report.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math.h"

using namespace zl;

// ---- walks

Visit::Visit(SCENE *scene, const char *message, const char *function)
    : scene(scene), entered(scene, "a scene", message, function)
{
    if (entered) scene->refcount++;
}

Visit::~Visit()
{
    if (entered) send(scene, "delete");
}

// ---- settings

SceneSettings::SceneSettings(const SCENE *scene)
    : device(has_matrix(scene) ? graphic_device() : nullptr), matrix_flag(scene->matrix_flag),
      previous_suprop(nullptr)
{
    g_matrix44_set_identity(previous_matrix);
    if (device) {
        device->transform(G_MODE_GET, matrix_flag, previous_matrix);
        MATRIX44 matrix;
        g_matrix44_assign(scene->matrix, matrix);
        device->transform(G_TRANSFORM_RIGHT, matrix_flag, matrix);
    }
    if (!scene->suprop) return;
    previous_suprop = send(Suprop, "new-instance", "scene disp suprop");
    if (!previous_suprop) return;
    previous_suprop->enable = scene->suprop->enable;
    send(previous_suprop, "store");
    send(scene->suprop, "load");
}

SceneSettings::~SceneSettings()
{
    if (previous_suprop) {
        send(previous_suprop, "load");
        send(previous_suprop, "delete");
    }
    if (device) device->transform(G_MODE_SET, matrix_flag, previous_matrix);
}

// ---- methods

int g_is_display_method(const char *name)
{
    name = g_strip_method(name);
    if (!name) return 0;
    if (strcmp(name, "display") == 0 || strcmp(name, "default") == 0) return 1;
    const char *ending = strrchr(name, '-');
    return ending && strcmp(ending, "-disp") == 0;
}

bool zl::hides_object(const char *method)
{
    return method && strcmp(g_strip_method(method), "no-display") == 0;
}

// ---- drawing

namespace
{

// The scene's own display method as it is stored, or NULL.
const char *own_method(const SCENE *scene)
{
    return names_method(scene->method) ? scene->method : nullptr;
}

// Tools that wait for clicks are no displays, whatever their names end with.
bool waits_for_clicks(const char *message)
{
    return std::string_view(g_strip_method(message)).ends_with("-pick-disp");
}

// These stand alone, so that long chains of scenes need little stack.

[[gnu::noinline]] bool display_object(const SCENE *scene)
{
    const char *method = own_method(scene);
    if (hides_object(method)) return true;
    SceneSettings settings(scene);
    return bool(method ? send_stored(scene->object, method) : send(scene->object, "display"));
}

// The scene's own display method stands in for any other.
[[gnu::noinline]] bool forward_to_object(const SCENE *scene, const char *message)
{
    const char *method = waits_for_clicks(message) ? nullptr : own_method(scene);
    if (hides_object(method)) return true;
    SceneSettings settings(scene);
    const bool draws = g_is_display_method(message);
    const bool answered = bool(send_stored(scene->object, draws && method ? method : message));
    return answered || !draws;
}

} // namespace

bool zl::forward_to_next(const SCENE *scene, const char *message)
{
    if (!scene->next_scene) return true;
    const bool answered(with_enough_stack([&] { return send_stored(scene->next_scene, message); }));
    if (scene->object) drop_report("No method");
    return answered;
}

/// Draws the object with the scene's matrix, surface properties and display method, and then the
/// next scene. Returns NULL if one of them fails.
extern "C" void *scene_display()
{
    ZL_RECEIVER(SCENE);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("scene_display: no graphicdevice");
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    bool drawn = true;
    if (self->object) {
        device->message(G_SCENE_BEGINS, self);
        drawn = display_object(self);
    }
    if (drawn && self->next_scene) {
        device->message(G_SCENE_PASSES_ON, self);
        drawn = bool(pass_along(self->next_scene, "display"));
    }
    device->message(G_SCENE_ENDS, self);
    return self.done_if(drawn);
}
ZL_METHOD(Scene, "display", scene_display, METHOD_UPDATES);

extern "C" void *scene_universal(const char *message)
{
    ZL_RECEIVER(SCENE);
    if (self->object && has_matrix(self) && !graphic_device())
        return self.fail("scene_universal: no GraphicDevice");
    Visit visit(self, message);
    if (!visit) return self.done(nullptr);
    const bool answered = !self->object || forward_to_object(self, message);
    return self.done_if(answered && forward_to_next(self, message));
}
ZL_METHOD(Scene, "universal", scene_universal, METHOD_UPDATES);

// Multiplies a point by the scene's matrix, if that belongs to this one of the device's matrices.
extern "C" void *scene_transform_point_for(int device_matrix, double *point)
{
    ZL_RECEIVER(SCENE);
    if (self->matrix_flag == device_matrix) g_matrix44_mult_vec3(self->matrix, point);
    return self.done();
}
ZL_METHOD(Scene, "transform-point-for", scene_transform_point_for, METHOD_UPDATES);
