// The editor of a bar: the button that a display method puts into its panel, and the three layers
// behind it. All are made when the button is first asked for.
#include <cstdio>

#include "colorbar/editor/pages.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "widgets/composite.hh"

using namespace zl;
using namespace zl::controls;
using namespace zl::bar_editor;

namespace
{

const BUTTON_LABEL oormlabels[] = {{CB_OOR_NONE_CLAMP, "none/texture clamp"},
                                   {CB_OOR_NONE_REPEAT, "none/texture repeat"},
                                   {CB_OOR_NONE_MINMAX, "none/texture minmax"},
                                   {CB_OOR_CLAMP, "clamp"},
                                   {CB_OOR_REPEAT, "repeat"},
                                   {CB_OOR_MINMAX, "min/max color"},
                                   {}};

constexpr double layer_width = 12, full_height = 23.5; // labels need all of the window

// A layer with its "dismiss" button. Its label has the bar's title, a separator and `topic`.
LAYER *new_layer(const COLORBAR *bar, const char *topic, char separator, double width,
                 double height)
{
    const char *title = bar->title;
    const std::string name = title ? format("%s-%s", title, topic) : topic;
    const std::string label = title ? format("\"%.25s\"%c%s", title, separator, topic) : topic;
    LAYER *layer = new_item(Layer, I_Name, name.c_str(), I_Label, label.c_str(), I_Size, width,
                            height, I_Pos, 0, 0, I_End);
    send(layer, "set-fill-mode", mfCreatorRelative);
    ITEM *dismiss = new_item(Button, I_Name, "dismiss", I_Instance, layer, I_Method, "hide",
                             I_Redraw, 0, I_End);
    add(layer, {sized(dismiss, 0.5, 1, mfSouthEast)});
    return layer;
}

BUTTON *new_opener(COLORBAR *bar, const char *name, const char *label, const char *method)
{
    return new_item(Button, I_Name, name, I_Label, label, I_Instance, bar, I_Method, method,
                    I_Action, "pop-layer-action", I_Size, MENU_MAX_SIZE, 1, I_FillMode, mfSouthEast,
                    I_End);
}

// The layer remembers its button, and appears beside it.
void attach(LAYER *layer, BUTTON *button)
{
    send(button, "layer-list-add", layer);
    if (!send(layer, "is-visible")) send(button, "layer-list-remove", layer);
}

// ---- the three layers

LAYER *new_values_layer(COLORBAR *bar)
{
    LAYER *layer = new_layer(bar, "values", ' ', layer_width, 19.75);
    add(layer, {selector("modify-selector", 1,
                         {{values_page(bar), 0.5, 1}, {defaults_page(bar), 0.5, 1}})});
    return layer;
}

LAYER *new_modules_layer(COLORBAR *bar)
{
    LAYER *layer = new_layer(bar, "mapping", ' ', layer_width, full_height);
    ITEM *mode = choice(ComboButton, "border-mode", oormlabels, bar->oor_mode, bar, "set-oormode");
    watch(bar->choices[oor_choice], Reply(mode));
    add(layer, {labelled("border-mode-group", bfBorder, "border mode", "Out of Range:", mode),
                labelled("mode-group", bfBorder, "mode", "Mapping :", bar->module_choice),
                bar->module_group});
    return layer;
}

ITEM *file_buttons(COLORBAR *bar)
{
    ITEM *read = file_button("read cb", "*.cb", FILELIST_READ, bar, "readwrite");
    ITEM *write = file_button("write cb", "*.cb", FILELIST_WRITE, bar, "readwrite");
    return sized(group("read-write", nullptr, bfNoBorder, 1, {read, write}), 0.5, 1, mfSouthWest);
}

ITEM *command_line(COLORBAR *bar)
{
    ITEM *field =
        new_item(Input, I_Name, "cmdline", I_Var, bar->command, dfString, sizeof bar->command,
                 I_Instance, bar, I_Method, "parse-command", I_HelpText,
                 "v value 1 r g b 1 : color a distinguished value\nV : print these values\n"
                 "a r g b : arrow color\nl r g b : line color\nL a : line opacity\n"
                 "m r g b : min color\nM r g b : max color\no a : min opacity\n"
                 "O a : max opacity\ne x : first line",
                 I_End);
    return labelled("commandline-group", bfBorder, "Commandline :", "Commandline :", field);
}

enum Look { plain_rulers = 1, two_pages = 4, three_pages = 5 };

Look chosen_look()
{
    const int look = colorbar_settings().traditional_look;
    if (look == plain_rulers || look == two_pages) return Look(look);
    if (look != 0 && look != three_pages && look != 6)
        fprintf(stderr,
                "colorbar: look %d is not supported yet, only 1,4,5 and 6 work.\n"
                "colorbar: choosing default look for now.\n",
                look);
    return three_pages;
}

void add_pages(LAYER *layer, COLORBAR *bar, Look look)
{
    const COLORBAR_SETTINGS &settings = colorbar_settings();
    if (look == two_pages && !settings.disable_predefined_maps)
        add(layer, {sized(send(XList_Button, "new-for-xlist", "eval-samples-layer", bar,
                               "predefined maps", "colorbar-get-samples"),
                          1, 1)});
    if (settings.enable_commandline) add(layer, {command_line(bar)});
    std::vector<Page> pages = {{interval_page(bar), 1, 1}, {display_page(bar), 1, 1}};
    if (look == two_pages) return add(layer, {selector("modify-selector", 2, pages)});
    pages.insert(pages.begin(), {samples_page(bar), 1, 1});
    add(layer,
        {group("selector", nullptr, bfBorder, rest, {selector("modify-selector", 3, pages, 1)})});
}

void make_layers(COLORBAR *bar)
{
    const Look look = chosen_look();
    LAYER *layer = new_layer(bar, "colorshading", ':', layer_width,
                             look == plain_rulers ? 13.25 : full_height);
    BUTTON *values = new_opener(bar, "values", "distinguished values", "change-values");
    BUTTON *modules = new_opener(bar, "modules", "select and edit mapping", "change-module");
    ITEM *shown = check_field("display-on-off", &bar->display, 1, {{"display", CB_SHOWN}});
    add(layer, {file_buttons(bar), sized(shown, 1, 1, mfSouthEast),
                for_experts(values, colorbar_settings().enable_values),
                for_experts(modules, colorbar_settings().enable_modules)});
    if (look == plain_rulers)
        add_plain_rulers(layer, bar);
    else
        add_pages(layer, bar, look);
    watch(bar->values_layer, new_values_layer(bar));
    watch(bar->modules_layer, new_modules_layer(bar));
    attach(bar->values_layer, values);
    attach(bar->modules_layer, modules);
    watch(bar->modify_layer, layer);
}

// ---- the button

void make_button_group(COLORBAR *bar)
{
    BUTTON *button =
        new_opener(bar, "pop colorbar layer", "modify color shading and isolines", "modify");
    send(button, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    const std::string name = format("colorbar \"%s\"", bar->title ? bar->title : "");
    ITEM *made = group(name.c_str(), nullptr, bfBorder, 1.7, {button});
    watch(bar->button_group, Reply(sized(made, 1, 1.7, mfSouthEast)));
}

// The first request decides what the editor offers. A panel that ends takes the button with it; the
// next request then makes another one.
void *get_button(bool edits_lines, bool edits_opacity)
{
    ZL_RECEIVER(COLORBAR);
    if (self->button) return self.done(self->button);
    if (!send(Manager, "get-stdmgr"))
        return self.fail("Colorbar button: standard manager not available.");
    if (!self->modify_layer) {
        self->line_editing = edits_lines;
        self->opacity_editing = edits_opacity;
        make_layers(self);
    }
    if (!self->button_group) make_button_group(self);
    const std::string label =
        format("modify %s shading%s", self->opacity_editing ? "rgba" : "color",
               self->line_editing ? " and isolines" : "");
    watch(self->button, new_opener(self, "pop-colorbar-layer", label.c_str(), "modify"));
    attach(self->modify_layer, self->button);
    return self.done(self->button);
}

void *show_layer(LAYER *COLORBAR::*which, double x, const char *failure)
{
    ZL_RECEIVER(COLORBAR);
    LAYER *layer = static_cast<COLORBAR *>(self)->*which;
    if (!layer) return self.fail(failure);
    show_values(self);
    update_editor(self);
    if (!send(layer, "is-visible")) {
        send(layer, "set-pref-pos", x, 0.0);
        send(layer, "set-fill-mode", mfCreatorRelative);
    }
    send(layer, "show");
    return self.done();
}

// The items edit the bar, so they end at once; their layer only after the event at hand.
void end_layer(LAYER *&layer)
{
    if (!layer) return;
    send(layer, "hide");
    unbind_members(as_group(layer));
    while (ITEM *item = layer->first_item) {
        detach(item);
        send(item, "delete");
    }
    close_layer(layer);
}

} // namespace

void g_colorbar_item_set_user_level(ITEM *item, int level)
{
    send(item, "set-user-level", colorbar_settings().user_level < level ? level : 0);
}

void zl::update_editor(COLORBAR *bar)
{
    show_choice(bar->choices[orientation_choice], bar->orientation != CB_HORIZONTAL);
    show_choice(bar->choices[box_choice], bar->box_mode);
    show_choice(bar->choices[oor_choice], bar->oor_mode);
    for (LAYER *layer : {bar->modify_layer, bar->values_layer, bar->modules_layer}) update(layer);
}

void zl::release_editor(COLORBAR *bar)
{
    discard(bar->values_editor);
    discard(bar->value_color_sel);
    discard(bar->value_opacity_sel);
    discard(bar->value_props_sel);
    discard(bar->value_arrow_length_sel);
    discard(bar->value_label_pos_sel);
    for (CYCLE_BUTTON *&button : bar->choices) watch(button, nullptr);
    for (LAYER **layer : {&bar->values_layer, &bar->modules_layer, &bar->modify_layer})
        end_layer(*layer);
    discard(bar->button_group);
    discard(bar->button);
}

/// Returns the button that opens the bar's editor, with the settings of isolines. It belongs to the
/// bar. Whichever of the four kinds is asked for first is the one that the bar keeps.
extern "C" void *colorbar_get_button()
{
    return get_button(true, false);
}
ZL_METHOD(Colorbar, "get-button", colorbar_get_button, 0);

/// Returns the button that opens the bar's editor, without the settings of isolines. See
/// "get-button".
extern "C" void *colorbar_get_shadingbutton()
{
    return get_button(false, false);
}
ZL_METHOD(Colorbar, "get-shadingbutton", colorbar_get_shadingbutton, 0);

/// Returns the button that opens the bar's editor, with isolines and opacities. See "get-button".
extern "C" void *colorbar_get_rgbabutton()
{
    return get_button(true, true);
}
ZL_METHOD(Colorbar, "get-rgbabutton", colorbar_get_rgbabutton, 0);

/// Returns the button that opens the bar's editor, with opacities but without isolines. See
/// "get-button".
extern "C" void *colorbar_get_rgbashadingbutton()
{
    return get_button(false, true);
}
ZL_METHOD(Colorbar, "get-rgbashadingbutton", colorbar_get_rgbashadingbutton, 0);

/// Makes the button and the editor, if the bar has none.
extern "C" void *colorbar_button()
{
    Self<COLORBAR> self(on_instance);
    return self ? self.done_if(send(self, "get-button")) : self.refuse();
}
ZL_METHOD(Colorbar, "button", colorbar_button, 0);

/// Opens the main layer of the editor. The bar must have been asked for its button.
extern "C" void *colorbar_modify()
{
    return show_layer(&COLORBAR::modify_layer, 8, "colorbar_modify: missing layer.");
}
ZL_METHOD(Colorbar, "modify", colorbar_modify, 0);

/// Opens the layer of the module.
extern "C" void *colorbar_change_module()
{
    return show_layer(&COLORBAR::modules_layer, 8, "colorbar_modify: missing layer.");
}
ZL_METHOD(Colorbar, "change-module", colorbar_change_module, 0);

/// Opens the layer of the distinguished values.
extern "C" void *colorbar_change_values()
{
    return show_layer(&COLORBAR::values_layer, 0, "colorbar_change_values: missing layer.");
}
ZL_METHOD(Colorbar, "change-values", colorbar_change_values, 0);
