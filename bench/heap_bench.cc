// The kernel heap against the C library's allocator: random replacements among 100,000 blocks, most
// of them small, with one thread and with four.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>
#include <vector>

#include "zolpa/kernel/memory.h"

extern "C" void *__libc_malloc(size_t size);
extern "C" void __libc_free(void *block);

namespace
{

struct Sized {
    static void *take(size_t size) { return g_mem_alloc(size); }
    static void give(void *block, size_t size) { g_mem_free(block, size); }
};
struct Process {
    static void *take(size_t size) { return malloc(size); }
    static void give(void *block, size_t) { free(block); }
};
struct Library {
    static void *take(size_t size) { return __libc_malloc(size); }
    static void give(void *block, size_t) { __libc_free(block); }
};

struct Random {
    unsigned long state;
    unsigned operator()()
    {
        state = state * 6364136223846793005 + 1442695040888963407;
        return state >> 33;
    }
};

// Three quarters up to 128 bytes, the others up to 4 KB.
size_t random_size(Random &random)
{
    return random() % 4 ? 1 + random() % 128 : 1 + random() % 4096;
}

template <class Heap> void replace_blocks(int alive, int count, unsigned long seed)
{
    struct Block {
        char *start;
        size_t size;
    };
    Random random = {seed};
    std::vector<Block> blocks(alive);
    auto fill = [&](Block &block) {
        block.size = random_size(random);
        block.start = static_cast<char *>(Heap::take(block.size));
        block.start[0] = 1;
    };
    for (Block &block : blocks) fill(block);
    for (int i = 0; i < count; i++) {
        Block &block = blocks[random() % alive];
        Heap::give(block.start, block.size);
        fill(block);
    }
    for (Block &block : blocks) Heap::give(block.start, block.size);
}

template <class Heap> double nanoseconds_each(int threads)
{
    constexpr int alive = 100'000, count = 1'000'000, rounds = 5;
    double best = 1e9;
    for (int round = 0; round < rounds; round++) {
        auto start = std::chrono::steady_clock::now();
        std::vector<std::thread> workers;
        for (int i = 0; i < threads; i++)
            workers.emplace_back(replace_blocks<Heap>, alive / threads, count / threads, i + 1);
        for (std::thread &worker : workers) worker.join();
        std::chrono::duration<double, std::nano> spent = std::chrono::steady_clock::now() - start;
        best = std::min(best, spent.count() / count);
    }
    return best;
}

} // namespace

int main()
{
    for (int threads : {1, 4}) {
        double library = nanoseconds_each<Library>(threads);
        double sized = nanoseconds_each<Sized>(threads),
               process = nanoseconds_each<Process>(threads);
        printf("%d thread(s): C library %.0f ns, g_mem_alloc/g_mem_free %.0f ns, ratio %.2f, "
               "malloc/free %.0f ns, ratio %.2f (aim 3, accept 8)\n",
               threads, library, sized, sized / library, process, process / library);
    }
}
