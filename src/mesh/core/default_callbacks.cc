// Call-backs of meshes and element types that clients may use instead of writing their own.
#include "mesh/core/genmesh.hh"
#include "mesh/core/walk.hh"

using namespace zl;

namespace
{

template <class Element>
Element *select_child(Element *element, double *coord, double *child_coord, int fill_flags)
{
    VEC3 world = {};
    complete(element, FILL_COORD);
    element->descr->coord_to_world(element, coord, world);
    auto child = first_child_of(element, fill_flags);
    for (; child; child.move(element->mesh->next_child, fill_flags)) {
        complete(child.get(), FILL_COORD);
        if (child->descr->world_to_coord(child, world, child_coord) == ELEMENT_INSIDE) break;
    }
    return child.take();
}

template <class Element> void coord_of_parent(Element *element, double *coord, double *parent_coord)
{
    VEC3 world = {};
    element->descr->coord_to_world(element, coord, world);
    element->parent->descr->world_to_coord(element->parent, world, parent_coord);
}

} // namespace

HELEMENT2D *g_genmesh2d_def_select_child(HELEMENT2D *element, double *coord, double *child_coord,
                                         int fill_flags)
{
    return select_child(element, coord, child_coord, fill_flags);
}

HELEMENT3D *g_genmesh3d_def_select_child(HELEMENT3D *element, double *coord, double *child_coord,
                                         int fill_flags)
{
    return select_child(element, coord, child_coord, fill_flags);
}

void g_genmesh2d_def_coord_of_parent(HELEMENT2D *element, double *coord, double *parent_coord)
{
    coord_of_parent(element, coord, parent_coord);
}

void g_genmesh3d_def_coord_of_parent(HELEMENT3D *element, double *coord, double *parent_coord)
{
    coord_of_parent(element, coord, parent_coord);
}

double zl::def_get_geometry_element_estimate(HELEMENT3D *element)
{
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    if (!type->get_polygon_estimate) return element->mesh->threshold + 1;
    double largest = 0;
    for (int face = 0; face < type->number_of_polygons; face++)
        largest = std::max(largest, type->get_polygon_estimate(element, face));
    return largest;
}

void zl::def_get_geometry_vertex_estimate(HELEMENT3D *element, double *values)
{
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    const bool is_known = type->get_polygon_vertex_estimate;
    std::fill_n(values, type->number_of_vertices, is_known ? 0 : element->mesh->threshold + 1);
    for (int face = 0; is_known && face < type->number_of_polygons; face++) {
        double on_face[MESH3D_MAX_VERTEX];
        type->get_polygon_vertex_estimate(element, on_face, face);
        for (int i = 0; i < type->polygon_length[face]; i++) {
            double &value = values[type->polygon_vertex[face][i]];
            value = std::max(value, on_face[i]);
        }
    }
}
