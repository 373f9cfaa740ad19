// The project "mesh-move": the parameters of traces and drifting objects in call-back meshes, and
// their panel.
#include "projects/project.hh"
#include "flow/common/panels.hh"
#include "zolpa/flow/traces.h"

using namespace zl;
using namespace zl::flow;

constexpr MM_TRACE_INFO defaults = [] {
    MM_TRACE_INFO info = {};
    info.step_size = 0.05;
    info.error_indicator = info.object_refine = 0.0001;
    info.end_time = 2.5;
    info.scheme = G_SCHEME_ADAPTIVE;
    info.steps = info.number_of_steps = 5;
    return info;
}();

MM_TRACE_INFO g_mm_trace_info = defaults;

static ITEM *panel()
{
    MM_TRACE_INFO &info = g_mm_trace_info;
    ITEM *parameters =
        section("integration parametres", titled, 4,
                {ruler("start time", info.start_time, -1000),
                 ruler("end time", info.end_time, -1000), steps_ruler(info.number_of_steps)});
    ITEM *methods = section("integration methods", titled, 3,
                            {sized(button("point move", "trace-send"), 0.5, 0.5),
                             sized(button("object move", "first-hmmoving"), 0.5, 0.5),
                             sized(ruler("object refine %", info.object_refine, 0), 1, 0.5)});
    return filled(new_item(Group, I_Name, "moving and tracing on meshes", I_Border, titled, I_Size,
                           12.0, 12.25, I_End),
                  {without_redraw(parameters), methods,
                   scheme_section(info.scheme, info.step_size, info.error_indicator)});
}

ZL_PROJECT("mesh-move", project_mesh_move_setup, offered)
{
    g_mm_trace_info = defaults;
    project.needs("disp-style");
    project.item(panel, option_page);
}
