// The computation of an Explicit: the grid of its domain, and the image of that under one of the
// built-in maps or under its formulas.
#include <numbers>

#include "geom2d/build/grids.hh"
#include "math/numerics/complex_trap.hh"
#include "surfaces/explicit/explicit.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::parametric;
using std::numbers::pi;

// ---- the maps

namespace
{

struct Settings {
    double time;
    const int *whole;
    const double *real;
};

// A round surface that circles the z axis once in the course of time.
Vec3 graph(const Settings &s, double u, double v)
{
    const double turn = 2 * pi * s.time, d = s.real[1];
    const double x = std::cos(u + d) * std::cos(v) + 2, y = d * std::sin(u + d) * std::cos(v) + 2;
    return {x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn),
            s.real[0] * std::sin(v)};
}

Vec3 theta_shift(const Settings &settings, double u, double v)
{
    const double c = settings.real[0], q = std::sqrt(c * c - 1), s = pi * u / c * q;
    const double stretch = std::cosh(std::asinh(1 / q)), sine2 = std::pow(std::sin(s), 2);
    const double cosine = (sine2 * stretch / q - std::cos(s)) /
                          (std::pow(std::cos(s), 2) + sine2 * stretch * stretch);
    return {pi * u, pi * u + 2 * std::acos(std::clamp(cosine, -1.0, 1.0)), v};
}

// From the catenoid, at 0, to the helicoid, at 1.
Vec3 kat_hel(const Settings &s, double u, double v)
{
    const double cosine = std::cos(s.real[0] * pi / 2), sine = std::sin(s.real[0] * pi / 2);
    const double radius = cosine * std::cosh(v) + sine * std::sinh(v);
    return {radius * std::cos(u), radius * std::sin(u), v * cosine + u * sine};
}

// A hyperbolic paraboloid, whose quadrilateral over the unit square has the angle beta in it.
Vec3 smyth(const Settings &s, double u, double v)
{
    const int order = s.whole[0];
    const double size = s.real[0], beta = s.real[1];
    printf("order = %d, size = %f, PI/beta2 = %f\n", order, size, pi / beta);
    const double t = std::pow(std::tan(beta), 2), k = std::pow(std::cos(pi / order), 2);
    const double ratio = std::sqrt(k * (1 + t) / (t * t - k * t * (1 + t)));
    const double a1 = size * ratio / (1 + ratio), a2 = size / (1 + ratio), c = a1 * std::tan(beta);
    printf("PI/eta = %f\n", pi / std::acos(c * c / (std::hypot(a1, c) * std::hypot(a2, c))));
    return {a1 * u, a2 * v, c * u * v};
}

Vec3 from_3_sphere(std::array<double, 4> point)
{
    Vec3 image;
    g_proj_stereo(image, point.data());
    return image;
}

// A helicoid of the 3-sphere.
Vec3 s3wendel(const Settings &s, double u, double v)
{
    const double a = s.real[0];
    return from_3_sphere({std::sin(v) * std::sin(a * u), std::cos(v) * std::cos(u),
                          std::cos(v) * std::sin(u), std::sin(v) * std::cos(a * u)});
}

// The lines of constant v are fibres of the Hopf map.
Vec3 hopftorus(const Settings &s, double u, double v)
{
    const double sine = std::sin(s.real[0]), cosine = std::cos(s.real[0]);
    return from_3_sphere({sine * std::sin(u), cosine * std::cos(u + v), cosine * std::sin(u + v),
                          sine * std::cos(u)});
}

constexpr struct BuiltIn {
    std::string_view name;
    Vec3 (*map)(const Settings &, double u, double v);
    int wholes, reals; // the parameters that it needs
} built_ins[] = {{"graph", graph, 0, 2},       {"theta_shift", theta_shift, 0, 1},
                 {"kat_hel", kat_hel, 0, 1},   {"smyth", smyth, 1, 2},
                 {"s3wendel", s3wendel, 0, 1}, {"hopftorus", hopftorus, 0, 1}};

// The map of a surface, as it is at the present time.
class Map
{
public:
    explicit Map(const EXPLICIT *surface)
        : parm(surface->time_parm), settings{*surface->time, parm->int_parm, parm->double_parm},
          formulas(surface)
    {
        for (const BuiltIn &known : built_ins)
            if (known.name == surface->name) built_in = &known;
    }

    // If not, it is reported.
    bool is_complete() const
    {
        if (!built_in)
            return formulas || error("explicit_compute_explicit: no coordinate functions");
        return (parm->n_int >= built_in->wholes && parm->n_double >= built_in->reals) ||
               error(
                   Report("explicit_compute_explicit: %s needs %d integer and %d double parameters",
                          built_in->name.data(), built_in->wholes, built_in->reals));
    }

    Vec3 operator()(double u, double v)
    {
        return built_in ? built_in->map(settings, u, v) : formulas(u, v);
    }

    // Formulas are much faster for a whole grid. Answers false for the other maps.
    bool on_grid(const Parameters &at, double *out)
    {
        if (!built_in) formulas.on_grid(at, out);
        return !built_in;
    }

private:
    const TIME_PARM *parm;
    Settings settings;
    Formulas formulas;
    const BuiltIn *built_in = nullptr;
};

} // namespace

/// Sets point `k` of a grid to the image of (u, v). The names "graph", "theta_shift", "kat_hel",
/// "smyth", "s3wendel" and "hopftorus" choose built-in maps; surfaces of other names use their
/// formulas. Subclasses may answer this with a map of their own. Returns the receiver, or NULL.
extern "C" void *explicit_compute_explicit(GEOM2D *grid, int k, double u, double v)
{
    ZL_RECEIVER(EXPLICIT);
    if (!grid || k < 0 || k >= grid->max_number_of_points)
        return self.fail("explicit_compute_explicit: no such point");
    Map map(self);
    if (!map.is_complete()) return self.done(nullptr);
    put_point(grid, k, map(u, v));
    return self.done();
}
ZL_METHOD(Explicit, "compute-explicit", explicit_compute_explicit, METHOD_UPDATES);

// ---- the grids

namespace
{

// A row for each u. Its first side is the first row, backwards.
struct DomainGrid : QuadrangleGrid {
    int side_length(int side) const { return QuadrangleGrid::side_length((side + 3) % 4); }
    int side_point(int side, int k) const { return QuadrangleGrid::side_point((side + 3) % 4, k); }

    // Triangle 0 or 1 of a cell; -1 outside.
    int triangle(int row, int column, int half) const
    {
        const bool inside = row >= 0 && row < rows - 1 && column >= 0 && column < columns - 1;
        return inside ? 2 * (row * (columns - 1) + column) + half : -1;
    }

    int side_triangle(int side, int k) const
    {
        return side == 0   ? triangle(0, columns - 2 - k, 0)
               : side == 1 ? triangle(k, 0, 0)
               : side == 2 ? triangle(rows - 2, k, 1)
                           : triangle(rows - 2 - k, columns - 2, 1);
    }
};

bool check_geom2d_mem(GEOM2D *geom, const DomainGrid &grid)
{
    return make_curves(geom, grid) && make_room(geom, grid, 2) && geom->neighbour;
}

// All neighbours are known without a search, so that this takes no longer than a copy would.
void make_geom2d_conn(GEOM2D *geom, const DomainGrid &grid)
{
    auto filler = [](INT3 *next) {
        return [next](int a, int b, int c) mutable {
            int *triple = *next++;
            triple[0] = a, triple[1] = b, triple[2] = c;
        };
    };
    grid.list_triangles(filler(geom->vertex));
    auto link = filler(geom->neighbour);
    for (int i = 0; i < grid.rows - 1; i++)
        for (int j = 0; j < grid.columns - 1; j++) {
            link(grid.triangle(i, j, 1), grid.triangle(i - 1, j, 1), grid.triangle(i, j - 1, 1));
            link(grid.triangle(i + 1, j, 0), grid.triangle(i, j + 1, 0), grid.triangle(i, j, 0));
        }
    forget_refinement(geom);
    for (int side = 0; side < grid.sides; side++) {
        BND_CURVE *curve = curve_at(geom, side);
        for (int k = 0; k < grid.side_length(side); k++) {
            curve->vertex[k] = grid.side_point(side, k);
            curve->neighbour[k] = grid.side_triangle(side, k);
        }
    }
}

// ---- a frame

bool has_own_map(const EXPLICIT *surface)
{
    const METHOD *method = send(surface, "find-method", "compute-explicit");
    return method && method->function == ZL_ENTRY(explicit_compute_explicit);
}

// The points are gathered apart from the grids, which keep their old ones after a failure.
class Frame
{
public:
    explicit Frame(EXPLICIT *surface) : surface(surface), parameters(surface->domain_parm, 0)
    {
        grid.rows = int(parameters.u.size());
        grid.columns = int(parameters.v.size());
    }

    bool compute(GEOM2D *plane, GEOM2D *image)
    {
        if (!find_arguments()) return false;
        const bool is_direct = has_own_map(surface);
        if (is_direct && !find_points()) return false;
        for (GEOM2D *geom : {plane, image}) {
            if (!check_geom2d_mem(geom, grid)) return error("explicit_compute_send: no memory");
            make_geom2d_conn(geom, grid);
        }
        for_each_argument([&](int k, COMPLEX z) {
            put_point(plane, k, {z.re, z.im, 0});
            if (is_direct)
                put_point(image, k, point(k));
            else
                send(surface, "compute-explicit", image, k, z.re, z.im);
        });
        for (GEOM2D *geom : {plane, image}) send(geom, "assign-bnd-send");
        return true;
    }

private:
    template <class Visit> void for_each_argument(Visit visit) const
    {
        int k = 0;
        for (double u : parameters.u)
            for (double v : parameters.v) {
                visit(k, mapped.empty() ? COMPLEX{u, v} : mapped[k]);
                k++;
            }
    }

    Vec3 point(int k) const
    {
        return {points[k], points[grid.points() + k], points[2 * grid.points() + k]};
    }

    bool find_arguments()
    {
        return !surface->compute_arg || survives([&] {
            for (double u : parameters.u)
                for (double v : parameters.v) mapped.push_back(mapped_argument(surface, 0, u, v));
        });
    }

    bool find_points()
    {
        Map map(surface);
        if (!map.is_complete()) return false;
        const long n = grid.points();
        if (long(points.size()) < 3 * n) points.resize(3 * n);
        if (!mapped.empty() || !map.on_grid(parameters, points.data()))
            for_each_argument([&](int k, COMPLEX z) {
                const Vec3 p = map(z.re, z.im);
                for (int c = 0; c < 3; c++) points[c * n + k] = p[c];
            });
        int k = 0;
        while (k < n && is_finite(point(k))) k++;
        return k == n ||
               error(Report("explicit_compute_send: %s has no finite point for u = %g, v = %g",
                            surface->name, parameters.u[k / grid.columns],
                            parameters.v[k % grid.columns]));
    }

    EXPLICIT *surface;
    Parameters parameters;
    DomainGrid grid = {};
    std::vector<COMPLEX> mapped; // with an argument map only
    static inline std::vector<double>
        points; // all x, all y, all z; the room is kept for the next frame
};

} // namespace

/// Computes the domain and the surface of the frame at the present time, from the first part of the
/// domain. Returns the receiver, or NULL. Where the map has a pole, or a parameter is out of its
/// range, that is reported and the frame stays as it was.
extern "C" void *explicit_compute_send()
{
    ZL_RECEIVER(EXPLICIT);
    EXPLICIT *surface = self;
    if (surface->num_of_frames < 1) return animation::ask_for_task_file(), self.done(nullptr);
    if (!is_usable(surface->domain_parm))
        return self.fail("explicit_compute_send: no parameter domain");
    GEOM2D *plane = present_grid(surface, surface->domain);
    GEOM2D *image = present_grid(surface, surface->geometry);
    if (!plane || !image) return self.fail("explicit_compute_send: no grids for this frame");
    if (surface->domain_parm->num_parts > 1)
        printf("geom2d_compute_send: only one part supported\n");
    if (!Frame(surface).compute(plane, image)) return self.done(nullptr);
    surface::drop_reflected_copies(as_surface(surface), 1);
    // Hidden lines, too: those of a refined grid would not fit.
    if (image->hor || image->flag & (GEOM2D_SHOW_HOR | GEOM2D_SHOW_VER))
        send(self, "assign-cons-send");
    return self.done();
}
ZL_METHOD(Explicit, "compute-send", explicit_compute_send, changes);
