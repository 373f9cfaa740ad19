// Takes pictures of the graphic window, also such that are much larger than it. They are drawn in
// tiles: the projection is changed so that each in turn fills the window, and it is read back.
#pragma once

#include <vector>

#include "zolpa/devices/image_files.h"
#include "zolpa/devices/readdisplay.h"
#include "zolpa/projects/video.h"

namespace zl::video
{

// A part of the window, which reaches from -1 to 1.
struct Area {
    double x0, y0, x1, y1;
};

// The chosen area, as high as the shape of the image wants it.
Area effective_area();

// While it exists, the window has the size of a tile and shows the area.
class Capture
{
public:
    enum Purpose { still, film, preview };

    Capture(MANAGER *manager, Purpose purpose);
    ~Capture();
    Capture(const Capture &) = delete;
    Capture &operator=(const Capture &) = delete;

    // False, after a report, when the device or the writer cannot do it.
    explicit operator bool() const { return is_ready; }

    // Writes the next image. Answers false when that fails or the user stops it; no file is left.
    bool draw_and_save();

private:
    bool query();
    bool open_writer();
    bool choose_tiles();
    void aim_at(double left, double bottom, double columns, double rows);
    bool read_tile(int left, int bottom, int columns, int rows);
    bool save_band(int bottom, int rows, int direction);
    bool fail(const char *message) const;

    MANAGER *manager;
    GRAPHICDEVICE *dev = nullptr;
    const Purpose purpose;
    const SAVESCREEN size = g_savescreen;
    const Area area = effective_area();
    READDISPLAY_INFO info = {};
    IMGFILE *writer = nullptr;
    bool is_started = false, is_ready = false;

    std::vector<unsigned char> tile, band; // a band is a row of tiles, as rows of the image
    double progress = 0;
};

} // namespace zl::video
