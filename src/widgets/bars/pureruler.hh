// What the drawn bars share.
#pragma once

#include "widgets/face.hh"
#include "zolpa/widgets/bars.h"

namespace zl
{

// Two ends of a line along a bar, in the coordinates of the window.
struct Span {
    double start, end;
    double length() const { return end - start; }
    double at(double fraction) const { return start + fraction * length(); }
};

// The owner may have no value to show.
inline bool has_mark(const PURERULER *bar)
{
    return bar->position >= -0.5 && bar->position <= 1.5;
}

// The colour of the filled part. Only while the bar is drawn.
int bar_color_of(PURERULER *bar);

// Moves the mark on the user's behalf and tells the owner, who may put it elsewhere.
void move_mark(PURERULER *bar, double position, const CTL_EVENT &press);

// Whether the event is for the settings of the bar: the third button opens them.
bool asks_for_settings(PURERULER *bar, const CTL_EVENT *event);

// The wheel is not meant for what happens to lie under the pointer.
inline bool is_wheel(const CTL_EVENT *event)
{
    bool button = event->type == EV_PRESS || event->type == EV_RELEASE;
    return button && (event->code & (EV_BUTTON4 | EV_BUTTON5));
}

} // namespace zl
