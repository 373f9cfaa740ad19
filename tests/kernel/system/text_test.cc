// Print formats from outside: only one conversion of the right kind passes.
#include "kernel/system/text.hh"

#include <gtest/gtest.h>

TEST(Text, FormatsFromOutsidePrintOneValue)
{
    for (const char *good : {"%f", "x = %-8.3f mm", "100%% of %+.2e", "%lg", "%05.1f"})
        EXPECT_TRUE(zl::prints_one(good, 'f')) << good;
    for (const char *bad : {"", "none", "%", "100%%", "%f %f", "%d", "%s", "%n", "%*f", "%.*f",
                            "%1$f", "%Lf", "%9999f", "%.9999f", "%f%", "%.3.3f"})
        EXPECT_FALSE(zl::prints_one(bad, 'f')) << bad;
    EXPECT_TRUE(zl::prints_one("%3d.", 'd') && zl::prints_one("<%s>", 's'));
    EXPECT_FALSE(zl::prints_one("%ld", 'd') || zl::prints_one("%hhn", 's'));
}
