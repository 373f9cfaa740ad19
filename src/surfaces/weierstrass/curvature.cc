// The Gauss curvature of a minimal surface, from its Weierstrass data, shown by its isolines.
#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "projects/project.hh"
#include "scene/tree/scene.hh"
#include "surfaces/weierstrass/dedevez.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::minimal;
using namespace zl::surface;

namespace
{

// The values are kept for one surface: for each frame one at every point, or none yet.
DEDEVEZ *owner;
std::vector<std::vector<double>> gc_data;
std::vector<double> curv; // those on show

void get_gausscurv(FE2D *fe, int element, const double *bary, double *value)
{
    *value = 0;
    for (int k = 0; k < 3; k++)
        if (const size_t point = fe->vertex[element][k]; point < curv.size())
            *value += bary[k] * curv[point];
}

COMPLEX dummy_dg(COMPLEX)
{
    return g_CZERO;
}

void take_over(DEDEVEZ *surface)
{
    if (owner == surface) return;
    if (owner) printf("Freeing memory for gausscurv\n");
    printf("Allocating memory for gausscurv\n");
    watch(owner, surface);
    gc_data.clear();
}

// The integrands are twice those of the textbooks, which have 4 in the place of 2. Where a zero of
// f meets a pole of g the formula has no value, and 0 stands in.
std::vector<double> curvatures(const DEDEVEZ *surface, const GEOM2D *domain, const GEOM2D *gauss)
{
    const COMPLEX_FUNCTION dg = surface->weier_dg ? surface->weier_dg : dummy_dg;
    std::vector<double> values(std::min(domain->number_of_points, gauss->number_of_points));
    survives([&] {
        for (size_t n = 0; n < values.size(); n++) {
            const Complex z(domain->x[n], domain->y[n]), g(gauss->x[n], gauss->y[n]);
            const double k =
                2 * modulus(dg(z)) / (modulus(surface->weier_f(z)) * square(1 + norm(g)));
            values[n] = std::isfinite(k * k) ? -k * k : 0;
        }
    });
    return values;
}

const std::vector<double> &frame_values(DEDEVEZ *surface, int frame, double frame_time)
{
    std::vector<double> &values = gc_data[frame];
    if (!values.empty()) return values;
    printf("Calculating gausscurv for frame %d\n", frame);
    if (!surface->weier_dg) printf("Type WEIER: %s not implemented\n", surface->name);
    const double time = *surface->time;
    send(surface, "set-time", frame_time);
    const GEOM2D *domain = present_grid(surface, surface->domain);
    const GEOM2D *gauss = present_grid(surface, surface->gauss);
    const bool is_hermann = surface->weier_type == WEIER_HERMANN;
    if (domain && gauss && surface->weier_f && !is_hermann) {
        const Arguments prepared(as_explicit(surface));
        values = curvatures(surface, domain, gauss);
    }
    if (values.empty())
        fprintf(stderr, "gss_curv: not active, %d points\n",
                domain ? domain->max_number_of_points : 0);
    if (is_hermann) printf("dedevez_gausscurv_disp: can't handle type HERMANN\n");
    send(surface, "set-time", time);
    return values;
}

// Those at a fraction of the way from one frame to the next.
void choose_values(DEDEVEZ *surface, const std::vector<double> &times, int frame, double fraction)
{
    curv.clear();
    for (auto [f, weight] : {std::pair(frame, 1 - fraction), std::pair(frame + 1, fraction)}) {
        if (weight == 0) continue;
        const std::vector<double> &values = frame_values(surface, f, times[f]);
        curv.resize(std::max(curv.size(), values.size()));
        for (size_t n = 0; n < values.size(); n++) curv[n] += weight * values[n];
    }
}

} // namespace

void minimal::forget_curvature(const DEDEVEZ *surface)
{
    if (owner == surface) gc_data.clear();
}

/// Displays the surface with the isolines of its Gauss curvature. That needs KARL data with
/// `weier_dg`, and the task G_TASK_GEOMETRY.
extern "C" void *dedevez_gausscurv_disp()
{
    ZL_RECEIVER(DEDEVEZ);
    if (!self->model) return self.done(nullptr);
    if (self->task != G_TASK_GEOMETRY) {
        printf("can't display gauss curvature for task<>geometry\n");
        return self.done();
    }
    take_over(self);
    g_check_bounds(self->time, 0, 1);
    std::vector<double> times;
    for (const TIMESTEP *step : steps_in(self->model)) times.push_back(step->time);
    if (times.empty() || int(times.size()) < self->num_of_frames)
        return self.fail("dedevez_gausscurv_disp: step missing");
    if (gc_data.size() != times.size()) gc_data.assign(times.size(), {});

    int frame = 0;
    double fraction = 0;
    if (times.size() > 1)
        g_get_vecpos(times.data(), int(times.size()), *self->time, &frame, &fraction);
    self->frame = frame;
    if (fraction > 1 - 1e-10) frame = std::min(frame + 1, int(times.size()) - 1), fraction = 0;
    if (fraction < 1e-10 || frame + 1 == int(times.size())) fraction = 0;
    CHAIN *state = send(self, "get-object", fraction ? *self->time : times[frame]);
    bool are_chosen = false;
    for (const CHAIN *link : links_of(state)) {
        GEOM2D *grid = as_geom2d(link->object);
        if (!grid) {
            if (link->object) printf("Chain->Object hat Klasse %s!\n", link->object->isa->name);
            break;
        }
        if (!grid->number_of_elements) continue;
        if (!std::exchange(are_chosen, true)) choose_values(self, times, frame, fraction);
        grid->dimension_of_value = grid->polynomial_order = 1;
        grid->f = get_gausscurv;
        SceneSettings settings(as_scene(link));
        send(grid, "isoline-disp");
    }
    return self.done();
}
ZL_PROJECT_METHOD("dedevez", Dedevez, "gausscurv-disp", dedevez_gausscurv_disp, METHOD_UPDATES);
