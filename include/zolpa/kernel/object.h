/* Objects, classes and messages.
 *
 * An object is a record that begins with the fields of INSTANCE. A class is an object too: its
 * first field points to itself. Objects talk by sending messages: the receiver's class, or else its
 * superclasses, name the function that answers. */
#ifndef ZOLPA_OBJECT_H
#define ZOLPA_OBJECT_H

#include <stddef.h>

#include "zolpa/kernel/error.h"
#include "zolpa/kernel/memory.h"

ZL_BEGIN_C

typedef struct INSTANCE INSTANCE;
typedef struct CLASS CLASS;
typedef struct METHOD METHOD;
typedef struct INODE INODE;
struct G_LIST;
struct ADDON_OFFSET;

/* The function behind a method, before it is called with the method's own arguments. */
typedef void (*ZL_CODE)(void);

/* A subclass's record repeats its superclass's fields through one macro and adds its own:
 *
 *     #define SPHERE_FIELDS INSTANCE_FIELDS double radius;
 *     typedef struct SPHERE { SPHERE_FIELDS } SPHERE;
 */
#define INSTANCE_FIELDS                                                                            \
    CLASS *isa;     /* the object's class */                                                       \
    char *name;     /* its own kernel string, never NULL */                                        \
    INSTANCE *next; /* the instances of one class form a list, the newest first */                 \
    INSTANCE *previous;                                                                            \
    INODE *inode; /* links to other objects, or NULL */                                            \
    int refcount; /* holders beyond the creator */

struct INSTANCE {
    INSTANCE_FIELDS
};

enum {
    CLASS_STATIC = 1,        /* declared in a source file: the record is never freed */
    CLASS_UNTRACED = 2,      /* left out of the trace of sends */
    CLASS_INODE_UNTRACED = 4 /* left out of the trace of updates */
};

struct CLASS {
    CLASS *isa; /* this record itself */
    const char *name;
    CLASS *superclass; /* NULL for Root */
    CLASS *first_subclass;
    CLASS *next_sibling;
    INSTANCE *first_instance;
    METHOD *methods;         /* tree of the class's own methods */
    METHOD *cached_method;   /* what the last send to this class found, */
    const char *cached_name; /* and the text by which it was found */
    int flags;
    int instance_size;
    METHOD **method_table; /* the own methods by their codes, made by the first coded lookup */
    int method_table_size;
    struct G_LIST *own_addons;
    struct G_LIST *used_addons;
    int addon_offset_count;
    struct ADDON_OFFSET *addon_offsets;
};

enum {
    METHOD_STATIC = 1,   /* declared in a source file: the record is never freed */
    METHOD_OUTDATES = 2, /* after the call, what depends on the receiver is outdated */
    METHOD_UPDATES = 4   /* before the call, the receiver is brought up to date */
};

struct METHOD {
    METHOD *left;
    METHOD *right;
    short balance;
    const char *name;
    CLASS *isa; /* the defining class */
    ZL_CODE function;
    int name_length;
    int flags;
    int code;           /* number of the name, 0 until the method is in its class's table */
    unsigned signature; /* which arguments are doubles, see send.h; 0 when not known */
    METHOD *next_in_bucket;
};

typedef struct CALL_FRAME CALL_FRAME;
struct CALL_FRAME {
    CALL_FRAME *next;   /* the older frame */
    INSTANCE *receiver; /* NULL once the object is freed */
    METHOD *method;
    int started;
    int update_failed; /* the receiver could not be brought up to date before the call */
    int pooled;        /* kept when the method ends: the older frame lies right before it */
    int followed;      /* the frame for the next send lies right behind it */
};

/* Every class has a variable of its own name that points to its record. */
#define ZL_DECLARE_CLASS(Class)                                                                    \
    ZL_VARIABLE(CLASS, Class##_record);                                                            \
    ZL_VARIABLE(CLASS *, Class);

ZL_DECLARE_CLASS(Root)

/* A receiver that sends to `object` as if it were an instance of its superclass `isa`. */
typedef struct CLASS_CAST {
    CLASS *isa;
    INSTANCE *object;
} CLASS_CAST;
ZL_VARIABLE(CLASS_CAST, g_class_cast_descriptor);

/* Finds the function that answers a message. form is '"' when the name is a string literal.
 * Always answers a function that can be called. */
ZL_CODE zolpa(const void *receiver, const char *name, int form);

/* Whether "()" means no arguments, and "(...)" any. Compilers did so before C23 had its number. */
#if defined(__STDC_VERSION__) && __STDC_VERSION__ > 201710L
#    if defined(__clang__) ? __clang_major__ >= 16 : __GNUC__ >= 13
#        define ZL_C23_PROTOTYPES
#    endif
#endif

/* ZOLPA (receiver, "name") (arguments ...) sends a message from C. Pass NULL, never 0, for a
 * pointer, and 12.0, never 12, for a double. C++ code uses zl::send, which checks this. */
#if defined(__cplusplus) || defined(ZL_C23_PROTOTYPES)
typedef void *(*ZL_ANY_CODE)(...);
#else
typedef void *(*ZL_ANY_CODE)();
#    if defined(__clang__) && __clang_major__ >= 15
/* Before C23 only a function without a prototype takes any arguments. The warning about such a call
 * belongs to the client's line, so that it must stay off there. */
#        pragma clang diagnostic ignored "-Wdeprecated-non-prototype"
#    endif
#endif
#define ZOLPA(receiver, name) ((ZL_ANY_CODE)zolpa((receiver), (name), #name[0]))

/* The first and the last statement of every method written in C. start_method answers the receiver,
 * or NULL when it is of the wrong kind: 1 allows classes, 2 instances, 3 both. */
void *start_method(int kinds) ZL_NOTHROW;
void end_method(const void *result) ZL_NOTHROW;

ZL_VARIABLE(CALL_FRAME *, zolpa_stack);
ZL_VARIABLE(int, g_trace);              /* print every send, method start and end */
ZL_VARIABLE(int, g_inode_trace);        /* print every update and outdate */
ZL_VARIABLE(int, g_const_meth_hashing); /* find literal names by their address */
ZL_VARIABLE(int, zolpa_universal_mode); /* forward unanswered messages to "universal" */

METHOD *_find_method(CLASS *isa, CLASS *start, const char *name);
const char *g_active_method_info(int depth);
void zolpa_stack_invalid_object(const void *object);
void g_method_error_hook(void);

/* Names that objects keep for later sends are stored with their code in front. */
char *g_convert_method(const char *name);
const char *g_strip_method(const char *name);
int g_get_string_mhcode(const char *name);
void g_flush_const_method_cache(void);

int g_has_superclass(const void *object, const CLASS *isa);
int g_is_subclass_of(const CLASS *isa, const CLASS *superclass);
int g_is_kind_of(const void *object, const void *class_or_addon);

/* Appends the instances of a class and of all classes below it. NULL makes a new list. */
struct G_LIST *g_get_all_instances(CLASS *isa, struct G_LIST *list);

/* A new list of the names of the class's own methods, in the order of strcmp. */
struct G_LIST *get_method_list(const CLASS *isa);

/* Draws the edges of the object's bounding box on the standard graphic device. */
void g_show_bnd_box(const void *object);

ZL_END_C

#ifdef __cplusplus
#    include "zolpa/kernel/send.h"
#endif
#endif
