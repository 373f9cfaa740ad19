// A 3d call-back mesh as a half-transparent volume: every element is drawn as a splat, in the order
// in which the mesh delivers them. That should be from back to front.
#include <array>

#include "colorbar/core/controls.hh"
#include "kernel/objects/free_hook.hh"
#include "mesh/core/extent.hh"
#include "mesh3d/faces.hh"
#include "mesh3d/volume/splat_painter.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;

namespace
{

SplatStyle chosen;
int zbuff = 0, shape_cache = 0, polymerge = 1, display_unsorted = 0;

const BUTTON_LABEL splat_type_labels[] = {{point_splat, "point"},
                                          {outline_splat, "outline"},
                                          {voxel_splat, "voxel"},
                                          {element_splat, "element"},
                                          {0, nullptr}};

std::vector<Control> panel_rows()
{
    const auto splat_type = [] {
        return controls::choice(ComboButton, "splat-type", splat_type_labels, chosen.type,
                                GenMesh3d, "vol-set-splat-type");
    };
    const Range factor = {.min = 0, .max = 1e37, .step = 0.1};
    return {checkbox("z-buffer", zbuff, 0.5).named("zbuff"),
            checkbox("shape-cache", shape_cache, 0.5),
            custom(splat_type, 0.5),
            checkbox("fctcolors", chosen.function_colors, 0.5),
            checkbox("cbnormals", chosen.alpha_normals, 0.5),
            checkbox("poly-merge", polymerge, 0.5),
            ruler("depth offset", chosen.depth_offset, {.scale = 0.1, .step = 0.1})
                .named("depth-offset"),
            ruler("depth scale", chosen.depth_scale, factor).logarithmic().named("depth-scale"),
            ruler("splat scale", chosen.splat_scale, factor).logarithmic().named("splat-scale"),
            bar_button(1, "get-rgbashadingbutton")};
}

bool can_sort(GENMESH3D *mesh)
{
    return mesh->access_capability & MESH_ACCESS_SORTED &&
           send(mesh, "find-method", "set-sort-matrix");
}

bool user_accepts_unsorted(const Frame &frame)
{
    static ITEM *box;
    if (!box && frame.shows_panels())
        watch(box, new_item(Checkbox, I_Name, "unsort-volume", I_Label, "unsorted volume", I_SizeX,
                            6.0, I_Var, &display_unsorted, I_End));
    frame.show_shared(box);
    return display_unsorted;
}

// What this frame can show of the user's choice.
SplatType splat_type_for(const Frame &frame)
{
    if (frame.is_wire()) return point_splat;
    if (chosen.type != voxel_splat && chosen.type != element_splat) return chosen.type;
    if (chosen.alpha_normals) return outline_splat;
    if (frame.quality() >= 0.99) return chosen.type;
    frame.admit_low_quality();
    return outline_splat;
}

void prepare_device(Frame &frame, const SplatStyle &style)
{
    if (!zbuff) frame.change(G_ZBUFFER, 0);
    if (style.type != point_splat && !style.alpha_normals) frame.unlit();
    frame.keep<SUPROP_DEV>(G_PATCH_SUPROP); // with it the colour of patches that name none
    if (style.function_colors)
        frame.at_end([dev = frame.dev] {
            const VEC4 black = {0, 0, 0, 1};
            dev->patch_color4(black);
        });
}

// The tints at the vertices of the last element of each depth.
class VertexTints
{
public:
    VertexTints(const GENMESH_FDATA *data, const COLORBAR *bar, int max_depth)
        : function(data), bar(bar), rows(max_depth + 1)
    {
        context.f_data = const_cast<GENMESH_FDATA *>(data);
    }

    void project_data(HELEMENT3D *element, int depth)
    {
        const Tint *above = depth > 0 ? at(depth - 1) : nullptr;
        Tint *row = rows[depth].data();
        const RefinedVertices refined(by_function | by_geometry, element, context, above);
        for (int i = 0; i < vertex_count(element); i++) {
            const Inherited from = refined[i];
            if (from.look)
                row[i] = from_parent(above, element->vinh[i]);
            else if (from.value && function.dimension() < 2)
                row[i] = tint_of(from_parent(above, element->vinh[i]).value);
            else
                row[i] = tint_of(function.scalar_at_vertex(element, i));
        }
    }
    const Tint *at(int depth) const { return rows[depth].data(); }

private:
    Tint tint_of(double value) const
    {
        VEC4 rgba;
        g_get_rgba_for_value(bar, value, rgba);
        return {value, rgba, rgba[3]};
    }

    GENMESH_GENERAL context = {};
    Evaluator function;
    const COLORBAR *bar;
    std::vector<std::array<Tint, MESH3D_MAX_VERTEX>> rows;
};

void volume_traverse(FrameOf<GENMESH3D> &frame, const GENMESH_FDATA *function, bool with_colors,
                     SplatShapes &shapes, SplatPainter &painter)
{
    const int max_depth = depth_of_interest(frame.mesh);
    const auto tints =
        with_colors ? std::make_unique<VertexTints>(function, frame.colorbar, max_depth) : nullptr;
    const auto test = [&](HELEMENT3D *element, int depth) {
        if (!fits_buffers(element)) return MESH_SKIP;
        if (tints) tints->project_data(element, depth);
        return stands_for_descendants(function, element) ? MESH_ACT : MESH_DESCEND;
    };
    const auto draw = [&](HELEMENT3D *element, int depth) {
        if (const auto [shape, scale] = shapes.of(element); shape)
            painter.draw_shape(*shape, scale, element, tints ? tints->at(depth) : nullptr);
    };
    traverse(frame.mesh, max_depth, function ? display_fill : FILL_COORD, test, draw);
}

void draw_volume(FrameOf<GENMESH3D> &frame, bool is_sorted)
{
    MATRIX44 to_screen;
    g_matrix44_set_identity(to_screen);
    frame.dev->transform(G_MODE_GET, G_MATRIX_COMBINED, to_screen);
    if (is_sorted && use_access_mode(frame, MESH_ACCESS_SORTED))
        send(frame.mesh, "set-sort-matrix", &to_screen[0]);

    SplatStyle style = chosen;
    style.type = splat_type_for(frame);
    prepare_device(frame, style);
    const bool follows_function = (style.function_colors || style.alpha_normals) &&
                                  style.type != point_splat && style.type != numbered_splat;
    const GENMESH_FDATA *function = nullptr;
    if (follows_function) {
        if (frame.colorbar) send(frame.colorbar, "display");
        function = slot_function(frame.mesh, "scalar", "default");
    }
    if (!function || !frame.colorbar || function->dimension_of_value < 1) style.function_colors = 0;
    if (!style.function_colors) style.alpha_normals = 0;

    SplatShapes shapes({style.type, shape_cache != 0, polymerge != 0, style.alpha_normals != 0},
                       to_screen);
    SplatPainter painter(frame, style);
    if (follows_function && !(frame.colorbar && function))
        fprintf(stderr, "genmesh3d_volume_disp: no %s\n",
                frame.colorbar ? "function selected" : "colorbar");
    else
        volume_traverse(frame, function, style.function_colors, shapes, painter);
    fprintf(stderr, "%u shape%s\n%u patches, %u triangles\n", shapes.made,
            shapes.made == 1 ? "" : "s", painter.patches, painter.triangles);
}

} // namespace

/// Shows the mesh as a half-transparent volume: white, or with "fctcolors" in the colours and
/// opacities of a scalar function. A mesh that can sort its elements by depth offers
/// MESH_ACCESS_SORTED and answers "set-sort-matrix" (MATRIX44). Any other gets its ordinary
/// "display", with the result NULL, until the user switches "unsorted volume" on.
extern "C" void *genmesh3d_volume_disp()
{
    static ControlPanel panel("volume-disp", panel_rows());
    FrameOf<GENMESH3D> frame(genmesh3d_volume_disp, "");
    if (!frame) return frame.done();
    const bool is_sorted = can_sort(frame.mesh);
    if (!is_sorted && !user_accepts_unsorted(frame)) {
        send(frame.mesh, "display");
        return frame.fail();
    }
    frame.colorbar = send(Colorbar, "get-stdcolorbar",
                          reinterpret_cast<void *>(genmesh3d_volume_disp), "GenMesh3d-volume");
    frame.show(panel);
    if (frame.quality() < 0.5) {
        frame.admit_low_quality();
        send(frame.mesh, "display");
    } else {
        draw_volume(frame, is_sorted);
    }
    return frame.done();
}
ZL_METHOD(GenMesh3d, "volume-disp", genmesh3d_volume_disp, METHOD_UPDATES);

/// Sent to the class: chooses the splats of "volume-disp". 0 is a ball, 1 the outline of the
/// element, 2 its footprint with the opacity of each point, 4 the same with the colour of each
/// point, and 3 the numbered polygons of the footprint.
extern "C" void *genmesh3d_vol_set_splat_type(int type)
{
    Self<CLASS> self(on_class);
    if (!self || type < point_splat || type > element_splat) return self.fail("");
    chosen.type = SplatType(type);
    return self.done();
}
ZL_METHOD(GenMesh3d, "vol-set-splat-type", genmesh3d_vol_set_splat_type, 0);
