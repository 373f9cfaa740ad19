// Points, streaks and objects in finite-element fields, and the surface that a polygon sweeps.
#include "flow/flows.hh"
#include "flow/moving/moving.hh"
#include "scene/time/time_step.hh"
#include "triang/geometry.hh"
#include "zolpa/fe.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

namespace
{

using Field = std::function<Vec3(const Vec3 &)>;
MOVING_INFO &info = g_moving_info;

// On the square or cube from -1 to 1. A linear field is exact.
Reply function_of(int dimension, const Field &field, int cells = 8, double noise = 0.2)
{
    std::vector<double> axis;
    for (int i = 0; i <= cells; i++) axis.push_back(2.0 * i / cells - 1);
    const int side = cells + 1;
    FE2D *function;
    if (dimension == 2) {
        const Made<TRIANG2D> sheet = Reply(make_sheet(cells, noise));
        for (int i = 0; i < sheet->number_of_points; i++)
            sheet->x[i] = 2 * sheet->x[i] - 1, sheet->y[i] = 2 * sheet->y[i] - 1;
        function = send(Fe2d, "new-instance", "field");
        send(sheet, "softcopy", function);
        function->f = fe2d_function;
        function->dimension_of_value = 2;
        function->data = g_mem_alloc(function->size_of_data = 2 * side * side * sizeof(double));
    } else {
        FE3D *solid = send(Fe3d, "make6", axis.data(), axis.data(), axis.data(), side, side, side,
                           nullptr, 3, "field");
        solid->f = fe3d_function;
        solid->data = g_mem_alloc(solid->size_of_data = 3 * side * side * side * sizeof(double));
        function = reinterpret_cast<FE2D *>(solid); // the fields lie alike
    }
    for (int i = 0; i < function->number_of_points; i++)
        std::copy_n(field(point_at(function, i)).v, dimension,
                    static_cast<double *>(function->data) + dimension * i);
    return Reply(function);
}

Field rotation(double speed)
{
    return [=](const Vec3 &p) { return speed * Vec3(-p[1], p[0], 0); };
}

const Vec3 start = {0.5, 0.1, 0};

class Moving : public Flows
{
protected:
    Moving() { flow::set_defaults(info); }

    // The rotation turns by t^2 / 2 until the time t. The mesh changes at 1, and the data end at 2.
    void show_spin_up(int dimension, void *other = nullptr)
    {
        auto at = [=](double t, int cells) {
            return Made<INSTANCE>(function_of(dimension, rotation(t), cells));
        };
        const Made<TIMESTEP> series = send(TimeStep, "put", at(0, 8).get(), nullptr, 0.0);
        send(series, "put", at(1, 8).get(), at(1, 3).get(), 1.0);
        send(series, "put", at(2, 3).get(), nullptr, 2.0);
        show(series, other, TimeScene);
        send(scene, "set-method", "no-display");
    }

    template <class Path> const Path *pick(const char *method, const Vec3 &point)
    {
        device.picks = {{0, 0, G_PICK_RIGHT},
                        {point[0], point[1], G_PICK_LEFT},
                        {3, 0, G_PICK_LEFT},
                        {0, 0, G_PICK_RIGHT},
                        {0, 0, G_PICK_MIDDLE}};
        EXPECT_EQ(run(method), "");
        EXPECT_EQ(answer, scene.get());
        return placed<Path>();
    }
};

// ---- points

TEST_F(Moving, ATraceKeepsItsDistanceFromTheCentre)
{
    for (int dimension : {2, 3}) {
        show(Made<INSTANCE>(function_of(dimension, rotation(1))));
        info.end_time = 6;
        info.number_of_steps = 12;
        const TRACE *trace = pick<TRACE>("point-moving", start);
        ASSERT_EQ(trace->number_of_points, 13);
        for (int i = 0; i < 13; i++) {
            EXPECT_NEAR(trace->t[i], i * 0.5, 1e-9);
            EXPECT_AT(point_at(trace, i), turned(start, i * 0.5), 2e-3);
        }
        device.forget();
        device->grid_patch = G_PATCH;
        send(trace, "display");
        EXPECT_FALSE(device.patches.empty());
    }
}

TEST_F(Moving, ASeriesIsFollowedWithSecondOrderAcrossAChangeOfTheMesh)
{
    for (int dimension : {2, 3}) {
        auto error = [&](double step) {
            show_spin_up(dimension);
            info.start_time = -1;
            info.runge_delta = step;
            const TRACE *trace = pick<TRACE>("point-moving", start);
            EXPECT_EQ(trace->t[0], 0);
            EXPECT_NEAR(trace->t[trace->number_of_points - 1], 2, 1e-9);
            return length(last_point(trace) - turned(start, 2));
        };
        EXPECT_NEAR(std::log2(error(0.02) / error(0.005)) / 2, 2, 0.25) << dimension;
    }
}

TEST_F(Moving, PointsOnSidesAtTheBoundaryAndAtRestEndCleanly)
{
    struct Case {
        Field field;
        Vec3 from, to;
    };
    const Case cases[] = {
        {[](auto) { return Vec3(); }, start, start},
        {[](auto) { return Vec3(1, 0, 0); }, start, {1, 0.1, 0}},
        {[](auto) { return Vec3(0.4, 0, 0); }, {-0.5, 0, 0}, {0.5, 0, 0}}, // through corners
        {[](auto) { return Vec3(0.4, -0.4, 0); }, {-0.5, 0.5, 0}, {0.5, -0.5, 0}},
        {[](const Vec3 &p) { return -8 * p; }, start, {}}};
    for (int dimension : {2, 3})
        for (const auto &[field, from, to] : cases) {
            show(Made<INSTANCE>(function_of(dimension, field, 8, 0)));
            const TRACE *trace = pick<TRACE>("point-moving", from);
            EXPECT_AT(last_point(trace), to, 2e-3) << dimension << " " << from[0];
            EXPECT_LT(last_point(trace)[0], 1);
            EXPECT_NEAR(trace->t[trace->number_of_points - 1], 2.5, 1e-9);
        }
}

TEST_F(Moving, AStreakLineJoinsTheParticlesOfOneSource)
{
    show_spin_up(2);
    info.runge_delta = 0.01;
    const STREAKLINE *streak = pick<STREAKLINE>("streak-moving", start);
    EXPECT_EQ(streak->steps, 20);
    for (double time : {0.3, 1.2, 2.0}) {
        const Made<TRIANG1D> line = send(streak, "get-object", nullptr, time);
        const int ages = std::min(5, int(time * 10 + 0.5));
        ASSERT_EQ(line->number_of_points, ages + 1) << time;
        for (int age = 0; age <= ages; age++) {
            const double birth = time - age * 0.1;
            EXPECT_AT(point_at(line.get(), ages - age),
                      turned(start, (time * time - birth * birth) / 2), 1e-3);
        }
    }
}

TEST_F(Moving, RunsThatCannotWorkAreRefused)
{
    FE2D *function;
    const std::pair<const char *, std::function<void()>> cases[] = {
        {"", [&] { info.end_time = 0; }},
        {"", [&] { info.number_of_steps = 0; }},
        {"runge delta", [&] { info.runge_delta = 0; }},
        {"untransformed", [&] { scene->matrix_flag = G_MATRIX_MODEL; }},
        {"no velocity field", [&] { function->dimension_of_value = 1; }},
        {"does not exist", [&] { function->neighbour[3][0] = 9999; }},
        {"neither an Fe2d", [&] { send(scene, "set-object", scene->next_scene->object); }}};
    for (const char *method : {"point-moving", "streak-moving", "first-moving"})
        for (const auto &[message, spoil] : cases) {
            flow::set_defaults(info);
            const Made<FE2D> field = function_of(2, rotation(1));
            show(function = field, Made<TRIANG1D>(polygon({start})));
            spoil();
            device.picks = {{0, 0, G_PICK_MIDDLE}};
            EXPECT_SAYS(run(method), message);
            EXPECT_FALSE(answer) << method << message;
            EXPECT_EQ(scene->next_scene->next_scene, nullptr);
        }
}

// ---- objects

TEST_F(Moving, ObjectsDriftAndAreContinued)
{
    const Made<TRIANG1D> line = polygon({start, {0.6, 0.1, 0}, {0.7, 0.1, 0}});
    const Made<TRIANG2D> fan = Reply(make_fan(7));
    for (int i = 0; i < 8; i++) fan->x[i] = fan->x[i] / 4 + 0.5, fan->y[i] = fan->y[i] / 4 + 0.1;
    const Made<INSTANCE> cloud = send(line, "2cloud");
    for (int dimension : {2, 3})
        for (void *object : {(void *)line, (void *)fan, (void *)cloud}) {
            show_spin_up(dimension, object);
            info.runge_delta = 0.01;
            info.end_time = 1.5;
            EXPECT_SAYS(run("first-moving"), "insert object(1.500000)");
            run("continue-moving");
            EXPECT_FALSE(answer);
            info.end_time = 9;
            EXPECT_EQ(run("continue-moving"), "");

            int steps = 0;
            for (const TIMESTEP *step = placed<TIMESTEP>(); step; step = step->post_step, steps++) {
                const INSTANCE *state = step->post_object;
                const Vec3 first = object == cloud
                                       ? Vec3(reinterpret_cast<const CLOUD *>(state)->position[0])
                                       : point_at(reinterpret_cast<const TRIANG1D *>(state), 0);
                EXPECT_AT(first, turned(start, step->time * step->time / 2), 1e-3);
            }
            EXPECT_EQ(steps, 7);
            EXPECT_EQ(time::last_step(placed<TIMESTEP>())->time, 2);
        }
    scene = {};
}

TEST_F(Moving, APolygonIsRefinedAtLongSegmentsAndSharpBends)
{
    struct Case {
        std::vector<Vec3> points;
        int count; // afterwards
        Vec3 third;
    };
    const Case cases[] = {
        {{{0, 0, 0}, {1, 1, 0}, {2, 2, 0}, {3, 3, 0}}, 4, {2, 2, 0}},
        {{{0, 0, 0}, {1, 0, 0}, {9, 0, 0}, {10, 0, 0}}, 5, {5, 0, 0}},
        {{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}}, 7, {1.5, 0, 0}}};
    for (const auto &[points, count, third] : cases)
        printed(1, [&] {
            const Made<TRIANG1D> line = polygon(points),
                                 finer = send(line, "refine-moving-object", 0.1);
            EXPECT_EQ(finer->number_of_points, count);
            EXPECT_EQ(point_at(finer.get(), 2), third);
            EXPECT_FALSE(send(line, "refine-moving-object", 0.0));
        });
}

TEST_F(Moving, ATriangulationListsEveryUsedPointOnce)
{
    const Made<TRIANG2D> sheet = Reply(make_sheet(200));
    sheet->number_of_elements--; // leaves the last corner alone
    send(sheet, "identify-nbs-send");
    ASSERT_TRUE(send(sheet, "order-moving-points", &info));
    std::set<const double *> listed;
    for (int i = 0; i < info.point_count; i++) listed.insert(info.points[i].x);
    EXPECT_EQ(info.point_count, sheet->number_of_points - 1);
    EXPECT_EQ(int(listed.size()), info.point_count);
}

TEST_F(Moving, SearchesFindPointsOrTheBoundary)
{
    for (int dimension : {2, 3}) {
        show(Made<INSTANCE>(function_of(dimension, rotation(1))));
        ASSERT_TRUE(send(scene, "build-moving-info", &info));
        for (Vec3 p : {start, Vec3(-1, 1, 0), Vec3(0.3, 1.2, 0)})
            for (int from : {-1, 0, 77}) {
                MOVING_POINT point = {&p[0], &p[1], &p[2], -1, from, {}};
                const int found = info.search_local(&point, &point, &info);
                EXPECT_EQ(found, p[1] <= 1);
                const Vec3 there = dimension == 2
                                       ? flow::point_in(flow::present_mesh<TRIANG2D>(&info),
                                                        point.element, point.coordinates)
                                       : flow::point_in(flow::present_mesh<TRIANG3D>(&info),
                                                        point.element, point.coordinates);
                if (found)
                    EXPECT_AT(there, p, 1e-9);
                else
                    EXPECT_NEAR(std::max({std::abs(there[0]), there[1], std::abs(there[2])}), 1,
                                1e-9);
            }
    }
}

// ---- the swept surface

// A segment of length 1 that rises with the time, from 0 to 3. It gets a midpoint at 1.
Reply rising_segment()
{
    auto at = [](double t, bool is_fine) {
        return Made<TRIANG1D>(is_fine ? polygon({{0, t, 0}, {0.5, t, 0}, {1, t, 0}})
                                      : polygon({{0, t, 0}, {1, t, 0}}));
    };
    Reply series = send(TimeStep, "put", at(0, false).get(), nullptr, 0.0);
    for (double t : {1, 2, 3}) send(series, "put", at(t, t > 1).get(), at(t, true).get(), t);
    return series;
}

TEST_F(Moving, ASweptSurfaceCoversItsWindow)
{
    const Made<TIMESTEP> series = rising_segment();
    device->grid_patch = G_PATCH;
    const double cases[][3] = {{0.4, 0.5, 0.1}, {2.5, 0.25, 2.25}, {-5, 9, 3},
                               {1, 2, 1},       {4, 5, 0},         {1.5, 1.5, 0}};
    for (const auto &[from, to, area] : cases) {
        device.forget();
        g_tracing_disp_stime = from, g_tracing_disp_etime = to;
        EXPECT_TRUE(send(series, "tracing-disp"));
        EXPECT_NEAR(device.area(), area, 3e-4) << from;
        EXPECT_EQ(device.inward_normals(), 0);
        for (const Patch &patch : device.patches)
            EXPECT_NEAR(length(patch.vertices[0].normal), 1, 1e-9);
    }
    g_tracing_disp_stime = 0;
}

TEST_F(Moving, StripesChangeTheirMaterialAndTheDeviceKeepsItsOwn)
{
    const Made<TIMESTEP> series = rising_segment();
    device->grid_patch = G_PATCH;
    auto store = [&](double red, const char *method) {
        SUPROP_DEV material = device.attribute<SUPROP_DEV>(G_PATCH_SUPROP);
        material.diffuse[0] = red;
        device->attribute(G_MODE_SET, G_PATCH_SUPROP, &material);
        if (method) send(Root, method);
    };
    store(0.25, "store-suprop1-send");
    store(0.5, "store-suprop2-send");
    store(0.75, nullptr);
    g_tracing_disp_etime = 3;
    for (auto [width, second_area] : {std::pair(9.0, 0), {0.1, 2}, {2.5, 1}}) {
        device.forget();
        info.texture_width = width;
        send(series, "tracing-disp");
        double area = 0;
        for (const Patch &patch : device.patches)
            area += patch.surface.diffuse[0] == 0.5 ? patch.area() : 0;
        EXPECT_NEAR(area, second_area, 1e-3);
        EXPECT_EQ(device.attribute<SUPROP_DEV>(G_PATCH_SUPROP).diffuse[0], 0.75);
    }
}

TEST_F(Moving, TheStyleIsSwitchedForOneTimeSceneOrForThoseThatFollow)
{
    show(nullptr, nullptr, TimeScene);
    SCENE *beyond = add_scene_behind(scene, "beyond", TimeScene);
    add_scene_behind(scene, "plain");
    auto *next = reinterpret_cast<TIMESCENE *>(add_scene_behind(scene, "next", TimeScene));
    send(scene, "switch-display", 81);
    EXPECT_STREQ(scene->method, "no-display");
    EXPECT_EQ(next->method, nullptr);
    send(Cycle_Button, "switch-all-single", 72);
    send(scene, "switch-dynamic", 83);
    send(scene, "switch-display", 82);
    EXPECT_EQ(scene->method, nullptr);
    EXPECT_STREQ(next->dynamic_method, "tracing-disp");
    EXPECT_EQ(reinterpret_cast<TIMESCENE *>(beyond)->dynamic_method, nullptr);
}

} // namespace
