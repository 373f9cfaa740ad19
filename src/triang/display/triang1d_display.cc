// Polygonal lines in the picture: pipes, whose cross-section and ends can have any form, and tubes.
#include "triang/display/pipe.hh"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "devices/common/device_state.hh"
#include "devices/shapes/moving_frame.hh"
#include "triang/storage/storage.hh"
#include "widgets/display_panel.hh"
#include "zolpa/devices/solids.h"
#include "zolpa/triang/triang_queries.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

namespace
{

constexpr double pi = std::numbers::pi;
constexpr int most_sides = 1000; // the user may type any number

// The settings of all pipes.
double log_radius = -4;
int sides = 5;
double excentricity = 1;

// ---- profiles

struct Pair {
    double a, b;
    Pair operator-(const Pair &other) const { return {a - other.a, b - other.b}; }
    bool operator==(const Pair &) const = default;
};

// To the left of the way.
Pair normal_of(const Pair &way)
{
    const double size = std::hypot(way.a, way.b);
    return size > 0 ? Pair{-way.b / size, way.a / size} : way;
}

// A curve of straight stretches with the normals at their ends.
struct Form {
    std::vector<Pair> points;
    std::vector<Pair> in_normals;  // of the stretch that ends at the point
    std::vector<Pair> out_normals; // of the one that begins there

    Form(pipe::Profile profile, double range, int n, bool closed)
    {
        for (int i = 0; i <= n; i++) {
            const double t = i * range / n;
            Pair point = {std::sin(t), std::cos(t)};
            if (profile) profile(t, &point.a, &point.b);
            points.push_back(point);
        }
        auto beyond = [&](int end, int inner) {
            return points[end] - (points[inner] - points[end]);
        };
        const Pair before = closed ? points[n - 1] : beyond(0, 1);
        const Pair after = closed ? points[1] : beyond(n, n - 1);
        for (int i = 0; i <= n; i++) {
            const Pair previous = i > 0 ? points[i - 1] : before,
                       next = i < n ? points[i + 1] : after;
            const bool smooth = n >= 5; // fewer sides look flat
            in_normals.push_back(normal_of((smooth ? next : points[i]) - previous));
            out_normals.push_back(normal_of(next - (smooth ? previous : points[i])));
        }
    }
    int stretches() const { return int(points.size()) - 1; }
};

// The end of a pipe begins at its surface. When the profile begins farther out, a ring closes the
// step.
struct End : Form {
    End(pipe::Profile profile, int n) : Form(profile, 1, n, false)
    {
        constexpr Pair surface = {0, 1}, back = {-1, 0};
        if (points[0] == surface) return;
        in_normals[0] = back;
        points.insert(points.begin(), surface);
        in_normals.insert(in_normals.begin(), back);
        out_normals.insert(out_normals.begin(), back);
    }
};

// ---- rings

// The cross-section in its place.
struct Section {
    std::vector<Vec3> points, in_normals, out_normals;

    // The end's profile widens the cross-section by `place.b`, shifts it by `place.a` along the
    // frame's tangent and turns its normals to `normal`.
    Section(const MovingFrame &frame, const Form &shape, double radius, Pair place = {0, 1},
            Pair normal = {0, 1})
    {
        auto across = [&](const Pair &p) { return p.a * frame.axis + p.b * frame.second_axis; };
        const Vec3 centre = frame.point + radius * place.a * frame.tangent;
        for (const Pair &point : shape.points)
            points.push_back(centre + radius * place.b * across(point));
        auto turn = [&](const Pair &n) {
            return unit(normal.b * across(n) + normal.a * frame.tangent);
        };
        for (const Pair &n : shape.in_normals) in_normals.push_back(turn(n));
        for (const Pair &n : shape.out_normals) out_normals.push_back(turn(n));
    }
};

class Pipe
{
public:
    Pipe(GRAPHICDEVICE *device, const Form &shape, double radius)
        : device(device), shape(shape), radius(radius)
    {
    }

    void draw_body(const std::vector<MovingFrame> &frames) const
    {
        Section bottom(frames[0], shape, radius);
        for (size_t i = 1; i < frames.size(); i++) {
            Section top(frames[i], shape, radius);
            draw(bottom, top, false);
            bottom = std::move(top);
        }
    }
    // The frame's tangent points outwards.
    void draw_end(const MovingFrame &frame, const End &end, bool reverse) const
    {
        for (int i = 0; i < end.stretches(); i++)
            draw({frame, shape, radius, end.points[i], end.out_normals[i]},
                 {frame, shape, radius, end.points[i + 1], end.in_normals[i + 1]}, reverse);
    }

private:
    struct Corner {
        const Vec3 &point, &normal;
    };

    void draw(const Section &bottom, const Section &top, bool reverse) const
    {
        // A cross-section of two points is a band, which would be drawn twice.
        const int number = shape.stretches() == 2 ? 1 : shape.stretches();
        for (int j = 0; j < number; j++) {
            Corner corners[] = {{bottom.points[j], bottom.out_normals[j]},
                                {top.points[j], top.out_normals[j]},
                                {top.points[j + 1], top.in_normals[j + 1]},
                                {bottom.points[j + 1], bottom.in_normals[j + 1]}};
            draw(corners, reverse);
        }
    }
    void draw(const Corner (&corners)[4], bool reverse) const
    {
        if (device->grid_patch == G_GRID) {
            device->move(corners[0].point);
            for (int k = 1; k < 4; k++) device->draw(corners[k].point);
            return;
        }
        device->begin_patch();
        for (int k = 0; k < 4; k++) {
            const Corner &corner = corners[reverse ? 3 - k : k];
            device->patch_normal(corner.normal);
            device->patch_vertex(corner.point);
        }
        device->end_patch();
    }

    GRAPHICDEVICE *device;
    const Form &shape;
    double radius;
};

// The axes of the first frame begin at the x axis.
MovingFrame first_frame(const Vec3 &point, const Vec3 &next)
{
    MovingFrame frame(point, next - point);
    Vec3 axis = cross(frame.tangent, {1, 0, 0});
    if (length(axis) <= 1e-5) axis = cross(frame.tangent, {1, 0, 1});
    frame.second_axis = unit(axis);
    frame.axis = cross(frame.second_axis, frame.tangent);
    return frame;
}

std::vector<Vec3> points_along(const TRIANG1D *line)
{
    std::vector<Vec3> points(line->number_of_points);
    for (int i = 0; i < line->number_of_points; i++) g_triang1d_get_vec(line, i, points[i]);
    return points;
}

} // namespace

void pipe::ellipse(double t, double *a, double *b)
{
    *a = std::cos(t + pi / 4);
    *b = -excentricity * std::sin(t + pi / 4);
}

void pipe::ball(double t, double *a, double *b)
{
    *a = std::sin(t * pi / 2);
    *b = std::cos(t * pi / 2);
}

void pipe::arrow(double t, double *a, double *b)
{
    *a = 4 * t;
    *b = 2 - 2 * t;
}

/// Draws a pipe around the polygon. The functions give the points (a, b) of its last end, of its
/// cross-section and of its first end, in units of the radius and each in n stretches; NULL is a
/// part of a circle. For the cross-section t runs to 2 pi. For an end it runs to 1, from the pipe
/// to the tip, with a the way outwards and b the distance from the middle.
extern "C" void *triang1d_pipe(pipe::Profile top, pipe::Profile shape, pipe::Profile tail,
                               double radius, int n)
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail("pipe : can't manage classes");
    if (n < 2) return self.fail("pipe : diskret. < 2");
    n = std::min(n, most_sides);
    if (self->number_of_points < 2 || !triang::has_places(self)) return self.done(nullptr);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    std::vector<Vec3> points = points_along(self);
    drop_repeated_points(points, std::exp(pipe::log_epsilon));
    if (points.size() < 2) return self.done();
    std::optional<WithoutDepthCue> without_depth_cue;
    if (device->grid_patch != G_GRID) without_depth_cue.emplace(device);
    const Vec3 beyond = 2 * points.back() - points.end()[-2];
    const auto frames = carry_along(points, first_frame(points[0], points[1]), beyond);
    const Form section(shape, 2 * pi, n, true);
    const Pipe pipe(device, section, radius);
    pipe.draw_end(frames.front().turned_back(), End(tail, n), true);
    pipe.draw_body(frames);
    pipe.draw_end(frames.back(), End(top, n), false);
    return self.done();
}
ZL_METHOD(Triang1d, "pipe", triang1d_pipe, METHOD_UPDATES);

/// Displays the polygon as a pipe with round ends, with rulers for its form. In wire frames it is a
/// line.
extern "C" void *triang1d_display()
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail("pipe : can't manage classes");
    if (self->number_of_points < 2) return self.done();
    if (!triang::has_places(self)) return self.done(nullptr);
    const GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    if (device->grid_patch == G_GRID) {
        const std::vector<Vec3> points = points_along(self);
        device->move(points[0]);
        for (size_t i = 1; i < points.size(); i++) device->draw(points[i]);
        return self.done();
    }
    show_panel(triang1d_display, [] {
        auto ruler = [](void *variable, const char *label, int format) -> ITEM * {
            return send(Ruler, "new-instance", variable, label, format);
        };
        return Panel{ruler(&log_radius, "pipe radius", dfDouble),
                     ruler(&sides, "pipe discr.", dfInt),
                     ruler(&excentricity, "pipe excentr.", dfDouble),
                     ruler(&pipe::log_epsilon, "pipe epsilon", dfDouble)};
    });
    send(self, "pipe", pipe::ball, pipe::ellipse, pipe::ball, std::exp(log_radius),
         std::max(sides, 2));
    return self.done();
}
ZL_METHOD(Triang1d, "display", triang1d_display, METHOD_UPDATES);

// ---- tubes

/// Displays the polygon as a plain tube, with rulers for its radius, in hundredths, and the number
/// of its sides.
extern "C" void *triang1d_tube_disp()
{
    ZL_RECEIVER(TRIANG1D);
    if (self->number_of_points && !triang::has_places(self)) return self.done(nullptr);
    static double radius = 1; // in hundredths
    static int tube_sides = 5;
    show_panel(triang1d_tube_disp, [] {
        return Panel{new_item(Ruler, I_Name, "tube radius", I_Var, &radius, dfDouble, I_MinMax, 0.0,
                              1000.0, I_Scale, 10.0, I_Offset, 0.0, I_End),
                     new_item(Ruler, I_Name, "tube discr", I_Var, &tube_sides, dfInt, I_MinMax, 1.0,
                              15.0, I_Scale, 14.0, I_Offset, 1.0, I_End)};
    });
    g_draw_tube(self, self->number_of_points, g_vec3_assign_triang_node, std::max(tube_sides, 1),
                std::max(radius, 0.0) / 100);
    return self.done();
}
ZL_METHOD(Triang1d, "tube-disp", triang1d_tube_disp, changes);
