// Cons, the parameter lines of surfaces: polygonal lines that only name points of a triangulation,
// and so follow it when it moves. A family of them is a Chain.
#include <cstdio>
#include <string>
#include <utility>

#include <rpc/xdr.h>

#include "geom2d/core/parts.hh"
#include "kernel/objects/info.hh"
#include "zolpa/triang/triang_queries.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

/// A parameter line of a surface: a polygonal line that only names points of a triangulation, and
/// so follows it when it moves. A family of lines is a Chain.
ZL_CLASS(Cons, TreeObject, CONS);

namespace
{

// Everything but the triangulation.
bool copy_line(const CONS *from, CONS *to)
{
    if (from == to) return true;
    const int number = from->vertex ? from->number_of_points : 0;
    if (to->max_number_of_points < number && !send(to, "list-alloc", number)) return false;
    std::copy_n(from->vertex, number, to->vertex);
    to->number_of_points = number;
    to->flags = from->flags;
    return true;
}

// For each point of a triangulation, whether a triangle has it.
class UsedPoints
{
public:
    explicit UsedPoints(const TRIANG2D *mesh) : used(mesh->number_of_points)
    {
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int corner : mesh->vertex[e])
                if (exists(corner)) used[corner] = true;
    }
    bool exists(int point) const { return point >= 0 && point < int(used.size()); }
    bool operator()(int point) const { return exists(point) && used[point]; }

private:
    std::vector<bool> used;
};

} // namespace

// ---- life and room

extern "C" void *cons_free()
{
    ZL_RECEIVER(CONS);
    send(self, "set-geom", nullptr);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Cons, "free", cons_free, 0);

/// Attaches the line to a triangulation, or to none for NULL. Takes a reference to it and releases
/// the former one.
extern "C" void *cons_set_geom(TRIANG2D *mesh)
{
    ZL_RECEIVER(CONS);
    set_geom(self->geom, mesh);
    return self.done();
}
ZL_METHOD(Cons, "set-geom", cons_set_geom, changes);

/// Makes room for so many points, unless the line has more. Returns the receiver, or NULL.
extern "C" void *cons_list_alloc(int count)
{
    ZL_RECEIVER(CONS);
    const int number = self->number_of_points, room = self->max_number_of_points;
    if (count > room || (count < room && count >= number)) {
        if (!resize_array(self->vertex, std::min(number, room), room, count))
            return self.fail("cons_list_alloc: vertex allocation failed");
        self->max_number_of_points = count;
    }
    if (self->max_number_of_points < number) error("cons_list_alloc: point > max points");
    return self.done();
}
ZL_METHOD(Cons, "list-alloc", cons_list_alloc, changes);

/// Releases the array of points.
extern "C" void *cons_list_free()
{
    ZL_RECEIVER(CONS);
    free_array(self->vertex, self->max_number_of_points);
    self->number_of_points = self->max_number_of_points = 0;
    return self.done();
}
ZL_METHOD(Cons, "list-free", cons_list_free, changes);

/// Gives back the room that is not in use.
extern "C" void *cons_list_shrink_send()
{
    ZL_RECEIVER(CONS);
    return self.done(send(self, "list-alloc", self->number_of_points));
}
ZL_METHOD(Cons, "list-shrink-send", cons_list_shrink_send, changes);

/// Like "list-shrink-send", but instances of subclasses stay as they are.
extern "C" void *cons_optimize_mem_send()
{
    ZL_RECEIVER(CONS);
    if (self->isa == Cons) send(self, "list-shrink-send");
    return self.done();
}
ZL_METHOD(Cons, "optimize-mem-send", cons_optimize_mem_send, changes);

/// Empties the line and keeps its room.
extern "C" void *cons_reset()
{
    ZL_RECEIVER(CONS);
    self->number_of_points = 0;
    return self.done();
}
ZL_METHOD(Cons, "reset", cons_reset, changes);

CONS *g_cons_check(CONS *line, void *geom, int n)
{
    if (!line || !geom || n < 0) return nullptr;
    send(line, "set-geom", geom);
    if (n != line->max_number_of_points) {
        line->number_of_points = 0;
        if (!send(line, "list-alloc", n)) return nullptr;
    }
    line->number_of_points = n;
    return line;
}

// ---- copies

/// Copies the line into `target`, or for NULL into a new one that the caller owns. The copy is
/// attached to the same triangulation. Returns it, or NULL.
extern "C" void *cons_softcopy(CONS *target)
{
    ZL_RECEIVER(CONS);
    if (target && !g_has_superclass(target, Cons))
        return self.fail("cons_softcopy: the copy is no Cons");
    CONS *copy = target ? target : send(Cons, "new-instance", self->name);
    if (copy && copy_line(self, copy)) return self.done(send(copy, "set-geom", self->geom));
    if (copy && !target) send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Cons, "softcopy", cons_softcopy, METHOD_UPDATES);

/// Returns a copy with the same capacity, or NULL. The caller owns it.
extern "C" void *cons_hardcopy()
{
    ZL_RECEIVER(CONS);
    CONS *copy = send(Cons, "new-instance", "hardcopy");
    if (!copy) return self.done(nullptr);
    if (!send(copy, "list-alloc", self->max_number_of_points) || !send(self, "softcopy", copy))
        return self.done(send(copy, "delete"));
    return self.done(copy);
}
ZL_METHOD(Cons, "hardcopy", cons_hardcopy, METHOD_UPDATES);

/// Returns a plain copy: whoever reflects the triangulation attaches it to the image.
extern "C" void *cons_reflect(const MATRIX44, int /* orientation */)
{
    ZL_RECEIVER(CONS);
    CONS *copy = send(self, "hardcopy");
    return copy ? self.done(copy) : self.fail("cons_reflect: can't create new cons instance");
}
ZL_METHOD(Cons, "reflect", cons_reflect, METHOD_UPDATES);

static void *take_first(const CONS *first)
{
    ZL_RECEIVER(CONS);
    if (!first) return self.fail("cons_interpol: no line to interpolate");
    if (!copy_line(first, self)) return self.done(nullptr);
    return self.done(send(self, "set-geom", nullptr));
}

/// Makes the receiver a copy of `a` that is attached to no triangulation: indices can't be mixed.
extern "C" void *cons_interpol(const CONS *a, const CONS *, double)
{
    return take_first(a);
}
ZL_METHOD(Cons, "interpol", cons_interpol, changes);

/// The same as "interpol".
extern "C" void *cons_interpol_fac(const CONS *a, const CONS *, double, double)
{
    return take_first(a);
}
ZL_METHOD(Cons, "interpol-fac", cons_interpol_fac, changes);

/// Appends a line of the same triangulation that begins with the receiver's last point. Returns the
/// receiver, or NULL.
extern "C" void *cons_merge(const CONS *other)
{
    ZL_RECEIVER(CONS);
    if (!g_has_superclass(other, Cons)) return self.fail("cons_merge: merge instance missing");
    const int number = self->number_of_points, added = other->number_of_points - 1;
    if (added < 1) return self.fail("cons_merge: merge instance must have at least two points");
    if (other->geom != self->geom) return self.fail("cons_merge: geom pointers are different");
    if (!number || self->vertex[number - 1] != other->vertex[0])
        return self.fail("cons_merge: start/end point don't match");
    if (self->max_number_of_points < number + added && !send(self, "list-alloc", number + added))
        return self.fail("cons_merge: can't alloc memory for merge");
    std::copy_n(other->vertex + 1, added, self->vertex + number);
    self->number_of_points += added;
    return self.done();
}
ZL_METHOD(Cons, "merge", cons_merge, changes);

/// Writes the coordinates of the line into `target`, or for NULL into a new Triang1d that the
/// caller owns. Returns that polygon, or NULL for a line without a triangulation.
extern "C" void *cons_get_triang(TRIANG1D *target)
{
    ZL_RECEIVER(CONS);
    if (!self->geom || !has_sound_vertices<CONS>(self)) return self.done(nullptr);
    const int number = self->number_of_points;
    TRIANG1D *polygon = target ? target : send(Triang1d, "new-instance", "");
    if (!polygon) return self.done(nullptr);
    if (polygon->max_number_of_points < number || is_planar(polygon)) {
        send(polygon, "list-free");
        send(polygon, "list-alloc", number);
    }
    if (polygon->max_number_of_points < number) {
        if (!target) send(polygon, "delete");
        return self.done(nullptr);
    }
    polygon->number_of_points = number;
    for (int i = 0; i < number; i++) put_point(polygon, i, point_at(self->geom, self->vertex[i]));
    return self.done(polygon);
}
ZL_METHOD(Cons, "get-triang", cons_get_triang, METHOD_UPDATES);

extern "C" void *cons_zero_refs()
{
    ZL_RECEIVER(CONS);
    if (end_with_surface<CONS>(self)) return self.done(nullptr);
    return self.done(send(self, "^zero-refs"));
}
ZL_METHOD(Cons, "zero-refs", cons_zero_refs, METHOD_UPDATES);

/// Writes or reads the line with its triangulation.
extern "C" void *cons_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CONS);
    if (xdrs->x_op == XDR_FREE) return self.done();
    if (xdrs->x_op == XDR_DECODE) set_geom(self->geom, nullptr); // others may lie on it, too
    int version = 1, number = self->number_of_points, room = self->max_number_of_points;
    if (!g_xdr_version(xdrs, &version) || !g_xdr_instance_of(xdrs, &self->geom, Triang2d) ||
        !xdr_int(xdrs, &number) || !xdr_int(xdrs, &room))
        return self.done(nullptr);
    if (number < 0 || number > room) return self.fail("cons_xdr: impossible number of points");
    if (room != self->max_number_of_points) send(self, "list-free");
    const bool coded = code_array(xdrs, self->vertex, number, room, "int");
    self->max_number_of_points = self->vertex ? room : 0;
    self->number_of_points = self->vertex ? number : 0;
    return self.done_if(coded && self->number_of_points == number && xdr_int(xdrs, &self->flags));
}
ZL_METHOD(Cons, "xdr", cons_xdr, changes);

// ---- after a surface was sewn together

/// Returns the receiver when a triangle has one of its points, otherwise NULL.
extern "C" void *cons_verify_use()
{
    ZL_RECEIVER(CONS);
    if (!self->geom) return self.fail("cons_verify_use: no geom?");
    const UsedPoints used(self->geom);
    return self.done_if(
        std::any_of(self->vertex, self->vertex + self->number_of_points, std::cref(used)));
}
ZL_METHOD(Cons, "verify-use", cons_verify_use, METHOD_UPDATES);

/// Replaces an end that no triangle has by the nearest other point. Returns the receiver, or NULL.
extern "C" void *cons_close_send()
{
    ZL_RECEIVER(CONS);
    if (!self->geom) return self.done(nullptr);
    const UsedPoints used(self->geom);
    const int last = self->number_of_points - 1;
    for (int i = 0; i <= last; i += std::max(last, 1)) {
        int &end = self->vertex[i];
        if (used(end)) continue;
        const int nearest = used.exists(end)
                                ? g_triang2d_get_cls_not(self->geom, point_at(self->geom, end), end)
                                : -1;
        if (nearest < 0) {
            printf("cons_close_send: no closest point found\n");
            return self.done(nullptr);
        }
        end = nearest;
    }
    return self.done();
}
ZL_METHOD(Cons, "close-send", cons_close_send, changes);

// ---- showing

/// Widens the given box so that it holds the line.
extern "C" void *cons_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                  double *z_min, double *z_max)
{
    ZL_RECEIVER(CONS);
    if (!self->geom) return self.fail("cons_get_bnd_box: no geom?");
    if (!has_sound_vertices<CONS>(self)) return self.done(nullptr);
    double *low[] = {x_min, y_min, z_min}, *high[] = {x_max, y_max, z_max};
    for (int i = 0; i < self->number_of_points; i++) {
        const Vec3 p = point_at(self->geom, self->vertex[i]);
        for (int k = 0; k < 3; k++) {
            *low[k] = std::min(*low[k], p[k]);
            *high[k] = std::max(*high[k], p[k]);
        }
    }
    return self.done();
}
ZL_METHOD(Cons, "get-bnd-box", cons_get_bnd_box, METHOD_UPDATES);

extern "C" void *cons_get_info(INSTANCE *list)
{
    ZL_RECEIVER(CONS);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("num of points    : %d", self->number_of_points));
    add(format("max num of points: %d", self->max_number_of_points));
    return self.done();
}
ZL_METHOD(Cons, "get-info", cons_get_info, METHOD_UPDATES);

/// Prints the points of the line.
extern "C" void *cons_show_send()
{
    ZL_RECEIVER(CONS);
    printf("\n\nCONS\ncons is %sactive\n#points = %d\n#maxpoints = %d\n"
           "               cons->geom->x[cons->vertex[..]]\n"
           "[no.] vertex      x         y        z\n%s\n",
           self->flags & 1 ? "" : "not ", self->number_of_points, self->max_number_of_points,
           std::string(58, '-').c_str());
    const bool attached = lies_on<CONS>(self, self->geom);
    for (int i = 0; i < self->number_of_points; i++) {
        printf("[%3d]  %3d", i, self->vertex[i]);
        if (attached) {
            const Vec3 p = point_at(self->geom, self->vertex[i]);
            printf("  *  %8.2f  %8.2f  %8.2f", p[0], p[1], p[2]);
        }
        printf("\n");
    }
    return self.done();
}
ZL_METHOD(Cons, "show-send", cons_show_send, METHOD_UPDATES);

int vec3_assign_index_node(VEC3 out, void *data, int i)
{
    const auto *line = static_cast<CONS *>(data);
    if (!line) return error("cons_display: instance missing");
    if (!line->geom) return error("cons_display: geom missing");
    if (i < 0 || i >= line->number_of_points || line->vertex[i] < 0 ||
        line->vertex[i] >= line->geom->number_of_points)
        return error("cons_display: index out of range");
    if (!has_places(points_of(line->geom))) return 0;
    point_at(line->geom, line->vertex[i]).copy_to(out);
    return 1;
}

/// Draws the line as a tube. Two rulers set the radius and the number of sides.
extern "C" void *cons_display()
{
    ZL_RECEIVER(CONS);
    static Tube tube;
    show_panel(cons_display, [] { return tube.rulers("cons"); });
    tube.draw(self, self->number_of_points, vec3_assign_index_node);
    return self.done();
}
ZL_METHOD(Cons, "display", cons_display, METHOD_UPDATES);

// ---- families of lines

/// Attaches all lines of the chain to a triangulation.
extern "C" void *chain_set_cons_geom(TRIANG2D *mesh)
{
    ZL_RECEIVER(CHAIN);
    for (CONS *line : lines_of(self)) send(line, "set-geom", mesh);
    return self.done();
}
ZL_METHOD(Chain, "set-cons-geom", chain_set_cons_geom, changes);

/// Deletes the links whose line no triangle touches any more, and sends "close-send" to the other
/// lines. Returns the first link that is left, or NULL: it takes the place of the receiver.
extern "C" void *chain_cons_close()
{
    ZL_RECEIVER(SCENE);
    SCENE *first = self;
    for (SCENE **place = &first; SCENE *link = *place;) {
        const bool is_line = link->object && link->object->isa == Cons;
        if (is_line && !send(link->object, "verify-use")) {
            *place = std::exchange(link->next_scene, nullptr);
            send(link, "delete");
            continue;
        }
        if (is_line) send(link->object, "close-send");
        place = &link->next_scene;
    }
    return self.done(first);
}
ZL_METHOD(Chain, "cons-close", chain_cons_close, changes);

/// Replaces the parameter lines in this chain of scenes by polygons with their coordinates.
extern "C" void *scene_get_triang_send()
{
    ZL_RECEIVER(SCENE);
    for (SCENE *link = self; link; link = link->next_scene) {
        if (!g_has_superclass(link->object, Cons)) continue;
        if (INSTANCE *polygon = send(link->object, "get-triang", nullptr))
            send(std::exchange(link->object, polygon), "delete");
    }
    return self.done();
}
ZL_METHOD(Scene, "get-triang-send", scene_get_triang_send, changes);
