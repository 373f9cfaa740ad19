// Where the members of a group go.
//
// A group keeps the free part of its inner rectangle as a list of rectangles. Every member takes
// its place out of it: first those that want a certain position, then the others in the order in
// which they came. A member that finds no room goes to the first replacement group that has some:
// it is linked into that group's chain, and the group it belongs to remembers it in replaced_items.
// The next layout calls it back.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/chain.hh"
#include "manager/items/layout.hh"
#include "manager/items/members.hh"

using namespace zl;

namespace
{

// ---- the free place

struct Margins {
    double left, top; // right and below it's the same as on the left
};

Margins margins_of(const GROUP *group)
{
    Margins margins = {};
    double same = 0;
    g_group_get_border_diff(group, &margins.left, &margins.top, &same);
    return margins;
}

void free_whole_place(GROUP *group)
{
    group->free_place = grect_list_free(group->free_place);
    Margins margins = margins_of(group);
    GRECT *inside = grect_alloc(margins.left, margins.top, group->constr_size[0] - margins.left,
                                group->constr_size[1] - margins.left);
    group->free_place = grect_list_append(nullptr, inside);
}

void take_place(GROUP *group, const ITEM *item)
{
    if (!g_has_to_be_drawn(item)) return;
    GRECT place;
    grect_assign_with_item(&place, item);
    group->free_place = grect_pack(grect_cut(group->free_place, &place));
}

void give_place_back(GROUP *group, ITEM *item)
{
    if (g_has_to_be_drawn(item)) {
        GRECT place;
        grect_assign_with_item(&place, item);
        group->free_place = grect_unpack(group->free_place, &place);
    }
    item->item_flags &= ~ITEM_PLACED;
    item->constr_pos[0] = item->constr_pos[1] = -1;
}

// ---- the chain of members

// What changed in the group itself is drawn with its free place; the members stay as they are.
void mark_free_place(GROUP *group)
{
    send(group, "mark-dirty-item", group);
    send(group, "@Item:set-refresh", 1);
}

void append(GROUP *group, ITEM *item)
{
    ITEM **end = &group->first_item;
    while (*end) end = &(*end)->next_item;
    *end = item;
    item->next_item = nullptr;
    item->group = group;
    send(item, "set-refresh", 1);
    send(group, "mark-dirty-item", item); // the item may have been marked before
    if (item->add_action && send(group, "is-visible")) send_stored(item, item->add_action);
}

bool unchain(GROUP *group, ITEM *item)
{
    ITEM **link = &group->first_item;
    while (*link && *link != item) link = &(*link)->next_item;
    if (!*link) return false;
    *link = item->next_item;
    item->next_item = nullptr;
    item->group = nullptr;
    mark_free_place(group);
    return true;
}

// Answers false when the group doesn't have the item. The item keeps its place.
bool take_out(GROUP *group, ITEM *item)
{
    if (!is_member(group, item)) return false;
    if (item->remove_action && send(group, "is-visible")) send_stored(item, item->remove_action);
    return unchain(group, item);
}

// ---- members in replacement groups

bool remember_replaced(GROUP *home, ITEM *item, GROUP *host)
{
    return add_last(home->replaced_items, {nullptr, item, host});
}

bool forget_replaced(GROUP *home, const ITEM *item)
{
    return drop_first(home->replaced_items,
                      [item](const REPLACED_LIST &entry) { return entry.item == item; });
}

// The group that handed the item to the one that has it now, or NULL.
GROUP *home_of(const ITEM *item)
{
    for (GROUP_LIST *node = item->group ? item->group->replaced_by : nullptr; node;
         node = node->next)
        for (REPLACED_LIST *entry = node->group->replaced_items; entry; entry = entry->next)
            if (entry->item == item) return node->group;
    return nullptr;
}

// ---- finding a place

enum Wish { pref_and_auto_pos, only_auto_pos };

bool try_place(GROUP *group, ITEM *item, Wish wish)
{
    if (!group->free_place && !group->first_item) free_whole_place(group);
    Margins margins = margins_of(group);
    if (wish == pref_and_auto_pos && g_pref_place_free(group, item, margins.left, margins.top))
        return true;
    return g_find_free_place(group, item);
}

// Selectors arrange their parts after they got their place.
void tell_selector(ITEM *item)
{
    static const CLASS *const selector = send(Root, "find-class", "Selector");
    if (selector && g_has_superclass(item, selector)) send(item, "calc-groups");
}

GROUP *find_host(GROUP *group, ITEM *item)
{
    for (GROUP_LIST *node = group->replacements; node; node = node->next)
        if (try_place(node->group, item, only_auto_pos)) return node->group;
    return nullptr;
}

// Gives an item that is in no chain a place in this group or in a replacement group. Without any it
// stays here and is not drawn.
bool insert(GROUP *group, ITEM *item, Wish wish)
{
    GROUP *host = try_place(group, item, wish) ? group : find_host(group, item);
    if (host && host != group && !remember_replaced(group, item, host)) {
        item->item_flags &= ~ITEM_PLACED;
        host = nullptr;
    }
    GROUP *target = host ? host : group;
    append(target, item);
    take_place(target, item);
    if (host) tell_selector(item);
    return host;
}

const char *why_not(const GROUP *group, ITEM *item)
{
    if (!item) return "Can't add NULL Item to a Group";
    if (item->group) return "Item is already member of another group";
    if (g_has_superclass(item, Layer))
        return "group_add_inter: try to add Layer. Use Manager-add-layer instead";
    for (const GROUP *around = group; around; around = around->group)
        if (reinterpret_cast<const ITEM *>(around) == item)
            return "group_add_inter: Loop detected. No recursive \"add-inter\" allowed.";
    return nullptr;
}

// A group holds two references on each member. So their number tells whether the creator still has
// his own, which the group gives up with itself.
void hold(ITEM *item)
{
    item->refcount += 2;
}

void let_go(ITEM *item)
{
    // Somebody may have deleted the item more often than he held it.
    int references = std::min(item->refcount + 1, 2);
    while (references-- > 0) send(item, "delete");
}

} // namespace

// ---- adding and removing

/// Adds an item, and finds it a place. The group frees the item with itself, unless somebody takes
/// a reference. Returns NULL when there is no room: the item is not seen until the group is larger.
extern "C" void *group_add_inter(ITEM *item)
{
    ZL_RECEIVER(GROUP);
    if (const char *reason = why_not(self, item)) return self.fail(reason);
    hold(item);
    return self.done_if(insert(self, item, pref_and_auto_pos));
}
ZL_METHOD(Group, "add-inter", group_add_inter, 0);

/// Adds an item before all others, and lays the group out again.
extern "C" void *group_add_first_inter(ITEM *item)
{
    ZL_RECEIVER(GROUP);
    if (const char *reason = why_not(self, item)) return self.fail(reason);
    hold(item);
    item->next_item = self->first_item;
    self->first_item = item;
    item->group = self;
    if (item->add_action && send(self, "is-visible")) send_stored(item, item->add_action);
    send(self, "calc-inter");
    return self.done();
}
ZL_METHOD(Group, "add-first-inter", group_add_first_inter, 0);

/// Adds an item and those that follow it by `next_item`.
extern "C" void *group_add_all_inter(ITEM *first)
{
    ZL_RECEIVER(GROUP);
    for (ITEM *item = first, *next; item; item = next) {
        next = item->next_item;
        item->next_item = nullptr;
        send(self, "add-inter", item);
    }
    return self.done();
}
ZL_METHOD(Group, "add-all-inter", group_add_all_inter, 0);

/// Takes an item out. It belongs to the caller again.
extern "C" void *group_remove_inter(ITEM *item)
{
    ZL_RECEIVER(GROUP);
    if (!item) return self.fail("group_remove_inter: can't remove NULL Item");
    GROUP *home = home_of(item), *owner = item->group;
    bool known = owner == self || home == self;
    if (!known || !take_out(owner, item)) {
        fprintf(stderr, "Item %s %s, which should be removed, not found in group %s %s.\n",
                item->isa->name, item->name, self->isa->name, self->name);
        return self.done(nullptr);
    }
    give_place_back(owner, item);
    if (home) forget_replaced(home, item);
    let_go(item);
    return self.done();
}
ZL_METHOD(Group, "remove-inter", group_remove_inter, 0);

/// Takes out an item and those that follow it by `next_item`.
extern "C" void *group_remove_all_inter(ITEM *first)
{
    ZL_RECEIVER(GROUP);
    for (ITEM *item = first, *next; item; item = next) {
        next = item->next_item;
        if (!send(self, "remove-inter", item)) return self.done(nullptr);
    }
    return self.done();
}
ZL_METHOD(Group, "remove-all-inter", group_remove_all_inter, 0);

void zl::release_members(GROUP *group)
{
    while (ITEM *item = group->first_item) {
        bool has_creator = item->refcount - Held::count(item) > 1;
        send(group, "remove-inter", item);
        if (group->first_item == item) { // a subclass refused
            unchain(group, item);
            let_go(item);
        }
        if (has_creator) send(item, "delete");
    }
}

void zl::forget_member(ITEM *item)
{
    GROUP *group = item->group;
    if (!group) return;
    if (GROUP *home = home_of(item)) forget_replaced(home, item);
    if (unchain(group, item)) give_place_back(group, item);
}

// ---- replacement groups

namespace
{

bool add_to(GROUP_LIST *&list, GROUP *group)
{
    const GROUP_LIST *node = list;
    while (node && node->group != group) node = node->next;
    return node || add_last(list, {nullptr, group});
}

bool remove_from(GROUP_LIST *&list, const GROUP *group)
{
    return drop_first(list, [group](const GROUP_LIST &entry) { return entry.group == group; });
}

} // namespace

/// A group that takes the members for which there is no room here.
extern "C" void *group_add_replacement(GROUP *group)
{
    ZL_RECEIVER(GROUP);
    if (!group || group == self) return self.done();
    if (!add_to(self->replacements, group)) return self.done(nullptr);
    if (add_to(group->replaced_by, self)) return self.done();
    remove_from(self->replacements, group);
    return self.done(nullptr);
}
ZL_METHOD(Group, "add-replacement", group_add_replacement, 0);

/// Takes back "add-replacement". The members return.
extern "C" void *group_remove_replacement(GROUP *group)
{
    ZL_RECEIVER(GROUP);
    if (!group) return self.done();
    std::vector<ITEM *> returning;
    if (remove_from(self->replacements, group))
        for (REPLACED_LIST *node = self->replaced_items; node; node = node->next)
            if (node->group == group) returning.push_back(node->item);
    for (ITEM *item : returning) {
        take_out(group, item);
        give_place_back(group, item);
        forget_replaced(self, item);
        insert(self, item, pref_and_auto_pos);
    }
    remove_from(group->replaced_by, self);
    return self.done();
}
ZL_METHOD(Group, "remove-replacement", group_remove_replacement, 0);

// ---- the layout

namespace
{

struct Guest {
    ITEM *item;
    GROUP *home;
};

// Takes out the members that other groups handed to this one.
std::vector<Guest> take_out_guests(GROUP *group)
{
    std::vector<Guest> guests;
    for (GROUP_LIST *node = group->replaced_by; node; node = node->next)
        for (REPLACED_LIST *entry = node->group->replaced_items; entry; entry = entry->next)
            if (entry->group == group) guests.push_back({entry->item, node->group});
    for (Guest guest : guests) {
        take_out(group, guest.item);
        give_place_back(group, guest.item);
    }
    return guests;
}

void call_members_back(GROUP *group)
{
    while (REPLACED_LIST *node = group->replaced_items) {
        ITEM *item = node->item;
        take_out(node->group, item);
        give_place_back(node->group, item);
        forget_replaced(group, item);
        append(group, item);
    }
}

struct OldPlace {
    ITEM *item;
    bool drawn;
    double x, y;
};

std::vector<OldPlace> places_of(const GROUP *group)
{
    std::vector<OldPlace> places;
    for (ITEM *member : members(group))
        places.push_back(
            {member, g_has_to_be_drawn(member) != 0, member->constr_pos[0], member->constr_pos[1]});
    return places;
}

// Members that kept their place are not drawn again.
void mark_moved(const GROUP *group, const std::vector<OldPlace> &places)
{
    for (auto [item, drawn, x, y] : places) {
        bool kept = drawn && item->constr_pos[0] == x && item->constr_pos[1] == y;
        if (item->group == group && !kept) send(item, "set-refresh", 1);
    }
}

void place_at_wishes(GROUP *group, std::vector<ITEM *> &placed)
{
    const Margins margins = margins_of(group);
    for (ITEM *member : members(group)) {
        const double *wish = member->pref_pos;
        bool anywhere = wish[0] == MENU_AUTO_POSITION || wish[1] == MENU_AUTO_POSITION;
        if (!anywhere && g_pref_place_free(group, member, margins.left, margins.top)) {
            take_place(group, member);
            placed.push_back(member);
        } else {
            member->constr_pos[0] = member->constr_pos[1] = MENU_AUTO_POSITION;
        }
    }
}

void place_others(GROUP *group, std::vector<ITEM *> &placed)
{
    for (ITEM *member : members(group)) {
        if (member->constr_pos[0] != MENU_AUTO_POSITION) continue;
        GROUP *host = group;
        if (!try_place(group, member, only_auto_pos)) {
            host = find_host(group, member);
            if (!host) continue;
            if (!remember_replaced(group, member, host)) {
                member->item_flags &= ~ITEM_PLACED;
                continue;
            }
            take_out(group, member);
            append(host, member);
        }
        take_place(host, member);
        placed.push_back(member);
    }
}

// Those that find no room any more go back to the groups that sent them.
void take_guests_in(GROUP *group, const std::vector<Guest> &guests, std::vector<ITEM *> &placed)
{
    for (auto [item, home] : guests) {
        if (try_place(group, item, only_auto_pos)) {
            append(group, item);
            take_place(group, item);
            placed.push_back(item);
        } else {
            forget_replaced(home, item);
            insert(home, item, pref_and_auto_pos);
        }
    }
}

} // namespace

/// Lays the members out again, by the sizes and positions that they prefer now.
extern "C" void *group_calc_inter()
{
    ZL_RECEIVER(GROUP);
    std::vector<Guest> guests = take_out_guests(self);
    call_members_back(self);
    const std::vector<OldPlace> old_places = places_of(self);
    free_whole_place(self);
    std::vector<ITEM *> placed;
    place_at_wishes(self, placed);
    place_others(self, placed);
    take_guests_in(self, guests, placed);
    for (ITEM *item : placed) tell_selector(item);
    mark_moved(self, old_places);
    mark_free_place(self);
    return self.done();
}
ZL_METHOD(Group, "calc-inter", group_calc_inter, 0);

// ---- size and border

/// Stores the width and height inside the border.
extern "C" void *group_get_size(double *width, double *height)
{
    ZL_RECEIVER(GROUP);
    const Margins margins = margins_of(self);
    if (width) *width = self->constr_size[0] - 2 * margins.left;
    if (height) *height = self->constr_size[1] - margins.top - margins.left;
    return self.done();
}
ZL_METHOD(Group, "get-size", group_get_size, 0);

extern "C" void *group_set_constr_size(double width, double height)
{
    ZL_RECEIVER(GROUP);
    if (self->constr_size[0] == width && self->constr_size[1] == height) return self.done();
    double least_width = self->border & bfBorder ? 0.5 : 0;
    double least_height = self->border & bfTitle ? 0.9999 : least_width;
    if (width < least_width || height < least_height) return self.done(nullptr);
    if (!send(self, "^set-constr-size", width, height)) return self.done(nullptr);
    if (self->first_item)
        send(self, "calc-inter");
    else
        self->free_place = grect_list_free(self->free_place);
    return self.done();
}
ZL_METHOD(Group, "set-constr-size", group_set_constr_size, 0);

/// bfNoBorder, or bfBorder and bfTitle together or alone. The title shows the label.
extern "C" void *group_change_border(int border)
{
    ZL_RECEIVER(GROUP);
    if (self->border == border) return self.done();
    self->border = border;
    if (self->first_item)
        send(self, "calc-inter");
    else
        self->free_place = grect_list_free(self->free_place);
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Group, "change-border", group_change_border, 0);

// ---- the lowest height

namespace
{

// How many members have room in the group itself at this height.
int count_placed(GROUP *group, double width, double height)
{
    if (!send(group, "set-constr-size", width, height)) return 0;
    send(group, "calc-inter");
    int placed = 0;
    for (ITEM *member : members(group)) placed += g_has_to_be_drawn(member);
    return placed;
}

// At this height there is room for every member that isn't too wide for the group.
double ample_height(const GROUP *group)
{
    double height = 2;
    auto add = [&height](const ITEM *item) {
        height += 1 + std::max(0.0, item->pref_size[1]) + std::max(0.0, item->pref_pos[1]);
    };
    for (ITEM *member : members(group)) add(member);
    for (REPLACED_LIST *node = group->replaced_items; node; node = node->next) add(node->item);
    return height;
}

// Below this height the members that have a place now can't all have one.
double least_height(const GROUP *group, double width)
{
    const Margins margins = margins_of(group);
    double area = 0;
    for (ITEM *member : members(group)) {
        bool fixed = member->pref_size[0] > 0 && member->pref_size[1] > 0 &&
                     !(member->item_flags & (ITEM_RELATIVE_WIDTH | ITEM_RELATIVE_HEIGHT));
        if (fixed && g_has_to_be_drawn(member)) area += member->pref_size[0] * member->pref_size[1];
    }
    return area / (width - 2 * margins.left) + margins.top + margins.left;
}

} // namespace

/// Prefers the lowest height, in steps of a quarter above the preferred one, at which all members
/// have a place. Those that are too wide for the group do not count.
extern "C" void *group_optimize_height()
{
    ZL_RECEIVER(GROUP);
    if (!self->first_item && !self->replaced_items) return self.done();
    constexpr double step = 0.25;
    const double old_width = self->constr_size[0], old_height = self->constr_size[1];
    const double width = self->pref_size[0] > 0 ? self->pref_size[0] : old_width;
    const double preferred = std::max(0.0, self->pref_size[1]),
                 ample = preferred + ample_height(self);
    const int placeable = count_placed(self, width, ample);
    double steps = std::floor((least_height(self, width) - preferred) / step - 0.001);
    double height = preferred + step * std::max(0.0, steps);
    do height += step;
    while (height < ample && count_placed(self, width, height) < placeable);
    send(self, "set-constr-size", old_width, old_height);
    send(self, "set-pref-size", self->pref_size[0], height);
    return self.done();
}
ZL_METHOD(Group, "optimize-height", group_optimize_height, 0);
