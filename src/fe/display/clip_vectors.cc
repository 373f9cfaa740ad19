// A vector field of an Fe3d on the sections of clip planes: how it passes through them, and arrows
// of what runs along them. Red points into the side that is kept, cyan out of it.
#include "colorbar/color_map.hh"
#include "fe/clip/clipping.hh"
#include "fe/clip/planes.hh"
#include "meshdisp/frame/arrows.hh"
#include "meshdisp/frame/isolines.hh"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

namespace
{

CLIP_ISOLINE_SCALE scal_in_out = {0.5, 0.5, 0, 0, 0, 1};

Vec3 in_out_color(double v)
{
    return {v, 1 - v, 1 - v};
}

// From 0, against the normal, to 1, along it.
double alignment(const Vec3 &field, const Vec3 &normal)
{
    return 0.5 + dot(unit(field), normal) / 2;
}

class FieldPainter
{
protected:
    explicit FieldPainter(Clipping &clipping)
        : clipping(clipping), dev(clipping.dev), function(clipping.function(3)),
          values(function ? function->dimension_of_value : 0)
    {
        if (!function) return;
        clipping.unlit();
        clipping.keep_line_color();
    }

    Vec3 field_at(int element, const double *coord)
    {
        function->f(function, element, coord, values.data());
        return values.data();
    }

    Clipping &clipping;
    GRAPHICDEVICE *const dev;
    FE3D *const function;

private:
    std::vector<double> values;
};

// ---- in and out

class InOutPainter : FieldPainter
{
public:
    InOutPainter(Clipping &clipping, const CLIP_SECTION &first, bool is_relative)
        : FieldPainter(clipping), is_relative(is_relative),
          scale(first.data ? *static_cast<CLIP_ISOLINE_SCALE *>(first.data) : scal_in_out),
          colors(clipping.colorbar), levels(std::exp(scale.ln_distance), 0, 100)
    {
    }

    int draw(CLIP_SECTION &section)
    {
        if (!function) return 0;
        const Vec3 normal = clipping.normal_at(section, section.point[0]);
        double v[5];
        VEC3 rgb[5];
        for (int i = 1; i <= section.n; i++) {
            const Vec3 field = field_at(section.element, section.coord[i]);
            v[i] = is_relative ? alignment(field, normal) : scale.range * dot(field, normal);
            in_out_color(v[i]).copy_to(rgb[i]);
        }
        if (!clipping.is_wire()) {
            draw_colored_patch(dev, polygon_of(section), rgb + 1);
        } else if (function->polynomial_order == 0) {
            shrink_section(section, 0.9999);
            set(dev, G_LINE_COLOR, colors(v[1]));
            draw_outline(dev, polygon_of(section));
        } else {
            for (int i = 2; i <= section.n; i += 2) draw_isolines(section.point, v, {1, i, 3});
        }
        return 1;
    }

private:
    void draw_isolines(const VEC3 *points, const double *v, const INT3 &triangle) const
    {
        VEC3 corners[3], at_corners;
        for (int k = 0; k < 3; k++) {
            Vec3(points[triangle[k]]).copy_to(corners[k]);
            at_corners[k] = v[triangle[k]];
        }
        for_each_isoline(corners, at_corners, levels, [&](const Segment &line) {
            set(dev, G_LINE_COLOR, colors(line.level));
            dev->move(line.from);
            dev->draw(line.to);
        });
    }

    const bool is_relative;
    const CLIP_ISOLINE_SCALE scale;
    const ColorMap colors;
    const EvenLevels levels;
};

// ---- arrows

// At right angles to the normal, and to the axis along which that is shortest.
Vec3 lattice_direction(const Vec3 &n)
{
    const double a = std::abs(n[0]), b = std::abs(n[1]), c = std::abs(n[2]);
    if (c < std::min(a, b)) return unit(Vec3(n[1], -n[0], 0)) * (a <= b ? 1 : -1);
    if (a <= b) return unit(Vec3(0, n[2], -n[1])) * (b <= c ? 1 : -1);
    return unit(Vec3(n[2], 0, -n[0])) * (a <= c ? 1 : -1);
}

// They stand on a square lattice that is fixed in the plane.
class ArrowPainter : FieldPainter
{
public:
    ArrowPainter(Clipping &clipping, const CLIP_SECTION &first)
        : FieldPainter(clipping),
          scale(first.data ? *static_cast<CLIP_VECT_SCALE *>(first.data) : scal_vect),
          width(visible_width(clipping.mesh, std::exp(scale.ln_width)))
    {
    }

    int draw(const CLIP_SECTION &section)
    {
        if (!function) return 0;
        if (!clipping.is_wire()) fill_polygon(dev, polygon_of(section), {0.1, 0.1, 0.1});
        const Vec3 normal = clipping.normal_at(section, section.point[0]);
        for_each_lattice_point(section, normal, [&](const Vec3 &point, const double *coord) {
            draw_arrow(point - 0.001 * clipping.hover_scale() * normal,
                       field_at(section.element, coord), normal);
        });
        return 1;
    }

private:
    static constexpr double most_points = 10000; // of a section; with more it gets none

    // A point is in the section when it is in the tetrahedron. Any three corners tell where.
    void for_each_lattice_point(const CLIP_SECTION &section, const Vec3 &normal, auto visit) const
    {
        const int n = section.n;
        const Vec3 u = lattice_direction(normal), w = cross(normal, u);
        double s[5] = {}, t[5] = {}; // the corners, in meshes of the lattice
        for (int k = 1; k <= n; k++) {
            s[k] = dot(section.point[k], u) / width;
            t[k] = dot(section.point[k], w) / width;
        }
        const auto [s_min, s_max] = std::ranges::minmax(std::span(s + 1, n));
        const auto [t_min, t_max] = std::ranges::minmax(std::span(t + 1, n));
        const double i0 = std::ceil(s_min), columns = std::ceil(s_max) - i0;
        const double j0 = std::ceil(t_min), rows = std::ceil(t_max) - j0;
        const double area = (t[n] - t[1]) * (s[2] - s[1]) - (t[2] - t[1]) * (s[n] - s[1]);
        if (!(columns * rows >= 1 && columns * rows <= most_points && std::isnormal(area))) return;
        for (int i = 0; i < columns; i++)
            for (int j = 0; j < rows; j++) {
                const double ds = i0 + i - s[1], dt = j0 + j - t[1];
                const double beta = (ds * (t[n] - t[1]) - dt * (s[n] - s[1])) / area;
                const double gamma = (dt * (s[2] - s[1]) - ds * (t[2] - t[1])) / area;
                auto mix = [&](const auto *at, int k) {
                    return at[1][k] + beta * (at[2][k] - at[1][k]) + gamma * (at[n][k] - at[1][k]);
                };
                double coord[4];
                for (int k = 0; k < 4; k++) coord[k] = mix(section.coord, k);
                if (std::ranges::min(coord) < -1e-12) continue;
                visit({mix(section.point, 0), mix(section.point, 1), mix(section.point, 2)}, coord);
            }
    }

    void draw_arrow(const Vec3 &foot, const Vec3 &field, const Vec3 &normal) const
    {
        const Vec3 color = length(field) > 1e-10 ? in_out_color(alignment(field, normal)) : Vec3();
        const Vec3 along = scale.length * (field - dot(field, normal) * normal);
        draw_flat_arrow(dev, foot, along, normal, color);
    }

    const CLIP_VECT_SCALE scale;
    const double width;
};

// The rulers of the panel hold over those of the bar's own editor.
void follow_rulers(COLORBAR *bar)
{
    const std::tuple wanted(std::exp(scal_in_out.ln_distance), scal_in_out.range,
                            scal_in_out.position);
    auto settings = std::tie(bar->line_distance, bar->hsv_range, bar->hsv_offset);
    if (settings == wanted) return;
    settings = wanted;
    send(bar, "outdate-texture");
}

} // namespace

int draw_clip_in_out(CLIP_SECTION *section, COLORBAR *)
{
    return Clipping::paint<InOutPainter>(section, false);
}

int draw_clip_in_out_rel(CLIP_SECTION *section, COLORBAR *)
{
    return Clipping::paint<InOutPainter>(section, true);
}

int draw_clip_vect(CLIP_SECTION *section, COLORBAR *)
{
    return Clipping::paint<ArrowPainter>(section);
}

/// Shows the component of a vector field along the normals of the planes of the clipping mode, by
/// colours or isolines.
extern "C" void *fe3d_clip_in_out_disp()
{
    static ControlPanel panel(
        "fe3d-clip-in-out",
        {bar_button(), timed_ruler("ln(isoline distance)", scal_in_out.ln_distance, 0.5),
         timed_ruler("range of colormap", scal_in_out.range, 0.5, "isoline color"),
         timed_ruler("position of colormap", scal_in_out.position, 0, "isoline offset")});
    Frame frame(fe3d_clip_in_out_disp, "clip-in-out-disp : can't manage classes");
    if (!frame || !frame.use_colorbar("fe3d-clip-in-out")) return frame.fail();
    follow_rulers(frame.colorbar);
    frame.show(panel);
    scal_in_out.min = frame.colorbar->min;
    scal_in_out.max = frame.colorbar->max;
    return clip_with_planes(frame, draw_clip_in_out, &scal_in_out);
}
ZL_METHOD(Fe3d, "clip-in-out-disp", fe3d_clip_in_out_disp, METHOD_UPDATES);

/// Shows what of a vector field runs along the planes of the clipping mode, by arrows. "mesh width"
/// is the logarithm of their distance.
extern "C" void *fe3d_clip_vect_disp()
{
    static ControlPanel panel("fe3d-clip-vect", {timed_ruler("vect length", scal_vect.length, 0.1),
                                                 timed_ruler("mesh width", scal_vect.ln_width)});
    Frame frame(fe3d_clip_vect_disp, "clip-vect-disp : can't manage classes");
    if (!frame) return frame.done();
    frame.use_colorbar("fe3d-clip-vect", false);
    frame.show(panel);
    return clip_with_planes(frame, draw_clip_vect, &scal_vect);
}
ZL_METHOD(Fe3d, "clip-vect-disp", fe3d_clip_vect_disp, METHOD_UPDATES);
