/* A soap film between two rings bends into a spiral staircase, and no distance on it changes.
 *
 * The film is the catenoid, the staircase the helicoid. Both are minimal surfaces, and so is all
 * that lies between them: the real part of
 *
 *     exp(-i a) (cosh w, w, -i sinh w)
 *
 * for complex numbers w and an angle a, 0 for the catenoid and 90 degrees for the helicoid. This
 * program stores the surface for some angles. The library finds all others, draws the surface
 * shaded and its triangles as a wire frame, and lets the user bend and turn it. */
#include <math.h>

#include <zolpa.h>

enum { ROWS = 30, COLUMNS = 60, STEPS = 72 };

static const double degree = 3.14159265358979323846 / 180;

/* What the panel shows and changes, in degrees. */
static double bend = 45, turn = -175, tilt = 35;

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
    scene->sync = 1; /* its time is set by "syncronize" */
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
}

/* ---- what the user does: messages to the view, the scene that contains the two others */

static void *view_changed(void)
{
    SCENE *self = start_method(2);
    double turn_axis[4] = {0, 1, 0, turn * degree}, tilt_axis[4] = {1, 0, 0, tilt * degree};
    MATRIX44 turned, tilted;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, turned, turn_axis);
    g_build_transform_matrix(G_TRANSFORM_ROTATE, tilted, tilt_axis);
    g_matrix44_mult(self->matrix, tilted, turned);
    ZOLPA(self, "syncronize")(bend);
    end_method(self);
    return self;
}

/* Without the shaded surface only the wire frame is left. */
static void *view_set_look(int shaded)
{
    SCENE *self = start_method(2);
    ZOLPA(self->object, "set-method")(shaded ? "display" : "no-display");
    end_method(self);
    return self;
}

/* Bends the surface by 40 degrees in a second, until the user presses "abort". */
static void *view_play(void)
{
    SCENE *self = start_method(2);
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    double start = bend;
    unsigned began = g_time_usec();
    ZOLPA(manager, "disable-menu")(&bend, 0.0, 360.0, dfDouble);
    while (ZOLPA(manager, "process-events")(NULL)) {
        bend = fmod(start + 40e-6 * (g_time_usec() - began), 360);
        ZOLPA(self, "changed")();
        ZOLPA(manager, "set-graphic-redraw")(1);
    }
    ZOLPA(manager, "enable-menu")();
    end_method(self);
    return self;
}

static SCENE *new_view(TIMESCENE *scenes)
{
    CLASS *View = ZOLPA(Scene, "new-class")("View", (int)sizeof(SCENE));
    ZOLPA(View, "add-method")("changed", view_changed);
    ZOLPA(View, "add-method")("set-look", view_set_look);
    ZOLPA(View, "add-method")("play", view_play);
    SCENE *view = ZOLPA(View, "new-instance")("view");
    ZOLPA(view, "set-object")(scenes);
    view->matrix_flag = G_MATRIX_MODEL;
    ZOLPA(view, "changed")();
    return view;
}

/* ---- the panel */

/* clang-format off */
static ITEM *new_ruler(const char *name, double *degrees, double min, double max, SCENE *view)
{
    return new_item(Ruler, I_Name, name,
                    I_Size, MENU_MAX_SIZE, 1.0, I_FillMode, mfNorthWest,
                    I_Var, degrees, dfDouble, I_PrintFormat, "%.0f",
                    I_MinMax, min, max, I_Offset, min, I_Scale, max - min, I_StepSize, 5.0,
                    I_Instance, view, I_Method, "changed", I_End);
}

static GROUP *new_panel(SCENE *view)
{
    static const BUTTON_LABEL looks[] = {{1, "shaded"}, {0, "wire frame"}, {0, NULL}};
    ITEM *bend_ruler = new_ruler("bend", &bend, 0, 360, view);
    ITEM *turn_ruler = new_ruler("turn", &turn, -180, 180, view);
    ITEM *tilt_ruler = new_ruler("tilt", &tilt, -90, 90, view);
    ITEM *look = new_item(Cycle_Button, I_Name, "look", I_LabelList, looks,
                          I_RSizeX, 0.5, I_SizeY, 1.0, I_FillMode, mfNorthWest,
                          I_Instance, view, I_Method, "set-look", I_End);
    ITEM *play = new_item(Button, I_Name, "play", I_SideEffect, bend_ruler,
                          I_RSizeX, 0.5, I_SizeY, 1.0, I_FillMode, mfNorthWest,
                          I_Instance, view, I_Method, "play", I_End);
    return new_item(Group, I_Name, "Minimal surface", I_Border, bfBorder | bfTitle,
                    I_Size, MENU_MAX_SIZE, 5.25, I_FillMode, mfNorthWest,
                    I_Item, bend_ruler, I_Item, turn_ruler, I_Item, tilt_ruler,
                    I_Item, look, I_Item, play, I_End);
}
/* clang-format on */

int main(void)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    set_light(manager->graphic);

    TIMESTEP *series = new_series();
    TIMESCENE *shaded = new_scene("shaded", series, G_PATCH);
    TIMESCENE *wires = new_scene("wires", series, G_GRID);
    ZOLPA(shaded, "set-next")(wires);
    SCENE *view = new_view(shaded);

    ZOLPA(manager, "add-inter")(new_panel(view));
    ZOLPA(manager, "handle")(view); /* until the user presses "exit" */
    return 0;
}
