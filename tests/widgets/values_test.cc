// Typed values.
#include "kernel/objects/class.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa/widgets/values.h"

using namespace zl;
using namespace zl::test;

namespace
{

std::string text_of(void *value)
{
    char buffer[100] = "";
    const std::string report = reported([&] { send(value, "inv-eval", buffer); });
    return report.empty() ? buffer : report;
}

TEST(TypedValues, AreParsedPrintedCopiedAndStored)
{
    const struct {
        CLASS *isa;
        const char *typed, *format, *printed, *nonsense;
    } cases[] = {{G_Float, "0.1", "%.10f", "0.1000000015", "x"},
                 {G_Double, " 2", "%.3lf m", "2.000 m", ""},
                 {G_Int, "-42abc", nullptr, "-42", "3000000000"},
                 {G_UInt, "4000000000", "", "4000000000", "-1"},
                 {G_Long, "-7", "%3d%%", " -7%", "99999999999999999999"},
                 {G_ULong, "4000000000", "%lx", "ee6b2800", "a"},
                 {G_String, "  two words", "<%s>", "<two>", " "},
                 {G_MethodString, "display now", nullptr, "display", ""},
                 {G_Vec3, "1 2 3.5", nullptr, "1 2 3.5", "1 2"}};
    const std::string path = testing::TempDir() + "typed_value_" + std::to_string(getpid());
    for (auto [isa, typed, format, printed, nonsense] : cases) {
        SCOPED_TRACE(isa->name);
        void *value = send(isa, "new-instance", "value"), *read = nullptr;
        EXPECT_FALSE(send(value, "is-set"));
        send(value, "set-print-format", format);
        EXPECT_TRUE(send(value, "eval", typed));
        void *copy = send(value, "softcopy", nullptr);
        ASSERT_TRUE(write_object(path, value) && read_object(path, &read));
        EXPECT_FALSE(send(value, "eval", nonsense));
        EXPECT_EQ(text_of(value), "no value set");
        send(value, "delete");
        for (void *other : {copy, read}) {
            EXPECT_EQ(text_of(other), printed);
            send(other, "delete");
        }
    }
    remove(path.c_str());
}

TEST(TypedValues, RefuseFormatsAndNumbersThatDoNotFit)
{
    void *value = send(G_Long, "new-instance", "value");
    send(value, "set-num-value", 1L << 40);
    EXPECT_EQ(text_of(value), "1099511627776");
    printed(2, [&] { printed(1, [&] { EXPECT_FALSE(write_object("/dev/null", value)); }); });
    for (const char *format : {"%s", "%n", "%d %d", "%*d", "%", "%lld"}) {
        send(value, "set-print-format", format);
        EXPECT_EQ(text_of(value), "g_long_inv_eval: the print format does not fit") << format;
    }
    send(value, "delete");
}

TEST(TypedValues, ExchangeTheirValueWithTheClient)
{
    void *number = send(G_Float, "new-instance", "number"),
         *text = send(G_String, "new-instance", "text");
    const float tenth = 0.1f;
    double wide = 0;
    send(number, "read-mem", &tenth);
    send(number, "get-num-value", &wide);
    EXPECT_EQ(wide, double(tenth));
    EXPECT_EQ(reported([&] { send(number, "write-mem", nullptr); }), "g_float_write_mem: NULL ptr");

    char *copy = nullptr;
    send(text, "read-mem", "two words");
    send(text, "write-mem", &copy);
    g_strfree(copy);
    EXPECT_EQ(text_of(text), "two words");
    EXPECT_TRUE(send(G_Int, "is-num") && !send(text, "is-num"));
    for (void *value : {number, text}) send(value, "delete");
}

} // namespace
