// The attributes of the OpenGL device: colours, surface, depth cue, clip planes, buffers.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "devices/common/attribute_table.hh"
#include "devices/common/x_display.hh"
#include "devices/opengl/ogl.hh"
#include "kernel/system/error.hh"

using namespace zl;
using namespace zl::ogl;

namespace
{

constexpr GLenum logic_op_table[] = {
    GL_CLEAR,       GL_SET,          GL_COPY,       GL_COPY_INVERTED, GL_NOOP, GL_INVERT,
    GL_AND,         GL_NAND,         GL_OR,         GL_NOR,           GL_XOR,  GL_EQUIV,
    GL_AND_REVERSE, GL_AND_INVERTED, GL_OR_REVERSE, GL_OR_INVERTED};

// ---- one function for each attribute: true when it handles the mode

template <VEC3 OGL_INFO::*field> bool pen_color(OGL_INFO &info, int mode, void *data)
{
    if (!plain<field>(info, mode, data)) return false;
    if (mode == G_MODE_SET) {
        note_line_color();
        renew_colors();
    }
    return true;
}

bool resolution(OGL_INFO &info, int mode, void *data)
{
    auto *size = static_cast<int *>(data);
    if (mode == G_MODE_GET) {
        size[0] = info.width;
        size[1] = info.height;
    } else if (mode == G_MODE_SET && size[0] > 0 && size[1] > 0 && has_window(info)) {
        set_aspect_hint(info.display, info.parent, size[0], size[1]);
        XResizeWindow(info.display, info.parent, size[0], size[1]);
        set_window_size(info, size[0], size[1]);
        XRaiseWindow(info.display, info.parent);
        XRaiseWindow(info.display, info.children[info.buffer_mode]);
        glViewport(0, 0, info.width, info.height);
    }
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool background(OGL_INFO &info, int mode, void *data)
{
    if (!plain<&OGL_INFO::background_color>(info, mode, data)) return false;
    if (mode == G_MODE_SET && info.depthcue.type) send_depthcue(info);
    return true;
}

// Other devices draw the finest lines with width 0, and dashed ones with widths below it. OpenGL
// would refuse both, and go on with the width before.
bool line_width(OGL_INFO &, int mode, void *data)
{
    float width;
    if (mode == G_MODE_GET) {
        glGetFloatv(GL_LINE_WIDTH, &width);
        as<int>(data) = int(width);
    } else if (mode == G_MODE_SET) {
        glLineWidth(std::max(std::abs(float(as<int>(data))), 1.0f));
    }
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool antialias(OGL_INFO &info, int mode, void *data)
{
    if (!plain<&OGL_INFO::antialias>(info, mode, data)) return false;
    if (mode == G_MODE_SET) info.smooth_lines = info.antialias;
    return true;
}

bool depthcue(OGL_INFO &info, int mode, void *data)
{
    if (!plain<&OGL_INFO::depthcue>(info, mode, data)) return false;
    if (mode == G_MODE_GET) return true;
    DEPTHCUE_TYPE &cue = info.depthcue;
    if (!(cue.near_bound >= -1 && cue.far_bound <= 1 && cue.far_bound > cue.near_bound &&
          cue.minimum >= 0 && cue.minimum < 1)) {
        fprintf(stderr, "g_ogl_attribute: depthcue values out of range, using default\n");
        cue = {cue.type, -1.0, 1.0, 0.1};
    }
    send_depthcue(info);
    return true;
}

bool surface(OGL_INFO &info, int mode, void *data)
{
    if (!plain<&OGL_INFO::suprop>(info, mode, data)) return false;
    if (mode == G_MODE_SET) {
        recording.surface_set = true;
        renew_surface();
    }
    return true;
}

bool double_buffer(OGL_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_END_FRAME) {
        finish_frame();
    } else if (mode == G_MODE_GET) {
        as<int>(data) = info.buffer_mode & double_buffered;
    } else if (mode == G_MODE_SET) {
        bool on = as<int>(data) != 0;
        int wanted = (info.buffer_mode & ~double_buffered) | (on ? double_buffered : 0);
        if (info.contexts[wanted])
            g_ogl_swap_windows(wanted);
        else
            fprintf(stderr, "g_ogl_attribute: can't G_MODE_SET G_DOUBLEBUFFER %s\n",
                    on ? "ON" : "OFF");
    } else {
        return false;
    }
    return true;
}

bool light_model(OGL_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_GET) {
        as<int>(data) = info.light_model;
    } else if (mode == G_MODE_SET) {
        int value = as<int>(data);
        if (value != 0 && value != 1) return true;
        info.light_model = value;
        switch_light(value);
    }
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool origin(OGL_INFO &info, int mode, void *data)
{
    if (mode != G_MODE_GET && mode != G_MODE_SET) {
        printf("g_ogl_attribute : Unknown mode %d for type %d\n", mode, G_ORIGIN);
        return true;
    }
    auto &place = as<int[2]>(data);
    bool done = mode == G_MODE_GET ? zl::get_window_origin(info.display, info.parent, place)
                                   : zl::set_window_origin(info.display, info.parent, place);
    if (!done) printf("g_ogl_attribute : Cannot get window geometry\n");
    return true;
}

bool stereo(OGL_INFO &info, int mode, void *data)
{
    if (mode != G_MODE_GET && mode != G_MODE_SET) return false;
    auto &record = as<STEREO_DEV>(data);
    if (mode == G_MODE_GET) {
        record = {(info.buffer_mode & in_stereo) != 0, info.eye, info.auto_stereo};
    } else if (info.stereo_ability) {
        int wanted = (info.buffer_mode & ~in_stereo) | (record.on ? in_stereo : 0);
        if (!info.contexts[wanted]) wanted ^= double_buffered;
        if (info.contexts[wanted]) {
            info.auto_stereo = record.automatic;
            info.eye = record.eye;
            g_ogl_swap_windows(wanted);
        } else {
            fprintf(stderr, "cannot switch to stereo mode\n");
        }
    }
    return true;
}

bool stereo_buffer(OGL_INFO &info, int mode, void *data)
{
    if (mode != G_MODE_SET) return false;
    int side = as<int>(data);
    if (side == 0) glDrawBuffer(GL_BACK);
    if (side != -1 && side != 1) return true;
    glDrawBuffer(side < 0 ? GL_BACK_LEFT : GL_BACK_RIGHT);
    clear_buffers(info);
    return true;
}

bool clipplane(OGL_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_ASK) {
        as<int>(data) = info.number_of_clipplanes;
        return true;
    }
    auto &record = as<OGL_CLIPPLANE>(data);
    if (record.index < 0 || record.index >= info.number_of_clipplanes) return true;
    OGL_CLIPPLANE &plane = info.clipplanes[record.index];
    GLenum name = GL_CLIP_PLANE0 + record.index;
    switch (mode) {
    case G_MODE_GET:
        record = plane;
        return true;
    case G_MODE_SET:
        std::copy_n(&record.a, 4, &plane.a);
        glClipPlane(name, &plane.a);
        return true;
    case G_MODE_SWITCH_PLANE:
        plane.on = record.on;
        set_ability(name, plane.on);
        return true;
    case G_MODE_FIX_PLANE:
        plane.fixed = record.fixed;
        return true;
    }
    return false;
}

template <GLenum ability, bool any_value> bool switched(OGL_INFO &, int mode, void *data)
{
    if (mode == G_MODE_GET) as<int>(data) = glIsEnabled(ability);
    if (mode == G_MODE_SET)
        set_ability(ability, any_value ? as<int>(data) != 0 : as<int>(data) == 1);
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool max_texture_size(OGL_INFO &, int mode, void *data)
{
    if (mode == G_MODE_GET) glGetIntegerv(GL_MAX_TEXTURE_SIZE, static_cast<int *>(data));
    return mode == G_MODE_GET;
}

bool auto_stereo(OGL_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_GET) as<int>(data) = 1;
    if (mode == G_MODE_SET) info.auto_stereo = as<int>(data) != 0;
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool font(OGL_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_GET) as<const char *>(data) = info.fonts[info.current_font].name.c_str();
    if (mode == G_MODE_SET) select_font(static_cast<const char *>(data));
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool point_size(OGL_INFO &, int mode, void *data)
{
    if (mode == G_MODE_GET) glGetDoublev(GL_POINT_SIZE, static_cast<double *>(data));
    if (mode == G_MODE_SET) glPointSize(float(as<double>(data)));
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool logic_op(OGL_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_GET) as<int>(data) = info.logic_op;
    if (mode != G_MODE_SET) return mode == G_MODE_GET;
    int code = as<int>(data);
    if (unsigned(code) > G_LOGIC_OR_INVERTED) {
        fprintf(stderr, "g_ogl_attribute: unknown operation %d for G_LOGIC_OP\n", code);
        return true;
    }
    info.logic_op = code;
    bool plain_copy = code == G_LOGIC_COPY;
    if (usable(info, blend_logic_op)) glBlendEquation(plain_copy ? GL_FUNC_ADD : GL_LOGIC_OP);
    glLogicOp(logic_op_table[code]);
    set_ability(GL_COLOR_LOGIC_OP, !plain_copy);
    return true;
}

bool line_stipple(OGL_INFO &, int mode, void *data)
{
    if (mode == G_MODE_GET) glGetIntegerv(GL_LINE_STIPPLE_PATTERN, static_cast<int *>(data));
    if (mode == G_MODE_SET) {
        int pattern = as<int>(data) & 0xffff;
        glLineStipple(1, GLushort(pattern));
        set_ability(GL_LINE_STIPPLE, pattern != 0xffff);
    }
    return true;
}

constexpr Attribute<OGL_INFO> attributes[] = {
    {"", nullptr, -1},
    {"G_RASTER_ABILITY", only_asked, 1},
    {"G_COLOR_ABILITY", only_asked, 1},
    {"G_ZBUFF_ABILITY", only_asked, 1},
    {"G_RESOLUTION", resolution, -1},
    {"G_ASPECTRATIO", plain<&OGL_INFO::aspect>, -1},
    {"G_BACKGROUND_COLOR", background, -1},
    {"G_LINE_COLOR", pen_color<&OGL_INFO::line_color>, -1},
    {"G_LINE_WIDTH", line_width, -1},
    {"G_ANTIALIAS", antialias, -1},
    {"G_DEPTHCUE", depthcue, -1},
    {"G_PATCH_SUPROP", surface, -1},
    {"G_TEXT_COLOR", plain<&OGL_INFO::text_color>, -1},
    {"", nullptr, -1},
    {"G_DOUBLEBUFFER", double_buffer, 1},
    {"G_LIGHT_MODEL", light_model, -1},
    {"G_LIGHT_NUMBER", only_asked, MAX_NUMBER_OF_LIGHTS},
    {"", nullptr, -1},
    {"", nullptr, -1},
    {"G_ORIGIN", origin, -1},
    {"G_TEXTURE_ABILITY", only_asked, 1},
    {"G_STEREO_ABILITY", only_asked, 0}, // answered by the display
    {"G_STEREO", stereo, -1},
    {"G_STEREO_BUFFER", stereo_buffer, -1},
    {"G_CLIPPLANE_ABILITY", only_asked, 1},
    {"G_CLIPPLANE", clipplane, -1},
    {"G_ZBUFFER", switched<GL_DEPTH_TEST, true>, -1},
    {"G_MAX_TEXTURE_SIZE", max_texture_size, -1},
    {"G_AUTO_STEREO", auto_stereo, -1},
    {"G_FONT", font, -1},
    {"G_POINT_SIZE", point_size, -1},
    {"G_POINT_COLOR", pen_color<&OGL_INFO::point_color>, -1},
    {"G_BLENDING", switched<GL_BLEND, false>, -1},
    {"G_LOGIC_OP", logic_op, 1},
    {"G_LINE_STIPPLE", line_stipple, -1},
    {"G_READDISPLAY", only_asked, 0}, // answered by the reader
};

// Whether what was gathered has to be drawn first: it carries its colours, and whether it is lit.
bool concerns_gathered(int mode, int type)
{
    if (mode == G_MODE_GET) return false;
    if (mode == G_MODE_ASK) return type == G_READDISPLAY;
    return type != G_LINE_COLOR && type != G_POINT_COLOR && type != G_TEXT_COLOR &&
           type != G_LIGHT_MODEL;
}

} // namespace

int g_ogl_attribute(int mode, int type, void *data)
{
    if (!current_info_ogl) return -1;
    if (concerns_gathered(mode, type)) flush_draw();
    OGL_INFO &info = *current_info_ogl;
    if (type < 0 || type >= int(std::size(attributes)) || !attributes[type].handle) return -1;
    const Attribute<OGL_INFO> &attribute = attributes[type];
    if (mode == G_MODE_ASK) {
        if (type == G_STEREO_ABILITY) return info.stereo_ability;
        if (type == G_READDISPLAY) return g_ogl_readdisplay(current_dev_ogl, &info, data);
        if (attribute.answer >= 0) return attribute.answer;
    }
    bool ends_frame = mode == G_MODE_END_FRAME; // which comes without data
    bool has_data = mode == G_MODE_ASK ? type == G_CLIPPLANE : !ends_frame;
    if (!data && has_data && attribute.handle != only_asked<OGL_INFO>) {
        zl::error("g_ogl_attribute: NULL data pointer");
        return -1;
    }
    if ((ends_frame && type != G_DOUBLEBUFFER) || !attribute.handle(info, mode, data))
        fprintf(stderr, "g_ogl_attribute: Unknown mode %d for type %s (%d)\n", mode, attribute.name,
                type);
    return -1;
}
