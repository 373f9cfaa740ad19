// The periods of a surface: reflections in two parallel boundary planes make a translation by twice
// their distance.
#include <cstdio>

#include "geom2d/core/parts.hh"
#include "kernel/objects/refer.hh"
#include "zolpa/geom2d/symmetry.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

ZL_CLASS(G2Periods, Root, G2PERIODS);

/// Returns a new list of periods without entries.
extern "C" void *g2periods_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    G2PERIODS *list = send(self, "^new-instance", name);
    return list ? self.done(list) : self.fail("g2periods_new_instance: can't allocate instance");
}
ZL_METHOD(G2Periods, "new-instance", g2periods_new_instance, 0);

/// Gives the list so many entries. New ones have -1 for both curves. Returns the receiver, or NULL.
extern "C" void *g2periods_list_alloc(int count)
{
    ZL_RECEIVER(G2PERIODS);
    const int number = self->number_of_periods;
    if (count < 0 || !resize_array(self->periods, number, number, count)) {
        send(self, "list-free");
        return self.fail("g2periods_list_alloc: can't (re)alloc periods memory");
    }
    for (int i = number; i < count; i++) self->periods[i] = {-1, -1, 0};
    self->number_of_periods = count;
    return self.done();
}
ZL_METHOD(G2Periods, "list-alloc", g2periods_list_alloc, changes);

/// Releases the entries.
extern "C" void *g2periods_list_free()
{
    ZL_RECEIVER(G2PERIODS);
    free_array(self->periods, self->number_of_periods);
    self->number_of_periods = 0;
    return self.done();
}
ZL_METHOD(G2Periods, "list-free", g2periods_list_free, changes);

extern "C" void *g2periods_free()
{
    ZL_RECEIVER(G2PERIODS);
    refer(self->geom, nullptr);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(G2Periods, "free", g2periods_free, 0);

namespace
{

struct BoundaryPlane {
    int curve;
    Vec3 normal;
    double offset;
};

// The ends of a curve belong to others, too: they count only when it has no more points.
std::vector<BoundaryPlane> planes_of(const GEOM2D *geom)
{
    std::vector<BoundaryPlane> planes;
    for (int c = 0; c < curve_count(geom); c++) {
        const BND_CURVE *curve = curve_at(geom, c);
        if (!is_active(curve) || curve->number_of_points < 2 || !is_restricted_to(curve, BND_PLANE))
            continue;
        const Vec3 normal = curve->restriction_data;
        const int first = curve->number_of_points > 2, end = curve->number_of_points - first;
        double sum = 0;
        for (int i = first; i < end; i++) sum += dot(normal, point_at(curve, i));
        planes.push_back({c, normal, sum / (end - first)});
    }
    return planes;
}

} // namespace

/// Returns a new `G2Periods` with the distance of every two active curves in parallel planes, or
/// NULL when there are none. The caller owns it.
extern "C" void *geom2d_compute_periods()
{
    ZL_RECEIVER(GEOM2D);
    const std::vector<BoundaryPlane> planes = planes_of(self);
    std::vector<G2PERIOD> found;
    for (auto a = planes.begin(); a != planes.end(); a++)
        for (auto b = a + 1; b != planes.end(); b++) {
            const double cosine = dot(a->normal, b->normal);
            if (std::abs(std::abs(cosine) - 1) < 1e-5)
                found.push_back(
                    {a->curve, b->curve, a->offset - (cosine > 0 ? 1 : -1) * b->offset});
        }
    if (found.empty()) return self.done(nullptr);
    G2PERIODS *list = send(G2Periods, "new-instance", self->name);
    if (!list) return self.fail("geom2d_compute_periods: can't create G2Periods instance");
    if (!send(list, "list-alloc", found.size())) {
        send(list, "delete");
        return self.fail("geom2d_compute_periods: can't allocate periods memory");
    }
    std::copy(found.begin(), found.end(), list->periods);
    refer(list->geom, self);
    return self.done(list);
}
ZL_METHOD(Geom2d, "compute-periods", geom2d_compute_periods, METHOD_UPDATES);

/// Prints the distance of every two active curves in parallel planes, with the numbers of the
/// curves.
extern "C" void *geom2d_compute_periods_send()
{
    ZL_RECEIVER(GEOM2D);
    G2PERIODS *list = send(self, "compute-periods");
    if (!list) return self.done();
    for (int i = 0; i < list->number_of_periods; i++) {
        const auto [first, second, period] = list->periods[i];
        printf("(%d/%d, %.8f)   ", first, second, period);
    }
    printf("\n");
    send(list, "delete");
    return self.done();
}
ZL_METHOD(Geom2d, "compute-periods-send", geom2d_compute_periods_send, METHOD_UPDATES);
