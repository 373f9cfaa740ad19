// The lens as displays use it.
#pragma once

#include <algorithm>

#include "mesh/core/elements.hh"

namespace zl
{

// The lens that all displays of a dimension share. The first caller names it.
template <class Record> LENS *shared_lens(const char *name)
{
    return send(dimension_of<Record> == 2 ? Mesh2d_Lens : Mesh3d_Lens, "get-lens", name);
}

// Has the estimates computed, unless the lens has those of this mesh. False when it cannot.
template <class Record> bool prepare_lens(LENS *lens, Record *mesh)
{
    return (lens->estimated_mesh == as_genmesh(mesh) &&
            lens->number_of_estimates > mesh->max_vindex) ||
           send(mesh, "calc-lenstimators", lens);
}

// The lens with its call-backs; NULL when there is none, or it has no estimates for the mesh.
template <class Element>
typename TypesOf<Element>::MeshLens *lens_for(LENS *lens, const Element *element)
{
    if (!lens || !lens->estimates || !element->vindex) return nullptr;
    if (lens->estimated_mesh != as_genmesh(element->mesh)) return nullptr;
    const bool is_covered =
        std::all_of(element->vindex, element->vindex + vertex_count(element),
                    [&](int index) { return index >= 0 && index < lens->number_of_estimates; });
    return is_covered ? reinterpret_cast<typename TypesOf<Element>::MeshLens *>(lens) : nullptr;
}

// Whether the lens asks for no finer mesh anywhere on the element. False without a lens.
template <class Element> bool is_fine_for_lens(LENS *lens, Element *element)
{
    const auto estimate = element->mesh->get_lens_element_estimate;
    const auto *usable = estimate ? lens_for(lens, element) : nullptr;
    if (!usable) return false;
    const double wanted = usable->element_threshold(element, lens);
    return estimate(element, lens->estimates) < wanted;
}

} // namespace zl
