// How the axis of a multi-value ruler is drawn, and what the mouse does on it.
#include <algorithm>
#include <cmath>

#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "widgets/bars/pureruler.hh"
#include "widgets/face.hh"
#include "widgets/multi/multi.hh"

using namespace zl;

namespace
{

// Where the ends of the visible area are drawn.
Span span_of(PUREMULTIRULER *axis, CONTROLDEVICE *device)
{
    double left, bottom, right, top, margin = 0.25 + 2 * device->get_unit_per_pixel();
    int state;
    g_get_abs_pos(as_item(axis), &left, &bottom, &right, &top, &state);
    return {left + margin, right - margin};
}

Span area_of(const PUREMULTIRULER *axis)
{
    return {axis->visarea[0], axis->visarea[1]};
}

// ---- drawing

void line(const Face &face, int color, double x0, double y0, double x1, double y1)
{
    face.device->set_color(color);
    face.device->moveto(x0, y0);
    face.device->drawto(x1, y1);
}

void centred_text(const Face &face, const Span &span, double x, double baseline, const char *text)
{
    const double left = x - face.device->stringwidth(text) / 2, right = 2 * x - left;
    if (left <= span.start || right >= span.at(1)) return;
    face.device->set_text_color(face.text_color);
    face.device->draw_string(left, baseline, text);
}

void draw_label(const Face &face, const Span &span, const char *label)
{
    if (g_strempty(label)) return;
    const double height = face.device->stringheight(label);
    const double baseline = std::min(face.bottom - (face.bottom - face.top) / 4 + height / 2,
                                     face.bottom - 0.25 - 2 * face.u);
    if (baseline - height > face.top) centred_text(face, span, span.at(0.5), baseline, label);
}

std::string tick_text(const PMR_SCALE &scale, double value)
{
    DecimalPoint point;
    return format(prints_one(scale.label_format, 'f') ? scale.label_format : "%1.2f", value);
}

// So many ticks from one label to the next that they don't meet; 0 for no labels.
double label_distance(const PUREMULTIRULER *axis, const Face &face, double gap)
{
    double distance = axis->scale->label_distance, widest = 0;
    if (!(axis->flags & PMR_LABEL_TICKS) || distance <= 0) return 0;
    for (double end : axis->visarea)
        widest = std::max(widest, face.device->stringwidth(tick_text(*axis->scale, end).c_str()));
    while (gap * distance < widest) distance *= 2;
    return distance;
}

void draw_scale(const PUREMULTIRULER *axis, const Face &face, const Span &span)
{
    const PMR_SCALE &scale = *axis->scale;
    const Span area = area_of(axis);
    const bool has_ticks = axis->flags & PMR_DRAW_SCALE;
    const double top = face.top + 6 * face.u, end = top + 0.1 * (face.bottom - face.top);
    if (has_ticks) line(face, PRESSED_UPPER_COLOR, span.start, top, span.at(1), top);
    const double gap = scale.tick_step / area.length() * span.length();
    if (!(gap > 0.1 && area.length() > 0)) return;
    const double labelled = label_distance(axis, face, gap);
    const double baseline = end + face.device->stringheight(".0123456789");
    const double first = std::ceil((area.start - scale.tick_offset) / scale.tick_step);
    for (int i = 0; i <= span.length() / gap; i++) {
        const double value = scale.tick_offset + (first + i) * scale.tick_step;
        const double position = (value - area.start) / area.length(), x = span.at(position);
        if (!(position > -1e-9 && position < 1 + 1e-9)) continue;
        if (has_ticks) line(face, PRESSED_UPPER_COLOR, x, top, x, end);
        if (labelled && std::fmod(first + i, labelled) == 0 && baseline < face.bottom - face.u)
            centred_text(face, span, x, baseline, tick_text(scale, value).c_str());
    }
}

// A wedge that stands on the lower edge.
void draw_mark(const Face &face, double x, bool is_focused)
{
    constexpr double half = 0.125;
    const double base = face.bottom - 3 * face.u;
    const double tip = face.bottom - (face.bottom - face.top) / (is_focused ? 2 : 4);
    line(face, face.active ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR, x, tip, x + half, base);
    face.device->drawto(x - half, base);
    line(face, PRESSED_UPPER_COLOR, x - half, base, x, tip);
    line(face, PRESSED_UPPER_COLOR, x - half - face.u, base - face.u, x, tip + face.u);
}

// ---- the mouse

// State of the press that is going on.
double last_position;
bool has_owner;
struct {
    const PUREMULTIRULER *axis; // only compared
    PMR_MSG mark;
} saved;

void save_focused(const PUREMULTIRULER *axis)
{
    saved = {};
    if (axis->focused) saved = {axis, {axis->focused->id, axis->focused->value}};
}

// One event, and what the owner is told about it.
class Gesture
{
public:
    Gesture(PUREMULTIRULER *axis, const CTL_EVENT &event, const Span &span)
        : axis(axis), event(event), span(span), position((event.x - span.start) / span.length())
    {
    }
    void press();
    void drag();

    int bits = 0;
    PMR_MSG message = {-1, 0};

private:
    PUREMULTIRULER *const axis;
    const CTL_EVENT &event;
    const Span span;
    const double position; // of the pointer: 0 at the lower end, 1 at the upper one

    bool holds(int key) const { return event.state & key; }
    bool in_value_mode() const { return axis->mode == PMR_VALUE_MODE; }
    void report(int bit, const PMRV_DESCR *mark)
    {
        bits |= bit;
        message = {mark->id, mark->value};
    }
    void redraw() const
    {
        send(axis, "set-refresh", 1);
        send(axis, "mark-side-effect");
    }
    void move_pointer(double x)
    {
        send(axis, "set-mouse", x);
        bits |= PMR_POINTER_MOVED;
    }

    PMRV_DESCR *picked() const;
    void unfocus();
    void focus(PMRV_DESCR *mark);
    void bring_focused();
    void left_press();
    void right_press();
    void drag_area();
    void drag_mark();
};

PMRV_DESCR *Gesture::picked() const
{
    PMRV_DESCR *nearest = nullptr;
    double reach = 0.0625;
    for (PMRV_DESCR *mark : objects_of<PMRV_DESCR>(axis->values)) {
        if (!(std::fabs(mark->position - position) < reach)) continue;
        reach = std::fabs(mark->position - position);
        nearest = mark;
    }
    return nearest;
}

void Gesture::unfocus()
{
    if (axis->focused) bits |= PMR_UNFOCUSED;
    set_focus(axis, nullptr);
}

void Gesture::focus(PMRV_DESCR *mark)
{
    if (!(axis->flags & PMR_CLICK_FOCUSES && mark->flags & PMRV_FOCUSABLE)) return;
    set_focus(axis, mark);
    save_focused(axis);
    report(PMR_FOCUSED, mark);
}

void Gesture::bring_focused()
{
    if (!axis->focused || !(axis->focused->flags & PMRV_CHANGABLE)) return;
    set_mark(axis, axis->focused, area_of(axis).at(position));
    report(PMR_CHANGED, axis->focused);
}

void Gesture::left_press()
{
    PMRV_DESCR *mark = picked();
    if (mark || holds(EV_SHIFT)) unfocus();
    if (holds(EV_SHIFT)) return;
    if (mark)
        focus(mark);
    else if (axis->flags & PMR_CLICK_MOVES)
        bring_focused();
}

void Gesture::right_press()
{
    if (!holds(EV_SHIFT)) {
        unfocus();
        if (!(axis->flags & PMR_CLICK_CREATES)) return;
        int id = -1;
        send(axis, "add-value", &id, area_of(axis).at(position));
        report(PMR_CREATED, mark_of(axis, id));
        focus(mark_of(axis, id));
    } else if (PMRV_DESCR *mark = picked()) {
        if (mark == axis->focused) unfocus();
        if (!(axis->flags & PMR_CLICK_REMOVES && mark->flags & PMRV_REMOVABLE)) return;
        report(PMR_REMOVED, mark);
        send(axis, "remove-value", message.id);
    }
}

void Gesture::press()
{
    if (holds(EV_ALT)) {
        axis->mode = in_value_mode() && !holds(EV_CONTROL) ? PMR_SCALE_MODE : PMR_VALUE_MODE;
        bits |= PMR_MODE_SWITCHED;
        redraw();
        return;
    }
    last_position = position;
    if (!in_value_mode() && !holds(EV_CONTROL)) return;
    if (event.code & EV_BUTTON1)
        left_press();
    else if (event.code & EV_BUTTON3)
        right_press();
    else
        return;
    redraw();
}

// With Shift the area moves slowly. A pointer that leaves the axis comes back at its other end.
void Gesture::drag_area()
{
    const Span area = area_of(axis);
    const double way = (last_position - position) * area.length() * (holds(EV_SHIFT) ? 0.1 : 1);
    if (holds(EV_BUTTON1)) {
        send(axis, "set-visarea", area.start - way, area.at(1) - way);
        bits |= PMR_MOVED;
    } else if (holds(EV_BUTTON3)) {
        const double growth = std::max(way, -0.45 * area.length()); // the ends never meet
        if (area.start - growth < area.at(1) + growth)
            send(axis, "set-visarea", area.start - growth, area.at(1) + growth);
        bits |= PMR_ZOOMED;
    }
    last_position = position < 0 ? 1 : position > 1 ? 0 : position;
    if (position < 0) move_pointer(span.at(1) - 0.1);
    if (position > 1) move_pointer(span.start + 0.1);
}

// A mark that leaves the axis takes the visible area along.
void Gesture::drag_mark()
{
    if (position != axis->focused->position) bring_focused();
    last_position = position;
    if (!(bits & PMR_CHANGED) || (position >= 0 && position <= 1)) return;
    const Span area = area_of(axis);
    const double pages = position < 0 ? -1 : 1;
    send(axis, "set-visarea", area.at(pages), area.at(pages + 1));
    move_pointer(span.at(axis->focused->position));
}

void Gesture::drag()
{
    if (!in_value_mode() || holds(EV_CONTROL))
        drag_area();
    else if (holds(EV_BUTTON1) && axis->focused)
        drag_mark();
    if (bits) redraw();
}

void tell_owner(PUREMULTIRULER *axis, int bits, const PMR_MSG *message)
{
    if (axis->target && names_method(axis->method))
        send_stored(axis->target, axis->method, bits, message);
}

} // namespace

extern "C" void *puremultiruler_draw()
{
    ZL_RECEIVER(PUREMULTIRULER);
    const Face face(as_item(self));
    if (!face) return self.done();
    const bool moves_marks = self->mode == PMR_VALUE_MODE;
    face.draw(!face.active ? Bevel::flat : moves_marks ? Bevel::sunken : Bevel::raised);
    const Span span = span_of(self, face.device);
    if (self->flags & PMR_DRAW_LABEL) draw_label(face, span, self->label);
    draw_scale(self, face, span);
    if (!(self->flags & PMR_DRAW_MARKS)) return self.done();
    for (const PMRV_DESCR *mark : objects_of<PMRV_DESCR>(self->values))
        if (mark->flags & PMRV_DRAWABLE && mark->position > 0 && mark->position < 1)
            draw_mark(face, span.at(mark->position), mark == self->focused);
    return self.done();
}
ZL_METHOD(PureMultiRuler, "draw", puremultiruler_draw, 0);

extern "C" void *puremultiruler_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(PUREMULTIRULER);
    CONTROLDEVICE *device = control_device();
    if (!device || !event) return self.fail("");
    Held held(self);
    Gesture gesture(self, *event, span_of(self, device));
    if (event->type == EV_PRESS && g_is_inside_event(as_item(self), event)) gesture.press();
    if (event->type == EV_MOTION) gesture.drag();
    tell_owner(self, gesture.bits, gesture.message.id < 0 ? nullptr : &gesture.message);
    return self.done();
}
ZL_METHOD(PureMultiRuler, "cause-action", puremultiruler_cause_action, 0);

extern "C" void *puremultiruler_set_mouse(double x)
{
    ZL_RECEIVER(PUREMULTIRULER);
    CONTROLDEVICE *device = control_device();
    if (!device || !standard_manager || standard_manager->mouse_active != as_item(self))
        return self.done();
    double old_x, y;
    device->get_mouse(&old_x, &y);
    device->set_mouse(x, y);
    return self.done();
}
ZL_METHOD(PureMultiRuler, "set-mouse", puremultiruler_set_mouse, 0);

extern "C" void *puremultiruler_save_status()
{
    ZL_RECEIVER(PUREMULTIRULER);
    save_focused(self);
    has_owner = g_has_superclass(self->group, Bar1d);
    if (has_owner) send(self->group, "save-status");
    return self.done();
}
ZL_METHOD(PureMultiRuler, "save-status", puremultiruler_save_status, 0);

// The mark that was dragged goes back, and so does its variable.
extern "C" void *puremultiruler_cancel_action()
{
    ZL_RECEIVER(PUREMULTIRULER);
    Held held(self);
    const PMR_MSG before = saved.mark;
    const PMRV_DESCR *mark = saved.axis == self ? self->focused : nullptr;
    if (mark && mark->id == before.id && mark->value != before.value) {
        send(self, "set-value", before.id, before.value);
        tell_owner(self, PMR_CHANGED, &before);
    }
    if (!has_owner) return self.done();
    if (!g_has_superclass(self->group, Bar1d))
        return self.fail("Owner of (Subclass of) Puremultiruler removed while in use.");
    send(self->group, "cancel-action");
    return self.done();
}
ZL_METHOD(PureMultiRuler, "cancel-action", puremultiruler_cancel_action, 0);
