// The classes that clients derive their meshes from, and the add-on UserMesh that they share. It
// hands the making, copying, freeing, reading and writing of the data to methods of the client.
#include <rpc/xdr.h>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/addon.hh"
#include "kernel/objects/info.hh"
#include "kernel/objects/sending.hh"
#include "mesh/core/genmesh.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

/// A hierarchy of two-dimensional elements, described by call-backs. Displays refine it as far as
/// the picture needs.
ZL_CLASS(HMesh2d, GenMesh2d, HMESH2D);
/// A hierarchy of three-dimensional elements, described by call-backs. Displays refine it as far as
/// the picture needs.
ZL_CLASS(HMesh3d, GenMesh3d, HMESH3D);
/// A HMesh2d whose functions have a polynomial degree of their own on each element.
ZL_CLASS(HPMesh2d, HMesh2d, HPMESH2D);

/// Hands the making, copying, freeing, reading and writing of the data of a mesh to methods of the
/// client.
ZL_ADDON(UserMesh, GenMesh, USERMESH);
ZL_ADDON_USER(UserMesh, HMesh2d, HMESH2D, user_mesh);
ZL_ADDON_USER(UserMesh, HMesh3d, HMESH3D, user_mesh);
ZL_ADDON_USER(UserMesh, Mesh2d, MESH2D, user_mesh);
ZL_ADDON_USER(UserMesh, Mesh3d, MESH3D, user_mesh);

namespace
{

// The receiver of a method of the add-on, with the add-on's data.
struct UserSelf : Self<GENMESH> {
    explicit UserSelf(Place where = Place::here()) : Self(on_instance, where)
    {
        if (*this) data = static_cast<USERMESH *>(g_get_addon_variables(*this, UserMesh));
    }
    void *refuse() { return *this ? fail("not a UserMesh") : Self::refuse(); }

    USERMESH *data = nullptr;
};

// A method of the same name higher up in the class tree is not the client's. `mesh` may be a class.
bool defines(const void *mesh, const char *method)
{
    const METHOD *found = send(mesh, "find-method", method);
    for (const CLASS *isa = found ? found->isa : nullptr; isa; isa = isa->superclass)
        if (isa == GenMesh) return true;
    return false;
}

void *transfer(const char *filename, const char *method)
{
    UserSelf self;
    if (!self.data) return self.refuse();
    if (filename) send(self, "set-filename", filename);
    bool is_whole = false;
    renew_functions(self, [&] {
        is_whole = defines(self, method) && send_stored(self, method, self.data->filename);
    });
    return self.done_if(is_whole);
}

} // namespace

/// Makes a mesh whose file has the same name, and sends it the client's "init-data", if there is
/// one.
extern "C" void *usermesh_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GENMESH *mesh = send(self, "^new-instance", name);
    if (!mesh) return self.done(nullptr);
    auto *data = static_cast<USERMESH *>(g_get_addon_variables(mesh, UserMesh));
    if (!data) return self.fail("not a UserMesh");
    data->filename = new_text("");
    for (const char *method : {"init-mesh", "init-data"})
        if (defines(mesh, method)) send_stored(mesh, method);
    send(mesh, "set-filename", mesh->name);
    return self.done(mesh);
}
ZL_ADDON_METHOD(UserMesh, "new-instance", usermesh_new_instance, 0);

extern "C" void *usermesh_free()
{
    UserSelf self;
    if (!self.data) return self.refuse();
    if (defines(self, "free-data")) send_stored(self, "free-data");
    self.data->filename = g_strfree(self.data->filename);
    return self.done(send(self, "^free"));
}
ZL_ADDON_METHOD(UserMesh, "free", usermesh_free, 0);

/// Sets the name of the file that holds the mesh's data. The mesh keeps a copy.
extern "C" void *usermesh_set_filename(const char *path)
{
    UserSelf self;
    if (!self.data) return self.refuse();
    g_strfree(std::exchange(self.data->filename, new_text(path ? path : "")));
    return self.done();
}
ZL_ADDON_METHOD(UserMesh, "set-filename", usermesh_set_filename, 0);

/// Replaces the kernel string, or NULL, in *path by a copy of the name of the file that holds the
/// mesh's data.
extern "C" void *usermesh_get_filename(char **path)
{
    UserSelf self;
    if (!self.data) return self.refuse();
    *path = g_strchange(*path, self.data->filename);
    return self.done();
}
ZL_ADDON_METHOD(UserMesh, "get-filename", usermesh_get_filename, 0);

/// As for GenMesh, with the name of the file. Then sends the client's "copy-data" with the copy;
/// when that fails there is no copy. Functions that it adds replace those of the same name.
extern "C" void *usermesh_softcopy(GENMESH *target)
{
    UserSelf self;
    if (!self.data) return self.refuse();
    GENMESH *copy = send(self, "^softcopy", target);
    if (!copy) return self.done(nullptr);
    if (g_uses_addon(copy, UserMesh)) send(copy, "set-filename", self.data->filename);
    bool is_whole = true;
    renew_functions(copy, [&] {
        for (const char *method : {"copy-mesh", "copy-data"})
            is_whole = is_whole && (!defines(self, method) || send_stored(self, method, copy));
    });
    if (is_whole) return self.done(copy);
    if (!target) send(copy, "delete");
    return self.done(nullptr);
}
ZL_ADDON_METHOD(UserMesh, "softcopy", usermesh_softcopy, METHOD_UPDATES);

/// Sends "read-data" with the file name, which a filename other than NULL replaces first. Returns
/// NULL when the mesh lacks that method or it fails.
extern "C" void *usermesh_load(const char *filename)
{
    return transfer(filename, "read-data");
}
ZL_ADDON_METHOD(UserMesh, "load", usermesh_load, changes);

/// Sends "write-data" with the file name, which a filename other than NULL replaces first. Returns
/// NULL when the mesh lacks that method or it fails.
extern "C" void *usermesh_save(const char *filename)
{
    return transfer(filename, "write-data");
}
ZL_ADDON_METHOD(UserMesh, "save", usermesh_save, METHOD_UPDATES);

// An object file holds the settings and the file name; the data go to that file.
extern "C" void *usermesh_xdr(XDR *xdrs)
{
    UserSelf self;
    if (!self.data) return self.refuse();
    char *&filename = self.data->filename;
    const bool reading = xdrs->x_op == XDR_DECODE;
    // The file names the class that has the method.
    const METHOD *stored = send(self, "find-method", "xdr");
    if (!reading && !defines(stored->isa, "read-data"))
        return self.fail(Report("usermesh_xdr: the class %s can't be read again without\n"
                                "    methods \"read-data\" and \"xdr\" of its own",
                                self->isa->name));
    int version = 1;
    const bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                       g_xdr_string(xdrs, &filename);
    if (!filename) filename = new_text("");
    const char *method = reading ? "read-data" : "write-data";
    if (!coded || !defines(self, method) || !send_stored(self, method, filename))
        return self.done(nullptr);
    if (reading) rename_formula_variables(self); // the functions may have come with the data
    return self.done();
}
ZL_ADDON_METHOD(UserMesh, "xdr", usermesh_xdr, changes);

extern "C" void *usermesh_get_info(INSTANCE *list)
{
    UserSelf self;
    if (!self.data) return self.refuse();
    send(self, "^get-info", list);
    const auto no = [&](const char *method) { return defines(self, method) ? "" : "no"; };
    InfoLines add(list);
    add(format("filename: %s", self.data->filename));
    add(format("user methods: %scopy %sfree %sread %swrite", no("copy-data"), no("free-data"),
               no("read-data"), no("write-data")));
    return self.done();
}
ZL_ADDON_METHOD(UserMesh, "get-info", usermesh_get_info, METHOD_UPDATES);

extern "C" void *hpmesh2d_xdr(XDR *xdrs)
{
    ZL_RECEIVER(HPMESH2D);
    if (self->isa == HPMesh2d)
        g_errorbox("hpmesh2d_xdr: need subclass\n    with \"xdr\" method to\n    work properly.",
                   __FILE__, __LINE__, "self->class != HPMesh2d");
    int version = 1;
    return self.done_if(g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self));
}
ZL_METHOD(HPMesh2d, "xdr", hpmesh2d_xdr, changes);
