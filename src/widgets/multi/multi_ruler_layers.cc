// The windows of a MultiRuler: its settings, the list of its variables, and the help.
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "widgets/composite.hh"
#include "widgets/multi/multi.hh"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/new_item.h"
#include "zolpa/widgets/texts.h"

using namespace zl;

HelpWindow zl::multi_ruler_help = {
    "multiruler",
    " General Buttons\n   ? : show this help\n   Configure : configure the ruler\n"
    "   Activate : select variable to activate\n   Deactivate : deactivate active variable\n"
    "   * Mode : switch scale-/ value-mode\n\n"
    " Scale Mode Interactives\n   Ruler: set viewing position\n   In : zoom in\n"
    "   Out : zoom out\n   Def : rescale to default area\n"
    "    Val : rescale so that all variables are visible\n\n"
    " Value Mode Interactives\n   Ruler : determine active variable\n\n"
    " Mouse Button Actions \n Value Mode (default)\n    left : activate variable\n"
    "   drag left: change variable value\n   S-left : deactivate variable\n"
    " Scale Mode (Ctrl+) \n    drag left : move area\n   drag right : zoom area\n"
    " Alt+Left : change mode",
    21};

namespace
{

ITEM *dismiss_button(const char *name, MULTIRULER *ruler, const char *method)
{
    return new_item(Button, I_Name, name, I_Label, "dismiss", I_Instance, ruler, I_Method, method,
                    I_RSizeX, 0.5, I_FillMode, mfSouthEast, I_Redraw, 0, I_End);
}

// ---- the settings

struct Setting {
    const char *row, *text_name, *text, *field_name;
    void *variable;
    int type = dfDouble;
};

void add_row(GROUP *group, const Setting &setting, ITEM *control)
{
    send(group, "add-inter",
         new_item(Group, I_Name, setting.row, I_Size, 7, 1, I_RSizeX, 1, I_Item,
                  new_item(StaticText, I_Name, setting.text_name, I_Text, setting.text, I_Size, 3.8,
                           1, I_FillMode, mfNorthWest, I_End),
                  I_Item, control, I_End));
}

GROUP *add_section(LAYER *layer, const char *label, double height)
{
    GROUP *group = new_item(Group, I_Name, "me-config", I_Label, label, I_Size, 7.5, height,
                            I_RSizeX, 1, I_Border, bfBorder | bfTitle, I_Redraw, 0, I_End);
    send(layer, "add-inter", group);
    return group;
}

void add_fields(GROUP *group, void *target, const char *method,
                std::initializer_list<Setting> settings)
{
    for (const Setting &setting : settings)
        add_row(group, setting,
                new_item(Input, I_Name, setting.field_name, I_Var, setting.variable, setting.type,
                         20, I_Instance, target, I_Method, method, I_Size, MENU_MAX_SIZE, 1,
                         I_End));
}

ITEM *scale_button(MULTIRULER *ruler)
{
    const BUTTON_LABEL kinds[] = {
        {0, "no scale"}, {1, "scale"}, {2, "labeled scale"}, {0, nullptr}};
    ITEM *button = send(Cycle_Button, "new-instance", "configure-scaling", ruler,
                        "cycle scale mode", &kinds[0]);
    const int flags = ruler->pure->flags;
    send(button, "set-pref-size", MENU_MAX_SIZE, 1.0);
    send(button, "set-value", !(flags & PMR_DRAW_SCALE) ? 0 : flags & PMR_LABEL_TICKS ? 2 : 1);
    return button;
}

LAYER *new_config_layer(MULTIRULER *ruler)
{
    LAYER *layer = new_item(Layer, I_Name, format("config-%s", ruler->name).c_str(), I_Label,
                            format("Config: %s", ruler->name).c_str(), I_Size, 8.5, 17, I_Item,
                            dismiss_button("close-config", ruler, "close-config"), I_End);
    RULERCONFIG *config = ruler->config;
    add_fields(add_section(layer, ruler->isa->name, 5.25), ruler, "set-pmr-visarea",
               {{"offset-group", "offset- input", "offset:", "offset input", &config->offset},
                {"scale-group", "scale-text", "scale:", "scale-input", &config->scale},
                {"zoom-group", "zoom-text", "zoom factor:", "zoom-input", &ruler->zoom},
                {"pos-group", "pos-text", "center pos:", "position", &ruler->position}});
    add_fields(add_section(layer, "Value-Ruler Defaults", 4.25), ruler, "set-pmr-visarea",
               {{"default-step-group", "default-step-text", "default scale:", "default-step-input",
                 &config->step_size},
                {"default-min-group", "default-min-text", "default min:", "default-min-input",
                 &config->min_value},
                {"default-max-group", "default-max-text", "default max:", "default-max-input",
                 &config->max_value}});
    GROUP *scaling = add_section(layer, "Scaling", 5.25);
    add_row(scaling, {"scale-offset-group", "scale-type-text", "scale type:", nullptr, nullptr},
            scale_button(ruler));
    PMR_SCALE *scale = ruler->pure->scale;
    add_fields(scaling, ruler->pure, "update",
               {{"scale-offset-group", "scale-offset-text", "scale offset:", "scale-offset",
                 &scale->tick_offset},
                {"scale-stepping-group", "scale-stepping-text", "scale step:", "scale step",
                 &scale->tick_step},
                {"scale-label-group", "scale-label-text", "label distance:", "scale-labels",
                 &scale->label_distance, dfInt}});
    return layer;
}

void make_value_list(MULTIRULER *ruler)
{
    watch(ruler->value_list,
          new_item(XList, I_Name, "select value", I_Instance, ruler, I_Method, "eval-value-xlist",
                   I_Size, MENU_MAX_SIZE, MENU_MAX_SIZE, I_End));
    watch(ruler->value_list_layer, new_item(Layer, I_Name, "select value to activate", I_Size, 8.5,
                                            10, I_Redraw, 0, I_Item, ruler->value_list, I_End));
}

} // namespace

/// Opens the window with the settings of the ruler.
extern "C" void *multiruler_open_config()
{
    ZL_RECEIVER(MULTIRULER);
    if (!standard_manager) return self.fail("multiruler open-config: manager not available");
    if (!self->config_layer) watch(self->config_layer, new_config_layer(self));
    send(self->config_layer, "update");
    send(self->config_layer, "show");
    return self.done();
}
ZL_METHOD(MultiRuler, "open-config", multiruler_open_config, 0);

extern "C" void *multiruler_close_config()
{
    ZL_RECEIVER(MULTIRULER);
    if (!standard_manager) return self.fail("multiruler close-config");
    if (self->config_layer) send(self->config_layer, "hide");
    return self.done();
}
ZL_METHOD(MultiRuler, "close-config", multiruler_close_config, 0);

// ---- the list of the variables

/// Opens a list from which the user chooses the active variable.
extern "C" void *multiruler_open_value_xlist()
{
    ZL_RECEIVER(MULTIRULER);
    if (!standard_manager) return self.fail("multiruler open-value-xlist: manager not available");
    if (!self->value_list_layer) make_value_list(self);
    send(self->value_list, "remove-list");
    DecimalPoint point;
    for (const MR_DESCR *variable : objects_of<MR_DESCR>(self->family)) {
        std::string text = format("(%f)", g_vhdl_get_double(variable->vhdl));
        if (variable->name) text = format("%s %s", variable->name, text.c_str());
        send(self->value_list, "add-key-to-list", text.c_str(), variable->id);
    }
    send(self->value_list_layer, "show");
    send(self->value_list, "activate-input");
    return self.done();
}
ZL_METHOD(MultiRuler, "open-value-xlist", multiruler_open_value_xlist, 0);

extern "C" void *multiruler_eval_value_xlist()
{
    ZL_RECEIVER(MULTIRULER);
    if (!standard_manager) return self.fail("multiruler eval-value-xlist: manager not available");
    XLIST *list = self->value_list;
    if (!list) return self.done();
    const bool has_choice = list->result && list->list->chosen >= 0;
    const int id = list->result_key;
    send(list, "remove-list");
    send(self->value_list_layer, "hide");
    if (has_choice) send(self, "activate-variable", id);
    return self.done();
}
ZL_METHOD(MultiRuler, "eval-value-xlist", multiruler_eval_value_xlist, 0);

// ---- help

bool HelpWindow::open(MULTIRULER *ruler)
{
    if (!standard_manager) return error(Report("%s open help: manager not available.", class_name));
    if (!layer) {
        opener = ruler;
        watch(layer, new_item(Layer, I_Name, "Help", I_Redraw, 0, I_Size, 11, height, I_Item,
                              dismiss_button("clase-layer", ruler, "close-help"), I_Item,
                              new_item(Textmessage, I_Name, "textmessage", I_Text, text, I_Align,
                                       afLeft, I_Size, MENU_MAX_SIZE, MENU_MAX_SIZE, I_End),
                              I_End));
    }
    return bool(send(layer, "show"));
}

bool HelpWindow::close()
{
    if (!standard_manager) return error(Report("%s close-help: manager not available", class_name));
    const bool was_open = layer;
    forget(opener);
    return was_open;
}

// Its button would have nobody to send to.
void HelpWindow::forget(const void *ruler)
{
    if (ruler == opener) close_layer(layer);
}

/// Opens a window that explains the ruler.
extern "C" void *multiruler_open_help()
{
    Self<MULTIRULER> self(on_instance);
    return self ? self.done_if(multi_ruler_help.open(self)) : self.refuse();
}
ZL_METHOD(MultiRuler, "open-help", multiruler_open_help, 0);

extern "C" void *multiruler_close_help()
{
    Self<MULTIRULER> self(on_instance);
    return self ? self.done_if(multi_ruler_help.close()) : self.refuse();
}
ZL_METHOD(MultiRuler, "close-help", multiruler_close_help, 0);
