// The nine lights of the X11 device.
#include "devices/x11/x11.hh"

int g_x11_generate_lightsource(int type)
{
    return current_info_x11 ? current_info_x11->generate_light(type) : 0;
}

int g_x11_lightsource(int mode, int light, LIGHTSOURCE_DEV *record)
{
    return current_info_x11 ? current_info_x11->access_light(__func__, mode, light, record) : 0;
}

int g_x11_delete_lightsource(int light)
{
    return current_info_x11 ? current_info_x11->delete_light(__func__, light) : 0;
}
