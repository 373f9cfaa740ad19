// TextDevice, the table of operations through which objects are read and written, and the choice of
// the standard and the error device.
#include "zolpa/kernel/textdev.h"

#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"

using namespace zl;

/// What objects are read from and written to by their methods "read" and "write". Its operations
/// are fields of the record, and work on the file of the standard device: see "set-stddev".
ZL_CLASS(TextDevice, Device, TEXTDEVICE);

TEXTDEVICE *standard_text_device;
TEXTDEVICE *standard_error_device;

namespace
{

// The terminal's device of that name. Its extra reference lets it outlive a "delete" of its users.
TEXTDEVICE *terminal_device(const char *name)
{
    if (INSTANCE *present = find_instance(InOutFile, name))
        return reinterpret_cast<TEXTDEVICE *>(present);
    TEXTDEVICE *device = send(InOutFile, "new-instance", name);
    if (device)
        device->refcount++;
    else
        error("FATAL: Cannot create standard text device");
    return device;
}

TEXTDEVICE *standard()
{
    if (!standard_text_device) standard_text_device = the_standard();
    return standard_text_device;
}

TEXTDEVICE *error_device()
{
    if (!standard_error_device) standard_error_device = the_error_standard();
    return standard_error_device;
}

// The operations stand in a row, from seek to read_double.
void disable_operations(TEXTDEVICE *device)
{
    auto *slot = reinterpret_cast<ZL_CODE *>(&device->seek);
    auto *last = reinterpret_cast<ZL_CODE *>(&device->read_double);
    while (slot <= last) *slot++ = reinterpret_cast<ZL_CODE>(return_error);
}

// Classes, and devices of the class TextDevice itself, have no file.
bool has_file(TEXTDEVICE *device)
{
    return device->isa != TextDevice && !is_class(device);
}

} // namespace

TEXTDEVICE *the_standard()
{
    return terminal_device("StandardInOut");
}
TEXTDEVICE *the_error_standard()
{
    return terminal_device("StandardError");
}

FILE *the_standard_fp()
{
    TEXTDEVICE *device = standard();
    return device ? device->file : nullptr;
}

TEXTDEVICE *textdevice_set_seek(TEXTDEVICE *device)
{
    device->seek = txt_seek;
    device->tell = txt_tell;
    return device;
}

TEXTDEVICE *textdevice_set_out(TEXTDEVICE *device)
{
    device->write_char = txt_write_char;
    device->write_bytes = txt_write_bytes;
    device->write_string = txt_write_string;
    device->write_short = txt_write_short;
    device->write_int = txt_write_int;
    device->write_long = txt_write_long;
    device->write_float = txt_write_float;
    device->write_double = txt_write_double;
    return device;
}

TEXTDEVICE *textdevice_set_in(TEXTDEVICE *device)
{
    device->read_char = txt_read_char;
    device->read_bytes = txt_read_bytes;
    device->read_string = txt_read_string;
    device->read_short = txt_read_short;
    device->read_int = txt_read_int;
    device->read_long = txt_read_long;
    device->read_float = txt_read_float;
    device->read_double = txt_read_double;
    return device;
}

/// Makes a device without a file, whose operations all fail. Use InputFile, OutputFile or
/// InOutFile.
extern "C" void *textdevice_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    TEXTDEVICE *device = send(self, "^new-instance", name);
    if (device) disable_operations(device);
    return self.done(device);
}
ZL_METHOD(TextDevice, "new-instance", textdevice_new_instance, 0);

extern "C" void *textdevice_free()
{
    ZL_RECEIVER(TEXTDEVICE);
    if (standard_text_device == self) standard_text_device = nullptr;
    if (standard_error_device == self) standard_error_device = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(TextDevice, "free", textdevice_free, METHOD_UPDATES);

/// Returns the standard device. Until another one is set, that is the terminal. It is not the
/// caller's.
extern "C" void *textdevice_get_stddev()
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(standard());
}
ZL_METHOD(TextDevice, "get-stddev", textdevice_get_stddev, 0);

/// Makes this the device that objects are read from and written to. Returns the previous one.
extern "C" void *textdevice_set_stddev()
{
    ZL_RECEIVER(TEXTDEVICE, on_both);
    if (!has_file(self)) return self.fail("Don't call set-stddev on class TextDevice!");
    TEXTDEVICE *previous = standard();
    if (previous && previous != self && previous->mode & TEXTDEVICE_WRITABLE && previous->file)
        fflush(previous->file);
    standard_text_device = self;
    return self.done(previous);
}
ZL_METHOD(TextDevice, "set-stddev", textdevice_set_stddev, 0);

/// Returns the device for reports. Until another one is set, that is the terminal. It is not the
/// caller's.
extern "C" void *textdevice_get_error_device()
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(error_device());
}
ZL_METHOD(TextDevice, "get-error-device", textdevice_get_error_device, 0);

/// Makes this the device for reports. Returns the previous one.
extern "C" void *textdevice_set_error_device()
{
    ZL_RECEIVER(TEXTDEVICE, on_both);
    if (!has_file(self)) return self.fail("Don't call set-error-device on class TextDevice!");
    TEXTDEVICE *previous = error_device();
    if (previous && previous != self && previous->mode & TEXTDEVICE_WRITABLE)
        fflush(previous->file ? previous->file : stdout);
    standard_error_device = self;
    return self.done(previous);
}
ZL_METHOD(TextDevice, "set-error-device", textdevice_set_error_device, 0);

/// Returns the open file, which stays the device's, or NULL.
extern "C" void *textdevice_get_file_pointer()
{
    ZL_RECEIVER(TEXTDEVICE, on_both);
    if (self.is_class()) return self.fail("I need an instance here");
    return self.done(self->file);
}
ZL_METHOD(TextDevice, "get-file-pointer", textdevice_get_file_pointer, 0);
