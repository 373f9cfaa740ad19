// The recorders, which take the place of the operations of a device without a depth buffer while it
// draws patches. They project what they are given, and keep what may be seen.
#include <algorithm>
#include <cstring>

#include "devices/common/device_state.hh"
#include "devices/common/polygon.hh"
#include "devices/depthsort/record.hh"
#include "devices/images/readdisplay.hh"
#include "kernel/system/error.hh"

using namespace zl;
using namespace zl::depth;

namespace zl::depth
{
static Corner between(const Corner &a, const Corner &b, double t)
{
    Corner corner = a;
    corner.position = zl::between(a.position, b.position, t);
    corner.w = a.w + t * (b.w - a.w);
    corner.color = zl::between(a.color, b.color, t);
    corner.normal = zl::between(a.normal, b.normal, t);
    return corner;
}
} // namespace zl::depth

namespace
{

constexpr int surfaces_searched = 10;
constexpr double least_divisor = 1e-6; // in front of the viewer

GRAPHICDEVICE *curr_dev;
ZBUFF_INFO *curr_zbuff_info;

// The index of a surface, which is stored unless it is among the last ones.
int get_suprop_node(Record &record, const SUPROP_DEV &surface)
{
    const int count = int(record.surfaces.size());
    for (int i = count - 1; i >= std::max(count - surfaces_searched, 0); i--)
        if (memcmp(&record.surfaces[i], &surface, sizeof surface) == 0) return i;
    record.surfaces.push_back(surface);
    return count;
}

// ---- projection

void project(const ZBUFF_INFO &info, const VEC3 p, Corner &corner)
{
    auto times_p = [p](const double *row) {
        return row[0] * p[0] + row[1] * p[1] + row[2] * p[2] + row[3];
    };
    for (int i = 0; i < 3; i++) corner.position[i] = times_p(info.combined[i]);
    corner.w = times_p(info.combined[3]);
}

Vec3 divided(const Corner &corner)
{
    return corner.position / corner.w;
}

double distance_from_viewer(const Corner &corner)
{
    return corner.w - least_divisor;
}

bool is_behind_viewer(const Corner &corner)
{
    return distance_from_viewer(corner) < 0;
}

// Whether the box around some points meets the cube. Never, when one of them is not a number.
class Visibility
{
public:
    Visibility &add(const Corner &corner)
    {
        for (int i = 0; i < 3; i++) {
            const double x = corner.position[i];
            sides |= (x >= -corner.w) << 2 * i | (x <= corner.w) << (2 * i + 1);
            if (!std::isfinite(x + corner.w)) sides |= unsound;
        }
        return *this;
    }
    explicit operator bool() const { return sides == all_sides; }

private:
    enum { all_sides = 63, unsound = 64 };
    int sides = 0;
};

bool place_in_cube(const ZBUFF_INFO &info, const VEC3 p, Vec3 &place, bool may_lie_aside = false)
{
    Corner corner;
    project(info, p, corner);
    place = divided(corner);
    if (may_lie_aside && std::isfinite(place[0] + place[1]))
        corner.position[0] = corner.position[1] = 0;
    return !is_behind_viewer(corner) && Visibility().add(corner);
}

// ---- patches

void begin_node_of_patch(ZBUFF_INFO &info)
{
    info.add_patch_node(PATCH_NODE::patch);
    info.in_patch = true;
    info.corners.clear();
}

void append_look(Record &record, const Corner &corner)
{
    if (corner.has_color) record.append(PATCH_ENTRY::color, corner.color);
    if (corner.has_normal) record.append(PATCH_ENTRY::normal, corner.normal);
}

// The projection turns what lies behind the viewer inside out: the patch is made anew without it.
void cut_at_viewer(ZBUFF_INFO &info)
{
    std::vector<Corner> left(2 * info.corners.size());
    left.resize(cut_polygon(info.corners.data(), int(info.corners.size()), distance_from_viewer,
                            left.data()));
    info.record.drop_last_node();
    info.add_patch_node(PATCH_NODE::patch);
    for (const Corner &corner : left) {
        append_look(info.record, corner);
        info.record.append(PATCH_ENTRY::vertex, divided(corner));
    }
    info.corners = left;
}

void patch_to_lines(ZBUFF_INFO &info)
{
    info.record.drop_last_node();
    const size_t count = info.corners.size();
    for (size_t i = count; i > 0; i--)
        info.add_line(info.line_color, divided(info.corners[i % count]),
                      divided(info.corners[i - 1]));
}

void finish_patch(ZBUFF_INFO &info)
{
    info.in_patch = false;
    if (std::ranges::any_of(info.corners, is_behind_viewer)) cut_at_viewer(info);
    Visibility visible;
    for (const Corner &corner : info.corners) visible.add(corner);
    if (!visible)
        info.record.drop_last_node();
    else if (curr_dev->grid_patch == G_GRID)
        patch_to_lines(info);
}

// Whatever else is drawn ends a patch that was left open.
template <class Work> int between_patches(const Work &record)
{
    in_frame([&](ZBUFF_INFO &info) {
        if (info.in_patch) finish_patch(info);
        record(info);
    });
    return 0;
}

int end_patch()
{
    return between_patches([](ZBUFF_INFO &) {});
}

template <class Work> int within_patch(const Work &record)
{
    in_frame([&](ZBUFF_INFO &info) {
        if (info.in_patch) record(info);
    });
    return 0;
}

int begin_patch(size_t expected_vertices)
{
    return between_patches([&](ZBUFF_INFO &info) {
        info.expected_vertices = expected_vertices;
        info.next = {};
        begin_node_of_patch(info);
    });
}

} // namespace

// ---- the record

ZBUFF_INFO *zl::depth::get_zbuff_info()
{
    if (curr_zbuff_info) return curr_zbuff_info;
    GRAPHICDEVICE *dev = standard_graphic_device ? standard_graphic_device : graphic_device();
    if (!dev) {
        error("get_zbuff_info: no standard GraphicDevice found");
        return nullptr;
    }
    if (!dev->zbuff_info) {
        dev->zbuff_info = guarded(__func__, [] { return new ZBUFF_INFO(); });
        if (!dev->zbuff_info) return nullptr;
        g_matrix44_set_identity(dev->zbuff_info->combined);
        g_matrix44_set_identity(dev->zbuff_info->inverse);
    }
    curr_dev = dev;
    return curr_zbuff_info = dev->zbuff_info;
}

PATCH_NODE &ZBUFF_INFO::add_patch_node(PATCH_NODE::Kind kind)
{
    begin_frame();
    const int index = kind == PATCH_NODE::patch ? get_suprop_node(record, surface) : 0;
    const size_t first = record.entries.size();
    record.nodes.push_back({kind, index, light_model, line_width, first, first});
    return record.nodes.back();
}

void ZBUFF_INFO::add_line(const Vec3 &color, const Vec3 &from, const Vec3 &to)
{
    add_patch_node(PATCH_NODE::line);
    record.append(PATCH_ENTRY::color, color);
    record.append(PATCH_ENTRY::vertex, from);
    record.append(PATCH_ENTRY::vertex, to);
}

void ZBUFF_INFO::add_text(const Vec3 &color, const Vec3 &position, const char *text)
{
    add_patch_node(PATCH_NODE::text).index = int(record.texts.size());
    record.texts.emplace_back(text);
    record.append(PATCH_ENTRY::color, color);
    record.append(PATCH_ENTRY::vertex, position);
}

void g_zbuff_delete()
{
    ZBUFF_INFO *info = get_zbuff_info();
    if (!info) return;
    info->record.clear();
    info->is_projected = true;
    info->in_patch = info->is_lost = info->has_begun = false;
}

void zl::depth::lose_frame(ZBUFF_INFO &info)
{
    info.is_lost = true;
    info.record.clear();
    info.in_patch = false;
}

GRAPHICDEVICE *g_zbuff_release_dev(GRAPHICDEVICE *dev)
{
    GRAPHICDEVICE *before = curr_dev;
    if (dev == curr_dev) {
        curr_dev = nullptr;
        curr_zbuff_info = nullptr;
    }
    return before;
}

void g_zbuff_free_info(GRAPHICDEVICE *dev)
{
    g_zbuff_release_dev(dev);
    delete dev->zbuff_info;
    dev->zbuff_info = nullptr;
}

// ---- the state

int g_attribute(int mode, int type, void *data)
{
    ZBUFF_INFO *info = get_zbuff_info();
    if (!info) return 0;
    auto keep = [&](int of_type, auto &value) {
        if (type == of_type) memcpy(static_cast<void *>(&value), data, sizeof value);
    };
    if (mode == G_MODE_SET && data) {
        keep(G_LINE_COLOR, info->line_color);
        keep(G_LINE_WIDTH, info->line_width);
        keep(G_PATCH_SUPROP, info->surface);
        keep(G_TEXT_COLOR, info->text_color);
        keep(G_LIGHT_MODEL, info->light_model);
        keep(G_POINT_SIZE, info->point_size);
        keep(G_POINT_COLOR, info->point_color);
    }
    if (mode == G_MODE_SET) info->begin_frame();
    if (mode != G_MODE_END_FRAME) return curr_dev->attribute_direct(mode, type, data);
    end_patch();
    if (info->has_begun && info->shortage && !info->is_lost) {
        error("the picture is lost: there was not enough memory to draw all of it");
        lose_frame(*info);
    }
    const int result = curr_dev->attribute_direct(mode, type, data);
    const bool is_alive = info == curr_zbuff_info; // the client's hook may have deleted the device
    if (!is_alive) return result;
    info->has_begun = false;
    return std::exchange(info->is_lost, false) ? -1 : result;
}

int g_transform(int mode, int matrix, void *data)
{
    ZBUFF_INFO *info = get_zbuff_info();
    if (!info) return 0;
    const int result = curr_dev->transform_direct(mode, matrix, data);
    if (mode == G_MODE_GET) return result;
    info->begin_frame();
    curr_dev->transform_direct(G_MODE_GET, G_MATRIX_COMBINED, info->combined);
    curr_dev->transform_direct(G_MODE_GET, G_MATRIX_INVERSE_MODEL_VIEW, info->inverse);
    return result;
}

// ---- patches

int g_begin_patch()
{
    return begin_patch(0);
}

int g_begin_patch3()
{
    return begin_patch(3);
}

int g_begin_patch4()
{
    return begin_patch(4);
}

int g_patch_color(const double *rgb)
{
    return within_patch([&](ZBUFF_INFO &info) {
        info.next.color = rgb;
        info.next.has_color = true;
        info.record.append(PATCH_ENTRY::color, rgb);
    });
}

int g_patch_normal(const VEC3 n)
{
    return within_patch([&](ZBUFF_INFO &info) {
        Vec3 turned;
        for (int j = 0; j < 3; j++) turned += Vec3(info.inverse[j]) * n[j];
        info.next.normal = turned;
        info.next.has_normal = true;
        info.record.append(PATCH_ENTRY::normal, turned);
    });
}

int g_patch_vertex(const VEC3 p)
{
    return within_patch([&](ZBUFF_INFO &info) {
        project(info, p, info.next);
        info.corners.push_back(info.next);
        info.record.append(PATCH_ENTRY::vertex, divided(info.next));
        if (info.corners.size() != info.expected_vertices) return;
        finish_patch(info);
        begin_node_of_patch(info);
        append_look(info.record, info.next);
    });
}

int g_end_patch()
{
    return end_patch();
}

// ---- lines, points and texts

int g_move(const VEC3 p)
{
    ZBUFF_INFO *info = get_zbuff_info();
    if (!info) return 0;
    info->pen_color = info->line_color;
    project(*info, p, info->pen);
    return 0;
}

int g_draw(const VEC3 p)
{
    return between_patches([&](ZBUFF_INFO &info) {
        Corner from = info.pen;
        project(info, p, info.pen);
        Corner to = info.pen;
        const double at_from = distance_from_viewer(from), at_to = distance_from_viewer(to);
        if (at_from < 0 && at_to < 0) return;
        if (at_from < 0 || at_to < 0)
            (at_from < 0 ? from : to) = between(from, to, at_from / (at_from - at_to));
        if (Visibility().add(from).add(to))
            info.add_line(info.pen_color, divided(to), divided(from));
    });
}

int g_line_color(const VEC3 rgb)
{
    ZBUFF_INFO *info = get_zbuff_info();
    if (!info) return 0;
    info->pen_color = rgb;
    return g_attribute(G_MODE_SET, G_LINE_COLOR, Vec3(rgb).v);
}

int g_point_color(const VEC3 rgb)
{
    return g_attribute(G_MODE_SET, G_POINT_COLOR, Vec3(rgb).v);
}

int g_point(const VEC3 p)
{
    return between_patches([&](ZBUFF_INFO &info) {
        Vec3 place;
        if (!place_in_cube(info, p, place)) return;
        info.add_patch_node(PATCH_NODE::point);
        info.record.append(PATCH_ENTRY::color, info.point_color);
        info.record.append(PATCH_ENTRY::size, {info.point_size, 0, 0});
        info.record.append(PATCH_ENTRY::vertex, place);
    });
}

int g_text(const VEC3 p, const char *text)
{
    return between_patches([&](ZBUFF_INFO &info) {
        Vec3 place;
        if (text && place_in_cube(info, p, place, is_reading_back && curr_dev->on_screen))
            info.add_text(info.text_color, place, text);
    });
}
