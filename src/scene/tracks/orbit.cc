// Orbit, a polygon along which a Ufo travels while the time runs from 0 to 1, and the methods that
// turn the polygons of scenes into such animations.
#include <utility>

#include <rpc/xdr.h>

#include "kernel/objects/class.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/upcast.hh"
#include "scene/tracks/polyline.hh"
#include "scene/tree/scene.hh"
#include "widgets/display_panel.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/scene.h"
#include "zolpa/triang.h"

using namespace zl;
using namespace zl::tracks;

/// A ball that travels along an orbit.
ZL_CLASS(Ufo, TreeObject, UFO);
/// A polygon along which a Ufo travels while the time goes from 0 to 1.
ZL_CLASS(Orbit, Triang1d, ORBIT);

namespace
{

void start_over(ORBIT *orbit)
{
    orbit->fraction = orbit->arc = 0;
    orbit->length = g_triang1d_get_length(reinterpret_cast<TRIANG1D *>(orbit));
    orbit->segment = -1;
}

} // namespace

/// Moves the ball by a vector. An orbit moves it only in this way, from the origin.
extern "C" void *ufo_move(const VEC3 offset)
{
    ZL_RECEIVER(UFO);
    (Vec3(self->position) + offset).copy_to(self->position);
    return self.done();
}
ZL_METHOD(Ufo, "move", ufo_move, changes);

extern "C" void *ufo_xdr(XDR *xdrs)
{
    ZL_RECEIVER(UFO);
    int version = 1;
    return self.done_if(g_xdr_version(xdrs, &version) && g_xdr_vec3(xdrs, self->position));
}
ZL_METHOD(Ufo, "xdr", ufo_xdr, changes);

extern "C" void *ufo_softcopy(UFO *target)
{
    ZL_RECEIVER(UFO);
    UFO *copy = send(self, "^softcopy", target);
    if (copy) Vec3(self->position).copy_to(copy->position);
    return self.done(copy);
}
ZL_METHOD(Ufo, "softcopy", ufo_softcopy, METHOD_UPDATES);

/// Draws the ball as an icosahedron.
extern "C" void *ufo_display()
{
    ZL_RECEIVER(UFO);
    static double radius = 0.1;
    show_panel(ufo_display, [] {
        return Panel{
            send(Bounded_Ruler, "new-instance", &radius, "ufo size", dfDouble, 0.0, 100.0)};
    });
    const double ball[4] = {self->position[0], self->position[1], self->position[2], radius};
    return self.done_if(send(get_icosaeder(ball), "display"));
}
ZL_METHOD(Ufo, "display", ufo_display, METHOD_UPDATES);

/// Puts the Ufo, or a new one, at a fraction of the orbit's length.
extern "C" void *orbit_get_object(UFO *ufo, double fraction)
{
    ZL_RECEIVER(ORBIT);
    ORBIT *orbit = self;
    if (orbit->number_of_points < 1) return self.fail("no points in orbit");
    if (!ufo) ufo = send(Ufo, "new-instance", "ufo");
    if (!g_has_superclass(ufo, Ufo)) return self.fail("no ufo allocable");
    start_over(orbit); // its points may have changed
    orbit->fraction = fraction > 0 ? std::min(fraction, 1.0) : 0;
    Vec3().copy_to(ufo->position);
    send(ufo, "move", point_of(orbit, 0).v);
    for (int i = 0; i + 1 < orbit->number_of_points; i++) {
        const Vec3 step = point_of(orbit, i + 1) - point_of(orbit, i);
        const double left = orbit->fraction * orbit->length - orbit->arc;
        const bool ends_here = length(step) >= left || i + 2 == orbit->number_of_points;
        send(ufo, "move", (ends_here ? unit(step) * left : step).v);
        orbit->segment = i;
        if (ends_here) break;
        orbit->arc += length(step);
    }
    return self.done(ufo);
}
ZL_METHOD(Orbit, "get-object", orbit_get_object, METHOD_UPDATES);

// Without it, files would hold a Triang1d.
extern "C" void *orbit_xdr(XDR *xdrs)
{
    ZL_RECEIVER(ORBIT);
    int version = 1;
    return self.done_if(g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self));
}
ZL_METHOD(Orbit, "xdr", orbit_xdr, changes);

/// Gives the target, or a new Orbit, the points of the polygon.
extern "C" void *triang1d_copy2orbit(ORBIT *target)
{
    ZL_RECEIVER(TRIANG1D);
    if (!target) target = send(Orbit, "new-instance", "orbit");
    if (!g_has_superclass(target, Orbit) || !send(self, "@Triang1d:softcopy", target))
        return self.done(nullptr);
    start_over(target);
    return self.done(target);
}
ZL_METHOD(Triang1d, "copy2orbit", triang1d_copy2orbit, METHOD_UPDATES);

/// Makes the scene's object the source of a new TimeScene, which takes its place. Returns that.
extern "C" void *scene_animate_send()
{
    ZL_RECEIVER(SCENE);
    if (!self->object) return self.done(nullptr);
    TIMESCENE *animated = send(TimeScene, "new-instance", "animate");
    if (!animated) return self.done(nullptr);
    animated->dynamic = std::exchange(self->object, as_instance(animated));
    tell_tree_changed();
    return self.done(animated);
}
ZL_METHOD(Scene, "animate-send", scene_animate_send, changes);

/// Replaces the polygon that is the scene's source by an Orbit.
extern "C" void *timescene_tr1d2orbit_send()
{
    ZL_RECEIVER(TIMESCENE);
    INSTANCE *orbit = nullptr;
    if (g_has_superclass(self->dynamic, Triang1d))
        orbit = send(self->dynamic, "copy2orbit", nullptr);
    if (!orbit) return self.done(nullptr);
    send(self, "set-dynamic", orbit);
    send(orbit, "delete");
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(TimeScene, "tr1d2orbit-send", timescene_tr1d2orbit_send, changes);

/// Lets a ball travel with the main time along each polygon of this and the next scenes. The
/// receiver's own object must be one.
extern "C" void *scene_animate_orbits_send()
{
    ZL_RECEIVER(SCENE);
    Visit visit(self);
    if (!visit || !g_has_superclass(self->object, Triang1d)) return self.done(nullptr);
    for (SCENE *scene : chain_of(self))
        if (g_has_superclass(scene->object, Triang1d) && send(scene, "animate-send")) {
            send(scene->object, "tr1d2orbit-send");
            send(scene->object, "switch-sync-send");
        } else if (g_has_superclass(scene->object, Scene)) {
            send(scene->object, "animate-orbits-send");
        }
    return self.done();
}
ZL_METHOD(Scene, "animate-orbits-send", scene_animate_orbits_send, changes);
