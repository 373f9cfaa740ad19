// The lights that a graphic device starts with: some from everywhere, and one from the viewer.
#include "kernel/system/error.hh"
#include "zolpa/manager/manager.h"

namespace
{

void add_light(GRAPHICDEVICE *device, const LIGHTSOURCE_DEV &light)
{
    int number = device->generate_lightsource(light.type);
    LIGHTSOURCE_DEV record = light;
    if (number) device->lightsource(G_MODE_SET, number, &record);
}

} // namespace

int g_ctl_init_light(void)
{
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    if (!device) return zl::error("g_ctl_init_light: no device");
    add_light(device, {G_LIGHT_AMBIENT, 1, {0.5, 0.5, 0.5}, {}, {}, 0});
    add_light(device, {G_LIGHT_DIRECTIONAL, 1, {0.5, 0.5, 0.5}, {}, {0, 0, 1}, 0});
    zl::send(Manager, "lights-changed");
    return 0;
}
