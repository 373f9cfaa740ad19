// Level surfaces of flat meshes, smoothly shaded, and the solids on either side of them.
#include <numeric>
#include <set>

#include "mesh3d/levels/level_polygons.hh"

using namespace zl;
using namespace zl::display;

namespace
{

constexpr int most_slots = 4194301; // of the tables by vertex index
bool flat = false;

// Prints the faces round each vertex of a type, when a level first meets an element of it.
void introduce(const ELEMENT3D_DESCRIPTION *type)
{
    static std::set<const void *> known;
    if (!known.insert(type).second) return;
    const char *heading = "->>>>>>>>>>>>>>>> build next elgraph struct";
    puts(heading);
    for (int vertex = 0; vertex < type->number_of_vertices; vertex++) {
        std::vector<std::pair<int, int>> ring; // the vertices before and after it in a face
        for (int i = type->number_of_polygons - 1; i >= 0; i--) {
            const Face face = face_of(type, i);
            const size_t n = face.size(), at = std::ranges::find(face, vertex) - face.begin();
            if (at < n) ring.emplace_back(face[(at + n - 1) % n], face[(at + 1) % n]);
        }
        for (auto node = ring.begin(); node != ring.end(); ++node) {
            printf("preindex %d index %d vindex %d\n", node->first, vertex, node->second);
            const auto follower = std::find_if(
                node + 1, ring.end(), [&](auto other) { return other.first == node->second; });
            if (follower != ring.end()) std::iter_swap(node + 1, follower);
        }
    }
    puts(heading);
}

// Keeps polygons until all are known. A corner gets the mean normal of those that share its edge.
class SmoothSurface
{
public:
    void start(int max_vindex)
    {
        first_edge.assign(std::clamp(max_vindex, 0, most_slots - 1) + 1, none);
        edges.clear();
        corners.clear();
    }

    void add(const LevelPolygon &polygon, const int *vindex)
    {
        const Vec3 normal = polygon.normal();
        for (int i = 0; i < polygon.count; i++) {
            const Crossing &at = polygon.edges[i];
            const int edge =
                edge_between(vindex[at.positive], vindex[at.negative], polygon.points[i]);
            edges[edge].normal += normal;
            corners.push_back(edge);
        }
        corners.push_back(none);
    }

    void draw(GRAPHICDEVICE *dev)
    {
        for (Edge &edge : edges) edge.normal = unit(edge.normal);
        for (auto corner = corners.begin(); corner != corners.end(); ++corner) {
            dev->begin_patch();
            for (; *corner != none; ++corner) {
                dev->patch_normal(edges[*corner].normal);
                dev->patch_vertex(edges[*corner].point);
            }
            dev->end_patch();
        }
    }

private:
    static constexpr int none = -1;
    struct Edge {
        int negative; // its vertex index
        int next;     // with the same positive vertex
        Vec3 point, normal;
    };

    int edge_between(int positive, int negative, const Vec3 &point)
    {
        const unsigned size = first_edge.size(), index = positive;
        int &head = first_edge[index < size ? index : index % size];
        // Vertices with the same index may lie apart, as in a periodic mesh.
        for (int i = head; i != none; i = edges[i].next)
            if (edges[i].negative == negative && edges[i].point == point) return i;
        edges.push_back({negative, head, point, {}});
        return head = int(edges.size()) - 1;
    }

    std::vector<int> first_edge; // by vertex index
    std::vector<Edge> edges;
    std::vector<int> corners; // their edges; `none` ends a polygon
};

// The part of a boundary face on one side of the level. As inside the element, each run of positive
// corners is a polygon of its own, and the negative ones hang together.
void draw_bound(GRAPHICDEVICE *dev, const HELEMENT3D *element, Face face, const double *values,
                bool positive_side)
{
    const size_t n = face.size();
    const auto is_inside = [&](size_t i) { return (values[face[i % n]] > 0) == positive_side; };
    VEC3 points[2 * MESH3D_MAX_VERTEX];
    const Vec3 normal = normal_of(gather(face.first(3), element->vertex, points));
    int count = 0;
    const auto close_polygon = [&] {
        const Corners corners = first(points, std::exchange(count, 0));
        if (corners.empty()) return;
        dev->grid_patch == G_GRID ? draw_outline(dev, corners) : draw_patch(dev, corners, normal);
    };

    size_t start = 0;
    while (start < n && is_inside(start)) start++;
    for (size_t i = start; i < start + n; i++) {
        const int here = face[i % n], next = face[(i + 1) % n];
        if (is_inside(i)) std::copy_n(element->vertex[here], 3, points[count++]);
        if (is_inside(i) == is_inside(i + 1)) continue;
        const bool rises = values[next] > 0;
        const Crossing edge(rises ? here : next, rises ? next : here, values);
        edge.point(element->vertex).copy_to(points[count++]);
        if (positive_side && is_inside(i)) close_polygon();
    }
    close_polygon();
}

// They keep their memory from frame to frame: getting it anew takes as long as the drawing.
VertexCache cache;
SmoothSurface smooth;

class LevelSet
{
public:
    // Of a vector the squared length is compared.
    LevelSet(FrameOf<MESH3D> &frame, const GENMESH_FDATA *data, double value, int side)
        : mesh(frame.mesh), dev(frame.dev), function(data),
          level(function.dimension() > 1 ? value * value : value), side(side),
          sections(Side::below, side < 0 ? Side::above : Side::below),
          is_smooth(!flat && !frame.is_wire())
    {
        cache.start(data, mesh->max_vindex, most_slots);
    }

    void draw()
    {
        if (is_smooth) smooth.start(mesh->max_vindex);
        for_each_macro(mesh, FILL_COORD | FILL_VINDEX, [&](HELEMENT3D *element) {
            if (!fits_buffers(element)) return;
            const int count = vertex_count(element);
            double values[MESH3D_MAX_VERTEX];
            for (int i = 0; i < count; i++)
                values[i] = cache.value(element, i, [&](int k) { return value_at(element, k); });
            const Signs signs(values, count);
            const bool is_inside = side > 0 ? signs.positive : side < 0 && !signs.positive;
            if (is_inside || signs.are_mixed()) draw_element(element, values, signs);
        });
        if (is_smooth) smooth.draw(dev);
    }

private:
    [[gnu::noinline]] double value_at(HELEMENT3D *element, int vertex)
    {
        const double *value = function.at_vertex(element, vertex);
        if (function.dimension() <= 1) return *value - level;
        return std::inner_product(value, value + function.dimension(), value, 0.0) - level;
    }

    [[gnu::noinline]] void draw_element(HELEMENT3D *element, const double *values, Signs signs)
    {
        if (!are_finite(values, vertex_count(element))) return;
        if (side)
            for_each_outward_face(
                element, [&](Face face, int) { draw_bound(dev, element, face, values, side > 0); });
        if (!signs.are_mixed()) return;
        if (std::exchange(last_type, element->descr) != element->descr) introduce(last_type);
        sections.for_each(element->descr, element->vertex, values, [&](Section section) {
            const LevelPolygon polygon(section, element->vertex);
            if (dev->grid_patch == G_GRID)
                draw_outline(dev, polygon.corners());
            else if (is_smooth && element->vindex)
                smooth.add(polygon, element->vindex);
            else
                draw_patch(dev, polygon.corners(), polygon.normal());
        });
    }

    MESH3D *const mesh;
    GRAPHICDEVICE *const dev;
    Evaluator function;
    const double level;
    const int side;
    Sections sections;
    const bool is_smooth;
    const ELEMENT3D_DESCRIPTION *last_type = nullptr;
};

} // namespace

/// Draws the surface on which a function has the value; with a negative `side` also the boundary of
/// the mesh where the function is below it, with a positive one where it is above. `function` is
/// called like the `f` of a scalar function, with NULL for its data. When it is NULL, the function
/// of the slot "default" is shown, or the length of a vector, for which -value means the same.
extern "C" void *mesh3d_level(decltype(GENMESH_FDATA::f) function, double value, int side)
{
    FrameOf<MESH3D> frame(as_display(mesh3d_level), "clip : can't manage classes");
    if (!frame) return frame.done();
    GENMESH_FDATA given = {};
    given.dimension_of_value = given.continuous_data = 1;
    given.f = function;
    const GENMESH_FDATA *shown = &given;
    if (!function) shown = send(frame.mesh, "get-function", nullptr, "default", nullptr);
    if (shown && shown->f) LevelSet(frame, shown, value, side).draw();
    return frame.done();
}
ZL_METHOD(Mesh3d, "level", mesh3d_level, METHOD_UPDATES);

/// Switches the level surfaces of every Mesh3d between smooth and flat shading.
extern "C" void *root_level_switch_send()
{
    ZL_RECEIVER(INSTANCE);
    flat = !flat;
    return self.done();
}
ZL_METHOD(Root, "level-switch-send", root_level_switch_send, 0);
