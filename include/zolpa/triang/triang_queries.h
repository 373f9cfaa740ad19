/* Questions about the geometry of triangulations. They read the records, and send no messages. Bad
 * arguments are reported and give -1, or 0 where the result is a truth value. */
#ifndef ZOLPA_TRIANG_QUERIES_H
#define ZOLPA_TRIANG_QUERIES_H

#include "zolpa/triang/triang.h"

ZL_BEGIN_C

/* out := point i. The first form takes any triangulation and fits as the point source of
 * g_draw_tube; the second does not report a bad index. */
int g_vec3_assign_triang_node(VEC3 out, void *triang, int i);
int g_triang1d_get_vec(const TRIANG1D *t, int i, VEC3 out);

/* The length of the polygon through all points, which is not closed. */
double g_triang1d_get_length(const TRIANG1D *t);

/* The largest distance between two points. */
double g_triang2d_get_size(const TRIANG2D *t);

double g_triang2d_point_sqrdist(const TRIANG2D *t, int i, int j);

/* 1 when the distance of two points is at most eps. */
int g_triang2d_point_equal(const TRIANG2D *t, int i, int j, double eps);

/* The point nearest to p, in the second form without the point skip. Points farther than 1e10 are
 * not found. */
int g_triang2d_get_cls_pnt(const TRIANG2D *t, const VEC3 p);
int g_triang2d_get_cls_not(const TRIANG2D *t, const VEC3 p, int skip);

/* The edge opposite corner k of triangle e, and the angle at that corner. */
double g_triang2d_get_edge_length(const TRIANG2D *t, int e, int k);
double g_triang2d_get_vertex_angle(const TRIANG2D *t, int e, int k);

/* The first triangle with the points a and b, or -1. */
int g_get_triangle_with_edge(const TRIANG2D *t, int a, int b);

/* The corner, from 0 to 2, by which the neighbour across the edge opposite corner k of triangle e
 * sees that edge; -1 at the boundary. */
int g_get_opposite_vertex(const TRIANG2D *t, int e, int k);

/* The first entry of a triple that is neither a nor b, and its place; -1 when there is none. */
int g_get_opp_vertex(const INT3 tri, int a, int b);
int g_get_opp_vertex_ind(const INT3 tri, int a, int b);

/* Where the line through two points meets the plane through three. Answers 0 for success, and 1
 * after a report when they are parallel. The indices are not checked. */
int g_line_plane_intersect(const TRIANG2D *t, int i0, int i1, int j0, int j1, int j2, VEC3 out);

/* The clip plane of the displays of tetrahedra, on which their points are picked: the points p with
 * n . p = d, as n_x, n_y, n_z, d. */
ZL_VARIABLE(VEC4, g_plane_parm);

ZL_END_C
#endif
