// Items that a bar or a module keeps a pointer to. They are set with `watch`, since a group ends
// its members together with itself.
#pragma once

#include <utility>

#include "kernel/objects/free_hook.hh"
#include "manager/standard.hh"

namespace zl
{

// Bars and modules make their items at once, also in programs that never open a control window.
// While one of these lives, new items don't open it to measure their labels: give them a size.
class WithoutWindow
{
public:
    WithoutWindow() { g_batch_mode = batch_mode || !standard_manager; }
    ~WithoutWindow() { g_batch_mode = batch_mode; }
    WithoutWindow(const WithoutWindow &) = delete;
    WithoutWindow &operator=(const WithoutWindow &) = delete;

private:
    const int batch_mode = g_batch_mode;
};

// Takes an item out of its group, if it stands in one.
inline void detach(void *widget)
{
    auto *item = static_cast<ITEM *>(widget);
    if (item && item->group) send(item->group, "remove-inter", item);
}

template <class Widget> void discard(Widget *&place)
{
    Widget *item = place;
    watch(place, nullptr);
    if (!item) return;
    detach(item);
    send(item, "delete");
}

inline void update(void *item)
{
    if (item) send(item, "update");
}

inline void set_usable(void *item, bool usable)
{
    if (item) send(item, "set", usable ? ACTIVE : INACTIVE);
}

// Lets an item edit another variable. The picture stays as it is.
inline void rebind(void *widget, Name method, void *variable, bool usable)
{
    auto *item = static_cast<INTERACTIVE *>(widget);
    if (!item) return;
    const int redraw_flag = std::exchange(item->redraw_flag, 0);
    send(item, method, variable);
    set_usable(item, usable);
    update(item);
    item->redraw_flag = redraw_flag;
}

} // namespace zl
