// How the controls of a Matrix_Edit change its matrix. Each one is compared with what the matrix
// has got of it so far, and only the difference is multiplied in.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/math/matrices.h"
#include "zolpa/menus/matrix_edit.h"

using namespace zl;

namespace
{

enum class Side { viewer, object }; // whose axes a step is meant in

// A step that would leave no numbers in the matrix is left out.
void apply(MATRIX_EDIT *editor, int kind, const double *arguments, Side side = Side::viewer)
{
    MATRIX44 step, product;
    g_build_transform_matrix(kind, step, arguments);
    if (side == Side::viewer)
        g_matrix44_mult(product, step, *editor->matrix);
    else
        g_matrix44_mult(product, *editor->matrix, step);
    auto is_number = [](const VEC4 &row) {
        return std::ranges::all_of(row, [](double entry) { return std::isfinite(entry); });
    };
    if (std::ranges::all_of(product, is_number)) g_matrix44_assign(product, *editor->matrix);
}

void turn(MATRIX_EDIT *editor, Vec3 axis, double radians)
{
    const VEC4 arguments = {axis[0], axis[1], axis[2], radians};
    apply(editor, G_TRANSFORM_ROTATE, arguments);
}

// How far a control has moved, which counts as applied from now on.
double take_change(double current, double &applied)
{
    return current - std::exchange(applied, current);
}

void translate(MATRIX_EDIT *editor)
{
    Vec3 way;
    for (int i = 0; i < 3; i++)
        way[i] = take_change(editor->current.translation[i], editor->applied.translation[i]);
    if (way != Vec3()) apply(editor, G_TRANSFORM_TRANSLATE, way);
}

void scale(MATRIX_EDIT *editor)
{
    const double factor = std::pow(4, take_change(editor->current.scale, editor->applied.scale));
    if (factor != 1 && factor > 0) apply(editor, G_TRANSFORM_SCALE, Vec3(factor, factor, factor));
    Vec3 factors;
    for (int i = 0; i < 3; i++) {
        const double stretch = editor->current.stretch[i];
        factors[i] = stretch > 0 ? stretch / std::exchange(editor->applied.stretch[i], stretch) : 1;
    }
    if (factors != Vec3(1, 1, 1)) apply(editor, G_TRANSFORM_SCALE, factors, Side::object);
}

bool follow_angle(MATRIX_EDIT *editor, double current, double &applied, Vec3 axis)
{
    const double degrees = take_change(current, applied);
    if (degrees != 0) turn(editor, axis, degrees / 180 * std::numbers::pi);
    return degrees != 0;
}

bool rotate(MATRIX_EDIT *editor)
{
    bool moved = false;
    for (int i = 0; i < 3; i++)
        moved |= follow_angle(editor, editor->current.rotation[i], editor->applied.rotation[i],
                              Vec3(i == 0, i == 1, i == 2));
    return moved;
}

// The stereographic projection: the disc covers the half of the sphere that faces the viewer.
Vec3 on_sphere(const VEC2 point)
{
    const double d = point[0] * point[0] + point[1] * point[1] + 1;
    return Vec3(2 * point[0], 2 * point[1], 2 - d) / d;
}

// A press only takes hold of the sphere. Opposite points have no axis between them.
bool follow_sphere(MATRIX_EDIT *editor, bool is_press)
{
    const double *current = editor->current.sphere;
    double *applied = editor->applied.sphere;
    if (std::equal(current, current + 2, applied)) return false;
    const Vec3 from = on_sphere(applied), to = on_sphere(current), axis = cross(from, to);
    std::copy_n(current, 2, applied);
    to.copy_to(editor->applied.sphere_point);
    if (is_press || length(axis) < 1e-14) return true;
    const Vec3 center = editor->sphere ? Vec3(editor->sphere->center) : Vec3();
    apply(editor, G_TRANSFORM_TRANSLATE, -center);
    turn(editor, axis / length(axis), std::atan2(length(axis), dot(from, to)));
    apply(editor, G_TRANSFORM_TRANSLATE, center);
    return true;
}

// After a turn by other means, these controls begin anew. Answers whether a scale is among them.
bool restart_controls(MATRIX_EDIT *editor, bool sphere_too)
{
    const MATRIX_EDIT_VALUES &now = editor->current;
    const bool scales = editor->mode & MATRIX_EDIT_SCALE_DISTANCE &&
                        (now.scale != 1 || Vec3(now.stretch) != Vec3(1, 1, 1));
    for (MATRIX_EDIT_VALUES *values : {&editor->current, &editor->applied}) {
        std::fill_n(values->plane, 2, 0.0);
        if (sphere_too) std::fill_n(values->sphere, 2, 0.0);
        if (!scales) continue;
        values->scale = 1;
        std::fill_n(values->stretch, 3, 1.0);
    }
    return scales;
}

void follow_controls(MATRIX_EDIT *editor, bool is_press)
{
    translate(editor);
    scale(editor);
    bool scales_restarted = rotate(editor) && restart_controls(editor, true);
    scales_restarted |= follow_sphere(editor, is_press) && restart_controls(editor, false);
    follow_angle(editor, editor->current.plane[0], editor->applied.plane[0], {0, -1, 0});
    follow_angle(editor, editor->current.plane[1], editor->applied.plane[1], {1, 0, 0});
    if (!scales_restarted) return;
    if (editor->scale_ruler) send(editor->scale_ruler, "update");
    if (editor->non_uniform_layer) send(editor->non_uniform_layer, "update");
}

} // namespace

/// Multiplies into the matrix what the controls have moved, and performs the editor's action. With
/// `is_press`, the sphere is only taken hold of at its new point.
extern "C" void *matrix_edit_compute_matrix(int is_press)
{
    ZL_RECEIVER(MATRIX_EDIT);
    Held held(self);
    if (self->matrix) follow_controls(self, is_press);
    send_stored(self, self->action, nullptr);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "compute-matrix", matrix_edit_compute_matrix, 0);

// The action of the editor's sphere, which passes on whether it was pressed or dragged.
extern "C" void *sphere_comp_mat_action(const CTL_EVENT *, int is_press)
{
    ZL_RECEIVER(SPHERE);
    const void *receiver = self->target ? self->target : static_cast<const void *>(self);
    if (names_method(self->method)) send_stored(receiver, self->method, is_press);
    return self.done();
}
ZL_METHOD(Sphere, "comp-mat-action", sphere_comp_mat_action, 0);
