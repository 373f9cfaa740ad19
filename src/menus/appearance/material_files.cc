// Material files: object files with a mark and the record of one Suprop. Older ones hold a binary
// record instead.
#include <rpc/xdr.h>

#include "kernel/objects/exported.hh"
#include "menus/files/chosen_file.hh"
#include "zolpa/menus/appearance.h"

using namespace zl;

namespace
{

constexpr int material_mark = 164360;
const char *const not_opened = "Error opening file.";
const char *const not_coded = "Error reading suprop.";

bool code(XDR *file, SUPROP *suprop)
{
    int mark = material_mark;
    return xdr_int(file, &mark) && mark == material_mark && send(suprop, "xdr", file);
}

} // namespace

int g_read_suprop_stddev(SUPROP *suprop, FILELIST *list)
try {
    if (g_no_xdr_file()) return send(suprop, "read") || error_box(not_coded);
    XDR *file = g_xdr_open_file(list->result, omRead | (list->open_mode & omPacked));
    if (!file) return error_box(not_opened);
    SUPROP *read = send(suprop, "softcopy", nullptr);
    bool is_whole = read && code(file, read);
    is_whole = g_xdr_close_file(file) && is_whole;
    if (is_whole) send(read, "softcopy", suprop);
    if (read) send(read, "delete");
    return is_whole || error_box(not_coded);
} catch (...) {
    return without_memory(__func__);
}

int g_write_suprop_stddev(SUPROP *suprop, FILELIST *list)
try {
    const Written how = write_chosen_file(list, [suprop](XDR *file) { return code(file, suprop); });
    return how == Written::well || error_box(how == Written::not_opened ? not_opened : not_coded);
} catch (...) {
    return without_memory(__func__);
}
