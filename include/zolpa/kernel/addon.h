/* Add-ons: data and methods that several classes share without a common superclass.
 *
 * A class that uses an add-on keeps a block of its data inside every instance, at an offset of its
 * own, and answers its methods. These find their data with g_get_addon_variables. */
#ifndef ZOLPA_ADDON_H
#define ZOLPA_ADDON_H

#include "zolpa/kernel/list.h"

ZL_BEGIN_C

typedef struct ADDON ADDON;

#define ADDON_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    CLASS *owner;     /* the class that made it; only this one and those below may use it */       \
    G_LIST *methods;  /* of ADDON_METHOD */                                                        \
    G_LIST *classes;  /* that use it */                                                            \
    G_LIST *children; /* add-ons whose parent it is */                                             \
    int data_size;    /* bytes in every instance of these classes */                               \
    ADDON *parent;                                                                                 \
    ADDON *root; /* the add-on whose data it works on: itself, or the one that it shares with */   \
    int share;   /* uses its parent's data instead of its own */

struct ADDON {
    ADDON_FIELDS
};

ZL_DECLARE_CLASS(Addon)

typedef struct ADDON_METHOD {
    char *name;
    ZL_CODE function;
    G_LIST *classes;        /* that answer it */
    const METHOD *declared; /* its flags and arguments; NULL when it was added at run time */
} ADDON_METHOD;

/* What a class keeps about an add-on that it uses. */
typedef struct ADDON_USE {
    ADDON *addon;
    int extra_uses; /* beyond the first */
} ADDON_USE;

typedef struct ADDON_OFFSET {
    ADDON *addon;
    int offset; /* of the data, from the start of an instance */
} ADDON_OFFSET;

/* The add-on's data inside an instance, or NULL. */
void *g_get_addon_variables(const void *instance, ADDON *addon);

/* 0 for an add-on without data, -1 after a report. */
int g_get_addon_offset(CLASS *isa, ADDON *addon);

/* Whether the object's class, or one above it, uses the add-on. */
int g_uses_addon(const void *object, const ADDON *addon);

ZL_END_C
#endif
