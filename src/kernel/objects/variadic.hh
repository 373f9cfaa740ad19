// For methods whose arguments end with "...", such as a list of tags: what follows the first one
// can't be checked.
#pragma once

namespace zl
{
template <class First> constexpr unsigned signature_of(void *(*)(First, ...))
{
    return 0;
}
} // namespace zl
