/* Device: the abstract class at the base of all devices, for text, resources, graphics and
 * controls. */
#ifndef ZOLPA_DEVICE_H
#define ZOLPA_DEVICE_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

#define DEVICE_FIELDS                                                                              \
    INSTANCE_FIELDS                                                                                \
    int mode; /* flags, of which each kind of device has its own */

typedef struct DEVICE {
    DEVICE_FIELDS
} DEVICE;

ZL_DECLARE_CLASS(Device)

ZL_END_C
#endif
