// MinInfo, a class without instances: the settings of minimisations, their layer "Dirichlet
// Config", and the layer that shows how far a run has come and lets the user stop it.
#include "geom2d/minimise/progress_window.hh"

#include <array>

#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "zolpa/widgets.h"

using namespace zl;

CLASS *zl::MinInfo;

// ---- settings

namespace
{

struct Setting {
    const char *name;
    int value;
    int least = 0;
    ITEM *control = nullptr;
};

Setting loops = {"loops", 1, 1}, iterations = {"iterations", 500, 1}, interval = {"interval", 1, 1};
Setting fixfreesize = {"fixfreesize", 0};
Setting display = {"display", 1}, print = {"print", 1}, store = {"store", 0};
Setting fixboundary = {"fixboundary", 0}, fixinterior = {"fixinterior", 0};

void *set_value(Setting &setting, int value)
{
    ZL_RECEIVER(CLASS, on_class);
    if (value < setting.least)
        return self.fail(Report("mininfo_set_%s: %s %s", setting.name, setting.name,
                                setting.least ? "must be positive" : "cannot be negative"));
    setting.value = value;
    if (setting.control) send(setting.control, "update");
    return self.done();
}

void *get_number(const Setting &setting, int *value)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!value) return self.fail(Report("mininfo_get_%s: pointer missing", setting.name));
    *value = setting.value;
    return self.done();
}

void *get_flag(const Setting &setting)
{
    Self<CLASS> self(on_class);
    return self ? self.done_if(setting.value) : self.refuse();
}

} // namespace

// The two methods of a setting: one takes an int, the other one stores a number, or returns the
// class or NULL for a flag. The comment above each use describes both.
#define NUMBER(name, set_method, get_method)                                                       \
    extern "C" void *mininfo_set_##name(int value)                                                 \
    {                                                                                              \
        return set_value(name, value);                                                             \
    }                                                                                              \
    extern "C" void *mininfo_get_##name(int *value)                                                \
    {                                                                                              \
        return get_number(name, value);                                                            \
    }                                                                                              \
    ZL_PROJECT_METHOD("dual", MinInfo, set_method, mininfo_set_##name, 0);                         \
    ZL_PROJECT_METHOD("dual", MinInfo, get_method, mininfo_get_##name, 0)
#define FLAG(name, set_method, get_method)                                                         \
    extern "C" void *mininfo_set_##name(int value)                                                 \
    {                                                                                              \
        return set_value(name, value != 0);                                                        \
    }                                                                                              \
    extern "C" void *mininfo_get_##name()                                                          \
    {                                                                                              \
        return get_flag(name);                                                                     \
    }                                                                                              \
    ZL_PROJECT_METHOD("dual", MinInfo, set_method, mininfo_set_##name, 0);                         \
    ZL_PROJECT_METHOD("dual", MinInfo, get_method, mininfo_get_##name, 0)

/// The steps towards the minimal surface for each press of a button; at first 1.
NUMBER(loops, "set-loops", "get-loops");
/// Every so many iterations of a step are drawn; at first 1.
NUMBER(interval, "set-interval", "get-interval");
/// The most iterations for a step in a curved space; at first 500.
NUMBER(iterations, "set-iterations", "get-iterations");
/// Whether iterations are drawn; at first they are.
FLAG(display, "set-display", "get-display");
/// Whether iterations are printed; at first they are.
FLAG(print, "set-print", "get-print");
/// Whether every loop becomes a new frame; at first not.
FLAG(store, "set-store", "get-store");
/// For the minimisers of clients.
FLAG(fixboundary, "set-fixboundary", "get-fixboundary");
/// For the minimisers of clients.
FLAG(fixinterior, "set-fixinterior", "get-fixinterior");
/// For the minimisers of clients.
NUMBER(fixfreesize, "set-fixfreesize", "get-fixfreesize");

// ---- their layer

namespace
{

ITEM *config;

ITEM *check_box(const char *label, int *variable, double width)
{
    return new_item(Checkbox, I_Name, label, I_Var, variable, I_SizeY, 1.0, I_RSizeX, width,
                    I_Redraw, 0, I_End);
}

ITEM *check_box(const char *label, Setting &setting, double width)
{
    watch(setting.control, check_box(label, &setting.value, width));
    if (!setting.control) error(Report("mininfo_config: can't create %s checkbox", setting.name));
    return setting.control;
}

ITEM *ruler(const char *label, Setting &setting, int most, int scale, int step)
{
    watch(setting.control, new_item(Ruler, I_Label, label, I_Var, &setting.value, dfInt, I_FillMode,
                                    2, I_RSizeX, 1.0, I_MinMax, setting.least, most, I_Scale, scale,
                                    I_Offset, setting.least, I_StepSize, step, I_Redraw, 0, I_End));
    return setting.control;
}

bool make_config()
{
    watch(config,
          new_item(Layer, I_Name, "mininfo config", I_Size, 12.0, 7.25, I_Pos, 6.0, 1.0, I_FillMode,
                   mfMouseRelative, I_Label, "Dirichlet Config", I_Redraw, 0, I_End));
    if (!config) return error("mininfo_config: can't create config layer");
    ITEM *items[] = {ruler("loops", loops, 10000, 100, 1),
                     ruler("max iterations", iterations, 10000, 500, 100),
                     ruler("display interval", interval, 1000, 10, 1),
                     check_box("display steps", display, 0.4),
                     check_box("print steps", print, 0.4),
                     check_box("store", store, 0.2),
                     ruler("free triangles", fixfreesize, 100, 10, 1),
                     check_box("fix interior", fixinterior, 0.4),
                     check_box("fix boundary", fixboundary, 0.4),
                     new_item(Button, I_Name, "close", I_RSizeX, 0.2, I_Instance, config, I_Method,
                              "hide", I_Redraw, 0, I_End)};
    for (ITEM *item : items)
        if (item) send(config, "add-inter", item);
    if (std::ranges::count(items, nullptr) == 0) return true;
    if (!std::end(items)[-1]) error("mininfo_config: can't create close button");
    send(config, "delete");
    return false;
}

} // namespace

/// Shows the layer with the settings.
extern "C" void *mininfo_config()
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done_if((config || make_config()) && send(config, "show"));
}
ZL_PROJECT_METHOD("dual", MinInfo, "config", mininfo_config, 0);

// ---- a run

namespace
{

enum { frame, object, loop, step, residuum, text_count };
std::array<ITEM *, text_count> texts;

MANAGER *manager; // while the layer is open
int depth;
int is_paused;
bool is_aborted;

void serve_user()
{
    if (manager) send(manager, "process-events", &is_paused);
}

template <class Value> void *show_progress(int which, const char *pattern, Value value)
{
    ZL_RECEIVER(CLASS, on_class);
    if (texts[which]) send(texts[which], "set-text", format(pattern, value).c_str());
    serve_user();
    return self.done();
}

bool open_layer(const char *label)
{
    int which = 0;
    for (const char *text : {"Frame", "Obj", "Loop", "Step", "Res"}) {
        const double width = (which == residuum ? 2 : 1) / 3.0;
        watch(texts[which++], new_item(Textmessage, I_Text, text, I_RSizeX, width, I_End));
    }
    is_paused = 0;
    ITEM *pause = check_box("Stop/Cont", &is_paused, 0.5);
    ITEM *abort = new_item(Button, I_Label, "Abort", I_RSizeX, 0.5, I_Instance, MinInfo, I_Method,
                           "set-abort", I_FillMode, 6, I_Redraw, 0, I_End);
    const std::array items = {abort,       pause,         texts[residuum], texts[step],
                              texts[loop], texts[object], texts[frame]};
    const bool are_made = std::ranges::count(items, nullptr) == 0;
    LAYER *layer = are_made ? send(manager, "disable-menu", g_empty_layer, 0.0, 0.0, 0) : nullptr;
    if (!layer) {
        for (ITEM *item : items)
            if (item) send(item, "delete");
        return error("mininfo_open: can't create textmessages");
    }
    send(manager, "remove-layer", layer); // it is placed at the pointer when it comes back
    if (label) send(layer, "set-label", label);
    send(layer, "set-pref-size", 12.0, 4.25);
    send(layer, "set-pref-pos", 6.0, 3.0);
    send(layer, "set-fill-mode", mfMouseRelative);
    send(layer, "set-redraw-flag", 0);
    send(pause, "set-fill-mode", 6);
    for (ITEM *item : items) send(layer, "add-inter", item);
    send(manager, "add-layer", layer);
    if (config) send(config, "set", ACTIVE);
    send(manager, "check-refresh");
    return true;
}

} // namespace

/// Begins a run: a layer with this title shows its progress, and of the others only that of the
/// settings can be used. Runs nest. Whatever shows a number or a name there also serves the user,
/// and waits while "Stop/Cont" is on; outside a run it does nothing. In batch mode no run begins.
extern "C" void *mininfo_open(const char *label)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!depth && g_batch_mode) return self.done();
    if (!depth) {
        watch(manager, static_cast<MANAGER *>(send(Manager, "get-stdmgr")));
        if (!manager) return self.fail("mininfo_open: can't get manager");
        if (!open_layer(label)) {
            watch(manager, nullptr);
            return self.done(nullptr);
        }
        is_aborted = false;
    }
    depth++;
    return self.done();
}
ZL_PROJECT_METHOD("dual", MinInfo, "open", mininfo_open, 0);

/// Ends the run that "open" has begun.
extern "C" void *mininfo_close()
{
    ZL_RECEIVER(CLASS, on_class);
    if (!depth) return g_batch_mode ? self.done() : self.fail("mininfo_close: info layer not open");
    if (--depth > 0) return self.done();
    for (ITEM *&text : texts) watch(text, nullptr);
    if (manager) send(manager, "enable-menu");
    watch(manager, nullptr);
    return self.done();
}
ZL_PROJECT_METHOD("dual", MinInfo, "close", mininfo_close, 0);

/// Shows the number of the frame.
extern "C" void *mininfo_set_frame(int number)
{
    return show_progress(frame, "Frame %d", number);
}
ZL_PROJECT_METHOD("dual", MinInfo, "set-frame", mininfo_set_frame, 0);

/// Shows which grid of the frame is worked on.
extern "C" void *mininfo_set_object(const char *name)
{
    return show_progress(object, "Obj %.251s", name ? name : "");
}
ZL_PROJECT_METHOD("dual", MinInfo, "set-object", mininfo_set_object, 0);

/// Shows the number of the loop.
extern "C" void *mininfo_set_loop(int number)
{
    return show_progress(loop, "Loop %d", number);
}
ZL_PROJECT_METHOD("dual", MinInfo, "set-loop", mininfo_set_loop, 0);

/// Shows the number of the iteration within a step.
extern "C" void *mininfo_set_step(int number)
{
    return show_progress(step, "Step %d", number);
}
ZL_PROJECT_METHOD("dual", MinInfo, "set-step", mininfo_set_step, 0);

/// Shows how far the run is from its end.
extern "C" void *mininfo_set_residuum(double value)
{
    return show_progress(residuum, "Res %.12f", value);
}
ZL_PROJECT_METHOD("dual", MinInfo, "set-residuum", mininfo_set_residuum, 0);

/// Asks the run to end, also one that is paused. This holds until the next run begins.
extern "C" void *mininfo_set_abort()
{
    ZL_RECEIVER(CLASS, on_class);
    is_aborted = true;
    is_paused = 0;
    return self.done();
}
ZL_PROJECT_METHOD("dual", MinInfo, "set-abort", mininfo_set_abort, 0);

/// Serves the user, and returns the class when the run is to end; otherwise NULL.
extern "C" void *mininfo_get_abort()
{
    ZL_RECEIVER(CLASS, on_class);
    serve_user();
    return self.done_if(is_aborted);
}
ZL_PROJECT_METHOD("dual", MinInfo, "get-abort", mininfo_get_abort, 0);
