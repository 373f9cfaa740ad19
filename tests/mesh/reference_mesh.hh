// The meshes that displays and probes are tested and measured with: a square or a cube of any size,
// described by call-backs as a client would, with functions that are known in closed form.
//
//     ReferenceMesh cube({.shape = tetrahedra, .cells = 4, .levels = 2});
//     cube.add_scalar("r2", [](const double *p) { return p[0] * p[0] + p[1] * p[1]; });
//     send(cube.mesh, "level-disp");
//     EXPECT_EQ(cube.outstanding(), 0);
//
// Nothing is stored for an element, so that a million cost no memory. A record holds only what was
// asked for, and vindex: `vertex` and `vinh` are NULL otherwise. A record that is released twice,
// or before its children, ends the program, and so does one that is never released.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "zolpa/mesh/genmesh.h"

namespace zl::test
{

// What each cell is cut into. All meshes are conforming, and their elements positively oriented.
// Simplices have barycentric local coordinates, the others those of the unit square or cube.
enum Shape {
    triangles, // 2
    quadrilaterals,
    mixed_2d,   // these two, like a chessboard
    tetrahedra, // 6
    hexahedra,
    prisms,   // 2
    pyramids, // 6, round the centre; they cannot be refined
    mixed_3d  // columns of hexahedra and of prisms
};

struct MeshOptions {
    Shape shape = triangles;
    int cells = 2;  // along each side; 0 makes an empty mesh
    int levels = 0; // of refinement into 4 or 8 children. With none it is a Mesh2d or Mesh3d.
    double low = 0, high = 1;    // the range of every coordinate
    bool hp = false;             // an HPMesh2d
    bool neighbours = true;      // macro elements know theirs; children never do
    bool edge_numbering = false; // a triangle's `neighbour` numbers the sides like `boundary`
    // Whether an element above the last level has children, by its centre and level. All have.
    std::function<bool(const double *centre, int level)> refined = nullptr;
    // Makes a 2d mesh the surface z = height(x, y) in space.
    std::function<double(double x, double y)> height = nullptr;
    // Moves each vertex of the mesh that the other options describe, also those of refinement.
    std::function<void(double *point)> bend = nullptr;
};

// For `bend`: squares and cubes from -1 to 1 become the disc and the ball of radius 1.
void make_round(double *point);

// A function is evaluated exactly, also between the vertices, whatever its degree says.
struct FunctionOptions {
    int degree = 1;
    bool continuous = true;
    double slope = -1;     // a bound of the gradient, if not negative: the function has get_bounds
    double curvature = -1; // if not negative, the estimates are curvature * (size of the cell)^2
};

class ReferenceMesh
{
public:
    using Field = std::function<void(const double *point, double time, double *values)>;

    explicit ReferenceMesh(const MeshOptions &options = {});
    ~ReferenceMesh();
    ReferenceMesh(const ReferenceMesh &) = delete;
    ReferenceMesh &operator=(const ReferenceMesh &) = delete;

    // Its level of interest is the last one. It becomes NULL when a test deletes it. Copies have
    // the same functions and a time of their own; they must end before this object.
    GENMESH *mesh = nullptr;
    GENMESH2D *mesh2d() const { return reinterpret_cast<GENMESH2D *>(mesh); }
    GENMESH3D *mesh3d() const { return reinterpret_cast<GENMESH3D *>(mesh); }

    // These add a function, select it for the slot "default", and return the mesh's record of it.
    GENMESH_FDATA *add_function(const char *name, int components, Field field,
                                const FunctionOptions &options = {});
    GENMESH_FDATA *add_scalar(const char *name, std::function<double(const double *point)> value,
                              const FunctionOptions &options = {});

    int dimension() const { return options.shape <= mixed_2d ? 2 : 3; }
    long elements(int level) const; // of a level, where all are refined
    long outstanding() const;       // records that have not been given back

    const MeshOptions options;
    long handed_out = 0;  // new records
    long visited = 0;     // elements that a record has described
    long evaluations = 0; // of functions

    struct Data;

private:
    std::unique_ptr<Data> data;
};

} // namespace zl::test
