/* A computed animation: a torus knot whose parameters come from a task file. Each parameter has a
 * ruler, and the real ones are curves over time, which the button "E" opens.
 *
 *     knot [directory of torus_knot.to, with a slash] */
#include <zolpa.h>

int main(int argc, char **argv)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager || !manager->graphic) return 1;
    g_project_use("time_object", 0); /* the panel for frames and files, and the time ruler */
    TIME_OBJECT *knot = ZOLPA(Time_Object, "new-instance")("torus_knot");
    if (!ZOLPA(knot, "read-data")(argc > 1 ? argv[1] : "examples/tasks/")) return 1;
    ZOLPA(manager, "handle")(knot);
    return 0;
}
