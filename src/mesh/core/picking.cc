// Picking a point of a call-back mesh: in its plane in 2d, on the clip plane in 3d.
#include "zolpa/devices/picking.h"
#include "kernel/objects/exported.hh"
#include "kernel/objects/held.hh"
#include "mesh/core/genmesh.hh"
#include "triang/picking/point_choice.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/mesh/search.h"

using namespace zl;

VEC4 g_mplane_parm = {0, 0, 1, 0};

namespace
{

template <class Mesh> void *refuse_class(Self<Mesh> &self)
{
    g_errorbox("find-pick-intersec : can't handle classes", __FILE__, __LINE__, "mesh");
    return self.done(nullptr);
}

template <class Element>
void pick_on_plane(const void *mesh, const VEC4 plane, VEC3 point, double x, double y,
                   Element **chain, double *coord)
{
    if (const auto picked = point_on_plane(x, y, plane)) {
        picked->copy_to(point);
        send(mesh, "search", point, coord, chain);
    } else {
        release_chain(std::exchange(*chain, nullptr));
    }
}

} // namespace

/// Writes the point of the plane z = 0 that appears at (x, y), a position from "get-pick-pos", and
/// locates it as "search" does. Fails for a surface in space.
extern "C" void *genmesh2d_find_pick_intersec(VEC3 point, double x, double y, HELEMENT2D **chain,
                                              double *coord)
{
    Self<GENMESH2D> self(on_instance);
    if (!self) return refuse_class(self);
    if (self->dimension_of_world != 2) {
        g_errorbox("find-pick-intersec: Dimension of world not equal 2", __FILE__, __LINE__,
                   "(mesh->dimension_of_world==2)");
        return self.done(nullptr);
    }
    const VEC4 ground = {0, 0, 1, 0};
    pick_on_plane(self, ground, point, x, y, chain, coord);
    return self.done();
}
ZL_METHOD(GenMesh2d, "find-pick-intersec", genmesh2d_find_pick_intersec, METHOD_UPDATES);

/// Writes the point of the clip plane g_mplane_parm that appears at (x, y), a position from
/// "get-pick-pos", and locates it as "search" does.
extern "C" void *genmesh3d_find_pick_intersec(VEC3 point, double x, double y, HELEMENT3D **chain,
                                              double *coord)
{
    Self<GENMESH3D> self(on_instance);
    if (!self) return refuse_class(self);
    pick_on_plane(self, g_mplane_parm, point, x, y, chain, coord);
    return self.done();
}
ZL_METHOD(GenMesh3d, "find-pick-intersec", genmesh3d_find_pick_intersec, METHOD_UPDATES);

/// As for GenMesh3d, but *element is only written: the caller releases what it held before.
extern "C" void *mesh3d_find_pick_intersec(VEC3 point, double x, double y, HELEMENT3D **element,
                                           double *coord)
{
    Self<MESH3D> self(on_instance);
    if (!self) return refuse_class(self);
    const auto picked = point_on_plane(x, y, g_mplane_parm);
    if (!picked) {
        g_errorbox("find-pick-intersec: can't convert screen-coordinates", __FILE__, __LINE__,
                   "g_solve3(a,b,v)");
        return self.done();
    }
    picked->copy_to(point);
    *element = nullptr;
    send(self, "search", point, coord, element);
    return self.done();
}
ZL_METHOD(Mesh3d, "find-pick-intersec", mesh3d_find_pick_intersec, METHOD_UPDATES);

/// Waits for a mouse button in the graphic window, or for the key p, which asks for coordinates.
/// *key becomes G_PICK_LEFT for a point that was picked or typed: it is written and located as by
/// "search". After the other buttons, and a cancelled dialog (G_PICK_MIDDLE), nothing else changes.
extern "C" void *genmesh_get_picked_point(void *chain, double *coord, VEC3 point, int *key)
{
    ZL_RECEIVER(GENMESH);
    Held held(self);
    const PointChoice choice = wait_for_point();
    *key = choice.key;
    if (*key == G_PICK_LEFT) {
        send(self, "find-pick-intersec", point, choice.x, choice.y, chain, coord);
    } else if (*key == 'p' && choice.answer == mbfCancel) {
        *key = G_PICK_MIDDLE;
    } else if (*key == 'p') {
        *key = G_PICK_LEFT;
        choice.typed.copy_to(point);
        send(self, "search", point, coord, chain);
    }
    return self.done();
}
ZL_METHOD(GenMesh, "get-picked-point", genmesh_get_picked_point, METHOD_UPDATES);

void *genmesh_test_pick_send()
try {
    ZL_RECEIVER(GENMESH);
    Held held(self);
    void *element = nullptr;
    LocalCoord coord;
    VEC3 point;
    int key;
    send(self, "get-picked-point", &element, &coord[0], &point[0], &key);
    if (element) send(self, "remove-element-tree", element);
    return self.done();
} catch (...) {
    return without_memory(__func__);
}
