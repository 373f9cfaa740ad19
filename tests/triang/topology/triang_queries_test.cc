// Questions about a unit square of two triangles, 0-1-2 and 1-3-2.
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

#include "math/linear/diameter.hh"
#include "printed.hh"
#include "zolpa.h"

using namespace zl;
using std::numbers::pi;

namespace
{

struct Square : testing::Test {
    double x[4] = {0, 1, 0, 1}, y[4] = {0, 0, 1, 1}, z[4] = {0, 0, 0, 0};
    INT3 vertex[2] = {{0, 1, 2}, {1, 3, 2}}, neighbour[2] = {{1, -1, -1}, {-1, 0, -1}};
    TRIANG2D square = {};
    TRIANG1D line = {};

    Square()
    {
        square.number_of_points = square.max_number_of_points = 4;
        square.x = x;
        square.y = y;
        square.z = z;
        square.number_of_elements = square.max_number_of_elements = 2;
        square.vertex = vertex;
        square.neighbour = neighbour;
        line.number_of_points = 4;
        line.x = x;
        line.y = y; // planar: no z
    }
};

TEST(TriangQueries, TheDiameterIsThatOfTheTwoFarthestPoints)
{
    std::mt19937 random(5);
    std::normal_distribution<double> normal;
    for (bool on_sphere : {false, true}) {
        std::vector<Vec3> points(500);
        double largest = 0;
        for (Vec3 &point : points) {
            point = Vec3(normal(random), normal(random), normal(random));
            if (on_sphere) point = unit(point);
            for (const Vec3 &other : points) largest = std::max(largest, length(point - other));
        }
        EXPECT_DOUBLE_EQ(diameter_of(points), largest);
    }
}

} // namespace

TEST_F(Square, DistancesAndAngles)
{
    const double diagonal = std::sqrt(2);
    EXPECT_DOUBLE_EQ(g_triang2d_get_edge_length(&square, 0, 0), diagonal);
    EXPECT_DOUBLE_EQ(g_triang2d_get_vertex_angle(&square, 0, 0), pi / 2);
    EXPECT_DOUBLE_EQ(g_triang2d_get_vertex_angle(&square, 0, 1), pi / 4);
    EXPECT_DOUBLE_EQ(g_triang2d_get_size(&square), diagonal);
    EXPECT_DOUBLE_EQ(g_triang1d_get_length(&line), 2 + diagonal);
    z[3] = 1; // the distance of 0 and 3 is now the root of 3, whose square is not exactly 3
    EXPECT_EQ(g_triang2d_point_equal(&square, 0, 3, std::sqrt(3)), 1);
    EXPECT_EQ(g_triang2d_point_equal(&square, 0, 3, 1.7), 0);
}

TEST_F(Square, NearestPoints)
{
    const VEC3 middle = {0.5, 0.5, 0}, corner = {0.9, 0.8, 0}, far = {1e11, 0, 0};
    EXPECT_EQ(g_triang2d_get_cls_pnt(&square, middle), 0);
    EXPECT_EQ(g_triang2d_get_cls_pnt(&square, corner), 3);
    EXPECT_EQ(g_triang2d_get_cls_not(&square, corner, 3), 1);
    EXPECT_EQ(g_triang2d_get_cls_pnt(&square, far), -1);
}

TEST_F(Square, Neighbours)
{
    EXPECT_EQ(g_get_triangle_with_edge(&square, 2, 3), 1);
    EXPECT_EQ(g_get_triangle_with_edge(&square, 1, 2), 0);
    EXPECT_EQ(g_get_triangle_with_edge(&square, 0, 3), -1);
    EXPECT_EQ(g_get_opposite_vertex(&square, 0, 0), 1);
    EXPECT_EQ(g_get_opposite_vertex(&square, 0, 1), -1);
    EXPECT_EQ(g_get_opp_vertex(vertex[1], 1, 2), 3);
    EXPECT_EQ(g_get_opp_vertex_ind(vertex[1], 1, 2), 1);
    neighbour[0][0] = 99;
    EXPECT_EQ(printed(1, [&] { EXPECT_EQ(g_get_opposite_vertex(&square, 0, 0), -1); }),
              "g_get_opposite_vertex: heavy error in connectivity\n");
}

TEST_F(Square, LineMeetsPlane)
{
    // The line from 0 to 3 meets the plane that contains the points 1 and 2 and is upright there.
    double px[] = {0, 1, 0, 1, 1}, py[] = {0, 0, 1, 1, 0}, pz[] = {0, 0, 0, 2, 1};
    square.number_of_points = 5;
    square.x = px;
    square.y = py;
    square.z = pz;
    VEC3 out;
    EXPECT_EQ(g_line_plane_intersect(&square, 0, 3, 1, 2, 4, out), 0);
    EXPECT_DOUBLE_EQ(out[0], 0.5);
    EXPECT_DOUBLE_EQ(out[1], 0.5);
    EXPECT_DOUBLE_EQ(out[2], 1);
    EXPECT_NE(
        printed(1, [&] { EXPECT_EQ(g_line_plane_intersect(&square, 1, 4, 1, 2, 4, out), 1); }), "");
}

TEST_F(Square, BadArgumentsAreReported)
{
    VEC3 out;
    EXPECT_EQ(printed(1, [&] { EXPECT_EQ(g_vec3_assign_triang_node(out, &square, 4), 0); }),
              "g_vec3_assign_triang_node: error occurred\n");
    EXPECT_EQ(g_vec3_assign_triang_node(out, &line, 3), 1);
    EXPECT_EQ(out[2], 0);
    EXPECT_NE(printed(1, [&] { EXPECT_EQ(g_triang2d_get_vertex_angle(&square, 0, 3), -1); }), "");
    EXPECT_NE(printed(1, [&] { EXPECT_EQ(g_triang2d_get_size(nullptr), -1); }), "");
    EXPECT_EQ(printed(2, [&] { EXPECT_EQ(g_triang2d_point_equal(&square, 0, 4, 9), 0); }),
              "g_triang2d_point_equal: q = 4 out of range [0, 3]\n");
    line.number_of_points = 0;
    EXPECT_EQ(g_triang1d_get_length(&line), -1);
}
