// One scene through OpenGL, the X11 device and PostScript: the same object is in front everywhere.
// With KEEP_PICTURES set to a folder, the three pictures are left there.
#include <gtest/gtest.h>

#include <set>

#include "devices/common/device_state.hh"
#include "devices/postscript/ps.hh"
#include "devices/rendered.hh"
#include "kernel/objects/class.hh"
#include "scratch_directory.hh"
#include "zolpa/devices/readdisplay.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr int side = 400;

template <class Surface>
void draw_surface(GRAPHICDEVICE *dev, int steps, const Vec3 &color, Surface at)
{
    for (int i = 0; i < steps; i++)
        for (int j = 0; j < steps; j++) {
            dev->begin_patch();
            dev->patch_color(color);
            for (auto [u, v] : {std::pair(i, j), {i + 1, j}, {i + 1, j + 1}, {i, j + 1}})
                dev->patch_vertex(at(double(u) / steps, double(v) / steps));
            dev->end_patch();
        }
}

// A torus, a wave and a plane that pierce each other, three sticks that lie on each other in a
// ring, and a line through it all, in perspective. The plane is drawn twice: what was there first
// is seen.
void draw_scene(GRAPHICDEVICE *dev)
{
    MATRIX44 perspective = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.5, 0}, {0, 0, -0.25, 1}}, tilt;
    const VEC4 axis_and_angle = {0.8, 0.6, 0, -0.9};
    g_build_transform_matrix(G_TRANSFORM_ROTATE, tilt, axis_and_angle);
    dev->transform(G_MODE_SET, G_MATRIX_PROJECTION, perspective);
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, tilt);
    set(dev, G_BACKGROUND_COLOR, Vec3(1, 1, 1));
    set(dev, G_LIGHT_MODEL, 0);
    if (dev->isa == GraphicOgl) set(dev, G_ANTIALIAS, 0);
    draw_surface(dev, 1, {1, 0, 1}, // of a frame that never ends
                 [](double u, double v) { return Vec3(u - 0.5, v - 0.5, 0.9); });
    dev->clear();
    draw_surface(dev, 14, {1, 0, 0}, [](double u, double v) {
        const double r = 0.55 + 0.2 * std::cos(2 * M_PI * v);
        return Vec3(r * std::cos(2 * M_PI * u), r * std::sin(2 * M_PI * u),
                    0.2 * std::sin(2 * M_PI * v));
    });
    draw_surface(dev, 9, {0, 1, 0}, [](double u, double v) {
        return Vec3(1.6 * u - 0.8, 1.6 * v - 0.8, 0.25 * std::sin(6 * u + 2 * v));
    });
    for (const Vec3 &color : {Vec3(0, 0, 1), Vec3(0.5, 0.5, 0.5)})
        draw_surface(dev, 1, color, [](double u, double v) {
            return Vec3(3 * u - 1.5, 0.3 * v - 0.2 * u, v - 0.5);
        });
    for (int i = 0; i < 3; i++)
        draw_surface(dev, 1, Vec3(i != 0, i != 1, i != 2), [i](double u, double v) {
            const double c = std::cos(2 * M_PI * i / 3), s = std::sin(2 * M_PI * i / 3);
            const double x = 0.8 * u - 0.4, y = -0.12 - 0.07 * v;
            return Vec3(c * x - s * y, s * x + c * y, 0.6 + 0.1 * u);
        });
    set(dev, G_LINE_WIDTH, 5);
    dev->line_color(Vec3());
    dev->move(Vec3(-0.9, -0.6, -0.5));
    dev->draw(Vec3(0.9, 0.3, 0.5));
}

Picture on_screen(CLASS *isa)
{
    GRAPHICDEVICE *dev = send(isa, "new-instance", "zolpaOutput");
    StandardDevice standard(dev);
    send(dev, "set-glbl-gr-ptch", G_PATCH);
    READDISPLAY_INFO request = {};
    request.tile_width = request.tile_height = side;
    for (int command : {READDISPLAY_QUERY, READDISPLAY_START}) {
        request.command = command;
        dev->attribute(G_MODE_ASK, G_READDISPLAY, &request);
    }
    draw_scene(dev);
    dev->update();
    std::vector<std::array<unsigned char, 4>> pixels(side * side);
    EXPECT_EQ(request.read(0, 0, side, side, pixels.data(), &request), side * side);
    Picture picture = {side, side, {}};
    for (int y = side - 1; y >= 0; y--)
        for (int x = 0; x < side; x++) {
            const auto &pixel = pixels[y * side + x];
            picture.pixels.push_back({pixel[0], pixel[1], pixel[2]});
        }
    return picture;
}

Picture on_paper()
{
    GRAPHICDEVICE *dev = send(GraphicPs, "new-instance", "scene");
    StandardDevice standard(dev);
    ps::Options &options = ps::info_of(dev);
    options.paper_width = options.paper_height = side;
    options.paper_margin = options.optimal_rotate = options.optimal_stretch = 0;
    options.patch_bounds = options.draw_cutting_lines = 0;
    options.linewidth = options.use_colors = 1;
    draw_scene(dev);
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    return printed_page("scene.ps", "-g400x400");
}

// Apart from the edges of the true picture.
int wrong_pixels(const Picture &picture, const Picture &truth)
{
    constexpr int reach = 2;
    int wrong = 0;
    for (int y = reach; y < side - reach; y++)
        for (int x = reach; x < side - reach; x++) {
            bool is_edge = false;
            for (int i = -reach; i <= reach; i++)
                for (int j = -reach; j <= reach; j++)
                    is_edge |= truth.at(x + i, y + j) != truth.at(x, y);
            wrong += !is_edge && picture.at(x, y) != truth.at(x, y);
        }
    return wrong;
}

void keep(const Picture &picture, const std::string &name)
{
    const char *folder = getenv("KEEP_PICTURES");
    if (!folder) return;
    std::ofstream file(folder + ("/" + name));
    file << "P6\n" << picture.width << " " << picture.height << "\n255\n";
    file.write(reinterpret_cast<const char *>(picture.pixels.data()), picture.pixels.size() * 3);
}

} // namespace

TEST(SamePicture, OpenGlTheX11DeviceAndPostScriptAgree)
{
    ScratchDirectory scratch;
    const Picture opengl = on_screen(GraphicOgl), x11 = on_screen(GraphicX11), paper = on_paper();
    keep(opengl, "opengl.ppm");
    keep(x11, "x11.ppm");
    keep(paper, "paper.ppm");
    EXPECT_EQ(std::set(opengl.pixels.begin(), opengl.pixels.end()).size(), 8u) << "all is seen";
    EXPECT_LE(wrong_pixels(paper, opengl), 10) << "slivers that OpenGL misses";
    EXPECT_LE(wrong_pixels(x11, opengl), 10);
}
