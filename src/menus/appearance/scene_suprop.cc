// The layer that edits the Suprop of the scene on show. It follows the user from scene to scene. A
// scene gets its Suprop with the first edit, filled from the graphic device.
#include <string>

#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/refer.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "menus/appearance/material_controls.hh"
#include "menus/files/chosen_file.hh"
#include "widgets/composite.hh"
#include "zolpa/menus/appearance.h"
#include "zolpa/scene/scene.h"

using namespace zl;

namespace
{

// A colour of the Suprop, with the button that shows it and opens its selector.
struct Field {
    const char *label, *method;
    size_t offset;
    int bit;
    BUTTON *button = nullptr;

    double *in(SUPROP *suprop) const
    {
        return suprop ? reinterpret_cast<double *>(reinterpret_cast<char *>(suprop) + offset)
                      : nullptr;
    }
};
enum { emission, ambient, diffuse, specular, line, text, point };
Field fields[] = {
    {"emission", "scene-em-layer", offsetof(SUPROP, suprop_dev.emission), SUPROP_MATERIAL},
    {"ambient", "scene-am-layer", offsetof(SUPROP, suprop_dev.ambient), SUPROP_MATERIAL},
    {"diffuse", "scene-df-layer", offsetof(SUPROP, suprop_dev.diffuse), SUPROP_MATERIAL},
    {"specular", "scene-sp-layer", offsetof(SUPROP, suprop_dev.specular), SUPROP_MATERIAL},
    {"linecolor", "scene-lc-layer", offsetof(SUPROP, line_color), SUPROP_LINE_COLOR},
    {"textcolor", "scene-tc-layer", offsetof(SUPROP, text_color), SUPROP_TEXT_COLOR},
    {"pointcolor", "scene-pc-layer", offsetof(SUPROP, point_color), SUPROP_POINT_COLOR}};

const BUTTON_LABEL gr_patch_label[] = {
    {G_GRID, "grid mode"}, {G_PATCH, "patch mode"}, {G_TEXTURE, "texture mode"}, {0, nullptr}};

LAYER *layer;
GROUP *edit_group;
BUTTON *special_button;
CHECKFIELD *enable_boxes;
ITEM *mode_button;

SUPROP *bound; // that the controls point into
int spefmode;  // the bits of the check boxes while there is none

// ---- following the scene

SCENE *scene_on_show()
{
    INSTANCE *object = standard_manager ? standard_manager->current : nullptr;
    return g_has_superclass(object, Scene) ? reinterpret_cast<SCENE *>(object) : nullptr;
}

// For an edit: the user is told when there is none.
SCENE *current_scene()
{
    SCENE *scene = scene_on_show();
    if (!standard_manager)
        error("current_scene: no manager");
    else if (!scene)
        error_box("Only allowed on\nScene Instance", "g_has_superclass (curr, Scene)");
    return scene;
}

void close_layers_of(BUTTON *button)
{
    if (!button) return;
    for (LAYER_LIST *node = button->layers; node; node = node->next)
        unbind_members(as_group(node->layer));
    send(button, "remove-layer-action");
}

void bind(SUPROP *suprop);

void suprop_freed(INSTANCE *, void *)
{
    bind(nullptr);
}

void bind(SUPROP *suprop)
{
    if (enable_boxes) send(enable_boxes, "set-variable", suprop ? &suprop->enable : &spefmode);
    if (suprop == bound) return;
    forget(bound, suprop_freed, nullptr);
    bound = suprop;
    when_freed(bound, suprop_freed, nullptr);
    close_layers_of(special_button);
    for (const Field &field : fields)
        for (LAYER_LIST *node = field.button ? field.button->layers : nullptr; node;
             node = node->next)
            if (ITEM *selector = send(node->layer, "get-entry", nullptr, Color_Sel))
                send(selector, "set-var", field.in(suprop));
}

// The usual light label can't be read on it.
bool is_bright(const VEC3 color)
{
    return 0.3 * color[0] + 0.59 * color[1] + 0.11 * color[2] > 0.6;
}

void show_buttons()
{
    for (const Field &field : fields) {
        if (!field.button) continue;
        if (bound)
            send(field.button, "set-color", field.in(bound));
        else
            send(field.button, "set-color-index", BACKGROUND_COLOR);
        send(field.button, "set-textcolor-index",
             bound && is_bright(field.in(bound)) ? BLACK_COLOR : TEXT_COLOR);
    }
    const GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    const int mode = bound && bound->grid_patch ? bound->grid_patch
                     : device                   ? device->grid_patch
                                                : G_PATCH;
    if (mode_button)
        send(mode_button, "set-value", mode == G_GRID || mode == G_TEXTURE ? mode : G_PATCH);
    const SCENE *scene = scene_on_show();
    const std::string title =
        scene ? scene->name + std::string(bound ? ": Suprop" : ": no Suprop") : "Suprop: no scene";
    if (layer) send(layer, "set-label", title.c_str());
}

void show_scene()
{
    const SCENE *scene = scene_on_show();
    spefmode = 0;
    bind(scene ? scene->suprop : nullptr);
    if (edit_group) send(edit_group, "set", scene ? ACTIVE : INACTIVE);
    for (const Field &field : fields)
        if (field.button) send(field.button, "send-to-layers", "update");
    if (special_button) send(special_button, "send-to-layers", "update");
    show_buttons();
}

// The scene's Suprop with these bits on. What they switch on begins as the device has it; what was
// on before stays as the user made it.
SUPROP *check_suprop(SCENE *scene, int bits)
{
    if (!scene) return nullptr;
    SUPROP *suprop = scene->suprop;
    int enabled = 0, stored = SUPROP_ALL;
    if (suprop) {
        enabled = suprop->enable;
        stored = bits & ~enabled;
    } else if (!(suprop = scene->suprop = send(Suprop, "new-instance", scene->name))) {
        error("check_suprop: NULL suprop from new-instance.");
        return nullptr;
    }
    suprop->enable = stored;
    if (stored) send(suprop, "store");
    suprop->enable = enabled | bits;
    show_scene();
    return suprop;
}

// ---- the controls

void add(ITEM *item)
{
    send(edit_group, "add-inter", item);
}

void add_layer_action(const char *name, const char *label, const char *method, double width)
{
    add(new_item(Button, I_Name, name, I_Label, label, I_Instance, layer, I_Method, method, I_Size,
                 width, 1, I_End));
}

CHECKFIELD *new_enable_boxes()
{
    CHECKFIELD *field =
        new_item(CheckField, I_Name, "scene-suprop-enable", I_Var, &spefmode, I_Self, I_Method,
                 "spef-changed", I_Size, 6, 1, I_Expert, I_HelpText,
                 "Set the enable flags for\n     S uprop_dev\n     G rid_patch\n     L ine color\n"
                 "     T ext color\n     P oint c olor\n     P oint s ize\nhere.",
                 I_End);
    const std::pair<const char *, int> boxes[] = {
        {"L", SUPROP_LINE_COLOR}, {"G", SUPROP_GRID_PATCH},   {"S", SUPROP_MATERIAL},
        {"T", SUPROP_TEXT_COLOR}, {"Pc", SUPROP_POINT_COLOR}, {"Ps", SUPROP_POINT_SIZE}};
    for (auto [label, bit] : boxes)
        send(field, "insert-checkbox", new_item(Checkbox, I_Name, label, I_Size, 1, 1, I_End), bit);
    return field;
}

void close_all_layers()
{
    for (const Field &field : fields) close_layers_of(field.button);
    close_layers_of(special_button);
}

void opener_freed(INSTANCE *, void *)
{
    close_all_layers();
    bind(nullptr);
    close_layer(layer);
}

void build_layer(INTERACTIVE *opener)
{
    watch(layer, new_item(Layer, I_Name, "scene-suprop", I_Label, "scene suprop", I_Size, 6.5, 11.5,
                          I_End));
    send(opener, "layer-list-add", layer);
    when_freed(opener, opener_freed, nullptr);
    send(standard_manager, "add-layer", layer);
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Instance, layer, I_Method, "remove-suprop-layer",
                  I_Size, 3, 1, I_FillMode, mfSouthEast, I_Redraw, 0, I_End));
    watch(edit_group, new_item(Group, I_Name, "edit", I_Size, MENU_MAX_SIZE, MENU_MAX_SIZE, I_End));
    send(layer, "add-inter", edit_group);
    for (Field &field : fields) {
        watch(field.button, new_layer_button(field.label, field.method, 3));
        add(as_item(field.button));
    }
    watch(special_button, new_layer_button("special", "scene-opsh-layer", 3));
    send(special_button, "set-action", "pop-layer-action");
    send(special_button, "set-user-level", 1);
    add(as_item(special_button));
    watch(enable_boxes, new_enable_boxes());
    add(as_item(enable_boxes));
    watch(mode_button,
          new_item(ComboButton, I_Name, "grid-patch", I_Instance, layer, I_Method,
                   "scene-suprop-grpt", I_LabelList, gr_patch_label, I_Size, 6, 1, I_End));
    add(mode_button);
    add_material_file_buttons(edit_group, layer, "load-scene-suprop", "save-scene-suprop", 3);
    add_layer_action("from-global", "from global", "suprop-from-global", 3.25);
    add_layer_action("to-global", "to global", "suprop-to-global", 2.75);
    add_layer_action("reset", "reset", "reset-scene-suprop", 3);
}

void *open_color_layer(const Field &field)
{
    ZL_RECEIVER(BUTTON);
    SUPROP *suprop = check_suprop(current_scene(), field.bit);
    if (!suprop) return self.done(nullptr);
    if (self->layers) return self.done(send(self, "send-to-layers", "show"));
    LAYER *settings = new_settings_layer((std::string("scene-") + field.label).c_str(), 5.5);
    if (!settings) return self.done(nullptr);
    add_color_selector(settings, field.label, field.in(suprop), layer, "update-scene-suprop");
    open_layer(settings, self);
    return self.done();
}

} // namespace

void g_create_scene_suprop_layer(INTERACTIVE *opener)
try {
    if (!standard_manager) {
        error("g_create_scene_suprop_layer: No mgr");
        return;
    }
    if (layer)
        send(layer, "show");
    else
        build_layer(opener);
    send(standard_manager, "add-cross-depend", layer, "update-suprop-layer");
    show_scene();
} catch (...) {
    without_memory(__func__);
}

// ---- the layer

extern "C" void *layer_update_suprop_layer(INSTANCE *)
{
    ZL_RECEIVER(LAYER);
    if (!layer) return self.fail("g_update_scene_suprop_layer: no scene_suprop_layer to update");
    show_scene();
    return self.done();
}
ZL_METHOD(Layer, "update-suprop-layer", layer_update_suprop_layer, 0);

extern "C" void *layer_update_scene_suprop()
{
    ZL_RECEIVER(LAYER);
    show_buttons();
    return self.done();
}
ZL_METHOD(Layer, "update-scene-suprop", layer_update_scene_suprop, 0);

extern "C" void *layer_remove_suprop_layer()
{
    ZL_RECEIVER(LAYER);
    if (standard_manager)
        send(standard_manager, "remove-cross-depend", self, "update-suprop-layer");
    close_all_layers();
    return self.done(send(self, "hide"));
}
ZL_METHOD(Layer, "remove-suprop-layer", layer_remove_suprop_layer, 0);

// ---- edits

extern "C" void *layer_scene_suprop_grpt(int mode)
{
    ZL_RECEIVER(LAYER);
    SUPROP *suprop = check_suprop(current_scene(), SUPROP_GRID_PATCH);
    if (!suprop) return self.done(nullptr);
    suprop->grid_patch = mode;
    show_buttons();
    return self.done();
}
ZL_METHOD(Layer, "scene-suprop-grpt", layer_scene_suprop_grpt, 0);

// The boxes of a scene that has a Suprop have changed that already.
extern "C" void *checkfield_spef_changed()
{
    ZL_RECEIVER(CHECKFIELD);
    return self.done_if(check_suprop(current_scene(), spefmode));
}
ZL_METHOD(CheckField, "spef-changed", checkfield_spef_changed, 0);

extern "C" void *layer_reset_scene_suprop()
{
    ZL_RECEIVER(LAYER);
    SCENE *scene = current_scene();
    if (!scene) return self.done(nullptr);
    refer(scene->suprop, nullptr);
    show_scene();
    return self.done();
}
ZL_METHOD(Layer, "reset-scene-suprop", layer_reset_scene_suprop, 0);

extern "C" void *layer_suprop_to_global()
{
    ZL_RECEIVER(LAYER);
    SCENE *scene = current_scene();
    if (!scene) return self.done(nullptr);
    if (!scene->suprop)
        return self.done_if(error_box("No suprop to copy to global", "curr->suprop"));
    send(scene->suprop, "load");
    g_ctl_set_surfaces();
    return self.done();
}
ZL_METHOD(Layer, "suprop-to-global", layer_suprop_to_global, 0);

extern "C" void *layer_suprop_from_global()
{
    ZL_RECEIVER(LAYER);
    SUPROP *suprop = check_suprop(current_scene(), 0);
    if (!suprop) return self.done(nullptr);
    send(suprop, "store");
    show_scene();
    return self.done();
}
ZL_METHOD(Layer, "suprop-from-global", layer_suprop_from_global, 0);

// ---- files

// A binary record says nothing of what is switched on, and holds the material and the mode.
extern "C" void *layer_load_scene_suprop(FILELIST *list)
{
    ZL_RECEIVER(LAYER);
    SCENE *scene = g_open_file_stddev(list) ? current_scene() : nullptr;
    bool is_read = false;
    if (scene) {
        Held held(scene);
        const bool is_new = !scene->suprop;
        SUPROP *suprop = check_suprop(scene, is_new ? SUPROP_MATERIAL | SUPROP_GRID_PATCH : 0);
        is_read = suprop && g_read_suprop_stddev(suprop, list);
        if (!is_read && is_new) refer(scene->suprop, nullptr);
        show_scene();
        send(standard_manager, "set-graphic-redraw", 1);
    }
    g_close_and_remove(as_item(list));
    return self.done_if(is_read);
}
ZL_METHOD(Layer, "load-scene-suprop", layer_load_scene_suprop, 0);

extern "C" void *layer_save_scene_suprop(FILELIST *list)
{
    ZL_RECEIVER(LAYER);
    SUPROP *suprop = list && list->result ? check_suprop(current_scene(), 0) : nullptr;
    const bool is_written = suprop && g_write_suprop_stddev(suprop, list);
    g_close_and_remove(as_item(list));
    return self.done_if(is_written);
}
ZL_METHOD(Layer, "save-scene-suprop", layer_save_scene_suprop, 0);

// ---- the layers behind the buttons

extern "C" void *button_scene_opsh_layer()
{
    ZL_RECEIVER(BUTTON);
    SUPROP *suprop = check_suprop(current_scene(), SUPROP_MATERIAL | SUPROP_POINT_SIZE);
    LAYER *settings = suprop ? new_settings_layer("scene-suprop-special", 5.75) : nullptr;
    if (!settings) return self.done(nullptr);
    send(settings, "set-label", "scene suprop special");
    for (BAR1D *bar : {new_opacity_slider(&suprop->suprop_dev.opacity),
                       new_shininess_slider(&suprop->suprop_dev.shininess),
                       new_point_size_ruler(&suprop->point_size, MENU_MAX_SIZE)}) {
        send(bar, "set-instance", layer);
        send(bar, "set-method", "update-scene-suprop");
        send(settings, "add-inter", bar);
    }
    open_layer(settings, self);
    return self.done();
}
ZL_METHOD(Button, "scene-opsh-layer", button_scene_opsh_layer, 0);

extern "C" void *button_scene_em_layer()
{
    return open_color_layer(fields[emission]);
}
ZL_METHOD(Button, "scene-em-layer", button_scene_em_layer, 0);

extern "C" void *button_scene_am_layer()
{
    return open_color_layer(fields[ambient]);
}
ZL_METHOD(Button, "scene-am-layer", button_scene_am_layer, 0);

extern "C" void *button_scene_df_layer()
{
    return open_color_layer(fields[diffuse]);
}
ZL_METHOD(Button, "scene-df-layer", button_scene_df_layer, 0);

extern "C" void *button_scene_sp_layer()
{
    return open_color_layer(fields[specular]);
}
ZL_METHOD(Button, "scene-sp-layer", button_scene_sp_layer, 0);

extern "C" void *button_scene_lc_layer()
{
    return open_color_layer(fields[line]);
}
ZL_METHOD(Button, "scene-lc-layer", button_scene_lc_layer, 0);

extern "C" void *button_scene_tc_layer()
{
    return open_color_layer(fields[text]);
}
ZL_METHOD(Button, "scene-tc-layer", button_scene_tc_layer, 0);

extern "C" void *button_scene_pc_layer()
{
    return open_color_layer(fields[point]);
}
ZL_METHOD(Button, "scene-pc-layer", button_scene_pc_layer, 0);
