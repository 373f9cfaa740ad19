// ControlDevice, the base of all devices that show the control window, and the choice of the
// standard one.

#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "zolpa/manager/ctldev.h"

using namespace zl;

ZL_CLASS(ControlDevice, Device, CONTROLDEVICE);

namespace
{

CONTROLDEVICE *standard;
CONTROLDEVICE_UNSET unset_standard;

// Operations that a device leaves out do nothing and answer 0.
template <class Result, class... Arguments> void leave_out(Result (*&operation)(Arguments...))
{
    operation = [](Arguments...) { return Result(); };
}

template <class... Operations> void leave_out_all(Operations &...operations)
{
    static_assert(sizeof...(operations) == 34);
    (leave_out(operations), ...);
}

} // namespace

void controldevice_define_stddev(CONTROLDEVICE *device, CONTROLDEVICE_UNSET unset)
{
    CONTROLDEVICE *old = standard;
    if (device == old) return;
    auto unset_old = unset_standard;
    standard = device;
    unset_standard = unset;
    if (device) device->refcount++;
    if (!old || !unset_old) return;
    unset_old(old);
    // A device that is just being freed has no references left.
    if (old->refcount >= 0) send(old, "delete");
}

void g_default_controldevice(CLASS **isa, const char **name)
{
    *isa = ControlX11;
    *name = "ZolpaControl";
}

/// Returns a device that does nothing: subclasses fill in its operations.
extern "C" void *controldevice_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    CONTROLDEVICE *dev = send(self, "^new-instance", name);
    if (!dev) return self.done(nullptr);
    leave_out_all(dev->update, dev->attribute, dev->clear, dev->set_color, dev->set_rgb_color,
                  dev->set_text_color, dev->get_color, dev->change_color, dev->moveto, dev->drawto,
                  dev->relative_drawto, dev->draw_string, dev->get_mouse, dev->fix_mouse,
                  dev->free_mouse, dev->set_mouse, dev->rectangle, dev->circle, dev->reinit,
                  dev->get_control_size, dev->wait, dev->clear_event_queue, dev->spaceball,
                  dev->handle_events, dev->menu_button, dev->read_string, dev->middle_button,
                  dev->get_free_color_index, dev->kind_of_clipping, dev->set_clip_rects,
                  dev->get_unit_per_pixel, dev->stringwidth, dev->stringheight, dev->copy_string);
    return self.done(dev);
}
ZL_METHOD(ControlDevice, "new-instance", controldevice_new_instance, 0);

extern "C" void *controldevice_free()
{
    ZL_RECEIVER(CONTROLDEVICE);
    if (self == standard) controldevice_define_stddev(nullptr, nullptr);
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(ControlDevice, "free", controldevice_free, 0);

/// Returns the standard control device, the window in which all panels live. The first call opens
/// the window; NULL when that fails.
extern "C" void *controldevice_get_stddev()
{
    ZL_RECEIVER(CLASS, on_class);
    if (standard) {
        send(standard, "set-stddev");
        return self.done(standard);
    }
    CLASS *isa;
    const char *name;
    g_default_controldevice(&isa, &name);
    INSTANCE *dev = find_instance(isa, name);
    if (!dev) dev = send(isa, "new-instance", name);
    if (!dev) return self.fail("Cannot create standard control device");
    send(dev, "set-stddev");
    return self.done(standard);
}
ZL_METHOD(ControlDevice, "get-stddev", controldevice_get_stddev, 0);

/// Makes the device the standard one, on which all operations work.
extern "C" void *controldevice_set_stddev()
{
    Self<CONTROLDEVICE> self(on_instance);
    return self ? self.done(nullptr) : self.refuse();
}
ZL_METHOD(ControlDevice, "set-stddev", controldevice_set_stddev, 0);
