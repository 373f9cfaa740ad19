// The page "camera" within "trans": the user places an eye, and the point that it looks at. While
// "use" is on, the projection comes from there.
#include <numbers>
#include <utility>

#include "devices/common/device_state.hh"
#include "menus/view/view.hh"
#include "widgets/display_panel.hh"
#include "zolpa/scene/camera.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;

namespace
{

struct Settings {
    Vec3 look_point, to_eye = {0, 0, 4}, up = {0, 1, 0};
    double focal = 4, last_focal = 4;
    double up_angle = 0, last_up_angle = 0; // in degrees
} settings;

int camera_on;
double eye_distance = 0.1;
MATRIX44 eye_motion; // what the editor did to the eye since it was last looked at
GROUP *CameraMenu;

// The eye is moved sideways by `shift`.
bool push_camera(CAMERA *&camera, double shift)
{
    if (!camera) camera = send(Camera, "new-instance", "Camera");
    if (!camera) return error("Can't allocate Camera.");
    const Vec3 &look = settings.look_point, &up = settings.up, eye = look + settings.to_eye;
    send(camera, "set", eye[0] + shift, eye[1], eye[2], look[0], look[1], look[2], up[0], up[1],
         up[2], settings.focal, 1.0, 3.0);
    return true;
}

void apply_camera()
{
    static CAMERA *camera;
    if (camera_on) push_camera(camera, 0);
}

void set_plain_projection(double shift)
{
    MATRIX44 projection;
    g_get_projection_matrix(projection);
    projection[0][3] = shift;
    if (GRAPHICDEVICE *device = graphic_device())
        device->transform(G_MODE_SET, G_MATRIX_PROJECTION, projection);
}

// ---- the items

// Its curve runs from `first` to `last` with the main time.
ITEM *new_ruler(const char *name, const char *curve_name, double *variable, double first,
                double last, const char *changed)
{
    SPLINE1D *curve = send(Spline1d, "new-instance", curve_name);
    send(curve, "set-linear", first, last, 0.0, 1.0, 3, 10);
    ITEM *ruler =
        send(Function_Ruler, "new-instance", curve, &g_maintime, variable, name, dfDouble);
    send(curve, "delete");
    send(ruler, "set-pref-size", MENU_MAX_SIZE, 1.0);
    send(ruler, "set-fill-mode", mfNorthWest);
    send(ruler, "set-value-changed", changed);
    return ruler;
}

ITEM *new_up_ruler()
{
    ITEM *ruler = new_ruler("up", "up-angle", &settings.up_angle, 1, 3, "up-changed");
    send(ruler, "set-scale", 360.0);
    send(ruler, "set-offset", -180.0);
    send(ruler, "set-step-size", 10.0);
    send(ruler, "set-eval-fn", g_eval_angle_fn, g_eval_angle_fn);
    return ruler;
}

ITEM *new_position_editor()
{
    g_matrix44_set_identity(eye_motion);
    ITEM *editor = send(Matrix_Edit, "new-instance", "camera-position", eye_motion, 1);
    send(editor, "set-redraw-flag", 2);
    send(editor, "set-scale-dist", MATRIX_EDIT_SCALE_DISTANCE);
    send(editor, "change-border", bfBorder);
    send(editor, "set-pref-size", 12.0, 15.5);
    send(editor, "set-method", "eye-point-changed");
    send(editor, "set-reset-button", editor, "reset-camera");
    return editor;
}

ITEM *new_look_point_group()
{
    ITEM *group = new_item(Group, I_Name, "look-point", I_Size, MENU_MAX_SIZE, 3.5, I_Border,
                           bfBorder, I_Redraw, 2, I_End);
    for (int i = 0; i < 3; i++) {
        const std::string name(1, "xyz"[i]), label = "trans " + name;
        ITEM *ruler = new_ruler(name.c_str(), label.c_str(), &settings.look_point[i], -1, 1,
                                "cam-lp-changed");
        send(ruler, "set-label", label.c_str());
        send(group, "add-inter", ruler);
    }
    return group;
}

} // namespace

GROUP *zl::new_camera_group()
{
    SELECTOR *mode = new_item(Selector, I_Name, "mode", I_Size, MENU_MAX_SIZE, 1, I_End);
    ITEM *view = new_item(Group, I_Name, "view", I_Size, 12, 3.5, I_Border, bfBorder, I_Redraw, 2,
                          I_Item, new_up_ruler(), I_Item,
                          new_ruler("focal", "focal", &settings.focal, -180, 180, "focal-changed"),
                          I_Item, mode, I_End);
    watch(CameraMenu, new_item(Group, I_Name, "camera", I_Size, 12, 19, I_Item, view, I_End));
    send(view, "add-replacement", CameraMenu); // where the pages of "mode" find room
    BUTTON *first = send(mode, "add-group", new_position_editor(), 5.75, 1.0);
    send(mode, "add-group", new_look_point_group(), 5.75, 1.0);
    send(mode, "active-this", first);
    return CameraMenu;
}

ITEM *zl::new_camera_switch()
{
    return new_item(Checkbox, I_Name, "use", I_Var, &camera_on, I_Size, 2, 1, I_Self, I_Method,
                    "on-off-camera", I_Redraw, 2, I_End);
}

// ---- what the items send

extern "C" void *button_on_off_camera()
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (camera_on)
        apply_camera();
    else
        set_plain_projection(0);
    return self.done();
}
ZL_METHOD(Button, "on-off-camera", button_on_off_camera, 0);

extern "C" void *matrix_edit_eye_point_changed()
{
    ZL_RECEIVER(MATRIX_EDIT);
    g_matrix44_mult_vec3(eye_motion, settings.to_eye);
    g_matrix44_mult_vec3(eye_motion, settings.up);
    g_vec3_normalize(settings.up);
    g_matrix44_set_identity(eye_motion);
    apply_camera();
    return self.done();
}
ZL_METHOD(Matrix_Edit, "eye-point-changed", matrix_edit_eye_point_changed, 0);

extern "C" void *matrix_edit_reset_camera()
{
    ZL_RECEIVER(MATRIX_EDIT);
    send(self, "reset-matrix");
    settings = {};
    apply_camera();
    if (CameraMenu) send(CameraMenu, "update");
    return self.done();
}
ZL_METHOD(Matrix_Edit, "reset-camera", matrix_edit_reset_camera, 0);

// The up vector stays at a right angle to the line of sight.
extern "C" void *function_bar1d_cam_lp_changed()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    const Vec3 up = cross(cross(settings.to_eye, settings.up), settings.to_eye);
    if (length(up) > 0) settings.up = unit(up);
    apply_camera();
    return self.done();
}
ZL_METHOD(Function_Bar1d, "cam-lp-changed", function_bar1d_cam_lp_changed, 0);

extern "C" void *function_bar1d_up_changed()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    const double angle = (settings.last_up_angle - settings.up_angle) * std::numbers::pi / 180;
    if (angle == 0) return self.done();
    settings.last_up_angle = settings.up_angle;
    MATRIX44 rotation;
    make_rotation(rotation, unit(settings.to_eye), angle);
    g_matrix44_mult_vec3(rotation, settings.up);
    g_vec3_normalize(settings.up);
    apply_camera();
    return self.done();
}
ZL_METHOD(Function_Bar1d, "up-changed", function_bar1d_up_changed, 0);

extern "C" void *function_bar1d_focal_changed()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (std::exchange(settings.last_focal, settings.focal) != settings.focal) apply_camera();
    return self.done();
}
ZL_METHOD(Function_Bar1d, "focal-changed", function_bar1d_focal_changed, 0);

// ---- stereo

/// Sets the projection for the left eye (-1), the right one (1), or for both (0).
extern "C" void *camera_set_def_stereo_proj(int eye)
{
    ZL_RECEIVER(CLASS, on_class);
    if (eye && !g_batch_mode)
        show_panel(&eye_distance, [] {
            return Panel{new_item(Ruler, I_Name, "eye-distance", I_Label, "eye distance", I_Var,
                                  &eye_distance, dfDouble, I_MinMax, 0, 1, I_Offset, 0, I_Scale,
                                  0.2, I_End)};
        });
    static CAMERA *camera;
    const double shift = eye * eye_distance / 2;
    if (camera_on) return self.done_if(push_camera(camera, shift));
    set_plain_projection(shift);
    return self.done();
}
ZL_METHOD(Camera, "set-def-stereo-proj", camera_set_def_stereo_proj, 0);
