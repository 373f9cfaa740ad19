// Editing a triangulation in the plane of x and y with the mouse: erasing and adding triangles,
// moving and removing points, and the grid to which new points snap.
#include <optional>
#include <utility>

#include "devices/common/device_state.hh"
#include "geom2d/core/upkeep.hh"
#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "triang/picking/pick_loop.hh"
#include "triang/picking/point_choice.hh"
#include "triang/storage/point_data.hh"
#include "zolpa/geom2d/boundary_values.h"
#include "zolpa/geom2d/editing.h"
#include "zolpa/triang/algorithms.h"
#include "zolpa/triang/markers.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

double g_gridedit_eps;

// ---- from the window to the object

void pvm_update(MATRIX44 inverse, MATRIX44 m)
{
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return;
    device->transform(G_MODE_GET, G_MATRIX_COMBINED, m);
    const Vec3 rows[] = {m[0], m[1], m[2]};
    const double determinant = dot(rows[0], cross(rows[1], rows[2]));
    if (!(std::abs(determinant) > 1e-10)) return;
    for (int j = 0; j < 3; j++) {
        const Vec3 column = cross(rows[next(j)], rows[previous(j)]) / determinant;
        for (int i = 0; i < 3; i++) inverse[i][j] = column[i];
    }
}

namespace
{

constexpr Vec3 mark_color = {1, 0.2, 0.2};

std::optional<Vec3> place_at_height(double x, double y, double height)
{
    const VEC4 plane = {0, 0, 1, height};
    return point_on_plane(x, y, plane);
}

// Where a click puts a new point. A planar mesh stays planar.
std::optional<Vec3> new_place(const TRIANG2D *mesh, const PickLoop &picks)
{
    return mesh->z ? point_facing_user(picks.x, picks.y) : place_at_height(picks.x, picks.y, 0);
}

struct {
    int divisions = 0; // of the length; 0 for no grid
    double length = 0.2;
    Vec3 anchor;

    double spacing() const { return length / divisions; }
    Vec3 snapped(Vec3 p) const
    {
        for (int i = 0; i < 2 && divisions; i++)
            p[i] = anchor[i] - spacing() * std::floor((anchor[i] - p[i]) / spacing() + 0.5);
        return p;
    }
} grid;

bool is_left_in_window(const PickLoop &picks)
{
    return picks.key == G_PICK_LEFT && std::abs(picks.x) <= 1 && std::abs(picks.y) <= 1;
}

// `limit` is the square of the distance in the window. -1 when no point is so near.
int picked_point(TRIANG2D *mesh, const PickLoop &picks, double limit)
{
    VEC3 world;
    int index = -1;
    if (mesh->number_of_points)
        send(mesh, "find-pick-point", world, picks.x, picks.y, &index, &limit);
    return index;
}

void redraw(const PickLoop &picks, const std::vector<Vec3> &marks = {})
{
    picks.redraw([&] {
        draw_grid();
        for (const Vec3 &mark : marks) g_mark_point(mark, mark_color);
    });
}

} // namespace

void draw_grid()
{
    GRAPHICDEVICE *device = grid.divisions ? graphic_device() : nullptr;
    if (!device) return;
    Vec3 least(HUGE_VAL, HUGE_VAL, 0), most_distant(-HUGE_VAL, -HUGE_VAL, 0);
    for (const auto &[x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}}) {
        const std::optional<Vec3> corner = place_at_height(x, y, 0);
        if (!corner) return; // the picture shows the horizon
        for (int i : {0, 1}) {
            least[i] = std::min(least[i], (*corner)[i]);
            most_distant[i] = std::max(most_distant[i], (*corner)[i]);
        }
    }
    double first[2], count[2];
    for (int i : {0, 1}) {
        first[i] = grid.anchor[i] -
                   grid.spacing() * std::floor((grid.anchor[i] - least[i]) / grid.spacing());
        count[i] = (most_distant[i] - first[i]) / grid.spacing();
    }
    constexpr int most = 500; // more would fill the window
    if (!(count[0] < most && count[1] < most)) return;
    const double h = 0.001 * std::min(most_distant[0] - least[0], most_distant[1] - least[1]);
    for (int i = 0; i <= count[0]; i++)
        for (int j = 0; j <= count[1]; j++) {
            const Vec3 node = {first[0] + i * grid.spacing(), first[1] + j * grid.spacing(), 0};
            device->move(node + Vec3(-h, -h, 0));
            for (const Vec3 &corner : {Vec3(h, -h, 0), {h, h, 0}, {-h, h, 0}, {-h, -h, 0}})
                device->draw(node + corner);
        }
}

// ---- finding points

/// Finds the point that appears nearest to (x, y), if the square of its distance in the window is
/// below *best. Stores its number or -1, and for a point that square and the point under the model
/// matrix.
extern "C" void *triang2d_find_pick_point(VEC3 world, double x, double y, int *index, double *best)
{
    ZL_RECEIVER(TRIANG2D);
    *index = -1;
    if (self->number_of_points <= 0) {
        g_errorbox("empty triang2d instance", __FILE__, __LINE__,
                   "((n = inst->number_of_points) > 0)");
        return self.done(nullptr);
    }
    if (!has_coordinates<TRIANG2D>(self)) return self.done(nullptr);
    *index = nearest_on_screen(self, x, y, best, world);
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "find-pick-point", triang2d_find_pick_point,
                  METHOD_UPDATES);

/// Finds the point nearest to the line of sight through (x, y), if it is nearer than *eps. Stores
/// its number or -1, and for a point its distance.
extern "C" void *triang2d_find_eps_point(double x, double y, double, int *index, double *eps)
{
    ZL_RECEIVER(TRIANG2D);
    *index = -1;
    if (self->number_of_points <= 0 || !has_coordinates<TRIANG2D>(self))
        return self.fail("find-eps-point : no correct triang2d found");
    GRAPHICDEVICE *device = graphic_device();
    Vec3 origin, direction;
    if (!device || !g_grdev_transform_pickpos(device, x, y, origin, direction))
        return self.done(nullptr);
    direction = unit(direction);
    for (int i = 0; i < self->number_of_points; i++) {
        const Vec3 way = point_at<TRIANG2D>(self, i) - origin;
        const double distance = length(cross(way, direction));
        if (distance < *eps && dot(way, direction) >= 0) *eps = distance, *index = i;
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "find-eps-point", triang2d_find_eps_point, METHOD_UPDATES);

/// Lets the user choose the grid: a point through which it runs, and how fine it is.
extern "C" void *triang2d_grid()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    constexpr const char *modes[] = {"none )", "1:1  )", "1:1/2)", "1:1/3)", "1:1/4)"};
    for (;; grid.divisions = (grid.divisions + 1) % std::size(modes)) {
        const std::string mode = format("middle: grid mode (act. mode: %s", modes[grid.divisions]);
        PickLoop picks(mesh, "left  : define vertex to adjust to", mode.c_str(), "right : exit");
        redraw(picks);
        while (picks.key != G_PICK_MIDDLE) {
            if (!picks.next()) return self.done();
            const int point = is_left_in_window(picks) ? picked_point(mesh, picks, 0.25) : -1;
            if (point < 0) continue;
            grid.anchor = point_at(mesh, point);
            redraw(picks);
        }
    }
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "grid", triang2d_grid, METHOD_UPDATES);

// ---- triangles

/// Makes all triangles run counter-clockwise in the plane of x and y.
extern "C" void *triang2d_orient()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    if (!is_readable(mesh) || !begin_change(mesh)) return self.done(nullptr);
    bool turned = false;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        if (!(signed_area(mesh, e) < 0)) continue;
        std::swap(mesh->vertex[e][1], mesh->vertex[e][2]);
        if (mesh->neighbour) std::swap(mesh->neighbour[e][1], mesh->neighbour[e][2]);
        turned = true;
    }
    if (turned) send(mesh, "follow-elements");
    return self.done();
}
ZL_METHOD(Triang2d, "orient", triang2d_orient, changes);

namespace
{

// The others keep their order, and so do the points that they use.
void erase(TRIANG2D *mesh, const std::vector<bool> &marked)
{
    std::vector<int> place(marked.size(), std::min(g_gridedit_border, -1));
    int kept = 0;
    for (size_t e = 0; e < marked.size(); e++)
        if (!marked[e]) place[e] = kept++;
    for (size_t e = 0; e < marked.size(); e++) {
        for (int k = 0; k < 3 && !marked[e]; k++) {
            const int other = mesh->neighbour[e][k];
            mesh->vertex[place[e]][k] = mesh->vertex[e][k];
            mesh->neighbour[place[e]][k] = other < 0 ? other : place[other];
        }
        if (!marked[e]) send(mesh, "follow-element", int(e), place[e]);
    }
    mesh->number_of_elements = kept;
    if (!kept) return void(send(mesh, "reset"));
    send(mesh, "sort-points-send");
    send(mesh, "follow-elements");
}

struct Corner {
    Vec3 point;
    int index; // -1 while it is no point of the mesh
};

std::optional<Corner> picked_corner(TRIANG2D *mesh, const PickLoop &picks)
{
    int index = -1;
    double eps = g_gridedit_eps;
    if (mesh->number_of_points) send(mesh, "find-eps-point", picks.x, picks.y, 0.0, &index, &eps);
    if (index >= 0) return Corner{point_at(mesh, index), index};
    const std::optional<Vec3> place = new_place(mesh, picks);
    return place ? std::optional(Corner{grid.snapped(*place), -1}) : std::nullopt;
}

// With the triangles that have one of its sides on their boundary.
void link_last_triangle(TRIANG2D *mesh)
{
    const int last = mesh->number_of_elements - 1;
    std::fill_n(mesh->neighbour[last], 3, -1);
    for (int e = 0; e < last; e++)
        for (int j = 0; j < 3; j++)
            for (int k = 0; k < 3; k++)
                if (mesh->neighbour[e][j] < 0 && mesh->neighbour[last][k] < 0 &&
                    mesh->vertex[e][j] != mesh->vertex[last][k] &&
                    share_points(mesh, e, j, last, k))
                    join(mesh, last, k, {e, j});
}

// False when there is no memory.
bool add(TRIANG2D *mesh, const std::vector<Corner> &corners)
{
    const Vec3 u = corners[1].point - corners[0].point, v = corners[2].point - corners[0].point;
    const double size = std::min(std::max(length(u), length(v)), 1.0);
    if (!(std::abs(cross(u, v)[2]) >= 0.001 * size * size)) {
        error(Report("add triangle : two or more equal points were selected \n eps = %f\n ignoring "
                     "invalid input",
                     g_gridedit_eps));
        return true;
    }
    const GEOM2D *geom = as_geom2d(mesh);
    const bool has_border = geom && curve_count(geom) && curves_cover_boundary(geom);
    if (!begin_change(mesh)) return false;
    if (mesh->number_of_elements + 1 >= mesh->max_number_of_elements && !get_element_memory(mesh))
        return false;
    const auto new_points = std::ranges::count(corners, -1, &Corner::index);
    while (mesh->number_of_points + new_points >= mesh->max_number_of_points)
        if (!get_point_memory(mesh)) return false;
    int *vertex = mesh->vertex[mesh->number_of_elements++];
    const PointData data(mesh);
    for (const Corner &corner : corners) {
        if (corner.index < 0) {
            put_point(mesh, mesh->number_of_points, corner.point);
            data.mix(mesh->number_of_points, {});
        }
        *vertex++ = corner.index < 0 ? mesh->number_of_points++ : corner.index;
    }
    link_last_triangle(mesh);
    send(mesh, "follow-elements");
    if (has_border && !curves_cover_boundary(geom)) send(geom, "make-bnd-send");
    send(mesh, "orient");
    return true;
}

double shortest_edge(const TRIANG2D *mesh)
{
    double shortest = mesh->number_of_elements ? HUGE_VAL : 0;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const int a = mesh->vertex[e][k], b = mesh->vertex[e][next(k)];
            shortest =
                std::min(shortest, std::hypot(mesh->x[a] - mesh->x[b], mesh->y[a] - mesh->y[b]));
        }
    return shortest;
}

} // namespace

/// Lets the user mark triangles and erase them, with the points that no other uses. The new
/// boundary gets the value `g_gridedit_border`.
extern "C" void *triang2d_erase_triangle()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    if (!is_linked(mesh)) return self.done(nullptr);
    PickLoop picks(mesh, "left  : pick for erase", "middle: erase", "right : exit");
    std::vector<bool> marked(mesh->number_of_elements);
    while (picks.next()) {
        VEC3 coords;
        const int picked = picks.key == G_PICK_LEFT ? picks.picked_triangle(coords) : -1;
        if (picked >= 0) {
            marked[picked].flip();
        } else if (picks.key == G_PICK_MIDDLE && std::ranges::count(marked, true)) {
            if (!begin_change(mesh)) return self.done(nullptr);
            erase(mesh, marked);
            marked.assign(mesh->number_of_elements, false);
        } else {
            continue;
        }
        picks.redraw([&] {
            draw_grid();
            for (int e = 0; e < mesh->number_of_elements; e++)
                if (marked[e]) g_mark_triangle(mesh, e, mark_color);
        });
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "erase-triangle", triang2d_erase_triangle, changes);

/// Lets the user add triangles by clicking on their corners. A click within `g_gridedit_eps` of a
/// point means that point; any other makes a new one.
extern "C" void *triang2d_add_triangle()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    if (!is_linked(mesh)) return self.done(nullptr);
    if (g_gridedit_eps == 0) g_gridedit_eps = 0.2 * shortest_edge(mesh);
    PickLoop picks(mesh, "left  : pick three points", "", "right : exit");
    redraw(picks);
    for (std::vector<Corner> corners; picks.next();) {
        if (!is_left_in_window(picks)) continue;
        const std::optional<Corner> picked = picked_corner(mesh, picks);
        if (!picked) continue;
        corners.push_back(*picked);
        if (corners.size() == 3 && !add(mesh, std::exchange(corners, {})))
            return self.fail("add : can't allocate memory");
        std::vector<Vec3> marks;
        for (const Corner &corner : corners) marks.push_back(corner.point);
        redraw(picks, marks);
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "add-triangle", triang2d_add_triangle, changes);

// ---- points

namespace
{

constexpr double pick_limit = 0.45;

// A point may go into one of its own triangles, or outside. It keeps its height.
std::optional<Vec3> new_place_for(const TRIANG2D *mesh, int point, const PickLoop &picks)
{
    if (!is_left_in_window(picks)) return std::nullopt;
    VEC3 coords;
    const int e = picks.picked_triangle(coords);
    const std::optional<Vec3> place =
        place_at_height(picks.x, picks.y, mesh->z ? mesh->z[point] : 0);
    if (place && e < 0) return grid.snapped(*place);
    return e < 0 || corner_with(mesh->vertex[e], point) >= 0 ? place : std::nullopt;
}

} // namespace

/// Lets the user move points in the plane of x and y.
extern "C" void *triang2d_modify_triangle()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    if (!is_readable(mesh)) return self.done(nullptr);
    PickLoop picks(mesh, "left  : pick point & new position", "middle: accept new position",
                   "right : exit");
    redraw(picks);
    int point = -1;
    for (std::optional<Vec3> place; picks.next();) {
        if (picks.key == G_PICK_MIDDLE) {
            if (place && own_arrays(mesh)) {
                mesh->x[point] = (*place)[0];
                mesh->y[point] = (*place)[1];
                send(mesh, "follow-points");
            }
            point = -1;
            place.reset();
            redraw(picks);
        } else if (point < 0) {
            if (picks.key == G_PICK_LEFT) point = picked_point(mesh, picks, pick_limit);
            if (point >= 0) redraw(picks, {point_at(mesh, point)});
        } else if (const std::optional<Vec3> picked = new_place_for(mesh, point, picks)) {
            place = picked;
            redraw(picks, {point_at(mesh, point), *place});
        }
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "modify-triangle", triang2d_modify_triangle, changes);

/// Lets the user pick points and remove them.
extern "C" void *triang2d_remove_point()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    PickLoop picks(mesh, "left  : pick point", "middle: remove point", "right : exit");
    for (int point = -1; picks.next();) {
        if (picks.key == G_PICK_LEFT) {
            point = picked_point(mesh, picks, pick_limit);
        } else if (picks.key == G_PICK_MIDDLE && point >= 0) {
            send(mesh, "remove", point);
            point = -1;
        } else {
            continue;
        }
        redraw(picks, point < 0 ? std::vector<Vec3>() : std::vector{point_at(mesh, point)});
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "remove-point", triang2d_remove_point, changes);
