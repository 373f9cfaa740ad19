// The kernel heap as the allocation functions see it. heap.cc answers with memory of its own. When
// the process's malloc is left alone, checked_heap.cc answers with blocks of the C library.
#pragma once

#include <cstddef>

#include "kernel/memory/reserve.hh"

namespace zl::heap
{

constexpr unsigned char new_byte = 0xDA, freed_byte = 0xDF;
constexpr size_t recorded_size = -18; // stands for the size that the heap knows

struct Block {
    char *start = nullptr;
    size_t size = 0;
};

// Tests see what a lack of memory does: 1 lets the next allocation fail, 2 the one after it, and so
// on. Only while the kernel heap answers the process's malloc, too.
inline int failing_allocation;
inline bool fails_now(size_t size)
{
    return failing_allocation && !--failing_allocation && !open_reserve(size) && ++refused_blocks;
}

// New memory reads new_byte or, cleared, 0. NULL when the system has no more.
void *take(size_t size);
void *take_cleared(size_t size);
void *take_aligned(size_t alignment, size_t size); // a power of two

// Frees a whole block. False, and nothing done, when there is no block of this start and size.
bool give_back(void *start, size_t size = recorded_size);

// The block that holds the pointer; its start is NULL when there is none.
Block find(const void *pointer);

// These take a block that `find` has answered. A part may be freed anywhere in the block; what lies
// before and behind it stays allocated. False, and nothing done, when memory for the records is
// missing. A resize may move the block. NULL leaves it as it was.
bool free_part(Block block, char *from, size_t size);
void *resize(Block block, size_t size);

// Meets all blocks and all free ranges in the order of their addresses, while the heap stands
// still. It may not allocate.
class Visitor
{
public:
    virtual void block(const char *start, size_t size) = 0;
    virtual void free_range(const char *start, size_t size) = 0;

protected:
    ~Visitor() = default;
};
void visit(Visitor &visitor);

// Says that somebody wrote to freed memory.
void report_overwritten(const void *address);

// Asks the user what to do when the system gives no memory. True means: try again.
bool ask_for_memory(size_t size, bool &waiting);

} // namespace zl::heap
