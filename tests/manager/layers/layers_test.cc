// Layers: their order and places, what the user does with their frames, and how they end.
#include "manager/desk.hh"

#include "kernel/objects/free_hook.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

using Layers = Desk;

TEST_F(Layers, KeepTheirOrder)
{
    LAYER *a = add_layer("a", 0, 5);
    add_layer("b", 1, 6);
    LAYER *top = add_layer("top", 2, 7), *other = add_layer("other", 3, 8);
    EXPECT_EQ(order(), "main a b top other");
    for (LAYER *layer : {top, other}) send(layer, "set-to-top", 1);
    add_layer("c", 4, 9);
    EXPECT_EQ(order(), "main a b c other top");
    send(manager, "pop-layer", a);
    EXPECT_EQ(order(), "main b c a other top");
    send(manager, "pop-layer", top);
    EXPECT_EQ(order(), "main b c a top other");
    int references = a->refcount;
    EXPECT_EQ(send(manager, "add-layer", a), manager);
    EXPECT_EQ(a->refcount, references);
    EXPECT_EQ(send(manager, "get-layer", 4.5, 10.5), other);

    LAYER *stranger = send(Layer, "new-instance", "stranger");
    EXPECT_EQ(reported([&] { send(manager, "remove-layer", stranger); }),
              "Layer which should be removed not found in manager");
    EXPECT_EQ(reported([&] { send(manager, "pop-layer", stranger); }),
              "manager_pop_layer: layer not in list");
    send(stranger, "delete");

    other->refcount++;
    send(manager, "remove-layer", other);
    EXPECT_EQ(order(), "main b c a top");
    EXPECT_EQ(other->manager, nullptr);
    send(other, "delete");
}

// Panels that are kept on top are no exception.
TEST_F(Layers, ComeInFrontOfWhatTheyWereOpenedFrom)
{
    LAYER *panel = add_layer("panel", 0, 1, 12, 24);
    panel->refcount++;
    add_button(panel, "open");
    send(panel, "set-to-top", 1);
    act = [&] { add_layer("list", 4, 5); };
    control.later([&] { control.click("open"); });
    control.later([&] {
        EXPECT_EQ(order(), "main panel list");
        add_layer("other", 3, 3); // by the program
        EXPECT_EQ(order(), "main other panel list");
        control.click(6, 5.5); // on the title
    });
    control.later([&] {
        EXPECT_EQ(order(), "main other panel list");
        control.modifiers = EV_CONTROL; // asks for help
        control.click("open", EV_BUTTON2);
        control.modifiers = 0;
    });
    control.later([&] {
        EXPECT_EQ(order(), "main other panel list infobox");
        control.click("dismiss");
    });
    control.later([&] {
        act = [&] { g_msgbox("Question", "Go on?", mbfYes | mbfNo); };
        control.click("open");
    });
    control.later([&] {
        EXPECT_EQ(order(), "main other panel list msgbox");
        control.click("panel"); // its title
    });
    control.later([&] {
        EXPECT_EQ(order(), "main other list panel msgbox");
        control.click("Question");
    });
    control.later([&] {
        send(panel, "hide"); // it can be used when it comes back
        control.click("Yes");
    });
    show();
    EXPECT_EQ(panel->active, ACTIVE);
    send(panel, "delete");
}

// Here the others stay usable.
TEST_F(Layers, DontHideAQuestionThatWaits)
{
    LAYER *panel = add_layer("panel", 0, 1, 12, 12);
    add_layer("top", 0, 14, 12, 10);
    send(panel->above, "set-to-top", 1);
    add_button(panel, "ask");
    act = [&] { g_msgbox("Question", "Go on?", mbfYes | mbfNo | mbfRecursive); };
    control.later([&] { control.click("ask"); });
    for (const char *title : {"panel", "top", "Question"})
        control.later([&, title] { control.click(title); });
    control.later([&] { control.click("Yes"); });
    show();
    EXPECT_EQ(order(), "main panel top");
}

TEST_F(Layers, TakeThePlaceOfTheMenuForAWhile)
{
    LAYER *menu = manager->menu, *other = send(Layer, "new-instance", "other");
    add_layer("a", 0, 5);
    send(manager, "handle-menu", other);
    EXPECT_EQ(order(), "other a");
    send(manager, "handle-menu", menu);
    EXPECT_EQ(order(), "main a");
    send(other, "delete");
}

TEST_F(Layers, ArePlaced)
{
    auto place = [](const LAYER *layer) {
        return std::vector<double>{layer->constr_pos[0], layer->constr_pos[1]};
    };
    using Place = std::vector<double>;
    auto add = [&](double x, double y, int fill_mode) {
        LAYER *layer = send(Layer, "new-instance", "placed");
        send(layer, "set-pref-size", 5.0, 4.0);
        send(layer, "set-pref-pos", x, y);
        if (fill_mode >= 0) send(layer, "set-fill-mode", fill_mode);
        send(manager, "add-layer", layer);
        send(layer, "delete");
        return layer;
    };
    // Without a wish each stands a bit higher and further to the right than the one before.
    Place first = place(add(-100, -100, -1));
    EXPECT_EQ(place(add(-100, -100, -1)), (Place{first[0] + 1, first[1] - 1}));
    // At least a bit of it stays inside, all of it when it has a fill mode.
    EXPECT_EQ(place(add(50, 50, -1)), (Place{12 - 0.3, 26 - 0.3 + 4}));
    EXPECT_EQ(place(add(50, 50, mfNorthWest)), (Place{7, 26}));
    control->set_mouse(6, 10);
    EXPECT_EQ(place(add(2, 1, mfMouseRelative)), (Place{4, 13}));

    LAYER *around = add_layer("around", 1, 5);
    BUTTON *button = send(Button, "new-instance", "act", actor, "menu");
    send(around, "add-inter", button);
    LAYER *menu = send(Layer, "new-instance", "menu");
    send(menu, "set-pref-size", 3.0, 2.0);
    send(menu, "set-pref-pos", 0.0, 0.0);
    send(menu, "set-fill-mode", mfCreatorRelative);
    send(button, "layer-list-add", menu);
    send(menu, "show");
    EXPECT_EQ(place(menu), (Place{1.25, 5 + 1 + 1 + 2}));
    send(menu, "hide");
    EXPECT_FALSE(send(menu, "is-visible"));
    EXPECT_EQ(menu->refcount, 0);
    send(menu, "delete");
    send(button, "delete");
}

TEST_F(Layers, FollowTheMouse)
{
    LAYER *below = add_layer("below", 1, 5), *layer = add_layer("layer", 5, 6);
    send(manager, "pop-layer", below);
    const double *place = layer->constr_pos, *size = layer->constr_size;
    auto at = [&](double x, double y, double width, double height) {
        return place[0] == x && place[1] == y && size[0] == width && size[1] == height;
    };
    auto then = [&](std::function<void()> step) { control.later(std::move(step)); };

    then([&] { control.drag(7, 8, 3, 3); }); // not by its middle
    then([&] {
        EXPECT_TRUE(at(5, 10, 5, 4));
        EXPECT_EQ(order(), "main layer below");
        control.click(7, 6.5);
    });
    then([&] {
        EXPECT_EQ(order(), "main below layer");
        control.drag(7, 6.5, 6, 8.5);
    });
    then([&] {
        EXPECT_TRUE(at(4, 12, 5, 4));
        control.drag(4.1, 10, 2.1, 10, EV_BUTTON3); // the left edge
    });
    then([&] {
        EXPECT_TRUE(at(2, 12, 7, 4));
        control.drag(2.1, 10, 30, 10, EV_BUTTON3); // no narrower than one unit, and on its place
    });
    then([&] {
        EXPECT_TRUE(at(8, 12, 1, 4));
        send(layer, "fix-size", 1, 0);
        control.drag(8.5, 11.9, 8.5, 13.9, EV_BUTTON3);
    });
    then([&] {
        EXPECT_TRUE(at(8, 14, 1, 6));
        control.drag(8.1, 12, -20, 12);
    });
    then([&] {
        EXPECT_TRUE(at(0.3 - 1, 14, 1, 6)) << "a bit stays inside";
        control.press(0.1, 13.9);
        control.move(5, 13.9);
        control.press(5, 13.9, EV_BUTTON2);
        control.release();
    });
    then([&] {
        EXPECT_TRUE(at(0.3 - 1, 14, 1, 6)) << "the middle button breaks it off";
        send(layer, "set-fix-pos", 1);
        control.drag(0.1, 13.9, 5, 13.9);
    });
    then([&] { EXPECT_TRUE(at(0.3 - 1, 14, 1, 6)); });
    show();
}

TEST_F(Layers, AreMinimizedAndPutOutOfSight)
{
    LAYER *layer = add_layer("layer", 1, 5, 10, 8), *other = add_layer("other", 2, 6);
    send(layer, "switch-icon", 0);
    EXPECT_EQ(layer->constr_size[0], 6);
    EXPECT_EQ(layer->constr_pos[1] - layer->constr_size[1], 5);
    EXPECT_TRUE(send(layer, "is-minimized"));
    send(layer, "restore");
    EXPECT_EQ(layer->constr_size[1], 8);
    EXPECT_EQ(layer->constr_pos[1], 13);

    // Who asks for a layer wants to see it.
    send(layer, "switch-icon", 0);
    send(layer, "make-invisible-send");
    send(layer, "show");
    EXPECT_EQ(order(), "main other layer");
    EXPECT_EQ(layer->constr_size[1], 8);
    send(other, "show");

    for (LAYER *each : {layer, other, layer}) send(each, "make-invisible-send");
    EXPECT_EQ(order(), "main layer other restore-layers");
    EXPECT_EQ(send(manager, "get-layer", 3.0, 7.0), manager->menu);
    send(layer, "make-visible-send");
    EXPECT_EQ(manager->hidden_layers, 1);
    send(manager, "remove-layer", other);
    send(manager, "delete-item-list");
    EXPECT_EQ(order(), "main layer");
    send(layer, "set-always-visible", 1);
    send(layer, "make-invisible-send");
    EXPECT_EQ(send(manager, "get-layer", 3.0, 7.0), layer);
}

TEST_F(Layers, ShowTheirTitleBesideItsButtons)
{
    LAYER *layer = add_layer("twelve signs", 1, 5, 4.25, 3);
    send(manager, "check-refresh");
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(layer->head->first_item, &left, &bottom, &right, &top, &state);
    EXPECT_LT(control.place_of("twelve signs").x1, left);
}

TEST_F(Layers, MayEndAtAnyTime)
{
    LAYER *layer = add_layer("layer", 1, 5);
    add_button(layer, "close");
    act = [&] {
        send(layer, "remove");
        EXPECT_EQ(order(), "main");
    };
    control.later([&] { control.click("close"); });
    control.later([&] {
        EXPECT_FALSE(control.shows("close"));
        EXPECT_EQ(manager->mouse_active, nullptr);
        LAYER *dragged = add_layer("dragged", 1, 5);
        control.press(3, 5.5);
        control.later([this, dragged] {
            EXPECT_EQ(manager->mouse_active, reinterpret_cast<ITEM *>(dragged));
            send(dragged, "delete"); // the manager's own reference
            EXPECT_EQ(order(), "main");
            EXPECT_EQ(manager->mouse_active, nullptr);
            control.release();
        });
    });
    show();
}

TEST_F(Layers, StayWithinReachWhenTheWindowShrinks)
{
    LAYER *panel = add_layer("panel", 1, 14, 5, 8);
    add_button(panel, "ask");
    act = [&] { g_msgbox("Question", "Go on?", mbfYes | mbfNo); };
    control.later([&] { control.click("ask"); });
    control.later([&] { control.resize(9, 12); });
    control.later([&] {
        EXPECT_EQ(panel->constr_pos[1], 12 - 0.3 + 8);
        control.click("Yes");
    });
    show();
    EXPECT_EQ(order(), "main panel");
}

TEST_F(Layers, FillTheWindow)
{
    LAYER *layer = add_layer("layer", 1, 5);
    send(layer, "make-invisible-send");
    control.later([&] { control.resize(9, 15); });
    control.later([&] {
        EXPECT_EQ(manager->menu->constr_size[0], 9);
        EXPECT_EQ(manager->menu->constr_pos[1], 15);
        EXPECT_EQ(manager->menu->above->above->constr_pos[1], 15) << "the restore bar";
    });
    show();
}

// Nothing but the next call frees them. What is acting stays.
TEST_F(Layers, EndWithoutEventsToo)
{
    auto add_own = [this](const char *name) {
        LAYER *layer = add_layer(name, 1, 5);
        layer->refcount++;
        return layer;
    };
    LAYER *first = nullptr, *second = nullptr;
    watch(first, add_own("first"));
    watch(second, add_own("second"));
    add_button(second, "next");
    act = [&] {
        send(second, "remove");
        send(add_own("third"), "remove");
        EXPECT_NE(second, nullptr);
    };
    send(first, "remove");
    EXPECT_NE(first, nullptr);
    send(second->first_item, "default-action", nullptr);
    EXPECT_EQ(first, nullptr);
    send(add_own("fourth"), "remove");
    EXPECT_EQ(second, nullptr);
    send(manager, "delete-item-list");
}
