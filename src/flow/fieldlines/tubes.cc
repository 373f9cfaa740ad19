// Field lines in the picture: polygons or tubes, whose colour tells why they end.
#include <algorithm>
#include <cstdio>
#include <optional>

#include "devices/common/device_state.hh"
#include "devices/shapes/moving_frame.hh"
#include "kernel/objects/exported.hh"
#include "projects/project.hh"
#include "triang/storage/storage.hh"
#include "triang/storage/triang_point.hh"
#include "widgets/display_panel.hh"
#include "zolpa/devices/texture.h"
#include "zolpa/flow/fieldlines.h"

using namespace zl;

namespace
{

constexpr int most_sides = 1000; // the user may type any number

// The settings of all tubes. Points that are nearer than epsilon to the one before are left out.
double log_radius = -4;
int discretisation = 5;
double log_epsilon = -15;

Panel tube_panel()
{
    return {send(Ruler, "new-instance", &log_radius, "fieldline radius", dfDouble),
            send(Ruler, "new-instance", &discretisation, "fieldline discr.", dfInt),
            send(Ruler, "new-instance", &log_epsilon, "fieldline epsilon", dfDouble)};
}

// ---- colours

// Open, closed, at the boundary, and anything else.
constexpr int color_count = 4;
constexpr double colors[color_count][4] = {
    {1, 0, 0, 1}, {0, 1, 0, 1}, {0.5, 0.5, 1, 1}, {0.5, 0.5, 0.5, 1}};

int color_index(const FIELDLINE *line)
{
    const bool has_ended = line->end_code >= FIELDLINE_OPEN && line->end_code <= FIELDLINE_LEFT;
    return has_ended ? line->end_code - FIELDLINE_OPEN : color_count - 1;
}

// One texel for each colour. False when the device has no textures.
bool begin_color_texture(GRAPHICDEVICE *device)
{
    static const unsigned char texels[color_count] = {0, 1, 2, 3};
    static int texture = 0;
    if (texture <= 0) {
        texture = device->add_texture(1, color_count, 1, 1, 0, 4, G_COLOR_INDEX,
                                      G_TEXTURE_UNSIGNED_CHAR, nullptr, TEXTURE_KEEPS_DATA, texels);
        if (texture <= 0) return false;
        device->texture_colormap(texture, color_count, G_TEXTURE_DOUBLE, colors);
        g_texture_set_attribute(device, G_TEXTURE_MODE, texture, G_TEXTURE_MODULATE_MODE);
        for (int filter : {G_TEXTURE_MIN_FILTER, G_TEXTURE_MAG_FILTER})
            g_texture_set_attribute(device, filter, texture, G_TEXTURE_NEAREST_MODE);
    }
    if (!device->begin_texture(texture)) device->set_texture_data(texture, texels);
    return true;
}

void draw_polygon(const TRIANG1D *line, GRAPHICDEVICE *device)
{
    for (int i = 0; i < line->number_of_points; i++)
        (i ? device->draw : device->move)(point_at(line, i));
}

} // namespace

void render_fieldline(TRIANG1D *line, int sides, double radius, GRAPHICDEVICE *device)
try {
    if (sides < 2) return draw_polygon(line, device);
    std::vector<Vec3> points(line->number_of_points);
    for (int i = 0; i < line->number_of_points; i++) points[i] = point_at(line, i);
    drop_repeated_points(points, std::max(std::exp(log_epsilon), 1e-14));
    if (points.size() < 2) {
        fprintf(stderr, "render_fieldline: all points are identical\n");
        return;
    }
    std::optional<WithoutDepthCue> without_depth_cue;
    if (device->grid_patch != G_GRID) without_depth_cue.emplace(device);
    sides = std::min(sides, most_sides);
    const std::vector<MovingFrame> frames = frames_along(points, false);
    draw_end(device, frames.front().turned_back(), sides, radius, 0);
    draw_bands(device, frames, sides, radius);
    draw_end(device, frames.back(), sides, radius, 1);
} catch (...) {
    without_memory(__func__);
}

void visualize_fieldline(FIELDLINE *line, GRAPHICDEVICE *device)
try {
    const int index = color_index(line);
    if (device->grid_patch == G_GRID) {
        const auto [red, green, blue, opacity] = colors[index];
        const SavedAttribute color(device, G_LINE_COLOR, Vec3(red, green, blue));
        return draw_polygon(triang::points_of(line), device);
    }
    show_panel(visualize_fieldline, tube_panel);
    const bool is_colored = device->grid_patch == G_TEXTURE && begin_color_texture(device);
    if (is_colored) device->texture_coord(Vec3((index + 0.4) / color_count, 0, 0));
    render_fieldline(triang::points_of(line), discretisation, std::exp(log_radius), device);
    if (is_colored) device->end_texture();
} catch (...) {
    without_memory(__func__);
}

/// Draws the line: in wire frames and with textures red when it is open, green when it is closed
/// and blue when it reaches the boundary.
extern "C" void *fieldline_display()
{
    Self<FIELDLINE> self(on_instance);
    if (!self) return self.fail("display: can't manage classes");
    if (!triang::has_places(triang::points_of<FIELDLINE>(self))) return self.done(nullptr);
    GRAPHICDEVICE *device = graphic_device();
    if (device) visualize_fieldline(self, device);
    return self.done_if(device);
}
ZL_PROJECT_METHOD("magnet", Fieldline, "display", fieldline_display, METHOD_UPDATES);

/// Draws the line and ends the frame.
extern "C" void *fieldline_show()
{
    Self<FIELDLINE> self(on_instance);
    if (!self) return self.fail("display: can't manage classes");
    if (!send(self, "display")) return self.done(nullptr);
    int swap = 1;
    graphic_device()->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, &swap);
    return self.done();
}
ZL_PROJECT_METHOD("magnet", Fieldline, "show", fieldline_show, METHOD_UPDATES);
