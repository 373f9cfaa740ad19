// Whether the algorithms on triangulations take time in proportion to the mesh: a million elements
// against a quarter of a million. And the boundary of a solid against a plain loop.
#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "../tests/triang/mesh.hh"
#include "measure.hh"
#include "triang/storage/triang_point.hh"
#include "zolpa.h"

using namespace zl;

namespace
{

// A mesh of about so many elements, with neighbours and room to grow.
void *linked_copy(CLASS *isa, auto *plain)
{
    void *mesh = send(isa, "new-instance", "mesh");
    send(mesh, "list-alloc", 8 * plain->number_of_points, 3 * plain->number_of_elements);
    send(plain, "softcopy", mesh);
    send(plain, "delete");
    return send(mesh, "identify-nbs-send");
}

void *triangles(CLASS *isa, int elements)
{
    const int side = int(std::lround(std::sqrt(elements / 2.0)));
    return linked_copy(isa, test::make_torus(side, side));
}

void *tetrahedra(CLASS *isa, int elements)
{
    return linked_copy(isa, test::make_cube(int(std::lround(std::cbrt(elements / 6.0)))));
}

// A square whose points are shaken, so that many edges have to be flipped.
void *shaken_square(int elements)
{
    const int side = int(std::lround(std::sqrt(elements / 2.0)));
    static std::mt19937 random;
    static std::uniform_real_distribution<> shake(-0.24, 0.24);
    auto *x = +[](double u, double v) { return u + v + shake(random); };
    auto *y = +[](double, double v) { return v + shake(random); };
    return send(Triang2d, "explicit", "square", x, y, nullptr, 0.0, 1.0 * side, 0.0, 1.0 * side,
                side, side);
}

// Every element has points of its own.
void *separate_triangles(int elements)
{
    auto *whole = static_cast<TRIANG2D *>(triangles(Triang2d, elements));
    const int count = whole->number_of_elements;
    TRIANG2D *mesh = send(Triang2d, "new-instance", "pieces");
    send(mesh, "list-alloc", 3 * count, count);
    for (int i = 0; i < 3 * count; i++) {
        const int point = whole->vertex[i / 3][i % 3];
        test::add_points(mesh, {{whole->x[point], whole->y[point], whole->z[point]}});
        mesh->vertex[i / 3][i % 3] = i;
    }
    mesh->number_of_elements = count;
    send(whole, "delete");
    return mesh;
}

// Every other layer is flat.
void *squeezed_cube(int elements)
{
    auto *cube = static_cast<TRIANG3D *>(tetrahedra(Triang3d, elements));
    const double step = cube->x[1];
    for (int i = 0; i < cube->number_of_points; i++)
        cube->z[i] = 2 * step * std::floor(cube->z[i] / step / 2 + 0.25);
    return cube;
}

void drop_boundary(void *solid)
{
    send(send(solid, "generate-boundary"), "delete");
}

struct Case {
    const char *name;
    void *(*make)(int elements);
    const char *method;
    void (*work)(void *mesh) = nullptr; // in place of the method
};

const Case cases[] = {
    {"check in 2d", shaken_square, "check-send"},
    {"check in 3d", [](int n) { return tetrahedra(Triang3d, n); }, "check-send"},
    {"boundary", [](int n) { return tetrahedra(Triang3d, n); }, nullptr, drop_boundary},
    {"equiangulation", shaken_square, "equiangulate-send"},
    {"quartering", shaken_square, "refine4-send"},
    {"identifying points", separate_triangles, "identify-pts-send"},
    {"collecting points", squeezed_cube, nullptr, [](void *mesh) { send(mesh, "collect", 1e-6); }},
    {"collapsing edges", squeezed_cube, nullptr, [](void *mesh) { send(mesh, "identify", 1e-6); }},
    {"refinement in 2d", [](int n) { return triangles(Adapt2d, n); }, "refine-global-send"},
    {"coarsening in 2d",
     [](int n) -> void * { return send(triangles(Adapt2d, n / 2), "refine-global-send"); },
     "coarsen-global-send"},
    {"refinement in 3d", [](int n) { return tetrahedra(Adapt3d, n); }, "refine-global-send"},
    {"coarsening in 3d",
     [](int n) -> void * { return send(tetrahedra(Adapt3d, n / 2), "refine-global-send"); },
     "coarse-global-send"},
};

// Processor time for so many elements, the best of three runs.
double seconds(const Case &measured, int elements)
{
    double best = 1e9;
    for (int run = 0; run < 3; run++) {
        auto *mesh = static_cast<TRIANG2D *>(measured.make(elements));
        const double scale = double(elements) / mesh->number_of_elements;
        best = std::min(best, scale * least_seconds(1, [&] {
                                  measured.work ? measured.work(mesh)
                                                : void(send(mesh, measured.method));
                              }));
        send(mesh, "delete");
    }
    return best;
}

// The same surface as "generate-boundary" makes, for a tidy solid and without any checks.
void plain_boundary(const TRIANG3D *solid)
{
    std::vector<int> numbers(solid->number_of_points, -1), corners;
    std::vector<Vec3> points;
    for (int e = 0; e < solid->number_of_elements; e++)
        for (int k = 0; k < 4; k++) {
            if (solid->neighbour[e][k] >= 0) continue;
            int c[3];
            for (int i = 0; i < 3; i++) {
                const int point = solid->vertex[e][(k + 1 + i) % 4];
                if (numbers[point] < 0) {
                    numbers[point] = points.size();
                    points.push_back(point_at(solid, point));
                }
                c[i] = numbers[point];
            }
            const Vec3 origin = points[c[0]], inner = point_at(solid, solid->vertex[e][k]);
            if (dot(cross(points[c[1]] - origin, points[c[2]] - origin), inner - origin) > 0)
                std::swap(c[0], c[1]);
            corners.insert(corners.end(), c, c + 3);
        }
    struct Edge {
        int high, side, next;
    };
    std::vector<Edge> edges;
    edges.reserve(corners.size());
    std::vector<int> first(points.size(), -1), neighbours(corners.size(), -1);
    for (int side = 0; side < int(corners.size()); side++) {
        const int *c = &corners[side / 3 * 3];
        const auto [low, high] = std::minmax(c[(side + 1) % 3], c[(side + 2) % 3]);
        int at = first[low];
        while (at >= 0 && edges[at].high != high) at = edges[at].next;
        if (at >= 0) {
            neighbours[side] = edges[at].side / 3;
            neighbours[edges[at].side] = side / 3;
        } else {
            edges.push_back({high, side, first[low]});
            first[low] = edges.size() - 1;
        }
    }
    asm volatile("" : : "r"(neighbours.data()) : "memory");
}

void compare_boundaries()
{
    auto *solid = static_cast<TRIANG3D *>(tetrahedra(Triang3d, 1'000'000));
    const Seconds took = in_turns(
        20, [=] { drop_boundary(solid); }, [=] { plain_boundary(solid); });
    send(solid, "delete");
    print_ratio("boundary of a million tetrahedra", took, "plain loop", {1.5, 4});
}

} // namespace

int main()
{
    for (const Case &measured : cases) {
        const double small = seconds(measured, 250'000), large = seconds(measured, 1'000'000);
        print_ratio(std::string(measured.name) + ", a million elements", {large, small},
                    "a quarter of them", {4.5, 7});
    }
    compare_boundaries();
}
