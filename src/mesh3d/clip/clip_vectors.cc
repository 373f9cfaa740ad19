// A vector field by arrows on a lattice in the clip plane: projected into the plane, or in space.
#include "devices/shapes/tube_arrow.hh"
#include "mesh3d/clip/clip_frame.hh"
#include "mesh3d/clip/lit_lines.hh"
#include "mesh3d/sections.hh"
#include "meshdisp/frame/arrows.hh"
#include "zolpa/devices/solids.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;

namespace
{

constexpr int most_path_steps = 100;

struct {
    double mesh_width = 0; // the logarithm of the lattice's spacing
    double vect_length = 0.1;
    double max_vect_length = 0.8; // in spacings; negative: no limit
    int shows_plane = 0;
    double radius_scale = 0.05; // a fraction of the longest arrow
    double plane_opacity = 0.5;
    VEC3 plane_color = {0.4, 0.6, 0};
    int second_order = 0;
    int path_steps = 10;
} scal_vect;

std::vector<Control> controls(bool in_space)
{
    auto &s = scal_vect;
    Control length = timed_ruler("vect length", s.vect_length, 0.1);
    Control limit = timed_ruler("max vect length", s.max_vect_length, 0.1, "vect length");
    Control width = timed_ruler("mesh width", s.mesh_width);
    if (!in_space) return {length, limit, width};
    const Condition with_plane = [&](const Frame &frame) {
        return s.shows_plane && !frame.is_wire();
    };
    return {
        checkbox("second order on/off", s.second_order),
        std::move(length).labelled(s.second_order, "vect length", "max-time"),
        limit,
        width,
        timed_ruler("arrow radius scale", s.radius_scale, 1)
            .ranged({.min = 0, .max = 0.2, .scale = 0.1, .step = 0.005})
            .when([](const Frame &frame) { return frame.dev->grid_patch == G_PATCH; }),
        ruler("path steps", s.path_steps, {5, most_path_steps}).when(is_set(s.second_order)),
        checkbox("clipping plane on/off", s.shows_plane).when(with_patches),
        timed_ruler("plane opacity", s.plane_opacity, 1, "opacity")
            .ranged({.min = 0, .max = 1, .step = 0.1})
            .when(with_plane),
        custom([&] { return send(Color_Sel, "new-instance", "color", &s.plane_color[0]); }, 1, 3)
            .then([](ITEM *selector) { relabel(selector, "plane-color"); })
            .when(with_plane)};
}

struct Sample {
    HELEMENT3D *element;
    Vec3 point, vector;
};

// The points of the plane whose coordinates along two fixed axes are multiples of the spacing, so
// that the arrows do not depend on the mesh.
class Lattice
{
public:
    Lattice(const void *mesh, const GENMESH_FDATA *function)
        : field(function), spacing(visible_width(mesh, std::exp(scal_vect.mesh_width)))
    {
        int k = 0;
        for (int i = 1; i < 3; i++)
            if (std::abs(normal[i]) < std::abs(normal[k])) k = i;
        across[(k + 1) % 3] = -normal[(k + 2) % 3];
        across[(k + 2) % 3] = normal[(k + 1) % 3];
        across = unit(across);
        along = cross(normal, across);
    }

    // action(Sample) for the points in a polygon at which the field has a value.
    template <class Action> void for_each_sample(const CLIPM_SECTION &section, Action &&action)
    {
        VEC3 flat[most_edges];
        for (int i = 0; i < section.count; i++)
            Vec3(dot(section.points[i], across), dot(section.points[i], along), 0).copy_to(flat[i]);
        for_each_grid_point(first(flat, section.count), true, spacing, [&](const GridPoint &at) {
            Vec3 point;
            LocalCoord coord = {};
            for (int k = 0; k < 3; k++) {
                point += Vec3(section.points[at.corner[k]]) * at.weight[k];
                for (int i = 0; i < section.element->descr->dimension_of_coord; i++)
                    coord[i] += coord_of(section, at.corner[k])[i] * at.weight[k];
            }
            const Vec3 vector = field.at(section.element, coord);
            if (std::isfinite(dot(vector, vector))) action(Sample{section.element, point, vector});
        });
    }

    // Arrows stand a little above the section, on the side that is removed.
    Vec3 lift() const { return -std::min(0.001, spacing / 100) * normal; }
    Vec3 foot(const Sample &sample) const { return sample.point + lift(); }

    Vec3 arrow(const Vec3 &vector) const
    {
        const Vec3 scaled = vector * scal_vect.vect_length;
        return length(scaled) > longest ? unit(scaled) * longest : scaled;
    }

    Evaluator field;
    const Vec3 normal = -unit(g_mplane_parm); // towards the side that is kept
    const double spacing;
    const double longest =
        scal_vect.max_vect_length < 0 ? HUGE_VAL : spacing * scal_vect.max_vect_length;

private:
    Vec3 across, along;
};

// ---- in the plane

// The colour tells what the projection hides: red points into the kept side, cyan out of it.
void draw_projected(GRAPHICDEVICE *dev, Lattice &lattice, const CLIPM_SECTION &section)
{
    if (dev->grid_patch == G_PATCH) draw_in_color(dev, corners_of(section), {0.25, 0.25, 0.25});
    lattice.for_each_sample(section, [&](const Sample &sample) {
        const Vec3 &normal = lattice.normal;
        const double red = dot(unit(sample.vector), normal) / 2 + 0.5;
        const Vec3 projected = sample.vector - dot(sample.vector, normal) * normal;
        draw_flat_arrow(dev, lattice.foot(sample), lattice.arrow(projected), normal,
                        Vec3(red, 1 - red, 1 - red));
    });
}

// ---- in space

class SpaceArrows
{
public:
    SpaceArrows(GRAPHICDEVICE *dev, Lattice &lattice)
        : dev(dev), lattice(lattice), steps(std::clamp(scal_vect.path_steps, 2, most_path_steps)),
          radius(scal_vect.radius_scale *
                 (std::isinf(lattice.longest) ? lattice.spacing : lattice.longest))
    {
        if (scal_vect.path_steps > most_path_steps)
            printf("clip-3d-vect-disp:arrow-discretization too high, using 100.\n");
        if (dev->grid_patch == G_TEXTURE) texture.init_texture(dev);
    }

    void draw(const Sample &sample)
    {
        if (sample.vector == Vec3()) return;
        path[0] = lattice.foot(sample);
        path[1] = path[0] + lattice.arrow(sample.vector);
        const int count = scal_vect.second_order ? follow_field(sample) : 2;
        if (count < 2 || path[count - 1] == path[0]) return;
        if (dev->grid_patch != G_PATCH)
            draw_line(count);
        else if (scal_vect.second_order)
            render_arrow(std::span(path, count), 10, radius, dev, 1e-10);
        else
            g_draw_arrow(path[0], path[1], radius, 8, 1, 0, nullptr, dev);
    }

private:
    // The path of a particle to second order, for the time "max-time" but no longer than the
    // longest arrow. Answers the number of its points; 0 when the field cannot be differentiated.
    int follow_field(const Sample &sample)
    {
        const double delta = std::min(0.01, lattice.spacing / 10);
        HELEMENT3D *element = sample.element;
        if (!element->descr->world_to_coord) return 0;
        Vec3 half_acceleration;
        for (int axis = 0; axis < 3; axis++) {
            Vec3 beside = sample.point;
            beside[axis] -= delta;
            LocalCoord coord;
            // It may lie outside: there the field goes on as it is in the element.
            if (element->descr->world_to_coord(element, beside, coord) == ELEMENT_DEGENERATE)
                return 0;
            const Vec3 slope = (sample.vector - lattice.field.at(element, coord)) / delta;
            half_acceleration += slope * (sample.vector[axis] / 2);
        }
        if (!std::isfinite(length(half_acceleration))) {
            printf("Punkt zu nahe an Elementkante!\n");
            return 0;
        }

        path[0] += lattice.lift();
        const double time = scal_vect.vect_length / (steps - 1);
        double left = lattice.longest;
        for (int k = 1; k < steps; k++) {
            const Vec3 step = (sample.vector + half_acceleration * (time * (2 * k - 1))) * time;
            const bool is_last = length(step) > left;
            path[k] = path[k - 1] + (is_last ? unit(step) * left : step);
            if (is_last) return k + 1;
            left -= length(step);
        }
        return steps;
    }

    void draw_line(int count) const
    {
        const bool is_lit = dev->grid_patch == G_TEXTURE;
        if (is_lit) texture.begin(dev);
        for (int k = 0; k < count; k++) {
            const int end = std::max(k, 1);
            if (is_lit) dev->texture_coord(unit(path[end] - path[end - 1]));
            (k ? dev->draw : dev->move)(path[k]);
        }
        if (is_lit) dev->end_texture();
    }

    static inline LineTexture texture;
    GRAPHICDEVICE *const dev;
    Lattice &lattice;
    const int steps;
    const double radius;
    Vec3 path[most_path_steps];
};

// It is drawn last, or it would hide the arrows behind it.
class TranslucentPlane
{
public:
    void add(Corners polygon)
    {
        points.insert(points.end(), polygon.begin(), polygon.end());
        counts.push_back(polygon.size());
    }

    void draw_clipm_transparent(Frame &frame) const
    {
        const double *rgb = scal_vect.plane_color;
        const VEC4 rgba = {rgb[0], rgb[1], rgb[2], scal_vect.plane_opacity};
        frame.unlit();
        frame.change(G_PATCH_SUPROP, SUPROP_DEV{.emission = {},
                                                .ambient = {rgb[0], rgb[1], rgb[2]},
                                                .diffuse = {},
                                                .specular = {},
                                                .shininess = 0,
                                                .opacity = rgba[3]});
        GRAPHICDEVICE *dev = frame.dev;
        auto point = points.begin();
        for (size_t count : counts) {
            dev->begin_patch();
            dev->patch_color4(rgba);
            dev->patch_normal(g_mplane_parm);
            while (count--) dev->patch_vertex(*point++);
            dev->end_patch();
        }
    }

private:
    std::vector<Vec3> points;
    std::vector<size_t> counts;
};

bool is_vector_field(const GENMESH_FDATA *function)
{
    return function && function->dimension_of_value == 3;
}

} // namespace

/// Projects a field of three components into the clip plane, and draws it by flat arrows on a
/// lattice whose spacing is e to the power "mesh width": one arrow for each unit until the user
/// drags that ruler. The field is the function of the slot "vector" or "default"; until one is
/// selected, the one that was added last.
extern "C" void *genmesh3d_clip_vect_disp()
{
    static ControlPanel panel("m-clip-vect-parm", controls(false));
    ClipFrame frame(genmesh3d_clip_vect_disp, "clip-vect-disp : can't manage classes");
    if (!frame) return frame.done();
    frame.use_function("vector");
    frame.show(panel);
    std::optional<Lattice> lattice;
    if (is_vector_field(frame.function)) lattice.emplace(frame.object, frame.function);
    frame.clip_unlit([&](CLIPM_SECTION &section) {
        if (lattice) draw_projected(frame.dev, *lattice, section);
    });
    return frame.done();
}
ZL_METHOD(GenMesh3d, "clip-vect-disp", genmesh3d_clip_vect_disp, METHOD_UPDATES);

/// As "clip-vect-disp", but with the vectors as they are in space: lines in wire-frame mode, solid
/// arrows in patch mode, lit lines in texture mode. They may bend with the field, and the plane may
/// be shown translucent.
extern "C" void *genmesh3d_clip_3d_vect_disp()
{
    static ControlPanel panel("m-clip-3d-vect-parm", controls(true));
    ClipFrame frame(genmesh3d_clip_3d_vect_disp, "clip-3d-vect-disp : can't manage classes");
    if (!frame) return frame.done();
    frame.use_function("vector");
    frame.show(panel);
    std::optional<Lattice> lattice;
    std::optional<SpaceArrows> arrows;
    if (is_vector_field(frame.function))
        arrows.emplace(frame.dev, lattice.emplace(frame.object, frame.function));
    const bool shows_plane = scal_vect.shows_plane && !frame.is_wire();
    TranslucentPlane section_plane;
    frame.clip([&](CLIPM_SECTION &section) {
        if (shows_plane) section_plane.add(corners_of(section));
        if (arrows) lattice->for_each_sample(section, [&](const Sample &at) { arrows->draw(at); });
    });
    if (shows_plane) section_plane.draw_clipm_transparent(frame);
    return frame.done();
}
ZL_METHOD(GenMesh3d, "clip-3d-vect-disp", genmesh3d_clip_3d_vect_disp, METHOD_UPDATES);
