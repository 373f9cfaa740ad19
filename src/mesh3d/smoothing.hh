// The choice that boundary and level surface offer: flat patches, or the way through the current
// SurfMesh, which shades smoothly and can close cracks, mollify and clip.
#pragma once

#include "meshdisp/frame/controls.hh"
#include "zolpa/mesh/surfmesh.h"

namespace zl::display
{

struct Smoothing {
    int flat = 1;
    int mollify = 0;
    int do_post_process = 1;

    // Two lines of a panel.
    std::vector<Control> controls()
    {
        return {checkbox("flat shaded", flat, 0.5).named("flat"),
                checkbox("mollify if smooth", mollify, 0.5).named("mollify"),
                checkbox("do post-process", do_post_process, 0.5).named("do-post-process"),
                button("post-processing", "post-processing-send", 0.5)};
    }

    // Draws what has been collected since g_InitSurfaceMesh.
    void display_surface() const
    {
        if (do_post_process) g_PostProcessCurrSurfMesh();
        if (mollify) g_MollifyCurrSurfMesh();
        g_DisplayCurrSurfMesh();
    }
};

} // namespace zl::display
