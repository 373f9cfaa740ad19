// Suprop, surface properties: the settings of the graphic device that an object is drawn with, kept
// to be loaded again, and stored in files.
#include "zolpa/devices/suprop.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "devices/common/device_state.hh"
#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "zolpa/kernel/textdev.h"

using namespace zl;

ZL_CLASS(Suprop, Root, SUPROP);

namespace
{

bool is_mode(int grid_patch)
{
    return grid_patch == G_GRID || grid_patch == G_PATCH || grid_patch == G_TEXTURE;
}

// The properties that are device attributes, each with its bit of `enable`.
template <class Action> void for_each_enabled(SUPROP *suprop, Action action)
{
    auto visit = [&](int bit, int type, auto &value) {
        if (suprop->enable & bit) action(type, value);
    };
    visit(SUPROP_MATERIAL, G_PATCH_SUPROP, suprop->suprop_dev);
    visit(SUPROP_LINE_COLOR, G_LINE_COLOR, suprop->line_color);
    visit(SUPROP_TEXT_COLOR, G_TEXT_COLOR, suprop->text_color);
    visit(SUPROP_POINT_COLOR, G_POINT_COLOR, suprop->point_color);
    visit(SUPROP_POINT_SIZE, G_POINT_SIZE, suprop->point_size);
}

// All fields but those of INSTANCE.
void copy_properties(const SUPROP *from, SUPROP *to)
{
    constexpr size_t first = offsetof(SUPROP, suprop_dev);
    memcpy(&to->suprop_dev, &from->suprop_dev, sizeof(SUPROP) - first);
}

void make_white(VEC3 color)
{
    std::fill_n(color, 3, 1);
}

} // namespace

/// Makes an object for the material and the drawing mode. The field `enable` says which properties
/// "store" and "load" deal with (SUPROP_MATERIAL ...).
extern "C" void *suprop_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    SUPROP *suprop = send(self, "^new-instance", name);
    if (!suprop) return self.fail("suprop_new_instance: can't get instance");
    for (double *color : {suprop->line_color, suprop->text_color, suprop->point_color})
        make_white(color);
    suprop->point_size = 1;
    suprop->enable = SUPROP_MATERIAL | SUPROP_GRID_PATCH;
    return self.done(suprop);
}
ZL_METHOD(Suprop, "new-instance", suprop_new_instance, 0);

// ---- between the object and the graphic device

/// Takes the enabled properties from the standard graphic device. The class makes a new object with
/// them.
extern "C" void *suprop_store()
{
    ZL_RECEIVER(SUPROP, on_both);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("suprop_store: no standard GraphicDevice");
    SUPROP *suprop = self.is_class() ? send(self, "new-instance", device->name) : Reply(self);
    if (!suprop) return self.done(nullptr);
    for_each_enabled(suprop, [&](int type, auto &value) { get(device, type, value); });
    if (suprop->enable & SUPROP_GRID_PATCH) suprop->grid_patch = device->grid_patch;
    return self.done(suprop);
}
ZL_METHOD(Suprop, "store", suprop_store, changes);

/// Gives the enabled properties to the standard graphic device.
extern "C" void *suprop_load()
{
    ZL_RECEIVER(SUPROP);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("suprop_load: no standard GraphicDevice");
    for_each_enabled(self, [&](int type, auto &value) { set(device, type, value); });
    if (self->enable & SUPROP_GRID_PATCH && is_mode(self->grid_patch))
        send(device, "set-grid-patch", self->grid_patch);
    return self.done();
}
ZL_METHOD(Suprop, "load", suprop_load, METHOD_UPDATES);

/// "store" and "load" are now about all properties: material, drawing mode, the colours of lines,
/// texts and points, and the size of points.
extern "C" void *suprop_enable_all()
{
    ZL_RECEIVER(SUPROP);
    self->enable = SUPROP_ALL;
    return self.done();
}
ZL_METHOD(Suprop, "enable-all", suprop_enable_all, changes);

// ---- copies

extern "C" void *suprop_softcopy(SUPROP *target)
{
    ZL_RECEIVER(SUPROP);
    SUPROP *copy = send(self, "^softcopy", target);
    if (copy) copy_properties(self, copy);
    return self.done(copy);
}
ZL_METHOD(Suprop, "softcopy", suprop_softcopy, METHOD_UPDATES);

/// Returns a copy, which is the caller's.
extern "C" void *suprop_copy()
{
    ZL_RECEIVER(SUPROP);
    return self.done(send(self, "softcopy", nullptr));
}
ZL_METHOD(Suprop, "copy", suprop_copy, METHOD_UPDATES);

// ---- object files

namespace
{

enum { code_patch, code_grid, code_texture, code_no_mode };

int code_of(int grid_patch)
{
    switch (grid_patch) {
    case G_PATCH:
        return code_patch;
    case G_GRID:
        return code_grid;
    case G_TEXTURE:
        return code_texture;
    default:
        return code_no_mode;
    }
}

int mode_of(int code, int otherwise)
{
    constexpr int modes[] = {G_PATCH, G_GRID, G_TEXTURE};
    return code >= code_patch && code < code_no_mode ? modes[code] : otherwise;
}

// Older versions have fewer properties.
bool code_properties(XDR *xdrs, SUPROP *suprop)
{
    int version = 3, code = code_of(suprop->grid_patch);
    if (!g_xdr_version(xdrs, &version) || !g_xdr_suprop_dev(xdrs, &suprop->suprop_dev) ||
        !xdr_int(xdrs, &code))
        return false;
    suprop->grid_patch = mode_of(code, suprop->grid_patch);
    if (version < 2) {
        suprop->enable = SUPROP_MATERIAL | SUPROP_GRID_PATCH;
        make_white(suprop->line_color);
    } else if (!xdr_int(xdrs, &suprop->enable) || !g_xdr_vec3(xdrs, suprop->line_color)) {
        return false;
    }
    if (version >= 3)
        return g_xdr_vec3(xdrs, suprop->text_color) && g_xdr_vec3(xdrs, suprop->point_color) &&
               xdr_double(xdrs, &suprop->point_size);
    make_white(suprop->text_color);
    make_white(suprop->point_color);
    suprop->point_size = 1;
    return true;
}

} // namespace

extern "C" void *suprop_xdr(XDR *xdrs)
{
    ZL_RECEIVER(SUPROP);
    SUPROP properties = *self;
    if (!code_properties(xdrs, &properties)) return self.done(nullptr);
    if (!xdr::writes(xdrs)) copy_properties(&properties, self);
    return self.done();
}
ZL_METHOD(Suprop, "xdr", suprop_xdr, changes);

// ---- binary records: the material and the drawing mode alone

/// Writes the material and the drawing mode to the standard text device, as a binary record.
extern "C" void *suprop_write()
{
    Self<SUPROP> self(on_instance);
    if (!self) return self.fail("write : can't write class Suprop");
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    if (!device) return self.done(nullptr);
    int position;
    g_make_header(self, "Suprop", device, &position);
    bool written = device->write_bytes(sizeof self->suprop_dev, &self->suprop_dev) &&
                   device->write_int(self->grid_patch);
    g_make_bottom(device, position);
    if (!written) return self.fail("read : can't write enough data from suprop instance");
    return self.done();
}
ZL_METHOD(Suprop, "write", suprop_write, METHOD_UPDATES);

/// Reads what "write" has written from the standard text device. The class answers a new object.
extern "C" void *suprop_read()
{
    Self<SUPROP> self(on_both);
    if (!self) return self.fail("read : error");
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    if (!device || g_position("Suprop", device) <= 0)
        return self.fail("read : can't find Cell instance");
    char name[TEXTDEVICE_STRING_SIZE];
    SUPROP_DEV material;
    int grid_patch;
    if (!device->read_string(name) || !device->read_bytes(sizeof material, &material) ||
        !device->read_int(&grid_patch))
        return self.fail("read : can't read enough data to fill suprop instance");
    SUPROP *suprop = self.is_class() ? send(self, "new-instance", name) : Reply(self);
    if (!suprop) return self.done(nullptr);
    if (!self.is_class()) send(suprop, "set-name", name);
    suprop->suprop_dev = material;
    suprop->grid_patch = grid_patch;
    return self.done(suprop);
}
ZL_METHOD(Suprop, "read", suprop_read, changes);
