// How much of the processor's stack is left, for what follows objects that lie within each other.
// Files decide how many these are.
#pragma once

#include <functional>

namespace zl
{

// Whether only the reserve of the stack is left.
bool stack_is_low();

// Calls the function, on another stack when much of this one is in use. For objects that can be
// many within each other, and are freed without nesting.
bool with_enough_stack(const std::function<bool()> &function);

} // namespace zl
