// How the user chooses a point of any mesh: with the mouse on a plane, or by typing it.
#pragma once

#include <optional>

#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"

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

// The foremost of some triangles on the line of sight through a position in the graphic window.
class ForemostHit
{
public:
    ForemostHit(double x, double y);
    explicit operator bool() const { return device; } // false when there is no such line

    // Whether the line meets this triangle before all that were tried so far.
    bool improves(const Vec3 &a, const Vec3 &b, const Vec3 &c);

    // Of the best so far: the barycentric coordinates, and the point under the model matrix.
    Vec3 weights;
    void get_point(VEC3 world) const;

private:
    GRAPHICDEVICE *device;
    Vec3 start, direction, point;
    double nearest = 1e37;
};

} // namespace zl
