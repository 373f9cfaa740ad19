// What refinement and coarsening need of a mesh: that neighbours agree about their common side.
#pragma once

#include "fe/adapt/records.hh"
#include "fe/functions/vertex_values.hh"
#include "triang/topology/links.hh"

namespace zl::adapt
{

// The number that the neighbour across side k of element e has for this side. -1 unless it has
// exactly one with the same points that leads back.
template <class Mesh> int facing_side(const Mesh *mesh, int e, int k)
{
    constexpr int corners = triang::corner_count<Mesh>;
    const int other = mesh->neighbour[e][k];
    int facing = -1;
    for (int j = 0; j < corners && other != e; j++) {
        if (mesh->neighbour[other][j] != e || !triang::share_points(mesh, e, k, other, j)) continue;
        if (facing >= 0) return -1;
        facing = j;
    }
    return facing;
}

// Calls note(element, side, facing side) for all inner sides. Reports what is wrong with the mesh.
template <class Mesh> bool has_sound_links(Mesh *mesh, auto note)
{
    if (!triang::is_linked(mesh)) return false;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < triang::corner_count<Mesh>; k++) {
            if (mesh->neighbour[e][k] < 0) continue;
            const int facing = facing_side(mesh, e, k);
            if (facing < 0) return error("an element and its neighbour have no common side");
            note(e, k, facing);
        }
    return true;
}

// Before the elements change: lenders and borrowers of their arrays keep what they have.
template <class Mesh> bool take_elements(Mesh *mesh)
{
    triang::check_loan(mesh);
    using Base = std::conditional_t<triang::corner_count<Mesh> == 3, TRIANG2D, TRIANG3D>;
    return !mesh->vertex || triang::begin_change(reinterpret_cast<Base *>(mesh));
}

// Sets what lies across a side of an element in the place of something else.
template <class Mesh> void replace_neighbour(Mesh *mesh, int element, int old_one, int new_one)
{
    if (element >= 0) std::ranges::replace(mesh->neighbour[element], old_one, new_one);
}

} // namespace zl::adapt
