// The project "house", a demonstration: a house whose roof is warmed by its chimney, and a fir tree
// that grows with the time. It shows nested scenes, materials, functions on meshes and a time
// series.
#include <cmath>

#include "projects/project.hh"
#include "zolpa/fe.h"
#include "zolpa/scene.h"

using namespace zl;

namespace
{

struct Point {
    double x, y, z;
};
struct Triangle {
    INT3 vertex, neighbour;
};

void add_point(TRIANG2D *mesh, const Point &point)
{
    const int i = mesh->number_of_points++;
    mesh->x[i] = point.x;
    mesh->y[i] = point.y;
    mesh->z[i] = point.z;
}

void add_triangle(TRIANG2D *mesh, const Triangle &triangle)
{
    const int i = mesh->number_of_elements++;
    std::ranges::copy(triangle.vertex, mesh->vertex[i]);
    std::ranges::copy(triangle.neighbour, mesh->neighbour[i]);
}

// ---- the house

Point point_at(const FE2D *mesh, int element, const double *coord)
{
    Point sum = {};
    for (int k = 0; k < 3; k++) {
        const int i = mesh->vertex[element][k];
        sum = {sum.x + coord[k] * mesh->x[i], sum.y + coord[k] * mesh->y[i],
               sum.z + coord[k] * mesh->z[i]};
    }
    return sum;
}

void z(FE2D *mesh, int element, const double *coord, double *value)
{
    *value = point_at(mesh, element, coord).z;
}

// 1 where the chimney meets the roof.
void roof_temperature(FE2D *mesh, int element, const double *coord, double *value)
{
    const Point at = point_at(mesh, element, coord);
    *value = 1 / (10 * (pow(0.2 - at.x, 2) + pow(0.4 - at.y, 2) + pow(0.1 - at.z, 2)) + 1);
}

// Faces that meet at a crease have their own copies of its corners: point i of the mesh is the
// corner corner_of[i].
FE2D *new_part(CLASS *isa, const char *name, int order, FE2D_FUNCTION function,
               std::initializer_list<Point> corners, std::initializer_list<int> corner_of,
               std::initializer_list<Triangle> triangles)
{
    FE2D *part = send(isa, "new-instance", name);
    send(part, "list-alloc", int(corner_of.size()), int(triangles.size()));
    auto *mesh = reinterpret_cast<TRIANG2D *>(part);
    for (int corner : corner_of) add_point(mesh, corners.begin()[corner]);
    for (const Triangle &triangle : triangles) add_triangle(mesh, triangle);
    part->dimension_of_value = 1;
    part->polynomial_order = order;
    part->f = function;
    return part;
}

// clang-format off
FE2D *new_walls()
{
    return new_part(Adapt2d, "Walls", 1, z,
        {{-0.5, -0.5, 0.25}, {-0.5, -0.5, -0.25}, {0.5, -0.5, -0.25}, {0.5, -0.5, 0.25},
         {-0.5, 0.2, 0.25}, {-0.5, 0.2, -0.25}, {0.5, 0.2, -0.25}, {0.5, 0.2, 0.25},
         {-0.5, 0.5, 0}, {0.5, 0.5, 0}},
        {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 2, 3},
        {{{18, 21, 19}, {1, -1, -1}},  {{20, 19, 21}, {0, -1, -1}},   // floor
         {{5, 0, 1}, {-1, -1, 3}},     {{4, 0, 5}, {2, 10, -1}},      // left
         {{11, 12, 15}, {5, -1, -1}},  {{16, 15, 12}, {4, -1, -1}},   // back
         {{3, 7, 2}, {7, -1, -1}},     {{6, 2, 7}, {6, 11, -1}},      // right
         {{10, 17, 13}, {-1, -1, 9}},  {{10, 14, 17}, {-1, 8, -1}},   // front
         {{4, 5, 8}, {-1, -1, 3}},     {{6, 7, 9}, {-1, -1, 7}}});    // gables
}

FE2D *new_roof()
{
    constexpr double eaves = 0.10999999999999999;
    return new_part(Fe2d, "Roof", 2, roof_temperature,
        {{-0.525, eaves, 0.325}, {-0.525, eaves, -0.325}, {0.525, eaves, -0.325},
         {0.525, eaves, 0.325}, {-0.525, 0.5, 0}, {0.525, 0.5, 0}},
        {0, 1, 2, 3, 4, 5, 4, 5},
        {{{2, 5, 1}, {1, -1, -1}}, {{4, 1, 5}, {0, -1, -1}},
         {{0, 6, 3}, {3, -1, -1}}, {{7, 3, 6}, {2, -1, -1}}});
}

FE2D *new_chimney()
{
    return new_part(Adapt2d, "Chimney", 1, z,
        {{0.1, -0.4, 0.2}, {0.1, -0.4, 0}, {0.3, -0.4, 0}, {0.3, -0.4, 0.2},
         {0.1, 0.7, 0.2}, {0.1, 0.7, 0}, {0.3, 0.7, 0}, {0.3, 0.7, 0.2}},
        {0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 2, 3, 4, 5, 6, 7},
        {{{5, 0, 1}, {-1, -1, 1}},   {{4, 0, 5}, {0, -1, -1}},
         {{9, 10, 13}, {3, -1, -1}}, {{14, 13, 10}, {2, -1, -1}},
         {{3, 7, 2}, {5, -1, -1}},   {{6, 2, 7}, {4, -1, -1}},
         {{8, 15, 11}, {-1, -1, 7}}, {{8, 12, 15}, {-1, 6, -1}}});
}
// clang-format on

// ---- the tree

constexpr int ring_size = 5;

// A storey of branches: a ring, with a fan up to the tip of the storey below and one up to its own.
void etage(TRIANG2D *tree, double radius, double &y_base, double &y_top, double phase)
{
    const int ring = tree->number_of_points;
    const double height = std::max(sqrt(radius + 0.3) - sqrt(0.3), 0.0);
    for (int j = 0; j < ring_size; j++) {
        const double angle = 2 * M_PI * j / ring_size + phase;
        add_point(tree, {radius * sin(angle), y_base, radius * cos(angle)});
    }
    y_base += height;
    add_point(tree, {0, y_top, 0});
    if (height != 0) y_top = y_base + height / 4;
    add_point(tree, {0, y_top, 0});

    for (int tip : {ring + ring_size, ring + ring_size + 1}) {
        const int fan = tree->number_of_elements;
        for (int k = 0; k < ring_size; k++) {
            const int before = (k + ring_size - 1) % ring_size, after = (k + 1) % ring_size;
            add_triangle(tree, {{tip, ring + k, ring + before}, {-1, fan + before, fan + after}});
        }
    }
}

// The top is a tiny storey, from which the next one grows.
TRIANG2D *create_tree(int storeys, bool with_top)
{
    TRIANG2D *tree = send(Triang2d, "new-instance", "Tree");
    send(tree, "list-alloc", (ring_size + 2) * (storeys + with_top),
         2 * ring_size * (storeys + with_top));
    double y_base = 0, y_top = 0, phase = 0, turn = 0.03 * storeys + M_PI / 1.7;
    for (int i = 0; i < storeys; i++) {
        etage(tree, 0.07 * storeys * exp(-2.0 * i / storeys), y_base, y_top, phase);
        phase += turn;
        turn += sin(phase);
    }
    if (with_top) etage(tree, 0.001, y_base, y_top, phase);
    return tree;
}

TIMESTEP *growing_tree()
{
    constexpr int most = 10;
    void *series = TimeStep;
    for (int storeys = 1; storeys <= most; storeys++) {
        TRIANG2D *before = storeys > 1 ? create_tree(storeys, false) : nullptr;
        TRIANG2D *after = storeys < most ? create_tree(storeys, true) : nullptr;
        void *step =
            send(series, "put", before, after, storeys < most ? (storeys - 1) / 10.0 : 1.0);
        if (storeys == 1) series = step;
        for (TRIANG2D *tree : {before, after})
            if (tree) send(tree, "delete");
    }
    return static_cast<TIMESTEP *>(series);
}

// ---- the scenes

SUPROP *new_material(const Point &color)
{
    SUPROP *material = send(Suprop, "store");
    if (!material) return nullptr;
    send(material, "set-name", "House suprop");
    const VEC3 rgb = {color.x, color.y, color.z};
    for (int i = 0; i < 3; i++) {
        material->suprop_dev.ambient[i] = 0.2 * rgb[i];
        material->suprop_dev.diffuse[i] = 0.8 * rgb[i];
        material->suprop_dev.specular[i] = 0.1 + 0.3 * rgb[i];
        material->line_color[i] = material->text_color[i] = material->point_color[i] = rgb[i];
    }
    material->grid_patch = G_TEXTURE;
    material->enable = SUPROP_MATERIAL | SUPROP_LINE_COLOR | SUPROP_POINT_COLOR;
    return material;
}

// The scene takes over the references that it is given.
SCENE *new_scene(const char *name, void *object, SUPROP *material, void *next)
{
    SCENE *scene = send(Scene, "new-instance", name);
    scene->object = static_cast<INSTANCE *>(object);
    scene->suprop = material;
    scene->next_scene = static_cast<SCENE *>(next);
    return scene;
}

TIMESCENE *tree_scene()
{
    TIMESCENE *scene = send(TimeScene, "new-instance", "Tree");
    scene->dynamic = reinterpret_cast<INSTANCE *>(growing_tree());
    scene->suprop = new_material({0.1, 0.7, 0});
    scene->sync = 1; // with the main time
    scene->matrix_flag = G_MATRIX_MODEL;
    scene->matrix[0][3] = 0.3;
    scene->matrix[1][3] = -0.5;
    scene->matrix[2][3] = 0.4;
    return scene;
}

} // namespace

extern "C" void *project_house_add()
{
    ZL_RECEIVER(PROJECT);
    SCENE *walls = new_scene("Walls", new_walls(), new_material({1, 1, 1}), nullptr);
    SCENE *roof = new_scene("Roof", new_roof(), new_material({1, 0, 0}), walls);
    SCENE *chimney = new_scene("Chimney", new_chimney(), new_material({0.25, 0.25, 0}), roof);
    return self.done(send(self, "set-object", new_scene("House", chimney, nullptr, tree_scene())));
}

ZL_PROJECT("house", project_house_setup, offered)
{
    project.on_add("house-add", project_house_add);
}
