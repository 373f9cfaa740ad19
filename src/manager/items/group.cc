// Group, the item that contains other items: how it is made and freed, what it tells its members,
// and how members are found. Where the members go stands in group_layout.cc, how the group is drawn
// in group_refresh.cc.
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/layout.hh"
#include "manager/items/members.hh"

using namespace zl;

/// An item that contains other items and lays them out. Members with a preferred position come
/// first; the others take the free place that their fill mode names.
ZL_CLASS(Group, Interactive, GROUP);

namespace
{

bool is_group(const ITEM *item)
{
    return g_has_superclass(item, Group);
}

bool is_interactive(const ITEM *item)
{
    return g_has_superclass(item, Interactive);
}

} // namespace

extern "C" void *group_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GROUP *group = send(self, "^new-instance", name);
    if (!group) return self.done(nullptr);
    group->bg_color_index = BACKGROUND_COLOR;
    send(group, "set-add-action", "send-add-inter-action", "send-remove-inter-action");
    return self.done(group);
}
ZL_METHOD(Group, "new-instance", group_new_instance, 0);

extern "C" void *group_free()
{
    ZL_RECEIVER(GROUP);
    while (self->replacements) send(self, "remove-replacement", self->replacements->group);
    while (self->replaced_by) send(self->replaced_by->group, "remove-replacement", self);
    release_members(self);
    self->free_place = grect_list_free(self->free_place);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Group, "free", group_free, 0);

// ---- settings

/// The colour between the members, such as BACKGROUND_COLOR.
extern "C" void *group_set_bg_color_index(int index)
{
    ZL_RECEIVER(GROUP);
    if (self->bg_color_index != index) send(self, "set-refresh", 1);
    self->bg_color_index = index;
    return self.done();
}
ZL_METHOD(Group, "set-bg-color-index", group_set_bg_color_index, 0);

extern "C" void *group_spread_redraw_flag(int flag)
{
    ZL_RECEIVER(GROUP);
    send(self, "^set-redraw-flag", flag);
    for (ITEM *member : members(self))
        if (is_interactive(member)) send(member, "spread-redraw-flag", flag);
    return self.done();
}
ZL_METHOD(Group, "spread-redraw-flag", group_spread_redraw_flag, 0);

// ---- messages to the members

/// All members show what their variables hold now.
extern "C" void *group_update()
{
    ZL_RECEIVER(GROUP);
    for (ITEM *member : members(self))
        if (is_interactive(member)) send(member, "update");
    return self.done();
}
ZL_METHOD(Group, "update", group_update, 0);

/// Sends a method without arguments to all items in the group and in the groups inside it.
extern "C" void *group_send_to_all_entries(const char *method)
{
    ZL_RECEIVER(GROUP);
    for (ITEM *member : members(self)) {
        if (is_group(member))
            send(member, "send-to-all-entries", method);
        else
            send_stored(member, method);
    }
    return self.done();
}
ZL_METHOD(Group, "send-to-all-entries", group_send_to_all_entries, 0);

extern "C" void *group_send_add_inter_action()
{
    ZL_RECEIVER(GROUP);
    for (ITEM *member : members(self))
        if (member->add_action) send_stored(member, member->add_action);
    return self.done();
}
ZL_METHOD(Group, "send-add-inter-action", group_send_add_inter_action, 0);

extern "C" void *group_send_remove_inter_action()
{
    ZL_RECEIVER(GROUP);
    for (ITEM *member : members(self))
        if (member->remove_action) send_stored(member, member->remove_action);
    return self.done();
}
ZL_METHOD(Group, "send-remove-inter-action", group_send_remove_inter_action, 0);

// Events go to the members directly.
extern "C" void *group_cause_action(CTL_EVENT *)
{
    Self<GROUP> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Group, "cause-action", group_cause_action, 0);

// ---- up to the manager

extern "C" void *group_get_manager()
{
    ZL_RECEIVER(GROUP);
    if (self->group) return self.done(send(self->group, "get-manager"));
    return self.done(self->manager);
}
ZL_METHOD(Group, "get-manager", group_get_manager, 0);

extern "C" void *group_recalc_cross()
{
    ZL_RECEIVER(GROUP);
    GROUP *outermost = self;
    while (outermost->group) outermost = outermost->group;
    if (outermost->manager) send(outermost->manager, "recalc-cross");
    return self.done();
}
ZL_METHOD(Group, "recalc-cross", group_recalc_cross, 0);

// ---- finding members

/// Returns the innermost item at a point of the control window: a member, or the group itself.
extern "C" void *group_get_item(double x, double y)
{
    ZL_RECEIVER(GROUP);
    double left, top;
    int state;
    g_get_offset(as_item(self), &left, &top, &state);
    const double inner_x = x - left, inner_y = y - top;
    for (ITEM *member : members(self)) {
        const double *place = member->constr_pos, *size = member->constr_size;
        if (inner_x < place[0] || inner_x > place[0] + size[0]) continue;
        if (inner_y > place[1] || inner_y < place[1] - size[1]) continue;
        return self.done(is_group(member) ? send(member, "get-item", x, y) : Reply(member));
    }
    return self.done();
}
ZL_METHOD(Group, "get-item", group_get_item, 0);

/// Returns the item if it is a member, or else NULL.
extern "C" void *group_contains(ITEM *item)
{
    ZL_RECEIVER(GROUP);
    return self.done(is_member(self, item) ? item : nullptr);
}
ZL_METHOD(Group, "contains", group_contains, 0);

/// Returns the next member of a class behind `after`, or the first one for NULL.
extern "C" void *group_get_entry(ITEM *after, CLASS *isa)
{
    ZL_RECEIVER(GROUP);
    if (after && !is_member(self, after)) return self.done(nullptr);
    ITEM *member = after ? after->next_item : self->first_item;
    while (member && !g_has_superclass(member, isa)) member = member->next_item;
    return self.done(member);
}
ZL_METHOD(Group, "get-entry", group_get_entry, 0);

/// Returns the first member with this name, or NULL. Groups inside the group are searched down to
/// `depth`.
extern "C" void *group_get_entry_by_name(const char *name, int depth)
{
    ZL_RECEIVER(GROUP);
    if (!name) return self.done(nullptr);
    for (ITEM *member : members(self))
        if (strcmp(member->name, name) == 0) return self.done(member);
    if (depth <= 0) return self.done(nullptr);
    for (ITEM *member : members(self)) {
        if (!is_group(member)) continue;
        ITEM *found = send(member, "get-entry-by-name", name, depth - 1);
        if (found) return self.done(found);
    }
    return self.done(nullptr);
}
ZL_METHOD(Group, "get-entry-by-name", group_get_entry_by_name, 0);

/// Returns a pointer to the number of members of a class, NULL for all. The next call overwrites
/// it.
extern "C" void *group_count_entries(CLASS *isa)
{
    ZL_RECEIVER(GROUP);
    static int count;
    count = 0;
    for (ITEM *member : members(self)) count += g_has_superclass(member, isa ? isa : Item);
    return self.done(&count);
}
ZL_METHOD(Group, "count-entries", group_count_entries, 0);

/// Adds the items of a class to a list: those in this group and inside its members. When they are
/// fewer than `minimum`, the search begins again one group further out; with `up` it begins at the
/// outermost one. `from` is NULL.
extern "C" void *group_find_class_items(G_LIST *list, GROUP *from, CLASS *isa, int minimum, int up)
{
    ZL_RECEIVER(GROUP);
    if (!list) return self.fail("group_find_class_items: no list given");
    bool search_here = !self->group || from || !up;
    if (search_here) {
        for (ITEM *member : members(self))
            if (g_has_superclass(member, isa)) g_list_add_tail(list, member);
        for (ITEM *member : members(self))
            if (is_group(member)) send(member, "find-class-items", list, self, isa, 0, 0);
    }
    bool enough = search_here && g_list_count_entries(list) >= minimum;
    if (!self->group || self->group == from || enough) return self.done(list);
    send(list, "remove-all");
    return self.done(send(self->group, "find-class-items", list, nullptr, isa, minimum, up));
}
ZL_METHOD(Group, "find-class-items", group_find_class_items, 0);

extern "C" void *group_path_to_item(const char *path)
{
    ZL_RECEIVER(GROUP);
    if (g_strempty(path)) return self.done(nullptr);
    if (ITEM *found = send(self, "^path-to-item", path)) return self.done(found);
    size_t length = strlen(self->name);
    if (strncmp(path, self->name, length) != 0 || path[length] != '/') return self.done(nullptr);
    const char *rest = path + length + 1;
    for (ITEM *member : members(self))
        if (ITEM *found = send(member, "path-to-item", rest)) return self.done(found);
    for (REPLACED_LIST *node = self->replaced_items; node; node = node->next)
        if (ITEM *found = send(node->item, "path-to-item", rest)) return self.done(found);
    return self.done(nullptr);
}
ZL_METHOD(Group, "path-to-item", group_path_to_item, 0);
