// States between two polygons or triangulations. Only points are mixed: triangles and neighbours
// are those of the first object, which is copied when the two do not fit together.
#include <cmath>

#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

struct Weights {
    double first, second;
};

bool make_room(TRIANG1D *t, int points)
{
    if (t->max_number_of_points >= points) return true;
    send(t, "list-free");
    send(t, "list-alloc", points);
    return t->max_number_of_points >= points;
}

bool make_room(TRIANG2D *mesh, int points, int elements)
{
    forget_borrowed(mesh);
    if (mesh->max_number_of_points >= points && mesh->max_number_of_elements >= elements)
        return true;
    mesh->number_of_points = mesh->number_of_elements = 0;
    return bool(send(mesh, "list-alloc", points, elements));
}

// target := w.first a + w.second b. Either may be the target itself. An object without z lies at 0.
bool mix(TRIANG1D *target, const TRIANG1D *a, const TRIANG1D *b, Weights w)
{
    const int number = a->number_of_points;
    const double *a_z = a->z, *b_z = b->z;
    if (!has_places(a) || !has_places(b) || !has_places(target, number)) return false;
    if (!a_z && !b_z) free_array(target->z, target->max_number_of_points);
    if ((a_z || b_z) && !target->z && !resize_array(target->z, 0, 0, target->max_number_of_points))
        return error("can't allocate memory for interpolation");
    target->number_of_points = number;
    for (int i = 0; i < number; i++) target->x[i] = w.first * a->x[i] + w.second * b->x[i];
    for (int i = 0; i < number; i++) target->y[i] = w.first * a->y[i] + w.second * b->y[i];
    for (int i = 0; target->z && i < number; i++)
        target->z[i] = w.first * (a_z ? a_z[i] : 0) + w.second * (b_z ? b_z[i] : 0);
    return true;
}

template <class Triang> bool fits(const Triang *a, const Triang *b)
{
    return b && b->number_of_points == a->number_of_points;
}

bool interpolate(TRIANG1D *target, const TRIANG1D *a, const TRIANG1D *b, Weights w)
{
    if (!fits(a, b)) b = nullptr;
    if (target != a && !make_room(target, a->number_of_points)) return false;
    if (b) return mix(target, a, b, w);
    return target == a || copy_points(a, target);
}

bool interpolate(TRIANG2D *target, const TRIANG2D *a, const TRIANG2D *b, Weights w)
{
    if (!fits(a, b)) b = nullptr;
    const int points = a->number_of_points, elements = a->number_of_elements;
    bool room = target == a   ? own_arrays(target)
                : target == b ? own_arrays(target) && grow(target, points, elements)
                              : make_room(target, points, elements);
    if (!room) return false;
    bool mixed = b ? mix(points_of(target), points_of(a), points_of(b), w)
                   : target == a || copy_points(points_of(a), points_of(target));
    return mixed && (target == a || copy_elements(a, target));
}

template <class Triang>
void *interpolate_receiver(const Triang *a, const Triang *b, Weights w, Place where = Place::here())
{
    Self<Triang> self(on_instance, where);
    if (!self) return self.refuse();
    if (!a) return self.fail("no triang1d structure to interpolate", where);
    return self.done_if(interpolate(self, a, b, w));
}

bool is_none(double factor)
{
    return std::abs(factor) < 1e-10;
}

} // namespace

/// Makes the receiver the state between `a` (factor 0) and `b` (factor 1). When `b` is NULL, or has
/// another number of points, that is a copy of `a`.
extern "C" void *triang1d_interpol(const TRIANG1D *a, const TRIANG1D *b, double factor)
{
    return interpolate_receiver(a, is_none(factor) ? nullptr : b, {1 - factor, factor});
}
ZL_METHOD(Triang1d, "interpol", triang1d_interpol, changes);

/// Makes the receiver the state between `a` (factor 0) and `b` (factor 1), two triangulations whose
/// points correspond. Returns the receiver, or NULL.
extern "C" void *triang2d_interpol(const TRIANG2D *a, const TRIANG2D *b, double factor)
{
    if (is_none(1 - factor)) factor = 1;
    return interpolate_receiver(a, is_none(factor) ? nullptr : b, {1 - factor, factor});
}
ZL_METHOD(Triang2d, "interpol", triang2d_interpol, changes);

/// Like "interpol", with a weight of its own for the points of `a` and of `b`.
extern "C" void *triang1d_interpol_fac(const TRIANG1D *a, const TRIANG1D *b, double first,
                                       double second)
{
    return interpolate_receiver(a, b, {first, second});
}
ZL_METHOD(Triang1d, "interpol-fac", triang1d_interpol_fac, changes);

/// Like "interpol", with a weight of its own for the points of `a` and of `b`.
extern "C" void *triang2d_interpol_fac(const TRIANG2D *a, const TRIANG2D *b, double first,
                                       double second)
{
    return interpolate_receiver(a, b, {first, second});
}
ZL_METHOD(Triang2d, "interpol-fac", triang2d_interpol_fac, changes);
