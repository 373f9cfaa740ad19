// Element records in C++: the types that belong to a dimension, so that one template serves 2d and
// 3d, and owners that give every record back to the client on every path.
#pragma once

#include <type_traits>
#include <utility>

#include "kernel/objects/upcast.hh"
#include "zolpa/mesh/lens.h"

namespace zl
{

struct Types2d {
    static constexpr int dimension = 2;
    using Mesh = GENMESH2D;
    using FlatMesh = MESH2D;
    using Element = HELEMENT2D;
    using Function = F_HDATA2D;
    using MeshLens = MESH2D_LENS;
};

struct Types3d {
    static constexpr int dimension = 3;
    using Mesh = GENMESH3D;
    using FlatMesh = MESH3D;
    using Element = HELEMENT3D;
    using Function = F_HDATA3D;
    using MeshLens = MESH3D_LENS;
};

template <class Record>
concept Is2d = std::is_same_v<std::remove_cv_t<Record>, HELEMENT2D> || requires(Record record)
{
    record.dimension_of_world;
};

// Record is the record of an element, or of a mesh of any class below GenMesh2d or GenMesh3d.
template <class Record> struct TypesOf : std::conditional_t<Is2d<Record>, Types2d, Types3d> {
};

template <class Record> using MeshOf = typename TypesOf<Record>::Mesh;
template <class Record> using ElementOf = typename TypesOf<Record>::Element;
template <class Record> constexpr int dimension_of = TypesOf<Record>::dimension;

// A mesh of a subclass as the GENMESH2D or GENMESH3D that its call-backs take, and as a GENMESH.
template <class Record> MeshOf<Record> *as_mesh(Record *mesh)
{
    return reinterpret_cast<MeshOf<Record> *>(mesh);
}

ZL_UPCAST(as_genmesh, GENMESH, user_data);

// Room for the local coordinates of any element.
using LocalCoord = double[MESH3D_MAX_VERTEX];

template <class Element> int vertex_count(const Element *element)
{
    return element->descr->number_of_vertices;
}

// Has the parts that a record lacks filled in, where the mesh can do that.
template <class Element> void complete(Element *element, int fill_flags)
{
    if ((element->fill_flags & fill_flags) != fill_flags && element->mesh->complete_element)
        element->mesh->complete_element(element, fill_flags);
}

template <class Element> void release(Element *element)
{
    if (element->mesh->free_element) element->mesh->free_element(element);
}

// Releases an element, or NULL, and its ancestors.
template <class Element> void release_chain(Element *element)
{
    while (element) release(std::exchange(element, element->parent));
}

// Owns one element record, or none.
template <class Element> class OwnedElement
{
public:
    explicit OwnedElement(Element *element = nullptr) : element(element) {}
    OwnedElement(OwnedElement &&other) noexcept : element(other.take()) {}
    OwnedElement &operator=(OwnedElement other) noexcept
    {
        std::swap(element, other.element);
        return *this;
    }
    ~OwnedElement()
    {
        if (element) release(element);
    }

    operator Element *() const { return element; }
    Element *operator->() const { return element; }
    Element *get() const { return element; }
    Element *take() { return std::exchange(element, nullptr); }

    // Moves on with a call-back that releases the record when it answers NULL: next_macro,
    // next_child or neighbour.
    template <class Move, class... Arguments> void move(Move callback, Arguments... arguments)
    {
        element = callback(take(), arguments...);
    }

private:
    Element *element;
};

// Owns what a search has found, an element with its ancestors, and is the start of the next one:
//
//     Located<HELEMENT3D> at;
//     while (at.search(mesh, point)) function.at(at.element, at.coord) ...
template <class Element> struct Located {
    Element *element = nullptr; // its address is the handle of "get-picked-point" and its kin
    LocalCoord coord = {};

    Located() = default;
    Located(Located &&other) noexcept { swap(other); }
    Located &operator=(Located other) noexcept
    {
        swap(other);
        return *this;
    }
    ~Located() { clear(); }

    // Whether the point lies in the mesh.
    bool search(const void *mesh, const double *point)
    {
        send(mesh, "search", point, &coord[0], &element);
        return element;
    }
    void clear() { release_chain(std::exchange(element, nullptr)); }

private:
    void swap(Located &other)
    {
        std::swap(element, other.element);
        std::swap(coord, other.coord);
    }
};

} // namespace zl
