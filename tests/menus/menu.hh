// Reaching the items of the standard menu from a test.
#pragma once

#include <string>

#include "manager/standard.hh"

namespace zl::test
{

// Also on hidden pages: "/main/trans/fit2window/fit2window".
template <class Record = ITEM> Record *item_at(const std::string &path)
{
    return send(standard_manager, "path-to-item", path.c_str());
}

// "light", "surf", "trans", "manag" or "opts".
inline void show_page(const std::string &name)
{
    ITEM *row = item_at("/main/top-row");
    send(row, "set-all-active");
    send(row, "active-this", item_at("/main/top-row/" + name));
}

} // namespace zl::test
