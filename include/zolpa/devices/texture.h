/* The table of textures, shared by all devices and displays.
 *
 * A display makes a texture with the device's add_texture and gets its handle; it sets filters and
 * wraps with g_texture_set_attribute, and draws between the device's begin_texture and end_texture.
 * The device calls the functions below to keep the entry of each texture. */
#ifndef ZOLPA_TEXTURE_H
#define ZOLPA_TEXTURE_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

/* What the numbers of a texel mean. */
enum {
    G_COLOR_INDEX,
    G_RED,
    G_GREEN,
    G_BLUE,
    G_ALPHA,
    G_RGB,
    G_RGBA,
    G_LUMINANCE,
    G_LUMINANCE_ALPHA
};

/* The type of each number. */
enum {
    G_TEXTURE_UNSIGNED_CHAR,
    G_TEXTURE_SIGNED_CHAR,
    G_TEXTURE_UNSIGNED_SHORT,
    G_TEXTURE_SIGNED_SHORT,
    G_TEXTURE_UNSIGNED_INT,
    G_TEXTURE_SIGNED_INT,
    G_TEXTURE_FLOAT,
    G_TEXTURE_DOUBLE
};

/* The attributes of a texture, with the values that g_texture_set_attribute takes. */
enum {
    G_TEXTURE_MIN_FILTER,           /* int: a filter below */
    G_TEXTURE_MAG_FILTER,           /* int: nearest or linear */
    G_TEXTURE_WRAP_X,               /* int: a wrap below */
    G_TEXTURE_WRAP_Y,               /* int */
    G_TEXTURE_WRAP_Z,               /* int */
    G_TEXTURE_BORDER_COLOR,         /* 4 doubles */
    G_TEXTURE_MODE,                 /* int: a mode below */
    G_TEXTURE_ENV_COLOR,            /* 4 doubles */
    G_TEXTURE_MATRIX,               /* 16 doubles, column by column */
    G_TEXTURE_INTERNAL_FORMAT = 10, /* 4 ints: bits wanted for each component */
    G_TEXTURE_DATA = 11             /* pointer to new texels */
};

enum {
    G_TEXTURE_NEAREST_MODE,
    G_TEXTURE_LINEAR_MODE,
    G_TEXTURE_NEAREST_MIPMAP_NEAREST_MODE,
    G_TEXTURE_LINEAR_MIPMAP_NEAREST_MODE,
    G_TEXTURE_NEAREST_MIPMAP_LINEAR_MODE,
    G_TEXTURE_LINEAR_MIPMAP_LINEAR_MODE
};

enum {
    G_TEXTURE_CLAMP,
    G_TEXTURE_REPEAT,
    G_TEXTURE_EDGE_CLAMP,
    G_TEXTURE_BORDER_CLAMP,
    G_TEXTURE_BEST_CLAMP
};

/* How the texture's colours and those of the patch are combined. */
enum {
    G_TEXTURE_DECAL_MODE,
    G_TEXTURE_BLEND_MODE,
    G_TEXTURE_MODULATE_MODE,
    G_TEXTURE_REPLACE_MODE,
    G_TEXTURE_ADD_MODE
};

/* The flags given when a texture is made. */
enum {
    TEXTURE_KEEPS_DATA = 1,    /* the entry keeps a copy of the texels */
    TEXTURE_USES_LISTS = 2,    /* the device caches what it sent in command lists */
    TEXTURE_FLOAT_AS_CHAR = 8, /* texels given as floats are kept as unsigned char */
    TEXTURE_IS_PROXY = 16,     /* asks only whether the device could hold the texture */
    TEXTURE_USES_OBJECT = 32   /* the device caches what it sent in a texture object */
};

enum {
    TEXTURE_BEGUN = 1, /* between the device's begin_texture and end_texture */
    TEXTURE_IS_CHILD = 2,
    TEXTURE_HAS_COLORMAP = 4,
    TEXTURE_DEFAULT_COLORMAP = 8,
    TEXTURE_SIZE_IDENTITY = 16,   /* the size matrix is the identity */
    TEXTURE_MATRIX_IDENTITY = 32, /* the texture matrix is the identity */
    TEXTURE_RESIZED = 64          /* the device has not sent the whole image in this size yet */
};

/* What the device has to do about the parameters, the image, the matrix or the colour map. */
enum {
    TEXTURE_RELOAD = 1, /* it changed: send it */
    TEXTURE_REPLAY = 2, /* another texture was in use: replay it from the cache */
    TEXTURE_RECORD = 4  /* record while sending */
};

/* The matrices hold their 16 numbers column by column, as OpenGL takes them: a translation stands
 * in the last four. */
typedef struct TEXTURE_ENTRY {
    int reserved;
    char *owner;
    char *label;
    int flags;
    int state;
    int parameters_outdated;
    int image_outdated;
    int matrix_outdated;
    int colormap_outdated;

    int dimension;
    int width, height, depth;
    int border;          /* texels around the image, 0 or 1 */
    int format;          /* as the device holds the texels */
    int internal_format; /* the device's own code */
    int user_format;     /* as the caller passes them */
    int type;
    int user_type;
    void *context;
    void *data; /* copy of the texels in the padded size, or NULL */
    int components;

    int min_filter, mag_filter;
    int wrap_x, wrap_y, wrap_z;
    VEC4 border_color;
    VEC4 env_color;
    int mode;

    int handle; /* the entry's own index, -1 when it is free */
    int parent; /* -1 unless the texture shares the texels of another one */
    int *children;
    int child_count, child_capacity;
    VEC3 child_low, child_high;

    int padded_width, padded_height, padded_depth; /* powers of two */
    int texel_size;                                /* bytes */
    long data_size;                                /* bytes of the padded image with its border */
    MATRIX44 size_matrix;                          /* from the user's size to the padded one */
    MATRIX44 parent_matrix;
    MATRIX44 texture_matrix;
    MATRIX44 combined_matrix; /* first the texture matrix, then the size matrix */

    int parameter_list, image_list, matrix_list, colormap_list; /* the device's caches, 0 is none */
    int texture_object;

    int colormap_type;
    int colormap_entries; /* of each channel, a power of two */
    int colormap_bytes;
    float *colormap_red, *colormap_green, *colormap_blue, *colormap_alpha;
} TEXTURE_ENTRY;

ZL_VARIABLE(TEXTURE_ENTRY *, g_global_textures); /* indexed by handle; entry 0 is never used */
ZL_VARIABLE(int, global_texture_count);
ZL_VARIABLE(int, g_texture_current_handle); /* the texture that the device has bound, or -1 */
ZL_VARIABLE(int, g_glbl_previous_texture);
/* The texels to be sent for the current texture, or NULL. */
ZL_VARIABLE(void *, g_texture_current_data);
/* The bytes of a number by data type, and the numbers in a texel by colour format. */
extern const int data_format_size[8] ZL_SYMBOL(data_format_size);
extern const int color_format_size[9] ZL_SYMBOL(color_format_size);

/* An invalid handle gives 0, or -1 where a handle is answered. */
int g_texture_get_handle(void);
int g_texture_init_texture(int handle, int dimension, int width, int height, int depth, int border,
                           int components, int format, int user_format, int type, int user_type,
                           void *context, int flags, const void *data);
int g_texture_remove_handle(int handle, void (*release)(int handle));
int g_texture_check_handle(int handle);
int g_texture_get_phys_handle(int handle);
int g_texture_next_handle(int handle);
int g_texture_prev_handle(int handle);
void g_texture_set_label(int handle, const char *owner, const char *label);
int g_texture_set_parent(int child, int parent, const VEC3 low, const VEC3 high);

/* The smallest power of two that is not below n. */
int get_min_2_pot(int n);
int g_texture_calc_texture_size(int handle);
/* Answers 1 and a copy of the image in its padded size, to be freed with the entry's data_size, or
 * 0 when the image needs no padding. */
int g_texture_reshape(int handle, const void *data, void **out);

/* `entries` are `count` times red, green, blue and alpha; count 0 gives the default map. */
int g_texture_set_colormap(int handle, int count, int type, const void *entries);

/* Gets (1), sets (2) or turns, moves and scales (6 to 11) the texture matrix. */
int g_texture_transform(int type, int handle, double *data);
void g_texture_build_matrix(int handle);
int g_texture_matrix_changed(void);

int g_texture_set_current_texture(int handle);
int g_texture_get_current_texture(void);
int g_texture_is_current_texture(int handle);
void g_texture_invalidate_current_texture(void);

/* Sets one attribute; the values follow as the attribute's list says. */
int g_texture_set_attribute(GRAPHICDEVICE *dev, int function, int handle, ...);
/* A new texture of the device with the texels of another one, converted. */
int g_texture_copy(GRAPHICDEVICE *dev, int handle, int components, int format, int type);

/* A new block of width * height * depth texels in another format and type, or NULL. Colour indices
 * are never converted. */
void *g_texture_convert(int width, int height, int depth, int src_components, int dst_components,
                        int src_format, int dst_format, int src_type, int dst_type,
                        const void *data);
/* New blocks of the entry's data_size. */
unsigned short *g_texture_cnv_float_to_unsigned_short(int handle, const float *src);
unsigned char *g_texture_cnv_float_to_unsigned_char(int handle, const float *src);
/* A ramp between four corner colours of `components` numbers, row after row. */
float *g_texture_color_transition(int width, int height, int components, const double *c00,
                                  const double *c10, const double *c01, const double *c11);

ZL_END_C
#endif
