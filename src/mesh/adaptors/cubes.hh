// Data on a structured grid as a mesh of hexahedra. cube_files.cc reads and writes them, cubes.cc
// has the call-backs and the panel.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "zolpa/mesh/genmesh.h"

namespace zl::cubes
{

// Several functions are stored for each point. Each has the components from its first one up to the
// first of the next.
struct Part {
    int first;
    std::string name;
};

// All of a file but the values. Points are numbered with z running fastest and x slowest.
struct Grid {
    int gdim; // values for each point
    std::vector<Part> parts;
    std::array<int, 3> size;
    std::vector<double> coordinates;

    long points() const { return long(size[0]) * size[1] * size[2]; }
};

// The grid for the meshes that are built from now on. All grids of a process have one size, and
// share the resolution; the answer is false after a report when this one differs.
bool use_grid(Grid grid);

// NULL for a mesh that was not built here.
const Grid *grid_of(const void *mesh);

} // namespace zl::cubes
