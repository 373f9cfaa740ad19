// MultiRuler: its variables, and the messages between the axis, the ruler and the client. The panel
// and the visible area stand in multi_ruler_panel.cc.
#include <algorithm>
#include <cstdio>

#include "kernel/memory/optional_text.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "widgets/multi/multi.hh"

using namespace zl;

namespace
{

// The body of a method that acts on one variable. Reports know the method as `known_as`.
template <class Act> void *with_variable(int id, const char *known_as, Act act)
{
    ZL_RECEIVER(MULTIRULER);
    MR_DESCR *variable = variable_of(self, id);
    if (!variable) return self.fail(Report("MultiRuler %s: variable not found.", known_as));
    Held held(self);
    act(static_cast<MULTIRULER *>(self), variable);
    return self.done();
}

// The same for one that the client is told of.
template <class Act> void *change_variable(int id, const char *known_as, Act act)
{
    return with_variable(id, known_as, [&](MULTIRULER *ruler, MR_DESCR *variable) {
        act(ruler, variable);
        tell_client(ruler, variable, MR_CHANGED);
    });
}

double value_of(const MR_DESCR *variable)
{
    return g_vhdl_get_double(variable->vhdl);
}

double clamped(const MULTIRULER *ruler, const MR_DESCR *variable, double value)
{
    const RULERCONFIG *own = variable->flags & MRV_LOCAL_RCFG ? variable->config : nullptr;
    const RULERCONFIG *common = ruler->flags & MR_CLAMP ? ruler->config : nullptr;
    for (const RULERCONFIG *config : {own, common})
        if (config && config->max_value > config->min_value)
            return std::clamp(value, config->min_value, config->max_value);
    return value;
}

void show_value(MULTIRULER *ruler, const MR_DESCR *variable)
{
    send(ruler->pure, "set-value", variable->pmr_id, value_of(variable));
    send(ruler->values_group, "update");
}

// The range of the previous variable must not cut this one: it is bound last.
void bind_value_ruler(MULTIRULER *ruler, const MR_DESCR *variable)
{
    BAR1D *bar = ruler->value_ruler;
    const int redraw_flag = bar->redraw_flag;
    bar->redraw_flag = 0;
    send(bar, "set-var-and-type", nullptr, variable->vhdl->declaration_format);
    g_mr_set_rulerconfig(ruler, variable);
    send(bar, "set-variable", variable->vhdl->value);
    bar->redraw_flag = redraw_flag;
    send(ruler->pure, "set-value", variable->pmr_id, value_of(variable));
}

void allow_editing(MULTIRULER *ruler, const MR_DESCR *variable)
{
    send(ruler->value_ruler, "set", variable->flags & MRV_CHANGABLE ? ACTIVE : INACTIVE);
}

} // namespace

// ---- the records of variables

MR_DESCR *g_mr_descr_new()
{
    auto *variable = static_cast<MR_DESCR *>(g_mem_alloc(sizeof(MR_DESCR)));
    if (variable) *variable = {};
    return variable;
}

void g_mr_descr_free(MR_DESCR *variable)
try {
    if (!variable) return;
    watch(variable->notify_target, nullptr);
    g_strfree(variable->name);
    g_strfree(variable->notify_method);
    g_vhdl_free(variable->vhdl);
    g_rulerconfig_free(variable->config);
    if (variable->storage) g_mem_free(variable->storage, sizeof *variable->storage);
    g_mem_free(variable, sizeof *variable);
} catch (...) {
    without_memory(__func__);
}

void g_mr_descr_print(const MR_DESCR *variable)
{
    const int flags = variable->flags;
    fputs("MRV Descriptor:\n", stderr);
    if (variable->name) fprintf(stderr, "  Name: %s\n", variable->name);
    fprintf(stderr, "  Identifier mr-id: %d  pmr-id: %d\n", variable->id, variable->pmr_id);
    fprintf(stderr,
            "  Properties are    %d\n   DRAWABLE         %d\n   ACTIVATABLE      %d\n"
            "   DEACTIVATABLE    %d\n   CHANGABLE        %d\n   REMOVABLE        %d\n\n"
            "   GLOBAL RCFG      %d\n   LOCAL RCFG       %d\n   FIX RCFG         %d\n\n"
            "   LOCAL METHOD     %d\n   GLOBAL METHOD    %d\n\n",
            flags, flags & MRV_DRAWABLE, flags & MRV_ACTIVATABLE, flags & MRV_DEACTIVATABLE,
            flags & MRV_CHANGABLE, flags & MRV_REMOVABLE, flags & MRV_GLOBAL_RCFG,
            flags & MRV_LOCAL_RCFG, flags & MRV_FIX_RCFG, flags & MRV_LOCAL_METHOD,
            flags & MRV_GLOBAL_METHOD);
    const char *method = g_strip_method(variable->notify_method);
    fprintf(stderr, "  message notifier: %s is passed to %p\n", method ? method : "(null)",
            static_cast<void *>(variable->notify_target));
    fprintf(stderr, "  evaluation      : %p inverse to %p\n",
            reinterpret_cast<void *>(variable->eval_fn),
            reinterpret_cast<void *>(variable->inv_eval_fn));
}

MR_DESCR *g_mr_descr_get_by_pmr(const MULTIRULER *ruler, int pmr_id)
try {
    for (MR_DESCR *variable : objects_of<MR_DESCR>(ruler->family))
        if (variable->pmr_id == pmr_id) return variable;
    return nullptr;
} catch (...) {
    return without_memory(__func__);
}

void g_mr_descr_set_pmr_flags(MULTIRULER *ruler, const MR_DESCR *variable)
{
    constexpr int pairs[][2] = {{MRV_DRAWABLE, PMRV_DRAWABLE},
                                {MRV_ACTIVATABLE, PMRV_FOCUSABLE},
                                {MRV_DEACTIVATABLE, PMRV_UNFOCUSABLE},
                                {MRV_REMOVABLE, PMRV_REMOVABLE},
                                {MRV_CHANGABLE, PMRV_CHANGABLE}};
    int flags = PMRV_MANAGED;
    for (const auto &[of_variable, of_mark] : pairs)
        if (variable->flags & of_variable) flags |= of_mark;
    send(ruler->pure, "set-value-flags", variable->pmr_id, flags);
}

void g_mr_set_labels(MULTIRULER *ruler, const char *name)
try {
    std::string title = name ? format("%s : %s", ruler->name, name) : ruler->name;
    title.resize(std::min<size_t>(title.size(), 255));
    send(ruler->value_ruler, "set-label", name ? name : "");
    send(ruler->pure, "set-label", title.c_str());
} catch (...) {
    without_memory(__func__);
}

void g_mr_set_rulerconfig(MULTIRULER *ruler, const MR_DESCR *variable)
{
    if (variable->config && variable->flags & MRV_LOCAL_RCFG)
        send(ruler->value_ruler, "set-config", variable->config);
    else if (variable->flags & MRV_GLOBAL_RCFG)
        send(ruler->value_ruler, "set-config", ruler->config);
    else
        send(ruler->value_ruler, "set-default-config", variable->vhdl->declaration_format);
    send(ruler->value_ruler, "update");
}

// ---- coming and going

void zl::enter_variable(MULTIRULER *ruler, MR_DESCR *variable, bool has_mark)
{
    g_fam_add(ruler->family, variable, &variable->id);
    if (has_mark)
        send(ruler->pure, "set-value", variable->pmr_id, value_of(variable));
    else
        send(ruler->pure, "add-value", &variable->pmr_id, value_of(variable));
    g_mr_descr_set_pmr_flags(ruler, variable);
}

void zl::withdraw_variable(MULTIRULER *ruler, MR_DESCR *variable)
{
    g_fam_remove_id(ruler->family, variable->id);
    if (ruler->active_variable == variable) {
        variable->flags |= MRV_DEACTIVATABLE;
        send(ruler, "deactivate-variable");
    }
    if (ruler->value_ruler->vhdl->value == variable->vhdl->value && !ruler->active_variable)
        send(ruler->value_ruler, "set-variable", nullptr);
    if (mark_of(ruler->pure, variable->pmr_id)) send(ruler->pure, "remove-value", variable->pmr_id);
}

/// Shows a variable of the client as a mark, and stores its identifier.
extern "C" void *multiruler_add_variable(int *id, const MR_INTERFACE *given)
{
    ZL_RECEIVER(MULTIRULER);
    if (!given) return self.fail("multiruler add-variable: interface is NULL");
    VHDL *handler = g_vhdl_new(given->value, given->declaration_format);
    if (!handler) return self.done(nullptr);
    MR_DESCR *variable = g_mr_descr_new();
    store_optional(variable->name, given->name);
    variable->vhdl = handler;
    variable->flags = given->flags | (given->notify_method ? MRV_LOCAL_METHOD : 0) |
                      (given->config ? MRV_LOCAL_RCFG : 0);
    variable->eval_fn = variable->inv_eval_fn = g_eval_ident_fn;
    watch(variable->notify_target, given->notify_target);
    store_method(variable->notify_method, given->notify_method);
    variable->config = g_rulerconfig_hardcopy(given->config);
    enter_variable(self, variable, false);
    if (id) *id = variable->id;
    return self.done();
}
ZL_METHOD(MultiRuler, "add-variable", multiruler_add_variable, 0);

/// Adds an array of variables that ends with a NULL value. Answers their identifiers, which the
/// caller frees with int_free, or NULL when there are none.
extern "C" void *multiruler_add_variables(const MR_INTERFACE *given)
{
    ZL_RECEIVER(MULTIRULER);
    if (!given) return self.fail("multiruler add-variables: interface is NULL");
    int count = 0;
    while (given[count].value) count++;
    if (!count) return self.done(nullptr);
    int *ids = int_alloc(count);
    if (!ids) return self.fail("multiruler add-variables: no memory left!");
    for (int i = 0; i < count; i++)
        if (!send(self, "add-variable", ids + i, given + i)) ids[i] = -1;
    return self.done(ids);
}
ZL_METHOD(MultiRuler, "add-variables", multiruler_add_variables, 0);

/// Removes a variable with its mark.
extern "C" void *multiruler_remove_variable(int id)
{
    ZL_RECEIVER(MULTIRULER);
    MR_DESCR *variable = variable_of(self, id);
    if (!variable) return self.done();
    Held held(self);
    withdraw_variable(self, variable);
    g_mr_descr_free(variable);
    return self.done();
}
ZL_METHOD(MultiRuler, "remove-variable", multiruler_remove_variable, 0);

// ---- the active variable

/// Lets the value ruler edit this variable.
extern "C" void *multiruler_activate_variable(int id)
{
    ZL_RECEIVER(MULTIRULER);
    MR_DESCR *variable = variable_of(self, id);
    if (!variable || !(variable->flags & MRV_ACTIVATABLE)) return self.done();
    Held held(self);
    send(self->pure, "activate-value", variable->pmr_id);
    self->active_variable = variable;
    bind_value_ruler(self, variable);
    g_mr_set_labels(self, variable->name);
    follow_focus(self);
    send(self->values_group, "set", ACTIVE);
    allow_editing(self, variable);
    tell_client(self, variable, MR_ACTIVATED);
    send(self, "update");
    return self.done();
}
ZL_METHOD(MultiRuler, "activate-variable", multiruler_activate_variable, 0);

/// Leaves no variable active, if the active one allows that.
extern "C" void *multiruler_deactivate_variable()
{
    ZL_RECEIVER(MULTIRULER);
    MR_DESCR *variable = self->active_variable;
    if (!variable || !(variable->flags & MRV_DEACTIVATABLE)) return self.done();
    Held held(self);
    send(self->pure, "deactivate-value");
    g_mr_set_labels(self, nullptr);
    if (variable->config && !(variable->flags & MRV_FIX_RCFG))
        send(self->value_ruler, "get-config", variable->config);
    send(self->values_group, "set", INACTIVE);
    self->active_variable = nullptr; // the client may answer by activating another one
    tell_client(self, variable, MR_DEACTIVATED);
    send(self, "update");
    return self.done();
}
ZL_METHOD(MultiRuler, "deactivate-variable", multiruler_deactivate_variable, 0);

// ---- values

/// Changes a variable, within its range, even when it is not MRV_CHANGABLE.
extern "C" void *multiruler_force_variable_value(int id, double value)
{
    return change_variable(id, "set-variable-value", [=](MULTIRULER *ruler, MR_DESCR *variable) {
        g_vhdl_set_double(variable->vhdl, clamped(ruler, variable, value));
        show_value(ruler, variable);
    });
}
ZL_METHOD(MultiRuler, "force-variable-value", multiruler_force_variable_value, 0);

/// Changes a variable that is MRV_CHANGABLE.
extern "C" void *multiruler_set_variable_value(int id, double value)
{
    return with_variable(id, "set-variable-value", [=](MULTIRULER *ruler, MR_DESCR *variable) {
        if (variable->flags & MRV_CHANGABLE) send(ruler, "force-variable-value", id, value);
    });
}
ZL_METHOD(MultiRuler, "set-variable-value", multiruler_set_variable_value, 0);

/// Stores the value of a variable.
extern "C" void *multiruler_get_variable_value(int id, double *value)
{
    return with_variable(id, "get-variable-value",
                         [=](auto *, MR_DESCR *variable) { *value = value_of(variable); });
}
ZL_METHOD(MultiRuler, "get-variable-value", multiruler_get_variable_value, 0);

// The value ruler has written the active variable.
extern "C" void *multiruler_adjust_value()
{
    ZL_RECEIVER(MULTIRULER);
    if (!self->active_variable) return self.done();
    show_value(self, self->active_variable);
    follow_focus(self);
    tell_client(self, self->active_variable, MR_CHANGED);
    return self.done();
}
ZL_METHOD(MultiRuler, "adjust-value", multiruler_adjust_value, 0);

// ---- what else a variable has

/// Gives a variable a copy of this name, or none for NULL.
extern "C" void *multiruler_set_variable_name(int id, const char *name)
{
    return change_variable(id, "set-variable-name", [=](MULTIRULER *ruler, MR_DESCR *variable) {
        store_optional(variable->name, name);
        if (variable == ruler->active_variable) g_mr_set_labels(ruler, variable->name);
    });
}
ZL_METHOD(MultiRuler, "set-variable-name", multiruler_set_variable_name, 0);

/// Stores the name, which belongs to the ruler.
extern "C" void *multiruler_get_variable_name(int id, char **name)
{
    return with_variable(id, "get-variable-name",
                         [=](auto *, MR_DESCR *variable) { *name = variable->name; });
}
ZL_METHOD(MultiRuler, "get-variable-name", multiruler_get_variable_name, 0);

/// Says who is sent what about a variable, while it has the flag MRV_LOCAL_METHOD.
extern "C" void *multiruler_set_variable_ntfr(int id, INSTANCE *target, const char *method)
{
    return change_variable(id, "set-variable-notifier", [=](auto *, MR_DESCR *variable) {
        watch(variable->notify_target, target);
        store_method(variable->notify_method, method);
    });
}
ZL_METHOD(MultiRuler, "set-variable-ntfr", multiruler_set_variable_ntfr, 0);

/// Stores who is sent what about a variable; the method is as g_convert_method makes it.
extern "C" void *multiruler_get_variable_ntfr(int id, INSTANCE **target, char **method)
{
    return with_variable(id, "get-variable-notifier", [=](auto *, MR_DESCR *variable) {
        *target = variable->notify_target;
        *method = variable->notify_method;
    });
}
ZL_METHOD(MultiRuler, "get-variable-ntfr", multiruler_get_variable_ntfr, 0);

/// Replaces the flags of a variable (MRV_DRAWABLE ...).
extern "C" void *multiruler_set_variable_flags(int id, int flags)
{
    return change_variable(id, "set-variable-flags", [=](MULTIRULER *ruler, MR_DESCR *variable) {
        variable->flags = flags;
        g_mr_descr_set_pmr_flags(ruler, variable);
        if (variable != ruler->active_variable) return;
        g_mr_set_rulerconfig(ruler, variable);
        allow_editing(ruler, variable);
    });
}
ZL_METHOD(MultiRuler, "set-variable-flags", multiruler_set_variable_flags, 0);

/// Sets, clears or toggles flags of a variable: MR_SET_BITS, MR_CLEAR_BITS or MR_TOGGLE_BITS.
extern "C" void *multiruler_chg_variable_flags(int id, int mode, int bits)
{
    ZL_RECEIVER(MULTIRULER);
    const MR_DESCR *variable = variable_of(self, id);
    if (!variable) return self.fail("MultiRuler change-variable-flags: variable not found.");
    int flags = variable->flags;
    if (!change_bits(flags, mode, bits))
        return self.fail("MultiRuler change-variable-flags: mode unknown.");
    return self.done(send(self, "set-variable-flags", id, flags));
}
ZL_METHOD(MultiRuler, "chg-variable-flags", multiruler_chg_variable_flags, 0);

/// Stores the flags of a variable.
extern "C" void *multiruler_get_variable_flags(int id, int *flags)
{
    return with_variable(id, "get-variable-flags",
                         [=](auto *, MR_DESCR *variable) { *flags = variable->flags; });
}
ZL_METHOD(MultiRuler, "get-variable-flags", multiruler_get_variable_flags, 0);

/// Gives a variable a copy of these settings for the value ruler; they count with MRV_LOCAL_RCFG.
extern "C" void *multiruler_set_variable_rcfg(int id, const RULERCONFIG *config)
{
    auto store = [=](MULTIRULER *ruler, MR_DESCR *variable) {
        RULERCONFIG *copy = g_rulerconfig_hardcopy(config);
        g_rulerconfig_free(variable->config);
        variable->config = copy;
        if (variable == ruler->active_variable) g_mr_set_rulerconfig(ruler, variable);
    };
    return change_variable(id, "set-variable-rulerconfig", store);
}
ZL_METHOD(MultiRuler, "set-variable-rcfg", multiruler_set_variable_rcfg, 0);

/// Stores the value handler of a variable, which belongs to the ruler.
extern "C" void *multiruler_get_variable_vhdl(int id, VHDL **handler)
{
    return with_variable(id, "get-variable-valuehandler",
                         [=](auto *, MR_DESCR *variable) { *handler = variable->vhdl; });
}
ZL_METHOD(MultiRuler, "get-variable-vhdl", multiruler_get_variable_vhdl, 0);

// ---- the flags of the ruler

/// Replaces the flags of the ruler (MR_FOLLOW_FOCUS ...).
extern "C" void *multiruler_set_flags(int flags)
{
    ZL_RECEIVER(MULTIRULER);
    self->flags = flags;
    return self.done();
}
ZL_METHOD(MultiRuler, "set-flags", multiruler_set_flags, 0);

/// Stores the flags of the ruler.
extern "C" void *multiruler_get_flags(int *flags)
{
    ZL_RECEIVER(MULTIRULER);
    *flags = self->flags;
    return self.done();
}
ZL_METHOD(MultiRuler, "get-flags", multiruler_get_flags, 0);

/// Sets, clears or toggles flags of the ruler: MR_SET_BITS, MR_CLEAR_BITS or MR_TOGGLE_BITS.
extern "C" void *multiruler_change_flags(int mode, int bits)
{
    ZL_RECEIVER(MULTIRULER);
    int flags = self->flags;
    if (!change_bits(flags, mode, bits)) return self.fail("MultiRuler change-flags: mode unknown.");
    return self.done(send(self, "set-flags", flags));
}
ZL_METHOD(MultiRuler, "change-flags", multiruler_change_flags, 0);

// ---- messages to the client

void zl::tell_client(MULTIRULER *ruler, MR_DESCR *variable, int code)
{
    send(ruler, "fill-msg-interface", variable->id);
    send(ruler, "throw-local-msg", variable, code);
}

extern "C" void *multiruler_fill_msg_interface(int id)
{
    ZL_RECEIVER(MULTIRULER);
    self->message_id = id;
    return self.done();
}
ZL_METHOD(MultiRuler, "fill-msg-interface", multiruler_fill_msg_interface, 0);

// The first receiver may remove the variable, or cause messages about others.
extern "C" void *multiruler_throw_local_msg(const MR_DESCR *variable, int code)
{
    ZL_RECEIVER(MULTIRULER);
    if (!variable) return self.fail("multiruler throw-local-msg: no variable");
    Held held(self);
    const int flags = variable->flags, id = self->message_id;
    if (flags & MRV_LOCAL_METHOD && names_method(variable->notify_method))
        send_stored(variable->notify_target ? variable->notify_target : held,
                    variable->notify_method, code, &self->message_id);
    self->message_id = id;
    if (flags & MRV_GLOBAL_METHOD) send(self, "throw-global-msg", code);
    return self.done();
}
ZL_METHOD(MultiRuler, "throw-local-msg", multiruler_throw_local_msg, 0);

/// For subclasses: sends the target a code and the address of the identifier that
/// "fill-msg-interface" has stored.
extern "C" void *multiruler_throw_global_msg(int code)
{
    ZL_RECEIVER(MULTIRULER);
    Held held(self);
    if (names_method(self->method))
        send_stored(self->target ? self->target : held, self->method, code, &self->message_id);
    return self.done();
}
ZL_METHOD(MultiRuler, "throw-global-msg", multiruler_throw_global_msg, 0);

// ---- messages of the axis

extern "C" void *multiruler_catch_pmr_msg(int bits, const PMR_MSG *message)
{
    ZL_RECEIVER(MULTIRULER);
    Held held(self);
    const int mark = message ? message->id : -1;
    if (bits & PMR_UNFOCUSED) send(self, "deactivate-variable");
    if (bits & PMR_FOCUSED) {
        const MR_DESCR *variable = g_mr_descr_get_by_pmr(self, mark);
        if (!variable)
            return self.fail("multiruler catch-pmr-msg: inconsistency between value identifiers.");
        send(self, "activate-variable", variable->id);
    }
    if (bits & (PMR_ZOOMED | PMR_MOVED | PMR_POINTER_MOVED)) follow_axis(self);
    if (bits & PMR_MODE_SWITCHED) send(self, "set-mode", self->pure->mode);
    if (bits & PMR_CHANGED) {
        const MR_DESCR *variable = self->active_variable;
        if (!variable || variable->pmr_id != mark)
            return self.fail("multiruler catch-pmr-msg: changed value not focused.");
        send(self, "set-variable-value", variable->id, message->value);
    }
    if (bits & (PMR_CREATED | PMR_CHANGED | PMR_REMOVED)) send(self, "use-redraw-flag", nullptr);
    return self.done();
}
ZL_METHOD(MultiRuler, "catch-pmr-msg", multiruler_catch_pmr_msg, 0);
