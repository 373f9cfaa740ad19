// Scherk's surfaces: saddle towers with 2k wings, and their conjugates, which are graphs over a
// polygon.
#include "surfaces/catalogue/catalogue.hh"

namespace zl::minimal
{
namespace
{

// ---- with equal angles between the wings

COMPLEX k_tower_f(COMPLEX z)
{
    return 1 / (power(z, 2L * k()) + 1);
}
COMPLEX k_scherk_f(COMPLEX z)
{
    return I * k_tower_f(z);
}

Complex tower_argument(Spot spot)
{
    return turn(-pi / 2 / k()) * root(half_plane_to_disc(polar_grid(spot)), k());
}

// ---- less symmetric: the ends lie where z^k has the angles +-a

Complex wings_at(Complex z, double a)
{
    const Complex zk = power(z, k());
    return 1 / (zk * (zk - 2 * std::cos(a)) + 1);
}

// The line v = pi / 2 runs through z = 0.
Complex around_wing(Spot spot, double a)
{
    const double v = spot.v;
    const double angle = v <= pi / 2 ? 2 * (pi - a) * v / pi : pi - 2 * a + 2 * a * v / pi;
    const Complex e = cexp({spot.u, angle}), w = (e - I) / (1 - I * e);
    const Complex p = turn(a + pi / 2) - 1, q = I - turn(a);
    return root((p * w + q) / (q * w + p), k());
}

COMPLEX k_lsst_f(COMPLEX z)
{
    return wings_at(z, pi / 2 * d(0));
}
Complex k_lsst_argument(Spot spot)
{
    return around_wing(spot, pi / 2 * d(0));
}

COMPLEX k_lsss_f(COMPLEX z)
{
    return I * wings_at(z, pi / 2 * (1 - d(0)));
}
Complex k_lsss_argument(Spot spot)
{
    return around_wing(spot, pi / 2 * (1 - d(0)));
}

// ---- twisted: the wings are helicoids

Complex twist(Complex z)
{
    const double r2 = square(d(0));
    const Complex w = I * (r2 - z * z) / (r2 * z * z + 1);
    return polar(std::pow(norm(w), -0.1), -0.2 * std::atan2(w.im, w.re));
}

COMPLEX scherkdrill_g(COMPLEX z)
{
    return twist(z) * z;
}

COMPLEX scherkdrill_f(COMPLEX z)
{
    const double r2 = square(d(0));
    return I / (twist(z) * (z * z * (z * z - (r2 - 1 / r2)) - 1));
}

Complex scherkdrill_argument(Spot spot)
{
    return band_grid(spot, square(d(0)), square(5 * d(0) / 6));
}

constexpr Member members[] = {{.name = "k_scherk",
                               .wholes = 1,
                               .g = power_k_less_1,
                               .f = k_scherk_f,
                               .dg = derivative_of_power_k_less_1,
                               .argument = tower_argument},
                              {.name = "k_tower",
                               .wholes = 1,
                               .g = power_k_less_1,
                               .f = k_tower_f,
                               .dg = derivative_of_power_k_less_1,
                               .argument = tower_argument},
                              {.name = "k_lsst",
                               .wholes = 1,
                               .reals = 1,
                               .g = power_k_less_1,
                               .f = k_lsst_f,
                               .dg = derivative_of_power_k_less_1,
                               .argument = k_lsst_argument},
                              {.name = "k_lsss",
                               .wholes = 1,
                               .reals = 1,
                               .g = power_k_less_1,
                               .f = k_lsss_f,
                               .dg = derivative_of_power_k_less_1,
                               .argument = k_lsss_argument},
                              {.name = "scherkdrill",
                               .reals = 1,
                               .g = scherkdrill_g,
                               .f = scherkdrill_f,
                               .argument = scherkdrill_argument}};

} // namespace

Members saddle_towers()
{
    return members;
}

} // namespace zl::minimal
