// PureScrollbar, the bar inside a scroll bar: a track with a thumb, whose length tells how much of
// the whole is visible. The user drags the thumb, or clicks beside it to go on by its length.
#include <algorithm>

#include "kernel/objects/upcast.hh"
#include "manager/standard.hh"
#include "widgets/bars/pureruler.hh"

using namespace zl;

ZL_CLASS(PureScrollbar, PureSlider, PURESCROLLBAR);

namespace
{

constexpr double least_thumb = 0.4; // so that it can be seen and taken hold of

// State of the press that is going on.
CTL_EVENT last_event;
int jump_dir;       // -1 or 1 for a press beside the thumb
double dist_to_bar; // from the start of the thumb to the pointer

ZL_UPCAST(as_ruler, PURERULER, bar_color_index);

// A bar that is higher than wide stands upright, with position 0 at its upper end.
struct Track {
    bool upright;
    Span whole;
    double thumb; // its length

    Track(const PURESCROLLBAR *bar, double u, double left, double bottom, double right, double top)
        : upright(bar->constr_size[0] < bar->constr_size[1]),
          whole(upright ? Span{top + 4 * u, bottom - 4 * u} : Span{left + 4 * u, right - 4 * u})
    {
        double length = bar->thumb_fraction * whole.length();
        thumb = std::min(std::max(length, least_thumb), whole.length());
    }
    double room() const { return whole.length() - thumb; }
    Span thumb_at(double position) const
    {
        double start = whole.start + position * room();
        return {start, start + thumb};
    }
};

Track track_of(PURESCROLLBAR *bar, CONTROLDEVICE *device)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(as_item(bar), &left, &bottom, &right, &top, &state);
    return Track(bar, device->get_unit_per_pixel(), left, bottom, right, top);
}

// A part of the band inside the frame.
Face part_of(const Face &band, const Track &track, Span span)
{
    Face part = band;
    (track.upright ? part.top : part.left) = span.start;
    (track.upright ? part.bottom : part.right) = span.end;
    return part;
}

// The track before or behind the thumb. When there is hardly any room, only a line is left of it.
void draw_rest(const Face &part, Span span)
{
    const int shade = part.active ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    if (span.length() > 2 * part.u)
        g_filled_3d_rect(part.device, part.u, part.color, shade, PRESSED_UPPER_COLOR, part.left,
                         part.bottom, part.right, part.top);
    else if (span.length() > 0)
        g_3d_rect_single_line(part.device, shade, PRESSED_UPPER_COLOR, part.left, part.bottom,
                              part.right, part.top);
}

void press(PURESCROLLBAR *bar, const Track &track, double pointer, const CTL_EVENT *event)
{
    const Span thumb = track.thumb_at(bar->position);
    dist_to_bar = pointer - thumb.start;
    jump_dir = pointer > thumb.end ? 1 : pointer < thumb.start ? -1 : 0;
    last_event = *event;
}

void drag(PURESCROLLBAR *bar, const Track &track, double pointer)
{
    if (track.room() <= 0) return;
    double start = pointer - dist_to_bar - track.whole.start;
    move_mark(as_ruler(bar), start / track.room(), last_event);
}

} // namespace

extern "C" void *purescrollbar_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    PURESCROLLBAR *bar = send(self, "^new-instance", name);
    if (!bar) return self.fail("purescrollbar_new_instance: out of memory");
    bar->position = 0;
    bar->thumb_fraction = 1;
    return self.done(bar);
}
ZL_METHOD(PureScrollbar, "new-instance", purescrollbar_new_instance, 0);

// Either way round it may be shorter than a ruler.
extern "C" void *purescrollbar_set_constr_size(double width, double height)
{
    ZL_RECEIVER(PURESCROLLBAR);
    bool fits = width > 0 && height > 0 && (width >= 2 || height >= 2);
    return self.done(fits ? send(self, "@Item:set-constr-size", width, height) : nullptr);
}
ZL_METHOD(PureScrollbar, "set-constr-size", purescrollbar_set_constr_size, 0);

extern "C" void *purescrollbar_draw()
{
    ZL_RECEIVER(PURESCROLLBAR);
    Face face(as_item(self));
    if (!face) return self.done();
    const int shade = face.active ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    g_standard_border(face.device, face.u, shade, PRESSED_UPPER_COLOR, face.background, face.left,
                      face.bottom, face.right, face.top);
    if (!has_mark(as_ruler(self))) return self.done();
    const Track track(self, face.u, face.left, face.bottom, face.right, face.top);
    const Face band = face.inset(4);
    const Span thumb = track.thumb_at(self->position);
    const Span before = {track.whole.start, thumb.start - face.u};
    const Span behind = {thumb.end + face.u, track.whole.end};
    const Face bar = part_of(band, track, thumb);
    g_filled_rect(face.device, bar_color_of(as_ruler(self)), bar.left, bar.bottom, bar.right,
                  bar.top);
    draw_rest(part_of(band, track, before), before);
    draw_rest(part_of(band, track, behind), behind);
    return self.done();
}
ZL_METHOD(PureScrollbar, "draw", purescrollbar_draw, 0);

extern "C" void *purescrollbar_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(PURESCROLLBAR);
    CONTROLDEVICE *device = control_device();
    if (!device || !g_has_to_be_drawn(as_item(self)) || is_wheel(event)) return self.done();
    if (asks_for_settings(as_ruler(self), event)) return self.done();
    if ((event->state & EV_BUTTON3) || self->position < -0.5) return self.done();
    const Track track = track_of(self, device);
    const double pointer = track.upright ? event->y : event->x;
    if (event->type == EV_PRESS)
        press(self, track, pointer, event);
    else if (event->type == EV_MOTION && !jump_dir)
        drag(self, track, pointer);
    else if (event->type == EV_RELEASE && g_is_inside_event(as_item(self), event)) {
        if (jump_dir)
            move_mark(as_ruler(self), self->position + jump_dir * self->thumb_fraction, last_event);
        else
            drag(self, track, pointer);
    }
    return self.done();
}
ZL_METHOD(PureScrollbar, "cause-action", purescrollbar_cause_action, 0);
