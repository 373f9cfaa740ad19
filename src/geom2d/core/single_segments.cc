// What the boundary criterion of refinement needs to know of a surface's curves.
#include "geom2d/core/parts.hh"

using namespace zl;
using namespace zl::geom2d;

// Marks the triangles at curves that are a single segment, to be bisected there: on the 3-sphere
// two points do not tell which way round a curve goes.
extern "C" void *geom2d_mark_single_segments()
{
    ZL_RECEIVER(GEOM2D);
    for (const BND_CURVE *curve : active_curves_of(self)) {
        if (!self->refine || !curve->vertex || !curve->neighbour || curve->number_of_points != 2)
            continue;
        const int e = curve->neighbour[0];
        int side = e >= 0 && e < self->number_of_elements && self->neighbour ? 0 : 3;
        while (side < 3 && std::count(curve->vertex, curve->vertex + 2, self->vertex[e][side]))
            side++;
        if (side == 3 || self->neighbour[e][side] >= 0)
            return self.fail("geom2d_set_ref_boundary_send: vertex/neighbour corrupt");
        self->refine[e].flag = G_REFINE;
        self->refine[e].edge = side;
    }
    return self.done();
}
ZL_METHOD(Geom2d, "mark-single-segments", geom2d_mark_single_segments, changes);
