// What the files of the PostScript device share.
//
// A frame is recorded first. At its end the file is written: the depth sort replays the frame from
// back to front through the operations of the device, and each becomes a line of the file.
#pragma once

#include <array>
#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "devices/common/lighting.hh"
#include "devices/common/transform_matrix.hh"
#include "zolpa/devices/printing.h"
#include "zolpa/math/spline.h"

namespace zl::ps
{

constexpr int name_size = 256, gamma_steps = 1024;
constexpr int a4_width = 596, a4_height = 843, usual_margin = 72; // in points, 1/72 inch
constexpr int font_size = 11;
enum Channel { red, green, blue, grey, channels };

// What the user chooses. The names are those of the resource files.
struct Options {
    int plain = 0; // a short prolog, and coordinates that can be read
    int use_colors = 0, invert_colors = 0, black_lines = 1, gouraud = 0;
    VEC3 rgb_to_gray = {0.3, 0.59, 0.11};
    double specular_correction = 1; // divides the shininess
    int patch_bounds = 1, huge_patch_outline_mode = 0;
    double linewidth = 0.4;
    int eps = 0, optimal_rotate = 1, optimal_stretch = 1, square_bndbox = 0;
    int paper_height = a4_height, paper_width = a4_width, paper_margin = usual_margin;
    int draw_cutting_lines = 1, no_cutting_check = 0, obscure = 0, raw_clipping = 0;
    double depthsort_tolerance_factor = 1;
};

// A place in the picture, from 0 to 65534.
struct Spot {
    unsigned x, y;
    bool operator==(const Spot &) const = default;
};

struct Corner {
    Spot spot;
    bool edge;
    Vec3 color;
};

// A file while it is written. Lines leave out what is the same as in the last one of their kind.
struct Output {
    FILE *file;
    std::array<unsigned char, gamma_steps> gamma[channels];
    VEC3 grey_weights;

    Vec3 pen;
    PatchShade shade;
    std::vector<Corner> corners;

    int last_width = 1, last_point_size;
    std::string last_line_color, last_point_color;
    Vec3 last_patch_color;
    Vec3 rk = {-1, -1, -1}; // the last colour of plain output
};

// Where the picture goes on the paper, in points.
struct Page {
    bool rotated;
    double scale, shift[2]; // the picture's (-1, -1) goes to `shift`
    double low[2], high[2]; // the bounding box, on the paper that is not turned
};

} // namespace zl::ps

struct PS_INFO : zl::DeviceMatrices, zl::Lighting, zl::ps::Options {
    char file_name[zl::ps::name_size], entered_name[zl::ps::name_size];
    int files_written = 0;
    int failures = 0; // files that could not be written
    int print_button_flag = 0;
    SPLINE1D *curves[zl::ps::channels] = {};

    VEC3 background_color = {1, 1, 1}, line_color = {}, point_color = {}, text_color = {1, 0, 0};
    DEPTHCUE_TYPE depthcue = {0, -1, 1, 0.1};
    int line_width = 1, edge_flag = 0;
    double point_size = 1;

    zl::ps::Output *output = nullptr; // NULL while a frame is recorded
};

extern "C" {
ZL_VARIABLE(PS_INFO *, current_info_ps); // NULL unless the standard device is one

// ---- ps_draw.cc
int g_ps_point(const VEC3 p);
int g_ps_move(const VEC3 p);
int g_ps_draw(const VEC3 p);
int g_ps_begin_patch(void);
int g_ps_patch_color(const VEC3 rgb);
int g_ps_patch_normal(const VEC3 n);
int g_ps_patch_vertex(const VEC3 p);
int g_ps_end_patch(void);
int g_ps_text(const VEC3 p, const char *text);

// ---- ps_attributes.cc
int g_ps_update(void);
int g_ps_clear(void);
int g_ps_message(int code, void *data);
int g_ps_attribute(int mode, int type, void *data);
int g_ps_transform(int mode, int matrix, void *data);
int g_ps_generate_lightsource(int type);
int g_ps_lightsource(int mode, int light, LIGHTSOURCE_DEV *record);
int g_ps_delete_lightsource(int light);

// ---- ps_file.cc

// Writes the recorded frame. Answers 1, or 0 after a report.
int g_ps_write_file(void);
}

namespace zl::ps
{

inline PS_INFO &info_of(const GRAPHICDEVICE *dev)
{
    return *static_cast<PS_INFO *>(dev->dev_info);
}

// ---- ps_draw.cc
// The bytes of a colour in the file, one or three, and their hexadecimal code.
std::vector<int> color_bytes(const PS_INFO &info, const Vec3 &rgb);
std::string colorstring(const PS_INFO &info, const Vec3 &rgb);
int size_byte(double point_size);

// ---- ps_prolog.cc
void write_prolog(const PS_INFO &info, const Page &page);
void write_plain_prolog(FILE *file);

} // namespace zl::ps
