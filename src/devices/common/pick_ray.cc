// From a position in the picture to what lies under it.
#include <algorithm>

#include "kernel/system/error.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/math.h"

using namespace zl;

int g_grdev_transform_pickpos(GRAPHICDEVICE *dev, double x, double y, VEC3 point, VEC3 direction)
{
    point[0] = x;
    point[1] = y;
    point[2] = 1;
    MATRIX44 combined = {}, inverse; // a device without a window tells no matrix
    dev->transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
    if (!g_matrix44_invert_gauss(combined, inverse))
        return error("g_grdev_transform_pickpos: Can't invert PVM Matrix; Aborted.");
    Vec3 far(x, y, -1);
    g_matrix44_mult_vec3(inverse, point);
    g_matrix44_mult_vec3(inverse, far);
    std::copy_n((far - Vec3(point)).v, 3, direction);
    return 1;
}

int g_get_line_plane_intersection(const VEC3 line_point, const VEC3 line_direction, const VEC3 p0,
                                  const VEC3 p1, const VEC3 p2, VEC3 result)
{
    // line_point - p0 = s * (p1 - p0) + t * (p2 - p0) - u * line_direction
    MATRIX44 columns, inverse;
    g_matrix44_set_identity(columns);
    for (int i = 0; i < 3; i++) {
        columns[i][0] = p1[i] - p0[i];
        columns[i][1] = p2[i] - p0[i];
        columns[i][2] = -line_direction[i];
        result[i] = line_point[i] - p0[i];
    }
    if (!g_matrix44_invert_gauss(columns, inverse)) return 0;
    g_matrix44_mult_vec3(inverse, result);
    return 1;
}
