// GraphicDevice, the base of all devices that draw pictures, and the choice of the standard one.
#include "zolpa/devices/graphicdev.h"

#include "devices/common/display_list.hh"
#include "devices/common/slots.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "zolpa/devices/depthsort.h"

using namespace zl;

ZL_CLASS(GraphicDevice, Device, GRAPHICDEVICE);

GRAPHICDEVICE *standard_graphic_device;
void (*standard_unset_routine)(GRAPHICDEVICE *old_device);
int g_user_break_last_time;

namespace
{

constexpr int write_only = 2;

// ---- what an operation does on a device that has nothing better

// Lets the standard device do it. Without one the answer is 0.
template <class... Parameters>
int call(int (*GRAPHICDEVICE::*operation)(Parameters...),
         const std::type_identity_t<Parameters> &...arguments)
{
    GRAPHICDEVICE *dev = standard_graphic_device;
    return dev ? (dev->*operation)(arguments...) : 0;
}

int def_point(const VEC3 p)
{
    return call(&GRAPHICDEVICE::text, p, ".");
}

// The device may change the colour that it is given.
int set_color(int type, const VEC3 rgb)
{
    VEC3 copy = {rgb[0], rgb[1], rgb[2]};
    return call(&GRAPHICDEVICE::attribute, G_MODE_SET, type, copy);
}

int def_line_color(const VEC3 rgb)
{
    return set_color(G_LINE_COLOR, rgb);
}
int def_point_color(const VEC3 rgb)
{
    return set_color(G_POINT_COLOR, rgb);
}

int def_begin_patchn()
{
    return call(&GRAPHICDEVICE::begin_patch);
}
int def_end_patchn()
{
    return call(&GRAPHICDEVICE::end_patch);
}
int def_begin_patchn_direct()
{
    return call(&GRAPHICDEVICE::begin_patch_direct);
}
int def_end_patchn_direct()
{
    return call(&GRAPHICDEVICE::end_patch_direct);
}

void fill_with_defaults(GRAPHICDEVICE *dev)
{
    for (ZL_CODE &operation : operations_of(dev)) disable(operation);

    dev->point = def_point;
    dev->point_color = def_point_color;
    dev->line_color = def_line_color;
    dev->begin_patch3 = dev->begin_patch4 = def_begin_patchn;
    dev->end_patch3 = dev->end_patch4 = def_end_patchn;
    dev->begin_patch3_direct = dev->begin_patch4_direct = def_begin_patchn_direct;
    dev->end_patch3_direct = dev->end_patch4_direct = def_end_patchn_direct;
    dev->patch_vertex_index = nullptr;
    dev->begin_list = g_dlist_begin_list;
    dev->end_list = g_dlist_end_list;
    dev->call_list = g_dlist_call_list;
    dev->delete_list = g_dlist_delete_list;
}

// ---- the standard device

void make_standard_device()
{
    CLASS *isa;
    const char *name;
    g_default_graphicdevice(&isa, &name);
    if (!isa) return;
    INSTANCE *dev = find_instance(isa, name);
    if (!dev) dev = send(isa, "new-instance", name);
    if (dev) send(dev, "set-stddev");
}

// Gives back the reference that the standard device holds on itself. A device that is just being
// freed has none left.
void release(GRAPHICDEVICE *dev)
{
    if (dev->refcount >= 0) send(dev, "delete");
}

} // namespace

int graphicdevice_dummy()
{
    return 0;
}

GRAPHICDEVICE *g_graphicdevice_internal_get_current()
{
    return standard_graphic_device;
}

void graphicdevice_define_stddev(GRAPHICDEVICE *dev, void (*unset)(GRAPHICDEVICE *old_device))
{
    GRAPHICDEVICE *old = standard_graphic_device;
    if (dev == old) return;
    auto unset_old = standard_unset_routine;
    standard_graphic_device = dev;
    standard_unset_routine = unset;
    if (dev) dev->refcount++;
    if (!old) return;
    if (old->zbuff_info) g_zbuff_release_dev(old);
    if (!unset_old) return;
    unset_old(old);
    release(old);
}

// ---- life

extern "C" void *graphicdevice_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GRAPHICDEVICE *dev = send(self, "^new-instance", name);
    if (!dev) return self.done(nullptr);
    fill_with_defaults(dev);
    dev->mode = write_only;
    dev->grid_patch = G_GRID;
    dev->global_grid_patch = G_PATCH;
    dev->on_screen = 1;
    dev->state = send(G_List, "new-instance", "state");
    return self.done(dev);
}
ZL_METHOD(GraphicDevice, "new-instance", graphicdevice_new_instance, 0);

extern "C" void *graphicdevice_free()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (self == standard_graphic_device) graphicdevice_define_stddev(nullptr, nullptr);
    forget_display_lists(self);
    if (self->zbuff_info) g_zbuff_free_info(self);
    if (self->state) send(self->state, "delete");
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(GraphicDevice, "free", graphicdevice_free, 0);

/// The device that displays draw on now. The first call makes it: with OpenGL where the display has
/// it, otherwise with plain X requests. Answers NULL, after a report, when there is no display.
extern "C" void *graphicdevice_get_stddev()
{
    ZL_RECEIVER(CLASS, on_class);
    if (standard_graphic_device)
        send(standard_graphic_device, "set-stddev");
    else
        make_standard_device();
    if (!standard_graphic_device) return self.fail("Cannot create standard graphic device");
    return self.done(standard_graphic_device);
}
ZL_METHOD(GraphicDevice, "get-stddev", graphicdevice_get_stddev, 0);

/// Makes the receiver the standard device: its operations can be called, and displays draw on it.
/// It is kept alive until another one takes its place.
extern "C" void *graphicdevice_set_stddev()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    return self.fail("Don't call set-stddev on class GraphicDevice!");
}
ZL_METHOD(GraphicDevice, "set-stddev", graphicdevice_set_stddev, 0);

// ---- what most devices cannot do, or need not be told

/// Whether devices of this class can be used on the X display of that name (NULL: the default one).
/// Returns the class, or NULL.
extern "C" void *graphicdevice_supported(const char *)
{
    Self<CLASS> self(on_class);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(GraphicDevice, "supported", graphicdevice_supported, 0);

/// Stores the version of what draws: that of OpenGL, or 1.0 for other devices.
extern "C" void *graphicdevice_get_device_version(double *version)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    *version = 1.0;
    return self.done();
}
ZL_METHOD(GraphicDevice, "get-device-version", graphicdevice_get_device_version, 0);

/// Stores a description of what draws, which the caller frees with g_strfree, or NULL when there is
/// none.
extern "C" void *graphicdevice_get_info_string(char **text)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    *text = nullptr;
    return self.done();
}
ZL_METHOD(GraphicDevice, "get-info-string", graphicdevice_get_info_string, 0);

/// With 1 the middle mouse button in the window interrupts a long drawing: the operation user_break
/// tells of it. Devices that cannot be interrupted ignore this.
extern "C" void *graphicdevice_set_abort_mode(int)
{
    Self<GRAPHICDEVICE> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(GraphicDevice, "set-abort-mode", graphicdevice_set_abort_mode, 0);

/// The OpenGL device saves the finished picture (0), draws the one saved last back (1), or discards
/// it (2). Other devices answer NULL.
extern "C" void *graphicdevice_output_state(int, double *)
{
    Self<GRAPHICDEVICE> self(on_instance);
    return self ? self.done(nullptr) : self.refuse();
}
ZL_METHOD(GraphicDevice, "output-state", graphicdevice_output_state, 0);

/// With 1 the OpenGL device smooths points and lines, for pictures that need not be fast. With any
/// other value it does not.
extern "C" void *graphicdevice_set_output_quality(int)
{
    Self<GRAPHICDEVICE> self(on_instance);
    return self ? self.done(nullptr) : self.refuse();
}
ZL_METHOD(GraphicDevice, "set-output-quality", graphicdevice_set_output_quality, 0);

/// Waits until the user presses a key or button in the window. Stores where (x and y from -1 to 1),
/// and a character or one of the codes of zolpa/devices/picking.h. Answers the address of the code,
/// or that of a 0 when the pointer was outside. The device must be the standard one.
extern "C" void *graphicdevice_get_pick_pos(double *, double *, int *)
{
    ZL_RECEIVER(GRAPHICDEVICE, on_both);
    return self.fail("get-pick-pos: not supported on this type of device");
}
ZL_METHOD(GraphicDevice, "get-pick-pos", graphicdevice_get_pick_pos, 0);
