// What compiled formulas refer to by number: the functions and constants with a name of their own.
#pragma once

#include <cmath>
#include <numbers>

namespace zl
{

inline double positive(double x)
{
    return x > 0 ? x : 0;
}

inline double integer_power(double x, int exponent)
{
    // Small powers are products, many times faster than the general function.
    switch (exponent) {
    case 2:
        return x * x;
    case 3:
        return x * x * x;
    case 4:
        return x * x * (x * x);
    default:
        return std::pow(x, exponent);
    }
}

struct FormulaFunction {
    const char *name;
    double (*function)(double);
};
inline constexpr FormulaFunction formula_functions[] = {
    {"arccos", std::acos}, {"arcsin", std::asin}, {"arctan", std::atan}, {"cos", std::cos},
    {"cosh", std::cosh},   {"exp", std::exp},     {"log", std::log},     {"sin", std::sin},
    {"sinh", std::sinh},   {"sqrt", std::sqrt},   {"tan", std::tan},     {"tanh", std::tanh},
    {"pos", positive},     {"abs", std::fabs},
};

struct FormulaConstant {
    const char *name;
    double value;
};
inline constexpr FormulaConstant formula_constants[] = {
    {"pi", std::numbers::pi},
    {"PI", std::numbers::pi},
    {"E", std::numbers::e},
};

} // namespace zl
