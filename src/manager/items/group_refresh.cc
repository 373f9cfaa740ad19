// How a group is drawn: the free place between its members, the members that asked for it, and the
// border with the title.
//
// `dirty` leads to what is to be drawn: NULL for nothing, one member, or the group itself for
// several. It is only there to find marked items without asking all of them; whether an item is
// drawn depends on its own flag.
#include <cstdio>
#include <utility>

#include "kernel/objects/class.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"

using namespace zl;

namespace
{

bool is_group(const ITEM *item)
{
    return g_has_superclass(item, Group);
}

struct Region {
    double left, bottom, right, top;
};

Region region_of(GROUP *group, int *state)
{
    Region region;
    g_get_abs_pos(as_item(group), &region.left, &region.bottom, &region.right, &region.top, state);
    return region;
}

void fill(CONTROLDEVICE *device, const GROUP *group, double left, double bottom, double right,
          double top)
{
    g_filled_rect(device, group->bg_color_index, left, bottom, right, top);
}

void draw_title(CONTROLDEVICE *device, const GROUP *group, const Region &at, double u, int lower)
{
    const double inset = 4 * u, left = at.left + inset, right = at.right - inset;
    fill(device, group, left, at.top + 0.25, right, at.top + 1);
    double line = at.top + 1 - 3 * u;
    for (int color : {int(PRESSED_UPPER_COLOR), lower}) {
        device->set_color(color);
        device->moveto(left, line);
        device->drawto(right, line);
        line -= u;
    }
    device->set_text_color(group->textcolor_index);
    g_print_label(device, u, group->label, 0, 0, left, at.top + 1 - inset, right, at.top + inset);
    device->set_text_color(TEXT_COLOR);
}

} // namespace

// ---- marking

extern "C" void *group_set_refresh(int flag)
{
    ZL_RECEIVER(GROUP);
    if ((flag != 0) != (self->refresh != 0)) send(self, "^set-refresh", flag);
    if (flag) send(self, "mark-dirty-item", self);
    for (ITEM *member : members(self))
        if (flag || member->refresh) send(member, "set-refresh", flag ? 2 : 0);
    return self.done();
}
ZL_METHOD(Group, "set-refresh", group_set_refresh, 0);

extern "C" void *group_mark_dirty_item(ITEM *item)
{
    ZL_RECEIVER(GROUP);
    if (!item || self->dirty == item) return self.done();
    bool first = !self->dirty;
    self->dirty = first ? item : as_item(self);
    if (first && self->group) send(self->group, "mark-dirty-item", self);
    return self.done();
}
ZL_METHOD(Group, "mark-dirty-item", group_mark_dirty_item, 0);

// Marks what an exposed region shows: the members in it, and the group for the rest.
extern "C" void *group_mark_refresh_region(GRECT_LIST *region)
{
    ZL_RECEIVER(GROUP);
    double x, y;
    int state;
    g_get_offset(as_item(self), &x, &y, &state);
    for (ITEM *member : members(self)) {
        if (!region) break;
        if (!g_has_to_be_drawn(member)) continue;
        GRECT place;
        grect_assign_with_item(&place, member);
        GRECT_LIST *inside = grect_cut_list(&region, nullptr, grect_translate(&place, x, y));
        if (!inside) continue;
        if (is_group(member)) {
            grect_list_free(send(member, "mark-refresh-region", inside));
        } else {
            send(member, "set-refresh", 1);
            grect_list_free(inside);
        }
    }
    if (region) send(self, "^set-refresh", 1);
    grect_list_free(region);
    return self.done(nullptr);
}
ZL_METHOD(Group, "mark-refresh-region", group_mark_refresh_region, 0);

// ---- drawing what is marked

extern "C" void *group_check_refresh(int keep)
{
    ZL_RECEIVER(GROUP);
    // What is marked while the members are drawn is drawn next time.
    ITEM *dirty = keep ? self->dirty : std::exchange(self->dirty, nullptr);
    const bool whole = self->refresh == 1;
    if (!whole && !dirty) return self.done();
    if (!g_user_level_match(as_item(self), nullptr)) {
        g_item_clip_draw(as_item(self), "draw-background");
        send(self, "set-refresh", keep);
        if (!keep) self->dirty = nullptr;
        return self.done();
    }
    if (whole) g_item_clip_draw(as_item(self), "free-place-draw");
    if (whole || dirty == as_item(self)) {
        for (ITEM *member : members(self))
            if (g_has_to_be_drawn(member)) send(member, "check-refresh", keep);
    } else if (g_has_to_be_drawn(dirty)) {
        send(dirty, "check-refresh", keep);
    }
    if (whole) {
        g_item_clip_draw(as_item(self), "border-draw");
        self->refresh = keep;
    }
    return self.done();
}
ZL_METHOD(Group, "check-refresh", group_check_refresh, 0);

// ---- drawing at once

extern "C" void *group_draw()
{
    ZL_RECEIVER(GROUP);
    if (!g_has_to_be_drawn(as_item(self))) return self.done();
    MANAGER *manager = send(self, "get-manager");
    send(self, "free-place-draw");
    for (ITEM *member : members(self)) {
        if (!g_has_to_be_drawn(member)) continue;
        if (g_user_level_match(member, manager))
            send(member, "draw");
        else
            send(member, "draw-background");
    }
    send(self, "border-draw");
    return self.done();
}
ZL_METHOD(Group, "draw", group_draw, 0);

extern "C" void *group_free_place_draw()
{
    ZL_RECEIVER(GROUP);
    CONTROLDEVICE *device = control_device();
    if (!device || !g_has_to_be_drawn(as_item(self))) return self.done();
    double x, y;
    int state;
    g_get_offset(as_item(self), &x, &y, &state);
    for (GRECT_LIST *node = self->free_place; node; node = node->next)
        fill(device, self, x + node->rect->x0, y + node->rect->y1, x + node->rect->x1,
             y + node->rect->y0);
    if (self->free_place || self->first_item) return self.done();
    double left = 0, top = 0, margin = 0;
    g_group_get_border_diff(self, &left, &top, &margin);
    fill(device, self, x + left, y + self->constr_size[1] - margin,
         x + self->constr_size[0] - margin, y + top);
    return self.done();
}
ZL_METHOD(Group, "free-place-draw", group_free_place_draw, 0);

extern "C" void *group_border_draw()
{
    ZL_RECEIVER(GROUP);
    CONTROLDEVICE *device = control_device();
    if (!device || !self->border || !g_has_to_be_drawn(as_item(self))) return self.done();
    int state;
    const Region at = region_of(self, &state);
    const double u = device->get_unit_per_pixel(), inset = 4 * u;
    const double left = at.left + inset, bottom = at.bottom - inset, right = at.right - inset,
                 top = at.top + inset;
    const int lower = state == ACTIVE ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    g_standard_border(device, u, PRESSED_UPPER_COLOR, lower,
                      g_item_get_background_color_index(as_item(self)), at.left, at.bottom,
                      at.right, at.top);
    fill(device, self, left, bottom, at.left + 0.25, top);
    fill(device, self, left, bottom, right, at.bottom - 0.25);
    fill(device, self, at.right - 0.25, bottom, right, top);
    fill(device, self, left, at.top + 0.25, right, top);
    if (self->border & bfTitle) draw_title(device, self, at, u, lower);
    return self.done();
}
ZL_METHOD(Group, "border-draw", group_border_draw, 0);

// Draws the part of the group inside a rectangle of the window.
extern "C" void *group_draw_region(double left, double bottom, double right, double top)
{
    ZL_RECEIVER(GROUP);
    fprintf(stderr, "draw-region auf group\n");
    double l, b, r, t;
    bool inside =
        g_get_intersect_of_item_with_rect(as_item(self), left, bottom, right, top, &l, &b, &r, &t);
    CONTROLDEVICE *device = control_device();
    if (!device || !inside) return self.done();
    g_filled_rect(device, BACKGROUND_COLOR, l, b, r, t);
    for (ITEM *member : members(self)) {
        double x0, y1, x1, y0;
        if (!g_has_to_be_drawn(member)) continue;
        if (!g_get_intersect_of_item_with_rect(member, l, b, r, t, &x0, &y1, &x1, &y0)) continue;
        if (is_group(member))
            send(member, "draw-region", x0, y1, x1, y0);
        else
            send(member, "draw");
    }
    return self.done();
}
ZL_METHOD(Group, "draw-region", group_draw_region, 0);

/// Draws the group at once when it is marked by "set-refresh", and otherwise the members that are.
extern "C" void *group_draw_refresh()
{
    ZL_RECEIVER(GROUP);
    if (self->refresh == 1) return self.done(send(self, "draw"));
    for (ITEM *member : members(self))
        if (member->refresh == 1 && g_has_to_be_drawn(member)) send(member, "draw");
    return self.done();
}
ZL_METHOD(Group, "draw-refresh", group_draw_refresh, 0);
