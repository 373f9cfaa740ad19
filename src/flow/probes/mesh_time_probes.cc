// Probes of a time-dependent call-back mesh: at points and along a curve, at equally spaced times.
#include "devices/common/device_state.hh"
#include "flow/probes/sampling.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::probes;

// ---- what the meshes of both dimensions contribute

namespace
{

template <class Mesh> std::string report(const char *text)
{
    return format("Mesh%dd: %s", dimension_of<Mesh>, text);
}

template <class Element> void *evaluate_abs(const double *point, double *result, Element **element)
{
    using Mesh = MeshOf<Element>;
    Self<Mesh> self(on_instance);
    if (!self) return self.fail(report<Mesh>("evaluate-abs: no mesh").c_str());
    LocalCoord coord;
    if (!send(self, "search", point, &coord[0], element) || !*element) {
        fputs(report<Mesh>("evaluate-abs: point out of domain\n").c_str(), stderr);
        return self.done(nullptr);
    }
    const GENMESH_FDATA *function = probe_function(self);
    if (!function || !function->f) return self.fail("point-graph-send: no function");
    *result = Evaluator(function).scalar_at(*element, coord);
    return self.done();
}

template <class Element> void *remove_elt_tree(Element *element, bool is_flat)
{
    using Mesh = MeshOf<Element>;
    Self<Mesh> self(on_instance);
    if (!self || !element) {
        const char *text = self ? "remove_elt_tree: no element" : "remove_elt_tree: no mesh";
        return self.fail(((is_flat ? "" : "H") + report<Mesh>(text)).c_str());
    }
    is_flat ? release(element) : release_chain(element);
    return self.done();
}

// The layer that tells where the user has picked, and the value there.
struct PickPanel {
    LAYER *layer;
    ITEM *coordinates[3], *function, *value;

    static ITEM *line(const char *text = "")
    {
        return new_item(StaticText, I_Text, text, I_RSizeX, 1.0, I_SizeY, 1.0, I_End);
    }

    // Groups fill from the bottom.
    void make(const char *left_button, const char *right_button)
    {
        for (ITEM **item : {coordinates, coordinates + 1, coordinates + 2, &function, &value})
            *item = line();
        ITEM *position = new_item(Group, I_Name, "Position", I_Border, bfBorder | bfTitle, I_RSizeX,
                                  1.0, I_SizeY, 4.25, I_Item, coordinates[2], I_Item,
                                  coordinates[1], I_Item, coordinates[0], I_End);
        ITEM *values =
            new_item(Group, I_Name, "Function Value", I_Border, bfBorder | bfTitle, I_RSizeX, 1.0,
                     I_SizeY, 3.25, I_Item, value, I_Item, function, I_End);
        watch(layer, new_item(Layer, I_Name, "Information on pick position", I_Size, 12.0, 12.0,
                              I_Item, position, I_Item, values, I_Item, line(right_button), I_Item,
                              line("middle : exit"), I_Item, line(left_button), I_End));
        send(layer, "show");
    }

    void show(const std::array<std::string, 5> &texts) const
    {
        for (size_t i = 0;
             ITEM * item : {coordinates[0], coordinates[1], coordinates[2], function, value})
            send(item, "set-text", texts[i++].c_str());
    }
};

template <class Element>
void *show_picked_point(Element **element, const double *point, char *text, LAYER **layer,
                        const char *left_button, const char *right_button)
{
    using Mesh = MeshOf<Element>;
    Self<Mesh> self(on_instance);
    if (!self) return self.fail(report<Mesh>("show-picked-point: no mesh").c_str());
    const GENMESH_FDATA *function = probe_function(self);
    if (!function) return self.fail(report<Mesh>("show-picked-point: no function").c_str());
    static PickPanel panel;
    if (!panel.layer) panel.make(left_button, right_button);
    *layer = panel.layer;

    bool has_z = true;
    if constexpr (dimension_of<Mesh> == 2) has_z = self->dimension_of_world == 3;
    const DecimalPoint decimal_point;
    if (double value = NAN; *element) {
        send(self, "evaluate-abs", point, &value, element);
        panel.show({"X = " + number_text(point[0]), "Y = " + number_text(point[1]),
                    has_z ? "Z = " + number_text(point[2]) : "",
                    format("F : %s%s", function->name,
                           function->dimension_of_value > 1 ? " (absolute)" : ""),
                    "F = " + number_text(value)});
    } else {
        panel.show({"No point picked"});
    }
    sprintf(text, "# Mesh:      %s\n# Function:  %s\n# Point:     ( %s, %s%s )\n", self->name,
            function->name, number_text(point[0]).c_str(), number_text(point[1]).c_str(),
            has_z ? (", " + number_text(point[2])).c_str() : "");
    return self.done();
}

} // namespace

/// Writes the value of the function "probe" at a point, or its norm if it has several components.
/// *element is used and changed as by "search". Fails for a point outside the mesh.
extern "C" void *mesh2d_evaluate_abs(const double *point, double *result, HELEMENT2D **element)
{
    return evaluate_abs(point, result, element);
}
ZL_PROJECT_METHOD("probe", Mesh2d, "evaluate-abs", mesh2d_evaluate_abs, METHOD_UPDATES);

/// Writes the value of the function "probe" at a point, or its norm if it has several components.
/// *element is used and changed as by "search". Fails for a point outside the mesh.
extern "C" void *mesh3d_evaluate_abs(const double *point, double *result, HELEMENT3D **element)
{
    return evaluate_abs(point, result, element);
}
ZL_PROJECT_METHOD("probe", Mesh3d, "evaluate-abs", mesh3d_evaluate_abs, METHOD_UPDATES);

/// Shows a point and the value there in a layer, which is stored in *layer and stays the library's.
/// *element is that of the point, or NULL when none is picked. `text` gets the header of a table
/// for this point; G_PICKED_POINT_TEXT tells its size.
extern "C" void *mesh2d_show_picked_point(HELEMENT2D **element, const void *, const double *point,
                                          char *text, LAYER **layer)
{
    return show_picked_point(element, point, text, layer, "left   : pick a point",
                             "right  : plot and save in \"curve.tab\"");
}
ZL_PROJECT_METHOD("probe", Mesh2d, "show-picked-point", mesh2d_show_picked_point, METHOD_UPDATES);

/// Shows a point and the value there in a layer, which is stored in *layer and stays the library's.
/// *element is that of the point, or NULL when none is picked. `text` gets the header of a table
/// for this point; G_PICKED_POINT_TEXT tells its size.
extern "C" void *mesh3d_show_picked_point(HELEMENT3D **element, const void *, const double *point,
                                          char *text, LAYER **layer)
{
    return show_picked_point(element, point, text, layer, "left   : pick (e.g. on clipping-plane)",
                             "right  : plot, save in \"curve.tab\"");
}
ZL_PROJECT_METHOD("probe", Mesh3d, "show-picked-point", mesh3d_show_picked_point, METHOD_UPDATES);

/// Releases an element.
extern "C" void *mesh2d_remove_elt_tree(HELEMENT2D *element)
{
    return remove_elt_tree(element, true);
}
ZL_PROJECT_METHOD("probe", Mesh2d, "remove-elt-tree", mesh2d_remove_elt_tree, 0);

/// Releases an element.
extern "C" void *mesh3d_remove_elt_tree(HELEMENT3D *element)
{
    return remove_elt_tree(element, true);
}
ZL_PROJECT_METHOD("probe", Mesh3d, "remove-elt-tree", mesh3d_remove_elt_tree, 0);

/// Releases an element and its ancestors.
extern "C" void *hmesh2d_remove_elt_tree(HELEMENT2D *element)
{
    return remove_elt_tree(element, false);
}
ZL_PROJECT_METHOD("probe", HMesh2d, "remove-elt-tree", hmesh2d_remove_elt_tree, 0);

/// Releases an element and its ancestors.
extern "C" void *hmesh3d_remove_elt_tree(HELEMENT3D *element)
{
    return remove_elt_tree(element, false);
}
ZL_PROJECT_METHOD("probe", HMesh3d, "remove-elt-tree", hmesh3d_remove_elt_tree, 0);

// ---- the probes

namespace
{

// Evaluates a mesh of either dimension, and owns the element of the last point. It must end before
// the mesh takes another state.
class Sampler
{
public:
    explicit Sampler(const void *mesh) : mesh(mesh) {}
    ~Sampler()
    {
        if (element) send(mesh, "remove-elt-tree", element);
    }
    Sampler(const Sampler &) = delete;
    Sampler &operator=(const Sampler &) = delete;

    // Adds the value at a point to some numbers, unless it lies outside.
    bool append(const Vec3 &point, Numbers &values)
    {
        double value;
        if (!mesh || !send(mesh, "evaluate-abs", point.v, &value, &element)) return false;
        values.push_back(value);
        return true;
    }

    const void *const mesh;
    void *element = nullptr;
};

class PointProbe
{
public:
    PointProbe(const GENMESH *source, GENMESH *mesh, const TimeRange &range, int steps)
        : source(source), mesh(mesh), range(range), steps(steps)
    {
    }
    ~PointProbe()
    {
        if (layer) send(layer, "hide");
        if (manager) send(manager, "check-refresh");
        close_window();
    }
    PointProbe(const PointProbe &) = delete;
    PointProbe &operator=(const PointProbe &) = delete;

    bool run()
    {
        if (!manager || !describe(Sampler(mesh))) return false;
        for (bool has_point = false, can_pick = true; can_pick;) {
            Sampler picked(mesh);
            LocalCoord coord;
            int key = G_PICK_MIDDLE;
            send(mesh, "get-picked-point", &picked.element, &coord[0], point.v, &key);
            if (key == G_PICK_MIDDLE) break;
            if (key == G_PICK_RIGHT) {
                if (has_point) add_curve();
                // A device that cannot pick any more answers nothing but the right button.
                can_pick = ++right_buttons_in_a_row < most_right_buttons;
                continue;
            }
            right_buttons_in_a_row = 0;
            has_point = picked.element;
            if (!describe(std::move(picked))) return false;
        }
        return true;
    }

private:
    // Shows the point in the layer, and keeps the header of its table.
    bool describe(Sampler &&picked)
    {
        const GENMESH_FDATA *function = probe_function(mesh);
        header.resize(G_PICKED_POINT_TEXT + strlen(mesh->name) +
                      (function ? strlen(function->name) : 0));
        if (!send(mesh, "show-picked-point", &picked.element, nullptr, point.v, header.data(),
                  &layer))
            return false;
        send(layer, "show");
        send(manager, "check-refresh");
        return true;
    }

    // The mesh is then that of the picture again, for the next pick.
    std::optional<Numbers> sample() const
    {
        double shown = range.last, previous, next;
        send(mesh, "get-time", &shown, &previous, &next);
        Numbers values;
        const auto append = [&](double time) {
            return Sampler(send(source, "get-object", mesh, time)).append(point, values);
        };
        const bool is_whole =
            std::ranges::all_of(evenly_spaced(range.first, range.last, steps), append);
        send(source, "get-object", mesh, shown);
        return is_whole ? std::optional(values) : std::nullopt;
    }

    void add_curve()
    {
        std::optional<Numbers> values = sample();
        if (!values) return;
        if (curves.size() == G_PROBE_CURVES) curves.clear();
        curves.push_back(std::move(*values));
        close_window();
        time_array_to_file(curves.back().data(), range.first, range.last, steps, header.c_str(),
                           curve_table);
        std::vector<double *> rows;
        for (Numbers &curve : curves) rows.push_back(curve.data());
        time_array_to_graph(rows.data(), int(rows.size()) - 1, range.first, range.last, steps,
                            &window);
    }

    void close_window() { refer(window, nullptr); }

    static constexpr int most_right_buttons = 2 * G_PROBE_CURVES;

    const GENMESH *const source;
    GENMESH *const mesh;
    const TimeRange range;
    const int steps;
    const MANAGER *const manager = send(Manager, "get-stdmgr");
    LAYER *layer = nullptr;
    GRAPHICDEVICE *window = nullptr;
    Vec3 point;
    std::string header;
    std::vector<Numbers> curves;
    int right_buttons_in_a_row = 0;
};

// Up to the time at which a point lies outside the mesh, or the user stops the run.
ValueSheet sample(TIMESCENE *scene, const Curve &curve, const TimeRange &range)
{
    ValueSheet sheet = {curve.arc_lengths, {}, std::vector<Numbers>(curve.points.size())};
    int step = 0;
    const flow::WaitLayer wait(&step, time_steps());
    const auto sample_at = [&](double time) {
        if (!move_object_to(scene, time)) return false;
        Sampler sampler(scene->object);
        for (size_t i = 0; i < curve.points.size(); i++)
            if (!sampler.append(curve.points[i], sheet.values[i])) return false;
        return true;
    };
    for (const double time : evenly_spaced(range.first, range.last, time_steps())) {
        if (!sample_at(time)) break;
        sheet.times.push_back(time);
        if (!wait.goes_on()) break;
        step++;
    }
    for (Numbers &values : sheet.values) values.resize(sheet.times.size());
    return sheet;
}

void write_sheet(const INSTANCE *mesh, const ValueSheet &sheet)
{
    const GENMESH_FDATA *function = probe_function(mesh);
    const bool is_written = write_table(curve_table, [&](FILE *file) {
        fprintf(file, "# Mesh:      %s\n# Function:  %s\n", mesh->name,
                function ? function->name : "");
        fprintf(file, "# usage in gnuplot: splot '%s' with lines\n", curve_table);
        for (size_t k = 0; k < sheet.times.size(); k++) {
            for (size_t i = 0; i < sheet.values.size(); i++)
                fprintf(file, "%lf %lf  %lf\n", sheet.arc_lengths[i], sheet.times[k],
                        sheet.values[i][k]);
            fprintf(file, "\n");
        }
    });
    if (!is_written) error(Report("time-graph: cannot open file \"%s\"", curve_table));
}

void show_sheet(const ValueSheet &sheet)
{
    const PlotWindow window(PlotWindow::copied);
    window.show([&](GRAPHICDEVICE *device) { sheet.draw(device, device->grid_patch != G_GRID); });
    wait_for_button();
}

} // namespace

/// Lets the user pick points on `mesh`, which the receiver gives its states with "get-object". The
/// right mouse button plots the function "probe" at the last point from t0 to t1, together with up
/// to nine earlier curves, and writes its steps + 1 values to curve.tab. The middle one exits.
extern "C" void *genmesh_point_time_graph(GENMESH *mesh, double t0, double t1, int steps)
{
    Self<GENMESH> self(on_instance);
    if (!self) return self.fail("GenMesh: point-time-graph: no mesh");
    if (!g_has_superclass(mesh, GenMesh))
        return self.fail("GenMesh: point-time-graph: no picking mesh");
    const Held source(self), picked(mesh);
    const bool has_run = PointProbe(self, mesh, {t0, t1}, std::max(steps, 1)).run();
    return self.done_if(has_run);
}
ZL_PROJECT_METHOD("probe", GenMesh, "point-time-graph", genmesh_point_time_graph, METHOD_UPDATES);

/// Sends the scene's source "point-time-graph" for the scene's object, its whole range of time and
/// g_probe_fineness steps. The source must answer "get-times".
extern "C" void *timescene_mesh_point_probe_with_time_send()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("TimeScene: mesh-point-probe-with-time: no timescene");
    if (!self->dynamic) return self.fail("TimeScene: mesh-point-probe-with-time: no dynamic");
    const std::optional<TimeRange> range = time_range(self);
    if (!range) return self.done(nullptr);
    const Held held(self);
    const SceneSettings settings(as_scene(self));
    if (!send(self->dynamic, "point-time-graph", self->object, range->first, range->last,
              time_steps()))
        return self.done(nullptr);
    move_object_to(self, range->last);
    return self.done();
}
ZL_PROJECT_METHOD("probe", TimeScene, "mesh-point-probe-with-time-send",
                  timescene_mesh_point_probe_with_time_send, METHOD_UPDATES);

/// Samples the function "probe" along a curve at g_probe_fineness + 1 times, until the user stops
/// it or a point lies outside the mesh. With at least three times it writes curve.tab, and plots a
/// surface in a second window until a mouse button is pressed in the first.
extern "C" void *timescene_mesh_triang_probe_with_time(const TRIANG1D *polygon)
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("TimeScene: mesh-triang-probe-with-time: no timescene");
    if (!self->object) return self.fail("TimeScene: mesh-triang-probe-with-time: no object");
    if (!self->dynamic) return self.fail("TimeScene: mesh-triang-probe-with-time: no dynamic");
    const Curve curve(polygon);
    if (!curve) return self.fail("tsc-curve-probe: No Triang1d found");
    const std::optional<TimeRange> range = time_range(self);
    if (!range) return self.done(nullptr);

    const Held held(self);
    const ValueSheet sheet = sample(self, curve, *range);
    if (sheet.times.size() > 2 && self->object) {
        write_sheet(self->object, sheet);
        show_sheet(sheet);
    }
    move_object_to(self, range->last);
    return self.done();
}
ZL_PROJECT_METHOD("probe", TimeScene, "mesh-triang-probe-with-time",
                  timescene_mesh_triang_probe_with_time, METHOD_UPDATES);
