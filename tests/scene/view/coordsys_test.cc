// Coordinate systems and clocks, by what they draw.
#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "objects.hh"
#include "zolpa/scene.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Axes : public testing::Test
{
protected:
    ~Axes() override { send(system, "delete"); }

    std::string texts(int mode = G_PATCH)
    {
        RecordingDevice device(mode);
        send(system, "display");
        std::string all;
        for (const Text &text : device.texts) all += text.text + " ";
        return all;
    }

    COORDSYS *system = send(CoordSys, "new-instance", "axes");
};

TEST_F(Axes, AreClosedSolidsWhateverTheirEnds)
{
    system->positions[1] = system->positions[2] = 0;
    for (int rounded : {0, 1})
        for (int marks : {0, 1, 5})
            for (double factor : {0.5, 1.0, 1.5}) {
                RecordingDevice device;
                system->end_rounded = rounded;
                system->arrows[0] = marks != 1;
                system->marks[0] = marks;
                system->mark_factor = factor;
                send(system, "display");
                EXPECT_EQ(device.open_edges(), 0) << rounded << " " << marks << " " << factor;
                EXPECT_EQ(device.inward_normals(), 0);
                EXPECT_NEAR(device.volume(), 2.83 * 0.04 * 0.04 * 2, 0.003);
            }
}

TEST_F(Axes, ShowTheValuesOfTheirMarksAtAnyScale)
{
    EXPECT_EQ(texts(), "x -1.000000 1.000000 y -1.000000 1.000000 z -1.000000 1.000000 ");
    system->positions[1] = system->positions[2] = 0;
    system->min[0] = 1000;
    system->max[0] = 5000;
    system->skip[0] = 0;
    strcpy(system->formats[0], "%g");
    for (int mode : {G_GRID, G_PATCH}) EXPECT_EQ(texts(mode), "x 1000 2000 3000 4000 5000 ");
    strcpy(system->formats[0], "%s%n");
    system->first[0] = 5;
    EXPECT_EQ(texts(), "x 5000.000000 ");
    for (int i = 0; i < 3; i++) system->min[i] = 0, system->max[i] = 2e-7;
    EXPECT_EQ(texts(), "x 2e-07 ");
}

TEST_F(Axes, OfABoxAreItsEdgesAndAreStored)
{
    send(system, "set-bound-sys-send");
    for (int i = 0; i < 3; i++) system->arrows[i] = system->marks[i] = 0;
    system->max[2] = 3;
    strcpy(system->labels[1], "time");
    COORDSYS *copy = nullptr;
    const std::string path = testing::TempDir() + "coordsys" + std::to_string(getpid());
    ASSERT_TRUE(write_object(path, system) && read_object(path, &copy));
    remove(path.c_str());
    EXPECT_STREQ(copy->labels[1], "time");
    RecordingDevice device(G_GRID);
    send(copy, "display");
    EXPECT_EQ(device.lines.size(), 12u);
    EXPECT_NEAR(device.length(), 4 * (2 + 2 + 4), 1e-12);
    send(copy, "delete");
}

TEST(Clock, FillsWhatIsToComeInOneTurnAndWhatHasPassedInTheNext)
{
    CLOCK *clock = send(Clock, "new-instance", "clock");
    clock->turns = 2;
    const double disc = 12 * 0.4 * 0.4 * sin(M_PI / 12);
    for (auto [time, filled] : {std::pair{0.125, 0.75}, {0.625, 0.25}, {-1.0, 1.0}}) {
        RecordingDevice device;
        send(clock, "syncronize", time);
        send(clock, "display");
        ASSERT_EQ(device.patches.size(), 2u);
        EXPECT_NEAR(device.patches[0].area(), std::max(time, 0.0) * 0.08, 1e-12);
        EXPECT_NEAR(device.patches[1].area(), filled * disc, 1e-12);
    }
    clock->segments = 600; // the table grows with the next picture
    RecordingDevice device;
    send(clock, "display");
    EXPECT_NEAR(device.patches[1].area(), 0.16 * M_PI, 1e-4);
    send(clock, "delete");
}

} // namespace
