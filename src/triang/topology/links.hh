// The links between the elements of a mesh: what methods ask of them before they begin, how they
// are followed, and how they are changed.
#pragma once

#include <vector>

#include "triang/storage/storage.hh"
#include "triang/storage/triang_point.hh"

namespace zl::triang
{

// The corners that follow corner k of a triangle. They are the ends of side k.
constexpr int next(int k)
{
    return k == 2 ? 0 : k + 1;
}
constexpr int previous(int k)
{
    return k == 0 ? 2 : k - 1;
}

// Which corner of an element is this point; -1 when none is.
template <size_t corners> int corner_with(const int (&vertex)[corners], int point)
{
    for (size_t k = 0; k < corners; k++)
        if (vertex[k] == point) return k;
    return -1;
}

template <size_t corners> bool repeats_a_point(const int (&vertex)[corners])
{
    for (size_t k = 1; k < corners; k++)
        if (corner_with(vertex, vertex[k]) != int(k)) return true;
    return false;
}

// As long as twice the area.
inline Vec3 triangle_normal(const TRIANG2D *mesh, int e)
{
    const int *corner = mesh->vertex[e];
    const Vec3 origin = point_at(mesh, corner[0]);
    return cross(point_at(mesh, corner[1]) - origin, point_at(mesh, corner[2]) - origin);
}

// Twice the area in the plane of x and y; negative when the corners run clockwise.
inline double signed_area(const TRIANG2D *mesh, int e)
{
    const double *x = mesh->x, *y = mesh->y;
    const auto [a, b, c] = mesh->vertex[e];
    return (x[b] - x[a]) * (y[c] - y[a]) - (y[b] - y[a]) * (x[c] - x[a]);
}

// ---- links

// A side of an element, as its neighbour sees it. At the boundary `element` is the boundary code.
// `side` is -1 there, and where the element does not link back.
struct Link {
    int element = -1, side = -1;
};

// Whether side j of f has the points of side k of e. After "edges" it need not, at a crease.
template <class Mesh> bool share_points(const Mesh *mesh, int e, int k, int f, int j)
{
    for (int i = 0; i < corner_count<Mesh>; i++) {
        if (i == k) continue;
        const int corner = corner_with(mesh->vertex[f], mesh->vertex[e][i]);
        if (corner < 0 || corner == j) return false;
    }
    return true;
}

// Two elements may meet at several sides: then the points tell which is meant.
template <class Mesh> Link across(const Mesh *mesh, int e, int k)
{
    Link link = {mesh->neighbour[e][k]};
    if (link.element < 0 || link.element == e) return link;
    for (int j = 0; j < corner_count<Mesh>; j++)
        if (mesh->neighbour[link.element][j] == e &&
            (link.side < 0 || share_points(mesh, e, k, link.element, j)))
            link.side = j;
    return link;
}

// Links both ways.
template <class Mesh> void join(Mesh *mesh, int e, int k, Link link)
{
    mesh->neighbour[e][k] = link.element;
    if (link.side >= 0) mesh->neighbour[link.element][link.side] = e;
}

// Whether the linked sides form pairs. Not so where more than two elements meet at a side.
template <class Mesh> bool has_mutual_links(const Mesh *mesh)
{
    long unanswered = 0; // links to later elements, less those to earlier ones
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < corner_count<Mesh>; k++) {
            const int f = mesh->neighbour[e][k];
            if (f < 0) continue;
            unanswered += f > e ? 1 : -1;
            if (f > e) continue;
            const int side = across(mesh, e, k).side;
            if (side < 0 || across(mesh, f, side).side != k) return false;
        }
    return !unanswered;
}

// ---- before a method begins; what is wrong is reported

template <class Mesh> bool has_coordinates(Mesh *mesh, Place where = Place::here())
{
    if (mesh->borrowed) check_loan(mesh);
    if (!mesh->number_of_points) return true;
    if constexpr (corner_count<Mesh> == 4)
        return (mesh->x && mesh->y && mesh->z) || error("missing coordinates x, y or z", where);
    return (mesh->x && mesh->y) || error("missing coordinates x or y", where);
}

template <class Mesh> bool has_neighbours(const Mesh *mesh, Place where = Place::here())
{
    return mesh->neighbour || !mesh->number_of_elements ||
           error("no neighbours: send \"identify-nbs-send\" first", where);
}

// All corners can be read.
template <class Mesh> bool is_readable(Mesh *mesh, Place where = Place::here())
{
    return has_coordinates(mesh, where) && has_sound_corners(mesh, where);
}

// And all links followed.
template <class Mesh> bool is_linked(Mesh *mesh, Place where = Place::here())
{
    return is_readable(mesh, where) && has_neighbours(mesh, where) &&
           has_sound_neighbours(mesh, where);
}

// And back again.
template <class Mesh> bool is_manifold(Mesh *mesh, Place where = Place::here())
{
    return is_linked(mesh, where) &&
           (has_mutual_links(mesh) || error("neighbours not correct", where));
}

// Before elements change: the mesh shares them neither with a lender nor with borrowers.
template <class Mesh> bool begin_change(Mesh *mesh)
{
    if (!own_arrays(mesh) || !send(mesh, "own-values")) return false;
    call_in(mesh->vertex);
    return true;
}

// ---- triangles

struct Triangle {
    INT3 points;
    Link links[3];
};

// Writes triangle e and links it both ways. Its first point becomes corner `first`.
void put_triangle(TRIANG2D *mesh, int e, const Triangle &triangle, int first = 0);

// Replaces side k of e by the other diagonal of the two triangles at that side. Each keeps its
// corner off the old side, as corner `first` of e and corner `second` of the neighbour.
void flip_side(TRIANG2D *mesh, int e, int k, int first, int second);

// The triangles around a point, in their order. They need not have the same orientation.
class Star
{
public:
    struct Member {
        int element;
        int corner; // where the point is
        int exit;   // the side towards the next member
        int entry() const { return 3 - corner - exit; }
    };

    // Walks from corner k of e through the side `exit`. When that leads to the boundary, the
    // members run from there back to the other end. Answers false when a link leads astray.
    bool collect(const TRIANG2D *mesh, int e, int k, int exit);

    // The points at the far ends of the edges: one more than members when the star is open.
    template <class Function> void for_each_rim_point(const TRIANG2D *mesh, Function visit) const
    {
        for (const Member &member : members) visit(mesh->vertex[member.element][member.exit]);
        if (!closed) visit(mesh->vertex[members.back().element][members.back().entry()]);
    }

    std::vector<Member> members;
    bool closed = false;

private:
    bool walk(const TRIANG2D *mesh, Member from);
};

} // namespace zl::triang
