// Call-back meshes: what a traversal adds to the client's own loop over its call-backs, and whether
// locating a point near the last one depends on the size of the mesh.
#include <cmath>
#include <vector>

#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "measure.hh"
#include "mesh/core/walk.hh"
#include "mesh/reference_mesh.hh"

using namespace zl;
using namespace zl::test;

namespace
{

// ---- traversal

long leaves;

template <class Element> void descend(Element *element)
{
    Element *child =
        element->has_children ? element->mesh->first_child(element, display_fill) : nullptr;
    if (!child) leaves++;
    for (; child; child = element->mesh->next_child(child, display_fill)) descend(child);
}

template <class Mesh> void own_loop(Mesh *mesh)
{
    if (mesh->max_level == 0) {
        auto *flat = reinterpret_cast<typename TypesOf<Mesh>::FlatMesh *>(mesh);
        for (auto *element = flat->first_element(mesh, display_fill); element;
             element = flat->next_element(element, display_fill))
            leaves++;
    } else {
        for (auto *element = mesh->first_macro(mesh, display_fill); element;
             element = mesh->next_macro(element, display_fill))
            descend(element);
    }
}

template <class Mesh> void traverse_with_callbacks(Mesh *mesh)
{
    const auto project = [](auto *, void *, void *, void *) { return 1; };
    const auto test = [](auto *, void *, void *) -> int { return MESH_DESCEND; };
    const auto count = [](auto *, void *, void *, void *) { return int(++leaves); };
    void *level_data[HMESH3D_MAX_LEVEL] = {};
    if constexpr (dimension_of<Mesh> == 2)
        g_traverse_mesh2d(mesh, nullptr, MESH_LEAVES, mesh->max_level, project, test, count,
                          level_data, nullptr, display_fill);
    else
        g_traverse_mesh3d(mesh, nullptr, MESH_LEAVES, mesh->max_level, project, test, count,
                          level_data, nullptr, display_fill);
}

template <class Mesh> void compare_traversals(const char *what, Mesh *mesh)
{
    leaves = 0;
    own_loop(mesh);
    const long count = leaves;
    const auto compare = [&](const char *how, auto walk) {
        const Seconds took = in_turns(9, walk, [&] { own_loop(mesh); });
        print_ratio(format("%ld %s, %s", count, what, how), took.each(count), "own loop", {1.3, 2});
    };
    compare("g_traverse", [&] { traverse_with_callbacks(mesh); });
    compare("in displays", [&] { for_each_leaf(mesh, display_fill, [](auto *) { leaves++; }); });
}

// ---- search

// Along a spiral, in steps of a tenth of a leaf: as a particle is traced.
template <class Element> auto tracer(const ReferenceMesh &reference, int count)
{
    const double step = 0.1 / (reference.options.cells << reference.options.levels);
    std::vector<Vec3> path;
    for (int i = 0; i < count; i++) {
        const double angle = i * step / 0.3, radius = 0.3 + 0.1 * std::sin(0.13 * angle);
        path.emplace_back(0.5 + radius * std::cos(angle), 0.5 + radius * std::sin(angle),
                          dimension_of<Element> == 3 ? 0.5 + 0.3 * std::sin(0.31 * angle) : 0);
    }
    return [path, mesh = reference.mesh] {
        Located<Element> at;
        for (const Vec3 &point : path)
            if (!at.search(mesh, point)) abort();
    };
}

template <class Element>
void compare_searches(const char *what, MeshOptions options, int many_cells)
{
    constexpr int count = 500'000;
    const ReferenceMesh small(options);
    options.cells = many_cells;
    const ReferenceMesh large(options);
    const Seconds took = in_turns(9, tracer<Element>(large, count), tracer<Element>(small, count));
    print_ratio(format("search in %ld %s", large.elements(options.levels), what), took.each(count),
                format("in %ld", small.elements(options.levels)).c_str(), {1.5, 3});
}

} // namespace

int main()
{
    compare_traversals("triangles", ReferenceMesh({.cells = 708}).mesh2d());
    compare_traversals("refined triangles", ReferenceMesh({.cells = 11, .levels = 6}).mesh2d());
    compare_traversals("tetrahedra", ReferenceMesh({.shape = tetrahedra, .cells = 55}).mesh3d());
    compare_traversals("refined tetrahedra",
                       ReferenceMesh({.shape = tetrahedra, .cells = 7, .levels = 3}).mesh3d());

    compare_searches<HELEMENT2D>("triangles", {.cells = 87}, 708);
    compare_searches<HELEMENT2D>("refined triangles", {.cells = 22, .levels = 2}, 177);
    compare_searches<HELEMENT3D>("tetrahedra", {.shape = tetrahedra, .cells = 14}, 55);
    compare_searches<HELEMENT3D>("refined tetrahedra",
                                 {.shape = tetrahedra, .cells = 7, .levels = 1}, 28);
}
