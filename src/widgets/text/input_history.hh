// What the user typed into text fields, for all fields together. A position marks the entry that
// was recalled last.
#pragma once

#include <string>

#include "zolpa/widgets/input.h"

namespace zl::input_history
{

// Settings of the resource files.
extern int size;
extern int save;

// Reads the file that an earlier run left in the working directory.
void read();
void write();

// A confirmed text becomes the newest entry.
void add(INPUT *field, const std::string &text);

// While a field is edited, an entry in front of all others keeps what is being typed.
void begin_edit(INPUT *field, const std::string &text);
void end_edit(const INPUT *field);

// After a change of the text, the next recall begins with the newest entry.
void go_to_newest();

enum class Direction { older, newer };

// The next entry that differs from the field's text, or NULL: of this field, or of any field whose
// variable has the same type.
const std::string *recall(INPUT *field, Direction direction, bool any_field);

// Has to be called when a field is freed.
void forget(const INPUT *field);

} // namespace zl::input_history
