/* Surface, a discrete surface over time: for every frame a Geom2d, with its parameter domain, its
 * Gauss image and its conjugate. Each of these four families is a chain of time series; the first
 * series is the computed one, the others are its reflected copies.
 *
 *     SURFACE *film = ZOLPA (Surface, "new-instance") ("film");
 *     film->num_of_frames = 1;
 *     film->task = G_TASK_GEOMETRY;
 *     ZOLPA (film, "list-alloc") (0, 0);
 *     GEOM2D *grid = ZOLPA (film->geometry->object, "get-frame-pre-obj") (0);
 *     ZOLPA (grid, "build-quadr") (corners, 9, 9, 0, 0);
 *
 * What a surface does not answer goes to its model. examples/soap_film.c is a whole program. */
#ifndef ZOLPA_GEOM2D_SURFACE_H
#define ZOLPA_GEOM2D_SURFACE_H

#include "zolpa/geom2d/symmetry.h"
#include "zolpa/scene/time_object.h"

ZL_BEGIN_C

/* Which families are reflected. With REFLECT_ALL nobody is asked which of their series. */
enum {
    REFLECT_ALL = 1,
    REFLECT_MODEL = 2,
    REFLECT_GEOMETRY = 4,
    REFLECT_DOMAIN = 8,
    REFLECT_GAUSS = 16,
    REFLECT_CONJUGATE = 32,
    REFLECT_NEWTON = 64
};

/* The `flags` of the links of `object`: whether "reflect" copies that series. */
enum { REFLECT_SELECTED = 23, REFLECT_UNSELECTED = 24 };

#define REFLECTION_CONTROL_FIELDS                                                                  \
    INSTANCE_FIELDS                                                                                \
    int type;           /* the kinds of symmetry.h; 0 until they are chosen */                     \
    int object;         /* a set of families */                                                    \
    int last_link;      /* the last one that was there before the latest copies */                 \
    int pick_object;    /* the link that was picked */                                             \
    int pick_component; /* the curve that was picked, by its place in bnd_curve */                 \
    int orientation;    /* which of its ends meets the curve before: -1 the first, 1 the last */

typedef struct REFLECTION_CONTROL {
    REFLECTION_CONTROL_FIELDS
} REFLECTION_CONTROL;

/* `geometry` is the family of the surfaces themselves. All pointers but asso are NULL before
 * "list-alloc". */
#define SURFACE_FIELDS                                                                             \
    TIME_OBJECT_FIELDS                                                                             \
    CHAIN *model; /* the family of the task, which is shown and worked on; holds a reference */    \
    CHAIN *domain;                                                                                 \
    CHAIN *gauss;                                                                                  \
    CHAIN *conjugate;                                                                              \
    CHAIN *conj_inter; /* what the conjugate was when the associate was last drawn */              \
    double *asso;      /* the angle of the associate surface in degrees; one for all surfaces */   \
    REFLECTION_CONTROL *reflection;

typedef struct SURFACE {
    SURFACE_FIELDS
} SURFACE;

ZL_DECLARE_CLASS(Surface)
ZL_DECLARE_CLASS(Reflection_Control)

/* What the buttons of "refl: config" say. */
int get_reflection_type(void);
int get_reflection_obj(void);

/* 1 when point i of a and point j of b are less than 1e-4 apart, otherwise 0. */
int bnd_cmp_3d(const BND_CURVE *a, int i, const BND_CURVE *b, int j);

ZL_END_C
#endif
