// Draws the surface on which a function on tetrahedra has a level: one flat polygon in each, or,
// for functions of a higher degree, one in each eighth, shaded by the gradient.
#include <optional>
#include <utility>

#include "devices/common/device_state.hh"
#include "fe/clip/tetrahedra.hh"
#include "kernel/objects/exported.hh"
#include "zolpa/fe/functions/gradients.h"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

int g_level_ref_degree = 1;

namespace
{

// The corners and the middles of the edges, in the order that g_fe3d_mm_grad wants.
constexpr double nodes[10][4] = {
    {1, 0, 0, 0},     {0, 1, 0, 0},     {0, 0, 1, 0},     {0, 0, 0, 1},     {0.5, 0.5, 0, 0},
    {0, 0, 0.5, 0.5}, {0, 0.5, 0, 0.5}, {0.5, 0, 0, 0.5}, {0, 0.5, 0.5, 0}, {0.5, 0, 0.5, 0}};

struct Eighth {
    int node[4];
    int faces[3]; // of the whole that it touches; -1: no more
};
constexpr Eighth eighths[] = {{{0, 4, 7, 9}, {1, 2, 3}},   {{1, 4, 6, 8}, {0, 2, 3}},
                              {{2, 5, 8, 9}, {1, 0, 3}},   {{3, 5, 6, 7}, {1, 2, 0}},
                              {{4, 5, 7, 9}, {1, -1, -1}}, {{4, 5, 6, 8}, {0, -1, -1}},
                              {{4, 5, 8, 9}, {3, -1, -1}}, {{4, 5, 6, 7}, {2, -1, -1}}};

// What is linear on a tetrahedron, at its nodes.
struct AtNodes {
    Vec3 at[10];
    explicit AtNodes(const Tetrahedron &corners)
    {
        for (int i = 0; i < 10; i++)
            for (int k = 0; k < 4; k++) at[i] += nodes[i][k] * corners[k];
    }
    Tetrahedron of(const Eighth &part) const
    {
        return {at[part.node[0]], at[part.node[1]], at[part.node[2]], at[part.node[3]]};
    }
};

constexpr int examined = -2;

// Takes an element that need not be there out of a list of partition_check.
void mark_examined(int e, int *next, int *head, int *tail)
{
    const int successor = std::exchange(next[e], examined);
    if (successor < 0 && e != *tail) return;
    int before = -1, i = *head;
    while (i >= 0 && i != e) before = std::exchange(i, next[i]);
    if (i != e) return;
    (before < 0 ? *head : next[before]) = successor;
    if (e == *tail) *tail = before;
}

class LevelSurface
{
public:
    LevelSurface(GRAPHICDEVICE *dev, LevelFunction &function)
        : function(function), dev(dev), mesh(function.mesh), orientations(mesh),
          outer(std::exchange(running, this))
    {
    }
    ~LevelSurface() { running = outer; }

    static inline LevelSurface *running; // the one that is being drawn

    // One polygon in each element, which faces the lower values.
    void draw_flat(const std::vector<int> &cut, const Sides &sides)
    {
        for (int e : cut) draw_polygon(e, sides);
    }

    // A curved surface may enter a tetrahedron whose corners all lie on one side. It is followed
    // there from the neighbours.
    void draw_curved(const std::vector<int> &cut, const Sides &sides)
    {
        std::vector<int> next(mesh->number_of_elements, -1);
        int head = -1, tail = -1;
        for (int e : cut) next[e] = examined; // so that none of them is listed
        for (int e : cut) examine(e, sides.value.data(), next.data(), &head, &tail);
        while (head >= 0) examine(head, sides.value.data(), next.data(), &head, &tail);
    }

    // Draws the part in one element, and lists the neighbours into which it may go on.
    void examine(int e, const double *above_level, int *next, int *head, int *tail)
    {
        mark_examined(e, next, head, tail);
        double u[10];
        if (!get_values(e, above_level, u)) return;
        const Tetrahedron corners = corners_of(mesh, e);
        const AtNodes places(corners);
        std::optional<AtNodes> gradients;
        for (const Eighth &part : eighths) {
            const auto [a, b, c, d] = part.node;
            TetrahedronCut cut(places.of(part), {u[a], u[b], u[c], u[d]});
            if (!cut.count) continue;
            for (int face : part.faces)
                if (face >= 0) partition_check(mesh, next, e, face, head, tail);
            if (dev->grid_patch != G_PATCH) {
                draw_outline(dev, cut.corners());
                continue;
            }
            if (!gradients) gradients.emplace(gradients_at_corners(e, u));
            static const AtNodes model(unit_tetrahedron);
            const bool is_like_the_whole = signed_volume(model.of(part)) > 0;
            if (!cut.faces_down(orientations.is_positive(e, corners) == is_like_the_whole))
                cut.reverse();
            draw_shaded(cut, gradients->of(part));
        }
    }

    LevelFunction &function;

private:
    void draw_polygon(int e, const Sides &sides)
    {
        const Tetrahedron corners = corners_of(mesh, e);
        TetrahedronCut cut(corners, sides.at(mesh->vertex[e]));
        if (dev->grid_patch == G_GRID) return draw_outline(dev, cut.corners());
        if (!cut.faces_down(orientations.is_positive(e, corners))) cut.reverse();
        const Vec3 normal = cut.normal();
        const Vec3 edge = corners[cut.edge[0].to] - corners[cut.edge[0].from];
        const double size = length(normal);
        if (size > 1e-9 * dot(edge, edge)) draw_patch(dev, cut.corners(), normal * (1 / size));
    }

    // At the nodes. False when a corner does not exist, or one of them has no value.
    bool get_values(int e, const double *above_level, double u[10])
    {
        for (int k = 0; k < 4; k++) {
            const int point = mesh->vertex[e][k];
            if (point < 0 || point >= mesh->number_of_points) return false;
            u[k] = above_level[point];
        }
        for (int i = 4; i < 10; i++) u[i] = function.value(e, nodes[i]) - function.level;
        return std::all_of(u, u + 10, [](double value) { return std::isfinite(value); });
    }

    // That of the quadratic function with these values is linear.
    Tetrahedron gradients_at_corners(int e, const double u[10]) const
    {
        Tetrahedron gradients;
        for (int k = 0; k < 4; k++) g_fe3d_mm_grad(mesh, e, nodes[k], 1, gradients[k], u);
        return gradients;
    }

    void draw_shaded(const TetrahedronCut &cut, const Tetrahedron &gradients) const
    {
        const Vec3 flat = cut.normal();
        dev->begin_patch();
        for (int i = 0; i < cut.count; i++) {
            Vec3 normal =
                (cut.t[i] - 1) * gradients[cut.edge[i].from] - cut.t[i] * gradients[cut.edge[i].to];
            if (dot(normal, flat) < 0) normal = -normal;
            dev->patch_normal(unit(normal == Vec3() ? flat : normal));
            dev->patch_vertex(cut.point[i]);
        }
        dev->end_patch();
    }

    GRAPHICDEVICE *const dev;
    TRIANG3D *const mesh;
    Orientations orientations;
    LevelSurface *const outer;
};

} // namespace

double mm_get_value(int element, double barycentric[4])
{
    LevelSurface *surface = LevelSurface::running;
    return surface ? surface->function.value(element, barycentric) : 0;
}

void partition_check(TRIANG3D *mesh, int *next, int element, int face, int *head, int *tail)
{
    const int other = mesh->neighbour ? mesh->neighbour[element][face] : -1;
    if (other < 0 || other >= mesh->number_of_elements) return;
    if (next[other] != -1 || other == *tail) return;
    (*tail < 0 ? *head : next[*tail]) = other;
    *tail = other;
}

void clipping(TRIANG3D *mesh, int element, LEVEL_POLY, double *above_level, int *next, int *head,
              int *tail)
try {
    LevelSurface *surface = LevelSurface::running;
    if (!surface || mesh != surface->function.mesh) return;
    if (element < 0 || element >= mesh->number_of_elements) return;
    surface->examine(element, above_level, next, head, tail);
} catch (...) {
    without_memory(__func__);
}

/// Draws the surface on which the first value of `function` has this level. With NULL for the
/// function the receiver must be an `Fe3d`: its own function is taken, or the length of its vector.
/// See also `g_level_ref_degree`.
extern "C" void *triang3d_level(G_ELEMENT_FUNCTION given, double level)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("clip : can't manage classes");
    LevelFunction function(self, given, level);
    GRAPHICDEVICE *dev = function && has_arrays(self) ? graphic_device() : nullptr;
    if (!dev) return self.done(nullptr);
    LevelSurface surface(dev, function);
    const Sides sides(function, 1e-5);
    const std::vector<int> cut = cut_elements(self, sides);
    if (g_level_ref_degree >= 2 && g_has_superclass(self, Fe3d))
        surface.draw_curved(cut, sides);
    else
        surface.draw_flat(cut, sides);
    return self.done_if(sides);
}
ZL_METHOD(Triang3d, "level", triang3d_level, METHOD_UPDATES);
