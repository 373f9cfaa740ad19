// Geom2d, discrete surfaces: their life, their storage, and what they tell about themselves.
#include <cstdio>
#include <string>
#include <utility>

#include <rpc/xdr.h>

#include "fe/functions/copied_values.hh"
#include "geom2d/core/parts.hh"
#include "kernel/objects/info.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

/// A discrete surface with boundary curves, which can be minimised, conjugated and reflected.
ZL_CLASS(Geom2d, Adapt2d, GEOM2D);

#define POINTER_ARRAY(family, TYPE)                                                                \
    TYPE *family##_alloc(long count)                                                               \
    {                                                                                              \
        return reinterpret_cast<TYPE *>(instance_p_alloc(count));                                  \
    }                                                                                              \
    TYPE *family##_free(TYPE *array, long count)                                                   \
    {                                                                                              \
        return reinterpret_cast<TYPE *>(                                                           \
            instance_p_free(reinterpret_cast<INSTANCE **>(array), count));                         \
    }

POINTER_ARRAY(geom2d_p, GEOM2D *)
POINTER_ARRAY(geom2d_pp, GEOM2D **)
POINTER_ARRAY(geom2d_ppp, GEOM2D ***)
POINTER_ARRAY(bnd_curve_p, BND_CURVE *)

namespace
{

template <class Part> void delete_part(Part *&part)
{
    if (part) send(std::exchange(part, nullptr), "delete");
}

void send_to_parts(const GEOM2D *geom, Name message)
{
    for (BND_CURVE *curve : curves_of(geom)) send(curve, message);
    for (CONS *line : lines_of(geom)) send(line, message);
}

// Resizes the arrays that there are.
bool fit_arrays(GEOM2D *geom, int points, int elements)
{
    if (geom->normal && !resize_vectors(geom->normal, points))
        return error("geom2d_list_alloc: can't allocate normal");
    if (geom->color_vertex && !resize_vectors(geom->color_vertex, points))
        return error("geom2d_list_alloc: can't allocate color_vertex");
    if (geom->color_patch && !resize_vectors(geom->color_patch, elements))
        return error("geom2d_list_alloc: can't allocate color_patch");
    return true;
}

} // namespace

// ---- life

void g_geom2d_default_fe(FE2D *self, int element, const double *coord, double *value)
{
    *value = 0;
    for (int k = 0; k < 3 && self->z && self->vertex; k++)
        *value += coord[k] * self->z[self->vertex[element][k]];
}

/// Returns a new surface without points. As a finite-element function it is its height z.
extern "C" void *geom2d_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GEOM2D *geom = send(self, "^new-instance", name);
    if (!geom) return self.fail("Can't create geom2d instance");
    geom->dimension_of_value = geom->polynomial_order = 1;
    geom->f = g_geom2d_default_fe;
    geom->flag = GEOM2D_ACTIVE | GEOM2D_SHOW_SURFACE;
    geom->interpol = g_geom2d_default_interpol;
    return self.done(geom);
}
ZL_METHOD(Geom2d, "new-instance", geom2d_new_instance, 0);

// The references of its own curves and lines do not keep a surface alive.
extern "C" void *geom2d_zero_refs()
{
    ZL_RECEIVER(GEOM2D);
    const int own = int(own_references(self).size());
    if (!own) return self.done(send(self, "^zero-refs"));
    if (self->refcount < own)
        fprintf(stderr, "geom2d_delete: refcount %d too small, %d references\n", self->refcount,
                own);
    return self.done_if(self->refcount == own);
}
ZL_METHOD(Geom2d, "zero-refs", geom2d_zero_refs, METHOD_UPDATES);

extern "C" void *geom2d_free()
{
    ZL_RECEIVER(GEOM2D);
    for (TRIANG2D **reference : own_references(self)) *reference = nullptr;
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Geom2d, "free", geom2d_free, changes);

// ---- room

/// Makes room for so many points and triangles, also in the arrays of normals and colours that the
/// surface has. Returns the receiver, or NULL.
extern "C" void *geom2d_list_alloc(int points, int elements)
{
    ZL_RECEIVER(GEOM2D);
    if (!own_arrays(mesh_of(self))) return self.done(nullptr);
    const char *failure = "geom2d_list_alloc: superclass list-alloc failed";
    const bool resized = fit_arrays(self, std::max(points, self->max_number_of_points),
                                    std::max(elements, self->max_number_of_elements)) &&
                         (send(self, "^list-alloc", points, elements) || error(failure));
    fit_arrays(self, self->max_number_of_points, self->max_number_of_elements);
    return self.done_if(resized);
}
ZL_METHOD(Geom2d, "list-alloc", geom2d_list_alloc, changes);

/// Releases all arrays, the boundary curves and the parameter lines.
extern "C" void *geom2d_list_free()
{
    ZL_RECEIVER(GEOM2D);
    for (VEC3 **array : {&self->normal, &self->color_vertex, &self->color_patch})
        free_vectors(*array);
    delete_part(self->bnd_curve);
    delete_part(self->hor);
    delete_part(self->ver);
    return self.done(send(self, "^list-free"));
}
ZL_METHOD(Geom2d, "list-free", geom2d_list_free, changes);

/// Makes room for so many points with their normals and colours. The surface then shares the arrays
/// of triangles with `source`, unless that is NULL, until either resizes or frees them.
extern "C" void *geom2d_point_list_alloc(int points, TRIANG2D *source)
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "list-alloc", points, self->max_number_of_elements) ||
        !resize_vectors(self->normal, self->max_number_of_points) ||
        !resize_vectors(self->color_vertex, self->max_number_of_points))
        return self.done(nullptr);
    if (!source || source == mesh_of(self)) return self.done();
    borrow_elements(mesh_of(self), source);
    return self.done_if(fit_arrays(self, self->max_number_of_points, self->max_number_of_elements));
}
ZL_METHOD(Geom2d, "point-list-alloc", geom2d_point_list_alloc, changes);

/// Releases the points with their normals and colours, and keeps the triangles.
extern "C" void *geom2d_point_list_free()
{
    ZL_RECEIVER(GEOM2D);
    if (!own_arrays(mesh_of(self))) return self.done(nullptr);
    free_vectors(self->normal);
    free_vectors(self->color_vertex);
    return self.done(send(self, "^point-list-free"));
}
ZL_METHOD(Geom2d, "point-list-free", geom2d_point_list_free, changes);

/// Releases both families of parameter lines.
extern "C" void *geom2d_delete_lines_send()
{
    ZL_RECEIVER(GEOM2D);
    for (auto [chain, name] : {std::pair(&self->hor, "hor"), std::pair(&self->ver, "ver")}) {
        if (*chain && (*chain)->refcount)
            fprintf(stderr, "geom2d_delete_lines_send: %s refcount = %d\n", name,
                    (*chain)->refcount);
        delete_part(*chain);
    }
    return self.done();
}
ZL_METHOD(Geom2d, "delete-lines-send", geom2d_delete_lines_send, changes);

/// Empties the surface, its curves and its lines. They keep their room.
extern "C" void *geom2d_reset()
{
    ZL_RECEIVER(GEOM2D);
    send(self, "^reset");
    send_to_parts(self, "reset");
    return self.done();
}
ZL_METHOD(Geom2d, "reset", geom2d_reset, changes);

/// Gives back the room that the surface, its curves and its lines do not use.
extern "C" void *geom2d_list_shrink_send()
{
    ZL_RECEIVER(GEOM2D);
    send(self, "^list-shrink-send");
    send_to_parts(self, "list-shrink-send");
    return self.done();
}
ZL_METHOD(Geom2d, "list-shrink-send", geom2d_list_shrink_send, changes);

/// Removes unused points and gives back unused room. Instances of subclasses stay as they are.
extern "C" void *geom2d_optimize_mem_send()
{
    ZL_RECEIVER(GEOM2D);
    if (self->isa == Geom2d) {
        if (!send(self, "sort-points-send")) return self.done(nullptr);
        send(self, "list-shrink-send");
    }
    return self.done(send(self, "^optimize-mem-send"));
}
ZL_METHOD(Geom2d, "optimize-mem-send", geom2d_optimize_mem_send, changes);

// ---- object files

/// Writes or reads the surface with its colours, curves and lines. Normals that are not valid are
/// released instead of written.
extern "C" void *geom2d_xdr(XDR *xdrs)
{
    ZL_RECEIVER(GEOM2D);
    if (xdrs->x_op == XDR_FREE) return self.done();
    if (xdrs->x_op == XDR_ENCODE && !(self->flag & GEOM2D_NORMALS_VALID))
        free_vectors(self->normal);
    auto for_points = [&](VEC3 *&array) {
        return code_array(xdrs, array, self->number_of_points, self->max_number_of_points, "VEC3");
    };
    int version = 1, flag = self->flag;
    const bool coded =
        g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) && xdr_int(xdrs, &flag) &&
        for_points(self->normal) && for_points(self->color_vertex) &&
        code_array(xdrs, self->color_patch, self->number_of_elements, self->max_number_of_elements,
                   "VEC3") &&
        g_xdr_instance_of(xdrs, &self->bnd_curve, List_Of_Inst) &&
        g_xdr_instance_of(xdrs, &self->hor, Chain) && g_xdr_instance_of(xdrs, &self->ver, Chain);
    if (coded) self->flag = flag;
    if (self->f == g_geom2d_default_fe) {
        auto *function = reinterpret_cast<FE2D *>(static_cast<GEOM2D *>(self));
        if (xdrs->x_op == XDR_DECODE && fe::has_values_at_points(function))
            fe::read_own_data(function);
        else
            self->dimension_of_value = 1; // whatever the file says
    }
    return self.done_if(coded);
}
ZL_METHOD(Geom2d, "xdr", geom2d_xdr, changes);

// ---- information

namespace
{

void print_rule(int length)
{
    puts(std::string(length, '-').c_str());
}

void print_colors(const char *title, const VEC3 *colors, int number)
{
    if (!colors) {
        printf("\n\nno color %s\n", title);
        return;
    }
    printf("\n\n[ind.]       color %s\n", title);
    print_rule(47);
    for (int i = 0; i < number; i++)
        printf("[%3d]  %10.5f  %10.5f  %10.5f\n", i, colors[i][0], colors[i][1], colors[i][2]);
}

} // namespace

/// Prints the points, the triangles and the colours.
extern "C" void *geom2d_show_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!has_places(points_of<GEOM2D>(self))) return self.done(nullptr);
    printf("\n\nGEOM2D\n#points      = %d\n#maxpoints   = %d\n#elements    = %d\n"
           "#maxelements = %d\nflag         = %d\n",
           self->number_of_points, self->max_number_of_points, self->number_of_elements,
           self->max_number_of_elements, self->flag);
    printf("\n\n[ind.]       x           y           z\n");
    print_rule(47);
    for (int i = 0; i < self->number_of_points; i++) {
        const Vec3 p = point_at<GEOM2D>(self, i);
        if (self->normal && self->flag & GEOM2D_NORMALS_VALID)
            printf("[%3d]  %10.5f  %10.5f  %10.5f * %10.5f  %10.5f  %10.5f\n", i, p[0], p[1], p[2],
                   self->normal[i][0], self->normal[i][1], self->normal[i][2]);
        else
            printf("[%3d]  %10.8f  %10.8f  %10.8f\n", i, p[0], p[1], p[2]);
    }
    printf("\n\n[ind.]  vertex       neighbour\n");
    print_rule(45);
    for (int e = 0; e < self->number_of_elements; e++) {
        constexpr INT3 unknown = {-1, -1, -1};
        const int *v = self->vertex[e], *n = self->neighbour ? self->neighbour[e] : unknown;
        printf("[%3d]  %3d %3d %3d * %3d %3d %3d\n", e, v[0], v[1], v[2], n[0], n[1], n[2]);
    }
    print_colors("patch", self->color_patch, self->number_of_elements);
    print_colors("vertex", self->color_vertex, self->number_of_points);
    return self.done();
}
ZL_METHOD(Geom2d, "show-send", geom2d_show_send, METHOD_UPDATES);

extern "C" void *geom2d_get_info(INSTANCE *list)
{
    Self<GEOM2D> self(on_instance);
    if (!self) return self.fail("no instance to get info for");
    send(self, "^get-info", list);
    InfoLines add(list);
    auto add_state = [&](const char *title, const void *part) {
        add(format("%-12s: %s", title, part ? "ON" : "OFF"));
    };
    add_state("normal", self->normal);
    add_state("patch color", self->color_patch);
    add_state("vertex color", self->color_vertex);
    if (self->bnd_curve)
        add(format("# bnd_curves: %d", self->bnd_curve->number));
    else
        add_state("bnd_curve", nullptr);
    add_state("hor lines", self->hor);
    add_state("ver lines", self->ver);
    return self.done();
}
ZL_METHOD(Geom2d, "get-info", geom2d_get_info, METHOD_UPDATES);

// The right column leads to the curves and to the two families of lines.
extern "C" void *geom2d_follow(void **links, char *marks)
{
    ZL_RECEIVER(GEOM2D);
    send(self, "^follow", links, marks);
    void *parts[] = {curve_count(self) ? self->bnd_curve : nullptr, self->hor, self->ver};
    for (int row = 0; row < 3; row++) {
        if (!parts[row]) continue;
        links[3 * row + 2] = parts[row];
        marks[3 * row + 2] = 'd';
    }
    return self.done();
}
ZL_METHOD(Geom2d, "follow", geom2d_follow, 0);
