/* Starts with the project "house". The main time, on the page "manag", makes the tree grow.
 *
 *     house [TIME]
 */
#include <stdlib.h>
#include <zolpa.h>

int main(int argc, char **argv)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager || !manager->graphic) return 1;

    MATRIX44 view;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, view, (double[]){0.5, 1, 0.1, 0.55});
    for (int i = 0; i < 3; i++) /* smaller, so that there is room for the tree */
        for (int j = 0; j < 3; j++) view[i][j] *= 0.65;
    view[1][3] = -0.3;
    manager->graphic->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    ZOLPA(manager->graphic, "set-glbl-gr-ptch")(G_PATCH);
    LIGHTSOURCE_DEV sun = {G_LIGHT_DIRECTIONAL, 1, {1, 1, 1}, {0}, {0.3, 0.5, 1}, 0};
    manager->graphic->lightsource(G_MODE_SET, 2, &sun);
    g_ctl_set_lights(); /* the page "light" shows it, too */

    /* A project puts its object into the first empty scene of those on show. */
    SCENE *scene = ZOLPA(Scene, "new-instance")("garden");
    ZOLPA(manager, "set-current-object")(scene);
    g_project_add("house");
    g_maintime = argc > 1 ? atof(argv[1]) : 0.5;
    if (g_main_time_ruler) ZOLPA(g_main_time_ruler, "update")();
    ZOLPA(scene, "syncronize")(g_maintime);

    /* The local time follows the main time, as after a click on "E". */
    ITEM *local_time = ZOLPA(manager, "path-to-item")("/main/manag/local/time");
    ZOLPA(local_time, "set-effect")(1);

    ZOLPA(manager, "handle")(scene); /* until the user presses "exit" */
    return 0;
}
