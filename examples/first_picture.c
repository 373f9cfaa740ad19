/* A soap film between two rings bends into a spiral staircase, and no distance on it changes.
 *
 * The film is the catenoid, the staircase the helicoid. Both are minimal surfaces, and so is all
 * that lies between them: the real part of
 *
 *     exp(-i a) (cosh w, w, -i sinh w)
 *
 * for complex numbers w and an angle a, 0 for the catenoid and 90 degrees for the helicoid. This
 * program stores the surface for some angles. The library finds all others, draws the surface
 * shaded and its triangles as a wire frame, and its menus let the user bend and turn it. */
#include <math.h>

#include <zolpa.h>

enum { ROWS = 30, COLUMNS = 60, STEPS = 72 };

static const double degree = 3.14159265358979323846 / 180;
static const double first_angle = 45;

/* ---- the surface */

static void add_triangle(TRIANG2D *surface, int a, int b, int c)
{
    int *corner = surface->vertex[surface->number_of_elements++];
    corner[0] = a;
    corner[1] = b;
    corner[2] = c;
}

/* The numbers w form a grid of equilateral triangles: every other row is shifted by half a side.
 * The surface keeps their angles. */
static TRIANG2D *new_surface(double angle)
{
    const double side = 360 * degree / COLUMNS, height = sqrt(0.75) * side;
    const double size = 0.26; /* the window shows what lies between -1 and 1 */
    TRIANG2D *surface = ZOLPA(Triang2d, "new-instance")("surface");
    ZOLPA(surface, "list-alloc")((ROWS + 1) * (COLUMNS + 2), 2 * ROWS * (COLUMNS + 1));
    for (int row = 0; row <= ROWS; row++)
        for (int column = 0; column <= COLUMNS + 1; column++) {
            int odd = row % 2, point = surface->number_of_points++, above = point + COLUMNS + 2;
            double place = fmin(fmax(column - 0.5 * odd, 0), COLUMNS); /* the ends are straight */
            COMPLEX w = {height * (row - ROWS / 2), side * (place - COLUMNS / 2)};
            surface->x[point] = size * g_crot(g_ccosh(w), -angle).re;
            surface->y[point] = size * g_crot(w, -angle).re;
            surface->z[point] = size * g_crot(g_csinh(w), -angle).im;

            if (row == ROWS || column > COLUMNS) continue;
            add_triangle(surface, point, point + 1, odd ? above : above + 1);
            add_triangle(surface, odd ? point + 1 : point, above + 1, above);
        }
    ZOLPA(surface, "identify-nbs-send")(); /* so that the wire frame has each edge once */
    return surface;
}

/* One full turn. The time of a step is its angle in degrees. */
static TIMESTEP *new_series(void)
{
    TIMESTEP *series = ZOLPA(TimeStep, "put")(new_surface(0), NULL, 0.0);
    for (int i = 1; i <= STEPS; i++) {
        double time = 360.0 * i / STEPS;
        ZOLPA(series, "put")(new_surface(time * degree), NULL, time);
    }
    return series;
}

/* ---- the picture */

/* mode is G_PATCH for a shaded surface and G_GRID for a wire frame. */
static TIMESCENE *new_scene(const char *name, TIMESTEP *series, int mode)
{
    TIMESCENE *scene = ZOLPA(TimeScene, "new-instance")(name);
    ZOLPA(scene, "set-dynamic")(series);
    scene->time = first_angle;
    scene->sync = 1; /* it follows the ruler for the local time */
    scene->suprop = ZOLPA(Suprop, "new-instance")(name);
    scene->suprop->enable = SUPROP_GRID_PATCH | SUPROP_LINE_COLOR;
    scene->suprop->grid_patch = mode;
    for (int i = 0; i < 3; i++) scene->suprop->line_color[i] = 0.35;
    return scene;
}

/* White paper, and a white surface in coloured light: the colour tells where it faces. */
static void set_light(GRAPHICDEVICE *dev)
{
    int window[2] = {760, 760};
    VEC3 white = {1, 1, 1};
    SUPROP_DEV material = {{0}, {0.9, 0.9, 0.9}, {0.9, 0.9, 0.9}, {0.35, 0.35, 0.35}, 60, 1};
    LIGHTSOURCE_DEV lights[4] = {
        {G_LIGHT_AMBIENT, 1, {0.1, 0.1, 0.1}, {0}, {0}, 0},
        {G_LIGHT_DIRECTIONAL, 1, {0.95, 0.55, 0.35}, {0}, {0.9, 0.7, 0.9}, 0},
        {G_LIGHT_DIRECTIONAL, 1, {0.25, 0.55, 0.95}, {0}, {-1, 0.2, 0.8}, 0},
        {G_LIGHT_DIRECTIONAL, 1, {0.25, 0.5, 0.3}, {0}, {0, -1, 0.5}, 0},
    };
    dev->attribute(G_MODE_SET, G_RESOLUTION, window);
    dev->attribute(G_MODE_SET, G_BACKGROUND_COLOR, white);
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &material);
    for (int i = 0; i < 4; i++) {
        if (i > 1) dev->generate_lightsource(G_LIGHT_DIRECTIONAL); /* the first two are there */
        dev->lightsource(G_MODE_SET, i + 1, &lights[i]);
    }
    g_ctl_set_lights(); /* the pages "light" and "surf" show them, too */
    g_ctl_set_surfaces();
}

/* Seen from behind and above. */
static void set_view(GRAPHICDEVICE *dev)
{
    double turn[4] = {0, 1, 0, -175 * degree}, tilt[4] = {1, 0, 0, 35 * degree};
    MATRIX44 rotation;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, rotation, turn);
    dev->transform(G_MODE_SET, G_MATRIX_VIEW, rotation);
    g_build_transform_matrix(G_TRANSFORM_ROTATE, rotation, tilt);
    dev->transform(G_TRANSFORM_LEFT, G_MATRIX_VIEW, rotation);
}

/* The menu's ruler for the local time shows the angle. It follows the main time, which the button
 * ">" plays from 0 to 1, with a picture for each step. */
static void set_time(MANAGER *manager)
{
    FUNCTION_BAR1D *ruler = ZOLPA(manager, "path-to-item")("/main/manag/local/time");
    ZOLPA(ruler, "set-scale")(360.0);
    ZOLPA(ruler, "set-print-format")("%.0f");
    ZOLPA(ruler->spline, "set-linear")(0.0, 360.0, 0.0, 1.0, 3, 10);
    g_maintime = first_angle / 360;
    ZOLPA(g_main_time_ruler, "update")();
    ZOLPA(ruler, "set-effect")(1);

    BAR1D *steps = ZOLPA(manager, "path-to-item")("/main/manag/animation/no-of-steps");
    g_bar1d_put_bar_value(steps, STEPS);
    ZOLPA(steps, "update")();
}

int main(void)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    set_light(manager->graphic);
    set_view(manager->graphic);
    set_time(manager);

    TIMESTEP *series = new_series();
    TIMESCENE *shaded = new_scene("shaded", series, G_PATCH);
    ZOLPA(shaded, "set-next")(new_scene("wires", series, G_GRID));
    ZOLPA(manager, "handle")(shaded); /* until the user presses "exit" */
    return 0;
}
