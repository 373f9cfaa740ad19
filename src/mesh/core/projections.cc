// The standard projections. One frame decides for every vertex whether it is copied from the
// parent, interpolated there or computed; each kind of buffer says what an entry is.
#include "zolpa/mesh/projections.h"
#include "math/linear/vec3.hh"
#include "mesh/core/lens.hh"
#include "mesh/functions/evaluator.hh"
#include "zolpa/colorbar/colorbar.h"
#include "zolpa/devices/graphicdev.h"

using namespace zl;

namespace
{

using Points = VEC3[MESH3D_MAX_VERTEX];
using Values = double[MESH3D_MAX_VERTEX];

void derive(Values &own, const Values &above, int i, const VINH &from)
{
    double sum = 0;
    for (int k = 0; k < from.np; k++) sum += from.pweight[k] * above[from.pindex[k]];
    own[i] = sum;
}

void derive(Points &own, const Points &above, int i, const VINH &from)
{
    Vec3 sum;
    for (int k = 0; k < from.np; k++) sum += from.pweight[k] * Vec3(above[from.pindex[k]]);
    sum.copy_to(own[i]);
}

void inherit(Values &own, const Values &above, int i, int source)
{
    own[i] = above[source];
}

void inherit(Points &own, const Points &above, int i, int source)
{
    std::copy_n(above[source], 3, own[i]);
}

// ---- the kinds of buffer
//
// exact(i) computes an entry, sections(action) pairs the sections with the parent's, and
// lens_point(i) is where the lens is asked about an interpolated entry.

template <class Element, class Buffer> struct Projection {
    Projection(Element *element, void *context, void *own, void *above)
        : element(element), context(*static_cast<GENMESH_GENERAL *>(context)),
          own(*static_cast<Buffer *>(own)), above(static_cast<const Buffer *>(above))
    {
    }
    void exact_point(int i) { std::copy_n(element->vertex[i], 3, own.point[i]); }
    Vec3 lens_point(int i) const { return own.point[i]; }

    Element *const element;
    const GENMESH_GENERAL &context;
    Buffer &own;
    const Buffer *const above;
};

template <class Element> struct Positions : Projection<Element, MESH_POINTS> {
    using Projection<Element, MESH_POINTS>::Projection;
    void exact(int i)
    {
        this->exact_point(i);
        if constexpr (dimension_of<Element> == 2)
            if (this->element->mesh->dimension_of_world != 3) this->own.point[i][2] = 0;
    }
    void sections(auto action) { action(this->own.point, this->above->point); }
};

struct ColoredHeights : Projection<HELEMENT2D, MESH_COLORS> {
    using Projection::Projection;
    void exact(int i)
    {
        exact_point(i);
        g_get_color_for_value(context.colorbar, own.point[i][2], own.color[i]);
    }
    void sections(auto action)
    {
        action(own.point, above->point);
        action(own.color, above->color);
    }
};

template <bool as_norm> struct FunctionValues : Projection<HELEMENT2D, MESH_VALUES> {
    using Projection::Projection;
    Evaluator function{context.f_data};
    void exact(int i)
    {
        const double *values = function.at_vertex(element, i);
        own.value[i] = as_norm ? std::abs(function.scalar(values)) : values[0];
    }
    void sections(auto action) { action(own.value, above->value); }
    Vec3 lens_point(int i) const
    {
        return {element->vertex[i][0], element->vertex[i][1], own.value[i]};
    }
};

struct Vectors : Projection<HELEMENT2D, MESH_VECTORS> {
    using Projection::Projection;
    Evaluator function{context.f_data};
    void exact(int i)
    {
        exact_point(i);
        std::copy_n(function.at_vertex(element, i), 3, own.vector[i]);
    }
    void sections(auto action)
    {
        action(own.point, above->point);
        action(own.vector, above->vector);
    }
    Vec3 lens_point(int i) const { return element->vertex[i]; }
};

template <class Element> struct ColoredValues : Projection<Element, MESH_COLORED_VALUES> {
    using Projection<Element, MESH_COLORED_VALUES>::Projection;
    Evaluator function{this->context.f_data};
    const bool has_colors = dimension_of<Element> == 2 ||
                            (this->context.device && this->context.device->grid_patch == G_PATCH);
    void exact(int i)
    {
        this->exact_point(i);
        const double value = this->own.value[i] = function.scalar_at_vertex(this->element, i);
        if (has_colors) g_get_color_for_value(this->context.colorbar, value, this->own.color[i]);
    }
    void sections(auto action)
    {
        action(this->own.point, this->above->point);
        action(this->own.value, this->above->value);
        if (has_colors) action(this->own.color, this->above->color);
    }
};

// ---- the frame

enum LensUse { without_lens, with_lens };

template <class Kind>
concept ShowsFunction = requires(Kind kind)
{
    kind.function;
};

template <class Kind, LensUse lens_use, class Element>
int project(Element *element, void *context, void *buffer, void *parent)
{
    Kind kind(element, context, buffer, parent);
    const int count = vertex_count(element);
    if (count > MESH3D_MAX_VERTEX) return 0;
    const GENMESH_FDATA *function = ShowsFunction<Kind> ? kind.context.f_data : nullptr;
    const bool jumps = dimension_of<Element> == 2 && function && !function->continuous_data;
    if (!parent || !element->vinh || jumps) {
        for (int i = 0; i < count; i++) kind.exact(i);
        return 1;
    }

    Values errors, sizes;
    const bool has_errors = function && function->get_vertex_estimate;
    if (has_errors) function->get_vertex_estimate(element, errors, function->function_data);
    const auto *lens = lens_use == with_lens ? lens_for(kind.context.lens, element) : nullptr;
    if (lens) lens->vertex_estimates(element, sizes, lens->estimates);

    for (int i = 0; i < count; i++) {
        const VINH &from = element->vinh[i];
        if (from.np == 1) {
            kind.sections([&](auto &own, auto &above) { inherit(own, above, i, from.pindex[0]); });
        } else if (function && (!has_errors || errors[i] >= function->threshold)) {
            kind.exact(i);
        } else {
            kind.sections([&](auto &own, auto &above) { derive(own, above, i, from); });
            if (lens && lens->vertex_threshold(kind.lens_point(i), kind.context.lens) <= sizes[i])
                kind.exact(i);
        }
    }
    return 1;
}

} // namespace

int hm2_coord_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<Positions<HELEMENT2D>, without_lens>(element, context, buffer, parent);
}

int hm2_coord_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<Positions<HELEMENT2D>, with_lens>(element, context, buffer, parent);
}

int hm3_coord_simpl_projection(HELEMENT3D *element, void *context, void *buffer, void *parent)
{
    return project<Positions<HELEMENT3D>, without_lens>(element, context, buffer, parent);
}

int hm3_coord_lens_projection(HELEMENT3D *element, void *context, void *buffer, void *parent)
{
    return project<Positions<HELEMENT3D>, with_lens>(element, context, buffer, parent);
}

int hm2_scalar_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<FunctionValues<false>, without_lens>(element, context, buffer, parent);
}

int hm2_scalar_fct_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<FunctionValues<false>, with_lens>(element, context, buffer, parent);
}

int hm2_vec2scal_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer,
                                      void *parent)
{
    return project<FunctionValues<true>, without_lens>(element, context, buffer, parent);
}

int hm2_vec2scal_fct_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<FunctionValues<true>, with_lens>(element, context, buffer, parent);
}

int hm2_vec_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<Vectors, without_lens>(element, context, buffer, parent);
}

int hm2_vec_fct_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<Vectors, with_lens>(element, context, buffer, parent);
}

int hm2_coord_color_simpl_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<ColoredHeights, without_lens>(element, context, buffer, parent);
}

int hm2_coord_color_lens_projection(HELEMENT2D *element, void *context, void *buffer, void *parent)
{
    return project<ColoredHeights, with_lens>(element, context, buffer, parent);
}

int hm2_coord_color_fct_simpl_projection(HELEMENT2D *element, void *context, void *buffer,
                                         void *parent)
{
    return project<ColoredValues<HELEMENT2D>, without_lens>(element, context, buffer, parent);
}

int hm3_coord_color_fct_lens_projection(HELEMENT3D *element, void *context, void *buffer,
                                        void *parent)
{
    return project<ColoredValues<HELEMENT3D>, with_lens>(element, context, buffer, parent);
}

int hm2_coord_color_fct_lens_projection(HELEMENT2D *, void *, void *, void *)
{
    return 1;
}
