// The computation of a Surface_Build: the corners, the boundary curves between them with their
// restrictions, and the grids inside.
#include "scene/animation/rulers.hh"
#include "surfaces/build/build.hh"

using namespace zl;
using namespace zl::build;
using namespace zl::geom2d;
using namespace zl::surface;

namespace
{

// ---- corners

void evaluate_corners(SURFACE_BUILD *surface)
{
    animation::Variables variables(surface->time_parm, *surface->time);
    const BUILD_PARM *parm = surface->build_parm;
    for (BUILD_POINT &point : std::span(parm->points, parm->num_of_points))
        for (int c = 0; c < 3; c++)
            if (point.fun[c] && (!point.ruler[c] || point.flag[c] < 0))
                *point.value[c] = variables.value_of(point.fun[c]);
}

Vec3 coordinates(const BUILD_PARM *parm, int index)
{
    double *const *value = parm->points[index].value;
    return {*value[0], *value[1], *value[2]};
}

bool has_finite_corners(const BUILD_PARM *parm)
{
    for (int p = 0; p < parm->num_of_points; p++)
        if (!parametric::is_finite(coordinates(parm, p)))
            return error(Report("surface_build_compute_send: point %d is not finite", p));
    return true;
}

// ---- edges

bool complain(const std::string &problem)
{
    return error(("surface_build_compute_send: " + problem).c_str());
}

constexpr struct EdgeKind {
    int bit, kind;
    const char *name;
} edge_kinds[] = {{EDGE_STRAIGHT, BND_STRAIGHT, "Straight"},
                  {EDGE_CIRCLE, BND_CIRCLE, "Circle"},
                  {EDGE_HELIX, BND_HELIX, "Helix"},
                  {EDGE_SPLINE, BND_SPLINE, "Spline"}};

struct Edge {
    int type, index, centre, axis;

    explicit Edge(const int *spec) : type(spec[0]), index(spec[1]), centre(spec[2]), axis(spec[3])
    {
    }
};

bool compute_edge(BND_CURVE *curve, const BUILD_PARM *parm, Edge edge, const Vec3 &start,
                  const Vec3 &end, int points)
{
    Vec3 centre, axis;
    if (!(edge.type & EDGE_STRAIGHT)) {
        centre = coordinates(parm, edge.centre);
        axis = coordinates(parm, edge.axis);
    }
    for (const auto &[bit, kind, name] : edge_kinds)
        if (edge.type & bit)
            return send(curve, "compute", kind, &start, &end, points, &centre, &axis, 0.0) ||
                   complain(format("%s compute failed", name));
    return complain("unknown EDGE value");
}

bool restrict_to_plane(BND_CURVE *curve, const BUILD_PARM *parm, int index)
{
    switch (curve->restriction) {
    case BND_PLANE:
        return true;
    case BND_CIRCLE:
        return set_restriction(curve, BND_PLANE, Circle(curve).axis, 3) ||
               error("surface_compute_send: circle -> plane realloc failed");
    case BND_STRAIGHT: {
        Vec3 normal = index >= 0 && index < parm->num_of_points ? coordinates(parm, index) : Vec3();
        if (!g_vec3_normalize_quietly(normal))
            return complain(format("point %d is no normal of a plane (fixing boundary)", index));
        return set_restriction(curve, BND_PLANE, normal, 3) ||
               complain("Plane restrict alloc failed");
    }
    default:
        return complain("FIX_PLANE can only be used\n\ttogether with EDGE_CIRCLE or EDGE_SPLINE -- "
                        "if the\n\tspline is planar (fixing boundary)");
    }
}

// The curve has the restriction that belongs to its kind. Answers whether its points may slide.
bool let_slide(BND_CURVE *curve, const BUILD_PARM *parm, Edge edge)
{
    auto only_with = [=](int restriction, const char *kind) {
        return curve->restriction == restriction ||
               complain(format("FIX_%s can only be used\n\ttogether with EDGE_%s (fixing boundary)",
                               kind, kind));
    };
    if (edge.type & FIX_THREAD) return complain("FIX_THREAD not supported, use FIX_CURVE instead");
    if (edge.type & FIX_CURVE) return false;
    if (edge.type & FIX_CIRCLE) return only_with(BND_CIRCLE, "CIRCLE");
    if (edge.type & FIX_STRAIGHT) return only_with(BND_STRAIGHT, "STRAIGHT");
    if (edge.type & FIX_PLANE) return restrict_to_plane(curve, parm, edge.index);
    return complain("unknown FIX value, (fixing boundary)");
}

// ---- parts

// One part in one frame. Its curves are made apart from the grid, which keeps its old ones when a
// ruler has been moved to where one of them does not exist.
class Patch
{
public:
    Patch(const BUILD_PARM *parm, const BUILD_PART &part, GEOM2D *grid)
        : parm(parm), part(part), shape(shape_of(part)), grid(grid), n(part.num_of_vertices),
          curves(nullptr, [](LIST_OF_INST *list) { send(list, "delete"); })
    {
        for (int i = 0; i < n; i++) corners.push_back(coordinates(parm, part.vertex[i]));
        if (part.flag) std::ranges::reverse(corners);
    }

    bool compute_edges()
    {
        if (part.bnd_type != 1 && has_curves(grid, n) && grid->bnd_curve->maximum == n) return true;
        curves.reset(send(List_Of_Inst, "new-instance", "bnd"));
        if (!curves || !send(curves.get(), "list-alloc", n, Bnd_Curve, "")) return false;
        for (int i = 0; part.bnd_type == 1 && i < n; i++) {
            auto *curve = reinterpret_cast<BND_CURVE *>(curves->entries[i]);
            const Edge edge(part.bnd_spec[i]);
            const int points = n == 4 && i % 2 ? shape.v.points() : shape.u.points();
            if (!compute_edge(curve, parm, edge, corners[i], corners[(i + 1) % n], points))
                return false;
            curve->flags = BND_ACTIVE;
            if (!let_slide(curve, parm, edge)) send(curve, "delete-restrict");
        }
        return true;
    }

    bool fill()
    {
        if (curves) {
            refer(grid->bnd_curve, nullptr);
            grid->bnd_curve = curves.release();
        }
        if (!part.bnd_type)
            for (BND_CURVE *curve : curves_of(grid)) set_restriction(curve, BND_STRAIGHT);
        if (!span_grid()) return false;
        if (grid->hor) assign_lines(grid, part); // those of a refined grid would not fit
        return true;
    }

private:
    Reply span_grid() const
    {
        const int nu = shape.u.points(), nv = shape.v.points();
        if (n > 4) return send(grid, "build-patch", corners.data(), nu, nv, 0, 0); // a client's
        if (part.bnd_type)
            return n == 3 ? send(grid, "build-triang-bnd-send")
                          : send(grid, "build-quadr-bnd-send");
        return n == 3 ? send(grid, "build-triang", corners.data(), nu, 0)
                      : send(grid, "build-quadr", corners.data(), nu, nv, 0, 0);
    }

    const BUILD_PARM *parm;
    const BUILD_PART &part;
    parametric::Shape shape;
    GEOM2D *grid;
    int n;
    std::vector<Vec3> corners;
    std::unique_ptr<LIST_OF_INST, void (*)(LIST_OF_INST *)> curves; // NULL: the grid's will do
};

} // namespace

/// Builds the grids of all parts in the current frame of the model. Returns the receiver, or NULL.
/// When an edge does not exist for the present corners, or the parts have been merged, that is
/// reported and the frame stays as it was.
extern "C" void *surface_build_compute_send()
{
    ZL_RECEIVER(SURFACE_BUILD);
    const BUILD_PARM *parm = self->build_parm;
    if (!is_usable(parm)) return self.fail("surface_build_comute_send: no build_parm found");
    evaluate_corners(self);
    if (!has_finite_corners(parm)) return self.done(nullptr);
    const std::vector<CHAIN *> links = links_of(self->model);
    std::vector<Patch> patches;
    for (int i = 0; i < parm->num_of_parts; i++) {
        const TIMESTEP *series = i < int(links.size()) ? series_in(links[i]) : nullptr;
        if (!series) return self.fail("surface_build_compute: chain(->object) missing");
        GEOM2D *grid = as_geom2d(send(series, "get-frame-pre-obj", self->frame));
        if (!grid) return self.fail("surface_build_compute: geom2d missing");
        patches.emplace_back(parm, parm->parts[i], grid);
    }
    if (!std::ranges::all_of(patches, &Patch::compute_edges) ||
        !std::ranges::all_of(patches, &Patch::fill))
        return self.done(nullptr);
    drop_reflected_copies(reinterpret_cast<SURFACE *>(static_cast<SURFACE_BUILD *>(self)),
                          parm->num_of_parts);
    return self.done();
}
ZL_PROJECT_METHOD("build", Surface_Build, "compute-send", surface_build_compute_send, changes);
