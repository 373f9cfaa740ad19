// The project "disp-style", which comes with the tracers: whether a time scene draws its present
// object and its whole way, between which times, and in which materials.
#include <set>
#include <utility>

#include "flow/common/panels.hh"
#include "kernel/memory/new_record.hh"
#include "kernel/objects/free_hook.hh"
#include "projects/project.hh"
#include "zolpa/flow/moving.h"
#include "zolpa/scene.h"

using namespace zl;
using namespace zl::flow;

namespace
{

enum { only_current = 71, with_following };
enum { no_display = 81, plain_display, tracing };

int ALL_FLAG = only_current;

constexpr BUTTON_LABEL all_single_label[] = {{only_current, "switch only current scene"},
                                             {with_following, "switch current and all sub scenes"},
                                             {}};
constexpr BUTTON_LABEL display_label[] = {
    {no_display, "display: no-display"}, {plain_display, "display: display"}, {}};
constexpr BUTTON_LABEL dynamic_label[] = {
    {no_display, "dynamic: no-display"}, {tracing, "dynamic: tracing"}, {}};

// Sets one of the two methods of the receiver, and maybe of the time scenes that follow it.
void *switch_method(char *TIMESCENE::*field, int value, int shown_value, const char *shown_method)
{
    ZL_RECEIVER(TIMESCENE);
    if (value != no_display && value != shown_value) return self.done();
    const char *method = value == no_display ? "no-display" : shown_method;
    std::set<const TIMESCENE *> seen;
    for (TIMESCENE *scene = self; g_has_superclass(scene, TimeScene) && seen.insert(scene).second;
         scene = reinterpret_cast<TIMESCENE *>(scene->next_scene)) {
        g_strfree(std::exchange(scene->*field, new_optional_text(method)));
        if (ALL_FLAG != with_following) break;
    }
    return self.done();
}

void *store_material(SUPROP *&material, const char *name)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (!material) watch(material, send(Suprop, "new-instance", name));
    return self.done_if(material && send(material, "store"));
}

ITEM *cycle(const char *method, CLASS *target, const BUTTON_LABEL *labels, int value, double width)
{
    ITEM *button = send(Cycle_Button, "new-instance", method, target, method, labels);
    send(button, "set-value", value);
    return sized(button, width, 0.25);
}

ITEM *part(const char *name, double height, std::initializer_list<ITEM *> members)
{
    return filled(new_item(Group, I_Name, name, I_FillMode, mfNorthWest, I_Border, titled, I_Size,
                           11.5, height, I_End),
                  members);
}

ITEM *panel()
{
    ITEM *methods = part("switch display/dynamic method", 4.35,
                         {cycle("switch-display", nullptr, display_label, plain_display, 0.5),
                          cycle("switch-dynamic", nullptr, dynamic_label, no_display, 0.5),
                          cycle("switch-all-single", Cycle_Button, all_single_label, ALL_FLAG, 1),
                          sized(time_ruler("start time", g_tracing_disp_stime, 0), 1, 0.25),
                          sized(time_ruler("end time", g_tracing_disp_etime, 2.5), 1, 0.25)});
    ITEM *width = new_item(Slider, I_Name, "'texture' width", I_Var, &g_moving_info.texture_width,
                           dfDouble, I_MinMax, 0.0, 1e37, I_Offset, 0.0, I_Scale, 1.0, I_End);
    ITEM *stripes = part("'texturing' of traced polygons", 2.9,
                         {sized(button("store suprop 1", "store-suprop1-send"), 0.5, 0.5),
                          sized(button("store suprop 2", "store-suprop2-send"), 0.5, 0.5),
                          sized(width, 1, 0.5)});
    return filled(
        new_item(Group, I_Name, "display style", I_Size, 12.0, 7.75, I_Border, bfBorder, I_End),
        {methods, stripes});
}

} // namespace

/// Hides the scene's present object (81), or displays it (82).
extern "C" void *timescene_switch_display(int value)
{
    return switch_method(&TIMESCENE::method, value, plain_display, nullptr);
}
ZL_PROJECT_METHOD("disp-style", TimeScene, "switch-display", timescene_switch_display, changes);

/// Hides the scene's source (81), or draws it with "tracing-disp" (83).
extern "C" void *timescene_switch_dynamic(int value)
{
    return switch_method(&TIMESCENE::dynamic_method, value, tracing, "tracing-disp");
}
ZL_PROJECT_METHOD("disp-style", TimeScene, "switch-dynamic", timescene_switch_dynamic, changes);

/// Makes "switch-display" and "switch-dynamic" of TimeScene act on their receiver alone (71), or on
/// the time scenes behind it, too (72).
extern "C" void *cycle_button_switch_all_single(int value)
{
    ZL_RECEIVER(INSTANCE, on_both);
    ALL_FLAG = value;
    return self.done();
}
ZL_PROJECT_METHOD("disp-style", Cycle_Button, "switch-all-single", cycle_button_switch_all_single,
                  0);

/// Stores the material of the standard device in g_tsuprop1.
extern "C" void *root_store_suprop1_send()
{
    return store_material(g_tsuprop1, "suprop1");
}
ZL_PROJECT_METHOD("disp-style", Root, "store-suprop1-send", root_store_suprop1_send, 0);

/// Stores the material of the standard device in g_tsuprop2.
extern "C" void *root_store_suprop2_send()
{
    return store_material(g_tsuprop2, "suprop2");
}
ZL_PROJECT_METHOD("disp-style", Root, "store-suprop2-send", root_store_suprop2_send, 0);

ZL_PROJECT("disp-style", project_disp_style_setup, hidden)
{
    g_tracing_disp_etime = 2.5;
    project.item(panel, option_page);
}
