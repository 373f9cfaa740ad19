// Solids with functions, and the surfaces that cut them.
#pragma once

#include <functional>

#include "triang/geometry.hh"
#include "zolpa/fe.h"

namespace zl::test
{

using Function3d = Owned<FE3D>;
using Formula = std::function<Vec3(const Vec3 &)>;

inline TRIANG3D *mesh_of(void *solid)
{
    return static_cast<TRIANG3D *>(solid);
}

// The cube from -size to size in cells^3 cells, whose tetrahedra have volumes of both signs. The
// function is linear on each, with the first components of formula(point / size).
inline FE3D *make_cube(int cells, const Formula &formula, int components = 1, double size = 1,
                       const char *method = "make")
{
    std::vector<double> planes, values;
    for (int i = 0; i <= cells; i++) planes.push_back(size * (2.0 * i / cells - 1));
    for (double x : planes)
        for (double y : planes)
            for (double z : planes)
                for (int d = 0; d < components; d++)
                    values.push_back(formula(Vec3(x, y, z) / size)[d]);
    const double *at = planes.data();
    FE3D *cube = send(Fe3d, method, at, at, at, cells + 1, cells + 1, cells + 1, nullptr,
                      components, "cube");
    cube->f = fe3d_function;
    cube->size_of_data = values.size() * sizeof(double);
    cube->data = memcpy(g_mem_alloc(cube->size_of_data), values.data(), cube->size_of_data);
    return cube;
}

inline Vec3 position(const Vec3 &p)
{
    return p;
}
inline Vec3 radius(const Vec3 &p)
{
    return {length(p), 0, 0};
}

inline Vec3 point_in(const FE3D *solid, int e, const double *coord)
{
    Vec3 point;
    for (int k = 0; k < 4; k++) point += coord[k] * point_at(solid, solid->vertex[e][k]);
    return point;
}

// The evaluation function of a quadratic one.
inline void square_of_radius(FE3D *solid, int e, const double *coord, double *value)
{
    *value = dot(point_in(solid, e, coord), point_in(solid, e, coord));
}

inline double above_plane(double x, double y, double z, void *plane)
{
    const auto *p = static_cast<const double *>(plane);
    return dot({x, y, z}, p) - p[3];
}

} // namespace zl::test
