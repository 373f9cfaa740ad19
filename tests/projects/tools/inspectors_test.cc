// The projects "inode-edit" and "scene-tree".
#include "kernel/inodes/inode.hh"
#include "manager/desk.hh"
#include "printed.hh"
#include "projects/project.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

class InodeEdit : public Desk
{
protected:
    InodeEdit()
    {
        g_project_use("inode-edit", 1);
        editor = send(InodeEditor, "new-instance", "editor");
        send(editor, "set-instance", sum);
    }
    ~InodeEdit() override
    {
        g_project_unuse("inode-edit");
        EXPECT_EQ(InodeEditor->first_instance, nullptr);
        EXPECT_EQ(InstanceFinder->first_instance, nullptr);
        for (INSTANCE *object : {sum, a, b, c})
            if (object) send(object, "delete");
    }

    void user(std::initializer_list<const char *> clicks)
    {
        for (const char *text : clicks) control.later([=, this] { control.click(text); });
        show();
    }
    static void choose(XLIST *list, const char *entry)
    {
        snprintf(list->choice, sizeof list->choice, "%s", entry);
        send(list, "chose-ready");
    }
    void pick(INSTANCE *object)
    {
        send(editor->finder, "set-sel-instance", object);
        send(editor->finder->chooser, "chose-ready");
    }
    static std::string partners(INSTANCE *object, Side side, const char *name)
    {
        std::string names;
        if (PORT *port = find_port(object, side, name))
            for_each_end(
                port, [&](PORT_END *end) { names += end->peer ? owner_of(end->peer)->name : "-"; });
        return names;
    }

    INODEEDITOR *editor;
    INSTANCE *sum = send(G_Double, "new-instance", "sum"), *a = send(G_Int, "new-instance", "a"),
             *b = send(G_Int, "new-instance", "b"), *c = send(G_Int, "new-instance", "c");
};

TEST_F(InodeEdit, ConnectsTheObjectThatTheUserFindsAndDisconnectsIt)
{
    control.later([&] { control.click("add port"); });
    control.later([&] {
        send(editor->finder, "set-sel-instance", b);
        control.click("Ok");
    });
    control.later([&] {
        EXPECT_TRUE(control.shows("Ingr. ID : b"));
        control.click("Ok");
    });
    show();
    EXPECT_EQ(partners(sum, &INODE::ingredients, "b"), "b");
    EXPECT_EQ(partners(b, &INODE::dependents, "sum"), "sum");

    choose(editor->ingredients.list, "b");
    user({"dis/enable"});
    EXPECT_TRUE(find_port(sum, &INODE::ingredients, "b")->flags & psDisabled);
    user({"disconnect"});
    EXPECT_EQ(partners(sum, &INODE::ingredients, "b"), "-");
    user({"remove"});
    EXPECT_EQ(editor->ingredients.list->list->count, 0);
}

TEST_F(InodeEdit, ActsOnOneConnectionOfAMultiPortOnEitherSide)
{
    send(sum, "add-multi-ingr", "terms", G_Int);
    send(sum, "add-multi-dep", "users");
    send(editor, "refresh");
    for (auto [side, word, port, list] :
         {std::tuple{&INODE::ingredients, std::string("ingr"), "terms", editor->ingredients.list},
          {&INODE::dependents, "dep", "users", editor->dependents.list}}) {
        choose(list, port);
        for (INSTANCE *other : {a, b, c}) {
            send(editor, ("focus-add-" + word).c_str());
            pick(other);
        }
        const std::string all = partners(sum, side, port);
        ASSERT_EQ(all.size(), 3u);
        send(editor, ("focus-rem-" + word).c_str());
        choose(editor->connection_chooser, "b");
        EXPECT_EQ(partners(sum, side, port), (std::string{all[0], all[2]}));
        send(editor, ("focus-m" + word + "-follow").c_str());
        choose(editor->connection_chooser, "c");
        EXPECT_EQ(reinterpret_cast<INODEEDITOR *>(InodeEditor->first_instance)->instance, c);
        EXPECT_EQ(editor->instance, sum);
        send(editor, ("disconnect-focus-" + word).c_str());
    }
}

TEST_F(InodeEdit, SurvivesTheEndOfWhatItShows)
{
    send(sum, "connect", "a", a, "sum");
    send(editor, "refresh");
    choose(editor->ingredients.list, "a");
    send(editor, "find-instance");
    send(editor->finder, "set-sel-instance", b);
    send(std::exchange(b, nullptr), "delete");
    send(editor->finder->chooser, "chose-ready");
    EXPECT_EQ(editor->instance, sum);

    send(std::exchange(sum, nullptr), "delete");
    EXPECT_STREQ(editor->instance_button->label, "NULL");
    EXPECT_EQ(reported([&] { send(editor, "disconnect-focus-ingr"); }), "");
}

TEST_F(InodeEdit, ChangesUpdateMethodsAndTheFlagsOfAMethod)
{
    send(actor, "create-inode");
    send(editor, "set-instance", actor);
    int updates = 0;
    act = [&] { updates++; };
    send(editor, "show-add-update");
    choose(editor->method_chooser, "act -u-o (Actor)");
    for (int i = 0; i < 3; i++)
        send(editor, editor->state_button->method); // update, outdate, update
    EXPECT_EQ(updates, 2);

    METHOD *method = send(Actor, "find-method", "act");
    control.later([&] { choose(editor->status_list, "act -u-o (Actor)"); });
    user({"outdate after sending", "Ok"});
    EXPECT_EQ(method->flags, METHOD_STATIC | METHOD_OUTDATES);
    method->flags = METHOD_STATIC;
}

class SceneTree : public Desk
{
protected:
    SceneTree()
    {
        g_project_use("scene-tree", 1);
        first->next_scene = second;
        first->object = mesh;
        send(manager, "push-instance", first, ' ');
    }
    ~SceneTree() override
    {
        g_project_unuse("scene-tree");
        while (manager->instances) send(manager, "pop-instance");
        send(first, "delete");
    }

    SCENE *first = send(Scene, "new-instance", "first"),
          *second = send(Scene, "new-instance", "second");
    INSTANCE *mesh = send(Triang2d, "new-instance", "mesh");
};

TEST_F(SceneTree, PrintsEachObjectOnceInFull)
{
    second->object = mesh;
    mesh->refcount++;
    EXPECT_EQ(printed(1, [&] { send(first, "print-scene-tree-send"); }),
              "\n  +-first (Scene)  ***\n  | \\-mesh (Triang2d)\n  |  \n"
              "  \\-second (Scene)\n    \\-mesh (Triang2d)  DUP\n     \n");
}

TEST_F(SceneTree, DrawsDataToTheRightOfItsScene)
{
    send(first, "draw-scene-tree-disp");
    ASSERT_EQ(device.patches.size(), 4u); // with the highlight of the current one
    ASSERT_EQ(device.lines.size(), 2u);
    const test::Line next = device.lines[0], back = device.lines[1];
    EXPECT_EQ(next.from[0], next.to[0]);
    EXPECT_GT(next.from[1], next.to[1]);
    EXPECT_EQ(back.to, next.from);
    EXPECT_GT(back.from[0], back.to[0]);
}

TEST_F(SceneTree, EndsForALongChainThatReturnsToItsRoot)
{
    constexpr size_t length = 100000;
    std::vector<SCENE *> chain = {second};
    for (size_t i = 0; i < length; i++)
        chain.push_back(chain.back()->next_scene = send(Scene, "new-instance", "link"));
    chain.back()->next_scene = first;
    send(first, "draw-scene-tree-disp");
    EXPECT_EQ(device.patches.size(), length + 6);
    const std::string text = printed(1, [&] { send(first, "print-scene-tree-send"); });
    EXPECT_NE(text.find("first (Scene)  ***  DUP"), std::string::npos);
    chain.back()->next_scene = nullptr;
}

} // namespace
