// Printing a surface that hides parts of itself and passes through itself: how the time grows with
// the number of triangles, and what 400,000 of them take.
#include <cmath>

#include "devices/postscript/ps.hh"
#include "kernel/objects/class.hh"
#include "measure.hh"

using namespace zl;

namespace
{

// A Klein bottle in the shape of a figure of eight, seen at a slant.
Vec3 point_at(double u, double v)
{
    const double across = std::cos(u / 2) * std::sin(v) - std::sin(u / 2) * std::sin(2 * v);
    const double up = std::sin(u / 2) * std::sin(v) + std::cos(u / 2) * std::sin(2 * v);
    const Vec3 p = 0.25 * Vec3((2.2 + across) * std::cos(u), (2.2 + across) * std::sin(u), up);
    return {p[0], 0.5 * p[1] + 0.866 * p[2], 0.5 * p[2] - 0.866 * p[1]};
}

void draw_surface(GRAPHICDEVICE *dev, int triangles)
{
    const int side = int(std::lround(std::sqrt(triangles / 2.0)));
    auto at = [side](int i, int j) {
        return point_at(2 * M_PI * i / side, 2 * M_PI * (j + 0.3) / side);
    };
    auto triangle = [dev](const Vec3 &a, const Vec3 &b, const Vec3 &c) {
        dev->begin_patch();
        dev->patch_normal(cross(b - a, c - a));
        for (const Vec3 &corner : {a, b, c}) dev->patch_vertex(corner);
        dev->end_patch();
    };
    for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) {
            triangle(at(i, j), at(i + 1, j), at(i + 1, j + 1));
            triangle(at(i, j), at(i + 1, j + 1), at(i, j + 1));
        }
}

// From the end of the frame to the finished file, with the default options.
double seconds_to_print(GRAPHICDEVICE *dev, int triangles, int rounds)
{
    double best = HUGE_VAL;
    for (int round = 0; round < rounds; round++) {
        draw_surface(dev, triangles);
        send(dev, "set-filename", "print_bench.ps");
        best = std::min(
            best, seconds_for([=] { dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr); }));
        remove("print_bench.ps");
    }
    return best;
}

} // namespace

int main()
{
    if (!freopen("/dev/null", "w", stderr)) return 1;
    GRAPHICDEVICE *dev = send(GraphicPs, "get-stddev");
    LIGHTSOURCE_DEV light = {G_LIGHT_DIRECTIONAL, 1, {1, 1, 1}, {}, {0, 0, 1}, 0};
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(light.type), &light);

    const double few = seconds_to_print(dev, 25'000, 5), many = seconds_to_print(dev, 100'000, 5);
    print_ratio("printing 100,000 triangles", {many, few}, "25,000", {6, 10});
    const double most = seconds_to_print(dev, 400'000, 1);
    printf("printing 400,000 triangles %.2f s, peak memory %ld MB\n", most,
           peak_kilobytes() / 1024);
}
