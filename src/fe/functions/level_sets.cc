// Cutting a surface where a function has a level: the level lines in the picture, and the parts
// below and above as surfaces of their own. The function is linear between the corners.
#include <numeric>
#include <optional>
#include <unordered_map>
#include <utility>

#include "devices/common/device_state.hh"
#include "fe/functions/off_level.hh"
#include "triang/topology/links.hh"
#include "zolpa/fe/functions.h"
#include "zolpa/triang/algorithms.h"

using namespace zl;
using namespace zl::triang;

namespace
{

double sign = 1; // -1 while the part above the level is made

// A corner of the part of a triangle below the level: a point of the mesh, when both ends are the
// same, or the place where the level crosses an edge.
struct Corner {
    int from, to;
    Vec3 place;
    bool is_crossing() const { return from != to; }
};

struct Part {
    Corner corners[4];
    int count = 0;
    const Corner *begin() const { return corners; }
    const Corner *end() const { return corners + count; }
};

class Cut
{
public:
    // Without a function that of the mesh counts, and the surface is its graph. A vector counts
    // with its squared length.
    Cut(TRIANG2D *mesh, G_ELEMENT_FUNCTION function, double level, double sign)
        : mesh(mesh), function(function), is_graph(!function), excess(mesh->number_of_points, NAN)
    {
        if (is_graph) {
            const auto *fe = reinterpret_cast<FE2D *>(mesh);
            this->function = reinterpret_cast<G_ELEMENT_FUNCTION>(fe->f);
            dimension = fe->dimension_of_value;
        }
        values.resize(std::max(dimension, 100));
        if (dimension > 1) level *= level;
        std::vector<bool> is_known(excess.size());
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < 3; k++) {
                const int i = mesh->vertex[e][k];
                if (is_known[i]) continue;
                is_known[i] = true;
                excess[i] = sign * (value(e, k) - level);
            }
        const double least = fe::least_height(excess, 1e-5, level);
        for (double &height : excess)
            if (std::abs(height) < least) height = least;
    }

    Vec3 point(int e, int k)
    {
        const int i = mesh->vertex[e][k];
        return {mesh->x[i], mesh->y[i], is_graph ? value(e, k) : mesh->z[i]};
    }

    // In the order of the triangle's corners. Where the function has no value there is nothing.
    Part part_below(int e)
    {
        const int *vertex = mesh->vertex[e];
        Part part;
        auto is_below = [&](int point) { return excess[point] < 0; };
        if (std::none_of(vertex, vertex + 3, is_below) ||
            !std::isfinite(excess[vertex[0]] + excess[vertex[1]] + excess[vertex[2]]))
            return part;
        const Vec3 place[] = {point(e, 0), point(e, 1), point(e, 2)};
        for (int k = 0; k < 3; k++) {
            const int a = vertex[k], b = vertex[next(k)];
            if (is_below(a)) part.corners[part.count++] = {a, a, place[k]};
            if (is_below(a) == is_below(b)) continue;
            const double t = excess[a] / (excess[a] - excess[b]);
            part.corners[part.count++] = {a, b, (1 - t) * place[k] + t * place[next(k)]};
        }
        return part;
    }

private:
    double value(int e, int k)
    {
        VEC3 coord = {};
        coord[k] = 1;
        function(mesh, e, coord, values.data());
        if (dimension < 2) return values[0];
        return std::inner_product(values.begin(), values.begin() + dimension, values.begin(), 0.0);
    }

    TRIANG2D *mesh;
    G_ELEMENT_FUNCTION function;
    const bool is_graph;
    int dimension = 1;
    std::vector<double> values;
    std::vector<double> excess; // over the level, for each point
};

bool can_be_cut(TRIANG2D *mesh, G_ELEMENT_FUNCTION function, const char *no_function)
{
    if (!function && !g_has_superclass(mesh, Fe2d)) return false;
    if (!function && !reinterpret_cast<FE2D *>(mesh)->f) return error(no_function);
    if (!is_readable(mesh)) return false;
    return !function || mesh->z || error("Z-Component must be different from NIL");
}

// ---- in the picture

void draw_level_line(const GRAPHICDEVICE *device, const Part &part)
{
    auto pen = device->move;
    for (const Corner &corner : part)
        if (corner.is_crossing()) std::exchange(pen, device->draw)(corner.place);
}

void draw_white(const GRAPHICDEVICE *device, const Part &part)
{
    device->begin_patch();
    device->patch_color(Vec3(1, 1, 1));
    for (const Corner &corner : part) device->patch_vertex(corner.place);
    device->end_patch();
}

// ---- as a surface

class PartBelow
{
public:
    explicit PartBelow(const TRIANG2D *mesh) : mesh(mesh), numbers(mesh->number_of_points, -1) {}

    void add(const Part &part)
    {
        int c[4];
        for (int i = 0; i < part.count; i++) c[i] = number_of(part.corners[i]);
        if (part.count == 3)
            corners.insert(corners.end(), {c[0], c[1], c[2]});
        else if (length(points[c[1]] - points[c[3]]) < length(points[c[0]] - points[c[2]]))
            corners.insert(corners.end(), {c[0], c[1], c[3], c[1], c[2], c[3]});
        else
            corners.insert(corners.end(), {c[0], c[1], c[2], c[0], c[2], c[3]});
    }

    TRIANG2D *make_surface(const char *name) const
    {
        auto *surface = new_mesh<TRIANG2D>(
            Triang2d, name, std::max<double>(points.size(), 2.0 * mesh->number_of_points),
            2.0 * mesh->number_of_elements);
        if (!surface) return nullptr;
        surface->number_of_points = points.size();
        surface->number_of_elements = corners.size() / 3;
        for (size_t i = 0; i < points.size(); i++) {
            surface->x[i] = points[i][0];
            surface->y[i] = points[i][1];
            surface->z[i] = points[i][2];
        }
        if (!corners.empty()) std::ranges::copy(corners, surface->vertex[0]);
        send(surface, "make-neighbour-send");
        return surface;
    }

private:
    int number_of(const Corner &corner)
    {
        const long edge =
            long(std::min(corner.from, corner.to)) << 32 | std::max(corner.from, corner.to);
        int &number = corner.is_crossing() ? crossings.try_emplace(edge, -1).first->second
                                           : numbers[corner.from];
        if (number < 0) {
            number = points.size();
            points.push_back(corner.place);
        }
        return number;
    }

    const TRIANG2D *mesh;
    std::vector<Vec3> points;
    std::vector<int> corners;
    std::vector<int> numbers;                // of the points of the mesh in the surface,
    std::unordered_map<long, int> crossings; // and of those on its edges
};

} // namespace

/// Draws the boundary, and where `function` has this level: as lines when the device draws wire
/// frames, and otherwise by filling what lies below in white. With NULL for the function the
/// receiver must be an `Fe2d`, and is drawn as the graph of its own.
extern "C" void *triang2d_level(G_ELEMENT_FUNCTION function, double level)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("level : can't manage classes");
    if (!can_be_cut(self, function, "No fe-function, exiting")) return self.done(nullptr);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    std::optional<SavedAttribute<int>> unlit;
    if (device->grid_patch == G_PATCH) unlit.emplace(device, G_LIGHT_MODEL, 0);
    const auto draw = device->grid_patch == G_GRID ? draw_level_line : draw_white;
    Cut cut(self, function, level, 1);
    for (int e = 0; e < self->number_of_elements; e++) {
        for (int k = 0; k < 3; k++) {
            if (self->neighbour && self->neighbour[e][k] >= 0) continue;
            device->move(cut.point(e, next(k)));
            device->draw(cut.point(e, previous(k)));
        }
        if (const Part part = cut.part_below(e); part.count) draw(device, part);
    }
    return self.done();
}
ZL_METHOD(Triang2d, "level", triang2d_level, changes);

/// Returns the part where the function lies below the level as a new `Triang2d` that the caller
/// owns, or NULL. The arguments are those of "level".
extern "C" void *triang2d_fix_sub_level(G_ELEMENT_FUNCTION function, double level)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("sub-level : can't manage classes");
    if (!can_be_cut(self, function, "sub-level : no function")) return self.done(nullptr);
    Cut cut(self, function, level, sign);
    PartBelow below(self);
    for (int e = 0; e < self->number_of_elements; e++)
        if (const Part part = cut.part_below(e); part.count) below.add(part);
    return self.done(below.make_surface(sign == 1 ? "Sub-level" : "Super-level"));
}
ZL_METHOD(Triang2d, "fix-sub-level", triang2d_fix_sub_level, changes);

/// Like "fix-sub-level", for the part above the level.
extern "C" void *triang2d_fix_super_level(G_ELEMENT_FUNCTION function, double level)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("super-level : can't manage classes");
    sign = -1;
    TRIANG2D *above = send(self, "fix-sub-level", function, level);
    sign = 1;
    return self.done(above);
}
ZL_METHOD(Triang2d, "fix-super-level", triang2d_fix_super_level, changes);
