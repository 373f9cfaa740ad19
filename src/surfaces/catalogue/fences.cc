// Periodic surfaces whose data have a square root with four or eight branch points: fences of
// saddle towers (FST), Riemann's surface and Schwarz's. The branch points of the fences lie at the
// angles
// +-d0; names say whether fence and towers are symmetric (sym), in a plane (P) or a line (L).
#include "surfaces/catalogue/catalogue.hh"
#include "surfaces/catalogue/corners.hh"

namespace zl::minimal
{
namespace
{

Complex jd_prim(Complex z)
{
    const Complex w2 = turn(2 * d(0));
    return root((z * z - w2) * (z * z - conj(w2)));
}

// ---- the ends lie at 0 and infinity

COMPLEX FsymSTsymP_f(COMPLEX z)
{
    return I / (z * jd_prim(z));
}

COMPLEX FSTsymP_g(COMPLEX z)
{
    return -turn(-d(1)) * z;
}
COMPLEX FSTsymP_dg(COMPLEX)
{
    return -turn(-d(1));
}
COMPLEX FSTsymP_f(COMPLEX z)
{
    return -turn(d(1)) * FsymSTsymP_f(z);
}

// Each eighth of a turn of v ends at an axis or at a branch point.
double angle_between_branch_points(Spot spot)
{
    const double a = d(0), ends[] = {0, a, pi / 2, pi - a, pi};
    return std::lerp(ends[spot.part], ends[spot.part + 1], 4 * spot.v / pi - spot.part);
}

Complex FSTsymP_argument(Spot spot)
{
    if (near(spot.v, pi / 4) && near(spot.u, 1)) spot.u -= 0.01;
    return polar(spot.u, angle_between_branch_points(spot));
}

// ---- the ends lie at -d1 and 1 / d1

COMPLEX FsymST_g(COMPLEX z)
{
    return (z + d(1)) / (d(1) * z - 1);
}
COMPLEX FsymST_dg(COMPLEX z)
{
    return -(1 + square(d(1))) / square(d(1) * z - 1);
}
COMPLEX FsymST_f(COMPLEX z)
{
    return I * (d(1) * z - 1) / ((z + d(1)) * jd_prim(z));
}

Complex FsymST_argument(Spot spot)
{
    if (near(spot.u, 1) && (near(spot.v, pi / 4) || near(spot.v, 3 * pi / 4))) spot.u = 0.99999;
    const double c = d(1);
    const Complex e = turn(angle_between_branch_points(spot)), w = spot.u * ((e + c) / (c * e + 1));
    return (w - c) / (1 - c * w);
}

// ---- the ends lie on the unit circle, at p and -p

template <Complex p()> COMPLEX circle_g(COMPLEX z)
{
    return (z + p()) / (z - p());
}
template <Complex p()> COMPLEX circle_dg(COMPLEX z)
{
    return -2 * p() / square(z - p());
}
template <Complex p()> COMPLEX circle_f(COMPLEX z)
{
    return I * (z - p()) / ((z + p()) * jd_prim(z));
}

Complex at_one()
{
    return 1;
}
Complex at_d1()
{
    return turn(d(1));
}
Complex at_branch_point()
{
    return turn(d(0));
}

// Circles around the end p, with the unit circle at v = 0.
Complex around_end(Complex p, double radius, double v)
{
    return p * half_plane_to_disc(polar(radius, v));
}

Complex FsymSTsymL_argument(Spot spot)
{
    const double u = spot.u, t = std::tan(d(0) / 2);
    if (near(u, 0.5) && near(spot.v, 0)) spot.v = 0.01;
    return around_end(1, spot.part == 0 ? 2 * t * u : std::lerp(t, 1, 2 * u - 1), spot.v);
}

Complex FSTsymL_argument(Spot spot)
{
    const double a = d(0), b = d(1), u = spot.u;
    const bool is_wide = a + b > pi / 2;
    const double t1 = std::tan((a - b) / 2), t2 = std::tan((is_wide ? pi - a - b : a + b) / 2);
    const bool is_branch =
        is_wide ? spot.part < 3 && (near(u, 0.5) || near(u, 0.75)) : near(u, 0.5);
    if (is_branch && near(spot.v, 0)) spot.v = 0.01;
    const double radii[] = {
        2 * t1 * (u < 1e-5 ? 0.01 : u),   std::lerp(t1, t2, 4 * u - 2),
        std::lerp(t2, 1, 4 * u - 3),      1 / std::lerp(t2, 1, 2 * u - 1),
        1 / std::lerp(t1, t2, 4 * u - 1), 1 / (4 * t1 * (u < 1e-5 ? 0.005 : u))};
    return around_end(at_d1(), radii[spot.part], spot.v);
}

Complex riemann2_argument(Spot spot)
{
    const double t = std::tan(d(0) > pi / 4 ? pi / 2 - d(0) : d(0));
    if (near(spot.u, 0.5) && near(spot.v, 0)) spot.v = 0.01;
    const double u = spot.u < 1e-5 ? 0.01 : spot.u;
    const double radius = spot.part % 3 == 0 ? 2 * t * u : std::lerp(t, 1, 2 * u - 1);
    return around_end(at_branch_point(), spot.part < 2 ? radius : 1 / radius, spot.v);
}

// ---- Riemann's surface, with its branch points on the real axis

Complex gp_prim(Complex z, double w)
{
    return root(z) * root(w - z) * root(z + 1 / w);
}

COMPLEX riemann_f(COMPLEX z)
{
    return 1 / (z * gp_prim(z, 1 / std::tan(d(0))));
}

// Both ends are cut off where part 3 ends.
Complex riemann_argument(Spot spot)
{
    const DOMAIN_PARM *domain = active->domain_parm;
    const double end = domain->max_parts > 3 ? *domain->u_max[3] : NAN, u = spot.u;
    const double branch = std::abs(std::log(std::tan(d(0))));
    const double radius = spot.part == 0   ? -branch + (1 + u) * (end - branch)
                          : spot.part == 3 ? branch + (u - 1) * (end - branch)
                                           : branch * u;
    if (radius - branch > -1e-5 && near(spot.v, 0)) spot.v = 0.001;
    return cexp({radius, spot.v});
}

// ---- curves w^2 = H(z)

COMPLEX z_itself(COMPLEX z, COMPLEX)
{
    return z;
}
COMPLEX twice_w(COMPLEX, COMPLEX w)
{
    return 2 * w;
}
template <CURVE_FUNCTION poly> COMPLEX principal_root(COMPLEX z)
{
    return root(-poly(z, g_CZERO));
}

// ---- Schwarz's surfaces, with branch points at the distances d0 and 1 / d0 on the diagonals

COMPLEX schwarz_dh(COMPLEX z, COMPLEX w)
{
    return z / w;
}

COMPLEX schwarz_poly(COMPLEX z, COMPLEX w)
{
    const double a4 = square(square(d(0)));
    return w * w - (power(z, 4) + a4) * (power(z, 4) + 1 / a4);
}

COMPLEX schwarz_dzpoly(COMPLEX z, COMPLEX)
{
    const double a4 = square(square(d(0)));
    return -4 * power(z, 3) * (2 * power(z, 4) + (a4 + 1 / a4));
}

constexpr Curve schwarz = {z_itself, schwarz_dh,     schwarz_poly,
                           twice_w,  schwarz_dzpoly, principal_root<schwarz_poly>};

// Both parts begin on the circle through the branch point.
void schwarz_prepare()
{
    const DOMAIN_PARM *domain = active->domain_parm;
    for (int part = 0; part < std::min(domain->max_parts, 2); part++) *domain->u_min[part] = d(0);
}

Complex schwarz_argument(Spot spot)
{
    return polar(spot.u, spot.is_top_left ? spot.v - d(1) : spot.v);
}

// ---- the general fence: d1 moves the ends, d2 turns the branch points, d3 cuts the ends off

COMPLEX FST_dh(COMPLEX, COMPLEX w)
{
    return I / w;
}

// Newton's method asks for these some hundred times at each point of the grid.
struct FenceAngles {
    double alpha = NAN, phi = NAN, cosine = NAN;
    Complex turned;
};

const FenceAngles &fence_angles()
{
    static FenceAngles kept;
    if (kept.alpha != d(0) || kept.phi != d(2))
        kept = {d(0), d(2), std::cos(2 * d(0)), turn(2 * d(2))};
    return kept;
}

COMPLEX FST_poly(COMPLEX z, COMPLEX w)
{
    const FenceAngles &angles = fence_angles();
    const double eps = d(1);
    const Complex p = square(z + eps), q = square(eps * z - 1);
    return w * w -
           1 / square(1 + eps * eps) *
               (angles.turned * p * p + conj(angles.turned) * q * q - 2 * angles.cosine * p * q);
}

COMPLEX FST_dzpoly(COMPLEX z, COMPLEX)
{
    const FenceAngles &angles = fence_angles();
    const double eps = d(1);
    const Complex p = z + eps, q = eps * z - 1;
    return -square(2 / (1 + eps * eps)) *
           (angles.turned * p * p * p + eps * conj(angles.turned) * q * q * q -
            angles.cosine * p * q * (q + eps * p));
}

constexpr Curve general_fence = {z_itself, FST_dh,     FST_poly,
                                 twice_w,  FST_dzpoly, principal_root<FST_poly>};

// Two branch points lie in the unit disc, at (mn, th1) and (mx, th2); the others are their
// antipodes.
struct {
    std::array<double, 4> key = {NAN};
    double mn, mx, th1, th2;
} FST;

void FST_prepare()
{
    const std::array key = {d(0), d(1), d(2), d(3)};
    if (std::exchange(FST.key, key) == key) return;
    const double t = d(1), less = d(0) - d(2), more = d(0) + d(2);
    auto radius = [=](double angle, double sign) {
        const double c = 2 * t * std::cos(angle);
        return std::sqrt(square(1 + t * t) - c * c) / std::abs(c + sign * (t * t + 1));
    };
    const double r1 = radius(less, -1), r2 = radius(more, 1), r3 = radius(less, 1),
                 r4 = radius(more, -1);
    const double stretch = (1 + t * t) / (1 - t * t);
    const double theta1 = std::atan(stretch * std::tan(less)),
                 theta2 = -std::atan(stretch * std::tan(more));
    printf("r1 = %f, r2 = %f, r3 = %f, r4 = %f\n", r1, r2, r3, r4);
    printf("theta1 = %f, theta2 = %f\n", theta1, theta2);
    std::tie(FST.mn, FST.mx) = std::minmax({std::min(r1, r3), std::min(r2, r4)});
    std::tie(FST.th1, FST.th2) = std::minmax({theta1, theta2});
}

// Each part is a sector of a ring: from one of eight circles to the next, and between two of the
// rays through the branch points. A branch point is the corner that the paths reach last.
struct Sector {
    int ring, from, to;
    int branch_point = 0;
    bool is_transposed = false; // u is the angle
};

// The rays, counter-clockwise: th1 - pi, th2 - pi, th1, th2, th1 + pi, th2 + pi.
constexpr Sector FST_sectors[] = {
    {0, 4, 5},    {0, 1, 2, 1}, {0, 4, 3},    {0, 3, 2, 1}, {1, 4, 5},          {1, 1, 2, 1},
    {1, 4, 3},    {1, 3, 2, 1}, {2, 4, 5},    {2, 1, 2},    {2, 2, 3, 2},       {2, 4, 3, 2},
    {3, 4, 5, 4}, {3, 4, 3, 2}, {4, 4, 5, 4}, {4, 4, 3},    {5, 4, 3, 3, true}, {3, 1, 2, 4, true},
    {6, 3, 4, 3}, {3, 2, 3, 2}, {4, 2, 3},    {4, 2, 1, 4}, {5, 2, 3},          {5, 2, 1},
    {5, 1, 0, 3}, {6, 2, 3},    {6, 2, 1},    {6, 1, 0, 3}};

Complex FST_argument(Spot spot)
{
    const auto &[key, mn, mx, th1, th2] = FST;
    const double circles[] = {mn / d(3), mn,       (mn + mx) / 2, mx, 1 / mx, (1 / mn + 1 / mx) / 2,
                              1 / mn,    d(3) / mn};
    const double rays[] = {th1 - pi, th2 - pi, th1, th2, th1 + pi, th2 + pi};
    const Sector &sector = FST_sectors[spot.part];
    if (sector.is_transposed) std::swap(spot.u, spot.v);
    const Complex z = polar(std::lerp(circles[sector.ring], circles[sector.ring + 1], spot.u),
                            std::lerp(rays[sector.from], rays[sector.to], spot.v));
    const Complex branch_points[] = {no_number, polar(mn, th1), polar(mx, th2), -polar(1 / mn, th1),
                                     -polar(1 / mx, th2)};
    if (near(modulus(z - branch_points[sector.branch_point]), 0)) {
        printf("branch point B%d in part %d\n", sector.branch_point, spot.part);
        INTEGRATE = integrate2;
    }
    return z;
}

// ---- a rule for a client's fence with branch points on the diagonals, at d0 and 1 / d0

Complex FSTrh_argument(Spot spot)
{
    const double l = std::log(d(0)), u = spot.u;
    const double radii[] = {(u + 2) * (4 - l) - 4, u * l, u * l, l + (u - 1) * (4 - l)};
    const double radius = radii[std::min(spot.part, 7 - spot.part)];
    if (near(radius, l) && near(spot.v, pi / 4))
        spot.v -= 0.1;
    else if (near(radius, -l) && near(spot.v, -pi / 4))
        spot.v += 0.1;
    return cexp({radius, spot.v});
}

constexpr Member members[] = {
    {.name = "FsymSTsymP",
     .reals = 1,
     .g = id,
     .f = FsymSTsymP_f,
     .dg = const1,
     .argument = FSTsymP_argument,
     .parts = 2,
     .correct = FsymSTsymP_correct},
    {.name = "FSTsymP",
     .reals = 2,
     .g = FSTsymP_g,
     .f = FSTsymP_f,
     .dg = FSTsymP_dg,
     .argument = FSTsymP_argument,
     .parts = 2},
    {.name = "FsymST",
     .reals = 2,
     .g = FsymST_g,
     .f = FsymST_f,
     .dg = FsymST_dg,
     .argument = FsymST_argument,
     .parts = 4,
     .title = "my_get_arg (FsymST)"},
    {.name = "FsymSTsymL",
     .reals = 1,
     .g = circle_g<at_one>,
     .f = circle_f<at_one>,
     .dg = circle_dg<at_one>,
     .argument = FsymSTsymL_argument,
     .parts = 2,
     .correct = FsymSTsymL_correct},
    {.name = "FSTsymL",
     .reals = 2,
     .g = circle_g<at_d1>,
     .f = circle_f<at_d1>,
     .dg = circle_dg<at_d1>,
     .argument = FSTsymL_argument,
     .parts = 6,
     .correct = FSTsymL_correct},
    {.name = "riemann2",
     .reals = 1,
     .g = circle_g<at_branch_point>,
     .f = circle_f<at_branch_point>,
     .dg = circle_dg<at_branch_point>,
     .argument = riemann2_argument,
     .parts = 4,
     .correct = FSTsymL_cat_correct},
    {.name = "riemann",
     .reals = 1,
     .g = id,
     .f = riemann_f,
     .dg = const1,
     .argument = riemann_argument,
     .parts = 4,
     .correct = riemann_correct},
    {.name = "schwarz",
     .reals = 2,
     .dg = const1,
     .curve = &schwarz,
     .argument = schwarz_argument,
     .prepare = schwarz_prepare,
     .correct = schwarz_correct},
    {.name = "FST",
     .reals = 4,
     .dg = const1,
     .curve = &general_fence,
     .argument = FST_argument,
     .parts = std::size(FST_sectors),
     .prepare = FST_prepare},
    {.name = "FSTrh", .argument = FSTrh_argument, .parts = 8, .title = "my_get_arg (FSTrh)"}};

} // namespace

Members fences()
{
    return members;
}

} // namespace zl::minimal
