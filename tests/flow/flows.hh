// What the tests of the flow tools share: a graphic device without a manager, the projects, and
// parameters that are as before after each test.
#pragma once

#include <cmath>
#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "flow/common/runs.hh"
#include "objects.hh"
#include "printed.hh"
#include "triang/storage/triang_point.hh"
#include "zolpa/flow.h"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"

namespace zl::test
{

using flow::Made;

inline Vec3 turned(const Vec3 &p, double angle)
{
    const double c = std::cos(angle), s = std::sin(angle);
    return {c * p[0] - s * p[1], s * p[0] + c * p[1], p[2]};
}

inline Reply polygon(const std::vector<Vec3> &points)
{
    TRIANG1D *line = flow::new_path(Triang1d, "polygon", int(points.size()) - 1);
    for (const Vec3 &point : points) {
        const int i = line->number_of_points++;
        line->x[i] = point[0], line->y[i] = point[1], line->z[i] = point[2];
    }
    return Reply(line);
}

template <class Line> Vec3 last_point(const Line *line)
{
    return point_at(line, line->number_of_points - 1);
}

class Flows : public testing::Test
{
protected:
    Flows()
    {
        g_batch_mode = 1;
        for (const char *project : {"magnet", "mesh-move", "move-trace"}) g_project_use(project, 1);
        traces = g_mm_trace_info;
        lines = g_magnet_line_info;
    }
    ~Flows() override
    {
        g_mm_trace_info = traces;
        g_magnet_line_info = lines;
        scene = {};
        for (CLASS *isa :
             {Scene, TimeScene, TimeStep, Trace, StreakLine, Fieldline, Triang1d, Cloud})
            EXPECT_EQ(count(isa), 0) << isa->name;
    }

    // `scene` shows the field, and the one behind it the other object.
    void show(void *field, void *other = nullptr, CLASS *isa = Scene)
    {
        scene = send(isa, "new-instance", "field");
        send(scene, isa == Scene ? "set-object" : "set-dynamic", field);
        if (other) send(add_scene_behind(scene, "other"), "set-object", other);
    }

    // What has been put right behind the scene.
    template <class Record> Record *placed() const
    {
        EXPECT_TRUE(g_has_superclass(scene->next_scene, TimeScene));
        return reinterpret_cast<Record *>(
            reinterpret_cast<TIMESCENE *>(scene->next_scene)->dynamic);
    }

    // All that a message to the scene prints.
    std::string run(const char *method)
    {
        std::string errors;
        const std::string output =
            printed(1, [&] { errors = printed(2, [&] { answer = send(scene, method); }); });
        return output + errors;
    }

    RecordingDevice device{G_GRID};
    Made<SCENE> scene;
    void *answer = nullptr;

private:
    MM_TRACE_INFO traces;
    MAGNET_LINE_INFO lines;
};

} // namespace zl::test

#define EXPECT_AT(point, expected, tolerance)                                                      \
    EXPECT_LT(length(Vec3(point) - Vec3(expected)), tolerance)
#define EXPECT_SAYS(text, part) EXPECT_PRED_FORMAT2(testing::IsSubstring, part, text)
