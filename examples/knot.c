/* A computed animation: a torus knot whose parameters come from a task file. Each parameter has a
 * ruler, and the real ones are curves over time, which the button "E" opens.
 *
 *     knot [directory of torus_knot.to, with a slash] */
#include <string.h>
#include <zolpa.h>

static SCENE *scene_of(void *object, SCENE *next)
{
    SCENE *scene = ZOLPA(Scene, "new-instance")(((INSTANCE *)object)->name);
    scene->object = object;
    scene->next_scene = next;
    return scene;
}

int main(int argc, char **argv)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager || !manager->graphic) return 1;
    g_project_use("time_object", 0); /* the panel for frames and files, and the time ruler */
    g_project_use("clock", 0);
    g_project_use("coordsys", 0);
    TIME_OBJECT *knot = ZOLPA(Time_Object, "new-instance")("torus_knot");
    if (!ZOLPA(knot, "read-data")(argc > 1 ? argv[1] : "examples/tasks/")) return 1;

    /* The clock stands in the lower left corner of the window. */
    CLOCK *clock = ZOLPA(Clock, "new-instance")("clock");
    clock->position[0] = clock->position[1] = -0.9;
    clock->time = 0;
    clock->width = 0.25;
    clock->height = 0.04;
    ZOLPA(Clock, "add-method")("new-coords", clock_new_coords);
    ZOLPA(clock, "new-coords")();

    COORDSYS *axes = ZOLPA(CoordSys, "new-instance")("axes");
    axes->radius = 0.4;
    axes->arrow_size = 3;
    axes->arrow_distance = 7;
    for (int i = 0; i < 3; i++) strcpy(axes->formats[i], " %g");

    /* The times of the knot and of the clock follow the main time, which ">" plays. */
    ITEM *local_time = ZOLPA(manager, "path-to-item")("/main/manag/local/time");
    ZOLPA(local_time, "set-effect")(1);

    MATRIX44 view;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, view, (double[]){-1, 0.4, 0.3, 0.9});
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) view[i][j] *= 0.8;
    manager->graphic->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    ZOLPA(manager, "handle")(scene_of(knot, scene_of(axes, scene_of(clock, NULL))));
    return 0;
}
