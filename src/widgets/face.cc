// What a widget draws itself with.
#include "widgets/face.hh"

#include "manager/standard.hh"

using namespace zl;

Face::Face(ITEM *item)
{
    if (!g_has_to_be_drawn(item)) return;
    device = control_device();
    if (!device) return;
    int state;
    g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    active = state == ACTIVE;
    u = device->get_unit_per_pixel();
    color = g_item_realize_color(item);
    text_color = item->textcolor_index;
    background = g_item_get_background_color_index(item);
}

Face Face::inset(double pixels) const
{
    Face inner = *this;
    inner.left += pixels * u;
    inner.right -= pixels * u;
    inner.top += pixels * u;
    inner.bottom -= pixels * u;
    return inner;
}

void Face::draw(Bevel bevel, const char *label) const
{
    int upper = bevel == Bevel::sunken ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    int lower = bevel == Bevel::raised ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    device->set_text_color(text_color);
    g_button(device, u, label, color, upper, lower, background, left, bottom, right, top);
    device->set_text_color(TEXT_COLOR);
}

void Face::print(const char *text, int horizontal, int vertical) const
{
    device->set_text_color(text_color);
    g_print_label(device, u, text, horizontal, vertical, left, bottom, right, top);
    device->set_text_color(TEXT_COLOR);
}
