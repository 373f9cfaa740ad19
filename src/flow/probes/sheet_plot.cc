// Values along a curve and over time, plotted as a surface in space: time runs to the right, the
// value upwards, and the arc length towards the viewer.
#include "devices/common/device_state.hh"
#include "flow/probes/plots.hh"
#include "kernel/objects/exported.hh"

using namespace zl;
using namespace zl::probes;

namespace
{

struct SheetScales {
    Scale arc_length, time, value;
    SheetScales(std::span<const double> arc_lengths, std::span<const double> times,
                const Extremes &values)
        : arc_length(Extremes(arc_lengths), -0.6f, 1.4f), time(Extremes(times), -0.8, 1.5),
          value(values, -0.8, 1.4f)
    {
    }
};

using Grid = std::vector<std::vector<Vec3>>; // by point of the curve, and by time

// A rotation if the axis has length 1. A shorter one also shrinks, so that the plot fits in.
void make_turn(MATRIX44 matrix, const Vec3 &axis, double angle)
{
    const double c = std::cos(angle), s = std::sin(angle);
    g_matrix44_set_identity(matrix);
    for (int i = 0; i < 3; i++) {
        const int j = (i + 1) % 3, k = (i + 2) % 3;
        matrix[i][i] = (1 - c) * axis[i] * axis[i] + c;
        matrix[i][j] = (1 - c) * axis[i] * axis[j] - s * axis[k];
        matrix[j][i] = (1 - c) * axis[i] * axis[j] + s * axis[k];
    }
}

void set_view(GRAPHICDEVICE *device)
{
    MATRIX44 tilt, turn, view;
    g_matrix44_set_identity(view);
    device->transform(G_MODE_SET, G_MATRIX_PROJECTION, view);
    device->transform(G_MODE_SET, G_MATRIX_MODEL, view);
    make_turn(tilt, {0.5, 0, 0}, 0.5);
    make_turn(turn, {0, 0.5, 0}, 0.7f);
    g_matrix44_mult(view, tilt, turn);
    device->transform(G_MODE_SET, G_MATRIX_VIEW, view);
}

// In place of those that the window has been given with the rest of the first one.
void set_lights(GRAPHICDEVICE *device)
{
    const int count = device->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr);
    for (int number = 1; number <= count; number++) device->delete_lightsource(number);
    LIGHTSOURCE_DEV lights[] = {
        {G_LIGHT_POSITIONAL, 1, {0.3, 0.3, 0.3}, {-1, 1, 1}, {1, -1, -1}, 0},
        {G_LIGHT_POSITIONAL, 1, {0.3, 0.3, 0.3}, {1, 1, 1}, {-1, -1, -1}, 0},
        {G_LIGHT_POSITIONAL, 1, {0.6, 0.6, 0.6}, {0, -1, 0}, {0, 1, 0}, 0}};
    for (LIGHTSOURCE_DEV &light : lights)
        if (const int number = device->generate_lightsource(light.type))
            device->lightsource(G_MODE_SET, number, &light);
    // Slopes that none of them reaches would vanish in the black background.
    SUPROP_DEV surface = {};
    get(device, G_PATCH_SUPROP, surface);
    Vec3(0, 0.2, 0.2).copy_to(surface.emission);
    set(device, G_PATCH_SUPROP, surface);
}

void draw_axes_in_space(GRAPHICDEVICE *device)
{
    draw_polyline(device, {{-0.85, -0.8, -0.7}, {1.3, -0.8, -0.7}});
    draw_polyline(device, {{-0.8, -0.85, -0.7}, {-0.8, 0.85, -0.7}});
    draw_polyline(device, {{-0.8, -0.8, -0.8}, {-0.8, -0.8, 0.83}});
    draw_polyline(device, {{1.28, -0.78, -0.7}, {1.3, -0.8, -0.7}, {1.28, -0.82, -0.7}});
    draw_polyline(device, {{-0.82, 0.83, -0.7}, {-0.8, 0.85, -0.7}, {-0.78, 0.83, -0.7}});
    draw_polyline(device, {{-0.8, -0.78, 0.81}, {-0.8, -0.8, 0.83}, {-0.8, -0.82, 0.81}});
}

void draw_wires(GRAPHICDEVICE *device, const Grid &grid)
{
    for (size_t k = 0; k < grid[0].size(); k++) {
        std::vector<Vec3> at_one_time;
        for (const auto &row : grid) at_one_time.push_back(row[k]);
        draw_polyline(device, at_one_time);
    }
    for (const auto &row : grid) draw_polyline(device, row);
}

Vec3 direction_of(const Vec3 &vector)
{
    return length(vector) > 0 ? vector / length(vector) : Vec3();
}

// Each cell is flat, with the mean of the normals round its corners.
void draw_cells(GRAPHICDEVICE *device, const Grid &grid)
{
    using Corners = std::array<std::pair<size_t, size_t>, 4>;
    const auto for_each_cell = [&](auto &&action) {
        for (size_t i = 0; i + 1 < grid.size(); i++)
            for (size_t k = 0; k + 1 < grid[i].size(); k++)
                if (std::isfinite(grid[i][k][1] + grid[i][k + 1][1] + grid[i + 1][k + 1][1] +
                                  grid[i + 1][k][1]))
                    action(Corners{{{i, k}, {i, k + 1}, {i + 1, k + 1}, {i + 1, k}}});
    };
    Grid normals(grid.size(), std::vector<Vec3>(grid[0].size()));
    for_each_cell([&](const Corners &corners) {
        const auto point = [&](int n) { return grid[corners[n].first][corners[n].second]; };
        const Vec3 normal = direction_of(cross(point(1) - point(0), point(3) - point(0)));
        for (const auto &[i, k] : corners) normals[i][k] += normal;
    });
    for_each_cell([&](const Corners &corners) {
        Vec3 normal;
        for (const auto &[i, k] : corners) normal += normals[i][k];
        device->begin_patch();
        device->patch_color(Vec3(0, 1, 1));
        device->patch_normal(direction_of(normal));
        for (const auto &[i, k] : corners) device->patch_vertex(grid[i][k]);
        device->end_patch();
    });
}

} // namespace

Extremes ValueSheet::draw(GRAPHICDEVICE *device, bool is_filled) const
{
    Extremes extremes;
    for (const Numbers &row : values) extremes.add(row);
    const SheetScales scaled(arc_lengths, times, extremes);
    Grid grid(values.size());
    for (size_t i = 0; i < values.size(); i++)
        for (size_t k = 0; k < times.size(); k++)
            grid[i].emplace_back(scaled.time(times[k]), scaled.value(values[i][k]),
                                 scaled.arc_length(arc_lengths[i]));

    const SavedMatrix view(device, G_MATRIX_VIEW);
    set_view(device);
    draw_axes_in_space(device);
    if (is_filled) set_lights(device);
    (is_filled ? draw_cells : draw_wires)(device, grid);
    return extremes;
}

void tr_pbe_scale(double *const *values, double **scaled_values, int count, int n, const void *,
                  const double *a, double *scaled_a, const double *b, double *scaled_b, double *min,
                  double *max)
try {
    const size_t rows = std::max(n, 0), columns = std::max(count, 0);
    Extremes extremes;
    for (size_t i = 0; i < rows; i++) extremes.add({values[i], columns});
    const SheetScales scaled({a, rows}, {b, columns}, extremes);
    std::ranges::copy(scaled.arc_length({a, rows}), scaled_a);
    std::ranges::copy(scaled.time({b, columns}), scaled_b);
    for (size_t i = 0; i < rows; i++)
        std::ranges::copy(scaled.value({values[i], columns}), scaled_values[i]);
    *min = extremes.min;
    *max = extremes.max;
} catch (...) {
    without_memory(__func__);
}
