// The panel of computed animations, and the project "time_object" that shows it. There is one for
// all objects: it acts on the first that is found below the manager's current object.
#include <algorithm>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/new_object.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "projects/new_object.hh"
#include "scene/animation/time_object.hh"
#include "widgets/kept_item.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::animation;

namespace
{

ITEM *to_group, *special_group, *task_button, *framenumber;
int number; // of the frame, from 1

// Without a target it acts on the current object.
ITEM *button(const char *label, const char *method, double width, const void *target = nullptr)
{
    ITEM *made = new_item(Button, I_Name, label, I_Method, method, I_SizeX, width, I_End);
    if (made && target) send(made, "set-instance", target);
    return made;
}

ITEM *general_buttons()
{
    return new_item(Group, I_Name, "time object general", I_Size, 11.5, 2.0, //
                    I_Item, button("info", "info", 2),                       //
                    I_Item, button("debug", "debug", 3),                     //
                    I_Item, button("reset", "reset-send", 3),                //
                    I_Item, button("show-data", "show-send", 3.5),           //
                    I_Item, button("merge", "merge-send", 2),                //
                    I_Item, button("close", "close-send", 2),                //
                    I_Item, button("-config", "close-config-send", 3, class_named("Geom2d")),
                    I_Item, button("optimize mem", "optimize-mem-send", 4.5), I_End);
}

ITEM *make_panel()
{
    ITEM *task = send(Time_Object, "get-task-button");
    ITEM *files = task ? send(Time_Object, "get-stdin") : nullptr;
    ITEM *frames = files ? send(Time_Object, "get-frame-buttons") : nullptr;
    if (!frames) {
        error(!task    ? "time_object_get_panel: no task button"
              : !files ? "time_object_get_panel: no io buttons"
                       : "time_object_get_panel: no frame buttons");
        return nullptr;
    }
    watch(special_group, new_item(Group, I_Name, "time object special", I_Size, 11.5, 3.0, //
                                  I_Item, button("compute", "compute-send", 3),            //
                                  I_Item, button("-video", "compute-video-send", 3),       //
                                  I_Item, task, I_Item, files, I_Item, frames, I_End));
    if (!special_group) return nullptr;
    return new_item(Group, I_Name, "time object interface", I_Label, "No Object", I_Size, 12.0,
                    6.25, I_Border, bfBorder | bfTitle, I_Item, general_buttons(), I_Item,
                    special_group, I_End);
}

void *step_frames(int step, const char *complaint)
{
    ZL_RECEIVER(CLASS, on_both);
    TIME_OBJECT *object = object_on_show();
    if (!object) return self.fail(complaint);
    send(object, "set-frame", object->frame + step);
    return self.done();
}

} // namespace

// ---- its parts, which belong to the class

/// Returns the panel of computed animations, which belongs to the class.
extern "C" void *time_object_get_panel()
{
    return kept_item(to_group, "time_object_get_panel: can't create timeobject panel", make_panel);
}
ZL_METHOD(Time_Object, "get-panel", time_object_get_panel, 0);

/// Returns the panel's button that chooses the task.
extern "C" void *time_object_get_task_button()
{
    return kept_item(task_button, "time_object_get_task_button: can't create task button", [] {
        static BUTTON_LABEL task_label[std::size(tasks) + 1];
        std::ranges::transform(tasks, task_label, [](const Task &task) {
            return BUTTON_LABEL{task.bit, task.label};
        });
        ITEM *made = send(Cycle_Button, "new-instance", "set-task", nullptr, "task", task_label);
        if (made) send(made, "set-pref-size", 5.5, 1.0);
        return made;
    });
}
ZL_METHOD(Time_Object, "get-task-button", time_object_get_task_button, 0);

/// Returns the panel's group with the buttons for task files.
extern "C" void *time_object_get_stdin()
{
    static ITEM *group;
    return kept_item(group, "time_object_get_panel: no io buttons", []() -> ITEM * {
        ITEM *read = send(XList_Button, "new-for-filelist", "read-in", nullptr, "read *.in",
                          "create-read-in", "*.in", FILELIST_READ);
        if (!read) return nullptr;
        send(read, "set-pref-size", 5.75, 1.0);
        return new_item(Group, I_Name, "group", I_Size, 11.5, 1.0, I_Item, read, I_Item,
                        button("write *.in", "write-in", 5.75), I_End);
    });
}
ZL_METHOD(Time_Object, "get-stdin", time_object_get_stdin, 0);

/// Returns the panel's group that steps through the frames.
extern "C" void *time_object_get_frame_buttons()
{
    static ITEM *framegroup;
    return kept_item(
        framegroup, "time_object_get_frame_buttons: can't create buttons", []() -> ITEM * {
            watch(framenumber, new_item(Input, I_Var, &number, dfInt, 256, I_SizeX, 5.75, I_Action,
                                        "change-frame", I_PrintFormat, "Frame -/-", I_End));
            if (!framenumber) return nullptr;
            return new_item(Group, I_Size, 11.5, 1.0, I_Border, 0,                      //
                            I_Item, button("<-", "previous-frame", 2.875, Time_Object), //
                            I_Item, framenumber,                                        //
                            I_Item, button("->", "next-frame", 2.875, Time_Object), I_End);
        });
}
ZL_METHOD(Time_Object, "get-frame-buttons", time_object_get_frame_buttons, 0);

/// Returns the layer to which projects add buttons for their display methods.
extern "C" void *time_object_get_display_layer()
{
    static ITEM *layer;
    return kept_item(layer, "project_to_setup: no display layer", []() -> ITEM * {
        ITEM *made = send(MethLayer, "new-instance", "displays", mltDisplay);
        if (!made) return nullptr;
        send(made, "set-pref-pos", 0.0, 0.0);
        send(made, "set-fill-mode", mfMouseRelative);
        return made;
    });
}
ZL_METHOD(Time_Object, "get-display-layer", time_object_get_display_layer, 0);

// ---- what it shows

/// Makes the panel show the animation below the manager's current object.
extern "C" void *time_object_update_panel()
{
    ZL_RECEIVER(CLASS, on_both);
    if (g_batch_mode) return self.done();
    if (!to_group) return self.done(nullptr);
    if (!standard_manager) return self.fail("time_object_update_panel: no manager");
    TIME_OBJECT *object = object_on_show();
    send(to_group, "set-label",
         object ? format("%s %s", object->isa->name, object->name).c_str() : "No Object");
    send(special_group, "set", object ? ACTIVE : INACTIVE);
    if (!object) {
        static TIME_OBJECT *empty = new_object(Time_Object, "empty");
        object = empty;
    }
    send(object, "update-task");
    send(object, "update-frame");
    send(object, "update-time");
    return self.done();
}
ZL_METHOD(Time_Object, "update-panel", time_object_update_panel, 0);

extern "C" void *time_object_update_task()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (task_button && self->task) send(task_button, "set-value", self->task);
    if (task_button && !self->task) send(task_button, "set-label", "TASK: None");
    return self.done();
}
ZL_METHOD(Time_Object, "update-task", time_object_update_task, 0);

extern "C" void *time_object_update_frame()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!framenumber) return self.done();
    const int frames = self->num_of_frames;
    number = frames ? self->frame + 1 : 0;
    send(framenumber, "set-print-format",
         frames ? format("Frame %d/%d", number, frames).c_str() : "Frame -/-");
    return self.done();
}
ZL_METHOD(Time_Object, "update-frame", time_object_update_frame, 0);

// ---- what it does

/// Moves the animation on show to its next frame.
extern "C" void *time_object_next_frame()
{
    return step_frames(1, "time_object_next_frame: no timeobject");
}
ZL_METHOD(Time_Object, "next-frame", time_object_next_frame, 0);

/// Moves the animation on show to the frame before.
extern "C" void *time_object_previous_frame()
{
    return step_frames(-1, "time_object_previous_frame: no timeobject");
}
ZL_METHOD(Time_Object, "previous-frame", time_object_previous_frame, 0);

extern "C" void *input_change_frame()
{
    ZL_RECEIVER(ITEM);
    TIME_OBJECT *object = object_on_show();
    if (!object) return self.fail("input_change_frame: no timeobject");
    send(object, "set-frame", std::min(std::max(number, 1), object->num_of_frames) - 1);
    return self.done();
}
ZL_METHOD(Input, "change-frame", input_change_frame, 0);

// ---- the project

namespace
{

// Modules may give the class these methods.
void *tell_class_if_known(const char *message)
{
    ZL_RECEIVER(PROJECT);
    if (!g_batch_mode && send(Time_Object, "find-method", message))
        send_stored(Time_Object, message);
    return self.done();
}

ITEM *connected_panel()
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    ITEM *panel = manager ? send(Time_Object, "get-panel") : nullptr;
    if (!panel) {
        error(manager ? "project_to_setup: no timeobject panel" : "project_to_setup: no manager");
        return nullptr;
    }
    send(manager, "add-cross-depend", Time_Object, "update-panel");
    send(Time_Object, "update-panel");
    return panel;
}

ITEM *display_button()
{
    ITEM *layer = send(Time_Object, "get-display-layer");
    if (!layer) return nullptr;
    send(layer, "add-button", "geometry-disp", "geometry");
    return new_item(
        Button, I_Label, "geometry displays", I_Method, "show", I_Instance, layer, I_SizeX, 6.0,
        I_HelpText,
        "Open a layer offering display methods\n(which ones areavailable depends on\n"
        "the projects added). You don't have to\nuse the\"disp\" button, just click on\n"
        "the method you want to set.",
        I_End);
}

} // namespace

extern "C" void *project_time_object_init(int)
{
    return tell_class_if_known("get-stdvd");
}

extern "C" void *project_time_object_exit()
{
    return tell_class_if_known("delete-stdvd");
}

extern "C" void *project_time_object_add()
{
    return add_new_object(Time_Object, "timeobj");
}

ZL_PROJECT("time_object", project_to_setup, offered)
{
    project.on_init("time-object-init", project_time_object_init);
    project.on_exit("time-object-exit", project_time_object_exit);
    project.on_add("time-object-add", project_time_object_add);
    project.version(3, 1);
    project.item(connected_panel);
    project.item(display_button);
    project.item([] { return send(Time_Object, "get-time-ruler"); }, 1);
}
