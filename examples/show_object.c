/* A client program as most are: it has an object of its own, tells how it is drawn, and hands it to
 * the manager. The user looks at it until he presses "exit". A panel of the program's own turns the
 * object, which takes a while and can be interrupted. */
#include <math.h>
#include <stdlib.h>

#include <zolpa.h>

enum { POINTS = 400, TURN_STEPS = 180 };

typedef struct KNOT {
    INSTANCE_FIELDS
    double angle; /* by which it is turned */
} KNOT;

static int curve(VEC3 point, void *data, int i)
{
    const KNOT *knot = data;
    double t = 2 * acos(-1) * i / (POINTS - 1), r = 0.45 + 0.18 * cos(3 * t);
    double x = r * cos(2 * t), z = 0.18 * sin(3 * t);
    point[0] = x * cos(knot->angle) + z * sin(knot->angle);
    point[1] = r * sin(2 * t);
    point[2] = z * cos(knot->angle) - x * sin(knot->angle);
    return 1;
}

/* The manager sends this message for every picture. */
static void *knot_display(void)
{
    KNOT *self = start_method(2);
    GRAPHICDEVICE *dev = ZOLPA(GraphicDevice, "get-stddev")();
    SUPROP_DEV gold = {{0}, {0.5, 0.35, 0.1}, {0.9, 0.65, 0.2}, {0.7, 0.7, 0.6}, 40, 1};
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &gold);
    g_draw_tube(self, POINTS, curve, 16, 0.07);
    end_method(self);
    return self;
}

/* A button sends this one. */
static void *knot_turn_send(void)
{
    KNOT *self = start_method(2);
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    int i = 0;
    ZOLPA(manager, "disable-menu")(&i, 0.0, (double)TURN_STEPS, dfInt);
    for (; i < TURN_STEPS && ZOLPA(manager, "process-events")(NULL); i++) {
        self->angle += 2 * acos(-1) / TURN_STEPS;
        ZOLPA(manager, "set-graphic-redraw")(1);
    }
    ZOLPA(manager, "enable-menu")();
    end_method(self);
    return self;
}

int main(void)
{
    CLASS *Knot = ZOLPA(TreeObject, "new-class")("Knot", (int)sizeof(KNOT));
    ZOLPA(Knot, "add-method")("display", knot_display);
    ZOLPA(Knot, "add-method")("turn-send", knot_turn_send);
    KNOT *knot = ZOLPA(Knot, "new-instance")("knot");

    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return EXIT_FAILURE;
    ZOLPA(manager, "add-inter")(ZOLPA(Button, "new-instance")("turn-send", knot, "turn"));
    return ZOLPA(manager, "handle")(knot) ? EXIT_SUCCESS : EXIT_FAILURE;
}
