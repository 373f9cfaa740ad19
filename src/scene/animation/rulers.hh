// What a task file gives as formulas, and the user then changes with rulers: values that follow the
// time, and ranges with the distribution of their points.
#pragma once

#include <algorithm>
#include <cmath>

#include "scene/animation/time_object.hh"
#include "zolpa/math.h"

namespace zl::animation
{

// The variables of formulas: `leading` of the caller's own, then the time and the parameters.
class Variables
{
public:
    Variables(const TIME_PARM *parm, double time, int leading = 0)
        : values(leading + 1 + parm->n_int + parm->n_double)
    {
        g_time_parm_get_var_values(parm, time, &values[leading]);
    }

    double *data() { return values.data(); }

    // The formula may be older than the parameters, and know more of them.
    double value_of(T_FUN *formula)
    {
        if (int(values.size()) < formula->variable_count) values.resize(formula->variable_count);
        return formula->eval(formula, values.data());
    }

private:
    std::vector<double> values;
};

// These two put a new ruler into the menus, and answer it or NULL.

// `value` follows the curve in the file `path` + ".sp", or else a formula. Its first variable is
// the time, and is overwritten in `variables`.
FUNCTION_BAR1D *formula_ruler(T_FUN *formula, double *variables, double *value, double *time,
                              const std::string &path);

// Its curve is that in the file `path` + ".sp", or else spreads points evenly between two formulas
// of the time. The ruler is there for the editor of the curve; its own value means nothing.
FUNCTION_BAR1D *distribution_ruler(T_FUN *min, T_FUN *max, const std::string &label,
                                   const std::string &path);

// Moving the ruler computes the object anew.
inline void connect_ruler(void *ruler, void *object)
{
    send(ruler, "set-instance", object);
    send(ruler, "set-action", "parameter-changed");
}

// Takes a ruler, or NULL, out of the menus and from the time ruler, or NULL, and deletes it.
void delete_ruler(void *ruler, void *time_ruler);

// The body of a method that only passes a message on to the rulers of a record.
template <class Record, class... Arguments>
void *tell_rulers(std::vector<void *> (*rulers_of)(const Record *), const char *message,
                  Arguments... arguments)
{
    ZL_RECEIVER(Record);
    for (void *ruler : rulers_of(self)) send(ruler, message, arguments...);
    return self.done();
}

// The same for a message whose argument must not be NULL.
template <class Record, class Argument>
void *tell_rulers_of(std::vector<void *> (*rulers_of)(const Record *), const char *message,
                     Argument *argument, const char *complaint)
{
    if (argument) return tell_rulers(rulers_of, message, argument);
    return Self<Record>(on_instance).fail(complaint);
}

// A range of which the curve of the distribution is asked only what it can answer.
class Range
{
public:
    Range(double min, double max, const SPLINE1D *curve, int points)
        : reversed(!(max > min)), low(reversed ? max : min), high(reversed ? min : max),
          curve(curve && curve->x && std::isfinite(high - low) ? curve : nullptr), points(points)
    {
    }

    double at(int i) const
    {
        if (reversed) i = points - 1 - i;
        return curve ? dstrbn(i, points, low, high, curve)
                     : std::lerp(low, high, i / (points - 1.));
    }

    // That the range leaves the curve is said once, not for every point.
    std::vector<double> all()
    {
        std::vector<double> values = {at(0)};
        if (curve && curve->y[0] <= curve->y[curve->last])
            for (double *end : {&low, &high})
                *end = std::clamp(*end, curve->y[0], curve->y[curve->last]);
        for (int i = 1; i < points; i++) values.push_back(at(i));
        return values;
    }

private:
    bool reversed;
    double low, high;
    const SPLINE1D *curve;
    int points;
};

} // namespace zl::animation
