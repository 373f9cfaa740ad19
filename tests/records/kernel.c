#include "record.h"

#include <zolpa.h>

FIELD(INSTANCE, next)
FIELD(INSTANCE, refcount)

FIELD(CLASS, flags)
FIELD(CLASS, method_table)
FIELD(CLASS, addon_offsets)

FIELD(METHOD, balance)
FIELD(METHOD, name)
FIELD(METHOD, flags)
FIELD(METHOD, next_in_bucket)

FIELD(CALL_FRAME, method)
FIELD(CALL_FRAME, pooled)
FIELD(CLASS_CAST, object)

FIELD(G_LIST, type)
FIELD(G_LIST, capacity)
FIELD(G_LIST_NODE, data)

FIELD(INODE, ingredients)
FIELD(INODE, updates)
FIELD(PORT, peer)
FIELD(PORT, connections)
FIELD(PORT, isa)
FIELD(PORT_END, peer)
FIELD(IMULTINODE, port)

FIELD(ADDON, owner)
FIELD(ADDON, share)
FIELD(ADDON_METHOD, declared)
FIELD(ADDON_USE, extra_uses)
FIELD(ADDON_OFFSET, offset)

FIELD(COMPLEX, im)
