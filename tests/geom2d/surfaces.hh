// Discrete surfaces for tests, and what can be asked of every one of them.
#pragma once

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <numbers>
#include <set>
#include <utility>

#include "geom2d/core/parts.hh"
#include "zolpa/geom2d.h"
#include "zolpa/manager/manager.h"
#include "zolpa/math.h"
#include "zolpa/projects.h"

namespace zl::test
{

using namespace zl::geom2d;
using std::numbers::pi;
using triang::corner_with;

// Owns a surface.
class Geom
{
public:
    Geom(GEOM2D *geom) : geom(geom, [](GEOM2D *old) { old &&send(old, "delete"); }) {}
    Geom(Reply reply) : Geom(static_cast<GEOM2D *>(reply)) {}
    GEOM2D *operator->() const { return geom.get(); }
    operator GEOM2D *() const { return geom.get(); }

    Vec3 operator[](int point) const { return point_at(geom.get(), point); }
    BND_CURVE *curve(int index) const { return curve_at(geom.get(), index); }
    std::vector<Vec3> points() const
    {
        std::vector<Vec3> all;
        for (int i = 0; i < geom->number_of_points; i++) all.push_back((*this)[i]);
        return all;
    }
    void move_points(const std::function<Vec3(const Vec3 &)> &map) const
    {
        for (int i = 0; i < geom->number_of_points; i++) put_point(geom.get(), i, map((*this)[i]));
        for (BND_CURVE *each : curves_of(geom.get())) send(each, "assign-curve-send");
    }

private:
    std::shared_ptr<GEOM2D> geom;
};

// Unless the test has used the project before, with them.
inline void use_without_panels(const char *project)
{
    const int mode = std::exchange(g_batch_mode, 1);
    EXPECT_TRUE(g_project_use(project, 1)) << project;
    g_batch_mode = mode;
}

// The image of the unit square. Curve 0 runs along x at y = 0, and the others follow it round.
inline Geom patch(int rows, int columns,
                  const std::function<Vec3(const Vec3 &)> &map = std::identity())
{
    use_without_panels("build");
    use_without_panels("dual");
    send(class_named("MinInfo"), "set-print", 0);
    const VEC3 corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    Geom geom = send(Geom2d, "new-instance", "patch");
    send(geom, "build-quadr", corners, rows, columns, 0, 0);
    geom.move_points(map);
    return geom;
}

// Between the circles of radius 1 at z = -0.5 and z = 0.5, which are its two curves.
inline Geom cylinder(int around, int along)
{
    Geom geom = patch(around + 1, along + 1, [](const Vec3 &p) {
        return Vec3(std::cos(2 * pi * p[0]), std::sin(2 * pi * p[0]), p[1] - 0.5);
    });
    bnd_id(geom.curve(3), geom.curve(1), -1);
    send(geom, "sort-points-send");
    for (int c : {0, 2}) {
        const double circle[] = {0, 0, c ? 0.5 : -0.5, 0, 0, 1, 1};
        set_restriction(geom.curve(c), BND_CIRCLE, circle, 7);
    }
    testing::internal::CaptureStdout();
    send(geom, "skip-bnd-send");
    testing::internal::GetCapturedStdout();
    return geom;
}

// The stereographic image of a quarter of the Clifford torus in the 3-sphere, between four great
// circles. `bump` pushes its inner points off the torus.
inline Geom clifford_patch(int side, double bump = 0)
{
    auto on_sphere = [=](const Vec3 &p, VEC4 out) {
        const double u = p[0] * pi / 2, v = p[1] * pi / 2;
        const double w = bump * std::sin(2 * u) * std::sin(2 * v);
        const VEC4 torus = {std::cos(u) * std::cos(v), std::sin(u) * std::cos(v),
                            std::cos(u) * std::sin(v), std::sin(u) * std::sin(v)};
        const VEC4 normal = {torus[3], -torus[2], -torus[1], torus[0]};
        for (int k = 0; k < 4; k++) out[k] = std::cos(w) * torus[k] + std::sin(w) * normal[k];
    };
    Geom geom = patch(side, side, [&](const Vec3 &p) {
        VEC4 q;
        Vec3 x;
        on_sphere(p, q);
        g_proj_stereo(x, q);
        return x;
    });
    for (BND_CURVE *curve : curves_of(geom)) { // a quarter circle ends at its first tangent
        VEC4 start, end;
        g_proj_stereo_inv(start, point_at(curve, 0));
        g_proj_stereo_inv(end, point_at(curve, side - 1));
        MATRIX44 frame;
        Vec3 direction;
        g_s3_matrix_trans2orig(frame, start);
        g_s3_coord2left(direction, frame, end);
        set_restriction(curve, BND_S3LINE, direction, 3);
    }
    return geom;
}

// 0 on that torus.
inline double off_clifford_torus(const Vec3 &x)
{
    VEC4 q;
    g_proj_stereo_inv(q, x);
    return std::abs(q[0] * q[3] - q[1] * q[2]);
}

// Gives the surface one more line of the first family.
inline CONS *add_line(GEOM2D *geom, const std::vector<int> &points)
{
    CONS *line = g_cons_check(send(Cons, "new-instance", "line"), geom, int(points.size()));
    std::copy(points.begin(), points.end(), line->vertex);
    CHAIN *link = send(Chain, "new-instance", "hor");
    link->object = reinterpret_cast<INSTANCE *>(line);
    link->next_scene = reinterpret_cast<SCENE *>(geom->hor);
    geom->hor = link;
    return line;
}

inline void refine(GEOM2D *geom)
{
    for (int e = 0; e < geom->number_of_elements; e++) geom->refine[e].flag = G_REFINE;
    testing::internal::CaptureStdout();
    EXPECT_TRUE(send(geom, "refine-local-send"));
    testing::internal::GetCapturedStdout();
}

inline testing::AssertionResult has_whole_lines(const GEOM2D *geom)
{
    std::set<std::pair<int, int>> edges;
    for (int e = 0; e < geom->number_of_elements; e++)
        for (int k = 0; k < 3; k++)
            edges.insert(std::minmax({geom->vertex[e][k], geom->vertex[e][(k + 1) % 3]}));
    for (const CONS *line : lines_of(geom))
        for (int i = 1; i < line->number_of_points; i++)
            if (!edges.contains(std::minmax({line->vertex[i - 1], line->vertex[i]})))
                return testing::AssertionFailure()
                       << "a line leaves the edges after " << line->vertex[i - 1];
    return testing::AssertionSuccess();
}

// Neighbours share their edge, run against each other there, and name each other. The active curves
// belong to the surface, and run once along every boundary edge. Lines run along edges.
inline testing::AssertionResult is_consistent(const GEOM2D *geom)
{
    auto has_edge = [&](int e, int from, int to) {
        const int k = corner_with(geom->vertex[e], from);
        return k >= 0 && geom->vertex[e][(k + 1) % 3] == to;
    };
    int open = 0;
    for (int e = 0; e < geom->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const int across = geom->neighbour[e][k];
            open += across < 0;
            if (across >= 0 &&
                (corner_with(geom->neighbour[across], e) < 0 ||
                 !has_edge(across, geom->vertex[e][(k + 2) % 3], geom->vertex[e][(k + 1) % 3])))
                return testing::AssertionFailure() << "triangles " << e << " and " << across;
        }
    for (const BND_CURVE *curve : active_curves_of(geom))
        for (int i = 0; i < curve->number_of_points - 1; i++, open--) {
            const int e = curve->neighbour[i], a = curve->vertex[i], b = curve->vertex[i + 1];
            if (curve->geom != mesh_of(geom) || e < 0 || e >= geom->number_of_elements ||
                !(has_edge(e, a, b) || has_edge(e, b, a)))
                return testing::AssertionFailure() << "segment from " << a << " to " << b;
        }
    if (open) return testing::AssertionFailure() << open << " edges without a curve";
    return has_whole_lines(geom);
}

inline testing::AssertionResult is_near(const Vec3 &a, const Vec3 &b, double eps = 1e-12)
{
    if (length(a - b) <= eps) return testing::AssertionSuccess();
    return testing::AssertionFailure() << a[0] << " " << a[1] << " " << a[2] << " is not " << b[0]
                                       << " " << b[1] << " " << b[2];
}

} // namespace zl::test
