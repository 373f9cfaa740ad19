// Colour selectors.
#include "widgets/widget_window.hh"
#include "zolpa/math/vectors.h"

using namespace zl;
using namespace zl::test;

namespace
{

class ColorSelectors : public WidgetWindow
{
protected:
    COLOR_SEL *show_selector(CLASS *isa = Color_Sel)
    {
        COLOR_SEL *selector = send(isa, "new-instance", "roof", color);
        send(selector, "set-instance", client);
        send(selector, "set-method", "count");
        return show(selector, 12, 4);
    }
    void type_into(BAR1D *bar, const std::string &text)
    {
        click(spot_in(member(bar, "input")));
        enter(text);
    }

    VEC4 color = {0.2, 0.4, 0.8, 1};
};

TEST_F(ColorSelectors, TellTheClientOfEachNewColourOnce)
{
    COLOR_SEL *selector = show_selector();
    EXPECT_TRUE(control.shows("roof: green"));
    type_into(selector->rgb_items[1], "0.9");
    EXPECT_EQ(color[1], 0.9);
    EXPECT_EQ(client->calls, 1);
    send(selector, "update");
    EXPECT_EQ(client->calls, 1);
    color[0] = 1;
    send(selector, "update");
    EXPECT_EQ(client->calls, 2);
    EXPECT_EQ(member(selector, "color")->color[0], 1);
}

TEST_F(ColorSelectors, BothModelsShowTheSameColour)
{
    COLOR_SEL *selector = show_selector();
    const double cases[][6] = {{1, 0, 0, 0, 1, 1},       {0, 0, 0, 0, 0, 0},
                               {0, 0.5, 0, 120, 1, 0.5}, {0.5, 0.5, 1, 240, 0.5, 1},
                               {1, 0, 0.5, 330, 1, 1},   {1, 1, 0, 60, 1, 1}};
    for (const double *rgb : cases) {
        std::copy_n(rgb, 3, color);
        send(selector, "set-color-model", "HSV");
        EXPECT_LT(g_vec3_dist(selector->value, rgb + 3), 1e-12);
        send(selector, "update-color");
        send(selector, "set-color-model", "RGB");
        EXPECT_LT(g_vec3_dist(color, rgb), 1e-12);
    }
}

TEST_F(ColorSelectors, TheHueOutlastsGrey)
{
    COLOR_SEL *selector = show_selector();
    click("HSV");
    type_into(selector->hsv_items[1], "0");
    send(selector, "update");
    type_into(selector->hsv_items[1], "0.75");
    EXPECT_NEAR(color[0], 0.2, 1e-12);
    EXPECT_NEAR(color[1], 0.4, 1e-12);
}

TEST_F(ColorSelectors, ADragThatIsBrokenOffLeavesTheColour)
{
    const Spot bar = spot_in(show_selector()->rgb_items[0]->pure, 0.9);
    control.press(bar.x, bar.y);
    play();
    EXPECT_GT(color[0], 0.8);
    control.press(bar.x, bar.y, EV_BUTTON2);
    play();
    EXPECT_EQ(color[0], 0.2);
}

TEST_F(ColorSelectors, ChangeTheirVariableWithItsOpacity)
{
    COLOR_SEL *selector = show_selector(ColorAlpha_Sel);
    BAR1D *opacity = reinterpret_cast<COLORALPHA_SEL *>(selector)->alpha_slider;
    send(selector, "set-var", nullptr);
    EXPECT_EQ(member(selector, "color")->color_index, BACKGROUND_COLOR);
    VEC4 other = {1, 0.5, 0, 1};
    send(selector, "set-var", other);
    click("HSV");
    client->calls = 0;
    type_into(opacity, "0.5");
    EXPECT_GT(client->calls, 0);
    EXPECT_EQ(other[1], 0.5);
    EXPECT_EQ(other[3], 0.5);
    EXPECT_EQ(color[3], 1);
    send(selector, "set-var", nullptr);
}

} // namespace
