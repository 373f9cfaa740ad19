// The drawing operations of the PostScript device. While the file is written, each primitive
// becomes a hexadecimal string and a letter, which is a procedure of the prolog (ps_prolog.cc): a
// capital when the string begins with a colour, a small one for the colour used last.
#include "devices/postscript/ps.hh"
#include "zolpa/devices/depthsort.h"
#include "zolpa/math/vectors.h"

using namespace zl;
using namespace zl::ps;

namespace
{

// NULL while the frame is recorded.
PS_INFO *writing()
{
    return current_info_ps && current_info_ps->output ? current_info_ps : nullptr;
}

Vec3 projected(const PS_INFO &info, const VEC3 p)
{
    Vec3 place;
    g_matrix44_proj_vec3(place, info.combined, p);
    return place;
}

// What is outside the picture stays at its rim.
Spot spot_of(const Vec3 &place)
{
    auto code = [](double x) { return unsigned(color_in_range((x + 1) / 2) * 65534 + 0.5); };
    return {code(place[0]), code(place[1])};
}

std::string hexadecimal(unsigned value, int digits)
{
    std::string code(digits, '0');
    for (int i = digits; i-- > 0; value >>= 4) code[i] = "0123456789abcdef"[value & 15];
    return code;
}

std::string coordstring(const Spot &spot)
{
    return hexadecimal(spot.x << 16 | spot.y, 8);
}

void write_record(const PS_INFO &info, const std::string &code, char procedure)
{
    fprintf(info.output->file, "<%s>%c\n", code.c_str(), procedure);
}

// ---- plain output

void outcoord(FILE *file, const Vec3 &place)
{
    for (double x : {place[0], place[1]})
        if (std::abs(x) <= 10)
            fprintf(file, " %ld", long(x * 10000 + 0.5));
        else
            fputs(x > 0 ? " 1e5" : " -1e5", file);
}

void write_plain_color(const PS_INFO &info, const Vec3 &rgb)
{
    Output &output = *info.output;
    const Vec3 color = {color_in_range(rgb[0]), color_in_range(rgb[1]), color_in_range(rgb[2])};
    if (!info.use_colors)
        fprintf(output.file, " %-3.0f g ", (color[0] + color[1] + color[2]) / 3 * 1000);
    else if (std::exchange(output.rk, color) != color)
        fprintf(output.file, " %0.3g %0.3g %0.3g C ", color[0], color[1], color[2]);
}

void write_plain_text(const PS_INFO &info, const Vec3 &color, const VEC3 p, const char *text)
{
    FILE *file = info.output->file;
    const Vec3 outside = info.output->rk;
    fputs("gsave", file);
    write_plain_color(info, color);
    outcoord(file, projected(info, p));
    fprintf(file, " m (%s) show grestore\n", g_ps_str_ctops(text));
    info.output->rk = outside;
}

// ---- patches

bool is_same_color(const Vec3 &a, const Vec3 &b)
{
    const Vec3 difference = a - b;
    return dot(difference, difference) <= 1e-14;
}

void write_outline(const PS_INFO &info)
{
    const std::vector<Corner> &corners = info.output->corners;
    const unsigned count = std::min<size_t>(corners.size(), 16000); // what fits into a string
    std::string code = hexadecimal(count, count < 256 ? 2 : 4);
    for (unsigned i = 0; i < count; i++)
        code += (i % 8 == 7 ? "\n" : "") + coordstring(corners[i].spot);
    write_record(info, code, count < 256 ? 'h' : 'H');
}

void write_triangle(const PS_INFO &info, const Vec3 &mean)
{
    Output &output = *info.output;
    const Corner *corner = output.corners.data();
    const unsigned edges =
        info.patch_bounds ? corner[0].edge | corner[1].edge << 1 | corner[2].edge << 2 : 0;
    const std::string flags = edges ? hexadecimal(edges, 2) : "";
    std::string code;
    for (int i = 0; i < 3; i++) code += coordstring(corner[i].spot);
    if (info.gouraud && !(is_same_color(corner[0].color, corner[1].color) &&
                          is_same_color(corner[0].color, corner[2].color))) {
        for (int i = 0; i < 3; i++) code += colorstring(info, corner[i].color);
        write_record(info, code + flags, edges ? 'G' : 'g');
    } else if (is_same_color(mean, output.last_patch_color)) {
        write_record(info, code + flags, edges ? 'p' : 't');
    } else {
        output.last_patch_color = mean;
        write_record(info, colorstring(info, mean) + code + flags, edges ? 'P' : 'T');
    }
}

} // namespace

// ---- codes

std::vector<int> zl::ps::color_bytes(const PS_INFO &info, const Vec3 &rgb)
{
    const Output &output = *info.output;
    const Vec3 color = info.invert_colors ? Vec3(1, 1, 1) - rgb : rgb;
    auto byte = [&](Channel channel, double value) -> int {
        const int step = int(color_in_range(value) * gamma_steps + 0.5);
        return output.gamma[channel][std::min(step, gamma_steps - 1)];
    };
    if (!info.use_colors) return {byte(grey, dot(color, output.grey_weights))};
    return {byte(red, color[0]), byte(green, color[1]), byte(blue, color[2])};
}

std::string zl::ps::colorstring(const PS_INFO &info, const Vec3 &rgb)
{
    std::string code;
    for (int byte : color_bytes(info, rgb)) code += hexadecimal(byte, 2);
    return code;
}

int zl::ps::size_byte(double point_size)
{
    return point_size > 0 ? int(std::min(point_size, 255.0)) : 0;
}

const char *g_ps_str_ctops(const char *text)
{
    static char buf[260];
    int length = 0;
    for (; text && *text && length < 255; text++) {
        const unsigned char c = *text;
        if (c < ' ' || c > '~' || std::string_view("<>()\\").find(*text) != std::string_view::npos)
            length += snprintf(buf + length, 5, "\\%03o", c);
        else
            buf[length++] = *text;
    }
    buf[length] = '\0';
    return buf;
}

// ---- lines, points and texts

int g_ps_move(const VEC3 p)
{
    PS_INFO *info = writing();
    if (!info) return g_move(p);
    info->output->pen = projected(*info, p);
    return 0;
}

int g_ps_draw(const VEC3 p)
{
    PS_INFO *info = writing();
    if (!info) return g_draw(p);
    Output &output = *info->output;
    const Vec3 to = projected(*info, p), from = std::exchange(output.pen, to);
    if (info->plain) {
        write_plain_color(*info, info->line_color);
        outcoord(output.file, to);
        outcoord(output.file, from);
        fputs(" d\n", output.file);
        return 0;
    }
    if (spot_of(from) == spot_of(to)) return 0;
    if (std::exchange(output.last_width, info->line_width) != info->line_width)
        fprintf(output.file, "%d lty\n", info->line_width);

    const std::string color = colorstring(*info, info->line_color);
    const bool is_new = std::exchange(output.last_line_color, color) != color;
    auto intensity = [info](const Vec3 &end) {
        return info->depthcue.type ? unsigned(255 * g_calc_depthcue(end[2], &info->depthcue)) : 255;
    };
    const bool is_cued = intensity(from) != 255 || intensity(to) != 255;
    std::string code = is_new ? color : "";
    for (const Vec3 &end : {from, to})
        code += (is_cued ? hexadecimal(intensity(end), 2) : "") + coordstring(spot_of(end));
    write_record(*info, code, (is_cued ? "dD" : "lL")[is_new]);
    return 0;
}

int g_ps_point(const VEC3 p)
{
    PS_INFO *info = writing();
    if (!info) return g_point(p);
    if (info->plain) {
        write_plain_text(*info, info->point_color, p, ".");
        return 0;
    }
    Output &output = *info->output;
    const std::string color = colorstring(*info, info->point_color);
    const std::string spot = coordstring(spot_of(projected(*info, p)));
    const int size = size_byte(info->point_size);
    if (color == output.last_point_color && size == output.last_point_size)
        write_record(*info, spot, 'm');
    else
        write_record(*info, color + spot + hexadecimal(size, 2), 'M');
    output.last_point_color = color;
    output.last_point_size = size;
    return 0;
}

int g_ps_text(const VEC3 p, const char *text)
{
    PS_INFO *info = writing();
    if (!info) return g_text(p, text);
    if (info->plain) {
        write_plain_text(*info, info->text_color, p, text);
        return 0;
    }
    fprintf(info->output->file, "(%s)", g_ps_str_ctops(text));
    write_record(*info,
                 colorstring(*info, info->text_color) + coordstring(spot_of(projected(*info, p))),
                 'S');
    return 0;
}

// ---- patches

int g_ps_begin_patch()
{
    PS_INFO *info = writing();
    if (!info) return g_begin_patch();
    info->output->corners.clear();
    info->output->shade = {};
    info->edge_flag = 0;
    return 0;
}

int g_ps_patch_color(const VEC3 rgb)
{
    PS_INFO *info = writing();
    if (!info) return g_patch_color(rgb);
    info->output->shade.set_color(rgb);
    return 0;
}

int g_ps_patch_normal(const VEC3 n)
{
    PS_INFO *info = writing();
    if (!info) return g_patch_normal(n);
    info->output->shade.set_normal(*info, info->inverse, n);
    return 0;
}

int g_ps_patch_vertex(const VEC3 p)
{
    PS_INFO *info = writing();
    if (!info) return g_patch_vertex(p);
    Output &output = *info->output;
    const Vec3 place = projected(*info, p);
    output.corners.push_back({spot_of(place), std::exchange(info->edge_flag, 0) != 0,
                              output.shade.at(*info, info->model_view, p)});
    if (!info->plain) return 0;
    outcoord(output.file, place);
    fputs(output.corners.size() == 1 ? " m" : " l", output.file);
    if (output.corners.size() % 6 == 0) fputc('\n', output.file);
    return 0;
}

int g_ps_end_patch()
{
    PS_INFO *info = writing();
    if (!info) return g_end_patch();
    std::vector<Corner> &corners = info->output->corners;
    if (corners.empty()) return 0;
    Vec3 mean;
    for (const Corner &corner : corners) mean += corner.color / double(corners.size());
    if (info->plain) {
        write_plain_color(*info, mean);
        fputs(" c\n", info->output->file);
    } else if (info->huge_patch_outline_mode) {
        write_outline(*info);
    } else if (corners.size() == 3) {
        write_triangle(*info, mean);
    } else {
        fputs("% Fehler\n", info->output->file);
    }
    corners.clear();
    return 0;
}
