// Reflected copies of a discrete surface: under motions of R3, of the 3-sphere and of hyperbolic
// space, and under inversions in spheres.
#include <cstdio>

#include "fe/adapt/records.hh"
#include "geom2d/core/parts.hh"
#include "zolpa/geom2d/symmetry.h"
#include "zolpa/math.h"
#include "zolpa/triang/triang_queries.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

// Of equally long edges it is the last one, which is another one in the image. Then the two would
// not fit together any more once they are refined.
void choose_refinement_edges(GEOM2D *geom)
{
    for (int e = 0; e < std::min(geom->number_of_elements, adapt::record_count(geom)); e++)
        if (geom->refine[e].edge > 2)
            geom->refine[e].edge = g_a2_refine_edge(reinterpret_cast<ADAPT2D *>(geom), e);
}

// The refine records name corners, too.
void reverse_triangles(GEOM2D *geom)
{
    for (int e = 0; e < geom->number_of_elements; e++) {
        std::swap(geom->vertex[e][1], geom->vertex[e][2]);
        if (geom->neighbour) std::swap(geom->neighbour[e][1], geom->neighbour[e][2]);
        if (!geom->refine) continue;
        REFINE2D &record = geom->refine[e];
        std::swap(record.vertex_level[1], record.vertex_level[2]);
        for (unsigned char *corner : {&record.edge, &record.brother})
            if (*corner == 1 || *corner == 2) *corner = 3 - *corner;
    }
}

} // namespace

/// Returns a new Geom2d, the image of the surface with its curves and lines under the motion `m`,
/// or a plain copy for NULL. An `orientation` below 1 reverses the triangles; 2 and -2 turn the
/// normals round. The caller owns the copy.
extern "C" void *geom2d_reflect(const MATRIX44 m, int orientation)
{
    ZL_RECEIVER(GEOM2D);
    if (!is_readable(mesh_of(self))) return self.done(nullptr);
    choose_refinement_edges(self);
    GEOM2D *image = send(self, "softcopy", nullptr);
    if (!image || !send(image, "matrix-mult", m)) {
        if (image) send(image, "delete");
        return self.fail("geom2d_reflect: couldn't create new geom2d");
    }
    send(image, "set-name", "reflect");
    if (m && orientation < 1) reverse_triangles(image);
    // A mirror has turned the normals round.
    const bool is_mirrored = m && g_matrix44_det(m) < 0;
    if (is_mirrored != (std::abs(orientation) > 1)) send(image, "flip-normals-send");
    return self.done(image);
}
ZL_METHOD(Geom2d, "reflect", geom2d_reflect, METHOD_UPDATES);

// ---- maps that bend

namespace
{

class BentMap
{
public:
    // The first of its bits that is set in `types`.
    BentMap(int types, const VEC3 *given)
    {
        for (int bit : {REFLECT_CIRCLE, REFLECT_H3_LINE, REFLECT_H3_PLANE, REFLECT_H3_POINT,
                        REFLECT_H3_NORMAL, REFLECT_S3_LINE, REFLECT_S3_PLANE})
            if (!type) type = types & bit;
        const int needed = type == REFLECT_H3_POINT                             ? 1
                           : type == REFLECT_H3_LINE || type == REFLECT_S3_LINE ? 2
                                                                                : 3;
        VEC4 p[3];
        for (int k = 0; k < needed && moves(); k++) lift(p[k], given[k]);
        switch (type) {
        case REFLECT_CIRCLE:
            exists = (radius = g_vec3_circle(centre, given)) > 0;
            break;
        case REFLECT_H3_LINE:
            exists = g_h3_matrix_rotate(matrix, p[0], p[1], 180);
            break;
        case REFLECT_H3_PLANE: // the lines of the Klein ball are straight
            exists =
                g_vec3_circle(centre, given) > 0 && g_h3_matrix_reflect(matrix, p[0], p[1], p[2]);
            break;
        case REFLECT_H3_POINT:
            g_h3_matrix_invert(matrix, p[0]);
            break;
        case REFLECT_S3_LINE:
            exists = span_in_s3(p, 2);
            if (exists) g_s3_matrix_rotate(matrix, p[0], p[1]);
            break;
        case REFLECT_S3_PLANE:
            exists = span_in_s3(p, 3);
            if (exists) g_s3_matrix_reflect(matrix, p[0], p[1], p[2]);
        }
    }

    int type = 0;
    bool exists = true; // the points determine the map

    bool moves() const { return type && type != REFLECT_H3_NORMAL; }
    bool is_spherical() const { return type & (REFLECT_S3_LINE | REFLECT_S3_PLANE); }
    bool reverses_triangles() const
    {
        return type & (REFLECT_CIRCLE | REFLECT_H3_LINE | REFLECT_H3_PLANE | REFLECT_S3_LINE);
    }

    Vec3 operator()(Vec3 x) const
    {
        if (type == REFLECT_CIRCLE) {
            const double factor = radius * radius / dot(x - centre, x - centre);
            return factor < 1e20 ? centre + factor * (x - centre) : x;
        }
        VEC4 p;
        lift(p, x);
        g_matrix44_mult_vec4(matrix, p);
        is_spherical() ? g_proj_stereo(x, p) : g_proj_klein(x, p);
        return x;
    }

    // For a motion of the 3-sphere: the direction of the great circle that left `start`.
    void map_direction(VEC3 direction, const Vec3 &start) const
    {
        VEC4 p, tangent;
        lift(p, start);
        great_circle_tangent(tangent, direction, p);
        g_matrix44_mult_vec4(matrix, p);
        g_matrix44_mult_vec4(matrix, tangent);
        MATRIX44 frame;
        g_s3_matrix_trans2orig(frame, p);
        g_s3_coord2left(direction, frame, tangent);
    }

private:
    void lift(VEC4 p, Vec3 x) const
    {
        is_spherical() ? g_proj_stereo_inv(p, x) : g_proj_klein_inv(p, x);
    }

    // Whether two or three unit vectors are independent, by the determinant of their products.
    static bool span_in_s3(const VEC4 *p, int count)
    {
        const double a = g_vec4_skp(p[0], p[1]);
        const double b = count > 2 ? g_vec4_skp(p[0], p[2]) : 0;
        const double c = count > 2 ? g_vec4_skp(p[1], p[2]) : 0;
        return 1 + 2 * a * b * c - a * a - b * b - c * c > 1e-14;
    }

    MATRIX44 matrix;
    Vec3 centre;
    double radius = 0;
};

bool apply(const BentMap &map, GEOM2D *geom)
{
    for (int i = 0; i < geom->number_of_points; i++) {
        const Vec3 image = map(point_at(geom, i));
        if (!std::isfinite(length(image)))
            return error("geom2d_reflect_non_linear: the image runs through infinity");
        put_point(geom, i, image);
    }
    // The curves still have their old coordinates.
    for (BND_CURVE *curve : active_curves_of(geom)) {
        if (!is_restricted_to(curve, BND_S3LINE) || !curve->number_of_points) {
            if (map.type == REFLECT_S3_LINE)
                fprintf(stderr, "geom2d_reflect_non_linear: S3Line reflection but non-S3Line "
                                "boundary, skipped\n");
        } else if (map.is_spherical()) {
            map.map_direction(curve->restriction_data, point_at(curve, 0));
        } else {
            set_restriction(curve, BND_NONE);
        }
    }
    if (map.reverses_triangles()) reverse_triangles(geom);
    return bool(send(geom, "follow-points"));
}

} // namespace

/// Returns a copy of the surface under the map that the first REFLECT_ bit of `type` names, in the
/// order: CIRCLE, H3_LINE, H3_PLANE, H3_POINT, H3_NORMAL, S3_LINE, S3_PLANE. `points` are the three
/// that span the circle or plane; a line takes two and a point one. Coordinates are those of the
/// Klein ball, or stereographic. NULL when the points do not determine the map, or a point of the
/// image lies at infinity. The caller owns the copy.
extern "C" void *geom2d_reflect_non_linear(int type, const VEC3 *points)
{
    ZL_RECEIVER(GEOM2D);
    if (!points) return self.fail("geom2d_reflect_non_linear: points missing");
    const BentMap map(type, points);
    if (!map.exists)
        return self.fail("geom2d_reflect_non_linear: the points span no line or plane");
    GEOM2D *image = is_sound(self) ? send(self, "hardcopy") : nullptr;
    if (!image) return self.done(nullptr);
    send(image, "set-name", "reflect");
    if (map.type == REFLECT_H3_NORMAL) printf("h3 plane reflect: not implemented yet\n");
    if (map.moves() && !apply(map, image)) return self.done(send(image, "delete"));
    return self.done(image);
}
ZL_METHOD(Geom2d, "reflect-non-linear", geom2d_reflect_non_linear, METHOD_UPDATES);
