// Drawing into the control window: colours, lines, texts, areas and their clipping.
#include <cstdio>
#include <cstring>
#include <vector>

#include "manager/control/ctl_x11.hh"
#include "zolpa/devices/graphicdev.h"

using namespace zl::ctl_x11;

namespace
{

constexpr int max_clip_rects = 1000;

void draw_with(CTL_INFO_X11 &info, unsigned long pixel)
{
    if (pixel == info.foreground) return;
    XSetForeground(info.display, info.gc, pixel);
    info.foreground = pixel;
}

// The pixels from one rounded edge to the other, both included.
XRectangle pixels_of(const CTL_INFO_X11 &info, const GRECT &rect)
{
    int x = to_pixel(rect.x0, info.scale_x), y = to_pixel(rect.y0, info.scale_y);
    int width = to_pixel(rect.x1, info.scale_x) - x + 1;
    int height = to_pixel(rect.y1, info.scale_y) - y + 1;
    return {short(x), short(y), static_cast<unsigned short>(width),
            static_cast<unsigned short>(height)};
}

} // namespace

void g_x11_ctl_update(void)
{
    if (CTL_INFO_X11 *info = window_info()) XFlush(info->display);
}

int g_x11_ctl_attribute(int mode, int type, int *value)
{
    constexpr int overlay = 17;
    if (mode == G_MODE_GET && type == G_RESOLUTION && value) {
        const CTL_INFO_X11 *info = window_info();
        value[0] = info ? info->width : 0;
        value[1] = info ? info->height : 0;
        return 1;
    }
    bool is_buffering = type == G_DOUBLEBUFFER;
    if (!is_buffering && type != overlay) {
        printf("g_x11_ctl_attribute : mode %d for unknown type %d\n", mode, type);
        return 0;
    }
    if (mode == G_MODE_GET && value) {
        *value = 0;
        return 1;
    }
    if (is_buffering && (mode == G_MODE_SET || mode == G_MODE_END_FRAME)) return 1;
    printf("g_x11_ctl_attribute : Unknown mode %d for type %d\n", mode, type);
    return 0;
}

void g_x11_ctl_clear(void)
{
    if (CTL_INFO_X11 *info = window_info()) XClearWindow(info->display, info->window);
}

// ---- colours

void g_x11_ctl_set_color(int index)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    if (index < 0 || index >= info->color_count) {
        fprintf(stderr, "g_x11_ctl_set_color : index %d out of range\n", index);
        return;
    }
    draw_with(*info, info->colors[index]);
    info->color = index;
}

void g_x11_ctl_set_rgb_color(VEC3 *rgb)
{
    const double *color = *rgb;
    printf("Please use 'get-free-color-index', 'change-color' and 'set-color'.\n"
           "to set rgb color %f %f %f\n"
           "g_x11_ctl_set_grb_color : function is no longer available, sorry.\n",
           color[0], color[1], color[2]);
}

void g_x11_ctl_set_text_color(int index)
{
    if (CTL_INFO_X11 *info = window_info()) info->text_color = index;
}

int g_x11_ctl_get_color(int *index)
{
    CTL_INFO_X11 *info = window_info();
    int color = info ? info->color : BACKGROUND_COLOR;
    if (index) *index = color;
    return color;
}

// Indices are never given back.
int g_x11_ctl_get_free_color_index(void)
{
    CTL_INFO_X11 *info = window_info();
    if (!info || info->color_count >= max_colors) return 0;
    const VisListEntry &entry = *info->entry;
    int index = info->color_count++;
    bool has_cells = entry.visual_class == GrayScale || entry.visual_class == PseudoColor ||
                     entry.visual_class == DirectColor;
    info->private_cells[index] = has_cells && XAllocColorCells(info->display, entry.colormap, False,
                                                               nullptr, 0, &info->colors[index], 1);
    if (!info->private_cells[index]) info->colors[index] = entry.black_pixel;
    return index;
}

void g_x11_ctl_change_color(int index, VEC3 *rgb)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    const VisListEntry &entry = *info->entry;
    if (index < first_free_color || index >= info->color_count) {
        fprintf(stderr, "g_x11_ctl_set_color : index %d out of range, using black.\n", index);
        draw_with(*info, entry.black_pixel);
        return;
    }
    const double *wanted = *rgb;
    auto level = [wanted](int i) {
        return static_cast<unsigned short>(std::clamp(wanted[i], 0.0, 1.0) * 65535);
    };
    unsigned long &pixel = info->colors[index];
    XColor color = {pixel, level(0), level(1), level(2), DoRed | DoGreen | DoBlue, 0};
    if (info->private_cells[index]) {
        XStoreColor(info->display, entry.colormap, &color);
    } else {
        bool is_own = pixel != entry.black_pixel && pixel != entry.white_pixel;
        if (entry.depth > 1 && is_own) XFreeColors(info->display, entry.colormap, &pixel, 1, 0);
        if (entry.depth > 1 && XAllocColor(info->display, entry.colormap, &color))
            pixel = color.pixel;
        else
            pixel = wanted[0] + wanted[1] + wanted[2] > 1.5 ? entry.white_pixel : entry.black_pixel;
    }
    g_x11_ctl_set_color(index);
}

// ---- lines and texts

void g_x11_ctl_moveto(double x, double y)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    info->pen_x = x;
    info->pen_y = y;
}

void g_x11_ctl_drawto(double x, double y)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    XDrawLine(info->display, info->window, info->gc, to_pixel(info->pen_x, info->scale_x),
              to_pixel(info->pen_y, info->scale_y), to_pixel(x, info->scale_x),
              to_pixel(y, info->scale_y));
    g_x11_ctl_moveto(x, y);
}

void g_x11_ctl_relative_drawto(double dx, double dy)
{
    if (CTL_INFO_X11 *info = window_info()) g_x11_ctl_drawto(info->pen_x + dx, info->pen_y + dy);
}

void g_x11_ctl_draw_string(double x, double y, const char *text)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    int color = info->color;
    g_x11_ctl_set_color(info->text_color);
    XDrawString(info->display, info->window, info->gc, to_pixel(x, info->scale_x),
                to_pixel(y, info->scale_y), text, int(strlen(text)));
    g_x11_ctl_set_color(color);
}

double g_x11_ctl_stringwidth(const char *text)
{
    CTL_INFO_X11 *info = window_info();
    return info ? XTextWidth(info->font, text, int(strlen(text))) / info->scale_x : 0;
}

double g_x11_ctl_stringheight(const char *)
{
    CTL_INFO_X11 *info = window_info();
    return info ? (info->font->ascent + info->font->descent) / info->scale_y : 0;
}

// ---- areas

void g_x11_ctl_rectangle(double x0, double y0, double x1, double y1)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    XRectangle area =
        pixels_of(*info, {std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)});
    XFillRectangles(info->display, info->window, info->gc, &area, 1);
}

// X gives discs of an even width a lone pixel at two of their sides.
void g_x11_ctl_circle(double x, double y, double radius)
{
    constexpr int full = 360 * 64;
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    XFillArc(info->display, info->window, info->gc, to_pixel(x - radius, info->scale_x),
             to_pixel(y - radius, info->scale_y), to_pixel(2 * radius, info->scale_x) | 1,
             to_pixel(2 * radius, info->scale_y) | 1, 0, full);
}

int *g_x11_ctl_kind_of_clipping(void)
{
    static int kind[2] = {1, max_clip_rects};
    return kind;
}

void g_x11_ctl_set_clip_rects(GRECT_LIST *list)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    std::vector<XRectangle> areas;
    for (; list && areas.size() < max_clip_rects; list = list->next)
        areas.push_back(pixels_of(*info, *list->rect));
    if (list) fprintf(stderr, "Too many (>%d) Clip-Rectangles. Ignoring last.\n", max_clip_rects);
    if (areas.empty())
        XSetClipMask(info->display, info->gc, None);
    else
        XSetClipRectangles(info->display, info->gc, 0, 0, areas.data(), int(areas.size()),
                           Unsorted);
}

// ---- measures

void g_x11_ctl_get_control_size(double *width, double *height)
{
    CTL_INFO_X11 *info = window_info();
    *width = info ? info->units_x : 0;
    *height = info ? info->units_y : 0;
}

double g_x11_ctl_get_unit_per_pixel(void)
{
    CTL_INFO_X11 *info = window_info();
    return info ? 1 / info->scale_x : 0;
}
