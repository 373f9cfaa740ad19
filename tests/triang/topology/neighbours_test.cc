// Neighbours, edges and orientation, held against what geometry says of surfaces and solids.
#include <climits>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

#include "printed.hh"
#include "triang/mesh.hh"
#include "zolpa/kernel/value_lists.h"

using namespace zl;
using namespace zl::test;

namespace
{

int boundary_sides(const auto *mesh)
{
    int sides = 0;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int across : mesh->neighbour[e]) sides += across < 0;
    return sides;
}

int euler_characteristic(TRIANG2D *mesh)
{
    LIST_OF_INST *lists = send(mesh, "make-edge-conn");
    int ends = 0;
    for (int i = 0; i < lists->number; i++)
        ends += reinterpret_cast<LIST_OF_INT *>(lists->entries[i])->number;
    send(lists, "delete");
    return mesh->number_of_points - ends / 2 + mesh->number_of_elements;
}

// By the theorem of Gauss; negative when the surface is turned inside out.
double enclosed_volume(const TRIANG2D *mesh)
{
    double volume = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const int *v = mesh->vertex[e];
        const double *x = mesh->x, *y = mesh->y, *z = mesh->z;
        volume += x[v[0]] * (y[v[1]] * z[v[2]] - y[v[2]] * z[v[1]]) +
                  x[v[1]] * (y[v[2]] * z[v[0]] - y[v[0]] * z[v[2]]) +
                  x[v[2]] * (y[v[0]] * z[v[1]] - y[v[1]] * z[v[0]]);
    }
    return volume / 6;
}

// The definition: another element with all points of the side opposite corner k.
template <class Mesh> int find_neighbour(const Mesh *mesh, int e, int k, bool highest)
{
    constexpr int corners = sizeof(*mesh->vertex) / sizeof(int);
    std::vector<int> side;
    for (int i = 1; i < corners; i++) side.push_back(mesh->vertex[e][(k + i) % corners]);
    std::sort(side.begin(), side.end());
    if (std::adjacent_find(side.begin(), side.end()) != side.end()) return -1;
    int found = -1;
    for (int f = 0; f < mesh->number_of_elements; f++) {
        const int *other = mesh->vertex[f];
        bool has_all = std::all_of(side.begin(), side.end(), [=](int point) {
            return std::find(other, other + corners, point) != other + corners;
        });
        if (has_all && f != e && (found < 0 || highest)) found = f;
    }
    return found;
}

template <class Mesh> void fill_at_random(Mesh *mesh, int points, int elements, unsigned seed)
{
    std::mt19937 random(seed);
    send(mesh, "list-growto", points, elements);
    mesh->number_of_points = points;
    mesh->number_of_elements = elements;
    for (int e = 0; e < elements; e++)
        for (int &corner : mesh->vertex[e]) corner = random() % points;
}

template <class Mesh> void expect_neighbours(Mesh *mesh, const char *method, bool highest)
{
    send(mesh, method);
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < int(std::size(mesh->vertex[e])); k++)
            ASSERT_EQ(mesh->neighbour[e][k], find_neighbour(mesh, e, k, highest))
                << method << ": element " << e << ", side " << k;
}

} // namespace

// Among few points many elements collapse or share their sides with several others.
TEST(Neighbours, AreThoseOfTheDefinition)
{
    TRIANG2D *surface = send(Triang2d, "new-instance", "surface");
    TRIANG3D *solid = send(Triang3d, "new-instance", "solid");
    for (int points : {3, 6, 12, 40}) {
        fill_at_random(surface, points, 100, points);
        expect_neighbours(surface, "identify-nbs-send", true);
        expect_neighbours(surface, "make-neighbour-send", false);
        fill_at_random(solid, points, 100, points);
        expect_neighbours(solid, "identify-nbs-send", true);
    }
    send(surface, "delete");
    send(solid, "delete");
}

TEST(Neighbours, OfSurfacesAndSolids)
{
    TRIANG2D *torus = make_torus(100, 80), *square = make_square();
    send(torus, "identify-nbs-send");
    EXPECT_EQ(boundary_sides(torus), 0);
    EXPECT_EQ(euler_characteristic(torus), 0);
    EXPECT_EQ(euler_characteristic(square), 1);
    for (int e = 0; e < torus->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            int back = tr2d_opposite_vertex(torus, e, k);
            ASSERT_EQ(torus->neighbour[torus->neighbour[e][k]][back], e);
        }
    EXPECT_EQ(tr2d_opposite_vertex(square, 0, 1), -1);
    EXPECT_EQ(tr2d_opposite_vertex(square, 0, 3), INT_MIN);

    TRIANG3D *cube = make_cube(5);
    send(cube, "identify-nbs-send");
    EXPECT_EQ(boundary_sides(cube), 6 * 5 * 5 * 2);
    double volume = 0;
    for (int e = 0; e < cube->number_of_elements; e++) volume += std::abs(tr3d_volume(cube, e));
    EXPECT_NEAR(volume, 1, 1e-12);
    send(torus, "delete");
    send(square, "delete");
    send(cube, "delete");
}

// They choose the curves of a boundary, for example.
TEST(Neighbours, BordersKeepTheirCodes)
{
    TRIANG2D *square = make_square();
    TRIANG3D *cube = make_cube(1);
    send(cube, "identify-nbs-send");
    const int outer = std::ranges::find(cube->neighbour[0], -1) - cube->neighbour[0];
    cube->neighbour[0][outer] = -3;
    send(cube, "identify-nbs-send");
    EXPECT_EQ(cube->neighbour[0][outer], -3);
    for (const char *method : {"identify-nbs-send", "make-neighbour-send"}) {
        send(square, method);
        square->neighbour[0][1] = -2;
        square->neighbour[1][2] = -5;
        send(square, method);
        EXPECT_TRUE(std::ranges::equal(square->neighbour[0], INT3{1, -2, -1}));
        EXPECT_TRUE(std::ranges::equal(square->neighbour[1], INT3{-1, 0, -5}));
        // Two sides that meet have no codes, also after they are parted.
        const int corner = std::exchange(square->vertex[1][0], 0);
        send(square, method);
        square->vertex[1][0] = corner;
        send(square, method);
        EXPECT_EQ(square->neighbour[0][1], -1) << method;
        // Other triangles have taken the places of these.
        square->neighbour[0][1] = -2;
        square->vertex[1][1] = 0;
        square->vertex[1][2] = 0;
        send(square, method);
        EXPECT_EQ(square->neighbour[0][1], -1) << method;
        std::ranges::copy(INT3{1, 3, 2}, square->vertex[1]);
    }
    send(square, "delete");
    send(cube, "delete");
}

TEST(Neighbours, UnsoundMeshesAreRefused)
{
    TRIANG2D *square = make_square();
    for (int corner : {4, -1, INT_MIN}) {
        square->vertex[1][1] = corner;
        for (const char *method : {"identify-nbs-send", "make-neighbour-send", "make-triangle-conn",
                                   "sort-points-send", "optimize-mem-send", "switch-orient-send"}) {
            std::string message = reported([&] { EXPECT_FALSE(send(square, method)); });
            EXPECT_EQ(message, "an element refers to a point that does not exist") << method;
        }
        EXPECT_EQ(tr2d_volume(square, 1), 0);
    }
    square->vertex[1][1] = 2;
    square->neighbour[0][0] = 2;
    std::string message = reported([&] { EXPECT_FALSE(send(square, "orient-send")); });
    EXPECT_EQ(message, "an element refers to a neighbour that does not exist");
    send(square, "delete");
}

TEST(Orientation, SpreadsFromTheFirstTriangle)
{
    TRIANG2D *torus = make_torus(300, 300);
    const double volume = enclosed_volume(torus);
    EXPECT_NEAR(volume, 6 * M_PI * M_PI, 0.05);
    int turned = 0;
    for (int e = 1; e < torus->number_of_elements; e += 1 + e % 3, turned++)
        std::swap(torus->vertex[e][0], torus->vertex[e][2]);
    torus->neighbour = int3_free(torus->neighbour, torus->max_number_of_elements);
    auto orient = [&] { send(torus, "orient-send"); };
    const std::string of_all = " of 180000 triangles\n";
    EXPECT_EQ(printed(1, orient), "orient: changed " + std::to_string(turned) + of_all);
    EXPECT_NEAR(enclosed_volume(torus), volume, 1e-9);
    EXPECT_EQ(printed(1, orient), "orient: changed 0" + of_all);

    MATRIX44 mirror = {{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    send(torus, "matrix-mult", mirror);
    EXPECT_NEAR(enclosed_volume(torus), -volume, 1e-9);
    std::string output = printed(1, [&] { send(torus, "switch-orient-send"); });
    EXPECT_EQ(output, "switch-orient: changed 179999" + of_all);
    EXPECT_NEAR(enclosed_volume(torus), volume, 1e-9);
    send(torus, "delete");
}

// A band with half a turn has no orientation, an empty mesh nothing to orient.
TEST(Orientation, EndsOnEverySurface)
{
    TRIANG2D *band =
        make_mesh<TRIANG2D>(Triang2d, "band", {{}, {}, {}, {}, {}, {}},
                            {{0, 1, 3}, {1, 4, 3}, {1, 2, 4}, {2, 5, 4}, {2, 3, 5}, {3, 0, 5}});
    EXPECT_TRUE(send(band, "orient-send"));
    send(band, "reset");
    EXPECT_EQ(printed(1, [&] { send(band, "switch-orient-send"); }),
              "switch-orient: changed 0 of 0 triangles\n");
    EXPECT_TRUE(send(band, "identify-nbs-send"));
    send(band, "delete");
}
