// The projects "item-clone" and "item-edit".
#include "devices/rendered.hh"
#include "manager/desk.hh"
#include "printed.hh"
#include "projects/project.hh"
#include "projects/tools/items/item_edit.hh"
#include "scratch_directory.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Items : public Desk
{
protected:
    Items()
    {
        g_project_use("item-clone", 1);
        g_project_use("item-edit", 1);
        act = [this] { actions++; };
    }
    ~Items() override
    {
        g_project_unuse("item-edit");
        g_project_unuse("item-clone");
    }

    template <class Record = ITEM, class... Tags> Record *add(CLASS *isa, const Tags &...tags)
    {
        Record *item = new_item(isa, I_Instance, actor, I_Method, "act", tags..., I_End);
        send(panel, "add-inter", item);
        return item;
    }
    void user(std::initializer_list<const char *> clicks)
    {
        for (const char *text : clicks) control.later([=, this] { control.click(text); });
        show();
    }
    // Types into a field of an item's editor.
    static void enter(ITEM *editor, const char *field_name, const char *text)
    {
        INPUT *field = send(editor, "get-entry-by-name", field_name, 9);
        strcpy(static_cast<char *>(field->vhdl->value), text);
        send(field, field->action, nullptr);
    }

    LAYER *panel = add_layer("panel", 0, 4, 8, 6);
    int actions = 0;
};

TEST_F(Items, ACopiedLayerActsThroughItsSourceAndOutlivesIt)
{
    auto flag = std::make_unique<int>(0);
    const BUTTON_LABEL labels[] = {{1, "one"}, {2, "two"}, {}};
    add(Checkbox, I_Name, "flag", I_Var, flag.get());
    auto *cycle = add<CYCLE_BUTTON>(Cycle_Button, I_Name, "cycle", I_LabelList, labels);
    add(Button, I_Name, "away", I_Instance, panel, I_Method, "hide");
    LAYER *copy = send(manager, "clone-item", "/panel");
    ASSERT_TRUE(copy);
    EXPECT_STREQ(copy->name, "C: panel");
    send(copy, "show"); // over its source
    user({"flag", "one"});
    EXPECT_EQ(*flag, 1);
    EXPECT_STREQ(cycle->label, "two");
    EXPECT_TRUE(control.shows("two"));
    EXPECT_EQ(actions, 2);

    send(panel, "hide"); // the manager had the only reference
    flag.reset();
    user({"flag", "two", "away"});
    EXPECT_EQ(actions, 2);
    EXPECT_FALSE(copy->manager);
    send(copy, "delete");
}

TEST_F(Items, ACopiedRulerHasTheRangeOfItsSourceAndTellsItsTarget)
{
    double value = 3;
    auto *source = add<BAR1D>(Ruler, I_Name, "r", I_Var, &value, dfDouble, I_MinMax, 2, 8);
    BAR1D *copy = send(source, "softcopy", nullptr);
    EXPECT_EQ(std::tuple(copy->min_value, copy->max_value, copy->offset, copy->scale),
              std::tuple(2.0, 8.0, source->offset, source->scale));
    send(copy, copy->action, nullptr);
    EXPECT_EQ(actions, 1);
    send(panel, "hide");
    EXPECT_EQ(copy->vhdl->value, nullptr);
    send(copy, "delete");
}

TEST_F(Items, EachEditorWritesItsOwnItem)
{
    auto *first = add<BUTTON>(Button, I_Name, "first", I_Size, 2, 1);
    auto *second = add<BUTTON>(Button, I_Name, "second", I_Size, 3, 1);
    ITEM *older = send(first, "get-editor"), *newer = send(second, "get-editor");
    EXPECT_EQ(older->pref_size[1], 19);
    enter(older, "label", "100%s");
    EXPECT_STREQ(first->label, "100%s");
    EXPECT_STREQ(first->name, "first");
    EXPECT_EQ(first->pref_size[0], 2);

    send(panel, "hide");
    enter(newer, "name", "gone");
    send(older, "delete");
    send(newer, "delete");
}

TEST_F(Items, TheHelpTextComesBackOnlyFromAnEditorThatSucceeds)
{
    ScratchDirectory directory;
    const std::string path = getenv("PATH");
    setenv("PATH", (directory.path + ":" + path).c_str(), 1);
    ITEM *item = add(Button, I_HelpText, "50%d");
    for (auto [script, expected] : {std::pair{"echo ' more' >> \"$1\"", "50%d more\n"},
                                    {"rm -r \"${1%/*}\"; exit 1", "50%d more\n"}}) {
        std::ofstream("vi") << "#!/bin/sh\n" << script;
        std::filesystem::permissions("vi", std::filesystem::perms::owner_all);
        reported([&] { send(item, "edit-help-text"); });
        EXPECT_STREQ(item->help_text, expected);
    }
    setenv("PATH", path.c_str(), 1);
}

TEST_F(Items, ClicksMarkItemsExceptInTheEditorAndWhatItOpened)
{
    ITEM *target = add(Button, I_Name, "target", I_Size, 3, 1);
    send(item_edit::edit_layer, "show");
    user({"choose item", "target", "item editor", "rel-x"});
    EXPECT_EQ(actions, 0);
    EXPECT_EQ(item_edit::marked_item, target);
    EXPECT_TRUE(target->item_flags & ITEM_RELATIVE_WIDTH);
    item_edit::editor_active = 0;
}

TEST_F(Items, TheMarkedItemMovesAmongItsSiblingsAndIsPrintedWithoutItsMark)
{
    ScratchDirectory directory;
    ITEM *first = add(Button, I_Name, "a/b", I_Size, 3, 1, I_ColorRGB, 0, 0, 1);
    ITEM *second = add(Button, I_Name, "second", I_Size, 3, 1);
    send(manager, "mark-item", first);
    for (const char *command : {"inc-inter", "inc-inter"}) send(Manager, command);
    EXPECT_EQ(panel->first_item, second);
    send(Manager, "dec-inter");
    EXPECT_EQ(panel->first_item, first);

    ASSERT_TRUE(send(Manager, "marked-write-ps"));
    const Picture picture = printed_page("a_b.eps", "-dEPSCrop");
    EXPECT_NEAR(picture.width, 3 * picture.height, 4);
    EXPECT_EQ(picture.near(0.15, 0.5), (Pixel{0, 0, 255}));
    EXPECT_EQ(std::ranges::count(picture.pixels, Pixel{255, 255, 0}), 0);
    send(panel, "hide");
    EXPECT_TRUE(send(Manager, "set-item-name"));
}

} // namespace
