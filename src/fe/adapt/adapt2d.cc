// Adapt2d, triangulations that are refined and coarsened locally: their refine records, their
// storage, and their curved boundaries.
#include <cmath>

#include "fe/adapt/records.hh"
#include "kernel/objects/info.hh"
#include "projects/project.hh"
#include "triang/improve/mollify.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::adapt;
using namespace zl::triang;

/// A triangulation with a function that is refined and coarsened where it is marked.
ZL_CLASS(Adapt2d, Fe2d, ADAPT2D);

// ---- room

/// Makes room for so many refine records. Those that are there stay.
extern "C" void *adapt2d_refinement_alloc(int elements)
{
    ZL_RECEIVER(ADAPT2D);
    if (self->refine && elements < self->number_of_elements)
        return self.fail("adapt2d-refinement-alloc: max_elements < nr_of_elements");
    if (!resize_records<ADAPT2D>(self, elements))
        return self.fail("adapt2d-refinement-alloc: Couldn't allocate new memory");
    return self.done();
}
ZL_METHOD(Adapt2d, "refinement-alloc", adapt2d_refinement_alloc, changes);

/// Makes room for so many points, and so many triangles with their refine records.
extern "C" void *adapt2d_list_alloc(int points, int elements)
{
    ZL_RECEIVER(ADAPT2D);
    if (self->borrowed) free_records<ADAPT2D>(self); // the triangles go back to their lender
    if (!send(self, "refinement-alloc", elements)) return self.done(nullptr);
    const bool resized = bool(send(self, "^list-alloc", points, elements));
    if (self->refine) resize_records<ADAPT2D>(self, self->max_number_of_elements);
    return self.done_if(resized);
}
ZL_METHOD(Adapt2d, "list-alloc", adapt2d_list_alloc, changes);

/// Frees points, triangles and refine records.
extern "C" void *adapt2d_list_free()
{
    ZL_RECEIVER(ADAPT2D);
    free_records<ADAPT2D>(self);
    return self.done_if(send(self, "^list-free"));
}
ZL_METHOD(Adapt2d, "list-free", adapt2d_list_free, changes);

/// Gives back the room that is not in use. Subclasses do that themselves.
extern "C" void *adapt2d_optimize_mem_send()
{
    ZL_RECEIVER(ADAPT2D);
    if (self->isa != Adapt2d)
        send(self, "^optimize-mem-send");
    else
        send(self, "list-shrink-send");
    return self.done();
}
ZL_METHOD(Adapt2d, "optimize-mem-send", adapt2d_optimize_mem_send, changes);

// ---- refinement edges

int g_a2_refine_edge(const ADAPT2D *self, int element)
{
    const int *corner = self->vertex[element];
    double square[3];
    for (int k = 0; k < 3; k++) {
        const Vec3 edge = point_at(self, corner[(k + 1) % 3]) - point_at(self, corner[(k + 2) % 3]);
        square[k] = dot(edge, edge);
    }
    if (square[0] > square[1] && square[0] > square[2]) return 0;
    return square[1] >= square[0] && square[1] > square[2] ? 1 : 2;
}

namespace
{

void reset_record(ADAPT2D *mesh, int element)
{
    mesh->refine[element] = fresh_record<REFINE2D>;
    mesh->refine[element].edge = g_a2_refine_edge(mesh, element);
}

} // namespace

/// Takes mark and history from a triangle. It will be bisected at its longest edge.
extern "C" void *adapt2d_set_rfc_field(int element)
{
    ZL_RECEIVER(ADAPT2D);
    if (!self->refine) {
        g_errorbox("no refine field\nsetting not possible", __FILE__, __LINE__, "tr->refine");
        return self.done(nullptr);
    }
    auto is_point = [&](int p) { return p >= 0 && p < self->number_of_points; };
    if (element < 0 || element >= self->number_of_elements || !has_records<ADAPT2D>(self) ||
        !std::all_of(self->vertex[element], self->vertex[element] + 3, is_point))
        return self.fail("set-rfc-field: no such triangle");
    reset_record(self, element);
    return self.done();
}
ZL_METHOD(Adapt2d, "set-rfc-field", adapt2d_set_rfc_field, changes);

/// Takes marks and history from all triangles. The displays of the marking criteria put their own
/// marking in the place of this method.
extern "C" void *adapt2d_set_rfc_field_send()
{
    ZL_RECEIVER(ADAPT2D);
    if (!has_sound_corners<ADAPT2D>(self) ||
        !send(self, "refinement-alloc", self->max_number_of_elements))
        return self.done(nullptr);
    for (int e = 0; e < self->number_of_elements; e++) reset_record(self, e);
    return self.done();
}
ZL_METHOD(Adapt2d, "set-rfc-field-send", adapt2d_set_rfc_field_send, changes);

// ---- curved boundaries

const BND_FUNCTION *g_a2_bnd_function(const ADAPT2D *self, int code)
{
    const int entry = -(code % 65536);
    if (code >= 0 || !self->bnd_function || entry >= self->max_nr_of_bnd_func) return nullptr;
    return self->bnd_function[entry].f ? &self->bnd_function[entry] : nullptr;
}

namespace
{

void fit_to_curve(ADAPT2D *mesh, const BND_FUNCTION *curve, int from, int to, int moved)
{
    // "fit-boundary" does not know of the function's last argument.
    const struct Bound {
        const BND_FUNCTION *curve;
        ADAPT2D *mesh;
    } bound = {curve, mesh};
    auto *f = +[](double x, double y, double z, const Bound *bound) {
        return bound->curve->f(x, y, z, bound->curve->data, bound->mesh);
    };
    send(mesh, "fit-boundary", f, &bound, from, to, moved);
}

} // namespace

/// Moves an end of each boundary edge that has a boundary function onto the zeros of that function,
/// unless both lie there.
extern "C" void *adapt2d_fit_bndfunctions_send()
{
    Self<ADAPT2D> self(on_instance);
    if (!self) return self.fail("fit-bndfunctions : failed");
    if (!self->bnd_function || !self->neighbour) return self.done();
    if (!has_sound_corners<ADAPT2D>(self)) return self.done(nullptr);
    for (int e = 0; e < self->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const BND_FUNCTION *curve = g_a2_bnd_function(self, self->neighbour[e][k]);
            if (!curve) continue;
            auto is_off = [&](int point) {
                return std::abs(curve->f(self->x[point], self->y[point], 0, curve->data, self)) >=
                       1e-6;
            };
            const int p = self->vertex[e][(k + 1) % 3], q = self->vertex[e][(k + 2) % 3];
            const int moved = is_off(p) ? p : is_off(q) ? q : -1;
            if (moved >= 0) fit_to_curve(self, curve, p, q, moved);
        }
    return self.done();
}
ZL_METHOD(Adapt2d, "fit-bndfunctions-send", adapt2d_fit_bndfunctions_send, changes);

/// Moves each inner point to the mean of its neighbours, once. Points within a curved part of the
/// boundary move, too, and are put back onto their curve. Then the mesh is displayed.
extern "C" void *adapt2d_mollify_send()
{
    Self<ADAPT2D> self(on_instance);
    if (!self) return self.fail("mollify_send : can't manage classes");
    auto *mesh = reinterpret_cast<TRIANG2D *>(static_cast<ADAPT2D *>(self));
    auto slide = [&](int point, const Star &star) {
        const Star::Member first = star.members.front(), last = star.members.back();
        const int code = mesh->neighbour[first.element][first.entry()];
        const BND_FUNCTION *curve = g_a2_bnd_function(self, code);
        if (!curve || code == -1 || code != mesh->neighbour[last.element][last.exit]) return;
        move_to_mean(mesh, point, star);
        fit_to_curve(self, curve, mesh->vertex[first.element][first.exit],
                     mesh->vertex[last.element][last.entry()], point);
    };
    if (!mollify(mesh, slide)) return self.done(nullptr);
    send(self, "display");
    return self.done();
}
ZL_PROJECT_METHOD("grid-edit", Adapt2d, "mollify-send", adapt2d_mollify_send, changes);

/// As for `Triang2d`. The history of the refinement ends.
extern "C" void *adapt2d_remove(int point)
{
    ZL_RECEIVER(ADAPT2D);
    const int before = self->number_of_points;
    if (!send(self, "^remove", point)) return self.done(nullptr);
    if (self->number_of_points < before)
        refresh_records<ADAPT2D>(self, 0, record_count<ADAPT2D>(self));
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Adapt2d, "remove", adapt2d_remove, changes);

// ---- information and files

extern "C" void *adapt2d_get_info(INSTANCE *list)
{
    ZL_RECEIVER(ADAPT2D);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("refine field       : %s", self->refine ? "ON" : "NULL"));
    add(format("nr of bnd_func     : %d", self->nr_of_bnd_func));
    add(format("max nr of bnd_func : %d", self->max_nr_of_bnd_func));
    return self.done();
}
ZL_METHOD(Adapt2d, "get-info", adapt2d_get_info, METHOD_UPDATES);

/// Writes or reads the function with its refine records, so that it can be coarsened later.
extern "C" void *adapt2d_xdr(XDR *xdrs)
{
    return code_receiver<ADAPT2D>(xdrs, "REFINE2D");
}
ZL_METHOD(Adapt2d, "xdr", adapt2d_xdr, changes);
