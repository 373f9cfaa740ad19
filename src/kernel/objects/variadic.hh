// For methods that take a list of tags: what follows the first one can't be checked.
#pragma once

namespace zl
{
constexpr unsigned signature_of(void *(*)(int, ...))
{
    return 0;
}
} // namespace zl
