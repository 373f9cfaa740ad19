// What the files of the dependency nodes share: ports, their ends and their owners.
#pragma once

#include "kernel/containers/list.hh"
#include "zolpa/kernel/inode.h"

namespace zl
{

inline PORT_END *as_end(void *port_or_multinode)
{
    return static_cast<PORT_END *>(port_or_multinode);
}

inline PORT *port_of(PORT_END *end)
{
    return end->flags & PORT_MULTI ? reinterpret_cast<IMULTINODE *>(end)->port
                                   : reinterpret_cast<PORT *>(end);
}

inline INSTANCE *owner_of(PORT_END *end)
{
    return port_of(end)->inode->instance;
}

// Every connection of a port; for a single port the port itself, connected or not.
template <class Function> void for_each_end(PORT *port, Function function)
{
    if (port->flags & PORT_MULTI)
        for (PORT_END *end : entries<PORT_END>(port->connections)) function(end);
    else
        function(as_end(port));
}

// The first connection of a port, or NULL.
inline PORT_END *first_end(PORT *port)
{
    if (port->flags & PORT_MULTI)
        return port->connections->head ? as_end(port->connections->head->data) : nullptr;
    return port->peer ? as_end(port) : nullptr;
}

inline bool holds_references(PORT *port)
{
    bool held = port->flags & psReference;
    for_each_end(port, [&](PORT_END *end) { held |= (end->flags & psReference) != 0; });
    return held;
}

// Sets the flags of an ingredient multi-port from those of its connections.
void summarise(PORT *port);

bool ensure_inode(INSTANCE *object);

// The ports of one side: &INODE::ingredients or &INODE::dependents.
using Side = G_LIST *INODE::*;

// NULL when the object has no such port, or no node at all.
PORT *find_port(const INSTANCE *object, Side side, const char *name);
void delete_port(PORT *port); // which is not connected and in no list

} // namespace zl
