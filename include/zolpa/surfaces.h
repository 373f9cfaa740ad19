/* Surfaces and curves from task files: from formulas, from Weierstrass data, and from corners. */
#ifndef ZOLPA_SURFACES_H
#define ZOLPA_SURFACES_H

#include "zolpa/surfaces/build.h"
#include "zolpa/surfaces/dedevez.h"
#include "zolpa/surfaces/explicit.h"
#include "zolpa/surfaces/time_curve.h"

#endif
