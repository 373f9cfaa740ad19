// SimplexGrid, what polygons and meshes have in common, and Triang1d, polygonal lines: their
// storage and copies.
#include "kernel/objects/info.hh"
#include "kernel/system/text.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

/// What polygons, triangulations and tetrahedral meshes have in common: their points. It has no
/// instances of its own.
ZL_CLASS(SimplexGrid, TreeObject, TRIANG1D);
/// Polygonal lines through their points, one after the other.
ZL_CLASS(Triang1d, SimplexGrid, TRIANG1D);

// ---- room

/// Resizes the arrays to hold this many points, and keeps those in use. The caller fills them and
/// sets `number_of_points`. `max_number_of_points` tells whether there was memory.
extern "C" void *triang1d_list_alloc(int maximum)
{
    ZL_RECEIVER(TRIANG1D);
    return self.done_if(resize_points(self, maximum, is_planar<TRIANG1D>(self),
                                      "triang1d_list_alloc: can't allocate %c"));
}
ZL_METHOD(Triang1d, "list-alloc", triang1d_list_alloc, changes);

/// Releases the arrays.
extern "C" void *triang1d_list_free()
{
    ZL_RECEIVER(TRIANG1D);
    free_points(self);
    return self.done();
}
ZL_METHOD(Triang1d, "list-free", triang1d_list_free, changes);

/// Enlarges the arrays to hold at least this many points.
extern "C" void *triang1d_list_growto(int number)
{
    ZL_RECEIVER(TRIANG1D);
    return self.done_if(self->max_number_of_points >= number || send(self, "list-alloc", number));
}
ZL_METHOD(Triang1d, "list-growto", triang1d_list_growto, changes);

/// Empties the polygon and keeps its arrays.
extern "C" void *triang1d_reset()
{
    ZL_RECEIVER(TRIANG1D);
    self->number_of_points = 0;
    return self.done();
}
ZL_METHOD(Triang1d, "reset", triang1d_reset, changes);

extern "C" void *triang1d_free()
{
    ZL_RECEIVER(TRIANG1D);
    free_points(self);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Triang1d, "free", triang1d_free, 0);

// ---- copies

/// Copies the points into `target`, or for NULL into a new polygon that the caller owns. Returns
/// the copy, or NULL.
extern "C" void *triang1d_softcopy(TRIANG1D *target)
{
    ZL_RECEIVER(TRIANG1D);
    if (target == self) return self.done();
    TRIANG1D *copy = target ? target : send(self->isa, "new-instance", "softcopy");
    if (!copy) return self.done(nullptr);
    if (copy->max_number_of_points < self->number_of_points) {
        send(copy, "list-free");
        send(copy, "list-alloc", self->number_of_points);
    }
    if (copy->max_number_of_points >= self->number_of_points && copy_points(self, copy))
        return self.done(copy);
    if (!target) send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Triang1d, "softcopy", triang1d_softcopy, changes);

/// Returns a copy with arrays of its own and the same capacity, or NULL. The caller owns it.
extern "C" void *triang1d_hardcopy()
{
    ZL_RECEIVER(TRIANG1D);
    TRIANG1D *copy = send(self->isa, "new-instance", "hardcopy");
    if (!copy) return self.fail("triang_hardcopy: can't create new triang1d instance");
    send(copy, "list-alloc", self->max_number_of_points);
    if (copy->max_number_of_points == self->max_number_of_points && copy_points(self, copy))
        return self.done(copy);
    send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Triang1d, "hardcopy", triang1d_hardcopy, changes);

// ---- information

/// Adds the number of points to `list`, an object that answers "add-to-list".
extern "C" void *triang1d_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TRIANG1D);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("nr of points         : %d", self->number_of_points));
    add(format("max nr of points     : %d", self->max_number_of_points));
    return self.done();
}
ZL_METHOD(Triang1d, "get-info", triang1d_get_info, METHOD_UPDATES);
