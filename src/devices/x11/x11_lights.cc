// The nine lights of the X11 device, and what they make of a surface. Both sides of a surface are
// lit alike. Lights stand still with respect to the viewer.
#include <cmath>

#include "devices/x11/x11.hh"
#include "kernel/objects/class.hh"
#include "zolpa/math/matrices.h"

using namespace zl::x11;
using zl::Vec3;

namespace
{

bool shines(const LIGHTSOURCE_DEV &light, int type)
{
    return light.on && light.type == type;
}

Vec3 reflected(const VEC3 surface, const LIGHTSOURCE_DEV &light, double share)
{
    Vec3 color;
    for (int i = 0; i < 3; i++) color[i] = share * surface[i] * light.color[i];
    return color;
}

// Light that falls in at an angle with this cosine.
Vec3 reflected_at(const SUPROP_DEV &surface, const LIGHTSOURCE_DEV &light, double cosine)
{
    Vec3 color = reflected(surface.diffuse, light, cosine);
    if (surface.shininess > 0)
        color += reflected(surface.specular, light, std::pow(cosine, std::ceil(surface.shininess)));
    return color;
}

// Answers NULL after a report when there is no such light.
LIGHTSOURCE_DEV *find_light(int light, const char *report)
{
    if (light >= 1 && light <= MAX_NUMBER_OF_LIGHTS) return &current_info_x11->lights[light - 1];
    zl::error(report);
    return nullptr;
}

} // namespace

Vec3 zl::x11::light_from_afar(X11_INFO &info, const Vec3 &normal)
{
    const SUPROP_DEV &surface = info.suprop;
    Vec3 color = surface.emission;
    info.patch.near_lights = false;
    for (const LIGHTSOURCE_DEV &light : info.lights)
        if (shines(light, G_LIGHT_AMBIENT))
            color += reflected(surface.ambient, light, 1);
        else if (shines(light, G_LIGHT_DIRECTIONAL))
            color += reflected_at(surface, light, std::abs(dot(normal, light.direction)));
        else if (shines(light, G_LIGHT_POSITIONAL))
            info.patch.near_lights = true;
    return color;
}

Vec3 zl::x11::light_from_near(const X11_INFO &info, const Vec3 &normal, const VEC3 p)
{
    Vec3 place, color;
    g_matrix44_mult_vec3_1(place, info.model_view, p);
    for (const LIGHTSOURCE_DEV &light : info.lights)
        if (shines(light, G_LIGHT_POSITIONAL)) {
            Vec3 way = light.position - place;
            double cosine = std::abs(dot(way, normal)) / (length(way) + 0.01);
            color += reflected_at(info.suprop, light, cosine);
        }
    return color;
}

Vec3 zl::x11::light_without_normal(const X11_INFO &info)
{
    Vec3 color = info.suprop.emission;
    const LIGHTSOURCE_DEV &first = info.lights[0];
    return first.on && first.type ? color + reflected(info.suprop.ambient, first, 1) : color;
}

int g_x11_generate_lightsource(int type)
{
    if (!current_info_x11 || type == G_LIGHT_FREE) return 0;
    LIGHTSOURCE_DEV *lights = current_info_x11->lights;
    bool ambient = type == G_LIGHT_AMBIENT;
    int end = ambient ? 1 : MAX_NUMBER_OF_LIGHTS;
    for (int slot = ambient ? 0 : 1; slot < end; slot++)
        if (lights[slot].type == G_LIGHT_FREE) {
            lights[slot] = {};
            lights[slot].type = type;
            return slot + 1;
        }
    return 0;
}

int g_x11_lightsource(int mode, int light, LIGHTSOURCE_DEV *record)
{
    if (!current_info_x11) return 0;
    if (!record) return zl::error("g_x11_lightsource : nil data pointer");
    LIGHTSOURCE_DEV *stored = find_light(light, "g_x11_lightsource : illegal light number");
    if (!stored) return 0;
    if (mode == G_MODE_GET) *record = *stored;
    if (mode != G_MODE_SET) return 0;
    *stored = *record;
    if (stored->type == G_LIGHT_DIRECTIONAL) zl::unit(stored->direction).copy_to(stored->direction);
    return 0;
}

int g_x11_delete_lightsource(int light)
{
    if (!current_info_x11) return 0;
    LIGHTSOURCE_DEV *stored = find_light(light, "g_x11_delete_lightsource : illegal light number");
    if (stored) stored->type = G_LIGHT_FREE;
    return 0;
}
