// The traversal that clients call with their own call-backs.
#include <cstdio>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "mesh/core/walk.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

namespace
{

// The call-backs of one traversal, with what they are handed.
template <class Element> struct Callbacks {
    void *data;
    int (*projection)(Element *, void *, void *, void *);
    int (*test_if_proceed)(Element *, void *, void *);
    int (*action)(Element *, void *, void *, void *);
    void **level_data;
    void *action_data;
    const char *failure;

    void *data_at(int depth) const { return level_data ? level_data[depth] : nullptr; }

    void project(Element *element, int depth) const
    {
        if (projection && !projection(element, data, data_at(depth),
                                      depth ? data_at(depth - 1) : nullptr)) [[unlikely]]
            fputs(failure, stderr);
    }
    int test(Element *element, int depth) const
    {
        const int answer =
            test_if_proceed ? test_if_proceed(element, data, data_at(depth)) : MESH_DESCEND;
        return answer == MESH_INTERRUPTED ? MESH_ACT : answer;
    }
    void act(Element *element, int depth) const
    {
        if (action) action(element, data, data_at(depth), action_data);
    }
};

template <int order, class Mesh, class Element>
void walk(Mesh *mesh, int max_depth, int fill_flags, const Callbacks<Element> callbacks)
{
    traverse<order>(
        mesh, max_depth, fill_flags,
        [&](Element *element, int depth) {
            callbacks.project(element, depth);
            return callbacks.test(element, depth);
        },
        [&](Element *element, int depth) { callbacks.act(element, depth); });
}

// The orders of 3d meshes that also act on ancestors. They descend unless the test skips.
struct AncestorWalk {
    int order, max_depth, fill_flags;
    const Callbacks<HELEMENT3D> &callbacks;

    void visit(HELEMENT3D *element, int depth) const
    {
        callbacks.project(element, depth);
        if (order == MESH_ELEMENT_FIRST) callbacks.act(element, depth);
        const bool skipped = callbacks.test(element, depth) == MESH_SKIP;
        if (!skipped && depth < max_depth)
            for_each_child(element, fill_flags,
                           [&](HELEMENT3D *child) { visit(child, depth + 1); });
        if (order == MESH_CHILDREN_FIRST || (order == MESH3D_CHILDREN_FIRST_SKIP && !skipped))
            callbacks.act(element, depth);
    }
};

} // namespace

int g_traverse_mesh2d(GENMESH2D *mesh, void *data, int order, int max_depth,
                      MESH2D_PROJECTION projection, MESH2D_TEST test_if_proceed,
                      MESH2D_ACTION action, void **level_data, void *action_data, int fill_flags)
try {
    const char *failure = order == MESH_CHILDREN_FIRST ? "genmesh2d-traverse: projection failed!"
                                                       : "genmesh2d-traverse: projection failed!\n";
    const Callbacks<HELEMENT2D> callbacks = {data,       projection,  test_if_proceed, action,
                                             level_data, action_data, failure};
    if (order == MESH_LEAVES)
        walk<MESH_LEAVES>(mesh, max_depth, fill_flags, callbacks);
    else if (order == MESH_CHILDREN_FIRST)
        walk<MESH_CHILDREN_FIRST>(mesh, max_depth, fill_flags, callbacks);
    else if (order == MESH_ELEMENT_FIRST)
        walk<MESH_ELEMENT_FIRST>(mesh, max_depth, fill_flags, callbacks);
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_traverse_mesh3d(GENMESH3D *mesh, void *data, int order, int max_depth,
                      MESH3D_PROJECTION projection, MESH3D_TEST test_if_proceed,
                      MESH3D_ACTION action, void **level_data, void *action_data, int fill_flags)
try {
    const char *failure = "hmesh3d-traverse: projection failed!";
    const Callbacks<HELEMENT3D> callbacks = {data,       projection,  test_if_proceed, action,
                                             level_data, action_data, failure};
    if (order == MESH_LEAVES) {
        walk<MESH_LEAVES>(mesh, max_depth, fill_flags, callbacks);
    } else if (order >= MESH_CHILDREN_FIRST && order <= MESH3D_CHILDREN_FIRST_SKIP) {
        const AncestorWalk walk = {order, max_depth, fill_flags, callbacks};
        for_each_macro(mesh, fill_flags, [&](HELEMENT3D *macro) { walk.visit(macro, 0); });
    }
    return 0;
} catch (...) {
    return without_memory(__func__);
}

/// Shows the number of elements at the level of interest in a box.
extern "C" void *genmesh3d_count_leaves_send()
{
    ZL_RECEIVER(GENMESH3D);
    long count = 0;
    for_each_leaf<GENMESH3D>(self, 0, [&](HELEMENT3D *) { count++; });
    g_infobox("count-leaves", format("%ld leaf element%s", count, count == 1 ? "" : "s").c_str());
    return self.done();
}
ZL_METHOD(GenMesh3d, "count-leaves-send", genmesh3d_count_leaves_send, METHOD_UPDATES);
