// Images and films of the graphic window, on both devices that have one; and its fonts.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <utility>

#include "devices/common/device_state.hh"
#include "devices/rendered.hh"
#include "kernel/objects/class.hh"
#include "manager/recording_control.hh"
#include "math/linear/vec3.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "zolpa/devices/image_files.h"
#include "zolpa/projects/project.h"
#include "zolpa/projects/video.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;
using namespace zl::test;
using std::filesystem::exists;

namespace
{

std::function<void(GRAPHICDEVICE *)> draw;

void *display()
{
    Self<INSTANCE> self(on_instance);
    draw(graphic_device());
    return self.done();
}

void patch(GRAPHICDEVICE *dev, const Vec3 &color, std::initializer_list<Vec3> corners)
{
    dev->begin_patch();
    dev->patch_color(color);
    for (const Vec3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

// Red at the upper left, a wide line and a long text, under a projection that the scene sets.
void draw_still(GRAPHICDEVICE *dev)
{
    SavedMatrix projection(dev, G_MATRIX_PROJECTION);
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_PROJECTION, Vec3(0.5, 0.5, 1).v);
    patch(dev, {1, 0, 0}, {{-1.9, 1.5, -0.5}, {-1.9, -0.9, 0.5}, {1.7, 1.3, 0}});
    patch(dev, {0, 1, 0}, {{1.9, -1.5, -0.5}, {1.9, 0.9, 0.5}, {-1, 0.3, 0}});
    SavedAttribute<int> width(dev, G_LINE_WIDTH, 5);
    dev->move(Vec3(-1.8, -1.31, 0.9));
    dev->draw(Vec3(1.8, 1.4, 0.9));
    dev->text(Vec3(-1.9, -1.503, 0.9), std::string(70, 'H').c_str());
}

// A square that moves to the right with the main time.
void draw_moving(GRAPHICDEVICE *dev)
{
    const double x = -0.8 + 1.4 * g_maintime;
    patch(dev, {1, 1, 1}, {{x, 0, 0}, {x + 0.2, 0, 0}, {x + 0.2, 0.2, 0}, {x, 0.2, 0}});
}

double centre_of_brightness(const Picture &picture)
{
    double sum = 0, weight = 0;
    for (size_t i = 0; i < picture.pixels.size(); i++) {
        sum += picture.pixels[i][0] * (i % picture.width + 0.5);
        weight += picture.pixels[i][0];
    }
    return 2 * sum / weight / picture.width - 1;
}

class Video : public testing::TestWithParam<const char *>
{
protected:
    Video()
    {
        dev = send(class_named(GetParam()), "new-instance", "zolpaOutput");
        send(dev, "set-stddev");
        manager = send(Manager, "get-stdmgr");
        send(dev, "set-glbl-gr-ptch", G_PATCH);
        set(dev, G_LIGHT_MODEL, 0);
        static CLASS *isa = send(TreeObject, "new-class", "Shown", int(sizeof(INSTANCE)));
        [[maybe_unused]] static void *method = send(isa, "add-method", "display", display);
        object = send(isa, "new-instance", "shown");
        send(manager, "set-current-object", object);
        EXPECT_TRUE(g_project_use("rgbvideo", 0));
        send(Imgfile, "set-std-filename", "p");
        g_savescreen = {200, 100, 32, 8, 0};
        g_video_parameters = {0.3, 0, 0, 0, 6, 0, -1, 1, -1, 1};
    }
    ~Video() override
    {
        g_project_unuse("rgbvideo");
        send(object, "delete");
        for (int references = 2; references > 0; references--) send(manager, "delete");
        graphicdevice_define_stddev(nullptr, nullptr);
        send(dev, "delete");
    }
    Picture saved(int format)
    {
        const char *const files[] = {"sgi:p.rgb", "p.tga", "p.ppm"};
        send(Imgfile, "switch-std-class", format);
        EXPECT_TRUE(send(Button, "save-one-frame"));
        const Picture picture = decoded(files[format]);
        remove(files[format] + (format ? 0 : 4));
        return picture;
    }

    ScratchDirectory scratch;
    RecordingControl control{12, 40};
    GRAPHICDEVICE *dev;
    MANAGER *manager;
    INSTANCE *object;
};

INSTANTIATE_TEST_SUITE_P(, Video, testing::Values("GraphicOgl", "GraphicX11"));

} // namespace

TEST_P(Video, TilesMakeTheSamePictureAsOneWindow)
{
    draw = draw_still;
    g_savescreen = {1001, 803, 32, 8, 0};
    int before[2], after[2];
    get(dev, G_RESOLUTION, before);
    const Picture whole = saved(1);
    EXPECT_EQ(whole.near(0.1, 0.8), (Pixel{255, 0, 0}));
    EXPECT_EQ(whole.near(0.9, 0.3), (Pixel{0, 255, 0}));
    g_savescreen.workspace = 1;
    g_savescreen.border = 400;  // tiles of 334 by 268 pixels, and less at the ends
    for (int format : {0, 2}) { // from the bottom, and from the top
        const Picture tiled = saved(format);
        ASSERT_EQ(tiled.pixels.size(), whole.pixels.size());
        int different = 0;
        for (int y = 1; y < whole.height - 1; y++)
            for (int x = 1; x < whole.width - 1; x++) {
                bool is_near = false; // edges may fall on the next pixel
                for (int i = 0; i < 9; i++)
                    is_near |=
                        abs(tiled.at(x, y)[0] - whole.at(x + i % 3 - 1, y + i / 3 - 1)[0]) < 128;
                different += !is_near;
            }
        EXPECT_LT(different, 10) << format;
        auto ink = [](const Picture &p) {
            return std::count_if(p.pixels.end() - 60 * p.width, p.pixels.end(),
                                 [](Pixel c) { return c[0] > 128; });
        };
        EXPECT_NEAR(ink(tiled), ink(whole), 20) << "the text runs through the tiles";
    }
    get(dev, G_RESOLUTION, after);
    EXPECT_EQ(after[0], before[0]);
}

TEST_P(Video, AFilmHasAFileForEachFrameOfTheChosenArea)
{
    draw = draw_moving;
    g_video_parameters.xmin = -2; // the picture at half its size
    g_video_parameters.xmax = 2;
    send(Imgfile, "switch-std-class", 2);
    EXPECT_TRUE(send(Button, "test-recording-bwd-rgb"));
    EXPECT_EQ(g_video_parameters.frames_done, 1);
    EXPECT_TRUE(std::filesystem::is_empty("."));

    ASSERT_TRUE(send(Button, "perform-recording-rgb"));
    EXPECT_EQ(g_video_parameters.frames_done, 6);
    for (int i = 0; i < 6; i++) {
        const std::string file = i ? "p.000" + std::to_string(i) + ".ppm" : "p.ppm";
        EXPECT_NEAR(centre_of_brightness(decoded(file)), (-0.7 + 1.4 * i / 5) / 2, 0.011) << i;
    }
    EXPECT_FALSE(exists("p.0006.ppm"));
}

TEST_P(Video, AFilmThatIsStoppedOrFailsSaysSo)
{
    draw = [this](GRAPHICDEVICE *) {
        if (g_video_parameters.frames_done == 2 && control.events.empty()) control.click("abort");
    };
    send(Imgfile, "switch-std-class", 1);
    EXPECT_FALSE(send(Button, "perform-recording-rgb"));
    EXPECT_EQ(g_video_parameters.frames_done, 3);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 3);

    draw = draw_moving;
    send(Imgfile, "set-std-filename", "nowhere/p");
    EXPECT_EQ(reported([] { EXPECT_FALSE(send(Button, "perform-recording-rgb")); }),
              "Can't open file");
    EXPECT_EQ(g_video_parameters.frames_done, 0);
}

TEST_P(Video, TheUserSelectsARegionThatKeepsItsShape)
{
    draw = draw_still;
    auto turn = [this](const char *name, double value) {
        LAYER *layer = manager->menu;
        while (layer->above) layer = layer->above;
        for (ITEM *item = layer->first_item; item; item = item->next_item)
            if (std::string(item->name) == name) {
                g_vhdl_set_double(reinterpret_cast<BAR1D *>(item)->vhdl, value);
                send(item, "region-changed-x");
            }
    };
    double x0 = -1, y0 = -0.5, x1 = 1, y1 = 0.5;
    control.later([&] {
        turn("scale", 0.5);
        turn("trans x", 0.1);
        turn("xmin", 0.8); // beyond xmax
        control.click("ok");
    });
    EXPECT_EQ(send(dev, "select-region", &x0, &y0, &x1, &y1, 1), dev);
    EXPECT_LT(length(Vec3(x0, x1, y1) - Vec3(0.6, 0.8, 0.05)), 1e-9)
        << x0 << " " << x1 << " " << y1;
    EXPECT_STREQ(manager->display_method, "display");

    control.later([&] { turn("scale", 0.5), control.click("cancel"); });
    send(Button, "select-area");
    EXPECT_EQ(g_video_parameters.xmin, -1);
}

TEST_P(Video, TheFrameOfARegionMovesWithoutThePicture)
{
    draw = draw_still;
    static std::map<double, double> rightmost; // by the red of the lines
    auto redrawn = [this] {
        rightmost.clear();
        const auto own = std::exchange(dev->draw, [](const VEC3 p) {
            Vec3 color;
            get(graphic_device(), G_LINE_COLOR, color);
            rightmost[color[0]] = std::max(rightmost[color[0]], std::round(100 * p[0]));
            return 0;
        });
        EXPECT_TRUE(send(dev, "redraw-frame"));
        dev->draw = own;
        return rightmost;
    };
    double x0 = -1, y0 = -0.5, x1 = 0.8, y1 = 0.5;
    control.later([&] {
        EXPECT_TRUE(redrawn().empty());
        x1 = 0.4;
        EXPECT_EQ(redrawn(), (std::map<double, double>{{0, 81}, {1, 41}})); // with the nodes
        EXPECT_TRUE(redrawn().empty());
        control.click("ok");
    });
    EXPECT_TRUE(send(dev, "select-region", &x0, &y0, &x1, &y1, 0));
    EXPECT_FALSE(send(dev, "redraw-frame"));
}

TEST_P(Video, FontsAreFoundByAPattern)
{
    if (dev->isa != GraphicOgl) GTEST_SKIP() << "it has one font";
    ASSERT_TRUE(g_project_use("grfont", 0));
    const char *font;
    get(dev, G_FONT, font);
    const std::string before = font;
    send(dev, "find-font"); // nothing fits the empty pattern
    get(dev, G_FONT, font);
    EXPECT_EQ(font, before);
    ASSERT_TRUE(send(dev, "choose-font", 3));
    get(dev, G_FONT, font);
    EXPECT_NE(font, before);
    EXPECT_FALSE(send(dev, "choose-font", 100000));
    g_project_unuse("grfont");
}
