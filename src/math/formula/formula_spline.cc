// Formulas sampled into splines, which the user can then edit.
#include "kernel/objects/class.hh"
#include "zolpa/math/formula.h"
#include "zolpa/math/spline.h"

using namespace zl;

namespace
{

// Nodes at equal distances. Slopes are difference quotients over a hundredth of an interval, taken
// inside the range.
void sample(T_FUN *formula, double *values, double a, double b, SPLINE1D *spline)
{
    auto value_at = [=](double x) {
        values[0] = x;
        return formula->eval(formula, values);
    };
    spline->x[0] = a;
    spline->y[0] = value_at(a);
    for (int i = 1; i <= spline->last; i++) {
        double x = a + (b - a) * i / spline->last, h = (x - spline->x[i - 1]) / 100;
        spline->x[i] = x;
        spline->y[i] = value_at(x);
        spline->tangent[i] = (spline->y[i] - value_at(x - h)) / h;
    }
    double h = (spline->x[1] - a) / 100;
    spline->tangent[0] = (value_at(a + h) - spline->y[0]) / h;
    for (int i = 0; i <= spline->last; i++) spline->mark[i] = 0;
}

} // namespace

/// Returns a spline with n segments that follows the formula as a function of its first variable,
/// from a to b. The other variables take their numbers from `values`, whose first entry is
/// overwritten. The given spline is changed, or for NULL a new one gets the name and belongs to the
/// caller.
extern "C" void *t_fun_fun2spline(double *values, double a, double b, int n, const char *name,
                                  SPLINE1D *given)
{
    ZL_RECEIVER(T_FUN);
    if (n < 1) return self.fail("t_fun_fun2spline: number of intervals must be positive");
    SPLINE1D *spline = given ? send(given, "list-free") : send(Spline1d, "new-instance", name);
    if (!spline) return self.fail("t_fun_fun2spline: can't create spline");

    spline->degree = spline->ctl_stride = 3;
    if (!send(spline, "list-alloc", n + 1)) {
        if (!given) send(spline, "delete");
        return self.fail("t_fun_fun2spline: can't allocate spline memory");
    }
    spline->last = n;
    sample(self, values, a, b, spline);
    send(spline, "nodes2bezier");
    return self.done(spline);
}
ZL_METHOD(T_Fun, "fun2spline", t_fun_fun2spline, changes);
