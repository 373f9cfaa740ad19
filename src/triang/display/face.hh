// A flat triangle in the picture, by itself or as the face of a tetrahedron.
#pragma once

#include <utility>

#include "triang/storage/triang_point.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/triang/triang.h"

namespace zl::triang
{

struct Face {
    Vec3 a, b, c;
    Vec3 normal; // the corners run counter-clockwise around it

    Face(const Vec3 &a, const Vec3 &b, const Vec3 &c)
        : a(a), b(b), c(c), normal(unit(cross(b - a, c - a)))
    {
    }

    // The one opposite corner k of a tetrahedron, facing outwards.
    Face(const Vec3 (&corner)[4], int k)
        : Face(corner[k < 1 ? 1 : 0], corner[k < 2 ? 2 : 1], corner[k < 3 ? 3 : 2])
    {
        if (dot(normal, b - corner[k]) < 0) turn();
    }
    Face(const TRIANG3D *mesh, int e, int k)
        : Face({point_at(mesh, mesh->vertex[e][0]), point_at(mesh, mesh->vertex[e][1]),
                point_at(mesh, mesh->vertex[e][2]), point_at(mesh, mesh->vertex[e][3])},
               k)
    {
    }

    void turn()
    {
        normal = -normal;
        std::swap(a, c);
    }

    // As an outline or a patch, as the device's mode says.
    void draw(const GRAPHICDEVICE *device) const
    {
        if (device->grid_patch == G_GRID) {
            device->move(c);
            for (const Vec3 *corner : {&a, &b, &c}) device->draw(*corner);
            return;
        }
        device->begin_patch();
        device->patch_normal(normal);
        for (const Vec3 *corner : {&a, &b, &c}) device->patch_vertex(*corner);
        device->end_patch();
    }
};

} // namespace zl::triang
