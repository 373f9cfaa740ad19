// Words for shell commands. Every name that comes from outside goes through one of these.
#pragma once

#include <string>
#include <vector>

namespace zl
{
// The text as one word of a command, whatever is in it.
std::string quoted(const std::string &text);

// Puts the words into the places of "%s", in their order. "%%" stands for '%'. A place may stand
// within quotes and in "$( )". The words themselves stand in variables in front of the command, so
// that the shell takes nothing in them for a part of it.
std::string fill_command(const std::string &command, const std::vector<std::string> &words);
} // namespace zl
