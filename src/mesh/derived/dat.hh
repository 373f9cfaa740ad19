// What the files of the calculator share. A text is split and bound in dat_terms.cc, computed in
// dat_commands.cc and given to a mesh in dat.cc; dat_layers.cc has the panels.
#pragma once

#include <cstdio>
#include <span>

#include "zolpa/mesh/dat.h"

namespace zl::dat
{

// The codes of dat_show_error.
enum Error {
    null_pointer = 8,
    no_memory = 9,
    no_argument = 12,
    missing_bracket = 21,
    bracket_mismatch = 24,
    no_command = 31,
    name_too_long = 32,
    unknown_command = 33,
    empty_argument = 41,
    too_many_arguments = 42,
    wrong_argument_count = 44,
    wrong_dimension = 45,
    out_of_range = 46,
    no_commands = 51,
    unknown_elementary = 53,
    unknown_function = 63,
    unknown_class = 73,
    no_user_functions = 81,
    user_name_too_long = 82,
    unknown_user_function = 83
};

inline std::nullptr_t fail(Error code, const char *context)
{
    dat_show_error(code, context);
    return nullptr;
}

// Cuts what doesn't fit.
template <size_t size> void copy_text(char (&buffer)[size], std::string_view text)
{
    buffer[text.copy(buffer, size - 1)] = 0;
}

// The rows of a table, which may be NULL, without the one that ends it.
template <class Row> std::span<Row> rows(Row *table)
{
    size_t count = 0;
    while (table && table[count].name[0]) count++;
    return {table, count};
}

inline int dimension_of(const DAT *dat)
{
    return dat->type == DAT_TYPE_GENMESH3D ? 3 : 2;
}

void refresh_help_lists(DAT *dat);
void remove_layers(DAT *dat);

} // namespace zl::dat
