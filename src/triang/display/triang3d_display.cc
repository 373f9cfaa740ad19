// Solids of tetrahedra in the picture: their boundary.
#include "devices/common/device_state.hh"
#include "triang/display/face.hh"
#include "triang/storage/storage.hh"
#include "zolpa/devices/graphicdev.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// A neighbour that is not in use hides nothing.
bool is_inner_face(const TRIANG3D *mesh, int e, int j)
{
    return mesh->neighbour && unsigned(mesh->neighbour[e][j]) < unsigned(mesh->number_of_elements);
}

} // namespace

/// Draws the boundary of the solid: its faces without a neighbour. Before the neighbours are known
/// these are all faces.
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
    for (int e = 0; e < self->number_of_elements; e++)
        for (int j = 0; j < 4; j++)
            if (!is_inner_face(self, e, j)) Face(self, e, j).draw(device);
    return self.done();
}
ZL_METHOD(Triang3d, "display", triang3d_display, changes);
