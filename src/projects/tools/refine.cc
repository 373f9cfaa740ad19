// The project "refine": the panel from which the user looks at the criteria of local refinement and
// starts it. The criteria are methods of Adapt2d, which src/fe/adapt/ declares for this project.
#include "projects/project.hh"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

LAYER *criteria_layer()
{
    constexpr int display_methods = 1;
    LAYER *layer = send(class_named("MethLayer"), "new-instance", "refine disp", display_methods);
    if (!layer) {
        error("project_refine_setup: can't create display method layer");
        return nullptr;
    }
    send(layer, "set-pref-pos", 2.0, 3.0);
    send(layer, "set-fill-mode", mfMouseRelative);
    if (send(layer, "add-button", "ref-ball-disp", "edgelength") &&
        send(layer, "add-button", "ref-bnd-disp", "boundary") &&
        send(layer, "add-button", "ref-curv-disp", "curvature"))
        return layer;
    error("project_refine_setup: failed to add buttons to display layer");
    send(layer, "delete");
    return nullptr;
}

GROUP *panel()
{
    LAYER *layer = criteria_layer();
    if (!layer) return nullptr;
    auto button = [](const char *label, const char *method) -> BUTTON * {
        return new_item(Button, I_Label, label, I_Method, method, I_RSizeX, 1.0 / 3, I_End);
    };
    BUTTON *opener = button("refine disp", "show");
    send(opener, "set-instance", layer);
    GROUP *group = new_item(Group, I_Border, 1, I_Size, 12.0, 1.5, I_Item, opener, //
                            I_Item, button("ref step", "refine-send"),             //
                            I_Item, button("ref video", "refine-all-send"), I_HelpText,
                            "refine disp: shows the triangles that a criterion marks\n"
                            "ref step: refines the surface at its present time\n"
                            "ref video: refines it alike at all times",
                            I_End);
    if (!group) error("project_refine_setup: can't create refine group");
    return group;
}

} // namespace

ZL_PROJECT("refine", project_refine_setup, offered)
{
    project.item(panel);
}
