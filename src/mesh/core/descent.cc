// The standard tests of a traversal in 2d.
#include "mesh/core/descent.hh"

#include "mesh/core/lens.hh"
#include "zolpa/mesh/projections.h"

using namespace zl;

namespace
{

enum { geometry = 1, function = 2, lens = 4 };

bool is_fine(int criteria, HELEMENT2D *element, void *data)
{
    const auto *context = static_cast<GENMESH_GENERAL *>(data);
    return (!(criteria & geometry) || is_fine_in_geometry(element)) &&
           (!(criteria & function) || is_fine_for_function(context->f_data, element)) &&
           (!(criteria & lens) || is_fine_for_lens(context->lens, element));
}

int act_if_fine(int criteria, HELEMENT2D *element, void *context)
{
    return is_fine(criteria, element, context) ? MESH_ACT : MESH_DESCEND;
}

} // namespace

int hm2_test_if_proceed(HELEMENT2D *element, void *data, void *)
{
    return test_if_proceed(element, *static_cast<GENMESH_GENERAL *>(data));
}

int hm2_geom_simpl_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(geometry, element, context);
}

int hm2_geom_lens_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(geometry | lens, element, context);
}

int hm2_fct_simpl_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(function, element, context);
}

int hm2_fct_lens_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(function | lens, element, context);
}

int hm2_geom_fct_simpl_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(geometry | function, element, context);
}

int hm2_geom_fct_lens_test_if_proceed(HELEMENT2D *element, void *context, void *)
{
    return act_if_fine(geometry | function | lens, element, context);
}
