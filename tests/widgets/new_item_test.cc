// Items made from lists of tags, by the function for C programs and by the one for C++.
#include "printed.hh"
#include "widgets/clicked_panel.hh"
#include "zolpa/kernel/rcdev.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

class NewItemTest : public ClickedPanel
{
protected:
    // What making the item prints. The item stands at `made`.
    template <class... Values> std::string make(CLASS *isa, const Values &...values)
    {
        return printed(2, [&] { made = new_item(isa, values...); });
    }
    template <class Record> Record *as() const { return reinterpret_cast<Record *>(made); }
    std::string label() const { return as<INTERACTIVE>()->label; }
    std::string method() const { return g_strip_method(as<INTERACTIVE>()->method); }
    NewItemTest() { send(ResourceDev, "get-stddev"); } // it tells what it reads
    ~NewItemTest() override
    {
        if (made) send(made, "delete");
    }

    ITEM *made = nullptr;
    double real = 2.5;
    int number = 7;
};

static std::string not_created(const char *name, const char *isa, const char *missing)
{
    return std::string("new_item: \"") + name + "\" of class \"" + isa +
           "\" not created\n          you have to specify " + missing + "\n";
}

TEST_F(NewItemTest, NamesServeForWhatHasNone)
{
    EXPECT_EQ(make(Button, I_Method, "show", I_End), "");
    EXPECT_EQ(std::string(made->name) + label() + method(), "showshowshow");
    make(Button, I_Name, "a", I_Method, "show", I_Label, "b", I_End);
    EXPECT_EQ(std::string(made->name) + label() + method(), "abshow");
    make(Button, I_Label, "b", I_Name, "a", I_Action, "act", I_Method, "show", I_End);
    EXPECT_EQ(std::string(made->name) + label() + method(), "abshow");
    make(Button, I_Action, "act", I_Method, "show", I_End);
    EXPECT_EQ(std::string(made->name) + label(), "showshow");
    make(Textmessage, I_Text, "a text", I_End);
    EXPECT_STREQ(made->name, "a text");
}

TEST_F(NewItemTest, UselessItemsAreNotMade)
{
    EXPECT_EQ(make(Group, I_End), "");
    EXPECT_STREQ(made->name, "new-item");
    EXPECT_EQ(make(Checkbox, I_End),
              "new_item: no name given for \"new-item\" of class \"Checkbox\"\n");
    EXPECT_TRUE(made);
    EXPECT_EQ(make(Button, I_End), not_created("NULL", "Button", "a method"));
    EXPECT_FALSE(made);
    const char *variable = "variable and type for this class";
    EXPECT_EQ(make(Input, I_Name, "x", I_End), not_created("x", "Input", variable));
    EXPECT_FALSE(made);
    EXPECT_EQ(make(Ruler, I_Label, "x", I_Var, &real, dfString, I_End),
              "new_item: DECLARATION_FORMAT \"dfString\" not allowed for class \"Ruler\"\n" +
                  not_created("x", "Ruler", variable));
    EXPECT_FALSE(made);
}

TEST_F(NewItemTest, SizesAndPositions)
{
    const struct {
        std::vector<TagValue> tags;
        double size[2], pos[2];
        int flags;
    } cases[] = {
        {{I_Name, "x", I_SizeX, 3, I_PosX, 4}, {3, 1}, {4, -100}, 0},
        {{I_Name, "x", I_SizeY, 3.0, I_PosY, 4.0}, {-100, 3}, {-100, 4}, 0},
        {{I_Name, "x", I_RSizeX, 0.75, I_SizeY, 2.0, I_Pos, 1, 2.5}, {0.75, 2}, {1, 2.5}, 1},
        {{I_Name, "x", I_RSizeY, 0.5, I_SizeX, 2.0}, {2, 0.5}, {-100, -100}, 2},
        {{I_Name, "x", I_RSize, 0.5, 0.25f}, {0.5, 0.25}, {-100, -100}, 3},
    };
    for (const auto &entry : cases) {
        ITEM *item =
            static_cast<ITEM *>(zolpa_new_item_from(Line, entry.tags.data(), entry.tags.size()));
        for (int i = 0; i < 2; i++) {
            EXPECT_EQ(item->pref_size[i], entry.size[i]);
            EXPECT_EQ(item->pref_pos[i], entry.pos[i]);
        }
        EXPECT_EQ(item->item_flags, entry.flags);
        send(item, "delete");
    }
}

TEST_F(NewItemTest, BarsAndTheirVariables)
{
    make(Ruler, I_Name, "x", I_Offset, 7, I_Var, &number, dfInt, I_MinMax, 0, 100, I_End);
    EXPECT_EQ(as<BAR1D>()->step_size, 1);
    EXPECT_EQ(as<BAR1D>()->offset, 7);
    make(Ruler, I_Name, "x", I_StepSize, 5, I_Var, &number, dfInt, I_MinMax, 0, 3, I_Min, 5, I_End);
    EXPECT_EQ(as<BAR1D>()->step_size, 5);
    EXPECT_EQ(as<BAR1D>()->min_value, 5);
    EXPECT_EQ(as<BAR1D>()->max_value, 1e37);
    make(Slider, I_Name, "x", I_Var, &real, dfDouble, I_MinMax, 0, 3, I_Max, 2, I_End);
    EXPECT_EQ(as<BAR1D>()->min_value, 0);
    EXPECT_EQ(real, 2);
}

TEST_F(NewItemTest, FieldsAndTheirVariables)
{
    char text[4] = "abc";
    make(Input, I_Name, "x", I_Var, text, dfString, 4, I_End);
    EXPECT_STREQ(as<INPUT>()->text, "abc");
    EXPECT_EQ(as<INPUT>()->max_size, 4);
    EXPECT_EQ(make(Input, I_Name, "x", I_Var, text, dfString, 0, I_End),
              "new_item: max input size must be positive\n");
    EXPECT_EQ(as<INPUT>()->vhdl->value, nullptr) << "nobody knows how much fits in";
    make(Input, I_Name, "x", I_Var, &number, dfInt, 10, I_DefaultValue, 3.9, I_End);
    EXPECT_EQ(as<INPUT>()->default_value.as_int, 3);
    make(Input, I_Name, "x", I_Var, &real, dfDouble, 10, I_DefaultValue, 3, I_PrintFormat, "%g m",
         I_End);
    EXPECT_EQ(as<INPUT>()->default_value.as_double, 3);
    EXPECT_STREQ(as<INPUT>()->text, "2.5 m");
}

TEST_F(NewItemTest, MistakesAreReported)
{
    const std::string refused = "new_item: tag \"%\" not allowed for class \"Line\"\n";
    auto not_allowed = [&](const char *tag) { return std::string(refused).replace(15, 1, tag); };
    const struct {
        std::vector<TagValue> tags;
        std::string message;
    } cases[] = {
        {{I_FillMode, 1},
         "new_item: only MENU_FILL_TOP/MENU_FILL_BOTTOM/MENU_FILL_LEFT/"
         "MENU_FILL_RIGHT/MENU_MOUSE_RELATIVE allowed as fill mode\n"},
        {{I_FillMode, mfWestNorth}, ""},
        {{I_Type, 2}, "new_item: only LINE_FLAT or LINE_ELEVATED allowed as line type\n"},
        {{I_Align, 9}, "new_item: unknown alignflag 9\n"},
        {{I_Align, -1}, "new_item: unknown alignflag -1\n"},
        {{I_Align, 8}, not_allowed("I_Align")},
        {{I_Var, &real, dfDouble}, not_allowed("I_Var")},
        {{I_Text, nullptr}, "new_item: NULL pointer for text\n"},
        {{I_AddAction, nullptr, "x"}, ""},
        {{I_AddAction, nullptr, nullptr}, "new_item: NULL pointer for add- and remove action\n"},
        {{I_Eval, "x", nullptr}, "new_item: NULL pointer for inv eval\n"},
        {{I_Eval, nullptr, nullptr}, "new_item: NULL pointer for eval\n"},
        {{I_Size, 1}, "new_item: wrong value for tag \"I_Size\"\n"},
        {{I_HelpText, 5}, "new_item: wrong value for tag \"I_HelpText\"\n"},
        {{I_ColorIndex, 1.5}, "new_item: wrong value for tag \"I_ColorIndex\"\n"},
        {{7}, "new_item: unknown tag 7\n"},
    };
    for (const auto &entry : cases) {
        std::vector<TagValue> tags = {I_Name, "line"};
        tags.insert(tags.end(), entry.tags.begin(), entry.tags.end());
        tags.push_back(I_End);
        EXPECT_EQ(printed(2,
                          [&] {
                              made = static_cast<ITEM *>(
                                  zolpa_new_item_from(Line, tags.data(), int(tags.size())));
                          }),
                  entry.message);
        EXPECT_TRUE(made);
    }
}

// C compilers don't convert the values. What goes wrong is seen by the words that are no tags.
TEST_F(NewItemTest, ListsOfCPrograms)
{
    const int name = I_Name;
    made =
        static_cast<ITEM *>(new_item(Ruler, name, "x", I_Var, &real, dfDouble, I_MinMax, 0.0, 9.0,
                                     I_Size, 5.0, 2.0, I_BarColorRGB, 0.0, 0.5, 1.0, I_End));
    EXPECT_EQ(as<BAR1D>()->max_value, 9);
    EXPECT_EQ(made->pref_size[1], 2);
    EXPECT_EQ(as<BAR1D>()->pure->bar_color[1], 0.5);
    send(made, "delete");
    EXPECT_EQ(
        printed(2,
                [&] { made = static_cast<ITEM *>(new_item(Group, name, "x", I_PosX, 12, I_End)); }),
        "new_item: unknown tag 12\n"
        "          behind I_PosX: write 12.0 for a double, not 12\n");
    send(made, "delete");
    const std::string messages = printed(2, [&] {
        made = static_cast<ITEM *>(new_item(Group, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14,
                                            15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27));
    });
    EXPECT_FALSE(made);
    EXPECT_NE(
        messages.find("new_item: unknown tag 25\nnew_item: too many errors, item not created\n"
                      "          perhaps missing I_End tag\n"),
        std::string::npos);
}

TEST_F(NewItemTest, ListsOfButtonsAndBars)
{
    void *later = nullptr;
    const BUTTON_DESCR buttons[] = {{"count", &target, "first", {2, 1}, {-100, -100}, 0},
                                    {"count", &later, "second", {2, 1}, {4, 1}, 0},
                                    {"count", nullptr, nullptr, {2, 1}, {4, 1}, 0},
                                    {}};
    const RULER_DESCR bars[] = {{&real, "length", {-100, -100}, nullptr, dfDouble, 0},
                                {&number, "number", {-100, -100}, "act", dfInt, 0},
                                {}};
    EXPECT_EQ(make(Group, I_Size, 12, 8, I_ButtonList, buttons, I_RulerList, bars, I_SliderList,
                   bars, I_Item, new_item(Line, I_Name, "line", I_End), I_End),
              "new_item: instance for button in buttonlist not initialized, will not be used\n"
              "new_item: NULL pointer for name\n");
    const int *count = send(made, "count-entries", nullptr);
    EXPECT_EQ(*count, 8);
    BUTTON *first = send(made, "get-entry-by-name", "first", 0);
    BUTTON *second = send(made, "get-entry-by-name", "second", 0);
    EXPECT_EQ(first->target, reinterpret_cast<INSTANCE *>(target));
    EXPECT_EQ(second->target, nullptr);
    EXPECT_EQ(second->constr_pos[0], 4);
    BAR1D *bar = send(made, "get-entry-by-name", "number", 0);
    EXPECT_STREQ(g_strip_method(bar->action), "act");
}

TEST_F(NewItemTest, BoxesOfAField)
{
    int bits = 2;
    CHECKBOX *box = new_item(Checkbox, I_Name, "two", I_End);
    make(CheckField, I_Var, &bits, I_MaskMode, CHECK_EXCLUSIVE, I_NewBox, 2, box, I_End);
    int flag = 0;
    send(box, "get-flag", &flag);
    EXPECT_EQ(flag, 1);
    EXPECT_EQ(make(CheckField, I_Var, &bits, I_NewBox, 1, target, I_End),
              "new_item: No CheckBox behind I_NewBox given\n");
}
