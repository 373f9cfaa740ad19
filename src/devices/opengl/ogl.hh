// What the files of the OpenGL device share.
//
// The operations of a graphic device take no device: they act on current_info_ogl. Vertices are
// gathered (ogl_draw.cc) and handed to OpenGL together, so that every function that changes how
// things are drawn begins with flush_draw ().
#pragma once

#include <GL/gl.h>
#include <GL/glx.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <map>
#include <string>
#include <vector>

#include "devices/common/x_display.hh"
#include "zolpa/devices/texture.h"

constexpr int number_of_buffer_modes = 4; // combinations of the bits below
constexpr int double_buffered = 1;
constexpr int in_stereo = 2;

constexpr int number_of_fonts = 8;
constexpr int max_clipplanes = 8;

// Renderers that need care.
enum Workaround {
    no_workaround,
    float_textures_as_bytes,
    no_texture_objects,
    wrong_texture_borders,
    slow_software,
    no_smooth_lines, // nor textures of one dimension
    nvidia,
    no_1d_textures
};

// An X font as OpenGL draws it: rows of bits from below, each beginning with a new byte.
struct OGL_FONT {
    struct Character {
        int width, height;
        int left, below; // of the pen
        int advance;
        size_t rows; // where they begin
    };
    std::string name;
    int first;
    std::vector<Character> characters; // none when the slot is free
    std::vector<GLubyte> bits;
};

// What a display list does besides drawing.
struct ListEffect {
    bool uses_line_color; // there are lines in the colour of the caller
    bool moves;
    bool replaces_model; // by the matrix, instead of moving it
    MATRIX44 motion;
};

struct OGL_INFO {
    // The matrices of this system, row by row. OpenGL gets them column by column, and with depth
    // mirrored, since here the viewer stands at z = +1.
    MATRIX44 model, view, projection;

    int width, height; // of the drawing area
    double aspect;

    Display *display;
    int screen;
    XVisualInfo *visuals[number_of_buffer_modes]; // NULL where the display has none
    GLXContext contexts[number_of_buffer_modes];
    Colormap colormaps[number_of_buffer_modes];
    Window children[number_of_buffer_modes]; // one is mapped: that of the buffer mode in use
    Window parent;
    long event_mask; // of all windows
    int buffer_mode;

    // The place before the window filled the screen; width 0 when it does not.
    zl::WindowPlace before_full_screen;
    int double_buffer_before;

    VEC3 background_color, line_color, text_color, point_color;
    SUPROP_DEV suprop;
    int antialias;
    bool smooth_lines; // while OpenGL draws them; for everything else it would take long
    DEPTHCUE_TYPE depthcue;
    int light_model;
    int logic_op;
    LIGHTSOURCE_DEV lights[MAX_NUMBER_OF_LIGHTS];
    OGL_CLIPPLANE clipplanes[max_clipplanes];
    int number_of_clipplanes;

    OGL_FONT fonts[number_of_fonts];
    int current_font;
    int font_to_recycle;

    std::map<int, ListEffect> lists;
    std::vector<int> texture_objects; // by handle, while another window is drawn on

    int stereo_ability;
    int auto_stereo;
    void (*eye)(int side);
    GLuint stereo_list; // what the left eye saw, to be repeated for the right one

    std::string vendor, renderer, version, extensions;
    int workaround;
    int server_extensions, library_extensions;
    int abort_mode;
    bool lost; // the window was destroyed, or the connection to the display broke
};

extern "C" {
ZL_VARIABLE(OGL_INFO *, current_info_ogl); // NULL when no OpenGL device is the standard one
ZL_VARIABLE(GRAPHICDEVICE *, current_dev_ogl);
ZL_VARIABLE(int, light_model_switch); // the light model of the current device

// ---- ogl_draw.cc
void flush_draw(void);
int g_ogl_point(const VEC3 p);
int g_ogl_point_color(const VEC3 rgb);
int g_ogl_move(const VEC3 p);
int g_ogl_draw(const VEC3 p);
int g_ogl_line_color(const VEC3 rgb);
int g_ogl_begin_patch(void);
int g_ogl_begin_patch3(void);
int g_ogl_begin_patch4(void);
int g_ogl_patch_color(const VEC3 rgb);
int g_ogl_patch_color4(const VEC4 rgba);
int g_ogl_patch_normal(const VEC3 n);
int g_ogl_patch_vertex(const VEC3 p);
int g_ogl_end_patch(void);
int g_ogl_texture_coord(const VEC3 coordinate);
int g_ogl_texture_coord_int(const INT3 coordinate);

// ---- ogl_attributes.cc, ogl_transform.cc
int g_ogl_attribute(int mode, int type, void *data);
int g_ogl_transform(int mode, int matrix, void *data);
void g_ogl_update_clipplanes(void);

// ---- ogl_text.cc
int g_ogl_text(const VEC3 p, const char *text);
int g_ogl_print_error(const VEC3 p);

// ---- ogl_lights.cc
int g_ogl_generate_lightsource(int type);
int g_ogl_lightsource(int mode, int light, LIGHTSOURCE_DEV *record);
int g_ogl_delete_lightsource(int light);
void g_ogl_update_light(int slot);

// ---- ogl_lists.cc
int g_ogl_begin_list(int global);
int g_ogl_end_list(void);
int g_ogl_call_list(int list);
int g_ogl_delete_list(int list);

// ---- ogl_textures.cc
int g_ogl_add_texture(int dimension, int width, int height, int depth, int border, int components,
                      int format, int type, void *context, int flags, const void *data);
int g_ogl_set_texture_data(int texture, const void *data);
int g_ogl_texture_attribute(int mode, int function, int texture, void *values);
int g_ogl_remove_texture(int texture);
int g_ogl_begin_texture(int texture);
int g_ogl_end_texture(void);
int g_ogl_texture_colormap(int texture, int count, int type, const void *colors);
void g_ogl_invalidate_texture(void);

// ---- ogl_frame.cc
int g_ogl_update(void);
int g_ogl_clear(void);
int g_ogl_set_full_screen(int on);
int g_ogl_user_break(void);
int g_ogl_single_buffer_is_deeper(void);
void g_ogl_swap_windows(int mode);

// ---- ogl_extensions.cc
int g_oglext_query_extension(const char *extensions, const char *name);
int g_oglext_check_for_extension(int bit, const char *name, int verbose);

// Fills a READDISPLAY_INFO.
int g_ogl_readdisplay(GRAPHICDEVICE *dev, OGL_INFO *info, void *request);
}

namespace zl::ogl
{

// ---- ogl_window.cc: windows, visuals and contexts

// Makes the windows and contexts of a new device. Reports a failure and answers false.
bool open_windows(OGL_INFO &info, const char *name);
void close_windows(OGL_INFO &info);
// The context of the device's buffer mode takes the following OpenGL calls.
void make_current(OGL_INFO &info);
// Notes the size of the parent and gives it to the children.
void set_window_size(OGL_INFO &info, int width, int height);

// ---- ogl_context.cc: puts the whole stored state into the current context
void update_ogl_context(OGL_INFO &info);

// Settings that OpenGL alone keeps, taken from one context and sent to another.
class ContextSettings
{
public:
    ContextSettings();
    void send(OGL_INFO &info) const;

private:
    float line_width, point_size;
    int stipple;
    std::vector<bool> enabled;
};

void send_depthcue(const OGL_INFO &info);
void set_quality(bool smooth);
inline void set_ability(GLenum ability, bool on)
{
    (on ? glEnable : glDisable)(ability);
}

// ---- ogl_draw.cc

// What is open in OpenGL's view is unknown again: after a change of context or a display list.
void forget_sent_state();
// Makes the colours and the surface those of a list that has none of its own.
void prepare_for_list(bool with_line_color);
void note_called_list();
// Whether the patches that follow are lit.
void switch_light(int on);
// From here on the lines of a recorded list have a colour of their own.
void note_line_color();
// The stored colours hold for what follows.
void renew_colors();
// The surface changed: it replaces the colour that patches had.
void renew_surface();

// ---- ogl_frame.cc
enum AbortMode { abort_off, abort_on, abort_polled, abort_broken };
int set_abort_mode(OGL_INFO &info, int mode);
// Tells the window's size, or silences the device when its window is gone. Whatever makes OpenGL
// look at the window asks first: for a lost one, drivers allocate buffers of any size.
bool has_window(const OGL_INFO &info, int &width, int &height);
bool has_window(const OGL_INFO &info);
void clear_buffers(const OGL_INFO &info);
void finish_frame();

// ---- ogl_transform.cc
void send_matrices(const OGL_INFO &info);
void send_model(const OGL_INFO &info);

// ---- ogl_text.cc
void select_font(const char *name);

// ---- ogl_lists.cc

// While a list is recorded, OpenGL keeps what it is told for later instead of doing it, so that
// nothing may be taken for done.
struct Recording {
    const OGL_INFO *device; // whose list is recorded, or NULL
    bool active;            // between begin_list and end_list
    bool in_stereo;         // the left eye's picture is drawn and recorded at the same time
    bool light_set;         // these attributes were set since the list began
    bool surface_set;
    bool line_color_set;
    bool uses_line_color; // there are lines in the colour of the caller
    bool model_replaced;  // the model matrix was set to `motion`, and not only moved by it
    bool mirrored;        // what comes now has its corners turned round by the motion
    MATRIX44 motion;
    bool any() const { return active || in_stereo; }
    void note_motion(const MATRIX44 by, bool replaces);
};
extern Recording recording;

// ---- ogl_textures.cc
bool texture_in_use();
void send_texture_matrix(const TEXTURE_ENTRY &entry);
// Before drawing on another window, or on none.
void use_textures_of(OGL_INFO *info);
void forget_textures_of(const OGL_INFO &info); // its window is closed

// ---- ogl_extensions.cc
enum Extension {
    proxy_textures = 0x01,
    textures_3d = 0x02,
    texture_objects = 0x10,
    edge_clamp = 0x20,
    border_clamp = 0x40,
    blend_logic_op = 0x80
};
void find_extensions(OGL_INFO &info);
int find_workaround(const OGL_INFO &info);
inline bool usable(const OGL_INFO &info, int extension)
{
    return info.server_extensions & info.library_extensions & extension;
}

} // namespace zl::ogl
