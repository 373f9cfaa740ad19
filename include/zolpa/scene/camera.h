/* Cameras: a view in perspective. "push" makes it the projection of the standard graphic device. */
#ifndef ZOLPA_SCENE_CAMERA_H
#define ZOLPA_SCENE_CAMERA_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

#define CAMERA_FIELDS                                                                              \
    INSTANCE_FIELDS                                                                                \
    VEC3 eyepoint;                                                                                 \
    VEC3 lookpoint;                                                                                \
    VEC3 up;      /* need not be at a right angle to the line of sight */                          \
    double focal; /* enlarges the picture */                                                       \
    double far;   /* these two are kept, but do not change the picture */                          \
    double near;

typedef struct CAMERA {
    CAMERA_FIELDS
} CAMERA;

ZL_DECLARE_CLASS(Camera)

/* The factor by which every projection stretches depths. The user sets it on the page "trans". */
ZL_VARIABLE(double, z_scale);

/* The projection without a camera: the identity, with z_scale for depths. */
void g_get_projection_matrix(MATRIX44 matrix);

ZL_END_C
#endif
