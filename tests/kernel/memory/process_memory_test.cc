// The allocation functions of the process, which the kernel heap answers, and what it shows of
// itself. In builds that leave malloc alone there is nothing to test.
#include <atomic>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <gtest/gtest.h>
#include <malloc.h>
#include <map>
#include <regex.h>
#include <sstream>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

#include "zolpa/kernel/memory.h"

#pragma weak recalloc // missing when malloc is left alone

namespace
{

// Keeps the compiler from leaving out what it knows about malloc.
template <class Type> Type hidden(Type value)
{
    asm volatile("" : "+r"(value));
    return value;
}

class ProcessMemory : public testing::Test
{
    void SetUp() override
    {
        void *block = hidden(malloc(1));
        bool own = g_get_mem_block_info(block, nullptr, nullptr);
        free(block);
        if (!own) GTEST_SKIP();
    }
};

bool reads(const char *memory, int value, size_t size)
{
    return std::all_of(memory, memory + size,
                       [&](char c) { return c == static_cast<char>(value); });
}

long resident_bytes()
{
    long pages, resident;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return resident * getpagesize();
}

} // namespace

TEST_F(ProcessMemory, AllocationFunctionsKeepTheirPromises)
{
    char *block = static_cast<char *>(hidden(calloc(2, 5)));
    EXPECT_TRUE(reads(block, 0, 10));
    EXPECT_EQ(malloc_usable_size(block), 10u);
    memset(block, 'x', 10);
    block = static_cast<char *>(recalloc(block, 4, 5));
    EXPECT_TRUE(reads(block, 'x', 10) && reads(block + 10, 0, 10));
    for (size_t size : {100'000, 1'500'000, 9'000'000, 30'000'000}) {
        void *in_the_way = hidden(malloc(1'000'000));
        block = static_cast<char *>(realloc(block, size));
        EXPECT_TRUE(reads(block, 'x', 10) && reads(block + 20, 0xDA, size - 20));
        free(in_the_way);
    }
    EXPECT_EQ(realloc(block, 0), nullptr);

    for (size_t alignment = 4; alignment <= 1 << 20; alignment *= 2)
        for (size_t size : {0, 100, 40'000}) {
            void *aligned = memalign(alignment, size);
            EXPECT_EQ(reinterpret_cast<uintptr_t>(aligned) % alignment, 0u);
            EXPECT_EQ(malloc_usable_size(aligned), size);
            free(aligned);
        }
    for (size_t alignment : {0, 1, 3, 6}) EXPECT_EQ(memalign(hidden(alignment), 100), nullptr);
    void *aligned;
    EXPECT_EQ(posix_memalign(&aligned, hidden(4), 100), EINVAL);

    size_t half = hidden(SIZE_MAX / 2);
    for (void *none : {malloc(half), calloc(half, 4), reallocarray(nullptr, half, 4),
                       recalloc(nullptr, half, 4), memalign(64, half), pvalloc(2 * half + 1)}) {
        EXPECT_EQ(none, nullptr);
        EXPECT_EQ(errno, ENOMEM);
    }
}

// The C library's own regular expressions allocate 0 bytes, and fail when they get NULL.
TEST_F(ProcessMemory, NothingIsAllocatedAsABlockWithoutBytes)
{
    void *first = hidden(malloc(0)), *second = hidden(calloc(0, 4));
    EXPECT_TRUE(first && second && first != second);
    free(first);
    free(second);
    regex_t expression;
    ASSERT_EQ(regcomp(&expression, "^$", REG_EXTENDED), 0);
    regfree(&expression);
}

TEST_F(ProcessMemory, WritesIntoFreedMemoryAreReported)
{
    for (long size : {20'000, 900'000}) {
        char *block = static_cast<char *>(g_mem_alloc(size));
        g_mem_free(block, size);
        hidden(block)[7] = 'x';
        testing::internal::CaptureStderr();
        std::vector<void *> taken; // until the freed memory is in use again
        while (taken.empty() || taken.back() != block) taken.push_back(g_mem_alloc(size));
        char report[200];
        snprintf(report, sizeof report,
                 "ZOLPA: Bad usage of memory manager.\n"
                 "\tfree memory has been overwritten since last access at %p\n",
                 block + 7);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), report);
        for (void *one : taken) g_mem_free(one, size);
    }
}

// The OpenGL driver does it, and has got away with it in the C library's heap.
TEST_F(ProcessMemory, AFewBytesBehindABlockAreForgiven)
{
    testing::internal::CaptureStderr();
    for (size_t size : {8, 16, 120, 128, 256, 1024, 4096, 32768, 65536, 262144, 1 << 20}) {
        char *blocks[40];
        for (char *&block : blocks) block = static_cast<char *>(hidden(malloc(size)));
        for (int i = 0; i < 40; i += 2) free(blocks[i]);
        for (int i = 1; i < 40; i += 2) memset(blocks[i] + size, 'x', 8);
        for (int i = 0; i < 40; i += 2) blocks[i] = static_cast<char *>(hidden(calloc(1, size)));
        for (int i = 0; i < 40; i += 2) EXPECT_TRUE(reads(blocks[i], 0, size)) << size;
        for (char *block : blocks) free(block);
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(ProcessMemory, MuchFreedMemoryGoesBackToTheSystem)
{
    constexpr size_t size = 200 << 20, part = 20'000;
    const long before = resident_bytes(), taken = before + size * 8 / 10;
    const long kept = before + size * 6 / 10; // the heap keeps half of the most that there was
    char *block = static_cast<char *>(hidden(malloc(size)));
    EXPECT_GT(resident_bytes(), taken);
    free(block);
    EXPECT_LT(resident_bytes(), kept);

    std::vector<void *> parts(size / part);
    for (void *&one : parts) one = hidden(malloc(part));
    EXPECT_GT(resident_bytes(), taken);
    for (void *one : parts) free(one);
    EXPECT_LT(resident_bytes(), kept);
}

TEST_F(ProcessMemory, ThreadsTakeOverWhatThoseBeforeThemLeft)
{
    const auto run_thread = [] {
        std::thread([] {
            std::vector<void *> blocks(1000);
            for (size_t i = 0; i < blocks.size(); i++) blocks[i] = hidden(malloc(16 << i % 7));
            for (void *block : blocks) free(block);
        }).join();
    };
    run_thread();
    const long before = resident_bytes();
    for (int i = 0; i < 200; i++) run_thread();
    EXPECT_LT(resident_bytes(), before + (10 << 20));
}

// Runs the work in a process of its own with little memory and this input. Answers its errors.
template <class Work> static std::string run_short_of_memory(const std::string &input, Work work)
{
    int to_child[2], from_child[2];
    EXPECT_TRUE(pipe(to_child) == 0 && pipe(from_child) == 0);
    pid_t child = fork();
    if (child == 0) {
        dup2(to_child[0], STDIN_FILENO);
        dup2(from_child[1], STDERR_FILENO);
        close(to_child[1]);
        rlimit little = {1 << 20, 1 << 20};
        setrlimit(RLIMIT_AS, &little);
        alarm(10);
        _exit(work() ? 0 : 1);
    }
    EXPECT_EQ(write(to_child[1], input.data(), input.size()), ssize_t(input.size()));
    for (int end : {to_child[0], to_child[1], from_child[1]}) close(end);
    std::string errors;
    char buffer[1000];
    for (ssize_t count; (count = read(from_child[0], buffer, sizeof buffer)) > 0;)
        errors.append(buffer, count);
    close(from_child[0]);
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    return errors;
}

TEST_F(ProcessMemory, TheUserDecidesWhenMemoryIsShort)
{
    constexpr long size = (1L << 30) - 100; // the system gives whole pages
    auto fails_twice = [] { return !g_mem_alloc(size) && !g_mem_alloc(size); };
    EXPECT_EQ(run_short_of_memory("", fails_twice), "");
    g_mem_wait_for_mem = 1;
    const std::string report =
        "ZOLPA: out of memory, failed to allocate 1073741824 bytes from operating system.\n";
    const std::string question = "       r)etry, w)ait, return n)ULL or t)erminate? ";
    std::string asked = report + question;
    EXPECT_EQ(run_short_of_memory("x\nr\nN\n", fails_twice), asked + question + asked);
    EXPECT_EQ(run_short_of_memory("n\n", fails_twice), asked + asked); // then the input ends
    g_mem_wait_for_mem = 0;
}

TEST_F(ProcessMemory, ForksWhileThreadsAllocate)
{
    std::atomic<bool> stop = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++)
        threads.emplace_back([&] {
            for (size_t size = 1; !stop; size = size * 7 % 99'991) free(hidden(malloc(size)));
        });
    for (int i = 0; i < 30; i++) {
        pid_t child = fork();
        if (child == 0) {
            alarm(10);
            for (size_t size = 1; size < 200'000; size += size / 2 + 1) free(hidden(malloc(size)));
            _exit(0);
        }
        int status;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        EXPECT_EQ(status, 0);
    }
    stop = true;
    for (std::thread &thread : threads) thread.join();
}

TEST_F(ProcessMemory, DumpsShowEveryBlockAndEveryFreeRangeOnce)
{
    char folder[] = "/tmp/zl-dump-XXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    ASSERT_EQ(chdir(folder), 0);
    char *tiny = static_cast<char *>(g_mem_alloc(1)), *parts = static_cast<char *>(g_mem_alloc(30));
    g_mem_free(parts + 10, 4);
    long used = g_get_memory_manager_used_size();
    g_mem_log_usage_map();

    std::ifstream dump("memory.dump");
    std::map<unsigned long, std::pair<unsigned long, char>> entries;
    unsigned long last_end = 0, used_in_dump = 0;
    for (std::string line; std::getline(dump, line);) {
        unsigned long from, to, size;
        char kind = ' ';
        if (sscanf(line.c_str(), "%lx-%lx %lu %c", &from, &to, &size, &kind) < 3) continue;
        EXPECT_EQ(to - from, size);
        if (kind != 'M') {
            EXPECT_GE(from, last_end) << line;
            last_end = to;
        }
        if (kind == ' ') used_in_dump += size;
        entries[from] = {size, kind};
    }
    auto entry = [&](char *start) { return entries[reinterpret_cast<uintptr_t>(start)]; };
    EXPECT_EQ(entry(tiny), std::pair(1ul, ' '));
    EXPECT_EQ(entry(parts), std::pair(10ul, ' '));
    EXPECT_EQ(entry(parts + 10), std::pair(4ul, 'F'));
    EXPECT_EQ(entry(parts + 14), std::pair(16ul, ' '));
    EXPECT_NEAR(used_in_dump, used, 20'000); // the two open files have buffers

    std::stringstream sizes;
    sizes << std::ifstream("sizes.dump").rdbuf();
    EXPECT_NE(sizes.str().find("\n\t0x"), std::string::npos);
    g_mem_free(tiny, 1);
    g_mem_free(parts, 10);
    g_mem_free(parts + 14, 16);
    unlink("memory.dump");
    unlink("sizes.dump");
    rmdir(folder);
}
