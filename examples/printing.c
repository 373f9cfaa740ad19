/* A figure for a paper: a saddle and a tilted disc that cut each other, with lines and text. It is
 * written as printing.eps and as printing.ppm, an image larger than the screen.
 *
 *     printing           writes both files
 *     printing show      then lets the user print and record it with the panels */
#include <math.h>
#include <stdio.h>

#include <zolpa.h>

enum { RINGS = 10, SPOKES = 40 };

static const double pi = 3.14159265358979323846;

/* ---- the figure */

/* The graph of a function over a disc; answers its normal, too. */
typedef void GRAPH(double x, double y, VEC3 point, VEC3 normal);

static void saddle(double x, double y, VEC3 point, VEC3 normal)
{
    VEC3 p = {x, y, 0.8 * (x * x - y * y)}, n = {-1.6 * x, 1.6 * y, 1};
    for (int i = 0; i < 3; i++) point[i] = p[i], normal[i] = n[i];
}

static void disc(double x, double y, VEC3 point, VEC3 normal)
{
    VEC3 p = {1.1 * x, 1.1 * y, 0.22 * x + 0.03}, n = {-0.2, 0, 1};
    for (int i = 0; i < 3; i++) point[i] = p[i], normal[i] = n[i];
}

static void place(GRAPH *surface, int ring, int spoke, VEC3 point, VEC3 normal)
{
    double radius = 0.7 * ring / RINGS, angle = 2 * pi * spoke / SPOKES;
    surface(radius * cos(angle), radius * sin(angle), point, normal);
}

static void draw_surface(GRAPHICDEVICE *dev, GRAPH *surface, const VEC3 color)
{
    VEC3 point, normal;
    for (int ring = 0; ring < RINGS; ring++)
        for (int spoke = 0; spoke < SPOKES; spoke++) {
            dev->begin_patch();
            dev->patch_color(color);
            for (int corner = 0; corner < 4; corner++) {
                place(surface, ring + (corner == 1 || corner == 2), spoke + corner / 2, point,
                      normal);
                dev->patch_normal(normal);
                dev->patch_vertex(point);
            }
            dev->end_patch();
        }
    for (int ring = 2; ring <= RINGS; ring += 2) /* lines that lie on the surface */
        for (int spoke = 0; spoke <= SPOKES; spoke++) {
            place(surface, ring, spoke, point, normal);
            (spoke ? dev->draw : dev->move)(point);
        }
}

/* It turns once while the main time runs from 0 to 1. */
static void *figure_display(void)
{
    static const VEC3 orange = {1, 0.6, 0.25}, blue = {0.45, 0.7, 1};
    static const VEC3 below = {0, 0, -0.8}, above = {0, 0, 0.8}, label = {0.03, 0, 0.8};
    INSTANCE *self = start_method(2);
    GRAPHICDEVICE *dev = ZOLPA(GraphicDevice, "get-stddev")();
    double tilt[4] = {1, 0, 0, -1.05}, turn[4] = {0, 0, 1, 0.6 + 2 * pi * g_maintime};
    MATRIX44 before, step;
    dev->transform(G_MODE_GET, G_MATRIX_MODEL, before);
    g_build_transform_matrix(G_TRANSFORM_ROTATE, step, tilt);
    dev->transform(G_TRANSFORM_RIGHT, G_MATRIX_MODEL, step);
    g_build_transform_matrix(G_TRANSFORM_ROTATE, step, turn);
    dev->transform(G_TRANSFORM_RIGHT, G_MATRIX_MODEL, step);

    draw_surface(dev, saddle, orange);
    draw_surface(dev, disc, blue);
    dev->move(below);
    dev->draw(above);
    dev->point(above);
    dev->text(label, "z = 0.8 (x^2 - y^2)");

    dev->transform(G_MODE_SET, G_MATRIX_MODEL, before);
    end_method(self);
    return self;
}

/* Dark lines on white, as on paper. */
static void set_colors(GRAPHICDEVICE *dev)
{
    VEC3 white = {1, 1, 1}, black = {0, 0, 0};
    SUPROP_DEV material = {{0}, {0.9, 0.9, 0.9}, {1, 1, 1}, {0.2, 0.2, 0.2}, 30, 1};
    int window[2] = {600, 600};
    double point_size = 5;
    ZOLPA(dev, "set-glbl-gr-ptch")(G_PATCH);
    ZOLPA(dev, "set-grid-patch")(G_PATCH);
    dev->attribute(G_MODE_SET, G_RESOLUTION, window);
    dev->attribute(G_MODE_SET, G_BACKGROUND_COLOR, white);
    dev->attribute(G_MODE_SET, G_LINE_COLOR, black);
    dev->attribute(G_MODE_SET, G_TEXT_COLOR, black);
    dev->attribute(G_MODE_SET, G_POINT_COLOR, black);
    dev->attribute(G_MODE_SET, G_POINT_SIZE, &point_size);
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &material);
}

/* ---- the files */

static int print(GRAPHICDEVICE *screen, INSTANCE *figure)
{
    /* What else would stand in ~/.zolparc. */
    ZOLPA(ZOLPA(ResourceDev, "get-stddev")(), "append-string")
    ("printing", "GraphicPs = { eps = 1; use_colors = 1; gouraud = 1; patch_bounds = 0;"
                 "              optimal_rotate = 0; }");
    GRAPHICDEVICE *paper = ZOLPA(screen, "copy")(GraphicPs, "printing");
    if (!paper) return 0;
    ZOLPA(paper, "set-stddev")();
    ZOLPA(figure, "display")();
    int written = paper->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, NULL) >= 0;
    ZOLPA(screen, "set-stddev")();
    return written;
}

/* The image is drawn in tiles. Its lines are two pixels wide for each 1024 of its width; texts have
 * the size of their font. */
static int save_image(MANAGER *manager, INSTANCE *figure)
{
    if (!g_project_use("rgbvideo", 0)) return 0;
    ZOLPA(Imgfile, "switch-std-class")(2);
    ZOLPA(Imgfile, "set-std-filename")("printing");
    g_savescreen.width = 1500;
    g_savescreen.height = 1500;
    g_savescreen.linewidth = 2;
    manager->graphic->attribute(G_MODE_SET, G_FONT, "12x24");
    ZOLPA(manager, "set-current-object")(figure);
    int saved = ZOLPA(Button, "save-one-frame")() != NULL;
    manager->graphic->attribute(G_MODE_SET, G_FONT, "8x13");
    return saved;
}

int main(int argc, char **argv)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    CLASS *Figure = ZOLPA(TreeObject, "new-class")("Figure", (int)sizeof(INSTANCE));
    ZOLPA(Figure, "add-method")("display", figure_display);
    INSTANCE *figure = ZOLPA(Figure, "new-instance")("figure");
    set_colors(manager->graphic);
    if (!print(manager->graphic, figure) || !save_image(manager, figure)) return 1;
    if (argc > 1 && argv[1]) ZOLPA(manager, "handle")(figure);
    return 0;
}
