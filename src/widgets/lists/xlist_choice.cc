// How the user of a choice list comes to his choice: by a click, by typing, or by completing what
// he has typed. A second click, "Ok" or RETURN confirms it, and the client is told.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "widgets/text/input.hh"
#include "zolpa/widgets/lists.h"

using namespace zl;

namespace
{

STRING_LIST *chosen_entry(const XLIST *self)
{
    return self->list ? send(self->list, "get-list-element", self->list->chosen) : nullptr;
}

void copy_text(char *buffer, size_t size, const char *text, size_t length)
{
    length = std::min(length, size - 1);
    memcpy(buffer, text, length);
    buffer[length] = '\0';
}

void set_choice(XLIST *self, const char *text, int key)
{
    copy_text(self->choice, sizeof self->choice, text, strlen(text));
    self->name_key = key;
}

// The line with the choice, unless the client has taken it out.
ITEM *text_field(XLIST *self)
{
    for (ITEM *member : members(as_group(self)))
        if (g_has_superclass(member, Input) && strcmp(member->name, "name") == 0) return member;
    return nullptr;
}

// As much of an entry as a choice can hold.
bool is_chosen(const XLIST *self, const STRING_LIST *entry)
{
    return strncmp(entry->string, self->choice, sizeof self->choice - 1) == 0;
}

void tell_client(XLIST *self)
{
    Held held(self);
    if (!names_method(self->method)) return;
    if (self->target)
        send_stored(self->target, self->method, self);
    else
        send_stored(self, self->method);
}

} // namespace

// ---- clicks

extern "C" void *xlist_chose_changed(PURELIST *)
{
    ZL_RECEIVER(XLIST);
    const STRING_LIST *entry = chosen_entry(self);
    bool again = entry && is_chosen(self, entry) && entry->key == self->name_key;
    set_choice(self, entry ? entry->string : "", entry ? entry->key : 0);
    // It takes the place of what the user was typing.
    if (ITEM *field = text_field(self)) send(field, "set-variable", self->choice);
    if (again) send(self, "chose-ready");
    return self.done();
}
ZL_METHOD(XList, "chose-changed", xlist_chose_changed, 0);

/// Confirms the choice, as "Ok" does.
extern "C" void *xlist_chose_ready()
{
    ZL_RECEIVER(XLIST);
    const STRING_LIST *entry = chosen_entry(self); // others may have the same text
    if (!entry || !is_chosen(self, entry)) entry = send(self, "focus-element", self->choice);
    self->name_key = entry ? entry->key : 0;
    self->result = self->choice[0] ? self->choice : nullptr;
    self->result_key = self->result ? self->name_key : 0;
    tell_client(self);
    return self.done();
}
ZL_METHOD(XList, "chose-ready", xlist_chose_ready, 0);

// The user may still be typing.
extern "C" void *xlist_call_chose_ready()
{
    ZL_RECEIVER(XLIST);
    XLIST *list = self;
    Held held(list);
    ITEM *typing = standard_manager ? standard_manager->key_active : nullptr;
    if (typing && g_has_superclass(typing, Input) && is_member(as_group(list), typing)) {
        send_stored(typing, reinterpret_cast<INPUT *>(typing)->eval);
        send(typing, "cancel-action"); // gives the keyboard back; the choice stays
    }
    send(list, "chose-ready");
    return self.done();
}
ZL_METHOD(XList, "call-chose-ready", xlist_call_chose_ready, 0);

/// Ends the choice without a result, as "cancel" does.
extern "C" void *xlist_chose_cancel()
{
    ZL_RECEIVER(XLIST);
    self->result = nullptr;
    self->result_key = 0;
    tell_client(self);
    return self.done();
}
ZL_METHOD(XList, "chose-cancel", xlist_chose_cancel, 0);

// ---- finding entries

/// Marks the first entry with this text and shows it. Returns the entry, or NULL.
extern "C" void *xlist_focus_element(const char *string)
{
    ZL_RECEIVER(XLIST);
    PURELIST *list = self->list;
    if (!list || !string) return self.fail("xlist_focus_element: no list or no text");
    int index = 0;
    STRING_LIST *node = list->first;
    for (; node && strcmp(node->string, string) != 0; node = node->next) index++;
    list->chosen = node ? index : -1;
    if (node) {
        self->name_key = node->key;
        send(self, "update");
    } else {
        list->start = 0;
        if (self->scroll) send(self->scroll, "update");
    }
    send(self, "set-refresh", 1);
    return self.done(node);
}
ZL_METHOD(XList, "focus-element", xlist_focus_element, 0);

/// Completes a text as far as the entries that begin with it agree. The text lies in a buffer of
/// `size` bytes. NULL when there is no such entry.
extern "C" void *xlist_complete_input(char *text, int size)
{
    ZL_RECEIVER(XLIST);
    if (!self->list || !text || size < 1)
        return self.fail("xlist_complete_input: no list or no room for the text");
    char *first, *last;
    int common;
    g_string_list_find_match(self->list->first, text, &first, &last, &common);
    if (!first) return self.done(nullptr);
    if (last != first) send(self, "focus-element", last); // shows how far they go
    send(self, "focus-element", first);
    copy_text(text, size_t(size), first, size_t(common));
    return self.done();
}
ZL_METHOD(XList, "complete-input", xlist_complete_input, 0);

/// Gives the keyboard to the text field of the list.
extern "C" void *xlist_activate_input()
{
    ZL_RECEIVER(XLIST);
    send(self, "send-add-inter-action");
    ITEM *field = standard_manager ? text_field(self) : nullptr;
    if (!field) return self.done();
    end_other_edit(reinterpret_cast<INPUT *>(field));
    send(standard_manager, "set-keyactive", field);
    return self.done();
}
ZL_METHOD(XList, "activate-input", xlist_activate_input, 0);
