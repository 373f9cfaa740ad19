// What the files of the page "trans" share.
#pragma once

#include "math/linear/vec3.hh"
#include "menus/pages/pages.hh"
#include "zolpa/menus/matrix_edit.h"

namespace zl
{

// The editor of the view matrix, or NULL without a menu. It has the matrix that the standard
// graphic device has now, whoever set that.
MATRIX_EDIT *view_editor();

GROUP *new_camera_group();
ITEM *new_camera_switch();

// What takes the events of the graphic window.
GROUP *new_view_sphere();

// The axis has length 1; the angle is in radians.
inline void make_rotation(MATRIX44 matrix, const Vec3 &axis, double angle)
{
    const double values[] = {axis[0], axis[1], axis[2], angle};
    g_build_transform_matrix(G_TRANSFORM_ROTATE, matrix, values);
}

// Changes of the view, made after all that it does so far.
void move_view(GRAPHICDEVICE *device, const Vec3 &way);
void scale_view(GRAPHICDEVICE *device, double factor);
void clear_view_translation(GRAPHICDEVICE *device);

} // namespace zl
