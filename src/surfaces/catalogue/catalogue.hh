// The catalogue of minimal surfaces: a row for each member, in the file of its family.
//
// A member has Weierstrass data, and a rule that maps the rectangles of the domain onto a piece of
// the plane so that the lines of the grid end at its branch points and wind around its ends. Its
// parameters are k, the first whole one of the task file, and the real ones d0, d1, ...
#pragma once

#include <span>

#include "surfaces/weierstrass/dedevez.hh"

namespace zl::minimal
{

// A point of the domain.
struct Spot {
    int part;
    double u, v;
    bool is_top_left; // of its part
};

// Data of the kind HERMANN.
struct Curve {
    CURVE_FUNCTION g, dh, poly, dwpoly, dzpoly;
    COMPLEX_FUNCTION first_root;
};

struct Member {
    const char *name = nullptr, *other_name = nullptr;
    int wholes = 0, reals = 0; // the parameters that it always needs
    COMPLEX_FUNCTION g = nullptr, f = nullptr, dg = nullptr;
    const Curve *curve = nullptr;        // in the place of g and f
    Complex (*argument)(Spot) = nullptr; // NULL: the client's, or u + iv
    int parts = 0;                       // how many the rule knows; 0 for any number
    const char *title = nullptr;         // of its reports, unless that is "get_arg (name)"
    void (*prepare)() = nullptr;         // before arguments or data are asked for
    void (*correct)(DEDEVEZ *) = nullptr;

    // Some have only a rule, and leave the data to the client.
    bool has_data() const { return f || curve; }
    COMPLEX_FUNCTION stored_g() const { return curve ? as_stored(curve->g) : g; }
    COMPLEX_FUNCTION stored_f() const { return curve ? as_stored(curve->dh) : f; }

    bool finds_parameters(const DEDEVEZ *surface) const; // if not, it is reported
};

using Members = std::span<const Member>;
Members classical_members(), noids(), saddle_towers(), fences(), tori();

const std::vector<const Member *> &catalogue();
const Member *member_named(std::string_view name); // or NULL

// ---- for the formulas

inline DEDEVEZ *active; // see activate; or NULL

inline int k()
{
    return active && active->time_parm->n_int > 0 ? active->time_parm->int_parm[0] : 0;
}

// Not a number when it is missing.
inline double d(int i)
{
    return active && i < active->time_parm->n_double ? active->time_parm->double_parm[i] : NAN;
}

COMPLEX id(COMPLEX z), const1(COMPLEX), const0(COMPLEX);
COMPLEX power_k_less_1(COMPLEX z), derivative_of_power_k_less_1(COMPLEX z);

// ---- for the rules

Complex polar_grid(Spot spot);     // u is the radius, v the angle
Complex conformal_grid(Spot spot); // u is the logarithm of the radius

inline bool near(double a, double b)
{
    return std::abs(a - b) < 1e-5;
}

// Maps the upper half plane onto the unit disc: 0 to 1, and i to 0.
inline Complex half_plane_to_disc(Complex w)
{
    return (I - w) / (I + w);
}

// Maps the upper half plane onto itself: 0 to 1, and infinity to -1. Grids run through 1, whose
// image is taken to be very far up.
inline Complex ends_to_unit_circle(Complex w)
{
    return w == 1 ? Complex(0, 1e100) : (w + 1) / (1 - w);
}

// Turns the sphere about the axis through 1 and -1, so that the real axis becomes the unit
// circle.
inline Complex quarter_turn(Complex w)
{
    return (w + I) / (I * w + 1);
}

// The upper half plane as the right half of the unit disc, with 0 at 1 and infinity at 0.
inline Complex half_disc(Complex w)
{
    return quarter_turn(conj(root(ends_to_unit_circle(w))));
}

// The rule of surfaces with two ends on the real and two on the imaginary axis: circles around
// z^2 = a and z^2 = -1/a, of which the smallest passes through z^2 = b.
Complex band_grid(Spot spot, double a, double b);

} // namespace zl::minimal
