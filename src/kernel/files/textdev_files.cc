// InputFile, OutputFile and InOutFile: text devices that open the file they are named after.
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/textdev.h"

using namespace zl;

/// A file that objects are read from with their "read" methods.
ZL_CLASS(InputFile, TextDevice, TEXTDEVICE);
/// A file that objects are written to with their "write" methods.
ZL_CLASS(OutputFile, TextDevice, TEXTDEVICE);
/// A file for both "read" and "write" methods.
ZL_CLASS(InOutFile, TextDevice, TEXTDEVICE);

namespace
{

// Ends all three "new-instance" methods. The file, if there is one, belongs to the device.
TEXTDEVICE *new_device(CLASS *isa, const char *path, FILE *file, int mode)
{
    TEXTDEVICE *device = send(isa, "^new-instance", path);
    if (!device) {
        if (file) fclose(file);
        return nullptr;
    }
    device->file = file;
    device->mode = mode;
    textdevice_set_seek(device);
    if (mode & TEXTDEVICE_READABLE) textdevice_set_in(device);
    if (mode & TEXTDEVICE_WRITABLE) textdevice_set_out(device);
    return device;
}

// The body of all three "free" methods. What the disk does not take shows when the file is closed.
void *free_device()
{
    ZL_RECEIVER(TEXTDEVICE);
    if (self->file && fclose(self->file) != 0)
        error(Report("Cannot write all data to file \"%s\"", self->name));
    self->file = nullptr;
    return self.done(send(self, "^free"));
}

FILE *open_for_both(const char *path)
{
    if (!path) return nullptr;
    if (FILE *file = fopen(path, "r+")) {
        printf("%s opened for r/w\n", path);
        return file;
    }
    if (FILE *file = fopen(path, "r")) {
        printf("%s opened readonly\n", path);
        return file;
    }
    FILE *file = fopen(path, "w+");
    if (file) printf("%s created for r/w\n", path);
    return file;
}

bool is_terminal(const char *name)
{
    return name && (strcmp(name, "StandardInOut") == 0 || strcmp(name, "StandardError") == 0);
}

} // namespace

/// Opens the file for reading. "delete" closes it. Returns NULL when there is no such file.
extern "C" void *inputfile_new_instance(const char *path)
{
    ZL_RECEIVER(CLASS, on_class);
    FILE *file = path ? fopen(path, "r") : nullptr;
    if (!file) return self.fail("Cannot open file for read");
    return self.done(new_device(self, path, file, TEXTDEVICE_READABLE));
}
ZL_METHOD(InputFile, "new-instance", inputfile_new_instance, 0);

extern "C" void *inputfile_free()
{
    return free_device();
}
ZL_METHOD(InputFile, "free", inputfile_free, 0);

/// Creates or empties the file, and opens it for writing. "delete" closes it.
extern "C" void *outputfile_new_instance(const char *path)
{
    ZL_RECEIVER(CLASS, on_class);
    FILE *file = path ? fopen(path, "w") : nullptr;
    if (!file) return self.fail("Cannot open file for write");
    return self.done(new_device(self, path, file, TEXTDEVICE_WRITABLE));
}
ZL_METHOD(OutputFile, "new-instance", outputfile_new_instance, 0);

extern "C" void *outputfile_free()
{
    return free_device();
}
ZL_METHOD(OutputFile, "free", outputfile_free, 0);

/// Opens the file for reading and writing; only for reading when it may not be changed. One that is
/// missing is created. "delete" closes it.
extern "C" void *inoutfile_new_instance(const char *path)
{
    ZL_RECEIVER(CLASS, on_class);
    FILE *file = is_terminal(path) ? fopen("/dev/tty", "r+") : open_for_both(path);
    // Without a terminal the terminal's devices have no file, and their operations fail.
    if (!file && !is_terminal(path)) return self.fail("Cannot open file at all");
    return self.done(new_device(self, path, file, TEXTDEVICE_READABLE | TEXTDEVICE_WRITABLE));
}
ZL_METHOD(InOutFile, "new-instance", inoutfile_new_instance, 0);

extern "C" void *inoutfile_free()
{
    return free_device();
}
ZL_METHOD(InOutFile, "free", inoutfile_free, 0);
