/* Triangulations: points, polygonal lines, triangle and tetrahedral meshes. */
#ifndef ZOLPA_TRIANG_H
#define ZOLPA_TRIANG_H

#include "zolpa/triang/algorithms.h"
#include "zolpa/triang/markers.h"
#include "zolpa/triang/triang.h"
#include "zolpa/triang/triang_queries.h"

#endif
