// What displays see of a mesh: the standard projections and tests, the lens, and picked points.
#include <gtest/gtest.h>
#include <numeric>

#include "devices/recording_device.hh"
#include "manager/drawing_frame.hh"
#include "mesh/core/lens.hh"
#include "mesh/core/walk.hh"
#include "mesh/reference_mesh.hh"
#include "printed.hh"
#include "zolpa/colorbar.h"
#include "zolpa/devices/picking.h"
#include "zolpa/manager/manager.h"
#include "zolpa/math.h"
#include "zolpa/mesh/search.h"
#include "zolpa/triang.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Views : public testing::Test
{
protected:
    Views() { g_batch_mode = 1; }
    ~Views() override
    {
        if (context.lens) send(context.lens, "delete");
    }

    // At the origin; it asks for the finest mesh within 0.1, and for none beyond 0.11.
    void use_lens(CLASS *isa)
    {
        context.lens = send(isa, "new-instance", "lens");
        context.lens->scale = 0.2;
        context.lens->intermediate_zone = context.lens->h_outside = 200;
    }

    RecordingDevice device;
    GENMESH_GENERAL context = {};
};

int always_descend(void *, void *, void *)
{
    return MESH_DESCEND;
}

double bowl(double x, double y)
{
    return x * x + y * y;
}

// What one cell of the unit square interpolates of the bowl.
double flat_bowl(const double *p)
{
    return p[0] + p[1];
}

TEST_F(Views, ValuesAreEvaluatedOnlyWhereTheEstimatesAskForIt)
{
    constexpr long new_vertices = 4 + 4 * 3 + 16 * 3;
    const struct {
        FunctionOptions options;
        double threshold;
        bool exact;
    } cases[] = {{{}, 1, true},
                 {{.curvature = 1}, 2, false},
                 {{.curvature = 1}, 0.01, true},
                 {{.continuous = false, .curvature = 1}, 2, true}};
    for (const auto &row : cases) {
        ReferenceMesh square({.shape = quadrilaterals, .cells = 1, .levels = 2});
        context.f_data = square.add_scalar(
            "u", [](const double *p) { return -bowl(p[0], p[1]); }, row.options);
        context.f_data->threshold = row.threshold;
        for (auto [projection, sign] : {std::pair(&hm2_scalar_fct_simpl_projection, -1),
                                        std::pair(&hm2_vec2scal_fct_lens_projection, 1)}) {
            // The estimates say nothing of the absolute value.
            const bool exact = row.exact || sign == 1;
            square.evaluations = 0;
            traverse_projected<MESH_VALUES>(
                square.mesh2d(), &context, projection, always_descend,
                [&, sign = sign, exact = exact](HELEMENT2D *element, MESH_VALUES &shown) {
                    for (int i = 0; i < 4; i++) {
                        const double *p = element->vertex[i];
                        EXPECT_EQ(sign * shown.value[i], exact ? bowl(p[0], p[1]) : flat_bowl(p));
                    }
                });
            EXPECT_EQ(square.evaluations, !row.options.continuous ? 4 * 21
                                          : exact                 ? new_vertices
                                                                  : 4);
        }
    }
}

TEST_F(Views, VectorsAndColoursFollowTheirPoints)
{
    ReferenceMesh square({.shape = mixed_2d, .levels = 2});
    ReferenceMesh cube({.shape = mixed_3d, .levels = 1});
    context.colorbar = send(Colorbar, "new-instance", "bar");
    for (int components : {2, 50}) {
        const auto field = [=](const double *p, double, double *values) {
            std::fill_n(values, components, 0.0);
            values[0] = 0.3 * p[0];
            values[components - 1] = -0.4 * p[0];
        };
        context.f_data = square.add_function("v", components, field, {.curvature = 0});
        context.f_data->threshold = 1;
        traverse_projected<MESH_VECTORS>(
            square.mesh2d(), &context, hm2_vec_fct_simpl_projection, hm2_test_if_proceed,
            [&](HELEMENT2D *element, MESH_VECTORS &shown) {
                const double x = element->vertex[1][0];
                EXPECT_EQ(Vec3(shown.point[1]), Vec3(element->vertex[1]));
                const Vec3 expected(0.3 * x, components == 2 ? -0.4 * x : 0, 0);
                EXPECT_LT(g_vec3_dist(shown.vector[1], expected), 1e-15);
            });

        const auto check_colours = [&](auto *element, MESH_COLORED_VALUES &shown) {
            Vec3 color;
            EXPECT_NEAR(shown.value[2], 0.5 * element->vertex[2][0], 1e-15);
            if (!context.device || context.device->grid_patch == G_PATCH)
                g_get_color_for_value(context.colorbar, shown.value[2], color);
            EXPECT_EQ(Vec3(shown.color[2]), color);
        };
        context.f_data->threshold = 0;
        traverse_projected<MESH_COLORED_VALUES>(square.mesh2d(), &context,
                                                hm2_coord_color_fct_simpl_projection,
                                                always_descend, check_colours);
        context.f_data = cube.add_function("v", components, field);
        context.device = device;
        for (int mode : {G_GRID, G_PATCH}) {
            device->grid_patch = mode;
            traverse_projected<MESH_COLORED_VALUES>(cube.mesh3d(), &context,
                                                    hm3_coord_color_fct_lens_projection,
                                                    always_descend, check_colours);
        }
    }
    send(context.colorbar, "delete");
}

TEST_F(Views, TheLensShowsTheTrueSurfaceOnlyNearItsCentre)
{
    ReferenceMesh surface({.shape = quadrilaterals, .cells = 1, .levels = 5, .height = bowl});
    GENMESH2D *mesh = surface.mesh2d();
    use_lens(Mesh2d_Lens);
    double nearest_error = 0, farthest_error = 0;
    const auto leaves = [&](auto test) {
        int count = 0;
        traverse_projected<MESH_POINTS>(
            mesh, &context, hm2_coord_lens_projection, test,
            [&](HELEMENT2D *element, MESH_POINTS &shown) {
                const double error = shown.point[2][2] - element->vertex[2][2];
                if (count++ == 0) nearest_error = error;
                if (element->vertex[2][0] == 0.5 && element->vertex[2][1] == 1)
                    farthest_error = error;
            });
        return count;
    };
    // Without estimates there is no lens.
    EXPECT_EQ(leaves(hm2_test_if_proceed), 1024);
    EXPECT_EQ(nearest_error, 0);
    EXPECT_EQ(farthest_error, 0);

    mesh->level_of_interest = 2;
    EXPECT_EQ(printed(2, [&] { prepare_lens(context.lens, mesh); }),
              "calculating lens estimators ...\n");
    EXPECT_EQ(printed(2, [&] { prepare_lens(context.lens, mesh); }), "");
    EXPECT_EQ(std::exchange(mesh->level_of_interest, 5), 2);
    EXPECT_DOUBLE_EQ(context.lens->estimates[1], std::hypot(1.0 / 32, 1.0 / 1024));
    mesh->threshold = 1;
    mesh->get_geometry_element_estimate = [](HELEMENT2D *) { return 0.5; };
    const int count = leaves(hm2_geom_lens_test_if_proceed);
    EXPECT_TRUE(count > 16 && count < 64) << count;
    EXPECT_EQ(nearest_error, 0);
    EXPECT_EQ(farthest_error, 0.25);

    // The estimates of a smaller mesh are not read beyond their end.
    ReferenceMesh small({.cells = 1, .levels = 1});
    printed(2, [&] { prepare_lens(context.lens, small.mesh2d()); });
    EXPECT_EQ(leaves(hm2_geom_lens_test_if_proceed), 1024);
}

TEST_F(Views, TheLensAsksForSizesAndDrawsItself)
{
    MESH3D_LENS *lens = send(Mesh3d_Lens, "get-lens", "first");
    EXPECT_EQ(send(Mesh3d_Lens, "get-lens", "second"), lens);
    context.lens = reinterpret_cast<LENS *>(lens);
    for (auto [distance, size] : {std::pair(0.4, 0.0), {1.0, 0.05}, {7.0, 0.1}})
        EXPECT_DOUBLE_EQ(lens->vertex_threshold(Vec3(0, distance, 0), context.lens), size);
    ReferenceMesh cube({.shape = hexahedra, .cells = 1, .levels = 2});
    Vec3(0.5, -1, 0).copy_to(lens->center); // nearest to the middle of an edge
    for_each_macro(cube.mesh3d(), FILL_COORD, [&](HELEMENT3D *element) {
        EXPECT_DOUBLE_EQ(lens->element_threshold(element, context.lens), 0.05);
    });
    EXPECT_EQ(printed(2, [&] { send(cube.mesh, "calc-lenstimators", lens); }),
              "calculating lens estimators ...\nsaturating level 2 1 \n");

    lens->show_threshold = 1;
    for (auto [zone, radius] : {std::pair(0.1, 1.5), {0.0, 0.5}}) {
        lens->intermediate_zone = zone;
        device.forget();
        send(lens, "display");
        ASSERT_FALSE(device.lines.empty());
        EXPECT_NEAR(g_vec3_dist(device.lines[0].from, lens->center), radius, 1e-5);
        EXPECT_EQ(device->grid_patch, G_PATCH);
    }

    cube.mesh->max_vindex = 10;
    printed(2, [&] { EXPECT_FALSE(send(cube.mesh, "calc-lenstimators", lens)); });
    EXPECT_EQ(cube.mesh->level_of_interest, 2);
}

TEST_F(Views, TestsStopWhereEstimatesAreSmallAndKeepToTheSet)
{
    ReferenceMesh square({.shape = quadrilaterals, .cells = 1, .levels = 3});
    const auto leaves = [&](auto test) {
        int count = 0;
        traverse_projected<MESH_POINTS>(square.mesh2d(), &context, hm2_coord_simpl_projection, test,
                                        [&](auto *, auto &) { count++; });
        return count;
    };
    square.add_scalar("set", [](const double *p) { return 0.2 - p[0]; }, {.slope = 1});
    context.f_data = square.add_scalar("u", flat_bowl, {.curvature = 1});
    context.f_data->threshold = 0.25;
    EXPECT_EQ(leaves(hm2_fct_simpl_test_if_proceed), 16);
    for (auto lacking_an_estimate : {hm2_geom_simpl_test_if_proceed, hm2_fct_lens_test_if_proceed,
                                     hm2_geom_fct_simpl_test_if_proceed, hm2_test_if_proceed})
        EXPECT_EQ(leaves(lacking_an_estimate), 64);

    send(square.mesh, "select-function", "DAT set", "set");
    GENMESH_GENERAL *made = send(square.mesh, "general-alloc", 1);
    context = *made;
    send(square.mesh, "general-free", made);
    square.visited = 0;
    EXPECT_EQ(leaves(hm2_test_if_proceed), 16);
    EXPECT_LT(square.visited, 85);

    context.dat_set = nullptr;
    device.interrupted = true;
    g_user_break_last_time = g_time - 1;
    EXPECT_EQ(leaves(hm2_test_if_proceed), 64) << "a client's own frame";
    const DrawingFrame frame;
    EXPECT_EQ(leaves(hm2_test_if_proceed), 1);
}

// ---- picking

class Picks : public Views
{
protected:
    // A view from the side and in perspective.
    Picks()
    {
        MATRIX44 view = {
            {0.8, 0.1, 0.3, -0.4}, {0, 0.7, 0.2, -0.3}, {0, 0, 0.3, 0}, {0.1, 0.2, -0.2, 1}};
        device->transform(G_MODE_SET, G_MATRIX_PROJECTION, view);
    }
    Pick click_on(Vec3 place, int code = G_PICK_LEFT)
    {
        MATRIX44 combined;
        device->transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
        g_matrix44_mult_vec3(combined, place);
        return {place[0], place[1], code};
    }
    Vec3 point;
    int key = 0;
};

TEST_F(Picks, ThePointUnderTheMouseIsLocated)
{
    g_mplane_parm[2] = 2;
    g_mplane_parm[3] = 0.6;
    for (MeshOptions options :
         {MeshOptions{}, {.levels = 2}, {.shape = prisms}, {.shape = prisms, .levels = 1}}) {
        ReferenceMesh reference(options);
        const auto pick = [&](auto at) {
            const Vec3 wanted(0.7, 0.4, reference.dimension() == 3 ? 0.3 : 0);
            const auto ask = [&](std::deque<Pick> picks) {
                device.picks = picks;
                send(reference.mesh, "get-picked-point", &at.element, &at.coord[0], point.v, &key);
            };
            ask({{0, 0, 'x'}, {0, 0, G_PICK_LEFT_UP}, click_on(wanted)});
            EXPECT_EQ(key, G_PICK_LEFT);
            EXPECT_LT(length(point - wanted), 1e-12);
            ask({{0, 0, G_PICK_MIDDLE}});
            ASSERT_TRUE(at.element);
            at.element->descr->coord_to_world(at.element, at.coord, point);
            EXPECT_LT(length(point - wanted), 1e-12);
            at.clear();
            ask({click_on({1.2, 0.4, wanted[2]})});
            EXPECT_FALSE(at.element);
            printed(2, [&] { ask({{0, 0, 'p'}}); }); // without a window: the point typed last
            EXPECT_EQ(key, G_PICK_LEFT);
            EXPECT_TRUE(at.element && point == Vec3());
        };
        reference.dimension() == 2 ? pick(Located<HELEMENT2D>()) : pick(Located<HELEMENT3D>());
    }
}

TEST_F(Picks, TriangulationsAreHitAlongTheRayOrOnTheClipPlane)
{
    const auto with_points = [](auto *mesh, std::vector<Vec3> points, int elements) {
        send(mesh, "list-alloc", points.size(), elements);
        for (const Vec3 &p : points) {
            const int i = mesh->number_of_points++;
            mesh->x[i] = p[0], mesh->y[i] = p[1], mesh->z[i] = p[2];
        }
        mesh->number_of_elements = elements;
        std::iota(mesh->vertex[0], mesh->vertex[0] + points.size(), 0);
        return mesh;
    };
    int element = 0;
    VEC4 coords;
    const auto intersect = [&](void *mesh, Vec3 place) {
        const Pick at = click_on(place);
        send(mesh, "find-pick-intersec", point.v, at.x, at.y, &element, &coords[0]);
        return element;
    };
    TRIANG2D *sheets = send(Triang2d, "new-instance", "sheets");
    with_points(sheets, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 0.1}, {1, 0, 0.1}, {0, 1, 0.1}},
                2);
    EXPECT_EQ(intersect(sheets, {0.2, 0.3, 0.1}), 1);
    EXPECT_LT(length(Vec3(coords) - Vec3(0.5, 0.2, 0.3)), 1e-12);
    EXPECT_EQ(intersect(sheets, {0.9, 0.9, 0}), -1);
    EXPECT_LT(length(point - Vec3(0.2, 0.3, 0.1)), 1e-12);
    send(sheets, "delete");

    TRIANG3D *solid = send(Triang3d, "new-instance", "solid");
    with_points(solid, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, 1);
    g_plane_parm[3] = -0.25;
    EXPECT_EQ(intersect(solid, {0.1, 0.2, 0.25}), 0);
    EXPECT_LT(length(Vec3(coords) - Vec3(0.45, 0.1, 0.2)), 1e-12);
    g_plane_parm[2] = 0; // no plane at all
    EXPECT_EQ(intersect(solid, {0.1, 0.2, 0.25}), -1);
    send(solid, "delete");
}

} // namespace
