// The values of finite-element functions: their dimension, their range, and the linear function of
// values at the points.
#include <cmath>
#include <vector>

#include "fe/functions/copied_values.hh"
#include "triang/storage/storage.hh"
#include "zolpa/fe/functions.h"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// A point for which the block is too short counts as 0: meshes may grow without their data.
template <class Fe> void linear(const Fe *self, int element, const double *coord, double *values)
{
    const long dimension = std::max(self->dimension_of_value, 0);
    const long stored = self->data ? self->size_of_data / long(sizeof(double)) : 0;
    std::fill_n(values, dimension, 0);
    for (int k = 0; k < corner_count<Fe>; k++) {
        const long first = self->vertex[element][k] * dimension;
        if (first < 0 || first + dimension > stored) continue;
        const double *at_corner = static_cast<const double *>(self->data) + first;
        for (long i = 0; i < dimension; i++) values[i] += coord[k] * at_corner[i];
    }
}

template <class Fe> void widen_range(Fe *function, double *min, double *max)
{
    constexpr int corners = corner_count<Fe>;
    std::vector<double> values(function->dimension_of_value);
    const bool constant = function->polynomial_order == 0;
    for (int e = 0; e < function->number_of_elements; e++)
        for (int k = 0; k < (constant ? 1 : corners); k++) {
            double coord[corners];
            for (int i = 0; i < corners; i++) coord[i] = constant ? 1.0 / corners : i == k;
            function->f(function, e, coord, values.data());
            double value = values[0];
            if (values.size() > 1) {
                double square = 0;
                for (double component : values) square += component * component;
                value = std::sqrt(square);
            }
            if (value < *min) *min = value;
            if (value > *max) *max = value;
        }
}

template <class Fe> void *get_min_max(double *min, double *max)
{
    ZL_RECEIVER(Fe);
    if (!self->f)
        g_errorbox("No function pointer\nto evaluate", __FILE__, __LINE__, "self->f");
    else if (self->dimension_of_value < 1)
        g_errorbox("illegal dimension_of_value", __FILE__, __LINE__,
                   "self->dimension_of_value >= 1");
    check_loan(self);
    if (!self->f || self->dimension_of_value < 1 || !has_sound_corners<Fe>(self))
        return self.done(nullptr);
    widen_range<Fe>(self, min, max);
    return self.done();
}

template <class Fe> void *set_dimension(int dimension, const char *refusal)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail(refusal);
    self->dimension_of_value = dimension;
    return self.done();
}

template <class Fe> void *get_dimension(int *dimension)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail("get-dim-of-value: ...\a");
    if (dimension) *dimension = self->dimension_of_value;
    return self.done();
}

template <class Fe> void *mix_point(int point, const triang::Share *shares, int count)
{
    ZL_RECEIVER(Fe);
    fe::VertexValues<Fe> values(self);
    if (!values.grow()) return self.fail("can't allocate memory for the values at new points");
    values.set_sum(point, {shares, size_t(count)});
    return self.done();
}

template <class Fe> void *take_values()
{
    ZL_RECEIVER(Fe);
    return self.done_if(fe::own_values<Fe>(self) && send(self, "^own-values"));
}

template <class Fe, class Value> void *get_field(Value Fe::*field, Value *out, const char *refusal)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail(refusal);
    if (out) *out = static_cast<Fe *>(self)->*field;
    return self.done();
}

} // namespace

void fe2d_function(FE2D *self, int element, const double *coord, double *values)
{
    linear(self, element, coord, values);
}

void fe3d_function(FE3D *self, int element, const double *coord, double *values)
{
    linear(self, element, coord, values);
}

// Sent where the mesh is edited.
extern "C" void *fe2d_mix_point(int point, const triang::Share *shares, int count)
{
    return mix_point<FE2D>(point, shares, count);
}
ZL_METHOD(Fe2d, "mix-point", fe2d_mix_point, 0);

extern "C" void *fe3d_mix_point(int point, const triang::Share *shares, int count)
{
    return mix_point<FE3D>(point, shares, count);
}
ZL_METHOD(Fe3d, "mix-point", fe3d_mix_point, 0);

// Values are appended when the other mesh has as many at each of its own points.
extern "C" void *fe2d_follow_merge(TRIANG2D *other, int points, int elements)
{
    ZL_RECEIVER(FE2D);
    if (!send(self, "^follow-merge", other, points, elements)) return self.done(nullptr);
    auto *function = reinterpret_cast<FE2D *>(other);
    fe::VertexValues own(static_cast<FE2D *>(self), points);
    if (!own || !g_has_superclass(other, Fe2d) || !fe::is_known(function) ||
        function->dimension_of_value != own.components())
        return self.done();
    const int more_points = self->number_of_points - points;
    const std::vector<double> theirs = fe::values_at_points(function, more_points);
    if (!own.grow()) return self.fail("merge : can't allocate memory for the values");
    std::ranges::copy(theirs, own.at(points));
    return self.done();
}
ZL_METHOD(Fe2d, "follow-merge", fe2d_follow_merge, 0);

// Sent before the elements change, and when a mesh no longer borrows them.
extern "C" void *fe2d_own_values()
{
    return take_values<FE2D>();
}
ZL_METHOD(Fe2d, "own-values", fe2d_own_values, 0);

extern "C" void *fe3d_own_values()
{
    return take_values<FE3D>();
}
ZL_METHOD(Fe3d, "own-values", fe3d_own_values, 0);

/// Widens the range from *min to *max by the values at all corners, or at the centres of the
/// elements for polynomial order 0. Of a vector its length counts.
extern "C" void *fe2d_get_min_max(double *min, double *max)
{
    return get_min_max<FE2D>(min, max);
}
ZL_METHOD(Fe2d, "get-min-max", fe2d_get_min_max, METHOD_UPDATES);

/// Widens the range from *min to *max by the values, as for Fe2d.
extern "C" void *fe3d_get_min_max(double *min, double *max)
{
    return get_min_max<FE3D>(min, max);
}
ZL_METHOD(Fe3d, "get-min-max", fe3d_get_min_max, METHOD_UPDATES);

/// Sets how many doubles the evaluation function writes for a point.
extern "C" void *fe2d_set_dim_of_value(int dimension)
{
    return set_dimension<FE2D>(dimension, "fe2d_set_dim_of_value : can't manage classes");
}
ZL_METHOD(Fe2d, "set-dim-of-value", fe2d_set_dim_of_value, changes);

/// Sets how many doubles the evaluation function writes for a point.
extern "C" void *fe3d_set_dim_of_value(int dimension)
{
    return set_dimension<FE3D>(dimension, "fe3d_set_dim_of_value : can't manage classes");
}
ZL_METHOD(Fe3d, "set-dim-of-value", fe3d_set_dim_of_value, changes);

/// Stores the number of doubles for a point in *dimension, unless that is NULL.
extern "C" void *fe2d_get_dim_of_value(int *dimension)
{
    return get_dimension<FE2D>(dimension);
}
ZL_METHOD(Fe2d, "get-dim-of-value", fe2d_get_dim_of_value, METHOD_UPDATES);

/// Stores the number of doubles for a point in *dimension, unless that is NULL.
extern "C" void *fe3d_get_dim_of_value(int *dimension)
{
    return get_dimension<FE3D>(dimension);
}
ZL_METHOD(Fe3d, "get-dim-of-value", fe3d_get_dim_of_value, METHOD_UPDATES);

/// The same as "get-dim-of-value".
extern "C" void *fe2d_get_dimension_of_value(int *dimension)
{
    return get_field(&FE2D::dimension_of_value, dimension,
                     "fe2d_set_dimension_of_value : can't manage classes");
}
ZL_METHOD(Fe2d, "get-dimension-of-value", fe2d_get_dimension_of_value, METHOD_UPDATES);

/// The same as "get-dim-of-value".
extern "C" void *fe3d_get_dimension_of_value(int *dimension)
{
    return get_field(&FE3D::dimension_of_value, dimension,
                     "fe3d_set_dimension_of_value : can't manage classes");
}
ZL_METHOD(Fe3d, "get-dimension-of-value", fe3d_get_dimension_of_value, METHOD_UPDATES);

/// Stores the evaluation function, or NULL, in *function.
extern "C" void *fe2d_mm_get_function(FE2D_FUNCTION *function)
{
    return get_field(&FE2D::f, function, "fe2d-get-function : can't manage classes");
}
ZL_METHOD(Fe2d, "mm-get-function", fe2d_mm_get_function, METHOD_UPDATES);

/// Stores the evaluation function, or NULL, in *function.
extern "C" void *fe3d_mm_get_function(FE3D_FUNCTION *function)
{
    return get_field(&FE3D::f, function, "fe3d-get-function : can't manage classes");
}
ZL_METHOD(Fe3d, "mm-get-function", fe3d_mm_get_function, METHOD_UPDATES);
