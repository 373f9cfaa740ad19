// Isolines and colours of a function on a million triangles, on a device that does nothing, against
// a plain loop over the client's arrays that sends the same drawing calls.
#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "idle_device.hh"
#include "math/linear/vec3.hh"
#include "measure.hh"
#include "zolpa/colorbar.h"
#include "zolpa/fe.h"
#include "zolpa/mesh.h"

using namespace zl;

extern "C" void *genmesh2d_isoline_disp(), *fe2d_isoline_disp();

namespace
{

constexpr int side = 708, row = side + 1, triangle_count = 2 * side * side;
constexpr double distance = 0.05; // between the isolines of a function from 0 to 1

GRAPHICDEVICE *dev;

// ---- the client's arrays

std::vector<Vec3> points;
std::vector<double> values;
std::vector<std::array<int, 3>> triangles;

void make_arrays()
{
    for (int p = 0; p < row * row; p++) {
        const double x = double(p % row) / side, y = double(p / row) / side;
        points.emplace_back(x, y, 0);
        values.push_back(0.5 + 0.499 * std::sin(7 * x + 0.1) * std::cos(5 * y + 0.1));
        if (p % row == side || p / row == side) continue;
        triangles.push_back({p, p + 1, p + row});
        triangles.push_back({p + 1, p + row + 1, p + row});
    }
}

// ---- the plain loops

Vec3 color_of(double value)
{
    return {value, 0, 1 - value};
}

void plain_isolines()
{
    for (auto [a, b, c] : triangles) {
        const int first = int(std::min({values[a], values[b], values[c]}) * (1 / distance)) + 1;
        const int last = int(std::max({values[a], values[b], values[c]}) * (1 / distance));
        if (first > last) continue;
        if (values[a] > values[b]) std::swap(a, b);
        if (values[b] > values[c]) std::swap(b, c);
        if (values[a] > values[b]) std::swap(a, b);
        for (int i = first; i <= last; i++) {
            const double level = i * distance;
            auto on_edge = [level](int p, int q) {
                const double t = (level - values[p]) / (values[q] - values[p]);
                return points[p] + (points[q] - points[p]) * t;
            };
            dev->attribute(G_MODE_SET, G_LINE_COLOR, color_of(level).v);
            dev->move(on_edge(a, c));
            dev->draw(level < values[b] ? on_edge(a, b) : on_edge(b, c));
        }
    }
}

void plain_patches()
{
    for (const auto &triangle : triangles) {
        dev->begin_patch();
        for (int p : triangle) {
            dev->patch_color(color_of(values[p]));
            dev->patch_vertex(points[p]);
        }
        dev->end_patch();
    }
}

// ---- the same arrays behind call-backs, and as an Fe2d

HELEMENT2D *next_element(HELEMENT2D *element, int)
{
    if (++element->eindex == triangle_count) return nullptr;
    element->vindex = triangles[element->eindex].data();
    for (int k = 0; k < 3; k++) element->vertex[k] = points[element->vindex[k]];
    return element;
}

HELEMENT2D *first_element(GENMESH2D *mesh, int fill_flags)
{
    static ELEMENT2D_DESCRIPTION type;
    static HELEMENT2D element;
    static double *vertex[3];
    type.number_of_vertices = type.dimension_of_coord = 3;
    element.mesh = mesh;
    element.vertex = vertex;
    element.eindex = -1;
    element.descr = &type;
    element.fill_flags = FILL_ALL;
    return next_element(&element, fill_flags);
}

MESH2D *make_mesh()
{
    MESH2D *mesh = send(Mesh2d, "new-instance", "mesh");
    mesh->dimension_of_world = 2;
    mesh->first_element = first_element;
    mesh->next_element = next_element;
    F_DATA2D function = {};
    function.name = const_cast<char *>("u");
    function.dimension_of_value = function.continuous_data = 1;
    function.f = [](HELEMENT2D *element, int vertex, double *, double *value, void *) {
        *value = values[element->vindex[vertex]];
    };
    send(mesh, "add-function", &function);
    send(mesh, "select-function", "default", "u");
    return mesh;
}

FE2D *make_fe()
{
    FE2D *fe = send(Fe2d, "new-instance", "u");
    send(fe, "list-alloc", row * row, triangle_count);
    for (const Vec3 &point : points) {
        const int p = fe->number_of_points++;
        fe->x[p] = point[0], fe->y[p] = point[1], fe->z[p] = point[2];
    }
    for (const auto &triangle : triangles)
        std::ranges::copy(triangle, fe->vertex[fe->number_of_elements++]);
    send(fe, "identify-nbs-send");
    fe->dimension_of_value = fe->polynomial_order = 1;
    fe->f = [](FE2D *self, int e, const double *coord, double *value) {
        const int *p = self->vertex[e];
        *value = coord[0] * values[p[0]] + coord[1] * values[p[1]] + coord[2] * values[p[2]];
    };
    return fe;
}

// ---- measuring

void compare(const char *what, void *object, int mode, Goal goal)
{
    dev->grid_patch = mode;
    const auto display = [=] { send(object, "isoline-disp"); };
    least_seconds(1, display);
    const long memory = peak_kilobytes();
    const Seconds took = in_turns(20, display, mode == G_GRID ? plain_isolines : plain_patches);
    printf("%s: %ld kB more after 20 frames\n", what, peak_kilobytes() - memory);
    print_ratio(what, took, "plain loop", goal);
}

} // namespace

int main()
{
    link_own_declarations();
    dev = use_idle_device();
    make_arrays();
    for (auto *display : {genmesh2d_isoline_disp, fe2d_isoline_disp}) {
        COLORBAR *bar = send(Colorbar, "get-stdcolorbar", display, "bar");
        send(bar, "setup", CB_DISPLAY, 0, CB_LINE_DISTANCE, distance, CB_LINE_START, 0.0, CB_END);
    }
    MESH2D *mesh = make_mesh();
    compare("20 isolines of a call-back mesh", mesh, G_GRID, {5, 10});
    compare("coloured patches of a call-back mesh", mesh, G_PATCH, {2, 4});
    compare("20 isolines of an Fe2d", make_fe(), G_GRID, {3, 8});
}
