/* Two vortices in a stream. The program follows some field lines itself and draws them as tubes
 * that are coloured by speed. On the page "opts", "opt 1", the button "pick field line" starts more
 * of them with the mouse; a larger "number of steps" makes those smoother. "add project" offers
 * "mesh-move" for the traces of particles. "integrate over plane" needs a mesh in space: add the
 * project "probe" in displays3d.c to measure a flux. */
#include <math.h>
#include <stdlib.h>

#include <zolpa.h>

enum { CELLS = 60, POINTS = 600, SIDES = 12 };

/* ---- the field */

static void flow_at(double x, double y, double *velocity)
{
    static const struct {
        double x, y, strength;
    } vortices[] = {{0.1, 0.25, -0.17}, {0.25, -0.25, 0.14}};
    velocity[0] = 0.35;
    velocity[1] = 0;
    for (int i = 0; i < 2; i++) {
        const double dx = x - vortices[i].x, dy = y - vortices[i].y;
        const double turn = vortices[i].strength / (0.02 + dx * dx + dy * dy);
        velocity[0] -= turn * dy;
        velocity[1] += turn * dx;
    }
}

static double first(double u, double v)
{
    (void)v;
    return u;
}

static double second(double u, double v)
{
    (void)u;
    return v;
}

/* Values at the points of a triangulation. A mesh of one's own (own_mesh.c) does as well. */
static MESH2D *make_mesh(void)
{
    FE2D *field =
        ZOLPA(Fe2d, "explicit")("field", first, second, NULL, -0.6, 0.95, -0.9, 0.9, CELLS, CELLS);
    field->f = fe2d_function;
    field->dimension_of_value = 2;
    field->polynomial_order = 1;
    field->size_of_data = field->number_of_points * sizeof(VEC2);
    VEC2 *values = field->data = g_mem_alloc(field->size_of_data);
    for (int i = 0; i < field->number_of_points; i++) flow_at(field->x[i], field->y[i], values[i]);
    MESH2D *mesh = ZOLPA(field, "convert-to-mesh2d")();
    ZOLPA(field, "delete")();
    return mesh;
}

/* ---- a field line */

/* Returns NULL for a seed outside the mesh. */
static FIELDLINE *follow(MESH2D *mesh, double x, double y)
{
    MAGNET_LINE_INFO info = {.scheme = G_SCHEME_SECOND,
                             .step_size = 0.02,
                             .span = 0.04,
                             .eps = 0.002,
                             .start = {x, y},
                             .position = {x, y}};
    double coord[3];
    HELEMENT2D *element = NULL;
    ZOLPA(mesh, "search")(info.position, coord, &element);
    if (!element) return NULL;

    FIELDLINE *line = ZOLPA(Fieldline, "new-instance")("field line");
    ZOLPA(line, "list-alloc")(POINTS);
    for (int i = 0; i < line->max_number_of_points && element && !info.stop; i++) {
        if (i > 0) g_element2d_magnet_line(&element, &info);
        line->x[i] = info.position[0];
        line->y[i] = info.position[1];
        line->z[i] = 0;
        line->number_of_points += element != NULL;
    }
    line->end_code = info.stop ? info.end_code : FIELDLINE_OPEN;
    ZOLPA(mesh, "remove-element-tree")(element);
    return line;
}

/* ---- its tube */

static COLORBAR *speed_bar;

/* Corner k of the ring around point i. */
static void ring_vertex(GRAPHICDEVICE *dev, const FIELDLINE *line, int i, int k)
{
    const double radius = 0.012, angle = 2 * M_PI * k / SIDES;
    double velocity[2];
    flow_at(line->x[i], line->y[i], velocity);
    const double speed = hypot(velocity[0], velocity[1]);
    VEC3 color,
        normal = {-cos(angle) * velocity[1] / speed, cos(angle) * velocity[0] / speed, sin(angle)};
    g_get_color_for_value(speed_bar, speed, color);
    dev->patch_color(color);
    dev->patch_normal(normal);
    dev->patch_vertex((VEC3){line->x[i] + radius * normal[0], line->y[i] + radius * normal[1],
                             radius * normal[2]});
}

static void *fieldline_speed_disp(void)
{
    FIELDLINE *line = start_method(2);
    GRAPHICDEVICE *dev = ZOLPA(GraphicDevice, "get-stddev")();
    ZOLPA(speed_bar, "display")();
    for (int i = 1; i < line->number_of_points; i++)
        for (int k = 0; k < SIDES; k++) {
            dev->begin_patch();
            ring_vertex(dev, line, i - 1, k);
            ring_vertex(dev, line, i - 1, k + 1);
            ring_vertex(dev, line, i, k + 1);
            ring_vertex(dev, line, i, k);
            dev->end_patch();
        }
    end_method(line);
    return line;
}

/* ---- the picture */

static void add_line(SCENE *picture, double x, double y)
{
    FIELDLINE *line = follow((MESH2D *)picture->object, x, y);
    SCENE *scene = ZOLPA(picture, "insert-object")(line, 1);
    ZOLPA(scene, "set-method")("speed-disp");
    ZOLPA(line, "delete")();
}

int main(void)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return EXIT_FAILURE;
    ZOLPA(manager->graphic, "set-glbl-gr-ptch")(G_TEXTURE);
    ZOLPA(Fieldline, "add-method")("speed-disp", fieldline_speed_disp);
    speed_bar = ZOLPA(Colorbar, "new-instance")("speed");
    ZOLPA(speed_bar, "setup")
    (CB_MIN_MAX, 0.0, 0.8, CB_POSITION, -0.97, -0.7, 0.9, CB_SIZE, 0.06, 1.4, CB_END);
    speed_bar->title = g_strdup("speed");
    speed_bar->scale_modes = CB_SCALE_MARKS | CB_SCALE_LABELS;
    speed_bar->scale_step = 0.2;

    SCENE *picture = ZOLPA(Scene, "new-instance")("vortices");
    ZOLPA(picture, "set-object")(make_mesh());
    for (int i = 1; i <= 3; i++) {
        add_line(picture, 0.1, 0.25 - 0.065 * i);
        add_line(picture, 0.25, -0.25 + 0.06 * i);
    }
    for (int i = 0; i < 9; i++) add_line(picture, -0.59, -0.75 + 0.15 * i);

    g_project_add("magnet");
    g_project_add("probe");
    return ZOLPA(manager, "handle")(picture) ? EXIT_SUCCESS : EXIT_FAILURE;
}
