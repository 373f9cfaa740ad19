// Points in the picture: as dots, and as balls. One icosahedron stands in for every ball.
#include "devices/common/device_state.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "triang/storage/storage.hh"
#include "triang/storage/triang_point.hh"
#include "widgets/display_panel.hh"
#include "zolpa/triang/algorithms.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// Of radius 2: two poles, and between them two rings of five points.
constexpr Vec3 icosa_xyz[12] = {{0, 0, 2},
                                {1.788854, 0, 0.894427},
                                {0.552786, 1.701302, 0.894427},
                                {-1.447214, 1.051462, 0.894427},
                                {-1.447214, -1.051462, 0.894427},
                                {0.552786, -1.701302, 0.894427},
                                {1.447214, 1.051462, -0.894427},
                                {-0.552786, 1.701302, -0.894427},
                                {-1.788854, 0, -0.894427},
                                {-0.552786, -1.701302, -0.894427},
                                {1.447214, -1.051462, -0.894427},
                                {0, 0, -2}};
constexpr INT3 icosa_vertex[20] = {{2, 0, 1},  {3, 0, 2},  {4, 0, 3},  {5, 0, 4},   {1, 0, 5},
                                   {2, 1, 6},  {7, 2, 6},  {3, 2, 7},  {8, 3, 7},   {4, 3, 8},
                                   {9, 4, 8},  {5, 4, 9},  {10, 5, 9}, {6, 1, 10},  {1, 5, 10},
                                   {6, 11, 7}, {7, 11, 8}, {8, 11, 9}, {9, 11, 10}, {10, 11, 6}};

TRIANG2D *make_icosahedron()
{
    TRIANG2D *mesh = new_mesh<TRIANG2D>(Triang2d, "icosa", 12, 20);
    if (!mesh) return nullptr;
    memcpy(mesh->vertex, icosa_vertex, sizeof icosa_vertex);
    send(mesh, "make-neighbour-send");
    return mesh;
}

void *draw_balls(double radius, const char *no_device)
{
    ZL_RECEIVER(TRIANG1D);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail(no_device);
    check_loan(self);
    if (!has_places(self)) return self.done(nullptr);
    WithoutDepthCue without_depth_cue(device);
    for (int i = 0; i < self->number_of_points; i++) {
        const Vec3 centre = point_at<TRIANG1D>(self, i);
        const double ball[] = {centre[0], centre[1], centre[2], radius};
        TRIANG2D *icosahedron = get_icosaeder(ball);
        if (!icosahedron || !send(icosahedron, "display")) return self.done(nullptr);
    }
    return self.done();
}

// Polygons and surfaces have a radius each.
template <class Triang> void *display_balls(void *(*display)())
{
    static double radius = 0.1;
    ZL_RECEIVER(Triang);
    show_panel(display, [] {
        return Panel{
            send(Bounded_Ruler, "new-instance", &radius, "ball radius", dfDouble, 0.0, 100.0)};
    });
    return self.done_if(send(self, "points", radius));
}

} // namespace

TRIANG2D *get_icosaeder(const double ball[4])
try {
    static TRIANG2D *icosahedron;
    if (!icosahedron) watch(icosahedron, make_icosahedron());
    if (!icosahedron) {
        error("get_icosaeder: can't create triang2d");
        return nullptr;
    }
    for (int i = 0; i < 12; i++) {
        const Vec3 point = ball[3] / 2 * icosa_xyz[i] + ball;
        icosahedron->x[i] = point[0];
        icosahedron->y[i] = point[1];
        icosahedron->z[i] = point[2];
    }
    return icosahedron;
} catch (...) {
    return without_memory(__func__);
}

/// Draws a ball of this radius at every point.
extern "C" void *triang1d_points(double radius)
{
    return draw_balls(radius, "triang1d_points: can't get grdev");
}
ZL_METHOD(Triang1d, "points", triang1d_points, METHOD_UPDATES);

/// Draws a ball of this radius at every point.
extern "C" void *triang2d_points(double radius)
{
    return draw_balls(radius, "triang2d_points: can't get grdev");
}
ZL_METHOD(Triang2d, "points", triang2d_points, METHOD_UPDATES);

/// Displays the points as balls, with a ruler for their radius.
extern "C" void *triang1d_points_disp()
{
    return display_balls<TRIANG1D>(triang1d_points_disp);
}
ZL_METHOD(Triang1d, "points-disp", triang1d_points_disp, METHOD_UPDATES);

/// Displays the points as balls, with a ruler for their radius.
extern "C" void *triang2d_points_disp()
{
    return display_balls<TRIANG2D>(triang2d_points_disp);
}
ZL_METHOD(Triang2d, "points-disp", triang2d_points_disp, METHOD_UPDATES);

/// Displays the points as dots.
extern "C" void *simplexgrid_point_disp()
{
    ZL_RECEIVER(TRIANG1D);
    const GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("");
    check_loan(self);
    if (!has_places(self)) return self.done(nullptr);
    for (int i = 0; i < self->number_of_points; i++) device->point(point_at<TRIANG1D>(self, i));
    return self.done();
}
ZL_METHOD(SimplexGrid, "point-disp", simplexgrid_point_disp, METHOD_UPDATES);
