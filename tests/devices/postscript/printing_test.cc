// PostScript files, as Ghostscript shows them, and scene files for the ray tracer.
#include <gtest/gtest.h>

#include "devices/common/device_state.hh"
#include "devices/postscript/ps.hh"
#include "devices/recording_device.hh"
#include "devices/rendered.hh"
#include "kernel/memory/reserve.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "zolpa/kernel/rcdev.h"
#include "zolpa/scene/camera.h"

using namespace zl;
using namespace zl::test;

namespace
{

const Vec3 red(1, 0, 0), green(0, 1, 0), blue(0, 0, 1);

void triangle(GRAPHICDEVICE *dev, const std::array<Vec3, 3> &corners,
              const std::array<Vec3, 3> &colors)
{
    dev->begin_patch();
    for (int i = 0; i < 3; i++) {
        dev->patch_color(colors[i]);
        dev->patch_vertex(corners[i]);
    }
    dev->end_patch();
}

bool has(const std::string &text, const std::string &part)
{
    return text.find(part) != std::string::npos;
}

class Printing : public testing::Test
{
protected:
    Printing() { make_device("pic"); }
    ~Printing() override { delete_device(); }

    void make_device(const char *name)
    {
        delete_device();
        printed(2, [&] { dev = send(GraphicPs, "new-instance", name); });
        send(dev, "set-stddev");
        set(dev, G_LIGHT_MODEL, 0);
    }
    void delete_device()
    {
        graphicdevice_define_stddev(nullptr, nullptr);
        if (dev) send(dev, "delete");
    }
    PS_INFO &info() { return ps::info_of(dev); }

    // Red is in front on the right and green on the left; with one of everything else.
    void draw()
    {
        triangle(dev, {{{-0.8, -0.4, -0.5}, {0.8, -0.4, 0.5}, {0, 0.4, 0}}}, {red, red, red});
        triangle(dev, {{{-0.8, -0.3, 0.5}, {0.8, -0.3, -0.5}, {0, 0.3, 0}}}, {green, green, green});
        triangle(dev, {{{0.5, 0.1, 0}, {0.8, 0.1, 0}, {0.8, 0.4, 0}}}, {red, green, blue});
        set(dev, G_LINE_WIDTH, 4);
        dev->line_color(blue);
        dev->move(Vec3(-0.8, 0.4, -0.9));
        dev->draw(Vec3(-0.3, 0.4, 0.9));
        dev->draw(Vec3(NAN, 0, 0));
        set(dev, G_POINT_SIZE, 9.0);
        dev->point(Vec3(-0.8, 0.2, 0));
        dev->text(Vec3(0.75, 0, 0.9), "f(x) = \\ ((% \xff");
    }
    bool end_frame()
    {
        int result;
        said =
            printed(2, [&] { result = dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr); });
        return result >= 0;
    }
    std::string file_of_frame()
    {
        send(dev, "set-filename", "pic.ps");
        draw();
        EXPECT_TRUE(end_frame());
        return text_of("pic.ps");
    }

    ScratchDirectory scratch;
    GRAPHICDEVICE *dev = nullptr;
    std::string said;
};

} // namespace

TEST_F(Printing, APictureThatMayMissSomethingIsNotWritten)
{
    make_device("pic");
    draw();
    heap::refused_blocks++; // as when an object lacked memory to draw itself
    EXPECT_FALSE(end_frame());
    EXPECT_EQ(text_of("pic.ps"), "");
    EXPECT_NE(file_of_frame(), "");
}

TEST_F(Printing, EveryOptionGivesAPageWithTheRightSideInFront)
{
    const struct {
        int ps::Options::*option;
        int value;
        const char *in_file;
    } cases[] = {
        {&ps::Options::use_colors, 1, ">P\n"},
        {&ps::Options::patch_bounds, 0, ">T\n"},
        {&ps::Options::gouraud, 1, ">G\n"},
        {&ps::Options::obscure, 1, ">S\n"},
        {&ps::Options::draw_cutting_lines, 0, "4 lty"},
        {&ps::Options::raw_clipping, 1, ">m\n"},
    };
    for (const auto &c : cases) {
        make_device("pic");
        info().use_colors = 1;
        info().optimal_rotate = info().optimal_stretch = 0;
        info().*c.option = c.value;
        EXPECT_TRUE(has(file_of_frame(), c.in_file)) << c.in_file;
        const Picture page = printed_page("pic.ps");
        auto at = [&](double x, double y) {
            return page.at(int(298 + 226 * x), int(421.5 - 226 * y));
        };
        EXPECT_EQ(at(0.2, -0.1), (Pixel{255, 0, 0})) << c.in_file;
        EXPECT_EQ(at(-0.2, -0.1), (Pixel{0, 255, 0})) << c.in_file;
        EXPECT_EQ(at(-0.5, 0.4), (Pixel{0, 0, 255})) << c.in_file;
        EXPECT_NEAR(at(0.77, 0.34)[2], info().gouraud ? 204 : 85, 15) << c.in_file;
    }
}

TEST_F(Printing, AllKindsOfFilesAndTheirEditedOptionsRenderWithoutAComplaint)
{
    set(dev, G_DEPTHCUE, DEPTHCUE_TYPE{1, -1, 1, 0.2});
    info().gouraud = 1;
    for (int colors : {0, 1})
        for (int ps::Options::*option : {&ps::Options::plain, &ps::Options::huge_patch_outline_mode,
                                         &ps::Options::no_cutting_check}) {
            info().use_colors = colors;
            info().*option = 1;
            const std::string file = file_of_frame();
            EXPECT_TRUE(has(file, "(f\\050x\\051 = \\134 \\050\\050% \\377)"));
            EXPECT_FALSE(has(file, "nan"));
            EXPECT_GT(std::ranges::count_if(printed_page("pic.ps").pixels,
                                            [](Pixel p) { return p[1] < 255; }),
                      1000);
            info().*option = 0;
        }
    const std::string file = file_of_frame();
    ASSERT_TRUE(has(file, ">D\n"));
    const char *smoothed = "-g596x843 -dGraphicsAlphaBits=4";
    const Picture unedited = printed_page("pic.ps", smoothed);
    for (const char *comment :
         {"Depthcue by width", "anti white spot", "suppress edges", "suppress patches",
          "suppress lines", "outline-mode", "print boundingbox", "ignore edge-gray", "freqency)"}) {
        std::string edited = file;
        edited.replace(edited.find("false", edited.find(comment)), 5, "true");
        std::ofstream("edited.ps") << edited;
        const bool is_other = printed_page("edited.ps", smoothed).pixels != unedited.pixels;
        EXPECT_TRUE(is_other || has(comment, "freq")) << comment;
    }
}

TEST_F(Printing, LettersWithAccentsAreThereAsInTheWindow)
{
    for (int plain : {0, 1}) {
        info().plain = plain;
        send(dev, "set-filename", "pic.ps");
        dev->text(Vec3(0, 0, 0), "\xe4");
        ASSERT_TRUE(end_frame());
        EXPECT_TRUE(std::ranges::any_of(printed_page("pic.ps").pixels, [](Pixel p) {
            return p != Pixel{255, 255, 255};
        })) << plain;
    }
}

TEST_F(Printing, TheBoundingBoxFitsWhatIsDrawn)
{
    info().use_colors = 1;
    for (int rotate : {0, 1})
        for (int stretch : {0, 1}) {
            info().optimal_rotate = rotate;
            info().optimal_stretch = stretch;
            dev->move(Vec3(0, -0.6, 0)); // not in the middle
            dev->draw(Vec3(0, 0, 0));
            const std::string file = file_of_frame();
            EXPECT_EQ(has(file, "596 0 translate 90 rotate"), rotate);
            int box[4], ink[4] = {596, 843, 0, 0};
            sscanf(file.c_str() + file.find("%%BoundingBox"), "%*s %d %d %d %d", box, box + 1,
                   box + 2, box + 3);
            const Picture page = printed_page("pic.ps");
            for (int y = 0; y < 843; y++)
                for (int x = 0; x < 596; x++)
                    if (page.at(x, 842 - y) != Pixel{255, 255, 255}) {
                        ink[0] = std::min(ink[0], x), ink[2] = std::max(ink[2], x);
                        ink[1] = std::min(ink[1], y), ink[3] = std::max(ink[3], y);
                    }
            for (int i = 0; i < 4; i++) {
                const int room = i < 2 ? ink[i] - box[i] : box[i] - ink[i];
                const bool has_text = i == (rotate ? 3 : 2);
                EXPECT_TRUE(room >= -2 && room <= (has_text ? 30 : 2))
                    << rotate << stretch << i << ": " << room;
            }
        }
}

TEST_F(Printing, ColoursPassThroughWeightsCurvesAndLights)
{
    auto record = [this] {
        send(dev, "set-filename", "pic.ps");
        dev->begin_patch();
        dev->patch_color(red);
        dev->patch_normal(Vec3(0, 0, 1));
        for (const Vec3 &p : {Vec3(0, 0, 0), Vec3(0.5, 0, 0), Vec3(0, 0.5, 0)})
            dev->patch_vertex(p);
        dev->end_patch();
        end_frame();
        const std::string file = text_of("pic.ps");
        return file.substr(file.rfind('<') + 1, info().use_colors ? 6 : 2);
    };
    EXPECT_EQ(record(), "4c");
    send(info().curves[ps::grey], "set-linear", 1.0, 0.0, 0.0, 1.0, 3, 10);
    EXPECT_EQ(record(), "b3");
    info().use_colors = info().invert_colors = 1;
    EXPECT_EQ(record(), "00ffff");

    info().invert_colors = 0;
    set(dev, G_LIGHT_MODEL, 1);
    set(dev, G_PATCH_SUPROP, SUPROP_DEV{{}, {}, {}, {1, 1, 1}, 2, 1});
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {1, 1, 1}, {}, {0, std::sqrt(3), 1}, 0};
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(lamp.type), &lamp);
    EXPECT_EQ(record(), "400000");
    info().specular_correction = 2;
    for (int frame = 0; frame < 2; frame++) EXPECT_EQ(record(), "800000");
}

TEST_F(Printing, FilesAreNumberedAndEarlierOnesKept)
{
    scratch.make({"a.b/"});
    const struct {
        const char *name;
        int eps;
        const char *first, *second;
    } cases[] = {{"pic", 0, "pic.ps", "pic.0001.ps"},
                 {"pic.ps", 1, "pic.eps", "pic.0001.eps"},
                 {"pic.x", 1, "pic.x", "pic.0001.x"},
                 {"a.b/pic", 0, "a.b/pic.ps", "a.b/pic.0001.ps"}};
    for (const auto &c : cases) {
        std::ofstream(c.first) << "earlier";
        send(dev, "set-filename", c.name);
        info().eps = c.eps;
        EXPECT_TRUE(end_frame() && end_frame());
        EXPECT_EQ(text_of(c.first).starts_with("%!PS-Adobe-2.0 EPSF-1.2\n"), c.eps);
        EXPECT_EQ(text_of(c.first + std::string(".old")), "earlier");
        EXPECT_TRUE(has(text_of(c.second), "%%BoundingBox: 72 195 524 648\n")) << c.second;
    }
}

TEST_F(Printing, AFailureIsReportedAndDestroysNothing)
{
    std::ofstream("pic.ps") << "earlier";
    std::ofstream("pic.ps.old") << "earliest";
    draw();
    {
        FullDisk full(1000);
        EXPECT_FALSE(end_frame());
    }
    EXPECT_TRUE(said.ends_with("ERROR writing PostScript file\n"));
    EXPECT_EQ(text_of("pic.ps") + text_of("pic.ps.old"), "earlierearliest");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 2);

    send(dev, "set-filename", "nowhere/pic");
    EXPECT_EQ(reported([&] { EXPECT_FALSE(end_frame()); }),
              "PostScript OUTPUT FILE COULDN'T BE OPENED");
    EXPECT_NE(reported([&] { send(dev, "set-filename", std::string(256, 'x').c_str()); }), "");
}

TEST_F(Printing, OptionsComeFromBothKindsOfFiles)
{
    std::ofstream("ps.opt") << "0 0 0 400 300 10 1 0 1 0.2 0.3 0.5 1 0.05 0 0 0 1";
    RESOURCEDEV *resources = send(ResourceDev, "get-stddev");
    send(resources, "append-string", "test",
         "GraphicPs = { linewidth = 2.5; rgb_to_gray = 1, 0, 0.5; filename = \"other\"; }");
    make_device("pic");
    send(resources, "remove-string", "test");
    EXPECT_EQ(info().paper_width, 300);
    EXPECT_EQ(info().specular_correction, 1);
    EXPECT_EQ(info().draw_cutting_lines, 0);
    EXPECT_EQ(info().linewidth, 2.5);
    EXPECT_EQ(Vec3(info().rgb_to_gray), Vec3(1, 0, 0.5));
    EXPECT_STREQ(info().file_name, "other");
}

TEST_F(Printing, ADeviceWithTexturesCanBeCopied)
{
    RecordingDevice screen(G_TEXTURE);
    EXPECT_EQ(reported([&] { send(screen.dev, "copy", dev, "pic"); }), "");
    EXPECT_EQ(dev->grid_patch, G_PATCH);
    EXPECT_EQ(standard_graphic_device, screen.dev);
}

// ---- the ray tracer

extern "C" void *tile_display()
{
    Self<INSTANCE> self(on_instance);
    GRAPHICDEVICE *dev = graphic_device();
    set(dev, G_PATCH_SUPROP, SUPROP_DEV{{}, {0.1, 0.2, 0.3}, {1, 0, 0}, {1, 1, 1}, 20, 0.25});
    dev->begin_patch();
    dev->patch_normal(Vec3(0, 0, 1));
    for (const Vec3 &p :
         {Vec3(0, 0, 0), Vec3(1, 0, 0), Vec3(1, 0, 0), Vec3(1, 1, 0), Vec3(NAN, 1, 0)})
        dev->patch_vertex(p);
    dev->end_patch();
    return self.done();
}

TEST(RayTracer, TheSceneFileHasViewLightsSurfacesAndTriangles)
{
    ScratchDirectory scratch;
    RecordingDevice screen;
    LIGHTSOURCE_DEV lights[] = {{G_LIGHT_AMBIENT, 1, {1, 1, 1}, {}, {}, 0},
                                {G_LIGHT_DIRECTIONAL, 1, {0.5, 0.5, 1}, {}, {1, 2, -3}, 0},
                                {G_LIGHT_POSITIONAL, 0, {1, 1, 1}, {}, {}, 0}};
    for (LIGHTSOURCE_DEV &light : lights)
        screen->lightsource(G_MODE_SET, screen->generate_lightsource(light.type), &light);
    screen->transform(G_TRANSFORM_SCALE, G_MATRIX_MODEL, Vec3(2, 2, 2).v);
    CLASS *tiles = send(Root, "new-class", "Tile", int(sizeof(INSTANCE)));
    send(tiles, "add-method", "display", tile_display);
    INSTANCE *tile = send(tiles, "new-instance", "tile");

    ASSERT_TRUE(send(tile, "rayshade"));
    EXPECT_EQ(standard_graphic_device, screen.dev);
    const std::string file = text_of("zolpa.ray");
    EXPECT_TRUE(file.starts_with("eyep 0.0 0.0 12.0\n"));
    EXPECT_TRUE(has(file, "cutoff 0.001\nlight 0.5000 0.5000 1.0000\n"
                          "      directional -1.0000 -2.0000 3.0000\n\nsurface S1\n"));
    EXPECT_EQ(
        file.substr(file.find("surface S2")),
        "surface S2\nambient 0.1000 0.2000 0.3000\ndiffuse 1.0000 0.0000 0.0000\n"
        "specular 1.0000 1.0000 1.0000\nspecpow 20.0000  reflect 0.0000\ntransp 0.7500\n\n"
        "triangle S2\n0.0000 0.0000 0.0000 0.0000 0.0000 0.5000\n"
        "2.0000 0.0000 0.0000 0.0000 0.0000 0.5000\n2.0000 2.0000 0.0000 0.0000 0.0000 0.5000\n");

    EXPECT_NE(reported([&] {
                  FullDisk full(300);
                  EXPECT_FALSE(send(tile, "rayshade"));
              }),
              "");
    EXPECT_EQ(text_of("zolpa.ray"), file);
    send(tile, "delete");
}

// The corners and normals of all triangles, and the ambient colour of each.
std::string triangles_in(const std::string &file)
{
    std::string triangles, ambient;
    std::istringstream lines(file);
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("ambient")) ambient = line;
        if (!line.starts_with("triangle")) continue;
        triangles += ambient + "\n";
        for (int i = 0; i < 3 && std::getline(lines, line); i++) triangles += line + "\n";
    }
    return triangles;
}

TEST(RayTracer, TrianglesHaveTheColoursTheNormalsAndThePerspectiveOfThePicture)
{
    ScratchDirectory scratch;
    GRAPHICDEVICE *dev = send(GraphicRay, "new-instance", "scene.ray");
    {
        StandardDevice standard(dev);
        {
            SavedAttribute unlit(dev, G_LIGHT_MODEL, 0);
            triangle(dev, {Vec3(), {0.5, 0, 0}, {0, 0.5, 0}}, {green, green, green});
        }
        triangle(dev, {Vec3(), {0.0005, 0, 0}, {0, 0.0005, 0}}, {blue, blue, blue}); // a fine mesh
        send(Camera, "set", 0.0, 0.0, 2.0, 0.0, 0.0, 0.0, 0.0, 1.0, 0.0, 2.0, 1.0, 3.0);
        for (double z : {0.5, 3.0}) // the second one is behind the camera
            triangle(dev, {Vec3(0, 0, z), {0.5, 0, z}, {0, 0.5, z}}, {red, red, red});
    }
    send(dev, "delete");
    EXPECT_EQ(triangles_in(text_of("scene.ray")),
              "ambient 0.0000 1.0000 0.0000\n0.0000 0.0000 0.0000 0.0000 0.0000 1.0000\n"
              "0.5000 0.0000 0.0000 0.0000 0.0000 1.0000\n"
              "0.0000 0.5000 0.0000 0.0000 0.0000 1.0000\n"
              "ambient 0.0000 0.0000 1.0000\n0.0000000 0.0000000 0.0000000 0.0000 0.0000 1.0000\n"
              "0.0005000 0.0000000 0.0000000 0.0000 0.0000 1.0000\n"
              "0.0000000 0.0005000 0.0000000 0.0000 0.0000 1.0000\n"
              "ambient 1.0000 0.0000 0.0000\n0.0000 0.0000 0.0000 0.0000 0.0000 1.0000\n"
              "0.6667 0.0000 0.0000 0.0000 0.0000 1.0000\n"
              "0.0000 0.6667 0.0000 0.0000 0.0000 1.0000\n");
}
