// The project "curve": space curves over time, from three formulas.
#include "zolpa/surfaces/time_curve.h"

#include <rpc/xdr.h>

#include "kernel/objects/exported.hh"
#include "kernel/objects/info.hh"
#include "projects/new_object.hh"
#include "scene/animation/rulers.hh"
#include "surfaces/explicit/explicit.hh"

using namespace zl;
using namespace zl::animation;

CLASS *Time_Curve, *Curve_Parm;

namespace
{

constexpr std::array formulas = {&TIME_CURVE::x_fun, &TIME_CURVE::y_fun, &TIME_CURVE::z_fun};

void drop_formulas(TIME_CURVE *curve)
{
    for (auto formula : formulas) refer(curve->*formula, nullptr);
}

std::array<FUNCTION_BAR1D **, 3> rulers_of(CURVE_PARM *parm)
{
    return {&parm->min_ruler, &parm->max_ruler, &parm->dstrbn_ruler};
}

// NULL for anything else.
TRIANG1D *as_polygon(INSTANCE *object)
{
    return g_has_superclass(object, Triang1d) ? reinterpret_cast<TRIANG1D *>(object) : nullptr;
}

} // namespace

// ---- the range and its points

extern "C" void *curve_parm_list_alloc()
{
    Self<CURVE_PARM> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_PROJECT_METHOD("curve", Curve_Parm, "list-alloc", curve_parm_list_alloc, changes);

/// Frees the formulas and the distribution, and takes the rulers out of the menus.
extern "C" void *curve_parm_list_free()
{
    ZL_RECEIVER(CURVE_PARM);
    void *time_ruler = send(Time_Object, "get-time-ruler");
    for (FUNCTION_BAR1D **ruler : rulers_of(self))
        delete_ruler(std::exchange(*ruler, nullptr), time_ruler);
    refer(self->min_fun, nullptr);
    refer(self->max_fun, nullptr);
    refer(self->dstrbn, nullptr);
    return self.done();
}
ZL_PROJECT_METHOD("curve", Curve_Parm, "list-free", curve_parm_list_free, changes);

extern "C" void *curve_parm_free()
{
    ZL_RECEIVER(CURVE_PARM);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("curve", Curve_Parm, "free", curve_parm_free, 0);

int g_curve_parm_get_data(FILE *input, TIME_CURVE *curve, const char *name, const char *directory,
                          double *time)
try {
    CURVE_PARM *parm = curve->curve_parm;
    send(parm, "list-free");
    int points;
    if (!get_int(&points, input) || points < 2 ||
        points > G_MAX_CURVE_POINTS / std::max(curve->num_of_frames, 1)) {
        fprintf(stderr, "g_curve_parm_get_data: error in reading num_of_points\n");
        return 0;
    }
    parm->num_of_points = points;
    const std::string stem = format("%s%s", directory ? directory : "", name);
    auto read_end = [&](T_FUN *&formula, double &value, const char *suffix) -> FUNCTION_BAR1D * {
        double t = value = 0;
        formula = get_t_fun("t", input);
        return formula ? formula_ruler(formula, &t, &value, time, stem + suffix) : nullptr;
    };
    if (!(parm->min_ruler = read_end(parm->min_fun, parm->min, "_min")))
        return error("g_curve_parm_get_data: can't read minimun");
    if (!(parm->max_ruler = read_end(parm->max_fun, parm->max, "_max")))
        return error("g_curve_parm_get_data: can't read maximum");
    parm->dstrbn_ruler = distribution_ruler(parm->min_fun, parm->max_fun, format("%s_dstrbn", name),
                                            stem + "_dstrbn");
    if (!parm->dstrbn_ruler) return error("g_curve_parm_get_data: can't create ruler");
    refer(parm->dstrbn, parm->dstrbn_ruler->spline);
    return 1;
} catch (...) {
    return without_memory(__func__);
}

// ---- the life of a curve

/// Returns a new curve without formulas. Its name is that of its task file.
extern "C" void *time_curve_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    TIME_CURVE *curve = send(self, "^new-instance", name);
    if (!curve) return self.fail("time_curve_new_instance: can't create time_curve instance");
    curve->curve_parm = send(Curve_Parm, "new-instance", "curve_parm");
    return self.done(curve);
}
ZL_PROJECT_METHOD("curve", Time_Curve, "new-instance", time_curve_new_instance, 0);

extern "C" void *time_curve_free()
{
    ZL_RECEIVER(TIME_CURVE);
    drop_formulas(self);
    refer(self->curve_parm, nullptr);
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("curve", Time_Curve, "free", time_curve_free, 0);

/// Writes or reads what has been computed. The formulas are not stored.
extern "C" void *time_curve_xdr(XDR *xdrs)
{
    ZL_RECEIVER(TIME_CURVE);
    int version = 1;
    const bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self);
    if (coded && xdrs->x_op == XDR_DECODE) {
        send(self, "set-task", self->task);
        send(self, "set-frame", self->frame);
        send(Time_Object, "update-panel");
    }
    return self.done_if(coded);
}
ZL_PROJECT_METHOD("curve", Time_Curve, "xdr", time_curve_xdr, changes);

/// Makes the geometry anew, with an empty polygon for each frame.
extern "C" void *time_curve_list_alloc()
{
    ZL_RECEIVER(TIME_CURVE);
    if (!send(self, "^list-alloc")) return self.done(nullptr);
    refer(self->geometry, nullptr);
    CHAIN *geometry = self->geometry = send(Chain, "new-instance", "curve");
    bool made = geometry;
    if (made && self->num_of_frames > 0) {
        geometry->object = send(TimeStep, "alloc", self->num_of_frames, 0.0, 1.0, "curve");
        made = geometry->object && send(geometry->object, "create-objects", Triang1d, "curve");
    }
    for (const TIMESTEP *step : surface::steps_in(geometry))
        made = made && send(step->pre_object, "list-alloc", self->curve_parm->num_of_points);
    if (!made) return self.fail("time_curve_list_alloc: can't alloc memory");
    send(self->curve_parm, "list-alloc");
    return self.done();
}
ZL_PROJECT_METHOD("curve", Time_Curve, "list-alloc", time_curve_list_alloc, changes);

/// Frees the geometry, the parameters, the range and the formulas.
extern "C" void *time_curve_list_free()
{
    ZL_RECEIVER(TIME_CURVE);
    send(self->curve_parm, "list-free");
    send(self, "^list-free");
    drop_formulas(self);
    return self.done();
}
ZL_PROJECT_METHOD("curve", Time_Curve, "list-free", time_curve_list_free, changes);

extern "C" void *time_curve_get_extension()
{
    return surface::answer_extension(Time_Curve, "*.cv");
}
ZL_PROJECT_METHOD("curve", Time_Curve, "get-extension", time_curve_get_extension, 0);

static bool read_formulas(FILE *input, TIME_CURVE *curve)
{
    drop_formulas(curve);
    char variables[2 + 256] = "x ";
    if (!g_time_parm_get_var_list(curve->time_parm, variables + 2)) return false;
    for (auto formula : formulas)
        if (!(curve->*formula = get_t_fun(variables, input))) return false;
    return true;
}

/// Reads the file with the receiver's name and the extension "cv" in a directory, which ends with a
/// slash or is empty, and computes all frames. Moving a ruler computes them anew. Returns the
/// receiver, or NULL; what was read before a mistake stays.
extern "C" void *time_curve_read_data(const char *directory)
{
    ZL_RECEIVER(TIME_CURVE);
    TIME_CURVE *curve = self;
    auto mistake = [](const char *what) {
        return format("time_curve_read_data: %s: %s", err_in_inp, what);
    };
    parametric::TaskHead file;
    if (!file.read(as_animation(curve), directory, "cv",
                   {"time_curve_read_data: can't open inputfile\n", mistake("unknown task\n"),
                    mistake("unknown frame number"), mistake("error in time_parm")}))
        return self.done(nullptr);
    connect_rulers(as_animation(curve));
    if (!g_curve_parm_get_data(file.stream(), curve, curve->name, directory, curve->time))
        return self.fail(mistake("error in curve_parm").c_str());
    for (FUNCTION_BAR1D **ruler : rulers_of(curve->curve_parm)) connect_ruler(*ruler, curve);
    if (!read_formulas(file.stream(), curve))
        return self.fail("time_curve_read_data: can't read coordinate functions");
    if (!send(self, "list-alloc")) return self.done(nullptr);
    send(self, "set-task", curve->task);
    send(self, "set-frame", curve->frame);
    send(self, "compute-video-send");
    return self.done();
}
ZL_PROJECT_METHOD("curve", Time_Curve, "read-data", time_curve_read_data, changes);

// ---- its frames

/// Computes the polygon of the frame at the present time. Returns the receiver, or NULL. Where a
/// formula has a pole, that is reported and the frame stays as it was.
extern "C" void *time_curve_compute_send()
{
    ZL_RECEIVER(TIME_CURVE);
    TIME_CURVE *curve = self;
    const TIMESTEP *step = surface::step_at(curve->geometry, *curve->time);
    TRIANG1D *polygon = step ? as_polygon(step->post_object) : nullptr;
    if (!polygon) return self.fail("time_curve_compute_send: no geometry for compute");
    if (!curve->x_fun || !curve->y_fun || !curve->z_fun)
        return self.fail("time_curve_compute_send: coordinate function missing");
    const CURVE_PARM *parm = curve->curve_parm;
    const int n = parm->num_of_points;
    if (n < 2) return self.fail("time_curve_compute_send: less than 2 points");
    Variables variables(curve->time_parm, *curve->time, 1);
    std::vector<Vec3> points;
    for (double x : Range(parm->min, parm->max, parm->dstrbn, n).all()) {
        variables.data()[0] = x;
        points.emplace_back(variables.value_of(curve->x_fun), variables.value_of(curve->y_fun),
                            variables.value_of(curve->z_fun));
        if (!parametric::is_finite(points.back()))
            return self.fail(Report("time_curve_compute_send: %s has no finite point for x = %g",
                                    curve->name, x));
    }
    if (polygon->max_number_of_points < n && !send(polygon, "list-alloc", n))
        return self.done(nullptr);
    for (int i = 0; i < n; i++) geom2d::put_point(polygon, i, points[i]);
    polygon->number_of_points = n;
    return self.done();
}
ZL_PROJECT_METHOD("curve", Time_Curve, "compute-send", time_curve_compute_send, changes);

/// Makes `object` the curve as it is at a time between 0 and 1, and returns it. Unless it is
/// `known`, the caller gets a reference to it. NULL without a geometry.
extern "C" void *time_curve_get_object(const CHAIN *known, double time)
{
    ZL_RECEIVER(TIME_CURVE);
    if (!self->geometry) return self.fail("time_curve_get_object: no time_curve->geometry");
    const double inside = std::clamp(time, 0.0, 1.0);
    if (std::abs(inside - time) > 1e-10)
        fprintf(stderr, "time_curve_get_object: time adjusted to [0, 1]\n");
    CHAIN *state = fetch_state(as_animation(self), self->geometry, inside);
    if (state && state != known) state->refcount++;
    return self.done(state);
}
ZL_PROJECT_METHOD("curve", Time_Curve, "get-object", time_curve_get_object, METHOD_UPDATES);

extern "C" void *time_curve_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TIME_CURVE);
    send(self, "^get-info", list);
    const TIMESTEP *series = series_of(as_animation(self));
    if (const TRIANG1D *polygon = series ? as_polygon(series->pre_object) : nullptr) {
        InfoLines add(list);
        add(format("number_of_points    : %d", polygon->number_of_points));
        add(format("max_number_of_points: %d", polygon->max_number_of_points));
        add(format("discretization      : %d", self->curve_parm->num_of_points));
    }
    return self.done();
}
ZL_PROJECT_METHOD("curve", Time_Curve, "get-info", time_curve_get_info, METHOD_UPDATES);

// ---- the project

extern "C" void *project_curve_add()
{
    return add_new_object(Time_Curve, "curve");
}

ZL_PROJECT("curve", project_curve_setup, offered)
{
    project.needs("time_object");
    /// A space curve over time, from three formulas.
    project.new_class(Time_Object, Time_Curve, "Time_Curve", sizeof(TIME_CURVE));
    /// The range, the number of points and their distribution on a Time_Curve, with their rulers.
    project.new_class(Root, Curve_Parm, "Curve_Parm", sizeof(CURVE_PARM));
    project.on_add("curve-add", project_curve_add);
    project.version(3, 1);
}
