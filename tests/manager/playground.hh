// Three layers with every widget, for tests in which a user does anything at all. What the buttons
// do is what clients do: ask, compute for a while, and delete the panel or the very item that acts.
#pragma once

#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "kernel/objects/class.hh"
#include "manager/items/members.hh"
#include "manager/macros/hotkeys.hh"
#include "manager/standard.hh"
#include "menus/menu.hh"
#include "objects.hh"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/widgets.h"
#include "zolpa/widgets/icon_button.h"

using zl::send;

struct PLAYGROUND {
    INSTANCE_FIELDS
    LAYER *layer, *lists, *editors;
    int whole, flag, bits, first_row;
    float real;
    double length, angle, part;
    char text[12];
    VEC4 color;
};

ZL_CLASS(Playground, TreeObject, PLAYGROUND);

namespace zl::test
{

inline ITEM *as_button(CLASS *isa, PLAYGROUND *self, const char *method)
{
    return new_item(isa, I_Name, method, I_Instance, self, I_Method, method, I_SizeX, 2.4, I_End);
}

inline GROUP *new_page(const char *name, ITEM *item)
{
    return new_item(Group, I_Name, name, I_Size, MENU_MAX_SIZE, 1.5, I_Border, bfBorder, I_Item,
                    item, I_End);
}

inline ITEM *new_selector(PLAYGROUND *self)
{
    SELECTOR *selector = send(Selector, "new-instance", "pages");
    send(selector, "set-pref-size", 6.0, 1.0);
    for (const char *name : {"one", "two"}) {
        ITEM *field = new_item(Input, I_Name, name, I_Var, &self->whole, dfInt, 8, I_End);
        BUTTON *button = send(selector, "add-group", new_page(name, field), 3.0, 1.0);
        if (!selector->current) send(selector, "active-this", button);
    }
    return reinterpret_cast<ITEM *>(selector);
}

inline void add_buttons(GROUP *group, PLAYGROUND *self)
{
    static const BUTTON_LABEL labels[] = {{0, "zero"}, {1, "one"}, {2, "two"}, {0, nullptr}};
    for (const char *method : {"ask", "note", "compute", "shrink", "rebuild", "end-me", "dialog"})
        send(group, "add-inter", as_button(Button, self, method));
    for (CLASS *isa : {Bigbutton, Step_Button})
        send(group, "add-inter", as_button(isa, self, "touched"));
    send(group, "add-inter", as_button(Prompt, self, "read"));
    ITEM *icon = as_button(IconButton, self, "touched");
    send(icon, "set-icon", "C(U)M(0,0)L(1,1)M(.5,.5)O(.1)");
    send(group, "add-inter", icon);
    for (CLASS *isa : {Cycle_Button, ComboButton})
        send(group, "add-inter",
             new_item(isa, I_Name, "choice", I_Instance, self, I_Method, "choose", I_LabelList,
                      labels, I_SizeX, 2.4, I_End));
    send(group, "add-inter", new_item(Checkbox, I_Name, "flag", I_Var, &self->flag, I_End));
    CHECKFIELD *field = new_item(CheckField, I_Name, "bits", I_Var, &self->bits, I_MaskMode,
                                 CHECK_EXCLUSIVE, I_Size, 5.0, 1.0, I_End);
    for (int bit : {1, 2}) send(field, "new-checkbox", bit == 1 ? "bit 1" : "bit 2", bit, nullptr);
    send(group, "add-inter", field);
    send(group, "add-inter",
         new_item(Radio, I_Name, "radio", I_Size, 5.0, 1.0, I_Item,
                  as_button(Button, self, "touched"), I_Item, as_button(Button, self, "expert"),
                  I_End));
}

inline void add_values(GROUP *group, PLAYGROUND *self)
{
    const double all = MENU_MAX_SIZE;
    auto add = [group](ITEM *item) { send(group, "add-inter", item); };
    add(new_item(Ruler, I_Name, "whole", I_SizeX, all, I_Var, &self->whole, dfInt, I_Instance, self,
                 I_Method, "touched", I_End));
    add(new_item(Ruler, I_Name, "angle", I_SizeX, all, I_EvalFn, g_eval_angle_fn, g_eval_angle_fn,
                 I_Scale, 90.0, I_Var, &self->angle, dfDouble, I_End));
    add(new_item(Slider, I_Name, "part", I_SizeX, all, I_Var, &self->part, dfDouble, I_BarColorRGB,
                 0.2, 0.5, 0.9, I_End));
    add(new_item(Bounded_Ruler, I_Name, "real", I_SizeX, all, I_Var, &self->real, dfFloat, I_End));
    add(new_item(Scrollbar, I_Name, "row", I_SizeX, all, I_Var, &self->first_row, dfInt,
                 I_TotalSize, 30.0, I_BarSize, 4.0, I_End));
    add(new_item(Input, I_Name, "length", I_SizeX, 5.0, I_Var, &self->length, dfDouble, 12,
                 I_PrintFormat, "%2$s %1$g m", I_End));
    add(new_item(Input, I_Name, "text", I_SizeX, 5.0, I_Var, self->text, dfString,
                 int(sizeof self->text), I_End));
    add(new_item(::Line, I_Name, "line", I_SizeX, all, I_End));
    add(new_item(Textmessage, I_Text, "message", I_SizeX, 5.0, I_FillMode, mfNorthWest, I_End));
    add(new_item(StaticText, I_Text, "static", I_SizeX, 4.0, I_FillMode, mfNorthWest, I_HelpText,
                 "A text.", I_End));
    add(new_item(Rectangle, I_Name, "colour", I_ColorRGB, 0.9, 0.2, 0.2, I_End));
}

// Each layer belongs to the manager alone.
inline LAYER *show_layer(LAYER *layer)
{
    send(standard_manager, "add-layer", layer);
    send(layer, "delete");
    return layer;
}

// File lists stay out: the user would write files wherever he got to.
inline LAYER *new_editors(PLAYGROUND *self)
{
    LAYER *layer = new_item(Layer, I_Name, "editors", I_Size, 9.5, 10.0, I_Pos, 2.5, 12.0, I_End);
    ITEM *color = send(ColorAlpha_Sel, "new-instance", "paint", self->color);
    ITEM *plane = send(Plane, "new-instance", &self->whole, &self->first_row, "plane");
    ITEM *sphere =
        send(Sphere, "new-instance", &self->part, &self->angle, nullptr, nullptr, "sphere");
    for (ITEM *item : {color, plane, sphere}) {
        send(item, "set-pref-size", item == color ? 9.0 : 4.5, 4.25);
        send(item, "set-instance", self);
        send(item, "set-method", "touched");
        send(layer, "add-inter", item);
    }
    return layer;
}

inline void add_layers(PLAYGROUND *self)
{
    self->editors = show_layer(new_editors(self));
    const double all = MENU_MAX_SIZE;
    GROUP *buttons = new_item(Group, I_Name, "buttons", I_Size, all, 7.0, I_End);
    GROUP *values =
        new_item(Group, I_Name, "values", I_Size, all, 8.5, I_Border, bfBorder | bfTitle, I_End);
    add_buttons(buttons, self);
    add_values(values, self);
    self->layer =
        show_layer(new_item(Layer, I_Name, "everything", I_Size, 11.0, 20.0, I_Pos, 0.5, 25.5,
                            I_Item, new_selector(self), I_Item, buttons, I_Item, values, I_End));

    XLIST *list = send(XList, "new-instance", "chosen", self, "list");
    PURELIST *plain = send(PureList, "new-instance", "touched", self, "plain");
    for (const char *entry : {"alpha", "alpine", "beta", "gamma", "delta", "epsilon", "zeta"}) {
        send(list, "add-to-list", entry);
        send(plain, "add-to-list", entry, 0, LIST_SORTED, nullptr, nullptr);
    }
    send(plain, "set-pref-size", all, 3.0);
    self->lists = show_layer(new_item(Layer, I_Name, "lists", I_Size, 8.0, 10.0, I_Pos, 3.0, 26.0,
                                      I_Item, plain, I_Item, list, I_End));
}

inline PLAYGROUND *new_playground()
{
    PLAYGROUND *self = send(Playground, "new-instance", "playground");
    if (zl::test::item_at("/main/top-row")) { // the menus lead to files, and to what stays
        zl::release_hotkeys(zl::standard_manager);
        zl::test::show_page("opts");
        for (std::string page : {"light", "surf", "trans", "manag"})
            send(zl::test::item_at("/main/top-row/" + page), "set", INACTIVE);
    }
    add_layers(self);
    return self;
}

// A number from the environment.
inline unsigned setting(const char *name, unsigned otherwise)
{
    const char *value = getenv(name);
    return value ? unsigned(strtoul(value, nullptr, 10)) : otherwise;
}

} // namespace zl::test

// ---- what the widgets ask for

extern "C" inline void *playground_display()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    return self.done();
}
ZL_METHOD(Playground, "display", playground_display, 0);

extern "C" inline void *playground_touched()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    return self.done();
}
ZL_METHOD(Playground, "touched", playground_touched, 0);

extern "C" inline void *playground_read(char *line)
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    g_strfree(line);
    return self.done();
}
ZL_METHOD(Playground, "read", playground_read, 0);

// Refuses one of the choices.
extern "C" inline void *playground_choose(int value)
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    return value == 1 ? self.done(nullptr) : self.done();
}
ZL_METHOD(Playground, "choose", playground_choose, 0);

extern "C" inline void *playground_ask()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    g_msgbox("Question", "Shall it be so?", mbfYes | mbfNo | mbfRecursive);
    return self.done();
}
ZL_METHOD(Playground, "ask", playground_ask, 0);

extern "C" inline void *playground_note()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    g_infobox("Note", "That is how it is.");
    return self.done();
}
ZL_METHOD(Playground, "note", playground_note, 0);

extern "C" inline void *playground_dialog()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    ITEM *field = new_item(Input, I_Name, "value", I_Var, &self->length, dfDouble, 10, I_End);
    g_dialogbox("Dialog", new_item(Group, I_Name, "fields", I_Size, 5.0, 1.0, I_Item, field, I_End),
                5, 1, mbfOk | mbfCancel);
    return self.done();
}
ZL_METHOD(Playground, "dialog", playground_dialog, 0);

extern "C" inline void *playground_compute()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    int step = 0;
    MANAGER *manager = zl::standard_manager;
    send(manager, "disable-menu", &step, 0.0, 9.0, int(dfInt));
    while (step < 9 && send(manager, "process-events", nullptr)) step++;
    send(manager, "enable-menu");
    return self.done();
}
ZL_METHOD(Playground, "compute", playground_compute, 0);

// Experts' items come and go.
extern "C" inline void *playground_expert()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    send(zl::standard_manager, "set-user-level", 1 - zl::standard_manager->user_level);
    return self.done();
}
ZL_METHOD(Playground, "expert", playground_expert, 0);

extern "C" inline void *playground_shrink()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    const bool is_small = self->layer->constr_size[1] < 12;
    send(self->layer, "set-constr-size", is_small ? 11.0 : 6.0, is_small ? 20.0 : 9.0);
    return self.done();
}
ZL_METHOD(Playground, "shrink", playground_shrink, 0);

// The button that asks for it goes, too.
extern "C" inline void *playground_rebuild()
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    send(self->layer, "remove");
    send(self->lists, "remove");
    send(self->editors, "remove");
    zl::test::add_layers(self);
    return self.done();
}
ZL_METHOD(Playground, "rebuild", playground_rebuild, 0);

extern "C" inline void *playground_end_me(ITEM *button)
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    send(button->group, "remove-inter", button);
    send(button, "delete");
    return self.done();
}
ZL_METHOD(Playground, "end-me", playground_end_me, 0);

extern "C" inline void *playground_chosen(XLIST *list)
{
    zl::Self<PLAYGROUND> self(zl::on_instance);
    if (list->result) send(list, "remove-from-list", list->result);
    return self.done();
}
ZL_METHOD(Playground, "chosen", playground_chosen, 0);
