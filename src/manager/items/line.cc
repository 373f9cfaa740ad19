// Line, an item that separates others: a flat line or a raised bar through the middle of its
// rectangle.
#include <algorithm>
#include <cmath>

#include "kernel/objects/class.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"

using namespace zl;

ZL_CLASS(Line, Item, LINE);

namespace
{

double or_half(double size)
{
    return size == 0 ? 0.5 : size;
}

bool is_automatic(double value)
{
    return value == MENU_AUTO_POSITION;
}

// Around the points (x0, y0) and (x1, y1), in whole units.
void place_between(LINE *line, double x0, double y0, double x1, double y1)
{
    if (x0 > x1) std::swap(x0, x1);
    if (y0 > y1) std::swap(y0, y1);
    line->pref_pos[0] = std::floor(x0);
    line->pref_pos[1] = std::floor(y1);
    send(line, "set-pref-size", or_half(std::ceil(x1) - std::floor(x0)),
         or_half(std::ceil(y1) - std::floor(y0)));
}

} // namespace

/// Returns a line between the points (x0, y0) and (x1, y1) of its group. If one of the numbers is
/// MENU_AUTO_POSITION, they are a position and a size.
extern "C" void *line_new_instance(const char *name, double x0, double y0, double x1, double y1)
{
    ZL_RECEIVER(CLASS, on_class);
    LINE *line = send(self, "^new-instance", name);
    if (!line) return self.fail("Can't create line instance");
    line->line_type = LINE_ELEVATED;
    if (is_automatic(x0) || is_automatic(y0) || is_automatic(x1) || is_automatic(y1)) {
        send(line, "set-pref-pos", x0, y0);
        send(line, "set-pref-size", or_half(x1), or_half(y1));
    } else {
        place_between(line, x0, y0, x1, y1);
    }
    return self.done(line);
}
ZL_METHOD(Line, "new-instance", line_new_instance, 0);

extern "C" void *line_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    LINE *line = send(self, "new-instance", name, 0.0, 0.0, 12.0, 0.5);
    if (line) send(line, "set-pref-pos", MENU_AUTO_POSITION, MENU_AUTO_POSITION);
    return self.done(line);
}
ZL_METHOD(Line, "new-item", line_new_item, 0);

/// LINE_FLAT or LINE_ELEVATED.
extern "C" void *line_set_type(int type)
{
    Self<LINE> self(on_instance);
    if (!self) return self.fail("no line instance for set-type");
    self->line_type = type;
    return self.done();
}
ZL_METHOD(Line, "set-type", line_set_type, 0);

static void draw_flat(CONTROLDEVICE *device, int color, double left, double bottom, double right,
                      double top)
{
    double x = (left + right) / 2, y = (top + bottom) / 2;
    device->set_color(color);
    if (bottom - top < right - left) {
        device->moveto(left, y);
        device->drawto(right, y);
    } else {
        device->moveto(x, bottom);
        device->drawto(x, top);
    }
}

extern "C" void *line_draw()
{
    Self<LINE> self(on_instance);
    if (!self) return self.fail("no line instance for draw");
    auto *item = as_item(self);
    CONTROLDEVICE *device = control_device();
    if (!device || !g_has_to_be_drawn(item)) return self.done();
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    int color = g_item_realize_color(item);
    int background = g_item_get_background_color_index(item);
    if (self->line_type != LINE_FLAT && self->line_type != LINE_ELEVATED) return self.done();

    g_filled_rect(device, background, left, bottom, right, top);
    if (self->line_type == LINE_FLAT) {
        bool unseen = color == BLACK_COLOR || color == background; // unless somebody chose a colour
        draw_flat(device, unseen ? LINE_COLOR : color, left, bottom, right, top);
        return self.done();
    }
    double u = device->get_unit_per_pixel(), x = (left + right) / 2, y = (top + bottom) / 2;
    if (bottom - top < right - left)
        bottom = y + 5 * u, top = y - 5 * u;
    else
        left = x - 5 * u, right = x + 5 * u;
    g_button(device, u, nullptr, color, background, PRESSED_LOWER_COLOR, PRESSED_UPPER_COLOR, left,
             bottom, right, top);
    return self.done();
}
ZL_METHOD(Line, "draw", line_draw, 0);
