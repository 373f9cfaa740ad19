// Which module classes a bar offers, and how a module is put into it and taken out again.
#include "colorbar/core/registry.hh"
#include "kernel/memory/new_record.hh"

#include <vector>

#include "colorbar/core/bar.hh"
#include "colorbar/core/items.hh"
#include "kernel/containers/list.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"

using namespace zl;

namespace
{

void free_handler(CBM_HANDLER *handler)
{
    g_strfree(const_cast<char *>(handler->label->label));
    g_mem_free(handler->label, sizeof *handler->label);
    g_mem_free(handler, sizeof *handler);
}

Registry registry_of(const COLORBAR *bar)
{
    return {bar ? bar->modules : nullptr, bar ? bar->module_choice : nullptr, "g_colorbar",
            "interpol min/max"};
}

// Copies of a bar share its list, but have choosers of their own.
void tell_copies(const COLORBAR *changed)
{
    if (changed->modules->refcount == 0) return;
    G_LIST *bars = g_get_all_instances(Colorbar, nullptr);
    for (COLORBAR *bar : entries<COLORBAR>(bars))
        if (bar != changed && bar->modules == changed->modules) registry_of(bar).fill_chooser();
    send(bars, "delete");
}

} // namespace

CBM_DESCR *zl::new_description(CLASS *module_class)
{
    CBM_DESCR *descr = new_record(CBM_DESCR{});
    if (descr) send(module_class, "get-descr", descr);
    return descr;
}

void zl::free_description(CBM_DESCR *descr)
{
    if (!descr) return;
    g_strfree(descr->text);
    g_mem_free(descr, sizeof *descr);
}

void zl::release_registry(G_LIST *list)
{
    if (!list) return;
    if (list->refcount == 0)
        for (CBM_HANDLER *handler : entries<CBM_HANDLER>(list)) free_handler(handler);
    send(list, "delete");
}

void zl::set_bar(COLORBARMODULE *mapping, COLORBAR *bar)
{
    if (g_has_superclass(mapping, ColorbarModule))
        send(mapping, "set-colorbar", bar);
    else
        mapping->colorbar = bar;
}

// ---- a list of classes

int Registry::fail(const char *function_and_text) const
{
    return error(Report("%s_%s", prefix, function_and_text));
}

bool Registry::accepts(CLASS *module_class) const
{
    if (module_class && send(module_class, "find-method", "get-descr")) return true;
    return fail("add_module: empty class or class has not descr.");
}

CBM_HANDLER *Registry::for_value(int value) const
{
    for (CBM_HANDLER *handler : entries<CBM_HANDLER>(list))
        if (handler->label->value == value) return handler;
    return nullptr;
}

CBM_HANDLER *Registry::for_class(const CLASS *module_class) const
{
    for (CBM_HANDLER *handler : entries<CBM_HANDLER>(list))
        if (handler->module_class == module_class) return handler;
    return nullptr;
}

bool Registry::add(CLASS *module_class) const
{
    if (for_class(module_class)) return fail("add_module: class already exists.");
    if (module_class && !accepts(module_class))
        return fail("add_module: class has no correct specification.");
    CBM_DESCR *descr = module_class ? new_description(module_class) : nullptr;
    const char *text = !descr ? none_text : descr->text ? descr->text : module_class->name;
    int value = 0;
    while (for_value(value)) value++;
    CBM_HANDLER *handler =
        new_record(CBM_HANDLER{module_class, new_record(BUTTON_LABEL{value, new_text(text)})});
    free_description(descr);
    if (!g_list_add_tail(list, handler)) {
        free_handler(handler);
        return fail("add_module: can't add descriptor to list.");
    }
    if (chooser) send(chooser, "add-label", handler->label);
    return true;
}

bool Registry::remove(CLASS *module_class) const
{
    if (!module_class) return fail("remove_module: NULL class cannot be removed");
    CBM_HANDLER *handler = for_class(module_class);
    if (!handler) return fail("remove_module: class is not registered.");
    if (chooser) send(chooser, "remove-label", handler->label->value);
    g_list_remove(list, handler);
    free_handler(handler);
    return true;
}

COLORBARMODULE *Registry::create(CLASS *module_class, const char *name) const
{
    if (!module_class) return nullptr;
    COLORBARMODULE *made = nullptr;
    if (accepts(module_class)) made = send(module_class, "new-instance", name);
    if (!made) fail("moduleinst_create: can't instanciate module.");
    return made;
}

void Registry::fill_chooser() const
{
    if (!chooser) return;
    int shown = 0;
    send(chooser, "get-value", &shown);
    std::vector<BUTTON_LABEL> labels;
    for (CBM_HANDLER *handler : entries<CBM_HANDLER>(list)) labels.push_back(*handler->label);
    labels.push_back({0, nullptr});
    send(chooser, "set-label-list", labels.data());
    if (for_value(shown)) send(chooser, "set-value", shown);
}

void Registry::show(const COLORBARMODULE *mapping) const
{
    const CBM_HANDLER *handler = for_class(mapping ? mapping->isa : nullptr);
    if (!chooser || !handler) return;
    send(chooser, "set-value", handler->label->value);
    send(chooser, "update");
}

// ---- the classes of a bar

int g_colorbar_add_module(COLORBAR *bar, CLASS *module_class)
try {
    if (!registry_of(bar).add(module_class)) return 0;
    tell_copies(bar);
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_colorbar_remove_module(COLORBAR *bar, CLASS *module_class)
try {
    if (!registry_of(bar).remove(module_class)) return 0;
    tell_copies(bar);
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_colorbar_check_module_class(CLASS *module_class)
try {
    return registry_of(nullptr).accepts(module_class);
} catch (...) {
    return without_memory(__func__);
}

CBM_HANDLER *g_colorbar_modulehandler_for_value(COLORBAR *bar, int value)
{
    return registry_of(bar).for_value(value);
}

CBM_HANDLER *g_colorbar_modulehandler_for_class(COLORBAR *bar, CLASS *module_class)
{
    return registry_of(bar).for_class(module_class);
}

/// Offers the user a module class, given by the address of its variable.
extern "C" void *colorbar_add_module(CLASS **module_class)
{
    ZL_RECEIVER(COLORBAR);
    if (module_class) g_colorbar_add_module(self, *module_class);
    return self.done();
}
ZL_METHOD(Colorbar, "add-module", colorbar_add_module, 0);

/// Offers the user module classes: an array of addresses of their variables that ends with NULL.
extern "C" void *colorbar_add_modules(CLASS ***classes)
{
    ZL_RECEIVER(COLORBAR);
    for_classes<COLORBAR>(self, classes, g_colorbar_add_module);
    return self.done();
}
ZL_METHOD(Colorbar, "add-modules", colorbar_add_modules, 0);

/// Takes a module class, given by the address of its variable, out of the chooser. A module of that
/// class stays in use.
extern "C" void *colorbar_remove_module(CLASS **module_class)
{
    ZL_RECEIVER(COLORBAR);
    if (module_class) g_colorbar_remove_module(self, *module_class);
    return self.done();
}
ZL_METHOD(Colorbar, "remove-module", colorbar_remove_module, 0);

/// Takes module classes out of the chooser: an array of addresses of their variables that ends with
/// NULL.
extern "C" void *colorbar_remove_modules(CLASS ***classes)
{
    ZL_RECEIVER(COLORBAR);
    for_classes<COLORBAR>(self, classes, g_colorbar_remove_module);
    return self.done();
}
ZL_METHOD(Colorbar, "remove-modules", colorbar_remove_modules, 0);

// ---- the module of a bar

COLORBARMODULE *g_colorbar_moduleinst_create(COLORBAR *bar, CLASS *module_class)
try {
    return registry_of(bar).create(module_class, bar->name);
} catch (...) {
    return without_memory(__func__);
}

int g_colorbar_moduleinst_set(COLORBAR *bar, COLORBARMODULE *mapping)
try {
    const Registry registry = registry_of(bar);
    if (mapping && !registry.accepts(mapping->isa))
        return registry.fail(
            "moduleinst_set: ColorbarModule given is not a regular colorbar module.");
    CBM_DESCR *descr = nullptr;
    ITEM *panel = nullptr;
    if (mapping) {
        set_bar(mapping, bar);
        if (!registry.for_class(mapping->isa)) g_colorbar_add_module(bar, mapping->isa);
        descr = new_description(mapping->isa);
        if (descr && descr->get_interactives) panel = descr->get_interactives(mapping);
        detach(panel); // the module may serve another bar, too
        if (panel && bar->module_group) send(bar->module_group, "add-inter", panel);
    }
    bar->descr = descr;
    bar->module = mapping;
    watch(bar->module_interactives, panel);
    registry.show(mapping);
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_colorbar_moduleinst_remove(COLORBAR *bar)
try {
    ITEM *panel = bar->module_interactives;
    watch(bar->module_interactives, nullptr);
    if (panel && panel->group == bar->module_group) detach(panel);
    COLORBARMODULE *mapping = bar->module;
    bar->module = nullptr;
    free_description(bar->descr);
    bar->descr = nullptr;
    if (!mapping) return 1;
    if (mapping->colorbar == bar && mapping->refcount > 0) set_bar(mapping, nullptr);
    send(mapping, "delete");
    return 1;
} catch (...) {
    return without_memory(__func__);
}
