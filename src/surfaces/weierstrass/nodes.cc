// What a computation does at one point of the domain and in one cell, for each of the families.
#include "projects/project.hh"
#include "surfaces/catalogue/catalogue.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::minimal;

namespace
{

Vec3 in_plane(Complex z)
{
    return {z.re, z.im, 0};
}

// The point of the unit sphere whose stereographic image is point n of the Gauss image.
Vec3 normal_from(const GEOM2D *gauss, int n)
{
    const double p = gauss->x[n], q = gauss->y[n], r2 = p * p + q * q;
    return Vec3(2 * p, 2 * q, r2 - 1) * (1 / (r2 + 1));
}

bool has_point(const GEOM2D *grid, int n)
{
    return grid && n < grid->number_of_points;
}

bool make_room(GEOM2D *grid, int points, int elements)
{
    if (points > grid->max_number_of_points || elements > grid->max_number_of_elements)
        triang::grow(grid, 2 * points, 2 * elements);
    return points <= grid->max_number_of_points && elements <= grid->max_number_of_elements &&
           grid->z;
}

std::string place(const char *complaint, Complex z)
{
    return format("dedevez: %s at z = (%f | %f)", complaint, z.re, z.im);
}

} // namespace

// ---- points

GEOM2D *minimal::append_point(DEDEVEZ *surface, const CHAIN *family, const Vec3 &point,
                              WEIER_NODE *node)
{
    if (!std::isfinite(dot(point, point))) return error(place("no finite value", node->z).c_str());
    GEOM2D *grid = present_grid(surface, family);
    if (!grid || !make_room(grid, grid->number_of_points + 1, 0))
        return error("dedevez: no room for the points of this frame");
    put_point(grid, grid->number_of_points++, point);
    point.copy_to(node->point);
    return grid;
}

/// Appends the argument of a node to the domain.
extern "C" void *dedevez_compute_domain(WEIER_NODE *node)
{
    ZL_RECEIVER(DEDEVEZ);
    return self.done_if(append_point(self, self->domain, in_plane(node->z), node));
}
ZL_METHOD(Dedevez, "compute-domain", dedevez_compute_domain, changes);

/// Evaluates the Gauss map at a node, and appends the value to the Gauss image.
extern "C" void *dedevez_compute_gauss(WEIER_NODE *node)
{
    ZL_RECEIVER(DEDEVEZ);
    const COMPLEX_FUNCTION g = self->weier_g;
    const bool is_karl = self->weier_type == WEIER_KARL;
    if (!g || (!is_karl && self->weier_type != WEIER_HERMANN))
        return self.fail("dedevez: unknown type of weier_f\n");
    if (active != self) activate(self);
    return self.done_if(
        survives([=] { node->g = is_karl ? g(node->z) : on_curve(g)(node->z, node->w); }) &&
        append_point(self, self->gauss, in_plane(node->g), node));
}
ZL_METHOD(Dedevez, "compute-gauss", dedevez_compute_gauss, changes);

/// Integrates from one node to the next, and appends the point to the surface and to its conjugate,
/// with the normal that the Gauss image has for it. Both nodes get the new sums.
extern "C" void *dedevez_compute_surface(WEIER_NODE *prev, WEIER_NODE *node)
{
    ZL_RECEIVER(DEDEVEZ);
    if (!self->coord_x || !self->coord_y || !self->coord_z)
        return self.fail("dedevez: unknown type of weier_f\n");
    if (active != self) activate(self);
    std::optional<Values<3>> gain;
    if (!survives([&] { gain = integrate_coordinates(self, prev->z, node->z); }))
        return self.done(nullptr);
    if (!gain) return self.fail(place("the integral does not converge", node->z).c_str());
    const Complex x = node->sum_x = prev->sum_x = prev->sum_x + (*gain)[0];
    const Complex y = node->sum_y = prev->sum_y = prev->sum_y + (*gain)[1];
    const Complex z = node->sum_z = prev->sum_z = prev->sum_z + (*gain)[2];
    GEOM2D *conjugate = append_point(self, self->conjugate, {x.im, y.im, z.im}, node);
    GEOM2D *surface = conjugate ? append_point(self, self->geometry, {x.re, y.re, z.re}, node) : 0;
    if (!surface) return self.done(nullptr);
    const GEOM2D *gauss = present_grid<DEDEVEZ>(self, self->gauss);
    for (GEOM2D *grid : {surface, conjugate}) {
        const int n = grid->number_of_points - 1;
        if (!grid->normal && !resize_vectors(grid->normal, grid->max_number_of_points))
            return self.fail("dedevez_compute_surface: can't allocate memory for normals");
        grid->flag &= ~GEOM2D_NORMALS_VALID;
        if (!has_point(gauss, n)) continue;
        grid->flag |= GEOM2D_NORMALS_VALID;
        normal_from(gauss, n).copy_to(grid->normal[n]);
    }
    return self.done();
}
ZL_METHOD(Dedevez, "compute-surface", dedevez_compute_surface, changes);

/// Appends the value of the three formulas at a node to the surface. That is the work of Explicit,
/// as a report says at the first point.
extern "C" void *dedevez_compute_explicit(WEIER_NODE *node)
{
    ZL_RECEIVER(DEDEVEZ);
    if (!has_point(present_grid<DEDEVEZ>(self, self->geometry), 0))
        error("dedevez_compute_explicit: please use Explicit instead of Dedevez for explicit "
              "surfaces");
    parametric::Formulas formulas(as_explicit(self));
    if (!formulas) return self.fail("dedevez_compute_send: no functions for tskExplicit");
    GEOM2D *grid = append_point(self, self->geometry, formulas(node->z.re, node->z.im), node);
    if (grid) grid->flag &= ~GEOM2D_NORMALS_VALID;
    return self.done_if(grid);
}
ZL_PROJECT_METHOD("dedevez", Dedevez, "compute-explicit", dedevez_compute_explicit, changes);

/// Appends the point of `node` to the families of a set of tasks; `prev` is where the path comes
/// from. Returns the receiver, or NULL after a report.
extern "C" void *dedevez_compute_node(WEIER_NODE *prev, WEIER_NODE *node, int tasks)
{
    ZL_RECEIVER(DEDEVEZ);
    auto takes = [&](int task) { return std::exchange(tasks, tasks & ~task) & task; };
    if (takes(G_TASK_DOMAIN) && !send(self, "compute-domain", node)) return self.done(nullptr);
    if (tasks == G_TASK_EXPLICIT) return self.done(send(self, "compute-explicit", node));
    if ((takes(G_TASK_NEWTON) && !send(self, "compute-newton", prev, node)) ||
        (takes(G_TASK_GAUSS) && !send(self, "compute-gauss", node)) ||
        (takes(G_TASK_GEOMETRY) && !send(self, "compute-surface", prev, node)))
        return self.done(nullptr);
    if (tasks) return self.fail(Report("dedevez_compute_node: unknown task %d", tasks));
    return self.done();
}
ZL_METHOD(Dedevez, "compute-node", dedevez_compute_node, changes);

// ---- cells

void compute_vertex_and_neighbour(DEDEVEZ *surface, GEOM2D *grid, BND_CURVE *polygon, int centre,
                                  int first, int count, int part)
{
    if (grid->max_number_of_elements < first + count || !grid->neighbour)
        return void(error("petri: no more space for 'connec'\n"));
    const int turned = surface->domain_parm->flag[part] != 0;
    for (int i = 0; i < count; i++) {
        const int next = (i + 1) % count, outside = polygon->neighbour[i];
        int *vertex = grid->vertex[first + i], *neighbour = grid->neighbour[first + i];
        vertex[turned] = polygon->vertex[i];
        vertex[!turned] = polygon->vertex[next];
        vertex[2] = centre;
        neighbour[turned] = first + next;
        neighbour[!turned] = first + (i + count - 1) % count;
        neighbour[2] = outside;
        if (outside >= 0) grid->neighbour[outside][2] = first + i;
    }
}

void petri(DEDEVEZ *surface, BND_CURVE *polygon, int part, int tasks)
{
    const int count = polygon->number_of_points;
    const int centre = polygon->geom->number_of_points, first = polygon->geom->number_of_elements;
    GEOM2D *grids[std::size(families)] = {};
    for (size_t k = 0; k < std::size(families); k++) {
        if (!(tasks & families[k].tasks)) continue;
        grids[k] = present_grid(surface, surface->*families[k].chain);
        if (!grids[k] || !make_room(grids[k], centre + 1, first + count) || !grids[k]->neighbour)
            return void(error("petri: no more space for 'connec'\n"));
    }
    const GEOM2D *gauss = present_grid(surface, surface->gauss);
    for (GEOM2D *grid : grids) {
        if (!grid) continue;
        compute_vertex_and_neighbour(surface, grid, polygon, centre, first, count, part);
        Vec3 sum;
        for (int i = 0; i < count; i++) sum += point_at(grid, polygon->vertex[i]);
        put_point(grid, centre, sum * (1.0 / count));
        grid->number_of_points++;
        grid->number_of_elements += count;
    }
    for (const CHAIN *family : {surface->geometry, surface->conjugate})
        if (GEOM2D *grid = present_grid(surface, family);
            tasks & G_TASK_GEOMETRY && grid->normal && has_point(gauss, centre))
            normal_from(gauss, centre).copy_to(grid->normal[centre]);
    for (int i = 0; i < count; i++) polygon->neighbour[i] = first + i;
}
