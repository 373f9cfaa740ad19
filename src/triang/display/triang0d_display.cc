// Single points in the picture: small balls, all of one radius.
#include <array>
#include <cmath>
#include <map>
#include <vector>

#include "devices/common/device_state.hh"
#include "math/linear/vec3.hh"
#include "triang/storage/storage.hh"
#include "widgets/display_panel.hh"

using namespace zl;

namespace
{

double radius = 0.02;

// A ball around the origin, made from an octahedron by cutting each face into four, twice.
class Ball
{
public:
    std::vector<Vec3> points = {{1, 0, 0},  {0, 1, 0}, {-1, 0, 0},
                                {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    std::vector<std::array<int, 3>> triangles;

    Ball()
    {
        constexpr int top = 4, bottom = 5;
        for (int i = 0; i < 4; i++) triangles.push_back({i, (i + 1) % 4, top});
        for (int i = 0; i < 4; i++) triangles.push_back({(i + 1) % 4, i, bottom});
        refine();
        refine();
    }

private:
    std::map<std::pair<int, int>, int> middles; // of the edges that are cut

    int middle(int i, int j)
    {
        const auto [place, is_new] = middles.try_emplace(std::minmax(i, j), int(points.size()));
        if (is_new) {
            Vec3 point = unit(points[i] + points[j]);
            for (double &value : point.v) value = std::round(value * 1000) / 1000;
            points.push_back(point);
        }
        return place->second;
    }
    void refine()
    {
        std::vector<std::array<int, 3>> parts;
        for (const auto &[a, b, c] : triangles) {
            const int bc = middle(b, c), ca = middle(c, a), ab = middle(a, b);
            for (const auto &part : {std::array{a, ab, ca}, {b, bc, ab}, {c, ca, bc}, {bc, ca, ab}})
                parts.push_back(part);
        }
        triangles = parts;
    }
};

} // namespace

/// Displays the point as a ball. A ruler sets the radius of all such balls.
extern "C" void *triang0d_display()
{
    Self<TRIANG0D> self(on_instance);
    if (!self) return self.fail("display : can't manage classes");
    show_panel(triang0d_display,
               [] { return Panel{send(Ruler, "new-instance", &radius, "ball radius", dfDouble)}; });
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    static const Ball ball;
    const Vec3 centre(self->x, self->y, self->z);
    auto place = [&](int i) { return centre + radius * ball.points[i]; };
    if (device->grid_patch == G_GRID) {
        for (const auto &[a, b, c] : ball.triangles) {
            device->move(place(a));
            for (int corner : {b, c, a}) device->draw(place(corner));
        }
        return self.done();
    }
    WithoutDepthCue without_depth_cue(device);
    for (const auto &triangle : ball.triangles) {
        device->begin_patch();
        for (int corner : triangle) {
            device->patch_normal(ball.points[corner]);
            device->patch_vertex(place(corner));
        }
        device->end_patch();
    }
    return self.done();
}
ZL_METHOD(Triang0d, "display", triang0d_display, changes);
