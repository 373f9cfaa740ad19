// The walk over the elements at the boundary of a 3d mesh, which all boundary displays share.
#pragma once

#include "mesh3d/faces.hh"

namespace zl::display
{

// In these displays "Activate Lens" prepares the lens and shows its controls, and "use lens" of the
// general panel decides whether it is applied.
inline void show_boundary_panel(GenMeshFrame &frame, ControlPanel &panel)
{
    LENS *chosen = frame.context.lens;
    frame.show_with_lens(panel);
    frame.context.lens = chosen;
}

// action(element, Kind::Buffer &) for the elements at the boundary where the descent ends; the Kind
// is one of mesh/core/projections.hh. Interior elements are neither projected nor entered. False
// when the user has broken it off.
template <class Kind, class Action>
bool walk_boundary(MeshFrame<GENMESH3D> &frame, Kind &&kind, Action &&action)
{
    using Buffer = typename std::remove_reference_t<Kind>::Buffer;
    const int criteria = standard_criteria(frame.mesh);
    const bool all_touch = use_access_mode(frame, MESH_ACCESS_BOUNDARY);
    const int max_depth = depth_of_interest(frame.mesh);
    std::vector<Buffer> buffers(max_depth + 1);
    int answer = MESH_SKIP;

    auto test = [&](HELEMENT3D *element, int depth) -> int {
        if (!fits_buffers(element) || !(all_touch || touches_boundary(element))) return MESH_SKIP;
        answer = test_if_proceed(element, frame.context);
        Buffer *own = &buffers[depth];
        if (answer != MESH_SKIP) project(kind, criteria, element, own, depth ? own - 1 : nullptr);
        return answer;
    };
    return traverse(frame.mesh, max_depth, display_fill, test, [&](HELEMENT3D *element, int depth) {
        if (answer == MESH_INTERRUPTED) return false;
        action(element, buffers[depth]);
        return true;
    });
}

// action(element) for the displays of a Mesh3d, which know neither set nor lens and are never
// broken off. False when the mesh is empty.
template <class Action> bool walk_flat_boundary(FrameOf<MESH3D> &frame, Action &&action)
{
    use_access_mode(frame, MESH_ACCESS_BOUNDARY);
    bool has_elements = false;
    for_each_macro(frame.mesh, FILL_COORD | FILL_VINDEX, [&](HELEMENT3D *element) {
        has_elements = true;
        if (fits_buffers(element) && touches_boundary(element)) action(element);
    });
    return has_elements;
}

} // namespace zl::display
