// The panel with the settings of a value bar.
#include "widgets/recorded_window.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

using Strings = std::vector<std::string>;

class BarConfigTest : public RecordedWindow
{
protected:
    BAR1D *add_bar(CLASS *isa)
    {
        BAR1D *bar = send(isa, "new-item", "radius");
        send(bar, "set-var-and-type", &radius, dfDouble);
        send(menu, "add-inter", bar);
        play();
        return bar;
    }
    // The labels of the open panel.
    Strings rows()
    {
        Strings labels;
        for (const std::string &text : control.texts())
            if (text.ends_with(":")) labels.push_back(text);
        return labels;
    }
    double radius = 3;
};

TEST_F(BarConfigTest, HasARowForEverySetting)
{
    const std::pair<CLASS *, Strings> cases[] = {
        {Ruler, {"Step-size:", "Min-value:", "Max-value:", "Scale    :", "Offset   :"}},
        {Slider, {"Min-value:", "Max-value:", "Scale    :", "Offset   :"}},
        {Scrollbar, {"Step-size:"}}};
    for (const auto &[isa, expected] : cases) {
        BAR1D *bar = add_bar(isa);
        send(bar, "open-config");
        play();
        EXPECT_EQ(rows(), expected) << isa->name;
        click("done");
        EXPECT_EQ(bar->config_layer, nullptr);
        EXPECT_EQ(menu->above, nullptr);
        send(menu, "remove-inter", bar);
        send(bar, "delete");
    }
}

TEST_F(BarConfigTest, GoesWithItsBar)
{
    BAR1D *bar = add_bar(Ruler);
    send(bar, "open-config");
    send(bar, "open-config");
    play();
    EXPECT_EQ(menu->above, nullptr) << "closed again";
    send(bar, "open-config");
    send(bar->config_layer, "hide"); // as the user can do with any layer
    send(bar, "open-config");
    play();
    EXPECT_NE(menu->above, nullptr);
    send(menu, "remove-inter", bar);
    send(bar, "delete");
    play();
    EXPECT_EQ(menu->above, nullptr);
    EXPECT_EQ(rows(), Strings());
}

TEST_F(BarConfigTest, ChangesTheBar)
{
    BAR1D *bar = add_bar(Ruler);
    send(bar, "set-min-max", 0.0, 50.0);
    send(bar, "fix-min-max", 1, 0);
    send(bar, "open-config");
    play();
    auto type_into = [&](const char *label, const char *text) {
        GRECT place = control.place_of(label);
        control.click(place.x1 + 2, place.y1 - 0.1);
        control.key(KEY_HOME);
        for (int i = 0; i < 8; i++) control.key(KEY_DELETE);
        control.type(text);
        control.key(KEY_RETURN);
        play();
    };
    type_into("Max-value:", "2.5");
    EXPECT_EQ(bar->max_value, 2.5);
    EXPECT_EQ(radius, 2.5) << "inside its new range";
    type_into("Min-value:", "1");
    EXPECT_EQ(bar->min_value, 0) << "fixed";
    for (const char *setting : {"Step-size:", "Scale    :"}) {
        type_into(setting, "0");
        send(bar, "up-step");
        EXPECT_EQ(radius, 2.5);
    }
}
