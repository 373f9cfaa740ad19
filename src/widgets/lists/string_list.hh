// An index to a long string list: finds an entry by its number, and the place where a new one
// belongs. The list itself stays a chain that everybody can walk.
#pragma once

#include <vector>

#include "zolpa/widgets/lists.h"

struct STRING_INDEX {
    std::vector<STRING_LIST *> entries;
    int order = LIST_APPEND; // in which all of them stand
};

namespace zl
{

// Answers the new entry.
STRING_LIST *add_entry(STRING_LIST **list, STRING_INDEX &index, const char *string, int key,
                       int mode);
void remove_entry(STRING_LIST **list, STRING_INDEX &index, size_t number);

} // namespace zl
