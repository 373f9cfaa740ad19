// A graphic device that draws nothing, for fuzzers that display what they have read.
#pragma once

#include "kernel/objects/class.hh"
#include "zolpa/devices/graphicdev.h"

ZL_CLASS(Blind, GraphicDevice, GRAPHICDEVICE);

extern "C" inline void *blind_set_stddev()
{
    zl::Self<GRAPHICDEVICE> self(zl::on_instance);
    graphicdevice_define_stddev(self, nullptr);
    return self.done();
}
ZL_METHOD(Blind, "set-stddev", blind_set_stddev, 0);
