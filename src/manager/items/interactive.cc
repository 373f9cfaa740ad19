// Interactive, the base class of items that react to the user: the methods that they send, the
// items that are updated afterwards, and whether the graphic window is drawn again. The layers that
// an item opens stand in interactive_layers.cc.
#include <climits>
#include <cstring>
#include <utility>
#include <vector>

#include "kernel/containers/list.hh"
#include "kernel/memory/new_record.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/chain.hh"
#include "manager/items/members.hh"
#include "manager/layers/owned_layers.hh"
#include "manager/standard.hh"

using namespace zl;

/// An item that reacts to the user: when it is used, it sends its method to its target.
ZL_CLASS(Interactive, Item, INTERACTIVE);

/// Takes the place of a target that was freed, and ignores what it is sent. Without a target the
/// message would go to another object.
ZL_CLASS(Freed_Target, Root, INSTANCE);

extern "C" void *freed_target_universal(const char *)
{
    Self<INSTANCE> self(on_both);
    return self.done(nullptr);
}
ZL_METHOD(Freed_Target, "universal", freed_target_universal, 0);

namespace
{

// ---- the target

void target_freed(INSTANCE *, void *data)
{
    // Takes no memory. "delete" is a message, too: it only gives back one of many references.
    static char name[] = "freed target";
    static INSTANCE stand_in = {Freed_Target, name, nullptr, nullptr, nullptr, INT_MAX / 2};
    static_cast<INTERACTIVE *>(data)->target = &stand_in;
}

void set_target(INTERACTIVE *item, INSTANCE *target)
{
    forget(item->target, target_freed, item);
    item->target = target;
    when_freed(target, target_freed, item);
}

// ---- side effects

// An item may have several entries. Takes out the first one.
bool drop_side_effect(INTERACTIVE *self, const ITEM *item)
{
    return drop_first(self->side_effects,
                      [item](const ITEM_LIST &entry) { return entry.item == item; });
}

void side_effect_freed(INSTANCE *item, void *data)
{
    drop_side_effect(static_cast<INTERACTIVE *>(data), reinterpret_cast<ITEM *>(item));
}

bool has_side_effect(const INTERACTIVE *self, const ITEM *item)
{
    const ITEM_LIST *node = self->side_effects;
    while (node && node->item != item) node = node->next;
    return node;
}

// ---- methods by mouse button and modifier keys

struct Click {
    int buttons;
    int modifiers;
    bool is_standard() const { return buttons == EV_BUTTON1 && !modifiers; }
};

Click click_of(const INTERACTIVE *item, const CTL_EVENT *event)
{
    if (!event) return {EV_BUTTON1, 0};
    return {event->code & EV_BUTTONS, event->state & item->state_mask};
}

EXTRA_METHOD *find_extra(const INTERACTIVE *item, Click click)
{
    for (EXTRA_METHOD *extra : entries<EXTRA_METHOD>(item->more_methods))
        if (extra->buttons == click.buttons && extra->modifiers == click.modifiers) return extra;
    return nullptr;
}

EXTRA_METHOD *find_or_add_extra(INTERACTIVE *item, Click click)
{
    if (EXTRA_METHOD *extra = find_extra(item, click)) return extra;
    if (!item->more_methods) item->more_methods = send(G_List, "new-instance", "moremth");
    auto *extra = static_cast<EXTRA_METHOD *>(g_mem_alloc(sizeof(EXTRA_METHOD)));
    if (!extra || !item->more_methods) return nullptr;
    *extra = {click.buttons, click.modifiers, nullptr, 0};
    return g_list_add_tail(item->more_methods, extra) ? extra : nullptr;
}

void remove_extra(INTERACTIVE *item, EXTRA_METHOD *extra)
{
    g_list_remove(item->more_methods, extra);
    g_strfree(extra->method);
    g_mem_free(extra, sizeof *extra);
}

const char *method_for(const INTERACTIVE *item, const CTL_EVENT *event)
{
    Click click = click_of(item, event);
    if (click.is_standard()) return item->method;
    const EXTRA_METHOD *extra = find_extra(item, click);
    return extra ? extra->method : nullptr;
}

} // namespace

// ---- made and freed

extern "C" void *interactive_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    INTERACTIVE *item = send(self, "^new-instance", name);
    if (!item) return self.fail("Can't create new instance for interactive");
    item->state_mask = EV_SHIFT | EV_CONTROL | EV_ALT;
    item->active = ACTIVE;
    item->redraw_flag = 1;
    send(item, "set-action", nullptr);
    if (!send(item, "set-label", name)) {
        send(item, "delete");
        return self.done(nullptr);
    }
    return self.done(item);
}
ZL_METHOD(Interactive, "new-instance", interactive_new_instance, 0);

extern "C" void *interactive_free()
{
    ZL_RECEIVER(INTERACTIVE);
    for (EXTRA_METHOD *extra : entries<EXTRA_METHOD>(self->more_methods)) remove_extra(self, extra);
    if (self->more_methods) send(self->more_methods, "delete");
    release_layers(self);
    while (self->side_effects) {
        ITEM *item = self->side_effects->item;
        forget(item, side_effect_freed, self);
        drop_side_effect(self, item);
    }
    set_target(self, nullptr);
    if (MANAGER *manager = standard_manager) {
        auto *item = as_item(self);
        if (manager->mouse_active == item) manager->mouse_active = nullptr;
        if (manager->key_active == item) manager->key_active = nullptr;
    }
    for (char *text : {self->label, self->method, self->action}) g_strfree(text);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Interactive, "free", interactive_free, 0);

// ---- settings

/// The method that the item sends itself when it is used; NULL for "default-action", which sends
/// the method of "set-method" to the target.
extern "C" void *interactive_set_action(const char *method)
{
    ZL_RECEIVER(INTERACTIVE);
    store_method(self->action, method ? method : "default-action");
    return self.done();
}
ZL_METHOD(Interactive, "set-action", interactive_set_action, 0);

/// The method that the target is sent when the item is used, as a rule with the item as its
/// argument.
extern "C" void *interactive_set_method(const char *method)
{
    ZL_RECEIVER(INTERACTIVE);
    store_method(self->method, method);
    return self.done();
}
ZL_METHOD(Interactive, "set-method", interactive_set_method, 0);

/// The target, to which the item sends its method. No reference is taken: when the target is freed,
/// nothing is sent any more.
extern "C" void *interactive_set_instance(INSTANCE *target)
{
    ZL_RECEIVER(INTERACTIVE);
    set_target(self, target);
    return self.done();
}
ZL_METHOD(Interactive, "set-instance", interactive_set_instance, 0);

/// The text on the item. It is copied.
extern "C" void *interactive_set_label(const char *text)
{
    ZL_RECEIVER(INTERACTIVE);
    if (self->label && text && strcmp(self->label, text) == 0) return self.done();
    g_strfree(std::exchange(self->label, new_text(text)));
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Interactive, "set-label", interactive_set_label, 0);

/// The modifier keys that ask for another method, see "set-nstd-method". At first EV_SHIFT,
/// EV_CONTROL and EV_ALT.
extern "C" void *interactive_set_state_mask(int mask)
{
    ZL_RECEIVER(INTERACTIVE);
    self->state_mask = mask;
    return self.done();
}
ZL_METHOD(Interactive, "set-state-mask", interactive_set_state_mask, 0);

// ---- active or not

/// ACTIVE, or INACTIVE: the user cannot use the item.
extern "C" void *interactive_set(int state)
{
    ZL_RECEIVER(INTERACTIVE);
    if (state != ACTIVE && state != INACTIVE)
        return self.fail("interactive_set: set ACTIVE or INACTIVE");
    if (self->active != state) send(self, "set-refresh", 1);
    self->active = state;
    return self.done();
}
ZL_METHOD(Interactive, "set", interactive_set, 0);

/// Makes an active item inactive, and an inactive one active.
extern "C" void *interactive_switch()
{
    ZL_RECEIVER(INTERACTIVE);
    self->active = self->active == ACTIVE ? INACTIVE : ACTIVE;
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Interactive, "switch", interactive_switch, 0);

/// Returns a pointer to an int: 1 when the user can use the item now, or 0. The groups around it
/// count, too.
extern "C" void *interactive_is_active()
{
    ZL_RECEIVER(INTERACTIVE);
    static const int yes = 1, no = 0;
    MANAGER *manager = send(self, "get-manager");
    if (!manager) manager = standard_manager;
    for (INTERACTIVE *at = self; at; at = reinterpret_cast<INTERACTIVE *>(at->group)) {
        bool usable = manager && manager->user_level >= at->user_level;
        if (at->active != ACTIVE || !usable) return self.done(&no);
    }
    return self.done(&yes);
}
ZL_METHOD(Interactive, "is-active", interactive_is_active, 0);

// ---- which method a click sends

/// The method that the target is sent for a click with another mouse button (EV_BUTTON2 ...) or
/// with modifier keys (EV_SHIFT ...). NULL takes it away.
extern "C" void *interactive_set_nstd_method(int buttons, int modifiers, const char *method)
{
    ZL_RECEIVER(INTERACTIVE);
    Click click = {buttons, modifiers};
    if (method) {
        EXTRA_METHOD *extra = find_or_add_extra(self, click);
        if (!extra) return self.fail("interactive_set_nstd_method: not enough memory");
        store_method(extra->method, method);
        return self.done();
    }
    EXTRA_METHOD *extra = find_extra(self, click);
    if (!extra) return self.fail("interactive_set_nstd_method: method not found");
    remove_extra(self, extra);
    return self.done();
}
ZL_METHOD(Interactive, "set-nstd-method", interactive_set_nstd_method, 0);

/// Whether a click that "set-nstd-method" has a method for asks for a new picture, see
/// "set-redraw-flag".
extern "C" void *interactive_set_nstd_rflag(int buttons, int modifiers, int flag)
{
    ZL_RECEIVER(INTERACTIVE);
    EXTRA_METHOD *extra = find_or_add_extra(self, {buttons, modifiers});
    if (!extra) return self.fail("interactive_set_nstd_rflag: not enough memory");
    extra->redraw_flag = flag;
    return self.done();
}
ZL_METHOD(Interactive, "set-nstd-rflag", interactive_set_nstd_rflag, 0);

/// Returns the name of the method that a click sends, or NULL.
extern "C" void *interactive_select_method(const CTL_EVENT *event)
{
    Self<INTERACTIVE> self(on_instance);
    if (!self) return self.fail("no interactive for default-action");
    return self.done(method_for(self, event));
}
ZL_METHOD(Interactive, "select-method", interactive_select_method, 0);

/// Returns NULL when a click means nothing to the item.
extern "C" void *interactive_is_valid_event(const CTL_EVENT *event)
{
    Self<INTERACTIVE> self(on_instance);
    if (!self) return self.fail("no interactive for default-action");
    bool valid = click_of(self, event).is_standard() || send(self, "select-method", event);
    return self.done_if(valid);
}
ZL_METHOD(Interactive, "is-valid-event", interactive_is_valid_event, 0);

// ---- acting

/// Sends the method that fits the event to the target; a NULL event stands for a plain click.
extern "C" void *interactive_default_action(const CTL_EVENT *event)
{
    Self<INTERACTIVE> self(on_instance);
    if (!self) return self.fail("no interactive for default-action");
    const char *method = send(self, "select-method", event);
    if (!names_method(method)) return self.done();
    if (self->target)
        send_stored(self->target, method, self);
    else
        send_stored(self, method);
    return self.done();
}
ZL_METHOD(Interactive, "default-action", interactive_default_action, 0);

/// Acts as if the user had used the item.
extern "C" void *interactive_perform_action()
{
    ZL_RECEIVER(INTERACTIVE);
    Held held(self);
    send_stored(self, self->action);
    send(self, "mark-side-effect");
    return self.done();
}
ZL_METHOD(Interactive, "perform-action", interactive_perform_action, 0);

/// Updates the item and its side effects.
extern "C" void *interactive_mark_side_effect()
{
    ZL_RECEIVER(INTERACTIVE);
    std::vector<ITEM *> items;
    for (ITEM_LIST *node = self->side_effects; node; node = node->next) items.push_back(node->item);
    for (ITEM *item : items) // an update may end the next item
        if (has_side_effect(self, item)) send(item, "update");
    send(self, "update");
    return self.done();
}
ZL_METHOD(Interactive, "mark-side-effect", interactive_mark_side_effect, 0);

/// Another item that is updated whenever this one was used.
extern "C" void *interactive_add_side_effect(ITEM *item)
{
    ZL_RECEIVER(INTERACTIVE);
    if (!item || item == as_item(self)) return self.done(nullptr);
    if (!add_last(self->side_effects, {nullptr, item})) return self.fail("Not enough memory.");
    when_freed(item, side_effect_freed, self);
    return self.done();
}
ZL_METHOD(Interactive, "add-side-effect", interactive_add_side_effect, 0);

/// Takes back "add-side-effect".
extern "C" void *interactive_remove_side_effect(ITEM *item)
{
    ZL_RECEIVER(INTERACTIVE);
    // An item that comes first loses one entry, and stays if it was added twice; any other loses
    // all.
    bool comes_first = self->side_effects && self->side_effects->item == item;
    while (drop_side_effect(self, item)) {
        forget(item, side_effect_freed, self);
        if (comes_first) break;
    }
    return self.done();
}
ZL_METHOD(Interactive, "remove-side-effect", interactive_remove_side_effect, 0);

// ---- drawing the graphic window again

/// Asks for a new picture if the redraw flag says so. Actions that change something send this.
extern "C" void *interactive_use_redraw_flag(const CTL_EVENT *event)
{
    ZL_RECEIVER(INTERACTIVE);
    if (g_batch_mode) return self.done();
    Click click = click_of(self, event);
    const EXTRA_METHOD *extra = click.is_standard() ? nullptr : find_extra(self, click);
    int flag = extra ? extra->redraw_flag : self->redraw_flag;
    // The groups around the item have a say: 0 forbids a picture. 2 asks for one, as 1 does.
    for (const GROUP *group = self->group; group && flag; group = group->group)
        if (group->redraw_flag == 0 || group->redraw_flag == 2) flag = group->redraw_flag;
    if (flag && standard_manager && layer_around(as_item(self)))
        send(standard_manager, "set-graphic-redraw", flag);
    return self.done();
}
ZL_METHOD(Interactive, "use-redraw-flag", interactive_use_redraw_flag, 0);

/// Whether the graphic window is drawn again when the item was used: rfOn or rfOff. rfOff in a
/// group counts for all its members.
extern "C" void *interactive_set_redraw_flag(int flag)
{
    ZL_RECEIVER(INTERACTIVE);
    self->redraw_flag = flag;
    return self.done();
}
ZL_METHOD(Interactive, "set-redraw-flag", interactive_set_redraw_flag, 0);

/// "set-redraw-flag" for the item and all members.
extern "C" void *interactive_spread_redraw_flag(int flag)
{
    ZL_RECEIVER(INTERACTIVE);
    send(self, "set-redraw-flag", flag);
    return self.done();
}
ZL_METHOD(Interactive, "spread-redraw-flag", interactive_spread_redraw_flag, 0);

// ---- what subclasses refine

/// A subclass remembers its value here, before the user changes it.
extern "C" void *interactive_save_status()
{
    Self<INTERACTIVE> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Interactive, "save-status", interactive_save_status, 0);

/// A subclass takes back what the user has done since "save-status".
extern "C" void *interactive_cancel_action()
{
    Self<INTERACTIVE> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Interactive, "cancel-action", interactive_cancel_action, 0);

extern "C" void *interactive_show_help_text()
{
    ZL_RECEIVER(INTERACTIVE);
    if (!self->help_text) return self.done(send(self, "^show-help-text"));
    return self.done(send(self, "display-help-text", self->label, self->help_text));
}
ZL_METHOD(Interactive, "show-help-text", interactive_show_help_text, 0);

extern "C" void *interactive_copy_text_send()
{
    ZL_RECEIVER(INTERACTIVE);
    send(self, "copy-text", self->label);
    return self.done();
}
ZL_METHOD(Interactive, "copy-text-send", interactive_copy_text_send, 0);
