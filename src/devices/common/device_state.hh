// The drawing state of graphic devices: typed access, and changes that undo themselves.
//
//     SavedAttribute unlit(dev, G_LIGHT_MODEL, 0); // lighting is off until the end of the block
#pragma once

#include <cstring>

#include "zolpa/devices/graphicdev.h"
#include "zolpa/math.h"

namespace zl
{

// The device that displays draw on, made when it is needed first. NULL has been reported.
inline GRAPHICDEVICE *graphic_device()
{
    return send(GraphicDevice, "get-stddev");
}

template <class Value> void get(GRAPHICDEVICE *dev, int type, Value &value)
{
    dev->attribute(G_MODE_GET, type, &value);
}

// The device may cut the value that it is given to its range.
template <class Value> void set(GRAPHICDEVICE *dev, int type, const Value &value)
{
    Value copy;
    memcpy(&copy, &value, sizeof copy);
    dev->attribute(G_MODE_SET, type, &copy);
}

// An attribute whose value comes back at the end of the block.
template <class Value> class SavedAttribute
{
public:
    SavedAttribute(GRAPHICDEVICE *dev, int type) : dev(dev), type(type) { get(dev, type, value); }
    SavedAttribute(GRAPHICDEVICE *dev, int type, const Value &temporary) : SavedAttribute(dev, type)
    {
        set(dev, type, temporary);
    }
    ~SavedAttribute() { set(dev, type, value); }
    SavedAttribute(const SavedAttribute &) = delete;
    SavedAttribute &operator=(const SavedAttribute &) = delete;

    Value value = {}; // the one that comes back

private:
    GRAPHICDEVICE *dev;
    int type;
};

// A matrix that comes back at the end of the block; until then it is the identity.
class SavedMatrix
{
public:
    SavedMatrix(GRAPHICDEVICE *dev, int matrix) : dev(dev), matrix(matrix)
    {
        g_matrix44_set_identity(value);
        dev->transform(G_MODE_GET, matrix, value);
        MATRIX44 identity;
        g_matrix44_set_identity(identity);
        dev->transform(G_MODE_SET, matrix, identity);
    }
    ~SavedMatrix() { dev->transform(G_MODE_SET, matrix, value); }
    SavedMatrix(const SavedMatrix &) = delete;
    SavedMatrix &operator=(const SavedMatrix &) = delete;

private:
    GRAPHICDEVICE *dev;
    int matrix;
    MATRIX44 value;
};

// Makes a device the standard one until the end of the block: its operations can be called.
class StandardDevice
{
public:
    explicit StandardDevice(GRAPHICDEVICE *dev);
    ~StandardDevice();
    StandardDevice(const StandardDevice &) = delete;
    StandardDevice &operator=(const StandardDevice &) = delete;

private:
    GRAPHICDEVICE *previous;
};

// The standard device may have begun with the smallest window that it can have.
void enlarge_window(GRAPHICDEVICE *device);

// Depth cueing darkens patches that are lit: solids switch it off while they are drawn.
class WithoutDepthCue
{
public:
    explicit WithoutDepthCue(GRAPHICDEVICE *dev);
    ~WithoutDepthCue();
    WithoutDepthCue(const WithoutDepthCue &) = delete;
    WithoutDepthCue &operator=(const WithoutDepthCue &) = delete;

private:
    GRAPHICDEVICE *dev;
    DEPTHCUE_TYPE cue = {};
};

// What devices hand to each other and to status files besides their attributes.
struct DeviceState {
    MATRIX44 model, view, projection;
    int grid_patch, global_grid_patch;
    int light_count; // of the device's lights, free ones too
    LIGHTSOURCE_DEV lights[MAX_NUMBER_OF_LIGHTS];

    // The device is the standard one.
    void read_from(GRAPHICDEVICE *dev);
    void set_on(GRAPHICDEVICE *dev);
};

// All that a status file holds of a device.
struct StoredStatus : DeviceState {
    VEC3 background = {}, line_color = {}, text_color = {};
    int line_width = 0, antialias = 0, light_model = 0;
    DEPTHCUE_TYPE depth_cue = {};
    SUPROP_DEV surface = {};

    StoredStatus() : DeviceState() {}
    explicit StoredStatus(GRAPHICDEVICE *dev);
    void set_on(GRAPHICDEVICE *dev);
};

} // namespace zl
