/* Reads what write_graph.c wrote. This program has no class for knots: the curves in them come back
 * all the same. */
#include <stdio.h>

#include "graph.h"

int main(int argc, char **argv)
{
    const char *path = argc > 1 ? argv[1] : "graph.gr";
    make_classes();
    PENDANT *left = NULL;
    XDR *file = g_xdr_open_file(path, omRead);
    int done = file && g_xdr_instance_of(file, &left, Pendant);
    if (file) done = g_xdr_close_file(file) && done;
    if (!done || !left) {
        printf("%s could not be read\n", path);
        return 1;
    }
    print(left);
    print(left->neighbour);
    int same = left->curve == left->neighbour->curve && left->neighbour->neighbour == left;
    printf(same ? "Both show one and the same curve.\n" : "The sharing is lost.\n");
    return !same;
}
