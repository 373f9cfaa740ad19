// Drop-down lists: they open, choose and close, in the middle of the window and at its edges.
#include "widgets/recorded_window.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

struct CHOOSER {
    INSTANCE_FIELDS
    int value;
    int calls;
};
ZL_CLASS(Chooser, Root, CHOOSER);

extern "C" void *chooser_choose(int value, CYCLE_BUTTON *)
{
    Self<CHOOSER> self(on_instance);
    self->value = value;
    self->calls++;
    return self.done();
}
ZL_METHOD(Chooser, "choose", chooser_choose, 0);

class DropDown : public RecordedWindow
{
protected:
    DropDown() : chooser(send(Chooser, "new-instance", "chooser")) { chooser->value = -1; }
    ~DropDown() override { send(chooser, "delete"); }

    CYCLE_BUTTON *add_button(int labels, int value, double x, double y)
    {
        CYCLE_BUTTON *button =
            send(ComboButton, "new-instance", "choose", chooser, "combo", nullptr);
        for (int i = 0; i < labels; i++) {
            std::string text = "<" + std::to_string(i) + ">";
            BUTTON_LABEL label = {i, text.c_str()};
            send(button, "add-label", &label);
        }
        if (labels) send(button, "set-value", value);
        send(button, "set-pref-size", 3.0, 1.0);
        send(button, "set-pref-pos", x, y);
        send(menu, "add-inter", button);
        play();
        return button;
    }

    CHOOSER *chooser;
};

TEST_F(DropDown, OpensWhereItIsPressed)
{
    struct {
        int labels, value;
        double x, y;
    } cases[] = {{3, 1, 4, 10}, {9, 8, 4, 15}, {3, 0, 9, 26},
                 {3, 2, 0, 1},  {12, 8, 4, 1}, {12, 0, 9, 26}};
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::Message() << c.labels << " labels at " << c.x << ", " << c.y);
        CYCLE_BUTTON *button = add_button(c.labels, c.value, c.x, c.y);
        int calls = chooser->calls;
        control.press(c.x + 1, c.y - 0.5);
        play();
        LAYER *layer = menu->above;
        ASSERT_TRUE(layer) << "opened";
        EXPECT_GE(layer->constr_pos[0], 0);
        EXPECT_LE(layer->constr_pos[0] + layer->constr_size[0], 12);
        EXPECT_LE(layer->constr_pos[1], 26);
        EXPECT_GE(layer->constr_pos[1] - layer->constr_size[1], 0);

        control.move(c.x + 1.1, c.y - 0.5);
        control.release();
        play();
        EXPECT_TRUE(menu->above) << "a mere click leaves it open";
        control.click(c.x < 6 ? 11.5 : 0.5, 0.2);
        play();
        EXPECT_FALSE(menu->above) << "closed by a click elsewhere";
        EXPECT_EQ(chooser->calls, calls);

        control.press(c.x + 1, c.y - 0.5);
        play();
        GRECT place = control.place_of(c.value == 1 ? "<2>" : c.value == 8 ? "<7>" : "<1>");
        control.move(place.x0 + 0.1, place.y1 - 0.1);
        control.release();
        play();
        EXPECT_FALSE(menu->above);
        EXPECT_EQ(chooser->calls, calls + 1);
        EXPECT_EQ(chooser->value, c.value == 1 ? 2 : c.value == 8 ? 7 : 1);
        EXPECT_EQ(button->selected, chooser->value);

        control.click(c.x + 1, c.y - 0.5);
        play();
        click("<" + std::to_string(c.value) + ">");
        EXPECT_FALSE(menu->above);
        EXPECT_EQ(chooser->value, c.value) << "chosen by a second click";
        send(menu, "remove-inter", button);
        send(button, "delete");
    }
}

TEST_F(DropDown, ClosesByAClickElsewhereAfterAPageWasTurned)
{
    add_button(15, 0, 4, 5);
    click("<0>");
    control.click("<9>", EV_BUTTON3);
    play();
    EXPECT_TRUE(control.shows("<14>"));
    control.click(0.5, 25);
    play();
    EXPECT_FALSE(menu->above);
}

TEST_F(DropDown, ClosesWhenItsButtonGoes)
{
    CYCLE_BUTTON *button = add_button(3, 0, 4, 10);
    control.press(5, 9.5);
    play();
    ASSERT_TRUE(menu->above);
    send(menu, "remove-inter", button);
    send(button, "delete");
    control.move(5, 10.5);
    control.release();
    play();
    EXPECT_FALSE(menu->above);
    EXPECT_EQ(chooser->calls, 0);

    add_button(0, 0, 4, 12);
    control.press(5, 11.5);
    control.release();
    play();
    EXPECT_FALSE(menu->above) << "nothing to choose from";
}

TEST_F(DropDown, ButtonsOpenTheLayerOfTheirTarget)
{
    LAYER *layer = send(Layer, "new-instance", "layer");
    send(layer, "set-pref-size", 5.0, 5.0);
    GROUP *inside = send(Group, "new-instance", "inside");
    send(layer, "add-inter", inside);
    GROUP *around = send(Group, "new-instance", "around");
    send(around, "set-pref-size", 6.0, 3.0);
    send(around, "set-pref-pos", 4.0, 10.0);
    BUTTON *button = send(Button, "new-instance", "update", inside, "open");
    send(button, "set-action", "pop-items-layer");
    send(around, "add-inter", button);
    send(menu, "add-inter", around);
    play();
    click("open");
    EXPECT_EQ(menu->above, layer);
    EXPECT_EQ(layer->constr_pos[0], 4) << "below the button";
    EXPECT_EQ(layer->constr_pos[1] - layer->constr_size[1], 9);
    EXPECT_EQ(button->state, 1);

    LAYER *other = send(Layer, "new-instance", "other");
    send(manager, "add-layer", other);
    send(button, "set-action", "pop-layer-action");
    click("open");
    EXPECT_EQ(other->above, layer) << "raised";
}
