// Sharp edges of a surface. Shading smooths across every point, so that the triangles on the two
// sides of a crease get points of their own.
#include "triang/improve/feature_edges.hh"

#include <cstdio>
#include <numbers>

#include "kernel/objects/free_hook.hh"
#include "triang/storage/point_data.hh"
#include "triang/topology/links.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/triang/algorithms.h"
#include "zolpa/widgets/bars.h"

using namespace zl;
using namespace zl::triang;

double g_edge_angle = 45;

namespace
{

// The copies that are needed. They are found before anything changes.
class Creases
{
public:
    Creases(const TRIANG2D *mesh, double angle) : mesh(mesh), least_cosine(cosine_of_degrees(angle))
    {
    }

    struct Change {
        int element, corner, copy;
    };
    std::vector<Change> changes;
    std::vector<int> sources; // of the copies

    bool find()
    {
        std::vector<bool> visited(3L * mesh->number_of_elements);
        Star star;
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < 3; k++) {
                if (visited[3L * e + k]) continue;
                if (!star.collect(mesh, e, k, next(k))) return false;
                for (const Star::Member &at : star.members)
                    visited[3L * at.element + at.corner] = true;
                split(mesh->vertex[e][k], star);
            }
        return true;
    }

private:
    // The first sector keeps the point. A closed star begins behind its first sharp edge.
    void split(int point, Star &star)
    {
        auto is_sharp = [&](const Star::Member &a, const Star::Member &b) {
            return cosine_between(mesh, a.element, b.element) < least_cosine;
        };
        auto &members = star.members;
        if (star.closed) {
            const auto before = std::adjacent_find(members.begin(), members.end(), is_sharp);
            if (before == members.end()) return;
            std::rotate(members.begin(), before + 1, members.end());
        }
        int copy = -1;
        for (size_t i = 1; i < members.size(); i++) {
            if (is_sharp(members[i - 1], members[i])) {
                copy = sources.size();
                sources.push_back(point);
            }
            if (copy >= 0) changes.push_back({members[i].element, members[i].corner, copy});
        }
    }

    const TRIANG2D *mesh;
    const double least_cosine;
};

bool add_copies(TRIANG2D *mesh, const Creases &creases)
{
    const int first = mesh->number_of_points;
    const long count = first + creases.sources.size();
    if (count > INT_MAX || !begin_change(mesh) ||
        !make_room(mesh, count, mesh->max_number_of_elements))
        return false;
    const PointData data(mesh);
    for (int source : creases.sources) {
        for (double *axis : {mesh->x, mesh->y, mesh->z})
            axis[mesh->number_of_points] = axis[source];
        data.move(source, mesh->number_of_points);
        mesh->number_of_points++;
    }
    for (const auto &[element, corner, copy] : creases.changes)
        mesh->vertex[element][corner] = first + copy;
    printf("\nGenerated %zu new points on TRIANG2D.\n", creases.sources.size());
    return true;
}

} // namespace

double zl::triang::cosine_between(const TRIANG2D *mesh, int e, int f)
{
    const Vec3 a = triangle_normal(mesh, e), b = triangle_normal(mesh, f);
    return dot(a, b) / (length(a) * length(b));
}

double zl::triang::cosine_of_degrees(double angle)
{
    return std::cos(angle * std::numbers::pi / 180);
}

/// Doubles the points along the edges at which the normals differ by more than `angle` degrees, so
/// that these edges are displayed sharp. The triangles stay neighbours.
extern "C" void *triang2d_edges(double angle)
{
    ZL_RECEIVER(TRIANG2D);
    if (!self->z) return self.fail("Missing z-coordinates.");
    if (!is_linked<TRIANG2D>(self)) return self.done(nullptr);
    Creases creases(self, angle);
    if (!creases.find()) {
        error("Cannot show edges of this triangulation");
        return self.done();
    }
    return self.done_if(creases.sources.empty() || add_copies(self, creases));
}
ZL_METHOD(Triang2d, "edges", triang2d_edges, changes);

/// Sends "edges" with `g_edge_angle`.
extern "C" void *triang2d_show_edges_send()
{
    ZL_RECEIVER(TRIANG2D);
    if (!self->z) return self.fail("Missing z-coordinates.");
    send(self, "edges", g_edge_angle);
    return self.done();
}
ZL_METHOD(Triang2d, "show-edges-send", triang2d_show_edges_send, changes);

/// Puts a ruler for `g_edge_angle` into the control window, unless there is one.
extern "C" void *root_choice_edge_angle_send()
{
    ZL_RECEIVER(INSTANCE);
    static BAR1D *ruler;
    MANAGER *manager = ruler ? nullptr : static_cast<MANAGER *>(send(Manager, "get-stdmgr"));
    if (!manager) return self.done();
    watch(ruler, send(Ruler, "new-instance", &g_edge_angle, "minimal edge-angle", dfDouble));
    if (!ruler) return self.done(nullptr);
    send(manager, "add-inter", ruler);
    ends_with(manager, ruler);
    return self.done();
}
ZL_METHOD(Root, "choice-edge-angle-send", root_choice_edge_angle_send, 0);
