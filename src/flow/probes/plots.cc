// The second graphic window, flat plots, and tables.
#include "flow/probes/plots.hh"

#include "devices/common/device_state.hh"
#include "kernel/files/replace_file.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"

namespace zl::probes
{

std::string number_text(double value, int decimals)
{
    const bool is_small = value != 0 && std::abs(value) < std::pow(10, -decimals / 2.0);
    return is_small ? format("%g", value) : format("%.*f", decimals, value);
}

// ---- tables

bool write_table(const char *path, const std::function<void(FILE *)> &write)
{
    ReplacedFile file(path);
    if (!file) return false;
    const DecimalPoint decimal_point;
    write(file);
    return file.finish();
}

Numbers evenly_spaced(double first, double last, int steps)
{
    Numbers numbers = {first};
    for (int i = 1; i <= steps; i++) numbers.push_back(std::lerp(first, last, double(i) / steps));
    return numbers;
}

// ---- windows

namespace
{

struct WindowFrame {
    int corner[2] = {}, size[2] = {}; // y counts from below

    explicit WindowFrame(GRAPHICDEVICE *device)
    {
        const StandardDevice standard(device);
        get(device, G_ORIGIN, corner);
        get(device, G_RESOLUTION, size);
    }
    int top() const { return corner[1] + size[1]; }
};

// Unless the user's resources say otherwise, a new window is tiny. Without a window manager it also
// lies on the first one, in which he has to click.
void make_room(GRAPHICDEVICE *window, GRAPHICDEVICE *first)
{
    const WindowFrame taken(first);
    const StandardDevice standard(window);
    enlarge_window(window);
    const WindowFrame own(window);
    if (own.corner[0] != taken.corner[0] || own.top() != taken.top()) return;
    constexpr int gap = 10;
    const int beside[2] = {taken.corner[0] + taken.size[0] + gap, own.corner[1]};
    set(window, G_ORIGIN, beside);
}

} // namespace

PlotWindow::PlotWindow(Kind kind)
{
    GRAPHICDEVICE *first = graphic_device();
    if (first)
        window = kind == copied ? send(first, "copy", first->isa, "graphicout")
                                : send(first->isa, "new-instance", "graphicout");
    if (!window) {
        error(kind == of_curve ? "Cant't open second graphicwindow"
                               : "time_array_to_graph: can't open new graphic window");
        return;
    }
    if (window->on_screen) make_room(window, first);
    show([](GRAPHICDEVICE *) {});
}

void PlotWindow::show(const std::function<void(GRAPHICDEVICE *)> &draw) const
{
    if (!window) return;
    const StandardDevice standard(window);
    window->clear();
    draw(window);
    window->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
}

int wait_for_button()
{
    const GRAPHICDEVICE *device = graphic_device();
    double x, y;
    int key = 0;
    while (key != G_PICK_LEFT && key != G_PICK_MIDDLE && key != G_PICK_RIGHT)
        if (!device || !send(device, "get-pick-pos", &x, &y, &key)) return G_PICK_RIGHT;
    return key;
}

// ---- scales

void Extremes::add(std::span<const double> numbers)
{
    for (const double number : numbers) {
        if (!std::isfinite(number)) continue;
        min = is_empty ? number : std::min(min, number);
        max = is_empty ? number : std::max(max, number);
        is_empty = false;
    }
}

Scale::Scale(const Extremes &range, double start, double length, double least_width)
    : low(std::min(range.min, 0.0)), start(start)
{
    const double width = std::max(range.max, 0.0) - low;
    factor = width > least_width ? length / width : 1;
}

Scale::Scale(const Extremes &range, double start, double length) : Scale(range, start, length, 0)
{
    if (range.min != 0 || range.max != 0) return;
    low = -1;
    factor = length / 2;
}

Numbers Scale::operator()(std::span<const double> numbers) const
{
    Numbers scaled;
    for (const double number : numbers) scaled.push_back((*this)(number));
    return scaled;
}

// ---- drawing

void draw_polyline(GRAPHICDEVICE *device, std::span<const Vec3> points)
{
    bool continues = false;
    for (const Vec3 &point : points) {
        const bool is_finite = std::isfinite(point[0] + point[1] + point[2]);
        if (is_finite) (continues ? device->draw : device->move)(point);
        continues = is_finite;
    }
}

void draw_extremes(GRAPHICDEVICE *device, const Extremes &extremes, double depth)
{
    device->text(Vec3(-0.8, -0.98, depth), ("min = " + number_text(extremes.min, 3)).c_str());
    device->text(Vec3(0.2, -0.98, depth), ("max = " + number_text(extremes.max, 3)).c_str());
}

void draw_axes(GRAPHICDEVICE *device, const Numbers &x, double zero_height,
               const Extremes &extremes)
{
    const double y = zero_height;
    set(device, G_LINE_COLOR, white);
    draw_extremes(device, extremes);
    draw_polyline(device, {{-0.85, y, 0}, {0.9, y, 0}});
    draw_polyline(device, {{-0.8, -0.85, 0}, {-0.8, 0.85, 0}});
    draw_polyline(device, {{0.88, y + 0.02, 0}, {0.9, y, 0}, {0.88, y - 0.02, 0}});
    draw_polyline(device, {{-0.82, 0.83, 0}, {-0.8, 0.85, 0}, {-0.78, 0.83, 0}});
    for (const double tick : x) draw_polyline(device, {{tick, y + 0.02, 0}, {tick, y - 0.02, 0}});
}

void draw_curve(GRAPHICDEVICE *device, const Numbers &x, const Numbers &y, const Vec3 &color)
{
    std::vector<Vec3> points;
    for (size_t i = 0; i < x.size(); i++) points.emplace_back(x[i], y[i], 0);
    if (points.size() == 1) points.push_back(points[0]); // a dot
    set(device, G_LINE_COLOR, color);
    draw_polyline(device, points);
}

} // namespace zl::probes

using namespace zl;
using namespace zl::probes;

void time_array_to_file(const double *values, double t0, double t1, int steps, const char *header,
                        const char *path)
try {
    const bool is_written = write_table(path, [&](FILE *file) {
        fprintf(file, "%s# usage in gnuplot: plot '%s' with lines\n", header ? header : "", path);
        for (const double time : evenly_spaced(t0, t1, steps))
            fprintf(file, "%12.8lg  %12.8lg\n", time, *values++);
    });
    if (!is_written) error(Report("time-graph: cannot open file \"%s\"", path));
} catch (...) {
    without_memory(__func__);
}

void time_array_to_graph(double *const *values, int last, double, double, int steps,
                         GRAPHICDEVICE **window)
try {
    static constexpr Vec3 colors[G_PROBE_CURVES] = {
        {0, 1, 0},   {1, 0, 0}, {1, 0.5, 0}, {1, 1, 0}, {0.5, 1, 0},
        {0, 1, 0.5}, {0, 1, 1}, {0, 0.5, 1}, {0, 0, 1}, {0.5, 0, 1}};
    const Numbers x = evenly_spaced(-0.8, 0.85, steps);
    const auto curve = [&](int slot) { return std::span<const double>(values[slot], x.size()); };
    Extremes extremes;
    for (int slot = 0; slot <= last; slot++) extremes.add(curve(slot));
    const Scale height(extremes, plot_bottom, plot_size);

    const PlotWindow plot(PlotWindow::of_times);
    plot.show([&](GRAPHICDEVICE *device) {
        draw_axes(device, x, height(0), extremes);
        for (int slot = 0; slot <= last; slot++)
            draw_curve(device, x, height(curve(slot)), colors[slot % G_PROBE_CURVES]);
    });
    *window = nullptr;
    refer(*window, plot.device());
} catch (...) {
    without_memory(__func__);
}
