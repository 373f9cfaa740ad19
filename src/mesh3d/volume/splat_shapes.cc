// Making the shapes of splats, and finding them again.
#include "mesh3d/volume/splat_shapes.hh"

#include <numeric>

#include "mesh3d/faces.hh"

namespace zl::display
{

namespace
{

constexpr double tolerance = 1e-7;
// In perspective, or in an irregular mesh, hardly two elements are alike.
constexpr size_t most_cached = 10000;

void make_point(SplatShape &shape, const HELEMENT3D *element)
{
    const int n = vertex_count(element);
    Vec3 centre, low = element->vertex[0], high = low;
    for (const Vec3 vertex : std::span(element->vertex, n)) {
        centre += vertex / n;
        for (int axis = 0; axis < 3; axis++) {
            low[axis] = std::min(low[axis], vertex[axis]);
            high[axis] = std::max(high[axis], vertex[axis]);
        }
    }
    shape.corners.push_back({centre - Vec3(element->vertex[0]), length(high - low)});
}

// The convex hull of the vertices on the screen, clockwise from the leftmost one. With the way
// back to the world, its corners are moved to the mean depth.
void make_shape_outline(SplatShape &shape, const HELEMENT3D *element, const Vec3 *screen,
                        const MATRIX44 to_world)
{
    const int n = vertex_count(element);
    double mean = 0, spread = 0;
    for (int i = 0; i < n; i++) mean += screen[i][2] / n;
    for (int i = 0; i < n; i++) spread += (screen[i][2] - mean) * (screen[i][2] - mean);

    int order[MESH3D_MAX_VERTEX], hull[2 * MESH3D_MAX_VERTEX], count = 0;
    std::iota(order, order + n, 0);
    std::ranges::sort(order, order + n, {},
                      [&](int i) { return std::pair(screen[i][0], screen[i][1]); });
    const auto turns_right = [&](int a, int b, int c) {
        return cross(screen[b] - screen[a], screen[c] - screen[a])[2] < 0;
    };
    for (int half = 0; half < 2; half++) { // the upper one, and back along the lower one
        const int start = count;
        for (int next : std::span(order, n)) {
            while (count >= start + 2 && !turns_right(hull[count - 2], hull[count - 1], next))
                count--;
            hull[count++] = next;
        }
        count--;
        std::reverse(order, order + n);
    }
    if (count < 3) return;
    for (int i = 0; i < count; i++) {
        Vec3 corner = element->vertex[hull[i]];
        const Vec3 seen = screen[hull[i]];
        if (to_world) g_matrix44_proj_vec3(corner, to_world, Vec3(seen[0], seen[1], mean));
        shape.corners.push_back({corner - Vec3(element->vertex[0]), std::sqrt(spread)});
        shape.indices.push_back(i);
    }
    shape.lengths.push_back(count);
}

} // namespace

struct SplatShapes::EdgeTable {
    int count = 0;
    int edges[MESH3D_MAX_VERTEX * (MESH3D_MAX_VERTEX + 1) / 2][2];
    int numbers[MESH3D_MAX_VERTEX][MESH3D_MAX_VERTEX];
    int *rows[MESH3D_MAX_VERTEX];

    explicit EdgeTable(const ELEMENT3D_DESCRIPTION *type)
    {
        for (int i = 0; i < MESH3D_MAX_VERTEX; i++)
            std::fill_n(rows[i] = numbers[i], MESH3D_MAX_VERTEX, -1);
        for (int i = 0; i < type->number_of_polygons; i++) {
            const Face face = face_of(type, i);
            for (size_t k = 0; k < face.size(); k++) {
                const int a = face[k], b = face[(k + 1) % face.size()];
                if (numbers[a][b] >= 0) continue;
                edges[count][0] = b;
                edges[count][1] = a;
                numbers[a][b] = numbers[b][a] = count++;
            }
        }
    }
};

struct SplatShapes::Entry {
    const ELEMENT3D_DESCRIPTION *type;
    std::vector<double> signature;
    double size;
    SplatShape shape = {};
};

SplatShapes::SplatShapes(const Options &options, const MATRIX44 matrix)
    : options(options), is_projective(matrix[3][0] || matrix[3][1] || matrix[3][2]),
      footprint(new PRJ_RESULT)
{
    memcpy(to_screen, matrix, sizeof to_screen);
    flattens = options.is_lit && g_matrix44_invert_gauss(to_screen, to_world);
}

SplatShapes::~SplatShapes() = default;

SplatShapes::Found SplatShapes::of(const HELEMENT3D *element)
{
    if (vertex_count(element) < 1 || !fits_buffers(element)) return {};
    if (options.type != point_splat && !is_in_sight(element)) return {};
    if (options.caches)
        if (const Found found = find_shape(element); found.shape) return found;
    make_shape_image(transient, element);
    return {&transient};
}

// Fills `screen`. An element that reaches behind the eye has no footprint.
bool SplatShapes::is_in_sight(const HELEMENT3D *element)
{
    int inner_sides = 0; // a bit for each face of the cube that is shown
    for (int i = 0; i < vertex_count(element); i++) {
        const double *vertex = element->vertex[i];
        if (!(dot(to_screen[3], vertex) + to_screen[3][3] > 0)) return false;
        g_matrix44_proj_vec3(screen[i], to_screen, vertex);
        if (!std::isfinite(dot(screen[i], screen[i]))) return false;
        for (int axis = 0; axis < 3; axis++)
            inner_sides |= ((screen[i][axis] >= -1) | (screen[i][axis] <= 1) << 1) << 2 * axis;
    }
    return inner_sides == 63;
}

// The signature is where the vertices lie from the first one, for an element of size 1: in the
// world, and in perspective also on the screen. Lengths of edges would not tell mirror images
// apart.
SplatShapes::Found SplatShapes::find_shape(const HELEMENT3D *element)
{
    signature.clear();
    const auto append = [&](const Vec3 &offset) {
        for (double part : offset.v) signature.push_back(part);
    };
    const int n = vertex_count(element);
    for (int i = 1; i < n; i++) append(Vec3(element->vertex[i]) - Vec3(element->vertex[0]));
    const double size = euclidean_norm(signature.data(), int(signature.size()));
    if (!std::isnormal(size)) return {};
    if (is_projective && options.type != point_splat)
        for (int i = 1; i < n; i++) append(screen[i] - screen[0]);

    double key = 0, weight = 1.0 / signature.size();
    for (double &part : signature) key += (part /= size) * (weight *= -0.937);
    const auto is_near = [](double a, double b) { return std::abs(a - b) <= tolerance; };
    for (auto at = cache.lower_bound(key - tolerance);
         at != cache.end() && at->first <= key + tolerance; ++at) {
        const Entry &entry = *at->second;
        if (entry.type == element->descr && std::ranges::equal(entry.signature, signature, is_near))
            return {&entry.shape, size / entry.size};
    }
    if (cache.size() >= most_cached) return {};
    Entry &entry = *cache.emplace(key, new Entry{element->descr, signature, size})->second;
    make_shape_image(entry.shape, element);
    return {&entry.shape};
}

void SplatShapes::make_shape_image(SplatShape &shape, const HELEMENT3D *element)
{
    made++;
    shape.corners.clear();
    shape.lengths.clear();
    shape.indices.clear();
    if (options.type == point_splat)
        make_point(shape, element);
    else if (options.type == outline_splat)
        make_shape_outline(shape, element, screen, flattens ? to_world : nullptr);
    else
        make_footprint(shape, element);
}

void SplatShapes::make_footprint(SplatShape &shape, const HELEMENT3D *element)
{
    const ELEMENT3D_DESCRIPTION *type = element->descr;
    std::unique_ptr<EdgeTable> &table = edge_tables[type];
    if (!table) table = std::make_unique<EdgeTable>(type);
    double *on_screen[MESH3D_MAX_VERTEX];
    std::copy_n(screen, type->number_of_vertices, on_screen);
    const PRJ_ELEMENT polyhedron = {type->number_of_vertices,
                                    element->vertex,
                                    on_screen,
                                    type->number_of_polygons,
                                    type->polygon_length,
                                    type->polygon_vertex,
                                    table->count,
                                    table->edges,
                                    table->rows};
    g_project_element(footprint.get(), &polyhedron,
                      PRJ_CANONICAL_FACES | (options.merges ? PRJ_MERGE : 0) |
                          (options.type == element_splat ? 0 : PRJ_NO_ANCESTORS));

    for (const PRJ_VERTEX &vertex : std::span(footprint->vertex, footprint->vertex_count)) {
        shape.corners.push_back({vertex.offset, vertex.thickness});
        std::copy_n(vertex.ancestor, vertex.ancestor_count, shape.corners.back().ancestors);
    }
    for (const PRJ_POLYGON &polygon : std::span(footprint->polygon, footprint->polygon_count)) {
        shape.lengths.push_back(polygon.vertex_count);
        shape.indices.insert(shape.indices.end(), polygon.vertex,
                             polygon.vertex + polygon.vertex_count);
    }
}

} // namespace zl::display
