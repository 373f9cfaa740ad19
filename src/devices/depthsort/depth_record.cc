// STAND-IN. The recorders of the depth sort. They do not sort yet: everything is drawn at once, in
// the order in which it comes.
#include "devices/depthsort/depth_record.hh"

namespace
{
GRAPHICDEVICE *dev()
{
    return standard_graphic_device;
}
} // namespace

int g_attribute(int mode, int type, void *data)
{
    return dev()->attribute_direct(mode, type, data);
}
int g_transform(int mode, int matrix, void *data)
{
    return dev()->transform_direct(mode, matrix, data);
}
int g_point(const VEC3 p)
{
    return dev()->point_direct(p);
}
int g_point_color(const VEC3 rgb)
{
    return dev()->point_color_direct(rgb);
}
int g_move(const VEC3 p)
{
    return dev()->move_direct(p);
}
int g_draw(const VEC3 p)
{
    return dev()->draw_direct(p);
}
int g_line_color(const VEC3 rgb)
{
    return dev()->line_color_direct(rgb);
}
int g_begin_patch()
{
    return dev()->begin_patch_direct();
}
int g_begin_patch3()
{
    return dev()->begin_patch3_direct();
}
int g_begin_patch4()
{
    return dev()->begin_patch4_direct();
}
int g_patch_color(const double *rgb)
{
    return dev()->patch_color_direct(rgb);
}
int g_patch_normal(const VEC3 n)
{
    return dev()->patch_normal_direct(n);
}
int g_patch_vertex(const VEC3 p)
{
    return dev()->patch_vertex_direct(p);
}
int g_end_patch()
{
    return dev()->end_patch_direct();
}
int g_text(const VEC3 p, const char *text)
{
    return dev()->text_direct(p, text);
}

GRAPHICDEVICE *g_zbuff_release_dev(GRAPHICDEVICE *)
{
    return nullptr;
}

void g_zbuff_free_info(GRAPHICDEVICE *dev)
{
    dev->zbuff_info = nullptr;
}
