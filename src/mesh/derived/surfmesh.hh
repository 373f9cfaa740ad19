// What the files of the class SurfMesh share.
#pragma once

#include <utility>
#include <vector>

#include <rpc/xdr.h>

#include "math/linear/vec3.hh"
#include "zolpa/mesh/surfmesh.h"

namespace zl::surfmesh
{

// The surface that is being collected, or NULL.
extern SURFMESH *current;

// A new corner of the current surface, in the list of its vertex but in no ring yet.
SURFMESH_CORNER *new_corner(SURFMESH_VERTEX *vertex);

// A corner of a patch on its way to the device.
struct ShownCorner {
    Vec3 point, normal;
};

// Cuts a polygon by all clip planes of a surface. The second vector is room to work in.
void clip(const SURFMESH *surface, std::vector<ShownCorner> &polygon,
          std::vector<ShownCorner> &spare);

void remove_clip_planes(SURFMESH *surface);

// Codes them in an object file.
bool code_clip_planes(XDR *xdrs, SURFMESH *surface);

void copy_clip_planes(const SURFMESH *from, SURFMESH *to);

} // namespace zl::surfmesh
