// The boundary of a solid, as faces of its tetrahedra.
#pragma once

#include "triang/topology/links.hh"

namespace zl::triang
{

// Face k of tetrahedron e lies at the boundary. Answers the boundary face on the other side of its
// edge opposite corner j, or a link without a side when the tetrahedra around the edge lead
// nowhere.
Link boundary_face_beyond(const TRIANG3D *mesh, int e, int k, int j);

} // namespace zl::triang
