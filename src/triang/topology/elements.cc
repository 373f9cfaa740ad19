// Questions about single triangles and tetrahedra.
#include <climits>

#include "triang/storage/storage.hh"
#include "triang/storage/triang_point.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

template <class Mesh> bool has_element(const Mesh *mesh, int e)
{
    return mesh && e >= 0 && e < mesh->number_of_elements;
}

template <class Mesh> int opposite_vertex(const Mesh *mesh, int e, int k)
{
    constexpr int corners = corner_count<Mesh>;
    if (!has_element(mesh, e) || !mesh->neighbour || k < 0 || k >= corners) return INT_MIN;
    const int across = mesh->neighbour[e][k];
    if (across < 0) return across;
    if (!has_element(mesh, across)) return INT_MIN;
    const int *back = mesh->neighbour[across];
    const int corner = std::find(back, back + corners, e) - back;
    return corner < corners ? corner : INT_MIN;
}

template <class Mesh> bool get_corners(const Mesh *mesh, int e, Vec3 *corner)
{
    if (!has_element(mesh, e)) return false;
    for (int point : mesh->vertex[e]) {
        if (point < 0 || point >= mesh->number_of_points) return false;
        *corner++ = point_at(mesh, point);
    }
    return true;
}

} // namespace

int tr2d_opposite_vertex(const TRIANG2D *mesh, int e, int k)
{
    return opposite_vertex(mesh, e, k);
}

int tr3d_opposite_vertex(const TRIANG3D *mesh, int e, int k)
{
    return opposite_vertex(mesh, e, k);
}

double tr2d_volume(const TRIANG2D *mesh, int e)
{
    Vec3 p[3];
    return get_corners(mesh, e, p) ? length(cross(p[1] - p[0], p[2] - p[0])) / 2 : 0;
}

double tr3d_volume(const TRIANG3D *mesh, int e)
{
    Vec3 p[4];
    return get_corners(mesh, e, p) ? dot(p[1] - p[0], cross(p[2] - p[0], p[3] - p[0])) / 6 : 0;
}

void tr3d_copy(const TRIANG3D *src, int e, TRIANG3D *dst, int d)
{
    if (!src || e < 0 || e >= src->max_number_of_elements) return;
    if (!dst || d < 0 || d >= dst->max_number_of_elements) return;
    std::copy_n(src->vertex[e], 4, dst->vertex[d]);
    if (src->neighbour && dst->neighbour) std::copy_n(src->neighbour[e], 4, dst->neighbour[d]);
}
