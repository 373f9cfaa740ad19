// PureSlider, the bar inside a slider: it is filled up to the value.
#include <cmath>

#include "widgets/bars/pureruler.hh"

using namespace zl;

ZL_CLASS(PureSlider, PureRuler, PURERULER);

namespace
{

// The part behind the value has a frame, as long as there is room for one.
void frame_rest(const Face &band, int shade, double from)
{
    double rest = band.right - from + band.u;
    if (rest > 3 * band.u)
        g_3d_rect(band.device, band.u, shade, PRESSED_UPPER_COLOR, from, band.bottom, band.right,
                  band.top);
    else if (rest > 2 * band.u)
        g_3d_rect_single_line(band.device, shade, PRESSED_UPPER_COLOR, from, band.bottom,
                              band.right, band.top);
}

} // namespace

extern "C" void *pureslider_draw()
{
    ZL_RECEIVER(PURERULER);
    Face face(as_item(self));
    if (!face) return self.done();
    const double u = face.u;
    const int shade = face.active ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    g_standard_border(face.device, u, shade, PRESSED_UPPER_COLOR, face.background, face.left,
                      face.bottom, face.right, face.top);
    const Face band = face.inset(4);
    double rest = band.left; // where the part that isn't filled begins
    if (has_mark(self)) {
        double value = Span{band.left, band.right}.at(self->position);
        g_filled_rect(face.device, bar_color_of(self), band.left, band.bottom, value, band.top);
        rest = value + u;
    }
    if (rest + 2 * u < band.right)
        g_filled_rect(face.device, face.color, rest, band.bottom, band.right, band.top);
    frame_rest(band, shade, rest);
    band.print(self->label); // over the frame, which would cut it in low windows
    return self.done();
}
ZL_METHOD(PureSlider, "draw", pureslider_draw, 0);
