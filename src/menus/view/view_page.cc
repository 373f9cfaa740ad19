// The page "trans": the editor of the view matrix, and the buttons that fit an object into the
// window. The camera has a page of its own within it, in camera_page.cc.
#include <cmath>

#include "devices/common/device_state.hh"
#include "kernel/objects/exported.hh"
#include "math/linear/box.hh"
#include "menus/view/view.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/scene/camera.h"
#include "zolpa/scene/coordsys.h"
#include "zolpa/widgets/checkbox.h"

using namespace zl;

namespace
{

MATRIX44 object_transformation;
MATRIX_EDIT *ObjectTrans;
LAYER *z_scale_layer;

LAYER *new_z_scale_layer(ITEM *opener)
{
    ITEM *ruler = new_item(Ruler, I_Name, "z-scale", I_Label, "z scale", I_Var, &z_scale, dfDouble,
                           I_Size, MENU_MAX_SIZE, 1, I_Method, "on-off-camera", I_Instance, opener,
                           I_DefaultValue, 1, I_MinMax, 1e-37, 1e37, I_Scale, 1, I_Offset, 0,
                           I_EvalFn, g_eval_exp_fn, g_eval_log_fn, I_FillMode, mfNorthWest, I_End);
    LAYER *layer = new_item(Layer, I_Name, "z-scale", I_Label, "z scale", I_Size, 12, 3.25, I_Item,
                            ruler, I_End);
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Method, "hide", I_Instance, layer, I_Size, 3, 1,
                  I_FillMode, mfSouthEast, I_End));
    return layer;
}

ITEM *new_fit_group()
{
    ITEM *button = new_item(
        Button, I_Name, "fit2window", I_Method, "fit2window-send", I_RSizeX, 1, I_HelpText,
        "Scale and translate the object\nto fit into the window, using\nthe viewing matrix.",
        I_AddAction, "add-layers", "remove-layers", I_End);
    send(button, "set-nstd-method", EV_BUTTON1, EV_SHIFT, "pick-center-send");
    send(button, "set-nstd-method", EV_BUTTON3, 0, "make-z-rulers-send");
    watch(z_scale_layer, new_z_scale_layer(button));
    keep_layer(button, z_scale_layer);
    return new_item(Group, I_Name, "fit2window", I_Border, bfBorder, I_Size, 4, 1.5, I_FillMode,
                    mfSouthWest, I_Item, button, I_End);
}

ITEM *new_axes_group()
{
    ITEM *on = new_item(Checkbox, I_Name, "enable", I_Label, "default coord-system enable", I_Var,
                        &g_default_cs_enable, I_RSizeX, 0.75, I_Method, "create-default-cs",
                        I_Instance, CoordSys, I_End);
    ITEM *settings = new_item(Button, I_Name, "config", I_Method, "edit-config-send", I_Instance,
                              CoordSys, I_RSizeX, 0.25, I_End);
    return new_item(Group, I_Name, "coordsys", I_Border, bfBorder, I_Size, 8, 1.5, I_FillMode,
                    mfSouthWest, I_HelpText,
                    "The global CoordSys.\nUse the project coordsys\nfor more then one.", I_Item,
                    on, I_Item, settings, I_End);
}

MATRIX_EDIT *new_view_editor()
{
    g_matrix44_set_identity(object_transformation);
    MATRIX_EDIT *editor = send(Matrix_Edit, "new-instance", "object", object_transformation, 1);
    send(editor, "set-redraw-flag", 2);
    send(editor, "set-pref-size", 12.0, 19.0);
    send(editor, "change-border", bfBorder);
    send(editor, "set-instance", editor);
    send(editor, "set-method", "set-graphic-view");
    return editor;
}

} // namespace

void enter_trans_buttons(GROUP *page)
try {
    send(page, "add-inter", new_fit_group());
    send(page, "add-inter", new_axes_group());
    SELECTOR *row = new_item(Selector, I_Name, "trans-row", I_Redraw, 2, I_Size, 12, 1.5, I_Border,
                             bfBorder, I_End);
    send(page, "add-inter", row);
    watch(ObjectTrans, new_view_editor());
    BUTTON *first = send(row, "add-group", ObjectTrans, 5.75, 1.0);
    send(row, "add-group", new_camera_group(), 3.75, 1.0);
    send(row, "active-this", first);
    ITEM *use = new_camera_switch();
    send(row, "add-inter", use);
    send(use, "set-action", "default-action"); // it is none of the row's radio buttons
    send(page, "set-action", "take-view");
    watch(gd_sphere, new_view_sphere());
    ends_with(page, gd_sphere);
} catch (...) {
    without_memory(__func__);
}

/// Returns g_default_coordsys, which is made when there is none yet.
extern "C" void *coordsys_create_default_cs()
{
    ZL_RECEIVER(CLASS, on_class);
    if (!g_default_coordsys)
        g_default_coordsys = send(self, "new-instance", "Default Coord-System");
    return self.done(g_default_coordsys);
}
ZL_METHOD(CoordSys, "create-default-cs", coordsys_create_default_cs, 0);

// ---- the editor and the device

MATRIX_EDIT *zl::view_editor()
{
    if (GRAPHICDEVICE *device = g_graphicdevice_internal_get_current())
        device->transform(G_MODE_GET, G_MATRIX_VIEW, object_transformation);
    return ObjectTrans;
}

// The page comes on show. The user goes on from the view that the client may have set.
extern "C" void *group_take_view()
{
    ZL_RECEIVER(GROUP);
    view_editor();
    return self.done();
}
ZL_METHOD(Group, "take-view", group_take_view, 0);

void g_ctl_set_trans(void)
{
    if (MATRIX_EDIT *editor = view_editor()) send(editor, "set-matrix", object_transformation);
    if (standard_manager) send(standard_manager, "set-graphic-redraw", 2);
}

void zl::move_view(GRAPHICDEVICE *device, const Vec3 &way)
{
    MATRIX44 translation;
    g_build_transform_matrix(G_TRANSFORM_TRANSLATE, translation, way);
    device->transform(G_TRANSFORM_LEFT, G_MATRIX_VIEW, translation);
}

void zl::scale_view(GRAPHICDEVICE *device, double factor)
{
    MATRIX44 scaling;
    g_build_transform_matrix(G_TRANSFORM_SCALE, scaling, Vec3(factor, factor, factor));
    device->transform(G_TRANSFORM_LEFT, G_MATRIX_VIEW, scaling);
}

void zl::clear_view_translation(GRAPHICDEVICE *device)
{
    MATRIX44 view;
    g_matrix44_set_identity(view);
    device->transform(G_MODE_GET, G_MATRIX_VIEW, view);
    view[0][3] = view[1][3] = view[2][3] = 0;
    device->transform(G_MODE_SET, G_MATRIX_VIEW, view);
}

// ---- the button "fit2window"

/// Moves and scales the view so that the object is in the middle of the window, and stays inside
/// however it is turned. Returns NULL for an object that is a single point.
extern "C" void *treeobject_fit2window_send()
{
    ZL_RECEIVER(INSTANCE);
    const Box box(self);
    if (box.is_empty()) return self.done();
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    MATRIX44 view, to_origin;
    g_matrix44_set_identity(view);
    device->transform(G_MODE_GET, G_MATRIX_VIEW, view);
    const double diagonal = length(box.size());
    const double factor = 2 / diagonal / std::cbrt(g_matrix44_det(view));
    if (!(diagonal > 1e-16) || !std::isnormal(factor))
        return self.fail("treeobject_fit_window_send: found negative or zero scaling factor");
    clear_view_translation(device);
    g_build_transform_matrix(G_TRANSFORM_TRANSLATE_BACK, to_origin, box.centre());
    device->transform(G_TRANSFORM_RIGHT, G_MATRIX_VIEW, to_origin);
    scale_view(device, factor);
    g_ctl_set_trans();
    return self.done();
}
ZL_METHOD(TreeObject, "fit2window-send", treeobject_fit2window_send, METHOD_UPDATES);

/// Waits for a click in the graphic window, and moves that place to the middle.
extern "C" void *treeobject_pick_center_send()
{
    ZL_RECEIVER(INSTANCE);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("cannot get standard graphic device");
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("cannot get standard manager");
    send(manager, "push-message", "Press left button to center...", nullptr, nullptr);
    double x = 0, y = 0;
    int code = 0;
    send(device, "get-pick-pos", &x, &y, &code);
    MATRIX44 projection = {};
    device->transform(G_MODE_GET, G_MATRIX_PROJECTION, projection);
    const VEC4 opposite = {-x, -y, 0, 1};
    VEC4 way;
    if (code == G_PICK_LEFT && g_solve4(projection, opposite, way) && way[3] != 0) {
        move_view(device, Vec3(way) / way[3]);
        g_ctl_set_trans();
    }
    send(manager, "pop-message");
    return self.done();
}
ZL_METHOD(TreeObject, "pick-center-send", treeobject_pick_center_send, METHOD_UPDATES);

/// Shows the layer in which the user sets z_scale.
extern "C" void *root_make_z_rulers_send()
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (z_scale_layer) send(z_scale_layer, "show");
    return self.done();
}
ZL_METHOD(Root, "make-z-rulers-send", root_make_z_rulers_send, 0);
