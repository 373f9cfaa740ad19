// Level surfaces of hierarchical meshes. Only those elements are entered that the surface can meet.
#include <array>

#include "kernel/system/text.hh"
#include "mesh/core/descent.hh"
#include "mesh3d/inheritance.hh"
#include "mesh3d/levels/level_polygons.hh"
#include "mesh3d/smoothing.hh"

using namespace zl;
using namespace zl::display;

namespace
{

Smoothing smoothing;
int print_stat = 1, show_stat = 0;

std::vector<Control> controls()
{
    std::vector<Control> rows = smoothing.controls();
    rows.insert(rows.begin() + 2, {checkbox("statistics", show_stat, 0.5),
                                   checkbox("level stat", print_stat, 0.5).named("table")});
    return rows;
}

struct Counts {
    int visited = 0, drawn = 0; // elements
    int primitives = 0;         // lines or triangles
};

class LevelSurface
{
public:
    LevelSurface(MeshFrame<GENMESH3D> &frame, double level)
        : counts(frame.mesh->level_of_interest + 1), frame(frame), data(frame.context.f_data),
          level(level), max_depth(frame.mesh->level_of_interest), rows(max_depth + 1)
    {
    }

    void draw()
    {
        const bool is_smooth = !smoothing.flat || is_post_processed;
        cache.start(frame.mesh->max_vindex, 4093);
        if (is_smooth) g_InitSurfaceMesh();
        traverse(
            frame.mesh, max_depth, FILL_ALL,
            [this](HELEMENT3D *element, int depth) { return test(element, depth); },
            [=, this](HELEMENT3D *element, int depth) { cut(element, depth, is_smooth); });
        if (is_smooth) smoothing.display_surface();
    }

    std::vector<Counts> counts; // by depth

private:
    int test(HELEMENT3D *element, int depth)
    {
        counts[depth].visited++;
        if (!fits_buffers(element)) return MESH_SKIP;
        const bool may_pass_below = depth < max_depth && is_within_bounds(element);
        // Interpolated values may leave the bounds. The neighbours draw the surface there, too.
        if (depth < max_depth && !may_pass_below && !(interpolates && depth)) return MESH_SKIP;
        project(element, depth);
        if (!may_pass_below && !Signs(rows[depth].data(), vertex_count(element)).are_mixed())
            return MESH_SKIP;
        return test_if_proceed(element, frame.context);
    }

    bool is_within_bounds(HELEMENT3D *element) const
    {
        const auto [min, max] = function.bounds(element);
        return min <= level && level < max;
    }

    void project(HELEMENT3D *element, int depth)
    {
        const auto exact = [&](int vertex) {
            return cache.value(element, vertex, [&](int i) {
                return function.scalar_at_vertex(element, i) - level;
            });
        };
        double *row = rows[depth].data();
        if (depth && element->vinh && data->get_vertex_estimate)
            inherit(element, rows[depth - 1].data(), row, SmoothVertices(data, element), exact);
        else
            for (int i = 0; i < vertex_count(element); i++) row[i] = exact(i);
    }

    void cut(HELEMENT3D *element, int depth, bool is_smooth)
    {
        const double *values = rows[depth].data();
        const Signs signs(values, vertex_count(element));
        if (!signs.are_mixed() || !are_finite(values, vertex_count(element))) return;
        counts[depth].drawn++;
        const bool is_wire = frame.is_wire() && !is_post_processed;
        cutter.cut(element, values, signs, [&](LevelPolygon &polygon) {
            counts[depth].primitives += is_wire ? polygon.count : polygon.count - 2;
            if (is_wire)
                draw_outline(frame.dev, polygon.corners());
            else if (is_smooth)
                g_SurfMeshInsertPatch(polygon.points, polygon.count, polygon.normal());
            else
                draw_patch(frame.dev, polygon.corners(), polygon.normal());
        });
    }

    MeshFrame<GENMESH3D> &frame;
    const GENMESH_FDATA *const data;
    const double level;
    const int max_depth;
    const bool interpolates = data->get_vertex_estimate && data->threshold > 0;
    const bool is_post_processed = g_CheckSurfMeshPostProcess(); // it has clip planes
    Evaluator function{data};
    VertexCache cache;
    LevelCutter cutter{1e-10};
    std::vector<std::array<double, MESH3D_MAX_VERTEX>> rows; // of the last element of each depth
};

// ---- statistics

void print_statistics(const std::vector<Counts> &counts, const Counts &total)
{
    printf("Statistics: Level   Visited Elements    Drawn   Primitives\n"
           "----------------------------------------------------------\n");
    for (int depth = 0; const Counts &row : counts)
        printf("            %5d %15d %11d %11d\n", depth++, row.visited, row.drawn, row.primitives);
    printf("            total %15d %11d %11d\n", total.visited, total.drawn, total.primitives);
}

void show_statistics(GenMeshFrame &frame, const Counts &total)
{
    static VEC3 place = {-1, -1, 0.3};
    static ControlPanel panel(
        "levhm3-status",
        {ruler("stat-x", place[0]), ruler("stat-y", place[1]), ruler("stat-z", place[2])});
    if (frame.shows_panels()) frame.show_shared(panel.prepare(frame));
    const SavedMatrix projection(frame.dev, G_MATRIX_PROJECTION), view(frame.dev, G_MATRIX_VIEW),
        model(frame.dev, G_MATRIX_MODEL);
    frame.dev->text(
        place, format("%7.4f     %7d", frame.context.f_data->threshold, total.primitives).c_str());
}

void report(GenMeshFrame &frame, const std::vector<Counts> &counts)
{
    Counts total;
    for (const Counts &row : counts)
        total = {total.visited + row.visited, total.drawn + row.drawn,
                 total.primitives + row.primitives};
    if (print_stat) print_statistics(counts, total);
    if (show_stat) show_statistics(frame, total);
}

// ---- the method

std::optional<Complaint> objection(const GENMESH3D *mesh, const GENMESH_FDATA *function)
{
    if (!function->get_bounds)
        return Complaint("genmesh3d_level: need get_bounds function", "f_hdata->get_bounds");
    if (mesh->max_level < 0 || mesh->max_level >= 0xffffff)
        return Complaint("genmesh3d_level: illegal self->max_level",
                         "self->max_level >= 0 && self->max_level < 0xffffff");
    if (mesh->level_of_interest < 0 || mesh->level_of_interest > mesh->max_level)
        return Complaint(
            "genmesh3d_level: illegal self->level_of_interest",
            "self->level_of_interest >= 0 && self->level_of_interest <= self->max_level");
    if (mesh->max_number_of_vertices >= MESH3D_MAX_VERTEX)
        return Complaint("genmesh3d_level: self->max_number_of_vertices > compiled in maximum",
                         "self->max_number_of_vertices < MESH3D_MAX_VERTEX");
    if (mesh->level_of_interest >= HMESH3D_MAX_LEVEL)
        return Complaint("genmesh3d_level: self->level_of_interest > compiled in maximum",
                         "self->level_of_interest < HMESH3D_MAX_LEVEL");
    return std::nullopt;
}

// While the user drags something, the manager may ask for a picture that is drawn faster.
void follow_display_quality(MeshFrame<GENMESH3D> &frame)
{
    GENMESH3D *mesh = frame.mesh;
    const int wanted = mesh->level_of_interest, lowered = int(wanted * frame.quality());
    if (lowered == wanted) return;
    frame.change_variable(mesh->level_of_interest, lowered);
    frame.admit_low_quality();
}

} // namespace

/// Draws the surface on which the function of the slot "scalar" or "default", or its Euclidean
/// norm, has the value. `function` must be NULL, and `side` is not used. Returns NULL when the mesh
/// has no such function or its limits are wrong.
extern "C" void *genmesh3d_level(void *function, double value, int side)
{
    static ControlPanel panel("genmesh3d-level", controls(), "GenMesh3d-level");
    MeshFrame<GENMESH3D> frame(as_display(genmesh3d_level), "");
    if (!frame) return frame.done();
    if (function) {
        send(frame.mesh, "^level", function, value, side);
        return frame.done();
    }
    const GENMESH_FDATA *shown = frame.use_function("scalar", "default");
    if (!shown || !shown->f) {
        fprintf(stderr, "genmesh3d_level: %s", shown ? "need function f" : "no f_data present");
        return frame.fail();
    }
    if (const auto complaint = objection(frame.mesh, shown)) return frame.fail(*complaint);
    frame.show(panel);
    follow_display_quality(frame);
    LevelSurface surface(frame, value);
    surface.draw();
    report(frame, surface.counts);
    return frame.done();
}
ZL_METHOD(GenMesh3d, "level", genmesh3d_level, METHOD_UPDATES);
