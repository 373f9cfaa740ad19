// Surfaces and curves from formulas and from the built-in maps.
#include "devices/recording_device.hh"
#include "objects.hh"
#include "surfaces/computed.hh"
#include "zolpa/surfaces.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr TaskKind surface_formulas = {"explicit", &Explicit, ".ex"};
constexpr TaskKind curve_formulas = {"curve", &Time_Curve, ".cv"};
using Parametrised = Computed<EXPLICIT, surface_formulas>;
using Curve = Computed<TIME_CURVE, curve_formulas>;

// 5 by 3 points over [0, 2] x [0, 1].
std::string task(const std::string &parameters, const std::string &formulas, int frames = 1)
{
    return format("EXPLICIT; 0; %d; %s 1; 1; 0; 3; 3; 1; 0; 0; 0; 2; 1; %s", frames,
                  parameters.c_str(), formulas.c_str());
}

TRIANG1D *polygon_of(const Curve &curve, int frame)
{
    return send(curve->geometry->object, "get-frame-pre-obj", frame);
}

#define EXPECT_POINT(p, ...) EXPECT_LT(length((p)-Vec3(__VA_ARGS__)), 1e-9)

} // namespace

TEST(Explicit, HasTheGridThatASearchWouldFind)
{
    const Parametrised sheet("graphs", task("0; 1; 3;", "x; y; a*x*y;"));
    EXPECT_POINT(point_at(sheet.grid(), 11), 1.5, 1, 4.5);
    EXPECT_POINT(point_at(sheet.grid(&EXPLICIT::domain), 11), 1.5, 1, 0);
    for (GEOM2D *grid : {sheet.grid(), sheet.grid(&EXPLICIT::domain)}) {
        ASSERT_EQ(grid->number_of_elements, 16);
        EXPECT_TRUE(is_consistent(grid));
        EXPECT_EQ(std::vector(grid->vertex[0], grid->vertex[0] + 3), std::vector({0, 3, 1}));
        const std::vector<int> sides[] = {
            {2, 1, 0}, {0, 3, 6, 9, 12}, {12, 13, 14}, {14, 11, 8, 5, 2}};
        for (int side = 0; side < 4; side++) {
            const BND_CURVE *curve = curve_at(grid, side);
            EXPECT_EQ(std::vector(curve->vertex, curve->vertex + curve->number_of_points),
                      sides[side]);
            EXPECT_EQ(point_at(curve, 1), point_at(grid, sides[side][1]));
        }
    }
    const double *storage = sheet.grid()->x;
    send(sheet, "compute-send");
    EXPECT_EQ(sheet.grid()->x, storage);
    sheet->domain_parm->num_u_lines[0] = 40;
    EXPECT_TRUE(send(sheet, "compute-send"));
    EXPECT_EQ(sheet.grid()->number_of_points, 79 * 3);
    EXPECT_TRUE(is_consistent(sheet.grid()));
}

TEST(Explicit, BuiltInMapsSatisfyTheirEquations)
{
    auto lifted = [](const Vec3 &p, int i) {
        VEC4 q;
        g_proj_stereo_inv(q, p);
        return q[i];
    };
    const struct {
        const char *name, *parameters;
        std::function<double(const Vec3 &p, double u, double v)> residual;
    } maps[] = {
        {"kat_hel", "0; 1; 0;", [](auto p, auto...) { return hypot(p[0], p[1]) - cosh(p[2]); }},
        {"kat_hel", "0; 1; 1;",
         [](auto p, double u, double v) {
             return length(p - Vec3(sinh(v) * cos(u), sinh(v) * sin(u), u));
         }},
        {"graph", "0; 2; 3; 0.5;",
         [](auto p, auto...) { return std::hypot(p[0] - 2, (p[1] - 2) / 0.5, p[2] / 3) - 1; }},
        {"hopftorus", "0; 1; 0.6;",
         [=](auto p, auto...) { return hypot(lifted(p, 0), lifted(p, 3)) - sin(0.6); }},
        {"s3wendel", "0; 1; 2;",
         [=](auto p, double u, auto) {
             return hypot(lifted(p, 0) * cos(2 * u) - lifted(p, 3) * sin(2 * u),
                          lifted(p, 1) * sin(u) - lifted(p, 2) * cos(u));
         }},
        {"smyth", "1; 2; 3; 2; 1;",
         [](auto p, double u, double v) {
             return u * v > 0 ? hypot(p[0] / u + p[1] / v - 2, p[2] - p[0] * v * tan(1)) : p[2];
         }},
        {"theta_shift", "0; 1; 1.4142135623730951;", // at u = 0 the angle is pi
         [](auto p, double u, double v) {
             const double s = pi * u / sqrt(2), sine2 = sin(s) * sin(s);
             return std::hypot(cos((p[1] - p[0]) / 2) * (1 + sine2) + cos(s) - sqrt(2) * sine2,
                               p[0] - pi * u, p[2] - v);
         }}};
    for (const auto &[name, parameters, residual] : maps) {
        const Parametrised surface(name, task(parameters, "0; 0; 0;"));
        ASSERT_EQ(surface.grid()->number_of_points, 15) << name << surface.output;
        for (int k = 0; k < 15; k++)
            EXPECT_NEAR(residual(point_at(surface.grid(), k), k / 3 * 0.5, k % 3 * 0.5), 0, 1e-9)
                << name;
    }
    const Parametrised turning("graph", task("0; 2; 1; 0;", "0; 0; 0;", 5));
    send(turning, "set-frame", 1);
    EXPECT_POINT(point_at(turning.grid(), 0), -2, 3, 0);
}

TEST(Explicit, FormulasGiveTheSameForAGridAsForEachPoint)
{
    for (const char *formulas :
         {"a; -x; y^3;", "(1+x)^(y-a); 2^y/(1+x*y); pi*exp(-x)*sin(x+y)-.5;"}) {
        const Parametrised sheet("sheet", task("0; 1; 3;", formulas));
        sheet->domain_parm->num_u_lines[0] = 33; // two bands of rows, and one more row
        ASSERT_TRUE(send(sheet, "compute-send")) << sheet.output;
        GEOM2D *grid = sheet.grid(), *plane = sheet.grid(&EXPLICIT::domain);
        for (int k = 0; k < grid->number_of_points; k++) {
            const Vec3 at_once = point_at(grid, k);
            send(sheet, "compute-explicit", grid, k, plane->x[k], plane->y[k]);
            ASSERT_EQ(point_at(grid, k), at_once) << formulas << k;
        }
    }
}

TEST(Explicit, FollowsItsRulersAndKeepsTheLastGoodSurface)
{
    Parametrised sheet("sheet", task("0; 1; 1;", "x; y; sqrt(a)*x;"));
    sheet.move(sheet->time_parm->double_ruler[0], 4);
    EXPECT_POINT(point_at(sheet.grid(), 14), 2, 1, 4);
    sheet.move(sheet->domain_parm->u_max_ruler[0], 1.5);
    EXPECT_POINT(point_at(sheet.grid(), 14), 1.5, 1, 3);
    sheet.move(sheet->time_parm->double_ruler[0], -1);
    EXPECT_TRUE(sheet.said("no finite point")) << sheet.output;
    EXPECT_POINT(point_at(sheet.grid(), 14), 1.5, 1, 3);

    Parametrised copy = send(sheet, "hardcopy");
    EXPECT_FALSE(copy.compute());
    EXPECT_TRUE(copy.said("no coordinate functions")) << copy.output;
    EXPECT_TRUE(Parametrised("smyth", task("0; 1; 1;", "0; 0; 0;")).said("needs 1 integer and 2"));
    EXPECT_FALSE(Parametrised("sheet", task("0; 1; 1;", "x; y; b;")).was_read);
}

TEST(Explicit, UsesTheArgumentMapAndTheMapOfASubclass)
{
    const Parametrised disc("disc", task("0; 0;", "x; y; x;"));
    disc->compute_arg = [](EXPLICIT *, int, double u, double v) { return COMPLEX{-v, u}; };
    send(disc, "compute-send");
    EXPECT_POINT(point_at(disc.grid(), 14), -1, 2, -1);

    CLASS *isa = send(Explicit, "new-class", "Lifted", sizeof(EXPLICIT));
    void *(*lift)(GEOM2D *, int, double, double) = [](GEOM2D *grid, int k, double u, double v) {
        Self<EXPLICIT> self(on_instance);
        send(self, "^compute-explicit", grid, k, u, v);
        grid->z[k] += 10;
        return self.done();
    };
    send(isa, "add-method", "compute-explicit", lift);
    Parametrised lifted = send(isa, "new-instance", "wave");
    lifted.read(source_path("examples/tasks/"));
    EXPECT_POINT(point_at(lifted.grid(), 0), -2 * pi, -2, 10);
}

TEST(Explicit, EveryExampleIsComputedAndDrawnByItsLines)
{
    for (const auto &entry : std::filesystem::directory_iterator(source_path("examples/tasks"))) {
        if (entry.path().extension() != ".ex") continue;
        const Parametrised surface(entry.path().stem().string());
        EXPECT_FALSE(surface.said("ERROR") || surface.said("dstrbn")) << surface.output;
        RecordingDevice device;
        send(surface, "lines-disp");
        const parametric::Shape shape(surface->domain_parm, 0);
        EXPECT_EQ(int(device.patches.size()), shape.u.cells() * shape.v.cells()) << entry.path();
    }
}

TEST(TimeCurve, RunsFromMinToMaxInEveryFrame)
{
    Curve curve("line", "GEOMETRY; 1; 3; 1; 1; 2; 0.5; 5; 4+t; 0; x; i*x+a; t/sqrt(a);");
    ASSERT_TRUE(curve.was_read) << curve.output;
    EXPECT_EQ(curve->frame, 1);
    ASSERT_EQ(polygon_of(curve, 2)->number_of_points, 5);
    EXPECT_POINT(point_at(polygon_of(curve, 0), 1), 3, 6.5, 0);
    EXPECT_POINT(point_at(polygon_of(curve, 2), 0), 5, 10.5, sqrt(2));
    EXPECT_POINT(point_at(polygon_of(curve, 2), 4), 0, 0.5, sqrt(2));

    curve.move(curve->curve_parm->max_ruler, 4.5); // where min is at this time
    EXPECT_POINT(point_at(polygon_of(curve, 1), 2), 4.5, 9.5, sqrt(0.5));
    curve.move(curve->time_parm->double_ruler[0], -1);
    EXPECT_TRUE(curve.said("no finite point")) << curve.output;
    EXPECT_POINT(point_at(polygon_of(curve, 1), 2), 4.5, 9.5, sqrt(0.5));

    CHAIN *state;
    EXPECT_NE(printed(2, [&] { state = send(curve, "get-object", nullptr, 1.5); }), "");
    EXPECT_NEAR(reinterpret_cast<TRIANG1D *>(state->object)->x[0], 5, 1e-9);
    send(state, "delete");
    EXPECT_EQ(static_cast<CHAIN *>(send(curve, "get-object", state, 0.0)), state);
}

TEST(TimeCurve, TakesItsDistributionFromTheDirectoryOfItsFile)
{
    Curve curve("lissajous");
    const ScratchDirectory directory;
    directory.make({"tasks/"});
    std::ofstream("tasks/lissajous.cv") << "GEOMETRY; 0; 1; 0; 0; 3; 0; 1; x; 0; 0;";
    T_FUN *cubic = send(T_Fun, "new-instance", "cubic");
    send(cubic, "compile", "t+t*t*t", "t");
    double t;
    SPLINE1D *spline = send(cubic, "fun2spline", &t, 0.0, 1.0, 5, "spline", nullptr);
    send(spline, "write", "tasks/lissajous_dstrbn");
    send(spline, "delete");
    send(cubic, "delete");
    curve.read("tasks/");
    const double half = 0.6823278 / 2; // of the root of t + t^3 = 1
    EXPECT_NEAR(polygon_of(curve, 0)->x[1], half + half * half * half, 0.01) << curve.output;
}

TEST(TimeCurve, RefusesBadFilesAndLeavesNoRulerBehind)
{
    const int rulers = count(Function_Ruler);
    const std::pair<const char *, const char *> cases[] = {
        {"GAUSS;", "unknown task"},
        {"GEOMETRY; 0; 1; 0; 0; 1;", "error in reading num_of_points"},
        {"GEOMETRY; 0; 100; 0; 0; 2000000000;", "error in reading num_of_points"},
        {"GEOMETRY; 0; 1; 0; 1; 2; 9; 0; x;", "can't read maximum"},
        {"GEOMETRY; 0; 1; 0; 1; 2; 9; 0; 1; x; x; b;", "can't read coordinate functions"}};
    for (const auto &[text, complaint] : cases) {
        Curve curve("bad", text);
        EXPECT_TRUE(!curve.was_read && curve.said(complaint)) << text << curve.output;
        EXPECT_FALSE(curve.compute());
    }
    EXPECT_EQ(count(Function_Ruler), rulers);
}
