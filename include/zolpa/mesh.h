/* Meshes that stay in the client's memory and are described by call-backs. Begin with
 * mesh/genmesh.h and examples/own_mesh.c. */
#ifndef ZOLPA_MESH_H
#define ZOLPA_MESH_H

#include "zolpa/mesh/adaptors.h"
#include "zolpa/mesh/dat.h"
#include "zolpa/mesh/element.h"
#include "zolpa/mesh/function.h"
#include "zolpa/mesh/gendata.h"
#include "zolpa/mesh/genmesh.h"
#include "zolpa/mesh/lens.h"
#include "zolpa/mesh/projections.h"
#include "zolpa/mesh/search.h"
#include "zolpa/mesh/selector.h"
#include "zolpa/mesh/surfmesh.h"
#include "zolpa/mesh/traverse.h"

#endif
