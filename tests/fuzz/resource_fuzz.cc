// Parses any bytes as a resource text, with a receiver that walks groups and assigns settings.
#include <cstdio>
#include <cstdlib>
#include <string>

#include "fuzz/start.hh"
#include "zolpa/kernel/rcdev.h"

using namespace zl;

ZL_CLASS(Receiver, Root, INSTANCE);

extern "C" void *receiver_resource(RC_ITEM *item, G_LIST *list)
{
    Self<INSTANCE> self(on_instance);
    std::string name = item->identifier;
    if (item->type == RC_GROUP && !send(item->device, "parse", "=", self, nullptr, list))
        return self.done(nullptr);
    // The text may change under the walk.
    if (name == "add" && g_list_count_entries(item->device->sources) < 4)
        send(item->device, "append-string", "added", "x; y = 1;");
    if (name == "cut") send(item->device, "remove-string", "added");
    int error = 0;
    if (!g_resourcelist_find(list, item, &error) && item->type == RC_STRING)
        g_resourcedev_not_found(self, item);
    return error || name == "stop" ? self.done(nullptr) : self.done();
}
ZL_METHOD(Receiver, "resource", receiver_resource, 0);

static INSTANCE *receiver;

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    test::start_fuzzing();
    receiver = send(Receiver, "new-instance", "");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *data, size_t size)
{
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
