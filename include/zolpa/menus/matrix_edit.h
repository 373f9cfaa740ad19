/* Matrix_Edit: rulers, a plane and a sphere that move, scale and turn a matrix of the client.
 *
 * Only the change of a control is multiplied into the matrix, so that it keeps whatever else was
 * done to it. The editor performs its action after every change. */
#ifndef ZOLPA_MENUS_MATRIX_EDIT_H
#define ZOLPA_MENUS_MATRIX_EDIT_H

#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/pickers.h"

ZL_BEGIN_C

/* What the controls show. Angles are in degrees. */
typedef struct MATRIX_EDIT_VALUES {
    VEC3 translation;
    double scale; /* one more is four times as large */
    VEC3 rotation;
    VEC2 sphere;       /* a point of the unit disc, */
    VEC3 sphere_point; /* and where it lies on the sphere */
    VEC2 plane;
    VEC3 stretch; /* the non-uniform scale */
} MATRIX_EDIT_VALUES;

enum { MATRIX_EDIT_SCALE = 1, MATRIX_EDIT_SCALE_DISTANCE = 2, MATRIX_EDIT_JUST_ROTATE = 4 };

#define MATRIX_EDIT_FIELDS                                                                         \
    GROUP_FIELDS                                                                                   \
    MATRIX44 *matrix; /* not owned; NULL makes the editor inactive */                              \
    MATRIX_EDIT_VALUES current;                                                                    \
    MATRIX_EDIT_VALUES applied; /* what the matrix has got so far */                               \
    int mode;                                                                                      \
    GROUP *trans_group;                                                                            \
    BAR1D *scale_ruler;                                                                            \
    GROUP *ruler_page;                                                                             \
    GROUP *rot_group;                                                                              \
    SELECTOR *selector;                                                                            \
    BUTTON *reset_button;                                                                          \
    SPHERE *sphere;                                                                                \
    LAYER *non_uniform_layer;                                                                      \
    INSTANCE *scene; /* that the matrix belongs to, or NULL */

typedef struct MATRIX_EDIT {
    MATRIX_EDIT_FIELDS
} MATRIX_EDIT;

ZL_DECLARE_CLASS(Matrix_Edit)

ZL_END_C
#endif
