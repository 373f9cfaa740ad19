// The real control window, used through xdotool. With ZL_TEST_PICTURES=FOLDER in the environment a
// test leaves pictures of what the user sees.
#pragma once

#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <cstdlib>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"
#include "manager/standard.hh"

namespace zl::test
{

class RealMouse : public testing::Test
{
protected:
    // Moves to a place in an item, from 0 at its left or upper edge to 1.
    template <class Record> std::string at(Record *item, double x_share = 0.5, double y_share = 0.5)
    {
        const CTL_INFO_X11 &info = *current_ctl_info_x11;
        double left, bottom, right, top;
        int state, x, y;
        g_get_abs_pos(reinterpret_cast<ITEM *>(item), &left, &bottom, &right, &top, &state);
        Window child;
        XTranslateCoordinates(info.display, info.window, DefaultRootWindow(info.display),
                              int((left + x_share * (right - left)) * info.scale_x),
                              int((top + y_share * (bottom - top)) * info.scale_y), &x, &y, &child);
        return format(" mousemove %d %d", x, y);
    }

    // Does something and lets the program see it all.
    void act(const std::string &actions)
    {
        std::string command = "xdotool " + actions + "; xdotool getmouselocation > /dev/null";
        EXPECT_EQ(system(command.c_str()), 0);
        CTL_EVENT event;
        int type;
        do {
            manager->control->handle_events(&event, 0);
            type = event.type;
            g_manager_dispatch_event(manager, &event);
        } while (type && type != EV_HELD);
        send(manager, "check-refresh");
    }

    void save_picture(const char *name, const char *window = "root")
    {
        manager->control->update();
        if (const char *folder = getenv("ZL_TEST_PICTURES"))
            (void)!system(format("import -window %s '%s/%s.png'", window, folder, name).c_str());
    }

    MANAGER *manager = send(Manager, "get-stdmgr");
};

} // namespace zl::test
