// The grids of a parameter domain: how many points a part has, and where they lie.
#pragma once

#include <vector>

#include "geom2d/surface/surface.hh"
#include "zolpa/surfaces/explicit.h"

namespace zl::parametric
{

ZL_UPCAST(as_explicit, EXPLICIT, z_fun);
using surface::as_surface;

// One direction of a part. Its lines lie at the multiples of `step`.
struct Axis {
    int lines, step;

    int cells() const { return lines - 1; }
    int points() const { return cells() * step + 1; }
};

struct Shape {
    Axis u, v;
    bool is_triangle = false; // both directions are alike, and each line is shorter than the last

    Shape(Axis u, Axis v, bool is_triangle) : u(u), v(v), is_triangle(is_triangle) {}
    Shape(const DOMAIN_PARM *domain, int part)
        : u{domain->num_u_lines[part], domain->num_u_sub[part] + 1}, v{domain->num_v_lines[part],
                                                                       domain->num_v_sub[part] + 1}
    {
    }

    // Of the line that begins at point `at` of the other direction.
    int line_length(Axis along, int at) const { return along.points() - (is_triangle ? at : 0); }
};

// Whether there are parts, and all have cells, but not too many. Clients fill domains, and a file
// may have ended in the middle of one: nothing else here may be used before this has been asked.
bool is_usable(const DOMAIN_PARM *domain);

// How many points "list-alloc" makes room for in each grid. 0 for a domain that is not usable.
int reserved_points(const DOMAIN_PARM *domain);

// The parameters of the points of a part, at the present time.
struct Parameters {
    std::vector<double> u, v;

    Parameters(const DOMAIN_PARM *domain, int part);
};

// The same for one point.
double u_at(const DOMAIN_PARM *domain, int part, int i);
double v_at(const DOMAIN_PARM *domain, int part, int j);

// The argument of a surface that is not in the catalogue.
inline COMPLEX mapped_argument(EXPLICIT *surface, int part, double u, double v)
{
    return surface->compute_arg ? surface->compute_arg(surface, part, u, v) : COMPLEX{u, v};
}

// The grid of a family at the present time, or NULL.
template <class Record> GEOM2D *present_grid(const Record *owner, const CHAIN *family)
{
    const TIMESTEP *step = surface::step_at(family, *owner->time);
    return step ? geom2d::as_geom2d(step->post_object) : nullptr;
}

} // namespace zl::parametric
