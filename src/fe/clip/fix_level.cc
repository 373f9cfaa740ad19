// The level surface of a function on tetrahedra, as a triangulation of its own.
#include "fe/clip/tetrahedra.hh"

using namespace zl;
using namespace zl::fe;
using namespace zl::triang;

namespace
{

class LevelSurface
{
public:
    LevelSurface(const TRIANG3D *mesh, const Sides &sides, const std::vector<int> &cut)
        : mesh(mesh), sides(sides), elements(cut), orientations(mesh),
          crossings(sides.count, cut.size())
    {
    }

    TRIANG2D *make()
    {
        points.reserve(elements.size());
        triangles.reserve(2 * elements.size());
        for (int e : elements) add(e);
        auto *surface = new_mesh<TRIANG2D>(Triang2d, "", points.size(), triangles.size());
        if (!surface) return nullptr;
        for (size_t i = 0; i < points.size(); i++) put_point(surface, i, points[i]);
        link(surface);
        return surface;
    }

private:
    struct Piece {
        INT3 points;
        unsigned boundary; // a bit for each side that lies in the boundary of the solid
    };

    void add(int e)
    {
        const int *vertex = mesh->vertex[e];
        const Tetrahedron corners = corners_of(mesh, e);
        const TetrahedronCut cut(corners, sides.at(mesh->vertex[e]));
        int numbers[4];
        for (int i = 0; i < cut.count; i++) {
            int &number = crossings.of(vertex[cut.edge[i].from], vertex[cut.edge[i].to]);
            if (number < 0) {
                number = points.size();
                points.push_back(cut.point[i]);
            }
            numbers[i] = number;
        }
        // Two edges of a face leave out the corner opposite; those of a diagonal leave out none.
        auto is_boundary = [&](int i, int j) -> unsigned {
            const int face = std::countr_one(cut.edge[i].corners() | cut.edge[j].corners());
            return face < 4 && mesh->neighbour && mesh->neighbour[e][face] < 0;
        };
        auto triangle = [&](int i, int j, int k) {
            triangles.push_back(
                {{numbers[i], numbers[j], numbers[k]},
                 is_boundary(j, k) | is_boundary(k, i) << 1 | is_boundary(i, j) << 2});
        };
        auto square = [&](int i, int j) {
            const Vec3 diagonal = Vec3(cut.point[i]) - cut.point[j];
            return dot(diagonal, diagonal);
        };
        const int a = cut.faces_down(orientations.is_positive(e, corners)) ? 0 : 2, c = 2 - a;
        if (cut.count == 3) return triangle(a, 1, c);
        if (square(0, 2) < square(1, 3)) {
            triangle(a, 1, c);
            triangle(a, c, 3);
        } else {
            triangle(a, 1, 3);
            triangle(1, c, 3);
        }
    }

    void link(TRIANG2D *surface) const
    {
        EdgeNumbers waiting(points.size(), 2 * triangles.size()); // 3 * triangle + side
        for (int e = 0; e < surface->number_of_elements; e++) {
            const auto &[corner, boundary] = triangles[e];
            std::copy_n(corner, 3, surface->vertex[e]);
            for (int k = 0; k < 3; k++) {
                if (boundary >> k & 1) continue;
                int &other = waiting.of(corner[next(k)], corner[previous(k)]);
                if (other >= 0) join(surface, e, k, {other / 3, other % 3});
                other = other >= 0 ? -1 : 3 * e + k;
            }
        }
    }

    const TRIANG3D *mesh;
    const Sides &sides;
    const std::vector<int> &elements;
    Orientations orientations;
    EdgeNumbers crossings;
    std::vector<Vec3> points;
    std::vector<Piece> triangles;
};

} // namespace

/// Returns the surface on which the function has this level, as a new `Triang2d` that the caller
/// owns, or NULL. Its normals point to the lower values. The arguments are those of "level".
extern "C" void *triang3d_fix_level(G_ELEMENT_FUNCTION given, double level)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("clip : can't manage classes");
    LevelFunction function(self, given, level);
    if (!function || !has_arrays(self)) return self.done(nullptr);
    const Sides sides(function, 1e-5);
    const std::vector<int> cut = cut_elements(self, sides);
    return self.done(sides ? LevelSurface(self, sides, cut).make() : nullptr);
}
ZL_METHOD(Triang3d, "fix-level", triang3d_fix_level, METHOD_UPDATES);
