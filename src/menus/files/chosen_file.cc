// Opening and closing the file that is chosen in a file list. Files are object files, or binary
// records as older versions wrote them, which are read through the standard text device.
#include "menus/files/chosen_file.hh"

#include <cstdio>
#include <cstring>

#include "kernel/files/replace_file.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "zolpa/kernel/textdev.h"
#include "zolpa/manager/manager.h"

using namespace zl;

namespace
{

TEXTDEVICE *open_file;
TEXTDEVICE *previous_standard; // the client's, which comes back

void close_file()
{
    if (!open_file) return;
    if (previous_standard && previous_standard->file && standard_text_device == open_file)
        send(previous_standard, "set-stddev");
    send(open_file, "delete");
}

CLASS *device_for(int open_mode)
{
    switch (open_mode & ~FILELIST_PACKED) {
    case FILELIST_READ:
        return InputFile;
    case FILELIST_WRITE:
        return OutputFile;
    case FILELIST_MODIFY:
        return InOutFile;
    }
    fprintf(stderr, "g_open_file_stddev: invalid open mode\n");
    return nullptr;
}

} // namespace

int g_open_file_stddev(FILELIST *list)
try {
    close_file();
    CLASS *isa = list ? device_for(list->open_mode) : nullptr;
    if (!isa || !list->result) return 0;
    watch(open_file, send(isa, "new-instance", list->result));
    if (!open_file) return 0;
    watch(previous_standard, standard_text_device);
    send(open_file, "set-stddev");
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_no_xdr_file(void)
{
    constexpr char mark[] = "ZOLPA";
    char start[sizeof mark] = "";
    if (open_file && fread(start, sizeof mark - 1, 1, open_file->file) == 1 &&
        strcmp(start, mark) == 0 && fseek(open_file->file, 0, SEEK_SET) == 0)
        return 1;
    close_file();
    return 0;
}

void g_close_and_remove(ITEM *item)
{
    close_file();
    if (item) g_hide_layer(item);
}

bool zl::error_box(const char *message, const char *expression, int line)
{
    g_errorbox(message, "manag_menu", line, expression);
    return false;
}

Written zl::write_chosen_file(const FILELIST *list, const std::function<bool(XDR *)> &write)
{
    bool opened = false;
    const bool complete = replace_file(list->result, [&](const char *name) {
        XDR *file = g_xdr_open_file(name, omWrite | (list->open_mode & omPacked));
        opened = file;
        if (!file) return false;
        const bool written = write(file);
        return g_xdr_close_file(file) && written;
    });
    return complete ? Written::well : opened ? Written::not_complete : Written::not_opened;
}
