// The standard projections for clients. Each goes with the test that asks the same estimates.
#include "mesh/core/projections.hh"

using namespace zl;

namespace
{

template <class Kind>
int fill(int criteria, typename Kind::Element *element, void *context, void *own, void *above)
{
    using Buffer = typename Kind::Buffer;
    Kind kind(*static_cast<GENMESH_GENERAL *>(context));
    return project(kind, criteria, element, static_cast<Buffer *>(own),
                   static_cast<const Buffer *>(above));
}

} // namespace

int hm2_coord_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<Positions<HELEMENT2D>>(by_geometry, element, context, buffer, parent);
}

int hm2_coord_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<Positions<HELEMENT2D>>(by_geometry | by_lens, element, context, buffer, parent);
}

int hm2_scalar_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<FunctionValues<first_component, MESH_VALUES>>(by_function, element, context, buffer,
                                                              parent);
}

int hm2_scalar_fct_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<FunctionValues<first_component, MESH_VALUES>>(by_function | by_lens, element,
                                                              context, buffer, parent);
}

int hm2_vec2scal_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer,
                                      void *parent)
{
    return fill<FunctionValues<norm, MESH_VALUES>>(by_function, element, context, buffer, parent);
}

int hm2_vec2scal_fct_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<FunctionValues<norm, MESH_VALUES>>(by_function | by_lens, element, context, buffer,
                                                   parent);
}

int hm2_vec_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<Vectors>(by_function, element, context, buffer, parent);
}

int hm2_vec_fct_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<Vectors>(by_function | by_lens, element, context, buffer, parent);
}

int hm2_coord_color_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<ColoredHeights>(by_geometry, element, context, buffer, parent);
}

int hm2_coord_color_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return fill<ColoredHeights>(by_geometry | by_lens, element, context, buffer, parent);
}

int hm2_coord_color_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer,
                                         void *parent)
{
    return fill<ColoredValues<HELEMENT2D>>(by_geometry | by_function, element, context, buffer,
                                           parent);
}

int hm2_coord_color_fct_lens_projection(HELEMENT2D *, void *, void *, void *)
{
    return 1;
}

int hm3_coord_simpl_projection(HELEMENT3D *element, void *context, void *buffer, void *parent)
{
    return fill<Positions<HELEMENT3D>>(by_geometry, element, context, buffer, parent);
}

int hm3_coord_lens_projection(HELEMENT3D *element, void *context, void *buffer, void *parent)
{
    return fill<Positions<HELEMENT3D>>(standard_criteria(element->mesh), element, context, buffer,
                                       parent);
}

int hm3_coord_color_fct_lens_projection(HELEMENT3D *element, void *context, void *buffer,
                                        void *parent)
{
    return fill<ColoredValues<HELEMENT3D>>(standard_criteria(element->mesh), element, context,
                                           buffer, parent);
}
