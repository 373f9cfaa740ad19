// The frame of a display of a call-back mesh, in 2d or 3d: it adds the function, the mask, the lens
// and the traversal. isolines/isolines2d.cc shows all of it at work.
#pragma once

#include "mesh/core/extent.hh"
#include "mesh/core/projections.hh"
#include "mesh/core/walk.hh"
#include "meshdisp/frame/frame.hh"
#include "zolpa/mesh/lens.h"

namespace zl::display
{

// The check box "Activate Lens". It can be used when the mesh has estimates for a lens.
Control lens_box(double width = 1);
bool with_lens(const Frame &frame);

// What is the same for all meshes. Only a MeshFrame is one.
class GenMeshFrame : public Frame
{
public:
    GenMeshFrame(void *(*display)(), const Complaint &no_receiver);

    COLORBAR *use_colorbar(const char *title, bool is_drawn = true)
    {
        return context.colorbar = Frame::use_colorbar(title, is_drawn);
    }

    // The function of the first of the slots that has one, or NULL. It goes into the context.
    template <class... Names> GENMESH_FDATA *use_function(Names... slots)
    {
        return context.f_data = slot_function(object, slots...);
    }
    // The same for the slots "vector" and "default". A scalar is shown by "function-graph-disp"
    // instead, after a warning that begins with `title`, and the frame has failed then.
    GENMESH_FDATA *use_vector_function(const char *title);

    // Shows a panel that has a lens_box, and while that is on the lens with its controls. Until
    // then the context has a lens only if the user has chosen one for all displays.
    void show_with_lens(ControlPanel &panel);
    bool has_lens() const { return with_lens(*this); }

    GENMESH_GENERAL context = {};

private:
    void use_lens(ControlPanel &panel);
};

template <class Record> class MeshFrame : public GenMeshFrame
{
public:
    using GenMeshFrame::GenMeshFrame;
    Record *const mesh = reinterpret_cast<Record *>(object);

    // action(element, Kind::Buffer &) for each element where the descent ends. The Kind is one of
    // mesh/core/projections.hh.
    template <class Kind, class Action> bool walk(Action &&action)
    {
        Kind kind(context);
        return walk(kind, standard_criteria(mesh), standard_test(), action);
    }
    // The same for displays that ask these criteria alone: they know no set, and are never broken
    // off.
    template <class Kind, class Action> bool walk(int criteria, Action &&action)
    {
        // The function's estimates say nothing of the curves that would be lost.
        if (criteria == by_function && knows_element_errors<ElementOf<Record>>(context.f_data) &&
            follows_curves(mesh))
            criteria |= by_geometry;
        Kind kind(context);
        return walk(kind, criteria, test_of(criteria), action);
    }
    // test(element) answers what zolpa/mesh/traverse.h says, and asks the criteria before it stops.
    template <class Kind, class Test, class Action>
    bool walk(Kind &kind, int criteria, Test &&test, Action &&action, int fill_flags = display_fill)
    {
        using Buffer = typename Kind::Buffer;
        return traverse_projected<Buffer>(
            mesh, &context,
            [&, criteria](auto *element, auto *, Buffer *own, const Buffer *above) {
                project(kind, criteria, element, own, above);
            },
            [&](auto *element, auto *, auto *) { return test(element); },
            [&](auto *element, Buffer &shown) {
                return vertex_count(element) > MESH3D_MAX_VERTEX || goes_on(action, element, shown);
            },
            fill_flags);
    }
    auto standard_test() const
    {
        return [this](auto *element) { return test_if_proceed(element, context); };
    }
    auto test_of(int criteria) const
    {
        return [=, this](auto *element) {
            return is_fine(criteria, element, context) ? MESH_ACT : MESH_DESCEND;
        };
    }
};

} // namespace zl::display
