// A control window for tests of the larger widgets, with a client that notes what it is told, and a
// working directory of its own.
#pragma once

#include <filesystem>
#include <fstream>

#include "kernel/objects/free_hook.hh"
#include "manager/items/members.hh"
#include "scratch_directory.hh"
#include "widgets/recorded_window.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets.h"

struct CLIENT {
    INSTANCE_FIELDS
    int calls;
    char path[256]; // the last one that was chosen
    int open_mode;
};
ZL_CLASS(Client, Root, CLIENT);

extern "C" inline void *client_count()
{
    zl::Self<CLIENT> self(zl::on_instance);
    self->calls++;
    return self.done();
}
ZL_METHOD(Client, "count", client_count, 0);

extern "C" inline void *client_chosen(FILELIST *list)
{
    zl::Self<CLIENT> self(zl::on_instance);
    self->calls++;
    strcpy(self->path, list->result ? list->result : "");
    self->open_mode = list->open_mode;
    return self.done();
}
ZL_METHOD(Client, "chosen", client_chosen, 0);

namespace zl::test
{

struct Spot {
    double x, y;
};

// A place in an item, from 0 at its left or lower edge to 1.
inline Spot spot_in(void *item, double x = 0.5, double y = 0.5, double margin = 0)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(static_cast<ITEM *>(item), &left, &bottom, &right, &top, &state);
    return {std::lerp(left + margin, right - margin, x),
            std::lerp(bottom - margin, top + margin, y)};
}

class WidgetWindow : public RecordedWindow
{
protected:
    WidgetWindow() // with these, message boxes open in the window
    {
        watch(manager->control, control);
        watch(manager->current, reinterpret_cast<INSTANCE *>(client));
    }
    ~WidgetWindow() override
    {
        send(menu, "delete"); // it ends with the manager
        send(client, "delete");
    }

    // The window owns the widget.
    template <class Record> Record *show(Record *widget, double width, double height)
    {
        send(widget, "set-pref-size", width, height);
        send(widget, "set-fill-mode", mfNorthWest);
        send(menu, "add-inter", widget);
        send(widget, "delete");
        play();
        return widget;
    }

    using RecordedWindow::click;
    void click(Spot at, int button = EV_BUTTON1, int modifiers = 0)
    {
        control.modifiers = modifiers;
        control.click(at.x, at.y, button);
        control.modifiers = 0;
        play();
    }
    void drag(Spot from, Spot to)
    {
        control.drag(from.x, from.y, to.x, to.y);
        play();
    }
    void enter(const std::string &text)
    {
        control.type(text);
        control.key(KEY_RETURN);
        play();
    }
    static ITEM *member(void *group, const char *name)
    {
        return send(group, "get-entry-by-name", name, 3);
    }

    ScratchDirectory directory;
    CLIENT *client = send(Client, "new-instance", "client");
};

} // namespace zl::test
