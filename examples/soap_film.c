/* A soap film in a wire. It begins as a poor guess; the buttons on the page "opts" do the rest:
 *
 *     LU-step, CG-step    one step towards the least area; "config" sets several, and stores them
 *     refine all          bisects every triangle; take another step afterwards
 *     dual step           computes the conjugate surface, which "geometry displays" offers
 *     reflect             continues the film across the wire: mark an edge with the left button,
 *                         accept it with the right one, and leave with the middle one
 *     close               sews the reflected copies together
 *
 *     soap_film [rings]
 *
 * The wire is four edges of a regular tetrahedron, from which a triply periodic surface grows, or
 * a pair of rings, which span a catenoid. */
#include <math.h>
#include <string.h>
#include <zolpa.h>

static void span_quadrilateral(GEOM2D *grid)
{
    enum { side = 9 };
    const double h = 0.35;
    VEC3 corners[4] = {{-h, -h, -h}, {h, -h, h}, {h, h, -h}, {-h, h, h}};
    ZOLPA(grid, "build-quadr")(corners, side, side, 0, 0);
    for (int c = 0; c < 4; c++) /* their conjugates will be known to be planar */
        ((BND_CURVE *)grid->bnd_curve->entries[c])->restriction = BND_STRAIGHT;
    for (int i = 0; i < grid->number_of_points; i++) { /* somebody has blown into it */
        const double x = grid->x[i] / h, y = grid->y[i] / h;
        grid->z[i] += 0.5 * (1 - x * x) * (1 - y * y);
    }
}

static void span_rings(GEOM2D *grid)
{
    const double radius = 0.7, h = 0.4, turn = 8 * atan(1);
    VEC3 corners[4] = {{0, 0, -h}, {turn, 0, -h}, {turn, 0, h}, {0, 0, h}};
    ZOLPA(grid, "build-quadr")(corners, 33, 9, 0, 0);
    for (int i = 0; i < grid->number_of_points; i++) {
        grid->y[i] = radius * sin(grid->x[i]);
        grid->x[i] = radius * cos(grid->x[i]);
    }
    BND_CURVE **curves = (BND_CURVE **)grid->bnd_curve->entries;
    bnd_id(curves[3], curves[1], -1); /* the strip becomes a tube */
    for (int c = 0; c <= 2; c += 2) {
        const double circle[7] = {0, 0, c ? h : -h, 0, 0, 1, radius};
        curves[c]->restriction = BND_CIRCLE; /* new points of a refinement go onto it */
        curves[c]->restriction_size = 7;
        curves[c]->restriction_data = memcpy(double_alloc(7), circle, sizeof circle);
    }
    ZOLPA(grid, "sort-points-send")();
    ZOLPA(grid, "assign-bnd-send")();
}

int main(int argc, char **argv)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager || !manager->graphic) return 1;
    g_project_use("build", 1); /* the builders of grids */
    g_project_use("dual", 0);  /* the minimisers; it brings the panels of surfaces along */
    BUTTON *refine =
        new_item(Button, I_Name, "refine all", I_Method, "refine-global-send", I_SizeX, 4.0, I_End);
    ZOLPA(manager, "add-inter")(refine);

    SURFACE *film = ZOLPA(Surface, "new-instance")("film");
    film->num_of_frames = 1;
    film->task = G_TASK_GEOMETRY;
    if (!ZOLPA(film, "list-alloc")(0, 0)) return 1;
    GEOM2D *grid = ZOLPA(film->geometry->object, "get-frame-pre-obj")(0);
    if (argc > 1 && !strcmp(argv[1], "rings"))
        span_rings(grid);
    else
        span_quadrilateral(grid);
    ZOLPA(grid, "set-bnd-send")(); /* the wire is drawn, too */

    MATRIX44 view;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, view, (double[]){-1, 0.3, 0.4, 1.1});
    for (int i = 0; i < 3; i++) /* there is room for the first copies */
        for (int j = 0; j < 3; j++) view[i][j] *= 0.75;
    manager->graphic->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    ZOLPA(manager, "handle")(film); /* the buttons act on the current object */
    return 0;
}
