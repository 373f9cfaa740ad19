// Ten million lookups through the default colour bar, against the same blend written in place.
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <random>
#include <vector>

#include "colorbar/color_map.hh"
#include "zolpa.h"

namespace
{

constexpr int batch = 10000, batches = 1000;

struct Color {
    VEC3 rgb;
};

// Processor time for each lookup, the best of several rounds.
template <class Lookup> double nanoseconds(const std::vector<double> &values, Lookup lookup)
{
    static Color colors[batch];
    double best = 1e9;
    for (int round = 0; round < 5; round++) {
        const clock_t start = clock();
        for (int k = 0; k < batches; k++) {
            for (int i = 0; i < batch; i++) lookup(values[i], colors[i].rgb);
            asm volatile("" : : "r"(colors) : "memory");
        }
        best = std::min(best, 1e9 * double(clock() - start) / CLOCKS_PER_SEC / batch / batches);
    }
    return best;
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
    const double by_hand = nanoseconds(values, [=](double value, double *rgb) {
        const double t = (std::clamp(value, min, max) - min) / (max - min);
        (low + rise * t).copy_to(rgb);
    });
    auto compare = [&](const char *what, auto lookup) {
        const double ours = nanoseconds(values, lookup);
        printf("%-22s %5.2f ns, by hand %5.2f ns, ratio %.1f (aim 2, accept 4)\n", what, ours,
               by_hand, ours / by_hand);
    };
    compare("g_get_color_for_value",
            [=](double value, double *rgb) { g_get_color_for_value(bar, value, rgb); });
    const zl::ColorMap colors(bar);
    compare("ColorMap", [=](double value, double *rgb) { colors.color(value, rgb); });
}
