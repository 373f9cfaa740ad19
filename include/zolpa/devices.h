/* The graphic devices and what draws through them. */
#ifndef ZOLPA_DEVICES_H
#define ZOLPA_DEVICES_H

#include "zolpa/devices/depthsort.h"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/devices/image_files.h"
#include "zolpa/devices/picking.h"
#include "zolpa/devices/printing.h"
#include "zolpa/devices/readdisplay.h"
#include "zolpa/devices/solids.h"
#include "zolpa/devices/suprop.h"
#include "zolpa/devices/texture.h"

#endif
