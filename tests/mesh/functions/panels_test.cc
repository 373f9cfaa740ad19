// The panels that follow the displayed mesh, worked as a user would.
#include <fstream>

#include "manager/desk.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/functions/selector.hh"
#include "mesh/reference_mesh.hh"
#include "zolpa/projects/project.h"
#include "zolpa/scene/scene.h"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;
using namespace zl::test;

namespace
{

template <class Record> Record *named(const CLASS *isa, std::string_view name)
{
    INSTANCE *item = isa->first_instance;
    while (item && item->name != name) item = item->next;
    return reinterpret_cast<Record *>(item);
}

void *variable_of(const char *ruler)
{
    return g_vhdl_get_value_pointer(named<BAR1D>(Function_Ruler, ruler)->vhdl);
}

TEST_F(Desk, PanelsWorkOnTheMeshUntilItIsDeleted)
{
    ReferenceMesh square({.levels = 3});
    GENMESH_FDATA *heat = square.add_scalar("heat", [](const double *p) { return p[0]; });
    SCENE *scene = send(Scene, "new-instance", "scene");
    send(scene, "set-method", "no-disp");
    scene->object = reinterpret_cast<INSTANCE *>(square.mesh);
    send(HMesh2d, "hmesh-interactive-send");
    const GROUP *selector = named<GROUP>(Group, "genmesh-interface");
    const auto choose = [&](const char *shown, const char *label) {
        control.later([=, this] { control.click(shown); });
        control.later([=, this] { control.click(label); });
    };

    control.later([&] {
        EXPECT_TRUE(control.shows("RefHMesh2d: \"square\""));
        EXPECT_EQ(variable_of("level of interest"), &square.mesh->level_of_interest);
        EXPECT_EQ(square.mesh->level_of_interest, 3);
        EXPECT_EQ(variable_of("threshold"), &heat->threshold);
    });
    control.later([&] { // at the next time some meshes take all their functions anew
        F_HDATA2D again = *reinterpret_cast<F_HDATA2D *>(heat);
        again.name = const_cast<char *>("heat");
        renew_functions(square.mesh, [&] {
            send(square.mesh, "remove-function", "heat");
            send(square.mesh, "add-function", &again);
        });
        heat = square.mesh->f_data;
        EXPECT_STREQ(slot_function(square.mesh, "default")->name, "heat");
        EXPECT_EQ(variable_of("threshold"), &heat->threshold);
    });
    choose("none", "Function");
    control.later([&] {
        EXPECT_EQ(selector->pref_size[1], 3.75);
        EXPECT_EQ(variable_of("threshold"), &heat->threshold);
        EXPECT_STREQ(slot_function(square.mesh, "default")->name, "F(heat)");
        slot_function(square.mesh, "vector");
    });
    choose("default", "vector");
    control.later([&] { EXPECT_EQ(selector->pref_size[1], 2.75); });
    control.later([&] {
        send(square.mesh, "set-fsel-name", 4);
        EXPECT_STREQ(slot_function(square.mesh, "vector")->name, "X");
        send(square.mesh, "set-fsel-slot", 0);
        send(square.mesh, "remove-function", "heat");
        EXPECT_EQ(variable_of("threshold"), &function_named(square.mesh, "zero")->threshold);

        send(scene, "set-object", nullptr); // with the formula field on show
        EXPECT_EQ(square.mesh, nullptr);
        control.move(1, 1);
    });
    control.later([&] {
        EXPECT_EQ(g_pj_genmesh_current_object, nullptr);
        EXPECT_STREQ(selector->label, "GenMesh: no object");
        EXPECT_LT(selector->pref_size[1], 1e-10);
        EXPECT_EQ(variable_of("level of interest"), nullptr);
        EXPECT_EQ(variable_of("threshold"), nullptr);
    });
    send(manager, "handle", scene);
    EXPECT_TRUE(control.steps.empty());
    send(scene, "delete");
}

TEST_F(Desk, AButtonShowsAnotherFunctionOfAGrid)
{
    const std::string path = testing::TempDir() + "grid" + std::to_string(getpid());
    std::ofstream(path)
        << "0 1 2 2  0 heat 1 wind  2 2 1  0 0 0 1 2  0 1 0 1 2  1 0 0 1 2  1 1 0 1 2";
    GENMESH3D *mesh = send(Mesh3d, "read-ascii-fdiff", "grid", path.c_str());
    ASSERT_TRUE(mesh);
    int frames = 0, frames_before = 0;
    display = [&] { frames++; };
    control.later([&] {
        frames_before = frames;
        control.click("wind");
    });
    control.later([&] {
        EXPECT_GT(frames, frames_before);
        EXPECT_STREQ(slot_function(mesh, "default")->name, "wind");
        EXPECT_STREQ(mesh->f_data->name, "wind");
        EXPECT_STREQ(mesh->f_data->next->name, "heat");
    });
    show();
    send(mesh, "delete");
    remove(path.c_str());
}

} // namespace
