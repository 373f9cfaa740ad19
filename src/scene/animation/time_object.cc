// Time_Object, the base of computed animations: its parts, its copies, what it passes on to its
// geometry, and how it is stored.
#include "scene/animation/time_object.hh"

#include <rpc/xdr.h>
#include <utility>

#include "kernel/objects/info.hh"
#include "kernel/objects/sending.hh"
#include "projects/project.hh"
#include "scene/tree/scene.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::animation;

/// A computed animation: it computes its geometry for a number of frames between the times 0 and 1,
/// from parameters that the user can change.
ZL_CLASS(Time_Object, TreeObject, TIME_OBJECT);

namespace
{

TIME_PARM *new_parameters()
{
    return send(Time_Parm, "new-instance", "time_parm");
}

void drop_states(TIME_OBJECT *object)
{
    refer(object->tree, nullptr);
    refer(object->object, nullptr);
}

} // namespace

/// Returns a new object without frames. Its name is that of its task file.
extern "C" void *time_object_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    TIME_OBJECT *object = send(self, "^new-instance", name);
    if (!object) return self.fail("Can't create time_object instance");
    object->allowed_tasks = G_TASK_GEOMETRY;
    object->time = send(Time_Object, "get-time");
    object->time_parm = new_parameters();
    return self.done(object);
}
ZL_METHOD(Time_Object, "new-instance", time_object_new_instance, 0);

// Subclasses have sent themselves "list-free" for their own parts.
extern "C" void *time_object_free()
{
    ZL_RECEIVER(TIME_OBJECT);
    drop_states(self);
    give_back_part(std::exchange(self->geometry, nullptr));
    refer(self->time_parm, nullptr);
    self->time = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(Time_Object, "free", time_object_free, 0);

/// Makes the chain that takes the state of the geometry.
extern "C" void *time_object_list_alloc()
{
    ZL_RECEIVER(TIME_OBJECT);
    refer(self->object, nullptr);
    self->object = send(Chain, "new-instance", "inter");
    return self.done_if(self->object);
}
ZL_METHOD(Time_Object, "list-alloc", time_object_list_alloc, changes);

/// Frees geometry, frames and parameters. Copies keep the parameters that they shared.
extern "C" void *time_object_list_free()
{
    ZL_RECEIVER(TIME_OBJECT);
    drop_states(self);
    refer(self->geometry, nullptr);
    if (self->time_parm && self->time_parm->refcount > 0) refer(self->time_parm, nullptr);
    if (self->time_parm)
        send(self->time_parm, "list-free");
    else
        self->time_parm = new_parameters();
    self->num_of_frames = self->frame = 0;
    return self.done();
}
ZL_METHOD(Time_Object, "list-free", time_object_list_free, changes);

// ---- copies

namespace
{

void *copy_receiver(bool is_hard, TIME_OBJECT *target)
{
    ZL_RECEIVER(TIME_OBJECT);
    if (target == self) return self.done();
    TIME_OBJECT *copy = is_hard ? send(self, "^hardcopy") : send(self, "^softcopy", target);
    if (!copy) return self.fail("cannot create new time_object");
    copy->task = self->task;
    copy->allowed_tasks = self->allowed_tasks;
    copy->frame = self->frame;
    copy->num_of_frames = self->num_of_frames;
    copy->time = self->time;
    refer(copy->time_parm, self->time_parm);
    drop_states(copy);
    if (!self->geometry) refer(copy->geometry, nullptr);
    if (is_hard ? hardcopy_part(self->geometry, copy->geometry)
                : softcopy_part(self->geometry, copy->geometry))
        return self.done(copy);
    if (!target) send(copy, "delete");
    return self.fail("cannot create new time_object");
}

} // namespace

/// Copies frames and geometry into `target`, or for NULL into a new object that the caller owns.
/// The parameters are shared.
extern "C" void *time_object_softcopy(TIME_OBJECT *target)
{
    return copy_receiver(false, target);
}
ZL_METHOD(Time_Object, "softcopy", time_object_softcopy, METHOD_UPDATES);

/// Returns a copy that shares only the parameters. The caller owns it.
extern "C" void *time_object_hardcopy()
{
    return copy_receiver(true, nullptr);
}
ZL_METHOD(Time_Object, "hardcopy", time_object_hardcopy, METHOD_UPDATES);

// ---- tasks

/// Shows the present task in the panel, if the given one is allowed; otherwise returns NULL.
/// Subclasses with several tasks switch to it.
extern "C" void *time_object_set_task(int task)
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!(task & self->allowed_tasks)) return self.done(nullptr);
    send(self, "update-task");
    return self.done();
}
ZL_METHOD(Time_Object, "set-task", time_object_set_task, changes);

/// Passes "set-task" on to the first computed animation in the tree from here.
extern "C" void *treeobject_set_task(int task)
{
    ZL_RECEIVER(INSTANCE);
    TIME_OBJECT *object = send(self, "find-object", Time_Object);
    if (!object) return self.fail("instance_set_task: no timeobject");
    return self.done(send(object, "set-task", task));
}
ZL_METHOD(TreeObject, "set-task", treeobject_set_task, 0);

// ---- the geometry

/// Empties the objects of all frames, and drops all series but the first.
extern "C" void *time_object_reset_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (self->geometry) send(self->geometry, "reset-send");
    return self.done();
}
ZL_METHOD(Time_Object, "reset-send", time_object_reset_send, changes);

/// Merges all series into the first. The parameters are switched off, since computing anew would
/// undo that.
extern "C" void *time_object_merge_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!self->geometry) return self.done();
    if (self->geometry->object) printf("object = %s\n", self->geometry->object->name);
    send(self->geometry, "merge-send");
    if (self->time_parm) send(self->time_parm, "set", INACTIVE);
    return self.done();
}
ZL_METHOD(Time_Object, "merge-send", time_object_merge_send, changes);

/// Merges all series, and closes the objects of all frames.
extern "C" void *time_object_close_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!self->geometry) return self.done();
    if (self->geometry->next_scene) {
        printf("time_object_close_send: applying merge first\n");
        send(self, "merge-send");
    }
    if (INSTANCE *series = self->geometry->object) {
        printf("object = %s\n", series->name);
        send(series, "close-send");
    }
    return self.done();
}
ZL_METHOD(Time_Object, "close-send", time_object_close_send, changes);

/// Switches the rulers of the parameters off, or on again.
extern "C" void *time_object_switch_comp_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (self->time_parm) send(self->time_parm, "switch-send");
    return self.done();
}
ZL_METHOD(Time_Object, "switch-comp-send", time_object_switch_comp_send, changes);

/// Transforms the objects of all frames.
extern "C" void *time_object_model(const MATRIX44 matrix)
{
    ZL_RECEIVER(TIME_OBJECT);
    if (self->geometry) send(self->geometry, "model", matrix);
    return self.done();
}
ZL_PROJECT_METHOD("model", Time_Object, "model", time_object_model, changes);

/// Makes `tree`, a time scene that shows the geometry and follows the main time. Returns NULL when
/// nothing has been computed.
extern "C" void *time_object_make_tree_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!self->geometry || !self->object) return self.done(nullptr);
    refer(self->tree, nullptr);
    self->tree = send(TimeScene, "new-instance", "to");
    if (!self->tree) return self.fail("time_object_make_tree_send: can't create timescene");
    send(self->tree, "set-dynamic", self->geometry);
    send(self->tree, "set-object", fetch_state(self, self->geometry, self->tree->time));
    send(self->tree, "switch-sync-send");
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Time_Object, "make-tree-send", time_object_make_tree_send, changes);

/// Deletes the time scene that "make-tree-send" has made.
extern "C" void *time_object_delete_tree_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!self->tree) return self.done();
    refer(self->tree, nullptr);
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Time_Object, "delete-tree-send", time_object_delete_tree_send, changes);

// Display methods go to the state at the present time, all others to the geometry.
extern "C" void *time_object_universal(const char *message)
{
    ZL_RECEIVER(TIME_OBJECT);
    const char *name = g_strip_method(message);
    if (!self->geometry)
        printf("to_universal: no geometry for method %s\n", name);
    else if (!std::string_view(name).ends_with("-disp"))
        send_stored(self->geometry, message);
    else if (CHAIN *state = fetch_state(self, self->geometry, *self->time))
        send_stored(state, message);
    return self.done();
}
ZL_METHOD(Time_Object, "universal", time_object_universal, changes);

// ---- in the display tree

/// Widens the box so that it holds the state that was drawn last.
extern "C" void *time_object_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                         double *z_min, double *z_max)
{
    ZL_RECEIVER(TIME_OBJECT);
    const bool was_drawn = self->object && self->object->object;
    if (!was_drawn && self->geometry) fetch_state(self, self->geometry, *self->time);
    if (self->object) send(self->object, "get-bnd-box", x_min, x_max, y_min, y_max, z_min, z_max);
    return self.done();
}
ZL_METHOD(Time_Object, "get-bnd-box", time_object_get_bnd_box, METHOD_UPDATES);

extern "C" void *time_object_follow(void **links, char *marks)
{
    ZL_RECEIVER(TIME_OBJECT);
    send(self, "^follow", links, marks);
    auto lead = [=](int direction, void *part, char mark) {
        links[direction] = part;
        if (part) marks[direction] = mark;
    };
    constexpr int upper_right = 2, right = 5, down = 7;
    lead(upper_right, self->time_parm, 'd');
    lead(right, self->geometry, 'd');
    lead(down, self->tree, 'n');
    return self.done();
}
ZL_METHOD(Time_Object, "follow", time_object_follow, METHOD_UPDATES);

extern "C" void *time_object_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TIME_OBJECT);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("current frame: %d", self->frame));
    add(format("num of frames: %d", self->num_of_frames));
    add(format("task         : %s", g_task_name(self->task)));
    add(format("time         : %f", *self->time));
    return self.done();
}
ZL_METHOD(Time_Object, "get-info", time_object_get_info, METHOD_UPDATES);

// ---- object files

namespace
{

// Older files have an array with an entry for each frame.
template <class Value> bool skip_array(XDR *xdrs, int count, const char *type)
{
    Value *array = nullptr;
    const bool read = triang::code_array(xdrs, array, count, count, type);
    triang::free_array(array, count);
    return read;
}

} // namespace

/// Writes or reads the task, the frames, the parameters and all that has been computed.
extern "C" void *time_object_xdr(XDR *xdrs)
{
    ZL_RECEIVER(TIME_OBJECT);
    int version = 3, frame = self->frame, frames = self->num_of_frames;
    if (!g_xdr_version(xdrs, &version) || !xdr_int(xdrs, &self->task) ||
        !xdr_int(xdrs, &self->allowed_tasks) || !xdr_int(xdrs, &frame) || !xdr_int(xdrs, &frames))
        return self.done(nullptr);
    if (frames < 0 || frames > G_MAX_FRAMES || frame < 0 || frame > frames)
        return self.fail("time_object_xdr: impossible number of frames");
    if (frames != self->num_of_frames) send(self, "list-free");
    self->frame = frame;
    self->num_of_frames = frames;
    const bool coded = (version >= 3 || skip_array<int>(xdrs, frames, "int")) &&
                       (version >= 2 || skip_array<double>(xdrs, frames, "double")) &&
                       g_xdr_instance_of(xdrs, &self->time_parm, Time_Parm) &&
                       g_xdr_instance_of(xdrs, &self->geometry, Chain) &&
                       g_xdr_instance_of(xdrs, &self->object, Chain) &&
                       g_xdr_instance_of(xdrs, &self->tree, TimeScene);
    if (!self->time_parm) self->time_parm = new_parameters();
    if (coded && xdrs->x_op == XDR_DECODE && self->isa == Time_Object) {
        connect_rulers(self);
        send(self, "set-task", self->task);
        send(self, "set-frame", frame);
        send(Time_Object, "update-panel");
    }
    return self.done_if(coded);
}
ZL_METHOD(Time_Object, "xdr", time_object_xdr, changes);
