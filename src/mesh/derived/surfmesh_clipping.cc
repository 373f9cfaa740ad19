// The clip planes of a SurfMesh, and the layers in which the user adds and moves them.
#include <algorithm>
#include <cstdio>

#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/items/members.hh"
#include "mesh/derived/surfmesh.hh"
#include "widgets/composite.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets/function_bars.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::surfmesh;

// Keeps the points p with normal . p > distance.
struct SURFMESH_POSTPROC {
    SURFMESH_POSTPROC *next;
    Vec3 normal = {0, 0, 1};
    double distance = 0;
    LAYER *layer = nullptr; // that edits the plane

    // Never 0: a point on the plane lies outside.
    double value(const Vec3 &point) const
    {
        const double above = dot(point, normal) - distance;
        return above > 0 ? std::max(above, 1e-5) : std::min(above, -1e-5);
    }
};

namespace
{

// Keeps the first run of corners inside the plane, with the crossings at its ends.
void postclip(const SURFMESH_POSTPROC &plane, std::vector<ShownCorner> &polygon,
              std::vector<ShownCorner> &kept)
{
    const size_t count = polygon.size();
    const auto value = [&](size_t i) { return plane.value(polygon[i % count].point); };
    const auto crossing_before = [&](size_t i) -> ShownCorner {
        const ShownCorner &from = polygon[(i - 1) % count], &to = polygon[i % count];
        const double t = value(i) / (value(i) - value(i - 1));
        return {t * from.point + (1 - t) * to.point, t * from.normal + (1 - t) * to.normal};
    };
    size_t outside = 0;
    while (outside < count && value(outside) > 0) outside++;
    if (outside == count) return;
    size_t i = outside + 1;
    while (i < outside + count && !(value(i) > 0)) i++;
    if (i == outside + count) return polygon.clear();

    kept.assign(2, crossing_before(i)); // the first place is for the crossing that ends the run
    for (; value(i) > 0; i++) kept.push_back(polygon[i % count]);
    kept[0] = crossing_before(i);
    polygon.swap(kept);
}

LAYER *new_layer(const SURFMESH *surface, double width)
{
    return new_item(Layer, I_Name, surface->name, I_Size, width, 5.25, I_End);
}

void add_button(LAYER *layer, const char *name, const void *target, const char *method,
                int fill_mode = mfNorthWest)
{
    send(layer, "add-inter",
         new_item(Button, I_Name, name, I_Instance, target, I_Method, method, I_FillMode, fill_mode,
                  I_RSizeX, 1.0, I_SizeY, 1.0, I_End));
}

void add_ruler(LAYER *layer, const char *name, double &variable)
{
    SPLINE1D *spline = send(Spline1d, "new-instance", name);
    send(spline, "set-linear", variable, variable, 0.0, 1.0, 3, 10);
    ITEM *ruler =
        send(Function_Ruler, "new-instance", spline, &g_maintime, &variable, name, dfDouble);
    send(spline, "delete");
    send(ruler, "set-rel-size-mode", 1, 1);
    send(ruler, "set-pref-size", 1.0, 0.2);
    send(layer, "add-inter", ruler);
}

// Opens a new layer that moves the plane. Answers false when there is no manager.
bool show_layer(const SURFMESH *surface, SURFMESH_POSTPROC *plane)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    LAYER *layer = manager ? new_layer(surface, 8.0) : nullptr;
    if (!layer) return false;
    watch(plane->layer, layer);
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Instance, layer, I_Method, "hide", I_FillMode,
                  mfSouthEast, I_RSize, 1.0, 0.2, I_End));
    add_ruler(layer, "normal x", plane->normal[0]);
    add_ruler(layer, "normal y", plane->normal[1]);
    add_ruler(layer, "normal z", plane->normal[2]);
    add_ruler(layer, "distance", plane->distance);
    send(manager, "add-inter", layer);
    return true;
}

} // namespace

void surfmesh::clip(const SURFMESH *surface, std::vector<ShownCorner> &polygon,
                    std::vector<ShownCorner> &spare)
{
    for (const SURFMESH_POSTPROC *plane = surface->post_processing; plane; plane = plane->next)
        postclip(*plane, polygon, spare);
}

void surfmesh::remove_clip_planes(SURFMESH *surface)
{
    while (SURFMESH_POSTPROC *plane = surface->post_processing) {
        surface->post_processing = plane->next;
        if (plane->layer) unbind_members(as_group(plane->layer));
        close_layer(plane->layer);
        delete plane;
    }
}

static std::vector<SURFMESH_POSTPROC> planes_of(const SURFMESH *surface)
{
    std::vector<SURFMESH_POSTPROC> planes;
    for (auto *plane = surface->post_processing; plane; plane = plane->next)
        planes.push_back({nullptr, plane->normal, plane->distance});
    return planes;
}

// Their layers are made when the user asks for them.
static void set_planes(SURFMESH *surface, const std::vector<SURFMESH_POSTPROC> &planes)
{
    remove_clip_planes(surface);
    for (auto plane = planes.rbegin(); plane != planes.rend(); ++plane)
        surface->post_processing =
            new SURFMESH_POSTPROC{surface->post_processing, plane->normal, plane->distance};
}

bool surfmesh::code_clip_planes(XDR *xdrs, SURFMESH *surface)
{
    std::vector<SURFMESH_POSTPROC> planes = planes_of(surface);
    const bool coded = xdr::code_entries(xdrs, planes, [=](SURFMESH_POSTPROC &plane) {
        return g_xdr_vec3(xdrs, plane.normal) && xdr_double(xdrs, &plane.distance);
    });
    if (coded && !xdr::writes(xdrs)) set_planes(surface, planes);
    return coded;
}

void surfmesh::copy_clip_planes(const SURFMESH *from, SURFMESH *to)
{
    set_planes(to, planes_of(from));
}

void *g_SetPostProcessingSurfMesh()
{
    if (!current) g_InitSurfaceMesh();
    return send(current, "post-processing-send");
}

int g_CheckSurfMeshPostProcess()
{
    return current && current->post_processing;
}

/// Opens a layer with buttons that add, edit and remove clip planes.
extern "C" void *surfmesh_post_processing_send()
{
    ZL_RECEIVER(SURFMESH);
    MANAGER *manager = send(Manager, "get-stdmgr");
    LAYER *layer = manager ? new_layer(self, 4.0) : nullptr;
    if (!layer) return self.done(nullptr);
    add_button(layer, "dismiss", layer, "remove", mfSouthEast);
    add_button(layer, "reset", self, "reset-post-processing", mfSouthEast);
    add_button(layer, "edit", self, "edit-post-processing");
    add_button(layer, "add plane", self, "add-clip-plane");
    send(manager, "add-inter", layer);
    return self.done();
}
ZL_METHOD(SurfMesh, "post-processing-send", surfmesh_post_processing_send, 0);

/// Adds a plane that keeps z > 0, and opens the layer in which it is moved.
extern "C" void *surfmesh_add_clip_plane()
{
    ZL_RECEIVER(SURFMESH);
    printf("hier : add clip plane\n");
    auto *plane = new SURFMESH_POSTPROC{self->post_processing};
    if (!show_layer(self, plane)) return delete plane, self.done(nullptr);
    self->post_processing = plane;
    return self.done();
}
ZL_METHOD(SurfMesh, "add-clip-plane", surfmesh_add_clip_plane, changes);

/// Removes all clip planes and their layers.
extern "C" void *surfmesh_reset_post_processing()
{
    ZL_RECEIVER(SURFMESH);
    remove_clip_planes(self);
    return self.done();
}
ZL_METHOD(SurfMesh, "reset-post-processing", surfmesh_reset_post_processing, changes);

/// Shows the layers of the clip planes again.
extern "C" void *surfmesh_edit_post_processing()
{
    ZL_RECEIVER(SURFMESH);
    for (SURFMESH_POSTPROC *plane = self->post_processing; plane; plane = plane->next)
        if (!plane->layer) // the plane comes from a file or from another surface
            show_layer(self, plane);
        else if (!send(plane->layer, "is-visible"))
            send(plane->layer, "show");
    return self.done();
}
ZL_METHOD(SurfMesh, "edit-post-processing", surfmesh_edit_post_processing, 0);
