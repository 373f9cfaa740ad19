// Add-ons: declared ones and those made at run time, their data and their methods.
#include <gtest/gtest.h>

#include "kernel/containers/list.hh"
#include "kernel/objects/addon.hh"
#include "printed.hh"

using namespace zl;

namespace
{
struct PAINT {
    int color;
};
struct WALL {
    INSTANCE_FIELDS
    double height;
    PAINT paint;
};
struct CAR {
    INSTANCE_FIELDS
    PAINT paint;
};
} // namespace

ZL_CLASS(Wall, Root, WALL);
ZL_CLASS(Car, Root, CAR);
ZL_CLASS(Lorry, Car, CAR);

ZL_ADDON(Paint, Root, PAINT);
ZL_ADDON_USER(Paint, Wall, WALL, paint);
ZL_ADDON_USER(Paint, Car, CAR, paint);

extern "C" void *paint_set_color(int color)
{
    Self<INSTANCE> self(on_instance);
    auto *paint = static_cast<PAINT *>(g_get_addon_variables(self, Paint));
    if (!paint) return self.refuse();
    paint->color = color;
    return self.done();
}
ZL_ADDON_METHOD(Paint, "set-color", paint_set_color, METHOD_OUTDATES);

namespace
{

void *answer_seven()
{
    Self<INSTANCE> self(on_both);
    return self.done(reinterpret_cast<void *>(7));
}

class Addons : public testing::Test
{
protected:
    static void SetUpTestSuite() { insert_own_addons(); }
    void SetUp() override
    {
        wall = send(Wall, "new-instance", "wall");
        lorry = send(Lorry, "new-instance", "lorry");
    }
    void TearDown() override
    {
        send(wall, "delete");
        send(lorry, "delete");
    }
    WALL *wall;
    CAR *lorry;
};

TEST_F(Addons, DeclaredMethodsFindTheirDataInEveryClass)
{
    EXPECT_EQ(send(wall, "set-color", 3), wall);
    EXPECT_EQ(send(lorry, "set-color", 4), lorry);
    EXPECT_EQ(wall->paint.color, 3);
    EXPECT_EQ(lorry->paint.color, 4);
    EXPECT_EQ(wall->height, 0);
    EXPECT_FALSE(send(wall, "set-color", 3.5)); // checked like the methods of classes
    METHOD *method = send(Wall, "find-method", "set-color");
    EXPECT_EQ(method->flags, METHOD_OUTDATES);
    EXPECT_EQ(g_is_kind_of(lorry, Paint), 1);
    EXPECT_EQ(g_is_kind_of(Paint, Paint), 0);
    EXPECT_EQ(g_get_addon_offset(Lorry, Paint), int(offsetof(CAR, paint)));
    EXPECT_EQ(reported([&] { EXPECT_EQ(g_get_addon_variables(Paint, Paint), nullptr); }),
              "g_get_addon_variables: class not found");
}

TEST_F(Addons, UsesAreCounted)
{
    ADDON *addon = send(Root, "add-addon", "seven", 0);
    EXPECT_EQ(send(addon, "add-method", "seven", answer_seven), addon);
    EXPECT_EQ(send(Car, "use-addon", addon, 0), Car);
    EXPECT_EQ(send(Car, "use-addon", addon, 0), Car);
    EXPECT_EQ(send(lorry, "seven").number(), 7);
    EXPECT_EQ(g_get_addon_variables(lorry, addon), nullptr);
    EXPECT_EQ(send(Lorry, "uses-addon", addon), Lorry);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(Lorry, "use-addon", addon, 0)); }),
              "instance_add_addon: superclass already added");
    EXPECT_EQ(Lorry->used_addons->head, nullptr); // a refusal leaves no trace
    send(Car, "unuse-addon", addon);
    EXPECT_TRUE(send(lorry, "find-method", "seven"));
    send(Car, "unuse-addon", addon);
    EXPECT_FALSE(send(lorry, "find-method", "seven"));

    // Methods reach the classes that use the add-on already, and leave with it.
    send(Car, "use-addon", addon, 0);
    send(Wall, "use-addon", addon, 0);
    send(addon, "add-method", "again", answer_seven);
    EXPECT_EQ(send(wall, "again").number(), 7);
    send(addon, "delete-method", "again");
    EXPECT_FALSE(send(wall, "find-method", "again"));
    EXPECT_EQ(send(Root, "delete-addon", addon), Root);
    EXPECT_FALSE(send(wall, "find-method", "seven"));
    EXPECT_FALSE(send(lorry, "find-method", "seven"));
    EXPECT_FALSE(send(Car, "uses-addon", addon));
}

TEST_F(Addons, AChildMayShareItsParentsData)
{
    ADDON *gloss = send(Root, "add-addon", "gloss", sizeof(PAINT));
    EXPECT_EQ(send(gloss, "assign-parent", Paint, 1), gloss);
    EXPECT_EQ(send(Wall, "use-addon", gloss, offsetof(WALL, paint)), Wall);
    EXPECT_EQ(g_get_addon_variables(wall, gloss), &wall->paint);
    EXPECT_EQ(reported([&] { send(gloss, "assign-parent", Paint, 1); }),
              "addon_assign_parent: only one parent allowed");
    EXPECT_EQ(reported([&] { send(Root, "delete-addon", Paint); }),
              "root_delete_addon: this addon has subs, remove them first");
    EXPECT_EQ(
        reported([&] { EXPECT_FALSE(send(Lorry, "use-addon", gloss, offsetof(CAR, paint))); }),
        "addon_add_on: shared struct used on superclass");
    send(Root, "delete-addon", gloss);
    EXPECT_TRUE(send(Wall, "uses-addon", Paint));
    EXPECT_EQ(Paint->refcount, 0);
}

TEST_F(Addons, AParentThatWasDeletedTooOftenLeavesWholeChildren)
{
    ADDON *parent = send(Root, "add-addon", "parent", 4);
    ADDON *child = send(Root, "add-addon", "child", 4);
    send(child, "assign-parent", parent, 1);
    send(parent, "delete");
    send(parent, "delete");
    EXPECT_TRUE(!child->parent && child->root == child);
    send(Root, "delete-addon", child);
    EXPECT_EQ(Addon->first_instance, reinterpret_cast<INSTANCE *>(Paint));
}

TEST_F(Addons, AClassIsForgottenEvenWithoutItsMethod)
{
    CLASS *user = send(Root, "new-class", "User", sizeof(INSTANCE));
    ADDON *seven = send(Root, "add-addon", "seven", 0);
    send(seven, "add-method", "seven", answer_seven);
    send(user, "use-addon", seven, 0);
    send(user, "delete-method", "seven");
    send(user, "delete");
    auto *method = static_cast<ADDON_METHOD *>(seven->methods->head->data);
    EXPECT_TRUE(send(method->classes, "is-empty"));
    send(Root, "delete-addon", seven);
}

TEST_F(Addons, DataMustLieInsideTheInstance)
{
    ADDON *big = send(Root, "add-addon", "big", 1000);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(Wall, "use-addon", big, offsetof(WALL, paint))); }),
              "instance_add_addon: data lies outside the instance");
    send(Root, "delete-addon", big);
}

TEST_F(Addons, AClassTakesItsAddonsWithIt)
{
    CLASS *owner = send(Root, "new-class", "Owner", sizeof(INSTANCE) + 16);
    CLASS *user = send(owner, "new-class", "User", sizeof(INSTANCE) + 16);
    ADDON *parent = send(owner, "add-addon", "parent", 8);
    ADDON *child = send(owner, "add-addon", "child", 0);
    send(child, "assign-parent", parent, 1);
    send(user, "use-addon", child, sizeof(INSTANCE));
    EXPECT_EQ(reported([&] {
                  send(user, "delete");
                  send(owner, "delete");
              }),
              "");
    EXPECT_FALSE(send(Root, "find-class", "Owner"));
    EXPECT_EQ(Addon->first_instance, reinterpret_cast<INSTANCE *>(Paint));
}

} // namespace
