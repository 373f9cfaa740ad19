// PureSplineEditor, the item in which a curve is edited: its curve, its window onto the curve's
// plane, and its files. What the user does with the nodes stands in spline_mouse.cc, the drawing in
// spline_drawing.cc.
#include <algorithm>
#include <cstdio>
#include <string>

#include <unistd.h>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/refer.hh"
#include "widgets/editors/spline_view.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets/lists.h"

using namespace zl;
using namespace zl::spline_view;

/// The part of a spline editor that shows the curve. The left button moves nodes and the handles of
/// their slopes, the right one inserts nodes.
ZL_CLASS(PureSplineEditor, Interactive, PURESPLINEEDITOR);

namespace
{

constexpr int DISCR = 20;

void deselect(Editor *editor)
{
    editor->active_index = editor->active_kind = 0;
    editor->state = SE_IDLE;
    send(editor, "set-refresh", 1);
}

void attach(Editor *editor, SPLINE1D *spline)
{
    refer(editor->spline, spline);
    editor->window_outdated = 1;
    deselect(editor);
}

// The curve adds the ending itself.
std::string base_name(std::string path)
{
    if (path.ends_with(".sp")) path.resize(path.size() - 3);
    return path;
}

// A file that can't be read gives an editor without a curve none.
bool load(Editor *editor, const std::string &base)
{
    SPLINE1D *spline = editor->spline;
    if (!spline) spline = send(Spline1d, "new-instance", base.c_str() + (base.rfind('/') + 1));
    if (!spline) return false;
    const bool is_read = bool(send(spline, "read", base.c_str()));
    const bool is_new = spline != editor->spline;
    if (is_read) attach(editor, spline);
    if (is_new) send(spline, "delete");
    return is_read;
}

void scale_about_middle(double &min, double &max, double factor)
{
    const double middle = (min + max) / 2, half = factor * (max - min) / 2;
    if (!(middle - half < middle + half) || !std::isfinite(half)) return; // no room for numbers
    min = middle - half;
    max = middle + half;
}

} // namespace

// ---- made and freed

/// Makes the part of a spline editor that shows the curve, without the controls around it.
extern "C" void *puresplineeditor_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    Editor *editor = send(self, "^new-instance", name);
    if (!editor) return self.fail("Can't create puresplineeditor instance");
    editor->pick_radius = 8;
    editor->discr = DISCR;
    editor->node_size = 3;
    editor->tang_length = 30;
    editor->mode = SE_SHOW_NODES;
    editor->zoom = editor->zoom_request = 1;
    send(editor, "set-pref-size", 1.0, 1.0);
    return self.done(editor);
}
ZL_METHOD(PureSplineEditor, "new-instance", puresplineeditor_new_instance, 0);

extern "C" void *puresplineeditor_free()
{
    ZL_RECEIVER(Editor);
    refer(self->spline, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(PureSplineEditor, "free", puresplineeditor_free, 0);

/// Returns an editor that all callers share, with the settings of puresplineeditor_std.se.
extern "C" void *puresplineeditor_get_std()
{
    static Editor *shared;
    ZL_RECEIVER(CLASS, on_class);
    if (shared) return self.done(shared);
    watch(shared, send(self, "new-instance", "Spline Editor"));
    if (shared) send(shared, "read", "puresplineeditor_std");
    return self.done(shared);
}
ZL_METHOD(PureSplineEditor, "get-std", puresplineeditor_get_std, 0);

/// Reads from the file <name>.se by how many lines a segment is drawn. Without the file or a name
/// these are 20.
extern "C" void *puresplineeditor_read(const char *name)
{
    ZL_RECEIVER(Editor);
    self->discr = DISCR;
    if (!name) {
        printf("                      default setting\n");
        return self.done();
    }
    const std::string path = std::string(name) + ".se";
    FILE *file = fopen(path.c_str(), "r");
    if (!file) return self.done();
    printf("                   starting to read %s\n", path.c_str());
    if (fscanf(file, "%d ", &self->discr) != 1) self->discr = DISCR;
    fclose(file);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "read", puresplineeditor_read, 0);

// ---- the curve

/// Gives an editor without a curve one, and takes a reference to it.
extern "C" void *puresplineeditor_set_spline(SPLINE1D *spline)
{
    ZL_RECEIVER(Editor);
    if (self->spline)
        return self.fail(
            "puresplineeditor_set_spline: spline already set,\n\t\t\tuse unset_spline first!");
    if (!spline) return self.fail("puresplineeditor_set_spline: cannot set NULL spline");
    attach(self, spline);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "set-spline", puresplineeditor_set_spline, 0);

/// Gives the curve up.
extern "C" void *puresplineeditor_unset_spline()
{
    ZL_RECEIVER(Editor);
    if (!self->spline)
        return self.fail(
            "puresplineeditor_unset_spline: spline already unset,\n\t\t\tuse set_spline first!");
    attach(self, nullptr);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "unset-spline", puresplineeditor_unset_spline, 0);

/// Takes the bits SE_FIX_X, SE_FIX_Y, SE_LINEAR and SE_SHOW_NODES. The curve follows SE_LINEAR.
extern "C" void *puresplineeditor_set_spline_mode(int mode)
{
    ZL_RECEIVER(Editor);
    deselect(self);
    self->mode = mode;
    if (self->spline) send(self->spline, "set-spline-mode", mode & SE_LINEAR);
    return self.done(send(self, "update"));
}
ZL_METHOD(PureSplineEditor, "set-spline-mode", puresplineeditor_set_spline_mode, 0);

/// Inserts a node at u, with the value v. NULL when u is not between two nodes.
extern "C" void *puresplineeditor_insert_point(double u, double v)
{
    ZL_RECEIVER(Editor);
    if (!self->spline) return self.fail("no spline in spline editor for insert point");
    return self.done_if(send(self->spline, "insert-point", u, v));
}
ZL_METHOD(PureSplineEditor, "insert-point", puresplineeditor_insert_point, 0);

/// Deletes the node near this point of the curve's plane.
extern "C" void *puresplineeditor_delete_point(double u, double v)
{
    ZL_RECEIVER(Editor);
    if (!self->spline) return self.fail("no spline in spline editor for delete point");
    send(self->spline, "delete-point", u, v, self->tang_length / 2 * self->unit_per_pixel);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "delete-point", puresplineeditor_delete_point, 0);

/// Leaves nothing of the curve but the line from its first node to its last one.
extern "C" void *puresplineeditor_set_linear()
{
    ZL_RECEIVER(Editor);
    const int last = node_count(self) - 1;
    if (last < 1) return self.done();
    SPLINE1D *spline = self->spline;
    const int mode = spline->flags & SPLINE_LINEAR; // as the check box shows it
    send(spline, "set-linear", spline->y[0], spline->y[last], spline->x[0], spline->x[last], 3, 16);
    send(spline, "set-spline-mode", mode);
    deselect(self);
    return self.done(send(self, "update"));
}
ZL_METHOD(PureSplineEditor, "set-linear", puresplineeditor_set_linear, 0);

// ---- files, chosen in a list

extern "C" void *puresplineeditor_load_spline(XLIST *list)
{
    ZL_RECEIVER(Editor);
    if (!list) return self.fail("puresplineeditor_load_spline: no list");
    const std::string path = list->result ? list->result : "";
    g_hide_layer(as_item(list));
    if (path.empty() || load(self, base_name(path))) return self.done();
    g_infobox(path.c_str(), "File cannot be read");
    return self.done(nullptr);
}
ZL_METHOD(PureSplineEditor, "load-spline", puresplineeditor_load_spline, 0);

// The list has asked about the name as it was typed, but not about the one with the ending.
extern "C" void *puresplineeditor_save_spline(XLIST *list)
{
    ZL_RECEIVER(Editor);
    if (!list) return self.fail("puresplineeditor_save_spline: no list");
    Held held(self);
    const std::string path = list->result ? list->result : "", base = base_name(path);
    g_hide_layer(as_item(list));
    if (path.empty()) return self.done();
    const bool is_unasked = base == path && access((base + ".sp").c_str(), F_OK) == 0;
    if (is_unasked && g_msgbox(nullptr, "Really WRITE file?", mbfYes | mbfNo) != mbfYes)
        return self.done(nullptr);
    if (node_count(self) && send(self->spline, "write", base.c_str())) return self.done();
    g_infobox(path.c_str(), "File cannot be written");
    return self.done(nullptr);
}
ZL_METHOD(PureSplineEditor, "save-spline", puresplineeditor_save_spline, 0);

// ---- the window

/// Fits the window to the curve, with an eighth to spare on every side.
extern "C" void *puresplineeditor_compute_window()
{
    ZL_RECEIVER(Editor);
    const int last = node_count(self) - 1;
    if (last < 0) return self.done(nullptr);
    auto [left, right] = std::minmax({self->spline->x[0], self->spline->x[last]});
    const double spare = left < right ? (right - left) / 8 : 0.5;
    self->umin = left - spare;
    self->umax = right + spare;
    double low = 0, high = 0;
    send(self->spline, "get-min-max", &low, &high);
    if (std::fabs(high - low) < 1e-10) {
        low -= (self->umax - self->umin) / 2;
        high += (self->umax - self->umin) / 2;
    }
    self->bmin = low - (high - low) / 8;
    self->bmax = high + (high - low) / 8;
    self->zoom = self->zoom_request;
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "compute-window", puresplineeditor_compute_window, 0);

/// Scales the window about its middle: a factor below 1 shows less of the curve.
extern "C" void *puresplineeditor_zoom_window(double factor)
{
    ZL_RECEIVER(Editor);
    if (!self->spline) return self.done(nullptr);
    scale_about_middle(self->umin, self->umax, factor);
    scale_about_middle(self->bmin, self->bmax, factor);
    return self.done();
}
ZL_METHOD(PureSplineEditor, "zoom-window", puresplineeditor_zoom_window, 0);

/// Moves the window.
extern "C" void *puresplineeditor_shift_window(double du, double dv)
{
    ZL_RECEIVER(Editor);
    if (!self->spline) return self.fail("no spline in spline editor for shift window");
    self->umin += du;
    self->umax += du;
    self->bmin += dv;
    self->bmax += dv;
    return self.done();
}
ZL_METHOD(PureSplineEditor, "shift-window", puresplineeditor_shift_window, 0);
