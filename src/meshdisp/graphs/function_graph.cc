// The graph of a function over a 2d call-back mesh.
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/hp/hp_function.hh"

using namespace zl;
using namespace zl::display;

namespace
{

void draw_graph(GRAPHICDEVICE *dev, const HELEMENT2D *element, const double *values, double height)
{
    VEC3 lifted[MESH3D_MAX_VERTEX];
    const Corners corners = corners_of(element, lifted);
    for (size_t i = 0; i < corners.size(); i++) lifted[i][2] = height * values[i];
    draw_polygon(dev, corners);
}

// action(element, MESH_VALUES &), with the first component of the function or with its norm.
template <class Action> void walk_values(MeshFrame<GENMESH2D> &frame, bool as_norm, Action action)
{
    if (frame.has_lens())
        frame.walk<MESH_VALUES>(as_norm ? hm2_vec2scal_fct_lens_projection
                                        : hm2_scalar_fct_lens_projection,
                                hm2_fct_lens_test_if_proceed, action);
    else
        frame.walk<MESH_VALUES>(as_norm ? hm2_vec2scal_fct_simpl_projection
                                        : hm2_scalar_fct_simpl_projection,
                                hm2_fct_simpl_test_if_proceed, action);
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
    walk_values(frame, false, [dev = frame.dev](HELEMENT2D *element, MESH_VALUES &shown) {
        draw_graph(dev, element, shown.value, graph_height);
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
    auto draw = [&, dev = frame.dev](HELEMENT2D *element, MESH_VALUES &shown) {
        if (!function.subsamples(element))
            return draw_graph(dev, element, shown.value, graph_height);
        VEC3 corners[MESH3D_MAX_VERTEX];
        function.subsample(element, corners_of(element, corners), shown.value, [&](Triangle &part) {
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
        double values[MESH3D_MAX_VERTEX];
        function.scalars_at_vertices(element, vertex_count(element), values);
        draw_graph(frame.dev, element, values, graph_height);
    });
    return frame.done();
}
ZL_METHOD(Mesh2d, "function-graph-disp", mesh2d_function_graph_disp, METHOD_UPDATES);
