// What the user does to the curve in a PureSplineEditor, with the mouse or by typing the place of
// the selected node, and how a drag that is broken off is undone.
#include <algorithm>
#include <optional>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "widgets/bars/pureruler.hh"
#include "widgets/editors/spline_view.hh"

using namespace zl;
using namespace zl::spline_view;

namespace
{

constexpr int fixed_mark = 1;

Point drag_scale; // as it was at the press: the window follows a node that leaves it

// ---- the selection

// The client may have taken nodes away.
bool has_selection(const Editor *editor)
{
    return editor->state == SE_ACTIVE && editor->active_index < node_count(editor);
}

void show_selection(Editor *editor)
{
    if (!has_selection(editor)) return;
    const SPLINE1D *spline = editor->spline;
    const int j = editor->active_index;
    const bool is_node = editor->active_kind == SE_NODE;
    editor->edit_x = editor->shown_edit[0] = is_node ? spline->x[j] : 1;
    editor->edit_y = editor->shown_edit[1] = is_node ? spline->y[j] : spline->tangent[j];
}

void changed(SPLINE1D *spline)
{
    spline->flags |= SPLINE_CHANGED;
    send(spline, "nodes2bezier");
}

// A node never reaches or passes its neighbours.
void move_node(Editor *editor, double x, double y)
{
    constexpr double farthest = 1e37;
    SPLINE1D *spline = editor->spline;
    const int j = editor->active_index;
    const bool has_room = (j == 0 || x > spline->x[j - 1]) &&
                          (j == spline->last || x < spline->x[j + 1]) && !std::isnan(x);
    if (!(editor->mode & SE_FIX_X) && has_room) spline->x[j] = std::clamp(x, -farthest, farthest);
    if (!(editor->mode & SE_FIX_Y) && !std::isnan(y))
        spline->y[j] = std::clamp(y, -farthest, farthest);
    if (spline->x[j] < editor->umin || spline->x[j] > editor->umax || spline->y[j] < editor->bmin ||
        spline->y[j] > editor->bmax)
        editor->window_outdated = 1;
    changed(spline);
}

// The direction is one in which the curve runs, to the right.
void turn_slope(Editor *editor, double du, double dv)
{
    if (!(du > 0) || !std::isfinite(dv / du)) return;
    editor->spline->tangent[editor->active_index] = dv / du;
    changed(editor->spline);
}

void turn_handle_to(Editor *editor, Point pointer)
{
    const int j = editor->active_index;
    const double sign = editor->active_kind == SE_TANG_OUT ? 1 : -1;
    turn_slope(editor, sign * (pointer.x - editor->spline->x[j]),
               sign * (pointer.y - editor->spline->y[j]));
}

// ---- the mouse

struct Hit {
    int node, kind;
};

// Nodes come before handles, which are found even while they are hidden.
std::optional<Hit> find_node_or_tang(const Editor *editor, const CTL_EVENT *event)
{
    auto is_hit = [&](Point node, Point way, double sign) {
        return std::hypot(node.x + sign * way.x - event->x, node.y + sign * way.y - event->y) <
               editor->pick_radius * editor->unit_per_pixel;
    };
    const int count = node_count(editor);
    for (int j = 0; j < count; j++)
        if (is_hit(node_in_box(editor, j), {}, 0)) return Hit{j, SE_NODE};
    for (int j = 0; j < count; j++)
        for (int kind : {SE_TANG_OUT, SE_TANG_IN})
            if (has_handle(editor, j, kind) &&
                is_hit(node_in_box(editor, j), compute_ctl_tang(editor, j),
                       kind == SE_TANG_OUT ? 1 : -1))
                return Hit{j, kind};
    return std::nullopt;
}

// Two nodes stay, and so do the ends while nodes are held in a direction.
bool may_delete(const Editor *editor, Hit hit)
{
    const int last = editor->spline->last;
    const bool is_end = hit.node == 0 || hit.node == last;
    return hit.kind == SE_NODE && last > 1 && !(is_end && editor->mode & (SE_FIX_X | SE_FIX_Y));
}

void press(Editor *editor, const CTL_EVENT *event)
{
    SPLINE1D *spline = editor->spline;
    const Point pointer = to_curve(editor, event->x, event->y);
    const bool left = event->code == EV_BUTTON1, right = event->code == EV_BUTTON3;
    const bool shift = event->state & EV_SHIFT, control = event->state & EV_CONTROL;
    const bool inserts = right && !shift && !control;
    editor->edit_x = pointer.x;
    editor->edit_y = pointer.y;
    editor->state = SE_IDLE;
    drag_scale = scale_of(editor);
    if (inserts && send(editor, "insert-point", pointer.x, pointer.y)) changed(spline);

    const std::optional<Hit> hit = find_node_or_tang(editor, event);
    if (hit && (inserts || left)) {
        editor->state = SE_ACTIVE;
        editor->active_index = hit->node;
        editor->active_kind = hit->kind;
        if (hit->kind != SE_NODE) turn_handle_to(editor, pointer);
        show_selection(editor);
    } else if (hit && right && shift && may_delete(editor, *hit)) {
        send(editor, "delete-point", spline->x[hit->node], spline->y[hit->node]);
        changed(spline);
    } else if (hit && right && control) {
        spline->mark[hit->node] ^= fixed_mark;
    } else if (left && shift) {
        editor->state = SE_SHIFT;
    }
    if (left && control) editor->mode ^= SE_SHOW_NODES;
}

// Nodes move by the pointer's way, handles turn to its place.
void drag(Editor *editor, const CTL_EVENT *event)
{
    const Point pointer = to_curve(editor, event->x, event->y);
    const double du = drag_scale.x * event->dx, dv = drag_scale.y * event->dy;
    editor->edit_x = pointer.x;
    editor->edit_y = pointer.y;
    if (editor->state == SE_SHIFT) send(editor, "shift-window", -du, -dv);
    if (!has_selection(editor)) return;
    const SPLINE1D *spline = editor->spline;
    const int j = editor->active_index;
    if (editor->active_kind != SE_NODE)
        turn_handle_to(editor, pointer);
    else if (!(spline->mark[j] & fixed_mark))
        move_node(editor, spline->x[j] + du, spline->y[j] + dv);
    show_selection(editor);
}

// ---- undoing: there is one drag at a time

struct Saved {
    Editor *editor;
    SPLINE1D *of, *copy;
    double umin, umax, bmin, bmax;
} saved;

void drop_saved()
{
    if (saved.copy) send(saved.copy, "delete");
    saved.copy = nullptr;
    watch(saved.editor, nullptr);
    watch(saved.of, nullptr);
}

} // namespace

extern "C" void *puresplineeditor_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(Editor);
    Editor *editor = self;
    if (event->type == EV_RELEASE) drop_saved();
    if (!node_count(editor)) return self.done(nullptr);
    CONTROLDEVICE *device = control_device();
    if (!standard_manager || !device)
        return self.fail("puresplineeditor_cause_action: can't get manager.");
    const int *active = send(editor, "is-active");
    if (!active || !*active) return self.fail("puresplineeditor: got event while inactive");
    if (event->type == EV_HELD || is_wheel(event)) return self.done();
    Held held(editor);
    measure(editor, device);
    if (event->type == EV_PRESS && g_is_inside_event(as_item(editor), event)) press(editor, event);
    if (event->type == EV_MOTION) drag(editor, event);
    send(editor, "mark-side-effect");
    send_stored(editor, editor->action, event);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "cause-action", puresplineeditor_cause_action, 0);

// Applies what was typed: another zoom, or the place or direction of what is selected. Numbers that
// nobody touched follow the curve, which others may change.
extern "C" void *puresplineeditor_update()
{
    constexpr double least_zoom = 1e-15;
    Self<Editor> self(on_instance);
    if (!self) return self.fail("no puresplineeditor to update");
    Editor *editor = self;
    if (editor->zoom != editor->zoom_request && editor->zoom_request > least_zoom) {
        if (editor->zoom > least_zoom)
            send(editor, "zoom-window", editor->zoom / editor->zoom_request);
        editor->zoom = editor->zoom_request;
    }
    editor->zoom_request = editor->zoom;
    const bool is_typed =
        editor->edit_x != editor->shown_edit[0] || editor->edit_y != editor->shown_edit[1];
    if (has_selection(editor) && is_typed) {
        if (editor->active_kind == SE_NODE)
            move_node(editor, editor->edit_x, editor->edit_y);
        else
            turn_slope(editor, editor->edit_x, editor->edit_y);
    }
    show_selection(editor);
    send(editor, "set-refresh", 1);
    Held held(editor);
    send_stored(editor, editor->action, nullptr);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "update", puresplineeditor_update, 0);

extern "C" void *puresplineeditor_save_status()
{
    ZL_RECEIVER(Editor);
    drop_saved();
    if (!self->spline) return self.done();
    saved = {nullptr,    nullptr,   send(self->spline, "hardcopy"), self->umin, self->umax,
             self->bmin, self->bmax};
    watch(saved.editor, self);
    watch(saved.of, self->spline);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "save-status", puresplineeditor_save_status, 0);

extern "C" void *puresplineeditor_cancel_action()
{
    ZL_RECEIVER(Editor);
    if (saved.copy && saved.editor == self && saved.of && saved.of == self->spline) {
        send(self->spline, "assign", saved.copy);
        self->umin = saved.umin;
        self->umax = saved.umax;
        self->bmin = saved.bmin;
        self->bmax = saved.bmax;
        self->window_outdated = 0;
        self->state = SE_IDLE;
    }
    drop_saved();
    Held held(self);
    send(self, "mark-side-effect");
    return self.done();
}
ZL_METHOD(PureSplineEditor, "cancel-action", puresplineeditor_cancel_action, 0);
