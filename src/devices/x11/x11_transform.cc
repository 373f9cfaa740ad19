// The matrices of the X11 device. Angles are in radians.
#include "devices/x11/x11.hh"
#include "kernel/system/error.hh"

int g_x11_transform(int mode, int matrix, void *data)
{
    if (!current_info_x11) return 0;
    if (!data) return zl::error("g_x11_transform: NULL data pointer given.");
    return current_info_x11->transform(__func__, stdout, mode, matrix, data);
}
