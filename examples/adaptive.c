/* Adaptive meshes: a square and a cube are refined towards the surface of a moving ball, and
 * coarsened behind it. Move the ruler "time", or press "play".
 *
 * The square is coloured by its levels. The ball rolls along a face of the cube, of which the
 * boundary is shown. */
#include <math.h>
#include <string.h>

#include <zolpa.h>

enum { SQUARE_LEVELS = 12, CUBE_LEVELS = 16 };

static double phase; /* the ball goes round once while this runs from 0 to 1 */
static ADAPT2D *square;
static ADAPT3D *cube;

/* Whether the ball's surface may pass through the simplex with these corners. */
static int meets_surface(const TRIANG1D *mesh, const int *corner, int corners)
{
    const double radius = 0.16, height = corners == 4 ? 0.4 : 0;
    const VEC3 ball = {0.17 * cos(2 * M_PI * phase), 0.17 * sin(2 * M_PI * phase), height};
    VEC3 centre = {0, 0, 0};
    for (int k = 0; k < corners; k++) {
        centre[0] += mesh->x[corner[k]] / corners;
        centre[1] += mesh->y[corner[k]] / corners;
        centre[2] += mesh->z[corner[k]] / corners;
    }
    double size = 0;
    for (int k = 0; k < corners; k++) {
        const VEC3 point = {mesh->x[corner[k]], mesh->y[corner[k]], mesh->z[corner[k]]};
        size = fmax(size, g_vec3_dist(point, centre));
    }
    return fabs(g_vec3_dist(centre, ball) - radius) < 0.8 * size;
}

static int level_of(const REFINE3D *record)
{
    int level = 0;
    for (int face = 0; face < 4; face++)
        if (record->face_level[face] > level) level = record->face_level[face];
    return level;
}

/* Each pass takes one level away, or adds one. */
static void adapt_square(int flag)
{
    for (int e = 0; e < square->number_of_elements; e++) {
        const int near = meets_surface((TRIANG1D *)square, square->vertex[e], 3);
        const int marked =
            flag == G_REFINE ? near && square->refine[e].level < SQUARE_LEVELS : !near;
        square->refine[e].flag = marked ? flag : 0;
    }
    if (flag == G_REFINE)
        ZOLPA(square, "refine-local")();
    else
        ZOLPA(square, "coarsen-local")();
}

static void adapt_cube(int flag)
{
    for (int e = 0; e < cube->number_of_elements; e++) {
        const int near = meets_surface((TRIANG1D *)cube, cube->vertex[e], 4);
        if (flag == G_COARSEN)
            cube->refine[e].flag = near ? G_NO_COARSEN : G_COARSEN;
        else
            cube->refine[e].flag = near && level_of(&cube->refine[e]) < CUBE_LEVELS ? G_REFINE : 0;
    }
    if (flag == G_REFINE)
        ZOLPA(cube, "refine-local")();
    else
        ZOLPA(cube, "coarse-local")();
}

/* ---- the two meshes, as coarse as they can be */

static void put_corners(TRIANG1D *mesh, int count)
{
    for (int i = 0; i < count; i++) {
        mesh->x[i] = i & 1 ? 0.4 : -0.4;
        mesh->y[i] = i & 2 ? 0.4 : -0.4;
        mesh->z[i] = count == 4 ? 0 : i & 4 ? 0.4 : -0.4;
    }
    mesh->number_of_points = count;
}

static void make_meshes(void)
{
    static const INT3 triangles[] = {{0, 1, 3}, {0, 3, 2}};
    square = ZOLPA(Adapt2d, "new-instance")("square");
    ZOLPA(square, "list-alloc")(4, 2);
    put_corners((TRIANG1D *)square, 4);
    memcpy(square->vertex, triangles, sizeof triangles);
    square->number_of_elements = 2;
    ZOLPA(square, "identify-nbs-send")();

    static const INT4 tetrahedra[] = {{0, 1, 3, 7}, {0, 3, 2, 7}, {0, 2, 6, 7},
                                      {0, 6, 4, 7}, {0, 4, 5, 7}, {0, 5, 1, 7}};
    cube = ZOLPA(Adapt3d, "new-instance")("cube");
    ZOLPA(cube, "list-alloc")(8, 6);
    put_corners((TRIANG1D *)cube, 8);
    memcpy(cube->vertex, tetrahedra, sizeof tetrahedra);
    cube->number_of_elements = 6;
    ZOLPA(cube, "identify-nbs-send")();
    ZOLPA(cube, "refine-init")();
}

/* ---- a scene that keeps them up to date */

static void *view_changed(void)
{
    SCENE *self = start_method(2);
    for (int pass = 0; pass < CUBE_LEVELS; pass++) {
        adapt_square(G_COARSEN);
        adapt_cube(G_COARSEN);
    }
    for (int pass = 0; pass < CUBE_LEVELS; pass++) {
        adapt_square(G_REFINE);
        adapt_cube(G_REFINE);
    }
    end_method(self);
    return self;
}

/* One round in ten seconds, until the user presses "abort". */
static void *view_play(void)
{
    SCENE *self = start_method(2);
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    const double start = phase;
    const unsigned began = g_time_usec();
    ZOLPA(manager, "disable-menu")(&phase, 0.0, 1.0, dfDouble);
    while (ZOLPA(manager, "process-events")(NULL)) {
        phase = fmod(start + 1e-7 * (g_time_usec() - began), 1);
        ZOLPA(self, "changed")();
        ZOLPA(manager, "set-graphic-redraw")(1);
    }
    ZOLPA(manager, "enable-menu")();
    end_method(self);
    return self;
}

static void draw_as(SCENE *scene, int mode)
{
    scene->suprop = ZOLPA(Suprop, "new-instance")("mode");
    scene->suprop->enable = SUPROP_GRID_PATCH;
    scene->suprop->grid_patch = mode;
}

static SCENE *new_cube_scene(int mode)
{
    SCENE *scene = ZOLPA(Scene, "new-instance")("cube");
    ZOLPA(scene, "set-object")(cube);
    double turn[4] = {0.6, -0.8, 0, 0.5};
    g_build_transform_matrix(G_TRANSFORM_ROTATE, scene->matrix, turn);
    scene->matrix[0][3] = 0.42;
    scene->matrix[1][3] = -0.42;
    scene->matrix_flag = G_MATRIX_MODEL;
    draw_as(scene, mode);
    return scene;
}

static SCENE *new_view(void)
{
    CLASS *View = ZOLPA(Scene, "new-class")("View", (int)sizeof(SCENE));
    ZOLPA(View, "add-method")("changed", view_changed);
    ZOLPA(View, "add-method")("play", view_play);
    SCENE *view = ZOLPA(View, "new-instance")("square");
    ZOLPA(view, "set-object")(square);
    ZOLPA(view, "set-method")("deg-fine-disp");
    view->matrix[0][3] = -0.53;
    view->matrix[1][3] = 0.53;
    view->matrix_flag = G_MATRIX_MODEL;
    draw_as(view, G_GRID);

    SCENE *faces = new_cube_scene(G_PATCH);
    ZOLPA(view, "set-next")(faces);
    ZOLPA(faces, "set-next")(new_cube_scene(G_GRID));
    return view;
}

int main(void)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager || !manager->graphic) return 1;
    make_meshes();
    SCENE *view = new_view();
    ZOLPA(view, "changed")();
    int window[2] = {800, 800};
    manager->graphic->attribute(G_MODE_SET, G_RESOLUTION, window);

    /* clang-format off */
    ITEM *ruler = new_item(Ruler, I_Name, "time", I_Var, &phase, dfDouble,
                           I_MinMax, 0.0, 1.0, I_Offset, 0.0, I_Scale, 1.0, I_StepSize, 0.02,
                           I_Instance, view, I_Method, "changed", I_End);
    ITEM *play = new_item(Button, I_Name, "play", I_SideEffect, ruler, I_RSizeX, 1.0,
                          I_FillMode, mfSouthWest, I_Instance, view, I_Method, "play", I_End);
    /* clang-format on */
    ZOLPA(manager, "add-inter")(ruler);
    ZOLPA(manager, "add-inter")(play);
    ZOLPA(manager, "handle")(view);
    return 0;
}
