// Notices to the subclasses of polygons and meshes. These keep more than points and elements:
// values, normals, colours, curves, lines, the functions of curved boundaries, the history of
// refinement. All that must follow when an object changes. So whoever changes one sends it the
// notice that fits, and each class looks after what it keeps, its superclass first:
//
//     "own-values"         elements will change, or are no longer borrowed: what a class asks of
//                          other objects becomes its own
//     "follow-map"         all points went through an affine map
//     "follow-points"      points moved in some other way
//     "follow-merge"       another mesh was appended
//     "follow-splits"      new points lie on old edges
//     "follow-numbers"     points got other numbers, or are gone
//     "follow-element"     an element is what another one was, or a part of that
//     "follow-elements"    elements have come, gone or turned; comes last
//     "mix-point"          a point has what others have: see point_data.hh
//
// Here are the answers of those who keep nothing.
#include "kernel/memory/reserve.hh"
#include "kernel/objects/class.hh"
#include "zolpa/triang/triang.h"

using namespace zl;

static void *answer()
{
    ZL_RECEIVER(TRIANG1D);
    return self.done();
}

// Curves, lines and values must not be left behind when memory runs out in the middle of a change.
// All who follow it need less than this for each point and the elements around it.
extern "C" void *simplexgrid_own_values()
{
    ZL_RECEIVER(TRIANG1D);
    if (!heap::set_aside((1 << 20) + size_t(1 << 10) * self->number_of_points))
        return self.fail("not enough memory to change the mesh");
    return self.done();
}
ZL_METHOD(SimplexGrid, "own-values", simplexgrid_own_values, 0);

extern "C" void *simplexgrid_follow_map(const MATRIX44)
{
    return answer();
}
ZL_METHOD(SimplexGrid, "follow-map", simplexgrid_follow_map, 0);

extern "C" void *simplexgrid_follow_points()
{
    return answer();
}
ZL_METHOD(SimplexGrid, "follow-points", simplexgrid_follow_points, 0);

extern "C" void *simplexgrid_follow_elements()
{
    return answer();
}
ZL_METHOD(SimplexGrid, "follow-elements", simplexgrid_follow_elements, 0);

// Each split names the two ends of an edge, and then the point.
extern "C" void *simplexgrid_follow_splits(const INT3 * /* splits */, int /* count */)
{
    return answer();
}
ZL_METHOD(SimplexGrid, "follow-splits", simplexgrid_follow_splits, 0);

// The new number of each of so many points: that of another one with which it has become one, or
// -1.
extern "C" void *simplexgrid_follow_numbers(const int * /* numbers */, int /* count */)
{
    return answer();
}
ZL_METHOD(SimplexGrid, "follow-numbers", simplexgrid_follow_numbers, 0);

extern "C" void *simplexgrid_follow_element(int /* from */, int /* to */)
{
    return answer();
}
ZL_METHOD(SimplexGrid, "follow-element", simplexgrid_follow_element, 0);

// The points and elements of the other mesh stand behind so many of the receiver's own.
extern "C" void *simplexgrid_follow_merge(const TRIANG2D * /* other */, int /* points */,
                                          int /* elements */)
{
    return answer();
}
ZL_METHOD(SimplexGrid, "follow-merge", simplexgrid_follow_merge, 0);
