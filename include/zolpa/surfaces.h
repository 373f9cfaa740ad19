/* Surfaces that are computed over a parameter domain: from formulas, and from Weierstrass data. */
#ifndef ZOLPA_SURFACES_H
#define ZOLPA_SURFACES_H

#include "zolpa/surfaces/dedevez.h"
#include "zolpa/surfaces/explicit.h"

#endif
