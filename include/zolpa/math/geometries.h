/* Points and motions of Euclidean, spherical and hyperbolic space.
 *
 * The 3-sphere S3 consists of the VEC4s of length 1, which are also the unit quaternions
 * x0 + x1 i + x2 j + x3 k. Hyperbolic space H3 consists of the VEC4s with x0 >= 1 and
 * x0 x0 - x1 x1 - x2 x2 - x3 x3 = 1. The origin of both is (1, 0, 0, 0). They are shown in R3 by
 * models: the stereographic projection of S3; the Klein ball, the Poincare ball and the upper
 * half-space (uhm) of H3.
 *
 * Motions are MATRIX44s that act on the points of R3 or on VEC4s. */
#ifndef ZOLPA_GEOMETRIES_H
#define ZOLPA_GEOMETRIES_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* ---- Projections: (out, in) ----
 *
 * A point outside its model gives 0 and is corrected in the caller's array: pulled just inside the
 * unit ball, or lifted to the height 1e-10 of the half-space. */

int g_proj_stereo(VEC3 out, VEC4 p);
int g_proj_stereo_inv(VEC4 out, const VEC3 x);

int g_proj_klein(VEC3 out, const VEC4 p);
int g_proj_klein_inv(VEC4 out, VEC3 x);
int g_proj_poinc(VEC3 out, const VEC4 p);
int g_proj_poinc_inv(VEC4 out, VEC3 x);
int g_proj_uhm(VEC3 out, VEC4 p);
int g_proj_uhm_inv(VEC4 out, VEC3 q);

int g_proj_poinc2klein(VEC3 out, VEC3 x);
int g_proj_klein2poinc(VEC3 out, VEC3 x);
int g_proj_poinc2uhm(VEC3 out, VEC3 x);
int g_proj_klein2uhm(VEC3 out, VEC3 x);
int g_proj_uhm2poinc(VEC3 out, VEC3 q);
int g_proj_uhm2klein(VEC3 out, VEC3 q);

/* Derivatives: row i of j holds those of coordinate i of the image. */
int g_proj_dstereo(VEC4 j[3], const VEC4 p);
int g_proj_dstereo_inv(VEC3 j[4], const VEC3 x);
int g_proj_dklein_inv(VEC3 j[4], const VEC3 x);
int g_proj_dpoinc_inv(VEC3 j[4], const VEC3 x);

/* ---- Motions and curves of R3 ----
 *
 * A line is given by two, a plane by three consecutive points, which must differ. */

int g_translate(const VEC3 v, MATRIX44 m);
int g_point_reflect(const VEC3 c, MATRIX44 m);
int g_line_reflect(const VEC3 line[2], MATRIX44 m);
int g_plane_reflect(const VEC3 plane[3], MATRIX44 m);

/* Counter-clockwise for those who look against the direction from line[0] to line[1]. */
int g_line_rotate(const VEC3 line[2], double angle, MATRIX44 m);
/* The same by the angle with this sine and cosine. */
int g_line_rotate_sc(const VEC3 line[2], double sine, double cosine, MATRIX44 m);

/* The point at t, from 0 to 1, of the arc from a to b around the axis through c with direction n;
 * the full circle when b is a. */
int g_circle(const VEC3 c, const VEC3 n, const VEC3 a, const VEC3 b, double t, VEC3 out);

/* The point at t, from 0 to 1, of the helix from p to q around the axis from a to b. */
int g_helix(const VEC3 a, const VEC3 b, const VEC3 p, const VEC3 q, double t, VEC3 out);

/* ---- Motions of S3 ---- */

/* The translations that take q to the origin, the origin to q, and q to r. */
VEC4 *g_s3_matrix_trans2orig(MATRIX44 m, const VEC4 q);
void g_s3_matrix_trans2pnt(MATRIX44 m, const VEC4 q);
void g_s3_matrix_trans(MATRIX44 m, const VEC4 q, const VEC4 r);

/* The rotations about the origin that turn v into the plane of the first two coordinates (rot3),
 * and that keep x1 and turn v into the space of the first three (rot2). */
void g_s3_matrix_rot3(MATRIX44 m, const VEC4 v);
void g_s3_matrix_rot2(MATRIX44 m, const VEC4 v);

/* The half-turn about the great circle through two points, and the reflection in the great sphere
 * through three. */
void g_s3_matrix_rotate(MATRIX44 m, const VEC4 p, const VEC4 q);
void g_s3_matrix_reflect(MATRIX44 m, const VEC4 p, const VEC4 q, const VEC4 r);

/* A tangent vector from its three coordinates in the frame of a point, and back. The frame is the
 * translation from the origin to the point for the first, from the point to the origin for the
 * second. */
void g_s3_left2coord(VEC4 out, const MATRIX44 m, const VEC3 v);
void g_s3_coord2left(VEC3 out, const MATRIX44 m, const VEC4 v);

/* ---- Motions of H3 ----
 *
 * Points that coincide, closer than 1e-10, give the identity and 0. Those functions whose last
 * points are not const leave in them their images under the translation of the first point to the
 * origin. */

/* Too coarse for points closer than 1e-4: they seem up to 1e-5 farther apart. */
double g_h3_dist(const VEC4 a, const VEC4 b);

/* The unit tangent at p of the geodesic to q. */
int g_h3_tangent(VEC4 t, const VEC4 p, const VEC4 q);

int g_h3_matrix_trans2pnt(MATRIX44 m, const VEC4 q);
int g_h3_matrix_trans2orig(MATRIX44 m, const VEC4 q);
int g_h3_matrix_trans(MATRIX44 m, const VEC4 q, VEC4 r);

/* Rotations about the geodesic through the origin, or p, and q, clockwise for those who look back
 * from q. The angle is in degrees. */
int g_h3_matrix_rotate_orig(MATRIX44 m, const VEC4 q, double angle);
int g_h3_matrix_rotate(MATRIX44 m, const VEC4 p, VEC4 q, double angle);

/* Reflections in the plane through the origin, or p, and two more points. Points on one geodesic
 * span no plane: they give the identity and 0. */
int g_h3_matrix_reflect_orig(MATRIX44 m, const VEC4 q, const VEC4 r);
int g_h3_matrix_reflect(MATRIX44 m, const VEC4 p, VEC4 q, VEC4 r);

/* The point reflection at p. At the origin it is right too, but the result is 0. */
int g_h3_matrix_invert(MATRIX44 m, const VEC4 p);

ZL_END_C
#endif
