// Locating a moving point. Unlike "search" of a triangulation, these give a point outside the mesh
// a place on the boundary, from which it is moved like the others.
#include "triang/topology/search.hh"

#include <algorithm>
#include <cstdio>
#include <optional>

#include "flow/moving/moving.hh"
#include "triang/storage/storage.hh"
#include "triang/storage/triang_point.hh"

using namespace zl;
using namespace zl::flow;
using namespace zl::triang;

namespace
{

enum { failed = -1, outside = 0, inside = 1 };

// Coordinates that are barely negative are given to the largest.
template <int corners> void round_to_sides(double *weights)
{
    constexpr double tolerance = corners == 4 ? 1e-5 : 1e-12;
    double &largest = *std::max_element(weights, weights + corners);
    for (int k = 0; k < corners; k++)
        if (weights[k] < 0 && weights[k] > -tolerance) largest += std::exchange(weights[k], 0);
}

// There is no answer when the walk cannot begin, or goes round in a circle.
template <class Mesh> std::optional<int> walk(const Mesh *mesh, int element, MOVING_POINT &point)
{
    constexpr int corners = corner_count<Mesh>;
    const Vec3 goal = position_of(point);
    double *from = point.coordinates;
    std::fill_n(from, corners, 1.0 / corners);
    for (int steps = 0; steps <= mesh->number_of_elements; steps++) {
        if (element < 0 || element >= mesh->number_of_elements) break;
        VEC4 to;
        if (!barycentric(mesh, element, goal, to)) {
            print_flat(mesh, element);
            return failed;
        }
        round_to_sides<corners>(to);
        const Exit exit = exit_between<corners>(from, to);
        for (int k = 0; k < corners; k++)
            from[k] = (1 - exit.fraction) * from[k] + exit.fraction * to[k];
        if (exit.side < 0 || mesh->neighbour[element][exit.side] < 0) {
            point.element = element;
            return exit.side < 0 ? inside : outside;
        }
        element = mesh->neighbour[element][exit.side];
    }
    return std::nullopt;
}

template <class Mesh> int search_global(MOVING_POINT *point, MOVING_INFO *info)
{
    constexpr int corners = corner_count<Mesh>;
    const Mesh *mesh = present_mesh<Mesh>(info);
    const Vec3 goal = position_of(*point);
    int nearest = -1; // of the elements beyond whose part of the boundary the point lies
    double least = 1e10;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        VEC4 weights;
        if (!barycentric(mesh, e, goal, weights)) {
            printf("search%dd_global: ERROR\n", corners - 1);
            continue;
        }
        if (std::all_of(weights, weights + corners, [](double w) { return w >= -1e-12; })) {
            round_to_sides<corners>(weights);
            std::copy_n(weights, corners, point->coordinates);
            point->element = e;
            return inside;
        }
        for (int k = 0; k < corners; k++) {
            if (!(weights[k] < 0) || mesh->neighbour[e][k] >= 0) continue;
            Vec3 way = point_at(mesh, mesh->vertex[e][k]) - goal;
            if (corners == 3) way[2] = 0;
            if (length(way) >= least) continue;
            least = length(way);
            nearest = e;
        }
    }
    if (nearest < 0) return failed;
    point->last_element = nearest;
    return walk(mesh, nearest, *point).value_or(failed);
}

template <class Mesh>
int search_local(MOVING_POINT *point, MOVING_POINT *reference, MOVING_INFO *info)
{
    const auto found = walk(present_mesh<Mesh>(info), reference->last_element, *point);
    return found ? *found : search_global<Mesh>(point, info);
}

template <class Mesh> void *get_search_routines(MOVING_INFO *info)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("get-dimension : can't handle classes\n");
    info->search_global = search_global<Mesh>;
    info->search_local = search_local<Mesh>;
    return self.done();
}

} // namespace

/// Sets the two searches of the record to those in triangles.
extern "C" void *fe2d_get_search_routines(MOVING_INFO *info)
{
    return get_search_routines<TRIANG2D>(info);
}
ZL_METHOD(Fe2d, "get-search-routines", fe2d_get_search_routines, METHOD_UPDATES);

/// Sets the two searches of the record to those in tetrahedra.
extern "C" void *fe3d_get_search_routines(MOVING_INFO *info)
{
    return get_search_routines<TRIANG3D>(info);
}
ZL_METHOD(Fe3d, "get-search-routines", fe3d_get_search_routines, METHOD_UPDATES);
