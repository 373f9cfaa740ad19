// Adapt2d, triangulations that are refined and coarsened locally: their refine records, their
// storage, copies and files.
#include "fe/adapt/boundary_functions.hh"
#include "fe/adapt/records.hh"
#include "kernel/objects/info.hh"
#include "triang/topology/links.hh"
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
    if (!has_coordinates<ADAPT2D>(self)) return self.done(nullptr);
    reset_record(self, element);
    return self.done();
}
ZL_METHOD(Adapt2d, "set-rfc-field", adapt2d_set_rfc_field, changes);

/// Takes marks and history from all triangles. The displays of the marking criteria put their own
/// marking in the place of this method.
extern "C" void *adapt2d_set_rfc_field_send()
{
    ZL_RECEIVER(ADAPT2D);
    if (!is_readable<ADAPT2D>(self) ||
        !send(self, "refinement-alloc", self->max_number_of_elements))
        return self.done(nullptr);
    for (int e = 0; e < self->number_of_elements; e++) reset_record(self, e);
    return self.done();
}
ZL_METHOD(Adapt2d, "set-rfc-field-send", adapt2d_set_rfc_field_send, changes);

// After any other change of the triangles nothing can be coarsened.
extern "C" void *adapt2d_follow_elements()
{
    ZL_RECEIVER(ADAPT2D);
    refresh_records<ADAPT2D>(self, 0, record_count<ADAPT2D>(self));
    return self.done(send(self, "^follow-elements"));
}
ZL_METHOD(Adapt2d, "follow-elements", adapt2d_follow_elements, 0);

// ---- copies

namespace
{

void copy_refinement(const ADAPT2D *from, ADAPT2D *copy)
{
    copy_boundary_functions(from, copy);
    copy_records(from, copy);
}

} // namespace

/// As for Fe2d. The copy has the same boundary functions, and can be coarsened as far.
extern "C" void *adapt2d_softcopy(FE2D *target)
{
    ZL_RECEIVER(ADAPT2D);
    FE2D *copy = send(self, "^softcopy", target);
    if (g_has_superclass(copy, Adapt2d)) copy_refinement(self, reinterpret_cast<ADAPT2D *>(copy));
    return self.done(copy);
}
ZL_METHOD(Adapt2d, "softcopy", adapt2d_softcopy, METHOD_UPDATES);

/// As for Fe2d. The copy has the same boundary functions, and can be coarsened as far.
extern "C" void *adapt2d_copy(const char *name)
{
    ZL_RECEIVER(ADAPT2D);
    ADAPT2D *copy = send(self, "^copy", name);
    if (copy) copy_refinement(self, copy);
    return self.done(copy);
}
ZL_METHOD(Adapt2d, "copy", adapt2d_copy, METHOD_UPDATES);

/// As for Fe2d. Where the points are those of `before`, its boundary functions hold, too.
extern "C" void *adapt2d_interpol(const ADAPT2D *before, const ADAPT2D *after, double factor)
{
    ZL_RECEIVER(ADAPT2D);
    if (!send(self, "^interpol", before, after, factor)) return self.done(nullptr);
    copy_boundary_functions(before, self);
    return self.done();
}
ZL_METHOD(Adapt2d, "interpol", adapt2d_interpol, changes);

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
