// Dependency nodes: the ports and connections between objects, and how a change runs along them.
#include "zolpa/kernel/inode.h"

#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "kernel/inodes/inode.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/held.hh"
#include "kernel/system/text.hh"

using namespace zl;

namespace
{

template <class Record> Record *new_record(const Record &content)
{
    auto *record = static_cast<Record *>(g_mem_alloc(sizeof(Record)));
    if (record) *record = content;
    return record;
}

// Changes do not pass a disabled end. Otherwise the object on the other side has to fetch the
// changed one anew, and is outdated itself.
bool outdate_through(PORT_END *end)
{
    if (end->flags & psDisabled) end->flags &= ~PORT_CURRENT;
    PORT_END *peer = end->flags & psDisabled ? nullptr : end->peer;
    if (!peer) return true;
    peer->flags &= ~PORT_CURRENT;
    port_of(peer)->flags &= ~PORT_CURRENT;
    INSTANCE *dependent = owner_of(peer);
    return !dependent->inode || g_do_outdate_instance(dependent);
}

// Takes the connection away from one end. The end of a multi-port ceases to exist.
void release(PORT_END *end)
{
    end->peer = nullptr;
    end->flags = (end->flags & ~psReference) | PORT_CURRENT;
    if (!(end->flags & PORT_MULTI)) return;
    PORT *port = port_of(end);
    g_list_remove(port->connections, end);
    g_mem_free(end, sizeof(IMULTINODE));
    if (!port->isa) return;
    int disabled = port->flags & psDisabled;
    summarise(port);
    port->flags = (port->flags & ~psDisabled) | disabled;
}

// The end that a new connection takes: the port itself, or a new entry of a multi-port.
PORT_END *new_end(PORT *port)
{
    if (!(port->flags & PORT_MULTI)) return as_end(port);
    IMULTINODE *node = new_record<IMULTINODE>({PORT_MULTI, nullptr, port});
    if (!node) {
        error("new_imultinode: can't allocate memory");
        return nullptr;
    }
    if (g_list_add_tail(port->connections, node)) return as_end(node);
    error("new_imultinode: can't add imultinode to list");
    g_mem_free(node, sizeof *node);
    return nullptr;
}

void join(PORT_END *end, int flags, PORT_END *peer)
{
    end->peer = peer;
    end->flags = (end->flags & PORT_MULTI) | flags;
    if (!(flags & psReference)) return;
    owner_of(end)->inode->refcount++;
    owner_of(end)->refcount++;
}

// Breaks every connection of a port, after `prepare` has seen its end.
template <class Function> void break_connections(PORT *port, Function prepare)
{
    while (PORT_END *end = first_end(port)) {
        prepare(end);
        disconnect(end);
    }
}

} // namespace

bool zl::ensure_inode(INSTANCE *object)
{
    return object->inode || send(object, "create-inode");
}

void zl::delete_port(PORT *port)
{
    if (port->flags & PORT_MULTI) {
        if (port->connections->head) {
            error("delete_port: multi-port still connected");
            return;
        }
        send(port->connections, "delete");
    } else if (port->peer) {
        error("delete_port: port still connected");
        return;
    }
    g_strfree(port->name);
    g_mem_free(port, sizeof *port);
}

void zl::summarise(PORT *port)
{
    int any = 0, all = PORT_CURRENT | psDisabled;
    for (PORT_END *end : entries<PORT_END>(port->connections)) {
        any |= end->flags;
        all &= end->flags;
    }
    port->flags = PORT_MULTI | (any & psReference) | all;
}

PORT *zl::find_port(const INSTANCE *object, Side side, const char *name)
{
    if (!object->inode || !name) return nullptr;
    for (PORT *port : entries<PORT>(object->inode->*side))
        if (strcmp(port->name, name) == 0) return port;
    return nullptr;
}

// ---- a change, and what it makes necessary

int g_do_outdate_instance(INSTANCE *object)
{
    INODE *inode = object->inode;
    if (inode->flags & INODE_DELETING) {
        fprintf(stderr,
                "g_outdate_instance: isDeleting is set for instance \"%s\" of class %s, "
                "outdate ignored\n",
                object->name, object->isa->name);
        return error("");
    }
    // What is out of date already has told its dependents.
    if (inode->flags & INODE_UPDATING || !(inode->flags & INODE_UP_TO_DATE)) return 1;
    inode->flags &= ~INODE_UP_TO_DATE;
    bool passed = true;
    for (PORT *port : entries<PORT>(inode->dependents)) {
        if (port->flags & psDisabled) {
            for_each_end(port, [](PORT_END *end) { end->flags &= ~PORT_CURRENT; });
            port->flags &= ~PORT_CURRENT;
        } else {
            for_each_end(port, [&](PORT_END *end) { passed &= outdate_through(end); });
        }
    }
    return passed;
}

int g_do_update_instance(INSTANCE *object)
try {
    INODE *inode = object->inode;
    if (inode->flags & (INODE_UP_TO_DATE | INODE_UPDATING)) {
        fprintf(stderr, "g_update_instance: called incorrectly, already up(to)date(ing)");
        return 0;
    }
    if (inode->flags & INODE_DELETING) {
        fprintf(stderr,
                "g_update_instance: instance \"%s\" of class %s is deleting, update ignored\n",
                object->name, object->isa->name);
        return 0;
    }
    Held held(object);
    inode->flags |= INODE_UPDATING;
    bool succeeded = true;
    std::vector<std::string> methods; // may change the list themselves
    for (const char *name : entries<const char>(inode->updates)) methods.push_back(name);
    for (const std::string &method : methods) {
        if (send(object, method.c_str())) continue;
        fprintf(stderr, "g_update_instance: update method \"%s\" on \"%s\" of class %s failed\n",
                method.c_str(), object->name, object->isa->name);
        succeeded = false;
    }
    if (object->inode != inode) return 0; // they took the node away
    inode->flags &= ~INODE_UPDATING;
    if (succeeded) inode->flags |= INODE_UP_TO_DATE;
    return succeeded && !held.was_deleted();
} catch (...) {
    return without_memory(__func__);
}

// ---- ports

PORT *new_port(int multi, INODE *inode, const char *name, CLASS *isa)
{
    PORT *port = new_record<PORT>({PORT_CURRENT, {nullptr}, inode, nullptr, isa});
    if (!port) {
        error("new_port: can't allocate port memory");
        return nullptr;
    }
    if (multi) {
        port->flags |= PORT_MULTI;
        port->connections = send(G_List, "new-instance", "clist");
        if (!port->connections) {
            error("new_port: can't allocate multi-port list memory");
            g_mem_free(port, sizeof *port);
            return nullptr;
        }
    }
    port->name = g_strdup(name);
    if (port->name) return port;
    error("new_port: can't allocate id memory");
    delete_port(port);
    return nullptr;
}

// The port of that name, or a new one. Only ingredient ports have a type. Reports in the name of
// the calling function.
static PORT *add_port(INSTANCE *object, Side side, const char *name, CLASS *isa, int multi,
                      const char *function = __builtin_FUNCTION(), Place where = Place::here())
{
    auto fail = [&](const char *reason) {
        error(Report("%s: %s", function, reason), where);
        return nullptr;
    };
    bool is_ingredient = side == &INODE::ingredients;
    if (!name) return fail("port id missing");
    if (is_ingredient && !isa) return fail("type missing");
    if (!ensure_inode(object)) return nullptr;
    if (PORT *port = find_port(object, side, name)) {
        if (is_ingredient && !g_is_subclass_of(port->isa, isa))
            return fail("port already exists, type mismatch");
        if (port->flags & PORT_MULTI && !multi)
            return fail("port already exists, single/multi mismatch");
        return port;
    }
    PORT *port = new_port(multi, object->inode, name, isa);
    if (!port) return fail("can't create port");
    if (g_list_add_tail(object->inode->*side, port)) return port;
    delete_port(port);
    return fail(is_ingredient ? "can't add port to ingredient list"
                              : "can't add port to dependency list");
}

PORT *add_ingr_port(INSTANCE *object, const char *name, CLASS *isa, int multi)
{
    return add_port(object, &INODE::ingredients, name, isa, multi);
}

PORT *add_dep_port(INSTANCE *object, const char *name, int multi)
{
    return add_port(object, &INODE::dependents, name, nullptr, multi);
}

// ---- connections

int connect_ports(PORT *ingredient, int ingredient_flags, PORT *dependent, int dependent_flags)
{
    if (!ingredient || !dependent) return error("connect_ports: ingr or dep missing");
    if ((ingredient_flags | dependent_flags) & ~(psReference | psDisabled))
        return error("connect_ports: only psReference and psDisabled allowed as flags");
    if (ingredient_flags & dependent_flags & psReference)
        return error("connect_ports: psReference cannot be set for both ports");
    if (!(ingredient->flags & PORT_MULTI) && ingredient->peer)
        return error("connect_ports: ingr already connected");
    if (!(dependent->flags & PORT_MULTI) && dependent->peer)
        return error("connect_ports: dep already connected");
    if (!g_has_superclass(dependent->inode->instance, ingredient->isa))
        return error("connect_ports: dep object has wrong class");

    PORT_END *ingredient_end = new_end(ingredient);
    if (!ingredient_end) return error("connect_ports: wasn't able to create multinode for ingr");
    PORT_END *dependent_end = new_end(dependent);
    if (!dependent_end) {
        release(ingredient_end);
        return error("connect_ports: wasn't able to create multinode for dep");
    }
    join(ingredient_end, ingredient_flags, dependent_end);
    join(dependent_end, dependent_flags, ingredient_end);
    if (ingredient->flags & PORT_MULTI) summarise(ingredient);
    g_do_outdate_instance(ingredient->inode->instance);
    return 1;
}

void disconnect(PORT_END *end)
{
    if (end->flags & psReference) {
        error("disconnect: internal error, psReference cannot be set");
        return;
    }
    PORT_END *peer = end->peer;
    if (!peer && end->flags & PORT_MULTI)
        error("disconnect: connection for multinode missing, nodes corrupt");
    if (peer && peer->peer != end) error("disconnect: connection to wrong node, nodes corrupt");
    release(end);
    if (!peer) return;
    INSTANCE *owner = owner_of(peer);
    bool held = peer->flags & psReference;
    release(peer);
    if (!held) return;

    owner->inode->refcount--;
    // The object stays with others that took it over in the same way.
    if (owner->inode->refcount > owner->refcount - Held::count(owner)) return;
    fprintf(stderr, "disconnect: delete \"%s\" of class %s\n", owner->name, owner->isa->name);
    give_back_reference(owner);
}

PORT *disconnect_port(PORT *port, int is_ingredient)
{
    if (holds_references(port)) return port;
    break_connections(port, [=](PORT_END *end) {
        if (is_ingredient) return;
        // The object on the other side still hears that it loses an ingredient.
        end->flags &= ~PORT_CURRENT;
        port->flags &= ~PORT_CURRENT;
        g_do_outdate_instance(port->inode->instance);
    });
    return nullptr;
}

// ---- nodes

INODE *new_inode(void)
{
    INODE *inode = new_record<INODE>({nullptr, 0, INODE_UP_TO_DATE, nullptr, nullptr, nullptr});
    if (!inode) {
        error("new_inode: can't create instance");
        return nullptr;
    }
    inode->ingredients = send(G_List, "new-instance", "ingr");
    inode->dependents = send(G_List, "new-instance", "dep");
    inode->updates = send(G_List, "new-instance", "update");
    if (inode->ingredients && inode->dependents && inode->updates) return inode;
    error("new_inode: can't create lists");
    for (G_LIST *list : {inode->ingredients, inode->dependents, inode->updates})
        if (list) send(list, "delete");
    g_mem_free(inode, sizeof *inode);
    return nullptr;
}

void delete_portlist(G_LIST *ports)
{
    while (auto *port = static_cast<PORT *>(g_list_rem_head(ports))) {
        break_connections(port, [](PORT_END *end) {
            if (!(end->flags & psReference)) return;
            error("root_delete_inode: MAJOR ERROR, found referencing connection");
            fprintf(stderr, "for instance \"%s\" of class %s\n", owner_of(end)->name,
                    owner_of(end)->isa->name);
            end->flags &= ~psReference;
        });
        delete_port(port);
    }
}

void delete_inode(INODE *inode)
{
    g_do_outdate_instance(inode->instance);
    inode->flags |= INODE_DELETING;
    while (void *name = g_list_rem_head(inode->updates)) g_strfree(static_cast<char *>(name));
    delete_portlist(inode->ingredients);
    delete_portlist(inode->dependents);
    for (G_LIST *list : {inode->ingredients, inode->dependents, inode->updates})
        send(list, "delete");
    g_mem_free(inode, sizeof *inode);
}

/// Gives the object a dependency node, as the messages that need one do by themselves. Returns NULL
/// when there is one.
extern "C" void *root_create_inode()
{
    ZL_RECEIVER(INSTANCE);
    if (self->inode) return self.done(nullptr);
    INODE *inode = new_inode();
    if (!inode) return self.fail("instance_create_inode: can't create inode");
    inode->instance = self;
    self->inode = inode;
    return self.done();
}
ZL_METHOD(Root, "create-inode", root_create_inode, 0);

/// Breaks all connections of the object and forgets its update methods. Refused while another
/// object owns it.
extern "C" void *root_delete_inode()
{
    ZL_RECEIVER(INSTANCE);
    if (!self->inode) return self.done(nullptr);
    if (self->inode->flags & INODE_DELETING) {
        fprintf(stderr, "root_delete_inode: already deleting inode\n");
        return self.done(nullptr);
    }
    if (self->inode->refcount > 0)
        return self.fail("instance_delete_inode: can't delete, still references left");
    delete_inode(self->inode);
    self->inode = nullptr;
    return self.done();
}
ZL_METHOD(Root, "delete-inode", root_delete_inode, METHOD_UPDATES);
