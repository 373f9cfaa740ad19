// Whether the algorithms on triangulations take time in proportion to the mesh: a million elements
// against a quarter of a million.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>

#include "../tests/triang/mesh.hh"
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

struct Case {
    const char *name;
    void *(*make)(int elements);
    const char *method;
};

const Case cases[] = {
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
        const clock_t start = clock();
        send(mesh, measured.method);
        best = std::min(best, scale * (clock() - start) / CLOCKS_PER_SEC);
        send(mesh, "delete");
    }
    return best;
}

} // namespace

int main()
{
    for (const Case &measured : cases) {
        const double small = seconds(measured, 250'000), large = seconds(measured, 1'000'000);
        printf("%s: %.3f s against %.3f s, ratio %.1f (aim 4.5, accept 7)\n", measured.name, large,
               small, large / small);
    }
}
