// Lights and colours of the X11 and the PostScript device.
#include "devices/common/lighting.hh"

#include "kernel/system/error.hh"
#include "kernel/system/text.hh"
#include "zolpa/math/matrices.h"

using namespace zl;

namespace
{

// Light that falls in at an angle with this cosine.
Vec3 reflected_at(const Lighting &lighting, const LIGHTSOURCE_DEV &light, double cosine)
{
    const SUPROP_DEV &surface = lighting.suprop;
    const double power =
        lighting.whole_shininess ? std::ceil(surface.shininess) : surface.shininess;
    Vec3 color = reflected(surface.diffuse, light, cosine);
    if (power > 0) color += reflected(surface.specular, light, std::pow(cosine, power));
    return color;
}

Vec3 light_from_near(const Lighting &lighting, const Vec3 &normal, const Vec3 &place)
{
    Vec3 color;
    for (const LIGHTSOURCE_DEV &light : lighting.lights)
        if (shines(light, G_LIGHT_POSITIONAL)) {
            Vec3 way = light.position - place;
            color +=
                reflected_at(lighting, light, std::abs(dot(way, normal)) / (length(way) + 0.01));
        }
    return color;
}

bool is_light(const char *name, int light)
{
    return (light >= 1 && light <= MAX_NUMBER_OF_LIGHTS) ||
           error(Report("%s : illegal light number", name));
}

} // namespace

int Lighting::generate_light(int type)
{
    if (type == G_LIGHT_FREE) return 0;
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

int Lighting::access_light(const char *name, int mode, int light, LIGHTSOURCE_DEV *record)
{
    if (!record) return error(Report("%s : nil data pointer", name));
    if (!is_light(name, light)) return 0;
    LIGHTSOURCE_DEV &stored = lights[light - 1];
    if (mode == G_MODE_GET) *record = stored;
    if (mode != G_MODE_SET) return 0;
    stored = *record;
    if (stored.type == G_LIGHT_DIRECTIONAL) unit(stored.direction).copy_to(stored.direction);
    return 0;
}

int Lighting::delete_light(const char *name, int light)
{
    if (is_light(name, light)) lights[light - 1].type = G_LIGHT_FREE;
    return 0;
}

Vec3 Lighting::without_normal() const
{
    const Vec3 color = suprop.emission;
    return lights[0].on && lights[0].type ? color + reflected(suprop.ambient, lights[0], 1) : color;
}

void PatchShade::set_color(const VEC3 rgb)
{
    color = rgb;
    has_color = true;
}

void PatchShade::set_normal(const Lighting &lighting, const MATRIX44 inverse, const VEC3 n)
{
    Vec3 turned;
    for (int i = 0; i < 3; i++) turned += Vec3(inverse[i]) * n[i];
    normal = length(turned) > 1e-5 ? unit(turned) : turned;
    has_normal = true;
    if (!lighting.light_model) return;
    lit = lighting.suprop.emission;
    near_lights = false;
    for (const LIGHTSOURCE_DEV &light : lighting.lights)
        if (shines(light, G_LIGHT_AMBIENT))
            lit += reflected(lighting.suprop.ambient, light, 1);
        else if (shines(light, G_LIGHT_DIRECTIONAL))
            lit += reflected_at(lighting, light, std::abs(dot(normal, light.direction)));
        else if (shines(light, G_LIGHT_POSITIONAL))
            near_lights = true;
}

Vec3 PatchShade::at(const Lighting &lighting, const MATRIX44 model_view, const VEC3 p) const
{
    Vec3 result = {1, 1, 1};
    if (lighting.light_model) result = has_normal ? lit : lighting.without_normal();
    if (lighting.light_model && near_lights) {
        Vec3 place;
        g_matrix44_mult_vec3_1(place, model_view, p);
        result += light_from_near(lighting, normal, place);
    }
    for (int i = 0; i < 3; i++)
        result[i] = std::min(has_color ? result[i] * color[i] : result[i], 1.0);
    return result;
}
