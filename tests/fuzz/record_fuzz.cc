// Reads any bytes as a file of binary records: looks for a record and reads values behind it, and
// then lets every class that reads itself from such files try.
#include <cstdlib>

#include "fuzz/start.hh"
#include "zolpa/kernel/textdev.h"

using namespace zl;

namespace
{

void read_values(TEXTDEVICE *device)
{
    char text[TEXTDEVICE_STRING_SIZE], kind;
    device->read_string(text); // the name of the object
    while (device->read_char(&kind)) {
        short s;
        int i;
        long l;
        float f;
        double d;
        switch (kind) {
        case 's':
            device->read_short(&s);
            break;
        case 'i':
            device->read_int(&i);
            break;
        case 'l':
            device->read_long(&l);
            break;
        case 'f':
            device->read_float(&f);
            break;
        case 'd':
            device->read_double(&d);
            break;
        case 'b':
            device->read_bytes(sizeof text, text);
            break;
        case 't':
            device->read_string(text);
            break;
        default:
            return;
        }
    }
}

void read_objects(TEXTDEVICE *device, CLASS *isa)
{
    if (isa == Device) return; // a graphic device would open its window
    METHOD *method = send(isa, "find-method", "read");
    if (method && method->isa == isa) {
        device->seek(0, SEEK_SET);
        if (INSTANCE *object = send(isa, "read")) send(object, "delete");
    }
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        read_objects(device, below);
}

} // namespace

static TEXTDEVICE *device;

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    test::start_fuzzing();
    device = send(InputFile, "new-instance", "/dev/null");
    fclose(device->file);
    device->file = nullptr;
    send(device, "set-stddev");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *data, size_t size)
{
    if (!size) return 0;
    device->file = fmemopen(const_cast<unsigned char *>(data), size, "r");
    if (g_position("Scene", device)) read_values(device);
    read_objects(device, Root);
    fclose(device->file);
    device->file = nullptr;
    return 0;
}
