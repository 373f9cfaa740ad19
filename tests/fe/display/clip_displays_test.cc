// The clip, level and boundary displays of solids, with their panels.
#include "fe/clip/solids.hh"
#include "meshdisp/display_desk.hh"
#include "projects/project.hh"
#include "triang/storage/storage.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;
using std::numbers::pi;

extern "C" void *fe3d_clip_isoline_disp();
extern "C" void *fe3d_bnd_isoline_disp();

namespace
{

class Sections : public DisplayDesk
{
protected:
    Sections() { set_plane(0, 0, -1, -0.1); }
    ~Sections() override
    {
        send(cube, "set-clip-single-send");
        while (send(cube, "clip-del-send")) continue;
    }

    void set_plane(double x, double y, double z, double distance, double height = 0)
    {
        send(manager, "set-clip-parm", x, y, z, distance, 0.5, 0.0, height, std::log(0.3), 0.1);
    }

    // Of the patches that do not reflect light.
    double colored_area(std::optional<Vec3> color = {}) const
    {
        double sum = 0;
        for (const Patch &patch : device.patches)
            if (!patch.lit && (!color || length(patch.vertices[0].color - *color) < 1e-9))
                sum += patch.area();
        return sum;
    }

    // Of the lines that do not lie in the boundary of the cube.
    double inner_length() const
    {
        double sum = 0;
        for (const auto &line : device.lines) {
            const Vec3 middle = (line.from + line.to) / 2;
            if (std::max(std::abs(middle[0]), std::abs(middle[1])) < 0.9999) sum += line.length();
        }
        return sum;
    }

    static COLORBAR *bar_of(void *(*display)())
    {
        return send(Colorbar, "get-stdcolorbar", display, "");
    }

    const Function3d cube = make_cube(4, position); // the function is x
    const Function3d field = make_cube(
        4, [](Vec3) { return Vec3(3, 0, -4); }, 3);
};

} // namespace

// ---- planes

TEST_F(Sections, PlanesAreAddedVisitedAndRemoved)
{
    EXPECT_FALSE(send(cube, "clip-new-send")) << "before the first display";
    ASSERT_TRUE(g_project_use("clipping", 1));
    ASSERT_TRUE(draw(cube, "clip-plane-disp"));
    EXPECT_NEAR(picture().volume(), 4.4, 1e-9);
    EXPECT_NEAR(measure(Solid(send(cube, "fix-clip-send"))), 4.4, 1e-9);

    send(cube, "clip-new-send");
    set_plane(1, 1, 0, 0);
    draw(cube, "clip-plane-disp");
    EXPECT_NEAR(picture().area(), 4 + 4 * std::sqrt(2), 1e-4); // no boundary
    send(cube, "clip-next-send");
    EXPECT_EQ(Vec3(g_plane_parm), Vec3(0, 0, -1));
    EXPECT_TRUE(send(cube, "clip-del-send"));
    EXPECT_FALSE(send(cube, "clip-del-send"));
    draw(cube, "clip-plane-disp");
    EXPECT_NEAR(picture().volume(), 4, 1e-4);
    EXPECT_TRUE(send(project_named("clipping"), "unuse"));
}

TEST_F(Sections, EachModeHasItsPlanesAndRulers)
{
    send(cube, "set-clip-octant-send");
    draw(cube, "clip-plane-disp");
    EXPECT_FALSE(control_named("distance"));
    set_control("trans z", 0.25);
    draw(cube, "clip-plane-disp");
    Vec3 area;
    for (const Patch &patch : picture().patches) area += patch.area_vector();
    EXPECT_LT(length(area - Vec3(-4, -4, 4)), 1e-4);

    send(cube, "set-clip-multi-send");
    draw(cube, "clip-plane-disp");
    EXPECT_FALSE(control_named("trans z"));
    set_control("multi count", 2);
    set_control("multi delta", 0.3);
    draw(cube, "clip-plane-disp");
    EXPECT_NEAR(picture().area(), 20, 1e-4);
    EXPECT_NEAR(picture().lowest()[2], -0.5, 1e-5);
    EXPECT_NEAR(picture().highest()[2], 0.7, 1e-5);
}

TEST_F(Sections, TheBallTakesTheSquareOfItsRadius)
{
    const Function3d fine = make_cube(20, position);
    draw(fine, "clip-ball-disp");
    for (auto [radius, volume] : {std::pair(0.64, 8 - 2.048 * pi / 3), {-0.64, 2.048 * pi / 3}}) {
        set_control("radius", radius);
        draw(fine, "clip-ball-disp");
        EXPECT_NEAR(picture().volume(), volume, 0.04);
        EXPECT_NEAR(measure(Solid(send(fine, "fix-clip-send"))), picture().volume(), 1e-3);
    }
}

// ---- on the sections

TEST_F(Sections, IsolinesColoursAndTheGraph)
{
    send(bar_of(fe3d_clip_isoline_disp), "setup", CB_MIN_MAX, -1.1, 1.1, CB_LINE_START, 0.4,
         CB_LINE_DISTANCE, 0.2, CB_END);
    draw(cube, "clip-isoline-disp");
    EXPECT_NEAR(colored_area(), 4, 1e-9);
    EXPECT_FALSE(control_named("refinement-degree"));
    set_control("ln(isoline distance)", std::log(0.125));
    draw(cube, "clip-isoline-disp", G_GRID);
    EXPECT_NEAR(inner_length(), 7 * 2, 1e-9);
    draw(cube, "clip-iso-select-disp");
    EXPECT_NEAR(picture().length(), 5 * 2, 1e-9);
    EXPECT_NEAR(picture().lines[0].from[2], 0.101, 1e-9);

    set_plane(0, 0, -1, -0.1, 2.2);
    draw(cube, "clip-isoline-disp", G_TEXTURE);
    EXPECT_NEAR(picture().highest()[2], 0.1 + 2.1, 1e-9);
    send(cube, "set-clip-multi-send");
    draw(cube, "clip-isoline-disp");
    EXPECT_NEAR(picture().highest()[2], 0.11, 1e-9);
    EXPECT_EQ(reinterpret_cast<INTERACTIVE *>(control_named("graph height"))->active, INACTIVE);

    cube->polynomial_order = 0;
    EXPECT_NE(reported([&] { EXPECT_FALSE(draw(cube, "clip-iso-select-disp")); }), "");
}

TEST_F(Sections, RefinedIsolinesOfAQuadraticFunctionAreCircles)
{
    cube->f = square_of_radius;
    cube->polynomial_order = 2;
    send(bar_of(fe3d_clip_isoline_disp), "setup", CB_MIN_MAX, 0.5, 10.5, CB_END);
    draw(cube, "clip-isoline-disp");
    set_control("refinement-degree", 4);
    draw(cube, "clip-isoline-disp", G_GRID);
    EXPECT_NEAR(inner_length(), 2 * pi * 0.7, 0.01);
}

TEST_F(Sections, AFieldIsSplitIntoItsFlowAndItsArrows)
{
    draw(field, "clip-in-out-disp");
    set_control("range of colormap", 0.2);
    draw(field, "clip-in-out-disp");
    EXPECT_NEAR(colored_area(Vec3(0.8, 0.2, 0.2)), 4, 1e-9);

    set_plane(0, 0, -2, -0.2);
    draw(field, "clip-vect-disp", G_GRID);
    std::set<std::pair<long, long>> feet;
    for (const auto &line : picture().lines)
        if (length(line.to - line.from - Vec3(0.3, 0, 0)) < 1e-9) {
            feet.emplace(lround(line.from[0] * 1e6), lround(line.from[1] * 1e6));
            EXPECT_LT(length(line.color - Vec3(0.9, 0.1, 0.1)), 1e-9);
        }
    EXPECT_EQ(feet.size(), 49u);
    set_control("mesh width", -30);
    draw(field, "clip-vect-disp");
    EXPECT_NEAR(colored_area(), 4, 1e-9); // too many for any

    for (const char *method : {"clip-vect-disp", "clip-in-out-disp"}) {
        EXPECT_TRUE(draw(cube, method));
        EXPECT_EQ(colored_area(), 0);
    }
}

TEST_F(Sections, TetrahedraAreColouredByTheirSize)
{
    const Function3d coarse = make_cube(1, position, 1, 0.6); // a large one among four small ones
    draw(coarse, "clip-deg-fine-disp");
    EXPECT_EQ(picture().colors().size(), 3u); // with the white of the boundary
    send(cube, "set-clip-multi-send");
    draw(cube, "clip-deg-fine-disp", G_GRID);
    EXPECT_NEAR(colored_area(Vec3(0.015, 0.015, 0.06)), 12, 1e-9);
}

TEST_F(Sections, ClicksMoveTheFlagOfATetrahedronAlongTheScale)
{
    const Owned<ADAPT3D> mesh = send(Adapt3d, "new-instance", "marked");
    triang::copy_mesh(mesh_of(*cube), mesh_of(*mesh));
    ASSERT_TRUE(send(mesh, "refine-init"));
    const struct {
        int button, flag;
        Vec3 color;
    } steps[] = {{G_PICK_LEFT, 32, {1, 1, 0}},  {G_PICK_LEFT, 1, {1, 0, 0}},
                 {G_PICK_LEFT, 1, {1, 0, 0}},   {G_PICK_MIDDLE, 32, {1, 1, 0}},
                 {G_PICK_MIDDLE, 0, {1, 1, 1}}, {G_PICK_MIDDLE, 16, {0, 1, 1}},
                 {G_PICK_MIDDLE, 2, {0, 0, 1}}, {'x', 2, {0, 0, 1}}};
    for (const auto &[button, flag, color] : steps) {
        picture().picks = {{5, 5, button}, {0.13, 0.31, button}};
        ASSERT_TRUE(send(mesh, "mark-refine-send"));
        int sum = 0;
        for (int e = 0; e < mesh->number_of_elements; e++) sum += mesh->refine[e].flag;
        EXPECT_EQ(sum, flag);
        draw(mesh, "clip-refine-disp");
        EXPECT_GT(colored_area(color), 0);
    }
}

// ---- the boundary

TEST_F(Sections, TheBoundaryHasColoursLinesAndSharpEdges)
{
    COLORBAR *bar = bar_of(fe3d_bnd_isoline_disp);
    send(bar, "setup", CB_MIN_MAX, -1.0, 1.0, CB_LINE_DISTANCE, 0.25, CB_END);
    draw(cube, "bnd-isoline-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 24 + 4 * 8, 1e-9);

    g_colorbar_value_alloc(bar, 1);
    bar->values[0] = 0.3;
    draw(cube, "bnd-iso-select-disp");
    EXPECT_NEAR(colored_area(), 24, 1e-9);
    EXPECT_NEAR(picture().length(), 2 * 24 + 8, 1e-9);
    for (const auto &line : std::span(picture().lines).subspan(2 * 48)) {
        const Vec3 middle = (line.from + line.to) / 2;
        EXPECT_NEAR(std::max(std::abs(middle[1]), std::abs(middle[2])), 1.001, 1e-9);
    }

    *std::ranges::min_element(cube->neighbour[0]) = -3;
    set_control("bnd-value (for display)", -3);
    draw(cube, "bnd-isoline-disp");
    EXPECT_NEAR(colored_area(), 0.125, 1e-9);
    EXPECT_EQ(picture().lines.size(), 0u);
}

TEST_F(Sections, AnyNumberOfTetrahedraMayShareAnEdgeOfTheBoundary)
{
    constexpr int count = 12;
    const Function3d fan = send(Fe3d, "new-instance", "fan");
    send(fan, "list-alloc", count + 3, count);
    add_points(*fan, {{0, 0, 0}, {0, 0, 1}});
    for (int i = 0; i <= count; i++) add_points(*fan, {{1, double(i) / count, 0}});
    for (int i = 0; i < count; i++)
        std::ranges::copy(std::array{0, 1, i + 2, i + 3}, fan->vertex[fan->number_of_elements++]);
    linked(*fan)->f = fe3d_function;
    EXPECT_EQ(printed(1, [&] { draw(fan, "bnd-isoline-disp"); }), "");
    EXPECT_GT(picture().length(), 10);

    fan->neighbour[5][2] = 4; // a dead end
    EXPECT_NE(printed(1, [&] { EXPECT_TRUE(draw(fan, "bnd-isoline-disp")); }), "");
    EXPECT_EQ(picture().lines.size(), 0u);
}

// ---- levels

TEST_F(Sections, TheLevelOfThePanelIsShownAndFixedInNewScenes)
{
    const Function3d places = make_cube(16, position, 3);
    draw(cube, "level-disp");
    EXPECT_NEAR(picture().area(), 4, 1e-9);
    EXPECT_FALSE(control_named("weight[0]"));
    draw(places, "level-disp");
    set_control("level", 0.8);
    set_control("weight[2]", 0);
    draw(places, "level-disp");
    EXPECT_NEAR(picture().area(), 3.2 * pi, 0.05); // a cylinder

    const Owned<SCENE> scene = send(Scene, "new-instance", "scene");
    send(scene, "set-object", places);
    scene->matrix_flag = G_MATRIX_MODEL;
    for (const char *method : {"fix-level-send", "fix-sub-level-send", "fix-super-level-send"})
        ASSERT_TRUE(send(scene, method));
    const SCENE *above = scene->next_scene, *below = above->next_scene, *level = below->next_scene;
    EXPECT_NEAR(measure(mesh_of(below->object)), 1.28 * pi, 0.03);
    EXPECT_NEAR(measure(mesh_of(above->object)) + measure(mesh_of(below->object)), 8, 1e-4);
    EXPECT_NEAR(measure(reinterpret_cast<TRIANG2D *>(level->object)), picture().area(), 1e-4);
    EXPECT_EQ(level->matrix_flag, G_MATRIX_MODEL);
}

TEST_F(Sections, ASurfaceIsFixedAsItWasShownLast)
{
    const Surface2d sheet = make_sheet(30);
    draw(sheet, "clip-ellipse-disp");
    set_control("a", 0.8);
    set_control("b", 0.5);
    draw(sheet, "clip-ellipse-disp");
    EXPECT_NEAR(picture().area(), 1 - 0.1 * pi, 1e-3);
    EXPECT_NEAR(measure(Surface2d(send(sheet, "fix-clip-send"))), picture().area(), 1e-12);
    draw(sheet, "clip-ball-disp");
    set_control("radius", -1);
    ASSERT_TRUE(send(sheet, "fix-clip-direct-send"));
    EXPECT_NEAR(measure(sheet), pi / 4, 1e-3);

    draw(sheet, "clip-plane-disp");
    VEC3 normal = {1, -1, 0}, before = {0, 0, 1};
    send(control_named("clip-plane-editor"), "set-plane-normal", &normal);
    draw(sheet, "clip-plane-disp");
    EXPECT_NEAR(picture().area(), pi / 8, 1e-3);
    send(control_named("clip-plane-editor"), "set-plane-normal", &before);
}
