// Walks through objects that clients and damaged files can make a part of themselves. A walk does
// not enter an object again while it is under way there, nor any when the stack runs low:
//
//     Entered entered(list, "a list");
//     if (!entered) return;
#pragma once

#include <set>
#include <string>
#include <tuple>

#include "kernel/objects/class.hh"
#include "kernel/system/stack.hh"
#include "kernel/system/text.hh"

namespace zl
{

class Entered
{
public:
    // Walks differ by the function that they go through, and by the message that it passes on: the
    // object that gets one may draw the whole tree before it answers.
    Entered(const void *object, const char *kind, const char *message = nullptr,
            const char *function = __builtin_FUNCTION())
    {
        if (under_way.size() > harmless_depth && stack_is_low()) {
            error(Report("%s is nested too deeply", kind));
            return;
        }
        std::tie(step, is_entered) = under_way.emplace(object, function, message ? message : "");
        if (!is_entered) error(Report("%s is part of itself", kind));
    }
    ~Entered()
    {
        if (is_entered) under_way.erase(step);
    }
    Entered(const Entered &) = delete;
    Entered &operator=(const Entered &) = delete;

    explicit operator bool() const { return is_entered; }

private:
    static constexpr size_t harmless_depth = 100; // clients may have used up much of the stack
    using Step = std::tuple<const void *, const char *, std::string>;
    static inline std::set<Step> under_way;
    std::set<Step>::iterator step;
    bool is_entered = false;
};

} // namespace zl
