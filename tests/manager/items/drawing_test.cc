// Labels, long texts, lines, and the drawings on icon buttons.
#include <cmath>
#include <gtest/gtest.h>

#include "manager/items/icon_compiler.hh"
#include "manager/panel.hh"
#include "printed.hh"
#include "zolpa/widgets/icon_button.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Drawing : public Panel
{
};

// A character is 0.25 wide and a line 0.5 high.
TEST_F(Drawing, LabelsFitTheirRectangle)
{
    struct {
        const char *text;
        double width, height;
        int horizontal, vertical;
        const char *drawn; // with the place of the first line
    } cases[] = {
        {"ab", 2, 1, 0, 0, "0.76 0.679 ab"},
        {"ab", 2, 1, 1, 0, "1.48 0.679 ab"},
        {"ab", 2, 2, 2, 1, "0.02 0.53 ab"},
        {"ab", 2, 2, 2, 2, "0.02 1.92 ab"}, // room for what hangs below the line
        {"ab\ncd", 2, 2, 2, 0, "0.02 0.689 ab cd"},
        {"ab\ncd", 2, 0.9, 2, 0, "0.02 0.629 ab"},
        {"ab", 2, 0.5, 2, 0, "0.02 0.429 ab"}, // exactly as high as the text
        {"ab", 2, 0.4, 2, 0, ""},
        {"abcdef", 1, 1, 2, 0, "0.02 0.679 abc"},
        {"abcd", 1, 1, 0, 0, "0 0.679 abcd"}, // exactly as wide as the text
        {"ab", 0, 1, 2, 0, ""},
    };
    for (auto &label : cases) {
        control.forget();
        g_print_label(control, 0.01, label.text, label.horizontal, label.vertical, 0, label.height,
                      label.width, 0);
        std::string drawn;
        for (const Drawn &line : control.drawn) {
            char place[50];
            snprintf(place, sizeof place, "%g %.3g", line.rect.x0, line.rect.y1);
            drawn += (drawn.empty() ? place : "") + (" " + line.label);
        }
        EXPECT_EQ(drawn, label.drawn) << label.text << " " << label.height;
    }
}

TEST_F(Drawing, LongTextsAreBroken)
{
    std::string words;
    for (int i = 0; i < 3000; i++) words += "word ";
    struct {
        const char *text, *broken;
        double width;
    } cases[] = {
        {"one two three", "one two\nthree", 2},
        {"one  two", "one\ntwo", 1.5},
        {"a line\n\nanother\n", "a line\n\nanother\n", 10},
        {"path/to/file", "path/\nto/\nfile", 1.25},
        {"abcdef", "abc\ndef", 0.75},
        {"ab!", "a\nb\n!", 0.1}, // no room for a single letter
        {"never broken\r", "never broken\r", 1},
        {"", "", 1},
    };
    for (auto &text : cases) {
        char *broken = g_format_string(control, 0, text.width, text.text);
        EXPECT_STREQ(broken, text.broken);
        g_strfree(broken);
    }
    char *broken = g_format_string(control, 0, 6, words.c_str());
    EXPECT_EQ(std::string(broken).substr(0, 25), "word word word word word\n");
    g_strfree(broken);
    char buffer[8];
    const char *cursor = "abcdefghij";
    EXPECT_STREQ(g_format_string_line(control, 0, 10, &cursor, buffer, sizeof buffer), "ghij");
    EXPECT_STREQ(buffer, "abcdef");
}

TEST_F(Drawing, WildcardsInBothNames)
{
    struct {
        const char *a, *b;
        int equal;
    } cases[] = {{"a*c", "abbc", 1}, {"abc", "a*", 1},  {"abc", "abd", 0},
                 {"a*", "*c", 1},    {"a*x", "a*y", 0}, {"*", "", 1},
                 {"", "", 1},        {"a", "", 0},      {"*a*b", "xaxxb", 1}};
    for (auto &names : cases) {
        EXPECT_EQ(g_strcmpr(names.a, names.b), names.equal) << names.a << " " << names.b;
        EXPECT_EQ(g_strcmpr(names.b, names.a), names.equal) << names.b << " " << names.a;
    }
}

TEST_F(Drawing, LinesRunAlongTheLongerSide)
{
    LINE *line = send(Line, "new-instance", "line", 0.0, 4.0, 9.0, 4.0);
    EXPECT_EQ(line->pref_size[0], 9);
    EXPECT_EQ(line->pref_size[1], 0.5);
    send(line, "set-type", int(LINE_FLAT));
    send(layer, "add-inter", line);
    for (auto [chosen, seen] : {std::pair(BACKGROUND_COLOR, LINE_COLOR),
                                {BLACK_COLOR, LINE_COLOR},
                                {RED_COLOR, RED_COLOR}}) {
        send(line, "set-color-index", int(chosen));
        refresh();
        EXPECT_EQ(control.all(Drawn::line).back().color, seen);
    }
    Drawn drawn = control.all(Drawn::line).back();
    EXPECT_EQ(drawn.rect.y0, drawn.rect.y1);
    EXPECT_EQ(drawn.rect.x1 - drawn.rect.x0, 9);
}

TEST_F(Drawing, IconButtonsShowTheirState)
{
    ICONBUTTON *button = send(IconButton, "new-instance", nullptr, nullptr, "");
    send(button, "set-pref-size", 2.0, 2.0);
    send(layer, "add-inter", button);
    const char *icons[] = {"C(r)R(1,1)", "C(g)R(1,1)", "C(V)R(1,1)"}; // inactive, held, at rest
    for (int i = 0; i < 3; i++) send(button, "set-this-icon", i, icons[i]);
    send(button, "set-color-index", int(BLUE_COLOR));
    auto color = [&] {
        refresh();
        return control.color_at(1, 1);
    };
    EXPECT_EQ(color(), BLUE_COLOR);
    EXPECT_NEAR(control.drawn.back().rect.x0, 6 / 28.0, 1e-9);
    send(button, "switch-state");
    EXPECT_EQ(color(), GREEN_COLOR);
    send(button, "switch");
    EXPECT_EQ(color(), RED_COLOR);
    send(button, "set-icon", "C(y)R(1,1)");
    EXPECT_EQ(color(), RED_COLOR) << "seen at the next refresh";
    send(button, "set-refresh", 1);
    EXPECT_EQ(color(), YELLOW_COLOR);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(button, "draw-icon", 3)); }),
              "item_draw_icon: unknown shape");
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(button, "set-this-icon", 3, "")); }),
              "item_set_this_icon: invalid shape number");
}

std::string compiled(const char *text)
{
    ICON_OP *code = compile_icon(text);
    std::string result;
    for (ICON_OP *op = code; op && op->op; op++) {
        char shown[50];
        if (op->op == ICON_COLOR)
            snprintf(shown, sizeof shown, "c%d ", op->color);
        else
            snprintf(shown, sizeof shown, "%d(%g,%g) ", op->op, std::round(op->x * 1e6) / 1e6 + 0.0,
                     std::round(op->y * 1e6) / 1e6 + 0.0);
        result += shown;
    }
    if (code) g_mem_free(code, MEM_UNKNOWN_SIZE);
    return result;
}

TEST(Icons, Compile)
{
    struct {
        const char *text, *code;
    } cases[] = {
        {"C(U)M(0,0)L(1,1)M(0,1)L(1,0)C(L)L(-1)L(0,1)L(+1)L(1,0)",
         "c10 1(0,0) 3(1,1) 1(0,1) 3(1,0) c11 3(0,0) 3(0,1) 3(1,1) 3(1,0) "},
        {" M ( .5, 1e-1)R(+.25,+.25)O(2)C(V)C(|)", "1(0.5,0.1) 8(0.75,0.35) 10(2,0) c-1 c13 "},
        {"T(1.5707963)M(0,1)L(+1)T(+1.5707963)L(+1)", "1(0,1) 3(0,0) 3(-1,0) "},
        {"M(1,1)X nonsense", "1(1,1) "},
        {"", ""},
    };
    for (auto &icon : cases) EXPECT_EQ(compiled(icon.text), icon.code);
}

TEST(Icons, TellWhereAMistakeIs)
{
    struct {
        const char *text, *message;
        int place;
    } cases[] = {
        {"M(1 ,2)", "vector expected", 2},  {"M(1,2 )", "')' expected", 5},
        {"C(x)", "unknown color", 4},       {"Q(1)", "unknown operator", 0},
        {"X(1)", "unknown operator", 0},    {"M(1,2) O(+1)", "unknown operator", 6},
        {"C(", "color id expected", 2},     {"T()", "value expected", 2},
        {"M(nan,1)", "vector expected", 2}, {"7", "unknown operator", 0},
        {"M(1", "vector expected", 2},
    };
    for (auto &icon : cases)
        EXPECT_EQ(printed(2, [&] { EXPECT_EQ(compile_icon(icon.text), nullptr); }),
                  std::string("Error in compile_icondescr: ") + icon.message + "\n\t" + icon.text +
                      "\n\t" + std::string(icon.place, ' ') + "^\n");
}

} // namespace
