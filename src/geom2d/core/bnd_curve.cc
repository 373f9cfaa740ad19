// Bnd_Curve, the boundary curves of discrete surfaces: their storage, copies, files and displays.
#include <cstdio>
#include <map>

#include <rpc/xdr.h>

#include "geom2d/core/parts.hh"
#include "kernel/objects/exported.hh"
#include "zolpa/math/matrices.h"
#include "zolpa/triang/triang_queries.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

/// A boundary curve of a discrete surface.
ZL_CLASS(Bnd_Curve, Triang1d, BND_CURVE);

namespace
{

// An index array of `room` entries with the first ones of the old one, and -1 behind them.
int *resized_indices(const int *old, int number, int room)
{
    int *indices = nullptr;
    if (!room || !resize_array(indices, 0, 0, room)) return nullptr;
    std::fill_n(indices, room, -1);
    if (old) std::copy_n(old, number, indices);
    return indices;
}

// The curve has the room.
bool copy_indices(const BND_CURVE *from, BND_CURVE *to)
{
    const int number = from->number_of_points;
    if (!number) return true;
    if (!to->vertex && !send(to, "list-alloc", to->max_number_of_points)) return false;
    if (from->vertex) std::copy_n(from->vertex, number, to->vertex);
    if (from->neighbour) std::copy_n(from->neighbour, number - 1, to->neighbour);
    return true;
}

bool copy_restriction(const BND_CURVE *from, BND_CURVE *to)
{
    return set_restriction(to, from->restriction, from->restriction_data, from->restriction_size);
}

} // namespace

// ---- life and room

/// Returns a new curve, which is inactive and has no restriction.
extern "C" void *bnd_curve_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    BND_CURVE *curve = send(self, "^new-instance", name);
    if (!curve) return self.fail("Can't create bnd_curve instance");
    curve->restriction = BND_NONE;
    return self.done(curve);
}
ZL_METHOD(Bnd_Curve, "new-instance", bnd_curve_new_instance, 0);

extern "C" void *bnd_curve_free()
{
    ZL_RECEIVER(BND_CURVE);
    send(self, "delete-restrict");
    send(self, "set-geom", nullptr);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Bnd_Curve, "free", bnd_curve_free, 0);

/// Makes room for so many points with their indices, and makes the curve active, or inactive for 0.
/// Returns the receiver, or NULL.
extern "C" void *bnd_curve_list_alloc(int count)
{
    ZL_RECEIVER(BND_CURVE);
    const int number = self->number_of_points, old_room = self->max_number_of_points;
    const int room = count < number ? old_room : count;
    if (room != old_room || !self->vertex || !self->neighbour) {
        int *vertex = resized_indices(self->vertex, number, room);
        int *neighbour = resized_indices(self->neighbour, number, room);
        const char *problem = nullptr;
        if (room && !(vertex && neighbour))
            problem = "bnd_curve_list_alloc: vertex/neighbour allocation failed";
        else if (!send(self, "^list-alloc", room) || self->max_number_of_points != room)
            problem = "bnd_curve_list_alloc: superclass allocation failed";
        if (!problem) {
            std::swap(self->vertex, vertex);
            std::swap(self->neighbour, neighbour);
        }
        free_array(vertex, problem ? room : old_room);
        free_array(neighbour, problem ? room : old_room);
        if (problem) return self.fail(problem);
    }
    self->flags = count > 0 ? self->flags | BND_ACTIVE : self->flags & ~BND_ACTIVE;
    return self.done();
}
ZL_METHOD(Bnd_Curve, "list-alloc", bnd_curve_list_alloc, changes);

/// Releases the points and their indices. The curve becomes inactive.
extern "C" void *bnd_curve_list_free()
{
    ZL_RECEIVER(BND_CURVE);
    free_array(self->vertex, self->max_number_of_points);
    free_array(self->neighbour, self->max_number_of_points);
    self->flags &= ~BND_ACTIVE;
    return self.done(send(self, "^list-free"));
}
ZL_METHOD(Bnd_Curve, "list-free", bnd_curve_list_free, changes);

/// Gives back the room that is not in use. An inactive curve stays inactive.
extern "C" void *bnd_curve_list_shrink_send()
{
    ZL_RECEIVER(BND_CURVE);
    const int flags = self->flags;
    send(self, "^list-shrink-send");
    self->flags = flags;
    return self.done();
}
ZL_METHOD(Bnd_Curve, "list-shrink-send", bnd_curve_list_shrink_send, changes);

/// Like "list-shrink-send", but instances of subclasses stay as they are.
extern "C" void *bnd_curve_optimize_mem_send()
{
    ZL_RECEIVER(BND_CURVE);
    if (self->isa == Bnd_Curve) send(self, "list-shrink-send");
    return self.done();
}
ZL_METHOD(Bnd_Curve, "optimize-mem-send", bnd_curve_optimize_mem_send, changes);

// ---- the triangulation

/// Attaches the curve to a triangulation, or to none for NULL. Takes a reference to it and releases
/// the former one.
extern "C" void *bnd_curve_set_geom(TRIANG2D *mesh)
{
    ZL_RECEIVER(BND_CURVE);
    set_geom(self->geom, mesh);
    return self.done();
}
ZL_METHOD(Bnd_Curve, "set-geom", bnd_curve_set_geom, changes);

/// Copies the coordinates of the triangulation into the curve. Returns the receiver, or NULL.
extern "C" void *bnd_curve_assign_curve_send()
{
    ZL_RECEIVER(BND_CURVE);
    BND_CURVE *curve = self;
    if (!curve->geom || !has_sound_vertices(curve) || !has_places(points_of(curve)))
        return self.done(nullptr);
    for (int i = 0; i < curve->number_of_points; i++)
        put_point(curve, i, point_at(curve->geom, curve->vertex[i]));
    return self.done();
}
ZL_METHOD(Bnd_Curve, "assign-curve-send", bnd_curve_assign_curve_send, changes);

/// Finds for each segment the triangle at the boundary that has it as an edge. Returns the
/// receiver, or NULL.
extern "C" void *bnd_curve_make_neighbour_send()
{
    ZL_RECEIVER(BND_CURVE);
    const TRIANG2D *mesh = self->geom;
    if (!mesh) return self.fail("bnd_curve_make_neighbour_send: no geometry found");
    const int segments = self->vertex && self->neighbour ? self->number_of_points - 1 : 0;
    std::map<std::pair<int, int>, int> triangle_at;
    for (int i = 0; i < segments; i++)
        triangle_at[std::minmax(self->vertex[i], self->vertex[i + 1])] = -1;
    for (int e = mesh->number_of_elements - 1; e >= 0; e--) { // the first one stays
        if (mesh->neighbour && *std::min_element(mesh->neighbour[e], mesh->neighbour[e] + 3) >= 0)
            continue;
        for (int k = 0; k < 3; k++) {
            auto edge =
                triangle_at.find(std::minmax(mesh->vertex[e][k], mesh->vertex[e][(k + 1) % 3]));
            if (edge != triangle_at.end()) edge->second = e;
        }
    }
    for (int i = 0; i < segments; i++) {
        self->neighbour[i] = triangle_at[std::minmax(self->vertex[i], self->vertex[i + 1])];
        if (self->neighbour[i] < 0)
            fprintf(stderr,
                    "bnd_curve_make_neighbour_send: no triangle found for index %d, vertex %d\n", i,
                    self->vertex[i]);
    }
    return self.done();
}
ZL_METHOD(Bnd_Curve, "make-neighbour-send", bnd_curve_make_neighbour_send, changes);

// ---- copies

/// Copies the curve with its restriction into `target`, or for NULL into a new curve that the
/// caller owns. The copy is attached to the same triangulation. Returns it, or NULL.
extern "C" void *bnd_curve_softcopy(BND_CURVE *target)
{
    ZL_RECEIVER(BND_CURVE);
    if (target == self) return self.done();
    if (target && !g_has_superclass(target, Bnd_Curve))
        return self.done(send(self, "^softcopy", target));
    BND_CURVE *copy = target ? target : send(Bnd_Curve, "new-instance", self->name);
    if (!copy) return self.done(nullptr);
    if (!send(self, "^softcopy", copy) || !copy_indices(self, copy) ||
        !copy_restriction(self, copy))
        return self.done(target ? nullptr : static_cast<void *>(send(copy, "delete")));
    copy->flags = self->flags;
    send(copy, "set-geom", self->geom);
    return self.done(copy);
}
ZL_METHOD(Bnd_Curve, "softcopy", bnd_curve_softcopy, METHOD_UPDATES);

/// Returns a copy with the same capacity, or NULL. The caller owns it.
extern "C" void *bnd_curve_hardcopy()
{
    ZL_RECEIVER(BND_CURVE);
    BND_CURVE *copy = send(Bnd_Curve, "new-instance", "hardcopy");
    if (!copy) return self.done(nullptr);
    if (!send(copy, "list-alloc", self->max_number_of_points) || !send(self, "softcopy", copy))
        return self.done(send(copy, "delete"));
    return self.done(copy);
}
ZL_METHOD(Bnd_Curve, "hardcopy", bnd_curve_hardcopy, METHOD_UPDATES);

/// Returns a copy under the motion `m`, which may be NULL. The caller owns it.
extern "C" void *bnd_curve_reflect(const MATRIX44 m, int /* orientation */)
{
    ZL_RECEIVER(BND_CURVE);
    BND_CURVE *image = send(self, "softcopy", nullptr);
    if (!image) return self.fail("bnd_curve_reflect: can't create reflect instance");
    send(image, "matrix-mult", m);
    return self.done(image);
}
ZL_METHOD(Bnd_Curve, "reflect", bnd_curve_reflect, METHOD_UPDATES);

/// Appends a curve of the same triangulation that begins where the receiver ends. Returns the
/// receiver, or NULL.
extern "C" void *bnd_curve_merge(const BND_CURVE *other)
{
    ZL_RECEIVER(BND_CURVE);
    if (!other) return self.fail("bnd_curve_merge: merge instance missing");
    if (!g_has_superclass(other, Bnd_Curve) || other->geom != self->geom)
        return self.fail("bnd_curve_merge: geom pointers are different");
    const int number = self->number_of_points, added = other->number_of_points - 1;
    if (!send(self, "^merge", other)) return self.fail("bnd_curve_merge: superclass merge failed");
    if (!number) return self.done(); // it has become a copy
    if (self->vertex && other->vertex) std::copy_n(other->vertex + 1, added, self->vertex + number);
    if (self->neighbour && other->neighbour)
        std::copy_n(other->neighbour, added, self->neighbour + number - 1);
    return self.done();
}
ZL_METHOD(Bnd_Curve, "merge", bnd_curve_merge, changes);

// ---- between two curves: the points are mixed, everything else is that of the first

namespace
{

template <class... Factors>
void *interpolate(Name superclass, const BND_CURVE *a, const BND_CURVE *b, Factors... factors)
{
    ZL_RECEIVER(BND_CURVE);
    if (!a) return self.fail("bnd_curve_interpol: no curve to interpolate");
    const int flags = a->flags;
    if (is_active(a)) {
        if (!send(self, superclass, a, b, factors...)) return self.done(nullptr);
        if (a != self && ((a->geom && !copy_indices(a, self)) || !copy_restriction(a, self)))
            return self.fail("bnd_curve_interpol: can't alloc memory");
        send(self, "set-geom", nullptr);
    }
    self->flags = flags;
    return self.done();
}

} // namespace

/// Makes the receiver the state between `a` (factor 0) and `b` (factor 1). It is attached to no
/// triangulation afterwards. Of an inactive curve only the flags are taken.
extern "C" void *bnd_curve_interpol(const BND_CURVE *a, const BND_CURVE *b, double factor)
{
    return interpolate("^interpol", a, b, factor);
}
ZL_METHOD(Bnd_Curve, "interpol", bnd_curve_interpol, changes);

/// Like "interpol", with a weight of its own for each curve.
extern "C" void *bnd_curve_interpol_fac(const BND_CURVE *a, const BND_CURVE *b, double first,
                                        double second)
{
    return interpolate("^interpol-fac", a, b, first, second);
}
ZL_METHOD(Bnd_Curve, "interpol-fac", bnd_curve_interpol_fac, changes);

extern "C" void *bnd_curve_zero_refs()
{
    ZL_RECEIVER(BND_CURVE);
    if (end_with_surface<BND_CURVE>(self)) return self.done(nullptr);
    return self.done(send(self, "^zero-refs"));
}
ZL_METHOD(Bnd_Curve, "zero-refs", bnd_curve_zero_refs, METHOD_UPDATES);

// ---- object files

namespace
{

bool code_restriction(XDR *xdrs, BND_CURVE *curve)
{
    if (xdrs->x_op == XDR_DECODE) set_restriction(curve, BND_NONE);
    int size = curve->restriction_size;
    if (!xdr_int(xdrs, &curve->restriction)) return false;
    if (curve->restriction < 0) return true;
    if (!xdr_int(xdrs, &size)) return false;
    if (size < 0) return error("bnd_curve_xdr: can't allocate memory for restriction");
    if (size && !code_array(xdrs, curve->restriction_data, size, size, "double")) return false;
    curve->restriction_size = curve->restriction_data ? size : 0;
    return true;
}

// The first version kept the restriction in the flags.
void convert_old_flags(BND_CURVE *curve)
{
    constexpr int straight = 16, planar = 32;
    if (curve->flags & straight) set_restriction(curve, BND_STRAIGHT);
    if (curve->flags & planar) {
        set_restriction(curve, BND_NONE);
        error("bnd_curve_xdr: plane restriction not restored");
    }
    curve->flags &= BND_ACTIVE;
}

} // namespace

/// Writes or reads the curve with its triangulation and its restriction.
extern "C" void *bnd_curve_xdr(XDR *xdrs)
{
    ZL_RECEIVER(BND_CURVE);
    if (xdrs->x_op == XDR_FREE) return self.done();
    if (xdrs->x_op == XDR_DECODE) set_geom(self->geom, nullptr); // others may lie on it, too
    auto code_indices = [&](int *&array) {
        return code_array(xdrs, array, self->number_of_points, self->max_number_of_points, "int");
    };
    int version = 2;
    const bool coded =
        g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
        xdr_int(xdrs, &self->flags) && g_xdr_instance_of(xdrs, &self->geom, Triang2d) &&
        code_indices(self->vertex) && code_indices(self->neighbour) && code_restriction(xdrs, self);
    if (coded && version <= 1) convert_old_flags(self);
    // A file may have one of the two arrays alone.
    if (xdrs->x_op == XDR_DECODE && !self->vertex != !self->neighbour) {
        const int flags = self->flags;
        send(self, "list-alloc", self->max_number_of_points);
        self->flags = flags;
    }
    return self.done_if(coded);
}
ZL_METHOD(Bnd_Curve, "xdr", bnd_curve_xdr, changes);

// ---- showing

/// Prints the points of an active curve beside those of its triangulation, and its restriction.
extern "C" void *bnd_curve_show_send()
{
    ZL_RECEIVER(BND_CURVE);
    const BND_CURVE *curve = self;
    if (!has_places(points_of(curve))) return self.done(nullptr);
    printf("\n\nBnd_Curve \"%s\" (%sactive)\n", curve->name, is_active(curve) ? "" : "not ");
    if (!is_active(curve)) return self.done();
    printf("#points (max#) = %d (%d)\n"
           "[ no]  ver  nei | bnd->x    bnd->y    bnd->z    | geom->x   geom->y   geom->z\n"
           "----------------+-------------------------------+------------------------------\n",
           curve->number_of_points, curve->max_number_of_points);
    const bool attached = lies_on(curve, curve->geom);
    for (int i = 0; i < curve->number_of_points; i++) {
        printf("[%3d] %4d ", i, curve->vertex ? curve->vertex[i] : -1);
        if (curve->neighbour && i < curve->number_of_points - 1)
            printf("%4d ", curve->neighbour[i]);
        else
            printf("     ");
        const Vec3 own = point_at(curve, i);
        printf("| %9.6f %9.6f %9.6f|", own[0], own[1], own[2]);
        if (attached) {
            const Vec3 p = point_at(curve->geom, curve->vertex[i]);
            printf(" %9.6f %9.6f %9.6f", p[0], p[1], p[2]);
        }
        printf("\n");
    }
    printf("restriction %d\n", curve->restriction);
    if (curve->restriction_size)
        printf("restriction data size  : %ld\n", curve->restriction_size * long(sizeof(double)));
    if (curve->restriction_data)
        printf("restriction data at    : %p\n", static_cast<void *>(curve->restriction_data));
    return self.done();
}
ZL_METHOD(Bnd_Curve, "show-send", bnd_curve_show_send, METHOD_UPDATES);

/// Draws an active curve as a tube. Two rulers set the radius and the number of sides.
extern "C" void *bnd_curve_display()
{
    ZL_RECEIVER(BND_CURVE);
    if (!is_active(self)) return self.done();
    if (!has_places(points_of<BND_CURVE>(self))) return self.done(nullptr);
    static Tube tube;
    show_panel(bnd_curve_display, [] { return tube.rulers("bnd"); });
    tube.draw(self, self->number_of_points, g_vec3_assign_triang_node);
    return self.done();
}
ZL_METHOD(Bnd_Curve, "display", bnd_curve_display, METHOD_UPDATES);

void *bnd_curve_offset_disp()
try {
    ZL_RECEIVER(BND_CURVE);
    if (!is_active(self)) return self.done();
    static Tube tube;
    static double offset = 0;
    show_panel(bnd_curve_offset_disp, [] {
        Panel panel = tube.rulers("obnd");
        panel.push_back(new_item(Ruler, I_Name, "obnd offset", I_Var, &offset, dfDouble, I_MinMax,
                                 0.0, 1.0, I_Scale, 1.0, I_Offset, 0.0, I_End));
        return panel;
    });
    GEOM2D *geom = as_geom2d(self->geom);
    if (!geom || !self->number_of_points) return self.done();
    if (!has_sound_vertices<BND_CURVE>(self) || !update_normals(geom)) return self.done(nullptr);
    tube.draw(self, self->number_of_points, [](VEC3 out, void *data, int i) {
        const auto *curve = static_cast<BND_CURVE *>(data);
        const Vec3 normal = reinterpret_cast<GEOM2D *>(curve->geom)->normal[curve->vertex[i]];
        (point_at(curve, i) + offset * normal).copy_to(out);
        return 1;
    });
    return self.done();
} catch (...) {
    return without_memory(__func__);
}
