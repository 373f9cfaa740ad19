// Angles and areas of triangles, and the choice of the curved space in which they are measured.
#include "geom2d/minimise/areas.hh"

#include <cstdio>
#include <numbers>

#include "projects/project.hh"
#include "triang/topology/links.hh"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::triang;

// ---- the space

VEC4 g_sign = {-1, 1, 1, 1};
int (*g_proj)(VEC4, VEC3) = g_proj_klein_inv;
int (*g_dproj)(VEC3 *, const VEC3) = g_proj_dklein_inv;

/// From now on surfaces lie in hyperbolic space, and their coordinates are those of the Klein ball.
extern "C" void *root_set_h3_send()
{
    Self<INSTANCE> self(on_both);
    g_sign[0] = -1;
    std::fill_n(g_sign + 1, 3, 1);
    g_proj = g_proj_klein_inv;
    g_dproj = g_proj_dklein_inv;
    return self.done();
}
ZL_PROJECT_METHOD("dual", Root, "set-h3-send", root_set_h3_send, 0);

/// From now on surfaces lie in the 3-sphere, and their coordinates are those of the stereographic
/// projection.
extern "C" void *root_set_s3_send()
{
    Self<INSTANCE> self(on_both);
    std::fill_n(g_sign, 4, 1);
    g_proj = [](VEC4 out, VEC3 x) { return g_proj_stereo_inv(out, x); };
    g_dproj = g_proj_dstereo_inv;
    return self.done();
}
ZL_PROJECT_METHOD("dual", Root, "set-s3-send", root_set_s3_send, 0);

namespace
{

struct Images {
    VEC4 p[3];

    explicit Images(const VEC3 corner[3])
    {
        for (int k = 0; k < 3; k++) g_proj(p[k], Vec3(corner[k]));
    }
};

struct Corners {
    VEC3 p[3];

    Corners(const TRIANG2D *mesh, const int vertex[3])
    {
        for (int k = 0; k < 3; k++) point_at(mesh, vertex[k]).copy_to(p[k]);
    }
};

int take_area(double value, double *area, const char *function)
{
    *area = value >= 0 ? value : 0;
    if (!(value >= 0)) printf("%s: sqrt error!\n", function);
    return value >= 0;
}

} // namespace

// ---- cotangents

int g_triang_compute_ctg(const TRIANG2D *t, const int vertex[3], double *ctg0, double *ctg1,
                         double *ctg2)
{
    const Vec3 p = point_at(t, vertex[0]), q = point_at(t, vertex[1]), r = point_at(t, vertex[2]);
    const double twice_area = length(cross(q - p, r - p));
    const bool regular = twice_area >= 1e-80;
    *ctg0 = regular ? dot(q - p, r - p) / twice_area : 1e80;
    *ctg1 = regular ? dot(r - q, p - q) / twice_area : 1e80;
    *ctg2 = regular ? dot(p - r, q - r) / twice_area : 1e80;
    return regular;
}

double g_vec4_ctg_no_sign(const VEC4 p, const VEC4 q, const VEC4 r, const VEC4)
{
    constexpr double degenerate = 1e90;
    const double vl = g_vec4_sqrdist(q, p), wl = g_vec4_sqrdist(r, p);
    double product = 0;
    for (int k = 0; k < 4; k++) product += (q[k] - p[k]) * (r[k] - p[k]);
    if (vl * wl <= 0) {
        printf("g_vec4_ctg: length zero, vl = %g, wl = %g, vl * wl = %g!\n", vl, wl, vl * wl);
        if (product <= 0) printf("             skp = %g\n", product);
        return degenerate;
    }
    const double cosine = product / std::sqrt(vl * wl);
    if (cosine > 1) {
        printf("g_vec4_ctg: cos = %g!\n", cosine);
        return degenerate;
    }
    const double sine = std::sqrt(1 - cosine * cosine);
    if (sine > 0) return cosine / sine;
    printf("g_vec4_ctg: sin = %g out or range\n", sine);
    return degenerate;
}

int g_triang_compute_ctg_R4(const TRIANG2D *t, const int vertex[3], double *ctg0, double *ctg1,
                            double *ctg2, const VEC4 sign)
{
    const auto [p] = Images(Corners(t, vertex).p);
    *ctg0 = g_vec4_ctg_no_sign(p[0], p[1], p[2], sign);
    *ctg1 = g_vec4_ctg_no_sign(p[1], p[0], p[2], sign);
    *ctg2 = g_vec4_ctg_no_sign(p[2], p[1], p[0], sign);
    return std::max({*ctg0, *ctg1, *ctg2}) >= 1e90;
}

// ---- areas

int g_get_triangle_R3_area(const VEC3 p[3], double *area)
{
    return take_area(length(cross(Vec3(p[1]) - p[0], Vec3(p[2]) - p[0])) / 2, area, __func__);
}

double zl::geom2d::twice_area_r4(const VEC4 p, const VEC4 q, const VEC4 r)
{
    double square = 0; // the sum over its shadows on the six coordinate planes
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < i; j++) {
            const double shadow = (q[i] - p[i]) * (r[j] - p[j]) - (q[j] - p[j]) * (r[i] - p[i]);
            square += shadow * shadow;
        }
    return std::sqrt(square);
}

int g_get_triangle_R4_area(const VEC3 corner[3], double *area)
{
    const auto [p] = Images(corner);
    return take_area(geom2d::twice_area_r4(p[0], p[1], p[2]) / 2, area, __func__);
}

int g_get_triangle_s3_area(const VEC3 corner[3], double *area, const double *scale)
{
    const auto [p] = Images(corner);
    double angle[3];
    for (int k = 0; k < 3; k++) {
        VEC4 u, v; // towards the other corners, in the tangent space of this one
        for (int i = 0; i < 4; i++) {
            u[i] = p[next(k)][i] - g_vec4_skp(p[next(k)], p[k]) * p[k][i];
            v[i] = p[previous(k)][i] - g_vec4_skp(p[previous(k)], p[k]) * p[k][i];
        }
        const double lengths = std::sqrt(g_vec4_sqrabs(u) * g_vec4_sqrabs(v));
        angle[k] = lengths > 0 ? std::acos(std::clamp(g_vec4_skp(u, v) / lengths, -1.0, 1.0)) : 0;
    }
    const bool flat = std::min({angle[0], angle[1], angle[2]}) <= 0;
    if (flat)
        printf("g_get_triangle_s3_area: negative angle?\n"
               "                        a = %f, b = %f, c = %f\n",
               angle[0], angle[1], angle[2]);
    *area = flat ? 0 : (angle[0] + angle[1] + angle[2] - std::numbers::pi) * *scale;
    return 1;
}

double zl::geom2d::area_of(const TRIANG2D *mesh, bool in_r4)
{
    double sum = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        double area;
        (in_r4 ? g_get_triangle_R4_area : g_get_triangle_R3_area)(Corners(mesh, mesh->vertex[e]).p,
                                                                  &area);
        sum += area;
    }
    return sum;
}

/// Stores the area of the surface: in R3 for mode 0, otherwise that of the flat triangles between
/// the images of its points in R4. Returns the receiver, or NULL when it has no triangles.
extern "C" void *triang2d_get_area(double *area, int mode)
{
    ZL_RECEIVER(TRIANG2D);
    *area = 0;
    if (!self->number_of_elements || !is_readable<TRIANG2D>(self)) return self.done(nullptr);
    *area = geom2d::area_of(self, mode);
    return self.done();
}
ZL_PROJECT_METHOD("dual", Triang2d, "get-area", triang2d_get_area, METHOD_UPDATES);
