// Picks in the window of the OpenGL device.
#include "devices/common/pick_window.hh"
#include "devices/opengl/ogl.hh"
#include "kernel/objects/class.hh"

using namespace zl;

extern "C" void *graphicogl_get_pick_pos(double *x, double *y, int *code)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (self != standard_graphic_device) return self.fail("get-pick-pos: device is not stddev");
    auto *info = static_cast<OGL_INFO *>(self->dev_info);
    return self.done(wait_for_pick(info->display, info->parent, x, y, code));
}
ZL_METHOD(GraphicOgl, "get-pick-pos", graphicogl_get_pick_pos, 0);
