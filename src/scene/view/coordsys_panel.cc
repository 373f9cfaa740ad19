// The layers in which the user configures a coordinate system, and the project that adds one.
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "zolpa/scene/coordsys.h"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

constexpr const char *axis_names[] = {"x-Direction", "y-Direction", "z-Direction"};

template <class Record> Record *filled(Record *group, std::initializer_list<ITEM *> items)
{
    for (ITEM *item : items) send(group, "add-inter", item);
    return group;
}

ITEM *group(const char *name, int border, double height, std::initializer_list<ITEM *> items)
{
    return filled<ITEM>(new_item(Group, I_Name, name, I_Border, border, I_RSizeX, 1.0, I_SizeY,
                                 height, I_FillMode, mfNorthWest, I_End),
                        items);
}

ITEM *button(const char *name, const char *method, const void *target, double width,
             const char *help, int fill_mode = mfNorthWest)
{
    return new_item(Button, I_Name, name, I_Method, method, I_Instance, target, I_RSizeX, width,
                    I_FillMode, fill_mode, I_HelpText, help, I_End);
}

ITEM *input(const char *name, void *variable, int type, int size, const char *pattern, double width,
            const char *help)
{
    return new_item(Input, I_Name, name, I_Var, variable, type, size, I_PrintFormat, pattern,
                    I_RSizeX, width, I_FillMode, mfNorthWest, I_HelpText, help, I_End);
}

template <class... Tags> ITEM *ruler(const char *name, double *variable, double width, Tags... tags)
{
    return new_item(Ruler, I_Name, name, I_Var, variable, dfDouble, I_RSizeX, width, I_FillMode,
                    mfNorthWest, tags..., I_End);
}

// ---- the expert's layer of one axis

ITEM *places_field(const char *name, int *places, int i)
{
    const char a = "xyz"[(i + 1) % 3], b = "xyz"[(i + 2) % 3];
    std::string help = "Each box stands for one place\nof the axis:\n";
    ITEM *field = new_item(CheckField, I_Name, name, I_Var, places, I_Border, 3, I_Size, 5.75, 4.25,
                           I_MaskMode, CHECK_INDEPENDENT, I_End);
    auto add_box = [&](const char *label, int place, double width) {
        ITEM *box = new_item(Checkbox, I_Name, label, I_RSize, width, 1.0 / 3, I_End);
        send(field, "insert-checkbox", box, place);
    };
    int place = CS_MIN_MIN;
    for (const char *label : {"< <", "< >", "> <", "> >"}) {
        add_box(label, place, 0.5);
        place *= 2;
        help += format("%s : at %s %c and %s %c\n", label, label[0] == '<' ? "minimal" : "maximal",
                       a, label[2] == '<' ? "minimal" : "maximal", b);
    }
    add_box("Variable", CS_VARIABLE, 1);
    send(field, "set-help-text", (help + "Variable : the middle axis").c_str());
    send(field, "calc-inter");
    return field;
}

ITEM *mark_text_group(COORDSYS *system, int i)
{
    ITEM *texts = group("Mark-Text", 3, 5.25, {});
    for (int j = 0; j < 3; j++)
        if (j != i)
            filled(texts, {ruler(format("%c-Trans", "xyz"[j]).c_str(), &system->text_offset[i][j],
                                 1, I_HelpText, "Change the text position of\nthe axis marks.")});
    return filled(texts,
                  {input("first-txt-on", &system->first[i], dfInt, 20, "First Mark: %d", 0.5,
                         "Start to show the values at\nthe given mark"),
                   input("skip-txt-each", &system->skip[i], dfInt, 20, "Skip %d Mark(s)", 0.5,
                         "Skip the the values each\ngiven mark"),
                   input("Output-Format", system->formats[i], dfString, CS_TEXT_SIZE, "Format: %s",
                         1, "The Print-Format for the mark\nvalues. f.e. %5f")});
}

LAYER *expert_layer(COORDSYS *system, int i)
{
    LAYER *layer =
        new_item(Layer, I_Name, format("Expert-Config: %s", axis_names[i]).c_str(), I_Size, 12.0,
                 16.5, I_Pos, 6.0, 10.5, I_FillMode, mfMouseRelative, I_End);
    return filled(layer, {places_field("Enable", &system->positions[i], i),
                          places_field("Marks", &system->mark_places[i], i),
                          places_field("Labels", &system->label_places[i], i),
                          places_field("Arrows", &system->arrows[i], i), mark_text_group(system, i),
                          button("dismiss", "hide", layer, 1, "Close the Expert-Config Layer.",
                                 mfSouthEast)});
}

// ---- the main layer

ITEM *axis_group(COORDSYS *system, int i)
{
    if (!system->expert_layers[i]) watch(system->expert_layers[i], expert_layer(system, i));
    constexpr const char *range_help = "Enter the Min/Max-Values \nfor the coord axis.";
    return group(axis_names[i], 3, 3.25,
                 {input("min", &system->min[i], dfDouble, 25, "Min: %f", 0.35, range_help),
                  input("max", &system->max[i], dfDouble, 25, "Max: %f", 0.35, range_help),
                  input("marks", &system->marks[i], dfInt, 12, "Marks: %d", 0.3,
                        "Number of marks on the axis"),
                  input("Axis-Label", system->labels[i], dfString, CS_TEXT_SIZE, "Label: %s", 0.7,
                        "The label of the axis,\nonly shown, if the arrow on the \n"
                        "specified axis is enabled.(see Expert-Config)"),
                  button("Expert", "show", system->expert_layers[i], 0.3,
                         "Open the Expert-Config for\nthe specific axis.")});
}

ITEM *dimensions_group(COORDSYS *system)
{
    return group(
        "Axsis Dimensions", 1, 4.5,
        {ruler("Radius (% of Length)", &system->radius, 1, I_MinMax, 0.1, 100, I_Scale, 2, I_Offset,
               1, I_HelpText,
               "Radius of the axis in\npercentence of the length of the\nlongest axis."),
         ruler("Mark-Factor (to radius)", &system->mark_factor, 1, I_MinMax, 0, 100, I_Scale, 2,
               I_Offset, 1, I_HelpText,
               "The radius of the marks on \nthe axis, relative to the axis radius.\n"
               "Also value <= 1 are allowed."),
         ruler("Arrow-Size (to radius)", &system->arrow_size, 1, I_MinMax, 1, 100, I_HelpText,
               "The radius of the arrows on\nthe end of the axis, relative to the\naxis radius."),
         ruler("Arrow-Distance (to size)", &system->arrow_distance, 1, I_MinMax, 0, 100, I_Offset,
               0, I_HelpText,
               "The distance between the\narrows and the end of the axis.\n"
               "relative to the Arrow-Size\n")});
}

ITEM *position_group(COORDSYS *system)
{
    ITEM *positions = group("Variable Axis Position", 3, 4.25, {});
    send(positions, "set-help-text", "The Position of the Variable coordaxis.");
    for (int i = 0; i < 3; i++)
        filled(positions,
               {new_item(Checkbox, I_Name, "Abs-Pos", I_Var, &system->absolute[i], I_RSizeX, 0.2,
                         I_FillMode, mfNorthWest, I_End),
                ruler(axis_names[i], &system->variable_position[i], 0.8, I_Scale, 1, I_Offset, 0)});
    return positions;
}

ITEM *patch_group(COORDSYS *system)
{
    return group(
        "Patch-Mode only", 3, 2.25,
        {input("Discretesation", &system->discretisation, dfInt, 15, "Discret: %d", 0.5,
               "The number of patches\nused for one axis"),
         new_item(Checkbox, I_Name, "End rounded", I_Var, &system->end_rounded, I_RSizeX, 0.5,
                  I_HelpText,
                  "Round the end of the axis.\nThe axis will look much better in\nthe box-mode.",
                  I_End)});
}

} // namespace

/// Returns the layer with all settings. It is made at the first call, and belongs to the object.
extern "C" void *coordsys_create_config()
{
    ZL_RECEIVER(COORDSYS);
    if (self->config_layer) return self.done(self->config_layer);
    LAYER *layer = new_item(Layer, I_Name, format("%s: Config", self->name).c_str(), I_Size, 12.0,
                            24.25, I_End);
    if (!layer) return self.done(nullptr);
    watch(self->config_layer, layer);
    filled(layer, {button("set-3-sys", "set-3-sys-send", self, 0.5,
                          "Configure the coord-system with\n(default) 3 Middle Axis."),
                   button("set-boundary-sys", "set-bound-sys-send", self, 0.5,
                          "Configure the coord-system as\na box looking system."),
                   button("dismiss", "hide", layer, 0.5, "Close the Config Layer.", mfSouthEast),
                   axis_group(self, 0), axis_group(self, 1), axis_group(self, 2),
                   dimensions_group(self), position_group(self), patch_group(self)});
    return self.done(layer);
}
ZL_METHOD(CoordSys, "create-config", coordsys_create_config, 0);

/// Shows the layer with all settings. Sent to the class, it shows the one of the default coordinate
/// system.
extern "C" void *coordsys_edit_config_send()
{
    ZL_RECEIVER(COORDSYS, on_both);
    COORDSYS *system = self;
    if (self.is_class()) system = send(self, "create-default-cs");
    if (!system || g_batch_mode) return self.done(system);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("Can't get Std-Manager.");
    LAYER *layer = send(system, "create-config");
    if (layer && !send(layer, "is-visible")) send(manager, "add-layer", layer);
    return self.done(layer ? system : nullptr);
}
ZL_METHOD(CoordSys, "edit-config-send", coordsys_edit_config_send, 0);

// ---- the project

namespace
{

BUTTON *edit_button;

void *set_activity(int activity)
{
    ZL_RECEIVER(INTERACTIVE);
    return self.done(send(self, "set", activity));
}

// The body of the project's init and exit methods.
void *tell_manager(const char *message)
{
    ZL_RECEIVER(PROJECT);
    if (g_batch_mode) return self.done();
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("project_coordsys: no manager");
    send(manager, message, self, "coordsys-inter");
    return self.done();
}

} // namespace

/// Makes the item usable, as "set" with ACTIVE does.
extern "C" void *interactive_activate()
{
    return set_activity(ACTIVE);
}
ZL_PROJECT_METHOD("coordsys", Interactive, "activate", interactive_activate, 0);

/// Greys the item out, as "set" with INACTIVE does.
extern "C" void *interactive_inactivate()
{
    return set_activity(INACTIVE);
}
ZL_PROJECT_METHOD("coordsys", Interactive, "inactivate", interactive_inactivate, 0);

extern "C" void *project_coordsys_inter(INSTANCE *current)
{
    ZL_RECEIVER(PROJECT);
    if (!edit_button) return self.done();
    const auto *system = find_in<COORDSYS>(current, CoordSys);
    send(edit_button, "set-label",
         system ? format("Edit '%s' (%s)", system->name, system->isa->name).c_str()
                : "Edit: No CoordSys");
    send(edit_button, "set", system ? ACTIVE : INACTIVE);
    send(edit_button, "send-to-layers", system ? "activate" : "inactivate");
    return self.done();
}
ZL_PROJECT_METHOD("coordsys", Project, "coordsys-inter", project_coordsys_inter, 0);

extern "C" void *project_edit_coordsys()
{
    ZL_RECEIVER(PROJECT);
    const auto *system =
        find_in<COORDSYS>(standard_manager ? standard_manager->current : nullptr, CoordSys);
    if (!system || !send(system, "edit-config-send")) return self.done(nullptr);
    LAYER *layer = system->config_layer;
    if (layer && edit_button && !send(edit_button, "layer-list-contains", layer))
        send(edit_button, "layer-list-add", layer);
    return self.done();
}
ZL_PROJECT_METHOD("coordsys", Project, "edit-coordsys", project_edit_coordsys, 0);

extern "C" void *project_coordsys_add()
{
    ZL_RECEIVER(PROJECT);
    COORDSYS *system = send(CoordSys, "new-instance", "coordsys");
    return self.done(send(self, "set-object", system));
}

extern "C" void *project_coordsys_init(int)
{
    return tell_manager("add-cross-depend");
}

extern "C" void *project_coordsys_exit()
{
    return tell_manager("remove-cross-depend");
}

ZL_PROJECT("coordsys", project_coordsys_setup, offered)
{
    project.on_add("coordsys-add", project_coordsys_add);
    project.on_init("coordsys-init", project_coordsys_init);
    project.on_exit("coordsys-exit", project_coordsys_exit);
    project.item([&] {
        watch(edit_button,
              new_item(Button, I_Name, "edit-coordsys", I_Label, "edit coordsys", I_Method,
                       "edit-coordsys", I_Instance, project.self, I_Size, 12.0, 1.0, I_End));
        return edit_button;
    });
}
