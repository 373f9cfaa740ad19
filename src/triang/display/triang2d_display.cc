// Surfaces in the picture: triangles shaded smoothly across their edges, or the edges alone.
#include <vector>

#include "devices/common/device_state.hh"
#include "math/linear/vec3.hh"
#include "triang/storage/storage.hh"
#include "zolpa/devices/graphicdev.h"

using namespace zl;
using namespace zl::triang;

namespace
{

class Surface
{
public:
    const int number_of_elements;

    explicit Surface(const TRIANG2D *mesh)
        : number_of_elements(mesh->number_of_elements), x(mesh->x), y(mesh->y), z(mesh->z),
          vertex(mesh->vertex), neighbour(mesh->neighbour)
    {
    }

    const int *corners(int e) const { return vertex[e]; }
    Vec3 point(int i) const { return {x[i], y[i], z ? z[i] : 0}; }

    // An edge inside the surface belongs to the later one of its triangles.
    bool owns_edge(int e, int k) const
    {
        const int other = neighbour ? neighbour[e][k] : -1;
        return other <= e || other >= number_of_elements;
    }

private:
    const double *x, *y, *z;
    const INT3 *vertex, *neighbour;
};

bool is_sound(const TRIANG2D *mesh)
{
    if (mesh->number_of_points && !(mesh->x && mesh->y)) return error("missing coordinates x or y");
    return has_sound_corners(mesh);
}

void draw_edges(const GRAPHICDEVICE *device, const Surface &surface)
{
    const auto move = device->move, draw = device->draw;
    for (int e = 0; e < surface.number_of_elements; e++) {
        const int *corner = surface.corners(e);
        bool pen_is_down = false;
        for (int k = 0; k < 3; k++) { // the edge opposite corner k
            const bool draws = surface.owns_edge(e, k);
            if (draws && !pen_is_down) move(surface.point(corner[(k + 1) % 3]));
            if (draws) draw(surface.point(corner[(k + 2) % 3]));
            pen_is_down = draws;
        }
    }
}

// A normal for each point, or NULL for a plane.
void draw_triangles(const GRAPHICDEVICE *device, const Surface &surface, const VEC3 *normals)
{
    const auto begin_patch = device->begin_patch, end_patch = device->end_patch;
    const auto patch_normal = device->patch_normal, patch_vertex = device->patch_vertex;
    constexpr VEC3 up = {0, 0, 1};
    for (int e = 0; e < surface.number_of_elements; e++) {
        const int *corner = surface.corners(e);
        begin_patch();
        if (!normals) patch_normal(up);
        for (int k = 0; k < 3; k++) {
            if (normals) patch_normal(normals[corner[k]]);
            patch_vertex(surface.point(corner[k]));
        }
        end_patch();
    }
}

// The unit normals of the triangles around each point, added up. A triangle without an area has
// none.
void add_normals(const Surface &surface, Vec3 *sums)
{
    for (int e = 0; e < surface.number_of_elements; e++) {
        const int *corner = surface.corners(e);
        const Vec3 origin = surface.point(corner[0]);
        const Vec3 normal =
            cross(surface.point(corner[1]) - origin, surface.point(corner[2]) - origin);
        const double size = length(normal);
        if (!(size > 0)) continue;
        const Vec3 part = normal * (1 / size);
        for (int k = 0; k < 3; k++) sums[corner[k]] += part;
    }
}

} // namespace

/// Returns a unit normal for each point, or NULL. The array belongs to the library and is valid
/// until this message is sent again, to whichever surface.
extern "C" void *triang2d_get_vertex_normals()
{
    ZL_RECEIVER(TRIANG2D);
    if (!is_sound(self)) return self.done(nullptr);
    static std::vector<Vec3> normals(1);
    const int number = self->number_of_points;
    if (int(normals.size()) < number) normals.resize(number);
    std::fill_n(normals.begin(), number, Vec3());
    add_normals(Surface(self), normals.data());
    for (int i = 0; i < number; i++) {
        const double size = length(normals[i]);
        normals[i] = size > 0 ? normals[i] * (1 / size) : Vec3(1, 0, 0);
    }
    return self.done(normals.data());
}
ZL_METHOD(Triang2d, "get-vertex-normals", triang2d_get_vertex_normals, METHOD_UPDATES);

/// Draws the surface on the standard graphic device: its edges, or smoothly shaded triangles, as
/// the device's drawing mode says.
extern "C" void *triang2d_display()
{
    ZL_RECEIVER(TRIANG2D);
    const GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("");
    check_loan(self);
    if (!self->number_of_points) return self.done();
    if (!is_sound(self)) return self.done(nullptr);
    const Surface surface(self);
    if (device->grid_patch == G_GRID) {
        draw_edges(device, surface);
        return self.done();
    }
    const VEC3 *normals = nullptr;
    if (self->z) {
        normals = send(self, "get-vertex-normals");
        if (!normals) return self.done(nullptr);
    }
    draw_triangles(device, surface, normals);
    return self.done();
}
ZL_METHOD(Triang2d, "display", triang2d_display, METHOD_UPDATES);
