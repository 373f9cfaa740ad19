// The value functions of the clip displays: negative on the side that is kept.
#pragma once

#include "mesh3d/sections.hh"
#include "zolpa/mesh3d/clip.h"

namespace zl::display
{

// The data are a normal of any length and a distance, as in g_mplane_parm.
inline double plane(double *point, void *data)
{
    const double *parm = static_cast<const double *>(data);
    return height_above_plane(point, parm, parm[3]);
}

// The data are those of mball_parm.
inline double ball(double *point, void *data)
{
    const double *parm = static_cast<const double *>(data);
    const Vec3 offset = Vec3(point) - parm;
    return (parm[3] >= 0 ? dot(offset, offset) : -dot(offset, offset)) - parm[3];
}

} // namespace zl::display
