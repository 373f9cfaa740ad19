// What buttons change while a time series is shown is still there at other times.
#include "devices/recording_device.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "printed.hh"
#include "scene/time/time_step.hh"
#include "triang/geometry.hh"
#include "zolpa/fe.h"

using namespace zl;
using namespace zl::test;

namespace
{

TRIANG2D *make_adaptive_sheet(double width, double height)
{
    const Surface2d plain = linked(make_sheet(2));
    TRIANG2D *sheet = send(Adapt2d, "new-instance", "sheet");
    send(*plain, "softcopy", sheet);
    for (int i = 0; i < sheet->number_of_points; i++) {
        sheet->x[i] *= width;
        sheet->y[i] *= height;
    }
    return sheet;
}

// Its longest edges run along x at time 0, and along y from time 1 on, where two steps have the
// same object.
class Film : public testing::Test
{
protected:
    TIMESTEP *series;
    Owned<TIMESCENE> scene = send(TimeScene, "new-instance", "film");

    Film()
    {
        const Surface2d wide = make_adaptive_sheet(3, 1), high = make_adaptive_sheet(1, 3);
        series = send(TimeStep, "put", *wide, nullptr, 0.0);
        for (double time : {1.0, 2.0}) send(series, "put", *high, nullptr, time);
        send(*scene, "set-dynamic", series);
        send(series, "delete");
    }

    const TRIANG2D *at(double time)
    {
        RecordingDevice device;
        scene->time = time;
        send(*scene, "display");
        return reinterpret_cast<TRIANG2D *>(scene->object);
    }

    std::string press(const char *button)
    {
        return printed(1, [&] { EXPECT_TRUE(send_stored(*scene, button)) << button; });
    }
};

double area_of(const TRIANG2D *mesh)
{
    double area = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) area += tr2d_volume(mesh, e);
    return area;
}

// The x-coordinates that a scene shows.
std::pair<double, double> drawn_range(SCENE *scene)
{
    RecordingDevice device;
    send(scene, "display");
    return {device.lowest()[0], device.highest()[0]};
}

void move_right(auto *scene, double way)
{
    scene->matrix[0][3] = way;
    scene->matrix_flag = G_MATRIX_MODEL;
}

TEST_F(Film, KeepsWhatSuitsAllItsSteps)
{
    for (auto [button, triangles] : {std::pair{"refine4-send", 32},
                                     {"refine-global-send", 64},
                                     {"coarsen-global-send", 32},
                                     {"switch-orient-send", 32}}) {
        at(0.5);
        EXPECT_EQ(press(button).find("only the state"), std::string::npos);
        for (auto [time, area] : {std::pair{0.5, 4.0}, {0.75, 3.75}, {1.5, 3.0}}) {
            EXPECT_EQ(at(time)->number_of_elements, triangles) << button << " at " << time;
            EXPECT_NEAR(area_of(at(time)), area, 1e-9) << button << " at " << time;
        }
    }
}

TEST_F(Film, ShowsWhatIsChangedInAChainOfSeries)
{
    at(0.5);
    Owned<CHAIN> chain = send(Chain, "new-instance", "chain");
    send(*chain, "set-object", series);
    Owned<TIMESCENE> whole = send(TimeScene, "new-instance", "whole");
    send(*whole, "set-dynamic", *chain);
    send(*whole, "refine4-send");
    EXPECT_EQ(at(0.5)->number_of_elements, 32);
}

TEST_F(Film, SaysWhatIsLostAtTheNextTime)
{
    at(0.25);
    EXPECT_EQ(press("center-send"), "only the state at time 0.250000 was changed\n");
    EXPECT_EQ(press("center-send"), ""); // it is there already
}

TEST_F(Film, MovesAsAWhole)
{
    Owned<TIMESCENE> other = send(*scene, "copy");
    other->time = 0.5;
    move_right(*scene, 10);
    at(0.5);
    press("matrix-mult-send");
    EXPECT_EQ(scene->matrix_flag, 0);
    for (auto [time, right] : {std::pair{0.5, 12.0}, {1.0, 11.0}, {0.0, 13.0}}) {
        at(time);
        EXPECT_EQ(drawn_range(reinterpret_cast<SCENE *>(*scene)), std::pair(10.0, right));
    }
    EXPECT_EQ(drawn_range(reinterpret_cast<SCENE *>(*other)), std::pair(0.0, 2.0));
}

TEST_F(Film, IsNotMovedAwayFromAnImageThatFollowsIt)
{
    at(0.5);
    Owned<SCENE> image = send(Scene, "new-instance", "image");
    send(*image, "set-object", scene->object);
    for (SCENE *each : {reinterpret_cast<SCENE *>(*scene), *image}) {
        move_right(each, 10);
        EXPECT_NE(reported([&] { EXPECT_FALSE(send(each, "matrix-mult-send")); }), "");
        EXPECT_EQ(drawn_range(each), std::pair(10.0, 12.0));
    }
}

TEST(SharedObjects, AreMovedForOneSceneAlone)
{
    const Surface2d square = make_square();
    const Owned<SCENE> half = send(Scene, "new-instance", "half");
    const Owned<SCENE> image = send(Scene, "new-instance", "image");
    for (SCENE *scene : {*half, *image}) send(scene, "set-object", *square);
    send(*half, "set-next", *image);
    image->matrix[0][0] = -1;
    image->matrix_flag = G_MATRIX_MODEL;

    ASSERT_TRUE(send(*image, "matrix-mult-send"));
    EXPECT_EQ(drawn_range(image), std::pair(-1.0, 0.0));
    EXPECT_EQ(drawn_range(half), std::pair(-1.0, 1.0));
    move_right(*half, 2); // its object is still the client's, and now nobody else shows that
    ASSERT_TRUE(send(*half, "matrix-mult-send"));
    EXPECT_EQ(square->x[0], 2);
}

} // namespace
