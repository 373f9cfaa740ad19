// The part of a tetrahedral mesh on one side of a level or of a clip surface, as a mesh of its own.
// What is left of a tetrahedron is a smaller one or a prism. A prism is split into three along
// diagonals that begin at the points with the highest numbers, so that neighbours agree on them.
#include "fe/clip/tetrahedra.hh"

using namespace zl;
using namespace zl::fe;
using namespace zl::triang;

namespace
{

constexpr int cut_code = -2; // the neighbour of the faces in the surface

// Where a corner of a piece lies in the old tetrahedron: one bit for a corner, two for an edge.
using Node = unsigned;
using Piece = std::array<Node, 4>;

struct Pieces {
    int count;
    Piece piece[3];
};

Pieces split(const int *vertex, unsigned kept)
{
    if (kept == 15) return {1, {{1, 2, 4, 8}}};
    Node x[4]; // on the cut edges
    int count = 0;
    for (int k = 0; k < 4; k++)
        for (int l = k + 1; l < 4; l++)
            if ((kept >> k ^ kept >> l) & 1) x[count++] = 1 << k | 1 << l;
    auto kept_point = [&](int i) { return vertex[std::countr_zero(x[i] & kept)]; };
    for (int i = 0; i < count; i++)
        for (int j = i + 1; j < count; j++)
            if (kept_point(i) < kept_point(j)) std::swap(x[i], x[j]);
    const Node a = x[0] & kept, b = x[1] & kept, c = x[2] & kept;
    if (std::has_single_bit(kept)) return {1, {{a, x[0], x[1], x[2]}}};
    if (count == 3) return {3, {{a, b, c, x[2]}, {a, b, x[2], x[1]}, {a, x[0], x[1], x[2]}}};
    if (!(x[1] & x[2])) std::swap(x[2], x[3]); // now they run round the section
    return {3, {{a, x[0], x[1], x[2]}, {a, x[3], x[2], x[0]}, {a, x[3], x[2], c}}};
}

// The piece gets the orientation of the tetrahedron that it comes from.
void orient(Piece &piece)
{
    Tetrahedron model;
    for (int k = 0; k < 4; k++)
        model[k] = display::unit_tetrahedron[std::countr_zero(piece[k])] +
                   display::unit_tetrahedron[std::bit_width(piece[k]) - 1];
    if (display::signed_volume(model) < 0) std::swap(piece[2], piece[3]);
}

class LowerPart
{
public:
    LowerPart(const TRIANG3D *mesh, const Sides &sides)
        : mesh(mesh), sides(sides), numbers(sides.count, -1), crossings(sides.count),
          first_piece(mesh->number_of_elements + 1L)
    {
    }

    TRIANG3D *make()
    {
        double count = 0;
        for (int e = 0; e < mesh->number_of_elements; e++) {
            const unsigned kept = kept_corners(e);
            if (kept) number_points(mesh->vertex[e], kept);
            count += !kept ? 0 : kept == 15 || std::has_single_bit(kept) ? 1 : 3;
            first_piece[e + 1] = int(std::min<double>(count, INT_MAX));
        }
        part = new_mesh<TRIANG3D>(Triang3d, "", points.size(), count);
        if (!part) return nullptr;
        for (size_t i = 0; i < points.size(); i++) put_point(part, i, points[i]);
        for (int e = 0; e < mesh->number_of_elements; e++)
            if (const unsigned kept = kept_corners(e)) add_pieces(e, kept);
        if (has_failed_to_link) error("sub-level : can't build correct connect.");
        return part;
    }

private:
    unsigned kept_corners(int e) const
    {
        const unsigned upper = sides.upper_corners(mesh->vertex[e]);
        return upper < Sides::undefined ? 15 - upper : 0;
    }

    void number_points(const int *vertex, unsigned kept)
    {
        auto add = [&](int &number, auto place) {
            if (number >= 0) return;
            number = points.size();
            points.push_back(place());
        };
        for (int k = 0; k < 4; k++)
            if (kept >> k & 1) add(numbers[vertex[k]], [&] { return point_at(mesh, vertex[k]); });
        for (int k = 0; kept != 15 && k < 4; k++)
            for (int l = k + 1; l < 4; l++)
                if ((kept >> k ^ kept >> l) & 1)
                    add(crossings.of(vertex[k], vertex[l]),
                        [&] { return sides.point_between(mesh, vertex[k], vertex[l]); });
    }

    void add_pieces(int e, unsigned kept)
    {
        const int *vertex = mesh->vertex[e];
        Pieces pieces = split(vertex, kept);
        for (int i = 0; i < pieces.count; i++) {
            Piece &piece = pieces.piece[i];
            if (kept != 15) orient(piece);
            for (int k = 0; k < 4; k++) {
                const int a = std::countr_zero(piece[k]), b = std::bit_width(piece[k]) - 1;
                part->vertex[first_piece[e] + i][k] =
                    a == b ? numbers[vertex[a]] : crossings.of(vertex[a], vertex[b]);
            }
            for (int k = 0; k < 4; k++) link_face(e, first_piece[e] + i, piece, k);
        }
    }

    // Of two neighbours the later one makes the link.
    void link_face(int e, int added, const Piece &piece, int k)
    {
        const auto [a, b, c] = display::tetrahedron_faces[k];
        const int old_face = std::countr_one(piece[a] | piece[b] | piece[c]);
        auto is_crossing = [&](int i) { return !std::has_single_bit(piece[i]); };
        if (old_face < 4) {
            const int other = mesh->neighbour ? mesh->neighbour[e][old_face] : -1;
            if (other < 0)
                part->neighbour[added][k] = other;
            else if (other < e && first_piece[other] < first_piece[other + 1])
                has_failed_to_link |= !link(added, k, first_piece[other], first_piece[other + 1]);
        } else if (is_crossing(a) && is_crossing(b) && is_crossing(c)) {
            part->neighbour[added][k] = cut_code;
        } else {
            link(added, k, first_piece[e], added);
        }
    }

    bool link(int added, int k, int from, int to)
    {
        for (int other = from; other < to; other++)
            for (int j = 0; j < 4; j++) {
                if (part->neighbour[other][j] != -1 || !share_points(part, added, k, other, j))
                    continue;
                join(part, added, k, {other, j});
                return true;
            }
        return false;
    }

    const TRIANG3D *mesh;
    const Sides &sides;
    TRIANG3D *part = nullptr;
    std::vector<Vec3> points;
    std::vector<int> numbers; // of the old points in the part,
    EdgeNumbers crossings;    // and of those on the old edges
    std::vector<int> first_piece;
    bool has_failed_to_link = false;
};

TRIANG3D *lower_part(const TRIANG3D *mesh, const Sides &sides)
{
    TRIANG3D *part = LowerPart(mesh, sides).make();
    if (part && !mesh->neighbour) free_array(part->neighbour, part->max_number_of_elements);
    return part;
}

void *fix_side_of_level(G_ELEMENT_FUNCTION given, double level, double sign, const char *refusal)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail(refusal);
    LevelFunction function(self, given, level);
    if (!function)
        return function.owner ? self.fail("sub-level : no function") : self.done(nullptr);
    if (!is_readable<TRIANG3D>(self)) return self.done(nullptr);
    return self.done(lower_part(self, Sides(function, 1e-6, sign)));
}

} // namespace

/// Returns the part where the function lies below the level, as a new `Triang3d` that the caller
/// owns, or NULL. Its faces in the level surface have the neighbour -2. The arguments are those of
/// "level".
extern "C" void *triang3d_fix_sub_level(G_ELEMENT_FUNCTION function, double level)
{
    return fix_side_of_level(function, level, 1, "sub-level : can't manage classes");
}
ZL_METHOD(Triang3d, "fix-sub-level", triang3d_fix_sub_level, METHOD_UPDATES);

/// Like "fix-sub-level", for the part above the level.
extern "C" void *triang3d_fix_super_level(G_ELEMENT_FUNCTION function, double level)
{
    return fix_side_of_level(function, level, -1, "super-level : can't manage classes");
}
ZL_METHOD(Triang3d, "fix-super-level", triang3d_fix_super_level, METHOD_UPDATES);

/// Like "fix-sub-level", for the part where the clip function is positive.
extern "C" void *triang3d_fix_clip(CLIP_FUNCTION function, void *parameters)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("sub-clip : can't manage classes");
    if (!function) return self.fail("sub-level : no function");
    if (!is_readable<TRIANG3D>(self)) return self.done(nullptr);
    return self.done(lower_part(self, Sides(points_of(self), function, parameters, -1)));
}
ZL_METHOD(Triang3d, "fix-clip", triang3d_fix_clip, METHOD_UPDATES);
