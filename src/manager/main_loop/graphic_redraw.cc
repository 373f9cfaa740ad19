// Drawing the graphic window: the object on show, and what belongs to every picture. Whoever
// changes the picture asks for it with "set-graphic-redraw"; after each event the manager draws
// once.
#include "manager/main_loop/graphic_redraw.hh"
#include "kernel/memory/new_record.hh"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "devices/common/device_state.hh"
#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "manager/main_loop/panels.hh"
#include "manager/standard.hh"
#include "zolpa/kernel/tree_object.h"

using namespace zl;

ITEM *g_disp_freq_indicator;
int lightshowmode;
int g_default_cs_enable;
INSTANCE *g_default_coordsys;

namespace
{

struct DisplayObject {
    INSTANCE *object;
    char *method;
};

// ---- one frame

void draw_frame(MANAGER *manager)
{
    mgr_disp_item_reset();
    if (!manager->graphic) return;
    send(manager->graphic, "set-stddev");
    begin_panels();
    manager->drawing = 1;
    g_disp_instance_on_stddev(manager->current, manager->display_method, 1, 1, manager);
    manager->drawing = 0;
    mgr_disp_item_clean(manager);
}

// The function that chooses the eye, when every picture has to be drawn for both.
void (*eye_chooser(GRAPHICDEVICE *device))(int)
{
    STEREO_DEV stereo = {};
    if (!device->attribute(G_MODE_ASK, G_STEREO_ABILITY, nullptr)) return nullptr;
    device->attribute(G_MODE_GET, G_STEREO, &stereo);
    return stereo.on && !stereo.automatic ? stereo.eye : nullptr;
}

void draw_additions(GRAPHICDEVICE *device, MANAGER *manager)
{
    if (lightshowmode) send(device, "show-lights");
    if (g_default_cs_enable && g_default_coordsys) send(g_default_coordsys, "display");
    if (CLASS *colorbars = class_named("Colorbar")) send(colorbars, "display-instances");
    if (!manager) return;
    for (DisplayObject *entry : entries<DisplayObject>(manager->display_objects))
        send_stored(entry->object, entry->method);
}

} // namespace

void g_disp_instance_on_stddev(INSTANCE *object, const char *method, int clear, int finish,
                               MANAGER *manager)
{
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return;
    if (clear) {
        send(device, "set-abort-mode", 1);
        device->clear();
    }
    if (object && !g_strempty(method)) send_stored(object, method);
    if (!finish) return;
    draw_additions(device, manager);
    device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    send(device, "set-abort-mode", 0);
}

void g_ctl_draw_procedure(MANAGER *manager)
{
    if (!manager || !manager->graphic_enabled || !manager->graphic) return;
    if (manager->drawing) { // a display method waits for the user: the next frame shows it all
        manager->graphic_valid = 0;
        return;
    }
    send(manager, "set-graphic-redraw", 0);
    send(manager->graphic, "set-stddev");
    if (auto choose_eye = eye_chooser(manager->graphic)) {
        for (int eye : {-1, 1}) {
            choose_eye(eye);
            draw_frame(manager);
        }
        choose_eye(0);
    } else {
        draw_frame(manager);
    }
}

// ---- after an event

namespace
{

// By how much the quality has to change, so that the frames come as fast as they should.
double quality_factor(const MANAGER *manager, double frequency)
{
    if (manager->min_frequency > 0 && frequency < manager->min_frequency)
        return frequency / manager->min_frequency - 0.05;
    if (manager->max_frequency > 0 && frequency > manager->max_frequency)
        return 1 + std::log(frequency / manager->max_frequency + 0.05);
    return 1;
}

void adapt_quality(MANAGER *manager, double frequency)
{
    double factor = quality_factor(manager, frequency);
    if (factor == 1) return;
    int valid = manager->graphic_valid;
    send(manager, "set-display-quality", std::clamp(factor * manager->display_quality, 0.0, 1.0));
    send(manager, "set-graphic-redraw", valid ? 0 : 1);
}

} // namespace

void zl::draw_after_event(MANAGER *manager, bool adapt)
{
    if (!manager->graphic_valid && manager->graphic) {
        manager->low_quality = 0;
        unsigned start = g_time_usec();
        g_ctl_draw_procedure(manager);
        unsigned elapsed = g_time_usec() - start;
        double frequency = elapsed ? std::clamp(1e6 / elapsed, 0.001, 1000.0) : 1000;
        if (g_disp_freq_indicator)
            send(g_disp_freq_indicator, "set-text",
                 format("current frequency: %g", frequency).c_str());
        if (manager->auto_quality && adapt) adapt_quality(manager, frequency);
    }
    if (!adapt && manager->low_quality && manager->graphic) {
        manager->low_quality = 0;
        g_ctl_draw_procedure(manager);
    }
}

/// 1 asks for a new picture in the graphic window after the present event, 0 takes that back. 2
/// asks for one like 1.
extern "C" void *manager_set_graphic_redraw(int how)
{
    ZL_RECEIVER(MANAGER);
    if (how == 1 || how == 2) self->graphic_valid = 0;
    if (how == 0) self->graphic_valid = 1;
    return self.done();
}
ZL_METHOD(Manager, "set-graphic-redraw", manager_set_graphic_redraw, 0);

/// Draws the graphic window now, also when drawing is switched off.
extern "C" void *treeobject_draw_once_send()
{
    ZL_RECEIVER(INSTANCE);
    MANAGER *manager = standard_manager;
    if (!manager) return self.fail("root_draw_once_send: no manager?");
    draw_once(manager);
    return self.done();
}
ZL_METHOD(TreeObject, "draw-once-send", treeobject_draw_once_send, 0);

/// Draws the graphic window now, also when drawing is switched off.
extern "C" void *manager_draw_once_send()
{
    ZL_RECEIVER(MANAGER);
    draw_once(self);
    return self.done();
}
ZL_METHOD(Manager, "draw-once-send", manager_draw_once_send, 0);

void zl::draw_once(MANAGER *manager)
{
    int enabled = manager->graphic_enabled;
    manager->graphic_enabled = 1;
    g_ctl_draw_procedure(manager);
    manager->graphic_enabled = enabled;
}

// ---- the display method

/// Chooses the method that the object on show is sent for each picture, "display" at first.
extern "C" void *manager_set_display_method(const char *name)
{
    ZL_RECEIVER(MANAGER);
    self->display_method = g_strchange(self->display_method, name);
    return self.done();
}
ZL_METHOD(Manager, "set-display-method", manager_set_display_method, 0);

/// Stores a copy of the name of the display method in `*name`, which must hold NULL or a text to be
/// freed. The copy belongs to the caller.
extern "C" void *manager_get_display_method(char **name)
{
    ZL_RECEIVER(MANAGER);
    if (!name) return self.fail("manager_get_display_method: NULL argument");
    *name = g_strchange(*name, self->display_method);
    return self.done();
}
ZL_METHOD(Manager, "get-display-method", manager_get_display_method, 0);

// ---- the quality: less than 1 only while something is dragged

/// Stores how much of its work a display method should do, from 0 to 1: less than 1 only while the
/// user drags something and drawing is slow.
extern "C" void *manager_get_display_quality(double *quality)
{
    ZL_RECEIVER(MANAGER);
    if (!quality) return self.fail("manager_get_display_quality: NULL argument");
    *quality = self->mouse_active ? std::clamp(self->display_quality, 0.0, 1.0) : 1;
    return self.done();
}
ZL_METHOD(Manager, "get-display-quality", manager_get_display_quality, 0);

/// A display method says that it drew less than it could. The whole picture follows when the user
/// has finished.
extern "C" void *manager_low_display_quality()
{
    ZL_RECEIVER(MANAGER);
    self->low_quality = 1;
    return self.done();
}
ZL_METHOD(Manager, "low-display-quality", manager_low_display_quality, 0);

// ---- objects that are drawn after each frame

namespace
{

void display_object_freed(INSTANCE *object, void *data);

void drop(MANAGER *manager, DisplayObject *entry)
{
    forget(entry->object, display_object_freed, manager);
    g_list_remove(manager->display_objects, entry);
    g_strfree(entry->method);
    delete entry;
}

void display_object_freed(INSTANCE *object, void *data)
{
    auto *manager = static_cast<MANAGER *>(data);
    for (DisplayObject *entry : entries<DisplayObject>(manager->display_objects))
        if (entry->object == object) return drop(manager, entry);
}

} // namespace

/// Sends the object this method after each picture, until "remove-display-object" or until the
/// object is freed.
extern "C" void *manager_add_display_object(INSTANCE *object, const char *method)
{
    ZL_RECEIVER(MANAGER);
    if (!object || !method) return self.fail("manager_add_display_object: NULL argument");
    if (!self->display_objects)
        self->display_objects = send(G_List, "new-instance", "display-object-list");
    auto *entry = new DisplayObject{object, new_text(method)};
    g_list_add_tail(self->display_objects, entry);
    when_freed(object, display_object_freed, static_cast<MANAGER *>(self));
    return self.done();
}
ZL_METHOD(Manager, "add-display-object", manager_add_display_object, 0);

/// Takes back "add-display-object" with the same arguments.
extern "C" void *manager_remove_display_object(INSTANCE *object, const char *method)
{
    ZL_RECEIVER(MANAGER);
    if (!method) return self.fail("manager_remove_display_object: NULL argument");
    for (DisplayObject *entry : entries<DisplayObject>(self->display_objects))
        if (entry->object == object && strcmp(entry->method, method) == 0) drop(self, entry);
    return self.done();
}
ZL_METHOD(Manager, "remove-display-object", manager_remove_display_object, 0);

void zl::release_display_objects(MANAGER *manager)
{
    if (!manager->display_objects) return;
    for (DisplayObject *entry : entries<DisplayObject>(manager->display_objects))
        drop(manager, entry);
    send(manager->display_objects, "delete");
    manager->display_objects = nullptr;
}
