// The group "object-tree" of the page "manag": the user marks an object, copies it into the tree,
// puts a scene around the current object, or deletes it.
#include <utility>

#include "kernel/objects/class_tree.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "menus/pages/pages.hh"
#include "zolpa/scene/time_object.h"
#include "zolpa/scene/time_series.h"

using namespace zl;

namespace
{

INSTANCE *mark_instance; // holds a reference
ITEM *mark_button;

// NULL for anything else.
SCENE *scene_or_null(void *object)
{
    return g_has_superclass(object, Scene) ? static_cast<SCENE *>(object) : nullptr;
}

} // namespace

ITEM *zl::new_tree_group()
{
    static const struct {
        const char *method;
        int redraw;
        const char *help;
    } buttons[] = {
        {"mark", 0, "Mark a scene for a \"copy\" or\n\"hardcopy\" operation"},
        {"copy", 1,
         "Copy a marked scene.\nIn most cases the marked scene is not physically copied but a link "
         "is created"},
        {"hardcopy", 1,
         "Physically copies a marked scene to the current position in the scene tree"},
        {"expand", 0,
         "Inserts a scene at the current position.\nThis can be useful if you want to have the "
         "current object attached to a scene for the use of the \"scene display method\" or the "
         "\"scene suprop\" mechanism."},
        {"delete-one", 1,
         "Delete the current object.\nIf called on a Scene the \"next\" Scene\nwill remain alive."},
        {"delete-all", 1,
         "Delete the current object.\nIf called on a Scene its \"next\" Scene\nwill be deleted as "
         "well."}};
    GROUP *group = new_item(Group, I_Name, "object-tree", I_Border, bfBorder, I_SizeY, 2.5, I_End);
    for (auto [method, redraw, help] : buttons)
        send(group, "add-inter",
             new_item(Button, I_Method, method, I_Self, I_SizeX, 3.3333, I_Redraw, redraw,
                      I_HelpText, help, I_End));
    watch(mark_button, group->first_item);
    when_freed(
        group, [](INSTANCE *, void *) { refer(mark_instance, nullptr); }, nullptr);
    return as_item(group);
}

// ---- the mark

INSTANCE *zl::marked_object()
{
    return mark_instance;
}

void zl::show_mark()
{
    if (!mark_button) return;
    send(mark_button, "set-label", mark_instance ? "unmark" : "mark");
    send(mark_button, "set-color-index", mark_instance ? marked_color : BACKGROUND_COLOR);
}

static void set_mark(INSTANCE *object)
{
    refer(mark_instance, object);
    if (standard_manager) send(standard_manager, "recalc-cross");
}

/// Returns the object that the user has marked, or NULL. No reference is taken.
extern "C" void *manager_get_mark_instance()
{
    Self<MANAGER> self(on_instance);
    return self ? self.done(mark_instance) : self.refuse();
}
ZL_METHOD(Manager, "get-mark-instance", manager_get_mark_instance, 0);

/// Marks the current object; when one is marked, takes the mark away.
extern "C" void *button_mark()
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (!standard_manager) return self.fail("button_mark: No mgr");
    set_mark(mark_instance ? nullptr : current_object());
    return self.done();
}
ZL_METHOD(Button, "mark", button_mark, 0);

/// Marks the scene's object in the place of what was marked before.
extern "C" void *scene_mark_object_send()
{
    ZL_RECEIVER(SCENE);
    set_mark(self->object);
    return self.done();
}
ZL_METHOD(Scene, "mark-object-send", scene_mark_object_send, 0);

/// Marks the chain of what the animation shows now.
extern "C" void *time_object_mark_object_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    set_mark(as_instance(self->object));
    return self.done();
}
ZL_METHOD(Time_Object, "mark-object-send", time_object_mark_object_send, 0);

/// Marks the object in the first link of the chain that the animation shows now.
extern "C" void *time_object_mark_geometry_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    set_mark(self->object ? self->object->object : nullptr);
    return self.done();
}
ZL_METHOD(Time_Object, "mark-geometry-send", time_object_mark_geometry_send, 0);

// ---- copies

namespace
{

struct CopyKind {
    const char *message, *prefix;
    bool links; // the tree may share the marked object
};

SCENE *new_scene_around(INSTANCE *object, const std::string &name)
{
    SCENE *scene = send(Scene, "new-instance", name.c_str());
    if (scene) send(scene, "set-object", object);
    return scene;
}

// A scene for the chain behind `current`, which the caller owns. A marked scene joins the chain
// itself, as a copy, unless both have a next one.
SCENE *new_piece(const SCENE *current, const CopyKind &kind)
{
    const SCENE *marked = scene_or_null(mark_instance);
    const bool wraps = !marked || (marked != current && marked->next_scene && current->next_scene);
    const bool has_other_holders = mark_instance->refcount > 0;
    const std::string name = copy_name(kind.prefix, mark_instance->name);
    if (wraps && (kind.links || !has_other_holders)) return new_scene_around(mark_instance, name);
    INSTANCE *copy = send_stored(mark_instance, kind.message);
    if (!copy || !wraps) return scene_or_null(copy);
    SCENE *wrapper = new_scene_around(copy, name);
    send(copy, "delete");
    return wrapper;
}

const char *why_no_copy(SCENE *current, const CopyKind &kind)
{
    if (!mark_instance) return "Need a marked Instance";
    if (!current) return "Must stay on a Scene";
    // The mark lies on the path, or leads to the current scene by another way.
    const bool closes_ring = kind.links && mark_instance != as_instance(current) &&
                             leads_to(mark_instance, as_instance(current));
    return closes_ring ? "loop detected" : nullptr;
}

void *copy_marked(Self<INSTANCE> &self, const CopyKind &kind)
{
    if (!self) return self.refuse();
    if (!standard_manager) return self.fail("copy_marked: no mgr");
    SCENE *current = scene_or_null(current_object());
    if (const char *reason = why_no_copy(current, kind)) {
        g_infobox(kind.message, reason);
        return self.done(nullptr);
    }
    const bool is_empty = !current->object && !g_has_superclass(current, TimeScene);
    if (kind.links && is_empty && mark_instance != as_instance(current)) {
        send(current, "set-object", mark_instance);
    } else {
        SCENE *piece = new_piece(current, kind);
        if (!piece) return self.fail("copy_marked: the marked instance can't be copied");
        if (current->next_scene) send(piece, "set-next", current->next_scene);
        send(current, "set-next", piece);
        send(piece, "delete");
    }
    send(standard_manager, "recalc-cross");
    return self.done();
}

} // namespace

/// Puts the marked object into the current scene when that is empty, and else behind it. The tree
/// shares the object, but gets a copy of a scene. Returns NULL after a note to the user.
extern "C" void *button_copy()
{
    Self<INSTANCE> self(on_both);
    return copy_marked(self, {"copy", "C:", true});
}
ZL_METHOD(Button, "copy", button_copy, 0);

/// Puts a copy of the marked object behind the current scene.
extern "C" void *button_hardcopy()
{
    Self<INSTANCE> self(on_both);
    return copy_marked(self, {"hardcopy", "H:", false});
}
ZL_METHOD(Button, "hardcopy", button_hardcopy, 0);

// ---- the place of the current object in the scene before it

namespace
{

struct Slot {
    INSTANCE **pointer = nullptr; // NULL when no scene has the object
    char code = ' ';              // of the way to what is put there
};

Slot slot_of(const INSTANCE_NODE *top)
{
    SCENE *parent = top->next ? scene_or_null(top->next->object) : nullptr;
    if (!parent) return {};
    const bool is_next = as_instance(parent->next_scene) == top->object;
    const bool is_object = parent->object == top->object;
    if (is_next && (top->kind == 'n' || !is_object))
        return {reinterpret_cast<INSTANCE **>(&parent->next_scene), 'n'};
    if (is_object) return {&parent->object, 'd'};
    auto *timed = reinterpret_cast<TIMESCENE *>(parent);
    if (g_has_superclass(parent, TimeScene) && timed->dynamic == top->object)
        return {&timed->dynamic, 'n'};
    return {};
}

// The successor, if there is one, becomes the current object.
void replace_current(MANAGER *manager, Slot slot, INSTANCE *successor)
{
    send(manager, "pop-instance");
    if (slot.pointer) refer(*slot.pointer, successor);
    if (successor) send(manager, "push-instance", successor, slot.code);
    send(manager, "recalc-cross");
}

void *delete_current(Self<INSTANCE> &self, const char *title, bool keeps_next)
{
    if (!self) return self.refuse();
    MANAGER *manager = standard_manager;
    if (!manager || !manager->instances) return self.fail("no instance to delete");
    const Slot slot = slot_of(manager->instances);
    if (!slot.pointer) {
        g_infobox(title, "Can't delete this object");
        return self.done(nullptr);
    }
    SCENE *scene = scene_or_null(*slot.pointer);
    SCENE *next = scene && keeps_next ? std::exchange(scene->next_scene, nullptr) : nullptr;
    replace_current(manager, slot, as_instance(next));
    if (next) send(next, "delete"); // the reference of the deleted scene
    return self.done();
}

} // namespace

/// Puts a new scene round the current object.
extern "C" void *button_expand()
{
    ZL_RECEIVER(INSTANCE, on_both);
    const INSTANCE_NODE *top = standard_manager ? standard_manager->instances : nullptr;
    if (!top) return self.done(nullptr);
    const Slot slot = slot_of(top);
    if (top->next) {
        auto *timed = reinterpret_cast<const TIMESCENE *>(top->next->object);
        const bool is_its_data =
            g_has_superclass(timed, TimeScene) && as_instance(timed->next_scene) != top->object;
        if (!slot.pointer || is_its_data) return self.done();
    }
    SCENE *scene = new_scene_around(top->object, "expand");
    if (!scene) return self.done(nullptr);
    replace_current(standard_manager, slot, as_instance(scene));
    send(scene, "delete");
    return self.done();
}
ZL_METHOD(Button, "expand", button_expand, 0);

/// Takes the current object out of the tree. The scenes behind a scene stay.
extern "C" void *button_delete_one()
{
    Self<INSTANCE> self(on_both);
    return delete_current(self, "delete one", true);
}
ZL_METHOD(Button, "delete-one", button_delete_one, 0);

/// Takes the current object out of the tree, with all scenes behind it.
extern "C" void *button_delete_all()
{
    Self<INSTANCE> self(on_both);
    return delete_current(self, "delete all", false);
}
ZL_METHOD(Button, "delete-all", button_delete_all, 0);
