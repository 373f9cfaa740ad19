// XList, a panel to choose from a list: the entries with a scroll bar, a line that shows the choice
// and takes a typed one, and the buttons "Ok" and "cancel". How the user comes to his choice stands
// in xlist_choice.cc.
#include <algorithm>
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "manager/items/members.hh"
#include "widgets/lists/pure_list.hh"
#include "zolpa/widgets/input.h"

using namespace zl;

/// A panel to choose from a list: the entries with a scroll bar, a line that shows the choice and
/// takes a typed one, and the buttons "Ok" and "cancel". A second click on an entry confirms it,
/// too.
ZL_CLASS(XList, Group, XLIST);

namespace
{

// ---- members

void list_freed(INSTANCE *, void *data)
{
    auto *self = static_cast<XLIST *>(data);
    self->list = nullptr;
    if (self->scroll) send(self->scroll, "set-variable", nullptr); // it was bound to the list
}

template <class Member>
void add(void *group, Member *member, double width, double height, int fill_mode)
{
    send(member, "set-pref-size", width, height);
    send(member, "set-fill-mode", fill_mode);
    send(group, "add-inter", member);
}

// A row of the panel, as wide as a part of it.
template <class Member> void add_row(XLIST *self, Member *member, double share, int fill_mode)
{
    send(member, "set-rel-size-mode", 1, 0);
    add(self, member, share, 1, fill_mode);
}

bool add_text_field(XLIST *self)
{
    INPUT *field = send(Input, "new-instance", self->choice, "name", dfString,
                        static_cast<int>(sizeof self->choice));
    if (!field) return false;
    send(field, "set-instance", self);
    send(field, "set-method", "chose-ready");
    send(field, "set-tab-action", "complete-from-instance");
    send(self->list, "add-side-effect", field);
    add_row(self, field, 1, mfNorthWest);
    return true;
}

bool add_button(XLIST *self, const char *method, const char *label, int fill_mode)
{
    BUTTON *button = send(Button, "new-instance", method, self, label);
    if (button) add_row(self, button, 0.5, fill_mode);
    return button;
}

bool add_members(XLIST *self)
{
    self->list = send(PureList, "new-instance", "chose-changed", self, self->name);
    if (!self->list) return false;
    when_freed(self->list, list_freed, self);
    watch(self->scroll, send(Scrollbar, "new-instance", &self->list->start, "scroll", dfInt));
    GROUP *group = send(Group, "new-instance", "list");
    if (!self->scroll || !group) return false;
    send(self->list, "add-side-effect", self->scroll);
    send(self->scroll, "add-side-effect", self->list);

    if (!add_text_field(self) || !add_button(self, "call-chose-ready", "Ok", mfSouthEast) ||
        !add_button(self, "chose-cancel", "cancel", mfSouthWest))
        return false;
    add(self, group, MENU_MAX_SIZE, MENU_MAX_SIZE, mfNorthWest);
    add(group, self->scroll, 1, MENU_MAX_SIZE, mfEastNorth);
    add(group, self->list, MENU_MAX_SIZE, MENU_MAX_SIZE, mfNorthWest);
    return true;
}

// The scroll bar measures rows.
void fit_scroll_bar(XLIST *self)
{
    if (!self->list || !self->scroll) return;
    int columns = 1, rows = 1;
    send(self->list, "recalc-visible", nullptr, &columns, &rows);
    int all_rows = (self->list->count + columns - 1) / columns;
    send(self->scroll, "set-bar-size", double(rows));
    send(self->scroll, "set-total-size", double(std::max(all_rows, 1)));
}

void forget_choice(XLIST *self)
{
    self->result = nullptr;
    self->result_key = 0;
}

void keep_chosen_visible(PURELIST *list)
{
    if (!list || list->chosen < 0) return;
    int columns = 1, rows = 1;
    send(list, "recalc-visible", nullptr, &columns, &rows);
    int row = list->chosen / columns;
    list->start = std::min(row, std::max(list->start, row - rows + 1));
}

} // namespace

// ---- made and freed

/// Makes a panel to choose from a list. When the user has confirmed or cancelled his choice, the
/// target is sent the method with the panel: `result` is the chosen text, or NULL, and `result_key`
/// its key.
extern "C" void *xlist_new_instance(const char *method, INSTANCE *target, const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    XLIST *list = send(self, "^new-instance", name);
    if (!list) return self.fail("xlist_new_instance: out of memory");
    send(list, "set-method", method);
    send(list, "set-instance", target);
    send(list, "set-redraw-flag", 0);
    if (!add_members(list)) {
        send(list, "delete");
        return self.fail("fail: out of memory");
    }
    send(list, "set-pref-size", 10.0, 8.0);
    return self.done(list);
}
ZL_METHOD(XList, "new-instance", xlist_new_instance, 0);

extern "C" void *xlist_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, nullptr, name));
}
ZL_METHOD(XList, "new-item", xlist_new_item, 0);

// The client may end the panel when the user confirms his choice, while a member still acts: it
// must not look at what was a part of the panel.
extern "C" void *xlist_free()
{
    ZL_RECEIVER(XLIST);
    XLIST *list = self;
    for (ITEM *member : members(as_group(list)))
        if (g_has_superclass(member, Input)) send(member, "set-variable", nullptr);
    if (list->scroll) send(list->scroll, "set-variable", nullptr);
    watch(list->scroll, nullptr);
    forget(list->list, list_freed, list);
    list->list = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(XList, "free", xlist_free, 0);

void g_xlist_connect_button(XLIST *list, BUTTON *button, const char *method)
{
    LAYER *layer = send(Layer, "new-instance", list->name);
    if (!layer) return;
    send(layer, "set-pref-size", 12.0, 11.25);
    send(list, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    send(list, "set-add-action", "activate-input", "send-remove-inter-action");
    send(layer, "add-inter", list);
    send(button, "set-instance", list);
    send(button, "set-method", method ? method : g_strip_method(list->method));
    send(button, "set-action", "pop-items-layer");
    send(button, "set-add-action", "add-layers", "remove-layers");
}

// ---- entries

/// Adds a copy of a text with a key, by which the client recognises it.
extern "C" void *xlist_add_key_to_list(const char *string, int key)
{
    ZL_RECEIVER(XLIST);
    if (!self->list) return self.fail("xlist_add_key_to_list: no list");
    send(self->list, "add-to-list", string, key, self->sorting_mode, nullptr, nullptr);
    fit_scroll_bar(self);
    return self.done();
}
ZL_METHOD(XList, "add-key-to-list", xlist_add_key_to_list, 0);

/// Adds a copy of a text, with the key 0.
extern "C" void *xlist_add_to_list(const char *string)
{
    ZL_RECEIVER(XLIST);
    return self.done(send(self, "add-key-to-list", string, 0));
}
ZL_METHOD(XList, "add-to-list", xlist_add_to_list, 0);

/// Removes the first entry with this text.
extern "C" void *xlist_remove_from_list(const char *string)
{
    ZL_RECEIVER(XLIST);
    if (!self->list || !string) return self.fail("xlist_remove_from_list: no list or no text");
    if (strcmp(string, self->choice) == 0) forget_choice(self);
    send(self->list, "remove-from-list", string, nullptr, nullptr);
    fit_scroll_bar(self);
    return self.done();
}
ZL_METHOD(XList, "remove-from-list", xlist_remove_from_list, 0);

/// Removes the first entry with this key.
extern "C" void *xlist_remove_key_from_list(int key)
{
    ZL_RECEIVER(XLIST);
    if (!self->list) return self.fail("xlist_remove_key_from_list: no list");
    auto has_key = [key](const STRING_LIST *entry) { return entry->key == key; };
    if (!remove_first(self->list, has_key))
        return self.fail("xlist_remove_key_from_list: key not in list");
    if (key == self->name_key) forget_choice(self);
    fit_scroll_bar(self);
    return self.done();
}
ZL_METHOD(XList, "remove-key-from-list", xlist_remove_key_from_list, 0);

/// Removes all entries.
extern "C" void *xlist_remove_list()
{
    ZL_RECEIVER(XLIST);
    if (!self->list) return self.fail("xlist_remove_list: no list");
    send(self->list, "remove-list", nullptr, nullptr);
    fit_scroll_bar(self);
    return self.done();
}
ZL_METHOD(XList, "remove-list", xlist_remove_list, 0);

/// Removes all entries and asks for new ones: whoever opened the window of the list fills it,
/// otherwise the list does so itself.
extern "C" void *xlist_refill_list()
{
    ZL_RECEIVER(XLIST);
    XLIST *list = self;
    send(list, "remove-list");
    auto *opener = reinterpret_cast<const INTERACTIVE *>(g_get_creator(as_item(list)));
    if (opener && opener->method && opener->target == as_instance(list))
        send_stored(list, opener->method, opener);
    else if (names_method(list->method))
        send_stored(list, list->method);
    return self.done();
}
ZL_METHOD(XList, "refill-list", xlist_refill_list, 0);

/// The order of entries that are added from now on: LIST_APPEND, LIST_SORTED, LIST_SLASH_FIRST or
/// LIST_PARENTHESIS_FIRST.
extern "C" void *xlist_set_sorting_mode(int mode)
{
    ZL_RECEIVER(XLIST);
    self->sorting_mode = mode;
    return self.done();
}
ZL_METHOD(XList, "set-sorting-mode", xlist_set_sorting_mode, 0);

/// Returns NULL when there are entries.
extern "C" void *xlist_list_is_empty()
{
    ZL_RECEIVER(XLIST);
    return self->list && self->list->count > 0 ? self.done(nullptr) : self.done();
}
ZL_METHOD(XList, "list-is-empty", xlist_list_is_empty, 0);

// ---- layout

extern "C" void *xlist_update()
{
    ZL_RECEIVER(XLIST);
    keep_chosen_visible(self->list);
    return self.done(send(self, "^update"));
}
ZL_METHOD(XList, "update", xlist_update, 0);

extern "C" void *xlist_calc_inter()
{
    ZL_RECEIVER(XLIST);
    send(self, "^calc-inter");
    fit_scroll_bar(self);
    send(self, "update");
    return self.done();
}
ZL_METHOD(XList, "calc-inter", xlist_calc_inter, 0);

/// Removes the members of a class, such as Button or Input, for clients that need only the list.
extern "C" void *xlist_strip(CLASS *isa)
{
    ZL_RECEIVER(XLIST);
    if (!isa) return self.fail("xlist_strip: no class");
    for (ITEM *member : members(as_group(self))) {
        if (!g_has_superclass(member, isa)) continue;
        if (self->list) send(self->list, "remove-side-effect", member);
        send(self, "remove-inter", member);
        send(member, "delete");
    }
    send(self, "calc-inter"); // the list takes their place
    return self.done();
}
ZL_METHOD(XList, "strip", xlist_strip, 0);
