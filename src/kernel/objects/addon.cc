// Addon: data and methods that classes share without a common superclass.
#include "zolpa/kernel/addon.h"

#include <cstring>

#include "kernel/containers/list.hh"
#include "kernel/objects/addon.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/startup.hh"

using namespace zl;

/// Data and methods that classes share without a common superclass. A class makes one by
/// "add-addon", and others of its branch take it by "use-addon".
ZL_CLASS(Addon, Root, ADDON);

namespace
{

ADDON_USE *find_use(const CLASS *isa, const ADDON *addon)
{
    for (ADDON_USE *use : entries<ADDON_USE>(isa->used_addons))
        if (use->addon == addon) return use;
    return nullptr;
}

ADDON_USE *add_use(CLASS *isa, ADDON *addon)
{
    if (!isa->used_addons) isa->used_addons = send(G_List, "new-instance", "usedadd");
    auto *use = static_cast<ADDON_USE *>(g_mem_alloc(sizeof(ADDON_USE)));
    if (!use || !isa->used_addons) return nullptr;
    *use = {addon, 0};
    return g_list_add_tail(isa->used_addons, use) ? use : nullptr;
}

void drop_use(CLASS *isa, ADDON_USE *use)
{
    g_list_remove(isa->used_addons, use);
    g_mem_free(use, sizeof *use);
}

const CLASS *user_of(const CLASS *isa, const ADDON *addon)
{
    while (isa && !find_use(isa, addon)) isa = isa->superclass;
    return isa;
}

const ADDON_OFFSET *find_offset(const CLASS *isa, const ADDON *addon)
{
    for (; isa; isa = isa->superclass)
        for (int i = 0; i < isa->addon_offset_count; i++)
            if (isa->addon_offsets[i].addon == addon) return &isa->addon_offsets[i];
    return nullptr;
}

bool resize_offsets(CLASS *isa, int count)
{
    size_t old_size = isa->addon_offset_count * sizeof(ADDON_OFFSET);
    void *resized = g_mem_realloc(isa->addon_offsets, old_size, count * sizeof(ADDON_OFFSET));
    if (!resized && count) return false;
    isa->addon_offsets = static_cast<ADDON_OFFSET *>(resized);
    isa->addon_offset_count = count;
    return true;
}

bool add_offset(CLASS *isa, ADDON *addon, int offset)
{
    if (!resize_offsets(isa, isa->addon_offset_count + 1)) return false;
    isa->addon_offsets[isa->addon_offset_count - 1] = {addon, offset};
    return true;
}

void drop_offset(CLASS *isa, const ADDON *addon)
{
    int last = isa->addon_offset_count - 1;
    for (int i = 0; i <= last; i++) {
        if (isa->addon_offsets[i].addon != addon) continue;
        isa->addon_offsets[i] = isa->addon_offsets[last];
        resize_offsets(isa, last);
        return;
    }
}

void add_to_class(ADDON_METHOD *method, CLASS *isa)
{
    METHOD *added = send(isa, "add-method", method->name, method->function);
    if (!added) return;
    if (method->declared) {
        added->flags = method->declared->flags;
        added->signature = method->declared->signature;
    }
    g_list_add_tail(method->classes, isa);
}

ADDON_METHOD *new_method(ADDON *addon, const char *name, ZL_CODE function, const METHOD *declared)
{
    auto *method = static_cast<ADDON_METHOD *>(g_mem_alloc(sizeof(ADDON_METHOD)));
    if (!method) return nullptr;
    *method = {g_strdup(g_strip_method(name)), function, send(G_List, "new-instance", name),
               declared};
    if (method->name && method->classes && g_list_add_tail(addon->methods, method)) return method;
    g_strfree(method->name);
    if (method->classes) send(method->classes, "delete");
    g_mem_free(method, sizeof *method);
    return nullptr;
}

void remove_from_class(ADDON_METHOD *method, CLASS *isa)
{
    send(isa, "delete-method", method->name);
    g_list_remove(method->classes, isa); // also when somebody else took the method away
}

void delete_method(ADDON *addon, ADDON_METHOD *method)
{
    g_list_remove(addon->methods, method);
    for (CLASS *isa : entries<CLASS>(method->classes)) remove_from_class(method, isa);
    send(method->classes, "delete");
    g_strfree(method->name);
    g_mem_free(method, sizeof *method);
}

// The classes and the owner forget the add-on: it ends.
void withdraw(ADDON *addon)
{
    while (addon->classes->head) send(addon, "forget-class", addon->classes->head->data);
    if (addon->owner && send(addon->owner->own_addons, "contains", addon))
        g_list_remove(addon->owner->own_addons, addon);
    addon->owner = nullptr;
}

// Sets the add-on whose data this one works on, and with it those that share them.
void set_root(ADDON *addon, ADDON *root)
{
    addon->root = root;
    for (ADDON *child : entries<ADDON>(addon->children))
        if (child->share) set_root(child, root);
}

void delete_with_children(ADDON *addon)
{
    Held held(addon);
    for (ADDON *child : entries<ADDON>(addon->children)) delete_with_children(child);
    withdraw(addon);
    if (!held.was_deleted()) send(addon, "delete");
}

} // namespace

// ---- an add-on and its classes

/// Makes an add-on without an owner, which no class can use. Send "add-addon" to a class instead.
extern "C" void *addon_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    ADDON *addon = send(self, "^new-instance", name);
    if (!addon) return self.done(nullptr);
    addon->root = addon;
    addon->methods = send(G_List, "new-instance", "addon-m");
    addon->classes = send(G_List, "new-instance", "addon-c");
    addon->children = send(G_List, "new-instance", "addon-s");
    if (addon->methods && addon->classes && addon->children) return self.done(addon);
    send(addon, "delete");
    return self.fail("addon_new_instance: can't create lists");
}
ZL_METHOD(Addon, "new-instance", addon_new_instance, changes);

extern "C" void *addon_free()
{
    ZL_RECEIVER(ADDON);
    if (self->classes) withdraw(self);
    for (ADDON_METHOD *method : entries<ADDON_METHOD>(self->methods)) delete_method(self, method);
    for (ADDON *child : entries<ADDON>(self->children)) { // of one that was deleted too often
        child->parent = nullptr;
        set_root(child, child);
    }
    if (self->parent) {
        ADDON *parent = self->parent;
        g_list_remove(parent->children, self);
        // One that was deleted too often stays until its last child goes.
        bool counted = parent->refcount > Held::count(parent);
        if (counted || !parent->children->head) send(parent, "delete");
    }
    for (G_LIST *list : {self->methods, self->classes, self->children})
        if (list) send(list, "delete");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Addon, "free", addon_free, changes);

// The parent's data must be there before the child's methods run.
static const char *use_parent(ADDON *addon, CLASS *isa, int offset)
{
    ADDON *parent = addon->parent;
    if (addon->share && isa->superclass && user_of(isa->superclass, parent))
        return "addon_add_on: shared struct used on superclass";
    if (!addon->share && parent->data_size && !user_of(isa, parent))
        return "addon_add_on: parent addon not found";
    bool used(send(isa, "use-addon", parent, addon->share ? offset : 0));
    return used ? nullptr : "addon_add_on: parent addon refused";
}

/// Does the work of "use-addon", which also counts the uses. Don't send this yourself.
extern "C" void *addon_add_on(CLASS *isa, int offset)
{
    ZL_RECEIVER(ADDON);
    if (!isa || !g_is_subclass_of(isa, self->owner))
        return self.fail("instance_add_addon: invalid class");
    for (CLASS *user : entries<CLASS>(self->classes)) {
        if (user == isa) return self.fail("instance_add_addon: already added");
        if (g_is_subclass_of(isa, user))
            return self.fail("instance_add_addon: superclass already added");
    }
    constexpr int header = offsetof(INSTANCE, refcount) + sizeof(int);
    bool fits = offset >= header && self->data_size <= isa->instance_size - offset;
    if (self->data_size && !fits)
        return self.fail("instance_add_addon: data lies outside the instance");
    if (self->parent)
        if (const char *refusal = use_parent(self, isa, offset)) return self.fail(refusal);
    if (self->data_size && !add_offset(isa, self, offset))
        return self.fail("instance_add_addon: out of memory");
    g_list_add_head(self->classes, isa);
    for (ADDON_METHOD *method : entries<ADDON_METHOD>(self->methods)) add_to_class(method, isa);
    return self.done();
}
ZL_METHOD(Addon, "add-on", addon_add_on, changes);

/// Takes the add-on away from a class, however often that uses it.
extern "C" void *addon_forget_class(CLASS *isa)
{
    ZL_RECEIVER(ADDON);
    if (!isa || !send(self->classes, "contains", isa))
        return self.fail("addon_forget_class: unknown class");
    if (ADDON_USE *use = find_use(isa, self)) drop_use(isa, use);
    for (ADDON_METHOD *method : entries<ADDON_METHOD>(self->methods))
        if (send(method->classes, "contains", isa)) remove_from_class(method, isa);
    g_list_remove(self->classes, isa);
    if (self->data_size) drop_offset(isa, self);
    if (self->parent) send(isa, "unuse-addon", self->parent);
    return self.done();
}
ZL_METHOD(Addon, "forget-class", addon_forget_class, changes);

/// Makes the add-on a child of `parent`, and takes a reference to it. Classes that use the child
/// then use the parent, too. With `share` 1 the child works on the parent's data instead of its
/// own.
extern "C" void *addon_assign_parent(ADDON *parent, int share)
{
    ZL_RECEIVER(ADDON);
    if (!g_has_superclass(parent, Addon) || is_class(parent))
        return self.fail("addon_assign_parent: parent not an Addon");
    if (self->parent) return self.fail("addon_assign_parent: only one parent allowed");
    for (ADDON *above = parent; above; above = above->parent)
        if (above == self) return self.fail("addon_assign_parent: parent is a child");
    if (share && self->data_size && self->data_size < parent->data_size)
        return self.fail("addon_assign_parent: struct size mismatch");
    self->share = share;
    self->parent = parent;
    parent->refcount++;
    g_list_add_head(parent->children, self);
    set_root(self, share ? parent->root : self);
    return self.done();
}
ZL_METHOD(Addon, "assign-parent", addon_assign_parent, changes);

// ---- its methods

/// Adds a method to the add-on and to all classes that use it. Its function finds the data with
/// g_get_addon_variables.
extern "C" void *addon_add_method(const char *name, ZL_CODE function)
{
    ZL_RECEIVER(ADDON, on_both);
    if (self.is_class()) return self.done(send(self, "^add-method", name, function));
    if (!name || !function) return self.fail("addon_add_method: name or function missing");
    ADDON_METHOD *method = new_method(self, name, function, nullptr);
    if (!method) return self.fail("addon_add_method: can't allocate method");
    for (CLASS *isa : entries<CLASS>(self->classes)) add_to_class(method, isa);
    return self.done();
}
ZL_METHOD(Addon, "add-method", addon_add_method, changes);

/// Takes a method from the add-on and from all classes that use it.
extern "C" void *addon_delete_method(const char *name)
{
    ZL_RECEIVER(ADDON, on_both);
    if (self.is_class()) return self.done(send(self, "^delete-method", name));
    for (ADDON_METHOD *method : entries<ADDON_METHOD>(self->methods)) {
        if (!name || strcmp(method->name, g_strip_method(name)) != 0) continue;
        delete_method(self, method);
        return self.done();
    }
    return self.fail("addon_delete_method: method not found");
}
ZL_METHOD(Addon, "delete-method", addon_delete_method, changes);

// ---- a class and its add-ons

/// Makes an add-on, which this class owns and all classes below it may use. It has `data_size`
/// bytes, or 0, in every instance of a class that uses it.
extern "C" void *root_add_addon(const char *name, int data_size)
{
    ZL_RECEIVER(CLASS, on_class);
    if (data_size < 0) return self.fail("root_add_addon: negative data size");
    if (!self->own_addons) self->own_addons = send(G_List, "new-instance", "addons");
    ADDON *addon = send(Addon, "new-instance", name);
    if (!addon || !self->own_addons) return self.fail("root_add_addon: can't create addon");
    addon->owner = self;
    addon->data_size = data_size;
    g_list_add_tail(self->own_addons, addon);
    return self.done(addon);
}
ZL_METHOD(Root, "add-addon", root_add_addon, changes);

/// Frees an add-on, after taking it from all classes that use it. Refused while it has children.
extern "C" void *root_delete_addon(ADDON *addon)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!addon) return self.fail("root_delete_addon: no such addon found");
    if (addon->children->head)
        return self.fail("root_delete_addon: this addon has subs, remove them first");
    withdraw(addon);
    send(addon, "delete");
    return self.done();
}
ZL_METHOD(Root, "delete-addon", root_delete_addon, changes);

/// Gives the add-on's methods to the class. `offset` is the place of its data in the record: a
/// field that the class keeps for them. Another use only counts.
extern "C" void *root_use_addon(ADDON *addon, int offset)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!addon) return self.fail("root_use_addon: NULL addon given");
    if (ADDON_USE *use = find_use(self, addon)) {
        use->extra_uses++;
        return self.done();
    }
    ADDON_USE *use = add_use(self, addon);
    if (!use) return self.fail("root_use_addon: out of memory");
    if (send(addon, "add-on", self, offset)) return self.done();
    drop_use(self, use);
    return self.done(nullptr);
}
ZL_METHOD(Root, "use-addon", root_use_addon, changes);

/// Takes back one "use-addon". With the last one the class loses the add-on's methods.
extern "C" void *root_unuse_addon(ADDON *addon)
{
    ZL_RECEIVER(CLASS, on_class);
    ADDON_USE *use = find_use(self, addon);
    if (!use) return self.fail("");
    if (use->extra_uses > 0) {
        use->extra_uses--;
        return self.done();
    }
    drop_use(self, use);
    send(addon, "forget-class", self);
    return self.done();
}
ZL_METHOD(Root, "unuse-addon", root_unuse_addon, changes);

/// Returns the receiver when it or a superclass uses the add-on, and otherwise NULL.
extern "C" void *root_uses_addon(ADDON *addon)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done_if(user_of(self, addon));
}
ZL_METHOD(Root, "uses-addon", root_uses_addon, changes);

void g_delete_class_addons(CLASS *isa)
{
    if (!isa) return;
    if (isa->used_addons) {
        while (isa->used_addons->head) {
            auto *use = static_cast<ADDON_USE *>(isa->used_addons->head->data);
            send(isa, "unuse-addon", use->addon);
        }
        send(isa->used_addons, "delete");
        isa->used_addons = nullptr;
    }
    if (isa->own_addons) {
        while (isa->own_addons->head)
            delete_with_children(static_cast<ADDON *>(isa->own_addons->head->data));
        send(isa->own_addons, "delete");
        isa->own_addons = nullptr;
    }
}

// ---- the data

int g_uses_addon(const void *object, const ADDON *addon)
{
    return object && user_of(static_cast<const INSTANCE *>(object)->isa, addon);
}

void *g_get_addon_variables(const void *instance, ADDON *addon)
{
    auto fail = [](const char *message, Place where = Place::here()) {
        error(message, where);
        return nullptr;
    };
    const CLASS *isa = instance ? static_cast<const INSTANCE *>(instance)->isa : nullptr;
    if (!isa || isa == instance) return fail("g_get_addon_variables: no instance given");
    if (!addon) return fail("g_get_addon_variables: NULL addon given");
    if (!addon->root->data_size) return nullptr;
    const ADDON_OFFSET *found = find_offset(isa, addon->root);
    if (!found) return fail("g_get_addon_variables: class not found");
    return static_cast<char *>(const_cast<void *>(instance)) + found->offset;
}

int g_get_addon_offset(CLASS *isa, ADDON *addon)
{
    auto fail = [](const char *message) {
        error(message);
        return -1;
    };
    if (!isa || !is_class(isa) || !addon) return fail("g_get_addon_offset: error");
    if (!addon->root->data_size) return 0;
    const ADDON_OFFSET *found = find_offset(isa, addon->root);
    return found ? found->offset : fail("g_get_addon_offset: class not found");
}

// ---- declared add-ons

void zl::insert_addons(const AddonDeclaration *const *first, const AddonDeclaration *const *last)
{
    auto each = [=](AddonDeclaration::Kind kind, auto action) {
        for (auto declared = first; declared != last; declared++)
            if ((*declared)->kind == kind) action(**declared);
    };
    each(AddonDeclaration::data, [](const AddonDeclaration &declared) {
        *declared.variable = send(declared.isa, "add-addon", declared.name, declared.number);
    });
    each(AddonDeclaration::function, [](const AddonDeclaration &declared) {
        const METHOD *method = declared.method;
        if (*declared.variable)
            new_method(*declared.variable, method->name, method->function, method);
    });
    each(AddonDeclaration::user, [](const AddonDeclaration &declared) {
        send(declared.isa, "use-addon", *declared.variable, declared.number);
    });
}

void g_insert_addons()
{
    insert_own_addons();
}
