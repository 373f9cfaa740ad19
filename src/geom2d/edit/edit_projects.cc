// The projects "tr2d-edit" and "grid-edit": their panels, and refining and coarsening single
// triangles with the mouse. Their other methods are declared where they are written.
#include "devices/common/device_state.hh"
#include "fe/adapt/records.hh"
#include "geom2d/build/boundary_values.hh"
#include "manager/items/members.hh"
#include "projects/project.hh"
#include "triang/picking/pick_loop.hh"
#include "zolpa/geom2d.h"
#include "zolpa/scene/tools.h"
#include "zolpa/widgets.h"

using namespace zl;
using triang::PickLoop;

// ---- picking triangles

namespace
{

void adapt_picked(ADAPT2D *mesh, const char *hint, int mark, Name method)
{
    PickLoop picks(mesh, hint, "", "right : exit");
    for (adapt::flag_all(mesh, 0); picks.next(); adapt::flag_all(mesh, 0)) {
        VEC3 coords;
        const int picked = picks.key == G_PICK_LEFT ? picks.picked_triangle(coords) : -1;
        if (picked < 0 || !adapt::has_records(mesh)) continue;
        mesh->refine[picked].flag = mark;
        send(mesh, method);
        picks.redraw();
    }
}

} // namespace

/// Bisects the triangles that the user clicks on, until the right button is pressed.
extern "C" void *adapt2d_refine_pick_disp()
{
    ZL_RECEIVER(ADAPT2D);
    if (!self->refine && !send(self, "set-rfc-field-send")) return self.done(nullptr);
    adapt_picked(self, "left  : pick to refine", G_REFINE, "refine-local");
    return self.done();
}
ZL_PROJECT_METHOD("grid-edit", Adapt2d, "refine-pick-disp", adapt2d_refine_pick_disp, changes);

/// Takes back the bisections that made the triangles which the user clicks on.
extern "C" void *adapt2d_coarsen_pick_disp()
{
    Self<ADAPT2D> self(on_instance);
    if (!self) return self.fail("coarse-disp : can't manage classes");
    if (!self->refine) {
        g_errorbox("no coarsen without refine", __FILE__, __LINE__, "ad->refine");
        return self.done(nullptr);
    }
    adapt_picked(self, "left  : pick to coarse", G_COARSEN, "coarsen-local");
    return self.done();
}
ZL_PROJECT_METHOD("grid-edit", Adapt2d, "coarsen-pick-disp", adapt2d_coarsen_pick_disp, changes);

// ---- the panels

namespace
{

// x and y are those of the lower left corner.
struct Box {
    double width, height, x, y;
};

ITEM *placed(ITEM *item, const Box &box)
{
    if (!item) return nullptr;
    send(item, "set-pref-size", box.width, box.height);
    send(item, "set-pref-pos", box.x, box.y);
    return item;
}

ITEM *text(const char *words, const Box &box)
{
    return placed(send(StaticText, "new-instance", words, words), box);
}

// It acts on the manager's current object.
ITEM *button(const char *label, const char *method, const Box &box, int color = -1)
{
    ITEM *made = new_item(Button, I_Name, label, I_Method, method, I_End);
    if (made && color >= 0) send(made, "set-color-index", color);
    return placed(made, box);
}

template <class Value>
ITEM *slider(const char *label, Value *variable, double min, double max, double scale,
             const Box &box)
{
    const int type = std::is_integral_v<Value> ? dfInt : dfDouble;
    return placed(new_item(Slider, I_Name, label, I_Var, variable, type, I_MinMax, min, max,
                           I_Scale, scale, I_Offset, 0.0, I_End),
                  box);
}

ITEM *group(const char *name, int border, const Box &box, std::initializer_list<ITEM *> members)
{
    ITEM *made = placed(new_item(Group, I_Name, name, I_Border, border, I_FillMode, 2, I_End), box);
    for (ITEM *member : members)
        if (made && member) send(made, "add-inter", member);
    return made;
}

ITEM *with_help(ITEM *item, const char *text)
{
    if (item) send(item, "set-help-text", text);
    return item;
}

constexpr int titled = bfBorder | bfTitle;
constexpr double unbounded = 1e37;

ITEM *clipping_group()
{
    ITEM *made = group("clipping_group", bfBorder, {3.5, 6.5, 8, 6.5},
                       {text(" press disp", {3, 1, 0, 1}), text("to clip a", {2.5, 1, 0.25, 2}),
                        button("ball", "clip-ball-disp", {3, 1, 0, 3}, 11),
                        button("plane", "clip-plane-disp", {3, 1, 0, 4}, 11),
                        button("ellipse", "clip-ellipse-disp", {3, 1, 0, 5}, 11),
                        button("fix clip", "fix-clip-direct-send", {3, 1, 0, 6}, 1)});
    return with_help(made, "In the expert mode press \"disp\" or the key D, and then "
                           "ball, plane or ellipse: it cuts a part off the picture.\n"
                           "fix clip: cuts it off the triangulation");
}

ITEM *boundary_group()
{
    ITEM *choice = as_item(geom2d::boundary_value_button());
    if (choice) {
        send(choice, "set-method", "change-bnd-prop");
        send(choice, "set-label", "set: ruler");
    }
    return group(
        "boundary treatment", titled, {11.5, 3.5, 0, 10},
        {button("show", "show-border-prop", {3.5, 1, 0, 1.2}), placed(choice, {3.5, 1, 0, 2.2}),
         button("boundary->circle", "circle-send", {7, 1, 4, 1.2}),
         slider("bnd/circle value", &g_gridedit_border, -unbounded, -1, 10, {7, 1, 4, 2})});
}

ITEM *mesh_group()
{
    return group("regular mesh", titled, {9, 3.5, 0, 13.5},
                 {button("Delaunay swap", "swap-edges-send", {4, 1, 0, 1.2}),
                  button("local swap", "swap-pick", {4, 1, 0, 2.2}),
                  button("mollify", "mollify-send", {4, 1, 4.5, 1.2}),
                  button("optimize ", "mesh-optimize-send", {4, 1, 4.5, 2.2})});
}

ITEM *shift_group()
{
    return group(
        "shift to 3d", titled, {11.5, 3.5, 0, 15.5},
        {button("shift", "shift-send", {2.5, 2, 0, 2.2}),
         slider("number of layers", &g_number_of_shift_layers, 1, unbounded, 50, {8, 1, 3, 1.2}),
         slider("height of each layer", &g_shift_layer_height, 0, unbounded, 1, {8, 1, 3, 2.2})});
}

ITEM *triangle_panel()
{
    ITEM *made = group(
        "project tr2d-edit", titled, {12, 18.5, 0, 19.5},
        {clipping_group(), button("quarter all triangles", "refine4-send", {8, 1, 0, 1.2}),
         button("add triangle", "add-triangle", {4, 1, 0, 2.2}),
         button("del triangle", "erase-triangle", {4, 1, 0, 3.2}),
         button("add point", "refine-center-triangle", {4, 1, 4, 2.2}),
         button("del point", "remove-point", {4, 1, 4, 3.2}),
         button("modify point", "modify-triangle", {4, 1, 4, 4.2}),
         button("grid for picking", "grid", {8, 1, 0, 5.2}),
         slider("picking accuracy", &g_gridedit_eps, 0, 10, 0.5, {8, 1, 0, 6.2}), boundary_group(),
         mesh_group(), button("check", "check-send", {2.5, 3.5, 9, 13.5}, 4), shift_group()});
    return with_help(made, "Changes the current triangulation. While a tool waits for "
                           "clicks into the picture, the message line at the bottom "
                           "says what each mouse button does.\n"
                           "check: prints on the terminal what is wrong");
}

ITEM *refinement_panel()
{
    return group("project grid-edit", titled, {12, 5, 0, 6},
                 {text("refine:", {2.5, 1, 0, 1.2}), text("coarsen:", {2.5, 1, 0, 2.2}),
                  button("all", "refine-global-send", {1.5, 1, 2.5, 1.2}),
                  button("all", "coarsen-global-send", {1.5, 1, 2.5, 2.2}),
                  button("pick", "refine-pick-disp", {1.5, 1, 4, 1.2}),
                  button("pick", "coarsen-pick-disp", {1.5, 1, 4, 2.2}),
                  text("after tr2d-edit", {4, 1, 7, 1.2}),
                  button("init refine field", "set-rfc-field-send", {5, 1, 6.5, 2.2}, 1),
                  button("refine border", "refine-border-segment", {4, 1, 3, 3.5}),
                  button("fit boundary", "fit-bndfunctions-send", {4, 1, 7.5, 3.5})});
}

} // namespace

// The graphic window is there before the first edit.
extern "C" void *project_tr2dedit_init(int)
{
    ZL_RECEIVER(PROJECT);
    if (!g_batch_mode) graphic_device();
    return self.done();
}

ZL_PROJECT("tr2d-edit", project_tr2dedit_setup, offered)
{
    g_gridedit_eps = 0.05;
    project.on_init("tr2dedit-init", project_tr2dedit_init);
    project.item(triangle_panel, 1);
    project.version(2, 0, "25.3.96");
}

ZL_PROJECT("grid-edit", project_gridedit_setup, offered)
{
    project.needs("tr2d-edit");
    project.item(refinement_panel, 2); // the other panel fills page 1
    project.version(2, 0, "25.3.96");
}
