// The messages that build the graph of dependent objects and take it apart.
#include <cstring>
#include <string>
#include <vector>

#include "kernel/inodes/inode.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"
#include "kernel/system/text.hh"

using namespace zl;

namespace
{

// Finds or makes the ports for a connection. When the connection does not come about, those that
// were made for it are taken away again.
class NewPorts
{
public:
    PORT *ingredient(INSTANCE *object, const char *name, CLASS *isa)
    {
        bool known = find_port(object, &INODE::ingredients, name);
        return note(known, add_ingr_port(object, name, isa, 0));
    }
    PORT *dependent(INSTANCE *object, const char *name)
    {
        bool known = find_port(object, &INODE::dependents, name);
        return note(known, add_dep_port(object, name, 0));
    }
    void keep() { made.clear(); }
    ~NewPorts()
    {
        for (PORT *port : made) {
            g_list_remove(port->isa ? port->inode->ingredients : port->inode->dependents, port);
            delete_port(port);
        }
    }

private:
    PORT *note(bool known, PORT *port)
    {
        if (port && !known) made.push_back(port);
        return port;
    }
    std::vector<PORT *> made;
};

// Connects the ports so that the dependent port's object belongs to the other one: the reference of
// its creator goes over to the connection.
bool take_over(PORT *ingredient, PORT *dependent, int flags)
{
    if (!connect_ports(ingredient, 0, dependent, psReference | flags)) return false;
    dependent->inode->instance->refcount--;
    return true;
}

void hand_back(PORT *dependent)
{
    dependent->flags &= ~psReference;
    dependent->inode->refcount--;
    disconnect(as_end(dependent));
}

// Breaks the connections between a multi-port and one object. Answers whether some are left, since
// they hold references.
bool disconnect_object(PORT *port, const INSTANCE *object)
{
    for (PORT_END *end = nullptr;; end = nullptr) {
        bool left = false;
        for (PORT_END *candidate : entries<PORT_END>(port->connections)) {
            if (owner_of(candidate->peer) != object) continue;
            if (candidate->flags & psReference)
                left = true;
            else
                end = candidate;
        }
        if (!end) return left;
        disconnect(end); // others may go with it
    }
}

// Ends a method that lets go of other objects. The receiver may belong to one of them and go with
// it: then the answer is NULL. `work` answers the message of a failure, or NULL.
template <class Work> void *let_go(Self<INSTANCE> &self, Work work)
{
    std::string failure;
    {
        Held held(self);
        failure = work();
    }
    return failure.empty() ? self.done(zolpa_stack->receiver) : self.fail(failure.c_str());
}

// Disconnects a port and takes it away.
std::string remove_port(INSTANCE *object, Side side, PORT *port, const char *failure)
{
    if (disconnect_port(port, side == &INODE::ingredients)) return failure;
    g_list_remove(object->inode->*side, port);
    delete_port(port);
    g_do_outdate_instance(object);
    return "";
}

} // namespace

// ---- ports

static void *add_port(Side side, const char *name, CLASS *isa, int multi,
                      const char *function = __builtin_FUNCTION())
{
    ZL_RECEIVER(INSTANCE);
    const PORT *port = side == &INODE::ingredients ? add_ingr_port(self, name, isa, multi)
                                                   : add_dep_port(self, name, multi);
    return port ? self.done() : self.fail(Report("%s: port creation failed", function));
}

/// Makes a port through which the object can depend on one object of this class.
extern "C" void *root_add_ingr(const char *name, CLASS *isa)
{
    return add_port(&INODE::ingredients, name, isa, 0);
}
ZL_METHOD(Root, "add-ingr", root_add_ingr, 0);

/// Makes a port through which the object can depend on any number of objects of this class.
extern "C" void *root_add_multi_ingr(const char *name, CLASS *isa)
{
    return add_port(&INODE::ingredients, name, isa, 1);
}
ZL_METHOD(Root, "add-multi-ingr", root_add_multi_ingr, 0);

/// Makes a port through which one object can depend on this one.
extern "C" void *root_add_dep(const char *name)
{
    return add_port(&INODE::dependents, name, nullptr, 0);
}
ZL_METHOD(Root, "add-dep", root_add_dep, 0);

/// Makes a port through which any number of objects can depend on this one.
extern "C" void *root_add_multi_dep(const char *name)
{
    return add_port(&INODE::dependents, name, nullptr, 1);
}
ZL_METHOD(Root, "add-multi-dep", root_add_multi_dep, 0);

/// Takes away a port to objects that this one depends on. Those that it owns are deleted.
extern "C" void *root_remove_ingr(const char *name)
{
    ZL_RECEIVER(INSTANCE);
    if (!self->inode) return self.fail("Root remove-ingr: no inode");
    PORT *port = find_port(self, &INODE::ingredients, name);
    if (!port) return self.fail("Root remove-ingr: unknown port.");
    if (port->flags & psReference)
        return self.fail("Root remove-ingr: this is a reference, disconnect to remove.");
    return let_go(self, [&] {
        return remove_port(self, &INODE::ingredients, port, "Root remove-ingr: ingredient");
    });
}
ZL_METHOD(Root, "remove-ingr", root_remove_ingr, METHOD_OUTDATES);

/// Takes away a port to objects that depend on this one. Refused when one of them owns it.
extern "C" void *root_remove_dep(const char *name)
{
    ZL_RECEIVER(INSTANCE);
    if (!self->inode) return self.fail("Root remove-dep: no inode");
    PORT *port = find_port(self, &INODE::dependents, name);
    if (!port) return self.fail("Root remove-dep: unknown port.");
    return let_go(self, [&] {
        return remove_port(self, &INODE::dependents, port, "Root remove-dep: port has References!");
    });
}
ZL_METHOD(Root, "remove-dep", root_remove_dep, METHOD_OUTDATES);

// ---- connections

/// Makes the receiver depend on `object`: each change of it outdates the receiver. The connection
/// has a name on either side. Ports of these names are made, for one connection each, unless they
/// are there.
extern "C" void *root_connect(const char *ingredient_name, INSTANCE *object,
                              const char *dependent_name)
{
    ZL_RECEIVER(INSTANCE);
    if (!ingredient_name || !object || !dependent_name)
        return self.fail("instance_connect: parameter missing");
    NewPorts ports;
    PORT *ingredient = find_port(self, &INODE::ingredients, ingredient_name);
    if (!ingredient) ingredient = ports.ingredient(self, ingredient_name, object->isa);
    PORT *dependent = find_port(object, &INODE::dependents, dependent_name);
    if (!dependent) dependent = ports.dependent(object, dependent_name);
    if (!ingredient || !dependent) return self.fail("instance_connect: port missing");
    if (ingredient->flags & PORT_MULTI && !g_has_superclass(object, ingredient->isa))
        return self.fail("root connect: dependency doesn't fit multiport type.");
    if (!connect_ports(ingredient, 0, dependent, 0))
        return self.fail("instance_connect: can't connect ports");
    ports.keep();
    return self.done();
}
ZL_METHOD(Root, "connect", root_connect, METHOD_OUTDATES);

/// Like "connect", and the receiver becomes the owner of `object` in place of the caller. `isa` is
/// the class that the port accepts, or NULL for that of the object.
extern "C" void *root_add_ingr_obj(const char *ingredient_name, CLASS *isa, INSTANCE *object,
                                   const char *dependent_name)
{
    ZL_RECEIVER(INSTANCE);
    if (!object) return self.fail("root_add_ingr_obj: object missing");
    if (isa && !g_has_superclass(object, isa))
        return self.fail("root_add_ingr_obj: obj class and port type don't match");
    NewPorts ports;
    PORT *ingredient = ports.ingredient(self, ingredient_name, isa ? isa : object->isa);
    if (!ingredient) return self.fail("root_add_ingr_obj: can't create ingr port");
    PORT *dependent = ports.dependent(object, dependent_name);
    if (!dependent) return self.fail("root_add_ingr_obj: can't create dep port");
    if (!take_over(ingredient, dependent, 0))
        return self.fail("root_add_ingr_obj: can't connect ports");
    ports.keep();
    return self.done();
}
ZL_METHOD(Root, "add-ingr-obj", root_add_ingr_obj, METHOD_OUTDATES);

/// Derives `object` from the receiver, which becomes its owner in place of the caller. When the
/// receiver has changed, `object` is sent the message `update` before it is used again. The name is
/// that of the ports on both sides.
extern "C" void *root_attach(const char *name, INSTANCE *object, const char *update)
{
    ZL_RECEIVER(INSTANCE);
    if (!object) return self.fail("root_attach: object missing");
    NewPorts ports;
    PORT *ingredient = ports.ingredient(self, name, object->isa);
    PORT *owned = ingredient ? ports.dependent(object, name) : nullptr;
    if (!owned || !take_over(ingredient, owned, psDisabled))
        return self.fail("root_attach: can't create self(ingr) -> obj(dep)");
    PORT *derived = ports.ingredient(object, name, self->isa);
    PORT *dependent = derived ? ports.dependent(self, name) : nullptr;
    if (!dependent || !connect_ports(derived, 0, dependent, 0)) {
        hand_back(owned);
        return self.fail("root_attach: can't create self(dep) -> obj(ingr)");
    }
    ports.keep();
    if (update) send(object, "add-update", update);
    return self.done();
}
ZL_METHOD(Root, "attach", root_attach, METHOD_OUTDATES);

static void *disconnect_side(Side side, const char *method, const char *name)
{
    ZL_RECEIVER(INSTANCE);
    auto fail = [&](const char *reason) {
        return self.fail(Report("Root %s: %s", method, reason));
    };
    if (!self->inode) return fail("no inode");
    PORT *port = find_port(self, side, name);
    if (!port) return fail("unknown port");
    return let_go(self, [&]() -> std::string {
        if (!disconnect_port(port, side == &INODE::ingredients)) return "";
        return format("Root %s: Port has References. Removal failed.", method);
    });
}

/// Ends the dependence on the objects at this port. Those that the receiver owns are deleted.
extern "C" void *root_disconnect_ingr(const char *name)
{
    return disconnect_side(&INODE::ingredients, "disconnect-ingr", name);
}
ZL_METHOD(Root, "disconnect-ingr", root_disconnect_ingr, METHOD_OUTDATES);

/// Ends the dependence of the objects at this port on the receiver. Refused when one of them owns
/// it.
extern "C" void *root_disconnect_dep(const char *name)
{
    return disconnect_side(&INODE::dependents, "disconnect-dep", name);
}
ZL_METHOD(Root, "disconnect-dep", root_disconnect_dep, METHOD_OUTDATES);

static void *disconnect_one(Side side, const char *method, const char *name, INSTANCE *object)
{
    ZL_RECEIVER(INSTANCE);
    auto fail = [&](const char *reason) {
        return self.fail(Report("Root %s: %s", method, reason));
    };
    if (!self->inode) return fail("no inode");
    PORT *port = find_port(self, side, name);
    if (!port || !(port->flags & PORT_MULTI)) return fail("multiport unknown.");
    if (port->flags & psReference) return fail("multiport is a reference.");
    g_do_outdate_instance(self); // while the other object still hears it
    return let_go(self, [&]() -> std::string {
        if (disconnect_object(port, object)) {
            const char *kind = side == &INODE::ingredients ? "ingr" : "dep";
            error(Report("Root %s: unable to remove %s-Reference!", method, kind));
        }
        return "";
    });
}

/// Ends the dependence on one of the objects at a port of "add-multi-ingr".
extern "C" void *root_remove_one_ingr(const char *name, INSTANCE *object)
{
    return disconnect_one(&INODE::ingredients, "remove-one-ingr", name, object);
}
ZL_METHOD(Root, "remove-one-ingr", root_remove_one_ingr, METHOD_OUTDATES);

/// Ends the dependence of one of the objects at a port of "add-multi-dep".
extern "C" void *root_remove_one_dep(const char *name, INSTANCE *object)
{
    return disconnect_one(&INODE::dependents, "remove-one-dep", name, object);
}
ZL_METHOD(Root, "remove-one-dep", root_remove_one_dep, METHOD_OUTDATES);

// ---- update methods

/// Adds a message that brings the object up to date. It is sent, without arguments, when the object
/// is about to be used after something that it depends on has changed. A result of NULL means
/// failure.
extern "C" void *root_add_update(const char *method)
{
    ZL_RECEIVER(INSTANCE);
    if (!method) return self.fail("instance_add_update: no method given");
    if (!ensure_inode(self)) return self.done(nullptr);
    G_LIST *updates = self->inode->updates;
    for (const char *known : entries<const char>(updates))
        if (strcmp(known, method) == 0)
            return self.fail("instance_add_update: method is already in list");
    char *copy = g_strdup(method);
    if (!copy || !g_list_add_tail(updates, copy)) {
        g_strfree(copy);
        return self.fail("instance_add_update: can't add method to list");
    }
    g_do_outdate_instance(self);
    return self.done();
}
ZL_METHOD(Root, "add-update", root_add_update, METHOD_OUTDATES);

/// Takes back an "add-update".
extern "C" void *root_remove_update(const char *method)
{
    ZL_RECEIVER(INSTANCE);
    if (!self->inode) return self.fail("instance_remove_update: no inode");
    for (char *known : entries<char>(self->inode->updates)) {
        if (!method || strcmp(known, method) != 0) continue;
        if (!g_list_remove(self->inode->updates, known))
            return self.fail("instance_remove_update: can't remove method from list");
        g_strfree(known);
        return self.done();
    }
    return self.fail("instance_remove_update: method is not in list");
}
ZL_METHOD(Root, "remove-update", root_remove_update, METHOD_OUTDATES);

// ---- switches

static void *switch_port(Side side, const char *name, bool enabled)
{
    ZL_RECEIVER(INSTANCE);
    PORT *port = find_port(self, side, name);
    if (!port) return self.done(nullptr);
    port->flags = (port->flags & ~psDisabled) | (enabled ? 0 : psDisabled);
    return self.done();
}

/// Lets "get-ingr" and its like find no object at this port, until "enable-ingr".
extern "C" void *root_disable_ingr(const char *name)
{
    return switch_port(&INODE::ingredients, name, false);
}
ZL_METHOD(Root, "disable-ingr", root_disable_ingr, METHOD_OUTDATES);

/// Takes back a "disable-ingr".
extern "C" void *root_enable_ingr(const char *name)
{
    return switch_port(&INODE::ingredients, name, true);
}
ZL_METHOD(Root, "enable-ingr", root_enable_ingr, METHOD_OUTDATES);

/// Keeps changes from what depends on the object through this port, until "enable-dep".
extern "C" void *root_disable_dep(const char *name)
{
    return switch_port(&INODE::dependents, name, false);
}
ZL_METHOD(Root, "disable-dep", root_disable_dep, 0);

/// Takes back a "disable-dep".
extern "C" void *root_enable_dep(const char *name)
{
    return switch_port(&INODE::dependents, name, true);
}
ZL_METHOD(Root, "enable-dep", root_enable_dep, 0);
