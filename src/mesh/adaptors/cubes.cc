// The cells of a structured grid as a Mesh3d, at a resolution that the user chooses.
#include "mesh/adaptors/cubes.hh"

#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "mesh/adaptors/keep_with.hh"
#include "mesh/functions/selector.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::cubes;

namespace
{

std::shared_ptr<const Grid> last_grid;
MESH3D *last_mesh;
double resolution = 0.1;
std::array<std::vector<int>, 3> shown_lines; // the indices in the full grid, along each axis

struct PartData {
    std::shared_ptr<const Grid> grid;
    int first, dimension;
};

// The user_data of a mesh are its values, and a copy may have borrowed them. The functions of the
// mesh keep the grid alive.
std::map<const void *, std::weak_ptr<const Grid>> grids_by_values;

// ---- the cells

double corner_coords[8][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                              {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
int face_vertices[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4},
                           {1, 2, 6, 5}, {2, 3, 7, 6}, {0, 4, 7, 3}};
int next_faces[6][4] = {{5, 4, 3, 2}, {2, 3, 4, 5}, {0, 3, 1, 5},
                        {0, 4, 1, 2}, {0, 5, 1, 3}, {2, 1, 4, 0}};
constexpr struct {
    int axis, step;
} across[6] = {{2, -1}, {2, 1}, {1, -1}, {0, 1}, {1, 1}, {0, -1}};

struct Cell : HELEMENT3D {
    const Grid *grid;
    INT3 index; // among the lines that are shown
    double *corners[8];
    int points[8];
};

bool is_cell(int axis, int index)
{
    return index >= 0 && size_t(index) + 1 < shown_lines[axis].size();
}

void cube_free_element(HELEMENT3D *element)
{
    delete static_cast<Cell *>(element);
}

// Releases a record that has left the grid.
HELEMENT3D *fill_points(Cell *cell)
{
    for (int axis = 0; axis < 3; axis++)
        if (!is_cell(axis, cell->index[axis])) return cube_free_element(cell), nullptr;
    const auto &[nx, ny, nz] = cell->grid->size;
    auto line = [&](int axis, int corner) {
        return shown_lines[axis][cell->index[axis] + int(corner_coords[corner][axis])];
    };
    for (int c = 0; c < 8; c++) {
        cell->points[c] = (line(0, c) * ny + line(1, c)) * nz + line(2, c);
        cell->corners[c] = const_cast<double *>(&cell->grid->coordinates[3L * cell->points[c]]);
    }
    cell->eindex = ((ny - 1) * line(0, 0) + line(1, 0)) * (nz - 1) + line(2, 0);
    cell->vertex = cell->corners;
    cell->vindex = cell->points;
    cell->user_data = cell->index;
    return cell;
}

HELEMENT3D *cube_next_element(HELEMENT3D *element, int)
{
    int *index = static_cast<Cell *>(element)->index;
    for (int axis = 0; !is_cell(axis, ++index[axis]) && axis < 2; axis++) index[axis] = 0;
    return fill_points(static_cast<Cell *>(element));
}

HELEMENT3D *cube_copy_element(HELEMENT3D *element, int)
{
    return fill_points(new Cell(*static_cast<Cell *>(element)));
}

HELEMENT3D *cube_neighbour(HELEMENT3D *element, int face, int flag, double *, double *, int)
{
    auto *cell = static_cast<Cell *>(element);
    if (flag == 1 || face < 0 || face > 5) return cube_free_element(cell), nullptr;
    cell->index[across[face].axis] += across[face].step;
    return fill_points(cell);
}

int cube_boundary(HELEMENT3D *element, int face)
{
    if (face < 0 || face > 5) {
        fprintf(stderr, "%s, line %d: unknown case in 'cube_boundary'\n", __FILE__, __LINE__);
        return -1;
    }
    const auto [axis, step] = across[face];
    return !is_cell(axis, static_cast<Cell *>(element)->index[axis] + step);
}

// The weight of a corner at local coordinates, or its derivative along an axis.
double weight(int corner, const double *coord, int derivative = -1)
{
    double product = 1;
    for (int axis = 0; axis < 3; axis++) {
        const bool is_far = corner_coords[corner][axis];
        product *= axis == derivative ? (is_far ? 1 : -1) : is_far ? coord[axis] : 1 - coord[axis];
    }
    return product;
}

Vec3 blend_corners(const HELEMENT3D *element, const double *coord, int derivative = -1)
{
    Vec3 sum;
    for (int c = 1; c < 8; c++)
        sum += (Vec3(element->vertex[c]) - Vec3(element->vertex[0])) * weight(c, coord, derivative);
    return derivative < 0 ? sum + element->vertex[0] : sum;
}

void cube_coord_to_world(HELEMENT3D *element, double *coord, double *world)
{
    blend_corners(element, coord).copy_to(world);
}

int cube_check_inside(HELEMENT3D *, double *coord)
{
    for (int face : {5, 3, 2, 4, 0, 1})
        if (across[face].step * (coord[across[face].axis] - 0.5) > 0.5 + 1e-10) return face;
    return ELEMENT_INSIDE;
}

// Newton's method, exact after one step for a parallelepiped. Far outside a distorted cell it need
// not converge, but there the first step tells the side.
int cube_world_to_coord(HELEMENT3D *element, double *world, double *coord)
{
    Vec3 local(0.5, 0.5, 0.5);
    for (int step = 0; step < 12; step++) {
        const Vec3 a = blend_corners(element, local, 0), b = blend_corners(element, local, 1),
                   c = blend_corners(element, local, 2),
                   rest = Vec3(world) - blend_corners(element, local);
        const Vec3 change =
            Vec3(dot(rest, cross(b, c)), dot(rest, cross(c, a)), dot(rest, cross(a, b))) /
            dot(a, cross(b, c));
        if (!std::isfinite(length(change)) && step > 0) break;
        if (!std::isfinite(length(change)))
            return error("world to coord failed"), ELEMENT_DEGENERATE;
        local += change;
        if (length(change) < 1e-12 || length(local - Vec3(0.5, 0.5, 0.5)) > 3) break;
    }
    local.copy_to(coord);
    return cube_check_inside(element, coord);
}

template <class Value, size_t rows, size_t columns> Value **rows_of(Value (&table)[rows][columns])
{
    auto **pointers = new Value *[rows];
    std::ranges::copy(table, pointers);
    return pointers;
}

ELEMENT3D_DESCRIPTION *cube_descr()
{
    static int lengths[6] = {4, 4, 4, 4, 4, 4};
    static ELEMENT3D_DESCRIPTION description = [] {
        ELEMENT3D_DESCRIPTION it = {};
        it.number_of_vertices = 8;
        it.number_of_polygons = 6;
        it.polygon_length = lengths;
        it.polygon_vertex = rows_of(face_vertices);
        it.next_polygon = rows_of(next_faces);
        it.dimension_of_coord = 3;
        it.coord = rows_of(corner_coords);
        it.parametric_degree = 1;
        it.world_to_coord = cube_world_to_coord;
        it.coord_to_world = cube_coord_to_world;
        it.check_inside = cube_check_inside;
        it.neighbour = cube_neighbour;
        it.boundary = cube_boundary;
        return it;
    }();
    return &description;
}

HELEMENT3D *cube_first_element(GENMESH3D *mesh, int)
{
    const Grid *grid = mesh ? grid_of(mesh) : nullptr;
    if (!grid) return nullptr;
    auto *cell = new Cell();
    cell->mesh = mesh;
    cell->grid = grid;
    cell->descr = cube_descr();
    cell->fill_flags = FILL_ALL;
    return fill_points(cell);
}

void cube_f(HELEMENT3D *element, int vertex, double *coord, double *values, void *data)
{
    const auto &part = *static_cast<PartData *>(data);
    auto at = [&](int corner) {
        return static_cast<double *>(element->mesh->user_data) +
               long(element->vindex[corner]) * part.grid->gdim + part.first;
    };
    if (!coord) return void(std::copy_n(at(vertex), part.dimension, values));
    std::fill_n(values, part.dimension, 0.0);
    for (int corner = 0; corner < 8; corner++) {
        const double share = weight(corner, coord);
        for (int c = 0; c < part.dimension; c++) values[c] += share * at(corner)[c];
    }
}

// ---- the panel

// Every step-th line, and the last one.
void coarsen()
{
    resolution = resolution > 0 ? std::min(resolution, 1.0) : 0;
    const int step = int(std::min(1 / resolution, 1e9));
    printf("step : %d\n", step);
    for (int axis = 0; last_grid && axis < 3; axis++) {
        const int last = last_grid->size[axis] - 1;
        shown_lines[axis].clear();
        for (long line = 0; line < last; line += step) shown_lines[axis].push_back(int(line));
        shown_lines[axis].push_back(last);
    }
}

ITEM *slider;
RADIO *part_buttons;

// Some displays ask the slot "default", others take the head of f_data.
void show_function(MESH3D *mesh, const char *name)
{
    make_function_first(reinterpret_cast<GENMESH *>(mesh), name);
    send(mesh, "select-function", "default", name);
}

void show_panel()
{
    MANAGER *manager = g_batch_mode ? nullptr : static_cast<MANAGER *>(send(Manager, "get-stdmgr"));
    if (!manager) return;
    if (!slider) {
        watch(slider, new_item(Slider, I_Name, "data resolution", I_Var, &resolution, dfDouble,
                               I_Action, "down-fdiff", I_End));
        send(manager, "add-inter", slider);
    }
    if (RADIO *old = part_buttons) {
        send(manager, "remove-inter", old);
        send(old, "delete");
    }
    watch(part_buttons, send(Radio, "new-instance", "radiobutton"));
    send(part_buttons, "set-pref-size", 12.0, double(last_grid->parts.size()));
    send(part_buttons, "set-redraw-flag", rfOn); // a Radio starts without
    for (const Part &part : last_grid->parts) {
        ITEM *button = send(Button, "new-instance", "butt-set-fdiff", Button, part.name.c_str());
        send(button, "set-pref-size", 12.0, 1.0);
        send(part_buttons, "add-inter", button);
    }
    send(manager, "add-inter", part_buttons);
}

} // namespace

const Grid *zl::cubes::grid_of(const void *object)
{
    const auto *mesh = static_cast<const MESH3D *>(object);
    const auto found = grids_by_values.find(mesh->user_data);
    return mesh->first_element == cube_first_element && found != grids_by_values.end()
               ? found->second.lock().get()
               : nullptr;
}

bool zl::cubes::use_grid(Grid grid)
{
    const bool is_first = !last_grid;
    if (!is_first && grid.size != last_grid->size) return error("different data types");
    last_grid = std::make_shared<const Grid>(std::move(grid));
    if (is_first) coarsen();
    show_panel();
    return true;
}

/// Returns a new mesh on the grid of the file that was read last. `values` has as many doubles for
/// each point as that file, and stays the caller's.
extern "C" void *mesh3d_build_fdiff(const char *name, double *values)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("can't manage instances");
    MESH3D *mesh = nullptr;
    if (last_grid && values) mesh = send(self, "new-instance", name);
    if (!mesh) return self.fail("cannot create new instance");
    const Grid &grid = *last_grid;
    mesh->first_element = cube_first_element;
    mesh->next_element = cube_next_element;
    mesh->copy_element = cube_copy_element;
    mesh->free_element = cube_free_element;
    mesh->dimension_of_coord = 3;
    mesh->max_eindex = (grid.size[0] - 1) * (grid.size[1] - 1) * (grid.size[2] - 1);
    mesh->max_vindex = int(grid.points());
    mesh->max_dindex = 1;
    mesh->max_number_of_vertices = 8;
    mesh->user_data = values;
    grids_by_values[values] = last_grid;

    int end = grid.gdim;
    for (auto part = grid.parts.rbegin(); part != grid.parts.rend(); end = part++->first) {
        F_HDATA3D function = {};
        function.name = const_cast<char *>(part->name.c_str());
        function.dimension_of_value = end - part->first;
        function.continuous_data = 1;
        function.function_data =
            keep_with(mesh, PartData{last_grid, part->first, end - part->first});
        function.f = cube_f;
        send(mesh, "add-function", &function);
    }
    send(mesh, "select-function", "default", grid.parts[0].name.c_str());
    watch(last_mesh, mesh);
    return self.done(mesh);
}
ZL_METHOD(Mesh3d, "build-fdiff", mesh3d_build_fdiff, 0);

extern "C" void *slider_down_fdiff()
{
    Self<BAR1D> self(on_instance);
    if (!self) return self.fail("down-size : instance missing");
    resolution = g_vhdl_get_double(self->vhdl);
    coarsen();
    return self.done();
}
ZL_METHOD(Slider, "down-fdiff", slider_down_fdiff, 0);

extern "C" void *button_butt_set_fdiff()
{
    ZL_RECEIVER(CLASS, on_class);
    if (!part_buttons || !part_buttons->current) return self.done();
    if (last_mesh) show_function(last_mesh, part_buttons->current->name);
    send(part_buttons, "update");
    return self.done();
}
ZL_METHOD(Button, "butt-set-fdiff", button_butt_set_fdiff, 0);
