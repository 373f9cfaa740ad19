// Time series: how they are built and released, what they answer about a time, their copies and
// files, and the scenes that show them.
#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>
#include <rpc/xdr.h>
#include <sys/wait.h>
#include <unistd.h>

#include "devices/recording_device.hh"
#include "kernel/memory/heap.hh"
#include "objects.hh"
#include "printed.hh"
#include "scene/time/time_step.hh"
#include "triang/mesh.hh"
#include "zolpa/kernel/textdev.h"

// A point on the x axis. It notes how it was interpolated.
struct BEAD {
    INSTANCE_FIELDS
    double x;
    const BEAD *before, *after;
    double factor;
};
ZL_CLASS(Bead, TreeObject, BEAD);

extern "C" {
void *bead_interpol(const BEAD *before, const BEAD *after, double factor)
{
    zl::Self<BEAD> self(zl::on_instance);
    self->before = before;
    self->after = after;
    self->factor = factor;
    self->x = after ? (1 - factor) * before->x + factor * after->x : before->x;
    return self.done();
}
void *bead_display()
{
    zl::Self<BEAD> self(zl::on_instance);
    const VEC3 place = {self->x, 0, 0};
    standard_graphic_device->point(place);
    return self.done();
}
void *bead_point_disp()
{
    zl::Self<BEAD> self(zl::on_instance);
    return zl::send(self, "display");
}
void *bead_double_send()
{
    zl::Self<BEAD> self(zl::on_instance);
    self->x *= 2;
    return self->x < 100 ? self.done() : self.done(nullptr);
}
void *bead_get_min_max(double *min, double *max)
{
    zl::Self<BEAD> self(zl::on_instance);
    *min = std::min(*min, self->x);
    *max = std::max(*max, self->x);
    return self.done();
}
void *bead_merge(const BEAD *other)
{
    zl::Self<BEAD> self(zl::on_instance);
    self->x += other->x;
    return self.done();
}
void *bead_softcopy(BEAD *target)
{
    zl::Self<BEAD> self(zl::on_instance);
    BEAD *copy = zl::send(self, "^softcopy", target);
    copy->x = self->x;
    return self.done(copy);
}
void *bead_hardcopy()
{
    zl::Self<BEAD> self(zl::on_instance);
    return zl::send(self, "softcopy", nullptr);
}
}
ZL_METHOD(Bead, "interpol", bead_interpol, 0);
ZL_METHOD(Bead, "display", bead_display, 0);
ZL_METHOD(Bead, "point-disp", bead_point_disp, 0);
ZL_METHOD(Bead, "double-send", bead_double_send, 0);
ZL_METHOD(Bead, "get-min-max", bead_get_min_max, 0);
ZL_METHOD(Bead, "merge", bead_merge, 0);
ZL_METHOD(Bead, "softcopy", bead_softcopy, 0);
ZL_METHOD(Bead, "hardcopy", bead_hardcopy, 0);

namespace zl::test
{
namespace
{

using time::last_step;
using time::later;

// Every test leaves nothing behind.
class TimeSeries : public testing::Test
{
protected:
    std::string path = testing::TempDir() + "time_series_" + std::to_string(getpid());

    ~TimeSeries() override
    {
        for (const CLASS *isa : {Bead, TimeStep, TimeScene, Triang2d}) EXPECT_EQ(count(isa), 0);
        std::filesystem::remove(path);
    }
};

INSTANCE *bead(double x)
{
    BEAD *made = send(Bead, "new-instance", "bead");
    made->x = x;
    return reinterpret_cast<INSTANCE *>(made);
}

double x_of(const INSTANCE *object)
{
    return object ? reinterpret_cast<const BEAD *>(object)->x : NAN;
}

// The series takes over the objects.
TIMESTEP *put(const void *where, INSTANCE *pre, INSTANCE *post, double time)
{
    TIMESTEP *step = send(where, "put", pre, post, time);
    for (INSTANCE *object : {pre, post})
        if (object) send(object, "delete");
    return step;
}

// Steps at 0, 1 and 3 with beads at 0, 10 and 30. At 1 the bead jumps to 20.
TIMESTEP *make_series()
{
    TIMESTEP *first = put(TimeStep, bead(0), nullptr, 0);
    put(first, bead(10), bead(20), 1);
    put(first, bead(30), nullptr, 3);
    return first;
}

std::vector<double> times_of(const TIMESTEP *step)
{
    std::vector<double> times;
    for (; step; step = later(step)) times.push_back(step->time);
    return times;
}

using Times = std::vector<double>;

TEST_F(TimeSeries, StepsArePutInOrder)
{
    TIMESTEP *first = put(TimeStep, bead(1), nullptr, 1);
    EXPECT_STREQ(first->name, "t= 1.000");
    EXPECT_EQ(first->pre_object->refcount, 1);
    TIMESTEP *third = put(first, bead(3), nullptr, 3), *second = put(third, nullptr, bead(2), 2);
    EXPECT_EQ(times_of(first), Times({1, 2, 3}));
    EXPECT_EQ(second->pre_object, second->post_object);
    EXPECT_EQ(Times({double(first->refcount), double(second->refcount), double(third->refcount)}),
              Times({1, 1, 0}));

    EXPECT_EQ(reported([&] { EXPECT_EQ(put(third, bead(7), nullptr, 1), third); }),
              "put : timestep already exists");
    EXPECT_EQ(reported([&] { EXPECT_EQ(put(third, nullptr, nullptr, 9), third); }),
              "put: can't eat NULL NULL\a");
    INSTANCE *lost = bead(7);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(third, "put", lost, nullptr, std::nan(""))); }),
              "put: the time is not a number");
    send(lost, "delete");
    EXPECT_EQ(times_of(first), Times({1, 2, 3}));
    send(first, "delete");
}

TEST_F(TimeSeries, ARingOfEmptySteps)
{
    TIMESTEP *ring = send(TimeStep, "alloc", 12, 0.0, 1.1, "ring");
    EXPECT_STREQ(later(ring)->name, "step 2/12");
    EXPECT_EQ(last_step(ring)->post_step, ring);
    EXPECT_EQ(last_step(ring)->time, 1.1);
    EXPECT_EQ(Times({double(ring->refcount), double(ring->pre_step->refcount)}), Times({2, 1}));

    EXPECT_EQ(reported([&] { send(ring, "get-object", nullptr, 0.5); }),
              "get-object : no pre_object and no post_object found");
    send(ring, "create-objects", Bead, "new");
    EXPECT_EQ(count(Bead), 12);
    EXPECT_EQ(ring->pre_step->pre_object->refcount, 1);

    // Walks end, whatever they look for.
    EXPECT_FALSE(send(ring, "get", 0.55));
    EXPECT_FALSE(send(ring, "get-frame", 12));
    put(ring, bead(5), nullptr, 5);
    put(later(ring), bead(-5), nullptr, -5);
    EXPECT_EQ(ring->pre_step->time, -5);
    EXPECT_EQ(ring->pre_step->pre_step->time, 5);
    send(ring, "delete");
    EXPECT_EQ(count(TimeStep), 14); // its first step isn't the one that is held any more
    send(time::first_step(ring), "delete");

    TIMESTEP *alone = send(TimeStep, "alloc", 1, 2.0, 5.0, "alone");
    EXPECT_EQ(alone->post_step, alone);
    EXPECT_EQ(alone->refcount, 2);
    send(alone, "delete");
    EXPECT_FALSE(send(TimeStep, "alloc", 0, 0.0, 1.0, "none"));
}

TEST_F(TimeSeries, TheLastStepOfAnArrayIsHeld)
{
    INSTANCE *beads[] = {bead(0), bead(1), bead(2)};
    const double times[] = {0, 1, 2};
    TIMESTEP *last = send(TimeStep, "assign-vec", beads, times, 3);
    EXPECT_EQ(times_of(time::first_step(last)), Times({0, 1, 2}));
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene");
    send(scene, "set-dynamic", last);
    send(last, "delete");
    EXPECT_EQ(count(Bead), 3);
    send(scene, "delete");
}

TEST_F(TimeSeries, WhatIsThereAtATime)
{
    struct Case {
        double time, step, pre, post, between; // where the beads are
    };
    const Case cases[] = {
        {-1, 0, 10, 0, 0},          {0, 0, 0, 0, 0},           {0.25, 0, 10, 0, 2.5},
        {1 - 5e-11, 1, 10, 20, 10}, {1 - 5e-6, 1, 10, 20, 10}, {1, 1, 10, 20, 20},
        {1 + 5e-11, 1, 10, 20, 20}, {2, 1, 30, 20, 25},        {3, 3, 30, 30, 30},
        {4, 3, 30, 30, 30},
    };
    TIMESTEP *series = make_series();
    INSTANCE *target = nullptr;
    for (TIMESTEP *from = series; from; from = later(from))
        for (const Case &c : cases) {
            SCOPED_TRACE(c.time);
            const TIMESTEP *step = send(from, "get-step", c.time);
            EXPECT_EQ(step->time, c.step);
            EXPECT_EQ(x_of(send(from, "get-pre-obj", c.time)), c.pre);
            EXPECT_EQ(x_of(send(from, "get-post-obj", c.time)), c.post);
            INSTANCE *object = send(from, "get-object", target, c.time);
            EXPECT_NEAR(x_of(object), c.between, 1e-4);
            EXPECT_TRUE(!target || object == target);
            target = object;
        }
    EXPECT_STREQ(target->name, "interpol");

    INSTANCE *left, *right;
    double factor, left_time, right_time;
    send(series, "get-objects", 2.5, &left, &right, &factor, &left_time, &right_time);
    EXPECT_EQ(Times({x_of(left), x_of(right), factor, left_time, right_time}),
              Times({20, 30, 0.75, 1, 3}));

    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(series, "get-object", right, 2.5)); }),
              "timestep_get_object: cannot interpolate from interpolate object");
    TRIANG2D *square = make_square();
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(series, "get-object", square, 2.5)); }),
              "timestep_get_object: objects of different classes");
    for (void *object :
         {static_cast<void *>(square), static_cast<void *>(target), static_cast<void *>(series)})
        send(object, "delete");
}

TEST_F(TimeSeries, EveryObjectIsVisitedOnce)
{
    TIMESTEP *series = make_series();
    INSTANCE *last = last_step(series)->post_object;
    send(series, "put", last, series->pre_object, 4.0); // both stand there already
    Times visited;
    for (INSTANCE *object = nullptr; (object = send(series, "get-next-obj", object));)
        visited.push_back(x_of(object));
    EXPECT_EQ(visited, Times({0, 10, 20, 30}));

    // Neighbours that share an object leave nothing to interpolate.
    BEAD *between = send(series, "get-object", nullptr, 3.5);
    EXPECT_EQ(between->before, reinterpret_cast<BEAD *>(last));
    EXPECT_FALSE(between->after);
    send(between, "delete");
    send(series, "delete");
}

// ---- all steps at once

Times beads_of(TIMESTEP *series)
{
    Times found;
    for (const TIMESTEP *step = time::first_step(series); step; step = later(step)) {
        found.push_back(x_of(step->pre_object));
        if (step->post_object != step->pre_object) found.push_back(x_of(step->post_object));
    }
    return found;
}

TEST_F(TimeSeries, MessagesReachAllObjectsOnce)
{
    TIMESTEP *series = make_series(), *second = later(series);
    EXPECT_TRUE(send(second, "send-method", "double-send"));
    EXPECT_EQ(beads_of(series), Times({0, 20, 40, 60}));
    EXPECT_FALSE(send(second, "send-method", "double-send")); // the last one refuses
    EXPECT_EQ(beads_of(series), Times({0, 40, 80, 120}));
    EXPECT_TRUE(send(last_step(series), "double-send")); // from this step on
    EXPECT_EQ(beads_of(series), Times({0, 40, 80, 240}));
    double min = 50, max = 60;
    send(second, "get-min-max", &min, &max);
    EXPECT_EQ(Times({min, max}), Times({0, 240}));
    RecordingDevice device;
    EXPECT_TRUE(send(second, "point-disp")); // this step alone
    EXPECT_EQ(device.points.size(), 2u);
    send(series, "delete");
}

TEST_F(TimeSeries, SeriesAreMerged)
{
    TIMESTEP *series = make_series(), *other = make_series();
    EXPECT_TRUE(send(series, "merge", other));
    EXPECT_EQ(beads_of(series), Times({0, 20, 40, 60}));
    later(other)->time = 0.5; // stays behind
    EXPECT_TRUE(send(series, "merge", other));
    EXPECT_EQ(beads_of(series), Times({0, 20, 40, 60}));
    send(series, "delete");
    send(other, "delete");
}

TEST_F(TimeSeries, StepsAreInserted)
{
    for (bool ring : {false, true}) {
        TIMESTEP *series = put(TimeStep, bead(0), nullptr, 0);
        put(series, bead(10), nullptr, 0.5);
        put(series, bead(20), nullptr, 1);
        if (ring) time::close_cycle(series, last_step(series));
        TIMESTEP *inserted = send(series, "insert-step", 0.25);
        EXPECT_EQ(x_of(inserted->pre_object), 5);
        EXPECT_EQ(printed(1, [=] { EXPECT_FALSE(send(series, "insert-step", 0.500001)); }),
                  "time_step_insert_frame: time too close to existing frame\n");
        EXPECT_TRUE(send(series, "insert-step", 1.0));
        EXPECT_EQ(times_of(series), Times({0, 0.25 / (4 / 3.), 0.5 / (4 / 3.), 0.75, 1}));
        EXPECT_EQ(beads_of(series), Times({0, 5, 10, 20, 20}));
        EXPECT_EQ(last_step(series)->post_step, ring ? series : nullptr);
        send(series, "delete");
        EXPECT_EQ(count(TimeStep), 0);
    }
}

// ---- copies

TEST_F(TimeSeries, SoftCopiesShareTheObjects)
{
    TIMESTEP *ring = send(TimeStep, "alloc", 3, 0.0, 2.0, "ring");
    send(ring, "create-objects", Bead, "new");
    TIMESTEP *copy = send(later(ring), "softcopy", nullptr);
    EXPECT_EQ(copy->time, 1);
    EXPECT_EQ(copy->pre_step->pre_step->pre_step, copy);
    EXPECT_EQ(copy->post_object, later(ring)->post_object);
    EXPECT_EQ(copy->post_object->refcount, 3);

    // A longer series becomes the copy of a shorter one.
    TIMESTEP *series = make_series();
    TIMESTEP *again = send(later(series), "softcopy", copy);
    EXPECT_EQ(again, copy);
    EXPECT_EQ(times_of(copy), Times({1, 3}));
    EXPECT_FALSE(last_step(copy)->post_step || copy->pre_step);
    EXPECT_EQ(count(TimeStep), 8);
    for (TIMESTEP *step : {copy, series, ring}) send(step, "delete");
}

TEST_F(TimeSeries, HardCopiesHaveObjectsOfTheirOwn)
{
    TIMESTEP *ring = send(TimeStep, "alloc", 3, 0.0, 2.0, "ring");
    send(ring, "create-objects", Bead, "new");
    refer(later(ring)->pre_object, nullptr);
    refer(later(ring)->post_object, nullptr);
    TIMESTEP *copy = send(ring, "hardcopy");
    EXPECT_EQ(times_of(copy), Times({0, 2}));
    EXPECT_EQ(copy->pre_step, later(copy));
    send(ring, "delete");
    EXPECT_EQ(count(Bead), 2);
    send(copy, "delete");
}

// ---- files

INSTANCE *square_at(double height)
{
    TRIANG2D *square = make_square();
    std::fill_n(square->z, 4, height);
    return reinterpret_cast<INSTANCE *>(square);
}

// A square that rises from 0 to 1, jumps to 2 and falls back to 0.
TIMESTEP *make_squares()
{
    TIMESTEP *first = put(TimeStep, square_at(0), nullptr, 0);
    put(first, square_at(1), square_at(2), 1);
    put(first, square_at(0), nullptr, 2);
    return first;
}

double height(const INSTANCE *object)
{
    return reinterpret_cast<const TRIANG2D *>(object)->z[3];
}

Times heights(const TIMESTEP *step)
{
    Times found;
    for (; step; step = later(step))
        for (const INSTANCE *object : {step->pre_object, step->post_object})
            found.push_back(height(object));
    return found;
}

// Runs in a process of its own, which must succeed.
template <class Action> void elsewhere(Action action)
{
    const pid_t child = fork();
    if (!child) _exit(action() ? 0 : 1);
    int status = -1;
    waitpid(child, &status, 0);
    ASSERT_EQ(status, 0);
}

TEST_F(TimeSeries, AnotherProcessReadsTheSceneBack)
{
    elsewhere([this] {
        TIMESCENE *scene = send(TimeScene, "new-instance", "rise");
        TIMESTEP *squares = make_squares();
        time::close_cycle(squares, last_step(squares));
        send(scene, "set-dynamic", squares);
        scene->dynamic_method = g_strdup("no-display");
        scene->time = 0.5;
        scene->matrix[0][3] = 4;
        return write_object(path, scene);
    });
    TIMESCENE *scene = nullptr;
    ASSERT_TRUE(read_object(path, &scene));
    EXPECT_EQ(scene->time, 0.5);
    EXPECT_EQ(scene->matrix[0][3], 4);
    EXPECT_STREQ(scene->dynamic_method, "no-display");
    auto *squares = reinterpret_cast<TIMESTEP *>(scene->dynamic);
    EXPECT_EQ(times_of(squares), Times({0, 1, 2}));
    EXPECT_EQ(heights(squares), Times({0, 0, 1, 2, 0, 0}));
    EXPECT_EQ(squares->pre_step, last_step(squares));
    INSTANCE *square = square_at(2);
    EXPECT_TRUE(same(reinterpret_cast<TRIANG2D *>(later(squares)->post_object),
                     reinterpret_cast<TRIANG2D *>(square)));
    send(square, "delete");

    // The same file once more into what is there.
    ASSERT_TRUE(read_object(path, &scene));
    EXPECT_EQ(heights(reinterpret_cast<TIMESTEP *>(scene->dynamic)), Times({0, 0, 1, 2, 0, 0}));
    send(scene, "delete");
}

TEST_F(TimeSeries, LongSeriesAreStored)
{
    TIMESTEP *first = send(TimeStep, "alloc", 20000, 0.0, 1.0, "long"), *read = nullptr;
    ASSERT_TRUE(write_object(path, first));
    ASSERT_TRUE(read_object(path, &read));
    EXPECT_EQ(times_of(read), times_of(first));
    send(first, "delete");
    send(read, "delete");
}

TEST_F(TimeSeries, StepsThatDoNotFitTogetherAreNotRead)
{
    TIMESTEP *first = make_squares(), *second = later(first), *third = later(second);
    TIMESTEP *read = nullptr;
    third->post_step = second;
    ASSERT_TRUE(write_object(path, first));
    third->post_step = nullptr;
    send(first, "delete");
    EXPECT_EQ(reported([&] { EXPECT_FALSE(read_object(path, &read)); }),
              "the steps of a time series do not fit together");
    if (read) send(read, "delete");
}

// ---- binary records

TRIANG1D *line_to(double x)
{
    TRIANG1D *line = send(Triang1d, "new-instance", "line");
    send(line, "list-alloc", 2);
    line->number_of_points = 2;
    line->x[1] = x;
    return line;
}

// Runs with a file as the standard text device.
template <class Action> void with_file(CLASS *isa, const std::string &path, Action action)
{
    TEXTDEVICE *device = send(isa, "new-instance", path.c_str());
    send(device, "set-stddev");
    printed(1, action);
    send(device, "delete");
}

TEST_F(TimeSeries, RecordsKeepWhichObjectsAStepHas)
{
    auto *before = reinterpret_cast<INSTANCE *>(line_to(1));
    auto *after = reinterpret_cast<INSTANCE *>(line_to(2));
    TIMESTEP *series = put(TimeStep, before, after, 1);
    put(series, reinterpret_cast<INSTANCE *>(line_to(3)), nullptr, 2);
    TIMESTEP *last = put(series, reinterpret_cast<INSTANCE *>(line_to(4)), nullptr, 3);
    refer(last->pre_object, nullptr);
    with_file(OutputFile, path, [=] { EXPECT_EQ(send(last, "write"), series); });

    TIMESTEP *read = nullptr;
    with_file(InputFile, path, [&] { read = send(TimeStep, "read"); });
    ASSERT_TRUE(read);
    EXPECT_EQ(times_of(read), Times({1, 2, 3}));
    EXPECT_EQ(reinterpret_cast<TRIANG1D *>(read->post_object)->x[1], 2);
    EXPECT_EQ(later(read)->pre_object, later(read)->post_object);
    EXPECT_EQ(later(read)->pre_object->refcount, 1);
    EXPECT_FALSE(last_step(read)->pre_object);
    EXPECT_EQ(reinterpret_cast<TRIANG1D *>(last_step(read)->post_object)->x[1], 4);

    // All or nothing: what is there stays when a record is damaged.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 20);
    with_file(InputFile, path, [=] { EXPECT_FALSE(send(read, "read")); });
    EXPECT_EQ(times_of(read), Times({1, 2, 3}));
    send(read, "delete");
    send(series, "delete");
}

// ---- scenes

// A time scene that owns the series.
TIMESCENE *show(TIMESTEP *series)
{
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene");
    send(scene, "set-dynamic", series);
    send(series, "delete");
    return scene;
}

TEST_F(TimeSeries, PlaysOnInsideAnExpandedScene)
{
    TIMESCENE *outer = show(make_series());
    send(outer, "switch-sync-send");
    ASSERT_TRUE(send(outer, "expand"));
    outer->matrix[0][3] = 100;
    EXPECT_EQ(send(outer, "first-match-in-tree", "is-time-dependent"), outer->object);
    double first = 2, last = 2;
    send(outer, "get-times", &first, &last);
    EXPECT_EQ(Times({first, last}), Times({0, 3}));
    RecordingDevice device;
    for (auto [time, place] : {std::pair{0.25, 102.5}, {2, 125}}) {
        device.forget();
        send(outer, "syncronize", time);
        EXPECT_TRUE(send(outer, "display"));
        ASSERT_EQ(device.points.size(), 1u);
        EXPECT_EQ(device.points[0].position[0], place);
    }
    send(outer, "delete");
}

TEST_F(TimeSeries, RecordsKeepExpandedScenes)
{
    TIMESCENE *outer = show(put(TimeStep, reinterpret_cast<INSTANCE *>(line_to(1)), nullptr, 1));
    send(outer, "expand");
    send(outer, "expand");
    SCENE *read = nullptr;
    with_file(OutputFile, path, [=] { EXPECT_TRUE(send(outer, "write")); });
    with_file(InputFile, path, [&] { read = send(Scene, "read"); });
    ASSERT_TRUE(read);
    const auto *series = reinterpret_cast<SCENE *>(read->object)->object;
    EXPECT_EQ(series->isa, TimeScene);
    send(read, "delete");
    send(outer, "delete");
}

TEST_F(TimeSeries, ScenesShowTheObjectOfTheirTime)
{
    TIMESCENE *scene = show(make_series());
    RecordingDevice device;
    auto shown = [&](double time) {
        device.forget();
        scene->time = time;
        EXPECT_TRUE(send(scene, "display"));
        return device.points.size() == 1 ? device.points[0].position[0] : NAN;
    };
    EXPECT_EQ(shown(0), 0);
    const INSTANCE *object = scene->object;
    EXPECT_EQ(shown(0.25), 2.5);
    EXPECT_EQ(shown(2), 25);
    EXPECT_EQ(scene->object, object);

    // Nothing is fetched while the time stays.
    reinterpret_cast<BEAD *>(scene->object)->x = 7;
    EXPECT_EQ(shown(2), 7);

    // The series draws itself in front of the object, and can fail.
    scene->dynamic_method = g_strdup("no-display");
    EXPECT_EQ(shown(3), 30);
    scene->dynamic_method = g_strchange(scene->dynamic_method, "display");
    send(scene, "display");
    EXPECT_EQ(device.points.size(), 3u);

    // A source without an object for a time leaves the scene at the time before.
    TIMESTEP *empty = send(TimeStep, "new-instance", "empty");
    g_strfree(scene->dynamic_method);
    scene->dynamic_method = nullptr;
    refer(scene->dynamic, reinterpret_cast<INSTANCE *>(empty));
    send(empty, "delete");
    reported([&] { EXPECT_EQ(shown(1), 30); });
    EXPECT_EQ(scene->time, 3);

    send(scene, "set-dynamic", nullptr);
    scene->time = 1;
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(scene, "display")); }),
              "display : timescene contains no dynamic instance");
    send(scene, "delete");
}

TEST_F(TimeSeries, AStateThatLackedMemoryIsFetchedAgain)
{
    RecordingDevice device;
    bool lacked_memory = true;
    for (int allocation = 1; lacked_memory; allocation++) {
        TIMESCENE *scene = show(make_squares());
        scene->time = 0.25;
        reported([&] {
            heap::failing_allocation = allocation;
            send(scene, "display");
            lacked_memory = !std::exchange(heap::failing_allocation, 0);
        });
        EXPECT_TRUE(send(scene, "display"));
        EXPECT_EQ(scene->time, 0.25) << allocation;
        EXPECT_EQ(height(scene->object), 0.25) << allocation;
        send(scene, "delete");
    }
}

TEST_F(TimeSeries, ScenesFollowACommonTime)
{
    TIMESCENE *first = show(make_series()), *second = show(make_squares());
    send(first, "set-next", second);
    send(second, "delete");
    send(second, "switch-sync-send");
    send(first, "syncronize", 1.5);
    EXPECT_EQ(Times({first->time, second->time}), Times({0, 1.5}));
    double times[] = {0.5, 2.5};
    send(first, "get-times", &times[0], &times[1]);
    EXPECT_EQ(Times({times[0], times[1]}), Times({0, 3}));
    double *variable = send(first, "get-time-var");
    EXPECT_EQ(variable, &first->time);

    TIMESCENE *copy = send(second, "copy"), *soft = send(second, "softcopy", nullptr),
              *hard = send(second, "hardcopy");
    for (TIMESCENE *scene : {copy, soft, hard}) {
        EXPECT_EQ(scene->time, 1.5);
        RecordingDevice device;
        send(scene, "follow", std::array<INSTANCE *, 9>().data(), std::array<char, 9>().data());
        EXPECT_EQ(height(scene->object), 1);
        send(scene, "delete");
    }
    send(first, "delete");
}

TEST_F(TimeSeries, ScenesAreCopiedWithTheirWholeSeries)
{
    INSTANCE *beads[] = {bead(0), bead(10), bead(20)};
    const Times times = {0, 1, 2};
    TIMESTEP *last = send(TimeStep, "assign-vec", beads, times.data(), 3);
    TIMESCENE *scene = show(last), *sharing = send(scene, "copy");
    send(scene, "softcopy", sharing);
    send(last, "softcopy", last);
    TIMESCENE *soft = send(scene, "softcopy", nullptr), *hard = send(scene, "hardcopy");
    for (TIMESCENE *copy : {sharing, soft, hard, scene}) {
        EXPECT_EQ(times_of(time::first_step(reinterpret_cast<TIMESTEP *>(copy->dynamic))), times);
        send(copy, "delete");
    }
}

TEST_F(TimeSeries, ScenesThatContainThemselvesEndTheirWalks)
{
    TIMESCENE *scene = show(make_series());
    send(scene, "set-next", scene);
    double first = 1e37, last = -1e37;
    EXPECT_EQ(reported([&] { send(scene, "get-times", &first, &last); }),
              "a scene is part of itself");
    EXPECT_EQ(Times({first, last}), Times({0, 3}));
    scene->next_scene = nullptr;
    scene->refcount--;
    send(scene, "delete");
}

// What a scene shows stays whole, whatever happens to the series.
TEST_F(TimeSeries, ShownObjectsOutliveTheirSteps)
{
    TIMESCENE *scene = show(make_squares());
    auto *first = reinterpret_cast<TIMESTEP *>(scene->dynamic);
    auto shown_at = [&](double time) {
        scene->time = time;
        INSTANCE *links[9];
        char marks[9];
        send(scene, "follow", links, marks);
        return height(scene->object);
    };
    EXPECT_EQ(shown_at(0), 0);
    send(first->post_object, "list-alloc", 1000, 1000);
    EXPECT_EQ(shown_at(0), 0);
    EXPECT_EQ(shown_at(0.5), 0.5);

    INSTANCE *higher = square_at(5);
    refer(first->pre_object, higher);
    refer(first->post_object, higher);
    send(higher, "delete");
    EXPECT_EQ(shown_at(0.5), 0.5);
    EXPECT_EQ(shown_at(0), 5);

    TIMESTEP *other = make_series();
    send(scene, "set-dynamic", nullptr);
    EXPECT_EQ(height(scene->object), 5);
    send(scene, "set-dynamic", other);
    send(other, "delete");
    RecordingDevice device;
    send(scene, "display"); // at the same time as before, and of another class
    EXPECT_EQ(device.points.size(), 1u);
    send(scene, "delete");
}

} // namespace
} // namespace zl::test
