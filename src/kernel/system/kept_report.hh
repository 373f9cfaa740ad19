// What was reported on the terminal, for the manager, which tells the user in its window, too. Of
// several reports in a thread the first one is kept until it is taken: the others often follow from
// it.
#pragma once

#include <string>

namespace zl
{

[[gnu::format(printf, 1, 2)]] void keep_report(const char *pattern, ...);
std::string take_report();

// Forgets the report when it begins with this text.
void drop_report(const char *start);

} // namespace zl
