// Level surfaces, sections and the parts on their sides, against closed forms.
#include "devices/recording_device.hh"
#include "fe/clip/sides.hh"
#include "fe/clip/solids.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"

using namespace zl;
using namespace zl::test;
using std::numbers::pi;

namespace
{

// Planes through the cube from -1 to 1, in four cells a side.
struct PlaneCase {
    const char *what;
    VEC4 plane;
    double area, volume; // of the section; of the side that the normal points to
};
const PlaneCase plane_cases[] = {{"anywhere", {0, 0, 1, 0.3}, 4, 2.8},
                                 {"in faces", {-1, 0, 0, -0.5}, 4, 6},
                                 {"along edges", {1, 1, 0, 0}, 4 * std::sqrt(2), 4},
                                 {"through vertices", {1, 1, 1, 0}, 3 * std::sqrt(3), 4},
                                 {"through three corners", {1, 1, 1, 1}, 2 * std::sqrt(3), 4.0 / 3},
                                 {"missing it", {0, 2, 0, 5}, 0, 0},
                                 {"keeping all", {0, 2, 0, -5}, 0, 8}};

void for_each_plane(auto check)
{
    for (double size : {1.0, 1e-6, 1e6})
        for (const char *method : {"make", "make6"})
            for (PlaneCase c : plane_cases) {
                SCOPED_TRACE(testing::Message() << c.what << ", " << method << ", " << size);
                c.plane[3] *= size;
                auto height = [&](Vec3 p) { return Vec3(dot(p * size, c.plane), 0, 0); };
                const Function3d cube = make_cube(4, height, 1, size, method);
                check(c, *cube, size);
            }
}

double signed_measure(const TRIANG3D *mesh)
{
    double sum = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) sum += tr3d_volume(mesh, e);
    return sum;
}

double area_of_faces(const TRIANG3D *mesh, int code)
{
    double sum = 0;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 4; k++) {
            auto p = [&](int i) { return point_at(mesh, mesh->vertex[e][(k + i) % 4]); };
            if (mesh->neighbour[e][k] == code) sum += length(cross(p(2) - p(1), p(3) - p(1))) / 2;
        }
    return sum;
}

// Neighbours run along their common side in opposite directions.
bool is_oriented(const TRIANG2D *mesh)
{
    std::set<std::pair<int, int>> sides;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++)
            if (!sides.emplace(mesh->vertex[e][k], mesh->vertex[e][(k + 1) % 3]).second)
                return false;
    return true;
}

} // namespace

// ---- planes

TEST(Clip, WhatIsDrawnEnclosesTheKeptVolume)
{
    for_each_plane([](PlaneCase &c, FE3D *cube, double size) {
        RecordingDevice device;
        ASSERT_TRUE(send(cube, "clip", above_plane, c.plane, nullptr, nullptr, 0, nullptr));
        EXPECT_NEAR(device.volume() / std::pow(size, 3), c.volume, 1e-3);
        EXPECT_EQ(device.inward_normals(), 0);
        device.forget();
        send(cube, "clip", above_plane, c.plane, nullptr, nullptr, G_CLIP_MULTI, nullptr);
        EXPECT_NEAR(device.area() / (size * size), c.area, 1e-3);
        device.forget();
        send(cube, "level", nullptr, c.plane[3]);
        EXPECT_NEAR(device.area() / (size * size), c.area, 2e-3);
    });
}

TEST(Clip, BothSidesAreSoundMeshesThatMakeUpTheWhole)
{
    for_each_plane([](PlaneCase &c, FE3D *cube, double size) {
        const Solid kept = send(cube, "fix-clip", above_plane, c.plane);
        const Solid above = send(cube, "fix-super-level", nullptr, c.plane[3]);
        const Solid below = send(cube, "fix-sub-level", nullptr, c.plane[3]);
        const double unit = std::pow(size, 3);
        for (auto [part, volume] :
             {std::pair(*kept, c.volume), {*above, c.volume}, {*below, 8 - c.volume}}) {
            EXPECT_NEAR(measure(part) / unit, volume, 1e-3);
            EXPECT_NEAR(area_of_faces(part, -2) / (size * size), c.area, 1e-3);
            EXPECT_TRUE(is_conforming(part));
            EXPECT_EQ(euler_number(part), volume > 0);
        }
        EXPECT_NEAR((signed_measure(above) + signed_measure(below)) / unit,
                    signed_measure(mesh_of(cube)) / unit, 1e-3);
    });
}

TEST(Clip, APlaneLevelIsADiscThatFacesTheLowerValues)
{
    for_each_plane([](PlaneCase &c, FE3D *cube, double size) {
        const Surface2d level = send(cube, "fix-level", nullptr, c.plane[3]);
        Vec3 area;
        for (int e = 0; e < level->number_of_elements; e++)
            area += triang::triangle_normal(level, e) / (2 * size * size);
        EXPECT_NEAR(dot(area, unit(c.plane)), -c.area, 2e-3);
        EXPECT_TRUE(is_conforming(*level) && is_oriented(level));
        EXPECT_EQ(euler_number(*level), c.area > 0);
    });
}

TEST(Clip, ACallbackGetsEachSectionWithItsCoordinates)
{
    const Function3d cube = make_cube(3, position);
    RecordingDevice device(G_GRID);
    VEC4 plane = {0, 0, 1, 0.1};
    double area = 0;
    auto add = [](CLIP_SECTION *section, COLORBAR *) {
        EXPECT_GT(section->point[0][2], 0.1);
        const VEC3 *p = section->point;
        for (int i = 1; i <= section->n; i++) {
            const auto *solid = reinterpret_cast<FE3D *>(section->mesh);
            EXPECT_LT(length(point_in(solid, section->element, section->coord[i]) - p[i]), 1e-12);
        }
        *static_cast<double *>(section->data) +=
            length(cross(Vec3(p[3]) - p[1], Vec3(p[section->n]) - p[2])) / 2;
        return 1;
    };
    send(cube, "clip", above_plane, plane, +add, &area, 0, nullptr);
    EXPECT_NEAR(area, 4, 1e-9);
    EXPECT_NEAR(device.length(), 8, 1e-9); // the rim alone
    EXPECT_EQ(draw_clip_isoline(nullptr, nullptr), 0);
}

// ---- curved levels

TEST(Level, ClosedSurfacesHaveTheirEulerNumbers)
{
    auto ring = [](Vec3 p) { return Vec3(std::hypot(std::hypot(p[0], p[1]) - 0.6, p[2]), 0, 0); };
    const struct {
        Formula formula;
        int components;
        double level, area, volume;
        int euler;
    } cases[] = {{radius, 1, 0.5, pi, pi / 6, 2}, // through vertices
                 {position, 3, -0.8, 2.56 * pi, 2.048 * pi / 3, 2},
                 {ring, 1, 0.3, 0.72 * pi * pi, 0.108 * pi * pi, 0}};
    for (const auto &c : cases) {
        const Function3d cube = make_cube(24, c.formula, c.components);
        const Surface2d level = send(cube, "fix-level", nullptr, c.level);
        EXPECT_TRUE(is_conforming(*level) && is_oriented(level));
        EXPECT_EQ(count_links(*level, -1), 0);
        EXPECT_EQ(euler_number(*level), c.euler);
        EXPECT_NEAR(measure(level) / c.area, 1, 0.02);
        EXPECT_NEAR(enclosed_volume(level) / c.volume, -1, 0.04);
        const Solid inside = send(cube, "fix-sub-level", nullptr, c.level);
        EXPECT_NEAR(measure(inside), -enclosed_volume(level), 1e-4);
        RecordingDevice device;
        send(cube, "level", nullptr, c.level);
        EXPECT_NEAR(device.volume(), enclosed_volume(level), 1e-4);
    }
}

TEST(Level, RefinementComesCloserAndShadesByTheGradient)
{
    const Function3d cube = make_cube(10, position, 1, 1, "make6");
    cube->f = square_of_radius;
    RecordingDevice device;
    send(cube, "level", nullptr, 0.25);
    EXPECT_NEAR(device.area() / pi, 0.934, 0.002);
    device.forget();
    g_level_ref_degree = 2;
    send(cube, "level", nullptr, 0.25);
    g_level_ref_degree = 1;
    EXPECT_NEAR(device.area() / pi, 0.990, 0.01);
    EXPECT_NEAR(device.volume(), -pi / 6, 0.02); // closed, also where no corner changes its side
    for (const Patch &patch : device.patches)
        for (const Vertex &vertex : patch.vertices)
            if (patch.area() > 1e-9) {
                ASSERT_NEAR(dot(vertex.normal, unit(vertex.position)), -1, 1e-6);
            }
}

// Draws the ball of radius 0.5 element by element, before "level" does so.
void draw_it_before(FE3D *solid, int e, const double *coord, double *value)
{
    TRIANG3D *mesh = mesh_of(solid);
    static bool is_done;
    if (!std::exchange(is_done, true)) {
        std::vector<double> above_level;
        for (int i = 0; i < mesh->number_of_points; i++)
            above_level.push_back(dot(point_at(mesh, i), point_at(mesh, i)) - 0.25);
        std::vector<int> next(mesh->number_of_elements, -1);
        int head = -1, tail = -1;
        for (int i = -1; i <= mesh->number_of_elements; i++)
            clipping(mesh, i, {}, above_level.data(), next.data(), &head, &tail);
        EXPECT_EQ(std::pair(head, tail), std::pair(-1, -1));
        EXPECT_EQ(std::ranges::count(next, -2), mesh->number_of_elements);
    }
    square_of_radius(solid, e, coord, value);
}

TEST(Level, ItsPartsCanBeDrawnAlone)
{
    const Function3d cube = make_cube(6, position, 1, 1, "make6");
    RecordingDevice device;
    g_level_ref_degree = 2;
    cube->f = square_of_radius;
    send(cube, "level", nullptr, 0.25);
    const double area = device.area();
    cube->f = draw_it_before;
    send(cube, "level", nullptr, 0.25);
    g_level_ref_degree = 1;
    EXPECT_NEAR(device.area(), 3 * area, 1e-9);

    int next = -1, head = -1, tail = -1;
    clipping(mesh_of(*cube), 0, {}, nullptr, &next, &head, &tail); // nothing is being drawn
    EXPECT_EQ(next, -1);
}

TEST(Level, FlatTetrahedraTakeTheOrientationOfTheirNeighbours)
{
    const Function3d cube = make_cube(6, radius);
    for (double &x : std::span(cube->x, cube->number_of_points))
        if (std::abs(x) < 0.4) x = 0; // two layers of cells collapse
    const Surface2d level = send(cube, "fix-level", nullptr, 0.8);
    EXPECT_TRUE(is_conforming(*level) && is_oriented(level));
    EXPECT_EQ(euler_number(*level), 2);
}

TEST(Level, WhatHasNoValueOrNoPointIsLeftOut)
{
    const Function3d cube = make_cube(2, [](Vec3 p) { return Vec3(p[0] < 0 ? NAN : p[2], 0, 0); });
    RecordingDevice device;
    EXPECT_TRUE(send(cube, "level", nullptr, 0.5));
    EXPECT_NEAR(device.area(), 2, 1e-9);
    EXPECT_NEAR(measure(Solid(send(cube, "fix-sub-level", nullptr, 0.5))), 3, 1e-9);

    const Solid plain = send(Triang3d, "make", nullptr, nullptr, nullptr, 2, 2, 2, "plain");
    cube->vertex[3][1] = cube->number_of_points;
    for (const char *method : {"level", "fix-level", "fix-sub-level"}) {
        EXPECT_EQ(reported([&] { EXPECT_FALSE(send(plain, method, nullptr, 0.5)); }), "");
        EXPECT_NE(reported([&] { EXPECT_FALSE(send(cube, method, nullptr, 0.5)); }), "");
    }
}

TEST(Level, MoreThanAMillionTetrahedra)
{
    const Function3d cube = make_cube(56, position, 1, 1, "make6");
    const Solid part = send(cube, "fix-sub-level", nullptr, 0.99);
    EXPECT_GT(part->number_of_elements, 1000000);
    EXPECT_NEAR(measure(part), 7.96, 1e-6);
    EXPECT_NEAR(area_of_faces(part, -1) + area_of_faces(part, -2), 23.92, 1e-6);
}

// ---- surfaces

TEST(ClipSurface, WhatIsDrawnIsWhatIsFixed)
{
    struct {
        CLIP_FUNCTION function;
        double parameters[6], area;
        int euler, cut_code;
    } cases[] = {{above_plane, {1, 1, 0, 1}, 0.5, 1, -2}, // along sides
                 {above_plane, {1, 0.3, 0, 0.5}, 0.65, 1, -2},
                 {above_plane, {1, 0, 0, 2}, 0, 0, -1},
                 {fe::ball_of_radius, {0.5, 0.5, 0, 0.3}, 1 - 0.09 * pi, 0, -2},
                 {fe::ball_of_radius, {0.5, 0.5, 0, -0.3}, 0.09 * pi, 1, -1},
                 {fe::ellipsoid, {0.5, 0.5, 7, -0.4, 0.2, 0}, 0.08 * pi, 1, -1},
                 {fe::ellipsoid, {}, 1, 1, -1}};
    for (auto &c : cases) {
        SCOPED_TRACE(c.area);
        const Surface2d sheet = make_sheet(40);
        RecordingDevice device;
        ASSERT_TRUE(send(sheet, "clip", c.function, c.parameters));
        EXPECT_NEAR(device.area(), c.area, 2e-3);
        EXPECT_EQ(device.inward_normals(), 0);
        const Surface2d part = send(sheet, "fix-clip", c.function, c.parameters);
        EXPECT_NEAR(measure(part), device.area(), 1e-12);
        EXPECT_TRUE(is_conforming(*part) && is_oriented(part));
        EXPECT_EQ(euler_number(*part), c.euler);
        EXPECT_EQ(count_links(*part, -2) > 0, c.cut_code == -2);
        EXPECT_EQ(send(sheet, "fix-clip-direct", c.function, c.parameters), *sheet);
        EXPECT_TRUE(same<TRIANG2D>(sheet, part));
    }
}

TEST(ClipSurface, RefinementFollowsTheCutAndValuesGoAlong)
{
    g_batch_mode = 1;
    ASSERT_TRUE(g_project_use("grid-edit", 1));
    for (double size : {1.0, 1e-4}) {
        const Owned<ADAPT2D> mesh = send(Adapt2d, "new-instance", "sheet");
        const Surface2d sheet = make_sheet(8);
        for (double *axis : {sheet->x, sheet->y})
            for (int i = 0; i < sheet->number_of_points; i++) axis[i] *= size;
        triang::copy_mesh(*sheet, reinterpret_cast<TRIANG2D *>(*mesh));
        mesh->dimension_of_value = 1;
        mesh->f = fe2d_function;
        mesh->size_of_data = sheet->number_of_points * sizeof(double);
        mesh->data = memcpy(g_mem_alloc(mesh->size_of_data), sheet->x, mesh->size_of_data);

        double hole[] = {0.5 * size, 0.5 * size, 0, 0.3 * size};
        const Owned<ADAPT2D> copy = send(mesh, "fix-clip", fe::ball_of_radius, hole);
        ASSERT_TRUE(send(mesh, "fix-clip-direct", fe::ball_of_radius, hole));
        hole[3] = 0;
        EXPECT_EQ(mesh->nr_of_bnd_func, 3);
        for (const ADAPT2D *part : {*copy, *mesh})
            for (int i = 0; i < part->number_of_points; i++)
                ASSERT_NEAR(static_cast<double *>(part->data)[i], part->x[i], 1e-12);

        for (int i = 0; i < 2; i++) ASSERT_TRUE(send(mesh, "refine-global-send"));
        EXPECT_NEAR(measure(reinterpret_cast<TRIANG2D *>(*mesh)) / (size * size), 1 - 0.09 * pi,
                    1e-3);
        EXPECT_TRUE(is_conforming(*mesh));
    }
}

// A disc of radius 0.3, cut out of an adaptive sheet.
ADAPT2D *cut_disc()
{
    ADAPT2D *disc = send(Adapt2d, "new-instance", "disc");
    triang::copy_mesh(*Surface2d(make_sheet(8)), reinterpret_cast<TRIANG2D *>(disc));
    double ball[] = {0.5, 0.5, 0, -0.3};
    send(disc, "fix-clip-direct", fe::ball_of_radius, ball);
    return disc;
}

void expect_round(ADAPT2D *disc, double area)
{
    for (const char *method : {"refine-global-send", "refine-global-send", "refine4-send"})
        ASSERT_TRUE(send(disc, method));
    EXPECT_NEAR(measure(reinterpret_cast<TRIANG2D *>(disc)) / area, 1, 3e-3);
    EXPECT_TRUE(is_conforming(disc));
}

TEST(ClipSurface, TheCutGoesAlongWithTheMesh)
{
    g_batch_mode = 1;
    ASSERT_TRUE(g_project_use("grid-edit", 1));
    constexpr double area = 0.09 * pi;
    const MATRIX44 upright = {{0, 0, -2, 5}, {0, 2, 0, 0}, {2, 0, 0, 0}, {0, 0, 0, 1}};
    const Owned<ADAPT2D> moved = cut_disc(), other = cut_disc(), holed = cut_disc();
    send(moved, "model", upright);
    send(moved, "center-send");
    const Owned<ADAPT2D> copy = send(moved, "hardcopy"), state = send(Adapt2d, "new-instance", "");
    send(state, "interpol", *moved, *copy, 0.5);
    expect_round(moved, 4 * area);
    expect_round(copy, 4 * area);
    expect_round(state, 4 * area);

    // Each disc keeps its own function, and a plain border has none.
    const Owned<ADAPT2D> sheet = send(Adapt2d, "new-instance", "sheet");
    triang::copy_mesh(*Surface2d(make_sheet(2)), reinterpret_cast<TRIANG2D *>(*sheet));
    send(other, "translate", Vec3(2, 0, 0));
    ASSERT_TRUE(send(sheet, "merge", *other) && send(sheet, "merge", *holed));
    expect_round(sheet, 1 + 2 * area);
}

TEST(ClipSurface, APointForWhichThereIsNoZeroStays)
{
    const Owned<ADAPT2D> disc = cut_disc();
    disc->bnd_function[2].f = [](double, double, double, void *, ADAPT2D *) { return 1.0; };
    const double before = measure(reinterpret_cast<TRIANG2D *>(*disc));
    ASSERT_TRUE(send(disc, "refine-global-send"));
    EXPECT_NEAR(measure(reinterpret_cast<TRIANG2D *>(*disc)), before, 1e-12);
}
