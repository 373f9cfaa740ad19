// One step towards a minimal surface, whatever solves it.
//
// The step keeps the angles of the triangles as they are, and looks for the map of least Dirichlet
// energy that has them as its domain. The energy is the sum, over the edges, of the squared length
// times the cotangents of the opposite angles. For the surface itself that is four times its area,
// and for any other it is more, so that the area falls.
#pragma once

#include <array>
#include <vector>

#include "geom2d/core/parts.hh"
#include "math/numerics/sparse_cholesky.hh"

namespace zl::geom2d
{

using Vec4 = std::array<double, 4>;

// How a point may move.
struct Freedom {
    enum Kind { free, in_plane, on_line, on_circle, fixed } kind = free;
    Vec3 direction; // of the line, the plane's normal, or the circle's axis

    // The part of a motion that is allowed. On a circle that depends on the position.
    Vec3 allow(const Vec3 &motion) const
    {
        if (kind == in_plane) return motion - dot(motion, direction) * direction;
        if (kind == on_line) return dot(motion, direction) * direction;
        return kind == fixed ? Vec3() : motion;
    }
};

class DirichletStep
{
public:
    // The surface is sound. `images` are its points in the space in which angles are measured.
    DirichletStep(GEOM2D *geom, const char *method, const std::vector<Vec4> &images);

    GEOM2D *const geom;
    const std::vector<Vec3> start; // the points as they were
    SparseMatrix matrix;           // of the energy: minus the weights of the edges, by columns
    std::vector<Freedom> freedom;  // at first only points without an edge are fixed

    // Whether the boundary holds every connected piece of the surface. If not, it is reported.
    bool is_held() const;

    // Moves the surface. When that would collapse a piece of it, it is reported, and the points are
    // as they were.
    bool finish(const std::vector<Vec3> &points) const;
    bool give_up(const char *reason) const;

    // For pictures on the way.
    void put_points(const Vec3 *points) const;

    // square (i, j) is the squared length of an edge.
    template <class Square> double energy(Square square) const
    {
        double sum = 0;
        for (int i = 0; i < matrix.size(); i++)
            for (const auto &[j, value] : matrix.row(i)) {
                if (j > i) break;
                sum -= value * square(i, j);
            }
        return sum;
    }
    double energy_r3(const Vec3 *p) const
    {
        return energy([=](int i, int j) { return dot(p[i] - p[j], p[i] - p[j]); });
    }

private:
    void find_pieces();
    bool collapses(const std::vector<Vec3> &points) const;
    bool is_unchanged() const;

    const char *method;
    const int triangles;
    std::vector<int> piece; // for each point; -1 without an edge
    int pieces = 0;
};

// The points of a surface with 0 as their first coordinate.
std::vector<Vec4> flat_images(const GEOM2D *geom);

// Lets the points of the active curves slide as their restrictions and shapes allow, and prints
// what it finds. With `on_circles`, those of circles keep to them, otherwise only to their planes.
void let_boundary_slide(DirichletStep &step, bool on_circles);

} // namespace zl::geom2d
