// Points distributed by the curve y = x x, which is flat at 0.
#include <cmath>
#include <gtest/gtest.h>

#include "printed.hh"
#include "zolpa.h"

using namespace zl;

TEST(PointDistribution, FollowsTheCurve)
{
    SPLINE1D *curve = send(Spline1d, "new-instance", "curve");
    EXPECT_EQ(reported([&] { EXPECT_TRUE(std::isnan(dstrbn(0, 5, 0, 1, curve))); }),
              "dstrbn: no distribution spline");
    send(curve, "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 1);
    curve->tangent[0] = 0;
    curve->tangent[1] = 2;
    send(curve, "nodes2bezier");

    for (int i = 0; i < 5; i++) {
        EXPECT_NEAR(dstrbn(i, 5, 0, 1, curve), i * i / 16.0, 1e-12);
        EXPECT_NEAR(dstrbn(i, 5, 0.25, 0.25, curve), 0.25, 1e-12);
    }
    EXPECT_NEAR(dstrbn(0, 3, 0.04, 0.36, curve), 0.04, 1e-12);
    EXPECT_NEAR(dstrbn(1, 3, 0.04, 0.36, curve), 0.16, 1e-12);
    std::string message = printed(1, [&] { EXPECT_EQ(dstrbn(0, 5, -1, 1, curve), 0); });
    EXPECT_NE(message.find("on LEFT side,"), std::string::npos);
    EXPECT_EXIT(dstrbn(0, 5, 1, 0, curve), testing::ExitedWithCode(5), "");
    send(curve, "delete");
}
