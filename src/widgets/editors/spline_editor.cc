// Spline_Editor, the panel around a PureSplineEditor: check boxes for its modes, buttons for files,
// fields for the selected node, and a ruler to zoom.
#include <functional>
#include <string_view>

#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "widgets/composite.hh"
#include "widgets/editors/spline_view.hh"
#include "zolpa/widgets.h"

using namespace zl;

ZL_CLASS(Spline_Editor, Group, SPLINE_EDITOR);

namespace
{

constexpr double control_rows = 3;
// Shares of a row. Long labels get a little more than the others.
constexpr double sixth = 1.0 / 6, third = 1.0 / 3, seventh = 1.0 / 7, quarter = 0.25;

// ---- members

void add(SPLINE_EDITOR *editor, ITEM *item, double share, const char *help = nullptr)
{
    if (!item) return;
    send(item, "set-rel-size-mode", 1, 0);
    send(item, "set-pref-size", share, 1.0);
    send(item, "set-fill-mode", mfNorthWest);
    send(item, "set-redraw-flag", 0);
    if (help) send(item, "set-help-text", help);
    send(editor, "add-inter", item);
}

ITEM *new_fix_box(const char *name, const char *label, const char *direction)
{
    const std::string help =
        std::string("Active nodes may not be moved\n") + direction + " if this option is\nenabled.";
    return new_item(Checkbox, I_Name, name, I_Label, label, I_RSizeX, 0.5, I_Redraw, 0, I_HelpText,
                    help.c_str(), I_End);
}

ITEM *new_button(const char *name, const char *label, void *target, const char *method)
{
    return new_item(Button, I_Name, name, I_Label, label, I_Instance, target, I_Method, method,
                    I_End);
}

void add_file_buttons(SPLINE_EDITOR *editor)
{
    ITEM *load = send(XList_Button, "new-for-filelist", "load-spline", editor, "load", "get-files",
                      "*.sp", FILELIST_READ);
    ITEM *save = send(XList_Button, "new-for-filelist", "save-spline", editor->pure, "save",
                      "get-files", "*.sp", FILELIST_WRITE);
    if (!load || !save) return;
    for (ITEM *button : {load, save}) send(button, "add-side-effect", editor->pure);
    send(save, "share-path", load);
    add(editor, load, seventh, "Loads a previously saved\nspline from the disk.");
    add(editor, save, seventh, "Saves the current spline\nto the disk.");
}

// The field shows what the editor made of the number.
void add_field(SPLINE_EDITOR *editor, const char *name, double *variable, const std::string &axis)
{
    ITEM *field = new_item(Input, I_Name, name, I_Var, variable, dfDouble, 20, I_PrintFormat,
                           (axis + ": %g").c_str(), I_SideEffect, editor->pure, I_End);
    send(editor->pure, "add-side-effect", field);
    add(editor, field, (1 - sixth - quarter) / 2,
        ("Set the " + axis + "-position of an\nactive node directly.").c_str());
}

void add_controls(SPLINE_EDITOR *editor)
{
    PURESPLINEEDITOR *pure = editor->pure;
    add(editor,
        new_item(CheckField, I_Name, "cf-fix-mode", I_Var, &pure->mode, I_NewBox, SE_FIX_X,
                 new_fix_box("cb-fix-x", "fixX", "horizontally"), I_NewBox, SE_FIX_Y,
                 new_fix_box("cb-fix-y", "fixY", "vertically"), I_End),
        third);
    add(editor,
        new_item(Button, I_Name, "b-delete", I_Label, "delete", I_Instance, editor, I_Method,
                 "unset-spline", I_SideEffect, pure, I_Expert, I_End),
        sixth,
        "Removes the spline from the\neditor. To edit a function\nruler's spline after this\n"
        "operation you have to close\nthe spline editor and reopen\nit again.");
    add_file_buttons(editor);
    add(editor, new_button("b-rescale", "rescale", pure, "compute-window"), 0.5 - 2 * seventh,
        "Rescales the area for the\nspline to fit in it best.");
    add(editor, new_button("b-linear", "linear", pure, "set-linear"), sixth,
        "Connect the first and the\nlast node by a straight line.\nAll other nodes are deleted.");
    add_field(editor, "i-x", &pure->edit_x, "X");
    add_field(editor, "i-y", &pure->edit_y, "Y");
    ITEM *linear = new_item(Checkbox, I_Name, "cb-lin-mode", I_Label, "lin.mode", I_RSizeX, 1,
                            I_Instance, editor, I_Method, "set-spline-mode", I_Redraw, 0, I_End);
    add(editor,
        new_item(CheckField, I_Name, "cf-lin-mode", I_Var, &pure->mode, I_NewBox, SE_LINEAR, linear,
                 I_End),
        quarter);
    send(editor, "add-inter",
         new_item(Ruler, I_Name, "r-zoom", I_Label, "zoom", I_Var, &pure->zoom_request, dfDouble,
                  I_FillMode, mfSouthWest, I_MinMax, 1e-10, 1e37, I_Scale, 0.3, I_StepSize, 0.1,
                  I_EvalFn, g_eval_exp_fn, g_eval_log_fn, I_SideEffect, pure, I_RSizeX, 1, I_Redraw,
                  0, I_HelpText, "Zooms the area.", I_End));
}

// ---- the curve

size_t hash_of(const PURESPLINEEDITOR *pure)
{
    const size_t count = spline_view::node_count(pure);
    if (!count) return 0;
    size_t hash = spline_view::is_linear(pure);
    for (const double *numbers : {pure->spline->x, pure->spline->y, pure->spline->tangent})
        hash = 31 * hash + std::hash<std::string_view>()(
                               {reinterpret_cast<const char *>(numbers), count * sizeof(double)});
    return hash;
}

void show_curve_state(SPLINE_EDITOR *editor)
{
    PURESPLINEEDITOR *pure = editor->pure;
    pure->mode = (pure->mode & ~SE_LINEAR) | (spline_view::is_linear(pure) ? SE_LINEAR : 0);
    for (const char *name : {"cf-lin-mode", "b-delete"}) {
        ITEM *control = send(editor, "get-entry-by-name", name, 0);
        if (!control) continue;
        send(control, "set", pure->spline ? ACTIVE : INACTIVE);
        send(control, "update");
    }
}

// The client himself has brought or taken the curve.
void *take_note(Self<SPLINE_EDITOR> &self, bool succeeded)
{
    show_curve_state(self);
    self->reported = hash_of(self->pure);
    return self.done_if(succeeded);
}

} // namespace

SPLINE_EDITOR *spline_editor_get_std(void)
try {
    static SPLINE_EDITOR *shared;
    if (!shared) watch(shared, send(Spline_Editor, "new-instance", "Spline Editor"));
    return shared;
} catch (...) {
    return without_memory(__func__);
}

// ---- made and freed

/// Makes an editor without a curve. It performs its action whenever the user has changed the curve.
extern "C" void *spline_editor_new_instance(const char *name)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("spline_editor_new_instance: NULL class");
    SPLINE_EDITOR *editor = send(self, "^new-instance", name);
    if (!editor) return self.fail("spline_editor_new_instance: unsuccessful");
    watch(editor->pure, send(PureSplineEditor, "new-instance", name));
    if (!editor->pure) {
        send(editor, "delete");
        return self.fail("no pure");
    }
    send(editor->pure, "set-instance", editor);
    send(editor->pure, "set-method", "check-spline");
    add(editor, as_item(editor->pure), 1);
    send(editor->pure, "set-pref-size", 1.0, 12.0);
    add_controls(editor);
    send(editor, "set-help-text",
         "mouse button  action\n        left: move node\n  shift-left: move plane\n"
         "   ctrl-left: hide/show nodes\n       right: new node\n shift-right: delete node\n"
         "  ctrl-right: fix node");
    show_curve_state(editor);
    send(editor, "update");
    return self.done(editor);
}
ZL_METHOD(Spline_Editor, "new-instance", spline_editor_new_instance, 0);

extern "C" void *spline_editor_free()
{
    ZL_RECEIVER(SPLINE_EDITOR);
    unbind_members(as_group(self));
    watch(self->pure, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Spline_Editor, "free", spline_editor_free, 0);

extern "C" void *spline_editor_calc_inter()
{
    Self<SPLINE_EDITOR> self(on_instance);
    if (!self) return self.fail("spline_editor_calc_inter: NULL instance");
    double height = 0;
    send(self, "get-size", nullptr, &height);
    if (self->pure && height > control_rows)
        send(self->pure, "set-pref-size", 1.0, height - control_rows);
    return self.done(send(self, "^calc-inter"));
}
ZL_METHOD(Spline_Editor, "calc-inter", spline_editor_calc_inter, 0);

extern "C" void *spline_editor_set_color_index(int index)
{
    ZL_RECEIVER(SPLINE_EDITOR);
    if (self->pure) send(self->pure, "set-color-index", index);
    return self.done(send(self, "^set-color-index", index));
}
ZL_METHOD(Spline_Editor, "set-color-index", spline_editor_set_color_index, 0);

// ---- the curve

/// Gives an editor without a curve one, and takes a reference to it.
extern "C" void *spline_editor_set_spline(SPLINE1D *spline)
{
    Self<SPLINE_EDITOR> self(on_instance);
    if (!self) return self.fail("spline_editor_set_spline: NULL instance");
    if (!self->pure) return self.fail("No puresplineeditor");
    return take_note(self, bool(send(self->pure, "set-spline", spline)));
}
ZL_METHOD(Spline_Editor, "set-spline", spline_editor_set_spline, 0);

/// Gives the curve up.
extern "C" void *spline_editor_unset_spline()
{
    Self<SPLINE_EDITOR> self(on_instance);
    if (!self) return self.fail("spline_editor_unset_spline: NULL instance");
    if (!self->pure) return self.fail("No puresplineeditor");
    return take_note(self, bool(send(self->pure, "unset-spline")));
}
ZL_METHOD(Spline_Editor, "unset-spline", spline_editor_unset_spline, 0);

extern "C" void *spline_editor_load_spline(XLIST *list)
{
    ZL_RECEIVER(SPLINE_EDITOR);
    if (!self->pure) return self.fail("No puresplineeditor");
    Held held(self);
    const bool is_chosen = list && list->result;
    if (!send(self->pure, "load-spline", list)) return self.done(nullptr);
    if (!is_chosen) return self.done();
    send(self->pure, "compute-window");
    show_curve_state(self);
    return self.done(send(self, "check-spline"));
}
ZL_METHOD(Spline_Editor, "load-spline", spline_editor_load_spline, 0);

// The check box has switched the bit already.
extern "C" void *spline_editor_set_spline_mode()
{
    ZL_RECEIVER(SPLINE_EDITOR);
    if (!self->pure) return self.fail("No puresplineeditor");
    return self.done_if(send(self->pure, "set-spline-mode", self->pure->mode));
}
ZL_METHOD(Spline_Editor, "set-spline-mode", spline_editor_set_spline_mode, 0);

// The inner editor acts after every event; the client hears of those that changed the curve.
extern "C" void *spline_editor_check_spline()
{
    ZL_RECEIVER(SPLINE_EDITOR);
    if (!self->pure) return self.done();
    for (const char *name : {"i-x", "i-y"})
        if (ITEM *field = send(self, "get-entry-by-name", name, 0)) send(field, "update");
    const size_t hash = hash_of(self->pure);
    if (hash == self->reported) return self.done();
    self->reported = hash;
    Held held(self);
    send(self, "use-redraw-flag", nullptr);
    send(self, "perform-action");
    return self.done();
}
ZL_METHOD(Spline_Editor, "check-spline", spline_editor_check_spline, 0);
