/* A vortex ring with a jet through it, in a cube that lacks one corner. The mesh is an octree of
 * which nothing is stored: a cell is its level and its place. It gives bounds, estimates and an
 * order by depth, so that every display of 3d meshes can be tried from the method list.
 *
 *     displays3d [METHOD [flat]]      with "flat" the cells of one level form a Mesh3d
 *
 * Level surfaces are open at the missing corner, so that one looks into them. The panel of
 * "volume-disp", on the page "opts", begins with a white volume: "fctcolors" shows the ring in it,
 * and the opacity 0 for small values, under "modify rgba shading", the ring alone. */
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <zolpa.h>

enum { DEEPEST = 6, FINEST = 2 << DEEPEST, FLAT_LEVEL = 4 };
static const double side = 1.1;

/* ---- the flow */

static double core_distance2(const double *p)
{
    const double across = hypot(p[0], p[2]) - 0.3;
    return across * across + p[1] * p[1];
}

static double concentration(const double *p)
{
    const double jet = 2 * (p[0] * p[0] + p[2] * p[2]) + 0.6 * pow(fabs(p[1]) - 0.36, 2);
    return 0.9 * (exp(-45 * core_distance2(p)) + exp(-30 * jet)) +
           0.12 * (p[0] + p[2] + side) / side;
}

static const double steepest = 8, most_curved = 110; /* of the concentration */

static void velocity(const double *p, double *v)
{
    const double r = hypot(p[0], p[2]) + 1e-9, strength = 9 * exp(-4 * core_distance2(p));
    v[0] = strength * p[1] * p[0] / (r + 0.1) - 2 * p[2];
    v[1] = strength * (0.3 - r);
    v[2] = strength * p[1] * p[2] / (r + 0.1) + 2 * p[0];
}

/* ---- the cells: bit k of the number of a corner or a child says where it lies along axis k */

typedef struct CELL {
    HELEMENT3D element;
    int level, place[3]; /* there are 2 << level cells along each side */
    int count;           /* of the siblings before it */
    double points[8][3], *vertex[8];
    int vindex[8];
    VINH vinh[8];
} CELL;

static int farthest_child; /* from the viewer */

static double width_of(const CELL *cell)
{
    return side / (2 << cell->level);
}

static int is_inside(int level, const int *place)
{
    int upper_halves = 0;
    for (int k = 0; k < 3; k++) {
        if (place[k] < 0 || place[k] >= 2 << level) return 0;
        upper_halves += place[k] >> level;
    }
    return upper_halves < 3;
}

static int boundary(HELEMENT3D *element, int face)
{
    const CELL *cell = (CELL *)element;
    int beyond[3] = {cell->place[0], cell->place[1], cell->place[2]};
    beyond[face / 2] += face % 2 ? 1 : -1;
    return !is_inside(cell->level, beyond);
}

static int world_to_coord(HELEMENT3D *element, double *world, double *coord)
{
    int beyond = ELEMENT_INSIDE;
    for (int k = 0; k < 3; k++) {
        coord[k] = (world[k] - element->vertex[0][k]) / width_of((CELL *)element);
        if (fabs(coord[k] - 0.5) > 0.5 + 1e-10) beyond = 2 * k + (coord[k] > 0.5);
    }
    return beyond;
}

static void coord_to_world(HELEMENT3D *element, double *coord, double *world)
{
    for (int k = 0; k < 3; k++)
        world[k] = element->vertex[0][k] + coord[k] * width_of((CELL *)element);
}

#define INTS(...) ((int[]){__VA_ARGS__})
#define CORNER(i) ((double[]){(i)&1, (i) >> 1 & 1, (i) >> 2})

static ELEMENT3D_DESCRIPTION cube_type = {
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
    .boundary = boundary,
    .coord_of_parent = g_genmesh3d_def_coord_of_parent};

/* A corner of a child is the mean of the parent's corners that agree with it where child and corner
 * do. */
static VINH inheritance(int child, int corner)
{
    static int indices[8][8][8];
    static double weights[9][8];
    VINH from = {0, indices[child][corner], NULL};
    for (int i = 0; i < 8; i++)
        if (((i ^ corner) & ~(child ^ corner)) == 0) from.pindex[from.np++] = i;
    from.pweight = weights[from.np];
    for (int i = 0; i < from.np; i++) from.pweight[i] = 1.0 / from.np;
    return from;
}

static HELEMENT3D *describe(CELL *cell)
{
    const int *at = cell->place, child = at[0] % 2 + at[1] % 2 * 2 + at[2] % 2 * 4;
    for (int i = 0; i < 8; i++) {
        cell->vindex[i] = 0;
        for (int k = 0; k < 3; k++) {
            const int finest = (at[k] + (i >> k & 1)) << (DEEPEST - cell->level);
            cell->points[i][k] = side * finest / FINEST - side / 2;
            cell->vindex[i] = cell->vindex[i] * (FINEST + 1) + finest;
        }
        cell->vertex[i] = cell->points[i];
        if (cell->element.parent) cell->vinh[i] = inheritance(child, i);
    }
    cell->element.eindex = (cell->vindex[0] + cell->vindex[7]) / 2;
    return &cell->element;
}

static CELL *new_cell(GENMESH3D *mesh, HELEMENT3D *parent, int level)
{
    CELL *cell = malloc(sizeof *cell);
    cell->element = (HELEMENT3D){.mesh = mesh,
                                 .vertex = cell->vertex,
                                 .vindex = cell->vindex,
                                 .descr = &cube_type,
                                 .fill_flags = FILL_ALL,
                                 .parent = parent,
                                 .vinh = parent ? cell->vinh : NULL,
                                 .level = level,
                                 .has_children = level < DEEPEST};
    cell->level = level;
    cell->count = -1;
    return cell;
}

static void free_element(HELEMENT3D *element)
{
    free(element);
}

/* Macro elements are the children of the whole cube. */
static HELEMENT3D *next_sibling(HELEMENT3D *element, int fill_flags)
{
    (void)fill_flags;
    CELL *cell = (CELL *)element, *parent = (CELL *)element->parent;
    const int first = element->mesh->access_mode & MESH_ACCESS_SORTED ? farthest_child : 0;
    while (++cell->count < 8) {
        for (int k = 0; k < 3; k++)
            cell->place[k] = (parent ? 2 * parent->place[k] : 0) + ((cell->count ^ first) >> k & 1);
        if (is_inside(cell->level, cell->place)) return describe(cell);
    }
    free(cell);
    return NULL;
}

static HELEMENT3D *first_macro(GENMESH3D *mesh, int fill_flags)
{
    return next_sibling(&new_cell(mesh, NULL, 0)->element, fill_flags);
}

static HELEMENT3D *first_child(HELEMENT3D *parent, int fill_flags)
{
    if (!parent->has_children) return NULL;
    return next_sibling(&new_cell(parent->mesh, parent, parent->level + 1)->element, fill_flags);
}

/* Row 2 of the matrix is the direction in which the depth grows, towards the viewer. */
static void *octree_set_sort_matrix(MATRIX44 to_screen)
{
    HMESH3D *self = start_method(2);
    farthest_child = (to_screen[2][0] < 0) + 2 * (to_screen[2][1] < 0) + 4 * (to_screen[2][2] < 0);
    end_method(self);
    return self;
}

static HELEMENT3D *next_element(HELEMENT3D *element, int fill_flags)
{
    (void)fill_flags;
    enum { N = 2 << FLAT_LEVEL };
    CELL *cell = (CELL *)element;
    while (++cell->count < N * N * N) {
        memcpy(cell->place, INTS(cell->count % N, cell->count / N % N, cell->count / N / N),
               sizeof cell->place);
        if (is_inside(FLAT_LEVEL, cell->place)) return describe(cell);
    }
    free(cell);
    return NULL;
}

static HELEMENT3D *first_element(GENMESH3D *mesh, int fill_flags)
{
    return next_element(&new_cell(mesh, NULL, FLAT_LEVEL)->element, fill_flags);
}

/* ---- the functions on the cells */

static double *point_of(HELEMENT3D *element, int vertex, double *coord, double *room)
{
    if (!coord) return element->vertex[vertex];
    coord_to_world(element, coord, room);
    return room;
}

static void scalar_f(HELEMENT3D *element, int vertex, double *coord, double *value, void *data)
{
    (void)data;
    *value = concentration(point_of(element, vertex, coord, (VEC3){0}));
}

static void vector_f(HELEMENT3D *element, int vertex, double *coord, double *value, void *data)
{
    (void)data;
    velocity(point_of(element, vertex, coord, (VEC3){0}), value);
}

static void scalar_bounds(HELEMENT3D *element, double *min, double *max, void *data)
{
    const double reach = steepest * width_of((CELL *)element) * sqrt(0.75);
    scalar_f(element, -1, (VEC3){0.5, 0.5, 0.5}, min, data);
    *max = *min + reach;
    *min -= reach;
}

static double scalar_error(HELEMENT3D *element, void *data)
{
    (void)data;
    return most_curved * pow(width_of((CELL *)element), 2) / 8;
}

static void scalar_vertex_errors(HELEMENT3D *element, double *errors, void *data)
{
    for (int i = 0; i < 8; i++) errors[i] = 4 * scalar_error(element, data);
}

static GENMESH3D *new_octree(void)
{
    CLASS *Octree = ZOLPA(HMesh3d, "new-class")("Octree", (int)sizeof(HMESH3D));
    ZOLPA(Octree, "add-method")("set-sort-matrix", octree_set_sort_matrix);
    GENMESH3D *mesh = ZOLPA(Octree, "new-instance")("octree");
    mesh->max_level = DEEPEST;
    mesh->level_of_interest = FLAT_LEVEL;
    mesh->access_capability = MESH_ACCESS_SORTED;
    mesh->first_macro = first_macro;
    mesh->first_child = first_child;
    mesh->next_macro = mesh->next_child = next_sibling;
    return mesh;
}

static GENMESH3D *new_flat_mesh(void)
{
    MESH3D *mesh = ZOLPA(Mesh3d, "new-instance")("cells");
    mesh->first_element = first_element;
    mesh->next_element = next_element;
    return (GENMESH3D *)mesh;
}

static GENMESH3D *describe_mesh(int is_flat)
{
    GENMESH3D *mesh = is_flat ? new_flat_mesh() : new_octree();
    mesh->dimension_of_coord = 3;
    mesh->max_number_of_vertices = 8;
    mesh->max_eindex = mesh->max_vindex = (FINEST + 1) * (FINEST + 1) * (FINEST + 1) - 1;
    mesh->free_element = free_element;

    F_HDATA3D functions[] = {
        {.name = "velocity", .dimension_of_value = 3, .continuous_data = 1, .f = vector_f},
        {.name = "concentration",
         .dimension_of_value = 1,
         .continuous_data = 1,
         .f = scalar_f,
         .get_bounds = scalar_bounds,
         .get_vertex_estimate = scalar_vertex_errors,
         .get_element_estimate = scalar_error}};
    for (int i = 0; i < 2; i++) ZOLPA(mesh, "add-function")(&functions[i]);
    ZOLPA(mesh, "select-function")("default", "concentration");
    ZOLPA(mesh, "get-function")("vector", NULL); /* makes the slot */
    ZOLPA(mesh, "select-function")("vector", "velocity");
    ZOLPA(mesh, "get-function")("scalar", NULL);
    ZOLPA(mesh, "select-function")("scalar", "concentration");
    return mesh;
}

static void set_stage(GRAPHICDEVICE *dev)
{
    SUPROP_DEV material = {{0}, {0.8, 0.8, 0.8}, {0.9, 0.9, 0.9}, {0.3, 0.3, 0.3}, 40, 1};
    LIGHTSOURCE_DEV lights[] = {
        {G_LIGHT_AMBIENT, 1, {0.15, 0.15, 0.15}, {0}, {0}, 0},
        {G_LIGHT_DIRECTIONAL, 1, {0.95, 0.8, 0.6}, {0}, {0.5, 0.9, 0.8}, 0},
        {G_LIGHT_DIRECTIONAL, 1, {0.25, 0.4, 0.6}, {0}, {-1, -0.2, 0.6}, 0}};
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &material);
    dev->generate_lightsource(G_LIGHT_DIRECTIONAL); /* the first two are there */
    for (int i = 0; i < 3; i++) dev->lightsource(G_MODE_SET, i + 1, &lights[i]);
    g_ctl_set_lights(); /* the pages "light" and "surf" show them, too */
    g_ctl_set_surfaces();
    ZOLPA(dev, "set-grid-patch")(G_PATCH);

    MATRIX44 turn; /* the open corner towards the viewer */
    g_build_transform_matrix(G_TRANSFORM_ROTATE, turn, (VEC4){1, 0, 0, 0.5});
    dev->transform(G_TRANSFORM_RIGHT, G_MATRIX_VIEW, turn);
    g_build_transform_matrix(G_TRANSFORM_ROTATE, turn, (VEC4){0, 1, 0, -0.6});
    dev->transform(G_TRANSFORM_RIGHT, G_MATRIX_VIEW, turn);
}

int main(int argc, char **argv)
{
    SCENE *scene = ZOLPA(Scene, "new-instance")("vortex ring");
    ZOLPA(scene, "set-object")(describe_mesh(argc > 2 && strcmp(argv[2], "flat") == 0));
    ZOLPA(scene, "set-method")(argc > 1 ? argv[1] : "level-disp");
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    GRAPHICDEVICE *dev = ZOLPA(GraphicDevice, "get-stddev")();
    if (!manager || !dev) return EXIT_FAILURE;
    g_project_use("uif-m3", 0); /* the choice of functions, thresholds and the level of interest */

    set_stage(dev);
    return ZOLPA(manager, "handle")(scene) ? EXIT_SUCCESS : EXIT_FAILURE;
}
