// Reaching the items of the standard menu from a test.
#pragma once

#include <string>

#include "manager/macros/hotkeys.hh"
#include "manager/standard.hh"

namespace zl::test
{

// Also on hidden pages: "/main/trans/fit2window/fit2window".
template <class Record = ITEM> Record *item_at(const std::string &path)
{
    return send(standard_manager, "path-to-item", path.c_str());
}

// As a macro clicks. "/switches/grid-patch/grid mode" chooses a label of a button.
inline bool click_at(const std::string &path)
{
    return exec_macro(standard_manager, {{G_HOT_MOUSE_CLICK, path, EV_PRESS | EV_RELEASE, 0}},
                      event_from_nowhere());
}

// "light", "surf", "trans", "manag" or "opts".
inline void show_page(const std::string &name)
{
    ITEM *row = item_at("/main/top-row");
    send(row, "set-all-active");
    send(row, "active-this", item_at("/main/top-row/" + name));
}

} // namespace zl::test
