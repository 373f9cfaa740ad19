// The project "item-clone": copies of widgets and layers that stay connected to their source. The
// source is the copy's target, and using the copy performs the source's action.
#include <utility>

#include "kernel/objects/class_tree.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "projects/project.hh"
#include "widgets/buttons/cycle_button.hh"
#include "zolpa/scene.h"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

char arg[256];

// ---- the link to the source

void copy_freed(INSTANCE *copy, void *source);

// The variable may have been a part of what ends now.
void source_freed(INSTANCE *source, void *copy)
{
    forget(copy, copy_freed, source);
    if (g_has_superclass(copy, Function_Bar1d)) send(copy, "set-function-arg", nullptr);
    if (g_has_superclass(copy, Color_Sel))
        send(copy, "set-var", nullptr);
    else if (g_has_superclass(copy, Checkbox))
        static_cast<CHECKBOX *>(copy)->variable = nullptr;
    else if (g_has_superclass(copy, Input) || g_has_superclass(copy, Bar1d))
        send(copy, "set-variable", nullptr);
}

void copy_freed(INSTANCE *copy, void *source)
{
    forget(source, source_freed, copy);
}

void link(void *copy, void *source, const char *action)
{
    send(copy, "set-instance", source);
    send(copy, "set-action", action);
    when_freed(source, source_freed, copy);
    when_freed(copy, copy_freed, source);
}

// The body of "softcopy": first what another class copies, then the rest.
template <class Record, class Rest> void *softcopy(const char *first, void *given, Rest rest)
{
    ZL_RECEIVER(Record);
    Record *copy = send(self, first, given);
    if (!copy) return self.fail("");
    rest(static_cast<Record *>(self), copy);
    return self.done(copy);
}

// The body of a copy's action. A source that is gone, or can't be used, is left alone.
template <class Record, class Before, class After>
void *forward(CLASS *isa, const void *event, Before before, After after)
{
    ZL_RECEIVER(Record);
    Record *copy = self, *source = reinterpret_cast<Record *>(copy->target);
    if (!g_has_superclass(source, isa) || source->active != ACTIVE) {
        if (g_has_superclass(copy, Button)) send(copy, "set-state", 1);
        return self.done(nullptr);
    }
    Held held_copy(copy), held_source(source);
    before(source, copy);
    if (names_method(source->action)) send_stored(source, source->action, event);
    send(source, "mark-side-effect");
    after(source, copy);
    return self.done();
}

void *forward_value(CLASS *isa, const void *event)
{
    return forward<INTERACTIVE>(
        isa, event, [](INTERACTIVE *source, INTERACTIVE *) { send(source, "update"); },
        [](INTERACTIVE *, INTERACTIVE *copy) { send(copy, "update"); });
}

// What closes the source closes the copy.
void retarget_buttons(GROUP *group, const void *source, LAYER *copy)
{
    for (ITEM *member : members(group)) {
        if (g_has_superclass(member, Group))
            retarget_buttons(reinterpret_cast<GROUP *>(member), source, copy);
        if (!g_has_superclass(member, Button)) continue;
        const auto *original =
            reinterpret_cast<BUTTON *>(reinterpret_cast<BUTTON *>(member)->target);
        if (!g_has_superclass(original, Button) || original->target != source) continue;
        send(member, "set-action", original->action);
        send(member, "set-instance", copy);
    }
}

} // namespace

// ---- copies

/// Makes `copy` like the item, or a new one for NULL, and returns it. A copy of a widget acts
/// through its source.
extern "C" void *item_softcopy(ITEM *copy)
{
    ZL_RECEIVER(ITEM);
    if (!copy) copy = send(self->isa, "new-item", self->name);
    if (!copy) return self.fail("");
    send(copy, "set-pref-pos", self->pref_pos[0], self->pref_pos[1]);
    send(copy, "set-pref-size", self->pref_size[0], self->pref_size[1]);
    int relative_width = 0, relative_height = 0;
    send(self, "get-rel-size-mode", &relative_width, &relative_height);
    send(copy, "set-rel-size-mode", relative_width, relative_height);
    send(copy, "set-fill-mode", self->fill_mode);
    if (self->color_index == RGB_COLOR)
        send(copy, "set-color", &self->color);
    else
        send(copy, "set-color-index", self->color_index);
    send(copy, "set-textcolor-index", self->textcolor_index);
    send(copy, "set-help-text", self->help_text);
    send(copy, "set-user-level", self->user_level);
    return self.done(copy);
}
ZL_PROJECT_METHOD("item-clone", Item, "softcopy", item_softcopy, 0);

extern "C" void *interactive_softcopy(ITEM *given)
{
    return softcopy<INTERACTIVE>("^softcopy", given, [](INTERACTIVE *source, INTERACTIVE *copy) {
        send(copy, "set-instance", source->target);
        send(copy, "set-method", source->method);
        send(copy, "set-label", source->label);
        send(copy, "set", source->active);
        send(copy, "set-redraw-flag", source->redraw_flag);
    });
}
ZL_PROJECT_METHOD("item-clone", Interactive, "softcopy", interactive_softcopy, 0);

extern "C" void *button_softcopy(ITEM *given)
{
    return softcopy<BUTTON>("^softcopy", given, [](BUTTON *source, BUTTON *copy) {
        send(copy, "set-state", source->state);
        send(copy, "set-draw-method", source->draw_method);
        link(copy, source, "hook-orig");
    });
}
ZL_PROJECT_METHOD("item-clone", Button, "softcopy", button_softcopy, 0);

// The list stays with the source.
extern "C" void *xlist_button_softcopy(ITEM *copy)
{
    ZL_RECEIVER(BUTTON);
    if (!copy) copy = send(Button, "new-item", self->name);
    return copy ? self.done(send(self, "^softcopy", copy)) : self.fail("");
}
ZL_PROJECT_METHOD("item-clone", XList_Button, "softcopy", xlist_button_softcopy, 0);

extern "C" void *cycle_button_softcopy(ITEM *given)
{
    return softcopy<CYCLE_BUTTON>("^softcopy", given, [](CYCLE_BUTTON *source, CYCLE_BUTTON *copy) {
        std::vector<BUTTON_LABEL> labels(source->labels, source->labels + source->count);
        labels.push_back({});
        send(copy, "set-label-list", labels.data());
        if (source->count) send(copy, "select-labelnr", source->selected);
        send(copy, "set-method", "hook-choice");
    });
}
ZL_PROJECT_METHOD("item-clone", Cycle_Button, "softcopy", cycle_button_softcopy, 0);

extern "C" void *checkbox_softcopy(ITEM *given)
{
    return softcopy<CHECKBOX>("^softcopy", given, [](CHECKBOX *source, CHECKBOX *copy) {
        send(source, "add-side-effect", copy);
        if (!source->owner) return void(send(copy, "set-variable", source->variable));
        watch(copy->owner, source->owner);
        copy->mask = source->mask;
        send(copy, "update");
        fputs("checkbox_softcopy: boxes in checkfields will not work\n", stderr);
    });
}
ZL_PROJECT_METHOD("item-clone", Checkbox, "softcopy", checkbox_softcopy, 0);

extern "C" void *input_softcopy(ITEM *given)
{
    return softcopy<INPUT>("^softcopy", given, [](INPUT *source, INPUT *copy) {
        send(copy, "set-max-size", source->max_size);
        if (const VHDL *handler = source->vhdl)
            send(copy, "set-var-and-type", handler->value, handler->declaration_format);
        send(copy, "set-print-format", source->print_format);
        send(copy, "set-eval", source->eval, source->inv_eval);
        send(copy, "set-tab-action", source->tab_action);
        copy->default_value = source->default_value;
        send(source, "add-side-effect", copy);
        link(copy, source, "hook-orig");
    });
}
ZL_PROJECT_METHOD("item-clone", Input, "softcopy", input_softcopy, 0);

extern "C" void *bar1d_softcopy(ITEM *given)
{
    return softcopy<BAR1D>("@Item:softcopy", given, [](BAR1D *source, BAR1D *copy) {
        send(copy, "set-label", source->label);
        if (const VHDL *handler = source->vhdl)
            send(copy, "set-var-and-type", handler->value, handler->declaration_format);
        const INPUT *field = send(source, "get-entry", nullptr, Input);
        if (field) send(copy, "set-print-format", field->print_format);
        send(copy, "set-eval-fn", source->eval_fn, source->inv_eval_fn);
        // A bar that doesn't show its value moves on, as far as its scale tells.
        send(copy, "set-offset", source->offset);
        send(copy, "set-scale", source->scale);
        send(copy, "set-offset", source->offset);
        send(copy, "set-step-size", source->step_size);
        send(copy, "set-min-max", source->min_value, source->max_value);
        send(copy, "set-value-changed", "hook-value-changed");
        link(copy, source, "hook-action");
    });
}
ZL_PROJECT_METHOD("item-clone", Bar1d, "softcopy", bar1d_softcopy, 0);

extern "C" void *function_bar1d_softcopy(ITEM *given)
{
    using Bar = FUNCTION_BAR1D;
    return softcopy<Bar>("^softcopy", given, [](Bar *source, Bar *copy) {
        send(copy, "set-function-arg", source->function_arg);
        if (copy->spline) send(copy, "unset-spline");
        if (source->spline) send(copy, "set-spline", source->spline);
        send(copy, "set-effect", source->use_spline);
    });
}
ZL_PROJECT_METHOD("item-clone", Function_Bar1d, "softcopy", function_bar1d_softcopy, 0);

extern "C" void *color_sel_softcopy(ITEM *given)
{
    return softcopy<COLOR_SEL>("@Item:softcopy", given, [](COLOR_SEL *source, COLOR_SEL *copy) {
        send(copy, "change-border", source->border);
        send(copy, "set-var", source->variable);
        link(copy, source, "hook-action");
    });
}
ZL_PROJECT_METHOD("item-clone", Color_Sel, "softcopy", color_sel_softcopy, 0);

extern "C" void *group_softcopy(ITEM *given)
{
    return softcopy<GROUP>("^softcopy", given, [](GROUP *source, GROUP *copy) {
        send(copy, "change-border", source->border);
        for (ITEM *member : members(source))
            if (ITEM *member_copy = send(member, "softcopy", nullptr))
                send(copy, "add-inter", member_copy);
    });
}
ZL_PROJECT_METHOD("item-clone", Group, "softcopy", group_softcopy, 0);

extern "C" void *layer_softcopy(ITEM *given)
{
    return softcopy<LAYER>("^softcopy", given, [&](LAYER *source, LAYER *copy) {
        if (!given)
            send(copy, "set-name",
                 strlen(source->name) > 252 ? "C:--name too long--"
                                            : copy_name("C:", source->name).c_str());
        retarget_buttons(as_group(copy), source, copy);
    });
}
ZL_PROJECT_METHOD("item-clone", Layer, "softcopy", layer_softcopy, 0);

// ---- the actions of copies

extern "C" void *button_hook_orig(const CTL_EVENT *event)
{
    return forward<BUTTON>(
        Button, event, [](BUTTON *source, BUTTON *) { send(source, "switch-state"); },
        [](BUTTON *source, BUTTON *copy) {
            send(copy, "set-state", source->state);
            send(copy, "update");
        });
}
ZL_PROJECT_METHOD("item-clone", Button, "hook-orig", button_hook_orig, 0);

extern "C" void *cycle_button_hook_orig(const CTL_EVENT *event)
{
    return forward<CYCLE_BUTTON>(
        Cycle_Button, event,
        [](CYCLE_BUTTON *source, CYCLE_BUTTON *copy) {
            send(source, "switch-state");
            send(source, "select-labelnr", copy->selected);
        },
        [](CYCLE_BUTTON *source, CYCLE_BUTTON *copy) {
            send(copy, "set-state", source->state);
            send(copy, "select-labelnr", source->selected);
        });
}
ZL_PROJECT_METHOD("item-clone", Cycle_Button, "hook-orig", cycle_button_hook_orig, 0);

// What is chosen from the list of a copied ComboButton comes to the source like this.
extern "C" void *cycle_button_hook_choice(int, const CYCLE_BUTTON *copy)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    return self.done_if(copy && copy->selected < self->count && choose_label(self, copy->selected));
}
ZL_PROJECT_METHOD("item-clone", Cycle_Button, "hook-choice", cycle_button_hook_choice, 0);

extern "C" void *input_hook_orig(const CTL_EVENT *event)
{
    return forward_value(Input, event);
}
ZL_PROJECT_METHOD("item-clone", Input, "hook-orig", input_hook_orig, 0);

extern "C" void *bar1d_hook_action(const CTL_EVENT *event)
{
    return forward_value(Bar1d, event);
}
ZL_PROJECT_METHOD("item-clone", Bar1d, "hook-action", bar1d_hook_action, 0);

extern "C" void *color_sel_hook_action(const CTL_EVENT *event)
{
    return forward_value(Color_Sel, event);
}
ZL_PROJECT_METHOD("item-clone", Color_Sel, "hook-action", color_sel_hook_action, 0);

extern "C" void *bar1d_hook_value_changed(const CTL_EVENT *event)
{
    ZL_RECEIVER(BAR1D);
    BAR1D *copy = self, *source = reinterpret_cast<BAR1D *>(copy->target);
    if (!g_has_superclass(source, Bar1d)) return self.done(nullptr);
    Held held_copy(copy), held_source(source);
    send(source, "set-min-max", copy->min_value, copy->max_value);
    send(source, "update");
    if (!names_method(source->value_changed)) return self.done();
    send_stored(source, source->value_changed, event);
    static bool is_updating;
    if (std::exchange(is_updating, true)) return self.done();
    send(copy, "update");
    is_updating = false;
    return self.done();
}
ZL_PROJECT_METHOD("item-clone", Bar1d, "hook-value-changed", bar1d_hook_value_changed, 0);

// ---- fitting a copy to its new place

/// Gives the bar its button "E", or takes it away.
extern "C" void *function_bar1d_set_edit_button(int on)
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    BUTTON *button = self->e_button;
    if (!button || bool(on) == bool(button->group)) return self.done();
    send(self, on ? "add-first-inter" : "remove-inter", button);
    send(self, "calc-inter");
    if (on) send(button, "set-refresh", 1);
    return self.done();
}
ZL_PROJECT_METHOD("item-clone", Function_Bar1d, "set-edit-button", function_bar1d_set_edit_button,
                  0);

/// Gives the bar its button "E" if it has none, or takes it away.
extern "C" void *function_bar1d_switch_edit_button_send()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    return self.done(send(self, "set-edit-button", self->e_button && !self->e_button->group));
}
ZL_PROJECT_METHOD("item-clone", Function_Bar1d, "switch-edit-button-send",
                  function_bar1d_switch_edit_button_send, 0);

/// Unbinds the bar, or binds one without a variable to the main time.
extern "C" void *bar1d_switch_var_send()
{
    ZL_RECEIVER(BAR1D);
    if (self->vhdl && self->vhdl->value) return self.done(send(self, "set-variable", nullptr));
    return self.done(send(self, "set-var-and-type", &g_maintime, dfDouble));
}
ZL_PROJECT_METHOD("item-clone", Bar1d, "switch-var-send", bar1d_switch_var_send, 0);

// ---- the panel

extern "C" void *button_clone_item()
{
    ZL_RECEIVER(BUTTON);
    MANAGER *manager = send(Manager, "get-stdmgr");
    ITEM *copy = manager ? send(manager, "clone-item", arg) : nullptr;
    return self.done_if(copy && send(manager, "add-inter", copy));
}
ZL_PROJECT_METHOD("item-clone", Button, "clone-item", button_clone_item, 0);

extern "C" void *button_send_macro()
{
    ZL_RECEIVER(BUTTON);
    MANAGER *manager = send(Manager, "get-stdmgr");
    return self.done_if(manager && send(manager, "send-macro", arg));
}
ZL_PROJECT_METHOD("item-clone", Button, "send-macro", button_send_macro, 0);

ZL_PROJECT("item-clone", project_item_clone_setup, hidden)
{
    auto button = [](const char *method) -> ITEM * {
        return new_item(Button, I_Name, method, I_Method, method, I_RSizeX, 0.5, I_Self, I_End);
    };
    project.item([&] {
        return new_item(
            Group, I_Name, "project-clone-item", I_Size, 12, 3.25, I_Border, 3, I_HelpText,
            "interface for testing and debugging the new features (will be removed when project "
            "is finished)",
            I_Item, button("clone-item"), I_Item, button("send-macro"), I_Item,
            new_item(Input, I_Name, "arg", I_Var, arg, dfString, sizeof arg, I_RSizeX, 1, I_End),
            I_End);
    });
}
