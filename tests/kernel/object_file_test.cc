// Object files: their bytes, the sharing that comes back, unknown classes, and files that lie.
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

#include "kernel/stored_classes.hh"
#include "zolpa/packed_file.h"

using namespace zl;

namespace
{

class ObjectFile : public testing::Test
{
protected:
    std::string path = testing::TempDir() + "object_file_" + std::to_string(getpid());
    ~ObjectFile() override { std::filesystem::remove(path); }

    bool write(void *object)
    {
        XDR *file = g_xdr_open_file(path.c_str(), omWrite);
        bool written = g_xdr_instance(file, &object);
        return g_xdr_close_file(file) && written;
    }
    bool read(void *holder)
    {
        XDR *file = g_xdr_open_file(path.c_str(), omRead);
        if (!file) return false;
        bool done = g_xdr_instance(file, holder);
        return g_xdr_close_file(file) && done;
    }
    std::string bytes()
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void set_bytes(const std::string &text) { std::ofstream(path, std::ios::binary) << text; }
    // Renames a class in the file, so that nobody here knows it.
    void make_unknown(std::string name)
    {
        std::string text = bytes();
        for (size_t at; (at = text.find(name)) != std::string::npos;) text[at] = 'x';
        set_bytes(text);
    }
};

CLOUD *new_cloud(CLASS *isa, const char *name, int number)
{
    CLOUD *cloud = send(isa, "new-instance", name);
    cloud->number = number;
    cloud->points = vec3_alloc(number);
    for (int i = 0; i < 3 * number; i++) cloud->points[0][i] = i + 0.5;
    return cloud;
}

NODE *new_node(const char *name)
{
    return send(Node, "new-instance", name);
}

// A record of the file: a head with the length, and the words. Texts are padded.
class Bytes : public std::string
{
public:
    Bytes &number(uint32_t word)
    {
        for (int shift = 24; shift >= 0; shift -= 8) push_back(word >> shift);
        return *this;
    }
    Bytes &text(const std::string &text)
    {
        number(text.size());
        append(text);
        append((4 - text.size() % 4) % 4, '\0');
        return *this;
    }
    Bytes &real(double value)
    {
        uint64_t word;
        memcpy(&word, &value, sizeof word);
        return number(word >> 32).number(word);
    }
    std::string record() const { return Bytes().number(0x80000000u | size()) + *this; }
};

} // namespace

TEST_F(ObjectFile, HasTheBytesThatOtherProgramsRead)
{
    auto *cloud = reinterpret_cast<PARCLOUD *>(new_cloud(Parcloud, "seed", 2));
    cloud->parameter = 0.25;
    ASSERT_TRUE(write(cloud));
    Bytes array;
    array.number(1).number(0).text("Array").text("VEC3").number(1).number(2).number(2);
    for (int i = 0; i < 6; i++) array.real(i + 0.5);
    EXPECT_EQ(bytes(),
              Bytes().text("GXDR").number(65536).number(1).number(1).record() +
                  Bytes().number(1).number(0).text("Parcloud").text("seed").number(1).record() +
                  Bytes()
                      .number(1)
                      .number(1)
                      .text("Cloud")
                      .number(1)
                      .number(2)
                      .number(1)
                      .number(1)
                      .record() +
                  array.record() + Bytes().number(0).record() +
                  Bytes().number(0).real(0.25).record() + Bytes().number(0).record());

    PARCLOUD *copy = nullptr;
    ASSERT_TRUE(read(&copy));
    EXPECT_EQ(copy->isa, Parcloud);
    EXPECT_STREQ(copy->name, "seed");
    EXPECT_EQ(copy->parameter, 0.25);
    ASSERT_EQ(copy->number, 2);
    EXPECT_EQ(memcmp(copy->points, cloud->points, 2 * sizeof(VEC3)), 0);
    send(copy, "delete");
    send(cloud, "delete");
}

TEST_F(ObjectFile, BringsBackSharingCyclesAndLists)
{
    NODE *root = new_node("root"), *child = new_node("child");
    CLOUD *cloud = new_cloud(Cloud, "cloud", 3), *twin = new_cloud(Cloud, "twin", 3);
    vec3_free(twin->points, 3);
    twin->points = cloud->points;
    twin->shares_points = 1;
    root->left = child;
    child->left = root;
    root->right = child->right = reinterpret_cast<INSTANCE *>(cloud);
    root->list = send(G_List, "new-instance", "entries");
    send(root->list, "set-type", "INSTANCE *");
    for (void *entry : {(void *)twin, (void *)cloud}) g_list_add_tail(root->list, entry);
    root->text = g_strdup("a text");
    root->method = g_convert_method("display");
    ASSERT_TRUE(write(root));

    NODE *copy = nullptr;
    ASSERT_TRUE(read(&copy));
    EXPECT_EQ(copy->left->left, copy);
    EXPECT_EQ(copy->refcount, 1);
    EXPECT_EQ(copy->left->right, copy->right);
    EXPECT_EQ(copy->right->refcount, 2);
    ASSERT_EQ(g_list_count_entries(copy->list), 2);
    CLOUD *first = static_cast<CLOUD *>(copy->list->head->data);
    EXPECT_STREQ(first->name, "twin");
    EXPECT_EQ(first->points, reinterpret_cast<CLOUD *>(copy->right)->points);
    EXPECT_EQ(first->shares_points + reinterpret_cast<CLOUD *>(copy->right)->shares_points, 1);
    EXPECT_STREQ(copy->text, "a text");
    EXPECT_STREQ(copy->method, root->method);
    EXPECT_EQ(Array->first_instance, nullptr);

    // Once more into the objects that are there.
    INSTANCE *right = copy->right;
    ASSERT_TRUE(read(&copy));
    EXPECT_EQ(copy->right, right);
    EXPECT_EQ(copy->left->left, copy);
    EXPECT_EQ(right->refcount, 2);
}
