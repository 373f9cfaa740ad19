// Joining polygons and triangulations, and giving back the memory that they do not need.
#include <climits>
#include <cstdio>
#include <vector>

#include "triang/storage/point_data.hh"
#include "triang/storage/storage.hh"
#include "triang/topology/links.hh"
#include "zolpa/math/vectors.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// The receiver must have the room.
void append_points(TRIANG1D *t, const TRIANG1D *other, int first, int count)
{
    std::copy_n(other->x + first, count, t->x + t->number_of_points);
    std::copy_n(other->y + first, count, t->y + t->number_of_points);
    if (t->z) std::copy_n(other->z + first, count, t->z + t->number_of_points);
}

int report_gap(const Vec3 &last, const Vec3 &first)
{
    error("triang1d_merge: start/end point don't match");
    fprintf(stderr, "dist = %g\n", g_vec3_sqrdist(last, first));
    fprintf(stderr, "first = (%15.10f, %15.10f, %15.10f)\n", first[0], first[1], first[2]);
    fprintf(stderr, "last  = (%15.10f, %15.10f, %15.10f)\n", last[0], last[1], last[2]);
    return 0;
}

} // namespace

/// Appends the points of `other`, which must begin where the receiver ends. Returns the receiver,
/// or NULL.
extern "C" void *triang1d_merge(const TRIANG1D *other)
{
    ZL_RECEIVER(TRIANG1D);
    if (!other) return self.fail("triang1d_merge: merge instance missing");
    if (other->number_of_points < 2)
        return self.fail("triang1d_merge: merge instance must have at least two points");
    const int number = self->number_of_points, added = other->number_of_points - 1;
    if (!number) return self.done(send(other, "softcopy", self));
    if (!has_places(self) || !has_places(other)) return self.done(nullptr);
    if (!self->z != !other->z) return self.fail("triang1d_merge: z coordinates can't be merged");
    const Vec3 last = point_at<TRIANG1D>(self, number - 1), first = point_at(other, 0);
    if (!(g_vec3_sqrdist(last, first) < 1e-10)) {
        report_gap(last, first);
        return self.done(nullptr);
    }
    if (added <= INT_MAX - number && self->max_number_of_points < number + added)
        send(self, "list-alloc", number + added);
    if (self->max_number_of_points - number < added)
        return self.fail("triang1d_merge: can't alloc memory for merge");
    append_points(self, other, 1, added);
    self->number_of_points += added;
    return self.done();
}
ZL_METHOD(Triang1d, "merge", triang1d_merge, changes);

/// Appends copies of the points and triangles of `other`, with what belongs to them. The two pieces
/// stay unconnected. Returns the receiver, or NULL when only one of them has z coordinates.
extern "C" void *triang2d_merge(const TRIANG2D *other)
{
    ZL_RECEIVER(TRIANG2D);
    if (!other) return self.fail("triang2d_merge: merge instance missing");
    if (!has_places(points_of<TRIANG2D>(self)) || !has_places(points_of(other)) ||
        !has_sound_corners(other) || !has_sound_neighbours(other))
        return self.done(nullptr);
    const int points = self->number_of_points, more_points = other->number_of_points;
    const int elements = self->number_of_elements, more_elements = other->number_of_elements;
    if (!points && !elements)
        return self.done_if(copy_mesh<TRIANG2D>(other, self) &&
                            send(self, "follow-merge", other, 0, 0));
    if (!self->z != !other->z) return self.fail("triang2d_merge: z coordinates can't be merged");
    const char *no_memory = "triang2d_merge: can't alloc memory for merge";
    if (more_points > INT_MAX - points || more_elements > INT_MAX - elements ||
        !begin_change<TRIANG2D>(self))
        return self.fail(no_memory);
    if ((self->max_number_of_points < points + more_points ||
         self->max_number_of_elements < elements + more_elements) &&
        !send(self, "list-alloc", points + more_points, elements + more_elements))
        return self.fail(no_memory);

    append_points(points_of(self), points_of(other), 0, more_points);
    for (int e = 0; e < more_elements; e++)
        for (int k = 0; k < 3; k++) self->vertex[elements + e][k] = other->vertex[e][k] + points;
    // Half of the neighbours would be of no use.
    if (more_elements && !other->neighbour)
        free_array(self->neighbour, self->max_number_of_elements);
    for (int e = 0; self->neighbour && e < more_elements; e++)
        for (int k = 0; k < 3; k++) {
            const int across = other->neighbour[e][k];
            self->neighbour[elements + e][k] = across < 0 ? across : across + elements;
        }
    self->number_of_points = points + more_points;
    self->number_of_elements = elements + more_elements;
    return self.done_if(send(self, "follow-merge", other, points, elements));
}
ZL_METHOD(Triang2d, "merge", triang2d_merge, changes);

// ---- compaction

/// Releases the room for points that is not in use.
extern "C" void *triang1d_list_shrink_send()
{
    ZL_RECEIVER(TRIANG1D);
    send(self, "list-alloc", self->number_of_points);
    return self.done();
}
ZL_METHOD(Triang1d, "list-shrink-send", triang1d_list_shrink_send, changes);

/// Releases the room for points and triangles that is not in use.
extern "C" void *triang2d_list_shrink_send()
{
    ZL_RECEIVER(TRIANG2D);
    // Borrowed arrays take no memory here, and resizing would drop them.
    if (!self->borrowed) send(self, "list-alloc", self->number_of_points, self->number_of_elements);
    return self.done();
}
ZL_METHOD(Triang2d, "list-shrink-send", triang2d_list_shrink_send, changes);

/// Releases unused room. Instances of subclasses stay as they are, since they may keep more for
/// each point.
extern "C" void *triang1d_optimize_mem_send()
{
    ZL_RECEIVER(TRIANG1D);
    if (self->isa == Triang1d) send(self, "list-shrink-send");
    return self.done();
}
ZL_METHOD(Triang1d, "optimize-mem-send", triang1d_optimize_mem_send, changes);

/// Removes unused points and releases unused room. Instances of subclasses stay as they are.
extern "C" void *triang2d_optimize_mem_send()
{
    ZL_RECEIVER(TRIANG2D);
    if (self->isa != Triang2d) return self.done();
    if (!send(self, "sort-points-send")) return self.done(nullptr);
    send(self, "list-shrink-send");
    return self.done();
}
ZL_METHOD(Triang2d, "optimize-mem-send", triang2d_optimize_mem_send, changes);

/// Removes the points that no triangle uses. The others keep their order.
extern "C" void *triang2d_sort_points_send()
{
    ZL_RECEIVER(TRIANG2D);
    if (!self->number_of_points || !self->number_of_elements) return self.done();
    if (!has_places(points_of<TRIANG2D>(self)) || !has_sound_corners<TRIANG2D>(self) ||
        !begin_change<TRIANG2D>(self))
        return self.done(nullptr);
    std::vector<int> place(self->number_of_points, -1);
    for (int e = 0; e < self->number_of_elements; e++)
        for (int corner : self->vertex[e]) place[corner] = 0;
    int used = 0;
    const PointData data(static_cast<TRIANG2D *>(self));
    for (int i = 0; i < self->number_of_points; i++) {
        if (place[i] < 0) continue;
        self->x[used] = self->x[i];
        self->y[used] = self->y[i];
        if (self->z) self->z[used] = self->z[i];
        if (i != used) data.move(i, used);
        place[i] = used++;
    }
    for (int e = 0; e < self->number_of_elements; e++)
        for (int &corner : self->vertex[e]) corner = place[corner];
    self->number_of_points = used;
    if (used == int(place.size())) return self.done();
    return self.done(send(self, "follow-numbers", place.data(), int(place.size())));
}
ZL_METHOD(Triang2d, "sort-points-send", triang2d_sort_points_send, changes);
