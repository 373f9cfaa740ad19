// Surfaces that are built from corners and edges.
#include "devices/recording_device.hh"
#include "geom2d/minimise/areas.hh"
#include "objects.hh"
#include "surfaces/computed.hh"
#include "zolpa/surfaces.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr TaskKind corners_and_edges = {"diri", &Surface_Build, ".bd"};
using Built = Computed<SURFACE_BUILD, corners_and_edges>;

// The unit square, whose right side has a ruler; the tip of a gable on it; and (0, 0, 2).
std::string task(int parts, const std::string &text)
{
    return format("GEOMETRY; 0; 1; 0; 1; 1.5; %d; 6; 0;0;0; 0;0;0;  7;0;0; 1;0;0;  7;0;0; no;1;0; "
                  "0;0;0; 0;1;0;  0;-1;0; 0.5;a;0;  0;0;0; 0;0;2; %s",
                  parts, text.c_str());
}

const std::string house = task(2, "0; 0; 4; 0;1;2;3; 3;2;1;0;  0; 0; 3; 3;2;4; 4;0;1;0;");

// A quarter disc, whose first two edges are given.
std::string sector(const std::string &straight, const std::string &arc)
{
    return task(1, "0; 1; 3; 0;1;3; 5;5;0;0; " + straight + arc + " 210; 0;");
}

GEOM2D *part(const Built &surface, int number)
{
    return surface::first_grid(surface::links_of(surface->geometry).at(number));
}

} // namespace

TEST(Build, CornersFollowTheirRulersAndFormulas)
{
    const int rulers = count(Function_Ruler);
    {
        Built surface("house", house);
        ASSERT_TRUE(surface.was_read) << surface.output;
        EXPECT_EQ(count(Function_Ruler), rulers + 3);
        EXPECT_EQ(part(surface, 0)->number_of_points, 10);
        EXPECT_EQ(curve_at(part(surface, 0), 2)->number_of_points, 5);
        EXPECT_EQ(part(surface, 1)->number_of_points, 28);
        ASSERT_TRUE(send(surface, "get-object", 0.0));
        surface::mark_links(reinterpret_cast<SURFACE *>(&*surface), REFLECT_SELECTED);
        surface->reflection->type = REFLECT_AUTOMATIC;
        surface->reflection->object = REFLECT_MODEL;
        ASSERT_TRUE(send(surface, "reflect"));
        ASSERT_EQ(surface::links_of(surface->geometry).size(), 4u);
        surface.move(surface->build_parm->points[2].ruler[0], 3);
        surface.move(surface->time_parm->double_ruler[0], 2);
        surface.move(surface->build_parm->points[4].ruler[1], 9); // its formula overrules it
        EXPECT_EQ(surface::links_of(surface->geometry).size(), 2u) << "copies of what there was";
        ASSERT_TRUE(send(surface, "reset-send"));
        EXPECT_EQ(part(surface, 1)->number_of_points, 0);
        ASSERT_TRUE(surface.compute()) << surface.output;
        for (int i : {0, 1}) {
            EXPECT_TRUE(is_consistent(part(surface, i)));
            EXPECT_NEAR(area_of(mesh_of(part(surface, i)), false), i ? 1.5 : 3, 1e-9);
            EXPECT_EQ(curve_at(part(surface, i), 2)->restriction, BND_STRAIGHT);
        }
    }
    EXPECT_EQ(count(Function_Ruler), rulers);
}

TEST(Build, EdgesGetTheRestrictionsThatTheirKindAllows)
{
    const struct {
        const char *straight, *arc;
        int edge, restriction;
        const char *complaint;
    } cases[] = {{"220; 0;", "404; 0; 0; 5;", 1, BND_CIRCLE, ""},
                 {"220; 0;", "440; 0; 0; 5;", 1, BND_PLANE, ""},
                 {"240; 5;", "410; 0; 0; 5;", 0, BND_PLANE, ""},
                 {"220; 0;", "2040; 0; 3; 2;", 1, BND_PLANE, ""},
                 {"210; 0;", "410; 0; 0; 5;", 0, BND_NONE, ""},
                 {"204; 0;", "410; 0; 0; 5;", 0, BND_NONE, "FIX_CIRCLE can only be used"},
                 {"220; 0;", "420; 0; 0; 5;", 1, BND_NONE, "FIX_STRAIGHT can only be used"},
                 {"220; 0;", "2040; 0; 3; 5;", 1, BND_NONE, "FIX_PLANE can only be used"},
                 {"240; 6;", "410; 0; 0; 5;", 0, BND_NONE, "point 6 is no normal"},
                 {"300; 0;", "410; 0; 0; 5;", 0, BND_NONE, "FIX_THREAD not supported"},
                 {"200; 0;", "410; 0; 0; 5;", 0, BND_NONE, "unknown FIX value"}};
    for (const auto &[straight, arc, edge, restriction, complaint] : cases) {
        const Built surface("sector", sector(straight, arc));
        SCOPED_TRACE(std::string(straight) + arc + surface.output);
        EXPECT_TRUE(*complaint ? surface.said(complaint) : !surface.said("ERROR"));
        ASSERT_EQ(surface.grid()->number_of_points, 15);
        const BND_CURVE *curve = curve_at(surface.grid(), edge);
        EXPECT_EQ(curve->restriction, restriction);
        EXPECT_TRUE(restriction != BND_PLANE || std::abs(curve->restriction_data[2]) == 1);
        EXPECT_EQ(*surface->build_parm->points[5].value[2], 2);
    }
}

TEST(Build, CurvesAndPatchesMayBeThoseOfAClient)
{
    Built surface("sector", sector("220; 0;", "404; 0; 0; 5;"));
    surface->build_parm->parts[0].bnd_type = 2; // the curves that are there
    surface.move(surface->build_parm->points[1].ruler[0], 2);
    EXPECT_NEAR(area_of(mesh_of(surface.grid()), false), 2 * sin(pi / 8), 1e-9);
    EXPECT_EQ(curve_at(surface.grid(), 1)->restriction, BND_CIRCLE);

    auto build_patch = [](const VEC3 *corner, int rows, int columns, int, int) -> void * {
        Self<GEOM2D> self(on_instance);
        return self.done(send(self, "build-quadr", corner, rows, columns, 0, 0));
    };
    send(Geom2d, "add-method", "build-patch", reinterpret_cast<ZL_CODE>(+build_patch));
    const Built patch("patch", task(1, "0; 0; 5; 0;1;2;3;4; 3;2;1;0;"));
    EXPECT_EQ(patch.grid()->number_of_points, 10) << patch.output;
    send(Geom2d, "delete-method", "build-patch");
}

TEST(Build, KeepsItsSurfaceWhenAnEdgeDoesNotExist)
{
    Built surface("sector", sector("220; 0;", "404; 0; 0; 5;"));
    surface.move(surface->build_parm->points[1].ruler[0], 2);
    EXPECT_TRUE(surface.said("Circle compute failed")) << surface.output;
    EXPECT_TRUE(is_consistent(surface.grid()));
    EXPECT_EQ(curve_at(surface.grid(), 1)->restriction, BND_CIRCLE);
    EXPECT_NEAR(area_of(mesh_of(surface.grid()), false), 2 * sin(pi / 8), 1e-9);
}

TEST(Build, RefusesBadFiles)
{
    const std::pair<std::string, const char *> cases[] = {
        {"DOMAIN;", "unknown task"},
        {task(0, ""), "nop or num_parts not set"},
        {"GEOMETRY; 0; 1; 0; 0; 1; 2; 1;1;0; 0;0;0; 0;1;0; 0;0;", "point 1, index 2"},
        {task(1, "0; 0; 3; 0;1;6;"), "found 6 (max 6) in part 0"},
        {task(1, "0; 0; -3;"), "num of vertices"},
        {task(1, "0; 0; 4; 0;1;2;3; 2;1;"), "vlines"},
        {task(1, "0; 0; 4; 0;1;2;3; 70000;70000;0;0;"), "too many points"},
        {sector("220; 0;", "404; 0; 0; -1;"), "found -1 (max 6)"}};
    const int rulers = count(Function_Ruler);
    for (const auto &[text, complaint] : cases) {
        Built surface("bad", text);
        EXPECT_TRUE(!surface.was_read && surface.said(complaint)) << text << surface.output;
        EXPECT_EQ(count(Function_Ruler), rulers);
        EXPECT_FALSE(surface.compute());
    }
}

TEST(Build, CellsCoverTrianglesAndQuadranglesAlsoWhenMerged)
{
    Built surface("house", house);
    for (bool merged : {false, true}) {
        RecordingDevice device;
        EXPECT_TRUE(send(surface, "lines-disp"));
        EXPECT_EQ(device.patches.size(), 2u + 6);
        EXPECT_NEAR(device.area(), 1.25, 1e-9);
        EXPECT_EQ(bool(send(surface, "assign-cons-send")), !merged);
        send(surface, "merge-send");
    }
    EXPECT_NE(reported([&] { send(surface, "compute-send"); }), "");
    EXPECT_EQ(surface.grid()->number_of_points, 38);
    Built unseen("house", house); // its lines are first asked for when it is merged
    send(unseen, "merge-send");
    RecordingDevice device;
    EXPECT_TRUE(send(unseen, "lines-disp"));

    const ScratchDirectory directory;
    SURFACE_BUILD *read = nullptr;
    ASSERT_TRUE(write_object("house", surface) && read_object("house", &read));
    EXPECT_EQ(surface::first_grid(read->model)->number_of_points, 38);
    send(read, "delete");
}

TEST(Build, TheNeckBecomesACatenoid)
{
    for (const char *name : {"sail", "skew_quadrilateral"}) EXPECT_FALSE(Built(name).said("ERROR"));
    const Built neck("neck");
    printed(1, [&] {
        for (int i = 0; i < 20; i++) send(neck, "diri-sp-cg-send");
    });
    EXPECT_NEAR(4 * area_of(mesh_of(neck.grid()), false), 5.9918, 0.01);
}
