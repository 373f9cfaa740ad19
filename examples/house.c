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
    manager->graphic->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    ZOLPA(manager->graphic, "set-glbl-gr-ptch")(G_PATCH);

    /* A project puts its object into the first empty scene of those on show. */
    SCENE *scene = ZOLPA(Scene, "new-instance")("garden");
    ZOLPA(manager, "set-current-object")(scene);
    g_project_add("house");
    g_maintime = argc > 1 ? atof(argv[1]) : 0.5;
    if (g_main_time_ruler) ZOLPA(g_main_time_ruler, "update")();
    ZOLPA(scene, "syncronize")(g_maintime);

    ZOLPA(manager, "handle")(scene); /* until the user presses "exit" */
    return 0;
}
