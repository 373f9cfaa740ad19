// Smoothing discrete surfaces in R3 and in the 3-sphere. Points on a line of symmetry are smoothed
// as inner points of the reflected surface, and so stay on that line.
#include "triang/improve/mollify.hh"

#include <array>
#include <cstdio>

#include "geom2d/core/parts.hh"
#include "kernel/system/text.hh"
#include "math/linear/box.hh"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

int mollify_bnd;

// Both spaces lie in R4, where their reflections are linear: R3 as the points (x, y, z, 1).
class Smoothing
{
public:
    Smoothing(GEOM2D *geom, bool spherical)
        : geom(geom), spherical(spherical),
          near_enough(1e-5 * (spherical ? 1 : Box(geom).reduction())),
          points(geom->number_of_points)
    {
        for (int i = 0; i < geom->number_of_points; i++) {
            points[i] = {geom->x[i], geom->y[i], geom->z[i], 1};
            if (spherical) g_proj_stereo_inv(points[i].data(), point_at(geom, i));
        }
    }

    const double *at(int point) const { return points[point].data(); }

    void smooth_inner_point(int point, const Star &around)
    {
        Point sum = {};
        around.for_each_rim_point(mesh_of(geom), [&](int other) { add(sum, points[other]); });
        move(point, sum);
    }

    // The ends stay.
    bool smooth_curve(const BND_CURVE *curve, const MATRIX44 mirror)
    {
        auto image = [&](Point p) {
            g_matrix44_mult_vec4(mirror, p.data());
            return p;
        };
        for (int h = 1; h < curve->number_of_points - 1; h++) {
            const int point = curve->vertex[h];
            if (!collect(curve, h)) return false;
            Point sum = {};
            star.for_each_rim_point(mesh_of(geom), [&](int other) {
                add(sum, points[other]);
                if (other != curve->vertex[h - 1] && other != curve->vertex[h + 1])
                    add(sum, image(points[other]));
            });
            move(point, sum);
            Point mirrored = image(points[point]);
            const double distance = g_vec4_dist(mirrored.data(), at(point));
            if (distance <= near_enough) continue;
            printf("%s: correcting point %d, error %f\n", method(), point, distance / 2);
            add(mirrored, points[point]);
            move(point, mirrored);
        }
        return true;
    }

private:
    using Point = std::array<double, 4>;

    const char *method() const
    {
        return spherical ? "geom2d_mollify_s3_send" : "geom2d_mollify_send";
    }

    static void add(Point &sum, const Point &p)
    {
        for (int k = 0; k < 4; k++) sum[k] += p[k];
    }

    // To the mean of the points with this sum.
    void move(int point, Point sum)
    {
        const double size = spherical ? g_vec4_abs(sum.data()) : sum[3];
        if (!(size > 0)) return;
        for (double &coordinate : sum) coordinate /= size;
        points[point] = sum;
        Vec3 stored = sum.data();
        if (spherical) g_proj_stereo(stored, sum.data());
        put_point(geom, point, stored);
    }

    // The triangles at point h of a curve, which must be oriented alike.
    bool collect(const BND_CURVE *curve, int h)
    {
        auto fail = [&](const char *problem) { return error(Report("%s: %s", method(), problem)); };
        const int e = curve->neighbour ? curve->neighbour[h - 1] : -1;
        if (e < 0 || e >= geom->number_of_elements) return fail("connectivity corrupt");
        const int k = corner_with(geom->vertex[e], curve->vertex[h]);
        const int before = corner_with(geom->vertex[e], curve->vertex[h - 1]);
        if (k < 0 || before < 0 || k == before || !star.collect(mesh_of(geom), e, k, before))
            return fail("connectivity corrupt");
        auto runs_left = [](const Star::Member &member) {
            return member.exit == next(member.corner);
        };
        const size_t left = std::count_if(star.members.begin(), star.members.end(), runs_left);
        return !left || left == star.members.size() || fail("orientation problems?");
    }

    GEOM2D *const geom;
    const bool spherical;
    const double near_enough;
    std::vector<Point> points;
    Star star;
};

// False for a curve that is no line of symmetry.
bool find_mirror(MATRIX44 m, const BND_CURVE *curve, const GEOM2D *geom)
{
    const Vec3 start = point_at(geom, curve->vertex[0]);
    if (curve->restriction == BND_STRAIGHT) {
        VEC3 ends[2];
        start.copy_to(ends[0]);
        point_at(geom, curve->vertex[curve->number_of_points - 1]).copy_to(ends[1]);
        return start != Vec3(ends[1]) && g_line_reflect(ends, m);
    }
    const Vec3 n = curve->restriction == BND_PLANE ? plane_normal(curve, mesh_of(geom)) : Vec3();
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++) {
        for (int j = 0; j < 3; j++) m[i][j] -= 2 * n[i] * n[j];
        m[i][3] = 2 * dot(n, start) * n[i];
    }
    return n != Vec3();
}

// Those that have inner points, when the boundary is to be smoothed.
std::vector<BND_CURVE *> curves_to_smooth(const GEOM2D *geom)
{
    std::vector<BND_CURVE *> curves = active_curves_of(geom);
    std::erase_if(curves, [](auto *curve) { return !mollify_bnd || curve->number_of_points < 3; });
    return curves;
}

} // namespace

/// Returns the address of the int that tells whether "mollify-send" moves boundary points, too.
extern "C" void *geom2d_get_mollify_bnd()
{
    Self<INSTANCE> self(on_both);
    return self ? self.done(&mollify_bnd) : self.refuse();
}
ZL_METHOD(Geom2d, "get-mollify-bnd", geom2d_get_mollify_bnd, 0);

/// Says whether "mollify-send" moves boundary points, too, for all surfaces. At first it does not.
extern "C" void *geom2d_set_mollify_bnd(int on)
{
    ZL_RECEIVER(INSTANCE, on_both);
    mollify_bnd = on != 0;
    return self.done();
}
ZL_METHOD(Geom2d, "set-mollify-bnd", geom2d_set_mollify_bnd, 0);

/// Moves each inner point to the mean of its neighbours, once. After "set-mollify-bnd", those of
/// straight and planar curves move as well, within their lines and planes. Returns the receiver, or
/// NULL.
extern "C" void *geom2d_mollify_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!is_sound(self) || !send(self, "^mollify-send")) return self.done(nullptr);
    Smoothing smoothing(self, false);
    bool is_smooth = true;
    for (const BND_CURVE *curve : curves_to_smooth(self)) {
        MATRIX44 mirror;
        is_smooth = is_smooth &&
                    (!find_mirror(mirror, curve, self) || smoothing.smooth_curve(curve, mirror));
    }
    return self.done_if(send(self, "follow-points") && is_smooth);
}
ZL_METHOD(Geom2d, "mollify-send", geom2d_mollify_send, changes);

/// Like "mollify-send", for the stereographic image of a surface in the 3-sphere. The boundary
/// points that may move are those of great circles.
extern "C" void *geom2d_mollify_s3_send()
{
    ZL_RECEIVER(GEOM2D);
    TRIANG2D *mesh = mesh_of(self);
    if (!is_sound(self) || !has_neighbours(mesh) || !own_points(self)) return self.done(nullptr);
    Smoothing smoothing(self, true);
    for_each_star(mesh, [&](int point, const Star &star) {
        if (star.closed) smoothing.smooth_inner_point(point, star);
    });
    for (const BND_CURVE *curve : curves_to_smooth(self)) {
        if (!is_restricted_to(curve, BND_S3LINE)) continue;
        MATRIX44 half_turn;
        great_circle_half_turn(half_turn, curve, smoothing.at(curve->vertex[0]));
        if (!smoothing.smooth_curve(curve, half_turn)) break;
    }
    return self.done(send(self, "follow-points"));
}
ZL_METHOD(Geom2d, "mollify-s3-send", geom2d_mollify_s3_send, changes);
