// The messages by which an object asks for its ingredients, and what it may ask about its ports.
#include <cstdio>
#include <deque>

#include "kernel/inodes/inode.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"

using namespace zl;

namespace
{

bool is_multi(PORT *port)
{
    return port->flags & PORT_MULTI;
}

bool is_outdated(const INSTANCE *object)
{
    return object->inode && !(object->inode->flags & (INODE_UP_TO_DATE | INODE_UPDATING));
}

// Whether an ingredient's end is still there after others have had their say.
bool has_end(const INSTANCE *object, const PORT_END *end)
{
    bool found = false;
    if (object->inode)
        for (PORT *port : entries<PORT>(object->inode->ingredients))
            for_each_end(port, [&](PORT_END *one) { found |= one == end && one->peer; });
    return found;
}

// The object at the other side of an ingredient's end, brought up to date; NULL when that fails.
INSTANCE *fetch(INSTANCE *self, PORT_END *end)
{
    Held held(self);
    INSTANCE *object = owner_of(end->peer);
    if (is_outdated(object)) {
        fprintf(stderr, "\tupdate instance \"%s\" (%s)\n", object->name, object->isa->name);
        if (!g_do_update_instance(object) || !has_end(self, end)) return nullptr;
    }
    end->flags |= PORT_CURRENT;
    if (end->flags & PORT_MULTI) summarise(port_of(end));
    return object;
}

// NULL when the object has no such ingredient port or, after a report, when it is a single one.
PORT *find_multi_port(const INSTANCE *object, const char *name, const char *function)
{
    PORT *port = find_port(object, &INODE::ingredients, name);
    if (!port || is_multi(port)) return port;
    fprintf(stderr, "%s: called on singleport\n", function);
    return nullptr;
}

// Answers "get-first-ingr" and "get-next-ingr".
void *fetch_from_multi(const char *name, void *step(G_LIST *), const char *function,
                       const char *failed)
{
    ZL_RECEIVER(INSTANCE);
    PORT *port = find_multi_port(self, name, function);
    if (!port) return self.done(nullptr);
    void *end = port->flags & psDisabled ? nullptr : step(port->connections);
    if (!end) return self.done(nullptr);
    INSTANCE *object = fetch(self, as_end(end));
    return object ? self.done(object) : self.fail(failed);
}

// Answers "first-outdated-ingr" and "next-outdated-ingr". The list's position stays at the
// connection found, where the next search goes on.
void *find_outdated(const char *name, void *step(G_LIST *), const char *function)
{
    ZL_RECEIVER(INSTANCE);
    if (step == g_list_first) ensure_inode(self);
    PORT *port = find_multi_port(self, name, function);
    if (!port) return self.done(nullptr);
    void *end = step(port->connections);
    while (end && as_end(end)->flags & PORT_CURRENT) end = g_list_next(port->connections);
    return self.done(end ? owner_of(as_end(end)->peer) : nullptr);
}

// Answers the questions that report a missing port.
void *ask_port(Side side, const char *name, bool question(PORT *), const char *missing)
{
    ZL_RECEIVER(INSTANCE);
    ensure_inode(self);
    PORT *port = find_port(self, side, name);
    if (!port) return self.fail(missing);
    return self.done_if(question(port));
}

bool is_connected(PORT *port)
{
    return first_end(port) != nullptr;
}

} // namespace

// ---- ingredients

/// Returns the object at a port of "add-ingr" or "connect", brought up to date, or NULL. It is not
/// the caller's.
extern "C" void *root_get_ingr(const char *name)
{
    ZL_RECEIVER(INSTANCE);
    PORT *port = find_port(self, &INODE::ingredients, name);
    if (port && is_multi(port)) {
        fprintf(stderr, "root_get_ingr: called on multiport\n");
        return self.done(nullptr);
    }
    if (!port || !port->peer || port->flags & psDisabled) return self.done(nullptr);
    INSTANCE *object = fetch(self, as_end(port));
    return object ? self.done(object) : self.fail("get-ingr: update on instance failed");
}
ZL_METHOD(Root, "get-ingr", root_get_ingr, 0);

/// Returns the first object at a port of "add-multi-ingr", brought up to date, or NULL.
extern "C" void *root_get_first_ingr(const char *name)
{
    return fetch_from_multi(name, g_list_first, "root_get_first_ingr",
                            "get-first-ingr: update on instance failed");
}
ZL_METHOD(Root, "get-first-ingr", root_get_first_ingr, 0);

/// Returns the next object after that of "get-first-ingr", brought up to date, or NULL.
extern "C" void *root_get_next_ingr(const char *name)
{
    return fetch_from_multi(name, g_list_next, "root_get_next_ingr",
                            "get-next-ingr: update on instance failed");
}
ZL_METHOD(Root, "get-next-ingr", root_get_next_ingr, 0);

/// Brings all objects up to date that this one depends on.
extern "C" void *root_update_all()
{
    ZL_RECEIVER(INSTANCE);
    if (!self->inode) return self.done();
    std::deque<Held> outdated;
    for (PORT *port : entries<PORT>(self->inode->ingredients)) {
        if (port->flags & PORT_CURRENT) continue;
        for_each_end(port, [&](PORT_END *end) {
            if (!end->peer) return;
            end->flags |= PORT_CURRENT;
            outdated.emplace_back(owner_of(end->peer));
        });
        port->flags |= PORT_CURRENT;
    }
    for (const Held &ingredient : outdated)
        if (ingredient && is_outdated(ingredient)) g_do_update_instance(ingredient);
    return self.done(zolpa_stack->receiver);
}
ZL_METHOD(Root, "update-all", root_update_all, 0);

// ---- what is out of date

/// Returns the receiver when it is out of date, and otherwise NULL.
extern "C" void *root_is_outdated()
{
    ZL_RECEIVER(INSTANCE);
    if (!ensure_inode(self)) return self.done(nullptr);
    return self->inode->flags & INODE_UP_TO_DATE ? self.done(nullptr) : self.done();
}
ZL_METHOD(Root, "is-outdated", root_is_outdated, 0);

/// Returns the object at a port of "add-ingr" or "connect" when it was not fetched since it changed
/// last, and otherwise NULL.
extern "C" void *root_ingr_is_outdated(const char *name)
{
    ZL_RECEIVER(INSTANCE);
    ensure_inode(self);
    PORT *port = find_port(self, &INODE::ingredients, name);
    if (!port || is_multi(port))
        return self.fail("Root ingr-is-outdated: no single port for given id available.");
    if (port->flags & PORT_CURRENT || !port->peer) return self.done(nullptr);
    return self.done(owner_of(port->peer));
}
ZL_METHOD(Root, "ingr-is-outdated", root_ingr_is_outdated, 0);

/// Returns the first object at a port of "add-multi-ingr" that was not fetched since it changed
/// last, or NULL.
extern "C" void *root_first_outdated_ingr(const char *name)
{
    return find_outdated(name, g_list_first, "root_first_outdated_ingr");
}
ZL_METHOD(Root, "first-outdated-ingr", root_first_outdated_ingr, 0);

/// Returns the next object after that of "first-outdated-ingr" that was not fetched since it
/// changed last, or NULL.
extern "C" void *root_next_outdated_ingr(const char *name)
{
    return find_outdated(name, g_list_next, "root_next_outdated_ingr");
}
ZL_METHOD(Root, "next-outdated-ingr", root_next_outdated_ingr, 0);

// ---- what a port is like

/// Returns the receiver when there is an object at this port, and otherwise NULL. A port for any
/// number does not count.
extern "C" void *root_has_ingr(const char *name)
{
    ZL_RECEIVER(INSTANCE);
    PORT *port = find_port(self, &INODE::ingredients, name);
    return self.done_if(port && !is_multi(port) && port->peer);
}
ZL_METHOD(Root, "has-ingr", root_has_ingr, 0);

/// Returns the receiver when it depends on any object through this port, and otherwise NULL.
extern "C" void *root_ingr_is_connected(const char *name)
{
    return ask_port(&INODE::ingredients, name, is_connected,
                    "Root ingr-is-connect: port no present.");
}
ZL_METHOD(Root, "ingr-is-connected", root_ingr_is_connected, 0);

/// Returns the receiver when any object depends on it through this port, and otherwise NULL.
extern "C" void *root_dep_is_connected(const char *name)
{
    return ask_port(&INODE::dependents, name, is_connected,
                    "Root dep-is-connected: port no present.");
}
ZL_METHOD(Root, "dep-is-connected", root_dep_is_connected, 0);

/// Returns the receiver when the port is one of "add-multi-ingr", and otherwise NULL.
extern "C" void *root_ingr_is_multiingr(const char *name)
{
    return ask_port(&INODE::ingredients, name, is_multi,
                    "Root ingr-is-mutliingr: port no present.");
}
ZL_METHOD(Root, "ingr-is-multiingr", root_ingr_is_multiingr, 0);

/// Returns the receiver when the port is one of "add-multi-dep", and otherwise NULL.
extern "C" void *root_dep_is_multidep(const char *name)
{
    return ask_port(&INODE::dependents, name, is_multi, "Root dep-is-multidep: port not present.");
}
ZL_METHOD(Root, "dep-is-multidep", root_dep_is_multidep, 0);
