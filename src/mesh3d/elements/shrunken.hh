// The faces of an element that is shrunken towards its centre. `points` is an array of VEC3, or of
// pointers to them, with one for each vertex.
#pragma once

#include "mesh3d/faces.hh"

namespace zl::display
{

template <class Points> Vec3 centre_of(const ELEMENT3D_DESCRIPTION *type, const Points &points)
{
    Vec3 sum;
    for (int i = 0; i < type->number_of_vertices; i++) sum += Vec3(&points[i][0]);
    return sum / type->number_of_vertices;
}

// action(Corners, the number of the face). They run anticlockwise when seen from outside.
template <class Points, class Action>
void for_each_shrunken_face(const ELEMENT3D_DESCRIPTION *type, const Points &points, double size,
                            Action &&action)
{
    const Vec3 centre = centre_of(type, points);
    VEC3 shrunken[MESH3D_MAX_VERTEX], corners[MESH3D_MAX_VERTEX];
    for (int i = 0; i < type->number_of_vertices; i++)
        (centre + (&points[i][0] - centre) * size).copy_to(shrunken[i]);
    const bool turns = is_inside_out(type, shrunken);
    for (int number = 0; number < type->number_of_polygons; number++) {
        const Face face = face_of(type, number);
        if (face.size() < 3 || face.size() > MESH3D_MAX_VERTEX) continue;
        gather(face, shrunken, corners);
        if (turns) std::reverse(corners, corners + face.size());
        action(Corners(corners, face.size()), number);
    }
}

} // namespace zl::display
