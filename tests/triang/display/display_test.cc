// Triangulations in the picture, as surfaces and as wire frames.
#include <gtest/gtest.h>

#include "devices/common/device_state.hh"
#include "devices/recording_device.hh"
#include "printed.hh"
#include "triang/display/pipe.hh"
#include "triang/mesh.hh"

namespace zl::test
{
namespace
{

class Displays : public testing::Test
{
protected:
    RecordingDevice device;

    ~Displays() override
    {
        for (CLASS *isa : {Triang0d, Triang1d, Triang2d, Triang3d})
            while (isa->first_instance) send(isa->first_instance, "delete");
    }
    void display(const void *object, int mode = G_PATCH, const char *method = "display")
    {
        device.forget();
        device->grid_patch = mode;
        EXPECT_EQ(send(object, method), object);
    }
};

// ---- surfaces

TEST_F(Displays, ASurfaceIsShadedSmoothly)
{
    TRIANG2D *torus = make_torus(60, 30);
    display(torus);
    EXPECT_EQ(device.patches.size(), 3600u);
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_EQ(device.inward_normals(), 0);
    const Vertex &vertex = device.patches[100].vertices[1];
    Vec3 middle = vertex.position; // of the tube
    middle[2] = 0;
    middle = 3 * unit(middle);
    EXPECT_GT(dot(vertex.normal, unit(vertex.position - middle)), 0.999);
}

TEST_F(Displays, AWireFrameHasEachEdgeOnce)
{
    TRIANG2D *torus = make_torus(12, 6);
    display(torus, G_GRID);
    EXPECT_EQ(device.lines.size(), 3 * 144u); // nothing is known of the neighbours
    const double length = device.length();
    send(torus, "identify-nbs-send");
    display(torus, G_GRID);
    EXPECT_EQ(device.lines.size(), 3 * 72u);
    EXPECT_NEAR(device.length(), length / 2, 1e-9);
    EXPECT_TRUE(device.patches.empty());

    display(make_square(), G_GRID);
    EXPECT_EQ(device.lines.size(), 5u);
}

TEST_F(Displays, APlanarMeshLiesInItsPlane)
{
    TRIANG2D *square = make_square();
    g_mem_free(square->z, MEM_UNKNOWN_SIZE);
    square->z = nullptr;
    display(square);
    EXPECT_EQ(device.area(), 1);
    for (const Patch &patch : device.patches)
        for (const Vertex &vertex : patch.vertices) EXPECT_EQ(vertex.normal, Vec3(0, 0, 1));
    display(square, G_GRID);
    EXPECT_EQ(device.highest(), Vec3(1, 1, 0));
}

// The pole of a map has many triangles without an area, and elements beyond the count hold
// anything.
TEST_F(Displays, ElementsOfNoUseDoNoHarm)
{
    TRIANG2D *surface =
        make_surface({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {9, 9, 9}},
                     {{0, 1, 2}, {1, 3, 2}, {0, 0, 1}, {0, 0, 0}, {1, -1, 2}, {1, 2, 5}});
    surface->number_of_elements = 4;
    const VEC3 *normals = send(surface, "get-vertex-normals");
    for (int i = 0; i < 4; i++) EXPECT_EQ(Vec3(normals[i]), Vec3(0, 0, 1));
    EXPECT_EQ(Vec3(normals[4]), Vec3(1, 0, 0));
    display(surface);
    EXPECT_EQ(device.area(), 1);
    surface->neighbour[0][0] = 4; // it leaves its edges to later triangles, but not to this one
    display(surface, G_GRID);
    EXPECT_EQ(device.highest(), Vec3(1, 1, 0));
    EXPECT_EQ(device.lines.size(), 4 * 3u);
}

// A picture with holes would hide that the client counts from 1.
TEST_F(Displays, CornersThatDoNotExistAreRefused)
{
    TRIANG2D *square = make_square();
    TRIANG3D *cube = make_cube(1);
    square->vertex[1][2] = 4;
    cube->vertex[5][0] = -1;
    const std::pair<void *, const char *> cases[] = {{square, "display"},
                                                     {square, "draw-normals-disp"},
                                                     {square, "get-vertex-normals"},
                                                     {cube, "display"}};
    for (const auto &[mesh, method] : cases)
        for (int mode : {G_GRID, G_PATCH}) {
            device->grid_patch = mode;
            EXPECT_EQ(reported([&] { EXPECT_FALSE(send(mesh, method)) << method; }),
                      "an element refers to a point that does not exist");
        }
    EXPECT_TRUE(device.patches.empty() && device.lines.empty());
}

TEST_F(Displays, EmptyObjectsDrawNothing)
{
    for (CLASS *isa : {Triang1d, Triang2d, Triang3d})
        for (int mode : {G_GRID, G_PATCH}) {
            display(send(isa, "new-instance", "empty"), mode);
            EXPECT_TRUE(device.patches.empty() && device.lines.empty()) << isa->name;
        }
    TRIANG2D *points = make_surface({{0, 0, 0}, {1, 0, 0}}, {});
    display(points);
    points->number_of_elements = 1; // without room for one
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(points, "display")); }), "elements without corners");
    TRIANG2D *broken = send(Triang2d, "new-instance", "broken");
    broken->number_of_points = 3;
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(broken, "display")); }),
              "missing coordinates x or y");
    points->number_of_elements = broken->number_of_points = 0;
}

// ---- solids

TEST_F(Displays, ASolidShowsItsBoundary)
{
    TRIANG3D *cube = make_cube(3);
    display(cube); // nothing is known of the neighbours
    EXPECT_EQ(device.patches.size(), 4 * 162u);
    send(cube, "identify-nbs-send");
    display(cube);
    EXPECT_EQ(device.patches.size(), 6 * 9 * 2u);
    EXPECT_NEAR(device.volume(), 1, 1e-12);
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_EQ(device.inward_normals(), 0);
    display(cube, G_GRID);
    EXPECT_EQ(device.lines.size(), 3 * 6 * 9 * 2u);

    cube->number_of_elements /= 3; // which still have links to the others
    display(cube);
    EXPECT_NEAR(device.volume(), 1.0 / 3, 1e-12);
}

// ---- points

TEST_F(Displays, APointIsABall)
{
    TRIANG0D *point = send(Triang0d, "new-instance", "point");
    point->x = 1, point->y = 2, point->z = 3;
    display(point);
    ASSERT_EQ(device.patches.size(), 128u);
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_EQ(device.inward_normals(), 0);
    EXPECT_GT(device.volume(), 0);
    const Vec3 first[] = {{1, 0, 0}, {0.924, 0.383, 0}, {0.924, 0, 0.383}};
    for (int k = 0; k < 3; k++) {
        const Vec3 offset = 50 * (device.patches[0].vertices[k].position - Vec3(1, 2, 3));
        EXPECT_LT(length(offset - first[k]), 1e-9);
    }
    display(point, G_GRID);
    EXPECT_EQ(device.lines.size(), 3 * 128u);
}

// ---- lines

TEST_F(Displays, ALineIsAClosedPipe)
{
    DEPTHCUE_TYPE cue = {1, -0.5, 0.5, 0.2};
    set(device, G_DEPTHCUE, cue);
    const struct {
        const char *what;
        Corners points;
    } cases[] = {
        {"straight", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}},
        {"bent in space", {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 1, 1}}},
        {"with a repeated point", {{0, 0, 0}, {0, 0, 0}, {0, 1, 0}, {0, 1, 0}, {1, 1, 0}}}};
    for (const auto &c : cases) {
        display(make_line(c.points));
        EXPECT_EQ(device.open_edges(), 0) << c.what;
        EXPECT_EQ(device.inward_normals(), 0) << c.what;
        EXPECT_GT(device.volume(), 0) << c.what;
        EXPECT_EQ(device.attribute<DEPTHCUE_TYPE>(G_DEPTHCUE).type, 1);
    }
    TRIANG1D *line = make_line(cases[1].points);
    display(line, G_GRID);
    EXPECT_EQ(device.lines.size(), 3u);
    g_mem_free(line->z, MEM_UNKNOWN_SIZE);
    line->z = nullptr;
    display(line);
    EXPECT_NEAR(device.highest()[2], std::exp(-4), 0.0025);
}

TEST_F(Displays, APipeHasAnyForm)
{
    TRIANG1D *line = make_line({{0, 0, 0}, {0, 0, 1}});
    // A square cross-section, whose sides are parallel to the axes.
    send(line, "pipe", pipe::ball, pipe::ellipse, pipe::ball, 0.5, 4);
    EXPECT_NEAR(device.highest()[0], std::sqrt(0.125), 1e-12);
    EXPECT_NEAR(device.highest()[2], 1.5, 1e-12);
    EXPECT_EQ(device.inward_normals(), 0);
    device.forget(); // an arrow head, twice as wide as the pipe
    send(line, "pipe", pipe::arrow, nullptr, pipe::ball, 0.1, 12);
    EXPECT_NEAR(device.highest()[2], 1.4, 1e-12);
    EXPECT_NEAR(device.highest()[0], 0.2, 1e-12);
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_EQ(device.inward_normals(), 0);
    device.forget(); // a band
    send(line, "pipe", pipe::ball, pipe::ellipse, pipe::ball, 0.5, 2);
    EXPECT_EQ(device.patches.size(), 5u);
    EXPECT_EQ(reported([&] { send(line, "pipe", nullptr, nullptr, nullptr, 0.5, 1); }),
              "pipe : diskret. < 2");
}

TEST_F(Displays, ATubeHasTheRadiusOfItsRuler)
{
    display(make_line({{0, 0, 0}, {1, 0, 0}}), G_PATCH, "tube-disp");
    EXPECT_NEAR(device.highest()[0], 1.01, 1e-9);
    EXPECT_EQ(device.open_edges(), 0);
}

} // namespace
} // namespace zl::test
