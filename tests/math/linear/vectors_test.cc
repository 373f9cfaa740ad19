// Vectors, matrices and number lists: degenerate input, and results checked against mathematics.
#include <climits>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

#include "printed.hh"
#include "zolpa.h"

using std::numbers::pi;

namespace
{

void expect_vec3(const VEC3 v, double x, double y, double z)
{
    EXPECT_NEAR(v[0], x, 1e-12);
    EXPECT_NEAR(v[1], y, 1e-12);
    EXPECT_NEAR(v[2], z, 1e-12);
}

std::mt19937 random_bits(7);
double random_number()
{
    return std::uniform_real_distribution<double>(-1, 1)(random_bits);
}

} // namespace

TEST(Vectors, ShortVectorsAreReportedAndZeroVectorsRefused)
{
    VEC3 zero = {0, 0, 0}, tiny = {1e-8, 0, 0};
    EXPECT_EQ(printed(2, [&] { EXPECT_EQ(g_vec3_normalize(zero), 0); }),
              "g_vec3_normalize: length of vector zero\n");
    expect_vec3(zero, 0, 0, 0);
    EXPECT_EQ(printed(2, [&] { EXPECT_EQ(g_vec3_normalize(tiny), 1); }),
              "g_vec3_normalize: length of vector 1e-16\n");
    EXPECT_EQ(tiny[0], 1);

    VEC3 quiet = {1e-8, 0, 0};
    EXPECT_EQ(g_vec3_normalize_quietly(quiet), 0);
    EXPECT_EQ(quiet[0], 1);
    EXPECT_EQ(g_vec3_normalize_quietly(zero), 0);
    expect_vec3(zero, 1, 0, 0);

    VEC2 flat = {1e-11, 0};
    EXPECT_EQ(g_vec2_normalize(flat), 0);
    EXPECT_EQ(flat[0], 1e-11);

    FVEC3 single = {3, 0, 4};
    EXPECT_EQ(g_fvec3_set_length(single, 10), 1);
    EXPECT_FLOAT_EQ(single[2], 8);
    EXPECT_FLOAT_EQ(g_fvec3_abs(single), 10);
}

TEST(Vectors, AnglesStayDefinedAtTheirEnds)
{
    VEC3 p = {0.1, 0.2, 0.3}, q = {0.4, 0.9, -0.1}, same, opposite;
    for (int i = 0; i < 3; i++) {
        same[i] = p[i] + 3 * (q[i] - p[i]);
        opposite[i] = p[i] - 7 * (q[i] - p[i]);
    }
    EXPECT_NEAR(g_vec3_angle(p, q, same), 0, 1e-7);
    EXPECT_NEAR(g_vec3_angle(p, q, opposite), pi, 1e-7);
    EXPECT_NE(printed(2, [&] { EXPECT_EQ(g_vec3_angle(p, p, q), pi); }), "");
    EXPECT_NE(printed(1, [&] { EXPECT_EQ(g_vec3_ctg(p, p), 1e30); }), "");

    // Rounding lifts some of these cosines above 1.
    const VEC4 euclidean = {1, 1, 1, 1};
    for (int n = 0; n < 100; n++) {
        VEC4 a = {1, 0, 0, 0}, b, c;
        for (int i = 0; i < 4; i++) {
            b[i] = a[i] + random_number();
            c[i] = a[i] + 2 * (b[i] - a[i]);
        }
        EXPECT_NEAR(g_vec4_angle(a, b, c, euclidean), 0, 1e-7);
    }

    // A vector of negative squared length has no direction to be scaled along.
    const VEC4 minkowski = {-1, 1, 1, 1};
    VEC4 timelike = {2, 1, 0, 0};
    EXPECT_EQ(g_vec4_normalize_sign(timelike, minkowski), 0);
    EXPECT_EQ(timelike[0], 2);

    VEC2 east = {1, 0}, north = {0, 1}, turned;
    g_vec2_rotate(turned, east, pi / 3);
    EXPECT_NEAR(g_vec2_angle(turned, east), pi / 3, 1e-12);
    EXPECT_NEAR(g_vec2_angle(east, north), -pi / 2, 1e-12);
}

TEST(Vectors, NormalsAndCircles)
{
    VEC3 p = {0, 0, 1}, q = {1, 0, 1}, r = {0, 1, 1}, n;
    EXPECT_EQ(g_vec3_get_normal_to_plane(n, p, q, r), 1);
    expect_vec3(n, 0, 0, 1);
    EXPECT_NE(printed(2, [&] { EXPECT_EQ(g_vec3_get_normal_to_plane(n, p, q, q), 0); })
                  .find("points colinear\n\tp = ( 0.0000000000,"),
              std::string::npos);
    expect_vec3(n, 0, 0, 0);
    EXPECT_EQ(g_vec3_get_normal_to_plane_quietly(n, p, q, q), 0);
    expect_vec3(n, 1, 0, 0);

    VEC3 centre, corner[3] = {{1, 0, 0}, {0, 0, 0}, {0, 1, 0}};
    EXPECT_NEAR(g_vec3_circle(centre, corner), std::sqrt(0.5), 1e-12);
    expect_vec3(centre, 0.5, 0.5, 0);
    VEC3 line[3] = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
    EXPECT_EQ(g_vec3_circle(centre, line), 0);
    expect_vec3(centre, 1, 0, 0);
    VEC3 points[3];
    for (auto &point : points)
        for (double &x : point) x = random_number();
    double radius = g_vec3_circle(centre, points);
    for (auto &point : points) EXPECT_NEAR(g_vec3_dist(centre, point), radius, 1e-9);
}

TEST(Matrices, InversesUndoTheirMatrix)
{
    constexpr int n = 9;
    double **m = g_matrixnn_alloc(n), **inverse = g_matrixnn_alloc(n);
    for (int i = 0; i < n; i++)
        for (int j = 0; j < n; j++) m[i][j] = random_number();
    m[0][0] = 0;
    ASSERT_EQ(g_matrixnn_invert_gauss(n, m, inverse), 1);
    for (int i = 0; i < n; i++)
        for (int j = 0; j < n; j++) {
            double product = 0;
            for (int k = 0; k < n; k++) product += m[i][k] * inverse[k][j];
            EXPECT_NEAR(product, i == j, 1e-10);
        }
    g_matrixnn_free(n, m);
    g_matrixnn_free(n, inverse);

    MATRIX44 a = {{0, 2, 0, 1}, {3, 0, 1, 0}, {0, 0, 5, 2}, {1, 1, 0, 4}}, b, product;
    ASSERT_EQ(g_matrix44_invert_gauss(a, b), 1);
    g_matrix44_mult(product, a, b);
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) EXPECT_NEAR(product[i][j], i == j, 1e-12);
    g_matrix44_mult(b, a, b); // the destination may be a source
    EXPECT_EQ(memcmp(b, product, sizeof b), 0);

    // The block inverse touches nothing but the block.
    MATRIX44 block;
    g_matrix44_set_identity(block);
    block[3][0] = block[0][3] = 7;
    ASSERT_EQ(g_matrix44_inv(a, block), 0);
    EXPECT_EQ(block[3][0] + block[0][3], 14);
    VEC3 v = {1, 2, 3}, image;
    g_matrix44_mult_vec3_0(image, a, v);
    g_matrix44_mult_vec3_0(image, block, image);
    expect_vec3(image, 1, 2, 3);
}

TEST(Matrices, SingularMatricesAreRefused)
{
    MATRIX44 m = {{1, 2, 3, 0}, {2, 4, 6, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}, dst = {{5}};
    EXPECT_EQ(g_matrix44_inv(m, dst), 1);
    EXPECT_EQ(dst[0][0], 5);
    EXPECT_EQ(g_matrix44_invert_gauss(m, dst), 0);

    MATRIX44 flat = {{1, 0, 0, 1}, {0, 1, 0, 2}, {0, 0, 1, 3}, {0, 0, 0, 0}};
    VEC3 v = {1, 1, 1};
    EXPECT_NE(printed(1, [&] { g_matrix44_mult_vec3(flat, v); }).find("Matrix not regular"),
              std::string::npos);
    expect_vec3(v, 2, 3, 4);
    flat[3][3] = 2;
    g_matrix44_mult_vec3(flat, v);
    expect_vec3(v, 1.5, 2.5, 3.5);
}

TEST(Numbers, ValuesAreFoundInTables)
{
    const double up[] = {0, 1, 2}, down[] = {2, 1, 0};
    const struct {
        const double *table;
        double value;
        int index;
        double t;
    } cases[] = {{up, 1.5, 1, 0.5}, {up, 2, 2, 0},     {up, -0.5, 0, -0.5},
                 {up, 2.5, 2, 0.5}, {up, 1, 1, 0},     {down, 1.5, 0, 0.5},
                 {down, 3, 0, 1},   {down, -1, 2, -1}, {down, 0.25, 1, 0.75}};
    for (auto &c : cases) {
        int index;
        double t;
        g_get_vecpos(c.table, 3, c.value, &index, &t);
        EXPECT_EQ(index, c.index) << c.value;
        EXPECT_NEAR(t, c.t, 1e-12) << c.value;
    }
}

TEST(Numbers, ListsAndDivisors)
{
    INT3 triangles[] = {{0, 1, 2}, {2, 1, 3}};
    const int before[] = {2, 1, 2}, after[] = {1, 5, 9};
    EXPECT_EQ(g_vec_change_int3(triangles, 2, before, after, 3), 2);
    const int expected[] = {0, 5, 1, 1, 5, 3};
    EXPECT_EQ(memcmp(triangles, expected, sizeof expected), 0);
    EXPECT_EQ(g_get_vecpos_int(3, triangles[1], 3), 2);
    EXPECT_EQ(g_get_vecpos_int(3, triangles[1], 0), -1);
    EXPECT_EQ(g_vec_max_int(triangles[0], 6), 5);
    EXPECT_EQ(g_vec_min_double(nullptr, 4), 0);

    EXPECT_EQ(g_gcd(12, 18), 6);
    EXPECT_EQ(g_gcd(0, 7), 7);
    EXPECT_EQ(g_gcd(0, 0), 0);
    EXPECT_EQ(g_gcd(INT_MIN, -1), 1);
}
