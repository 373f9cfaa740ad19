// The pages "manag" and "opts": the object tree, the method lists, the panels and the main time.
#include <sstream>

#include "kernel/system/kept_report.hh"
#include "kernel/system/text.hh"
#include "menus/menu_desk.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa/menus.h"
#include "zolpa/widgets.h"

namespace zl::test
{
namespace
{

class Pages : public MenuDesk
{
protected:
    // Words: the arrows of the cross, and the names of the tree buttons.
    void perform(const std::string &words)
    {
        const std::map<std::string, std::string> cross = {
            {"^", "[0][1]"}, {"<", "[1][0]"}, {">", "[1][2]"}, {"v", "[2][1]"}};
        std::istringstream text(words);
        for (std::string word; text >> word;)
            EXPECT_TRUE(click_at(cross.contains(word) ? "/main/manag/bigbutton" + cross.at(word)
                                                      : "/main/manag/object-tree/" + word));
    }
    static std::string entries(const XLIST *list)
    {
        std::string text;
        for (STRING_LIST *entry = list->list->first; entry; entry = entry->next)
            text += entry->string + std::string("|");
        return text;
    }
};

TEST_F(Pages, TheTreeIsEdited)
{
    const struct {
        const char *actions, *tree, *current, *note = nullptr;
    } cases[] = {
        {"v > < v ^", "A(a) B(b) C(c)", "B"},
        {"v delete-one", "A(a) C(c)", "C"},
        {"v delete-all", "A(a)", "A"},
        {"v > delete-one", "A(a) B() C(c)", "B"},
        {"delete-one", "A(a) B(b) C(c)", "A", "Can't delete this object"},
        {"> expand", "A(expand(a)) B(b) C(c)", "expand"},
        {"v expand", "A(a) expand(B(b) C(c))", "expand"},
        {"expand > delete-one", "expand(B(b) C(c))", "B"},
        {"copy", "A(a) B(b) C(c)", "A", "Need a marked Instance"},
        {"mark > copy", "A(a) B(b) C(c)", "a", "Must stay on a Scene"},
        {"mark v v copy", "A(a) B(b) C(c)", "C", "loop detected"},
        {"mark copy", "A(a) C: A(a) B(b) C(c)", "A"},
        {"v mark ^ copy", "A(a) C: B(B(b) C(c)) B(b) C(c)", "A"},
        {"v v mark hardcopy", "A(a) B(b) C(c) H: C(H: c)", "C"},
        {"> mark < v hardcopy", "A(a) B(b) H: a(H: a) C(c)", "B"},
        {"> mark < v > delete-one copy", "A(a) B(a) C(c)", "B"},
        {"> mark delete-one v hardcopy", "A() B(b) H: a(a) C(c)", "B"}, // cut and pasted
        // C is below the copy, too, although the way to it did not lead through that.
        {"v mark ^ copy mark v mark v v copy", "A(a) C: B(B(b) C(c)) B(b) C(c)", "C",
         "loop detected"},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.actions);
        begin_with(new_chain("ABC"));
        perform(each.actions);
        if (each.note) expect_note(each.note);
        EXPECT_EQ(tree(), each.tree);
        EXPECT_STREQ(manager->current->name, each.current);
        if (send(manager, "get-mark-instance")) perform("mark");
        while (manager->instances) send(manager, "pop-instance");
        EXPECT_EQ(count(Scene) + count(Triang2d), 0);
    }
}

TEST_F(Pages, TheWayToAnObjectIsFound)
{
    SCENE *root = new_chain("ABC"), *inner = new_chain("XY");
    send(root->next_scene, "set-object", inner);
    send(inner, "delete");
    begin_with(root);
    auto go_to = [&](void *target) {
        std::string path = send(manager, "goto-instance", target) ? "" : "?";
        for (INSTANCE_NODE *node = manager->instances; node; node = node->next)
            path = char(node->kind) + (node->object->name + path);
        return path;
    };
    EXPECT_EQ(go_to(inner->next_scene->object), " AnBdXnYdy");
    EXPECT_EQ(go_to(root->next_scene->next_scene->object), " AnBnCdc");
    EXPECT_EQ(go_to(manager->current), " AnBnCdc");
    EXPECT_EQ(go_to(actor), " AnBnCdc?");
    EXPECT_EQ(go_to(root->next_scene), " AnB");
    inner->next_scene->next_scene = inner; // a ring
    printed(1, [&] { EXPECT_EQ(go_to(actor), " AnB?"); });
    inner->next_scene->next_scene = nullptr;
}

TEST_F(Pages, TheMiddleOfTheCrossRenames)
{
    begin_with(new_chain("A"));
    click_at("/main/manag/bigbutton[1][1]");
    click_at("/info-list/info-list/name");
    exec_macro(
        manager,
        {{G_HOT_ENTER_CHARS, std::string(40, 'x'), 0, 0}, {G_HOT_ENTER_CTL_KEY, "", KEY_RETURN, 1}},
        event_from_nowhere());
    click_at("/info-list/info-list/Ok");
    EXPECT_EQ(order(), "main");
    EXPECT_EQ(manager->current->name, std::string(40, 'x'));
    EXPECT_EQ(item_at<BUTTON>("/main/manag/bigbutton[1][1]")->label,
              "\"" + std::string(38, 'x') + "\"\nScene");
}

TEST_F(Pages, ScenesGetMatricesAndMaterials)
{
    SCENE *first = new_chain("AB"), *second = first->next_scene;
    first->suprop = send(Suprop, "new-instance", "gold");
    first->suprop->suprop_dev.shininess = 77;
    begin_with(first);
    click_at("/main/manag/scene/trans");
    click_at("/scene-trans/mode/model");
    auto *editor = item_at<MATRIX_EDIT>("/scene-trans/matrix");
    editor->current.translation[0] = 0.5;
    send(editor, "compute-matrix", 0);
    perform("mark v");
    EXPECT_EQ(editor->matrix, &second->matrix);
    EXPECT_EQ(editor->active, INACTIVE);
    click_at("/main/manag/scene/copy-trans");
    click_at("/main/manag/scene/copy-suprop");
    EXPECT_EQ(second->matrix[0][3], 0.5);
    EXPECT_STREQ(item_at<BUTTON>("/scene-trans/mode")->label, "model");
    EXPECT_NE(second->suprop, first->suprop);
    EXPECT_EQ(second->suprop->suprop_dev.shininess, 77);
    click_at("/scene-trans/dismiss");
    EXPECT_EQ(manager->cross, nullptr);
}

TEST_F(Pages, MethodsAreChosenFromLists)
{
    CLASS *sub = send(Actor, "new-class", "Mime", int(sizeof(ACTOR)));
    for (const char *name : {"shaded-disp", "shaded-disp-help", "bow-send"})
        send(sub, "add-method", name, actor_act);
    ACTOR *mime = send(sub, "new-instance", "mime");
    int acts = 0;
    act = [&] { acts++; };
    mime->act = &act;
    SCENE *scene = send(Scene, "new-instance", "stage");
    scene->object = (INSTANCE *)mime;
    begin_with(scene);

    for (auto [choice, stored] : {std::pair("shaded", "shaded-disp"),
                                  {"@Actor:display", "@Actor:display"},
                                  {"default", nullptr}}) {
        confirm(open_list("/main/manag/scene/scene-display-method"), choice);
        EXPECT_STREQ(g_strip_method(scene->method), stored);
    }
    perform(">");
    XLIST *list = open_list("/main/manag/misc/display-method");
    EXPECT_EQ(entries(list), "../ (Actor)|./  (Mime)|display|shaded|");
    confirm(list, "../ (Actor)");
    EXPECT_EQ(entries(list), "../ (TreeObject)|./  (Actor)|Mime/|display|");
    confirm(list, "Mime/");
    perform("<"); // the scene has no such method
    EXPECT_EQ(printed(2, [&] { confirm(list, "shaded"); }),
              "Must be on a (subclass of) Mime to use this disp-method: shaded-disp.\n");
    perform(">");
    confirm(list, "shaded");
    EXPECT_STREQ(manager->display_method, "shaded-disp");
    confirm(open_list("/main/manag/misc/send-method"), "bow");
    EXPECT_EQ(acts, 1);
    EXPECT_EQ(order(), "main");
}

TEST_F(Pages, AMethodLayerChoosesTheDisplayMethod)
{
    begin_with(new_chain("A"));
    LAYER *layer = send(MethLayer, "new-instance", "styles", mltDisplay);
    EXPECT_TRUE(send(layer, "add-button", "no-disp", "nothing at all"));
    EXPECT_NE(reported([&] { send(layer, "add-button", "no-disp", "nothing at all"); }), "");
    EXPECT_NE(reported([&] { send(layer, "add-button", "fit2window-send", "fit"); }), "");
    EXPECT_EQ(layer->pref_size[1], 3.75);
    send(layer, "show");
    click_at("/styles/nothing at all");
    EXPECT_STREQ(manager->display_method, "no-disp");
    EXPECT_EQ(order(), "main");
    send(layer, "delete");
}

TEST_F(Pages, WhatOneObjectDoesIsNoFailureOfTheNextOnes)
{
    SCENE *chain = new_chain("AB");
    INSTANCE *line = send(Triang1d, "new-instance", "line");
    send(chain->next_scene, "set-object", line);
    send(line, "delete");
    take_report();
    printed(2, [&] {
        send(chain, "switch-orient-send");
        EXPECT_EQ(take_report(), "");
        send(chain->next_scene, "switch-orient-send");
        EXPECT_EQ(take_report(), "No method \"switch-orient-send\" on Triang1d");
    });
    send(chain, "delete");
}

TEST_F(Pages, PagesCanBeTurnedBetweenDispAndTheMethod)
{
    begin_with(new_chain("A"));
    send(manager, "set-user-level", 1);
    ITEM *shrink = new_item(Button, I_Name, "shrink", I_Method, "shrink-disp", I_End);
    send(manager, "add-inter-for-opt", shrink, 2);
    for (const char *path : {"opt-0/disp", "opt-row/opt-2", "opt-2/shrink"})
        EXPECT_TRUE(click_at(std::string("/main/opts/") + path)) << path;
    char *method = nullptr;
    send(manager, "get-display-method", &method);
    EXPECT_STREQ(method, "shrink-disp");
    g_strfree(method);
    send(manager, "remove-inter", shrink);
    send(shrink, "delete");
}

TEST_F(Pages, PanelsFillTheOptionPages)
{
    begin_with(new_chain("A"));
    show_page("opts");
    double values[30] = {};
    std::vector<ITEM *> rulers;
    for (double &value : values) {
        rulers.push_back(send(Ruler, "new-instance", &value, "value", dfDouble));
        EXPECT_TRUE(send(manager, "add-inter-for-opt", rulers.back(), 7));
    }
    EXPECT_STREQ(rulers.front()->group->name, "opt-1");
    EXPECT_STREQ(rulers.back()->group->name, "opt-2");
    rulers.push_back(send(Slider, "new-instance", &values[3], "again", dfDouble));
    EXPECT_FALSE(send(manager, "add-inter", rulers.back()));
    for (ITEM *ruler : rulers) {
        send(manager, "remove-inter", ruler);
        EXPECT_EQ(ruler->group, nullptr);
        send(ruler, "delete");
    }

    act = [] { ADD_FAILURE(); };
    send(manager, "add-inter", send(Button, "new-instance", "act", actor, "style"));
    send(manager, "set-user-level", 1);
    click_at("/main/opts/opt-0/disp");
    click_at("/main/opts/opt-0/style");
    EXPECT_STREQ(manager->display_method, "act");
    click_at("/main/opts/opt-0/disp");
    click_at("/main/opts/opt-0/disp");
    EXPECT_STREQ(manager->display_method, "display");
}

TEST_F(Pages, TheMainTimeIsPlayed)
{
    actor->refcount++;
    begin_with(actor);
    g_bar1d_put_bar_value(item_at<BAR1D>("/main/manag/animation/no-of-steps"), 4);
    const struct {
        const char *mode, *button;
        double start;
        const char *times; // the user aborts after the sixth frame
    } cases[] = {{"play", "play", 1, "0.25 0.5 0.75 1 1 "},
                 {"play", "reverse-play", 0.4, "0.15 0 "},
                 {"step", "reverse-play", 0, "1 "},
                 {"loop", "play", 0.4, "0.65 0.9 0 0.25 0.5 0.75 "},
                 {"floop", "play", 0.4, "0.65 0.9 0 0.25 0.5 0.75 "},
                 {"bounce", "play", 0.4, "0.65 0.9 1 0.75 0.5 0.25 "}};
    std::string times;
    display = [&] {
        times += format("%g ", g_maintime);
        if (std::ranges::count(times, ' ') == 6) control.click("abort");
    };
    for (const auto &each : cases) {
        click_at(std::string("/main/manag/animation/mode/") + each.mode);
        g_maintime = each.start;
        times = "";
        click_at(std::string("/main/manag/animation/") + each.button);
        EXPECT_EQ(times, each.times) << each.mode;
    }
    times = "";
    send(manager, "animate-send");
    EXPECT_EQ(times, "0 0.25 0.5 0.75 1 ");
}

TEST_F(Pages, TheLocalTimeFollowsUntilItsSceneIsGone)
{
    TIMESTEP *series = send(TimeStep, "put", new_triangle("young"), nullptr, 10.0);
    send(series, "put", new_triangle("old", 2), nullptr, 30.0);
    SCENE *root = new_chain("A"), *last = root;
    TIMESCENE *scenes[2];
    for (TIMESCENE *&scene : scenes) {
        scene = send(TimeScene, "new-instance", "growth");
        send(scene, "set-dynamic", series);
        last = last->next_scene = (SCENE *)scene;
    }
    scenes[1]->sync = 1;
    send(series, "delete");
    begin_with(root);
    auto *ruler = item_at<BAR1D>("/main/manag/local/time");
    EXPECT_STREQ(ruler->label, "TimeScene: \"growth\"");
    for (const char *path :
         {"/main/manag/local/I", "/main/manag/local/time/E", "/time/Use", "/time/Done"})
        EXPECT_TRUE(click_at(path));
    g_maintime = 0.25;
    send(g_main_time_ruler, "transform-maintime");
    for (TIMESCENE *scene : scenes) EXPECT_NEAR(scene->time, 15, 1e-3);
    send(std::exchange(root->next_scene, nullptr), "delete");
    EXPECT_EQ(ruler->vhdl->value, nullptr);
}

TEST_F(Pages, SwitchesReachTheDevice)
{
    begin_with(new_chain("A"));
    device.abilities = {{G_ZBUFF_ABILITY, 1}, {G_STEREO_ABILITY, 1}};
    for (const char *path : {"/main/manag/misc/switches", "/switches/expert", "/switches/depthcue",
                             "/switches/grid-patch/grid mode", "/switches/disp-qual"})
        EXPECT_TRUE(click_at(path));
    EXPECT_EQ(item_at("/switches")->pref_size[1], 15.25);
    EXPECT_EQ(device.attribute<DEPTHCUE_TYPE>(G_DEPTHCUE).type, 1);
    EXPECT_EQ(device->global_grid_patch, G_GRID);
    control.later([&] { control.click(1, 1, EV_BUTTON2); });
    click_at("/switches/full-screen");
    EXPECT_EQ(device.frames, 2);
    control.events.clear();
    expect_box("Invalid Quality", "No");
    EXPECT_FALSE(send(manager, "set-display-quality", 1.5));
    show_page("opts");
    EXPECT_EQ(order(), "main switches");
}

TEST_F(Pages, NewLayersOpenInSightAfterTheWindowHasShrunk)
{
    auto open = [&] {
        LAYER *layer = new_item(Layer, I_Name, "new", I_Size, 5, 4, I_End);
        send(manager, "add-layer", layer);
        send(layer, "delete");
        return layer;
    };
    while (open()->constr_pos[1] < 20) continue;
    send(manager->menu, "set-pref-size", 12.0, 10.0);
    EXPECT_EQ(open()->constr_pos[1], 10);
}

} // namespace
} // namespace zl::test
