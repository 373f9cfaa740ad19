/* What a client program includes, from C or C++. */
#ifndef ZOLPA_H
#define ZOLPA_H

#include "zolpa/colorbar.h"
#include "zolpa/devices.h"
#include "zolpa/fe.h"
#include "zolpa/flow.h"
#include "zolpa/geom2d.h"
#include "zolpa/kernel.h"
#include "zolpa/manager.h"
#include "zolpa/math.h"
#include "zolpa/menus.h"
#include "zolpa/mesh.h"
#include "zolpa/mesh3d.h"
#include "zolpa/meshdisp.h"
#include "zolpa/projects.h"
#include "zolpa/scene.h"
#include "zolpa/surfaces.h"
#include "zolpa/triang.h"
#include "zolpa/widgets.h"

/* Written panels use these, like many clients. */
#ifndef TRUE
#    define TRUE  (1)
#    define FALSE (0)
#endif

#endif
