// The frame of the displays, and the displays of the elements and isolines of 2d meshes.
#include "mesh/reference_mesh.hh"
#include "meshdisp/display_desk.hh"
#include "zolpa/colorbar.h"

using namespace zl;
using namespace zl::test;

extern "C" void *genmesh2d_isoline_disp(), *genmesh2d_isoline_select_disp();

namespace
{

using Displays2d = DisplayDesk;

COLORBAR *bar_of(void *(*display)())
{
    return send(Colorbar, "get-stdcolorbar", display, "bar");
}

TEST_F(Displays2d, PatchesAddUpToTheArea)
{
    for (int levels : {0, 2}) {
        ReferenceMesh square({.shape = mixed_2d, .levels = levels});
        square.add_function("v", 2,
                            [](const double *p, double, double *v) { std::copy_n(p, 2, v); });
        for (const char *method : {"display", "rgb-disp", "chess-disp", "isoline-disp"})
            for (int mode : {G_PATCH, G_TEXTURE}) {
                EXPECT_TRUE(draw(square.mesh, method, mode));
                EXPECT_NEAR(picture().area(), 1, 1e-12) << method;
            }
    }
}

TEST_F(Displays2d, ControlsTakeEffectAndComeAndGo)
{
    ReferenceMesh square({.cells = 4, .low = -1});
    square.add_function("v", 2, [](const double *p, double, double *v) { std::copy_n(p, 2, v); });
    draw(square.mesh, "shrink-disp");
    set_control("shrink-factor", 2.0 / 3);
    draw(square.mesh, "shrink-disp");
    EXPECT_NEAR(picture().area(), 1, 1e-12);

    draw(square.mesh, "chess-disp");
    set_control("show reference configuration", 0);
    draw(square.mesh, "chess-disp");
    EXPECT_NEAR(picture().area(), 4, 1e-12);
    set_control("number of fields x", 10000);
    set_control("number of fields y", 10000);
    draw(square.mesh, "chess-disp");
    EXPECT_TRUE(picture().patches.empty());

    draw(square.mesh, "isoline-disp");
    const double height = control_named("Modus")->group->pref_size[1];
    EXPECT_FALSE(control_named("graph-height"));
    set_control("Modus", 1);
    draw(square.mesh, "isoline-disp");
    EXPECT_EQ(control_named("graph-height")->group->pref_size[1], height + 1);
    EXPECT_GE(control_named("graph-height")->constr_pos[1], 0) << "it has a place";
    EXPECT_NEAR(picture().highest()[2], sqrt(2), 1e-12);
}

TEST_F(Displays2d, TheLensIsSeenWhicheverBoxSwitchesItOn)
{
    ReferenceMesh square({.levels = 2});
    for (const char *box : {"use-lens", "Activate Lens"}) {
        draw(square.mesh, "display");
        set_control(box, 1);
        draw(square.mesh, "display");
        EXPECT_TRUE(picture().lines.empty());
        set_control("Show Lens", 1);
        draw(square.mesh, "display");
        EXPECT_FALSE(picture().lines.empty()) << box;
        set_control("Show Lens", 0);
        set_control(box, 0);
    }
}

TEST_F(Displays2d, IsolinesOfAParaboloidAreCircles)
{
    ReferenceMesh square({.shape = mixed_2d, .cells = 8, .levels = 3, .low = -1});
    square.add_scalar("r2",
                      [](const double *p) { return std::min(p[0] * p[0] + p[1] * p[1], 0.95); });
    bar_of(genmesh2d_isoline_disp)->line_distance = 0.3;
    draw(square.mesh, "isoline-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 2 * M_PI * (sqrt(0.3) + sqrt(0.6) + sqrt(0.9)), 0.03);

    COLORBAR *bar = bar_of(genmesh2d_isoline_select_disp);
    g_colorbar_value_alloc(bar, 1);
    bar->values[0] = 0.25;
    draw(square.mesh, "isoline-select-disp");
    ASSERT_FALSE(picture().lines.empty());
    for (const auto &line : picture().lines) EXPECT_NEAR(length(line.from), 0.5, 0.001);
}

TEST_F(Displays2d, IsolinesEndWhateverTheDistanceAndTheValues)
{
    ReferenceMesh square;
    square.add_scalar("odd", [](const double *p) { return p[0] < 0.2 ? NAN : p[1] / (1 - p[0]); });
    for (double distance : {0.0, 1e-300, 1e300, double(NAN)}) {
        bar_of(genmesh2d_isoline_disp)->line_distance = distance;
        EXPECT_TRUE(draw(square.mesh, "isoline-disp", G_GRID));
        EXPECT_TRUE(picture().lines.empty());
    }
}

} // namespace
