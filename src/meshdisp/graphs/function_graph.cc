// The graph of a function over a 2d call-back mesh.
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/hp/hp_function.hh"

using namespace zl;
using namespace zl::display;

namespace
{

// Moves the points of an element onto the graph.
void draw_graph(GRAPHICDEVICE *dev, MESH_GRAPH &shown, const HELEMENT2D *element, double height)
{
    const int count = vertex_count(element);
    for (int i = 0; i < count; i++) shown.point[i][2] = height * shown.value[i];
    draw_polygon(dev, first(shown.point, count));
}

// action(element, MESH_GRAPH &), with the first component of the function or with its norm.
template <class Action> void walk_values(MeshFrame<GENMESH2D> &frame, bool as_norm, Action action)
{
    const int criteria = frame.has_lens() ? by_function | by_lens : by_function;
    if (as_norm)
        frame.walk<FunctionValues<norm, MESH_GRAPH>>(criteria, action);
    else
        frame.walk<FunctionValues<first_component, MESH_GRAPH>>(criteria, action);
}

} // namespace

/// Draws the graph of a scalar function, or of the first component of a vector, over x and y.
extern "C" void *genmesh2d_function_graph_disp()
{
    static double graph_height = 1;
    static ControlPanel panel("genmesh2d-function-graph",
                              {ruler("graph-height", graph_height), lens_box()});
    MeshFrame<GENMESH2D> frame(genmesh2d_function_graph_disp,
                               {"genmesh2d-graph: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    if (!frame.use_function("scalar", "default"))
        return frame.fail({"genmesh2d-graph: No function!", "f_hdata2d"});
    frame.show_with_lens(panel);
    walk_values(frame, false, [dev = frame.dev](HELEMENT2D *element, MESH_GRAPH &shown) {
        draw_graph(dev, shown, element, graph_height);
    });
    return frame.done();
}
ZL_METHOD(GenMesh2d, "function-graph-disp", genmesh2d_function_graph_disp, METHOD_UPDATES);

/// Draws the graph of a scalar function, or of the length of a vector. Leaves can be subsampled.
extern "C" void *hpmesh2d_function_graph_disp()
{
    static double graph_height = 1;
    static int subsamp_lev = 0;
    static ControlPanel panel("hpmesh2d-function-graph",
                              {ruler("graph-height", graph_height),
                               ruler("subsampling-level", subsamp_lev, {.min = 0, .max = 20}),
                               lens_box()});
    MeshFrame<GENMESH2D> frame(hpmesh2d_function_graph_disp,
                               {"hpmesh2d-graph: No hpmesh!", "hmesh"});
    if (!frame) return frame.done();
    const GENMESH_FDATA *f_data = frame.use_function("scalar", "default");
    if (!f_data) return frame.fail({"hpmesh2d-graph: No function!", "f_hdata2d"});
    frame.show_with_lens(panel);
    HpFunction function(frame.mesh, f_data, subsamp_lev);
    auto draw = [&, dev = frame.dev](HELEMENT2D *element, MESH_GRAPH &shown) {
        if (!function.subsamples(element)) return draw_graph(dev, shown, element, graph_height);
        const Corners corners = first(shown.point, vertex_count(element));
        function.subsample(element, corners, shown.value, [&](Triangle &part) {
            part.lift(graph_height);
            draw_polygon(dev, part.point);
        });
    };
    walk_values(frame, f_data->dimension_of_value > 1, draw);
    return frame.done();
}
ZL_METHOD(HPMesh2d, "function-graph-disp", hpmesh2d_function_graph_disp, METHOD_UPDATES);

/// Draws the graph of a scalar function, or of the length of a vector.
extern "C" void *mesh2d_function_graph_disp()
{
    static double graph_height = 1;
    static ControlPanel panel("mesh2d-function-graph", {ruler("graph-height", graph_height)});
    FrameOf<MESH2D> frame(mesh2d_function_graph_disp, {"mesh2d-graph: No mesh!", "mesh"});
    if (!frame) return frame.done();
    const GENMESH_FDATA *f_data = slot_function(frame.mesh, "scalar", "default");
    if (!f_data) return frame.fail({"mesh2d-graph: No function!", "f_data2d"});
    frame.show(panel);
    Evaluator function(f_data);
    for_each_element(frame.mesh, FILL_COORD, [&](HELEMENT2D *element) {
        MESH_GRAPH shown;
        corners_of(element, shown.point);
        function.scalars_at_vertices(element, vertex_count(element), shown.value);
        draw_graph(frame.dev, shown, element, graph_height);
    });
    return frame.done();
}
ZL_METHOD(Mesh2d, "function-graph-disp", mesh2d_function_graph_disp, METHOD_UPDATES);
