// On which side of a clip surface, or of a level, the points of a triangulation lie. None lies on
// it: those that are very near count as upper ones. So every element is cut in one of a few ways,
// which fit together.
#pragma once

#include <array>
#include <vector>

#include "triang/topology/links.hh"
#include "zolpa/fe/clip.h"
#include "zolpa/triang/algorithms.h"

namespace zl::fe
{

// The barycentric coordinates of the corners of a tetrahedron.
inline constexpr double corner_coords[4][4] = {
    {1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

// The clip function of the plane (n_x, n_y, n_z, d). The side that the normal points to is kept.
double plane(double x, double y, double z, void *parameters);
// Those of surfaces alone: of the ball (centre, radius) and of the ellipsoid (centre, semi-axes),
// which is a cylinder when the last is 0. The outside is kept unless a length is negative.
double ball_of_radius(double x, double y, double z, void *parameters);
double ellipsoid(double x, double y, double z, void *parameters);

// The function whose level is taken: the first value of a given one, or else that of an Fe3d, of
// which a vector counts with the square of its length.
class LevelFunction
{
public:
    LevelFunction(TRIANG3D *mesh, G_ELEMENT_FUNCTION given, double level);
    explicit operator bool() const { return function; }

    double value(int element, const double *coord);
    double of_components(const double *values) const;

    TRIANG3D *const mesh;
    FE3D *const owner; // of the function; NULL when it was given
    const int components;
    const double level; // squared for a vector

private:
    G_ELEMENT_FUNCTION function;
    std::vector<double> values;
};

class Sides
{
public:
    // With the sign -1 the sides change places.
    Sides(const TRIANG1D *points, CLIP_FUNCTION function, void *parameters, double sign = 1);
    // A point has the value that its first element gives it. What lies within `nearness` of the
    // level is very near.
    Sides(LevelFunction &function, double nearness, double sign = 1);

    static constexpr unsigned undefined = 16;

    // A bit for each upper corner. At least `undefined` when one of them has no value, or does not
    // exist; that is reported once.
    template <size_t n> unsigned upper_corners(const int (&vertex)[n]) const
    {
        unsigned corners = 0;
#pragma GCC unroll 4
        for (size_t k = 0; k < n; k++) {
            if (unsigned(vertex[k]) >= count) [[unlikely]]
                return missing_point();
            corners |= side[vertex[k]] << k;
        }
        return corners;
    }
    static bool is_cut(unsigned corners_of_tetrahedron)
    {
        return corners_of_tetrahedron - 1 < 14;
    }

    std::array<double, 4> at(const INT4 &vertex) const
    {
        return {value[vertex[0]], value[vertex[1]], value[vertex[2]], value[vertex[3]]};
    }
    // The fraction of the way from point a to point b at which the side changes.
    double crossing(int a, int b) const
    {
        return value[a] / (value[a] - value[b]);
    }
    template <class Mesh> Vec3 point_between(const Mesh *mesh, int a, int b) const
    {
        const double t = crossing(a, b);
        return (1 - t) * point_at(mesh, a) + t * point_at(mesh, b);
    }

    // False once an element has had a corner that does not exist.
    explicit operator bool() const
    {
        return is_sound;
    }

    const unsigned count;
    std::vector<double> value; // of each point, above the surface or level

private:
    explicit Sides(int points);
    void decide(double nearness, double level);
    [[gnu::cold]] unsigned missing_point() const;

    std::vector<unsigned char> side;
    mutable bool is_sound = true;
};

// A number for each pair of points, such as that of the new point on an edge.
class EdgeNumbers
{
public:
    explicit EdgeNumbers(size_t points, size_t expected_pairs = 0) : first(points, -1)
    {
        entries.reserve(expected_pairs);
    }

    // -1 at first. The reference holds until the next call.
    int &of(int a, int b)
    {
        const auto [low, high] = std::minmax(a, b);
        for (int i = first[low]; i >= 0; i = entries[i].next)
            if (entries[i].high == high) return entries[i].number;
        entries.push_back({high, -1, first[low]});
        first[low] = int(entries.size()) - 1;
        return entries.back().number;
    }

private:
    struct Entry {
        int high, number, next;
    };
    std::vector<int> first;
    std::vector<Entry> entries;
};

} // namespace zl::fe
