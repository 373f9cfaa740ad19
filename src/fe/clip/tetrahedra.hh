// The tetrahedra of a mesh, for those who cut them.
#pragma once

#include <unordered_map>

#include "fe/clip/sides.hh"
#include "meshdisp/frame/tetrahedron_cut.hh"

namespace zl::fe
{

using display::Tetrahedron;
using display::TetrahedronCut;

inline Tetrahedron corners_of(const TRIANG3D *mesh, int e)
{
    auto at = [=](int i) { return Vec3(mesh->x[i], mesh->y[i], mesh->z[i]); };
    const int *vertex = mesh->vertex[e];
    return {at(vertex[0]), at(vertex[1]), at(vertex[2]), at(vertex[3])};
}

// Whether the arrays are there; if not, it is reported. Sides checks what they hold.
bool has_arrays(TRIANG3D *mesh);

// Those with corners on both sides, in their order.
std::vector<int> cut_elements(const TRIANG3D *mesh, const Sides &sides);

// The signs of the volumes. A flat tetrahedron gets the one that fits its neighbours.
class Orientations
{
public:
    explicit Orientations(const TRIANG3D *mesh) : mesh(mesh) {}

    bool is_positive(int e, const Tetrahedron &corners)
    {
        const int sign = sign_of(corners);
        return (sign ? sign : inherited_sign(e)) > 0;
    }

private:
    static int sign_of(const Tetrahedron &p)
    {
        const Vec3 a = p[1] - p[0], b = p[2] - p[0], c = p[3] - p[0];
        const double determinant = dot(a, cross(b, c));
        if (!(determinant * determinant > 1e-24 * dot(a, a) * dot(b, b) * dot(c, c))) return 0;
        return determinant > 0 ? 1 : -1;
    }
    int inherited_sign(int e);

    const TRIANG3D *mesh;
    std::unordered_map<int, int> inherited;
};

} // namespace zl::fe
