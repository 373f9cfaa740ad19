// From a position in the graphic window, or from typed coordinates, to a point of an object.
#include "triang/picking/point_choice.hh"

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "triang/storage/triang_point.hh"
#include "triang/topology/links.hh"
#include "triang/topology/search.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/manager/manager.h"
#include "zolpa/triang/triang_queries.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::triang;

VEC4 g_plane_parm = {0, 0, -1, 0};

namespace
{

int ask_for_point(VEC3 point)
{
    auto field = [&](int i, const char *name, const char *print_format) -> ITEM * {
        return new_item(Input, I_Name, name, I_Var, &point[i], dfDouble, 32, I_RSizeX, 1.0, I_SizeY,
                        1.0, I_PrintFormat, print_format, I_Redraw, 0, I_End);
    };
    GROUP *group = new_item(Group, I_Name, "type in point", I_FillMode, mfSouthEast, I_Border,
                            bfBorder | bfTitle, I_Size, 7.0, 4.3, I_Item,
                            field(0, "x coordinate", "x coordinate: %f"), I_Item,
                            field(1, "y coordinate", "y coordinate: %f"), I_Item,
                            field(2, "z coordinate", "z coordinate: %f"), I_End);
    if (!group) return mbfCancel;
    // A dialog that has been shown deletes its group; one that could not leaves it here.
    GROUP *unused = nullptr;
    watch(unused, group);
    const int answer = g_dialogbox("picking", group, 6.5, 4.3, mbfOk | mbfCancel);
    if (unused && !unused->group) send(unused, "delete");
    watch(unused, nullptr);
    return answer;
}

} // namespace

PointChoice zl::wait_for_point()
{
    GRAPHICDEVICE *device = graphic_device();
    PointChoice choice;
    do {
        if (!device || !send(device, "get-pick-pos", &choice.x, &choice.y, &choice.key))
            choice.key = G_PICK_RIGHT;
    } while (choice.key != 'p' && (choice.key < G_PICK_LEFT || choice.key > G_PICK_MIDDLE));
    if (choice.key == 'p') {
        static Vec3 inputpoint; // the dialog opens with the point that was typed last
        choice.answer = ask_for_point(inputpoint);
        choice.typed = inputpoint;
    }
    return choice;
}

std::optional<Vec3> zl::point_on_plane(double x, double y, const VEC4 plane)
{
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return std::nullopt;
    MATRIX44 m = {};
    device->transform(G_MODE_GET, G_MATRIX_COMBINED, m);
    // What appears at x lies in one plane, also in perspective, and what appears at y in another.
    const Vec3 a = Vec3(m[0]) - x * Vec3(m[3]), b = Vec3(m[1]) - y * Vec3(m[3]), n = plane;
    const double volume = dot(cross(a, b), n);
    if (!(std::abs(volume) > 1e-12 * length(a) * length(b) * length(n))) return std::nullopt;
    const Vec3 point = ((x * m[3][3] - m[0][3]) * cross(b, n) +
                        (y * m[3][3] - m[1][3]) * cross(n, a) + plane[3] * cross(a, b)) /
                       volume;
    return WindowPlaces(device).of(point) ? std::optional(point) : std::nullopt;
}

std::optional<Vec3> zl::point_facing_user(double x, double y)
{
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return std::nullopt;
    const Vec3 n = WindowPlaces(device).towards_user();
    const VEC4 plane = {n[0], n[1], n[2], 0};
    return point_on_plane(x, y, plane);
}

ForemostHit::ForemostHit(double x, double y) : device(graphic_device())
{
    if (device && !g_grdev_transform_pickpos(device, x, y, start, direction)) device = nullptr;
}

bool ForemostHit::improves(const Vec3 &a, const Vec3 &b, const Vec3 &c)
{
    VEC3 hit;
    if (!g_get_line_plane_intersection(start, direction, a, b, c, hit)) return false;
    const auto [s, t, u] = hit;
    if (!(s >= 0 && t >= 0 && s + t <= 1 && u >= 0 && u <= 1 && u < nearest)) return false;
    nearest = u;
    weights = {1 - s - t, s, t};
    point = weights[0] * a + s * b + t * c;
    return true;
}

void ForemostHit::get_point(VEC3 world) const
{
    MATRIX44 model;
    device->transform(G_MODE_GET, G_MATRIX_MODEL, model);
    point.copy_to(world);
    g_matrix44_mult_vec3(model, world);
}

/// Finds the first triangle on the line of sight through (x, y), a position from "get-pick-pos".
/// Writes its number, or -1, and for a hit the three barycentric coordinates and the point under
/// the model matrix.
extern "C" void *triang2d_find_pick_intersec(VEC3 point, double x, double y, int *element,
                                             double *coords)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("find-pick-intersec : can't handle classes");
    TRIANG2D *mesh = self;
    ForemostHit hit(x, y);
    if (!hit) return self.done(nullptr);
    *element = -1;
    if (mesh->number_of_elements > 0 && !is_readable(mesh)) return self.done(nullptr);
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const auto [a, b, c] = mesh->vertex[e];
        if (hit.improves(point_at(mesh, a), point_at(mesh, b), point_at(mesh, c))) *element = e;
    }
    if (*element < 0) return self.done();
    hit.weights.copy_to(coords);
    hit.get_point(point);
    return self.done();
}
ZL_METHOD(Triang2d, "find-pick-intersec", triang2d_find_pick_intersec, METHOD_UPDATES);

/// Writes the point of the clip plane g_plane_parm that appears at (x, y), the first tetrahedron
/// that contains it, or -1, and the four barycentric coordinates there.
extern "C" void *triang3d_find_pick_intersec(VEC3 point, double x, double y, int *element,
                                             double *coords)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("triang3d-find-pick-intersec : can't handle classes");
    TRIANG3D *mesh = self;
    *element = -1;
    const auto picked = point_on_plane(x, y, g_plane_parm);
    if (!picked) return self.done();
    picked->copy_to(point);
    if (mesh->number_of_elements > 0 && is_readable(mesh))
        *element = scan_for_point(mesh, point, coords);
    return self.done();
}
ZL_METHOD(Triang3d, "find-pick-intersec", triang3d_find_pick_intersec, METHOD_UPDATES);
