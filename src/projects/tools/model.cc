// The project "model": nine rulers that move, turn and scale the points of the current object. Each
// applies only what has changed since its last step, so the steps add up in the user's order.
#include <cmath>
#include <set>

#include "manager/standard.hh"
#include "projects/project.hh"
#include "scene/time/edits.hh"
#include "zolpa/math.h"
#include "zolpa/scene.h"
#include "zolpa/widgets/bars.h"

using namespace zl;

namespace
{

enum Kind { scaling, rotation, translation };

struct Control {
    const char *name;
    Kind kind;
    int axis;
    double value = kind == scaling;
    double applied = value;
};

Control controls[] = {
    {"scale z", scaling, 2},     {"scale y", scaling, 1},     {"scale x", scaling, 0},
    {"rot z", rotation, 2},      {"rot y", rotation, 1},      {"rot x", rotation, 0},
    {"trans z", translation, 2}, {"trans y", translation, 1}, {"trans x", translation, 0}};
RULER_DESCR rows[std::size(controls) + 1];

void take_step(Control &control, MATRIX44 matrix)
{
    g_matrix44_set_identity(matrix);
    const int axis = control.axis, from = (axis + 1) % 3, to = (axis + 2) % 3;
    const double change = control.value - control.applied;
    switch (control.kind) {
    case scaling:
        if (std::abs(control.value) < 0.0001) return; // it could never be undone
        matrix[axis][axis] = control.value / control.applied;
        break;
    case rotation:
        matrix[from][from] = matrix[to][to] = cos(change / 180 * M_PI);
        matrix[to][from] = sin(change / 180 * M_PI);
        matrix[from][to] = -matrix[to][from];
        break;
    case translation:
        matrix[axis][3] = change;
    }
    control.applied = control.value;
}

void pass_on(const void *object, MATRIX44 matrix)
{
    if (object) send(object, "model", matrix);
}

} // namespace

extern "C" void *ruler_model()
{
    ZL_RECEIVER(BAR1D);
    for (Control &control : controls) {
        if (g_vhdl_get_value_pointer(self->vhdl) != &control.value) continue;
        MATRIX44 matrix;
        take_step(control, matrix);
        if (standard_manager) pass_on(standard_manager->current, matrix);
    }
    return self.done();
}
ZL_PROJECT_METHOD("model", Ruler, "model", ruler_model, 0);

/// Applies a matrix to the points of the objects of this scene and of the next ones: to all steps
/// of a time series, and once to what several scenes show. Components of a function are numbers,
/// and do not turn with the points.
extern "C" void *scene_model(MATRIX44 matrix)
{
    ZL_RECEIVER(SCENE);
    std::set<const INSTANCE *> moved;
    for (SCENE *scene : chain_of(self)) {
        INSTANCE *origin = time::whole_series(time::origin_of(scene));
        if (!moved.insert(origin).second) continue;
        pass_on(origin, matrix);
        time::renew_states(origin);
    }
    return self.done();
}
ZL_PROJECT_METHOD("model", Scene, "model", scene_model, changes);

/// Applies a matrix to the points of every object of the series.
extern "C" void *timestep_model(MATRIX44 matrix)
{
    ZL_RECEIVER(TIMESTEP);
    for (INSTANCE *object = nullptr; (object = send(self, "get-next-obj", object));)
        pass_on(object, matrix);
    return self.done();
}
ZL_PROJECT_METHOD("model", TimeStep, "model", timestep_model, changes);

extern "C" void *project_model_init(int)
{
    ZL_RECEIVER(PROJECT);
    for (size_t i = 0; i < std::size(controls); i++) {
        ITEM *ruler = send(self, "get-item-for-descr", &rows[i]);
        if (!ruler || controls[i].kind != rotation) continue;
        send(ruler, "set-scale", 360.0); // first, or the ruler moves on to where it shows its value
        send(ruler, "set-offset", -180.0);
    }
    return self.done();
}

ZL_PROJECT("model", project_model_setup, offered)
{
    RULER_DESCR *row = rows;
    for (Control &control : controls)
        *row++ = {&control.value, control.name, {0, 0}, "model", dfDouble, -1};
    project.rulers(rows);
    project.method(TimeScene, "model", method_entry<scene_model>);
    project.on_init("model-init", project_model_init);
    project.version(3, 1);
}
