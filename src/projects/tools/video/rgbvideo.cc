// The project "rgbvideo": saves the picture as an image, and plays or records an animation, in
// which the main time runs from a start to an end.
#include <climits>
#include <utility>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "projects/tools/video/capture.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;
using namespace zl::video;

namespace
{

constexpr int page_of_options = 4, frames_per_second = 25;
constexpr double no_limit = 1e37;

struct {
    double start_time = 0, end_time = 1;
    int frames = 0;
    GROUP *panel = nullptr;
    ITEM *main_time_ruler = nullptr;
    int antialias = 0; // of the device, before the project was used
} rgbvideo_parameters;

auto &film = rgbvideo_parameters;

// ---- playing

// The recording that is under way.
struct {
    Capture *capture;
    int frames_written;
    bool has_failed;
} video_record_parms;

void rgb_video_save_image()
{
    auto &[capture, frames_written, has_failed] = video_record_parms;
    has_failed = has_failed || !capture->draw_and_save();
    frames_written += !has_failed;
}

void pass_main_time_on()
{
    if (!g_main_time_ruler) return;
    send(g_main_time_ruler, "update");
    send(g_main_time_ruler, "transform-maintime");
}

int frames_to_play()
{
    const double frames = g_video_parameters.frames * g_video_parameters.percent_preview + 1e-9;
    return frames > 0 ? int(std::min(frames, double(INT_MAX))) : 0;
}

bool play(double from, double to, void (*frame)(), bool is_tiled)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager || !manager->graphic || g_video_parameters.frames == 0) return false;
    const int count = frames_to_play();
    const double step = (to - from) / std::max(count - 1, 1);
    if (LAYER *layer =
            send(manager, "disable-menu", &g_maintime, film.start_time, film.end_time, dfDouble))
        send(layer, "set-redraw-flag", 0);
    static void (*hook)();
    hook = is_tiled ? nullptr : frame;
    if (hook) manager->graphic->frame_hook = [] { return hook(), 0; };

    int &done = g_video_parameters.frames_done;
    for (done = 0; done < count && manager->graphic; done++) {
        g_maintime = from + step * done;
        pass_main_time_on();
        if (film.main_time_ruler) send(film.main_time_ruler, "update");
        if (!is_tiled) send(manager, "set-graphic-redraw", 1);
        send(manager->graphic, "set-stddev");
        if (is_tiled && frame) frame();
        if (video_record_parms.has_failed || rgbvideo_process_events_and_draw(manager)) break;
    }
    if (hook && manager->graphic) manager->graphic->frame_hook = nullptr;
    send(manager, "enable-menu");
    return true;
}

// Every frame of a recording is taken like a single image, so that each is written exactly once,
// however often the window is drawn meanwhile.
bool rgb_perform(const char *play_method, bool writes)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    VIDEO_PARAMETERS &run = g_video_parameters;
    if (!manager) return false;
    const double percent_preview = run.percent_preview;
    if (writes) run.percent_preview = 1;
    run.frames_done = 0;
    bool is_finished = false;
    if (Capture capture(manager, writes ? Capture::film : Capture::preview);
        capture && manager->current) {
        video_record_parms = {&capture, 0, false};
        is_finished = bool(
            send(manager->current, play_method, writes ? rgb_video_save_image : nullptr, writes));
        if (writes) run.frames_done = video_record_parms.frames_written;
        video_record_parms = {};
        is_finished = is_finished && run.frames_done == frames_to_play();
    }
    run.percent_preview = percent_preview;
    run.last_position = run.first_position + (is_finished ? run.frames : run.frames_done);
    send(manager, "set-message", is_finished ? "recording finished:" : "recording interrupted:",
         format("%s%d frames recorded", is_finished ? "" : "only ", run.frames_done).c_str(),
         format(" from position %d to %d", run.first_position, run.last_position).c_str());
    return is_finished;
}

// ---- the panel

template <class... More>
ITEM *ruler(const char *name, const char *label, void *variable, int type, double scale,
            const More &...more)
{
    return new_item(Ruler, I_Name, name, I_Label, label, I_Var, variable, type, I_FillMode,
                    mfNorthWest, I_Offset, 0.0, I_Scale, scale, more..., I_End);
}

template <class... More>
ITEM *time_ruler(const char *name, double *time, int redraw, const More &...more)
{
    return ruler(name, name, time, dfDouble, 1, I_RSizeX, 1.0, I_SizeY, 1.0, I_PrintFormat, "%#.5f",
                 I_Redraw, redraw, more...);
}

GROUP *preview_row()
{
    auto arrow = [](const char *name, const char *label, const char *method) -> ITEM * {
        return new_item(Button, I_Name, name, I_Label, label, I_Method, method, I_Self, I_Size, 1.0,
                        1.0, I_FillMode, mfNorthEast, I_Redraw, 0, I_End);
    };
    ITEM *forward = arrow("preview-forward", ">", "test-recording-fwd-rgb");
    ITEM *backward = arrow("preview-backward", "<", "test-recording-bwd-rgb");
    ITEM *share =
        ruler("percent-preview", "% preview", &g_video_parameters.percent_preview, dfDouble, 1,
              I_Action, "no-frames-timecode", I_Size, MENU_MAX_SIZE, 1.0, I_PrintFormat, "%#.2f",
              I_MinMax, 0.0, 1.0, I_FixMinMax, I_DefaultValue, 0.3, I_Redraw, 0);
    return new_item(Group, I_Name, "preview", I_RSizeX, 1.0, I_SizeY, 1.0, I_FillMode, mfNorthWest,
                    I_Item, forward, I_Item, backward, I_Item, share, I_End);
}

void add_animation(GROUP *panel)
{
    watch(film.main_time_ruler, time_ruler("main time", &g_maintime, 1, I_Action, "set-maintime"));
    ITEM *start =
        time_ruler("start time", &film.start_time, 0, I_ValueChanged, "set-video-start-time");
    ITEM *end = time_ruler("end time", &film.end_time, 0, I_ValueChanged, "set-video-end-time",
                           I_DefaultValue, 1.0);
    ITEM *frames =
        ruler("nr-of-frames", "# frames", &film.frames, dfInt, 1000, I_Action, "no-frames-timecode",
              I_RSizeX, 1.0, I_SizeY, 1.0, I_MinMax, 0.0, no_limit, I_Redraw, 0);
    for (ITEM *item : {film.main_time_ruler, start, end, frames}) send(panel, "add-inter", item);
    send(panel, "add-inter", preview_row());
    send(start, "set-instance", end);
    send(end, "set-instance", start);
    send(start, "set-video-start-time");
    send(end, "set-video-end-time");
}

void add_buttons(GROUP *panel)
{
    const char *const buttons[][2] = {{"select area", "select-area"},
                                      {"record video", "perform-recording-rgb"},
                                      {"save image", "save-one-frame"}};
    for (const auto &[label, method] : buttons) {
        ITEM *button = new_item(Button, I_Name, label, I_Method, method, I_Self, I_RSizeX, 1.0 / 3,
                                I_SizeY, 1.0, I_FillMode, mfNorthWest, I_Redraw, 1, I_End);
        send(panel, "add-inter", button);
    }
}

void add_geometry(GROUP *panel)
{
    auto add = [panel]<class Value>(const char *label, Value &variable, double min, double max,
                                    std::type_identity_t<Value> usual, int level) {
        const int type = std::is_same_v<Value, int> ? dfInt : dfDouble;
        ITEM *ruler = send(Bounded_Ruler, "new-instance", &variable, label, type, min, max);
        send(ruler, "set-pref-size", MENU_MAX_SIZE, 1.0);
        send(ruler, "set-fill-mode", mfNorthWest);
        send(ruler, "set-redraw-flag", 0);
        send(ruler, "set-default-value", &usual);
        send(ruler, "set-user-level", level);
        send(panel, "add-inter", ruler);
        return ruler;
    };
    SAVESCREEN &image = g_savescreen;
    add("workspace in MB", image.workspace, 1, 100, image.workspace, 0);
    add("safety border", image.border, 0, 100, image.border, 1);
    send(add("height = pixel", image.height, 1, 65535, 576, 0), "fix-min-max", 1, 1);
    send(add("width = pixel", image.width, 1, 65535, 720, 0), "fix-min-max", 1, 1);
    ITEM *line_width = add("rel. linewidth, 0 = default", image.linewidth, -10000, 10000, 0, 1);
    send(line_width, "set-redraw-flag", 1);
    send(line_width, "set-instance", line_width);
    send(line_width, "set-method", "new-linewidth");
    send(line_width, "set-scale", 5.0);
}

void *project_rgbvideo_init(int)
{
    ZL_RECEIVER(PROJECT);
    if (g_batch_mode) return self.done();
    MANAGER *manager = send(Manager, "get-stdmgr");
    GRAPHICDEVICE *dev = graphic_device();
    if (!manager || !dev)
        return self.fail("rgbvideo_init: read from device without GraphicDevice?");
    watch(film.panel, new_item(Group, I_Name, "RGB-Video", I_Border, bfBorder | bfTitle, I_Size,
                               12.0, 12.75, I_End));
    add_animation(film.panel);
    add_buttons(film.panel);
    add_geometry(film.panel);
    send(manager, "add-inter-for-opt", film.panel, page_of_options);
    get(dev, G_ANTIALIAS, film.antialias);
    if (g_savescreen.linewidth != 0) g_savescreen_set_linewidth(g_savescreen.linewidth, 0);
    return self.done();
}

void *project_rgbvideo_exit()
{
    ZL_RECEIVER(PROJECT);
    if (!film.panel) return self.done();
    if (standard_manager) send(standard_manager, "remove-inter", film.panel);
    send(film.panel, "delete");
    watch(film.panel, nullptr);
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail("rgbvideo_init: read from device without GraphicDevice?");
    if (g_savescreen.linewidth != 0) g_savescreen_set_linewidth(0, 0);
    int antialias = 0;
    get(dev, G_ANTIALIAS, antialias);
    if (antialias != film.antialias) set(dev, G_ANTIALIAS, film.antialias);
    return self.done();
}

void *project_rgbvideo_add()
{
    Self<PROJECT> self(on_instance);
    return self ? self.done_if(send(Manager, "get-stdmgr")) : self.refuse();
}

} // namespace

// ---- what every object does

/// Shows the frames of the animation from its start to its end. `frame`, or NULL, is called after
/// each has been drawn; with `tiled` before, to draw it by itself. NULL when there are no frames.
extern "C" void *root_play_zolpa_fwd(void (*frame)(), int tiled)
{
    ZL_RECEIVER(INSTANCE, on_both);
    return self.done_if(play(film.start_time, film.end_time, frame, tiled));
}
ZL_PROJECT_METHOD("rgbvideo", Root, "play-zolpa-fwd", root_play_zolpa_fwd, 0);

/// Like "play-zolpa-fwd", but from the end to the start.
extern "C" void *root_play_zolpa_bwd(void (*frame)(), int tiled)
{
    ZL_RECEIVER(INSTANCE, on_both);
    return self.done_if(play(film.end_time, film.start_time, frame, tiled));
}
ZL_PROJECT_METHOD("rgbvideo", Root, "play-zolpa-bwd", root_play_zolpa_bwd, 0);

// ---- the buttons

/// Writes what the manager shows as one image, as g_savescreen says. NULL when it is not written.
extern "C" void *button_save_one_frame()
{
    ZL_RECEIVER(INSTANCE, on_both);
    Capture capture(send(Manager, "get-stdmgr"), Capture::still);
    return self.done_if(capture && capture.draw_and_save());
}
ZL_PROJECT_METHOD("rgbvideo", Button, "save-one-frame", button_save_one_frame, 0);

/// Writes an image for each frame of the animation. NULL unless all are written.
extern "C" void *button_perform_recording_rgb()
{
    Self<INSTANCE> self(on_both);
    return self ? self.done_if(rgb_perform("play-zolpa-fwd", true)) : self.refuse();
}
ZL_PROJECT_METHOD("rgbvideo", Button, "perform-recording-rgb", button_perform_recording_rgb, 0);

/// Shows some of the frames as they would be recorded.
extern "C" void *button_test_recording_fwd_rgb()
{
    Self<INSTANCE> self(on_both);
    return self ? self.done_if(rgb_perform("play-zolpa-fwd", false)) : self.refuse();
}
ZL_PROJECT_METHOD("rgbvideo", Button, "test-recording-fwd-rgb", button_test_recording_fwd_rgb, 0);

/// Shows some of the frames as they would be recorded, from the end to the start.
extern "C" void *button_test_recording_bwd_rgb()
{
    Self<INSTANCE> self(on_both);
    return self ? self.done_if(rgb_perform("play-zolpa-bwd", false)) : self.refuse();
}
ZL_PROJECT_METHOD("rgbvideo", Button, "test-recording-bwd-rgb", button_test_recording_bwd_rgb, 0);

/// Lets the user choose the part of the window that is recorded.
extern "C" void *button_select_area()
{
    ZL_RECEIVER(INSTANCE, on_both);
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail("cannot get standard graphic device");
    Area area = effective_area();
    if (send(dev, "select-region", &area.x0, &area.y0, &area.x1, &area.y1, 1)) {
        g_video_parameters.xmin = area.x0;
        g_video_parameters.xmax = area.x1;
        g_video_parameters.ymin = area.y0;
        g_video_parameters.ymax = area.y1;
    }
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Button, "select-area", button_select_area, 0);

// ---- the rulers

extern "C" void *ruler_no_frames_timecode()
{
    ZL_RECEIVER(INSTANCE);
    const int frames = g_video_parameters.frames = film.frames,
              seconds = frames / frames_per_second;
    send(self, "set-label",
         format("%5d frames = %02dm %02ds %02df ", frames, seconds / 60, seconds % 60,
                frames % frames_per_second)
             .c_str());
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "no-frames-timecode", ruler_no_frames_timecode, 0);

extern "C" void *ruler_set_maintime()
{
    ZL_RECEIVER(INSTANCE);
    pass_main_time_on();
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "set-maintime", ruler_set_maintime, 0);

// The rulers of start and end are each other's targets.
extern "C" void *ruler_set_video_start_time()
{
    ZL_RECEIVER(INTERACTIVE);
    if (self->target) send(self->target, "set-min-max", film.start_time, no_limit);
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "set-video-start-time", ruler_set_video_start_time, 0);

extern "C" void *ruler_set_video_end_time()
{
    ZL_RECEIVER(INTERACTIVE);
    if (self->target) send(self->target, "set-min-max", -no_limit, film.end_time);
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "set-video-end-time", ruler_set_video_end_time, 0);

extern "C" void *ruler_new_linewidth()
{
    ZL_RECEIVER(INSTANCE);
    g_savescreen_set_linewidth(g_savescreen.linewidth, 0);
    return self.done();
}
ZL_PROJECT_METHOD("rgbvideo", Ruler, "new-linewidth", ruler_new_linewidth, 0);

ZL_PROJECT("rgbvideo", project_rgbvideo_setup, offered)
{
    project.needs("images");
    project.on_init("rgbvideo-init", project_rgbvideo_init);
    project.on_exit("rgbvideo-exit", project_rgbvideo_exit);
    project.on_add("rgbvideo-add", project_rgbvideo_add);
}
