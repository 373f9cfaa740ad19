// Subclasses may keep something for each point, such as the values of a function. They answer
// "mix-point", and are told when a point gets another number or is made of others:
//
//     const PointData data(mesh);
//     ...
//     data.mix(middle, {a, b});
#pragma once

#include <initializer_list>
#include <vector>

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

    // The point gets the mean of what the others have, or 0 when there are none. It may be the next
    // one, before it is counted, if the mesh has room for it.
    void mix(int point, std::initializer_list<int> others) const
    {
        if (!owner) return;
        std::vector<Share> shares;
        for (int other : others) shares.push_back({other, 1.0 / double(others.size())});
        send(owner, "mix-point", point, shares.data(), int(shares.size()));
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

} // namespace zl::triang
