// How the normals, colours, curves and lines of a discrete surface follow when its points move or
// its triangles change.
#include "geom2d/core/upkeep.hh"

#include <set>
#include <span>
#include <unordered_map>
#include <utility>

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

// ---- points that move

extern "C" void *geom2d_follow_map(const MATRIX44 m)
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-map", m)) return self.done(nullptr);
    for (int i = 0; self->normal && i < self->number_of_points; i++)
        image_of_normal(m, self->normal[i]).copy_to(self->normal[i]);
    for (BND_CURVE *curve : curves_of(self)) send(curve, "matrix-mult", m);
    if (curve_count(self)) send(self, "assign-bnd-send");
    return self.done();
}
ZL_METHOD(Geom2d, "follow-map", geom2d_follow_map, 0);

// A curve leaves the restriction to which it has kept until now when its points have.
extern "C" void *geom2d_follow_points()
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-points")) return self.done(nullptr);
    self->flag &= ~GEOM2D_NORMALS_VALID;
    for (BND_CURVE *curve : active_curves_of(self)) {
        const bool has_kept = keeps_restriction(curve);
        if (send(curve, "assign-curve-send") && has_kept) refit_restriction(curve);
    }
    return self.done();
}
ZL_METHOD(Geom2d, "follow-points", geom2d_follow_points, 0);

// ---- points on edges

namespace
{

// The points that have split edges, by the ends of these.
class Splits
{
public:
    Splits(const INT3 *splits, int count)
    {
        points.reserve(count);
        for (const auto &[a, b, point] : std::span(splits, count)) points[key(a, b)] = point;
    }

    // Answers whether the line runs along such an edge. It gets the room.
    template <class Line> bool insert_into(Line *line) const
    {
        const int before = line->vertex ? line->number_of_points : 0;
        std::vector<int> longer;
        for (int i = 0; i < before; i++) {
            if (i) insert_between(longer, line->vertex[i - 1], line->vertex[i]);
            longer.push_back(line->vertex[i]);
        }
        const int number = int(longer.size());
        if (number == before) return false;
        if (number > line->max_number_of_points && !send(line, "list-alloc", number)) return false;
        std::ranges::copy(longer, line->vertex);
        line->number_of_points = number;
        return true;
    }

private:
    static long key(int a, int b) { return long(std::min(a, b)) << 32 | std::max(a, b); }

    // The halves may have been split again.
    void insert_between(std::vector<int> &line, int a, int b) const
    {
        const auto found = points.find(key(a, b));
        if (found == points.end()) return;
        insert_between(line, a, found->second);
        line.push_back(found->second);
        insert_between(line, found->second, b);
    }

    std::unordered_map<long, int> points;
};

} // namespace

bool zl::geom2d::curves_cover_boundary(const GEOM2D *geom)
{
    int uncovered = 0;
    for (int e = 0; e < geom->number_of_elements; e++)
        for (int across : geom->neighbour[e]) uncovered += across < 0;
    for (const BND_CURVE *curve : active_curves_of(geom))
        for (int j = 0; j < curve->number_of_points - 1; j++, uncovered--) {
            const int e = curve->neighbour ? curve->neighbour[j] : -1;
            if (e < 0 || e >= geom->number_of_elements ||
                corner_with(geom->vertex[e], curve->vertex[j]) < 0 ||
                corner_with(geom->vertex[e], curve->vertex[j + 1]) < 0)
                return false;
        }
    return !uncovered;
}

extern "C" void *geom2d_follow_splits(const INT3 *splits, int count)
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-splits", splits, count)) return self.done(nullptr);
    const std::vector<BND_CURVE *> curves = active_curves_of(self);
    const std::vector<CONS *> lines = lines_of(self);
    if (!count || (curves.empty() && lines.empty())) return self.done();
    const Splits points(splits, count);
    for (CONS *line : lines) points.insert_into(line);
    bool has_longer_curve = false;
    for (BND_CURVE *curve : curves) has_longer_curve |= points.insert_into(curve);
    if (has_longer_curve && find_triangles_of_curves(self)) send(self, "assign-bnd-send");
    return self.done();
}
ZL_METHOD(Geom2d, "follow-splits", geom2d_follow_splits, 0);

// ---- points with other numbers

namespace
{

// Of a surface, for those who ask only now and then.
class Edges
{
public:
    explicit Edges(const GEOM2D *geom) : geom(geom) {}

    bool contain(int a, int b)
    {
        for (int e = 0; ends.empty() && e < geom->number_of_elements; e++)
            for (int k = 0; k < 3; k++)
                ends.insert(std::minmax({geom->vertex[e][k], geom->vertex[e][next(k)]}));
        return ends.contains(std::minmax({a, b}));
    }

private:
    const GEOM2D *geom;
    std::set<std::pair<int, int>> ends;
};

// New numbers of points; -1 for one that is gone.
struct Numbers {
    const int *numbers;
    int count;

    int operator()(int point) const { return point >= 0 && point < count ? numbers[point] : -1; }
};

// What is left of a line. It goes on where the points beside a gap have an edge.
std::vector<std::vector<int>> pieces_of(const CONS *line, const Numbers &numbers, Edges &edges)
{
    std::vector<std::vector<int>> pieces(1);
    bool after_gap = false;
    for (int i = 0; line->vertex && i < line->number_of_points; i++) {
        const int point = numbers(line->vertex[i]);
        if (std::exchange(after_gap, point < 0) && point >= 0 && !pieces.back().empty() &&
            !edges.contain(pieces.back().back(), point))
            pieces.emplace_back();
        if (point >= 0 && (pieces.back().empty() || pieces.back().back() != point))
            pieces.back().push_back(point);
    }
    std::erase_if(pieces, [](const std::vector<int> &piece) { return piece.size() < 2; });
    return pieces;
}

// The line has the room.
void set_points(CONS *line, const std::vector<int> &points)
{
    std::ranges::copy(points, line->vertex);
    line->number_of_points = int(points.size());
}

void renumber_curve(BND_CURVE *curve, const Numbers &numbers)
{
    int *first = curve->vertex, *end = first + (first ? curve->number_of_points : 0);
    std::transform(first, end, first, numbers);
    curve->number_of_points = int(std::unique(first, std::remove(first, end, -1)) - first);
    if (curve->number_of_points < 2) curve->flags &= ~BND_ACTIVE;
}

// A line that has lost points within becomes several. Answers whether one has lost all.
bool renumber_lines(CHAIN *family, const Numbers &numbers, Edges &edges)
{
    bool has_lost_line = false;
    for (auto *link = reinterpret_cast<SCENE *>(family); link; link = link->next_scene) {
        if (!g_has_superclass(link->object, Cons)) continue;
        auto *line = reinterpret_cast<CONS *>(link->object);
        const std::vector<std::vector<int>> pieces = pieces_of(line, numbers, edges);
        set_points(line, pieces.empty() ? std::vector<int>() : pieces[0]);
        has_lost_line |= pieces.empty();
        for (size_t i = 1; i < pieces.size(); i++) {
            SCENE *added = send(Chain, "new-instance", link->name);
            CONS *piece = send(line, "hardcopy");
            if (!added || !piece) return has_lost_line;
            set_points(piece, pieces[i]);
            added->object = reinterpret_cast<INSTANCE *>(piece);
            added->next_scene = std::exchange(link->next_scene, added);
            link = added;
        }
    }
    return has_lost_line;
}

template <class Line> void reroute_line(Line *line, int from, int to)
{
    int *first = line->vertex, *end = first + line->number_of_points;
    if (!first || std::find(first, end, from) == end) return;
    std::replace(first, end, from, to);
    line->number_of_points = int(std::unique(first, end) - first);
}

} // namespace

void zl::geom2d::reroute(GEOM2D *geom, int from, int to)
{
    for (CONS *line : lines_of(geom)) reroute_line(line, from, to);
    for (BND_CURVE *curve : active_curves_of(geom)) {
        reroute_line(curve, from, to);
        if (curve->number_of_points < 2) curve->flags &= ~BND_ACTIVE;
    }
}

void zl::geom2d::close_lines(GEOM2D *geom)
{
    // A line that ends looks through the lines of its surface: these may not lead to deleted links.
    for (CHAIN **lines : {&geom->hor, &geom->ver})
        if (CHAIN *first = std::exchange(*lines, nullptr)) *lines = send(first, "cons-close");
}

extern "C" void *geom2d_follow_numbers(const int *numbers, int count)
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-numbers", numbers, count)) return self.done(nullptr);
    Edges edges(self);
    const Numbers places = {numbers, count};
    const bool has_lost_hor = renumber_lines(self->hor, places, edges);
    if (renumber_lines(self->ver, places, edges) || has_lost_hor) close_lines(self);
    for (BND_CURVE *curve : active_curves_of(self)) renumber_curve(curve, places);
    if (find_triangles_of_curves(self) && curve_count(self)) send(self, "assign-bnd-send");
    return self.done();
}
ZL_METHOD(Geom2d, "follow-numbers", geom2d_follow_numbers, 0);

// ---- triangles

extern "C" void *geom2d_follow_element(int from, int to)
{
    ZL_RECEIVER(GEOM2D);
    if (self->color_patch) Vec3(self->color_patch[from]).copy_to(self->color_patch[to]);
    return self.done(send(self, "^follow-element", from, to));
}
ZL_METHOD(Geom2d, "follow-element", geom2d_follow_element, 0);

extern "C" void *geom2d_follow_elements()
{
    ZL_RECEIVER(GEOM2D);
    return self.done_if(send(self, "^follow-elements") && mend_curves(self) &&
                        send(self, "follow-points"));
}
ZL_METHOD(Geom2d, "follow-elements", geom2d_follow_elements, 0);

/// As for Adapt2d. New points of the boundary are moved onto the restrictions of their curves.
extern "C" void *geom2d_refine4_send()
{
    ZL_RECEIVER(GEOM2D);
    return self.done_if(send(self, "^refine4-send") && send(self, "restrict-bnd-send"));
}
ZL_METHOD(Geom2d, "refine4-send", geom2d_refine4_send, changes);
