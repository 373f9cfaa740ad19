// The project "texedit": a layer that steps through the table of textures, changes the one on show,
// and displays it in the graphic window.
#include "projects/tools/opengl/texture_editor.hh"

#include <algorithm>
#include <cstdio>
#include <string>

#include "devices/common/device_state.hh"
#include "manager/items/members.hh"
#include "projects/tool_layer.hh"
#include "zolpa/menus/matrix_edit.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::texedit;

CLASS *Texture_Editor;

namespace
{

using Editor = TEXTURE_EDITOR;
enum { props_menu, color_menu, matrix_menu, opts_menu, menu_count };

const char *const display_method = "texture-editor-disp";

LAYER *project_layer;
Editor *displayed; // whose texture and options the display method takes

// The table holds matrices column by column. The texels stay what they are.
void set_texture_matrix(TEXTURE_ENTRY *texture, const MATRIX44 matrix)
{
    MATRIX44 by_columns;
    g_matrix44_transp(matrix, by_columns);
    const int image_outdated = texture->image_outdated;
    g_texture_transform(G_MODE_SET, texture->handle, by_columns[0]);
    texture->image_outdated = image_outdated;
}

// ---- members

GROUP *new_handle_row(Editor *editor)
{
    auto arrow = [editor](const char *name, const char *label, int fill_mode) -> ITEM * {
        return new_item(Button, I_Name, name, I_Label, label, I_DrawMethod, "draw-arrow", I_Size, 1,
                        1, I_FillMode, fill_mode, I_Instance, editor, I_Method, "handle-changed",
                        I_Redraw, 0, I_End);
    };
    ITEM *field =
        new_item(Input, I_Name, "i-handle", I_Var, &editor->handle, dfInt, 24, I_PrintFormat,
                 "handle: %d", I_SizeX, MENU_MAX_SIZE, I_FillMode, mfNorthWest, I_Instance, editor,
                 I_Method, "handle-changed", I_Redraw, 0, I_End);
    return new_item(Group, I_Name, "g-texture-handle", I_SizeX, MENU_MAX_SIZE, I_Pos, 0, 1, I_Item,
                    arrow("b-prev", "<", mfNorthWest), I_Item, arrow("b-next", ">", mfNorthEast),
                    I_Item, field, I_End);
}

struct Box {
    const char *name, *label;
    int bit;
    const char *help = nullptr;
};

// The boxes share the width of the field.
ITEM *new_boxes(Editor *editor, const char *name, int *bits, int mask_mode, const char *method,
                std::initializer_list<Box> boxes)
{
    ITEM *field =
        new_item(CheckField, I_Name, name, I_Var, bits, I_MaskMode, mask_mode, I_RSizeX, 1, I_SizeY,
                 1, I_FillMode, mfNorthWest, I_Instance, editor, I_Method, method, I_End);
    for (const Box &box : boxes)
        send(field, "insert-checkbox",
             new_item(Checkbox, I_Name, box.name, I_Label, box.label, I_RSizeX,
                      1.0 / double(boxes.size()), box.help ? I_HelpText : I_End, box.help, I_End),
             box.bit);
    return field;
}

ITEM *new_command(Editor *editor, const char *name, const char *label, const char *method,
                  double width, int redraw, const char *help)
{
    return new_item(Button, I_Name, name, I_Label, label, I_Instance, editor, I_Method, method,
                    I_SizeX, width, I_FillMode, mfSouthWest, I_Redraw, redraw, I_HelpText, help,
                    I_End);
}

void add_controls(Editor *editor)
{
    ITEM *menus =
        new_boxes(editor, "cf-menu", &editor->menu_choice, CHECK_EXCLUSIVE, "menu-changed",
                  {{"cb-props", "props", 1},
                   {"cb-colors", "color", 2},
                   {"cb-matrix", "matrix", 4},
                   {"cb-opts", "opts", 8}});
    send(menus, "set-redraw-flag", 0);
    ITEM *display = new_boxes(editor, "cf-display", &editor->options, CHECK_INDEPENDENT, "options",
                              {{"cb-display", "display", TEXEDIT_DISPLAY,
                                "Displays the current texture\non the output window."}});
    send(display, "set-rel-size-mode", 0, 0);
    send(display, "set-pref-size", 2.5, 1.0);
    send(display, "set-fill-mode", mfSouthWest);
    ITEM *kill = new_command(editor, "b-kill", "Kill!", "kill", 2, 1,
                             "Remove the texture from the device completely.\n"
                             "WARNING! This is a descructive operation and\ncannot be undone!");
    send(kill, "set-color-index", RED_COLOR);
    send(kill, "set-textcolor-index", YELLOW_COLOR);
    for (ITEM *item : {as_item(new_handle_row(editor)), menus,
                       new_command(editor, "b-refresh", "refresh", "handle-changed", 2.5, 0,
                                   "Updates the displayed information."),
                       new_command(editor, "b-outdate", "outdate", "outdate-textures", 2.5, 1,
                                   "Force the texture driver to reload\nall textures."),
                       new_command(editor, "b-dump", "dump", "dump-texture-data", 2, 0,
                                   "Dump texture data to file\ntexdump.asc."),
                       display, kill})
        send(editor, "add-inter", item);
}

void add_color(Editor *editor, int menu, const std::string &kind, double *color)
{
    send(editor->menus[menu], "add-inter",
         new_item(ColorAlpha_Sel, I_Name, ("cs-" + kind + "-color").c_str(), I_Label,
                  (kind + " color").c_str(), I_Var, color, I_RSizeX, 1, I_FillMode, mfNorthWest,
                  I_Border, bfBorder, I_Instance, editor, I_Method,
                  (kind + "-color-changed").c_str(), I_End));
}

void add_menus(Editor *editor, CONTROLDEVICE *device)
{
    for (int i = 0; i < menu_count; i++)
        watch(editor->menus[i],
              new_item(Group, I_Name, ("menu_" + std::to_string(i)).c_str(), I_Size, MENU_MAX_SIZE,
                       MENU_MAX_SIZE, I_FillMode, mfNorthWest, I_End));
    add_properties(editor->menus[props_menu], editor, device);
    add_color(editor, color_menu, "border", editor->border_color);
    add_color(editor, color_menu, "env", editor->env_color);

    ITEM *matrix = send(Matrix_Edit, "new-instance", "texture matrix", &editor->texture_matrix, 0);
    send(matrix, "set-rel-size-mode", 1, 1);
    send(matrix, "set-pref-size", 1.0, 1.0);
    send(matrix, "set-instance", editor);
    send(matrix, "set-method", "matrix-changed");
    send(editor->menus[matrix_menu], "add-inter", matrix);

    add_color(editor, opts_menu, "patch", editor->patch_color);
    send(editor->menus[opts_menu], "add-inter",
         new_boxes(editor, "cf-flags", &editor->options, CHECK_INDEPENDENT, "flags-changed",
                   {{"cb-light", "light", TEXEDIT_LIGHT,
                     "Turn light on or off when displaying\nthe texture on the output window."},
                    {"cb-matrix", "matrix", TEXEDIT_MATRIX,
                     "Use default texture matrix (on) or\noverride it (off) when displaying the\n"
                     "texture."},
                    {"cb-aspect", "aspect", TEXEDIT_ASPECT,
                     "Use texture aspect (on) or display\nthe texture as a square (off)."}}));
}

void *change_color(int attribute, VEC4 Editor::*color)
{
    ZL_RECEIVER(Editor);
    GRAPHICDEVICE *device = texture_of(self->handle) ? graphic_device() : nullptr;
    if (device) device->texture_attribute(G_MODE_SET, attribute, self->handle, (*self).*color);
    return self.done();
}

// ---- the display

// A rectangle in the middle of the window, as large as its shape allows.
void draw_rectangle(GRAPHICDEVICE *dev, const Editor *editor, const TEXTURE_ENTRY *texture)
{
    double x = 1, y = 1;
    if (texture && texture->dimension == 2 && editor->options & TEXEDIT_ASPECT) {
        x = std::min(1.0, double(texture->width) / texture->height);
        y = std::min(1.0, double(texture->height) / texture->width);
    }
    const VEC3 corners[] = {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}}, normal = {0, 0, 1};
    const VEC4 coordinates[] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
    if (dev->grid_patch == G_GRID) {
        dev->move(corners[3]);
        for (const VEC3 &corner : corners) dev->draw(corner);
        return;
    }
    const bool is_textured = dev->grid_patch == G_TEXTURE;
    if (is_textured && !(texture && dev->begin_texture(editor->handle))) {
        fprintf(stderr, "could not access texture %d\n", editor->handle);
        if (texture) dev->end_texture();
        return;
    }
    dev->begin_patch4();
    if (editor->options & TEXEDIT_LIGHT)
        dev->patch_normal(normal);
    else
        dev->patch_color4(editor->patch_color);
    for (int i = 0; i < 4; i++) {
        if (is_textured) dev->texture_coord(coordinates[i]);
        dev->patch_vertex(corners[i]);
    }
    dev->end_patch();
    if (is_textured) dev->end_texture();
}

} // namespace

/// Displays the texture that the texture editor shows, in place of the receiver.
extern "C" void *root_texture_editor_disp()
{
    ZL_RECEIVER(INSTANCE);
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev || !displayed) return self.done(nullptr);
    SavedAttribute lit(dev, G_LIGHT_MODEL, displayed->options & TEXEDIT_LIGHT ? 1 : 0);
    SavedMatrix model(dev, G_MATRIX_MODEL), view(dev, G_MATRIX_VIEW),
        projection(dev, G_MATRIX_PROJECTION);
    TEXTURE_ENTRY *texture = texture_of(displayed->handle);
    const bool is_plain = texture && !(displayed->options & TEXEDIT_MATRIX);
    MATRIX44 own;
    if (is_plain) {
        g_matrix44_transp(texture->texture_matrix, own);
        set_texture_matrix(texture, ident_matrix44);
    }
    draw_rectangle(dev, displayed, texture);
    if (is_plain) set_texture_matrix(texture, own);
    return self.done();
}
ZL_PROJECT_METHOD("texedit", Root, "texture-editor-disp", root_texture_editor_disp, METHOD_UPDATES);

// ---- made and freed

extern "C" void *texture_editor_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.fail("texture_editor_new_instance: no control device");
    Editor *editor = send(self, "^new-instance", name);
    if (!editor) return self.done(nullptr);
    editor->options = TEXEDIT_MATRIX;
    editor->handle = editor->last_handle = editor->shown_menu = -1;
    editor->menu_choice = 1;
    std::fill_n(editor->patch_color, 4, 1.0);
    g_matrix44_set_identity(editor->texture_matrix);
    send(editor, "set-pref-size", 12.0, 18.25);
    send(editor, "set-name", "g-texture-editor");
    send(editor, "set-label", "Texture editor");
    send(editor, "set-help-text", "Please click on an item to get context sensitive help.");
    add_controls(editor);
    add_menus(editor, device);
    send(editor, "set-object", g_texture_next_handle(-1));
    send(editor, "menu-changed");
    return self.done(editor);
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "new-instance", texture_editor_new_instance, 0);

extern "C" void *texture_editor_free()
{
    ZL_RECEIVER(Editor);
    if (self->options & TEXEDIT_DISPLAY && standard_manager) {
        send(standard_manager, "set-display-method", "display");
        send(standard_manager, "set-graphic-redraw", 1);
    }
    for (GROUP *&place : self->menus) {
        GROUP *menu = place;
        watch(place, nullptr);
        if (menu && !menu->group) send(menu, "delete");
    }
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "free", texture_editor_free, 0);

// ---- which texture

/// Shows the texture with this handle, or none when there is no such texture.
extern "C" void *texture_editor_set_object(int handle)
{
    ZL_RECEIVER(Editor);
    const TEXTURE_ENTRY *texture = texture_of(handle);
    self->handle = self->last_handle = texture ? handle : -1;
    watch(displayed, self);
    if (self->menus[props_menu]) show_properties(self->menus[props_menu], texture);
    if (texture) {
        std::copy_n(texture->border_color, 4, self->border_color);
        std::copy_n(texture->env_color, 4, self->env_color);
        g_matrix44_transp(texture->texture_matrix, self->texture_matrix);
    }
    for (GROUP *menu : self->menus)
        if (menu && !menu->group) send(menu, "update");
    return self.done(send(self, "update"));
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "set-object", texture_editor_set_object, 0);

extern "C" void *texture_editor_handle_changed(ITEM *item)
{
    ZL_RECEIVER(Editor);
    const std::string name = item ? item->name : "";
    int handle = self->handle;
    if (name == "b-prev") handle = g_texture_prev_handle(std::max(handle, 0));
    if (name == "b-next") handle = g_texture_next_handle(std::max(handle, 0));
    return self.done(send(self, "set-object", texture_of(handle) ? handle : self->last_handle));
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "handle-changed", texture_editor_handle_changed, 0);

/// Removes the texture on show from the device, and shows the next one.
extern "C" void *texture_editor_kill()
{
    ZL_RECEIVER(Editor);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    if (texture_of(self->handle)) device->remove_texture(self->handle);
    const int next = g_texture_next_handle(self->handle);
    return self.done(
        send(self, "set-object", next >= 0 ? next : g_texture_prev_handle(self->handle)));
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "kill", texture_editor_kill, 0);

// ---- what is shown

// When the user switches the box of the shown menu off, that menu stays.
extern "C" void *texture_editor_menu_changed()
{
    ZL_RECEIVER(Editor);
    int index = self->menu_choice ? 0 : std::max(self->shown_menu, 0);
    while (index < menu_count - 1 && 1 << index < self->menu_choice) index++;
    self->menu_choice = 1 << index;
    for (GROUP *menu : self->menus)
        if (menu && menu->group) send(self, "remove-inter", menu);
    if (self->menus[index]) send(self, "add-inter", self->menus[index]);
    self->shown_menu = index;
    return self.done();
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "menu-changed", texture_editor_menu_changed, 0);

// While the texture is displayed, a step to another one draws the picture again.
extern "C" void *texture_editor_options()
{
    ZL_RECEIVER(Editor);
    if (!standard_manager) return self.fail("texture_editor_options: no manager");
    const bool displays = self->options & TEXEDIT_DISPLAY;
    send(standard_manager, "set-display-method", displays ? display_method : "display");
    if (GROUP *row = send(self, "get-entry-by-name", "g-texture-handle", 0))
        for (ITEM *member : members(row)) send(member, "set-redraw-flag", int(displays));
    return self.done();
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "options", texture_editor_options, 0);

extern "C" void *texture_editor_flags_changed()
{
    ZL_RECEIVER(Editor);
    watch(displayed, self);
    return self.done();
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "flags-changed", texture_editor_flags_changed, 0);

extern "C" void *texture_editor_patch_color_changed()
{
    return texture_editor_flags_changed();
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "patch-color-changed",
                  texture_editor_patch_color_changed, 0);

// ---- changes to the texture

extern "C" void *texture_editor_handle_cycle_buttons(int value, ITEM *item)
{
    ZL_RECEIVER(Editor);
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    if (!device) return self.fail("?NO GRDEV ERROR");
    const int attribute = item ? attribute_of_button(item->name) : -1;
    if (attribute >= 0 && value != -1 && texture_of(self->handle))
        g_texture_set_attribute(device, attribute, self->handle, value);
    return self.done();
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "handle-cycle-buttons",
                  texture_editor_handle_cycle_buttons, 0);

extern "C" void *texture_editor_matrix_changed()
{
    ZL_RECEIVER(Editor);
    TEXTURE_ENTRY *texture = texture_of(self->handle);
    if (!texture) return self.done();
    for (const VEC4 &row : self->texture_matrix)
        printf("( %5.2g %5.2g %5.2g %5.2g)\n", row[0], row[1], row[2], row[3]);
    printf("\n");
    set_texture_matrix(texture, self->texture_matrix);
    return self.done();
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "matrix-changed", texture_editor_matrix_changed, 0);

extern "C" void *texture_editor_border_color_changed()
{
    return change_color(G_TEXTURE_BORDER_COLOR, &Editor::border_color);
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "border-color-changed",
                  texture_editor_border_color_changed, 0);

extern "C" void *texture_editor_env_color_changed()
{
    return change_color(G_TEXTURE_ENV_COLOR, &Editor::env_color);
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "env-color-changed", texture_editor_env_color_changed,
                  0);

/// The device sends its textures anew when they are drawn next.
extern "C" void *texture_editor_outdate_textures()
{
    ZL_RECEIVER(Editor);
    g_texture_current_handle = -1;
    return self.done();
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "outdate-textures", texture_editor_outdate_textures,
                  0);

/// Writes the texture on show to the file texdump.asc, as an array in C.
extern "C" void *texture_editor_dump_texture_data()
{
    ZL_RECEIVER(Editor);
    return self.done_if(dump_texture(self->handle));
}
ZL_PROJECT_METHOD("texedit", Texture_Editor, "dump-texture-data", texture_editor_dump_texture_data,
                  0);

// ---- the project

extern "C" void *project_texedit_init(int)
{
    ZL_RECEIVER(PROJECT);
    return self.done_if(open_tool_layer(project_layer, Texture_Editor, "texture-editor"));
}

extern "C" void *project_texedit_exit()
{
    ZL_RECEIVER(PROJECT);
    close_tool_layer(project_layer);
    return self.done();
}

// The project brings no object, and does not care which one is on show.
extern "C" void *project_texedit_add()
{
    Self<PROJECT> self(on_instance);
    return self ? self.done() : self.refuse();
}

extern "C" void *project_texedit_updateuif(INSTANCE *)
{
    return project_texedit_add();
}

ZL_PROJECT("texedit", project_texedit_setup, offered)
{
    /// A layer that steps through the textures of the graphic device, changes the one on show, and
    /// displays it in the graphic window.
    project.new_class(Layer, Texture_Editor, "Texture-Editor", sizeof(TEXTURE_EDITOR));
    project.on_init("texedit-init", project_texedit_init);
    project.on_exit("texedit-exit", project_texedit_exit);
    project.on_add("texedit-add", project_texedit_add);
    project.on_update("texedit-updateuif", project_texedit_updateuif);
    project.version(1, 0, "Aug 19, 1998");
}
