// Objects: how they are made, copied, counted and freed, and who is told.
#include <gtest/gtest.h>

#include "kernel/memory/heap.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "printed.hh"

using namespace zl;

namespace
{
struct BOX {
    INSTANCE_FIELDS
    INSTANCE *part;
    int width;
};
} // namespace

ZL_CLASS(Box, Root, BOX);

extern "C" void *box_free()
{
    Self<BOX> self(on_instance);
    if (self->width == 13) return self.done(nullptr); // forgets "^free"
    if (self->part) send(self->part, "delete");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Box, "free", box_free, METHOD_UPDATES);

extern "C" void *box_softcopy(BOX *target)
{
    Self<BOX> self(on_instance);
    BOX *copy = send(self, "^softcopy", target);
    copy->width = self->width;
    return self.done(copy);
}
ZL_METHOD(Box, "softcopy", box_softcopy, METHOD_UPDATES);

namespace
{

TEST(Objects, AreFreedWithTheirLastReference)
{
    BOX *outer = send(Box, "new-instance", "outer");
    BOX *inner = send(Box, "new-instance", nullptr);
    EXPECT_STREQ(inner->name, "");
    EXPECT_EQ(inner->width, 0);
    EXPECT_EQ(Box->first_instance, reinterpret_cast<INSTANCE *>(inner));
    outer->part = reinterpret_cast<INSTANCE *>(inner);
    outer->refcount++;
    send(outer, "delete");
    EXPECT_EQ(outer->refcount, 0);
    EXPECT_EQ(reported([&] { send(outer, "delete"); }), ""); // the inner one goes with it
    EXPECT_EQ(Box->first_instance, nullptr);
}

TEST(Objects, MistakesInFreeAreReported)
{
    BOX *box = send(Box, "new-instance", "box");
    EXPECT_EQ(reported([&] { send(box, "@Root:free"); }), "root_free: called outside \"delete\"");
    box->width = 13;
    EXPECT_EQ(reported([&] { send(box, "delete"); }), "DELETE: no success --> \"free\" failed");
    EXPECT_EQ(Box->first_instance, reinterpret_cast<INSTANCE *>(box));
    box->width = box->refcount = 0;
    send(box, "delete");
    EXPECT_EQ(Box->first_instance, nullptr);
}

TEST(Objects, CopiesTakeSettingsAndAreNamedAfterTheirOriginal)
{
    BOX *box = send(Box, "new-instance", "box");
    box->width = 7;
    BOX *soft = send(box, "softcopy", nullptr);
    BOX *again = send(soft, "softcopy", nullptr);
    BOX *hard = send(soft, "hardcopy");
    EXPECT_STREQ(soft->name, "C: box");
    EXPECT_STREQ(again->name, "C:C: box");
    EXPECT_STREQ(hard->name, "H:C: box");
    EXPECT_EQ(hard->width, 7);
    EXPECT_EQ(send(box, "softcopy", hard), hard);
    send(box, "set-name", std::string(253, 'x').c_str());
    BOX *unnamed = send(box, "softcopy", nullptr);
    EXPECT_STREQ(unnamed->name, "C:--name too long--");
    for (BOX *each : {box, soft, again, hard, unnamed}) send(each, "delete");
    EXPECT_EQ(Box->first_instance, nullptr);
}

// ---- being told when an object is freed

std::string heard;

void hear(INSTANCE *object, void *data)
{
    heard += object->name + std::string(static_cast<char *>(data)) + " ";
}

void hear_and_end_others(INSTANCE *object, void *data)
{
    hear(object, data);
    forget(object, hear_and_end_others, data);
}

TEST(FreeHook, WatchersAreToldWhileTheObjectIsWhole)
{
    static char a[] = "-a", b[] = "-b";
    BOX *box = send(Box, "new-instance", "box");
    BOX *other = send(Box, "new-instance", "other");
    when_freed(box, hear, a);
    when_freed(box, hear, b);
    when_freed(other, hear, a);
    forget(box, hear, b);
    forget(box, hear, b); // not watched any more
    box->refcount = 1;
    send(box, "delete");
    EXPECT_EQ(heard, "");
    send(box, "delete");
    EXPECT_EQ(heard, "box-a ");
    forget(other, hear, a);
    send(other, "delete");
    EXPECT_EQ(heard, "box-a ");
}

TEST(FreeHook, AWatcherMayEndAnother)
{
    static char a[] = "-a";
    heard.clear();
    BOX *box = send(Box, "new-instance", "box");
    when_freed(box, hear_and_end_others, a);
    when_freed(box, hear_and_end_others, a);
    send(box, "delete");
    EXPECT_EQ(heard, "box-a ");
}

} // namespace

// Destructors put pointers back, and must not throw.
TEST(FreeHook, PointersAreWatchedAlsoWithoutMemory)
{
    INSTANCE *box = send(Root, "new-instance", "box"), *places[5] = {};
    for (INSTANCE *&place : places) {
        heap::failing_allocation = 1;
        EXPECT_NO_THROW(watch(place, box));
        heap::failing_allocation = 0;
    }
    send(box, "delete");
    for (const INSTANCE *place : places) EXPECT_FALSE(place);
}
