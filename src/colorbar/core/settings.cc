// The settings of a bar, one by one and as a list of tags, and the resource section "/Colorbar".
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "colorbar/core/bar.hh"
#include "colorbar/core/items.hh"
#include "kernel/objects/variadic.hh"
#include "kernel/resources/rcdev.hh"
#include "manager/standard.hh"

using namespace zl;

extern "C" {
COLORBAR_SETTINGS g_colorbar_settings = {1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
int g_colorbar_settings_read;
}

const COLORBAR_SETTINGS &zl::colorbar_settings()
{
    if (!g_colorbar_settings_read) {
        g_colorbar_settings_read = 1;
        g_resourcedev_parse(Colorbar, "/Colorbar");
    }
    return g_colorbar_settings;
}

void zl::request_redraw()
{
    if (standard_manager) send(standard_manager, "set-graphic-redraw", 1);
}

void zl::refresh(COLORBAR *bar)
{
    bar->texture_flags |= CB_TEXTURE_OUTDATED | CB_TMATRIX_OUTDATED;
    update_editor(bar);
    request_redraw();
}

// ---- settings that are one field each

namespace
{

template <class Number> void store(Number &field, Number value)
{
    field = value;
}

void store(VEC3 &field, const VEC3 *value)
{
    if (value) memmove(field, value, sizeof field);
}

void store_positive(double &field, double value)
{
    if (value > 0) field = value;
}

template <class Value> void *run_setter(void (*set)(COLORBAR *, Value), Value value)
{
    ZL_RECEIVER(COLORBAR);
    set(self, value);
    return self.done();
}

template <class Field> void *run_getter(Field COLORBAR::*field, Field *out)
{
    ZL_RECEIVER(COLORBAR);
    if (!out) return self.fail("Colorbar: NULL pointer for the value");
    memcpy(out, &(static_cast<COLORBAR *>(self)->*field), sizeof *out);
    return self.done();
}

} // namespace

// The function g_colorbar_set_<name> and two methods. The comment above each use describes both.
#define SETTING(name, set_method, get_method, Argument, Place, field, keep)                        \
    void g_colorbar_set_##name(COLORBAR *bar, Argument value)                                      \
    {                                                                                              \
        keep(bar->field, value);                                                                   \
        refresh(bar);                                                                              \
    }                                                                                              \
    extern "C" void *colorbar_set_##name(Argument value)                                           \
    {                                                                                              \
        return run_setter(g_colorbar_set_##name, value);                                           \
    }                                                                                              \
    extern "C" void *colorbar_get_##name(Place place)                                              \
    {                                                                                              \
        return run_getter(&COLORBAR::field, place);                                                \
    }                                                                                              \
    ZL_METHOD(Colorbar, set_method, colorbar_set_##name, changes);                                 \
    ZL_METHOD(Colorbar, get_method, colorbar_get_##name, METHOD_UPDATES)

/// Whether the bar is drawn, and how: the bits CB_SHOWN and CB_OPAQUE.
SETTING(display, "set-display", "get-display", int, int *, display, store);
/// The number of patches that the drawn bar consists of.
SETTING(resolution, "set-resolution", "get-resolution", int, int *, resolution, store);
/// The direction of the bands of colour, CB_HORIZONTAL or CB_VERTICAL.
SETTING(orientation, "set-orientation", "get-orientation", int, int *, orientation, store);
/// The lower left corner of the drawn bar, in a window from -1 to 1.
SETTING(position, "set-position", "get-position", VEC3 *, VEC3 *, position, store);
/// The width of the drawn bar, in a window from -1 to 1.
SETTING(width, "set-width", "get-width", double, double *, width, store);
/// The height of the drawn bar, in a window from -1 to 1.
SETTING(height, "set-height", "get-height", double, double *, height, store);
/// The opacity of the drawn bar.
SETTING(displayopacity, "set-displayopacity", "get-displayopacity", double, double *,
        display_opacity, store);
/// The value at the lower end of the range.
SETTING(min, "set-min", "get-min", double, double *, min, store);
/// The value at the upper end of the range.
SETTING(max, "set-max", "get-max", double, double *, max, store);
/// The colour at the lower end of the range.
SETTING(mincolor, "set-mincolor", "get-mincolor", VEC3 *, VEC3 *, min_color, store);
/// The colour at the upper end of the range.
SETTING(maxcolor, "set-maxcolor", "get-maxcolor", VEC3 *, VEC3 *, max_color, store);
/// The opacity at the lower end of the range.
SETTING(minopacity, "set-minopacity", "get-minopacity", double, double *, min_opacity, store);
/// The opacity at the upper end of the range.
SETTING(maxopacity, "set-maxopacity", "get-maxopacity", double, double *, max_opacity, store);
/// The colour of the arrows at distinguished values that have none of their own.
SETTING(arrowcolor, "set-arrowcolor", "get-arrowcolor", VEC3 *, VEC3 *, arrow_color, store);
/// The colour of the labels of distinguished values that have none of their own.
SETTING(textcolor, "set-textcolor", "get-textcolor", VEC3 *, VEC3 *, text_color, store);
/// The colour of the box around the drawn bar, and of its marks.
SETTING(boxcolor, "set-boxcolor", "get-boxcolor", VEC3 *, VEC3 *, box_color, store);
/// The colour of the lines at distinguished values that have none of their own.
SETTING(linecolor, "set-linecolor", "get-linecolor", VEC3 *, VEC3 *, line_color, store);
/// The opacity of the lines at distinguished values that have no colour of their own.
SETTING(lineopacity, "set-lineopacity", "get-lineopacity", double, double *, line_opacity, store);
/// Isolines stand at (i + line-start) * line-distance above min.
SETTING(line_start, "set-line-start", "get-line-start", double, double *, line_start, store);
/// The distance of isolines, in values; some displays take it in ranges.
SETTING(line_distance, "set-line-distance", "get-line-distance", double, double *, line_distance,
        store);
/// What becomes of values outside the range: CB_OOR_NONE_CLAMP ...
SETTING(oormode, "set-oormode", "get-oormode", int, int *, oor_mode, store);
/// Whether a box is drawn around the bar: CB_BOX_OFF, CB_BOX_IN_GRID or CB_BOX_ON.
SETTING(boxmode, "set-boxmode", "get-boxmode", int, int *, box_mode, store);
/// How much more is drawn above max, as a fraction of the range. Only numbers above 0 are taken.
SETTING(superarea, "set-superarea", "get-superarea", double, double *, superarea, store_positive);
/// How much more is drawn below min, as a fraction of the range. Only numbers above 0 are taken.
SETTING(subarea, "set-subarea", "get-subarea", double, double *, subarea, store_positive);
/// The texture has 2 to this power texels.
SETTING(texture_resolution, "set-texture-resolution", "get-texture-resolution", int, int *,
        texture_resolution, store);

/// Switches the drawing of the bar on or off.
extern "C" void *colorbar_on_off()
{
    ZL_RECEIVER(COLORBAR);
    self->display ^= CB_SHOWN;
    update(self->button_group);
    refresh(self);
    return self.done();
}
ZL_METHOD(Colorbar, "on-off", colorbar_on_off, 0);

/// Stores 1 when the editor does NOT offer the settings of isolines, else 0.
extern "C" void *colorbar_has_isoline_support(int *answer)
{
    ZL_RECEIVER(COLORBAR);
    if (answer) *answer = !self->line_editing;
    return self.done();
}
ZL_METHOD(Colorbar, "has-isoline-support", colorbar_has_isoline_support, 0);

/// Stores 1 when the editor does NOT offer opacities, else 0.
extern "C" void *colorbar_has_opacity_support(int *answer)
{
    ZL_RECEIVER(COLORBAR);
    if (answer) *answer = !self->opacity_editing;
    return self.done();
}
ZL_METHOD(Colorbar, "has-opacity-support", colorbar_has_opacity_support, 0);

// ---- what the user may change

void g_colorbar_process_flags(COLORBAR *bar)
{
    set_usable(bar->module_group, !(bar->flags & CB_SETTINGS_LOCKED));
    set_usable(bar->module_choice, !(bar->flags & CB_MODULE_LOCKED));
    refresh(bar);
}

void g_colorbar_set_flags(COLORBAR *bar, int flags)
{
    bar->flags = flags;
    g_colorbar_process_flags(bar);
}

void g_colorbar_change_flags(COLORBAR *bar, int mode, int bits)
{
    if (mode == CB_SET_BITS)
        g_colorbar_set_flags(bar, bar->flags | bits);
    else if (mode == CB_CLEAR_BITS)
        g_colorbar_set_flags(bar, bar->flags & ~bits);
    else if (mode == CB_TOGGLE_BITS)
        g_colorbar_set_flags(bar, bar->flags ^ bits);
    else
        error("g_colorbar_change_flags: this flag modifier is not supported.");
}

/// Locks the choice of the module (CB_MODULE_LOCKED) and its settings (CB_SETTINGS_LOCKED).
extern "C" void *colorbar_set_flags(int flags)
{
    return run_setter(g_colorbar_set_flags, flags);
}
ZL_METHOD(Colorbar, "set-flags", colorbar_set_flags, 0);

/// Stores which parts of the editor are locked (CB_MODULE_LOCKED, CB_SETTINGS_LOCKED).
extern "C" void *colorbar_get_flags(int *flags)
{
    return run_getter(&COLORBAR::flags, flags);
}
ZL_METHOD(Colorbar, "get-flags", colorbar_get_flags, 0);

/// Sets, clears or toggles some of the bits of "set-flags": CB_SET_BITS, CB_CLEAR_BITS or
/// CB_TOGGLE_BITS.
extern "C" void *colorbar_change_flags(int mode, int bits)
{
    ZL_RECEIVER(COLORBAR);
    g_colorbar_change_flags(self, mode, bits);
    return self.done();
}
ZL_METHOD(Colorbar, "change-flags", colorbar_change_flags, 0);

// ---- the module

void g_colorbar_set_module_inst(COLORBAR *bar, COLORBARMODULE *mapping)
{
    if (mapping && !send(mapping->isa, "find-method", "get-descr")) {
        error("Colorbar set-module: module of unexpected class.");
        return;
    }
    if (!mapping || mapping != bar->module) {
        g_colorbar_moduleinst_remove(bar);
        g_colorbar_moduleinst_set(bar, mapping);
    }
    refresh(bar);
}

void g_colorbar_set_module(COLORBAR *bar, CLASS **module_class)
{
    if (!module_class) return;
    if (COLORBARMODULE *mapping = g_colorbar_moduleinst_create(bar, *module_class))
        g_colorbar_set_module_inst(bar, mapping);
}

void g_colorbar_set_mode(COLORBAR *bar, int value)
{
    CBM_HANDLER *handler = g_colorbar_modulehandler_for_value(bar, value);
    if (!handler)
        error("g_colorbar_set_mode: this mode is not supported.");
    else if (handler->module_class)
        g_colorbar_set_module(bar, &handler->module_class);
    else
        g_colorbar_set_module_inst(bar, nullptr);
}

/// Gives the bar a new module of the class that has this value in the chooser; 0 is no module.
extern "C" void *colorbar_set_mode(int value)
{
    return run_setter(g_colorbar_set_mode, value);
}
ZL_METHOD(Colorbar, "set-mode", colorbar_set_mode, changes);

/// Gives the bar a new module of a class, given by the address of its variable.
extern "C" void *colorbar_set_module(CLASS **module_class)
{
    return run_setter(g_colorbar_set_module, module_class);
}
ZL_METHOD(Colorbar, "set-module", colorbar_set_module, changes);

/// Gives the bar this module, or none for NULL. The bar takes over the caller's reference.
extern "C" void *colorbar_set_module_inst(COLORBARMODULE *mapping)
{
    return run_setter(g_colorbar_set_module_inst, mapping);
}
ZL_METHOD(Colorbar, "set-module-inst", colorbar_set_module_inst, changes);

/// Stores the class of the bar's module, or NULL.
extern "C" void *colorbar_get_module(CLASS **module_class)
{
    ZL_RECEIVER(COLORBAR);
    if (module_class) *module_class = self->module ? self->module->isa : nullptr;
    return self.done();
}
ZL_METHOD(Colorbar, "get-module", colorbar_get_module, METHOD_UPDATES);

/// Returns the bar itself; its module stands in the field `module`.
extern "C" void *colorbar_get_module_inst()
{
    Self<COLORBAR> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Colorbar, "get-module-inst", colorbar_get_module_inst, 0);

// ---- after changes of the fields

namespace
{

void *mark_outdated(int flags, bool redraws)
{
    ZL_RECEIVER(COLORBAR);
    self->texture_flags |= flags;
    if (redraws) request_redraw();
    return self.done();
}

} // namespace

/// Has the texture made anew and the picture drawn again.
extern "C" void *colorbar_outdate()
{
    return mark_outdated(CB_TEXTURE_OUTDATED | CB_TMATRIX_OUTDATED, true);
}
ZL_METHOD(Colorbar, "outdate", colorbar_outdate, 0);

/// Has the texture made anew when it is used next.
extern "C" void *colorbar_outdate_texture()
{
    return mark_outdated(CB_TEXTURE_OUTDATED, false);
}
ZL_METHOD(Colorbar, "outdate-texture", colorbar_outdate_texture, 0);

/// Has the matrix of the texture made anew when it is used next.
extern "C" void *colorbar_outdate_tmatrix()
{
    return mark_outdated(CB_TMATRIX_OUTDATED, false);
}
ZL_METHOD(Colorbar, "outdate-tmatrix", colorbar_outdate_tmatrix, 0);

// ---- lists of tags

namespace
{

// A tag whose values are stored: an int, or runs of doubles.
struct StoredTag {
    int tag;
    int outdates;
    int *whole;
    struct {
        double *first;
        int count;
    } runs[2];
};

// Answers the texture flags that the change sets, or -1 for a tag of another kind.
int store_tag(COLORBAR *bar, int tag, va_list &values)
{
    constexpr int texture = CB_TEXTURE_OUTDATED;
    // The texture of a module that takes the values themselves depends on the range.
    const bool is_absolute = bar->descr && !(bar->descr->flags & CBM_NORMED);
    const int range = CB_TMATRIX_OUTDATED | (is_absolute ? texture : 0);
    const StoredTag rows[] = {
        {CB_DISPLAY, 0, &bar->display, {}},
        {CB_BOX_MODE, 0, &bar->box_mode, {}},
        {CB_BOX_MODE2, 0, &bar->box_mode, {}},
        {CB_RESOLUTION, 0, &bar->resolution, {}},
        {CB_TEXTURE_RESOLUTION, texture, &bar->texture_resolution, {}},
        {CB_ORIENTATION, 0, &bar->orientation, {}},
        {CB_POSITION, 0, nullptr, {{bar->position, 3}}},
        {CB_SIZE, 0, nullptr, {{&bar->width, 1}, {&bar->height, 1}}},
        {CB_WIDTH, 0, nullptr, {{&bar->width, 1}}},
        {CB_HEIGHT, 0, nullptr, {{&bar->height, 1}}},
        {CB_DISPLAY_OPACITY, texture, nullptr, {{&bar->display_opacity, 1}}},
        {CB_SUPERAREA, 0, nullptr, {{&bar->superarea, 1}}},
        {CB_SUBAREA, 0, nullptr, {{&bar->subarea, 1}}},
        {CB_LINE_START, 0, nullptr, {{&bar->line_start, 1}}},
        {CB_LINE_DISTANCE, 0, nullptr, {{&bar->line_distance, 1}}},
        {CB_MIN_MAX, range, nullptr, {{&bar->min, 1}, {&bar->max, 1}}},
        {CB_MIN, range, nullptr, {{&bar->min, 1}}},
        {CB_MAX, range, nullptr, {{&bar->max, 1}}},
        {CB_MIN_MAX_COLOR, texture, nullptr, {{bar->min_color, 3}, {bar->max_color, 3}}},
        {CB_MIN_COLOR, texture, nullptr, {{bar->min_color, 3}}},
        {CB_MIN_OPACITY, texture, nullptr, {{&bar->min_opacity, 1}}},
        {CB_MAX_COLOR, texture, nullptr, {{bar->max_color, 3}}},
        {CB_MAX_OPACITY, texture, nullptr, {{&bar->max_opacity, 1}}},
        {CB_ARROW_COLOR, 0, nullptr, {{bar->arrow_color, 3}}},
        {CB_TEXT_COLOR, 0, nullptr, {{bar->text_color, 3}}},
        {CB_LINE_COLOR, 0, nullptr, {{bar->line_color, 3}}},
        {CB_LINE_OPACITY, texture, nullptr, {{&bar->line_opacity, 1}}},
        {CB_BOX_COLOR, 0, nullptr, {{bar->box_color, 3}}},
    };
    for (const StoredTag &row : rows) {
        if (row.tag != tag) continue;
        if (row.whole) *row.whole = va_arg(values, int);
        for (const auto &run : row.runs)
            for (int i = 0; i < run.count; i++) run.first[i] = va_arg(values, double);
        return row.outdates;
    }
    return -1;
}

void run_tag(COLORBAR *bar, int tag, va_list &values)
{
    switch (tag) {
    case CB_ADD_MODULE:
        send(bar, "add-module", va_arg(values, CLASS **));
        break;
    case CB_ADD_MODULES:
        send(bar, "add-modules", va_arg(values, CLASS ***));
        break;
    case CB_MODULE:
        g_colorbar_set_module(bar, va_arg(values, CLASS **));
        break;
    case CB_MODULE_INST:
        g_colorbar_set_module_inst(bar, va_arg(values, COLORBARMODULE *));
        break;
    case CB_FIX_MODULE:
        g_colorbar_change_flags(bar, CB_SET_BITS, CB_MODULE_LOCKED);
        break;
    case CB_FIX_MODULE_SETTINGS:
        g_colorbar_change_flags(bar, CB_SET_BITS, CB_SETTINGS_LOCKED);
        break;
    default:
        fprintf(stderr, "Colorbar setup: unknown tag %d\n", tag);
    }
}

} // namespace

static void *store_tags(int tag, va_list &values)
{
    ZL_RECEIVER(COLORBAR);
    bool changed = false;
    for (; tag != CB_END; tag = va_arg(values, int)) {
        const int outdates = store_tag(self, tag, values);
        if (outdates < 0) {
            run_tag(self, tag, values);
            continue;
        }
        self->texture_flags |= outdates;
        changed = true;
    }
    if (!changed) return self.done();
    update_editor(self);
    request_redraw();
    return self.done();
}

/// Changes many settings at once: tags (CB_MIN_MAX ...) with their values, then CB_END. C++ callers
/// send this with ZOLPA, too.
extern "C" void *colorbar_setup(int first_tag, ...)
{
    va_list values;
    va_start(values, first_tag);
    void *bar = guarded("colorbar_setup", [&] { return store_tags(first_tag, values); });
    va_end(values);
    return bar;
}
ZL_METHOD(Colorbar, "setup", colorbar_setup, changes);

// ---- the resource section

extern "C" void *colorbar_get_rclist()
{
    ZL_RECEIVER(CLASS, on_both);
    COLORBAR_SETTINGS &all = g_colorbar_settings;
    const struct {
        const char *key;
        int *variable;
    } rows[] = {{"user_level", &all.user_level},
                {"auto_display", &all.auto_display},
                {"traditional_look", &all.traditional_look},
                {"enable_commandline", &all.enable_commandline},
                {"enable_modules", &all.enable_modules},
                {"enable_values", &all.enable_values},
                {"enable_scaling", &all.enable_scaling},
                {"enable_box", &all.enable_box},
                {"enable_resolution", &all.enable_resolution},
                {"enable_minmaxcolor", &all.enable_minmaxcolor},
                {"disable_predefined_maps", &all.disable_predefined_maps},
                {"disable_displaylists", &all.disable_displaylists}};
    G_LIST *list = inherited_settings();
    for (const auto &row : rows) list = g_rclist_add(list, row.key, row.variable, RC_INT);
    return self.done(list);
}
ZL_METHOD(Colorbar, "get-rclist", colorbar_get_rclist, 0);

extern "C" void *colorbar_resource(RC_ITEM *item, G_LIST *list)
{
    ZL_RECEIVER(CLASS, on_both);
    return self.done_if(take_setting("/Colorbar", item, list));
}
ZL_METHOD(Colorbar, "resource", colorbar_resource, 0);
