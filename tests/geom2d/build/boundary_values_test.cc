// Picking runs of boundary edges, and showing their values.
#include "devices/recording_device.hh"
#include "geom2d/surfaces.hh"
#include "printed.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

namespace
{

// The unit square with four edges on each side.
class BoundaryValues : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        g_batch_mode = 1;
        g_project_use("grid-edit", 1);
    }

    void set(int value, Pick first, Pick last, int end = G_PICK_MIDDLE)
    {
        device.picks = {first, last, {0, 0, end}};
        EXPECT_TRUE(send(square, "change-bnd-prop", value, nullptr));
    }

    // Counter-clockwise from the origin.
    std::vector<int> values() const
    {
        std::vector<int> all;
        for (const BND_CURVE *curve : curves_of(square))
            for (int i = 0; i < 4; i++) {
                const int e = curve->neighbour[i];
                all.push_back(
                    square->neighbour[e][3 - corner_with(square->vertex[e], curve->vertex[i]) -
                                         corner_with(square->vertex[e], curve->vertex[i + 1])]);
            }
        return all;
    }

    RecordingDevice device;
    const Geom square = patch(5, 5);
    const Pick bottom = {0.1, 0.01, G_PICK_LEFT}, right = {0.99, 0.4, G_PICK_LEFT},
               left = {0.01, 0.1, G_PICK_LEFT};
};

TEST_F(BoundaryValues, ARunGoesCounterClockwiseAndEachPartOfAValueIsSetApart)
{
    constexpr int high = -2 * 65536;
    set(-9, bottom, right, G_PICK_RIGHT);
    EXPECT_EQ(values(), std::vector(16, -1));
    set(-3, bottom, right);
    set(high, left, bottom);
    g_gridedit_border = -5;
    set(1, left, left);
    std::vector<int> expected(16, -1);
    std::fill_n(expected.begin(), 6, -3);
    expected[0] = high - 3;
    expected[15] = high - 5;
    EXPECT_EQ(values(), expected);

    g_add_bnd_descrition(-3, "inflow");
    g_add_bnd_descrition(high, "a name of more than nineteen letters");
    EXPECT_EQ(g_set_bnd_button->count, 4);
    device.forget();
    send(square, "show-bnd-prop-disp");
    std::vector<std::string> legend;
    for (const Text &text : device.texts) legend.push_back(text.text);
    EXPECT_EQ(legend, (std::vector<std::string>{"a name of more than", "a name of more than", "-1",
                                                "inflow"}));
    EXPECT_EQ(device.lines.end()[-4].color, Vec3(1, 0, 0));
    EXPECT_TRUE(g_del_bnd_descrition(-3));
    EXPECT_NE(reported([] { g_del_bnd_descrition(-3); }), "");
    EXPECT_EQ(g_set_bnd_button->count, 3);
}

TEST_F(BoundaryValues, TheButtonWorksOnTheMeshOfAScene)
{
    SCENE *scene = send(Scene, "new-instance", "scene");
    send(scene, "set-object", square);
    set(-4, bottom, bottom);
    send(g_set_bnd_button, "set-value", -1);
    device.picks = {bottom, bottom, {0, 0, G_PICK_MIDDLE}};
    EXPECT_TRUE(send(scene, "change-bnd-prop", -1, g_set_bnd_button));
    send(scene, "delete");
    EXPECT_EQ(values()[0], -1);
}

TEST_F(BoundaryValues, MarkedEdgesMoveOntoACircle)
{
    set(g_gridedit_border = -2, bottom, left);
    send(square, "circle-send");
    const Vec3 centre(0.5, 0.5, 0);
    EXPECT_NEAR(length(square[0] - centre), length(square[2] - centre), 1e-12);
    EXPECT_EQ(square[6], Vec3(0.25, 0.25, 0));
}

TEST_F(BoundaryValues, TheTrianglesOfARunAreRefined)
{
    device.picks = {bottom, {0.6, 0.01, G_PICK_LEFT}, {0, 0, G_PICK_MIDDLE}};
    EXPECT_TRUE(send(square, "refine-border-segment"));
    EXPECT_TRUE(is_consistent(square));
    ASSERT_EQ(square->number_of_points, 28);
    EXPECT_EQ(square[27], Vec3(0.625, 0.125, 0));
}

} // namespace
