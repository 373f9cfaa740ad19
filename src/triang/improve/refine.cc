// Finer polygons and triangulations, without a criterion: everywhere, or where the user points.
#include <array>
#include <climits>
#include <cstdio>
#include <set>
#include <utility>

#include "projects/project.hh"
#include "triang/picking/pick_loop.hh"
#include "triang/storage/point_data.hh"
#include "triang/topology/links.hh"
#include "zolpa/triang/algorithms.h"
#include "zolpa/triang/markers.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// The mesh must have the room.
int add_mean(TRIANG2D *mesh, const PointData &data, std::initializer_list<int> points)
{
    for (double *axis : {mesh->x, mesh->y, mesh->z}) {
        if (!axis) continue;
        double sum = 0;
        for (int point : points) sum += axis[point];
        axis[mesh->number_of_points] = sum / points.size();
    }
    data.mix(mesh->number_of_points, points);
    return mesh->number_of_points++;
}

// Of `count` triangles, number e becomes the one in the middle, and (d + 1) * count + e the one at
// its corner d, which is corner 0 there.
class Quartering
{
public:
    explicit Quartering(TRIANG2D *mesh)
        : mesh(mesh), data(mesh), count(mesh->number_of_elements), sides(count)
    {
        for (int e = 0; e < count; e++)
            for (int k = 0; k < 3; k++) {
                Link &link = sides[e][k] = across(mesh, e, k);
                if (link.element >= 0 && !is_same_edge(e, k, link)) link = {}; // a crease
                edges += link.element < e;
            }
    }

    long edges = 0;

    // The mesh must have the room.
    void run()
    {
        splits.reserve(edges);
        for (int e = 0; e < count; e++) split(e);
        for (int e = 0; e < count; e++)
            for (int d = 0; d < 3; d++) link_corner(e, d);
        mesh->number_of_elements = 4 * count;
        send(mesh, "follow-splits", splits.data(), int(splits.size()));
        for (int e = 0; e < count; e++)
            for (int d = 0; d < 3; d++) send(mesh, "follow-element", e, at_corner(e, d));
    }

private:
    int at_corner(int e, int d) const { return (d + 1) * count + e; }

    bool is_same_edge(int e, int k, Link link) const
    {
        return share_points(mesh, e, k, link.element, link.side) &&
               !repeats_a_point(mesh->vertex[e]) && !repeats_a_point(mesh->vertex[link.element]);
    }

    void split(int e)
    {
        INT3 &vertex = mesh->vertex[e];
        INT3 middle;
        for (int k = 0; k < 3; k++) {
            const Link link = sides[e][k];
            const int a = vertex[next(k)], b = vertex[previous(k)];
            const bool is_split = link.element >= 0 && link.element < e;
            middle[k] =
                is_split ? mesh->vertex[link.element][link.side] : add_mean(mesh, data, {a, b});
            if (!is_split) splits.push_back({a, b, middle[k]});
        }
        for (int d = 0; d < 3; d++) {
            const INT3 corner = {vertex[d], middle[previous(d)], middle[next(d)]};
            std::copy_n(corner, 3, mesh->vertex[at_corner(e, d)]);
        }
        std::copy_n(middle, 3, vertex);
    }

    void link_corner(int e, int d)
    {
        const int corner = at_corner(e, d), point = mesh->vertex[corner][0];
        auto beyond = [&](Link link) {
            if (link.element < 0) return link.element;
            const int first = at_corner(link.element, next(link.side));
            return mesh->vertex[first][0] == point ? first
                                                   : at_corner(link.element, previous(link.side));
        };
        mesh->neighbour[e][d] = corner;
        mesh->neighbour[corner][0] = e;
        mesh->neighbour[corner][1] = beyond(sides[e][next(d)]);
        mesh->neighbour[corner][2] = beyond(sides[e][previous(d)]);
    }

    TRIANG2D *mesh;
    const PointData data;
    const int count;
    std::vector<std::array<Link, 3>> sides; // of the old triangles
    std::vector<std::array<int, 3>> splits;
};

bool has_room_for_split(TRIANG2D *mesh)
{
    while (mesh->number_of_elements + 2 >= mesh->max_number_of_elements)
        if (!get_element_memory(mesh)) return false;
    return mesh->number_of_points + 1 < mesh->max_number_of_points || get_point_memory(mesh);
}

void split_at_centre(TRIANG2D *mesh, int e)
{
    const auto [p0, p1, p2] = mesh->vertex[e];
    const Link sides[] = {across(mesh, e, 0), across(mesh, e, 1), across(mesh, e, 2)};
    const int centre = add_mean(mesh, PointData(mesh), {p0, p1, p2});
    const int second = mesh->number_of_elements++, third = mesh->number_of_elements++;
    put_triangle(mesh, e, {{p0, p1, centre}, {{second}, {third}, sides[2]}});
    put_triangle(mesh, second, {{p1, p2, centre}, {{third}, {e}, sides[0]}});
    put_triangle(mesh, third, {{p2, p0, centre}, {{e}, {second}, sides[1]}});
    for (int part : {second, third}) send(mesh, "follow-element", e, part);
}

int enlarge(TRIANG2D *mesh, long points, long elements, const char *what)
{
    if (points > INT_MAX || elements > INT_MAX || !own_arrays(mesh) ||
        !make_room(mesh, points, elements))
        return 0;
    printf("add : new %s memory allocated\n", what);
    return 1;
}

} // namespace

int get_point_memory(TRIANG2D *mesh)
{
    return enlarge(mesh, 2L * std::max(mesh->max_number_of_points, 1), mesh->max_number_of_elements,
                   "point");
}

int get_element_memory(TRIANG2D *mesh)
{
    return enlarge(mesh, mesh->max_number_of_points, 2L * std::max(mesh->max_number_of_elements, 1),
                   "element");
}

/// Splits every triangle into four at the middles of its sides. Old points keep their numbers, and
/// the boundary its codes. Returns the receiver, or NULL when the neighbours are not correct.
extern "C" void *triang2d_refine4_send()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    if (!is_manifold(mesh) || !begin_change(mesh)) return self.done(nullptr);
    Quartering quartering(mesh);
    const long points = mesh->number_of_points + quartering.edges;
    const long elements = 4L * mesh->number_of_elements;
    if (points > INT_MAX || elements > INT_MAX) return self.fail("refine4 : too many triangles");
    if (!make_room(mesh, points, elements)) return self.done(nullptr);
    quartering.run();
    return self.done(send(mesh, "follow-elements"));
}
ZL_METHOD(Triang2d, "refine4-send", triang2d_refine4_send, changes);

/// Halves every segment. Returns the receiver, or NULL when there is none.
extern "C" void *triang1d_refine_global_send()
{
    ZL_RECEIVER(TRIANG1D);
    if (!self->x || !self->y) return self.fail("triang1d-refine-global : need x and y\n");
    const int last = self->number_of_points - 1;
    if (last < 1 || last >= INT_MAX / 2) return self.done(nullptr);
    send(self, "list-alloc", 2 * last + 1);
    if (self->max_number_of_points < 2 * last + 1) return self.done(nullptr);
    for (double *axis : {self->x, self->y, self->z})
        for (int i = last; axis && i > 0; i--) {
            axis[2 * i] = axis[i];
            axis[2 * i - 1] = (axis[i - 1] + axis[i]) / 2;
        }
    const PointData data(static_cast<TRIANG1D *>(self));
    for (int i = last; i > 0; i--) {
        data.move(i, 2 * i);
        data.mix(2 * i - 1, {i - 1, i});
    }
    self->number_of_points = 2 * last + 1;
    return self.done();
}
ZL_METHOD(Triang1d, "refine-global-send", triang1d_refine_global_send, changes);

/// The left mouse button marks triangles, the middle one splits each of them into three at its
/// centre, and the right one ends.
extern "C" void *triang2d_refine_center_triangle()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("refine-center-disp : can't manage classes");
    TRIANG2D *mesh = self;
    if (!is_manifold(mesh) || !begin_change(mesh)) return self.done(nullptr);
    std::set<int> marked;
    PickLoop picks(mesh, "left  : pick for refine", "middle: refine", "right : exit");
    while (picks.next()) {
        VEC3 coords;
        const int picked = picks.key == G_PICK_LEFT ? picks.picked_triangle(coords) : -1;
        if (picked >= 0) {
            if (!marked.erase(picked)) marked.insert(picked);
        } else if (picks.key == G_PICK_MIDDLE && !marked.empty()) {
            for (int e : std::exchange(marked, {})) {
                if (!has_room_for_split(mesh))
                    return self.fail("refine-center : can't allocate memory");
                split_at_centre(mesh, e);
            }
            send(mesh, "follow-elements");
        } else {
            continue;
        }
        picks.redraw([&] {
            for (int e : marked) g_mark_triangle(mesh, e, Vec3(1, 0.2, 0.2));
        });
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "refine-center-triangle", triang2d_refine_center_triangle,
                  changes);
