// The main time and what plays it, and the ruler that turns it into the time of the current object.
#include "devices/common/device_state.hh"
#include "kernel/system/text.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "menus/files/chosen_file.hh"
#include "menus/pages/pages.hh"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;

// ---- the local time

namespace
{

FUNCTION_BAR1D *local_ruler;
SPLINE1D *scene_time;   // the curve of that ruler
INSTANCE *timed_object; // whose variable it has

void unbind_local_time()
{
    timed_object = nullptr;
    if (!local_ruler) return;
    send(local_ruler, "set-variable", nullptr);
    send(local_ruler, "set-label", "local time");
}

void timed_object_freed(INSTANCE *, void *)
{
    unbind_local_time();
}

INSTANCE *first_with_time(INSTANCE *tree)
{
    static const char *const question = g_convert_method("is-time-dependent");
    if (!tree || !send(tree, "find-method", "first-match-in-tree")) return nullptr;
    return send(tree, "first-match-in-tree", question);
}

} // namespace

ITEM *zl::new_local_time_group()
{
    static double local_time;
    if (!scene_time) {
        scene_time = send(Spline1d, "new-instance", "scene time");
        send(scene_time, "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 10);
    }
    watch(local_ruler, send(Function_Ruler, "new-instance", scene_time, &g_maintime, &local_time,
                            "time", dfDouble));
    send(local_ruler, "set-label", "local time");
    send(local_ruler, "set-pref-size", MENU_MAX_SIZE, 1.0);
    send(local_ruler, "set-scale", 1.0);
    send(local_ruler, "set-offset", 0.0);
    send(local_ruler, "set-print-format", "%#.5f");
    send(local_ruler, "set-value-changed", "transform-tscene");
    send(local_ruler, "set-help-text",
         "This ruler controls the local time value of the current object. It may be non-linear "
         "coupled with the main-time to create animated sequences.");
    ITEM *fit = new_item(
        Button, I_Name, "I", I_Method, "tspline-init", I_Self, I_Size, 0.6667, 1, I_Redraw, 0,
        I_HelpText, "Initialize scene-time spline using min/max time values\nof current object.",
        I_End);
    return new_item(Group, I_Name, "local", I_Border, bfBorder, I_Size, MENU_MAX_SIZE, 1.5, I_Item,
                    fit, I_Item, local_ruler, I_End);
}

void zl::bind_local_time(INSTANCE *tree)
{
    INSTANCE *object = local_ruler ? first_with_time(tree) : nullptr;
    double *time = object ? send(object, "get-time-var") : nullptr;
    forget(timed_object, timed_object_freed, nullptr);
    if (!time) return unbind_local_time();
    timed_object = object;
    when_freed(object, timed_object_freed, nullptr);
    send(local_ruler, "set-variable", time);
    send(local_ruler, "set-label", format("%s: \"%s\"", object->isa->name, object->name).c_str());
}

// The scenes that follow the common time get it.
extern "C" void *function_ruler_transform_tscene()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (self != local_ruler) return self.done(nullptr);
    if (g_has_superclass(current_object(), TreeObject))
        send(current_object(), "syncronize", g_vhdl_get_double(self->vhdl));
    return self.done();
}
ZL_METHOD(Function_Ruler, "transform-tscene", function_ruler_transform_tscene, 0);

/// Lets the time of the current object run from its first to its last while the main time goes from
/// 0 to 1.
extern "C" void *button_tspline_init()
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (!standard_manager || !local_ruler) return self.fail("no manager");
    double first = 1e37, last = -1e37;
    if (current_object()) send(current_object(), "get-times", &first, &last);
    const bool found = last > first;
    send(local_ruler, "unset-spline");
    send(scene_time, "set-linear", found ? first : 0.0, found ? last : 1.0, 0.0, 1.0, 3, 10);
    send(local_ruler, "set-spline", scene_time);
    return self.done();
}
ZL_METHOD(Button, "tspline-init", button_tspline_init, 0);

// ---- the main time

namespace
{

enum PlayMode { play, step, bounce, loop, screen_loop };

int play_mode = play;
int step_count = 10;
int direction = 1;

// Draws on a device that need not be the manager's.
void show_time(MANAGER *manager, GRAPHICDEVICE *device, double time)
{
    g_maintime = time;
    if (g_main_time_ruler) {
        send(g_main_time_ruler, "update");
        send(g_main_time_ruler, "transform-maintime");
    }
    GRAPHICDEVICE *own = manager->graphic;
    watch(manager->graphic, device);
    send(device, "set-stddev");
    if (manager->current) draw_once(manager);
    watch(manager->graphic, own);
    if (manager->control) send(manager->control, "set-stddev");
    send(manager, "check-refresh");
}

// The wait layer's slider shows the main time. When it moves, it may ask for a frame of its own.
void begin_playing(MANAGER *manager, bool redraws)
{
    if (LAYER *layer = send(manager, "disable-menu", &g_maintime, 0.0, 1.0, dfDouble))
        send(layer, "set-redraw-flag", redraws);
}

// Goes one step on. Answers false when the play is over after this frame.
bool advance(double &time)
{
    time += direction * (step_count >= 1 ? 1.0 / step_count : 1.0);
    if (!(time > 1 || time < 0)) return play_mode != step;
    const double end = time > 1;
    time = play_mode == play || play_mode == bounce ? end : 1 - end;
    if (play_mode == bounce) direction = -direction;
    return play_mode != play && play_mode != step;
}

bool user_goes_on(MANAGER *manager)
{
    if (play_mode == screen_loop && (!manager->control || manager->control->middle_button()))
        return false;
    return bool(send(manager, "process-events", nullptr));
}

void *wind(Self<INSTANCE> &self, int way)
{
    if (!self) return self.refuse();
    direction = way;
    if (current_object()) send(current_object(), "wind-send");
    return self.done();
}

} // namespace

ITEM *zl::new_animation_group()
{
    static const BUTTON_LABEL modes[] = {{play, "play"},     {step, "step"},         {loop, "loop"},
                                         {bounce, "bounce"}, {screen_loop, "floop"}, {}};
    watch(g_main_time_ruler,
          new_item(Ruler, I_Name, "main-time", I_Label, "main time", I_Var, &g_maintime, dfDouble,
                   I_Size, MENU_MAX_SIZE, 1, I_FillMode, mfNorthWest, I_Scale, 1, I_Offset, 0,
                   I_PrintFormat, "%#.5f", I_End));
    ITEM *mode = new_item(ComboButton, I_Name, "mode", I_Method, "anim-set-play-mode", I_Self,
                          I_Size, 2, 1, I_LabelList, modes, I_End);
    send(mode, "set-value", play_mode);
    ITEM *back = new_item(Button, I_Name, "reverse-play", I_Label, "<", I_Method, "wind-down-send",
                          I_Self, I_SizeX, 1, I_End);
    ITEM *forward = new_item(Button, I_Name, "play", I_Label, ">", I_Method, "wind-up-send", I_Self,
                             I_SizeX, 1, I_End);
    ITEM *steps = new_item(Ruler, I_Name, "no-of-steps", I_Label, "# steps", I_Var, &step_count,
                           dfInt, I_SizeX, 7.5, I_Redraw, 0, I_Scale, 20, I_End);
    return new_item(Group, I_Name, "animation", I_Border, bfBorder, I_SizeY, 2.5, I_HelpText,
                    "Animation.\nIf your scene contains animated objects, you surely will want to "
                    "walk through the time to see different stages of your scene. Set the main "
                    "time and the number of steps here. Edit variable main time dependencies using "
                    "the splines of the function rulers.",
                    I_Item, g_main_time_ruler, I_Item, mode, I_Item, back, I_Item, forward, I_Item,
                    steps, I_End);
}

/// Chooses how the main time is played: 0 once, 1 by a single step, 2 to and fro, 3 round and
/// round, 4 like 3 on the whole screen.
extern "C" void *button_anim_set_play_mode(int mode)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (mode < play || mode > screen_loop) return self.fail("anim-set-play-mode: no such mode");
    play_mode = mode;
    return self.done();
}
ZL_METHOD(Button, "anim-set-play-mode", button_anim_set_play_mode, 0);

/// Plays the main time forward.
extern "C" void *button_wind_up_send()
{
    Self<INSTANCE> self(on_both);
    return wind(self, 1);
}
ZL_METHOD(Button, "wind-up-send", button_wind_up_send, 0);

/// Plays the main time backward.
extern "C" void *button_wind_down_send()
{
    Self<INSTANCE> self(on_both);
    return wind(self, -1);
}
ZL_METHOD(Button, "wind-down-send", button_wind_down_send, 0);

/// Plays the main time in the mode and the direction that were chosen last, and draws the manager's
/// current object for every step, until the play ends or the user stops it.
extern "C" void *treeobject_wind_send()
{
    ZL_RECEIVER(INSTANCE);
    MANAGER *manager = send(Manager, "get-stdmgr");
    GRAPHICDEVICE *device = manager ? graphic_device() : nullptr;
    if (!device) return self.done(nullptr);
    const bool waits = play_mode != step, fills_screen = play_mode == screen_loop;
    if (waits) begin_playing(manager, false);
    if (fills_screen) {
        send(device, "set-stddev");
        device->set_full_screen(1);
    }
    if (play_mode == play && (direction > 0 ? g_maintime >= 1 : g_maintime <= 0))
        g_maintime = direction < 0;
    for (bool running = true; running;) {
        double time = g_maintime;
        running = advance(time);
        show_time(manager, device, time);
        running = running && user_goes_on(manager);
    }
    if (fills_screen) {
        send(device, "set-stddev");
        device->set_full_screen(0);
        send(manager, "update");
    }
    if (waits) send(manager, "enable-menu");
    return self.done();
}
ZL_METHOD(TreeObject, "wind-send", treeobject_wind_send, 0);

/// Draws a frame on the standard graphic device for each step of the main time from 0 to 1, both
/// included. Returns NULL when there are fewer than two steps.
extern "C" void *manager_animate_send()
{
    ZL_RECEIVER(MANAGER);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("manager_animate_send: no graphic device");
    if (step_count <= 1)
        return self.done_if(error_box("manager_animate_send: > 1 steps required", "vsteps > 1"));
    if (self->graphic) send(self->graphic, "set-stddev");
    begin_playing(self, device != self->graphic); // the window shows what goes to another device
    for (long i = 0, steps = step_count; i <= steps; i++) {
        show_time(self, device, double(i) / double(steps));
        if (self->graphic) send(self->graphic, "set-stddev");
        if (!send(self, "process-events", nullptr)) break;
    }
    send(self, "enable-menu");
    send(device, "set-stddev");
    return self.done();
}
ZL_METHOD(Manager, "animate-send", manager_animate_send, 0);

// ---- bars that follow the main time

extern "C" void *ruler_transform_maintime()
{
    ZL_RECEIVER(BAR1D);
    if (self != g_main_time_ruler) return self.done(nullptr);
    send(self, "mark-side-effect");
    return self.done();
}
ZL_METHOD(Ruler, "transform-maintime", ruler_transform_maintime, 0);

extern "C" void *function_bar1d_set_maintime_dep()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (!g_main_time_ruler) return self.done();
    const ITEM_LIST *entry = g_main_time_ruler->side_effects;
    while (entry && entry->item != as_item(self)) entry = entry->next;
    if (self->use_spline == 1 && !entry) send(g_main_time_ruler, "add-side-effect", as_item(self));
    if (self->use_spline != 1 && entry)
        send(g_main_time_ruler, "remove-side-effect", as_item(self));
    return self.done();
}
ZL_METHOD(Function_Bar1d, "set-maintime-dep", function_bar1d_set_maintime_dep, 0);
