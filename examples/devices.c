/* A picture drawn through the operations of the standard graphic device: a sphere and a torus that
 * cut each other, an arrow, a helix, a box of lines, texts, a texture and a transparent patch.
 *
 *     devices                turns the scene until the middle mouse button is pressed in the window
 *     devices picture.ppm    draws it once and writes it to a file */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <zolpa.h>
#include <zolpa/devices.h>
#include <zolpa/solids.h>

#ifndef M_PI
#    define M_PI 3.14159265358979323846
#endif

enum { SIDE = 700, STEPS = 64, TEXELS = 64 };

static GRAPHICDEVICE *dev;
static int checkers; /* the texture */

/* ---- surfaces of two angles */

typedef void SURFACE(double u, double v, VEC3 point, VEC3 normal);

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

static void draw_surface(SURFACE *surface, const VEC3 rgb)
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

/* ---- squares, given by their centre and two half edges */

static void draw_square(const VEC3 centre, const VEC3 a, const VEC3 b, int with_texture)
{
    static const int corners[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    dev->begin_patch4();
    for (int k = 0; k < 4; k++) {
        VEC3 p, texel = {(corners[k][0] + 1) / 2.0, (corners[k][1] + 1) / 2.0, 0};
        for (int i = 0; i < 3; i++) p[i] = centre[i] + corners[k][0] * a[i] + corners[k][1] * b[i];
        if (with_texture) dev->texture_coord(texel);
        dev->patch_vertex(p);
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
    draw_square(floor, east, south, 1);
    dev->end_texture();
}

static void draw_glass(void)
{
    VEC3 pane = {0.1, 0.05, 0.62}, right = {0.3, 0, 0}, up = {0, 0.3, 0};
    double green[4] = {0.2, 0.7, 0.3, 0.45};
    int light, off = 0;
    dev->attribute(G_MODE_GET, G_LIGHT_MODEL, &light);
    dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &off);
    dev->patch_color4(green);
    draw_square(pane, right, up, 0);
    dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &light);
}

/* ---- the whole picture */

static void make_lights(void)
{
    LIGHTSOURCE_DEV ambient = {G_LIGHT_AMBIENT, 1, {0.35, 0.35, 0.35}, {0}, {0}, 0};
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {0.75, 0.75, 0.75}, {0}, {-0.5, 0.7, 1}, 0};
    SUPROP_DEV shiny = {{0}, {0.2, 0.2, 0.2}, {0.8, 0.6, 0.2}, {0.5, 0.5, 0.5}, 40, 1};
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(G_LIGHT_AMBIENT), &ambient);
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(G_LIGHT_DIRECTIONAL), &lamp);
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &shiny);
}

static void draw_scene(double degrees)
{
    static const VEC3 red = {0.85, 0.25, 0.2}, blue = {0.3, 0.45, 0.9};
    static const VEC3 from = {-0.1, -0.65, 0};
    double turn[4] = {0, 1, 0, degrees}, tilt[4] = {1, 0, 0, 20}, scale[3] = {0.75, 0.75, 0.5};
    MATRIX44 identity = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    VEC3 to = {-0.1, 0.72, 0};
    double pitch = 0.02;
    dev->transform(G_MODE_SET, G_MATRIX_PROJECTION, identity);
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_PROJECTION, scale);
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, identity);
    dev->transform(G_TRANSFORM_ROTATE, G_MATRIX_MODEL, tilt);
    dev->transform(G_TRANSFORM_ROTATE, G_MATRIX_MODEL, turn);

    dev->clear();
    draw_surface(sphere, red);
    draw_surface(torus, blue);
    g_draw_arrow(from, to, 0.03, 24, 0, 0, NULL, dev);
    g_draw_tube(&pitch, 61, helix, 12, 0.015);
    draw_floor();

    /* Fine lines and glass mix with what is already there: they come last. */
    draw_box(0.7);
    draw_texts();
    draw_glass();
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, NULL);
}

static int write_picture(const char *path)
{
    int size[2], format = G_RGB;
    dev->attribute(G_MODE_GET, G_RESOLUTION, size);
    size_t row = 3 * (size_t)size[0];
    unsigned char *pixels = malloc(row * size[1]);
    FILE *file = fopen(path, "wb");
    int done = file && pixels &&
               ZOLPA(dev, "read-window")(0, 0, size[0], size[1], &format, pixels) &&
               fprintf(file, "P6\n%d %d\n255\n", size[0], size[1]) > 0;
    for (int y = size[1] - 1; done && y >= 0; y--)
        done = fwrite(pixels + y * row, row, 1, file) == 1;
    if (file && fclose(file)) done = 0;
    free(pixels);
    if (!done) fprintf(stderr, "cannot write the picture to %s\n", path);
    return done;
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
    make_texture();
    if (argc > 1) {
        draw_scene(-30);
        return write_picture(argv[1]) ? 0 : 1;
    }
    ZOLPA(dev, "set-abort-mode")(1);
    for (double degrees = -30; !dev->user_break(); degrees += 1) draw_scene(degrees);
    return 0;
}
