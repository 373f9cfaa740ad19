/* The layers of the projects "clipogl", "texedit" and "tuneogl". Their classes are NULL until the
 * project has been used. */
#ifndef ZOLPA_PROJECTS_OPENGL_TOOLS_H
#define ZOLPA_PROJECTS_OPENGL_TOOLS_H

#include "zolpa/devices/graphicdev.h"
#include "zolpa/manager/item.h"

ZL_BEGIN_C

enum { CLIPOGL_MAX_PLANES = 16 };

/* The editor's copies of the device's clip planes. */
#define CLIPOGL_FIELDS                                                                             \
    LAYER_FIELDS                                                                                   \
    int number_of_planes;                                                                          \
    int current_plane; /* the one that the items edit */                                           \
    OGL_CLIPPLANE planes[CLIPOGL_MAX_PLANES];

typedef struct CLIPOGL {
    CLIPOGL_FIELDS
} CLIPOGL;

/* How the texture editor displays its texture. */
enum { TEXEDIT_LIGHT = 1, TEXEDIT_ASPECT = 2, TEXEDIT_MATRIX = 4, TEXEDIT_DISPLAY = 128 };

#define TEXTURE_EDITOR_FIELDS                                                                      \
    LAYER_FIELDS                                                                                   \
    int options;                                                                                   \
    int handle;      /* of the texture on show, or -1 */                                           \
    int last_handle; /* comes back when the user types an invalid one */                           \
    GROUP *menus[4];                                                                               \
    int menu_choice; /* the bit of the chosen one */                                               \
    int shown_menu;  /* the index of the one in the layer, or -1 */                                \
    VEC4 border_color;                                                                             \
    VEC4 env_color;                                                                                \
    VEC4 patch_color;                                                                              \
    MATRIX44 texture_matrix; /* row by row */

typedef struct TEXTURE_EDITOR {
    TEXTURE_EDITOR_FIELDS
} TEXTURE_EDITOR;

/* The four small layers of the dialog are its gizmos; the other fields are OpenGL's state. */
#define TUNEOGL_FIELDS                                                                             \
    LAYER_FIELDS                                                                                   \
    LAYER *line_layer;                                                                             \
    double line_width;                                                                             \
    int line_stipple, stipple_repeat, stipple_pattern;                                             \
    int line_smooth, line_smooth_hint;                                                             \
    LAYER *zbuffer_layer;                                                                          \
    int depth_test, depth_function, depth_write;                                                   \
    VEC2 depth_range;                                                                              \
    int alpha_function;                                                                            \
    double alpha_reference;                                                                        \
    int alpha_test;                                                                                \
    LAYER *color_layer;                                                                            \
    LAYER *info_layer;                                                                             \
    char info_text[2048];

typedef struct TUNEOGL {
    TUNEOGL_FIELDS
} TUNEOGL;

ZL_VARIABLE(CLASS *, Texture_Editor);
ZL_VARIABLE(CLASS *, ClipOgl);
ZL_VARIABLE(CLASS *, TuneOgl);

ZL_END_C
#endif
