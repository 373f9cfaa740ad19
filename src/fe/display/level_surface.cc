// Draws the surface on which a function on tetrahedra has a level: one flat polygon in each, or,
// for functions of a higher degree, one in each eighth, shaded by the gradient.
#include <optional>
#include <utility>

#include "devices/common/device_state.hh"
#include "fe/clip/tetrahedra.hh"
#include "zolpa/fe/functions/gradients.h"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

int g_level_ref_degree = 1;

namespace
{

LevelFunction *curr_funct; // of the surface that is being drawn

// ---- the linear cut

// The patch faces the lower values.
void draw_level(GRAPHICDEVICE *dev, const TRIANG3D *mesh, int e, const Sides &sides,
                Orientations &orientations)
{
    const Tetrahedron corners = corners_of(mesh, e);
    TetrahedronCut cut(corners, sides.at(mesh->vertex[e]));
    if (dev->grid_patch == G_GRID) return draw_outline(dev, cut.corners());
    if (!cut.faces_down(orientations.is_positive(e, corners))) cut.reverse();
    const Vec3 normal = cut.normal(), edge = corners[cut.edge[0].to] - corners[cut.edge[0].from];
    const double size = length(normal);
    if (size > 1e-9 * dot(edge, edge)) draw_patch(dev, cut.corners(), normal * (1 / size));
}

// ---- the refined cut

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

// A curved surface may enter a tetrahedron whose corners all lie on one side. It is followed there
// from the neighbours.
class RefinedSurface
{
public:
    RefinedSurface(GRAPHICDEVICE *dev, LevelFunction &function, const Sides &sides)
        : dev(dev), mesh(function.mesh), function(function), sides(sides), orientations(mesh),
          next(mesh->number_of_elements, -1)
    {
    }

    void draw(const std::vector<int> &cut)
    {
        for (int e : cut) next[e] = examined;
        for (int e : cut) clipping(e);
        while (head >= 0) {
            const int e = head;
            head = std::exchange(next[e], examined);
            if (head < 0) tail = -1;
            if (sides.upper_corners(mesh->vertex[e]) < Sides::undefined) clipping(e);
        }
    }

private:
    static constexpr int examined = -2;

    void clipping(int e)
    {
        double u[10];
        std::ranges::copy(sides.at(mesh->vertex[e]), u);
        for (int i = 4; i < 10; i++) {
            u[i] = function.value(e, nodes[i]) - function.level;
            if (!std::isfinite(u[i])) return;
        }
        const Tetrahedron corners = corners_of(mesh, e);
        const AtNodes places(corners);
        std::optional<AtNodes> gradients;
        for (const Eighth &part : eighths) {
            const auto [a, b, c, d] = part.node;
            TetrahedronCut cut(places.of(part), {u[a], u[b], u[c], u[d]});
            if (!cut.count) continue;
            for (int face : part.faces)
                if (face >= 0) partition_check(mesh, next.data(), e, face, &head, &tail);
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

    GRAPHICDEVICE *dev;
    TRIANG3D *mesh;
    LevelFunction &function;
    const Sides &sides;
    Orientations orientations;
    std::vector<int> next; // the elements that wait to be examined
    int head = -1, tail = -1;
};

} // namespace

double mm_get_value(int element, double barycentric[4])
{
    return curr_funct ? curr_funct->value(element, barycentric) : 0;
}

void partition_check(TRIANG3D *mesh, int *next, int element, int face, int *head, int *tail)
{
    const int other = mesh->neighbour ? mesh->neighbour[element][face] : -1;
    if (other < 0 || other >= mesh->number_of_elements) return;
    if (next[other] != -1 || other == *tail) return;
    (*tail < 0 ? *head : next[*tail]) = other;
    *tail = other;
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
    LevelFunction *outer = std::exchange(curr_funct, &function);
    const Sides sides(function, 1e-5);
    const std::vector<int> cut = cut_elements(self, sides);
    if (g_level_ref_degree >= 2 && g_has_superclass(self, Fe3d)) {
        RefinedSurface(dev, function, sides).draw(cut);
    } else {
        Orientations orientations(self);
        for (int e : cut) draw_level(dev, self, e, sides, orientations);
    }
    curr_funct = outer;
    return self.done_if(sides);
}
ZL_METHOD(Triang3d, "level", triang3d_level, METHOD_UPDATES);
