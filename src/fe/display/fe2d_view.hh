// An Fe2d as its displays read it: points, boundary and values, without a send or an allocation.
#pragma once

#include <vector>

#include "mesh/functions/evaluator.hh"
#include "meshdisp/frame/subdivision.hh"
#include "triang/storage/storage.hh"
#include "zolpa/fe/functions.h"

namespace zl::display
{

// Whether its triangles can be drawn; if not, that has been reported.
inline bool has_sound_points(FE2D *fe)
{
    if (fe->borrowed) triang::check_loan(fe);
    if (!fe->x || !fe->y) return error("missing coordinates x or y");
    return triang::has_sound_corners<FE2D>(fe);
}

class Fe2dView
{
public:
    explicit Fe2dView(FE2D *fe, FE2D_FUNCTION function = nullptr)
        : fe(fe), f(function ? function : fe->f), dimension(std::max(fe->dimension_of_value, 0)),
          values(std::max(dimension, 3))
    {
    }

    Vec3 corner(int e, int k) const
    {
        const int i = fe->vertex[e][k];
        return {fe->x[i], fe->y[i], fe->z ? fe->z[i] : 0};
    }

    // The components, valid until the next call. There are at least three: 0 for those missing.
    const double *at(int e, const double *coord)
    {
        f(fe, e, coord, values.data());
        return values.data();
    }
    // The value of a scalar function, and the Euclidean norm of any other.
    double scalar_at(int e, const double *coord)
    {
        const double *value = at(e, coord);
        if (dimension == 1) [[likely]]
            return value[0];
        return euclidean_norm(value, dimension);
    }
    double scalar_at_corner(int e, int k) { return scalar_at(e, corner_weights[k]); }

    // The sides of a triangle that lie on the boundary, as far as that is known.
    void draw_boundary(GRAPHICDEVICE *dev, int e, const Vec3 &color) const
    {
        const int *beyond = fe->neighbour ? fe->neighbour[e] : nullptr;
        if (!beyond || (beyond[0] | beyond[1] | beyond[2]) >= 0) return;
        for (int k = 0; k < 3; k++) {
            if (beyond[k] >= 0) continue;
            dev->attribute(G_MODE_SET, G_LINE_COLOR, Vec3(color));
            dev->move(corner(e, (k + 1) % 3));
            dev->draw(corner(e, (k + 2) % 3));
        }
    }

private:
    FE2D *const fe;
    const FE2D_FUNCTION f;
    const int dimension;
    std::vector<double> values;
};

} // namespace zl::display
