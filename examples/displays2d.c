/* The corner singularity of an L-shaped domain, u = r^(2/3) sin(2 phi / 3), on a mesh that is
 * refined towards the corner by bisection. Choose among the displays with the button of the scene's
 * method, and among the functions in the panel of the mesh.
 *
 *     displays2d [hierarchy | hp | fe] [METHOD]
 *
 * "hp" stops after a few bisections and leaves the rest to polynomials: in texture mode, try
 * "hp disp" with "p-deg" 4, and "pdegfine-disp". "fe" copies the finest triangles into an Fe2d. */
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <zolpa.h>

static const double pi = 3.14159265358979323846, size = 0.75;

/* ---- the functions, in closed form */

typedef void FIELD(const double *point, double *value);

static double angle_of(const double *p)
{
    const double phi = atan2(p[1], p[0]);
    return phi < -pi / 4 ? phi + 2 * pi : phi;
}

static void potential(const double *p, double *value)
{
    *value = pow(hypot(p[0], p[1]), 2.0 / 3) * sin(2 * angle_of(p) / 3);
}

/* The flow round the corner, slowed down so that its arrows fit between each other. */
static void flow(const double *p, double *value)
{
    const double speed = 0.06 * pow(hypot(p[0], p[1]) + 0.1, -1.0 / 3);
    value[0] = speed * cos(angle_of(p) / 3);
    value[1] = speed * sin(angle_of(p) / 3);
}

/* The shares of three species, one in each square of the domain. */
static void mixture(const double *p, double *value)
{
    for (int i = 0; i < 3; i++) {
        const double phi = (2 * i + 1) * pi / 4;
        value[i] = exp(-4 * pow(hypot(p[0] - 0.6 * cos(phi), p[1] - 0.6 * sin(phi)), 2));
    }
}

/* ---- the hierarchy. Nothing is stored: a record computes its triangle from that of its parent. */

enum { MACROS = 6, LEVELS = 12, CELLS = 64, ROW = 2 * CELLS + 1 };

typedef struct TRIANGLE {
    HELEMENT2D element;
    double point[3][3], *vertex[3]; /* the edge from 0 to 1 is the one that is bisected */
    int vindex[3];
    int place; /* among its siblings */
} TRIANGLE;

static double coarseness = 0.2;

static int check_inside(HELEMENT2D *element, double *coord)
{
    (void)element;
    int k = coord[1] < coord[0];
    if (coord[2] < coord[k]) k = 2;
    return coord[k] < -1e-9 ? k : ELEMENT_INSIDE;
}

static double area_with(HELEMENT2D *element, const double *p, int k)
{
    const double *a = element->vertex[(k + 1) % 3], *b = element->vertex[(k + 2) % 3];
    return (a[0] - p[0]) * (b[1] - p[1]) - (a[1] - p[1]) * (b[0] - p[0]);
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

/* Returns the length of an edge, and writes its midpoint. */
static double measure_edge(HELEMENT2D *element, int side, double *middle)
{
    const double *a = element->vertex[side], *b = element->vertex[(side + 1) % 3];
    for (int i = 0; i < 3; i++) middle[i] = (a[i] + b[i]) / 2;
    return hypot(a[0] - b[0], a[1] - b[1]);
}

static int boundary(HELEMENT2D *element, int side)
{
    VEC3 m;
    measure_edge(element, side, m);
    return fabs(m[0]) == size || fabs(m[1]) == size || (m[0] >= 0 && m[1] <= 0);
}

static ELEMENT2D_DESCRIPTION triangle_type = {
    .number_of_vertices = 3,
    .dimension_of_coord = 3,
    .coord = (double *[]){(double[]){1, 0, 0}, (double[]){0, 1, 0}, (double[]){0, 0, 1}},
    .parametric_degree = 1,
    .world_to_coord = world_to_coord,
    .coord_to_world = coord_to_world,
    .check_inside = check_inside,
    .boundary = boundary};

/* Whether an edge is bisected depends on the edge alone, so that its two triangles agree. */
static HELEMENT2D *set_corners(TRIANGLE *t, const double *a, const double *b, const double *c)
{
    const double *corner[] = {a, b, c};
    for (int k = 0; k < 3; k++) {
        t->vertex[k] = memcpy(t->point[k], corner[k], sizeof(VEC3));
        t->vindex[k] = (int)(lround((corner[k][0] / size + 1) * CELLS) * ROW +
                             lround((corner[k][1] / size + 1) * CELLS));
    }
    VEC3 m;
    const double length = measure_edge(&t->element, 0, m);
    t->element.has_children =
        t->element.level < LEVELS && length > coarseness * pow(hypot(m[0], m[1]), 2.0 / 3);
    return &t->element;
}

static void free_element(HELEMENT2D *element)
{
    free(element);
}

/* Moves a record on to the next macro element or child. */
static HELEMENT2D *next_sibling(HELEMENT2D *element, int fill_flags)
{
    static const int rim[MACROS + 1][2] = {{1, 0},  {1, 1},   {0, 1}, {-1, 1},
                                           {-1, 0}, {-1, -1}, {0, -1}};
    (void)fill_flags;
    TRIANGLE *t = (TRIANGLE *)element;
    HELEMENT2D *parent = element->parent;
    const int i = ++t->place;
    if (i == (parent ? 2 : MACROS)) {
        free_element(element);
        return NULL;
    }
    element->eindex = parent ? 2 * parent->eindex + i : MACROS + i;
    if (!parent) {
        const VEC3 corner = {0}, a = {size * rim[i][0], size * rim[i][1]},
                   b = {size * rim[i + 1][0], size * rim[i + 1][1]};
        return i % 2 ? set_corners(t, corner, a, b) : set_corners(t, b, corner, a);
    }
    VEC3 m;
    double **v = parent->vertex;
    measure_edge(parent, 0, m);
    return i ? set_corners(t, v[1], v[2], m) : set_corners(t, v[2], v[0], m);
}

static HELEMENT2D *new_record(GENMESH2D *mesh, HELEMENT2D *parent)
{
    TRIANGLE *t = malloc(sizeof *t);
    if (!t) return NULL;
    t->place = -1;
    t->element = (HELEMENT2D){.mesh = mesh,
                              .vertex = t->vertex,
                              .vindex = t->vindex,
                              .descr = &triangle_type,
                              .fill_flags = FILL_ALL,
                              .parent = parent,
                              .level = parent ? parent->level + 1 : 0};
    return next_sibling(&t->element, FILL_ALL);
}

static HELEMENT2D *first_macro(GENMESH2D *mesh, int fill_flags)
{
    (void)fill_flags;
    return new_record(mesh, NULL);
}

static HELEMENT2D *first_child(HELEMENT2D *element, int fill_flags)
{
    (void)fill_flags;
    return element->has_children ? new_record(element->mesh, element) : NULL;
}

/* With this the displays offer their lens. */
static double lens_estimate(HELEMENT2D *element, double *estimates)
{
    VEC3 m;
    (void)estimates;
    return measure_edge(element, 0, m) / 2;
}

/* ---- the functions on the mesh */

static void evaluate(HELEMENT2D *element, int vertex, double *coord, double *value, void *field)
{
    VEC3 point;
    coord_to_world(element, coord ? coord : triangle_type.coord[vertex], point);
    (*(FIELD **)field)(point, value);
}

static void degree_four(HELEMENT2D *element, F_EL_INFO *info, void *field)
{
    (void)element, (void)field;
    info->polynomial_degree = 4;
}

/* What the degrees above d add is about r^(2/3) (h / 2r)^(d + 1) at the distance r. */
static int edge_estimate(HELEMENT2D *element, int edge, double *estimate, void *field)
{
    VEC3 m;
    (void)field;
    const double h = measure_edge(element, edge, m), r = hypot(m[0], m[1]);
    for (int d = 1; d <= 4; d++) estimate[d] = pow(r, 2.0 / 3) * pow(h / (2 * r), d + 1);
    return 1;
}

static int element_estimate(HELEMENT2D *element, double *estimate, void *field)
{
    return edge_estimate(element, 0, estimate, field);
}

/* With a threshold above this, displays stop at the element, except inside their lens. */
static double linear_error(HELEMENT2D *element, void *field)
{
    double estimate[10];
    edge_estimate(element, 0, estimate, field);
    return estimate[1];
}

static GENMESH2D *describe_mesh(CLASS *isa)
{
    GENMESH2D *mesh = ZOLPA(isa, "new-instance")("L-shape");
    mesh->dimension_of_world = 2;
    mesh->dimension_of_coord = mesh->max_number_of_vertices = 3;
    mesh->max_level = mesh->level_of_interest = LEVELS;
    mesh->max_eindex = 2 * MACROS << LEVELS;
    mesh->max_vindex = ROW * ROW - 1;
    mesh->first_macro = first_macro;
    mesh->first_child = first_child;
    mesh->next_macro = mesh->next_child = next_sibling;
    mesh->free_element = free_element;
    mesh->get_lens_element_estimate = lens_estimate;

    static FIELD *fields[] = {potential, flow, mixture};
    char *names[] = {"potential", "flow", "mixture"};
    for (int i = 0; i < 3; i++) {
        F_HPDATA2D function = {.name = names[i],
                               .dimension_of_value = i + 1,
                               .continuous_data = 1,
                               .function_data = &fields[i],
                               .f = evaluate,
                               .f_el_info = degree_four,
                               .get_element_estimate = linear_error,
                               .threshold = isa == HPMesh2d ? 0.01 : 0,
                               .hp_data = element_estimate,
                               .get_edge_estimate = edge_estimate};
        ZOLPA(mesh, "add-function")(&function); /* an HMesh2d takes the part that it knows */
    }
    ZOLPA(mesh, "select-function")("default", "potential");
    for (int i = 0; i < 2; i++) { /* displays look into these slots first */
        const char *slot = i ? "vector" : "scalar";
        ZOLPA(mesh, "get-function")(slot, slot, NULL);
        ZOLPA(mesh, "select-function")(slot, names[i]);
    }
    return mesh;
}

/* ---- the finest triangles as an Fe2d */

static int add_triangle(HELEMENT2D *element, void *data, void *level_data, void *target)
{
    static int number[ROW * ROW]; /* of each point, from 1 */
    (void)data, (void)level_data;
    FE2D *fe = target;
    for (int k = 0; k < 3; k++) {
        int *point = &number[element->vindex[k]];
        if (!*point) *point = ++fe->number_of_points;
        fe->x[*point - 1] = element->vertex[k][0];
        fe->y[*point - 1] = element->vertex[k][1];
        fe->vertex[fe->number_of_elements][k] = *point - 1;
    }
    fe->number_of_elements++;
    return 1;
}

static void fe_potential(FE2D *fe, int element, const double *coord, double *value)
{
    VEC3 point = {0};
    for (int k = 0; k < 3; k++) {
        point[0] += coord[k] * fe->x[fe->vertex[element][k]];
        point[1] += coord[k] * fe->y[fe->vertex[element][k]];
    }
    potential(point, value);
}

static FE2D *copy_to_fe(GENMESH2D *mesh)
{
    FE2D *fe = ZOLPA(Fe2d, "new-instance")("potential");
    ZOLPA(fe, "list-alloc")(ROW * ROW, MACROS << LEVELS);
    g_mem_free(fe->z, fe->max_number_of_points * (long)sizeof(double));
    fe->z = NULL; /* it lies in the plane */
    g_traverse_mesh2d(mesh, NULL, MESH_LEAVES, LEVELS, NULL, NULL, add_triangle, NULL, fe,
                      FILL_ALL);
    ZOLPA(fe, "identify-nbs-send")();
    fe->dimension_of_value = 1;
    fe->polynomial_order = 2;
    fe->f = fe_potential;
    return fe;
}

/* ---- the colour bar of a display is found by the function of its method */

void *genmesh2d_isoline_disp(void), *hpmesh2d_isoline_disp(void), *hpmesh2d_pdegfine_disp(void),
    *fe2d_isoline_disp(void);

static void set_up_bar(void *(*display)(void), const char *title, double min, double max)
{
    COLORBAR *bar = ZOLPA(Colorbar, "get-stdcolorbar")(display, title);
    ZOLPA(bar, "setup") /* in the corner that the domain leaves free */
    (CB_MIN_MAX, min, max, CB_MODULE, &CbmHsv, CB_LINE_DISTANCE, 0.05, CB_POSITION, 0.3, -0.75, 0.9,
     CB_SIZE, 0.1, 0.5, CB_END);
}

int main(int argc, char **argv)
{
    const char *kind = argc > 1 ? argv[1] : "hierarchy";
    const int is_hp = strcmp(kind, "hp") == 0, is_fe = strcmp(kind, "fe") == 0;
    if (is_hp) coarseness = 0.8;
    GENMESH2D *mesh = describe_mesh(is_hp ? HPMesh2d : HMesh2d);

    SCENE *scene = ZOLPA(Scene, "new-instance")("corner singularity");
    ZOLPA(scene, "set-object")(is_fe ? (void *)copy_to_fe(mesh) : mesh);
    ZOLPA(scene, "set-method")(argc > 2 ? argv[2] : "isoline-disp");
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return EXIT_FAILURE;
    set_up_bar(is_fe   ? fe2d_isoline_disp
               : is_hp ? hpmesh2d_isoline_disp
                       : genmesh2d_isoline_disp,
               "u", 0, 1.05);
    if (is_hp) set_up_bar(hpmesh2d_pdegfine_disp, "degree", 0.5, 4.5);
    if (!is_fe) g_project_use("uif-m2", 0); /* the panels for the functions and the level */
    return ZOLPA(manager, "handle")(scene) ? EXIT_SUCCESS : EXIT_FAILURE;
}
