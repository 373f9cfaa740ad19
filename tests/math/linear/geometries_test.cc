// Projections and motions, checked by what they must keep: points, distances, and what lies on an
// axis or a mirror.
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

#include "printed.hh"
#include "zolpa.h"

using std::numbers::pi;

namespace
{

const VEC4 minkowski = {-1, 1, 1, 1}, euclidean = {1, 1, 1, 1};

double random_number(double size = 1)
{
    static std::mt19937 bits(11);
    return std::uniform_real_distribution<double>(-size, size)(bits);
}

void random_h3(VEC4 p, double size = 2)
{
    for (int i = 1; i < 4; i++) p[i] = random_number(size);
    p[0] = std::sqrt(1 + g_vec3_sqrabs(p + 1));
}

void random_s3(VEC4 p)
{
    for (int i = 0; i < 4; i++) p[i] = random_number();
    g_vec4_normalize(p);
}

template <int size> void expect_near(const double *a, const double *b, double tolerance = 1e-9)
{
    for (int i = 0; i < size; i++) EXPECT_NEAR(a[i], b[i], tolerance) << "coordinate " << i;
}

// The matrix keeps the product with the weights s, and thus all distances.
void expect_isometry(const MATRIX44 m, const VEC4 s)
{
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) {
            VEC4 a = {m[0][i], m[1][i], m[2][i], m[3][i]}, b = {m[0][j], m[1][j], m[2][j], m[3][j]};
            EXPECT_NEAR(g_vec4_skp_sign(a, b, s), i == j ? s[i] : 0, 1e-9);
        }
}

void expect_image(const MATRIX44 m, const VEC4 p, const VEC4 image, double tolerance = 1e-9)
{
    VEC4 moved;
    g_matrix44_mult_vec4_vec4(m, p, moved);
    expect_near<4>(moved, image, tolerance);
}

void expect_fixed(const MATRIX44 m, const VEC4 p)
{
    expect_image(m, p, p);
}

} // namespace

TEST(Projections, ModelsOfHyperbolicSpaceAgree)
{
    for (int n = 0; n < 20; n++) {
        VEC4 p, back;
        VEC3 klein, poinc, uhm, image;
        random_h3(p);
        ASSERT_EQ(g_proj_klein(klein, p) + g_proj_poinc(poinc, p) + g_proj_uhm(uhm, p), 3);
        EXPECT_EQ(g_proj_klein_inv(back, klein), 1);
        expect_near<4>(back, p);
        EXPECT_EQ(g_proj_poinc_inv(back, poinc), 1);
        expect_near<4>(back, p);
        EXPECT_EQ(g_proj_uhm_inv(back, uhm), 1);
        expect_near<4>(back, p);

        const struct {
            int (*project)(VEC3, VEC3);
            double *from, *to;
        } ways[] = {{g_proj_poinc2klein, poinc, klein}, {g_proj_klein2poinc, klein, poinc},
                    {g_proj_poinc2uhm, poinc, uhm},     {g_proj_klein2uhm, klein, uhm},
                    {g_proj_uhm2poinc, uhm, poinc},     {g_proj_uhm2klein, uhm, klein}};
        for (auto &way : ways) {
            EXPECT_EQ(way.project(image, way.from), 1);
            expect_near<3>(image, way.to);
        }
    }
}

TEST(Projections, PointsOutsideTheirModelAreCorrected)
{
    VEC4 p;
    VEC3 boundary = {1, 0, 0}, ground = {0, 0, 0};
    EXPECT_EQ(g_proj_klein_inv(p, boundary), 0);
    EXPECT_DOUBLE_EQ(boundary[0], 0.9999999999);
    EXPECT_EQ(g_proj_uhm_inv(p, ground), 0);
    EXPECT_EQ(ground[2], 1e-10);

    VEC4 inside = {0.5, 0, 0, 0}, twice = {2, 0, 0, 0}, origin = {1, 0, 0, 0};
    VEC3 out;
    EXPECT_EQ(printed(2, [&] { EXPECT_EQ(g_proj_klein(out, inside), 0); }),
              "g_proj_klein: point is not in H3\n   p = (0.5 0 0 0)\n");
    EXPECT_EQ(printed(2, [&] { g_proj_stereo(out, twice); }),
              "proj_stereo: point not in S3, |p| =             2\n");
    expect_near<4>(twice, origin);
}

TEST(Projections, DerivativesMatchDifferences)
{
    const struct {
        int (*project)(VEC4, const VEC3);
        int (*derive)(VEC3 *, const VEC3);
    } inverses[] = {
        {g_proj_stereo_inv, g_proj_dstereo_inv},
        {[](VEC4 out, const VEC3 x) { return g_proj_klein_inv(out, const_cast<double *>(x)); },
         g_proj_dklein_inv},
        {[](VEC4 out, const VEC3 x) { return g_proj_poinc_inv(out, const_cast<double *>(x)); },
         g_proj_dpoinc_inv}};
    const double h = 1e-5;
    VEC3 x = {0.3, -0.4, 0.2}, j[4];
    for (auto &inverse : inverses) {
        ASSERT_EQ(inverse.derive(j, x), 1);
        for (int k = 0; k < 3; k++) {
            VEC3 before = {x[0], x[1], x[2]}, after = {x[0], x[1], x[2]};
            VEC4 low, high;
            before[k] -= h;
            after[k] += h;
            inverse.project(low, before);
            inverse.project(high, after);
            for (int i = 0; i < 4; i++) EXPECT_NEAR(j[i][k], (high[i] - low[i]) / (2 * h), 1e-7);
        }
    }
    // The projection undoes its inverse: so do their derivatives.
    VEC4 p, down[3];
    VEC3 back;
    g_proj_stereo_inv(p, x);
    g_proj_dstereo_inv(j, x);
    g_proj_dstereo(down, p);
    for (int i = 0; i < 3; i++)
        for (int k = 0; k < 3; k++) {
            double product = 0;
            for (int n = 0; n < 4; n++) product += down[i][n] * j[n][k];
            EXPECT_NEAR(product, i == k, 1e-12);
        }
    g_proj_stereo(back, p);
    expect_near<3>(back, x);
}

TEST(EuclideanMotions, ReflectionsAndRotations)
{
    MATRIX44 m;
    const VEC3 points[3] = {{0, 0, 1}, {1, 0, 1}, {0, 1, 1}}, centre = {1, 2, 3};
    const struct {
        int (*make)(const VEC3 *, MATRIX44);
        VEC3 from, to;
    } cases[] = {
        {[](const VEC3 *p, MATRIX44 m) { return g_translate(p[1], m); }, {1, 1, 1}, {2, 1, 2}},
        {[](const VEC3 *p, MATRIX44 m) { return g_point_reflect(p[1], m); }, {0, 0, 0}, {2, 0, 2}},
        {g_line_reflect, {3, 1, 2}, {3, -1, 0}},
        {g_plane_reflect, {4, 5, 0}, {4, 5, 2}},
        {[](const VEC3 *p, MATRIX44 m) { return g_line_rotate(p, pi / 2, m); },
         {7, 1, 1},
         {7, 0, 2}}};
    for (auto &c : cases) {
        EXPECT_EQ(c.make(points, m), 1);
        VEC3 image;
        g_matrix44_mult_vec3_1(image, m, c.from);
        expect_near<3>(image, c.to);
        expect_near<4>(m[3], ident_matrix44[3]);
    }
    g_point_reflect(centre, m);
    EXPECT_EQ(m[2][3], 6);
}

TEST(EuclideanMotions, CirclesAndHelices)
{
    const double s = std::sqrt(0.5);
    const VEC3 c = {0, 0, 0}, up = {0, 0, 1}, down = {0, 0, -1}, a = {1, 0, 0}, b = {0, 1, 0};
    const VEC3 short_way = {s, s, 0}, long_way = {-s, -s, 0}, opposite = {-1, 0, 0};
    VEC3 out;
    g_circle(c, up, a, b, 0.5, out);
    expect_near<3>(out, short_way);
    g_circle(c, down, a, b, 0.5, out);
    expect_near<3>(out, long_way);
    g_circle(c, up, a, a, 0.5, out);
    expect_near<3>(out, opposite);

    const VEC3 end = {0, 1, 1}, middle = {s, s, 0.5}, far_end = {0, 2, 1};
    EXPECT_EQ(g_helix(c, up, a, end, 0.5, out), 1);
    expect_near<3>(out, middle);
    EXPECT_NE(printed(1, [&] { EXPECT_EQ(g_helix(c, up, a, far_end, 1, out), 1); }), "");
    expect_near<3>(out, far_end);
    EXPECT_NE(printed(1, [&] { EXPECT_EQ(g_helix(c, c, a, end, 0.5, out), 0); }), "");
    EXPECT_NE(printed(1, [&] { EXPECT_EQ(g_helix(c, up, c, end, 0.5, out), 0); }), "");
}

TEST(SphericalMotions, KeepDistancesAndTheirAxis)
{
    const VEC4 origin = {1, 0, 0, 0};
    for (int n = 0; n < 10; n++) {
        MATRIX44 m, there;
        VEC4 p, q, r;
        random_s3(p);
        random_s3(q);
        random_s3(r);
        EXPECT_EQ(g_s3_matrix_trans2orig(there, p), there);
        expect_isometry(there, euclidean);
        expect_image(there, p, origin);
        g_s3_matrix_trans(m, p, q);
        expect_isometry(m, euclidean);
        expect_image(m, p, q);

        g_s3_matrix_rotate(m, p, q);
        expect_isometry(m, euclidean);
        expect_fixed(m, p);
        expect_fixed(m, q);
        EXPECT_NEAR(m[0][0] + m[1][1] + m[2][2] + m[3][3], 0, 1e-9); // a half-turn

        g_s3_matrix_reflect(m, p, q, r);
        expect_isometry(m, euclidean);
        expect_fixed(m, p);
        expect_fixed(m, q);
        expect_fixed(m, r);
        EXPECT_NEAR(m[0][0] + m[1][1] + m[2][2] + m[3][3], 2, 1e-9); // not the identity

        // A tangent vector at p, to its coordinates and back.
        MATRIX44 back;
        VEC4 tangent;
        VEC3 coordinates = {0.1, -0.2, 0.3}, again;
        g_s3_matrix_trans2pnt(back, p);
        g_s3_left2coord(tangent, back, coordinates);
        EXPECT_NEAR(g_vec4_skp(tangent, p), 0, 1e-12);
        g_s3_coord2left(again, there, tangent);
        expect_near<3>(again, coordinates);
        EXPECT_NE(printed(2, [&] { g_s3_coord2left(again, there, p); }), "");
    }
}

TEST(HyperbolicMotions, KeepDistancesAndTheirAxis)
{
    const VEC4 origin = {1, 0, 0, 0};
    for (int n = 0; n < 10; n++) {
        MATRIX44 m, there;
        VEC4 p, q, r, moved, moved_too, tangent;
        random_h3(p);
        random_h3(q);
        random_h3(r);
        auto fresh_copies = [&] {
            std::copy_n(q, 4, moved);
            std::copy_n(r, 4, moved_too);
        };
        EXPECT_EQ(g_h3_matrix_trans2orig(there, p), 1);
        expect_isometry(there, minkowski);
        expect_image(there, p, origin);

        fresh_copies();
        EXPECT_EQ(g_h3_matrix_trans(m, p, moved), 1);
        expect_isometry(m, minkowski);
        expect_image(m, p, q);
        expect_image(there, q, moved);
        // The translation keeps the geodesic: the tangent at p goes to the tangent at q.
        VEC4 onward, behind;
        EXPECT_EQ(g_h3_tangent(tangent, p, q), 1);
        g_h3_tangent(behind, q, p);
        for (int i = 0; i < 4; i++) onward[i] = -behind[i];
        expect_image(m, tangent, onward);

        fresh_copies();
        EXPECT_EQ(g_h3_matrix_rotate(m, p, moved, 90), 1);
        expect_isometry(m, minkowski);
        expect_fixed(m, p);
        expect_fixed(m, q);
        EXPECT_NEAR(m[0][0] + m[1][1] + m[2][2] + m[3][3], 2, 1e-9); // a quarter turn

        fresh_copies();
        EXPECT_EQ(g_h3_matrix_reflect(m, p, moved, moved_too), 1);
        expect_isometry(m, minkowski);
        expect_fixed(m, p);
        expect_fixed(m, q);
        expect_fixed(m, r);
        EXPECT_NEAR(m[0][0] + m[1][1] + m[2][2] + m[3][3], 2, 1e-9);

        EXPECT_EQ(g_h3_matrix_invert(m, p), 1);
        expect_isometry(m, minkowski);
        expect_fixed(m, p);
        VEC4 image;
        g_matrix44_mult_vec4_vec4(m, q, image);
        EXPECT_NEAR(g_h3_dist(q, image), 2 * g_h3_dist(q, p), 1e-7);
    }
    const VEC4 q = {std::cosh(1), std::sinh(1), 0, 0}, side = {1.5, 0, 1, 0},
               turned = {1.5, 0, 0, -1};
    MATRIX44 m;
    g_h3_matrix_rotate_orig(m, q, 90);
    expect_image(m, side, turned);
    EXPECT_NEAR(g_h3_dist(origin, q), 1, 1e-9);
}

// The distance of points this close is lost in their product; the motions reach them all the same.
TEST(HyperbolicMotions, ReachPointsNearby)
{
    const VEC4 origin = {1, 0, 0, 0}, near = {1, 1e-8, 0, 0};
    MATRIX44 m;
    EXPECT_EQ(g_h3_matrix_trans2pnt(m, near), 1);
    expect_image(m, origin, near, 1e-15);
}

TEST(HyperbolicMotions, CoincidingPointsAreRefused)
{
    MATRIX44 m;
    for (int n = 0; n < 50; n++) { // rounding moves the product of these points to either side of 1
        VEC4 p, q, r;
        random_h3(p, 10);
        random_h3(r, 10);
        std::copy_n(p, 4, q);
        EXPECT_EQ(g_h3_matrix_reflect(m, p, q, r), 0);
        EXPECT_EQ(g_h3_matrix_rotate(m, p, q, 30), 0);
        EXPECT_EQ(g_h3_matrix_trans(m, p, q), 0);
        EXPECT_EQ(memcmp(m, ident_matrix44, sizeof m), 0);
        EXPECT_EQ(memcmp(p, q, sizeof p), 0);
    }
    VEC4 origin = {1, 0, 0, 0}, q = {std::cosh(1), std::sinh(1), 0, 0};
    VEC4 r = {std::cosh(2), std::sinh(2), 0, 0};
    EXPECT_EQ(g_h3_matrix_invert(m, origin), 0);
    EXPECT_EQ(m[3][3], -1);
    EXPECT_NE(printed(2, [&] { EXPECT_EQ(g_h3_matrix_reflect_orig(m, q, r), 0); }), "");
    EXPECT_EQ(memcmp(m, ident_matrix44, sizeof m), 0);
}
