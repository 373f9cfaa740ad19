// Reflection_Control, the settings for the reflection of a surface, and the buttons for them.
#include <rpc/xdr.h>
#include <span>

#include "geom2d/surface/surface.hh"
#include "kernel/objects/free_hook.hh"
#include "projects/project.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::surface;

ZL_CLASS(Reflection_Control, Root, REFLECTION_CONTROL);

namespace
{
int chosen_type = REFLECT_AUTOMATIC, chosen_links = REFLECT_ALL, chosen_families = REFLECT_MODEL;
}

int get_reflection_type()
{
    return chosen_type;
}

int get_reflection_obj()
{
    return chosen_links | chosen_families;
}

// ---- the settings

void surface::init_reflection(REFLECTION_CONTROL *reflection)
{
    reflection->type = get_reflection_type();
    reflection->object = get_reflection_obj();
    reflection->pick_object = reflection->pick_component = reflection->orientation = 0;
}

void surface::mark_links(SURFACE *surface, int mark)
{
    for (CHAIN *link : links_of(surface->object)) link->flags = mark;
}

/// Takes the settings from the buttons, and forgets what was picked.
extern "C" void *reflection_control_init()
{
    ZL_RECEIVER(REFLECTION_CONTROL);
    init_reflection(self);
    return self.done();
}
ZL_PROJECT_METHOD("surface", Reflection_Control, "init", reflection_control_init, changes);

extern "C" void *reflection_control_xdr(XDR *xdrs)
{
    ZL_RECEIVER(REFLECTION_CONTROL);
    int version = 1;
    bool coded = g_xdr_version(xdrs, &version);
    for (int *value : {&self->type, &self->object, &self->last_link, &self->pick_object,
                       &self->pick_component, &self->orientation})
        coded = coded && xdr_int(xdrs, value);
    return self.done_if(coded);
}
ZL_METHOD(Reflection_Control, "xdr", reflection_control_xdr, changes);

/// Takes the settings of the reflection from the buttons.
extern "C" void *surface_reflect_init()
{
    ZL_RECEIVER(SURFACE);
    return self.done_if(self->reflection && send(self->reflection, "init"));
}
ZL_PROJECT_METHOD("surface", Surface, "reflect-init", surface_reflect_init, changes);

// ---- the buttons

extern "C" void *layer_reflect_ok()
{
    ZL_RECEIVER(LAYER);
    if (!standard_manager) return self.fail("layer_reflect_ok: no mgr");
    if (INSTANCE *current = animation::current_object()) send(current, "reflect-init");
    send(self, "hide");
    return self.done();
}
ZL_METHOD(Layer, "reflect-ok", layer_reflect_ok, 0);

namespace
{

// The boxes have the bits from `first_bit` on, one after the other.
ITEM *check_field(const char *name, int *variable, double x, double y, int first_bit,
                  std::initializer_list<const char *> labels, int mode = CHECK_INDEPENDENT)
{
    ITEM *field = new_item(CheckField, I_Name, name, I_Var, variable, I_Border, bfBorder | bfTitle,
                           I_MaskMode, mode, I_Size, 5.0, labels.size() + 1.25, I_Pos, x, y, I_End);
    int bit = first_bit;
    for (const char *label : labels) {
        ITEM *box = field ? send(field, "new-checkbox", label, bit, nullptr) : nullptr;
        if (box) send(box, "set-pref-size", 4.5, 1.0);
        bit *= 2;
    }
    if (field) send(field, "calc-inter");
    return field;
}

ITEM *settings_layer()
{
    ITEM *kinds = check_field("type", &chosen_type, 0.5, 13.75, REFLECT_AUTOMATIC,
                              {"automatic", "planar curve", "straight line", "point invers.",
                               "normal rot.", "circle inv.", "h3 plane", "h3 line", "h3 point inv.",
                               "h3 normal rot.", "s3 plane", "s3 line"},
                              CHECK_EXCLUSIVE);
    ITEM *links = check_field("select", &chosen_links, 6, 2.75, REFLECT_ALL, {"all"});
    ITEM *families = check_field("object", &chosen_families, 6, 10.5, REFLECT_MODEL,
                                 {"model", "geometry", "domain", "gauss", "conjugate", "newton"});
    ITEM *layer = new_item(Layer, I_Name, "config reflect", I_Size, 12.0, 15.5, I_Redraw, 0, //
                           I_Item, kinds, I_Item, links, I_Item, families, I_End);
    if (!layer) return nullptr;
    ITEM *ok = new_item(Button, I_Name, "OK", I_Size, 5.0, 2.0, I_Pos, 6.0, 13.75, I_Instance,
                        layer, I_Method, "reflect-ok", I_End);
    if (ok) send(layer, "add-inter", ok);
    return layer;
}

} // namespace

/// To the class: returns the group with the buttons for reflections, which belongs to the class.
extern "C" void *surface_get_reflect_buttons()
{
    ZL_RECEIVER(CLASS, on_both);
    static ITEM *group;
    if (group) return self.done(group);
    auto button = [](const char *label, const char *method, double width) -> ITEM * {
        return new_item(Button, I_Name, label, I_Method, method, I_Size, width, 1.0, I_End);
    };
    ITEM *reflect = button("reflect", "reflect-send", 3.2);
    ITEM *undo = button("refl: del last", "reflect-delete-send", 4.4);
    ITEM *config = button("refl: config", "show", 3.9), *layer = settings_layer();
    if (!reflect || !undo || !config || !layer)
        return self.fail("surface_get_reflect_buttons: can't create buttons");
    send(config, "set-instance", layer);
    send(config, "set-add-action", "add-layers", "remove-layers");
    send(config, "set-redraw-flag", 0);
    // The layer knows its creator from now on, and joins its list when it is shown.
    send(config, "layer-list-add", layer);
    send(config, "layer-list-remove", layer);
    ends_with(config, layer);
    watch(group, new_item(Group, I_Size, 11.5, 1.0, I_Border, 0, I_Item, reflect, I_Item, undo,
                          I_Item, config, I_End));
    return group ? self.done(group)
                 : self.fail("surface_get_reflect_buttons: can't create rfl group");
}
ZL_METHOD(Surface, "get-reflect-buttons", surface_get_reflect_buttons, 0);
