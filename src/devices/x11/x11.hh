// What the files of the X11 device share: the device that draws with plain X requests, for displays
// without OpenGL.
//
// The operations of a graphic device take no device: they act on current_info_x11.
#pragma once

#include <X11/Xlib.h>

#include "devices/common/lighting.hh"
#include "devices/common/transform_matrix.hh"
#include "devices/common/x_display.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/devices/vislist.h"

// A point as the viewer sees it: the picture reaches from -w to w in x, y and z.
struct PicturePoint {
    double x, y, z, w;
};
PicturePoint between(const PicturePoint &a, const PicturePoint &b, double t);

// A patch between its begin and its end. It is drawn as a fan of triangles around its first corner,
// each as soon as its last corner is there.
struct X11_PATCH {
    int corners; // after so many the next patch begins; 0: any number
    int count;   // of corners so far
    PicturePoint first, previous;
    zl::Vec3 sum; // of the triangle's colours, a third of each corner
    zl::PatchShade shade;
};

struct X11_INFO : zl::DeviceMatrices, zl::Lighting {
    VisListEntry *entry; // the display
    Display *display;
    Window window;
    Pixmap back_buffer; // None when there is none
    Drawable drawable;  // the back buffer or the window
    int width, height;  // of both
    bool wants_double_buffer;
    bool lost; // the window was destroyed, or the connection to the display broke
    GC text_gc, fill_gc, line_gc, point_gc, background_gc;

    VEC3 background_color, line_color, text_color, point_color;
    DEPTHCUE_TYPE depthcue;
    int line_width;
    int point_size;
    int logic_op;

    X11_PATCH patch;
    // The corners of a piece that the depth sort has cut fall on pixels beside the edges of its
    // neighbours. It is drawn with its rim, to close that gap.
    bool draws_piece;

    // The place before the window filled the screen; width 0 when it does not.
    zl::WindowPlace before_full_screen;
};

extern "C" {
ZL_VARIABLE(X11_INFO *, current_info_x11); // NULL when no X11 device is the standard one

// ---- x11_draw.cc
int g_x11_point(const VEC3 p);
int g_x11_point_color(const VEC3 rgb);
int g_x11_move(const VEC3 p);
int g_x11_draw(const VEC3 p);
int g_x11_line_color(const VEC3 rgb);
int g_x11_text(const VEC3 p, const char *text);

// ---- x11_patches.cc
int g_x11_begin_patch(void);
int g_x11_begin_patch3(void);
int g_x11_begin_patch4(void);
int g_x11_patch_color(const double *rgb);
int g_x11_patch_normal(const VEC3 n);
int g_x11_patch_vertex(const VEC3 p);
int g_x11_end_patch(void);

// ---- x11_lights.cc
int g_x11_generate_lightsource(int type);
int g_x11_lightsource(int mode, int light, LIGHTSOURCE_DEV *record);
int g_x11_delete_lightsource(int light);

// ---- x11_attributes.cc, x11_transform.cc
int g_x11_attribute(int mode, int type, void *data);
int g_x11_transform(int mode, int matrix, void *data);

// ---- x11_window.cc
int g_x11_update(void);
int g_x11_clear(void);
int g_x11_set_full_screen(int on);
void g_x11_resize_back_buffer(int width, int height);

// ---- x11_colors.cc

// The pixel that shows a colour. Cuts the caller's colour to the range from 0 to 1.
unsigned long g_x11_pixel(VEC3 color);
// Patches get this colour, or are dithered from two colours of the display.
void g_x11_RGBfillcolor(const VEC3 color);
// Allocates the colours that are used on a visual with a colour map. Answers 0 on failure.
int g_create_col_cube(VisListEntry *entry);

// ---- x11_readdisplay.cc
int g_x11_readdisplay(GRAPHICDEVICE *dev, X11_INFO *info, void *request);
}

namespace zl::x11
{

// ---- x11_window.cc
bool open_window(X11_INFO &info, const char *name);
void close_window(X11_INFO &info);
void set_window_size(X11_INFO &info, int width, int height); // as it is on the screen
void choose_drawable(X11_INFO &info);
void finish_frame(X11_INFO &info);

// ---- x11_colors.cc
unsigned long pixel_of(const Vec3 &color);
// Patches are dithered from black and white.
void set_fill_grey(const X11_INFO &info, const Vec3 &color);
void forget_colors();

// ---- x11_draw.cc
// What lies behind the viewer, or in front of or behind the visible depth, is cut off first, and so
// is what lies far outside the picture, since pixels have numbers of 16 bits.
constexpr int cutting_planes = 7;
PicturePoint place_in_picture(const X11_INFO &info, const VEC3 p);
bool is_near_picture(const PicturePoint &p);
double distance_to_plane(const PicturePoint &p, int plane); // below 0 what is cut off
XPoint pixel_at(const X11_INFO &info, const PicturePoint &p);

} // namespace zl::x11
