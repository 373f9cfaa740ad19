// The project "clipogl": a layer that edits the clip planes of the graphic device. They cut
// everything that it draws, and stay as they are when the layer is gone.
#include <algorithm>

#include "devices/common/device_state.hh"
#include "projects/tool_layer.hh"
#include "zolpa/projects/opengl_tools.h"
#include "zolpa/widgets.h"

using namespace zl;

CLASS *ClipOgl;

namespace
{

LAYER *project_layer;

void add_controls(CLIPOGL *editor)
{
    auto add = [editor](ITEM *item, double width, const char *method, int redraws = 1) {
        send(item, "set-rel-size-mode", 1, 0);
        send(item, "set-pref-size", width, 1.0);
        send(item, "set-fill-mode", mfNorthWest);
        send(item, "set-instance", editor);
        send(item, "set-method", method);
        send(item, "set-redraw-flag", redraws);
        send(editor, "add-inter", item);
    };
    auto box = [](const char *name, const char *label, int *flag) -> ITEM * {
        return new_item(Checkbox, I_Name, name, I_Label, label, I_Var, flag, I_End);
    };
    auto field = [](const char *name, const char *pattern, double *variable) -> ITEM * {
        return new_item(Input, I_Name, name, I_Var, variable, dfDouble, 32, I_PrintFormat, pattern,
                        I_End);
    };
    OGL_CLIPPLANE &plane = editor->planes[0];
    const int last = editor->number_of_planes - 1;
    add(new_item(Ruler, I_Name, "r-act-plane", I_Label, "plane no", I_Var, &editor->current_plane,
                 dfInt, I_MinMax, 0, last, I_FixMinMax, I_Scale, std::max(last, 1), I_Offset, 0,
                 I_StepSize, 1, I_End),
        1, "actplane-changed", 0);
    add(box("cb-enabled", "enable", &plane.on), 0.5, "plane-enabled");
    add(box("cb-fixed", "fix", &plane.fixed), 0.5, "plane-fixed");
    add(field("i-normalx", "normal x: %g", &plane.a), 1, "plane-changed");
    add(field("i-normaly", "normal y: %g", &plane.b), 1, "plane-changed");
    add(field("i-normalz", "normal z: %g", &plane.c), 1, "plane-changed");
    add(new_item(Ruler, I_Name, "r-distance", I_Label, "distance", I_Var, &plane.d, dfDouble,
                 I_Offset, 0, I_Scale, 1, I_StepSize, 0.1, I_End),
        1, "plane-changed");
}

OGL_CLIPPLANE &current_plane(CLIPOGL *editor)
{
    if (editor->current_plane < 0 || editor->current_plane >= editor->number_of_planes)
        editor->current_plane = 0;
    return editor->planes[editor->current_plane];
}

template <int mode> void *tell_device()
{
    Self<CLIPOGL> self(on_instance);
    GRAPHICDEVICE *device = self ? graphic_device() : nullptr;
    if (!device) return self.refuse();
    device->attribute(mode, G_CLIPPLANE, &current_plane(self));
    return self.done();
}

} // namespace

extern "C" void *clipogl_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    OGL_CLIPPLANE answer = {}; // its first int
    int count = 0;
    if (device->attribute(G_MODE_ASK, G_CLIPPLANE_ABILITY, nullptr) > 0)
        device->attribute(G_MODE_ASK, G_CLIPPLANE, &answer);
    memcpy(&count, &answer, sizeof count);
    if (count < 1) return self.fail("Graphicdevice does not support clipping planes");
    CLIPOGL *editor = send(self, "^new-instance", name);
    if (!editor) return self.fail("");
    editor->number_of_planes = std::min<int>(count, CLIPOGL_MAX_PLANES);
    for (int i = 0; i < editor->number_of_planes; i++) {
        editor->planes[i].index = i;
        get(device, G_CLIPPLANE, editor->planes[i]);
    }
    send(editor, "set-pref-size", 8.5, 7.25);
    send(editor, "set-label", "OGL clipping");
    add_controls(editor);
    return self.done(editor);
}
ZL_PROJECT_METHOD("clipogl", ClipOgl, "new-instance", clipogl_new_instance, 0);

// The controls turn to the plane that the ruler has chosen.
extern "C" void *clipogl_actplane_changed()
{
    ZL_RECEIVER(CLIPOGL);
    OGL_CLIPPLANE &plane = current_plane(self);
    const std::pair<const char *, void *> variables[] = {
        {"cb-enabled", &plane.on}, {"cb-fixed", &plane.fixed}, {"i-normalx", &plane.a},
        {"i-normaly", &plane.b},   {"i-normalz", &plane.c},    {"r-distance", &plane.d}};
    for (const auto &[name, variable] : variables)
        if (ITEM *item = send(self, "get-entry-by-name", name, 0))
            send(item, "set-variable", variable);
    return self.done();
}
ZL_PROJECT_METHOD("clipogl", ClipOgl, "actplane-changed", clipogl_actplane_changed, 0);

// ---- the project

extern "C" void *project_clipogl_init(int)
{
    ZL_RECEIVER(PROJECT);
    if (open_tool_layer(project_layer, ClipOgl, "clip-editor")) return self.done();
    g_errorbox("Cannot add project", __FILE__, __LINE__, "project_layer");
    return self.done(nullptr);
}

extern "C" void *project_clipogl_exit()
{
    ZL_RECEIVER(PROJECT);
    close_tool_layer(project_layer);
    return self.done();
}

extern "C" void *project_clipogl_add()
{
    Self<PROJECT> self(on_instance);
    return self ? self.done() : self.refuse();
}

extern "C" void *project_clipogl_updateuif(INSTANCE *)
{
    return project_clipogl_add();
}

ZL_PROJECT("clipogl", project_clipogl_setup, offered)
{
    /// The layer that edits the clip planes of the graphic device. They cut everything that it
    /// draws, and stay as they are when the layer is gone.
    project.new_class(Layer, ClipOgl, "ClipOgl", sizeof(CLIPOGL));
    project.method(ClipOgl, "plane-changed", method_entry<tell_device<G_MODE_SET>>, 0);
    project.method(ClipOgl, "plane-enabled", method_entry<tell_device<G_MODE_SWITCH_PLANE>>, 0);
    project.method(ClipOgl, "plane-fixed", method_entry<tell_device<G_MODE_FIX_PLANE>>, 0);
    project.on_init("clipogl-init", project_clipogl_init);
    project.on_exit("clipogl-exit", project_clipogl_exit);
    project.on_add("clipogl-add", project_clipogl_add);
    project.on_update("clipogl-updateuif", project_clipogl_updateuif);
    project.version(1, 0, "Aug 19, 1998");
}
