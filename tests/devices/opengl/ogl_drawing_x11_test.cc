// What the OpenGL device draws, by the pixels that arrive in its window.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <utility>

#include "kernel/memory/heap.hh"
#include "kernel/objects/class.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/devices/solids.h"
#include "zolpa/devices/texture.h"
#include "zolpa/math/matrices.h"

using namespace zl;

namespace
{

GRAPHICDEVICE *dev;
using Pixel = std::array<int, 3>;
constexpr Pixel black = {0, 0, 0}, white = {255, 255, 255}, red = {255, 0, 0}, green = {0, 255, 0},
                blue = {0, 0, 255};
const VEC3 red_ink = {1, 0, 0}, green_ink = {0, 1, 0}, blue_ink = {0, 0, 1}, white_ink = {1, 1, 1};

// A square between -r and r around (x, y), at the depth z.
void square(double x, double y, double z, double r, bool turned = false)
{
    const int order[2][4] = {{0, 1, 2, 3}, {3, 2, 1, 0}};
    const double corners[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    dev->begin_patch();
    for (int k : order[turned]) {
        VEC3 p = {x + r * corners[k][0], y + r * corners[k][1], z};
        dev->patch_vertex(p);
    }
    dev->end_patch();
}

void line(double y)
{
    VEC3 from = {-0.5, y, 0.9}, to = {0.5, y, 0.9};
    dev->move(from);
    dev->draw(to);
}

Pixel at(double x, double y)
{
    unsigned char pixel[3];
    int format = G_RGB;
    send(dev, "read-window", int((x + 1) * 100), int((y + 1) * 100), 1, 1, &format, pixel);
    return {pixel[0], pixel[1], pixel[2]};
}

// The same without the rounding of filters.
Pixel nearly_at(double x, double y)
{
    Pixel pixel = at(x, y);
    for (int &part : pixel) part = part > 250 ? 255 : part < 5 ? 0 : part;
    return pixel;
}

void set(int type, int value)
{
    dev->attribute(G_MODE_SET, type, &value);
}

void set_color(int type, const VEC3 rgb)
{
    VEC3 copy = {rgb[0], rgb[1], rgb[2]};
    dev->attribute(G_MODE_SET, type, copy);
}

void set_surface(const VEC3 diffuse, double opacity = 1)
{
    SUPROP_DEV surface = {};
    std::copy_n(diffuse, 3, surface.diffuse);
    surface.opacity = opacity;
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &surface);
}

class OglDrawing : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        dev = send(GraphicDevice, "get-stddev");
        ASSERT_NE(dev, nullptr);
        ASSERT_STREQ(dev->isa->name, "GraphicOgl");
        int size[2] = {200, 200};
        dev->attribute(G_MODE_SET, G_RESOLUTION, size);
        int light = dev->generate_lightsource(G_LIGHT_DIRECTIONAL);
        EXPECT_EQ(light, 2);
        LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {1, 1, 1}, {}, {0, 0, 1}, 0};
        dev->lightsource(G_MODE_SET, light, &lamp);
        set(G_ANTIALIAS, 0);
        set(G_LINE_WIDTH, 3);
    }
    void SetUp() override
    {
        MATRIX44 identity;
        g_matrix44_set_identity(identity);
        for (int matrix : {G_MATRIX_PROJECTION, G_MATRIX_VIEW, G_MATRIX_MODEL})
            dev->transform(G_MODE_SET, matrix, identity);
        set(G_LIGHT_MODEL, 0);
        set_surface(white_ink);
        set_color(G_LINE_COLOR, white_ink);
        dev->patch_normal(blue_ink);
        dev->clear();
    }
};

} // namespace

TEST_F(OglDrawing, WhatLiesInFrontHidesTheRestAndTransparencyMixes)
{
    dev->patch_color(red_ink);
    square(0, 0, 0.5, 0.5); // z = 1 is nearest to the viewer
    dev->patch_color(green_ink);
    square(0.4, 0, 0, 0.5);
    const double glass[4] = {0, 0, 1, 0.5};
    dev->patch_color4(glass);
    square(0, -0.4, 0.8, 0.2);
    EXPECT_EQ(at(0, 0), red);
    EXPECT_EQ(at(0.7, 0), green);
    Pixel mixed = at(0, -0.3);
    EXPECT_NEAR(mixed[0], 128, 1);
    EXPECT_NEAR(mixed[2], 128, 1);
}

TEST_F(OglDrawing, PatchesAndLinesInTurnsShowWhatTheirOrderAsksFor)
{
    const VEC4 glass = {0, 0, 1, 0.5};
    const auto draw = [&](bool is_glass, double y) {
        dev->patch_color(red_ink);
        square(0, y, 0, 0.1);
        line(y); // in front of it, at 0.9
        square(0.4, y, 0, 0.1);
        if (is_glass) dev->patch_color4(glass);
        square(0, y, 0.95, 0.05);
        line(y + 0.07);
    };
    draw(false, 0.5);
    draw(true, 0);
    set(G_ZBUFFER, 0);
    draw(false, -0.5);
    set(G_ZBUFFER, 1);
    EXPECT_EQ(at(0, 0.5), red) << "the nearest patch hides the line";
    EXPECT_EQ(at(0.4, 0.5), white) << "and the line a patch that follows";
    EXPECT_NEAR(at(0, 0)[0], 128, 1) << "the line shows through";
    EXPECT_EQ(at(0, -0.5), red);
    EXPECT_EQ(at(0.4, -0.5), red) << "without depths the last one counts";
    EXPECT_EQ(at(0, -0.43), white);
}

TEST_F(OglDrawing, PatchesHaveTheirColourOrThatOfTheSurface)
{
    set(G_LIGHT_MODEL, 1);
    set_surface(green_ink);
    square(-0.5, 0.5, 0, 0.3);
    dev->begin_patch(); // a colour within a patch ends with it
    dev->patch_color(red_ink);
    for (double x : {0.2, 0.8, 0.5}) {
        VEC3 p = {x, x == 0.5 ? 0.8 : 0.2, 0};
        dev->patch_vertex(p);
    }
    dev->end_patch();
    square(-0.5, -0.5, 0, 0.3);
    dev->patch_color(blue_ink); // one between patches holds
    square(0.5, -0.5, 0, 0.3);
    EXPECT_EQ(at(-0.5, 0.5), green);
    EXPECT_EQ(at(0.5, 0.4), red);
    EXPECT_EQ(at(-0.5, -0.5), green);
    EXPECT_EQ(at(0.5, -0.5), blue);
}

TEST_F(OglDrawing, ASurfaceSetWithinAPatchColoursItsVertices)
{
    SUPROP_DEV saved, plane = {{}, {0, 0, 1}, {}, {}, 0, 1};
    set(G_LIGHT_MODEL, 1);
    dev->begin_patch();
    set(G_LIGHT_MODEL, 0);
    dev->attribute(G_MODE_GET, G_PATCH_SUPROP, &saved);
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &plane);
    const double corners[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (auto &corner : corners) {
        VEC3 p = {corner[0] / 2, corner[1] / 2, 0};
        dev->patch_vertex(p);
    }
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &saved);
    set(G_LIGHT_MODEL, 1);
    dev->end_patch();
    square(0.8, 0, 0, 0.1);
    EXPECT_EQ(at(-0.3, 0.3), blue);
    EXPECT_EQ(at(0.3, -0.3), blue);
    EXPECT_EQ(at(0.8, 0), white);
}

TEST_F(OglDrawing, LightingDependsOnNormalsNotOnTheOrderOfCorners)
{
    set(G_LIGHT_MODEL, 1);
    square(-0.5, 0.5, 0, 0.3);
    square(0.5, 0.5, 0, 0.3, true);
    VEC3 mirror = {-1, 1, 1}, smaller = {0.5, 0.5, 0.5};
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_MODEL, mirror);
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_MODEL, smaller);
    square(1, -1, 0, 0.6);
    const VEC3 half = {0, 1e-30 * sin(M_PI / 3), 1e-30 * cos(M_PI / 3)}, none = {0, 0, 0};
    dev->patch_normal(half);
    square(-1, -1, 0, 0.6);
    dev->patch_normal(none);
    square(0, 0, 0, 0.2);
    EXPECT_EQ(at(-0.5, 0.5), white);
    EXPECT_EQ(at(0.5, 0.5), white);
    EXPECT_EQ(at(-0.5, -0.5), white) << "mirrored and scaled";
    EXPECT_NEAR(at(0.5, -0.5)[0], 128, 2) << "the normal is short and leans by 60 degrees";
    EXPECT_EQ(at(0, 0), black) << "a patch without a direction reflects nothing";
}

TEST_F(OglDrawing, PolylinesGoOnAfterInterruptionsAndKeepTheirColour)
{
    dev->patch_color(blue_ink);
    square(0, 0, 0, 0.1);
    dev->line_color(red_ink);
    line(0.5);
    VEC3 corner = {-0.9, 0.25, 0.9}, next = {0.9, 0.25, 0.9}, marker = {0, -0.5, 0};
    dev->move(corner);
    dev->point(marker);
    dev->draw(next);
    set_color(G_LINE_COLOR, green_ink);
    line(-0.25);
    EXPECT_EQ(at(0, 0.5), red);
    EXPECT_EQ(at(0, 0.25), red);
    EXPECT_EQ(at(0, -0.25), green);
    EXPECT_EQ(at(0, -0.5), white);
    EXPECT_EQ(at(0, 0), blue);
}

TEST_F(OglDrawing, SmoothedCurvesHaveNoGapsHoweverFinelyTheyAreSampled)
{
    const VEC3 centre = {0, 0, 0};
    set(G_ANTIALIAS, 1);
    for (int segments : {40, 300, 4000}) {
        dev->clear();
        g_draw_circle(centre, 0.8, nullptr, segments, dev);
        int gaps = 0;
        for (double angle = 0; angle < 2 * M_PI; angle += 0.01)
            gaps += at(0.8 * std::cos(angle), 0.8 * std::sin(angle))[0] < 80;
        EXPECT_EQ(gaps, 0) << segments << " segments";
    }
    dev->patch_color(red_ink);
    square(0, 0, -0.5, 1);
    EXPECT_EQ(at(0.8, 0), white) << "the curve hides what lies behind it";
    set(G_ANTIALIAS, 0);
}

TEST_F(OglDrawing, SmoothedLinesLieOnThePatchesThatFollowThem)
{
    set(G_ANTIALIAS, 1);
    dev->patch_color(red_ink);
    for (int i = 0; i < 10; i++) {
        const double x = 0.2 * i - 0.9;
        square(x, 0, 0, 0.1);
        VEC3 from = {x - 0.1, 0.005, 0}, to = {x + 0.1, 0.005, 0};
        dev->move(from);
        dev->draw(to);
    }
    for (double x = -0.95; x < 0.95; x += 0.01) EXPECT_EQ(at(x, 0.005), white) << x;
    set(G_ANTIALIAS, 0);
}

TEST_F(OglDrawing, LinesAreSmoothedAsTheLastSettingSays)
{
    auto is_smooth = [] {
        dev->clear();
        VEC3 from = {-0.9, -0.3, 0}, to = {0.9, 0.3, 0};
        dev->move(from);
        dev->draw(to);
        int grey = 0;
        for (double x = -0.8; x < 0.8; x += 0.01)
            for (double y = -0.3; y < 0.3; y += 0.01)
                grey += at(x, y) != black && at(x, y) != white;
        return grey > 0;
    };
    EXPECT_FALSE(is_smooth());
    send(dev, "set-output-quality", 1);
    EXPECT_TRUE(is_smooth());
    send(dev, "set-output-quality", 0);
    EXPECT_FALSE(is_smooth());
    set(G_ANTIALIAS, 1);
    EXPECT_TRUE(is_smooth());
    set(G_ANTIALIAS, 0);
    EXPECT_FALSE(is_smooth());
}

TEST_F(OglDrawing, WidthsOfOtherDevicesAreTaken)
{
    for (auto [given, taken] : {std::pair(3, 3), {0, 1}, {-2, 2}}) {
        int width = given;
        dev->attribute(G_MODE_SET, G_LINE_WIDTH, &width);
        dev->attribute(G_MODE_GET, G_LINE_WIDTH, &width);
        EXPECT_EQ(width, taken);
    }
}

TEST_F(OglDrawing, ListsDrawInTheCallersColoursAndLeaveItsAttributesAlone)
{
    int list = dev->begin_list(0);
    ASSERT_GT(list, 0);
    EXPECT_EQ(dev->begin_list(0), 0) << "one list at a time";
    square(0, 0, 0, 0.2);
    VEC3 step = {0.5, 0, 0};
    dev->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL, step);
    set_color(G_LINE_COLOR, red_ink);
    line(0.1);
    dev->end_list();
    VEC3 line_color;
    dev->attribute(G_MODE_GET, G_LINE_COLOR, line_color);
    EXPECT_EQ(line_color[1], 1);

    VEC3 start = {-1.2, 0.5, 0}, below = {-1.5, -1, 0};
    dev->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL,
                   start); // from (0.5, 0): recording moved it
    for (const auto &ink : {&red_ink, &green_ink, &blue_ink}) {
        dev->patch_color(*ink);
        EXPECT_EQ(dev->call_list(list), 1);
    }
    dev->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL, below);
    set_surface(green_ink);
    set(G_LIGHT_MODEL, 1);
    dev->call_list(list);
    EXPECT_EQ(at(-0.7, 0.45), red);
    EXPECT_EQ(at(-0.2, 0.45), green);
    EXPECT_EQ(at(0.3, 0.45), blue);
    EXPECT_EQ(at(-0.7, -0.55), green);
    dev->delete_list(list);
    testing::internal::CaptureStdout();
    EXPECT_EQ(dev->call_list(list), 0);
    dev->delete_list(list);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Invalid list-id"), std::string::npos);
}

TEST_F(OglDrawing, ListsAreLitAlikeInAndOutOfMirrors)
{
    set(G_LIGHT_MODEL, 1);
    VEC3 mirror = {-1, 1, 1}, down = {0, -1, 0};
    MATRIX44 before;
    dev->transform(G_MODE_GET, G_MATRIX_MODEL, before);
    const int list = dev->begin_list(0);
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_MODEL, mirror);
    square(0.5, 0.5, 0, 0.3);
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, before);
    square(0.5, 0.5, 0, 0.3);
    dev->end_list();
    dev->call_list(list);
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_MODEL, mirror);
    dev->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL, down);
    dev->call_list(list);
    EXPECT_EQ(at(-0.5, 0.5), white) << "a mirror in the list";
    EXPECT_EQ(at(0.5, 0.5), white) << "after it";
    EXPECT_EQ(at(0.5, -0.5), white) << "the list in a mirror";
}

TEST_F(OglDrawing, MatricesComeBackAsTheyWereSet)
{
    MATRIX44 projection = {{1, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 0.5, 0.1}, {0, 0, -0.2, 1}}, got;
    dev->transform(G_MODE_SET, G_MATRIX_PROJECTION, projection);
    dev->transform(G_MODE_GET, G_MATRIX_PROJECTION, got);
    EXPECT_EQ(memcmp(got, projection, sizeof got), 0);
    double quarter_turn[4] = {0, 0, 2, 90};
    dev->transform(G_TRANSFORM_ROTATE, G_MATRIX_MODEL, quarter_turn);
    dev->transform(G_MODE_GET, G_MATRIX_COMBINED, got);
    EXPECT_NEAR(got[1][0], 2, 1e-12);
    dev->transform(G_MODE_GET, G_MATRIX_INVERSE_MODEL_VIEW, got);
    EXPECT_NEAR(got[0][1], 1, 1e-12);
}

TEST_F(OglDrawing, ClipPlanesCutAndDepthCueFadesTheBackground)
{
    OGL_CLIPPLANE plane = {1, 0, 0, 0, 1, 0, 3};
    for (int mode : {G_MODE_SET, G_MODE_SWITCH_PLANE}) dev->attribute(mode, G_CLIPPLANE, &plane);
    square(0, 0, 0, 0.5);
    plane.on = 0;
    dev->attribute(G_MODE_SWITCH_PLANE, G_CLIPPLANE, &plane);
    EXPECT_EQ(at(-0.2, 0), black);
    EXPECT_EQ(at(0.2, 0), white);
    EXPECT_EQ(dev->attribute(G_MODE_END_FRAME, G_CLIPPLANE, nullptr), -1);

    DEPTHCUE_TYPE cue = {1, -1, 1, 0.2};
    dev->attribute(G_MODE_SET, G_DEPTHCUE, &cue);
    square(-0.7, 0.7, 0.98, 0.2);
    square(0, 0.7, 0, 0.2);
    square(0.7, 0.7, -0.98, 0.2);
    cue = {0, -2, 1, 0.2};
    testing::internal::CaptureStderr();
    dev->attribute(G_MODE_SET, G_DEPTHCUE, &cue);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("out of range"), std::string::npos);
    dev->attribute(G_MODE_GET, G_DEPTHCUE, &cue);
    EXPECT_EQ(cue.near_bound, -1);
    EXPECT_NEAR(at(-0.7, 0.7)[0], 253, 3);
    EXPECT_NEAR(at(0, 0.7)[0], 153, 3);
    EXPECT_NEAR(at(0.7, 0.7)[0], 53, 3);
}

namespace
{

// A strip of the texture from s = 0 at the left to s = 1 at the right.
void textured_strip(int texture, double y)
{
    EXPECT_EQ(dev->begin_texture(texture), 1);
    dev->begin_patch();
    for (int k = 0; k < 4; k++) {
        bool right = k == 1 || k == 2;
        VEC3 p = {right ? 0.9 : -0.9, y + (k > 1 ? 0.2 : 0), 0}, s = {right ? 1.0 : 0.0, 0, 0};
        dev->texture_coord(s);
        dev->patch_vertex(p);
    }
    dev->end_patch();
    dev->end_texture();
}

} // namespace

TEST_F(OglDrawing, TexturesTakeFloatsBordersAndColourMaps)
{
    send(dev, "set-glbl-gr-ptch", G_TEXTURE);
    float bar[4 + 2][4] = {{1, 1, 1, 1}, {1, 0, 0, 1}, {1, 0, 0, 1},
                           {0, 1, 0, 1}, {0, 1, 0, 1}, {1, 1, 1, 1}};
    int with_border =
        dev->add_texture(1, 4, 1, 1, 1, 4, G_RGBA, G_TEXTURE_FLOAT, nullptr,
                         TEXTURE_KEEPS_DATA | TEXTURE_USES_LISTS | TEXTURE_USES_OBJECT, bar);
    const unsigned char indices[4] = {1, 1, 2, 2};
    const double colors[3][4] = {{1, 1, 1, 1}, {0, 0, 1, 1}, {1, 0, 0, 1}};
    int indexed = dev->add_texture(1, 4, 1, 1, 0, 1, G_COLOR_INDEX, G_TEXTURE_UNSIGNED_CHAR,
                                   nullptr, 0, indices);
    EXPECT_EQ(dev->texture_colormap(indexed, 3, G_TEXTURE_DOUBLE, colors), 1);
    const unsigned char slices[2][3] = {{0, 255, 0}, {255, 0, 0}};
    int solid = dev->add_texture(3, 1, 1, 2, 0, 3, G_RGB, G_TEXTURE_UNSIGNED_CHAR, nullptr,
                                 TEXTURE_KEEPS_DATA, slices);
    textured_strip(solid, -0.5);
    textured_strip(with_border, 0.5);
    textured_strip(indexed, 0);
    EXPECT_EQ(at(-0.5, 0.6), red);
    EXPECT_EQ(at(0.5, 0.6), green);
    EXPECT_EQ(at(-0.5, 0.1), blue);
    EXPECT_EQ(at(0.5, 0.1), red);
    EXPECT_EQ(at(0, -0.4), green);
    dev->remove_texture(solid);
    dev->remove_texture(with_border);
    dev->remove_texture(indexed);
    send(dev, "set-glbl-gr-ptch", G_PATCH);
}

TEST_F(OglDrawing, TexelsOfOneNumberCanShowColours)
{
    send(dev, "set-glbl-gr-ptch", G_TEXTURE);
    const unsigned char greens[2][3] = {{0, 0, 255}, {0, 0, 0}};
    int texture = dev->add_texture(2, 3, 2, 1, 0, 3, G_GREEN, G_TEXTURE_UNSIGNED_CHAR, nullptr,
                                   TEXTURE_KEEPS_DATA, greens);
    EXPECT_EQ(g_global_textures[texture].texel_size, 1);
    textured_strip(texture, 0.5);
    EXPECT_EQ(at(-0.5, 0.6), black);
    EXPECT_EQ(at(0.8, 0.6), green);
    dev->remove_texture(texture);
    send(dev, "set-glbl-gr-ptch", G_PATCH);
}

TEST_F(OglDrawing, ATextureThatCannotBeMadeHasNoHandle)
{
    EXPECT_EQ(dev->add_texture(4, 1, 1, 1, 0, 3, G_RGB, G_TEXTURE_FLOAT, nullptr, 0, nullptr), -1);
    EXPECT_EQ(g_texture_copy(dev, 77, 3, G_RGB, G_TEXTURE_FLOAT), -1);
}

TEST_F(OglDrawing, TexturesAreMappedWithTheirMatrixAndSize)
{
    send(dev, "set-glbl-gr-ptch", G_TEXTURE);
    const unsigned char stripes[3][3] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
    constexpr int flags = TEXTURE_USES_OBJECT;
    int texture =
        dev->add_texture(1, 3, 1, 1, 0, 3, G_RGB, G_TEXTURE_UNSIGNED_CHAR, nullptr, flags, stripes);
    int other =
        dev->add_texture(2, 1, 1, 1, 0, 3, G_RGB, G_TEXTURE_UNSIGNED_CHAR, nullptr, flags, stripes);
    ASSERT_GT(texture, 0);
    g_texture_set_attribute(dev, G_TEXTURE_MAG_FILTER, texture, G_TEXTURE_LINEAR_MODE);
    g_texture_set_attribute(dev, G_TEXTURE_WRAP_X, texture, G_TEXTURE_BEST_CLAMP);
    textured_strip(texture, 0.5);
    textured_strip(other, 0);
    double shift[3] = {1.0 / 3, 0, 0};
    g_texture_transform(G_TRANSFORM_TRANSLATE, texture, shift);
    textured_strip(texture, -0.5);

    EXPECT_EQ(nearly_at(-0.6, 0.6), red);
    EXPECT_EQ(nearly_at(0, 0.6), green);
    EXPECT_EQ(nearly_at(0.85, 0.6), blue) << "no black from the padding";
    EXPECT_EQ(at(0, 0.1), red);
    EXPECT_EQ(nearly_at(-0.6, -0.4), green);

    double twice[3] = {2, 1, 1};
    g_texture_transform(G_TRANSFORM_SCALE, texture, twice);
    g_texture_set_attribute(dev, G_TEXTURE_MAG_FILTER, texture, G_TEXTURE_NEAREST_MODE);
    g_texture_set_attribute(dev, G_TEXTURE_WRAP_X, texture, G_TEXTURE_REPEAT);
    textured_strip(texture, -0.8);
    const Pixel repeated[] = {green, blue, red, green, blue, red};
    for (int i = 0; i < 6; i++) EXPECT_EQ(at(-0.75 + 0.3 * i, -0.7), repeated[i]);

    testing::internal::CaptureStderr();
    dev->end_texture();
    dev->remove_texture(texture);
    dev->remove_texture(other);
    dev->end_texture();
    std::string messages = testing::internal::GetCapturedStderr();
    EXPECT_NE(messages.find("without a preceeding begin_texture"), std::string::npos);
    EXPECT_NE(messages.find("pointless call of end_texture()"), std::string::npos);
    send(dev, "set-glbl-gr-ptch", G_PATCH);
}

TEST_F(OglDrawing, TextsHaveInkBlanksAndColour)
{
    set_color(G_TEXT_COLOR, red_ink);
    VEC3 p = {-0.5, 0, 0};
    dev->text(p, "I I");
    auto ink_in = [](int left, int right) {
        unsigned char pixels[13][100][3];
        int format = G_RGB, count = 0;
        send(dev, "read-window", 50, 97, 100, 13, &format, pixels);
        for (auto &row : pixels)
            for (int x = left; x < right; x++) count += row[x][0] == 255 && row[x][1] == 0;
        return count;
    };
    EXPECT_GT(ink_in(0, 8), 8);
    EXPECT_EQ(ink_in(8, 16), 0);
    EXPECT_GT(ink_in(16, 24), 8);
    char *font, first[] = "8x13", unknown[] = "no-such-font";
    dev->attribute(G_MODE_GET, G_FONT, &font);
    EXPECT_STREQ(font, "8x13");
    dev->attribute(G_MODE_SET, G_FONT, unknown);
    dev->text(p, "still readable");
    dev->attribute(G_MODE_SET, G_FONT, first);
}

TEST_F(OglDrawing, GridModeRefusesPatchesVisibly)
{
    send(dev, "set-grid-patch", G_GRID);
    square(0, 0, 0, 0.5);
    send(dev, "set-grid-patch", G_PATCH);
    EXPECT_EQ(at(0, 0), black);
    square(0, 0, 0, 0.1);
    EXPECT_EQ(at(0, 0), white);
}

TEST_F(OglDrawing, ASavedPictureComesBack)
{
    dev->patch_color(red_ink);
    square(-0.5, 0.5, 0, 0.3);
    EXPECT_TRUE(send(dev, "output-state", 0, nullptr));
    dev->clear();
    EXPECT_EQ(at(-0.5, 0.5), black);
    EXPECT_TRUE(send(dev, "output-state", 1, nullptr));
    dev->patch_color(green_ink);
    square(0.5, 0.5, -0.9, 0.3);
    EXPECT_EQ(at(-0.5, 0.5), red);
    EXPECT_EQ(at(0.5, 0.5), green);
    EXPECT_EQ(at(-0.5, -0.5), black);
    int size[2] = {250, 250};
    dev->attribute(G_MODE_SET, G_RESOLUTION, size);
    EXPECT_FALSE(send(dev, "output-state", 1, nullptr)) << "the window has another size";
    EXPECT_FALSE(send(dev, "output-state", 2, nullptr)) << "and the picture is gone";
    size[0] = size[1] = 200;
    dev->attribute(G_MODE_SET, G_RESOLUTION, size);
}

// Clients draw without a message. OpenGL itself needs its memory.
TEST_F(OglDrawing, VerticesWithoutMemoryAreMissing)
{
    for (int allocation = 1; allocation <= 3; allocation++) {
        dev->begin_patch();
        heap::failing_allocation = allocation;
        EXPECT_NO_THROW(for (int i = 0; i < 20000 * allocation; i++) dev->patch_vertex(red_ink));
        EXPECT_LE(std::exchange(heap::failing_allocation, 0), 0);
        dev->end_patch();
        dev->clear();
        square(0, 0, 0, 0.5);
        EXPECT_EQ(at(0, 0), white);
    }
}
