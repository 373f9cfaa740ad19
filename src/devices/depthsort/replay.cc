// Draws the record of a frame from back to front: by the mean depth of its nodes, or through the
// depth sort. And what is done with a record before it is printed.
#include <algorithm>
#include <cfloat>
#include <cstdio>

#include "devices/common/device_state.hh"
#include "devices/depthsort/depth_patch.hh"
#include "devices/depthsort/record.hh"
#include "kernel/system/error.hh"

using namespace zl;
using namespace zl::depth;

namespace
{

// Beyond this a window is drawn by mean depth: the patches then have the size of a few pixels.
constexpr size_t most_nodes_shown_exactly = 150'000;

LIGHTSOURCE_DEV saved_lights[MAX_NUMBER_OF_LIGHTS];

// What a replay changes on the device, and gets back in the end. The record is projected already.
struct ReplayState {
    GRAPHICDEVICE *dev = standard_graphic_device;
    SavedAttribute<Vec3> line_color{dev, G_LINE_COLOR}, point_color{dev, G_POINT_COLOR},
        text_color{dev, G_TEXT_COLOR};
    SavedAttribute<double> point_size{dev, G_POINT_SIZE};
    SavedAttribute<int> line_width{dev, G_LINE_WIDTH}, light_model{dev, G_LIGHT_MODEL};
    SavedAttribute<SUPROP_DEV> surface{dev, G_PATCH_SUPROP};
    MATRIX44 matrices[3];
    MATRIX44 projection; // as the client set it: the device's own may aim at a tile of the picture

    ReplayState()
    {
        MATRIX44 identity;
        g_matrix44_set_identity(identity);
        dev->transform(G_MODE_GET, G_MATRIX_PROJECTION, projection);
        for (int i = 0; i < 3; i++) {
            dev->transform_direct(G_MODE_GET, G_MATRIX_PROJECTION + i, matrices[i]);
            dev->transform_direct(G_MODE_SET, G_MATRIX_PROJECTION + i, identity);
        }
    }
    ~ReplayState()
    {
        for (int i = 0; i < 3; i++)
            dev->transform_direct(G_MODE_SET, G_MATRIX_PROJECTION + i, matrices[i]);
    }
};

// The record is taken from the device first, so that drawing it cannot add to it.
Record take_record(ZBUFF_INFO &info)
{
    g_end_patch();
    return std::exchange(info.record, {});
}

void pass_patch_on(Record &record, PATCH_NODE &node)
{
    g_zbuff_attribute(G_MODE_SET, G_PATCH_SUPROP, &record.surfaces[node.index]);
    g_zbuff_attribute(G_MODE_SET, G_LIGHT_MODEL, &node.light_model);
    g_zbuff_begin_patch();
    record.play(node, g_zbuff_patch_color, g_zbuff_patch_normal, g_zbuff_patch_vertex);
}

// ---- by mean depth

std::vector<std::pair<double, PATCH_NODE *>> sorted_nodes(Record &record)
{
    std::vector<std::pair<double, PATCH_NODE *>> order;
    order.reserve(record.nodes.size());
    for (PATCH_NODE &node : record.nodes) {
        double sum = 0;
        int count = 0;
        for (size_t i = node.first; i < node.end; i++)
            if (record.entries[i].type == PATCH_ENTRY::vertex) {
                sum += record.entries[i].value[2];
                count++;
            }
        if (count && std::isfinite(sum)) order.emplace_back(sum / count, &node);
    }
    std::ranges::stable_sort(order, {}, [](const auto &entry) { return entry.first; });
    return order;
}

template <class DrawPatch> void draw_by_mean_depth(Record &record, DrawPatch draw_patch)
{
    GRAPHICDEVICE *dev = standard_graphic_device;
    const PATCH_NODE *last_line = nullptr;
    for (auto [depth, node] : sorted_nodes(record)) switch (node->kind) {
        case PATCH_NODE::text:
            dev->attribute_direct(G_MODE_SET, G_TEXT_COLOR, record.value(*node, 0).v);
            dev->text_direct(record.value(*node, 1), record.texts[node->index].c_str());
            break;
        case PATCH_NODE::line:
            if (!last_line || last_line->line_width != node->line_width)
                dev->attribute_direct(G_MODE_SET, G_LINE_WIDTH, &node->line_width);
            last_line = node;
            dev->attribute_direct(G_MODE_SET, G_LINE_COLOR, record.value(*node, 0).v);
            dev->move_direct(record.value(*node, 1));
            dev->draw_direct(record.value(*node, 2));
            break;
        case PATCH_NODE::point:
            dev->attribute_direct(G_MODE_SET, G_POINT_COLOR, record.value(*node, 0).v);
            dev->attribute_direct(G_MODE_SET, G_POINT_SIZE, record.value(*node, 1).v);
            dev->point_direct(record.value(*node, 2));
            break;
        default:
            draw_patch(*node);
        }
}

// With its first colour and the mean of its normals.
void draw_flat_patch(GRAPHICDEVICE *dev, const Record &record, const PATCH_NODE &node)
{
    auto ignore = [](const Vec3 &) {};
    Vec3 sum;
    int normals = 0;
    record.play(
        node, ignore, [&](const Vec3 &n) { sum += normals++ ? unit(n) : n; }, ignore);
    bool has_color = false, has_normal = false;
    auto color = [&](const Vec3 &rgb) {
        if (!std::exchange(has_color, true)) dev->patch_color_direct(rgb);
    };
    auto normal = [&](const Vec3 &) {
        if (!std::exchange(has_normal, true)) dev->patch_normal_direct(sum / normals);
    };
    dev->begin_patch_direct();
    record.play(node, color, normal, dev->patch_vertex_direct);
    dev->end_patch_direct();
}

void g_patch_zsort(Record &record)
{
    ReplayState state;
    int surface = -1;
    draw_by_mean_depth(record, [&](PATCH_NODE &node) {
        if (std::exchange(surface, node.index) != node.index)
            state.dev->attribute_direct(G_MODE_SET, G_PATCH_SUPROP, &record.surfaces[surface]);
        state.dev->attribute_direct(G_MODE_SET, G_LIGHT_MODEL, &node.light_model);
        draw_flat_patch(state.dev, record, node);
    });
}

void shaded_zsort(Record &record)
{
    ReplayState state;
    set(state.dev, G_LIGHT_MODEL, 0);
    g_zbuff_get_lightsources(state.dev, state.projection);
    draw_by_mean_depth(record, [&](PATCH_NODE &node) {
        pass_patch_on(record, node);
        g_zbuff_end_patch_direct(state.dev);
    });
}

// ---- through the depth sort

void collect(Record &record, PATCH_NODE &node)
{
    switch (node.kind) {
    case PATCH_NODE::text:
        g_zbuff_attribute(G_MODE_SET, G_TEXT_COLOR, record.value(node, 0).v);
        return g_zbuff_text(record.value(node, 1), record.texts[node.index].c_str());
    case PATCH_NODE::line:
        g_zbuff_attribute(G_MODE_SET, G_LINE_WIDTH, &node.line_width);
        g_zbuff_begin_line();
        record.play(node, g_zbuff_patch_color, g_zbuff_patch_normal, g_zbuff_patch_vertex);
        return g_zbuff_end_patch();
    case PATCH_NODE::point:
        g_zbuff_attribute(G_MODE_SET, G_POINT_COLOR, record.value(node, 0).v);
        g_zbuff_attribute(G_MODE_SET, G_POINT_SIZE, record.value(node, 1).v);
        return g_zbuff_point(record.value(node, 2));
    case PATCH_NODE::patch:
        pass_patch_on(record, node);
        return g_zbuff_end_patch();
    case PATCH_NODE::change:
        return;
    }
}

template <class Sort> void full_sort(Record &record, Sort sort)
{
    ReplayState state;
    set(state.dev, G_LIGHT_MODEL, 0);
    if (!g_zbuff_init(int(record.nodes.size()), state.projection)) return;
    const struct Collected {
        ~Collected() { g_zbuff_done(); }
    } collected;
    for (PATCH_NODE &node : record.nodes) collect(record, node);
    record.clear();
    sort(state.dev);
}

// ---- lights

void copy_lights(GRAPHICDEVICE *dev, int mode)
{
    const int count = dev->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr);
    if (count > MAX_NUMBER_OF_LIGHTS) {
        error("max_light > 9");
        return;
    }
    for (int i = 0; i < count; i++)
        if (mode == G_MODE_GET || saved_lights[i].type != G_LIGHT_FREE)
            dev->lightsource(mode, i + 1, &saved_lights[i]);
}

} // namespace

void g_patch_depthsort(int action, int flags)
{
    in_frame([&](ZBUFF_INFO &info) {
        Record record = take_record(info);
        if (record.nodes.empty()) return;
        switch (action) {
        case DEPTH_SORT_FULL:
            g_depthsort_raw_clipping = (flags & DEPTH_SORT_RAW_CLIPPING) != 0;
            return full_sort(record, [flags](GRAPHICDEVICE *dev) {
                g_do_depthsort(dev, flags & DEPTH_SORT_INTERSECTIONS, flags & DEPTH_SORT_EXACT,
                               flags & DEPTH_SORT_SMOOTH, flags & DEPTH_SORT_DROP_HIDDEN);
            });
        case DEPTH_SORT_SHADED:
            return shaded_zsort(record);
        case DEPTH_SORT_PLAIN:
            return g_patch_zsort(record);
        default:
            fprintf(stderr, "g_patch_depthsort: illegal action\n");
        }
    });
    g_depthsort_raw_clipping = 0;
}

// The record may also be the list of "open-displist", which belongs to no frame.
static bool has_frame(const GRAPHICDEVICE *dev)
{
    return dev && dev->zbuff_info && dev->zbuff_info->is_projected;
}

void zl::depth::drop_unfinished_frame()
{
    if (has_frame(standard_graphic_device)) g_zbuff_delete();
}

void zl::depth::show_record(bool &is_piece)
{
    GRAPHICDEVICE *dev = standard_graphic_device;
    if (!has_frame(dev)) return;
    in_frame([&](ZBUFF_INFO &info) {
        Record record = take_record(info);
        if (record.nodes.size() > most_nodes_shown_exactly)
            shaded_zsort(record);
        else if (!record.nodes.empty())
            full_sort(record, [&](GRAPHICDEVICE *) { sort_for_window(dev, is_piece); });
    });
    is_piece = false;
}

int g_zsort_boundingbox(VEC3 min, VEC3 max)
{
    std::fill_n(min, 3, FLT_MAX);
    std::fill_n(max, 3, -FLT_MAX);
    ZBUFF_INFO *info = get_zbuff_info();
    if (!info || info->record.nodes.empty()) return -1;
    for (const PATCH_ENTRY &entry : info->record.entries)
        for (int i = 0; i < 3 && entry.type == PATCH_ENTRY::vertex; i++) {
            min[i] = std::min(min[i], entry.value[i]);
            max[i] = std::max(max[i], entry.value[i]);
        }
    return 0;
}

void g_zsort_transform_boundingbox(VEC3 min, VEC3 max)
{
    ZBUFF_INFO *info = get_zbuff_info();
    const double side = std::max({max[0] - min[0], max[1] - min[1], max[2] - min[2]});
    if (!info || info->record.nodes.empty() || !(side > 0)) return;
    const double scale = 2 / side;
    const Vec3 centre = Vec3(side, side, side) / 2 + min;
    auto move = [&](double *p) { ((p - centre) * scale).copy_to(p); };

    GRAPHICDEVICE *dev = standard_graphic_device;
    for (int i = dev->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr); i > 0; i--) {
        LIGHTSOURCE_DEV light = {};
        dev->lightsource(G_MODE_GET, i, &light);
        if (light.type != G_LIGHT_POSITIONAL) continue;
        move(light.position);
        dev->lightsource(G_MODE_SET, i, &light);
    }
    move(min);
    move(max);
    // The depth sort takes the depth back to what it was: it decides on clipping and depth cueing.
    g_depthsort_z_magic_1 = -centre[2] * scale;
    g_depthsort_z_magic_2 = 1 / scale;
    for (PATCH_ENTRY &entry : info->record.entries)
        if (entry.type == PATCH_ENTRY::vertex) move(entry.value);
}

void g_zbuff_save_lightsources(GRAPHICDEVICE *dev)
{
    copy_lights(dev, G_MODE_GET);
}

void g_zbuff_restore_lightsources(GRAPHICDEVICE *dev)
{
    copy_lights(dev, G_MODE_SET);
}
