// Copies the drawing state of one graphic device to another, for instance from the window to a
// PostScript file.
#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"

using namespace zl;

namespace
{

struct Attributes {
    VEC3 background, line_color, text_color, point_color;
    double point_size;
    SUPROP_DEV surface;
    DEPTHCUE_TYPE depth_cue;
    int line_width;

    template <class Action> void for_each(Action action)
    {
        action(G_BACKGROUND_COLOR, background);
        action(G_LINE_COLOR, line_color);
        action(G_TEXT_COLOR, text_color);
        action(G_POINT_COLOR, point_color);
        action(G_POINT_SIZE, point_size);
        action(G_PATCH_SUPROP, surface);
        action(G_DEPTHCUE, depth_cue);
        action(G_LINE_WIDTH, line_width);
    }
};

// A device without a light model of its own is lit when it has lights.
int light_model_of(GRAPHICDEVICE *dev, const DeviceState &state)
{
    constexpr int untouched = 1234;
    int light_model = untouched;
    get(dev, G_LIGHT_MODEL, light_model);
    return light_model == untouched ? state.light_count != 0 : light_model;
}

void copy_state(GRAPHICDEVICE *source, GRAPHICDEVICE *target)
{
    Attributes attributes = {};
    DeviceState state = {};
    int light_model;
    {
        StandardDevice standard(source);
        attributes.for_each([source](int type, auto &value) { get(source, type, value); });
        state.read_from(source);
        light_model = light_model_of(source, state);
    }
    StandardDevice standard(target);
    attributes.for_each([target](int type, auto &value) { set(target, type, value); });
    set(target, G_LIGHT_MODEL, light_model);
    state.set_on(target);
}

} // namespace

/// Gives another device the colours, surface, matrices, lights and drawing mode of the receiver.
/// The target may be a class: then a device of that name is made, which belongs to the caller.
/// Returns the target, or NULL.
extern "C" void *graphicdevice_copy(GRAPHICDEVICE *target, const char *name)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!target) return self.fail("graphicdevice_copy: no target");
    if (is_class(target)) target = send(target, "new-instance", name);
    if (!target) return self.done(nullptr);
    copy_state(self, target);
    return self.done(target);
}
ZL_METHOD(GraphicDevice, "copy", graphicdevice_copy, 0);
