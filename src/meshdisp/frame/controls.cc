// The controls of displays, and the group that holds those of one display.
#include "meshdisp/frame/controls.hh"

#include "colorbar/core/controls.hh"
#include "kernel/objects/free_hook.hh"
#include "meshdisp/frame/frame.hh"
#include "zolpa/widgets.h"

namespace zl::display
{

// ---- rows of the table

namespace
{

Control bar(CLASS *&isa, const char *label, void *variable, int type, Range range, double width)
{
    auto make = [=, &isa] {
        ITEM *item = new_item(isa, I_Name, label, I_Var, variable, type, I_MinMax, range.min,
                              range.max, I_Scale, range.scale, I_Offset, range.offset, I_End);
        if (item && range.step > 0) send(item, "set-step-size", range.step);
        return item;
    };
    return custom(make, width);
}

} // namespace

Control Control::when(Condition condition) &&
{
    shown = std::move(condition);
    return std::move(*this);
}

Control Control::active_when(Condition condition) &&
{
    active = std::move(condition);
    return std::move(*this);
}

Control Control::then(std::function<void(ITEM *)> set_up) &&
{
    make = [=, make = make](Frame &frame) {
        ITEM *item = make(frame);
        if (item) set_up(item);
        return item;
    };
    return std::move(*this);
}

Control Control::with_help(const char *text) &&
{
    return std::move(*this).then([=](ITEM *item) { send(item, "set-help-text", text); });
}

Control Control::named(const char *name) &&
{
    return std::move(*this).then([=](ITEM *item) { send(item, "set-name", name); });
}

Control Control::labelled(const int &flag, const char *off, const char *on) &&
{
    refresh = [=, &flag](ITEM *item, Frame &) { relabel(item, flag ? on : off); };
    return std::move(*this);
}

Control Control::colored(int color_index) &&
{
    return std::move(*this).then([=](ITEM *item) { send(item, "set-color-index", color_index); });
}

Control Control::logarithmic() &&
{
    return std::move(*this).then(
        [](ITEM *item) { send(item, "set-eval-fn", g_eval_exp_fn, g_eval_log_fn); });
}

Control Control::ranged(Range range) &&
{
    return std::move(*this).then([=](ITEM *item) {
        controls::ranged(item, range.min, range.max, range.offset, range.scale);
        if (range.step > 0) send(item, "set-step-size", range.step);
    });
}

void relabel(ITEM *item, const char *label)
{
    if (strcmp(reinterpret_cast<INTERACTIVE *>(item)->label, label) != 0)
        send(item, "set-label", label);
}

Control checkbox(const char *label, int &variable, double width)
{
    return custom(
        [=, &variable] { return new_item(Checkbox, I_Name, label, I_Var, &variable, I_End); },
        width);
}

Control ruler(const char *label, double &variable, Range range, double width)
{
    return bar(Ruler, label, &variable, dfDouble, range, width);
}

Control ruler(const char *label, int &variable, Range range, double width)
{
    return bar(Ruler, label, &variable, dfInt, range, width);
}

Control slider(const char *label, double &variable, Range range, double width)
{
    return bar(Slider, label, &variable, dfDouble, range, width);
}

Control timed_ruler(const char *label, double &variable, double constant, const char *curve_name)
{
    return custom([=, &variable] {
        return controls::timed(Function_Ruler, label, &variable, constant, curve_name);
    });
}

Control timed_ruler(const char *label, int &variable, double constant)
{
    return custom([=, &variable] {
        return controls::timed(Function_Ruler, label, &variable, constant, nullptr, dfInt);
    });
}

Control layer_button(const char *label, std::function<ITEM *()> make_layer, double width)
{
    Control control = custom(
        [=] {
            ITEM *layer = make_layer();
            ITEM *opener =
                new_item(Button, I_Name, label, I_Instance, layer, I_Method, "show", I_End);
            ends_with(opener, layer);
            return opener;
        },
        width);
    control.refresh = [](ITEM *opener, Frame &frame) {
        auto *layer = reinterpret_cast<ITEM *>(reinterpret_cast<INTERACTIVE *>(opener)->target);
        if (layer && send(layer, "is-visible")) frame.show_shared(layer);
    };
    return control;
}

ITEM *dismiss_button(ITEM *layer, double width)
{
    return new_item(Button, I_Name, "dismiss", I_Instance, layer, I_Method, "hide", I_Size, width,
                    1.0, I_FillMode, mfSouthEast, I_End);
}

Control vector_color_button(VEC3 color)
{
    return layer_button("change vector-color", [color] {
        ITEM *selector = send(Color_Sel, "new-instance", "vector color", color);
        controls::sized(selector, 1, 3);
        ITEM *layer =
            new_item(Layer, I_Name, "vector color", I_Size, 11.0, 5.25, I_Item, selector, I_End);
        send(layer, "add-inter", dismiss_button(layer, 3));
        return layer;
    });
}

Control button(const char *label, const char *method, double width)
{
    Control control =
        custom([=] { return new_item(Button, I_Name, label, I_Method, method, I_End); }, width);
    control.refresh = [](ITEM *item, Frame &frame) {
        if (reinterpret_cast<INTERACTIVE *>(item)->target != frame.object)
            send(item, "set-instance", frame.object);
    };
    return control;
}

Control bar_button(double width, const char *getter)
{
    return {[getter](Frame &frame) -> ITEM * {
                if (!frame.colorbar || !send(frame.colorbar, "find-method", getter)) return nullptr;
                return send(frame.colorbar, getter);
            },
            width};
}

Condition is_set(const int &flag)
{
    return [&flag](const Frame &) { return flag != 0; };
}

bool in_texture_mode(const Frame &frame)
{
    return frame.dev->grid_patch == G_TEXTURE;
}

bool in_wire_mode(const Frame &frame)
{
    return frame.dev->grid_patch == G_GRID;
}

// ---- the group

// They are never freed: items may outlive the static variables of a process.
struct ControlPanel::Parts {
    struct Row {
        Control control;
        ITEM *item = nullptr;
        bool is_wanted = false;
    };
    static constexpr double title_and_border = 1.25;
    const char *label;
    std::vector<Row> rows = {};
    GROUP *group = nullptr;

    bool is_member(const Row &row) const { return row.item && row.item->group == group; }

    void make_item(Row &row, Frame &frame)
    {
        watch(row.item, row.control.make(frame));
        if (!row.item) return;
        send(row.item, "set-fill-mode", mfNorthWest);
        send(row.item, "set-rel-size-mode", 1, 0);
        send(row.item, "set-pref-size", row.control.width, row.control.height);
    }

    // A control stands beside the one before it if there is room, and else begins a line.
    double height() const
    {
        double above = 0, line_height = 0, line_width = 0;
        for (const Row &row : rows) {
            if (!row.is_wanted) continue;
            if (line_width + row.control.width > 1.001) {
                above += line_height;
                line_height = line_width = 0;
            }
            line_width += row.control.width;
            line_height = std::max(line_height, row.control.height);
        }
        return above + line_height;
    }

    void lay_out()
    {
        constexpr double width = 12;
        for (const Row &row : rows)
            if (is_member(row)) send(group, "remove-inter", row.item);
        send(group, "set-pref-size", width, height() + title_and_border);
        for (const Row &row : rows)
            if (row.is_wanted) send(group, "add-inter", row.item);
        if (!group->group) return;
        send(group->group, "calc-inter");
        if (group->group) send(group->group, "set-refresh", 1);
    }
};

ControlPanel::ControlPanel(const char *name, std::vector<Control> controls, const char *label)
    : name(name), parts(*new Parts{label ? label : name})
{
    for (Control &control : controls) parts.rows.push_back({std::move(control)});
}

void ControlPanel::relabel(const char *label)
{
    if (parts.group && strcmp(label, parts.label) != 0) send(parts.group, "set-label", label);
    parts.label = label;
}

void ControlPanel::update() const
{
    if (parts.group) send(parts.group, "update");
}

Control subpanel(const char *name, std::vector<Control> controls)
{
    ControlPanel inner(name, std::move(controls));
    for (auto &row : inner.parts.rows) row.is_wanted = true;
    Control control = {
        [inner](Frame &frame) mutable { return reinterpret_cast<ITEM *>(inner.prepare(frame)); }, 1,
        inner.parts.height() + inner.parts.title_and_border};
    control.refresh = [inner](ITEM *, Frame &frame) mutable { inner.prepare(frame); };
    return control;
}

GROUP *ControlPanel::prepare(Frame &frame)
{
    if (!parts.group)
        watch(parts.group, new_item(Group, I_Name, name, I_Label, parts.label, I_Border, 3, I_Size,
                                    12.0, 1.25, I_End));
    if (!parts.group) return nullptr;
    bool has_changed = false;
    for (Parts::Row &row : parts.rows) {
        const Control &control = row.control;
        const bool is_shown = !control.shown || control.shown(frame);
        if (is_shown && !row.item) parts.make_item(row, frame);
        row.is_wanted = is_shown && row.item;
        has_changed |= row.is_wanted != parts.is_member(row);
        if (!row.is_wanted) continue;
        if (control.refresh) control.refresh(row.item, frame);
        if (!control.active) continue;
        const int activity = control.active(frame) ? ACTIVE : INACTIVE;
        if (reinterpret_cast<INTERACTIVE *>(row.item)->active != activity)
            send(row.item, "set", activity);
    }
    if (has_changed) parts.lay_out();
    return parts.group;
}

} // namespace zl::display
