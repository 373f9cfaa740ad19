// The names of methods that items keep, to send them when they are used.
#pragma once

#include <string>

#include "kernel/objects/class_tree.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "manager/macros/hotkeys.hh"
#include "zolpa/widgets/button.h"

namespace zl::test
{

inline bool is_answered(const void *receiver, const char *method)
{
    if (!names_method(method)) return true;
    if (receiver)
        return send(receiver, "find-method", method) || send(receiver, "find-method", "universal");
    // It goes to the current object, which may be anything.
    for (CLASS *isa : class_and_subclasses(Root))
        if (send(isa, "find-method", method)) return true;
    return false;
}

// Whether an item lies in a layer of the control window, or is one.
inline bool is_on_desk(ITEM *item)
{
    const LAYER *layer =
        g_has_superclass(item, Layer) ? reinterpret_cast<LAYER *>(item) : layer_around(item);
    return layer && layer->manager;
}

// A line for each name that the receiver doesn't answer, among those of all items for which
// `counts` is true.
inline std::string dangling_names(bool (*counts)(ITEM *) = [](ITEM *) { return true; })
{
    std::string lines;
    for (CLASS *isa : class_and_subclasses(Item))
        for (INSTANCE *each = isa->first_instance; each; each = each->next) {
            if (!counts(reinterpret_cast<ITEM *>(each))) continue;
            auto check = [&](const void *receiver, const char *method) {
                if (!is_answered(receiver, method))
                    lines += std::string(isa->name) + " \"" + each->name +
                             "\": " + g_strip_method(method) + "\n";
            };
            auto *item = reinterpret_cast<const BUTTON *>(each);
            check(item, item->add_action);
            check(item, item->remove_action);
            if (!g_is_subclass_of(isa, Interactive)) continue;
            check(item, item->action);
            check(item->target, item->method);
            if (g_is_subclass_of(isa, Button)) check(item, item->draw_method);
        }
    return lines;
}

} // namespace zl::test
