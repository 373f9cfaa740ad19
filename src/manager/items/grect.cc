// Rectangles of the control window and lists of them. Coordinates that lie closer together than
// `tolerance` count as equal.
#include "zolpa/manager/grect.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "kernel/system/error.hh"
#include "manager/items/free_place.hh"
#include "zolpa/kernel/blocks.h"
#include "zolpa/manager/item.h"

using zl::tolerance;

namespace
{

// Layout and redrawing make and free many of these.
template <class Record> BMM *pool()
{
    static BMM *blocks;
    if (!blocks) blocks = g_bmm_get_std(sizeof(Record)); // again when there was no memory
    return blocks;
}

template <class Record> Record *take_from_pool(const char *function)
{
    auto *record = static_cast<Record *>(g_bmm_alloc(pool<Record>()));
    if (!record) printf("error in %s: not enough memory\n", function);
    return record;
}

template <class Record> void give_back(Record *record)
{
    g_bmm_free(pool<Record>(), record);
}

void free_node(GRECT_LIST *node)
{
    give_back(node->rect);
    give_back(node);
}

bool is_empty(double x0, double y0, double x1, double y1)
{
    return x0 + tolerance > x1 || y0 + tolerance > y1;
}

bool overlap(GRECT *common, const GRECT *a, const GRECT *b)
{
    return grect_intersect(common, a, b) &&
           !is_empty(common->x0, common->y0, common->x1, common->y1);
}

bool near(double a, double b)
{
    return std::fabs(a - b) < tolerance;
}

} // namespace

// ---- single rectangles

GRECT *grect_alloc(double x0, double y0, double x1, double y1)
{
    if (is_empty(x0, y0, x1, y1)) return nullptr;
    auto *rect = take_from_pool<GRECT>("grect_alloc");
    if (rect) *rect = {x0, y0, x1, y1};
    return rect;
}

GRECT *grect_translate(GRECT *rect, double dx, double dy)
{
    *rect = {rect->x0 + dx, rect->y0 + dy, rect->x1 + dx, rect->y1 + dy};
    return rect;
}

int grect_equal(const GRECT *rect, double x0, double y0, double x1, double y1)
{
    return near(rect->x0, x0) && near(rect->y0, y0) && near(rect->x1, x1) && near(rect->y1, y1);
}

void grect_assign_with_item(GRECT *out, const ITEM *item)
{
    double x = item->constr_pos[0], y = item->constr_pos[1];
    *out = {x, y - item->constr_size[1], x + item->constr_size[0], y};
}

// Rectangles that only touch have a rectangle without area in common.
int grect_intersect(GRECT *out, const GRECT *a, const GRECT *b)
{
    GRECT common = {std::max(a->x0, b->x0), std::max(a->y0, b->y0), std::min(a->x1, b->x1),
                    std::min(a->y1, b->y1)};
    bool found = common.x0 <= common.x1 && common.y0 <= common.y1;
    *out = found ? common : GRECT{};
    return found;
}

// The union of two rectangles that share a whole edge, else NULL.
GRECT *grect_combine(const GRECT *a, const GRECT *b)
{
    bool same_rows = near(a->y0, b->y0) && near(a->y1, b->y1);
    bool same_columns = near(a->x0, b->x0) && near(a->x1, b->x1);
    if (near(a->x0, b->x1)) return same_rows ? grect_alloc(b->x0, a->y0, a->x1, a->y1) : nullptr;
    if (near(b->x0, a->x1)) return same_rows ? grect_alloc(a->x0, b->y0, b->x1, b->y1) : nullptr;
    if (!same_columns) return nullptr;
    if (near(a->y0, b->y1)) return grect_alloc(a->x0, b->y0, a->x1, a->y1);
    if (near(b->y0, a->y1)) return grect_alloc(b->x0, a->y0, b->x1, b->y1);
    return nullptr;
}

// ---- lists

GRECT_LIST *grect_list_append(GRECT_LIST *list, GRECT *rect)
{
    if (!rect) return list;
    auto *node = take_from_pool<GRECT_LIST>("grect_list_append");
    if (!node) {
        give_back(rect);
        return list;
    }
    *node = {rect, list, 0};
    return node;
}

GRECT_LIST *grect_list_free(GRECT_LIST *list)
{
    while (list) free_node(std::exchange(list, list->next));
    return nullptr;
}

GRECT_LIST *grect_list_free_member(GRECT_LIST *list, GRECT_LIST *node)
{
    if (!list) return nullptr;
    GRECT_LIST **link = &list;
    while (*link && *link != node) link = &(*link)->next;
    if (!*link) {
        zl::error("error in grect_list_free_member: to delete rectanlge is not a member of the "
                  "list");
        return list;
    }
    *link = node->next;
    free_node(node);
    return list;
}

int grect_count_members(GRECT_LIST *list)
{
    int count = 0;
    for (; list; list = list->next) {
        const GRECT &rect = *list->rect;
        printf("%d. %3.1f %3.1f %3.1f %3.1f \n", ++count, rect.x0, rect.y0, rect.x1, rect.y1);
    }
    return count;
}

GRECT *grect_fits_in(GRECT_LIST *list, const GRECT *rect)
{
    for (; list; list = list->next)
        if (zl::contains(*list->rect, *rect)) return list->rect;
    return nullptr;
}

// ---- taking rectangles out of lists

namespace
{

enum class Pieces { disjoint, maximal };

// Puts all nodes of `front` before the list.
GRECT_LIST *join(GRECT_LIST *front, GRECT_LIST *list)
{
    if (!front) return list;
    GRECT_LIST *last = front;
    while (last->next) last = last->next;
    last->next = list;
    return front;
}

// The first piece takes the place of the rectangle that was cut, the others go to the front of the
// list: which of several equally good places an item gets depends on this order.
GRECT_LIST *subtract(GRECT_LIST *list, GRECT cut, Pieces kind)
{
    GRECT_LIST *more = nullptr;
    GRECT_LIST **link = &list;
    while (GRECT_LIST *node = *link) {
        GRECT old = *node->rect, common;
        if (!overlap(&common, &old, &cut)) {
            link = &node->next;
            continue;
        }
        bool replaced = false;
        auto add = [&](double x0, double y0, double x1, double y1) {
            if (replaced)
                more = grect_list_append(more, grect_alloc(x0, y0, x1, y1));
            else
                *node->rect = {x0, y0, x1, y1};
            replaced = true;
        };
        bool north = old.y0 + tolerance < common.y0, south = common.y1 + tolerance < old.y1;
        if (north) add(old.x0, old.y0, old.x1, common.y0);
        if (south) add(old.x0, common.y1, old.x1, old.y1);
        double top = kind == Pieces::disjoint && north ? common.y0 : old.y0;
        double bottom = kind == Pieces::disjoint && south ? common.y1 : old.y1;
        if (old.x0 + tolerance < common.x0) add(old.x0, top, common.x0, bottom);
        if (common.x1 + tolerance < old.x1) add(common.x1, top, old.x1, bottom);

        if (replaced) {
            link = &node->next;
        } else {
            *link = node->next;
            free_node(node);
        }
    }
    return join(more, list);
}

} // namespace

GRECT_LIST *grect_cut(GRECT_LIST *list, const GRECT *rect)
{
    return subtract(list, *rect, Pieces::maximal);
}

GRECT_LIST *grect_list_del_intersects(GRECT_LIST *list, const GRECT *rect)
{
    return subtract(list, *rect, Pieces::disjoint);
}

// Moves what the list covers of the rectangle to the list `inside`.
GRECT_LIST *grect_cut_list(GRECT_LIST **list, GRECT_LIST *inside, const GRECT *rect)
{
    const GRECT area = *rect;
    GRECT common;
    for (GRECT_LIST *node = *list; node;) {
        if (!overlap(&common, node->rect, &area)) {
            node = node->next;
            continue;
        }
        inside = grect_list_append(inside, grect_alloc(common.x0, common.y0, common.x1, common.y1));
        node = *list = grect_list_del_intersects(*list, &common);
    }
    return inside;
}

// ---- merging

namespace
{

bool contains_with_margin(const GRECT &outer, const GRECT &inner)
{
    return inner.x0 - outer.x0 > tolerance && outer.x1 - inner.x1 > tolerance &&
           inner.y0 - outer.y0 > tolerance && outer.y1 - inner.y1 > tolerance;
}

// Compares every rectangle with those behind it. Answers whether one was dropped or merged.
bool merge_once(GRECT_LIST *&list)
{
    bool changed = false;
    GRECT_LIST *result = nullptr;
    while (GRECT_LIST *node = list) {
        for (GRECT_LIST *other = node->next; other; other = other->next) {
            if (zl::contains(*node->rect, *other->rect)) {
                other->mark = 1;
            } else if (contains_with_margin(*other->rect, *node->rect)) {
                node->mark = 1;
            } else if (GRECT *both = grect_combine(node->rect, other->rect)) {
                result = grect_list_append(result, both);
                node->mark = other->mark = 1;
            }
        }
        list = node->next;
        if (node->mark) {
            changed = true;
            free_node(node);
        } else {
            node->next = result;
            result = node;
        }
    }
    list = result;
    return changed;
}

} // namespace

GRECT_LIST *grect_pack(GRECT_LIST *list)
{
    while (list && list->next && merge_once(list)) {
    }
    return list;
}

namespace
{

// Adds every larger rectangle that two of the list cover together.
void add_larger_places(GRECT_LIST *list)
{
    GRECT_LIST *last = list;
    while (last && last->next) last = last->next;
    auto add = [&](const GRECT &a, const GRECT &b, GRECT place) {
        // The two must touch, or there is a gap between them.
        if (std::max(a.x0, b.x0) > std::min(a.x1, b.x1) + tolerance) return;
        if (std::max(a.y0, b.y0) > std::min(a.y1, b.y1) + tolerance) return;
        if (grect_fits_in(list, &place)) return;
        last->next =
            grect_list_append(nullptr, grect_alloc(place.x0, place.y0, place.x1, place.y1));
        if (last->next) last = last->next;
    };
    for (GRECT_LIST *node = list; node; node = node->next)
        for (GRECT_LIST *other = list; other != node; other = other->next) {
            const GRECT &a = *node->rect, &b = *other->rect;
            add(a, b,
                {std::min(a.x0, b.x0), std::max(a.y0, b.y0), std::max(a.x1, b.x1),
                 std::min(a.y1, b.y1)});
            add(a, b,
                {std::max(a.x0, b.x0), std::min(a.y0, b.y0), std::min(a.x1, b.x1),
                 std::max(a.y1, b.y1)});
        }
}

GRECT_LIST *drop_contained(GRECT_LIST *list)
{
    for (GRECT_LIST **link = &list; GRECT_LIST *node = *link;) {
        GRECT_LIST *other = list;
        while (other && (other == node || !zl::contains(*other->rect, *node->rect)))
            other = other->next;
        if (other) {
            *link = node->next;
            free_node(node);
        } else {
            link = &node->next;
        }
    }
    return list;
}

} // namespace

// Gives a place back to a list of free places. They must grow together again, also around corners,
// or a group from which everything was removed would have no room for a large item.
GRECT_LIST *grect_unpack(GRECT_LIST *list, const GRECT *rect)
{
    GRECT given = *rect;
    list = grect_cut(list, &given);
    list = grect_pack(grect_list_append(list, grect_alloc(given.x0, given.y0, given.x1, given.y1)));
    add_larger_places(list);
    return drop_contained(list);
}
