// The footprint of an element. Its faces are split into plane pieces, and the screen is divided
// along their edges until the pieces in each part cover each other. Each such part is a polygon.
#include "zolpa/mesh3d/footprint.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "kernel/objects/exported.hh"
#include "math/linear/vec3.hh"

using namespace zl;

namespace
{

// Screen positions are taken from vertex 0 and scaled by the size of the footprint.
constexpr double tolerance = 1e-7;

// Twice the area of a triangle on the screen; positive when it runs anticlockwise.
double turn(const Vec3 &a, const Vec3 &b, const Vec3 &c)
{
    return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
}

struct Vertex {
    Vec3 position, screen;
    int parent[2] = {-1, -1};  // of one that was made on an edge, the lower number first
    double share = 0;          // of the second
    int front = -1, back = -1; // its planes, once it is a corner of a polygon
    double thickness = 0;
    int number = -1; // in the result
};

// Through an edge of the element, or a diagonal of a face.
struct ScreenLine {
    double normal[2], offset;
    bool is_used = false; // the part that is being divided lies on one side of it

    double distance(const Vec3 &p) const { return normal[0] * p[0] + normal[1] * p[1] - offset; }
};

int side_of(double distance)
{
    return (distance > tolerance) - (distance < -tolerance);
}

struct Corner {
    int vertex;
    int line; // to the next corner
};

// A convex polygon in one of the planes.
struct Piece {
    int first, count; // of its corners
    int plane;
};

struct FacePlane {
    Vec3 normal;
    double offset;
    double lowest, highest; // depths on it
    Piece whole;

    bool is_anticlockwise() const { return normal[2] > 0; }
    // A steep plane magnifies every error in the point.
    double depth(const Vec3 &p) const
    {
        return std::clamp((offset - normal[0] * p[0] - normal[1] * p[1]) / normal[2], lowest,
                          highest);
    }
};

using Polygon = std::vector<int>; // of vertices

class Footprint
{
public:
    void project(PRJ_RESULT &out, const PRJ_ELEMENT &element, int flags);

private:
    bool take_vertices(const PRJ_ELEMENT &element);
    int add_line(int a, int b);
    void add_face(const PRJ_ELEMENT &element, std::span<const int> face, bool canonical);
    void add_plane(int first_corner, const Vec3 &normal, bool turned);

    void subdivide_polygons(size_t first, size_t end);
    int separating_line(size_t first, size_t end);
    void add_part(Piece piece, int line, int side);
    int interpol_vertex(int a, int b, double t);
    void add_polygon(std::span<Piece> cover);

    void merge_polygons();
    bool merge_on_edge(Polygon &one, size_t i, const Polygon &other, size_t k);
    bool is_needless(int before, int middle, int after) const;

    PRJ_ANCESTOR ancestor_on(const FacePlane &plane, const Vertex &vertex, int tag) const;
    void write(PRJ_RESULT &out, bool with_ancestors);

    std::span<Corner> corners_of(const Piece &piece)
    {
        return {&corners[piece.first], size_t(piece.count)};
    }
    const Vec3 &screen(const Corner &corner) const { return vertices[corner.vertex].screen; }

    double size = 0;
    std::vector<Vertex> vertices;
    std::vector<ScreenLine> lines;
    std::vector<FacePlane> planes;
    std::vector<Corner> corners;
    std::vector<Piece> pieces;     // a stack: each part of the screen has a run of them
    std::vector<Polygon> polygons; // those beyond polygon_count only keep their memory
    size_t polygon_count = 0;
    Polygon scratch;
};

// ---- the faces

bool Footprint::take_vertices(const PRJ_ELEMENT &element)
{
    vertices.clear();
    size = 0;
    for (int i = 0; i < element.vertex_count; i++) {
        const Vec3 screen = Vec3(element.screen[i]) - Vec3(element.screen[0]);
        if (!std::isfinite(dot(screen, screen))) return false;
        vertices.push_back({Vec3(element.position[i]) - Vec3(element.position[0]), screen});
        size = std::max({size, std::abs(screen[0]), std::abs(screen[1])});
    }
    for (Vertex &vertex : vertices) vertex.screen *= 1 / size;
    return std::isnormal(size);
}

int Footprint::add_line(int a, int b)
{
    const Vec3 &from = vertices[a].screen, &to = vertices[b].screen;
    const Vec3 across(from[1] - to[1], to[0] - from[0], 0);
    const double span = length(across);
    const Vec3 normal = span > tolerance ? across * (1 / span) : Vec3(); // it separates nothing
    lines.push_back({{normal[0], normal[1]}, dot(normal, from)});
    return int(lines.size()) - 1;
}

// Cuts the face into a fan of plane polygons.
void Footprint::add_face(const PRJ_ELEMENT &element, std::span<const int> face, bool canonical)
{
    const size_t n = face.size();
    const auto precedes = [&](int a, int b) {
        return std::lexicographical_compare(element.position[a], element.position[a] + 3,
                                            element.position[b], element.position[b] + 3);
    };
    Polygon &fan = scratch;
    fan.assign(face.begin(), face.end());
    if (canonical && n > 3)
        std::rotate(fan.begin(), std::ranges::min_element(fan, precedes), fan.end());
    const bool turned = canonical && n > 3 && precedes(fan[1], fan[n - 1]);
    if (turned) std::reverse(fan.begin() + 1, fan.end());

    const auto edge = [&](size_t i) { return element.edge_number[fan[i]][fan[(i + 1) % n]]; };
    const Vec3 apex = vertices[fan[0]].screen;
    const auto spoke = [&](size_t i) { return vertices[fan[i]].screen - apex; };
    int opening = edge(0);
    for (size_t i = 1; i + 1 < n;) {
        const int first = int(corners.size());
        const Vec3 normal = unit(cross(spoke(i), spoke(i + 1)));
        corners.push_back({fan[0], opening});
        do {
            corners.push_back({fan[i], edge(i)});
        } while (++i + 1 < n && std::abs(dot(normal, spoke(i + 1))) < tolerance / 3 &&
                 dot(normal, normal));
        opening = i + 1 < n ? add_line(fan[i], fan[0]) : edge(i);
        corners.push_back({fan[i], opening});
        add_plane(first, normal, turned);
    }
}

// Of the corners that were added last. A plane that is seen edge-on covers nothing.
void Footprint::add_plane(int first_corner, const Vec3 &normal, bool turned)
{
    if (!(std::abs(normal[2]) > tolerance)) return;
    const Piece piece = {first_corner, int(corners.size()) - first_corner, int(planes.size())};
    const std::span<Corner> ring = corners_of(piece);
    if (turned) {
        std::ranges::reverse(ring);
        for (size_t i = 0; i + 1 < ring.size(); i++) std::swap(ring[i].line, ring[i + 1].line);
    }
    const auto [lowest, highest] =
        std::ranges::minmax(ring, {}, [&](const Corner &corner) { return screen(corner)[2]; });
    const Vec3 facing = turned ? -normal : normal;
    planes.push_back(
        {facing, dot(facing, screen(ring[0])), screen(lowest)[2], screen(highest)[2], piece});
    pieces.push_back(piece);
}

// ---- dividing the screen

// Each level uses another line, so the recursion is no deeper than there are edges.
void Footprint::subdivide_polygons(size_t first, size_t end)
{
    if (end - first < 2) return;
    const int line = end - first > 2 ? separating_line(first, end) : -1;
    if (line < 0) return add_polygon({&pieces[first], end - first});
    lines[line].is_used = true;
    for (int side : {-1, 1}) {
        for (size_t i = first; i < end; i++) add_part(pieces[i], line, side);
        subdivide_polygons(end, pieces.size());
        pieces.resize(end);
    }
    lines[line].is_used = false;
}

// An edge of one of the pieces that has corners on both sides, or -1.
int Footprint::separating_line(size_t first, size_t end)
{
    const auto separates = [&](const ScreenLine &line) {
        double least = 0, most = 0;
        for (size_t i = first; i < end; i++)
            for (const Corner &corner : corners_of(pieces[i])) {
                const double distance = line.distance(screen(corner));
                least = std::min(least, distance);
                most = std::max(most, distance);
            }
        return least < -tolerance && most > tolerance;
    };
    uint64_t tried = 0; // of the first lines: that only saves time
    for (size_t i = first; i < end; i++)
        for (const auto [vertex, line] : corners_of(pieces[i])) {
            const uint64_t bit = line < 64 ? uint64_t(1) << line : 0;
            if (!(tried & bit) && !lines[line].is_used && separates(lines[line])) return line;
            tried |= bit;
        }
    return -1;
}

// Pushes what lies on one side of a line, if anything.
void Footprint::add_part(Piece piece, int line, int side)
{
    const auto distance = [&](const Corner &corner) {
        return side * lines[line].distance(screen(corner));
    };
    const auto lies = [&](int where) {
        return std::ranges::any_of(corners_of(piece), [&](const Corner &corner) {
            return side_of(distance(corner)) == where;
        });
    };
    if (!lies(1)) return;
    if (!lies(-1)) return pieces.push_back(piece);

    const int first = int(corners.size());
    for (int i = 0; i < piece.count; i++) {
        const Corner a = corners[piece.first + i],
                     b = corners[piece.first + (i + 1 < piece.count ? i + 1 : 0)];
        const double from = distance(a), to = distance(b);
        const int here = side_of(from), there = side_of(to);
        if (here >= 0) corners.push_back({a.vertex, here == 0 && there < 0 ? line : a.line});
        if (here * there < 0)
            corners.push_back({interpol_vertex(a.vertex, b.vertex, from / (from - to)),
                               here > 0 ? line : a.line});
    }
    pieces.push_back({first, int(corners.size()) - first, piece.plane});
}

// Pieces that share an edge get the same vertex on it.
int Footprint::interpol_vertex(int a, int b, double t)
{
    if (a > b) return interpol_vertex(b, a, 1 - t);
    for (int i = int(vertices.size()) - 1; i > b; i--) {
        const Vertex &known = vertices[i];
        if (known.parent[0] == a && known.parent[1] == b && std::abs(known.share - t) < 1e-9)
            return i;
    }
    const Vertex &from = vertices[a], &to = vertices[b];
    vertices.push_back({from.position + (to.position - from.position) * t,
                        from.screen + (to.screen - from.screen) * t,
                        {a, b},
                        t});
    return int(vertices.size()) - 1;
}

// The pieces cover each other, but for slivers along their edges. A viewing line enters by those of
// one winding and leaves by the others, so the sum of their signed depths is the way inside.
void Footprint::add_polygon(std::span<Piece> cover)
{
    const auto area = [&](const Piece &piece) {
        const std::span<Corner> ring = corners_of(piece);
        double sum = 0;
        for (size_t i = 2; i < ring.size(); i++)
            sum += turn(screen(ring[0]), screen(ring[i - 1]), screen(ring[i]));
        return sum;
    };
    const Piece shown = std::ranges::max(cover, {}, area);
    const double full = area(shown);
    const auto slivers = std::remove_if(cover.begin(), cover.end(), [&](const Piece &piece) {
        return std::abs(area(piece)) < full / 2;
    });
    cover = cover.first(slivers - cover.begin());
    const auto anticlockwise = std::ranges::count_if(
        cover, [&](const Piece &piece) { return planes[piece.plane].is_anticlockwise(); });
    if (!(full > 0) || size_t(2 * anticlockwise) != cover.size()) return;

    Vec3 centre;
    for (const Corner &corner : corners_of(shown)) centre += screen(corner) * (1.0 / shown.count);
    const auto [front, back] = std::ranges::minmax(
        cover, {}, [&](const Piece &piece) { return planes[piece.plane].depth(centre); });

    if (polygon_count == polygons.size()) polygons.emplace_back();
    Polygon &polygon = polygons[polygon_count++];
    polygon.clear();
    for (const Corner &corner : corners_of(shown)) {
        polygon.push_back(corner.vertex);
        Vertex &vertex = vertices[corner.vertex];
        if (vertex.front >= 0) continue;
        double sum = 0;
        for (const Piece &piece : cover) {
            const FacePlane &plane = planes[piece.plane];
            sum +=
                plane.is_anticlockwise() ? plane.depth(vertex.screen) : -plane.depth(vertex.screen);
        }
        vertex.thickness = std::abs(sum) > 1e-12 ? std::abs(sum) : 0; // on the outline
        vertex.front = front.plane;
        vertex.back = back.plane;
    }
}

// ---- joining polygons

void Footprint::merge_polygons()
{
    const auto merge = [&](Polygon &one, const Polygon &other) {
        for (size_t i = 0; i < one.size(); i++) {
            const size_t k =
                std::ranges::find(other, one[i + 1 < one.size() ? i + 1 : 0]) - other.begin();
            if (k < other.size() && other[(k + 1) % other.size()] == one[i])
                return merge_on_edge(one, i, other, k);
        }
        return false;
    };
    for (size_t later = 1; later < polygon_count; later++)
        for (size_t earlier = 0; earlier < later; earlier++)
            if (merge(polygons[earlier], polygons[later])) {
                std::swap(polygons[later], polygons[--polygon_count]);
                later = 0; // the larger polygon may fit others
            }
}

// The edge runs from corner i of one polygon to the next, and backwards from corner k of the other.
bool Footprint::merge_on_edge(Polygon &one, size_t i, const Polygon &other, size_t k)
{
    const auto round = [](const Polygon &polygon, size_t place) {
        return polygon[place % polygon.size()];
    };
    const int ends[2][3] = {{round(one, i + one.size() - 1), one[i], round(other, k + 2)},
                            {round(other, k + other.size() - 1), other[k], round(one, i + 2)}};
    bool goes[2];
    for (int end = 0; end < 2; end++) {
        const auto [before, middle, after] = ends[end];
        goes[end] = is_needless(before, middle, after);
        const bool is_convex =
            turn(vertices[before].screen, vertices[middle].screen, vertices[after].screen) >= 0;
        if (!goes[end] && !is_convex) return false;
    }
    if (!goes[0] && !goes[1]) return false;

    scratch.clear();
    for (size_t step = 2; step < one.size() + !goes[0]; step++)
        scratch.push_back(round(one, i + step));
    for (size_t step = 2; step < other.size() + !goes[1]; step++)
        scratch.push_back(round(other, k + step));
    if (scratch.size() < 3) return false;
    one.swap(scratch);
    return true;
}

// Whether position and thickness at a corner follow from those of its neighbours.
bool Footprint::is_needless(int before, int middle, int after) const
{
    const Vertex &a = vertices[before], &x = vertices[middle], &b = vertices[after];
    const Vec3 across = b.position - a.position, part = x.position - a.position;
    const double span = dot(across, across), t = dot(part, across) / span;
    const Vec3 miss = across * t - part;
    return t >= 0 && t <= 1 && dot(miss, miss) < tolerance * tolerance * span &&
           std::abs(a.thickness + t * (b.thickness - a.thickness) - x.thickness) < tolerance;
}

// ---- the result

PRJ_ANCESTOR Footprint::ancestor_on(const FacePlane &plane, const Vertex &vertex, int tag) const
{
    const std::span<const Corner> ring(&corners[plane.whole.first], plane.whole.count);
    const Vec3 &p = vertex.screen;
    for (const Corner &corner : ring) {
        const Vec3 gap = screen(corner) - p;
        if (gap[0] * gap[0] + gap[1] * gap[1] < tolerance * tolerance)
            return {corner.vertex, 0.5, {}, {}, tag};
    }
    PRJ_ANCESTOR best = {ring[0].vertex, 0.5, {}, {}, tag};
    double least_outside = HUGE_VAL;
    for (size_t k = 2; k < ring.size(); k++) {
        const Vec3 &a = screen(ring[0]), &b = screen(ring[k - 1]), &c = screen(ring[k]);
        const double whole = turn(a, b, c);
        if (whole == 0) continue;
        const double x = turn(p, b, c) / whole, y = turn(a, p, c) / whole, z = 1 - x - y;
        const double outside = std::max({0.0, -x, -y, -z});
        if (outside >= least_outside) continue;
        least_outside = outside;
        best = {-1, 0.5, {ring[0].vertex, ring[k - 1].vertex, ring[k].vertex}, {x, y, z}, tag};
    }
    return best;
}

void Footprint::write(PRJ_RESULT &out, bool with_ancestors)
{
    const auto is_new = [&](int vertex) { return vertices[vertex].number < 0; };
    for (const Polygon &polygon : std::span(polygons).first(polygon_count)) {
        if (out.polygon_count == PRJ_MAX_POLYGONS || polygon.size() > PRJ_MAX_VERTICES ||
            out.vertex_count + std::ranges::count_if(polygon, is_new) > PRJ_MAX_VERTICES)
            continue;
        PRJ_POLYGON &written = out.polygon[out.polygon_count++];
        written.vertex_count = 0;
        for (int index : polygon) {
            if (is_new(index)) vertices[index].number = out.vertex_count++;
            written.vertex[written.vertex_count++] = vertices[index].number;
        }
    }
    for (const Vertex &vertex : vertices) {
        if (vertex.number < 0) continue;
        PRJ_VERTEX &written = out.vertex[vertex.number];
        vertex.position.copy_to(written.offset);
        written.thickness = 2 * size * vertex.thickness;
        for (int axis = 0; axis < 2; axis++)
            written.screen_offset[axis] = size * vertex.screen[axis];
        written.ancestor_count = with_ancestors ? 2 : 0;
        if (!with_ancestors) continue;
        written.ancestor[0] = ancestor_on(planes[vertex.back], vertex, 1);
        written.ancestor[1] = ancestor_on(planes[vertex.front], vertex, 0);
    }
}

void Footprint::project(PRJ_RESULT &out, const PRJ_ELEMENT &element, int flags)
{
    out.vertex_count = out.polygon_count = 0;
    if (!take_vertices(element)) return;
    lines.clear();
    planes.clear();
    corners.clear();
    pieces.clear();
    polygon_count = 0;
    for (int k = 0; k < element.edge_count; k++) add_line(element.edge[k][0], element.edge[k][1]);
    for (int k = 0; k < element.face_count; k++)
        if (element.face_size[k] >= 3)
            add_face(element, {element.face_vertex[k], size_t(element.face_size[k])},
                     flags & PRJ_CANONICAL_FACES);
    subdivide_polygons(0, pieces.size());
    if (flags & PRJ_MERGE) merge_polygons();
    write(out, !(flags & PRJ_NO_ANCESTORS));
}

} // namespace

void g_project_element(PRJ_RESULT *out, const PRJ_ELEMENT *element, int flags)
try {
    static Footprint footprint; // keeps its memory from one element to the next
    footprint.project(*out, *element, flags);
} catch (...) {
    without_memory(__func__);
}
