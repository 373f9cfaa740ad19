// The group "scene" of the page "manag": the methods, the matrix and the material of the current
// scene.
#include "kernel/system/text.hh"
#include "menus/files/chosen_file.hh"
#include "menus/pages/pages.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math/matrices.h"
#include "zolpa/menus/appearance.h"
#include "zolpa/menus/matrix_edit.h"

using namespace zl;

ITEM *zl::new_scene_group()
{
    static const char *const extras[] = {"default", "display", "no-display"};
    GROUP *group = new_item(Group, I_Name, "scene", I_Border, bfBorder, I_SizeY, 3.5, I_HelpText,
                            "For the current scene alone:\n"
                            "display method: how its object is shown\n"
                            "dynamic method: how its time series is shown\n"
                            "trans: its place, size and direction\n"
                            "suprop: its material\n"
                            "copy: takes these from the marked scene",
                            I_End);
    auto add = [group](const char *name, ITEM *button) {
        send(button, "set-name", name);
        send(button, "set-pref-size", 5.75, 1.0);
        send(group, "add-inter", button);
    };
    auto list = [](const char *method, const char *label) {
        return send(XList_Button, "new-for-methlist", method, nullptr, label, method, "-disp",
                    std::size(extras), extras);
    };
    auto opener = [](const char *method) {
        return new_item(Button, I_Method, method, I_Self, I_Action, "pop-layer-action", I_AddAction,
                        "add-layers", "remove-layers", I_End);
    };
    add("scene-display-method", list("change-method", "scene display method"));
    add("scene-dynamic-method", list("dynamic-method", "scene dynamic method"));
    add("trans", opener("scene-trans"));
    add("suprop", opener("scene-suprop"));
    for (const char *method : {"copy-trans", "copy-suprop"})
        add(method, new_item(Button, I_Method, method, I_Self, I_End));
    return as_item(group);
}

// ---- from the marked scene to the current one

namespace
{

// `what` is "trans" or "suprop"; `copy` answers false after a message.
void *copy_from_mark(Self<INSTANCE> &self, const char *what, bool (*copy)(SCENE *from, SCENE *to))
{
    if (!self) return self.refuse();
    auto text = [what](const std::string &rest) { return format("button_copy_%s:", what) + rest; };
    auto refuse = [&](const std::string &rest) {
        return self.done_if(error_box(text(rest).c_str()));
    };
    INSTANCE *from = marked_object(), *to = current_object();
    if (!from) return refuse("\nNo marked instance");
    if (!g_has_superclass(from, Scene)) return refuse("\nMarked instance\nis not a Scene");
    if (!to) return self.fail(text(standard_manager ? " no current object" : " no mgr").c_str());
    if (!g_has_superclass(to, Scene)) return refuse(" Need a Scene");
    if (from == to) return refuse(format("\ncopy %s to\nscene itself?", what));
    if (!copy(reinterpret_cast<SCENE *>(from), reinterpret_cast<SCENE *>(to)))
        return self.done(nullptr);
    send(standard_manager, "recalc-cross");
    return self.done();
}

} // namespace

extern "C" void *button_copy_trans()
{
    Self<INSTANCE> self(on_both);
    return copy_from_mark(self, "trans", [](SCENE *from, SCENE *to) {
        to->matrix_flag = from->matrix_flag;
        g_matrix44_assign(from->matrix, to->matrix);
        return true;
    });
}
ZL_METHOD(Button, "copy-trans", button_copy_trans, 0);

extern "C" void *button_copy_suprop()
{
    Self<INSTANCE> self(on_both);
    return copy_from_mark(self, "suprop", [](SCENE *from, SCENE *to) {
        if (!from->suprop) return error_box("button_copy_suprop:\nno suprop to copy");
        return softcopy_part(from->suprop, to->suprop);
    });
}
ZL_METHOD(Button, "copy-suprop", button_copy_suprop, 0);

// ---- the layers that follow the current scene while they are open

namespace
{

LAYER *matrix_layer;

LAYER *new_matrix_layer()
{
    static const BUTTON_LABEL modes[] = {{0, "no matrix"},
                                         {G_MATRIX_MODEL, "model"},
                                         {G_MATRIX_VIEW, "view"},
                                         {G_MATRIX_PROJECTION, "proj"},
                                         {}};
    // In a narrower layer the ruler "scale" has no room for its bar.
    LAYER *layer = new_item(Layer, I_Name, "scene-trans", I_Size, 9, 12.25, I_End);
    ITEM *editor = layer ? send(Matrix_Edit, "new-instance", "matrix", nullptr, 1) : nullptr;
    if (!editor) return nullptr;
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Method, "remove-scn-trans", I_Instance, layer,
                  I_Size, 3, 1, I_FillMode, mfSouthEast, I_Redraw, 0, I_End));
    send(layer, "add-inter",
         new_item(ComboButton, I_Label, "mode", I_Method, "new-matrix-flag", I_Size, 3, 1,
                  I_FillMode, mfSouthEast, I_LabelList, modes, I_End));
    send(editor, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    send(layer, "add-inter", editor);
    return layer;
}

// Calls `action` with each item of the layer that follows the current object, and its method.
template <class Action> void for_followers(LAYER *layer, Action action)
{
    if (ITEM *mode = send(layer, "get-entry", nullptr, Cycle_Button))
        action(mode, "new-matrix-flag");
    if (ITEM *editor = send(layer, "get-entry", nullptr, Matrix_Edit))
        action(editor, "current-inst-matrix");
}

} // namespace

extern "C" void *button_scene_trans()
{
    ZL_RECEIVER(BUTTON);
    if (!standard_manager) return self.fail("button_scene_trans: no mgr");
    if (!matrix_layer) {
        watch(matrix_layer, new_matrix_layer());
        if (!matrix_layer) return self.fail("button_scene_trans: No layer");
        keep_layer(self, matrix_layer);
    }
    send(matrix_layer, "show");
    for_followers(matrix_layer, [](ITEM *item, const char *method) {
        send(standard_manager, "add-cross-depend", item, method);
        send(item, method, current_object());
    });
    return self.done();
}
ZL_METHOD(Button, "scene-trans", button_scene_trans, 0);

extern "C" void *layer_remove_scn_trans()
{
    ZL_RECEIVER(LAYER);
    if (!standard_manager) return self.fail("button_remove: no mgr");
    for_followers(self, [](ITEM *item, const char *method) {
        send(standard_manager, "remove-cross-depend", item, method);
    });
    send(self, "hide");
    return self.done();
}
ZL_METHOD(Layer, "remove-scn-trans", layer_remove_scn_trans, 0);

extern "C" void *cycle_button_new_matrix_flag(SCENE *scene)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    const bool is_scene = g_has_superclass(scene, Scene);
    if (is_scene) send(self, "set-value", has_matrix(scene) ? scene->matrix_flag : 0);
    send(self, "set", is_scene ? ACTIVE : INACTIVE);
    return self.done();
}
ZL_METHOD(Cycle_Button, "new-matrix-flag", cycle_button_new_matrix_flag, 0);

/// Chooses the matrix of the device that the scene's own is multiplied into: G_MATRIX_PROJECTION,
/// G_MATRIX_VIEW, G_MATRIX_MODEL, or 0 for none. The menu shows it.
extern "C" void *scene_new_matrix_flag(int flag)
{
    ZL_RECEIVER(SCENE);
    if (!standard_manager) return self.fail("scene_new_matrix_flag: no mgr");
    self->matrix_flag = flag;
    send(standard_manager, "recalc-cross");
    return self.done();
}
ZL_METHOD(Scene, "new-matrix-flag", scene_new_matrix_flag, changes);

extern "C" void *button_scene_suprop()
{
    ZL_RECEIVER(INTERACTIVE);
    g_create_scene_suprop_layer(self);
    return self.done();
}
ZL_METHOD(Button, "scene-suprop", button_scene_suprop, 0);
