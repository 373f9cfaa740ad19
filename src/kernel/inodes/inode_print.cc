// "show-inode-send": prints an object's ports, connections and update methods.
#include <cstdio>
#include <string>

#include "kernel/inodes/inode.hh"
#include "kernel/objects/class.hh"

using namespace zl;

namespace
{

void print_port(const PORT *port)
{
    printf("Port: Name(Id): \"%s\", ", port->name);
    if (port->isa) printf("Type: %s, ", port->isa->name);
    printf("Status: %s%s%s\n", port->flags & PORT_MULTI ? "(Multi) " : "(Single) ",
           port->flags & psReference ? "(Ref) " : "",
           port->flags & psDisabled ? "(Disabled) " : "(Enabled) ");
}

void print_port_connections(PORT *port, const char *indent)
{
    bool multi = port->flags & PORT_MULTI;
    int number = 0;
    for_each_end(port, [&](PORT_END *end) {
        if (!end->peer) return;
        const INSTANCE *object = owner_of(end->peer);
        printf("%s", indent);
        if (multi) printf("%d: ", number++);
        printf("Instance:\"%s\" (%s)\n", object->name, object->isa->name);
        printf(multi ? " %s  " : "%s", indent);
        print_port(port_of(end->peer));
    });
}

void print_ports(const char *title, const G_LIST *ports)
{
    printf("%s:\n", title);
    for (PORT *port : entries<PORT>(ports)) {
        printf("  ");
        print_port(port);
        printf("  Connected to:\n");
        print_port_connections(port, "    ");
    }
}

} // namespace

/// Prints what the object depends on, what depends on it, and its update methods.
extern "C" void *root_show_inode_send()
{
    ZL_RECEIVER(INSTANCE);
    printf("Inode status of Instance \"%s\" (%s):\n", self->name, self->isa->name);
    printf("%s\n", std::string(64, '-').c_str());
    const INODE *inode = self->inode;
    if (!inode) {
        printf("\tno inode present.\n");
        return self.done();
    }
    printf("Refcount of Inode: %d\n", inode->refcount);
    printf("Status of Inode  : %s%s%s\n",
           inode->flags & INODE_UP_TO_DATE ? "(up to date) " : "(out of date) ",
           inode->flags & INODE_UPDATING ? "(updating) " : "",
           inode->flags & INODE_DELETING ? "(deleting) " : "");
    print_ports("Ingredients", inode->ingredients);
    print_ports("Dependencies", inode->dependents);
    printf("Update Methods:\n");
    for (const char *method : entries<const char>(inode->updates)) printf("\t%s\n", method);
    printf("\n");
    return self.done();
}
ZL_METHOD(Root, "show-inode-send", root_show_inode_send, 0);
