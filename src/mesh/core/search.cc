// Locating a point in a mesh. A search starts where the last one ended: it climbs until an ancestor
// contains the point, walks through neighbouring macro elements, and descends again. Only when the
// walk fails are all macro elements tried.
#include "zolpa/mesh/search.h"
#include "mesh/core/genmesh.hh"
#include "mesh/core/walk.hh"

using namespace zl;

namespace
{

// world_to_coord names the side opposite a vertex, but the `neighbour` of many triangle meshes
// takes the edge that begins there. A step shows which it is: the new triangle must lack that
// vertex.
struct TriangleSides {
    decltype(ELEMENT2D_DESCRIPTION::neighbour) neighbour = nullptr; // whose numbering this is
    int shift = 0;
};

template <class Mesh> class Search
{
public:
    using Element = ElementOf<Mesh>;

    Search(Mesh *mesh, double *point, double *coord, bool is_flat)
        : mesh(mesh), point(point), coord(coord), is_flat(is_flat)
    {
    }

    // Consumes the chain, which may be NULL, and returns that of the element found.
    Element *from(Element *chain) const
    {
        if (!chain && is_flat && mesh->first_macro) chain = mesh->first_macro(mesh, FILL_ALL);
        if (chain) chain = walk(climb(chain));
        if (!chain) chain = scan();
        return chain && !is_flat ? descend(chain) : chain;
    }

private:
    // Writes the local coordinates; ELEMENT_INSIDE, or where the point lies.
    int locate(Element *element) const
    {
        const auto *type = element->descr;
        if (!type->world_to_coord) return ELEMENT_DEGENERATE;
        const int side = type->world_to_coord(element, point, coord);
        if (is_flat || side == ELEMENT_DEGENERATE || !type->check_inside) return side;
        return type->check_inside(element, coord);
    }

    struct Position {
        Element *element;
        int side;
    };

    // Up to the first ancestor that contains the point, or to the macro element.
    Position climb(Element *element) const
    {
        if (is_flat) as_macro_element(element);
        int side = locate(element);
        while (element->parent &&
               (side != ELEMENT_INSIDE || element->level > mesh->level_of_interest)) {
            Element *parent = element->parent;
            const auto *type = element->descr;
            if (side != ELEMENT_DEGENERATE && type->coord_of_parent &&
                parent->descr->check_inside) {
                LocalCoord above;
                type->coord_of_parent(element, coord, above);
                std::copy_n(above, parent->descr->dimension_of_coord, coord);
                side = parent->descr->check_inside(parent, coord);
            } else {
                side = locate(parent);
            }
            release(std::exchange(element, parent));
        }
        return {element, side};
    }

    // NULL, with all records released, when the neighbours do not lead to the point.
    Element *walk(Position at) const
    {
        // A walk may go round in circles. It can cross a large mesh, and costs less than the scan.
        const int most_steps = std::max(1000, mesh->max_eindex / 64);
        for (int steps = 0; at.side != ELEMENT_INSIDE; steps++) {
            if (steps == most_steps || at.side < 0 || !at.element->descr->neighbour) {
                release_chain(at.element);
                return nullptr;
            }
            Element *beyond = step(at);
            if (!beyond) return nullptr;
            at = climb(beyond);
        }
        return at.element;
    }

    Element *step(Position at) const
    {
        const auto neighbour = at.element->descr->neighbour;
        if constexpr (dimension_of<Mesh> == 2) {
            if (vertex_count(at.element) == 3 && at.side < 3) {
                static TriangleSides sides;
                if (sides.neighbour != neighbour) sides = {neighbour, 0};
                VEC3 left_behind;
                std::copy_n(at.element->vertex[at.side], 3, left_behind);
                Element *beyond =
                    neighbour(at.element, (at.side + sides.shift) % 3, 0, coord, point, FILL_ALL);
                if (beyond && has_vertex(beyond, left_behind)) sides.shift ^= 1;
                return beyond;
            }
        }
        return neighbour(at.element, at.side, 0, coord, point, FILL_ALL);
    }

    static bool has_vertex(const Element *element, const VEC3 position)
    {
        return std::any_of(
            element->vertex, element->vertex + vertex_count(element),
            [&](const double *vertex) { return std::equal(vertex, vertex + 3, position); });
    }

    Element *scan() const
    {
        if (!mesh->first_macro || !mesh->next_macro) return nullptr;
        Element *element = mesh->first_macro(mesh, FILL_ALL);
        while (element && locate(element) != ELEMENT_INSIDE)
            element = mesh->next_macro(element, FILL_ALL);
        return element;
    }

    // NULL when the point lies in a gap between the children of an element.
    Element *descend(Element *element) const
    {
        auto select_child = mesh->select_child;
        if (!select_child) {
            if constexpr (dimension_of<Mesh> == 2)
                select_child = g_genmesh2d_def_select_child;
            else
                select_child = g_genmesh3d_def_select_child;
        }
        while (element->level < mesh->level_of_interest) {
            LocalCoord below;
            Element *child = select_child(element, coord, below, FILL_ALL);
            if (!child) {
                if (!first_child_of(element, FILL_ALL)) break;
                release_chain(element);
                return nullptr;
            }
            std::copy_n(below, child->descr->dimension_of_coord, coord);
            element = child;
        }
        return element;
    }

    Mesh *const mesh;
    double *const point;
    double *const coord;
    const bool is_flat;
};

template <class Element> void *search(double *point, double *coord, Element **chain, bool is_flat)
{
    using Mesh = MeshOf<Element>;
    ZL_RECEIVER(Mesh);
    if (!point || !coord || !chain) return self.fail("search: NULL argument");
    *chain = Search<Mesh>(self, point, coord, is_flat).from(*chain);
    return self.done();
}

template <class Mesh> void remove_tree(Mesh *mesh, ElementOf<Mesh> *element)
{
    if (!mesh->free_element) return;
    while (element) mesh->free_element(std::exchange(element, element->parent));
}

template <class Element> void *remove_element_tree(Element *element)
{
    ZL_RECEIVER(MeshOf<Element>);
    remove_tree<MeshOf<Element>>(self, element);
    return self.done();
}

} // namespace

void g_remove_tree2d(GENMESH2D *mesh, HELEMENT2D *element)
{
    remove_tree(mesh, element);
}

void g_remove_tree(GENMESH3D *mesh, HELEMENT3D *element)
{
    remove_tree(mesh, element);
}

/// Finds the element of the level of interest that contains a point (three doubles), and writes its
/// local coordinates. *chain is NULL or the result of the last search, which is used as the start
/// and consumed. It becomes the element with its ancestors, or NULL when the point lies outside.
/// The caller releases the last one with "remove-element-tree".
extern "C" void *genmesh2d_search(double *point, double *coord, HELEMENT2D **chain)
{
    return search(point, coord, chain, false);
}
ZL_METHOD(GenMesh2d, "search", genmesh2d_search, METHOD_UPDATES);

/// As for GenMesh2d.
extern "C" void *genmesh3d_search(double *point, double *coord, HELEMENT3D **chain)
{
    return search(point, coord, chain, false);
}
ZL_METHOD(GenMesh3d, "search", genmesh3d_search, METHOD_UPDATES);

/// As for GenMesh2d; the element has no ancestors.
extern "C" void *mesh2d_search(double *point, double *coord, HELEMENT2D **chain)
{
    return search(point, coord, chain, true);
}
ZL_METHOD(Mesh2d, "search", mesh2d_search, METHOD_UPDATES);

/// As for GenMesh2d; the element has no ancestors.
extern "C" void *mesh3d_search(double *point, double *coord, HELEMENT3D **chain)
{
    return search(point, coord, chain, true);
}
ZL_METHOD(Mesh3d, "search", mesh3d_search, METHOD_UPDATES);

/// Releases an element that a search has found, which may be NULL, and its ancestors.
extern "C" void *genmesh2d_remove_element_tree(HELEMENT2D *element)
{
    return remove_element_tree(element);
}
ZL_METHOD(GenMesh2d, "remove-element-tree", genmesh2d_remove_element_tree, 0);

/// As for GenMesh2d.
extern "C" void *genmesh3d_remove_element_tree(HELEMENT3D *element)
{
    return remove_element_tree(element);
}
ZL_METHOD(GenMesh3d, "remove-element-tree", genmesh3d_remove_element_tree, 0);
