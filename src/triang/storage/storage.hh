// How triangulations keep their arrays. The points are one set of arrays, the elements another; the
// arrays of a set have the same capacity. Meshes may borrow arrays from other instances.
#pragma once

#include <algorithm>
#include <climits>
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/objects/upcast.hh"
#include "triang/algorithms/loans.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/triang/triang.h"

namespace zl::triang
{

// ---- one array

// Before an array goes away: it may be known to an open object file, and meshes may have borrowed
// it.
inline void part_with(const void *array)
{
    g_xdr_forget_array(array);
    call_in(array);
}

template <class Value> void free_array(Value *&array, int maximum)
{
    if (!array) return;
    part_with(array);
    g_mem_free(array, maximum * long(sizeof(Value)));
    array = nullptr;
}

// Only the entries in use are copied. Answers false, and leaves the array as it was, when there is
// no memory.
template <class Value> bool resize_array(Value *&array, int number, int maximum, int new_maximum)
{
    constexpr long size = sizeof(Value);
    if (!new_maximum) {
        free_array(array, maximum);
        return true;
    }
    void *resized;
    if (array && (new_maximum < maximum || number >= maximum)) {
        part_with(array);
        resized = g_mem_realloc(array, maximum * size, new_maximum * size);
    } else {
        resized = g_mem_alloc(new_maximum * size);
        if (resized && array) memcpy(resized, array, number * size);
        if (resized) free_array(array, maximum);
    }
    if (!resized) return false;
    array = static_cast<Value *>(resized);
    return true;
}

// In an object file. An array that came to another object before is its own: this one gets a copy.
template <class Value>
bool code_array(XDR *xdrs, Value *&array, int number, int maximum, const char *type)
{
    Value *before = array;
    if (!g_xdr_array(xdrs, &array, number, maximum, type)) return false;
    if (array == before || !g_xdr_is_shared_array(array)) return true;
    const Value *others = array;
    array = before;
    if (!array && !resize_array(array, 0, 0, maximum))
        return error("can't allocate memory for a copy of a shared array");
    memcpy(array, others, number * sizeof(Value));
    return true;
}

// ---- points

ZL_UPCAST(points_of, TRIANG1D, z);

// Without points of its own a triangulation is not planar yet.
template <class Triang> bool is_planar(const Triang *t)
{
    return t->x && t->y && !t->z;
}

// Does nothing when the points in use would not fit. The complaint is a print format for the letter
// of the array.
bool resize_points(TRIANG1D *t, int maximum, bool planar, const char *complaint);
void free_points(TRIANG1D *t);

// `to` must have the room. It becomes planar when `from` is, and gets a z when `from` has one.
bool copy_points(const TRIANG1D *from, TRIANG1D *to);

// Points without places are reported, and so are those that are to be filled in. A planar object
// has no z.
inline bool has_places(const TRIANG1D *t, int points, Place where = Place::here())
{
    return !points || (t->x && t->y) || error("missing coordinates x or y", where);
}
inline bool has_places(const TRIANG1D *t, Place where = Place::here())
{
    return has_places(t, t->number_of_points, where);
}

// ---- elements

template <class Mesh> constexpr int corner_count = sizeof(*Mesh::vertex) / sizeof(int);

inline bool borrows_points(const TRIANG2D *t)
{
    return t->borrowed == 1;
}
inline bool borrows_points(const TRIANG3D *t)
{
    return t->borrowed != 0;
}

// Whether there are elements whose neighbours are not known.
template <class Mesh> bool is_unlinked(const Mesh *mesh)
{
    return mesh->vertex && !mesh->neighbour;
}

// Clients fill the arrays, and files may be damaged: whether all corners are points of the mesh,
// and all neighbours elements. If not, it is reported.
template <class Mesh> bool has_sound_corners(const Mesh *mesh, Place where = Place::here())
{
    if (mesh->number_of_elements && !mesh->vertex) return error("elements without corners", where);
    unsigned highest = 0; // negative ones are higher than any
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int corner : mesh->vertex[e]) highest = std::max(highest, unsigned(corner));
    return !mesh->number_of_elements || highest < unsigned(mesh->number_of_points) ||
           error("an element refers to a point that does not exist", where);
}
template <class Mesh> bool has_sound_neighbours(const Mesh *mesh, Place where = Place::here())
{
    int highest = -1;
    for (int e = 0; mesh->neighbour && e < mesh->number_of_elements; e++)
        for (int neighbour : mesh->neighbour[e]) highest = std::max(highest, neighbour);
    return highest < mesh->number_of_elements ||
           error("an element refers to a neighbour that does not exist", where);
}

template <class Element> void clear_links(Element *neighbour, int from, int to)
{
    if (neighbour && to > from) std::fill(neighbour[from], neighbour[to], -1);
}

template <class Mesh> void free_elements(Mesh *mesh)
{
    free_array(mesh->vertex, mesh->max_number_of_elements);
    free_array(mesh->neighbour, mesh->max_number_of_elements);
    mesh->number_of_elements = mesh->max_number_of_elements = 0;
}

template <class Mesh>
bool resize_elements(Mesh *mesh, int maximum, bool unlinked, const char *vertex_complaint,
                     const char *neighbour_complaint)
{
    const int number = mesh->number_of_elements, old_maximum = mesh->max_number_of_elements;
    if (maximum == old_maximum || maximum < number) return true;
    if (!resize_array(mesh->vertex, number, old_maximum, maximum)) return error(vertex_complaint);
    if (!unlinked && !resize_array(mesh->neighbour, number, old_maximum, maximum)) {
        resize_array(mesh->vertex, number, maximum, old_maximum);
        return error(neighbour_complaint);
    }
    clear_links(mesh->neighbour, number, maximum);
    mesh->max_number_of_elements = maximum;
    return true;
}

// As copy_points: the neighbours are known afterwards when they are in `from`.
template <class Mesh> bool copy_elements(const Mesh *from, Mesh *to)
{
    const int number = from->number_of_elements, maximum = to->max_number_of_elements;
    to->number_of_elements = number;
    if (!from->neighbour) free_array(to->neighbour, maximum);
    if (from->neighbour && !to->neighbour) {
        if (!resize_array(to->neighbour, 0, 0, maximum)) return false;
        clear_links(to->neighbour, 0, maximum);
    }
    if (!number) return true;
    memcpy(to->vertex, from->vertex, number * sizeof *from->vertex);
    if (from->neighbour) memcpy(to->neighbour, from->neighbour, number * sizeof *from->neighbour);
    return true;
}

// ---- borrowed arrays

// Drops them without freeing them.
template <class Mesh> void forget_borrowed(Mesh *mesh)
{
    if (!mesh->borrowed) return;
    if (borrows_points(mesh)) {
        mesh->x = mesh->y = mesh->z = nullptr;
        mesh->number_of_points = mesh->max_number_of_points = 0;
    }
    mesh->vertex = mesh->neighbour = nullptr;
    mesh->number_of_elements = mesh->max_number_of_elements = 0;
    mesh->borrowed = 0;
}

// Copies them, before they are changed: the lender is to stay as it is.
template <class Mesh> bool own_arrays(Mesh *mesh)
{
    if (!mesh->borrowed) return true;
    const Mesh lender = *mesh;
    forget_borrowed(mesh);
    const char *complaint = "can't allocate memory for a copy of borrowed arrays";
    bool copied = resize_elements(mesh, lender.max_number_of_elements, is_unlinked(&lender),
                                  complaint, complaint) &&
                  copy_elements(&lender, mesh);
    if (copied && borrows_points(&lender))
        copied = resize_points(points_of(mesh), lender.max_number_of_points, is_planar(&lender),
                               "can't allocate memory for a copy of borrowed %c-points") &&
                 copy_points(points_of(&lender), points_of(mesh));
    if (copied) return true;
    free_elements(mesh);
    if (borrows_points(&lender)) free_points(points_of(mesh));
    *mesh = lender;
    return false;
}

// ---- whole meshes

// A new instance with so many points and elements, for the caller to fill. NULL has been reported.
template <class Mesh> Mesh *new_mesh(CLASS *isa, const char *name, double points, double elements)
{
    if (std::max(points, elements) > INT_MAX) {
        error("too many points or elements for one mesh");
        return nullptr;
    }
    Mesh *mesh = send(isa, "new-instance", name ? name : "");
    if (!mesh) return nullptr;
    if (!send(mesh, "list-alloc", int(points), int(elements))) {
        send(mesh, "delete");
        return nullptr;
    }
    mesh->number_of_points = int(points);
    mesh->number_of_elements = int(elements);
    return mesh;
}

// Gives the mesh room for so many points and elements, and never less than it has.
template <class Mesh> Reply grow(Mesh *mesh, int points, int elements)
{
    const int old_points = mesh->max_number_of_points, old_elements = mesh->max_number_of_elements;
    if (old_points >= points && old_elements >= elements) return Reply(mesh);
    return send(mesh, "list-alloc", std::max(old_points, points), std::max(old_elements, elements));
}

template <class Mesh> bool copy_mesh(const Mesh *from, Mesh *to)
{
    if (from == to) return true;
    forget_borrowed(to);
    return send(to, "list-growto", from->number_of_points, from->number_of_elements) &&
           copy_points(points_of(from), points_of(to)) && copy_elements(from, to);
}

} // namespace zl::triang
