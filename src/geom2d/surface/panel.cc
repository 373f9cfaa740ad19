// The panel of surfaces, and the project "surface" that shows it. There is one for all surfaces: it
// acts on the first animation that is found below the manager's current object.
#include "geom2d/surface/surface.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "projects/new_object.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::surface;

namespace
{

ITEM *panel, *gstatus;
int gstatusflag;

// What a grid shows of itself.
constexpr struct {
    const char *label;
    int bit;
    const char *show, *hide;
} parts[] = {{"geom", GEOM2D_SHOW_SURFACE, "set-geom-send", "unset-geom-send"},
             {"bnd", GEOM2D_SHOW_BND, "set-bnd-send", "unset-bnd-send"},
             {"hor", GEOM2D_SHOW_HOR, "set-hor-send", "unset-hor-send"},
             {"ver", GEOM2D_SHOW_VER, "set-ver-send", "unset-ver-send"}};

bool has_current_object()
{
    if (!standard_manager) return error("time_object_update_panel: no manager");
    return animation::current_object() || error("time_object_update_panel: no current instance");
}

SURFACE *surface_on_show()
{
    SURFACE *object = find_in<SURFACE>(animation::current_object(), Time_Object);
    return g_has_superclass(object, Surface) ? object : nullptr;
}

} // namespace

// ---- which parts are shown

// To the class: the model on show follows the check boxes.
extern "C" void *surface_new_geom_status()
{
    ZL_RECEIVER(CLASS, on_both);
    if (!has_current_object()) return self.done(nullptr);
    const SURFACE *surface = surface_on_show();
    for (const auto &part : parts)
        if (surface && surface->model)
            send_stored(surface->model, gstatusflag & part.bit ? part.show : part.hide);
    // Lines are made when they are first asked for.
    const GEOM2D *grid = surface ? first_grid(surface->model) : nullptr;
    if (grid && !grid->hor && !grid->ver) provide_lines(surface);
    return self.done();
}
ZL_METHOD(Surface, "new-geom-status", surface_new_geom_status, 0);

/// Makes the check boxes tell what the model shows.
extern "C" void *surface_update_geom_status()
{
    ZL_RECEIVER(SURFACE);
    if (const GEOM2D *grid = gstatus ? first_grid(self->model) : nullptr) {
        gstatusflag = grid->flag;
        send(gstatus, "set-refresh", 1);
    }
    return self.done();
}
ZL_METHOD(Surface, "update-geom-status", surface_update_geom_status, 0);

/// To the class: returns the field of those check boxes, which belongs to the class.
extern "C" void *surface_get_geom_status_buttons()
{
    ZL_RECEIVER(CLASS, on_both);
    if (gstatus) return self.done(gstatus);
    ITEM *field =
        new_item(CheckField, I_Name, "geom status", I_Var, &gstatusflag, I_Size, 11.5, 1.0, I_End);
    if (!field) return self.fail("surface_get_geom_status_buttons: can't create checkfield");
    for (const auto &part : parts) {
        ITEM *box = send(field, "new-checkbox", part.label, part.bit, nullptr);
        if (!box) {
            send(field, "delete");
            return self.fail("surface_get_geom_status_buttons: can't create buttons");
        }
        send(box, "set-pref-size", 2.875, 1.0);
        send(box, "set-instance", Surface);
        send(box, "set-method", "new-geom-status");
    }
    send(field, "calc-inter");
    watch(gstatus, field);
    return self.done(field);
}
ZL_METHOD(Surface, "get-geom-status-buttons", surface_get_geom_status_buttons, 0);

// ---- the panel

/// To the class: returns the panel, which belongs to the class.
extern "C" void *surface_get_panel()
{
    ZL_RECEIVER(CLASS, on_both);
    if (panel) return self.done(panel);
    ITEM *reflection = send(Surface, "get-reflect-buttons");
    if (!reflection) return self.fail("surface_get_panel: no reflect buttons");
    ITEM *status = send(Surface, "get-geom-status-buttons");
    if (!status) return self.fail("surface_get_panel: no geom status buttons");
    watch(panel, new_item(Group, I_Name, "surface interface", I_Size, 12.0, 2.5, I_Border, bfBorder,
                          I_Item, reflection, I_Item, status, I_End));
    return panel ? self.done(panel) : self.fail("surface_get_panel: can't create surface panel");
}
ZL_METHOD(Surface, "get-panel", surface_get_panel, 0);

/// To the class: makes the panel show the surface below the manager's current object. It cannot be
/// used when there is none.
extern "C" void *surface_update_panel()
{
    ZL_RECEIVER(CLASS, on_both);
    if (g_batch_mode || !panel) return self.done();
    if (!standard_manager) return self.fail("time_object_update_panel: no manager");
    SURFACE *surface = surface_on_show();
    send(panel, "set", surface ? ACTIVE : INACTIVE);
    if (surface) send(surface, "update-geom-status");
    return self.done();
}
ZL_METHOD(Surface, "update-panel", surface_update_panel, 0);

// ---- the project

void *surface::change_display_buttons(const char *message, const std::vector<const char *> &names)
{
    ZL_RECEIVER(PROJECT);
    ITEM *layer = g_batch_mode ? nullptr : send(Time_Object, "get-display-layer");
    for (const char *name : names)
        if (layer) send_stored(layer, message, format("%s-disp", name).c_str(), name);
    return self.done();
}

namespace
{

const std::vector<const char *> displays = {"domain", "gauss", "conjugate", "associate"};

ITEM *connected_panel()
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager || !send(Surface, "get-panel")) {
        error(manager ? "project_sf_setup: no surface panel" : "project_sf_setup: no manager");
        return nullptr;
    }
    send(manager, "add-cross-depend", Surface, "update-panel");
    send(Surface, "update-panel");
    return panel;
}

} // namespace

extern "C" void *project_surface_init(int)
{
    return change_display_buttons("add-button", displays);
}

extern "C" void *project_surface_exit()
{
    return change_display_buttons("remove-button", displays);
}

extern "C" void *project_surface_add()
{
    return add_new_object(Surface, "surface");
}

ZL_PROJECT("surface", project_surface_setup, hidden)
{
    project.needs("time_object");
    project.on_init("surface-init", project_surface_init);
    project.on_exit("surface-exit", project_surface_exit);
    project.on_add("surface-add", project_surface_add);
    project.item(connected_panel);
}
