/* The solution of a partial differential equation: values at the points of a triangle mesh, shown
 * by colours and isolines with a colour bar. A membrane over an L-shaped frame hangs under its
 * weight: -laplace u = 1, and u = 0 on the frame.
 *
 *     poisson          opens the windows
 *     poisson FILE     writes FILE.eps instead, and needs no display */
#include <stdio.h>
#include <string.h>

#include <zolpa.h>

/* ---- the solver, with arrays of its own */

enum { N = 48, POINTS = (N + 1) * (N + 1), TRIANGLES = 2 * N * N };

static const double width = 1.6;
static double x[POINTS], y[POINTS], u[POINTS];
static int corner[TRIANGLES][3], points, triangles;
static int number[N + 1][N + 1]; /* of the point in a column and row; -1 beyond the frame */

static int is_free(int i, int j)
{
    return i > 0 && j > 0 && i < N && j < N && (i < N / 2 || j < N / 2);
}

static void add_triangle(int a, int b, int c)
{
    memcpy(corner[triangles++], (int[]){a, b, c}, sizeof *corner);
}

static void make_mesh(void)
{
    for (int i = 0; i <= N; i++)
        for (int j = 0; j <= N; j++) {
            const int is_outside = i > N / 2 && j > N / 2;
            number[i][j] = is_outside ? -1 : points++;
            if (is_outside) continue;
            x[number[i][j]] = width * i / N - 0.65;
            y[number[i][j]] = width * j / N - 0.8;
            if (i == 0 || j == 0 || (i > N / 2 && j > N / 2)) continue;
            const int a = number[i - 1][j - 1], b = number[i][j - 1], d = number[i - 1][j];
            add_triangle(a, b, number[i][j]);
            add_triangle(a, number[i][j], d);
        }
}

static void solve(void)
{
    const double h = width / N;
    for (int sweep = 0; sweep < 4000; sweep++)
        for (int i = 1; i < N; i++)
            for (int j = 1; j < N; j++)
                if (is_free(i, j))
                    u[number[i][j]] = (u[number[i - 1][j]] + u[number[i + 1][j]] +
                                       u[number[i][j - 1]] + u[number[i][j + 1]] + h * h) /
                                      4;
}

/* ---- what the library gets */

static FE2D *new_function(void)
{
    FE2D *function = ZOLPA(Fe2d, "new-instance")("deflection");
    ZOLPA(function, "list-alloc")(points, triangles);
    memcpy(function->x, x, points * sizeof *x); /* z stays 0 */
    memcpy(function->y, y, points * sizeof *y);
    memcpy(function->vertex, corner, triangles * sizeof *corner);
    function->number_of_points = points;
    function->number_of_elements = triangles;
    ZOLPA(function, "identify-nbs-send")();

    function->dimension_of_value = 1;
    function->polynomial_order = 1;
    function->f = fe2d_function; /* linear between the values at the points, which are its data */
    function->size_of_data = points * (int)sizeof *u;
    function->data = g_mem_alloc(function->size_of_data);
    memcpy(function->data, u, function->size_of_data);
    return function;
}

/* Every display method gets a colour bar that is a copy of this one. */
static void set_up_colours(void)
{
    COLORBAR *bar = ZOLPA(Colorbar, "set-default-min-max")(0.0, 0.1, NULL, "u");
    ZOLPA(bar, "setup")
    (CB_MODULE, &CbmHsv, CB_LINE_DISTANCE, 0.1, CB_POSITION, -0.95, -0.8, 0.9, CB_SIZE, 0.08, 1.6,
     CB_RESOLUTION, 100, CB_END);
}

static int print(SCENE *scene, const char *name)
{
    /* What else would stand in ~/.zolparc. */
    ZOLPA(ZOLPA(ResourceDev, "get-stddev")(), "append-string")
    ("poisson", "GraphicPs = { eps = 1; use_colors = 1; gouraud = 1; patch_bounds = 0;"
                "              optimal_rotate = 0; }");
    GRAPHICDEVICE *paper = ZOLPA(GraphicPs, "new-instance")(name);
    if (!paper) return 0;
    ZOLPA(paper, "set-stddev")(); /* from now on everything is drawn there */
    ZOLPA(paper, "set-glbl-gr-ptch")(G_PATCH);
    ZOLPA(paper, "set-grid-patch")(G_PATCH);
    ZOLPA(scene, "display")();
    ZOLPA(Colorbar, "display-instances")();
    return paper->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, NULL) >= 0;
}

int main(int argc, char **argv)
{
    make_mesh();
    solve();
    g_batch_mode = argc > 1;
    set_up_colours();
    SCENE *scene = ZOLPA(Scene, "new-instance")("membrane");
    ZOLPA(scene, "set-object")(new_function());
    ZOLPA(scene, "set-method")("isoline-select-disp");
    if (argc > 1) return print(scene, argv[1]) ? 0 : 1;

    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    ZOLPA(manager, "handle")(scene);
    return 0;
}
