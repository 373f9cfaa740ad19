// Levels and sections of a million tetrahedra in grid order, on a device that does nothing, against
// plain loops over the same arrays. These send the same drawing calls, or build the same surface.
#include <vector>

#include "idle_device.hh"
#include "measure.hh"
#include "meshdisp/frame/tetrahedron_cut.hh"
#include "zolpa/fe.h"

using namespace zl;
using display::cut_patterns;

namespace
{

constexpr int side = 56, rounds = 25;
constexpr double level = 0.4;
constexpr VEC4 plane = {0.3, 0.4, -0.87, -0.1};

GRAPHICDEVICE *device;
FE3D *cube;

Vec3 point(int i)
{
    return {cube->x[i], cube->y[i], cube->z[i]};
}

// The function is the distance from the centre.
void make_cube()
{
    cube = send(Fe3d, "make6", nullptr, nullptr, nullptr, side, side, side, nullptr, 1, "cube");
    cube->f = fe3d_function;
    cube->size_of_data = cube->number_of_points * sizeof(double);
    cube->data = g_mem_alloc(cube->size_of_data);
    for (int i = 0; i < cube->number_of_points; i++)
        static_cast<double *>(cube->data)[i] = length(point(i) - Vec3(0.5, 0.5, 0.5));
}

// ---- the plain loops

struct Values {
    const double *at;
    double zero;

    unsigned upper_corners(const int *v) const
    {
        return (at[v[0]] >= zero) | (at[v[1]] >= zero) << 1 | (at[v[2]] >= zero) << 2 |
               (at[v[3]] >= zero) << 3;
    }
    Vec3 crossing(int a, int b) const
    {
        return point(a) + (zero - at[a]) / (at[b] - at[a]) * (point(b) - point(a));
    }
    int cut(const int *v, unsigned upper, Vec3 *p) const
    {
        const auto &pattern = cut_patterns[upper];
        for (int i = 0; i < pattern.count; i++)
            p[i] = crossing(v[pattern.edge[i].from], v[pattern.edge[i].to]);
        return pattern.count;
    }
};

// It faces away from the point behind it.
void draw_flat(Vec3 *p, int n, const Vec3 &behind, bool normal_at_each = false)
{
    Vec3 normal = unit(cross(p[1] - p[0], p[2] - p[0]));
    if (dot(normal, p[0] - behind) < 0) {
        normal = -normal;
        std::reverse(p, p + n);
    }
    device->begin_patch();
    for (int i = 0; i < n; i++) {
        if (i == 0 || normal_at_each) device->patch_normal(normal);
        device->patch_vertex(p[i]);
    }
    device->end_patch();
}

void level_plainly()
{
    const Values values = {static_cast<double *>(cube->data), level};
    for (const INT4 &v : std::span(cube->vertex, cube->number_of_elements)) {
        const unsigned upper = values.upper_corners(v);
        if (upper == 0 || upper == 15) continue;
        Vec3 p[4];
        draw_flat(p, values.cut(v, upper, p), point(v[cut_patterns[upper].upper]));
    }
}

void section_plainly()
{
    std::vector<double> heights(cube->number_of_points);
    for (size_t i = 0; i < heights.size(); i++) heights[i] = dot(point(i), plane);
    const Values values = {heights.data(), plane[3]};
    const INT4 *vertex = cube->vertex, *neighbour = cube->neighbour;
    for (int e = 0, count = cube->number_of_elements; e < count; e++) {
        const int *v = vertex[e], *across = neighbour[e];
        const unsigned upper = values.upper_corners(v);
        if (upper == 0) continue;
        Vec3 p[4];
        if (upper != 15)
            draw_flat(p, values.cut(v, upper, p), point(v[cut_patterns[upper].upper]), true);
        if ((across[0] | across[1] | across[2] | across[3]) >= 0) continue;
        for (int k = 0; k < 4; k++) {
            int n = 0;
            for (int i = 0; across[k] < 0 && i < 3; i++) {
                const int a = display::tetrahedron_faces[k][i];
                const int b = display::tetrahedron_faces[k][(i + 1) % 3];
                if (upper >> a & 1) p[n++] = point(v[a]);
                if ((upper >> a ^ upper >> b) & 1) p[n++] = values.crossing(v[a], v[b]);
            }
            if (n) draw_flat(p, n, point(v[k]));
        }
    }
}

// With shared points, but without orientation and neighbours.
void fix_level_plainly()
{
    struct Entry {
        int high, next;
    };
    const Values values = {static_cast<double *>(cube->data), level};
    std::vector<int> first(cube->number_of_points, -1), triangles;
    std::vector<Entry> edges;
    std::vector<Vec3> points;
    for (const INT4 &v : std::span(cube->vertex, cube->number_of_elements)) {
        const unsigned upper = values.upper_corners(v);
        if (upper == 0 || upper == 15) continue;
        const auto &pattern = cut_patterns[upper];
        int c[4];
        for (int i = 0; i < pattern.count; i++) {
            const auto [low, high] = std::minmax(v[pattern.edge[i].from], v[pattern.edge[i].to]);
            for (c[i] = first[low]; c[i] >= 0 && edges[c[i]].high != high;) c[i] = edges[c[i]].next;
            if (c[i] >= 0) continue;
            edges.push_back({high, first[low]});
            first[low] = c[i] = points.size();
            points.push_back(values.crossing(low, high));
        }
        for (int i = 2; i < pattern.count; i++)
            for (int corner : {c[0], c[i - 1], c[i]}) triangles.push_back(corner);
    }
    device->point(points[triangles.back()]);
}

// ---- measuring

void compare(const char *what, void (*library)(), void (*plain)(), double aim, double accept)
{
    print_ratio(what, in_turns(rounds, library, plain), "plain loop", {aim, accept});
}

} // namespace

int main()
{
    link_own_declarations();
    device = use_idle_device();
    make_cube();
    std::ranges::copy(plane, g_plane_parm);
    compare(
        "level surface", [] { send(cube, "level", nullptr, level); }, level_plainly, 2.5, 7);
    compare(
        "plane section", [] { send(cube, "clip-plane-disp"); }, section_plainly, 2, 5);
    compare(
        "fix-level", [] { send(send(cube, "fix-level", nullptr, level), "delete"); },
        fix_level_plainly, 2, 5);
    return 0;
}
