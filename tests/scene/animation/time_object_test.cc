// Chains, task files, and the computed animations that are made of them.
#include <filesystem>
#include <fstream>

#include "devices/recording_device.hh"
#include "math/linear/box.hh"
#include "objects.hh"
#include "printed.hh"
#include "triang/mesh.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/scene.h"

using namespace zl;
using namespace zl::test;

namespace
{

// ---- chains

// Takes over the members.
CHAIN *make_chain(std::initializer_list<void *> members)
{
    CHAIN *first = nullptr;
    for (void *member : std::vector(std::rbegin(members), std::rend(members))) {
        CHAIN *link = send(Chain, "new-instance", "link");
        link->object = static_cast<INSTANCE *>(member);
        link->next_scene = reinterpret_cast<SCENE *>(first);
        first = link;
    }
    return first;
}

TRIANG1D *segment(double x)
{
    return make_line({{x, 0, 0}, {x + 1, 0, 0}});
}

TIMESTEP *moving_point(double from, double to)
{
    TIMESTEP *series = send(TimeStep, "alloc", 2, 0.0, 1.0, "series");
    send(series, "create-objects", Triang1d, "point");
    for (auto [step, x] : {std::pair(series, from), std::pair(series->post_step, to)}) {
        send(step->pre_object, "list-alloc", 1);
        add_points(reinterpret_cast<TRIANG1D *>(step->pre_object), {{x, 0, 0}});
    }
    return series;
}

// The x of all points, link by link.
using Xs = std::vector<std::vector<double>>;
Xs xs_of(const CHAIN *chain)
{
    Xs all;
    for (auto *link = reinterpret_cast<const SCENE *>(chain); link; link = link->next_scene) {
        auto *line = reinterpret_cast<const TRIANG1D *>(link->object);
        all.push_back(line ? std::vector(line->x, line->x + line->number_of_points)
                           : Xs::value_type());
    }
    return all;
}

TEST(Chain, StatesGrowAndShrinkWithTheirSource)
{
    CHAIN *three = make_chain({moving_point(0, 4), nullptr, moving_point(8, 0)});
    CHAIN *one = make_chain({moving_point(1, 2)});
    three->matrix_flag = 3;
    CHAIN *state = send(three, "get-object", nullptr, 0.25), *mixed = make_chain({nullptr});
    EXPECT_EQ(xs_of(state), (Xs{{1}, {}, {6}}));
    EXPECT_EQ(state->matrix_flag, 3);
    CHAIN *end = send(three, "get-object", nullptr, 1.0);
    send(mixed, "interpol", state, end, 0.5);
    EXPECT_EQ(xs_of(mixed), (Xs{{2.5}, {}, {3}}));
    send(one, "get-object", state, 0.5);
    EXPECT_EQ(xs_of(state), (Xs{{1.5}}));
    send(mixed, "interpol-fac", state, end, 2.0, 1.0);
    EXPECT_EQ(xs_of(mixed), (Xs{{7}}));
    for (CHAIN *chain : {three, one, state, mixed, end}) send(chain, "delete");
    EXPECT_EQ(count(Chain) + count(Triang1d) + count(TimeStep), 0);
}

TEST(Chain, MergesAndKeepsWhatDoesNotFit)
{
    CHAIN *chain = make_chain({segment(1), nullptr});
    CHAIN *other = make_chain({segment(2), segment(3), segment(4)});
    ASSERT_TRUE(send(chain, "merge", other));
    send(other, "delete");
    EXPECT_EQ(xs_of(chain), (Xs{{1, 2, 3}, {3, 4}, {4, 5}}));
    CHAIN *last = send(chain, "get-link", 2);
    last->next_scene = reinterpret_cast<SCENE *>(make_chain({make_square()}));
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(chain, "merge-send")); }),
              "chain_merge: objects have different classes");
    EXPECT_EQ(xs_of(chain), (Xs{{1, 2, 3, 4, 5}, {0, 1, 0, 1}}));

    chain->next_scene->next_scene = chain->next_scene;
    EXPECT_EQ(reported([&] { send(chain, "reset"); }), "a scene is part of itself");
    chain->next_scene->next_scene = nullptr;
    send(chain, "delete");
    EXPECT_EQ(count(Chain) + count(Triang1d) + count(Triang2d), 0);
}

// ---- task files

TEST(TaskFile, EntriesEndWithASemicolonOnTheirLine)
{
    const std::string error = "readin: error in inputfile", longest(253, 'x');
    const std::pair<std::string, std::string> cases[] = {
        {"# a; comment\n\n  a b\t; 7;", "a b"},
        {"\n" + longest + ";", longest},
        {"\n " + longest + ";", "readin: string buffer is too small\n"},
        {"# no end", error + "\n"},
        {" ;", error + ": unexpected ';'\n"},
        {"12\n;", error + ": missing ';' (eol found)\n"},
        {"12 # twelve;", error + ": missing ';' (comment found)\n"}};
    for (auto [text, expected] : cases) {
        FILE *file = fmemopen(text.data(), text.size(), "r");
        char entry[256];
        EXPECT_EQ(printed(1, [&] { readin(entry, sizeof entry, file) && printf("%s", entry); }),
                  expected);
        fclose(file);
    }
}

TEST(TaskFile, ReadsNumbersAndFormulas)
{
    std::string text = "12 apples; 17; 2.5e1; x*x + y; x +;";
    FILE *file = fmemopen(text.data(), text.size(), "r");
    int whole, octal;
    double real, values[] = {3, 1};
    ASSERT_TRUE(get_int(&whole, file) && get_oct(&octal, file) && get_double(&real, file));
    EXPECT_EQ(std::tuple(whole, octal, real), std::tuple(12, 15, 25.0));
    T_FUN *formula = get_t_fun("x y", file);
    EXPECT_EQ(fn_eval(formula, values), 10);
    send(formula, "delete");
    EXPECT_FALSE(get_t_fun("x", file));
    EXPECT_EQ(count(T_Fun), 0);
    fclose(file);
}

class Knot : public testing::Test
{
protected:
    Knot()
    {
        g_batch_mode = 1;
        std::filesystem::create_directory(directory);
        // The tube grows from 0.5 to 1.5.
        std::ofstream(directory + "torus_knot_parm_1.sp") << "3 3 1 1\n0 0.5 1\n1 1.5 1\n";
        EXPECT_TRUE(read("GEOMETRY; 1; 5; 2; 2; 2; 3; 2.0; 0.5;"));
    }
    ~Knot() override
    {
        send(knot, "delete");
        EXPECT_EQ(count(Chain) + count(Triang1d) + count(Time_Parm) + count(Function_Ruler), 0);
        std::filesystem::remove_all(directory);
    }
    bool read(const std::string &text)
    {
        std::ofstream(directory + "torus_knot.to") << text;
        return bool(send(knot, "read-data", directory.c_str()));
    }
    // The knot begins on the outer equator.
    static double outer_radius(const TIME_OBJECT *object, double time)
    {
        const TRIANG1D *line = send(object->geometry, "get-link-pre_obj", 0, time);
        return line->x[0];
    }

    const std::string directory = testing::TempDir() + "tasks" + std::to_string(getpid()) + "/";
    TIME_OBJECT *knot = send(Time_Object, "new-instance", "torus_knot");
};

TEST_F(Knot, ComputesEachFrameWithTheParametersOfItsTime)
{
    EXPECT_EQ(*knot->time, 0.25);
    for (double time : {0.0, 0.25, 1.0}) EXPECT_NEAR(outer_radius(knot, time), 2.5 + time, 1e-9);
    EXPECT_NEAR(Box(knot).max[0], 2.75, 1e-9);
    const TRIANG1D *line = send(knot->geometry, "get-link-pre_obj", 0, 0.0);
    ASSERT_EQ(line->number_of_points, 151);
    EXPECT_NEAR(std::hypot(line->x[150] - line->x[0], line->y[150], line->z[150]), 0, 1e-9);

    // Moving a ruler bends its curve at this time only.
    knot->time_parm->double_parm[0] = 3;
    send(knot->time_parm->double_ruler[0], "perform-action");
    EXPECT_NEAR(outer_radius(knot, 0.25), 3.75, 1e-9);
    EXPECT_NEAR(outer_radius(knot, 1), 3.5, 1e-9);
    EXPECT_EQ(*knot->time, 0.25);

    knot->time_parm->int_parm[0] = knot->time_parm->int_parm[1] = 0;
    EXPECT_EQ(reported([&] { send(knot->time_parm->int_ruler[0], "perform-action"); }),
              "time_object_compute_send: no torus knot for these winding numbers");
}

TEST_F(Knot, StepsThroughFramesAndInsertsOne)
{
    send(knot, "set-frame", -1);
    EXPECT_EQ(std::pair(knot->frame, *knot->time), std::pair(4, 1.0));
    send(knot, "set-time", 0.6);
    EXPECT_FALSE(send(knot, "is-on-frame") || send(knot, "is-on-step"));
    ASSERT_TRUE(send(knot, "insert-step-send"));
    EXPECT_EQ(std::pair(knot->frame, knot->num_of_frames), std::pair(3, 6));
    EXPECT_TRUE(send(knot, "is-on-frame") && send(knot, "is-on-step"));
    EXPECT_NEAR(outer_radius(knot, 0.6), 3.1, 1e-9);
}

TEST_F(Knot, SurvivesItsCopiesAndComesBackFromAFile)
{
    TIME_OBJECT *copy = send(knot, "hardcopy");
    send(copy, "list-free");
    send(copy, "delete");
    EXPECT_EQ(knot->time_parm->n_double, 2);

    send(knot, "make-tree-send");
    copy = nullptr;
    ASSERT_TRUE(write_object(directory + "stored", knot) &&
                read_object(directory + "stored", &copy));
    EXPECT_EQ(copy->tree->dynamic, reinterpret_cast<INSTANCE *>(copy->geometry));
    copy->time_parm->int_parm[1] = 5;
    send(copy->time_parm->int_ruler[1], "perform-action");
    const TRIANG1D *line = send(copy->geometry, "get-link-pre_obj", 0, 1.0);
    EXPECT_EQ(line->number_of_points, 211);
    EXPECT_NEAR(outer_radius(copy, 1), 3.5, 1e-9);
    send(copy, "delete");
}

TEST_F(Knot, StaysAsItWasAfterAWrongFile)
{
    const std::pair<std::string, std::string> cases[] = {
        {"", "g_read_task: error reading task string"},
        {"geometry;", "g_read_task: task geometry unknown"},
        {"NEWTON;", "g_read_task: task NEWTON not allowd"},
        {"GEOMETRY; first;", "get_frame_number: error in reading frame number"},
        {"GEOMETRY; 0; 4294967297;", "get_frame_number: error in reading num_of_frames"},
        {"GEOMETRY; 0; 2000000000;", "get_frame_number: error in reading num_of_frames"},
        {"GEOMETRY; 4; 3;", "get_frame_number: frame not in [0, num_of_frames]"},
        {"GEOMETRY; 0; 3; -1;", "time_parm_get_data: no number of integer parm"},
        {"GEOMETRY; 0; 3; 0; 999999999;", "time_parm_get_data: no number of double parm"},
        {"GEOMETRY; 0; 3; 2; 0; 1;",
         "integer parms\n" + std::string(20, ' ') + "last read number was i = 1"},
        {"GEOMETRY; 0; 3; 0; 1; 1e999;", "time_parm_get_data: not enough double parms"}};
    for (const auto &[text, message] : cases) {
        std::string told;
        told += printed(2, [&] { told = printed(1, [&] { EXPECT_FALSE(read(text)); }); });
        EXPECT_NE(told.find(message), told.npos) << told;
        EXPECT_EQ(knot->num_of_frames, 5);
        EXPECT_EQ(knot->time_parm->n_int, 2);
    }
    EXPECT_TRUE(read("GEOMETRY; 2; 2; 9; 2; 1;1;3;4;5;6;7;8;9; 4; 0;"));
    EXPECT_NEAR(outer_radius(knot, 1), 5.5, 1e-9);
    char variables[256];
    g_time_parm_get_var_list(knot->time_parm, variables);
    EXPECT_STREQ(variables, "t i j k l m n o p i0 a b");
}

TEST_F(Knot, DrawsItsStatesSideBySide)
{
    RecordingDevice device(G_GRID);
    *knot->time = 1.3;
    send(knot, "display");
    EXPECT_EQ(*knot->time, 1);
    const size_t lines = device.lines.size();
    ASSERT_GT(lines, 0u);
    MATRIX44 before, after;
    device->transform(G_MODE_GET, G_MATRIX_PROJECTION, before);
    send(knot, "multi-disp");
    EXPECT_EQ(device.lines.size(), 5 * lines);
    device->transform(G_MODE_GET, G_MATRIX_PROJECTION, after);
    EXPECT_EQ(memcmp(before, after, sizeof after), 0);
}

} // namespace
