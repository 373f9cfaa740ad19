/* Time series: objects that are valid at certain times, all states between them, and the scenes
 * that show them.
 *
 * A series is a chain of steps in the order of their times, and is reached through any of them:
 *
 *     TIMESTEP *series = ZOLPA (TimeStep, "put") (young, NULL, 0.0);
 *     ZOLPA (series, "put") (old, NULL, 1.0);
 *     TRIANG2D *now = ZOLPA (series, "get-object") (NULL, 0.25);
 *
 * Objects that follow each other have the same structure, and answer "interpol". A time scene shows
 * them:
 *
 *     TIMESCENE *scene = ZOLPA (TimeScene, "new-instance") ("growth");
 *     ZOLPA (scene, "set-dynamic") (series);
 *     scene->time = 0.25; // before each frame */
#ifndef ZOLPA_TIME_SERIES_H
#define ZOLPA_TIME_SERIES_H

#include "zolpa/scene/scene.h"

ZL_BEGIN_C

/* One step. Both objects are the same unless the data jump at this time. The last step of a series
 * may lead back to the first, as in those that "alloc" makes. */
typedef struct TIMESTEP TIMESTEP;
#define TIMESTEP_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    double time;                                                                                   \
    TIMESTEP *pre_step;                                                                            \
    TIMESTEP *post_step;                                                                           \
    INSTANCE *pre_object;  /* valid up to this time */                                             \
    INSTANCE *post_object; /* valid from this time on */

struct TIMESTEP {
    TIMESTEP_FIELDS
};

/* A scene whose object is that of a series, or of anything else that answers "get-object", at the
 * scene's time. */
#define TIMESCENE_FIELDS                                                                           \
    SCENE_FIELDS                                                                                   \
    double time;                                                                                   \
    double object_time;   /* the time of the object that the scene has now */                      \
    INSTANCE *dynamic;    /* the series; "set-dynamic" takes a reference */                        \
    char *dynamic_method; /* with which the series itself is drawn, too, or NULL */                \
    int sync;             /* the scene follows "syncronize" */

typedef struct TIMESCENE {
    TIMESCENE_FIELDS
} TIMESCENE;

ZL_DECLARE_CLASS(TimeStep)
ZL_DECLARE_CLASS(TimeScene)

ZL_END_C
#endif
