// GenMesh: what call-back meshes of both dimensions share. Their functions are in ../functions.
#include <climits>
#include <rpc/xdr.h>

#include "kernel/objects/class.hh"
#include "kernel/objects/info.hh"
#include "mesh/core/genmesh.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

/// What all meshes have in common that are described by call-backs.
ZL_CLASS(GenMesh, TreeObject, GENMESH);

namespace
{

// What files and copies hold of a mesh, in the order of the files.
constexpr int GENMESH::*limits[] = {&GENMESH::dimension_of_coord, &GENMESH::max_eindex,
                                    &GENMESH::max_vindex, &GENMESH::max_dindex,
                                    &GENMESH::max_number_of_vertices};

void describe_functions(const GENMESH_FDATA *head, const InfoLines &add)
{
    if (!head) return add("f            : NULL");
    add(format("f             : %s", head->name));
    add(format("dim of value  : %d", head->dimension_of_value));
    add(format("continuous    : %d", head->continuous_data));
    if (head->next || head->last) add("--------------");
    for (const GENMESH_FDATA *other = head->next; other && other != head; other = other->next)
        add(format("next f        : %s", other->name));
    for (const GENMESH_FDATA *other = head->last; other && other != head; other = other->last)
        add(format("last f        : %s", other->name));
}

} // namespace

/// Makes an empty mesh whose slot "default" shows the function "zero". The client then sets the
/// limits and call-backs in its record.
extern "C" void *genmesh_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    read_multi_scalar_settings();
    GENMESH *mesh = send(self, "^new-instance", name);
    if (!mesh) return self.done(nullptr);
    mesh->synthfunctions = send(G_List, "new-instance", "synthfunctions");
    mesh->functions = send(G_List, "new-instance", "functions");
    mesh->slots = send(G_List, "new-instance", "slots");
    if (!mesh->synthfunctions || !mesh->functions || !mesh->slots) {
        send(mesh, "delete");
        return self.done(nullptr);
    }
    send(mesh, "select-function", "default", "zero");
    return self.done(mesh);
}
ZL_METHOD(GenMesh, "new-instance", genmesh_new_instance, 0);

extern "C" void *genmesh_free()
{
    ZL_RECEIVER(GENMESH);
    const auto drop = [&](G_LIST *&list, Name emptying_method) {
        if (!list) return;
        send(self, emptying_method);
        send(std::exchange(list, nullptr), "delete");
    };
    drop(self->slots, "clear-function-selector");
    drop(self->functions, "remove-function-list");
    drop(self->synthfunctions, "remove-synth-functions");
    cut_circular_functions(self);
    while (self->f_data && send(self, "remove-function", self->f_data->name)) continue;
    return self.done(send(self, "^free"));
}
ZL_METHOD(GenMesh, "free", genmesh_free, 0);

extern "C" void *genmesh_xdr(XDR *xdrs)
{
    ZL_RECEIVER(GENMESH);
    if (self->isa == GenMesh)
        g_errorbox("genmesh_xdr: need subclass\n   with \"xdr\" method to\n   work properly.",
                   __FILE__, __LINE__, "self->class != GenMesh");
    int version = 1;
    if (!g_xdr_version(xdrs, &version)) return self.done(nullptr);
    GENMESH *mesh = self;
    for (auto limit : limits) {
        int value = mesh->*limit;
        if (!xdr_int(xdrs, &value)) return self.done(nullptr);
        // The largest index of an empty mesh may be -1.
        if (xdrs->x_op == XDR_DECODE && (value < -1 || value == INT_MAX))
            return self.fail("genmesh_xdr: damaged limits");
        mesh->*limit = value;
    }
    return self.done_if(g_xdr_genmesh_function_selector(xdrs, self));
}
ZL_METHOD(GenMesh, "xdr", genmesh_xdr, changes);

extern "C" void *genmesh_get_info(INSTANCE *list)
{
    ZL_RECEIVER(GENMESH);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("dim of coord <= %d", self->dimension_of_coord));
    add(format("eindex in [0..%d]", self->max_eindex));
    add(format("vindex in [0..%d]", self->max_vindex));
    add(format("dindex in [0..%d]", self->max_dindex));
    add(format("el vertices <=  %d", self->max_number_of_vertices));
    describe_functions(self->f_data, add);
    return self.done();
}
ZL_METHOD(GenMesh, "get-info", genmesh_get_info, METHOD_UPDATES);

/// Copies limits, call-backs, access mode and the choice of functions into the target, or into a
/// new mesh when that is NULL, and returns it. Functions and user_data are left to "copy-data".
extern "C" void *genmesh_softcopy(GENMESH *target)
{
    ZL_RECEIVER(GENMESH);
    if (!can_take_copy(target, GenMesh)) return self.done(nullptr);
    GENMESH *mesh = self, *copy = send(self, "^softcopy", target);
    if (!copy) return self.done(nullptr);
    for (auto limit : limits) copy->*limit = mesh->*limit;
    send(self, "copy-function-selector", copy);
    copy->access_capability = self->access_capability;
    send(copy, "set-access-mode", self->access_mode);
    return self.done(copy);
}
ZL_METHOD(GenMesh, "softcopy", genmesh_softcopy, METHOD_UPDATES);

/// Returns a copy of the mesh that is set to a time: the target, which keeps its choice of
/// functions, its level of interest and its threshold, or a new mesh when that is NULL.
extern "C" void *genmesh_get_object(GENMESH *target, double time)
{
    ZL_RECEIVER(GENMESH);
    if (!can_take_copy(target, GenMesh)) return self.done(nullptr);
    if (target) {
        send(target, "copy-function-selector", self);
        self->level_of_interest = target->level_of_interest;
    }
    GENMESH *object = send(self, "softcopy", target);
    if (object) send(object, "set-time", time);
    return self.done(object);
}
ZL_METHOD(GenMesh, "get-object", genmesh_get_object, METHOD_UPDATES);

/// Writes the access mode, a combination of MESH_ACCESS_SORTED and MESH_ACCESS_BOUNDARY.
extern "C" void *genmesh_get_access_mode(int *mode)
{
    ZL_RECEIVER(GENMESH);
    if (self->access_mode & ~(MESH_ACCESS_SORTED | MESH_ACCESS_BOUNDARY))
        return self.fail("genmesh_get_access_mode: invalid flags");
    *mode = self->access_mode;
    return self.done();
}
ZL_METHOD(GenMesh, "get-access-mode", genmesh_get_access_mode, 0);

/// Sets the access mode. Fails when access_capability lacks one of its bits.
extern "C" void *genmesh_set_access_mode(int mode)
{
    ZL_RECEIVER(GENMESH);
    if (mode & ~self->access_capability)
        return self.fail("genmesh_set_access_mode: flags incompatible with access_capability");
    self->access_mode = mode;
    return self.done();
}
ZL_METHOD(GenMesh, "set-access-mode", genmesh_set_access_mode, 0);
