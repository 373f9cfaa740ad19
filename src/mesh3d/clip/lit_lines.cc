// The texture of lit lines.
#include "mesh3d/clip/lit_lines.hh"

#include <algorithm>

#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/texture.h"

namespace zl::display
{

namespace
{

// The first directional light. Without one, the lines' own colour shines along the line of sight.
LIGHTSOURCE_DEV light_for_lines(GRAPHICDEVICE *dev)
{
    const int count = dev->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr);
    LIGHTSOURCE_DEV light = {};
    int number = 0;
    do dev->lightsource(G_MODE_GET, ++number, &light);
    while (light.type != G_LIGHT_DIRECTIONAL && number < count);
    fprintf(stderr, "taking lightsource %d of %d\n", number - 1, count);
    if (light.type == G_LIGHT_DIRECTIONAL) return light;
    get(dev, G_LINE_COLOR, light.color);
    Vec3(0, 0, 1).copy_to(light.direction);
    return light;
}

} // namespace

void LineTexture::init_texture(GRAPHICDEVICE *dev)
{
    const LIGHTSOURCE_DEV light = light_for_lines(dev);
    SUPROP_DEV surface = {};
    get(dev, G_PATCH_SUPROP, surface);
    const bool is_ours = dev == device && texhandle > 0;
    if (!is_ours || Vec3(light.color) != Vec3(l_color_cur) ||
        memcmp(&surface, &sprop_cur, sizeof surface) != 0) {
        if (is_ours) dev->remove_texture(texhandle);
        watch(device, dev);
        sprop_cur = surface;
        Vec3(light.color).copy_to(l_color_cur);
        make_texture();
        texhandle = dev->add_texture(2, texsize, texsize, 0, 0, 4, G_RGBA, G_TEXTURE_FLOAT, texture,
                                     TEXTURE_KEEPS_DATA, texture);
        if (texhandle <= 0) return;
        for (int wrap : {G_TEXTURE_WRAP_X, G_TEXTURE_WRAP_Y})
            g_texture_set_attribute(dev, wrap, texhandle, G_TEXTURE_REPEAT);
        for (int filter : {G_TEXTURE_MIN_FILTER, G_TEXTURE_MAG_FILTER})
            g_texture_set_attribute(dev, filter, texhandle, G_TEXTURE_NEAREST_MODE);
        g_texture_set_attribute(dev, G_TEXTURE_MODE, texhandle, G_TEXTURE_MODULATE_MODE);
    }

    MATRIX44 to_screen, to_model;
    g_matrix44_set_identity(to_screen);
    g_matrix44_set_identity(to_model);
    dev->transform(G_MODE_GET, G_MATRIX_COMBINED, to_screen);
    g_matrix44_inv(to_screen, to_model);
    Vec3 l, v;
    g_matrix44_mult_vec3_0(l, to_model, light.direction);
    g_matrix44_mult_vec3_0(v, to_model, Vec3(0, 0, 1));
    l = unit(l) / 2;
    v = unit(v) / 2;
    MATRIX44 tm = {{l[0], v[0], 0, 0}, {l[1], v[1], 0, 0}, {l[2], v[2], 0, 0}, {0.5, 0.5, 0, 1}};
    g_texture_transform(G_MODE_SET, texhandle, tm[0]);
}

void LineTexture::begin(GRAPHICDEVICE *dev) const
{
    if (texhandle > 0 && !dev->begin_texture(texhandle)) dev->set_texture_data(texhandle, texture);
}

void LineTexture::make_texture()
{
    fprintf(stderr, "Setting up a new texture ...\n");
    const SUPROP_DEV &material = sprop_cur;
    for (int row = 0; row < texsize; row++)
        for (int column = 0; column < texsize; column++) {
            const double to_light = 2.0 * column / texsize - 1, to_eye = 2.0 * row / texsize - 1;
            const double diffuse = std::sqrt(1 - to_light * to_light);
            const double reflected = to_eye * to_light - std::sqrt(1 - to_eye * to_eye) * diffuse;
            const double power = std::pow(reflected, material.shininess);
            const double specular = power > 0 ? power : 0; // also where it is no number
            float *texel = texture[row][column];
            for (int i = 0; i < 3; i++)
                texel[i] = float(l_color_cur[i] *
                                 std::min(1.0, material.ambient[i] + diffuse * material.diffuse[i] +
                                                   specular * material.specular[i]));
            texel[3] = 1;
        }
}

} // namespace zl::display
