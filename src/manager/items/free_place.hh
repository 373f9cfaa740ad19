// Searching a list of free rectangles for the best place of an item.
#pragma once

#include <optional>

#include "zolpa/manager/grect.h"

namespace zl
{

constexpr double tolerance = 0.0001;

bool contains(const GRECT &outer, const GRECT &inner);

// Which of several places is the best: the one that lies farthest in this direction.
enum Direction { nowhere = 0, west = 1, east = 2, north = 4, south = 8 };
struct Priorities {
    int first = nowhere, second = nowhere;
};

// A fill mode names two directions. Those along a fixed coordinate are left out.
Priorities get_search_priorities(int fill_mode, double x, double y);

// The place that an item of this size gets. x and y may be MAXPOS, width and height MAXSIZE.
std::optional<GRECT> find_optimal_place(const GRECT_LIST *list, double x, double y, double width,
                                        double height, Priorities priorities);

} // namespace zl
