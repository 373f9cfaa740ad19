// Cuts away a part of a triangulated surface for good. The points that are kept come first, in
// their order; then those on the cut.
#include "fe/adapt/boundary_functions.hh"
#include "fe/clip/triangles.hh"
#include "fe/functions/vertex_values.hh"
#include "projects/project.hh"

using namespace zl;
using namespace zl::fe;
using namespace zl::triang;

namespace
{

using Corner = KeptTriangles::Corner;

class KeptPart
{
public:
    KeptPart(const TRIANG2D *mesh, CLIP_FUNCTION function, void *parameters)
        : cut_code(g_has_superclass(mesh, Adapt2d) ? -2 : -1), mesh(mesh),
          sides(points_of(mesh), function, parameters), numbers(sides.count, -1),
          crossings(sides.count), first_piece(mesh->number_of_elements + 1L)
    {
        for (int i = 0; i < mesh->number_of_points; i++)
            if (sides.value[i] > 0) number_of({i, i});
        for (int e = 0; e < mesh->number_of_elements; e++) {
            for (const auto &piece : KeptTriangles(mesh->vertex[e], sides)) add(e, piece);
            first_piece[e + 1] = triangles.size();
        }
    }

    // The old mesh is no longer read afterwards, so that it may be the target. Values at its points
    // go along; normals, colours, curves and the history of its refinement are dropped.
    bool put_into(TRIANG2D *target) const
    {
        const bool is_linked = mesh->neighbour;
        const int point_room = std::max<int>(mesh->max_number_of_points, corners.size());
        const int element_room = std::max<int>(mesh->max_number_of_elements, triangles.size());
        std::vector<Vec3> points;
        for (const Corner &corner : corners)
            points.push_back(at_corner(corner, sides, [&](int i) { return point_at(mesh, i); }));
        const std::vector<double> values = values_at_corners();

        if (!send(target, "list-free") || !send(target, "list-alloc", point_room, element_room))
            return error("clip_fix : can't allocate memory");
        if (!values.empty() && !store_values(values, reinterpret_cast<FE2D *>(target)))
            return error("clip_fix : can't allocate memory");
        for (const Vec3 &point : points) put_point(target, target->number_of_points++, point);
        for (const Piece &piece : triangles) {
            const int e = target->number_of_elements++;
            std::ranges::copy(piece.vertex, target->vertex[e]);
            for (int k = 0; k < 3; k++)
                target->neighbour[e][k] =
                    piece.neighbour[k] == on_cut ? cut_code : piece.neighbour[k];
        }
        if (!is_linked) free_array(target->neighbour, target->max_number_of_elements);
        return true;
    }

    // Below the codes of the boundary that is left. In an adaptive mesh codes choose functions, and
    // -1 remains that of a plain border.
    int cut_code;

private:
    static constexpr int on_cut = INT_MAX;

    struct Piece {
        INT3 vertex, neighbour;
    };

    int number_of(const Corner &corner)
    {
        int &number =
            corner.is_crossing() ? crossings.of(corner.removed, corner.kept) : numbers[corner.kept];
        if (number < 0) {
            number = corners.size();
            corners.push_back(corner);
        }
        return number;
    }

    void add(int e, const Corner (&piece)[3])
    {
        Piece added = {{}, {-1, -1, -1}};
        for (int k = 2; k >= 0; k--) added.vertex[k] = number_of(piece[k]);
        triangles.push_back(added);
        for (int k = 0; mesh->neighbour && k < 3; k++) {
            if (const int code = mesh->neighbour[e][k]; code <= cut_code && code > INT_MIN)
                cut_code = code - 1;
            link_side(e, k, piece[next(k)], piece[previous(k)]);
        }
    }

    // Of the last piece. Of two neighbours the later one makes the link.
    void link_side(int e, int k, const Corner &a, const Corner &b)
    {
        int &neighbour = triangles.back().neighbour[k];
        auto is_off_side = [&](int point) {
            return point != a.kept && point != a.removed && point != b.kept && point != b.removed;
        };
        const int old_side = std::ranges::find_if(mesh->vertex[e], is_off_side) - mesh->vertex[e];
        if (a.is_crossing() && b.is_crossing())
            neighbour = on_cut;
        else if (old_side == 3)
            link(k, first_piece[e], triangles.size() - 1);
        else if (const int other = mesh->neighbour[e][old_side]; other < 0)
            neighbour = other;
        else if (other < e)
            link(k, first_piece[other], first_piece[other + 1],
                 a.is_crossing() || b.is_crossing() ? Link() : across(mesh, e, old_side));
    }

    // Across a crease or a seam the neighbours have points of their own. Whole ones stay linked.
    void link(int k, int from, int to, Link old = {})
    {
        Piece &last = triangles.back();
        auto join = [&](int other, int side) {
            last.neighbour[k] = other;
            triangles[other].neighbour[side] = triangles.size() - 1;
        };
        for (int other = from; other < to; other++) {
            const int i = corner_with(triangles[other].vertex, last.vertex[next(k)]);
            const int j = corner_with(triangles[other].vertex, last.vertex[previous(k)]);
            if (i >= 0 && j >= 0 && i != j) return join(other, 3 - i - j);
        }
        if (old.side >= 0 && sides.upper_corners(mesh->vertex[old.element]) == 7)
            join(from, old.side);
    }

    std::vector<double> values_at_corners() const
    {
        std::vector<double> values;
        auto *function = reinterpret_cast<const FE2D *>(mesh);
        if (!g_has_superclass(mesh, Fe2d) || !VertexValues(function)) return values;
        const VertexValues old(function);
        for (const Corner &corner : corners)
            for (int d = 0; d < function->dimension_of_value; d++)
                values.push_back(at_corner(corner, sides, [&](int i) { return old.at(i)[d]; }));
        return values;
    }

    static bool store_values(const std::vector<double> &values, FE2D *target)
    {
        const long size = values.size() * sizeof(double);
        void *block = size <= INT_MAX ? g_mem_alloc(size) : nullptr;
        if (!block) return false;
        free_data(target);
        target->data = memcpy(block, values.data(), size);
        target->size_of_data = int(size);
        target->f = fe2d_function;
        return true;
    }

    const TRIANG2D *mesh;
    const Sides sides;
    std::vector<Corner> corners; // the new points
    std::vector<int> numbers;    // of the old points among them,
    EdgeNumbers crossings;       // and of those on the old edges
    std::vector<Piece> triangles;
    std::vector<int> first_piece;
};

enum Boundary { plain, with_function };

bool clip_into(TRIANG2D *target, TRIANG2D *mesh, CLIP_FUNCTION function, void *parameters,
               Boundary boundary)
{
    if (!function) return error("clip-fix : no function");
    if (!is_readable(mesh) || !has_sound_neighbours(mesh)) return false;
    const KeptPart part(mesh, function, parameters);
    if (!part.put_into(target)) return false;
    if (g_has_superclass(target, Adapt2d)) {
        const auto f = reinterpret_cast<BND_FUNCTION_F>(ZL_CODE(function));
        adapt::set_boundary_function(reinterpret_cast<ADAPT2D *>(target), part.cut_code,
                                     boundary == with_function ? f : nullptr, parameters);
    }
    return true;
}

void *fix_copy(CLIP_FUNCTION function, void *parameters, Boundary boundary)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("clip-fix : can't manage classes");
    TRIANG2D *copy = send(self, "hardcopy");
    if (!copy || clip_into(copy, self, function, parameters, boundary)) return self.done(copy);
    send(copy, "delete");
    return self.done(nullptr);
}

void *fix_receiver(CLIP_FUNCTION function, void *parameters, Boundary boundary)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("clip-fix-direct : can't manage classes");
    return self.done_if(clip_into(self, self, function, parameters, boundary));
}

} // namespace

void fix_clip_t2(TRIANG2D *mesh, CLIP_FUNCTION function, void *parameters)
{
    clip_into(mesh, mesh, function, parameters, plain);
}

void fix_clip_a2(ADAPT2D *adaptive, CLIP_FUNCTION function, void *parameters)
{
    auto *mesh = reinterpret_cast<TRIANG2D *>(adaptive);
    clip_into(mesh, mesh, function, parameters, with_function);
}

/// Returns a copy, which the caller owns, of the part where function(x, y, z, parameters) is not
/// negative; or NULL. The sides along the cut get a boundary code below all others. The values of
/// `fe2d_function` go along.
extern "C" void *triang2d_fix_clip(CLIP_FUNCTION function, void *parameters)
{
    return fix_copy(function, parameters, plain);
}
ZL_METHOD(Triang2d, "fix-clip", triang2d_fix_clip, METHOD_UPDATES);

/// Like "fix-clip", but changes the receiver, and returns it.
extern "C" void *triang2d_fix_clip_direct(CLIP_FUNCTION function, void *parameters)
{
    return fix_receiver(function, parameters, plain);
}
ZL_METHOD(Triang2d, "fix-clip-direct", triang2d_fix_clip_direct, changes);

/// Like "fix-clip-direct" of Triang2d. The clip surface also becomes the boundary function of the
/// cut, so that refinement follows it.
extern "C" void *adapt2d_fix_clip_direct(CLIP_FUNCTION function, void *parameters)
{
    return fix_receiver(function, parameters, with_function);
}
ZL_PROJECT_METHOD("grid-edit", Adapt2d, "fix-clip-direct", adapt2d_fix_clip_direct, changes);

// The same for a copy. Clients who want it add it as the method "fix-clip" of Adapt2d.
extern "C" void *adapt2d_fix_clip(CLIP_FUNCTION function, void *parameters)
{
    return fix_copy(function, parameters, with_function);
}
