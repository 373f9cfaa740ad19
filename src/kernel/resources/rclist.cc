// Resource lists: the settings of a class, as variables that take the values of a resource file.
#include <cstdio>
#include <cstring>

#include "kernel/containers/list.hh"
#include "kernel/objects/exported.hh"
#include "kernel/resources/rcdev.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"

using namespace zl;

namespace
{

RESOURCEDEV *standard_device()
{
    return send(ResourceDev, "get-stddev");
}

int refuse(const char *reason, const RC_ENTRY *entry, int *error)
{
    *error = 1;
    if (RESOURCEDEV *device = standard_device())
        send(device, "print-error", format("%s %s", reason, entry->identifier).c_str(), nullptr);
    return 0;
}

void assign(const RC_ENTRY *entry, const RC_ITEM *item)
{
    if (item->type == RC_STRING) {
        auto *variable = static_cast<char **>(entry->variable);
        *variable = g_strchange(*variable, static_cast<const char *>(item->value));
    } else if (item->type == RC_DOUBLE) {
        *static_cast<double *>(entry->variable) = *static_cast<double *>(item->value);
    } else if (item->type == RC_INT && entry->type == RC_DOUBLE) {
        *static_cast<double *>(entry->variable) = *static_cast<int *>(item->value);
    } else if (item->type == RC_INT) {
        *static_cast<int *>(entry->variable) = *static_cast<int *>(item->value);
    }
}

int offer(const RC_ENTRY *entry, const RC_ITEM *item, int *error)
{
    if (strcmp(entry->identifier, item->identifier) != 0) return 0;
    if (item->index != 0 || item->count != entry->count)
        return refuse("Only one value allowed for", entry, error);
    if (item->type != entry->type && !(item->type == RC_INT && entry->type == RC_DOUBLE))
        return refuse("Wrong type:", entry, error);
    assign(entry, item);
    return 1;
}

std::string value_text(const RC_ENTRY *entry)
{
    switch (entry->type) {
    case RC_INT:
        return format("%d", *static_cast<int *>(entry->variable));
    case RC_FLOAT:
        return format("%f", *static_cast<float *>(entry->variable));
    case RC_DOUBLE:
        return format("%f", static_cast<float>(*static_cast<double *>(entry->variable)));
    case RC_STRING:
    case RC_REGEXP:
        if (const char *text = *static_cast<char **>(entry->variable)) return text;
    }
    return "";
}

} // namespace

G_LIST *g_rclist_add(G_LIST *list, const char *identifier, void *variable, int type)
{
    if (!list) list = send(G_List, "new-instance", "Resource List");
    auto *entry = list ? static_cast<RC_ENTRY *>(g_mem_alloc(sizeof(RC_ENTRY))) : nullptr;
    if (!entry) return list;
    *entry = {g_strdup(identifier), variable, type, 1};
    g_list_add_tail(list, entry);
    return list;
}

void g_remove_resourcelist(G_LIST *list)
{
    if (!list) return;
    while (auto *entry = static_cast<RC_ENTRY *>(g_list_rem_head(list))) {
        g_strfree(entry->identifier);
        g_mem_free(entry, sizeof *entry);
    }
    send(list, "delete");
}

int g_resourcelist_find(G_LIST *list, const RC_ITEM *item, int *error)
try {
    if (*error || !list || !item || !item->identifier || !item->value) return 0;
    for (const RC_ENTRY *entry : entries<RC_ENTRY>(list)) {
        if (offer(entry, item, error)) return 1;
        if (*error) break;
    }
    return 0;
} catch (...) {
    return without_memory(__func__);
}

void g_resourcelist_print(G_LIST *list)
try {
    for (const RC_ENTRY *entry : entries<RC_ENTRY>(list))
        printf("\t%s of type %s%s value %s\n", entry->identifier, g_decl_fmt_to_str(entry->type),
               entry->count > 1 ? "[]" : "", value_text(entry).c_str());
} catch (...) {
    without_memory(__func__);
}

const char *g_decl_fmt_to_str(int type)
{
    static const char *const names[] = {"int", "float", "double", "string", "Group", "regexp"};
    return type >= RC_INT && type <= RC_REGEXP ? names[type] : "none (ERROR)";
}

void g_resourcedev_parse(const void *object, const char *section)
{
    RESOURCEDEV *device = standard_device();
    if (!device) return;
    G_LIST *list = send(object, "get-rclist");
    send(device, "parse", section, object, nullptr, list);
    g_remove_resourcelist(list);
}

void g_resourcedev_not_found(const void *, const RC_ITEM *item)
try {
    if (RESOURCEDEV *device = standard_device())
        send(device, "print-error", format("Can't resolve identifier %s", item->identifier).c_str(),
             nullptr);
    else
        error("g_resourcedev_not_found: can't even find stddev");
} catch (...) {
    without_memory(__func__);
}

G_LIST *zl::inherited_settings()
{
    const CALL_FRAME *running = zolpa_stack;
    if (!send(running->method->isa->superclass, "find-method", "get-rclist")) return nullptr;
    return send(running->receiver, "^get-rclist");
}

bool zl::take_setting(const char *section, const RC_ITEM *item, G_LIST *list)
{
    const CALL_FRAME *running = zolpa_stack;
    const INSTANCE *receiver = running->receiver;
    if (strcmp(item->identifier, "help") == 0) {
        printf("Help for section \"%s\":\nThe simple values are:\n", section);
        g_resourcelist_print(list);
        if (send(running->method->isa->superclass, "find-method", "resource"))
            send(receiver, "^resource", item, nullptr);
        return true;
    }
    int error = 0;
    if (g_resourcelist_find(list, item, &error)) return true;
    if (!error) g_resourcedev_not_found(receiver, item);
    return false;
}
