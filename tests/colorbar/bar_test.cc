// Bars without the library's modules: lookup, settings, copies, texture and drawing.
#include <cmath>
#include <cstring>

#include "colorbar/color_map.hh"
#include "colorbar/colors.hh"
#include "devices/recording_device.hh"
#include "devices/rendered.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

// A client's module. Its red is the number that it is asked for.
ZL_CLASS(Echo, ColorbarModule, COLORBARMODULE);
static int echo_flags;

extern "C" void *echo_get_descr(CBM_DESCR *descr)
{
    Self<CLASS> self(on_class);
    auto color = [](COLORBARMODULE *, double at, double *rgb) {
        Vec3(at, 0.5, 0.5).copy_to(rgb);
        return 1;
    };
    *descr = {self, g_strdup("echo"), echo_flags, nullptr, color, nullptr, nullptr};
    return self.done();
}
ZL_METHOD(Echo, "get-descr", echo_get_descr, 0);

TEST(Lookup, EveryModeOutsideTheRange)
{
    constexpr int no_module = -1, raw = 0;
    const struct {
        int flags, mode;
        double value, red;
        int inside;
    } cases[] = {
        {no_module, CB_OOR_CLAMP, 15, 0.5, 1},
        {no_module, CB_OOR_CLAMP, 20, 1, 1},
        {no_module, CB_OOR_CLAMP, 9, 0, 0},
        {no_module, CB_OOR_NONE_CLAMP, 30, 1, 0},
        {no_module, CB_OOR_MINMAX, 30, 1, 0},
        {no_module, CB_OOR_REPEAT, 22.5, 0.25, 1},
        {no_module, CB_OOR_REPEAT, 7.5, 0.75, 1},
        {raw, CB_OOR_CLAMP, 12, 12, 1},
        {raw, CB_OOR_NONE_CLAMP, 25, 25, 0},
        {raw, CB_OOR_NONE_REPEAT, 5, 5, 0},
        {raw, CB_OOR_NONE_MINMAX, 25, 25, 0},
        {raw, CB_OOR_CLAMP, 25, 20, 0},
        {raw, CB_OOR_CLAMP, 5, 10, 0},
        {raw, CB_OOR_REPEAT, 23, 13, 0},
        {raw, CB_OOR_REPEAT, 8, 18, 0},
        {raw, CB_OOR_MINMAX, 25, 1, 0},
        {raw, CB_OOR_MINMAX, 5, 0, 0},
        {raw, 17, 25, 25, 1},
        {CBM_NORMED, CB_OOR_CLAMP, 12, 0.2, 1},
        {CBM_NORMED, CB_OOR_NONE_CLAMP, 25, 1.5, 0},
        {CBM_NORMED, CB_OOR_CLAMP, 30, 1, 0},
        {CBM_NORMED, CB_OOR_CLAMP, 0, 0, 0},
        {CBM_NORMED, CB_OOR_REPEAT, -15, 0.5, 0},
        {CBM_NO_NONE_MODES, CB_OOR_NONE_CLAMP, 25, 0, 0},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        Bar bar(10, 20);
        echo_flags = row.flags;
        if (row.flags != no_module) send(bar, "set-module", &Echo);
        send(bar, "set-oormode", row.mode);
        VEC4 rgba;
        EXPECT_EQ(g_get_rgba_for_value(bar, row.value, rgba), row.inside);
        EXPECT_NEAR(rgba[0], row.red, 1e-12);
        EXPECT_TRUE(same(bar.color(row.value), rgba, 0));
        EXPECT_TRUE(same(ColorMap(bar)(row.value), rgba, 0));
    }
}

TEST(Lookup, OddValuesAndEmptyRangesHaveColours)
{
    echo_flags = CBM_NORMED;
    for (double max : {1.0, 2.0}) {
        Bar bar(1, max);
        for (CLASS **isa : {static_cast<CLASS **>(nullptr), &Echo}) {
            send(bar, "set-module", isa);
            for (bar->oor_mode = 0; bar->oor_mode <= CB_OOR_MINMAX; bar->oor_mode++)
                for (double value : {double(NAN), HUGE_VAL, -HUGE_VAL, 1.0, 3.0})
                    EXPECT_TRUE(std::isfinite(length(ColorMap(bar)(value))))
                        << bar->oor_mode << " " << value;
        }
    }
}

TEST(Lookup, LinesMarksAndDistinguishedValues)
{
    Bar bar(0, 10);
    ZOLPA(bar, "setup")(CB_LINE_DISTANCE, 0.2, CB_LINE_COLOR, 0.0, 1.0, 0.0, CB_END);
    double value;
    EXPECT_TRUE(g_get_colorbar_line_value(bar, 4, &value));
    EXPECT_DOUBLE_EQ(value, 8.2);
    Vec3 rgb;
    EXPECT_FALSE(g_get_color_for_line(bar, 5, rgb));
    EXPECT_FALSE(g_get_color_for_scale(bar, 81, rgb));

    g_colorbar_value_alloc(bar, 1);
    bar->values[0] = 2.5;
    EXPECT_FALSE(g_get_color_for_index(bar, 1, 1, rgb));
    g_get_color_for_index(bar, 0, 0, rgb);
    EXPECT_TRUE(same(rgb, green));
    g_get_color_for_index(bar, 0, 1, rgb);
    EXPECT_TRUE(same(rgb, {0.25, 0, 0.75}));
    strcpy(bar->command, "v 2.5 1 1 1 0 1");
    send(bar, "parse-command");
    g_get_color_for_index(bar, 0, 1, rgb);
    EXPECT_TRUE(same(rgb, {1, 1, 0}));
}

TEST(Colorbar, StandardBarsBeginAsCopiesOfTheDefault)
{
    static char first, second;
    const double values[] = {3, 4};
    COLORBAR *model = send(Colorbar, "set-default-values", 2, &values[0], nullptr, "all");
    send(model, "set-max", 5.0);
    COLORBAR *bar = send(Colorbar, "get-stdcolorbar", &first, "first");
    EXPECT_EQ(bar->max, 5);
    EXPECT_EQ(bar->values[1], 4);
    EXPECT_TRUE(send(Colorbar, "get-stdcolorbar", &first, "other") == bar);
    EXPECT_STREQ(bar->title, "first");
    EXPECT_FALSE(send(Colorbar, "get-stdcolorbar", &second, "second") == bar);

    // The list of classes is shared, and every chooser follows it.
    const int offered = bar->module_choice->count;
    send(model, "add-module", &Echo);
    EXPECT_EQ(bar->module_choice->count, offered + 1);
    EXPECT_EQ(reported([&] { send(bar, "add-module", &Echo); }),
              "g_colorbar_add_module: class already exists.");
    send(bar, "delete");
    bar = send(Colorbar, "get-stdcolorbar", &first, "again");
    EXPECT_STREQ(bar->title, "again");
}

TEST(Texture, TexelsExtensionsAndMatrix)
{
    RecordingDevice device(G_TEXTURE);
    static std::vector<float> texels;
    static int builds;
    device->add_texture = [](int, int width, int height, int, int border, int, int, int, void *,
                             int, const void *data) {
        auto *first = static_cast<const float *>(data);
        texels.assign(first, first + 4 * (width + 2 * border) * height);
        return ++builds;
    };
    Bar bar(2, 6);
    ZOLPA(bar, "setup")(CB_TEXTURE_RESOLUTION, 2, CB_END);
    auto fade = [](float *texel, int stride, CB_TEXTURE_EXTENSION *, double value) {
        texel[4 * stride + 3] = float(value);
    };
    CB_TEXTURE_EXTENSION extension = {CB_EXTENSION_WITH_VALUE, 0, 1, {2}, {1}, {2}, fade};
    int coordinate;
    EXPECT_TRUE(send(bar, "add-texture-extension", &extension, &coordinate));
    EXPECT_FALSE(send(bar, "add-texture-extension", &extension, &coordinate));
    EXPECT_EQ(coordinate, 1);
    g_colorbar_get_texture(bar, device);
    EXPECT_EQ(g_colorbar_get_texture(bar, device), 1);
    ASSERT_EQ(texels.size(), 32u);
    EXPECT_EQ(texels[4 * 3], 0.75);
    EXPECT_EQ(texels[4 * 5 + 3], 3);
    double matrix[16];
    g_colorbar_get_texture_matrix(bar, device, matrix);
    EXPECT_TRUE(same({matrix[0], matrix[12], matrix[13]}, {0.25, -0.5, -0.5}));

    send(bar, "remove-texture-extension", extension.fill);
    send(bar, "set-oormode", CB_OOR_MINMAX);
    g_colorbar_get_texture(bar, device);
    ASSERT_EQ(texels.size(), 16u);
    EXPECT_EQ(texels[4 * 3], 1);
}

TEST(Drawing, OncePerFrameWithItsLabels)
{
    RecordingDevice device;
    Bar bar;
    bar->superarea = 0.5;
    bar->scale_modes = CB_SCALE_MARKS | CB_SCALE_LABELS;
    bar->scale_label_distance = 4;
    strcpy(bar->scale_format, "%s%n");
    Vec3 paper = white;
    device->attribute(G_MODE_SET, G_BACKGROUND_COLOR, paper.v);
    for (int i = 0; i < 3; i++) send(bar, "display");
    EXPECT_TRUE(device.patches.empty());
    send(Colorbar, "display-instances");
    ASSERT_EQ(device.patches.size(), 16u);
    EXPECT_NEAR(device.area(), 0.1 * 0.3, 1e-12);
    EXPECT_TRUE(same(device.patches[0].vertices[0].color, blue));
    EXPECT_TRUE(same(device.patches[7].vertices[2].position, {-0.8, -0.7, 0.1}));
    EXPECT_TRUE(same(device.patches[7].vertices[2].color, red));
    EXPECT_FALSE(device.patches[0].lit);
    EXPECT_EQ(device.lines.size(), 10u);
    std::string labels;
    for (const Text &text : device.texts) labels += text.text;
    EXPECT_TRUE(same(device.texts.back().color, black)); // white would vanish
    EXPECT_EQ(labels, " 0.000 0.500 1.000");
    EXPECT_EQ(device.attribute<int>(G_LIGHT_MODEL), 1);
}

TEST(Drawing, SmallRangesAreLabelledByTheirNumbers)
{
    RecordingDevice device;
    Bar bar;
    const auto labels = [&] {
        device.texts.clear();
        send(bar, "do-display");
        std::string all;
        for (const Text &text : device.texts) all += text.text;
        return all;
    };
    bar->max = 2e-5;
    EXPECT_EQ(labels(), " 0 2e-05");
    strcpy(bar->scale_format, "%.1f");
    EXPECT_EQ(labels(), " 0.0 0.0");
}

TEST(Drawing, ABarIsPartOfAnExportedScene)
{
    ScratchDirectory scratch;
    RecordingDevice device;
    Bar bar;
    ASSERT_TRUE(send(bar, "rayshade"));
    EXPECT_NE(text_of("zolpa.ray").find("triangle"), std::string::npos);
    send(Colorbar, "display-instances"); // of the next frame
    EXPECT_TRUE(device.patches.empty());
}

TEST(Drawing, WireFramesShowTheIsolines)
{
    const struct {
        double start, distance, max;
        size_t lines;
    } cases[] = {{0.1, 0.1, 1, 10}, {0, 0.1, 1, 9}, {0.1, 0.001, 5, 0}, {NAN, 0.1, 1, 0}};
    for (const auto &row : cases) {
        RecordingDevice device(G_GRID);
        Bar bar(0, row.max);
        ZOLPA(bar, "setup")
        (CB_LINE_START, row.start, CB_LINE_DISTANCE, row.distance, CB_BOX_MODE, CB_BOX_OFF, CB_END);
        send(bar, "do-display");
        EXPECT_EQ(device.lines.size(), row.lines);
    }
}
