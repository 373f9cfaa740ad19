// The drawing state of a graphic device in status files.
#include <algorithm>
#include <cstdio>

#include "devices/common/device_state.hh"
#include "kernel/files/object_file.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/error.hh"

using namespace zl;

namespace
{

constexpr const char *too_many_lights = "g_xdr_graphicdevice: too many lightsources";

int code_mode(XDR *xdrs, int *mode)
{
    int code = *mode == G_GRID ? 1 : *mode == G_TEXTURE ? 2 : 0;
    if (!xdr_int(xdrs, &code)) return 0;
    *mode = code == 1 ? G_GRID : code == 2 ? G_TEXTURE : G_PATCH;
    return 1;
}

constexpr const char *light_type = "LIGHTSOURCE_DEV";

int write_lights(XDR *xdrs, LIGHTSOURCE_DEV *lights, int count)
{
    const int written = g_xdr_array(xdrs, &lights, count, count, light_type);
    g_xdr_forget_array(lights);
    return written;
}

// The file decides whether there is an array, and whether somebody else has it, too.
int read_lights(XDR *xdrs, LIGHTSOURCE_DEV *lights, int count)
{
    LIGHTSOURCE_DEV *array = nullptr;
    if (!g_xdr_array(xdrs, &array, count, count, light_type)) return 0;
    if (!array) return count == 0 || error("g_xdr_graphicdevice: the lightsources are missing");
    std::copy_n(array, count, lights);
    if (g_xdr_is_shared_array(array)) return 1;
    g_xdr_forget_array(array);
    g_mem_free(array, count * sizeof *array);
    return 1;
}

int code_lights(XDR *xdrs, DeviceState &state)
{
    static const int type_added =
        g_xdr_add_type(light_type, sizeof(LIGHTSOURCE_DEV), (XDR_FILTER)g_xdr_lightsource_dev);
    if (!type_added || !xdr_int(xdrs, &state.light_count)) return 0;
    if (state.light_count < 0 || state.light_count > MAX_NUMBER_OF_LIGHTS)
        return error(too_many_lights);
    return (xdr::writes(xdrs) ? write_lights : read_lights)(xdrs, state.lights, state.light_count);
}

int code_state(XDR *xdrs, StoredStatus &state)
{
    int version = 2;
    if (!g_xdr_version(xdrs, &version) || version < 1) return 0;
    if (!g_xdr_vec3(xdrs, state.background) || !g_xdr_vec3(xdrs, state.line_color) ||
        !xdr_int(xdrs, &state.line_width) || !xdr_int(xdrs, &state.antialias) ||
        !g_xdr_depthcue_type(xdrs, &state.depth_cue) || !g_xdr_suprop_dev(xdrs, &state.surface) ||
        !g_xdr_vec3(xdrs, state.text_color) || !g_xdr_matrix44(xdrs, state.model) ||
        !g_xdr_matrix44(xdrs, state.view) || !g_xdr_matrix44(xdrs, state.projection) ||
        !code_mode(xdrs, &state.grid_patch))
        return 0;
    // The first version knew no limit of the mode.
    if (version == 1)
        state.global_grid_patch = state.grid_patch;
    else if (!code_mode(xdrs, &state.global_grid_patch))
        return 0;
    return code_lights(xdrs, state) && xdr_int(xdrs, &state.light_model);
}

int write_state(XDR *xdrs, GRAPHICDEVICE *dev)
{
    if (dev->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr) > MAX_NUMBER_OF_LIGHTS)
        return error(too_many_lights);
    StoredStatus state(dev);
    return code_state(xdrs, state);
}

int read_state(XDR *xdrs, GRAPHICDEVICE *dev)
{
    StoredStatus state;
    if (!code_state(xdrs, state)) return 0;
    state.set_on(dev);
    if (!state.light_model)
        fprintf(stderr, "g_xdr_graphicdevice: be careful, light model is off\n");
    return 1;
}

} // namespace

int g_xdr_graphicdevice(XDR *xdrs, GRAPHICDEVICE *dev)
try {
    if (xdrs->x_op == XDR_FREE) return 1;
    return xdr::writes(xdrs) ? write_state(xdrs, dev) : read_state(xdrs, dev);
} catch (...) {
    return without_memory(__func__);
}

int g_xdr_depthcue_type(XDR *xdrs, DEPTHCUE_TYPE *depth_cue)
{
    return xdr_int(xdrs, &depth_cue->type) && xdr_double(xdrs, &depth_cue->near_bound) &&
           xdr_double(xdrs, &depth_cue->far_bound) && xdr_double(xdrs, &depth_cue->minimum);
}

int g_xdr_suprop_dev(XDR *xdrs, SUPROP_DEV *surface)
{
    return g_xdr_vec3(xdrs, surface->emission) && g_xdr_vec3(xdrs, surface->ambient) &&
           g_xdr_vec3(xdrs, surface->diffuse) && g_xdr_vec3(xdrs, surface->specular) &&
           xdr_double(xdrs, &surface->shininess) && xdr_double(xdrs, &surface->opacity);
}

int g_xdr_lightsource_dev(XDR *xdrs, LIGHTSOURCE_DEV *light)
{
    return xdr_int(xdrs, &light->type) && xdr_int(xdrs, &light->on) &&
           g_xdr_vec3(xdrs, light->color) && g_xdr_vec3(xdrs, light->position) &&
           g_xdr_vec3(xdrs, light->direction) && xdr_double(xdrs, &light->spot_cutoff);
}
