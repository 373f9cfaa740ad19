// Meshes shown in pieces: as balls, as shrunk elements, and exploding.
#include "devices/recording_device.hh"
#include "geom2d/surface/films.hh"
#include "triang/geometry.hh"
#include "zolpa/triang.h"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/function_bars.h"

#include "manager/desk.hh"

using namespace zl;
using namespace zl::test;

namespace
{

TEST(Balls, AreClosedAndStandAtThePoints)
{
    RecordingDevice device;
    Surface2d square = make_square();
    ASSERT_TRUE(send(*square, "points", 0.25));
    EXPECT_EQ(device.open_edges() + device.inward_normals(), 0);
    EXPECT_NEAR(device.volume(), 4 * 2.536151 / 64, 1e-6);
    EXPECT_EQ(device.highest()[0], 1 + 1.788854 / 8);
    send(*square, "point-disp");
    EXPECT_EQ(device.points.size(), 4u);
}

TEST(Shrinking, ScalesEachElementAboutItsCentre)
{
    RecordingDevice device;
    Solid cube = make_cube(2);
    ASSERT_TRUE(send(*cube, "shrink", 0.5, nullptr, nullptr));
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_NEAR(device.volume(), -1 / 8.0, 1e-12);

    RecordingDevice wires(G_GRID);
    const G_ELEMENT_SELECTION only = [](void *, int e, void *wanted) {
        return int(e == *(int *)wanted);
    };
    int wanted = 1;
    send(*Surface2d(make_square()), "shrink", 0.25, only, &wanted);
    EXPECT_NEAR(wires.length(), 0.75 * (2 + std::sqrt(2)), 1e-12);
    EXPECT_NEAR(wires.lowest()[0], 1 / 6.0, 1e-12);
}

class Rulers : public Desk
{
protected:
    // Draws the picture with a value on one of its rulers.
    void show_with(const std::string &label, double value)
    {
        control.later([&] {
            BAR1D *ruler = nullptr;
            for (CLASS *isa : {Ruler, Bounded_Ruler, Function_Ruler})
                for (INSTANCE *item = isa->first_instance; item; item = item->next)
                    if (item->name == label && send(item, "is-visible")) ruler = (BAR1D *)item;
            ASSERT_TRUE(ruler) << label;
            g_bar1d_put_bar_value(ruler, value);
            display();
        });
        show();
    }
};

TEST_F(Rulers, ChooseTheElementsThatAreShrunk)
{
    Surface2d sheet = make_sheet(12);
    sheet->y[13] *= 0.1; // makes the first triangle pointed
    const struct {
        const char *method, *ruler;
        double value;
        size_t count;
    } cases[] = {{"shrink-disp", "shrink-disp", 0.5, 288},
                 {"shrink-foc-tria-disp", "tria index", 156, 1},
                 {"shrink-foc-tria-disp", "nb width", 9, 1 + 3 + 6 + 9 + 12},
                 {"shrink-foc-point-disp", "point index", 84, 6},
                 {"shrink-layer-disp", "normal y", 2, 144},
                 {"shrink-angle-disp", "angle max", 0.5, 1}};
    for (const auto &each : cases) {
        display = [&] { device.forget(), send(*sheet, each.method); };
        show_with(each.ruler, each.value);
        EXPECT_EQ(device.patches.size(), each.count) << each.ruler;
    }
}

TEST_F(Rulers, LetSurfacesExplodeWithTheirTime)
{
    const Film film({sheet(0), sheet(0)});
    display = [&] { device.forget(), send(film, "explode-disp"); };
    for (auto [time, lowest] : {std::pair{0.0, 0}, {0.5, -15}}) {
        send(film, "set-time", time);
        show_with("explode time", 100);
        EXPECT_EQ(device.patches.size(), 8u);
        EXPECT_NEAR(device.lowest()[2], lowest, 1e-9);
    }
}

TEST(Explosions, RepeatAndEndOnTheFloor)
{
    RecordingDevice device;
    Surface2d torus = make_torus(6, 5);
    auto at = [&](double time, double gravitation, double floor) {
        TRIANG2D *fragments = send(*torus, "explode", time, 10.0, gravitation, floor);
        return static_cast<TRIANG2D *>(send(fragments, "hardcopy"));
    };
    srand(1);
    const int next_random = rand();
    srand(1);
    Surface2d start = at(0, 5, -15), landed = at(50, 5, -15), later = at(60, 5, -15);
    EXPECT_EQ(rand(), next_random);
    EXPECT_TRUE(same(*landed, *later));
    for (int e = 0; e < 60; e++) {
        EXPECT_LT(length(point_at(*start, 3 * e + 1) - point_at(*torus, torus->vertex[e][1])),
                  1e-12);
        EXPECT_NEAR(landed->z[3 * e], -15, 1e-9);
    }
    for (Surface2d odd : {at(1, 0, -15), at(1, 5, 100)}) EXPECT_TRUE(std::isfinite(measure(odd)));
}

} // namespace
