// Tools that wait for the mouse in the graphic window, until the right button ends them:
//
//     PickLoop picks(mesh, "left  : pick", "", "right : exit");
//     while (picks.next())
//         if (picks.key == G_PICK_LEFT) ...
#pragma once

#include <functional>

#include "kernel/objects/held.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/triang/triang.h"

namespace zl::triang
{

class PickLoop
{
public:
    // The message line shows the three texts, and the object stays alive, as long as the loop.
    PickLoop(void *object, const char *left, const char *middle, const char *right);
    ~PickLoop();
    PickLoop(const PickLoop &) = delete;
    PickLoop &operator=(const PickLoop &) = delete;

    // Waits for a key or button. False for the right button, and when the device cannot pick.
    bool next();
    // The same for a tool that has another use for the right button.
    bool wait();

    // The triangle under the pointer, or -1, and the barycentric coordinates there. Of a solid it
    // is the tetrahedron in the clip plane, with four coordinates.
    int picked_triangle(double *coords) const;

    // A new picture: of whatever the function draws, or of the object with marks on it. What the
    // manager adds to its pictures, such as colour bars, is there, too.
    void show(const std::function<void()> &draw) const;
    void redraw(const std::function<void()> &draw_marks = nullptr) const;

    GRAPHICDEVICE *const device;
    double x = 0, y = 0;
    int key = 0;

private:
    void *object;
    Held held;
};

// The point that appears nearest to (x, y) on the standard device, or -1 when none is nearer than
// the square root of *min_dist. Otherwise *min_dist becomes the square of its distance, and `world`
// the point under the model matrix.
int nearest_on_screen(const TRIANG2D *mesh, double x, double y, double *min_dist, VEC3 world);

// The point that this, "find-pick" or its kin have found last, in the coordinates of its own mesh.
// Scenes may have moved it on the way to the window.
inline Vec3 last_picked_point;

} // namespace zl::triang
