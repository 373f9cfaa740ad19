/* Objects that depend on each other, and the tools that show it. A torus is built from two numbers,
 * and its shadow from the torus: move a ruler on the page "opts", and both follow before they are
 * drawn next.
 *
 * In the inode editor, click on the object's name to find another one, "torus" of the class
 * Triang2d for instance, and twice on a port to follow, disable or connect it anew. */
#include <math.h>

#include <zolpa.h>

enum { CELLS = 48, POINTS = (CELLS + 1) * (CELLS + 1) };

static const double full_turn = 6.28318530717958647692;

static double ingredient_value(void *object, const char *port)
{
    const G_DOUBLE *number = ZOLPA(object, "get-ingr")(port);
    return number ? number->value : 0;
}

static void *triang2d_build_torus(void)
{
    TRIANG2D *self = start_method(2);
    const double radius = ingredient_value(self, "radius");
    const double tube = ingredient_value(self, "tube");
    for (int i = 0; i < POINTS; i++) {
        const double u = full_turn * (i % (CELLS + 1)) / CELLS;
        const double v = full_turn * (i / (CELLS + 1)) / CELLS;
        self->x[i] = (radius + tube * cos(v)) * cos(u);
        self->y[i] = 0.3 + 0.6 * (radius + tube * cos(v)) * sin(u) - 0.8 * tube * sin(v);
        self->z[i] = 0.8 * (radius + tube * cos(v)) * sin(u) + 0.6 * tube * sin(v);
    }
    end_method(self);
    return self;
}

static void *triang2d_build_shadow(void)
{
    TRIANG2D *self = start_method(2);
    const TRIANG2D *solid = ZOLPA(self, "get-ingr")("solid");
    for (int i = 0; solid && i < POINTS && i < solid->number_of_points; i++) {
        self->x[i] = solid->x[i];
        self->y[i] = -0.6 + 0.3 * solid->z[i];
        self->z[i] = solid->z[i];
    }
    end_method(self);
    return self;
}

static void *g_double_changed(void)
{
    INSTANCE *self = start_method(2);
    if (self->inode) g_do_outdate_instance(self);
    end_method(self);
    return self;
}

static TRIANG2D *new_grid(const char *name, const char *update)
{
    TRIANG2D *grid = ZOLPA(Triang2d, "new-instance")(name);
    ZOLPA(grid, "list-alloc")(POINTS, 2 * CELLS * CELLS);
    grid->number_of_points = POINTS;
    for (int cell = 0; cell < CELLS * CELLS; cell++) {
        const int here = cell + cell / CELLS, above = here + CELLS + 1;
        const int corners[6] = {here, here + 1, above + 1, here, above + 1, above};
        for (int i = 0; i < 6; i++) grid->vertex[2 * cell + i / 3][i % 3] = corners[i];
    }
    grid->number_of_elements = 2 * CELLS * CELLS;
    ZOLPA(grid, "identify-nbs-send")();
    ZOLPA(grid, "add-update")(update);
    return grid;
}

static void add_number(MANAGER *manager, TRIANG2D *torus, const char *name, double value)
{
    G_DOUBLE *number = ZOLPA(G_Double, "new-instance")(name);
    number->value = value;
    ZOLPA(torus, "connect")(name, number, "torus");
    ZOLPA(manager, "add-inter")
    (new_item(Ruler, I_Name, name, I_Var, &number->value, dfDouble, I_MinMax, 0.0, 0.8, I_FillMode,
              mfNorthWest, I_Instance, number, I_Method, "changed", I_End));
}

static SCENE *new_scene(TRIANG2D *object, SCENE *next)
{
    SCENE *scene = ZOLPA(Scene, "new-instance")(object->name);
    scene->object = (INSTANCE *)object;
    scene->next_scene = next;
    return scene;
}

int main(void)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    ZOLPA(Triang2d, "add-method")("build-torus", triang2d_build_torus);
    ZOLPA(Triang2d, "add-method")("build-shadow", triang2d_build_shadow);
    ZOLPA(G_Double, "add-method")("changed", g_double_changed);

    TRIANG2D *torus = new_grid("torus", "build-torus"),
             *shadow = new_grid("shadow", "build-shadow");
    add_number(manager, torus, "radius", 0.5);
    add_number(manager, torus, "tube", 0.15);
    ZOLPA(shadow, "connect")("solid", torus, "shadow");

    g_project_add("scene-tree");
    g_project_add("item-edit");
    g_project_add("inode-edit");
    return ZOLPA(manager, "handle")(new_scene(torus, new_scene(shadow, NULL))) ? 0 : 1;
}
