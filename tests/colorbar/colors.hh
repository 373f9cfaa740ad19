// A bar that ends with the test, and colours that can be compared.
#pragma once

#include <gtest/gtest.h>

#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "zolpa/colorbar.h"
#include "zolpa/widgets.h"

namespace zl::test
{

constexpr Vec3 black, red(1, 0, 0), green(0, 1, 0), blue(0, 0, 1), white(1, 1, 1);

struct Bar {
    COLORBAR *bar = send(Colorbar, "new-instance", "bar");

    explicit Bar(double min = 0, double max = 1)
    {
        bar->min = min;
        bar->max = max;
    }
    ~Bar() { send(bar, "delete"); }
    Bar(const Bar &) = delete;
    COLORBAR *operator->() const { return bar; }
    operator COLORBAR *() const { return bar; }

    Vec3 color(double value) const
    {
        Vec3 rgb;
        g_get_color_for_value(bar, value, rgb);
        return rgb;
    }
};

constexpr int sample_count = 11;

// As if the user had chosen it in the list.
inline void choose_sample(COLORBAR *bar, int key)
{
    XLIST list = {};
    list.result = list.choice;
    list.result_key = key;
    send(bar, "eval-samples-xlist", &list);
}

inline testing::AssertionResult same(const Vec3 &a, const Vec3 &b, double tolerance = 1e-9)
{
    if (length(a - b) <= tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << a[0] << " " << a[1] << " " << a[2] << " is not " << b[0]
                                       << " " << b[1] << " " << b[2];
}

} // namespace zl::test
