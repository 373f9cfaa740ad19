// What happens inside "handle": questions, long computations, panels of display methods, pictures.
#include "manager/desk.hh"

#include <unistd.h>

#include "printed.hh"
#include "zolpa/scene/scene.h"
#include "zolpa/widgets/texts.h"
#include "zolpa/widgets/vhdl.h"

using namespace zl;
using namespace zl::test;

using MainLoop = Desk;

TEST_F(MainLoop, RefusesWhatItCannotShow)
{
    auto refused = [&](const void *object) {
        return reported([&] { EXPECT_FALSE(send(manager, "handle", object)); });
    };
    EXPECT_EQ(refused(nullptr), "no instance to handle by manager");
    EXPECT_EQ(refused(manager), "manager_handle: can only handle TreeObjects");
    control.later([&] {
        EXPECT_EQ(refused(actor), "manager_handle: already active for this manager");
        EXPECT_EQ(manager->current, reinterpret_cast<INSTANCE *>(actor));
    });
    show();
    EXPECT_EQ(manager->current, nullptr);
    g_batch_mode = 1;
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(send(manager, "handle", actor)); }),
              "manager_handle: g_batch_mode is set, aborting\n");
    g_batch_mode = 0;
}

TEST_F(MainLoop, QuestionsNest)
{
    LAYER *layer = add_layer("layer", 1, 14);
    add_button(layer, "ask");
    std::vector<int> answers;
    act = [&] {
        bool first = answers.empty();
        answers.push_back(-1);
        if (first)
            answers[0] = g_msgbox("Question", "first", mbfYes | mbfNo | mbfRecursive);
        else
            answers[1] = g_msgbox("Question", "second", mbfOk | mbfCancel | mbfRecursive);
    };
    control.later([&] { control.click("ask"); });
    control.later([&] {
        EXPECT_TRUE(control.shows("first"));
        send(layer, "set-pref-pos", 1.0, 25.0); // out of the way of the boxes
        send(manager, "check-refresh");
        control.click("ask");
    });
    control.later([&] {
        EXPECT_TRUE(control.shows("second"));
        send(manager->menu->above->above, "set-pref-pos", 1.0, 6.0);
        send(manager, "check-refresh");
        control.click("No"); // the other one comes first
    });
    control.later([&] {
        EXPECT_EQ(answers, (std::vector<int>{-1, -1}));
        EXPECT_TRUE(control.shows("when other Messageboxes are closed."));
        control.click("dismiss");
    });
    control.later([&] { control.click("Ok"); });
    show();
    EXPECT_EQ(answers, (std::vector<int>{mbfNo, mbfOk}));
    EXPECT_EQ(order(), "main layer");
}

TEST_F(MainLoop, TellsInTheWindowWhatFailsUntilTheUserGoesOn)
{
    add_button(add_layer("layer", 1, 14), "try");
    ITEM *unknown = send(Button, "new-instance", "no-such-method", actor, "misspelt");
    send(manager->menu->above, "add-inter", unknown);
    send(unknown, "delete");
    act = [] {
        error("the mesh that was read from the file has no elements");
        error("nothing to refine");
    };
    const std::string first_line = "the mesh that was read from the file has no";
    control.later([&] { control.click("try"); });
    control.later([&] {
        EXPECT_TRUE(control.shows(first_line));
        EXPECT_TRUE(control.shows("elements"));
        control.click("misspelt");
    });
    control.later([&] {
        EXPECT_FALSE(control.shows(first_line));
        EXPECT_TRUE(control.shows("No method \"no-such-method\" on Actor"));
        control.click("opts");
    });
    control.later([&] { EXPECT_TRUE(control.shows("ZOLPA")); });
    printed(2, [&] { printed(1, [&] { show(); }); });
}

TEST_F(MainLoop, TheButtonsOfABoxLieInTheWindow)
{
    const std::string path(60, 'a');
    std::string report;
    for (int line = 0; line < 40; line++) report += "a line of the report\n";
    auto expect_inside = [&](const char *label) {
        const GRECT place = control.place_of(label);
        EXPECT_TRUE(place.x0 > 0 && place.x1 < 12 && place.y0 > 0 && place.y1 < 26) << label;
        control.click(label);
    };
    control.later([&] {
        control.later([&] { expect_inside("Yes"); });
        EXPECT_EQ(g_msgbox(path.c_str(), report.c_str(), mbfYes | mbfNo), mbfYes);
        g_infobox(path.c_str(), report.c_str());
        send(manager, "check-refresh");
        expect_inside("dismiss");
    });
    show();
    EXPECT_EQ(order(), "main");
}

TEST_F(MainLoop, TheTerminalAnswersWithoutAWindow)
{
    EXPECT_EQ(printed(1, [] { EXPECT_EQ(g_msgbox(nullptr, nullptr, 0), 0); }), "Alert: NULL\n");
    EXPECT_EQ(printed(2, [] { g_infobox("a", "b"); }), "a: b\n");
    EXPECT_EQ(printed(1, [] { EXPECT_EQ(g_msgbox("a", "b", mbfOk), 0); }), "a: b\nO)k : ");
    int ends[2], input = dup(STDIN_FILENO);
    ASSERT_EQ(pipe(ends), 0);
    ASSERT_EQ(write(ends[1], "\nyes\nc\n", 7), 7);
    close(ends[1]);
    dup2(ends[0], STDIN_FILENO);
    clearerr(stdin);
    EXPECT_EQ(printed(1, [] { EXPECT_EQ(g_msgbox("a", "b", mbfYes | mbfNo), mbfYes); }),
              "a: b\nY)es, N)o : a: b\nY)es, N)o : \n");
    printed(1, [] { EXPECT_EQ(g_msgbox("a", "b", mbfOk | mbfCancel), mbfCancel); });
    dup2(input, STDIN_FILENO);
    clearerr(stdin);
}

TEST_F(MainLoop, ComputationsAreInterrupted)
{
    LAYER *layer = add_layer("layer", 1, 5);
    add_button(layer, "compute");
    int i = 0;
    size_t left = 0;
    act = [&] {
        EXPECT_FALSE(send(manager, "process-events", nullptr)) << "there is nobody to stop it";
        send(manager, "disable-menu", &i, 0.0, 2.0, int(dfInt)); // it counts further than it said
        EXPECT_EQ(layer->active, INACTIVE);
        for (; i < 10 && send(manager, "process-events", nullptr); i++) {
            if (i == 0) {
                control.press(5, 20);
                control.hold(3);
            }
            if (i == 1) left = control.events.size();
            if (i == 5) {
                control.release();
                control.click("abort");
            }
        }
        send(manager, "enable-menu");
        EXPECT_EQ(layer->active, ACTIVE);
    };
    control.later([&] { control.click("compute"); });
    show();
    EXPECT_EQ(i, 6);
    EXPECT_EQ(left, 2u) << "a held button stops nothing";
    EXPECT_EQ(order(), "main layer");
    EXPECT_EQ(reported([&] { send(manager, "enable-menu"); }),
              "manager_enable_menu: unbalanced calls to enable/disable menu");
}

TEST_F(MainLoop, PanelsStayWhileTheirOrderDoes)
{
    std::string keys, made;
    std::map<char, ITEM *> items;
    display = [&] {
        for (char &key : keys) {
            char name[] = {key, '\0'};
            static const char ids[256] = {};
            if (!send(manager, "new-handle", ids + key, 1)) continue;
            made += key;
            if (!items[key]) items[key] = send(StaticText, "new-instance", name, name);
            send(manager, "add-inter", items[key]);
        }
    };
    auto draw = [&](const char *order_of_keys) {
        keys = order_of_keys;
        made.clear();
        g_ctl_draw_procedure(manager);
        return made;
    };
    control.later([&] {
        EXPECT_EQ(draw("abc"), "abc");
        EXPECT_EQ(draw("abc"), "");
        EXPECT_EQ(draw("acb"), "cb");
        EXPECT_TRUE(items['a']->group && items['c']->group);
        send(items['c'], "delete");
        send(items['c'], "delete");
        send(items['c'], "delete"); // it is gone before its panel
        items['c'] = nullptr;
        EXPECT_EQ(draw("b"), "b");
        EXPECT_FALSE(items['a']->group);
        EXPECT_FALSE(send(manager, "new-handle", &keys, 1)) << "only while a frame is drawn";
        send(manager, "new-handle", nullptr, 0);
        EXPECT_FALSE(items['b']->group);
    });
    show();
    for (auto [key, item] : items)
        if (item) send(item, "delete");
}

TEST_F(MainLoop, QualityFollowsTheSpeed)
{
    LAYER *layer = add_layer("layer", 1, 5);
    std::vector<double> drawn;
    display = [&] {
        double quality;
        send(manager, "get-display-quality", &quality);
        drawn.push_back(quality);
        if (quality < 1) send(manager, "low-display-quality");
    };
    manager->auto_quality = 1;
    manager->min_frequency = 1e6; // never reached
    auto ask = [&] { send(manager, "set-graphic-redraw", 1); };
    control.later([&] {
        drawn.clear();
        control.press(3, 5.5);
        ask();
    });
    control.later([&] {
        control.move(4, 5.5);
        ask();
    });
    control.later([&] { control.release(); });
    show();
    ASSERT_EQ(drawn.size(), 3u);
    EXPECT_EQ(drawn[0], 1);
    EXPECT_LT(drawn[1], 0.6);
    EXPECT_EQ(drawn[2], 1) << "a whole picture follows";
    EXPECT_EQ(layer->constr_pos[0], 2);
}

TEST_F(MainLoop, TellsWhoDependsOnTheObject)
{
    ACTOR *watcher = send(Actor, "new-instance", "watcher");
    std::function<void()> told;
    watcher->act = &told;
    int count = 0;
    told = [&] { count++; };
    send(manager, "add-cross-depend", watcher, "act");
    send(manager, "add-cross-depend", watcher, "act");
    send(manager, "set-current-object", actor);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(reported([&] { send(manager, "remove-cross-depend", watcher, "other"); }),
              "Instance not found in cross-dependend list");
    send(manager, "add-display-object", watcher, "act");
    g_ctl_draw_procedure(manager);
    EXPECT_EQ(count, 2);
    send(watcher, "delete"); // without a word to the manager
    send(manager, "set-current-object", nullptr);
    g_ctl_draw_procedure(manager);
    EXPECT_EQ(count, 2);
}

// The second manager gets the memory of the first one.
TEST_F(MainLoop, ObjectsMayOutliveTheManagerThatShowedThem)
{
    ACTOR *actors[2];
    MANAGER *other = nullptr;
    for (ACTOR *&each : actors) {
        if (other) send(other, "delete");
        each = send(Actor, "new-instance", "actor");
        other = send(Manager, "new-instance", "other");
        send(other, "set-current-object", each);
    }
    send(actors[0], "delete");
    EXPECT_EQ(other->current, reinterpret_cast<INSTANCE *>(actors[1]));
    send(actors[1], "delete");
    EXPECT_EQ(other->current, nullptr);
    send(other, "delete");
}

TEST_F(MainLoop, OtherObjectsComeBesideTheOneOnShow)
{
    ACTOR *other = send(Actor, "new-instance", "other");
    control.later([&] {
        SCENE *beside = send(manager, "insert-object", other, 0, 0, 0);
        ASSERT_TRUE(beside);
        EXPECT_EQ(beside->object, reinterpret_cast<INSTANCE *>(other));
        INSTANCE_NODE *scene = manager->instances->next;
        ASSERT_TRUE(scene);
        EXPECT_STREQ(scene->object->name, "expand");
        EXPECT_EQ(manager->instances->kind, 'd');
    });
    show();
    send(other, "delete");
}

TEST_F(MainLoop, BothEyesGetAPicture)
{
    static std::vector<int> eyes;
    eyes.clear();
    STEREO_DEV stereo = {1, [](int eye) { eyes.push_back(eye); }, 0};
    device.abilities[G_STEREO_ABILITY] = 1;
    device->attribute(G_MODE_SET, G_STEREO, &stereo);
    device.forget();
    g_ctl_draw_procedure(manager);
    EXPECT_EQ(eyes, (std::vector<int>{-1, 1, 0}));
    EXPECT_EQ(device.frames, 2);
}
