// What the user points at: the nearest point of a surface, the boundary of a solid, or a place in
// any mesh.
#include "devices/common/device_state.hh"
#include "kernel/objects/upcast.hh"
#include "triang/picking/pick_loop.hh"
#include "triang/picking/point_choice.hh"
#include "triang/topology/links.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::triang;

namespace
{

void *find_nearest(const char *method, VEC3 world, int *index, double x, double y, INSTANCE **found,
                   double *min_dist)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail((method + std::string(" : can't handle classes")).c_str());
    if (!has_coordinates<TRIANG2D>(self)) return self.done(nullptr);
    if (self->number_of_points <= 0)
        return self.fail((method + std::string(" : no correct triang2d found")).c_str());
    const int nearest = nearest_on_screen(self, x, y, min_dist, world);
    if (nearest < 0) return self.done();
    if (index) *index = nearest;
    if (found) *found = as_instance(self);
    return self.done();
}

} // namespace

int zl::triang::nearest_on_screen(const TRIANG2D *mesh, double x, double y, double *min_dist,
                                  VEC3 world)
{
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return -1;
    const WindowPlaces places(device);
    int nearest = -1;
    for (int i = 0; i < mesh->number_of_points; i++) {
        const Vec3 point = point_at(mesh, i);
        const std::optional<Vec3> place = places.of(point);
        const double distance = place ? g_sqrabs2((*place)[0] - x, (*place)[1] - y) : HUGE_VAL;
        if (!(distance < *min_dist)) continue;
        *min_dist = distance;
        nearest = i;
        last_picked_point = point;
    }
    if (nearest < 0 || !world) return nearest;
    MATRIX44 m;
    device->transform(G_MODE_GET, G_MATRIX_MODEL, m);
    g_matrix44_mult_vec3_1(world, m, point_at(mesh, nearest));
    return nearest;
}

/// Looks for a point whose squared distance from the position (x, y) in the graphic window is below
/// `*min_dist`. For the nearest one it sets `world` to the point under the model matrix, `*found`
/// to the receiver and `*min_dist` to the new distance, so that several objects can compete.
extern "C" void *triang2d_find_pick(VEC3 world, double x, double y, INSTANCE **found,
                                    double *min_dist)
{
    return find_nearest("find-pick", world, nullptr, x, y, found, min_dist);
}
ZL_METHOD(Triang2d, "find-pick", triang2d_find_pick, METHOD_UPDATES);

/// Like "find-pick", and sets `*index` to the number of the point.
extern "C" void *triang2d_find_pick_index(VEC3 world, int *index, double x, double y,
                                          INSTANCE **found, double *min_dist)
{
    return find_nearest("find-pick-index", world, index, x, y, found, min_dist);
}
ZL_METHOD(Triang2d, "find-pick-index", triang2d_find_pick_index, METHOD_UPDATES);

/// Finds the foremost place of the boundary under the position (x, y) in the graphic window: the
/// point under the model matrix, its tetrahedron, or -1, and its four barycentric coordinates.
extern "C" void *triang3d_find_pick_boundary(VEC3 world, double x, double y, int *element,
                                             VEC4 coords)
{
    ZL_RECEIVER(TRIANG3D);
    TRIANG3D *mesh = self;
    ForemostHit hit(x, y);
    if (!hit || !is_readable(mesh)) return self.done(nullptr);
    *element = -1;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int j = 0; j < 4; j++) {
            if (mesh->neighbour && mesh->neighbour[e][j] >= 0) continue;
            auto corner = [=](int i) { return point_at(mesh, mesh->vertex[e][(j + i) % 4]); };
            if (!hit.improves(corner(1), corner(2), corner(3))) continue;
            for (int i = 0; i < 4; i++) coords[(j + i) % 4] = i ? hit.weights[i - 1] : 0;
            *element = e;
        }
    if (*element >= 0) hit.get_point(world);
    return self.done();
}
ZL_METHOD(Triang3d, "find-pick-boundary", triang3d_find_pick_boundary, METHOD_UPDATES);

/// Waits for a mouse button in the graphic window, or for the key p, which asks for coordinates.
/// `*status` tells the button: the left one for a point that was picked or typed, the middle one
/// for a cancelled dialog. With the left one the point, its element and its coordinates there, one
/// for each corner, are set. Any of the four may be NULL.
extern "C" void *simplexgrid_get_picked_point(int *element, double *coords, VEC3 point, int *status)
{
    ZL_RECEIVER(TRIANG1D);
    int spare_element = -1, spare_status;
    VEC4 spare_coords, spare_point;
    if (!element) element = &spare_element;
    if (!coords) coords = spare_coords;
    if (!point) point = spare_point;
    if (!status) status = &spare_status;

    Held held(self);
    const PointChoice choice = wait_for_point();
    *status = choice.key;
    if (*status == G_PICK_LEFT)
        send(self, "find-pick-intersec", point, choice.x, choice.y, element, coords);
    if (*status != 'p') return self.done();
    *status = choice.answer == mbfOk ? G_PICK_LEFT : G_PICK_MIDDLE;
    if (*status == G_PICK_LEFT) choice.typed.copy_to(point);
    if (*status == G_PICK_LEFT) send(self, "search", point, coords, element);
    return self.done();
}
ZL_METHOD(SimplexGrid, "get-picked-point", simplexgrid_get_picked_point, METHOD_UPDATES);
