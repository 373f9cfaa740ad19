// Time_Parm, the parameters of a computed animation, with a ruler for each.
#include <cstring>
#include <rpc/xdr.h>

#include "kernel/objects/info.hh"
#include "scene/animation/rulers.hh"
#include "triang/storage/cleared.hh"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::animation;
using triang::make_cleared;

/// The parameters of a computed animation, with a ruler for each.
ZL_CLASS(Time_Parm, Root, TIME_PARM);

namespace
{

bool resize(TIME_PARM *parm, int whole, int real)
{
    send(parm, "list-free");
    parm->n_int = whole;
    parm->n_double = real;
    return bool(send(parm, "list-alloc"));
}

std::vector<void *> rulers_of(const TIME_PARM *parm)
{
    std::vector<void *> rulers;
    auto add = [&](auto **array, int count) {
        for (int i = 0; array && i < count; i++)
            if (array[i]) rulers.push_back(array[i]);
    };
    add(parm->int_ruler, parm->n_int);
    add(parm->double_ruler, parm->n_double);
    return rulers;
}

} // namespace

// Pages are filled from the bottom: the last ruler comes first.
bool Parameters::give_to(TIME_PARM *parm, const std::string &name, const std::string &directory,
                         double *time) const
{
    if (!resize(parm, int(whole.size()), int(real.size()))) return false;
    std::ranges::copy(whole, parm->int_parm);
    std::ranges::copy(real, parm->double_parm);
    for (int i = 0; i < parm->n_int; i++)
        parm->int_ruler[i] =
            send(Bounded_Ruler, "new-instance", &parm->int_parm[i],
                 format("%s_iparm_%d", name.c_str(), i).c_str(), dfInt, 0.0, 100.0);
    for (int i = parm->n_int; i-- > 0;) add_ruler_to_mgr(parm->int_ruler[i], 0);
    for (int i = 0; i < parm->n_double; i++) {
        const std::string label = format("%s_parm_%d", name.c_str(), i);
        parm->double_ruler[i] = send(Function_Ruler, "new-instance", nullptr, time,
                                     &parm->double_parm[i], (directory + label).c_str(), dfDouble);
        if (!parm->double_ruler[i]) return false;
        send(parm->double_ruler[i], "set-label", label.c_str());
        send(parm->double_ruler[i], "set-effect", 1);
    }
    for (int i = parm->n_double; i-- > 0;) add_ruler_to_mgr(parm->double_ruler[i], 1);
    return true;
}

/// Makes the arrays for `n_int` and `n_double` parameters, all 0 and without rulers. Old ones must
/// have been freed before the counts were changed.
extern "C" void *time_parm_list_alloc()
{
    ZL_RECEIVER(TIME_PARM);
    if (make_cleared(self->int_parm, self->n_int) && make_cleared(self->int_ruler, self->n_int) &&
        make_cleared(self->double_parm, self->n_double) &&
        make_cleared(self->double_ruler, self->n_double))
        return self.done();
    send(self, "list-free");
    return self.fail("time_parm_list_alloc: out of memory");
}
ZL_METHOD(Time_Parm, "list-alloc", time_parm_list_alloc, changes);

/// Frees all parameters, and takes their rulers out of the menus.
extern "C" void *time_parm_list_free()
{
    ZL_RECEIVER(TIME_PARM);
    void *time_ruler = self->double_ruler ? send(Time_Object, "get-time-ruler") : nullptr;
    delete_function_rulers(&self->double_ruler, self->n_double, time_ruler);
    delete_function_rulers(&self->int_ruler, self->n_int, time_ruler);
    triang::free_array(self->double_parm, self->n_double);
    triang::free_array(self->int_parm, self->n_int);
    self->n_double = self->n_int = 0;
    return self.done();
}
ZL_METHOD(Time_Parm, "list-free", time_parm_list_free, changes);

extern "C" void *time_parm_free()
{
    ZL_RECEIVER(TIME_PARM);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Time_Parm, "free", time_parm_free, 0);

/// Makes all rulers ACTIVE or INACTIVE.
extern "C" void *time_parm_set(int state)
{
    return tell_rulers(rulers_of, "set", state);
}
ZL_METHOD(Time_Parm, "set", time_parm_set, changes);

/// Makes active rulers inactive, and inactive ones active.
extern "C" void *time_parm_switch_send()
{
    return tell_rulers(rulers_of, "switch");
}
ZL_METHOD(Time_Parm, "switch-send", time_parm_switch_send, changes);

/// Sets the target of all rulers.
extern "C" void *time_parm_set_instance(INSTANCE *target)
{
    return tell_rulers_of(rulers_of, "set-instance", target, "time_parm_set_instance: no instance");
}
ZL_METHOD(Time_Parm, "set-instance", time_parm_set_instance, changes);

/// Sets the method that each ruler is sent when it has been moved.
extern "C" void *time_parm_set_action(const char *action)
{
    return tell_rulers_of(rulers_of, "set-action", action, "time_parm_set_action: no action");
}
ZL_METHOD(Time_Parm, "set-action", time_parm_set_action, changes);

/// The action of a parameter's ruler: a real value goes into its curve at the present time, and the
/// ruler's target computes all frames anew.
extern "C" void *ruler_parameter_changed()
{
    ZL_RECEIVER(BAR1D);
    if (!g_has_superclass(self->target, Time_Object)) {
        fprintf(stderr, "ruler_parameter_changed: need a Time_Object instance\n");
        return self.done(nullptr);
    }
    if (g_has_superclass(self, Function_Bar1d) &&
        g_vhdl_get_declaration_format(self->vhdl) != dfInt)
        send(self, "val-to-spline", 0.01, 1);
    send(self->target, "compute-video-send");
    return self.done();
}
ZL_METHOD(Ruler, "parameter-changed", ruler_parameter_changed, 0);

// ---- as variables of formulas

int g_time_parm_get_var_list(const TIME_PARM *parm, char *list)
{
    if (!parm) return error("g_time_parm_get_var_list: no time_parm");
    if (!list) return error("g_time_parm_get_var_list: no var_list");
    strcpy(list, "t");
    for (auto [first, count] : {std::pair('i', parm->n_int), std::pair('a', parm->n_double)})
        for (int i = 0; i < count; i++) {
            if (strlen(list) + 3 > 255) return error("g_time_parm_get_var_list: string too long");
            const char name[] = {' ', char(first + i % 8), char(i < 8 ? 0 : '0' + i / 8 - 1), 0};
            strcat(list, name);
        }
    return 1;
}

void g_time_parm_get_var_values(const TIME_PARM *parm, double t, double *values)
{
    *values++ = t;
    values = std::copy_n(parm->int_parm, parm->n_int, values);
    std::copy_n(parm->double_parm, parm->n_double, values);
}

// ---- information and files

extern "C" void *time_parm_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TIME_PARM);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("# int_parm    : %d", self->n_int));
    add(format("# double_parm : %d", self->n_double));
    constexpr int most = 5;
    for (int i = 0; self->int_parm && i < std::min(self->n_int, most); i++)
        add(format("int_parm[%d]   : %d", i, self->int_parm[i]));
    for (int i = 0; self->double_parm && i < std::min(self->n_double, most); i++)
        add(format("double_parm[%d]: %f", i, self->double_parm[i]));
    return self.done();
}
ZL_METHOD(Time_Parm, "get-info", time_parm_get_info, METHOD_UPDATES);

namespace
{

bool code_values(XDR *xdrs, TIME_PARM *parm)
{
    int whole = parm->n_int, real = parm->n_double;
    if (!xdr_int(xdrs, &whole) || !xdr_int(xdrs, &real)) return false;
    if (std::max<unsigned>(whole, real) > G_MAX_TIME_PARMS)
        return error("time_parm_xdr: impossible number of parameters");
    if (xdrs->x_op == XDR_DECODE && !resize(parm, whole, real)) return false;
    return triang::code_array(xdrs, parm->int_parm, whole, whole, "int") &&
           triang::code_array(xdrs, parm->double_parm, real, real, "double") &&
           (!whole || parm->int_parm) && (!real || parm->double_parm);
}

bool code_int_ruler(XDR *xdrs, TIME_PARM *parm, int i)
{
    BAR1D *&ruler = parm->int_ruler[i];
    int state = ruler ? ruler->active : INACTIVE;
    if (!xdr_int(xdrs, &state)) return false;
    if (xdrs->x_op != XDR_DECODE) return true;
    ruler = new_item(Ruler, I_Name, format("%s_iparm_%d", parm->name, i).c_str(), I_Var,
                     &parm->int_parm[i], dfInt, I_Min, 0.0, I_Max, 100.0, I_End);
    if (!ruler) return false;
    send(ruler, "set", state);
    add_ruler_to_mgr(ruler, 0);
    return true;
}

bool code_double_ruler(XDR *xdrs, TIME_PARM *parm, int i)
{
    FUNCTION_BAR1D *&ruler = parm->double_ruler[i];
    int state = ruler ? ruler->active : INACTIVE, effect = ruler ? ruler->use_spline : 0;
    SPLINE1D *spline = ruler ? ruler->spline : nullptr;
    const bool coded = xdr_int(xdrs, &state) && xdr_int(xdrs, &effect) &&
                       g_xdr_instance_of(xdrs, &spline, Spline1d);
    if (xdrs->x_op != XDR_DECODE) return coded;
    double *time = send(Time_Object, "get-time");
    if (coded)
        ruler = send(Function_Ruler, "new-instance", spline, time, &parm->double_parm[i],
                     format("%s_parm_%d", parm->name, i).c_str(), dfDouble);
    if (spline) send(spline, "delete");
    if (!ruler) return false;
    send(ruler, "set", state);
    send(ruler, "set-effect", effect);
    add_ruler_to_mgr(ruler, 1);
    return true;
}

} // namespace

/// Writes or reads the parameters with their curves. Reading makes the rulers.
extern "C" void *time_parm_xdr(XDR *xdrs)
{
    ZL_RECEIVER(TIME_PARM);
    int version = 2;
    if (!g_xdr_version(xdrs, &version)) return self.done(nullptr);
    bool coded = code_values(xdrs, self);
    if (version >= 2) {
        for (int i = self->n_int; coded && i-- > 0;) coded = code_int_ruler(xdrs, self, i);
        for (int i = self->n_double; coded && i-- > 0;) coded = code_double_ruler(xdrs, self, i);
    }
    if (!coded && xdrs->x_op == XDR_DECODE) send(self, "list-free");
    return self.done_if(coded);
}
ZL_METHOD(Time_Parm, "xdr", time_parm_xdr, changes);
