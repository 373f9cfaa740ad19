/* Growable arrays of ints, points and objects, with a flag word for every entry. A new list is
 * empty; "list-alloc" (maximum) gives it room, and the client fills the arrays and sets the number.
 */
#ifndef ZOLPA_VALUE_LISTS_H
#define ZOLPA_VALUE_LISTS_H

#include "zolpa/kernel/tree_object.h"

ZL_BEGIN_C

typedef struct LIST_OF_INT {
    INSTANCE_FIELDS
    int number;  /* entries in use */
    int maximum; /* slots of both arrays */
    int *flags;
    int *data;
} LIST_OF_INT;

typedef struct LIST_OF_VEC3 {
    INSTANCE_FIELDS
    int number;
    int maximum;
    int *flags;
    VEC3 *data;
} LIST_OF_VEC3;

typedef struct LIST_OF_VEC4 {
    INSTANCE_FIELDS
    int *flags;
    int maximum;
    int number;
    VEC4 *data;
} LIST_OF_VEC4;

/* A set of objects that can be displayed, interpolated, copied and stored like one. It owns its
 * entries, and forwards to the active ones what it does not understand. */
enum { LIST_ENTRY_ACTIVE = 1 };

typedef struct LIST_OF_INST {
    INSTANCE_FIELDS
    int number;
    int maximum;
    int *flags;
    INSTANCE **entries; /* may be NULL */
} LIST_OF_INST;

ZL_DECLARE_CLASS(List_Of_Int)
ZL_DECLARE_CLASS(List_Of_Vec3)
ZL_DECLARE_CLASS(List_Of_Vec4)
ZL_DECLARE_CLASS(List_Of_Inst)

ZL_END_C
#endif
