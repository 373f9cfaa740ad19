// Multi-value rulers and editors, used with the mouse.
#include "kernel/system/text.hh"
#include "widgets/widget_window.hh"

using namespace zl;
using namespace zl::test;

static std::string heard; // code:identifier

extern "C" void *client_hear(int code, const int *id)
{
    Self<CLIENT> self(on_instance);
    heard += format("%d:%d ", code, *id);
    return self.done();
}
ZL_METHOD(Client, "hear", client_hear, 0);

class MultiRulers : public WidgetWindow
{
protected:
    void make(CLASS *isa)
    {
        heard.clear();
        ruler = show<MULTIRULER>(send(isa, "new-instance", "levels"), 12, 4);
        send(ruler, "set-instance", client);
        send(ruler, "set-method", "hear");
    }
    Spot at(double position) { return spot_in(ruler->pure, position, 0.5, 0.25 + 2.0 / 28); }
    static std::string news() { return std::exchange(heard, ""); }
    double value(int id) const
    {
        double found = NAN;
        send(ruler, "get-variable-value", id, &found);
        return found;
    }

    MULTIRULER *ruler = nullptr;
};

TEST(Family, ReusesTheLowestFreeIdentifier)
{
    FAM *family = g_fam_new();
    char objects[4];
    int id;
    for (int i = 0; i < 3; i++) g_fam_add(family, objects + i, &id);
    EXPECT_EQ(g_fam_remove_object(family, objects + 1), 1);
    EXPECT_EQ(g_fam_get_object(family, 1), nullptr);
    g_fam_add(family, objects + 3, &id);
    EXPECT_EQ(id, 1);
    EXPECT_EQ(g_fam_get_first_object(family), objects + 3);
    EXPECT_EQ(g_fam_get_next_object(family), objects + 2);
    for (int i = 0; i < 3; i++) g_fam_remove_id(family, i);
    EXPECT_EQ(g_fam_get_prev_object(family), nullptr);
    g_fam_add(family, objects, &id);
    EXPECT_EQ(g_fam_get_number_of_entries(family), 1);
    g_fam_free(family);
}

TEST_F(MultiRulers, MarksFollowTheMouseWithinTheirRange)
{
    make(MultiRuler);
    static double low, high;
    low = 0.2, high = 0.8;
    const RULERCONFIG narrow = {0, 1, 0, 0.4, 0.1, 0, 0};
    const MR_INTERFACE variables[] = {
        {"low", MRV_USUAL, &low, dfDouble, nullptr, nullptr, &narrow},
        {"high", MRV_USUAL, &high, dfDouble, nullptr, nullptr, nullptr},
        {}};
    int_free(send(ruler, "add-variables", &variables[0]), 2);
    drag(at(0.22), at(0.6));
    EXPECT_EQ(low, 0.4);
    EXPECT_EQ(news(), "1:0 4:0 ");
    click(at(0.8));
    EXPECT_EQ(high, 0.8); // the range of the other one doesn't cut it
    EXPECT_EQ(news(), "2:0 1:1 ");
    EXPECT_TRUE(control.shows("levels : high"));

    control.press(at(0.8).x, at(0.8).y);
    control.move(at(0.6).x, at(0.6).y);
    play();
    EXPECT_NEAR(high, 0.6, 1e-9);
    send(ruler->pure, "cancel-action");
    control.release();
    play();
    EXPECT_EQ(high, 0.8);

    click(spot_in(member(ruler, "deactivate-variable-button")));
    click(spot_in(member(ruler, "activate-variable-button")));
    click("low (0.400000)");
    click("Ok");
    EXPECT_TRUE(news().ends_with("2:1 1:0 "));
    send(ruler, "chg-variable-flags", 0, MR_CLEAR_BITS, MRV_DEACTIVATABLE);
    send(ruler, "remove-variable", 0);
    EXPECT_EQ(ruler->active_variable, nullptr);
}

TEST_F(MultiRulers, TheAreaIsMovedAndZoomed)
{
    make(MultiRuler);
    const double *area = ruler->pure->visarea;
    click(at(0.5), EV_BUTTON1, EV_ALT);
    EXPECT_TRUE(control.shows("Value Mode"));
    drag(at(0.5), at(0.6));
    EXPECT_NEAR(area[0], 0.1, 1e-9);
    click("In");
    EXPECT_NEAR(area[1], 0.6 + 0.5 / 1.2, 1e-9);
    click("Def");
    control.drag(at(0.1).x, at(0.1).y, at(0.9).x, at(0.9).y, EV_BUTTON3);
    play();
    EXPECT_LT(area[0], area[1]);
    ruler->zoom = 0;
    send(ruler, "set-pmr-visarea");
    EXPECT_NEAR(ruler->zoom, 1 / (area[1] - area[0]), 1e-9);
}

TEST_F(MultiRulers, TheUserCreatesNamesAndDeletes)
{
    make(MultiEditor);
    send(ruler, "set-scale", 10.0);
    click(at(0.27), EV_BUTTON3);
    EXPECT_EQ(value(0), 2); // an int
    EXPECT_EQ(news(), "8:0 1:0 ");
    click(at(0.9), EV_BUTTON1, EV_SHIFT);
    auto *editor = reinterpret_cast<MULTIEDITOR *>(ruler);
    click(spot_in(editor->name_field));
    enter("zero");
    EXPECT_EQ(news(), "2:0 8:1 1:1 ");
    EXPECT_STREQ(ruler->active_variable->name, "zero");
    click(spot_in(editor->delete_button));
    EXPECT_EQ(news(), "2:1 16:1 ");
    click(at(0.7), EV_BUTTON3, EV_SHIFT); // the area has moved to show 0 in its middle
    EXPECT_EQ(news(), "16:0 ");
    EXPECT_EQ(ruler->pure->values->newest, nullptr);
}
