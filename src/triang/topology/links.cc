// Changing linked triangles, and walking around their points.
#include "triang/topology/links.hh"

namespace zl::triang
{

void put_triangle(TRIANG2D *mesh, int e, const Triangle &triangle, int first)
{
    for (int i = 0, k = first; i < 3; i++, k = next(k)) {
        mesh->vertex[e][k] = triangle.points[i];
        join(mesh, e, k, triangle.links[i]);
    }
}

void flip_side(TRIANG2D *mesh, int e, int k, int first, int second)
{
    // The quadrilateral is p0 p1 p2 p3, and the old diagonal p1 p3.
    const auto [f, j] = across(mesh, e, k);
    const int p0 = mesh->vertex[e][k], p1 = mesh->vertex[e][next(k)];
    const int p2 = mesh->vertex[f][j], p3 = mesh->vertex[e][previous(k)];
    const int at_p3 = mesh->vertex[f][next(j)] == p3 ? next(j) : previous(j);
    const Link side01 = across(mesh, e, previous(k)), side30 = across(mesh, e, next(k));
    const Link side12 = across(mesh, f, at_p3), side23 = across(mesh, f, 3 - j - at_p3);
    put_triangle(mesh, e, {{p0, p1, p2}, {side12, {f}, side01}}, first);
    put_triangle(mesh, f, {{p2, p3, p0}, {side30, {e}, side23}}, second);
}

// Each step is checked to be one that can be taken back, so that the walk can only end at the
// boundary or where it began.
bool Star::walk(const TRIANG2D *mesh, Member from)
{
    const int point = mesh->vertex[from.element][from.corner];
    members.clear();
    for (Member at = from;;) {
        members.push_back(at);
        const int element = mesh->neighbour[at.element][at.exit];
        closed = element >= 0;
        if (!closed) return true;
        const INT3 &vertex = mesh->vertex[element];
        const Member ahead = {element, corner_with(vertex, point),
                              corner_with(vertex, mesh->vertex[at.element][at.entry()])};
        if (ahead.corner < 0 || ahead.exit < 0 || ahead.corner == ahead.exit ||
            element == at.element || repeats_a_point(vertex) ||
            mesh->neighbour[element][ahead.entry()] != at.element)
            return false;
        if (element == from.element) return true;
        at = ahead;
    }
}

bool Star::collect(const TRIANG2D *mesh, int e, int k, int exit)
{
    if (!walk(mesh, {e, k, exit})) return false;
    if (closed) return true;
    const Member last = members.back();
    return walk(mesh, {last.element, last.corner, last.entry()});
}

} // namespace zl::triang
