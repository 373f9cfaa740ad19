// Manager: owns the control window and the graphic window, and knows which object is on show. The
// main loop stands in main_loop.cc, the layers in layer_stack.cc, the way of an event to its item
// in event_routing.cc.
#include "zolpa/manager/manager.h"

#include "devices/common/device_state.hh"
#include "kernel/memory/reserve.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/macros/hotkeys.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "manager/main_loop/main_loop.hh"
#include "manager/main_loop/panels.hh"
#include "manager/standard.hh"
#include "zolpa/kernel/rcdev.h"

using namespace zl;

/// The manager owns the control window and the graphic window, shows an object in them, and runs
/// the main loop "handle". There is one in a program, which "get-stdmgr" returns.
ZL_CLASS(Manager, Root, MANAGER);

MANAGER *zl::standard_manager;
int g_batch_mode;

namespace
{

// ---- the windows

MANAGER *made_in_batch_mode; // and still without windows

// Answers whether the manager has the device now.
template <class Device> bool take_standard_device(Device *&device, CLASS *isa)
{
    if (!device) watch(device, send(isa, "get-stddev"));
    return device;
}

void set_initial_values(MANAGER *manager)
{
    manager->graphic_enabled = 1;
    manager->display_quality = 1;
    manager->min_frequency = 2;
    manager->max_frequency = 10;
    manager->quality_min = 0.01;
    manager->quality_max = 1;
    send(manager, "set-display-method", "display");
}

bool take_graphic_device(MANAGER *manager)
{
    if (!take_standard_device(manager->graphic, GraphicDevice)) return false;
    enlarge_window(manager->graphic);
    g_ctl_init_light();
    g_ctl_init_surf();
    return true;
}

// Answers what is wrong, or NULL. In batch mode no window is opened: pictures go to the device that
// the client has made for them, if any.
const char *take_devices(MANAGER *manager)
{
    watch(made_in_batch_mode, g_batch_mode ? manager : nullptr);
    bool wants_graphic = !g_batch_mode || g_graphicdevice_internal_get_current();
    if (wants_graphic && !manager->graphic && !take_graphic_device(manager))
        return "manager_get_stdmgr: No GraphicDevice";
    if (!g_batch_mode && !take_standard_device(manager->control, ControlDevice))
        return "manager_get_stdmgr: No ControlDevice";
    return nullptr;
}

} // namespace

const char *zl::open_windows_after_batch_mode(MANAGER *manager)
{
    return manager == made_in_batch_mode ? take_devices(manager) : nullptr;
}

/// Returns the manager. The first call opens the control window and the graphic window, and builds
/// the standard menu; NULL when that fails. With `g_batch_mode` set it works without windows.
extern "C" void *manager_get_stdmgr()
{
    ZL_RECEIVER(CLASS, on_class);
    if (standard_manager) return self.done(standard_manager);
    if (!heap::set_aside(heap::room_for_panels)) return self.fail("not enough memory for the menu");
    MANAGER *manager = send(self, "new-instance", "manager");
    if (!manager) return self.fail("Can't create manager instance");
    set_initial_values(manager);
    if (const char *problem = take_devices(manager)) {
        send(manager, "delete");
        return self.fail(problem);
    }
    send(manager, "set-stdmgr");
    send(manager, "set-stdmenu");
    fill_window(manager);
    g_resourcedev_parse(manager, "/Manager");
    return self.done(manager);
}
ZL_METHOD(Manager, "get-stdmgr", manager_get_stdmgr, 0);

/// Makes this manager the standard one, and deletes the one before.
extern "C" void *manager_set_stdmgr()
{
    ZL_RECEIVER(MANAGER);
    MANAGER *previous = standard_manager;
    if (previous == self) return self.done();
    standard_manager = self;
    self->refcount++;
    if (previous) send(previous, "delete");
    return self.done();
}
ZL_METHOD(Manager, "set-stdmgr", manager_set_stdmgr, 0);

extern "C" void *manager_free()
{
    ZL_RECEIVER(MANAGER);
    while (self->instances) send(self, "pop-instance");
    while (self->menu) {
        LAYER *top = self->menu;
        while (top->above) top = top->above;
        send(self, "remove-layer", top);
    }
    send(self, "delete-item-list");
    release_panels(self);
    release_hotkeys(self);
    release_display_objects(self);
    watch(self->current, nullptr);
    watch(self->graphic, nullptr);
    watch(self->control, nullptr);
    self->display_method = g_strfree(self->display_method);
    if (standard_manager == self) standard_manager = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(Manager, "free", manager_free, 0);

/// Closes both windows.
extern "C" void *manager_remove_windows()
{
    ZL_RECEIVER(MANAGER);
    if (GRAPHICDEVICE *device = self->graphic) {
        if (device == g_graphicdevice_internal_get_current())
            graphicdevice_define_stddev(nullptr, nullptr);
        watch(self->graphic, nullptr);
        send(device, "delete");
    }
    if (CONTROLDEVICE *device = self->control) {
        controldevice_define_stddev(nullptr, nullptr);
        watch(self->control, nullptr);
        send(device, "delete");
    }
    return self.done();
}
ZL_METHOD(Manager, "remove-windows", manager_remove_windows, 0);

/// Opens the windows that "remove-windows" closed.
extern "C" void *manager_remake_windows()
{
    ZL_RECEIVER(MANAGER);
    take_standard_device(self->graphic, GraphicDevice);
    take_standard_device(self->control, ControlDevice);
    return self.done();
}
ZL_METHOD(Manager, "remake-windows", manager_remake_windows, 0);

/// Updates all items of the menu: they show the values that their variables have now.
extern "C" void *manager_update()
{
    ZL_RECEIVER(MANAGER);
    if (self->menu) send(self->menu, "update");
    return self.done();
}
ZL_METHOD(Manager, "update", manager_update, 0);

// ---- the object on show

/// Returns the object on show, or NULL.
extern "C" void *manager_get_current_object()
{
    ZL_RECEIVER(MANAGER);
    return self.done(self->current);
}
ZL_METHOD(Manager, "get-current-object", manager_get_current_object, 0);

namespace
{

INSTANCE_NODE *new_node(INSTANCE *object, INSTANCE_NODE *next, int kind)
{
    auto *node = static_cast<INSTANCE_NODE *>(g_mem_alloc(sizeof(INSTANCE_NODE)));
    if (node) *node = {object, next, kind};
    return node;
}

} // namespace

/// Shows another object. No reference is taken.
extern "C" void *manager_set_current_object(INSTANCE *object)
{
    ZL_RECEIVER(MANAGER);
    watch(self->current, object);
    send(self, "recalc-cross");
    send(self, "update");
    return self.done();
}
ZL_METHOD(Manager, "set-current-object", manager_set_current_object, 0);

/// Shows another object until "pop-instance". The kind tells how it was reached: ' ', 'd' for data,
/// 'n' for the next scene; 'c' puts it in the place of the one on show. The manager holds a
/// reference.
extern "C" void *manager_push_instance(INSTANCE *object, int kind)
{
    ZL_RECEIVER(MANAGER);
    if (!object) return self.fail("manager_push_instance: no object");
    INSTANCE_NODE *top = self->instances;
    kind &= 0xff;
    if (kind == 'c') {
        if (!top) return self.done();
        INSTANCE *previous = top->object;
        top->object = object;
        object->refcount++;
        watch(self->current, object);
        send(previous, "delete");
    } else if (kind == ' ' || kind == 'd' || kind == 'n') {
        INSTANCE_NODE *node = new_node(object, top, kind);
        if (!node) return self.fail("manager_push_instance: not enough memory");
        self->instances = node;
        object->refcount++;
        watch(self->current, object);
    }
    return self.done();
}
ZL_METHOD(Manager, "push-instance", manager_push_instance, 0);

/// Gives up the object on show, and shows the one before it.
extern "C" void *manager_pop_instance()
{
    ZL_RECEIVER(MANAGER);
    INSTANCE_NODE *top = self->instances;
    if (!top) return self.done();
    INSTANCE *object = top->object;
    self->instances = top->next;
    g_mem_free(top, sizeof *top);
    watch(self->current, self->instances ? self->instances->object : nullptr);
    send(object, "delete");
    return self.done();
}
ZL_METHOD(Manager, "pop-instance", manager_pop_instance, 0);

namespace
{

// The first object of the stack, from the top, that takes it; the first one may be passed over.
void *offer_object(const MANAGER *manager, INSTANCE *object, int append, bool skip)
{
    for (INSTANCE_NODE *node = manager->instances; node; node = node->next) {
        if (!send(node->object, "find-method", "insert-object")) continue;
        if (skip) {
            skip = false;
            continue;
        }
        if (void *taker = send(node->object, "insert-object", object, append)) return taker;
    }
    return nullptr;
}

// Puts a scene around the object that "handle" began with, so that others can stand beside it.
INSTANCE *add_scene_below(MANAGER *manager)
{
    CLASS *scenes = class_named("Scene");
    INSTANCE_NODE *bottom = manager->instances;
    if (!scenes || !bottom) return nullptr;
    while (bottom->next) bottom = bottom->next;
    INSTANCE *scene = send(scenes, "new-instance", "expand");
    if (!scene) return nullptr;
    send(scene, "set-object", bottom->object);
    bottom->next = new_node(scene, nullptr, ' '); // has the only reference
    if (!bottom->next) {
        send(scene, "delete");
        return nullptr;
    }
    bottom->kind = 'd';
    return scene;
}

} // namespace

/// Adds an object to the scenes on show; `append` is passed on to them. With `force`, or when no
/// scene takes it, a new scene is put around the object that "handle" began with. `skip` passes the
/// innermost scene over. Returns what took the object, or NULL.
extern "C" void *manager_insert_object(INSTANCE *object, int append, int force, int skip)
{
    ZL_RECEIVER(MANAGER);
    void *taker = force ? nullptr : offer_object(self, object, append, skip);
    if (!taker)
        if (INSTANCE *scene = add_scene_below(self))
            taker = send(scene, "insert-object", object, append);
    if (taker) send(self, "recalc-cross");
    return self.done(taker);
}
ZL_METHOD(Manager, "insert-object", manager_insert_object, 0);
