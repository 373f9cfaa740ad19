// Import_Export, a foreign file format: who reads and who writes it, and how its files are chosen.
#include "zolpa/kernel/import_export.h"

#include "kernel/objects/entered.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/upcast.hh"
#include "manager/items/members.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/scene/scene.h"
#include "zolpa/widgets/file_list.h"

using namespace zl;

ZL_CLASS(Import_Export, Root, IMPORT_EXPORT);

namespace
{

void tell_menu()
{
    if (!g_batch_mode && send(Button, "find-method", "reread-io-formats"))
        send(Button, "reread-io-formats");
}

void *changed(Self<IMPORT_EXPORT> &self)
{
    tell_menu();
    return self.done();
}

// Scenes would pass the method on without the format: this finds the first object in them that
// answers it, or NULL.
INSTANCE *find_target(INSTANCE *object, const char *method)
{
    if (!object || send(object, "find-method", method)) return object;
    Entered entered(object, "a scene");
    if (!entered || !g_has_superclass(object, Scene)) return nullptr;
    const auto *scene = reinterpret_cast<const SCENE *>(object);
    INSTANCE *found = find_target(scene->object, method);
    return found ? found : find_target(as_instance(scene->next_scene), method);
}

void run(IMPORT_EXPORT *format, INSTANCE *object, const char *method)
{
    if (g_strempty(method)) return;
    if (!object && !g_batch_mode)
        if (MANAGER *manager = send(Manager, "get-stdmgr")) object = manager->current;
    INSTANCE *target = find_target(object, method);
    if (object) send_stored(target ? target : object, method, format);
}

void *run_with_file(Self<IMPORT_EXPORT> &self, FILELIST *list, Name message)
{
    if (!self) return self.refuse();
    if (!list) return self.fail("import_export: no file list");
    Held held(list);
    if (list->result) {
        self->filename = g_strchange(self->filename, list->result);
        send(self, message);
    }
    g_hide_layer(as_item(list));
    return self.done();
}

} // namespace

/// Registers a format of this name, as yet without methods. It is offered until it is deleted.
extern "C" void *import_export_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    IMPORT_EXPORT *format = send(self, "^new-instance", name);
    if (!format) return self.fail("import_export_new_instance: can't get new instance");
    tell_menu();
    return self.done(format);
}
ZL_METHOD(Import_Export, "new-instance", import_export_new_instance, changes);

extern "C" void *import_export_free()
{
    ZL_RECEIVER(IMPORT_EXPORT);
    refer(self->import_object, nullptr);
    refer(self->export_object, nullptr);
    for (char *text : {self->import_method, self->export_method, self->extension, self->filename})
        g_strfree(text);
    send(self, "^free");
    tell_menu();
    return self.done(nullptr);
}
ZL_METHOD(Import_Export, "free", import_export_free, changes);

/// Sets the object that reads the format, or NULL for the manager's current object, and the method
/// that it is sent with the format as argument. Takes a reference to the object.
extern "C" void *import_export_set_import(INSTANCE *object, const char *method)
{
    ZL_RECEIVER(IMPORT_EXPORT);
    refer(self->import_object, object);
    self->import_method = g_strchange(self->import_method, method);
    return changed(self);
}
ZL_METHOD(Import_Export, "set-import", import_export_set_import, changes);

/// Sets the object and the method that write the format, as "set-import" does for reading.
extern "C" void *import_export_set_export(INSTANCE *object, const char *method)
{
    ZL_RECEIVER(IMPORT_EXPORT);
    refer(self->export_object, object);
    self->export_method = g_strchange(self->export_method, method);
    return changed(self);
}
ZL_METHOD(Import_Export, "set-export", import_export_set_export, changes);

/// Sets the extension of the files that are listed, without the dot. An empty one lists all.
extern "C" void *import_export_set_extension(const char *extension)
{
    ZL_RECEIVER(IMPORT_EXPORT);
    self->extension = g_strchange(self->extension, extension);
    return changed(self);
}
ZL_METHOD(Import_Export, "set-extension", import_export_set_extension, changes);

/// Keeps the flags of `mask` and sets those of `bits`.
extern "C" void *import_export_change_flag(int mask, int bits)
{
    ZL_RECEIVER(IMPORT_EXPORT);
    self->flags = (self->flags & mask) | bits;
    return changed(self);
}
ZL_METHOD(Import_Export, "change-flag", import_export_change_flag, changes);

/// Sends the import method, if there is one, to the import object.
extern "C" void *import_export_import()
{
    ZL_RECEIVER(IMPORT_EXPORT);
    run(self, self->import_object, self->import_method);
    return self.done();
}
ZL_METHOD(Import_Export, "import", import_export_import, changes);

/// Sends the export method, if there is one, to the export object.
extern "C" void *import_export_export()
{
    ZL_RECEIVER(IMPORT_EXPORT);
    run(self, self->export_object, self->export_method);
    return self.done();
}
ZL_METHOD(Import_Export, "export", import_export_export, changes);

/// Replaces `*name`, a kernel string or NULL, by a copy of the path that the user chose last.
extern "C" void *import_export_get_filename(char **name)
{
    ZL_RECEIVER(IMPORT_EXPORT);
    if (!name) return self.fail("import_export_get_filename: NULL argument");
    *name = g_strchange(*name, self->filename);
    return self.done();
}
ZL_METHOD(Import_Export, "get-filename", import_export_get_filename, changes);

// ---- the methods of the format's file lists

extern "C" void *import_export_flist_import(FILELIST *list)
{
    Self<IMPORT_EXPORT> self(on_instance);
    return run_with_file(self, list, "import");
}
ZL_METHOD(Import_Export, "flist-import", import_export_flist_import, changes);

extern "C" void *import_export_flist_export(FILELIST *list)
{
    Self<IMPORT_EXPORT> self(on_instance);
    return run_with_file(self, list, "export");
}
ZL_METHOD(Import_Export, "flist-export", import_export_flist_export, changes);
