// Explicit, a surface over a parameter domain: its life, its tasks and its project.
#include "surfaces/explicit/explicit.hh"

#include <rpc/xdr.h>

#include "projects/new_object.hh"

using namespace zl;
using namespace zl::parametric;

/// A surface over a parameter domain, given by formulas.
ZL_CLASS(Explicit, Surface, EXPLICIT);

namespace
{

void drop_formulas(EXPLICIT *surface)
{
    for (T_FUN **formula : {&surface->x_fun, &surface->y_fun, &surface->z_fun})
        refer(*formula, nullptr);
}

} // namespace

/// Returns a new surface with an empty domain. Its name is that of its task file.
extern "C" void *explicit_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    EXPLICIT *surface = send(self, "^new-instance", name);
    if (!surface) return self.fail("Can't create explicit instance");
    surface->allowed_tasks |= G_TASK_DOMAIN | G_TASK_EXPLICIT;
    surface->domain_parm = send(Domain_Parm, "new-instance", "domain_parm");
    return self.done(surface);
}
ZL_METHOD(Explicit, "new-instance", explicit_new_instance, 0);

extern "C" void *explicit_free()
{
    ZL_RECEIVER(EXPLICIT);
    drop_formulas(self);
    refer(self->domain_parm, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Explicit, "free", explicit_free, 0);

/// Makes the families anew, with room for the grid of the domain in each frame.
extern "C" void *explicit_list_alloc()
{
    ZL_RECEIVER(EXPLICIT);
    const DOMAIN_PARM *domain = self->domain_parm;
    if (!send(self, "^list-alloc", reserved_points(domain), 4 * domain->max_parts))
        return self.done(nullptr);
    if (self->isa == Explicit) send(self, "set-task", self->task);
    return self.done();
}
ZL_METHOD(Explicit, "list-alloc", explicit_list_alloc, changes);

/// Frees the families, the parameters, the parts of the domain and the formulas.
extern "C" void *explicit_list_free()
{
    ZL_RECEIVER(EXPLICIT);
    send(self, "^list-free");
    send(self->domain_parm, "list-free");
    drop_formulas(self);
    return self.done();
}
ZL_METHOD(Explicit, "list-free", explicit_list_free, changes);

// ---- copies

namespace
{

void *copy_receiver(bool is_hard, EXPLICIT *target)
{
    ZL_RECEIVER(EXPLICIT);
    EXPLICIT *copy = is_hard ? send(self, "^hardcopy") : send(self, "^softcopy", target);
    if (!copy) return self.fail("explicit_hardcopy: can't create copy");
    if (copy == self || !g_has_superclass(copy, Explicit)) return self.done(copy);
    DOMAIN_PARM *domain = send(self->domain_parm, "hardcopy");
    if (!domain) {
        if (!target) send(copy, "delete");
        return self.fail("explicit_hardcopy: can't copy domain");
    }
    refer(copy->domain_parm, nullptr);
    copy->domain_parm = domain;
    return self.done(copy);
}

} // namespace

/// Returns a copy with its own families and domain, but without formulas and without an argument
/// map. The caller owns it.
extern "C" void *explicit_hardcopy()
{
    return copy_receiver(true, nullptr);
}
ZL_METHOD(Explicit, "hardcopy", explicit_hardcopy, METHOD_UPDATES);

/// Copies the surface into `target` as "softcopy" of Surface does, with a domain as that of
/// "hardcopy".
extern "C" void *explicit_softcopy(SURFACE *target)
{
    return copy_receiver(false, reinterpret_cast<EXPLICIT *>(target));
}
ZL_METHOD(Explicit, "softcopy", explicit_softcopy, METHOD_UPDATES);

// ---- what is done to the domain, too

/// Merges the reflected copies, and switches the rulers of the domain off, too.
extern "C" void *explicit_merge_send()
{
    ZL_RECEIVER(EXPLICIT);
    send(self->domain_parm, "set", INACTIVE);
    return self.done(send(self, "^merge-send"));
}
ZL_METHOD(Explicit, "merge-send", explicit_merge_send, changes);

/// Switches the rulers of the domain and of the parameters off, or on again.
extern "C" void *explicit_switch_comp_send()
{
    ZL_RECEIVER(EXPLICIT);
    send(self->domain_parm, "switch-send");
    return self.done(send(self, "^switch-comp-send"));
}
ZL_METHOD(Explicit, "switch-comp-send", explicit_switch_comp_send, changes);

/// Knows G_TASK_EXPLICIT, whose model is the geometry, and G_TASK_DOMAIN as well.
extern "C" void *explicit_set_task(int task)
{
    ZL_RECEIVER(EXPLICIT);
    if (!(task & self->allowed_tasks)) return self.done(nullptr);
    if (send(self, "^set-task", task)) return self.done();
    if (task != G_TASK_EXPLICIT && task != G_TASK_DOMAIN) return self.done(nullptr);
    surface::set_model(as_surface(self), task,
                       task == G_TASK_DOMAIN ? self->domain : self->geometry);
    return self.done();
}
ZL_METHOD(Explicit, "set-task", explicit_set_task, changes);

extern "C" void *explicit_get_extension()
{
    return surface::answer_extension(Explicit, "*.ex");
}
ZL_METHOD(Explicit, "get-extension", explicit_get_extension, 0);

void *parametric::code_as_surface(XDR *xdrs, const CLASS *isa)
{
    ZL_RECEIVER(SURFACE);
    int version = 1;
    const bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self);
    if (coded && xdrs->x_op == XDR_DECODE && self->isa == isa) {
        send(self, "update");
        send(Time_Object, "update-panel");
    }
    return self.done_if(coded);
}

/// Writes or reads what has been computed. The domain and the formulas are not stored.
extern "C" void *explicit_xdr(XDR *xdrs)
{
    return code_as_surface(xdrs, Explicit);
}
ZL_METHOD(Explicit, "xdr", explicit_xdr, changes);

// ---- the project

/// Sent while a task file is read. A client that defines a function `explicit_set_compute_arg` sets
/// `compute_arg` there; this one does nothing.
extern "C" void *explicit_set_compute_arg()
{
    Self<EXPLICIT> self(on_instance);
    return self ? self.done() : self.refuse();
}

extern "C" void *project_explicit_add()
{
    return add_new_object(Explicit, "explicit");
}

ZL_PROJECT("explicit", project_explicit_setup, offered)
{
    project.needs("surface");
    project.method(Explicit, "set-compute-arg",
                   hook("explicit_set_compute_arg", explicit_set_compute_arg));
    project.on_add("explicit-add", project_explicit_add);
    project.version(3, 1);
}
