// Geometry files (*.gr): one object with all that it refers to.
#include "kernel/files/binary_record.hh"
#include "menus/files/chosen_file.hh"
#include "menus/pages/pages.hh"

using namespace zl;

namespace
{

constexpr const char *coding = "g_xdr_instance(xdrp, (INSTANCE **)&inst)";

// The readers answer the object, which the caller owns, or NULL after a message.

INSTANCE *read_binary_record()
{
    CLASS *isa = class_of_next_record(standard_text_device);
    INSTANCE *object = isa ? read_tree_object(isa) : nullptr;
    if (!object) {
        error("read : object not found\n");
        error_box("Error reading instance");
        return nullptr;
    }
    g_infobox(nullptr,
              "Format for geometry files has changed:\nPlease save to convert to new format.");
    return object;
}

bool can_be_shown(const INSTANCE *object)
{
    return g_has_superclass(object, TreeObject) ||
           (object && send(object, "find-method", "display"));
}

INSTANCE *read_object_file(const FILELIST *list)
{
    XDR *file = g_xdr_open_file(list->result, list->open_mode);
    if (!file) {
        error_box("Error opening file");
        return nullptr;
    }
    INSTANCE *object = nullptr;
    const bool complete = g_xdr_instance(file, &object);
    if (g_xdr_close_file(file) && complete && can_be_shown(object)) return object;
    if (g_has_superclass(object, Array)) // the lights of a status file; it does not own them
        if (void *data = reinterpret_cast<ARRAY *>(object)->data)
            g_mem_free(data, MEM_UNKNOWN_SIZE);
    if (object) send(object, "delete");
    error_box("Error reading instance", coding);
    return nullptr;
}

void insert(MANAGER *manager, INSTANCE *object)
{
    if (INSTANCE *place = send(manager, "insert-object", object, 1, 0, 0)) {
        send(manager, "goto-instance", place);
        send(manager, "set-graphic-redraw", 1);
    }
    send(object, "delete");
}

} // namespace

extern "C" void *filelist_read_gr()
{
    ZL_RECEIVER(FILELIST);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager)
        return self.done_if(
            error_box("no manager", "(mgr = (MANAGER *) ZOLPA (Manager, \"get-stdmgr\")())"));
    INSTANCE *object = nullptr;
    if (g_open_file_stddev(self))
        object = g_no_xdr_file() ? read_binary_record() : read_object_file(self);
    g_close_and_remove(as_item(self));
    if (object) insert(manager, object);
    return self.done_if(object || !self->result);
}
ZL_METHOD(FileList, "read-gr", filelist_read_gr, 0);

extern "C" void *filelist_write_gr()
{
    ZL_RECEIVER(FILELIST);
    INSTANCE *object = current_object();
    if (self->result && object) {
        const Written written =
            write_chosen_file(self, [&](XDR *file) { return g_xdr_instance(file, &object) != 0; });
        if (written == Written::not_opened) error_box("error opening file");
        if (written == Written::not_complete) error_box("error writing instance", coding);
    } else if (self->result && standard_manager) {
        g_infobox("write gr", "no instance for writing");
    } else if (self->result) {
        error_box("no manager");
    }
    g_hide_layer(as_item(self));
    return self.done();
}
ZL_METHOD(FileList, "write-gr", filelist_write_gr, 0);
