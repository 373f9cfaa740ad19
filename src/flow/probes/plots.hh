// What probes make of their numbers: plots in a second graphic window, and tables in files. A value
// that is not finite leaves a gap in a plot.
#pragma once

#include <cstdio>
#include <functional>
#include <initializer_list>
#include <span>
#include <string>
#include <vector>

#include "flow/common/runs.hh"
#include "zolpa/flow/probes.h"

namespace zl::probes
{

using Numbers = std::vector<double>;

// With so many decimals, or by "%g" where zeros would fill half of them: data may be in small
// units.
std::string number_text(double value, int decimals = 6);

constexpr Vec3 white(1, 1, 1), red(1, 0, 0);

// ---- tables

constexpr const char *curve_table = "curve.tab";

// False when the file cannot be opened or written. An older one then stays as it was.
bool write_table(const char *path, const std::function<void(FILE *)> &write);

// steps + 1 numbers at equal distances.
Numbers evenly_spaced(double first, double last, int steps);

// ---- windows

// A window of the standard device's class. It is the standard device only while it is drawn.
class PlotWindow
{
public:
    enum Kind {
        of_curve, // new, and so is the next; they differ in their report of a failure
        of_times,
        copied // with the settings of the standard device
    };
    explicit PlotWindow(Kind kind = of_curve);

    // A new picture. Does nothing when the window could not be opened.
    void show(const std::function<void(GRAPHICDEVICE *)> &draw) const;

    GRAPHICDEVICE *device() const { return window; }

private:
    flow::Made<GRAPHICDEVICE> window;
};

// Lets the user look at a plot, until he presses a mouse button in the first window.
// Answers that button.
int wait_for_button();

// ---- scales

// Of the finite numbers; both 0 when there are none.
struct Extremes {
    Extremes() = default;
    explicit Extremes(std::span<const double> numbers) { add(numbers); }
    void add(std::span<const double> numbers);

    double min = 0, max = 0;
    bool is_empty = true;
};

// Maps a range, widened to contain 0, onto the interval that begins at `start`.
class Scale
{
public:
    // A range of nothing but 0 counts as [-1, 1].
    Scale(const Extremes &range, double start, double length);
    // A range that is no wider than `least_width` is not stretched.
    Scale(const Extremes &range, double start, double length, double least_width);

    double operator()(double number) const { return factor * (number - low) + start; }
    Numbers operator()(std::span<const double> numbers) const;

private:
    double low, start, factor;
};

// ---- drawing

// Where flat plots have their values, and their samples.
constexpr double plot_bottom = -0.8, plot_left = -0.76, plot_size = 1.6;

void draw_polyline(GRAPHICDEVICE *device, std::span<const Vec3> points);
inline void draw_polyline(GRAPHICDEVICE *device, std::initializer_list<Vec3> points)
{
    draw_polyline(device, std::span(points));
}

void draw_extremes(GRAPHICDEVICE *device, const Extremes &extremes, double depth = 0);

// The axes of a flat plot in white, with a tick at each x, and the extremes.
void draw_axes(GRAPHICDEVICE *device, const Numbers &x, double zero_height,
               const Extremes &extremes);

void draw_curve(GRAPHICDEVICE *device, const Numbers &x, const Numbers &y, const Vec3 &color);

// The values of a function along a curve and over time.
struct ValueSheet {
    Numbers arc_lengths, times;
    std::vector<Numbers> values; // for each point of the curve, at all times

    // As a lit surface or a wire frame, with axes. Answers the extremes of the values.
    Extremes draw(GRAPHICDEVICE *device, bool is_filled) const;
};

} // namespace zl::probes
