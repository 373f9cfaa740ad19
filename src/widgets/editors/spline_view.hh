// How a spline editor maps its window of the curve's plane onto its box in the control window.
#pragma once

#include <cmath>

#include "manager/items/members.hh"
#include "zolpa/widgets/spline_editor.h"

namespace zl::spline_view
{

using Editor = PURESPLINEEDITOR;

struct Point {
    double x, y;
};

inline int node_count(const Editor *editor)
{
    return editor->spline && editor->spline->x ? editor->spline->last + 1 : 0;
}

inline bool is_linear(const Editor *editor)
{
    return editor->spline && editor->spline->flags & SPLINE_LINEAR;
}

// Brings the box and the window up to date, before the editor draws or handles an event.
inline void measure(Editor *editor, CONTROLDEVICE *device)
{
    constexpr double margin = 0.25;
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(as_item(editor), &left, &bottom, &right, &top, &state);
    editor->unit_per_pixel = device->get_unit_per_pixel();
    editor->xmin = left + margin;
    editor->xmax = right - margin;
    editor->ymin = bottom - margin;
    editor->ymax = top + margin;
    if (editor->window_outdated) send(editor, "compute-window");
    editor->window_outdated = 0;
}

// Units of the curve in one of the control window; negative for y, which grows downwards there.
inline Point scale_of(const Editor *editor)
{
    return {(editor->umax - editor->umin) / (editor->xmax - editor->xmin),
            (editor->bmax - editor->bmin) / (editor->ymax - editor->ymin)};
}

inline Point to_box(const Editor *editor, double u, double v)
{
    const Point scale = scale_of(editor);
    return {editor->xmin + (u - editor->umin) / scale.x,
            editor->ymin + (v - editor->bmin) / scale.y};
}

inline Point to_curve(const Editor *editor, double x, double y)
{
    const Point scale = scale_of(editor);
    return {editor->umin + (x - editor->xmin) * scale.x,
            editor->bmin + (y - editor->ymin) * scale.y};
}

inline Point node_in_box(const Editor *editor, int node)
{
    return to_box(editor, editor->spline->x[node], editor->spline->y[node]);
}

// The way from a node to its outgoing handle, in the control window.
inline Point compute_ctl_tang(const Editor *editor, int node)
{
    const Point scale = scale_of(editor);
    const double angle = std::atan(editor->spline->tangent[node] * scale.x / scale.y);
    const double length = editor->tang_length * editor->unit_per_pixel;
    return {length * std::cos(angle), length * std::sin(angle)};
}

// The first node has no incoming handle, and the last one no outgoing.
inline bool has_handle(const Editor *editor, int node, int kind)
{
    return !is_linear(editor) && (kind == SE_TANG_IN ? node > 0 : node < editor->spline->last);
}

} // namespace zl::spline_view
