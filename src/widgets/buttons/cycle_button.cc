// Cycle_Button, a button that shows one out of several labels. Each click moves on to the next one
// that the target accepts.
#include "widgets/buttons/cycle_button.hh"
#include "kernel/memory/new_record.hh"

#include <algorithm>
#include <cstring>

#include "kernel/objects/held.hh"
#include "kernel/objects/new_object.hh"
#include "kernel/objects/sending.hh"
#include "widgets/buttons/press.hh"
#include "widgets/face.hh"

using namespace zl;

ZL_CLASS(Cycle_Button, Button, CYCLE_BUTTON);

namespace
{

BUTTON_LABEL no_labels = {0, nullptr};

BUTTON_LABEL *end(const CYCLE_BUTTON *button)
{
    return button->labels + button->count;
}

BUTTON_LABEL *find_value(const CYCLE_BUTTON *button, int value)
{
    return std::find_if(button->labels, end(button),
                        [value](const BUTTON_LABEL &entry) { return entry.value == value; });
}

BUTTON_LABEL *find_label(const CYCLE_BUTTON *button, const char *label)
{
    return std::find_if(button->labels, end(button), [label](const BUTTON_LABEL &entry) {
        return strcmp(entry.label, label) == 0;
    });
}

// The labels, with the one that ends them.
size_t bytes(int count)
{
    return count ? (count + 1) * sizeof(BUTTON_LABEL) : 0;
}

// New entries are for the caller to fill.
bool resize(CYCLE_BUTTON *button, int count)
{
    BUTTON_LABEL *old = button->count ? button->labels : nullptr;
    if (!count) {
        if (old) g_mem_free(old, bytes(button->count));
        button->labels = &no_labels;
    } else {
        auto *labels =
            static_cast<BUTTON_LABEL *>(g_mem_realloc(old, bytes(button->count), bytes(count)));
        if (!labels) return false;
        std::fill(labels + button->count, labels + count + 1, no_labels);
        button->labels = labels;
    }
    button->count = count;
    return true;
}

int value_of(const CYCLE_BUTTON *button)
{
    return button->labels[button->selected].value;
}

// A click of the first mouse button without keys that ask for another method.
bool is_plain(const CYCLE_BUTTON *button, const CTL_EVENT *event)
{
    return !event ||
           ((event->code & EV_BUTTONS) == EV_BUTTON1 && !(event->state & button->state_mask));
}

} // namespace

int g_cyclebutton_next_value(const CYCLE_BUTTON *button)
{
    int value = 0;
    while (find_value(button, value) != end(button)) value++;
    return value;
}

bool zl::choose_label(CYCLE_BUTTON *button, int index)
{
    INSTANCE *receiver = receiver_of(as_button(button));
    if (!receiver || !button->method) return false;
    Held held(button);
    const int before = button->selected, value = button->labels[index].value;
    send(button, "select-labelnr", index);
    if (send_stored(receiver, button->method, value, button)) {
        send(button, "use-redraw-flag", nullptr);
        return true;
    }
    if (before < button->count) send(button, "select-labelnr", before);
    return false;
}

// ---- made and freed

/// Makes a button that shows one of several labels. A click shows the next one and sends the target
/// its value and the button; the target returns NULL to refuse it. The labels are copied and end
/// with a NULL label; NULL stands for none.
extern "C" void *cycle_button_new_instance(const char *method, INSTANCE *target, const char *label,
                                           const BUTTON_LABEL *labels)
{
    ZL_RECEIVER(CLASS, on_class);
    CYCLE_BUTTON *button = send(self, "^new-instance", method, target, label);
    if (!button) return self.fail("cycle_button_new_instance: not created");
    button->labels = &no_labels;
    send(button, "set-label-list", labels);
    return self.done(button);
}
ZL_METHOD(Cycle_Button, "new-instance", cycle_button_new_instance, 0);

extern "C" void *cycle_button_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, nullptr, name, nullptr));
}
ZL_METHOD(Cycle_Button, "new-item", cycle_button_new_item, 0);

extern "C" void *cycle_button_free()
{
    ZL_RECEIVER(CYCLE_BUTTON);
    send(self, "free-label-list");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Cycle_Button, "free", cycle_button_free, 0);

// ---- labels

/// Replaces all labels by copies of these, which end with a NULL label, and shows the first one.
extern "C" void *cycle_button_set_label_list(const BUTTON_LABEL *labels)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    int count = 0;
    while (labels && labels[count].label) count++;
    send(self, "free-label-list");
    if (!count) return self.done();
    if (!resize(self, count))
        return self.fail("cycle_button_set_label_list: not enough memory for label list");
    for (int i = 0; i < count; i++) self->labels[i] = {labels[i].value, new_text(labels[i].label)};
    send(self, "select-labelnr", 0);
    return self.done();
}
ZL_METHOD(Cycle_Button, "set-label-list", cycle_button_set_label_list, 0);

/// Removes all labels.
extern "C" void *cycle_button_free_label_list()
{
    ZL_RECEIVER(CYCLE_BUTTON);
    for (int i = 0; i < self->count; i++) g_strfree(const_cast<char *>(self->labels[i].label));
    resize(self, 0);
    send(self, "select-labelnr", -1);
    return self.done();
}
ZL_METHOD(Cycle_Button, "free-label-list", cycle_button_free_label_list, 0);

/// Adds a copy of a label. With the value NEXT_FREE_VALUE it gets the smallest free one, which is
/// also stored in the caller's entry.
extern "C" void *cycle_button_add_label(BUTTON_LABEL *entry)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (!entry || !entry->label) return self.fail("cycle_button_add_label: NULL pointer for label");
    if (entry->value == NEXT_FREE_VALUE) entry->value = g_cyclebutton_next_value(self);
    int last = self->count;
    if (!resize(self, last + 1)) return self.fail("cycle_button_add_label: Out of memory");
    self->labels[last] = {entry->value, new_text(entry->label)};
    if (last == 0) send(self, "select-labelnr", 0);
    return self.done();
}
ZL_METHOD(Cycle_Button, "add-label", cycle_button_add_label, 0);

/// Removes the label with this value; the last one, if there are several.
extern "C" void *cycle_button_remove_label(int value)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    int index = self->count - 1;
    while (index >= 0 && self->labels[index].value != value) index--;
    if (index < 0) return self.fail("cycle_button_remove_label: value not found");
    const int shown = value_of(self);
    g_strfree(const_cast<char *>(self->labels[index].label));
    std::move(self->labels + index + 1, self->labels + self->count, self->labels + index);
    resize(self, self->count - 1);
    const BUTTON_LABEL *next = find_value(self, shown);
    int selected = next != end(self) ? int(next - self->labels) : 0;
    send(self, "select-labelnr", self->count ? selected : -1);
    return self.done();
}
ZL_METHOD(Cycle_Button, "remove-label", cycle_button_remove_label, 0);

// ---- the label on show

/// Shows the label with this index, counted from 0, or none for a negative one. The target is not
/// told.
extern "C" void *cycle_button_select_labelnr(int index)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (index >= self->count) return self.fail("cycle_button_select_labelnr: no such label");
    self->selected = std::max(index, 0);
    send(self, "set-label", index < 0 ? "" : self->labels[index].label);
    return self.done();
}
ZL_METHOD(Cycle_Button, "select-labelnr", cycle_button_select_labelnr, 0);

/// Shows the first label with this value. The target is not told.
extern "C" void *cycle_button_set_value(int value)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    const BUTTON_LABEL *entry = find_value(self, value);
    if (entry == end(self)) return self.fail("cycle_button_set_value: value not found in list");
    send(self, "select-labelnr", entry - self->labels);
    return self.done();
}
ZL_METHOD(Cycle_Button, "set-value", cycle_button_set_value, 0);

/// Stores the value of the label on show.
extern "C" void *cycle_button_get_value(int *value)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (!value) return self.fail("cycle_button_get_value: NULL pointer for value");
    *value = value_of(self);
    return self.done();
}
ZL_METHOD(Cycle_Button, "get-value", cycle_button_get_value, 0);

// ---- choosing

/// Chooses a label as the user would. NULL when there is none, or the target refuses it.
extern "C" void *cycle_button_label_selected(const char *label)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    const BUTTON_LABEL *entry = label ? find_label(self, label) : end(self);
    bool chosen = entry != end(self) && choose_label(self, int(entry - self->labels));
    return self.done_if(chosen);
}
ZL_METHOD(Cycle_Button, "label-selected", cycle_button_label_selected, 0);

extern "C" void *cycle_button_default_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (!is_plain(self, event)) return self.done(send(self, "^default-action", event));
    Held held(self);
    if (!self->method) {
        send(self, "switch-state");
        return self.fail("No method for cycle_button_default_action");
    }
    const int start = self->selected;
    bool accepted = false;
    for (int step = 1; step < self->count && !accepted; step++)
        accepted = choose_label(self, (start + step) % self->count);
    send(self, "switch-state");
    return self.done_if(accepted);
}
ZL_METHOD(Cycle_Button, "default-action", cycle_button_default_action, 0);

// A recorded choice is a path of the button's name and the label. Finding it makes the choice, and
// an item that nobody shows stands for the label.
extern "C" void *cycle_button_path_to_item(const char *path)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (g_strempty(path)) return self.done(nullptr);
    if (ITEM *found = send(self, "^path-to-item", path)) return self.done(found);
    size_t length = strlen(self->name);
    if (strncmp(path, self->name, length) != 0 || path[length] != '/') return self.done(nullptr);
    if (!send(self, "label-selected", path + length + 1)) return self.done(nullptr);
    static GROUP *const label = new_object(Group, "cbdummy");
    return self.done(label);
}
ZL_METHOD(Cycle_Button, "path-to-item", cycle_button_path_to_item, 0);
