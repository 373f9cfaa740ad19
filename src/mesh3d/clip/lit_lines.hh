// Lines that look lit. The texture coordinate of a vertex is the direction of its line. The texture
// matrix turns that into the cosines with the light and with the line of sight, and the texture
// holds the colour for each pair of these.
#pragma once

#include "zolpa/devices/graphicdev.h"

namespace zl::display
{

class LineTexture
{
public:
    // Once in every frame. The texture is made again only when material or light have changed.
    void init_texture(GRAPHICDEVICE *dev);

    void begin(GRAPHICDEVICE *dev) const;

private:
    void make_texture();

    static constexpr int texsize = 64;
    float texture[texsize][texsize][4];
    int texhandle = 0;
    GRAPHICDEVICE *device = nullptr; // that has the handle
    SUPROP_DEV sprop_cur = {};
    VEC3 l_color_cur = {};
};

} // namespace zl::display
