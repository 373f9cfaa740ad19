/* Three objects in one picture, each in a scene of its own: a shaded torus, a wire frame, and a
 * knot drawn as a pipe. The rulers of the pipe appear in the control window and change the picture.
 */
#include <math.h>

#include <zolpa.h>

enum { AROUND = 60, ACROSS = 30 };

static int corner(int i, int j)
{
    return i % AROUND * ACROSS + j % ACROSS;
}

static TRIANG2D *new_torus(double radius, double thickness)
{
    TRIANG2D *torus = ZOLPA(Triang2d, "new-instance")("torus");
    ZOLPA(torus, "list-alloc")(AROUND * ACROSS, 2 * AROUND * ACROSS);
    for (int i = 0; i < AROUND; i++)
        for (int j = 0; j < ACROSS; j++) {
            double u = 2 * M_PI * i / AROUND, v = 2 * M_PI * j / ACROSS;
            int point = torus->number_of_points++;
            torus->x[point] = (radius + thickness * cos(v)) * cos(u);
            torus->y[point] = (radius + thickness * cos(v)) * sin(u);
            torus->z[point] = thickness * sin(v);
            for (int k = 0; k < 2; k++) {
                int *triangle = torus->vertex[torus->number_of_elements++];
                triangle[0] = k ? corner(i + 1, j) : corner(i, j);
                triangle[1] = k ? corner(i + 1, j + 1) : corner(i + 1, j);
                triangle[2] = corner(i, j + 1);
            }
        }
    ZOLPA(torus, "identify-nbs-send")(); /* so that the wire frame has each edge once */
    return torus;
}

static TRIANG1D *new_knot(double size)
{
    enum { POINTS = 160 };
    TRIANG1D *knot = ZOLPA(Triang1d, "new-instance")("knot");
    ZOLPA(knot, "list-alloc")(POINTS + 1);
    for (int i = 0; i <= POINTS; i++) {
        double t = 2 * M_PI * i / POINTS;
        knot->x[i] = size * (sin(t) + 2 * sin(2 * t));
        knot->y[i] = size * (cos(t) - 2 * cos(2 * t));
        knot->z[i] = -size * sin(3 * t);
    }
    knot->number_of_points = POINTS + 1;
    return knot;
}

/* A scene with its own place and colour, in front of the scenes that are there. */
static SCENE *add_scene(SCENE *next, void *object, double x, double y, const VEC3 color, int mode)
{
    SCENE *scene = ZOLPA(Scene, "new-instance")("scene");
    ZOLPA(scene, "set-object")(object);
    if (next) ZOLPA(scene, "set-next")(next);
    scene->matrix[0][3] = x;
    scene->matrix[1][3] = y;
    scene->matrix_flag = G_MATRIX_MODEL;
    ZOLPA(scene, "store-suprop")(); /* the material of the device, in another colour */
    for (int i = 0; i < 3; i++) {
        scene->suprop->suprop_dev.ambient[i] = 0.4 * color[i];
        scene->suprop->suprop_dev.diffuse[i] = scene->suprop->line_color[i] = color[i];
    }
    scene->suprop->grid_patch = mode;
    scene->suprop->enable |= SUPROP_LINE_COLOR;
    return scene;
}

int main(void)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager || !manager->graphic) return 1;
    TRIANG2D *torus = new_torus(0.3, 0.12);
    SCENE *scenes = add_scene(NULL, new_knot(0.12), 0.45, -0.45, (VEC3){0.9, 0.7, 0.2}, G_PATCH);
    scenes = add_scene(scenes, torus, 0.45, 0.45, (VEC3){0.3, 0.9, 0.4}, G_GRID);
    scenes = add_scene(scenes, torus, -0.45, 0, (VEC3){0.9, 0.2, 0.2}, G_PATCH);

    double tilt[4] = {1, 0, 0, -0.8};
    MATRIX44 view;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, view, tilt);
    manager->graphic->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    ZOLPA(manager, "handle")(scenes); /* until the user presses "exit" */
    return 0;
}
