// Displays of 3d meshes on a device that does nothing: a million tetrahedra in arrays, shown
// through call-backs, against a plain loop over the arrays that sends the same drawing calls.
#include <algorithm>
#include <array>
#include <vector>

#include "idle_device.hh"
#include "math/linear/vec3.hh"
#include "measure.hh"
#include "mesh/reference_mesh.hh"
#include "zolpa/mesh.h"

using namespace zl;
using namespace zl::test;

namespace
{

GRAPHICDEVICE *device;

template <class Ours, class Theirs>
void compare(const char *what, Ours ours, const char *other, Theirs theirs, double aim,
             double accept)
{
    print_ratio(what, in_turns(11, ours, theirs), other, {aim, accept});
}

// ---- the client's arrays: the cube from -1 to 1, and the distance from its centre

constexpr int cells = 55, row = cells + 1;
std::vector<Vec3> points;
std::vector<double> values;
std::vector<std::array<int, 4>> elements;

void make_arrays()
{
    for (int i = 0; i < row * row * row; i++) {
        points.push_back(Vec3(i % row, i / row % row, i / row / row) * (2.0 / cells) -
                         Vec3(1, 1, 1));
        values.push_back(length(points.back()));
        if (std::ranges::max(points.back().v) > 1 - 1e-9) continue;
        std::array steps = {1, row, row * row};
        do {
            elements.push_back({i, i + steps[0], i + steps[0] + steps[1], i + 1 + row + row * row});
        } while (std::ranges::next_permutation(steps).found);
    }
}

// ---- its call-backs

struct Record {
    HELEMENT3D element;
    double *vertex[4];
};

int face_lengths[] = {3, 3, 3, 3}, faces[4][3] = {{1, 2, 3}, {0, 3, 2}, {0, 1, 3}, {0, 2, 1}};
int *face_rows[] = {faces[0], faces[1], faces[2], faces[3]};
ELEMENT3D_DESCRIPTION tetrahedron_type;

HELEMENT3D *next_element(HELEMENT3D *element, int)
{
    auto *record = reinterpret_cast<Record *>(element);
    if (++element->eindex == int(elements.size())) return delete record, nullptr;
    element->vindex = elements[element->eindex].data();
    for (int i = 0; i < 4; i++) record->vertex[i] = points[element->vindex[i]];
    return element;
}

HELEMENT3D *first_element(GENMESH3D *mesh, int fill_flags)
{
    auto *record = new Record();
    HELEMENT3D &element = record->element;
    element.mesh = mesh;
    element.vertex = record->vertex;
    element.eindex = -1;
    element.descr = &tetrahedron_type;
    element.fill_flags = FILL_ALL;
    return next_element(&element, fill_flags);
}

// A Mesh3d, or an HMesh3d of macro elements.
GENMESH3D *describe_mesh(CLASS *isa)
{
    tetrahedron_type.number_of_vertices = tetrahedron_type.number_of_polygons = 4;
    tetrahedron_type.polygon_length = face_lengths;
    tetrahedron_type.polygon_vertex = face_rows;
    tetrahedron_type.boundary = [](HELEMENT3D *, int) { return 0; };

    GENMESH3D *mesh = send(isa, "new-instance", "cube");
    mesh->max_eindex = int(elements.size()) - 1;
    mesh->max_vindex = int(points.size()) - 1;
    mesh->max_number_of_vertices = mesh->dimension_of_coord = 4;
    (isa == Mesh3d ? reinterpret_cast<MESH3D *>(mesh)->first_element : mesh->first_macro) =
        first_element;
    (isa == Mesh3d ? reinterpret_cast<MESH3D *>(mesh)->next_element : mesh->next_macro) =
        next_element;
    mesh->free_element = [](HELEMENT3D *element) { delete reinterpret_cast<Record *>(element); };

    F_HDATA3D distance = {};
    distance.name = const_cast<char *>("distance");
    distance.dimension_of_value = distance.continuous_data = 1;
    distance.f = [](HELEMENT3D *element, int vertex, double *, double *value, void *) {
        *value = values[element->vindex[vertex]];
    };
    send(mesh, "add-function", &distance);
    send(mesh, "select-function", "default", "distance");
    return mesh;
}

// ---- the plain loop

// Draws the surface on which the heights at the points have a value.
void cut_plainly(const std::vector<double> &heights, double level)
{
    for (const std::array<int, 4> &corners : elements) {
        int pattern = 0;
        for (int i = 0; i < 4; i++) pattern |= (heights[corners[i]] > level) << i;
        if (pattern == 0 || pattern == 15) continue;
        Vec3 polygon[4];
        int count = 0;
        for (int i = 0; i < 4; i++)
            for (int k = 0; k < 4 && pattern >> i & 1; k++) {
                if (pattern >> k & 1) continue;
                const int a = corners[i], b = corners[k];
                polygon[count++] =
                    points[a] +
                    (points[b] - points[a]) * ((heights[a] - level) / (heights[a] - heights[b]));
            }
        if (count == 4) std::swap(polygon[2], polygon[3]);
        device->begin_patch();
        device->patch_normal(unit(cross(polygon[1] - polygon[0], polygon[2] - polygon[0])));
        for (int i = 0; i < count; i++) device->patch_vertex(polygon[i]);
        device->end_patch();
    }
}

// ---- the comparisons

constexpr double level = 0.8;

void draw_level(void *mesh)
{
    send(mesh, "level", nullptr, level, 0);
}

void compare_level_surfaces(GENMESH3D *flat, GENMESH3D *macros)
{
    const auto against_plain_loop = [](const char *what, GENMESH3D *mesh) {
        compare(
            what, [=] { draw_level(mesh); }, "plain loop", [] { cut_plainly(values, level); }, 4,
            8);
    };
    against_plain_loop("level surface of a Mesh3d, smooth", flat);
    send(flat, "level-switch-send");
    against_plain_loop("level surface of a Mesh3d, flat", flat);
    against_plain_loop("level surface of an HMesh3d", macros);
}

void compare_plane_sections(GENMESH3D *flat, GENMESH3D *macros)
{
    const Vec3 normal = {0.3, 0.4, 0.8};
    normal.copy_to(g_mplane_parm);
    g_mplane_parm[3] = 0.1;
    std::vector<double> heights(points.size());
    const auto plainly = [&] {
        for (size_t i = 0; i < points.size(); i++) heights[i] = dot(normal, points[i]);
        cut_plainly(heights, 0.1);
    };
    compare(
        "plane section of a Mesh3d", [=] { send(flat, "clip-plane-disp"); }, "plain loop", plainly,
        3.5, 8);
    compare(
        "plane section of an HMesh3d", [=] { send(macros, "clip-plane-disp"); }, "plain loop",
        plainly, 3.5, 8);
}

void compare_depths()
{
    ReferenceMesh cube({.shape = tetrahedra, .cells = 1, .levels = 7, .low = -1});
    cube.add_scalar("distance", [](const double *p) { return length(Vec3(p)); }, {.slope = 1});
    const auto down_to = [&](int depth) {
        return [&, depth] {
            cube.mesh->level_of_interest = depth;
            draw_level(cube.mesh);
        };
    };
    compare("level surface in a hierarchy of 12 million", down_to(7), "of 1.6 million", down_to(6),
            4.5, 6);
}

} // namespace

int main()
{
    link_own_declarations();
    device = use_idle_device();
    make_arrays();
    GENMESH3D *flat = describe_mesh(Mesh3d), *macros = describe_mesh(HMesh3d);
    compare_level_surfaces(flat, macros);
    compare_plane_sections(flat, macros);
    compare_depths();
}
