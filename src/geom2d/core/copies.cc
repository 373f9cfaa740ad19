// Copies of discrete surfaces, and two of them made one.
#include <utility>

#include "fe/adapt/records.hh"
#include "fe/functions/copied_values.hh"
#include "geom2d/core/parts.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

// The superclass copies the functions that it knows. Those of surfaces read nothing else either.
bool copy_function(GEOM2D *from, GEOM2D *to)
{
    auto *function = reinterpret_cast<FE2D *>(from);
    return fe::is_known(function) || fe::copy_function(function, reinterpret_cast<FE2D *>(to));
}

bool copy_arrays(GEOM2D *from, GEOM2D *to)
{
    const int points = from->number_of_points, room = to->max_number_of_points;
    to->flag = from->flag;
    return copy_function(from, to) && copy_vectors(from->normal, to->normal, points, room) &&
           copy_vectors(from->color_vertex, to->color_vertex, points, room) &&
           copy_vectors(from->color_patch, to->color_patch, from->number_of_elements,
                        to->max_number_of_elements);
}

// A list of curves or a chain of lines, or NULL, is copied into the one that is there.
template <class Part> bool softcopy_part(const Part *from, Part *&to)
{
    if (!from && to) send(std::exchange(to, nullptr), "delete");
    if (!from) return true;
    Part *copy = send(from, "softcopy", to);
    if (copy) to = copy;
    return copy;
}

} // namespace

/// Copies the surface with its function, colours, curves and lines into `target`, or for NULL into
/// a new Geom2d that the caller owns. Returns the copy, or NULL.
extern "C" void *geom2d_softcopy(void *target)
{
    ZL_RECEIVER(GEOM2D);
    if (target == self) return self.done();
    if (target && !as_geom2d(target)) return self.fail("geom2d_softcopy: the copy is no Geom2d");
    GEOM2D *copy = target ? as_geom2d(target) : send(Geom2d, "new-instance", "softcopy");
    if (!copy) return self.fail("geom2d_softcopy: can't create new geom2d instance");
    if (send(self, "^softcopy", copy) && copy_arrays(self, copy) &&
        send(self, "softcopy-bnd-curve", copy) && send(self, "softcopy-lines", copy))
        return self.done(copy);
    if (!target) send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Geom2d, "softcopy", geom2d_softcopy, METHOD_UPDATES);

/// Gives `copy` the boundary curves of the receiver, attached to `copy`. Returns it, or NULL.
extern "C" void *geom2d_softcopy_bnd_curve(GEOM2D *copy)
{
    ZL_RECEIVER(GEOM2D);
    if (!copy) return self.fail("geom2d_softcopy_bnd_curve: copy missing");
    const bool copied = softcopy_part(self->bnd_curve, copy->bnd_curve);
    attach_curves(copy);
    return self.done(copied ? copy : nullptr);
}
ZL_METHOD(Geom2d, "softcopy-bnd-curve", geom2d_softcopy_bnd_curve, METHOD_UPDATES);

/// Gives `copy` the parameter lines of the receiver, attached to `copy`. Returns it, or NULL.
extern "C" void *geom2d_softcopy_lines(GEOM2D *copy)
{
    ZL_RECEIVER(GEOM2D);
    if (!copy) return self.fail("geom2d_softcopy_lines: copy missing");
    const bool copied = softcopy_part(self->hor, copy->hor) && softcopy_part(self->ver, copy->ver);
    attach_lines(copy);
    return self.done(copied ? copy : nullptr);
}
ZL_METHOD(Geom2d, "softcopy-lines", geom2d_softcopy_lines, METHOD_UPDATES);

/// Returns a copy of the same class and capacity that shares nothing with the surface, or NULL. The
/// caller owns it.
extern "C" void *geom2d_hardcopy()
{
    ZL_RECEIVER(GEOM2D);
    GEOM2D *copy = send(self->isa, "new-instance", "hardcopy");
    if (!copy) return self.fail("geom2d_hardcopy: can't create new geom2d instance");
    auto hardcopy = [](auto *from, auto *&to) { return !from || (to = send(from, "hardcopy")); };
    const bool copied =
        send(copy, "list-alloc", self->max_number_of_points, self->max_number_of_elements) &&
        send(self, "^softcopy", copy) && copy_arrays(self, copy) &&
        hardcopy(self->bnd_curve, copy->bnd_curve) && hardcopy(self->hor, copy->hor) &&
        hardcopy(self->ver, copy->ver);
    attach_curves(copy);
    attach_lines(copy);
    if (!copied) return self.done(send(copy, "delete"));
    if (curve_count(copy)) send(copy, "assign-bnd-send");
    return self.done(copy);
}
ZL_METHOD(Geom2d, "hardcopy", geom2d_hardcopy, METHOD_UPDATES);

// ---- merging

namespace
{

// An array that only one of the two surfaces has would be incomplete.
void append_vectors(VEC3 *&array, int first, const VEC3 *others, int number)
{
    if (!others) free_vectors(array);
    if (array) memcpy(array + first, others, number * sizeof(VEC3));
}

template <class Line> void move_onto(GEOM2D *geom, Line *line, int first_point)
{
    for (int i = 0; line->vertex && i < line->number_of_points; i++)
        if (line->vertex[i] >= 0) line->vertex[i] += first_point;
    send(line, "set-geom", geom);
}

bool append_curves(GEOM2D *geom, const LIST_OF_INST *curves, int first_point, int first_element)
{
    if (!curves) return true;
    const int first = curve_count(geom);
    LIST_OF_INST *copies = send(curves, "hardcopy");
    if (!copies) return false;
    if (geom->bnd_curve) {
        const bool merged = bool(send(geom->bnd_curve, "merge", copies));
        send(copies, "delete");
        if (!merged) return false;
    } else {
        geom->bnd_curve = copies;
        send(copies, "set-name", curves->name);
    }
    for (int c = first; c < curve_count(geom); c++) {
        BND_CURVE *curve = curve_at(geom, c);
        if (!curve) continue;
        for (int i = 0; curve->neighbour && i < curve->number_of_points - 1; i++)
            if (curve->neighbour[i] >= 0) curve->neighbour[i] += first_element;
        move_onto(geom, curve, first_point);
    }
    return true;
}

bool append_lines(GEOM2D *geom, CHAIN *&chain, const CHAIN *lines, int first_point)
{
    if (!lines) return true;
    CHAIN *copies = send(lines, "hardcopy");
    if (!copies) return false;
    for (CONS *line : lines_of(copies)) move_onto(geom, line, first_point);
    CHAIN **end = &chain;
    while (*end) end = reinterpret_cast<CHAIN **>(&(*end)->next_scene);
    *end = copies;
    return true;
}

} // namespace

// What two surfaces have alike stays; an array that only one has would be incomplete.
extern "C" void *geom2d_follow_merge(TRIANG2D *mesh, int points, int elements)
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-merge", mesh, points, elements)) return self.done(nullptr);
    static const GEOM2D plain = {}; // what another triangulation has of a surface
    const GEOM2D *other = as_geom2d(mesh) ? as_geom2d(mesh) : &plain;
    const int more_points = self->number_of_points - points;
    append_vectors(self->normal, points, other->normal, more_points);
    append_vectors(self->color_vertex, points, other->color_vertex, more_points);
    append_vectors(self->color_patch, elements, other->color_patch,
                   self->number_of_elements - elements);
    if (!append_curves(self, other->bnd_curve, points, elements))
        return self.fail("geom2d_merge: merging boundary curves failed");
    if (!append_lines(self, self->hor, other->hor, points) ||
        !append_lines(self, self->ver, other->ver, points))
        return self.fail("geom2d_merge: hardcopy failed for lines");
    return self.done();
}
ZL_METHOD(Geom2d, "follow-merge", geom2d_follow_merge, 0);

/// Appends copies of the points, triangles, curves and lines of `other`, which stays as it is. The
/// two pieces stay unconnected. Normals and colours are kept when both have them. Returns the
/// receiver, or NULL.
extern "C" void *geom2d_merge(const TRIANG2D *other)
{
    ZL_RECEIVER(GEOM2D);
    if (!other) return self.fail("geom2d_merge: merge instance missing");
    if (!send(self, "^merge", other)) return self.fail("geom2d_merge: superclass merge failed");
    return self.done();
}
ZL_METHOD(Geom2d, "merge", geom2d_merge, changes);
