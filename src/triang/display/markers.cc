// Lines that show the user what he has picked in a mesh.
#include "zolpa/triang/markers.h"

#include <array>
#include <cmath>
#include <initializer_list>

#include "devices/common/device_state.hh"

using namespace zl;

namespace
{

using Point = std::array<double, 3>;

constexpr double shrunk = 0.7; // what is left of a marked triangle
constexpr double lift = 0.01;  // above the mesh, which would hide the lines

// A closed line that begins and ends at the last corner.
void draw_outline(std::initializer_list<Point> corners, const VEC3 color)
{
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return;
    SavedAttribute<Point> colored(dev, G_LINE_COLOR, {color[0], color[1], color[2]});
    dev->move(corners.end()[-1].data());
    for (const Point &corner : corners) dev->draw(corner.data());
}

bool has_element(const TRIANG2D *mesh, int element)
{
    return mesh && element >= 0 && element < mesh->number_of_elements;
}

std::array<Point, 3> corners_of(const TRIANG2D *mesh, int element)
{
    std::array<Point, 3> corners;
    for (int i = 0; i < 3; i++) {
        const int point = mesh->vertex[element][i];
        corners[i] = {mesh->x[point], mesh->y[point], (mesh->z ? mesh->z[point] : 0) + lift};
    }
    for (int axis : {0, 1}) {
        const double middle = (corners[0][axis] + corners[1][axis] + corners[2][axis]) / 3;
        for (Point &corner : corners) corner[axis] = std::lerp(middle, corner[axis], shrunk);
    }
    return corners;
}

Point towards(const Point &from, const Point &to)
{
    return {std::lerp(to[0], from[0], shrunk), std::lerp(to[1], from[1], shrunk),
            std::lerp(to[2], from[2], shrunk)};
}

} // namespace

void g_mark_triangle(const TRIANG2D *mesh, int element, const VEC3 color)
{
    if (!has_element(mesh, element)) return;
    const auto [a, b, c] = corners_of(mesh, element);
    draw_outline({a, b, c}, color);
}

void g_mark_boundary(const TRIANG2D *mesh, int element, int edge, const VEC3 color)
{
    if (!has_element(mesh, element) || edge < 0 || edge > 2) return;
    const std::array<Point, 3> corners = corners_of(mesh, element);
    const Point &opposite = corners[edge], &a = corners[(edge + 1) % 3],
                &b = corners[(edge + 2) % 3];
    draw_outline({a, b, towards(b, opposite), towards(a, opposite)}, color);
}

// The square keeps its size in the window while the picture is scaled.
void g_mark_point(const VEC3 p, const VEC3 color)
{
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return;
    MATRIX44 combined, inverse;
    g_matrix44_set_identity(combined);
    g_matrix44_set_identity(inverse);
    dev->transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
    g_matrix44_inv(combined, inverse);
    // The whole column, since its first entry alone vanishes when the picture is turned.
    const double h = 0.015 * std::hypot(inverse[0][0], inverse[1][0], inverse[2][0]);
    draw_outline({{p[0] - h, p[1] + h, p[2]},
                  {p[0] - h, p[1] - h, p[2]},
                  {p[0] + h, p[1] - h, p[2]},
                  {p[0] + h, p[1] + h, p[2]}},
                 color);
}
