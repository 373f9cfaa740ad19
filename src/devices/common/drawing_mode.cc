// What a graphic device draws: wire frames, filled patches or textures. A device has a current mode
// and a limit that it never exceeds. The limit also decides how a device without a depth buffer
// draws patches: it first records a whole frame, so that it can be drawn from back to front.
#include <algorithm>

#include "devices/common/device_state.hh"
#include "devices/depthsort/record.hh"
#include "kernel/objects/class.hh"

using namespace zl;

namespace
{

bool is_mode(int mode)
{
    return mode == G_GRID || mode == G_PATCH || mode == G_TEXTURE;
}

void draw_through_recorders(GRAPHICDEVICE *dev)
{
    dev->attribute = g_attribute;
    dev->transform = g_transform;
    dev->point = g_point;
    dev->point_color = g_point_color;
    dev->move = g_move;
    dev->draw = g_draw;
    dev->line_color = g_line_color;
    dev->begin_patch = g_begin_patch;
    dev->begin_patch3 = g_begin_patch3;
    dev->begin_patch4 = g_begin_patch4;
    dev->patch_color = dev->patch_color4 = g_patch_color;
    dev->patch_normal = g_patch_normal;
    dev->patch_vertex = g_patch_vertex;
    dev->end_patch = dev->end_patch3 = dev->end_patch4 = g_end_patch;
    dev->text = g_text;
}

// From `attribute` to `text`, every operation is followed by its direct twin. A recorder never
// becomes a twin: it would call itself.
void draw_directly(GRAPHICDEVICE *dev)
{
    GRAPHICDEVICE recorders = {};
    draw_through_recorders(&recorders);
    auto *recorder = reinterpret_cast<ZL_CODE *>(&recorders.attribute);
    auto *operation = reinterpret_cast<ZL_CODE *>(&dev->attribute);
    auto *end = reinterpret_cast<ZL_CODE *>(&dev->noop);
    auto noop = reinterpret_cast<ZL_CODE>(dev->noop);
    for (; operation < end; operation += 2, recorder += 2) {
        const bool is_recorder = *recorder && operation[0] == *recorder;
        if (operation[1] == noop && !is_recorder) operation[1] = operation[0];
        operation[0] = operation[1];
    }
}

// The recorders keep the drawing state by themselves, and learn it by what is set through them.
void tell_recorders_the_state(GRAPHICDEVICE *dev)
{
    for (int type : {G_PATCH_SUPROP, G_LINE_COLOR, G_POINT_COLOR, G_POINT_SIZE, G_TEXT_COLOR,
                     G_LIGHT_MODEL, G_LINE_WIDTH}) {
        SUPROP_DEV value = {}; // the largest of them
        dev->attribute(G_MODE_GET, type, &value);
        dev->attribute(G_MODE_SET, type, &value);
    }
    MATRIX44 model;
    g_matrix44_set_identity(model);
    dev->transform(G_MODE_GET, G_MATRIX_MODEL, model);
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, model);
}

} // namespace

void zl::depth::install_recorders(GRAPHICDEVICE *dev)
{
    StandardDevice standard(dev);
    draw_directly(dev);
    draw_through_recorders(dev);
    tell_recorders_the_state(dev);
}

/// What displays draw: G_GRID, G_PATCH or G_TEXTURE, but no more than "set-glbl-gr-ptch" allows.
/// Returns the address of the mode, or NULL for anything else.
extern "C" void *graphicdevice_set_grid_patch(int mode)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!is_mode(mode)) return self.fail("graphicdevice_set_grid_patch: unknown mode");
    self->grid_patch = std::min(mode, self->global_grid_patch);
    return self.done(&self->grid_patch);
}
ZL_METHOD(GraphicDevice, "set-grid-patch", graphicdevice_set_grid_patch, 0);

/// Sets the drawing mode, and the limit that "set-grid-patch" keeps from now on. Devices without
/// textures take G_TEXTURE as G_PATCH. Answers the address of the limit, or NULL.
extern "C" void *graphicdevice_set_glbl_gr_ptch(int mode)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!is_mode(mode)) return self.fail("graphicdevice_set_global_grid_patch: unknown mode");
    StandardDevice standard(self);
    if (mode == G_TEXTURE && self->attribute(G_MODE_ASK, G_TEXTURE_ABILITY, nullptr) != 1)
        mode = G_PATCH;
    self->global_grid_patch = mode;
    if (!self->attribute(G_MODE_ASK, G_ZBUFF_ABILITY, nullptr)) {
        mode == G_PATCH ? depth::install_recorders(self) : draw_directly(self);
    }
    send(self, "set-grid-patch", mode);
    return self.done(&self->global_grid_patch);
}
ZL_METHOD(GraphicDevice, "set-glbl-gr-ptch", graphicdevice_set_glbl_gr_ptch, 0);

/// Changes from wire frames to patches and back. Answers the address of the mode.
extern "C" void *graphicdevice_grid_patch()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    send(self, "set-grid-patch", self->grid_patch == G_GRID ? G_PATCH : G_GRID);
    return self.done(&self->grid_patch);
}
ZL_METHOD(GraphicDevice, "grid-patch", graphicdevice_grid_patch, 0);

/// Changes the mode and its limit from wire frames to patches and back. Answers the address of the
/// limit.
extern "C" void *graphicdevice_global_grid_patch()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    send(self, "set-glbl-gr-ptch", self->global_grid_patch == G_GRID ? G_PATCH : G_GRID);
    return self.done(&self->global_grid_patch);
}
ZL_METHOD(GraphicDevice, "global-grid-patch", graphicdevice_global_grid_patch, 0);
