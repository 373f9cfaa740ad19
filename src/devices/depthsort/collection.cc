// How primitives enter the depth sort. Each vertex gets its final colour here: what is sorted is
// painted without light.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "devices/common/lighting.hh"
#include "devices/depthsort/depth_patch.hh"
#include "devices/depthsort/record.hh"
#include "kernel/system/error.hh"
#include "zolpa/math/matrices.h"

using namespace zl;
using namespace zl::depth;

namespace
{

struct Collection {
    Vec3 point_color, line_color, text_color;
    double point_size = 1;
    int line_width = 1;
    Lighting lighting;
    MATRIX44 projection;
    int attenuation; // how positional lights fade with the distance
    int serial;

    // The primitive between its begin and its end.
    std::vector<Vertex> vertices;
    bool is_line, has_color, has_normal, near_lights;
    Vec3 color, normal;
    Vec3 lit; // by the lights that shine on all of it alike
} current_info_zbuff;

Collection &info = current_info_zbuff;

// ---- light

// What reaches the viewer of a light that lies in a direction. The side of a surface that is turned
// to the viewer is its front.
Vec3 shine(const LIGHTSOURCE_DEV &light, const Vec3 &direction, double fading)
{
    const SUPROP_DEV &surface = info.lighting.suprop;
    const double cosine = dot(info.normal, direction);
    Vec3 color;
    if (cosine * info.normal[2] >= 0)
        color = reflected(surface.diffuse, light, std::abs(cosine) * fading);
    if (!(surface.shininess > 0)) return color;
    const Vec3 mirrored = 2 * cosine * info.normal - direction;
    const Vec3 seen = unit({dot(info.projection[0], mirrored), dot(info.projection[1], mirrored),
                            dot(info.projection[2], mirrored)});
    if (seen[2] > 0)
        color += reflected(surface.specular, light, std::pow(seen[2], surface.shininess));
    return color;
}

double fading_at(double distance)
{
    switch (info.attenuation) {
    case 1:
        return 1 / (distance + 0.01);
    case 2:
        return 1 / (1 + 0.2 * distance);
    case 3:
        return 1 / (distance * distance);
    default:
        return 1;
    }
}

Vec3 light_from_near(const VEC3 p)
{
    Vec3 color;
    for (int i = 1; i < MAX_NUMBER_OF_LIGHTS; i++)
        if (const LIGHTSOURCE_DEV &light = info.lighting.lights[i];
            shines(light, G_LIGHT_POSITIONAL)) {
            const Vec3 way = Vec3(light.position) - p;
            color += shine(light, unit(way), fading_at(length(way)));
        }
    return color;
}

// ---- primitives

void begin(bool is_line)
{
    info.vertices.clear();
    info.is_line = is_line;
    info.has_color = info.has_normal = false;
}

void add(DEPTH_PATCH patch)
{
    for (Vertex &vertex : patch.vertex)
        vertex.position[2] = (vertex.position[2] - g_depthsort_z_magic_1) * g_depthsort_z_magic_2;
    patch.serial = info.serial++;
    new_depth_patch(patch);
}

void add_dot(DEPTH_PATCH::Type type, const Vertex &vertex, double size, int extra)
{
    add({{vertex, vertex, vertex}, size, 0, extra, type, true, {}});
}

} // namespace

int g_zbuff_init(int, MATRIX44 projection)
{
    GRAPHICDEVICE *dev = send(GraphicDevice, "get-stddev");
    if (!dev) return 0;
    g_zbuff_get_lightsources(dev, projection);
    get_tolerance_values(g_depthsort_tolerance_factor, g_depthsort_z_interval);
    patches = {};
    info.serial = 0;
    return 1;
}

void g_zbuff_done()
{
    patches = {};
    g_depthsort_z_magic_1 = 0;
    g_depthsort_z_magic_2 = 1;
}

void g_zbuff_get_lightsources(GRAPHICDEVICE *dev, MATRIX44 projection)
{
    const int count = dev->attribute_direct(G_MODE_ASK, G_LIGHT_NUMBER, nullptr);
    for (int i = 0; i < MAX_NUMBER_OF_LIGHTS; i++) {
        LIGHTSOURCE_DEV &light = info.lighting.lights[i];
        light = {};
        if (i < count) dev->lightsource(G_MODE_GET, i + 1, &light);
        unit(light.direction).copy_to(light.direction);
    }
    info.lighting.light_model = 1;
    g_matrix44_assign(projection, info.projection);
    const char *mode = getenv("ZOLPA_ATTENUATION_MODE");
    info.attenuation = mode ? atoi(mode) : 0;
}

int g_zbuff_attribute(int mode, int type, void *data)
{
    auto exchange = [&](auto &value) -> int {
        if (mode != G_MODE_GET && mode != G_MODE_SET) return 0;
        if (!data) return error("g_zbuff_attribute: nil data pointer");
        void *kept = &value;
        mode == G_MODE_GET ? memcpy(data, kept, sizeof value) : memcpy(kept, data, sizeof value);
        return 0;
    };
    switch (type) {
    case G_LINE_COLOR:
        return exchange(info.line_color);
    case G_LINE_WIDTH:
        return exchange(info.line_width);
    case G_TEXT_COLOR:
        return exchange(info.text_color);
    case G_LIGHT_MODEL:
        return exchange(info.lighting.light_model);
    case G_POINT_SIZE:
        return exchange(info.point_size);
    case G_POINT_COLOR:
        return exchange(info.point_color);
    case G_PATCH_SUPROP:
        if (mode == G_MODE_GET || mode == G_MODE_SET) return exchange(info.lighting.suprop);
        fprintf(stderr, "g_ps_attribute : Unknown mode %d for type %d\n", mode, type);
    }
    return -1;
}

void g_zbuff_begin_patch()
{
    begin(false);
}

void g_zbuff_begin_line()
{
    begin(true);
}

void g_zbuff_patch_color(const VEC3 rgb)
{
    info.color = rgb;
    info.has_color = true;
}

void g_zbuff_patch_normal(const VEC3 n)
{
    info.has_normal = true;
    info.normal = unit(n);
    if (!info.lighting.light_model) return;
    const SUPROP_DEV &surface = info.lighting.suprop;
    info.lit = surface.emission;
    info.near_lights = false;
    for (const LIGHTSOURCE_DEV &light : info.lighting.lights)
        if (shines(light, G_LIGHT_AMBIENT))
            info.lit += reflected(surface.ambient, light, 1);
        else if (shines(light, G_LIGHT_DIRECTIONAL))
            info.lit += shine(light, light.direction, 1);
        else if (shines(light, G_LIGHT_POSITIONAL))
            info.near_lights = true;
}

void g_zbuff_patch_vertex(const VEC3 p)
{
    Vec3 color = {1, 1, 1};
    if (info.lighting.light_model && !info.is_line) {
        color = info.has_normal ? info.lit : info.lighting.without_normal();
        if (info.has_normal && info.near_lights) color += light_from_near(p);
    }
    for (int i = 0; i < 3; i++)
        color[i] = color_in_range(info.has_color ? color[i] * info.color[i] : color[i]);
    in_frame([&](ZBUFF_INFO &) { info.vertices.push_back({p, color}); });
}

void g_zbuff_end_patch()
{
    const std::vector<Vertex> &v = info.vertices;
    in_frame([&](ZBUFF_INFO &) {
        if (v.size() == 2)
            add({{v[0], v[1], v[1]}, 0, 0, info.line_width, DEPTH_PATCH::line, false, {true}});
        for (size_t i = 2; i < v.size(); i++) {
            const bool first = i == 2, last = i + 1 == v.size();
            add({{v[0], v[i - 1], v[i]},
                 0,
                 0,
                 0,
                 DEPTH_PATCH::triangle,
                 false,
                 {first, true, last}});
        }
    });
    info.vertices.clear();
}

void g_zbuff_end_patch_direct(GRAPHICDEVICE *dev)
{
    const std::vector<Vertex> &vertices = info.vertices;
    Vec3 mean;
    for (const Vertex &vertex : vertices) mean += vertex.color / double(vertices.size());
    if (vertices.size() == 2) {
        dev->attribute_direct(G_MODE_SET, G_LINE_COLOR, mean.v);
        dev->attribute_direct(G_MODE_SET, G_LINE_WIDTH, &info.line_width);
        dev->move_direct(vertices[0].position);
        dev->draw_direct(vertices[1].position);
    } else if (vertices.size() > 2) {
        dev->begin_patch_direct();
        dev->patch_color_direct(mean);
        for (const Vertex &vertex : vertices) dev->patch_vertex_direct(vertex.position);
        dev->end_patch_direct();
    }
    info.vertices.clear();
}

void g_zbuff_text(const VEC3 p, const char *text)
{
    if (!text) return;
    in_frame([&](ZBUFF_INFO &) {
        patches.texts.emplace_back(text);
        add_dot(DEPTH_PATCH::text, {p, info.text_color}, 1, int(patches.texts.size()) - 1);
    });
}

void g_zbuff_point(const VEC3 p)
{
    in_frame([&](ZBUFF_INFO &) {
        add_dot(DEPTH_PATCH::point, {p, info.point_color}, info.point_size, 0);
    });
}
