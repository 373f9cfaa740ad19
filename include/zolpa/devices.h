/* The graphic devices and what draws through them. */
#ifndef ZOLPA_DEVICES_H
#define ZOLPA_DEVICES_H

#include "zolpa/graphicdev.h"
#include "zolpa/picking.h"
#include "zolpa/readdisplay.h"
#include "zolpa/solids.h"
#include "zolpa/texture.h"

#endif
