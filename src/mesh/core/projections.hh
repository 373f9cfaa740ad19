// What the displays of call-back meshes compute for the vertices of an element before they draw it.
// Each kind fills one of the buffers of zolpa/mesh/projections.h, and serves one walk:
//
//     Vectors vectors(context);
//     ...
//     project(vectors, by_function, element, own, above);
#pragma once

#include "colorbar/color_map.hh"
#include "mesh/core/refined_vertices.hh"
#include "mesh/functions/evaluator.hh"
#include "zolpa/mesh/projections.h"

namespace zl
{

template <class ElementRecord, class BufferRecord> struct Projection {
    using Element = ElementRecord;
    using Buffer = BufferRecord;

    explicit Projection(const GENMESH_GENERAL &context) : context(context) {}

    template <class Entry> auto inherited(Entry (Buffer::*entries)[MESH3D_MAX_VERTEX], int i) const
    {
        return from_parent(above->*entries, element->vinh[i]);
    }
    void place(int i, Inherited from)
    {
        const Vec3 point = from.place ? inherited(&Buffer::point, i) : Vec3(element->vertex[i]);
        point.copy_to(own->point[i]);
    }

    const GENMESH_GENERAL &context;
    Element *element = nullptr; // the one at hand, with its buffer
    Buffer *own = nullptr;
    const Buffer *above = nullptr; // the parent's; NULL for a macro element
};

template <class Element> struct Positions : Projection<Element, MESH_POINTS> {
    using Projection<Element, MESH_POINTS>::Projection;
    [[gnu::always_inline]] void fill(int i, Inherited from)
    {
        this->place(i, from);
        if constexpr (dimension_of<Element> == 2)
            if (this->element->mesh->dimension_of_world != 3) this->own->point[i][2] = 0;
    }
};

struct ColoredHeights : Projection<HELEMENT2D, MESH_COLORS> {
    using Projection::Projection;
    [[gnu::always_inline]] void fill(int i, Inherited from)
    {
        place(i, from);
        if (from.place)
            inherited(&MESH_COLORS::color, i).copy_to(own->color[i]);
        else
            colors.color(own->point[i][2], own->color[i]);
    }
    const ColorMap colors{context.colorbar};
};

// What the displays of graphs draw.
struct MESH_GRAPH {
    VEC3 point[MESH3D_MAX_VERTEX]; // over which the value stands
    double value[MESH3D_MAX_VERTEX];
};

enum ValueKind {
    first_component,
    norm // the absolute value of a scalar
};

// The buffer is a MESH_VALUES or a MESH_GRAPH.
template <ValueKind kind, class Buffer> struct FunctionValues : Projection<HELEMENT2D, Buffer> {
    using Projection<HELEMENT2D, Buffer>::Projection;
    [[gnu::always_inline]] void fill(int i, Inherited from)
    {
        if constexpr (requires { Buffer::point; }) this->place(i, from);
        const bool is_inherited = kind == norm ? from.look : from.value;
        this->own->value[i] = is_inherited ? this->inherited(&Buffer::value, i) : value_at(i);
    }
    double value_at(int i)
    {
        const double *value = function.at_vertex(this->element, i);
        return kind == norm ? std::abs(function.scalar(value)) : *value;
    }
    Evaluator function{this->context.f_data};
};

struct Vectors : Projection<HELEMENT2D, MESH_VECTORS> {
    using Projection::Projection;
    [[gnu::always_inline]] void fill(int i, Inherited from)
    {
        place(i, from);
        const Vec3 vector =
            from.value ? inherited(&MESH_VECTORS::vector, i) : Vec3(function.at_vertex(element, i));
        vector.copy_to(own->vector[i]);
    }
    Evaluator function{context.f_data};
};

template <class Element> struct ColoredValues : Projection<Element, MESH_COLORED_VALUES> {
    using Projection<Element, MESH_COLORED_VALUES>::Projection;
    [[gnu::always_inline]] void fill(int i, Inherited from)
    {
        this->place(i, from);
        double &value = this->own->value[i];
        value = (is_scalar ? from.value : from.look)
                    ? this->inherited(&MESH_COLORED_VALUES::value, i)
                    : function.scalar_at_vertex(this->element, i);
        if (!has_colors) return;
        if (from.look)
            this->inherited(&MESH_COLORED_VALUES::color, i).copy_to(this->own->color[i]);
        else
            colors.color(value, this->own->color[i]);
    }
    // The same without a parent. Flat meshes have nothing else, and are larger.
    [[gnu::always_inline]] void fill_macro(Element *element, int count, MESH_COLORED_VALUES *own)
    {
        function.scalars_at_vertices(element, count, own->value);
        for (int i = 0; i < count; i++) {
            Vec3(element->vertex[i]).copy_to(own->point[i]);
            if (has_colors) colors.color(own->value[i], own->color[i]);
        }
    }
    Evaluator function{this->context.f_data};
    const ColorMap colors{this->context.colorbar};
    const bool is_scalar = function.dimension() < 2;
    bool has_colors = dimension_of<Element> == 2 ||
                      (this->context.device && this->context.device->grid_patch == G_PATCH);
};

template <class Kind>
[[gnu::noinline]] void fill(Kind &kind, int criteria, typename Kind::Element *element,
                            typename Kind::Buffer *own, const typename Kind::Buffer *above)
{
    kind.element = element;
    kind.own = own;
    kind.above = above;
    const RefinedVertices refined(criteria, element, kind.context, above);
    for (int i = 0, count = vertex_count(element); i < count; i++) kind.fill(i, refined[i]);
}

// Fills the buffer of an element, by the criteria that end the descent (descent.hh). False when the
// element has more vertices than a buffer holds.
template <class Kind>
[[gnu::always_inline]] inline bool
project(Kind &kind, int criteria, typename Kind::Element *element, typename Kind::Buffer *own,
        const typename Kind::Buffer *above)
{
    const int count = vertex_count(element);
    if (count > MESH3D_MAX_VERTEX) return false;
    if constexpr (requires { kind.fill_macro(element, count, own); })
        if (!above || !element->vinh) return kind.fill_macro(element, count, own), true;
    fill(kind, criteria, element, own, above);
    return true;
}

} // namespace zl
