// The matrices of the OpenGL device, and its clip planes, which follow the view.
//
// The device keeps projection, view and model in double precision and loads their products, so that
// nothing adds up over thousands of small moves. OpenGL's model-view stack holds the view below and
// view * model on top: commands in display lists act on the top alone and thus on any view.
#include <cmath>
#include <cstdio>

#include "devices/common/transform_matrix.hh"
#include "devices/opengl/ogl.hh"
#include "kernel/system/error.hh"

using namespace zl::ogl;
using zl::is_step;

namespace
{

void load(const MATRIX44 m, void (*command)(const GLdouble *) = glLoadMatrixd)
{
    MATRIX44 columns;
    g_matrix44_transp(m, columns);
    command(columns[0]);
}

void get_model_view(const OGL_INFO &info, MATRIX44 out)
{
    g_matrix44_mult(out, info.view, info.model);
}

// Mirrored models, and pictures, turn the corners of their patches round.
void send_front_face(const OGL_INFO &info)
{
    MATRIX44 m;
    get_model_view(info, m);
    const MATRIX44 &p = info.projection;
    double picture = p[0][0] * p[1][1] - p[0][1] * p[1][0];
    glFrontFace(g_matrix44_det(m) * picture < 0 ? GL_CW : GL_CCW);
}

void send_projection(const OGL_INFO &info)
{
    MATRIX44 mirrored;
    g_matrix44_assign(info.projection, mirrored);
    send_front_face(info);
    for (double &element : mirrored[2]) element = -element;
    glMatrixMode(GL_PROJECTION);
    load(mirrored);
    glMatrixMode(GL_MODELVIEW);
}

void send_view(const OGL_INFO &info)
{
    glPopMatrix();
    load(info.view);
    glPushMatrix();
    send_model(info);
}

// While a list is recorded only moves of the model are kept in it.
void record_model(const MATRIX44 data, bool replaces)
{
    if (replaces) {
        glPopMatrix();
        glPushMatrix();
    }
    recording.note_motion(data, replaces);
    load(data, glMultMatrixd);
}

// Angles are in degrees here.
void build_step(int mode, const double *data, MATRIX44 out)
{
    double values[4] = {data[0], data[1], data[2], 0};
    if (mode <= G_TRANSFORM_ROTATE_BACK) {
        double length = sqrt(data[0] * data[0] + data[1] * data[1] + data[2] * data[2]);
        if (length == 0) return g_matrix44_set_identity(out);
        for (int i = 0; i < 3; i++) values[i] /= length;
        values[3] = data[3] * M_PI / 180;
    }
    g_build_transform_matrix(mode, out, values);
}

// Answers whether the matrix changed.
bool change(int mode, MATRIX44 m, double *data)
{
    return zl::transform_matrix(mode, m, data) && mode != G_MODE_GET;
}

void transform_projection(OGL_INFO &info, int mode, double *data)
{
    if (!change(mode, info.projection, data)) return;
    if (!recording.active) send_projection(info);
    if (info.depthcue.type) send_depthcue(info);
}

void transform_view(OGL_INFO &info, int mode, double *data)
{
    if (is_step(mode)) {
        printf("g_ogl_transform : Invalid mode %d for type %d\n", mode, G_MATRIX_VIEW);
        return;
    }
    if (!change(mode, info.view, data)) return g_ogl_update_clipplanes();
    MATRIX44 inverse;
    if (!g_matrix44_invert_gauss(info.view, inverse)) zl::error("Cannot invert View-Matrix.");
    if (recording.active) return;
    send_view(info);
    g_ogl_update_clipplanes();
}

void transform_model(OGL_INFO &info, int mode, double *data)
{
    if (!change(mode, info.model, data)) return;
    if (!recording.any()) return send_model(info);
    if (mode == G_TRANSFORM_RIGHT)
        record_model(*reinterpret_cast<MATRIX44 *>(data), false);
    else
        record_model(info.model, true);
}

void get_combined(const OGL_INFO &info, MATRIX44 out)
{
    MATRIX44 model_view;
    get_model_view(info, model_view);
    g_matrix44_mult(out, info.projection, model_view);
}

void get_inverse(const OGL_INFO &info, MATRIX44 out)
{
    MATRIX44 model_view, inverse;
    get_model_view(info, model_view);
    if (g_matrix44_invert_gauss(model_view, inverse))
        g_matrix44_assign(inverse, out);
    else
        zl::error("Cannot invert ModelView-Matrix");
}

// The texture's matrix has its numbers column by column, as OpenGL takes them.
void transform_texture(int mode, double *data)
{
    int handle = g_texture_get_current_texture();
    if (handle < 0) return;
    if (mode != G_MODE_GET && mode != G_MODE_SET && !is_step(mode)) return;
    TEXTURE_ENTRY &entry = g_global_textures[handle];
    int image_outdated = entry.image_outdated;
    g_texture_transform(mode, handle, data);
    entry.image_outdated = image_outdated; // the texels are still the same
    if (is_step(mode)) send_texture_matrix(entry);
}

} // namespace

void zl::ogl::send_model(const OGL_INFO &info)
{
    MATRIX44 model_view;
    get_model_view(info, model_view);
    load(model_view);
    send_front_face(info);
}

void zl::ogl::send_matrices(const OGL_INFO &info)
{
    send_projection(info);
    int depth;
    glGetIntegerv(GL_MODELVIEW_STACK_DEPTH, &depth);
    for (; depth > 2; depth--) glPopMatrix();
    if (depth < 2) glPushMatrix();
    send_view(info);
}

int g_ogl_transform(int mode, int matrix, void *data)
{
    if (!current_info_ogl) return 0;
    if (mode != G_MODE_GET) flush_draw();
    if (!data) return zl::error("g_ogl_transform: NULL data pointer given.");
    OGL_INFO &info = *current_info_ogl;
    auto *values = static_cast<double *>(data);
    auto &out = *static_cast<MATRIX44 *>(data);
    MATRIX44 step;
    if (is_step(mode) && (matrix == G_MATRIX_PROJECTION || matrix == G_MATRIX_MODEL)) {
        build_step(mode, values, step);
        mode = G_TRANSFORM_RIGHT;
        values = step[0];
    }
    switch (matrix) {
    case G_MATRIX_PROJECTION:
        transform_projection(info, mode, values);
        break;
    case G_MATRIX_VIEW:
        transform_view(info, mode, values);
        break;
    case G_MATRIX_MODEL:
        transform_model(info, mode, values);
        break;
    case G_MATRIX_COMBINED:
        if (mode == G_MODE_GET) get_combined(info, out);
        break;
    case G_MATRIX_INVERSE_MODEL_VIEW:
        if (mode == G_MODE_GET) get_inverse(info, out);
        break;
    case G_MATRIX_TEXTURE:
        transform_texture(mode, values);
        break;
    }
    return 0;
}

// A plane that is not fixed is given anew, so that it is taken in the coordinates of the new view.
void g_ogl_update_clipplanes(void)
{
    const OGL_INFO &info = *current_info_ogl;
    for (int i = 0; i < info.number_of_clipplanes; i++)
        if (const OGL_CLIPPLANE &plane = info.clipplanes[i]; plane.on && !plane.fixed) {
            flush_draw();
            glClipPlane(GL_CLIP_PLANE0 + i, &plane.a);
        }
}
