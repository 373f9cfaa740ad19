// The clip displays that show the tetrahedra themselves: cut by planes or by a ball, and coloured
// by their size.
#include <utility>

#include "colorbar/color_map.hh"
#include "fe/clip/clipping.hh"
#include "fe/clip/planes.hh"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

VEC4 ball_parm;

namespace
{

double ball(double x, double y, double z, void *parameters)
{
    const auto *p = static_cast<const double *>(parameters);
    const Vec3 from_centre = Vec3(x, y, z) - p;
    const double square = dot(from_centre, from_centre);
    return (p[3] < 0 ? -square : square) - p[3];
}

struct {
    double range = 0.5, position = 0, min = 0, max = 1;
} scal_degfine;

double size_of(const TRIANG3D *mesh, int e)
{
    return std::log(6 * std::abs(signed_volume(corners_of(mesh, e))));
}

// The first picture shows the sizes of its mesh, unless the bar has been set up for others.
void fit_range(COLORBAR *bar, TRIANG3D *mesh)
{
    static bool is_done = false;
    if (std::exchange(is_done, true) || bar->min != 0 || bar->max != 1) return;
    if (!triang::is_readable(mesh)) return;
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const double size = size_of(mesh, e);
        if (!std::isfinite(size)) continue;
        low = std::min(low, size);
        high = std::max(high, size);
    }
    if (low <= high) send(bar, "setup", CB_MIN_MAX, low - 0.1, high + 0.1, CB_END);
}

// Where several planes cross in a wire frame, dark patches hide the lines behind them.
class SizePainter
{
public:
    SizePainter(Clipping &clipping, const CLIP_SECTION &first)
        : clipping(clipping), dev(clipping.dev), colors(clipping.colorbar),
          is_wire(clipping.is_wire())
    {
        clipping.unlit();
        clipping.keep_line_color();
        if (!is_wire || first.mode == G_CLIP_SINGLE) return;
        send(dev, "set-grid-patch", G_PATCH);
        clipping.at_end([dev = dev] { send(dev, "set-grid-patch", G_GRID); });
    }

    int draw(CLIP_SECTION &section)
    {
        if (is_wire && dev->grid_patch != G_GRID)
            fill_polygon(dev, polygon_of(section), {0.015, 0.015, 0.06});
        if (section.mode != G_CLIP_SINGLE) {
            const Vec3 lift =
                -0.003 * clipping.hover_scale() * clipping.normal_at(section, section.point[0]);
            for (int i = 1; i <= section.n; i++)
                (lift + section.point[i]).copy_to(section.point[i]);
        }
        const Vec3 color = colors(size_of(section.mesh, section.element));
        if (is_wire)
            outline_section(dev, section, color);
        else
            fill_polygon(dev, polygon_of(section), color);
        return 1;
    }

private:
    Clipping &clipping;
    GRAPHICDEVICE *dev;
    const ColorMap colors;
    const bool is_wire;
};

} // namespace

int draw_clip_deg_fine(CLIP_SECTION *section, COLORBAR *)
{
    return Clipping::paint<SizePainter>(section);
}

/// Shows the solid cut open by the planes of the clipping mode.
extern "C" void *triang3d_clip_plane_disp()
{
    Frame frame(triang3d_clip_plane_disp, "clip-plane-disp : can't manage classes");
    if (!frame) return frame.done();
    frame.use_colorbar("triang3d-clip-plane", false);
    current_funct = plane;
    current_parm = g_plane_parm;
    return clip_with_planes(frame, nullptr, nullptr);
}
ZL_METHOD(Triang3d, "clip-plane-disp", triang3d_clip_plane_disp, METHOD_UPDATES);

/// Shows what lies outside the ball `ball_parm`, or inside it.
extern "C" void *triang3d_clip_ball_disp()
{
    static ControlPanel panel("triang3d-clip-ball", {timed_ruler("center x", ball_parm[0]),
                                                     timed_ruler("center y", ball_parm[1]),
                                                     timed_ruler("center z", ball_parm[2]),
                                                     timed_ruler("radius", ball_parm[3])});
    Frame frame(triang3d_clip_ball_disp, "clip-ball-disp : can't manage classes");
    if (!frame) return frame.done();
    frame.use_colorbar("triang3d-clip-ball", false);
    set_up_planes();
    frame.show(panel);
    current_funct = ball;
    current_parm = ball_parm;
    if (!send(frame.object, "clip", ball, ball_parm, nullptr, nullptr, clipping_mode(frame),
              frame.colorbar))
        return frame.fail();
    return frame.done();
}
ZL_METHOD(Triang3d, "clip-ball-disp", triang3d_clip_ball_disp, METHOD_UPDATES);

/// Colours each section by the logarithm of six times the volume of its tetrahedron.
extern "C" void *triang3d_clip_deg_fine_disp()
{
    static ControlPanel panel(
        "fe3d-clip-deg-fine",
        {bar_button(), timed_ruler("range of colormap", scal_degfine.range, 0.5, "deg-fine color"),
         timed_ruler("position of colormap", scal_degfine.position, 0, "deg-fine offset")});
    FrameOf<TRIANG3D> frame(triang3d_clip_deg_fine_disp,
                            "clip-deg-fine-disp : can't manage classes");
    if (!frame || !frame.use_colorbar("triang3d-clip-deg-fine")) return frame.fail();
    fit_range(frame.colorbar, frame.mesh);
    frame.show(panel);
    scal_degfine.min = frame.colorbar->min;
    scal_degfine.max = frame.colorbar->max;
    return clip_with_planes(frame, draw_clip_deg_fine, &scal_degfine);
}
ZL_METHOD(Triang3d, "clip-deg-fine-disp", triang3d_clip_deg_fine_disp, METHOD_UPDATES);

/// Returns what "clip-plane-disp" or "clip-ball-disp", whichever was drawn last, leaves of the
/// solid, as a new `Triang3d` that the caller owns. Before either there is none: NULL.
extern "C" void *triang3d_fix_clip_send()
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("fix-clip-send : can't manage classes");
    if (!current_funct) return self.fail("fix-clip-send : no clip plane or ball has been shown");
    return self.done(send(self, "fix-clip", current_funct, current_parm));
}
ZL_METHOD(Triang3d, "fix-clip-send", triang3d_fix_clip_send, METHOD_UPDATES);
