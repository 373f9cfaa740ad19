// The window of a graphic device while its picture is read back.
#include "devices/images/readdisplay.hh"

#include <algorithm>
#include <cstdio>
#include <tuple>

using zl::WindowPlace;

bool zl::is_reading_back;

namespace
{

void allow_any_shape(Display *display, Window window)
{
    int longest = WidthOfScreen(DefaultScreenOfDisplay(display));
    XSizeHints hints = {};
    hints.flags = PAspect;
    hints.min_aspect = {1, longest};
    hints.max_aspect = {longest, 1};
    XSetWMNormalHints(display, window, &hints);
}

// Answers the time-out that was set before.
int set_screen_saver(Display *display, int new_timeout)
{
    int timeout, interval, blanking, exposures;
    XGetScreenSaver(display, &timeout, &interval, &blanking, &exposures);
    if (timeout != new_timeout)
        XSetScreenSaver(display, new_timeout, interval, blanking, exposures);
    return timeout;
}

void place_piece(READDISPLAY_INFO &info)
{
    info.window_width = info.tile_width + 2 * info.border;
    info.window_height = info.tile_height + 2 * info.border;
    bool fits = info.saved_width >= info.window_width && info.saved_height >= info.window_height &&
                info.saved_x >= 0 && info.saved_y >= 0 &&
                info.saved_x + info.tile_width <= info.max_tile_width &&
                info.saved_y + info.tile_height <= info.max_tile_height;
    info.x = fits ? info.saved_x : 0;
    info.y = fits ? info.saved_y : 0;
}

// Fits the piece into a window that did not become as large as it should. Answers false when there
// is nothing more to gain.
bool shrink(READDISPLAY_INFO &info, const WindowPlace &granted)
{
    int border = info.border, width = info.tile_width, height = info.tile_height;
    auto limit_border = [&info](int tile, int side) {
        info.border = tile < 100 || side > 100 ? std::min(info.border, side / 3) : 0;
    };
    limit_border(width, granted.width);
    limit_border(height, granted.height);
    info.tile_width = std::min(width, granted.width - 2 * info.border);
    info.tile_height = std::min(height, granted.height - 2 * info.border);
    return info.border != border || info.tile_width != width || info.tile_height != height;
}

} // namespace

void zl::measure_for_reading(Display *display, Window window, READDISPLAY_INFO &info)
{
    WindowPlace place = {};
    XWindowAttributes inside, frame;
    if (!get_place(display, window, place) || !XGetWindowAttributes(display, window, &inside) ||
        !XGetWindowAttributes(display, frame_of(display, window), &frame))
        return;
    info.saved_x = place.x;
    info.saved_y = place.y;
    info.saved_width = place.width;
    info.saved_height = place.height;
    int width = WidthOfScreen(inside.screen) - (frame.width - inside.width);
    int height = HeightOfScreen(inside.screen) - (frame.height - inside.height);
    info.border = std::min({std::max(info.border, 0), width / 3, height / 3});
    info.max_tile_width = width - 2 * info.border;
    info.max_tile_height = height - 2 * info.border;
    if (!info.width) info.width = info.saved_width;
    if (!info.height) info.height = info.saved_height;
}

void zl::begin_reading(Display *display, Window window, READDISPLAY_INFO &info)
{
    is_reading_back = true;
    if (info.blanker) {
        info.saved_timeout = set_screen_saver(display, 0);
        if (info.saved_timeout) printf("Disabling screen-blanker.\n");
    }
    for (auto [tile, whole, most] :
         {std::tuple(&info.tile_width, info.width, info.max_tile_width),
          std::tuple(&info.tile_height, info.height, info.max_tile_height)})
        if (*tile <= 0) *tile = std::max(std::min(whole, most), 1);
    allow_any_shape(display, window);
    WindowPlace now;
    do {
        place_piece(info);
        now = put_window(display, window, {info.x, info.y, info.window_width, info.window_height});
    } while ((now.width != info.window_width || now.height != info.window_height) &&
             shrink(info, now));
    info.x = now.x;
    info.y = now.y;
    info.window_width = now.width;
    info.window_height = now.height;
}

void zl::end_reading(Display *display, Window window, const READDISPLAY_INFO &info)
{
    is_reading_back = false;
    set_aspect_hint(display, window, info.saved_width, info.saved_height);
    put_window(display, window, {info.saved_x, info.saved_y, info.saved_width, info.saved_height});
    if (info.blanker && info.saved_timeout) {
        printf("Reenabling screen-blanker.\n");
        set_screen_saver(display, info.saved_timeout);
    }
}
