// The function of an Fe3d on the sections of clip planes: colours, isolines and its graph.
#include <optional>

#include "fe/clip/clipping.hh"
#include "fe/clip/planes.hh"
#include "fe/display/face_painter.hh"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

extern "C" void *fe3d_clip_isoline_disp();

namespace
{

constexpr const char *bar_title = "fe3d-clip-isoline";

class IsolinePainter
{
public:
    IsolinePainter(Clipping &clipping, const CLIP_SECTION &first, bool select)
        : clipping(clipping),
          scale(first.data ? *static_cast<CLIP_ISOLINE_SCALE *>(first.data) : scal_isoline)
    {
        FE3D *function = clipping.function(1);
        if (!function) return;
        if (select)
            clipping.colorbar =
                send(Colorbar, "get-stdcolorbar", fe3d_clip_isoline_disp, bar_title);
        faces.emplace(clipping, function,
                      FacePainter::Scale{scale.min, scale.max, std::exp(scale.ln_distance), 0});
        if (select && clipping.colorbar)
            faces->style.selected = regular_lines(clipping.colorbar, clipping.is_wire());
    }

    // The graph rises into the side that is cut away. Where planes cross there is no room for it.
    int draw(const CLIP_SECTION &section)
    {
        if (!faces) return 0;
        const Vec3 up = -clipping.normal_at(section, section.point[0]);
        if (section.mode == G_CLIP_SINGLE)
            faces->rise = up * scale.height;
        else
            faces->shift = up * (0.01 * clipping.hover_scale());
        faces->style.shift = up * (0.001 * clipping.hover_scale());
        auto corner = [&](int i) {
            return FacePainter::Corner{section.point[i], section.coord[i]};
        };
        for (int i = 2; i <= section.n; i += 2)
            faces->isolines(section.element, corner(1), corner(i), corner(3));
        return 1;
    }

private:
    Clipping &clipping;
    const CLIP_ISOLINE_SCALE scale;
    std::optional<FacePainter> faces;
};

bool has_single_planes(const Frame &frame)
{
    return clipping_mode(frame) == G_CLIP_SINGLE;
}

// The two displays share their panel and their colour bar.
void *display_isolines(bool select, const char *refusal)
{
    static ControlPanel panel(
        "fe3d-clip-isoline",
        {bar_button(), degree_ruler(g_ref_degree),
         timed_ruler("graph height", scal_isoline.height, 0.5).active_when(has_single_planes),
         timed_ruler("ln(isoline distance)", scal_isoline.ln_distance, 0.5),
         timed_ruler("range of colormap", scal_isoline.range, 0.5, "isoline color"),
         timed_ruler("position of colormap", scal_isoline.position, 0, "isoline offset")});
    FrameOf<FE3D> frame(fe3d_clip_isoline_disp, refusal);
    if (!frame) return frame.done();
    if (select && frame.mesh->polynomial_order < 1)
        return frame.fail("You can't use the method clip-iso-select if polynomial order < 1");
    if (!frame.use_colorbar(bar_title)) return frame.fail();
    scal_isoline.min = frame.colorbar->min;
    scal_isoline.max = frame.colorbar->max;
    if (!has_single_planes(frame) && scal_isoline.height != 0) {
        scal_isoline.height = 0;
        panel.update();
    }
    panel.relabel(select ? "fe3d-clip-iso-select" : "fe3d-clip-isoline");
    frame.show(panel);
    return clip_with_planes(frame, select ? draw_clip_iso_select : draw_clip_isoline,
                            &scal_isoline);
}

} // namespace

int draw_clip_isoline(CLIP_SECTION *section, COLORBAR *)
{
    return Clipping::paint<IsolinePainter>(section, false);
}

int draw_clip_iso_select(CLIP_SECTION *section, COLORBAR *)
{
    return Clipping::paint<IsolinePainter>(section, true);
}

/// Shows the function, or the length of its vector, on the planes of the clipping mode: in
/// wire-frame mode by isolines, and otherwise by colours.
extern "C" void *fe3d_clip_isoline_disp()
{
    return display_isolines(false, "clip-isoline-disp : can't manage classes");
}
ZL_METHOD(Fe3d, "clip-isoline-disp", fe3d_clip_isoline_disp, METHOD_UPDATES);

/// Like "clip-isoline-disp", with the lines of the colour bar, which are drawn over the colours.
extern "C" void *fe3d_clip_iso_select_disp()
{
    return display_isolines(true, "clip-isoline-select-disp : can't manage classes");
}
ZL_METHOD(Fe3d, "clip-iso-select-disp", fe3d_clip_iso_select_disp, METHOD_UPDATES);
