// Subclasses may keep something for each point, such as the values of a function. They answer
// "mix-point", and are told when a point gets another number or is made of others:
//
//     const PointData data(mesh);
//     ...
//     data.mix(middle, {a, b});
#pragma once

#include <initializer_list>

#include "zolpa/kernel/object.h"

namespace zl::triang
{

struct Share {
    int point;
    double weight;
};

class PointData
{
public:
    template <class Mesh>
    explicit PointData(Mesh *mesh)
        : owner(send(mesh, "find-method", "mix-point") ? static_cast<void *>(mesh) : nullptr)
    {
    }

    // The point gets the mean of what up to four others have, or 0 when there are none. It may be
    // the next one, before it is counted, if the mesh has room for it.
    bool mix(int point, std::initializer_list<int> others) const
    {
        if (!owner) return true;
        Share shares[4]; // takes no memory: the mesh is changing
        int count = 0;
        for (int other : others) shares[count++] = {other, 1.0 / double(others.size())};
        return bool(send(owner, "mix-point", point, shares, count));
    }
    void mix(int point, Share a, Share b) const
    {
        const Share shares[] = {a, b};
        if (owner) send(owner, "mix-point", point, shares, 2);
    }
    void move(int from, int to) const { mix(to, {from}); }

private:
    void *const owner;
};

// Makes room for points and elements to come, and at once for all that is kept for these points.
// False has been reported, and the mesh has what it had.
template <class Mesh> bool make_room(Mesh *mesh, long points, long elements)
{
    if (!send(mesh, "list-alloc", points, elements)) return false;
    const int last = mesh->max_number_of_points - 1;
    return last < mesh->number_of_points || PointData(mesh).mix(last, {});
}

} // namespace zl::triang
