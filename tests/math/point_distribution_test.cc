// Points distributed by the curve y = x x, which is flat at 0.
#include <cmath>
#include <gtest/gtest.h>

#include "kernel/class.hh"
#include "printed.hh"
#include "zolpa.h"

using namespace zl;

ZL_CLASS(Parabola, Root, SPLINE1D);

extern "C" void *parabola_eval(double x)
{
    static double y;
    Self<SPLINE1D> self(on_instance);
    y = x * x;
    return self.done(&y);
}
ZL_METHOD(Parabola, "eval", parabola_eval, 0);

extern "C" void *parabola_inv_eval(double y)
{
    static double x;
    Self<SPLINE1D> self(on_instance);
    x = std::sqrt(y);
    return self.done(&x);
}
ZL_METHOD(Parabola, "inv-eval", parabola_inv_eval, 0);

TEST(PointDistribution, FollowsTheCurve)
{
    double nodes[] = {0, 1};
    SPLINE1D *curve = send(Parabola, "new-instance", "curve");
    curve->last = 1;
    curve->x = curve->y = nodes;

    for (int i = 0; i < 5; i++) {
        EXPECT_NEAR(dstrbn(i, 5, 0, 1, curve), i * i / 16.0, 1e-12);
        EXPECT_NEAR(dstrbn(i, 5, 0.25, 0.25, curve), 0.25, 1e-12);
    }
    EXPECT_NEAR(dstrbn(0, 3, 0.04, 0.36, curve), 0.04, 1e-12);
    EXPECT_NEAR(dstrbn(1, 3, 0.04, 0.36, curve), 0.16, 1e-12);
    std::string message = printed(1, [&] { EXPECT_EQ(dstrbn(0, 5, -1, 1, curve), 0); });
    EXPECT_NE(message.find("on LEFT side,"), std::string::npos);
    EXPECT_EXIT(dstrbn(0, 5, 1, 0, curve), testing::ExitedWithCode(5), "");

    curve->x = curve->y = nullptr;
    send(curve, "delete");
}
