// Surfaces under the mouse: choosing the curves to reflect across and the pieces to reflect, and
// asking what lies at a place.
#include <optional>

#include "devices/common/device_state.hh"
#include "geom2d/surface/surface.hh"
#include "projects/project.hh"
#include "triang/picking/pick_loop.hh"
#include "zolpa/devices/solids.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::surface;
using triang::PickLoop;

namespace
{

constexpr Vec3 green = {0, 1, 0}, red = {1, 0, 0}, cyan = {0, 1, 1}, yellow = {1, 1, 0};

// These tools have a use for the right button, and end with the middle one.
bool next_pick(PickLoop &picks)
{
    picks.key = 0;
    return picks.next() ? picks.key != G_PICK_MIDDLE : picks.key == G_PICK_RIGHT;
}

// Lines and shaded patches have this colour until the end of the block.
class Highlight
{
public:
    Highlight(GRAPHICDEVICE *device, const Vec3 &color)
        : lines(device, G_LINE_COLOR, color), patches(device, G_PATCH_SUPROP)
    {
        SUPROP_DEV tinted = patches.value;
        color.copy_to(tinted.diffuse);
        (0.3 * color).copy_to(tinted.ambient);
        set(device, G_PATCH_SUPROP, tinted);
    }

private:
    SavedAttribute<Vec3> lines;
    SavedAttribute<SUPROP_DEV> patches;
};

// A point of what was drawn last.
struct Hit {
    int link, index;
    Vec3 world;   // under the model matrix
    GEOM2D *grid; // of the state, which stays until the families change
    int component = -1;

    Vec3 point() const { return point_at(grid, index); }
    BND_CURVE *curve() const { return curve_at(grid, component); }
};

std::optional<Hit> find_hit(const SURFACE *surface, const PickLoop &picks, bool on_curve)
{
    Hit hit = {-1, -1, {}, nullptr};
    INSTANCE *found = nullptr;
    double tolerance = 0.1;
    const CHAIN *link = send(surface->object, "find-pick-index", hit.world.v, &hit.link, &hit.index,
                             picks.x, picks.y, &found, &tolerance);
    hit.grid = link ? as_geom2d(link->object) : nullptr;
    if (!hit.grid || hit.index < 0) return std::nullopt;
    const int *component = on_curve ? send(hit.grid, "get-bnd-index", hit.point().v) : nullptr;
    if (component) hit.component = *component;
    return hit;
}

void print_point(const char *title, const Vec3 &p)
{
    printf("%s = [%f, %f, %f]\n", title, p[0], p[1], p[2]);
}

// The stored one, which between two frames is that of the earlier.
void print_original_point(const SURFACE *surface, const Hit &hit)
{
    const GEOM2D *grid = as_geom2d(
        surface->model ? send(surface->model, "get-link-post_obj", hit.link, *surface->time)
                       : nullptr);
    const bool has_it = grid && hit.index < grid->number_of_points;
    print_point("    original point in geom2d", has_it ? point_at(grid, hit.index) : hit.point());
}

void draw_ring(GRAPHICDEVICE *device, const Hit &hit)
{
    g_draw_circle(hit.point(), 0.1, nullptr, 20, device);
}

// Those that `is_marked` picks by their numbers stand out.
void draw_pieces(const SURFACE *surface, GRAPHICDEVICE *device, const Vec3 &color, auto is_marked)
{
    int number = 0;
    for (const CHAIN *link : links_of(surface->object)) {
        std::optional<Highlight> highlight;
        if (is_marked(number++, link)) highlight.emplace(device, color);
        if (link->object) send(link->object, "display");
    }
}

// ---- reflecting

const char *shape_of(const BND_CURVE *curve)
{
    switch (curve->restriction) {
    case BND_STRAIGHT:
        return "straight";
    case BND_PLANE:
        return "planar";
    case BND_S3LINE:
        return "an S3 geodesic";
    case BND_S3PLANE:
        return "an S3 total-geodesic sphere";
    }
    const TRIANG1D *line = triang::points_of(curve);
    return g_triang1d_linear(line)   ? "straight"
           : g_triang1d_planar(line) ? "planar"
           : g_triang1d_circle(line) ? "circular"
                                     : "NOT linear, planar or circular";
}

void print_hit(const SURFACE *surface, const Hit &hit, int slot)
{
    printf("Point:  \n");
    print_point(format("model_matrix*point[%1d]", slot).c_str(), hit.world);
    printf("    point_index in geom2d = %d\nObject:  \n    object (of point) = %d\n", hit.index,
           hit.link);
    print_original_point(surface, hit);
    if (hit.component < 0) return;
    printf("Bnd_Curve Component:\n    bnd_curve component = %d\n    boundary curve is %s\n",
           hit.component, shape_of(hit.curve()));
}

// -1 when the first point of a curve is an end of the other one, 1 when its last is, otherwise 0.
int meeting_end(const BND_CURVE *curve, const BND_CURVE *other)
{
    auto meets = [=](int i) {
        return bnd_cmp_3d(curve, i, other, 0) ||
               bnd_cmp_3d(curve, i, other, other->number_of_points - 1);
    };
    return curve == other ? 0 : meets(0) ? -1 : meets(curve->number_of_points - 1) ? 1 : 0;
}

// Until `reflection` has a mirror. False when the user leaves.
bool choose_mirror(SURFACE *surface)
{
    constexpr int at_corners =
        REFLECT_POINT | REFLECT_NORMAL | REFLECT_H3_POINT | REFLECT_H3_NORMAL | REFLECT_S3_PLANE;
    REFLECTION_CONTROL *control = surface->reflection;
    PickLoop picks(surface, "left   : mark point", "middle : exit", "right  : accept point");
    if (standard_manager) send(standard_manager, "check-refresh");
    picks.redraw();
    std::optional<Hit> marked, accepted;
    for (int slot = 0; next_pick(picks);) {
        if (picks.key == G_PICK_RIGHT && marked) {
            control->pick_object = marked->link;
            control->pick_component = marked->component;
            control->orientation = accepted ? meeting_end(marked->curve(), accepted->curve()) : 0;
            if (!(control->type & at_corners) || control->orientation) return true;
            accepted = std::exchange(marked, std::nullopt);
            slot = 1 - slot;
        }
        const std::optional<Hit> hit =
            picks.key == G_PICK_LEFT ? find_hit(surface, picks, true) : std::nullopt;
        if (hit) print_hit(surface, *hit, slot);
        if (!hit || hit->component < 0) continue;
        marked = hit;
        picks.show([&] {
            // The marks come first: the surface may draw the same curves in its own colour.
            for (const std::optional<Hit> &each : {accepted, marked}) {
                if (!each) continue;
                const Highlight highlight(picks.device, red);
                draw_ring(picks.device, *each);
                send(each->curve(), "display");
            }
            send(surface, "display");
        });
    }
    return false;
}

// Marks the links that are to be reflected, and reflects them. False when the user leaves.
bool reflect_chosen_pieces(SURFACE *surface)
{
    PickLoop picks(surface, "left   : mark/unmark object", "middle : exit", "right  : reflect");
    if (standard_manager) send(standard_manager, "check-refresh");
    mark_links(surface, REFLECT_UNSELECTED);
    for (int count = 0; next_pick(picks);) {
        if (picks.key == G_PICK_RIGHT && count) return send(surface, "reflect"), true;
        if (picks.key != G_PICK_LEFT) continue;
        const std::optional<Hit> hit = find_hit(surface, picks, false);
        if (!hit) return printf("no object found, pick again\n"), true;
        int &mark = links_of(surface->object)[hit->link]->flags;
        mark = mark == REFLECT_SELECTED ? REFLECT_UNSELECTED : REFLECT_SELECTED;
        count += mark == REFLECT_SELECTED ? 1 : -1;
        printf("Object:\n    object (of point) = %d\n", hit->link);
        print_point("model_matrix*point", hit->world);
        picks.show([&] {
            draw_pieces(surface, picks.device, red,
                        [](int, const CHAIN *link) { return link->flags == REFLECT_SELECTED; });
        });
    }
    return false;
}

} // namespace

/// Reflects the surface across the boundary curves that the user picks, until the middle button is
/// pressed. The left one marks a curve, and the right one accepts it. Reflections at a corner need
/// the two curves that meet there.
extern "C" void *surface_reflect_send()
{
    ZL_RECEIVER(SURFACE);
    GRAPHICDEVICE *device = self->reflection ? graphic_device() : nullptr;
    if (!device) return self.done(nullptr);
    if (!self->object) return self.fail("surface_reflect: no inter object");
    if (!self->reflection->type) {
        printf("surface_reflect: no reflection type defined, using standard\n");
        init_reflection(self->reflection);
    }
    self->reflection->pick_component = 0;
    const SavedAttribute<Vec3> color(device, G_LINE_COLOR, green);
    while (choose_mirror(self)) {
        if (self->reflection->object & REFLECT_ALL) {
            mark_links(self, REFLECT_SELECTED);
            send(self, "reflect");
        } else if (!reflect_chosen_pieces(self)) {
            break;
        }
    }
    return self.done();
}
ZL_PROJECT_METHOD("surface", Surface, "reflect-send", surface_reflect_send, changes);

// ---- debugging

namespace
{

void tell_point(const SURFACE *surface, const PickLoop &picks, const Hit &hit)
{
    printf("Point:  \n");
    print_point("    model_matrix*point", hit.world);
    printf("    point_index in geom2d = %d\nObject: %d \n", hit.index, hit.link);
    print_original_point(surface, hit);
    if (hit.component >= 0) printf("Bnd_Curve Component: %d\n", hit.component);
    picks.redraw([&] {
        const Highlight highlight(picks.device, yellow);
        picks.device->move(hit.point());
        picks.device->draw(hit.point());
        draw_ring(picks.device, hit);
    });
}

void tell_piece(const SURFACE *surface, const PickLoop &picks, const Hit &hit)
{
    printf("Object: %d\n", hit.link);
    picks.show([&] {
        draw_pieces(surface, picks.device, yellow,
                    [&](int number, const CHAIN *) { return number == hit.link; });
    });
}

} // namespace

/// Prints what the user picks, until the middle button is pressed: with the left one a point and
/// its boundary curve, with the right one a reflected copy.
extern "C" void *surface_debug()
{
    ZL_RECEIVER(SURFACE);
    if (!self->object) return self.fail("surface_debug: empty surface->inter found");
    PickLoop picks(static_cast<SURFACE *>(self), "left   : pick points", "middle : exit",
                   "right  : pick objects");
    if (!picks.device) return self.done(nullptr);
    const SavedAttribute<Vec3> color(picks.device, G_LINE_COLOR, cyan);
    picks.redraw();
    while (next_pick(picks)) {
        const bool wants_point = picks.key == G_PICK_LEFT;
        if (!wants_point && picks.key != G_PICK_RIGHT) continue;
        printf("****************  DEBUG  ********************\n"
               "Screen Coords: u = %f, v = %f, pickkey = %d\n",
               picks.x, picks.y, picks.key);
        if (const std::optional<Hit> hit = find_hit(self, picks, true))
            (wants_point ? tell_point : tell_piece)(self, picks, *hit);
        else
            printf(wants_point ? "No Point found  \n" : "no object found\n");
        printf("*********************************************\n");
    }
    return self.done();
}
ZL_METHOD(Surface, "debug", surface_debug, METHOD_UPDATES);
