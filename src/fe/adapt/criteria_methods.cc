// The methods that the project "refine" gives to Adapt2d: its marking criteria, their settings,
// which all meshes share, and the displays that show what they mark.
#include <cstdio>
#include <numbers>

#include "devices/common/device_state.hh"
#include "fe/adapt/criteria.hh"
#include "manager/standard.hh"
#include "math/linear/vec3.hh"
#include "projects/project.hh"
#include "triang/picking/pick_loop.hh"
#include "widgets/kept_item.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/triang.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::adapt;
using std::numbers::pi;

namespace
{

struct Length {
    double value;
    int relative;
};

Ball ball = {{0, 0, 0}, 10};
Length ball_length = {0.25, 1}, boundary_length = {0.2, 1};
double curvature_angle = 0.25;

template <class... Arguments>
void *mark_receiver(auto criterion, Space space, const Arguments &...arguments)
{
    ZL_RECEIVER(ADAPT2D);
    return self.done_if(criterion(self, space, arguments...));
}

void *set_length(Length &length, double value, const char *complaint)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!(value > 0)) return self.fail(complaint);
    length.value = value;
    return self.done();
}

void *set_relative(Length &length, int relative)
{
    ZL_RECEIVER(CLASS, on_class);
    length.relative = relative != 0;
    return self.done();
}

// ---- panels

constexpr double narrow = 1.0 / 11;

ITEM *relative_box(Length &length)
{
    return new_item(Checkbox, I_Label, "R", I_Var, &length.relative, I_RSizeX, narrow, I_End);
}

ITEM *length_ruler(const char *name, double &variable, double min, double max)
{
    return new_item(Ruler, I_Name, name, I_Var, &variable, dfDouble, I_RSizeX, 1 - narrow, I_MinMax,
                    min, max, I_Offset, 0.0, I_Scale, 1.0, I_StepSize, 0.025, I_End);
}

ITEM *ball_panel()
{
    ITEM *length = length_ruler("ref ball length", ball_length.value, 0, 100);
    ITEM *radius = length_ruler("ref ball radius", ball.radius, 1e-5, 1000);
    if (!length || !radius) return nullptr;
    for (ITEM *ruler : {length, radius}) send(ruler, "set-fill-mode", mfNorthEast);
    ITEM *pick = new_item(Button, I_Label, "M", I_Method, "set-ref-midpoint", I_Instance, Button,
                          I_RSizeX, narrow, I_End);
    return new_item(Group, I_RSizeX, 1.0, I_SizeY, 2.0, I_Name, "ref ball", I_FillMode, mfSouthEast,
                    I_Item, relative_box(ball_length), I_Item, length, I_Item, pick, I_Item, radius,
                    I_End);
}

ITEM *boundary_panel()
{
    return new_item(Group, I_RSizeX, 1.0, I_SizeY, 1.0, I_Name, "ref bnd", I_FillMode, mfSouthEast,
                    I_Item, relative_box(boundary_length), I_Item,
                    length_ruler("ref bnd length", boundary_length.value, 0, 100), I_End);
}

void print_angles(AngleRange angles)
{
    printf("min/max angle: %f/%f\n", angles.min, angles.max);
}

// It starts just below the sharpest bend, so that something is marked.
ITEM *curvature_panel(AngleRange angles)
{
    curvature_angle = angles.max - 0.01;
    print_angles(angles);
    return new_item(Ruler, I_Name, "ref curv", I_Var, &curvature_angle, dfDouble, I_MinMax, 0.0,
                    pi / 2, I_RSizeX, 1.0, I_Offset, 0.0, I_StepSize, 0.025, I_Scale, pi / 2,
                    I_End);
}

// ---- displays

using Marking = void *(*)();

// From now on everybody who has triangles marked gets this criterion.
bool mark_and_draw(ADAPT2D *mesh, Marking marking, ITEM *panel)
{
    if (!panel) return false;
    const METHOD *present = send(Adapt2d, "find-method", "set-rfc-field-send");
    if (!present || present->function != reinterpret_cast<ZL_CODE>(marking)) {
        send(Adapt2d, "delete-method", "set-rfc-field-send");
        send(Adapt2d, "add-method", "set-rfc-field-send", marking);
    }
    if (standard_manager && standard_manager->drawing &&
        send(standard_manager, "new-handle", panel, 1))
        send(standard_manager, "add-inter", panel);
    return send(mesh, "set-rfc-field-send") &&
           (!mesh->number_of_elements || send(mesh, "refine-display"));
}

void *display_ball(Marking marking)
{
    ZL_RECEIVER(ADAPT2D);
    if (!mark_and_draw(self, marking, send(Adapt2d, "get-ref-ball-interface")))
        return self.done(nullptr);
    const double place[] = {ball.centre[0], ball.centre[1], ball.centre[2], ball.radius};
    if (TRIANG2D *shape = get_icosaeder(place)) send(shape, "display");
    return self.done();
}

void *display_boundary(Marking marking)
{
    ZL_RECEIVER(ADAPT2D);
    return self.done_if(mark_and_draw(self, marking, send(Adapt2d, "get-ref-bnd-interface")));
}

void *display_curvature(Marking marking, Space space)
{
    ZL_RECEIVER(ADAPT2D);
    const std::optional<AngleRange> angles = bending_angles(self, space);
    if (!angles) return self.done(nullptr);
    ITEM *panel = send(Adapt2d, "get-ref-curv-interface", angles->min, angles->max);
    static AngleRange told = *angles;
    if (std::abs(told.min - angles->min) > 1e-10 || std::abs(told.max - angles->max) > 1e-10)
        print_angles(told = *angles);
    return self.done_if(mark_and_draw(self, marking, panel));
}

} // namespace

// ---- the ball

/// Marks the triangles with a corner in the ball, unless their longest edge is shorter than
/// `length`, which may be relative to the size of the mesh. Like all criteria it forgets the
/// history of the mesh.
extern "C" void *adapt2d_set_ref_ball(double length, int relative)
{
    return mark_receiver(mark_in_ball, euclidean, ball, length, relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-ball", adapt2d_set_ref_ball, changes);

/// "set-ref-ball" with the settings of the panel.
extern "C" void *adapt2d_set_ref_ball_send()
{
    return mark_receiver(mark_in_ball, euclidean, ball, ball_length.value, ball_length.relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-ball-send", adapt2d_set_ref_ball_send, changes);

/// Makes "set-ref-ball-send" the criterion of all meshes, and displays what it marks, and the ball.
extern "C" void *adapt2d_ref_ball_disp()
{
    return display_ball(method_entry<adapt2d_set_ref_ball_send>);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "ref-ball-disp", adapt2d_ref_ball_disp, changes);

/// "set-ref-ball", measured on the 3-sphere.
extern "C" void *adapt2d_set_ref_s3ball(double length, int relative)
{
    return mark_receiver(mark_in_ball, spherical, ball, length, relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-s3ball", adapt2d_set_ref_s3ball, changes);

/// "set-ref-s3ball" with the settings of the panel.
extern "C" void *adapt2d_set_ref_s3ball_send()
{
    return mark_receiver(mark_in_ball, spherical, ball, ball_length.value, ball_length.relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-s3ball-send", adapt2d_set_ref_s3ball_send, changes);

/// Makes "set-ref-s3ball-send" the criterion of all meshes, and displays what it marks, and the
/// ball.
extern "C" void *adapt2d_ref_s3ball_disp()
{
    return display_ball(method_entry<adapt2d_set_ref_s3ball_send>);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "ref-s3ball-disp", adapt2d_ref_s3ball_disp, changes);

/// To the class: sets the length of the panel.
extern "C" void *adapt2d_set_ref_ball_length(double length)
{
    return set_length(ball_length, length, "adapt2d_set_ref_ball_length: length <= 0");
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-ball-length", adapt2d_set_ref_ball_length, 0);

/// To the class: whether that length is relative to the size of the mesh.
extern "C" void *adapt2d_set_ref_ball_relative(int relative)
{
    return set_relative(ball_length, relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-ball-relative", adapt2d_set_ref_ball_relative, 0);

/// To the class: returns the panel, which belongs to the class.
extern "C" void *adapt2d_get_ref_ball_interface()
{
    static ITEM *panel;
    return kept_item(panel, "adapt2d_get_ref_ball_interface: can't create interface", ball_panel,
                     on_class);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "get-ref-ball-interface", adapt2d_get_ref_ball_interface, 0);

// ---- the boundary

/// Marks the triangles with a boundary edge longer than `length`, which may be relative to the size
/// of the mesh.
extern "C" void *adapt2d_set_ref_bnd(double length, int relative)
{
    return mark_receiver(mark_at_boundary, euclidean, length, relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-bnd", adapt2d_set_ref_bnd, changes);

/// "set-ref-bnd" with the settings of the panel.
extern "C" void *adapt2d_set_ref_bnd_send()
{
    return mark_receiver(mark_at_boundary, euclidean, boundary_length.value,
                         boundary_length.relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-bnd-send", adapt2d_set_ref_bnd_send, changes);

/// Makes "set-ref-bnd-send" the criterion of all meshes, and displays what it marks.
extern "C" void *adapt2d_ref_bnd_disp()
{
    return display_boundary(method_entry<adapt2d_set_ref_bnd_send>);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "ref-bnd-disp", adapt2d_ref_bnd_disp, changes);

/// "set-ref-bnd", measured on the 3-sphere.
extern "C" void *adapt2d_set_ref_s3bnd(double length, int relative)
{
    return mark_receiver(mark_at_boundary, spherical, length, relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-s3bnd", adapt2d_set_ref_s3bnd, changes);

/// "set-ref-s3bnd" with the settings of the panel.
extern "C" void *adapt2d_set_ref_s3bnd_send()
{
    return mark_receiver(mark_at_boundary, spherical, boundary_length.value,
                         boundary_length.relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-s3bnd-send", adapt2d_set_ref_s3bnd_send, changes);

/// Makes "set-ref-s3bnd-send" the criterion of all meshes, and displays what it marks.
extern "C" void *adapt2d_ref_s3bnd_disp()
{
    return display_boundary(method_entry<adapt2d_set_ref_s3bnd_send>);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "ref-s3bnd-disp", adapt2d_ref_s3bnd_disp, changes);

/// To the class: sets the length of the panel.
extern "C" void *adapt2d_set_ref_bnd_length(double length)
{
    return set_length(boundary_length, length, "adapt2d_set_ref_bnd_length: length <= 0");
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-bnd-length", adapt2d_set_ref_bnd_length, 0);

/// To the class: whether that length is relative to the size of the mesh.
extern "C" void *adapt2d_set_ref_bnd_relative(int relative)
{
    return set_relative(boundary_length, relative);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-bnd-relative", adapt2d_set_ref_bnd_relative, 0);

/// To the class: returns the panel, which belongs to the class.
extern "C" void *adapt2d_get_ref_bnd_interface()
{
    static ITEM *panel;
    return kept_item(panel, "adapt2d_get_ref_bnd_interface: can't create interface", boundary_panel,
                     on_class);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "get-ref-bnd-interface", adapt2d_get_ref_bnd_interface, 0);

// ---- curvature

/// Marks the triangles at whose edges the normal turns by more than `angle`, in radians.
extern "C" void *adapt2d_set_ref_curv(double angle)
{
    return mark_receiver(mark_by_curvature, euclidean, angle);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-curv", adapt2d_set_ref_curv, changes);

/// "set-ref-curv" with the settings of the panel.
extern "C" void *adapt2d_set_ref_curv_send()
{
    return mark_receiver(mark_by_curvature, euclidean, curvature_angle);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-curv-send", adapt2d_set_ref_curv_send, changes);

/// Makes "set-ref-curv-send" the criterion of all meshes, and displays what it marks.
extern "C" void *adapt2d_ref_curv_disp()
{
    return display_curvature(method_entry<adapt2d_set_ref_curv_send>, euclidean);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "ref-curv-disp", adapt2d_ref_curv_disp, changes);

/// "set-ref-curv", measured on the 3-sphere.
extern "C" void *adapt2d_set_ref_s3curv(double angle)
{
    return mark_receiver(mark_by_curvature, spherical, angle);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-s3curv", adapt2d_set_ref_s3curv, changes);

/// "set-ref-s3curv" with the settings of the panel.
extern "C" void *adapt2d_set_ref_s3curv_send()
{
    return mark_receiver(mark_by_curvature, spherical, curvature_angle);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-s3curv-send", adapt2d_set_ref_s3curv_send, changes);

/// Makes "set-ref-s3curv-send" the criterion of all meshes, and displays what it marks.
extern "C" void *adapt2d_ref_s3curv_disp()
{
    return display_curvature(method_entry<adapt2d_set_ref_s3curv_send>, spherical);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "ref-s3curv-disp", adapt2d_ref_s3curv_disp, changes);

/// To the class: sets the angle of the panel.
extern "C" void *adapt2d_set_ref_curv_value(double angle)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!(angle > 0 && angle <= pi))
        return self.fail("adapt2d_set_ref_curv_value: value must be in (0, pi]");
    curvature_angle = angle;
    return self.done();
}
ZL_PROJECT_METHOD("refine", Adapt2d, "set-ref-curv-value", adapt2d_set_ref_curv_value, 0);

/// To the class: returns the ruler, which belongs to the class. The first call sets it.
extern "C" void *adapt2d_get_ref_curv_interface(double min_angle, double max_angle)
{
    static ITEM *panel;
    return kept_item(
        panel, "adapt2d_get_ref_curv_interface: can't create interface",
        [=] {
            return curvature_panel({min_angle, max_angle});
        },
        on_class);
}
ZL_PROJECT_METHOD("refine", Adapt2d, "get-ref-curv-interface", adapt2d_get_ref_curv_interface, 0);

// ---- the place of the ball

/// To the class: lets the user pick the centre of the ball among the points of the current object.
extern "C" void *button_set_ref_midpoint()
{
    ZL_RECEIVER(CLASS, on_class);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("button_set_ref_midpoint: can't get mgr");
    CONTROLDEVICE *control = control_device();
    if (!control) return self.fail("button_set_ref_midpoint: can't get cdev");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("button_set_ref_midpoint: can't get grdev");
    while (control->menu_button()) control->wait(0.01);
    control->clear_event_queue();

    send(manager, "push-message", "left button : select midpoint", "other button: abort", "");
    double x, y, distance = 0.1;
    int key = 0;
    while (!key && send(device, "get-pick-pos", &x, &y, &key)) {
    }
    send(manager, "pop-message");
    for (int refusal : {0, +G_PICK_RIGHT, +G_PICK_MIDDLE, +G_PICK_RIGHT_UP, +G_PICK_MIDDLE_UP})
        if (key == refusal) return self.done();

    VEC3 world;
    INSTANCE *found = nullptr, *object = send(manager, "get-current-object");
    if (object && send(object, "find-method", "find-pick"))
        send(object, "find-pick", world, x, y, &found, &distance);
    if (found) triang::last_picked_point.copy_to(ball.centre);
    return self.done();
}
ZL_PROJECT_METHOD("refine", Button, "set-ref-midpoint", button_set_ref_midpoint, 0);
