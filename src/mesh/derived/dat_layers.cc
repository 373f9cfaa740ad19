// The four layers of the calculator: the terms, the help, the user's names and the switches. Each
// is built when it is first asked for.
#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "mesh/derived/dat.hh"
#include "widgets/composite.hh"
#include "zolpa/mesh/selector.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::dat;

// ---- the help lists

namespace
{

struct Note {
    std::string label, text;
};

// A list has a fixed first label with its base value. Entry i has the value base + 1 + i.
struct HelpList {
    ITEM *DAT::*combo;
    int DAT::*highest;
    int base;
    const char *name, *heading, *method, *title;
    std::vector<Note> (*notes)(const DAT *);

    ITEM *make(DAT *dat, double y) const
    {
        const BUTTON_LABEL labels[] = {{base, heading}, {}};
        watch(dat->*combo, send(ComboButton, "new-instance", method, dat, name, labels));
        send(dat->*combo, "set-pref-size", 5.0, 1.0);
        send(dat->*combo, "set-pref-pos", 0.25, y);
        dat->*highest = base;
        refresh(dat);
        return dat->*combo;
    }

    void refresh(DAT *dat) const
    {
        if (!(dat->*combo)) return;
        while (dat->*highest > base) send(dat->*combo, "remove-label", (dat->*highest)--);
        for (const Note &note : notes(dat)) {
            BUTTON_LABEL label = {++(dat->*highest), note.label.c_str()};
            send(dat->*combo, "add-label", &label);
        }
    }

    // The body of the list's method.
    void *explain_choice() const
    {
        ZL_RECEIVER(DAT);
        ITEM *list = static_cast<DAT *>(self)->*combo;
        if (!list) return self.done();
        int value = base;
        send(list, "get-value", &value);
        const std::vector<Note> all = notes(self);
        if (size_t i = value - base - 1; i < all.size()) g_infobox(title, all[i].text.c_str());
        send(list, "set-value", base);
        return self.done();
    }
};

std::vector<Note> command_notes(const DAT *dat)
{
    std::vector<Note> notes;
    for (const DAT_EL_COMM &row : rows(dat->el_comm))
        notes.push_back({row.name, format("example %s:\n%s", row.name, row.help)});
    return notes;
}

std::vector<Note> function_notes(const DAT *dat)
{
    std::vector<Note> notes;
    for (const FUNCTION_ENTRY *entry : entries<FUNCTION_ENTRY>(dat->data_functions))
        notes.push_back(
            {entry->fdata->name, format("data function %s:\ndim of value: %d", entry->fdata->name,
                                        entry->fdata->dimension_of_value)});
    return notes;
}

std::vector<Note> user_notes(const DAT *dat)
{
    std::vector<Note> notes;
    for (const DAT_USR_FUNC &row : rows(dat->usr_func))
        notes.push_back({row.name, format("user function %s:\n%s", row.name, row.command)});
    return notes;
}

// clang-format off
constexpr HelpList commands = {&DAT::el_comm_combo, &DAT::el_comm_count, 100, "el_comm",
    "commands:", "help-elementary-commands", "DAT show: commands", command_notes};
constexpr HelpList functions = {&DAT::data_func_combo, &DAT::data_func_count, 200, "dat_func",
    "data functions:", "help-data-functions", "DAT show: data functions", function_notes};
constexpr HelpList user_functions = {&DAT::usr_func_combo, &DAT::usr_func_count, 300, "dat_usr_func",
    "user functions:", "help-user-functions", "DAT show: user functions", user_notes};
// clang-format on

} // namespace

void zl::dat::refresh_help_lists(DAT *dat)
{
    for (const HelpList *list : {&commands, &functions, &user_functions}) list->refresh(dat);
}

void dat_generate_function_label_list(DAT *dat)
try {
    functions.refresh(dat);
} catch (...) {
    without_memory(__func__);
}

/// Explains the command that is chosen in the help layer.
extern "C" void *dat_help_elementary_commands()
{
    return commands.explain_choice();
}
ZL_METHOD(Dat, "help-elementary-commands", dat_help_elementary_commands, 0);

/// Explains the function of the mesh that is chosen in the help layer.
extern "C" void *dat_help_data_functions()
{
    return functions.explain_choice();
}
ZL_METHOD(Dat, "help-data-functions", dat_help_data_functions, 0);

/// Shows the term behind the name that is chosen in the layer of the user's names.
extern "C" void *dat_help_user_functions()
{
    return user_functions.explain_choice();
}
ZL_METHOD(Dat, "help-user-functions", dat_help_user_functions, 0);

// ---- the layers

namespace
{

ITEM *button(const void *target, const char *name, const char *method, double width, double x,
             double y)
{
    return new_item(Button, I_Name, name, I_Method, method, I_Instance, target, I_Size, width, 1.0,
                    I_Pos, x, y, I_End);
}

ITEM *layer_button(DAT *dat, const char *name, const char *method, double x)
{
    ITEM *item = button(dat, name, method, 3, x, 5.5);
    send(item, "set-action", "pop-layer-action");
    return item;
}

ITEM *check_box(const char *name, int *variable, double y)
{
    return new_item(Checkbox, I_Name, name, I_Var, variable, I_Size, 4.0, 1.0, I_Pos, 0.25, y,
                    I_End);
}

void add_items(LAYER *layer, std::initializer_list<ITEM *> items)
{
    for (ITEM *item : items) send(layer, "add-inter", item);
}

void add_input(LAYER *layer, const char *caption, const char *name, char *text, double y)
{
    add_items(layer, {new_item(StaticText, I_Text, caption, I_Size, 2.2, 1.0, I_Pos, 0.2, y, I_End),
                      new_item(Input, I_Name, name, I_Var, text, dfString, DAT_TEXT_SIZE, I_SizeX,
                               7.2, I_Pos, 2.6, y, I_End)});
}

LAYER *make_main_layer(DAT *dat)
{
    LAYER *layer =
        new_item(Layer, I_Name, format("DAT %s", dat->name).c_str(), I_FillMode, mfNorthWest,
                 I_Size, 10.5, 7.0, I_Pos, 0.75, 14.0, I_ColorIndex, BLUE_COLOR, I_End);
    add_input(layer, "set", "set string", dat->set_string, 1.2);
    add_input(layer, "function", "func string", dat->function_string, 2.4);
    ITEM *evaluate = button(dat, "evaluate", "evaluate-send", 7.2, 2.6, 3.6);
    send(evaluate, "set-color-index", BLUE_COLOR);
    add_items(layer, {evaluate, button(dat, "clear", "clear-send", 2.2, 0.2, 3.6),
                      layer_button(dat, "help", "add-help-layer", 0.2),
                      layer_button(dat, "user fcts.", "add-usr-func-layer", 3.5),
                      layer_button(dat, "switches", "add-switches-layer", 6.8)});
    return layer;
}

// A layer beside the main one, with a button "dismiss" at its bottom.
LAYER *side_layer(const DAT *dat, const char *name, double width, double height, double dx,
                  double dy, std::initializer_list<ITEM *> items)
{
    const LAYER *main = dat->main_layer;
    const double x = main ? main->constr_pos[0] : 1, y = main ? main->constr_pos[1] : 8;
    LAYER *layer = new_item(Layer, I_Name, name, I_FillMode, mfNorthWest, I_Size, width, height,
                            I_Pos, std::max(x + dx, 0.0), y + dy, I_End);
    add_items(layer, items);
    add_items(layer, {button(layer, "dismiss", "hide", width - 1, 0.25, height - 1.5)});
    return layer;
}

LAYER *make_switches_layer(DAT *dat)
{
    return side_layer(dat, "DAT switches", 5, 8, 6, 7,
                      {button(dat, "hide DAT", "hide-send", 4, 0.25, 4.8),
                       check_box("drawing", &standard_manager->graphic_enabled, 1.2),
                       check_box("calc bounds", &dat->calc_bounds, 2.5),
                       check_box("calc error", &dat->calc_error, 3.5)});
}

LAYER *make_help_layer(DAT *dat)
{
    return side_layer(dat, "DAT help", 6, 8, -1, 7,
                      {button(dat, "general", "help-send", 5, 0.25, 1.2), commands.make(dat, 2.5),
                       functions.make(dat, 3.5),
                       button(dat, "show all", "show-debug-info-send", 5, 0.25, 4.8)});
}

LAYER *make_usr_func_layer(DAT *dat)
{
    return side_layer(dat, "DAT user fcts", 6, 7, 2.5, 6,
                      {user_functions.make(dat, 1.2),
                       button(dat, "write", "write-user-functions-send", 5, 0.25, 2.5),
                       button(dat, "read", "read-user-functions-send", 5, 0.25, 3.5)});
}

// The body of a method that shows a layer.
void *show_layer(LAYER *DAT::*field, LAYER *(*make)(DAT *))
{
    ZL_RECEIVER(DAT);
    if (g_batch_mode) return self.done();
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.done(nullptr);
    LAYER *&layer = static_cast<DAT *>(self)->*field;
    if (!layer) {
        watch(layer, make(self));
        send(manager, "add-layer", layer);
    }
    send(layer, "update");
    send(layer, "show");
    return self.done();
}

void *show_note(const char *title, const char *text)
{
    ZL_RECEIVER(DAT);
    g_infobox(title, text);
    return self.done();
}

std::array<LAYER **, 4> layers_of(DAT *dat)
{
    return {&dat->main_layer, &dat->help_layer, &dat->usr_func_layer, &dat->switches_layer};
}

} // namespace

void zl::dat::remove_layers(DAT *dat)
{
    for (const HelpList *list : {&commands, &functions, &user_functions})
        watch(dat->*list->combo, nullptr);
    for (LAYER **place : layers_of(dat)) close_layer(*place);
}

/// Shows the layer in which the user types the terms.
extern "C" void *dat_use_send()
{
    return show_layer(&DAT::main_layer, make_main_layer);
}
ZL_METHOD(Dat, "use-send", dat_use_send, 0);

/// Shows the layer with the switches: for drawing, and for the bounds of terms.
extern "C" void *dat_add_switches_layer()
{
    return show_layer(&DAT::switches_layer, make_switches_layer);
}
ZL_METHOD(Dat, "add-switches-layer", dat_add_switches_layer, 0);

/// Shows the layer that lists the commands and the functions of the mesh.
extern "C" void *dat_add_help_layer()
{
    return show_layer(&DAT::help_layer, make_help_layer);
}
ZL_METHOD(Dat, "add-help-layer", dat_add_help_layer, 0);

/// Shows the layer that lists the names that DEF has given to terms.
extern "C" void *dat_add_usr_func_layer()
{
    return show_layer(&DAT::usr_func_layer, make_usr_func_layer);
}
ZL_METHOD(Dat, "add-usr-func-layer", dat_add_usr_func_layer, 0);

/// Hides all layers of the calculator.
extern "C" void *dat_hide_send()
{
    ZL_RECEIVER(DAT);
    for (LAYER **place : layers_of(self))
        if (*place) send(*place, "hide");
    return self.done();
}
ZL_METHOD(Dat, "hide-send", dat_hide_send, 0);

/// Explains in a box how terms are written.
extern "C" void *dat_help_send()
{
    return show_note("DAT help",
                     "In the two large input fields the\nset of interest (as characteristic\n"
                     "function) and the function on it\ncan be specified.\n"
                     "Clicking on `evaluate' evaluates the\ntwo terms. To reset both just click\n"
                     "on `clear'.\n\nThe set and the function must be\n"
                     "specified in prefix notation using\nbrackets, e.g.\n"
                     "  MULT(x,y) - product of x and y\n  LEQ(ADD(x,y),0.5) - (x+y) < 0.5\n\n"
                     "To get a short description of each\ncommand/data function click on\n"
                     "the corresponding buttons below.\n");
}
ZL_METHOD(Dat, "help-send", dat_help_send, 0);

/// Says in a box that names cannot be read from a file.
extern "C" void *dat_read_user_functions_send()
{
    return show_note("DAT", "reading of user functions not yet implemented");
}
ZL_METHOD(Dat, "read-user-functions-send", dat_read_user_functions_send, 0);

/// Says in a box that names cannot be written to a file.
extern "C" void *dat_write_user_functions_send()
{
    return show_note("DAT", "writing of user functions not yet implemented");
}
ZL_METHOD(Dat, "write-user-functions-send", dat_write_user_functions_send, 0);

/// Prints the terms as they were understood, and all commands and functions.
extern "C" void *dat_show_debug_info_send()
{
    ZL_RECEIVER(DAT);
    dat_show_debug(self);
    return self.done();
}
ZL_METHOD(Dat, "show-debug-info-send", dat_show_debug_info_send, 0);
