// Puts the stored state of a device into an OpenGL context that knows nothing yet.
#include <GL/gl.h>
#include <GL/glext.h>

#include <cmath>

#include "devices/opengl/ogl.hh"

using namespace zl::ogl;

namespace
{

constexpr const char *first_font = "8x13";

// The eye's z of the points that lie at a depth between -1 and 1.
double eye_z(const MATRIX44 projection, double depth)
{
    double slope = projection[2][2] - depth * projection[3][2];
    double offset = depth * projection[3][3] - projection[2][3];
    return slope ? offset / slope : depth;
}

constexpr GLenum carried_abilities[] = {GL_DEPTH_TEST, GL_BLEND, GL_LINE_STIPPLE, GL_POINT_SMOOTH};

} // namespace

ContextSettings::ContextSettings()
{
    glGetFloatv(GL_LINE_WIDTH, &line_width);
    glGetFloatv(GL_POINT_SIZE, &point_size);
    glGetIntegerv(GL_LINE_STIPPLE_PATTERN, &stipple);
    for (GLenum ability : carried_abilities) enabled.push_back(glIsEnabled(ability));
}

void ContextSettings::send(OGL_INFO &info) const
{
    glLineWidth(line_width);
    glPointSize(point_size);
    glLineStipple(1, GLushort(stipple));
    for (size_t i = 0; i < enabled.size(); i++) set_ability(carried_abilities[i], enabled[i]);
    g_ogl_attribute(G_MODE_SET, G_LOGIC_OP, &info.logic_op);
    for (int i = 0; i < info.number_of_clipplanes; i++) {
        OGL_CLIPPLANE plane = info.clipplanes[i];
        for (int mode : {G_MODE_SET, G_MODE_SWITCH_PLANE})
            g_ogl_attribute(mode, G_CLIPPLANE, &plane);
    }
}

// Fog fades into the background what lies far behind. OpenGL measures it from the eye, and here the
// depths between which it grows are given in the picture. So that it can begin before the eye, as
// it does when the viewer stands outside, distances must have a sign.
void zl::ogl::send_depthcue(const OGL_INFO &info)
{
    const DEPTHCUE_TYPE &cue = info.depthcue;
    set_ability(GL_FOG, cue.type);
    if (!cue.type) return;
    const double *color = info.background_color;
    float fog_color[4] = {float(color[0]), float(color[1]), float(color[2]), 1};
    glFogfv(GL_FOG_COLOR, fog_color);
    glFogi(GL_FOG_MODE, GL_LINEAR);
    glFogf(GL_FOG_DENSITY, 0.35f);
    float clear = 0, hidden = 1;
    if (g_oglext_query_extension(info.extensions.c_str(), "GL_NV_fog_distance")) {
        glFogi(GL_FOG_DISTANCE_MODE_NV, GL_EYE_PLANE);
        double behind = eye_z(info.projection, cue.near_bound);
        double before = eye_z(info.projection, cue.far_bound);
        clear = float(before);
        hidden = float(behind - cue.minimum / (1 - cue.minimum) * (before - behind));
    }
    glFogf(GL_FOG_START, clear);
    glFogf(GL_FOG_END, hidden);
}

void zl::ogl::set_quality(bool smooth)
{
    for (GLenum hint : {GL_POINT_SMOOTH_HINT, GL_LINE_SMOOTH_HINT, GL_POLYGON_SMOOTH_HINT,
                        GL_FOG_HINT, GL_PERSPECTIVE_CORRECTION_HINT})
        glHint(hint, smooth ? GL_NICEST : GL_FASTEST);
}

void zl::ogl::update_ogl_context(OGL_INFO &info)
{
    glFinish();
    forget_sent_state();
    send_matrices(info);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LESS);
    glDepthRange(-1, 1);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    set_quality(false);
    glDisable(GL_CULL_FACE);
    // Software renderers cannot read what is shown, but keep it in the buffer that it came from.
    bool read_back = info.workaround == slow_software && info.buffer_mode & double_buffered;
    glReadBuffer(read_back ? GL_BACK : GL_FRONT);
    // Lines on a surface lie in front of it, by a thousandth of the depth: about one pixel.
    int depth_bits;
    glGetIntegerv(GL_DEPTH_BITS, &depth_bits);
    glPolygonOffset(0, std::ldexp(1.0f, depth_bits - 10));
    glLightModeli(GL_LIGHT_MODEL_LOCAL_VIEWER, 0);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, 1);
    glEnable(GL_NORMALIZE); // a scaled model would be lit wrongly otherwise
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);

    OGL_INFO *current = current_info_ogl;
    current_info_ogl = &info;
    if (info.fonts[info.current_font].characters.empty()) select_font(first_font);
    for (int slot = 0; slot < MAX_NUMBER_OF_LIGHTS; slot++) g_ogl_update_light(slot);
    renew_colors();
    renew_surface();
    send_depthcue(info);
    current_info_ogl = current;
    glFinish();
}
