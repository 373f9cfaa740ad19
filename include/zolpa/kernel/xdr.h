/* Object files: graphs of objects in one portable file. Every object is stored once, with all that
 * it refers to, and comes back with the same sharing.
 *
 *     XDR *file = g_xdr_open_file("model.gr", omWrite | omPacked);
 *     int written = file && g_xdr_instance(file, &model);
 *     written = g_xdr_close_file(file) && written;
 *
 * A class takes part by answering "xdr", one method that both writes and reads its fields:
 *
 *     int version = 1;
 *     if (!g_xdr_version(xdrs, &version) || !g_xdr_superclass(xdrs, self) ||
 *         !xdr_double(xdrs, &self->radius) || !g_xdr_array(xdrs, &self->x, n, max, "double"))
 *         return NULL;
 *
 * Numbers are coded by the functions of <rpc/xdr.h>. One object file is open at a time. All calls
 * answer 1, or 0 after a report. */
#ifndef ZOLPA_XDR_H
#define ZOLPA_XDR_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

/* The stream of <rpc/xdr.h>, which is needed only where numbers are coded. */
typedef struct __rpc_xdr XDR;

enum { omRead = 1, omWrite = 2, omPacked = 4 };

/* Answers NULL when the file cannot be opened or is no object file. */
XDR *g_xdr_open_file(const char *path, int mode);
/* Answers 0 when a part of the file could not be written, or a packed file is damaged. */
int g_xdr_close_file(XDR *xdrs);

/* The same for a record stream of the caller's own. */
int g_xdr_start(XDR *xdrs);
int g_xdr_end(void);

/* Version and revision of the open file, -1 when there is none. */
int g_xdr_get_version(void);
int g_xdr_get_revision(void);

/* The version of the data that follow. Reading refuses one above the version passed in. */
int g_xdr_version(XDR *xdrs, int *version);

/* An object with all that it refers to. holder is the address of a pointer to it. When reading, an
 * object that the pointer already holds is read into. To write the object as an instance of one of
 * its superclasses, pass &g_class_cast_descriptor, holding that class and the holder. */
int g_xdr_instance(XDR *xdrs, void *holder);
/* The same where only an object of class isa is of use: an object of another class, which a damaged
 * file may name, is refused. */
int g_xdr_instance_of(XDR *xdrs, void *holder, CLASS *isa);
/* Within "xdr": what the superclass stores of the object, or the class in
 * &g_class_cast_descriptor. */
int g_xdr_superclass(XDR *xdrs, const void *object);

/* An array of which number of maximum elements are in use. holder is the address of the pointer to
 * it. Reading expects the numbers that were written; it fills the array that is there or supplies
 * one. An array that is written twice is stored once: see g_xdr_forget_array for temporary ones. */
int g_xdr_array(XDR *xdrs, void *holder, int number, int maximum, const char *type);
/* While reading: whether the array came to another holder before. Only the first one frees it. */
int g_xdr_is_shared_array(const void *array);
/* For an array that is freed or filled anew while the file is open: the next one at the same
 * address is another. */
void g_xdr_forget_array(const void *array);

/* A kernel string of at most 1024 characters, or NULL. */
int g_xdr_string(XDR *xdrs, char **text);
/* The name of a method, which objects keep as g_convert_method makes it. */
int g_xdr_method(XDR *xdrs, char **name);

/* Codes one element: any function of <rpc/xdr.h> or of this file, cast to this type. */
typedef int (*XDR_FILTER)(XDR *xdrs, void *element);

/* Makes an element type known to g_xdr_array and to lists. Built in are "char", "unsigned char",
 * "short", "unsigned short", "int", "unsigned int", "long", "unsigned long", "float", "double",
 * "INT2", "INT3", "INT4", "VEC2", "VEC3", "VEC4", "FVEC3", "MATRIX44", "REFINE2D", "REFINE3D",
 * "char *" and "INSTANCE *". */
int g_xdr_add_type(const char *name, int size, XDR_FILTER filter);

int g_xdr_int2(XDR *xdrs, int *vector);
int g_xdr_int3(XDR *xdrs, int *vector);
int g_xdr_int4(XDR *xdrs, int *vector);
int g_xdr_vec2(XDR *xdrs, double *vector);
int g_xdr_vec3(XDR *xdrs, double *vector);
int g_xdr_vec4(XDR *xdrs, double *vector);
int g_xdr_fvec2(XDR *xdrs, float *vector);
int g_xdr_fvec3(XDR *xdrs, float *vector);
int g_xdr_fvec4(XDR *xdrs, float *vector);
int g_xdr_matrix22(XDR *xdrs, MATRIX22 matrix);
int g_xdr_matrix33(XDR *xdrs, MATRIX33 matrix);
int g_xdr_matrix44(XDR *xdrs, MATRIX44 matrix);

/* The records of adaptive refinement: 7 bytes for a triangle, 9 for a tetrahedron. */
int g_xdr_refine2d(XDR *xdrs, void *refinement);
int g_xdr_refine3d(XDR *xdrs, void *refinement);

/* Array carries an array through an object file. Its name is the element type; it does not own the
 * elements. */
#define ARRAY_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    int number;                                                                                    \
    int maximum;                                                                                   \
    void *data;

typedef struct ARRAY {
    ARRAY_FIELDS
} ARRAY;

ZL_DECLARE_CLASS(Array)

ZL_END_C
#endif
