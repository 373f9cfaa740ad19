// The kernel heap of builds that leave the process's malloc alone. Every block is one of the C
// library, exactly as long as asked for, so that the address sanitizer or valgrind see who runs
// over its end or uses it after it was freed. A table of the blocks finds the same misuse as ever.
#if !ZL_OWN_MALLOC
#    include <algorithm>
#    include <cstdint>
#    include <cstdlib>
#    include <cstring>
#    include <map>
#    include <mutex>
#    include <sanitizer/asan_interface.h>

#    include "kernel/memory/heap.hh"

namespace zl::heap
{

namespace
{

struct Piece {
    size_t size;
    size_t offset; // from the start of the C library's block
};

// The keys are inverted addresses: the leak sanitizer must not take them for references.
using Pieces = std::map<uintptr_t, Piece>;

Pieces &pieces = *new Pieces;
std::mutex lock;

uintptr_t key_of(const void *start)
{
    return ~reinterpret_cast<uintptr_t>(start);
}

char *start_of(Pieces::const_iterator piece)
{
    return reinterpret_cast<char *>(~piece->first);
}

char *memory_of(Pieces::const_iterator piece)
{
    return start_of(piece) - piece->second.offset;
}

// Frees the piece, and its memory when no other piece of it is left.
void remove(Pieces::iterator piece)
{
    char *memory = memory_of(piece);
    auto next = pieces.erase(piece);
    bool shared = (next != pieces.end() && memory_of(next) == memory) ||
                  (next != pieces.begin() && memory_of(std::prev(next)) == memory);
    if (!shared) free(memory);
}

void wipe(char *from, size_t size)
{
    memset(from, freed_byte, size);
    ASAN_POISON_MEMORY_REGION(from, size);
}

} // namespace

void *take(size_t size)
{
    if (size >> 40) return nullptr; // the address sanitizer would end the process
    void *memory = malloc(size);
    for (bool waiting = false; !memory && ask_for_memory(size, waiting);) memory = malloc(size);
    if (!memory) return nullptr;
    std::lock_guard<std::mutex> locked(lock);
    pieces[key_of(memory)] = {size, 0};
    return memset(memory, new_byte, size);
}

bool give_back(void *start, size_t size)
{
    std::lock_guard<std::mutex> locked(lock);
    auto piece = pieces.find(key_of(start));
    if (piece == pieces.end()) return false;
    if (size != piece->second.size && size != recorded_size) return false;
    wipe(start_of(piece), piece->second.size);
    remove(piece);
    return true;
}

Block find(const void *pointer)
{
    std::lock_guard<std::mutex> locked(lock);
    auto piece = pieces.lower_bound(key_of(pointer));
    if (piece == pieces.end() || pointer >= start_of(piece) + piece->second.size) return {};
    return {start_of(piece), piece->second.size};
}

bool free_part(Block block, char *from, size_t size)
{
    std::lock_guard<std::mutex> locked(lock);
    auto piece = pieces.find(key_of(block.start));
    size_t before = from - block.start, behind = block.size - before - size;
    size_t offset = piece->second.offset;
    wipe(from, size);
    if (behind) pieces[key_of(from + size)] = {behind, offset + before + size};
    if (before)
        piece->second.size = before;
    else
        remove(piece);
    return true;
}

// Always moves, so that stale pointers to the old place are found.
void *resize(Block block, size_t size)
{
    if (size == block.size) return block.start;
    void *moved = take(size);
    if (!moved) return nullptr;
    memcpy(moved, block.start, std::min(size, block.size));
    give_back(block.start);
    return moved;
}

void visit(Visitor &visitor)
{
    std::lock_guard<std::mutex> locked(lock);
    for (auto piece = pieces.end(); piece != pieces.begin();) {
        --piece;
        visitor.block(start_of(piece), piece->second.size);
    }
}

} // namespace zl::heap
#endif
