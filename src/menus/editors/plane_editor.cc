// Plane_Editor, the button that edits a client's plane, and its layer. The plane in the graphic
// window is a Plane_Object.
#include "zolpa/menus/plane_editor.h"

#include <string_view>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "math/linear/vec3.hh"
#include "widgets/composite.hh"
#include "zolpa/math.h"
#include "zolpa/menus/matrix_edit.h"
#include "zolpa/widgets.h"

using namespace zl;

ZL_CLASS(Plane_Editor, Button, PLANE_EDITOR);

namespace
{

// ---- the layer

class LayerMaker
{
public:
    explicit LayerMaker(PLANE_EDITOR *editor)
        : editor(editor),
          layer(new_item(Layer, I_Name, "plane-editor-layer", I_Label, "plane editor", I_Size, 9.5,
                         18.25, I_HelpText, "No help available.", I_FillMode, mfMouseRelative,
                         I_Pos, 0, 0, I_End))
    {
    }

    LAYER *make()
    {
        add_options();
        add_buttons();
        ITEM *selector = add_selector();
        add_last_rows();
        // The pages take the room that is left.
        send(selector, "add-group", ruler_page(), 4.5, 1.0);
        ITEM *button = send(selector, "add-group", matrix_page(), 4.5, 1.0);
        send(selector, "active-this", button);
        return layer;
    }

private:
    ITEM *control(CLASS *isa, const char *name, const char *label, const char *method, double width,
                  const char *help, int fill_mode = mfNorthWest) const
    {
        ITEM *item =
            new_item(isa, I_Name, name, I_Label, label, I_RSizeX, width, I_SizeY, 1, I_FillMode,
                     fill_mode, I_Redraw, 1, I_Instance, editor, I_Method, method, I_End);
        if (help) send(item, "set-help-text", help);
        return item;
    }
    void add(ITEM *item) const { send(layer, "add-inter", item); }

    void add_options() const
    {
        auto box = [&](const char *name, const char *help, const char *method = "object-flags") {
            return control(Checkbox, name, name, method, 0.25, help);
        };
        add(new_item(
            CheckField, I_Name, "options", I_Var, &editor->flags, I_RSizeX, 1, I_SizeY, 1,
            I_FillMode, mfNorthWest, I_NewBox, PLANE_EDITOR_SHOWS,
            box("show", "Displays the plane on the graphics window.", "ins-del-object"), I_NewBox,
            PLANE_OBJECT_BOX,
            box("bndbox", "Draws the bounding box of the currently\ndisplayed object."), I_NewBox,
            PLANE_OBJECT_OUTLINE,
            box("outline",
                "Shows the intersections of the plane with\nthe bounding box of the object."),
            I_NewBox, PLANE_OBJECT_GRID, box("grid", "Draws a grid on the plane."), I_End));
    }

    void add_buttons() const
    {
        const struct {
            const char *name, *label, *method, *help;
        } buttons[] = {
            {"force", "force", "force-plane",
             "Forces the plane in the bounding box\nof the displayed object. Only the\n"
             "distance of the plane is altered, not\nthe normal."},
            {"normalize", "normalize", "normalize",
             "Normalizes the normal of the plane, i.e.\nsets its length to one and adjusts the\n"
             "distance."},
            {"invert", "invert", "invert", nullptr},
            {"force-xy", "|| xy", "force-plane", "Forces a plane parallel to the xy-plane."},
            {"force-xz", "|| xz", "force-plane", "Forces a plane parallel to the xz-plane."},
            {"force-yz", "|| yz", "force-plane", "Forces a plane parallel to the yz-plane."}};
        for (const auto &[name, label, method, help] : buttons)
            add(control(Button, name, label, method, 1.0 / 3, help));
    }

    GROUP *ruler_page() const
    {
        auto ruler = [&](const char *name, double *variable, double limit, double scale) -> ITEM * {
            return new_item(Ruler, I_Name, name, I_Var, variable, dfDouble, I_RSizeX, 1, I_SizeY, 1,
                            I_FillMode, mfNorthWest, I_Redraw, 1, I_Instance, editor, I_Method,
                            "normal-changed", I_MinMax, -limit, limit, I_Scale, scale, I_Offset, 0,
                            I_StepSize, scale / 10, I_End);
        };
        return new_item(Group, I_Name, "normal mode", I_Size, MENU_MAX_SIZE, 4, I_FillMode,
                        mfNorthWest, I_Item, ruler("normal-x", editor->normal, 100, 10), I_Item,
                        ruler("normal-y", editor->normal + 1, 100, 10), I_Item,
                        ruler("normal-z", editor->normal + 2, 100, 10), I_Item,
                        ruler("distance", &editor->distance, 100000, 2), I_End);
    }

    GROUP *matrix_page() const
    {
        GROUP *page = send(Matrix_Edit, "new-instance", "trans mode", &editor->matrix, 0);
        send(page, "set-rel-size-mode", 1, 0);
        send(page, "set-pref-size", 1.0, MENU_MAX_SIZE);
        send(page, "set-instance", editor);
        send(page, "set-method", "matrix-changed");
        send(page, "set-redraw-flag", 1);
        return page;
    }

    ITEM *add_selector() const
    {
        ITEM *selector =
            new_item(Selector, I_Name, "selector", I_FillMode, mfNorthWest, I_RSizeX, 1, I_SizeY, 1,
                     I_HelpText,
                     "The plane can be altered either by\ndirectly manipulating the normal "
                     "and\nthe distance or by translating and\nrotationg it interactively.",
                     I_End);
        add(selector);
        return selector;
    }

    void add_last_rows() const
    {
        add(control(Button, "dismiss", "dismiss", "open-close-layer", 0.5, "Closes this layer.",
                    mfSouthEast));
        add(new_item(CheckField, I_Name, "test", I_Size, 1.5, 1, I_Var, &editor->flags, I_FillMode,
                     mfSouthWest, I_NewBox, PLANE_OBJECT_CLIPS,
                     control(Checkbox, "clipogl", "!", "clipogl", 1,
                             "Enables OpenGL clipping.\n(EXPERIMENTAL)"),
                     I_End));
        add(new_item(Ruler, I_Name, "grid spacing", I_RSizeX, 1, I_SizeY, 1, I_Var, nullptr,
                     dfDouble, I_Min, 0.01, I_Max, 100, I_Scale, 1, I_StepSize, 0.1, I_Offset, 0,
                     I_EvalFn, g_eval_exp10_fn, g_eval_log10_fn, I_FillMode, mfSouthEast, I_Redraw,
                     1, I_HelpText,
                     "Sets the distance between two neighbouring\nlines of the grid.", I_End));
    }

    PLANE_EDITOR *editor;
    LAYER *layer;
};

// The layer is freed after the event, and the editor may be gone before.
void close(PLANE_EDITOR *editor)
{
    if (!editor->option_layer) return;
    if (ITEM *page = send(editor->option_layer, "get-entry-by-name", "trans mode", 0))
        send(page, "set-matrix", nullptr);
    unbind_members(as_group(editor->option_layer));
    close_layer(editor->option_layer);
}

// ---- the plane

void hide(PLANE_EDITOR *editor)
{
    PLANE_OBJECT *object = editor->plane_object;
    editor->plane_object = nullptr;
    editor->flags &= ~PLANE_EDITOR_SHOWS;
    if (!object) return;
    send(editor, "check-object");
    if (standard_manager) send(standard_manager, "remove-display-object", object, "display");
    send(object, "delete");
}

void *set_plane(PLANE_EDITOR *editor, const Vec3 &normal, double distance)
{
    normal.copy_to(editor->normal);
    editor->distance = distance;
    Held held(editor);
    send(editor, "normal-changed");
    return send(editor, "smart-update");
}

} // namespace

// ---- made and freed

/// Makes an editor, which is inactive until it is given a plane with "set-variable".
extern "C" void *plane_editor_new_instance(const char *label)
{
    ZL_RECEIVER(CLASS, on_class);
    PLANE_EDITOR *editor = send(self, "^new-instance", nullptr, nullptr, label);
    if (!editor) return self.done(nullptr);
    g_matrix44_set_identity(editor->matrix);
    Vec3(1, 1, 1).copy_to(editor->normal);
    Vec3(1, 1, 1).copy_to(editor->line_color);
    editor->flags = PLANE_OBJECT_BOX | PLANE_OBJECT_OUTLINE | PLANE_OBJECT_GRID;
    send(editor, "set-name", "plane-editor");
    send(editor, "set-label", "plane editor");
    send(editor, "set-pref-size", 3.0, 1.0);
    send(editor, "set-fill-mode", mfNorthWest);
    send(editor, "@Button:set-action", "default-action");
    send(editor, "@Button:set-instance", editor);
    send(editor, "@Button:set-method", "open-close-layer");
    send(editor, "set-redraw-flag", 0);
    send(editor, "set-variable", nullptr, nullptr);
    send(editor, "set-add-action", "add-self", "remove-self");
    return self.done(editor);
}
ZL_METHOD(Plane_Editor, "new-instance", plane_editor_new_instance, 0);

extern "C" void *plane_editor_new_item(const char *label)
{
    ZL_RECEIVER(CLASS, on_class);
    PLANE_EDITOR *editor = send(self, "new-instance", label);
    return editor ? self.done(editor) : self.fail("");
}
ZL_METHOD(Plane_Editor, "new-item", plane_editor_new_item, 0);

extern "C" void *plane_editor_free()
{
    ZL_RECEIVER(PLANE_EDITOR);
    g_strfree(self->listener_method);
    watch(self->listener, nullptr);
    close(self);
    hide(self);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Plane_Editor, "free", plane_editor_free, 0);

// ---- settings

/// Edits the plane with this normal and distance. With NULL for either the editor is inactive.
extern "C" void *plane_editor_set_variable(VEC3 *normal, double *distance)
{
    ZL_RECEIVER(PLANE_EDITOR);
    self->normal_variable = normal;
    self->distance_variable = distance;
    if (normal && distance) {
        Vec3(*normal).copy_to(self->normal);
        self->distance = *distance;
        self->flags &= ~PLANE_EDITOR_UNBOUND;
        send(self, "smart-update");
    } else {
        self->flags |= PLANE_EDITOR_UNBOUND;
        self->flags &= ~(PLANE_EDITOR_REOPENS | PLANE_EDITOR_RESHOWS);
        hide(self);
        close(self);
    }
    send(self, "set", normal && distance ? ACTIVE : INACTIVE);
    return self.done();
}
ZL_METHOD(Plane_Editor, "set-variable", plane_editor_set_variable, 0);

extern "C" void *plane_editor_set_label(const char *text)
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (self->option_layer) send(self->option_layer, "set-label", text);
    return self.done(send(self, "^set-label", text));
}
ZL_METHOD(Plane_Editor, "set-label", plane_editor_set_label, 0);

/// The colour of the plane's lines in the graphic window.
extern "C" void *plane_editor_set_line_color(VEC3 *rgb)
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (rgb) Vec3(*rgb).copy_to(self->line_color);
    return self.done();
}
ZL_METHOD(Plane_Editor, "set-line-color", plane_editor_set_line_color, 0);

/// The listener, which is told of every change of the plane for as long as it lives.
extern "C" void *plane_editor_set_instance(INSTANCE *listener)
{
    ZL_RECEIVER(PLANE_EDITOR);
    watch(self->listener, listener);
    return self.done();
}
ZL_METHOD(Plane_Editor, "set-instance", plane_editor_set_instance, 0);

/// What the listener is sent, with the editor as the argument.
extern "C" void *plane_editor_set_method(const char *method)
{
    ZL_RECEIVER(PLANE_EDITOR);
    store_method(self->listener_method, method);
    return self.done();
}
ZL_METHOD(Plane_Editor, "set-method", plane_editor_set_method, 0);

// The button always opens and closes its layer.
extern "C" void *plane_editor_set_action(const char *)
{
    Self<PLANE_EDITOR> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Plane_Editor, "set-action", plane_editor_set_action, 0);

// ---- changes of the plane

/// Copies the plane into the client's variables, and tells the listener.
extern "C" void *plane_editor_normal_changed()
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (!self->normal_variable || !self->distance_variable) return self.done();
    Vec3(self->normal).copy_to(*self->normal_variable);
    *self->distance_variable = self->distance;
    if (self->listener && names_method(self->listener_method))
        send_stored(self->listener, self->listener_method, self);
    return self.done();
}
ZL_METHOD(Plane_Editor, "normal-changed", plane_editor_normal_changed, 0);

extern "C" void *plane_editor_smart_update()
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (self->option_layer) send(self->option_layer, "update");
    return self.done();
}
ZL_METHOD(Plane_Editor, "smart-update", plane_editor_smart_update, 0);

/// Changes the normal as the user would.
extern "C" void *plane_editor_set_plane_normal(VEC3 *normal)
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (!normal) return self.fail("plane_editor_set_plane_normal: NULL argument");
    return self.done(set_plane(self, *normal, self->distance));
}
ZL_METHOD(Plane_Editor, "set-plane-normal", plane_editor_set_plane_normal, 0);

/// Changes the distance as the user would.
extern "C" void *plane_editor_set_plane_distance(double distance)
{
    ZL_RECEIVER(PLANE_EDITOR);
    return self.done(set_plane(self, self->normal, distance));
}
ZL_METHOD(Plane_Editor, "set-plane-distance", plane_editor_set_plane_distance, 0);

/// Gives the same plane a normal of length 1. A normal of length 0 stays.
extern "C" void *plane_editor_normalize()
{
    ZL_RECEIVER(PLANE_EDITOR);
    const double size = length(self->normal);
    if (!(size > 0)) return self.done();
    return self.done(set_plane(self, Vec3(self->normal) / size, self->distance / size));
}
ZL_METHOD(Plane_Editor, "normalize", plane_editor_normalize, 0);

/// Gives the same plane the opposite normal.
extern "C" void *plane_editor_invert()
{
    ZL_RECEIVER(PLANE_EDITOR);
    return self.done(set_plane(self, Vec3() - Vec3(self->normal), 0 - self->distance));
}
ZL_METHOD(Plane_Editor, "invert", plane_editor_invert, 0);

// The name of the button tells which way the plane is to face, if any.
extern "C" void *plane_editor_force_plane(const ITEM *button)
{
    ZL_RECEIVER(PLANE_EDITOR);
    const std::string_view name = button && button->name ? button->name : "";
    VEC3 normal = {double(name == "force-yz"), double(name == "force-xz"),
                   double(name == "force-xy")};
    if (self->plane_object) send(self->plane_object, "force-visible-plane", &normal);
    return self.done();
}
ZL_METHOD(Plane_Editor, "force-plane", plane_editor_force_plane, 0);

// The plane turns round the centre of what is seen of it, and moves with that. A plane outside the
// box keeps the centre that it had last.
extern "C" void *plane_editor_matrix_changed()
{
    ZL_RECEIVER(PLANE_EDITOR);
    Vec3 normal, shift;
    for (int i = 0; i < 3; i++) {
        normal[i] = dot(self->matrix[i], self->normal);
        shift[i] = self->matrix[i][3];
    }
    g_matrix44_set_identity(self->matrix);
    PLANE_OBJECT *object = self->plane_object;
    if (!object || !(length(normal) > 0)) return self.done();
    send(object, "cut");
    send(object, "calc-center");
    const Vec3 old = self->normal;
    const Vec3 centre =
        Vec3(object->center) - old * ((dot(old, object->center) - self->distance) / dot(old, old));
    return self.done(set_plane(self, unit(normal), dot(unit(normal), centre + shift)));
}
ZL_METHOD(Plane_Editor, "matrix-changed", plane_editor_matrix_changed, 0);

// ---- the plane in the graphic window

/// Shows the plane in the graphic window, or hides it when it is shown.
extern "C" void *plane_editor_ins_del_object()
{
    ZL_RECEIVER(PLANE_EDITOR);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("cannot get standard manager");
    if (self->plane_object) {
        hide(self);
    } else {
        self->plane_object = send(Plane_Object, "new-instance", "plane");
        if (!self->plane_object) return self.done(nullptr);
        send(self->plane_object, "set-parent", self);
        send(manager, "add-display-object", self->plane_object, "display");
        send(self, "object-flags");
        self->flags |= PLANE_EDITOR_SHOWS;
        send(self, "check-object");
    }
    return self.done(send(self, "smart-update"));
}
ZL_METHOD(Plane_Editor, "ins-del-object", plane_editor_ins_del_object, 0);

extern "C" void *plane_editor_object_flags()
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (self->plane_object) self->plane_object->flags = self->flags & ~255;
    return self.done();
}
ZL_METHOD(Plane_Editor, "object-flags", plane_editor_object_flags, 0);

// Two controls of the layer belong to the plane object.
extern "C" void *plane_editor_check_object()
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (!self->option_layer) return self.done();
    PLANE_OBJECT *object = self->plane_object;
    if (ITEM *ruler = send(self->option_layer, "get-entry-by-name", "grid spacing", 0))
        send(ruler, "set-variable", object ? &object->grid_spacing : nullptr);
    if (ITEM *field = send(self->option_layer, "get-entry-by-name", "test", 0))
        send(field, "set", object ? ACTIVE : INACTIVE);
    return self.done();
}
ZL_METHOD(Plane_Editor, "check-object", plane_editor_check_object, 0);

extern "C" void *plane_editor_clipogl()
{
    ZL_RECEIVER(PLANE_EDITOR);
    int on = self->flags & PLANE_OBJECT_CLIPS;
    if (self->plane_object) send(self->plane_object, "set-clipogl", &on);
    return self.done();
}
ZL_METHOD(Plane_Editor, "clipogl", plane_editor_clipogl, 0);

// ---- the layer

/// Opens the layer with the controls, or closes it when it is open.
extern "C" void *plane_editor_open_close_layer()
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (self->option_layer) {
        close(self);
        return self.done();
    }
    watch(self->option_layer, LayerMaker(self).make());
    send(self, "check-object");
    send(self->option_layer, "show");
    return self.done();
}
ZL_METHOD(Plane_Editor, "open-close-layer", plane_editor_open_close_layer, 0);

// The layer and the plane go away with the editor's panel, and come back with it.
extern "C" void *plane_editor_remove_self()
{
    ZL_RECEIVER(PLANE_EDITOR);
    if (self->plane_object) self->flags |= PLANE_EDITOR_RESHOWS;
    if (self->option_layer) self->flags |= PLANE_EDITOR_REOPENS;
    hide(self);
    close(self);
    return self.done();
}
ZL_METHOD(Plane_Editor, "remove-self", plane_editor_remove_self, 0);

extern "C" void *plane_editor_add_self()
{
    ZL_RECEIVER(PLANE_EDITOR);
    const int flags = self->flags;
    self->flags &= ~(PLANE_EDITOR_REOPENS | PLANE_EDITOR_RESHOWS);
    if (flags & PLANE_EDITOR_REOPENS && !self->option_layer) send(self, "open-close-layer");
    if (flags & PLANE_EDITOR_RESHOWS && !self->plane_object) send(self, "ins-del-object");
    return self.done();
}
ZL_METHOD(Plane_Editor, "add-self", plane_editor_add_self, 0);
