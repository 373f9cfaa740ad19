// The elements of 3d meshes one by one: shrunken, and under the inspector.
#include "kernel/objects/sending.hh"
#include "mesh/reference_mesh.hh"
#include "meshdisp/display_desk.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

namespace
{

using Elements = DisplayDesk;

TEST_F(Elements, ShrinkTowardsTheirCentres)
{
    for (Shape shape : {tetrahedra, hexahedra, prisms, mixed_3d}) {
        ReferenceMesh cube({shape, 2, 2});
        cube.mesh->level_of_interest = 1;
        EXPECT_TRUE(draw(cube.mesh, "shrink-disp"));
        EXPECT_NEAR(picture().volume(), pow(0.8, 3), 1e-12);
        EXPECT_EQ(picture().open_edges() + picture().inward_normals(), 0);
    }

    ReferenceMesh flat({hexahedra, 4});
    const struct {
        const char *display, *control;
        double value;
        int elements;
    } choices[] = {{"shrink-disp", "shrink-disp", 0.5, 64},
                   {"shrink-focus-elem-disp", "elem index", 7, 1},
                   {"shrink-focus-elem-disp", "elem index", -1, 0},
                   {"shrink-layer-disp", "layer width", 0.05, 32},
                   {"shrink-boundary-disp", "boundary-type", 0, 56},
                   {"shrink-boundary-disp", "boundary-type", 2, 0}};
    for (const auto &choice : choices) {
        draw(flat.mesh, choice.display);
        set_control(choice.control, choice.value);
        draw(flat.mesh, choice.display, G_GRID);
        EXPECT_NEAR(picture().length(), choice.elements * 24 * 0.125, 1e-9) << choice.control;
    }
    picture().forget();
    picture()->grid_patch = G_PATCH;
    send(flat.mesh, "shrink", 1.0, nullptr, nullptr);
    EXPECT_NEAR(picture().area(), 24e-8, 1e-12);
}

TEST_F(Elements, TheInspectorStepsThroughTheHierarchy)
{
    ReferenceMesh gone({prisms, 1, 1}), cube({hexahedra, 2, 2});
    GENMESH_FDATA *function =
        cube.add_scalar("x", [](const double *p) { return p[0]; }, {.slope = 1, .curvature = 1});
    function->threshold = 0.1;
    draw(gone.mesh, "inspect-disp");
    send(gone.mesh, "delete");
    draw(cube.mesh, "inspect-disp");
    EXPECT_NEAR(picture().volume(), pow(0.8, 3), 1e-12);
    EXPECT_NEAR(picture().length(), 6 * 4 * 2, 1e-12);
    EXPECT_EQ(picture().lines.at(0).color, Vec3(0, 0, 1));
    EXPECT_EQ(reinterpret_cast<BAR1D *>(control_named("select macro element"))->max_value, 7);

    set_control("show elements", 0);
    set_control("shrink-factor inspect", 1);
    std::string report;
    const auto press = [&](const char *name) { // answers the size of the element
        auto *button = reinterpret_cast<INTERACTIVE *>(control_named(name));
        send_stored(button->target, button->method);
        report = printed(2, [&] { EXPECT_TRUE(draw(cube.mesh, "inspect-disp")); });
        EXPECT_EQ(cube.outstanding(), 0);
        return sqrt(picture().area() / 6);
    };
    EXPECT_EQ(press("first macro"), 0.5);
    for (int i = 0; i < 8; i++) press("next macro");
    EXPECT_EQ(picture().patches.at(0).vertices[0].position, Vec3()); // the first again
    EXPECT_EQ(press("first child"), 0.25);
    EXPECT_EQ(press("first child"), 0.125);
    EXPECT_EQ(press("first child"), 0.125);
    EXPECT_EQ(report, "genmesh-inspect: first-child returned NULL.\n");
    for (int i = 0; i < 7; i++) EXPECT_EQ(press("next child"), 0.125);
    EXPECT_EQ(press("next child"), 0.25);
    EXPECT_EQ(report, "genmesh-inspect: next-child returned NULL.\n");
    set_control("use function threshold", 1);
    EXPECT_EQ(press("first child"), 0.25);

    for (const char *box :
         {"vertex coordinates", "function values", "funct. error est.", "parent information",
          "element type", "show boundary faces", "show indices"})
        set_control(box, 1);
    press("next child");
    for (const char *line : {"is on level 1.\n", "= (0.250000,0.000000,0.000000)\n",
                             "Function x is continuous.\n", ") = (0.500000,\b)\n",
                             "Eta         = 0.062500\n", " 0.5000*V_p_00 + 0.5000*V_p_01 +\b \n",
                             "V_loc_0     = (0.000000,0.000000,0.000000,\b)\n", "Boundary faces"})
        EXPECT_NE(report.find(line), std::string::npos) << line << report;
    EXPECT_EQ(picture().texts.size(), 8u);
    EXPECT_EQ(std::ranges::count(picture().colors(), Vec3(1, 0.5, 0)), 1);
    EXPECT_EQ(press("parent"), 0.5);
    EXPECT_EQ(press("no element"), 0);
    EXPECT_EQ(std::pair(cube.mesh->level_of_interest, function->threshold), std::pair(2, 0.1));

    ReferenceMesh empty({tetrahedra, 0, 1});
    EXPECT_EQ(reported([&] { EXPECT_FALSE(draw(empty.mesh, "inspect-disp")); }),
              "genmesh-inspect: no first macro element!");
}

} // namespace
