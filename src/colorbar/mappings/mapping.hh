// What the library's modules have in common.
#pragma once

#include <cstring>

#include "colorbar/core/bar.hh"
#include "colorbar/core/controls.hh"
#include "kernel/files/object_file.hh"
#include "kernel/memory/new_record.hh"
#include "kernel/objects/upcast.hh"
#include "widgets/composite.hh"
#include "zolpa/colorbar/mappings.h"

namespace zl
{

template <class Record> Record *as(COLORBARMODULE *mapping)
{
    return reinterpret_cast<Record *>(mapping);
}

// After the mapping has changed.
template <class Record> void outdate_bar(Record *mapping)
{
    if (mapping->colorbar) send(mapping->colorbar, "outdate");
}

template <class Record> void show_change(Record *mapping)
{
    update(mapping->interactives);
    outdate_bar(mapping);
}

template <class Record> bool edits_opacity(const Record *mapping)
{
    return mapping->colorbar && mapping->colorbar->opacity_editing;
}

// Makes an item of the panel outdate the bar.
template <class Record> ITEM *outdating(Record *mapping, controls::Member item)
{
    return controls::sending(item, mapping->colorbar, "outdate");
}

// Hidden pages are no members of a panel, but end with it.
template <class Record> void discard_panel(Record *mapping)
{
    if (mapping->interactives) unbind_members(reinterpret_cast<GROUP *>(mapping->interactives));
    discard(mapping->interactives);
}

// The items of a panel send to the module's bar: it is made anew for another one. `kept` are items
// of the module's own that stand in it.
template <class Record>
ITEM *panel_of(Record *mapping, ITEM *(*make)(Record *), controls::Members kept = {})
{
    auto *panel = reinterpret_cast<GROUP *>(mapping->interactives);
    if (panel && panel->target == as_instance(mapping->colorbar)) return mapping->interactives;
    const WithoutWindow quiet;
    for (controls::Member member : kept) detach(member.item);
    discard_panel(mapping);
    watch(mapping->interactives, make(mapping));
    send(mapping->interactives, "set-instance", mapping->colorbar);
    return mapping->interactives;
}

// ---- the bodies of methods

inline void *describe(CBM_DESCR *out, const char *text, const CBM_DESCR &rest)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!out) return self.fail("ColorbarModule get-descr: no record");
    *out = rest;
    out->module_class = self;
    out->text = new_text(text);
    return self.done();
}

// `prepare` gives the new module its defaults.
template <class Record, class Prepare>
void *new_module(const char *name, const char *failure, Prepare prepare)
{
    ZL_RECEIVER(CLASS, on_class);
    Record *mapping = send(self, "^new-instance", name);
    if (!mapping) return self.fail(failure);
    const WithoutWindow quiet;
    prepare(mapping);
    return self.done(mapping);
}

// For modules that own nothing but their panel.
template <class Record> void *free_module()
{
    ZL_RECEIVER(Record);
    discard_panel<Record>(self);
    return self.done(send(self, "^free"));
}

// `copy` gets the receiver and the target.
template <class Record, class Copy> void *copy_module(Record *target, CLASS *isa, Copy copy)
{
    ZL_RECEIVER(Record);
    target = send(self, "^softcopy", target);
    if (!g_has_superclass(target, isa))
        return self.fail("ColorbarModule softcopy: the target is of another class");
    if (target == self) return self.done();
    copy(self, target);
    show_change(target);
    return self.done(target);
}

template <class Record, class Field> void *set_field(Field Record::*field, const Field *value)
{
    ZL_RECEIVER(Record);
    if (!value) return self.fail("ColorbarModule: NULL pointer for the value");
    memmove(&(static_cast<Record *>(self)->*field), value, sizeof *value);
    show_change<Record>(self);
    return self.done();
}

template <class Record, class Field> void *get_field(Field Record::*field, Field *value)
{
    ZL_RECEIVER(Record);
    if (!value) return self.fail("ColorbarModule: NULL pointer for the value");
    memcpy(value, &(static_cast<Record *>(self)->*field), sizeof *value);
    return self.done();
}

// The two methods of a field that is a double, or a colour. The comment above each use describes
// both.
#define ZL_MODULE_FIELD(Class, prefix, Record, field, set_method, get_method, Argument, Place,     \
                        address)                                                                   \
    extern "C" void *prefix##_set_##field(Argument value)                                          \
    {                                                                                              \
        return zl::set_field(&Record::field, address);                                             \
    }                                                                                              \
    extern "C" void *prefix##_get_##field(Place value)                                             \
    {                                                                                              \
        return zl::get_field(&Record::field, value);                                               \
    }                                                                                              \
    ZL_METHOD(Class, set_method, prefix##_set_##field, changes);                                   \
    ZL_METHOD(Class, get_method, prefix##_get_##field, METHOD_UPDATES)
#define ZL_MODULE_NUMBER(Class, prefix, Record, field, set_method, get_method)                     \
    ZL_MODULE_FIELD(Class, prefix, Record, field, set_method, get_method, double, double *, &value)
#define ZL_MODULE_COLOR(Class, prefix, Record, field, set_method, get_method)                      \
    ZL_MODULE_FIELD(Class, prefix, Record, field, set_method, get_method, const VEC3 *, VEC3 *,    \
                    value)

// Older files know a module class by another name. Objects are read only by an "xdr" of their own
// class.
#define ZL_FORMER_NAME(Former, former, Class, prefix, Record)                                      \
    /* The name of Class in older files. */                                                        \
    ZL_CLASS(Former, Class, Record);                                                               \
    extern "C" void *former##_xdr(XDR *xdrs)                                                       \
    {                                                                                              \
        return prefix##_xdr(xdrs);                                                                 \
    }                                                                                              \
    ZL_METHOD(Former, "xdr", former##_xdr, 0)

} // namespace zl
