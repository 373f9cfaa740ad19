// The box around the current scene's object, as twelve lines in a scene of their own.
#include <algorithm>

#include "kernel/objects/class.hh"
#include "manager/standard.hh"
#include "math/linear/box.hh"
#include "scene/tree/scene.hh"
#include "zolpa/kernel/value_lists.h"
#include "zolpa/triang/triang.h"

using namespace zl;

namespace
{

constexpr int edge_count = 12, points_of_edge = 10;

// The edges end a little before the corners: by 0.01, or by a hundredth of a small box.
void draw_edge(TRIANG1D *edge, const Vec3 &from, const Vec3 &to, double size_of_box)
{
    const double size = length(to - from);
    const double gap = std::min(0.01 * std::min(1.0, size_of_box), size / 2);
    const Vec3 step = size > 0 ? gap / size * (to - from) : Vec3();
    const Vec3 first = from + step, last = to - step;
    for (int i = 0; i < points_of_edge; i++) {
        const Vec3 p = first + double(i) / (points_of_edge - 1) * (last - first);
        edge->x[i] = p[0];
        edge->y[i] = p[1];
        edge->z[i] = p[2];
    }
    edge->number_of_points = points_of_edge;
}

bool draw_box(const LIST_OF_INST *edges, const Box &box)
{
    constexpr int corners[edge_count][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {1, 5}, {3, 7},
                                            {2, 6}, {0, 4}, {4, 5}, {5, 7}, {7, 6}, {6, 4}};
    const double size = length(box.size());
    for (int i = 0; i < edge_count; i++) {
        auto *edge = reinterpret_cast<TRIANG1D *>(edges->entries[i]);
        send(edge, "list-alloc", points_of_edge);
        if (edge->max_number_of_points < points_of_edge) return false;
        draw_edge(edge, box.corner(corners[i][0]), box.corner(corners[i][1]), size);
    }
    return true;
}

LIST_OF_INST *make_edges(const Box &box)
{
    LIST_OF_INST *edges = send(List_Of_Inst, "new-instance", "bnd-box");
    if (!edges) return nullptr;
    if (send(edges, "list-alloc", edge_count, Triang1d, "bnd-box") && draw_box(edges, box))
        return edges;
    send(edges, "delete");
    return nullptr;
}

} // namespace

/// Puts the box around the object of the manager's current scene into a new scene behind it, as
/// twelve lines.
extern "C" void *root_insert_bnd_box_send()
{
    ZL_RECEIVER(INSTANCE);
    if (!standard_manager) return self.fail("insert_bnd_box_send: can't get mgr");
    auto *current = reinterpret_cast<SCENE *>(standard_manager->current);
    if (!g_has_superclass(current, Scene))
        return self.fail("insert_bnd_box_send: need a scene to insert bnd box");
    if (!current->object) return self.fail("insert_bnd_box_send: scene has no object");
    const Box box(current->object);
    if (box.is_empty()) return self.fail("insert_bnd_box_send: no correct box found");
    if (!show_part_behind(current, make_edges(box), "bnd-box"))
        return self.fail("insert_bnd_box_send: can't create the box");
    return self.done();
}
ZL_METHOD(Root, "insert-bnd-box-send", root_insert_bnd_box_send, changes);
