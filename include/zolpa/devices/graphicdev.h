/* The graphic device: every picture is drawn through the operations of this record.
 *
 * A display method sends "get-stddev" to the class GraphicDevice once and then calls the operations
 * directly:
 *
 *     GRAPHICDEVICE *dev = ZOLPA (GraphicDevice, "get-stddev") ();
 *     dev->begin_patch ();
 *     dev->patch_normal (n);
 *     dev->patch_vertex (a);
 *     dev->patch_vertex (b);
 *     dev->patch_vertex (c);
 *     dev->end_patch ();
 *
 * The operations take no device: they act on the standard one. Whoever calls those of another
 * device sends it "set-stddev" first, and afterwards makes the previous device standard again. */
#ifndef ZOLPA_GRAPHICDEV_H
#define ZOLPA_GRAPHICDEV_H

#include "zolpa/kernel/device.h"
#include "zolpa/kernel/list.h"
#include "zolpa/kernel/xdr.h"

ZL_BEGIN_C

/* What a device draws, in rising order: wire frames, filled patches, patches with textures. */
enum { G_GRID = 952, G_PATCH = 984, G_TEXTURE = 986 };

/* The first argument of `attribute`. The result counts with G_MODE_ASK alone. */
enum {
    G_MODE_ASK = 0, /* whether the device has the ability; answered by the result */
    G_MODE_GET = 1,
    G_MODE_SET = 2,
    G_MODE_END_FRAME = 5,     /* with G_DOUBLEBUFFER: show the picture, then call frame_hook */
    G_MODE_SWITCH_PLANE = 12, /* with G_CLIPPLANE: take over the record's `on` */
    G_MODE_FIX_PLANE = 13     /* with G_CLIPPLANE: take over the record's `fixed` */
};

/* The second argument of `attribute`, with the type of its data. */
enum {
    G_RASTER_ABILITY = 1,     /* ask */
    G_COLOR_ABILITY = 2,      /* ask */
    G_ZBUFF_ABILITY = 3,      /* ask: whether the device hides surfaces by itself */
    G_RESOLUTION = 4,         /* int[2]: width and height of the drawing area in pixels */
    G_ASPECTRATIO = 5,        /* double: width divided by height */
    G_BACKGROUND_COLOR = 6,   /* VEC3 */
    G_LINE_COLOR = 7,         /* VEC3 */
    G_LINE_WIDTH = 8,         /* int: pixels; below 0 a dashed line */
    G_ANTIALIAS = 9,          /* int */
    G_DEPTHCUE = 10,          /* DEPTHCUE_TYPE */
    G_PATCH_SUPROP = 11,      /* SUPROP_DEV */
    G_TEXT_COLOR = 12,        /* VEC3 */
    G_DOUBLEBUFFER = 14,      /* int */
    G_LIGHT_MODEL = 15,       /* int: lighting on or off */
    G_LIGHT_NUMBER = 16,      /* ask: how many lights there are */
    G_EDGE_FLAG = 18,         /* int: whether an edge of the patch begins at the next vertex */
    G_ORIGIN = 19,            /* int[2]: lower left corner of the window, y from below */
    G_TEXTURE_ABILITY = 20,   /* ask */
    G_STEREO_ABILITY = 21,    /* ask */
    G_STEREO = 22,            /* STEREO_DEV */
    G_STEREO_BUFFER = 23,     /* int: -1 left eye, 1 right eye, 0 both */
    G_CLIPPLANE_ABILITY = 24, /* ask */
    G_CLIPPLANE = 25,         /* OGL_CLIPPLANE; ask stores their number in an int */
    G_ZBUFFER = 26,           /* int: removal of hidden surfaces */
    G_MAX_TEXTURE_SIZE = 27,  /* int */
    G_AUTO_STEREO = 28,       /* int */
    G_FONT = 29,              /* name of an X font; get stores a char * that the device owns */
    G_POINT_SIZE = 30,        /* double: pixels */
    G_POINT_COLOR = 31,       /* VEC3 */
    G_BLENDING = 32,          /* int */
    G_LOGIC_OP = 33,          /* int: one of the codes below */
    G_LINE_STIPPLE = 34,      /* int: pattern of 16 pixels, 0xffff is solid */
    G_READDISPLAY = 35        /* ask: reads the picture back into a READDISPLAY_INFO */
};

/* Codes of G_LOGIC_OP: how drawn pixels combine with those already there. */
enum {
    G_LOGIC_CLEAR,
    G_LOGIC_SET,
    G_LOGIC_COPY, /* ordinary drawing */
    G_LOGIC_COPY_INVERTED,
    G_LOGIC_NOOP,
    G_LOGIC_INVERT,
    G_LOGIC_AND,
    G_LOGIC_NAND,
    G_LOGIC_OR,
    G_LOGIC_NOR,
    G_LOGIC_XOR,
    G_LOGIC_EQUIV,
    G_LOGIC_AND_REVERSE,
    G_LOGIC_AND_INVERTED,
    G_LOGIC_OR_REVERSE,
    G_LOGIC_OR_INVERTED
};

/* The second argument of `transform`. A point p appears at projection * view * model * (p, 1). */
enum {
    G_MATRIX_PROJECTION = 1,
    G_MATRIX_VIEW = 2,
    G_MATRIX_MODEL = 3,
    G_MATRIX_COMBINED = 4,           /* projection * view * model; get only */
    G_MATRIX_INVERSE_MODEL_VIEW = 5, /* its upper left 3x3 block turns normals; get only */
    G_MATRIX_TEXTURE = 6             /* of the texture in use */
};

/* The first argument of `transform`: M is the device's matrix, D the data. Besides the modes below
 * there are G_MODE_GET and G_MODE_SET. */
enum {
    G_TRANSFORM_RIGHT = 3,          /* M := M * D */
    G_TRANSFORM_LEFT = 4,           /* M := D * M */
    G_TRANSFORM_ROTATE = 6,         /* double[4]: axis and angle, in radians (OpenGL: degrees) */
    G_TRANSFORM_ROTATE_BACK = 7,    /* the same, turned the other way */
    G_TRANSFORM_TRANSLATE_BACK = 8, /* VEC3, moved by -v */
    G_TRANSFORM_TRANSLATE = 9,      /* VEC3 */
    G_TRANSFORM_SCALE = 10,         /* VEC3 */
    G_TRANSFORM_SCALE_BACK = 11     /* VEC3, scaled by the reciprocals */
};

/* The first argument of `message`; the data is the scene. */
enum { G_SCENE_BEGINS = 31, G_SCENE_PASSES_ON = 32, G_SCENE_ENDS = 33 };

/* Depth cueing of lines: at depths below near_bound colours are multiplied by `minimum`, above
 * far_bound by 1, and between them by what lies between. -1 <= near_bound < far_bound <= 1. */
typedef struct DEPTHCUE_TYPE {
    int type; /* 0 is off */
    double near_bound;
    double far_bound;
    double minimum;
} DEPTHCUE_TYPE;

/* How the surface of a patch reflects light. */
typedef struct SUPROP_DEV {
    VEC3 emission;
    VEC3 ambient;
    VEC3 diffuse;
    VEC3 specular;
    double shininess;
    double opacity;
} SUPROP_DEV;

#define MAX_NUMBER_OF_LIGHTS 9
enum { G_LIGHT_FREE, G_LIGHT_AMBIENT, G_LIGHT_DIRECTIONAL, G_LIGHT_POSITIONAL };

/* One of a device's lights, numbered 1 to MAX_NUMBER_OF_LIGHTS. Only light 1 can be ambient. */
typedef struct LIGHTSOURCE_DEV {
    int type;
    int on;
    VEC3 color;
    VEC3 position;
    VEC3 direction;     /* towards the light */
    double spot_cutoff; /* half the opening of a spotlight in degrees; below 1: no spotlight */
} LIGHTSOURCE_DEV;

/* Stereo drawing: `eye` is called with -1 before the left eye is drawn, with 1 before the right one
 * and with 0 afterwards. */
typedef struct STEREO_DEV {
    int on;
    void (*eye)(int side);
    int automatic; /* the device repeats what was drawn for the other eye by itself */
} STEREO_DEV;

/* What lies on the negative side of a x + b y + c z + d = 0 is not drawn. */
typedef struct OGL_CLIPPLANE {
    double a, b, c, d;
    int on;
    int fixed; /* stays where it is when the view changes */
    int index; /* which plane, from 0 */
} OGL_CLIPPLANE;

/* An operation and its direct twin. A display method calls the operation, which may record what it
 * is given so that it can be sorted by depth; the twin always draws at once. */
#define ZL_OPERATION(name, arguments)                                                              \
    int(*name) arguments;                                                                          \
    int(*name##_direct) arguments;

/* Subclasses add no fields: what a device needs for itself hangs at dev_info. */
typedef struct GRAPHICDEVICE GRAPHICDEVICE;
struct GRAPHICDEVICE {
    DEVICE_FIELDS
    void *dev_info;

    /* The frame: clear, drawing, attribute (G_MODE_END_FRAME, G_DOUBLEBUFFER, NULL). */
    int (*update)(void); /* show what is drawn so far */
    int (*clear)(void);
    int (*message)(int code, void *data);

    ZL_OPERATION(attribute, (int mode, int type, void *data))
    ZL_OPERATION(transform, (int mode, int matrix, void *data))

    ZL_OPERATION(point, (const VEC3 p))
    ZL_OPERATION(point_color, (const VEC3 rgb))

    /* A polyline: one move, then any number of draws. */
    ZL_OPERATION(move, (const VEC3 p))
    ZL_OPERATION(draw, (const VEC3 p))
    ZL_OPERATION(line_color, (const VEC3 rgb))

    /* A patch: begin, its vertices, end. Colour and normal hold for the vertices that follow. */
    ZL_OPERATION(begin_patch, (void))
    ZL_OPERATION(begin_patch3, (void)) /* a triangle */
    ZL_OPERATION(begin_patch4, (void)) /* a quadrilateral */
    ZL_OPERATION(patch_color, (const VEC3 rgb))
    ZL_OPERATION(patch_color4, (const VEC4 rgba))
    ZL_OPERATION(patch_normal, (const VEC3 n))
    ZL_OPERATION(patch_vertex, (const VEC3 p))
    ZL_OPERATION(patch_vertex_index, (int index)) /* NULL unless a display list is recorded */
    ZL_OPERATION(end_patch, (void))
    ZL_OPERATION(end_patch3, (void))
    ZL_OPERATION(end_patch4, (void))

    ZL_OPERATION(text, (const VEC3 p, const char *text))

    int (*noop)(void); /* does nothing: an operation equal to it is not implemented */

    /* Textures. Handles and formats are those of the texture table. `components` is what the device
     * shows: 1 grey, 2 grey and alpha, 3 colours, 4 colours and alpha. */
    int (*add_texture)(int dimension, int width, int height, int depth, int border, int components,
                       int format, int type, void *context, int flags, const void *data);
    int (*set_texture_data)(int texture, const void *data);
    int (*texture_attribute)(int mode, int function, int texture, void *values);
    int (*remove_texture)(int texture);
    int (*begin_texture)(int texture);
    int (*texture_coord)(const VEC3 coordinate);
    int (*texture_coord_int)(const INT3 coordinate);
    int (*end_texture)(void);
    int (*texture_colormap)(int texture, int count, int type, const void *colors);

    /* Display lists: what is drawn between begin and end is kept, to be drawn again. */
    int (*begin_list)(int global); /* answers the list's number, 0 when it cannot be recorded */
    int (*end_list)(void);
    int (*call_list)(int list);
    int (*delete_list)(int list);

    int (*spare)(void);

    int (*generate_lightsource)(int type); /* answers the light's number, 0 when there is none */
    int (*lightsource)(int mode, int light, LIGHTSOURCE_DEV *record);
    int (*delete_lightsource)(int light);

    int (*set_full_screen)(int on);
    int (*frame_hook)(void); /* called after every finished frame; may be NULL */
    int (*user_break)(void); /* whether the user interrupts a long drawing */

    int grid_patch;                /* the current drawing mode: G_GRID, G_PATCH or G_TEXTURE */
    struct ZBUFF_INFO *zbuff_info; /* what is recorded to be sorted by depth, or NULL */
    int on_screen;                 /* draws into a window, not into a file */
    int global_grid_patch;         /* grid_patch never exceeds this mode */
    G_LIST *state;                 /* saved pictures */
};

ZL_DECLARE_CLASS(GraphicDevice)
ZL_DECLARE_CLASS(GraphicOgl) /* draws through OpenGL */
ZL_DECLARE_CLASS(GraphicX11) /* draws with plain X requests */

/* What fills every operation that a device does not implement. Answers 0. */
int graphicdevice_dummy(void);

/* The standard device, and what tells it that it is replaced. */
ZL_VARIABLE(GRAPHICDEVICE *, standard_graphic_device);
extern void (*standard_unset_routine)(GRAPHICDEVICE *old_device) ZL_SYMBOL(standard_unset_routine);

/* Makes a device the standard one, or leaves none. The subclasses' "set-stddev" call it. */
void graphicdevice_define_stddev(GRAPHICDEVICE *dev, void (*unset)(GRAPHICDEVICE *old_device));

/* The standard device without sending a message; NULL when there is none. */
GRAPHICDEVICE *g_graphicdevice_internal_get_current(void);

/* Writes or reads the drawing state of the standard device, as status files hold it. Reading
 * changes the device only when all is read. Answers 1, or 0 on failure, as the filters of its parts
 * do. */
int g_xdr_graphicdevice(XDR *xdrs, GRAPHICDEVICE *dev);
int g_xdr_depthcue_type(XDR *xdrs, DEPTHCUE_TYPE *depth_cue);
int g_xdr_suprop_dev(XDR *xdrs, SUPROP_DEV *surface);
int g_xdr_lightsource_dev(XDR *xdrs, LIGHTSOURCE_DEV *light);

/* The matrix of an elementary transformation (G_TRANSFORM_ROTATE and above), with its data. The
 * axis of a rotation has length 1, the angle is in radians. Other modes leave `out` as it is. */
void g_build_transform_matrix(int mode, MATRIX44 out, const double *args);

/* The factor by which depth cueing multiplies a colour at a depth from -1 (far) to 1 (near). */
double g_calc_depthcue(double z, const DEPTHCUE_TYPE *cue);

/* The class and the name of the device that is made when there is no standard device: the first of
 * GraphicOgl and GraphicX11 that supports the display; NULL when none does. */
void g_default_graphicdevice(CLASS **isa, const char **name);

/* Name of the environment variable that names the X display for graphics. */
ZL_VARIABLE(const char *const, g_output_envar);

/* The value of g_time when a display last called user_break: it is asked once per second. */
ZL_VARIABLE(int, g_user_break_last_time);

ZL_END_C
#endif
