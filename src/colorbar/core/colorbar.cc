// Colorbar: how bars are made, copied and freed, and the standard bars of the display methods.
#include <cmath>
#include <cstring>

#include "colorbar/core/bar.hh"
#include "colorbar/core/items.hh"
#include "colorbar/core/registry.hh"
#include "kernel/containers/list.hh"
#include "kernel/memory/optional_text.hh"
#include "kernel/objects/info.hh"
#include "math/linear/vec3.hh"
#include "zolpa/colorbar/mappings.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

/// Turns values into colours, and is drawn beside the picture. Each setting has a method "set-..."
/// that takes the value, and "get-..." that takes the address of a variable for it.
ZL_CLASS(Colorbar, Root, COLORBAR);

namespace
{

CLASS **standardmodules[] = {&Cbm1c,   &Cbm2ci,   &CbmXci,    &CbmXcin, &CbmHsv,
                             &CbmPart, &CbmPartn, &CbmHsvOld, nullptr};

void set_defaults(COLORBAR *bar)
{
    bar->oor_mode = CB_OOR_CLAMP;
    bar->texture_resolution = 8;
    bar->texture_flags = CB_TEXTURE_OUTDATED | CB_TEXTURE_NO_BORDER;
    bar->max = 1;
    bar->max_color[0] = bar->min_color[2] = 1;
    bar->max_opacity = bar->min_opacity = bar->display_opacity = bar->line_opacity = 1;
    bar->display = colorbar_settings().auto_display ? CB_SHOWN : 0;
    Vec3(-0.9, -0.9, 0.1).copy_to(bar->position);
    bar->height = 0.2;
    bar->width = 0.1;
    bar->resolution = 8;
    bar->box_mode = CB_BOX_IN_GRID;
    for (char *format : {bar->value_format, bar->scale_format}) strcpy(format, first_label_format);
    bar->scale_line_width = 0.05;
    bar->scale_step = 0.125;
    bar->scale_label_distance = 1;
    bar->scale_modes = CB_SCALE_MINMAX;
    for (double *color : {bar->scale_text_color, bar->box_color, bar->text_color, bar->arrow_color,
                          bar->line_color})
        Vec3(1, 1, 1).copy_to(color);
    bar->line_start = 0.1;
    bar->line_distance = first_line_distance;
    bar->line_editing = 1;
    bar->hsv_range = 0.7;
}

void make_module_items(COLORBAR *bar)
{
    const WithoutWindow quiet;
    watch(bar->module_choice, send(ComboButton, "new-instance", "set-mode", bar, "mode", nullptr));
    send(bar->module_choice, "set-pref-size", MENU_MAX_SIZE, 1.0);
    send(bar->module_choice, "set-fill-mode", mfNorthEast);
    watch(bar->module_group, new_item(Group, I_Name, "module", I_Border, bfNoBorder, I_Size,
                                      MENU_MAX_SIZE, MENU_MAX_SIZE, I_RSizeX, 1, I_End));
}

template <auto... fields> void copy_fields(const COLORBAR *from, COLORBAR *to)
{
    (memcpy(&(to->*fields), &(from->*fields), sizeof(to->*fields)), ...);
}

void copy_mapping(const COLORBAR *from, COLORBAR *to)
{
    from->modules->refcount++;
    release_registry(to->modules);
    to->modules = from->modules;
    Registry{to->modules, to->module_choice, "", ""}.fill_chooser();
    g_colorbar_moduleinst_remove(to);
    COLORBARMODULE *mapping = nullptr;
    if (from->module && from->descr) mapping = g_colorbar_moduleinst_create(to, from->module->isa);
    if (mapping) send(from->module, "softcopy", mapping);
    g_colorbar_moduleinst_set(to, mapping);
}

// ---- the standard bars. They live as long as the process.

COLORBAR *default_colorbar;
G_LIST *function_colorbars;

bool has_default()
{
    if (!default_colorbar)
        watch(default_colorbar, send(Colorbar, "new-instance", "defaultcolorbar"));
    if (!default_colorbar) return error("Cannot create default colorbar");
    if (!function_colorbars)
        function_colorbars = send(G_List, "new-instance", "function-colorbars");
    return function_colorbars || error("Cannot create function Colorbar list");
}

COLORBAR *find_standard(const void *key)
{
    for (COLORBAR *bar : entries<COLORBAR>(function_colorbars))
        if (bar->key == key) return bar;
    return nullptr;
}

enum Origin { plain_defaults, copy_of_default };

COLORBAR *new_standard(const void *key, Origin origin)
{
    COLORBAR *bar = send(Colorbar, "new-instance", "stdcolorbar");
    if (!bar) {
        error("Cannot create standard colorbar");
        return nullptr;
    }
    bar->key = key;
    g_list_add_tail(function_colorbars, bar);
    when_freed(
        bar, [](INSTANCE *freed, void *) { g_list_remove(function_colorbars, freed); }, nullptr);
    if (origin == copy_of_default) send(default_colorbar, "softcopy", bar);
    return bar;
}

// The bar that the "set-default" methods change, with its new title.
COLORBAR *bar_to_set(const void *key, const char *title, Origin origin)
{
    if (!has_default()) return nullptr;
    COLORBAR *bar = key ? find_standard(key) : default_colorbar;
    if (!bar) bar = new_standard(key, origin);
    if (bar) store_optional(bar->title, title);
    return bar;
}

} // namespace

void zl::copy_settings(const COLORBAR *from, COLORBAR *to)
{
    using C = COLORBAR;
    copy_fields<&C::flags, &C::position, &C::height, &C::width, &C::display, &C::min, &C::max,
                &C::line_distance, &C::min_color, &C::max_color, &C::min_opacity, &C::max_opacity,
                &C::arrow_color, &C::text_color, &C::box_color, &C::line_color, &C::line_opacity,
                &C::display_opacity, &C::value_format, &C::resolution, &C::orientation,
                &C::box_mode, &C::superarea, &C::subarea, &C::scale_label_pos, &C::scale_line_width,
                &C::scale_start, &C::scale_step, &C::scale_label_distance, &C::scale_format,
                &C::scale_modes, &C::scale_text_color, &C::texture_resolution, &C::oor_mode,
                &C::hsv_offset, &C::hsv_range>(from, to);
}

/// Makes a bar that blends blue at 0 into red at 1.
extern "C" void *colorbar_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    COLORBAR *bar = send(self, "^new-instance", name);
    if (!bar) return self.fail("Colorbar new-instance: superclass call failed.");
    set_defaults(bar);
    bar->modules = send(G_List, "new-instance", "Modules");
    if (!bar->modules) {
        send(bar, "delete");
        return self.fail("Colorbar new-instance: G_List new-instance failed.");
    }
    make_module_items(bar);
    g_colorbar_add_module(bar, nullptr);
    send(bar, "add-modules", &standardmodules[0]);
    return self.done(bar);
}
ZL_METHOD(Colorbar, "new-instance", colorbar_new_instance, 0);

extern "C" void *colorbar_free()
{
    ZL_RECEIVER(COLORBAR);
    g_colorbar_moduleinst_remove(self);
    discard(self->module_choice);
    discard(self->module_group);
    release_editor(self);
    g_colorbar_value_alloc(self, 0);
    release_registry(self->modules);
    g_strfree(self->title);
    if (self->attached_instance) send(self->attached_instance, "delete");
    if (self->extensions)
        g_mem_free(self->extensions, self->extension_count * sizeof *self->extensions);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Colorbar, "free", colorbar_free, 0);

/// Copies the settings into a bar, or into a new one for NULL, and answers it. The copy gets a
/// module of its own and the distinguished values without their properties, and keeps its
/// line_start.
extern "C" void *colorbar_softcopy(COLORBAR *target)
{
    ZL_RECEIVER(COLORBAR);
    COLORBAR *copy = send(self, "^softcopy", target);
    if (!g_has_superclass(copy, Colorbar))
        return self.fail("colorbar_softcopy: superclass method failed");
    if (copy == self) return self.done();
    copy_settings(self, copy);
    store_optional(copy->title, self->title);
    set_values(copy, self->value_count, self->values);
    if (self->attached_instance) self->attached_instance->refcount++;
    if (copy->attached_instance) send(copy->attached_instance, "delete");
    copy->attached_instance = self->attached_instance;
    copy_mapping(self, copy);
    g_colorbar_process_flags(copy);
    return self.done(copy);
}
ZL_METHOD(Colorbar, "softcopy", colorbar_softcopy, METHOD_UPDATES);

extern "C" void *colorbar_get_info(INSTANCE *list)
{
    ZL_RECEIVER(COLORBAR);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("range : %g to %g", self->min, self->max));
    const bool is_named = self->descr && self->descr->text;
    add(format("mapping : %s", is_named ? self->descr->text : "interpol min/max"));
    add(format("distinguished values : %d", self->value_count));
    return self.done();
}
ZL_METHOD(Colorbar, "get-info", colorbar_get_info, METHOD_UPDATES);

// ---- standard bars

/// Returns the standard bar of a display method; `key` is the method's address. The first request
/// makes it, as a copy of the default bar with this title. The bar belongs to the library.
extern "C" void *colorbar_get_stdcolorbar(const void *key, const char *title)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!has_default()) return self.done(nullptr);
    COLORBAR *bar = find_standard(key);
    if (!bar && (bar = new_standard(key, copy_of_default))) store_optional(bar->title, title);
    return self.done(bar);
}
ZL_METHOD(Colorbar, "get-stdcolorbar", colorbar_get_stdcolorbar, 0);

/// Sets place, size, range, distinguished values and title of the standard bar of `key`, or of the
/// default bar for NULL, and answers that bar. A standard bar that is made here takes only its
/// value_format from the default bar.
extern "C" void *colorbar_set_default(VEC3 *position, double height, double width, int display,
                                      double min, double max, int count, const double *values,
                                      const void *key, const char *title)
{
    ZL_RECEIVER(CLASS, on_class);
    COLORBAR *bar = bar_to_set(key, title, plain_defaults);
    if (!bar) return self.done(nullptr);
    if (position) send(bar, "set-position", position);
    send(bar, "set-height", height);
    send(bar, "set-width", width);
    send(bar, "set-display", display);
    set_values(bar, count, values);
    send(bar, "set-min", min);
    send(bar, "set-max", max);
    if (bar != default_colorbar) strcpy(bar->value_format, default_colorbar->value_format);
    return self.done(bar);
}
ZL_METHOD(Colorbar, "set-default", colorbar_set_default, 0);

/// Sets range and title of the standard bar of `key`, or of the default bar for NULL.
extern "C" void *colorbar_set_default_min_max(double min, double max, const void *key,
                                              const char *title)
{
    ZL_RECEIVER(CLASS, on_class);
    COLORBAR *bar = bar_to_set(key, title, copy_of_default);
    if (!bar) return self.done(nullptr);
    send(bar, "set-min", min);
    send(bar, "set-max", max);
    return self.done(bar);
}
ZL_METHOD(Colorbar, "set-default-min-max", colorbar_set_default_min_max, 0);

/// Sets the distinguished values, which are copied, and the title of the standard bar of `key`, or
/// of the default bar for NULL.
extern "C" void *colorbar_set_default_values(int count, const double *values, const void *key,
                                             const char *title)
{
    ZL_RECEIVER(CLASS, on_class);
    COLORBAR *bar = bar_to_set(key, title, copy_of_default);
    if (bar) set_values(bar, count, values);
    return self.done(bar);
}
ZL_METHOD(Colorbar, "set-default-values", colorbar_set_default_values, 0);
