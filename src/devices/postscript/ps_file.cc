// The end of a frame on the PostScript device: the name of the file, the place of the picture on
// the paper, and the replay of the record.
#include <cerrno>
#include <cstring>

#include "devices/depthsort/record.hh"
#include "devices/postscript/ps.hh"
#include "kernel/files/replace_file.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"
#include "math/linear/box.hh"

using namespace zl;
using namespace zl::ps;

namespace
{

// ---- the file

std::string make_filename(const PS_INFO &info)
{
    std::string base = info.file_name, extension = ".ps";
    const size_t dot = base.find_last_of("./");
    if (dot != std::string::npos && base[dot] == '.') {
        extension = base.substr(dot);
        base.resize(dot);
    }
    if (extension == ".ps" && info.eps) extension = ".eps";
    return base + (info.files_written ? format(".%04d", info.files_written) : "") + extension;
}

bool make_backup_file(const std::string &name)
{
    const std::string backup = name + ".old";
    const bool is_kept = rename(name.c_str(), backup.c_str()) == 0;
    if (is_kept)
        fprintf(stderr, "renamed \"%s\" to \"%s\"\n", name.c_str(), backup.c_str());
    else
        fprintf(stderr, "failed to rename \"%s\" to \"%s\": %s\n", name.c_str(), backup.c_str(),
                strerror(errno));
    return is_kept;
}

// ---- the page

// The part of the picture that has something in it. A picture that will be stretched is first made
// as large as it can be, so that its 16 bits are used.
Box measure_picture(const PS_INFO &info)
{
    Box box;
    if (g_zsort_boundingbox(box.min, box.max) == 0) {
        const bool is_inside =
            std::min(box.min[0], box.min[1]) >= -1 && std::max(box.max[0], box.max[1]) <= 1;
        const bool has_area = box.min[0] < box.max[0] && box.min[1] < box.max[1];
        if (is_inside && has_area && info.optimal_stretch)
            g_zsort_transform_boundingbox(box.min, box.max);
        g_depthsort_z_interval = box.max[2] - box.min[2];
    }
    for (int i = 0; i < 2; i++) {
        box.min[i] = std::max(box.min[i], -1.0);
        box.max[i] = std::min(box.max[i], 1.0);
    }
    if (!(box.min[0] < box.max[0] && box.min[1] < box.max[1])) {
        box.min = {-1, -1, -1};
        box.max = {1, 1, 1};
    }
    return box;
}

// A generous guess, in units of the font's size.
double width_of(const std::string &text)
{
    double width = 0;
    for (char c : text)
        if (strchr(" ()[]fijlrt.,:;!/\\-", c))
            width += 0.34;
        else if (strchr("MWm@%&", c))
            width += 0.95;
        else
            width += (c >= 'A' && c <= 'Z') || strchr("w+=<>", c) ? 0.73 : 0.51;
    return width;
}

// Letters and points have their size on the paper, however the picture is scaled: at its rim they
// stick out.
void widen_for_marks(Page &page)
{
    depth::Record &record = depth::get_zbuff_info()->record;
    auto widen = [&page](const Vec3 &place, const Vec3 &before, const Vec3 &after) {
        for (int i = 0; i < 2; i++) {
            const double on_paper = page.shift[i] + page.scale * (place[i] + 1);
            page.low[i] = std::min(page.low[i], on_paper - before[i]);
            page.high[i] = std::max(page.high[i], on_paper + after[i]);
        }
    };
    for (const depth::PATCH_NODE &node : record.nodes)
        if (node.kind == depth::PATCH_NODE::text) {
            const double width = width_of(record.texts[node.index].substr(0, 255));
            widen(record.value(node, 1), font_size * Vec3(0, 0.25, 0),
                  font_size * Vec3(width, 0.75, 0));
        } else if (node.kind == depth::PATCH_NODE::point) {
            const Vec3 radius = Vec3(0.5, 0.5, 0) * size_byte(record.value(node, 1)[0]);
            widen(record.value(node, 2), radius, radius);
        }
}

Page lay_out(const PS_INFO &info, const Box &box)
{
    Page page;
    double paper[2] = {double(info.paper_width), double(info.paper_height)};
    const Vec3 size = box.size();
    page.rotated = info.optimal_rotate && (size[1] > size[0]) != (paper[1] > paper[0]);
    if (page.rotated) std::swap(paper[0], paper[1]);

    auto scale_along = [&](int i) {
        const double printable = std::max(paper[i] - 2.0 * info.paper_margin, 1.0);
        return printable / (info.optimal_stretch ? size[i] : 2);
    };
    page.scale = std::min(scale_along(0), scale_along(1));
    for (int i = 0; i < 2; i++) {
        const double middle = info.optimal_stretch ? box.centre()[i] : 0;
        auto on_paper = [&](double x) { return paper[i] / 2 + page.scale * (x - middle); };
        page.shift[i] = on_paper(-1);
        page.low[i] = on_paper(info.square_bndbox ? -1 : box.min[i]);
        page.high[i] = on_paper(info.square_bndbox ? 1 : box.max[i]);
    }
    widen_for_marks(page);
    if (page.rotated) { // the picture's y runs from the right of the paper to its left
        const Page turned = page;
        page.low[0] = paper[1] - turned.high[1];
        page.high[0] = paper[1] - turned.low[1];
        page.low[1] = turned.low[0];
        page.high[1] = turned.high[0];
    }
    for (int i = 0; i < 2; i++) {
        constexpr double rounding = 1e-6;
        page.low[i] = std::floor(page.low[i] + rounding) + 0.0;
        page.high[i] = std::ceil(page.high[i] - rounding) + 0.0;
    }
    return page;
}

// ---- the picture

void fill_gamma_table(SPLINE1D *curve, std::array<unsigned char, gamma_steps> &table)
{
    for (int i = 0; i < gamma_steps; i++) {
        const double *value = curve ? send(curve, "eval", double(i) / gamma_steps) : nullptr;
        const double level = value ? color_in_range(*value) : double(i) / (gamma_steps - 1);
        table[i] = static_cast<unsigned char>(level * 255 + 0.5);
    }
}

void begin_output(GRAPHICDEVICE *dev, PS_INFO &info)
{
    Output &output = *info.output;
    const bool all_black = dev->global_grid_patch == G_GRID && info.black_lines;
    (all_black ? Vec3() : Vec3(info.rgb_to_gray)).copy_to(output.grey_weights);
    for (int i = 0; i < channels; i++) fill_gamma_table(info.curves[i], output.gamma[i]);
    output.last_line_color = colorstring(info, info.line_color);
    output.last_point_color = colorstring(info, info.point_color);
    output.last_point_size = size_byte(info.point_size);
}

void replay(const PS_INFO &info)
{
    if (info.specular_correction > 0)
        for (SUPROP_DEV &surface : depth::get_zbuff_info()->record.surfaces)
            surface.shininess /= info.specular_correction;
    const int flags = (info.draw_cutting_lines ? DEPTH_SORT_INTERSECTIONS : 0) |
                      (info.no_cutting_check ? 0 : DEPTH_SORT_EXACT) |
                      (info.gouraud ? DEPTH_SORT_SMOOTH : 0) |
                      (info.obscure ? DEPTH_SORT_DROP_HIDDEN : 0) |
                      (info.raw_clipping ? DEPTH_SORT_RAW_CLIPPING : 0);
    if (info.huge_patch_outline_mode)
        g_patch_depthsort(DEPTH_SORT_PLAIN, 0);
    else
        g_patch_depthsort(DEPTH_SORT_FULL, flags);
}

void write_picture(GRAPHICDEVICE *dev, PS_INFO &info, FILE *file)
{
    DecimalPoint decimal_point;
    const double z_interval = g_depthsort_z_interval;
    const double factor =
        std::exchange(g_depthsort_tolerance_factor, info.depthsort_tolerance_factor);
    g_zbuff_save_lightsources(dev);
    Output output = {};
    output.file = file;
    info.output = &output;
    begin_output(dev, info);

    depth::in_frame([&](const ZBUFF_INFO &) {
        const Page page = lay_out(info, measure_picture(info));
        info.plain ? write_plain_prolog(file) : write_prolog(info, page);
        fprintf(stderr, "wrote PostScript header ... \n");
        replay(info);
        fputs("\nshowpage end\n", file);
    });

    info.output = nullptr;
    g_zbuff_done();
    g_zbuff_restore_lightsources(dev);
    g_depthsort_z_interval = z_interval;
    g_depthsort_tolerance_factor = factor;
}

bool write_file(GRAPHICDEVICE *dev, PS_INFO &info, const ZBUFF_INFO &frame)
{
    const std::string name = make_filename(info);
    ReplacedFile file(name.c_str());
    if (!file) {
        g_zbuff_delete();
        return error("PostScript OUTPUT FILE COULDN'T BE OPENED\n");
    }
    fprintf(stderr, "opened %s for w.\n", name.c_str());
    write_picture(dev, info, file);
    const bool is_written = !frame.is_lost && file.finish(make_backup_file);
    fputs(is_written ? "wrote PostScript file\n" : "ERROR writing PostScript file\n", stderr);
    return is_written;
}

} // namespace

int g_ps_write_file()
{
    GRAPHICDEVICE *dev = standard_graphic_device;
    if (!dev || !current_info_ps || dev->dev_info != current_info_ps) {
        fprintf(stderr, "g_ps_write_file: illegal std grdev; clearing buffer\n");
        if (dev) g_zbuff_delete();
        return 0;
    }
    PS_INFO &info = *current_info_ps;
    bool is_written = false;
    depth::in_frame([&](const ZBUFF_INFO &frame) { is_written = write_file(dev, info, frame); });
    (is_written ? info.files_written : info.failures)++;
    return is_written;
}
