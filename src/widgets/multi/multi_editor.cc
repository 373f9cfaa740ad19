// MultiEditor, a multi-value ruler on which the user creates, names and deletes the variables.
#include <cstdio>
#include <cstring>

#include "kernel/memory/optional_text.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "widgets/multi/multi.hh"
#include "zolpa/widgets/new_item.h"

using namespace zl;

ZL_CLASS(MultiEditor, MultiRuler, MULTIEDITOR);

namespace
{

constexpr char no_name[] = "_name_";

const ME_CONSTRUCTOR default_constructor = {nullptr,         dfInt,   MRV_USUAL, g_eval_ident_fn,
                                            g_eval_ident_fn, nullptr, nullptr};

HelpWindow help = {
    "multieditor",
    " General Buttons\n   ? : show this help\n   Configure : configure the ruler\n"
    "   Activate : select variable to activate\n   Deactivate : deactivate active variable\n"
    "   * Mode : switch scale-/ value-mode\n\n"
    " Scale Mode Interactives\n   Ruler: set viewing position\n   In : zoom in\n"
    "   Out : zoom out\n   Def : rescale to default area\n"
    "   Val : rescale so that all variables are visible\n\n"
    " Value Mode Interactives\n   Ruler : determine active variable\n"
    "   Input : set name of the variable\n   Delete : remove the variable\n\n"
    " Mouse Button Actions\n Value Mode (default)\n    left   : activate variable\n"
    "   S-left : deactivate variable\n   drag left: change variable value\n"
    "   right  : create new variable\n   S-right: delete variable\n"
    " Scale Mode (Ctrl+) \n   drag left   : move area\n   drag right  : zoom area\n"
    " Alt+Left : change mode",
    24};

ZL_UPCAST(as_ruler, MULTIRULER, config);

// The name field renames the active variable. Without one it creates a variable, and is all that
// can be used in its row.
void show_active(MULTIEDITOR *editor)
{
    const MR_DESCR *variable = editor->active_variable;
    const char *name = !variable ? no_name : variable->name ? variable->name : "";
    snprintf(editor->name_buffer, sizeof editor->name_buffer, "%s", name);
    send(editor->name_field, "set-print-format", variable ? "Name: %s " : "New: %s");
    const int flags = variable ? variable->flags : MRV_RENAMABLE;
    send(editor->name_field, "set", flags & MRV_RENAMABLE ? ACTIVE : INACTIVE);
    send(editor->delete_button, "set", flags & MRV_REMOVABLE ? ACTIVE : INACTIVE);
    send(editor->value_ruler, "set", flags & MRV_CHANGABLE ? ACTIVE : INACTIVE);
    send(editor->values_group, "set", ACTIVE);
    send(editor->name_field, "update");
}

// `mark` is the one that the user has made for it, or NULL. Answers the identifier, or -1.
int create_variable(MULTIEDITOR *editor, const PMR_MSG *mark, int *id_out = nullptr)
{
    MR_DESCR *variable = g_me_descr_derive(editor);
    if (!variable) return -1;
    g_vhdl_set_double(variable->vhdl, mark ? mark->value : 0);
    if (mark) variable->pmr_id = mark->id;
    enter_variable(as_ruler(editor), variable, mark);
    const int id = variable->id;
    if (id_out) *id_out = id;
    tell_client(as_ruler(editor), variable, MR_CREATED);
    return id;
}

void delete_for_user(MULTIEDITOR *editor, MR_DESCR *variable)
{
    withdraw_variable(as_ruler(editor), variable);
    tell_client(as_ruler(editor), variable, MR_DELETED);
    g_mr_descr_free(variable);
}

} // namespace

MR_DESCR *g_me_descr_derive(MULTIEDITOR *editor)
try {
    const ME_CONSTRUCTOR &model = *editor->constructor;
    if (model.declaration_format < dfInt || model.declaration_format > dfDouble) {
        error("g_me_descr_derive: declaration format not allowed.");
        return nullptr;
    }
    MR_DESCR *variable = g_mr_descr_new();
    variable->storage = static_cast<INPUT_VALUE *>(g_mem_alloc(sizeof(INPUT_VALUE)));
    variable->storage->as_double = 0;
    const char *typed = strcmp(editor->name_buffer, no_name) ? editor->name_buffer : nullptr;
    store_optional(variable->name, editor->flags & MR_CENTER_FOCUS ? model.name : typed);
    variable->vhdl = g_vhdl_new(variable->storage, model.declaration_format);
    variable->flags = model.flags;
    variable->inv_eval_fn = model.inv_eval_fn;
    variable->eval_fn = model.eval_fn;
    watch(variable->notify_target, model.notify_target);
    store_method(variable->notify_method, model.notify_method);
    return variable;
} catch (...) {
    return without_memory(__func__);
}

// ---- made and freed

/// Makes an editor whose variables are ints, until "set-constructor" says otherwise.
extern "C" void *multieditor_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    MULTIEDITOR *editor = send(self, "^new-instance", name);
    if (!editor) return self.done(nullptr);
    editor->constructor = &default_constructor;
    editor->pure->flags |= PMR_CLICK_CREATES | PMR_CLICK_REMOVES;
    editor->pure->default_flags |= PMRV_REMOVABLE;
    send(editor->pure, "set-help-text", help.text);
    editor->name_field =
        new_item(Input, I_Name, "new var input", I_Label, "new variable", I_Var,
                 editor->name_buffer, dfString, sizeof editor->name_buffer, I_Instance, editor,
                 I_Method, "eval-input", I_RSize, 0.277, 1, I_FillMode, mfSouthEast, I_End);
    editor->delete_button =
        new_item(Button, I_Name, "delete current button", I_Label, "Delete", I_Instance, editor,
                 I_Method, "eval-del-btn", I_RSize, 0.1625, 1, I_FillMode, mfSouthWest, I_End);
    send(editor->value_ruler, "set-rel-size-mode", 1, 1);
    send(editor->value_ruler, "set-pref-size", 0.5605, 1.0);
    send(editor->values_group, "calc-inter");
    send(editor->values_group, "add-inter", editor->name_field);
    send(editor->values_group, "add-inter", editor->delete_button);
    show_active(editor);
    send(editor, "calc-inter");
    return self.done(editor);
}
ZL_METHOD(MultiEditor, "new-instance", multieditor_new_instance, 0);

extern "C" void *multieditor_free()
{
    ZL_RECEIVER(MULTIEDITOR);
    help.forget(self);
    return self.done(send(self, "^free"));
}
ZL_METHOD(MultiEditor, "free", multieditor_free, 0);

/// Says what new variables are like. The editor keeps the pointer.
extern "C" void *multieditor_set_constructor(const ME_CONSTRUCTOR *constructor)
{
    ZL_RECEIVER(MULTIEDITOR);
    self->constructor = constructor ? constructor : &default_constructor;
    return self.done();
}
ZL_METHOD(MultiEditor, "set-constructor", multieditor_set_constructor, 0);

// ---- variables

/// Makes a variable with the value 0, stores its identifier and sends MR_CREATED.
extern "C" void *multieditor_create_variable(int *id)
{
    ZL_RECEIVER(MULTIEDITOR);
    return self.done_if(create_variable(self, nullptr, id) >= 0);
}
ZL_METHOD(MultiEditor, "create-variable", multieditor_create_variable, 0);

/// Ends a variable that the editor has made; MR_DELETED is not sent. NULL when there is none.
extern "C" void *multieditor_delete_variable(int id)
{
    ZL_RECEIVER(MULTIEDITOR);
    return self.done_if(variable_of(as_ruler(self), id) && send(self, "remove-variable", id));
}
ZL_METHOD(MultiEditor, "delete-variable", multieditor_delete_variable, 0);

/// Lets the user edit this variable, and rename or delete it if its flags allow that.
extern "C" void *multieditor_activate_variable(int id)
{
    ZL_RECEIVER(MULTIEDITOR);
    Held held(self);
    send(self, "^activate-variable", id);
    show_active(self);
    return self.done();
}
ZL_METHOD(MultiEditor, "activate-variable", multieditor_activate_variable, 0);

/// Leaves no variable active, if the active one allows that. The name field then makes new ones.
extern "C" void *multieditor_deactivate_variable()
{
    ZL_RECEIVER(MULTIEDITOR);
    Held held(self);
    send(self, "^deactivate-variable");
    show_active(self);
    return self.done();
}
ZL_METHOD(MultiEditor, "deactivate-variable", multieditor_deactivate_variable, 0);

// ---- what the user does

extern "C" void *multieditor_eval_input()
{
    ZL_RECEIVER(MULTIEDITOR);
    Held held(self);
    if (self->active_variable) {
        send(self, "set-variable-name", self->active_variable->id, &self->name_buffer[0]);
        if (self->active_variable) tell_client(as_ruler(self), self->active_variable, MR_CHANGED);
        return self.done();
    }
    const int id = create_variable(self, nullptr);
    return self.done_if(id >= 0 && send(self, "activate-variable", id));
}
ZL_METHOD(MultiEditor, "eval-input", multieditor_eval_input, 0);

extern "C" void *multieditor_eval_del_btn()
{
    ZL_RECEIVER(MULTIEDITOR);
    Held held(self);
    if (self->active_variable) delete_for_user(self, self->active_variable);
    return self.done();
}
ZL_METHOD(MultiEditor, "eval-del-btn", multieditor_eval_del_btn, 0);

extern "C" void *multieditor_catch_pmr_msg(int bits, const PMR_MSG *message)
{
    ZL_RECEIVER(MULTIEDITOR);
    Held held(self);
    if (!message) return self.done(send(self, "^catch-pmr-msg", bits, message));
    if (bits & PMR_CREATED && create_variable(self, message) < 0) {
        send(self->pure, "remove-value", message->id);
        bits &= ~PMR_FOCUSED;
    }
    void *result = send(self, "^catch-pmr-msg", bits, message);
    if (!(bits & PMR_REMOVED)) return self.done(result);
    if (MR_DESCR *variable = g_mr_descr_get_by_pmr(as_ruler(self), message->id))
        delete_for_user(self, variable);
    return self.done(result);
}
ZL_METHOD(MultiEditor, "catch-pmr-msg", multieditor_catch_pmr_msg, 0);

extern "C" void *multieditor_open_help()
{
    Self<MULTIRULER> self(on_instance);
    return self ? self.done_if(help.open(self)) : self.refuse();
}
ZL_METHOD(MultiEditor, "open-help", multieditor_open_help, 0);

extern "C" void *multieditor_close_help()
{
    Self<MULTIRULER> self(on_instance);
    return self ? self.done_if(help.close()) : self.refuse();
}
ZL_METHOD(MultiEditor, "close-help", multieditor_close_help, 0);
