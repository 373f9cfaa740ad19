// Particles in tetrahedra behind call-backs: against a plain loop that walks neighbours in arrays
// with the same scheme, and in a large mesh against a small one. The search for the seeds is left
// out.
#include <algorithm>
#include <cmath>
#include <vector>

#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "measure.hh"
#include "mesh/core/elements.hh"
#include "zolpa/fe.h"
#include "zolpa/flow.h"

using namespace zl;

namespace
{

constexpr int lines = 100, steps = 400, steps_in_span = 10;

// A swirl in the unit cube, on which no particle leaves it.
struct Swirl {
    explicit Swirl(int cells) : step(1.0 / cells) // about half a cell
    {
        fe = send(Fe3d, "make6", nullptr, nullptr, nullptr, cells + 1, cells + 1, cells + 1,
                  nullptr, 3, "swirl");
        fe->f = fe3d_function;
        fe->size_of_data = fe->number_of_points * sizeof(Vec3);
        fe->data = values = static_cast<Vec3 *>(g_mem_alloc(fe->size_of_data));
        for (int i = 0; i < fe->number_of_points; i++)
            values[i] = 1.5 * Vec3(0.5 - fe->y[i], fe->x[i] - 0.5, 0.3 * (fe->x[i] - 0.5));
        mesh = send(fe, "convert-to-mesh");
        for (int i = 0; i < lines; i++) {
            const double radius = 0.2 + 0.002 * i;
            seeds.push_back({0.5 + radius * std::cos(i), 0.5 + radius * std::sin(i),
                             0.3 + 0.004 * (i * 37 % 100)});
        }
    }

    Vec3 corner(int element, int k) const
    {
        const int i = fe->vertex[element][k];
        return {fe->x[i], fe->y[i], fe->z[i]};
    }

    // Walks to the point, and answers the velocity there.
    Vec3 velocity(int &element, const Vec3 &point) const
    {
        for (;;) {
            const Vec3 origin = corner(element, 3), p = point - origin,
                       u = corner(element, 0) - origin, v = corner(element, 1) - origin,
                       w = corner(element, 2) - origin, vw = cross(v, w);
            const double scale = 1 / dot(u, vw);
            double c[4] = {dot(p, vw) * scale, dot(p, cross(w, u)) * scale,
                           dot(p, cross(u, v)) * scale};
            c[3] = 1 - c[0] - c[1] - c[2];
            const int side = std::min_element(c, c + 4) - c;
            if (c[side] > -1e-10) {
                const int *i = fe->vertex[element];
                return c[0] * values[i[0]] + c[1] * values[i[1]] + c[2] * values[i[2]] +
                       c[3] * values[i[3]];
            }
            element = fe->neighbour[element][side];
        }
    }

    const double step;
    FE3D *fe;
    Vec3 *values;
    GENMESH3D *mesh;
    std::vector<Vec3> seeds;
};

// For a step, the least so far.
void measure(const Swirl &swirl, Seconds &best)
{
    std::vector<Located<HELEMENT3D>> places(lines);
    std::vector<int> elements;
    for (int i = 0; i < lines; i++) {
        places[i].search(swirl.mesh, swirl.seeds[i]);
        elements.push_back(places[i].element->eindex);
    }
    std::vector<Vec3> ends;

    const double traced = seconds_for([&] {
        for (int i = 0; i < lines; i++) {
            MM_TRACE_INFO info = {};
            info.scheme = G_SCHEME_SECOND;
            info.step_size = swirl.step;
            info.span = steps_in_span * swirl.step;
            swirl.seeds[i].copy_to(info.position);
            for (int span = 0; span < steps / steps_in_span; span++, info.time += info.span)
                g_element3d_trace(&places[i].element, &info);
            ends.push_back(info.position);
        }
    });
    const double walked = seconds_for([&] {
        for (int i = 0; i < lines; i++) {
            Vec3 point = swirl.seeds[i];
            for (int n = 0; n < steps; n++) {
                const Vec3 first = swirl.velocity(elements[i], point);
                point += swirl.step / 2 *
                         (first + swirl.velocity(elements[i], point + swirl.step * first));
            }
            if (length(point - ends[i]) > 1e-6) printf("line %d ends elsewhere\n", i);
        }
    });
    best.ours = std::min(best.ours, traced / (lines * steps));
    best.theirs = std::min(best.theirs, walked / (lines * steps));
}

} // namespace

int main()
{
    const Swirl large(55), small(14);
    Seconds in_large, in_small;
    for (int round = 0; round < 7; round++) {
        measure(large, in_large);
        measure(small, in_small);
    }
    print_ratio(format("a step of %d lines in %d tetrahedra", lines, large.fe->number_of_elements),
                in_large, "plain loop", {3, 10});
    print_ratio("a step there", {in_large.ours, in_small.ours},
                format("in %d tetrahedra", small.fe->number_of_elements).c_str(), {1.5, 3});
}
