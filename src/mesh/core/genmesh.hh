// What the classes of call-back meshes share among themselves.
#pragma once

#include "kernel/objects/class.hh"
#include "mesh/core/elements.hh"

namespace zl
{

// GenMesh2d or GenMesh3d.
template <class Record> CLASS *mesh_class()
{
    return dimension_of<Record> == 2 ? GenMesh2d : GenMesh3d;
}

// Whether the target of a copy is NULL or has the fields of a class. Reports when not.
inline bool can_take_copy(const void *target, CLASS *isa, Place where = Place::here())
{
    return !target || g_is_kind_of(target, isa) ||
           error("softcopy: the target is another kind of mesh", where);
}

// The geometry estimates with which a GenMesh3d starts.
void def_get_geometry_vertex_estimate(HELEMENT3D *element, double *values);
double def_get_geometry_element_estimate(HELEMENT3D *element);

// Whether the mesh knows the error of its geometry at an element's vertices. By default a 3d mesh
// asks the element's type, which need not know it either.
template <class Element> bool knows_vertex_errors(const Element *element)
{
    const auto estimate = element->mesh->get_geometry_vertex_estimate;
    if constexpr (dimension_of<Element> == 3)
        if (estimate == def_get_geometry_vertex_estimate)
            return element->descr->get_polygon_vertex_estimate;
    return estimate;
}

// The clients of flat meshes need not fill these fields. Returns the element, which may be NULL.
template <class Element> Element *as_macro_element(Element *element)
{
    if (!element) return nullptr;
    element->parent = nullptr;
    element->vinh = nullptr;
    element->refinement_rule = element->level = element->has_children = 0;
    return element;
}

} // namespace zl
