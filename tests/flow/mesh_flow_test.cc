// Traces, drifting objects and field lines in call-back meshes, against paths that are known.
#include "flow/flows.hh"
#include "manager/drawing_frame.hh"
#include "mesh/reference_mesh.hh"
#include "scene/time/time_step.hh"
#include "scratch_directory.hh"
#include "triang/geometry.hh"
#include "zolpa/mesh.h"

using namespace zl;
using namespace zl::test;

namespace
{

// The square or cube from -1 to 1. Its states are stored at the whole times.
struct Domain : ReferenceMesh {
    Domain(Shape shape, Vec3 (*velocity)(const Vec3 &, double time), int levels = 0)
        : ReferenceMesh({.shape = shape, .cells = 4, .levels = levels, .low = -1, .high = 1})
    {
        add_function("velocity", dimension(), [=, this](const double *p, double t, double *values) {
            std::copy_n(velocity(p, t).v, dimension(), values);
        });
    }

    // Where a particle is after the span; nothing when it is lost.
    std::optional<Vec3> carry(const Vec3 &start, double time, double span, int scheme, double step,
                              double tolerance = 1e-4)
    {
        MM_TRACE_INFO info = {};
        info.time = time, info.span = span, info.scheme = scheme, info.step_size = step;
        info.error_indicator = tolerance;
        start.copy_to(info.position);
        auto go = [&](auto at, auto integrate) -> std::optional<Vec3> {
            EXPECT_TRUE(at.search(mesh, info.position));
            integrate(&at.element, &info);
            return at.element ? std::optional<Vec3>(info.position) : std::nullopt;
        };
        return dimension() == 2 ? go(Located<HELEMENT2D>(), g_element2d_trace)
                                : go(Located<HELEMENT3D>(), g_element3d_trace);
    }

    double time() const
    {
        double now, previous, next;
        send(mesh, "get-time", &now, &previous, &next);
        return now;
    }
};

Vec3 rotation(const Vec3 &p, double)
{
    return {-p[1], p[0], 0};
}
// Turns by t^2 / 2 and rises by t / 10 until the time t.
Vec3 spin_up(const Vec3 &p, double t)
{
    return {-t * p[1], t * p[0], 0.1};
}
Vec3 wind(const Vec3 &, double)
{
    return {0.5, 0, 0};
}
Vec3 calm(const Vec3 &, double)
{
    return {};
}

const Vec3 start = {0.5, 0.1, 0};

// ---- integration

TEST_F(Flows, EachSchemeHasItsOrderForwardsAndBackwards)
{
    for (auto [shape, levels] :
         {std::pair(triangles, 0), {quadrilaterals, 2}, {tetrahedra, 0}, {hexahedra, 1}})
        for (auto [scheme, order] : {std::pair<int, int>(G_SCHEME_FIRST, 1), {G_SCHEME_SECOND, 2}})
            for (double way : {1, -1}) {
                Domain domain(shape, spin_up, levels);
                if (way < 0 && domain.dimension() == 3) {
                    EXPECT_EQ(domain.carry(start, 2, -1, scheme, -0.05), start);
                    continue;
                }
                const double from = way > 0 ? 0.5 : 2, to = 2.5 - from;
                Vec3 goal = turned(start, (to * to - from * from) / 2);
                if (domain.dimension() == 3) goal[2] = (to - from) / 10;
                auto error = [&](double step) {
                    return length(domain.carry(start, from, to - from, scheme, way * step).value() -
                                  goal);
                };
                EXPECT_NEAR(std::log2(error(0.05) / error(0.025)), order, 0.1) << shape << way;
                EXPECT_EQ(domain.outstanding(), 0);
            }
}

TEST_F(Flows, TheAdaptiveSchemeFollowsItsTolerance)
{
    Domain domain(triangles, rotation);
    auto error = [&](double tolerance) {
        return length(*domain.carry(start, 0, 3, G_SCHEME_ADAPTIVE, 0.05, tolerance) -
                      turned(start, 3));
    };
    EXPECT_NEAR(error(1e-2) / error(1e-3), 10, 1.5);

    // Without an error it takes ten times the step size: three steps of three values each.
    Domain straight(triangles, wind);
    EXPECT_AT(*straight.carry({-0.9, 0, 0}, 0, 0.29, G_SCHEME_ADAPTIVE, 0.01), Vec3(-0.755, 0, 0),
              1e-9);
    EXPECT_EQ(straight.evaluations, 9);
}

TEST_F(Flows, NoStepCrossesAStoredStateOrTheEndOfTheSpan)
{
    Domain domain(tetrahedra,
                  [](const Vec3 &, double t) { return Vec3(t < 1 ? 0.4 : -0.2, 0, 0); });
    EXPECT_AT(*domain.carry({}, 0, 1.5, G_SCHEME_FIRST, 0.7), Vec3(0.3, 0, 0), 1e-5);

    domain.mesh3d()->get_time = [](GENMESH3D *, double *time, double *previous, double *next) {
        *time = *previous = *next = 0;
        return 1;
    };
    EXPECT_AT(*domain.carry({}, 0, 0.5, G_SCHEME_FIRST, 0.3), Vec3(0.2, 0, 0), 1e-9);
}

TEST_F(Flows, ParticlesEndCleanly)
{
    for (int scheme : {G_SCHEME_ADAPTIVE, G_SCHEME_FIRST, G_SCHEME_SECOND}) {
        Domain windy(triangles, wind, 1), still(tetrahedra, calm), round(triangles, rotation),
            broken(triangles, [](const Vec3 &, double) { return Vec3(NAN, 0, 0); });
        EXPECT_FALSE(windy.carry(start, 0, 2, scheme, 0.05));
        EXPECT_FALSE(broken.carry(start, 0, 2, scheme, 0.05));
        EXPECT_EQ(still.carry(start, 0, 2, scheme, 0.05), start);
        for (double useless : {0.0, -0.05})
            EXPECT_EQ(windy.carry(start, 0, 2, scheme, useless), start);

        // The data end at the time 1.
        static auto get_time = round.mesh2d()->get_time;
        round.mesh2d()->get_time = [](GENMESH2D *mesh, double *time, double *previous,
                                      double *next) {
            get_time(mesh, time, previous, next);
            *previous = 0, *next = 1;
            return 1;
        };
        EXPECT_TRUE(round.carry(start, 0.5, 0.5, scheme, 0.05));
        EXPECT_FALSE(round.carry(start, 0.5, 1, scheme, 0.05));
        EXPECT_FALSE(round.carry(start, 0.5, -1, scheme, -0.05));
    }
}

TEST_F(Flows, TheVelocityIsTheChosenVectorField)
{
    Domain domain(triangles, wind);
    domain.add_scalar("pressure", [](const double *) { return 9; });
    EXPECT_AT(*domain.carry({}, 0, 0.5, G_SCHEME_FIRST, 0.1), Vec3(0.25, 0, 0), 1e-5);
    domain.add_function("other", 2, [](const double *, double, double *v) { v[0] = 0, v[1] = 1; });
    EXPECT_AT(*domain.carry({}, 0, 0.5, G_SCHEME_FIRST, 0.1), Vec3(0, 0.5, 0), 1e-5);
    send(domain.mesh, "select-function", "vector", "velocity");
    EXPECT_AT(*domain.carry({}, 0, 0.5, G_SCHEME_FIRST, 0.1), Vec3(0.25, 0, 0), 1e-5);
}

// ---- picked traces

TEST_F(Flows, APickedTraceGoesIntoATimeScene)
{
    for (auto [shape, isa] : {std::pair(triangles, Scene), {tetrahedra, TimeScene}}) {
        Domain domain(shape, rotation, 1);
        send(domain.mesh, "set-time", 7.0);
        show(domain.mesh, nullptr, isa);
        send(scene, "set-method", "no-display");
        scene->matrix[0][3] = 0.25;
        scene->matrix_flag = G_MATRIX_MODEL;
        device.picks = {{0, 0, G_PICK_MIDDLE}, {1.5, 0, G_PICK_LEFT},    {0, 0, G_PICK_MIDDLE},
                        {0.3, 0, G_PICK_LEFT}, {0.75, 0.1, G_PICK_LEFT}, {0, 0, G_PICK_MIDDLE},
                        {0, 0, G_PICK_MIDDLE}, {0.4, 0, G_PICK_LEFT}};
        device.forget();
        run("trace-send");

        const TRACE *trace = placed<TRACE>();
        EXPECT_EQ(scene->next_scene->next_scene, nullptr);
        EXPECT_EQ(scene->next_scene->matrix[0][3], 0.25);
        ASSERT_EQ(trace->number_of_points, 6);
        for (int i = 0; i < 6; i++) {
            EXPECT_DOUBLE_EQ(trace->t[i], i * 0.5);
            EXPECT_AT(point_at(trace, i), turned(start, i * 0.5), 1e-3);
        }
        EXPECT_EQ(device.frames, 3);
        EXPECT_EQ(device.lines.back().color, Vec3(1, 0.3, 1));
        EXPECT_EQ(domain.time(), 7);
        EXPECT_EQ(g_mm_trace_info.trace, nullptr);
        scene = {};
    }
}

TEST_F(Flows, RunsThatCannotWorkAreRefused)
{
    struct Case {
        const char *method, *message;
        std::function<void()> spoil;
    };
    MM_TRACE_INFO &traces = g_mm_trace_info;
    MAGNET_LINE_INFO &lines = g_magnet_line_info;
    GENMESH2D *mesh;
    const Case cases[] = {
        {"trace-send", "wrong sign", [&] { traces.end_time = -1; }},
        {"trace-send", "step size is zero", [&] { traces.step_size = 0; }},
        {"trace-send", "too little number of steps", [&] { traces.number_of_steps = 0; }},
        {"trace-send", "no time dependency", [&] { mesh->get_time = nullptr; }},
        {"trace-send", "no vector field", [&] { mesh->f_data->dimension_of_value = 1; }},
        {"first-hmmoving", "number of steps < 2", [&] { traces.number_of_steps = 1; }},
        {"first-hmmoving", "untransformed", [&] { scene->matrix_flag = G_MATRIX_MODEL; }},
        {"first-hmmoving", "can be moved", [&] { send(scene->next_scene, "set-object", mesh); }},
        {"magnet-line-send", "wrong sign", [&] { lines.max_time = -1; }},
        {"magnet-line-send", "step size is zero", [&] { lines.step_size = 0; }},
        {"magnet-line-send", "World not equal 2", [&] { mesh->dimension_of_world = 3; }},
        {"magnet-disp", "too little number of steps", [&] { lines.number_of_steps = 1; }},
        {"magnet-disp", "Triang1d or Cloud", [&] { send(scene->next_scene, "set-object", mesh); }}};
    for (const auto &[method, message, spoil] : cases) {
        const auto saved = std::pair(traces, lines);
        Domain domain(triangles, rotation);
        mesh = domain.mesh2d();
        show(mesh, Made<TRIANG1D>(polygon({start})));
        device.picks = {{0.5, 0, G_PICK_LEFT}, {0, 0, G_PICK_MIDDLE}};
        spoil();
        EXPECT_SAYS(run(method), message);
        EXPECT_EQ(scene->next_scene->next_scene, nullptr) << message;
        std::tie(traces, lines) = saved;
        scene = {};
    }
}

// ---- objects

TEST_F(Flows, ObjectsDriftThroughAMesh)
{
    Domain domain(tetrahedra, spin_up, 1);
    const Made<TRIANG1D> line = polygon({{0.25, 0.1, 0}, {5, 0, 0}, {0.25, 0.4, 0.2}});
    const Made<CLOUD> cloud = send(line, "2cloud");
    g_mm_trace_info.end_time = 1;
    g_mm_trace_info.number_of_steps = 2;
    show(domain.mesh, cloud, TimeScene);
    scene->next_scene->matrix[0][3] = 0.25;
    scene->next_scene->matrix_flag = G_MATRIX_MODEL;
    run("first-hmmoving");
    const TIMESTEP *step = placed<TIMESTEP>();
    for (double time : {0.0, 0.5, 1.0}) {
        ASSERT_TRUE(step);
        EXPECT_EQ(step->time, time);
        const VEC3 *points = reinterpret_cast<CLOUD *>(step->post_object)->position;
        EXPECT_AT(points[0], turned(start, time * time / 2) + Vec3(0, 0, time / 10), 1e-3);
        EXPECT_EQ(Vec3(points[1]), Vec3(5.25, 0, 0));
        step = step->post_step;
    }
    EXPECT_EQ(step, nullptr);
    EXPECT_EQ(g_mm_trace_info.start_time, 0);
    EXPECT_EQ(cloud->position[0][0], 0.25);
    scene = {};
}

TEST_F(Flows, APolygonThatDriftsBackInTimeStaysPlayable)
{
    Domain domain(triangles, rotation);
    g_mm_trace_info.end_time = -1;
    g_mm_trace_info.step_size = -0.05;
    show(domain.mesh,
         Made<TRIANG1D>(polygon({start, {0.5, 0.2, 0}, {0.5, 0.3, 0}, {-0.5, 0.3, 0}})));
    run("first-hmmoving");
    const Made<TRIANG1D> between = send(placed<TIMESTEP>(), "get-object", nullptr, -0.3);
    EXPECT_GT(between->number_of_points, 4);
    EXPECT_AT(point_at(between.get(), 0), turned(start, -0.3), 0.005);
    scene = {};
}

TEST_F(Flows, ASurfaceIsRefinedWhereItStretchesAndOutlivesItsModel)
{
    Domain domain(triangles, [](const Vec3 &p, double) { return Vec3(p[0], -p[1], 0); });
    Made<TRIANG2D> sheet = Reply(make_sheet(3));
    for (int i = 0; i < sheet->number_of_points; i++) sheet->x[i] /= 10, sheet->y[i] /= 10;
    g_mm_trace_info.end_time = 2;
    g_mm_trace_info.object_refine = 0.3;
    show(domain.mesh, sheet);
    EXPECT_SAYS(run("first-hmmoving"), "Local refine: 18 + (0,0)");
    send(sheet, "refine4-send");
    send(sheet, "list-free");

    const TIMESTEP *last = time::last_step(placed<TIMESTEP>());
    auto *result = reinterpret_cast<TRIANG2D *>(last->post_object);
    EXPECT_GT(result->number_of_elements, 40);
    EXPECT_TRUE(is_conforming(result));
    EXPECT_NEAR(measure(result), 0.01, 1e-4); // the field keeps areas
    EXPECT_AT(point_at(result, 15), Vec3(0.1 * std::exp(2), 0.1 * std::exp(-2), 0), 5e-3);

    ScratchDirectory directory;
    ASSERT_TRUE(write_object("drift", placed<TIMESTEP>()));
    TIMESTEP *read = nullptr;
    ASSERT_TRUE(read_object("drift", &read));
    for (double time : {0.1, 1.0, 1.9})
        for (TIMESTEP *series : {read, placed<TIMESTEP>()})
            EXPECT_NEAR(measure(Made<TRIANG2D>(send(series, "get-object", nullptr, time)).get()),
                        0.01, 5e-4);
    send(read, "delete");
    scene = {};
}

// ---- field lines

TEST_F(Flows, AFieldLineTellsWhyItEnds)
{
    struct Case {
        Vec3 (*field)(const Vec3 &, double);
        double max_time;
        int end_code, points;
        Vec3 forward_end, backward_end, color;
    };
    const Case cases[] = {
        {rotation, 7, FIELDLINE_CLOSED, 19, start, start, {0, 1, 0}},
        {rotation, 2, FIELDLINE_OPEN, 21, turned(start, 2), turned(start, -2), {1, 0, 0}},
        {wind, 7, FIELDLINE_LEFT, 4, {1, 0.1, 0}, {-1, 0.1, 0}, {0.5, 0.5, 1}},
        {calm, 7, FIELDLINE_OPEN, 21, start, start, {1, 0, 0}}};
    MAGNET_LINE_INFO &info = g_magnet_line_info;
    for (const Case &expected : cases)
        for (int scheme : {G_SCHEME_ADAPTIVE, G_SCHEME_FIRST, G_SCHEME_SECOND}) {
            Domain domain(triangles, expected.field, scheme == G_SCHEME_SECOND);
            info.scheme = scheme, info.max_time = expected.max_time;
            info.step_size = 0.003, info.eps = 0.01;
            show(domain.mesh);
            device.picks = {{3, 0, G_PICK_LEFT},
                            {0, 0, G_PICK_MIDDLE},
                            {0.5, 0.1, G_PICK_LEFT},
                            {0, 0, G_PICK_MIDDLE}};
            run("magnet-line-send");
            SCENE *back = scene->next_scene, *forth = back->next_scene;
            EXPECT_STREQ(back->name, "backward");
            EXPECT_EQ(forth->next_scene, nullptr);
            auto *line = reinterpret_cast<FIELDLINE *>(forth->object);
            EXPECT_EQ(line->end_code, expected.end_code);
            EXPECT_EQ(line->number_of_points, expected.points);
            EXPECT_AT(last_point(line), expected.forward_end, 0.016);
            EXPECT_AT(last_point(reinterpret_cast<FIELDLINE *>(back->object)),
                      expected.backward_end, 0.016);
            EXPECT_EQ(device.lines.back().color, expected.color);
            EXPECT_EQ(info.max_time, expected.max_time);
            scene = {};
        }
}

TEST_F(Flows, SeededLinesShowTheFieldAtTheTimeOfTheScene)
{
    Domain domain(triangles, spin_up);
    g_magnet_line_info.scheme = G_SCHEME_SECOND;
    g_magnet_line_info.max_time = 1;
    show(domain.mesh, Made<TRIANG1D>(polygon({{0.5, 0, 0}, {4, 0, 0}, {0.25, 0, 0}})), TimeScene);
    for (SCENE *hidden : {scene.get(), scene->next_scene}) send(hidden, "set-method", "no-display");
    reinterpret_cast<TIMESCENE *>(scene.get())->time = 2;
    EXPECT_EQ(run("magnet-disp"), "drawing 3 fieldlines forward in time:\n1 2 3 \n"
                                  "drawing 3 fieldlines backwards in time:\n1 2 3 \n");
    EXPECT_NEAR(device.length(), 2 * 2 * (0.5 + 0.25), 0.01);
    EXPECT_EQ(domain.time(), 0);

    device.forget();
    device.interrupted = true;
    g_user_break_last_time = g_time - 1;
    printed(2, [&] {
        const DrawingFrame frame;
        EXPECT_FALSE(send(domain.mesh, "magnet-draw", scene.get()));
    });
    EXPECT_TRUE(device.lines.empty());
    EXPECT_GT(g_magnet_line_info.step_size, 0);
    scene = {};
}

TEST_F(Flows, ATubeIsClosedAndHasTheColourOfItsEnd)
{
    const Made<TRIANG1D> bent = polygon({{0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {1, 1, 0}});
    device->grid_patch = G_PATCH;
    render_fieldline(bent, 40, 0.1, device);
    EXPECT_NEAR(device.volume(), M_PI * 0.01 * (2 + 0.4 / 3), 1e-3);

    device.forget();
    render_fieldline(bent, 1, 0.1, device);
    EXPECT_EQ(device.length(), 2);
    const Made<TRIANG1D> dot = polygon({start, start});
    EXPECT_SAYS(printed(2, [&] { render_fieldline(dot, 5, 0.1, device); }), "identical");
    EXPECT_TRUE(device.patches.empty());

    Made<FIELDLINE> line = send(Fieldline, "new-instance", "line");
    send(bent, "softcopy", line.get());
    line->end_code = FIELDLINE_LEFT;
    device->grid_patch = G_TEXTURE;
    send(Made<FIELDLINE>(send(line, "hardcopy")), "show");
    EXPECT_NE(device.patches.at(0).texture, 0);
    EXPECT_DOUBLE_EQ(device.patches[0].vertices[0].texture_coord[0], 0.6);
    EXPECT_EQ(device.frames, 1);
}

} // namespace
