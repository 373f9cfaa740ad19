/* A complete application without a widget of its own: the standard menus turn, light, browse,
 * animate and save whatever the manager is handed.
 *
 *     viewer            a torus, a shell and a wave
 *     viewer FILE.gr    what "write gr" has stored */
#include <math.h>
#include <stdio.h>

#include <zolpa.h>

enum { CELLS = 64, WAVE_STEPS = 16 };

static const double full_turn = 6.28318530717958647692;

/* The point of a surface for u and v from 0 to 1, at a time from 0 to 1. */
typedef void SHAPE(double u, double v, double time, VEC3 point);

static void torus(double u, double v, double time, VEC3 point)
{
    (void)time;
    double radius = 0.3 + 0.12 * cos(full_turn * v);
    point[0] = radius * cos(full_turn * u);
    point[1] = radius * sin(full_turn * u);
    point[2] = 0.12 * sin(full_turn * v);
}

static void shell(double u, double v, double time, VEC3 point)
{
    (void)time;
    double tube = 0.16 * u, radius = tube * (1.2 + cos(full_turn * v));
    point[0] = radius * cos(2 * full_turn * u);
    point[1] = 0.4 - 0.6 * u - tube * sin(full_turn * v);
    point[2] = radius * sin(2 * full_turn * u);
}

static void wave(double u, double v, double time, VEC3 point)
{
    double r = hypot(u - 0.5, v - 0.5);
    point[0] = 1.3 * (u - 0.5);
    point[2] = 0.9 * (0.5 - v);
    point[1] = 0.2 * exp(-8 * r * r) * cos(full_turn * (3 * r - time)) - 0.5 * point[2];
}

static TRIANG2D *new_surface(const char *name, SHAPE *shape, double time)
{
    TRIANG2D *surface = ZOLPA(Triang2d, "new-instance")(name);
    ZOLPA(surface, "list-alloc")((CELLS + 1) * (CELLS + 1), 2 * CELLS * CELLS);
    for (int row = 0; row <= CELLS; row++)
        for (int column = 0; column <= CELLS; column++) {
            int here = surface->number_of_points++, above = here + CELLS + 1;
            VEC3 point;
            shape((double)column / CELLS, (double)row / CELLS, time, point);
            surface->x[here] = point[0];
            surface->y[here] = point[1];
            surface->z[here] = point[2];
            if (row == CELLS || column == CELLS) continue;
            const int corners[6] = {here, here + 1, above + 1, here, above + 1, above};
            for (int i = 0; i < 6; i++)
                surface->vertex[surface->number_of_elements + i / 3][i % 3] = corners[i];
            surface->number_of_elements += 2;
        }
    ZOLPA(surface, "identify-nbs-send")();
    return surface;
}

static void *placed(SCENE *scene, double x, double y)
{
    scene->matrix_flag = G_MATRIX_MODEL;
    scene->matrix[0][3] = x;
    scene->matrix[1][3] = y;
    return scene;
}

static SCENE *new_scene(const char *name, SHAPE *shape, double x, double y)
{
    SCENE *scene = ZOLPA(Scene, "new-instance")(name);
    scene->object = (INSTANCE *)new_surface(name, shape, 0);
    return placed(scene, x, y);
}

static SCENE *new_wave_scene(double x, double y)
{
    TIMESTEP *series = ZOLPA(TimeStep, "put")(new_surface("wave", wave, 0), NULL, 0.0);
    for (int i = 1; i <= WAVE_STEPS; i++) {
        double time = (double)i / WAVE_STEPS;
        ZOLPA(series, "put")(new_surface("wave", wave, time), NULL, time);
    }
    TIMESCENE *scene = ZOLPA(TimeScene, "new-instance")("wave");
    scene->dynamic = (INSTANCE *)series;
    return placed((SCENE *)scene, x, y);
}

static INSTANCE *new_scenes(void)
{
    SCENE *first = new_scene("torus", torus, -0.45, 0.45);
    first->next_scene = new_scene("shell", shell, 0.45, 0.45);
    first->next_scene->next_scene = new_wave_scene(0, -0.45);
    return (INSTANCE *)first;
}

static INSTANCE *read_object(const char *path)
{
    INSTANCE *object = NULL;
    XDR *file = g_xdr_open_file(path, omRead | omPacked);
    if (!file) return NULL;
    int complete = g_xdr_instance(file, &object);
    return g_xdr_close_file(file) && complete ? object : NULL;
}

int main(int argc, char **argv)
{
    INSTANCE *object = argc > 1 ? read_object(argv[1]) : new_scenes();
    if (!object) {
        fprintf(stderr, "viewer: %s is no geometry file\n", argv[1]);
        return 1;
    }
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    return manager && ZOLPA(manager, "handle")(object) ? 0 : 1;
}
