// Cuts away a part of a triangulated surface for good. The points that are kept come first, in
// their order; then those on the cut.
#include <span>

#include "fe/adapt/boundary_functions.hh"
#include "fe/clip/triangles.hh"
#include "kernel/objects/exported.hh"
#include "projects/project.hh"
#include "triang/storage/point_data.hh"

using namespace zl;
using namespace zl::fe;
using namespace zl::triang;

namespace
{

using Corner = KeptTriangles::Corner;

class KeptPart
{
public:
    KeptPart(TRIANG2D *mesh, CLIP_FUNCTION function, void *parameters)
        : cut_code(g_has_superclass(mesh, Adapt2d) ? -2 : -1), mesh(mesh),
          sides(points_of(mesh), function, parameters), numbers(sides.count, -1),
          crossings(sides.count), first_piece(mesh->number_of_elements + 1L)
    {
        for (int i = 0; i < mesh->number_of_points; i++)
            if (sides.value[i] > 0) number_of({i, i});
        kept = int(corners.size());
        for (int e = 0; e < mesh->number_of_elements; e++) {
            for (const auto &piece : KeptTriangles(mesh->vertex[e], sides)) add(e, piece);
            first_piece[e + 1] = triangles.size();
        }
    }

    // Makes the mesh that part of itself. What belongs to it goes along.
    bool cut_out()
    {
        const int points = mesh->number_of_points + int(corners.size()) - kept;
        if (!begin_change(mesh) || !grow(mesh, points, int(triangles.size())) || !provide_z())
            return error("clip_fix : can't allocate memory");
        add_crossings();
        put_triangles();
        close_gaps();
        return bool(send(mesh, "follow-elements"));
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

    bool provide_z()
    {
        const int room = mesh->max_number_of_points;
        if (mesh->z || !room) return true;
        if (!resize_array(mesh->z, 0, 0, room)) return false;
        std::fill_n(mesh->z, room, 0);
        return true;
    }

    // Behind the old points, which are all there still.
    void add_crossings()
    {
        const PointData data(mesh);
        std::vector<std::array<int, 3>> splits;
        for (const auto &[removed, other] : std::span(corners).subspan(kept)) {
            const int point = mesh->number_of_points;
            const double t = sides.crossing(removed, other);
            put_point(mesh, point, sides.point_between(mesh, removed, other));
            data.mix(point, {removed, 1 - t}, {other, t});
            splits.push_back({removed, other, point});
            mesh->number_of_points++;
        }
        send(mesh, "follow-splits", splits.data(), int(splits.size()));
    }

    // The pieces of the old triangles have their order. So each one's place is free before it is
    // needed when those that move to the front go first, and the others from the last one on.
    void put_triangles()
    {
        const int count = int(triangles.size());
        std::vector<int> origin;
        for (int e = 0; e < mesh->number_of_elements; e++) origin.resize(first_piece[e + 1], e);
        for (int e = 0; e < count; e++)
            if (origin[e] > e) send(mesh, "follow-element", origin[e], e);
        for (int e = count; e--;)
            if (origin[e] < e) send(mesh, "follow-element", origin[e], e);
        for (int e = 0; e < count; e++) {
            std::ranges::copy(triangles[e].vertex, mesh->vertex[e]);
            for (int k = 0; mesh->neighbour && k < 3; k++) {
                const int across = triangles[e].neighbour[k];
                mesh->neighbour[e][k] = across == on_cut ? cut_code : across;
            }
        }
        clear_links(mesh->neighbour, count, mesh->number_of_elements);
        mesh->number_of_elements = count;
    }

    void close_gaps()
    {
        std::vector<int> places = numbers;
        for (int i = kept; i < int(corners.size()); i++) places.push_back(i);
        const PointData data(mesh);
        for (int i = 0; i < int(places.size()); i++) {
            if (places[i] < 0 || places[i] == i) continue;
            put_point(mesh, places[i], point_at(mesh, i));
            data.move(i, places[i]);
        }
        mesh->number_of_points = int(corners.size());
        send(mesh, "follow-numbers", places.data(), int(places.size()));
    }

    TRIANG2D *const mesh;
    const Sides sides;
    std::vector<Corner> corners; // the new points: first those that are kept,
    int kept = 0;                // so many
    std::vector<int> numbers;    // of the old points among them,
    EdgeNumbers crossings;       // and of those on the old edges
    std::vector<Piece> triangles;
    std::vector<int> first_piece;
};

enum Boundary { plain, with_function };

bool clip(TRIANG2D *mesh, CLIP_FUNCTION function, void *parameters, Boundary boundary)
{
    if (!function) return error("clip-fix : no function");
    if (!is_readable(mesh) || !has_sound_neighbours(mesh)) return false;
    KeptPart part(mesh, function, parameters);
    if (!part.cut_out()) return false;
    if (g_has_superclass(mesh, Adapt2d)) {
        const auto f = reinterpret_cast<BND_FUNCTION_F>(ZL_CODE(function));
        adapt::set_boundary_function(reinterpret_cast<ADAPT2D *>(mesh), part.cut_code,
                                     boundary == with_function ? f : nullptr, parameters);
    }
    return true;
}

void *fix_copy(CLIP_FUNCTION function, void *parameters, Boundary boundary)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("clip-fix : can't manage classes");
    TRIANG2D *copy = send(self, "hardcopy");
    if (!copy || clip(copy, function, parameters, boundary)) return self.done(copy);
    send(copy, "delete");
    return self.done(nullptr);
}

void *fix_receiver(CLIP_FUNCTION function, void *parameters, Boundary boundary)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("clip-fix-direct : can't manage classes");
    return self.done_if(clip(self, function, parameters, boundary));
}

} // namespace

void fix_clip_t2(TRIANG2D *mesh, CLIP_FUNCTION function, void *parameters)
try {
    clip(mesh, function, parameters, plain);
} catch (...) {
    without_memory(__func__);
}

void fix_clip_a2(ADAPT2D *adaptive, CLIP_FUNCTION function, void *parameters)
try {
    auto *mesh = reinterpret_cast<TRIANG2D *>(adaptive);
    clip(mesh, function, parameters, with_function);
} catch (...) {
    without_memory(__func__);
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
