// Where an item goes inside its group: the search of the group's free rectangles.
#include "manager/items/free_place.hh"

#include <cmath>
#include <cstdio>
#include <utility>

#include "zolpa/manager/item.h"

using namespace zl;

namespace
{

// How much farther a lies in the direction than b.
double lead(int direction, const GRECT &a, const GRECT &b)
{
    switch (direction) {
    case west:
        return b.x0 - a.x0;
    case east:
        return a.x1 - b.x1;
    case north:
        return b.y0 - a.y0;
    case south:
        return a.y1 - b.y1;
    }
    return 0;
}

// On a tie the earlier rectangle stays.
bool fits_better(const GRECT &candidate, const GRECT *best, Priorities priorities)
{
    if (!best) return true;
    double difference = lead(priorities.first, candidate, *best);
    if (std::fabs(difference) <= tolerance) difference = lead(priorities.second, candidate, *best);
    return difference > tolerance;
}

bool has(Priorities priorities, Direction direction)
{
    return priorities.first == direction || priorities.second == direction;
}

} // namespace

bool zl::contains(const GRECT &outer, const GRECT &inner)
{
    return outer.x0 - inner.x0 < tolerance && inner.x1 - outer.x1 < tolerance &&
           outer.y0 - inner.y0 < tolerance && inner.y1 - outer.y1 < tolerance;
}

Priorities zl::get_search_priorities(int fill_mode, double x, double y)
{
    static constexpr Priorities directions[] = {{north, west}, {north, east}, {east, north},
                                                {east, south}, {south, east}, {south, west},
                                                {west, south}, {west, north}};
    if (fill_mode < mfNorthWest || fill_mode > mfWestNorth) {
        fprintf(stderr, "handle/grect: get_search_priorities: invalid fill mode\n");
        return {};
    }
    Priorities result = directions[fill_mode - mfNorthWest];
    auto is_fixed = [&](int direction) {
        return direction & (west | east) ? x != MAXPOS : y != MAXPOS;
    };
    if (is_fixed(result.second)) result.second = nowhere;
    if (is_fixed(result.first)) result.first = std::exchange(result.second, nowhere);
    return result;
}

std::optional<GRECT> zl::find_optimal_place(const GRECT_LIST *list, double x, double y,
                                            double width, double height, Priorities priorities)
{
    const bool any_x = x == MAXPOS, any_y = y == MAXPOS;
    const bool any_width = width == MAXSIZE, any_height = height == MAXSIZE;
    const GRECT *best = nullptr;
    double best_area = 0;
    for (; list; list = list->next) {
        const GRECT &rect = *list->rect;
        double room_x = rect.x1 - (any_x ? rect.x0 : x), room_y = rect.y1 - (any_y ? rect.y0 : y);
        if (x < rect.x0 - tolerance || y < rect.y0 - tolerance) continue;
        if (room_x < (any_width ? 2 * tolerance : width) - tolerance) continue;
        if (room_y < (any_height ? 2 * tolerance : height) - tolerance) continue;

        bool is_better = (any_x || any_y) && fits_better(rect, best, priorities);
        if (any_width || any_height) { // the largest place wins
            double area = (any_width ? room_x : width) * (any_height ? room_y : height);
            if (area <= best_area + tolerance && !(is_better && area > best_area - tolerance))
                continue;
            best_area = area;
        } else if (!any_x && !any_y) {
            best = &rect;
            break;
        } else if (!is_better) {
            continue;
        }
        best = &rect;
    }
    if (!best) return {};

    GRECT place = {x, y, best->x1, best->y1};
    if (any_x) place.x0 = has(priorities, east) && !any_width ? best->x1 - width : best->x0;
    if (any_y) place.y0 = has(priorities, south) && !any_height ? best->y1 - height : best->y0;
    if (!any_width) place.x1 = place.x0 + width;
    if (!any_height) place.y1 = place.y0 + height;
    return place;
}

// ---- items in groups

// How far the free place of a group lies inside its left edge (x and z) and upper edge (y).
void g_group_get_border_diff(const GROUP *group, double *x, double *y, double *z)
{
    if (group->border & bfBorder) {
        *x += 0.25;
        *y += 0.25;
        *z += 0.25;
    }
    if (group->border & bfTitle) *y += 0.75;
}

namespace
{

// The size that the item asks for, or MAXSIZE.
struct Size {
    double width, height;
};

Size wanted_size(GROUP *group, const ITEM *item)
{
    auto wish = [item](int i) {
        return item->pref_size[i] == MENU_MAX_SIZE ? MAXSIZE : item->pref_size[i];
    };
    Size size = {wish(0), wish(1)};
    bool by_width = item->item_flags & ITEM_RELATIVE_WIDTH && size.width != MAXSIZE;
    bool by_height = item->item_flags & ITEM_RELATIVE_HEIGHT && size.height != MAXSIZE;
    if (by_width || by_height) {
        double inner_width = 0, inner_height = 0;
        send(group, "get-size", &inner_width, &inner_height);
        if (by_width) size.width *= inner_width;
        if (by_height) size.height *= inner_height;
    }
    return size;
}

// Answers false when the item refuses the size.
bool take_place(ITEM *item, const GRECT &place)
{
    double width = place.x1 - place.x0, height = place.y1 - place.y0;
    item->item_flags |= ITEM_PLACED;
    item->constr_pos[0] = place.x0;
    item->constr_pos[1] = place.y1;
    bool fits = std::fabs(width - item->constr_size[0]) < tolerance &&
                std::fabs(height - item->constr_size[1]) < tolerance;
    return fits || send(item, "set-constr-size", width, height);
}

} // namespace

// Places the item where it wants to be, or by its fill mode when it doesn't mind.
int g_pref_place_free(GROUP *group, ITEM *item, double x_offset, double y_offset)
{
    const double *wish = item->pref_pos;
    double x = wish[0] == MENU_AUTO_POSITION ? MAXPOS : x_offset + wish[0];
    double y = wish[1] == MENU_AUTO_POSITION ? MAXPOS : y_offset + wish[1] - item->pref_size[1];
    Size size = wanted_size(group, item);
    if (group->free_place) {
        Priorities priorities;
        if (x == MAXPOS || y == MAXPOS) priorities = get_search_priorities(item->fill_mode, x, y);
        auto place =
            find_optimal_place(group->free_place, x, y, size.width, size.height, priorities);
        if (place && take_place(item, *place)) return 1;
    }
    item->item_flags &= ~ITEM_PLACED;
    item->constr_pos[0] = item->constr_pos[1] = -1;
    return 0;
}

int g_find_free_place(GROUP *group, ITEM *item)
{
    VEC2 wish = {item->pref_pos[0], item->pref_pos[1]};
    item->pref_pos[0] = item->pref_pos[1] = MENU_AUTO_POSITION;
    double x = 0, y = 0, z = 0;
    g_group_get_border_diff(group, &x, &y, &z);
    int placed = g_pref_place_free(group, item, x, y);
    item->pref_pos[0] = wish[0];
    item->pref_pos[1] = wish[1];
    return placed;
}

// ---- a simpler search

// The list's rectangle that has room for the size and lies farthest in the two directions.
GRECT *grect_find_place(GRECT_LIST *list, double width, double height, int first, int second)
{
    Priorities priorities = {first == west || first == east || first == south ? first : north,
                             second == east || second == north || second == south ? second : west};
    GRECT *best = nullptr;
    for (; list; list = list->next) {
        GRECT *rect = list->rect;
        bool has_room =
            rect->x1 - rect->x0 >= width - tolerance && rect->y1 - rect->y0 >= height - tolerance;
        if (has_room && fits_better(*rect, best, priorities)) best = rect;
    }
    return best;
}

// A rectangle of this size in the corner of another one.
GRECT *grect_fill_into_rect(GRECT *out, const GRECT *in, double width, double height, int first,
                            int second)
{
    Priorities corner = {first, second};
    double x = has(corner, east) ? in->x1 - width : in->x0;
    double y = has(corner, south) ? in->y1 - height : in->y0;
    *out = {x, y, x + width, y + height};
    return out;
}
