// The project "move-trace": the panel from which the user moves points, streak lines and objects
// through finite-element fields.
#include "projects/project.hh"
#include "flow/common/panels.hh"
#include "flow/moving/moving.hh"

using namespace zl;
using namespace zl::flow;

namespace
{

constexpr double unlimited = 1e37;
constexpr double start_width = 2.65, start_group = start_width + 0.5, whole_width = 11.5;

// (x, y) is the lower left corner.
ITEM *placed(ITEM *item, double x, double y, double width, double height = 1)
{
    send(item, "set-rel-size-mode", 0, 0);
    send(item, "set-pref-size", width, height);
    send(item, "set-pref-pos", x, y);
    return item;
}

ITEM *group(const char *name, int border, std::initializer_list<ITEM *> members)
{
    return filled(new_item(Group, I_Name, name, I_FillMode, mfNorthWest, I_Border, border, I_End),
                  members);
}

template <class Value>
ITEM *slider(const char *name, Value &variable, double min, double max, double offset, double scale)
{
    return new_item(Slider, I_Name, name, I_Var, &variable,
                    std::is_same_v<Value, int> ? dfInt : dfDouble, I_MinMax, min, max, I_Offset,
                    offset, I_Scale, scale, I_End);
}

ITEM *runs()
{
    auto text = [](const char *label, double y) {
        return placed(new_item(StaticText, I_Name, label, I_Text, label, I_End), 0, y, start_width,
                      0.6);
    };
    auto start = [](const char *label, const char *method, double y) {
        ITEM *made = button(label, method);
        send(made, "set-color-index", start_color);
        return placed(made, 0, y, start_width);
    };
    return group("move", bfBorder,
                 {text("  move", 0.6), text("points", 1.3), start("start   1", "point-moving", 2.4),
                  text("objects", 3.1), start("start   2", "first-moving", 4.2),
                  start("cont     ", "continue-moving", 5.2), text("streaks", 5.9),
                  start("start   3", "streak-moving", 6.9)});
}

ITEM *parameters()
{
    MOVING_INFO &info = g_moving_info;
    auto row = [](ITEM *bar, double y) {
        return placed(bar, 0, y, whole_width - start_group - 0.5);
    };
    ITEM *main_time =
        new_item(Ruler, I_Name, "manag main time", I_Var, &g_maintime, dfDouble, I_MinMax,
                 -unlimited, unlimited, I_Offset, 0.0, I_Scale, 1.0, I_StepSize, 0.2, I_End);
    return group("move-trace parameter", titled,
                 {row(time_ruler("start time", info.start_time, 0), 1),
                  row(time_ruler("end time", info.end_time, 2.5), 2),
                  row(time_ruler("streak time", info.streak_time, 0.5), 3),
                  row(slider("number of steps", info.number_of_steps, 1, unlimited, 0, 50), 4),
                  row(slider("runge delta", info.runge_delta, 0, 1, 0.05, 0.1), 5),
                  row(main_time, 6.2)});
}

ITEM *polygons()
{
    ITEM *fraction = slider("refine (% pts)", g_moving_info.refine_percent, 0, 1, 0, 1);
    return group("handle polygons to move or trace", titled,
                 {placed(button("create", "mark-polygon-send"), 0, 2.2, 2.5, 2),
                  placed(button("refine", "refine-global-send"), 3, 1.2, 8),
                  placed(fraction, 3, 2.2, 8)});
}

ITEM *panel()
{
    ITEM *whole = group("project move-trace", titled,
                        {placed(runs(), 0, 7.5, start_group, 7.5),
                         placed(parameters(), start_group, 7.5, whole_width - start_group, 7.5),
                         placed(polygons(), 0, 14.5, whole_width, 3.5)});
    send(whole, "set-pref-size", 12.0, 12.25);
    return whole;
}

} // namespace

ZL_PROJECT("move-trace", project_move_trace_setup, offered)
{
    set_defaults(g_moving_info);
    project.item(panel, option_page);
    project.needs("disp-style");
    project.version(2, 0, "11.3.96");
}
