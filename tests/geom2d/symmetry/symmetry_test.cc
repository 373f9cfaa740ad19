// Reflected copies meet their originals without a gap; periods.
#include "geom2d/surfaces.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

namespace
{

// Curve 0 is straight, and curve 3 lies in the plane x = 0. It fits into the unit ball.
Geom piece()
{
    Geom geom = patch(5, 5, [](const Vec3 &p) {
        return 0.4 * Vec3(p[0], p[1] + 0.2, (1 + p[0] * p[0]) * p[1] * p[1] + 0.3);
    });
    set_restriction(geom.curve(0), BND_STRAIGHT);
    set_restriction(geom.curve(3), BND_PLANE, Vec3(1, 0, 0), 3);
    add_line(geom, {6, 7, 8});
    return geom;
}

// The two are sewn together along that curve, and are one oriented surface then.
void expect_to_meet(const Geom &geom, const Geom &image, int curve)
{
    ASSERT_TRUE(image);
    EXPECT_TRUE(is_consistent(image));
    EXPECT_FALSE(is_near(image[12], geom[12], 0.05));
    const Geom whole = send(geom, "hardcopy");
    send(whole, "merge", image);
    double gap;
    int direction;
    bnd_dist(whole.curve(curve), whole.curve(curve + 4), &gap, &direction);
    EXPECT_LT(gap, 1e-9);
    bnd_id(whole.curve(curve), whole.curve(curve + 4), direction);
    EXPECT_TRUE(is_consistent(whole));
    const std::vector<Vec3> points = image.points();
    send(image, "restrict-bnd-send"); // the restrictions have come along
    for (size_t i = 0; i < points.size(); i++) EXPECT_TRUE(is_near(image[i], points[i], 1e-9));
}

struct Picked {
    VEC3 points[3];

    Picked(const BND_CURVE *curve)
    {
        for (int k = 0; k < 3; k++) point_at(curve, k == 1 ? 4 : k).copy_to(points[k]);
    }
};

TEST(Symmetry, MirrorsAndHalfTurnsContinueASurface)
{
    const Geom geom = piece();
    send(geom, "get-vertex-wnormals-send");
    for (auto [curve, orientation] : {std::pair(3, 0), {0, -2}}) {
        MATRIX44 m;
        (curve ? g_plane_reflect : g_line_reflect)(Picked(geom.curve(curve)).points, m);
        const Geom image = send(geom, "reflect", m, orientation);
        expect_to_meet(geom, image, curve);
        const int seam = geom.curve(curve)->vertex[2];
        EXPECT_TRUE(is_near(image->normal[seam], geom->normal[seam]));
        EXPECT_EQ(lines_of(image).at(0)->geom, mesh_of(image));
    }
}

TEST(Symmetry, SoDoThoseOfTheCurvedSpaces)
{
    testing::internal::CaptureStderr();
    const Geom geom = piece(), torus = clifford_patch(5);
    refine(geom);
    const struct {
        const Geom &original;
        int type, curve;
    } cases[] = {{geom, REFLECT_H3_LINE, 0},
                 {geom, REFLECT_H3_PLANE | REFLECT_S3_LINE, 3},
                 {torus, REFLECT_S3_LINE, 0},
                 {torus, REFLECT_S3_LINE, 3}};
    for (const auto &[original, type, curve] : cases) {
        SCOPED_TRACE(type);
        const Geom image =
            send(original, "reflect-non-linear", type, Picked(original.curve(curve)).points);
        expect_to_meet(original, image, curve);
        if (&original == &geom) {
            EXPECT_EQ(image.curve(0)->restriction, BND_STRAIGHT);
            send(image, "coarsen-global-send");
            EXPECT_EQ(image->number_of_points, 25);
            EXPECT_TRUE(is_consistent(image));
            continue;
        }
        for (const Vec3 &p : image.points()) EXPECT_LT(off_clifford_torus(p), 1e-12);
    }
    EXPECT_EQ(reported([&] {
                  EXPECT_FALSE(send(torus, "reflect-non-linear", REFLECT_S3_LINE,
                                    Picked(torus.curve(1)).points));
              }),
              "geom2d_reflect_non_linear: the image runs through infinity");
    testing::internal::GetCapturedStderr();
}

TEST(Symmetry, EveryBentMapUndoesItself)
{
    const Geom geom = piece();
    const VEC3 points[] = {{0.5, 0, 0}, {0, 0.5, 0}, {-0.5, 0, 0}};
    for (int type : {REFLECT_CIRCLE, REFLECT_H3_POINT, REFLECT_S3_PLANE}) {
        const Geom image = send(geom, "reflect-non-linear", type, points);
        const Geom back = send(image, "reflect-non-linear", type, points);
        EXPECT_FALSE(is_near(image[7], geom[7], 0.05));
        EXPECT_TRUE(is_near(back[7], geom[7]));
        if (type != REFLECT_CIRCLE) continue;
        EXPECT_NEAR(length(image[7]) * length(geom[7]), 0.25, 1e-12);
        EXPECT_EQ(image.curve(0)->restriction, BND_NONE); // an arc now
        EXPECT_EQ(image.curve(3)->restriction, BND_PLANE);
    }
    for (int type : {REFLECT_CIRCLE, REFLECT_H3_PLANE})
        EXPECT_NE(reported([&] {
                      EXPECT_FALSE(
                          send(geom, "reflect-non-linear", type, Picked(geom.curve(0)).points));
                  }),
                  "");
}

TEST(Symmetry, ParallelPlanesGivePeriods)
{
    const Geom geom = patch(4, 4, [](const Vec3 &p) { return Vec3(2 * p[0] + 1, p[1], 0); });
    EXPECT_FALSE(send(geom, "compute-periods"));
    set_restriction(geom.curve(0), BND_PLANE, Vec3(0, 1, 0), 3);
    set_restriction(geom.curve(1), BND_PLANE, Vec3(1, 0, 0), 3);
    set_restriction(geom.curve(2), BND_PLANE, Vec3(0, 1, 0), 3);
    set_restriction(geom.curve(3), BND_PLANE, Vec3(-1, 0, 0), 3);
    geom.curve(1)->x[0] = 9; // ends do not count
    EXPECT_EQ(printed(1, [&] { send(geom, "compute-periods-send"); }),
              "(0/2, -1.00000000)   (1/3, 2.00000000)   \n");
    EXPECT_EQ(geom->refcount, 4);
}

} // namespace
