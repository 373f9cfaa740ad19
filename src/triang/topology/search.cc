// Which element of a mesh contains a point: a walk from element to element towards it, and a scan
// of them all when that fails. Triangles count in the plane of x and y.
#include "triang/topology/search.hh"

#include <cstdio>

#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// An element is flat when its volume is lost in rounding, whatever the unit of length is.
constexpr double flat = 1e-14;

// Searches are too frequent for a check of the whole mesh.
template <class Mesh> bool has_sound_element(const Mesh *mesh, int e)
{
    for (int point : mesh->vertex[e])
        if (unsigned(point) >= unsigned(mesh->number_of_points)) return false;
    return true;
}

template <class Mesh> void print_corners(const Mesh *mesh, int e)
{
    printf(" Referenzabbildung nicht invertierbar \n");
    for (int k = 0; k < corner_count<Mesh> && has_sound_element(mesh, e); k++)
        printf(" %lf %lf %d\n", mesh->x[mesh->vertex[e][k]], mesh->y[mesh->vertex[e][k]], k);
}

} // namespace

bool zl::triang::barycentric(const TRIANG2D *mesh, int e, const double *point, double *c)
{
    if (!has_sound_element(mesh, e)) return false;
    const double *x = mesh->x, *y = mesh->y;
    const auto [p0, p1, p2] = mesh->vertex[e];
    const double ax = x[p0] - x[p2], ay = y[p0] - y[p2], bx = x[p1] - x[p2], by = y[p1] - y[p2];
    const double determinant = ax * by - bx * ay;
    if (!(std::abs(determinant) > flat * (std::abs(ax * by) + std::abs(bx * ay)))) return false;
    const double px = point[0] - x[p2], py = point[1] - y[p2];
    c[0] = (px * by - bx * py) / determinant;
    c[1] = (ax * py - px * ay) / determinant;
    c[2] = 1 - c[0] - c[1];
    return true;
}

bool zl::triang::barycentric(const TRIANG3D *mesh, int e, const double *point, double *c)
{
    if (!has_sound_element(mesh, e)) return false;
    const int *vertex = mesh->vertex[e];
    const Vec3 origin = point_at(mesh, vertex[3]), p = point - origin;
    const Vec3 u = point_at(mesh, vertex[0]) - origin, v = point_at(mesh, vertex[1]) - origin,
               w = point_at(mesh, vertex[2]) - origin;
    const Vec3 vw = cross(v, w);
    const double determinant = dot(u, vw);
    if (!(determinant * determinant > flat * flat * dot(u, u) * dot(vw, vw))) return false;
    c[0] = dot(p, vw) / determinant;
    c[1] = dot(p, cross(w, u)) / determinant;
    c[2] = dot(p, cross(u, v)) / determinant;
    c[3] = 1 - c[0] - c[1] - c[2];
    return true;
}

void zl::triang::print_flat(const TRIANG2D *mesh, int e)
{
    print_corners(mesh, e);
}

void zl::triang::print_flat(const TRIANG3D *mesh, int e)
{
    print_corners(mesh, e);
}

namespace
{

// Rounding may put a point on a side outside both of its elements: then a near miss counts.
template <class Mesh> int scan(const Mesh *mesh, const double *point, double *c)
{
    constexpr int corners = corner_count<Mesh>;
    int near_miss = -1;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        if (!barycentric(mesh, e, point, c)) {
            if (corners == 3) printf("search_global: ERROR\n");
            continue;
        }
        auto is_within = [=](double margin) {
            return std::all_of(c, c + corners, [=](double weight) { return weight >= -margin; });
        };
        if (!is_within(1e-12)) continue;
        if (is_within(0)) return e;
        if (near_miss < 0) near_miss = e;
    }
    if (near_miss >= 0) barycentric(mesh, near_miss, point, c);
    return near_miss;
}

// The side by which the way from the element's centre to the point leaves it, or -1. Coordinates
// that are barely negative are given to the largest.
template <int corners> int exit_side(double *c)
{
    const int largest = std::max_element(c, c + corners) - c;
    int side = -1;
    for (int k = 0; k < corners; k++) {
        if (c[k] >= 0) continue;
        if (c[k] > -1e-5) {
            c[largest] += c[k];
            c[k] = 0;
        } else if (side < 0 || c[k] < c[side]) {
            side = k;
        }
    }
    return side;
}

// -1 when the walk leaves the mesh, meets a flat element, or goes round in a circle.
template <class Mesh> int walk(const Mesh *mesh, int e, const double *point, double *c)
{
    const int count = mesh->number_of_elements;
    for (int steps = 0; e >= 0 && e < count && steps < count; steps++) {
        if (!barycentric(mesh, e, point, c)) {
            if constexpr (corner_count<Mesh> == 3) print_flat(mesh, e);
            break;
        }
        if (std::isnan(c[corner_count<Mesh> - 1])) break;
        const int side = exit_side<corner_count<Mesh>>(c);
        if (side < 0) return e;
        e = mesh->neighbour ? mesh->neighbour[e][side] : -1;
    }
    return -1;
}

template <class Mesh> void *search_receiver(const double *point, double *coords, int *element)
{
    Self<Mesh> self(on_instance);
    if (!self) return self.fail("search: can't handle instance\n");
    Mesh *mesh = self;
    if (!point || !coords || !element) return self.fail("search: missing argument");
    const int start = *element;
    *element = -1;
    if (!has_coordinates(mesh)) return self.done(nullptr);
    if (mesh->vertex) *element = walk(mesh, start, point, coords);
    if (mesh->vertex && *element < 0) *element = scan(mesh, point, coords);
    if (*element >= 0) return self.done();
    if constexpr (corner_count<Mesh> == 3)
        printf(" Fehler in search2d_global: Punkt nicht gefunden %lf %lf\n", point[0], point[1]);
    else
        printf(" Fehler in search3d_global: Punkt nicht gefunden x %lf y %lf z %lf\n", point[0],
               point[1], point[2]);
    return self.done();
}

} // namespace

int zl::triang::scan_for_point(const TRIANG3D *mesh, const double *point, double *coords)
{
    return scan(mesh, point, coords);
}

/// Sets `*element` to the triangle that contains the point (x, y), or to -1, and `coords` to the
/// three barycentric coordinates there. The search begins at `*element`: it is quick when that lies
/// near, and looks at all triangles when it is negative.
extern "C" void *triang2d_search(const double *point, double *coords, int *element)
{
    return search_receiver<TRIANG2D>(point, coords, element);
}
ZL_METHOD(Triang2d, "search", triang2d_search, METHOD_UPDATES);

/// Sets `*element` to the tetrahedron that contains the point, or to -1, and `coords` to the four
/// barycentric coordinates there. The search begins at `*element`, unless that is negative.
extern "C" void *triang3d_search(const double *point, double *coords, int *element)
{
    return search_receiver<TRIANG3D>(point, coords, element);
}
ZL_METHOD(Triang3d, "search", triang3d_search, METHOD_UPDATES);
