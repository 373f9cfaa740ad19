/* Dependency nodes: an object that depends on others is outdated when they change and brought up to
 * date before it is used. */
#ifndef ZOLPA_INODE_H
#define ZOLPA_INODE_H

#include "zolpa/object.h"

ZL_BEGIN_C

enum { INODE_UP_TO_DATE = 1, INODE_UPDATING = 2, INODE_DELETING = 4 };

struct INODE {
    INSTANCE *instance;
    int refcount; /* references held on the object through its connections */
    int flags;
    struct G_LIST *ingredients; /* ports to the objects that this one depends on */
    struct G_LIST *dependents;  /* ports to the objects that depend on this one */
    struct G_LIST *updates;     /* names of the methods that bring the object up to date */
};

int g_do_outdate_instance(INSTANCE *object);
int g_do_update_instance(INSTANCE *object);

ZL_END_C
#endif
