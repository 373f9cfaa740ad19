// PureMultiRuler, the axis of a multi-value ruler: its marks and its visible area. How it is drawn
// and what the mouse does stands in pure_multi_mouse.cc.
#include <algorithm>

#include "kernel/memory/new_record.hh"
#include "widgets/multi/multi.hh"

using namespace zl;

/// The axis of a multi-value ruler. It knows its marks as numbers.
ZL_CLASS(PureMultiRuler, Interactive, PUREMULTIRULER);

namespace
{

constexpr char no_such_value[] = "puremultiruler set value: no description for identifier.";
constexpr char no_such_mode[] =
    "puremultiruler_change_value_flags: this mode is yet not implemented.";

// The body of a method that acts on one mark, or on the axis alone.
template <class Act> void *with_mark(int id, const char *unknown, Act act)
{
    ZL_RECEIVER(PUREMULTIRULER);
    PMRV_DESCR *mark = mark_of(self, id);
    if (!mark) return self.fail(unknown);
    act(static_cast<PUREMULTIRULER *>(self), mark);
    return self.done();
}

template <class Act> void *with_axis(Act act)
{
    ZL_RECEIVER(PUREMULTIRULER);
    act(static_cast<PUREMULTIRULER *>(self));
    return self.done();
}

void redraw(PUREMULTIRULER *axis)
{
    send(axis, "set-refresh", 1);
}

} // namespace

void zl::set_mark(const PUREMULTIRULER *axis, PMRV_DESCR *mark, double value)
{
    mark->value = value;
    mark->position = (value - axis->visarea[0]) / (axis->visarea[1] - axis->visarea[0]);
    const bool is_visible = mark->position > 0 && mark->position < 1;
    change_bits(mark->flags, is_visible ? MR_SET_BITS : MR_CLEAR_BITS, PMRV_VISIBLE);
}

void zl::set_focus(PUREMULTIRULER *axis, PMRV_DESCR *mark)
{
    if (axis->focused) axis->focused->flags &= ~PMRV_FOCUSED;
    axis->focused = mark;
    if (mark) mark->flags |= PMRV_FOCUSED;
    redraw(axis);
}

// ---- made and freed

/// Makes an axis that shows numbers from 0 to 1 as marks. What the user does is sent to the target:
/// the bits PMR_CREATED ... and the address of a PMR_MSG, or NULL.
extern "C" void *puremultiruler_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    PUREMULTIRULER *axis = send(self, "^new-instance", name);
    if (!axis) return self.done(nullptr);
    axis->visarea[1] = 1;
    axis->values = g_fam_new();
    axis->scale = static_cast<PMR_SCALE *>(g_mem_alloc(sizeof(PMR_SCALE)));
    *axis->scale = {0, 0, 0.25, 2, new_text("%1.2f")};
    send(axis, "set-redraw-flag", 0);
    send(axis, "set-pref-size", 6.0, 1.0);
    send(axis, "set-action", "empty-action");
    return self.done(axis);
}
ZL_METHOD(PureMultiRuler, "new-instance", puremultiruler_new_instance, 0);

extern "C" void *puremultiruler_free()
{
    ZL_RECEIVER(PUREMULTIRULER);
    for (PMRV_DESCR *mark : objects_of<PMRV_DESCR>(self->values)) g_mem_free(mark, sizeof *mark);
    g_fam_free(self->values);
    g_strfree(self->scale->label_format);
    g_mem_free(self->scale, sizeof *self->scale);
    return self.done(send(self, "^free"));
}
ZL_METHOD(PureMultiRuler, "free", puremultiruler_free, 0);

extern "C" void *puremultiruler_set_constr_size(double width, double height)
{
    ZL_RECEIVER(PUREMULTIRULER);
    if (!(width >= 3 && height > 0)) return self.done(nullptr);
    return self.done(send(self, "^set-constr-size", width, height));
}
ZL_METHOD(PureMultiRuler, "set-constr-size", puremultiruler_set_constr_size, 0);

extern "C" void *puremultiruler_empty_action()
{
    return with_axis([](PUREMULTIRULER *) {});
}
ZL_METHOD(PureMultiRuler, "empty-action", puremultiruler_empty_action, 0);

// The fields of the configuration panel write into the scale.
extern "C" void *puremultiruler_update()
{
    return with_axis(redraw);
}
ZL_METHOD(PureMultiRuler, "update", puremultiruler_update, 0);

// ---- marks

/// Adds a mark and stores its identifier.
extern "C" void *puremultiruler_add_value(int *id, double value)
{
    return with_axis([=](PUREMULTIRULER *axis) {
        auto *mark = static_cast<PMRV_DESCR *>(g_mem_alloc(sizeof(PMRV_DESCR)));
        *mark = {0, 0, 0, {1, 1, 1}, axis->default_flags};
        g_fam_add(axis->values, mark, &mark->id);
        set_mark(axis, mark, value);
        if (id) *id = mark->id;
        redraw(axis);
    });
}
ZL_METHOD(PureMultiRuler, "add-value", puremultiruler_add_value, 0);

/// Removes a mark.
extern "C" void *puremultiruler_remove_value(int id)
{
    return with_mark(id, "puremultiruler remove value: no description for identifier.",
                     [](PUREMULTIRULER *axis, PMRV_DESCR *mark) {
                         if (axis->focused == mark) axis->focused = nullptr;
                         g_mem_free(g_fam_remove_id(axis->values, mark->id), sizeof *mark);
                         redraw(axis);
                     });
}
ZL_METHOD(PureMultiRuler, "remove-value", puremultiruler_remove_value, 0);

/// Moves a mark.
extern "C" void *puremultiruler_set_value(int id, double value)
{
    return with_mark(id, no_such_value, [=](PUREMULTIRULER *axis, PMRV_DESCR *mark) {
        set_mark(axis, mark, value);
        redraw(axis);
    });
}
ZL_METHOD(PureMultiRuler, "set-value", puremultiruler_set_value, 0);

/// Stores where a mark stands.
extern "C" void *puremultiruler_get_value(int id, double *value)
{
    return with_mark(id, no_such_value, [=](auto *, PMRV_DESCR *mark) { *value = mark->value; });
}
ZL_METHOD(PureMultiRuler, "get-value", puremultiruler_get_value, 0);

/// Replaces the flags of a mark (PMRV_DRAWABLE ...), except those that the axis keeps itself.
extern "C" void *puremultiruler_set_value_flags(int id, int flags)
{
    return with_mark(id, no_such_value, [=](PUREMULTIRULER *axis, PMRV_DESCR *mark) {
        mark->flags = flags | (mark->flags & (PMRV_FOCUSED | PMRV_VISIBLE));
        redraw(axis);
    });
}
ZL_METHOD(PureMultiRuler, "set-value-flags", puremultiruler_set_value_flags, 0);

/// Sets, clears or toggles flags of a mark: MR_SET_BITS, MR_CLEAR_BITS or MR_TOGGLE_BITS.
extern "C" void *puremultiruler_chg_value_flags(int id, int mode, int bits)
{
    ZL_RECEIVER(PUREMULTIRULER);
    PMRV_DESCR *mark = mark_of(self, id);
    if (!mark) return self.fail(no_such_value);
    if (!change_bits(mark->flags, mode, bits)) return self.fail(no_such_mode);
    redraw(self);
    return self.done();
}
ZL_METHOD(PureMultiRuler, "chg-value-flags", puremultiruler_chg_value_flags, 0);

/// Stores the flags of a mark.
extern "C" void *puremultiruler_get_value_flags(int id, int *flags)
{
    return with_mark(id, no_such_value, [=](auto *, PMRV_DESCR *mark) { *flags = mark->flags; });
}
ZL_METHOD(PureMultiRuler, "get-value-flags", puremultiruler_get_value_flags, 0);

/// The flags of marks that are added from now on.
extern "C" void *puremultiruler_set_def_vflags(int flags)
{
    return with_axis([=](PUREMULTIRULER *axis) { axis->default_flags = flags; });
}
ZL_METHOD(PureMultiRuler, "set-def-vflags", puremultiruler_set_def_vflags, 0);

/// Gives a mark the focus: the mouse then moves it.
extern "C" void *puremultiruler_activate_value(int id)
{
    return with_mark(id, "puremultiruler activate-value: value identifier unknown.", set_focus);
}
ZL_METHOD(PureMultiRuler, "activate-value", puremultiruler_activate_value, 0);

/// Leaves no mark with the focus.
extern "C" void *puremultiruler_deactivate_value()
{
    return with_axis([](PUREMULTIRULER *axis) { set_focus(axis, nullptr); });
}
ZL_METHOD(PureMultiRuler, "deactivate-value", puremultiruler_deactivate_value, 0);

/// Widens the interval that the caller passes, until it holds all marks.
extern "C" void *puremultiruler_get_bnd_box(double *min, double *max)
{
    return with_axis([=](PUREMULTIRULER *axis) {
        for (const PMRV_DESCR *mark : objects_of<PMRV_DESCR>(axis->values)) {
            *min = std::min(*min, mark->value);
            *max = std::max(*max, mark->value);
        }
    });
}
ZL_METHOD(PureMultiRuler, "get-bnd-box", puremultiruler_get_bnd_box, 0);

// ---- the axis

/// Shows the axis between these two numbers.
extern "C" void *puremultiruler_set_visarea(double lower, double upper)
{
    return with_axis([=](PUREMULTIRULER *axis) {
        axis->visarea[0] = lower;
        axis->visarea[1] = upper;
        for (PMRV_DESCR *mark : objects_of<PMRV_DESCR>(axis->values))
            set_mark(axis, mark, mark->value);
        redraw(axis);
    });
}
ZL_METHOD(PureMultiRuler, "set-visarea", puremultiruler_set_visarea, 0);

/// Stores the two numbers between which the axis is shown.
extern "C" void *puremultiruler_get_visarea(double *lower, double *upper)
{
    return with_axis([=](PUREMULTIRULER *axis) {
        *lower = axis->visarea[0];
        *upper = axis->visarea[1];
    });
}
ZL_METHOD(PureMultiRuler, "get-visarea", puremultiruler_get_visarea, 0);

/// PMR_VALUE_MODE lets the mouse move marks, PMR_SCALE_MODE the axis.
extern "C" void *puremultiruler_set_mode(int mode)
{
    return with_axis([=](PUREMULTIRULER *axis) {
        axis->mode = mode;
        redraw(axis);
    });
}
ZL_METHOD(PureMultiRuler, "set-mode", puremultiruler_set_mode, 0);

/// Stores the mode of the mouse: see "set-mode".
extern "C" void *puremultiruler_get_mode(int *mode)
{
    return with_axis([=](PUREMULTIRULER *axis) { *mode = axis->mode; });
}
ZL_METHOD(PureMultiRuler, "get-mode", puremultiruler_get_mode, 0);

/// What is drawn, and what the user may do (PMR_DRAW_MARKS ...).
extern "C" void *puremultiruler_set_flags(int flags)
{
    return with_axis([=](PUREMULTIRULER *axis) { axis->flags = flags; });
}
ZL_METHOD(PureMultiRuler, "set-flags", puremultiruler_set_flags, 0);

/// Stores the flags of "set-flags".
extern "C" void *puremultiruler_get_flags(int *flags)
{
    return with_axis([=](PUREMULTIRULER *axis) { *flags = axis->flags; });
}
ZL_METHOD(PureMultiRuler, "get-flags", puremultiruler_get_flags, 0);

/// Sets, clears or toggles flags of "set-flags": MR_SET_BITS, MR_CLEAR_BITS or MR_TOGGLE_BITS.
extern "C" void *puremultiruler_change_flags(int mode, int bits)
{
    ZL_RECEIVER(PUREMULTIRULER);
    return change_bits(self->flags, mode, bits) ? self.done() : self.fail(no_such_mode);
}
ZL_METHOD(PureMultiRuler, "change-flags", puremultiruler_change_flags, 0);
