// The parts of a discrete surface, for those who work on it: its boundary curves, its parameter
// lines and its arrays. Clients fill all of them, and files may be damaged, so that an algorithm
// begins with is_sound.
#pragma once

#include <algorithm>
#include <vector>

#include "triang/topology/links.hh"
#include "widgets/display_panel.hh"
#include "zolpa/geom2d/geom2d.h"

namespace zl::geom2d
{

inline TRIANG2D *mesh_of(GEOM2D *geom)
{
    return reinterpret_cast<TRIANG2D *>(geom);
}
inline const TRIANG2D *mesh_of(const GEOM2D *geom)
{
    return reinterpret_cast<const TRIANG2D *>(geom);
}

// NULL for any other triangulation.
inline GEOM2D *as_geom2d(void *mesh)
{
    return g_has_superclass(mesh, Geom2d) ? static_cast<GEOM2D *>(mesh) : nullptr;
}

using zl::put_point;

// ---- curves and lines

inline bool is_active(const BND_CURVE *curve)
{
    return curve && curve->flags & BND_ACTIVE;
}

inline int curve_count(const GEOM2D *geom)
{
    return geom->bnd_curve && geom->bnd_curve->entries ? geom->bnd_curve->number : 0;
}

// NULL when that entry of the list is no curve.
inline BND_CURVE *curve_at(const GEOM2D *geom, int index)
{
    INSTANCE *entry = geom->bnd_curve->entries[index];
    return g_has_superclass(entry, Bnd_Curve) ? reinterpret_cast<BND_CURVE *>(entry) : nullptr;
}

std::vector<BND_CURVE *> curves_of(const GEOM2D *geom);
std::vector<BND_CURVE *> active_curves_of(const GEOM2D *geom);

// The lines of a chain, which may be NULL, and of both families.
std::vector<CONS *> lines_of(const CHAIN *chain);
std::vector<CONS *> lines_of(const GEOM2D *geom);

// Sends "set-geom" with the surface to all its curves, and to all its lines.
void attach_curves(GEOM2D *geom);
void attach_lines(GEOM2D *geom);

// The body of "set-geom". The last to let go of a triangulation deletes it.
void set_geom(TRIANG2D *&place, TRIANG2D *mesh);

// The references to a surface of those of its curves and lines that nobody else holds.
std::vector<TRIANG2D **> own_references(const GEOM2D *geom);

// The body of "zero-refs" of curves and lines. A surface that was held through this one alone, as
// after reading a curve from a file, goes with the last reference from outside: then it answers
// true, and the part has ended, too.
template <class Part> bool end_with_surface(Part *part)
{
    GEOM2D *geom = as_geom2d(part->geom);
    if (part->refcount != 1 || !geom) return false;
    const auto holds = [part](const auto &parts) {
        return std::ranges::any_of(parts, [part](const void *each) { return each == part; });
    };
    if (!holds(curves_of(geom)) && !holds(lines_of(geom))) return false;
    if (geom->refcount != int(own_references(geom).size())) return false;
    part->refcount--;
    geom->refcount++;
    send(geom, "delete");
    return true;
}

// Whether a curve or a line runs through points that the triangulation has.
template <class Line> bool lies_on(const Line *line, const TRIANG2D *mesh)
{
    if (!mesh || (line->number_of_points > 0 && !(line->vertex && mesh->x && mesh->y)))
        return false;
    for (int i = 0; i < line->number_of_points; i++)
        if (line->vertex[i] < 0 || line->vertex[i] >= mesh->number_of_points) return false;
    return true;
}

// The same for its own triangulation, with a report.
template <class Line> bool has_sound_vertices(const Line *line, Place where = Place::here())
{
    return lies_on(line, line->geom) ||
           error("a curve refers to a point that does not exist", where);
}

// Whether the surface has three coordinates, and its triangles and active curves refer only to what
// exists. If not, it is reported.
bool is_sound(const GEOM2D *geom, Place where = Place::here());

// Before points move: they may be those of another surface.
inline bool own_points(GEOM2D *geom)
{
    return !triang::borrows_points(mesh_of(geom)) || triang::own_arrays(mesh_of(geom));
}

// ---- restrictions

// Replaces the restriction of a curve. `data` may be the old data.
bool set_restriction(BND_CURVE *curve, int kind, const double *data = nullptr, int size = 0);

// Whether the curve has a restriction of this kind, with the data that belong to it.
bool is_restricted_to(const BND_CURVE *curve, int kind);

// Whether the points of a curve, as it knows them, lie on its restriction.
bool keeps_restriction(const BND_CURVE *curve);

// A restriction that no longer holds would pull the boundary out of shape with the next refinement:
// a plane is found anew, all else is dropped.
void refit_restriction(BND_CURVE *curve);

// The data of BND_CIRCLE.
struct Circle {
    Vec3 centre, axis;
    double radius;

    explicit Circle(const BND_CURVE *curve)
        : centre(curve->restriction_data), axis(curve->restriction_data + 3),
          radius(curve->restriction_data[6])
    {
    }
};

// A helix has the restriction of the circle above which it winds. It must lie on its triangulation.
bool is_helix(const BND_CURVE *curve);

// The unit normal of the plane in which a curve runs through a triangulation: that of its
// restriction as long as it fits, otherwise the one that its points span. Zero when there is none.
Vec3 plane_normal(const BND_CURVE *curve, const TRIANG2D *mesh);

// The unit tangent of the 3-sphere at `start` with the direction of a BND_S3LINE.
void great_circle_tangent(VEC4 tangent, const VEC3 direction, const VEC4 start);

// The half-turn of the 3-sphere about the great circle of a curve with BND_S3LINE, which begins at
// `start`.
void great_circle_half_turn(MATRIX44 m, const BND_CURVE *curve, const VEC4 start);

// ---- arrays of normals and colours

// Their sizes are asked from the heap: capacities also change where borrowed arrays are given back.
bool resize_vectors(VEC3 *&array, int count);
void free_vectors(VEC3 *&array);

// `to` gets the first `number` entries of `from`, in an array of `maximum`; none when `from` is
// NULL.
bool copy_vectors(const VEC3 *from, VEC3 *&to, int number, int maximum);

// Computes `normal`, unless it is valid.
bool update_normals(GEOM2D *geom);

// The unit normal of a surface that has gone through an affine map.
Vec3 image_of_normal(const MATRIX44 m, const Vec3 &normal);

// After triangles have changed other than by refinement: nothing can be coarsened any more.
void forget_refinement(GEOM2D *geom);

// Draws a curve or a line with the values of its rulers.
struct Tube {
    double radius = 1; // in hundredths
    int sides = 5;

    Panel rulers(const char *prefix);
    void draw(void *data, int number, int (*get_point)(VEC3 out, void *data, int i)) const;
};

} // namespace zl::geom2d
