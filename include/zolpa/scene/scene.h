/* Scenes bring objects into the picture. Each shows one object, with a matrix, a material and a
 * display method of its own, and leads to the next scene:
 *
 *     SCENE *scene = ZOLPA (Scene, "new-instance") ("knot");
 *     ZOLPA (scene, "set-object") (knot);
 *     ZOLPA (scene, "set-method") ("tube-disp");
 *     scene->matrix[0][3] = 2; // to the right
 *     scene->matrix_flag = G_MATRIX_MODEL;
 *     ZOLPA (scene, "set-next") (another_scene);
 *     ZOLPA (manager, "handle") (scene); // until the user has seen enough
 *
 * The object may be a scene, too: scenes form the display tree. A message that a scene does not
 * answer goes to its object and to the next scene, without arguments. */
#ifndef ZOLPA_SCENE_SCENE_H
#define ZOLPA_SCENE_SCENE_H

#include "zolpa/devices/suprop.h"
#include "zolpa/kernel/tree_object.h"

ZL_BEGIN_C

/* The setters take a reference to what they are given. What is put into the fields directly belongs
 * to the scene. */
#define SCENE_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    struct SCENE *next_scene;                                                                      \
    INSTANCE *object;                                                                              \
    MATRIX44 matrix;                                                                               \
    int matrix_flag; /* G_MATRIX_PROJECTION, _VIEW or _MODEL: the device's matrix that is          \
                        multiplied by `matrix`; 0: none */                                         \
    char *method;    /* how the object is displayed; NULL is "display" */                          \
    SUPROP *suprop;  /* or NULL */

typedef struct SCENE {
    SCENE_FIELDS
} SCENE;

/* A sequence of objects that belong together. Every link is a Chain. */
#define CHAIN_FIELDS                                                                               \
    SCENE_FIELDS                                                                                   \
    int flags; /* bit 0: the link is active */

typedef struct CHAIN {
    CHAIN_FIELDS
} CHAIN;

ZL_DECLARE_CLASS(Scene)
ZL_DECLARE_CLASS(Chain)

/* Whether a method draws: "display", "default" and every name that ends in "-disp". */
int g_is_display_method(const char *name);

ZL_END_C
#endif
