// The windows of an OpenGL device: a parent, which the window manager sees, and inside it one
// window for each buffer mode that the display offers, since each needs a visual of its own.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

#include "devices/common/x_display.hh"
#include "devices/opengl/ogl.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"
#include "zolpa/devices/vislist.h"

using namespace zl::ogl;

static GLXContext current_context; // made current last

namespace
{

constexpr int border_width = 5;
constexpr int min_side = 100;

// ---- visuals

constexpr const char *capability_str[] = {
    "hastnichtgesehen", "*memory*",    "z-buffer",      "single buffering",    "double buffering",
    "color buffer",     "stereo mode", "alpha channel", "accumulation buffer", "something"};
enum Capability {
    z_buffer = 2,
    single_buffering,
    double_buffering,
    color_buffer,
    stereo_mode,
    alpha_channel,
    accumulation_buffer
};

class VisualSearch
{
public:
    VisualSearch(const OGL_INFO &info, unsigned &capabilities)
        : info(info), capabilities(capabilities)
    {
    }
    ~VisualSearch()
    {
        if (found) XFree(found);
    }

    // Asks for more. Without such a visual the one found before stays, and the capability is
    // noted as missing.
    bool demand(std::initializer_list<int> more, Capability capability)
    {
        size_t old_length = wishes.size();
        wishes.insert(wishes.end(), more);
        std::vector<int> list = wishes;
        list.push_back(None);
        XVisualInfo *visual = glXChooseVisual(info.display, info.screen, list.data());
        if (!visual) {
            wishes.resize(old_length);
            capabilities &= ~(1u << capability);
            return false;
        }
        if (found) XFree(found);
        found = visual;
        return true;
    }
    XVisualInfo *take() { return std::exchange(found, nullptr); }

private:
    const OGL_INFO &info;
    unsigned &capabilities;
    std::vector<int> wishes = {GLX_STENCIL_SIZE, 0, GLX_RGBA};
    XVisualInfo *found = nullptr;
};

// Answers 1, or which of the demands failed.
int choose_visual(OGL_INFO &info, int mode, unsigned &capabilities)
{
    VisualSearch search(info, capabilities);
    if (mode & double_buffered) {
        if (!search.demand({GLX_DOUBLEBUFFER}, double_buffering)) return -4;
    } else if (!search.demand({}, single_buffering)) {
        return -3;
    }
    if (mode & in_stereo && !search.demand({GLX_STEREO}, stereo_mode)) return -6;
    if (!search.demand({GLX_DEPTH_SIZE, 1}, z_buffer)) return -2;
    if (!search.demand({GLX_RED_SIZE, 1, GLX_GREEN_SIZE, 1, GLX_BLUE_SIZE, 1}, color_buffer))
        return -5;
    search.demand({GLX_ALPHA_SIZE, 1}, alpha_channel);
    search.demand({GLX_ACCUM_RED_SIZE, 1, GLX_ACCUM_GREEN_SIZE, 1, GLX_ACCUM_BLUE_SIZE, 1},
                  accumulation_buffer) &&
        search.demand({GLX_ACCUM_ALPHA_SIZE, 1}, accumulation_buffer);
    info.visuals[mode] = search.take();
    return 1;
}

const char *reason_of(int result)
{
    switch (result) {
    case -2:
        return "no z-buffer available";
    case -3:
        return "no single-buffer mode available";
    case -4:
        return "no double-buffer mode available";
    case -5:
        return "no color channels available";
    }
    return "catastrophic error while choosing the visual";
}

// Displays above 9 are taken for forwarded ones, whose server is asked to draw.
bool is_forwarded(const char *display_name)
{
    const char *colon = strrchr(display_name, ':');
    return colon && atoi(colon + 1) > 9;
}

bool create_context(OGL_INFO &info, int mode)
{
    XVisualInfo *visual = info.visuals[mode];
    GLXContext shared = nullptr;
    for (GLXContext context : info.contexts)
        if (!shared) shared = context;
    // Many servers refuse to draw for others: then the client draws and sends its pictures.
    bool forwarded = is_forwarded(DisplayString(info.display));
    for (bool direct : {!forwarded, forwarded}) {
        zl::XErrorTrap trap(info.display);
        GLXContext context = glXCreateContext(info.display, visual, shared, direct);
        if (trap.caught() || !context) continue;
        info.contexts[mode] = context;
        info.colormaps[mode] = XCreateColormap(
            info.display, RootWindow(info.display, visual->screen), visual->visual, AllocNone);
        return true;
    }
    return false;
}

bool create_contexts(OGL_INFO &info)
{
    unsigned capabilities = ~0u;
    int results[number_of_buffer_modes];
    bool refused = false;
    for (int mode = 0; mode < number_of_buffer_modes; mode++) {
        results[mode] = choose_visual(info, mode, capabilities);
        if (results[mode] == 1 && !create_context(info, mode)) refused = true;
    }
    for (size_t bit = 0; bit < std::size(capability_str); bit++)
        if (!(capabilities >> bit & 1))
            printf("%s not present or only partially supported by server\n", capability_str[bit]);

    for (int mode : {double_buffered, 0, double_buffered | in_stereo, in_stereo})
        if (info.contexts[mode]) {
            info.buffer_mode = mode;
            info.stereo_ability = info.contexts[double_buffered | in_stereo] != nullptr;
            return true;
        }
    if (refused) {
        fprintf(stderr, "g_init_current_ogl: the display refuses an OpenGL context\n");
        return false;
    }
    fprintf(stderr, "g_init_current_ogl: %s\n", reason_of(results[0]));
    if (results[0] == -3 || results[0] == -4)
        fprintf(stderr, "g_init_current_ogl: neither single-buffer nor double-buffer mode "
                        "available\n");
    return false;
}

// ---- windows

Window create_window(const OGL_INFO &info, Window parent, int mode, const zl::WindowPlace &place,
                     int gravity, int border)
{
    XSetWindowAttributes attributes = {};
    attributes.event_mask = info.event_mask;
    attributes.colormap = info.colormaps[mode];
    attributes.win_gravity = gravity;
    // What was covered comes back without a new frame. The parent has no picture of its own: if the
    // X server stored it, too, it would lose the first one after a change of size.
    attributes.backing_store = border ? NotUseful : WhenMapped;
    const XVisualInfo *visual = info.visuals[mode];
    return XCreateWindow(info.display, parent, place.x, place.y, place.width, place.height, border,
                         visual->depth, InputOutput, visual->visual,
                         CWBackPixel | CWBorderPixel | CWEventMask | CWColormap | CWWinGravity |
                             CWBackingStore,
                         &attributes);
}

bool create_parent(OGL_INFO &info, const char *name)
{
    XSizeHints hints = {};
    hints.flags = PMinSize | PMaxSize | PResizeInc | PAspect | PBaseSize;
    hints.min_width = hints.min_height = min_side;
    hints.max_width = hints.max_height = zl::largest_side(info.display, info.screen);
    hints.width_inc = hints.height_inc = 1;
    hints.min_aspect = hints.max_aspect = {1, 1};
    zl::ResourceName resource(name, 39, "ZolpaOutput");
    zl::WindowPlace wish;
    int gravity = zl::choose_place(info.display, info.screen, resource, "50x100+5+5", border_width,
                                   hints, wish);
    int side = std::max(wish.width, wish.height); // it is square

    zl::XErrorTrap trap(info.display);
    info.parent = create_window(info, RootWindow(info.display, info.screen), info.buffer_mode,
                                {wish.x, wish.y, side, side}, gravity, border_width);
    if (trap.caught()) info.parent = None;
    if (!info.parent) return zl::error("graphic_gl_new_instance : cannot create parent window!");
    // The windows inside pass on to the parent what the user does with the mouse.
    XSelectInput(info.display, info.parent,
                 info.event_mask | ButtonPressMask | ButtonReleaseMask | Button1MotionMask);
    zl::introduce_window(info.display, info.parent, resource, &hints);
    XMapWindow(info.display, info.parent);
    zl::await_window_event(info.display, info.parent, ExposureMask);
    return true;
}

bool create_children(OGL_INFO &info)
{
    XWindowAttributes parent;
    if (!XGetWindowAttributes(info.display, info.parent, &parent)) return false;
    std::vector<Window> windows;
    zl::XErrorTrap trap(info.display);
    for (int mode = 0; mode < number_of_buffer_modes; mode++) {
        if (!info.contexts[mode]) continue;
        info.children[mode] = create_window(
            info, info.parent, mode, {0, 0, parent.width, parent.height}, NorthWestGravity, 0);
        windows.push_back(info.children[mode]);
    }
    set_window_size(info, parent.width, parent.height);
    windows.push_back(info.parent);
    XSetWMColormapWindows(info.display, info.parent, windows.data(), int(windows.size()));
    XRaiseWindow(info.display, info.parent);
    XMapRaised(info.display, info.children[info.buffer_mode]);
    return !trap.caught();
}

std::string gl_string(GLenum name)
{
    auto *text = reinterpret_cast<const char *>(glGetString(name));
    return text ? text : "";
}

} // namespace

bool zl::ogl::open_windows(OGL_INFO &info, const char *name)
{
    VisListEntry *entry = g_vislist_entry(getenv(g_output_envar));
    if (!entry) return zl::error("cannot get visual list entry");
    info.display = entry->display;
    info.screen = entry->screen;
    info.event_mask = StructureNotifyMask | ExposureMask;
    zl::guard_display(info.display);
    if (!create_contexts(info) || !create_parent(info, name) || !create_children(info))
        return false;
    make_current(info);
    if (!glXGetCurrentContext()) return false;

    info.vendor = gl_string(GL_VENDOR);
    info.renderer = gl_string(GL_RENDERER);
    info.version = gl_string(GL_VERSION);
    info.extensions = gl_string(GL_EXTENSIONS);
    info.workaround = find_workaround(info);
    find_extensions(info);
    return true;
}

void zl::ogl::close_windows(OGL_INFO &info)
{
    if (!info.display) return;
    if (recording.device == &info) recording = {};
    forget_textures_of(info);
    for (int mode = 0; mode < number_of_buffer_modes; mode++) {
        if (info.contexts[mode]) {
            if (info.contexts[mode] == current_context) {
                glXMakeCurrent(info.display, None, nullptr);
                current_context = nullptr;
            }
            glXDestroyContext(info.display, info.contexts[mode]);
        }
        if (info.visuals[mode]) XFree(info.visuals[mode]);
    }
    if (info.parent && !info.lost) XDestroyWindow(info.display, info.parent);
    XFlush(info.display);
}

void zl::ogl::make_current(OGL_INFO &info)
{
    GLXContext context = info.contexts[info.buffer_mode];
    if (context == current_context && context == glXGetCurrentContext()) return;
    current_context = context;
    forget_sent_state();
    if (!context || info.lost) return;
    Window window = info.children[info.buffer_mode];
    if (!glXMakeCurrent(info.display, window, context))
        fprintf(stderr, "grdev_ogl: glXMakeCurrent(%p, 0x%lx, %p) failed\n", (void *)info.display,
                window, (void *)context);
}

void zl::ogl::set_window_size(OGL_INFO &info, int width, int height)
{
    info.width = width;
    info.height = height;
    info.aspect = double(width) / std::max(height, 1);
    for (Window child : info.children)
        if (child) XResizeWindow(info.display, child, width, height);
    glXWaitX();
    // Software renderers take notice of a new size when the buffers are swapped, not before.
    if (info.workaround == slow_software && info.buffer_mode & double_buffered)
        glXSwapBuffers(info.display, info.children[info.buffer_mode]);
}
