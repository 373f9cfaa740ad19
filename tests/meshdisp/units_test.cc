// Isolines are the same in all units, as long as nobody has set their distance.
#include "mesh/reference_mesh.hh"
#include "meshdisp/display_desk.hh"
#include "zolpa/colorbar.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Units : public DisplayDesk
{
protected:
    // Of the isolines of a function in some unit, and the outlines between them.
    double length_of_lines(Shape shape, int levels, const char *method, double unit)
    {
        ReferenceMesh mesh({.shape = shape, .levels = levels});
        mesh.add_scalar("u", [=](const double *p) { return unit * p[1] * (p[0] + 0.9) / 2; });
        draw(mesh.mesh, method, G_GRID); // makes the colour bar
        if (control_named("clip_dist")) set_control("clip_dist", 0.4);
        for (INSTANCE *bar = Colorbar->first_instance; bar; bar = bar->next) {
            send(bar, "set-min", 0.0);
            send(bar, "set-max", unit);
        }
        draw(mesh.mesh, method, G_GRID);
        return picture().length();
    }
};

TEST_F(Units, OfTheValuesDoNotMatter)
{
    const std::pair<Shape, const char *> displays[] = {{mixed_2d, "isoline-disp"},
                                                       {tetrahedra, "bnd-isoline-disp"},
                                                       {tetrahedra, "clip-isoline-disp"},
                                                       {tetrahedra, "clip-isoline-multi-disp"}};
    for (const auto &[shape, method] : displays)
        for (int levels : {0, 1}) {
            const double length = length_of_lines(shape, levels, method, 1);
            EXPECT_GT(length, 1) << method;
            for (double unit : {1e-6, 1e5})
                EXPECT_NEAR(length_of_lines(shape, levels, method, unit), length, 1e-6)
                    << method << levels << " " << unit;
        }
}

} // namespace
