// Patches of the X11 device. The server fills triangles with one colour each, the mean of what
// light and client give to their corners. Clients see to it that what lies in front comes last, or
// leave it to the depth sort.
#include <algorithm>

#include "devices/common/polygon.hh"
#include "devices/x11/x11.hh"

using namespace zl::x11;
using zl::Vec3;

namespace
{

constexpr int most_corners = 3 + cutting_planes; // of a triangle that was cut

int cut_triangle(PicturePoint corners[most_corners])
{
    if (std::all_of(corners, corners + 3, is_near_picture)) return 3;
    PicturePoint other[most_corners];
    int count = 3;
    for (int plane = 0; plane < cutting_planes; plane++) {
        auto distance = [plane](const PicturePoint &p) { return distance_to_plane(p, plane); };
        count = zl::cut_polygon(corners, count, distance, other);
        std::copy_n(other, count, corners);
    }
    return count;
}

void fill_triangle(const X11_INFO &info, const PicturePoint &last)
{
    const X11_PATCH &patch = info.patch;
    PicturePoint corners[most_corners] = {patch.first, patch.previous, last};
    int count = cut_triangle(corners);
    if (count < 3) return;
    XPoint pixels[most_corners + 1];
    for (int i = 0; i < count; i++) pixels[i] = pixel_at(info, corners[i]);
    bool is_grey = info.entry->visual_class == StaticGray;
    if (is_grey)
        set_fill_grey(info, patch.sum);
    else
        g_x11_RGBfillcolor(patch.sum);
    XFillPolygon(info.display, info.drawable, info.fill_gc, pixels, count, Convex, CoordModeOrigin);
    if (!is_grey && !info.draws_piece) return;
    pixels[count] = pixels[0];
    XDrawLines(info.display, info.drawable, info.fill_gc, pixels, count + 1, CoordModeOrigin);
}

void begin(int corners)
{
    if (!current_info_x11) return;
    current_info_x11->patch = {};
    current_info_x11->patch.corners = corners;
}

} // namespace

int g_x11_begin_patch(void)
{
    begin(0);
    return 0;
}

int g_x11_begin_patch3(void)
{
    begin(3);
    return 0;
}

int g_x11_begin_patch4(void)
{
    begin(4);
    return 0;
}

int g_x11_patch_color(const double *rgb)
{
    if (current_info_x11) current_info_x11->patch.shade.set_color(rgb);
    return 0;
}

int g_x11_patch_normal(const VEC3 n)
{
    if (!current_info_x11) return 0;
    X11_INFO &info = *current_info_x11;
    info.patch.shade.set_normal(info, info.inverse, n);
    return 0;
}

int g_x11_patch_vertex(const VEC3 p)
{
    if (!current_info_x11) return 0;
    X11_INFO &info = *current_info_x11;
    X11_PATCH &patch = info.patch;
    PicturePoint corner = place_in_picture(info, p);
    if (patch.count == 0) {
        patch.first = corner;
    } else if (patch.count > 2) {
        patch.sum *= 2.0 / 3; // the new corner takes the place of one of three
    }
    patch.sum += patch.shade.at(info, info.model_view, p) / 3;
    if (++patch.count >= 3) fill_triangle(info, corner);
    patch.previous = corner;
    if (patch.count == patch.corners) {
        patch.count = 0;
        patch.sum = {};
    }
    return 0;
}

int g_x11_end_patch(void)
{
    if (current_info_x11) current_info_x11->patch.count = 0;
    return 0;
}
