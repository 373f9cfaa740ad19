// The pixels of the control window. A rectangle has those from one rounded edge to the other, both
// included, so that who draws beside a layer has to know exactly where its pixels end.
#pragma once

#include <cmath>

#include "zolpa/devices/graphicdev.h"
#include "zolpa/manager/ctldev.h"

namespace zl
{

// Halves are always rounded up, whatever errors the arithmetic left in them.
inline double nearest_pixel(double pixels)
{
    return std::floor(pixels + 0.5 + 1e-6);
}

class PixelGrid
{
public:
    // Units shrink in a low window, but only in their height.
    explicit PixelGrid(const CONTROLDEVICE *device)
    {
        if (!device) return;
        width = height = device->get_unit_per_pixel();
        int pixels[2] = {};
        if (!device->attribute(G_MODE_GET, G_RESOLUTION, pixels) || pixels[1] <= 0) return;
        double window_width, window_height;
        device->get_control_size(&window_width, &window_height);
        height = window_height / pixels[1];
    }

    // The rectangle that reaches `margin` pixels beyond the middles of another one's outer pixels.
    GRECT around(const GRECT &rect, double margin) const
    {
        if (!(width > 0 && height > 0)) return rect;
        return {(nearest_pixel(rect.x0 / width) - margin) * width,
                (nearest_pixel(rect.y0 / height) - margin) * height,
                (nearest_pixel(rect.x1 / width) + margin) * width,
                (nearest_pixel(rect.y1 / height) + margin) * height};
    }

private:
    double width = 0, height = 0; // of a pixel, in control units
};

} // namespace zl
