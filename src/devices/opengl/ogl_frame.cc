// The frame of the OpenGL device, from clearing to showing; its buffer modes, full screen, and the
// user who interrupts a long drawing.
#include <X11/cursorfont.h>

#include <cstdio>
#include <cstring>

#include "devices/common/slots.hh"
#include "devices/common/x_display.hh"
#include "devices/opengl/ogl.hh"
#include "kernel/system/error.hh"

using namespace zl::ogl;

namespace
{

Window child_of(const OGL_INFO &info)
{
    return info.children[info.buffer_mode];
}

void show(const OGL_INFO &info)
{
    if (info.buffer_mode & double_buffered)
        glXSwapBuffers(info.display, child_of(info));
    else
        glFlush();
    XFlush(info.display);
}

bool draws_both_eyes(const OGL_INFO &info)
{
    return info.buffer_mode & in_stereo && info.auto_stereo;
}

GLenum buffer_of(const OGL_INFO &info, GLenum back, GLenum front)
{
    return info.buffer_mode & double_buffered ? back : front;
}

void call_eye(const OGL_INFO &info, int side)
{
    if (info.eye) info.eye(side);
    flush_draw();
}

void begin_left_eye(OGL_INFO &info)
{
    glDrawBuffer(buffer_of(info, GL_BACK_LEFT, GL_FRONT_LEFT));
    clear_buffers(info);
    call_eye(info, -1);
    if (!info.stereo_list) info.stereo_list = glGenLists(1);
    glNewList(info.stereo_list, GL_COMPILE_AND_EXECUTE);
    recording = {};
    recording.in_stereo = true;
    recording.light_set = recording.surface_set = recording.line_color_set = true;
}

// Repeats for the right eye what the left one saw.
void draw_right_eye(OGL_INFO &info)
{
    glEndList();
    recording = {};
    glDrawBuffer(buffer_of(info, GL_BACK_RIGHT, GL_FRONT_RIGHT));
    clear_buffers(info);
    call_eye(info, 1);
    double before[16], after[16];
    glGetDoublev(GL_PROJECTION_MATRIX, before);
    glCallList(info.stereo_list);
    glGetDoublev(GL_PROJECTION_MATRIX, after);
    if (memcmp(before, after, sizeof before))
        fprintf(stderr, "GraphicOgl: Projection matrix changed while recording stereo display\n"
                        "\t    list. Some objects may not appear three dimensional.\n");
    glNewList(info.stereo_list, GL_COMPILE);
    glEndList();
    glDrawBuffer(buffer_of(info, GL_BACK, GL_FRONT));
    forget_sent_state();
    send_matrices(info);
    call_eye(info, 0);
}

bool follow_window_size(OGL_INFO &info)
{
    int width, height;
    if (!has_window(info, width, height)) return false;
    if (width != info.width || height != info.height) set_window_size(info, width, height);
    XRaiseWindow(info.display, child_of(info));
    glViewport(0, 0, info.width, info.height);
    return true;
}

// A new frame makes the pending events of the windows obsolete, but not what the user did there.
void discard_events(const OGL_INFO &info)
{
    XEvent event;
    constexpr long mask = StructureNotifyMask | ExposureMask | KeyPressMask;
    for (Window window : {info.parent, info.children[0], info.children[double_buffered]})
        while (window && XCheckWindowEvent(info.display, window, mask, &event)) continue;
}

// The middle button interrupts a frame. The others are left to the manager, who turns the picture.
bool take_middle_click(const OGL_INFO &info, XEvent &event)
{
    auto is_one = [](Display *, XEvent *at, XPointer window) -> Bool {
        return (at->type == ButtonPress || at->type == ButtonRelease) &&
               at->xbutton.button == Button2 &&
               at->xbutton.window == *reinterpret_cast<Window *>(window);
    };
    Window window = info.parent;
    return XCheckIfEvent(info.display, &event, is_one, reinterpret_cast<XPointer>(&window));
}

void set_double_buffer(int on)
{
    g_ogl_attribute(G_MODE_SET, G_DOUBLEBUFFER, &on);
}

void set_size_hints(const OGL_INFO &info, long flags, int width, int height)
{
    XSizeHints hints = {};
    hints.flags = flags;
    hints.max_width = hints.max_height = zl::largest_side(info.display, info.screen);
    hints.min_aspect = hints.max_aspect = {width, height};
    XSetWMNormalHints(info.display, info.parent, &hints);
}

void raise_windows(const OGL_INFO &info)
{
    XRaiseWindow(info.display, info.parent);
    XRaiseWindow(info.display, child_of(info));
}

void fill_screen(OGL_INFO &info)
{
    zl::WindowPlace place;
    if (info.before_full_screen.width) return;
    if (!zl::get_place(info.display, info.parent, place)) {
        printf("g_ogl_set_full_screen: Cannot get window geometry\n");
        return;
    }
    info.before_full_screen = place;
    info.double_buffer_before = info.buffer_mode & double_buffered;
    set_size_hints(info, PMaxSize, 1, 1);
    place = zl::cover_screen(info.display, info.parent);
    set_window_size(info, place.width, place.height);
    if (g_ogl_single_buffer_is_deeper()) set_double_buffer(0);
    glViewport(0, 0, place.width, place.height);
    glFinish();
    raise_windows(info);
    clear_buffers(info);
    show(info);
}

void leave_full_screen(OGL_INFO &info)
{
    const zl::WindowPlace &old = info.before_full_screen;
    if (!old.width) return; // it never filled the screen
    set_double_buffer(info.double_buffer_before);
    set_size_hints(info, PMaxSize | PAspect, old.width, old.height);
    zl::WindowPlace place = zl::put_window(info.display, info.parent, old);
    set_window_size(info, place.width, place.height);
    glViewport(0, 0, info.width, info.height);
    raise_windows(info);
    glXWaitX();
    show(info);
    info.before_full_screen = {};
}

} // namespace

bool zl::ogl::has_window(const OGL_INFO &info, int &width, int &height)
{
    if (zl::get_size(info.display, info.parent, width, height)) return true;
    zl::silence<OGL_INFO>(current_dev_ogl);
    return false;
}

bool zl::ogl::has_window(const OGL_INFO &info)
{
    int width, height;
    return has_window(info, width, height);
}

void zl::ogl::clear_buffers(const OGL_INFO &info)
{
    const double *color = info.background_color;
    glClearColor(float(color[0]), float(color[1]), float(color[2]), 1);
    glDisable(GL_DITHER);
    // Only here is alpha written: transparent patches must not make holes into the window where the
    // desktop shows through.
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
    glEnable(GL_DITHER);
}

int g_ogl_clear(void)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    OGL_INFO &info = *current_info_ogl;
    zl::answer_closing(info.display, info.parent);
    if (!follow_window_size(info)) return 0;
    renew_colors();
    renew_surface();
    if (draws_both_eyes(info)) {
        begin_left_eye(info);
    } else {
        glDrawBuffer(buffer_of(info, GL_BACK, GL_FRONT));
        clear_buffers(info);
    }
    discard_events(info);
    return 0;
}

void zl::ogl::finish_frame()
{
    OGL_INFO &info = *current_info_ogl;
    if (recording.in_stereo) draw_right_eye(info);
    if (!has_window(info)) return;
    show(info);
    zl::answer_closing(info.display, info.parent);
    if (current_dev_ogl->frame_hook) current_dev_ogl->frame_hook();
}

int g_ogl_update(void)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    glXWaitGL();
    zl::answer_closing(current_info_ogl->display, current_info_ogl->parent);
    return 0;
}

// ---- buffer modes

void g_ogl_swap_windows(int mode)
{
    OGL_INFO &info = *current_info_ogl;
    int old_mode = info.buffer_mode;
    if (mode == old_mode || !has_window(info)) return;
    info.buffer_mode = mode;
    g_ogl_invalidate_texture();
    ContextSettings settings;
    XUnmapWindow(info.display, info.children[old_mode]);
    XMapRaised(info.display, info.children[mode]);
    make_current(info);
    glViewport(0, 0, info.width, info.height);
    update_ogl_context(info);
    settings.send(info);
    clear_buffers(info);
}

int g_ogl_single_buffer_is_deeper(void)
{
    if (!current_info_ogl) return 0;
    const XVisualInfo *single = current_info_ogl->visuals[0];
    const XVisualInfo *twofold = current_info_ogl->visuals[double_buffered];
    return single && twofold && single->depth > twofold->depth;
}

int g_ogl_set_full_screen(int on)
{
    if (!current_info_ogl || !has_window(*current_info_ogl)) return 0;
    flush_draw();
    if (on == 1)
        fill_screen(*current_info_ogl);
    else
        leave_full_screen(*current_info_ogl);
    return 0;
}

// ---- interruption

int zl::ogl::set_abort_mode(OGL_INFO &info, int mode)
{
    static constexpr unsigned cursor_shape[] = {0, XC_watch, XC_middlebutton, XC_pirate};
    if (unsigned(mode) > abort_broken) return zl::error("grdev_ogl: set_abort_mode: invalid mode");
    if (mode == info.abort_mode) return 1;
    if (mode == abort_off || info.abort_mode == abort_off) {
        XEvent event;
        while (take_middle_click(info, event)) continue;
    }
    info.abort_mode = mode;
    if (mode == abort_off) {
        XUndefineCursor(info.display, info.parent);
    } else {
        Cursor cursor = XCreateFontCursor(info.display, cursor_shape[mode]);
        XDefineCursor(info.display, info.parent, cursor);
        XFreeCursor(info.display, cursor);
    }
    XFlush(info.display);
    return 1;
}

int g_ogl_user_break(void)
{
    if (!current_info_ogl) return 0;
    OGL_INFO &info = *current_info_ogl;
    if (info.abort_mode == abort_off) {
        fprintf(stderr, "g_ogl_user_break: device not in abort mode\n");
        return 1;
    }
    XEvent event;
    while (take_middle_click(info, event))
        if (event.type == ButtonRelease) {
            set_abort_mode(info, abort_broken);
            fprintf(stderr, "user break\n");
            return 1;
        }
    set_abort_mode(info, abort_polled);
    return 0;
}
