// Solids of tetrahedra in the picture: their boundary.
#include "devices/common/device_state.hh"
#include "math/linear/vec3.hh"
#include "triang/storage/storage.hh"
#include "zolpa/devices/graphicdev.h"

using namespace zl;
using namespace zl::triang;

namespace
{

struct Face {
    Vec3 a, b, c;
    Vec3 normal; // outwards, and the corners run counter-clockwise around it

    Face(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &inner)
        : a(a), b(b), c(c), normal(unit(cross(b - a, c - a)))
    {
        if (dot(normal, b - inner) >= 0) return;
        normal = -normal;
        std::swap(this->a, this->c);
    }
};

void draw_outline(const GRAPHICDEVICE *device, const Face &face)
{
    device->move(face.c);
    for (const Vec3 *corner : {&face.a, &face.b, &face.c}) device->draw(*corner);
}

void draw_patch(const GRAPHICDEVICE *device, const Face &face)
{
    device->begin_patch();
    device->patch_normal(face.normal);
    for (const Vec3 *corner : {&face.a, &face.b, &face.c}) device->patch_vertex(*corner);
    device->end_patch();
}

// A neighbour that is not in use hides nothing.
bool is_inner_face(const TRIANG3D *mesh, int e, int j)
{
    return mesh->neighbour && unsigned(mesh->neighbour[e][j]) < unsigned(mesh->number_of_elements);
}

} // namespace

// Without neighbours every face is drawn.
extern "C" void *triang3d_display()
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("display : can't manage classes");
    const GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    check_loan(self);
    if (!self->number_of_points) return self.done();
    if (!self->x || !self->y || !self->z) return self.fail("missing coordinates x, y or z");
    if (!has_sound_corners<TRIANG3D>(self)) return self.done(nullptr);
    const auto draw = device->grid_patch == G_GRID ? draw_outline : draw_patch;
    auto point = [&](int i) { return Vec3(self->x[i], self->y[i], self->z[i]); };
    constexpr int faces[4][3] = {{1, 2, 3}, {0, 2, 3}, {0, 1, 3}, {0, 1, 2}}; // by what is opposite
    for (int e = 0; e < self->number_of_elements; e++) {
        const int *corner = self->vertex[e];
        for (int j = 0; j < 4; j++) {
            if (is_inner_face(self, e, j)) continue;
            const auto [a, b, c] = faces[j];
            draw(device, {point(corner[a]), point(corner[b]), point(corner[c]), point(corner[j])});
        }
    }
    return self.done();
}
ZL_METHOD(Triang3d, "display", triang3d_display, changes);
