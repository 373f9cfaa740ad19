// Value handlers convert between client variables of every type and the numbers of the widgets.
#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "printed.hh"
#include "zolpa/widgets/vhdl.h"

namespace
{

struct Handler {
    Handler(void *variable, int format) : handler(g_vhdl_new(variable, format)) {}
    ~Handler() { g_vhdl_free(handler); }
    operator VHDL *() const { return handler; }
    VHDL *handler;
};

} // namespace

TEST(Vhdl, WritesWhatTheVariableHolds)
{
    int whole = 0;
    Handler ints(&whole, dfInt);
    EXPECT_EQ(g_vhdl_set_double(ints, 2.9), 2);
    EXPECT_EQ(g_vhdl_set_double(ints, -2.9), -2);
    EXPECT_EQ(g_vhdl_set_double(ints, 1e20), INT_MAX);
    EXPECT_EQ(g_vhdl_set_double(ints, NAN), 0);
    float real = 0;
    Handler floats(&real, dfFloat);
    EXPECT_EQ(g_vhdl_set_double(floats, 0.1), double(0.1f));
    const float other = 3;
    EXPECT_EQ(g_vhdl_set_value(floats, &other), 1);
    EXPECT_EQ(real, 3);
    Handler unbound(nullptr, dfDouble);
    EXPECT_EQ(g_vhdl_set_double(unbound, 5), 0);
    EXPECT_EQ(reported([] { EXPECT_EQ(g_vhdl_new(nullptr, dfGroup), nullptr); }),
              "value handler: currently only dfInt, dfFloat, dfDouble and dfString are supported.");
}

TEST(Vhdl, ReadsTheNumberThatATextBeginsWith)
{
    char text[32];
    Handler texts(text, dfString);
    const std::pair<const char *, double> cases[] = {
        {"abc", 0}, {" 12.5xyz", 12.5}, {"-3", -3}, {"nano", 0}, {"", 0}, {".5", 0.5}};
    for (auto [written, number] : cases) {
        strcpy(text, written);
        EXPECT_EQ(g_vhdl_get_double(texts), number) << written;
    }
    EXPECT_EQ(g_vhdl_set_value(texts, "9"), 0);
    EXPECT_STREQ(text, ".5");
}

TEST(Vhdl, NeverWritesBeyondAText)
{
    char text[] = "12345678|untouched";
    Handler texts(text, dfString);
    g_vhdl_set_text_size(texts, 9);
    ASSERT_TRUE(g_vhdl_set_conversion_format(texts, "%.3f"));
    EXPECT_EQ(g_vhdl_set_double(texts, 12.5), 12.5);
    EXPECT_STREQ(text, "12.500");
    EXPECT_EQ(g_vhdl_set_double(texts, -1234567.0), -1.2e6) << "as exactly as it fits";
    EXPECT_STREQ(text + 9, "untouched");
    EXPECT_NE(reported([&] { g_vhdl_set_conversion_format(texts, "%s"); }), "");
    EXPECT_EQ(g_vhdl_set_int(texts, 7), 7);
    EXPECT_STREQ(text, "7.000");
}

TEST(Vhdl, StepsToMultiples)
{
    double value;
    Handler doubles(&value, dfDouble);
    const double cases[][3] = {{1, 0.5, 1.5}, {1.2, 0.5, 1.5}, {1.4999999, 0.5, 2},
                               {3.5, -1, 3},  {3, -1, 2},      {2, 0, 2}};
    for (const auto &[from, step, to] : cases) {
        value = from;
        EXPECT_EQ(g_vhdl_add_double(doubles, step), to) << from << " by " << step;
    }
}
