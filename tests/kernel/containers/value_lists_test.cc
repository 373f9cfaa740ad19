// Value lists: their rules for room, and lists of objects that act like one object.
#include "zolpa/kernel/value_lists.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <unistd.h>

#include <rpc/xdr.h>

#include "kernel/objects/class.hh"
#include "objects.hh"

using namespace zl;

namespace
{
struct DOT {
    INSTANCE_FIELDS
    double x;
};
std::string moved; // the dots that were moved, in order
} // namespace

ZL_CLASS(Dot, Root, DOT);

extern "C" void *dot_move()
{
    Self<DOT> self(on_instance);
    moved += std::to_string(static_cast<int>(self->x));
    return self.done();
}
ZL_METHOD(Dot, "move", dot_move, 0);

extern "C" void *dot_interpol(const DOT *before, const DOT *after, double factor)
{
    Self<DOT> self(on_instance);
    self->x = after ? (1 - factor) * before->x + factor * after->x : before->x;
    return self.done();
}
ZL_METHOD(Dot, "interpol", dot_interpol, 0);

extern "C" void *dot_xdr(XDR *xdrs)
{
    Self<DOT> self(on_instance);
    return xdr_double(xdrs, &self->x) ? self.done() : self.done(nullptr);
}
ZL_METHOD(Dot, "xdr", dot_xdr, 0);

namespace
{

// A list of dots at first, first + 1, ...
LIST_OF_INST *new_dots(int count, double first)
{
    LIST_OF_INST *list = send(List_Of_Inst, "new-instance", "dots");
    send(list, "list-alloc", count, Dot, "dot");
    for (int i = 0; i < count; i++) reinterpret_cast<DOT *>(list->entries[i])->x = first + i;
    return list;
}

std::string places(const LIST_OF_INST *list)
{
    std::ostringstream text;
    for (int i = 0; i < list->number; i++)
        text << reinterpret_cast<DOT *>(list->entries[i])->x << " ";
    return text.str();
}

} // namespace

TEST(ValueLists, RoomGrowsAndKeepsWhatIsInUse)
{
    LIST_OF_INT *ints = send(List_Of_Int, "new-instance", "");
    EXPECT_TRUE(send(ints, "list-alloc", 10));
    ints->number = 7;
    ints->data[6] = 42;
    ints->flags[6] = 1;
    EXPECT_FALSE(send(ints, "list-alloc", 5));
    EXPECT_TRUE(send(ints, "list-alloc", 7));
    EXPECT_TRUE(send(ints, "list-alloc", 1000));
    EXPECT_EQ(ints->maximum, 1000);
    EXPECT_EQ(ints->data[6] + ints->flags[6], 43);
    send(ints, "delete");

    LIST_OF_VEC4 *values = send(List_Of_Vec4, "new-instance", "");
    EXPECT_TRUE(send(values, "list-alloc", 0));
    EXPECT_TRUE(send(values, "list-alloc", 10));
    values->number = 7;
    EXPECT_TRUE(send(values, "list-alloc", 5));
    EXPECT_EQ(values->maximum, 10);
    send(values, "delete");
}

TEST(ValueLists, ObjectsAreMadeForwardedToAndDeleted)
{
    LIST_OF_INST *list = new_dots(3, 1);
    send(list, "move");
    list->flags[1] = 0;
    send(list, "move");
    send(list, "deactivate-send");
    send(list, "move");
    EXPECT_EQ(moved, "12313");
    send(list, "list-alloc", 2, Dot, "dot");
    EXPECT_EQ(places(list), "0 0 ");
    send(list, "delete");
    EXPECT_EQ(Dot->first_instance, nullptr);
}

TEST(ValueLists, CopiesMergesAndInterpolations)
{
    LIST_OF_INST *list = new_dots(3, 1), *other = new_dots(2, 7);
    EXPECT_TRUE(send(list, "merge", other));
    EXPECT_EQ(places(list), "1 2 3 7 8 ");
    EXPECT_EQ(list->entries[4]->refcount, 1);

    LIST_OF_INST *copy = send(list, "softcopy", nullptr);
    EXPECT_EQ(copy->number, 5);
    EXPECT_TRUE(send(copy, "interpol", list, other, 0.5));
    EXPECT_EQ(places(copy), "4 5 3 7 8 ") << "the second list is shorter";
    EXPECT_EQ(send(other, "softcopy", copy), copy);
    EXPECT_EQ(copy->number, 2);
    for (LIST_OF_INST *each : {copy, other, list}) send(each, "delete");
    EXPECT_EQ(Dot->first_instance, nullptr);
}

TEST(ValueLists, ObjectFilesKeepThemAndDamagedOnesAreRefused)
{
    std::string path = testing::TempDir() + "value_lists_" + std::to_string(getpid());
    LIST_OF_INST *list = new_dots(3, 1), *back = new_dots(2, 5);
    EXPECT_TRUE(test::write_object(path, list));
    EXPECT_TRUE(test::read_object(path, &back));
    EXPECT_EQ(places(back), "1 2 3 ");
    send(back, "delete");
    send(list, "delete");
    EXPECT_EQ(Dot->first_instance, nullptr);

    std::string bytes = (std::ostringstream() << std::ifstream(path).rdbuf()).str();
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    for (size_t i = 0; i < bytes.size(); i++) {
        std::string damaged = bytes;
        damaged[i] ^= 0x41;
        std::ofstream(path) << damaged;
        back = nullptr;
        XDR *file = g_xdr_open_file(path.c_str(), omRead);
        if (!file) continue;
        g_xdr_instance_of(file, &back, List_Of_Inst);
        g_xdr_close_file(file);
        if (back) send(back, "delete");
    }
    testing::internal::GetCapturedStderr();
    testing::internal::GetCapturedStdout();
    std::filesystem::remove(path);
}
