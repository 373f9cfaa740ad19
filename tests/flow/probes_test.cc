// The probes, with prepared picks, against functions that are known in closed form.
#include <sstream>

#include "flow/flows.hh"
#include "kernel/system/text.hh"
#include "mesh/reference_mesh.hh"
#include "scratch_directory.hh"
#include "zolpa/fe/functions.h"
#include "zolpa/mesh/search.h"
#include "zolpa/widgets/texts.h"

using namespace zl;
using namespace zl::test;

namespace
{

RecordingDevice *second_window; // NULL when none can be opened

void *open_second_window(const char *name)
{
    Self<CLASS> self(on_class);
    if (strcmp(name, "graphicout") != 0) return self.done(send(self, "^new-instance", name));
    if (second_window) second_window->dev->refcount++;
    return self.done(second_window ? second_window->dev : nullptr);
}

void *from_1_to_3(double *first, double *last)
{
    Self<INSTANCE> self(on_instance);
    *first = 1, *last = 3;
    return self.done();
}

constexpr Pick middle = {0, 0, G_PICK_MIDDLE}, right = {0, 0, G_PICK_RIGHT};
constexpr Pick beside = {-0.9, -0.9, G_PICK_LEFT};
constexpr Pick left(double x, double y)
{
    return {x, y, G_PICK_LEFT};
}

double linear(const double *p, double time = 1)
{
    return time * (p[0] + 2 * p[1] + 4 * p[2]);
}

void add_linear(ReferenceMesh &reference)
{
    reference.add_function("f", 1, [](auto p, double t, double *f) { *f = linear(p, t ? t : 1); });
}

template <class Fe, class Function> void give_values(Fe *fe, Function function, double time)
{
    fe->f = function;
    fe->dimension_of_value = fe->polynomial_order = 1;
    fe->size_of_data = fe->number_of_points * sizeof(double);
    fe->data = g_mem_alloc(fe->size_of_data);
    for (int i = 0; i < fe->number_of_points; i++)
        static_cast<double *>(fe->data)[i] = linear(point_at(fe, i), time);
}

// On the unit square, and on a solid whose section at z = 0 is that square.
Reply finite_elements(int dimension, double time = 1)
{
    using Map = double (*)(double, double);
    FE2D *square = send(Fe2d, "explicit", "square", Map([](double u, double) { return u; }),
                        Map([](double, double v) { return v; }), nullptr, 0.0, 1.0, 0.0, 1.0, 4, 4);
    give_values(square, fe2d_function, time);
    if (dimension == 2) return Reply(square);
    FE3D *solid = send(square, "shift", "solid", 1, 1.0);
    send(square, "delete");
    for (int i = 0; i < solid->number_of_points; i++) solid->z[i] -= 0.25;
    if (solid->data) g_mem_free(solid->data, solid->size_of_data);
    give_values(solid, fe3d_function, time);
    return Reply(solid);
}

std::string contents(const char *path)
{
    return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
}

// The lines of a table that begin with a number.
std::vector<std::vector<double>> rows_of(const char *path)
{
    std::vector<std::vector<double>> rows;
    std::ifstream file(path);
    for (std::string line; getline(file, line);) {
        std::istringstream numbers(line);
        std::vector<double> row(std::istream_iterator<double>(numbers), {});
        if (!row.empty()) rows.push_back(row);
    }
    return rows;
}

std::string texts_in(const ITEM *item)
{
    if (g_has_superclass(item, Textmessage)) {
        const char *text = reinterpret_cast<const TEXTMESSAGE *>(item)->text;
        return std::string(text ? text : "") + "\n";
    }
    std::string texts;
    if (g_has_superclass(item, Group))
        for (ITEM *member = reinterpret_cast<const GROUP *>(item)->first_item; member;
             member = member->next_item)
            texts += texts_in(member);
    return texts;
}

// Of all layers that have ever been made.
std::string layer_texts()
{
    std::string texts;
    for (INSTANCE *layer = Layer->first_instance; layer; layer = layer->next)
        texts += texts_in(reinterpret_cast<ITEM *>(layer));
    return texts;
}

class Probes : public Flows
{
protected:
    Probes()
    {
        g_project_use("probe", 1);
        g_probe_fineness = 4;
        [[maybe_unused]] static const bool are_added =
            send(device->isa, "add-method", "new-instance", open_second_window) &&
            send(GenMesh, "add-method", "get-times", from_1_to_3);
        second_window = &plot;
        send(device.dev, "set-stddev");
        references = plot->refcount;
    }
    ~Probes() override
    {
        EXPECT_EQ(standard_graphic_device, device.dev);
        EXPECT_EQ(plot->refcount, references) << "the second window is still open";
        EXPECT_TRUE(device.picks.empty());
    }

    template <class... Arguments>
    std::string tell(const void *object, const char *method, std::deque<Pick> picks,
                     Arguments... arguments)
    {
        device.picks = picks;
        plot.forget();
        std::string errors;
        const std::string output = printed(
            1, [&] { errors = printed(2, [&] { answer = send(object, method, arguments...); }); });
        return output + errors;
    }

    // The scene appears at half its size, turned by a quarter: (x, y) at (0.1 - y / 2, x / 2).
    void turn_scene()
    {
        const MATRIX44 matrix = {{0, -0.5, 0, 0.1}, {0.5, 0, 0, 0}, {0, 0, 0.5, 0}, {0, 0, 0, 1}};
        memcpy(scene->matrix, matrix, sizeof matrix);
        scene->matrix_flag = G_MATRIX_MODEL;
    }
    static Pick turned_pick(double x, double y, int button = G_PICK_LEFT)
    {
        return {0.1 - y / 2, x / 2, button};
    }

    void show_source(void *source)
    {
        show(source, nullptr, TimeScene);
        reinterpret_cast<TIMESCENE *>(scene.get())->time = 1;
        flow::present_object(scene);
    }
    void show_series(std::initializer_list<double> times)
    {
        Made<TIMESTEP> series;
        for (const double time : times) {
            const Made<INSTANCE> state = finite_elements(2, time);
            if (series)
                send(series, "put", state.get(), nullptr, time);
            else
                series = send(TimeStep, "put", state.get(), nullptr, time);
        }
        show_source(series);
    }

    // The points of the plot's lines that have a colour.
    std::vector<Vec3> plotted(const Vec3 &color) const
    {
        std::vector<Vec3> points;
        for (const auto &line : plot.lines)
            if (length(line.color - color) == 0) points.push_back(line.to);
        return points;
    }

    ScratchDirectory directory;
    RecordingDevice plot;
    int references;
};

} // namespace

TEST_F(Probes, PointsShowTheirValues)
{
    ReferenceMesh square({.shape = quadrilaterals, .cells = 1});
    add_linear(square);
    tell(square.mesh, "point-probe-send", {left(0.25, 0.5), middle, right});
    EXPECT_SAYS(layer_texts(), "z    : 0\ny    : 0.5\nx    : 0.25\n");
    EXPECT_SAYS(layer_texts(), "1. local coordinate   : 0.5\n0. local coordinate   : 0.25\n"
                               "eindex    : 0\nvalue[0]   : 1.25\n");

    // The panel grows, and keeps its size.
    square.add_function("v", 2, [](auto p, double, double *v) { v[0] = p[1], v[1] = -p[0]; });
    tell(square.mesh, "point-probe-send", {left(0.25, 0.5), right});
    EXPECT_SAYS(layer_texts(), "value[1]   : -0.25\nvalue[0]   : 0.5\n");
    send(square.mesh, "select-function", "probe", "f");
    tell(square.mesh, "point-probe-send", {left(0.25, 0.5), beside, right});
    EXPECT_SAYS(layer_texts(), "eindex    : NO ELEMENT\nvalue[1]   :\nvalue[0]   : ----------\n");

    ReferenceMesh cube({.shape = tetrahedra, .levels = 1, .low = -0.3});
    add_linear(cube);
    tell(cube.mesh, "point-probe-send", {left(0.1, 0.1), left(0.5, 0.125), right});
    EXPECT_SAYS(layer_texts(), "value[0]   : 0.75\n");
    EXPECT_EQ(square.outstanding() + cube.outstanding(), 0);

    for (const int dimension : {2, 3}) {
        const Made<INSTANCE> function = finite_elements(dimension, dimension);
        show(function);
        turn_scene();
        tell(scene, "point-probe-send", {turned_pick(0.3, 0.6), right});
        EXPECT_SAYS(layer_texts(), "y    : 0.600000\nx    : 0.300000\n");
        EXPECT_SAYS(layer_texts(), format("value[0]   : %f\n", 1.5 * dimension));
    }
}

TEST_F(Probes, LinesOnEveryKindOfObjectAndInTurnedScenes)
{
    ReferenceMesh square({.shape = mixed_2d, .cells = 5}), cube({.shape = prisms, .low = -0.3});
    ReferenceMesh refined_square({.levels = 2}), refined_cube({.shape = hexahedra, .levels = 1});
    for (ReferenceMesh *mesh : {&square, &cube, &refined_square, &refined_cube}) add_linear(*mesh);
    const Made<INSTANCE> fe2d = finite_elements(2), fe3d = finite_elements(3);
    const std::tuple<void *, Pick, Pick> cases[] = {{square.mesh, right, middle},
                                                    {cube.mesh, right, middle},
                                                    {refined_square.mesh, right, middle},
                                                    {refined_cube.mesh, right, middle},
                                                    {fe2d, right, middle},
                                                    {fe3d, middle, right}};
    const auto expect_line = [&] {
        const auto rows = rows_of("curve.tab");
        ASSERT_EQ(rows.size(), 4u);
        for (int i = 0; i < 4; i++) {
            EXPECT_NEAR(rows[i][0], 0.25 * i, 1e-6);
            EXPECT_NEAR(rows[i][1], 0.5 + 0.55 * i, 1e-6);
        }
        std::filesystem::remove("curve.tab");
    };
    for (const auto &[object, accept, exit] : cases) {
        SCOPED_TRACE(static_cast<INSTANCE *>(object)->isa->name);
        const Pick a = left(0.1, 0.2), b = left(0.55, 0.8);
        tell(object, "line-probe-send", {a, b, exit});
        tell(object, "line-probe-send", {a, accept});
        EXPECT_FALSE(std::filesystem::exists("curve.tab"));
        EXPECT_EQ(plot.frames, 0);

        EXPECT_SAYS(tell(object, "line-probe-send", {b, a, a, beside, b, accept, beside}),
                    "point is not in domain");
        expect_line();

        show(object);
        turn_scene();
        tell(scene, "line-probe-send",
             {turned_pick(0.1, 0.2), turned_pick(0.55, 0.8), middle, right});
        expect_line();
    }
    for (ReferenceMesh *mesh : {&square, &cube, &refined_square, &refined_cube})
        EXPECT_EQ(mesh->outstanding(), 0);
}

TEST_F(Probes, PlotAndTableOfACurve)
{
    ReferenceMesh square;
    square.add_scalar("f", [](const double *p) { return 4 * p[0] - 1; });
    const Made<TRIANG1D> curve = polygon({{0, 0.5, 0}, {0.25, 0.5, 0}, {1, 0.5, 0}});
    show(square.mesh, curve);
    tell(scene, "curve-probe-send", {{0, 0, 'a'}, right});
    EXPECT_EQ(contents("curve.tab"), "#x = 0.000000 y = 0.500000 \n#x = 0.250000 y = 0.500000 \n"
                                     "#x = 1.000000 y = 0.500000 \n#arc-length data\n"
                                     "0.000000 -1.000000\n0.250000 0.000000\n1.000000 3.000000\n");
    EXPECT_AT(plot.lines[0].from, Vec3(-0.76, -0.8, 0), 1e-12);
    EXPECT_AT(plot.lines[1].to, Vec3(0.84, 0.8, 0), 1e-12);
    EXPECT_AT(plot.lines[2].to, Vec3(0.9, -0.4, 0), 1e-12) << "the axis";
    EXPECT_EQ(plot.texts[0].text + plot.texts[1].text, "min = -1.000max = 3.000");

    // Small units keep their digits.
    square.add_scalar("g", [](const double *p) { return 1.25e-6 * p[0]; });
    plot.texts.clear();
    tell(scene, "curve-probe-send", {right});
    EXPECT_SAYS(contents("curve.tab"),
                "0.000000 0.000000\n0.250000 3.125e-07\n1.000000 1.25e-06\n");
    EXPECT_EQ(plot.texts[0].text + plot.texts[1].text, "min = 0.000max = 1.25e-06");

    // A norm, a point outside, and no window.
    square.add_function("v", 2, [](auto, double, double *v) { v[0] = 3, v[1] = -4; });
    curve->x[1] = 7;
    second_window = nullptr;
    EXPECT_SAYS(tell(scene, "curve-probe-send", {right}), "Cant't open second graphicwindow");
    EXPECT_SAYS(contents("curve.tab"), "0.000000 5.000000\n7.000000 -1.000000\n13.000000 5.0");
}

TEST_F(Probes, CurvesThatFailEndCleanly)
{
    const Made<FE2D> zero = finite_elements(2, 0);
    const Made<TRIANG1D> dot = polygon({{0.5, 0.5, 0}}), away = polygon({{0.5, 0.5, 0}, {2, 0, 0}});
    EXPECT_SAYS(tell(zero, "probe", {}, nullptr), "No Triang1d found");
    EXPECT_SAYS(tell(zero, "probe", {}, away.get()), "point is not in domain");
    EXPECT_FALSE(answer || std::filesystem::exists("curve.tab"));

    directory.make({"curve.tab/"});
    EXPECT_EQ(tell(zero, "probe", {right}, dot.get()), "Can't open file curve.tab");
    EXPECT_AT(plot.lines[0].to, Vec3(-0.76, -0.8, 0), 1e-12);

    zero->f = nullptr;
    EXPECT_SAYS(tell(zero, "probe", {}, dot.get()), "No fe->function");
    EXPECT_SAYS(tell(zero, "point-probe-send", {}), "No fe->function");
}

TEST_F(Probes, SeriesAlongALine)
{
    show_series({0, 0.5, 1});
    turn_scene();
    send(device.dev, "set-grid-patch", G_PATCH);
    const Pick a = turned_pick(0.1, 0.2), b = turned_pick(0.9, 0.2);
    tell(scene, "line-probe-send", {a, b, middle, middle});
    EXPECT_FALSE(std::filesystem::exists("curve.tab")) << "only the right button writes it";
    tell(scene, "line-probe-send", {a, b, middle, right});
    EXPECT_SAYS(contents("curve.tab"), "#x = 0.700000 y = 0.200000\n#arclength time    data\n"
                                       "0.000000 0.000000 0.000000 \n0.000000 0.500000 0.250000 \n"
                                       "0.000000 1.000000 0.500000 \n\n#arclength");
    ASSERT_EQ(plot.patches.size(), 3 * 2u);
    EXPECT_AT(plot.patches[0].vertices[1].position, Vec3(-0.05, 1.4 * 0.25 / 1.1 - 0.8, -0.6),
              1e-6);
    EXPECT_AT(plot.patches[5].vertices[2].position, Vec3(0.7, 0.6, 0.8), 1e-6);
    EXPECT_EQ(plot.texts.at(1).text, "max = 1.100");

    EXPECT_SAYS(tell(scene, "curve-probe-send", {}), "no triang1d found");
    const Made<TRIANG1D> away = polygon({{0.5, 0.5, 0}, {2, 0, 0}});
    EXPECT_SAYS(tell(scene, "probe", {}, away.get()), "point is not in domain");
    show_series({1});
    EXPECT_SAYS(tell(scene, "probe", {}, away.get()), "number_of_timesteps <= 1");
}

TEST_F(Probes, SeriesAtPoints)
{
    show_series({1, 2, 4});
    turn_scene();
    tell(scene, "point-probe-send",
         {middle, beside, turned_pick(0.9, 0.9), turned_pick(0.1, 0.2), middle, middle,
          turned_pick(0.5, 0.25), right});
    EXPECT_EQ(contents("point.tab"), "#picked point\n#x = 0.100000 y = 0.200000 \n#time     data\n"
                                     "1.000000 0.500000\n2.000000 1.000000\n4.000000 2.000000\n\n");
    EXPECT_AT(plotted({1, 0, 0}).back(), Vec3(0.84, 0.8, 0), 1e-9);

    std::deque<Pick> twelve;
    for (int i = 1; i <= 12; i++) twelve.insert(twelve.end(), {turned_pick(0.05 * i, 0.1), middle});
    tell(scene, "point-probe-send", twelve);
    const auto rows = rows_of("point.tab");
    ASSERT_EQ(rows.size(), 30u);
    EXPECT_NEAR(rows[3][1], 0.8, 1e-6) << "the twelfth";
    EXPECT_NEAR(rows[6][1], 0.35, 1e-6) << "the third";
}

TEST_F(Probes, MeshAtPointsOverTime)
{
    ReferenceMesh cube({.shape = tetrahedra, .levels = 1, .low = -0.3});
    add_linear(cube);
    show_source(cube.mesh);
    turn_scene();
    tell(scene, "point-probe-send", {right, beside, right, turned_pick(0.1, 0.2), middle});
    EXPECT_FALSE(std::filesystem::exists("curve.tab"));

    flow::present_object(scene);
    tell(scene, "point-probe-send",
         {turned_pick(0.1, 0.2), right, turned_pick(0.5, 0.25), right, middle});
    EXPECT_SAYS(layer_texts(), "F = 1.000000\nF : f\n") << "the value at the time of the picture";
    EXPECT_SAYS(contents("curve.tab"), "# Function:  f\n# Point:     ( 0.500000, 0.250000, ");
    EXPECT_SAYS(contents("curve.tab"), "# usage in gnuplot: plot 'curve.tab' with lines\n"
                                       "           1             1\n         1.5           1.5\n");
    EXPECT_AT(plotted({0, 1, 0}).back(), Vec3(0.85, 0, 0), 1e-9);
    EXPECT_AT(plotted({1, 0, 0}).back(), Vec3(0.85, 0.8, 0), 1e-9);
    EXPECT_EQ(reinterpret_cast<TIMESCENE *>(scene.get())->object_time, 3);

    // As from a window that has been closed: nothing but the right button.
    tell(scene, "point-probe-send", {});
    EXPECT_EQ(cube.outstanding(), 0);
    scene = {};
}

TEST_F(Probes, MeshAlongACurveOverTime)
{
    ReferenceMesh square;
    add_linear(square);
    show_source(square.mesh);
    const Made<TRIANG1D> curve = polygon({{0, 0.5, 0}, {0.5, 0.5, 0}});
    send(add_scene_behind(scene, "curve"), "set-object", curve.get());
    tell(scene, "curve-probe-send", {right});
    EXPECT_SAYS(contents("curve.tab"),
                "# Function:  f\n# usage in gnuplot: splot 'curve.tab' with lines\n"
                "0.000000 1.000000  1.000000\n0.500000 1.000000  1.500000\n\n0.000000 1.5");
    EXPECT_EQ(rows_of("curve.tab").back(), (std::vector{0.5, 3.0, 4.5}));
    EXPECT_EQ(plot.lines.size(), 9 + 5 + 2 * 4u) << "axes and a wire frame";

    std::filesystem::remove("curve.tab");
    curve->x[1] = 2;
    EXPECT_SAYS(tell(scene, "curve-probe-send", {}), "point out of domain");
    EXPECT_FALSE(plot.frames || std::filesystem::exists("curve.tab"));
    EXPECT_EQ(square.outstanding(), 0);
    scene = {};
}

TEST_F(Probes, FluxThroughPlanes)
{
    struct Case {
        Vec3 normal;
        double distance, forward, backward;
    };
    // The density is 2 and the velocity (1, y - 1/2, x - 1/2), in the unit cube.
    const Case cases[] = {{{1, 0, 0}, 0.3, 2, 0},       {{-5, 0, 0}, -1.5, 0, 2},
                          {{1, 0, 0}, 0.5, 2, 0},       {{0, 1, 0}, 0.25, 0, 0.5},
                          {{0, 0, 1}, 0.6, 0.25, 0.25}, {{1, 1, 1}, 1.5, 1.5, 0},
                          {{1, 1, 0}, 1, 2, 0},         {{1, 0, 0}, 1.5, 0, 0}};
    for (const MeshOptions &options :
         {MeshOptions{.shape = tetrahedra}, MeshOptions{.shape = pyramids},
          MeshOptions{.shape = mixed_3d, .cells = 4},
          MeshOptions{.shape = tetrahedra, .cells = 1, .levels = 2}}) {
        ReferenceMesh cube(options);
        auto *density = cube.add_scalar("density", [](const double *) { return 2; });
        auto *velocity = cube.add_function("velocity", 3, [](auto p, double, double *v) {
            v[0] = 1, v[1] = p[1] - 0.5, v[2] = p[0] - 0.5;
        });
        double forward, backward;
        for (const Case &plane : cases) {
            ASSERT_TRUE(send(cube.mesh, "integrate-clip", density, velocity, plane.normal.v,
                             plane.distance, &forward, &backward));
            EXPECT_NEAR(forward, plane.forward, 1e-8) << &plane - cases;
            EXPECT_NEAR(backward, plane.backward, 1e-8) << &plane - cases;
        }
        cube.add_scalar("set", [](const double *) { return -1; }, {.slope = 0});
        send(cube.mesh, "select-function", "DAT set", "set");
        send(cube.mesh, "integrate-clip", density, velocity, cases->normal.v, 0.3, &forward,
             &backward);
        EXPECT_EQ(forward, 0);
        EXPECT_SAYS(tell(cube.mesh, "integrate-clip", {}, velocity, velocity, cases->normal.v, 0.3,
                         &forward, &backward),
                    "density must be scalar");
        EXPECT_EQ(cube.outstanding(), 0);
    }
}

TEST_F(Probes, FluxConvergesWithTheLevel)
{
    ReferenceMesh cube({.shape = hexahedra, .cells = 1, .levels = 4});
    auto *density = cube.add_scalar("density", [](const double *p) { return 3 * p[1] * p[1]; });
    auto *velocity =
        cube.add_function("velocity", 3, [](auto, double, double *v) { v[0] = v[1] = v[2] = 1; });
    double forward, backward;
    send(cube.mesh, "integrate-clip", density, velocity, Vec3(1, 0, 0).v, 0.3, &forward, &backward);
    EXPECT_NEAR(forward, 1, 0.003);
}

TEST_F(Probes, FluxFollowsCurvedRefinement)
{
    const auto bend = [](double *p) { p[2] += p[0] * p[0]; };
    ReferenceMesh cube({.shape = hexahedra, .cells = 1, .levels = 4, .low = -1, .bend = bend});
    auto *density = cube.add_scalar("density", [](const double *) { return 1; });
    auto *velocity =
        cube.add_function("velocity", 3, [](auto, double, double *v) { v[0] = v[1] = v[2] = 1; });
    double forward, backward;
    // All coarse vertices lie at 0 or above; the finest reach down to -1.
    send(cube.mesh, "integrate-clip", density, velocity, Vec3(0, 0, 1).v, -0.25, &forward,
         &backward);
    EXPECT_NEAR(forward, 4 * std::sqrt(0.75), 0.02);
}

TEST_F(Probes, FluxToolAndItsSeries)
{
    ReferenceMesh cube({.shape = tetrahedra});
    cube.add_function("wind", 3, [](auto, double t, double *v) { v[0] = 2 - t, v[1] = v[2] = 0; });
    cube.add_scalar("air", [](const double *) { return 4; });
    show_source(cube.mesh);
    tell(scene, "integrate-plane-send", {});
    EXPECT_SAYS(tell(scene, "integrate-clip-nopars", {}), "velocity must be 3-dimensional");

    // The plane x + y + z = 1 has the shadow 1/2.
    send(scene->object, "select-function", "vector", "wind");
    tell(scene->object, "integrate-clip-nopars", {});
    EXPECT_SAYS(layer_texts(), "fw:          2 - bw:          0\n");
    tell(scene, "integrate-clip-nopars", {});
    EXPECT_SAYS(contents("curve_back.tab"),
                "# Density:   air\n# Velocity:  wind\n"
                "# Normal:    (          1,          1,          1 )\n# Distance:           1\n"
                "# usage in gnuplot: plot 'curve_back.tab' with lines\n");
    using Rows = std::vector<std::vector<double>>;
    EXPECT_EQ(rows_of("curve_fore.tab"), (Rows{{1, 2}, {1.5, 1}, {2, 0}, {2.5, 0}, {3, 0}}));
    EXPECT_EQ(rows_of("curve_back.tab"), (Rows{{1, 0}, {1.5, 0}, {2, 0}, {2.5, 1}, {3, 2}}));
    EXPECT_AT(plotted({1, 0, 0}).back(), Vec3(0.85, 0.8, 0), 1e-9);
    tell(cube.mesh, "remove-integrate-clip-layer", {});
    EXPECT_SAYS(layer_texts(), "no result\n");
    scene = {};
}

TEST_F(Probes, PolygonsAreMarkedOnTheObject)
{
    for (const int dimension : {2, 3}) {
        const Made<INSTANCE> object = finite_elements(dimension);
        show(object);
        turn_scene();
        const Pick a = turned_pick(0.1, 0.2), last = turned_pick(0.7, 0.6, G_PICK_MIDDLE);
        tell(scene, "mark-polygon-send", {a, a, a, right});
        EXPECT_SAYS(tell(scene, "mark-polygon-send", {a, {-0.9, -0.9, G_PICK_MIDDLE}}),
                    "number of polygon points < 1");
        EXPECT_FALSE(scene->next_scene);

        std::deque<Pick> picks(dimension == 2 ? 1 : 300, a);
        picks.insert(picks.end(), {beside, last});
        tell(scene, "mark-polygon-send", picks);
        ASSERT_TRUE(scene->next_scene);
        const auto *marked = reinterpret_cast<TRIANG1D *>(scene->next_scene->object);
        EXPECT_EQ(marked->number_of_points, dimension == 2 ? 2 : 250);
        EXPECT_AT(point_at(marked, 0), Vec3(0.1, 0.2, 0), 1e-9);
        EXPECT_AT(last_point(marked), Vec3(0.7, 0.6, 0), 1e-9);
        EXPECT_EQ(scene->next_scene->matrix[0][3], 0.1);
    }
}

TEST(ProbeScales, FillTheirIntervals)
{
    double first[] = {2e6, 4e6}, second[] = {3e6, 8e6}, scaled[2][2], min, max;
    double *values[] = {first, second}, *scaled_values[] = {scaled[0], scaled[1]};
    const double a[] = {0, 0}, b[] = {-1, 2};
    double scaled_a[2], scaled_b[2];
    tr_pbe_scale(values, scaled_values, 2, 2, nullptr, a, scaled_a, b, scaled_b, &min, &max);
    EXPECT_EQ(std::pair(min, max), std::pair(2e6, 8e6));
    EXPECT_NEAR(scaled[0][1], -0.1, 1e-6);
    EXPECT_NEAR(scaled_a[1], 0.1, 1e-6);
    EXPECT_NEAR(scaled_b[1], 0.7, 1e-12);
}
