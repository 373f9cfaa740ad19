// Object files: their bytes, the sharing that comes back, unknown classes, and files that lie.
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

#include "kernel/files/stored_classes.hh"
#include "objects.hh"
#include "zolpa/kernel/packed_file.h"

using namespace zl;

namespace
{

class ObjectFile : public testing::Test
{
protected:
    std::string path = testing::TempDir() + "object_file_" + std::to_string(getpid());
    ~ObjectFile() override { std::filesystem::remove(path); }

    bool write(void *object) { return test::write_object(path, object); }
    bool read(void *holder) { return test::read_object(path, holder); }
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

SWARM *new_swarm(CLASS *isa, const char *name, int number)
{
    SWARM *swarm = send(isa, "new-instance", name);
    swarm->number = number;
    swarm->points = vec3_alloc(number);
    for (int i = 0; i < 3 * number; i++) swarm->points[i / 3][i % 3] = i + 0.5;
    return swarm;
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

// A file with one object, and the start of the object's first record.
std::string file_with(const std::string &records)
{
    return Bytes().text("GXDR").number(65536).number(1).number(1).record() + records;
}
Bytes start_of(const char *isa, const std::string &name)
{
    return Bytes().number(1).number(0).text(isa).text(name);
}
const std::string end_of_object = Bytes().number(0).record();

} // namespace

TEST_F(ObjectFile, HasTheBytesThatOtherProgramsRead)
{
    auto *swarm = reinterpret_cast<PARSWARM *>(new_swarm(Parswarm, "seed", 2));
    swarm->parameter = 0.25;
    ASSERT_TRUE(write(swarm));
    Bytes array;
    array.number(1).number(0).text("Array").text("VEC3").number(1).number(2).number(2);
    for (int i = 0; i < 6; i++) array.real(i + 0.5);
    EXPECT_EQ(bytes(),
              Bytes().text("GXDR").number(65536).number(1).number(1).record() +
                  Bytes().number(1).number(0).text("Parswarm").text("seed").number(1).record() +
                  Bytes()
                      .number(1)
                      .number(1)
                      .text("Swarm")
                      .number(1)
                      .number(2)
                      .number(1)
                      .number(1)
                      .record() +
                  array.record() + Bytes().number(0).record() +
                  Bytes().number(0).real(0.25).record() + Bytes().number(0).record());

    PARSWARM *copy = nullptr;
    ASSERT_TRUE(read(&copy));
    EXPECT_EQ(copy->isa, Parswarm);
    EXPECT_STREQ(copy->name, "seed");
    EXPECT_EQ(copy->parameter, 0.25);
    ASSERT_EQ(copy->number, 2);
    EXPECT_EQ(memcmp(copy->points, swarm->points, 2 * sizeof(VEC3)), 0);
    send(copy, "delete");
    send(swarm, "delete");
}

TEST_F(ObjectFile, BringsBackSharingCyclesAndLists)
{
    NODE *root = new_node("root"), *child = new_node("child");
    SWARM *swarm = new_swarm(Swarm, "swarm", 3), *twin = new_swarm(Swarm, "twin", 3);
    vec3_free(twin->points, 3);
    twin->points = swarm->points;
    twin->shares_points = 1;
    root->left = child;
    child->left = root;
    root->right = child->right = reinterpret_cast<INSTANCE *>(swarm);
    root->list = send(G_List, "new-instance", "entries");
    send(root->list, "set-type", "INSTANCE *");
    for (void *entry : {(void *)twin, (void *)swarm}) g_list_add_tail(root->list, entry);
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
    SWARM *first = static_cast<SWARM *>(copy->list->head->data);
    EXPECT_STREQ(first->name, "twin");
    EXPECT_EQ(first->points, reinterpret_cast<SWARM *>(copy->right)->points);
    EXPECT_EQ(first->shares_points + reinterpret_cast<SWARM *>(copy->right)->shares_points, 1);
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

TEST_F(ObjectFile, ReadsUnknownClassesAsTheirSuperclass)
{
    auto *swarm = reinterpret_cast<PARSWARM *>(new_swarm(Parswarm, "seed", 2));
    NODE *node = new_node("root");
    node->left = new_node("friend");
    node->right = node->left->right = reinterpret_cast<INSTANCE *>(swarm);
    node->text = g_strdup("behind the unknown");
    ASSERT_TRUE(write(node));
    make_unknown("Parswarm");
    NODE *copy = nullptr;
    ASSERT_TRUE(read(&copy));
    ASSERT_NE(copy->right, nullptr);
    EXPECT_EQ(copy->right->isa, Swarm);
    EXPECT_STREQ(copy->right->name, "seed");
    EXPECT_EQ(copy->right->refcount, 1);
    EXPECT_EQ(reinterpret_cast<SWARM *>(copy->right)->points[1][2], 5.5);
    EXPECT_STREQ(copy->text, "behind the unknown");

    // Nothing is left when no class is known.
    make_unknown("Swarm");
    copy = nullptr;
    ASSERT_TRUE(read(&copy));
    EXPECT_EQ(copy->right, nullptr);
    EXPECT_STREQ(copy->text, "behind the unknown");
}

TEST_F(ObjectFile, WhatOnlyAnUnknownObjectHeldIsFreed)
{
    NODE *node = new_node("root");
    node->left = new_node("unreachable");
    ASSERT_TRUE(write(node));
    make_unknown("Node");
    std::string text = bytes();
    text[text.rfind("xode")] = 'N';
    set_bytes(text);
    const INSTANCE *newest = Node->first_instance;
    NODE *copy = nullptr;
    read(&copy);
    EXPECT_EQ(copy, nullptr);
    EXPECT_EQ(Node->first_instance, newest);
}

TEST_F(ObjectFile, DamagedFilesAreRefusedWhereverTheyAreCut)
{
    NODE *node = new_node("root");
    node->left = new_node("child");
    node->list = send(G_List, "new-instance", "entries");
    send(node->list, "set-type", "INSTANCE *");
    g_list_add_tail(node->list, new_swarm(Parswarm, "seed", 2));
    ASSERT_TRUE(write(node));
    const std::string whole = bytes();
    for (size_t length = 0; length < whole.size() - 8; length += 3) {
        set_bytes(whole.substr(0, length));
        NODE *copy = nullptr;
        EXPECT_FALSE(read(&copy)) << length;
    }
}

TEST_F(ObjectFile, RefusesOtherFilesAndNewerOnes)
{
    for (auto &start : {Bytes().text("GXDR").number(65537), Bytes().text("GXDR").number(131072),
                        Bytes().text("GXDR").number(0), Bytes().text("GXDS").number(65536)}) {
        set_bytes(Bytes(start).number(0).record());
        EXPECT_EQ(g_xdr_open_file(path.c_str(), omRead), nullptr);
        EXPECT_EQ(g_xdr_get_version(), -1);
    }
}

// A class may do as it pleases with the name of a new object: this one empties the file.
TEST_F(ObjectFile, MakesOnlyObjectsThatCanBeStored)
{
    std::string victim = path + ".victim";
    std::ofstream(victim) << "precious";
    set_bytes(file_with(start_of("OutputFile", victim).record() + end_of_object));
    INSTANCE *object = nullptr;
    EXPECT_TRUE(read(&object));
    EXPECT_EQ(object, nullptr);
    EXPECT_EQ(std::filesystem::file_size(victim), 8u);
    std::filesystem::remove(victim);
}

TEST_F(ObjectFile, RefusesImpossibleArraysAndLists)
{
    auto array = [](uint32_t number, uint32_t maximum) {
        return start_of("Array", "MATRIX44").number(1).number(number).number(maximum);
    };
    auto list = [](const char *type) {
        return start_of("G_List", "entries").number(1).number(1).text(type).number(1);
    };
    for (auto &start : {array(5, 4), array(0x80000000, 4), array(0x7FFFFFFF, 0x7FFFFFFF),
                        array(0, 0x7FFFFFFF), list("VEC3").real(0).real(0).real(0), list("none")}) {
        set_bytes(file_with(start.record() + end_of_object));
        INSTANCE *object = nullptr;
        EXPECT_FALSE(read(&object));
        if (object) send(object, "delete");
    }
}

TEST_F(ObjectFile, NestsAsDeepAsTheStackAllows)
{
    NODE *root = new_node("n");
    auto extend = [&](int length) {
        NODE *last = root;
        while (last->left) last = last->left;
        for (int i = 0; i < length; i++) last = last->left = new_node("n");
    };
    extend(1000);
    EXPECT_TRUE(write(root));
    NODE *copy = nullptr;
    EXPECT_TRUE(read(&copy));
    extend(1000000);
    EXPECT_FALSE(write(root));

    // Files that claim more, of objects and of arrays that are far longer than the file.
    for (auto &level :
         {start_of("Node", "n").number(1).number(1).number(1), start_of("Array", "INSTANCE *")
                                                                   .number(1)
                                                                   .number(1 << 28)
                                                                   .number(1 << 28)
                                                                   .number(1)
                                                                   .number(1)}) {
        std::string file;
        for (int i = 0; i < 100000; i++) file += level.record();
        set_bytes(file_with(file));
        INSTANCE *object = nullptr;
        EXPECT_FALSE(read(&object));
    }
}

TEST_F(ObjectFile, AFullDiskShowsWhenTheFileIsClosed)
{
    SWARM *swarm = new_swarm(Swarm, "swarm", 10);
    for (int mode : {+omWrite, omWrite | omPacked}) {
        XDR *file = g_xdr_open_file("/dev/full", mode);
        ASSERT_NE(file, nullptr);
        EXPECT_TRUE(g_xdr_instance(file, &swarm));
        EXPECT_FALSE(g_xdr_close_file(file));
    }
}

TEST_F(ObjectFile, TextsAndNumbersKeepTheirLimits)
{
    char *text = g_strdup(std::string(1025, 'x').c_str()), *none = nullptr;
    long small[2] = {-5, 2147483647}, large[1] = {1L << 31};
    long *numbers = small, *wrong = large;
    signed char refinement[7] = {1, -2, 3, -4, 5, -6, 7}, *bytes = refinement;
    XDR *file = g_xdr_open_file(path.c_str(), omWrite);
    EXPECT_TRUE(g_xdr_string(file, &text) && g_xdr_string(file, &none));
    EXPECT_TRUE(g_xdr_array(file, &numbers, 2, 3, "long"));
    EXPECT_TRUE(g_xdr_array(file, &bytes, 1, 1, "REFINE2D"));
    EXPECT_FALSE(g_xdr_array(file, &wrong, 1, 1, "long"));
    EXPECT_TRUE(g_xdr_close_file(file));

    char *copy = nullptr, *old = g_strdup("old");
    numbers = nullptr;
    bytes = nullptr;
    file = g_xdr_open_file(path.c_str(), omRead);
    EXPECT_TRUE(g_xdr_string(file, &copy) && g_xdr_string(file, &old));
    EXPECT_EQ(strlen(copy), 1024u);
    EXPECT_EQ(old, nullptr);
    EXPECT_TRUE(g_xdr_array(file, &numbers, 2, 3, "long"));
    EXPECT_EQ(numbers[0], -5);
    EXPECT_EQ(numbers[1], 2147483647);
    EXPECT_EQ(numbers[2], 0);
    EXPECT_TRUE(g_xdr_array(file, &bytes, 1, 1, "REFINE2D"));
    EXPECT_EQ(memcmp(bytes, refinement, 7), 0);
    EXPECT_TRUE(g_xdr_close_file(file));
    for (void *block : {(void *)text, (void *)copy, (void *)numbers, (void *)bytes})
        g_mem_free(block, MEM_UNKNOWN_SIZE);
}

TEST_F(ObjectFile, TemporaryArraysAreStoredEachTime)
{
    int values[2] = {1, 2}, *array = values;
    XDR *file = g_xdr_open_file(path.c_str(), omWrite);
    for (values[0] = 1; values[0] <= 3; values[0]++) {
        EXPECT_TRUE(g_xdr_array(file, &array, 2, 2, "int"));
        g_xdr_forget_array(array);
    }
    EXPECT_TRUE(g_xdr_close_file(file));
    file = g_xdr_open_file(path.c_str(), omRead);
    for (int value = 1; value <= 3; value++) {
        int *copy = nullptr;
        ASSERT_TRUE(g_xdr_array(file, &copy, 2, 2, "int"));
        EXPECT_EQ(copy[0], value);
        g_xdr_forget_array(copy);
        int_free(copy, 2);
    }
    EXPECT_TRUE(g_xdr_close_file(file));
}

TEST_F(ObjectFile, ObjectsAreWrittenAsTheClassThatIsAskedFor)
{
    // A subclass without an "xdr" of its own, and a cast.
    CLASS *silent = send(Swarm, "new-class", "Silentswarm", sizeof(SWARM));
    for (CLASS *isa : {silent, Parswarm}) {
        SWARM *swarm = new_swarm(isa, "swarm", 2), *copy = nullptr;
        XDR *file = g_xdr_open_file(path.c_str(), omWrite);
        g_class_cast_descriptor = {Swarm, reinterpret_cast<INSTANCE *>(&swarm)};
        EXPECT_TRUE(
            g_xdr_instance(file, isa == silent ? &swarm : (void *)&g_class_cast_descriptor));
        EXPECT_TRUE(g_xdr_close_file(file));
        ASSERT_TRUE(read(&copy));
        EXPECT_EQ(copy->isa, Swarm);
        EXPECT_EQ(copy->points[1][2], 5.5);

        // Who needs another class gets nothing.
        INSTANCE *node = nullptr;
        file = g_xdr_open_file(path.c_str(), omRead);
        EXPECT_FALSE(g_xdr_instance_of(file, &node, Node));
        EXPECT_EQ(node, nullptr);
        g_xdr_close_file(file);
        send(copy, "delete");
        send(swarm, "delete");
    }
    send(silent, "delete");
}

TEST_F(ObjectFile, ProgramsAddElementTypes)
{
    auto filter = reinterpret_cast<XDR_FILTER>(g_xdr_int2);
    EXPECT_TRUE(g_xdr_add_type("Edge", sizeof(INT2), filter));
    EXPECT_TRUE(g_xdr_add_type("Edge", sizeof(INT2), filter));
    EXPECT_FALSE(g_xdr_add_type("Edge", sizeof(INT3), filter));
    ARRAY *edges = send(Array, "new-instance", "Edge"), *copy = nullptr;
    INT2 ends[2] = {{1, 2}, {3, 4}};
    edges->number = edges->maximum = 2;
    edges->data = ends;
    ASSERT_TRUE(write(edges));
    ASSERT_TRUE(read(&copy));
    EXPECT_EQ(memcmp(copy->data, ends, sizeof ends), 0);
    g_mem_free(copy->data, MEM_UNKNOWN_SIZE);
    send(copy, "delete");

    // An array with as many smaller elements has no room for them.
    char letters[sizeof ends] = "ab";
    copy = send(Array, "new-instance", "char");
    copy->number = copy->maximum = 2;
    copy->data = letters;
    ASSERT_TRUE(read(&copy));
    EXPECT_STREQ(letters, "ab");
    g_mem_free(copy->data, MEM_UNKNOWN_SIZE);
    send(copy, "delete");

    // A program that does not know the type gets an empty array, which is the holder's to keep.
    make_unknown("Edge");
    copy = nullptr;
    ASSERT_TRUE(read(&copy));
    EXPECT_STREQ(copy->name, "int");
    EXPECT_EQ(copy->number, 0);
    send(copy, "delete");
    send(edges, "delete");
}

TEST_F(ObjectFile, TravelsInRecordStreamsOfTheCallersOwn)
{
    static std::string pipe;
    pipe.clear();
    auto put = [](void *, void *bytes, int length) {
        pipe.append(static_cast<char *>(bytes), length);
        return length;
    };
    auto get = [](void *, void *bytes, int length) {
        length = pipe.copy(static_cast<char *>(bytes), length);
        pipe.erase(0, length);
        return length ? length : -1;
    };
    SWARM *swarm = new_swarm(Swarm, "swarm", 2), *copy = nullptr;
    XDR stream = {};
    xdrrec_create(&stream, 0, 0, nullptr, get, put);
    stream.x_op = XDR_ENCODE;
    EXPECT_TRUE(g_xdr_start(&stream) && g_xdr_instance(&stream, &swarm) && g_xdr_end());
    EXPECT_TRUE(xdrrec_endofrecord(&stream, TRUE));
    stream.x_op = XDR_DECODE;
    EXPECT_TRUE(xdrrec_skiprecord(&stream) && g_xdr_start(&stream));
    EXPECT_EQ(g_xdr_get_version(), 1);
    EXPECT_TRUE(g_xdr_instance(&stream, &copy) && g_xdr_end());
    EXPECT_EQ(copy->points[1][2], 5.5);
    XDR_DESTROY(&stream);

    // Without records there are no objects, but numbers.
    char memory[64];
    int version = 1;
    xdrmem_create(&stream, memory, sizeof memory, XDR_ENCODE);
    EXPECT_TRUE(g_xdr_start(&stream) && g_xdr_version(&stream, &version));
    EXPECT_FALSE(g_xdr_instance(&stream, &swarm));
    g_xdr_end();
}
