// Triang3d, tetrahedral meshes: their storage and copies.
#include "kernel/objects/info.hh"
#include "kernel/system/text.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

/// A mesh of tetrahedra. The client fills its arrays.
ZL_CLASS(Triang3d, SimplexGrid, TRIANG3D);

// ---- room

/// Resizes the arrays to hold this many points and tetrahedra, and keeps those in use. The caller
/// fills them and sets `number_of_points` and `number_of_elements`. Returns the receiver, or NULL.
extern "C" void *triang3d_list_alloc(int points, int elements)
{
    ZL_RECEIVER(TRIANG3D);
    forget_borrowed<TRIANG3D>(self);
    const bool unlinked = is_unlinked<TRIANG3D>(self);
    if (self->max_number_of_points < self->number_of_points) {
        error("tr->max-nr-points < tr->nr-points, corrected");
        self->max_number_of_points = self->number_of_points;
    }
    if (self->max_number_of_elements < self->number_of_elements) {
        error("tr->max-nr-elements < tr->nr-elements, corrected");
        self->max_number_of_elements = self->number_of_elements;
    }
    bool resized =
        resize_points(points_of(self), points, false, "couldn't get new memory for %c-points") &&
        resize_elements<TRIANG3D>(self, elements, unlinked,
                                  "triang3d_alloc: no space for new vertex-field",
                                  "triang3d-alloc:NoSpace for new NeighbourField");
    return self.done_if(resized);
}
ZL_METHOD(Triang3d, "list-alloc", triang3d_list_alloc, changes);

/// Releases the arrays of points and tetrahedra.
extern "C" void *triang3d_list_free()
{
    ZL_RECEIVER(TRIANG3D);
    forget_borrowed<TRIANG3D>(self);
    free_points(points_of(self));
    free_elements<TRIANG3D>(self);
    return self.done();
}
ZL_METHOD(Triang3d, "list-free", triang3d_list_free, changes);

/// Enlarges the arrays to hold at least this many points and tetrahedra. Returns the receiver, or
/// NULL.
extern "C" void *triang3d_list_growto(int points, int elements)
{
    ZL_RECEIVER(TRIANG3D);
    return self.done(grow<TRIANG3D>(self, points, elements));
}
ZL_METHOD(Triang3d, "list-growto", triang3d_list_growto, changes);

extern "C" void *triang3d_free()
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("free : can't free Class Triang3d");
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Triang3d, "free", triang3d_free, changes);

// ---- copies

/// Copies the points and tetrahedra into `target`, or for NULL into a new mesh that the caller
/// owns. Returns the copy, or NULL.
extern "C" void *triang3d_softcopy(TRIANG3D *target)
{
    ZL_RECEIVER(TRIANG3D);
    TRIANG3D *copy = send(self, "^softcopy", target);
    if (copy && !copy_mesh<TRIANG3D>(self, copy)) {
        if (!target) send(copy, "delete");
        copy = nullptr;
    }
    return self.done(copy);
}
ZL_METHOD(Triang3d, "softcopy", triang3d_softcopy, changes);

/// Returns a copy with arrays of its own, or NULL. The caller owns it.
extern "C" void *triang3d_hardcopy()
{
    ZL_RECEIVER(TRIANG3D);
    TRIANG3D *copy = send(self, "^hardcopy");
    if (copy && !send(self, "softcopy", copy)) {
        send(copy, "delete");
        copy = nullptr;
    }
    return self.done(copy);
}
ZL_METHOD(Triang3d, "hardcopy", triang3d_hardcopy, changes);

// ---- information

/// Adds the numbers of points and tetrahedra to `list`, an object that answers "add-to-list".
extern "C" void *triang3d_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TRIANG3D);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("num of points        : %d", self->number_of_points));
    add(format("max num of points    : %d", self->max_number_of_points));
    add(format("num of tetrahedrons    : %d", self->number_of_elements));
    add(format("max num of tetrahedrons: %d", self->max_number_of_elements));
    return self.done();
}
ZL_METHOD(Triang3d, "get-info", triang3d_get_info, changes);
