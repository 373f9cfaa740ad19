// List_Of_Inst: a set of objects that is displayed, interpolated, copied and stored like one
// object. It owns its entries. What it does not understand goes to the active ones.
#include <algorithm>
#include <list>
#include <set>
#include <utility>

#include <rpc/xdr.h>

#include "kernel/containers/value_lists.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/entered.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/info.hh"
#include "kernel/objects/refer.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/xdr.h"

using namespace zl;

ZL_CLASS(List_Of_Inst, TreeObject, LIST_OF_INST);

namespace
{

// Deletes the entries from `number` on.
void truncate(LIST_OF_INST *list, int number)
{
    while (list->number > number)
        give_back_part(std::exchange(list->entries[--list->number], nullptr));
}

bool make_room(LIST_OF_INST *list, int maximum)
{
    if (maximum == list->maximum || maximum < list->number) return true;
    if (!resize(list, list->entries, maximum)) return false;
    std::fill(list->entries + list->number, list->entries + maximum, nullptr);
    std::fill(list->flags + list->number, list->flags + maximum, 0);
    return true;
}

// Makes the list as long as another one whose entries it is to follow.
bool follow(LIST_OF_INST *list, const LIST_OF_INST *other)
{
    if (list->maximum < other->number) {
        send(list, "list-free");
        if (!send(list, "list-alloc", other->number, nullptr, nullptr)) return false;
    }
    truncate(list, other->number);
    list->number = other->number;
    return true;
}

// Empties a slot whose object cannot become a copy of the original.
void keep_if_like(INSTANCE *&entry, const INSTANCE *original)
{
    if (entry && entry->isa != original->isa) send(std::exchange(entry, nullptr), "delete");
}

template <class... Arguments>
void send_to_active(LIST_OF_INST *list, Name message, const Arguments &...arguments)
{
    Held held(list);
    Entered entered(list, "a list", message.text);
    for (int i = 0; entered && i < list->number; i++)
        if (list->entries[i] && list->flags[i] & LIST_ENTRY_ACTIVE)
            send(list->entries[i], message, arguments...);
}

// Calls function (entry, entry of `before`, entry of `after` or NULL) for every slot, in which a
// missing entry is made. All three are of one class.
template <class Function>
bool interpolate(LIST_OF_INST *list, const LIST_OF_INST *before, const LIST_OF_INST *after,
                 const char *name, Function function)
{
    if (!before) return false;
    // None of the three may lie within one of them: it would change while it is read.
    std::list<Entered> entered;
    for (const LIST_OF_INST *each : std::set<const LIST_OF_INST *>{list, before, after})
        if (each && !entered.emplace_back(each, "a list", nullptr, __func__)) return false;
    if (!follow(list, before)) return false;
    for (int i = 0; i < before->number; i++) {
        const INSTANCE *first = before->entries[i];
        INSTANCE *&entry = list->entries[i];
        list->flags[i] = before->flags[i];
        if (!first) continue;
        keep_if_like(entry, first);
        if (!entry) entry = send(first->isa, "new-instance", name);
        const INSTANCE *second = after && i < after->number ? after->entries[i] : nullptr;
        if (entry) function(entry, first, g_has_superclass(second, first->isa) ? second : nullptr);
    }
    return true;
}

} // namespace

// ---- room

/// Makes room for `count` objects. With a class, the list then consists of `count` new instances of
/// that name, and what it had is deleted. With NULL it keeps its entries.
extern "C" void *list_of_inst_list_alloc(int count, CLASS *isa, const char *name)
{
    ZL_RECEIVER(LIST_OF_INST);
    if (count < 0 || !make_room(self, count))
        return self.fail("list_of_inst_list_alloc: memory allocation failed");
    if (!isa) return self.done();
    truncate(self, 0);
    for (int i = 0; i < count; i++) {
        self->entries[i] = send(isa, "new-instance", name);
        self->flags[i] = LIST_ENTRY_ACTIVE;
        self->number = i + 1;
        if (!self->entries[i]) return self.done(nullptr);
    }
    return self.done();
}
ZL_METHOD(List_Of_Inst, "list-alloc", list_of_inst_list_alloc, changes);

/// Deletes all entries and frees the arrays.
extern "C" void *list_of_inst_list_free()
{
    ZL_RECEIVER(LIST_OF_INST);
    truncate(self, 0);
    free_array(self->entries, self->maximum);
    free_array(self->flags, self->maximum);
    self->maximum = 0;
    return self.done();
}
ZL_METHOD(List_Of_Inst, "list-free", list_of_inst_list_free, changes);

extern "C" void *list_of_inst_free()
{
    ZL_RECEIVER(LIST_OF_INST);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(List_Of_Inst, "free", list_of_inst_free, changes);

// ---- what goes to the entries

/// Makes all entries active: messages to the list reach them.
extern "C" void *list_of_inst_activate_send()
{
    ZL_RECEIVER(LIST_OF_INST);
    for (int i = 0; i < self->number; i++)
        if (self->entries[i]) self->flags[i] |= LIST_ENTRY_ACTIVE;
    return self.done();
}
ZL_METHOD(List_Of_Inst, "activate-send", list_of_inst_activate_send, changes);

/// Makes all entries inactive: they are neither shown nor sent messages.
extern "C" void *list_of_inst_deactivate_send()
{
    ZL_RECEIVER(LIST_OF_INST);
    for (int i = 0; i < self->number; i++)
        if (self->entries[i]) self->flags[i] &= ~LIST_ENTRY_ACTIVE;
    return self.done();
}
ZL_METHOD(List_Of_Inst, "deactivate-send", list_of_inst_deactivate_send, changes);

/// Sends every active entry this message, without arguments. What the list does not answer itself
/// comes here.
extern "C" void *list_of_inst_universal(const char *message)
{
    ZL_RECEIVER(LIST_OF_INST);
    send_to_active(self, message);
    return self.done();
}
ZL_METHOD(List_Of_Inst, "universal", list_of_inst_universal, changes);

/// Widens a box by the extents of the active entries.
extern "C" void *list_of_inst_get_bnd_box(double *x_min, double *x_max, double *y_min,
                                          double *y_max, double *z_min, double *z_max)
{
    ZL_RECEIVER(LIST_OF_INST);
    send_to_active(self, "get-bnd-box", x_min, x_max, y_min, y_max, z_min, z_max);
    return self.done();
}
ZL_METHOD(List_Of_Inst, "get-bnd-box", list_of_inst_get_bnd_box, changes);

extern "C" void *list_of_inst_get_info(INSTANCE *info)
{
    ZL_RECEIVER(LIST_OF_INST);
    send(self, "^get-info", info);
    InfoLines add(info);
    add(format("num of objects       : %d", self->number));
    add(format("max num of objects   : %d", self->maximum));
    for (int i = 0; i < std::min(self->number, 5); i++) {
        const INSTANCE *entry = self->entries[i];
        add(format("objects[%d]->class    : %s", i, entry ? entry->isa->name : "NULL"));
        add(format("             flag    : %d", self->flags[i]));
    }
    return self.done();
}
ZL_METHOD(List_Of_Inst, "get-info", list_of_inst_get_info, changes);

// ---- copies

/// Appends the entries of the other list, and takes a reference to each.
extern "C" void *list_of_inst_merge(const LIST_OF_INST *other)
{
    ZL_RECEIVER(LIST_OF_INST);
    if (!other) return self.fail("list_of_inst_merge: no merge instance");
    int added = other->number, number = self->number;
    if (number + added > self->maximum &&
        !send(self, "list-alloc", number + added, nullptr, nullptr))
        return self.fail("list_of_inst_merge: can't alloc memory for merge");
    for (int i = 0; i < added; i++) {
        INSTANCE *entry = other->entries[i];
        if (entry) entry->refcount++;
        self->entries[number + i] = entry;
        self->flags[number + i] = other->flags[i];
    }
    self->number += added;
    return self.done();
}
ZL_METHOD(List_Of_Inst, "merge", list_of_inst_merge, changes);

/// Sends "softcopy" to every entry. The copies go into `target`, or for NULL into a new list that
/// the caller owns. Returns it.
extern "C" void *list_of_inst_softcopy(LIST_OF_INST *target)
{
    ZL_RECEIVER(LIST_OF_INST);
    Entered entered(self, "a list");
    if (!entered) return self.done(nullptr);
    if (!target) target = send(self->isa, "new-instance", "softcopy");
    if (!target) return self.fail("list_of_inst_softcopy: can't create new list_of_inst instance");
    if (target == self) return self.done();
    if (!follow(target, self)) return self.done(nullptr);
    for (int i = 0; i < self->number; i++) {
        target->flags[i] = self->flags[i];
        if (!self->entries[i]) continue;
        keep_if_like(target->entries[i], self->entries[i]);
        if (INSTANCE *copy = send(self->entries[i], "softcopy", target->entries[i]))
            target->entries[i] = copy;
    }
    return self.done(target);
}
ZL_METHOD(List_Of_Inst, "softcopy", list_of_inst_softcopy, changes);

/// Returns a new list with deep copies of all entries. The caller owns it.
extern "C" void *list_of_inst_hardcopy()
{
    ZL_RECEIVER(LIST_OF_INST);
    Entered entered(self, "a list");
    if (!entered) return self.done(nullptr);
    LIST_OF_INST *copy = send(self->isa, "new-instance", "hardcopy");
    if (!copy || !make_room(copy, self->maximum)) {
        if (copy) send(copy, "delete");
        return self.fail("list_of_inst_hardcopy: can't create new list_of_inst instance");
    }
    copy->number = self->number;
    for (int i = 0; i < self->number; i++) {
        copy->flags[i] = self->flags[i];
        if (self->entries[i]) copy->entries[i] = send(self->entries[i], "hardcopy");
    }
    return self.done(copy);
}
ZL_METHOD(List_Of_Inst, "hardcopy", list_of_inst_hardcopy, changes);

/// Returns a new list with the image of every entry, which is sent "reflect" with these arguments.
/// The caller owns it.
extern "C" void *list_of_inst_reflect(const double *matrix, int orientation)
{
    ZL_RECEIVER(LIST_OF_INST);
    Entered entered(self, "a list");
    if (!entered) return self.done(nullptr);
    LIST_OF_INST *image = send(List_Of_Inst, "new-instance", self->name);
    if (!image || !make_room(image, self->number)) {
        if (image) send(image, "delete");
        return self.done(nullptr);
    }
    image->number = self->number;
    for (int i = 0; i < self->number; i++) {
        image->flags[i] = self->flags[i];
        if (self->entries[i])
            image->entries[i] = send(self->entries[i], "reflect", matrix, orientation);
    }
    return self.done(image);
}
ZL_METHOD(List_Of_Inst, "reflect", list_of_inst_reflect, changes);

// ---- interpolation between two lists of like objects. Where there is no second object, its place
// is NULL and the factors are 0.

/// Makes every entry the state between those of `before` (factor 0) and `after` (factor 1), by its
/// own "interpol". When `after` is NULL, that is a copy of the first.
extern "C" void *list_of_inst_interpol(const LIST_OF_INST *before, const LIST_OF_INST *after,
                                       double factor)
{
    ZL_RECEIVER(LIST_OF_INST);
    bool done = interpolate(self, before, after, "interpol",
                            [&](INSTANCE *entry, const INSTANCE *first, const INSTANCE *second) {
                                send(entry, "interpol", first, second, second ? factor : 0.0);
                            });
    return self.done_if(done);
}
ZL_METHOD(List_Of_Inst, "interpol", list_of_inst_interpol, changes);

/// Like "interpol", with a weight of its own for each of the two lists.
extern "C" void *list_of_inst_interpol_fac(const LIST_OF_INST *before, const LIST_OF_INST *after,
                                           double factor_before, double factor_after)
{
    ZL_RECEIVER(LIST_OF_INST);
    bool done = interpolate(self, before, after, "interpol_fac",
                            [&](INSTANCE *entry, const INSTANCE *first, const INSTANCE *second) {
                                send(entry, "interpol-fac", first, second,
                                     second ? factor_before : 0.0, second ? factor_after : 0.0);
                            });
    return self.done_if(done);
}
ZL_METHOD(List_Of_Inst, "interpol-fac", list_of_inst_interpol_fac, changes);

// ---- object files

namespace
{

// The list takes the arrays only when both are there, and its own: no two lists can free the same.
bool read_entries(XDR *xdrs, LIST_OF_INST *list, int number, int maximum)
{
    int *flags = nullptr;
    INSTANCE **entries = nullptr;
    bool read = g_xdr_array(xdrs, &flags, number, maximum, "int") &&
                g_xdr_array(xdrs, &entries, number, maximum, "INSTANCE *");
    bool own_flags = flags && !g_xdr_is_shared_array(flags);
    bool own_entries = entries && !g_xdr_is_shared_array(entries);
    if (read && own_flags && own_entries) {
        list->flags = flags;
        list->entries = entries;
        list->number = number;
        list->maximum = maximum;
        return true;
    }
    if (own_flags) free_array(flags, maximum);
    for (int i = 0; own_entries && i < number; i++)
        if (entries[i]) send(entries[i], "delete");
    if (own_entries) free_array(entries, maximum);
    return read && maximum == 0;
}

} // namespace

extern "C" void *list_of_inst_xdr(XDR *xdrs)
{
    ZL_RECEIVER(LIST_OF_INST);
    if (xdrs->x_op == XDR_FREE) return self.done();
    int version = 1, number = self->number, maximum = self->maximum;
    if (!g_xdr_version(xdrs, &version) || !xdr_int(xdrs, &number) || !xdr_int(xdrs, &maximum))
        return self.done(nullptr);
    if (xdrs->x_op == XDR_ENCODE) {
        bool written = g_xdr_array(xdrs, &self->flags, number, maximum, "int") &&
                       g_xdr_array(xdrs, &self->entries, number, maximum, "INSTANCE *");
        return self.done_if(written);
    }
    send(self, "list-free");
    if (number < 0 || number > maximum || !read_entries(xdrs, self, number, maximum))
        return self.done(nullptr);
    return self.done();
}
ZL_METHOD(List_Of_Inst, "xdr", list_of_inst_xdr, changes);
