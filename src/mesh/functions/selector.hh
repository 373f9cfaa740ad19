// What the files about the functions of a mesh, their selector and its panels share.
#pragma once

#include <functional>

#include "kernel/containers/list.hh"
#include "kernel/memory/new_record.hh"
#include "mesh/functions/evaluator.hh"
#include "zolpa/kernel/memory.h"
#include "zolpa/mesh/selector.h"

struct ITEM;

namespace zl
{

// ---- the function list

// The list, brought up to date.
inline Entries<FUNCTION_ENTRY> function_list(GENMESH *mesh)
{
    return entries<FUNCTION_ENTRY>(send(mesh, "make-function-list"));
}

// The first function of a name in that list, ready to be evaluated; or NULL.
GENMESH_FDATA *function_named(GENMESH *mesh, const char *name);

// Has the list made anew when it is needed next, and tells the panels.
void functions_changed(GENMESH *mesh);

// For a mesh that shows another state: `change` may remove functions and add them again, or add
// them once more, which then replace the older ones of their names. The panels see only the result,
// so that the user's choice stays.
void renew_functions(GENMESH *mesh, const std::function<void()> &change);

// Puts the newest function of a name at the head of f_data.
void make_function_first(GENMESH *mesh, const char *name);

// Ends the chain f_data where it leads back to its head; whether it did.
bool cut_circular_functions(GENMESH *mesh);

// Reads the section "/GenMesh" of the resources, once.
void read_multi_scalar_settings();

// Makes those functions of that section for which the list, as far as it is built, has components.
void make_multi_scalar_functions(GENMESH *mesh);

// ---- slots and modifiers

// The slot that the panel shows, or NULL.
inline FSEL_SLOT *current_slot(GENMESH *mesh)
{
    return static_cast<FSEL_SLOT *>(g_list_current(mesh->slots));
}

// Releases all that a modifier holds.
void free_modifier(FSEL_MODIFIER *modifier);

// Gives every formula of a mesh the variables of the functions that it has now.
void rename_formula_variables(GENMESH *mesh);

// ---- the panels; all do nothing for a mesh that is not shown

void show_slots(GENMESH *mesh);
void show_functions(GENMESH *mesh);
void show_modifier(GENMESH *mesh);

// Takes a modifier's item out of the selector panel, before it is deleted.
void withdraw_modifier_item(ITEM *item);

// Binds the threshold rulers to the function that the slot "default" has now.
void bind_threshold_rulers(GENMESH *mesh);

} // namespace zl
