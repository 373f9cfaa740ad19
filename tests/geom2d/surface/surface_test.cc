// Surfaces over time: their states between frames, their families, copies and files.
#include "devices/recording_device.hh"
#include "geom2d/surface/films.hh"
#include "kernel/objects/sending.hh"
#include "objects.hh"
#include "printed.hh"
#include "scratch_directory.hh"

using namespace zl;
using namespace zl::test;

namespace
{

void paint(VEC3 *&array, int count, const Vec3 &value)
{
    resize_vectors(array, count);
    for (int i = 0; i < count; i++) value.copy_to(array[i]);
}

// With everything that can be mixed.
Geom decorated(double height, const Vec3 &direction)
{
    const Geom geom = sheet(height);
    paint(geom->normal, geom->max_number_of_points, direction);
    paint(geom->color_vertex, geom->max_number_of_points, direction);
    paint(geom->color_patch, geom->max_number_of_elements, direction);
    geom->flag |= GEOM2D_NORMALS_VALID;
    geom->size_of_data = geom->number_of_points * sizeof(double);
    geom->data = g_mem_alloc(geom->size_of_data);
    std::fill_n(static_cast<double *>(geom->data), geom->number_of_points, height);
    add_line(geom, {3, 4, 5});
    return geom;
}

double value_of(const GEOM2D *geom)
{
    return static_cast<double *>(geom->data)[8];
}

} // namespace

TEST(Interpolation, MixesEverythingASurfaceHas)
{
    const Geom low = decorated(1, {1, 0, 0}), high = decorated(3, {0, 1, 0});
    const Geom state = send(Geom2d, "new-instance", "state");
    ASSERT_TRUE(send(state, "interpol", low, high, 0.25));
    EXPECT_TRUE(is_consistent(state));
    EXPECT_TRUE(is_near(state[8], {1, 1, 1.5}));
    EXPECT_EQ(value_of(state), 1.5);
    EXPECT_TRUE(is_near(state->normal[8], unit({3, 1, 0})));
    EXPECT_TRUE(is_near(state->color_vertex[8], {0.75, 0.25, 0}));
    EXPECT_TRUE(is_near(state->color_patch[7], {0.75, 0.25, 0}));
    EXPECT_EQ(state.curve(2)->z[1], 1.5);
    EXPECT_EQ(lines_of(state).at(0)->geom, mesh_of(state));

    ASSERT_TRUE(send(state, "interpol-fac", low, high, 2.0, -1.0));
    EXPECT_TRUE(is_near(state[8], {1, 1, -1}));
    EXPECT_EQ(value_of(state), -1);
    EXPECT_TRUE(is_near(state->color_patch[7], {2, -1, 0}));
}

TEST(Interpolation, FallsBackWhereTheTwoDoNotFit)
{
    const Geom low = decorated(1, {1, 0, 0}), plain = sheet(3), finer = sheet(5, 4);
    const Geom state = send(Geom2d, "new-instance", "state");
    send(state, "interpol", low, plain, 0.5);
    EXPECT_EQ(state->z[0], 2);
    EXPECT_FALSE(state->f || state->data);
    EXPECT_TRUE(is_near(state->color_vertex[0], {1, 0, 0}));

    send(state, "interpol", low, finer, 0.9);
    EXPECT_EQ(state.points(), low.points());
    EXPECT_EQ(value_of(state), 1);

    send(state, "interpol", plain, low, 1 - 0.5e-10);
    EXPECT_EQ(state.points(), low.points());
    EXPECT_FALSE(state->hor || state->color_patch) << "left over from the state before";

    const Geom empty = send(Geom2d, "new-instance", "empty");
    send(state, "interpol-fac", empty, low, 1.0, 1.0);
    EXPECT_EQ(state->number_of_points, 9);
    send(state, "interpol", empty, low, 0.5);
    EXPECT_EQ(state->number_of_points + state->number_of_elements, 0);
}

TEST(Surface, ShowsItsFamiliesAtAnyTime)
{
    const Film film({sheet(0), sheet(2)});
    for (int frame : {0, 1}) send(sheet(10), "softcopy", film.grid(film->conjugate, frame));
    auto height_of = [&](const char *method, auto... arguments) {
        RecordingDevice device;
        send_stored(film, method, arguments...);
        EXPECT_FALSE(device.patches.empty()) << method;
        return device.highest()[2];
    };
    send(film, "set-time", 0.25);
    EXPECT_EQ(height_of("display"), 0.5);
    EXPECT_EQ(height_of("conjugate-disp"), 10);
    EXPECT_NEAR(height_of("associate", 30.0), 0.5 * std::sqrt(0.75) + 5, 1e-12);
    EXPECT_NEAR(height_of("shrink-disp"), 0.5, 1e-12) << "a display method of the grid";
    send(film, "set-time", 1.7);
    EXPECT_EQ(height_of("display"), 2);

    EXPECT_FALSE(send(film, "set-task", G_TASK_DOMAIN));
    EXPECT_EQ(film->model, film->geometry);
    send(film, "switch-conjugate-send");
    EXPECT_EQ(height_of("display"), 10);
    send(film, "set-task", G_TASK_CONJUGATE);
    EXPECT_EQ(height_of("display"), 0);
    EXPECT_EQ(reported([&] { send(film, "switch-conjugate-send"); }),
              "switch-conjugate: TASK has to be GEOMETRY");
}

TEST(Surface, CopiesAndFilesAreWholeAndLeaveNothingBehind)
{
    const int grids = count(Geom2d), steps = count(TimeStep), chains = count(Chain);
    {
        ScratchDirectory directory;
        RecordingDevice device;
        const Film film({decorated(1, {0, 0, 1}), decorated(2, {0, 0, 1}), sheet(4)});
        send(film, "set-frame", 1);
        send(film, "display");
        send(film, "make-tree-send");
        film->reflection->pick_component = 3;
        ASSERT_TRUE(write_object("film.xdr", film));
        void *read = nullptr;
        ASSERT_TRUE(read_object("film.xdr", &read));
        const Film stored = Reply(read), hard = send(film, "hardcopy"),
                   soft = send(film, "softcopy", nullptr);
        EXPECT_EQ(stored->reflection->pick_component, 3);
        for (const Film &copy : {stored, hard, soft}) {
            EXPECT_EQ(copy->model, copy->geometry);
            EXPECT_NE(copy->geometry, film->geometry);
            EXPECT_EQ(copy->frame, 1);
            EXPECT_EQ(points_in(copy.grid(2)), points_in(film.grid(2)));
            EXPECT_TRUE(is_consistent(copy.grid(copy->domain, 1)));
        }
        EXPECT_NE(hard.grid(), film.grid());
        EXPECT_TRUE(send(film, "softcopy", hard));
        EXPECT_EQ(hard->model, hard->geometry);
    }
    EXPECT_EQ(count(Geom2d), grids);
    EXPECT_EQ(count(TimeStep), steps);
    EXPECT_EQ(count(Chain), chains);
}

TEST(Surface, AFrameIsInsertedIntoAllFamilies)
{
    const Film film({sheet(0), sheet(2)});
    send(film, "set-time", 0.25);
    ASSERT_TRUE(send(film, "insert-step-send"));
    send(film, "set-time", 1.0);
    ASSERT_TRUE(send(film, "insert-step-send"));
    EXPECT_EQ(film->num_of_frames, 4);
    EXPECT_EQ(film.grid(1)->z[0], 0.5);
    for (CHAIN *family : {film->domain, film->gauss, film->conjugate})
        for (int frame = 0; frame < 4; frame++)
            EXPECT_EQ(film.step(family, frame)->time, film.step(film->geometry, frame)->time);
}

TEST(Surface, ListsItsActiveCurvesBackwards)
{
    const Film film({sheet(0), sheet(2)});
    curve_at(film.grid(1), 1)->flags = 0;
    CHAIN *curves = send(film, "get-bnd-curve", nullptr);
    ASSERT_EQ(send(film, "get-bnd-curve", curves), curves);
    const LIST_OF_INST *list = send(curves->object, "get-frame-pre-obj", 1);
    ASSERT_EQ(list->number, 3);
    for (auto [entry, curve] : {std::pair(0, 3), {1, 2}, {2, 0}})
        EXPECT_TRUE(is_near(point_at(reinterpret_cast<BND_CURVE *>(list->entries[entry]), 1),
                            point_at(curve_at(film.grid(1), curve), 1)));
    send(curves, "delete");
}
