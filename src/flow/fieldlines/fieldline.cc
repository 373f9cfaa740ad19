// Fieldline, a polygon along a plane vector field, and how it is computed: it ends at the boundary,
// when it comes back to its seed, or after all its steps.
#include "flow/fieldlines/fieldline.hh"

#include <rpc/xdr.h>

#include "flow/common/particle.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "scene/tracks/polyline.hh"
#include "zolpa/kernel/xdr.h"

using namespace zl;
using namespace zl::flow;

ZL_CLASS(Fieldline, Triang1d, FIELDLINE);

static void *with_end_code(Self<FIELDLINE> &self, FIELDLINE *copy)
{
    if (g_has_superclass(copy, Fieldline)) copy->end_code = self->end_code;
    return self.done(copy);
}

extern "C" void *fieldline_softcopy(FIELDLINE *target)
{
    Self<FIELDLINE> self(on_instance);
    return self ? with_end_code(self, send(self, "^softcopy", target)) : self.refuse();
}
ZL_METHOD(Fieldline, "softcopy", fieldline_softcopy, METHOD_UPDATES);

extern "C" void *fieldline_hardcopy()
{
    Self<FIELDLINE> self(on_instance);
    return self ? with_end_code(self, send(self, "^hardcopy")) : self.refuse();
}
ZL_METHOD(Fieldline, "hardcopy", fieldline_hardcopy, METHOD_UPDATES);

extern "C" void *fieldline_xdr(XDR *xdrs)
{
    ZL_RECEIVER(FIELDLINE);
    int version = 1;
    return self.done_if(g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                        xdr_int(xdrs, &self->end_code));
}
ZL_METHOD(Fieldline, "xdr", fieldline_xdr, changes);

// ---- integration

namespace
{

// What is left of a span is rounding when it is less than this part of a step.
constexpr double rounding = 1e-6;

Vec3 in_plane(const double *point)
{
    return {point[0], point[1], 0};
}

Vec3 nearest_on_segment(const Vec3 &from, const Vec3 &to, const Vec3 &point)
{
    const Vec3 way = to - from;
    if (way == Vec3()) return to;
    return from + std::clamp(dot(point - from, way) / dot(way, way), 0.0, 1.0) * way;
}

// Whether the step that has led here from `before` closes the line. If so, it ends beside the seed.
bool closes(MAGNET_LINE_INFO &info, const Vec3 &before)
{
    const Vec3 nearest = nearest_on_segment(before, in_plane(info.position), info.start);
    info.distance = length(nearest - info.start);
    if (info.distance < info.previous_distance) info.armed = 1;
    info.previous_distance = info.distance;
    if (!info.armed || info.distance > info.eps) return false;
    std::copy_n(nearest.v, 2, info.position);
    return true;
}

// Answers why the line ends within the next span, or FIELDLINE_NONE.
int follow_span(HELEMENT2D *&element, MAGNET_LINE_INFO &info)
{
    const GENMESH_FDATA *field = velocity_of(element->mesh);
    if (!field) return FIELDLINE_NONE;
    Particle particle(element, info.position, field);
    const double span = std::abs(info.span), direction = std::copysign(1.0, info.span);
    for (double done = 0; done < span;) {
        particle.begin_step();
        const auto proposed =
            particle.step_length(info.scheme, info.step_size, info.error_indicator);
        if (!proposed) return FIELDLINE_LEFT;
        const double step = std::min(std::abs(*proposed), span - done);
        const Vec3 before = in_plane(info.position);
        if (!particle.step(info.scheme, direction * step)) return FIELDLINE_LEFT;
        if (closes(info, before)) return FIELDLINE_CLOSED;
        done += step;
        if (span - done < rounding * step) break;
    }
    return FIELDLINE_NONE;
}

void follow(HELEMENT2D *&element, MAGNET_LINE_INFO &info)
{
    if (!element || !gets_through(info.scheme, info.step_size, info.span)) return;
    if (const int end = follow_span(element, info)) {
        info.end_code = end;
        info.stop = 1;
    }
}

} // namespace

void g_element2d_magnet_line(HELEMENT2D **element, MAGNET_LINE_INFO *info)
try {
    follow(*element, *info);
} catch (...) {
    without_memory(__func__);
}

bool zl::flow::compute_fieldline_mesh2d(GENMESH2D *mesh, FIELDLINE *line)
{
    MAGNET_LINE_INFO &info = g_magnet_line_info;
    Located<HELEMENT2D> at;
    if (!at.search(mesh, info.position)) return false;
    in_plane(info.position).copy_to(info.start);
    info.end_code = info.stop = info.armed = 0;
    info.parameter = info.distance = info.previous_distance = 0;
    info.line = line;

    int &count = line->number_of_points;
    tracks::set_point(line, 0, info.start);
    for (count = 1; count < line->max_number_of_points && !info.stop; count++) {
        follow(at.element, info);
        info.parameter += info.span;
        tracks::set_point(line, count, in_plane(info.position));
    }
    line->end_code = info.end_code ? info.end_code : FIELDLINE_OPEN;
    info.line = nullptr;
    return true;
}
