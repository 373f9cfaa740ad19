// ComboButton, a button that shows one out of several labels and opens a list of them where it is
// pressed. While the mouse button stays down the pointer is dragged to the choice, and the release
// takes it. After a mere click the list stays open, and the next click chooses.
#include <algorithm>
#include <cmath>

#include "manager/main_loop/event_routing.hh"
#include "manager/standard.hh"
#include "widgets/buttons/cycle_button.hh"
#include "widgets/face.hh"

using namespace zl;

ZL_CLASS(ComboButton, Cycle_Button, CYCLE_BUTTON);
/// The list that a ComboButton opens.
ZL_CLASS(ComboList, PureList, PURELIST);

namespace
{

constexpr int most_rows = 9;  // without turning pages
constexpr int rows_above = 5; // the choice on show, in a longer list
constexpr double row_height = 1.1;
constexpr double margin = 0.25; // of the layer, around the list

VEC2 opened_at; // where the mouse button was pressed
bool is_dragged;

// Fills the list. Answers the index of the choice on show.
int add_labels(const CYCLE_BUTTON *button, PURELIST *list)
{
    int value = 0, current = button->count / 2;
    send(button, "get-value", &value);
    for (int i = 0; i < button->count; i++) {
        send(list, "add-to-list", button->labels[i].label, 0, LIST_APPEND, nullptr, nullptr);
        if (button->labels[i].value == value) list->chosen = current = i;
    }
    return current;
}

// The choice on show lies under the pointer.
LAYER *make_layer(const CYCLE_BUTTON *button, PURELIST *list, int current)
{
    LAYER *layer = send(Layer, "new-instance", "combo-box");
    if (!layer) return nullptr;
    bool is_long = button->count > most_rows;
    double width = list->col_width < 10 ? list->col_width + 1 : 11.5;
    double height = is_long ? 12 : row_height * button->count + 0.2;
    double pitch = is_long ? row_height : height / button->count;
    if (is_long) list->start = std::max(current - rows_above, 0);
    double y = (current - list->start) * pitch + 0.5;
    send(layer, "change-border", bfBorder);
    send(layer, "set-pref-size", width + 2 * margin, height + 2 * margin);
    send(layer, "set-pref-pos", width / 2 + margin, y + margin);
    send(layer, "set-fill-mode", mfMouseRelative);
    send(layer, "set-to-top", 1);
    return layer;
}

void open_list(CYCLE_BUTTON *button)
{
    send(button, "get-list"); // subclasses bring their labels up to date
    if (!button->count || !standard_manager) return;
    PURELIST *list = send(ComboList, "new-instance", "element-selected", button, "combo-list");
    if (!list) return;
    send(list, "set-rel-size-mode", 1, 1);
    send(list, "set-pref-size", 1.0, 1.0);
    LAYER *layer = make_layer(button, list, add_labels(button, list));
    if (!layer) {
        send(list, "delete");
        return;
    }
    send(button, "layer-list-add", layer);
    send(layer, "add-inter", list);
    send(standard_manager, "add-layer", layer);
    send(standard_manager, "set-mouseactive", list);
}

// The list can't stay without its button.
void close_list(CYCLE_BUTTON *button)
{
    LAYER_LIST *node = button->layers;
    while (node && !g_has_superclass(node->layer->first_item, ComboList)) node = node->next;
    if (!node) return;
    LAYER *layer = node->layer;
    send(layer, "remove");
    send(button, "layer-list-remove", layer);
}

} // namespace

extern "C" void *combobutton_free()
{
    ZL_RECEIVER(CYCLE_BUTTON);
    close_list(self);
    return self.done(send(self, "^free"));
}
ZL_METHOD(ComboButton, "free", combobutton_free, 0);

/// Sent before the list opens. Subclasses bring their labels up to date here.
extern "C" void *combobutton_get_list()
{
    Self<CYCLE_BUTTON> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(ComboButton, "get-list", combobutton_get_list, 0);

extern "C" void *combobutton_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (event->type != EV_PRESS || event->code != EV_BUTTON1) {
        send(self, "^cause-action", event);
        return self.done();
    }
    opened_at[0] = event->x;
    opened_at[1] = event->y;
    is_dragged = false;
    open_list(self);
    return self.done();
}
ZL_METHOD(ComboButton, "cause-action", combobutton_cause_action, 0);

extern "C" void *combobutton_element_selected(PURELIST *list)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    const int index = list->chosen;
    send(list, "cancel-action"); // closes it before the target does something that takes time
    if (index >= 0 && index < self->count) choose_label(self, index);
    return self.done();
}
ZL_METHOD(ComboButton, "element-selected", combobutton_element_selected, 0);

extern "C" void *combobutton_path_to_item(const char *path)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    return self.done(g_strempty(path) ? nullptr : send(self, "^path-to-item", path));
}
ZL_METHOD(ComboButton, "path-to-item", combobutton_path_to_item, 0);

// ---- the list

// The click that opens the list may tremble. After it, and after a page was turned, the list goes
// on getting all events, and closes when the user clicks elsewhere.
extern "C" void *combolist_cause_action(CTL_EVENT *event)
{
    ZL_RECEIVER(PURELIST);
    constexpr double trembling = 0.3;
    if (std::hypot(event->x - opened_at[0], event->y - opened_at[1]) > trembling) is_dragged = true;
    if (event->type == EV_PRESS) is_dragged = true; // the second click
    if (event->type == EV_MOTION && !is_dragged) return self.done();
    const bool is_release = event->type == EV_RELEASE;
    const bool only_opens = is_release && event->code == EV_BUTTON1 && !is_dragged;
    if (only_opens || (is_release && event->code == EV_BUTTON3)) keep_mouse(as_item(self));
    if (only_opens) return self.done();
    return self.done(send(self, "^cause-action", event));
}
ZL_METHOD(ComboList, "cause-action", combolist_cause_action, 0);

extern "C" void *combolist_cancel_action()
{
    ZL_RECEIVER(PURELIST);
    send(self, "^cancel-action");
    GROUP *layer = self->group;
    if (layer && send(layer, "is-visible")) send(layer, "remove");
    return self.done();
}
ZL_METHOD(ComboList, "cancel-action", combolist_cancel_action, 0);
