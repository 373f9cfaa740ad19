// Sized allocation: what a block holds, partial frees, and the reports of misuse.
#include <cstring>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "kernel/memory/heap.hh"
#include "printed.hh"
#include "zolpa/kernel/error.h"
#include "zolpa/kernel/memory.h"

namespace
{

std::string bytes(const void *block, size_t size)
{
    return {static_cast<const char *>(block), size};
}

std::string fresh(size_t size)
{
    return std::string(size, '\xDA');
}

bool is_block(const void *start, long size)
{
    void *base;
    long recorded;
    return g_get_mem_block_info(start, &base, &recorded) && base == start && recorded == size;
}

std::string text(const char *format, auto... values)
{
    char buffer[300];
    snprintf(buffer, sizeof buffer, format, values...);
    return buffer;
}

const std::string bad_usage = "ZOLPA: Bad usage of memory manager.\n\t";

} // namespace

TEST(Memory, BlocksAreAsLongAsAskedForAndStartAlignedAndMarked)
{
    long before = g_get_memory_manager_used_size();
    std::vector<std::pair<char *, long>> blocks;
    for (long size : {1, 5, 16, 17, 128, 129, 1000, 4097, 32768, 32769, 100'000, 3'000'000}) {
        char *block = static_cast<char *>(g_mem_alloc(size));
        ASSERT_TRUE(block);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
        EXPECT_EQ(bytes(block, size), fresh(size));
        EXPECT_TRUE(is_block(block, size));
        void *base;
        EXPECT_TRUE(g_get_mem_block_info(block + size - 1, &base, nullptr));
        EXPECT_EQ(base, block);
        g_get_mem_block_info(block + size, &base, nullptr);
        EXPECT_NE(base, block);
        blocks.emplace_back(block, size);
    }
    for (auto [block, size] : blocks) g_mem_free(block, size);
    for (auto [block, size] : blocks) EXPECT_FALSE(is_block(block, size));
    std::vector<std::pair<char *, long>>().swap(blocks);
    EXPECT_EQ(g_get_memory_manager_used_size(), before);
}

TEST(Memory, PartsOfABlockAreFreedAndTheRestStaysAllocated)
{
    for (long size : {12L, 90'000L, 4'800'000L}) {
        long before = g_get_memory_manager_used_size(), third = size / 3;
        char *block = static_cast<char *>(g_mem_alloc(size));
        block[0] = 'a';
        block[size - 1] = 'z';
        g_mem_free(block + third, third);
        EXPECT_TRUE(is_block(block, third));
        EXPECT_FALSE(g_get_mem_block_info(block + third, nullptr, nullptr));
        EXPECT_TRUE(is_block(block + 2 * third, third));
        EXPECT_EQ(g_get_memory_manager_used_size(), before + 2 * third);
        char *grown = static_cast<char *>(g_mem_realloc(block + 2 * third, third, size));
        EXPECT_EQ(grown[third - 1], 'z');
        EXPECT_EQ(bytes(grown + third, third), fresh(third));
        EXPECT_EQ(block[0], 'a');
        g_mem_free(block, 2); // the front
        EXPECT_TRUE(is_block(block + 2, third - 2));
        g_mem_free(block + third - 1, 1); // the end
        g_mem_free(block + 2, MEM_UNKNOWN_SIZE);
        g_mem_free(grown, size);
        EXPECT_EQ(g_get_memory_manager_used_size(), before);
    }
}

TEST(Memory, ResizesKeepWhatBothSizesShare)
{
    char *block = nullptr;
    long size = 0;
    for (long next : {10, 16, 100, 40'000, 70'000, 4'000'000, 50'000, 90, 4, 2000, 3}) {
        long kept = std::min(size, next);
        for (long i = 0; i < size; i++) block[i] = i % 101;
        block = static_cast<char *>(g_mem_realloc(block, next % 4 ? MEM_UNKNOWN_SIZE : size, next));
        ASSERT_TRUE(is_block(block, next));
        for (long i = 0; i < kept; i++) ASSERT_EQ(block[i], i % 101);
        ASSERT_EQ(bytes(block + kept, next - kept), fresh(next - kept));
        size = next;
    }
    EXPECT_EQ(g_mem_realloc(block, size, 0), nullptr);
    EXPECT_FALSE(is_block(block, size));
    EXPECT_EQ(printed(2, [] { EXPECT_EQ(g_mem_realloc(nullptr, 0, 0), nullptr); }), "");
}

TEST(Memory, MisuseIsReportedAndRefused)
{
    char *block = static_cast<char *>(g_mem_alloc(12));
    char *freed = static_cast<char *>(g_mem_alloc(20'000));
    int outside = 0;
    g_mem_free(freed, 20'000);
    const struct {
        void (*misuse)(char *block, char *freed, int *outside);
        std::string report;
    } cases[] = {
        {[](char *, char *, int *) { EXPECT_FALSE(g_mem_alloc(-1)); },
         "g_mem_alloc: invalid size 4294967295\n"},
        {[](char *, char *, int *) { EXPECT_FALSE(g_mem_alloc(0)); }, "Try to allocate 0 bytes.\n"},
        {[](char *b, char *, int *) { g_mem_free(b, -2); },
         text("g_mem_free: invalid size 4294967294 for block %p\n", block)},
        {[](char *b, char *, int *) { g_mem_free(b, 0); }, "Try to free 0 bytes.\n"},
        {[](char *, char *f, int *) { g_mem_free(f, 20'000); },
         text("Try to free unallocated block addr=%p, size=20000.\n", freed)},
        {[](char *, char *, int *o) { g_mem_free(o, 4); },
         text("Try to free unallocated block addr=%p, size=4.\n", &outside)},
        {[](char *b, char *, int *) { g_mem_free(b + 4, 9); },
         text("Freed block (addr=%p, size=9) bigger than\n\tallocated block (addr=%p, size=12).\n",
              block + 4, block)},
        {[](char *b, char *, int *) { EXPECT_FALSE(g_mem_realloc(b, -3, 4)); },
         text("mem_realloc: invalid size 4294967293 for block %p\n", block)},
        {[](char *b, char *, int *) { EXPECT_FALSE(g_mem_realloc(b, 12, -3)); },
         text("mem_realloc: invalid new size 4294967293 for block %p\n", block)},
        {[](char *, char *f, int *) { EXPECT_FALSE(g_mem_realloc(f, 20'000, 50)); },
         text("Try to realloc unallocated block addr=%p size=50.\n", freed)},
        {[](char *b, char *, int *) { EXPECT_FALSE(g_mem_realloc(b + 2, 10, 50)); },
         text("Try to realloc %p newsize=50, real addr=%p size=12.\n", block + 2, block)},
        {[](char *b, char *, int *) { EXPECT_FALSE(g_mem_realloc(b, 8, 50)); },
         text("Size check failed: ptr %p, given=8, real=12, newsize=50.\n", block)},
        {[](char *, char *, int *) { EXPECT_FALSE(g_mem_realloc(nullptr, 8, 50)); },
         "Size check failed: ptr (nil), given=8, real=0, newsize=50.\n"},
    };
    memcpy(block, "hello, world", 12);
    for (const auto &[misuse, report] : cases)
        EXPECT_EQ(printed(2, [&] { misuse(block, freed, &outside); }), bad_usage + report);
    EXPECT_EQ(printed(2, [] { g_mem_free(nullptr, 7); }),
              "Trying to free NULL pointer with size 7.\n");
    EXPECT_TRUE(is_block(block, 12));
    EXPECT_EQ(bytes(block, 12), "hello, world");
    g_mem_free(block, 12);
}

TEST(Memory, StringsFillTheirBlocks)
{
    auto expect = [](char *string, const char *text) {
        EXPECT_STREQ(string, text);
        EXPECT_TRUE(is_block(string, strlen(text) + 1));
        return string;
    };
    char *string = expect(g_strdup(nullptr), "");
    string = expect(g_strchange(string, "abcdef"), "abcdef");
    string = expect(g_strchange(string, string + 2), "cdef");
    string = expect(g_strcat(string, "gh"), "cdefgh");
    EXPECT_EQ(g_strcut(string, 7), string);
    string = expect(g_strcut(string, 3), "cde");
    std::string doubled = string;
    for (int i = 0; i < 8; i++) // whether it grows in place or moves
        string = expect(g_strcat(string, string + 1), (doubled += doubled.substr(1)).c_str());
    EXPECT_EQ(g_strfree(string), nullptr);
    g_strfree(expect(g_strcat(nullptr, "ab"), "ab"));
    g_strfree(expect(g_strchange(nullptr, nullptr), ""));
    EXPECT_TRUE(g_strempty(nullptr) && g_strempty("") && !g_strempty("a"));
}

TEST(Memory, PointerArraysGrowCleared)
{
    int number = 0;
    int **array = int_p_alloc(2);
    EXPECT_TRUE(!array[0] && !array[1]);
    array[0] = array[1] = &number;
    array = int_p_realloc(array, 2, 5);
    EXPECT_TRUE(array[1] == &number && !array[2] && !array[4]);
    array = int_p_realloc(array, MEM_UNKNOWN_SIZE, 40);
    EXPECT_TRUE(array[1] == &number && !array[5] && !array[39]);
    EXPECT_EQ(int_p_free(array, 40), nullptr);
    EXPECT_FALSE(vec3_alloc(1L << 61));
}

TEST(Memory, SmartResizesKeepOnlyTheUsedEntries)
{
    int *array = int_alloc(10);
    for (int i = 0; i < 10; i++) array[i] = i;
    array = g_smart_int_realloc(array, 3, 10, 20);
    EXPECT_TRUE(is_block(array, 20 * sizeof(int)));
    EXPECT_EQ(array[2], 2);
    EXPECT_EQ(bytes(array + 3, 17 * sizeof(int)), fresh(17 * sizeof(int)));
    EXPECT_FALSE(g_smart_int_realloc(array, 0, 20, 1L << 58)); // more than there is
    EXPECT_TRUE(is_block(array, 20 * sizeof(int)));
    array = g_smart_int_realloc(array, 0, 20, 30);
    EXPECT_EQ(printed(2, [&] { array = g_smart_int_realloc(array, 32, 30, 31); }),
              "g_smart_mem_realloc: number > max_number\n"
              "g_smart_mem_realloc: number > new_max_number\n");
    int_free(array, 31);
}

TEST(Memory, Wildcards)
{
    const struct {
        const char *pattern, *text;
        int matches;
    } cases[] = {
        {"*.gso", "x.gso", 1},
        {"*.gso", ".gso", 1},
        {"a?c", "ac", 0},
        {"[^a-c]x", "dx", 1},
        {"[^a-c]x", "bx", 0},
        {"[a-]", "a", 0},
        {"[a-]", "-", 0},
        {"a*", "a", 1},
        {"", "", 1},
        {"", "a", 0},
        {nullptr, nullptr, 1},
        {"[a-c-e]", "e", 0},
        {"[c-a]", "c", 1},
        {"[c-a]", "b", 0},
        {"[\\]x]", "]", 1},
        {"[abc", "a", 0},
        {"*[0-9].p?", "a1b22.ps", 1},
        {"[a]", "", 0},
        {"*a*b*c", "abcabd", 0},
        {"[\xe0-\xff]", "\xe4", 1},
        {"[a\\", "a", 0},
    };
    for (const auto &[pattern, text, matches] : cases)
        EXPECT_EQ(g_wildcard_match(pattern, text), matches) << pattern << " " << text;
}

TEST(Memory, WhatIsSetAsideServesSmallBlocksThatThereIsNoMemoryFor)
{
    using namespace zl::heap;
    auto take_without_memory = [](long size) {
        failing_allocation = 1;
        void *block = g_mem_alloc(size);
        if (block) g_mem_free(block, size);
        return block != nullptr;
    };
    if (take_without_memory(1000)) GTEST_SKIP() << "this heap cannot be made to fail";
    ASSERT_TRUE(set_aside(1 << 20));
    EXPECT_FALSE(take_without_memory(1 << 20)); // leaves it to others
    EXPECT_TRUE(take_without_memory(1000));
    EXPECT_FALSE(take_without_memory(1000)); // it is used up
}
