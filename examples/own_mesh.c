/* Where the author of a simulation starts. A small solver keeps its own arrays, here for the
 * temperature of a heated square plate with a cold edge, and describes them by call-backs. The
 * library copies nothing: it asks for one triangle at a time. */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <zolpa.h>

/* ---- the solver */

enum { N = 24, ROW = N + 1, POINTS = ROW * ROW, TRIANGLES = 2 * N * N };

static double point[POINTS][3], temperature[POINTS];
static int triangle[TRIANGLES][3];

static void solve(void)
{
    const double h = 1.6 / N;
    for (int i = 0, t = 0; i < POINTS; i++) {
        point[i][0] = -0.8 + h * (i % ROW);
        point[i][1] = -0.8 + h * (i / ROW);
        if (i % ROW == N || i / ROW == N) continue;
        memcpy(triangle[t++], (int[]){i, i + 1, i + ROW + 1}, sizeof *triangle);
        memcpy(triangle[t++], (int[]){i, i + ROW + 1, i + ROW}, sizeof *triangle);
    }
    double *u = temperature;
    for (int sweep = 0; sweep < 2000; sweep++)
        for (int i = ROW; i < POINTS - ROW; i++)
            if (i % ROW != 0 && i % ROW != N)
                u[i] = (u[i - 1] + u[i + 1] + u[i - ROW] + u[i + ROW] + 5 * h * h) / 4;
}

/* ---- the type of its elements: triangles with barycentric coordinates */

/* Twice the area of the triangle of a point and the edge opposite corner k. */
static double area_with(HELEMENT2D *element, const double *p, int k)
{
    const double *a = element->vertex[(k + 1) % 3], *b = element->vertex[(k + 2) % 3];
    return (a[0] - p[0]) * (b[1] - p[1]) - (a[1] - p[1]) * (b[0] - p[0]);
}

static int check_inside(HELEMENT2D *element, double *coord)
{
    (void)element;
    int k = coord[1] < coord[0];
    if (coord[2] < coord[k]) k = 2;
    return coord[k] < -1e-10 ? k : ELEMENT_INSIDE;
}

static int world_to_coord(HELEMENT2D *element, double *world, double *coord)
{
    for (int k = 0; k < 3; k++)
        coord[k] = area_with(element, world, k) / area_with(element, element->vertex[0], 0);
    return check_inside(element, coord);
}

static void coord_to_world(HELEMENT2D *element, double *coord, double *world)
{
    double **v = element->vertex;
    for (int i = 0; i < 3; i++)
        world[i] = coord[0] * v[0][i] + coord[1] * v[1][i] + coord[2] * v[2][i];
}

static int boundary(HELEMENT2D *element, int side)
{
    const int a = element->vindex[side], b = element->vindex[(side + 1) % 3];
    return (a % ROW == b % ROW && a % ROW % N == 0) || (a / ROW == b / ROW && a / ROW % N == 0);
}

/* A large mesh also sets `neighbour`, so that searches need not try every triangle. */
static ELEMENT2D_DESCRIPTION triangle_type = {
    .number_of_vertices = 3,
    .dimension_of_coord = 3,
    .coord = (double *[]){(double[]){1, 0, 0}, (double[]){0, 1, 0}, (double[]){0, 0, 1}},
    .parametric_degree = 1,
    .world_to_coord = world_to_coord,
    .coord_to_world = coord_to_world,
    .check_inside = check_inside,
    .boundary = boundary};

/* ---- the list of its elements: one record that moves from triangle to triangle */

typedef struct CURSOR {
    HELEMENT2D element;
    double *vertex[3];
} CURSOR;

static void free_element(HELEMENT2D *element)
{
    free(element);
}

static HELEMENT2D *next_element(HELEMENT2D *element, int fill_flags)
{
    (void)fill_flags; /* everything is filled, which costs nothing here */
    if (++element->eindex == TRIANGLES) {
        free_element(element);
        return NULL;
    }
    element->vindex = triangle[element->eindex];
    for (int k = 0; k < 3; k++) element->vertex[k] = point[element->vindex[k]];
    return element;
}

static HELEMENT2D *first_element(GENMESH2D *mesh, int fill_flags)
{
    CURSOR *cursor = malloc(sizeof *cursor);
    if (!cursor) return NULL;
    cursor->element = (HELEMENT2D){.mesh = mesh,
                                   .vertex = cursor->vertex,
                                   .eindex = -1,
                                   .descr = &triangle_type,
                                   .fill_flags = FILL_COORD | FILL_VINDEX};
    return next_element(&cursor->element, fill_flags);
}

/* ---- its functions; data is the array of values at the points */

static void heat(HELEMENT2D *element, int vertex, double *coord, double *value, void *data)
{
    const double *u = data;
    const int *i = element->vindex;
    *value = coord ? coord[0] * u[i[0]] + coord[1] * u[i[1]] + coord[2] * u[i[2]] : u[i[vertex]];
}

static void flux(HELEMENT2D *element, int vertex, double *coord, double *value, void *data)
{
    (void)vertex, (void)coord; /* minus the gradient, which is constant on a triangle */
    const double *u = data, area = area_with(element, element->vertex[0], 0);
    value[0] = value[1] = 0;
    for (int k = 0; k < 3; k++) {
        const double *a = element->vertex[(k + 1) % 3], *b = element->vertex[(k + 2) % 3];
        value[0] += u[element->vindex[k]] * (b[1] - a[1]) / area;
        value[1] += u[element->vindex[k]] * (a[0] - b[0]) / area;
    }
}

static MESH2D *describe_mesh(void)
{
    MESH2D *mesh = ZOLPA(Mesh2d, "new-instance")("plate");
    mesh->dimension_of_world = 2;
    mesh->dimension_of_coord = mesh->max_number_of_vertices = 3;
    mesh->max_eindex = TRIANGLES - 1;
    mesh->max_vindex = POINTS - 1;
    mesh->first_element = first_element;
    mesh->next_element = next_element;
    mesh->free_element = free_element;

    F_DATA2D functions[] = {
        {.name = "flux", .dimension_of_value = 2, .f = flux},
        {.name = "heat", .dimension_of_value = 1, .continuous_data = 1, .f = heat}};
    for (int i = 0; i < 2; i++) {
        functions[i].function_data = temperature;
        ZOLPA(mesh, "add-function")(&functions[i]);
    }
    ZOLPA(mesh, "select-function")("default", "heat");
    return mesh;
}

/* ---- what the library finds */

static int add_area(HELEMENT2D *element, void *data, void *level_data, void *sum)
{
    (void)data, (void)level_data;
    *(double *)sum += area_with(element, element->vertex[0], 0) / 2;
    return 1;
}

static void print_range(const char *what, void *mesh)
{
    double min = HUGE_VAL, max = -HUGE_VAL;
    ZOLPA(mesh, "get-min-max")(&min, &max);
    printf("%s runs from %.4f to %.4f\n", what, min, max);
}

static void print_findings(MESH2D *mesh)
{
    double area = 0;
    g_traverse_mesh2d((GENMESH2D *)mesh, NULL, MESH_LEAVES, 0, NULL, NULL, add_area, NULL, &area,
                      FILL_COORD);
    printf("%d triangles cover the area %.4f\n", TRIANGLES, area);
    print_range("heat", mesh);

    double place[3] = {0.31, -0.22, 0}, coord[3], value;
    HELEMENT2D *element = NULL;
    ZOLPA(mesh, "search")(place, coord, &element);
    heat(element, -1, coord, &value, temperature);
    printf("(%g, %g) lies in triangle %d, where heat is %.4f\n", place[0], place[1],
           element->eindex, value);
    ZOLPA(mesh, "remove-element-tree")(element);

    DAT *calculator = dat_generate(mesh);
    strcpy(calculator->function_string, "ADD(SQR(heat),1)");
    dat_evaluate(calculator);
    print_range(calculator->function_string, calculator->object);
    ZOLPA(calculator, "delete")();
}

int main(void)
{
    solve();
    MESH2D *mesh = describe_mesh();
    print_findings(mesh);
    fflush(stdout);

    SCENE *scene = ZOLPA(Scene, "new-instance")("heated plate");
    ZOLPA(scene, "set-object")(mesh);
    ZOLPA(scene, "set-method")("isoline-disp");
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return EXIT_FAILURE;
    g_project_use("uif-m2", 0); /* the panels in which the user chooses among the functions */
    return ZOLPA(manager, "handle")(scene) ? EXIT_SUCCESS : EXIT_FAILURE;
}
