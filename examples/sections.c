/* Looking into a solid: the potential of two charges in a cube. The cube is cut open, the cut shows
 * the potential with its isolines, and a level surface stands out of it.
 *
 * The key o in the control window opens the panels: drag "distance" to move the plane through the
 * cube. The buttons of the project "clipping" choose other planes. With the name of a display
 * method as its argument the program shows the cube with that one alone. */
#include <math.h>
#include <string.h>
#include <zolpa.h>

enum { SIDE = 19 };

/* The potential, or the three components of its gradient. */
static void add_charge(const VEC3 p, const VEC3 centre, double charge, int dimension, double *value)
{
    double square = 0.03;
    for (int i = 0; i < 3; i++) square += (p[i] - centre[i]) * (p[i] - centre[i]);
    if (dimension == 1)
        *value += charge / sqrt(square);
    else
        for (int i = 0; i < 3; i++) value[i] += charge * (centre[i] - p[i]) / pow(square, 1.5);
}

/* The library asks for values by a tetrahedron and barycentric coordinates in it. */
static void evaluate(FE3D *cube, int element, const double *coord, double *value)
{
    static const VEC3 first = {-0.25, -0.1, 0.1}, second = {0.27, 0.15, -0.02};
    VEC3 p = {0, 0, 0};
    for (int k = 0; k < 4; k++) {
        const int corner = cube->vertex[element][k];
        p[0] += coord[k] * cube->x[corner];
        p[1] += coord[k] * cube->y[corner];
        p[2] += coord[k] * cube->z[corner];
    }
    for (int i = 0; i < cube->dimension_of_value; i++) value[i] = 0;
    add_charge(p, first, 0.13, cube->dimension_of_value, value);
    add_charge(p, second, 0.1, cube->dimension_of_value, value);
}

static FE3D *make_cube(int dimension)
{
    double at[SIDE];
    for (int i = 0; i < SIDE; i++) at[i] = 1.2 * i / (SIDE - 1) - 0.6;
    FE3D *cube = ZOLPA(Fe3d, "make6")(at, at, at, SIDE, SIDE, SIDE, NULL, dimension, "cube");
    cube->f = evaluate;
    cube->polynomial_order = 2; /* more than linear: it pays to look inside the tetrahedra */
    g_level_ref_degree = 2;
    g_ref_degree = 1;
    return cube;
}

static SCENE *make_scene(const char *name, FE3D *cube, const char *method)
{
    SCENE *scene = ZOLPA(Scene, "new-instance")(name);
    ZOLPA(scene, "set-object")(cube);
    ZOLPA(scene, "set-method")(method);
    return scene;
}

/* A display method of our own: the level surface that just joins the two charges. */
static void *fe3d_bond_disp(void)
{
    FE3D *self = start_method(2);
    if (self) ZOLPA(self, "level")(NULL, 0.64);
    end_method(self);
    return self;
}

int main(int argc, char **argv)
{
    const char *method = argc > 1 ? argv[1] : "clip-iso-select-disp";
    const int shows_field = strstr(method, "vect") || strstr(method, "in-out");
    FE3D *cube = make_cube(shows_field ? 3 : 1);
    SCENE *scene = make_scene("cut", cube, method);
    if (argc == 1) {
        ZOLPA(Fe3d, "add-method")("bond-disp", fe3d_bond_disp);
        SCENE *bond = make_scene("bond", cube, "bond-disp");
        ZOLPA(scene, "set-next")(bond);
        ZOLPA(bond, "delete")();
    }

    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    /* The plane, the scales of the isolines, and the distance and length of the arrows. */
    ZOLPA(manager, "set-clip-parm")(0.0, 0.0, -1.0, -0.03, 0.5, 0.0, 0.0, log(0.07), 0.06);
    g_project_use("clipping", 1);

    GRAPHICDEVICE *device = ZOLPA(GraphicDevice, "get-stddev")();
    MATRIX44 view = {
        {0.87, -0.5, 0, 0}, {0.32, 0.56, 0.77, 0}, {-0.38, -0.66, 0.64, 0}, {0, 0, 0, 1}};
    device->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    ZOLPA(device, "set-grid-patch")(G_PATCH);

    ZOLPA(manager, "handle")(scene);
    ZOLPA(scene, "delete")();
    ZOLPA(cube, "delete")();
    return 0;
}
