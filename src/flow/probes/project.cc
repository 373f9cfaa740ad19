// The project "probe": its panel. The methods that it adds stand in the files beside this one.
#include "projects/project.hh"
#include "flow/common/panels.hh"
#include "flow/probes/sampling.hh"

using namespace zl;

constexpr int default_fineness = 20;

int g_probe_fineness = default_fineness;

const char probe_help[] = "Values of the function on the current object:\n"
                          "point-probe: at the points that you click\n"
                          "line-probe: along a line between two clicks\n"
                          "curve-probe: along the polygon in a scene behind\n"
                          "integrate over plane: the flux through a plane, for solids\n"
                          "fineness: the number of points on a line";

static ITEM *panel()
{
    const auto button = [](const char *name, const char *method, double width) -> ITEM * {
        return new_item(Button, I_Name, name, I_Method, method, I_FillMode, 2, I_RSizeX, width,
                        I_SizeY, 1.0, I_End);
    };
    ITEM *fineness =
        new_item(Ruler, I_Name, "fineness", I_Var, &g_probe_fineness, dfInt, I_MinMax, 2.0, 1000.0,
                 I_Scale, 10.0, I_Offset, 0.0, I_FillMode, 2, I_RSizeX, 1.0, I_SizeY, 1.0, I_End);
    return flow::filled(new_item(Group, I_Name, "project probe", I_FillMode, 6, I_Border,
                                 flow::titled, I_Size, 12.0, 4.25, I_HelpText, probe_help, I_End),
                        {button("integrate over plane", "integrate-plane-send", 1),
                         button("point-probe", "point-probe-send", 1.0 / 3),
                         button("line-probe", "line-probe-send", 1.0 / 3),
                         button("curve-probe", "curve-probe-send", 1.0 / 3), fineness});
}

ZL_PROJECT("probe", project_probe_setup, offered)
{
    g_probe_fineness = default_fineness;
    // The methods of Mesh2d and Mesh3d serve all call-back meshes.
    project.method(HMesh2d, "point-probe-send", method_entry<mesh2d_point_probe_send>,
                   METHOD_UPDATES);
    project.method(HMesh2d, "line-probe-send", method_entry<mesh2d_line_probe_send>,
                   METHOD_UPDATES);
    project.method(HMesh2d, "probe", method_entry<mesh2d_probe>, METHOD_UPDATES);
    project.method(HMesh2d, "evaluate-abs", method_entry<mesh2d_evaluate_abs>, METHOD_UPDATES);
    project.method(HMesh2d, "show-picked-point", method_entry<mesh2d_show_picked_point>,
                   METHOD_UPDATES);
    project.method(HMesh3d, "point-probe-send", method_entry<mesh3d_point_probe_send>,
                   METHOD_UPDATES);
    project.method(HMesh3d, "line-probe-send", method_entry<mesh3d_line_probe_send>,
                   METHOD_UPDATES);
    project.method(HMesh3d, "probe", method_entry<mesh3d_probe>, METHOD_UPDATES);
    project.method(HMesh3d, "evaluate-abs", method_entry<mesh3d_evaluate_abs>, METHOD_UPDATES);
    project.method(HMesh3d, "show-picked-point", method_entry<mesh3d_show_picked_point>,
                   METHOD_UPDATES);
    project.item(panel, flow::option_page);
}
