/* Resource files, from which every class reads its settings.
 *
 * A class lists its settings in the method "get-rclist", asks for its section of the files with
 * g_resourcedev_parse (object, "/Section"), and gets every value of the section by the message
 * "resource" (item, list), which as a rule hands it on to g_resourcelist_find. */
#ifndef ZOLPA_RCDEV_H
#define ZOLPA_RCDEV_H

#include "zolpa/kernel/device.h"
#include "zolpa/kernel/list.h"

ZL_BEGIN_C

/* The types of settings and of values. Files hold ints, doubles, strings and groups. */
enum { RC_INT, RC_FLOAT, RC_DOUBLE, RC_STRING, RC_GROUP, RC_REGEXP };

/* RcFileNames holds RC_SOURCE records, RcPathStack RC_LEVEL records. */
#define RESOURCEDEV_FIELDS                                                                         \
    DEVICE_FIELDS                                                                                  \
    char *text; /* all sources joined, or NULL */                                                  \
    long text_length;                                                                              \
    G_LIST *sources;                                                                               \
    G_LIST *levels; /* the parses in progress, the innermost first */                              \
    int includes;   /* INCLUDE statements met since the outermost parse began, */                  \
    int reports;    /* and errors found */

typedef struct RESOURCEDEV {
    RESOURCEDEV_FIELDS
} RESOURCEDEV;

ZL_DECLARE_CLASS(ResourceDev)

typedef struct RC_SOURCE {
    char *name; /* a file, or "sym: " and the name of a text given directly */
    long start; /* where its piece of the text begins */
    long length;
} RC_SOURCE;

/* One "parse" in progress. */
typedef struct RC_LEVEL {
    char *path;   /* of the section, from '/' to '/' */
    long cursor;  /* position in the text */
    char *method; /* what the receiver is sent */
    int found;    /* the walk has been inside the section */
    int error;
    RESOURCEDEV *device;
    void *data; /* passed through to the receiver */
} RC_LEVEL;

/* One value, as the receiver gets it. Identifier and value last until its method returns. */
typedef struct RC_ITEM {
    RESOURCEDEV *device;
    const char *identifier;
    void *value; /* address of an int or a double, a string, or NULL for a group */
    int type;
    int index;     /* place in the list of values, from 0 */
    int count;     /* 1 */
    int continued; /* a comma follows the value */
} RC_ITEM;

/* One setting: a variable that takes the value of its identifier. */
typedef struct RC_ENTRY {
    char *identifier;
    void *variable; /* a string variable holds a kernel string or NULL */
    int type;
    int count; /* 1 */
} RC_ENTRY;

/* Adds a setting to a list, or to a new one when the list is NULL. Answers the list. */
G_LIST *g_rclist_add(G_LIST *list, const char *identifier, void *variable, int type);
void g_remove_resourcelist(G_LIST *list);
void g_resourcelist_print(G_LIST *list);

/* Gives the value to the setting of its name: 1 when there is one. Sets *error, after a report,
 * when the value does not fit; does nothing when *error is already set. */
int g_resourcelist_find(G_LIST *list, const RC_ITEM *item, int *error);

/* Reads a section of the standard device's text for an object or a class. */
void g_resourcedev_parse(const void *object, const char *section);

/* Reports an item that no setting took. */
void g_resourcedev_not_found(const void *receiver, const RC_ITEM *item);

const char *g_decl_fmt_to_str(int type);

ZL_END_C
#endif
