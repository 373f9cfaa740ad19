// The life of a project: described by tags, used, added and taken back.
#include "manager/desk.hh"
#include "printed.hh"
#include "projects/project.hh"
#include "zolpa/kernel/addon.h"
#include "zolpa/scene/scene.h"
#include "zolpa/widgets/lists.h"

using namespace zl;

namespace
{

std::string story; // of the methods that projects were sent
std::function<void(PROJECT *)> description;

void *tell(const char *word)
{
    Self<INSTANCE> self(on_both);
    story += word;
    return self.done();
}
void *on_init(int quiet)
{
    return tell(quiet ? "init-quietly " : "init ");
}
void *on_exit_()
{
    return tell("exit ");
}
void *on_update()
{
    return tell("update ");
}
void *set_up()
{
    Self<PROJECT> self(on_instance);
    description(self);
    return self.done();
}

template <class... Tags> PROJECT *described(const char *name, Tags... tags)
{
    PROJECT *project = send(Project, "new-instance", name, "unused", 0);
    ZOLPA(project, "setup")(tags..., PJ_END);
    return project;
}

using Projects = test::Desk;

} // namespace

TEST_F(Projects, MethodsAndItemsLastFromTheFirstUseToTheLast)
{
    static CLASS *Knot, *Tied;
    static double slack;
    static const BUTTON_DESCR buttons[] = {{"untie", &Knot, "untie", {3, 1}, {-100, -100}, 1}, {}};
    static const RULER_DESCR rulers[] = {{&slack, "slack", {-100, -100}, nullptr, dfDouble, -1},
                                         {}};
    PROJECT *rope = described("rope");
    PROJECT *knots = described("knots", PJ_PROJECT, "rope", PJ_CLASS_BY_NAME, "TreeObject", &Knot,
                               "Knot", int(sizeof(INSTANCE)) + 8, PJ_ADDON, &Root, &Tied, "Tied", 8,
                               PJ_CLASS_ADDON_BY_NAME, &Knot, "Tied", int(sizeof(INSTANCE)),
                               PJ_METHOD, &Project, "k-init", on_init, PJ_METHOD, &Project,
                               "k-exit", on_exit_, PJ_METHOD_BY_CLASSNAME, "Project", "k-update",
                               on_update, PJ_INIT, "k-init", PJ_EXIT, "k-exit", PJ_UPDATE,
                               "k-update", PJ_BUTTON_DESCR, buttons, PJ_RULER_DESCR, rulers);
    BUTTON *button = send(knots, "get-item-for-descr", buttons);
    ITEM *ruler = send(knots, "get-item-for-descr", rulers);
    EXPECT_FALSE(Knot);

    for (int round = 0; round < 2; round++) {
        story = "";
        EXPECT_TRUE(g_project_use("knots", 1));
        EXPECT_EQ(class_named("Knot"), Knot);
        EXPECT_TRUE(g_uses_addon(Knot, reinterpret_cast<ADDON *>(Tied)));
        EXPECT_FALSE(button->group);
        EXPECT_TRUE(g_project_use("knots", 0));
        EXPECT_EQ(rope->use_count, 2);
        EXPECT_TRUE(g_project_unuse("knots"));
        EXPECT_TRUE(button->group && ruler->group);
        EXPECT_EQ(static_cast<void *>(button->target), Knot);
        EXPECT_TRUE(g_project_unuse("knots"));
        send(manager, "recalc-cross");
        EXPECT_EQ(story, "init-quietly update exit ");
        EXPECT_FALSE(button->group || ruler->group || rope->use_count);
        EXPECT_FALSE(send(Project, "find-method", "k-init"));
    }
    EXPECT_EQ(reported([] { g_project_unuse("knots"); }), "project_unuse: use count zero");
}

TEST_F(Projects, FaultyTagsAreReportedAndLeftOut)
{
    static CLASS *Never;
    PROJECT *project;
    EXPECT_EQ(printed(2,
                      [&] {
                          project =
                              described("faulty", PJ_CLASS, &Root, &Never, "Never", 0,
                                        PJ_CLASS_ADDON, &Never, &Never, 0, PJ_METHOD, &Root, "m",
                                        nullptr, PJ_ITEM_FOR_OPT, actor, 6, 17, PJ_VERSION, 2, 1);
                          EXPECT_FALSE(send(project, "setup", PJ_END));
                      }),
              "project_setup: invalid class size 0\n"
              "project_setup: class not found\n"
              "project_setup: NULL pointer for method function\n"
              "project_setup: invalid option menu 6\n"
              "project_setup: unknown tag 17\n"
              "project_setup: setup already called on project faulty\n");
    EXPECT_FALSE(project->classes->head || project->methods->head || project->items->head);
    EXPECT_EQ(project->version, 0x201);
}

TEST_F(Projects, MayRequireEachOther)
{
    PROJECT *hen = described("hen", PJ_PROJECT, "egg"), *egg = described("egg", PJ_PROJECT, "hen");
    send(hen, "use", 1);
    EXPECT_EQ(egg->use_count, 1);
    EXPECT_EQ(reported([&] { send(hen, "unuse"); }), "");
    EXPECT_EQ(hen->use_count + egg->use_count, 0);
}

TEST_F(Projects, LoadingOnDemandCanBeTriedAgain)
{
    add_method(Project, "load", set_up);
    PROJECT *late = send(Project, "load-on-demand", "late", "late.gso", "load", 0);
    description = [](PROJECT *) {};
    EXPECT_EQ(reported([&] { send(late, "use", 1); }), "project_use: demand loading failed");
    description = [](PROJECT *project) {
        if (project->flags & PROJECT_ON_DEMAND)
            send(Project, "new-instance", "late", "load", 1);
        else
            send(project, "setup", PJ_AUTHOR, "somebody", PJ_END);
    };
    EXPECT_TRUE(send(late, "use", 1));
    EXPECT_STREQ(late->author, "somebody");
}

TEST_F(Projects, TheObjectJoinsTheScenesAsSoonAsThereAreAny)
{
    PROJECT *house = described("shed");
    send(house, "set-object", static_cast<void *>(send(TreeObject, "new-instance", "roof")));
    SCENE *scene = send(Scene, "new-instance", "first");
    send(scene, "set-object", actor);
    EXPECT_EQ(g_project_add("shed"), house);
    send(manager, "recalc-cross");
    EXPECT_EQ(house->add_count, 0);

    send(manager, "push-instance", scene, ' ');
    send(manager, "recalc-cross");
    ASSERT_TRUE(scene->next_scene);
    EXPECT_STREQ(scene->next_scene->name, "shed");
    EXPECT_EQ(scene->next_scene->object, house->object);
    send(house, "add"); // both scenes hold it
    EXPECT_EQ(house->object->refcount, 1);

    XLIST *list = send(XList, "new-instance", "remove-project", nullptr, "list");
    for (int adds_left : {1, 0, 0}) { // at last the name is only in the field
        send(list, "remove-project");
        EXPECT_EQ(list->list->count, 1);
        strcpy(list->choice, "shed");
        EXPECT_EQ(reported([&] { send(list, "chose-ready"); }), "");
        EXPECT_EQ(house->add_count, adds_left);
    }
    send(list, "delete");

    send(manager, "pop-instance");
    send(scene, "delete");
    EXPECT_FALSE(house->object);
}
