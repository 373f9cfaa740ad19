// Memory for work that must not stop halfway. Whoever changes an object step by step, and has
// others follow, cannot go back when there is no memory for the last of them. So he sets some aside
// while nothing has changed yet:
//
//     if (!heap::set_aside(enough)) return error("...");
//
// When the system has no more, blocks that are small against the reserve are taken from there.
#pragma once

#include <atomic>
#include <cstddef>

namespace zl::heap
{

// Makes sure that there are so many bytes. They take no room until they are used, and stay for the
// next one who asks.
bool set_aside(size_t size);

// More than the standard menu takes, or the panels and objects of a project. Whoever makes them
// uses each item at once.
constexpr size_t room_for_panels = 8 << 20;

// Opens the reserve for a block of this size, for which there was no memory. True means: try again.
bool open_reserve(size_t size);

// Tells whether memory was missing since then, for work whose answer does not say so.
inline std::atomic<unsigned long> refused_blocks;
class Shortage
{
public:
    explicit operator bool() const { return refused_blocks != before; }

private:
    unsigned long before = refused_blocks;
};

} // namespace zl::heap
