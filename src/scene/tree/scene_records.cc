// Scenes and time scenes as binary records. The record of a scene contains those of its object, of
// its surface properties and of the next scene. A time scene is a record with its source, followed
// by one of a scene without an object.
#include <cstring>
#include <string>
#include <utility>

#include "kernel/files/binary_record.hh"
#include "kernel/objects/sending.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math/matrices.h"
#include "zolpa/scene/time_series.h"

using namespace zl;

namespace
{

constexpr const char *no_object = "no object, don't stir";

using Text = char[TEXTDEVICE_STRING_SIZE];

// ---- parts that may be missing: 'Y' and the part, or 'N'

bool write_optional(const TEXTDEVICE *file, const void *object)
{
    return file->write_char(object ? 'Y' : 'N') && (!object || send(object, "write"));
}

bool write_method(const TEXTDEVICE *file, const char *stored)
{
    if (!stored) return file->write_char('N');
    return file->write_char('Y') && file->write_string(g_strip_method(stored));
}

bool read_flag(const TEXTDEVICE *file, bool &follows)
{
    char flag = 0;
    const bool read = file->read_char(&flag);
    follows = flag == 'Y';
    return read;
}

// Codes that another process put in front of the name mean nothing here.
bool read_method(const TEXTDEVICE *file, std::string &method)
{
    bool follows;
    Text text = "";
    if (!read_flag(file, follows) || (follows && !file->read_string(text))) return false;
    method = g_strip_method(text);
    return method.empty() || may_display(method.c_str(), "read");
}

// ---- time scenes without a source: with an object they are written as plain scenes

bool has_no_source(const void *object)
{
    return g_has_superclass(object, TimeScene) && !static_cast<const TIMESCENE *>(object)->dynamic;
}

const char *record_class(const INSTANCE *object)
{
    return has_no_source(object) ? Scene->name : object->isa->name;
}

// ---- what a record says. It holds the objects until a scene has taken them.

struct SceneRecord {
    Text name;
    INSTANCE *object = nullptr;
    MATRIX44 matrix;
    int matrix_flag;
    std::string method;
    SUPROP *suprop = nullptr;
    SCENE *next = nullptr;

    SceneRecord() = default;
    SceneRecord(const SceneRecord &) = delete;
    SceneRecord &operator=(const SceneRecord &) = delete;
    ~SceneRecord()
    {
        refer(object, nullptr);
        refer(suprop, nullptr);
        refer(next, nullptr);
    }

    // These answer what is wrong, or NULL.
    const char *read(TEXTDEVICE *file)
    {
        constexpr const char *too_short = " read : short file";
        if (!file || !g_position("Scene", file)) return "read : can't find Scene instance";
        if (const char *problem = read_object(file)) return problem;
        bool follows;
        if (!file->read_bytes(sizeof matrix, matrix) || !file->read_int(&matrix_flag) ||
            !read_method(file, method) || !read_flag(file, follows))
            return too_short;
        if (follows) suprop = send(Suprop, "read");
        if ((follows && !suprop) || !read_flag(file, follows)) return too_short;
        return follows ? read_next(file) : nullptr;
    }
    const char *read_object(const TEXTDEVICE *file)
    {
        Text class_name;
        if (!file->read_string(name) || !file->read_string(class_name)) return "read: short file";
        if (strcmp(class_name, no_object) == 0) return nullptr;
        CLASS *isa = class_named(class_name);
        if (!isa) return " read scene : class of object not found";
        object = read_tree_object(isa);
        return object ? nullptr : " read error ";
    }
    const char *read_next(TEXTDEVICE *file)
    {
        CLASS *isa = class_of_next_record(file);
        if (!isa) return "scene_read: class of next_scene not found";
        if (isa != Scene && !g_is_subclass_of(isa, Scene))
            return "scene_read: next_scene is not a scene";
        next = reinterpret_cast<SCENE *>(with_enough_stack([=] { return read_tree_object(isa); }));
        return next ? nullptr : "scene_read: can't read next scene";
    }

    void copy_to(SCENE *scene) const
    {
        refer(scene->object, object);
        g_matrix44_assign(matrix, scene->matrix);
        scene->matrix_flag = matrix_flag;
        store_method(scene->method, method.empty() ? nullptr : method.c_str());
        refer(scene->suprop, suprop);
        refer(scene->next_scene, next);
    }
};

} // namespace

/// Writes the scene with all that hangs below it to the standard text device.
extern "C" void *scene_write()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("write : can't write class Scene");
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    Visit visit(self);
    if (!file || !visit) return self.done(nullptr);
    int position;
    g_make_header(self, "Scene", file, &position);
    const INSTANCE *object = self->object;
    if (!file->write_string(object ? record_class(object) : no_object) ||
        (object && !send(object, "write")) ||
        !file->write_bytes(sizeof self->matrix, self->matrix) ||
        !file->write_int(self->matrix_flag) || !write_method(file, self->method))
        return self.fail("write : can't write Scene");
    if (!write_optional(file, self->suprop))
        return self.fail(" write : operation on suprop failed");
    const SCENE *next = self->next_scene;
    if (has_no_source(next) && !next->object && !next->next_scene) next = nullptr; // has no record
    if (!with_enough_stack([=] { return write_optional(file, next); }))
        return self.fail(" write : operation on next failed");
    g_make_bottom(file, position);
    return self.done();
}
ZL_METHOD(Scene, "write", scene_write, METHOD_UPDATES);

/// Reads the next scene record of the standard text device into the scene, or for the class into a
/// new one that the caller owns. Returns NULL, and changes nothing, when that fails.
extern "C" void *scene_read()
{
    Self<SCENE> self(on_both);
    if (!self) return self.fail("read : can't read Scene");
    SceneRecord record;
    if (const char *problem = record.read(send(TextDevice, "get-stddev")))
        return self.fail(problem);
    SCENE *scene = self.is_class() ? send(self, "new-instance", record.name) : Reply(self);
    if (scene) record.copy_to(scene);
    return self.done(scene);
}
ZL_METHOD(Scene, "read", scene_read, changes);

/// Writes the time scene as a scene does, with its source in the place of the object. Without a
/// source it becomes a plain scene, and without an object, too, only the next scene is written.
extern "C" void *timescene_write()
{
    Self<TIMESCENE> self(on_instance);
    if (!self) return self.fail("write: ...");
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    Visit visit(as_scene(self));
    if (!file || !visit) return self.done(nullptr);
    if (!self->dynamic && self->object) return self.done(send(self, "^write"));
    if (!self->dynamic)
        return self.done(self->next_scene ? pass_along(self->next_scene, "write") : nullptr);
    int position;
    g_make_header(self, "TimeScene", file, &position);
    if (!file->write_double(self->time) || !write_method(file, self->dynamic_method) ||
        !file->write_int(self->sync) || !file->write_string(self->dynamic->isa->name) ||
        !send(self->dynamic, "write"))
        return self.fail("write: can't write TimeScene");
    INSTANCE *object = std::exchange(self->object, nullptr);
    const bool written = bool(send(self, "^write"));
    self->object = object;
    if (!written) return self.fail("write: failed in trying to write the scenic part");
    g_make_bottom(file, position);
    return self.done();
}
ZL_METHOD(TimeScene, "write", timescene_write, METHOD_UPDATES);

/// Reads a time scene, as "read" of Scene reads a scene.
extern "C" void *timescene_read()
{
    Self<TIMESCENE> self(on_both);
    if (!self) return self.fail("read: ...");
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    if (!file || !g_position("TimeScene", file)) return self.fail("read: can't find any timescene");
    Text name, class_name;
    double time;
    std::string method;
    int sync;
    if (!file->read_string(name) || !file->read_double(&time) || !read_method(file, method) ||
        !file->read_int(&sync) || !file->read_string(class_name))
        return self.fail("read: short file");
    CLASS *isa = class_named(class_name);
    if (!isa) return self.fail("read: class of dynamic not found");
    INSTANCE *source = read_tree_object(isa);
    if (!source) return self.fail("read: no dynamic!?");
    TIMESCENE *scene = self.is_class() ? send(self, "new-instance", name) : Reply(self);
    const bool read = scene && send(scene, "@Scene:read");
    if (read) {
        scene->time = time;
        scene->sync = sync;
        if (!method.empty())
            scene->dynamic_method = g_strchange(scene->dynamic_method, method.c_str());
        refer(scene->dynamic, source);
    }
    send(source, "delete");
    if (!scene) return self.fail("read: \"new-instance\" failed on TimeScene");
    if (!read && self.is_class()) send(scene, "delete");
    return self.done(read ? scene : nullptr);
}
ZL_METHOD(TimeScene, "read", timescene_read, changes);
