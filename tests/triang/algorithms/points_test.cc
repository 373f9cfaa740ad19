// What moves, measures, joins and mixes the points of polygons and triangulations.
#include <cmath>
#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "math/linear/box.hh"
#include "printed.hh"
#include "triang/mesh.hh"
#include "triang/storage/triang_point.hh"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::test;

namespace
{

double area(const TRIANG2D *mesh)
{
    double area = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) area += tr2d_volume(mesh, e);
    return area;
}

void flatten(auto *t)
{
    t->z = double_free(t->z, t->max_number_of_points);
}

} // namespace

TEST(Boxes, CountOnlyWhatIsUsed)
{
    TRIANG2D *square = make_square();
    send(square, "list-alloc", 5, 3);
    square->number_of_points = 5;
    square->x[4] = square->y[4] = square->z[4] = 100;
    flatten(square);
    Box box(square);
    EXPECT_EQ(box.min, Vec3(0, 0, 0));
    EXPECT_EQ(box.max, Vec3(1, 1, 0));
    square->number_of_elements = 0;
    EXPECT_EQ(Box(square).min, Vec3(1e37, 1e37, 1e37));
    TRIANG3D *cube = make_cube(1);
    EXPECT_EQ(Box(cube).max, Vec3(1, 1, 1));
    send(square, "delete");
    send(cube, "delete");
}

TEST(Boxes, CentreAndScale)
{
    TRIANG2D *square = make_square();
    for (int i = 0; i < 4; i++) square->x[i] = 4 * square->x[i] + 1;
    send(square, "center-send");
    EXPECT_EQ(Box(square).min, Vec3(-2, -0.5, 0));
    send(square, "normalize-send");
    EXPECT_EQ(Box(square).max, Vec3(1, 0.25, 0));
    std::fill_n(square->x, 4, 7);
    std::fill_n(square->y, 4, 7);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(square, "normalize-send")); }),
              "triang2d_normalize_send: found negative or zero scaling factor");
    square->vertex[0][0] = 4;
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(square, "center-send")); }),
              "an element refers to a point that does not exist");
    send(square, "delete");
}

// Planar objects stay planar in their plane, and get a z when they leave it.
TEST(Maps, KeepShapesWhole)
{
    const double c = std::cos(1), s = std::sin(1);
    MATRIX44 in_plane = {{c, -s, 0, 5}, {s, c, 0, 0}, {0, 0, 1, 0}, {7, 7, 7, 7}};
    MATRIX44 tilted = {{1, 0, 0, 0}, {0, c, -s, 0}, {0, s, c, 2}, {0, 0, 0, 1}};
    TRIANG2D *square = make_square();
    flatten(square);
    send(square, "matrix-mult", in_plane);
    EXPECT_EQ(square->z, nullptr);
    EXPECT_NEAR(area(square), 1, 1e-14);
    send(square, "model", tilted);
    EXPECT_NEAR(area(square), 1, 1e-14);
    EXPECT_NE(square->z[3], square->z[0]);
    const Vec3 way = {1, 2, 3}, before = point_at(square, 3);
    send(square, "translate", way);
    EXPECT_EQ(point_at(square, 3), before + way);
    EXPECT_TRUE(send(square, "model", nullptr));

    TRIANG1D *line = make_line({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    flatten(line);
    send(line, "matrix-mult", tilted);
    EXPECT_NEAR(length(point_at(line, 3) - point_at(line, 0)), 1, 1e-14);
    send(line, "close-send");
    EXPECT_EQ(point_at(line, 3), point_at(line, 0));
    send(square, "delete");
    send(line, "delete");
}

TEST(Merge, Polygons)
{
    TRIANG1D *line = make_line({{0, 0, 0}, {1, 0, 0}}), *next = make_line({{1, 0, 0}, {1, 1, 0}});
    TRIANG1D *empty = make_line({});
    send(empty, "merge", line);
    send(empty, "merge", next);
    EXPECT_EQ(empty->number_of_points, 3);
    EXPECT_EQ(point_at(empty, 2), Vec3(1, 1, 0));
    next->y[0] = 0.001;
    std::string gap = printed(2, [&] { EXPECT_FALSE(send(line, "merge", next)); });
    EXPECT_NE(gap.find("dist = 1e-06\nfirst = (   1.0000000000,    0.0010000000,"), gap.npos);
    flatten(next);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(line, "merge", next)); }),
              "triang1d_merge: z coordinates can't be merged");
    for (auto *t : {line, next, empty}) send(t, "delete");
}

TEST(Merge, Triangulations)
{
    TRIANG2D *square = make_square(), *other = make_square();
    send(square, "merge", other);
    EXPECT_EQ(square->number_of_points, 8);
    EXPECT_EQ(square->vertex[3][1], 7);
    EXPECT_EQ(square->neighbour[2][0], 3);
    EXPECT_EQ(square->neighbour[2][1], -1);
    EXPECT_DOUBLE_EQ(area(square), 2);

    // A borrower gets arrays of its own first.
    TRIANG2D *borrower = send(Triang2d, "new-instance", "borrower");
    borrower->number_of_points = borrower->max_number_of_points = 4;
    borrower->number_of_elements = borrower->max_number_of_elements = 2;
    borrower->x = other->x, borrower->y = other->y, borrower->z = other->z;
    borrower->vertex = other->vertex;
    borrower->borrowed = 1;
    send(borrower, "merge", other);
    EXPECT_DOUBLE_EQ(area(borrower), 2);
    EXPECT_EQ(borrower->neighbour, nullptr);
    EXPECT_EQ(other->number_of_points, 4);
    for (auto *t : {square, other, borrower}) send(t, "delete");
}

TEST(Merge, UnusedPointsAreRemoved)
{
    TRIANG2D *mesh = make_surface(
        {{0, 0, 9}, {0, 0, 0}, {1, 0, 0}, {5, 5, 5}, {0, 1, 0}, {7, 7, 7}}, {{2, 4, 1}});
    send(mesh, "list-growto", 10, 10);
    send(mesh, "optimize-mem-send");
    EXPECT_EQ(mesh->number_of_points, 3);
    EXPECT_EQ(mesh->max_number_of_points, 3);
    EXPECT_EQ(mesh->max_number_of_elements, 1);
    EXPECT_TRUE(std::ranges::equal(mesh->vertex[0], INT3{1, 2, 0}));
    EXPECT_DOUBLE_EQ(area(mesh), 0.5);
    send(mesh, "delete");
}

TEST(Interpolation, BetweenTwoStates)
{
    TRIANG2D *a = make_square(), *b = make_square();
    TRIANG2D *between = send(Triang2d, "new-instance", "interpol");
    flatten(a);
    for (int i = 0; i < 4; i++) b->z[i] = 4;
    b->vertex[0][0] = 3;
    send(between, "interpol", a, b, 0.25);
    EXPECT_EQ(point_at(between, 3), Vec3(1, 1, 1));
    EXPECT_EQ(between->vertex[0][0], 0);
    send(between, "interpol-fac", a, b, 1.0, 1.0);
    EXPECT_EQ(point_at(between, 3), Vec3(2, 2, 4));
    send(between, "smart-interpol", b, a, 0.25);
    EXPECT_EQ(point_at(between, 3), Vec3(1, 1, 3));
    send(between, "interpol", a, nullptr, 0.0);
    EXPECT_TRUE(same(between, a));
    send(b, "interpol", a, b, 0.5); // into one of the two
    EXPECT_EQ(point_at(b, 3), Vec3(1, 1, 2));
    EXPECT_EQ(reported([&] { send(between, "interpol", nullptr, b, 0.5); }),
              "no triang1d structure to interpolate");

    TRIANG1D *line = make_line({{0, 0, 0}, {1, 0, 0}}), *longer = make_line({{1, 0, 0}, {}, {}});
    TRIANG1D *state = make_line({});
    send(state, "interpol", line, longer, 0.5);
    EXPECT_EQ(point_at(state, 0), Vec3());
    EXPECT_EQ(state->number_of_points, 2);
    for (void *t :
         {(void *)a, (void *)b, (void *)between, (void *)line, (void *)longer, (void *)state})
        send(t, "delete");
}

TEST(Normals, AreWeightedByAngles)
{
    // The corner of a cube, whose three faces are cut into unequal numbers of triangles.
    TRIANG2D *corner = make_surface({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}},
                                    {{0, 1, 2}, {0, 2, 3}, {0, 4, 1}, {0, 3, 4}, {1, 1, 2}});
    VEC3 *normals = send(corner, "get-vertex-wnormals", nullptr);
    for (double part : normals[0]) EXPECT_NEAR(part, std::sqrt(1 / 3.), 1e-12);
    vec3_free(normals, corner->max_number_of_points);
    VEC3 faces[5];
    std::string report = printed(2, [&] { send(corner, "get-triangle-normals", faces); });
    EXPECT_EQ(report.find("triang2d_get_triangle_normals: triangle 4 is degenerated\n"), 0u);
    EXPECT_EQ(Vec3(faces[2]), Vec3(0, 1, 0));
    EXPECT_EQ(Vec3(faces[4]), Vec3(1, 0, 0));
    send(corner, "delete");
}

TEST(Normals, AreDrawnInRed)
{
    RecordingDevice device;
    TRIANG2D *square = make_square();
    const double height = 2;
    send(square, "draw-normals", &height);
    ASSERT_EQ(device.lines.size(), 2u);
    for (const Line &line : device.lines) {
        EXPECT_NEAR(length(line.to - line.from - Vec3(0, 0, height)), 0, 1e-12);
        EXPECT_EQ(line.color, Vec3(1, 0, 0));
    }
    flatten(square);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(square, "draw-normals-disp")); }),
              "Z-Component must be different from NIL");
    send(square, "delete");
}

TEST(Points, WithoutPlacesAreReported)
{
    for (CLASS *isa : {Triang1d, Triang2d, Triang3d}) {
        TRIANG1D *mesh = send(isa, "new-instance", "mesh");
        TRIANG1D *between = send(isa, "new-instance", "interpol");
        mesh->number_of_points = 5;
        MATRIX44 m;
        g_matrix44_set_identity(m);
        const std::pair<const char *, std::function<bool()>> messages[] = {
            {"hardcopy", [&] { return bool(send(mesh, "hardcopy")); }},
            {"matrix-mult", [&] { return bool(send(mesh, "matrix-mult", m)); }},
            {"interpol", [&] { return bool(send(between, "interpol", mesh, mesh, 0.5)); }},
            {"point-disp", [&] { return bool(send(mesh, "point-disp")); }},
            {"refine-moving-object", [&] { return bool(send(mesh, "refine-moving-object", 0.5)); }},
            {"show-send", [&] { return bool(send(mesh, "show-send")); }}};
        for (const auto &[name, is_answered] : messages) {
            if (!send(isa, "find-method", name)) continue;
            EXPECT_NE(reported([&] { EXPECT_FALSE(is_answered()); }), "") << isa->name << name;
        }
        mesh->number_of_points = 0;
        send(mesh, "delete");
        send(between, "delete");
    }
}
