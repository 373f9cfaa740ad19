// The pages of a bar's editor. Their items edit the fields of the bar directly.
#include "colorbar/editor/pages.hh"

#include <cfloat>
#include <climits>

#include "manager/items/members.hh"

using namespace zl;
using namespace zl::controls;
using namespace zl::bar_editor;

namespace
{

const BUTTON_LABEL bmlabels[] = {
    {CB_BOX_OFF, "box off"}, {CB_BOX_IN_GRID, "box on in grid-mode"}, {CB_BOX_ON, "box on"}, {}};
const BUTTON_LABEL orientationlabels[] = {
    {CB_VERTICAL, "vertical"}, {CB_HORIZONTAL, "horizontal"}, {}};

ITEM *page(const char *name, const char *label, controls::Members members)
{
    return group(name, label, bfBorder, rest, members);
}

ITEM *ruler(const char *name, void *variable, int type = dfDouble)
{
    return sized(send(Ruler, "new-instance", variable, name, type), 1, 1);
}

ITEM *length_ruler(const char *name, double *variable)
{
    return ranged(ruler(name, variable), 0, 2, 0, 2);
}

ITEM *count_ruler(const char *name, int *variable, int min, int max, double scale)
{
    ITEM *bar = ranged(ruler(name, variable, dfInt), min, max, min, scale);
    send(bar, "fix-min-max", 1, 1);
    return bar;
}

ITEM *timed_ruler(const char *name, double *variable, double constant, const char *curve = nullptr)
{
    return timed(Function_Ruler, name, variable, constant, curve);
}

ITEM *size_ruler(const char *name, double *variable, double constant)
{
    return ranged(timed_ruler(name, variable, constant), 0, 2, 0, 1);
}

ITEM *range_ruler(COLORBAR *bar, bool is_max)
{
    ITEM *made = is_max ? timed_ruler("max", &bar->max, 0) : timed_ruler("min", &bar->min, 1);
    return sending(made, bar, "outdate");
}

ITEM *format_field(char *pattern)
{
    return labelled("format-input", bfBorder, " Display-format :", " Display-format :",
                    new_item(Input, I_Name, "Format Input", I_Var, pattern, dfString, 101, I_End));
}

ITEM *titled_color(const char *name, double *color, ITEM *more = nullptr)
{
    ITEM *colors = color_selector(name, color);
    send(colors, "set-label", "color"); // the title says which one
    return group(name, nullptr, titled, more ? 5.5 : 4.5, {colors, more});
}

ITEM *remembered_choice(COLORBAR *bar, int place, ITEM *button)
{
    watch(bar->choices[place], Reply(button));
    return button;
}

// ---- how the bar is drawn

ITEM *position_page(COLORBAR *bar)
{
    auto coordinate = [bar](const char *name, int i) {
        return ranged(timed_ruler(name, bar->position + i, 0), -1, 1, -1, 1);
    };
    ITEM *orientation = choice(Cycle_Button, "set-orienation", orientationlabels, bar->orientation,
                               bar, "set-orientation");
    return page("pos", nullptr,
                {remembered_choice(bar, orientation_choice, orientation), coordinate("x", 0),
                 coordinate("y", 1), coordinate("z", 2), size_ruler("height", &bar->height, 0.2),
                 size_ruler("width", &bar->width, 0.1),
                 for_experts(size_ruler("superarea", &bar->superarea, 0.1)),
                 for_experts(size_ruler("subarea", &bar->subarea, 0.1))});
}

ITEM *scale_page(COLORBAR *bar)
{
    auto any_number = [](const char *name, double *variable) {
        return ranged(ruler(name, variable), -DBL_MAX, DBL_MAX, -1, 2);
    };
    return page("scale", nullptr,
                {check_field("scale-modes", &bar->scale_modes, 2,
                             {{"min/max", CB_SCALE_MINMAX, 0.33},
                              {"scale", CB_SCALE_MARKS, 0.33},
                              {"label", CB_SCALE_LABELS, 0.33},
                              {"dynamic text color", CB_SCALE_COLORED_TEXT}}),
                 any_number("scale begin", &bar->scale_start),
                 any_number("scale-distance", &bar->scale_step),
                 count_ruler("scale label distance", &bar->scale_label_distance, 1, INT_MAX, 10),
                 color_selector("text-color", bar->scale_text_color),
                 format_field(bar->scale_format),
                 length_ruler("scale line width", &bar->scale_line_width),
                 length_ruler("scale label pos", &bar->scale_label_pos)});
}

ITEM *box_page(COLORBAR *bar)
{
    ITEM *mode = choice(ComboButton, "box-mode", bmlabels, bar->box_mode, bar, "set-boxmode");
    return page(
        "box", nullptr,
        {remembered_choice(bar, box_choice, mode), color_selector("box-color", bar->box_color)});
}

ITEM *texture_switches(COLORBAR *bar)
{
    ITEM *field = check_field(
        "texture-mode", &bar->texture_flags, 2,
        {{"texture filter nearest", CB_TEXTURE_NEAREST, 1,
          "Forces usage of the texture filter mode\nG_TEXTURE_NEAREST_MODE instead of\n"
          "G_TEXTURE_LINEAR_MODE when out-of-range modes \"clamp\" or \"none/texture clamp\" are\n"
          "chosen. This is because some graphics hardware\n"
          "may be not able to handle G_TEXTURE_LINEAR_MODE\n together with G_TEXTURE_CLAMP."},
         {"force texture border off", CB_TEXTURE_NO_BORDER, 1,
          "Forces the texture border to be\nnot used even if G_TEXTURE_LINEAR_MODE (default)\n"
          "is used. Conventionally a border should be\nused whenever G_TEXTURE_LINEAR_MODE\n"
          "is choosen as stated in the OpenGL\nReference Handbook. But some OpenGL\n"
          "implementations only handle\nG_TEXTURE_LINEAR_MODE correctly if\nno border is "
          "used.\n"}});
    for (ITEM *box : members(reinterpret_cast<GROUP *>(field)))
        sending(box, bar, "outdate-texture");
    return field;
}

ITEM *advanced_page(COLORBAR *bar)
{
    ITEM *power = count_ruler("power of texture size", &bar->texture_resolution, 2, 20, 20);
    return page("advanced", "adv.",
                {group("patch mode", nullptr, titled, 2.25,
                       {count_ruler("drawn patches", &bar->resolution, 2, 1000, 10)}),
                 group("texture mode", nullptr, titled, 4.25,
                       {sending(power, bar, "outdate-texture"), texture_switches(bar)}),
                 check_field("display-opacity-mode", &bar->display, 1,
                             {{"force opaque display", CB_OPAQUE, 1,
                               "Forces the colorbar to display itself opaque.\n"
                               "This may be neccesary if the device driver for\n"
                               "your graphic hardware, as for example the X11 driver,\n"
                               "is unable to draw translucent patches.\n"}}),
                 slider("opacity of display", &bar->display_opacity)});
}

} // namespace

ITEM *bar_editor::for_experts(Member member, bool is_enabled)
{
    if (!is_enabled) g_colorbar_item_set_user_level(member.item, 1);
    return member.item;
}

ITEM *bar_editor::check_field(const char *name, void *bits, double height,
                              std::initializer_list<Box> boxes)
{
    ITEM *field = new_item(CheckField, I_Name, name, I_Var, bits, I_Size, 10, height, I_MaskMode,
                           CHECK_INDEPENDENT, I_End);
    for (const Box &box : boxes) {
        ITEM *item = sized(new_item(Checkbox, I_Name, box.label, I_End), box.share, 1);
        if (box.help) send(item, "set-help-text", box.help);
        send(field, "insert-checkbox", item, box.mask);
    }
    return sized(field, 1, height);
}

// ---- the main layer

ITEM *bar_editor::samples_page(COLORBAR *bar)
{
    XLIST *list = send(XList, "new-instance", "eval-samples-xlist", bar, "select-sample");
    send(list, "strip", Button);
    send(list, "colorbar-get-samples");
    return page("predefined maps", nullptr, {sized(list, 1, rest)});
}

ITEM *bar_editor::interval_page(COLORBAR *bar)
{
    ITEM *made = page("interval and line modification",
                      bar->line_editing ? nullptr : "interval modification", {});
    if (bar->line_editing) {
        ITEM *distance = timed_ruler("line-distance", &bar->line_distance, -2, "ln(line-distance)");
        send(distance, "set-eval-fn", g_eval_exp_fn, g_eval_log_fn);
        add(made, {timed_ruler("first line", &bar->line_start, 1), distance});
    }
    add(made, {range_ruler(bar, true), range_ruler(bar, false)});
    auto add_end = [=](const char *color_name, double *color, const char *name, double *opacity) {
        add(made, {for_experts(sending(color_selector(color_name, color), bar, "outdate-texture"),
                               colorbar_settings().enable_minmaxcolor)});
        if (bar->opacity_editing)
            add(made, {sending(slider(name, opacity), bar, "outdate-texture")});
    };
    add_end("max-color", bar->max_color, "max-opacity", &bar->max_opacity);
    add_end("min-color", bar->min_color, "min-opacity", &bar->min_opacity);
    return made;
}

ITEM *bar_editor::display_page(COLORBAR *bar)
{
    const COLORBAR_SETTINGS &settings = colorbar_settings();
    return page("display properties", nullptr,
                {selector("modify-selector", 1,
                          {{position_page(bar), 0.225, 1},
                           {scale_page(bar), 0.225, 1, !settings.enable_scaling},
                           {box_page(bar), 0.225, 1, !settings.enable_box},
                           {advanced_page(bar), 0.325, 1, !settings.enable_resolution}})});
}

void bar_editor::add_plain_rulers(LAYER *layer, COLORBAR *bar)
{
    add(layer,
        {timed_ruler("x", bar->position, 0), timed_ruler("y", bar->position + 1, 0),
         timed_ruler("z", bar->position + 2, 0), size_ruler("height", &bar->height, 0.2),
         size_ruler("width", &bar->width, 0.1), range_ruler(bar, true), range_ruler(bar, false)});
}

// ---- the layer of the distinguished values

// The five items get their variables from show_values.
ITEM *bar_editor::values_page(COLORBAR *bar)
{
    static int no_flags;
    make_values_editor(bar);
    watch(bar->value_color_sel, Reply(color_selector("value-color", nullptr)));
    watch(bar->value_opacity_sel, Reply(slider("value-opacity", nullptr)));
    watch(bar->value_props_sel,
          Reply(check_field("colorbar-value-properties", &no_flags, 4,
                            {{"specific color", CB_VALUE_OWN_COLOR},
                             {"show arrow", CB_VALUE_ARROW},
                             {"show name", CB_VALUE_NAME},
                             {"color description", CB_VALUE_COLORED_LABEL}})));
    watch(bar->value_arrow_length_sel, Reply(length_ruler("arrow length", nullptr)));
    watch(bar->value_label_pos_sel, Reply(length_ruler("label pos", nullptr)));
    show_values(bar);
    return page("define values", nullptr,
                {bar->values_editor, bar->value_color_sel,
                 bar->opacity_editing ? bar->value_opacity_sel : nullptr, bar->value_props_sel,
                 bar->value_arrow_length_sel, bar->value_label_pos_sel});
}

ITEM *bar_editor::defaults_page(COLORBAR *bar)
{
    return page("default prop.", nullptr,
                {titled_color("default arrow color", bar->arrow_color),
                 titled_color("default line color", bar->line_color,
                              slider("default line opacity", &bar->line_opacity)),
                 titled_color("default text color", bar->text_color),
                 format_field(bar->value_format)});
}
