// Image files, as ImageMagick decodes them.
#include <gtest/gtest.h>

#include <random>

#include "devices/rendered.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"
#include "projects/tools/images/images.hh"
#include "scratch_directory.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"

using namespace zl;
using namespace zl::test;

namespace
{

// Noise, long and short runs, and rows that come again.
Picture sample(int width, int height)
{
    std::mt19937 random(1);
    Picture picture = {width, height, {}};
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            picture.pixels.push_back(
                {uint8_t(random()), uint8_t(x / (y + 1)), uint8_t(y % 2 ? 200 : y)});
    return picture;
}

template <class Value> bool put(IMGFILE *writer, const Picture &picture)
{
    int direction;
    send(writer, "get-direction", &direction);
    std::vector<Value> values;
    for (int row = 0; row < picture.height; row++)
        for (int x = 0; x < picture.width; x++) {
            for (unsigned byte :
                 picture.at(x, direction & IMGFILE_TOP_FIRST ? row : picture.height - 1 - row))
                values.push_back(Value(byte * 257));
            values.push_back(Value(-1));
        }
    return bool(send(writer, "put-data", values.data(), picture.width * picture.height));
}

class Images : public testing::Test
{
protected:
    Images()
    {
        g_batch_mode = 1;
        EXPECT_TRUE(g_project_use("images", 0));
    }
    ~Images() override
    {
        if (writer) send(writer, "delete");
        g_project_unuse("images");
    }
    template <class Record = IMGFILE> Record *new_writer(CLASS *format)
    {
        if (writer) send(writer, "delete");
        writer = send(format, "new-instance", "Imgfile");
        return reinterpret_cast<Record *>(writer);
    }
    bool save(const char *prefix, const Picture &picture, int type = 1, int count = 1)
    {
        bool is_saved = bool(send(writer, "open", prefix, type, picture.width, picture.height));
        for (int i = 0; i < count && is_saved; i++)
            if ((is_saved = bool(send(writer, "start-image")))) {
                is_saved =
                    type == 1 ? put<uint8_t>(writer, picture) : put<uint16_t>(writer, picture);
                is_saved &= bool(send(writer, "end-image"));
            }
        return send(writer, "close") && is_saved;
    }

    ScratchDirectory scratch;
    IMGFILE *writer = nullptr;
};

} // namespace

TEST_F(Images, EachFormatIsDecodedToTheSamePixels)
{
    for (const Picture &picture : {sample(300, 31), sample(1, 2)})
        for (int type : {1, 2})
            for (int option : {0, 1}) {
                const std::string bare = "-size " + std::to_string(picture.width) + "x" +
                                         std::to_string(picture.height) + " -endian LSB -depth " +
                                         std::to_string(8 * type) + " rgba:p.bil -flip";
                const std::pair<CLASS *, std::string> formats[] = {{Imgfile_rgb, "sgi:p.rgb"},
                                                                   {Imgfile_tga, "p.tga"},
                                                                   {Imgfile_ppm, "p.ppm"},
                                                                   {Imgfile, bare}};
                for (const auto &[format, file] : formats) {
                    new_writer(format);
                    if (format == Imgfile_rgb)
                        new_writer<IMGFILE_RGB>(format)->alpha = option;
                    else if (format == Imgfile_ppm)
                        new_writer<IMGFILE_PPM>(format)->raw = option;
                    else if (option)
                        continue;
                    ASSERT_TRUE(save("p", picture, type));
                    EXPECT_TRUE(decoded(file).pixels == picture.pixels)
                        << file << type << option << picture.width;
                    remove(writer->file_name);
                }
            }
}

TEST_F(Images, FilesAreNumberedPastThoseThatAreThere)
{
    EXPECT_EQ(send(Imgfile, "get-std-class"), Imgfile_rgb);
    EXPECT_FALSE(send(Imgfile, "switch-std-class", 3));
    scratch.make({"film/", "film/p.0002.tga"});
    setenv("ZOLPA_IMAGE_SYMLINK", "", 1);
    new_writer(Imgfile_tga);
    ASSERT_TRUE(save("film/p", sample(2, 2), 1, 3));
    unsetenv("ZOLPA_IMAGE_SYMLINK");
    for (const char *name : {"film/p.tga", "film/p.0000.tga", "film/p.0001.tga", "film/p.0003.tga"})
        EXPECT_EQ(text_of(name).size(), 18u + 12) << name;
    EXPECT_EQ(text_of("film/p.0002.tga"), "");
}

TEST_F(Images, WhatCannotBeWrittenFailsAndLeavesNoFile)
{
    for (CLASS *format : {Imgfile_rgb, Imgfile_tga, Imgfile_ppm, Imgfile}) {
        new_writer(format);
        for (int width : {20, 900}) // the first fails only when the file is closed
            EXPECT_NE(reported([&] {
                          FullDisk full(600);
                          EXPECT_FALSE(save("p", sample(width, 20))) << format->name;
                      }),
                      "");
        EXPECT_NE(reported([&] { EXPECT_FALSE(save("nowhere/p", sample(2, 2))); }), "");
        EXPECT_TRUE(std::filesystem::is_empty(".")) << format->name;
    }
}

TEST_F(Images, SgiFilesArePackedInterlacedAndReadBack)
{
    std::vector<unsigned char> same(300, 7), read(300);
    IRGB_FILE *image = irgb_open_write("same.rgb", 1, 2, 300, 5, 1, "name");
    for (int row = 0; row < 5; row++) EXPECT_TRUE(irgb_write(image, row, 0, same.data()));
    EXPECT_FALSE(irgb_write(image, 5, 0, same.data()));
    ASSERT_TRUE(irgb_close_write(image));
    EXPECT_EQ(text_of("same.rgb").substr(512 + 40), std::string("\x7f\7\x7f\7\x2e\7\0", 7));

    const Picture picture = sample(300, 5);
    new_writer<IMGFILE_RGB>(Imgfile_rgb)->interlaced = 1;
    ASSERT_TRUE(save("p", picture));
    ASSERT_TRUE(image = irgb_open_read("p.rgb"));
    EXPECT_STREQ(image->name, "zolpa output");
    int y = 4;
    for (int row : {0, 3, 1, 4, 2}) {
        ASSERT_TRUE(irgb_read(image, row, 0, read.data()));
        for (int x = 0; x < 300; x++) ASSERT_EQ(read[x], picture.at(x, y)[0]);
        y--;
    }
    EXPECT_TRUE(irgb_close_read(image));
}

// The sanitizers watch.
TEST_F(Images, DamagedSgiFilesAreNotTrusted)
{
    new_writer(Imgfile_rgb);
    ASSERT_TRUE(save("p", sample(9, 3)));
    const std::string sound = text_of("p.rgb");
    int refused = 0;
    for (size_t i = 0; i < sound.size(); i = i == 12 ? 512 : i + 1)
        for (char byte : {'\0', '\x7f', '\xff'}) {
            std::ofstream("damaged.rgb") << std::string(sound).replace(i, 1, 1, byte);
            IRGB_FILE *image = irgb_open_read("damaged.rgb");
            std::vector<unsigned char> values(image ? image->xsize * image->bytes_per_channel : 0);
            for (int row = 0; row < 9; row++)
                refused += !irgb_read(image, row % 3, row / 3, values.data());
            irgb_close_read(image);
        }
    EXPECT_GT(refused, 300);
}
