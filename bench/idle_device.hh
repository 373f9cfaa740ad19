// A graphic device whose operations do nothing, which leaves the cost of a display alone.
#pragma once

#include "kernel/objects/class.hh"
#include "zolpa/devices/graphicdev.h"

ZL_CLASS(GraphicNothing, GraphicDevice, GRAPHICDEVICE);

extern "C" inline void *graphicnothing_set_stddev()
{
    zl::Self<GRAPHICDEVICE> self(zl::on_instance);
    graphicdevice_define_stddev(self, nullptr);
    return self.done();
}
ZL_METHOD(GraphicNothing, "set-stddev", graphicnothing_set_stddev, 0);

// Makes one the standard device, drawing patches.
inline GRAPHICDEVICE *use_idle_device()
{
    GRAPHICDEVICE *device = zl::send(GraphicNothing, "new-instance", "nothing");
    device->grid_patch = G_PATCH;
    device->on_screen = 0;
    zl::send(device, "set-stddev");
    return device;
}
