// The box around an object, its sides parallel to the axes. It is empty until something widens it.
#pragma once

#include <algorithm>

#include "math/linear/vec3.hh"
#include "zolpa/kernel/send.h"

namespace zl
{

struct Box {
    Vec3 min = {1e37, 1e37, 1e37}, max = {-1e37, -1e37, -1e37};

    Box() = default;
    explicit Box(const void *object) { widen(object); }

    // Answers false when the object fails.
    bool widen(const void *object)
    {
        return bool(
            send(object, "get-bnd-box", &min[0], &max[0], &min[1], &max[1], &min[2], &max[2]));
    }
    void add(const Vec3 &point)
    {
        for (int k = 0; k < 3; k++) {
            min[k] = std::min(min[k], point[k]);
            max[k] = std::max(max[k], point[k]);
        }
    }
    bool is_empty() const { return !(min[0] <= max[0] && min[1] <= max[1] && min[2] <= max[2]); }
    Vec3 centre() const { return (min + max) / 2; }
    Vec3 size() const { return max - min; }
    // Distances that count as none are meant for objects of size 1 and more. In a smaller one they
    // shrink by this factor.
    double reduction() const
    {
        const double extent = length(size());
        return extent > 0 && extent < 1 ? extent : 1;
    }
    // Of the eight corners, by the bits of the number: 1 is the end in x, 2 in y, 4 in z.
    Vec3 corner(int number) const
    {
        return {(number & 1 ? max : min)[0], (number & 2 ? max : min)[1],
                (number & 4 ? max : min)[2]};
    }
};

} // namespace zl
