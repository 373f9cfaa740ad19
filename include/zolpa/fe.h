/* Finite-element functions and adaptive meshes. */
#ifndef ZOLPA_FE_H
#define ZOLPA_FE_H

#include "zolpa/fe/adapt.h"
#include "zolpa/fe/clip.h"
#include "zolpa/fe/functions.h"
#include "zolpa/fe/functions/gradients.h"

#endif
