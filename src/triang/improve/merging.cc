// Points that coincide become one: "identify-pts-send" keeps all elements, "collect" and the
// collapse of short edges remove the tetrahedra that lose an edge.
#include "triang/improve/merging.hh"

#include <array>
#include <cstdio>
#include <queue>
#include <utility>

#include "math/linear/box.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// Finds the points that may lie within a distance of one another. They are put into cells that are
// some times as wide as that, and the cells into a hash table.
class PointGrid
{
public:
    PointGrid(const TRIANG1D *t, double reach) : t(t), reach(reach)
    {
        const int count = t->number_of_points;
        double extent = 0;
        for (const double *axis : {t->x, t->y, t->z})
            for (int i = 0; axis && i < count; i++)
                if (std::isfinite(axis[i])) extent = std::max(extent, std::abs(axis[i]));
        // Wide cells are looked at alone more often, but must not hold much of the mesh.
        const double width =
            std::clamp(extent / std::sqrt(16.0 * count + 1), 2 * reach, 32 * reach);
        scale = 1 / std::max(width, 1e-14 * extent); // so that a cell's number fits a long
        while (mask < size_t(count)) mask = 2 * mask + 1;
        latest.resize(mask + 1, -1);
        previous.resize(count);
    }

    void add(int point)
    {
        previous[point] = std::exchange(latest[bucket(cell_of(point_at(t, point)))], point);
    }

    // Of those that were added. Some are farther away, and some come twice.
    template <class Function> void for_each_near(int point, Function visit) const
    {
        const Vec3 centre = point_at(t, point), margin(reach, reach, reach);
        if (!std::isfinite(centre[0] + centre[1] + centre[2])) return;
        const Cell low = cell_of(centre - margin), high = cell_of(centre + margin);
        for (long x = low[0]; x <= high[0]; x++)
            for (long y = low[1]; y <= high[1]; y++)
                for (long z = low[2]; z <= high[2]; z++)
                    for (int i = latest[bucket({x, y, z})]; i >= 0; i = previous[i]) visit(i);
    }

private:
    using Cell = std::array<long, 3>;

    // Round numbers, of which meshes have many, lie inside the cells rather than between them.
    Cell cell_of(const Vec3 &point) const
    {
        Cell cell;
        for (int i = 0; i < 3; i++) {
            const double place = point[i] * scale + 0.4142;
            cell[i] = std::isfinite(place) ? long(std::floor(place)) : 0;
        }
        return cell;
    }
    size_t bucket(const Cell &cell) const
    {
        uint64_t hash = 0;
        for (long number : cell) {
            hash = (hash + number) * 0x9E3779B97F4A7C15u;
            hash ^= hash >> 32;
        }
        return hash & mask;
    }

    const TRIANG1D *t;
    double reach, scale;
    size_t mask = 1;
    std::vector<int> latest, previous; // a list for each bucket
};

template <class Mesh> void *identify_receiver()
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    Mesh *mesh = self;
    if (!is_readable(mesh) || !begin_change(mesh)) return self.done(nullptr);
    Box box;
    for (int point = 0; point < mesh->number_of_points; point++) box.add(point_at(mesh, point));
    const double tolerance = 1e-6 * box.reduction();
    PointGrid grid(points_of(mesh), tolerance);
    std::vector<int> stands_for(mesh->number_of_points), copies;
    copies.reserve(mesh->number_of_points);
    for (int point = 0; point < mesh->number_of_points; point++) {
        int first = point;
        grid.for_each_near(point, [&](int other) {
            const Vec3 way = point_at(mesh, other) - point_at(mesh, point);
            for (double part : way.v)
                if (!(std::abs(part) < tolerance)) return;
            first = std::min(first, other);
        });
        stands_for[point] = first;
        if (first == point)
            grid.add(point);
        else
            copies.push_back(point);
    }
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int &corner : mesh->vertex[e]) corner = stands_for[corner];
    Slots points(mesh->number_of_points);
    points.remove_all(copies, [](int) {});
    close_gaps(mesh, points);
    printf("\nidentify-pts: %zu points removed\n", copies.size());
    if (copies.empty()) return self.done();
    for (int &point : stands_for) point = points.slot_of(point);
    return self.done_if(send(mesh, "follow-numbers", stands_for.data(), int(stands_for.size())) &&
                        send(mesh, "follow-points"));
}

// Merges points of a solid and removes tetrahedra, until `finish` puts the arrays in order. Up to
// then both keep their first numbers.
class Collapse
{
public:
    explicit Collapse(TRIANG3D *mesh)
        : points(mesh->number_of_points), elements(mesh->number_of_elements), mesh(mesh),
          first_corner(points.count(), -1), next_corner(4L * elements.count())
    {
        for (int e = 0; e < elements.count(); e++)
            for (int k = 0; k < 4; k++) attach(4L * e + k, mesh->vertex[e][k]);
    }

    Slots points, elements;

    // Puts `kept` in the place of `dropped` in all tetrahedra. The function sees each before.
    template <class Function> void replace(int dropped, int kept, Function visit)
    {
        for (long corner = std::exchange(first_corner[dropped], -1); corner >= 0;) {
            const long following = next_corner[corner];
            if (elements.slot_of(corner / 4) >= 0) {
                visit(int(corner / 4), int(corner % 4));
                mesh->vertex[corner / 4][corner % 4] = kept;
                attach(corner, kept);
            }
            corner = following;
        }
    }

    // The tetrahedra beyond two faces of e become neighbours. Answers the first of them.
    Link bridge(int e, int face, int other_face)
    {
        if (!mesh->neighbour) return {};
        const Link a = across(mesh, e, face);
        mesh->neighbour[e][face] = -1;
        if (a.side >= 0) mesh->neighbour[a.element][a.side] = -1; // it may lie beyond both faces
        const Link b = across(mesh, e, other_face);
        if (a.side >= 0) mesh->neighbour[a.element][a.side] = b.element;
        if (b.side >= 0) mesh->neighbour[b.element][b.side] = a.element;
        return a.side >= 0 ? a : b;
    }

    void finish()
    {
        elements.rearrange(mesh->vertex);
        elements.rearrange(mesh->neighbour);
        mesh->number_of_elements = elements.count();
        for (int e = 0; mesh->neighbour && e < elements.count(); e++)
            for (int &f : mesh->neighbour[e]) {
                if (f >= 0) f = elements.slot_of(f);
                if (f == e) f = -1;
            }
        close_gaps(mesh, points);
    }

private:
    void attach(long corner, int point)
    {
        next_corner[corner] = std::exchange(first_corner[point], corner);
    }

    TRIANG3D *mesh;
    std::vector<long> first_corner, next_corner; // a list for each point, of 4 * element + corner
};

bool is_near(const TRIANG3D *mesh, int a, int b, double eps)
{
    const Vec3 way = point_at(mesh, a) - point_at(mesh, b);
    return dot(way, way) < eps * eps;
}

void merge_point(TRIANG3D *mesh, Collapse &collapse, int dropped, int kept)
{
    struct Flat {
        int element, face, other_face;
    };
    std::vector<Flat> flat;
    collapse.replace(dropped, kept, [&](int e, int k) {
        const int other = corner_with(mesh->vertex[e], kept);
        if (other >= 0 && (flat.empty() || flat.back().element != e)) flat.push_back({e, other, k});
    });
    std::vector<int> doomed;
    for (const Flat &each : flat) {
        collapse.bridge(each.element, each.face, each.other_face);
        doomed.push_back(each.element);
    }
    std::sort(doomed.begin(), doomed.end());
    doomed.erase(std::unique(doomed.begin(), doomed.end()), doomed.end());
    collapse.elements.remove_all(doomed, [](int) {});
}

void collect(TRIANG3D *mesh, double eps)
{
    PointGrid grid(points_of(mesh), eps);
    for (int point = 0; point < mesh->number_of_points; point++) grid.add(point);
    Collapse collapse(mesh);
    Slots &points = collapse.points;
    std::vector<int> near;
    for (int slot = 0; slot < points.count(); slot++) {
        const int kept = points.entry_in(slot);
        near.clear();
        grid.for_each_near(kept, [&](int other) {
            if (other != kept && points.slot_of(other) > slot && is_near(mesh, kept, other, eps))
                near.push_back(other);
        });
        std::sort(near.begin(), near.end());
        near.erase(std::unique(near.begin(), near.end()), near.end());
        points.remove_all(near, [&](int dropped) { merge_point(mesh, collapse, dropped, kept); });
    }
    collapse.finish();
}

// Always takes the first tetrahedron that has a short edge, and then those around that edge.
class EdgeCollapse
{
public:
    EdgeCollapse(TRIANG3D *mesh, double eps) : collapse(mesh), mesh(mesh), eps(eps)
    {
        for (int e = 0; e < mesh->number_of_elements; e++) suspect(e);
        while (!suspects.empty()) {
            const int slot = suspects.top();
            suspects.pop();
            if (slot >= collapse.elements.count()) continue;
            const int e = collapse.elements.entry_in(slot);
            if (const int *edge = short_edge(e)) remove_edge(e, edge);
        }
    }

    Collapse collapse;

private:
    // Two corners, and the two others.
    static constexpr int edges[6][4] = {{0, 1, 2, 3}, {0, 2, 3, 1}, {0, 3, 1, 2},
                                        {1, 2, 0, 3}, {1, 3, 0, 2}, {2, 3, 0, 1}};

    const int *short_edge(int e) const
    {
        for (const int *edge : edges)
            if (is_near(mesh, mesh->vertex[e][edge[0]], mesh->vertex[e][edge[1]], eps)) return edge;
        return nullptr;
    }
    void suspect(int e)
    {
        if (collapse.elements.slot_of(e) >= 0 && short_edge(e))
            suspects.push(collapse.elements.slot_of(e));
    }

    void remove_edge(int e, const int *edge)
    {
        int kept = mesh->vertex[e][edge[0]], dropped = mesh->vertex[e][edge[1]];
        if (collapse.points.slot_of(dropped) < collapse.points.slot_of(kept))
            std::swap(kept, dropped);
        std::vector<int> moved;
        if (kept != dropped) {
            collapse.replace(dropped, kept, [&](int element, int) { moved.push_back(element); });
            collapse.points.remove(dropped);
        }
        for (int back = edge[3]; edge;) {
            collapse.bridge(e, edge[0], edge[1]);
            const Link ahead = collapse.bridge(e, edge[2] + edge[3] - back, back);
            const int last = collapse.elements.entry_in(collapse.elements.count() - 1);
            collapse.elements.remove(e);
            suspect(last);
            e = ahead.element, back = ahead.side;
            edge =
                back >= 0 && collapse.elements.slot_of(e) >= 0 ? lost_edge(e, kept, back) : nullptr;
        }
        for (int element : moved) suspect(element);
    }

    // The edge of that face which has the point at both ends.
    const int *lost_edge(int e, int point, int face) const
    {
        for (const int *edge : edges)
            if (mesh->vertex[e][edge[0]] == point && mesh->vertex[e][edge[1]] == point &&
                (edge[2] == face || edge[3] == face))
                return edge;
        return nullptr;
    }

    TRIANG3D *mesh;
    double eps;
    std::priority_queue<int, std::vector<int>, std::greater<>> suspects; // their slots
};

} // namespace

void zl::triang::collapse_short_edges(TRIANG3D *mesh, double eps, int *element_map, int *point_map)
{
    EdgeCollapse edges(mesh, eps);
    edges.collapse.elements.rearrange(element_map);
    edges.collapse.points.rearrange(point_map);
    edges.collapse.finish();
}

/// Makes one point of those that differ by less than 1e-6 in every coordinate, or by that part of a
/// mesh smaller than 1, and prints how many went. The neighbours stay as they are:
/// "make-neighbour-send" finds the new ones.
extern "C" void *triang2d_identify_pts_send()
{
    return identify_receiver<TRIANG2D>();
}
ZL_METHOD(Triang2d, "identify-pts-send", triang2d_identify_pts_send, changes);

/// Makes one point of those that differ by less than 1e-6 in every coordinate, or by that part of a
/// mesh smaller than 1, and prints how many went. The neighbours stay as they are:
/// "identify-nbs-send" finds the new ones.
extern "C" void *triang3d_identify_pts_send()
{
    return identify_receiver<TRIANG3D>();
}
ZL_METHOD(Triang3d, "identify-pts-send", triang3d_identify_pts_send, changes);

/// Makes one point of those that are nearer to each other than `eps`. Tetrahedra that lose an edge
/// are removed, and those on their two sides become neighbours.
extern "C" void *triang3d_collect(double eps)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("cant manage classes");
    TRIANG3D *mesh = self;
    if (!(mesh->neighbour ? is_manifold(mesh) : is_readable(mesh)) || !begin_change(mesh))
        return self.done(nullptr);
    if (eps * eps > 0) collect(mesh, std::abs(eps));
    return self.done();
}
ZL_METHOD(Triang3d, "collect", triang3d_collect, changes);
