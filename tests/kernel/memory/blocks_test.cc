// Trees, heaps, block managers, the string pool and the stack of chunks.
#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>
#include <random>
#include <string>
#include <vector>

#include "zolpa/kernel/blocks.h"
#include "zolpa/kernel/memory.h"

namespace
{

// Checks links, order and balances. Answers the height.
int check_tree(const AVL_NODE *node, const AVL_NODE *parent, unsigned long low, unsigned long high)
{
    if (!node) return 0;
    EXPECT_EQ(node->parent, parent);
    EXPECT_TRUE(low <= node->key && node->key <= high);
    int left = check_tree(node->left, node, low, node->key);
    int right = check_tree(node->right, node, node->key, high);
    EXPECT_EQ(node->balance, right - left);
    EXPECT_LE(std::abs(right - left), 1);
    return std::max(left, right) + 1;
}

// Answers the number of entries.
int check_heap(const AVL_NODE *node, const AVL_NODE *parent)
{
    if (!node) return 0;
    EXPECT_EQ(node->parent, parent);
    EXPECT_TRUE(!parent || node->key >= parent->key);
    int left = check_heap(node->left, node), right = check_heap(node->right, node);
    EXPECT_EQ(node->balance, right - left);
    return left + right + 1;
}

template <class Work> std::string output_of(Work work)
{
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    work();
    std::string errors = testing::internal::GetCapturedStderr();
    return errors + testing::internal::GetCapturedStdout();
}

bool contains(const std::string &text, const char *part)
{
    return text.find(part) != std::string::npos;
}

} // namespace

TEST(Trees, StayBalancedAndFindNeighbours)
{
    AVL_NODE *root = nullptr;
    std::vector<AVL_NODE> nodes(300);
    for (size_t i = 0; i < nodes.size(); i++) {
        nodes[i].key = 10 * (i / 2); // every key twice
        g_insert_node(&root, &nodes[i]);
        check_tree(root, nullptr, 0, ULONG_MAX);
    }
    EXPECT_EQ(g_search_node(&root, 15, 0), nullptr);
    EXPECT_EQ(g_search_node(&root, 15, -1)->key, 10u);
    EXPECT_EQ(g_search_node(&root, 15, 1)->key, 20u);
    for (int mode : {-1, 0, 1}) EXPECT_EQ(g_search_node(&root, 20, mode)->key, 20u);
    EXPECT_EQ(g_search_node(&root, 20, 2), nullptr);
    EXPECT_EQ(g_search_node(&root, 1491, 1), nullptr);

    std::vector<AVL_NODE *> order;
    for (AVL_NODE &node : nodes) order.push_back(&node);
    std::shuffle(order.begin(), order.end(), std::minstd_rand(1));
    for (AVL_NODE *node : order) {
        g_remove_node(&root, node);
        check_tree(root, nullptr, 0, ULONG_MAX);
    }
    EXPECT_EQ(root, nullptr);
    EXPECT_EQ(g_search_node(&root, 0, 1), nullptr);
}

TEST(Trees, TheLeftNeighbourReplacesABalancedRoot)
{
    AVL_NODE *root = nullptr, nodes[3] = {};
    for (int i : {1, 0, 2}) {
        nodes[i].key = i;
        g_insert_node(&root, &nodes[i]);
    }
    g_remove_node(&root, &nodes[1]);
    EXPECT_EQ(root, &nodes[0]);
    g_remove_node(&root, nullptr);
}

TEST(Heaps, KeepTheSmallestKeyAtTheRoot)
{
    AVL_NODE *root = nullptr;
    std::vector<AVL_NODE> nodes(300);
    std::minstd_rand random(1);
    for (AVL_NODE &node : nodes) {
        node.key = random() % 100;
        g_min_heap_insert(&root, &node);
    }
    EXPECT_EQ(check_heap(root, nullptr), 300);
    for (int left = 299; left >= 0; left--) {
        AVL_NODE *node = left % 2 ? root : root->left ? root->left : root;
        g_min_heap_delete(&root, node);
        ASSERT_EQ(check_heap(root, nullptr), left);
    }
    EXPECT_EQ(root, nullptr);
}

TEST(Heaps, EqualKeysKeepTheirOrder)
{
    AVL_NODE *root = nullptr, nodes[3] = {};
    for (AVL_NODE &node : nodes) {
        node.key = 7;
        g_min_heap_insert(&root, &node);
    }
    EXPECT_TRUE(root == &nodes[0] && root->right == &nodes[1] && root->left == &nodes[2]);
    EXPECT_EQ(output_of([&] { g_min_heap_print(root, 0, stderr); }),
              "    -\n  7        0\n    -\n7        0\n    -\n  7        0\n    -\n");
    g_min_heap_delete(&root, root);
    EXPECT_EQ(root, &nodes[2]);
}

TEST(BlockManagers, HandOutTheBlocksOfAChunk)
{
    long before = g_get_memory_manager_used_size();
    BMM *manager = g_bmm_new(10, 4);
    char *blocks[5];
    for (char *&block : blocks) {
        block = static_cast<char *>(g_bmm_alloc(manager));
        EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
        memset(block, 'x', 10);
    }
    // The last block of the chunk comes first; the fifth lies in another chunk.
    EXPECT_TRUE(blocks[1] < blocks[2] && blocks[2] < blocks[3] && blocks[3] < blocks[0]);
    EXPECT_EQ(blocks[0] - blocks[3], blocks[2] - blocks[1]);
    EXPECT_FALSE(g_bmm_is_empty(manager));
    for (char *block : blocks) g_bmm_free(manager, block);
    EXPECT_TRUE(g_bmm_is_empty(manager));
    EXPECT_GT(g_get_memory_manager_used_size(), before + 4 * 10); // one chunk stays
    g_bmm_shrink(manager);
    EXPECT_TRUE(g_bmm_is_empty(manager));
    EXPECT_TRUE(g_bmm_alloc(manager));
    EXPECT_GT(g_bmm_raise_num(manager, 100), 1000u);
    g_bmm_free_all(manager);
    EXPECT_TRUE(g_bmm_is_empty(manager));
    g_bmm_destroy(manager);
    EXPECT_EQ(g_get_memory_manager_used_size(), before);
}

TEST(BlockManagers, RefuseWhatIsNotTheirs)
{
    BMM *small = g_bmm_new(24, 8), *large = g_bmm_new(100, 8);
    char *block = static_cast<char *>(g_bmm_alloc(small));
    EXPECT_TRUE(contains(output_of([&] { g_bmm_free(large, block); }), "base node mcb error"));
    EXPECT_TRUE(contains(output_of([&] { g_bmm_free(small, block + 2); }), "not aligned"));
    EXPECT_TRUE(contains(output_of([&] { g_bmm_free(small, nullptr); }), "can't free NULL ptr"));
    EXPECT_TRUE(contains(output_of([&] { g_bmm_alloc(nullptr); }), "main magic failed"));
    EXPECT_TRUE(contains(output_of([&] { g_bmm_new(8, 1); }), "num > 1 required"));
    EXPECT_TRUE(contains(output_of([&] { g_bmm_new(0, 8); }), "size > 0 required"));
    EXPECT_FALSE(g_bmm_is_empty(small));
    g_bmm_free(small, block);
    EXPECT_TRUE(contains(output_of([&] { g_bmm_free(small, block); }), "can't find base node"));
    EXPECT_TRUE(g_bmm_is_empty(small));
    g_bmm_destroy(small);
    g_bmm_destroy(large);
}

TEST(BlockManagers, AreSharedBySize)
{
    BMM *manager = g_bmm_get_std(1);
    EXPECT_TRUE(manager && manager == g_bmm_get_std(4) && manager != g_bmm_get_std(24));
    EXPECT_EQ(g_bmm_get_std(189), g_bmm_get_std(192));
    EXPECT_TRUE(contains(output_of([&] { g_bmm_destroy(manager); }), "can't destroy standard mm"));
    EXPECT_TRUE(contains(output_of([] { g_bmm_get_std(0); }), "size <= 0 not allowed"));

    BMM *indexed = g_bmm_get_ma_std(21);
    EXPECT_EQ(g_bmm_get_ma_std(192), nullptr);
    std::vector<void *> blocks(100);
    for (void *&block : blocks) block = g_bmm_alloc(indexed);
    for (void *block : blocks) EXPECT_EQ(g_bmm_get_ma_std_size(block, 100), 21);
    void *other = g_bmm_alloc(manager);
    EXPECT_EQ(g_bmm_get_ma_std_size(other, 100), 0);
    EXPECT_EQ(g_bmm_get_ma_std_size(nullptr, 100), 0);
    g_bmm_free(manager, other);
    for (void *block : blocks) g_bmm_free(indexed, block);
}

TEST(StringPool, KeepsCopies)
{
    EXPECT_EQ(g_compressed_strdup("", 0), g_compressed_strdup(nullptr, 1));
    const char *first = g_compressed_strdup("ab", 0), *second = g_compressed_strdup("ab", 1);
    EXPECT_EQ(second, first + 3);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(g_compressed_strdup("c", 0)) % 4, 0u);
    std::vector<std::pair<std::string, const char *>> copies;
    for (size_t length = 1; length < 4000; length += 97) {
        std::string text(length, 'a' + length % 26);
        copies.emplace_back(text, g_compressed_strdup(text.c_str(), length % 2));
    }
    for (const auto &[text, copy] : copies) EXPECT_EQ(text, copy);
    EXPECT_STREQ(first, "ab");
}

TEST(ChunkStack, GivesBackTheNewestChunk)
{
    long before = g_get_memory_manager_used_size();
    GVMM *stack = g_vmm_new(1000);
    GVMM_CHUNK *first = stack->newest;
    EXPECT_TRUE(first->free == 1000 && first->usable == 1000 && !first->next);
    char *block = static_cast<char *>(g_vmm_alloc_block(stack, 200));
    EXPECT_EQ(stack->newest->free, 800);
    EXPECT_EQ(block, reinterpret_cast<char *>(stack->newest + 1) + 800);
    memset(block, 0, 200);
    void *whole = g_vmm_alloc_block(stack, 5000);
    EXPECT_EQ(whole, stack->newest + 1);
    EXPECT_EQ(stack->newest->usable, 5000);
    EXPECT_EQ(g_vmm_alloc_block(stack, LONG_MAX), nullptr);
    g_vmm_free_block(stack);
    g_vmm_free_block(stack);
    EXPECT_EQ(stack->newest, first);
    g_vmm_destroy(stack);
    EXPECT_EQ(g_get_memory_manager_used_size(), before);
}
