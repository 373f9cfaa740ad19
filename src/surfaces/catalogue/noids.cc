// Spheres with several catenoid ends and planar ends.
#include "surfaces/catalogue/catalogue.hh"

namespace zl::minimal
{
namespace
{

// ---- k catenoid ends at the roots of unity

COMPLEX k_noid_f(COMPLEX z)
{
    return 1 / square(power(z, k()) - 1);
}

Complex k_noid_argument(Spot spot)
{
    return root(square(half_plane_to_disc(polar_grid(spot))), k());
}

// ---- four ends in one plane, at angles that d0 chooses

COMPLEX fournoid_g(COMPLEX z)
{
    return z * (z * z - d(0)) / (1 - d(0) * z * z);
}

COMPLEX fournoid_dg(COMPLEX z)
{
    const double r = d(0);
    const Complex z2 = z * z;
    return (-r * z2 * z2 + (3 - r * r) * z2 - r) / square(1 - r * z2);
}

// With the zeros of g cancelled.
COMPLEX fournoid_f(COMPLEX z)
{
    const double r = d(0);
    const Complex z2 = z * z;
    return square((1 - r * z2) / (z2 * z2 + 1 - 4 * r / (1 + r * r) * z2));
}

// ---- four ends of two sizes. d0 is a zero of g and d1 an end; the pole of g closes the periods.

struct Bidenoid {
    double gr = d(0), rho = d(1) > 0.99999 && d(1) < 1.00001 ? 1.00001 : d(1);
    double r =
        std::sqrt(std::sqrt(4 + square(rho) * (square(gr * gr) +
                                               (2 * gr * gr - 3 * rho * rho) * square(rho))) -
                  1) /
        rho;
};

COMPLEX bidenoid_g(COMPLEX z)
{
    const Bidenoid b;
    return z * (z * z - square(b.gr)) / (square(b.r * z) - 1);
}

COMPLEX bidenoid_dg(COMPLEX z)
{
    const Bidenoid b;
    return (square(b.r * z * z) + (square(b.r * b.gr) - 3) * z * z + square(b.gr)) /
           square(square(b.r * z) - 1);
}

COMPLEX bidenoid_f(COMPLEX z)
{
    const Bidenoid b;
    return square((square(b.r * z) - 1) / (z * (z * z - square(b.rho))));
}

// The logarithm of the radius at which an end on the unit circle is cut off: between r, or its
// inverse, and the end, as far as the parameter `share` or the one after it says.
double cut_of_end(double r, int share)
{
    const double radius = r <= 1 ? r + (1 - r) * d(share) : 1 / r + (1 - 1 / r) * d(share + 1);
    return std::log((1 - square(radius * radius)) / square(radius));
}

Complex bidenoid_argument(Spot spot)
{
    const Bidenoid b;
    const double scale = spot.part % 2 == 0 ? -cut_of_end(b.r, 2) : d(spot.part == 1 ? 4 : 5);
    const Complex w = half_disc(cexp({scale * spot.u, spot.v}));
    return b.rho * (spot.part < 2 ? w : 1 / conj(w));
}

// ---- four catenoid ends between two planar ones

COMPLEX cat_4noid_g(COMPLEX z)
{
    const double s = square(square(d(0)));
    return (power(z, 4) - s) / z / (s * power(z, 4) - 1);
}

COMPLEX cat_4noid_dg(COMPLEX z)
{
    const double s = square(square(d(0)));
    const Complex z4 = power(z, 4);
    return (z4 * ((5 * s - z4) * s - 3) - s) / square(z * (s * z4 - 1));
}

COMPLEX cat_4noid_f(COMPLEX z)
{
    const double s = square(square(d(0)));
    return square((s * power(z, 4) - 1) / (power(z, 4) - 1)) / (1 + 2 * s);
}

Complex cat_4noid_argument(Spot spot)
{
    const double scale = spot.part == 0 ? -cut_of_end(d(0), 1) : d(3);
    return root(half_disc(cexp({scale * spot.u, spot.v})));
}

// ---- two ends that lean upwards and two that lean downwards, at z = +-d0 and +-i / d0

// The pole of g that closes the periods.
double cam_calc_rq(double s)
{
    if (s >= 0.99999 && s <= 1.00001) return 0;
    const double s2 = s * s, s4 = s2 * s2, s6 = s4 * s2;
    const double r = (s4 + 1) / ((s2 - 1) * (1 + 4 * s2 + s4) * s);
    return r * std::sqrt(1 + 4 * s2 - 6 * s4 + 4 * s6 + s4 * s4) +
           (6 * s4 - 2) / (1 + 3 * s2 - 3 * s4 - s6) + 1;
}

COMPLEX cameloid_g(COMPLEX z)
{
    const double q = cam_calc_rq(d(0));
    return z * (z * z - q) / (q * z * z + 1);
}

COMPLEX cameloid_dg(COMPLEX z)
{
    const double q = cam_calc_rq(d(0));
    return (z * z * ((z * z + q) * q + 3) - q) / square(q * z * z + 1);
}

COMPLEX cameloid_f(COMPLEX z)
{
    const double s = d(0), q = cam_calc_rq(s);
    return s * square(s * s) * square((q * z * z + 1) / ((z * z - s * s) * (square(s * z) + 1)));
}

Complex cameloid_argument(Spot spot)
{
    return band_grid(spot, square(d(0)), square(d(0) * d(1)));
}

// ---- a catenoid of which one end is split into two, at the angles +-d0

COMPLEX catsplit_f(COMPLEX z)
{
    return 1 / ((z - turn(d(0))) * (z - turn(-d(0))) * square(z + 1));
}

Complex catsplit_argument(Spot spot)
{
    const Complex a = I * turn(d(0)) - 1, b = I - turn(d(0));
    const Complex w = -conj(quarter_turn(conj(square(half_disc(conformal_grid(spot))))));
    return (a * w + b) / (b * w + a);
}

// ---- a plane with catenoids through it

COMPLEX riem_step_g(COMPLEX z)
{
    return z * z - square(d(1));
}
COMPLEX riem_step_dg(COMPLEX z)
{
    return 2 * z;
}
COMPLEX riem_step_f(COMPLEX z)
{
    return -square(d(0) / d(1)) / square(z * z - square(d(0)));
}

Complex riem_step_argument(Spot spot)
{
    const double rho = d(0);
    return rho * root(cexp({spot.part == 0 ? spot.u / rho : spot.u * rho, spot.v}) + 1);
}

COMPLEX k_catplane_g(COMPLEX z)
{
    return (power(z, 2L * k()) - power(d(1), 2L * k())) / power(z, k() - 1L);
}

COMPLEX k_catplane_dg(COMPLEX z)
{
    return (k() + 1.0) * power(z, k()) + (k() - 1.0) * power(d(1), 2L * k()) / power(z, k());
}

COMPLEX k_catplane_f(COMPLEX z)
{
    return power(z, 2L * k() - 2) / square(power(z, 2L * k()) - power(d(0), 2L * k()));
}

Complex k_catplane_argument(Spot spot)
{
    return d(0) * root(root(conformal_grid(spot) + 1), k());
}

// ---- two such steps, with ends at 0, d0, -1 / d0 and infinity

COMPLEX riem_dstep_g(COMPLEX z)
{
    const double a = d(1), b = d(2);
    return z * (z - a) / (a * z + 1) * (z - b) / (b * z + 1);
}

COMPLEX riem_dstep_dg(COMPLEX z)
{
    const double a = d(1), b = d(2);
    const Complex poles = a * z / (a * z + 1) + b * z / (b * z + 1);
    return ((z - a) * (z - b) * (1 - poles) + z * (z - a) + z * (z - b)) /
           ((a * z + 1) * (b * z + 1));
}

COMPLEX riem_dstep_f(COMPLEX z)
{
    return square((d(1) * z + 1) * (d(2) * z + 1) / (z * (z - d(0)) * (d(0) * z + 1)));
}

// Two parts lie around the end d0, and four around 0, with a line between them through z = i.
Complex riem_dstep_argument(Spot spot)
{
    constexpr double almost_pi = 3.141592653; // stays above the cut of the root
    const double h = 1 - 2 / square(d(0)), c = std::sqrt(h * h - 1) - h, s = std::sqrt(c);
    const Complex q = square((s * I - 1) / (s - I)), to_i = (c * q - 1) / (c - q);
    if (to_i.im > 0) return error("riem_dstep: imag > 0 fuer Urbild von i"), no_number;
    const double sine = std::asin(std::min(-to_i.im, 1.0)),
                 phi = to_i.re >= 0 ? sine : almost_pi - sine;
    const double angles[] = {almost_pi * spot.v, std::lerp(almost_pi, phi, spot.v),
                             phi * (1 - spot.v)};
    const double depth = spot.part % 2 == 0 ? spot.u : 1 + (spot.part == 1 ? 0.75 : 0.05) * spot.u;
    Complex e = cexp({-std::log(c) * depth, angles[spot.part / 2]});
    e = root((c * e + 1) / (e + c));
    if (spot.part >= 2) e.re = -e.re;
    return (s * e + 1) / (e + s);
}

constexpr Member members[] = {
    {.name = "k_noid",
     .wholes = 1,
     .g = power_k_less_1,
     .f = k_noid_f,
     .dg = derivative_of_power_k_less_1,
     .argument = k_noid_argument},
    {.name = "fournoid",
     .reals = 1,
     .g = fournoid_g,
     .f = fournoid_f,
     .dg = fournoid_dg,
     .argument = polar_grid},
    {.name = "bidenoid",
     .reals = 3,
     .g = bidenoid_g,
     .f = bidenoid_f,
     .dg = bidenoid_dg,
     .argument = bidenoid_argument,
     .parts = 4},
    {.name = "cat_4noid",
     .other_name = "cat4noid",
     .reals = 2,
     .g = cat_4noid_g,
     .f = cat_4noid_f,
     .dg = cat_4noid_dg,
     .argument = cat_4noid_argument,
     .parts = 2},
    {.name = "cameloid",
     .reals = 2,
     .g = cameloid_g,
     .f = cameloid_f,
     .dg = cameloid_dg,
     .argument = cameloid_argument,
     .parts = 4},
    {.name = "catsplit", .reals = 1, .g = id, .f = catsplit_f, .argument = catsplit_argument},
    {.name = "riem_step",
     .reals = 2,
     .g = riem_step_g,
     .f = riem_step_f,
     .dg = riem_step_dg,
     .argument = riem_step_argument,
     .parts = 2},
    {.name = "k_catplane",
     .other_name = "noname",
     .wholes = 1,
     .reals = 2,
     .g = k_catplane_g,
     .f = k_catplane_f,
     .dg = k_catplane_dg,
     .argument = k_catplane_argument},
    {.name = "riem_dstep",
     .reals = 3,
     .g = riem_dstep_g,
     .f = riem_dstep_f,
     .dg = riem_dstep_dg,
     .argument = riem_dstep_argument,
     .parts = 6}};

} // namespace

Members noids()
{
    return members;
}

} // namespace zl::minimal
