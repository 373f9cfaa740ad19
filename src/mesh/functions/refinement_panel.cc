// The projects "uif-m2" and "uif-m3": rulers for how finely the displayed mesh is shown, below the
// panel of the function selector.
#include <cstring>

#include "kernel/objects/free_hook.hh"
#include "mesh/core/genmesh.hh"
#include "mesh/functions/panel.hh"
#include "mesh/functions/selector.hh"
#include "projects/project.hh"
#include "zolpa/widgets/function_bars.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

namespace
{

ITEM *new_ruler(const char *label, const char *spline_name, int type, double max)
{
    SPLINE1D *spline = send(Spline1d, "new-instance", spline_name);
    send(spline, "set-linear", 0.0, 0.0, 0.0, 1.0, 3, 10);
    ITEM *ruler = send(Function_Ruler, "new-instance", spline, &g_maintime, nullptr, label, type);
    send(spline, "delete");
    send(ruler, "set-pref-size", -100.0, 1.0);
    send(ruler, "set-offset", 0.0);
    send(ruler, "set-scale", type == dfInt ? 10.0 : 0.1);
    send(ruler, "set-step-size", type == dfInt ? 1.0 : 0.01);
    send(ruler, "set-fill-mode", 2);
    send(ruler, "set-min-max", 0.0, max);
    return ruler;
}

// The function that the slot "default" selects. Not its modified copy, which is filled anew from it
// whenever a display asks.
GENMESH_FDATA *default_function(GENMESH *mesh)
{
    for (const FSEL_SLOT *slot : entries<FSEL_SLOT>(mesh->slots))
        if (slot->function_name && strcmp(slot->slot_name, "default") == 0)
            return function_named(mesh, slot->function_name);
    return nullptr;
}

template <class Mesh> class RefinementPanel
{
public:
    GROUP *make()
    {
        constexpr bool is_2d = dimension_of<Mesh> == 2;
        threshold = new_ruler("threshold", "threshold", dfDouble, 1e37);
        geometry = is_2d ? new_ruler("geometry-threshold", "threshold", dfDouble, 1e37)
                         : new_ruler("boundary threshold", "boundary threshold", dfDouble, 1e37);
        level = new_ruler("level of interest", "level of interest", dfInt, HMESH3D_MAX_LEVEL);
        hp_threshold = new_ruler("hp threshold", "hp threshold", dfDouble, 1e37);
        hp_level = new_ruler("hp max subdiv level", "hp level of interest", dfInt, 8);
        watch(group,
              new_item(Group, I_Border, bfBorder | bfTitle, I_Name,
                       is_2d ? "genmesh2d-interface" : "genmesh3d-interface", I_Size,
                       is_2d ? 12.0 : -100.0, height, I_Item, threshold, I_Item, geometry, I_Item,
                       level, I_Item, hp_threshold, I_Item, hp_level, I_Inactive, I_End));
        return group;
    }

    // The body of the project's update method.
    void *update(INSTANCE *object)
    {
        ZL_RECEIVER(PROJECT);
        if (group) show(find_in<Mesh>(object, mesh_class<Mesh>()));
        return self.done();
    }

    void functions_changed(const GENMESH *changed)
    {
        if (group && mesh && changed == as_genmesh(mesh)) bind_function();
    }

private:
    void show(Mesh *shown)
    {
        if (shown != mesh) {
            forget(mesh, mesh_is_freed, this);
            mesh = shown;
            when_freed(mesh, mesh_is_freed, this);
        }
        if (!group) return;
        show_panel_for(group, height, mesh_class<Mesh>(), as_genmesh(mesh));
        // The range comes first, so that no mesh's level is cut to that of another.
        send(level, "set-variable", nullptr);
        if (mesh) {
            send(level, "set-min-max", 0.0, double(mesh->max_level));
            send(level, "set-variable", &mesh->level_of_interest);
        }
        send(geometry, "set-variable", mesh ? &mesh->threshold : nullptr);
        bind_function();
    }

    void bind_function()
    {
        using Function = typename TypesOf<Mesh>::Function;
        auto *function =
            reinterpret_cast<Function *>(mesh ? default_function(as_genmesh(mesh)) : nullptr);
        send(threshold, "set-variable", function ? &function->threshold : nullptr);
        send(hp_threshold, "set-variable", function ? &function->hp_threshold : nullptr);
        send(hp_level, "set-variable", function ? &function->hp_max_level : nullptr);
    }

    static void mesh_is_freed(INSTANCE *, void *data)
    {
        auto *panel = static_cast<RefinementPanel *>(data);
        panel->mesh = nullptr;
        panel->show(nullptr);
    }

    static constexpr double height = 6.25;
    GROUP *group = nullptr; // stays NULL in batch mode, and ends with its manager
    ITEM *threshold = nullptr, *geometry = nullptr, *level = nullptr;
    ITEM *hp_threshold = nullptr, *hp_level = nullptr;
    Mesh *mesh = nullptr;
};

RefinementPanel<GENMESH2D> panel_2d;
RefinementPanel<GENMESH3D> panel_3d;

void *use_project(const char *name)
{
    ZL_RECEIVER(INSTANCE, on_both);
    g_project_use(name, g_batch_mode);
    return self.done();
}

} // namespace

void zl::bind_threshold_rulers(GENMESH *mesh)
{
    panel_2d.functions_changed(mesh);
    panel_3d.functions_changed(mesh);
}

extern "C" void *project_update_mesh2d_interface(INSTANCE *object)
{
    return panel_2d.update(object);
}

ZL_PROJECT("uif-m2", project_uif_m2_setup, offered)
{
    project.needs("uif-gm");
    project.on_update("update-mesh2d-interface", project_update_mesh2d_interface);
    project.item([] { return panel_2d.make(); });
}

extern "C" void *project_update_mesh3d_interface(INSTANCE *object)
{
    return panel_3d.update(object);
}

ZL_PROJECT("uif-m3", project_uif_m3_setup, offered)
{
    project.needs("uif-gm");
    project.on_update("update-mesh3d-interface", project_update_mesh3d_interface);
    project.item([] { return panel_3d.make(); });
}

/// Adds the panels for the functions and the refinement of 2d meshes to the control window.
extern "C" void *hmesh2d_hmesh_interactive_send()
{
    return use_project("uif-m2");
}
ZL_METHOD(HMesh2d, "hmesh-interactive-send", hmesh2d_hmesh_interactive_send, 0);

/// Adds the panels for the functions and the refinement of 3d meshes to the control window.
extern "C" void *hmesh3d_hmesh_interactive_send()
{
    return use_project("uif-m3");
}
ZL_METHOD(HMesh3d, "hmesh-interactive-send", hmesh3d_hmesh_interactive_send, 0);
