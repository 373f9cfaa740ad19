// The standard tests of a traversal in 2d.
#include "mesh/core/descent.hh"

#include "mesh/core/lens.hh"
#include "zolpa/mesh/projections.h"

using namespace zl;

namespace
{

int act_if_fine(int criteria, HELEMENT2D *element, void *context)
{
    const auto &asked = *static_cast<GENMESH_GENERAL *>(context);
    return is_fine(criteria, element, asked) ? MESH_ACT : MESH_DESCEND;
}

} // namespace

int hm2_test_if_proceed(HELEMENT2D *element, void *data, void *)
{
    return test_if_proceed(element, *static_cast<GENMESH_GENERAL *>(data));
}

int hm2_geom_simpl_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(by_geometry, element, context);
}

int hm2_geom_lens_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(by_geometry | by_lens, element, context);
}

int hm2_fct_simpl_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(by_function, element, context);
}

int hm2_fct_lens_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(by_function | by_lens, element, context);
}

int hm2_geom_fct_simpl_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(by_geometry | by_function, element, context);
}

int hm2_geom_fct_lens_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(by_geometry | by_function | by_lens, element, context);
}
