// Status, geometry and material files, as the user chooses them in file lists.
#pragma once

#include <functional>

#include "zolpa/kernel/xdr.h"
#include "zolpa/menus/pages.h"

namespace zl
{

// Tells the user of a failure in a message box. Answers false.
bool error_box(const char *message, const char *expression = nullptr, int line = __builtin_LINE());

enum class Written { well, not_opened, not_complete };

// Writes the chosen file as an object file, packed when the user asked for that. After a failure
// the old file is as it was.
Written write_chosen_file(const FILELIST *list, const std::function<bool(XDR *)> &write);

} // namespace zl
