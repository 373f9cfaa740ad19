/* What the displays of 3d call-back meshes share with clients. */
#ifndef ZOLPA_MESH3D_H
#define ZOLPA_MESH3D_H

#include "zolpa/mesh3d/clip.h"
#include "zolpa/mesh3d/footprint.h"

#endif
