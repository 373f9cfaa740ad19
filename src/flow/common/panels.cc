// Controls of the flow projects.
#include "flow/common/panels.hh"

#include "colorbar/core/controls.hh"
#include "zolpa/flow/traces.h"

namespace zl::flow
{

ITEM *with_help(ITEM *item, const char *help)
{
    if (item && help) send(item, "set-help-text", help);
    return item;
}

ITEM *sized(ITEM *item, double width, double height)
{
    send(item, "set-rel-size-mode", 1, 1);
    send(item, "set-pref-size", width, height);
    send(item, "set-fill-mode", mfNorthWest);
    return item;
}

ITEM *filled(ITEM *group, std::initializer_list<ITEM *> members)
{
    for (ITEM *member : members) send(group, "add-inter", member);
    return group;
}

ITEM *section(const char *name, int border, double height, std::initializer_list<ITEM *> members)
{
    return filled(new_item(Group, I_Name, name, I_FillMode, mfNorthWest, I_Border, border, I_RSizeX,
                           1.0, I_SizeY, height, I_End),
                  members);
}

ITEM *without_redraw(ITEM *group)
{
    send(group, "set-redraw-flag", 0);
    return group;
}

ITEM *ruler(const char *name, double &variable, double min, double scale)
{
    return sized(new_item(Ruler, I_Name, name, I_Var, &variable, dfDouble, I_MinMax, min, 1000.0,
                          I_Offset, 0.0, I_Scale, scale, I_End),
                 1, 1.0 / 3);
}

ITEM *steps_ruler(int &number_of_steps)
{
    return sized(new_item(Ruler, I_Name, "number of steps", I_Var, &number_of_steps, dfInt,
                          I_MinMax, 0.0, 1000.0, I_Offset, 0.0, I_Scale, 10.0, I_End),
                 1, 1.0 / 3);
}

ITEM *button(const char *name, const char *method)
{
    return new_item(Button, I_Name, name, I_Method, method, I_End);
}

ITEM *time_ruler(const char *name, double &variable, double constant)
{
    return controls::timed(Function_Ruler, name, &variable, constant);
}

ITEM *scheme_section(int &scheme, double &step_size, double &error_indicator,
                     const SchemeHelp &help)
{
    auto box = [](const char *name, const char *text) {
        return with_help(sized(new_item(Checkbox, I_Name, name, I_End), 1.0 / 3, 1), text);
    };
    ITEM *choice = new_item(CheckField, I_Name, "scheme", I_MaskMode, CHECK_EXCLUSIVE, I_Var,
                            &scheme,                                                       //
                            I_NewBox, G_SCHEME_FIRST, box("first", help.first),            //
                            I_NewBox, G_SCHEME_SECOND, box("second", help.second),         //
                            I_NewBox, G_SCHEME_ADAPTIVE, box("time-adapt", help.adaptive), //
                            I_End);
    ITEM *group =
        section("integration schemes", titled, 4,
                {sized(choice, 1, 1.0 / 3),
                 with_help(ruler("integration step size", step_size, -1000), help.step_size),
                 with_help(ruler("error indicator", error_indicator, 0), help.error_indicator)});
    return with_help(without_redraw(group), help.section);
}

} // namespace zl::flow
