// IconDescr, the add-on of items that show small drawings.
#include <algorithm>

#include "kernel/objects/addon.hh"
#include "manager/items/icon_compiler.hh"
#include "manager/standard.hh"

using namespace zl;

ZL_ADDON(IconDescr, Item, ICONDESCR);

namespace
{

ICONDESCR *icon_of(const ITEM *item)
{
    return static_cast<ICONDESCR *>(item ? g_get_addon_variables(item, IconDescr) : nullptr);
}

void drop_code(ICON_SLOT &slot)
{
    if (slot.code) g_mem_free(slot.code, MEM_UNKNOWN_SIZE);
    slot.code = nullptr;
}

// The unit square of a drawing, laid over the item's rectangle.
class Canvas
{
public:
    Canvas(ITEM *item, const ICONDESCR &icon, CONTROLDEVICE *device) : item(item), device(device)
    {
        double left, bottom, right, top, u = device->get_unit_per_pixel();
        int state;
        g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
        double margin_x = icon.margin_x + u * icon.pixel_margin_x;
        double margin_y = icon.margin_y + u * icon.pixel_margin_y;
        origin = {left + margin_x, bottom - margin_y};
        scale = {right - margin_x - origin.x, top + margin_y - origin.y};
        pen = origin;
    }

    void draw(const ICON_OP *code)
    {
        device->set_color(FOREGROUND_COLOR);
        for (; code->op != ICON_END; code++) draw_one(*code);
    }

private:
    struct Point {
        double x, y;
    };

    void draw_one(const ICON_OP &op)
    {
        if (op.op == ICON_COLOR) {
            device->set_color(op.color < 0 ? g_item_realize_color(item) : op.color);
            return;
        }
        if (op.op == ICON_CIRCLE) {
            device->circle(pen.x, pen.y, op.x * scale.x);
            return;
        }
        Point next = {origin.x + op.x * scale.x, origin.y + op.y * scale.y};
        if (op.op == ICON_RECT) device->rectangle(pen.x, pen.y, next.x, next.y);
        if (op.op == ICON_LINE) {
            device->moveto(pen.x, pen.y);
            device->drawto(next.x, next.y);
        }
        pen = next;
    }

    ITEM *item;
    CONTROLDEVICE *device;
    Point origin, scale, pen;
};

} // namespace

extern "C" void *icondescr_new_icondescr()
{
    Self<ITEM> self(on_instance);
    ICONDESCR *icon = icon_of(self);
    if (!icon) return self.refuse();
    *icon = {};
    return self.done();
}
ZL_ADDON_METHOD(IconDescr, "new-icondescr", icondescr_new_icondescr, 0);

extern "C" void *icondescr_free_icondescr()
{
    Self<ITEM> self(on_instance);
    if (!icon_of(self)) return self.refuse();
    send(self, "icon-alloc", 0);
    return self.done();
}
ZL_ADDON_METHOD(IconDescr, "free-icondescr", icondescr_free_icondescr, 0);

/// The number of drawings that the item has.
extern "C" void *icondescr_icon_alloc(int count)
{
    Self<ITEM> self(on_instance);
    ICONDESCR *icon = icon_of(self);
    if (!icon) return self.refuse();
    count = std::max(count, 0);
    for (int i = count; i < icon->count; i++) {
        drop_code(icon->slots[i]);
        icon->slots[i].text = g_strfree(icon->slots[i].text);
    }
    auto size = [](int slots) { return slots * long(sizeof(ICON_SLOT)); };
    if (count == 0) {
        if (icon->slots) g_mem_free(icon->slots, size(icon->count));
        icon->slots = nullptr;
    } else {
        void *slots = g_mem_realloc(icon->slots, size(icon->count), size(count));
        if (!slots) return self.fail("item_icon_alloc: not enough memory");
        icon->slots = static_cast<ICON_SLOT *>(slots);
        for (int i = icon->count; i < count; i++) icon->slots[i] = {};
    }
    icon->count = count;
    return self.done();
}
ZL_ADDON_METHOD(IconDescr, "icon-alloc", icondescr_icon_alloc, 0);

extern "C" void *icondescr_prepare_icon_button()
{
    Self<ITEM> self(on_instance);
    ICONDESCR *icon = icon_of(self);
    if (!icon) return self.refuse();
    icon->pixel_margin_x = icon->pixel_margin_y = 6;
    return self.done();
}
ZL_ADDON_METHOD(IconDescr, "prepare-icon-button", icondescr_prepare_icon_button, 0);

/// Sets one of the drawings, numbered from 0. zolpa/widgets/icon_button.h explains the language
/// they are written in.
extern "C" void *icondescr_set_this_icon(int number, const char *text)
{
    Self<ITEM> self(on_instance);
    ICONDESCR *icon = icon_of(self);
    if (!icon) return self.refuse();
    if (number < 0 || number >= icon->count)
        return self.fail("item_set_this_icon: invalid shape number");
    ICON_SLOT &slot = icon->slots[number];
    slot.text = g_strchange(slot.text, text);
    drop_code(slot);
    return self.done();
}
ZL_ADDON_METHOD(IconDescr, "set-this-icon", icondescr_set_this_icon, 0);

/// Sets all drawings to the same one. zolpa/widgets/icon_button.h explains the language they are
/// written in.
extern "C" void *icondescr_set_icon(const char *text)
{
    Self<ITEM> self(on_instance);
    ICONDESCR *icon = icon_of(self);
    if (!icon) return self.refuse();
    for (int i = 0; i < icon->count; i++) send(self, "set-this-icon", i, text);
    return self.done();
}
ZL_ADDON_METHOD(IconDescr, "set-icon", icondescr_set_icon, 0);

/// Draws one of the drawings into the place of the item. To be sent from a "draw" method.
extern "C" void *icondescr_draw_icon(int number)
{
    Self<ITEM> self(on_instance);
    ICONDESCR *icon = icon_of(self);
    if (!icon) return self.refuse();
    if (number < 0 || number >= icon->count) return self.fail("item_draw_icon: unknown shape");
    CONTROLDEVICE *device = control_device();
    ICON_SLOT &slot = icon->slots[number];
    if (slot.text && !slot.code) {
        slot.code = compile_icon(slot.text);
        slot.text = g_strfree(slot.text);
    }
    if (device && slot.code) Canvas(self, *icon, device).draw(slot.code);
    return self.done();
}
ZL_ADDON_METHOD(IconDescr, "draw-icon", icondescr_draw_icon, 0);
