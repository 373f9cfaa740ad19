/* Geom2d, the discrete surface: an adaptive triangulation in space, with the curves that bound it
 * and two families of parameter lines.
 *
 *     VEC3 corners[4] = {{0, 0, 0}, {1, 0, 1}, {1, 1, 0}, {0, 1, 1}};
 *     g_project_use ("diri", 1);
 *     GEOM2D *film = ZOLPA (Geom2d, "new-instance") ("film");
 *     ZOLPA (film, "build-quadr") (corners, 9, 9, 0, 0);
 *     ZOLPA (film, "diri-lu-send") (); // one step towards the least area
 *
 * Curves and lines hold references to their surface. "delete" knows that, and frees a surface that
 * only its own parts hold. */
#ifndef ZOLPA_GEOM2D_GEOM2D_H
#define ZOLPA_GEOM2D_GEOM2D_H

#include "zolpa/fe/adapt.h"
#include "zolpa/geom2d/curves.h"
#include "zolpa/kernel/value_lists.h"
#include "zolpa/scene/scene.h"

ZL_BEGIN_C

/* The bits of `flag`. A new surface has the first two. */
enum {
    GEOM2D_ACTIVE = 1,
    GEOM2D_SHOW_SURFACE = 2,
    GEOM2D_NORMALS_VALID = 4, /* otherwise displays compute them for every picture */
    GEOM2D_SHOW_BND = 8,
    GEOM2D_SHOW_HOR = 16,
    GEOM2D_SHOW_VER = 32
};

/* All pointers may be NULL. The arrays come from vec3_alloc, and have the capacity of the points or
 * of the triangles. */
#define GEOM2D_FIELDS                                                                              \
    ADAPT2D_FIELDS                                                                                 \
    int flag;                                                                                      \
    VEC3 *normal;            /* for each point */                                                  \
    VEC3 *color_vertex;      /* for each point */                                                  \
    VEC3 *color_patch;       /* for each triangle */                                               \
    LIST_OF_INST *bnd_curve; /* of Bnd_Curve */                                                    \
    CHAIN *hor;              /* every link has a Cons */                                           \
    CHAIN *ver;

typedef struct GEOM2D {
    GEOM2D_FIELDS
} GEOM2D;

ZL_DECLARE_CLASS(Geom2d)

/* The function of a new surface: its height z. */
void g_geom2d_default_fe(FE2D *self, int element, const double *coord, double *value);

/* Its `interpol`: carries normals, colours and boundary curves through a bisection. */
void g_geom2d_default_interpol(ADAPT2D *self, int parent, int a, int b, int middle, int kept,
                               int added);

/* Arrays of pointers, all NULL at first. A free returns NULL. */
GEOM2D **geom2d_p_alloc(long count);
GEOM2D **geom2d_p_free(GEOM2D **array, long count);
GEOM2D ***geom2d_pp_alloc(long count);
GEOM2D ***geom2d_pp_free(GEOM2D ***array, long count);
GEOM2D ****geom2d_ppp_alloc(long count);
GEOM2D ****geom2d_ppp_free(GEOM2D ****array, long count);
BND_CURVE **bnd_curve_p_alloc(long count);
BND_CURVE **bnd_curve_p_free(BND_CURVE **array, long count);

ZL_END_C
#endif
