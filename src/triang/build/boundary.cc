// The boundary of a solid as a surface of its own.
#include "triang/build/boundary.hh"

#include <string>

#include "kernel/system/text.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

class Boundary
{
public:
    explicit Boundary(const TRIANG3D *solid) : solid(solid), numbers(solid->number_of_points, -1) {}

    // The tetrahedra inside, which are nearly all, are not checked.
    bool find_faces()
    {
        const INT4 *neighbour = solid->neighbour;
        for (int e = 0, count = solid->number_of_elements; e < count; e++) {
            if ((neighbour[e][0] | neighbour[e][1] | neighbour[e][2] | neighbour[e][3]) >= 0)
                continue;
            for (int point : solid->vertex[e])
                if (unsigned(point) >= numbers.size()) return has_sound_corners(solid);
            for (int k = 0; k < 4; k++)
                if (neighbour[e][k] < 0) add_face(e, k);
        }
        return true;
    }

    TRIANG2D *make_surface(const char *name) const
    {
        auto *surface = new_mesh<TRIANG2D>(Triang2d, name, points.size(), faces.size());
        if (!surface) return nullptr;
        for (size_t i = 0; i < points.size(); i++) {
            surface->x[i] = solid->x[points[i]];
            surface->y[i] = solid->y[points[i]];
            surface->z[i] = solid->z[points[i]];
        }
        for (size_t f = 0; f < faces.size(); f++) {
            const auto [e, k] = faces[f];
            int *corner = surface->vertex[f];
            for (int i = 0; i < 3; i++) corner[i] = numbers[solid->vertex[e][(k + 1 + i) % 4]];
            const Vec3 inwards =
                point_at(solid, solid->vertex[e][k]) - point_at(surface, corner[0]);
            if (dot(triangle_normal(surface, f), inwards) > 0) std::swap(corner[0], corner[1]);
        }
        return surface;
    }

    // Where more than two faces meet at an edge, only the tetrahedra tell which belong together.
    // Answers the first face for which they don't either, or -1.
    int link_through_solid(TRIANG2D *surface) const
    {
        for (int f = 0; f < surface->number_of_elements; f++)
            for (int i = 0; i < 3; i++) {
                const auto [e, k] = faces[f];
                const int j = corner_with(solid->vertex[e], points[surface->vertex[f][i]]);
                const Link beyond = boundary_face_beyond(solid, e, k, j);
                if (beyond.side < 0) return f;
                const Face other = {beyond.element, beyond.side};
                surface->neighbour[f][i] = std::ranges::lower_bound(faces, other) - faces.begin();
            }
        return -1;
    }

private:
    void add_face(int e, int k)
    {
        faces.emplace_back(e, k);
        for (int i = 1; i < 4; i++) {
            const int point = solid->vertex[e][(k + i) % 4];
            if (numbers[point] >= 0) continue;
            numbers[point] = points.size();
            points.push_back(point);
        }
    }

    using Face = std::pair<int, int>; // a tetrahedron, and its corner off the face
    const TRIANG3D *solid;
    std::vector<Face> faces;
    std::vector<int> points, numbers; // from the surface to the solid, and back
};

// Whether no edge has more than two triangles: a third would not be linked back along that edge.
bool has_paired_edges(const TRIANG2D *surface)
{
    for (int e = 0; e < surface->number_of_elements; e++)
        for (int f : surface->neighbour[e])
            if (f >= 0 && std::ranges::count(surface->neighbour[f], e) != 1) return false;
    return true;
}

} // namespace

// Each step can be taken back, so that the walk cannot go round in a circle.
Link zl::triang::boundary_face_beyond(const TRIANG3D *mesh, int e, int k, int j)
{
    if (repeats_a_point(mesh->vertex[e])) return {};
    while (mesh->neighbour[e][j] >= 0) {
        const int f = mesh->neighbour[e][j];
        if (f >= mesh->number_of_elements || repeats_a_point(mesh->vertex[f])) return {};
        const int entry = across(mesh, e, j).side;
        if (entry < 0 || !share_points(mesh, e, j, f, entry)) return {};
        j = corner_with(mesh->vertex[f], mesh->vertex[e][k]);
        k = entry;
        e = f;
    }
    return {e, j};
}

/// Returns the faces without a neighbour as a new `Triang2d` that the caller owns, or NULL. Its
/// normals point outwards.
extern "C" void *triang3d_generate_boundary()
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("generate-boundary: can't manage instances");
    TRIANG3D *solid = self;
    if (!has_coordinates(solid) || !has_neighbours(solid)) return self.done(nullptr);
    Boundary boundary(solid);
    if (!(solid->vertex ? boundary.find_faces() : has_sound_corners(solid)))
        return self.done(nullptr);
    TRIANG2D *surface = boundary.make_surface(format("%s_b", solid->name).c_str());
    if (!surface)
        return self.fail("generate-boundary couldn't allocate memory for the new triang2d-object "
                         "(return NIL)");
    if (send(surface, "make-neighbour-send") && has_paired_edges(surface))
        return self.done(surface);
    if (const int wrong = boundary.link_through_solid(surface); wrong >= 0) {
        error(Report("Wrong 3D-triangulation. Cannot calculate the neighbourhood-\n"
                     "             relations on boundary. (Mistake in tetrahedron %i)",
                     wrong));
        clear_links(surface->neighbour, 0, surface->number_of_elements);
    }
    return self.done(surface);
}
ZL_METHOD(Triang3d, "generate-boundary", triang3d_generate_boundary, changes);
