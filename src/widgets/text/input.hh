// What the source files of text fields share.
#pragma once

#include <string>
#include <string_view>

#include "zolpa/widgets/input.h"

namespace zl
{

// The bound variable as the user edits it: without the print format.
std::string plain_value(const INPUT *field);

// Cuts the text to the size of the field.
void set_text(INPUT *field, std::string_view text);

// Scrolls the text until the cursor is in sight.
void show_cursor(INPUT *field);

// What the user is typing elsewhere is given up: only one field has the keyboard.
void end_other_edit(INPUT *field);

} // namespace zl
