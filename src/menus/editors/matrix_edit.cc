// Matrix_Edit, the editor of a transformation: its three pages, its modes, and which rulers stay on
// show above the pages. What the controls do to the matrix stands in matrix_steps.cc.
#include "zolpa/menus/matrix_edit.h"

#include <algorithm>
#include <string>
#include <vector>

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "manager/items/members.hh"
#include "widgets/composite.hh"
#include "zolpa/scene/scene.h"
#include "zolpa/widgets.h"

using namespace zl;

/// Rulers, a plane and a sphere that move, scale and turn a matrix of the client.
ZL_CLASS(Matrix_Edit, Group, MATRIX_EDIT);

namespace
{

constexpr double all = MENU_MAX_SIZE;
constexpr double three_rulers = 3.5, one_ruler = 1.5; // high, with their border
const char *const axis_names[] = {"x", "y", "z"};

// ---- members

// What a kind of ruler shows, and the ends of the curve that it may follow.
struct RulerKind {
    double offset, scale, step;
    double first, last;
    bool is_angle;
};
constexpr RulerKind translation = {-1, 2, 0.2, -1, 1, false};
constexpr RulerKind scaling = {-1, 2, 0.1, 0, 2, false};
constexpr RulerKind rotation = {-180, 360, 10, -180, 180, true};

void connect(void *control, MATRIX_EDIT *editor)
{
    send(control, "set-instance", editor);
    send(control, "set-method", "compute-matrix");
}

BAR1D *new_ruler(MATRIX_EDIT *editor, bool with_curve, double *variable, const char *name,
                 const std::string &label, const RulerKind &kind)
{
    BAR1D *ruler;
    if (with_curve) {
        SPLINE1D *spline = send(Spline1d, "new-instance", label.c_str());
        send(spline, "set-linear", kind.first, kind.last, 0.0, 1.0, 3, 10);
        ruler = send(Function_Ruler, "new-instance", spline, &g_maintime, variable, name, dfDouble);
        send(spline, "delete");
    } else {
        ruler = send(Ruler, "new-instance", variable, name, dfDouble);
    }
    send(ruler, "set-label", label.c_str());
    send(ruler, "set-pref-size", all, 1.0);
    send(ruler, "set-fill-mode", mfNorthWest);
    if (kind.is_angle) send(ruler, "set-eval-fn", g_eval_angle_fn, g_eval_angle_fn);
    send(ruler, "set-scale", kind.scale);
    send(ruler, "set-offset", kind.offset);
    send(ruler, "set-step-size", kind.step);
    send(ruler, "set-value-changed", "default-action");
    connect(ruler, editor);
    return ruler;
}

GROUP *new_ruler_group(MATRIX_EDIT *editor, bool with_curves, double *variables,
                       const std::string &name, const RulerKind &kind)
{
    GROUP *group = new_item(Group, I_Name, name.c_str(), I_Size, all, three_rulers, I_Border,
                            bfBorder, I_FillMode, mfNorthWest, I_End);
    for (int i = 0; i < 3; i++)
        send(group, "add-inter",
             new_ruler(editor, with_curves, variables + i, axis_names[i],
                       name + " " + axis_names[i], kind));
    return group;
}

LAYER *new_stretch_layer(MATRIX_EDIT *editor)
{
    LAYER *layer = new_item(Layer, I_Name, "non-uniform", I_Size, 12, 5.25, I_End);
    for (int i = 0; i < 3; i++)
        send(layer, "add-inter",
             new_item(Ruler, I_Name, (std::string("scale-") + axis_names[i]).c_str(), I_Var,
                      editor->current.stretch + i, dfDouble, I_Instance, editor, I_Method,
                      "compute-matrix", I_ValueChanged, "default-action", I_RSizeX, 1, I_FillMode,
                      mfNorthWest, I_MinMax, 1e-37, 1e37, I_DefaultValue, 1, I_Scale, 2, I_Offset,
                      -1, I_StepSize, 0.2, I_EvalFn, g_eval_exp10_fn, g_eval_log10_fn,
                      I_PrintFormat, "%7.1e", I_End));
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Instance, layer, I_Method, "hide", I_SizeX, 3,
                  I_FillMode, mfEastSouth, I_Redraw, 0, I_End));
    return layer;
}

BAR1D *new_scale_ruler(MATRIX_EDIT *editor, bool with_curve)
{
    const double one = 1;
    BAR1D *ruler = new_ruler(editor, with_curve, &editor->current.scale, "scale", "scale", scaling);
    send(ruler, "set-default-value", &one);
    send(ruler, "set-pref-size", all, one_ruler);
    send(ruler, "change-border", bfBorder);
    LAYER *layer = editor->non_uniform_layer;
    BUTTON *button = new_item(Button, I_Name, "N", I_Instance, layer, I_Method, "show", I_Redraw, 0,
                              I_SizeX, 2.0 / 3, I_FillMode, mfWestNorth, I_AddAction, "add-layers",
                              "remove-layers", I_End);
    send(button, "layer-list-add", layer); // it stays the layer's creator
    send(button, "layer-list-remove", layer);
    send(ruler, "add-first-inter", button);
    return ruler;
}

GROUP *new_page(const char *name, int fill_mode)
{
    return new_item(Group, I_Name, name, I_Size, all, all, I_FillMode, fill_mode, I_End);
}

void add_picker(GROUP *page, void *picker, MATRIX_EDIT *editor)
{
    send(picker, "set-pref-size", all, all);
    connect(picker, editor);
    send(page, "add-inter", picker);
}

GROUP *new_plane_page(MATRIX_EDIT *editor)
{
    GROUP *page = new_page("plane", mfSouthEast);
    double *angles = editor->current.plane;
    PLANE *plane = send(Plane, "new-instance", angles, angles + 1, "plane-rot");
    send(plane, "set-type", PLANE_DOUBLE);
    send(plane, "set-offset", -180.0, -180.0);
    for (int i : {1, 0}) {
        ITEM *field =
            new_item(Input, I_Name, axis_names[i], I_Label, i ? "plane y:" : "plane x:", I_Var,
                     angles + i, dfDouble, 32, I_PrintFormat, "%2$s %1$.4g", I_Size, 4, 1,
                     I_FillMode, mfSouthEast, I_SideEffect, plane, I_End);
        connect(field, editor);
        send(plane, "add-side-effect", field);
        send(page, "add-inter", field);
    }
    add_picker(page, plane, editor);
    return page;
}

GROUP *new_sphere_page(MATRIX_EDIT *editor)
{
    GROUP *page = new_page("sphere", mfSouthEast);
    double *point = editor->current.sphere;
    BUTTON *set_center = nullptr;
    watch(editor->sphere,
          send(Sphere, "new-instance", point, point + 1, &set_center, nullptr, "rot"));
    send(editor->sphere, "set-label", "sphere-rot");
    send(editor->sphere, "set-action", "comp-mat-action");
    send(set_center, "set-fill-mode", mfSouthEast);
    send(page, "add-inter", set_center);
    add_picker(page, editor->sphere, editor);
    return page;
}

// The selector comes last: with it the editor begins to lay itself out.
void add_members(MATRIX_EDIT *editor, bool with_curves)
{
    MATRIX_EDIT_VALUES &values = editor->current;
    watch(editor->non_uniform_layer, new_stretch_layer(editor));
    watch(editor->trans_group,
          new_ruler_group(editor, with_curves, values.translation, "trans", translation));
    watch(editor->scale_ruler, new_scale_ruler(editor, with_curves));
    watch(editor->rot_group,
          new_ruler_group(editor, with_curves, values.rotation, "rot", rotation));
    watch(editor->ruler_page, new_page("ruler", mfNorthWest));

    SELECTOR *selector = new_item(Selector, I_Name, "mode", I_Size, all, 1, I_End);
    send(editor, "add-inter", selector);
    BUTTON *first = send(selector, "add-group", editor->ruler_page, 2.0, 1.0);
    send(selector, "add-group", new_plane_page(editor), 2.0, 1.0);
    send(selector, "add-group", new_sphere_page(editor), 2.0, 1.0);
    watch(editor->reset_button, new_item(Button, I_Name, "reset", I_Instance, editor, I_Method,
                                         "reset-matrix", I_Size, 2, 1, I_End));
    send(selector, "add-inter", editor->reset_button);
    send(editor->reset_button, "set-action", "default-action");
    send(selector, "active-this", first);
    watch(editor->selector, selector);
}

// The user can take members away with the editor of panels.
bool is_whole(const MATRIX_EDIT *editor)
{
    return editor->selector && editor->trans_group && editor->scale_ruler && editor->rot_group &&
           editor->ruler_page;
}

template <class Do> void for_all_pages(const MATRIX_EDIT *editor, Do action)
{
    if (!editor->selector) return;
    for (ITEM *member : members(as_group(editor->selector))) {
        INSTANCE *page = reinterpret_cast<INTERACTIVE *>(member)->target;
        if (member != as_item(editor->reset_button) && g_has_superclass(page, Group))
            action(reinterpret_cast<GROUP *>(page));
    }
}

// ---- the layout

// The pickers need a square. What is left above it shows rulers whichever page is chosen.
void place_rulers(MATRIX_EDIT *editor)
{
    constexpr double rows_beside_square = 2, rounding = 1e-9;
    double width = 0, height = 0;
    send(editor, "get-size", &width, &height);
    const double free = height - width - rows_beside_square + rounding;
    const bool is_distance = editor->mode & MATRIX_EDIT_SCALE_DISTANCE;
    auto home = [editor](bool has_room) -> GROUP * {
        if (editor->mode & MATRIX_EDIT_JUST_ROTATE) return nullptr;
        return has_room ? as_group(editor) : editor->ruler_page;
    };
    const std::pair<ITEM *, GROUP *> places[] = {
        {as_item(editor->trans_group), home(!is_distance && free >= three_rulers)},
        {as_item(editor->scale_ruler), home(free >= one_ruler + (is_distance ? 0 : three_rulers))},
        {as_item(editor->rot_group), editor->ruler_page}};
    if (std::ranges::all_of(places, [](auto place) { return place.first->group == place.second; }))
        return;
    for (auto [item, group] : places)
        if (item->group) send(item->group, "remove-inter", item);
    for (auto [item, group] : places)
        if (group) send(group, "add-inter", item);
}

// Buttons and text fields share a row.
void make_buttons_equal(GROUP *group)
{
    std::vector<ITEM *> row;
    for (ITEM *member : members(group))
        if (g_has_superclass(member, Button) || g_has_superclass(member, Input))
            row.push_back(member);
    for (ITEM *member : row) {
        send(member, "set-rel-size-mode", 1, 0);
        send(member, "set-pref-size", 1.0 / double(row.size()), 1.0);
    }
}

// ---- the matrix

void zero_values(MATRIX_EDIT *editor)
{
    editor->current = editor->applied = {{}, 1, {}, {}, {0, 0, 1}, {}, {1, 1, 1}};
}

void scene_freed(INSTANCE *, void *editor)
{
    static_cast<MATRIX_EDIT *>(editor)->scene = nullptr;
    send(editor, "set-matrix", nullptr);
}

void set_scene(MATRIX_EDIT *editor, INSTANCE *scene)
{
    forget(editor->scene, scene_freed, editor);
    editor->scene = scene;
    when_freed(scene, scene_freed, editor);
}

} // namespace

// ---- made and freed

/// Makes an editor for a matrix of the caller, or for none yet. With `function_mode` 1 its rulers
/// can follow curves of the main time.
extern "C" void *matrix_edit_new_instance(const char *name, MATRIX44 *matrix, int function_mode)
{
    ZL_RECEIVER(CLASS, on_class);
    MATRIX_EDIT *editor = send(self, "^new-instance", name);
    if (!editor) return self.fail("");
    editor->mode = MATRIX_EDIT_SCALE;
    send(editor, "set-pref-size", 8.0, 10.0);
    send(editor, "set-matrix", matrix);
    add_members(editor, function_mode == 1);
    make_buttons_equal(as_group(editor->selector));
    for_all_pages(editor, make_buttons_equal);
    send(editor->selector, "calc-inter");
    send(editor, "calc-inter");
    return self.done(editor);
}
ZL_METHOD(Matrix_Edit, "new-instance", matrix_edit_new_instance, 0);

extern "C" void *matrix_edit_new_item(const char *name)
{
    static MATRIX44 dummy;
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", name, &dummy, 1));
}
ZL_METHOD(Matrix_Edit, "new-item", matrix_edit_new_item, 0);

extern "C" void *matrix_edit_free()
{
    ZL_RECEIVER(MATRIX_EDIT);
    set_scene(self, nullptr);
    unbind_members(as_group(self));
    for_all_pages(self, unbind_members);
    if (self->non_uniform_layer) unbind_members(as_group(self->non_uniform_layer));
    close_layer(self->non_uniform_layer);
    for (ITEM *item : {as_item(self->trans_group), as_item(self->scale_ruler)})
        if (item && !item->group) send(item, "delete");
    for (GROUP **group : {&self->trans_group, &self->rot_group, &self->ruler_page})
        watch(*group, nullptr);
    watch(self->scale_ruler, nullptr);
    watch(self->selector, nullptr);
    watch(self->reset_button, nullptr);
    watch(self->sphere, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Matrix_Edit, "free", matrix_edit_free, 0);

// ---- the matrix

/// Edits another matrix, with all controls at their start. Without one the editor is inactive.
extern "C" void *matrix_edit_set_matrix(MATRIX44 *matrix)
{
    ZL_RECEIVER(MATRIX_EDIT);
    set_scene(self, nullptr);
    self->matrix = matrix;
    send(self, "set", matrix ? ACTIVE : INACTIVE);
    zero_values(self);
    return self.done(send(self, "update"));
}
ZL_METHOD(Matrix_Edit, "set-matrix", matrix_edit_set_matrix, 0);

/// Edits the matrix of a scene for as long as that exists; any other object leaves it none.
extern "C" void *matrix_edit_current_inst_matrix(INSTANCE *object)
{
    ZL_RECEIVER(MATRIX_EDIT);
    if (!g_has_superclass(object, Scene)) return self.done(send(self, "set-matrix", nullptr));
    auto *scene = reinterpret_cast<SCENE *>(object);
    send(self, "set-matrix", &scene->matrix);
    set_scene(self, object);
    if (!scene->matrix_flag) send(self, "set", INACTIVE);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "current-inst-matrix", matrix_edit_current_inst_matrix, 0);

/// Makes the matrix the identity, and performs the editor's action.
extern "C" void *matrix_edit_reset_matrix()
{
    ZL_RECEIVER(MATRIX_EDIT);
    if (!self->matrix) return self.done();
    Held held(self);
    g_matrix44_set_identity(*self->matrix);
    zero_values(self);
    send(self, "update");
    send_stored(self, self->action, nullptr);
    send(self, "use-redraw-flag", nullptr);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "reset-matrix", matrix_edit_reset_matrix, 0);

/// Makes the matrix the view of the standard graphic device.
extern "C" void *matrix_edit_set_graphic_view()
{
    ZL_RECEIVER(MATRIX_EDIT);
    GRAPHICDEVICE *device = self->matrix ? graphic_device() : nullptr;
    if (device) device->transform(G_MODE_SET, G_MATRIX_VIEW, *self->matrix);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "set-graphic-view", matrix_edit_set_graphic_view, 0);

// ---- modes

/// With MATRIX_EDIT_SCALE_DISTANCE the scale stands for a distance, which begins anew after each
/// turn; without it for a size.
extern "C" void *matrix_edit_set_scale_dist(int flags)
{
    ZL_RECEIVER(MATRIX_EDIT);
    if (!((flags ^ self->mode) & MATRIX_EDIT_SCALE_DISTANCE)) return self.done();
    self->mode ^= MATRIX_EDIT_SCALE_DISTANCE | MATRIX_EDIT_SCALE;
    if (self->scale_ruler)
        send(self->scale_ruler, "set-label",
             flags & MATRIX_EDIT_SCALE_DISTANCE ? "scale distance" : "scale");
    return self.done(send(self, "calc-inter"));
}
ZL_METHOD(Matrix_Edit, "set-scale-dist", matrix_edit_set_scale_dist, 0);

/// With MATRIX_EDIT_JUST_ROTATE the editor has no rulers to move and to scale. A change of this
/// mode resets the matrix.
extern "C" void *matrix_edit_just_rotate(int flags)
{
    ZL_RECEIVER(MATRIX_EDIT);
    if (!((flags ^ self->mode) & MATRIX_EDIT_JUST_ROTATE)) return self.done();
    self->mode ^= MATRIX_EDIT_JUST_ROTATE;
    send(self, "calc-inter");
    return self.done(send(self, "reset-matrix"));
}
ZL_METHOD(Matrix_Edit, "just-rotate", matrix_edit_just_rotate, 0);

/// The button "reset" sends the method to the target, or to itself for NULL.
extern "C" void *matrix_edit_set_reset_button(INSTANCE *target, const char *method)
{
    ZL_RECEIVER(MATRIX_EDIT);
    BUTTON *button = self->reset_button;
    if (!button) return self.done(nullptr);
    send(button, "set-instance", target ? target : as_instance(button));
    send(button, "set-method", method);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "set-reset-button", matrix_edit_set_reset_button, 0);

// ---- the group

extern "C" void *matrix_edit_spread_redraw_flag(int flag)
{
    ZL_RECEIVER(MATRIX_EDIT);
    send(self, "^spread-redraw-flag", flag);
    for_all_pages(self, [flag](GROUP *page) { send(page, "spread-redraw-flag", flag); });
    for (ITEM *item : {as_item(self->trans_group), as_item(self->scale_ruler)})
        if (item) send(item, "spread-redraw-flag", flag);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "spread-redraw-flag", matrix_edit_spread_redraw_flag, 0);

extern "C" void *matrix_edit_calc_inter()
{
    ZL_RECEIVER(MATRIX_EDIT);
    if (!is_whole(self)) return self.done(send(self, "^calc-inter"));
    GROUP *shown = self->selector->page;
    send(self->selector, "select-group", nullptr);
    place_rulers(self);
    send(self, "^calc-inter");
    send(self->ruler_page, "calc-inter");
    send(self->selector, "select-group", shown);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "calc-inter", matrix_edit_calc_inter, 0);

extern "C" void *matrix_edit_update()
{
    ZL_RECEIVER(MATRIX_EDIT);
    send(self, "^update");
    if (self->non_uniform_layer) send(self->non_uniform_layer, "update");
    return self.done();
}
ZL_METHOD(Matrix_Edit, "update", matrix_edit_update, 0);
