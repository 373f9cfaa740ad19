// The axes of a coordinate system: their geometry, and how they are drawn, as tubes or as a wire
// frame.
#include <cstring>
#include <utility>

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "triang/picking/point_choice.hh"
#include "zolpa/scene/coordsys.h"

using namespace zl;

// ---- the geometry of one axis

namespace
{

constexpr double round_factor = M_SQRT1_2;
constexpr int arrays_per_axis = 7;

Vec3 outwards(const CS_AXIS *axis, int end)
{
    return Vec3(axis->direction) * (end ? 1.0 : -1.0);
}

void generate_normals(CS_AXIS *axis)
{
    const Vec3 along = axis->direction;
    const Vec3 u = along[0] || along[1] ? unit({along[1], -along[0], 0}) : Vec3(1, 0, 0);
    const Vec3 w = cross(u, along);
    for (int j = 0; j < axis->n; j++) {
        const double angle = 2 * M_PI * j / axis->n;
        const Vec3 radial = w * cos(angle) + u * sin(angle);
        radial.copy_to(axis->circle[j]);
        for (int end : {0, 1}) unit(radial + outwards(axis, end)).copy_to(axis->normals[end][j]);
    }
}

void generate_end(CS_AXIS *axis, int end)
{
    const int type = axis->type[end];
    const Vec3 out = outwards(axis, end) * axis->radius;
    Vec3 base = Vec3(axis->direction) * (end ? axis->length : 0.0);
    if (type == CS_ARROW) base += out * (axis->arrow_size * axis->arrow_distance);
    g_generate_axis_circle(axis, axis->ring[end], base, CS_FLAT);
    g_generate_axis_circle(axis, axis->cap[end],
                           type == CS_ROUNDED ? base + out * round_factor : base, type);
    const double height = type == CS_ARROW ? axis->arrow_size : type == CS_ROUNDED;
    (base + out * height).copy_to(axis->tip[end]);
}

bool allocate(CS_AXIS *axis, int n)
{
    empty_coordaxis(axis);
    auto *next = static_cast<VEC3 *>(g_mem_alloc(arrays_per_axis * sizeof(VEC3) * n));
    if (!next) return false;
    axis->n = n;
    for (VEC3 **array : {&axis->circle, &axis->normals[0], &axis->normals[1], &axis->ring[0],
                         &axis->ring[1], &axis->cap[0], &axis->cap[1]})
        *array = std::exchange(next, next + n);
    return true;
}

} // namespace

CS_AXIS *g_create_coordaxis()
try {
    auto *axis = new CS_AXIS();
    axis->arrow_size = 2;
    axis->arrow_distance = 1;
    axis->mark_factor = 1.5;
    return axis;
} catch (...) {
    return without_memory(__func__);
}

void empty_coordaxis(CS_AXIS *axis)
{
    if (axis->circle) g_mem_free(axis->circle, arrays_per_axis * sizeof(VEC3) * axis->n);
    axis->n = 0;
    axis->circle = nullptr;
    for (int end : {0, 1}) axis->normals[end] = axis->ring[end] = axis->cap[end] = nullptr;
}

void delete_coordaxis(CS_AXIS *axis)
{
    if (axis) empty_coordaxis(axis);
    delete axis;
}

void g_generate_axis_circle(const CS_AXIS *axis, VEC3 *out, const VEC3 centre, int type)
{
    const double factor = type == CS_ROUNDED ? round_factor
                          : type == CS_ARROW ? axis->arrow_size
                          : type == CS_MARK  ? axis->mark_factor
                                             : 1;
    const Vec3 middle = centre ? Vec3(centre) : Vec3();
    for (int j = 0; j < axis->n; j++)
        (middle + Vec3(axis->circle[j]) * (axis->radius * factor)).copy_to(out[j]);
}

int g_change_coordaxis(CS_AXIS *axis, int n, const VEC3 direction, double length, double radius,
                       int start_type, int end_type, double arrow_size, double arrow_distance,
                       double mark_factor)
{
    const Vec3 along = unit(direction);
    if (n < 3 || along == Vec3()) return 0;
    const bool is_turned = n != axis->n || along != Vec3(axis->direction);
    if (n != axis->n && !allocate(axis, n)) return 0;
    along.copy_to(axis->direction);
    if (is_turned) generate_normals(axis);

    auto shape = std::tie(axis->length, axis->radius, axis->type[0], axis->type[1],
                          axis->arrow_size, axis->arrow_distance);
    const auto wanted =
        std::tuple(length, radius, start_type, end_type, arrow_size, arrow_distance);
    axis->mark_factor = mark_factor;
    if (!is_turned && shape == wanted) return 1;
    shape = wanted;
    for (int end : {0, 1}) generate_end(axis, end);
    return 1;
}

// ---- one axis in one place

namespace
{

// Points around the axis, and the normals there.
struct Ring {
    const VEC3 *points; // NULL: all lie in the centre
    Vec3 centre;
    const VEC3 *normals; // NULL: all are `normal`
    Vec3 normal = {};
    double scale = 1;
};

class AxisPainter
{
public:
    GRAPHICDEVICE *dev;
    const CS_AXIS &axis;
    Vec3 origin;
    int marks;
    double crossings[2]; // fractions of the length where other axes meet this one

    void show_axis() const
    {
        if (marks == 0)
            draw_tube({axis.ring[0], {}, axis.circle}, {axis.ring[1], {}, axis.circle});
        else
            show_marks(std::max(marks, 2));
        for (int end : {0, 1}) show_end(end);
    }

    void draw_axis() const
    {
        dev->move(origin + axis.tip[0]);
        dev->draw(origin + axis.tip[1]);
        if (axis.type[1] == CS_ARROW) {
            const Ring cap = {axis.cap[1], {}, nullptr};
            draw_ring(cap);
            for (int j = 0; j < axis.n; j++) {
                dev->move(origin + axis.tip[1]);
                dev->draw(point(cap, j));
            }
        }
        for (int k = 0; marks >= 2 && k < marks; k++)
            if (const double at = k / (marks - 1.0); !crossing_near(at))
                draw_ring(ring_at(at * axis.length, axis.mark_factor));
    }

    void show_axis_labels(const COORDSYS &system, int i) const
    {
        if (axis.type[1] == CS_ARROW) text(along(axis.radius) + axis.tip[1], system.labels[i]);
        if (marks < 2) return;
        const char *pattern = prints_one(system.formats[i], 'f') ? system.formats[i] : "%f";
        const double range = system.max[i] - system.min[i];
        if (!strcmp(pattern, "%f") && std::abs(range) < 1e-3) pattern = "%g"; // small units
        const long step = std::max(system.skip[i], 0) + 1L;
        const Vec3 chosen = system.text_offset[i], offset = chosen == Vec3() ? in_front() : chosen;
        DecimalPoint decimal_point;
        for (long k = system.first[i] - 1L; k >= 0 && k < marks; k += step) {
            const double at = k / (marks - 1.0), *crossing = crossing_near(at);
            const double q = crossing ? *crossing : at;
            double value = system.max[i] * q + system.min[i] * (1 - q);
            if (std::abs(value) < 1e-14 * axis.length) value = 0; // and not "-0.000000"
            if (!crossing || value != 0)
                text(along(at * axis.length) + offset, format(pattern, value).c_str());
        }
    }

private:
    Vec3 along(double distance) const { return Vec3(axis.direction) * distance; }
    // From the middle of the tube towards the user, past its marks: inside, it would hide the text.
    Vec3 in_front() const
    {
        if (dev->grid_patch == G_GRID) return {};
        const Vec3 direction = unit(WindowPlaces(dev).towards_user());
        return 1.5 * axis.radius * std::max(axis.mark_factor, 1.0) * direction;
    }
    double half_mark() const { return std::abs(axis.mark_factor - 1) * axis.radius; }

    const double *crossing_near(double fraction) const
    {
        const double reach = dev->grid_patch == G_GRID ? 0.01 : half_mark() / axis.length;
        for (const double &crossing : crossings)
            if (std::abs(fraction - crossing) <= reach) return &crossing;
        return nullptr;
    }

    Ring ring_at(double distance, double factor = 1, const VEC3 *normals = nullptr) const
    {
        return {axis.circle,
                along(distance),
                normals ? normals : axis.circle,
                {},
                factor * axis.radius};
    }

    Vec3 point(const Ring &ring, int j) const
    {
        return origin + ring.centre + (ring.points ? Vec3(ring.points[j]) * ring.scale : Vec3());
    }

    void text(const Vec3 &at, const char *text) const { dev->text(origin + at, text); }

    void draw_ring(const Ring &ring) const
    {
        dev->move(point(ring, axis.n - 1));
        for (int j = 0; j < axis.n; j++) dev->draw(point(ring, j));
    }

    // The surface faces outwards when `to` follows `from` on the way from the start to the end.
    void draw_tube(const Ring &from, const Ring &to) const
    {
        auto vertex = [&](const Ring &ring, int j) {
            dev->patch_normal(ring.normals ? Vec3(ring.normals[j]) : ring.normal);
            dev->patch_vertex(point(ring, j));
        };
        for (int a = 0; a < axis.n; a++) {
            const int b = (a + 1) % axis.n;
            dev->begin_patch();
            vertex(from, b);
            vertex(to, b);
            if (to.points) vertex(to, a);
            if (from.points) vertex(from, a);
            dev->end_patch();
        }
    }

    void show_marks(int count) const
    {
        const double h = half_mark(), spacing = axis.length / (count - 1),
                     factor = axis.mark_factor;
        const VEC3 *rising = axis.normals[factor <= 1], *falling = axis.normals[factor > 1];
        for (int k = 0; k < count; k++) {
            const double at = k * spacing;
            if (h > 0 && crossing_near(k / (count - 1.0))) {
                draw_tube(ring_at(at - h), ring_at(at + h));
            } else if (h > 0) {
                draw_tube(ring_at(at - h, 1, rising), ring_at(at, factor, rising));
                draw_tube(ring_at(at, factor, falling), ring_at(at + h, 1, falling));
            }
            if (k + 1 < count) draw_tube(ring_at(at + h), ring_at(at + spacing - h));
        }
    }

    void show_end(int end) const
    {
        const int type = axis.type[end];
        const Vec3 out = outwards(&axis, end);
        const Vec3 shift = marks > 0 && type != CS_ARROW ? out * half_mark() : Vec3();
        auto outward_tube = [&](const Ring &inner, const Ring &outer) {
            end ? draw_tube(inner, outer) : draw_tube(outer, inner);
        };
        const Ring tip = {nullptr, shift + axis.tip[end], nullptr, out};
        if (type == CS_FLAT) return outward_tube({axis.ring[end], shift, nullptr, out}, tip);
        const Ring ring = {axis.ring[end], shift, axis.circle};
        const Ring cap = {axis.cap[end], shift, axis.normals[end]};
        if (type == CS_ROUNDED) {
            outward_tube(ring, cap);
        } else {
            if (marks > 0 && half_mark() < axis.radius * axis.arrow_size * axis.arrow_distance)
                outward_tube(ring_at(axis.length + half_mark()), ring);
            outward_tube({ring.points, {}, nullptr, -out}, {cap.points, {}, nullptr, -out});
        }
        outward_tube(cap, tip);
    }
};

// ---- the whole system

// How much the picture stretches each coordinate, against the mean of the three.
Vec3 stretch_of_view(GRAPHICDEVICE *dev)
{
    MATRIX44 m;
    g_matrix44_set_identity(m);
    dev->transform(G_MODE_GET, G_MATRIX_COMBINED, m);
    Vec3 stretch;
    for (int j = 0; j < 3; j++) stretch[j] = length({m[0][j], m[1][j], m[2][j]});
    const double product = stretch[0] * stretch[1] * stretch[2];
    return std::isnormal(product) ? stretch * (3 / (stretch[0] + stretch[1] + stretch[2]))
                                  : Vec3(1, 1, 1);
}

// The variable position of a coordinate, as a fraction of the box.
double crossing_of(const COORDSYS &system, int j)
{
    const double position = system.variable_position[j], size = system.max[j] - system.min[j];
    return system.absolute[j] ? (position - system.min[j]) / size : position;
}

double coordinate_of(const COORDSYS &system, int j, int place, int places_at_max)
{
    if (place != CS_VARIABLE) return place & places_at_max ? system.max[j] : system.min[j];
    const double p = system.variable_position[j];
    return system.absolute[j] ? p : (1 - p) * system.min[j] + p * system.max[j];
}

// The model matrix shrinks the other two coordinates by their stretch, so that the tube stays
// round.
void draw_main_axis(GRAPHICDEVICE *dev, const COORDSYS &system, int i, int place,
                    const Vec3 &stretch)
{
    constexpr int most = 1000; // points around the tube, and marks
    const Vec3 size = Vec3(system.max) - system.min;
    const double radius = system.radius * std::max({size[0], size[1], size[2]}) / 100;
    const int plain_end = system.end_rounded ? CS_ROUNDED : CS_FLAT;
    Vec3 direction, origin;
    direction[i] = 1;
    if (!(size[i] > 0) || !std::isfinite(radius) ||
        !g_change_coordaxis(system.axes[i], std::clamp(system.discretisation, 3, most), direction,
                            size[i], radius, plain_end,
                            system.arrows[i] & place ? CS_ARROW : plain_end, system.arrow_size,
                            system.arrow_distance, system.mark_factor))
        return;

    const int j1 = (i + 1) % 3, j2 = (i + 2) % 3;
    origin[i] = system.min[i];
    origin[j1] = coordinate_of(system, j1, place, CS_MAX_MIN | CS_MAX_MAX) * stretch[j1];
    origin[j2] = coordinate_of(system, j2, place, CS_MIN_MAX | CS_MAX_MAX) * stretch[j2];
    const int marks = system.mark_places[i] & place ? std::clamp(system.marks[i], 0, most) : 0;
    AxisPainter painter = {dev, *system.axes[i], origin, marks, {0, 1}};
    if (place == CS_VARIABLE) std::ranges::fill(painter.crossings, crossing_of(system, i));
    dev->grid_patch == G_GRID ? painter.draw_axis() : painter.show_axis();
    if (system.label_places[i] & place) painter.show_axis_labels(system, i);
}

} // namespace

/// Draws every axis in each of its places.
extern "C" void *coordsys_display()
{
    Self<COORDSYS> self(on_instance);
    GRAPHICDEVICE *dev = self ? graphic_device() : nullptr;
    if (!dev) return self.fail("");
    const Vec3 stretch = stretch_of_view(dev);
    MATRIX44 model, shrink;
    dev->transform(G_MODE_GET, G_MATRIX_MODEL, model);
    for (int i = 0; i < 3; i++) {
        g_matrix44_set_identity(shrink);
        for (int j = 0; j < 3; j++) shrink[j][j] = j == i ? 1 : 1 / stretch[j];
        dev->transform(G_TRANSFORM_RIGHT, G_MATRIX_MODEL, shrink);
        for (int place : {CS_MIN_MIN, CS_MIN_MAX, CS_MAX_MIN, CS_MAX_MAX, CS_VARIABLE})
            if (self->positions[i] & place) draw_main_axis(dev, *self, i, place, stretch);
        dev->transform(G_MODE_SET, G_MATRIX_MODEL, model);
    }
    return self.done();
}
ZL_METHOD(CoordSys, "display", coordsys_display, METHOD_UPDATES);
