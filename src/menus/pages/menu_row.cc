// The permanent content of the control window: the message line, the row of page buttons with the
// exit button, and below it one of the five pages.
#include "menus/pages/pages.hh"
#include "zolpa/menus/appearance.h"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/texts.h"

using namespace zl;

namespace
{

struct Pages {
    GROUP *light, *surf, *trans, *manag, *opts;
};

// The help holds for everything on the page that has none of its own.
GROUP *new_page(const char *name, const char *help, double width = 12)
{
    return new_item(Group, I_Name, name, I_Size, width, MENU_MAX_SIZE, I_HelpText, help, I_End);
}

void fill_top_row(SELECTOR *row, const Pages &pages)
{
    BUTTON *first_shown = nullptr;
    for (GROUP *page : {pages.light, pages.surf, pages.trans, pages.manag, pages.opts}) {
        BUTTON *button = send(row, "add-group", page, 2.0, 1.0);
        if (!button) return void(error("cannot allocate main menu Buttons"));
        if (page == pages.manag) first_shown = button;
    }
    send(row, "active-this", first_shown);
    ITEM *exit =
        new_item(Button, I_Method, "exit", I_Instance, Button, I_Size, 2, 1, I_Redraw, 0, I_End);
    send(row, "add-inter", exit);
    send(exit, "set-action", "default-action"); // it is none of the row's radio buttons
}

ITEM *new_notice_group(MANAGER *manager)
{
    ITEM *notice = new_item(Textmessage, I_Name, "notice", I_Text, "Drag the picture to turn it.",
                            I_Size, 11, 1, I_FillMode, mfSouthWest, I_End);
    ITEM *help = new_item(Button, I_Label, "?", I_Method, "show-help-text", I_Self, I_Size, 1, 1,
                          I_FillMode, mfSouthWest, I_Redraw, 0, I_HelpText,
                          "Press Ctrl-MiddleMouse at any place\nin the Control window to get "
                          "online\nhelp (if available).",
                          I_End);
    ITEM *group = new_item(Group, I_Name, "permanent-messages", I_Size, MENU_MAX_SIZE, 3,
                           I_FillMode, mfWestSouth, I_Item, notice, I_Item, help, I_End);
    ITEM *message = send(manager, "set-standard-message");
    if (!message || message->group) return group;
    send(message, "set-pref-size", 12.0, 2.0);
    send(message, "set-fill-mode", mfNorthWest);
    send(group, "add-inter", message);
    return group;
}

} // namespace

extern "C" void *manager_set_stdmenu()
{
    ZL_RECEIVER(MANAGER);
    LAYER *layer = new_item(Layer, I_Name, "main", I_Border, bfNoBorder, I_Size, 12, 27, I_End);
    SELECTOR *row = new_item(Selector, I_Name, "top-row", I_Size, MENU_MAX_SIZE, 1, I_HelpText,
                             "light: the light sources\n"
                             "surf: materials and colours\n"
                             "trans: turns and moves the picture\n"
                             "manag: objects, files, methods, time\n"
                             "opts: the panels of displays, projects and the program",
                             I_End);
    if (!layer || !row) return self.done(nullptr);
    const Pages pages = {
        new_page("light", "Choose a light source by its number. What you set holds for that one."),
        new_page("surf", "Materials and colours of all scenes that have none of their own. "
                         "\"scene-suprop\" on the page \"manag\" gives one to a scene."),
        new_page("trans", "Turns, moves and scales the picture, or with \"camera\" the place from "
                          "which you look. The view in perspective needs \"use\"."),
        new_page("manag",
                 "The current object and its neighbours in the tree. A click on a neighbour "
                 "makes it the current one."),
        new_page("opts",
                 "The panels of displays, projects and the program. Those that find no room "
                 "stand on the next pages.",
                 MENU_MAX_SIZE)};
    fill_top_row(row, pages);
    enter_light_buttons(pages.light);
    enter_trans_buttons(pages.trans);
    enter_surf_buttons(pages.surf);
    enter_opts_buttons(pages.opts);
    enter_manag_buttons(pages.manag);
    send(layer, "add-inter", new_notice_group(self));
    send(layer, "add-inter", row);
    send(self, "add-layer", layer);
    send(pages.manag, "set-action", "recalc-cross");
    ends_with(self, layer); // before, another layer may take its place for a while
    return self.done();
}
ZL_METHOD(Manager, "set-stdmenu", manager_set_stdmenu, 0);

/// Ends the main loop, after a question when the setting "ask_on_exit" is 1. A client's own button
/// has the class Button as its target.
extern "C" void *button_exit(void *)
{
    ZL_RECEIVER(INSTANCE, on_both);
    MANAGER *manager = standard_manager;
    if (manager) send(manager, "set-graphic-redraw", 0);
    bool sure = !manager || !manager->ask_on_exit ||
                g_msgbox(nullptr, "Really quit?", mbfYes | mbfNo) == mbfYes;
    if (sure) g_ctl_handle_finish_button = 0;
    return self.done(nullptr);
}
ZL_METHOD(Button, "exit", button_exit, 0);
