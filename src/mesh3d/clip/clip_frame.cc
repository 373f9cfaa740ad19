// The plane and the ball with their rulers, and the two displays that show nothing but the section.
#include "mesh3d/clip/clip_frame.hh"

VEC4 mball_parm = {0, 0, 0, 0.5};
VEC4 g_mplane_parm2 = {0, -1, 0, 0};

namespace zl::display
{

ClipFrame::ClipFrame(void *(*display)(), const Complaint &no_receiver)
    : FrameOf(display, no_receiver)
{
    static ControlPanel rulers("mplane-parm", {timed_ruler("normal x", g_mplane_parm[0]),
                                               timed_ruler("normal y", g_mplane_parm[1]),
                                               timed_ruler("normal z", g_mplane_parm[2], 1),
                                               timed_ruler("distance", g_mplane_parm[3])});
    if (!*this) return;
    function = selected_or_newest(mesh);
    show(rulers, &rulers);
}

void ClipFrame::use_function(const char *slot)
{
    function = selected_or_newest(mesh, slot);
}

void ClipFrame::send_clip(CLIPM_CALLBACK callback, void *data)
{
    // "clip" evaluates f_data. It cuts no hierarchy without, but there always is "zero".
    change_variable(is_clipping, true);
    change_variable(mesh->f_data, function ? function : slot_function(mesh, "default"));
    if (!send(mesh, "clip", plane, &g_mplane_parm[0], callback, data)) fail();
}

/// Draws the section with the plane g_mplane_parm, which its rulers move.
extern "C" void *genmesh3d_clip_plane_disp()
{
    ClipFrame frame(genmesh3d_clip_plane_disp, "clip-plane-disp : can't manage classes");
    if (frame) frame.send_clip(nullptr, nullptr);
    return frame.done();
}
ZL_METHOD(GenMesh3d, "clip-plane-disp", genmesh3d_clip_plane_disp, METHOD_UPDATES);

/// Draws the section with the ball mball_parm. The ruler "radius" sets the square of the radius.
extern "C" void *genmesh3d_clip_ball_disp()
{
    static ControlPanel rulers("mball-parm", {timed_ruler("center x", mball_parm[0]),
                                              timed_ruler("center y", mball_parm[1]),
                                              timed_ruler("center z", mball_parm[2]),
                                              timed_ruler("radius", mball_parm[3], 0.5)});
    Frame frame(genmesh3d_clip_ball_disp, "clip-ball-disp : can't manage classes");
    if (!frame) return frame.done();
    frame.show(rulers);
    frame.change_variable(ClipFrame::is_clipping, true);
    const bool is_whole = bool(send(frame.object, "clip", ball, &mball_parm[0], nullptr, nullptr));
    return is_whole ? frame.done() : frame.fail();
}
ZL_METHOD(GenMesh3d, "clip-ball-disp", genmesh3d_clip_ball_disp, METHOD_UPDATES);

} // namespace zl::display
