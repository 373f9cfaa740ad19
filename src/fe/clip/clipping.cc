// Clipping of tetrahedral meshes: what is left of the boundary, and a section of each tetrahedron
// that the clip surface cuts.
#include "fe/clip/clipping.hh"

#include <utility>

using namespace zl;
using namespace zl::display;
using namespace zl::fe;

// ---- for the callbacks

Clipping::Clipping(COLORBAR *bar)
    : FrameOf(nullptr, "clip : can't manage classes"), outer(std::exchange(running, this))
{
    colorbar = bar;
}

Clipping::~Clipping()
{
    running = outer;
}

FE3D *Clipping::function(int components) const
{
    auto *fe = g_has_superclass(mesh, Fe3d) ? reinterpret_cast<FE3D *>(mesh) : nullptr;
    return fe && fe->f && fe->dimension_of_value >= components ? fe : nullptr;
}

Vec3 Clipping::normal_at(const CLIP_SECTION &section, const VEC3 point)
{
    if (section.function == plane) return unit(static_cast<const double *>(section.parameters));
    const double h = 1e-4 * hover_scale();
    Vec3 rise;
    for (int axis = 0; axis < 3; axis++)
        for (double sign : {1, -1}) {
            Vec3 p = point;
            p[axis] += sign * h;
            rise[axis] += sign * section.function(p[0], p[1], p[2], section.parameters);
        }
    return unit(rise);
}

void zl::fe::shrink_section(CLIP_SECTION &section, double factor)
{
    shrink(polygon_of(section), factor + (1 - factor) / section.n, section.point + 1);
}

void zl::fe::outline_section(GRAPHICDEVICE *dev, CLIP_SECTION &section, const Vec3 &color)
{
    shrink_section(section, 0.9);
    set(dev, G_LINE_COLOR, color);
    draw_outline(dev, polygon_of(section));
}

void zl::fe::fill_polygon(GRAPHICDEVICE *dev, Corners corners, const Vec3 &color)
{
    dev->begin_patch();
    dev->patch_color(color);
    for (const VEC3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

// The patch faces the side that is cut away.
int draw_clip_normal(CLIP_SECTION *section, COLORBAR *)
{
    Clipping *clipping = Clipping::running;
    if (!clipping) return 0;
    GRAPHICDEVICE *dev = clipping->dev;
    if (clipping->is_wire()) {
        draw_outline(dev, polygon_of(*section));
        return 0;
    }
    const int n = section->n;
    const VEC3 *p = section->point + 1;
    Vec3 normal = -clipping->normal_at(*section, p[0]);
    const bool is_forward = dot(cross(Vec3(p[2]) - p[0], Vec3(p[n % 3 * 3]) - p[1]), normal) >= 0;
    dev->begin_patch();
    for (int i = 0; i < n; i++) {
        const VEC3 &point = p[is_forward ? i : n - 1 - i];
        if (section->function != plane) normal = -clipping->normal_at(*section, point);
        dev->patch_normal(normal);
        dev->patch_vertex(point);
    }
    dev->end_patch();
    return 1;
}

// ---- the boundary

namespace
{

// Around sections that show something of their own, a wire frame has only the rim of the cut.
class KeptBoundary
{
public:
    KeptBoundary(const Clipping &clipping, const Sides &sides, bool only_rim)
        : dev(clipping.dev), mesh(clipping.mesh), sides(sides), orientations(mesh),
          only_rim(only_rim)
    {
    }

    [[gnu::noinline]] void draw_faces(int e, unsigned kept)
    {
        const Tetrahedron corners = corners_of(mesh, e);
        for (int k = 0; k < 4; k++)
            if (mesh->neighbour[e][k] < 0 && kept & ~(1 << k)) draw_bound(e, k, corners, kept);
    }

private:
    void draw_bound(int e, int k, const Tetrahedron &corners, unsigned kept)
    {
        const auto &face = tetrahedron_faces[k];
        VEC3 points[4], rim[2];
        int count = 0, crossings = 0;
        for (int i = 0; i < 3; i++) {
            const int a = face[i], b = face[triang::next(i)];
            if (kept >> a & 1) corners[a].copy_to(points[count++]);
            if (!((kept >> a ^ kept >> b) & 1)) continue;
            const Vec3 point = sides.point_between(mesh, mesh->vertex[e][a], mesh->vertex[e][b]);
            point.copy_to(points[count++]);
            point.copy_to(rim[crossings++]);
        }
        if (dev->grid_patch != G_GRID) {
            Vec3 normal = unit(
                cross(corners[face[1]] - corners[face[0]], corners[face[2]] - corners[face[0]]));
            if (!orientations.is_positive(e, corners)) {
                normal = -normal;
                std::reverse(points, points + count);
            }
            draw_patch(dev, first(points, count), normal);
        } else if (!only_rim) {
            draw_outline(dev, first(points, count));
        } else if (crossings) {
            dev->move(rim[0]);
            dev->draw(rim[1]);
        }
    }

    GRAPHICDEVICE *dev;
    const TRIANG3D *mesh;
    const Sides &sides;
    Orientations orientations;
    const bool only_rim;
};

// Returns the elements that are cut, since it has to look at all of them anyway.
std::vector<int> draw_boundary(const Clipping &clipping, const Sides &sides, bool only_rim)
{
    KeptBoundary boundary(clipping, sides, only_rim);
    std::vector<int> cut;
    const INT4 *vertex = clipping.mesh->vertex, *neighbour = clipping.mesh->neighbour;
    for (int e = 0, count = clipping.mesh->number_of_elements; e < count; e++) {
        const unsigned kept = sides.upper_corners(vertex[e]);
        if (!kept || kept >= Sides::undefined) continue;
        if (kept != 15) [[unlikely]]
            cut.push_back(int(e));
        const auto [a, b, c, d] = neighbour[e];
        if ((a | b | c | d) < 0) [[unlikely]]
            boundary.draw_faces(e, kept);
    }
    return cut;
}

void fill_section(CLIP_SECTION &section, int e, const Sides &sides)
{
    const Tetrahedron corners = corners_of(section.mesh, e);
    const TetrahedronCut cut(corners, sides.at(section.mesh->vertex[e]));
    section.element = e;
    section.n = cut.count;
    corners[cut.upper].copy_to(section.point[0]);
    for (int i = 0; i < cut.count; i++) {
        Vec3(cut.point[i]).copy_to(section.point[i + 1]);
        cut.get_weights(i, section.coord[i + 1]);
    }
}

} // namespace

/// Draws the boundary where function(x, y, z, parameters) is not negative, and calls
/// callback(section, colorbar) for each tetrahedron in which it changes its sign; NULL draws the
/// sections shaded. They carry `data` and `mode`. Only G_CLIP_SINGLE draws the boundary as patches.
extern "C" void *triang3d_clip(CLIP_FUNCTION function, void *parameters, CLIP_CALLBACK callback,
                               void *data, int mode, COLORBAR *colorbar)
{
    Clipping clipping(colorbar);
    if (!clipping) return clipping.done();
    TRIANG3D *mesh = clipping.mesh;
    if (!function) return clipping.fail("clip : no function");
    if (!has_arrays(mesh) || !triang::has_neighbours(mesh)) return clipping.fail();
    if (!callback) callback = draw_clip_normal;
    const Sides sides(triang::points_of(mesh), function, parameters);
    // The boundary comes first, since the callbacks change the device until the end.
    const std::vector<int> cut = clipping.is_wire() || mode == G_CLIP_SINGLE
                                     ? draw_boundary(clipping, sides, callback != draw_clip_normal)
                                     : cut_elements(mesh, sides);
    CLIP_SECTION section = {mesh, 0, 0, {}, {}, function, parameters, data, mode};
    for (int e : cut) {
        fill_section(section, e, sides);
        callback(&section, colorbar);
    }
    return sides ? clipping.done() : clipping.fail();
}
ZL_METHOD(Triang3d, "clip", triang3d_clip, METHOD_UPDATES);
