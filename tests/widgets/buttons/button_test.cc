// Buttons, clicked by a user who sees them: what they send, and how they look on the way.
#include <cmath>

#include "printed.hh"
#include "widgets/clicked_panel.hh"
#include "zolpa/widgets/texts.h"

using namespace zl;
using namespace zl::test;

class ButtonTest : public ClickedPanel
{
protected:
    ButtonTest()
    {
        button = add_button(Button, "press me");
        send(layer, "calc-inter");
        refresh();
    }
    BUTTON *add_button(CLASS *isa, const char *label)
    {
        BUTTON *made = send(isa, "new-instance", "count", target, label);
        send(layer, "add-inter", made);
        return made;
    }

    // The colours of the left and the right side.
    std::pair<int, int> bevel(const BUTTON *widget)
    {
        double inset = 2 * control->get_unit_per_pixel(), left = widget->constr_pos[0] + inset;
        return {side_color(left), side_color(left + widget->constr_size[0] - 2 * inset)};
    }
    int side_color(double x)
    {
        int color = -1;
        for (const Drawn &line : control.all(Drawn::line))
            if (fabs(line.rect.x0 - x) < 0.001 && fabs(line.rect.x1 - x) < 0.001)
                color = line.color;
        return color;
    }

    BUTTON *button;
};

static const std::pair<int, int> raised(PRESSED_UPPER_COLOR, PRESSED_LOWER_COLOR);
static const std::pair<int, int> sunken(PRESSED_LOWER_COLOR, PRESSED_UPPER_COLOR);
static const std::pair<int, int> flat(PRESSED_UPPER_COLOR, PRESSED_UPPER_COLOR);

TEST_F(ButtonTest, IsPressedAndReleased)
{
    EXPECT_TRUE(control.shows("press me"));
    EXPECT_EQ(bevel(button), raised);
    control.press(0.5, 0.5);
    play(button);
    EXPECT_EQ(bevel(button), sunken);
    EXPECT_EQ(target->calls, 0);
    control.release();
    play(button);
    EXPECT_EQ(bevel(button), raised);
    EXPECT_EQ(target->calls, 1);
    EXPECT_EQ(target->sender, button);
    EXPECT_EQ(manager->redraws, 1);

    control.drag(0.5, 0.5, 8, 8);
    play(button);
    EXPECT_EQ(bevel(button), raised) << "released elsewhere";
    EXPECT_EQ(target->calls, 1);

    send(button, "set", INACTIVE);
    refresh();
    EXPECT_EQ(bevel(button), flat);
}

TEST_F(ButtonTest, ModifierKeysThatComeAndGoLeaveItAtRest)
{
    control.modifiers = EV_SHIFT;
    control.press(0.5, 0.5);
    control.modifiers = 0;
    control.release();
    play(button);
    EXPECT_EQ(button->state, 1);
    control.press(0.5, 0.5);
    control.modifiers = EV_SHIFT;
    control.release();
    play(button);
    EXPECT_EQ(button->state, 1);
    EXPECT_EQ(target->calls, 0);
}

TEST_F(ButtonTest, ReachesTheObjectOnShowWithoutATarget)
{
    send(button, "set-instance", nullptr);
    control.click("press me");
    play(button);
    EXPECT_EQ(target->calls, 0) << "nothing is on show";
    manager->current = reinterpret_cast<INSTANCE *>(target);
    control.click("press me");
    play(button);
    EXPECT_EQ(target->calls, 1);
    send(button, "set-method", nullptr);
    control.click("press me");
    EXPECT_EQ(reported([&] { play(button); }), "No method for button_default_action");
    EXPECT_EQ(button->state, 1);
}

TEST_F(ButtonTest, StepsWhileItIsHeld)
{
    BUTTON *arrow = add_button(Step_Button, ">");
    send(arrow, "set-draw-method", "draw-arrow");
    send(layer, "calc-inter");
    refresh();
    EXPECT_FALSE(control.shows(">"));
    double x = arrow->constr_pos[0] + 0.2, y = arrow->constr_pos[1] - 0.5;
    control.press(x, y);
    control.hold(3);
    play(arrow);
    EXPECT_EQ(target->calls, 0) << "not at once";
    EXPECT_EQ(bevel(arrow), sunken);
    timespec rest = {0, 600000000};
    while (nanosleep(&rest, &rest)) continue;
    control.hold(3);
    play(arrow);
    EXPECT_EQ(target->calls, 3);
    EXPECT_EQ(bevel(arrow), sunken);
    control.release();
    play(arrow);
    EXPECT_EQ(target->calls, 4);
    EXPECT_EQ(bevel(arrow), raised);
}

TEST_F(ButtonTest, BigOnesDisappear)
{
    BUTTON *big = add_button(Bigbutton, "big");
    send(layer, "calc-inter");
    refresh();
    EXPECT_TRUE(control.shows("big"));
    control.click("big");
    play(big);
    EXPECT_EQ(target->calls, 1);
    EXPECT_EQ(big->state, 1);
    send(big, "set", INACTIVE);
    refresh();
    EXPECT_FALSE(control.shows("big"));
    control.click(big->constr_pos[0] + 0.2, big->constr_pos[1] - 0.5);
    play(big);
    EXPECT_EQ(target->calls, 1);
}

TEST_F(ButtonTest, MayLoseItsTargetAndItself)
{
    send(target, "delete");
    control.click("press me");
    EXPECT_EQ(reported([&] { play(button); }), "");
    target = send(Counter, "new-instance", "counter");
    send(button, "set-instance", layer);
    send(button, "set-method", "remove-all-inter");
    control.click("press me");
    play(button);
    EXPECT_FALSE(layer->first_item);
}

TEST_F(ButtonTest, TextsStandWhereTheyAreAskedTo)
{
    TEXTMESSAGE *text = send(Textmessage, "new-instance", "hello");
    send(layer, "add-inter", text);
    send(layer, "calc-inter");
    refresh();
    double left = control.place_of("hello").x0;
    EXPECT_LT(left, text->constr_pos[0] + 0.5);
    send(text, "set-align", afRight);
    send(text, "update");
    refresh();
    EXPECT_GT(control.place_of("hello").x1, text->constr_pos[0] + text->constr_size[0] - 0.5);

    EXPECT_EQ(printed(2, [&] { send(text, "set-align", afLeft | afRight | afBottom); }),
              "textmessage_set_align: illegal value for x\n");
    EXPECT_EQ(text->horizontal, 1);
    EXPECT_EQ(text->vertical, 2);
    char buffer[] = "xxxx|";
    EXPECT_STREQ(send(text, "get-text", buffer, 4), "hel");
    EXPECT_EQ(buffer[4], '|');
    EXPECT_EQ(reported([&] { send(text, "get-text", buffer, 0); }),
              "textmessage_get_text: len <= 0");
}

TEST_F(ButtonTest, PromptsReadALine)
{
    PROMPT *prompt = nullptr;
    EXPECT_NE(
        printed(2,
                [&] { prompt = send(Prompt, "new-instance", "count", target, "name", "Name: "); }),
        "");
    send(layer, "add-inter", prompt);
    show();
    control.answers = {"sphere"};
    click(prompt, "name");
    EXPECT_EQ(target->calls, 1);
    char *typed = static_cast<char *>(const_cast<void *>(target->sender));
    EXPECT_STREQ(typed, "sphere");
    g_strfree(typed); // the target owns it
    EXPECT_TRUE(control.shows("name")) << "drawn again";
    click(prompt, "name");
    EXPECT_EQ(target->calls, 1) << "cancelled";
}
