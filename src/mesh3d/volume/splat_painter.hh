// Drawing splats. A viewing line that runs the optical depth t through an element gives it the
// opacity 1 - exp(-t).
#pragma once

#include <span>

#include "mesh3d/volume/splat_shapes.hh"
#include "meshdisp/frame/frame.hh"

namespace zl::display
{

struct SplatStyle {
    SplatType type = outline_splat;
    int function_colors = 0;
    int alpha_normals = 0; // outlines are lit, with the gradient of the opacity as their normal
    double depth_scale = 1, depth_offset = 0; // from a thickness to the optical depth
    double splat_scale = 1;
};

// The function at a vertex, and what the colour bar makes of it.
struct Tint {
    double value = 0;
    Vec3 color = {};
    double alpha = 0;

    Tint operator+(const Tint &other) const
    {
        return {value + other.value, color + other.color, alpha + other.alpha};
    }
    Tint operator*(double factor) const { return {value * factor, color * factor, alpha * factor}; }
};

class SplatPainter
{
public:
    // Binds the texture that the style needs, if the device shows any, until the end of the frame.
    SplatPainter(Frame &frame, const SplatStyle &style);

    // `tints` has one for each vertex; it is read only with function colours.
    void draw_shape(const SplatShape &shape, double scale, const HELEMENT3D *element,
                    const Tint *tints);

    unsigned patches = 0, triangles = 0;

private:
    struct Splat;
    bool bind_exp_texture(Frame &frame);
    bool bind_colorbar_texture(Frame &frame);
    double optical_depth(const Splat &splat, const SplatShape::Corner &corner) const;
    void draw_point(const Splat &splat) const;
    void draw_outline(const Splat &splat) const;
    void draw_footprint(const Splat &splat) const;
    void draw_numbered(const Splat &splat) const;

    GRAPHICDEVICE *const dev;
    const SplatStyle style;
    bool has_exp_texture = false, has_colorbar_texture = false;
    int texture_border = 0;
};

} // namespace zl::display
