// Which tetrahedra are cut, and which way round they are.
#include "fe/clip/tetrahedra.hh"

using namespace zl::triang;

namespace zl::fe
{

bool has_arrays(TRIANG3D *mesh)
{
    return has_coordinates(mesh) && (mesh->vertex || has_sound_corners(mesh));
}

std::vector<int> cut_elements(const TRIANG3D *mesh, const Sides &sides)
{
    std::vector<int> cut;
    const INT4 *vertex = mesh->vertex;
    for (int e = 0, count = mesh->number_of_elements; e < count; e++)
        if (Sides::is_cut(sides.upper_corners(vertex[e]))) [[unlikely]]
            cut.push_back(int(e));
    return cut;
}

namespace
{

// 1 when the neighbours e and f, which meet at face k of e, have volumes of the same sign: they
// then run round that face in opposite directions. 0 when they do not share its points.
int relative_sign(const TRIANG3D *mesh, int e, int k, int f)
{
    int there[3], opposite = 6;
    for (int i = 0; i < 3; i++) {
        there[i] = corner_with(mesh->vertex[f], mesh->vertex[e][display::tetrahedron_faces[k][i]]);
        if (there[i] < 0) return 0;
        opposite -= there[i];
    }
    if (repeats_a_point(there)) return 0;
    const auto &face = display::tetrahedron_faces[opposite];
    return face[next(corner_with(face, there[0]))] == there[1] ? -1 : 1;
}

} // namespace

// Spreads from e over the flat tetrahedra round it, until one has a neighbour whose sign is known.
int Orientations::inherited_sign(int e)
{
    if (const auto known = inherited.find(e); known != inherited.end()) return known->second;
    std::unordered_map<int, int> relative = {{e, 1}};
    std::vector<int> queue = {e};
    auto exists = [&](int point) { return unsigned(point) < unsigned(mesh->number_of_points); };
    int sign = 0;
    for (size_t i = 0; !sign && mesh->neighbour && i < queue.size(); i++)
        for (int k = 0; !sign && k < 4; k++) {
            const int f = mesh->neighbour[queue[i]][k];
            if (f < 0 || f >= mesh->number_of_elements || relative.contains(f)) continue;
            const int to_e = relative[queue[i]] * relative_sign(mesh, queue[i], k, f);
            if (!to_e || !std::ranges::all_of(mesh->vertex[f], exists)) continue;
            const auto known = inherited.find(f);
            sign = to_e * (known != inherited.end() ? known->second : sign_of(corners_of(mesh, f)));
            if (sign) break;
            relative[f] = to_e;
            queue.push_back(f);
        }
    for (const auto &[flat, to_e] : relative) inherited[flat] = sign < 0 ? -to_e : to_e;
    return inherited[e];
}

} // namespace zl::fe
