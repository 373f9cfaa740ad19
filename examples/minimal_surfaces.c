/* A minimal surface from its Weierstrass data. The page "opts" has what can be done with it:
 *
 *     read *.in           another member of the catalogue; then "compute", and the key w to fit it
 *     reset, compute      the surface anew, after a ruler has been moved
 *     geometry displays   its domain, Gauss image, conjugate, associates and curvature
 *     reflect             continues it across a straight or planar boundary curve
 *
 *     minimal_surfaces [task file]
 *
 * The file may also give formulas of a surface (*.ex) or of a curve (*.cv), or corners and edges
 * (*.bd) for the minimisers to begin with. These follow their rulers at once.
 *
 * Without a file it shows Costa's surface, made of eight copies of the piece that is computed.
 * Its data lack the derivative that the curvature needs: try examples/tasks/enneper.am for that. */
#include <string.h>
#include <zolpa.h>

void *fe2d_isoline_disp(void); /* the method whose colour bar the curvature uses */

/* Doubles the surface at one of the boundary curves of its first piece. */
static void reflect_all(DEDEVEZ *surface, int curve)
{
    CHAIN *pieces = ZOLPA(surface, "get-object")(0.0);
    for (CHAIN *piece = pieces; piece; piece = (CHAIN *)piece->next_scene)
        piece->flags = REFLECT_SELECTED;
    surface->reflection->type = REFLECT_AUTOMATIC;
    surface->reflection->object = REFLECT_GEOMETRY | REFLECT_CONJUGATE;
    surface->reflection->pick_object = 0;
    surface->reflection->pick_component = curve;
    ZOLPA(surface, "reflect")();
}

/* Uses the project that knows files with this extension. It may have to make the class. */
static CLASS *class_for(const char *extension)
{
    static const struct {
        const char *extension, *project;
        CLASS **isa;
    } kinds[] = {{".am", "dedevez", &Dedevez},
                 {".ex", "explicit", &Explicit},
                 {".bd", "diri", &Surface_Build},
                 {".cv", "curve", &Time_Curve}};
    int kind = 3;
    while (kind > 0 && strcmp(extension, kinds[kind].extension) != 0) kind--;
    g_project_use(kinds[kind].project, 0);
    return *kinds[kind].isa;
}

/* The name of the file is that of the surface. */
static void *read_surface(const char *path)
{
    const char *slash = strrchr(path, '/'), *file = slash ? slash + 1 : path;
    char directory[4096], name[256];
    snprintf(directory, sizeof directory, "%.*s", (int)(file - path), path);
    snprintf(name, sizeof name, "%.*s", (int)strcspn(file, "."), file);
    CLASS *isa = class_for(file + strcspn(file, "."));
    void *surface = ZOLPA(isa, "new-instance")(name);
    return ZOLPA(surface, "read-data")(directory);
}

int main(int argc, char **argv)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager || !manager->graphic) return 1;
    void *surface = read_surface(argc > 1 ? argv[1] : "examples/tasks/costa.am");
    if (!surface) return 1;
    ZOLPA(surface, "compute-video-send")();
    if (!strcmp(((INSTANCE *)surface)->name, "costa")) {
        reflect_all(surface, 15); /* the straight line */
        reflect_all(surface, 1);  /* and the two planes of symmetry */
        reflect_all(surface, 7);
        ZOLPA(surface, "get-object")(0.0); /* all its pieces are to fit into the window */
    }

    SUPROP_DEV brass = {{0}, {0.7, 0.5, 0.2}, {1, 0.75, 0.3}, {0.4, 0.4, 0.4}, 50, 1};
    manager->graphic->attribute(G_MODE_SET, G_PATCH_SUPROP, &brass);
    g_ctl_set_surfaces(); /* the page "surf" shows it, too */
    COLORBAR *bar = ZOLPA(Colorbar, "get-stdcolorbar")(fe2d_isoline_disp, "curvature");
    bar->min = -2; /* it is never positive */
    bar->max = 0;
    MATRIX44 view;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, view, (double[]){-1, 0.2, 0.3, 1.2});
    manager->graphic->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    ZOLPA(surface, "fit2window-send")();
    ZOLPA(manager, "handle")(surface);
    return 0;
}
