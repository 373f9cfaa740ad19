// The members of a value bar share its length.
#include "widgets/clicked_panel.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

// A bar of plain items.
ZL_CLASS(Bare_Bar, Bar1d, BAR1D);

extern "C" void *bare_bar_new_instance(const char *name)
{
    Self<CLASS> self(on_class);
    return self.done(send(self, "@Group:new-instance", name));
}
ZL_METHOD(Bare_Bar, "new-instance", bare_bar_new_instance, 0);

extern "C" void *bare_bar_free()
{
    Self<BAR1D> self(on_instance);
    return self.done(send(self, "@Group:free"));
}
ZL_METHOD(Bare_Bar, "free", bare_bar_free, 0);

class BarLayoutTest : public ClickedPanel
{
protected:
    BAR1D *make_bar(int kind, const std::string &members)
    {
        BAR1D *bar = send(Bare_Bar, "new-instance", "bar");
        bar->kind = kind;
        for (char member : members) {
            bar->input |= member == 'i';
            bar->edit_button |= member == 'E';
            bar->steps |= member == '<' || member == '^';
            std::string name = member == 'i' ? "input" : std::string(1, member);
            BUTTON *item = send(Button, "new-instance", nullptr, nullptr, name.c_str());
            send(item, "set-fill-mode", member == '<' || member == '^' ? mfWestNorth : mfEastSouth);
            send(bar, "add-inter", item);
        }
        ITEM *pure = send(Item, "new-instance", "pure");
        send(pure, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
        send(bar, "add-inter", pure);
        return bar;
    }
    static double length_of(BAR1D *bar, const char *name)
    {
        ITEM *member = send(bar, "get-entry-by-name", name, 0);
        return member->constr_size[bar->vertical];
    }
};

TEST_F(BarLayoutTest, GivesTheFieldAFifthOfALongBar)
{
    struct {
        const char *members;
        double length, input, arrow, edit;
    } cases[] = {{"i><", 20, 4, 1, 0},        {"i><", 6, 6 * 5.0 / 7, 6 / 7.0, 0},
                 {"i", 3, 3, 0, 0},           {"i", 10, 2, 0, 0},
                 {"Ei><", 20, 4, 1, 2.0 / 3}, {"Ei><", 7, 4, 1, 1},
                 {"Ei", 3.5, 3, 0, 0.5},      {"><", 6, 0, 1, 0}};
    for (const auto &expected : cases) {
        BAR1D *bar = make_bar(BAR_RULER, expected.members);
        send(bar, "set-constr-size", expected.length, 1.0);
        double pure = expected.length - expected.input - 2 * expected.arrow - expected.edit;
        const std::pair<const char *, double> lengths[] = {{"input", expected.input},
                                                           {">", expected.arrow},
                                                           {"<", expected.arrow},
                                                           {"E", expected.edit},
                                                           {"pure", pure}};
        for (auto [name, length] : lengths) {
            if (length < 0.01) continue;
            EXPECT_NEAR(length_of(bar, name), length, 1e-9) << name << " of " << expected.members;
        }
        send(bar, "delete");
    }
}

TEST_F(BarLayoutTest, ScrollBarsStandOrLie)
{
    BAR1D *bar = make_bar(BAR_SCROLLBAR, "^v");
    bar->vertical = 1;
    send(bar, "set-constr-size", 1.0, 8.0);
    EXPECT_EQ(length_of(bar, "pure"), 6);
    send(bar, "set-constr-size", 8.0, 1.0);
    EXPECT_EQ(bar->vertical, 0);
    EXPECT_EQ(length_of(bar, "pure"), 6);
    BUTTON *up = send(bar, "get-entry-by-name", "v", 0);
    EXPECT_STREQ(up->label, ">");
    send(bar, "set-constr-size", 3.0, 3.0);
    EXPECT_EQ(bar->vertical, 1);
    EXPECT_STREQ(up->label, "v");
    send(bar, "delete");
}
