/* Surface properties: a saved set of the settings that patches, lines, texts and points are drawn
 * with. A scene that has one draws its object with it.
 *
 *     SUPROP *red = ZOLPA (Suprop, "store") (); // as the graphic device has them now,
 *     red->suprop_dev.diffuse[1] = red->suprop_dev.diffuse[2] = 0;
 *     scene->suprop = red; // which the scene now owns
 */
#ifndef ZOLPA_SUPROP_H
#define ZOLPA_SUPROP_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

/* What "store" takes from the standard graphic device and "load" gives it. */
enum {
    SUPROP_MATERIAL = 1,
    SUPROP_GRID_PATCH = 2,
    SUPROP_LINE_COLOR = 4,
    SUPROP_TEXT_COLOR = 8,
    SUPROP_POINT_COLOR = 16,
    SUPROP_POINT_SIZE = 32,
    SUPROP_ALL = 63
};

#define SUPROP_FIELDS                                                                              \
    INSTANCE_FIELDS                                                                                \
    SUPROP_DEV suprop_dev;                                                                         \
    VEC3 line_color;                                                                               \
    VEC3 text_color;                                                                               \
    VEC3 point_color;                                                                              \
    double point_size;                                                                             \
    int grid_patch; /* G_GRID, G_PATCH or G_TEXTURE; 0 leaves the device's mode as it is */        \
    int enable;     /* material and mode in new instances */

typedef struct SUPROP {
    SUPROP_FIELDS
} SUPROP;

ZL_DECLARE_CLASS(Suprop)

ZL_END_C
#endif
