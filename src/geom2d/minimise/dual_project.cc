// The project "dual": minimising surfaces and computing their conjugates. Its methods are declared
// where they are written. And "diri", which brings along all that a soap film needs.
#include <utility>

#include "geom2d/minimise/progress_window.hh"
#include "projects/new_object.hh"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

BUTTON_DESCR button(const char *method, const char *label, CLASS **target = nullptr)
{
    return {method, target, label, {11.5 / 3, 1}, {MENU_AUTO_POSITION, MENU_AUTO_POSITION}, 0};
}

void add_group(PROJECT *project, const char *name, double height, const BUTTON_DESCR *buttons)
{
    ITEM *group = new_item(Group, I_Name, name, I_Size, 12.0, height, I_Border, bfBorder,
                           I_ButtonList, buttons, I_End);
    if (group) send(project, "add-item", group);
}

} // namespace

extern "C" void *project_dual_init(int)
{
    ZL_RECEIVER(PROJECT);
    static bool has_buttons;
    if (g_batch_mode || std::exchange(has_buttons, true)) return self.done();
    const BUTTON_DESCR minimisers[] = {
        button("diri-lu-send", "LU-step"),        button("diri-sp-cg-send", "CG-step"),
        button("dual-send", "dual step"),         button("diri-lu-vd-send", "LU-video"),
        button("diri-sp-cg-vd-send", "CG-video"), button("dual-vd-send", "dual video"),
        button("diri-r4-cg-send", "R4-CG-step"),  button("diri-r4-cg-vd-send", "R4-CG-video"),
        button("config", "config", &MinInfo),     {}};
    const BUTTON_DESCR improvers[] = {button("equinumerate-send", "equinum"),
                                      button("equiangulate-send", "equiang"),
                                      button("mollify-send", "mollify"),
                                      {}};
    add_group(self, "dual minimize", 3.5, minimisers);
    add_group(self, "dual improve", 1.5, improvers);
    return self.done();
}

ZL_PROJECT("dual", project_dual_setup, offered)
{
    project.needs("surface");
    /// The settings of minimisations, and the layer that shows how far a run has come. C programs
    /// find the class with `ZOLPA(Root, "find-class")("MinInfo")`. "get-..." stores a setting that
    /// is a number at an address; for a switch it returns the class or NULL.
    project.new_class(Root, MinInfo, "MinInfo", sizeof(INSTANCE));
    project.on_init("dual-init", project_dual_init);
    project.version(2, 1, "Mar 8, 1996");
}

extern "C" void *project_diri_add()
{
    return add_new_object(class_named("Surface_Build"), "build"); // the project "build" has made it
}

ZL_PROJECT("diri", project_diri_setup, offered)
{
    for (const char *name : {"build", "dual", "refine"}) project.needs(name);
    project.on_add("diri-add", project_diri_add);
    project.version(2, 0);
}
