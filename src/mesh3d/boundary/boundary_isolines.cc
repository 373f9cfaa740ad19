// A function on the boundary of a 3d call-back mesh, by its colours and its isolines.
#include "mesh3d/boundary/boundary_walk.hh"
#include "meshdisp/frame/value_painter.hh"

using namespace zl;
using namespace zl::display;

namespace
{

// Hierarchical and flat meshes each have their own.
struct Settings {
    double offset = 0; // by which selected isolines are lifted off the face
    int modulate_mode = 0;
} hierarchy, flat;
double lens_factor = 0;

std::vector<Control> controls(Settings &settings, bool select)
{
    const bool has_lens = &settings == &hierarchy;
    const auto lens_in_wire_mode = [](const Frame &frame) {
        return with_lens(frame) && frame.is_wire();
    };
    std::vector<Control> rows = {bar_button()};
    if (has_lens) rows.push_back(lens_box());
    rows.push_back(
        checkbox("Texture with Lightmodell", settings.modulate_mode).when(in_texture_mode));
    if (select)
        rows.push_back(ruler("offset", settings.offset, {.scale = 0.01}).active_when(with_patches));
    if (has_lens)
        rows.push_back(ruler("lens factor", lens_factor, {.min = 0}).when(lens_in_wire_mode));
    return rows;
}

class FacePainter
{
public:
    FacePainter(Frame &frame, const Settings &settings, bool select, double distance_factor = 1)
        : painter(frame, settings.modulate_mode), style{.even = EvenLevels(
                                                            isoline_distance(frame.colorbar) *
                                                            distance_factor),
                                                        .outlines_plateaus = true,
                                                        .lift = settings.offset}
    {
        if (select)
            style.selected = selected_values(painter.bar, [&](int, double value) {
                return painter.is_wire ? painter.colors(value) : Vec3(0.3, 0.3, 0.3);
            });
    }

    // Without `colors` they are looked up.
    template <class Points>
    void draw(HELEMENT3D *element, const Points &points, const double *vertex_values,
              const VEC3 *colors = nullptr) const
    {
        for_each_outward_face(element, [&](Face face, int) {
            MESH_COLORED_VALUES shown;
            const Corners corners = gather(face, points, shown.point);
            const double *values = gather_values(face, vertex_values, shown.value);
            if (colors)
                draw_colored_patch(painter.dev, corners, gather(face, colors, shown.color).data());
            else if (!painter.is_wire)
                painter.fill(corners, values);
            painter.isolines(corners, values, style);
        });
    }

private:
    const ValuePainter painter;
    IsolineStyle style;
};

const char *title(bool select)
{
    return select ? "bnd-isoline-select-disp" : "bnd-isoline-disp";
}

const char *no_function(bool select)
{
    return select ? "bnd-isoline-select: No function!" : "bnd-isoline: No function!";
}

void *isolines(MeshFrame<GENMESH3D> &frame, ControlPanel &panel, bool select)
{
    if (!frame) return frame.done();
    const bool has_any = frame.mesh->f_data || !selects_nothing(as_genmesh(frame.mesh));
    if (!frame.use_function("scalar", "vector", "default") || !has_any)
        return frame.fail({no_function(select), "f_hdata3d"});
    if (!frame.use_colorbar(title(select))) return frame.fail();
    show_boundary_panel(frame, panel);
    const FacePainter painter(frame, hierarchy, select, frame.has_lens() ? exp(-lens_factor) : 1);
    const bool has_colors = frame.dev->grid_patch == G_PATCH;
    const bool is_whole = walk_boundary(frame, ColoredValues<HELEMENT3D>(frame.context),
                                        [&](HELEMENT3D *element, MESH_COLORED_VALUES &shown) {
                                            painter.draw(element, shown.point, shown.value,
                                                         has_colors ? shown.color : nullptr);
                                        });
    return is_whole ? frame.done() : frame.fail();
}

void *isolines(FrameOf<MESH3D> &frame, ControlPanel &panel, bool select)
{
    if (!frame) return frame.done();
    const GENMESH_FDATA *shown = selected_or_newest(frame.mesh, "scalar", "vector");
    if (!shown) return frame.fail({no_function(select), "f_data3d"});
    if (!frame.use_colorbar(title(select))) return frame.fail();
    frame.show(panel);
    const FacePainter painter(frame, flat, select);
    Evaluator function(shown);
    const bool has_elements = walk_flat_boundary(frame, [&](HELEMENT3D *element) {
        double values[MESH3D_MAX_VERTEX];
        function.scalars_at_vertices(element, vertex_count(element), values);
        painter.draw(element, element->vertex, values);
    });
    if (!has_elements) error("isolines: no first element!\n");
    return frame.done();
}

} // namespace

/// Shows a scalar function, or the length of a vector, on the boundary: in wire-frame mode by
/// isolines at the multiples of the colour bar's line distance, and otherwise by colours. Returns
/// NULL when the user breaks the drawing off.
extern "C" void *genmesh3d_bnd_isoline_disp()
{
    static ControlPanel panel("bnd-isoline", controls(hierarchy, false), "hmesh3d-bnd-isoline");
    MeshFrame<GENMESH3D> frame(genmesh3d_bnd_isoline_disp, {"bnd-isoline: No genmesh!", "hmesh"});
    return isolines(frame, panel, false);
}
ZL_METHOD(GenMesh3d, "bnd-isoline-disp", genmesh3d_bnd_isoline_disp, METHOD_UPDATES);

/// Draws on the boundary the isolines of the values that are selected in the colour bar: grey over
/// the colours, and in wire-frame mode in their own.
extern "C" void *genmesh3d_bnd_isoline_select_disp()
{
    static ControlPanel panel("bnd-isoline-select", controls(hierarchy, true),
                              "hmesh3d-bnd-isoline");
    MeshFrame<GENMESH3D> frame(genmesh3d_bnd_isoline_select_disp,
                               {"bnd-isoline-select: No hmesh!", "hmesh"});
    return isolines(frame, panel, true);
}
ZL_METHOD(GenMesh3d, "bnd-isoline-select-disp", genmesh3d_bnd_isoline_select_disp, METHOD_UPDATES);

/// As for GenMesh3d, but without a lens. Until a function is selected it shows the one that was
/// added last.
extern "C" void *mesh3d_bnd_isoline_disp()
{
    static ControlPanel panel("bnd-isoline", controls(flat, false), "mesh3d-bnd-isoline");
    FrameOf<MESH3D> frame(mesh3d_bnd_isoline_disp, {"bnd-isoline: No mesh!", "mesh"});
    return isolines(frame, panel, false);
}
ZL_METHOD(Mesh3d, "bnd-isoline-disp", mesh3d_bnd_isoline_disp, METHOD_UPDATES);

/// As for GenMesh3d, but without a lens. Until a function is selected it shows the one that was
/// added last.
extern "C" void *mesh3d_bnd_isoline_select_disp()
{
    static ControlPanel panel("bnd-isoline-select", controls(flat, true), "mesh3d-bnd-isoline");
    FrameOf<MESH3D> frame(mesh3d_bnd_isoline_select_disp, {"bnd-isoline-select: No mesh!", "mesh"});
    return isolines(frame, panel, true);
}
ZL_METHOD(Mesh3d, "bnd-isoline-select-disp", mesh3d_bnd_isoline_select_disp, METHOD_UPDATES);
