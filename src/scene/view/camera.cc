// Camera, a view in perspective, and two ways to look at any object through one: with rulers for
// all its values, and as a stereo pair.
#include "zolpa/scene/camera.h"

#include <algorithm>
#include <utility>

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/sending.hh"
#include "manager/main_loop/main_loop.hh"
#include "math/linear/vec3.hh"
#include "widgets/display_panel.hh"
#include "zolpa/widgets/button.h"

using namespace zl;

/// A view in perspective.
ZL_CLASS(Camera, Root, CAMERA);

double z_scale = 1;

void g_get_projection_matrix(MATRIX44 matrix)
{
    g_matrix44_set_identity(matrix);
    matrix[2][2] = z_scale;
}

/// Returns a new camera at (0, 0, 2) that looks at the origin. The caller owns it.
extern "C" void *camera_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    CAMERA *camera = send(self, "^new-instance", name);
    if (!camera) return self.done(nullptr);
    camera->eyepoint[2] = camera->focal = 2;
    camera->up[1] = camera->near = 1;
    camera->far = 3;
    return self.done(camera);
}
ZL_METHOD(Camera, "new-instance", camera_new_instance, 0);

/// Makes the camera's view the projection of the standard graphic device. What is up to 1 nearer or
/// farther than the point looked at is in sight, but nothing behind the eye.
extern "C" void *camera_push()
{
    ZL_RECEIVER(CAMERA);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    const Vec3 eye = self->eyepoint;
    Vec3 ahead = Vec3(self->lookpoint) - eye;
    const double distance = length(ahead), near = std::max(distance - 1, distance / 100),
                 far = distance + 1;
    g_vec3_normalize(ahead);
    Vec3 up = Vec3(self->up) - dot(self->up, ahead) * ahead;
    g_vec3_normalize(up);
    const Vec3 axes[] = {cross(ahead, up), up, -ahead};
    MATRIX44 view, depth_scale;
    g_matrix44_set_identity(view);
    for (int i = 0; i < 3; i++) {
        axes[i].copy_to(view[i]);
        view[i][3] = -dot(axes[i], eye);
    }
    MATRIX44 perspective = {{self->focal, 0, 0, 0},
                            {0, self->focal, 0, 0},
                            {0, 0, (near + far) / 2, near * far},
                            {0, 0, -1, 0}};
    g_get_projection_matrix(depth_scale);
    device->transform(G_MODE_SET, G_MATRIX_PROJECTION, view);
    device->transform(G_TRANSFORM_LEFT, G_MATRIX_PROJECTION, perspective);
    device->transform(G_TRANSFORM_LEFT, G_MATRIX_PROJECTION, depth_scale);
    return self.done();
}
ZL_METHOD(Camera, "push", camera_push, METHOD_UPDATES);

/// Sets all values, and sends "push". Sent to the class, it does so with a camera that is gone
/// afterwards, and returns NULL.
extern "C" void *camera_set(double eye_x, double eye_y, double eye_z, double look_x, double look_y,
                            double look_z, double up_x, double up_y, double up_z, double focal,
                            double near, double far)
{
    ZL_RECEIVER(CAMERA, on_both);
    CAMERA *camera = self.is_class() ? send(self, "new-instance", "Dummy") : Reply(self);
    if (!camera) return self.done(nullptr);
    Vec3(eye_x, eye_y, eye_z).copy_to(camera->eyepoint);
    Vec3(look_x, look_y, look_z).copy_to(camera->lookpoint);
    Vec3(up_x, up_y, up_z).copy_to(camera->up);
    camera->focal = focal;
    camera->near = near;
    camera->far = far;
    send(camera, "push");
    if (!self.is_class()) return self.done();
    send(camera, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Camera, "set", camera_set, changes);

// ---- a camera with rulers

namespace
{

CAMERA *shared_camera;

Panel new_camera_panel()
{
    CAMERA &camera = *shared_camera;
    Panel panel;
    auto add = [&](const std::string &label, double *value) {
        panel.push_back(send(Ruler, "new-instance", value, label.c_str(), dfDouble));
    };
    auto add_vector = [&](const std::string &name, VEC3 vector) {
        for (int i = 0; i < 3; i++) add(name + '-' + "xyz"[i], &vector[i]);
    };
    add_vector("eyepoint", camera.eyepoint);
    add_vector("lookpoint", camera.lookpoint);
    add_vector("up", camera.up);
    add("focal", &camera.focal);
    add("far", &camera.far);
    add("near", &camera.near);
    return panel;
}

} // namespace

/// Displays the object through a camera whose values the user sets with rulers.
extern "C" void *treeobject_set_inter_disp()
{
    ZL_RECEIVER(INSTANCE);
    if (!shared_camera) shared_camera = send(Camera, "new-instance", "Zolpa");
    if (!shared_camera) return self.done(nullptr);
    show_panel(treeobject_set_inter_disp, new_camera_panel);
    send(shared_camera, "push");
    send(self, "display");
    return self.done();
}
ZL_METHOD(TreeObject, "set-inter-disp", treeobject_set_inter_disp, METHOD_UPDATES);

// ---- a stereo pair, one picture after the other

namespace
{

double eye_distance = 0.05;

void add_stereo_panel(MANAGER *manager)
{
    static bool is_added;
    if (std::exchange(is_added, true)) return;
    ITEM *button = send(Button, "new-instance", "virtual-inter-send", nullptr, "stereo");
    send(button, "set-pref-size", 6.0, 1.0);
    send(manager, "add-inter",
         send(Ruler, "new-instance", &eye_distance, "eye-distance", dfDouble));
    send(manager, "add-inter", button);
}

// The upper left corner of what the user sees: a window that fills the screen may be larger than
// it.
Vec3 upper_left_corner(GRAPHICDEVICE *device)
{
    int origin[2] = {}, size[2] = {};
    get(device, G_ORIGIN, origin);
    get(device, G_RESOLUTION, size);
    auto hidden = [&](int i) { return size[i] > 0 ? 2.0 * std::max(-origin[i], 0) / size[i] : 0; };
    return {hidden(0) - 1, 1 - hidden(1), 0.99};
}

// A white square tells the glasses which picture is shown.
void mark_right_picture(GRAPHICDEVICE *device)
{
    const SavedMatrix projection(device, G_MATRIX_PROJECTION), view(device, G_MATRIX_VIEW),
        model(device, G_MATRIX_MODEL);
    const SavedAttribute unlit(device, G_LIGHT_MODEL, 0);
    const Vec3 corner = upper_left_corner(device);
    device->begin_patch();
    device->patch_color(Vec3(1, 1, 1));
    for (const Vec3 &way : {Vec3(), Vec3(0.2, 0, 0), Vec3(0.2, -0.2, 0), Vec3(0, -0.2, 0)})
        device->patch_vertex(corner + way);
    device->end_patch();
}

// The side is -1 for the left eye and 1 for the right one.
void show_picture(MANAGER *manager, GRAPHICDEVICE *device, INSTANCE *object, int side)
{
    device->clear();
    if (side > 0) mark_right_picture(device);
    send(Camera, "set", side * eye_distance / 2, 0.0, 3.0, 0.0, 0.0, 0.0, 0.0, 1.0, 0.0, 2.0,
         -0.001, 0.001);
    if (manager->current && !g_strempty(manager->display_method))
        send_stored(manager->current, manager->display_method);
    else
        send(object, "display");
    device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
}

} // namespace

/// Shows the pictures of the left and the right eye in turn on the whole screen, until the user
/// presses the middle mouse button.
extern "C" void *treeobject_virtual_inter_send()
{
    ZL_RECEIVER(INSTANCE);
    MANAGER *manager = send(Manager, "get-stdmgr");
    GRAPHICDEVICE *device = manager ? graphic_device() : nullptr;
    if (!device) return self.done(nullptr);
    add_stereo_panel(manager);
    const SavedMatrix projection(device, G_MATRIX_PROJECTION);
    if (device->set_full_screen) device->set_full_screen(1);
    send(device, "set-abort-mode", 1); // otherwise displays that ask are told to break off
    // Drawn anew each time: what a driver leaves in the other buffer is not defined.
    auto show_next = [&, side = -1]() mutable {
        show_picture(manager, device, self, side);
        side = -side;
        return !device->user_break(); // clicked while it was drawn
    };
    show_until_middle_button(
        manager, [&] { show_next(), show_next(); }, [&] { return show_next(); });
    send(device, "set-abort-mode", 0);
    if (device->set_full_screen) device->set_full_screen(0);
    return self.done();
}
ZL_METHOD(TreeObject, "virtual-inter-send", treeobject_virtual_inter_send, METHOD_UPDATES);
