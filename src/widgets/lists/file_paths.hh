// The directories of file lists: how they are reached, and what they hold. Directories end with a
// slash.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace zl::file_paths
{

// The longest path that a list can hand over, without its final 0.
constexpr size_t longest = 255;

bool is_directory(const std::string &path);

// Where the directory part of a text leads from a directory; `start` is what the home entry stands
// for. Takes that part from the text.
std::string follow(std::string directory, const std::string &start, std::string_view &text);

// The subdirectories, each with a slash, and then the files that fit one of the patterns, both in
// the order of strcmp. With `packed`, files also fit when they have the ending of a packed one.
std::vector<std::string> entries(const std::string &directory, const std::string &patterns,
                                 bool packed);

} // namespace zl::file_paths
