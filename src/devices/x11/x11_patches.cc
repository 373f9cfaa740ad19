// Patches of the X11 device. The server fills triangles with one colour each, the mean of what
// light and client give to their corners. Clients see to it that what lies in front comes last, or
// leave it to the depth sort.
#include <algorithm>

#include "devices/x11/x11.hh"

using namespace zl::x11;
using zl::Vec3;

namespace
{

constexpr int most_corners = 3 + cutting_planes; // of a triangle that was cut

// Takes off the part of a polygon behind one plane. Answers the number of corners left.
int cut(const PicturePoint *in, int count, int plane, PicturePoint *out)
{
    int left = 0;
    for (int i = 0; i < count; i++) {
        const PicturePoint &a = in[i], &b = in[(i + 1) % count];
        double at_a = distance_to_plane(a, plane), at_b = distance_to_plane(b, plane);
        if (at_a >= 0) out[left++] = a;
        // Neighbouring patches reckon from the same end of their common edge: no gap opens.
        if (at_a >= 0 && at_b < 0) out[left++] = between(a, b, at_a / (at_a - at_b));
        if (at_a < 0 && at_b >= 0) out[left++] = between(b, a, at_b / (at_b - at_a));
    }
    return left;
}

int cut_triangle(PicturePoint corners[most_corners])
{
    if (std::all_of(corners, corners + 3, is_near_picture)) return 3;
    PicturePoint other[most_corners];
    int count = 3;
    for (int plane = 0; plane < cutting_planes; plane++) {
        count = cut(corners, count, plane, other);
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
    if (!is_grey) return;
    pixels[count] = pixels[0];
    XDrawLines(info.display, info.drawable, info.fill_gc, pixels, count + 1, CoordModeOrigin);
}

void begin(int corners)
{
    if (!current_info_x11) return;
    current_info_x11->patch = {};
    current_info_x11->patch.corners = corners;
}

// The corner's light, without what shines from nearby.
void light_first_corner(X11_INFO &info)
{
    X11_PATCH &patch = info.patch;
    if (!info.light_model)
        patch.lit = {1, 1, 1};
    else if (!patch.has_normal)
        patch.lit = light_without_normal(info);
}

Vec3 corner_color(const X11_INFO &info, const VEC3 p)
{
    const X11_PATCH &patch = info.patch;
    Vec3 color = patch.lit;
    if (info.light_model && patch.has_normal && patch.near_lights)
        color += light_from_near(info, patch.normal, p);
    for (int i = 0; i < 3; i++)
        color[i] = std::min(patch.has_color ? color[i] * patch.color[i] : color[i], 1.0);
    return color;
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
    if (!current_info_x11) return 0;
    current_info_x11->patch.color = rgb;
    current_info_x11->patch.has_color = true;
    return 0;
}

int g_x11_patch_normal(const VEC3 n)
{
    if (!current_info_x11) return 0;
    X11_INFO &info = *current_info_x11;
    X11_PATCH &patch = info.patch;
    Vec3 turned;
    for (int j = 0; j < 3; j++)
        for (int i = 0; i < 3; i++) turned[j] += n[i] * info.inverse[i][j];
    patch.normal = length(turned) > 1e-5 ? unit(turned) : turned;
    patch.has_normal = true;
    if (info.light_model) patch.lit = light_from_afar(info, patch.normal);
    return 0;
}

int g_x11_patch_vertex(const VEC3 p)
{
    if (!current_info_x11) return 0;
    X11_INFO &info = *current_info_x11;
    X11_PATCH &patch = info.patch;
    PicturePoint corner = place_in_picture(info, p);
    if (patch.count == 0) {
        light_first_corner(info);
        patch.first = corner;
    } else if (patch.count > 2) {
        patch.sum *= 2.0 / 3; // the new corner takes the place of one of three
    }
    patch.sum += corner_color(info, p) / 3;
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
