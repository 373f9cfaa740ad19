// Traces, streak lines, clouds and orbits, and the tools that pick in a scene.
#include "devices/recording_device.hh"
#include "objects.hh"
#include "printed.hh"
#include "scene/tracks/polyline.hh"
#include "scratch_directory.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;
using tracks::point_of;

namespace
{

class Tracks : public testing::Test
{
protected:
    ~Tracks() override
    {
        for (void *object : owned) send(object, "delete");
    }

    template <class Record> Record *own(Reply object)
    {
        Record *record = object;
        if (record) owned.push_back(record);
        return record;
    }

    template <class Record> Record *line(CLASS *isa, std::vector<Vec3> points)
    {
        auto *made = own<Record>(send(isa, "new-instance", "line"));
        send(made, "list-alloc", int(points.size()));
        for (const Vec3 &point : points) tracks::set_point(made, made->number_of_points++, point);
        return made;
    }

    // Through the binary records, an object file and a copy.
    template <class Record> Record *round_trip(Record *object)
    {
        auto with_file = [](CLASS *isa, const void *receiver, const char *message) {
            TEXTDEVICE *file = send(isa, "new-instance", "records");
            send(file, "set-stddev");
            const Reply result = send(receiver, message);
            send(file, "delete");
            return result;
        };
        EXPECT_TRUE(with_file(OutputFile, object, "write"));
        Record *read = own<Record>(with_file(InputFile, object->isa, "read")), *stored = nullptr;
        EXPECT_TRUE(write_object("objects", read) && read_object("objects", &stored));
        owned.push_back(stored);
        std::filesystem::resize_file("records", std::filesystem::file_size("records") - 1);
        EXPECT_NE(reported([&] { EXPECT_FALSE(with_file(InputFile, object->isa, "read")); }), "");
        return own<Record>(send(stored, "hardcopy"));
    }

    ScratchDirectory directory;
    RecordingDevice device{G_GRID};
    std::vector<void *> owned;
};

TEST_F(Tracks, ATraceKnowsItsPlaceAtAnyTimeInBothDirections)
{
    for (double sign : {1, -1}) {
        TRACE *trace = line<TRACE>(Trace, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}});
        for (int i = 0; i < 3; i++) trace->t[i] = sign * i * 1e-6;
        trace = round_trip(trace);
        auto *point = own<TRIANG0D>(send(trace, "get-object", nullptr, sign * 1.5e-6));
        EXPECT_NEAR(point->y, 1, 1e-9);
        send(trace, "get-object", point, -sign);
        EXPECT_EQ(point->x, 0);

        device.forget();
        send(trace, "tracing", std::min(sign * 0.5e-6, sign), std::max(sign * 0.5e-6, sign));
        send(trace, "tracing", 5.0, 6.0);
        EXPECT_NEAR(device.length(), 3, 1e-9);
    }
}

TEST_F(Tracks, AStreakLineRunsThroughItsParticles)
{
    auto *streak = own<STREAKLINE>(send(StreakLine, "new-instance", "streak"));
    send(streak, "list-alloc", 4, 3);
    streak->number_of_points = 4;
    streak->steps = 3;
    for (int s = 0; s <= 3; s++) {
        streak->t[s] = s;
        for (int k = 0; k <= s; k++) streak->x[k + 4 * (s - k)] = s - k;
    }
    STREAKLINE *stored = round_trip(streak);
    TIMESTEP *series = own<TIMESTEP>(send(TimeStep, "put", stored, nullptr, 0.0));
    send(series, "put", own<STREAKLINE>(send(StreakLine, "new-instance", "none")), nullptr, 1.0);
    for (double time : {0.0, 0.25}) {
        auto *state = own<STREAKLINE>(send(series, "get-object", nullptr, time));
        auto *now = own<TRIANG1D>(send(state, "get-object", nullptr, 2.5));
        EXPECT_EQ(std::vector(now->x, now->x + now->number_of_points),
                  (std::vector{0.0, 0.5, 1.5, 2.5}));
    }

    MATRIX44 twice;
    g_matrix44_set_identity(twice);
    twice[0][0] = 2;
    send(streak, "matrix-mult", twice);
    auto *now = own<TRIANG1D>(send(streak, "get-object", nullptr, 2.5));
    EXPECT_EQ(now->x[now->number_of_points - 1], 5);
}

TEST_F(Tracks, WithoutPlacesTheyHaveNoStates)
{
    TRIANG1D *tracks[] = {line<TRIANG1D>(Trace, {{0, 0, 0}, {2, 0, 0}}),
                          own<TRIANG1D>(send(StreakLine, "new-instance", "streak"))};
    send(tracks[1], "list-alloc", 2, 1);
    tracks[1]->number_of_points = 2;
    for (TRIANG1D *track : tracks) {
        double *x = std::exchange(track->x, nullptr);
        EXPECT_NE(reported([&] { EXPECT_FALSE(send(track, "get-object", nullptr, 0.5)); }), "")
            << track->isa->name;
        track->x = x;
    }
}

TEST_F(Tracks, TheTimesOfATraceFollowItsPoints)
{
    const auto path = [this](double begin) {
        TRACE *trace = line<TRACE>(Trace, {{begin, 0, 0}, {begin + 2, 0, 0}});
        trace->t[0] = begin;
        trace->t[1] = begin + 2;
        return trace;
    };
    TRACE *trace = path(0);
    ASSERT_TRUE(send(trace, "refine-global-send"));
    ASSERT_TRUE(send(trace, "merge", path(2)));
    const auto times = [](const TRACE *each) {
        return std::vector(each->t, each->t + each->number_of_points);
    };
    EXPECT_EQ(times(trace), (std::vector{0.0, 1.0, 2.0, 4.0}));
    send(trace, "interpol", path(0), path(4), 0.25);
    EXPECT_EQ(times(trace), (std::vector{1.0, 3.0}));
}

TEST_F(Tracks, CloudsAreInterpolatedStoredAndDrawnAsBalls)
{
    auto *first = own<CLOUD>(send(line<TRIANG1D>(Triang1d, {{0, 0, 0}, {1, 0, 0}}), "2cloud"));
    CLOUD *second = nullptr;
    ASSERT_TRUE(write_object("cloud", first) && read_object("cloud", &second));
    owned.push_back(second);
    second->position[1][0] = 3;
    send(first, "interpol", first, second, 0.25);
    device->grid_patch = G_PATCH;
    send(first, "display");
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_GT(device.volume(), 0);
    EXPECT_NEAR(device.highest()[0], 1.52, 1e-9);
}

TEST_F(Tracks, AUfoFollowsTheMainTimeAlongItsOrbit)
{
    auto *scene = own<SCENE>(send(Scene, "new-instance", "scene"));
    send(scene, "set-object",
         line<TRIANG1D>(Triang1d, {{0, 0, 1}, {1, 0, 1}, {1, 0, 1}, {1, 3, 1}}));
    ASSERT_TRUE(send(scene, "animate-orbits-send"));
    for (auto [time, place] :
         {std::pair{0.5, Vec3(1, 1, 1)}, {7.0, Vec3(1, 3, 1)}, {-1.0, Vec3(0, 0, 1)}}) {
        send(scene, "syncronize", time);
        send(scene, "display");
        auto *ufo = reinterpret_cast<UFO *>(reinterpret_cast<SCENE *>(scene->object)->object);
        EXPECT_LT(length(place - Vec3(ufo->position)), 1e-12);
    }
}

// A scene with the triangle (0, 0), (0.5, 0), (0, 0.5), moved up by 0.25.
class PickedScene : public Tracks
{
protected:
    SCENE *scene = own<SCENE>(send(Scene, "new-instance", "scene"));

    PickedScene()
    {
        TRIANG2D *triangle = own<TRIANG2D>(send(Triang2d, "new-instance", "triangle"));
        send(triangle, "list-alloc", 3, 1);
        for (int i = 0; i < 3; i++)
            tracks::set_point(triangle, triangle->vertex[0][i] = i, {i % 2 * 0.5, i / 2 * 0.5, 0});
        triangle->number_of_points = 3;
        triangle->number_of_elements = 1;
        send(scene, "set-object", triangle);
        scene->matrix_flag = G_MATRIX_MODEL;
        scene->matrix[1][3] = 0.25;
    }
};

TEST_F(PickedScene, IsMeasuredAndExtruded)
{
    g_project_use("surface", 0);
    g_project_use("tr2d-edit", 0);
    device.picks = {{0, 0.25, G_PICK_LEFT},
                    {0.9, 0.9, G_PICK_RIGHT}, // meets nothing
                    {0, 0.75, G_PICK_RIGHT},
                    {0, 0, G_PICK_MIDDLE}};
    const std::string text = printed(1, [&] { send(scene, "get-dist-inter"); });
    EXPECT_EQ(text, "(model_matrix*) Point[0] = [0.000000, 0.250000, 0.000000]\n"
                    "(model_matrix*) Point[1] = [0.000000, 0.750000, 0.000000]\n"
                    "Distance of two points = 0.500000\n");

    ASSERT_TRUE(send(scene, "shift-send"));
    EXPECT_STREQ(scene->next_scene->name, "shifted");
    device.forget();
    send(scene->next_scene, "display");
    EXPECT_EQ(device.lowest()[1], 0.25);
    EXPECT_NEAR(device.highest()[2] - device.lowest()[2], 0.1, 1e-12);
}

TEST_F(PickedScene, IsReflectedAtAPickedLine)
{
    const Pick accept = {0, 0, G_PICK_RIGHT}, end = {0, 0, G_PICK_MIDDLE};
    device.picks = {
        accept, {0, 0.25, G_PICK_LEFT}, accept, accept, {0.5, 0.25, G_PICK_LEFT}, accept,
        end,    {0, 0.75, G_PICK_LEFT}, accept, end};
    printed(1, [&] { send(scene, "reflect-send"); });
    device.forget();
    send(scene, "display");
    EXPECT_NEAR(device.lowest()[1], -0.25, 1e-12);
    EXPECT_EQ(send(scene, "reflect-delete-send"), scene);
    EXPECT_EQ(scene->next_scene, nullptr);
}

} // namespace
