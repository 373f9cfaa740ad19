// Scene, a node of the display tree: its parts, its copies, and how it is stored.
#include "scene/tree/scene.hh"

#include <cstring>
#include <utility>

#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/info.hh"
#include "kernel/objects/method_table.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "kernel/system/text.hh"
#include "zolpa/math.h"

using namespace zl;

/// A node of the display tree: it shows an object, with a matrix, a material and a display method
/// of its own, and leads to the next scene.
ZL_CLASS(Scene, TreeObject, SCENE);

namespace
{

bool is_scene(const INSTANCE *object)
{
    return g_has_superclass(object, Scene) && static_cast<const void *>(object->isa) != object;
}

} // namespace

/// Returns a new scene without an object, with the identity as its matrix. The caller owns it.
extern "C" void *scene_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    SCENE *scene = send(self, "^new-instance", name);
    if (!scene) return self.fail("scene_new_instance: out of memory");
    g_matrix44_set_identity(scene->matrix);
    return self.done(scene);
}
ZL_METHOD(Scene, "new-instance", scene_new_instance, 0);

extern "C" void *scene_free()
{
    ZL_RECEIVER(SCENE);
    give_back_part(std::exchange(self->next_scene, nullptr));
    give_back_part(std::exchange(self->object, nullptr));
    refer(self->suprop, nullptr);
    g_strfree(self->method);
    self->method = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(Scene, "free", scene_free, 0);

/// Makes `scene` the next one in the chain, which is drawn after this one and is not moved by its
/// matrix. Takes a reference to it and releases the former one.
extern "C" void *scene_set_next(SCENE *scene)
{
    ZL_RECEIVER(SCENE);
    if (!is_scene(as_instance(scene)))
        return self.fail("scene_set_next: can only set a Scene as next_scene");
    refer(self->next_scene, scene);
    return self.done();
}
ZL_METHOD(Scene, "set-next", scene_set_next, changes);

/// Sets the object that the scene shows, or none for NULL. Takes a reference to it and releases the
/// former one.
extern "C" void *scene_set_object(INSTANCE *object)
{
    ZL_RECEIVER(SCENE);
    refer(self->object, object);
    return self.done();
}
ZL_METHOD(Scene, "set-object", scene_set_object, changes);

/// Sets the name of the method that displays the object; NULL stands for "display". The name is
/// copied.
extern "C" void *scene_set_method(const char *name)
{
    ZL_RECEIVER(SCENE);
    store_method(self->method, name);
    return self.done();
}
ZL_METHOD(Scene, "set-method", scene_set_method, changes);

/// Saves the graphic device's present material, colours and drawing mode as the scene's own surface
/// properties.
extern "C" void *scene_store_suprop()
{
    ZL_RECEIVER(SCENE);
    if (self->suprop) return self.done_if(send(self->suprop, "store"));
    self->suprop = send(Suprop, "store");
    return self.done_if(self->suprop);
}
ZL_METHOD(Scene, "store-suprop", scene_store_suprop, changes);

// ---- copies

namespace
{

void copy_settings(const SCENE *from, SCENE *to)
{
    g_matrix44_assign(from->matrix, to->matrix);
    to->matrix_flag = from->matrix_flag;
    store_method(to->method, from->method);
}

} // namespace

/// Returns a new scene that shares the object, the next scene and the surface properties with this
/// one. The caller owns it.
extern "C" void *scene_copy()
{
    ZL_RECEIVER(SCENE);
    SCENE *copy = send(self, "^softcopy", nullptr);
    if (!copy) return self.done(nullptr);
    copy_settings(self, copy);
    refer(copy->next_scene, self->next_scene);
    refer(copy->object, self->object);
    refer(copy->suprop, self->suprop);
    return self.done(copy);
}
ZL_METHOD(Scene, "copy", scene_copy, METHOD_UPDATES);

/// Copies the scene into `target`, or for NULL into a new scene that the caller owns. The object
/// and the next scene are copied with "softcopy"; the surface properties are shared. Returns the
/// copy, or NULL.
extern "C" void *scene_softcopy(SCENE *target)
{
    ZL_RECEIVER(SCENE);
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    SCENE *copy = target ? target : send(self->isa, "new-instance", self->name);
    if (!copy) return self.fail("scene_softcopy: can't create new scene instance");
    if (copy == self) return self.done();
    if (!softcopy_part(self->next_scene, copy->next_scene) ||
        !softcopy_part(self->object, copy->object)) {
        if (!target) send(copy, "delete");
        return self.done(nullptr);
    }
    copy_settings(self, copy);
    if (self->suprop) refer(copy->suprop, self->suprop);
    return self.done(copy);
}
ZL_METHOD(Scene, "softcopy", scene_softcopy, METHOD_UPDATES);

/// Returns a copy of the whole chain that shares nothing with it, or NULL. The caller owns it.
extern "C" void *scene_hardcopy()
{
    ZL_RECEIVER(SCENE);
    Visit visit(self);
    if (!visit) return self.done(nullptr);
    SCENE *copy = send(self, "^hardcopy");
    if (!copy) return self.fail("scene_hardcopy: can't create new scene instance");
    copy_settings(self, copy);
    if (hardcopy_part(self->next_scene, copy->next_scene) &&
        hardcopy_part(self->object, copy->object) && hardcopy_part(self->suprop, copy->suprop))
        return self.done(copy);
    send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Scene, "hardcopy", scene_hardcopy, METHOD_UPDATES);

// ---- information

/// Adds lines that describe the scene to `list`, an object that answers "add-to-list".
extern "C" void *scene_get_info(INSTANCE *list)
{
    ZL_RECEIVER(SCENE);
    send(self, "^get-info", list);
    auto add = [lines = InfoLines(list)](const char *title, const char *text) {
        lines(format("%-14s: %s", title, text ? text : "NULL"));
    };
    constexpr const char *matrices[] = {"no matrix", "project matrix", "view matrix"};
    const bool is_model = self->matrix_flag < 0 || self->matrix_flag > G_MATRIX_VIEW;
    add("next scene", self->next_scene ? self->next_scene->name : nullptr);
    add("object type", self->object ? self->object->isa->name : "no object");
    if (self->object) add("object name", self->object->name);
    add("matrix type     ", is_model ? "model matrix" : matrices[self->matrix_flag]);
    add("display method", g_strip_method(self->method));
    add("surface prop", self->suprop ? "ON" : "OFF");
    return self.done();
}
ZL_METHOD(Scene, "get-info", scene_get_info, METHOD_UPDATES);

// ---- object files

namespace
{

// Whether some class has a method of the name that is not meant for drawing: one of Root's, such as
// "free", or one that needs arguments.
bool has_other_use(const char *name)
{
    constexpr unsigned no_arguments = signature_of<>();
    return std::ranges::any_of(class_and_subclasses(Root), [=](const CLASS *isa) {
        const METHOD *method = m_find(isa->methods, name, int(strlen(name)));
        return method && (isa == Root || method->signature > no_arguments);
    });
}

} // namespace

bool zl::may_display(const char *in_file, const char *function)
{
    const char *name = skip_prefixes(in_file);
    if (!has_code(in_file) && (g_is_display_method(name) || !has_other_use(name))) return true;
    return error(Report("%s: \"%s\" is no display method", function, name));
}

bool zl::check_display_method(const XDR *xdrs, const char *in_file, char *&stored,
                              const char *function)
{
    if (!in_file || may_display(in_file, function)) return true;
    if (xdrs->x_op == XDR_DECODE) stored = g_strfree(stored);
    return false;
}

extern "C" void *scene_xdr(XDR *xdrs)
{
    ZL_RECEIVER(SCENE);
    int version = 1;
    bool coded =
        g_xdr_version(xdrs, &version) &&
        with_enough_stack([&] { return g_xdr_instance_of(xdrs, &self->next_scene, Scene); }) &&
        g_xdr_instance(xdrs, &self->object) && g_xdr_matrix44(xdrs, self->matrix) &&
        xdr_int(xdrs, &self->matrix_flag) && g_xdr_method(xdrs, &self->method) &&
        check_display_method(xdrs, g_strip_method(self->method), self->method) &&
        g_xdr_instance_of(xdrs, &self->suprop, Suprop);
    return self.done_if(coded);
}
ZL_METHOD(Scene, "xdr", scene_xdr, changes);
