// What the tests of the volume display share.
#pragma once

#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "mesh/reference_mesh.hh"
#include "zolpa/devices.h"
#include "zolpa/math.h"

// The mesh delivers its elements in any order, which does not matter for white splats.
extern "C" inline void *genmesh3d_set_sort_matrix(MATRIX44)
{
    zl::Self<GENMESH> self(zl::on_instance);
    return self.done_if(self->access_mode == MESH_ACCESS_SORTED);
}
ZL_METHOD(GenMesh3d, "set-sort-matrix", genmesh3d_set_sort_matrix, 0);

namespace zl::test
{

// The cube from -0.5 to 0.5, turned about an axis.
struct TurnedCube {
    MATRIX44 turn;

    TurnedCube(Vec3 axis, double angle)
    {
        axis = unit(axis);
        const VEC4 rotation = {axis[0], axis[1], axis[2], angle};
        g_build_transform_matrix(G_TRANSFORM_ROTATE, turn, rotation);
    }

    // The optical depth along the viewing line through a point of the screen.
    double depth_at(double x, double y) const
    {
        double enters = -2, leaves = 2;
        for (int k = 0; k < 3; k++) {
            const double start = turn[0][k] * x + turn[1][k] * y;
            const double a = (-0.5 - start) / turn[2][k], b = (0.5 - start) / turn[2][k];
            enters = std::max(enters, std::min(a, b));
            leaves = std::min(leaves, std::max(a, b));
        }
        return std::max(leaves - enters, 0.0) * 2 / std::sqrt(3);
    }
};

} // namespace zl::test
