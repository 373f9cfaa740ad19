// The faces of an element of a 3d mesh, and the views of a mesh that displays switch on.
#pragma once

#include <algorithm>
#include <optional>
#include <span>

#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/frame/polygons.hh"

namespace zl::display
{

// The local numbers of the vertices of a face.
using Face = std::span<const int>;

inline Face face_of(const ELEMENT3D_DESCRIPTION *type, int face)
{
    return {type->polygon_vertex[face], size_t(type->polygon_length[face])};
}

// Whether the buffers of the displays hold the element's vertices.
inline bool fits_buffers(const HELEMENT3D *element)
{
    return unsigned(vertex_count(element)) <= MESH3D_MAX_VERTEX;
}

inline bool touches_boundary(HELEMENT3D *element)
{
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    for (int face = 0; type->boundary && face < type->number_of_polygons; face++)
        if (type->boundary(element, face)) return true;
    return false;
}

// action(Face, its number) for the faces on the boundary of the mesh that are polygons.
template <class Action> void for_each_boundary_face(HELEMENT3D *element, Action &&action)
{
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    for (int face = 0; type->boundary && face < type->number_of_polygons; face++) {
        const int length = type->polygon_length[face];
        if (length >= 3 && length <= MESH3D_MAX_VERTEX && type->boundary(element, face))
            action(face_of(type, face), face);
    }
}

// Copy the entries of a face out of those of the element's vertices. `points` is an array of VEC3,
// or of pointers to them.
template <class Points> Corners gather(Face face, const Points &points, VEC3 *out)
{
    for (size_t i = 0; i < face.size(); i++) std::copy_n(&points[face[i]][0], 3, out[i]);
    return {out, face.size()};
}

inline const double *gather_values(Face face, const double *values, double *out)
{
    for (size_t i = 0; i < face.size(); i++) out[i] = values[face[i]];
    return out;
}

// Whether the faces run clockwise when seen from outside, with the vertices at these points. Meshes
// that were made from triangulations have elements of both kinds.
template <class Points> bool is_inside_out(const ELEMENT3D_DESCRIPTION *type, const Points &points)
{
    const auto at = [&](int vertex) { return Vec3(&points[vertex][0]) - Vec3(&points[0][0]); };
    double volume = 0;
    for (int i = 0; i < type->number_of_polygons; i++) {
        const Face face = face_of(type, i);
        for (size_t k = 2; k < face.size(); k++)
            volume += dot(at(face[0]), cross(at(face[k - 1]), at(face[k])));
    }
    return volume < 0;
}

// As for_each_boundary_face, but every face runs anticlockwise when seen from outside.
template <class Action> void for_each_outward_face(HELEMENT3D *element, Action &&action)
{
    std::optional<bool> turns;
    for_each_boundary_face(element, [&](Face face, int number) {
        if (!turns) turns = is_inside_out(element->descr, element->vertex);
        int turned[MESH3D_MAX_VERTEX];
        if (*turns) std::ranges::reverse_copy(face, turned);
        action(*turns ? Face(turned, face.size()) : face, number);
    });
}

// Gives the frame's mesh an access mode until the end of the frame. False when it offers none such.
inline bool use_access_mode(Frame &frame, int mode)
{
    const auto *mesh = reinterpret_cast<GENMESH *>(frame.object);
    if (!(mesh->access_capability & mode)) return false;
    frame.at_end([mesh, kept = mesh->access_mode] { send(mesh, "set-access-mode", kept); });
    send(mesh, "set-access-mode", mode);
    return true;
}

} // namespace zl::display
