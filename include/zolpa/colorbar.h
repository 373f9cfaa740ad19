/* Colour bars: how values become colours. */
#ifndef ZOLPA_COLORBAR_H
#define ZOLPA_COLORBAR_H

#include "zolpa/colorbar/colorbar.h"
#include "zolpa/colorbar/mappings.h"
#include "zolpa/colorbar/module.h"

#endif
