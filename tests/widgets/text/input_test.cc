// Text fields, used as a person would: click, type, Return.
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "comma_locale.hh"
#include "printed.hh"
#include "widgets/clicked_panel.hh"
#include "widgets/text/input_history.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

extern "C" void *listener_set_keyactive(ITEM *item)
{
    Self<LISTENER> self(on_instance);
    if (self->key_active) return self.done(nullptr);
    send(item, "save-status");
    send(item, "set-keyactive");
    return self.done();
}
ZL_METHOD(Listener, "set-keyactive", listener_set_keyactive, 0);

class InputTest : public ClickedPanel
{
protected:
    // The panel has the only reference.
    INPUT *add_field(void *variable, int type, int max_size = 21, const char *name = "field",
                     double width = 6)
    {
        INPUT *field = send(Input, "new-instance", variable, name, type, max_size);
        send(field, "set-pref-size", width, 1.0);
        send(field, "set-method", "count");
        send(field, "set-instance", target);
        send(layer, "add-inter", field);
        refresh();
        return field;
    }
    void click(INPUT *field)
    {
        auto [x, y] = middle_of(field);
        control.click(x, y);
        play();
    }
    void enter(INPUT *field, const std::string &text)
    {
        click(field);
        control.type(text);
        press(KEY_RETURN);
    }
    void type(const std::string &text)
    {
        control.type(text);
        play();
    }
    void press(int key, int modifiers = 0)
    {
        control.modifiers = modifiers;
        control.key(key);
        control.modifiers = 0;
        play();
    }
    // The pointer's events go to the item below it, and keys to the field that has the keyboard.
    void play()
    {
        CTL_EVENT event;
        while (control->handle_events(&event, 0) && event.type) {
            event.layer = layer;
            if (event.type == EV_PRESS) {
                pressed = send(layer, "get-item", event.x, event.y);
                send(pressed, "save-status");
            }
            bool is_key = event.type & (EV_CHAR | EV_CTLKEY);
            ITEM *receiver = is_key ? manager->key_active : pressed;
            if (receiver) send(receiver, "cause-action", &event);
        }
        refresh();
    }
    static std::pair<double, double> middle_of(INPUT *field)
    {
        double left, bottom, right, top;
        int state;
        g_get_abs_pos(reinterpret_cast<ITEM *>(field), &left, &bottom, &right, &top, &state);
        return {(left + right) / 2, (top + bottom) / 2};
    }
    static ITEM *item(INPUT *field) { return reinterpret_cast<ITEM *>(field); }

    ITEM *pressed = nullptr;
};

TEST_F(InputTest, TypedNumberIsStoredAndTheTargetTold)
{
    double value = 1;
    INPUT *field = add_field(&value, dfDouble);
    EXPECT_TRUE(control.shows("1"));
    click(field);
    type("2.5");
    EXPECT_EQ(value, 1);
    EXPECT_TRUE(control.shows("2.5"));
    press(KEY_RETURN);
    EXPECT_EQ(value, 2.5);
    EXPECT_EQ(target->calls, 1);
    EXPECT_EQ(target->sender, field);
    EXPECT_EQ(manager->key_active, nullptr);
    EXPECT_EQ(manager->redraws, 1);
}

TEST_F(InputTest, TextsThatAreNoNumberLeaveTheVariable)
{
    int whole;
    float small;
    double real;
    const struct {
        void *variable;
        int type;
        const char *text;
        double expected;
    } cases[] = {{&whole, dfInt, "0x1F", 31},        {&whole, dfInt, "010", 8},
                 {&whole, dfInt, "-5", -5},          {&whole, dfInt, " 6 ", 6},
                 {&whole, dfInt, "12a", 7},          {&whole, dfInt, "2.5", 7},
                 {&whole, dfInt, "3000000000", 7},   {&whole, dfInt, " ", 7},
                 {&small, dfFloat, "0.5", 0.5},      {&small, dfFloat, "1e39", 7},
                 {&real, dfDouble, "-1.5e3", -1500}, {&real, dfDouble, "1e999", 7},
                 {&real, dfDouble, "1.5.2", 7},      {&real, dfDouble, "1,5", 7}};
    for (auto &entry : cases) {
        whole = 7;
        small = 7;
        real = 7;
        INPUT *field = add_field(entry.variable, entry.type);
        enter(field, entry.text);
        EXPECT_EQ(g_vhdl_get_double(field->vhdl), entry.expected) << entry.text;
        EXPECT_TRUE(control.shows(entry.expected == 7 ? "7" : field->text)) << entry.text;
        send(layer, "remove-inter", field);
    }
    INPUT *field = add_field(&real, dfDouble);
    click(field);
    press(KEY_ESCAPE);
    press(KEY_RETURN);
    EXPECT_EQ(real, 7) << "nothing is no number";
}

// Return without a change must not round the variable to what the field shows.
TEST_F(InputTest, ShortFieldsKeepTheVariableWhole)
{
    double third = 1 / 3.0, large = -1.234e100;
    float pi = 3.14159274F;
    int million = 1234567;
    const struct {
        void *variable;
        int type, max_size;
        const char *text;
    } cases[] = {{&pi, dfFloat, 8, "3.14"},      {&pi, dfFloat, 21, "3.14159"},
                 {&third, dfDouble, 3, "##"},    {&large, dfDouble, 10, "-1.2e+100"},
                 {&large, dfDouble, 6, "#####"}, {&million, dfInt, 5, "####"},
                 {&third, dfDouble, 4, "0.3"},   {&million, dfInt, 8, "1234567"},
                 {&million, dfInt, 0, ""},       {nullptr, dfInt, 8, ""}};
    for (auto &entry : cases) {
        INPUT *field = add_field(entry.variable, entry.type, entry.max_size);
        EXPECT_STREQ(field->text, entry.text);
        double value = g_vhdl_get_double(field->vhdl);
        click(field);
        press(KEY_LEFT);
        press(KEY_RETURN);
        EXPECT_EQ(g_vhdl_get_double(field->vhdl), value);
        send(layer, "remove-inter", field);
    }
    enter(add_field(&pi, dfFloat, 8), "3.14");
    EXPECT_EQ(pi, 3.14F) << "what is typed counts";
}

TEST_F(InputTest, KeysEditTheText)
{
    char text[8] = "abc";
    INPUT *field = add_field(text, dfString, sizeof text);
    click(field);
    press(KEY_RIGHT);
    type("X");
    EXPECT_STREQ(field->text, "aXbc");
    press(KEY_BACKSPACE);
    press(KEY_DELETE);
    EXPECT_STREQ(field->text, "ac");
    press(KEY_END);
    press(KEY_RIGHT);
    press(KEY_DELETE);
    type("1\n2345678");
    EXPECT_STREQ(field->text, "ac12345") << "a variable of 8 bytes holds 7 characters";
    press(KEY_HOME);
    press(KEY_BACKSPACE);
    EXPECT_STREQ(field->text, "ac12345");
    press(KEY_RETURN);
    EXPECT_STREQ(text, "ac12345");
    enter(field, "new");
    EXPECT_STREQ(text, "new") << "the first character replaces the old text";
    send(field, "set-max-size", 4);
    enter(field, "toolong");
    EXPECT_STREQ(text, "too");
}

TEST_F(InputTest, SecondClickRestoresTheDefault)
{
    double value = 3, default_value = 0.1;
    char text[8] = "text";
    INPUT *field = add_field(&value, dfDouble), *text_field = add_field(text, dfString, 8);
    send(field, "set-default-value", &default_value);
    click(field);
    click(field);
    EXPECT_EQ(value, 0.1);
    EXPECT_EQ(target->calls, 1);
    click(field);
    type("5");
    click(field);
    EXPECT_EQ(value, 5);
    click(text_field);
    click(text_field);
    EXPECT_STREQ(text, "text");
}

TEST_F(InputTest, EditsAreGivenUp)
{
    double value = 3, other = 4;
    INPUT *field = add_field(&value, dfDouble), *second = add_field(&other, dfDouble);
    auto begin = [&] {
        click(field);
        type("9");
        ASSERT_EQ(manager->key_active, item(field));
    };
    begin();
    click(second);
    EXPECT_EQ(manager->key_active, item(second));
    EXPECT_STREQ(field->text, "3");
    send(second, "cancel-action");

    begin();
    auto [x, y] = middle_of(field);
    control.drag(x, y, x, y + 5);
    play();
    EXPECT_EQ(manager->key_active, nullptr);
    EXPECT_STREQ(field->text, "3");

    begin();
    send(layer, "remove-inter", field);
    EXPECT_EQ(manager->key_active, nullptr);
    EXPECT_EQ(value, 3);
    EXPECT_EQ(target->calls, 0);
}

// Animations update all fields all the time. A click into a list changes the field's variable.
TEST_F(InputTest, TypingGoesOnUntilTheVariableChanges)
{
    double value = 3, other = 0;
    INPUT *field = add_field(&value, dfDouble);
    click(field);
    value = 4;
    send(layer, "update");
    EXPECT_STREQ(field->text, "4");
    type("12");
    send(layer, "update");
    EXPECT_STREQ(field->text, "12");
    value = 5;
    send(layer, "update");
    EXPECT_STREQ(field->text, "5");
    send(field, "set-variable", &other);
    EXPECT_STREQ(field->text, "0");
    press(KEY_RETURN);
}

TEST_F(InputTest, PrintFormats)
{
    double value = 2.5;
    int number = 7;
    char text[] = "abc";
    const struct {
        void *variable;
        int type;
        const char *format, *shown;
    } cases[] = {{&value, dfDouble, "%2$s=%1$g", "x=2.5"},
                 {&value, dfDouble, "%2$s: %1$.3f m%%", "x: 2.500 m%"},
                 {&value, dfDouble, "%g m of %s", "2.5 m of x"},
                 {&value, dfDouble, "%d", "2"},
                 {&value, dfDouble, "%s %n%n", "2.5 xx"},
                 {&value, dfDouble, "%*d%999999d", "2.5x"},
                 {&value, dfDouble, "%", "2.5"},
                 {&value, dfDouble, "%1$", "2.5"},
                 {&value, dfDouble, "no number", "no number"},
                 {&number, dfInt, "%03d", "007"},
                 {&number, dfInt, "%.1f", "7.0"},
                 {text, dfString, "<%5s>", "<  abc>"},
                 {&value, dfDouble, "%1$g is the value that it has", "2.5"}};
    for (auto &entry : cases) {
        INPUT *field = add_field(entry.variable, entry.type);
        send(field, "set-label", "x");
        send(field, "set-print-format", entry.format);
        EXPECT_STREQ(field->text, entry.shown) << entry.format;
        send(layer, "remove-inter", field);
    }
    INPUT *field = add_field(&value, dfDouble);
    send(field, "set-print-format", "%g m");
    click(field);
    EXPECT_STREQ(field->text, "2.5");
    type("3");
    press(KEY_UP);
    EXPECT_STREQ(field->text, "2.5") << "what is recalled can be confirmed";
    press(KEY_RETURN);
    EXPECT_STREQ(field->text, "2.5 m");
}

TEST_F(InputTest, NumbersHaveAPointInEveryLanguage)
{
    const CommaLocale german;
    if (!german) GTEST_SKIP() << "no German to be had";
    double value = 2.5;
    INPUT *field = add_field(&value, dfDouble);
    EXPECT_STREQ(field->text, "2.5");
    enter(field, "3.5");
    EXPECT_EQ(value, 3.5);
    enter(field, "4,5");
    EXPECT_EQ(value, 4.5);
    EXPECT_STREQ(field->text, "4.5");
}

TEST_F(InputTest, TabGoesFromFieldToField)
{
    double values[5] = {};
    GROUP *group = add<GROUP>(layer, Group, "group", 12, 1);
    auto add_to = [&](void *parent, void *variable, double width) {
        INPUT *field = send(Input, "new-instance", variable, "field", dfDouble, 21);
        send(field, "set-pref-size", width, 1.0);
        send(parent, "add-inter", field);
        return field;
    };
    INPUT *first = add_to(group, values, 4), *second = add_to(group, values + 1, 4);
    INPUT *inactive = add_to(layer, values + 2, 12);
    send(inactive, "set", INACTIVE);
    add_to(layer, nullptr, 12);
    INPUT *hidden = add_to(layer, values + 3, 50), *last = add_to(layer, values + 4, 12);
    EXPECT_FALSE(g_has_to_be_drawn(item(hidden)));
    refresh();

    click(first);
    type("1");
    for (INPUT *expected : {second, last, first}) {
        press(KEY_TAB);
        EXPECT_EQ(manager->key_active, item(expected));
    }
    for (INPUT *expected : {last, second, first}) {
        press(KEY_TAB, EV_SHIFT);
        EXPECT_EQ(manager->key_active, item(expected));
    }
    EXPECT_EQ(values[0], 1);
    press(KEY_RETURN);
}

TEST_F(InputTest, HistoryRecallsWhatWasTyped)
{
    double value = 0, other = 0;
    int number = 0;
    INPUT *field = add_field(&value, dfDouble), *second = add_field(&other, dfDouble);
    for (const char *text : {"1", "2", "1"}) enter(field, text);
    enter(second, "7");
    enter(add_field(&number, dfInt), "9");
    click(field);
    type("55");
    const struct {
        int key, modifiers;
        const char *text;
    } steps[] = {{KEY_UP, 0, "1"},        {KEY_UP, 0, "2"},          {KEY_UP, 0, "0"},
                 {KEY_UP, 0, "0"},        {KEY_DOWN, 0, "2"},        {KEY_DOWN, 0, "1"},
                 {KEY_DOWN, 0, "55"},     {KEY_DOWN, 0, "55"},       {KEY_UP, EV_SHIFT, "7"},
                 {KEY_UP, EV_SHIFT, "0"}, {KEY_DOWN, EV_SHIFT, "7"}, {KEY_DOWN, EV_SHIFT, "55"}};
    for (auto &step : steps) {
        press(step.key, step.modifiers);
        EXPECT_STREQ(field->text, step.text);
    }
    press(KEY_RETURN);
    EXPECT_EQ(value, 55);
}

TEST_F(InputTest, LongTextsScroll)
{
    char text[200] = "";
    INPUT *field = add_field(text, dfString, sizeof text, "field", 3);
    std::string long_text;
    for (char c = 'a'; c <= 'z'; c++) long_text += c;
    click(field);
    type(long_text);
    auto shown = [&] { return control.texts().back(); };
    EXPECT_EQ(shown(), long_text.substr(long_text.size() - shown().size()));
    EXPECT_GE(shown().size(), 8);
    press(KEY_HOME);
    EXPECT_EQ(shown(), long_text.substr(0, shown().size()));
    press(KEY_END);
    press(KEY_RETURN);
    EXPECT_EQ(shown(), long_text.substr(0, shown().size()));
    EXPECT_EQ(text, long_text);
}

TEST_F(InputTest, ActionMayCloseThePanel)
{
    double value = 0, next = 0;
    INPUT *field = add_field(&value, dfDouble);
    add_field(&next, dfDouble);
    send(field, "set-instance", layer);
    send(field, "set-method", "remove-inter");
    enter(field, "1");
    EXPECT_EQ(value, 1);
    EXPECT_EQ(send(layer, "get-entry", nullptr, Input) == field, false);
}

// ---- the history file

class HistoryFile : public InputTest
{
protected:
    HistoryFile()
    {
        std::filesystem::remove_all("history");
        std::filesystem::create_directory("history");
        std::filesystem::current_path("history");
        input_history::save = 1;
    }
    ~HistoryFile() override
    {
        input_history::save = 0;
        input_history::size = 100;
        std::filesystem::current_path("..");
    }
    static void write(const std::string &text) { std::ofstream(file) << text; }
    static std::string content()
    {
        std::ifstream stream(file);
        return {std::istreambuf_iterator<char>(stream), {}};
    }
    static constexpr const char *file = ".zolpa_input_history";
};

TEST_F(HistoryFile, KeepsTextsFromRunToRun)
{
    input_history::size = 2;
    char text[20] = "";
    INPUT *field = add_field(text, dfString, sizeof text);
    for (const char *typed : {"one", "two", "three"}) enter(field, typed);
    send(Input, "write-history");
    const std::string saved = "3 12 3\n/panel/field\ntwo\n3 12 5\n/panel/field\nthree\n";
    EXPECT_EQ(content(), saved);

    write("3 12 4\n/panel/field\nfour\n3 12 4\n/panel/field\nfive\n");
    input_history::read();
    click(field);
    press(KEY_UP);
    EXPECT_STREQ(field->text, "five");
    press(KEY_UP);
    EXPECT_STREQ(field->text, "four");
    press(KEY_RETURN);

    input_history::save = 0;
    write("");
    send(Input, "write-history");
    EXPECT_EQ(content(), "");
}

TEST_F(HistoryFile, DamageEndsTheReading)
{
    char text[20] = "x";
    INPUT *field = add_field(text, dfString, sizeof text);
    for (const char *damaged :
         {"3 12 -1\n/panel/field\n\n", "3 12 2000000000\n/panel/field\nno\n",
          "3 12 3\n/panel/field\nno\n", "3 12\n", "99999999999 12 2\n/panel/field\nno\n",
          "3 12 2 \n/panel/field\nno\n", "3 12 2\n/panel/field\nno", "3 012"}) {
        input_history::size = 1;
        write("3 12 2\n/panel/field\nok\n" + std::string(damaged) + "3 12 2\n/panel/field\nno\n");
        input_history::read();
        click(field);
        press(KEY_UP);
        EXPECT_STREQ(field->text, "ok") << damaged;
        send(field, "cancel-action");
    }
    std::filesystem::remove(file);
    std::filesystem::create_directory(file);
    input_history::read();
    send(Input, "write-history");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 1)
        << "what can't be written leaves nothing behind";
}
