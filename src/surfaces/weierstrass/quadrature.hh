// Integrals along a straight path, of several functions at once. Unlike the integrators that
// clients call, this one gives up when there is a pole on the path, and soon.
//
// The rule is Gauss's with three points inside Kronrod's with seven. It never asks for a value at
// an end of the path, where grids have their branch points, and halves what is not precise enough.
#pragma once

#include <array>
#include <optional>

#include "surfaces/weierstrass/arithmetic.hh"

namespace zl::minimal
{

template <size_t n> using Values = std::array<Complex, n>;

// `integrand(z, t)` gets a point and how far along the path it lies, from 0 to 1.
template <size_t n, class Integrand> class Quadrature
{
public:
    Quadrature(Integrand integrand, Complex from, Complex to)
        : integrand(integrand), from(from), to(to)
    {
    }

    std::optional<Values<n>> integral()
    {
        if (from == to) return Values<n>();
        Estimate whole = estimate(0, 1);
        if (whole.error <= precision * whole.size) return whole.value;
        slows_at_ends = true;
        whole = estimate(0, 1);
        Values<n> sum = {};
        if (!std::isfinite(whole.size) || !add(sum, whole, 0, 1, precision * whole.size))
            return std::nullopt;
        return sum;
    }

private:
    static constexpr double precision = 1e-6, shortest = 0x1p-22;

    struct Estimate {
        Values<n> value;
        double error; // that of the coarser rule
        double size;  // of the integral if nothing cancelled out
    };

    // With t = 3s^2 - 2s^3 the path is run through slowly at its ends, which takes away a
    // singularity like that of 1 / sqrt(t).
    Estimate estimate(double a, double b)
    {
        static constexpr struct {
            double place, fine, coarse;
        } nodes[] = {{-0.960491268708020283, 0.104656226026467265, 0},
                     {-0.774596669241483377, 0.268488089868333441, 5. / 9},
                     {-0.434243749346802558, 0.401397414775962223, 0},
                     {0, 0.450916538658474142, 8. / 9},
                     {0.434243749346802558, 0.401397414775962223, 0},
                     {0.774596669241483377, 0.268488089868333441, 5. / 9},
                     {0.960491268708020283, 0.104656226026467265, 0}};
        Values<n> fine = {}, coarse = {};
        double size = 0, error = 0;
        for (const auto &node : nodes) {
            const double s = (a + b + (b - a) * node.place) / 2;
            const double t = slows_at_ends ? s * s * (3 - 2 * s) : s;
            const double speed = slows_at_ends ? 6 * s * (1 - s) : 1;
            const Values<n> values = integrand(from + t * (to - from), t);
            for (size_t k = 0; k < n; k++) {
                fine[k] = fine[k] + node.fine * speed * values[k];
                coarse[k] = coarse[k] + node.coarse * speed * values[k];
                size += node.fine * speed * (std::abs(values[k].re) + std::abs(values[k].im));
            }
        }
        const Complex half = (b - a) / 2 * (to - from);
        for (size_t k = 0; k < n; k++) {
            error += norm(half * (fine[k] - coarse[k]));
            fine[k] = half * fine[k];
        }
        return {fine, std::sqrt(error), size * modulus(half)};
    }

    bool add(Values<n> &sum, const Estimate &part, double a, double b, double tolerance)
    {
        if (!std::isfinite(part.error) || --parts_left < 0) return false;
        if (part.error <= std::max(tolerance, precision * part.size)) {
            for (size_t k = 0; k < n; k++) sum[k] = sum[k] + part.value[k];
            return true;
        }
        const double middle = (a + b) / 2;
        return b - a > shortest && add(sum, estimate(a, middle), a, middle, tolerance) &&
               add(sum, estimate(middle, b), middle, b, tolerance);
    }

    Integrand integrand;
    Complex from, to;
    bool slows_at_ends = false;
    int parts_left = 1000;
};

template <size_t n, class Integrand>
std::optional<Values<n>> integral(Integrand integrand, Complex from, Complex to)
{
    return Quadrature<n, Integrand>(integrand, from, to).integral();
}

} // namespace zl::minimal
