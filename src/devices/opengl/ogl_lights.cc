// The nine lights of the OpenGL device: the ambient one in slot 0, and in slots 1 to 8 OpenGL's
// lights 0 to 7. Callers count from 1. Lights stand still with respect to the viewer.
#include <algorithm>
#include <cstdio>

#include "devices/opengl/ogl.hh"
#include "kernel/system/error.hh"

using namespace zl::ogl;

namespace
{

bool fits(int slot, int type)
{
    return slot == 0 ? type == G_LIGHT_AMBIENT
                     : type == G_LIGHT_DIRECTIONAL || type == G_LIGHT_POSITIONAL;
}

void to_floats(float out[4], const VEC3 in, float last)
{
    for (int i = 0; i < 3; i++) out[i] = float(in[i]);
    out[3] = last;
}

void send_ambient(const LIGHTSOURCE_DEV &light)
{
    float color[4] = {0, 0, 0, 1};
    if (light.on && light.type) to_floats(color, light.color, 1);
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, color);
}

void send_light(GLenum name, const LIGHTSOURCE_DEV &light)
{
    float black[4] = {0, 0, 0, 1}, color[4], position[4];
    bool positional = light.type == G_LIGHT_POSITIONAL;
    to_floats(color, light.color, 1);
    to_floats(position, positional ? light.position : light.direction, positional ? 1 : 0);
    // A position is taken in the coordinates in force when it is given.
    glPushMatrix();
    glLoadIdentity();
    glLightf(name, GL_SPOT_CUTOFF, float(light.spot_cutoff));
    glLightfv(name, GL_AMBIENT, black);
    glLightfv(name, GL_DIFFUSE, color);
    glLightfv(name, GL_SPECULAR, color);
    glLightfv(name, GL_POSITION, position);
    glPopMatrix();
    glEnable(name);
}

int occupy(int slot, int type)
{
    current_info_ogl->lights[slot] = {};
    current_info_ogl->lights[slot].type = type;
    return slot + 1;
}

} // namespace

void g_ogl_update_light(int slot)
{
    LIGHTSOURCE_DEV &light = current_info_ogl->lights[slot];
    light.on = light.on != 0;
    if (!fits(slot, light.type)) light.type = G_LIGHT_FREE;
    if (slot == 0) return send_ambient(light);
    GLenum name = GL_LIGHT0 + slot - 1;
    if (!light.on || !light.type) return glDisable(name);
    // OpenGL takes half openings up to 90 degrees; everything else shines all around.
    if (!(light.spot_cutoff >= 1 && light.spot_cutoff <= 90)) light.spot_cutoff = 180;
    send_light(name, light);
}

int g_ogl_generate_lightsource(int type)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    if (type == 4) return 0;
    if (type < G_LIGHT_AMBIENT || type > G_LIGHT_POSITIONAL) return zl::error("Unknown Light-Type");
    for (int slot = 0; slot < MAX_NUMBER_OF_LIGHTS; slot++)
        if (fits(slot, type) && current_info_ogl->lights[slot].type == G_LIGHT_FREE)
            return occupy(slot, type);
    return 0;
}

int g_ogl_lightsource(int mode, int light, LIGHTSOURCE_DEV *record)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    if (!record) return zl::error("g_ogl_lightsource: NULL data pointer");
    if (light < 1 || light > MAX_NUMBER_OF_LIGHTS)
        return zl::error("g_ogl_lightsource : illegal light number");
    LIGHTSOURCE_DEV &stored = current_info_ogl->lights[light - 1];
    if (mode == G_MODE_GET) {
        *record = stored;
    } else if (mode == G_MODE_SET) {
        if (record->type == G_LIGHT_FREE)
            return zl::error("g_ogl_lightsource : illegal type G_LIGHT_FREE for mode G_MODE_SET");
        stored = *record;
        g_ogl_update_light(light - 1);
    } else {
        fprintf(stderr, "g_ogl_lightsource : illegal mode %d\n", mode);
    }
    return 0;
}

int g_ogl_delete_lightsource(int light)
{
    if (!current_info_ogl) return 0;
    flush_draw();
    if (light < 1 || light > MAX_NUMBER_OF_LIGHTS)
        return zl::error("g_ogl_delete_lightsource : illegal light number");
    current_info_ogl->lights[light - 1].type = G_LIGHT_FREE;
    current_info_ogl->lights[light - 1].on = 0;
    g_ogl_update_light(light - 1);
    return 0;
}
