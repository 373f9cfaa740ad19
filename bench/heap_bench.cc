// The kernel heap against the C library's, for what client programs do with memory all day.
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

#include "measure.hh"
#include "zolpa/kernel/memory.h"

extern "C" void *__libc_malloc(size_t size);
extern "C" void *__libc_calloc(size_t count, size_t size);
extern "C" void *__libc_realloc(void *block, size_t size);
extern "C" void __libc_free(void *block);

namespace
{

// So that the compiler neither leaves a block out, nor merges what is done with it.
template <class Value> Value used(Value value)
{
    asm volatile("" : "+r"(value) : : "memory");
    return value;
}

struct Process {
    static void *take(size_t size) { return used(malloc(size)); }
    static void *take_cleared(size_t size) { return used(calloc(1, size)); }
    static void *resize(void *block, size_t size) { return used(realloc(block, size)); }
    static void give(void *block, size_t) { free(used(block)); }
};

struct Library {
    static void *take(size_t size) { return used(__libc_malloc(size)); }
    static void *take_cleared(size_t size) { return used(__libc_calloc(1, size)); }
    static void *resize(void *block, size_t size) { return used(__libc_realloc(block, size)); }
    static void give(void *block, size_t) { __libc_free(used(block)); }
};

struct Sized : Process {
    static void *take(size_t size) { return g_mem_alloc(long(size)); }
    static void give(void *block, size_t size) { g_mem_free(block, long(size)); }
};

// For the containers of the standard library.
template <class Heap, class Type> struct Allocator {
    using value_type = Type;
    template <class Other> struct rebind {
        using other = Allocator<Heap, Other>;
    };
    Allocator() = default;
    template <class Other> Allocator(const Allocator<Heap, Other> &) {}
    Type *allocate(size_t n) { return static_cast<Type *>(Heap::take(n * sizeof(Type))); }
    void deallocate(Type *block, size_t n) { Heap::give(block, n * sizeof(Type)); }
    bool operator==(const Allocator &) const { return true; }
};
template <class Heap, class Type> using Vector = std::vector<Type, Allocator<Heap, Type>>;

// ---- the work

struct LongVector {
    template <class Heap> static void run()
    {
        for (int i = 0; i < 10; i++) used(Vector<Heap, double>(1'000'000).data());
    }
};

struct GrowingVectors {
    template <class Heap> static void run()
    {
        for (int i = 0; i < 100; i++) {
            Vector<Heap, double> numbers;
            for (int k = 0; k < 10'000; k++) numbers.push_back(k);
            used(numbers.data());
        }
    }
};

struct ClearedBlock {
    template <class Heap> static void run()
    {
        constexpr size_t size = 8 << 20;
        for (int i = 0; i < 10; i++) Heap::give(Heap::take_cleared(size), size);
    }
};

struct GrowingArray {
    template <class Heap> static void run()
    {
        constexpr size_t step = 4096, most = 64 << 20;
        char *block = nullptr;
        for (size_t size = step; size <= most; size += step) {
            block = static_cast<char *>(Heap::resize(block, size));
            memset(block + size - step, 1, step);
        }
        Heap::give(block, most);
    }
};

struct MapOfStrings {
    template <class Heap> static void run()
    {
        using String = std::basic_string<char, std::char_traits<char>, Allocator<Heap, char>>;
        struct Hash {
            size_t operator()(const String &text) const
            {
                return std::hash<std::string_view>()({text.data(), text.size()});
            }
        };
        std::unordered_map<String, int, Hash, std::equal_to<String>,
                           Allocator<Heap, std::pair<const String, int>>>
            map;
        char name[40];
        for (int i = 0; i < 1'000'000; i++) {
            snprintf(name, sizeof name, "the name of thing number %d", i);
            map[name] = i;
        }
    }
};

template <class Work, int count> struct Threads {
    template <class Heap> static void run()
    {
        std::vector<std::thread> threads;
        for (int i = 0; i < count; i++)
            threads.emplace_back(Work::template run<Heap>, count, i + 1);
        for (std::thread &thread : threads) thread.join();
    }
};

struct FilledBlocks {
    template <class Heap> static void run(int threads, unsigned long)
    {
        constexpr size_t size = 65536;
        for (int i = 0; i < 20'000 / threads; i++)
            Heap::give(used(memset(Heap::take(size), i, size)), size);
    }
};

struct Random {
    unsigned long state;
    unsigned operator()()
    {
        state = state * 6364136223846793005 + 1442695040888963407;
        return state >> 33;
    }
};

// Random replacements among 100,000. Three quarters have up to 128 bytes, the others up to 4 KB.
struct SmallBlocks {
    template <class Heap> static void run(int threads, unsigned long seed)
    {
        struct Block {
            char *start;
            size_t size;
        };
        Random random = {seed};
        std::vector<Block> blocks(100'000 / threads);
        const auto fill = [&](Block &block) {
            block.size = random() % 4 ? 1 + random() % 128 : 1 + random() % 4096;
            block.start = static_cast<char *>(Heap::take(block.size));
            block.start[0] = 1;
        };
        for (Block &block : blocks) fill(block);
        for (int i = 0; i < 1'000'000 / threads; i++) {
            Block &block = blocks[random() % blocks.size()];
            Heap::give(block.start, block.size);
            fill(block);
        }
        for (Block &block : blocks) Heap::give(block.start, block.size);
    }
};

// As local variables come and go.
struct ShortLivedBlocks {
    template <class Heap> static void run(int threads, unsigned long)
    {
        char *blocks[64];
        const auto size = [](int i) { return size_t(1 + i * 37 % 300); };
        for (int round = 0; round < 20'000 / threads; round++) {
            for (int i = 0; i < 64; i++) {
                blocks[i] = static_cast<char *>(Heap::take(size(i)));
                blocks[i][0] = 1;
            }
            for (int i = 0; i < 64; i++) Heap::give(blocks[i], size(i));
        }
    }
};

template <class Work, class Ours = Process> void compare(const char *what, int runs = 10)
{
    const Seconds took = in_turns(runs, Work::template run<Ours>, Work::template run<Library>);
    print_ratio(what, took, "C library", {1.5, 3});
}

} // namespace

int main()
{
    compare<LongVector>("10 vectors of a million numbers, made and freed", 30);
    compare<GrowingVectors>("100 vectors that grow to 10,000 numbers", 30);
    compare<ClearedBlock>("10 cleared blocks of 8 MB", 30);
    compare<GrowingArray>("an array that grows to 64 MB");
    compare<MapOfStrings>("a map of a million strings", 5);
    compare<Threads<FilledBlocks, 1>>("20,000 blocks of 64 KB, filled");
    compare<Threads<FilledBlocks, 4>>("the same by 4 threads");
    compare<Threads<SmallBlocks, 1>>("a million small blocks, replaced at random");
    compare<Threads<SmallBlocks, 4>>("the same by 4 threads");
    compare<Threads<SmallBlocks, 1>, Sized>("the same by g_mem_alloc and g_mem_free");
    compare<Threads<ShortLivedBlocks, 1>>("a million short-lived blocks");
    compare<Threads<ShortLivedBlocks, 4>>("the same by 4 threads");
}
