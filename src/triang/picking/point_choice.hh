// How the user chooses a point of any mesh: with the mouse on a plane, or by typing it.
#pragma once

#include <optional>

#include "math/linear/vec3.hh"

namespace zl
{

struct PointChoice {
    int key = 0;         // a mouse button, or 'p'; the right button when the device cannot pick
    double x = 0, y = 0; // of the pointer
    int answer = 0;      // after 'p': that of the dialog,
    Vec3 typed;          // and the point in it
};

// Waits for a button in the graphic window, or for the key p, which opens the dialog.
PointChoice wait_for_point();

// The point of the plane (n_x, n_y, n_z, d) that the standard device shows at (x, y). There is none
// when the plane is seen edge-on.
std::optional<Vec3> point_on_plane(double x, double y, const VEC4 plane);

} // namespace zl
