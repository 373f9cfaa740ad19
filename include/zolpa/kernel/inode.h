/* Dependency nodes: an object that depends on others is outdated when they change and brought up to
 * date before it is used.
 *
 * Objects are connected through named ports. The ingredient port of one object leads to the
 * dependent port of another: the first depends on the second. Clients build this with messages
 * ("connect", "attach", "add-update"), which every object answers. */
#ifndef ZOLPA_INODE_H
#define ZOLPA_INODE_H

#include "zolpa/kernel/object.h"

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

/* The flags of a port, and of each connection of a multi-port. */
enum {
    PORT_MULTI = 1,
    psReference = 2,  /* this connection holds a reference on the object on this side */
    PORT_CURRENT = 4, /* the object on the other side was fetched after its last change */
    psDisabled = 8    /* changes do not pass, and the object on the other side is not fetched */
};

/* A connection joins two ends: each is a single port, or an IMULTINODE of a multi-port. */
typedef struct PORT_END PORT_END;
struct PORT_END {
    int flags; /* with PORT_MULTI for an IMULTINODE */
    PORT_END *peer;
};

typedef struct PORT {
    int flags;
    union {
        PORT_END *peer;             /* of a single port, or NULL */
        struct G_LIST *connections; /* of a multi-port */
    };
    INODE *inode;
    char *name;
    CLASS *isa; /* what an ingredient port accepts; NULL for a dependent port */
} PORT;

typedef struct IMULTINODE {
    int flags;
    PORT_END *peer;
    PORT *port;
} IMULTINODE;

/* For an object that has a node. Both answer 1 on success. */
int g_do_outdate_instance(INSTANCE *object);
int g_do_update_instance(INSTANCE *object);

/* What the messages are made of. Ports are answered when they exist and fit, or else made. */
INODE *new_inode(void);
void delete_inode(INODE *inode);
PORT *new_port(int multi, INODE *inode, const char *name, CLASS *isa);
PORT *add_ingr_port(INSTANCE *object, const char *name, CLASS *isa, int multi);
PORT *add_dep_port(INSTANCE *object, const char *name, int multi);
int connect_ports(PORT *ingredient, int ingredient_flags, PORT *dependent, int dependent_flags);
void disconnect(PORT_END *end);
PORT *disconnect_port(PORT *port,
                      int is_ingredient); /* NULL, or the port when it holds references */
void delete_portlist(struct G_LIST *ports);

ZL_END_C
#endif
