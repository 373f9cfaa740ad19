// The function selector: the named slots of a mesh, each of which says which function the displays
// that ask for it are to show.
#include "mesh/functions/selector.hh"
#include "kernel/memory/new_record.hh"

#include <cstdarg>
#include <cstring>
#include <optional>
#include <rpc/xdr.h>

#include "kernel/memory/optional_text.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/variadic.hh"
#include "mesh/functions/evaluator.hh"

using namespace zl;

namespace
{

Entries<FSEL_SLOT> slots_of(const GENMESH *mesh)
{
    return entries<FSEL_SLOT>(mesh->slots);
}

FSEL_SLOT *slot_named(const GENMESH *mesh, const char *name)
{
    for (FSEL_SLOT *slot : slots_of(mesh))
        if (strcmp(slot->slot_name, name) == 0) return slot;
    return nullptr;
}

// Whether two meshes have the same slots with the same functions. That is so at every step of a
// time scene, and what the user has typed for a slot must outlive the step.
bool choose_alike(const GENMESH *mesh, const GENMESH *other)
{
    const auto is_same = [](const char *a, const char *b) {
        return a && b ? strcmp(a, b) == 0 : a == b;
    };
    const G_LIST_NODE *node = mesh->slots->head, *match = other->slots->head;
    for (; node && match; node = node->next, match = match->next) {
        const auto *slot = static_cast<const FSEL_SLOT *>(node->data),
                   *twin = static_cast<const FSEL_SLOT *>(match->data);
        if (!is_same(slot->slot_name, twin->slot_name) ||
            !is_same(slot->function_name, twin->function_name))
            return false;
    }
    return !node && !match;
}

// The new slot becomes the current one.
FSEL_SLOT *append_slot(GENMESH *mesh, const char *name, const char *function)
{
    auto *slot = new_record<FSEL_SLOT>();
    slot->slot_name = new_text(name);
    store_optional(slot->function_name, function);
    g_list_add_tail(mesh->slots, slot);
    return slot;
}

void remove_slots(GENMESH *mesh)
{
    while (mesh->slots->head) {
        auto *slot = static_cast<FSEL_SLOT *>(g_list_rem_head(mesh->slots));
        free_modifier(&slot->modifier);
        g_strfree(slot->slot_name);
        g_strfree(slot->function_name);
        free_record(slot);
    }
}

// NULL when the modifier cannot work.
GENMESH_FDATA *modified(GENMESH *mesh, FSEL_MODIFIER *modifier, GENMESH_FDATA *base)
{
    modifier->base_fdata = base;
    for (int i = 0; i < modifier->number_of_symbols; i++) {
        FSEL_SYMBOL &symbol = modifier->symbols[i];
        symbol.fdata = function_named(mesh, symbol.name);
        symbol.f = symbol.fdata ? symbol.fdata->f : nullptr;
    }
    if (!send(mesh, "copy-mod-fdata", &modifier->modified_fdata, base, &modifier->base_f,
              modifier->mod_f, &modifier->base_get_bounds, modifier->mod_get_bounds,
              &modifier->modified_fdata_size))
        return nullptr;
    GENMESH_FDATA *function = modifier->mod_init(modifier);
    if (!function) return nullptr;
    function->name = modifier->modified_name;
    function->function_data = modifier;
    return function;
}

// Nothing when the slot has no function, so that the next one decides.
std::optional<GENMESH_FDATA *> function_of_slot(GENMESH *mesh, const char *name)
{
    for (FSEL_SLOT *slot : slots_of(mesh)) {
        const char *chosen = slot->function_name;
        if (strcmp(slot->slot_name, name) != 0 || !chosen || strcmp(chosen, "none") == 0) continue;
        GENMESH_FDATA *function = function_named(mesh, chosen);
        if (!function) continue;
        if (slot->modifier.modifier_type == FSEL_NONE) return function;
        return modified(mesh, &slot->modifier, function);
    }
    return std::nullopt;
}

void show_selector(GENMESH *mesh)
{
    show_functions(mesh);
    show_slots(mesh);
    show_modifier(mesh);
    bind_threshold_rulers(mesh);
}

// ---- object files

bool xdr_modifier(XDR *xdrs, GENMESH *mesh, FSEL_MODIFIER *modifier)
{
    int type = modifier->modifier_type;
    if (!xdr_int(xdrs, &type)) return false;
    if (type < FSEL_NONE || type > FSEL_FUNCTION)
        return error("function selector: unknown modifier");
    if (xdrs->x_op == XDR_DECODE) set_slot_type(mesh, modifier, type);
    return !modifier->mod_xdr || modifier->mod_xdr(xdrs, modifier);
}

bool write_slots(XDR *xdrs, GENMESH *mesh)
{
    int count = g_list_count_entries(mesh->slots), position = 0, current = -1;
    if (!xdr_int(xdrs, &count)) return false;
    for (FSEL_SLOT *slot : slots_of(mesh)) {
        if (!g_xdr_string(xdrs, &slot->slot_name) || !g_xdr_string(xdrs, &slot->function_name) ||
            !xdr_modifier(xdrs, mesh, &slot->modifier))
            return false;
        if (slot == current_slot(mesh)) current = position;
        position++;
    }
    return xdr_int(xdrs, &current);
}

bool read_slots(XDR *xdrs, GENMESH *mesh, int version)
{
    remove_slots(mesh);
    int count = 0, current = -1;
    if (!xdr_int(xdrs, &count) || count < 0) return false;
    for (int i = 0; i < count; i++) {
        char *name = nullptr, *function = nullptr;
        const bool named = g_xdr_string(xdrs, &name) && g_xdr_string(xdrs, &function) && name;
        FSEL_SLOT *slot = named ? append_slot(mesh, name, function) : nullptr;
        g_strfree(name);
        g_strfree(function);
        if (!slot || (version >= 2 && !xdr_modifier(xdrs, mesh, &slot->modifier))) return false;
    }
    if (!xdr_int(xdrs, &current)) return false;
    for (FSEL_SLOT *slot : slots_of(mesh))
        if (current >= 0 && current-- == 0) g_list_set_current(mesh->slots, slot);
    return true;
}

} // namespace

bool zl::selects_nothing(const GENMESH *mesh)
{
    const FSEL_SLOT *slot = slot_named(mesh, "default");
    return !slot || (slot->modifier.modifier_type == FSEL_NONE && slot->function_name &&
                     strcmp(slot->function_name, "zero") == 0);
}

int g_xdr_genmesh_function_selector(XDR *xdrs, GENMESH *mesh)
try {
    int version = 2;
    if (!g_xdr_version(xdrs, &version)) return 0;
    return xdrs->x_op == XDR_DECODE ? read_slots(xdrs, mesh, version) : write_slots(xdrs, mesh);
} catch (...) {
    return without_memory(__func__);
}

static void *get_function(const char *create_slot, va_list names)
{
    ZL_RECEIVER(GENMESH);
    std::optional<GENMESH_FDATA *> function;
    for (const char *name; !function && (name = va_arg(names, const char *));)
        function = function_of_slot(self, name);

    if (create_slot && self->slots && !slot_named(self, create_slot)) {
        g_list_push_iter(self->slots);
        append_slot(self, create_slot, nullptr);
        g_list_pop_iter(self->slots, -1);
        show_slots(self);
    }
    return self.done(function.value_or(nullptr));
}

/// Takes the names of slots in the order of preference, ended by NULL, and returns the function of
/// the first that has one, or NULL. The slot create_slot, unless that is NULL, is made if it is
/// missing, so that the panel offers it. The record belongs to the mesh, and is valid until the
/// mesh's functions or slots change.
extern "C" void *genmesh_get_function(const char *create_slot, ...)
{
    va_list names;
    va_start(names, create_slot);
    void *function =
        guarded("genmesh_get_function", [&] { return get_function(create_slot, names); });
    va_end(names);
    return function;
}
ZL_METHOD(GenMesh, "get-function", genmesh_get_function, 0);

/// Selects the function of a name for a slot, which is made if it is missing. The function need not
/// exist yet. NULL and "none" leave the choice to the next slot that a display asks for.
extern "C" void *genmesh_select_function(const char *slot_name, const char *function)
{
    ZL_RECEIVER(GENMESH);
    if (!slot_name) return self.fail("mesh_select_function: cannot select function for NULL slot");
    if (!self->slots->head) append_slot(self, "default", nullptr);
    if (FSEL_SLOT *slot = slot_named(self, slot_name))
        store_optional(slot->function_name, function);
    else
        append_slot(self, slot_name, function);
    show_selector(self);
    return self.done();
}
ZL_METHOD(GenMesh, "select-function", genmesh_select_function, changes);

/// Gives the target the receiver's slots with their functions, but without their modifiers. The
/// target keeps its own modifiers if it has the same slots and functions already.
extern "C" void *genmesh_copy_function_selector(GENMESH *target)
{
    ZL_RECEIVER(GENMESH);
    if (!target) return self.fail("genmesh_copy_function_selector: no target");
    if (target == self) return self.done();
    if (!choose_alike(self, target)) {
        send(target, "clear-function-selector");
        for (FSEL_SLOT *slot : slots_of(self))
            append_slot(target, slot->slot_name, slot->function_name);
    }
    if (const FSEL_SLOT *current = current_slot(self))
        g_list_set_current(target->slots, slot_named(target, current->slot_name));
    show_slots(target);
    bind_threshold_rulers(target);
    return self.done();
}
ZL_METHOD(GenMesh, "copy-function-selector", genmesh_copy_function_selector, 0);

/// Removes all slots.
extern "C" void *genmesh_clear_function_selector()
{
    ZL_RECEIVER(GENMESH);
    remove_slots(self);
    show_modifier(self);
    return self.done();
}
ZL_METHOD(GenMesh, "clear-function-selector", genmesh_clear_function_selector, 0);
