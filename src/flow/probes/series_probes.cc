// Probes of a time series of finite-element functions: at points and along a curve, in every step.
// For call-back meshes a time scene hands over to mesh_time_probes.cc.
#include "devices/common/device_state.hh"
#include "flow/probes/sampling.hh"
#include "projects/project.hh"
#include "scene/time/time_step.hh"

using namespace zl;
using namespace zl::probes;

namespace
{

// What is wrong with a time scene whose object is no call-back mesh, or NULL.
const char *fault_of(const TIMESCENE *scene, const char *no_object)
{
    if (!scene->object) return no_object;
    if (!is_finite_element(scene->object))
        return "tsc-point-probe : class of object must be Fe3d or Fe2d";
    if (!scene->dynamic) return no_object;
    return g_has_superclass(scene->dynamic, TimeStep) ? nullptr : "no timestep found";
}

struct Series {
    explicit Series(const TIMESCENE *scene) : is_planar(scene->object->isa == Fe2d)
    {
        TIMESTEP *first = time::first_step(reinterpret_cast<TIMESTEP *>(scene->dynamic));
        first_object = data_of(first);
        for (const TIMESTEP *step = first; step; step = time::later(step)) {
            times.push_back(step->time);
            functions.emplace_back(data_of(step));
        }
    }

    // Reports why not.
    bool can_be_probed() const
    {
        if (times.size() < 2) return error(" number_of_timesteps <= 1");
        return std::ranges::all_of(functions, &FeFunction::require);
    }

    void write_point(FILE *file, const Vec3 &point, const char *end) const
    {
        fprintf(file, "#x = %s y = %s", number_text(point[0]).c_str(),
                number_text(point[1]).c_str());
        if (!is_planar) fprintf(file, " z = %s", number_text(point[2]).c_str());
        fputs(end, file);
    }

    const bool is_planar;
    const INSTANCE *first_object;
    Numbers times;
    std::vector<FeFunction> functions;
};

// ---- along a curve

// Nothing when a point lies outside the mesh of some step.
std::optional<ValueSheet> sample(Series &series, const Curve &curve)
{
    ValueSheet sheet = {curve.arc_lengths, series.times, {}};
    std::vector<int> elements(series.times.size(), -1); // the steps need not share a mesh
    for (const Vec3 &point : curve.points) {
        Numbers &values = sheet.values.emplace_back();
        for (size_t k = 0; k < elements.size(); k++) {
            if (k > 0 && elements[k] < 0) elements[k] = elements[k - 1];
            const std::optional<double> value = series.functions[k].value_at(point, elements[k]);
            if (!value) return std::nullopt;
            values.push_back(*value);
        }
    }
    return sheet;
}

void write_sheet(const Series &series, const Curve &curve, const ValueSheet &sheet)
{
    const bool is_written = write_table(curve_table, [&](FILE *file) {
        fprintf(file, "#curve-coordinates\n");
        for (const Vec3 &point : curve.points) series.write_point(file, point, "\n");
        for (size_t i = 0; i < sheet.values.size(); i++) {
            fprintf(file, "#arclength time    data\n");
            for (size_t k = 0; k < sheet.times.size(); k++)
                fprintf(file, "%s %s %s \n", number_text(sheet.arc_lengths[i]).c_str(),
                        number_text(sheet.times[k]).c_str(),
                        number_text(sheet.values[i][k]).c_str());
            fprintf(file, "\n");
        }
    });
    if (!is_written) printf("Can't open file curve.tab \n");
}

// Answers the button that closes the plot.
int show_sheet(const ValueSheet &sheet)
{
    const GRAPHICDEVICE *first = graphic_device();
    const PlotWindow window;
    window.show([&](GRAPHICDEVICE *device) {
        set(device, G_LINE_COLOR, white);
        draw_extremes(device, sheet.draw(device, first->grid_patch == G_PATCH), 1);
    });
    return wait_for_button();
}

// ---- at points

struct History {
    Vec3 point;
    Numbers values; // no number for a step whose mesh does not contain the point
};

History history_at(Series &series, const PickedPoint &picked)
{
    History history = {picked.point, {series.functions[0].value_at(picked.element, picked.coords)}};
    int element = picked.element;
    for (FeFunction &function : std::span(series.functions).subspan(1))
        history.values.push_back(function.value_at(picked.point, element).value_or(NAN));
    return history;
}

void plot_histories(const PlotWindow &window, const Numbers &times,
                    std::span<const History> earlier, const History &newest, const Vec3 &color)
{
    Extremes extremes(newest.values);
    for (const History &history : earlier) extremes.add(history.values);
    const Scale height(extremes, plot_bottom, plot_size);
    Numbers x;
    for (const double time : times)
        x.push_back(plot_left + plot_size * (time - times[0]) / (times.back() - times[0]));
    window.show([&](GRAPHICDEVICE *device) {
        for (const History &history : earlier) draw_curve(device, x, height(history.values), white);
        draw_axes(device, x, height(0), extremes);
        draw_curve(device, x, height(newest.values), color);
    });
}

// Those that the user accepts. The eleventh takes the place of the first.
std::vector<History> choose_histories(SCENE *scene, Series &series)
{
    const triang::PickLoop prompt(scene, pick_prompt, "middle : accept",
                                  "right : save in point.tab and exit");
    const PlotWindow window;
    std::vector<History> accepted;
    std::optional<History> newest;
    size_t slot = 0;
    const auto plot = [&](const Vec3 &color) {
        plot_histories(window, series.times, std::span(accepted).first(slot), *newest, color);
    };
    for (;;) {
        const PickedPoint picked = pick_point(series.first_object, scene);
        if (picked.key == G_PICK_RIGHT) return accepted;
        if (picked.is_inside) {
            newest = history_at(series, picked);
            plot(red);
        } else if (picked.key == G_PICK_LEFT) {
            error(outside);
        } else if (newest) {
            plot(white);
            if (slot == accepted.size()) accepted.emplace_back();
            accepted[slot] = *std::exchange(newest, std::nullopt);
            slot = (slot + 1) % G_PROBE_CURVES;
        }
    }
}

void write_histories(const Series &series, const std::vector<History> &histories)
{
    const bool is_written = write_table("point.tab", [&](FILE *file) {
        for (const History &history : histories) {
            fprintf(file, "#picked point\n");
            series.write_point(file, history.point, " \n#time     data\n");
            for (size_t k = 0; k < series.times.size(); k++)
                fprintf(file, "%s %s\n", number_text(series.times[k]).c_str(),
                        number_text(history.values[k]).c_str());
            fprintf(file, "\n");
        }
    });
    if (!is_written) printf(" Can't open file point.tab \n");
}

} // namespace

/// Plots the function along a curve and over all steps of the series, as a surface in a second
/// window. A mouse button in the first window closes it; the right one also writes curve.tab. For a
/// call-back mesh this is "mesh-triang-probe-with-time".
extern "C" void *timescene_probe(const TRIANG1D *polygon)
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("tsc-curve-probe : can't manage classes");
    if (g_has_superclass(self->object, GenMesh))
        return self.done(send(self, "mesh-triang-probe-with-time", polygon));
    if (const char *fault = fault_of(self, "tsc-curve-probe : no object in scene"))
        return self.fail(fault);
    Series series(self);
    if (!series.can_be_probed()) return self.done();
    const Curve curve(polygon);
    if (!curve) return error("tsc-curve-probe: No Triang1d found"), self.done();

    if (const std::optional<ValueSheet> sheet = sample(series, curve); !sheet)
        error(outside);
    else if (show_sheet(*sheet) == G_PICK_RIGHT)
        write_sheet(series, curve, *sheet);
    return self.done();
}
ZL_METHOD(TimeScene, "probe", timescene_probe, METHOD_UPDATES);

/// Plots the function over time at each point that the left mouse button picks. The middle one
/// keeps the curve, up to ten of them. The right one writes those to point.tab and exits. For a
/// call-back mesh this is "mesh-point-probe-with-time-send".
extern "C" void *timescene_point_probe_send()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("tsc-point-probe : can't manage classes");
    if (g_has_superclass(self->object, GenMesh))
        return self.done(send(self, "mesh-point-probe-with-time-send"));
    if (const char *fault = fault_of(self, "tsc-point-probe : no object in scene"))
        return self.fail(fault);
    const Held source(self->dynamic);
    Series series(self);
    if (series.can_be_probed()) write_histories(series, choose_histories(as_scene(self), series));
    return self.done();
}
ZL_PROJECT_METHOD("probe", TimeScene, "point-probe-send", timescene_point_probe_send,
                  METHOD_UPDATES);
