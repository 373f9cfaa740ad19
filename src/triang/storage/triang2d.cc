// Triang2d, triangulations of surfaces and planar domains: their storage and copies.
#include "kernel/objects/info.hh"
#include "kernel/system/text.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

/// A mesh of triangles, in the plane or in space. The client fills its arrays.
ZL_CLASS(Triang2d, SimplexGrid, TRIANG2D);

// ---- room

/// Resizes the arrays to hold this many points and triangles, and keeps what fits. The caller fills
/// them and sets `number_of_points` and `number_of_elements`. The coordinates of new points are 0.
/// Returns the receiver, or NULL.
extern "C" void *triang2d_list_alloc(int points, int elements)
{
    ZL_RECEIVER(TRIANG2D);
    const bool planar = is_planar<TRIANG2D>(self);
    forget_borrowed<TRIANG2D>(self);
    const bool unlinked = is_unlinked<TRIANG2D>(self);
    const char *complaint = "triang2d_alloc: no space for new vertex-field";
    bool resized =
        resize_points(points_of(self), points, planar, "couldn't get new memory for %c-points") &&
        resize_elements<TRIANG2D>(self, elements, unlinked, complaint, complaint);
    return self.done_if(resized);
}
ZL_METHOD(Triang2d, "list-alloc", triang2d_list_alloc, changes);

/// Releases the arrays of points and triangles.
extern "C" void *triang2d_list_free()
{
    ZL_RECEIVER(TRIANG2D);
    forget_borrowed<TRIANG2D>(self);
    free_points(points_of(self));
    free_elements<TRIANG2D>(self);
    return self.done();
}
ZL_METHOD(Triang2d, "list-free", triang2d_list_free, changes);

/// Enlarges the arrays to hold at least this many points and triangles. Returns the receiver, or
/// NULL.
extern "C" void *triang2d_list_growto(int points, int elements)
{
    ZL_RECEIVER(TRIANG2D);
    return self.done(grow<TRIANG2D>(self, points, elements));
}
ZL_METHOD(Triang2d, "list-growto", triang2d_list_growto, changes);

/// Makes room for this many points, and copies the triangles of `source`, which may be NULL.
extern "C" void *triang2d_point_list_alloc(int points, const TRIANG2D *source)
{
    ZL_RECEIVER(TRIANG2D);
    const int elements = source ? source->max_number_of_elements : 0;
    if (!send(self, "list-alloc", points, elements)) return self.done(nullptr);
    if (!source || self->max_number_of_elements < elements) return self.done();
    TRIANG2D whole = *source; // also what is not in use yet
    whole.number_of_elements = elements;
    const int number = self->number_of_elements;
    const bool copied = copy_elements<TRIANG2D>(&whole, self);
    self->number_of_elements = number;
    return self.done_if(copied);
}
ZL_METHOD(Triang2d, "point-list-alloc", triang2d_point_list_alloc, changes);

/// Releases the arrays of points and keeps the triangles.
extern "C" void *triang2d_point_list_free()
{
    ZL_RECEIVER(TRIANG2D);
    forget_borrowed<TRIANG2D>(self);
    free_points(points_of(self));
    return self.done();
}
ZL_METHOD(Triang2d, "point-list-free", triang2d_point_list_free, changes);

/// Empties the triangulation and keeps its arrays.
extern "C" void *triang2d_reset()
{
    ZL_RECEIVER(TRIANG2D);
    self->number_of_points = self->number_of_elements = 0;
    return self.done();
}
ZL_METHOD(Triang2d, "reset", triang2d_reset, changes);

extern "C" void *triang2d_free()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("free : can't free Class Triang2d");
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Triang2d, "free", triang2d_free, changes);

// ---- copies

/// Copies the points and triangles into `target`, or for NULL into a new triangulation that the
/// caller owns. Returns the copy, or NULL.
extern "C" void *triang2d_softcopy(TRIANG2D *target)
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *copy = send(self, "^softcopy", target);
    if (copy && !copy_mesh<TRIANG2D>(self, copy)) {
        if (!target) send(copy, "delete");
        copy = nullptr;
    }
    return self.done(copy);
}
ZL_METHOD(Triang2d, "softcopy", triang2d_softcopy, METHOD_UPDATES);

/// Returns a copy with arrays of its own and the same capacity, or NULL. The caller owns it.
extern "C" void *triang2d_hardcopy()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *copy = send(self, "^hardcopy");
    if (!copy) return self.fail("triang2d_hardcopy: can't create new triang2d instance");
    bool copied =
        send(copy, "list-alloc", self->max_number_of_points, self->max_number_of_elements) &&
        send(self, "softcopy", copy);
    if (copied) return self.done(copy);
    send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Triang2d, "hardcopy", triang2d_hardcopy, METHOD_UPDATES);

// ---- information

/// Adds the numbers of points and triangles to `list`, an object that answers "add-to-list".
extern "C" void *triang2d_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TRIANG2D);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("num of points       : %d", self->number_of_points));
    add(format("max num of points   : %d", self->max_number_of_points));
    add(format("num of triangles    : %d", self->number_of_elements));
    add(format("max num of triangles: %d", self->max_number_of_elements));
    return self.done();
}
ZL_METHOD(Triang2d, "get-info", triang2d_get_info, METHOD_UPDATES);
