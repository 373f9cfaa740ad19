// What is done to whole surfaces: minimising, conjugating, refining and reflecting their frames.
#include "devices/recording_device.hh"
#include "geom2d/minimise/areas.hh"
#include "geom2d/surface/films.hh"
#include "kernel/objects/sending.hh"
#include "math/linear/box.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa/devices/picking.h"

using namespace zl;
using namespace zl::test;
using surface::links_of;

namespace
{

class Operations : public testing::Test
{
protected:
    Operations()
    {
        g_batch_mode = 1;
        use_without_panels("dual");
        settings = class_named("MinInfo");
        send(settings, "set-loops", 1);
        send(settings, "set-store", 0);
    }
    ~Operations() override { EXPECT_EQ(count(Geom2d), grids_before); }

    template <class... Arguments>
    static bool quietly(const void *receiver, Name message, Arguments... arguments)
    {
        bool done = false;
        printed(1, [&] { done = bool(send(receiver, message, arguments...)); });
        return done;
    }

    // The window shows x and y from -1 to 1.
    void reflect(const Film &film, std::initializer_list<Pick> picks)
    {
        device.picks = picks;
        device.picks.push_back({0, 0, G_PICK_MIDDLE});
        EXPECT_TRUE(quietly(film, "reflect-send"));
    }
    static constexpr Pick accept = {0, 0, G_PICK_RIGHT};

    const int grids_before = count(Geom2d);
    RecordingDevice device;
    CLASS *settings;
};

// In a skew quadrilateral, with a bump.
Geom saddle(double twist, int side = 7)
{
    return patch(side, side, [=](const Vec3 &p) {
        const double bump = 4 * p[0] * (1 - p[0]) * p[1] * (1 - p[1]);
        return Vec3(p[0], p[1], twist * p[0] * p[1] + bump) / 2;
    });
}

double area(const GEOM2D *grid)
{
    return area_of(mesh_of(grid), false);
}

// A step whose later grid is a refinement of its earlier one.
void refine_later_grid(TIMESTEP *step)
{
    GEOM2D *fine = send(step->pre_object, "hardcopy");
    send(std::exchange(step->post_object, reinterpret_cast<INSTANCE *>(fine)), "delete");
    send(fine, "set-rfc-field-send");
    refine(fine);
}

extern "C" void *mark_all()
{
    Self<GEOM2D> self(on_instance);
    send(self, "^set-rfc-field-send");
    for (int e = 0; e < self->number_of_elements; e++) self->refine[e].flag = G_REFINE;
    return self.done();
}

} // namespace

TEST_F(Operations, AStepMinimisesOneFrameAndAVideoAll)
{
    const Film film({saddle(1), saddle(2), saddle(0)});
    const std::vector<Vec3> first = points_in(film.grid(0)), second = points_in(film.grid(1));
    send(film, "set-frame", 1);
    ASSERT_TRUE(quietly(film, "diri-lu-send"));
    EXPECT_EQ(points_in(film.grid(0)), first);
    EXPECT_EQ(points_in(film.grid(film->domain, 1)), second);
    EXPECT_LT(area(film.grid(1)), area(film.grid(film->domain, 1)) - 0.01);

    send(film, "set-time", 0.6);
    ASSERT_TRUE(quietly(film, "diri-sp-cg-vd-send"));
    EXPECT_NEAR(area(film.grid(2)), 0.25, 1e-6);
    EXPECT_EQ(film->frame, 1);
    EXPECT_EQ(*film->time, 0.6);
}

TEST_F(Operations, StoredLoopsBecomeFramesOfFallingArea)
{
    const Film film({saddle(2)});
    send(settings, "set-loops", 3);
    send(settings, "set-store", 1);
    ASSERT_TRUE(quietly(film, "diri-lu-send"));
    ASSERT_EQ(film->num_of_frames, 4);
    EXPECT_EQ(film->frame, 3);
    for (int frame = 1; frame < 4; frame++) {
        EXPECT_LT(area(film.grid(frame)), area(film.grid(frame - 1)));
        EXPECT_EQ(points_in(film.grid(film->domain, frame)), points_in(film.grid(frame - 1)));
    }
}

TEST_F(Operations, AGridThatRefusesEndsTheRunAsAFailure)
{
    const Film film({saddle(1)});
    const std::vector<Vec3> before = points_in(film.grid());
    for (BND_CURVE *curve : curves_of(film.grid())) curve->flags = 0;
    send(settings, "set-loops", 5);
    EXPECT_FALSE(quietly(film, "diri-lu-send"));
    EXPECT_EQ(points_in(film.grid()), before);
}

TEST_F(Operations, ACoarserCopyFollowsItsRefinementIntoTheConjugate)
{
    const Film film({saddle(1)});
    TIMESTEP *step = film.step(film->geometry, 0), *conjugate = film.step(film->conjugate, 0);
    refine_later_grid(step);
    EXPECT_EQ(reported([&] { send(film, "dual-send"); }), "surface_dual: domain unusable");
    send(settings, "set-loops", 8);
    ASSERT_TRUE(quietly(film, "diri-lu-send"));
    ASSERT_TRUE(quietly(film, "dual-send"));
    for (const TIMESTEP *each : {step, conjugate}) {
        const GEOM2D *coarse = as_geom2d(each->pre_object), *fine = as_geom2d(each->post_object);
        ASSERT_EQ(coarse->number_of_points, 49);
        EXPECT_GT(fine->number_of_points, 49);
        std::vector<Vec3> leading = points_in(fine);
        leading.resize(49);
        EXPECT_EQ(points_in(coarse), leading);
        EXPECT_TRUE(is_consistent(coarse));
    }
    EXPECT_NEAR(area(as_geom2d(conjugate->post_object)) / area(as_geom2d(step->post_object)), 1,
                0.02);
}

TEST_F(Operations, ReportsRunThroughTheFramesAndFindWhereAPeriodCloses)
{
    auto with_period = [](double period) { // its curves 1 and 3 lie in planes of constant x
        Geom geom = patch(7, 7, [=](const Vec3 &p) {
            const double x = period * p[0] + std::sin(2 * pi * p[0]) * (1 + p[1]);
            return Vec3(x, p[1], p[1] * p[1] + p[0]);
        });
        for (int c : {0, 2}) geom.curve(c)->flags = 0;
        for (int c : {1, 3}) set_restriction(geom.curve(c), BND_PLANE, Vec3(1, 0, 0), 3);
        return geom;
    };
    const Film periodic({with_period(0.5), with_period(0.2), with_period(-0.2)});
    const std::string periods = printed(1, [&] { send(periodic, "compute-periods-send"); });
    EXPECT_NE(periods.find("zero at   : 0.75000000\n"), std::string::npos) << periods;

    const Film film({sheet(0), patch(3, 3, [](const Vec3 &p) { return 3 * p; })});
    send(film, "set-time", 0.5);
    EXPECT_EQ(printed(1, [&] { send(film, "compute-area-send"); }),
              "\nArea(s) for surface \"film\" of Class Surface:\n0.000 pre : 1.00000000\n"
              "1.000 pre : 9.00000000\n0.500 curr: 4.00000000\n\n");
}

TEST_F(Operations, NeighboursInTimeAreRefinedAlike)
{
    add_method(Geom2d, "set-rfc-field-send", mark_all);
    const struct {
        double time;
        const char *refined; // the earlier and the later grid of each step
    } cases[] = {{1 / 3.0, "xx xx x. .."}, {0.5, ".. .x x. .."}, {1, ".. .. .x xx"}};
    for (const auto &[time, expected] : cases) {
        const Film film({sheet(0), sheet(1), sheet(2), sheet(3)});
        auto pattern = [&] {
            std::string marks;
            for (const TIMESTEP *step : surface::steps_in(film->model)) {
                if (!marks.empty()) marks += ' ';
                for (INSTANCE *grid : {step->pre_object, step->post_object})
                    marks += as_geom2d(grid)->number_of_elements > 8 ? 'x' : '.';
            }
            return marks;
        };
        send(film, "set-time", time);
        quietly(film, "refine-send");
        EXPECT_EQ(pattern(), expected);
        quietly(film, "coarsen-send");
        EXPECT_EQ(pattern(), ".. .. .. ..") << time;
    }
    const Film film({sheet(0), saddle(3, 3)});
    send(film, "display");
    for (int round = 0; round < 2; round++) {
        ASSERT_TRUE(quietly(film, "refine-all-send"));
        send(film, "display");
    }
    ASSERT_EQ(film.grid(1)->number_of_elements, 32);
    EXPECT_EQ(memcmp(film.grid(0)->vertex, film.grid(1)->vertex, 32 * sizeof(INT3)), 0);
    send(Geom2d, "delete-method", "set-rfc-field-send");
}

TEST_F(Operations, FlippedEdgesPassToTheFacingGrid)
{
    auto sheared = [](double by) {
        return patch(4, 4, [=](const Vec3 &p) { return p + Vec3(by * p[1], 0, 0); });
    };
    auto triangles = [](INSTANCE *grid) {
        return std::vector(as_geom2d(grid)->vertex[0], as_geom2d(grid)->vertex[18]);
    };
    int flipped = 0;
    for (double by : {-0.9, 0.9}) {
        const Film film({sheared(by), sheet(1, 4), sheet(2, 4)});
        const TIMESTEP *first = film.step(film->model, 0), *second = film.step(film->model, 1);
        const std::vector<int> before = triangles(first->pre_object);
        ASSERT_TRUE(quietly(film, "equiangulate-send"));
        flipped += triangles(first->pre_object) != before;
        EXPECT_EQ(triangles(second->pre_object), triangles(first->post_object));
        EXPECT_EQ(triangles(second->post_object), before);
        EXPECT_TRUE(is_consistent(as_geom2d(second->pre_object)));
    }
    EXPECT_GT(flipped, 0);
}

TEST_F(Operations, PickedReflectionsOfAllFramesCloseWithoutAGap)
{
    const Film film({saddle(1), saddle(2)});
    reflect(film, {{0.25, 0.25, G_PICK_LEFT}, accept}); // no curve runs there
    ASSERT_EQ(links_of(film->model).size(), 1u);
    reflect(film, {{0.25, 0, G_PICK_LEFT}, accept, {0, 0.25, G_PICK_LEFT}, accept});
    ASSERT_EQ(links_of(film->model).size(), 4u);
    EXPECT_EQ(links_of(film->domain).size(), 1u);
    send(film, "reflect-delete-send");
    ASSERT_EQ(links_of(film->model).size(), 2u);
    reflect(film, {{0, 0.25, G_PICK_LEFT}, accept});
    const double piece = area(film.grid(1));
    ASSERT_TRUE(quietly(film, "close-send"));
    ASSERT_EQ(links_of(film->model).size(), 1u);
    for (int frame : {0, 1}) {
        EXPECT_TRUE(is_consistent(film.grid(frame)));
        EXPECT_EQ(active_curves_of(film.grid(frame)).size(), 4u);
    }
    EXPECT_NEAR(area(film.grid(1)), 4 * piece, 1e-12);
}

TEST_F(Operations, ReflectedCopiesGoOnFittingTheirOriginal)
{
    const Film film({saddle(1)});
    for (BND_CURVE *curve : curves_of(film.grid())) set_restriction(curve, BND_STRAIGHT);
    reflect(film, {{0.25, 0, G_PICK_LEFT}, accept});
    const GEOM2D *piece = film.grid(), *image = film.grid(0, 1);
    for (const char *method : {"refine-global-send", "diri-lu-send", "diri-sp-cg-send",
                               "mollify-send", "center-send", "normalize-send"}) {
        const std::vector<Vec3> before = points_in(piece);
        ASSERT_TRUE(quietly(film, method)) << method;
        EXPECT_NE(points_in(piece), before) << method;
        double gap;
        int direction;
        bnd_dist(curve_at(piece, 0), curve_at(image, 0), &gap, &direction);
        EXPECT_LT(gap, 1e-9) << method;
        EXPECT_NEAR(area(piece) / area(image), 1, 1e-9) << method;
    }
    Box box;
    for (const GEOM2D *grid : {piece, image}) box.widen(grid);
    EXPECT_NEAR(std::ranges::max(box.size().v), 2, 1e-9) << "the whole was scaled";
}

TEST_F(Operations, TheConjugateIsReflectedInAPlaneWhereTheSurfaceTurnsAboutALine)
{
    for (int kind : {REFLECT_AUTOMATIC, REFLECT_LINE}) {
        const Film film({saddle(1)});
        for (BND_CURVE *curve : curves_of(film.grid())) set_restriction(curve, BND_STRAIGHT);
        send(settings, "set-loops", 5);
        ASSERT_TRUE(quietly(film, "diri-lu-send") && quietly(film, "dual-send"));
        film->reflection->type = kind;
        film->reflection->object = REFLECT_ALL | REFLECT_MODEL | REFLECT_CONJUGATE;
        reflect(film, {{0.25, 0, G_PICK_LEFT}, accept});
        ASSERT_EQ(links_of(film->conjugate).size(), 2u);
        const GEOM2D *piece = film.grid(film->conjugate), *image = film.grid(film->conjugate, 0, 1);
        const Vec3 shift = point_at(image, 24) - point_at(piece, 24);
        EXPECT_GT(length(shift), 0.1);
        for (int i = 0; i < 49; i++)
            EXPECT_LT(length(cross(point_at(image, i) - point_at(piece, i), shift)), 1e-12);
        EXPECT_TRUE(
            is_near(point_at(curve_at(image, 0), 3), point_at(curve_at(piece, 0), 3), 1e-3));
    }
}

TEST_F(Operations, ACornerNeedsTwoCurvesThatMeetAndOnlyMarkedPiecesAreReflected)
{
    const Film film({saddle(1)});
    film->reflection->type = REFLECT_POINT;
    film->reflection->object = REFLECT_ALL | REFLECT_MODEL;
    const Pick south = {0.25, 0, G_PICK_LEFT}, north = {0.25, 0.5, G_PICK_LEFT},
               west = {0, 0.25, G_PICK_LEFT};
    reflect(film, {south, accept, north, accept});
    ASSERT_EQ(links_of(film->model).size(), 1u);
    reflect(film, {south, accept, west, accept});
    ASSERT_EQ(links_of(film->model).size(), 2u);
    EXPECT_TRUE(is_near(point_at(film.grid(0, 1), 48), {-0.5, -0.5, -0.5}));

    film->reflection->type = REFLECT_LINE;
    film->reflection->object = REFLECT_MODEL;
    reflect(film, {south, accept, {-0.25, -0.25, G_PICK_LEFT}, accept});
    ASSERT_EQ(links_of(film->model).size(), 3u);
    EXPECT_TRUE(is_near(point_at(film.grid(0, 2), 48), {-0.5, 0.5, 0.5}));
}

TEST_F(Operations, EveryKindOfMirrorKeepsTheCurveOrCornerThatItIsMadeOf)
{
    const Geom small = saddle(0.5); // in the Klein ball
    const Geom sector = patch(7, 7, [](const Vec3 &p) {
        return (0.5 + 0.2 * p[1]) * Vec3(std::cos(p[0]), std::sin(p[0]), 0);
    });
    const struct {
        int kind;
        Geom grid;
        int kept; // a point of curve 0
    } cases[] = {
        {REFLECT_PLANE, patch(7, 7, [](auto p) { return Vec3(p[0], p[0] * p[0], p[1]); }), 4},
        {REFLECT_NORMAL, small, 6},
        {REFLECT_CIRCLE, sector, 4},
        {REFLECT_H3_LINE, small, 4},
        {REFLECT_H3_POINT, small, 6},
        {REFLECT_S3_LINE, clifford_patch(7), 4},
        {REFLECT_S3_PLANE, small, 6}};
    for (const auto &[kind, grid, kept] : cases) {
        const Film film({grid});
        send(film, "display");
        film->reflection->type = kind;
        film->reflection->object = REFLECT_MODEL;
        film->reflection->orientation = 1;
        surface::mark_links(film, REFLECT_SELECTED);
        EXPECT_EQ(printed(1, [&] { send(film, "reflect"); }), "") << kind;
        ASSERT_EQ(links_of(film->model).size(), 2u) << kind;
        const int fixed = grid.curve(0)->vertex[kept];
        EXPECT_TRUE(is_near(point_at(film.grid(0, 1), fixed), grid[fixed], 1e-9)) << kind;
        EXPECT_FALSE(is_near(point_at(film.grid(0, 1), 24), grid[24], 0.01)) << kind;
    }
}

TEST_F(Operations, SmoothingTransformingAndMinimisingInS3ReachAllFrames)
{
    const Film film({saddle(0), saddle(0)});
    const double height = film.grid(1)->z[24];
    ASSERT_TRUE(quietly(film, "mollify-send"));
    EXPECT_LT(film.grid(1)->z[24], height / 2);
    use_without_panels("model");
    MATRIX44 shift;
    g_translate(Vec3(1, 0, 0), shift);
    send(film, "model", &shift[0][0]);
    EXPECT_EQ(film.grid(1)->x[0], 1);

    const Film torus({clifford_patch(7, 0.1), clifford_patch(7, -0.1)});
    const double before = off_clifford_torus(point_at(torus.grid(1), 24));
    quietly(Root, "set-s3-send");
    ASSERT_TRUE(quietly(torus, "diri-r4-cg-vd-send"));
    EXPECT_LT(off_clifford_torus(point_at(torus.grid(1), 24)), 0.9 * before);
}

TEST_F(Operations, DebuggingTellsWhatIsPickedAndEmptyFamiliesRaiseNoComplaint)
{
    const Film film({saddle(1), saddle(2)});
    send(film, "set-time", 0.5);
    device.picks = {{0.25, 0, G_PICK_LEFT}, {0.25, 0, G_PICK_RIGHT}, {0, 0, G_PICK_MIDDLE}};
    const std::string output = printed(1, [&] { send(film, "debug"); });
    EXPECT_NE(output.find("Bnd_Curve Component: 0\n"), std::string::npos) << output;
    EXPECT_NE(output.find("Object: 0\n"), std::string::npos);
    send(film, "set-task", G_TASK_GAUSS);
    for (const char *method : {"display", "conjugate-disp", "symmetry-disp", "multi-disp",
                               "normalize-send", "compute-area-send"})
        EXPECT_EQ(reported([&] { send_stored(film, method); }), "") << method;
}

TEST_F(Operations, TheAxesOfSymmetryAreTheEdgesOfTheCell)
{
    // Each curve runs through one face of the tetrahedron |x| <= 1 + z, |y| <= 1 - z.
    const Film film({patch(7, 7, [](const Vec3 &p) {
        const double u = 2 * p[0] - 1, v = 2 * p[1] - 1, z = 0.3 * (u * u - v * v);
        return Vec3(u * (1 + z), v * (1 - z), z);
    })});
    send(film.grid(), "fix-bnd-send");
    SCENE *scene = send(Scene, "new-instance", "cell");
    send(scene, "set-object", film);
    ASSERT_TRUE(send(scene, "compute-symmetries-send"));
    const auto *axes = reinterpret_cast<TIME_OBJECT *>(scene->next_scene->object);
    const LIST_OF_INST *edges = send(axes->geometry->object, "get-frame-pre-obj", 0);
    ASSERT_EQ(edges->number, 6);
    for (int i = 0; i < 12; i++) {
        const Vec3 end = point_at(reinterpret_cast<TRIANG1D *>(edges->entries[i / 2]), i % 2);
        const Vec3 corner = end[2] > 0 ? Vec3(std::copysign(2, end[0]), 0, 1)
                                       : Vec3(0, std::copysign(2, end[1]), -1);
        EXPECT_TRUE(is_near(end, corner, 1e-9));
    }
    send(scene->next_scene, "display");
    EXPECT_NEAR(device.highest()[0], 2, 0.1);
    send(scene, "delete");
}

TEST_F(Operations, ASurfaceIsNotItsOwnLevelSet)
{
    const Film film({sheet(0)});
    SCENE *scene = send(Scene, "new-instance", "scene");
    send(scene, "set-object", film);
    EXPECT_FALSE(quietly(scene, "fix-level-send"));
    EXPECT_EQ(scene->next_scene, nullptr);
    send(scene, "delete");
    EXPECT_EQ(film->refcount, 0);
}
