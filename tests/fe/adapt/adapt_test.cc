// Refinement and coarsening, checked against geometry.
#include <map>
#include <random>
#include <set>

#include "objects.hh"
#include "printed.hh"
#include "triang/mesh.hh"
#include "triang/storage/triang_point.hh"
#include "zolpa/fe.h"
#include "zolpa/kernel/textdev.h"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"

using namespace zl;
using namespace zl::test;

namespace
{

template <class Mesh> constexpr int corners = sizeof(*Mesh::vertex) / sizeof(int);

double linear(const Vec3 &p)
{
    return 1 + 2 * p[0] - 3 * p[1] + 5 * p[2];
}

// An adaptive copy of a mesh, which is deleted. It carries a linear function.
template <class Mesh> Mesh *adaptive(auto *plain)
{
    Mesh *mesh = send(corners<Mesh> == 3 ? Adapt2d : Adapt3d, "new-instance", "mesh");
    send(mesh, "list-alloc", plain->number_of_points, plain->number_of_elements);
    mesh->size_of_data = plain->number_of_points * sizeof(double);
    mesh->data = g_mem_alloc(mesh->size_of_data);
    for (int i = 0; i < plain->number_of_points; i++) {
        add_points(mesh, {{plain->x[i], plain->y[i], plain->z[i]}});
        static_cast<double *>(mesh->data)[i] = linear(point_at(mesh, i));
    }
    mesh->number_of_elements = plain->number_of_elements;
    memcpy(mesh->vertex, plain->vertex, mesh->number_of_elements * sizeof *mesh->vertex);
    mesh->dimension_of_value = mesh->polynomial_order = 1;
    if constexpr (corners<Mesh> == 3)
        mesh->f = fe2d_function;
    else
        mesh->f = fe3d_function;
    send(plain, "delete");
    send(mesh, "identify-nbs-send");
    return mesh;
}

// Moves the points and numbers the corners at random, so that neighbours prefer different edges.
template <class Mesh> Mesh *shaken(Mesh *mesh, double amount, std::mt19937 &random)
{
    std::uniform_real_distribution shift(-amount, amount);
    for (double *array : {mesh->x, mesh->y, mesh->z})
        for (int i = 0; i < mesh->number_of_points; i++) array[i] += shift(random);
    for (int e = 0; e < mesh->number_of_elements; e++)
        std::ranges::shuffle(mesh->vertex[e], random);
    return mesh;
}

template <class Mesh> double measure(const Mesh *mesh, const std::vector<int> &points)
{
    auto edge = [&](int k) { return point_at(mesh, points[k]) - point_at(mesh, points[0]); };
    if (points.size() == 2) return length(edge(1));
    const Vec3 normal = cross(edge(1), edge(2));
    return points.size() == 3 ? length(normal) / 2 : std::abs(dot(normal, edge(3))) / 6;
}

// A hanging point would leave sides without a partner, and so add to the boundary.
struct Size {
    double inside = 0, boundary = 0;
};

template <class Mesh> Size checked_size(Mesh *mesh)
{
    Size size;
    std::map<std::vector<int>, std::vector<std::pair<int, int>>> sides;
    std::set<int> used;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const std::vector<int> points(mesh->vertex[e], mesh->vertex[e] + corners<Mesh>);
        size.inside += measure(mesh, points);
        used.insert(points.begin(), points.end());
        for (int k = 0; k < corners<Mesh>; k++) {
            std::vector<int> side = points;
            side.erase(side.begin() + k);
            std::ranges::sort(side);
            sides[side].push_back({e, mesh->neighbour[e][k]});
        }
    }
    int wrong_links = 0, wrong_values = 0;
    for (const auto &[side, at] : sides) {
        if (at.size() == 1) size.boundary += measure(mesh, side);
        wrong_links += at.size() == 1 ? at[0].second >= 0
                                      : at[0].second != at[1].first || at[1].second != at[0].first;
    }
    for (int point : used)
        wrong_values += std::abs(static_cast<double *>(mesh->data)[point] -
                                 linear(point_at(mesh, point))) > 1e-9;
    EXPECT_EQ(wrong_links, 0);
    EXPECT_EQ(wrong_values, 0);
    EXPECT_EQ(int(used.size()), mesh->number_of_points);
    return size;
}

template <class Mesh> void expect_size(Mesh *mesh, Size size)
{
    const Size now = checked_size(mesh);
    EXPECT_NEAR(now.inside, size.inside, 1e-9);
    EXPECT_NEAR(now.boundary, size.boundary, 1e-9);
}

template <class Mesh> bool adapt(Mesh *mesh, int flag, auto is_marked)
{
    for (int e = 0; e < mesh->number_of_elements; e++)
        mesh->refine[e].flag = is_marked(e) ? flag : 0;
    if (flag == G_REFINE) return bool(send(mesh, "refine-local"));
    return bool(send(mesh, corners<Mesh> == 3 ? "coarsen-local" : "coarse-local"));
}

template <class Mesh> void coarsen_fully(Mesh *mesh)
{
    for (int before = 0; before != mesh->number_of_elements;) {
        before = mesh->number_of_elements;
        send(mesh, corners<Mesh> == 3 ? "coarsen-global-send" : "coarse-global-send");
    }
}

// Refines and coarsens at random, stores the mesh, and coarsens what was read.
template <class Mesh> void stir(Mesh *mesh, std::mt19937 &random)
{
    const Size size = checked_size(mesh);
    const int points = mesh->number_of_points, elements = mesh->number_of_elements;
    for (int step = 0; step < 8; step++) {
        const int flag = step % 3 < 2 ? G_REFINE : G_COARSEN;
        ASSERT_TRUE(adapt(mesh, flag, [&](int e) { return !e || random() % 12 == 0; }));
        expect_size(mesh, size);
    }
    EXPECT_GT(mesh->number_of_elements, elements);
    const std::string path = testing::TempDir() + "adaptive" + std::to_string(getpid());
    Mesh *read = nullptr;
    g_batch_mode = 1;
    ASSERT_TRUE(write_object(path, mesh) && read_object(path, &read));
    remove(path.c_str());
    read->f = mesh->f;
    coarsen_fully(read);
    expect_size(read, size);
    EXPECT_EQ(read->number_of_points, points);
    EXPECT_EQ(read->number_of_elements, elements);
    send(read, "delete");
    send(mesh, "delete");
}

TEST(Adaptive, StaysConformingAndCoarsensBack)
{
    std::mt19937 random(1);
    for (int round = 0; round < 4; round++) {
        stir(adaptive<ADAPT2D>(shaken(make_torus(9, 5), 0.2, random)), random);
        stir(adaptive<ADAPT2D>(shaken(make_square(), 0.2, random)), random);
        stir(adaptive<ADAPT3D>(shaken(make_cube(2), 0.02 * round, random)), random);
    }
}

// Elements that are flat or tangled have their longest edges anywhere.
TEST(Adaptive, TetrahedraOfAnyShapeEndConforming)
{
    std::mt19937 random(2);
    for (int round = 0; round < 30; round++) {
        ADAPT3D *mesh = adaptive<ADAPT3D>(shaken(make_cube(2), 1, random));
        const Size size = checked_size(mesh);
        for (int step = 0; step < 4; step++)
            ASSERT_TRUE(adapt(mesh, G_REFINE, [&](int) { return random() % 10 == 0; }));
        expect_size(mesh, size);
        coarsen_fully(mesh);
        expect_size(mesh, size);
        send(mesh, "delete");
    }
}

// Their history says nothing about the elements that take the places of others.
TEST(Adaptive, GoesOnAfterPointsWereRemoved)
{
    g_batch_mode = 1;
    ASSERT_TRUE(g_project_use("tr2d-edit", 1));
    std::mt19937 random(4);
    auto refine = [&](auto *mesh) {
        for (int step = 0; step < 4; step++)
            adapt(mesh, G_REFINE, [&](int) { return random() % 3 == 0; });
        return mesh;
    };
    for (int round = 0; round < 200; round++) {
        ADAPT2D *square = refine(adaptive<ADAPT2D>(make_square()));
        for (int i = 0; i < 6; i++)
            reported([&] { send(square, "remove", int(random() % square->number_of_points)); });
        const Size size = checked_size(square);
        coarsen_fully(square);
        expect_size(square, size);
        send(square, "delete");
    }
    ADAPT3D *cube = refine(adaptive<ADAPT3D>(shaken(make_cube(2), 0.1, random)));
    const int before = cube->number_of_elements;
    ASSERT_TRUE(send(cube, "collect", 0.2));
    EXPECT_LT(cube->number_of_elements, before);
    EXPECT_TRUE(send(cube, "refine-global-send"));
    send(cube, "delete");
}

TEST(Adapt2d, NumbersHalvesAndCountsLevels)
{
    ADAPT2D *mesh = adaptive<ADAPT2D>(make_square());
    mesh->neighbour[0][1] = -7;
    static std::vector<std::vector<int>> calls;
    mesh->interpol = [](ADAPT2D *, int parent, int a, int b, int middle, int kept, int added) {
        calls.push_back({parent, a, b, middle, kept, added});
    };
    const std::string told =
        printed(1, [&] { adapt(mesh, G_REFINE, [](int e) { return e == 0; }); });
    EXPECT_EQ(told, "refine:      0.1 Kb new point memory allocated\n"
                    "refine:      0.1 Kb new element memory allocated\n");
    EXPECT_EQ(calls, (std::vector<std::vector<int>>{{0, 2, 1, 4, 0, 2}, {1, 1, 2, 4, 1, 3}}));
    const INT3 vertex[] = {{0, 1, 4}, {4, 3, 2}, {0, 4, 2}, {1, 3, 4}};
    const INT3 neighbour[] = {{3, 2, -1}, {-1, 2, 3}, {1, -7, 0}, {1, 0, -1}};
    EXPECT_TRUE(same_array(mesh->vertex, vertex, 4) && same_array(mesh->neighbour, neighbour, 4));
    const REFINE2D first = {1, 2, 1, 1, {1, 0, 2}};
    EXPECT_EQ(memcmp(mesh->refine, &first, sizeof first), 0);

    for (int step = 0; step < 4; step++) send(mesh, "refine-global-send");
    for (int expected : {64, 16, 4, 2}) {
        EXPECT_EQ(mesh->number_of_elements, expected);
        send(mesh, "coarsen-global-send");
    }
    send(mesh, "delete");
}

// In a fan whose spokes grow, each triangle needs the one before it bisected.
TEST(Adapt2d, ClosesAChainThroughTheWholeMesh)
{
    const int count = 200000;
    ADAPT2D *mesh = send(Adapt2d, "new-instance", "fan");
    send(mesh, "list-alloc", count + 2, count);
    add_points(mesh, {{0, 0, 0}});
    for (int i = 0; i <= count; i++) add_points(mesh, {{2 - 1e-6 * i, 1e-6 * i, 0}});
    for (int e = 0; e < count; e++) {
        std::ranges::copy(std::array{0, e + 1, e + 2}, mesh->vertex[e]);
        std::ranges::copy(std::array{-1, e + 1 < count ? e + 1 : -1, e - 1}, mesh->neighbour[e]);
    }
    mesh->number_of_elements = count;
    ASSERT_TRUE(adapt(mesh, G_REFINE, [](int e) { return e == count - 1; }));
    EXPECT_EQ(mesh->number_of_elements, 3 * count - 1);
    send(mesh, "delete");
}

// Tetrahedra around the z axis from -2 to 2, their longest edge.
ADAPT3D *make_spindle(int count)
{
    TRIANG3D *spindle = send(Triang3d, "new-instance", "spindle");
    send(spindle, "list-alloc", count + 2, count);
    add_points(spindle, {{0, 0, -2}, {0, 0, 2}});
    for (int e = 0; e < count; e++) {
        const double angle = 2 * std::numbers::pi * e / count;
        add_points(spindle, {{std::cos(angle), std::sin(angle), 0}});
        std::ranges::copy(std::array{e % 2, 1 - e % 2, 2 + e, 2 + (e + 1) % count},
                          spindle->vertex[e]);
    }
    spindle->number_of_elements = count;
    return adaptive<ADAPT3D>(spindle);
}

TEST(Adapt3d, BisectsHundredsAroundAnEdgeAndKeepsWhatIsToStay)
{
    ADAPT3D *mesh = make_spindle(300);
    const Size size = checked_size(mesh);
    static int new_points;
    mesh->interpol = [](ADAPT3D *m, int, int a, int b, int middle, int kept, int added, int half_a,
                        int half_b) {
        auto has = [=](int e, int p) { return std::ranges::count(m->vertex[e], p) == 1; };
        EXPECT_TRUE(has(kept, a) && has(added, b));
        if (half_a < 0) return void(new_points++);
        EXPECT_TRUE(has(half_a, a) && has(half_b, b) && has(half_a, middle) && has(half_b, middle));
    };
    adapt(mesh, G_REFINE, [](int e) { return e == 7 || e == 100; });
    EXPECT_EQ(mesh->number_of_elements, 600);
    EXPECT_EQ(new_points, 1);
    expect_size(mesh, size);

    mesh->refine[0].flag = G_COARSEN;
    mesh->refine[500].flag = G_NO_COARSEN;
    send(mesh, "coarse-send");
    EXPECT_EQ(mesh->number_of_elements, 600);

    for (int step = 0; step < 5; step++) adapt(mesh, G_REFINE, [](int e) { return e % 50 == 0; });
    EXPECT_EQ(new_points, mesh->number_of_points - 302);
    coarsen_fully(mesh);
    EXPECT_EQ(mesh->number_of_elements, 300);
    send(mesh, "delete");
}

TEST(Adapt3d, KeepsPointsBetweenPartsOfTheBoundary)
{
    for (int code : {-1, -2}) {
        ADAPT3D *mesh = make_mesh<ADAPT3D>(
            Adapt3d, "one", {{0, 0, 0}, {3, 0, 0}, {1, 1, 0}, {1, 0, 1}}, {{0, 1, 2, 3}});
        mesh->neighbour[0][2] = code;
        send(mesh, "refine-global-send");
        EXPECT_EQ(point_at(mesh, 4), Vec3(1.5, 0, 0));
        send(mesh, "coarse-global-send");
        EXPECT_EQ(mesh->number_of_points, code == -1 ? 4 : 5);
        send(mesh, "delete");
    }
}

// Names for points and elements, kept up to date by the one function that stands for three.
TEST(Adapt3d, TellsWhatMovesWhenItIsCoarsened)
{
    ADAPT3D *mesh = adaptive<ADAPT3D>(make_cube(1));
    for (int step = 0; step < 4; step++) send(mesh, "refine-global-send");
    static std::vector<Vec3> points;
    static std::vector<double> volumes;
    auto volume = [&](int e) { return measure(mesh, {mesh->vertex[e], mesh->vertex[e] + 4}); };
    for (int i = 0; i < mesh->number_of_points; i++) points.push_back(point_at(mesh, i));
    for (int e = 0; e < mesh->number_of_elements; e++) volumes.push_back(volume(e));
    mesh->coarse_interpol = [](ADAPT3D *, int kept, int removed, int middle, int to, int a, int b) {
        if (removed < 0)
            return kept < 0 ? void(points[a] = points[middle]) : void(volumes[to] = volumes[kept]);
        EXPECT_EQ(points[middle], (points[a] + points[b]) / 2);
        volumes[kept] += volumes[removed];
    };
    for (int step = 0; step < 3; step++)
        adapt(mesh, G_COARSEN, [&](int e) { return mesh->x[mesh->vertex[e][1]] < 0.5; });
    EXPECT_LT(mesh->number_of_points, int(points.size()));
    for (int i = 0; i < mesh->number_of_points; i++) EXPECT_EQ(points[i], point_at(mesh, i));
    for (int e = 0; e < mesh->number_of_elements; e++) EXPECT_NEAR(volumes[e], volume(e), 1e-12);
    send(mesh, "delete");
}

TEST(Adapt3d, KeepsItsHistoryInBinaryRecords)
{
    ADAPT3D *mesh = make_spindle(5);
    const Size size = checked_size(mesh);
    for (int step = 0; step < 3; step++) send(mesh, "refine-global-send");
    const std::string path = testing::TempDir() + "records" + std::to_string(getpid());
    auto with_file = [&](CLASS *isa, void *receiver, const char *message) {
        TEXTDEVICE *device = send(isa, "new-instance", path.c_str());
        send(device, "set-stddev");
        ADAPT3D *result = send(receiver, message);
        send(device, "delete");
        return result;
    };
    ASSERT_TRUE(with_file(OutputFile, mesh, "write"));
    ADAPT3D *read = with_file(InputFile, Adapt3d, "read");
    ASSERT_TRUE(read);
    coarsen_fully(read);
    expect_size(read, size);
    EXPECT_EQ(read->number_of_elements, 5);
    ASSERT_EQ(truncate(path.c_str(), 200), 0);
    EXPECT_FALSE(with_file(InputFile, Adapt3d, "read"));
    remove(path.c_str());
    send(read, "delete");
    send(mesh, "delete");
}

TEST(Adaptive, RefusesDamagedMeshesAndLeavesThemAlone)
{
    const std::pair<const char *, void (*)(ADAPT3D *)> damages[] = {
        {"an element refers to a point that does not exist",
         [](ADAPT3D *m) { m->vertex[3][0] = 99; }},
        {"an element and its neighbour have no common side",
         [](ADAPT3D *m) { m->neighbour[3][2] = 0; }},
        {"No common vertex on refinement edge", [](ADAPT3D *m) {
             m->refine[3].face_edge[0] = 0;
             m->refine[3].face_edge[1] = 2;
             m->refine[3].face_edge[2] = 1;
         }}};
    for (const auto &[message, damage] : damages) {
        ADAPT3D *mesh = make_spindle(6);
        send(mesh, "refine-init");
        mesh->refine[2].flag = G_NO_COARSEN;
        damage(mesh);
        const std::vector<int> before(mesh->vertex[0], mesh->vertex[6]);
        EXPECT_EQ(reported([&] { EXPECT_FALSE(send(mesh, "refine-global-send")); }), message);
        EXPECT_EQ(mesh->refine[2].flag, G_NO_COARSEN);
        EXPECT_EQ(mesh->number_of_points, 8);
        EXPECT_EQ(std::vector<int>(mesh->vertex[0], mesh->vertex[mesh->number_of_elements]),
                  before);
        send(mesh, "delete");
    }
}

} // namespace
