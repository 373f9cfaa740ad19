// Root, the superclass of all: how instances are made, counted, copied, renamed and freed.
#include <cstdio>
#include <cstring>
#include <string>

#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/inode.h"

using namespace zl;

extern "C" {
CLASS Root_record = class_record(&Root_record, "Root", nullptr, sizeof(INSTANCE));
CLASS *Root = &Root_record;
}

namespace
{

// The innermost "delete" in progress. Deletions nest, since objects free their parts.
struct Deletion {
    INSTANCE *instance;
    bool freed;
};
Deletion *g_delete_data;

bool unlink(INSTANCE *object)
{
    CLASS *isa = object->isa;
    bool sound = (!object->previous || object->previous->next == object) &&
                 (!object->next || object->next->previous == object) &&
                 (object->previous ? isa->first_instance != object : isa->first_instance == object);
    if (!sound) {
        error("root_delete: instance chain corrupted");
        return false;
    }
    (object->previous ? object->previous->next : isa->first_instance) = object->next;
    if (object->next) object->next->previous = object->previous;
    return true;
}

void free_instance(INSTANCE *object)
{
    tell_watchers(object); // those that came during the "free" methods
    if (object->inode) send(object, "delete-inode");
    zolpa_stack_invalid_object(object);
    zl::xdr::forget_object(object);
    if (!unlink(object)) return;
    g_strfree(object->name);
    g_mem_free(object, object->isa->instance_size);
}

void delete_instance(INSTANCE *object)
{
    if (g_trace) printf("DELETE: sent to '%s'\n", object->name);
    bool unused(send(object, "zero-refs"));
    if (!zolpa_stack->receiver) return; // its update methods, which run first, have deleted it
    if (!unused) {
        // References held through connections are given back by the connections alone.
        bool held_by_node = object->inode && object->inode->refcount > object->refcount;
        if (!held_by_node) object->refcount--;
        return;
    }
    Deletion deletion = {object, false};
    Deletion *outer = g_delete_data;
    g_delete_data = &deletion;
    object->refcount = deletion_mark;
    tell_watchers(object);
    Reply result = send(object, "free");
    g_delete_data = outer;
    if (result) error("DELETE: \"free\" did not return NULL");
    if (deletion.instance != object) error("DELETE: wrong instance --> \"free\" failed");
    if (!deletion.freed)
        error("DELETE: no success --> \"free\" failed\n"
              "             maybe one of the \"free\" methods forgot to call \"^free\"");
}

bool names_copy(std::string_view name)
{
    return name.starts_with("C:") || name.starts_with("H:");
}

std::string bounded_copy_name(const char *prefix, const char *name)
{
    if (strlen(name) > 252) return std::string(prefix) + "--name too long--";
    return copy_name(prefix, name);
}

} // namespace

std::string zl::copy_name(const char *prefix, const char *name)
{
    return std::string(prefix) + (names_copy(name) ? "" : " ") + name;
}

std::string_view zl::original_name(std::string_view name)
{
    if (!names_copy(name)) return name;
    while (names_copy(name)) name.remove_prefix(2);
    return name.starts_with(' ') ? name.substr(1) : name;
}

void zl::give_back_reference(INSTANCE *object)
{
    if (object->refcount > 0) {
        object->refcount--;
        return;
    }
    if (object->inode) object->inode->flags |= INODE_UP_TO_DATE; // its ingredients may be half gone
    send(object, "delete");
}

/// Makes an instance of the class, which the caller owns. It has a copy of the name, and all its
/// other fields are 0 where the class does not say otherwise.
extern "C" void *root_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    auto *object = static_cast<INSTANCE *>(g_mem_alloc(self->instance_size));
    if (!object) {
        fprintf(stderr, "NEW: Cannot allocate memory for instance !\n");
        return self.done(nullptr);
    }
    memset(object, 0, self->instance_size);
    object->name = g_strdup(name);
    if (!object->name) {
        g_mem_free(object, self->instance_size);
        return self.fail("root_new_instance: can't allocate space for instance name");
    }
    object->isa = self;
    object->next = self->first_instance;
    if (object->next) object->next->previous = object;
    self->first_instance = object;
    if (g_trace)
        printf("New Instance '%s' of Class '%s' created, (adress: %p)\n", object->name, self->name,
               (void *)object);
    return self.done(object);
}
ZL_METHOD(Root, "new-instance", root_new_instance, 0);

/// Gives back a reference. The last one frees the object. A class is taken out of the class tree,
/// unless it still has instances or subclasses. Returns NULL.
extern "C" void *root_delete()
{
    Self<INSTANCE> self(on_both);
    if (!self) {
        if (g_trace) printf("DELETE: sent to 'NULL'\n");
    } else if (self.is_class()) {
        delete_class(self.as_class());
    } else {
        delete_instance(self);
    }
    return self.done(nullptr);
}
ZL_METHOD(Root, "delete", root_delete, METHOD_UPDATES);

/// Returns the receiver when nobody but the sender of "delete" holds it, and otherwise NULL. A
/// class answers this itself when its objects must outlast parts that others hold.
extern "C" void *root_zero_refs()
{
    ZL_RECEIVER(INSTANCE);
    if (self->inode && self->inode->refcount > self->refcount) {
        error("DELETE: called directly instead by INode, not enough refs");
        fprintf(stderr, "refcount = %d, irefcount = %d\n", self->refcount, self->inode->refcount);
        return self.done(nullptr);
    }
    return self.done_if(self->refcount == 0);
}
ZL_METHOD(Root, "zero-refs", root_zero_refs, METHOD_UPDATES);

/// Ends an object. Only "delete" sends this. A subclass with arrays or parts answers it, frees
/// these and returns the result of "^free".
extern "C" void *root_free()
{
    ZL_RECEIVER(INSTANCE);
    Deletion *deletion = g_delete_data;
    if (!deletion) return self.fail("root_free: called outside \"delete\"");
    if (deletion->instance != self)
        return self.fail("root_free: called on wrong instance, maybe outside \"delete\"");
    if (deletion->freed) return self.fail("root_free: instance already freed");
    if (self->refcount != deletion_mark)
        return self.fail("root_free: refcount changed by subclass method");
    free_instance(self);
    deletion->freed = true;
    return self.done(nullptr);
}
ZL_METHOD(Root, "free", root_free, METHOD_UPDATES);

/// Copies the settings of the object into `target`, or for NULL into a new instance that the caller
/// owns. Returns the copy. A subclass begins with "^softcopy" and adds what it has itself.
extern "C" void *root_softcopy(INSTANCE *target)
{
    ZL_RECEIVER(INSTANCE);
    if (target) return self.done(target);
    return self.done(send(self->isa, "new-instance", bounded_copy_name("C:", self->name).c_str()));
}
ZL_METHOD(Root, "softcopy", root_softcopy, METHOD_UPDATES);

/// Returns an independent copy with copies of all parts. The caller owns it. Classes that do not
/// answer this themselves are copied by "softcopy".
extern "C" void *root_hardcopy()
{
    ZL_RECEIVER(INSTANCE);
    INSTANCE *copy = send(self->isa, "new-instance", bounded_copy_name("H:", self->name).c_str());
    METHOD *method = send(self, "find-method", "hardcopy");
    if (!method) return self.fail("root_hardcopy: can't find Method Root-hardcopy???");
    // A class without a deep copy of its own is copied like its settings.
    if (copy && method->isa == Root) send(self, "softcopy", copy);
    return self.done(copy);
}
ZL_METHOD(Root, "hardcopy", root_hardcopy, METHOD_UPDATES);

/// Renames the object, which keeps a copy of the text.
extern "C" void *root_set_name(const char *name)
{
    ZL_RECEIVER(INSTANCE);
    char *copy = g_strdup(name);
    if (!copy) return self.fail("root_set_name: Out of Memory");
    g_strfree(self->name);
    self->name = copy;
    return self.done();
}
ZL_METHOD(Root, "set-name", root_set_name, changes);

/// Does nothing: for places where a method has to be named.
extern "C" void *root_no_operation_send()
{
    Self<INSTANCE> self(on_both);
    return self.done();
}
ZL_METHOD(Root, "no-operation-send", root_no_operation_send, METHOD_UPDATES);
