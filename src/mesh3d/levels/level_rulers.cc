// The three displays of level sets. Each is a ruler; the mesh's "level" does the drawing.
#include "kernel/objects/free_hook.hh"
#include "meshdisp/frame/frame.hh"
#include "zolpa/mesh/genmesh.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::display;

namespace
{

struct LevelSet {
    const char *label;
    int side;
    double value = 0.5;
    ITEM *ruler = nullptr;

    void *draw(void *(*display)(), const Complaint &no_receiver)
    {
        Frame frame(display, no_receiver);
        if (!frame) return frame.done();
        if (!ruler && frame.shows_panels())
            watch(ruler, send(Ruler, "new-instance", &value, label, dfDouble));
        frame.show_shared(ruler);
        send(frame.object, "level", nullptr, value, side);
        return frame.done();
    }
};

} // namespace

/// Draws the surface on which the function, or the length of a vector, has the ruler's value.
extern "C" void *genmesh3d_level_disp()
{
    static LevelSet set = {"level", 0};
    return set.draw(genmesh3d_level_disp, "level-inter : can't manage classes");
}
ZL_METHOD(GenMesh3d, "level-disp", genmesh3d_level_disp, METHOD_UPDATES);

/// Draws the part of a Mesh3d in which the function lies below the ruler's value, as a solid; of
/// other meshes the level surface.
extern "C" void *genmesh3d_sub_level_disp()
{
    static LevelSet set = {"sub level", -1};
    return set.draw(genmesh3d_sub_level_disp, "sub-level-inter : can't manage classes");
}
ZL_METHOD(GenMesh3d, "sub-level-disp", genmesh3d_sub_level_disp, METHOD_UPDATES);

/// As "sub-level-disp", but for the part above the ruler's value.
extern "C" void *genmesh3d_super_level_disp()
{
    static LevelSet set = {"super level", 1};
    return set.draw(genmesh3d_super_level_disp, "super-level-inter : can't manage classes");
}
ZL_METHOD(GenMesh3d, "super-level-disp", genmesh3d_super_level_disp, METHOD_UPDATES);
