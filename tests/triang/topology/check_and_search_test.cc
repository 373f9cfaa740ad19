// The check of meshes, and the search for points in them.
#include <climits>
#include <functional>

#include "triang/geometry.hh"

using namespace zl;
using namespace zl::test;

namespace
{

bool contains(const std::string &text, const char *part)
{
    return text.find(part) != std::string::npos;
}

TEST(Check, DescribesSoundMeshes)
{
    Surface2d square = make_square();
    EXPECT_EQ(
        printed(1, [&] { EXPECT_TRUE(send(*square, "check-send")); }),
        "\nCheck: Vertex-, Neighbourfield and Connectivity: ok.\n"
        "\nCheck:                   2 Triangles,      5 Edges,      4 Points;    EPC=1\n"
        "Check: At Boundary:      2 Triangles,      4 Edges,      4 Points;    EPC=0\n"
        "\nCheck: length of longest edge  = 1.41421  (e.g. edge 0 of element 0)"
        "\nCheck: length of shortest edge = 1  (e.g. edge 2 of element 0)"
        "\nCheck: Condition (longest vs. shortest edge of a triangle) = 1.41421  (e.g. element 0)"
        "\nCheck: maximal volume = 0.5  (e.g. element 0)"
        "\nCheck: minimal volume = 0.5  (e.g. element 0)\n");
    EXPECT_EQ(printed(1, [&] { EXPECT_TRUE(send(*square, "check-phase", 0)); }), "");

    Solid cube = linked(make_cube(2));
    EXPECT_EQ(
        printed(1, [&] { EXPECT_TRUE(send(*cube, "check-send")); }),
        "Check:     48 Tetras(max     48),    120 Faces,     98 Edges,    27 Points(   27); EPC=1\n"
        "Check: At Boundary:          48 Triangles,     72 Edges,   26 Points; EPC=2\n"
        "Check: Condition (longest vs. shortest edge of a tetrahedron): 1.732e+00\n");
}

TEST(Check, TellsWhatIsWrongWithASurface)
{
    const struct {
        void (*damage)(TRIANG2D *);
        bool passes;
        const char *finding;
    } cases[] = {
        {[](TRIANG2D *t) { t->vertex[1][1] = 4; }, false, "Vertex index (4) out of range [0-4]"},
        {[](TRIANG2D *t) { t->neighbour[0][1] = INT_MIN; }, false, "Neighbour index (-2147483648)"},
        {[](TRIANG2D *t) { t->neighbour[0][1] = -5; }, true, "ok."},
        {[](TRIANG2D *t) { t->number_of_points = -1; }, false, "Number_of_points < 0"},
        {[](TRIANG2D *t) { t->neighbour[1][1] = -1; }, true, "No opposite vertex found on side 0"},
        {[](TRIANG2D *t) { t->number_of_elements = 1, t->neighbour[0][0] = -1; }, true,
         "vertex 3 not used"},
        {[](TRIANG2D *t) { t->x[3] = t->y[3] = 0.2; }, false,
         "Triangle 0 and its neighbour 1 are in"},
        {[](TRIANG2D *t) { t->x[3] = t->y[3] = 0.5; }, false,
         "Triangle No. 1 not a straight line?"},
    };
    for (const auto &each : cases)
        for (double size : {1.0, 1e-5}) {
            Surface2d square = make_square();
            each.damage(square);
            for (double *axis : {square->x, square->y})
                for (int i = 0; i < 4; i++) axis[i] *= size;
            const std::string text = printed(1, [&] {
                EXPECT_EQ(bool(send(*square, "check-send")), each.passes) << each.finding;
            });
            EXPECT_TRUE(contains(text, each.finding)) << text;
        }
}

TEST(Check, FindsInvertedAndFlatTetrahedra)
{
    Solid cube = linked(make_cube(2));
    cube->x[13] = 1; // the centre
    printed(1, [&] { EXPECT_TRUE(send(*cube, "check-send")); });
    EXPECT_TRUE(contains(printed(1, [&] { send(*cube, "check-phase", 7); }), "complanar?"));
    cube->x[13] = 1.5;
    EXPECT_TRUE(contains(printed(1, [&] { EXPECT_FALSE(send(*cube, "check-send")); }),
                         "and it's opposite-vertex"));
}

template <class Mesh> void expect_found(Mesh *mesh, const Vec3 &point, int &element)
{
    double coords[4];
    EXPECT_EQ(printed(1, [&] { send(mesh, "search", point.v, coords, &element); }), "");
    ASSERT_GE(element, 0);
    Vec3 found;
    for (size_t k = 0; k < std::size(mesh->vertex[0]); k++) {
        EXPECT_GE(coords[k], -1e-12);
        found += coords[k] * point_at(mesh, mesh->vertex[element][k]);
    }
    EXPECT_LT(length(found - point), 1e-5);
}

TEST(Search, FindsPointsByWalkAndByScan)
{
    Surface2d sheet = make_sheet(9, 0.2);
    Solid cube = linked(make_cube(3));
    std::mt19937 random(1);
    int triangle = 0, tetrahedron = 0;
    for (int i = 0; i < 300; i++) { // many of them on sides
        Vec3 point = Vec3(random() % 31, random() % 31, random() % 31) / 30;
        if (i % 2) triangle = tetrahedron = -1;
        expect_found(*cube, point, tetrahedron);
        point[2] = 0;
        expect_found(*sheet, point, triangle);
    }
}

TEST(Search, GetsPastFlatTrianglesAndTellsOfPointsOutside)
{
    Surface2d mesh =
        linked(make_surface({{0, 0, 0}, {2, 0, 0}, {1, 0, 0}, {1, -1, 0}}, {{0, 1, 2}, {1, 0, 3}}));
    double coords[3];
    int element = 0;
    EXPECT_TRUE(
        contains(printed(1, [&] { send(*mesh, "search", Vec3(1, -0.5, 0).v, coords, &element); }),
                 "nicht invertierbar"));
    EXPECT_EQ(element, 1);
    for (double y : {3.0, double(NAN)}) {
        element = 1;
        EXPECT_TRUE(
            contains(printed(1, [&] { send(*mesh, "search", Vec3(1, y, 0).v, coords, &element); }),
                     " Fehler in search2d_global: Punkt nicht gefunden 1.000000 "));
        EXPECT_EQ(element, -1);
    }
}

} // namespace
