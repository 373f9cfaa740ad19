// Pictures of the graphic window, tile by tile.
#include "projects/tools/video/capture.hh"

#include <unistd.h>

#include <algorithm>
#include <utility>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"
#include "zolpa/widgets/vhdl.h"

using namespace zl;
using namespace zl::video;

SAVESCREEN g_savescreen = {720, 576, 32, 8, 0};
VIDEO_PARAMETERS g_video_parameters = {0.3, 0, 0, 0, 0, 0, -1, 1, -1, 1};

namespace
{

constexpr int most_attempts = 20; // to read a window that does not stay in its place

// ---- the projection

// Scenes set and get user_proj as if it were the projection. The device has rgb_proj * user_proj.
MATRIX44 user_proj, rgb_proj;
int (*dev_transform)(int mode, int matrix, void *data); // NULL while nothing is captured

int send_projection()
{
    MATRIX44 product;
    g_matrix44_mult(product, rgb_proj, user_proj);
    return dev_transform(G_MODE_SET, G_MATRIX_PROJECTION, product);
}

// The device itself changes the user's projection: only it knows its unit of angles.
int rgbvideo_transform(int mode, int matrix, void *data)
{
    if (matrix != G_MATRIX_PROJECTION || !data) return dev_transform(mode, matrix, data);
    if (mode == G_MODE_GET) {
        g_matrix44_assign(user_proj, *static_cast<MATRIX44 *>(data));
        return 0;
    }
    dev_transform(G_MODE_SET, matrix, user_proj);
    dev_transform(mode, matrix, data);
    dev_transform(G_MODE_GET, matrix, user_proj);
    return send_projection();
}

void install_wrapper(GRAPHICDEVICE *dev)
{
    g_matrix44_set_identity(rgb_proj);
    dev->transform(G_MODE_GET, G_MATRIX_PROJECTION, user_proj);
    dev_transform = std::exchange(dev->transform, rgbvideo_transform);
}

// A device that has lost its window has other operations by now.
void remove_wrapper(GRAPHICDEVICE *dev)
{
    if (dev->transform == rgbvideo_transform) dev->transform = dev_transform;
    dev->transform(G_MODE_SET, G_MATRIX_PROJECTION, user_proj);
}

// The size of the fewest equal parts that are not larger than `most`.
int equal_part(int whole, long most)
{
    const long parts = (whole + most - 1) / most;
    return int((whole + parts - 1) / parts);
}

} // namespace

Area zl::video::effective_area()
{
    const VIDEO_PARAMETERS &chosen = g_video_parameters;
    const double half_width = (chosen.xmax - chosen.xmin) / 2,
                 middle = (chosen.ymin + chosen.ymax) / 2;
    const double half_height = half_width * g_savescreen.height / std::max(g_savescreen.width, 1);
    return {chosen.xmin, middle - half_height, chosen.xmax, middle + half_height};
}

void g_savescreen_set_linewidth(double relative, int width)
{
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) {
        error("g_savescreen_set_linewidth: no GraphicDevice");
        return;
    }
    int size[2] = {width, 0};
    if (relative != 0 && width == 0) get(dev, G_RESOLUTION, size);
    const double pixels = std::abs(size[0] * relative / 1024);
    set(dev, G_LINE_WIDTH, pixels > 1 ? int(std::min(pixels, 1e6)) : 1);
    send(dev, "set-output-quality", relative > 0 ? 1 : relative < 0 ? 2 : 0);
}

int rgbvideo_process_events_and_draw(MANAGER *manager)
{
    if (!manager || !manager->graphic) return 1;
    const int enabled = std::exchange(manager->graphic_enabled, 1);
    const bool goes_on = bool(send(manager, "process-events", nullptr));
    if (goes_on && !manager->graphic_valid) g_ctl_draw_procedure(manager); // without a user
    manager->graphic_enabled = enabled;
    return !goes_on;
}

// ---- beginning and end

Capture::Capture(MANAGER *manager, Purpose purpose) : manager(manager), purpose(purpose)
{
    if (dev_transform) {
        fail("another picture is being taken");
        return;
    }
    if (!query() || !choose_tiles() || (purpose != preview && !open_writer())) return;
    info.command = READDISPLAY_START;
    info.blanker =
        purpose == film ||
        (purpose == still && (info.tile_width < size.width || info.tile_height < size.height));
    is_started = dev->attribute(G_MODE_ASK, G_READDISPLAY, &info) > 0;
    if (!is_started) return;
    if (size.linewidth != 0) g_savescreen_set_linewidth(size.linewidth, size.width);
    install_wrapper(dev);
    aim_at(0, 0, size.width, size.height);
    try {
        if (purpose != preview) {
            band.resize(size_t(size.width) * info.tile_height * info.bytes_per_pixel);
            tile.resize(size_t(info.tile_width) * info.tile_height * info.bytes_per_pixel);
        }
        is_ready = true;
    } catch (const std::bad_alloc &) {
        error("savergb: can't get memory for screen buffer");
    }
}

Capture::~Capture()
{
    if (is_started && dev) {
        send(dev, "set-stddev");
        remove_wrapper(dev);
        info.command = READDISPLAY_END;
        dev->attribute(G_MODE_ASK, G_READDISPLAY, &info);
        if (size.linewidth != 0) g_savescreen_set_linewidth(size.linewidth, 0);
        send(manager, "set-graphic-redraw", 1);
    }
    if (is_started) dev_transform = nullptr;
    watch(dev, nullptr);
    if (!writer) return;
    send(writer, "close");
    send(writer, "delete");
}

bool Capture::fail(const char *message) const
{
    return error(Report("%s: %s", purpose == still ? "save_image" : "rgb_perform", message));
}

bool Capture::query()
{
    if (!manager) return fail("can't get manager");
    watch(dev, manager->graphic);
    if (!dev) return fail("can't get graphicdevice");
    if (size.width < 1 || size.height < 1 || !(area.x1 - area.x0 > 0))
        return fail("the image is empty");
    send(dev, "set-stddev");
    info.command = purpose == preview ? READDISPLAY_PREVIEW_QUERY : READDISPLAY_QUERY;
    info.width = size.width;
    info.height = size.height;
    info.border = size.border;
    info.pixel_type = purpose == still ? 2 : 1;
    if (purpose != preview) send(Imgfile, "select-pixel-type", &info.pixel_type);
    dev->attribute(G_MODE_ASK, G_READDISPLAY, &info);
    return (info.marker == READDISPLAY_MAGIC && info.read) ||
           fail("device does not support read-display");
}

bool Capture::choose_tiles()
{
    if (info.max_tile_width < 1 || info.max_tile_height < 1) return fail("no room on the screen");
    if (purpose == preview) { // all of it, made smaller by a whole number
        int factor = 1;
        while (size.width / factor > info.max_tile_width ||
               size.height / factor > info.max_tile_height)
            factor++;
        info.tile_width = std::max(size.width / factor, 1);
        info.tile_height = std::max(size.height / factor, 1);
        return true;
    }
    const long rows_in_workspace =
        size.workspace * 1048576L / (long(size.width) * info.bytes_per_pixel);
    if (rows_in_workspace < 1) return fail("the workspace is too small for a row");
    info.tile_width = equal_part(size.width, info.max_tile_width);
    info.tile_height =
        equal_part(size.height, std::min<long>(info.max_tile_height, rows_in_workspace));
    return true;
}

bool Capture::open_writer()
{
    CLASS *isa = send(Imgfile, "get-std-class");
    if (!isa) return fail("no std imgfile class");
    writer = send(isa, "new-instance", "Imgfile");
    if (!writer)
        return purpose == still ? fail("can't get image handler")
                                : error("savescrn: can't get image handler");
    char *prefix = nullptr;
    send(writer, "get-std-filename", &prefix);
    const bool is_open =
        bool(send(writer, "open", prefix, info.pixel_type, size.width, size.height));
    g_strfree(prefix);
    return is_open;
}

// ---- one image

// These pixels of the image fill the window inside its border.
void Capture::aim_at(double left, double bottom, double columns, double rows)
{
    const double pixel = (area.x1 - area.x0) / size.width;
    const double extent[2] = {columns * pixel, rows * pixel};
    const double corner[2] = {area.x0 + left * pixel, area.y0 + bottom * pixel};
    const int inside[2] = {info.tile_width, info.tile_height};
    for (int i = 0; i < 2; i++) {
        rgb_proj[i][i] = 2 / extent[i] * inside[i] / (inside[i] + 2 * info.border);
        rgb_proj[i][3] = -rgb_proj[i][i] * (corner[i] + extent[i] / 2);
    }
    send(dev, "set-stddev");
    send_projection();
}

bool Capture::read_tile(int left, int bottom, int columns, int rows)
{
    for (int attempt = 0; attempt < most_attempts; attempt++) {
        if (!dev || manager->graphic != dev) return false;
        aim_at(left, bottom, info.tile_width, info.tile_height);
        send(manager, "set-graphic-redraw", 1);
        if (rgbvideo_process_events_and_draw(manager) || !dev) return false;
        send(dev, "set-stddev");
        if (info.read(0, 0, columns, rows, tile.data(), &info)) return true;
    }
    return fail("can't read the window");
}

bool Capture::save_band(int bottom, int rows, int direction)
{
    const size_t pixel = info.bytes_per_pixel, row_size = pixel * size.width;
    for (int left = 0; left < size.width; left += info.tile_width) {
        const int columns = std::min(info.tile_width, size.width - left);
        if (!read_tile(left, bottom, columns, rows)) return false;
        for (int row = 0; row < rows; row++)
            std::copy_n(&tile[pixel * columns * row], pixel * columns,
                        &band[row_size * row + pixel * left]);
        progress += double(columns) * rows / size.width / size.height;
    }
    for (int i = 0; i < rows; i++) {
        unsigned char *row = &band[row_size * (direction & IMGFILE_TOP_FIRST ? rows - 1 - i : i)];
        for (int x = 0; direction & IMGFILE_RIGHT_TO_LEFT && x < size.width / 2; x++)
            std::swap_ranges(row + pixel * x, row + pixel * (x + 1),
                             row + row_size - pixel * (x + 1));
        if (!send(writer, "put-data", row, size.width)) return false;
    }
    return true;
}

bool Capture::draw_and_save()
{
    int direction = 0;
    send(writer, "get-direction", &direction);
    if (!send(writer, "start-image")) return false;
    progress = 0;
    // A film shows its own progress.
    const bool shows_progress =
        purpose == still || info.tile_width < size.width || info.tile_height < size.height;
    if (shows_progress)
        if (LAYER *layer = send(manager, "disable-menu", &progress, 0.0, 1.0, dfDouble))
            send(layer, "set-redraw-flag", 0);
    bool is_whole = true;
    for (int done = 0; is_whole && done < size.height; done += info.tile_height) {
        const int rows = std::min(info.tile_height, size.height - done);
        is_whole = save_band(direction & IMGFILE_TOP_FIRST ? size.height - done - rows : done, rows,
                             direction);
    }
    if (shows_progress) send(manager, "enable-menu");
    if (!send(writer, "end-image")) return false;
    if (!is_whole && writer->file_per_image && writer->file_name) unlink(writer->file_name);
    return is_whole;
}
