// Points, lines and texts of the X11 device, and the way of everything it draws into the window.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "devices/x11/x11.hh"

using namespace zl::x11;
using zl::Vec3;

namespace
{

constexpr double widest = 3;           // half as many pictures wide is what can be drawn
constexpr double least_divisor = 1e-9; // in front of the viewer

PicturePoint pen; // the current point of the polyline

} // namespace

// ---- from space to pixels

PicturePoint zl::x11::place_in_picture(const X11_INFO &info, const VEC3 p)
{
    double out[4];
    for (int i = 0; i < 4; i++) {
        const double *row = info.combined[i];
        out[i] = row[0] * p[0] + row[1] * p[1] + row[2] * p[2] + row[3];
    }
    return {out[0], out[1], out[2], out[3]};
}

bool zl::x11::is_near_picture(const PicturePoint &p)
{
    double reach = widest * p.w;
    return p.w >= least_divisor && std::abs(p.x) <= reach && std::abs(p.y) <= reach &&
           std::abs(p.z) <= p.w;
}

double zl::x11::distance_to_plane(const PicturePoint &p, int plane)
{
    switch (plane) {
    case 0:
        return p.w - least_divisor;
    case 1:
        return widest * p.w - p.x;
    case 2:
        return widest * p.w + p.x;
    case 3:
        return widest * p.w - p.y;
    case 4:
        return widest * p.w + p.y;
    case 5:
        return p.w - p.z;
    default:
        return p.w + p.z;
    }
}

PicturePoint between(const PicturePoint &a, const PicturePoint &b, double t)
{
    return {a.x + t * (b.x - a.x), a.y + t * (b.y - a.y), a.z + t * (b.z - a.z),
            a.w + t * (b.w - a.w)};
}

XPoint zl::x11::pixel_at(const X11_INFO &info, const PicturePoint &p)
{
    return {short((1 + p.x / p.w) * info.width / 2), short((1 - p.y / p.w) * info.height / 2)};
}

namespace
{

// Answers whether anything is left of the line.
bool cut_line(PicturePoint &from, PicturePoint &to)
{
    if (is_near_picture(from) && is_near_picture(to)) return true;
    double begin = 0, end = 1;
    for (int plane = 0; plane < cutting_planes; plane++) {
        double a = distance_to_plane(from, plane), b = distance_to_plane(to, plane);
        if (!(a >= 0 || b >= 0)) return false;
        if (a < 0) begin = std::max(begin, a / (a - b));
        if (b < 0) end = std::min(end, a / (a - b));
    }
    if (!(begin < end)) return false;
    PicturePoint start = between(from, to, begin);
    to = between(from, to, end);
    from = start;
    return true;
}

} // namespace

// ---- lines

int g_x11_move(const VEC3 p)
{
    if (current_info_x11) pen = place_in_picture(*current_info_x11, p);
    return 0;
}

int g_x11_draw(const VEC3 p)
{
    if (!current_info_x11) return 0;
    const X11_INFO &info = *current_info_x11;
    PicturePoint from = pen, to = pen = place_in_picture(info, p);
    if (!cut_line(from, to)) return 0;
    Vec3 color = info.line_color;
    if (info.depthcue.type)
        color *= g_calc_depthcue(std::max(from.z / from.w, to.z / to.w), &info.depthcue);
    XSetForeground(info.display, info.line_gc, pixel_of(color));
    XPoint a = pixel_at(info, from), b = pixel_at(info, to);
    XDrawLine(info.display, info.drawable, info.line_gc, a.x, a.y, b.x, b.y);
    return 0;
}

int g_x11_line_color(const VEC3 rgb)
{
    if (current_info_x11) std::copy_n(rgb, 3, current_info_x11->line_color);
    return 0;
}

// ---- points and texts

int g_x11_point(const VEC3 p)
{
    if (!current_info_x11) return 0;
    const X11_INFO &info = *current_info_x11;
    PicturePoint place = place_in_picture(info, p);
    if (!is_near_picture(place)) return 0;
    XPoint pixel = pixel_at(info, place);
    int size = info.point_size;
    XSetForeground(info.display, info.point_gc, pixel_of(info.point_color));
    XFillRectangle(info.display, info.drawable, info.point_gc, pixel.x - size / 2,
                   pixel.y - size / 2, size, size);
    return 0;
}

int g_x11_point_color(const VEC3 rgb)
{
    if (current_info_x11) std::copy_n(rgb, 3, current_info_x11->point_color);
    return 0;
}

int g_x11_text(const VEC3 p, const char *text)
{
    if (!current_info_x11 || !text) return 0;
    const X11_INFO &info = *current_info_x11;
    PicturePoint place = place_in_picture(info, p);
    if (!is_near_picture(place)) return 0;
    XPoint pixel = pixel_at(info, place);
    XSetForeground(info.display, info.text_gc, pixel_of(info.text_color));
    XDrawString(info.display, info.drawable, info.text_gc, pixel.x, pixel.y, text,
                int(strlen(text)));
    return 0;
}
