// The surface that a drifting polygon sweeps between two times: a band of triangles from each of
// its states to the next, in stripes of two materials that show how the time passes.
#include <vector>

#include "devices/common/device_state.hh"
#include "flow/moving/moving.hh"
#include "scene/time/time_step.hh"
#include "scene/tracks/polyline.hh"
#include "triang/storage/triang_point.hh"
#include "zolpa/scene/tracks.h"

using namespace zl;
using namespace zl::time;

SUPROP *g_tsuprop1 = nullptr;
SUPROP *g_tsuprop2 = nullptr;

namespace
{

struct Corner {
    Vec3 point;
    Vec3 normal; // the sum of those of the triangles around it
};
using Line = std::vector<Corner>;

// ---- the polygon at a time

const TRIANG1D *polygon_in(const INSTANCE *object)
{
    if (g_has_superclass(object, Triang1d)) return reinterpret_cast<const TRIANG1D *>(object);
    error("tracing-disp : objects aren't of class Triang1d");
    return nullptr;
}

// These two answer no points after a report.
Line line_at(const TIMESTEP *step)
{
    const TRIANG1D *polygon = polygon_in(step->post_object);
    Line line(polygon ? polygon->number_of_points : 0);
    for (size_t i = 0; i < line.size(); i++) line[i].point = point_at(polygon, int(i));
    return line;
}

// The time keeps a little away from both steps, so that no band is empty.
Line line_between(const TIMESTEP *step, const TIMESTEP *next, double time)
{
    Line line = line_at(step);
    const TRIANG1D *end = line.empty() ? nullptr : polygon_in(next->pre_object);
    if (!end) return {};
    if (end->number_of_points != int(line.size())) {
        error("tracing-disp : different number of points in post- and pre-object");
        return {};
    }
    const double width = next->time - step->time, gap = std::min(0.0001, width / 100);
    const double weight = std::clamp(time - step->time, gap, width - gap) / width;
    for (size_t i = 0; i < line.size(); i++)
        line[i].point = tracks::blend(line[i].point, point_at(end, int(i)), weight);
    return line;
}

// ---- bands

// Walks along two lines of any lengths, always over the shorter diagonal. The third corner of a
// triangle lies on the earlier line or on the later one.
template <class Act> void for_each_triangle(Line &earlier, Line &later, Act act)
{
    auto square = [](const Corner &a, const Corner &b) {
        return dot(a.point - b.point, a.point - b.point);
    };
    Corner *a = earlier.data(), *b = later.data();
    const Corner *last_a = &earlier.back(), *last_b = &later.back();
    while (a != last_a || b != last_b) {
        const bool on_earlier =
            b == last_b || (a != last_a && square(*b, a[1]) <= square(*a, b[1]));
        Corner *&advancing = on_earlier ? a : b;
        act(*a, *b, advancing[1], on_earlier);
        advancing++;
    }
}

class Sweep
{
public:
    Sweep(GRAPHICDEVICE *device, Line start)
        : device(device), material(device, G_PATCH_SUPROP), front(std::move(start))
    {
    }

    // Changes the material when the present stripe is wide enough.
    void reach(double time)
    {
        if (!(std::abs(time - stripe_start) > g_moving_info.texture_width + 1e-7)) return;
        is_second_stripe = !is_second_stripe;
        stripe_start = time;
    }

    // False, with nothing drawn, when one of the two lines has no points.
    bool extend(Line line)
    {
        if (front.empty() || line.empty()) return false;
        const SUPROP *stripe = is_second_stripe ? g_tsuprop2 : g_tsuprop1;
        set(device, G_PATCH_SUPROP, stripe ? stripe->suprop_dev : material.value);
        if (device->grid_patch == G_GRID)
            draw_outlines(line);
        else
            draw_patches(line);
        front = std::move(line);
        return true;
    }

private:
    void draw_outlines(Line &line)
    {
        for_each_triangle(front, line, [&](Corner &a, Corner &b, Corner &c, bool) {
            device->move(c.point);
            for (const Corner *corner : {&a, &b, &c}) device->draw(corner->point);
        });
    }

    // A line keeps the normals that it got from the band before it.
    void draw_patches(Line &line)
    {
        for_each_triangle(front, line, [&](Corner &a, Corner &b, Corner &c, bool on_earlier) {
            const Vec3 normal = unit(cross(b.point - a.point, c.point - a.point));
            b.normal += normal;
            if (!has_normals) a.normal += normal;
            if (!has_normals || !on_earlier) c.normal += normal;
        });
        has_normals = true;
        for_each_triangle(front, line, [&](Corner &a, Corner &b, Corner &c, bool) {
            device->begin_patch();
            for (const Corner *corner : {&a, &b, &c}) {
                device->patch_normal(unit(corner->normal));
                device->patch_vertex(corner->point);
            }
            device->end_patch();
        });
    }

    GRAPHICDEVICE *const device;
    const SavedAttribute<SUPROP_DEV> material;
    Line front;
    bool has_normals = false; // the front
    bool is_second_stripe = false;
    double stripe_start = 0;
};

} // namespace

/// Draws the surface that a series of polygons sweeps between g_tracing_disp_stime and
/// g_tracing_disp_etime. Returns the step at which it ends.
extern "C" void *timestep_tracing_disp()
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("tracing-disp : can't manage instances");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    const double to = std::max(g_tracing_disp_stime, g_tracing_disp_etime);
    double from = std::min(g_tracing_disp_stime, g_tracing_disp_etime);
    const TIMESTEP *step = send(self, "get-nearest-step", from), *next = later(step);
    from = std::max(from, step->time);
    if (!polygon_in(step->post_object) || !next || !(from < to)) return self.done(step);

    Sweep sweep(device, line_between(step, next, from));
    if (to < next->time) {
        sweep.extend(line_between(step, next, to));
        return self.done(next);
    }
    for (; next && next->time <= to; next = later(step)) {
        sweep.reach(next->time);
        if (!sweep.extend(line_at(next))) return self.done(step);
        step = next;
    }
    if (next) {
        sweep.reach(to);
        sweep.extend(line_between(step, next, to));
    }
    return self.done(step);
}
ZL_METHOD(TimeStep, "tracing-disp", timestep_tracing_disp, METHOD_UPDATES);
