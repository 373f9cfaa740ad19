// How much of the processor's stack is left, for what follows objects that lie within each other.
// Clients and files decide how many these are.
#pragma once

#include <functional>
#include <optional>

namespace zl
{

// Whether only the reserve of the stack is left.
bool stack_is_low();

bool stack_is_half_used();
void run_on_another_stack(const std::function<void()> &function);

// Apart from its caller, which is what nests, and should need little stack.
template <class Function>
[[gnu::noinline]] auto on_another_stack(const Function &function) -> decltype(function())
{
    std::optional<decltype(function())> result;
    run_on_another_stack([&] { result.emplace(function()); });
    return *result;
}

// Calls the function, on another stack when much of this one is in use. For objects that can be
// many within or behind each other, and are freed without nesting.
template <class Function> auto with_enough_stack(const Function &function) -> decltype(function())
{
    return stack_is_half_used() ? on_another_stack(function) : function();
}

} // namespace zl
