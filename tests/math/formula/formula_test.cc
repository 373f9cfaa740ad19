// Formulas against the same expressions in C++, their code, and texts that are not accepted.
#include <cmath>
#include <gtest/gtest.h>
#include <string>
#include <unistd.h>
#include <vector>

#include "objects.hh"
#include "zolpa/math/formula.h"
#include "zolpa/math/spline.h"

using namespace zl;

namespace
{

class Formula : public testing::Test
{
protected:
    ~Formula() override { send(formula, "delete"); }
    bool compile(const std::string &text, const char *names = "x y z")
    {
        return static_cast<bool>(send(formula, "compile", text.c_str(), names));
    }
    std::string refusal(const std::string &text, const char *names = "x y z")
    {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(compile(text, names)) << text;
        EXPECT_EQ(formula->code, nullptr);
        return testing::internal::GetCapturedStderr();
    }
    T_FUN *formula = send(T_Fun, "new-instance", "formula");
};

std::string repeated(const char *text, int count)
{
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

} // namespace

TEST_F(Formula, EvaluatesLikeCpp)
{
    const double x = 1.7, y = -0.6, z = 3.25, values[] = {x, y, z};
    struct Case {
        const char *text;
        double expected;
    };
    const Case cases[] = {
        {"sin(x)*y + x^3", sin(x) * y + x * x * x},
        {"x - y - z", x - y - z},
        {"x/y/z", x / y / z},
        {"x*1*y/1", x * y},
        {"2^3^2", 512},
        {"-x^2", x * x},
        {"-(x^2)", -x * x},
        {"2^-x", std::pow(2, -x)},
        {"x**y", std::pow(x, y)},
        {"x^-3", std::pow(x, -3)},
        {"- - -x - - -y", -x - y},
        {"1/(1/x + 1/z)", 1 / (1 / x + 1 / z)},
        {"log(exp(x)) + arcsin(sin(y))", x + y},
        {"pos(y) + pos (z) + abs(y)", z - y},
        {".5*x + 2.*y", x / 2 + 2 * y},
        {"cos(pi)*E", -M_E},
        {"99999999999 * x", 99999999999 * x}, // more than an int can hold
        {"x^4000000000", HUGE_VAL},
    };
    for (const Case &one : cases) {
        ASSERT_TRUE(compile(one.text)) << one.text;
        EXPECT_DOUBLE_EQ(formula->eval(formula, values), one.expected) << one.text;
    }
}

TEST_F(Formula, VariablesHideConstantsAndKeep32Letters)
{
    const double values[] = {7, 8};
    std::string name(40, 'n');
    ASSERT_TRUE(compile("pi + " + name, ("pi " + name).c_str()));
    EXPECT_EQ(formula->eval(formula, values), 15);
}

TEST_F(Formula, CodeIsAsShortAsItCanBe)
{
    using Code = std::vector<std::pair<int, int>>;
    struct Case {
        const char *text;
        Code code;
    };
    const Case cases[] = {
        {"x*x + 1", {{1280, 0}, {1280, 0}, {512, 1}, {768, 1}, {256, 1}, {0, 0}}},
        {"1/x", {{1280, 0}, {2, 0}, {0, 0}}},
        {"x/1", {{1280, 0}, {768, 1}, {2, 0}, {512, 1}, {0, 0}}},
        {"- -x^2", {{1280, 0}, {1536, 2}, {0, 0}}},
        {"2^-1", {{768, 2}, {768, 1}, {1, 0}, {3, 1}, {0, 0}}},
    };
    for (const Case &one : cases) {
        ASSERT_TRUE(compile(one.text));
        Code code;
        for (int i = 0; i < formula->code_length; i++)
            code.emplace_back(formula->code[i].operation, formula->code[i].operand);
        EXPECT_EQ(code, one.code) << one.text;
    }
}

TEST_F(Formula, ShowsWhatIsWrongAndWhere)
{
    struct Case {
        std::string text;
        const char *shown;
    };
    const Case cases[] = {
        {"1e3", "error: end of expression expected\n1e3\n ^"},
        {"x + ", "error: missing expression\nx + \n    ^"},
        {"+x", "error: missing expression\n+x\n^"},
        {"sin(x", "error: function not closed\nsin(x\n     ^"},
        {"foo(x)", "error: unknown function\nfoo(x)\n^"},
        {"x*w", "error: unknown identifier\nx*w\n  ^"},
        {"(x", "error: missing ')'\n(x\n  ^"},
        {"x*\xe4", "error: illegal char in expression"},
        {"", "error: missing expression"},
        {repeated("(", 1000000), "error: too many nested expressions"},
        {repeated("-x^", 1000000), "error: too many nested expressions"},
        {repeated("x+", 2000) + "?", "x+x+?\n"},
        // In rows, for a note that is not as wide.
        {repeated("x + y + ", 6) + "w + " + repeated("x + y + ", 5) + "z",
         "x + y + x + y + x + y + x + y + x + y + \nx + y + w + x + y + x + y + x + y + x + \n"
         "        ^\ny + x + y + z"},
    };
    for (const Case &one : cases)
        EXPECT_NE(refusal(one.text).find(one.shown), std::string::npos) << one.shown;
    EXPECT_NE(refusal("x", "x,y").find("x,y\n ^\nerror: illegal variable name list"),
              std::string::npos);
    EXPECT_EQ(formula->eval(formula, nullptr), 0);
}

TEST_F(Formula, TakesDeepNestingAndLongSums)
{
    const double x = 0.5;
    ASSERT_TRUE(compile(repeated("(", 1000) + "x" + repeated(")", 1000)));
    EXPECT_EQ(formula->eval(formula, &x), 0.5);
    ASSERT_TRUE(compile("x" + repeated("+x", 99999)));
    EXPECT_EQ(formula->eval(formula, &x), 50000);
    ASSERT_TRUE(compile(repeated("- ", 99999) + "x"));
    EXPECT_EQ(formula->eval(formula, &x), -0.5);
}

TEST_F(Formula, CopiesAreIndependent)
{
    const double values[] = {2, 5, 0};
    ASSERT_TRUE(compile("x*y + 0.25"));
    T_FUN *named = send(formula, "softcopy", "product"), *deep = send(formula, "hardcopy");
    ASSERT_TRUE(compile(formula->formula, "y x")); // from its own text, with other variables
    ASSERT_TRUE(compile("x"));
    EXPECT_STREQ(named->name, "product");
    EXPECT_STREQ(deep->name, "H: formula");
    for (T_FUN *copy : {named, deep}) {
        EXPECT_EQ(copy->eval(copy, values), 10.25);
        char *names = send(copy, "get-varnames");
        EXPECT_STREQ(names, "x y z");
        g_strfree(names);
        send(copy, "delete");
    }
    ASSERT_TRUE(compile("pi", ""));
    EXPECT_FALSE(send(formula, "get-varnames"));
}

TEST_F(Formula, ComesBackFromAnObjectFile)
{
    std::string path = testing::TempDir() + "formula_" + std::to_string(getpid());
    auto write = [&] { return test::write_object(path, formula); };
    auto read = [&] {
        T_FUN *copy = nullptr;
        EXPECT_TRUE(test::read_object(path, &copy));
        return copy;
    };
    const double values[] = {2, 5};
    for (const char *names : {"", "x y"}) {
        ASSERT_TRUE(compile(*names ? "x^y/4" : "2^5/4", names));
        ASSERT_TRUE(write());
        T_FUN *copy = read();
        ASSERT_NE(copy, nullptr);
        EXPECT_EQ(copy->eval(copy, values), 8);
        send(copy, "delete");
    }
    // Half of a formula would be another one.
    ASSERT_TRUE(compile("x" + repeated("+x", 600)));
    EXPECT_FALSE(write());

    EXPECT_FALSE(compile("x +"));
    ASSERT_TRUE(write());
    T_FUN *empty = read();
    ASSERT_NE(empty, nullptr);
    EXPECT_EQ(empty->formula, nullptr);
    send(empty, "delete");
    unlink(path.c_str());
}

TEST_F(Formula, ExtremeSamples)
{
    ASSERT_TRUE(compile("x*x", "x"));
    EXPECT_EQ(tfun_min(formula, -1, 1), 0);
    EXPECT_EQ(tfun_max(formula, -1, 1), 1);
}

TEST_F(Formula, BecomesASpline)
{
    double values[] = {0, 2};
    ASSERT_TRUE(compile("sin(x)*y", "x y"));
    SPLINE1D *spline =
        send(formula, "fun2spline", values, 0.0, 1.0, 2, "sine", static_cast<SPLINE1D *>(nullptr));
    ASSERT_NE(spline, nullptr);
    EXPECT_STREQ(spline->name, "sine");
    EXPECT_EQ(spline->last, 2);
    for (int i = 0; i <= 2; i++) {
        EXPECT_EQ(spline->x[i], i * 0.5);
        EXPECT_EQ(spline->y[i], 2 * std::sin(i * 0.5));
        EXPECT_NEAR(spline->tangent[i], 2 * std::cos(i * 0.5), 0.01);
    }
    // The same spline, with more nodes.
    EXPECT_EQ(send(formula, "fun2spline", values, 0.0, 3.0, 30, "", spline), spline);
    for (double x = 0; x <= 3; x += 0.01)
        EXPECT_NEAR(g_spline1d_eval(spline, x), 2 * std::sin(x), 1e-4);
    send(spline, "delete");
}
