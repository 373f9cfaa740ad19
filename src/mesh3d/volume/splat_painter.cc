// The textures of a volume display, and its splats.
#include "mesh3d/volume/splat_painter.hh"

#include <numbers>

#include "kernel/system/text.hh"
#include "mesh3d/faces.hh"
#include "zolpa/devices/texture.h"
#include "zolpa/triang/algorithms.h"

namespace zl::display
{

namespace
{

constexpr Tint white = {0, {1, 1, 1}, 1};

double opacity_of(double optical_depth)
{
    return optical_depth > 0 ? 1 - std::exp(-optical_depth) : 0;
}

void set_color(GRAPHICDEVICE *dev, const Tint &tint, double opacity)
{
    const VEC4 rgba = {tint.color[0], tint.color[1], tint.color[2], tint.alpha * opacity};
    dev->patch_color4(rgba);
}

Tint mean_of(std::span<const Tint> tints)
{
    Tint sum;
    for (const Tint &tint : tints) sum = sum + tint;
    return sum * (1.0 / tints.size());
}

// The mean of the tints where the viewing line enters and leaves.
Tint tint_at(const SplatShape::Corner &corner, std::span<const Tint> tints)
{
    Tint sum;
    for (const PRJ_ANCESTOR &from : corner.ancestors) {
        if (from.vertex >= 0) sum = sum + tints[from.vertex] * from.weight;
        for (int k = 0; k < 3 && from.vertex < 0; k++)
            sum = sum + tints[from.triangle[k]] * (from.weight * from.barycentric[k]);
    }
    return sum;
}

// The direction in which the opacity grows: a mean over the cones from the centre of the element to
// the triangles of its faces, weighted with their volumes.
Vec3 get_grad_alpha(const HELEMENT3D *element, std::span<const Tint> tints)
{
    Vec3 centre, spoke[MESH3D_MAX_VERTEX];
    double slope[MESH3D_MAX_VERTEX];
    const double mean = mean_of(tints).alpha;
    for (size_t i = 0; i < tints.size(); i++) centre += Vec3(element->vertex[i]) / tints.size();
    for (size_t i = 0; i < tints.size(); i++) {
        spoke[i] = Vec3(element->vertex[i]) - centre;
        slope[i] = (tints[i].alpha - mean) / length(spoke[i]);
    }
    Vec3 sum;
    double volume = 0;
    for (int i = 0; i < element->descr->number_of_polygons; i++) {
        const Face face = face_of(element->descr, i);
        for (size_t k = 2; k < face.size(); k++) {
            const int a = face[0], b = face[k - 1], c = face[k];
            sum += slope[a] * cross(spoke[b], spoke[c]) + slope[b] * cross(spoke[c], spoke[a]) +
                   slope[c] * cross(spoke[a], spoke[b]);
            volume += dot(spoke[a], cross(spoke[b], spoke[c]));
        }
    }
    return std::isnormal(length(sum / volume)) ? unit(sum / volume) : Vec3(1, 0, 0);
}

// Along the second coordinate of the colour bar's texture the opacity falls to 0.
constexpr int fading_texels = 32;

void expand_alpha_lin(float *texel, int stride, CB_TEXTURE_EXTENSION *, double)
{
    const float step = texel[3] / (fading_texels - 1);
    for (int k = 1; k < fading_texels; k++) {
        float *faded = texel + 4 * k * stride;
        std::copy_n(texel, 3, faded);
        faded[3] = texel[3] - k * step;
    }
}

} // namespace

// ---- textures

SplatPainter::SplatPainter(Frame &frame, const SplatStyle &style) : dev(frame.dev), style(style)
{
    if (!in_texture_mode(frame)) return;
    if (style.type == voxel_splat || style.type == element_splat)
        has_exp_texture = bind_exp_texture(frame);
    else if (style.type == outline_splat && style.alpha_normals)
        has_colorbar_texture = bind_colorbar_texture(frame);
}

// With it the device computes the opacity for each pixel. Its coordinate is the optical depth.
bool SplatPainter::bind_exp_texture(Frame &frame)
{
    constexpr int count = 4096;
    constexpr double deepest = 4;
    static float texels[count][2];
    for (int i = 0; i < count && !texels[i][0]; i++) {
        texels[i][0] = 1;
        texels[i][1] = float(opacity_of(i * deepest / (count - 1)));
    }
    const int texture = dev->add_texture(1, count, 1, 1, 0, 2, G_LUMINANCE_ALPHA, G_TEXTURE_FLOAT,
                                         texels, TEXTURE_KEEPS_DATA, texels);
    if (texture <= 0) return false;
    g_texture_set_attribute(dev, G_TEXTURE_MODE, texture, G_TEXTURE_MODULATE_MODE);
    g_texture_set_attribute(dev, G_TEXTURE_WRAP_X, texture, G_TEXTURE_BEST_CLAMP);
    for (int filter : {G_TEXTURE_MIN_FILTER, G_TEXTURE_MAG_FILTER})
        g_texture_set_attribute(dev, filter, texture, G_TEXTURE_LINEAR_MODE);
    MATRIX44 matrix;
    g_matrix44_set_identity(matrix);
    matrix[0][0] = 1 / deepest;
    g_texture_transform(G_MODE_SET, texture, matrix[0]);
    if (!dev->begin_texture(texture)) dev->set_texture_data(texture, texels);
    frame.at_end([dev = dev, texture] {
        dev->end_texture();
        dev->remove_texture(texture);
    });
    return true;
}

// Lit patches take their colours and opacities from it.
bool SplatPainter::bind_colorbar_texture(Frame &frame)
{
    const CB_TEXTURE_EXTENSION fading = {CB_EXTENSION_WITH_VALUE, 0, 1, {fading_texels}, {0}, {1},
                                         expand_alpha_lin};
    int coordinate = -1;
    send(frame.colorbar, "add-texture-extension", &fading, &coordinate);
    const int texture = coordinate == 1 ? g_colorbar_get_texture(frame.colorbar, dev) : 0;
    if (!texture) return false;
    g_texture_set_attribute(dev, G_TEXTURE_WRAP_Y, texture, G_TEXTURE_BEST_CLAMP);
    texture_border = g_global_textures[texture].border;
    return frame.bind_colorbar_texture(true);
}

// ---- splats

struct SplatPainter::Splat {
    const SplatShape &shape;
    double scale, enlargement; // of the element, and of what is drawn, against the shape
    const HELEMENT3D *element;
    std::span<const Tint> tints; // none without function colours

    Vec3 position(int corner) const
    {
        return enlargement * shape.corners[corner].offset + element->vertex[0];
    }
    Tint mean_tint() const { return tints.empty() ? white : mean_of(tints); }

    template <class Action> void for_each_polygon(Action &&action) const
    {
        const int *index = shape.indices.data();
        for (size_t length : shape.lengths)
            action(std::span(std::exchange(index, index + length), length));
    }
};

void SplatPainter::draw_shape(const SplatShape &shape, double scale, const HELEMENT3D *element,
                              const Tint *tints)
{
    const Splat splat = {shape,
                         scale,
                         scale * style.splat_scale,
                         element,
                         {tints, style.function_colors ? size_t(vertex_count(element)) : 0}};
    patches += shape.lengths.size();
    triangles += shape.indices.size() - 2 * shape.lengths.size();
    if (shape.corners.empty()) return;
    switch (style.type) {
    case point_splat:
        return draw_point(splat);
    case outline_splat:
        return draw_outline(splat);
    case numbered_splat:
        return draw_numbered(splat);
    default:
        return draw_footprint(splat);
    }
}

double SplatPainter::optical_depth(const Splat &splat, const SplatShape::Corner &corner) const
{
    return splat.scale * style.depth_scale * std::numbers::inv_sqrt3 * corner.thickness +
           style.depth_offset;
}

void SplatPainter::draw_point(const Splat &splat) const
{
    const SplatShape::Corner &point = splat.shape.corners[0];
    const Vec3 centre = splat.scale * point.offset + splat.element->vertex[0];
    const VEC4 ball = {centre[0], centre[1], centre[2], splat.enlargement * point.thickness / 2};
    if (TRIANG2D *icosahedron = get_icosaeder(ball)) send(icosahedron, "display");
}

void SplatPainter::draw_outline(const Splat &splat) const
{
    const double opacity = opacity_of(optical_depth(splat, splat.shape.corners[0]));
    const Tint tint = splat.mean_tint();
    dev->begin_patch();
    if (has_colorbar_texture) {
        // From the middle of the first texel to that of the last, or thin elements would vanish.
        const double texel = (1 - opacity) * (fading_texels - 1) + 0.5 - texture_border;
        dev->texture_coord(Vec3(tint.value, texel / fading_texels, 0));
    } else {
        set_color(dev, tint, opacity);
    }
    if (style.alpha_normals) dev->patch_normal(get_grad_alpha(splat.element, splat.tints));
    for (int corner : splat.shape.indices) dev->patch_vertex(splat.position(corner));
    dev->end_patch();
}

void SplatPainter::draw_footprint(const Splat &splat) const
{
    const bool varies = style.type == element_splat && style.function_colors;
    const Tint mean = splat.mean_tint();
    double depth_or_opacity[PRJ_MAX_VERTICES];
    for (int i = 0; const SplatShape::Corner &corner : splat.shape.corners) {
        const double depth = optical_depth(splat, corner);
        depth_or_opacity[i++] = has_exp_texture ? depth : opacity_of(depth);
    }
    splat.for_each_polygon([&](std::span<const int> polygon) {
        dev->begin_patch();
        for (int i : polygon) {
            if (has_exp_texture) dev->texture_coord(Vec3(depth_or_opacity[i], 0, 0));
            set_color(dev, varies ? tint_at(splat.shape.corners[i], splat.tints) : mean,
                      has_exp_texture ? 1 : depth_or_opacity[i]);
            dev->patch_vertex(splat.position(i));
        }
        dev->end_patch();
    });
}

void SplatPainter::draw_numbered(const Splat &splat) const
{
    int number = 0;
    splat.for_each_polygon([&](std::span<const int> polygon) {
        Vec3 centre;
        dev->move(splat.position(polygon.back()));
        for (int corner : polygon) {
            dev->draw(splat.position(corner));
            centre += splat.position(corner) / polygon.size();
        }
        dev->text(centre, format("#%d", number++).c_str());
    });
    for (int i = 0; const SplatShape::Corner &corner : splat.shape.corners)
        dev->text(splat.position(i++), format("%g", splat.scale * corner.thickness).c_str());
}

} // namespace zl::display
