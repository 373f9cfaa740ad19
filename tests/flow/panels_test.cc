// The flow projects as the user meets them: their buttons start the runs, and he can stop long
// ones.
#include "flow/flows.hh"
#include "manager/desk.hh"
#include "manager/dialogs/wait_states.hh"
#include "mesh/reference_mesh.hh"
#include "scene/time/time_step.hh"

using namespace zl;
using namespace zl::test;

namespace
{

TEST_F(Desk, ADriftIsStartedFromThePanelAndCanBeAborted)
{
    ReferenceMesh square({.low = -1, .high = 1});
    const Made<SCENE> scene = send(Scene, "new-instance", "field");
    send(scene, "set-object", square.mesh);
    send(add_scene_behind(scene, "seed"), "set-object",
         Made<TRIANG1D>(polygon({{0.5, 0, 0}})).get());
    ASSERT_TRUE(g_project_use("mesh-move", 0));
    g_mm_trace_info.number_of_steps = 1000;

    // The box is clicked while the particle is on its way.
    bool has_clicked = false;
    square.add_function("rotation", 2, [&](const double *p, double time, double *v) {
        v[0] = -p[1], v[1] = p[0];
        if (time > 1 && !std::exchange(has_clicked, true)) control.click("abort");
    });
    control.later([&] { control.click("opt 1"); });
    control.later([&] {
        EXPECT_TRUE(control.shows("store suprop 1"));
        control.click("object move");
    });
    send(manager, "handle", scene.get());

    ASSERT_TRUE(g_has_superclass(scene->next_scene, TimeScene));
    auto *series =
        reinterpret_cast<TIMESTEP *>(reinterpret_cast<TIMESCENE *>(scene->next_scene)->dynamic);
    EXPECT_NEAR(time::last_step(series)->time, 1, 0.1);
    EXPECT_EQ(g_mm_trace_info.start_time, 0);
    EXPECT_FALSE(is_waiting());
    send(manager, "set-current-object", actor);
    g_project_unuse("mesh-move");
}

TEST_F(Desk, APolygonBecomesACloudOfTheStartTime)
{
    const Made<SCENE> scene = send(Scene, "new-instance", "empty");
    g_mm_trace_info.start_time = 0.75;
    const PARCLOUD *cloud = nullptr;
    control.later([&] { cloud = send(Made<TRIANG1D>(polygon({{1, 2, 3}})), "2cloud-time-send"); });
    send(manager, "handle", scene.get());
    ASSERT_EQ(static_cast<const void *>(scene->object), cloud);
    EXPECT_EQ(cloud->parameter, 0.75);
    EXPECT_EQ(cloud->refcount, 0);
}

} // namespace
