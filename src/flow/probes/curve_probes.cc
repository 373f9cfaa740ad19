// "probe": the values of a function along a curve, plotted over the arc length and written to
// curve.tab.
#include "flow/probes/sampling.hh"
#include "projects/project.hh"

using namespace zl;
using namespace zl::probes;

namespace
{

struct Form {
    const char *no_instance, *no_curve;
    const char *cannot_write;
    double least_range; // that the plot stretches
    bool writes_z = false;
};

constexpr double negligible = 1e-300;

void present(const Curve &curve, const Numbers &values, const Form &form)
{
    const Extremes extremes(values);
    const Scale height(extremes, plot_bottom, plot_size, form.least_range);
    const Scale across(Extremes(curve.arc_lengths), plot_left, plot_size, form.least_range);
    const Numbers x = across(curve.arc_lengths);
    const PlotWindow window;
    window.show([&](GRAPHICDEVICE *device) {
        draw_curve(device, x, height(values), white);
        draw_axes(device, x, height(0), extremes);
    });
    wait_for_button();

    const bool is_written = write_table(curve_table, [&](FILE *file) {
        for (const Vec3 &p : curve.points) {
            fprintf(file, "#x = %s y = %s ", number_text(p[0]).c_str(), number_text(p[1]).c_str());
            form.writes_z ? fprintf(file, "z= %s\n", number_text(p[2]).c_str())
                          : fprintf(file, "\n");
        }
        fprintf(file, "#arc-length data\n");
        for (size_t i = 0; i < values.size(); i++)
            fprintf(file, "%s %s\n", number_text(curve.arc_lengths[i]).c_str(),
                    number_text(values[i]).c_str());
    });
    if (!is_written) printf("%s", form.cannot_write);
}

template <class Mesh> void *probe_mesh(const TRIANG1D *polygon, const Form &form)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail(form.no_instance);
    const Curve curve(polygon);
    if (!curve) return self.fail(form.no_curve);
    const GENMESH_FDATA *chosen = required_probe_function(self);
    if (!chosen) return self.done(nullptr);

    Evaluator function(chosen);
    const double stands_for_outside = function.dimension() == 1 ? -100 : -1;
    Located<ElementOf<Mesh>> at;
    Numbers values;
    for (const Vec3 &point : curve.points) {
        if (!at.search(self, point)) error(outside);
        values.push_back(at.element ? function.scalar_at(at.element, at.coord)
                                    : stands_for_outside);
    }
    at.clear();
    present(curve, values, form);
    return self.done();
}

void *probe_finite_elements(const TRIANG1D *polygon, const Form &form)
{
    Self<INSTANCE> self(on_instance);
    if (!self) return self.fail(form.no_instance);
    const Curve curve(polygon);
    if (!curve) return self.fail(form.no_curve);
    FeFunction function(self);
    if (!function.require()) return self.done(nullptr);

    Numbers values;
    int element = -1;
    for (const Vec3 &point : curve.points) {
        const std::optional<double> value = function.value_at(point, element);
        if (!value) return self.fail(outside);
        values.push_back(*value);
    }
    present(curve, values, form);
    return self.done();
}

} // namespace

/// Plots the function "probe" along a curve in a second window: its value if it is scalar, and else
/// its norm. Points outside the mesh are reported, and get the value -100, or -1 as a norm. A mouse
/// button in the first window closes the plot and writes the numbers to curve.tab.
extern "C" void *mesh2d_probe(const TRIANG1D *curve)
{
    return probe_mesh<GENMESH2D>(curve, {"mesh2d-line-probe : can't manage classes",
                                         "me2d-triang-probe: No Triang1d found",
                                         "Can't open file curve.tab", 1e-6});
}
ZL_PROJECT_METHOD("probe", Mesh2d, "probe", mesh2d_probe, METHOD_UPDATES);

/// Plots the function "probe" along a curve in a second window: its value if it is scalar, and else
/// its norm. Points outside the mesh are reported, and get the value -100, or -1 as a norm. A mouse
/// button in the first window closes the plot and writes the numbers to curve.tab.
extern "C" void *mesh3d_probe(const TRIANG1D *curve)
{
    return probe_mesh<GENMESH3D>(curve, {"mesh3d-line-probe : can't manage classes",
                                         "fe2d-triang-probe: No Triang1d found",
                                         "Can't open file curve.tab", 1e-6});
}
ZL_PROJECT_METHOD("probe", Mesh3d, "probe", mesh3d_probe, METHOD_UPDATES);

/// Plots the function along a curve in a second window: its value if it is scalar, and else its
/// norm. A mouse button in the first window closes the plot and writes the numbers to curve.tab.
/// Fails when a point of the curve lies outside the mesh.
extern "C" void *fe2d_probe(const TRIANG1D *curve)
{
    return probe_finite_elements(curve, {"fe2d-line-probe : can't manage classes",
                                         "fe2d-triang-probe: No Triang1d found",
                                         "Can't open file curve.tab", negligible});
}
ZL_METHOD(Fe2d, "probe", fe2d_probe, METHOD_UPDATES);

/// Plots the function along a curve in a second window: its value if it is scalar, and else its
/// norm. A mouse button in the first window closes the plot and writes the numbers to curve.tab.
/// Fails when a point of the curve lies outside the mesh.
extern "C" void *fe3d_probe(const TRIANG1D *curve)
{
    return probe_finite_elements(curve, {"fe2d-line-probe : can't manage classes",
                                         "fe3d-triang-probe: No Triang1d found",
                                         "Can't open file curve.tab\n", negligible, true});
}
ZL_METHOD(Fe3d, "probe", fe3d_probe, METHOD_UPDATES);
