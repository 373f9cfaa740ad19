// Pictures in the OpenGL window, in patches and in wire frame. Beside each stands what it cannot do
// without: the same display on a device that does nothing, and the same vertices handed to OpenGL
// without the library.
#include <GL/gl.h>

#include <array>
#include <cmath>
#include <functional>
#include <vector>

#include "devices/recording_device.hh"
#include "idle_device.hh"
#include "measure.hh"
#include "mesh/reference_mesh.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr int rounds = 15;

GRAPHICDEVICE *window;

// ---- the plain part: arrays of vertices

class Drawing
{
public:
    explicit Drawing(const RecordingDevice &recorded)
    {
        for (const Patch &patch : recorded.patches)
            for (size_t k = 2; k < patch.vertices.size(); k++)
                for (size_t corner : {size_t(0), k - 1, k})
                    add(patch.lit ? lit : unlit, patch.vertices[corner]);
        for (const test::Line &line : recorded.lines)
            for (const Vec3 &end : {line.from, line.to}) add(lines, {end, {}, line.color, 1, {}});
        texts = recorded.texts;
    }

    void draw() const
    {
        glEnable(GL_COLOR_MATERIAL);
        glEnable(GL_LIGHTING);
        draw(GL_TRIANGLES, lit);
        glDisable(GL_LIGHTING);
        draw(GL_TRIANGLES, unlit);
        // As the device does it: smoothed, and then their cores.
        glEnable(GL_LINE_SMOOTH);
        draw(GL_LINES, lines);
        glDisable(GL_LINE_SMOOTH);
        draw(GL_LINES, lines);
        draw_texts();
    }

private:
    struct Corner {
        std::array<float, 3> position, normal;
        std::array<float, 4> color;
    };
    using Corners = std::vector<Corner>;

    static void add(Corners &corners, const Vertex &vertex)
    {
        const auto floats = [](const Vec3 &v) {
            return std::array{float(v[0]), float(v[1]), float(v[2])};
        };
        const auto [red, green, blue] = floats(vertex.color);
        corners.push_back({floats(vertex.position),
                           floats(vertex.normal),
                           {red, green, blue, float(vertex.opacity)}});
    }

    static void draw(GLenum what, const Corners &corners)
    {
        if (corners.empty()) return;
        for (GLenum array : {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY, GL_COLOR_ARRAY})
            glEnableClientState(array);
        const size_t most = 12'000; // that fit into the processor's cache
        for (size_t first = 0; first < corners.size(); first += most) {
            const Corner &corner = corners[first];
            glVertexPointer(3, GL_FLOAT, sizeof corner, corner.position.data());
            glNormalPointer(GL_FLOAT, sizeof corner, corner.normal.data());
            glColorPointer(4, GL_FLOAT, sizeof corner, corner.color.data());
            glDrawArrays(what, 0, GLsizei(std::min(most, corners.size() - first)));
        }
    }

    void draw_texts() const
    {
        static const GLubyte letter[13] = {0, 0, 0xC3, 0xC3, 0xC3, 0xC3, 0xFF, 0xC3, 0xC3, 0x66};
        for (const Text &text : texts) {
            glColor3dv(text.color);
            glRasterPos3dv(text.position);
            for (size_t i = 0; i < text.text.size(); i++) glBitmap(8, 13, 0, 0, 8, 0, letter);
        }
    }

    Corners lit, unlit, lines;
    std::vector<Text> texts;
};

// ---- measuring

using Show = std::function<void()>;

void show_frame(const Show &show)
{
    window->clear();
    show();
    window->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    glFinish();
}

double seconds_on_idle_device(const Show &show, int mode)
{
    GRAPHICDEVICE *idle = use_idle_device();
    idle->grid_patch = mode;
    const double seconds = least_seconds(rounds, show);
    send(idle, "delete");
    return seconds;
}

Drawing record(const Show &show, int mode)
{
    const Silence silence;
    RecordingDevice recorder(mode);
    show();
    return Drawing(recorder);
}

void compare(const std::string &what, const Show &show)
{
    for (int mode : {G_PATCH, G_GRID}) {
        const double display = seconds_on_idle_device(show, mode);
        const Drawing drawing = record(show, mode);
        send(window, "set-stddev");
        send(window, "set-grid-patch", mode);
        Seconds frame = in_turns(
            rounds, [&] { show_frame(show); }, [&] { show_frame([&] { drawing.draw(); }); });
        frame.theirs += display;
        print_ratio(what + (mode == G_PATCH ? ", patches" : ", wire frame"), frame, "plainly",
                    {1.2, 2});
    }
}

// ---- what is shown

double waves(const double *p)
{
    return 0.5 + 0.5 * std::sin(5 * p[0]) * std::cos(4 * p[1] + p[2]);
}

TRIANG2D *make_surface(CLASS *isa, int side)
{
    const auto x = +[](double u, double) { return u; }, y = +[](double, double v) { return v; };
    const auto z = +[](double u, double v) { return 0.05 * std::sin(6 * u) * std::cos(7 * v); };
    return send(isa, "explicit", "waves", x, y, z, -0.8, 0.8, -0.8, 0.8, side, side);
}

void compare_surfaces()
{
    TRIANG2D *large = make_surface(Triang2d, 708);
    compare("a million triangles", [=] { send(large, "display"); });
    send(large, "delete");

    SCENE *first = nullptr;
    TRIANG2D *small = make_surface(Triang2d, 3);
    for (int i = 0; i < 1000; i++) {
        SCENE *scene = send(Scene, "new-instance", "small");
        send(scene, "set-object", small);
        for (int k = 0; k < 3; k++) scene->matrix[k][k] = 0.03;
        scene->matrix[0][3] = i % 40 * 0.045 - 0.9;
        scene->matrix[1][3] = i / 40 * 0.07 - 0.9;
        scene->matrix_flag = G_MATRIX_MODEL;
        if (first) {
            send(scene, "set-next", first);
            send(first, "delete");
        }
        first = scene;
    }
    compare("1,000 scenes of 8 triangles", [=] { send(first, "display"); });
    send(first, "delete");
    send(small, "delete");
}

void compare_functions()
{
    FE2D *fe = reinterpret_cast<FE2D *>(make_surface(Fe2d, 225));
    fe->dimension_of_value = fe->polynomial_order = 1;
    fe->f = [](FE2D *self, int e, const double *coord, double *value) {
        VEC3 p = {};
        for (int k = 0; k < 3; k++) {
            p[0] += coord[k] * self->x[self->vertex[e][k]];
            p[1] += coord[k] * self->y[self->vertex[e][k]];
        }
        *value = waves(p);
    };
    for (const char *display : {"isoline-disp", "isoline-select-disp"})
        compare(std::string(display) + " of 100,000 triangles", [=] { send(fe, display); });
    send(fe, "delete");

    ReferenceMesh cube({.shape = tetrahedra, .cells = 26, .low = -0.6, .high = 0.6});
    cube.add_scalar("waves", waves);
    for (const char *display : {"clip-isoline-disp", "clip-plane-disp", "clip-deg-fine-disp"})
        compare(std::string(display) + " of 100,000 tetrahedra", [&] { send(cube.mesh, display); });
}

void compare_points_and_texts()
{
    TRIANG2D *surface = make_surface(Triang2d, 100);
    void *cloud = send(surface, "2cloud");
    compare("a cloud of 10,000 points", [=] { send(cloud, "display"); });
    compare("1,000 texts", [] {
        GRAPHICDEVICE *device = standard_graphic_device;
        for (int i = 0; i < 1000; i++) {
            const VEC3 at = {-0.9 + i % 10 * 0.17, -0.9 + i * 0.0018, 0};
            device->text(at, ("text " + std::to_string(i)).c_str());
        }
    });
}

} // namespace

int main()
{
    link_own_declarations();
    window = send(GraphicDevice, "get-stddev");
    if (!window) return 1;
    int size[2] = {600, 600};
    window->attribute(G_MODE_SET, G_RESOLUTION, size);
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {0.8, 0.8, 0.8}, {}, {0.3, 0.5, 1}, 0};
    window->lightsource(G_MODE_SET, window->generate_lightsource(G_LIGHT_DIRECTIONAL), &lamp);
    compare_surfaces();
    compare_functions();
    compare_points_and_texts();
}
