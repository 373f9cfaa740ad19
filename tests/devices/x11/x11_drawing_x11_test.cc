// What the X11 device draws, by the pixels that arrive in its picture.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

#include "devices/x11/x11.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"
#include "zolpa/devices/readdisplay.h"
#include "zolpa/math/matrices.h"

using namespace zl;

namespace
{

constexpr int side = 200;
GRAPHICDEVICE *dev;
READDISPLAY_INFO request;

using Pixel = std::array<int, 3>;
constexpr Pixel black = {0, 0, 0}, white = {255, 255, 255}, red = {255, 0, 0}, green = {0, 255, 0};
const VEC3 red_ink = {1, 0, 0}, green_ink = {0, 1, 0}, white_ink = {1, 1, 1};

std::vector<Pixel> picture()
{
    std::vector<std::array<unsigned char, 4>> pixels(side * side);
    EXPECT_EQ(request.read(0, 0, side, side, pixels.data(), &request), side * side);
    std::vector<Pixel> colors;
    for (auto &pixel : pixels) colors.push_back({pixel[0], pixel[1], pixel[2]});
    return colors;
}

Pixel at(double x, double y)
{
    return picture()[int((y + 1) * side / 2) * side + int((x + 1) * side / 2)];
}

template <class Value> void set(int type, Value value)
{
    dev->attribute(G_MODE_SET, type, &value);
}

void set_color(int type, const VEC3 rgb)
{
    VEC3 copy = {rgb[0], rgb[1], rgb[2]};
    dev->attribute(G_MODE_SET, type, copy);
}

void patch(std::initializer_list<Vec3> corners, const double *color = nullptr,
           const double *normal = nullptr)
{
    dev->begin_patch();
    if (color) dev->patch_color(color);
    if (normal) dev->patch_normal(normal);
    for (const Vec3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

void line(std::initializer_list<Vec3> points)
{
    dev->move(*points.begin());
    for (const Vec3 *p = points.begin() + 1; p != points.end(); p++) dev->draw(*p);
}

class X11Drawing : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        setenv("NoGraphicOgl", "", 1);
        dev = send(GraphicDevice, "get-stddev");
        ASSERT_NE(dev, nullptr);
        ASSERT_STREQ(dev->isa->name, "GraphicX11");
        EXPECT_EQ(dev->global_grid_patch, G_GRID); // all is drawn at once, without sorting
        for (int command : {READDISPLAY_QUERY, READDISPLAY_START}) {
            request.command = command;
            request.tile_width = request.tile_height = side;
            ASSERT_EQ(dev->attribute(G_MODE_ASK, G_READDISPLAY, &request), 1);
        }
    }
    void SetUp() override
    {
        MATRIX44 identity;
        g_matrix44_set_identity(identity);
        for (int matrix : {G_MATRIX_PROJECTION, G_MATRIX_VIEW, G_MATRIX_MODEL})
            dev->transform(G_MODE_SET, matrix, identity);
        for (int light = 1; light <= 9; light++) dev->delete_lightsource(light);
        set(G_LIGHT_MODEL, 0);
        set_color(G_LINE_COLOR, white_ink);
        set(G_LINE_WIDTH, 3);
        dev->clear();
    }
};

const Vec3 north(0, 1, 0);
const std::initializer_list<Vec3> square = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};

} // namespace

TEST_F(X11Drawing, NothingReachesBeyondTheVisibleDepth)
{
    line({{-0.9, 0.8, 0}, {-0.9, 0.8, 3}, {0.9, 0.8, 3}, {0.9, 0.8, 0}}); // back in elsewhere
    line({{-0.9, 0.5, 0}, {0, 0.5, 2}, {0.9, 0.5, 0}});                   // out and in again
    line({{-0.9, 0, -3}, {0.9, 0, 3}});                                   // right through
    patch({{-0.9, -0.3, -3}, {0.9, -0.3, 3}, {0.9, -0.7, 3}, {-0.9, -0.7, -3}}, white_ink);
    dev->point(Vec3(0, -0.9, 1.1));
    for (auto [y, middle, sides] : {std::tuple{0.8, black, black},
                                    {0.5, black, white},
                                    {0.0, white, black},
                                    {-0.5, white, black},
                                    {-0.9, black, black}}) {
        EXPECT_EQ(at(0, y), middle) << y;
        for (double x : {-0.5, 0.5}) EXPECT_EQ(at(x, y), sides) << y;
    }
}

TEST_F(X11Drawing, WhatLiesFarOutsideOrBehindTheViewerIsCutOff)
{
    line({{0, 0, 0}, {1e9, 0, 0}});
    EXPECT_EQ(at(0.9, 0), white);
    EXPECT_EQ(at(-0.5, 0), black);
    patch({{0, -1e7, 0}, {1e7, 0, 0}, {0, 1e7, 0}}, red_ink);
    EXPECT_EQ(at(0.5, 0.9), red);
    EXPECT_EQ(at(-0.5, 0.9), black);

    // The viewer stands at z = 1. A floor runs from far away to behind him.
    dev->clear();
    MATRIX44 perspective = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, -1, 1}};
    dev->transform(G_MODE_SET, G_MATRIX_PROJECTION, perspective);
    patch({{-5, -1, -9}, {5, -1, -9}, {5, -1, 3}, {-5, -1, 3}}, green_ink);
    EXPECT_EQ(at(0, -0.5), green);
    EXPECT_EQ(at(0.9, -0.9), green);
    EXPECT_EQ(at(0, 0.1), black);
    EXPECT_EQ(at(0, 0.9), black);
    VEC3 behind = {0, 1, 3};
    dev->point(behind);
    EXPECT_EQ(at(0, -0.5), green);
}

TEST_F(X11Drawing, NeighbouringPatchesLeaveNoGapAndDoNotOverlap)
{
    constexpr int n = 40;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> shift(-0.4, 0.4);
    std::vector<Vec3> grid;
    for (int i = 0; i <= n; i++)
        for (int j = 0; j <= n; j++)
            grid.emplace_back((i + shift(random)) * 2.4 / n - 1.2,
                              (j + shift(random)) * 2.4 / n - 1.2, 0);
    set(G_LOGIC_OP, int(G_LOGIC_XOR)); // a pixel drawn twice is black again
    for (int i = 0; i < n; i++)
        for (int j = 0; j < n; j++) {
            const Vec3 *corner = &grid[i * (n + 1) + j];
            patch({corner[0], corner[n + 1], corner[n + 2], corner[1]}, white_ink);
        }
    set(G_LOGIC_OP, int(G_LOGIC_COPY));
    std::vector<Pixel> pixels = picture();
    EXPECT_EQ(std::count(pixels.begin(), pixels.end(), white), side * side);
}

TEST_F(X11Drawing, OneBeginServesManyTriangles)
{
    dev->begin_patch3();
    dev->patch_color(red_ink);
    for (double x : {-0.8, 0.2})
        for (const Vec3 &corner : {Vec3(x, 0, 0), Vec3(x + 0.6, 0, 0), Vec3(x, 0.6, 0)})
            dev->patch_vertex(corner);
    dev->end_patch3();
    EXPECT_EQ(at(-0.7, 0.1), red);
    EXPECT_EQ(at(0.3, 0.1), red);
    EXPECT_EQ(at(0, 0.1), black);
}

TEST_F(X11Drawing, LightsColourPatches)
{
    SUPROP_DEV surface = {{0.1, 0, 0}, {1, 1, 1}, {0.5, 0.5, 0.5}, {0, 0, 1}, 2.5, 1};
    set(G_PATCH_SUPROP, surface);
    set(G_LIGHT_MODEL, 1);
    patch(square);
    EXPECT_EQ(at(0, 0), (Pixel{26, 0, 0})) << "emission alone";

    EXPECT_EQ(dev->generate_lightsource(G_LIGHT_AMBIENT), 1);
    EXPECT_EQ(dev->generate_lightsource(G_LIGHT_AMBIENT), 0);
    EXPECT_EQ(dev->generate_lightsource(G_LIGHT_DIRECTIONAL), 2);
    EXPECT_EQ(dev->generate_lightsource(G_LIGHT_POSITIONAL), 3);
    LIGHTSOURCE_DEV ambient = {G_LIGHT_AMBIENT, 1, {0, 0.2, 0}, {}, {}, 0};
    dev->lightsource(G_MODE_SET, 1, &ambient);
    patch(square);
    EXPECT_EQ(at(0, 0), (Pixel{26, 51, 0}));

    // The lamp stands at 60 degrees: half of it is reflected, and its third power shines.
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {1, 1, 1}, {}, {0, std::sqrt(3.0), 1}, 0};
    dev->lightsource(G_MODE_SET, 2, &lamp);
    dev->lightsource(G_MODE_GET, 2, &lamp);
    EXPECT_NEAR(lamp.direction[2], 0.5, 1e-12);
    const Pixel lit = {89, 115, 96};
    for (double z : {3, -3}) {
        patch(square, nullptr, Vec3(0, 0, z));
        EXPECT_EQ(at(0, 0), lit) << "both sides";
    }
    patch(square, red_ink, Vec3(0, 0, 1));
    EXPECT_EQ(at(0, 0), (Pixel{89, 0, 0}));

    // The model turns its normals. Lights stand still, also those near to the surface.
    VEC4 turn = {1, 0, 0, M_PI / 2};
    dev->transform(G_TRANSFORM_ROTATE, G_MATRIX_MODEL, turn);
    patch({{-1, 0, 1}, {1, 0, 1}, {1, 0, -1}, {-1, 0, -1}}, nullptr, north);
    EXPECT_EQ(at(0, 0), lit);
    lamp.on = 0;
    dev->lightsource(G_MODE_SET, 2, &lamp);
    LIGHTSOURCE_DEV bulb = {G_LIGHT_POSITIONAL, 1, {1, 1, 1}, {0, 0, 0.99}, {}, 0};
    dev->lightsource(G_MODE_SET, 3, &bulb);
    patch({{-0.1, 0, 0.1}, {0.1, 0, 0.1}, {0.1, 0, -0.1}, {-0.1, 0, -0.1}}, nullptr, north);
    EXPECT_NEAR(at(0, 0)[0], 26 + 0.5 * 0.98 * 255, 3);
    EXPECT_EQ(reported([] { dev->delete_lightsource(10); }),
              "g_x11_delete_lightsource : illegal light number");
}

TEST_F(X11Drawing, PolygonsGetTheMeanColourOfEachTriangle)
{
    dev->begin_patch();
    const double levels[] = {0.3, 0.6, 0.9, 0};
    int i = 0;
    for (const Vec3 &corner : square) {
        dev->patch_color(Vec3(levels[i], levels[i], 1));
        dev->patch_vertex(corner);
        i++;
    }
    dev->end_patch();
    EXPECT_EQ(at(0.5, -0.5), (Pixel{153, 153, 255}));
    EXPECT_EQ(at(-0.5, 0.5), (Pixel{102, 102, 255}));
}

TEST_F(X11Drawing, DepthCueingDarkensLines)
{
    EXPECT_NE(printed(2, [] { set(G_DEPTHCUE, DEPTHCUE_TYPE{1, 0.5, 0.5, 0.3}); }), "");
    DEPTHCUE_TYPE cue;
    dev->attribute(G_MODE_GET, G_DEPTHCUE, &cue);
    EXPECT_EQ(cue.minimum, 0.1);
    set(G_DEPTHCUE, DEPTHCUE_TYPE{1, 0, 1, 0.2});
    line({{-0.9, 0.5, -1}, {0.9, 0.5, -0.5}});
    line({{-0.9, 0, -1}, {0.9, 0, 0.5}});
    set(G_DEPTHCUE, DEPTHCUE_TYPE{0, 0, 1, 0.2});
    line({{-0.9, -0.5, -1}, {0.9, -0.5, -1}});
    EXPECT_EQ(at(0, 0.5), (Pixel{51, 51, 51}));
    EXPECT_EQ(at(0, 0), (Pixel{153, 153, 153}));
    EXPECT_EQ(at(0, -0.5), white);
}

TEST_F(X11Drawing, PointsAndTextsHaveTheirOwnColours)
{
    set_color(G_POINT_COLOR, red_ink);
    set_color(G_TEXT_COLOR, green_ink);
    set(G_POINT_SIZE, 6.0);
    VEC3 corner = {-0.8, -0.8, 1}, middle = {0, 0, 0}, outside = {-0.5, 0.5, 2};
    dev->point(corner);
    dev->text(middle, "text");
    dev->text(outside, "hidden");
    std::vector<Pixel> pixels = picture();
    EXPECT_EQ(std::count(pixels.begin(), pixels.end(), red), 36);
    EXPECT_EQ(at(-0.8, -0.8), red);
    auto letters = std::count(pixels.begin(), pixels.end(), green);
    EXPECT_GT(letters, 20);
    EXPECT_LT(letters, 100) << "one word";
}

TEST_F(X11Drawing, AttributesAnswerAsTheyWereSet)
{
    int width = 0, size[2] = {0, 50}, number = 7;
    set(G_LINE_WIDTH, -3);
    dev->attribute(G_MODE_GET, G_LINE_WIDTH, &width);
    EXPECT_EQ(width, -3);
    EXPECT_EQ(dev->attribute(G_MODE_SET, G_RESOLUTION, size), 1);
    dev->attribute(G_MODE_GET, G_RESOLUTION, size);
    EXPECT_EQ(size[0], side) << "a window without a width is refused";
    EXPECT_EQ(dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &number), 1);
    dev->attribute(G_MODE_GET, G_LIGHT_MODEL, &number);
    EXPECT_EQ(number, 0);
    EXPECT_EQ(dev->attribute(G_MODE_ASK, G_ZBUFF_ABILITY, nullptr), 0);
    EXPECT_EQ(dev->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr), 9);
    EXPECT_EQ(printed(2, [] { dev->attribute(G_MODE_ASK, G_LIGHT_MODEL, nullptr); }),
              "g_x11_attribute: Unknown mode 0 for type G_LIGHT_MODEL (15)\n");
    EXPECT_EQ(reported([] { dev->attribute(G_MODE_GET, G_LINE_COLOR, nullptr); }),
              "g_x11_attribute: nil data pointer");
    VEC3 beyond = {1.5, -2, 0.5};
    g_x11_pixel(beyond);
    EXPECT_EQ(Vec3(beyond), Vec3(1, 0, 0.5));
}

TEST_F(X11Drawing, WithoutABackBufferItDrawsIntoTheWindow)
{
    int buffered;
    set(G_DOUBLEBUFFER, 0);
    dev->attribute(G_MODE_GET, G_DOUBLEBUFFER, &buffered);
    EXPECT_EQ(buffered, 0);
    dev->clear();
    patch(square, red_ink);
    EXPECT_EQ(at(0, 0), red);
    set(G_DOUBLEBUFFER, 1);
    dev->clear();
    EXPECT_EQ(at(0, 0), black);
}
