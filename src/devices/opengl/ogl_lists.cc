// Display lists of the OpenGL device.
//
// A list keeps what was drawn, with its colours and surfaces, and how it moved the model. Recording
// one leaves the device's attributes as they were before it.
#include <cstdio>
#include <cstring>
#include <utility>

#include "devices/opengl/ogl.hh"
#include "kernel/objects/entry.hh"
#include "kernel/system/error.hh"
#include "zolpa/math/matrices.h"

using namespace zl::ogl;

Recording zl::ogl::recording;

namespace
{

int recorded_list; // 0 when none is recorded

struct Attributes {
    VEC3 line_color, text_color, point_color;
    SUPROP_DEV suprop;
    int light_model;
};
Attributes before_list;

void copy(const VEC3 from, VEC3 to)
{
    for (int i = 0; i < 3; i++) to[i] = from[i];
}

template <class From, class To> void copy_attributes(const From &from, To &to)
{
    copy(from.line_color, to.line_color);
    copy(from.text_color, to.text_color);
    copy(from.point_color, to.point_color);
    to.suprop = from.suprop;
    to.light_model = from.light_model;
}

ListEffect effect_of_recording()
{
    ListEffect effect = {};
    effect.uses_line_color = recording.uses_line_color;
    effect.replaces_model = recording.model_replaced;
    g_matrix44_assign(recording.motion, effect.motion);
    effect.moves =
        effect.replaces_model || memcmp(effect.motion, ident_matrix44, sizeof(MATRIX44)) != 0;
    return effect;
}

void move_model(MATRIX44 model, const MATRIX44 by, bool replaces)
{
    if (replaces)
        g_matrix44_assign(by, model);
    else
        g_matrix44_mult(model, model, by);
}

} // namespace

void Recording::note_motion(const MATRIX44 by, bool replaces)
{
    move_model(motion, by, replaces);
    model_replaced |= replaces;
    mirrored = (g_matrix44_det(by) < 0) != (mirrored && !replaces);
}

int g_ogl_begin_list(int global)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    if (global >= 1) {
        fprintf(stderr, "g_ogl_begin_list: global display lists not yet supported\n");
        return 0;
    }
    if (recording.any()) return 0; // OpenGL records one list at a time
    int list = int(glGenLists(1));
    if (!list) return zl::error("List-Nr equal zero");
    copy_attributes(*current_info_ogl, before_list);
    recording = {};
    recording.device = current_info_ogl;
    recording.active = true;
    g_matrix44_set_identity(recording.motion);
    recorded_list = list;
    glNewList(list, GL_COMPILE);
    return list;
}

int g_ogl_end_list(void)
{
    if (!current_info_ogl || !recording.active) return 0;
    flush_draw();
    glEndList();
    const int list = std::exchange(recorded_list, 0);
    const ListEffect effect = effect_of_recording();
    recording = {};
    copy_attributes(before_list, *current_info_ogl);
    light_model_switch = current_info_ogl->light_model;
    renew_colors();
    renew_surface();
    send_matrices(*current_info_ogl); // transformations took effect for the device alone
    const bool is_kept = zl::guarded(__func__, [&] {
        current_info_ogl->lists[list] = effect;
        return true;
    });
    if (!is_kept) glDeleteLists(list, 1);
    return is_kept;
}

int g_ogl_call_list(int list)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    auto known = current_info_ogl->lists.find(list);
    if (known == current_info_ogl->lists.end()) return zl::error("g_ogl_call_list: no such list");
    const ListEffect &effect = known->second;
    prepare_for_list(effect.uses_line_color);
    glCallList(list);
    note_called_list();
    recording.uses_line_color |= effect.uses_line_color;
    if (!effect.moves) return 1;
    move_model(current_info_ogl->model, effect.motion, effect.replaces_model);
    if (recording.any())
        recording.note_motion(effect.motion, effect.replaces_model);
    else
        send_model(*current_info_ogl);
    return 1;
}

int g_ogl_delete_list(int list)
{
    if (!current_info_ogl || !current_info_ogl->lists.erase(list))
        return zl::error("Invalid list-id in delete_list");
    glDeleteLists(list, 1);
    return 1;
}
