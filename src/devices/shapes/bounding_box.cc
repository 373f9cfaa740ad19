// The bounding box of an object, drawn as a frame of twelve edges.
#include <cfloat>

#include "devices/common/device_state.hh"
#include "zolpa/devices/graphicdev.h"

using namespace zl;

namespace
{

void draw_bnd_box(double xmin, double xmax, double ymin, double ymax, double zmin, double zmax)
{
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return;
    const VEC3 path[] = {{xmin, ymin, zmin}, {xmax, ymin, zmin}, {xmax, ymax, zmin},
                         {xmin, ymax, zmin}, {xmin, ymin, zmin}, {xmin, ymin, zmax},
                         {xmax, ymin, zmax}, {xmax, ymax, zmax}, {xmin, ymax, zmax},
                         {xmin, ymin, zmax}};
    device->move(path[0]);
    for (const VEC3 &corner : path)
        if (&corner != path) device->draw(corner);
    const VEC3 edges[][2] = {{{xmax, ymin, zmax}, {xmax, ymin, zmin}},
                             {{xmax, ymax, zmin}, {xmax, ymax, zmax}},
                             {{xmin, ymax, zmax}, {xmin, ymax, zmin}}};
    for (const auto &edge : edges) {
        device->move(edge[0]);
        device->draw(edge[1]);
    }
}

} // namespace

void g_show_bnd_box(const void *object)
{
    VEC3 min = {DBL_MAX, DBL_MAX, DBL_MAX}, max = {-DBL_MAX, -DBL_MAX, -DBL_MAX};
    send(object, "get-bnd-box", &min[0], &max[0], &min[1], &max[1], &min[2], &max[2]);
    if (max[0] > min[0] && max[1] > min[1] && max[2] > min[2])
        draw_bnd_box(min[0], max[0], min[1], max[1], min[2], max[2]);
}
