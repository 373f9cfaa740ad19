// Writing a file so that a failure, such as a full disk, leaves the old one as it was.
#pragma once

#include <functional>

namespace zl
{

// `write` makes a file of the name that it is given, and answers whether all went well; that file
// then takes the place of `path`. Devices, pipes, and files in folders that take no new ones are
// written directly.
bool replace_file(const char *path, const std::function<bool(const char *name)> &write);

} // namespace zl
