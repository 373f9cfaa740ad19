/* Lists of values of one dimension, such as one for each vertex of a client's mesh. GenData reaches
 * them only through its routines; FloatData keeps them as floats and CharData as bytes. They can be
 * copied, stored, and interpolated in a time series.
 *
 *     GENDATA *data = ZOLPA (FloatData, "new-instance") ("velocity");
 *     ZOLPA (data, "set-dim-of-value") (3);
 *     ZOLPA (data, "list-alloc") (n);
 *     data->set_number_of_values(data, n);
 *     data->set_comp(data, 0, 2, 9.81);
 */
#ifndef ZOLPA_MESH_GENDATA_H
#define ZOLPA_MESH_GENDATA_H

#include "zolpa/kernel/tree_object.h"

ZL_BEGIN_C

typedef struct GENDATA GENDATA;

/* The routines that return no number answer 1, or 0 on failure. They don't check their indices. A
 * subclass needs get_value, set_value, "list-alloc" and "set-dim-of-value" of its own. */
#define GENDATA_FIELDS                                                                             \
    INSTANCE_FIELDS                                                                                \
    int (*get_dimension_of_value)(GENDATA *);                                                      \
    int (*get_number_of_values)(GENDATA *);                                                        \
    int (*set_number_of_values)(GENDATA *, int number);                                            \
    int (*get_value)(GENDATA *, int entry, double *components);                                    \
    int (*set_value)(GENDATA *, int entry, const double *components);                              \
    double (*get_comp)(GENDATA *, int entry, int component);                                       \
    int (*set_comp)(GENDATA *, int entry, int component, double value);                            \
    double (*get_nth_val)(GENDATA *, int n); /* counts the components of all entries */            \
    int (*set_nth_val)(GENDATA *, int n, double value);                                            \
    int value_size; /* bytes of a component */                                                     \
    int dimension_of_value;                                                                        \
    int number_of_values;                                                                          \
    int max_number_of_values;

struct GENDATA {
    GENDATA_FIELDS
};

/* Entry after entry. */
typedef struct FLOATDATA {
    GENDATA_FIELDS
    float *values;
} FLOATDATA;

/* Keeps the lowest eight bits of a value's whole part. */
typedef struct CHARDATA {
    GENDATA_FIELDS
    unsigned char *values;
} CHARDATA;

ZL_DECLARE_CLASS(GenData)
ZL_DECLARE_CLASS(FloatData)
ZL_DECLARE_CLASS(CharData)

ZL_END_C
#endif
