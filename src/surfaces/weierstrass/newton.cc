// Surfaces on a curve P(z, w) = 0: the root w is followed along each path in small steps, so that
// it stays on its sheet.
#include "surfaces/weierstrass/dedevez.hh"

using namespace zl;
using namespace zl::minimal;

namespace
{

constexpr double NEWTON_ZERO = 1e-7;
constexpr int NEWTON_ITN = 40, most_iterations = 79, steps = 30;

CURVE_FUNCTION polz, dwpolz, dzpolz;

// The steps of the last path.
Complex NEWTON_VEC_Z[steps + 1], NEWTON_VEC_W[steps + 1];

Complex continued(int step, Complex z)
{
    return cnewton(NEWTON_VEC_Z[step], NEWTON_VEC_W[step], z, polz, dwpolz, dzpolz);
}

void follow_root(Complex from, Complex w, Complex to)
{
    NEWTON_VEC_Z[0] = from;
    NEWTON_VEC_W[0] = w;
    for (int k = 1; k <= steps; k++) {
        NEWTON_VEC_Z[k] = from + double(k) / steps * (to - from);
        NEWTON_VEC_W[k] = continued(k - 1, NEWTON_VEC_Z[k]);
    }
}

} // namespace

void newton_init(DEDEVEZ *surface)
{
    polz = surface->weier_poly;
    dwpolz = surface->weier_dwpoly;
    dzpolz = surface->weier_dzpoly;
}

COMPLEX cnewton(COMPLEX z0, COMPLEX w0, COMPLEX z1, CURVE_FUNCTION P, CURVE_FUNCTION Pw,
                CURVE_FUNCTION Pz)
{
    if (!P || !Pw || !is_finite(w0)) return no_number;
    Complex w = w0;
    if (const Complex slope = Pz ? Pz(z0, w0) / Pw(z0, w0) : 0; is_finite(slope))
        w = w - slope * (z1 - z0);
    for (int i = 1; i <= most_iterations; i++) {
        Complex derivative = Pw(z1, w);
        if (const double size = modulus(derivative); size == 0) {
            error("dedevez newton: division by zero, dwf=0\n");
            return no_number;
        } else if (size < NEWTON_ZERO) {
            derivative = 1 / size * derivative;
            printf("newton: dwf < NEWTON_ZERO, correction, cont.\n");
        }
        const Complex step = P(z1, w) / derivative;
        w = w - step;
        if (modulus(step) < NEWTON_ZERO || !is_finite(w)) return w;
        if (i > NEWTON_ITN) printf("newton: itn = %d > NEWTON_ITN, cont.\n", i);
    }
    printf("newton: exceeding max number of iterations");
    return w;
}

// A path may end at a branch point, from where both sheets are equally near: the last step is
// never the one that is continued.
COMPLEX get_newton(COMPLEX z)
{
    const double position = ROM_POSITION > 0 ? steps * std::min(ROM_POSITION, 1.0) : 0;
    const int nearest = int(position + 0.5);
    if (std::abs(position - nearest) <= 1e-10) return NEWTON_VEC_W[nearest];
    return continued(std::min(nearest, steps - 1), z);
}

/// Follows the root from one node to the next, and appends it to the grid of the roots.
extern "C" void *dedevez_compute_newton(WEIER_NODE *prev, WEIER_NODE *node)
{
    ZL_RECEIVER(DEDEVEZ);
    newton_init(self);
    if (!survives([=] { follow_root(prev->z, prev->w, node->z); })) return self.done(nullptr);
    node->w = NEWTON_VEC_W[steps];
    return self.done_if(append_point(self, self->newton, {node->w.re, node->w.im, 0}, node));
}
ZL_METHOD(Dedevez, "compute-newton", dedevez_compute_newton, changes);
