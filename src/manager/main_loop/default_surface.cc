// The material and the points that a graphic device starts with.
#include "manager/main_loop/default_surface.hh"

#include "kernel/system/error.hh"
#include "zolpa/manager/manager.h"

int g_ctl_init_surf(void)
{
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    if (!device) return zl::error("g_ctl_init_surf: no device");
    SUPROP_DEV material = zl::default_material;
    VEC3 point_color = {1, 0.43, 0.7};
    double point_size = 4;
    device->attribute(G_MODE_SET, G_PATCH_SUPROP, &material);
    device->attribute(G_MODE_SET, G_POINT_COLOR, point_color);
    device->attribute(G_MODE_SET, G_POINT_SIZE, &point_size);
    zl::send(Manager, "surfaces-changed");
    return 0;
}
