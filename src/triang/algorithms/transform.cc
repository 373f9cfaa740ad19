// Affine maps of polygons and triangulations: in place, and into a copy.
#include <cstdio>
#include <numeric>

#include "triang/topology/links.hh"
#include "zolpa/math/matrices.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// A planar object that is moved out of its plane gets a z.
bool make_room_for(TRIANG1D *t, const MATRIX44 m)
{
    if (t->z || !(m[2][0] || m[2][1] || m[2][3])) return true;
    if (!resize_array(t->z, 0, 0, t->max_number_of_points))
        return error("can't allocate z for an object that leaves its plane");
    std::fill_n(t->z, t->number_of_points, 0);
    return true;
}

void map_points(TRIANG1D *t, const MATRIX44 m)
{
    double *x = t->x, *y = t->y, *z = t->z;
    for (int i = 0; i < t->number_of_points; i++) {
        VEC3 point = {x[i], y[i], z ? z[i] : 0};
        g_matrix44_mult_vec3_1(point, m, point);
        x[i] = point[0];
        y[i] = point[1];
        if (z) z[i] = point[2];
    }
}

// All that moves a whole object comes through here.
template <class Triang> bool transform(Triang *t, const MATRIX44 m)
{
    if (!has_places(points_of(t))) return false;
    if constexpr (!std::is_same_v<Triang, TRIANG1D>)
        if (!has_coordinates(t) || !own_arrays(t)) return false;
    if (t->number_of_points) {
        if (!make_room_for(points_of(t), m)) return false;
        map_points(points_of(t), m);
    }
    return bool(send(t, "follow-map", m));
}

template <class Triang> bool translate(Triang *t, const Vec3 &way)
{
    MATRIX44 m;
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++) m[i][3] = way[i];
    return transform(t, m);
}

template <class Triang> void *transform_receiver(const MATRIX44 m, const char *refusal)
{
    Self<Triang> self(on_instance);
    if (!self) return self.fail(refusal);
    return self.done_if(!m || transform<Triang>(self, m));
}

template <class Mesh> void *centre_receiver()
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("center : can't manage classes");
    if (!has_coordinates<Mesh>(self)) return self.done(nullptr);
    const int count = self->number_of_points;
    if (!count) return self.done();
    Vec3 mean;
    for (auto [k, axis] : {std::pair(0, self->x), {1, self->y}, {2, self->z}})
        if (axis) mean[k] = std::accumulate(axis, axis + count, 0.0) / count;
    return self.done_if(translate<Mesh>(self, -mean));
}

// The copy has the room, and keeps its z.
void copy_image(const TRIANG1D *t, const MATRIX44 m, TRIANG1D *copy)
{
    for (int i = 0; i < t->number_of_points; i++) {
        Vec3 point = point_at(t, i);
        if (m) g_matrix44_mult_vec3_1(point, m, point);
        copy->x[i] = point[0];
        copy->y[i] = point[1];
        copy->z[i] = point[2];
    }
    copy->number_of_points = t->number_of_points;
}

} // namespace

/// Transforms all points by the affine map `m`.
extern "C" void *triang1d_matrix_mult(const MATRIX44 m)
{
    return transform_receiver<TRIANG1D>(m, "triang1d_matrix_mult: can 't manage class");
}
ZL_METHOD(Triang1d, "matrix-mult", triang1d_matrix_mult, changes);

/// Transforms all points by the affine map `m`.
extern "C" void *triang2d_matrix_mult(const MATRIX44 m)
{
    return transform_receiver<TRIANG2D>(m, "triang2d_matrix_mult: can 't manage class");
}
ZL_METHOD(Triang2d, "matrix-mult", triang2d_matrix_mult, changes);

/// The same as "matrix-mult".
extern "C" void *triang1d_model(const MATRIX44 m)
{
    return transform_receiver<TRIANG1D>(m, "");
}
ZL_METHOD(Triang1d, "model", triang1d_model, changes);

/// The same as "matrix-mult".
extern "C" void *triang2d_model(const MATRIX44 m)
{
    return transform_receiver<TRIANG2D>(m, "");
}
ZL_METHOD(Triang2d, "model", triang2d_model, changes);

/// Moves all points by the vector `way`.
extern "C" void *triang2d_translate(const VEC3 way)
{
    ZL_RECEIVER(TRIANG2D);
    return self.done_if(translate<TRIANG2D>(self, way));
}
ZL_METHOD(Triang2d, "translate", triang2d_translate, changes);

/// Closes the polygon: the last point moves to the first.
extern "C" void *triang1d_close_send()
{
    ZL_RECEIVER(TRIANG1D);
    const int last = self->number_of_points - 1;
    if (last < 1) return self.done();
    for (double *array : {self->x, self->y, self->z})
        if (array) array[last] = array[0];
    return self.done();
}
ZL_METHOD(Triang1d, "close-send", triang1d_close_send, changes);

/// Moves the mean of the points to the origin.
extern "C" void *triang2d_center()
{
    return centre_receiver<TRIANG2D>();
}
ZL_METHOD(Triang2d, "center", triang2d_center, changes);

/// Moves the mean of the points to the origin.
extern "C" void *triang3d_center()
{
    return centre_receiver<TRIANG3D>();
}
ZL_METHOD(Triang3d, "center", triang3d_center, changes);

/// Returns the image under the affine map `m` as a new polygon that the caller owns, or NULL.
extern "C" void *triang1d_reflect(const MATRIX44 m)
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail("reflect : can't manage classes");
    if (!has_places(self)) return self.done(nullptr);
    TRIANG1D *copy = send(Triang1d, "new-instance", self->name);
    if (copy) send(copy, "list-alloc", self->number_of_points);
    if (copy && copy->max_number_of_points >= self->number_of_points) {
        if (!m) printf("triang1d_harcopy: trfmat == NULL\n");
        copy_image(self, m, copy);
        return self.done(copy);
    }
    if (copy) send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Triang1d, "reflect", triang1d_reflect, METHOD_UPDATES);

/// Returns the image under the affine map `m` as a new triangulation that the caller owns, or NULL.
/// With an `orientation` below 1 its triangles are turned over.
extern "C" void *triang2d_reflect(const MATRIX44 m, int orientation)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("triang2d_reflect : no inst passed");
    if (!is_readable<TRIANG2D>(self)) return self.done(nullptr);
    TRIANG2D *copy =
        new_mesh<TRIANG2D>(Triang2d, "reflect", self->number_of_points, self->number_of_elements);
    if (!copy) return self.done(nullptr);
    copy_elements<TRIANG2D>(self, copy);
    const bool turns = m && orientation < 1;
    printf(turns ? " changing orientation\n" : " same orientation\n");
    for (INT3 *array : {copy->vertex, copy->neighbour})
        for (int e = 0; turns && array && e < copy->number_of_elements; e++)
            std::swap(array[e][1], array[e][2]);
    copy_image(points_of(self), m, points_of(copy));
    return self.done(copy);
}
ZL_METHOD(Triang2d, "reflect", triang2d_reflect, METHOD_UPDATES);
