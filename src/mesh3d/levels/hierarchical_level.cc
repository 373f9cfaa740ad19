// Level surfaces of hierarchical meshes. Only those elements are entered that the surface can meet.
#include "kernel/system/text.hh"
#include "mesh/core/refined_vertices.hh"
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
        cache.start(data, frame.mesh->max_vindex, 4093);
        if (is_smooth) g_InitSurfaceMesh();
        traverse(
            frame.mesh, max_depth, FILL_ALL,
            [this](HELEMENT3D *element, int depth) { return test(element, depth); },
            [=, this](HELEMENT3D *element, int depth) { cut(element, depth, is_smooth); });
        if (is_smooth) smoothing.display_surface();
    }

    std::vector<Counts> counts; // by depth

private:
    // The vertices of the element that was entered last at one depth.
    struct Vertices {
        double value[MESH3D_MAX_VERTEX]; // counted from the level
        const double *const *places;     // the client's as long as none is moved, and then `shown`
        const double *shown[MESH3D_MAX_VERTEX];
        VEC3 moved[MESH3D_MAX_VERTEX];
    };

    int test(HELEMENT3D *element, int depth)
    {
        counts[depth].visited++;
        if (!fits_buffers(element)) return MESH_SKIP;
        const bool may_pass_below = depth < max_depth && is_within_bounds(element);
        // Interpolated values may leave the bounds. The neighbours draw the surface there, too.
        if (depth < max_depth && !may_pass_below && !(interpolates && depth)) return MESH_SKIP;
        project(element, depth);
        if (!may_pass_below && !Signs(rows[depth].value, vertex_count(element)).are_mixed())
            return MESH_SKIP;
        return test_if_proceed(element, frame.context);
    }

    bool is_within_bounds(HELEMENT3D *element) const
    {
        const auto [min, max] = function.bounds(element);
        return min <= level && level < max;
    }

    [[gnu::noinline]] void project(HELEMENT3D *element, int depth)
    {
        Vertices &own = rows[depth];
        own.places = element->vertex;
        if (depth && element->vinh) return derive(element, rows[depth - 1], own);
        for (int i = 0; i < vertex_count(element); i++) own.value[i] = value_at(element, i);
    }

    [[gnu::noinline]] void derive(HELEMENT3D *element, const Vertices &above, Vertices &own)
    {
        const RefinedVertices refined(criteria, element, frame.context, &above);
        const bool is_length = function.dimension() > 1;
        for (int i = 0; i < vertex_count(element); i++) {
            const Inherited from = refined[i];
            own.value[i] = (is_length ? from.look : from.value)
                               ? from_parent(above.value, element->vinh[i])
                               : value_at(element, i);
        }
        if (refined.can_move() || above.places == above.shown) move(element, refined, above, own);
    }

    void move(HELEMENT3D *element, const RefinedVertices<HELEMENT3D> &refined,
              const Vertices &above, Vertices &own)
    {
        own.places = own.shown;
        for (int i = 0; i < vertex_count(element); i++) {
            own.shown[i] = element->vertex[i];
            if (!refined[i].place) continue;
            from_parent(above.places, element->vinh[i]).copy_to(own.moved[i]);
            own.shown[i] = own.moved[i];
        }
    }

    double value_at(HELEMENT3D *element, int vertex)
    {
        return cache.value(element, vertex, [&](int i) { return evaluate(element, i); });
    }
    [[gnu::noinline]] double evaluate(HELEMENT3D *element, int vertex)
    {
        return function.scalar_at_vertex(element, vertex) - level;
    }

    void cut(HELEMENT3D *element, int depth, bool is_smooth)
    {
        const double *values = rows[depth].value;
        const double *const *points = rows[depth].places;
        const int count = vertex_count(element);
        if (!Signs(values, count).are_mixed() || !are_finite(values, count)) return;
        counts[depth].drawn++;
        const bool is_wire = frame.is_wire() && !is_post_processed;
        sections.for_each(element->descr, points, values, [&](Section section) {
            LevelPolygon polygon(section, points);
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
    const int criteria = standard_criteria(frame.mesh);
    const GENMESH_FDATA *const data;
    const double level;
    const int max_depth;
    const bool interpolates = knows_vertex_errors<HELEMENT3D>(data) && data->threshold > 0;
    const bool is_post_processed = g_CheckSurfMeshPostProcess(); // it has clip planes
    Evaluator function{data};
    VertexCache cache;
    Sections sections{Side::below, Side::below};
    std::vector<Vertices> rows; // by depth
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
