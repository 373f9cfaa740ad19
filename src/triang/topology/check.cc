// The check of a mesh, in seven phases that each rely on those before. It tells the user what it
// finds, and changes nothing.
#include <climits>
#include <cmath>
#include <cstdio>
#include <numeric>
#include <utility>

#include "kernel/system/text.hh"
#include "math/linear/box.hh"
#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

template <class Mesh> constexpr bool is_surface = corner_count<Mesh> == 3;

// How the last check ended: the first phase that was not asked for, or negative after a failure.
template <class Mesh> int check_parm = -1;

template <class Mesh>
bool report(const Mesh *, const std::string &text, int line = __builtin_LINE())
{
    return error(text.c_str(), {is_surface<Mesh> ? "check_tr2d" : "check_tr3d", line});
}

void print(const TRIANG2D *mesh, int e)
{
    tr2d_print(mesh, e);
}
void print(const TRIANG3D *mesh, int e)
{
    tr3d_print(mesh, e);
}

template <class Mesh>
bool report_element(const Mesh *mesh, const std::string &text, int e, int line = __builtin_LINE())
{
    report(mesh, text, line);
    print(mesh, e);
    return false;
}

template <class Mesh>
bool report_pair(const Mesh *mesh, const std::string &text, int e, const char *title, int f,
                 int line = __builtin_LINE())
{
    report_element(mesh, text, e, line);
    report_element(mesh, title, f, line);
    fflush(nullptr);
    return false;
}

// Calls the test for every side of every element. Answers whether they all passed.
template <class Mesh, class Test> bool all_sides(const Mesh *mesh, Test test)
{
    bool passed = true;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < corner_count<Mesh>; k++) passed &= test(e, k);
    return passed;
}

// ---- the record and its indices

template <class Mesh> const char *record_fault(const Mesh *mesh)
{
    constexpr bool surface = is_surface<Mesh>;
    if (!mesh->x || !mesh->y || (!surface && !mesh->z))
        return surface ? "check: Missing coordinate vector x or y"
                       : "check: Missing coodinate vector x,y or z";
    if (!mesh->vertex)
        return surface ? "check: Triangles without vertices ?"
                       : "check: Tetrahedra without vertices ?";
    if (mesh->number_of_elements < 0)
        return surface ? "check: No. of Triangles is < 0 !" : "check: No. of Tetraeders is < 0 !";
    if (mesh->max_number_of_elements < mesh->number_of_elements)
        return surface ? "check: max_number_of_elements less than number_of_triangles"
                       : "check: max_number_of_elements less than number_of_tetras";
    if (mesh->number_of_points < 0) return "check: Number_of_points < 0 !";
    if (mesh->max_number_of_points < mesh->number_of_points)
        return "check: Max number_of_points less than number_of_points !";
    return nullptr;
}

template <class Mesh> bool check_corners(const Mesh *mesh)
{
    const int points = mesh->number_of_points;
    if (is_surface<Mesh>) printf("\nCheck: Vertex-, Neighbourfield and Connectivity: ");
    std::vector<char> used(points);
    const bool passed = all_sides(mesh, [&](int e, int k) {
        const int point = mesh->vertex[e][k];
        if (point < 0 || point >= points)
            return report_element(mesh,
                                  format("Vertex index%s(%d) out of range [0-%d]\n",
                                         is_surface<Mesh> ? " " : "", point, points),
                                  e);
        used[point] = true;
        return true;
    });
    for (int i = 0; is_surface<Mesh> && i < points; i++)
        if (!used[i])
            printf("\nCheck-info: checked %d triangles, vertex %d not used!",
                   mesh->number_of_elements, i);
    return passed;
}

template <class Mesh> bool check_neighbours(const Mesh *mesh)
{
    if (!mesh->neighbour)
        return report(mesh, "check: No Neighbourhood relation, 'make-connectivity' first");
    const int count = mesh->number_of_elements;
    return all_sides(mesh, [=](int e, int k) {
        const int f = mesh->neighbour[e][k];
        if (f < count && f != INT_MIN) return true;
        return report_element(
            mesh, format("Neighbour index (%d) out of range (%d-%d)\n", f, INT_MIN, count), e);
    });
}

// Only warns.
template <class Mesh> bool check_symmetry(const Mesh *mesh)
{
    all_sides(mesh, [=](int e, int k) {
        const int f = mesh->neighbour[e][k];
        return f < 0 || corner_with(mesh->neighbour[f], e) >= 0 ||
               report_pair(mesh, format("No opposite vertex found on side %d", k), e,
                           "Neighbour is:", f);
    });
    if (is_surface<Mesh>) printf("ok.\n");
    return true;
}

// ---- counts

struct Counts {
    int sides = 0;
    int boundary_sides = 0, boundary_elements = 0, boundary_points = 0;

    template <class Mesh> explicit Counts(const Mesh *mesh)
    {
        std::vector<char> at_boundary(mesh->number_of_points);
        for (int e = 0; e < mesh->number_of_elements; e++) {
            const int before = boundary_sides;
            for (int k = 0; k < corner_count<Mesh>; k++) {
                sides += mesh->neighbour[e][k] < e;
                if (mesh->neighbour[e][k] >= 0) continue;
                boundary_sides++;
                for (int i = 0; i < corner_count<Mesh>; i++)
                    if (i != k) at_boundary[mesh->vertex[e][i]] = true;
            }
            boundary_elements += boundary_sides > before;
        }
        boundary_points = std::count(at_boundary.begin(), at_boundary.end(), true);
    }
};

// Of all tetrahedra, or of their faces at the boundary. They are sorted by their lower ends.
int count_edges(const TRIANG3D *mesh, bool at_boundary)
{
    auto for_each_edge = [=](auto visit) {
        constexpr int edges[6][4] = {{0, 1, 2, 3}, {0, 2, 1, 3}, {0, 3, 1, 2},
                                     {1, 2, 0, 3}, {1, 3, 0, 2}, {2, 3, 0, 1}}; // ends and faces
        for (int e = 0; e < mesh->number_of_elements; e++) {
            const int *vertex = mesh->vertex[e], *neighbour = mesh->neighbour[e];
            for (const auto &[a, b, face, other_face] : edges)
                if (vertex[a] != vertex[b] &&
                    (!at_boundary || neighbour[face] < 0 || neighbour[other_face] < 0))
                    visit(std::min(vertex[a], vertex[b]), std::max(vertex[a], vertex[b]));
        }
    };
    std::vector<size_t> first(mesh->number_of_points + 1L);
    for_each_edge([&](int lower, int) { first[lower]++; });
    std::partial_sum(first.begin(), first.end(), first.begin());
    std::vector<int> ends(first.back());
    for_each_edge([&](int lower, int higher) { ends[--first[lower]] = higher; });

    int count = 0;
    std::vector<int> reached_from(mesh->number_of_points, -1);
    for (int point = 0; point < mesh->number_of_points; point++)
        for (size_t i = first[point]; i < first[point + 1]; i++)
            count += std::exchange(reached_from[ends[i]], point) != point;
    return count;
}

bool print_counts(const TRIANG2D *mesh)
{
    const Counts n(mesh);
    const int triangles = mesh->number_of_elements, points = mesh->number_of_points;
    printf("\nCheck:              %6d Triangles, %6d Edges, %6d Points;    EPC=%d\n", triangles,
           n.sides, points, triangles - n.sides + points);
    printf("Check: At Boundary: %6d Triangles, %6d Edges, %6d Points;    EPC=%d\n",
           n.boundary_elements, n.boundary_sides, n.boundary_points,
           n.boundary_sides - n.boundary_points);
    return true;
}

bool print_counts(const TRIANG3D *mesh)
{
    const Counts n(mesh);
    const int tetrahedra = mesh->number_of_elements, points = mesh->number_of_points;
    const int edges = count_edges(mesh, false), boundary_edges = count_edges(mesh, true);
    printf("Check: %6d Tetras(max %6d), %6d Faces, %6d Edges, ", tetrahedra,
           mesh->max_number_of_elements, n.sides, edges);
    printf("%5d Points(%5d); EPC=%d\n", points, mesh->max_number_of_points,
           n.sides - tetrahedra - edges + points);
    printf("Check: At Boundary:      %6d Triangles, %6d Edges, %4d Points; EPC=%d\n",
           n.boundary_sides, boundary_edges, n.boundary_points,
           n.boundary_sides - boundary_edges + n.boundary_points);
    return true;
}

// ---- shapes

// The highest or lowest value so far, and where it was reached first.
struct Extreme {
    double value;
    int element = -1, edge = -1;

    void raise(const Extreme &other)
    {
        if (other.value > value) *this = other;
    }
    void lower(const Extreme &other)
    {
        if (other.value < value) *this = other;
    }
};

template <class Mesh> double squared_length(const Mesh *mesh, int e, int a, int b)
{
    const Vec3 edge = point_at(mesh, mesh->vertex[e][a]) - point_at(mesh, mesh->vertex[e][b]);
    return dot(edge, edge);
}

bool print_shapes(const TRIANG2D *mesh)
{
    Extreme longest = {0}, shortest = {1e38}, ratio = {0};
    for (int e = 0; e < mesh->number_of_elements; e++) {
        Extreme most = {0}, least = {1e38};
        for (int k = 2; k >= 0; k--) {
            const Extreme edge = {squared_length(mesh, e, next(k), previous(k)), e, k};
            most.raise(edge);
            least.lower(edge);
        }
        longest.raise(most);
        shortest.lower(least);
        ratio.raise({most.value / least.value, e});
    }
    printf("\nCheck: length of longest edge  = %g  (e.g. edge %d of element %d)",
           std::sqrt(longest.value), longest.edge, longest.element);
    printf("\nCheck: length of shortest edge = %g  (e.g. edge %d of element %d)",
           std::sqrt(shortest.value), shortest.edge, shortest.element);
    printf("\nCheck: Condition (longest vs. shortest edge of a triangle) = %g  (e.g. element %d)",
           std::sqrt(ratio.value), ratio.element);
    return true;
}

bool print_shapes(const TRIANG3D *mesh)
{
    Extreme ratio = {0};
    for (int e = 0; e < mesh->number_of_elements; e++) {
        double most = 0, least = 1e38;
        for (int a = 0; a < 3; a++)
            for (int b = a + 1; b < 4; b++) {
                const double square = squared_length(mesh, e, a, b);
                most = std::max(most, square);
                least = std::min(least, square);
            }
        ratio.raise({most / least});
    }
    printf("Check: Condition (longest vs. shortest edge of a tetrahedron): %9.3e\n",
           std::sqrt(ratio.value));
    return true;
}

// ---- folds: neighbours must lie on different sides of what they share

// `unit` is 1, or the size of a mesh smaller than that.
bool lies_apart(const TRIANG2D *mesh, double unit, int e, int k, Link link)
{
    const int own = mesh->vertex[e][k], opposite = mesh->vertex[link.element][link.side];
    const int from = mesh->vertex[e][next(k)], to = mesh->vertex[e][previous(k)];
    const Vec3 q = point_at(mesh, own), r = point_at(mesh, opposite);
    const Vec3 p1 = point_at(mesh, from), p2 = point_at(mesh, to);
    const Vec3 normal = mesh->z ? cross(q - p1, q - p2) : Vec3(0, 0, unit * unit);
    if (std::abs(dot(normal, r - p1)) > 1e-10 * std::pow(unit, 3)) return true; // not in one plane
    const Vec3 aside = cross(p2 - p1, normal);
    const double d1 = dot(aside, q - p1), d2 = dot(aside, r - p1);
    if (!(d1 * d2 > 1e-15 * std::pow(unit, 8))) return true;
    return report_pair(mesh,
                       format("\nTriangle %d and its neighbour %d are in the same plane, but ver-\n"
                              "tex %d and its opposite vertex %d (global numbers) have distance "
                              "%le\nand %le (unscaled) from the straight line (%d %d).\n(The signs "
                              "should be different, otherwise the triangles are in one another!)",
                              e, link.element, own, opposite, d1, d2, from, to),
                       e, "Neighbour:", link.element);
}

bool lies_apart(const TRIANG3D *mesh, double, int e, int k, Link link)
{
    const int *vertex = mesh->vertex[e];
    const int own = vertex[k], opposite = mesh->vertex[link.element][link.side];
    const int a = vertex[(k + 1) % 4], b = vertex[(k + 2) % 4], c = vertex[(k + 3) % 4];
    const Vec3 origin = point_at(mesh, a);
    const Vec3 normal = cross(point_at(mesh, b) - origin, point_at(mesh, c) - origin);
    const double d0 = dot(normal, origin), d1 = dot(normal, point_at(mesh, own)),
                 d2 = dot(normal, point_at(mesh, opposite));
    if (!((d2 - d0) * (d1 - d0) > 0)) return true;
    return report_pair(mesh,
                       format("\nVertex %d and it's opposite-vertex %d have distance %le and %le "
                              "from origin\ndistance from face %d %d %d is %le",
                              own, opposite, d1, d2, a, b, c, d0),
                       e, "Neighbour:", link.element);
}

template <class Mesh> bool check_folds(const Mesh *mesh)
{
    return all_sides(mesh, [=, unit = Box(mesh).reduction()](int e, int k) {
        const Link link = across(mesh, e, k);
        return link.side < 0 || lies_apart(mesh, unit, e, k, link);
    });
}

// ---- flat elements

bool check_volumes(const TRIANG2D *mesh)
{
    bool passed = true;
    const double nothing = 1e-10 * std::pow(Box(mesh).reduction(), 2);
    Extreme largest = {0}, smallest = {1e38};
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const double area = tr2d_volume(mesh, e);
        if (!(area >= nothing))
            passed = report_element(
                mesh, format("Triangle No. %d not a straight line? Volume= %12.4e\n", e, area), e);
        largest.raise({area, e});
        smallest.lower({area, e});
    }
    printf("\nCheck: maximal volume = %g  (e.g. element %i)", largest.value, largest.element);
    printf("\nCheck: minimal volume = %g  (e.g. element %i)\n", smallest.value, smallest.element);
    return passed;
}

bool check_volumes(const TRIANG3D *mesh)
{
    bool passed = true;
    const double nothing = 1e-10 * std::pow(Box(mesh).reduction(), 3);
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const double volume = tr3d_volume(mesh, e);
        if (!(std::abs(volume) >= nothing))
            passed = report_element(
                mesh, format("Tetrahedron No. %d complanar? Volume= %12.4e\n", e, volume), e);
    }
    return passed;
}

// ---- the methods

template <class Mesh> int run_phases(const Mesh *mesh, int last)
{
    if (const char *fault = record_fault(mesh)) {
        report(mesh, fault);
        return -1;
    }
    bool (*const phases[])(const Mesh *) = {check_corners, check_neighbours, check_symmetry,
                                            print_counts,  print_shapes,     check_folds,
                                            check_volumes};
    int phase = 1;
    for (; phase <= std::min(last, 7); phase++)
        if (!phases[phase - 1](mesh)) return -1 - phase;
    return phase;
}

template <class Mesh> void *check_receiver(int last)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("check: can't manage classes");
    check_loan(self);
    check_parm<Mesh> = run_phases<Mesh>(self, last);
    return self.done_if(self->vertex);
}

template <class Mesh> void *judge_receiver(int last)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("check: can't manage classes");
    return self.done_if(send(self, "check-phase", last) && check_parm<Mesh> >= 0);
}

} // namespace

/// Runs the check up to the phase `last`, and prints what it finds. The phases are: 1 corners, 2
/// neighbours, 3 their symmetry, 4 counts and Euler characteristic, 5 lengths, 6 folds, 7 flat
/// elements.
extern "C" void *triang2d_check_phase(int last)
{
    return check_receiver<TRIANG2D>(last);
}
ZL_METHOD(Triang2d, "check-phase", triang2d_check_phase, METHOD_UPDATES);

/// Runs the check up to the phase `last`; the phases are those of `Triang2d`.
extern "C" void *triang3d_check_phase(int last)
{
    return check_receiver<TRIANG3D>(last);
}
ZL_METHOD(Triang3d, "check-phase", triang3d_check_phase, METHOD_UPDATES);

/// Runs the whole check. Returns the receiver when it passes, or NULL.
extern "C" void *triang2d_check_send()
{
    return judge_receiver<TRIANG2D>(7);
}
ZL_METHOD(Triang2d, "check-send", triang2d_check_send, METHOD_UPDATES);

/// Runs the check, without the search for flat tetrahedra. Returns the receiver when it passes, or
/// NULL.
extern "C" void *triang3d_check_send()
{
    return judge_receiver<TRIANG3D>(6);
}
ZL_METHOD(Triang3d, "check-send", triang3d_check_send, METHOD_UPDATES);
