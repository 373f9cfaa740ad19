// The look of the control window: bevelled frames and buttons. Widgets draw themselves with these.
#include "zolpa/manager/item.h"

namespace
{

// A line of a bevel is 0.6 pixels away from the next one, so that no gap opens between them.
constexpr double line_distance = 0.6;

// Three lines on each side, the first one `inset` pixels inside the rectangle.
void draw_frame(CONTROLDEVICE *device, double u, double inset, int upper, int lower, double left,
                double bottom, double right, double top)
{
    for (int line = 0; line < 3; line++) {
        double distance = (inset + line * line_distance) * u;
        g_3d_rect_single_line(device, upper, lower, left + distance, bottom - distance,
                              right - distance, top + distance);
    }
}

void fill_inside(CONTROLDEVICE *device, double inset, int color, double left, double bottom,
                 double right, double top)
{
    g_filled_rect(device, color, left + inset, bottom - inset, right - inset, top + inset);
}

} // namespace

void g_filled_rect(CONTROLDEVICE *device, int color, double left, double bottom, double right,
                   double top)
{
    device->set_color(color);
    device->rectangle(left, bottom, right, top);
}

void g_3d_rect_single_line(CONTROLDEVICE *device, int upper, int lower, double left, double bottom,
                           double right, double top)
{
    device->set_color(upper);
    device->moveto(left, bottom);
    device->drawto(left, top);
    device->drawto(right, top);
    device->set_color(lower);
    device->drawto(right, bottom);
    device->drawto(left, bottom);
}

void g_3d_rect(CONTROLDEVICE *device, double u, int upper, int lower, double left, double bottom,
               double right, double top)
{
    draw_frame(device, u, 0, upper, lower, left, bottom, right, top);
}

void g_filled_3d_rect(CONTROLDEVICE *device, double u, int fill, int upper, int lower, double left,
                      double bottom, double right, double top)
{
    fill_inside(device, 1.75 * u, fill, left, bottom, right, top);
    g_3d_rect(device, u, upper, lower, left, bottom, right, top);
}

// A bevel inside a flat frame, which sets it off from its neighbours.
void g_standard_border(CONTROLDEVICE *device, double u, int inner_upper, int inner_lower, int outer,
                       double left, double bottom, double right, double top)
{
    draw_frame(device, u, 0, outer, outer, left, bottom, right, top);
    draw_frame(device, u, 2, inner_upper, inner_lower, left, bottom, right, top);
}

void g_button(CONTROLDEVICE *device, double u, const char *label, int fill, int inner_upper,
              int inner_lower, int outer, double left, double bottom, double right, double top)
{
    double inset = 3.99 * u;
    fill_inside(device, inset, fill, left, bottom, right, top);
    if (label)
        g_print_label(device, u, label, 0, 0, left + inset, bottom - inset, right - inset,
                      top + inset);
    g_standard_border(device, u, inner_upper, inner_lower, outer, left, bottom, right, top);
}
