// The project "scene-tree": draws the tree of objects in a window of its own, where a click goes to
// an object or tells about it.
#include <optional>

#include "devices/common/device_state.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "math/linear/vec3.hh"
#include "projects/tool_layer.hh"
#include "projects/tools/inspectors/tree_graph.hh"
#include "widgets/composite.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/scene.h"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

TreeRange range;
int show_nextlinks = 1, show_downlinks, show_backlinks = 1, show_equals = 1;
int mark_scenes, draw_info;
bool auto_draw_on_off;

GRAPHICDEVICE *treedev;
LAYER *scene_tree_layer, *scntr_layer;

// ---- the picture

constexpr VEC3 red = {1, 0, 0}, green = {0, 1, 0}, blue = {0, 0, 1}, yellow = {1, 1, 0},
               cyan = {0, 1, 1}, magenta = {1, 0, 1}, white = {1, 1, 1};

void draw_square(GRAPHICDEVICE *dev, const TREE_NODE &node, double side, const VEC3 &color,
                 double z)
{
    const double x = node.x, y = node.y, half = side / 2;
    const VEC3 corners[] = {{x + half, y + half, z},
                            {x + half, y - half, z},
                            {x - half, y - half, z},
                            {x - half, y + half, z}};
    if (dev->grid_patch == G_GRID) {
        set(dev, G_LINE_COLOR, color);
        dev->move(corners[3]);
        for (const VEC3 &corner : corners) dev->draw(corner);
        return;
    }
    dev->begin_patch();
    dev->patch_color(color);
    for (const VEC3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

void draw_links(GRAPHICDEVICE *dev, const TREE_NODE &node)
{
    auto link = [&](int is_shown, const TREE_NODE *other, const VEC3 &color) {
        if (!is_shown || !other || other == &node) return;
        set(dev, G_LINE_COLOR, color);
        dev->move(Vec3(node.x, node.y, 0));
        dev->draw(Vec3(other->x, other->y, 0));
    };
    for (int cell : right_cells) link(show_downlinks, node.children[cell], magenta);
    for (int cell : middle_cells) link(show_nextlinks, node.children[cell], magenta);
    link(show_backlinks, node.below, green);
    link(show_equals, node.equal, cyan);
}

void draw(GRAPHICDEVICE *dev, MANAGER *manager, const TreeGraph &graph)
{
    constexpr double behind = -0.001, in_front = 0.001;
    const double side = std::min(0.1, 0.75 / std::max(graph.rows(), 1));
    const double highlight = std::min(1.5 * side + 0.05, 2.5 * side);
    const INSTANCE *marked = send(manager, "get-mark-instance");
    SavedAttribute unlit(dev, G_LIGHT_MODEL, 0);
    SavedAttribute<VEC3> line_color(dev, G_LINE_COLOR), text_color(dev, G_TEXT_COLOR, white);
    for (const TREE_NODE &node : graph.nodes)
        if (node.object == marked || node.object == manager->current)
            draw_square(dev, node, highlight, node.object == marked ? blue : yellow, behind);
    for (const TREE_NODE &node : graph.nodes)
        draw_square(dev, node, side,
                    mark_scenes && g_has_superclass(node.object, Scene) ? white : red, 0);
    for (const TREE_NODE &node : graph.nodes) {
        draw_links(dev, node);
        if (draw_info || node.shows_name)
            dev->text(Vec3(node.x, node.y, in_front), node.object->name);
    }
}

// ---- the window

bool open_window()
{
    if (treedev) return true;
    CLASS *isa;
    const char *name;
    g_default_graphicdevice(&isa, &name);
    if (isa) watch(treedev, send(isa, "new-instance", "Scene Tree"));
    if (!treedev) return error("draw_scene_tree: No graphicdevice");
    StandardDevice standard(treedev);
    enlarge_window(treedev);
    return true;
}

void show_in_window(MANAGER *manager, const TreeGraph &graph)
{
    StandardDevice standard(treedev);
    treedev->clear();
    draw(treedev, manager, graph);
    treedev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
}

bool draw_once(MANAGER *manager)
{
    if (!manager->instances) return error("manager_draw_scene_tree: no instance list");
    if (!open_window()) return false;
    show_in_window(manager, TreeGraph(manager, range));
    return true;
}

void set_auto_draw(bool on)
{
    if (standard_manager && on != auto_draw_on_off)
        send(standard_manager, on ? "add-cross-depend" : "remove-cross-depend", standard_manager,
             "draw-scene-tree-send");
    auto_draw_on_off = on;
}

void close_window()
{
    set_auto_draw(false);
    if (treedev) send(treedev, "delete");
}

// ---- picking

std::string described(const TREE_NODE *node)
{
    return format("\"%s\" (%s)", node ? node->object->name : "NULL",
                  node ? node->object->isa->name : "NULL");
}

// Shows the last five answers.
void tell_about(const TREE_NODE &node, LAYER *&layer)
{
    if (!layer) watch(layer, new_item(Layer, I_Name, "Object Info", I_Size, 12, 16.25, I_End));
    const std::string text = format("Below : %s\nFrom  : %s\nType  : '%c'    Refcount: %d",
                                    described(node.below).c_str(), described(node.from).c_str(),
                                    node.kind, node.object->refcount);
    int count = 1;
    for ([[maybe_unused]] ITEM *answer : members(as_group(layer))) count++;
    if (count > 5) {
        ITEM *oldest = layer->first_item;
        send(layer, "remove-inter", oldest);
        send(oldest, "delete");
        count--;
    }
    send(layer, "set-pref-size", 12.0, 3 * count + 1.25);
    send(layer, "add-inter",
         new_item(Group, I_Name, described(&node).c_str(), I_Size, MENU_MAX_SIZE, 3, I_Border, 3,
                  I_Item,
                  new_item(StaticText, I_Name, "info text", I_Text, text.c_str(), I_Align, afLeft,
                           I_Size, MENU_MAX_SIZE, MENU_MAX_SIZE, I_End),
                  I_End));
    send(layer, "show");
}

void pick_until_done(MANAGER *manager, LAYER *&info_layer)
{
    constexpr int control_l = 12;
    std::optional<TreeGraph> graph;
    while (treedev) {
        if (!graph) show_in_window(manager, graph.emplace(manager, range));
        double x = 0, y = 0;
        int key = 0;
        if (StandardDevice standard(treedev);
            !send(treedev, "get-pick-pos", &x, &y, &key) || key == G_PICK_MIDDLE_UP)
            return;
        TREE_NODE *node = graph->nearest(x, y);
        if (key == control_l) {
            graph.reset();
        } else if (node && key == G_PICK_RIGHT_UP) {
            node->shows_name = true;
            show_in_window(manager, *graph);
            tell_about(*node, info_layer);
            send(manager, "check-refresh");
        } else if (node && (key == G_PICK_LEFT_UP || key == 'r')) {
            go_to(manager, key == 'r' ? graph->roots.back() : node);
            graph.reset();
            send(manager, "recalc-cross");
            send(manager, "check-refresh");
            g_ctl_draw_procedure(manager);
        }
    }
}

// ---- the settings

ITEM *new_number_line(const char *label, int *variable)
{
    ITEM *input = new_item(Input, I_Name, label, I_Var, variable, dfInt, 16, I_Size, MENU_MAX_SIZE,
                           1, I_PrintFormat, "%2$s: %1$d", I_Instance, standard_manager, I_Method,
                           "recalc-cross", I_End);
    auto arrow = [&](const char *name, const char *method, int fill_mode) -> ITEM * {
        return new_item(Step_Button, I_Name, name, I_Instance, input, I_Method, method, I_Size, 1,
                        1, I_DrawMethod, "draw-arrow", I_FillMode, fill_mode, I_End);
    };
    return new_item(Group, I_Name, label, I_Size, MENU_MAX_SIZE, 1, //
                    I_Item, arrow("<", "dec-value", mfNorthWest),   //
                    I_Item, arrow(">", "inc-value", mfSouthEast), I_Item, input, I_End);
}

LAYER *new_settings_layer()
{
    LAYER *layer = new_item(Layer, I_Label, "Scene tree drawing", I_Size, 7, 12.7, I_End);
    const std::pair<const char *, int *> switches[] = {
        {"show nextlinks", &show_nextlinks},  {"show downlinks", &show_downlinks},
        {"show backlinks", &show_backlinks},  {"show equals", &show_equals},
        {"mark scenes", &mark_scenes},        {"draw name", &draw_info},
        {"start from root", &range.from_root}};
    for (auto [label, variable] : switches)
        send(layer, "add-inter",
             new_item(Checkbox, I_Name, label, I_Var, variable, I_Size, MENU_MAX_SIZE, 1,
                      I_Instance, standard_manager, I_Method, "recalc-cross", I_End));
    send(layer, "add-inter", new_number_line("depth", &range.depth));
    send(layer, "add-inter", new_number_line("back", &range.backdepth));
    send(layer, "add-inter", new_number_line("total depth", &range.totdepth));
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_SizeX, 3, I_FillMode, mfSouthEast, I_Instance, layer,
                  I_Method, "rem-scene-tree-layer", I_End));
    return layer;
}

void *step_value(int step)
{
    ZL_RECEIVER(INPUT);
    if (!self->vhdl || g_vhdl_get_declaration_format(self->vhdl) != dfInt)
        return self.fail("input_inc_value: only int yet");
    if (self->editing) return self.done();
    g_vhdl_set_int(self->vhdl, int(std::clamp(long(g_vhdl_get_int(self->vhdl)) + step, 0L, 254L)));
    send(self, "mark-side-effect");
    if (names_method(self->action)) send_stored(self, self->action);
    return self.done();
}

} // namespace

/// Draws the tree on the standard graphic device.
extern "C" void *manager_draw_scene_tree()
{
    ZL_RECEIVER(MANAGER);
    if (!self->instances) return self.fail("manager_draw_scene_tree: no instance list");
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail("draw_scene_tree: No graphicdevice");
    draw(dev, self, TreeGraph(self, range));
    return self.done();
}
ZL_PROJECT_METHOD("scene-tree", Manager, "draw-scene-tree", manager_draw_scene_tree, 0);

// Sent whenever the current object changes, which need not be one that knows about trees.
extern "C" void *manager_draw_scene_tree_send()
{
    ZL_RECEIVER(MANAGER);
    if (!self->current) return self.done();
    if (!g_has_superclass(self->current, TreeObject)) return self.done_if(draw_once(self));
    return self.done_if(send(self->current, "draw-scene-tree-send"));
}
ZL_PROJECT_METHOD("scene-tree", Manager, "draw-scene-tree-send", manager_draw_scene_tree_send, 0);

/// Draws the tree into the window "Scene Tree".
extern "C" void *treeobject_draw_scene_tree_send()
{
    ZL_RECEIVER(INSTANCE);
    if (!standard_manager) return self.fail("treeobject_draw_scene_tree_send: no mgr");
    return self.done_if(draw_once(standard_manager));
}
ZL_PROJECT_METHOD("scene-tree", TreeObject, "draw-scene-tree-send", treeobject_draw_scene_tree_send,
                  0);

/// Shows the tree in the place of the object.
extern "C" void *treeobject_draw_scene_tree_disp()
{
    ZL_RECEIVER(INSTANCE);
    if (!standard_manager) return self.fail("treeobject_draw_scene_tree_disp: no mgr");
    return self.done_if(send(standard_manager, "draw-scene-tree"));
}
ZL_PROJECT_METHOD("scene-tree", TreeObject, "draw-scene-tree-disp", treeobject_draw_scene_tree_disp,
                  0);

/// Switches whether the window follows each change of the current object.
extern "C" void *treeobject_switch_scene_tree_send()
{
    ZL_RECEIVER(INSTANCE);
    if (!standard_manager) return self.fail("treeobject_switch_scene_tree_send: no mgr");
    if (!auto_draw_on_off && !draw_once(standard_manager)) return self.done(nullptr);
    set_auto_draw(!auto_draw_on_off);
    return self.done();
}
ZL_PROJECT_METHOD("scene-tree", TreeObject, "switch-scene-tree-send",
                  treeobject_switch_scene_tree_send, 0);

/// Waits for the mouse in the window, until the middle button ends it.
extern "C" void *treeobject_pick_scene_tree_send()
{
    ZL_RECEIVER(INSTANCE);
    MANAGER *manager = standard_manager;
    if (!manager) return self.fail("treeobject_pick_scene_tree_send: no mgr");
    if (!manager->instances) return self.fail("manager_draw_scene_tree: no instance list");
    if (!open_window()) return self.done(nullptr);
    Held held(self);
    send(manager, "push-message", "left  : Goto    C-l: refresh", "middle: Exit    r  : go to root",
         "right : Info");
    LAYER *info_layer = nullptr;
    pick_until_done(manager, info_layer);
    close_layer(info_layer);
    send(manager, "pop-message");
    return self.done();
}
ZL_PROJECT_METHOD("scene-tree", TreeObject, "pick-scene-tree-send", treeobject_pick_scene_tree_send,
                  0);

/// Opens the layer with the settings of the picture.
extern "C" void *treeobject_conf_scene_tree_send()
{
    ZL_RECEIVER(INSTANCE);
    if (!standard_manager) return self.fail("treeobject_conf_scene_tree_send: no mgr");
    if (!scntr_layer) watch(scntr_layer, new_settings_layer());
    return self.done_if(send(scntr_layer, "show"));
}
ZL_PROJECT_METHOD("scene-tree", TreeObject, "conf-scene-tree-send", treeobject_conf_scene_tree_send,
                  0);

/// Closes the window.
extern "C" void *treeobject_del_scene_tree_send()
{
    ZL_RECEIVER(INSTANCE);
    close_window();
    return self.done();
}
ZL_PROJECT_METHOD("scene-tree", TreeObject, "del-scene-tree-send", treeobject_del_scene_tree_send,
                  0);

extern "C" void *layer_rem_scene_tree_layer()
{
    ZL_RECEIVER(LAYER);
    if (self != scntr_layer) return self.fail("layer_rem_scene_tree_layer: Illegal use");
    close_layer(scntr_layer);
    return self.done();
}
ZL_PROJECT_METHOD("scene-tree", Layer, "rem-scene-tree-layer", layer_rem_scene_tree_layer, 0);

extern "C" void *project_scene_tree_rm_cf_l()
{
    ZL_RECEIVER(PROJECT);
    close_layer(scntr_layer);
    return self.done();
}
ZL_PROJECT_METHOD("scene-tree", Project, "scene-tree-rm-cf-l", project_scene_tree_rm_cf_l, 0);

/// Adds 1 to the field's integer, up to 254, and acts as if that had been typed.
extern "C" void *input_inc_value()
{
    return step_value(1);
}
ZL_PROJECT_METHOD("scene-tree", Input, "inc-value", input_inc_value, 0);

/// Subtracts 1, down to 0.
extern "C" void *input_dec_value()
{
    return step_value(-1);
}
ZL_PROJECT_METHOD("scene-tree", Input, "dec-value", input_dec_value, 0);

extern "C" void *project_scene_tree_init(int)
{
    ZL_RECEIVER(PROJECT);
    if (scene_tree_layer || g_batch_mode) return self.done();
    const std::pair<const char *, const char *> buttons[] = {
        {"drawing on/off", "switch-scene-tree-send"},  {"ASCII on stdout", "print-scene-tree-send"},
        {"draw once", "draw-scene-tree-send"},         {"pick in window", "pick-scene-tree-send"},
        {"open config layer", "conf-scene-tree-send"}, {"remove window", "del-scene-tree-send"}};
    watch(scene_tree_layer, new_item(Layer, I_Label, "Scene Tree Navigator", I_Border, 3, I_Size,
                                     11.5, 4.25, I_Pos, 0.25, 22.75, I_End));
    for (auto [label, method] : buttons)
        send(scene_tree_layer, "add-inter",
             new_item(Button, I_Name, label, I_Method, method, I_SizeX, 5.5, I_End));
    return self.done_if(send(scene_tree_layer, "show"));
}

extern "C" void *project_scene_tree_exit()
{
    ZL_RECEIVER(PROJECT);
    close_window();
    close_layer(scntr_layer);
    close_layer(scene_tree_layer);
    return self.done();
}

ZL_PROJECT("scene-tree", project_scene_tree_setup, offered)
{
    project.on_init("scene-tree-init", project_scene_tree_init);
    project.on_exit("scene-tree-exit", project_scene_tree_exit);
}
