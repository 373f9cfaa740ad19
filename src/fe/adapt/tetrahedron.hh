// What the refine record of a tetrahedron says: its marked edges and its last bisection.
#pragma once

#include <algorithm>

#include "zolpa/fe/adapt.h"

namespace zl::adapt
{

constexpr int no_edge = 6;

// The corner of a face that lies opposite its marked edge.
inline int apex_of(const REFINE3D &record, int face)
{
    return (face + 1 + record.face_edge[face]) % 4;
}

inline void mark_opposite(REFINE3D &record, int face, int apex)
{
    record.face_edge[face] = (apex - face + 3) % 4;
}

inline int marked_edge(const REFINE3D &record, int face)
{
    const int slot = record.face_edge[face];
    return slot < 3 ? g_tetra_info.flach2kant[face][slot] : no_edge;
}

// The first edge that two faces mark. Each of them then has the other's corner as its apex.
inline int refinement_edge(const REFINE3D &record)
{
    for (int face = 0; face < 3; face++) {
        const int other = apex_of(record, face);
        if (other > face && apex_of(record, other) == face) return marked_edge(record, face);
    }
    return no_edge;
}

// The face that the last bisection made: the other half lies across it.
inline int newest_face(const REFINE3D &record)
{
    return int(std::max_element(record.face_level, record.face_level + 4) - record.face_level);
}

inline int level_of(const REFINE3D &record)
{
    return record.face_level[newest_face(record)];
}

// Marks the longest edge of each face, and forgets the history. Flags stay.
void mark_longest_edges(ADAPT3D *mesh);

} // namespace zl::adapt
