// Device, the abstract class at the base of all devices. It has no methods of its own.
#include "zolpa/kernel/device.h"

#include "kernel/objects/class.hh"

ZL_CLASS(Device, Root, DEVICE);
