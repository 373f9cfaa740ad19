// How a value bar and its variable follow each other.
//
// Three numbers stand for the same thing: the variable, the value on the bar (which eval_fn turns
// into that of the variable, so that a bar can show logarithms or angles), and the position of the
// mark between the ends of the bar. The bar shows a window of the axis. When the value leaves it,
// the window moves on by its own width.
#include <cmath>
#include <cstdio>

#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "widgets/bars/bar1d.hh"
#include "zolpa/kernel/inode.h"

using namespace zl;

namespace
{

double saved_value; // the variable when the mark was pressed

bool same(double a, double b)
{
    return a == b || (std::isnan(a) && std::isnan(b));
}

double from_bar(const BAR1D *bar, double value)
{
    return bar->eval_fn ? bar->eval_fn(value) : value;
}

double to_bar(const BAR1D *bar, double value)
{
    return bar->inv_eval_fn ? bar->inv_eval_fn(value) : value;
}

bool holds_int(const BAR1D *bar)
{
    return bar->vhdl && bar->vhdl->declaration_format == dfInt;
}

double read(const BAR1D *bar)
{
    return bar->vhdl ? g_vhdl_get_double(bar->vhdl) : 0;
}

double in_range(const BAR1D *bar, double value)
{
    double lowest = bar->min_value, highest = bar->max_value, almost = 0;
    if (holds_int(bar)) {
        lowest = std::ceil(lowest);
        highest = std::floor(highest);
        almost = 0.5; // numbers are cut off, and the last one should be within reach
    }
    if (!(lowest <= highest)) return value;
    if (std::isnan(value)) value = 0;
    if (value + almost > highest) value = highest;
    return value < lowest ? lowest : value;
}

// What the axis has in place of a value: angles go round, and logarithms are of positive numbers.
// A value that only suffers from rounding on its way there and back stays as it is.
double on_axis(const BAR1D *bar, double value)
{
    if (!bar->eval_fn || !bar->inv_eval_fn) return value;
    const double back = from_bar(bar, to_bar(bar, value));
    const double rounding = 1e-9 * std::fmax(std::fabs(value), 1);
    return std::isfinite(back) && std::fabs(back - value) > rounding ? back : value;
}

// Answers whether the variable changed.
bool write(BAR1D *bar, double value)
{
    double before = read(bar);
    if (!is_bound(bar) || same(value, before)) return false;
    return !same(g_vhdl_set_double(bar->vhdl, value), before);
}

void tell(BAR1D *bar, const char *failure)
{
    auto *object = as_instance(bar);
    if (object->inode) {
        if (!g_do_outdate_instance(object)) fputs(failure, stderr);
        if (!(object->inode->flags & (INODE_UP_TO_DATE | INODE_UPDATING)))
            g_do_update_instance(object);
    }
    if (names_method(bar->value_changed)) send_stored(bar, bar->value_changed);
}

void write_and_tell(BAR1D *bar, double value)
{
    if (write(bar, value)) tell(bar, "g_bar1d_to_var: outdate failed\n");
}

void set_position(PURERULER *pure, double position)
{
    if (!pure || pure->position == position) return;
    pure->position = position;
    send(pure, "set-refresh", 1);
}

// The value under the mark, which the user has moved.
double marked_value(const BAR1D *bar)
{
    double value = from_bar(bar, bar->offset + bar->pure->position * bar->scale);
    return in_range(bar, holds_int(bar) ? std::round(value) : value);
}

void act(BAR1D *bar, const CTL_EVENT *event)
{
    send_stored(bar, bar->action, event);
    send(bar, "mark-side-effect");
    send(bar, "use-redraw-flag", event);
}

} // namespace

void zl::place_mark(BAR1D *bar)
{
    Held held(bar);
    g_bar1d_recalc_position(bar, g_bar1d_get_bar_value(bar));
    if (bar->pure) send(bar->pure, "mark-side-effect");
}

double g_bar1d_get_bar_value(BAR1D *bar)
{
    write_and_tell(bar, in_range(bar, read(bar)));
    return to_bar(bar, read(bar));
}

void g_bar1d_put_bar_value(BAR1D *bar, double value)
{
    write_and_tell(bar, in_range(bar, from_bar(bar, value)));
}

double g_bar1d_valid_bar_value(BAR1D *bar, double value)
{
    return to_bar(bar, in_range(bar, from_bar(bar, value)));
}

// Goes on to the next multiple of the step. What all but reached one counts as being there.
double g_bar1d_add_value(BAR1D *bar, double step)
{
    double value = read(bar);
    if (std::isnan(value)) value = 0;
    if (holds_int(bar)) step = std::copysign(std::ceil(std::fabs(step)), step);
    double next = step * std::floor((value + 1.00001 * step) / step) + 0.0; // 0, not -0
    if (std::isfinite(next)) write_and_tell(bar, in_range(bar, next)); // a step of 0 leads nowhere
    return read(bar);
}

int g_bar1d_recalc_position(BAR1D *bar, double value)
{
    constexpr double rounding = 1e-10;
    bar->shown_value = read(bar);
    if (!is_bound(bar) || !std::isfinite(value)) {
        set_position(bar->pure, -1);
        return 0;
    }
    if (bar->scale == 0 || !std::isfinite(bar->scale)) {
        fprintf(stderr, "Ruler-scale %g, corrected to 1\n", bar->scale);
        bar->scale = 1;
    }
    const double old_offset = bar->offset;
    double position = (value - bar->offset) / bar->scale;
    if (position < 0 || position > 1) bar->offset += std::floor(position) * bar->scale;
    position = (value - bar->offset) / bar->scale;
    if (!(position >= -rounding && position <= 1 + rounding)) {
        bar->offset = value; // so far away that the windows there can't be told apart
        position = 0;
    }
    set_position(bar->pure, position);
    return !same(bar->offset, old_offset);
}

// ---- the arrows

/// Changes the variable by a step: up for 1, else down.
extern "C" void *bar1d_step(int direction)
{
    ZL_RECEIVER(BAR1D);
    BAR1D *bar = self;
    if (!is_bound(bar)) return self.done();
    Held held(bar);
    const double shown = bar->shown_value;
    g_bar1d_add_value(bar, direction == 1 ? bar->step_size : -bar->step_size);
    if (same(read(bar), shown)) return self.done();
    place_mark(bar);
    act(bar, nullptr);
    return self.done();
}
ZL_METHOD(Bar1d, "step", bar1d_step, 0);

/// Changes the variable by a step up.
extern "C" void *bar1d_up_step()
{
    ZL_RECEIVER(BAR1D);
    return self.done(send(self, "step", 1));
}
ZL_METHOD(Bar1d, "up-step", bar1d_up_step, 0);

/// Changes the variable by a step down.
extern "C" void *bar1d_down_step()
{
    ZL_RECEIVER(BAR1D);
    return self.done(send(self, "step", -1));
}
ZL_METHOD(Bar1d, "down-step", bar1d_down_step, 0);

// ---- the mark

// The user has moved the mark. When the window moves on, the pointer goes with the mark.
extern "C" void *bar1d_ruler_moved(const CTL_EVENT *event)
{
    ZL_RECEIVER(BAR1D);
    BAR1D *bar = self;
    if (!is_bound(bar) || !bar->pure) return self.done();
    Held held(bar);
    const double before = read(bar);
    write_and_tell(bar, marked_value(bar));
    if (g_bar1d_recalc_position(bar, to_bar(bar, read(bar))) && bar->pure)
        send(bar->pure, "set-mouse");
    if (!same(bar->shown_value, before)) act(bar, event);
    return self.done();
}
ZL_METHOD(Bar1d, "ruler-moved", bar1d_ruler_moved, 0);

extern "C" void *bar1d_save_status()
{
    ZL_RECEIVER(BAR1D);
    send(self, "^save-status");
    saved_value = read(self);
    return self.done();
}
ZL_METHOD(Bar1d, "save-status", bar1d_save_status, 0);

extern "C" void *bar1d_cancel_action()
{
    ZL_RECEIVER(BAR1D);
    BAR1D *bar = self;
    Held held(bar);
    send(bar, "^cancel-action");
    const double dragged_to = read(bar);
    write_and_tell(bar, in_range(bar, saved_value));
    place_mark(bar);
    send(bar, "mark-side-effect");
    if (!same(read(bar), dragged_to)) send(bar, "use-redraw-flag", nullptr);
    return self.done();
}
ZL_METHOD(Bar1d, "cancel-action", bar1d_cancel_action, 0);

// ---- changes from elsewhere

/// Shows what the variable holds now. When that is new, the bar tells its side effects, but does
/// not perform its action.
extern "C" void *bar1d_update()
{
    ZL_RECEIVER(BAR1D);
    BAR1D *bar = self;
    Held held(bar);
    bool changed = write(bar, in_range(bar, read(bar)));
    changed |= is_bound(bar) && !same(read(bar), bar->shown_value);
    if (changed) write(bar, in_range(bar, on_axis(bar, read(bar))));
    g_bar1d_recalc_position(bar, to_bar(bar, read(bar)));
    if (!changed) return self.done();
    tell(bar, "bar1d_update: outdate failed\n");
    if (bar->pure) send(bar->pure, "mark-side-effect");
    send(bar, "use-redraw-flag", nullptr);
    return self.done();
}
ZL_METHOD(Bar1d, "update", bar1d_update, 0);

// The text field has written the variable. Nobody hears of a value that is out of range.
extern "C" void *bar1d_perform_action()
{
    ZL_RECEIVER(BAR1D);
    Held held(self);
    send(self, "update");
    return self.done(send(self, "^perform-action"));
}
ZL_METHOD(Bar1d, "perform-action", bar1d_perform_action, 0);
