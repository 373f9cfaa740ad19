// What Explicit shares with the other computed surfaces and curves: task files, formulas, parameter
// lines and the hooks of clients.
#pragma once

#include <dlfcn.h>

#include <cmath>
#include <functional>
#include <memory>

#include "math/formula/formula_grid.hh"
#include "surfaces/explicit/domain.hh"

namespace zl::parametric
{

// What all task files begin with: the task, the frames and the parameters.
class TaskHead
{
public:
    struct Complaints {
        std::string no_file, task, frames, parameters;
    };

    bool read(TIME_OBJECT *object, const char *directory, const char *extension,
              const Complaints &complaints);

    FILE *stream() const { return file.get(); } // for what follows

private:
    std::unique_ptr<FILE, int (*)(FILE *)> file{nullptr, fclose};
};

// The task file of a surface, entry by entry. Each step reports its failure in the name of the
// class, which is given in small letters.
class TaskFile : public TaskHead
{
public:
    TaskFile(SURFACE *surface, const char *directory, const char *class_name,
             const char *extension);

    bool read_head();
    bool read_domain(); // and sends "set-compute-arg"
    bool read_formulas();

private:
    std::string mistake(const char *what) const;

    SURFACE *surface;
    const char *directory, *class_name, *extension;
};

// The body of "xdr" for a class that stores nothing of its own.
void *code_as_surface(XDR *xdrs, const CLASS *isa);

inline bool is_finite(const Vec3 &p)
{
    return std::isfinite(p[0]) && std::isfinite(p[1]) && std::isfinite(p[2]);
}

// The three formulas of a surface, with the present values of its parameters.
class Formulas
{
public:
    static constexpr int most_parameters = 8; // of more, the formulas see none

    explicit Formulas(const EXPLICIT *surface);
    explicit operator bool() const { return x && y && z; }

    Vec3 operator()(double u, double v)
    {
        values[0] = u;
        values[1] = v;
        return {x->eval(x, values), y->eval(y, values), z->eval(z, values)};
    }

    // For all points of a grid: their x, then their y, then their z.
    void on_grid(const Parameters &at, double *out)
    {
        for (T_FUN *formula : {x, y, z}) {
            evaluate_on_grid(formula, values, at.u, at.v, out);
            out += at.u.size() * at.v.size();
        }
    }

private:
    T_FUN *x, *y, *z;
    double values[2 + most_parameters] = {};
};

// The number in the grids of point (i, j) of a part.
using Numbering = std::function<int(int part, int i, int j)>;

// Gives a grid the parameter lines of its parts.
void assign_lines(GEOM2D *grid, const std::vector<Shape> &parts, const Numbering &number);

// Draws a patch for each cell between the lines that the grid has. Answers false when there are
// none.
bool draw_cells(GRAPHICDEVICE *device, GEOM2D *grid);

// Makes the parameter lines of all grids of the model that have at least so many points.
void assign_lines(EXPLICIT *surface, int points, const Numbering &number);

// The client's function of a name, or else the library's. The linker has bound the library to its
// own functions, so that the client's has to be asked for.
inline auto hook(const char *name, void *(*own)())
{
    void *found = dlsym(RTLD_DEFAULT, name);
    return found ? reinterpret_cast<decltype(own)>(found) : own;
}

} // namespace zl::parametric
