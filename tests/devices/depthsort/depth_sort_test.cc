// The record of a frame and the depth sort, by what is painted last at places all over the screen.
#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <random>

#include "devices/common/device_state.hh"
#include "devices/depthsort/depth_patch.hh"
#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;
using depth::turn;

namespace
{

using Triangle = std::array<Vec3, 3>;
constexpr int exact = DEPTH_SORT_EXACT;
const Vec3 red(1, 0, 0), green(0, 1, 0);

// NaN outside the triangle.
double depth_at(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &p)
{
    const double whole = turn(a, b, c), u = turn(p, b, c) / whole, v = turn(a, p, c) / whole;
    return u >= 0 && v >= 0 && u + v <= 1 ? u * a[2] + v * b[2] + (1 - u - v) * c[2] : NAN;
}

double depth_at(const Patch &patch, const Vec3 &p)
{
    const auto &v = patch.vertices;
    return depth_at(v[0].position, v[1].position, v[2].position, p);
}

std::vector<Triangle> soup(int count, double size, unsigned seed)
{
    std::mt19937 random(seed);
    auto somewhere = [&random](double reach) {
        std::uniform_real_distribution<double> x(-reach, reach);
        return Vec3{x(random), x(random), x(random)};
    };
    std::vector<Triangle> triangles(count);
    for (Triangle &triangle : triangles) {
        const Vec3 centre = somewhere(0.98 - size);
        for (Vec3 &corner : triangle) corner = centre + somewhere(size);
    }
    return triangles;
}

// Each lies on the next one with its tip, and none touches another.
std::vector<Triangle> ring_of_three()
{
    std::vector<Triangle> triangles;
    for (int i = 0; i < 3; i++) {
        const double c = std::cos(2 * M_PI * i / 3), s = std::sin(2 * M_PI * i / 3);
        auto turned = [&](double x, double y, double z) {
            return Vec3(c * x - s * y, s * x + c * y, z);
        };
        triangles.push_back(
            {turned(-0.8, -0.4, -0.5), turned(-0.8, -0.1, -0.5), turned(0.9, -0.25, 0.5)});
    }
    return triangles;
}

std::vector<Triangle> waves(int side)
{
    auto at = [side](int i, int j) {
        const double x = 1.4 * i / side - 0.7, y = 1.4 * j / side - 0.7;
        const double h = 0.25 * std::sin(7 * x) * std::cos(6 * y);
        return Vec3(x + 0.2 * y, 0.5 * y + 0.85 * h, 0.5 * h - 0.85 * y);
    };
    std::vector<Triangle> triangles;
    for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) {
            triangles.push_back({at(i, j), at(i + 1, j), at(i + 1, j + 1)});
            triangles.push_back({at(i, j), at(i + 1, j + 1), at(i, j + 1)});
        }
    return triangles;
}

std::vector<Triangle> waves_and_plane()
{
    std::vector<Triangle> triangles = waves(16);
    triangles.push_back({Vec3(-0.9, -0.5, 0.8), Vec3(0.9, -0.45, 0.8), Vec3(0, 0.5, -0.9)});
    return triangles;
}

class DepthSort : public testing::Test
{
protected:
    DepthSort()
    {
        device.abilities[G_ZBUFF_ABILITY] = 0;
        send(device.dev, "set-glbl-gr-ptch", G_PATCH);
        set(device, G_LIGHT_MODEL, 0);
        // Lines and patches are kept apart: note how many patches came before each line.
        static DepthSort *test;
        static auto *draw = device->draw_direct;
        test = this;
        device->draw_direct = [](const double *p) {
            test->patches_before.push_back(test->device.patches.size());
            return draw(p);
        };
    }

    void patch(std::initializer_list<Vec3> corners, const Vec3 &color = {1, 1, 1})
    {
        device->begin_patch();
        device->patch_color(color);
        for (const Vec3 &corner : corners) device->patch_vertex(corner);
        device->end_patch();
    }
    void line(const Vec3 &from, const Vec3 &to)
    {
        device->move(from);
        device->draw(to);
    }
    void draw(const std::vector<Triangle> &triangles)
    {
        for (const Triangle &t : triangles) patch({t[0], t[1], t[2]});
    }
    std::string replay(int action, int flags = 0)
    {
        device.forget();
        patches_before.clear();
        return printed(2, [&] { g_patch_depthsort(action, flags); });
    }

    // At how many places something else is painted last than what is nearest.
    int wrong_places(const std::vector<Triangle> &triangles)
    {
        int wrong = 0;
        for (double x = -0.9913; x < 1; x += 0.0331)
            for (double y = -0.9871; y < 1; y += 0.0337) {
                double nearest = -2, last = -2;
                for (const Triangle &t : triangles)
                    nearest = std::fmax(nearest, depth_at(t[0], t[1], t[2], {x, y, 0}));
                for (size_t i = device.patches.size(); i-- > 0 && last == -2;)
                    last = std::fmax(last, depth_at(device.patches[i], {x, y, 0}));
                wrong += std::abs(nearest - last) > 1e-5;
            }
        return wrong;
    }

    RecordingDevice device;
    std::vector<size_t> patches_before;
};

} // namespace

TEST_F(DepthSort, WhatIsNearestIsPaintedLast)
{
    const std::vector<Triangle> scenes[] = {ring_of_three(), waves_and_plane(), soup(25, 0.8, 1),
                                            soup(300, 0.2, 2)};
    for (const auto &scene : scenes) {
        draw(scene);
        replay(DEPTH_SORT_FULL, 0);
        const double area = device.area();
        EXPECT_GT(wrong_places(scene), 0) << "without the exact sort; " << scene.size();

        draw(scene);
        replay(DEPTH_SORT_FULL, exact);
        EXPECT_EQ(wrong_places(scene), 0) << scene.size();
        EXPECT_NEAR(device.area(), area, 1e-6) << "pieces make up the whole";
        const size_t pieces = device.patches.size();

        draw(scene);
        replay(DEPTH_SORT_FULL, exact | DEPTH_SORT_DROP_HIDDEN);
        EXPECT_EQ(wrong_places(scene), 0) << "without what is hidden; " << scene.size();
        if (scene.size() > 3) {
            EXPECT_LT(device.patches.size(), pieces);
        }
    }
}

TEST_F(DepthSort, ASurfaceThatOnlyHidesItselfIsNotCut)
{
    draw(waves(30));
    replay(DEPTH_SORT_FULL, exact | DEPTH_SORT_INTERSECTIONS);
    EXPECT_EQ(device.patches.size(), waves(30).size());
    EXPECT_EQ(device.lines.size(), 0u);
}

TEST_F(DepthSort, LinesOnASurfaceAreNeitherSwallowedNorShiningThrough)
{
    const std::vector<Triangle> scene = waves_and_plane();
    for (const Triangle &t : scene) line(t[0], t[1]); // before their surface
    draw(scene);
    replay(DEPTH_SORT_FULL, exact);
    int seen = 0, swallowed = 0, hidden = 0, shining = 0;
    for (size_t i = 0; i < device.lines.size(); i++) {
        const Line &piece = device.lines[i];
        const Vec3 middle = (piece.from + piece.to) / 2, along = piece.to - piece.from;
        if (piece.length() < 0.03) continue;
        for (double side : {-0.0005, 0.0005}) { // both halves of its width
            const Vec3 p = middle + side * unit({along[1], -along[0], 0});
            double nearest = -2;
            bool is_covered = false, is_hidden = false;
            for (size_t k = 0; k < device.patches.size(); k++)
                if (double z = depth_at(device.patches[k], p); !std::isnan(z)) {
                    nearest = std::max(nearest, z);
                    is_covered |= k >= patches_before[i];
                    is_hidden |= depth_at(device.patches[k], middle) > middle[2] + 0.02;
                }
            if (nearest < p[2] + 0.001) seen++, swallowed += is_covered;
            if (is_hidden) hidden++, shining += !is_covered;
        }
    }
    EXPECT_GT(std::min(seen, hidden), 100);
    EXPECT_EQ(swallowed, 0);
    EXPECT_EQ(shining, 0);
}

TEST_F(DepthSort, TrianglesThatPierceEachOtherGetABlackLine)
{
    patch({{-0.5, -0.5, -0.5}, {0.5, -0.5, 0.5}, {0, 0.5, 0}}, red);
    patch({{-0.5, 0.3, 0.5}, {0.5, 0.3, -0.5}, {0, -0.8, 0}}, green);
    EXPECT_EQ(replay(DEPTH_SORT_FULL, exact | DEPTH_SORT_INTERSECTIONS),
              "Depthsorting. Press 'q'<RET> to exit, 'f'<RET> to switch to fast mode, '?'.\n");
    ASSERT_EQ(device.lines.size(), 1u);
    EXPECT_NEAR(device.lines[0].length(), 0.8, 1e-9);
    EXPECT_EQ(device.lines[0].color, Vec3());
    EXPECT_EQ(patches_before[0], device.patches.size());
}

TEST_F(DepthSort, WhatLeavesTheCubeIsCutOrDropped)
{
    for (int flags : {0, int(DEPTH_SORT_RAW_CLIPPING)}) {
        patch({{0, 0, 0}, {2, 0, 0}, {0, 0.5, 0}});
        patch({{0, 0, 0}, {1.000005, 0, 0}, {0, -0.5, 0}}); // counts as inside
        patch({{0, 0, 0}, {NAN, 0, 0}, {0, 1, 0}});
        patch({{0, 0, 0}, {0, 0, 0}, {0, 1, 0}});
        line({0, 0, 0}, {2, 0, 0});
        line({0, 0, 0}, {INFINITY, 0, 0});
        device->point(Vec3(0, 0, 1.5));
        replay(DEPTH_SORT_FULL, exact | flags);
        EXPECT_NEAR(device.area(), flags ? 0.25 : 0.25 + 0.375, 1e-5);
        EXPECT_NEAR(device.length(), flags ? 0 : 1, 1e-12);
        EXPECT_EQ(device.points.size(), 0u);
    }
}

TEST_F(DepthSort, WhatIsBehindTheViewerIsCutOff)
{
    MATRIX44 perspective = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.01, 0}, {0, 0, -1, 1}};
    device->transform(G_MODE_SET, G_MATRIX_PROJECTION, perspective);
    patch({{-50, -1, -9}, {50, -1, -9}, {50, -1, 3}, {-50, -1, 3}}); // a floor
    line({0, -1, -9}, {0, -1, 3});
    replay(DEPTH_SORT_FULL, exact);
    EXPECT_NEAR(device.area(), 2 * 0.9, 1e-3);
    EXPECT_NEAR(device.length(), 0.9, 1e-3);
    EXPECT_NEAR(device.highest()[1], -0.1, 1e-9);
}

TEST_F(DepthSort, LightsColourTheVertices)
{
    set(device, G_LIGHT_MODEL, 1);
    set(device, G_PATCH_SUPROP, SUPROP_DEV{{0.1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}, 2, 1});
    LIGHTSOURCE_DEV ambient = {G_LIGHT_AMBIENT, 1, {0.3, 0.3, 0.3}, {}, {}, 0};
    device->lightsource(G_MODE_SET, device->generate_lightsource(G_LIGHT_AMBIENT), &ambient);
    const int lamp = device->generate_lightsource(G_LIGHT_DIRECTIONAL);
    const struct {
        int type;
        Vec3 place, normal;
        const char *attenuation;
        Vec3 color;
    } cases[] = {
        {G_LIGHT_DIRECTIONAL, {0, std::sqrt(3), 1}, {0, 0, 2}, "0", {0.35, 0.3, 0.5}},
        {G_LIGHT_DIRECTIONAL, {0, std::sqrt(3), 1}, {0, 0, -2}, "0", {0.35, 0.3, 0.5}},
        {G_LIGHT_DIRECTIONAL, {0, std::sqrt(3), -1}, {0, 0, 1}, "0", {0.1, 0.3, 0}}, // from behind
        {G_LIGHT_POSITIONAL, {0, 0, 2}, {0, 0, 1}, "3", {1, 0.3, 0.25}},
    };
    for (int action : {DEPTH_SORT_FULL, DEPTH_SORT_SHADED})
        for (const auto &c : cases) {
            LIGHTSOURCE_DEV light = {c.type, 1, {1, 1, 1}, {}, {}, 0};
            c.place.copy_to(c.type == G_LIGHT_POSITIONAL ? light.position : light.direction);
            device->lightsource(G_MODE_SET, lamp, &light);
            setenv("ZOLPA_ATTENUATION_MODE", c.attenuation, 1);
            device->begin_patch();
            device->patch_normal(c.normal);
            for (const Vec3 &p : {Vec3(), Vec3(0.01, 0, 0), Vec3(0, 0.01, 0)})
                device->patch_vertex(p);
            device->end_patch();
            replay(action);
            ASSERT_EQ(device.patches.size(), 1u);
            EXPECT_FALSE(device.patches[0].lit);
            EXPECT_LT(length(device.patches[0].vertices[0].color - c.color), 1e-3) << &c - cases;
            EXPECT_EQ(device.attribute<int>(G_LIGHT_MODEL), 1);
        }
}

TEST_F(DepthSort, TheSimpleSortsGoByMeanDepth)
{
    for (int action : {DEPTH_SORT_SHADED, DEPTH_SORT_PLAIN}) {
        device->begin_patch3(); // two triangles, of which the second keeps the colour
        device->patch_color(red);
        for (double z : {0.5, -0.5})
            for (const Vec3 &p : {Vec3(0, 0, z), Vec3(0.5, 0, z), Vec3(0, 0.5, z)})
                device->patch_vertex(p);
        device->end_patch3();
        set(device, G_LINE_WIDTH, -3);
        line({0, 0, -0.9}, {0.5, 0.5, 0.9});
        set(device, G_LINE_WIDTH, 1);
        EXPECT_EQ(device.patches.size() + device.lines.size(), 0u);
        replay(action);
        ASSERT_EQ(device.patches.size(), 2u);
        EXPECT_EQ(device.patches[0].vertices[0].position[2], -0.5);
        EXPECT_EQ(device.patches[0].vertices[0].color, red);
        EXPECT_EQ(patches_before, std::vector<size_t>{1});
        EXPECT_EQ(device.lines[0].width, -3);
        EXPECT_EQ(device.attribute<int>(G_LINE_WIDTH), 1);
        device.forget();
    }
    send(device.dev, "set-grid-patch", G_GRID);
    patch({{0, 0, 0}, {0.5, 0, 0}, {0.5, 0.5, 0}, {0, 0.5, 0}});
    replay(DEPTH_SORT_PLAIN);
    EXPECT_EQ(device.length(), 2);
    patch({{0, 0, 0}, {0.5, 0, 0}, {0.5, 0.5, 0}});
    EXPECT_EQ(replay(7), "g_patch_depthsort: illegal action\n");
}

TEST_F(DepthSort, StretchingKeepsTheDepthOfEverything)
{
    Vec3 min, max;
    EXPECT_EQ(g_zsort_boundingbox(min, max), -1);
    patch({{0, 0, 0}, {0.5, 0, 0.25}, {0, 0.25, 0}});
    device->text(Vec3(0.25, 0.125, 0.125), "middle");
    ASSERT_EQ(g_zsort_boundingbox(min, max), 0);
    g_zsort_transform_boundingbox(min, max);
    EXPECT_EQ(min, Vec3(-1, -1, -1));
    EXPECT_EQ(max, Vec3(1, 0, 0));
    replay(DEPTH_SORT_FULL, exact);
    EXPECT_EQ(device.texts.at(0).position, Vec3(0, -0.5, 0.125));
    EXPECT_EQ(device.highest()[2], 0.25);
}

TEST_F(DepthSort, KeysOnTheTerminalStopIt)
{
    int keys[2];
    ASSERT_EQ(pipe(keys), 0);
    const int terminal = dup(STDIN_FILENO);
    ASSERT_EQ(write(keys[1], "?sqy\n", 5), 5);
    close(keys[1]);
    dup2(keys[0], STDIN_FILENO);
    clearerr(stdin);
    static auto *end_patch = device->end_patch_direct;
    device->end_patch_direct = [] { return g_time++, end_patch(); }; // a slow device
    draw(waves(30));
    const std::string said = replay(DEPTH_SORT_FULL, exact);
    dup2(terminal, STDIN_FILENO);
    for (const char *text :
         {"Keys: break: 'q'", "doing: depthsort_list\n", "User Break.\nAre you sure"})
        EXPECT_NE(said.find(text), std::string::npos) << text;
    EXPECT_LT(device.patches.size(), 1000u);
}

TEST(RecordedList, IsDrawnAsOftenAsWantedWithItsTransformations)
{
    RecordingDevice device;
    ASSERT_TRUE(send(device.dev, "open-displist"));
    EXPECT_EQ(reported([&] { send(device.dev, "open-displist"); }),
              "graphicdevice_open_displist: cannot handle 2 lists");
    EXPECT_NE(reported([&] { send(device.dev, "disp-displist"); }), "");
    device->line_color(red);
    device->move(Vec3(5, 0, 0));
    device->draw(Vec3(7, 0, 0));
    device->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL, Vec3(0, 0, 3).v);
    device->begin_patch3();
    for (const Vec3 &p : {Vec3(), Vec3(1, 0, 0), Vec3(0, 1, 0)}) device->patch_vertex(p);
    device->end_patch3();
    device->text(Vec3(), "here");
    device->transform(G_TRANSFORM_TRANSLATE_BACK, G_MATRIX_MODEL, Vec3(0, 0, 3).v);
    ASSERT_TRUE(send(device.dev, "close-displist"));
    EXPECT_EQ(device.lines.size() + device.patches.size(), 0u);

    device->line_color(green);
    for (int i = 0; i < 2; i++) send(device.dev, "disp-displist");
    EXPECT_EQ(device.length(), 4);
    EXPECT_EQ(device.area(), 1);
    EXPECT_EQ(device.lines.at(1).color, red);
    EXPECT_EQ(device.texts.at(1).position, Vec3(0, 0, 3));
    send(device.dev, "del-displist");
    send(device.dev, "disp-displist");
    EXPECT_EQ(device.lines.size(), 2u);
    EXPECT_NE(reported([&] { send(device.dev, "close-displist"); }), "");
}
