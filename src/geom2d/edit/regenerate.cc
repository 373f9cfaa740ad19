// Removing needles and slivers from a triangulation by contracting their shortest edges.
#include <climits>
#include <numbers>
#include <utility>

#include "devices/common/device_state.hh"
#include "geom2d/core/upkeep.hh"
#include "kernel/objects/exported.hh"
#include "math/linear/diameter.hh"
#include "zolpa/geom2d/editing.h"
#include "zolpa/triang/triang_queries.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

bool is_editable(TRIANG2D *mesh)
{
    return mesh && is_linked(mesh) && begin_change(mesh);
}

// Takes triangles out of a mesh, and closes the gaps. That costs no more than the triangles around
// it, whatever the size of the mesh.
class Surgery
{
public:
    explicit Surgery(TRIANG2D *mesh) : mesh(mesh), triangles_at(mesh->number_of_points)
    {
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int point : mesh->vertex[e]) triangles_at[point].push_back(e);
    }

    // The last triangle takes its place.
    void drop_triangle(int e)
    {
        rename_in_neighbours(e, -1);
        for (int point : mesh->vertex[e]) std::erase(triangles_at[point], e);
        const int last = --mesh->number_of_elements;
        if (e == last) return;
        rename_in_neighbours(last, e);
        for (int point : mesh->vertex[last]) std::ranges::replace(triangles_at[point], last, e);
        std::copy_n(mesh->vertex[last], 3, mesh->vertex[e]);
        std::ranges::replace_copy(mesh->neighbour[last], mesh->neighbour[e], last, e);
        if (const GEOM2D *geom = as_geom2d(mesh); geom && geom->color_patch)
            Vec3(geom->color_patch[last]).copy_to(geom->color_patch[e]);
        touch(e);
    }

    // Side k of e shrinks to its end `kept`.
    void contract(int e, int k, int kept)
    {
        const int gone = mesh->vertex[e][next(k)] + mesh->vertex[e][previous(k)] - kept;
        const Link other = across(mesh, e, k);
        bridge(e, k);
        if (other.side >= 0) bridge(other.element, other.side);
        drop_pair(e, other.side >= 0 ? other.element : -1);
        for (int each : std::exchange(triangles_at[gone], {})) {
            std::ranges::replace(mesh->vertex[each], gone, kept);
            triangles_at[kept].push_back(each);
            touch(each);
        }
        if (GEOM2D *geom = as_geom2d(mesh)) reroute(geom, gone, kept);
        remove_caps();
    }

    // Only a triangle that was touched can have become one, and each removal touches others.
    int remove_caps()
    {
        int caps = 0;
        while (!touched.empty()) {
            const int e = touched.back();
            touched.pop_back();
            if (e >= mesh->number_of_elements) continue;
            if (corner_with(mesh->neighbour[e], e) >= 0) {
                remove_own_neighbour(e);
            } else if (const int k = open_side_of_cap(e); k >= 0) {
                remove_cap(e, k);
                caps++;
            }
        }
        return caps;
    }

    void touch(int e)
    {
        touched.push_back(e);
        first_changed = std::min(first_changed, e);
    }
    // The first triangle that has changed since the last question.
    int take_first_changed() { return std::exchange(first_changed, INT_MAX); }

private:
    void rename_in_neighbours(int e, int name)
    {
        for (int other : mesh->neighbour[e]) {
            if (other < 0 || other == e) continue;
            std::ranges::replace(mesh->neighbour[other], e, name);
            touch(other);
        }
    }

    // `other` may be a boundary code.
    void drop_pair(int e, int other)
    {
        drop_triangle(std::max(e, other));
        if (other >= 0 && other != e) drop_triangle(std::min(e, other));
    }

    void glue(Link a, Link b)
    {
        if (a.side >= 0) mesh->neighbour[a.element][a.side] = b.element;
        if (b.side >= 0) mesh->neighbour[b.element][b.side] = a.element;
        for (const Link &each : {a, b})
            if (each.side >= 0) touch(each.element);
    }

    // Side k has no length: those across the other two sides become neighbours.
    void bridge(int e, int k)
    {
        auto outside = [&](int side) {
            return mesh->neighbour[e][side] == e ? Link() : across(mesh, e, side);
        };
        glue(outside(next(k)), outside(previous(k)));
    }

    // The side at which a triangle does not touch the one that it is folded onto, or -1.
    int open_side_of_cap(int e) const
    {
        const int *around = mesh->neighbour[e];
        for (int k : {1, 0, 2})
            if (around[next(k)] >= 0 && around[next(k)] == around[previous(k)]) return k;
        return -1;
    }

    void remove_cap(int e, int k)
    {
        const int other = mesh->neighbour[e][next(k)];
        const int *around = mesh->neighbour[other];
        const int open =
            int(std::find_if(around, around + 3, [=](int f) { return f != e; }) - around);
        if (open < 3 && mesh->neighbour[e][k] != other)
            glue(across(mesh, e, k), across(mesh, other, open));
        drop_pair(e, other);
    }

    void remove_own_neighbour(int e)
    {
        const int *around = mesh->neighbour[e];
        const int own = int(std::count(around, around + 3, e));
        Link other;
        if (own == 1) bridge(e, corner_with(mesh->neighbour[e], e));
        for (int k = 0; k < 3 && own == 2; k++)
            if (around[k] != e) other = across(mesh, e, k);
        if (other.side >= 0) bridge(other.element, other.side);
        drop_pair(e, other.side >= 0 ? other.element : -1);
    }

    TRIANG2D *const mesh;
    std::vector<std::vector<int>> triangles_at; // each point
    std::vector<int> touched;
    int first_changed = INT_MAX;
};

class Regeneration
{
public:
    explicit Regeneration(TRIANG2D *mesh) : mesh(mesh), surgery(mesh), rank(mesh->number_of_points)
    {
        std::vector<Vec3> points;
        for (int i = 0; i < mesh->number_of_points; i++) points.push_back(point_at(mesh, i));
        shortest = 0.0005 * diameter_of(std::move(points), 0.01);

        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < 3; k++)
                if (mesh->neighbour[e][k] < 0)
                    rank[mesh->vertex[e][next(k)]] = rank[mesh->vertex[e][previous(k)]] = 1;
        if (const GEOM2D *geom = as_geom2d(mesh))
            for (const BND_CURVE *curve : active_curves_of(geom))
                if (curve->number_of_points && lies_on(curve, mesh))
                    rank[curve->vertex[0]] = rank[curve->vertex[curve->number_of_points - 1]] = 2;
    }

    // These two answer how many triangles have gone.
    int delete_small_edges()
    {
        const int before = mesh->number_of_elements;
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < 3; k++)
                if (g_triang2d_get_edge_length(mesh, e, k) < shortest) {
                    surgery.take_first_changed();
                    contract_side(e, k);
                    e = std::min(e, surgery.take_first_changed()) - 1; // all before it are longer
                    break;
                }
        return before - mesh->number_of_elements;
    }

    int delete_small_angles()
    {
        constexpr double one_degree = std::numbers::pi / 180;
        const int before = mesh->number_of_elements;
        for (int e = 0; e < mesh->number_of_elements; e++) {
            double angles[3];
            for (int k = 0; k < 3; k++) angles[k] = angle_at(e, k);
            const double *least = std::ranges::min_element(angles);
            if (*least < one_degree) contract_side(e--, int(least - angles));
        }
        return before - mesh->number_of_elements;
    }

private:
    // A corner next to an edge without length has no angle: the one opposite that edge is 0.
    double angle_at(int e, int k) const
    {
        const Vec3 corner = point_at(mesh, mesh->vertex[e][k]);
        const Vec3 u = point_at(mesh, mesh->vertex[e][next(k)]) - corner;
        const Vec3 v = point_at(mesh, mesh->vertex[e][previous(k)]) - corner;
        if (u == Vec3() || v == Vec3()) return std::numbers::pi;
        return std::atan2(length(cross(u, v)), dot(u, v));
    }

    // The boundary is not pulled into the surface, nor a corner along the boundary.
    void contract_side(int e, int k)
    {
        const int a = mesh->vertex[e][next(k)], b = mesh->vertex[e][previous(k)];
        surgery.contract(e, k, rank[b] > rank[a] ? b : a);
    }

    TRIANG2D *mesh;
    Surgery surgery;
    double shortest;
    std::vector<char> rank; // of each point: 0 inside, 1 on the boundary, 2 at a corner
};

} // namespace

int g_triang2d_delete_edge(TRIANG2D *mesh, int a, int b, int c, int triangle, int pos_a, int pos_b,
                           int pos_c)
try {
    if (!is_editable(mesh) || triangle >= mesh->number_of_elements) return 0;
    const bool looks_up = triangle < 0 || std::min({pos_a, pos_b, pos_c}) < 0;
    if (looks_up && (a == b || a == c || b == c)) {
        printf("g_triang2d_delete_edge: two vertices are equal and no\n"
               "     local index specified, return\n");
        return 0;
    }
    for (int e = 0; triangle < 0 && e < mesh->number_of_elements; e++)
        if (corner_with(mesh->vertex[e], a) >= 0 && corner_with(mesh->vertex[e], b) >= 0)
            triangle = e;
    if (triangle < 0) return 0;
    const auto &corners = mesh->vertex[triangle];
    if (looks_up) pos_a = corner_with(corners, a), pos_b = corner_with(corners, b);
    if (unsigned(pos_a) > 2 || unsigned(pos_b) > 2 || pos_a == pos_b || corners[pos_a] != a ||
        corners[pos_b] != b)
        return 0;
    Surgery(mesh).contract(triangle, 3 - pos_a - pos_b, a);
    send(mesh, "follow-elements");
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_triang2d_delete_triangle(TRIANG2D *mesh, int triangle)
try {
    if (!is_editable(mesh) || triangle < 0 || triangle >= mesh->number_of_elements) return 0;
    Surgery(mesh).drop_triangle(triangle);
    send(mesh, "follow-elements");
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_triangle_del_cap(TRIANG2D *mesh, int, int)
try {
    if (!is_editable(mesh)) return 0;
    const int before = mesh->number_of_elements;
    Surgery surgery(mesh);
    for (int e = before; e--;) surgery.touch(e);
    const int caps = surgery.remove_caps();
    if (mesh->number_of_elements < before) send(mesh, "follow-elements");
    return caps;
} catch (...) {
    return without_memory(__func__);
}

static bool have_edge(const std::vector<BND_CURVE *> &curves, int a, int b)
{
    for (const BND_CURVE *curve : curves) {
        const int n = curve->vertex ? curve->number_of_points : 0;
        for (int j = 0; j < n; j++)
            if (std::minmax(curve->vertex[j], curve->vertex[(j + 1) % n]) == std::minmax(a, b))
                return true;
    }
    return false;
}

int g_geom2d_find_bnd_edge(const GEOM2D *geom, int a, int b)
try {
    return have_edge(curves_of(geom), a, b);
} catch (...) {
    return without_memory(__func__);
}

int g_triang2d_check_degeneracy(TRIANG2D *mesh, int mode)
try {
    if (!mesh || !is_linked(mesh)) return 1;
    const GEOM2D *geom = as_geom2d(mesh);
    const bool has_curves = geom && curve_count(geom);
    std::vector<BND_CURVE *> curves;
    if (has_curves) curves = curves_of(geom);
    int defects = 0;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const int *corner = mesh->vertex[e], other = mesh->neighbour[e][k];
            defects += other == e;
            defects += mode != 2 && other >= 0 && other == mesh->neighbour[e][next(k)];
            defects +=
                other < 0 && has_curves && !have_edge(curves, corner[next(k)], corner[previous(k)]);
        }
    return defects;
} catch (...) {
    without_memory(__func__);
    return 1; // it is not known to be sound
}

void g_triang2d_draw_triangle(const TRIANG2D *mesh, int triangle, const VEC3 color,
                              GRAPHICDEVICE *dev)
{
    if (!mesh || !dev || triangle < 0 || triangle >= mesh->number_of_elements) return;
    auto outline = [&] {
        dev->move(point_at(mesh, mesh->vertex[triangle][0]));
        for (int k : {1, 2, 0}) dev->draw(point_at(mesh, mesh->vertex[triangle][k]));
    };
    set(dev, G_LINE_COLOR, Vec3(color));
    outline();
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    outline();
    set(dev, G_LINE_COLOR, Vec3(1, 1, 1));
}

/// Contracts all edges shorter than 0.0005 of the diameter, and those opposite an angle below one
/// degree, until there are none. Their points stay in the arrays. Returns the receiver, or NULL
/// with everything as it was when no triangle would be left.
extern "C" void *triang2d_regenerate_send()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    TRIANG2D *before = is_editable(mesh) ? send(mesh, "hardcopy") : nullptr;
    if (!before) return self.done(nullptr);
    if (g_triang2d_check_degeneracy(mesh, 1))
        error("triang2d_regenerate_send: degenerate triangulation, be careful");
    const int &count = mesh->number_of_elements;
    printf("regenerate: noe = %d\n", count);
    Regeneration regeneration(mesh);
    for (int at_edges = 1, at_angles = 1; at_edges || at_angles;) {
        at_edges = regeneration.delete_small_edges();
        printf("delete_small_edges: noe = %d, deleted triangles = %d\n", count, at_edges);
        at_angles = regeneration.delete_small_angles();
        printf("delete_small_angles: noe = %d, deleted triangles = %d\n\n", count, at_angles);
    }
    const bool collapsed = !count && before->number_of_elements;
    if (collapsed) send(before, "softcopy", mesh);
    if (count < before->number_of_elements) send(mesh, "follow-elements");
    send(before, "delete");
    if (collapsed) return self.fail("triang2d_regenerate_send: no triangle would be left");
    printf("triang2d_regenerate_send: triangulation is %s on exit\n",
           g_triang2d_check_degeneracy(mesh, 1) ? "singular" : "regular");
    return self.done();
}
ZL_METHOD(Triang2d, "regenerate-send", triang2d_regenerate_send, changes);
