// Shows the function of an Fe3d on triangles that lie in its tetrahedra, such as sections and faces
// of the boundary: by colours or isolines. Each is quartered g_ref_degree times.
#pragma once

#include "meshdisp/frame/subdivision.hh"
#include "meshdisp/frame/value_painter.hh"
#include "zolpa/fe/clip.h"

namespace zl::fe
{

// "refinement-degree", for the panel of an Fe3d whose function is more than linear.
display::Control degree_ruler(int &degree);

class FacePainter
{
public:
    struct Corner {
        Vec3 place;
        const double *coord; // in the tetrahedron
    };

    // The isolines lie at (i + first_line) * step, both in fractions of the range from min to max.
    struct Scale {
        double min, max, step, first_line;
    };

    FacePainter(display::Frame &frame, FE3D *function, const Scale &scale);

    display::IsolineStyle style;

    // Points move by `shift`, and by `rise` times their value's fraction of the range.
    Vec3 shift, rise;

    void isolines(int element, const Corner &a, const Corner &b, const Corner &c);

private:
    double value_at(int element, const double *coord);
    void draw_leaf(display::Triangle &triangle) const;

    const display::ValuePainter painter;
    FE3D *const function;
    const Scale scale;
    const int depth;
    std::vector<double> values;
};

} // namespace zl::fe
