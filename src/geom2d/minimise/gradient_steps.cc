// Steps towards a minimal surface by conjugate gradients, in R3 and in the curved spaces. The
// boundary may slide on lines, planes and circles, and the user may watch and stop them.
#include <cstdio>

#include "devices/common/device_state.hh"
#include "geom2d/minimise/areas.hh"
#include "geom2d/minimise/dirichlet.hh"
#include "kernel/objects/held.hh"
#include "manager/standard.hh"
#include "projects/project.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

int debug_correct;

namespace
{

// The step that a minimiser is working on. Its functions get nothing but the coordinates.
struct Run {
    struct CirclePoint {
        int point, curve, position;
        Circle circle;
    };

    explicit Run(DirichletStep &step) : step(step), held(step.geom) { current = this; }
    ~Run() { current = nullptr; }

    static inline Run *current;
    const DirichletStep &step;
    Held held;
    std::vector<Vec4> images;
    std::vector<CirclePoint> on_circles;
};

Vec3 *as_points(double *coordinates)
{
    return reinterpret_cast<Vec3 *>(coordinates);
}

double *as_coordinates(std::vector<Vec3> &points)
{
    return reinterpret_cast<double *>(points.data());
}

void display(const Vec3 *points)
{
    if (!dfrprmndisp || !standard_manager || standard_manager->graphic_enabled != 1) return;
    CLASS *window = class_named("MinInfo");
    GRAPHICDEVICE *device = window && send(window, "get-display") ? graphic_device() : nullptr;
    if (!device) return;
    Run::current->step.put_points(points);
    device->clear();
    send(Run::current->step.geom, "display");
    device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
}

// ---- R3

double g_compute_bnd_energy_R3(double *coordinates)
{
    display(as_points(coordinates));
    return Run::current->step.energy_r3(as_points(coordinates));
}

// It is linear in the coordinates, as `sparse` needs it.
void g_compute_bnd_denergy_R3(double *coordinates, double *gradient)
{
    const DirichletStep &step = Run::current->step;
    const Vec3 *p = as_points(coordinates);
    for (int i = 0; i < step.matrix.size(); i++) {
        Vec3 sum;
        for (const auto &[j, value] : step.matrix.row(i)) sum += value * (p[j] - p[i]);
        as_points(gradient)[i] = step.freedom[i].allow(2 * sum);
    }
}

// ---- R4

// The points of circles move along tangents, but count with the nearest place on their circles.
Vec3 onto_circle(const Circle &circle, const Vec3 &p)
{
    const Vec3 way = p - circle.centre;
    return length(way) > 1e-8 ? circle.centre + circle.radius * unit(way) : p;
}

// False when a point has left the model of the space.
bool map_to_r4(const Vec3 *p)
{
    Run &run = *Run::current;
    bool inside = true;
    for (int i = 0; i < run.step.matrix.size(); i++)
        if (run.step.matrix.row(i).size() && run.step.freedom[i].kind != Freedom::on_circle)
            inside &= g_proj(run.images[i].data(), Vec3(p[i]));
    for (const auto &on : run.on_circles)
        inside &= g_proj(run.images[on.point].data(), onto_circle(on.circle, p[on.point]));
    return inside;
}

void correct_circle_points(Vec3 *p)
{
    const std::vector<Run::CirclePoint> &all = Run::current->on_circles;
    for (auto on = all.begin(); on != all.end();) {
        auto worst = on;
        double largest = 0;
        for (; on != all.end() && on->curve == worst->curve; on++) {
            if (length(p[on->point] - on->circle.centre) <= 1e-8)
                printf("g_compute_bnd_denergy_R4: corrected point %d could be wrong\n", on->point);
            const Vec3 corrected = onto_circle(on->circle, p[on->point]);
            const double way = length(corrected - p[on->point]);
            if (way > largest) largest = way, worst = on;
            p[on->point] = corrected;
        }
        if (debug_correct && largest > 1e-8)
            printf("boundary %2d: max correction %.8g at %d (%d)\n", worst->curve, largest,
                   worst->position, worst->point);
    }
}

double g_compute_bnd_energy_R4(double *coordinates)
{
    display(as_points(coordinates));
    if (!map_to_r4(as_points(coordinates))) return 1e30; // a wall for the line search
    const Vec4 *y = Run::current->images.data();
    return Run::current->step.energy(
        [=](int i, int j) { return g_vec4_sqrdist_sign(y[i].data(), y[j].data(), g_sign); });
}

// The derivative of the energy by the stored coordinates of point i, which stands at `position`.
Vec3 pull_back(const Run &run, int i, const Vec3 &position)
{
    Vec4 sum = {};
    for (const auto &[j, value] : run.step.matrix.row(i))
        for (int c = 0; c < 4; c++) sum[c] += value * (run.images[j][c] - run.images[i][c]);
    VEC3 derivative[4] = {};
    g_dproj(derivative, position);
    Vec3 gradient;
    for (int c = 0; c < 4; c++) gradient += 2 * g_sign[c] * sum[c] * Vec3(derivative[c]);
    return gradient;
}

void g_compute_bnd_denergy_R4(double *coordinates, double *result)
{
    const Run &run = *Run::current;
    Vec3 *p = as_points(coordinates), *gradient = as_points(result);
    if (dfrprmndisp) correct_circle_points(p);
    std::fill_n(gradient, run.step.matrix.size(), Vec3());
    if (!map_to_r4(p)) return;
    for (int i = 0; i < run.step.matrix.size(); i++)
        if (run.step.freedom[i].kind < Freedom::on_circle)
            gradient[i] = run.step.freedom[i].allow(pull_back(run, i, p[i]));
    for (const auto &[i, curve, position, circle] : run.on_circles) {
        const Vec3 way = p[i] - circle.centre, tangent = unit(cross(circle.axis, way));
        if (length(way) <= 1e-8) continue;
        const double along = dot(pull_back(run, i, onto_circle(circle, p[i])), tangent);
        gradient[i] = along * circle.radius / length(way) * tangent;
    }
}

std::vector<Run::CirclePoint> find_circle_points(const DirichletStep &step)
{
    std::vector<Run::CirclePoint> found;
    for (int c = 0; c < curve_count(step.geom); c++) {
        const BND_CURVE *curve = curve_at(step.geom, c);
        for (int i = 0; is_active(curve) && i < curve->number_of_points; i++)
            if (step.freedom[curve->vertex[i]].kind == Freedom::on_circle)
                found.push_back({curve->vertex[i], c, i, Circle(curve)});
    }
    return found;
}

// ---- the steps

bool can_begin(GEOM2D *geom)
{
    if (Run::current) return error("a surface is being minimised already");
    if (!is_sound(geom) || !own_points(geom)) return false;
    if (curve_count(geom)) send(geom, "assign-bnd-send");
    return true;
}

bool finish(const DirichletStep &step, const std::vector<Vec3> &points, int iterations, bool in_r4)
{
    if (!step.finish(points)) return false;
    printf("new area     = %f, number of iterations = %d\n       ... finished %s\n",
           area_of(mesh_of(step.geom), in_r4), iterations,
           in_r4 ? "diri-R4-cg-send" : "diri-sp-cg-send");
    return true;
}

// Also for a surface that is minimal already, where the minimisers would divide by the gradient.
bool is_at_rest(std::vector<Vec3> &points, MIN_GRADIENT gradient_at)
{
    std::vector<Vec3> gradient(points.size());
    gradient_at(as_coordinates(points), as_coordinates(gradient));
    return std::all_of(gradient.begin(), gradient.end(), [](auto &v) { return v == Vec3(); });
}

} // namespace

/// One step towards a minimal surface in R3. The points of straight and planar boundary curves
/// slide on their lines and planes, and a corner between two planes on their common line; other
/// active curves stay. Returns the receiver, or NULL with the points as they were when the surface
/// would collapse.
extern "C" void *geom2d_diri_sp_cg_send()
{
    ZL_RECEIVER(GEOM2D);
    printf("diri-sp-cg-send in progress ....\n");
    if (!can_begin(self)) return self.done(nullptr);
    DirichletStep step(self, "diri_sp_cg_send", flat_images(self));
    let_boundary_slide(step, false);
    if (!step.is_held()) return self.done(nullptr);
    printf("initial area = %f\n", area_of(mesh_of(self), false));
    const Run run(step);
    std::vector<Vec3> points = step.start;
    int iterations = 0;
    if (!is_at_rest(points, g_compute_bnd_denergy_R3))
        sparse(as_coordinates(points), 3 * int(points.size()), 1e-9, &iterations,
               g_compute_bnd_energy_R3, g_compute_bnd_denergy_R3);
    return self.done_if(finish(step, points, iterations, false) && !run.held.was_deleted());
}
ZL_PROJECT_METHOD("dual", Geom2d, "diri-sp-cg-send", geom2d_diri_sp_cg_send, changes);

/// Like "diri-sp-cg-send", but in the space that "set-s3-send" or "set-h3-send" has chosen. Points
/// of circles slide on them. A surface that reaches out of the Klein ball is refused.
extern "C" void *geom2d_diri_r4_cg_send()
{
    ZL_RECEIVER(GEOM2D);
    printf("diri-R4-cg-send in progress ....\n");
    if (!can_begin(self)) return self.done(nullptr);
    for (const BND_CURVE *curve : active_curves_of(self))
        if (curve->restriction == BND_CIRCLE && !is_restricted_to(curve, BND_CIRCLE))
            return self.fail("geom2d_diri_bnd_cg: missing/wrong restriction");
    std::vector<Vec4> images(self->number_of_points);
    for (size_t i = 0; i < images.size(); i++) g_proj(images[i].data(), point_at<GEOM2D>(self, i));
    DirichletStep step(self, "diri_r4_cg_send", images);
    let_boundary_slide(step, true);
    if (!step.is_held()) return self.done(nullptr);
    Run run(step);
    run.images = std::move(images);
    run.on_circles = find_circle_points(step);
    std::vector<Vec3> points = step.start;
    if (!map_to_r4(points.data()))
        return self.done_if(step.give_up("the surface does not lie within the unit ball of H3"));
    printf("initial area = %f\n", area_of(mesh_of(self), true));
    int iterations = 0;
    double energy = 0;
    if (!is_at_rest(points, g_compute_bnd_denergy_R4))
        dfrprmn(as_coordinates(points), 3 * int(points.size()), 1e-10, &iterations, &energy,
                g_compute_bnd_energy_R4, g_compute_bnd_denergy_R4);
    correct_circle_points(points.data());
    // With obtuse triangles the energy of H3 may have no minimum.
    if (energy < 0 || !map_to_r4(points.data()))
        return self.done_if(step.give_up("the surface would run off to infinity"));
    return self.done_if(finish(step, points, iterations, true) && !run.held.was_deleted());
}
ZL_PROJECT_METHOD("dual", Geom2d, "diri-r4-cg-send", geom2d_diri_r4_cg_send, changes);
