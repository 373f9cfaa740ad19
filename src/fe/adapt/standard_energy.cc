// The energy by which the editor optimises meshes. It lets the triangles of an adaptive mesh keep
// the sizes that refinement gave them.
#include <cmath>

#include "fe/adapt/records.hh"
#include "projects/project.hh"
#include "zolpa/triang/algorithms.h"

using namespace zl;

namespace
{

double same_area(TRIANG2D *, int)
{
    return 1;
}

double area_by_level(TRIANG2D *mesh, int element)
{
    return std::ldexp(1, -reinterpret_cast<ADAPT2D *>(mesh)->refine[element].level);
}

} // namespace

/// Sends "mesh-optimize" with the standard energy, for ten iterations.
extern "C" void *triang2d_mesh_optimize_send()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("mesh-optimize : failed");
    TRIANG2D *mesh = self;
    const bool has_levels =
        g_has_superclass(mesh, Adapt2d) && adapt::has_records(reinterpret_cast<ADAPT2D *>(mesh));
    const OPTI_PARAM param = {[](double s) { return 5 * (s - 3); },
                              [](double) { return 5.0; },
                              [](double d) { return 2 / d + 50 * (d - 0.98) * (d - 0.98); },
                              [](double d) { return 2 * (-1 / (d * d) + 50 * (d - 0.98)); },
                              has_levels ? area_by_level : same_area,
                              10,
                              0.001};
    return self.done_if(send(mesh, "mesh-optimize", &param, 1));
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "mesh-optimize-send", triang2d_mesh_optimize_send,
                  changes);
