// What classes and objects tell about themselves: classes by name, methods, instances, information
// lines and bounding boxes.
#include <algorithm>
#include <cfloat>
#include <cstdio>
#include <cstring>

#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/info.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/addon.h"
#include "zolpa/kernel/inode.h"

using namespace zl;

namespace
{

void collect_methods(const METHOD *tree, std::vector<const METHOD *> &methods)
{
    if (!tree) return;
    collect_methods(tree->left, methods);
    methods.push_back(tree);
    collect_methods(tree->right, methods);
}

CLASS *find_class(CLASS *isa, const char *name)
{
    if (strcmp(isa->name, name) == 0) return isa;
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        if (CLASS *found = find_class(below, name)) return found;
    return nullptr;
}

// Answers "set-trace-mode" and "set-inode-trace-mode": a class with the flag is left out.
void *set_traced(const char *message, int flag, int on, int recursive)
{
    ZL_RECEIVER(CLASS, on_class);
    self->flags = on ? self->flags & ~flag : self->flags | flag;
    if (recursive)
        for (CLASS *below = self->first_subclass; below; below = below->next_sibling)
            send(below, message, on, recursive);
    return self.done();
}

} // namespace

std::vector<const METHOD *> zl::own_methods(const CLASS *isa)
{
    std::vector<const METHOD *> methods;
    collect_methods(isa->methods, methods);
    return methods;
}

int g_is_kind_of(const void *object, const void *class_or_addon)
{
    auto *kind = static_cast<const CLASS *>(class_or_addon);
    if (is_class(kind)) return g_has_superclass(object, kind);
    if (kind->isa == Addon) return g_uses_addon(object, static_cast<const ADDON *>(class_or_addon));
    return error("g_is_kind_of: 2nd Argument neither class nor addon");
}

G_LIST *g_get_all_instances(CLASS *isa, G_LIST *list)
{
    if (!list) list = send(G_List, "new-instance", "instances");
    if (!list) return nullptr;
    for (INSTANCE *object = isa->first_instance; object; object = object->next)
        g_list_add_tail(list, object);
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        g_get_all_instances(below, list);
    return list;
}

INSTANCE *zl::find_instance(const CLASS *isa, const char *name)
{
    INSTANCE *object = isa->first_instance;
    while (object && strcmp(object->name, name)) object = object->next;
    return object;
}

G_LIST *get_method_list(const CLASS *isa)
try {
    G_LIST *list = send(G_List, "new-instance", isa->name); // the first message links the methods
    std::vector<const METHOD *> methods = own_methods(isa);
    std::ranges::sort(
        methods, [](const METHOD *a, const METHOD *b) { return strcmp(a->name, b->name) < 0; });
    if (list)
        for (const METHOD *method : methods) g_list_add_tail(list, method->name);
    return list;
} catch (...) {
    return without_memory(__func__);
}

// ---- classes

/// Returns the class of that name among the receiver and all classes below it, or NULL.
extern "C" void *root_find_class(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(g_strempty(name) ? nullptr : find_class(self, name));
}
ZL_METHOD(Root, "find-class", root_find_class, 0);

/// Calls function(name, data) for every method that the receiver's class itself defines, until it
/// returns 0.
extern "C" void *root_enumerate_methods(int (*function)(const char *name, void *data), void *data)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (!function) return self.fail("root_enumerate_methods: argument is NULL");
    for (const METHOD *method : own_methods(self->isa))
        if (!function(method->name, data)) break;
    return self.done();
}
ZL_METHOD(Root, "enumerate-methods", root_enumerate_methods, METHOD_UPDATES);

/// Takes the class out of the trace that `g_trace` switches on (`on` is 0), or puts it back. With
/// `recursive` 1, the classes below it follow.
extern "C" void *root_set_trace_mode(int on, int recursive)
{
    return set_traced("set-trace-mode", CLASS_UNTRACED, on, recursive);
}
ZL_METHOD(Root, "set-trace-mode", root_set_trace_mode, 0);

/// Does what "set-trace-mode" does for the trace of `g_inode_trace`, which shows how dependent
/// objects are outdated and updated.
extern "C" void *root_set_inode_trace_mode(int on, int recursive)
{
    return set_traced("set-inode-trace-mode", CLASS_INODE_UNTRACED, on, recursive);
}
ZL_METHOD(Root, "set-inode-trace-mode", root_set_inode_trace_mode, 0);

// ---- an object

/// Adds lines about the object to `list`, an XList or another object that answers "add-to-list". A
/// subclass sends "^get-info" and adds its own.
extern "C" void *root_get_info(INSTANCE *list)
{
    ZL_RECEIVER(INSTANCE);
    InfoLines add(list);
    add("Information on Instance");
    add(format("class    : %s", self->isa->name));
    add(format("name     : %s", self->name));
    add(format("refcount : %d", self->refcount));
    if (const INODE *inode = self->inode) {
        add(format("inodestat: %d", inode->flags));
        add(format("ingr/dep : %d/%d", g_list_count_entries(inode->ingredients),
                   g_list_count_entries(inode->dependents)));
        const char *title = "update   :";
        for (const char *method : entries<const char>(inode->updates)) {
            add(format("%-10s %s", title, method));
            title = "";
        }
    }
    return self.done();
}
ZL_METHOD(Root, "get-info", root_get_info, METHOD_UPDATES);

/// Widens a box by the extent of the object. The arguments are the addresses of its bounds, which
/// the caller presets to an empty box: the minima to DBL_MAX, the maxima to -DBL_MAX.
extern "C" void *root_get_bnd_box(double * /* x_min */, double * /* x_max */, double * /* y_min */,
                                  double * /* y_max */, double * /* z_min */, double * /* z_max */)
{
    ZL_RECEIVER(INSTANCE);
    fprintf(stderr, "Warning: Need method \"get-bnd-box\" for class %s\n", self->isa->name);
    return self.done();
}
ZL_METHOD(Root, "get-bnd-box", root_get_bnd_box, METHOD_UPDATES);

/// Widens a range by the values of the object. The caller presets it like the box of "get-bnd-box".
extern "C" void *root_get_min_max(double * /* min */, double * /* max */)
{
    ZL_RECEIVER(INSTANCE);
    return self.done();
}
ZL_METHOD(Root, "get-min-max", root_get_min_max, METHOD_UPDATES);

/// Prints the bounding box in the terminal.
extern "C" void *root_print_bnd_box_send()
{
    ZL_RECEIVER(INSTANCE);
    VEC3 min = {DBL_MAX, DBL_MAX, DBL_MAX}, max = {-DBL_MAX, -DBL_MAX, -DBL_MAX};
    send(self, "get-bnd-box", &min[0], &max[0], &min[1], &max[1], &min[2], &max[2]);
    fprintf(stderr, "%s %s resides in [%g,%g]x[%g,%g]x[%g,%g]\n", self->isa->name, self->name,
            min[0], max[0], min[1], max[1], min[2], max[2]);
    return self.done();
}
ZL_METHOD(Root, "print-bnd-box-send", root_print_bnd_box_send, METHOD_UPDATES);
