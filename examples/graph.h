/* The classes that write_graph.c and read_graph.c share: a curve in space, and a pendant that shows
 * one and hangs next to another pendant. */
#ifndef GRAPH_H
#define GRAPH_H

#include <rpc/xdr.h>
#include <zolpa.h>

#define CURVE_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    int number;                                                                                    \
    VEC3 *points;

typedef struct CURVE {
    CURVE_FIELDS
} CURVE;

typedef struct PENDANT {
    INSTANCE_FIELDS
    CURVE *curve;
    struct PENDANT *neighbour;
} PENDANT;

static CLASS *Curve, *Pendant;

/* One method writes and reads: the stream knows the direction. */
static void *curve_xdr(XDR *xdrs)
{
    CURVE *self = start_method(2);
    int version = 1, number = self->number;
    int done = g_xdr_version(xdrs, &version) && xdr_int(xdrs, &number) &&
               g_xdr_array(xdrs, &self->points, number, number, "VEC3");
    if (done) self->number = number;
    end_method(done ? self : NULL);
    return done ? self : NULL;
}

static void *pendant_xdr(XDR *xdrs)
{
    PENDANT *self = start_method(2);
    int version = 1;
    int done = g_xdr_version(xdrs, &version) && g_xdr_instance_of(xdrs, &self->curve, Curve) &&
               g_xdr_instance_of(xdrs, &self->neighbour, Pendant);
    end_method(done ? self : NULL);
    return done ? self : NULL;
}

static void make_classes(void)
{
    Curve = ZOLPA(Root, "new-class")("Curve", (int)sizeof(CURVE));
    ZOLPA(Curve, "add-method")("xdr", curve_xdr);
    Pendant = ZOLPA(Root, "new-class")("Pendant", (int)sizeof(PENDANT));
    ZOLPA(Pendant, "add-method")("xdr", pendant_xdr);
}

static void print(const PENDANT *pendant)
{
    const CURVE *curve = pendant->curve;
    const double *last = curve->points[curve->number - 1];
    printf(
        "%s shows the %s \"%s\" with %d points, the last at (%g, %g, %g), and hangs next to %s\n",
        pendant->name, curve->isa->name, curve->name, curve->number, last[0], last[1], last[2],
        pendant->neighbour->name);
}

#endif
