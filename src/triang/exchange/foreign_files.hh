// What the readers and writers of foreign mesh files share. They ask for names on the terminal.
#pragma once

#include <cstdio>
#include <functional>
#include <string>

namespace zl::triang
{

// Prints the question and reads a word of any length. It is empty at the end of the input.
std::string ask_for_word(const char *question);

// Numbers are written with a decimal point. A failure leaves the old file as it was.
bool write_text_file(const std::string &path, const std::function<void(FILE *)> &write);

} // namespace zl::triang
