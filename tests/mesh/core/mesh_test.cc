// Walking and searching meshes that are described by call-backs, against closed forms.
#include <gtest/gtest.h>
#include <random>
#include <set>

#include "math/linear/vec3.hh"
#include "mesh/core/walk.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/reference_mesh.hh"
#include "printed.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/math.h"
#include "zolpa/mesh/search.h"

using namespace zl;
using namespace zl::test;

namespace
{

// check(reference, its mesh) for every shape, flat and hierarchical.
template <class Check> void for_all_meshes(Check check)
{
    for (int shape = triangles; shape <= mixed_3d; shape++)
        for (int levels : {0, 2}) {
            if (shape == pyramids && levels) continue;
            SCOPED_TRACE("shape " + std::to_string(shape) + ", levels " + std::to_string(levels));
            ReferenceMesh reference(
                {.shape = Shape(shape), .cells = 3, .levels = levels, .low = -1});
            reference.dimension() == 2 ? check(reference, reference.mesh2d())
                                       : check(reference, reference.mesh3d());
            EXPECT_EQ(reference.outstanding(), 0);
        }
}

// By the divergence theorem, from the sides that are asked for: all, or those on the boundary.
double measure(HELEMENT2D *element, bool boundary_only)
{
    double area = 0;
    for (int i = 0, n = vertex_count(element); i < n; i++) {
        const double *a = element->vertex[i], *b = element->vertex[(i + 1) % n];
        if (!boundary_only || element->descr->boundary(element, i))
            area += (a[0] * b[1] - a[1] * b[0]) / 2;
    }
    return area;
}

double measure(HELEMENT3D *element, bool boundary_only)
{
    double volume = 0;
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    for (int face = 0; face < type->number_of_polygons; face++) {
        if (boundary_only && !type->boundary(element, face)) continue;
        const auto corner = [&](int j) { return element->vertex[type->polygon_vertex[face][j]]; };
        for (int j = 2; j < type->polygon_length[face]; j++) {
            const double *a = corner(0), *b = corner(j - 1), *c = corner(j);
            for (int k = 0; k < 3; k++)
                volume +=
                    a[k] * (b[(k + 1) % 3] * c[(k + 2) % 3] - b[(k + 2) % 3] * c[(k + 1) % 3]) / 6;
        }
    }
    return volume;
}

TEST(Traversal, LeavesFillTheDomainOnce)
{
    for_all_meshes([](ReferenceMesh &reference, auto *mesh) {
        double inside = 0, enclosed = 0;
        std::set<int> indices;
        for_each_leaf(mesh, FILL_COORD, [&](auto *element) {
            EXPECT_GT(measure(element, false), 0);
            inside += measure(element, false);
            enclosed += measure(element, true);
            indices.insert(element->eindex);
        });
        EXPECT_NEAR(inside, 1 << reference.dimension(), 1e-10);
        EXPECT_NEAR(enclosed, inside, 1e-10);
        EXPECT_EQ(long(indices.size()), reference.elements(mesh->max_level));
        EXPECT_LE(*indices.rbegin(), mesh->max_eindex);
    });
}

TEST(Traversal, BrokenOffGivesAllRecordsBack)
{
    for_all_meshes([](ReferenceMesh &, auto *mesh) {
        int count = 0;
        EXPECT_FALSE(for_each_leaf(mesh, 0, [&](auto *) { return ++count < 7; }));
        EXPECT_EQ(count, 7);
        EXPECT_THROW(for_each_leaf(mesh, 0, [](auto *) { throw 1; }), int);
    });
}

TEST(Traversal, AnInterruptedWalkEndsCoarse)
{
    ReferenceMesh square({.cells = 2, .levels = 3});
    int tests = 0;
    double area = 0;
    traverse(
        square.mesh2d(), 3, FILL_COORD,
        [&](HELEMENT2D *, int) { return ++tests == 3 ? MESH_INTERRUPTED : MESH_DESCEND; },
        [&](HELEMENT2D *element, int) { area += measure(element, false); });
    EXPECT_EQ(tests, 8 + 4 + 4);
    EXPECT_NEAR(area, 1, 1e-12);
}

TEST(Traversal, OrdersOfClientWalks)
{
    // One macro element, two levels; the action notes the level, and the test gives one answer.
    const struct {
        Shape shape;
        int order, answer, max_depth;
        const char *levels;
    } cases[] = {{quadrilaterals, 1, 2, 1, "1111"},
                 {quadrilaterals, 2, 2, 1, "11110"},
                 {quadrilaterals, 3, 2, 1, "01111"},
                 {quadrilaterals, 3, 0, 1, ""},
                 {quadrilaterals, 2, 1, 1, "0"},
                 {quadrilaterals, 1, -1, 1, "0"},
                 {quadrilaterals, 1, 2, 0, "0"},
                 {quadrilaterals, 1, 2, 5, "1111"},
                 {quadrilaterals, 4, 2, 1, ""},
                 {hexahedra, 1, 1, 1, "0"},
                 {hexahedra, 1, 2, 1, "11111111"},
                 {hexahedra, 2, 1, 1, "111111110"},
                 {hexahedra, 2, 0, 1, "0"},
                 {hexahedra, 3, 1, 1, "011111111"},
                 {hexahedra, 3, 0, 1, "0"},
                 {hexahedra, 4, -1, 1, "111111110"},
                 {hexahedra, 4, 0, 1, ""}};
    for (auto row : cases) {
        ReferenceMesh one({.shape = row.shape, .cells = 1, .levels = 1});
        int depths[6];
        void *level_data[6];
        for (int i = 0; i < 6; i++) level_data[i] = depths + i;
        const auto project = [](auto *, void *, void *own, void *parent) {
            *static_cast<int *>(own) = parent ? *static_cast<int *>(parent) + 1 : 0;
            return 1;
        };
        const auto test = [](auto *, void *data, void *) { return *static_cast<int *>(data); };
        const auto note = [](auto *, void *, void *own, void *text) {
            *static_cast<std::string *>(text) += char('0' + *static_cast<int *>(own));
            return 0;
        };
        std::string levels;
        if (row.shape == hexahedra)
            g_traverse_mesh3d(one.mesh3d(), &row.answer, row.order, row.max_depth, project, test,
                              note, level_data, &levels, 0);
        else
            g_traverse_mesh2d(one.mesh2d(), &row.answer, row.order, row.max_depth, project, test,
                              note, level_data, &levels, 0);
        EXPECT_EQ(levels, row.levels) << row.shape << " order " << row.order << " " << row.answer;
    }
}

TEST(Traversal, CountsLeavesInABox)
{
    g_batch_mode = 1;
    ReferenceMesh cube({.shape = hexahedra, .cells = 1, .levels = 2});
    const auto counted = [&] { return printed(2, [&] { send(cube.mesh, "count-leaves-send"); }); };
    EXPECT_NE(counted().find("64 leaf elements"), std::string::npos);
    cube.mesh->level_of_interest = 0;
    EXPECT_NE(counted().find("1 leaf element\n"), std::string::npos);
}

TEST(Extent, RangeAndBoxAreWidened)
{
    for_all_meshes([](ReferenceMesh &reference, auto *mesh) {
        const auto range = [&](double min, double max) {
            send(mesh, "get-min-max", &min, &max);
            return std::pair(min, max);
        };
        send(mesh, "select-function", "default", "y");
        EXPECT_EQ(range(1e30, -1e30), std::pair(-1.0, 1.0));
        EXPECT_EQ(range(-3, 0), std::pair(-3.0, 1.0));
        mesh->complete_element = nullptr;
        EXPECT_EQ(range(1e30, -1e30), std::pair(-1.0, 1.0));
        reference.add_function("many", 100, [](const double *p, double, double *values) {
            std::fill_n(values, 100, p[0] + 2);
        });
        EXPECT_EQ(range(1e30, -1e30), std::pair(10.0, 30.0));
        reference.add_scalar("constant", [](const double *) { return 2; }, {.degree = 0});
        reference.evaluations = 0;
        range(0, 0);
        EXPECT_EQ(reference.evaluations, reference.elements(mesh->max_level));

        std::vector<double> box = {0, 5, 1e30, -1e30, 1e30, -1e30};
        send(mesh, "get-bnd-box", &box[0], &box[1], &box[2], &box[3], &box[4], &box[5]);
        const double z = reference.dimension() - 2;
        EXPECT_EQ(box, (std::vector<double>{-1, 5, -1, 1, -z, z}));
    });
}

TEST(Extent, RefinementBulgesOutOfTheMacroElements)
{
    for (Shape shape : {quadrilaterals, hexahedra}) {
        ReferenceMesh round(
            {.shape = shape, .cells = 1, .levels = 3, .low = -1, .bend = make_round});
        double box[6] = {9, -9, 9, -9, 9, -9};
        send(round.mesh, "get-bnd-box", box, box + 1, box + 2, box + 3, box + 4, box + 5);
        for (int axis = 0; axis < round.dimension(); axis++)
            EXPECT_NEAR(box[2 * axis + 1] - box[2 * axis], 2, 1e-12);
    }
}

TEST(Extent, MeshesWithoutElementsOrCallbacksDoNoHarm)
{
    ReferenceMesh empty({.cells = 0, .levels = 1});
    for (CLASS *isa : {(CLASS *)nullptr, Mesh2d, Mesh3d, HMesh2d, HMesh3d, GenMesh3d}) {
        GENMESH *mesh = isa ? send(isa, "new-instance", "bare") : empty.mesh;
        double min = 1, max = -1;
        EXPECT_TRUE(send(mesh, "get-min-max", &min, &max));
        EXPECT_TRUE(send(mesh, "get-bnd-box", &min, &max, &min, &max, &min, &max));
        EXPECT_GT(min, max);
        EXPECT_FALSE(Located<HELEMENT2D>().search(mesh, Vec3()));
        EXPECT_EQ(bool(send(mesh, "set-time", 1.0)), !isa);
        send(mesh, "delete");
    }
}

TEST(Search, FindsTheLeafOfEveryPoint)
{
    for_all_meshes([](ReferenceMesh &reference, auto *mesh) {
        std::mt19937 random;
        std::uniform_real_distribution<double> coordinate(-1.2, 1.2);
        Located<ElementOf<std::remove_pointer_t<decltype(mesh)>>> at;
        for (int i = 0; i < 300; i++) {
            if (i == 200) mesh->level_of_interest /= 2;
            VEC3 point = {}, found;
            bool inside = true;
            for (int axis = 0; axis < reference.dimension(); axis++)
                inside &= std::abs(point[axis] = coordinate(random)) < 1;
            ASSERT_EQ(at.search(mesh, point), inside);
            EXPECT_EQ(reference.outstanding(), inside ? mesh->level_of_interest + 1 : 0);
            if (!inside) continue;
            EXPECT_EQ(at.element->descr->check_inside(at.element, at.coord), ELEMENT_INSIDE);
            at.element->descr->coord_to_world(at.element, at.coord, found);
            EXPECT_LT(g_vec3_dist(point, found), 1e-12);
        }
    });
}

TEST(Search, APathVisitsOnlyTheElementsAlongIt)
{
    const MeshOptions meshes[] = {{.cells = 100},
                                  {.cells = 100, .edge_numbering = true},
                                  {.shape = mixed_2d, .cells = 100, .levels = 1},
                                  {.shape = tetrahedra, .cells = 40},
                                  {.shape = pyramids, .cells = 40},
                                  {.shape = tetrahedra, .cells = 20, .levels = 1}};
    for (const MeshOptions &options : meshes) {
        ReferenceMesh reference(options);
        const auto follow = [&](auto at) {
            for (int i = 0; i <= 1000; i++) {
                const double t = i * 0.006, z = reference.dimension() == 3 ? 0.1 + 0.1 * t : 0;
                ASSERT_TRUE(
                    at.search(reference.mesh, Vec3(0.5 + 0.4 * cos(t), 0.5 + 0.4 * sin(t), z)));
                if (i == 0) reference.visited = 0;
            }
        };
        reference.dimension() == 2 ? follow(Located<HELEMENT2D>()) : follow(Located<HELEMENT3D>());
        EXPECT_LT(reference.visited, 5000) << options.shape;
    }
}

TEST(Search, WorksWithoutOptionalCallbacksAndEndsAtLeavesAndGaps)
{
    ReferenceMesh square(
        {.cells = 4, .levels = 3, .neighbours = false, .refined = [](const double *centre, int) {
             return centre[0] < 0.5;
         }});
    GENMESH2D *mesh = square.mesh2d();
    mesh->select_child = nullptr;
    Located<HELEMENT2D> at;
    ASSERT_TRUE(at.search(mesh, Vec3(0.1, 0.33, 0)));
    EXPECT_EQ(at.element->level, 3);
    ASSERT_TRUE(at.search(mesh, Vec3(0.9, 0.33, 0)));
    EXPECT_EQ(at.element->level, 0);

    mesh->select_child = [](HELEMENT2D *, double *, double *, int) -> HELEMENT2D * {
        return nullptr;
    };
    EXPECT_FALSE(at.search(mesh, Vec3(0.1, 0.33, 0)));
    EXPECT_EQ(square.outstanding(), 0);
}

TEST(Search, BoxSelectsTheChildOfABisectedInterval)
{
    // Child 0 has the coordinates (a - b, 2b), child 1 (2a, b - a); its last refers to child 0.
    static SEARCH_BOX box = {};
    box.number_of_children = 2;
    box.order[1] = 1;
    const auto row = [](int *index, double *weight, std::vector<std::pair<int, double>> terms) {
        for (auto [entry, factor] : terms) *index++ = entry, *weight++ = factor;
        *index = -1;
    };
    for (int i = 0; i < 3; i++) box.block_start[i] = box.parent_start[i] = 2 + 2 * i;
    for (int i = 0; i < 4; i++) box.evaluation_order[i] = 2 + i;
    row(box.index[0], box.weight[0], {{0, 1}, {1, -1}});
    row(box.index[1], box.weight[1], {{1, 2}});
    row(box.index[2], box.weight[2], {{0, 2}});
    row(box.index[3], box.weight[3], {{2, -1}});
    row(box.parent_index[2], box.parent_weight[2], {{0, 0.5}});
    row(box.parent_index[3], box.parent_weight[3], {{4, 1}, {1, 1}});

    double coord[] = {0.125, 0.875}, outside[] = {-1, 2}, child[2], back[2];
    ASSERT_EQ(g_hm2_search_get_selected_child(nullptr, &box, coord, child), 1);
    EXPECT_EQ(std::pair(child[0], child[1]), std::pair(0.25, 0.75));
    g_hm3_search_get_coord_of_parent(nullptr, &box, 1, child, back);
    EXPECT_EQ(std::pair(back[0], back[1]), std::pair(0.125, 0.875));
    EXPECT_EQ(g_hm3_search_get_selected_child(nullptr, &box, outside, child), -1);

    // Written out in full, with a term of no weight, the box is brought back to that form.
    row(box.index[0], box.weight[0], {{0, 1}, {1, -1}});
    row(box.index[1], box.weight[1], {{0, 1e-9}, {1, 2}});
    row(box.index[3], box.weight[3], {{0, -1}, {1, 1}});
    row(box.index[4], box.weight[4], {});
    row(box.parent_index[0], box.parent_weight[0], {});
    std::ranges::copy(std::array{2, 2, 1, 2}, box.terms);
    std::swap(box.evaluation_order[0], box.evaluation_order[1]);
    g_search_order_mat(&box);
    EXPECT_EQ(std::pair(box.order[0], box.order[1]), std::pair(1, 0)); // child 1 has fewer weights
    EXPECT_EQ(std::tuple(box.index[0][0], box.index[0][1], box.weight[0][0]),
              std::tuple(5, -1, -1));
    EXPECT_EQ(std::tuple(box.index[1][0], box.index[1][1], box.terms[1]), std::tuple(1, -1, 1));
    EXPECT_EQ(box.evaluation_order[2], 5);
    std::swap(coord[0], coord[1]);
    ASSERT_EQ(g_hm2_search_get_selected_child(nullptr, &box, coord, child), 0);
    EXPECT_EQ(std::pair(child[0], child[1]), std::pair(0.75, 0.25));
}

} // namespace
