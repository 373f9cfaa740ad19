// The building blocks of the panels of colour bars.
#include "colorbar/core/controls.hh"

#include <algorithm>
#include <cstring>

#include "zolpa/colorbar/colorbar.h"

using namespace zl;

ITEM *controls::sized(Member member, double share, double height, int fill_mode)
{
    send(member.item, "set-rel-size-mode", 1, 0);
    send(member.item, "set-pref-size", share, height);
    send(member.item, "set-fill-mode", fill_mode);
    return member.item;
}

ITEM *controls::sending(Member member, void *target, const char *method)
{
    if (!member.item) return nullptr;
    send(member.item, "set-instance", target);
    send(member.item, "set-method", target ? method : nullptr);
    return member.item;
}

void controls::add(void *group, Members members)
{
    for (Member member : members)
        if (member.item) send(group, "add-inter", member.item);
}

ITEM *controls::group(const char *name, const char *label, int border, double height,
                      Members members)
{
    ITEM *made = new_item(Group, I_Name, name, I_Label, label ? label : name, I_End);
    send(made, "set-pref-size", 10.0, height == rest ? 20 : height); // until it has a place
    send(made, "change-border", border);
    add(made, members);
    return sized(made, 1, height);
}

ITEM *controls::text(const char *name, const char *text, double height)
{
    ITEM *made = send(StaticText, "new-instance", name, text);
    if (height == rest) send(made, "set-align", afLeft | afTop);
    return sized(made, 1, height);
}

ITEM *controls::labelled(const char *group_name, int border, const char *text_name,
                         const char *words, Member control)
{
    const double share = std::clamp(0.033 * double(strlen(words)), 0.3, 0.6);
    return group(
        group_name, nullptr, border, border ? 1.5 : 1,
        {sized(text(text_name, words, 1), share, 1), sized(control, 1 - share, 1, mfNorthEast)});
}

ITEM *controls::selector(const char *name, double height, const std::vector<Page> &pages,
                         size_t first)
{
    ITEM *made = new_item(Selector, I_Name, name, I_Size, 10, height, I_End);
    for (const Page &page : pages) {
        ITEM *button = send(made, "add-group", page.group, 1.0, page.height);
        sized(button, page.share, page.height);
        send(button, "set-label", reinterpret_cast<GROUP *>(page.group)->label);
        if (page.is_expert) g_colorbar_item_set_user_level(button, 1);
        if (&page == &pages[first]) send(made, "active-this", button);
    }
    send(made, "calc-inter");
    return sized(made, 1, height);
}

ITEM *controls::color_selector(const char *name, double *color)
{
    return sized(send(Color_Sel, "new-instance", name, color), 1, 3);
}

ITEM *controls::slider(const char *name, double *fraction)
{
    return sized(new_item(Slider, I_Name, name, I_Var, fraction, dfDouble, I_End), 1, 1);
}

ITEM *controls::timed(CLASS *isa, const char *name, void *variable, double constant,
                      const char *curve_name, int type)
{
    SPLINE1D *curve = send(Spline1d, "new-instance", curve_name ? curve_name : name);
    send(curve, "set-linear", constant, constant, 0.0, 1.0, 3, 10);
    ITEM *bar = send(isa, "new-instance", curve, &g_maintime, variable, name, type);
    send(curve, "delete");
    return sized(bar, 1, 1);
}

ITEM *controls::ranged(Member bar, double min, double max, double offset, double scale)
{
    send(bar.item, "set-min-max", min, max);
    send(bar.item, "set-scale", scale);
    send(bar.item, "set-offset", offset);
    return bar.item;
}

ITEM *controls::choice(CLASS *isa, const char *name, const BUTTON_LABEL *labels, int value,
                       void *target, const char *method)
{
    ITEM *button = send(isa, "new-instance", method, target, name, labels);
    show_choice(button, value);
    return sized(button, 1, 1);
}

void controls::show_choice(void *choice, int value)
{
    auto *button = static_cast<CYCLE_BUTTON *>(choice);
    for (int i = 0; button && i < button->count; i++)
        if (button->labels[i].value == value) send(button, "select-labelnr", i);
}

ITEM *controls::file_button(const char *label, const char *pattern, int mode, void *target,
                            const char *method)
{
    return sized(
        send(XList_Button, "new-for-filelist", method, target, label, "get-files", pattern, mode),
        0.5, 1);
}
