// Device, the abstract class at the base of all devices. It has no methods of its own.
#include "zolpa/device.h"

#include "kernel/class.hh"

ZL_CLASS(Device, Root, DEVICE);
