/* A picture drawn through the operations of the standard graphic device: a sphere and a torus that
 * cut each other, an arrow, a helix, a box of lines, texts, a texture and a transparent patch.
 *
 *     devices                turns the scene until the middle mouse button is pressed in the window
 *     devices picture.ppm    draws it once and writes it to a file
 *
 * A device without a depth buffer (set NoGraphicOgl to get one) draws the scene as a wire frame,
 * and turns it by a step at each key. */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <zolpa.h>
#include <zolpa/devices.h>
#include <zolpa/devices/solids.h>

#ifndef M_PI
#    define M_PI 3.14159265358979323846
#endif

enum { SIDE = 700, STEPS = 64, TEXELS = 64 };

static GRAPHICDEVICE *dev;
static int checkers; /* the texture */

/* ---- surfaces of two angles */

typedef void PARAMETRISATION(double u, double v, VEC3 point, VEC3 normal);

static void sphere(double u, double v, VEC3 point, VEC3 normal)
{
    static const VEC3 centre = {0.3, 0.1, 0.05};
    normal[0] = cos(u) * sin(v / 2);
    normal[1] = sin(u) * sin(v / 2);
    normal[2] = cos(v / 2);
    for (int i = 0; i < 3; i++) point[i] = centre[i] + 0.28 * normal[i];
}

static void torus(double u, double v, VEC3 point, VEC3 normal)
{
    normal[0] = cos(u) * cos(v);
    normal[1] = sin(u) * cos(v);
    normal[2] = sin(v);
    point[0] = 0.4 * cos(u) + 0.13 * normal[0] - 0.1;
    point[1] = 0.4 * sin(u) + 0.13 * normal[1];
    point[2] = 0.13 * normal[2];
}

/* Some of the curves on which one of the angles is constant. */
static void draw_curves(PARAMETRISATION *surface, const VEC3 rgb)
{
    dev->line_color(rgb);
    for (int across = 0; across < 2; across++)
        for (int i = 0; i < STEPS; i += 4)
            for (int j = 0; j <= STEPS; j++) {
                double fixed = 2 * M_PI * i / STEPS, running = 2 * M_PI * j / STEPS;
                VEC3 point, normal;
                surface(across ? running : fixed, across ? fixed : running, point, normal);
                (j ? dev->draw : dev->move)(point);
            }
}

static void draw_patches(PARAMETRISATION *surface, const VEC3 rgb)
{
    static const int corners[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (int i = 0; i < STEPS; i++)
        for (int j = 0; j < STEPS; j++) {
            dev->begin_patch4();
            dev->patch_color(rgb);
            for (int k = 0; k < 4; k++) {
                VEC3 point, normal;
                surface(2 * M_PI * (i + corners[k][0]) / STEPS,
                        2 * M_PI * (j + corners[k][1]) / STEPS, point, normal);
                dev->patch_normal(normal);
                dev->patch_vertex(point);
            }
            dev->end_patch4();
        }
}

/* ---- lines and texts */

static void draw_box(double r)
{
    VEC3 colour = {0.2, 0.25, 0.4};
    dev->attribute(G_MODE_SET, G_LINE_COLOR, colour);
    for (int axis = 0; axis < 3; axis++)
        for (int edge = 0; edge < 4; edge++) {
            VEC3 p;
            p[axis] = -r;
            p[(axis + 1) % 3] = edge & 1 ? r : -r;
            p[(axis + 2) % 3] = edge & 2 ? r : -r;
            dev->move(p);
            p[axis] = r;
            dev->draw(p);
        }
}

static int helix(VEC3 point, void *data, int i)
{
    double t = i / 8.0, pitch = *(const double *)data;
    point[0] = 0.55 * cos(t);
    point[1] = -0.6 + pitch * i;
    point[2] = 0.55 * sin(t);
    return 1;
}

static void draw_texts(void)
{
    VEC3 black = {0, 0, 0};
    VEC3 corners[3] = {{0.72, -0.75, 0.7}, {-0.7, 0.74, 0.7}, {0.72, -0.7, -0.7}};
    static const char *const names[3] = {"x = 0.7", "y = 0.7", "z = -0.7"};
    dev->attribute(G_MODE_SET, G_TEXT_COLOR, black);
    for (int i = 0; i < 3; i++) dev->text(corners[i], names[i]);
}

/* ---- squares, given by their centre and two half edges; without a colour they have the texture */

static void draw_square(const VEC3 centre, const VEC3 a, const VEC3 b, const double *rgba)
{
    static const int corners[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    VEC3 p[4];
    for (int k = 0; k < 4; k++)
        for (int i = 0; i < 3; i++)
            p[k][i] = centre[i] + corners[k][0] * a[i] + corners[k][1] * b[i];
    if (dev->grid_patch == G_GRID) {
        if (rgba) dev->line_color(rgba);
        dev->move(p[3]);
        for (int k = 0; k < 4; k++) dev->draw(p[k]);
        return;
    }
    dev->begin_patch4();
    if (rgba) dev->patch_color4(rgba);
    for (int k = 0; k < 4; k++) {
        VEC3 texel = {(corners[k][0] + 1) / 2.0, (corners[k][1] + 1) / 2.0, 0};
        if (!rgba) dev->texture_coord(texel);
        dev->patch_vertex(p[k]);
    }
    dev->end_patch4();
}

static void make_texture(void)
{
    static unsigned char image[TEXELS][TEXELS][3];
    for (int y = 0; y < TEXELS; y++)
        for (int x = 0; x < TEXELS; x++) {
            int dark = (x / 8 + y / 8) % 2;
            image[y][x][0] = (unsigned char)(dark ? 90 : 255);
            image[y][x][1] = (unsigned char)(130 + 125 * y / TEXELS);
            image[y][x][2] = (unsigned char)(130 + 125 * x / TEXELS);
        }
    ZOLPA(dev, "set-glbl-gr-ptch")(G_TEXTURE);
    checkers = dev->add_texture(2, TEXELS, TEXELS, 1, 0, 3, G_RGB, G_TEXTURE_UNSIGNED_CHAR, NULL,
                                TEXTURE_KEEPS_DATA | TEXTURE_USES_OBJECT, image);
    g_texture_set_attribute(dev, G_TEXTURE_MAG_FILTER, checkers, G_TEXTURE_LINEAR_MODE);
    g_texture_set_attribute(dev, G_TEXTURE_MIN_FILTER, checkers,
                            G_TEXTURE_LINEAR_MIPMAP_LINEAR_MODE);
}

static void draw_floor(void)
{
    VEC3 floor = {0, -0.7, 0}, east = {0.7, 0, 0}, south = {0, 0, -0.7};
    dev->begin_texture(checkers);
    draw_square(floor, east, south, NULL);
    dev->end_texture();
}

static void draw_glass(void)
{
    VEC3 pane = {0.1, 0.05, 0.62}, right = {0.3, 0, 0}, up = {0, 0.3, 0};
    double green[4] = {0.2, 0.7, 0.3, 0.45};
    int light, off = 0;
    dev->attribute(G_MODE_GET, G_LIGHT_MODEL, &light);
    dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &off);
    draw_square(pane, right, up, green);
    dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &light);
}

/* ---- the whole picture */

static void make_lights(void)
{
    LIGHTSOURCE_DEV ambient = {G_LIGHT_AMBIENT, 1, {0.35, 0.35, 0.35}, {0}, {0}, 0};
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {0.75, 0.75, 0.75}, {0}, {-0.5, 0.7, 1}, 0};
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(G_LIGHT_AMBIENT), &ambient);
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(G_LIGHT_DIRECTIONAL), &lamp);
}

/* A surface that reflects light in these colours. Patches that have a colour reflect white. */
static void set_surface(double red, double green, double blue)
{
    SUPROP_DEV shiny = {{0}, {red, green, blue}, {red, green, blue}, {0.5, 0.5, 0.5}, 40, 1};
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &shiny);
    dev->line_color(shiny.diffuse);
}

/* Devices measure angles differently, but all know matrices. */
static void turn_model(double x, double y, double z, double degrees)
{
    double args[4] = {x, y, z, degrees * M_PI / 180};
    MATRIX44 turned;
    g_build_transform_matrix(G_TRANSFORM_ROTATE, turned, args);
    dev->transform(G_TRANSFORM_RIGHT, G_MATRIX_MODEL, turned);
}

static void draw_scene(double degrees)
{
    static const VEC3 red = {0.85, 0.25, 0.2}, blue = {0.3, 0.45, 0.9};
    static const VEC3 from = {-0.1, -0.65, 0};
    double scale[3] = {0.75, 0.75, 0.5};
    MATRIX44 identity = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    VEC3 to = {-0.1, 0.72, 0};
    double pitch = 0.02;
    dev->transform(G_MODE_SET, G_MATRIX_PROJECTION, identity);
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_PROJECTION, scale);
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, identity);
    turn_model(1, 0, 0, 20);
    turn_model(0, 1, 0, degrees);

    void (*draw_surface)(PARAMETRISATION *, const VEC3) =
        dev->grid_patch == G_GRID ? draw_curves : draw_patches;
    dev->clear();
    set_surface(1, 1, 1);
    draw_surface(sphere, red);
    draw_surface(torus, blue);
    set_surface(0.8, 0.6, 0.2);
    g_draw_arrow(from, to, 0.03, 24, 0, 0, NULL, dev);
    g_draw_tube(&pitch, 61, helix, 12, 0.015);
    draw_floor();

    /* Fine lines and glass mix with what is already there: they come last. */
    draw_box(0.7);
    draw_texts();
    draw_glass();
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, NULL);
}

static int read_display(READDISPLAY_INFO *request, int command)
{
    request->command = command;
    return dev->attribute(G_MODE_ASK, G_READDISPLAY, request);
}

static int write_picture(const char *path, double degrees)
{
    READDISPLAY_INFO request = {0};
    if (!read_display(&request, READDISPLAY_QUERY)) return 0;
    int width = request.tile_width = request.width, height = request.tile_height = request.height;
    unsigned char *pixels = malloc(4 * (size_t)width * height);
    FILE *file = fopen(path, "wb");
    int done = file && pixels && read_display(&request, READDISPLAY_START);
    if (done) {
        draw_scene(degrees);
        done = request.read(0, 0, width, height, pixels, &request) &&
               fprintf(file, "P6\n%d %d\n255\n", width, height) > 0;
        read_display(&request, READDISPLAY_END);
    }
    for (int y = height - 1; done && y >= 0; y--)
        for (int x = 0; x < width; x++)
            if (fwrite(pixels + 4 * ((size_t)y * width + x), 3, 1, file) != 1) done = 0;
    if (file && fclose(file)) done = 0;
    free(pixels);
    if (!done) fprintf(stderr, "cannot write the picture to %s\n", path);
    return done;
}

/* A device that cannot be interrupted waits for the user instead. */
static int user_ends(void)
{
    double x, y;
    int code;
    if (dev->user_break != dev->noop) return dev->user_break();
    return !ZOLPA(dev, "get-pick-pos")(&x, &y, &code) || code == G_PICK_MIDDLE;
}

int main(int argc, char **argv)
{
    int size[2] = {SIDE, SIDE};
    VEC3 white = {1, 1, 1};
    dev = ZOLPA(GraphicDevice, "get-stddev")();
    if (!dev) return 1;
    dev->attribute(G_MODE_SET, G_RESOLUTION, size);
    dev->attribute(G_MODE_SET, G_BACKGROUND_COLOR, white);
    make_lights();
    if (dev->attribute(G_MODE_ASK, G_ZBUFF_ABILITY, NULL)) make_texture();
    if (argc > 1) return write_picture(argv[1], -30) ? 0 : 1;
    ZOLPA(dev, "set-abort-mode")(1);
    double degrees = -30;
    do draw_scene(degrees++);
    while (!user_ends());
    return 0;
}
