// The table of textures and the conversion of texels.
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <vector>

#include "zolpa/devices/texture.h"
#include "zolpa/math/matrices.h"

namespace
{

int make(int dimension, int width, int height, int format = G_RGB, int border = 0)
{
    int handle = g_texture_get_handle();
    int components = format == G_RGB ? 3 : 1;
    EXPECT_TRUE(g_texture_init_texture(handle, dimension, width, height, 1, border, components,
                                       format, format, G_TEXTURE_UNSIGNED_CHAR,
                                       G_TEXTURE_UNSIGNED_CHAR, nullptr, 0, nullptr));
    return handle;
}

} // namespace

TEST(TextureTable, HandlesAreReusedAndTheTableGrows)
{
    EXPECT_EQ(g_texture_get_handle(), 1);
    std::vector<int> handles;
    for (int i = 1; i <= 256; i++) handles.push_back(make(2, 4, 4));
    EXPECT_EQ(handles.back(), 256);
    EXPECT_EQ(global_texture_count, 512);
    EXPECT_EQ(g_texture_next_handle(256), -1);
    EXPECT_EQ(g_texture_prev_handle(0), -1);
    EXPECT_TRUE(g_texture_remove_handle(7, nullptr));
    EXPECT_FALSE(g_texture_remove_handle(7, nullptr));
    EXPECT_EQ(g_texture_prev_handle(8), 6);
    EXPECT_EQ(g_texture_get_handle(), 7);
    for (int handle : handles) g_texture_remove_handle(handle, nullptr);
    EXPECT_EQ(g_texture_next_handle(0), -1);
}

TEST(TextureTable, PadsImagesToPowersOfTwoAndScalesTheirCoordinates)
{
    int handle = make(2, 5, 3);
    const TEXTURE_ENTRY &entry = g_global_textures[handle];
    EXPECT_EQ(entry.data_size, 8 * 4 * 3);
    EXPECT_EQ(entry.combined_matrix[0][0], 0.625);
    unsigned char image[5 * 3 * 3];
    for (int i = 0; i < 45; i++) image[i] = (unsigned char)(i + 1);
    void *padded = nullptr;
    ASSERT_TRUE(g_texture_reshape(handle, image, &padded));
    EXPECT_EQ(memcmp(static_cast<char *>(padded) + 2 * 24, image + 2 * 15, 15), 0);
    g_mem_free(padded, entry.data_size);

    // First the texture matrix, then the size: u = 1 moved by 1 is 2, of which 0.625 is taken.
    double step[3] = {1, 0, 0};
    EXPECT_TRUE(g_texture_transform(G_TRANSFORM_TRANSLATE, handle, step));
    EXPECT_EQ(g_global_textures[handle].combined_matrix[3][0], 0.625);
    EXPECT_FALSE(g_texture_reshape(make(2, 4, 4), image, &padded));
    EXPECT_EQ(g_global_textures[make(1, 100, 1, G_LUMINANCE, 1)].data_size, 130);
}

TEST(TextureTable, ColourMapsAreCopiedAndPadded)
{
    int handle = make(1, 16, 1, G_COLOR_INDEX);
    const TEXTURE_ENTRY &entry = g_global_textures[handle];
    EXPECT_EQ(entry.colormap_entries, 2);
    double colors[12] = {1, 0, 0, 1, 0, 1, 0, 1, 0, 0, 0.5, 1};
    EXPECT_TRUE(g_texture_set_colormap(handle, 3, G_TEXTURE_DOUBLE, colors));
    EXPECT_EQ(entry.colormap_entries, 4);
    EXPECT_EQ(entry.colormap_blue[2], 0.5f);
    EXPECT_EQ(entry.colormap_alpha[3], 0);
    EXPECT_FALSE(g_texture_set_colormap(handle, 3, G_TEXTURE_FLOAT, colors));
    EXPECT_EQ(entry.colormap_entries, 2) << "a refused map leaves the default one";
    EXPECT_FALSE(g_texture_set_colormap(make(1, 16, 1), 3, G_TEXTURE_DOUBLE, colors));
}

TEST(TextureTable, AChildLeavesAndAParentTakesItsChildrenAlong)
{
    int parent = make(2, 4, 4), first = make(2, 2, 2), second = make(2, 2, 2);
    VEC3 low = {0, 0, 0}, high = {0.5, 0.5, 1};
    g_texture_set_parent(first, parent, low, high);
    g_texture_set_parent(second, parent, low, high);
    EXPECT_EQ(g_texture_get_phys_handle(first), parent);
    g_texture_remove_handle(first, nullptr);
    int stranger = make(2, 2, 2);
    ASSERT_EQ(stranger, first);
    g_texture_remove_handle(parent, nullptr);
    EXPECT_FALSE(g_texture_check_handle(second));
    EXPECT_TRUE(g_texture_check_handle(stranger));
}

template <class Number>
std::vector<double> converted(int from, int to, int from_type, int to_type, const void *data)
{
    static const int components[] = {1, 1, 1, 1, 1, 3, 4, 1, 2};
    int count = components[to];
    void *block = g_texture_convert(1, 1, 1, 0, count, from, to, from_type, to_type, data);
    if (!block) return {};
    auto *numbers = static_cast<Number *>(block);
    std::vector<double> result(numbers, numbers + count);
    g_mem_free(block, MEM_UNKNOWN_SIZE);
    return result;
}

TEST(TextureConversion, RoundsAndClampsCommonTypesAndTruncatesOthers)
{
    using Numbers = std::vector<double>;
    constexpr int uchar = G_TEXTURE_UNSIGNED_CHAR, ushort = G_TEXTURE_UNSIGNED_SHORT;
    constexpr int real = G_TEXTURE_FLOAT, wide = G_TEXTURE_DOUBLE, sshort = G_TEXTURE_SIGNED_SHORT;
    const float bright[] = {1, 0.5f, -0.2f}, white[] = {1, 1, 1, 1};
    const double half[] = {0.5, 1, 0};
    const unsigned char red[] = {255, 0, 0}, gray[] = {200, 10};
    const short signed_red[] = {32767, 16384, 0};
    EXPECT_EQ((converted<uint8_t>(G_RGB, G_RGBA, real, uchar, bright)),
              Numbers({255, 128, 0, 255}));
    EXPECT_EQ((converted<uint8_t>(G_RGB, G_LUMINANCE, uchar, uchar, red)), Numbers({77}));
    EXPECT_EQ((converted<uint16_t>(G_LUMINANCE_ALPHA, G_RGBA, uchar, ushort, gray)),
              Numbers({51400, 51400, 51400, 2570}));
    EXPECT_EQ((converted<uint8_t>(G_RGB, G_RGB, sshort, uchar, signed_red)),
              Numbers({255, 127, 0}));
    EXPECT_EQ((converted<float>(G_GREEN, G_RGB, uchar, real, red)), Numbers({0, 1, 0}));
    EXPECT_EQ((converted<uint32_t>(G_RGBA, G_RGBA, real, G_TEXTURE_UNSIGNED_INT, white))[0],
              4294967295.0);
    EXPECT_EQ((converted<double>(G_RGB, G_RGB, wide, wide, half)), Numbers({0.5, 1, 0}));
    EXPECT_EQ((converted<float>(G_RGB, G_RGB, wide, real, half)), Numbers({0.5, 1, 0}));
    EXPECT_TRUE((converted<float>(G_COLOR_INDEX, G_RGB, uchar, real, red)).empty());
}

TEST(TextureConversion, RampsBetweenFourCorners)
{
    const double corners[] = {0, 1, 2, 4};
    float *ramp =
        g_texture_color_transition(3, 2, 1, corners, corners + 1, corners + 2, corners + 3);
    const float expected[] = {0, 0.5f, 1, 2, 3, 4};
    EXPECT_EQ(memcmp(ramp, expected, sizeof expected), 0);
    g_mem_free(ramp, sizeof expected);
}
