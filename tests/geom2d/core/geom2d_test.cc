// Discrete surfaces: grids, ownership, copies, files, refinement, curves and displays.
#include <filesystem>
#include <fstream>

#include "devices/recording_device.hh"
#include "geom2d/surfaces.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Surfaces : public testing::Test
{
    void SetUp() override { g_batch_mode = 1; }
    void TearDown() override
    {
        for (CLASS *isa : {Geom2d, Bnd_Curve, Cons, Chain}) EXPECT_EQ(count(isa), 0) << isa->name;
    }
};

Vec3 saddle(const Vec3 &p)
{
    return {p[0], p[1], p[0] * p[1]};
}

// With all that a surface can have. Each point has its position as its colour.
Geom furnished()
{
    Geom geom = patch(3, 4, saddle);
    geom->color_vertex = vec3_alloc(geom->max_number_of_points);
    for (int i = 0; i < geom->number_of_points; i++) geom[i].copy_to(geom->color_vertex[i]);
    set_restriction(geom.curve(0), BND_PLANE, Vec3(0, 1, 0), 3);
    set_restriction(geom.curve(1), BND_STRAIGHT);
    send(geom, "get-vertex-wnormals-send");
    add_line(geom, {4, 5, 6, 7});
    add_line(geom, {1, 5, 9});
    return geom;
}

void expect_furnished(const Geom &copy, const Geom &original)
{
    ASSERT_TRUE(copy);
    EXPECT_TRUE(is_consistent(copy));
    EXPECT_EQ(copy.points(), original.points());
    EXPECT_EQ(copy->flag, original->flag);
    EXPECT_EQ(copy->f, g_geom2d_default_fe);
    EXPECT_EQ(Vec3(copy->normal[7]), Vec3(original->normal[7]));
    EXPECT_EQ(Vec3(copy->color_vertex[7]), original[7]);
    EXPECT_NE(copy.curve(0), original.curve(0));
    EXPECT_EQ(Vec3(copy.curve(0)->restriction_data), Vec3(0, 1, 0));
    EXPECT_EQ(copy.curve(1)->restriction, BND_STRAIGHT);
    EXPECT_EQ(copy.curve(2)->restriction, BND_NONE);
    const std::vector<CONS *> lines = lines_of(copy);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[1]->geom, mesh_of(copy));
    EXPECT_EQ(lines[1]->vertex[3], 7);
}

BND_CURVE *compute(BND_CURVE *curve, int kind, const double *start, const Vec3 &end, int number,
                   Vec3 first = {}, Vec3 second = {}, double arc = 0)
{
    return send(curve, "compute", kind, start, end.v, number, first.v, second.v, arc);
}

// ---- grids

TEST_F(Surfaces, GridsFromCornersAndFromTheirCurvesAgree)
{
    const VEC3 corners[] = {{0, 0, 0}, {2, 0, 1}, {3, 1, 1}, {1, 1, 0}};
    Geom geom = patch(2, 2);
    struct {
        bool quadrangle;
        const char *method;
        int points, triangles;
    } cases[] = {{true, "build-quadr-bnd-send", 12, 12},
                 {false, "build-triang-bnd-send", 15, 16},
                 {true, "build-sym-quadr-bnd-send", 18, 24}};
    for (auto [quadrangle, method, points, triangles] : cases) {
        ASSERT_TRUE(quadrangle ? send(geom, "build-quadr", corners, 3, 4, 0, 0)
                               : send(geom, "build-triang", corners, 5, 0));
        EXPECT_TRUE(is_consistent(geom));
        for (int c = 0; c < curve_count(geom); c++)
            EXPECT_TRUE(is_near(point_at(geom.curve(c), 0), corners[c]));
        const std::vector<Vec3> expected = geom.points();
        std::fill_n(geom->z, geom->number_of_points, 9);
        ASSERT_TRUE(send(geom, method));
        EXPECT_EQ(geom->number_of_points, points);
        EXPECT_EQ(geom->number_of_elements, triangles);
        EXPECT_TRUE(is_consistent(geom)) << method;
        for (size_t i = 0; i < expected.size(); i++) EXPECT_TRUE(is_near(geom[i], expected[i]));
    }
    geom.curve(2)->number_of_points = 2;
    EXPECT_NE(reported([&] { EXPECT_FALSE(send(geom, "build-quadr-bnd-send")); }), "");
    EXPECT_NE(reported([&] { EXPECT_FALSE(send(geom, "build-quadr", corners, 1, 4, 0, 0)); }), "");
    EXPECT_EQ(geom->number_of_points, 18);
}

// ---- ownership and copies

TEST_F(Surfaces, LivesAsLongAsSomebodyHoldsItOrACurveOfIt)
{
    BND_CURVE *curve = send(furnished().curve(1), "hardcopy");
    EXPECT_EQ(count(Geom2d), 1);
    EXPECT_TRUE(send(curve, "assign-curve-send"));
    send(curve, "delete");
}

TEST_F(Surfaces, CopiesHaveEverythingAndShareNothing)
{
    const Geom original = furnished();
    expect_furnished(send(original, "hardcopy"), original);
    expect_furnished(send(original, "softcopy", nullptr), original);
    for (const Geom &target : {patch(2, 2), patch(9, 9), cylinder(5, 2)}) {
        EXPECT_EQ(send(original, "softcopy", target), target.operator->());
        expect_furnished(target, original);
    }
    EXPECT_EQ(original->refcount, 6);
}

TEST_F(Surfaces, SharedTrianglesOutliveChangesOfTheirOwner)
{
    const Geom owner = patch(3, 3), other = send(Geom2d, "new-instance", "other");
    send(other, "point-list-alloc", 9, owner);
    EXPECT_EQ(other->vertex, owner->vertex);
    other->number_of_points = 9;
    other->number_of_elements = 8;
    send(owner, "list-free");
    EXPECT_EQ(other->vertex[7][2], 8);
}

TEST_F(Surfaces, MergingAndSewingLeavesOnePieceAndTheOtherAsItWas)
{
    const Geom left = furnished(), right = furnished();
    right.move_points([](const Vec3 &p) { return saddle(p + Vec3(1, 0, 0)); });
    free_vectors(right->normal);
    ASSERT_TRUE(send(left, "merge", right));
    EXPECT_TRUE(is_consistent(left));
    EXPECT_TRUE(is_consistent(right));
    EXPECT_FALSE(left->normal);
    EXPECT_EQ(lines_of(left).back()->vertex[0], 16);

    ASSERT_EQ(bndcmp(left.curve(1), left.curve(7), 1e-9), -1);
    bnd_id(left.curve(1), left.curve(7), -1);
    ASSERT_EQ(bnd_cmp_paste(left.curve(4), left.curve(0), 1e-9), 12);
    EXPECT_EQ(bnd_cmp_paste(left.curve(0), left.curve(3), 1e-9), 0); // a right angle
    ASSERT_TRUE(bnd_paste(left.curve(4), left.curve(0), 12));
    left.curve(0)->flags = 0;
    EXPECT_EQ(printed(1, [&] { send(left, "skip-bnd-send"); }),
              "geom2d_skip_bnd: removed inactive bnd's = 3\n");
    send(left, "optimize-mem-send");
    EXPECT_EQ(left->max_number_of_points, 20);
    EXPECT_TRUE(is_consistent(left));
    EXPECT_EQ(Vec3(left->color_vertex[19]), right[11] - Vec3(1, 0, 1));
}

TEST_F(Surfaces, AHoleThatIsAPointCloses)
{
    const Geom disc = cylinder(6, 2);
    disc.move_points([](const Vec3 &p) { return (0.5 - p[2]) * Vec3(p[0], p[1], 0); });
    EXPECT_EQ(bndtst(disc.curve(0), 1e-9), 0);
    ASSERT_EQ(bndtst(disc.curve(1), 1e-9), 1);
    bnd_shrink(disc.curve(1));
    int points = 0;
    for (int e = 0; e < disc->number_of_elements; e++) {
        const int *corner = disc->vertex[e];
        if (corner[0] != corner[1]) continue;
        points++;
        EXPECT_EQ(corner[0], corner[2]);
    }
    EXPECT_EQ(points, 6);
    EXPECT_STREQ(is_consistent(disc).message(), "18 edges without a curve"); // those of the six
}

TEST_F(Surfaces, FilesKeepEverythingAndDamagedOnesAreRefused)
{
    const std::string path = testing::TempDir() + "surface" + std::to_string(getpid());
    const Geom original = furnished();
    ASSERT_TRUE(write_object(path, original));
    for (GEOM2D *holder :
         {static_cast<GEOM2D *>(nullptr), static_cast<GEOM2D *>(send(original, "hardcopy"))}) {
        EXPECT_TRUE(read_object(path, &holder));
        expect_furnished(holder, original);
    }
    testing::internal::CaptureStderr();
    printed(1, [&] {
        for (long size = std::filesystem::file_size(path) - 8; size > 0; size -= 52) {
            std::filesystem::resize_file(path, size);
            GEOM2D *read = nullptr;
            EXPECT_FALSE(read_object(path, &read));
            if (read) send(read, "delete");
        }
    });
    testing::internal::GetCapturedStderr();
    std::filesystem::remove(path);
}

TEST_F(Surfaces, ACurveBringsItsSurfaceAlongAndLeavesTheFormerOneAlone)
{
    const std::string path = testing::TempDir() + "curve" + std::to_string(getpid());
    const int surfaces = count(Geom2d);
    {
        const Geom tube = cylinder(8, 2), other = cylinder(4, 1);
        const int points = tube->number_of_points;
        ASSERT_TRUE(write_object(path, other.curve(0)));
        BND_CURVE *copy = send(tube.curve(0), "softcopy", nullptr);
        ASSERT_TRUE(read_object(path, &copy));
        EXPECT_EQ(copy->geom->number_of_points, other->number_of_points);
        EXPECT_EQ(tube->number_of_points, points);
        EXPECT_TRUE(is_consistent(tube));
        send(copy, "delete");
    }
    EXPECT_EQ(count(Geom2d), surfaces);
    std::filesystem::remove(path);
}

TEST_F(Surfaces, OldFilesOfCurvesHaveTheirRestrictionInTheFlags)
{
    const std::string path = testing::TempDir() + "curve" + std::to_string(getpid());
    for (auto [flags, restriction, message] :
         {std::tuple(17, BND_STRAIGHT, ""),
          {33, BND_NONE, "bnd_curve_xdr: plane restriction not restored"}}) {
        BND_CURVE *curve = send(Bnd_Curve, "new-instance", "old"), *read = nullptr;
        curve->flags = flags;
        ASSERT_TRUE(write_object(path, curve));
        std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
        const std::string bytes{std::istreambuf_iterator(file), {}};
        file.seekp(bytes.find("old") + 7); // behind the name stands the version
        file.put(1);
        file.close();
        EXPECT_EQ(reported([&] { EXPECT_TRUE(read_object(path, &read)); }), message);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->restriction, restriction);
        EXPECT_EQ(read->flags, BND_ACTIVE);
        for (BND_CURVE *each : {curve, read}) send(each, "delete");
    }
    std::filesystem::remove(path);
}

// ---- refinement

TEST_F(Surfaces, CurvesAndColoursFollowRefinementAndCoarsening)
{
    const Geom tube = cylinder(8, 2);
    for (int level = 0; level < 4; level++) {
        refine(tube);
        ASSERT_TRUE(is_consistent(tube));
    }
    ASSERT_EQ(tube.curve(0)->number_of_points, 33);
    for (int i = 0; i < 33; i++) {
        const Vec3 p = tube[tube.curve(0)->vertex[i]];
        EXPECT_NEAR(std::hypot(p[0], p[1]), 1, 1e-12);
    }
    for (int level = 0; level < 4; level++) {
        ASSERT_TRUE(send(tube, "coarsen-global-send"));
        ASSERT_TRUE(is_consistent(tube));
    }
    EXPECT_EQ(tube->number_of_points, 24);
    EXPECT_TRUE(is_restricted_to(tube.curve(1), BND_CIRCLE));

    // One curve round a corner: a triangle has two of its segments.
    const Geom sheet = furnished();
    send(sheet, "fix-bnd-send");
    bnd_paste(sheet.curve(3), sheet.curve(0), 21);
    sheet.curve(0)->flags = 0;
    for (int level = 0; level < 3; level++) refine(sheet);
    EXPECT_TRUE(is_consistent(sheet));
    for (int e = 0; e < sheet->number_of_elements; e++)
        sheet->refine[e].flag = e % 7 ? 0 : G_COARSEN;
    send(sheet, "coarsen-local");
    EXPECT_TRUE(is_consistent(sheet));
    for (int i = 0; i < sheet->number_of_points; i++)
        EXPECT_TRUE(is_near(sheet->color_vertex[i], sheet[i]));
}

TEST_F(Surfaces, WhatAClipLeavesKeepsItsCurvesColoursAndLines)
{
    const Geom sheet = furnished();
    const Vec3 plane(0.8, 0, 0);
    auto left_of = [](double x, double, double, void *place) {
        return *static_cast<double *>(place) - x;
    };
    ASSERT_TRUE(send(sheet, "fix-clip-direct", +left_of, plane.v));
    for (int i = 0; i < sheet->number_of_points; i++)
        EXPECT_TRUE(is_near(sheet->color_vertex[i], sheet[i]));
    const std::vector<CONS *> lines = lines_of(sheet);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(has_whole_lines(sheet));
    EXPECT_EQ(sheet[lines[0]->vertex[lines[0]->number_of_points - 1]][0], 0.8);
    EXPECT_TRUE(is_restricted_to(sheet.curve(0), BND_PLANE));
    EXPECT_EQ(sheet[sheet.curve(0)->vertex[sheet.curve(0)->number_of_points - 1]][0], 0.8);
    EXPECT_FALSE(is_active(sheet.curve(1))) << "it lies beyond the cut";
}

// Whatever moves a surface, its curves lie on it and on their circles, and its normals are its own.
void expect_to_fit(const Geom &tube, const char *method)
{
    SCOPED_TRACE(method);
    EXPECT_EQ(tube.curve(0)->x[3], tube[tube.curve(0)->vertex[3]][0]);
    ASSERT_TRUE(tube->flag & GEOM2D_NORMALS_VALID);
    const Geom fresh = send(tube, "hardcopy");
    send(fresh, "get-vertex-wnormals-send");
    for (int i = 0; i < tube->number_of_points; i++)
        EXPECT_TRUE(is_near(tube->normal[i], fresh->normal[i]));
    EXPECT_TRUE(is_restricted_to(tube.curve(1), BND_CIRCLE));
    send(tube, "restrict-bnd-send");
    for (int i = 0; i < tube->number_of_points; i++) EXPECT_TRUE(is_near(tube[i], fresh[i]));
}

TEST_F(Surfaces, CurvesCirclesAndNormalsMoveWithTheSurface)
{
    const double c = 2 * std::cos(1), s = 2 * std::sin(1); // a turn, a mirror and a shift
    const MATRIX44 m = {{c, 0, s, 3}, {0, -2, 0, 1}, {-s, 0, c, 0}, {0, 0, 0, 1}};
    const Geom tube = cylinder(8, 2);
    send(tube, "get-vertex-wnormals-send");
    for (const char *method : {"matrix-mult", "model"}) {
        ASSERT_TRUE(send(tube, method, m));
        expect_to_fit(tube, method);
    }
    ASSERT_TRUE(send(tube, "translate", Vec3(1, 2, 3)));
    expect_to_fit(tube, "translate");
    for (const char *method : {"center", "center-send", "normalize-send"}) {
        ASSERT_TRUE(send(tube, "translate", Vec3(1, 2, 3)) && send(tube, method));
        expect_to_fit(tube, method);
    }
    const MATRIX44 stretched = {{2}, {0, 1}, {0, 0, 1}};
    send(tube, "model", stretched);
    EXPECT_EQ(tube.curve(0)->restriction, BND_NONE) << "an ellipse";
}

// Between two states that differ by a turn the surface is another one, and narrower.
TEST_F(Surfaces, MeansOfNormalsHoldForSmallTurnsOnly)
{
    const Geom tube = cylinder(8, 2), state = send(Geom2d, "new-instance", "state");
    send(tube, "get-vertex-wnormals-send");
    for (const double angle : {0.1, 1.5}) {
        const double c = std::cos(angle), s = std::sin(angle);
        const MATRIX44 m = {{c, 0, s}, {0, 1}, {-s, 0, c}};
        const Geom turned = send(tube, "hardcopy");
        send(turned, "model", m);
        send(state, "interpol", tube, turned, 0.5);
        EXPECT_EQ(bool(state->flag & GEOM2D_NORMALS_VALID), angle < 1);
        EXPECT_NEAR(length(state->normal[5]), 1, 1e-12);
    }
}

TEST_F(Surfaces, ACurveLeavesItsCircleWithItsPoints)
{
    const Geom tube = cylinder(8, 2), wide = cylinder(8, 2);
    wide.move_points([](const Vec3 &p) { return 2 * p; });
    wide.curve(1)->restriction_data[6] = 2;
    const Geom state = send(Geom2d, "new-instance", "state");
    send(state, "interpol", tube, wide, 0.5);
    EXPECT_EQ(state.curve(1)->restriction, BND_NONE);
    send(state, "interpol", tube, tube, 0.5);
    EXPECT_TRUE(is_restricted_to(state.curve(1), BND_CIRCLE));
}

TEST_F(Surfaces, CurvesAreFoundFromCornerToCorner)
{
    const Geom sheet = patch(4, 3);
    g_bnd_curve_invert(sheet.curve(2));
    sheet.curve(2)->flags |= 64;
    EXPECT_EQ(printed(1, [&] { send(sheet, "make-bnd-send"); }), "");
    EXPECT_TRUE(is_consistent(sheet));
    EXPECT_EQ(sheet.curve(2)->vertex[0], 2);
    EXPECT_EQ(sheet.curve(2)->flags, 65);
    EXPECT_EQ(*static_cast<int *>(send(sheet, "get-bnd-index", sheet[11].v)), 1);

    sheet.curve(0)->flags = 0;
    EXPECT_NE(printed(1, [&] { send(sheet, "make-bnd-send"); }).find("flags maybe lost"),
              std::string::npos);
    EXPECT_EQ(curve_count(sheet), 4);
    EXPECT_TRUE(is_consistent(sheet));

    for (auto [around, curves] : {std::pair(6, 12), {7, 0}}) { // 120 and 129 degrees
        const Geom tube = cylinder(around, 1);
        printed(1, [&] { send(tube, "make-bnd-send"); });
        EXPECT_EQ(curve_count(tube), curves);
    }
}

// ---- the shapes of curves

TEST_F(Surfaces, CurvesHaveTheirShapesAndGetRefinedPointsBackOntoThem)
{
    const double root = std::sqrt(0.5), origin[] = {1, 0, 0, 0};
    const Vec3 x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    struct {
        int kind;
        const double *start;
        Vec3 end, first, second;
        int restriction;
        Vec3 middle; // of the curve, or (9, 9, 9) when it is not kept
        bool linear, planar;
    } cases[] = {{BND_STRAIGHT, x, y, {}, {}, BND_STRAIGHT, {0.5, 0.5, 0}, true, false},
                 {BND_PLANE, x, y, z, {}, BND_PLANE, {0.5, 0.5, 0}, true, false},
                 {BND_CIRCLE, x, y, z, z, BND_CIRCLE, {root, root, 0}, false, true},
                 {BND_CIRCLE, x, y, z, -z, BND_CIRCLE, {-root, -root, 0}, false, true},
                 {BND_CIRCLE, x, x, {}, z, BND_CIRCLE, -x, false, true},
                 {BND_HELIX, x, z - x, {}, z, BND_CIRCLE, {0, 1, 0.5}, false, false},
                 {BND_SPLINE, x, -x, y, -y, BND_PLANE, {0, 0.25, 0}, false, true},
                 {BND_SPLINE, x, -x, y, z, BND_NONE, {0, 0.125, -0.125}, false, false},
                 {BND_S3LINE, origin, y, {}, {}, BND_S3LINE, {0, std::tan(0.25), 0}, true, false}};
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        const Geom strip = patch(9, 2);
        BND_CURVE *curve = strip.curve(0);
        printed(1, [&] {
            EXPECT_TRUE(compute(curve, c.kind, c.start, c.end, 9, c.first, c.second, 1));
        });
        EXPECT_EQ(curve->restriction, c.restriction);
        EXPECT_TRUE(is_near(point_at(curve, 4), c.middle));
        EXPECT_EQ(g_triang1d_linear(triang::points_of(curve)), c.linear);
        EXPECT_EQ(g_triang1d_planar(triang::points_of(curve)), c.planar);
        if (c.kind == BND_CIRCLE) {
            EXPECT_TRUE(g_triang1d_circle(triang::points_of(curve)));
        }
        if (c.restriction == BND_PLANE || c.restriction == BND_NONE) continue;
        for (int i = 0; i < 9; i++) put_point<GEOM2D>(strip, curve->vertex[i], point_at(curve, i));
        const Vec3 off = c.restriction == BND_CIRCLE ? (point_at(curve, 3) + point_at(curve, 5)) / 2
                                                     : c.middle + 1e-3 * z;
        put_point<GEOM2D>(strip, curve->vertex[4], off);
        send(curve, "restrict-send");
        EXPECT_TRUE(is_near(strip[curve->vertex[4]], c.middle, 1e-6));
    }
    const Geom strip = patch(2, 2);
    EXPECT_EQ(reported([&] { compute(strip.curve(0), BND_CIRCLE, x, 2 * y, 5, {}, z); }),
              "bnd_curve_compute: distance to midpoint differs for start/end point");
}

TEST_F(Surfaces, CurvesBetweenTwoOthersTakeTheIndicesOfTheFirst)
{
    const Geom flat = patch(3, 4), bent = furnished();
    BND_CURVE *between = send(Bnd_Curve, "new-instance", "between");
    send(between, "interpol", bent.curve(1), flat.curve(1), 0.25);
    EXPECT_TRUE(is_near(point_at(between, 3), {1, 1, 0.75}));
    EXPECT_EQ(between->vertex[3], 11);
    EXPECT_EQ(between->restriction, BND_STRAIGHT);
    EXPECT_FALSE(between->geom);
    send(between, "delete");
}

TEST_F(Surfaces, LinesAreMendedOrDroppedAfterSewing)
{
    const Geom tube = patch(4, 2, [](const Vec3 &p) {
        return Vec3(std::cos(2 * pi * p[0]), std::sin(2 * pi * p[0]), p[1]);
    });
    CONS *seam = add_line(tube, {6, 7});
    bnd_id(tube.curve(3), tube.curve(1), -1);
    EXPECT_EQ(seam->vertex[0], 0) << "it follows the seam";
    CONS *round = add_line(tube, {0, 2, 4, 6}); // as if the seam had been sewn without them
    add_line(tube, {6, 7});
    tube->hor = send(tube->hor, "cons-close");
    EXPECT_EQ(lines_of(tube), (std::vector{round, seam}));
    EXPECT_EQ(round->vertex[3], 0);
    send(tube->hor, "get-triang-send");
    const auto *polygon = reinterpret_cast<TRIANG1D *>(tube->hor->object);
    EXPECT_EQ(polygon->isa, Triang1d);
    EXPECT_EQ(point_at(polygon, 2), tube[4]);
}

// ---- displays

TEST_F(Surfaces, TheFlagChoosesWhatIsDrawn)
{
    const Geom sheet = patch(5, 5);
    add_line(sheet, {10, 11, 12});
    {
        RecordingDevice device;
        send(sheet, "display");
        EXPECT_NEAR(device.area(), 1, 1e-12);
        EXPECT_EQ(device.inward_normals(), 0);
        send(sheet, "unset-geom-send");
        for (auto [part, length] : {std::pair("bnd", 4.0), {"hor", 0.5}, {"ver", 0.0}}) {
            device.forget();
            send(sheet, ("set-" + std::string(part) + "-send").c_str());
            send(sheet, "display");
            EXPECT_NEAR(device.area(), length * 2 * pi * 0.01, length * 0.006) << part;
            send(sheet, ("unset-" + std::string(part) + "-send").c_str());
        }
    }
    RecordingDevice device(G_GRID);
    send(sheet, "set-geom-send");
    send(sheet, "normals", 0.5);
    EXPECT_EQ(device.lines.size(), 3u * 32 + 25);
    EXPECT_EQ(device.highest(), Vec3(1, 1, 0.5));
}

TEST_F(Surfaces, NormalsAtLinesOfSymmetryAreThoseOfTheContinuedSurface)
{
    const Geom geom = furnished();
    EXPECT_NEAR(geom->normal[4][1], 0, 1e-12);
    EXPECT_NEAR(dot(geom->normal[9], geom[11] - geom[8]), 0, 1e-12);
    EXPECT_NEAR(length(geom->normal[9]), 1, 1e-12);
}

} // namespace
