// Texts of small elements, on a window of 500 x 500 pixels with letters of 8 x 13.
#include "meshdisp/inspectors/texts_apart.hh"

#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "kernel/system/text.hh"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::display;
using namespace zl::test;

namespace
{

// Turned, and seen from near by.
constexpr MATRIX44 turned = {{0.8, 0, 0.6, 0}, {0, 1, 0, 0}, {-0.6, 0, 0.8, 0}, {0, 0, 0, 1}},
                   camera = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, -0.3, 1}};

std::vector<TextAt> corners_of_square(const Vec3 &corner, double size)
{
    std::vector<TextAt> texts;
    for (const Vec3 &side : {Vec3(), Vec3(1, 0, 0), Vec3(1, 1, 0), Vec3(0, 1, 0)})
        texts.push_back({corner + size * side, format("%d: 0.1234 0.5678", int(texts.size()))});
    return texts;
}

} // namespace

TEST(TextsApart, ThoseOfASmallElementCanAllBeRead)
{
    for (const Vec3 &corner : {Vec3(), Vec3(0.85, 0, 0), Vec3(0, -0.98, 0), Vec3(0.85, 0.97, 0)})
        for (bool is_flat : {true, false}) {
            RecordingDevice device;
            MATRIX44 combined;
            if (!is_flat) {
                device->transform(G_MODE_SET, G_MATRIX_VIEW, const_cast<VEC4 *>(turned));
                device->transform(G_MODE_SET, G_MATRIX_PROJECTION, const_cast<VEC4 *>(camera));
            }
            device->transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
            write_apart(device, corners_of_square(corner, 0.01));
            ASSERT_EQ(device.texts.size(), 4u);
            std::vector<Vec3> begins; // in pixels
            for (const Text &text : device.texts) {
                VEC3 place;
                g_matrix44_proj_vec3(place, combined, text.position);
                const Vec3 begin = 250 * (Vec3(place) + Vec3(1, 1, 0));
                EXPECT_TRUE(begin[0] >= 0 && begin[0] + 8 * text.text.size() < 500.001);
                EXPECT_TRUE(begin[1] >= 0 && begin[1] + 13 < 500.001);
                for (const Vec3 &other : begins) EXPECT_GE(std::abs(begin[1] - other[1]), 13);
                begins.push_back(begin);
            }
        }
}

TEST(TextsApart, ThoseThatHaveRoomStayWhereTheyAre)
{
    RecordingDevice device;
    const std::vector<TextAt> texts = corners_of_square({-0.9, -0.9, 0}, 1);
    write_apart(device, texts);
    for (const TextAt &wanted : texts)
        EXPECT_TRUE(std::ranges::any_of(device.texts, [&](const Text &text) {
            return text.text == wanted.text && text.position == wanted.position;
        }));
}
