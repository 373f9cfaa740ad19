/* An island, coloured by its height with a colour bar of the program's own.
 *
 * The bar maps heights through a table and is drawn beside the picture. Its button, on the page
 * "opts", opens the editor: choose another mapping there, or drag the entries of the table. */
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <zolpa.h>

enum { CELLS = 120 };

typedef struct ISLAND {
    INSTANCE_FIELDS
    COLORBAR *bar;
} ISLAND;

/* In metres, for x and y from -1 to 1. */
static double height_at(double x, double y)
{
    double cone = 3800 * exp(-3.2 * (x * x + 1.3 * y * y));
    double ridges =
        1 + 0.16 * sin(7 * x + 2 * y) * cos(5 * y) + 0.05 * sin(17 * x) * sin(13 * y + 1);
    return cone * ridges - 1000;
}

/* The island is seen from the south and from above. */
static void place(VEC3 point, double x, double y)
{
    double z = height_at(x, y) / 5000;
    point[0] = 0.2 + 0.72 * x;
    point[1] = 0.72 * (0.7 * y + 0.7 * z);
    point[2] = 0.72 * (0.7 * z - 0.7 * y);
}

/* With textures the device looks the colour up for every pixel, else we do for every corner. */
static void corner(GRAPHICDEVICE *dev, COLORBAR *bar, int column, int row)
{
    double x = 2.0 * column / CELLS - 1, y = 2.0 * row / CELLS - 1;
    VEC3 point, shade;
    if (dev->grid_patch == G_TEXTURE) {
        g_colorbar_get_texture_coord(bar, dev, height_at(x, y), shade);
        dev->texture_coord(shade);
    } else {
        g_get_color_for_value(bar, height_at(x, y), shade);
        dev->patch_color(shade);
    }
    place(point, x, y);
    dev->patch_vertex(point);
}

static void *island_display(void)
{
    ISLAND *self = start_method(2);
    GRAPHICDEVICE *dev = ZOLPA(GraphicDevice, "get-stddev")();
    int lit, unlit = 0, textured = dev->grid_patch == G_TEXTURE;
    VEC3 white = {1, 1, 1};
    dev->attribute(G_MODE_GET, G_LIGHT_MODEL, &lit);
    dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &unlit);
    if (textured) dev->begin_texture(g_colorbar_get_texture(self->bar, dev));
    for (int row = CELLS - 1; row >= 0; row--)
        for (int column = 0; column < CELLS; column++) {
            dev->begin_patch();
            dev->patch_color(white);
            corner(dev, self->bar, column, row);
            corner(dev, self->bar, column + 1, row);
            corner(dev, self->bar, column + 1, row + 1);
            corner(dev, self->bar, column, row + 1);
            dev->end_patch();
        }
    if (textured) dev->end_texture();
    dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &lit);
    ZOLPA(self->bar, "display")();
    end_method(self);
    return self;
}

static COLORBAR *new_bar(void)
{
    static struct {
        const char *name;
        double height;
        VEC3 color;
    } belts[] = {{"deep", -1000, {0.03, 0.12, 0.4}}, {"shallow", 0, {0.35, 0.75, 0.9}},
                 {"beach", 0, {0.95, 0.9, 0.6}},     {"forest", 500, {0.1, 0.5, 0.15}},
                 {"rock", 1900, {0.5, 0.35, 0.25}},  {"snow", 2800, {1, 1, 1}}};
    CBMXCI *table = ZOLPA(CbmXci, "new-instance")("belts");
    for (int i = 0; i < 6; i++)
        ZOLPA(table, "add-icolor")(belts[i].name, belts[i].height, &belts[i].color);
    ZOLPA(table->editor, "rescale-to-values")();

    COLORBAR *bar = ZOLPA(Colorbar, "new-instance")("height");
    ZOLPA(bar, "setup")
    (CB_MIN_MAX, -1000.0, 3000.0, CB_MODULE_INST, table, CB_POSITION, -0.95, -0.7, 0.9, CB_SIZE,
     0.08, 1.4, CB_RESOLUTION, 200, CB_END);
    bar->title = g_strdup("height");
    bar->scale_modes = CB_SCALE_MARKS | CB_SCALE_LABELS;
    bar->scale_step = 500;
    bar->scale_line_width = 0.02;
    bar->scale_label_distance = 2;
    strcpy(bar->scale_format, "%.0f m");
    return bar;
}

int main(void)
{
    CLASS *Island = ZOLPA(TreeObject, "new-class")("Island", (int)sizeof(ISLAND));
    ZOLPA(Island, "add-method")("display", island_display);
    ISLAND *island = ZOLPA(Island, "new-instance")("island");
    island->bar = new_bar();

    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return EXIT_FAILURE;
    ZOLPA(manager->graphic, "set-glbl-gr-ptch")(G_TEXTURE);
    ZOLPA(manager->graphic, "set-grid-patch")(G_TEXTURE);
    ZOLPA(manager, "set-user-level")(1); /* experts see the whole editor */
    ZOLPA(manager, "add-inter")(ZOLPA(island->bar, "get-shadingbutton")());
    return ZOLPA(manager, "handle")(island) ? EXIT_SUCCESS : EXIT_FAILURE;
}
