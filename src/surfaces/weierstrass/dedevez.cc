// Dedevez, the minimal surface from Weierstrass data: its life, its family of Newton roots, its
// files and its project.
#include "surfaces/weierstrass/dedevez.hh"

#include <rpc/xdr.h>

#include "projects/new_object.hh"
#include "surfaces/catalogue/catalogue.hh"
#include "zolpa/kernel/textdev.h"

using namespace zl;
using namespace zl::minimal;
using namespace zl::parametric;
using namespace zl::surface;

/// A minimal surface, computed from Weierstrass data.
ZL_CLASS(Dedevez, Explicit, DEDEVEZ);

// ---- life

/// Returns a new surface. Its name is that of its task file and of its member of the catalogue.
extern "C" void *dedevez_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    DEDEVEZ *surface = send(self, "^new-instance", name);
    if (!surface) return self.fail("Can't create dedevez instance");
    surface->allowed_tasks |= G_TASK_NEWTON;
    surface->node = new WEIER_NODE();
    surface->node_save = new WEIER_NODE();
    return self.done(surface);
}
ZL_METHOD(Dedevez, "new-instance", dedevez_new_instance, 0);

extern "C" void *dedevez_free()
{
    ZL_RECEIVER(DEDEVEZ);
    refer(self->newton, nullptr);
    delete std::exchange(self->node_save, nullptr);
    delete std::exchange(self->node, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Dedevez, "free", dedevez_free, 0);

/// Makes the five families anew, with room for the grid of the domain in each frame.
extern "C" void *dedevez_list_alloc()
{
    ZL_RECEIVER(DEDEVEZ);
    if (!send(self, "^list-alloc")) return self.done(nullptr);
    refer(self->newton, nullptr);
    self->newton = new_family({"newton", "nwt", "newton", false}, self->num_of_frames,
                              reserved_points(self->domain_parm), 4 * self->domain_parm->max_parts);
    if (!self->newton) return self.fail("dedevez_list_alloc: can't alloc memory");
    if (self->isa == Dedevez) send(self, "set-task", self->task);
    return self.done();
}
ZL_METHOD(Dedevez, "list-alloc", dedevez_list_alloc, changes);

/// Frees the families, the parameters and the parts of the domain.
extern "C" void *dedevez_list_free()
{
    ZL_RECEIVER(DEDEVEZ);
    refer(self->newton, nullptr);
    return self.done(send(self, "^list-free"));
}
ZL_METHOD(Dedevez, "list-free", dedevez_list_free, changes);

// ---- copies

namespace
{

void *copy_receiver(bool is_hard, DEDEVEZ *target)
{
    ZL_RECEIVER(DEDEVEZ);
    const DEDEVEZ *original = self;
    DEDEVEZ *copy = is_hard ? send(self, "^hardcopy") : send(self, "^softcopy", target);
    if (!copy) return self.fail("dedevez_hardcopy: can't create copy");
    if (copy == original || !g_has_superclass(copy, Dedevez)) return self.done(copy);
    if (!original->newton) refer(copy->newton, nullptr);
    if (is_hard ? !hardcopy_part(original->newton, copy->newton)
                : !softcopy_part(original->newton, copy->newton)) {
        if (!target) send(copy, "delete");
        return self.fail("dedevez_hardcopy: can't copy newton");
    }
    auto take = [=](auto... fields) { ((copy->*fields = original->*fields), ...); };
    using D = DEDEVEZ;
    take(&D::weier_type, &D::coord_x, &D::coord_y, &D::coord_z, &D::weier_g, &D::weier_f,
         &D::weier_dg, &D::weier_poly, &D::weier_dwpoly, &D::weier_dzpoly, &D::weier_newton_init,
         &D::weier_correct);
    *copy->node = *original->node;
    *copy->node_save = *original->node_save;
    if (copy->task == G_TASK_NEWTON) send(copy, "set-task", copy->task);
    return self.done(copy);
}

} // namespace

/// Returns a copy with the same Weierstrass data and families of its own. The caller owns it.
extern "C" void *dedevez_hardcopy()
{
    return copy_receiver(true, nullptr);
}
ZL_METHOD(Dedevez, "hardcopy", dedevez_hardcopy, METHOD_UPDATES);

/// Copies the surface into `target` as "softcopy" of Explicit does, with the same Weierstrass data.
extern "C" void *dedevez_softcopy(SURFACE *target)
{
    return copy_receiver(false, reinterpret_cast<DEDEVEZ *>(target));
}
ZL_METHOD(Dedevez, "softcopy", dedevez_softcopy, METHOD_UPDATES);

// ---- what is done to all families is done to the roots

/// Merges the reflected copies of each family into its first series.
extern "C" void *dedevez_merge_send()
{
    ZL_RECEIVER(DEDEVEZ);
    merge_family(self->newton);
    return self.done(send(self, "^merge-send"));
}
ZL_METHOD(Dedevez, "merge-send", dedevez_merge_send, changes);

/// Merges the reflected copies, and sews all grids together where their boundary curves coincide.
extern "C" void *dedevez_close_send()
{
    ZL_RECEIVER(DEDEVEZ);
    send(self, "^close-send");
    if (self->newton && self->newton->next_scene) {
        printf("dedevez_close_send: applying merge first\n");
        send(self, "merge-send");
    }
    close_family(as_surface(self), self->newton);
    return self.done();
}
ZL_METHOD(Dedevez, "close-send", dedevez_close_send, changes);

/// Empties the grids of all families, so that they can be computed anew.
extern "C" void *dedevez_reset_send()
{
    ZL_RECEIVER(DEDEVEZ);
    send(self, "^reset-send");
    if (self->newton) send(self->newton, "reset-send");
    return self.done();
}
ZL_PROJECT_METHOD("dedevez", Dedevez, "reset-send", dedevez_reset_send, changes);

/// Adds a frame at the present time to all families, and goes to it.
extern "C" void *dedevez_insert_step_send()
{
    ZL_RECEIVER(DEDEVEZ);
    if (!send(self, "^insert-step-send")) return self.done(nullptr);
    if (self->newton) send(self->newton, "insert-step", *self->time);
    return self.done();
}
ZL_METHOD(Dedevez, "insert-step-send", dedevez_insert_step_send, changes);

/// Knows G_TASK_NEWTON as well, whose model is the family of the roots.
extern "C" void *dedevez_set_task(int task)
{
    ZL_RECEIVER(DEDEVEZ);
    if (!(task & self->allowed_tasks)) return self.done(nullptr);
    if (send(self, "^set-task", task)) return self.done();
    if (task != G_TASK_NEWTON) return self.done(nullptr);
    set_model(as_surface(self), task, self->newton);
    return self.done();
}
ZL_METHOD(Dedevez, "set-task", dedevez_set_task, changes);

/// Displays the roots w in the complex plane. Returns NULL when there is no such family.
extern "C" void *dedevez_newton_disp()
{
    ZL_RECEIVER(DEDEVEZ);
    display_family(as_surface(self), self->newton);
    return self.done_if(self->newton);
}
ZL_METHOD(Dedevez, "newton-disp", dedevez_newton_disp, METHOD_UPDATES);

// ---- task files

extern "C" void *dedevez_get_extension()
{
    return answer_extension(Dedevez, "*.am");
}
ZL_METHOD(Dedevez, "get-extension", dedevez_get_extension, 0);

namespace
{

bool read_kind(FILE *file, DEDEVEZ *surface)
{
    char text[256];
    const std::string_view word = get_string(text, file) ? text : "";
    if (word != "KARL" && word != "HERMANN")
        return error("dedevez_read_data: error, unknown weierstrass type\n");
    surface->weier_type = word == "KARL" ? WEIER_KARL : WEIER_HERMANN;
    send(surface, "get-weier-f");
    return true;
}

// A value that is set by hand goes into the ruler's curve. The whole parameters have none.
void connect_rulers(const DEDEVEZ *surface)
{
    const TIME_PARM *parm = surface->time_parm;
    for (int i = 0; i < parm->n_double; i++)
        send(parm->double_ruler[i], "set-action", "adjust-spline");
    send(surface->domain_parm, "set-action", "adjust-spline");
}

} // namespace

/// Reads the file with the receiver's name and the extension "am" in a directory, which ends with a
/// slash or is empty, and makes room for the frames. It computes none. Returns the receiver, or
/// NULL; what was read before a mistake stays.
extern "C" void *dedevez_read_data(const char *directory)
{
    ZL_RECEIVER(DEDEVEZ);
    TaskFile file(as_surface(self), directory, "dedevez", "am");
    if (!file.read_head() || !file.read_domain() ||
        !(self->task == G_TASK_EXPLICIT ? file.read_formulas() : read_kind(file.stream(), self)))
        return self.done(nullptr);
    connect_rulers(self);
    if (!send(self, "list-alloc")) return self.done(nullptr);
    send(self, "update");
    return self.done();
}
ZL_METHOD(Dedevez, "read-data", dedevez_read_data, changes);

// ---- binary records and object files

/// Writes a record with the name, the number of frames and the current frame to the standard text
/// device.
extern "C" void *dedevez_write()
{
    Self<DEDEVEZ> self(on_instance);
    TEXTDEVICE *file = self ? send(TextDevice, "get-stddev") : nullptr;
    if (!file) return self.fail("write : can't write class Dedevez");
    int position, frames[] = {self->num_of_frames, self->frame};
    g_make_header(self, "Dedevez", file, &position);
    const bool written = file->write_bytes(sizeof frames, frames);
    g_make_bottom(file, position);
    return self.done_if(written);
}
ZL_PROJECT_METHOD("dedevez", Dedevez, "write", dedevez_write, METHOD_UPDATES);

/// Reads the next record of "write" from the standard text device into the receiver, or for the
/// class into a new surface that the caller owns.
extern "C" void *dedevez_read()
{
    Self<DEDEVEZ> self(on_both);
    if (!self) return self.fail("read : can't read Dedevez");
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    if (!file || !g_position("Dedevez", file))
        return self.fail("read : can't find Dedevez instance");
    char name[TEXTDEVICE_STRING_SIZE];
    struct {
        int count, current;
    } frames;
    if (!file->read_string(name) || !file->read_bytes(sizeof frames, &frames) ||
        frames.current < 0 || frames.current > frames.count || frames.count > G_MAX_FRAMES)
        return self.fail("read : can't read Dedevez");
    DEDEVEZ *surface = self.is_class() ? send(self, "new-instance", name) : Reply(self);
    if (!surface) return self.done(nullptr);
    surface->num_of_frames = frames.count;
    surface->frame = frames.current;
    return self.done(surface);
}
ZL_PROJECT_METHOD("dedevez", Dedevez, "read", dedevez_read, changes);

/// Writes or reads what has been computed, and the kind of the data. The functions are not stored:
/// those of the catalogue are found again by the name.
extern "C" void *dedevez_xdr(XDR *xdrs)
{
    ZL_RECEIVER(DEDEVEZ);
    int version = 1;
    const bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                       g_xdr_instance_of(xdrs, &self->newton, Chain) &&
                       xdr_int(xdrs, &self->weier_type);
    if (coded && xdrs->x_op == XDR_DECODE && self->weier_type && member_named(self->name) &&
        send(self, "find-method", "get-weier-f"))
        send(self, "get-weier-f");
    if (coded && xdrs->x_op == XDR_DECODE && self->isa == Dedevez) {
        send(self, "update");
        send(Time_Object, "update-panel");
    }
    return self.done_if(coded);
}
ZL_METHOD(Dedevez, "xdr", dedevez_xdr, changes);

// ---- the project

/// Sent for names that are not in the catalogue. A client that defines a function
/// `dedevez_set_weier_f` sets the surface's data there; this one does nothing.
extern "C" void *dedevez_set_weier_f()
{
    Self<DEDEVEZ> self(on_instance);
    return self ? self.done() : self.refuse();
}

extern "C" void *project_dedevez_init(int)
{
    return change_display_buttons("add-button", {"newton", "gausscurv"});
}

extern "C" void *project_dedevez_exit()
{
    return change_display_buttons("remove-button", {"newton", "gausscurv"});
}

extern "C" void *project_dedevez_add()
{
    return add_new_object(Dedevez, "dedevez");
}

ZL_PROJECT("dedevez", project_dedevez_setup, offered)
{
    project.needs("explicit");
    project.method(Dedevez, "set-weier-f", hook("dedevez_set_weier_f", dedevez_set_weier_f));
    project.on_init("dedevez-init", project_dedevez_init);
    project.on_exit("dedevez-exit", project_dedevez_exit);
    project.on_add("dedevez-add", project_dedevez_add);
    project.version(4, 1);
}
