// Bounding boxes of polygons and meshes, and centring and scaling by them. A box is only ever
// widened: whoever asks sets the minima to 1e37 and the maxima to -1e37 first.
#include <vector>

#include "math/linear/box.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

struct Range {
    double min, max;
    void add(double value)
    {
        min = value < min ? value : min;
        max = value > max ? value : max;
    }
};

// The box around the points that `counts` (i) chooses.
template <class Choice>
void widen(const TRIANG1D *t, double *x_min, double *x_max, double *y_min, double *y_max,
           double *z_min, double *z_max, Choice counts)
{
    Range x = {*x_min, *x_max}, y = {*y_min, *y_max}, z = {*z_min, *z_max};
    for (int i = 0; i < t->number_of_points; i++) {
        if (!counts(i)) continue;
        x.add(t->x[i]);
        y.add(t->y[i]);
        z.add(t->z ? t->z[i] : 0);
    }
    *x_min = x.min, *x_max = x.max;
    *y_min = y.min, *y_max = y.max;
    *z_min = z.min, *z_max = z.max;
}

} // namespace

/// Widens the given box so that it holds all points.
extern "C" void *simplexgrid_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                         double *z_min, double *z_max)
{
    ZL_RECEIVER(TRIANG1D);
    if (!has_places(self)) return self.done(nullptr);
    widen(self, x_min, x_max, y_min, y_max, z_min, z_max, [](int) { return true; });
    return self.done();
}
ZL_METHOD(SimplexGrid, "get-bnd-box", simplexgrid_get_bnd_box, METHOD_UPDATES);

/// Widens the given box so that it holds the surface. Only points that a triangle uses count.
extern "C" void *triang2d_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                      double *z_min, double *z_max)
{
    ZL_RECEIVER(TRIANG2D);
    if (!self->number_of_points || !self->number_of_elements) return self.done();
    if (!has_places(points_of<TRIANG2D>(self)) || !has_sound_corners<TRIANG2D>(self))
        return self.done(nullptr);
    std::vector<char> used(self->number_of_points);
    for (int e = 0; e < self->number_of_elements; e++)
        for (int corner : self->vertex[e]) used[corner] = 1;
    widen(points_of(self), x_min, x_max, y_min, y_max, z_min, z_max,
          [&](int i) { return used[i]; });
    return self.done();
}
ZL_METHOD(Triang2d, "get-bnd-box", triang2d_get_bnd_box, METHOD_UPDATES);

/// Moves the surface so that the centre of its bounding box is the origin.
extern "C" void *triang2d_center_send()
{
    ZL_RECEIVER(TRIANG2D);
    Box box;
    if (!box.widen(self)) return self.done(nullptr);
    if (box.is_empty()) return self.done();
    return self.done_if(send(self, "translate", -box.centre()));
}
ZL_METHOD(Triang2d, "center-send", triang2d_center_send, changes);

/// Centres and scales the surface so that the longest side of its bounding box reaches from -1 to
/// 1.
extern "C" void *triang2d_normalize_send()
{
    ZL_RECEIVER(TRIANG2D);
    Box box;
    if (!box.widen(self)) return self.done(nullptr);
    if (box.is_empty()) return self.done();
    const Vec3 size = box.size();
    const double longest = std::max({size[0], size[1], size[2]});
    if (!(longest > 1e-16))
        return self.fail("triang2d_normalize_send: found negative or zero scaling factor");
    MATRIX44 scale = {{2 / longest}, {0, 2 / longest}, {0, 0, 2 / longest}};
    return self.done_if(send(self, "translate", -box.centre()) && send(self, "matrix-mult", scale));
}
ZL_METHOD(Triang2d, "normalize-send", triang2d_normalize_send, changes);
