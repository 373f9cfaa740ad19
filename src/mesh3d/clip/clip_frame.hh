// The frame of the displays that draw on the clip plane g_mplane_parm. They do not walk the mesh:
// they send it "clip", and draw the polygons that come back.
#pragma once

#include <utility>

#include "mesh/functions/evaluator.hh"
#include "mesh3d/clip/surfaces.hh"
#include "meshdisp/frame/frame.hh"
#include "meshdisp/frame/polygons.hh"

namespace zl::display
{

class ClipFrame : public FrameOf<GENMESH3D>
{
public:
    // Shows the rulers of the plane.
    ClipFrame(void *(*display)(), const Complaint &no_receiver);

    // Without this the function is that of the slot "default".
    void use_function(const char *slot);

    // draw(CLIPM_SECTION &) for each polygon. The frame fails when the user breaks it off.
    template <class Draw> void clip(Draw draw)
    {
        send_clip([](CLIPM_SECTION *at) { (*static_cast<Draw *>(at->callback_data))(*at); }, &draw);
    }
    // The same without light, and with the line colour of each polygon its own. "clip" has drawn
    // the boundary when the first one comes.
    template <class Draw> void clip_unlit(Draw draw)
    {
        clip([&, is_first = true](CLIPM_SECTION &section) mutable {
            if (std::exchange(is_first, false)) unlit();
            const SavedAttribute<Vec3> line_color(dev, G_LINE_COLOR);
            draw(section);
        });
    }
    void send_clip(CLIPM_CALLBACK callback, void *data);

    static inline bool is_clipping = false; // "clip" is sent for a display

    GENMESH_FDATA *function = nullptr; // NULL when the mesh has none that can be evaluated
};

inline Corners corners_of(const CLIPM_SECTION &section)
{
    return first(section.points, section.count);
}

inline const double *coord_of(const CLIPM_SECTION &section, size_t corner)
{
    return section.coords + corner * section.element->descr->dimension_of_coord;
}

} // namespace zl::display
