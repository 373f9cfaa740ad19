// Item, the base class of everything that occupies a rectangle of the control window: what an item
// asks for, what its group grants, its colours, its help text and its path. How items are drawn
// stands in refresh.cc.
#include "zolpa/manager/item.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/help_text.hh"
#include "manager/items/item_colors.hh"
#include "manager/items/layout.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "zolpa/math.h"

using namespace zl;

/// Whatever occupies a rectangle of the control window. Items ask for a size and a place, and their
/// group grants them. They never draw by themselves: they ask for it with "set-refresh". Most are
/// made with `new_item`.
ZL_CLASS(Item, Root, ITEM);

namespace
{

bool is_size(double size)
{
    return size > 0 || size == MENU_MAX_SIZE;
}

bool is_place(double coordinate)
{
    return coordinate != -1 && coordinate != MENU_AUTO_POSITION;
}

// Items that are marked already don't tell their group again. A group may be marked while its
// members are not.
void mark(ITEM *item)
{
    if (item->refresh != 1 || g_has_superclass(item, Group)) send(item, "set-refresh", 1);
}

void set_index(ITEM *item, int &index, int value)
{
    g_item_free_color(&item->color);
    if (index != value) send(item, "set-refresh", 1);
    index = value;
}

} // namespace

// ---- made and freed

extern "C" void *item_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    ITEM *item = send(self, "^new-instance", name);
    if (!item) return self.fail("Can't create new instance for item");
    for (double *size : {item->pref_size, item->constr_size}) size[0] = size[1] = -1;
    for (double *place : {item->pref_pos, item->constr_pos})
        place[0] = place[1] = MENU_AUTO_POSITION;
    item->refresh = 1;
    item->color_index = BACKGROUND_COLOR;
    item->textcolor_index = TEXT_COLOR;
    send(item, "set-fill-mode", mfNorthWest);
    send(item, "set-pref-size", 1.0, 1.0);
    return self.done(item);
}
ZL_METHOD(Item, "new-instance", item_new_instance, 0);

/// Returns an item as `new_item` begins with it: with its defaults, and without a variable.
extern "C" void *item_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", name));
}
ZL_METHOD(Item, "new-item", item_new_item, 0);

extern "C" void *item_free()
{
    ZL_RECEIVER(ITEM);
    forget_member(self);
    forget_colors_of(self);
    for (char *text : {self->add_action, self->remove_action, self->help_text}) g_strfree(text);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Item, "free", item_free, 0);

// ---- size and position

/// The size that the item asks for, in control units; MENU_MAX_SIZE for as much as there is. A
/// group lays out its members by it with the next "calc-inter".
extern "C" void *item_set_pref_size(double width, double height)
{
    ZL_RECEIVER(ITEM);
    if (!is_size(width) || !is_size(height)) return self.done();
    self->pref_size[0] = width;
    self->pref_size[1] = height;
    bool relative = self->item_flags & (ITEM_RELATIVE_WIDTH | ITEM_RELATIVE_HEIGHT);
    if (!self->group && !relative) send(self, "set-constr-size", width, height);
    return self.done();
}
ZL_METHOD(Item, "set-pref-size", item_set_pref_size, 0);

/// The size that the item really gets. Returns NULL when it cannot be as small. Groups send this.
extern "C" void *item_set_constr_size(double width, double height)
{
    ZL_RECEIVER(ITEM);
    if (!(width > 0 && height > 0)) return self.done(nullptr);
    self->constr_size[0] = width;
    self->constr_size[1] = height;
    mark(self);
    return self.done();
}
ZL_METHOD(Item, "set-constr-size", item_set_constr_size, 0);

/// Where in its group the item wants to be: x is its left edge and y its lower one.
/// MENU_AUTO_POSITION leaves it to the group.
extern "C" void *item_set_pref_pos(double x, double y)
{
    ZL_RECEIVER(ITEM);
    self->pref_pos[0] = x;
    self->pref_pos[1] = y;
    return self.done();
}
ZL_METHOD(Item, "set-pref-pos", item_set_pref_pos, 0);

/// The position that the item really gets. Groups send this.
extern "C" void *item_set_constr_pos(double x, double y)
{
    ZL_RECEIVER(ITEM);
    bool moved = self->constr_pos[0] != x || self->constr_pos[1] != y;
    if (moved && is_place(x) && is_place(y)) mark(self);
    self->constr_pos[0] = x;
    self->constr_pos[1] = y;
    return self.done();
}
ZL_METHOD(Item, "set-constr-pos", item_set_constr_pos, 0);

/// Where the item goes when it has no preferred position: mfNorthWest, say, takes the topmost free
/// place, and of several the one farthest left.
extern "C" void *item_set_fill_mode(int mode)
{
    ZL_RECEIVER(ITEM);
    if (self->fill_mode != mode) mark(self);
    self->fill_mode = mode;
    return self.done();
}
ZL_METHOD(Item, "set-fill-mode", item_set_fill_mode, 0);

/// Whether the preferred width and height are fractions of the group's.
extern "C" void *item_set_rel_size_mode(int width, int height)
{
    ZL_RECEIVER(ITEM);
    self->item_flags &= ~(ITEM_RELATIVE_WIDTH | ITEM_RELATIVE_HEIGHT);
    if (width) self->item_flags |= ITEM_RELATIVE_WIDTH;
    if (height) self->item_flags |= ITEM_RELATIVE_HEIGHT;
    return self.done();
}
ZL_METHOD(Item, "set-rel-size-mode", item_set_rel_size_mode, 0);

/// Stores 1 for each preferred size that is a fraction, and 0 for the others.
extern "C" void *item_get_rel_size_mode(int *width, int *height)
{
    ZL_RECEIVER(ITEM);
    if (!width || !height) return self.fail("item_get_rel_size_mode: NULL arg");
    *width = (self->item_flags & ITEM_RELATIVE_WIDTH) != 0;
    *height = (self->item_flags & ITEM_RELATIVE_HEIGHT) != 0;
    return self.done();
}
ZL_METHOD(Item, "get-rel-size-mode", item_get_rel_size_mode, 0);

// ---- colours

/// Gives the item a colour of its own: red, green and blue from 0 to 1.
extern "C" void *item_set_color(VEC3 *rgb)
{
    ZL_RECEIVER(ITEM);
    if (!rgb) return self.fail("item_set_color: NULL color");
    if (self->color_index == RGB_COLOR && g_vec3_dist(self->color, *rgb) <= 0.00001)
        return self.done();
    self->color_index = RGB_COLOR;
    std::copy_n(*rgb, 3, self->color);
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Item, "set-color", item_set_color, 0);

/// Gives the item a colour of the control device, such as RED_COLOR.
extern "C" void *item_set_color_index(int index)
{
    ZL_RECEIVER(ITEM);
    set_index(self, self->color_index, index);
    return self.done();
}
ZL_METHOD(Item, "set-color-index", item_set_color_index, 0);

/// The colour of the text, such as TEXT_COLOR.
extern "C" void *item_set_textcolor_index(int index)
{
    ZL_RECEIVER(ITEM);
    set_index(self, self->textcolor_index, index);
    return self.done();
}
ZL_METHOD(Item, "set-textcolor-index", item_set_textcolor_index, 0);

// ---- other properties

/// Methods without arguments that the item is sent when it appears in the window with its group,
/// and when it leaves it. NULL for none.
extern "C" void *item_set_add_action(const char *add_method, const char *remove_method)
{
    ZL_RECEIVER(ITEM);
    store_method(self->add_action, add_method);
    store_method(self->remove_action, remove_method);
    return self.done();
}
ZL_METHOD(Item, "set-add-action", item_set_add_action, 0);

/// The item is seen and usable only for users of this level or a higher one: 1 for experts.
extern "C" void *item_set_user_level(int level)
{
    ZL_RECEIVER(ITEM);
    if (self->user_level == level) return self.done();
    self->user_level = level;
    send(self, "update");
    mark(self);
    return self.done();
}
ZL_METHOD(Item, "set-user-level", item_set_user_level, 0);

/// The item shows what its variable holds now. To be sent when the program itself has changed it.
extern "C" void *item_update()
{
    ZL_RECEIVER(ITEM);
    mark(self);
    return self.done();
}
ZL_METHOD(Item, "update", item_update, 0);

// ---- where the item is

/// Returns NULL when the item is in no layer of the window.
extern "C" void *item_is_visible()
{
    ZL_RECEIVER(ITEM);
    LAYER *layer = layer_around(self);
    return self.done(layer ? send(layer, "is-visible") : nullptr);
}
ZL_METHOD(Item, "is-visible", item_is_visible, 0);

/// Returns the group that the item is in, or NULL.
extern "C" void *item_get_group()
{
    ZL_RECEIVER(ITEM);
    return self.done(self->group);
}
ZL_METHOD(Item, "get-group", item_get_group, 0);

/// Returns the manager in whose window the item is, or NULL.
extern "C" void *item_get_manager()
{
    ZL_RECEIVER(ITEM);
    return self.done(self->group ? send(self->group, "get-manager") : nullptr);
}
ZL_METHOD(Item, "get-manager", item_get_manager, 0);

/// Returns the path of the item, such as "/main/top-row/exit". The text belongs to the caller.
extern "C" void *item_get_item_path()
{
    ZL_RECEIVER(ITEM);
    char *path = self->group ? send(self->group, "get-item-path") : nullptr;
    return self.done(g_strcat(g_strcat(path, "/"), self->name));
}
ZL_METHOD(Item, "get-item-path", item_get_item_path, 0);

/// Prints the path of the item.
extern "C" void *item_print_item_path_send()
{
    ZL_RECEIVER(ITEM);
    char *path = send(self, "get-item-path");
    if (!g_strempty(path)) printf("Item path is: %s\n", path);
    g_strfree(path);
    return self.done();
}
ZL_METHOD(Item, "print-item-path-send", item_print_item_path_send, 0);

/// Returns the item that a path leads to from here, or NULL. The path begins with the name of the
/// receiver.
extern "C" void *item_path_to_item(const char *path)
{
    ZL_RECEIVER(ITEM);
    bool found = !g_strempty(path) && strcmp(path, self->name) == 0;
    return self.done_if(found);
}
ZL_METHOD(Item, "path-to-item", item_path_to_item, 0);

// ---- help and copied text

/// What the user reads when he asks for help over the item; "**none**" shows nothing. The text is
/// copied.
extern "C" void *item_set_help_text(const char *text)
{
    ZL_RECEIVER(ITEM);
    char *copy = new_optional_text(text);
    g_strfree(self->help_text);
    self->help_text = copy;
    return self.done();
}
ZL_METHOD(Item, "set-help-text", item_set_help_text, 0);

/// Shows the help text of the item, or else that of its group.
extern "C" void *item_show_help_text()
{
    ZL_RECEIVER(ITEM);
    if (self->help_text)
        return self.done(send(self, "display-help-text", self->name, self->help_text));
    if (self->group) return self.done(send(self->group, "show-help-text"));
    send(self, "display-help-text", self->name, nullptr);
    return self.done(nullptr);
}
ZL_METHOD(Item, "show-help-text", item_show_help_text, 0);

/// "show-help-text", for hot keys and buttons.
extern "C" void *item_show_help_text_send()
{
    ZL_RECEIVER(ITEM);
    send(self, "show-help-text");
    return self.done();
}
ZL_METHOD(Item, "show-help-text-send", item_show_help_text_send, 0);

/// Shows a text as help. NULL says that there is none.
extern "C" void *item_display_help_text(const char *title, const char *text)
{
    ZL_RECEIVER(ITEM);
    if (!text) {
        g_infobox("Help", no_help_text);
        return self.done();
    }
    if (strcmp(text, "**none**") == 0) return self.done(nullptr);
    g_infobox(help_caption(title).c_str(), text);
    return self.done();
}
ZL_METHOD(Item, "display-help-text", item_display_help_text, 0);

/// Offers a text to other programs, which paste it with the middle mouse button.
extern "C" void *item_copy_text(const char *text)
{
    ZL_RECEIVER(ITEM);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.fail("cannot get standard control device");
    device->copy_string(text);
    return self.done();
}
ZL_METHOD(Item, "copy-text", item_copy_text, 0);

/// Offers the item's text to other programs.
extern "C" void *item_copy_text_send()
{
    ZL_RECEIVER(ITEM);
    send(self, "copy-text", self->name);
    return self.done();
}
ZL_METHOD(Item, "copy-text-send", item_copy_text_send, 0);
