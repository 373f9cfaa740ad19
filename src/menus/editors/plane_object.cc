// Plane_Object: the plane of a Plane_Editor in the graphic window, as far as it lies in the box
// round the manager's current object.
#include <algorithm>
#include <cfloat>
#include <span>
#include <vector>

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "manager/standard.hh"
#include "math/linear/vec3.hh"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/menus/plane_editor.h"

using namespace zl;

ZL_CLASS(Plane_Object, TreeObject, PLANE_OBJECT);

namespace
{

constexpr const char *no_device = "cannot get standard graphic device";
constexpr double parallel = 0.0001; // a smaller scalar product means a right angle

bool has_box(const PLANE_OBJECT *object)
{
    const double *box = object->box;
    return box[0] <= box[3] && box[1] <= box[4] && box[2] <= box[5];
}

// action(from, to) with the corners of each edge of the box.
template <class Action> void for_each_edge(Action action)
{
    for (int base : {0, 3, 5, 6})
        for (int bit : {1, 2, 4}) action(base, base ^ bit);
}

// ---- the polygon

// A corner of the box lies on three edges, but counts once.
std::vector<Vec3> crossings(const PLANE_OBJECT *object)
{
    const Vec3 normal = object->parent->normal;
    const double size = length(Vec3(object->corners[7]) - object->corners[0]);
    std::vector<Vec3> points;
    int edges = 0;
    for_each_edge([&](int from, int to) {
        const Vec3 start = object->corners[from], edge = object->corners[to] - start;
        const double rise = dot(normal, edge);
        const double t = (object->parent->distance - dot(normal, start)) / rise;
        if (std::abs(rise) < parallel * std::min(size, 1.0) || !(t >= 0 && t <= 1)) return;
        edges++;
        const Vec3 point = start + t * edge;
        auto is_same = [&](const Vec3 &other) { return length(other - point) <= 1e-9 * size; };
        if (std::ranges::none_of(points, is_same)) points.push_back(point);
    });
    points.resize(edges > 2 ? std::min(points.size(), std::size(object->polygon)) : 0);
    return points;
}

// Each point is followed by the first of the others that has all the rest on one side.
void order_round(std::vector<Vec3> &points, const Vec3 &normal)
{
    for (auto last = points.begin(); points.end() - last > 2; ++last) {
        auto is_adjacent = [&](const Vec3 &candidate) {
            int sides = 0;
            for (const Vec3 &other : points)
                if (&other != &candidate && &other != &*last)
                    sides |= dot(cross(candidate - *last, other - *last), normal) > 0 ? 1 : 2;
            return sides != 3;
        };
        const auto next = std::find_if(last + 1, points.end(), is_adjacent);
        if (next != points.end()) std::rotate(last + 1, next, next + 1);
    }
}

// ---- the grid

struct Extent {
    double from = -DBL_MAX, to = DBL_MAX;
};

// The part of the line through a point in the box that lies in it.
Extent get_line_cut(const double box[6], const Vec3 &point, const Vec3 &direction)
{
    Extent extent;
    for (int axis = 0; axis < 3; axis++) {
        if (std::abs(direction[axis]) < parallel) continue;
        const double a = (box[axis] - point[axis]) / direction[axis];
        const double b = (box[axis + 3] - point[axis]) / direction[axis];
        extent = {std::max(extent.from, std::min(a, b)), std::min(extent.to, std::max(a, b))};
    }
    return extent;
}

// Where the lines would be too many to tell apart, every tenth is drawn, or every hundredth.
void draw_parallels(GRAPHICDEVICE *dev, const PLANE_OBJECT *object, const Vec3 &along,
                    const Vec3 &across)
{
    constexpr double most_lines = 2000;
    const auto [low, high] = get_line_cut(object->box, object->center, across);
    double spacing = object->grid_spacing;
    if (!(spacing > 0 && std::isfinite(high - low))) return;
    while ((high - low) / spacing > most_lines) spacing *= 10;
    for (int side : {-1, 1})
        for (int k = std::min(side, 0); low < k * spacing && k * spacing < high; k += side) {
            const Vec3 point = k * spacing * across + object->center;
            const auto [from, to] = get_line_cut(object->box, point, along);
            if (!(from < to)) break;
            dev->move(point + from * along);
            dev->draw(point + to * along);
        }
}

// ---- the device's clip plane

void switch_clipping(GRAPHICDEVICE *dev, const PLANE_EDITOR *plane)
{
    OGL_CLIPPLANE record = {};
    if (plane) {
        record = {plane->normal[0], plane->normal[1], plane->normal[2], -plane->distance, 1, 0, 0};
        dev->attribute(G_MODE_SET, G_CLIPPLANE, &record);
    }
    dev->attribute(G_MODE_SWITCH_PLANE, G_CLIPPLANE, &record);
}

bool can_clip(GRAPHICDEVICE *dev)
{
    return dev->attribute(G_MODE_ASK, G_CLIPPLANE_ABILITY, nullptr) == 1;
}

void draw_cut(GRAPHICDEVICE *dev, PLANE_OBJECT *object)
{
    const std::span polygon(object->polygon, object->point_count);
    if (object->flags & PLANE_OBJECT_OUTLINE) {
        dev->move(polygon.back());
        for (const VEC3 &point : polygon) dev->draw(point);
    }
    if (object->flags & PLANE_OBJECT_GRID) send(object, "grid-disp");
    if (object->flags & PLANE_OBJECT_CENTER) dev->point(object->center);
    if (object->flags & PLANE_OBJECT_CLIPS && can_clip(dev)) switch_clipping(dev, object->parent);
}

} // namespace

extern "C" void *plane_object_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    PLANE_OBJECT *object = send(self, "^new-instance", name);
    if (!object) return self.done(nullptr);
    object->flags = PLANE_OBJECT_OUTLINE;
    object->grid_spacing = 0.2;
    return self.done(object);
}
ZL_METHOD(Plane_Object, "new-instance", plane_object_new_instance, 0);

// A plane that is gone clips no longer.
extern "C" void *plane_object_free()
{
    ZL_RECEIVER(PLANE_OBJECT);
    int off = 0;
    if (standard_manager) send(self, "set-clipogl", &off);
    watch(self->parent, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Plane_Object, "free", plane_object_free, 0);

/// The editor whose plane and line colour are shown.
extern "C" void *plane_object_set_parent(PLANE_EDITOR *parent)
{
    ZL_RECEIVER(PLANE_OBJECT);
    watch(self->parent, parent);
    return self.done();
}
ZL_METHOD(Plane_Object, "set-parent", plane_object_set_parent, 0);

// The plane never enlarges the box round what is displayed.
extern "C" void *plane_object_get_bnd_box(double *, double *, double *, double *, double *,
                                          double *)
{
    Self<PLANE_OBJECT> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Plane_Object, "get-bnd-box", plane_object_get_bnd_box, 0);

/// Finds the corners of the box, and the polygon in which the parent's plane cuts it.
extern "C" void *plane_object_cut()
{
    ZL_RECEIVER(PLANE_OBJECT);
    self->point_count = 0;
    if (!self->parent) return self.done(nullptr);
    if (!has_box(self)) return self.done();
    for (int i = 0; i < 8; i++)
        for (int axis = 0; axis < 3; axis++)
            self->corners[i][axis] = self->box[i >> axis & 1 ? axis + 3 : axis];
    std::vector<Vec3> points = crossings(self);
    order_round(points, self->parent->normal);
    for (const Vec3 &point : points) point.copy_to(self->polygon[self->point_count++]);
    return self.done();
}
ZL_METHOD(Plane_Object, "cut", plane_object_cut, 0);

/// Finds the centre of the polygon of "cut", if there is one.
extern "C" void *plane_object_calc_center()
{
    ZL_RECEIVER(PLANE_OBJECT);
    Vec3 sum;
    for (const VEC3 &point : std::span(self->polygon, self->point_count)) sum += point;
    if (self->point_count) (sum / self->point_count).copy_to(self->center);
    return self.done();
}
ZL_METHOD(Plane_Object, "calc-center", plane_object_calc_center, 0);

/// Draws what the flags ask for.
extern "C" void *plane_object_display()
{
    ZL_RECEIVER(PLANE_OBJECT);
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail(no_device);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("cannot get standard manager");
    double *low = self->box, *high = self->box + 3;
    std::fill_n(low, 3, DBL_MAX);
    std::fill_n(high, 3, -DBL_MAX);
    if (manager->current && send(manager->current, "find-method", "get-bnd-box"))
        send(manager->current, "get-bnd-box", low, high, low + 1, high + 1, low + 2, high + 2);
    if (!send(self, "cut")) return self.done(nullptr);
    if (!has_box(self)) return self.done();
    send(self, "calc-center");
    // The plane must not cut its own lines.
    if (self->flags & PLANE_OBJECT_CLIPS && can_clip(dev)) switch_clipping(dev, nullptr);
    const SavedAttribute<Vec3> color(dev, G_LINE_COLOR, self->parent->line_color);
    if (self->flags & PLANE_OBJECT_BOX)
        for_each_edge([&](int from, int to) {
            dev->move(self->corners[from]);
            dev->draw(self->corners[to]);
        });
    if (self->point_count) draw_cut(dev, self);
    return self.done();
}
ZL_METHOD(Plane_Object, "display", plane_object_display, 0);

/// Draws two families of parallel lines on the polygon, one of each through its centre.
extern "C" void *plane_object_grid_disp()
{
    ZL_RECEIVER(PLANE_OBJECT);
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail(no_device);
    if (!self->point_count || !self->parent) return self.done();
    const Vec3 n = self->parent->normal;
    const Vec3 u = unit(n[0] == 0 ? Vec3(0, n[2], -n[1]) : Vec3(-n[1], n[0], 0));
    const Vec3 w = unit(cross(n, u));
    draw_parallels(dev, self, u, w);
    draw_parallels(dev, self, w, u);
    return self.done();
}
ZL_METHOD(Plane_Object, "grid-disp", plane_object_grid_disp, 0);

/// Gives the parent this normal, unless it is 0. A plane that misses the box of the last picture is
/// then moved into its centre.
extern "C" void *plane_object_force_visible_plane(VEC3 *normal)
{
    ZL_RECEIVER(PLANE_OBJECT);
    Held held(self); // the parent's listener may hide the plane
    if (self->parent && normal && length(*normal) != 0)
        send(self->parent, "set-plane-normal", normal);
    if (!send(self, "cut") || self->point_count || !has_box(self)) return self.done();
    const Vec3 centre = (Vec3(self->box) + (self->box + 3)) / 2;
    send(self->parent, "set-plane-distance", dot(centre, self->parent->normal));
    return self.done();
}
ZL_METHOD(Plane_Object, "force-visible-plane", plane_object_force_visible_plane, 0);

/// While *on is not 0, and the device has clip planes, nothing is drawn behind the plane.
extern "C" void *plane_object_set_clipogl(const int *on)
{
    ZL_RECEIVER(PLANE_OBJECT);
    const bool wanted = on && *on;
    if (wanted == bool(self->flags & PLANE_OBJECT_CLIPS)) return self.done();
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail(no_device);
    self->flags &= ~PLANE_OBJECT_CLIPS;
    if (!can_clip(dev)) return self.done();
    if (wanted) self->flags |= PLANE_OBJECT_CLIPS;
    // The plane is drawn last: the next picture shall be clipped already.
    switch_clipping(dev, wanted && self->point_count ? self->parent : nullptr);
    return self.done();
}
ZL_METHOD(Plane_Object, "set-clipogl", plane_object_set_clipogl, 0);
