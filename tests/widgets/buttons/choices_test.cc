// Buttons with several labels, buttons that exclude each other, and pages.
#include "printed.hh"
#include "widgets/clicked_panel.hh"
#include "zolpa/widgets/choices.h"

using namespace zl;
using namespace zl::test;

// Accepts even values.
extern "C" void *counter_take_even(int value, CYCLE_BUTTON *)
{
    Self<COUNTER> self(on_instance);
    self->calls++;
    return value % 2 == 0 ? self.done() : self.done(nullptr);
}
ZL_METHOD(Counter, "take-even", counter_take_even, 0);

class ChoicesTest : public ClickedPanel
{
protected:
    CYCLE_BUTTON *add_cycle(const char *method, const BUTTON_LABEL *labels)
    {
        CYCLE_BUTTON *made = send(Cycle_Button, "new-instance", method, target, "mode", labels);
        send(made, "set-pref-size", 5.0, 1.0);
        send(layer, "add-inter", made);
        show();
        return made;
    }
    int value_of(CYCLE_BUTTON *button)
    {
        int value = -1;
        send(button, "get-value", &value);
        return value;
    }
};

static const BUTTON_LABEL labels[] = {
    {0, "wire"}, {1, "patch"}, {2, "texture"}, {3, "none"}, {0, nullptr}};

TEST_F(ChoicesTest, CycleSkipsWhatTheTargetRefuses)
{
    CYCLE_BUTTON *button = add_cycle("take-even", labels);
    click(button, "wire");
    EXPECT_TRUE(control.shows("texture"));
    EXPECT_EQ(target->calls, 2);
    click(button, "texture");
    EXPECT_EQ(value_of(button), 0);
    EXPECT_FALSE(send(button, "label-selected", "patch"));
    EXPECT_TRUE(control.shows("wire"));
    EXPECT_FALSE(send(button, "path-to-item", "other/texture"));
    EXPECT_TRUE(send(button, "path-to-item", "mode/texture"));
    EXPECT_EQ(value_of(button), 2);

    send(button, "set-label-list", nullptr);
    refresh();
    EXPECT_FALSE(send(button, "default-action", nullptr)) << "nothing to choose";
    EXPECT_EQ(button->state, 0) << "as after a press: the action switches back";
}

TEST_F(ChoicesTest, LabelsComeAndGo)
{
    CYCLE_BUTTON *button = add_cycle("count", nullptr);
    BUTTON_LABEL added[] = {{1, "one"}, {0, "zero"}, {3, "three"}, {NEXT_FREE_VALUE, "free"}};
    for (BUTTON_LABEL &label : added) ASSERT_TRUE(send(button, "add-label", &label));
    EXPECT_EQ(added[3].value, 2);
    EXPECT_EQ(value_of(button), 1);
    send(button, "set-value", 3);
    send(button, "remove-label", 0);
    EXPECT_EQ(value_of(button), 3) << "the choice stays";
    send(button, "remove-label", 3);
    EXPECT_STREQ(button->label, "one");
    EXPECT_EQ(reported([&] { send(button, "remove-label", 3); }),
              "cycle_button_remove_label: value not found");
    for (int value : {1, 2}) send(button, "remove-label", value);
    EXPECT_STREQ(button->label, "");
    EXPECT_EQ(value_of(button), 0);
}

TEST_F(ChoicesTest, RadioButtonsExcludeEachOther)
{
    RADIO *radio = send(Radio, "new-instance", "radio");
    send(radio, "set-pref-size", 12.0, 2.0);
    BUTTON *buttons[3];
    for (int i = 0; i < 3; i++) {
        buttons[i] = send(Button, "new-instance", "count", target, std::to_string(i).c_str());
        send(radio, "add-inter", buttons[i]);
    }
    send(layer, "add-inter", radio);
    show();
    auto inactive = [&] {
        int set = 0;
        for (int i = 0; i < 3; i++) set |= (buttons[i]->active == INACTIVE) << i;
        return set;
    };
    click(buttons[0], "0");
    click(buttons[2], "2");
    EXPECT_EQ(inactive(), 4);
    EXPECT_EQ(target->calls, 2);
    send(radio, "active-this", buttons[1]);
    EXPECT_EQ(inactive(), 6) << "the one before stays as it is";
    send(radio, "set-all-active");
    EXPECT_EQ(inactive(), 4);
    ITEM *probe = send(Item, "new-instance", "item");
    EXPECT_EQ(reported([&] { send(radio, "add-inter", probe); }),
              "tried to enter no kind of Button into Radiofield");
    send(probe, "delete");
}

TEST_F(ChoicesTest, SelectorShowsOnePage)
{
    SELECTOR *selector = send(Selector, "new-instance", "selector");
    send(selector, "set-pref-size", 12.0, 1.0);
    GROUP *pages[2];
    BUTTON *buttons[2];
    for (int i = 0; i < 2; i++) {
        pages[i] = send(Group, "new-instance", i ? "right" : "left");
        send(pages[i], "set-pref-size", i ? 12.0 : MENU_MAX_SIZE, i ? 3.0 : MENU_MAX_SIZE);
        add_probe(pages[i], i ? "r" : "l");
        buttons[i] = send(selector, "add-group", pages[i], 3.0, 1.0);
    }
    send(selector, "active-this", buttons[1]);
    send(layer, "add-inter", selector);
    send(layer, "send-add-inter-action");
    show();
    EXPECT_EQ(pages[1]->group, reinterpret_cast<GROUP *>(layer));
    EXPECT_EQ(pages[0]->group, nullptr);
    EXPECT_EQ(pages[0]->constr_size[1], 19) << "laid out while it was hidden";
    ITEM *hidden = pages[0]->first_item;
    EXPECT_EQ(send(selector, "path-to-item", "left/l"), hidden);

    click(buttons[0], "left");
    EXPECT_EQ(pages[0]->group, reinterpret_cast<GROUP *>(layer));
    EXPECT_EQ(pages[1]->group, nullptr);
    EXPECT_EQ(buttons[0]->active, INACTIVE);
    EXPECT_EQ(buttons[1]->active, ACTIVE);

    send(pages[1], "delete");
    click(buttons[1], "right");
    EXPECT_EQ(selector->page, nullptr) << "its page is gone";
    send(pages[0], "delete");
}
