// Affine maps of polygons and triangulations.
#include "triang/storage/storage.hh"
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

bool transform(TRIANG1D *t, const MATRIX44 m)
{
    if (!t->number_of_points) return true;
    if (!make_room_for(t, m)) return false;
    double *x = t->x, *y = t->y, *z = t->z;
    for (int i = 0; i < t->number_of_points; i++) {
        VEC3 point = {x[i], y[i], z ? z[i] : 0};
        g_matrix44_mult_vec3_1(point, m, point);
        x[i] = point[0];
        y[i] = point[1];
        if (z) z[i] = point[2];
    }
    return true;
}

bool transform(TRIANG2D *mesh, const MATRIX44 m)
{
    return own_arrays(mesh) && transform(points_of(mesh), m);
}

template <class Triang> void *transform_receiver(const MATRIX44 m, const char *refusal)
{
    Self<Triang> self(on_instance);
    if (!self) return self.fail(refusal);
    return self.done_if(!m || transform(self, m));
}

} // namespace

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
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.refuse();
    MATRIX44 m;
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++) m[i][3] = way[i];
    return self.done_if(transform(self, m));
}
ZL_METHOD(Triang2d, "translate", triang2d_translate, changes);

// The last point moves to the first.
extern "C" void *triang1d_close_send()
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.refuse();
    const int last = self->number_of_points - 1;
    if (last < 1) return self.done();
    for (double *array : {self->x, self->y, self->z})
        if (array) array[last] = array[0];
    return self.done();
}
ZL_METHOD(Triang1d, "close-send", triang1d_close_send, changes);
