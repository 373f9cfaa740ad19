// Files as other programs show them: PostScript by Ghostscript, images by ImageMagick.
#pragma once

#include <array>
#include <cstdio>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <string>
#include <vector>

namespace zl::test
{

using Pixel = std::array<unsigned char, 3>;

struct Picture {
    int width = 0, height = 0;
    std::vector<Pixel> pixels; // the top row first

    Pixel at(int x, int y) const { return pixels.at(size_t(y) * width + x); }
    // By the shares of the width and the height, from the lower left.
    Pixel near(double x, double y) const { return at(int(x * width), int((1 - y) * height)); }
};

inline std::string text_of(const std::string &file)
{
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

// What a command writes to "rendered.ppm". It must not say anything.
inline Picture picture_from(const std::string &command)
{
    EXPECT_EQ(system((command + " > said 2>&1").c_str()), 0) << command;
    EXPECT_EQ(text_of("said"), "") << command;
    std::istringstream file(text_of("rendered.ppm"));
    std::string line;
    for (getline(file, line); file.peek() == '#';) getline(file, line);
    Picture picture;
    file >> picture.width >> picture.height >> line;
    picture.pixels.resize(size_t(picture.width) * picture.height);
    file.ignore().read(reinterpret_cast<char *>(picture.pixels.data()), picture.pixels.size() * 3);
    return picture;
}

// A pixel for each point. The file must leave nothing on the stack.
inline Picture printed_page(const std::string &file, const std::string &options = "-g596x843")
{
    return picture_from("gs -q -dBATCH -dNOPAUSE -r72 -sDEVICE=ppmraw -o rendered.ppm " + options +
                        " " + file + " -c pstack");
}

inline Picture decoded(const std::string &file)
{
    return picture_from("convert " + file + " -auto-orient -alpha off -depth 8 rendered.ppm");
}

} // namespace zl::test
