// Texts made with a print format, as long as they need to be.
#pragma once

#include <string>

namespace zl
{
[[gnu::format(printf, 1, 2)]] std::string format(const char *pattern, ...);
}
