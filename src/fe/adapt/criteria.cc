// The criteria that mark triangles for refinement.
#include "fe/adapt/criteria.hh"

#include <vector>

#include "fe/adapt/records.hh"
#include "kernel/system/text.hh"
#include "math/linear/box.hh"
#include "triang/topology/links.hh"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::adapt;
using namespace zl::triang;

namespace
{

struct Vec4 {
    VEC4 v;
};

double dot(const Vec4 &a, const Vec4 &b)
{
    return a.v[0] * b.v[0] + a.v[1] * b.v[1] + a.v[2] * b.v[2] + a.v[3] * b.v[3];
}

// The direction from a point of the sphere to another, moved to the origin.
Vec3 tangent(const Vec4 &from, Vec4 to)
{
    const double product = dot(from, to);
    for (int i = 0; i < 4; i++) to.v[i] -= product * from.v[i];
    MATRIX44 to_origin;
    g_s3_matrix_trans2orig(to_origin, from.v);
    g_matrix44_mult_vec4(to_origin, to.v);
    return to.v + 1;
}

// A mesh with the lengths and angles of a space.
class Measured
{
public:
    ADAPT2D *const mesh;

    Measured(ADAPT2D *mesh, Space space)
        : mesh(mesh), images(space == spherical ? mesh->number_of_points : 0)
    {
        for (int i = 0; i < int(images.size()); i++)
            g_proj_stereo_inv(images[i].v, point_at(mesh, i));
    }

    int point(int e, int k) const { return mesh->vertex[e][k % 3]; }
    int across(int e, int k) const { return mesh->neighbour ? mesh->neighbour[e][k] : -1; }

    double edge_length(int e, int k) const
    {
        const int p = point(e, k + 1), q = point(e, k + 2);
        if (images.empty()) return length(point_at(mesh, p) - point_at(mesh, q));
        Vec4 chord;
        for (int i = 0; i < 4; i++) chord.v[i] = images[p].v[i] - images[q].v[i];
        return std::sqrt(dot(chord, chord));
    }

    int longest_edge(int e) const
    {
        if (images.empty()) return g_a2_refine_edge(mesh, e);
        double product[3];
        for (int k = 0; k < 3; k++)
            product[k] = dot(images[point(e, k + 1)], images[point(e, k + 2)]);
        if (product[0] < product[1] && product[0] < product[2]) return 0;
        return product[1] <= product[0] && product[1] < product[2] ? 1 : 2;
    }

    // Comes before `bending`. The caller's name is for the report.
    bool find_normals(const char *caller)
    {
        at_points.assign(mesh->max_number_of_points, {});
        of_triangles.assign(mesh->max_number_of_elements, {});
        if (!images.empty())
            find_spherical_normals();
        else if (!send(mesh, "get-vertex-wnormals", at_points.data()))
            return error(Report("%s: can't get vertex normals", caller));
        else if (!send(mesh, "get-triangle-normals", of_triangles.data()))
            return error(Report("%s: can't get triangle normals", caller));
        return true;
    }

    // The cosines of the angles by which the normal turns along an edge and across it. At the
    // boundary the triangle is compared with its mirror image.
    std::pair<double, double> bending(int e, int k) const
    {
        const Vec3 &p = at_points[point(e, k + 1)], &q = at_points[point(e, k + 2)];
        if (across(e, k) >= 0) return {dot(p, q), dot(of_triangles[e], of_triangles[across(e, k)])};
        const double half = dot(of_triangles[e], (p + q) / 2);
        return {dot(p, q), 2 * half * half - 1};
    }

private:
    void find_spherical_normals()
    {
        auto add = [&](int point, const Vec3 &normal, double product) {
            at_points[point] += std::atan2(length(normal), product) * unit(normal);
        };
        for (int e = 0; e < mesh->number_of_elements; e++) {
            const auto [a, b, c] = mesh->vertex[e];
            const Vec3 u = tangent(images[a], images[b]), v = tangent(images[a], images[c]),
                       w = tangent(images[b], images[c]);
            add(a, cross(u, v), dot(u, v));
            add(b, cross(u, w), -dot(u, w));
            add(c, cross(v, w), dot(v, w));
        }
        for (Vec3 &normal : at_points) normal = unit(normal);
        for (int e = 0; e < mesh->number_of_elements; e++) {
            const auto [a, b, c] = mesh->vertex[e];
            of_triangles[e] = unit(at_points[a] + at_points[b] + at_points[c]);
        }
    }

    std::vector<Vec4> images; // none in Euclidean space
    std::vector<Vec3> at_points, of_triangles;
};

bool is_sound(ADAPT2D *mesh)
{
    return is_readable(mesh) && has_sound_neighbours(mesh);
}

double absolute(const ADAPT2D *mesh, double length, bool relative)
{
    if (!relative) return length;
    const Vec3 size = Box(mesh).size();
    return length * std::max({size[0], size[1], size[2], 0.0});
}

// The triangle across an edge that will be bisected does the same, and is spared a second cut.
void mark_partners(const Measured &in)
{
    ADAPT2D *mesh = in.mesh;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        if (mesh->refine[e].flag != G_REFINE) continue;
        const int other = in.across(e, mesh->refine[e].edge);
        if (other < 0 || mesh->refine[other].flag) continue;
        const int edge = corner_with(mesh->neighbour[other], e);
        if (edge < 0) continue;
        mesh->refine[other].flag = G_REFINE;
        mesh->refine[other].edge = edge;
    }
}

// What all criteria do around their test, which gets the mesh with new records.
bool mark(ADAPT2D *mesh, Space space, const char *criterion, auto test)
{
    if (!is_sound(mesh)) return false;
    if (!mesh->number_of_elements) return true;
    if (!has_records(mesh) && !send(mesh, "refinement-alloc", mesh->max_number_of_elements))
        return error(Report("adapt2d_set_ref_%s%s: can't alloc refine field",
                            space == spherical ? "s3" : "", criterion));
    Measured in(mesh, space);
    constexpr unsigned char no_brother = 10;
    for (int e = 0; e < mesh->max_number_of_elements; e++) {
        mesh->refine[e] = {0, G_REFINE_NONE, no_brother, 0, {}};
        if (e < mesh->number_of_elements) mesh->refine[e].edge = in.longest_edge(e);
    }
    if (!test(in)) return false;
    mark_partners(in);
    return true;
}

// Marks the triangles that have an edge or a corner k for which the condition holds.
void mark_where(ADAPT2D *mesh, auto condition)
{
    for (int e = 0; e < mesh->number_of_elements; e++)
        if (condition(e, 0) || condition(e, 1) || condition(e, 2)) mesh->refine[e].flag = G_REFINE;
}

} // namespace

bool zl::adapt::mark_in_ball(ADAPT2D *mesh, Space space, const Ball &ball, double shortest,
                             bool relative)
{
    return mark(mesh, space, "ball", [&](const Measured &in) {
        shortest = absolute(mesh, shortest, relative);
        mark_where(mesh, [&](int e, int k) {
            return length(point_at(mesh, in.point(e, k)) - ball.centre) < ball.radius;
        });
        for (int e = 0; e < mesh->number_of_elements; e++) {
            REFINE2D &record = mesh->refine[e];
            if (!record.flag || !(in.edge_length(e, record.edge) < shortest)) continue;
            record.flag = 0;
            record.edge = G_REFINE_NONE;
        }
        return true;
    });
}

bool zl::adapt::mark_at_boundary(ADAPT2D *mesh, Space space, double longest, bool relative)
{
    return mark(mesh, space, "bnd", [&](const Measured &in) {
        longest = absolute(mesh, longest, relative);
        mark_where(mesh, [&](int e, int k) {
            return in.across(e, k) < 0 && in.edge_length(e, k) > longest;
        });
        // Surfaces with boundary curves bisect those that are a single segment.
        return space != spherical || !send(mesh, "find-method", "mark-single-segments") ||
               send(mesh, "mark-single-segments");
    });
}

bool zl::adapt::mark_by_curvature(ADAPT2D *mesh, Space space, double angle)
{
    return mark(mesh, space, "curv", [&](Measured &in) {
        if (!in.find_normals("adapt2d_set_ref_curv_send")) return false;
        const double limit = std::cos(angle);
        mark_where(mesh, [&](int e, int k) {
            const auto [along, across] = in.bending(e, k);
            return along < limit || across < limit;
        });
        return true;
    });
}

std::optional<AngleRange> zl::adapt::bending_angles(ADAPT2D *mesh, Space space)
{
    if (!is_sound(mesh)) return {};
    if (!mesh->number_of_elements) return AngleRange{0, 0};
    Measured in(mesh, space);
    if (!in.find_normals("adapt2d_ref_curv_disp")) return {};
    double lowest = 1, highest = -1;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const auto [along, across] = in.bending(e, k);
            lowest = std::min({lowest, along, across});
            highest = std::max({highest, along, across});
        }
    return AngleRange{std::acos(std::min(highest, 1.0)), std::acos(std::max(lowest, -1.0))};
}
