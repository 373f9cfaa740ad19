// The drawing state of graphic devices, and how it goes from one device to another.
#include "devices/common/device_state.hh"

using namespace zl;

// The previous device is held meanwhile: ceasing to be the standard device could end it.
StandardDevice::StandardDevice(GRAPHICDEVICE *dev) : previous(standard_graphic_device)
{
    if (previous) previous->refcount++;
    send(dev, "set-stddev");
}

StandardDevice::~StandardDevice()
{
    if (previous) {
        send(previous, "set-stddev");
        previous->refcount--;
    } else {
        graphicdevice_define_stddev(nullptr, nullptr);
    }
}

void zl::enlarge_window(GRAPHICDEVICE *device)
{
    constexpr int smallest = 100;
    int size[2] = {}, good_size[2] = {450, 450};
    device->attribute(G_MODE_GET, G_RESOLUTION, size);
    if (size[0] > 0 && size[0] <= smallest) device->attribute(G_MODE_SET, G_RESOLUTION, good_size);
}

WithoutDepthCue::WithoutDepthCue(GRAPHICDEVICE *dev) : dev(dev)
{
    get(dev, G_DEPTHCUE, cue);
    if (!cue.type) return;
    DEPTHCUE_TYPE off = cue;
    off.type = 0;
    set(dev, G_DEPTHCUE, off);
}

WithoutDepthCue::~WithoutDepthCue()
{
    if (cue.type) set(dev, G_DEPTHCUE, cue);
}

void DeviceState::read_from(GRAPHICDEVICE *dev)
{
    for (MATRIX44 *matrix : {&model, &view, &projection}) g_matrix44_set_identity(*matrix);
    dev->transform(G_MODE_GET, G_MATRIX_MODEL, model);
    dev->transform(G_MODE_GET, G_MATRIX_VIEW, view);
    dev->transform(G_MODE_GET, G_MATRIX_PROJECTION, projection);
    grid_patch = dev->grid_patch;
    global_grid_patch = dev->global_grid_patch;
    light_count = dev->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr);
    if (light_count < 0 || light_count > MAX_NUMBER_OF_LIGHTS) light_count = 0;
    for (int i = 0; i < light_count; i++) {
        lights[i] = {};
        dev->lightsource(G_MODE_GET, i + 1, &lights[i]);
    }
}

void DeviceState::set_on(GRAPHICDEVICE *dev)
{
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, model);
    dev->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    dev->transform(G_MODE_SET, G_MATRIX_PROJECTION, projection);
    const bool has_textures = dev->attribute(G_MODE_ASK, G_TEXTURE_ABILITY, nullptr) == 1;
    const bool asks_too_much = global_grid_patch == G_TEXTURE && !has_textures;
    send(dev, "set-glbl-gr-ptch", asks_too_much ? G_PATCH : global_grid_patch);
    send(dev, "set-grid-patch", grid_patch);
    for (int i = 0; i < light_count; i++) dev->delete_lightsource(i + 1);
    for (int i = 0; i < light_count; i++) {
        if (lights[i].type <= G_LIGHT_FREE) continue;
        int number = dev->generate_lightsource(lights[i].type);
        if (number > 0) dev->lightsource(G_MODE_SET, number, &lights[i]);
    }
}

namespace
{

template <class Action> void for_attributes(StoredStatus &status, Action action)
{
    action(G_BACKGROUND_COLOR, status.background);
    action(G_LINE_COLOR, status.line_color);
    action(G_LINE_WIDTH, status.line_width);
    action(G_ANTIALIAS, status.antialias);
    action(G_DEPTHCUE, status.depth_cue);
    action(G_PATCH_SUPROP, status.surface);
    action(G_TEXT_COLOR, status.text_color);
    action(G_LIGHT_MODEL, status.light_model);
}

} // namespace

StoredStatus::StoredStatus(GRAPHICDEVICE *dev) : DeviceState()
{
    for_attributes(*this, [dev](int type, auto &value) { get(dev, type, value); });
    read_from(dev);
}

void StoredStatus::set_on(GRAPHICDEVICE *dev)
{
    for_attributes(*this, [dev](int type, auto &value) { set(dev, type, value); });
    DeviceState::set_on(dev);
}
