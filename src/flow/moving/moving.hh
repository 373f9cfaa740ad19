// What the files of the movers share.
#pragma once

#include <utility>

#include "math/linear/vec3.hh"
#include "zolpa/fe/functions.h"
#include "zolpa/flow/moving.h"

namespace zl::flow
{

// Gives the user's parameters their first values.
constexpr void set_defaults(MOVING_INFO &info)
{
    info.number_of_steps = 5;
    info.start_time = 0;
    info.end_time = 2.5;
    info.streak_time = 0.5;
    info.runge_delta = 0.05;
    info.refine_percent = info.texture_width = 0.1;
}

// The mesh in which the points are now, as a TRIANG2D or TRIANG3D.
template <class Mesh> const Mesh *present_mesh(const MOVING_INFO *info)
{
    return reinterpret_cast<const Mesh *>(info->post_objects[info->step_index]);
}

// ---- points

// Makes room for so many points, and counts them. False, after a report, without memory.
bool set_point_count(MOVING_INFO *info, int count);

// The coordinates of entry i of an object, not located yet.
template <class Object> MOVING_POINT moving_point(const Object *object, long i)
{
    return {object->x + i, object->y + i, object->z + i, -1, 0, {}};
}

inline Vec3 position_of(const MOVING_POINT &point)
{
    return {*point.x, *point.y, *point.z};
}

// The point of an element that has these barycentric coordinates.
template <class Mesh> Vec3 point_in(const Mesh *mesh, int element, const double *weight)
{
    Vec3 sum;
    for (int corner : mesh->vertex[element])
        sum += *weight++ * Vec3(mesh->x[corner], mesh->y[corner], mesh->z ? mesh->z[corner] : 0);
    return sum;
}

// Where the straight way between two barycentric coordinates first leaves their element.
struct Exit {
    double fraction = 1; // of the way
    int side = -1;       // none when the way ends inside
};
template <int corners> Exit exit_between(const double *from, const double *to)
{
    Exit exit;
    for (int k = 0; k < corners; k++) {
        if (!(to[k] < 0)) continue;
        const double fraction = from[k] > 0 ? from[k] / (from[k] - to[k]) : 0;
        if (fraction < exit.fraction) exit = {fraction, k};
    }
    return exit;
}

// Carries all points over one interval. False when one of them cannot be located or followed, and
// when the time does not advance.
bool moving(MOVING_INFO *info);

} // namespace zl::flow
