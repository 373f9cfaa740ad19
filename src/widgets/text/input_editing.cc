// What the user does with a text field. A press begins an edit, a click gives the field the
// keyboard; Return, another click or Tab confirm the text, and whatever takes the keyboard away
// gives it up.
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <optional>
#include <tuple>

#include "kernel/containers/list.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/layers/clipping.hh"
#include "manager/standard.hh"
#include "widgets/face.hh"
#include "widgets/text/input.hh"
#include "widgets/text/input_history.hh"

using namespace zl;

namespace
{

// What the edited field showed when the edit began.
std::optional<std::string> old_text;

bool has_keyboard(INPUT *field)
{
    return standard_manager && standard_manager->key_active == as_item(field);
}

void clear_text(INPUT *field)
{
    set_text(field, "");
}

// The value without its print format, which nobody could confirm.
std::string text_to_edit(INPUT *field)
{
    if (field->editing) return field->text;
    const std::string shown = field->text;
    field->editing = 1;
    send_stored(field, field->inv_eval);
    field->editing = 0;
    std::string text = field->text;
    set_text(field, shown);
    return text;
}

} // namespace

void zl::end_other_edit(INPUT *field)
{
    ITEM *edited = standard_manager ? standard_manager->key_active : nullptr;
    if (!edited || edited == as_item(field)) return;
    const Held held(edited);
    send(edited, "cancel-action");
}

// ---- begin, confirm, give up

// The manager sends this when the field is pressed or gets the keyboard.
extern "C" void *input_save_status()
{
    Self<INPUT> self(on_instance);
    MANAGER *manager = standard_manager;
    if (!self) return self.refuse();
    if (!manager) return self.fail("");
    end_other_edit(self);
    input_history::begin_edit(self, text_to_edit(self));
    if (has_keyboard(self)) return self.done();
    send(self, "^save-status");
    old_text = self->text;
    return self.done();
}
ZL_METHOD(Input, "save-status", input_save_status, 0);

extern "C" void *input_set_keyactive()
{
    Self<INPUT> self(on_instance);
    MANAGER *manager = standard_manager;
    if (!self) return self.refuse();
    if (!manager) return self.fail("");
    if (manager->key_active) return self.done();
    manager->key_active = as_item(self);
    self->editing = self->fresh = self->unchanged = 1;
    send(self, "update");
    show_cursor(self);
    return self.done();
}
ZL_METHOD(Input, "set-keyactive", input_set_keyactive, 0);

void g_input_is_ready_with_input(MANAGER *manager, INPUT *field)
try {
    Held held(field);
    manager->key_active = nullptr;
    field->editing = field->fresh = 0;
    if (!old_text) fprintf(stderr, "input_cause_action: Want to delete NULL old_value.\n");
    old_text.reset();
    field->first_shown = field->cursor = 0;
    input_history::end_edit(field);
    input_history::add(field, field->text);
    send_stored(field, field->eval);
    field->unchanged = 0;
    if (names_method(field->action)) send_stored(field, field->action);
    send(field, "mark-side-effect");
    send(field, "use-redraw-flag", nullptr);
    send(field, "update");
} catch (...) {
    without_memory(__func__);
}

extern "C" void *input_cancel_action()
{
    ZL_RECEIVER(INPUT);
    input_history::end_edit(self);
    self->fresh = self->editing = self->unchanged = 0;
    if (!has_keyboard(self)) return self.done();
    Held held(self);
    send(self, "^cancel-action");
    set_text(self, old_text.value_or(""));
    old_text.reset();
    standard_manager->key_active = nullptr;
    send(self, "update");
    self->cursor = int(strlen(self->text));
    self->first_shown = 0;
    send(self, "mark-side-effect");
    return self.done();
}
ZL_METHOD(Input, "cancel-action", input_cancel_action, 0);

// ---- the mouse

namespace
{

// A second click confirms, and stores the default value when nothing was typed.
void confirm_by_click(INPUT *field)
{
    if (field->fresh && g_vhdl_set_value(field->vhdl, &field->default_value))
        send_stored(field, field->inv_eval);
    g_input_is_ready_with_input(standard_manager, field);
}

void release(INPUT *field, const CTL_EVENT *event)
{
    if (event->code != EV_BUTTON1) return;
    if (!g_is_inside_event(as_item(field), event))
        send(field, "cancel-action");
    else if (!standard_manager->key_active)
        send(field, "set-keyactive");
    else if (has_keyboard(field))
        confirm_by_click(field);
    else
        printf("ERROR in Input: There should be no other keyactive now.\n");
}

// ---- characters

void text_changed(INPUT *field)
{
    field->unchanged = 0;
    input_history::go_to_newest();
}

void insert(INPUT *field, int code)
{
    const char character = static_cast<char>(code);
    if (iscntrl(static_cast<unsigned char>(character))) return; // the line ends of pasted text
    if (field->fresh) clear_text(field);
    field->fresh = 0;
    text_changed(field);
    std::string text = field->text;
    if (int(text.size()) >= field->max_size - 1) return;
    field->cursor = std::min(field->cursor, int(text.size()));
    text.insert(field->cursor, 1, character);
    set_text(field, text);
    field->cursor++;
}

void erase(INPUT *field, int place)
{
    std::string text = field->text;
    if (place < 0 || place >= int(text.size())) return;
    set_text(field, text.erase(place, 1));
    field->cursor = place;
    text_changed(field);
}

void move_cursor(INPUT *field, int place)
{
    field->cursor = std::clamp(place, 0, int(strlen(field->text)));
}

// ---- special keys

void recall_text(INPUT *field, input_history::Direction direction, bool any_field)
{
    const std::string *text = input_history::recall(field, direction, any_field);
    if (!text) return;
    set_text(field, *text);
    field->cursor = field->first_shown = field->unchanged = 0;
    field->fresh = 1;
}

void press_key(INPUT *field, const CTL_EVENT *event)
{
    const int shift = event->state & EV_SHIFT;
    field->fresh = 0;
    switch (event->code) {
    case KEY_RETURN:
        return g_input_is_ready_with_input(standard_manager, field);
    case KEY_TAB:
        if (names_method(field->tab_action)) send_stored(field, field->tab_action, shift);
        return;
    case KEY_ESCAPE:
        clear_text(field);
        return text_changed(field);
    case KEY_BACKSPACE:
        return erase(field, field->cursor - 1);
    case KEY_DELETE:
        return erase(field, field->cursor);
    case KEY_HOME:
        return move_cursor(field, 0);
    case KEY_END:
        return move_cursor(field, field->max_size);
    case KEY_LEFT:
        return move_cursor(field, field->cursor - 1);
    case KEY_RIGHT:
        return move_cursor(field, field->cursor + 1);
    case KEY_UP:
        return recall_text(field, input_history::Direction::older, shift);
    case KEY_DOWN:
        return recall_text(field, input_history::Direction::newer, shift);
    }
}

} // namespace

extern "C" void *input_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(INPUT);
    if (!event) return self.fail("input_cause_action: no event");
    if (!standard_manager || !control_device()) return self.fail("");
    if (!self->vhdl->value) return self.done(nullptr);
    Held held(self);
    if (event->type == EV_RELEASE) release(self, event);
    if (event->type == EV_CHAR) insert(self, event->code);
    if (event->type == EV_CTLKEY) press_key(self, event);
    if (event->type & (EV_CHAR | EV_CTLKEY)) send(self, "set-refresh", 1);
    if (self->editing) show_cursor(self);
    return self.done();
}
ZL_METHOD(Input, "cause-action", input_cause_action, 0);

// ---- Tab

namespace
{

// Fields are read line by line. A position has the lower and the left edge.
using Position = std::tuple<double, double>;

Position position_of(ITEM *field)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(field, &left, &bottom, &right, &top, &state);
    return {bottom, left};
}

bool can_be_edited(ITEM *field)
{
    const int *active = send(field, "is-active");
    return active && *active && reinterpret_cast<INPUT *>(field)->vhdl->value && has_place(field);
}

// The next field behind this one or before it; from the last one the first, and the other way
// round.
ITEM *next_field(ITEM *self, const G_LIST *fields, bool backwards)
{
    const Position start = position_of(self);
    ITEM *best = nullptr;
    std::tuple<bool, Position> best_place;
    for (ITEM *field : entries<ITEM>(fields)) {
        if (field == self || !can_be_edited(field)) continue;
        auto [bottom, left] = position_of(field);
        bool comes_after =
            backwards ? Position(bottom, left) < start : Position(bottom, left) > start;
        if (backwards) bottom = -bottom, left = -left;
        std::tuple place(!comes_after, Position(bottom, left));
        if (!best || place < best_place) best = field, best_place = place;
    }
    return best;
}

} // namespace

/// Gives the keyboard to the next field of the layer, or to the one before.
extern "C" void *input_goto_next_input_send(int backwards)
{
    ZL_RECEIVER(INPUT);
    MANAGER *manager = standard_manager;
    if (!manager || !self->editing || !self->group) return self.done();
    G_LIST *fields = send(G_List, "new-instance", "Other Inputs");
    if (!fields) return self.fail("input_goto_next_input_send: no G_List");
    send(self->group, "find-class-items", fields, nullptr, Input, 2, 1);
    ITEM *next = next_field(as_item(self), fields, backwards);
    send(fields, "delete");
    if (!next) return self.done();
    Held held(next);
    g_input_is_ready_with_input(manager, self);
    if (next->group) send(manager, "set-keyactive", next); // the action may have closed the panel
    return self.done();
}
ZL_METHOD(Input, "goto-next-input-send", input_goto_next_input_send, 0);

/// A tab action: the target is sent "complete-input" with the text and its size.
extern "C" void *input_complete_from_instance()
{
    ZL_RECEIVER(INPUT);
    if (!self->target) return self.fail("input_complete_from_instance: no instance");
    send(self->target, "complete-input", self->text, self->max_size);
    self->text[self->max_size - 1] = 0;
    text_changed(self);
    move_cursor(self, self->max_size);
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Input, "complete-from-instance", input_complete_from_instance, 0);
