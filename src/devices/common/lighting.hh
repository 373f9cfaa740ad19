// The lights of devices that compute colours by themselves, and what they make of a patch. Both
// sides of a surface are lit alike. Lights stand still with respect to the viewer.
#pragma once

#include <algorithm>

#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"

namespace zl
{

struct Lighting {
    SUPROP_DEV suprop = {};
    int light_model = 1;
    LIGHTSOURCE_DEV lights[MAX_NUMBER_OF_LIGHTS] = {};
    bool whole_shininess = false; // the exponent is rounded up

    // The device's operations on lights. `name` is that of the operation, for reports.
    int generate_light(int type);
    int access_light(const char *name, int mode, int light, LIGHTSOURCE_DEV *record);
    int delete_light(const char *name, int light);

    // The colour of a patch that has no normal.
    Vec3 without_normal() const;
};

// The colours of the corners of one patch.
class PatchShade
{
public:
    void set_color(const VEC3 rgb);
    // `inverse` is that of view * model.
    void set_normal(const Lighting &lighting, const MATRIX44 inverse, const VEC3 n);
    Vec3 at(const Lighting &lighting, const MATRIX44 model_view, const VEC3 p) const;

private:
    bool has_color = false, has_normal = false;
    Vec3 color;               // given by the client
    Vec3 normal;              // as the viewer sees it
    Vec3 lit;                 // by the lights that shine on all of the patch alike
    bool near_lights = false; // others shine differently on each corner
};

inline bool shines(const LIGHTSOURCE_DEV &light, int type)
{
    return light.on && light.type == type;
}

inline Vec3 reflected(const VEC3 surface, const LIGHTSOURCE_DEV &light, double share)
{
    return share * Vec3(surface[0] * light.color[0], surface[1] * light.color[1],
                        surface[2] * light.color[2]);
}

// From 0 to 1. What is not a number is black.
inline double color_in_range(double value)
{
    return value > 0 ? std::min(value, 1.0) : 0;
}

} // namespace zl
