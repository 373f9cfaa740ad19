// The catenoid, Enneper's surface and their relatives with one or two ends.
#include "surfaces/catalogue/catalogue.hh"

namespace zl::minimal
{
namespace
{

// ---- powers of z

COMPLEX catenoid_f(COMPLEX z)
{
    return 1 / (z * z);
}
COMPLEX cat_hel_f(COMPLEX z)
{
    return turn(d(0)) / (z * z);
}

COMPLEX k_enneper_g(COMPLEX z)
{
    return power(z, k());
}
COMPLEX k_enneper_dg(COMPLEX z)
{
    return k() * power(z, k() - 1L);
}

COMPLEX planarend_g(COMPLEX z)
{
    return z * z;
}
COMPLEX planarend_dg(COMPLEX z)
{
    return 2 * z;
}

COMPLEX k_planarend_g(COMPLEX z)
{
    return power(z, k() + 1L);
}
COMPLEX k_planarend_dg(COMPLEX z)
{
    return (k() + 1.0) * power(z, k());
}

COMPLEX k_enn_planar_f(COMPLEX z)
{
    return power(z, -long(k()));
}

// ---- between a catenoid and Enneper's surface

COMPLEX cat_enn_g(COMPLEX z)
{
    return d(0) * power(z, k()) + (1 - d(0)) / z;
}
COMPLEX cat_enn_dg(COMPLEX z)
{
    return k() * d(0) * power(z, k() - 1L) + (d(0) - 1) / (z * z);
}

COMPLEX ennep4_5_g(COMPLEX z)
{
    return z - 1 / z;
}
COMPLEX ennep4_5_dg(COMPLEX z)
{
    return 1 + 1 / (z * z);
}
COMPLEX ennep4_5_f(COMPLEX z)
{
    return (z + d(0)) * (z - d(0)) * z * z / (z * z - 1);
}

// ---- two Enneper ends joined by a neck. d0 is its width, d1 twists the ends against each other.

Complex two_ends_g(Complex z, Complex s)
{
    return z * (z * z - s) / (s * z * z - 1);
}

Complex two_ends_dg(Complex z, Complex s)
{
    const Complex z2 = z * z;
    return (s * z2 * z2 + (s * s - 3) * z2 + s) / square(s * z2 - 1);
}

COMPLEX twoenncat_g(COMPLEX z)
{
    return two_ends_g(z, square(d(0)));
}
COMPLEX twoenncat_dg(COMPLEX z)
{
    return two_ends_dg(z, square(d(0)));
}

COMPLEX twoenncat_f(COMPLEX z)
{
    return square(square(d(0) * z) - 1) / (std::pow(d(0), 5.5) * power(z, 4));
}

// The radius at which the ends are cut off.
double twoenncatb(double r)
{
    const double v = r * r, discriminant = std::abs(108 - v * v * ((4 * v + 68) * v + 72));
    const double t =
        std::cbrt(std::abs(-2 * (v * v * (8 * v + 9) - 27) + std::sqrt(27 * discriminant)));
    return (t / std::cbrt(2.) + ((4 * v + 3) * std::cbrt(2.) / t - 2) * v) / 3;
}

Complex twoenncat_argument(Spot spot)
{
    return cexp({spot.u * std::log(twoenncatb(d(0))), spot.v});
}

COMPLEX twoenntwist_g(COMPLEX z)
{
    return two_ends_g(z, square(polar(d(0), d(1))));
}
COMPLEX twoenntwist_dg(COMPLEX z)
{
    return two_ends_dg(z, square(polar(d(0), d(1))));
}

COMPLEX twoenntwist_f(COMPLEX z)
{
    const double r4 = square(square(d(0)));
    const double closing_angle = std::atan((1 - r4) / (1 + r4) * std::tan(2 * d(1)));
    const Complex q = polar(d(0), d(1));
    return turn(closing_angle) * square(q * z - 1 / (q * z)) / (z * z);
}

constexpr Member members[] = {
    {.name = "catenoid", .g = id, .f = catenoid_f, .dg = const1, .argument = conformal_grid},
    {.name = "enneper", .g = id, .f = const1, .dg = const1, .argument = polar_grid},
    {.name = "k_enneper",
     .wholes = 1,
     .g = k_enneper_g,
     .f = const1,
     .dg = k_enneper_dg,
     .argument = polar_grid},
    {.name = "cat_hel",
     .reals = 1,
     .g = id,
     .f = cat_hel_f,
     .dg = const1,
     .argument = conformal_grid},
    {.name = "cat_enn",
     .wholes = 1,
     .reals = 1,
     .g = cat_enn_g,
     .f = const1,
     .dg = cat_enn_dg,
     .argument = conformal_grid},
    {.name = "planarend",
     .g = planarend_g,
     .f = catenoid_f,
     .dg = planarend_dg,
     .argument = conformal_grid},
    {.name = "k_planarend",
     .wholes = 1,
     .g = k_planarend_g,
     .f = catenoid_f,
     .dg = k_planarend_dg,
     .argument = conformal_grid},
    {.name = "k_enn_planar",
     .wholes = 1,
     .g = k_enneper_g,
     .f = k_enn_planar_f,
     .dg = k_enneper_dg},
    {.name = "ennep4_5",
     .reals = 1,
     .g = ennep4_5_g,
     .f = ennep4_5_f,
     .dg = ennep4_5_dg,
     .argument = polar_grid},
    {.name = "2enncat",
     .reals = 1,
     .g = twoenncat_g,
     .f = twoenncat_f,
     .dg = twoenncat_dg,
     .argument = twoenncat_argument},
    {.name = "2enntwist",
     .other_name = "twist2enn",
     .reals = 2,
     .g = twoenntwist_g,
     .f = twoenntwist_f,
     .dg = twoenntwist_dg,
     .argument = conformal_grid},
    {.name = "ennep_expl", .argument = polar_grid}};

} // namespace

Members classical_members()
{
    return members;
}

} // namespace zl::minimal
