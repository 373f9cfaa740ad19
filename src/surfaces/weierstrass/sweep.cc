// The computation of a frame. Each part of the domain is swept column by column, and each point is
// reached from a neighbour; all families get the same points and triangles in the same order:
//
//     the first line of constant u, from the bottom up; then for each column of cells
//         its bottom, from left to right; then for each cell
//             its right side upwards, its top from right to left, and its centre.
#include "devices/common/device_state.hh"
#include "surfaces/weierstrass/dedevez.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::minimal;
using namespace zl::parametric;

// ---- the numbers of the points

namespace
{

class FanNumbering
{
public:
    explicit FanNumbering(const DOMAIN_PARM *domain) : domain(domain)
    {
        for (int part = 0; part < domain->num_parts; part++) {
            const Shape shape(domain, part);
            first.push_back(first.back() + shape.v.points() + shape.u.cells() * per_column(shape));
        }
    }

    int points() const { return first.back(); }

    // For a point on one of the parameter lines.
    int operator()(int part, int i, int j) const
    {
        if (i == 0) return first[part] + j;
        const Shape shape(domain, part);
        const int su = shape.u.step, sv = shape.v.step, from_left = (i - 1) % su;
        const int bottom = first[part] + shape.v.points() + (i - 1) / su * per_column(shape);
        if (j == 0) return bottom + from_left;
        const int cell = bottom + su + (j - 1) / sv * (su + sv);
        return cell + (j - 1) % sv + su - 1 - from_left;
    }

private:
    static int per_column(const Shape &shape)
    {
        return shape.u.step + shape.v.cells() * (shape.u.step + shape.v.step);
    }

    const DOMAIN_PARM *domain;
    std::vector<int> first = {0};
};

} // namespace

/// Gives all computed grids of the model their parameter lines.
extern "C" void *dedevez_assign_cons_send()
{
    ZL_RECEIVER(DEDEVEZ);
    if (!is_usable(self->domain_parm)) return self.done();
    const FanNumbering numbering(self->domain_parm);
    assign_lines(as_explicit(self), numbering.points(), numbering);
    return self.done();
}
ZL_METHOD(Dedevez, "assign-cons-send", dedevez_assign_cons_send, changes);

// ---- the sweep

namespace
{

// While the manager draws, the user watches the paths grow.
class Progress
{
public:
    explicit Progress(const MANAGER *manager)
        : device(manager->graphic_enabled == 1 && manager->graphic ? graphic_device() : nullptr)
    {
        if (!device) return;
        single_buffer.emplace(device, G_DOUBLEBUFFER, 0);
        device->clear();
    }

    void compute_draw(const WEIER_NODE &from, const WEIER_NODE &to) const
    {
        if (!device) return;
        device->move(from.point);
        device->draw(to.point);
    }

private:
    GRAPHICDEVICE *device;
    std::optional<SavedAttribute<int>> single_buffer;
};

class Sweep
{
public:
    // The model has four boundary curves for each part.
    Sweep(DEDEVEZ *surface, GEOM2D *model, int tasks, const MANAGER *manager)
        : surface(surface), domain(surface->domain_parm), node(*surface->node), model(model),
          tasks(tasks), arguments(as_explicit(surface)), number(domain), progress(manager),
          polygon(send(Bnd_Curve, "new-instance", "polygon"))
    {
        send(polygon, "set-geom", model);
    }
    ~Sweep() { send(polygon, "delete"); }

    bool run()
    {
        node = {};
        node.last_index = -1;
        for (part = 0; part < domain->num_parts; part++)
            if (!sweep_part()) return false;
        return true;
    }

private:
    // The four curves of a part run around it counter-clockwise.
    enum Side { left, bottom, right, top };
    BND_CURVE *side(int of_part, int which) const { return curve_at(model, 4 * of_part + which); }

    bool sweep_part()
    {
        const Shape shape(domain, part);
        parameters.emplace(domain, part);
        node.u_index = -1;
        node.v_index = 1;
        if (!prepare_curves(shape) || !start()) return false;
        *surface->node_save = node;
        for (int j = 1; j < shape.v.points(); j++)
            if (!go_to(0, j)) return false;
        triangles_on_left.assign(shape.v.points() - 1, -1);
        for (int column = 0; column < shape.u.cells(); column++)
            if (!sweep_column(shape, column)) return false;
        std::ranges::copy(triangles_on_left, side(part, right)->neighbour);
        node.u_index = -1;
        node.v_index = 1;
        return true;
    }

    bool sweep_column(const Shape &shape, int column)
    {
        const int su = shape.u.step, sv = shape.v.step, i0 = column * su, i1 = i0 + su;
        resume(*surface->node_save);
        node.u_index = column;
        node.v_index = -1;
        for (int i = i0 + 1; i <= i1; i++)
            if (!go_to(i, 0)) return false;
        node.v_index = 0;
        *surface->node_save = node;
        triangles_below.assign(su, -1);
        for (int j0 = 0; j0 + 1 < shape.v.points(); j0 += sv, node.v_index++) {
            for (int j = j0 + 1; j <= j0 + sv; j++)
                if (!go_to(i1, j)) return false;
            const WEIER_NODE top_right = node;
            for (int i = i1 - 1; i > i0; i--)
                if (!go_to(i, j0 + sv)) return false;
            resume(top_right);
            if (!fill_cell(shape, i0, j0)) return false;
        }
        std::ranges::reverse_copy(triangles_below,
                                  side(part, top)->neighbour + shape.u.points() - 1 - i1);
        return true;
    }

    // The polygon runs like the curves of the part.
    bool fill_cell(const Shape &shape, int i0, int j0)
    {
        const int su = shape.u.step, sv = shape.v.step, i1 = i0 + su, j1 = j0 + sv;
        int n = 0;
        auto add = [&](int i, int j, int outside) {
            polygon->vertex[n] = number(part, i, j);
            polygon->neighbour[n++] = outside;
        };
        for (int j = j1; j > j0; j--) add(i0, j, triangles_on_left[j - 1]);
        for (int i = i0; i < i1; i++) add(i, j0, triangles_below[i - i0]);
        for (int j = j0; j < j1; j++) add(i1, j, -1);
        for (int i = i1; i > i0; i--) add(i, j1, -1);
        polygon->number_of_points = n;
        petri(surface, polygon, part, tasks);
        if (model->number_of_points != ++node.last_index + 1) return false;
        const int *fan = polygon->neighbour;
        if (i0 == 0) std::copy_n(fan, sv, side(part, left)->neighbour + shape.v.points() - 1 - j1);
        if (j0 == 0) std::copy_n(fan + sv, su, side(part, bottom)->neighbour + i0);
        std::copy_n(fan + sv + su, sv, &triangles_on_left[j0]);
        std::reverse_copy(fan + n - su, fan + n, triangles_below.begin());
        return true;
    }

    static bool resize(BND_CURVE *curve, int points)
    {
        curve->number_of_points = 0;
        if (!send(curve, "list-alloc", std::max(points, curve->max_number_of_points))) return false;
        curve->number_of_points = points;
        return true;
    }

    bool prepare_curves(const Shape &shape)
    {
        const int last_i = shape.u.points() - 1, last_j = shape.v.points() - 1;
        auto lay = [&](Side which, int i, int j, int di, int dj) {
            BND_CURVE *curve = side(part, which);
            if (!resize(curve, 1 + (di ? last_i : last_j))) return false;
            send(curve, "set-geom", model);
            for (int k = 0; k < curve->number_of_points; k++)
                curve->vertex[k] = number(part, i + k * di, j + k * dj);
            return true;
        };
        return resize(polygon, 2 * (shape.u.step + shape.v.step)) && lay(left, 0, last_j, 0, -1) &&
               lay(bottom, 0, 0, 1, 0) && lay(right, last_i, 0, 0, 1) &&
               lay(top, last_i, last_j, -1, 0);
    }

    // ---- from point to point

    void resume(const WEIER_NODE &earlier)
    {
        const int last_index = node.last_index;
        node = earlier;
        node.last_index = last_index;
    }

    bool aim_at(int i, int j)
    {
        node.z = arguments.at(part, i, j, parameters->u[i], parameters->v[j]);
        return is_finite(node.z);
    }

    bool compute_from(WEIER_NODE &previous)
    {
        node.last_index++;
        return bool(send(surface, "compute-node", &previous, &node, tasks));
    }

    bool go_to(int i, int j)
    {
        WEIER_NODE previous = node;
        if (!aim_at(i, j) || !compute_from(previous)) return false;
        progress.compute_draw(previous, node);
        return true;
    }

    bool start()
    {
        if (!aim_at(0, 0) || !set_constants()) return false;
        WEIER_NODE previous = node;
        return compute_from(previous);
    }

    // The first part begins in the origin, every other at a corner of an earlier one.
    bool set_constants()
    {
        if (surface->task == G_TASK_EXPLICIT) return true;
        const COMPLEX_FUNCTION first_root = surface->weier_newton_init;
        if (part == 0) return !first_root || survives([&] { node.w = first_root(node.z); });
        const int n = corner_at(node.z);
        if (n < 0) return report_lost_part();
        if (tasks & G_TASK_GEOMETRY) {
            const GEOM2D *real = grid(surface->geometry), *imaginary = grid(surface->conjugate);
            node.sum_x = {real->x[n], imaginary->x[n]};
            node.sum_y = {real->y[n], imaginary->y[n]};
            node.sum_z = {real->z[n], imaginary->z[n]};
        }
        const GEOM2D *roots = grid(surface->newton);
        node.w = tasks & G_TASK_NEWTON ? Complex(roots->x[n], roots->y[n]) : 0;
        return true;
    }

    int corner_at(Complex z) const
    {
        constexpr double tolerance = 1e-4;
        const GEOM2D *plane = grid(surface->domain);
        for (int earlier = part - 1; earlier >= 0; earlier--)
            for (int which : {left, bottom, right, top}) {
                const BND_CURVE *curve = side(earlier, which);
                for (int n : {curve->vertex[0], curve->vertex[curve->number_of_points - 1]})
                    if (std::abs(z.re - plane->x[n]) < tolerance &&
                        std::abs(z.im - plane->y[n]) < tolerance)
                        return n;
            }
        return -1;
    }

    bool report_lost_part() const
    {
        printf("setconst: part = %d\n", part);
        error("dedevez setconst: wrong sequence of parts\n");
        fprintf(stderr, "looking for %f/%f\n", node.z.re, node.z.im);
        send(grid(surface->domain), "show-send");
        return false;
    }

    GEOM2D *grid(const CHAIN *family) const { return present_grid(surface, family); }

    DEDEVEZ *surface;
    const DOMAIN_PARM *domain;
    WEIER_NODE &node;
    GEOM2D *model;
    int tasks;
    Arguments arguments;
    FanNumbering number;
    Progress progress;
    BND_CURVE *polygon;

    int part = 0;
    std::optional<Parameters> parameters;
    std::vector<int> triangles_on_left, triangles_below; // of the cells that come next, or -1
};

// ---- a frame

// What the task needs and is not there yet. Everything depends on the roots, if there are any.
int tasks_to_compute(const DEDEVEZ *surface)
{
    const int roots = surface->weier_newton_init ? G_TASK_NEWTON : 0;
    int tasks = G_TASK_DOMAIN;
    switch (surface->task) {
    case G_TASK_GEOMETRY:
        tasks |= G_TASK_GEOMETRY | G_TASK_GAUSS | roots;
        break;
    case G_TASK_GAUSS:
        tasks |= G_TASK_GAUSS | roots;
        break;
    case G_TASK_NEWTON:
        tasks |= roots;
        break;
    case G_TASK_EXPLICIT:
        tasks |= G_TASK_EXPLICIT;
        break;
    case G_TASK_DOMAIN:
        break;
    default:
        return 0;
    }
    const int points = FanNumbering(surface->domain_parm).points();
    auto is_there = [=](const CHAIN *family) {
        const GEOM2D *grid = present_grid(surface, family);
        return grid && grid->number_of_points == points;
    };
    if (is_there(surface->domain)) tasks &= ~G_TASK_DOMAIN;
    if (!(tasks & G_TASK_NEWTON) && is_there(surface->gauss)) tasks &= ~G_TASK_GAUSS;
    return tasks;
}

// Answers whether all of them exist.
bool empty_grids(const DEDEVEZ *surface, int tasks)
{
    if (tasks & G_TASK_NEWTON) tasks |= G_TASK_GAUSS | G_TASK_GEOMETRY;
    for (const Family &family : families) {
        if (!(tasks & family.tasks)) continue;
        GEOM2D *grid = present_grid(surface, surface->*family.chain);
        if (!grid || !own_points(grid)) return false;
        send(grid, "reset");
        forget_refinement(grid);
    }
    return true;
}

bool provide_curves(GEOM2D *grid, const DOMAIN_PARM *domain)
{
    const int count = 4 * domain->max_parts;
    if (curve_count(grid) == count && int(curves_of(grid).size()) == count) return true;
    refer(grid->bnd_curve, nullptr);
    grid->bnd_curve = send(List_Of_Inst, "new-instance", "bnd");
    return grid->bnd_curve && send(grid->bnd_curve, "list-alloc", count, Bnd_Curve, "");
}

void share_curves_and_lines(DEDEVEZ *surface, GEOM2D *model, int tasks)
{
    send(surface, "assign-cons-send");
    for (const Family &family : families) {
        if (!(tasks & family.tasks)) continue;
        GEOM2D *grid = present_grid(surface, surface->*family.chain);
        if (grid != model) {
            send(model, "softcopy-bnd-curve", grid);
            send(model, "softcopy-lines", grid);
        }
        send(grid, "assign-bnd-send");
    }
}

bool can_compute(DEDEVEZ *surface, int tasks)
{
    if (tasks & G_TASK_EXPLICIT)
        return Formulas(as_explicit(surface)) ||
               error("dedevez_compute_send: no functions for tskExplicit");
    return tasks == G_TASK_DOMAIN || has_data(surface);
}

bool compute_frame(DEDEVEZ *surface, const MANAGER *manager)
{
    if (!send(surface, "is-on-frame"))
        printf("compute: WARNING: ruler time != frame button time\n");
    GEOM2D *model = present_grid(surface, surface->model);
    if (model && model->number_of_points) return true;
    if (!is_usable(surface->domain_parm)) return error("dedevez_compute_send: no parameter domain");
    const int tasks = tasks_to_compute(surface);
    if (!tasks) return true;
    if (!can_compute(surface, tasks)) return false;
    if (!model || !empty_grids(surface, tasks) || !provide_curves(model, surface->domain_parm))
        return error("dedevez_compute_send: no grids for this frame");
    forget_curvature(surface);
    if (!Sweep(surface, model, tasks, manager).run()) {
        empty_grids(surface, tasks);
        return false;
    }
    if (surface->weier_correct) survives([=] { surface->weier_correct(surface); });
    share_curves_and_lines(surface, model, tasks);
    surface::drop_reflected_copies(as_surface(surface), 1);
    return true;
}

} // namespace

/// Computes the frame at the present time, unless its model has points already: with
/// G_TASK_GEOMETRY all families, with other tasks only those that the model needs. Returns the
/// receiver, or NULL after a report; the frame is then still empty.
extern "C" void *dedevez_compute_send()
{
    ZL_RECEIVER(DEDEVEZ);
    if (!surface::series_in(self->model)) {
        printf("dedevez_compute_send: no model for compute\n");
        animation::ask_for_task_file();
        return self.done(nullptr);
    }
    const MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("am_compute_send: can't get mgr");
    const bool lacks_roots = self->task == G_TASK_NEWTON && !self->weier_newton_init;
    if (lacks_roots) send(self, "set-task", G_TASK_DOMAIN);
    const bool computed = compute_frame(self, manager);
    if (lacks_roots) send(self, "set-task", G_TASK_NEWTON);
    return self.done_if(computed);
}
ZL_METHOD(Dedevez, "compute-send", dedevez_compute_send, changes);
