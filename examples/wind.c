/* The wind round a tower, on the grid of a simulation: boxes whose sides lie on given coordinates.
 * The grid is described by call-backs, as in own_mesh.c, and arrows show the wind on a plane that
 * cuts it open. The page "opts" moves the plane: "distance" goes up and down the tower.
 *
 *     wind [METHOD]    for example clip-isoline-disp, which shows the speed by colours */
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <zolpa.h>

/* ---- the arrays of the simulation */

enum { NX = 48, NY = 36, NZ = 10, CELLS = NX * NY * NZ, POINTS = (NX + 1) * (NY + 1) * (NZ + 1) };

static const double size[3] = {16, 12, 8}, radius = 1.5;
static double point[POINTS][3], wind[POINTS][3];

static int number_of(int i, int j, int k)
{
    return (i * (NY + 1) + j) * (NZ + 1) + k;
}

/* There are no cells where the tower stands, nor beyond the sides. */
static int is_cell(int i, int j, int k)
{
    const double x = size[0] * ((i + 0.5) / NX - 0.5), y = size[1] * ((j + 0.5) / NY - 0.5);
    return i >= 0 && j >= 0 && k >= 0 && i < NX && j < NY && k < NZ && hypot(x, y) > radius;
}

/* The flow round a cylinder, which is stronger further up. */
static void simulate(void)
{
    for (int n = 0; n < POINTS; n++) {
        double *p = point[n], *v = wind[n];
        const int place[3] = {n / (NZ + 1) / (NY + 1), n / (NZ + 1) % (NY + 1), n % (NZ + 1)};
        const int cells[3] = {NX, NY, NZ};
        for (int k = 0; k < 3; k++) p[k] = size[k] * ((double)place[k] / cells[k] - 0.5);
        const double x = p[0] / radius, y = p[1] / radius, r2 = fmax(x * x + y * y, 1);
        const double speed = 5 + 0.5 * p[2];
        v[0] = speed * (1 - (x * x - y * y) / (r2 * r2));
        v[1] = speed * -2 * x * y / (r2 * r2);
        v[2] = 0;
    }
}

/* ---- the type of its elements: corner i lies at the upper end of axis k if bit k of i is set */

static int world_to_coord(HELEMENT3D *box, double *world, double *coord)
{
    int beyond = ELEMENT_INSIDE;
    for (int k = 0; k < 3; k++) {
        const double first = box->vertex[0][k], last = box->vertex[7][k];
        coord[k] = (world[k] - first) / (last - first);
        if (fabs(coord[k] - 0.5) > 0.5 + 1e-10) beyond = 2 * k + (coord[k] > 0.5);
    }
    return beyond;
}

static void coord_to_world(HELEMENT3D *box, double *coord, double *world)
{
    for (int k = 0; k < 3; k++)
        world[k] = (1 - coord[k]) * box->vertex[0][k] + coord[k] * box->vertex[7][k];
}

static int boundary(HELEMENT3D *box, int face)
{
    int beyond[3] = {box->eindex / NZ / NY, box->eindex / NZ % NY, box->eindex % NZ};
    beyond[face / 2] += face % 2 ? 1 : -1;
    return !is_cell(beyond[0], beyond[1], beyond[2]);
}

#define INTS(...) ((int[]){__VA_ARGS__})
#define CORNER(i) ((double[]){(i)&1, (i) >> 1 & 1, (i) >> 2})

/* Faces 2 k and 2 k + 1 are the lower and the upper one along axis k. */
static ELEMENT3D_DESCRIPTION box_type = {
    .number_of_vertices = 8,
    .number_of_polygons = 6,
    .polygon_length = INTS(4, 4, 4, 4, 4, 4),
    .polygon_vertex = (int *[]){INTS(0, 4, 6, 2), INTS(1, 3, 7, 5), INTS(0, 1, 5, 4),
                                INTS(2, 6, 7, 3), INTS(0, 2, 3, 1), INTS(4, 5, 7, 6)},
    .next_polygon = (int *[]){INTS(2, 5, 3, 4), INTS(4, 3, 5, 2), INTS(4, 1, 5, 0),
                              INTS(0, 5, 1, 4), INTS(0, 3, 1, 2), INTS(2, 1, 3, 0)},
    .dimension_of_coord = 3,
    .coord = (double *[]){CORNER(0), CORNER(1), CORNER(2), CORNER(3), CORNER(4), CORNER(5),
                          CORNER(6), CORNER(7)},
    .parametric_degree = 1,
    .world_to_coord = world_to_coord,
    .coord_to_world = coord_to_world,
    .boundary = boundary};

/* ---- the list of its elements: one record that moves from box to box */

typedef struct CURSOR {
    HELEMENT3D element;
    double *vertex[8];
    int vindex[8];
} CURSOR;

static void free_element(HELEMENT3D *element)
{
    free(element);
}

static HELEMENT3D *next_element(HELEMENT3D *element, int fill_flags)
{
    (void)fill_flags;
    int e = element->eindex + 1;
    while (e < CELLS && !is_cell(e / NZ / NY, e / NZ % NY, e % NZ)) e++;
    element->eindex = e;
    if (e == CELLS) {
        free_element(element);
        return NULL;
    }
    for (int i = 0; i < 8; i++) {
        element->vindex[i] =
            number_of(e / NZ / NY + (i & 1), e / NZ % NY + (i >> 1 & 1), e % NZ + (i >> 2));
        element->vertex[i] = point[element->vindex[i]];
    }
    return element;
}

static HELEMENT3D *first_element(GENMESH3D *mesh, int fill_flags)
{
    CURSOR *cursor = malloc(sizeof *cursor);
    if (!cursor) return NULL;
    cursor->element = (HELEMENT3D){.mesh = mesh,
                                   .vertex = cursor->vertex,
                                   .vindex = cursor->vindex,
                                   .eindex = -1,
                                   .descr = &box_type,
                                   .fill_flags = FILL_COORD | FILL_VINDEX};
    return next_element(&cursor->element, fill_flags);
}

/* ---- its function: the wind at a corner, or between the corners */

static void wind_at(HELEMENT3D *box, int vertex, double *coord, double *value, void *data)
{
    (void)data;
    if (!coord) {
        memcpy(value, wind[box->vindex[vertex]], sizeof *wind);
        return;
    }
    memset(value, 0, sizeof *wind);
    for (int i = 0; i < 8; i++) {
        double weight = 1;
        for (int k = 0; k < 3; k++) weight *= i >> k & 1 ? coord[k] : 1 - coord[k];
        for (int k = 0; k < 3; k++) value[k] += weight * wind[box->vindex[i]][k];
    }
}

static MESH3D *describe_mesh(void)
{
    MESH3D *mesh = ZOLPA(Mesh3d, "new-instance")("grid");
    mesh->dimension_of_coord = 3;
    mesh->max_number_of_vertices = 8;
    mesh->max_eindex = CELLS - 1;
    mesh->max_vindex = POINTS - 1;
    mesh->first_element = first_element;
    mesh->next_element = next_element;
    mesh->free_element = free_element;
    F_HDATA3D function = {
        .name = "wind", .dimension_of_value = 3, .continuous_data = 1, .f = wind_at};
    ZOLPA(mesh, "add-function")(&function);
    return mesh;
}

int main(int argc, char **argv)
{
    simulate();
    SCENE *scene = ZOLPA(Scene, "new-instance")("wind");
    ZOLPA(scene, "set-object")(describe_mesh());
    ZOLPA(scene, "set-method")(argc > 1 ? argv[1] : "clip-3d-vect-disp");
    /* The window shows what lies between -1 and 1. */
    for (int k = 0; k < 3; k++) scene->matrix[k][k] = 0.115;
    scene->matrix_flag = G_MATRIX_MODEL;

    ZOLPA(Colorbar, "set-default-min-max")(0.0, 10.0, NULL, "m/s");
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    int window[2] = {760, 760};
    manager->graphic->attribute(G_MODE_SET, G_RESOLUTION, window);
    ZOLPA(manager, "handle")(scene);
    return 0;
}
