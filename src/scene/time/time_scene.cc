// TimeScene, a scene whose object changes with time. Before the object is used, it is fetched from
// the time-dependent source, unless the scene has it already.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <utility>

#include <rpc/xdr.h>

#include "kernel/memory/reserve.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/info.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "scene/time/edits.hh"
#include "scene/time/time_step.hh"
#include "triang/algorithms/loans.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/scene/time_series.h"

using namespace zl;

/// A scene that shows what a time series, or another source, is at the scene's time.
ZL_CLASS(TimeScene, Scene, TIMESCENE);

namespace
{

// A source that has nothing for the time leaves the scene at the time of the object that it has,
// unless that time is unknown, because the object was to be fetched again.
void fetch(TIMESCENE *scene)
{
    // What scenes and lists answer to messages that they only pass on is no object to keep.
    if (send(scene->dynamic, "find-method", "get-object") && time::fetch_object(scene, scene->time))
        return;
    if (std::isnan(scene->object_time)) {
        scene->object_time = scene->time;
    } else {
        scene->time = scene->object_time;
    }
}

// Before the object is read: it may have borrowed arrays that a client has taken from the source.
void replace_lost_arrays(TIMESCENE *scene)
{
    if (!triang::check_loan(scene->object) && scene->dynamic) fetch(scene);
}

// Answers false when there is nothing to fetch from.
bool refresh(TIMESCENE *scene)
{
    replace_lost_arrays(scene);
    if (scene->object && scene->object_time == scene->time) return true;
    if (!scene->dynamic) return false;
    fetch(scene);
    return true;
}

// Whether the object came from a source, which may be gone, and not from the client.
bool shows_fetched_object(const TIMESCENE *scene)
{
    return scene->object && (scene->dynamic || strcmp(scene->object->name, time::state_name) == 0);
}

// The source is drawn only by a method of its own.
bool draw_source(TIMESCENE *scene)
{
    const char *method = scene->dynamic_method;
    if (!scene->dynamic || g_strempty(method) || hides_object(method)) return true;
    SceneSettings settings(as_scene(scene));
    return bool(send_stored(scene->dynamic, method));
}

} // namespace

bool zl::time::fetch_object(TIMESCENE *scene, double time)
{
    const heap::Shortage shortage;
    INSTANCE *object = send(scene->dynamic, "get-object", scene->object, time);
    if (object) {
        scene->object = object;
        scene->object_time = time;
    } else if (shortage) {
        // It may be anything now, and is to be fetched again.
        if (scene->object) scene->object_time = NAN;
        throw std::bad_alloc();
    }
    return object;
}

void zl::time::renew_states(INSTANCE *source)
{
    const SharedObjects changed(source);
    std::vector<TIMESCENE *> scenes;
    for (INSTANCE *each = TimeScene->first_instance; each; each = each->next) {
        auto *scene = reinterpret_cast<TIMESCENE *>(each);
        if (scene->object && changed.are_at(scene->dynamic)) scenes.push_back(scene);
    }
    for (TIMESCENE *scene : scenes) scene->object_time = NAN; // also when a state lacks memory
    for (TIMESCENE *scene : scenes) fetch(scene);
}

/// Sets the source of the scene's objects, or none for NULL: a time series, or anything that
/// answers "get-object" (target, time). Takes a reference to it and releases the former one.
extern "C" void *timescene_set_dynamic(INSTANCE *source)
{
    ZL_RECEIVER(TIMESCENE);
    // What came from another source may be of another class, so that it can't be used again.
    if (source && source != self->dynamic && shows_fetched_object(self))
        refer(self->object, nullptr);
    refer(self->dynamic, source);
    return self.done();
}
ZL_METHOD(TimeScene, "set-dynamic", timescene_set_dynamic, changes);

/// Moves all that the scene has, its source and time too, into a new scene, which becomes its
/// object. The picture stays the same, but the scene's matrix now moves all of that.
extern "C" void *timescene_expand()
{
    ZL_RECEIVER(TIMESCENE);
    if (!send(self, "^expand")) return self.done(nullptr);
    auto *inner = reinterpret_cast<TIMESCENE *>(self->object);
    std::swap(inner->dynamic, self->dynamic);
    std::swap(inner->dynamic_method, self->dynamic_method);
    std::swap(inner->time, self->time);
    std::swap(inner->object_time, self->object_time);
    std::swap(inner->sync, self->sync);
    return self.done();
}
ZL_METHOD(TimeScene, "expand", timescene_expand, changes);

extern "C" void *timescene_free()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("free: ...\a");
    g_strfree(self->dynamic_method);
    self->dynamic_method = nullptr;
    INSTANCE *source = std::exchange(self->dynamic, nullptr);
    send(self, "^free");
    give_back_part(source);
    return self.done(nullptr);
}
ZL_METHOD(TimeScene, "free", timescene_free, METHOD_UPDATES);

// ---- drawing

/// Fetches the object of the scene's time. Then draws the source with `dynamic_method`, if there is
/// one, and the scene like any other.
extern "C" void *timescene_display()
{
    ZL_RECEIVER(TIMESCENE);
    Visit visit(as_scene(self));
    if (!visit) return self.done(nullptr);
    if (!refresh(self)) return self.fail("display : timescene contains no dynamic instance");
    return self.done_if(draw_source(self) && send(self, "^display"));
}
ZL_METHOD(TimeScene, "display", timescene_display, METHOD_UPDATES);

namespace
{

// Whether the object may be another afterwards. It is not asked about what it draws and answers.
bool may_change(const INSTANCE *object, const char *message)
{
    const METHOD *method = send(object, "find-method", message);
    return method ? method->flags & METHOD_OUTDATES : !g_is_display_method(message);
}

// Sends the message to the present state and to the next scene.
bool change_state(TIMESCENE *scene, const char *message)
{
    const bool is_lost = scene->dynamic && scene->object && may_change(scene->object, message);
    const size_t before = is_lost ? time::fingerprint(scene->object) : 0;
    const bool is_done = bool(send(scene, "^universal", message));
    if (is_lost && time::fingerprint(scene->object) != before)
        printf("only the state at time %f was changed\n", scene->time);
    return is_done;
}

} // namespace

/// Passes a message on to the object and to the next scene, as other scenes do. What changes the
/// objects of a time series alike goes to those of all its steps.
extern "C" void *timescene_universal(const char *message)
{
    ZL_RECEIVER(TIMESCENE);
    Visit visit(as_scene(self), message);
    if (!visit) return self.done(nullptr);
    if (!refresh(self)) return self.fail("universal : timescene contains no dynamic instance");
    if (g_is_display_method(message) && !draw_source(self)) return self.done(nullptr);
    if (!time::is_for_all_steps(self->dynamic, message))
        return self.done_if(change_state(self, message));
    return self.done_if(time::tell_all_steps(self->dynamic, message) &&
                        forward_to_next(as_scene(self), message));
}
ZL_METHOD(TimeScene, "universal", timescene_universal, METHOD_UPDATES);

extern "C" void *timescene_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                       double *z_min, double *z_max)
{
    ZL_RECEIVER(TIMESCENE);
    replace_lost_arrays(self);
    return self.done(send(self, "^get-bnd-box", x_min, x_max, y_min, y_max, z_min, z_max));
}
ZL_METHOD(TimeScene, "get-bnd-box", timescene_get_bnd_box, 0);

// ---- time. A scene without a source has none, and asks its object as other scenes do.

extern "C" void *timescene_is_time_dependent()
{
    ZL_RECEIVER(TIMESCENE);
    return self.done_if(self->dynamic);
}
ZL_METHOD(TimeScene, "is-time-dependent", timescene_is_time_dependent, METHOD_UPDATES);

/// Returns the address of the scene's time. Whoever changes it asks for a new picture.
extern "C" void *timescene_get_time_var()
{
    ZL_RECEIVER(TIMESCENE);
    return self.done(&self->time);
}
ZL_METHOD(TimeScene, "get-time-var", timescene_get_time_var, METHOD_UPDATES);

/// Writes the first and the last time of the source and of the next scenes.
extern "C" void *timescene_get_times(double *first, double *last)
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("timescene_get_times : can't manage classes");
    Visit visit(as_scene(self));
    if (!visit) return self.done(nullptr);
    if (!self->dynamic) return self.done(send(self, "^get-times", first, last));
    double own_first = DBL_MAX, own_last = -DBL_MAX;
    send(self->dynamic, "get-times", &own_first, &own_last);
    if (self->next_scene) {
        pass_along(self->next_scene, "get-times", first, last);
        own_first = std::min(own_first, *first);
        own_last = std::max(own_last, *last);
    }
    if (own_first > own_last) return self.done();
    *first = own_first;
    *last = own_last;
    return self.done();
}
ZL_METHOD(TimeScene, "get-times", timescene_get_times, METHOD_UPDATES);

/// Makes the step of the source that is nearest to the scene's time the manager's current object.
extern "C" void *timescene_goto_time_send()
{
    ZL_RECEIVER(TIMESCENE);
    if (self->dynamic) send(self->dynamic, "goto-time", self->time);
    return self.done();
}
ZL_METHOD(TimeScene, "goto-time-send", timescene_goto_time_send, METHOD_UPDATES);

/// Sets the time, if the scene follows the main time, and passes it on to the next scene.
extern "C" void *timescene_syncronize(double time)
{
    ZL_RECEIVER(TIMESCENE);
    Visit visit(as_scene(self));
    if (!visit) return self.done(nullptr);
    if (!self->dynamic) return self.done(send(self, "^syncronize", time));
    if (self->sync) self->time = time;
    if (self->next_scene) pass_along(self->next_scene, "syncronize", time);
    return self.done();
}
ZL_METHOD(TimeScene, "syncronize", timescene_syncronize, changes);

/// Switches between following the main time and keeping a time of its own.
extern "C" void *timescene_switch_sync_send()
{
    ZL_RECEIVER(TIMESCENE);
    self->sync = !self->sync;
    return self.done();
}
ZL_METHOD(TimeScene, "switch-sync-send", timescene_switch_sync_send, changes);

// ---- what concerns the whole source

/// Asks the source, the object and the next scene for the range of their function values.
extern "C" void *timescene_get_min_max(double *min, double *max)
{
    ZL_RECEIVER(TIMESCENE);
    if (self->dynamic) send(self->dynamic, "get-min-max", min, max);
    return self.done_if(send(self, "^get-min-max", min, max));
}
ZL_METHOD(TimeScene, "get-min-max", timescene_get_min_max, METHOD_UPDATES);

/// Chooses the component that the finite-element functions of the source show, and those of the
/// next scenes.
extern "C" void *timescene_set_dim_of_value(int dimension)
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("timescene_set_dim_of_value : can't manage classes");
    Visit visit(as_scene(self));
    if (!visit) return self.done(nullptr);
    const char *no_object = "timescene_set_dim_of_value : no object in scene";
    if (!self->object) return self.fail(no_object);
    if (!g_has_superclass(self->object, class_named("Fe2d")) &&
        !g_has_superclass(self->object, class_named("Fe3d")))
        return self.fail("timescene_set_dim_of_value : superclass of object must be Fe3d or Fe2d");
    if (!self->dynamic) return self.fail(no_object);
    send(self->object, "set-dim-of-value", dimension);
    send(self->dynamic, "set-dim-of-value", dimension);
    if (self->next_scene) pass_along(self->next_scene, "set-dim-of-value", dimension);
    return self.done();
}
ZL_METHOD(TimeScene, "set-dim-of-value", timescene_set_dim_of_value, changes);

/// Smooths the objects of all steps of the source.
extern "C" void *timescene_mollify_send()
{
    ZL_RECEIVER(TIMESCENE);
    if (!self->dynamic) return self.done();
    time::tell_all_steps(self->dynamic, "mollify-send");
    return self.done();
}
ZL_METHOD(TimeScene, "mollify-send", timescene_mollify_send, changes);

// ---- in the object browser

// 'd' marks the way to the source, above the one to the object.
extern "C" void *timescene_follow(INSTANCE **links, char *marks)
{
    ZL_RECEIVER(TIMESCENE);
    constexpr int upper_right = 2;
    if (self->dynamic) refresh(self);
    send(self, "^follow", links, marks);
    links[upper_right] = self->dynamic;
    marks[upper_right] = 'd';
    return self.done();
}
ZL_METHOD(TimeScene, "follow", timescene_follow, METHOD_UPDATES);

extern "C" void *timescene_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TIMESCENE);
    send(self, "^get-info", list);
    InfoLines add(list);
    const char *method = self->dynamic_method;
    add(format("dynamic       : %s", self->dynamic ? self->dynamic->isa->name : "NULL"));
    add(format("time          : %f", self->time));
    add(format("object time   : %f", self->object_time));
    add(format("dynamic method: %s", method ? method : "NULL"));
    add(format("sync          : %s", self->sync ? "on" : "off"));
    return self.done();
}
ZL_METHOD(TimeScene, "get-info", timescene_get_info, METHOD_UPDATES);

// ---- copies, which have no method for their source

namespace
{

void copy_times(const TIMESCENE *from, TIMESCENE *to)
{
    to->time = from->time;
    to->object_time = from->object_time;
    to->sync = from->sync;
}

} // namespace

/// Returns a new scene that shares the source and the next scene with this one, but fetches an
/// object of its own. The caller owns it.
extern "C" void *timescene_copy()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("copy : can't handle instance of class TimeScene");
    TIMESCENE *copy = send(self, "^copy");
    if (!copy) return self.done(nullptr);
    refer(copy->object, nullptr);
    refer(copy->dynamic, self->dynamic);
    copy_times(self, copy);
    return self.done(copy);
}
ZL_METHOD(TimeScene, "copy", timescene_copy, METHOD_UPDATES);

/// Copies the scene as "softcopy" of Scene does, and its source in the same way. The method that
/// draws the source is not copied.
extern "C" void *timescene_softcopy(TIMESCENE *target)
{
    ZL_RECEIVER(TIMESCENE);
    Visit visit(as_scene(self));
    if (!visit) return self.done(nullptr);
    replace_lost_arrays(self);
    TIMESCENE *copy = send(self, "^softcopy", target);
    if (!copy) return self.fail("timescene_softcopy: can't create new timescene instance");
    if (copy == self) return self.done();
    copy_times(self, copy);
    if (copy->dynamic == self->dynamic ||
        softcopy_part(time::whole_series(self->dynamic), copy->dynamic))
        return self.done(copy);
    if (!target) send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(TimeScene, "softcopy", timescene_softcopy, METHOD_UPDATES);

/// Returns a copy of the scene, its source and all that follows, which shares nothing with them.
/// The caller owns it. The method that draws the source is not copied.
extern "C" void *timescene_hardcopy()
{
    ZL_RECEIVER(TIMESCENE);
    Visit visit(as_scene(self));
    if (!visit) return self.done(nullptr);
    replace_lost_arrays(self);
    TIMESCENE *copy = send(self, "^hardcopy");
    if (!copy) return self.fail("timescene_hardcopy: can't create new timescene instance");
    copy_times(self, copy);
    if (hardcopy_part(time::whole_series(self->dynamic), copy->dynamic)) return self.done(copy);
    send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(TimeScene, "hardcopy", timescene_hardcopy, METHOD_UPDATES);

// ---- object files

extern "C" void *timescene_xdr(XDR *xdrs)
{
    ZL_RECEIVER(TIMESCENE);
    if (xdrs->x_op == XDR_ENCODE) replace_lost_arrays(self);
    int version = 1;
    const bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                       xdr_double(xdrs, &self->time) && xdr_double(xdrs, &self->object_time) &&
                       g_xdr_instance(xdrs, &self->dynamic) &&
                       g_xdr_string(xdrs, &self->dynamic_method) &&
                       check_display_method(xdrs, self->dynamic_method, self->dynamic_method) &&
                       xdr_int(xdrs, &self->sync);
    // The object does not depend on the source any more, whose functions may be known only later.
    if (coded && xdrs->x_op == XDR_DECODE && self->object && self->dynamic)
        self->object_time = NAN; // it is to be fetched again
    return self.done_if(coded);
}
ZL_METHOD(TimeScene, "xdr", timescene_xdr, changes);
