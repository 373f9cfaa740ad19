// Value bars: the variable, the mark and the user.
#include <cmath>
#include <cstring>

#include "widgets/clicked_panel.hh"
#include "zolpa/kernel/inode.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

class BarTest : public ClickedPanel
{
protected:
    // The panel has the only reference.
    template <class Variable>
    BAR1D *add_bar(CLASS *isa, Variable *variable, double width = 12, double height = 1)
    {
        int type = std::is_same_v<Variable, int>     ? dfInt
                   : std::is_same_v<Variable, float> ? dfFloat
                                                     : dfDouble;
        BAR1D *bar = send(isa, "new-instance", variable, "bar", type);
        send(bar, "set-method", "count");
        send(bar, "set-instance", target);
        send(bar, "set-pref-size", width, height);
        send(bar, "set-fill-mode", mfNorthWest);
        send(layer, "add-inter", bar);
        show();
        return bar;
    }
    static double number(BAR1D *bar) { return g_bar1d_get_bar_value(bar); }

    // Where the user finds a position of the mark.
    double x_of(const BAR1D *bar, double position)
    {
        double left, bottom, right, top, margin = 0.25 + 2 / 28.0;
        int state;
        g_get_abs_pos(reinterpret_cast<ITEM *>(bar->pure), &left, &bottom, &right, &top, &state);
        return left + margin + position * (right - left - 2 * margin);
    }
    void click_at(BAR1D *bar, double position, int button = EV_BUTTON1)
    {
        control.click(x_of(bar, position), 0.5, button);
        play(bar->pure);
    }
};

TEST_F(BarTest, WindowMovesOnByItsWidth)
{
    double value = 3.5;
    BAR1D *ruler = add_bar(Ruler, &value);
    const struct {
        double value, offset, position;
    } cases[] = {{3.5, -1, 0.45}, {12, 9, 0.3},      {9, 9, 0},         {-1, -1, 0},
                 {9, -1, 1},      {-1.5, -11, 0.95}, {1e300, 1e300, 0}, {0, 0, 0}};
    for (const auto &expected : cases) {
        value = expected.value;
        send(ruler, "update");
        EXPECT_EQ(value, expected.value);
        EXPECT_DOUBLE_EQ(ruler->offset, expected.offset) << value;
        EXPECT_NEAR(ruler->pure->position, expected.position, 1e-12) << value;
    }
}

TEST_F(BarTest, ValuesStayInTheirRange)
{
    const struct {
        double value, min, max, expected;
        int expected_int;
    } cases[] = {{11, 0, 10, 10, 10},     {-3, 0, 10, 0, 0},      {10, 0, 10, 10, 10},
                 {7, 5, 5, 5, 5},         {7, 10, 0, 7, 7},       {7, NAN, 1, 7, 7},
                 {7, -INFINITY, 1, 1, 1}, {7, 8, INFINITY, 8, 8}, {7, -INFINITY, INFINITY, 7, 7},
                 {-7, 0.5, 9.5, 0.5, 1},  {12, 0.5, 9.5, 9.5, 9}, {7, 0.2, 0.8, 0.8, 7}};
    for (const auto &range : cases) {
        double real = range.value;
        int whole = int(range.value);
        BAR1D *bars[] = {add_bar(Ruler, &real), add_bar(Ruler, &whole)};
        for (BAR1D *bar : bars) {
            send(bar, "set-min-max", range.min, range.max);
            EXPECT_GE(bar->pure->position, 0);
            EXPECT_LE(bar->pure->position, 1);
            send(layer, "remove-inter", bar);
        }
        EXPECT_EQ(real, range.expected) << range.value << " in " << range.min << ".." << range.max;
        EXPECT_EQ(whole, range.expected_int)
            << range.value << " " << range.min << ".." << range.max;
    }
}

TEST_F(BarTest, TheTextFollowsAValueThatIsCutToItsRange)
{
    double value = 1.7, other = 0.75;
    BAR1D *slider = add_bar(Slider, &value);
    EXPECT_TRUE(control.shows("1"));
    send(slider, "set-min-max", 0.0, 0.5);
    refresh();
    EXPECT_TRUE(control.shows("0.5"));
    send(slider, "set-variable", &other);
    refresh();
    EXPECT_TRUE(control.shows("0.5"));
}

TEST_F(BarTest, ArrowsGoToTheNextMultiple)
{
    const struct {
        double value, step, up, down;
    } cases[] = {{3.5, 1, 4, 3}, {4, 1, 5, 3},   {3.999995, 1, 5, 3}, {1.2, 0.5, 1.5, 1},
                 {7, 0, 7, 7},   {7, NAN, 7, 7}, {NAN, 1, 1, -1},     {1e300, 1, 1e300, 1e300},
                 {9.5, 3, 10, 9}};
    double value = 0;
    BAR1D *ruler = add_bar(Ruler, &value);
    send(ruler, "set-min-max", -1e301, 1e301);
    for (const auto &expected : cases) {
        if (expected.value == 9.5) send(ruler, "set-min-max", 0.0, 10.0);
        send(ruler, "set-step-size", expected.step);
        value = expected.value;
        send(ruler, "up-step");
        EXPECT_EQ(value, expected.up) << expected.value;
        value = expected.value;
        send(ruler, "down-step");
        EXPECT_EQ(value, expected.down) << expected.value;
    }
    int whole = 3;
    BAR1D *whole_ruler = add_bar(Ruler, &whole);
    send(whole_ruler, "set-step-size", 0.2);
    send(whole_ruler, "up-step");
    EXPECT_EQ(whole, 4);
    send(whole_ruler, "down-step");
    EXPECT_EQ(whole, 3);
}

TEST_F(BarTest, ClicksAndDragsMoveTheMark)
{
    double value = 3.5;
    BAR1D *ruler = add_bar(Ruler, &value);
    click_at(ruler, 0.8);
    EXPECT_NEAR(value, 7, 1e-9);
    EXPECT_EQ(target->calls, 1);
    EXPECT_EQ(target->sender, ruler);
    click_at(ruler, 0.2, EV_BUTTON4);
    EXPECT_NEAR(value, 7, 1e-9) << "the wheel";

    manager->mouse_active = reinterpret_cast<ITEM *>(ruler->pure);
    control.press(x_of(ruler, 0.8), 0.5);
    control.move(x_of(ruler, 1.01), 0.5);
    play(ruler->pure);
    EXPECT_NEAR(value, 9.1, 1e-9);
    EXPECT_NEAR(ruler->offset, 9, 1e-9) << "the window has moved on";
    double x, y;
    control->get_mouse(&x, &y);
    EXPECT_NEAR(x, x_of(ruler, 0.01), 1e-9) << "with the pointer";

    int whole = 3;
    BAR1D *whole_ruler = add_bar(Ruler, &whole);
    control.click(x_of(whole_ruler, 0.391), 1.5);
    play(whole_ruler->pure);
    EXPECT_EQ(whole, 3) << "beside the middle of the mark";
    EXPECT_DOUBLE_EQ(whole_ruler->pure->position, 0.4);
    manager->mouse_active = nullptr;
}

TEST_F(BarTest, WhatIsBrokenOffComesBack)
{
    double value = 0.1;
    BAR1D *slider = add_bar(Slider, &value);
    send(slider->pure, "save-status");
    control.press(x_of(slider, 0.5), 0.5);
    control.move(x_of(slider, 7), 0.5);
    play(slider->pure);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(slider->pure->position, 1);
    send(slider->pure, "cancel-action");
    EXPECT_EQ(value, 0.1);
    EXPECT_EQ(slider->pure->position, 0.1);
}

// Neither rounding nor an update that finds nothing new counts as a change.
TEST_F(BarTest, TellsOfEachChangeOnce)
{
    static int changes;
    add_method(
        Ruler, "note-change", +[](const void *) -> void * {
            Self<BAR1D> self(on_instance);
            changes++;
            return self.done();
        });
    double value = 0.1;
    BAR1D *ruler = add_bar(Ruler, &value);
    send(ruler, "set-eval-fn", g_eval_exp_fn, g_eval_log_fn);
    send(ruler, "set-value-changed", "note-change");
    changes = 0;
    send(ruler, "update");
    EXPECT_EQ(changes, 0);
    EXPECT_EQ(value, 0.1);
    value = 2;
    send(ruler, "update");
    send(ruler, "update");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(value, 2);
    send(ruler, "set-min-max", 3.0, 4.0);
    EXPECT_EQ(changes, 2);
    value = 5;
    send(ruler, "update");
    EXPECT_EQ(value, 4);
    EXPECT_EQ(changes, 3);
    click_at(ruler, ruler->pure->position - 0.02);
    EXPECT_EQ(changes, 4);
    EXPECT_EQ(target->calls, 1);
}

TEST_F(BarTest, OutdatesWhatDependsOnIt)
{
    double value = 3;
    BAR1D *ruler = add_bar(Ruler, &value);
    ASSERT_TRUE(send(target, "connect", "from", ruler, "to"));
    for (const char *message : {"up-step", "update"}) {
        g_do_update_instance(reinterpret_cast<INSTANCE *>(target));
        EXPECT_FALSE(send(target, "is-outdated"));
        value += 2;
        send(ruler, message);
        EXPECT_TRUE(send(target, "is-outdated")) << message;
    }
}

TEST_F(BarTest, SettingsThatMakeNoSense)
{
    double value = 5;
    BAR1D *ruler = add_bar(Ruler, &value);
    for (double bad : std::vector<double>{0, NAN, INFINITY, -INFINITY, 1e-320, -10}) {
        send(ruler, "set-scale", bad);
        EXPECT_TRUE(ruler->pure->position >= 0 && ruler->pure->position <= 1) << bad;
        send(ruler, "set-scale", 10.0);
        send(ruler, "set-offset", bad);
        EXPECT_TRUE(ruler->pure->position >= 0 && ruler->pure->position <= 1) << bad;
        EXPECT_EQ(value, 5);
    }
    value = NAN;
    send(ruler, "update");
    EXPECT_EQ(ruler->pure->position, -1) << "no mark";
    send(ruler, "set-min-max", 1.0, 2.0);
    EXPECT_EQ(value, 1);
}

TEST_F(BarTest, LongNumbersAreNotCutOff)
{
    double value = 1.23456789e-5;
    int whole = 1234567890;
    add_bar(Ruler, &value);
    add_bar(Ruler, &whole);
    EXPECT_TRUE(control.shows("1.23e-05"));
    EXPECT_TRUE(control.shows("1.23e+09"));
    double formatted = 4.5678e-7;
    send(add_bar(Ruler, &formatted), "set-print-format", "%e");
    refresh();
    EXPECT_TRUE(control.shows("4.57e-07"));
}

TEST_F(BarTest, SettingsComeBack)
{
    double value = 12;
    BAR1D *ruler = add_bar(Ruler, &value);
    const RULERCONFIG config = {0, 100, 0, 50, 5, 1, 0};
    RULERCONFIG found;
    send(ruler, "set-config", &config);
    send(ruler, "get-config", &found);
    EXPECT_EQ(memcmp(&config, &found, sizeof config), 0);
    send(ruler, "set-default-config", dfString);
    send(ruler, "get-config", &found);
    EXPECT_EQ(found.scale, 100);
    send(ruler, "set-default-config", dfInt);
    EXPECT_EQ(ruler->scale, 200);
}

TEST_F(BarTest, WithoutAVariable)
{
    BAR1D *ruler = add_bar(Ruler, static_cast<double *>(nullptr));
    INTERACTIVE *arrow = send(ruler, "get-entry-by-name", ">", 0);
    for (const char *message : {"up-step", "update"}) send(ruler, message);
    click_at(ruler, 0.5);
    EXPECT_EQ(ruler->pure->position, -1);
    double value = 4;
    send(ruler, "set-variable", &value);
    EXPECT_EQ(ruler->pure->position, 0.5);
    send(ruler, "set-variable", nullptr);
    EXPECT_EQ(arrow->active, INACTIVE);
    EXPECT_EQ(ruler->pure->position, -1);
    EXPECT_EQ(target->calls, 0);
}

TEST_F(BarTest, ScrollBarsTurnPages)
{
    int first = 0;
    auto *bar = reinterpret_cast<SCROLLBAR *>(add_bar(Scrollbar, &first, 1, 10));
    auto *drawn = reinterpret_cast<PURESCROLLBAR *>(bar->pure);
    auto click = [&](double y) {
        control.click(0.5, y);
        play(drawn);
        return first;
    };
    EXPECT_EQ(click(5), 0) << "everything is visible";
    send(bar, "set-bar-size", 10.0);
    send(bar, "set-total-size", 100.0);
    EXPECT_EQ(bar->max_value, 90);
    EXPECT_EQ(bar->scale, 90);
    EXPECT_DOUBLE_EQ(drawn->thumb_fraction, 0.1);
    EXPECT_EQ(click(8), 9);
    EXPECT_EQ(click(8), 18);
    EXPECT_EQ(click(1.2), 9);
    EXPECT_FALSE(send(bar, "set-total-size", 0.0));
    EXPECT_FALSE(send(bar, "set-bar-size", -1.0));

    // The thumb of a long list can still be seen and dragged.
    send(bar, "set-total-size", 100000.0);
    first = 0;
    send(bar, "update");
    control.drag(0.5, 1.3, 0.5, 9);
    play(drawn);
    EXPECT_EQ(first, 99990);
    send(bar, "set-total-size", 5.0);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(click(8), 0);

    send(bar, "set-pref-size", 10.0, 1.0);
    show();
    EXPECT_EQ(bar->vertical, 0);
}

TEST_F(BarTest, AxesOfOtherFunctions)
{
    const std::pair<double, double> angles[] = {
        {190, -170}, {-180, -180}, {180, -180}, {-190, 170}};
    for (auto [angle, expected] : angles) EXPECT_EQ(g_eval_angle_fn(angle), expected);
    EXPECT_EQ(g_eval_log_fn(0), 0);
    EXPECT_EQ(g_eval_log10_fn(-5), 0);
    EXPECT_NEAR(g_eval_exp10_fn(3), 1000, 1e-9);
}

TEST_F(BarTest, ValuesFromElsewhereAreBroughtOntoTheAxis)
{
    const struct {
        double (*eval)(double), (*inverse)(double);
        double given, stored;
    } cases[] = {{g_eval_angle_fn, g_eval_angle_fn, 190, -170},
                 {g_eval_angle_fn, g_eval_angle_fn, 1e-7, 1e-7},
                 {g_eval_exp10_fn, g_eval_log10_fn, -5, 1},
                 {g_eval_exp10_fn, g_eval_log10_fn, 1000, 1000},
                 {g_eval_exp10_fn, nullptr, 3, 3}};
    double value = 2;
    BAR1D *ruler = add_bar(Ruler, &value);
    for (const auto &axis : cases) {
        send(ruler, "set-eval-fn", axis.eval, axis.inverse);
        value = axis.given;
        send(ruler, "update");
        EXPECT_EQ(value, axis.stored) << axis.given;
    }
}

// A client may take a panel apart, or end the bar in the method that the bar sends.
TEST_F(BarTest, MembersAndTargetsMayEndFirst)
{
    double value = 3;
    BAR1D *ruler = add_bar(Ruler, &value);
    PURERULER *pure = ruler->pure;
    send(ruler, "remove-inter", pure);
    send(pure, "delete");
    EXPECT_EQ(ruler->pure, nullptr);
    for (const char *message : {"up-step", "update", "save-status", "cancel-action"})
        send(ruler, message);
    send(ruler, "set-label", "new");

    add_method(
        Ruler, "end-bar", +[](const void *) -> void * {
            Self<BAR1D> self(on_instance);
            send(self->group, "remove-inter", static_cast<BAR1D *>(self));
            return self.done();
        });
    BAR1D *other = add_bar(Ruler, &value);
    send(other, "set-value-changed", "end-bar");
    control.click(x_of(other, 0.9), 1.5);
    CTL_EVENT event;
    control->handle_events(&event, 0);
    event.layer = layer;
    send(other->pure, "cause-action", &event);
    EXPECT_NEAR(value, 8, 1e-9);
}
