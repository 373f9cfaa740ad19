// Ten million lookups through the default colour bar, against the same blend written in place.
#include <algorithm>
#include <random>
#include <vector>

#include "colorbar/color_map.hh"
#include "measure.hh"
#include "zolpa.h"

namespace
{

constexpr int batch = 10000, batches = 1000;

struct Color {
    VEC3 rgb;
};

template <class Lookup> double seconds_each(const std::vector<double> &values, Lookup lookup)
{
    static Color colors[batch];
    const double all = least_seconds(5, [&] {
        for (int k = 0; k < batches; k++) {
            for (int i = 0; i < batch; i++) lookup(values[i], colors[i].rgb);
            asm volatile("" : : "r"(colors) : "memory");
        }
    });
    return all / batch / batches;
}

} // namespace

int main()
{
    std::mt19937 random;
    std::vector<double> values(batch);
    for (double &value : values) value = std::uniform_real_distribution(0.0, 1.0)(random);
    const COLORBAR *bar = zl::send(Colorbar, "get-stdcolorbar", &random, "bench");

    const double min = bar->min, max = bar->max;
    const zl::Vec3 low = bar->min_color, rise = zl::Vec3(bar->max_color) - low;
    const double by_hand = seconds_each(values, [=](double value, double *rgb) {
        const double t = (std::clamp(value, min, max) - min) / (max - min);
        (low + rise * t).copy_to(rgb);
    });
    auto compare = [&](const char *what, auto lookup) {
        print_ratio(what, {seconds_each(values, lookup), by_hand}, "by hand", {2, 4});
    };
    compare("g_get_color_for_value",
            [=](double value, double *rgb) { g_get_color_for_value(bar, value, rgb); });
    const zl::ColorMap colors(bar);
    compare("ColorMap", [=](double value, double *rgb) { colors.color(value, rgb); });
}
