// The drawing context that every display of a call-back mesh passes through its traversal, and the
// panel with the switch "use lens" that comes with it.
#include "devices/common/device_state.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "mesh/core/genmesh.hh"
#include "mesh/core/lens.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/mesh/traverse.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

namespace
{

template <int dimension> int use_lens = 0;

template <int dimension> GROUP *general_panel()
{
    static GROUP *group; // a manager takes its panels with it when it is freed
    if (!group)
        watch(group,
              new_item(Group, I_Name, format("genmesh%dd-general", dimension).c_str(), I_Label,
                       format("GenMesh%dd general", dimension).c_str(), I_Size, 12.0,
                       dimension == 2 ? 2.25 : 2.35, I_Border, bfBorder | bfTitle, I_Item,
                       new_item(Checkbox, I_Name, "use-lens", I_Label, "use lens", I_RSizeX, 1.0,
                                I_SizeY, 1.0, I_Var, &use_lens<dimension>, I_End),
                       I_End));
    return group;
}

template <class Mesh> void *general_alloc(int with_device, void *(*panel_key)(int))
{
    ZL_RECEIVER(Mesh);
    constexpr int dimension = dimension_of<Mesh>;
    GENMESH_GENERAL context = {};
    if (with_device) context.device = graphic_device();
    if (use_lens<dimension>) context.lens = shared_lens<Mesh>("default lens");
    context.dat_set = send(self, "get-function", nullptr, "DAT set", nullptr);

    if (MANAGER *manager = standard_manager; with_device && manager && manager->drawing) {
        // The items are shared by all displays of a frame.
        send(manager, "display-item", panel_key, general_panel<dimension>(), nullptr);
        if (context.lens && context.lens->control_group)
            send(manager, "display-item", panel_key, context.lens->control_group, nullptr);
    }
    return self.done(&(*new_record<GENMESH_GENERAL>() = context));
}

} // namespace

/// Returns a new GENMESH_GENERAL with the function of the slot "DAT set" and, while "use lens" is
/// on, the lens. With with_device it has the standard graphic device, and the panel with that
/// switch is shown. "general-free" releases it.
extern "C" void *genmesh2d_general_alloc(int with_device)
{
    return general_alloc<GENMESH2D>(with_device, genmesh2d_general_alloc);
}
ZL_METHOD(GenMesh2d, "general-alloc", genmesh2d_general_alloc, 0);

/// As for GenMesh2d.
extern "C" void *genmesh3d_general_alloc(int with_device)
{
    return general_alloc<GENMESH3D>(with_device, genmesh3d_general_alloc);
}
ZL_METHOD(GenMesh3d, "general-alloc", genmesh3d_general_alloc, 0);

/// Releases a context from "general-alloc".
extern "C" void *genmesh_general_free(GENMESH_GENERAL *context)
{
    ZL_RECEIVER(GENMESH);
    if (context) free_record(context);
    return self.done();
}
ZL_METHOD(GenMesh, "general-free", genmesh_general_free, 0);
