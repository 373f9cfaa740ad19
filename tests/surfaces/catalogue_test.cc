// Every member of the catalogue, with its own task file.
#include "surfaces/catalogue/catalogue.hh"

#include "surfaces/minimal.hh"

using namespace zl;
using namespace zl::test;

namespace
{

std::vector<std::string> names()
{
    std::vector<std::string> all;
    for (const Member *member : catalogue())
        for (const char *name : {member->name, member->other_name})
            if (name && member->has_data()) all.push_back(name);
    return all;
}

double quantile(std::vector<double> values, double share)
{
    std::ranges::sort(values);
    return values.at(size_t(share * (values.size() - 1)));
}

// What the points of the grids say, by central differences, of all inner points.
struct Defects {
    std::vector<double> mean_curvature; // as a share of the larger principal curvature
    std::vector<double> stretch;        // of the conjugate against the surface
    std::vector<double> tilt;           // of the stored normal

    explicit Defects(const Minimal &surface)
    {
        const GEOM2D *grid = surface.grid(), *conjugate = surface.grid(&DEDEVEZ::conjugate);
        const std::vector<CONS *> lines = lines_of(grid->hor);
        const DOMAIN_PARM *domain = surface->domain_parm;
        for (int part = 0, first = 0; part < domain->num_parts;
             first += domain->num_u_lines[part++])
            for (int i = first + 1; i < first + domain->num_u_lines[part] - 1; i++)
                for (int j = 1; j < domain->num_v_lines[part] - 1; j++)
                    measure(grid, conjugate,
                            [&](int di, int dj) { return lines[i + di]->vertex[j + dj]; });
    }

    void measure(const GEOM2D *grid, const GEOM2D *conjugate, auto number)
    {
        auto p = [&](int di, int dj) { return point_at(grid, number(di, dj)); };
        auto q = [&](int di, int dj) { return point_at(conjugate, number(di, dj)); };
        const Vec3 xu = (p(1, 0) - p(-1, 0)) * 0.5, xv = (p(0, 1) - p(0, -1)) * 0.5;
        const double area = length(cross(xu, xv));
        const Vec3 n = cross(xu, xv) * (1 / area);
        const double uu = dot(n, p(1, 0) + p(-1, 0) - 2 * p(0, 0));
        const double vv = dot(n, p(0, 1) + p(0, -1) - 2 * p(0, 0));
        const double uv = dot(n, p(1, 1) + p(-1, -1) - p(1, -1) - p(-1, 1)) / 4;
        const double h =
            (uu * dot(xv, xv) - 2 * uv * dot(xu, xv) + vv * dot(xu, xu)) / (2 * area * area);
        const double k = (uu * vv - uv * uv) / (area * area);
        mean_curvature.push_back(std::abs(h) / (std::abs(h) + std::sqrt(h * h - k)));
        stretch.push_back(std::abs(length(q(1, 1) - q(-1, -1)) / length(p(1, 1) - p(-1, -1)) - 1));
        tilt.push_back(length(cross(n, Vec3(grid->normal[number(0, 0)]))));
    }
};

double extent(const GEOM2D *grid)
{
    double largest = 0;
    for (int i = 0; i < grid->number_of_points; i++)
        largest = std::max(largest, length(point_at(grid, i)));
    return largest;
}

// Where two parts have the same points of the domain on the same sheet, the surface has no gap; or
// one that is a period, and so the same all along.
void expect_no_gaps(const Minimal &surface, bool has_periods)
{
    const GEOM2D *grid = surface.grid(), *domain = surface.grid(&DEDEVEZ::domain);
    const GEOM2D *roots = surface->weier_newton_init ? surface.grid(&DEDEVEZ::newton) : domain;
    const std::vector<BND_CURVE *> curves = active_curves_of(grid);
    const double tolerance = 1e-4 * extent(grid);
    for (size_t a = 0; a < curves.size(); a++)
        for (size_t b = a / 4 * 4 + 4; b < curves.size(); b++) {
            const int last = curves[a]->number_of_points - 1;
            if (curves[b]->number_of_points != last + 1) continue;
            std::vector<Vec3> gaps;
            for (int i = 0; i <= last; i++)
                for (int j : {i, last - i})
                    if (const int m = curves[a]->vertex[i], n = curves[b]->vertex[j];
                        length(point_at(domain, m) - point_at(domain, n)) < 1e-12 &&
                        length(point_at(roots, m) - point_at(roots, n)) < 1e-5)
                        gaps.push_back(point_at(grid, m) - point_at(grid, n));
            for (const Vec3 &gap : gaps)
                ASSERT_LT(length(has_periods ? gap - gaps[0] : gap), tolerance) << a << " " << b;
        }
}

// Computes it twice, the second time with a grid that is twice as fine.
void expect_minimal(Minimal &surface, bool has_periods = false)
{
    ASSERT_TRUE(surface.compute()) << surface.output;
    EXPECT_FALSE(surface.said("ERROR") || surface.said("newton")) << surface.output;
    EXPECT_TRUE(is_consistent(surface.grid()));
    expect_no_gaps(surface, has_periods);
    const Defects coarse(surface);
    const double size = extent(surface.grid());

    DOMAIN_PARM *domain = surface->domain_parm;
    for (int part = 0; part < domain->num_parts; part++)
        for (int *lines : {domain->num_u_lines, domain->num_v_lines})
            lines[part] = 2 * lines[part] - 1;
    ASSERT_TRUE(surface.compute()) << surface.output;
    const Defects fine(surface);
    EXPECT_NEAR(extent(surface.grid()), size, 0.02 * size);
    EXPECT_LT(quantile(fine.mean_curvature, 0.9), 0.03);
    EXPECT_LT(quantile(fine.mean_curvature, 0.5),
              0.5 * quantile(coarse.mean_curvature, 0.5) + 1e-5);
    EXPECT_LT(quantile(fine.stretch, 0.9), 0.02);
    EXPECT_LT(quantile(fine.stretch, 1), 0.3) << "a jump";
    EXPECT_LT(quantile(fine.tilt, 1), 0.4) << "a spike";
}

} // namespace

TEST(Catalogue, EveryMemberIsMinimalAndIsometricToItsConjugate)
{
    for (const std::string &name : names()) {
        SCOPED_TRACE(name);
        Minimal surface(name);
        expect_minimal(surface, name == "FST");
    }
}

// Three members are only rules; here are the data of a client.
TEST(Catalogue, CopiesFindTheirMember)
{
    ASSERT_NE(member_named("enneper"), nullptr);
    for (const char *copy : {"C: enneper", "C:H: enneper"})
        EXPECT_EQ(member_named(copy), member_named("enneper")) << copy;
}

TEST(Catalogue, RulesWithoutDataServeClients)
{
    const COMPLEX_FUNCTION one = const1, fence = [](COMPLEX z) -> COMPLEX {
        const Complex z2 = Complex(z) * z, a2 = square(d(0)) * I;
        return 1 / (z * root(z2 - a2) * root(z2 - 1 / a2));
    };
    auto part = [](const char *range, bool turned = false) {
        return format("%d; 16; 18; 0; 0; %s", turned, range);
    };
    const std::tuple<const char *, std::string, COMPLEX_FUNCTION> cases[] = {
        {"ennep_expl", "0; 0; 1; 1;" + part("0; 0; 1; 2*pi;"), one},
        {"toroid",
         "0; 2; 0; 1; 3; 3;" + part("-1; 0; 0; pi;") + part("0; 0; 1; pi;") + part("1; 0; 2; pi;"),
         one},
        {"FSTrh",
         "0; 1; 1.5; 8; 8;" + part("-2; 0; -1; pi/4;") + part("-1; 0; 0; pi/4;") +
             part("0; 0; 1; pi/4;") + part("1; 0; 2; pi/4;") + part("1; 0; 2; -pi/4;", true) +
             part("0; 0; 1; -pi/4;", true) + part("-1; 0; 0; -pi/4;", true) +
             part("-2; 0; -1; -pi/4;", true),
         fence}};
    for (const auto &[name, parameters_and_domain, f] : cases) {
        SCOPED_TRACE(name);
        Minimal surface(name, "GEOMETRY; 0; 1;" + parameters_and_domain + "KARL;");
        surface->weier_g = id;
        surface->weier_f = f;
        expect_minimal(surface);
    }
}

TEST(Catalogue, DerivativesAreThoseOfTheGaussMaps)
{
    for (const std::string &name : names()) {
        const Minimal surface(name);
        if (!surface->weier_dg || surface->weier_type != WEIER_KARL) continue;
        const Complex z(0.4, 0.3), h = 1e-5;
        const Complex quotient = (surface->weier_g(z + h) - surface->weier_g(z - h)) / (2 * h);
        EXPECT_LT(modulus(surface->weier_dg(z) / quotient - 1), 1e-6) << name;
    }
}

TEST(Catalogue, PointsSatisfyTheClosedForms)
{
    using Equation = double (*)(Complex z, const Vec3 &p, const Vec3 &conjugate);
    const std::pair<const char *, Equation> cases[] = {
        {"catenoid",
         [](Complex, const Vec3 &p, const Vec3 &) {
             return std::hypot(p[0] - 2 * std::cosh(1.3), p[1]) - 2 * std::cosh(p[2] / 2 - 1.3);
         }},
        {"catenoid", // the helicoid
         [](Complex, const Vec3 &, const Vec3 &q) {
             return q[0] * std::cos(q[2] / 2) + (q[1] - 2 * std::sinh(1.3)) * std::sin(q[2] / 2);
         }},
        {"enneper",
         [](Complex z, const Vec3 &p, const Vec3 &) {
             const Complex cube = power(z, 3) / 3;
             return length(p - Vec3((z - cube).re, (I * (z + cube)).re, (z * z).re));
         }},
        {"k_scherk", // the height is a logarithm, as on every graph of Scherk's
         [](Complex z, const Vec3 &p, const Vec3 &) {
             const double first = 0.04; // the radius around the end at which the grid begins
             return p[2] + std::log(modulus((z * z + I) / (z * z - I)) / first) / 2;
         }}};
    for (const auto &[name, equation] : cases) {
        Minimal surface(name);
        ASSERT_TRUE(surface.compute());
        const GEOM2D *domain = surface.grid(&DEDEVEZ::domain);
        double worst = 0;
        for (const CONS *line : lines_of(domain->hor))
            for (int n : std::span(line->vertex, line->number_of_points))
                worst = std::max(
                    worst,
                    std::abs(equation({domain->x[n], domain->y[n]}, point_at(surface.grid(), n),
                                      point_at(surface.grid(&DEDEVEZ::conjugate), n))));
        EXPECT_LT(worst, 1e-6) << name;
    }
}

// Any two functions give a minimal surface; only the right ones close its periods. Then two of its
// curves of symmetry lie in one plane.
TEST(Catalogue, PeriodsClose)
{
    constexpr int x = 0, y = 1, z = 2;
    const struct {
        const char *name;
        int curve, other, axis;
    } cases[] = {{"k_noid", 1, 3, z},     {"bidenoid", 5, 13, x},   {"cat_4noid", 1, 3, z},
                 {"cameloid", 1, 3, x},   {"k_catplane", 1, 3, y},  {"riem_step", 1, 3, y},
                 {"riem_dstep", 1, 7, y}, {"riem_dstep", 7, 23, y}, {"costa", 1, 9, y},
                 {"tornoids", 1, 23, z},  {"toroideB", 1, 39, z},   {"torotow", 9, 39, z},
                 {"2enncat", 1, 3, y},    {"2enntwist", 1, 3, x},   {"2enntwist", 1, 3, z}};
    for (const auto &[name, curve, other, axis] : cases) {
        Minimal surface(name);
        ASSERT_TRUE(surface.compute());
        const BND_CURVE *a = curve_at(surface.grid(), curve), *b = curve_at(surface.grid(), other);
        EXPECT_NEAR(point_at(a, 0)[axis], point_at(b, b->number_of_points - 1)[axis],
                    1e-3 * extent(surface.grid()))
            << name;
    }
}

TEST(Catalogue, CornersThatAreCorrectedMoveLittle)
{
    for (const std::string &name : names()) {
        Minimal surface(name), plain(name);
        if (!std::exchange(plain->weier_correct, nullptr)) continue;
        ASSERT_TRUE(surface.compute() && plain.compute());
        for (auto family : {&DEDEVEZ::geometry, &DEDEVEZ::conjugate}) {
            const GEOM2D *a = surface.grid(family), *b = plain.grid(family);
            double farthest = 0;
            for (int n = 0; n < a->number_of_points; n++)
                farthest = std::max(farthest, length(point_at(a, n) - point_at(b, n)));
            EXPECT_LT(farthest, 0.07 * extent(a)) << name;
            EXPECT_TRUE(farthest > 0 || family == &DEDEVEZ::conjugate) << name;
        }
    }
}

TEST(Catalogue, NoPositionOfARulerEndsTheProcess)
{
    for (const std::string &name : names()) {
        SCOPED_TRACE(name);
        Minimal surface(name);
        const TIME_PARM *parm = surface->time_parm;
        const DOMAIN_PARM *domain = surface->domain_parm;
        for (int part = 0; part < domain->num_parts; part++) {
            domain->num_u_lines[part] = domain->num_v_lines[part] = 3;
            domain->u_dstrbn[part] = nullptr; // which would hold the range back
        }
        auto try_values = [&]<class Value>(Value &variable, std::initializer_list<Value> values) {
            const Value before = variable;
            for (Value value : values) {
                variable = value;
                const bool computed = surface.compute();
                EXPECT_TRUE(computed ? std::isfinite(extent(surface.grid()))
                                     : surface.said("ERROR") && !surface.grid()->number_of_points)
                    << value;
            }
            variable = before;
        };
        for (int &k : std::span(parm->int_parm, parm->n_int)) try_values(k, {0, 1, 100, INT_MIN});
        for (double &d : std::span(parm->double_parm, parm->n_double))
            try_values(d, {0., 1., -1., pi / 2, 1e37});
        for (double **end : {domain->u_min, domain->u_max, domain->v_min})
            try_values(*end[0], {0., 1., -1e37});
        surface->domain_parm->num_parts = 1; // too few for the corrections
        surface.compute();
    }
}
