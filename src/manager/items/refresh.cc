// How items are drawn. An item whose look changes marks itself with "set-refresh"; groups remember
// which members are marked, up to the layer. After each event the manager sends "check-refresh" to
// the layers, and the marked items are drawn, less what the layers above them cover (clipping.cc).
#include <cstdio>

#include "kernel/objects/class.hh"
#include "manager/standard.hh"

using namespace zl;

static const char *draw_method(ITEM *item)
{
    static const char *const draw = g_convert_method("draw");
    static const char *const draw_background = g_convert_method("draw-background");
    return g_user_level_match(item, nullptr) ? draw : draw_background;
}

/// Marks the item (1): it is drawn after the present event. To be sent by everything that changes
/// its look.
extern "C" void *item_set_refresh(int flag)
{
    ZL_RECEIVER(ITEM);
    // 2 marks the item without telling its group, which has marked itself already.
    if (flag == 1 && self->refresh != 1 && self->group) send(self->group, "mark-dirty-item", self);
    self->refresh = flag != 0;
    return self.done();
}
ZL_METHOD(Item, "set-refresh", item_set_refresh, 0);

/// Draws the item if it is marked. `keep` is 1 when the same picture is drawn again, into the other
/// buffer.
extern "C" void *item_check_refresh(int keep)
{
    ZL_RECEIVER(ITEM);
    if (self->refresh != 1) return self.done();
    g_item_clip_draw(self, draw_method(self));
    self->refresh = keep;
    return self.done();
}
ZL_METHOD(Item, "check-refresh", item_check_refresh, 0);

/// Fills the place of the item with the colour of its group.
extern "C" void *item_draw_background()
{
    ZL_RECEIVER(ITEM);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.done(nullptr);
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(self, &left, &bottom, &right, &top, &state);
    g_filled_rect(device, g_item_get_background_color_index(self), left, bottom, right, top);
    return self.done();
}
ZL_METHOD(Item, "draw-background", item_draw_background, 0);

/// Draws the item at once, also over layers that cover it. Its place stays empty for users whose
/// level is too low.
extern "C" void *item_udraw()
{
    ZL_RECEIVER(ITEM);
    send(self, draw_method(self));
    return self.done();
}
ZL_METHOD(Item, "udraw", item_udraw, 0);

extern "C" void *item_draw_direct()
{
    ZL_RECEIVER(ITEM);
    fprintf(stderr,
            "The Item %s of Class %s has called \"draw-direct\".\nplease use the \"set-refresh\" "
            "refresh mechanism described in the ZOLPA manual!\n",
            self->name, self->isa->name);
    return self.fail("");
}
ZL_METHOD(Item, "draw-direct", item_draw_direct, 0);
