// Surfaces with a handle. Their domains lie in the upper half plane, with the branch points on the
// real axis; Costa's and Chen and Gackstatter's have their Gauss maps in closed form, the others as
// the exponential of an integral.
#include "surfaces/catalogue/catalogue.hh"

namespace zl::minimal
{
namespace
{

// ---- Costa's surface: catenoid ends at +-1, the planar end at infinity

COMPLEX costa_g(COMPLEX z)
{
    return 1.0460961 * root(z) * root(z * z - 1);
}
COMPLEX costa_f(COMPLEX z)
{
    return 1 / ((z * z - 1) * costa_g(z));
}

Complex costa_argument(Spot spot)
{
    const bool is_outside = spot.part == 2 || spot.part == 3;
    const Complex z = root(1 + polar(is_outside ? std::exp(spot.u - 1) : spot.u, spot.v));
    if (near(modulus(z), 0)) {
        INTEGRATE = integrate2;
        printf("p branch point z = (%f | %f)\n", z.re, z.im);
    }
    return {z.re, std::abs(z.im)};
}

// ---- Enneper's surface with a handle

constexpr double gackstatt_c = 1.45896;

COMPLEX gackstatt_g(COMPLEX z)
{
    return root(gackstatt_c * z / (1 - z * z));
}
COMPLEX gackstatt_f(COMPLEX z)
{
    return root((1 - z * z) / (gackstatt_c * z));
}

COMPLEX gackstatt_dg(COMPLEX z)
{
    return gackstatt_c * (1 + z * z) * root(1 - z * z) /
           (2 * root(gackstatt_c * z) * square(1 - z * z));
}

Complex gackstatter_argument(Spot spot)
{
    Complex z = polar_grid(spot);
    if (modulus(z - 1) < 0.001) z.im += 0.0001;
    if (z.re > 1 && z.im < 0.0001) z.im += 0.00001;
    return z;
}

// ---- Gauss maps that are known by their logarithmic derivative

// On the real axis every root takes the value that it has just above.
Complex from_above(Complex z)
{
    return z.im == 0 ? Complex(z.re, 1e-100) : z;
}

// g(z) = -exp of the integral from a branch point to z. The pole of the integrand, where g has its
// zero, is taken out, so that no path needs to avoid it. Each value is continued from the last
// one, which is nearby; where that fails, from a point in the middle of the domain.
class GaussMap
{
public:
    void define(Complex (*new_derivative)(Complex), Complex new_zero, Complex new_middle,
                Complex branch_point)
    {
        derivative = new_derivative;
        zero = new_zero;
        middle = new_middle;
        restart();
        factor = -cexp(-gain(middle, branch_point)) / (branch_point - zero);
    }

    // From where each computation begins, so that it comes out the same every time.
    void restart() { last = middle, last_log = 0; }

    Complex operator()(Complex z) { return (z - zero) * without_zero(z); }

    Complex without_zero(Complex z)
    {
        Complex log = last_log + gain(last, z);
        if (!is_finite(log)) log = gain(middle, z);
        if (is_finite(log)) last = z, last_log = log;
        return factor * cexp(log);
    }

private:
    // The constant 1 gives the tolerance a floor: the logarithm needs no relative precision.
    Complex gain(Complex from, Complex to) const
    {
        auto integrand = [&](Complex z, double) {
            return Values<2>{derivative(from_above(z)) - 1 / (z - zero), 0.01 / (to - from)};
        };
        const auto value = integral<2>(integrand, from, to);
        return value ? (*value)[0] : no_number;
    }

    Complex (*derivative)(Complex) = nullptr;
    Complex zero, middle, factor, last, last_log;
};

bool is_on_axis_at(Complex z, double place)
{
    return z.im < 1e-9 && std::abs(z.re - place) < 1e-9;
}

// Whether the parameter is another than last time.
bool has_changed(double &kept, double now)
{
    return std::exchange(kept, now) != now;
}

// ---- k catenoids around a handle. The periods are closed for k = 3, 4 and 5.

struct Tornoid {
    double c1, c0, a; // the zero and the pole of the logarithmic derivative; -a is a branch point
    double b = 1 / a; // and so are 0 and b
    double scale = std::sqrt(c0 * (c0 + a) * (c0 - b)) / (c0 - c1);

    Complex roots(Complex z) const { return root(z) * root(z + a) * root(-(z - b)); }
};

const Tornoid &toro()
{
    static const Tornoid solved[] = {{2.054347173, -3.1590320404, std::tan(1.490728)},
                                     {7.9454161825, -21.1807137523, std::tan(1.563275)},
                                     {48.034370724, -177.9745880082, 1555.04}};
    return solved[std::clamp(k(), 3, 5) - 3];
}

Complex tornoids_g_int(Complex z)
{
    const Tornoid &t = toro();
    return I * t.scale * (z - t.c1) / (t.roots(z) * (z - t.c0));
}

GaussMap &tornoids_map()
{
    static GaussMap g;
    static double key = NAN;
    if (has_changed(key, toro().a)) g.define(tornoids_g_int, toro().c0, I, toro().b);
    return g;
}

void tornoids_prepare()
{
    tornoids_map().restart();
}

COMPLEX tornoids_g(COMPLEX z)
{
    return tornoids_map()(z);
}

COMPLEX tornoids_f(COMPLEX z)
{
    return 0.05 * I / (toro().roots(from_above(z)) * tornoids_map().without_zero(z));
}

Complex tornoids_argument(Spot spot)
{
    const double a = toro().a, b = toro().b, circles[] = {0.1 * b, b, a, 5 * a};
    const int ring = spot.part / 2;
    const Complex z = polar(
        circles[ring] * std::pow(circles[ring + 1] / circles[ring], spot.u + 1 - ring), spot.v);
    if (is_on_axis_at(z, -a) || is_on_axis_at(z, b)) {
        printf("p branch point z.x = %f, z.y = %f\n", z.re, z.im);
        INTEGRATE = integrate2;
    }
    return z;
}

// ---- a torus with ends at -A0 and infinity. d2 cuts off the latter.

constexpr double A0 = 59.478005, A1 = 1 / A0;
constexpr Complex P(45, 27.483136); // where g is 0

Complex toroideB_roots(Complex z)
{
    return root(z) * root(z + A0) * root(z - A1);
}
Complex toroideB_zeros(Complex z)
{
    return (z - 50.494565) * (z + 7.8355);
}

Complex toroideB_g_int(Complex z)
{
    static const Complex q = I * (2 * P.im) * toroideB_roots(P) / toroideB_zeros(P);
    return q * toroideB_zeros(z) / ((z - P) * (z - conj(P)) * toroideB_roots(z));
}

GaussMap &toroideB_map()
{
    static GaussMap g = [] {
        GaussMap made;
        made.define(toroideB_g_int, P, I - A0, 0);
        return made;
    }();
    return g;
}

COMPLEX toroideB_g(COMPLEX z)
{
    return toroideB_map()(z);
}

COMPLEX toroideB_f(COMPLEX z)
{
    return 0.01 * (z - conj(P)) /
           ((z + A0) * toroideB_roots(from_above(z)) * toroideB_map().without_zero(z));
}

void toroideB_prepare()
{
    static double beta = -1;
    if (has_changed(beta, d(0))) printf("alpha = %f\n", beta);
}

// Three sectors of four rings around the end -A0; P is a corner.
Complex toroideB_argument(Spot spot)
{
    const double phi = std::atan(P.im / (A0 + P.re)), v = spot.v;
    const double angles[] = {std::lerp(phi, pi, v), phi / 2 * v, phi / 2 * (3 - v)};
    const double circles[] = {0.1 * A0, A0, A0 + A1, modulus(A0 + P), d(2) * A0};
    const int ring = spot.part % 4;
    Complex z =
        polar(circles[ring] * std::pow(circles[ring + 1] / circles[ring], spot.u + 1 - ring),
              angles[spot.part / 4]) -
        A0;
    static bool was_branch_point;
    if (was_branch_point && z.im < 1e-5) INTEGRATE = integrate3;
    if ((was_branch_point = is_on_axis_at(z, 0) || is_on_axis_at(z, A1))) {
        printf("p-branchpoint! z.x = %f, z.y = %f\n", z.re, z.im);
        INTEGRATE = integrate2;
    }
    if (modulus(P - z) < 1e-6) z.im += spot.part < 4 ? 0.01 : -0.01;
    return z;
}

// ---- a saddle tower with a handle. d0 moves its end, and must be more than 7.

const double tow_t = std::tan(1.349775);
constexpr double tow_x = 1.740562, tow_y = -1.912592;

double torotow_y()
{
    return 1 / (d(0) + tow_y);
} // g is 0 at minus that

Complex DK(double a, double b, Complex z)
{
    return -(root(z) * root(1 + b * z) * root(1 + (b - a) * z) * root(1 + (b + 1 / a) * z));
}

Complex torotow_gP_int(Complex z)
{
    static const double scale =
        std::sqrt(tow_y * (tow_t + tow_y) * (tow_y - 1 / tow_t)) / (tow_y - tow_x);
    const double s = d(0);
    return I * scale * (1 + (s + tow_x) * z) / ((1 + (s + tow_y) * z) * DK(tow_t, s, z));
}

GaussMap &torotow_map()
{
    static GaussMap g;
    static double key = NAN;
    if (has_changed(key, d(0))) g.define(torotow_gP_int, -torotow_y(), I, 0);
    return g;
}

COMPLEX torotow_g(COMPLEX z)
{
    return torotow_map()(z);
}

COMPLEX torotow_f(COMPLEX z)
{
    return I / (torotow_y() * DK(tow_t, d(0), from_above(z)) * torotow_map().without_zero(z));
}

// Rings around the zero of g, each up to the next branch point.
Complex torotow_argument(Spot spot)
{
    const double s = d(0), y = torotow_y();
    const double circles[] = {0, y - 1 / s,      y - 1 / (s + 1 / tow_t), 1 / (s - tow_t) - y,
                              y, std::exp(4 * y)};
    const int ring = spot.part / 2;
    const double share = spot.u + 1 - ring;
    Complex w = polar(ring ? circles[ring] * std::pow(circles[ring + 1] / circles[ring], share)
                           : circles[1] * share,
                      spot.v);
    for (double branch_point : {circles[1], circles[2], y, -circles[3]})
        if (is_on_axis_at(w, branch_point)) {
            INTEGRATE = integrate2;
            printf("part = %d\n", spot.part);
        }
    static bool was_branch_point;
    if (was_branch_point && w.im == 0) INTEGRATE = integrate3;
    was_branch_point = w.im == 0 && INTEGRATE == integrate2;
    if (is_on_axis_at(w, 0)) w.im += 0.002;
    return w - y;
}

// ---- a rule for a client's torus, whose shape d1 chooses

Complex toroid_argument(Spot spot)
{
    const double k1 = 1 / std::tan(d(1)), k2 = 1 / std::tan(d(1) / 2), m = k2 - k1, e = m - k1;
    auto log_radius_at = [=](double x) {
        const double f = k2 - x, g = m * (x - k1);
        return std::log(f * square(e + x) / ((8 * g + 2 * f * f) * std::sqrt(g)));
    };
    const double u = spot.u, middle = std::log(k2 / (2 * std::sqrt(m * k1)));
    const double radius = spot.part == 0   ? -u * log_radius_at(2 * k1 + e / 18)
                          : spot.part == 1 ? u * middle
                                           : std::lerp(middle, log_radius_at(1.04 * k1), u - 1);
    Complex w = ends_to_unit_circle(cexp({radius, spot.v}));
    if (w.re < 0 && w.im < 0.0001) w.im += 0.0005;
    return m * square(quarter_turn(conj(root(w)))) + k1;
}

constexpr Member members[] = {
    {.name = "costa", .g = costa_g, .f = costa_f, .argument = costa_argument},
    {.name = "gackstatter",
     .g = gackstatt_g,
     .f = gackstatt_f,
     .dg = gackstatt_dg,
     .argument = gackstatter_argument},
    {.name = "tornoids",
     .wholes = 1,
     .g = tornoids_g,
     .f = tornoids_f,
     .argument = tornoids_argument,
     .parts = 6,
     .prepare = tornoids_prepare},
    {.name = "toroideB",
     .g = toroideB_g,
     .f = toroideB_f,
     .argument = toroideB_argument,
     .parts = 12,
     .prepare = toroideB_prepare},
    {.name = "torotow",
     .reals = 1,
     .g = torotow_g,
     .f = torotow_f,
     .argument = torotow_argument,
     .parts = 10},
    {.name = "toroid", .argument = toroid_argument, .parts = 3}};

} // namespace

Members tori()
{
    return members;
}

} // namespace zl::minimal
