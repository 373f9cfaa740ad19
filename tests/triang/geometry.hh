// Meshes to work on, tidy and untidy, and what geometry says about the results.
#pragma once

#include <array>
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <random>
#include <set>

#include "printed.hh"
#include "triang/mesh.hh"
#include "triang/storage/triang_point.hh"

namespace zl::test
{

// Deletes its object at the end of the block.
template <class Record> class Owned
{
public:
    Owned(Record *record) : record(record) {}
    Owned(Reply reply) : record(reply) {}
    ~Owned()
    {
        if (record) send(record, "delete");
    }
    Owned(const Owned &) = delete;
    Record *operator->() const { return record; }
    operator Record *() const { return record; }
    Record *operator*() const { return record; }

private:
    Record *record;
};
using Surface2d = Owned<TRIANG2D>;
using Solid = Owned<TRIANG3D>;

template <class Mesh> Mesh *linked(Mesh *mesh)
{
    return send(mesh, "identify-nbs-send");
}

// The unit square in count^2 cells, counter-clockwise. The inner points are moved by up to `noise`
// cells.
inline TRIANG2D *make_sheet(int count, double noise = 0)
{
    TRIANG2D *mesh = send(Triang2d, "new-instance", "sheet");
    const int side = count + 1;
    send(mesh, "list-alloc", side * side, 2 * count * count);
    std::mt19937 random(count);
    std::uniform_real_distribution<> shift(-noise, noise);
    for (int p = 0; p < side * side; p++) {
        const int i = p % side, j = p / side;
        const bool moves = i % count && j % count;
        add_points(mesh,
                   {{(i + moves * shift(random)) / count, (j + moves * shift(random)) / count, 0}});
        if (i == count || j == count) continue;
        const int corners[] = {p, p + 1, p + side, p + 1, p + side + 1, p + side};
        std::copy_n(corners, 6, mesh->vertex[mesh->number_of_elements]);
        mesh->number_of_elements += 2;
    }
    return linked(mesh);
}

// Triangles from point 0, the origin, to a ring of points on an ellipse.
inline TRIANG2D *make_fan(int count, double height = 1)
{
    TRIANG2D *mesh = send(Triang2d, "new-instance", "fan");
    send(mesh, "list-alloc", count + 1, count);
    add_points(mesh, {{0, 0, 0}});
    for (int i = 0; i < count; i++) {
        const double angle = 2 * std::numbers::pi * i / count;
        add_points(mesh, {{std::cos(angle), height * std::sin(angle), 0}});
        const INT3 corners = {0, 1 + i, 1 + (i + 1) % count};
        std::copy_n(corners, 3, mesh->vertex[mesh->number_of_elements++]);
    }
    return linked(mesh);
}

// Three triangles at one edge.
inline TRIANG2D *make_book()
{
    return linked(make_surface({{0, 0, 0}, {1, 0, 0}, {0.5, 0.1, 0}, {0.5, -0.1, 0}, {0.5, 0, 0.1}},
                               {{0, 1, 2}, {1, 0, 3}, {0, 1, 4}}));
}

inline double measure(const TRIANG2D *mesh)
{
    double sum = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) sum += tr2d_volume(mesh, e);
    return sum;
}
inline double measure(const TRIANG3D *mesh)
{
    double sum = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) sum += std::abs(tr3d_volume(mesh, e));
    return sum;
}

// Negative when a surface with its normals outwards is turned inside out.
inline double enclosed_volume(const TRIANG2D *mesh)
{
    double sum = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const auto [a, b, c] = mesh->vertex[e];
        sum += dot(point_at(mesh, a), cross(point_at(mesh, b), point_at(mesh, c))) / 6;
    }
    return sum;
}

// Points less edges plus triangles less tetrahedra.
template <class Mesh> int euler_number(const Mesh *mesh)
{
    constexpr int corners = sizeof *mesh->vertex / sizeof(int);
    std::set<std::set<int>> simplices;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int subset = 1; subset < 1 << corners; subset++) {
            std::set<int> points;
            for (int k = 0; k < corners; k++)
                if (subset >> k & 1) points.insert(mesh->vertex[e][k]);
            simplices.insert(points);
        }
    int sum = 0;
    for (const auto &simplex : simplices) sum += simplex.size() % 2 ? 1 : -1;
    return sum;
}

// Elements are neighbours exactly where they have a side in common, and no side has three.
template <class Mesh> testing::AssertionResult is_conforming(const Mesh *mesh)
{
    constexpr size_t corners = sizeof *mesh->vertex / sizeof(int);
    std::map<std::set<int>, std::vector<std::array<int, 2>>> sides;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (size_t k = 0; k < corners; k++) {
            std::set<int> points(mesh->vertex[e], mesh->vertex[e] + corners);
            if (points.size() < corners || *points.begin() < 0 ||
                *points.rbegin() >= mesh->number_of_points)
                return testing::AssertionFailure() << "bad corners in " << e;
            points.erase(mesh->vertex[e][k]);
            sides[points].push_back({e, mesh->neighbour[e][k]});
        }
    for (const auto &[points, at] : sides)
        if (at.size() == 1 ? at[0][1] >= 0
                           : at.size() > 2 || at[0][1] != at[1][0] || at[1][1] != at[0][0])
            return testing::AssertionFailure() << "bad link of " << at[0][0];
    return testing::AssertionSuccess();
}

template <class Mesh> int count_links(const Mesh *mesh, int neighbour)
{
    return std::count(mesh->neighbour[0], mesh->neighbour[mesh->number_of_elements], neighbour);
}

// Sends a message that is to fail with a report, and to leave the mesh as it was.
template <class Mesh, class... Arguments>
void expect_refusal(Mesh *mesh, const char *method, Arguments... arguments)
{
    const Owned<Mesh> before = send(mesh, "hardcopy");
    const std::string report =
        reported([&] { EXPECT_FALSE(send(mesh, method, arguments...)) << method; });
    EXPECT_NE(report, "") << method;
    EXPECT_TRUE(same<Mesh>(mesh, before)) << method;
}

} // namespace zl::test
