// Resource texts: what a section delivers, errors and where they are reported, the user's files,
// and settings that take their values.
#include "zolpa/kernel/rcdev.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"

using namespace zl;

// Writes down what it is sent. Walks a group when its name is "open", and ends the walk at "stop".
ZL_CLASS(Listener, Root, INSTANCE);

static std::string heard;

extern "C" void *listener_resource(const RC_ITEM *item, void *data)
{
    Self<INSTANCE> self(on_instance);
    std::string name = item->identifier;
    heard += name;
    if (item->index) heard += format("[%d]", item->index);
    if (item->type == RC_INT) heard += format("=%d", *static_cast<int *>(item->value));
    if (item->type == RC_DOUBLE) heard += format("=%g", *static_cast<double *>(item->value));
    if (item->type == RC_STRING) heard += format("=\"%s\"", static_cast<char *>(item->value));
    if (item->continued) heard += ',';
    heard += ' ';
    if (name == "open") {
        heard += "{ ";
        if (!send(item->device, "parse", "=", self, "resource", data)) return self.done(nullptr);
        heard += "} ";
    }
    if (name == "delete") send(item->device, "delete");
    return name == "stop" ? self.done(nullptr) : self.done();
}
ZL_METHOD(Listener, "resource", listener_resource, 0);

namespace
{

struct Heard {
    std::string values; // and " failed" when "parse" gave NULL
    std::string errors;
};

Heard parse(const std::string &text, const char *path = "/")
{
    static INSTANCE *listener = send(Listener, "new-instance", "");
    RESOURCEDEV *device = send(ResourceDev, "new-instance", "test");
    send(device, "append-string", "text", text.c_str());
    heard.clear();
    testing::internal::CaptureStderr();
    if (!send(device, "parse", path, listener, nullptr, nullptr)) heard += "failed";
    std::string errors = testing::internal::GetCapturedStderr();
    send(device, "delete");
    return {heard, errors};
}

// Files of the user, in a folder that is home and working directory in turn.
class ResourceFiles : public testing::Test
{
protected:
    void SetUp() override
    {
        char pattern[] = "/tmp/rcdev.XXXXXX";
        folder = mkdtemp(pattern);
        std::filesystem::create_directories(folder + "/home");
        before = std::filesystem::current_path();
        std::filesystem::current_path(folder);
        setenv("HOME", (folder + "/home").c_str(), 1);
    }
    void TearDown() override
    {
        send(send(ResourceDev, "get-stddev"), "delete");
        std::filesystem::current_path(before);
        std::filesystem::remove_all(folder);
    }
    static std::string reports()
    {
        testing::internal::CaptureStderr();
        send(ResourceDev, "get-stddev");
        return testing::internal::GetCapturedStderr();
    }

    std::string folder;
    std::filesystem::path before;
};

} // namespace

TEST(ResourceText, SectionsDeliverTheirValues)
{
    const struct {
        const char *text, *path, *values;
    } cases[] = {
        {"M={ask;} ask;", "/M", "ask=1 "},
        {"a = 1, 2.5, -3 1e3 99999999999;", "/", "a=1, a[1]=2.5, a[2]=-3 a[3]=1000 a[4]=1e+11 "},
        {"a = \"ab\"\n# no\n \"cd\", \"e\";", "/", "a=\"abcd\", a[1]=\"e\" "},
        {R"(a = "\x41\101\q\"\\\xg\
.";)",
         "/", "a=\"AAq\"\\xg.\" "},
        {"a={b={x;}} a={c={x=2;} b={x=3;}}", "/a/b", "x=1 x=3 "},
        {"open = { a; open = {b;} } c;", "/", "open { a=1 open { b=1 } } c=1 "},
        {"a; stop; b;", "/", "a=1 stop=1 "},
        {"M={a; INCLUDE=\"/C\"; b;} C={c;}", "/M", "a=1 c=1 b=1 "},
        {"INCLUDE=\"/C\"; M={a;} C={M={c;}}", "/M", "c=1 a=1 "},
        {"INCLUDE=\"/C\"; M={a;} C={N={c;}}", "/M", "a=1 "},
        {"M={INCLUDE=\"/N\"; sub={x;}} N={INCLUDE=\"/M/sub\";}", "/M", "x=1 sub "},
        {"M={} N={x;}", "/M", "failed"},
        {"N={x=1.5, 2; y=\"s\" \"t\"; z={}} M={x;}", "M", "x=1 "},
        {"a = 1", "/", "a=1 "},
        {"", "/", "failed"},
    };
    for (const auto &[text, path, values] : cases) {
        Heard result = parse(text, path);
        EXPECT_EQ(result.values, values) << text;
        EXPECT_EQ(result.errors, "") << text;
    }
}

TEST(ResourceText, ErrorsAreReportedWithTheirPlace)
{
    const struct {
        std::string text;
        const char *path, *message, *place;
    } cases[] = {
        {"a = 1, 2.5, \"s\";", "/", "float format error", "13/1"},
        {"a;\nb; # late", "/", "identifier expected", "5/2"},
        {"a;\n{", "/", "identifier expected", "2/2"},
        {"M = {\n x;", "/M", "Can't find match for '{'", "5/1"},
        {"M = { a = \"cut", "/M", "string format error", nullptr},
        {"a b;", "/", "= expected", "3/1"},
        {"a = { b c; } M={x;}", "/M", "can't skip '='", nullptr},
        {"M = { INCLUDE = \"/M\"; }", "/M", "include path too long or too many", nullptr},
        {"M = { INCLUDE = \"/N\"; }", "/M", "can't process INCLUDE", "21/1"},
        {"M = { INCLUDE = \"" + std::string(300, 'x') + "\"; }", "/M", "include path too long",
         nullptr},
        {"a=" + std::string(100000, '{'), "/M", "can't skip identifier", nullptr},
        {"a = " + std::string(300, '1') + ";", "/", "float format error", nullptr},
    };
    for (const auto &[text, path, message, place] : cases) {
        Heard result = parse(text, path);
        EXPECT_NE(result.values.find("failed"), std::string::npos) << text;
        EXPECT_NE(result.errors.find(std::string("\t") + message), std::string::npos)
            << text << "\n"
            << result.errors;
        std::string shown = place ? format("Position is %s\n", place) : "";
        EXPECT_NE(result.errors.find(shown), std::string::npos) << text << "\n" << result.errors;
    }
}

// Ten groups that each include the next one ten times would be walked 10^10 times.
TEST(ResourceText, MultiplyingIncludesEnd)
{
    std::string text;
    for (int i = 0; i < 10; i++) {
        text += format("G%d={", i);
        for (int k = 0; k < 10; k++) text += format("INCLUDE=\"/G%d\";", i + 1);
        text += "}";
    }
    EXPECT_NE(parse(text + "G10={x;}", "/G0").errors.find("include path too long"),
              std::string::npos);
    // Here the receiver leads back to the statement.
    EXPECT_NE(parse("open={INCLUDE=\"/\";}", "/").errors.find("include path too long"),
              std::string::npos);
}

TEST(ResourceText, ATextFullOfErrorsIsGivenUp)
{
    std::string text;
    for (int i = 0; i < 10000; i++) text += "a=x ";
    EXPECT_LT(parse(text, "/M").errors.size(), 50000u);
}

TEST(ResourceText, ManyIncludesStandSideBySide)
{
    std::string text, values;
    for (int i = 0; i < 50; i++) {
        text += format("INCLUDE=\"/G%d\"; G%d={M={x%d;}} ", i, i, i);
        values += format("x%d=1 ", i);
    }
    EXPECT_EQ(parse(text, "/M").values, values);
}

TEST(ResourceText, ADeviceOutlivesTheWalkInWhichItIsDeleted)
{
    INSTANCE *listener = send(Listener, "new-instance", "");
    RESOURCEDEV *device = send(ResourceDev, "new-instance", "short");
    send(device, "append-string", "", "open = { delete; a; } b;");
    heard.clear();
    EXPECT_FALSE(send(device, "parse", "/", listener, nullptr, nullptr));
    EXPECT_EQ(heard, "open { delete=1 a=1 } b=1 ");
    EXPECT_EQ(ResourceDev->first_instance, nullptr);
    send(listener, "delete");
}

TEST(ResourceText, TextsAreAddedAndRemovedAtTheEnd)
{
    RESOURCEDEV *device = send(ResourceDev, "new-instance", "test");
    send(device, "append-string", "a", "first;");
    send(device, "append-string", "b", "second;");
    send(device, "append-string", "empty", "");
    EXPECT_FALSE(send(device, "remove-string", "a"));
    EXPECT_TRUE(send(device, "remove-string", "empty"));
    EXPECT_STREQ(device->text, "first;\nsecond;\n");
    EXPECT_TRUE(send(device, "remove-string", "b"));
    EXPECT_STREQ(device->text, "first;\n");
    RESOURCEDEV *copy = send(device, "softcopy", "copy");
    send(device, "delete");
    EXPECT_STREQ(copy->name, "copy");
    EXPECT_TRUE(send(copy, "remove-string", "a"));
    send(copy, "delete");
}

TEST_F(ResourceFiles, DefaultTextStandsBeforeTheFilesOfTheUser)
{
    std::string missing = reports();
    EXPECT_NE(missing.find("resourcedev_init: Cannot open \"~/.zolparc\" for reading.\n"),
              std::string::npos);
    EXPECT_NE(missing.find("resourcedev_init: Cannot open \"./.zolparc\" for reading.\n"),
              std::string::npos);
    send(send(ResourceDev, "get-stddev"), "delete");

    std::ofstream("home/.zolparc") << "Manager = { from = \"home\"; }";
    std::ofstream(".zolparc") << "Manager = {\n  from = \"here\" }";
    EXPECT_EQ(reports(), "");
    INSTANCE *listener = send(Listener, "new-instance", "");
    heard.clear();
    testing::internal::CaptureStderr();
    EXPECT_FALSE(
        send(send(ResourceDev, "get-stddev"), "parse", "/Manager", listener, nullptr, nullptr));
    std::string errors = testing::internal::GetCapturedStderr();
    size_t hotkeys = 0;
    for (size_t i = 0; (i = heard.find("hotkey ", i)) != heard.npos; i++) hotkeys++;
    EXPECT_EQ(hotkeys, 32);
    EXPECT_EQ(heard.substr(heard.rfind("hotkey ")),
              "hotkey ask_on_exit=1 from=\"home\" from=\"here\" ");
    EXPECT_NE(errors.find("ZOLPA: error in file \"./.zolparc\" at char 28\n"
                          "loaded files: \"~/.zolparc, ./.zolparc\", total pos "),
              std::string::npos)
        << errors;
    EXPECT_NE(errors.find("\tstring format error\n\tPosition is 18/2\n"), std::string::npos)
        << errors;
    send(listener, "delete");
}

TEST_F(ResourceFiles, TheSameFileIsReadOnceAndWhatIsNoTextIsLeftOut)
{
    std::filesystem::current_path("home");
    std::ofstream(".zolparc") << "a;";
    EXPECT_EQ(reports(), "resourcedev_init: \"./.zolparc\" already read as \"~/.zolparc\".\n");
    std::filesystem::current_path(folder);
    send(send(ResourceDev, "get-stddev"), "delete");

    std::filesystem::create_symlink("/dev/zero", ".zolparc");
    testing::internal::CaptureStdout();
    EXPECT_EQ(reports(), "");
    EXPECT_NE(testing::internal::GetCapturedStdout().find("can't read file"), std::string::npos);
}

// ---- settings

namespace
{
struct KETTLE {
    INSTANCE_FIELDS
    int litres;
    double heat;
    char *colour;
};
} // namespace

ZL_CLASS(Kettle, Root, KETTLE);

extern "C" void *kettle_get_rclist()
{
    Self<KETTLE> self(on_instance);
    G_LIST *list = g_rclist_add(nullptr, "litres", &self->litres, RC_INT);
    g_rclist_add(list, "heat", &self->heat, RC_DOUBLE);
    return self.done(g_rclist_add(list, "colour", &self->colour, RC_STRING));
}
ZL_METHOD(Kettle, "get-rclist", kettle_get_rclist, 0);

extern "C" void *kettle_resource(const RC_ITEM *item, G_LIST *list)
{
    Self<KETTLE> self(on_instance);
    int error = 0;
    if (g_resourcelist_find(list, item, &error)) return self.done();
    g_resourcedev_not_found(self, item);
    return self.done(nullptr);
}
ZL_METHOD(Kettle, "resource", kettle_resource, 0);

TEST_F(ResourceFiles, SettingsTakeTheirValues)
{
    KETTLE *kettle = send(Kettle, "new-instance", "");
    auto errors_of = [&](const char *text) {
        send(send(ResourceDev, "get-stddev"), "delete");
        std::ofstream(".zolparc") << text;
        reports();
        testing::internal::CaptureStderr();
        g_resourcedev_parse(kettle, "/Kettle");
        return testing::internal::GetCapturedStderr();
    };
    EXPECT_EQ(errors_of("Kettle = { litres = 2; heat = 90; colour = \"red\"; heat = 95.5; }"), "");
    EXPECT_EQ(kettle->litres, 2);
    EXPECT_EQ(kettle->heat, 95.5);
    EXPECT_STREQ(kettle->colour, "red");

    EXPECT_NE(errors_of("Kettle={litres=2.5;}").find("Wrong type: litres"), std::string::npos);
    EXPECT_NE(errors_of("Kettle={litres=3, 4;}").find("Only one value allowed for litres"),
              std::string::npos);
    EXPECT_NE(errors_of("Kettle={spout;}").find("Can't resolve identifier spout"),
              std::string::npos);
    EXPECT_EQ(kettle->litres, 3);

    G_LIST *list = send(kettle, "get-rclist");
    testing::internal::CaptureStdout();
    g_resourcelist_print(list);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "\tlitres of type int value 3\n"
                                                      "\theat of type double value 95.500000\n"
                                                      "\tcolour of type string value red\n");
    g_remove_resourcelist(list);
    g_strfree(kettle->colour);
    send(kettle, "delete");
}
