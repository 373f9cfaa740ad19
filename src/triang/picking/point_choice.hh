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

// Where points appear, with the matrices that the device has when this is made.
class WindowPlaces
{
public:
    explicit WindowPlaces(GRAPHICDEVICE *device)
    {
        device->transform(G_MODE_GET, G_MATRIX_COMBINED, matrix);
    }

    // The position in the window and the depth. Points behind the eye appear nowhere.
    std::optional<Vec3> of(const Vec3 &point) const
    {
        const double distance = dot(matrix[3], point) + matrix[3][3];
        if (!(distance > 0)) return std::nullopt;
        Vec3 place;
        for (int i = 0; i < 3; i++) place[i] = (dot(matrix[i], point) + matrix[i][3]) / distance;
        return place;
    }

    // The direction that leads straight to the user, up to its length.
    Vec3 towards_user() const { return matrix[2]; }

private:
    MATRIX44 matrix = {};
};

// The point of the plane (n_x, n_y, n_z, d) that the standard device shows at (x, y). There is none
// when the plane is seen edge-on, or lies behind the eye there.
std::optional<Vec3> point_on_plane(double x, double y, const VEC4 plane);

// The same for the plane through the origin that faces the user.
std::optional<Vec3> point_facing_user(double x, double y);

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
