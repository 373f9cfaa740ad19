// How the movers advance their points. A step of predictor and corrector never leaves an element:
// it is cut at the side, and the rest of its time goes on in the neighbour.
#include <algorithm>
#include <cstdio>
#include <vector>

#include "flow/moving/moving.hh"
#include "triang/topology/links.hh"
#include "triang/topology/search.hh"

using namespace zl;
using namespace zl::flow;
using namespace zl::triang;

namespace
{

constexpr double on_side = 1e-7; // a barycentric coordinate below this is 0
constexpr double margin = 1e-4;  // by which a point stays inside the boundary, as such a coordinate
constexpr double same_time = 1e-4;

// One point, from `time` to `runge_end`.
template <class Mesh> class Step
{
public:
    Step(MOVING_POINT &point, MOVING_INFO *info, double *values)
        : point(point), info(info), mesh(present_mesh<Mesh>(info)), values(values),
          duration(info->runge_end - info->time)
    {
    }

    // False when the mesh or the field is broken.
    bool run()
    {
        for (double rest = duration; rest > 1e-12 * duration;) {
            const double elapsed = duration - rest;
            const Vec3 first = velocity(point.coordinates, elapsed);
            if (!aim(rest * first)) return false;
            const Vec3 way = rest / 2 * (first + velocity(reached, elapsed + exit.fraction * rest));
            if (!aim(way)) return false;

            const int beyond = exit.side < 0 ? -1 : mesh->neighbour[point.element][exit.side];
            if (beyond >= 0 && exit.fraction < on_side) {
                jump(0.1 * way);
                rest *= 0.9;
                continue;
            }
            snap();
            move_to(point_in(mesh, point.element, reached));
            std::copy_n(reached, corners, point.coordinates);
            if (beyond < 0) return true; // at the end, or at the boundary
            if (!cross_to(beyond)) return false;
            rest *= 1 - exit.fraction;
        }
        return true;
    }

private:
    static constexpr int corners = corner_count<Mesh>;

    Vec3 velocity(const double *coordinates, double elapsed) const
    {
        info->value_function(info, point.element, coordinates, elapsed / duration, values);
        return {values[0], values[1], corners == 4 ? values[2] : 0};
    }

    void move_to(const Vec3 &position)
    {
        *point.x = position[0];
        *point.y = position[1];
        if (corners == 4) *point.z = position[2];
    }

    // How far the point gets on this way within its element.
    bool aim(const Vec3 &way)
    {
        VEC4 goal;
        if (!std::isfinite(dot(way, way)) ||
            !barycentric(mesh, point.element, position_of(point) + way, goal))
            return false;
        exit = exit_between<corners>(point.coordinates, goal);
        for (int k = 0; k < corners; k++)
            reached[k] = (1 - exit.fraction) * point.coordinates[k] + exit.fraction * goal[k];
        return true;
    }

    // Puts what is reached exactly on the sides that it touches, or a little inside the boundary.
    void snap()
    {
        double spare = 0;
        for (int k = 0; k < corners; k++) {
            if (reached[k] >= on_side) continue;
            const double snapped = mesh->neighbour[point.element][k] < 0 ? margin : 0;
            spare += std::exchange(reached[k], snapped) - snapped;
        }
        *std::max_element(reached, reached + corners) += spare;
    }

    // A point on a side or a corner may be handed back and forth there for ever. It gets away by a
    // small move that ignores the sides, unless that leaves the mesh.
    void jump(const Vec3 &way)
    {
        point.last_element = point.element;
        const MOVING_POINT before = point;
        move_to(position_of(point) + way);
        if (info->search_local(&point, &point, info) == 1) return;
        point = before;
        move_to(point_in(mesh, point.element, point.coordinates));
    }

    // The coordinates go to the corners of the neighbour that are the same points.
    bool cross_to(int beyond)
    {
        const int element = point.element, *links = mesh->neighbour[beyond];
        if (std::find(links, links + corners, element) == links + corners) {
            const int largest = std::max_element(reached, reached + corners) - reached;
            printf("euler%dd: Nachbar nicht gefunden %d %d %d %d %d %lf\n", corners - 1, corners,
                   beyond, element, links[largest], exit.side, exit.fraction);
            return false;
        }
        VEC4 carried = {};
        for (int k = 0; k < corners; k++) {
            if (k == exit.side) continue;
            const int *there = mesh->vertex[beyond];
            const int same = std::find(there, there + corners, mesh->vertex[element][k]) - there;
            if (same == corners) return print_misfit(beyond), false;
            carried[same] = reached[k];
        }
        std::copy_n(carried, corners, point.coordinates);
        point.element = beyond;
        return true;
    }

    void print_misfit(int beyond) const
    {
        const int element = point.element;
        if (corners == 3)
            printf(" probleme mit Nachbarn %d %d %d \n", element, beyond, exit.side);
        else
            printf(" probleme mit Nachbarn %d %d %d %d\n", element, beyond, exit.side, corners);
        for (int i = 1; i < corners; i++) {
            const int k = (exit.side + i) % corners;
            printf(" %d %d \n", mesh->vertex[element][k], mesh->vertex[beyond][k]);
        }
    }

    MOVING_POINT &point;
    MOVING_INFO *const info;
    const Mesh *const mesh;
    double *const values; // room for one of the function
    const double duration;
    Exit exit;    // of the last aim,
    VEC4 reached; // and the coordinates there
};

// Finds the point's element, if it has none yet, and takes the step. The search begins at the point
// before it in the list, which lies near.
bool advance(MOVING_POINT &point, MOVING_POINT *previous, MOVING_INFO *info, double *values)
{
    const int elements = present_mesh<TRIANG2D>(info)->number_of_elements; // in space, too
    if ((point.element < 0 || point.element >= elements) &&
        info->search_local(&point, previous ? previous : &point, info) != 1 &&
        info->search_global(&point, info) == -1)
        return false;
    point.last_element = point.element;
    return info->kind == 2 ? Step<TRIANG2D>(point, info, values).run()
                           : Step<TRIANG3D>(point, info, values).run();
}

bool has_later_step(const MOVING_INFO *info)
{
    return info->step_index + 1 < info->step_count;
}

// An integration step does not pass a step of the field.
void fit_between_steps(MOVING_INFO *info)
{
    const double from = info->times[info->step_index], to = info->times[info->step_index + 1];
    info->runge_end = std::min(info->runge_end, to);
    const bool is_sudden = std::abs(to - from) < std::min(same_time, info->interval / 100);
    info->fraction_start = is_sudden ? 0 : (info->time - from) / (to - from);
    info->fraction_end = is_sudden ? 1 : (info->runge_end - from) / (to - from);
}

void enter_next_step(MOVING_INFO *info)
{
    if (!info->new_discretisation[++info->step_index]) return;
    for (int i = 0; i < info->point_count; i++) info->points[i].element = -1;
}

} // namespace

bool zl::flow::moving(MOVING_INFO *info)
{
    std::vector<double> values(std::max(info->dimension, 3));
    info->interval_end = std::min(info->time + info->interval, info->stop_time);
    const double nearly_over = info->interval_end - std::min(same_time, info->interval / 100);
    if (!(info->time < nearly_over)) return false;
    while (info->time < nearly_over) {
        info->runge_end = info->time + info->runge_delta;
        if (info->runge_end > nearly_over) info->runge_end = info->interval_end;
        if (has_later_step(info)) fit_between_steps(info);
        if (!(info->runge_end > info->time)) return false;
        for (int i = 0; i < info->point_count; i++)
            if (!advance(info->points[i], i ? &info->points[i - 1] : nullptr, info, values.data()))
                return false;
        info->time = info->runge_end;
        if (has_later_step(info) && info->time == info->times[info->step_index + 1])
            enter_next_step(info);
    }
    return true;
}
