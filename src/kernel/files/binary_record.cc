// The frame of binary records: a record knows its version, its name and where it ends, so that a
// reader finds the one that it looks for.
#include "kernel/files/binary_record.hh"

#include <cstdio>
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/system/stack.hh"
#include "zolpa/kernel/tree_object.h"

const char *rev_control = "ZOLPA 3.14";

namespace
{

int version_of(const char *text)
{
    if (strcmp(text, "ZOLPA 1.0") == 0) return 1;
    if (strcmp(text, "ZOLPA 2.0") == 0) return 2;
    return strcmp(text, "ZOLPA 3.14") == 0 ? 3 : 0;
}

} // namespace

void g_make_header(const void *object, const char *record_name, TEXTDEVICE *device, int *position)
{
    device->write_string(rev_control);
    device->write_string(record_name);
    if (!device->tell(position)) *position = -1;
    device->write_long(-1); // the end, until g_make_bottom knows it
    // A longer name could not be read back.
    char name[TEXTDEVICE_STRING_SIZE];
    snprintf(name, sizeof name, "%s", static_cast<const INSTANCE *>(object)->name);
    device->write_string(name);
}

// The end of a record has 4 bytes, and stays unknown when it lies behind 2 GB. The first record to
// reach so far is the one to report it.
void g_make_bottom(TEXTDEVICE *device, int position)
{
    static bool is_reported;
    if (position < 0) return;
    int end;
    const bool is_in_reach = device->tell(&end);
    if (!is_in_reach && !is_reported)
        zl::error("g_make_bottom : the file is longer than 2 GB: what follows can be read only in "
                  "its order");
    is_reported = !is_in_reach;
    if (!is_in_reach || !device->seek(position, SEEK_SET)) return;
    device->write_long(end);
    device->seek(end, SEEK_SET);
}

int g_position(const char *record_name, TEXTDEVICE *device)
{
    char version_text[TEXTDEVICE_STRING_SIZE], name[TEXTDEVICE_STRING_SIZE];
    while (device->read_string(version_text)) {
        long end;
        if (!device->read_string(name) || !device->read_long(&end)) return 0;
        if (strcmp(name, record_name) == 0) {
            int version = version_of(version_text);
            return version ? version : zl::error("g_position : unknown version of data file");
        }
        if (end == -1)
            return zl::error("g_position : the file does not say where this record ends, so that "
                             "what follows can be read only in its order");
        // A record that ends before its fields begin would lead round in a circle.
        int here;
        if (!device->tell(&here) || end <= here || !device->seek(end, SEEK_SET))
            return zl::error("g_position : damaged record in data file");
    }
    return 0;
}

CLASS *zl::class_of_next_record(TEXTDEVICE *device)
{
    char version_text[TEXTDEVICE_STRING_SIZE], name[TEXTDEVICE_STRING_SIZE];
    if (!device->read_string(version_text) || !device->read_string(name)) return nullptr;
    // Not to the place where the texts began: "tell" does not know it behind 2 GB.
    const long length = long(strlen(version_text) + strlen(name) + 2);
    return device->seek(-length, SEEK_CUR) ? class_named(name) : nullptr;
}

INSTANCE *zl::read_tree_object(CLASS *isa)
{
    if (!g_is_subclass_of(isa, TreeObject) || !send(isa, "find-method", "read")) return nullptr;
    if (!stack_is_low()) return send(isa, "read");
    error("read : the records are nested too deeply");
    return nullptr;
}

bool zl::read_reals(const TEXTDEVICE *device, int version, std::vector<double> &values, long count)
{
    if (version >= 3) return read_values(device, values, count);
    std::vector<float> narrow;
    if (!read_values(device, narrow, count)) return false;
    values.insert(values.end(), narrow.begin(), narrow.end());
    return true;
}
