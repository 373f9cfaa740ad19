/* Writes objects that refer to each other to a packed file, for read_graph.c. */
#include <math.h>
#include <stdio.h>

#include "graph.h"

/* A class that only this program has. */
typedef struct TORUS_KNOT {
    CURVE_FIELDS
    int turns, windings;
} TORUS_KNOT;

static void *torus_knot_xdr(XDR *xdrs)
{
    TORUS_KNOT *self = start_method(2);
    int version = 1;
    int done = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
               xdr_int(xdrs, &self->turns) && xdr_int(xdrs, &self->windings);
    end_method(done ? self : NULL);
    return done ? self : NULL;
}

static TORUS_KNOT *new_knot(CLASS *isa, const char *name, int turns, int windings, int number)
{
    TORUS_KNOT *knot = ZOLPA(isa, "new-instance")(name);
    knot->turns = turns;
    knot->windings = windings;
    knot->number = number;
    knot->points = vec3_alloc(number);
    for (int i = 0; i < number; i++) {
        double t = 2 * acos(-1) * i / number, radius = 2 + cos(windings * t);
        knot->points[i][0] = radius * cos(turns * t);
        knot->points[i][1] = radius * sin(turns * t);
        knot->points[i][2] = sin(windings * t);
    }
    return knot;
}

int main(int argc, char **argv)
{
    const char *path = argc > 1 ? argv[1] : "graph.gr";
    make_classes();
    CLASS *Torus_Knot = ZOLPA(Curve, "new-class")("Torus_Knot", (int)sizeof(TORUS_KNOT));
    ZOLPA(Torus_Knot, "add-method")("xdr", torus_knot_xdr);

    /* Two pendants that show the same curve and know each other. */
    PENDANT *left = ZOLPA(Pendant, "new-instance")("left");
    PENDANT *right = ZOLPA(Pendant, "new-instance")("right");
    left->curve = right->curve = (CURVE *)new_knot(Torus_Knot, "trefoil", 2, 3, 1000);
    left->neighbour = right;
    right->neighbour = left;
    print(left);
    print(right);

    XDR *file = g_xdr_open_file(path, omWrite | omPacked);
    int written = file && g_xdr_instance(file, &left);
    if (file) written = g_xdr_close_file(file) && written;
    printf(written ? "written to %s\n" : "%s could not be written\n", path);
    return !written;
}
