// Surfaces in the picture: each family, the associate surfaces between a surface and its conjugate,
// and scenes of their own for the parts of the model.
#include <numbers>

#include "geom2d/surface/surface.hh"
#include "kernel/objects/new_object.hh"
#include "kernel/objects/sending.hh"
#include "triang/display/explode.hh"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::surface;

// ---- the families

void surface::display_family(SURFACE *surface, const CHAIN *family)
{
    if (!family) return;
    g_check_bounds(surface->time, 0, 1);
    if (CHAIN *state = animation::fetch_state(as_animation(surface), family, *surface->time))
        send(state, "universal", "display");
}

namespace
{

void *display_receivers(CHAIN *SURFACE::*family)
{
    ZL_RECEIVER(SURFACE);
    SURFACE *surface = self;
    display_family(surface, surface->*family);
    return self.done();
}

} // namespace

/// Displays the model as it is at the present time. `object` is what was drawn, also after
/// "domain-disp", "gauss-disp" and "conjugate-disp".
extern "C" void *surface_display()
{
    return display_receivers(&SURFACE::model);
}
ZL_METHOD(Surface, "display", surface_display, METHOD_UPDATES);

/// Displays the parameter domain.
extern "C" void *surface_domain_disp()
{
    return display_receivers(&SURFACE::domain);
}
ZL_METHOD(Surface, "domain-disp", surface_domain_disp, METHOD_UPDATES);

/// Displays the Gauss image.
extern "C" void *surface_gauss_disp()
{
    return display_receivers(&SURFACE::gauss);
}
ZL_METHOD(Surface, "gauss-disp", surface_gauss_disp, METHOD_UPDATES);

/// Displays the conjugate surface.
extern "C" void *surface_conjugate_disp()
{
    return display_receivers(&SURFACE::conjugate);
}
ZL_METHOD(Surface, "conjugate-disp", surface_conjugate_disp, METHOD_UPDATES);

/// Displays the model with the lines in which the planes of its boundary curves meet.
extern "C" void *surface_symmetry_disp()
{
    ZL_RECEIVER(SURFACE);
    send(self, "display");
    for (const CHAIN *link : links_of(self->object)) {
        GEOM2D *grid = as_geom2d(link->object);
        INSTANCE *lines = grid && curve_count(grid) ? send(grid, "compute-symmetries") : nullptr;
        if (!lines) continue;
        send(lines, "display");
        send(lines, "delete");
    }
    return self.done();
}
ZL_METHOD(Surface, "symmetry-disp", surface_symmetry_disp, METHOD_UPDATES);

/// Displays the model flying apart. The explosion reaches the time of its ruler when the time of
/// the surface is 1.
extern "C" void *surface_explode_disp()
{
    ZL_RECEIVER(SURFACE);
    if (CHAIN *state = send(self, "get-object", *self->time))
        triang::display_exploding(state, *self->time);
    return self.done();
}
ZL_METHOD(Surface, "explode-disp", surface_explode_disp, METHOD_UPDATES);

/// Draws the states of the model side by side, as "multi-disp" has set them.
extern "C" void *surface_multi_display()
{
    Self<SURFACE> self(on_instance);
    return self ? self.done(send(self, "do-multi-display", self->model)) : self.refuse();
}
ZL_METHOD(Surface, "multi-display", surface_multi_display, METHOD_UPDATES);

// In what was drawn last.
extern "C" void *surface_find_pick(double *point, double x, double y, INSTANCE **found,
                                   double *min_dist)
{
    ZL_RECEIVER(SURFACE);
    if (self->object)
        send(self->object, "find-pick", point, x, y, found, min_dist);
    else
        *found = nullptr;
    return self.done();
}
ZL_METHOD(Surface, "find-pick", surface_find_pick, METHOD_UPDATES);

// ---- the associate family

namespace
{
double ASSO;
bool asso_follows_time;
} // namespace

/// To the class or an instance: returns the address of the angle that "associate-disp" shows.
extern "C" void *surface_get_asso()
{
    ZL_RECEIVER(CLASS, on_both);
    const double *time = send(Time_Object, "get-time");
    if (asso_follows_time) ASSO = 90 * *time;
    return self.done(&ASSO);
}
ZL_METHOD(Surface, "get-asso", surface_get_asso, 0);

/// Makes the angle of "associate-disp" run from 0 to 90 degrees with the time, or stops it. Returns
/// its address.
extern "C" void *surface_asso2time_send()
{
    ZL_RECEIVER(CLASS, on_both);
    asso_follows_time = !asso_follows_time;
    return self.done(&ASSO);
}
ZL_METHOD(Surface, "asso2time-send", surface_asso2time_send, 0);

/// Displays the associate surface at an angle: the surface at 0 degrees, its conjugate at 90.
extern "C" void *surface_associate(double angle)
{
    ZL_RECEIVER(SURFACE);
    if (!self->geometry || !self->conjugate) return self.done(nullptr);
    g_check_bounds(self->time, 0, 1);
    const CHAIN *state = animation::fetch_state(as_animation(self), self->geometry, *self->time);
    CHAIN *conjugate = send(self->conjugate, "get-object", self->conj_inter, *self->time);
    static CHAIN *assoc = new_object(Chain, "assoc");
    if (!state || !conjugate) return self.done(nullptr);
    self->conj_inter = conjugate;
    const double phi = angle * std::numbers::pi / 180;
    send(assoc, "interpol-fac", state, conjugate, std::cos(phi), std::sin(phi));
    send(assoc, "universal", "display");
    return self.done();
}
ZL_METHOD(Surface, "associate", surface_associate, METHOD_UPDATES);

/// "associate" with a ruler for the angle.
extern "C" void *surface_associate_disp()
{
    ZL_RECEIVER(SURFACE);
    const double *angle = send(self, "get-asso");
    show_panel(surface_associate_disp, [] {
        return Panel{new_item(Ruler, I_Name, "phi", I_Var, &ASSO, dfDouble, I_Offset, -180.0,
                              I_Scale, 360.0, I_End)};
    });
    return self.done(send(self, "associate", *angle));
}
ZL_METHOD(Surface, "associate-disp", surface_associate_disp, METHOD_UPDATES);

// ---- a scene for each part

/// Makes `tree`: four time scenes that follow the main time, and show the model, its boundary
/// curves and its two families of parameter lines. Returns NULL when there is no model.
extern "C" void *surface_make_tree_send()
{
    ZL_RECEIVER(SURFACE);
    refer(self->tree, nullptr);
    if (!self->model || !self->object) return self.done(nullptr);
    const std::pair<const char *, const char *> parts[] = {
        {"model", nullptr}, {"bnd", "bnd-disp"}, {"hor", "hor-disp"}, {"ver", "ver-disp"}};
    TIMESCENE **place = &self->tree;
    for (const auto &[name, method] : parts) {
        TIMESCENE *scene = *place = send(TimeScene, "new-instance", name);
        if (!scene) {
            refer(self->tree, nullptr);
            return self.fail("surface_make_tree_send: can't create timescenes");
        }
        send(scene, "set-dynamic", self->model);
        send(scene, "set-object", send(self, "get-object", scene->time));
        if (method) store_method(scene->method, method);
        send(scene, "switch-sync-send");
        place = reinterpret_cast<TIMESCENE **>(&scene->next_scene);
    }
    if (standard_manager) send(standard_manager, "recalc-cross");
    return self.done();
}
ZL_METHOD(Surface, "make-tree-send", surface_make_tree_send, changes);
