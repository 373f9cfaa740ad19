// Parses any bytes as a resource text, with a receiver that walks groups and assigns settings.
// Run it with -close_fd_mask=3: the reports about the text are many.
#include <cstdio>
#include <cstdlib>
#include <string>

#include "kernel/class.hh"
#include "zolpa/rcdev.h"

using namespace zl;

ZL_CLASS(Receiver, Root, INSTANCE);

extern "C" void *receiver_resource(RC_ITEM *item, G_LIST *list)
{
    Self<INSTANCE> self(on_instance);
    int error = 0;
    if (item->type == RC_GROUP) send(item->device, "parse", "=", self, nullptr, list);
    // The text may change under the walk.
    std::string name = item->identifier;
    if (name == "add") send(item->device, "append-string", "added", "x; y = 1;");
    if (name == "cut") send(item->device, "remove-string", "added");
    if (!g_resourcelist_find(list, item, &error)) g_resourcedev_not_found(self, item);
    return name == "stop" ? self.done(nullptr) : self.done();
}
ZL_METHOD(Receiver, "resource", receiver_resource, 0);

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *data, size_t size)
{
    static INSTANCE *receiver = [] {
        if (!freopen("/dev/null", "r", stdin)) abort();
        link_own_declarations();
        return static_cast<INSTANCE *>(send(Receiver, "new-instance", ""));
    }();
    static int number;
    static double real;
    static char *text;
    G_LIST *list = g_rclist_add(nullptr, "i", &number, RC_INT);
    g_rclist_add(list, "d", &real, RC_DOUBLE);
    g_rclist_add(list, "s", &text, RC_STRING);

    RESOURCEDEV *device = send(ResourceDev, "new-instance", "");
    send(device, "append-string", "", std::string(data, data + size).c_str());
    send(device, "set-stddev");
    for (const char *path : {"/", "/a", "/a/b/"})
        send(device, "parse", path, receiver, nullptr, list);
    send(device, "delete");
    g_remove_resourcelist(list);
    return 0;
}
