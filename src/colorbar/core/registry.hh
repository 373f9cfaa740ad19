// The module classes that a bar or a partition offers: a list of CBM_HANDLER records, and the
// chooser that shows them.
#pragma once

#include <string>

#include "zolpa/colorbar/module.h"
#include "zolpa/widgets/choices.h"

namespace zl
{

struct Registry {
    G_LIST *list;
    CYCLE_BUTTON *chooser;
    const char *prefix;    // of the function names in reports
    const char *none_text; // stands for no module

    // All failures are reported.
    bool add(CLASS *module_class) const;
    bool remove(CLASS *module_class) const;
    bool accepts(CLASS *module_class) const;
    COLORBARMODULE *create(CLASS *module_class, const char *name) const;

    CBM_HANDLER *for_value(int value) const;
    CBM_HANDLER *for_class(const CLASS *module_class) const;

    // Gives the chooser the labels of the list, which another bar may have changed.
    void fill_chooser() const;
    // Makes the chooser show the class of a module, or that there is none.
    void show(const COLORBARMODULE *mapping) const;

    int fail(const char *function_and_text) const;
};

// Gives up one reference to the list; its entries end with the last one.
void release_registry(G_LIST *list);

CBM_DESCR *new_description(CLASS *module_class);
void free_description(CBM_DESCR *descr);

// Tells a module its bar, or NULL, which it forgets when the bar is freed.
void set_bar(COLORBARMODULE *mapping, COLORBAR *bar);

// The bodies of "add-modules" and "remove-modules": an array of addresses of class variables.
template <class Owner>
void for_classes(Owner *owner, CLASS ***classes, int (*act)(Owner *, CLASS *))
{
    for (; classes && *classes; classes++) act(owner, **classes);
}

} // namespace zl
