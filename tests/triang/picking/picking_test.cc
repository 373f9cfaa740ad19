// Picking points and parts of the boundary.
#include "manager/desk.hh"
#include "triang/geometry.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/math.h"
#include "zolpa/triang.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Picking : public Desk
{
protected:
    Picking() // everything appears at half its size
    {
        MATRIX44 half = {{0.5, 0, 0, 0}, {0, 0.5, 0, 0}, {0, 0, 0.5, 0}, {0, 0, 0, 1}};
        device->transform(G_MODE_SET, G_MATRIX_MODEL, half);
    }

    // Into the field that shows this text.
    void enter_later(const char *shown, const char *text)
    {
        control.later([=, this] {
            control.click(shown);
            control.key(KEY_END);
            for (int i = 0; i < 30; i++) control.key(KEY_BACKSPACE);
            control.type(text);
            control.key(KEY_RETURN);
        });
    }
};

TEST_F(Picking, FindsTheNearestPoint)
{
    Surface2d square = make_square(), other = make_square();
    Vec3 world;
    INSTANCE *found = nullptr;
    double distance = 1;
    int index = -1;
    send(*square, "find-pick-index", world.v, &index, 0.4, 0.1, &found, &distance);
    send(*other, "find-pick", world.v, 0.4, 0.1, &found, &distance);
    EXPECT_EQ(index, 1);
    EXPECT_EQ(world, Vec3(0.5, 0, 0));
    EXPECT_EQ((void *)found, *square);
    EXPECT_NEAR(distance, 0.02, 1e-12);
}

TEST_F(Picking, InPerspectiveFindsThePointWhereItAppears)
{
    MATRIX44 perspective = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {2, 0, 0, 0.5}};
    device->transform(G_MODE_SET, G_MATRIX_PROJECTION, perspective);
    Surface2d square = make_square(); // with corners at (0, 0), (1/3, 0), (0, 1) and (1/3, 1/3)
    square->x[2] = -1;                // behind the eye
    const double cases[][3] = {{0.3, 0.02, 1}, {0.3, 0.3, 3}, {0.05, 0.1, 0}, {0.6, -0.9, -1}};
    for (const auto &[x, y, expected] : cases) {
        VEC3 world;
        INSTANCE *found;
        double distance = 0.1;
        int index = -1;
        send(*square, "find-pick-index", world, &index, x, y, &found, &distance);
        EXPECT_EQ(index, expected) << x << ' ' << y;
    }
}

TEST_F(Picking, FindsTheFrontOfASolid)
{
    Solid cube = linked(make_cube(2));
    Vec3 world, mixed;
    double coords[4];
    int element;
    send(*cube, "find-pick-boundary", world.v, 0.1, 0.35, &element, coords);
    ASSERT_GE(element, 0);
    for (int k = 0; k < 4; k++) mixed += coords[k] * point_at(*cube, cube->vertex[element][k]);
    EXPECT_LT(length(world - Vec3(0.1, 0.35, 0.5)) + length(mixed - 2 * world), 1e-12);
    send(*cube, "find-pick-boundary", world.v, 0.6, 0.35, &element, coords);
    EXPECT_EQ(element, -1);
}

TEST_F(Picking, TakesAPointFromTheMouseOrTheKeyboard)
{
    Surface2d square = make_square();
    Vec3 point;
    double coords[4];
    int element = -1, status;
    device.picks = {
        {0, 0, 'x'}, {0, 0, G_PICK_LEFT_UP}, {0.4, 0.4, G_PICK_LEFT}, {0, 0, 'p'}, {0, 0, 'p'}};
    auto pick = [&] { send(*square, "get-picked-point", &element, coords, point.v, &status); };
    pick();
    EXPECT_EQ(std::pair(status, element), std::pair(int(G_PICK_LEFT), 1));
    control.later(pick);
    control.later([&] { control.click("Cancel"); });
    show();
    EXPECT_EQ(status, G_PICK_MIDDLE);
    control.later(pick);
    enter_later("y coordinate: 0.000000", "0.25");
    control.later([&] { control.click("Ok"); });
    show();
    EXPECT_EQ(std::pair(status, element), std::pair(int(G_PICK_LEFT), 0));
    EXPECT_EQ(point, Vec3(0, 0.25, 0));
    send(*square, "get-picked-point", nullptr, nullptr, nullptr, &status);
    EXPECT_EQ(status, G_PICK_RIGHT);
}

TEST_F(Picking, GivesASideOfASolidItsCode)
{
    Solid box = send(Triang3d, "make", nullptr, nullptr, nullptr, 5, 4, 3, "box");
    Solid other = linked(make_cube(1));
    const char *nothing_chosen = "No surface is chosen. Please use boundary-ident-send";
    device.picks = {{0.9, 0.9, G_PICK_LEFT}, {0.1, 0.35, G_PICK_LEFT}};
    ASSERT_TRUE(send(*box, "boundary-ident-send"));
    EXPECT_NEAR(device.area(), (1 + 6) / 4.0, 1e-12); // the side, and at the end the box
    EXPECT_EQ(reported([&] { send(*other, "set-bound-value"); }), nothing_chosen);

    enter_later("-1", "-3");
    control.later([&] { control.click("dismiss"); });
    EXPECT_EQ(printed(1, [&] { show(); }),
              "\nZOLPA: Set boundary-value of 24 trianglefaces on -3.\n");
    EXPECT_FALSE(control.shows("dismiss"));
    device.forget();
    send(*box, "select-boundary-disp");
    EXPECT_EQ(device.patches.size(), 24u);
    EXPECT_EQ(device.lowest()[2], device.highest()[2]);
    expect_refusal(*box, "select-boundary", 0);
}

} // namespace
