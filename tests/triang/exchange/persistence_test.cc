// Polygons and meshes written to files and read back, also by another process, and files that lie.
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "objects.hh"
#include "printed.hh"
#include "triang/mesh.hh"
#include "zolpa/kernel/textdev.h"
#include "zolpa/kernel/value_lists.h"

using namespace zl;
using namespace zl::test;

namespace
{

struct Files : testing::Test {
    const std::string path = testing::TempDir() + "triang_" + std::to_string(getpid());
    ~Files() override { std::filesystem::remove(path); }

    bool write(void *object) { return write_object(path, object); }
    template <class Record> Record *read(Record *object = nullptr)
    {
        return read_object(path, &object) ? object : nullptr;
    }
    template <class Record> void expect_same(Record *object)
    {
        ASSERT_TRUE(write(object));
        if (pid_t child = fork()) {
            int status = -1;
            waitpid(child, &status, 0);
            EXPECT_EQ(status, 0) << object->isa->name;
        } else {
            Record *other = read<Record>();
            _exit(!other || !same(object, other) || other->isa != object->isa ||
                  other->max_number_of_points != object->max_number_of_points);
        }
    }
    TEXTDEVICE *open(CLASS *isa)
    {
        TEXTDEVICE *device = send(isa, "new-instance", path.c_str());
        send(device, "set-stddev");
        return device;
    }
};

TRIANG1D *make_line(int number, int room)
{
    TRIANG1D *line = send(Triang1d, "new-instance", "line");
    send(line, "list-alloc", room);
    line->number_of_points = number;
    for (int i = 0; i < number; i++) line->x[i] = i, line->y[i] = 1.0 / i, line->z[i] = 0.1;
    return line;
}

} // namespace

TEST_F(Files, AnotherProcessReadsTheSame)
{
    TRIANG2D *torus = make_torus(20, 10), *flat = make_square();
    send(torus, "identify-nbs-send");
    send(flat, "list-alloc", 10, 20);
    flat->z = double_free(flat->z, 10);
    flat->neighbour = int3_free(flat->neighbour, 20);
    TRIANG3D *cube = make_cube(3);
    TRIANG2D *empty = send(Triang2d, "new-instance", "empty");
    expect_same(torus);
    expect_same(flat);
    expect_same(cube);
    expect_same(empty);
    TRIANG0D *point = send(Triang0d, "new-instance", "point");
    point->y = 0.1;
    EXPECT_TRUE(write(point));
    TRIANG0D *other = read<TRIANG0D>();
    EXPECT_EQ(other->y, 0.1);
    for (void *t :
         {(void *)torus, (void *)flat, (void *)cube, (void *)empty, (void *)point, (void *)other})
        send(t, "delete");
}

TEST_F(Files, ReadIntoAnObjectThatIsThere)
{
    TRIANG2D *square = make_square(), *other = make_square(), *large = make_torus(5, 5);
    square->x[0] = 17;
    EXPECT_TRUE(write(square));
    const double *kept = other->x;
    EXPECT_TRUE(read(other) && same(square, other));
    EXPECT_EQ(other->x, kept); // others may use the array
    EXPECT_TRUE(read(large) && same(square, large));
    EXPECT_EQ(large->max_number_of_points, 4);
    for (auto *mesh : {square, other, large}) send(mesh, "delete");
}

// Steps of a series share their triangles. After reading each has its own, whoever is freed first.
TEST_F(Files, SharedArrays)
{
    LIST_OF_INST *steps = send(List_Of_Inst, "new-instance", "steps");
    send(steps, "list-alloc", 2, Triang2d, "step");
    auto *first = reinterpret_cast<TRIANG2D *>(steps->entries[0]);
    auto *second = reinterpret_cast<TRIANG2D *>(steps->entries[1]);
    TRIANG2D *square = make_square();
    send(square, "softcopy", first);
    send(second, "list-alloc", 4, 0);
    send(square, "softcopy", second);
    int3_free(second->vertex, 2);
    int3_free(second->neighbour, 2);
    second->vertex = first->vertex;
    second->neighbour = first->neighbour;
    second->borrowed = 2;
    EXPECT_TRUE(write(steps));
    LIST_OF_INST *copy = read<LIST_OF_INST>();
    ASSERT_TRUE(copy);
    send(copy->entries[0], "delete");
    copy->entries[0] = nullptr;
    EXPECT_TRUE(same(reinterpret_cast<TRIANG2D *>(copy->entries[1]), square));
    for (void *object : {(void *)copy, (void *)steps, (void *)square}) send(object, "delete");
}

// A file that nobody can read would be noticed too late.
TEST_F(Files, WhatCannotBeIsNotWritten)
{
    TRIANG2D *square = make_square();
    auto expect_refused = [&](const char *message) {
        EXPECT_EQ(reported([&] { EXPECT_FALSE(write(square)); }), message);
    };
    square->vertex[1][2] = 4;
    expect_refused("an element refers to a point that does not exist");
    square->vertex[1][2] = 2;
    square->neighbour[0][0] = 2;
    expect_refused("an element refers to a neighbour that does not exist");
    square->neighbour[0][0] = 1;
    double *x = std::exchange(square->x, nullptr);
    expect_refused("an object without coordinates");
    square->x = x;
    EXPECT_TRUE(write(square));
    send(square, "delete");
}

TEST_F(Files, DamagedFilesAreRefused)
{
    TRIANG2D *square = make_square(), *target = make_square();
    const std::string counts("\0\0\0\4\0\0\0\4\0\0\0\2\0\0\0\2", 16);
    const std::string corners("\0\0\0\1\0\0\0\3\0\0\0\2", 12);
    const std::string neighbours("\0\0\0\1\xff\xff\xff\xff\xff\xff\xff\xff", 12);
    auto expect_refused = [&](const std::string &place, const char *message) {
        ASSERT_TRUE(write(square));
        std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
        const std::string bytes(std::istreambuf_iterator<char>(file), {});
        file.clear();
        file.seekp(bytes.find(place) + 3);
        file.put(5);
        file.close();
        EXPECT_EQ(reported([&] { EXPECT_FALSE(read(target)); }), message);
        EXPECT_EQ(target->number_of_points + target->number_of_elements, 0);
    };
    expect_refused(corners, "an element refers to a point that does not exist");
    expect_refused(neighbours, "an element refers to a neighbour that does not exist");
    expect_refused(counts, "impossible numbers of points or elements");
    send(square, "delete");
    send(target, "delete");
}

TEST_F(Files, BinaryRecords)
{
    TRIANG1D *line = make_line(6, 10), *flat = make_line(2, 2), *empty = make_line(0, 1);
    flat->z = double_free(flat->z, 2);
    TEXTDEVICE *out = open(OutputFile);
    EXPECT_TRUE(send(line, "write") && send(flat, "write"));
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(empty, "write")); }),
              "write : triang1d has no points");
    send(out, "delete");

    TEXTDEVICE *in = open(InputFile);
    TRIANG1D *copy = send(Triang1d, "read");
    EXPECT_STREQ(copy->name, "line");
    EXPECT_TRUE(same(copy, line));
    EXPECT_EQ(copy->max_number_of_points, 10);
    EXPECT_EQ(send(empty, "read"), empty);
    EXPECT_TRUE(same(empty, flat));
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(Triang1d, "read")); }),
              "read : can't find Triang1d instance");
    send(in, "delete");

    std::filesystem::resize_file(path, 100);
    in = open(InputFile);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(copy, "read")); }),
              "read : can't read enough data for Triang1d");
    EXPECT_TRUE(same(copy, line));
    send(in, "delete");
    for (auto *t : {line, flat, empty, copy}) send(t, "delete");
}

TEST(Dumps, ShowTheMesh)
{
    TRIANG2D *square = make_square();
    EXPECT_EQ(printed(1, [&] { tr2d_print(square, 1); }),
              "Triangle Number    1\n"
              "Points:\tNo.   1,  1.000e+00  0.000e+00  0.000e+00, Nhb   -1\n"
              "\tNo.   3,  1.000e+00  1.000e+00  0.000e+00, Nhb    0\n"
              "\tNo.   2,  0.000e+00  1.000e+00  0.000e+00, Nhb   -1\n\n");
    EXPECT_EQ(printed(1, [&] { tr2d_print(square, -3); }), "Triangle Number   -3, Boundary\n");
    EXPECT_EQ(printed(1, [&] { tr3d_print(nullptr, 2); }),
              "NIL Pointer (=0) or n (=2) larger than max_number_tetras(=0)\n");
    std::string source = printed(1, [&] { send(square, "c-show"); });
    EXPECT_NE(source.find("static double c_show_x[] = {\n  0.000, 1.000, 0.000, 1.000};\n"),
              source.npos);
    EXPECT_NE(source.find("static int c_show_vertex[][3] = {\n {  0,  1,  2},{  1,  3,  2}};\n"),
              source.npos);
    square->neighbour = int3_free(square->neighbour, 2);
    std::string table = printed(1, [&] { send(square, "show-send"); });
    EXPECT_NE(table.find("[  1]    1   3   2 *\n"), table.npos);
    send(square, "delete");
}
