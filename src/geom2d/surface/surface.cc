// Surface, the discrete surface over time: how its families are made, chosen, copied and stored,
// and what it passes on to them.
#include "geom2d/surface/surface.hh"

#include <rpc/xdr.h>

#include "kernel/objects/info.hh"
#include "kernel/objects/sending.hh"
#include "projects/project.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::surface;

/// A discrete surface over time, together with the families that are computed from it.
ZL_CLASS(Surface, Time_Object, SURFACE);

// ---- families

std::vector<CHAIN *> surface::links_of(CHAIN *family)
{
    std::vector<CHAIN *> links;
    for (void *link = family; g_has_superclass(link, Chain); link = links.back()->next_scene) {
        if (!links.empty() && link == links[links.size() / 2]) return {}; // a damaged file's ring
        links.push_back(static_cast<CHAIN *>(link));
    }
    return links;
}

std::vector<TIMESTEP *> surface::steps_in(const CHAIN *link)
{
    std::vector<TIMESTEP *> steps;
    for (TIMESTEP *step = series_in(link); step; step = time::next_from(steps.front(), step))
        steps.push_back(step);
    return steps;
}

std::vector<GEOM2D *> surface::grids_of(const TIMESTEP *step)
{
    std::vector<GEOM2D *> grids;
    if (!step) return grids;
    GEOM2D *pre = as_geom2d(step->pre_object), *post = as_geom2d(step->post_object);
    if (pre) grids.push_back(pre);
    if (post && post != pre) grids.push_back(post);
    return grids;
}

namespace
{

bool make_room(GEOM2D *grid, int points, int curves, bool has_normals)
{
    if (points > INT_MAX / 2 || !send(grid, "list-alloc", points, 2 * points)) return false;
    if (has_normals && !resize_vectors(grid->normal, points)) return false;
    grid->bnd_curve = send(List_Of_Inst, "new-instance", "bnd");
    return grid->bnd_curve && send(grid->bnd_curve, "list-alloc", curves, Bnd_Curve, "");
}

void drop_families(SURFACE *surface)
{
    refer(surface->reflection, nullptr);
    for (CHAIN **family : {&surface->conj_inter, &surface->conjugate, &surface->gauss,
                           &surface->domain, &surface->model})
        refer(*family, nullptr);
}

} // namespace

CHAIN *surface::new_family(const FamilyLayout &layout, int frames, int points, int curves)
{
    CHAIN *family = send(Chain, "new-instance", layout.name);
    if (!family || frames < 1) return family;
    family->object = send(TimeStep, "alloc", frames, 0.0, 1.0, layout.step_name);
    bool made = family->object && send(family->object, "create-objects", Geom2d, layout.grid_name);
    for (TIMESTEP *step : steps_in(family))
        if (made && points)
            made = make_room(as_geom2d(step->pre_object), points, curves, layout.has_normals);
    if (!made) refer(family, nullptr);
    return family;
}

void surface::make_lines(const SURFACE *surface)
{
    if (send(surface, "find-method", "assign-cons-send")) send(surface, "assign-cons-send");
}

void surface::make_missing_lines(const SURFACE *surface)
{
    const GEOM2D *grid = first_grid(surface->model);
    if (grid && !grid->hor && !grid->ver) make_lines(surface);
}

void surface::provide_lines(const SURFACE *surface)
{
    const GEOM2D *grid = first_grid(surface->model);
    if (grid && grid->flag & (GEOM2D_SHOW_HOR | GEOM2D_SHOW_VER)) make_lines(surface);
}

void surface::set_model(SURFACE *surface, int task, CHAIN *family)
{
    surface->task = task;
    refer(surface->model, family);
    provide_lines(surface);
    send(surface, "update-task");
    send(surface, "update-geom-status");
}

void surface::merge_family(CHAIN *family)
{
    if (!family) return;
    if (family->object) printf("object = %s\n", family->object->name);
    send(family, "merge-send");
}

void surface::close_family(SURFACE *surface, CHAIN *family)
{
    if (family && family->next_scene) {
        printf("surface_close_send: applying merge first\n");
        send(surface, "merge-send");
    }
    if (!family || !family->object) return;
    printf("object = %s\n", family->object->name);
    send(family->object, "close-send");
}

// ---- life

/// Returns a new surface without frames and without a task.
extern "C" void *surface_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    SURFACE *surface = send(self, "^new-instance", name);
    if (!surface) return self.fail("Can't create surface instance");
    surface->allowed_tasks |= G_TASK_GAUSS | G_TASK_CONJUGATE;
    surface->asso = send(Surface, "get-asso");
    return self.done(surface);
}
ZL_METHOD(Surface, "new-instance", surface_new_instance, 0);

extern "C" void *surface_free()
{
    ZL_RECEIVER(SURFACE);
    drop_families(self);
    self->asso = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(Surface, "free", surface_free, 0);

/// Makes the four families anew, with an empty Geom2d for each of `num_of_frames` frames. Unless
/// `points` is 0, they have room for so many points and boundary curves. The family of `task`
/// becomes the model. Returns the receiver, or NULL.
extern "C" void *surface_list_alloc(int points, int curves)
{
    ZL_RECEIVER(SURFACE);
    if (points < 0 || curves < 0) return self.fail("surface_list_alloc: negative size");
    if (!send(self, "^list-alloc")) return self.done(nullptr);
    drop_families(self);
    refer(self->geometry, nullptr);
    auto make = [&](CHAIN *&family, const FamilyLayout &layout) {
        return family = new_family(layout, self->num_of_frames, points, curves);
    };
    if (!make(self->geometry, {"surface", "surf", "surface", true}) ||
        !make(self->domain, {"domain", "domain", "domain", false}) ||
        !make(self->gauss, {"gauss", "gauss", "gauss", false}) ||
        !make(self->conjugate, {"conjugate", "conj", "conjugate", true}))
        return self.fail("surface_list_alloc: can't alloc memory");
    self->conj_inter = send(Chain, "new-instance", "conj_inter");
    self->reflection = send(Reflection_Control, "new-instance", "reflection");
    if (self->isa == Surface) send(self, "set-task", self->task);
    return self.done();
}
ZL_METHOD(Surface, "list-alloc", surface_list_alloc, changes);

/// Frees all families, frames and parameters.
extern "C" void *surface_list_free()
{
    ZL_RECEIVER(SURFACE);
    drop_families(self);
    return self.done(send(self, "^list-free"));
}
ZL_METHOD(Surface, "list-free", surface_list_free, changes);

/// Empties the grids of all families, and drops their reflected copies.
extern "C" void *surface_reset_send()
{
    ZL_RECEIVER(SURFACE);
    send(self, "^reset-send");
    for (auto family : derived_families)
        if (self->*family) send(self->*family, "reset-send");
    return self.done();
}
ZL_PROJECT_METHOD("surface", Surface, "reset-send", surface_reset_send, changes);

// ---- copies

namespace
{

void *copy_receiver(bool is_hard, SURFACE *target)
{
    ZL_RECEIVER(SURFACE);
    if (target == self) return self.done();
    if (target && !g_has_superclass(target, Surface)) return self.fail("cannot create new surface");
    make_lines(self); // a copy may have nothing to make them of
    SURFACE *copy = is_hard ? send(self, "^hardcopy") : send(self, "^softcopy", target);
    if (!copy) return self.fail("cannot create new surface");
    copy->asso = self->asso;
    refer(copy->model, nullptr);
    refer(copy->reflection, nullptr);
    for (auto family :
         {&SURFACE::domain, &SURFACE::gauss, &SURFACE::conjugate, &SURFACE::conj_inter}) {
        const CHAIN *original = self->*family;
        if (!original) refer(copy->*family, nullptr);
        if (is_hard ? hardcopy_part(original, copy->*family)
                    : softcopy_part(original, copy->*family))
            continue;
        if (!target) send(copy, "delete");
        return self.fail("cannot create new surface");
    }
    if (self->reflection) {
        copy->reflection =
            send(Reflection_Control, "new-instance", is_hard ? "hardcopy" : "softcopy");
        if (!copy->reflection) return self.fail("reflect-init failed");
        init_reflection(copy->reflection);
    }
    send(copy, "update");
    return self.done(copy);
}

} // namespace

/// Returns a copy with families of its own, which the caller owns.
extern "C" void *surface_hardcopy()
{
    return copy_receiver(true, nullptr);
}
ZL_METHOD(Surface, "hardcopy", surface_hardcopy, METHOD_UPDATES);

/// Copies the families into `target`, or for NULL into a new surface that the caller owns. The
/// grids are shared.
extern "C" void *surface_softcopy(SURFACE *target)
{
    return copy_receiver(false, target);
}
ZL_METHOD(Surface, "softcopy", surface_softcopy, METHOD_UPDATES);

// ---- the model

/// Makes the family of a task the model. Returns NULL for a task that is not allowed.
extern "C" void *surface_set_task(int task)
{
    ZL_RECEIVER(SURFACE);
    if (!(task & self->allowed_tasks)) return self.done(nullptr);
    CHAIN *const *family = task == G_TASK_GEOMETRY    ? &self->geometry
                           : task == G_TASK_GAUSS     ? &self->gauss
                           : task == G_TASK_CONJUGATE ? &self->conjugate
                                                      : nullptr;
    if (task == self->task && self->model && (!family || *family == self->model))
        return self.done();
    if (family)
        set_model(self, task, *family);
    else
        refer(self->model, nullptr); // the task is one of a subclass
    return self.done_if(family);
}
ZL_METHOD(Surface, "set-task", surface_set_task, changes);

/// Goes to the current frame and task again, after the families were copied, read or exchanged.
extern "C" void *surface_update()
{
    ZL_RECEIVER(SURFACE);
    send(self, "set-frame", self->frame);
    send(self, "set-task", self->task);
    mark_links(self, REFLECT_UNSELECTED);
    return self.done();
}
ZL_METHOD(Surface, "update", surface_update, 0);

/// Exchanges the surfaces and their conjugates. The task must be G_TASK_GEOMETRY.
extern "C" void *surface_switch_conjugate_send()
{
    ZL_RECEIVER(SURFACE);
    if (self->task != G_TASK_GEOMETRY)
        return self.fail("switch-conjugate: TASK has to be GEOMETRY");
    std::swap(self->geometry, self->conjugate);
    send(self, "update");
    return self.done();
}
ZL_PROJECT_METHOD("surface", Surface, "switch-conjugate-send", surface_switch_conjugate_send,
                  changes);

/// Makes `object` the model as it is at a time between 0 and 1, and returns it. It belongs to the
/// surface. NULL without a model.
extern "C" void *surface_get_object(double time)
{
    ZL_RECEIVER(SURFACE);
    if (!self->model) return self.done(nullptr);
    g_check_bounds(&time, 0, 1);
    return self.done(animation::fetch_state(as_animation(self), self->model, time));
}
ZL_METHOD(Surface, "get-object", surface_get_object, METHOD_UPDATES);

// Display methods go to the model as it is at the present time, all others to the model itself.
extern "C" void *surface_universal(const char *message)
{
    ZL_RECEIVER(SURFACE);
    const char *name = g_strip_method(message);
    if (!self->model)
        printf("sf_universal: no model for method %s\n", name);
    else if (!std::string_view(name).ends_with("-disp"))
        send_stored(self->model, message);
    else if (CHAIN *state = send(self, "get-object", *self->time))
        send_stored(state, message);
    return self.done();
}
ZL_METHOD(Surface, "universal", surface_universal, changes);

/// Transforms the surfaces of all frames.
extern "C" void *surface_model(const MATRIX44 matrix)
{
    ZL_RECEIVER(SURFACE);
    if (self->geometry) send(self->geometry, "model", matrix);
    return self.done();
}
ZL_PROJECT_METHOD("model", Surface, "model", surface_model, changes);

// ---- all families at once

/// Merges the reflected copies of each family into its first series.
extern "C" void *surface_merge_send()
{
    ZL_RECEIVER(SURFACE);
    make_missing_lines(self);
    for (auto family : derived_families) merge_family(self->*family);
    return self.done(send(self, "^merge-send"));
}
ZL_METHOD(Surface, "merge-send", surface_merge_send, changes);

/// Merges the reflected copies, and sews all grids together where their boundary curves coincide.
extern "C" void *surface_close_send()
{
    ZL_RECEIVER(SURFACE);
    send(self, "^close-send");
    for (auto family : derived_families) close_family(self, self->*family);
    return self.done();
}
ZL_METHOD(Surface, "close-send", surface_close_send, changes);

/// Adds a frame at the present time to all families, and goes to it.
extern "C" void *surface_insert_step_send()
{
    ZL_RECEIVER(SURFACE);
    if (!send(self, "^insert-step-send")) return self.done(nullptr);
    for (auto family : derived_families)
        if (self->*family) send(self->*family, "insert-step", *self->time);
    return self.done();
}
ZL_METHOD(Surface, "insert-step-send", surface_insert_step_send, changes);

// ---- information

void *surface::answer_extension(const CLASS *isa, const char *pattern)
{
    ZL_RECEIVER(INSTANCE);
    if (self->isa == isa) return self.done(pattern);
    fprintf(stderr, "ERROR: method get-extension needed for class %s\n", self->isa->name);
    return self.done(nullptr);
}

/// Returns the pattern of the names of task files. Every subclass must answer this itself.
extern "C" void *surface_get_extension()
{
    return answer_extension(Surface, "*.sf");
}
ZL_METHOD(Surface, "get-extension", surface_get_extension, 0);

extern "C" void *surface_get_info(INSTANCE *list)
{
    ZL_RECEIVER(SURFACE);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("asso              : %f", *self->asso));
    const TIMESTEP *step = series_in(self->model);
    if (const GEOM2D *grid = step ? as_geom2d(step->post_object) : nullptr) {
        add(format("number_of_points  : %d", grid->number_of_points));
        add(format("number_of_elements: %d", grid->number_of_elements));
    }
    return self.done();
}
ZL_METHOD(Surface, "get-info", surface_get_info, METHOD_UPDATES);

extern "C" void *surface_follow(void **links, char *marks)
{
    ZL_RECEIVER(SURFACE);
    send(self, "^follow", links, marks);
    auto lead = [=](int direction, void *part, char mark) {
        links[direction] = part;
        if (part) marks[direction] = mark;
    };
    constexpr int upper_right = 2, right = 5, down = 7, lower_right = 8;
    lead(upper_right, self->domain, 'd');
    lead(right, self->model, 'd');
    lead(down, self->tree, 'n');
    lead(lower_right, self->conjugate, 'd');
    return self.done();
}
ZL_PROJECT_METHOD("surface", Surface, "follow", surface_follow, METHOD_UPDATES);

// ---- the boundary over time

namespace
{

bool copy_active_curves(GEOM2D *grid, LIST_OF_INST *list)
{
    const std::vector<BND_CURVE *> curves = active_curves_of(grid);
    const int count = int(curves.size());
    if (list->number != count && !(send(list, "list-free") && //
                                   send(list, "list-alloc", count, Bnd_Curve, "bdy")))
        return false;
    for (int i = 0; i < count; i++) {
        const BND_CURVE *from = curves[count - 1 - i];
        auto *to = reinterpret_cast<BND_CURVE *>(list->entries[i]);
        const int n = from->vertex ? from->number_of_points : 0;
        if (!g_has_superclass(to, Bnd_Curve)) return false;
        if (to->max_number_of_points < n && !(send(to, "list-free") && send(to, "list-alloc", n)))
            return false;
        list->flags[i] |= LIST_ENTRY_ACTIVE;
        to->flags |= BND_ACTIVE;
        to->number_of_points = n;
        std::copy_n(from->vertex, n, to->vertex);
        if (from->neighbour) std::copy_n(from->neighbour, n, to->neighbour);
        send(to, "set-geom", grid);
        if (n) send(to, "assign-curve-send");
    }
    return true;
}

bool copy_boundaries(const CHAIN *from, CHAIN *to, int frames)
{
    if (!to->object) to->object = send(TimeStep, "alloc", frames, 0.0, 1.0, "bnd");
    if (!series_in(to) || !send(to->object, "create-objects", List_Of_Inst, "bnd")) return false;
    const std::vector<TIMESTEP *> steps = steps_in(from), lists = steps_in(to);
    for (size_t i = 0; i < std::min(steps.size(), lists.size()); i++) {
        GEOM2D *grid = as_geom2d(steps[i]->pre_object);
        auto *list = reinterpret_cast<LIST_OF_INST *>(lists[i]->pre_object);
        if (!grid || !g_has_superclass(list, List_Of_Inst) || !copy_active_curves(grid, list))
            return false;
    }
    return true;
}

} // namespace

/// Fills the chain `result` like the model, but with a list of the active boundary curves in the
/// place of each grid, the last curve first. For NULL a chain is made, which the caller owns.
/// Returns the chain, or NULL.
extern "C" void *surface_get_bnd_curve(CHAIN *result)
{
    ZL_RECEIVER(SURFACE);
    if (!self->model) return self.done(nullptr);
    CHAIN *first = result;
    CHAIN **place = &first;
    for (const CHAIN *link : links_of(self->model)) {
        if (!*place) *place = send(Chain, "new-instance", "bnd");
        if (!*place || !copy_boundaries(link, *place, self->num_of_frames)) {
            if (!result) refer(first, nullptr);
            return self.fail("surface_get_bnd_curve: can't copy the boundary curves");
        }
        place = reinterpret_cast<CHAIN **>(&(*place)->next_scene);
    }
    return self.done(first);
}
ZL_METHOD(Surface, "get-bnd-curve", surface_get_bnd_curve, METHOD_UPDATES);

// ---- object files

/// Writes or reads all families and the settings of the reflection.
extern "C" void *surface_xdr(XDR *xdrs)
{
    ZL_RECEIVER(SURFACE);
    if (xdrs->x_op == XDR_ENCODE) make_lines(self); // a file has nothing to make them of
    int version = 1;
    bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self);
    for (CHAIN **family :
         {&self->model, &self->domain, &self->gauss, &self->conjugate, &self->conj_inter})
        coded = coded && g_xdr_instance_of(xdrs, family, Chain);
    coded = coded && g_xdr_instance_of(xdrs, &self->reflection, Reflection_Control);
    if (coded && xdrs->x_op == XDR_DECODE && self->isa == Surface) {
        send(self, "update");
        send(Time_Object, "update-panel");
    }
    return self.done_if(coded);
}
ZL_METHOD(Surface, "xdr", surface_xdr, changes);
