// The state of the PostScript device: attributes, matrices and lights.
#include "devices/common/attribute_table.hh"
#include "devices/depthsort/record.hh"
#include "devices/postscript/ps.hh"
#include "kernel/system/error.hh"

using namespace zl;

namespace
{

int unknown_mode(int mode, int type)
{
    fprintf(stderr, "g_ps_attribute : Unknown mode %d for type %d\n", mode, type);
    return -1;
}

bool only_checked(PS_INFO &, int, void *)
{
    return true;
}

bool antialias(PS_INFO &, int mode, void *data)
{
    if (mode == G_MODE_GET) as<int>(data) = 1;
    return true;
}

bool depthcue(PS_INFO &info, int mode, void *data)
{
    plain<&PS_INFO::depthcue>(info, mode, data);
    keep_in_range("g_ps_attribute", info.depthcue);
    return true;
}

bool light_model(PS_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_SET && as<int>(data) != 0 && as<int>(data) != 1) return true;
    return plain<&PS_INFO::light_model>(info, mode, data);
}

// What gets and sets an attribute; NULL for those that have no value here.
auto handler_of(int type) -> bool (*)(PS_INFO &, int, void *)
{
    switch (type) {
    case G_RESOLUTION:
    case G_ASPECTRATIO:
        return only_checked;
    case G_BACKGROUND_COLOR:
        return plain<&PS_INFO::background_color>;
    case G_LINE_COLOR:
        return plain<&PS_INFO::line_color>;
    case G_TEXT_COLOR:
        return plain<&PS_INFO::text_color>;
    case G_POINT_COLOR:
        return plain<&PS_INFO::point_color>;
    case G_LINE_WIDTH:
        return plain<&PS_INFO::line_width>;
    case G_ANTIALIAS:
        return antialias;
    case G_DEPTHCUE:
        return depthcue;
    case G_PATCH_SUPROP:
        return plain<&PS_INFO::suprop>;
    case G_LIGHT_MODEL:
        return light_model;
    case G_EDGE_FLAG:
        return plain<&PS_INFO::edge_flag>;
    case G_POINT_SIZE:
        return plain<&PS_INFO::point_size>;
    default:
        return nullptr;
    }
}

} // namespace

// The end of a frame answers -1 when its file could not be written.
int g_ps_attribute(int mode, int type, void *data)
{
    switch (type) {
    case G_RASTER_ABILITY:
    case G_ZBUFF_ABILITY:
        return 0;
    case G_COLOR_ABILITY:
        return mode == G_MODE_ASK;
    case G_TEXTURE_ABILITY:
    case G_STEREO_ABILITY:
    case G_CLIPPLANE_ABILITY:
        return mode == G_MODE_ASK ? 0 : -1;
    case G_LIGHT_NUMBER:
        return mode == G_MODE_ASK ? MAX_NUMBER_OF_LIGHTS : unknown_mode(mode, type);
    case G_DOUBLEBUFFER:
        return mode != G_MODE_END_FRAME || g_ps_write_file() ? 0 : -1;
    }
    const auto handle = handler_of(type);
    if (!handle || !current_info_ps) return -1;
    if (mode != G_MODE_GET && mode != G_MODE_SET)
        return type == G_PATCH_SUPROP || type == G_LIGHT_MODEL ? unknown_mode(mode, type) : 0;
    if (!data) return error("g_ps_attribute: nil data pointer");
    handle(*current_info_ps, mode, data);
    return 0;
}

int g_ps_transform(int mode, int matrix, void *data)
{
    if (!data) return error("g_ps_transform: nil matrix pointer");
    if (current_info_ps) current_info_ps->transform(__func__, stderr, mode, matrix, data);
    return 0;
}

int g_ps_generate_lightsource(int type)
{
    return current_info_ps ? current_info_ps->generate_light(type) : 0;
}

int g_ps_lightsource(int mode, int light, LIGHTSOURCE_DEV *record)
{
    return current_info_ps ? current_info_ps->access_light(__func__, mode, light, record) : 0;
}

int g_ps_delete_lightsource(int light)
{
    return current_info_ps ? current_info_ps->delete_light(__func__, light) : 0;
}

// Paper shows nothing before the end of the frame.

int g_ps_update()
{
    return 0;
}

int g_ps_clear()
{
    depth::drop_unfinished_frame();
    return 0;
}

int g_ps_message(int, void *)
{
    return 0;
}
