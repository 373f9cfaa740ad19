// Text devices and binary records: bytes in the file, the standard device, damaged files.
#include "zolpa/kernel/textdev.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "kernel/objects/class.hh"

using namespace zl;
using namespace std::string_literals;

class TextDevices : public testing::Test
{
protected:
    void SetUp() override
    {
        char pattern[] = "/tmp/textdev.XXXXXX";
        folder = mkdtemp(pattern);
    }
    void TearDown() override { std::filesystem::remove_all(folder); }

    std::string path(const char *name = "data") { return folder + "/" + name; }
    std::string content() { return (std::ostringstream() << std::ifstream(path()).rdbuf()).str(); }
    void fill(const std::string &bytes) { std::ofstream(path()) << bytes; }
    TEXTDEVICE *open(CLASS *isa)
    {
        TEXTDEVICE *device = send(isa, "new-instance", path().c_str());
        if (device) send(device, "set-stddev");
        return device;
    }
    // Looks for a record in a file of these bytes.
    int position(const std::string &bytes, const char *name)
    {
        fill(bytes);
        TEXTDEVICE *device = open(InputFile);
        int version = g_position(name, device);
        send(device, "delete");
        return version;
    }

    std::string folder;
};

TEST_F(TextDevices, ValuesHaveTheirWidthsAndComeBack)
{
    TEXTDEVICE *out = open(OutputFile);
    EXPECT_TRUE(out->write_char('c') && out->write_short(-2) && out->write_int(70000));
    EXPECT_TRUE(out->write_long(-5) && out->write_float(0.1) && out->write_double(0.1));
    EXPECT_TRUE(out->write_string("abc") && out->write_bytes(3, "xyz"));
    EXPECT_FALSE(out->write_long(1L << 32)) << "4 bytes cannot hold it";
    int end = 0, read = 1;
    EXPECT_TRUE(out->tell(&end));
    EXPECT_EQ(end, 1 + 2 + 4 + 4 + 4 + 8 + 4 + 3);
    EXPECT_FALSE(out->read_int(&read));
    send(out, "delete");

    TEXTDEVICE *in = open(InputFile);
    char c, text[TEXTDEVICE_STRING_SIZE], bytes[3];
    short s;
    int i;
    long l;
    float f;
    double d;
    EXPECT_TRUE(in->read_char(&c) && in->read_short(&s) && in->read_int(&i) && in->read_long(&l));
    EXPECT_TRUE(in->read_float(&f) && in->read_double(&d) && in->read_string(text));
    EXPECT_TRUE(in->read_bytes(3, bytes));
    EXPECT_EQ(std::tuple(c, s, i, l, f, d, text + ""s, std::string(bytes, 3)),
              std::tuple('c', -2, 70000, -5, 0.1f, 0.1, "abc"s, "xyz"s));
    EXPECT_FALSE(in->read_char(&c));
    EXPECT_FALSE(in->write_char('c'));
    send(in, "delete");
}

TEST_F(TextDevices, StringsStayInsideTheirBuffer)
{
    fill(std::string(1000, 'x') + '\0' + "next"s + '\0' + "cut");
    TEXTDEVICE *in = open(InputFile);
    char text[TEXTDEVICE_STRING_SIZE + 1];
    text[TEXTDEVICE_STRING_SIZE] = 'G';
    EXPECT_FALSE(in->read_string(text));
    EXPECT_EQ(text[TEXTDEVICE_STRING_SIZE], 'G');
    EXPECT_TRUE(in->read_string(text));
    EXPECT_STREQ(text, "next");
    EXPECT_FALSE(in->read_string(text));
    send(in, "delete");
}

TEST_F(TextDevices, OperationsWorkOnTheStandardDevice)
{
    TEXTDEVICE *terminal = send(TextDevice, "get-stddev");
    ASSERT_NE(terminal, nullptr);
    EXPECT_STREQ(terminal->name, "StandardInOut");
    TEXTDEVICE *other = send(OutputFile, "new-instance", path("other").c_str());
    TEXTDEVICE *out = send(OutputFile, "new-instance", path().c_str());
    EXPECT_EQ(send(out, "set-stddev"), terminal);
    EXPECT_TRUE(other->write_string("here"));
    EXPECT_EQ(send(other, "set-stddev"), out);
    EXPECT_EQ(content(), "here\0"s) << "flushed when another device became the standard one";
    send(other, "delete");
    send(out, "delete");
    EXPECT_EQ(send(TextDevice, "get-stddev"), terminal);

    TEXTDEVICE *plain = send(TextDevice, "new-instance", "no file");
    EXPECT_FALSE(plain->write_int(1));
    EXPECT_FALSE(send(plain, "set-stddev"));
    EXPECT_FALSE(send(TextDevice, "set-error-device"));
    EXPECT_FALSE(send(InputFile, "new-instance", path("missing").c_str()));
    send(plain, "delete");
}

TEST_F(TextDevices, AFileForBothIsCreatedReadAndWritten)
{
    testing::internal::CaptureStdout();
    TEXTDEVICE *both = open(InOutFile);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), path() + " created for r/w\n");
    int value = 0;
    EXPECT_TRUE(both->write_int(1) && both->write_int(2) && both->seek(0, SEEK_SET));
    EXPECT_TRUE(both->read_int(&value) && both->write_int(3) && both->seek(4, SEEK_SET));
    EXPECT_TRUE(both->read_int(&value));
    EXPECT_EQ(value, 3);
    send(both, "delete");
}

TEST_F(TextDevices, RecordsAreFoundByNameBehindNestedOnes)
{
    INSTANCE *object = send(Root, "new-instance", std::string(300, 'n').c_str());
    TEXTDEVICE *out = open(OutputFile);
    int outer, inner, end;
    g_make_header(object, "Outer", out, &outer);
    g_make_header(object, "Inner", out, &inner);
    g_make_bottom(out, inner);
    g_make_bottom(out, outer);
    g_make_header(object, "Inner", out, &inner);
    out->write_int(7);
    g_make_bottom(out, inner);
    out->tell(&end);
    send(out, "delete");
    EXPECT_EQ(std::filesystem::file_size(path()), end);

    TEXTDEVICE *in = open(InputFile);
    EXPECT_EQ(g_position("Inner", in), 3);
    char name[TEXTDEVICE_STRING_SIZE];
    int value = 0;
    EXPECT_TRUE(in->read_string(name) && in->read_int(&value));
    EXPECT_EQ(value, 7);
    EXPECT_EQ(g_position("Inner", in), 0);
    send(in, "delete");
    send(object, "delete");
}

TEST_F(TextDevices, OldUnknownAndDamagedRecords)
{
    auto record = [](const char *version, const char *name, int end) {
        return version + "\0"s + name + "\0"s + std::string(reinterpret_cast<char *>(&end), 4) +
               "n\0"s;
    };
    EXPECT_EQ(position(record("ZOLPA 1.0", "Scene", 22), "Scene"), 1);
    EXPECT_EQ(position(record("ZOLPA 2.0", "Scene", 22), "Scene"), 2);
    EXPECT_EQ(position(record("ZOLPA 2.0", "Scene", 22), "scene"), 0);
    testing::internal::CaptureStdout();
    EXPECT_EQ(position(record("ZOLPA 9.9", "Scene", 22), "Scene"), 0);
    EXPECT_EQ(position(record("ZOLPA 1.0", "Scene", 0), "Other"), 0) << "leads back to itself";
    std::string reports = testing::internal::GetCapturedStdout();
    EXPECT_NE(reports.find("g_position : unknown version of data file"), std::string::npos);
    EXPECT_NE(reports.find("g_position : damaged record in data file"), std::string::npos);
}
